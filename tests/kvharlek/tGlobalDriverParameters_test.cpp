/*
 * Driver parameters and host settings are read from a registry that nHostTest holds. A
 * tGlobalDriverParameters object keeps what it has read, even the default used for a missing
 * value, so a change in the registry shows after a reread. Failed reads aren't kept. The timeout
 * and the installation path of the host come from a key of their own and are looked up again at
 * each call here.
 */
#include "tGlobalDriverParameters.h"
#include "kvgufu/windows.h"
#include "nRegistryUtils.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;
using nKVYOSK100::tGlobalDriverParameters;

constexpr char16_t kParameters[] = u"SYSTEM\\CurrentControlSet\\Services\\kvovrk\\Parameters";
constexpr char16_t kHost[] = u"SOFTWARE\\Wow6432Node\\Corvessa\\KV-Rivolt\\CurrentVersion";

class tRegistryTest : public testing::Test {
 protected:
  tRegistryTest() { nHostTest::clearRegistry(); }
  ~tRegistryTest() override { nHostTest::clearRegistry(); }
  // Starts from 1, which is neither the default nor a number stored by the tests, so a result of 1
  // tells that getParameter left the value alone.
  u32 get(const char16_t* name, bool reread = false, const char* component = "kvovru") {
    u32 value = 1;
    parameters.getParameter(name, 5000, value, status, reread, component);
    return value;
  }
  tGlobalDriverParameters parameters;
  tStatus2 status;
};

TEST_F(tRegistryTest, keepsAValueUntilItIsReadAgain) {
  EXPECT_EQ(get(u"ConnectionTimeout"), 5000u);
  nHostTest::setRegistryDword(kParameters, u"ConnectionTimeout", 70);
  // The default from the first call was kept, so the 70 isn't seen yet.
  EXPECT_EQ(get(u"ConnectionTimeout"), 5000u);
  EXPECT_EQ(get(u"ConnectionTimeout", true, "kvovrk"), 70u);
  EXPECT_EQ(get(u"ConnectionTimeout"), 70u);
  EXPECT_EQ(get(u"connectiontimeout"), 70u);  // an entry of its own, the same value
  EXPECT_EQ(get(u"Missing"), 5000u);
  EXPECT_EQ(status, 0);
}

TEST_F(tRegistryTest, keepsNothingThatItCouldNotRead) {
  nHostTest::setRegistryText(kParameters, u"Short", u"1");  // four bytes with its NUL
  // Five characters with the NUL make ten bytes, more than a u32 holds, so this fails with another
  // code than Short, whose size fits but whose type doesn't.
  nHostTest::setRegistryText(kParameters, u"Long", u"1000");
  get(u"Short");
  EXPECT_EQ(status, kStatusUnexpected);
  status.clear();
  EXPECT_EQ(get(u"Long"), 0u);
  EXPECT_EQ(status, kStatusNotFound);
  nHostTest::setRegistryDword(kParameters, u"Long", 8);
  EXPECT_EQ(get(u"Long"), 1u);  // untouched on an error
  status.clear();
  // No reread is asked for, so the 8 shows that the failed read left no entry behind.
  EXPECT_EQ(get(u"Long"), 8u);
  nHostTest::setRegistryError(kParameters, 5);
  get(u"Other");
  EXPECT_EQ(status, kStatusNotFound);
  EXPECT_EQ(status.getLine(), 345);
  status.clear();
  get(u"Other", false, "u");
  EXPECT_EQ(status, kStatusNotSupportedValue);
}

TEST_F(tRegistryTest, readsTheHostsOwnKey) {
  EXPECT_EQ(nRegistryUtils::getNetworkConfigTimeout(), 3000u);
  // Text isn't taken for a timeout, even when it spells a number, and the default stays.
  nHostTest::setRegistryText(kHost, u"NetworkConfigTimeout", u"9");
  EXPECT_EQ(nRegistryUtils::getNetworkConfigTimeout(), 3000u);
  nHostTest::setRegistryDword(kHost, u"NetworkConfigTimeout", 250);
  EXPECT_EQ(nRegistryUtils::getNetworkConfigTimeout(), 250u);

  tWString path = u"before";
  getDriverInstallationPath(path, status);
  EXPECT_EQ(status, -50204);
  EXPECT_EQ(status.getLine(), 179);
  EXPECT_EQ(path, u"before");
  nHostTest::setRegistryText(kHost, u"Path", u"C:\\Rivolt\\");
  getDriverInstallationPath(path, status.clear());
  EXPECT_EQ(path, u"C:\\Rivolt\\");
  EXPECT_EQ(status, 0);
  // A number isn't taken for a path and gives the same error as a missing value.
  nHostTest::setRegistryDword(kHost, u"Path", 7);
  getDriverInstallationPath(path, status);
  EXPECT_EQ(status, -50204);
}

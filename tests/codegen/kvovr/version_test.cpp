#include "version.h"
#include "libraryEntry.h"
#include "kvjoxt/tTrace.h"
#include <gtest/gtest.h>

using namespace nKVOVR100;

TEST(version, judgesTheRangeOfACaller) {
  const struct {
    u32 newest, oldest;
    i32 before, after;
  } kCases[] = {{kCurrentVersion, kOldestCompatibleVersion, 0, 0},
                {kOldestCompatibleVersion, kCurrentVersion, 0, -50000},
                {kOldestCompatibleVersion - 1, 1, 0, -50253},
                {kOldestCompatibleVersion, 1, 0, 0},
                {kCurrentVersion + 2, kCurrentVersion + 1, 0, -50252},
                {kCurrentVersion + 2, kCurrentVersion, 0, 0},
                {kCurrentVersion, kOldestCompatibleVersion, 7, 7},
                {0, 1, 7, -50000},
                {0, 1, -7, -7}};
  for (const auto& one : kCases) {
    i32 status = one.before;
    compareVersion(one.newest, one.oldest, status, nullptr);
    EXPECT_EQ(status, one.after) << std::hex << one.newest << " " << one.oldest;
  }
  i32 status = -1;
  EXPECT_EQ(tJZVersion(getCurrentVersion(status)).toString(), "17.6.0f0");
  EXPECT_EQ(getOldestCompatibleVersion(status), 0x02004000u);
}

TEST(version, tracesWhatAComponentWanted) {
  nHostTest::takeTrace();
  i32 status = 0;
  compareVersion(0x11608000, 0x1170C000, status, "bridge");
  const tVector<tNString> trace = nHostTest::takeTrace();
  ASSERT_EQ(trace.size(), 2u);
  EXPECT_NE(trace[0].find("CHECK(gufStatusIsNonfatal(status))"), tNString::npos);
  EXPECT_EQ(trace[1],
            "kvovru|codegen/kvovr/version|119| version check failed with status = -50000. Component 'bridge' desires the range 17.7.0f0 - 17.6.0b0 "
            "however the installed range is 2.0.0a0 - 17.6.0f0");
  nHostTest::setCheckReporting(false);
  compareVersion(1, 2, status = 0, nullptr);
  nHostTest::setCheckReporting(true);
  EXPECT_TRUE(nHostTest::takeTrace().empty());
}

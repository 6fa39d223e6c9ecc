/*
 * Checks that a topography gives its terminal table only between acquire and release, and that
 * clones share one table until the last of them lets go. Each case names a class for the factory,
 * the number of its terminals and one terminal that must occur exactly once. The last test asks
 * for the terminals of a whole device and looks for names that occur twice.
 */
#include <gtest/gtest.h>
#include <algorithm>
#include "kvduz/iTerminalUtilities.h"
#include "kvduz/topography.h"
#include "kvgufu/text.h"
#include "kvzodcf/hostTest.h"

namespace nKVHARLEK_1_0 {
namespace {
using nKVDUZ230::iReferenceCountingTopography;

// A count of 0 means that the number is not checked.
struct tTopographyTest : testing::TestWithParam<std::tuple<const char*, std::size_t, const char*>> {
  ~tTopographyTest() override { nKVVUX100::deleteObject(topography, status); }
  i32 status = 0;
  // Must stay behind status, which its initializer writes to.
  iReferenceCountingTopography* topography = nKVVUX100::newInstanceAs<iReferenceCountingTopography>(std::get<0>(GetParam()), status);
};
INSTANTIATE_TEST_SUITE_P(topographies, tTopographyTest,
                         testing::Values(std::tuple("nOrvel_AI::tTopography", 0, "_slot2/port0/line7HF"),
                                         std::tuple("nOvq_DSA_AI::tTopography", 25, "SyncPulseHF"),
                                         std::tuple("nOvq_SZEB_AI::tTopography", 21, "ai/SampleClockHF")));

TEST_P(tTopographyTest, isSharedWhileItIsInUse) {
  ASSERT_TRUE(topography);
  const std::unique_ptr<nKVVUX100::iCloneable> clone(topography->clone(status));
  auto& other = dynamic_cast<iReferenceCountingTopography&>(*clone);
  EXPECT_FALSE(topography->getTopographyInformation());
  topography->acquireTopography(status);
  other.acquireTopography(status);
  const auto* information = topography->getTopographyInformation();
  ASSERT_TRUE(information);
  EXPECT_EQ(other.getTopographyInformation(), information);
  const auto& [className, count, terminal] = GetParam();
  EXPECT_TRUE(count == 0 || information->names.size() == count);
  EXPECT_EQ(std::ranges::count(information->names, terminal, &nKVDUZ210::tTerminalName::name), 1);
  topography->releaseTopography(status);
  // One of two users has released, so the table must stay, at the same address.
  EXPECT_EQ(other.getTopographyInformation(), information);
  other.releaseTopography(status);
  EXPECT_FALSE(topography->getTopographyInformation());
  EXPECT_EQ(status, 0);
}

TEST_P(tTopographyTest, isReadAgainAfterAFailure) {
  {
    const nHostTest::tFailAllocations noMemory;
    topography->acquireTopography(status);
  }
  // Takes the error out, so that the second acquire starts with a status of 0.
  EXPECT_EQ(std::exchange(status, 0), kStatusNoMemory);
  topography->acquireTopography(status);
  EXPECT_TRUE(topography->getTopographyInformation());
  topography->releaseTopography(status);
  // The failed acquire counts as well: two calls were made, so the table goes only with the second
  // release.
  EXPECT_TRUE(topography->getTopographyInformation());
  topography->releaseTopography(status);
  EXPECT_EQ(status, 0);
}

TEST(topographies, nameTheTerminalsOfADevice) {
  nKVJOXT100::tStatus2 status;
  tVector<tNString> names;
  nKVDUZ220::QueryTerminals2("", u"Dev1", nHostTest::addConfiguredDevice(u"Dev1", 0x7945).device, 0, 0, 0, names, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(std::ranges::count(names, "/Dev1/te0/SampleClock"), 1);
  // Sorting with the comparison that the search uses brings names that differ only in case side by
  // side, where adjacent_find can see them.
  std::ranges::sort(names, [](const tNString& a, const tNString& b) { return gufStriCmp(a.c_str(), b.c_str()) < 0; });
  EXPECT_EQ(std::ranges::adjacent_find(names, [](const tNString& a, const tNString& b) { return gufStriCmp(a.c_str(), b.c_str()) == 0; }),
            names.end());
  nHostTest::clearConfiguration();
}
}
}

/*
 * Checks attribute lookup in two layers: constant hashes that turn a key into an index, and the
 * map that keeps pointers to attributes under the keys of such a hash. The hashes are compared
 * with their own key lists over a whole range of ids. The map is then filled from a small hash and
 * asked to look up, refuse, export and read values. The map points to attributes that the fixture
 * owns, so a lookup must return the very object that was added.
 */
#include "attributeHashes.h"
#include <gtest/gtest.h>
#include "attributeAccess.h"
#include "kvviq/hostTest.h"
#include "kvvux/typedStreams.h"

using namespace nKVHARLEK_1_0;

TEST(tAttributeHash, findsEachKeyAtItsPlaceAndNothingElse) {
  // The loop below compares lookup only with the hash's own list, so a key missing from that list
  // would go unnoticed there; the counts catch it.
  const struct {
    const iAttributeHash& keys;
    std::size_t count;
  } kExperts[] = {{kAIWiringSubExpertAttributeHash, 12},
                  {kBRXCartridgeAIChannelExpertAttributeHash, 58},
                  {kBRXCartridgeAIDeviceExpertAttributeHash, 9},
                  {kBRXCartridgeAITimingExpertAttributeHash, 33},
                  {kBRXChassisAIChannelExpertAttributeHash, 16},
                  {kBRXChassisAIDeviceExpertAttributeHash, 22},
                  {kBRXChassisAITimingExpertAttributeHash, 150},
                  {kBRXCartridgeAOChannelExpertAttributeHash, 24},
                  {kBRXCartridgeAODeviceExpertAttributeHash, 4},
                  {kBRXCartridgeAOTimingExpertAttributeHash, 12},
                  {kBRXChassisAOChannelExpertAttributeHash, 14},
                  {kBRXChassisAODeviceExpertAttributeHash, 15},
                  {kBRXChassisAOTimingExpertAttributeHash, 77},
                  {kBRXCartridgeCIChannelExpertAttributeHash, 10},
                  {kBRXCartridgeCIDeviceExpertAttributeHash, 1},
                  {kBRXCartridgeCITimingExpertAttributeHash, 12},
                  {kBRXChassisCIChannelExpertAttributeHash, 12},
                  {kBRXChassisCIDeviceExpertAttributeHash, 7},
                  {kBRXChassisCITimingExpertAttributeHash, 96},
                  {kBRXDutyCycleMeasurementExpertAttributeHash, 6},
                  {kBRXEventCountingExpertAttributeHash, 28},
                  {kBRXFrequencyMeasurementExpertAttributeHash, 20},
                  {kBRXPositionMeasurementExpertAttributeHash, 25},
                  {kBRXPulseWidthMeasurementExpertAttributeHash, 7},
                  {kBRXVelocityMeasurementExpertAttributeHash, 17},
                  {kQRT5CDIODeviceExpertAttributeHash, 23},
                  {kQRT5CDIOInputTimingExpertAttributeHash, 91},
                  {kQRT5CDIOOutputTimingExpertAttributeHash, 72},
                  {kQRT5CounterChannelExpertAttributeHash, 1},
                  {kQRT5CounterDeviceExpertAttributeHash, 4},
                  {kQRT5CounterTimingExpertAttributeHash, 18}};
  for (const auto& expert : kExperts) {
    const auto keys = expert.keys.getKeys();
    ASSERT_EQ(keys.size(), expert.count);
    // Going through all 16384 ids also asks for those that are no keys, which a hash could confuse
    // with a real one. ASSERT stops at the first wrong id instead of reporting thousands.
    for (u32 id = 0; id < 0x4000; ++id) {
      const auto found = std::find(keys.begin(), keys.end(), id);
      ASSERT_EQ(expert.keys.lookup(id), found == keys.end() ? kAllOnes : found - keys.begin()) << id;
    }
    // kAllOnes lies outside the loop and is also the answer for a key that is not there, so it is
    // asked separately.
    EXPECT_EQ(expert.keys.lookup(kAllOnes), kAllOnes);
  }
}

namespace {
// The order matters, as the export follows it. kSampleClockSource gets no attribute in these
// tests, so the map also has to work with an empty place.
inline constexpr tAttributeHash kClockKeys({kSampleRate, kSampleClockEdge, kSampleClockSource});

// task and the attributes are declared before map and thus outlive it, which matters as the map
// points to them.
struct tZEBAttributeMapTest : testing::Test {
  tZEBAttributeMapTest() { map.initialize(&task, kClockKeys, status); }
  // Uses a status of its own, so a refusal does not disturb the shared one. The line is returned
  // too, because both refusals below carry the same code and differ only there.
  std::tuple<i32, std::string, i32> add(auto& attribute) {
    tStatus2 own;
    map.addAttribute(attribute, own);
    return {own.getCode(), own.getComponent(), own.getLine()};
  }
  nHostTest::tTaskObject task;
  tAttribute<f64> rate{kSampleRate}, sameRate{kSampleRate}, delay{kStartDelay};
  tAttribute<i32> edge{kSampleClockEdge};
  tZEBAttributeMap map;
  tStatus2 status;
};

TEST_F(tZEBAttributeMapTest, takesEachOfItsKeysOnce) {
  // The key belongs to the map but has no attribute yet: the answer is null, and the status stays
  // 0.
  EXPECT_EQ(map.getAttributePtr(kSampleRate, status), nullptr);
  map.add(std::tie(edge, rate), status);
  EXPECT_EQ(status, 0);
  // sameRate is refused because its key is taken, delay because its key is not in kClockKeys.
  EXPECT_EQ(add(sameRate), std::tuple(kStatusUnexpected, "kvovru", 90));
  EXPECT_EQ(add(delay), std::tuple(kStatusUnexpected, "kvovru", 84));
  EXPECT_EQ(map.getAttributePtr(kSampleRate, u"any name", status), &rate);
  EXPECT_EQ(map.getAttributePtr(kStartDelay, status), nullptr);

  task.setReserved(true);  // the task is asked by every attribute
  rate.setAndCommit(nKVVIQ200::kStateUser, 1000.0, status);
  EXPECT_EQ(status, -200557);
  // rate is still in the map, but status now holds an error, and with it the lookup gives null.
  // The add after clear succeeds since it has its own status and the place is free again.
  EXPECT_EQ(map.getAttributePtr(kSampleRate, status), nullptr);
  map.clear();
  EXPECT_EQ(add(sameRate), std::tuple(0, "", 0));
}

TEST_F(tZEBAttributeMapTest, exportsWhatTheUserSetInTheOrderOfTheKeys) {
  map.add(std::tie(edge, rate), status);
  for (const u32 state : {nKVVIQ200::kStateExpert, nKVVIQ200::kStateUser}) {
    edge.setAndCommit(state, kRising, status);
    rate.setAndCommit(state, 1000.0, status);
    nKVVUX100::tTypedStream stream;
    map.exportAttributes(stream, status);
    // Values set by an expert stay out of the stream. Those of the user come with the rate first,
    // although edge was added first.
    if (state == nKVVIQ200::kStateExpert)
      EXPECT_TRUE(stream.getValues().empty());
    else
      EXPECT_EQ(stream.getValues(), (tVector<nKVVUX100::tTypedValue>{u32{4932}, u32{1}, u16{1}, 1000.0, u32{4865}, u32{1}, u16{1}, i32{kRising}}));
  }
  EXPECT_FALSE(rate.isVerified());
  map.markAllCompiled(status);
  EXPECT_TRUE(rate.isVerified() && edge.isVerified());
  EXPECT_EQ(status, 0);
}

TEST_F(tZEBAttributeMapTest, needsMemoryOnlyForItself) {
  map.add(std::tie(edge, rate), status);
  {
    // Every allocation in this block fails, so the three rounds show that neither finding nor
    // setting an attribute needs memory. The count is checked before initialize, which does need
    // some.
    const nHostTest::tFailAllocations noMemory;
    for (i32 i = 1; i <= 3; ++i) nKVVIQ200::findAttribute(map, kSampleRate, status)->setAndCommit(nKVVIQ200::kStateUser, i, status);
    EXPECT_EQ(noMemory.getFailureCount(), 0u);
    EXPECT_EQ(status, 0);
    map.initialize(&task, kBRXChassisAITimingExpertAttributeHash, status);
  }
  EXPECT_EQ(status, kStatusNoMemory);
  status.clear();
  // The failed initialize has left the old keys and attributes in place, with the 3 of the last
  // round. The status had to be cleared before, or the lookup would find nothing.
  EXPECT_EQ(readValue(map, kSampleRate, status), 3.0);
}

TEST_F(tZEBAttributeMapTest, givesTypedAccess) {
  map.add(std::tie(edge, rate), status);
  offerValue(map, kSampleRate, 500.0, status);
  // Offering a value for a missing key does nothing and is no error, and attributeOf just gives
  // null. Only readValue reports the missing key, with 0.0 as its result.
  offerValue(map, kStartDelay, 1.0, status);  // the expert lacks it
  EXPECT_EQ(rate.getState(), nKVVIQ200::kStateExpert);
  EXPECT_EQ(readValue(map, kSampleRate, status), 500.0);
  EXPECT_EQ(attributeOf(map, kStartDelay, status), nullptr);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(readValue(map, kStartDelay, status), 0.0);
  EXPECT_EQ(status, kStatusNoInterface);
}
}

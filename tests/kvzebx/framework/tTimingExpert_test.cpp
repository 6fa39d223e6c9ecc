/*
 * Drives a timing expert on a simulated device and checks the sample clock it settles on, the
 * routes it compiles and the control operations it hands out. The fixture starts the expert on a
 * task of its test world; a test then sets attributes as the user would, compiles, and reads
 * coerced values, routes or codes. The fixture's tests report into the one status of the world, so
 * an expected code has to be taken out before the next step can show its own. The last test works
 * without the fixture, on an expert that was never initialized.
 */
#include "tTimingExpert.h"
#include <gmock/gmock.h>
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "errorCodes.h"
#include "tDefault.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"
#include "timingStrategies.h"

namespace nKVHARLEK_1_0 {
namespace {
using testing::ElementsAre, testing::IsEmpty;

// The divisor of 1 is a mere default and does not hold the expert back: the first compile divides
// 80e6 by 80000 to reach 1000.0. Only a divisor set in the user's state is kept, as
// limitsTheDivisor shows with 3.
constexpr tDefault kDefaults[] = {{kSampleRate, 1000.0},          {kSampleTimebaseRate, 80e6},
                                  {kSampleTimebaseDivisor, 1},    {kSampleTimebaseSource, u"80MHzTimebase"},
                                  {kSampleTimebaseEdge, kRising}, {kSampleClockSource, u"di/SampleClockTimebase"},
                                  {kSampleClockEdge, kRising}};

struct tClock : nKVOVX100::tTimingExpert {  // a timing expert as those that derive from it see it
  using tTimingExpert::filterLines, tTimingExpert::sampleClockFilter, tTimingExpert::sampleClockRoute, tTimingExpert::sampleRate,
      tTimingExpert::timebase, tTimingExpert::timebaseDivisor, tTimingExpert::attributes;
  // initialize goes first, since it gives the expert its task, its chassis and its set of keys;
  // applyDefaults then writes into the attributes.
  void start(nHostTest::tTestWorld& world, const tDeviceIdentity& chassis, iTerminalUtilities& terminalUtilities) {
    initialize(&world.task, chassis, terminalUtilities, kQRT5CDIOInputTimingExpertAttributeHash, u"di/SampleClock", world.status);
    applyDefaults(kDefaults, attributes, world.status);
  }
  // Narrows the timebases to those that can be divided to the requested rate within the limits,
  // then selects one, then resolves the rate from it. Each step builds on the one before.
  tSampleClock compile(tStatus2& status, const tDivisors& divisors = {2, kAllOnes}) {
    // Tests compile the same expert again with other rates, so timebases dropped for an earlier
    // rate have to come back first.
    timebase.timebases.reset();
    timebase.timebases.keepDivisible(sampleRate.getRequestedValue(), divisors.minimum, divisors.maximum);
    selectTimebase(u"di/SampleClockTimebase", true, status);
    return resolveSampleClockRate(u"di/SampleClock", divisors, true, status);
  }
};

template <u32 tProduct>
struct tTimingExpertOn : testing::Test {
  tTimingExpertOn() {
    clock.start(world, chassis, *terminals);
    // Takes away what was compiled up to here, so that a test finds only its own routes.
    nHostTest::takeCompiledRoutes();
  }
  // The code is copied before clear wipes it; afterwards the status is ready for the next
  // expectation.
  i32 takeCode() {
    const i32 code = world.status;
    world.status.clear();
    return code;
  }
  // std::type_identity_t keeps the value out of the deduction: T comes from the attribute alone,
  // and a literal such as 3 or u"PFI0" converts to it.
  template <class T>
  void set(tAttribute<T>& attribute, const std::type_identity_t<T>& value) {
    attribute.setAndCommit(nKVVIQ200::kStateUser, value, world.status);
  }
  // Has to stay the first member. Its product exists only during its life, and world may be built
  // with that product; as members go in reverse order, it also outlives world.
  const nHostTest::tTwoSegmentChassis twoSegments;
  nHostTest::tTestWorld world{tProduct, {}};
  const tDeviceIdentity chassis = identifyDevice(world.chassis, u"", world.status);
  const tTerminals terminals = openTerminals(&world.task, world.status);
  tClock clock;
};
using tTimingExpertTest = tTimingExpertOn<0x7945>;

TEST_F(tTimingExpertTest, dividesTheTimebaseToTheRateAlsoWhileTheTaskRuns) {
  EXPECT_EQ(clock.compile(world.status).rate.value, 1000.0);
  EXPECT_EQ(readValue(static_cast<iTimingExpert&>(clock), kSampleTimebaseDivisor, world.status), 80000u);
  nKVVIQ200::tItemList<tControlOperation> operations;
  clock.addControlOperations(nKVWAJ100::kControlCommit, operations, world.status);
  world.task.applyChanges(world.status);
  world.task.getRuntime(world.status)->performControlOperations(operations.items, world.status);
  const auto routes = nHostTest::getConnections();  // in the order of their making
  // The clock takes two hops: the timebase goes to the terminal SampleClockTimebase, and from
  // there the clock goes to SampleClock.
  ASSERT_EQ(routes.size(), 2u);
  EXPECT_EQ(routes[0].source, u"/Dev1/80MHzTimebase");
  EXPECT_THAT(routes[0].destinations, ElementsAre(u"/Dev1/di/SampleClockTimebase"));
  EXPECT_EQ(routes[1].source, u"/Dev1/di/SampleClockTimebase");
  EXPECT_THAT(routes[1].destinations, ElementsAre(u"/Dev1/di/SampleClock"));

  nKVOVX100::tUpdateRateCommittalStrategy updates;
  updates.initialize(&world.task, 7, updates.kInputRate, clock.attributes, world.status);
  updates.setRates(1000.0, 2, kAllOnes, 40e6, world.status);
  clock.sampleRate.setCommittalStrategy(&updates);
  world.task.controlHandler = [](auto&, auto*, auto* reply, tStatus2& status) { reply->writeU32(1, status); };
  set(clock.sampleRate, 3e6);
  // 80e6 / 3e6 is 26.67, and the divisor becomes 27, so the user reads back about 2.963 MHz
  // instead of 3 MHz.
  EXPECT_EQ(clock.sampleRate.getCoercedValue(), 80e6 / 27);
  EXPECT_EQ(clock.timebaseDivisor.getCoercedValue(), 27u);
  clock.addControlOperations(nKVWAJ100::kControlUncommit, operations, world.status);
  // The uncommit is added behind the commit's operations in the same list. Indexes 1 and 2 name
  // the same primitive, as when undoing begins with what was made last.
  EXPECT_EQ(operations.items[2].runtimePrimitiveID, operations.items[1].runtimePrimitiveID);
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tTimingExpertTest, limitsTheDivisor) {
  set(clock.sampleRate, 60e6);
  // 60 MHz would need 80 / 60 = 1.33, less than the smallest divisor allowed, 2.
  clock.compile(world.status);
  // The description has to be read before takeCode clears the status.
  EXPECT_EQ(world.status.getDescription()->getReportItemCount(), 3u);
  EXPECT_EQ(takeCode(), kErrorRateTooHigh);
  EXPECT_EQ(clock.timebaseDivisor.getCoercedValue(), 1u);

  // The first rate is the slowest one possible, 100 kHz over the largest divisor. One sample a day
  // would need 100e3 * 86400 = 8.64e9, more than 32 bits hold, so it ends at the same rate with a
  // positive code, a warning.
  for (const auto& [rate, code] : {std::pair(100e3 / kAllOnes, 0), {1.0 / 86400, 200017}}) {
    set(clock.sampleRate, rate);
    EXPECT_EQ(clock.compile(world.status).rate.value, 100e3 / kAllOnes);
    EXPECT_EQ(takeCode(), code);
  }

  set(clock.sampleRate, 10.0);
  EXPECT_EQ(clock.compile(world.status, {2, 1000}).rate.value, 100.0);  // from the slowest timebase
  EXPECT_EQ(takeCode(), 200017);

  set(clock.timebaseDivisor, 3);
  // 10.0 Hz is still requested, but the user's divisor goes before the rate.
  EXPECT_EQ(clock.compile(world.status).rate.value, 80e6 / 3);
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tTimingExpertTest, followsTheTimebaseOfTheUser) {
  tAttribute<f64>& rate = clock.timebase.rate;
  tAttribute<tCIWString>& source = clock.timebase.route.source;
  set(source, u"20MHzTimebase");
  clock.compile(world.status);
  EXPECT_EQ(rate.getCoercedValue(), 20e6);
  set(source, u"12.8MHzTimebase");
  clock.compile(world.status);
  EXPECT_EQ(rate.getCoercedValue(), 12.8e6);
  // 12.8e6 / 1000.0, the rate still being the default.
  EXPECT_EQ(clock.timebaseDivisor.getCoercedValue(), 12800u);
  set(rate, 12.288e6);
  clock.compile(world.status);
  // The source already fixes 12.8 MHz, so another rate from the user contradicts it.
  EXPECT_EQ(takeCode(), kErrorTimebaseConflict);

  set(source, u"OnboardClock");
  set(rate, 100001.0);
  // OnboardClock leaves the choice to the expert, which goes by the user's rate: 100001 is near
  // enough to 100 kHz, while the 1e6 below fits no timebase and ends in a conflict.
  clock.compile(world.status);
  EXPECT_EQ(rate.getCoercedValue(), 100000.0);
  EXPECT_EQ(source.getCoercedValue(), u"100kHzTimebase");
  EXPECT_EQ(takeCode(), 0);
  set(rate, 1e6);
  clock.compile(world.status);
  EXPECT_EQ(takeCode(), kErrorTimebaseConflict);

  rate.setAllValues(80e6, world.status);
  set(source, u"PFI3");  // nobody knows its rate
  clock.compile(world.status);
  EXPECT_EQ(takeCode(), kErrorTimebaseRateUnknown);
}

TEST_F(tTimingExpertTest, takesASampleClockFromOutside) {
  tAttribute<tCIWString>& source = clock.sampleClockRoute.source;
  set(source, u"PFI0");
  const auto unknown = clock.compile(world.status);
  // 0.0 stands for an unknown rate; externalSource then points to the attribute that named the
  // source.
  EXPECT_EQ(unknown.rate.value, 0.0);
  EXPECT_EQ(unknown.externalSource, &source);
  EXPECT_EQ(nHostTest::takeCompiledRoutes().back().source, u"/Dev1/PFI0");

  set(source, u"/Dev1/20MHzTimebase");
  set(clock.sampleRate, 20e6);
  EXPECT_EQ(clock.compile(world.status).rate.value, 20e6);
  EXPECT_EQ(takeCode(), 0);
  set(clock.sampleRate, 10e6);
  // The clock from this source runs at 20 MHz and is not divided, so a request for 10 MHz is an
  // error.
  clock.compile(world.status);
  EXPECT_EQ(takeCode(), -201002);
}

TEST_F(tTimingExpertTest, givesItsRoutesBackWhenThereIsNoClock) {
  // Without this compile the check below would prove nothing: it makes the routes that the two
  // calls with false have to give up.
  clock.compile(world.status);
  clock.selectTimebase(u"di/SampleClockTimebase", false, world.status);
  clock.resolveSampleClockRate(u"di/SampleClock", {2, kAllOnes}, false, world.status);
  nKVVIQ200::tItemList<tControlOperation> operations;
  clock.addControlOperations(nKVWAJ100::kControlCommit, operations, world.status);
  EXPECT_THAT(operations.items, IsEmpty());
  EXPECT_EQ(takeCode(), 0);
}

using tFilteredTimingExpertTest = tTimingExpertOn<nHostTest::tTwoSegmentChassis::kProduct>;
TEST_F(tFilteredTimingExpertTest, leadsASampleClockThroughTheFilterLinesOfItsSegment) {
  clock.setSegment(1, world.status);
  set(clock.sampleClockRoute.source, u"/Dev1/te0/StartTrigger");
  // configureFilterLines comes after compile because it works on the route that compile has just
  // made; the last compiled route tells which group it passes through.
  const auto getGroup = [&] {
    clock.compile(world.status);
    clock.configureFilterLines(world.status);
    return nHostTest::takeCompiledRoutes().back().passthroughTerminalGroupName;
  };
  EXPECT_EQ(getGroup(), "");
  set(clock.sampleClockFilter.secondEnable, 1);
  // Segments count from 0 in setSegment and from 1 in names, so segment 1 appears as Segment2.
  EXPECT_EQ(getGroup(), "Segment2FilterableInternalTrigger");
  const auto* line = clock.filterLines->getTriggerSpecification(0);
  ASSERT_TRUE(line);
  EXPECT_EQ(line->source, &clock.sampleClockRoute.source);
  EXPECT_EQ(line->sourceDevice, world.chassis);
  EXPECT_EQ(line->sourceLine, terminals->getLineKey(world.chassis, "Segment2/te0/StartTrigger", world.status));
  EXPECT_EQ(line->destinationLine, terminals->getLineKey(world.chassis, "Segment2/di/SampleClock", world.status));
  set(clock.sampleClockRoute.source, u"PFI0");  // has a filter of its own
  EXPECT_EQ(getGroup(), "");
  EXPECT_EQ(takeCode(), 0);
  // With two segments only 0 and 1 exist.
  clock.setSegment(2, world.status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);
  clock.setSegment(0, world.status);
  EXPECT_TRUE(clock.filterLines);
  EXPECT_EQ(takeCode(), 0);
}

// Without initialize the expert has neither task nor attributes, yet each of these calls has to
// return without an error and add no operation.
TEST(timingExpert, isMadeByNameAndThenDoesNothing) {
  tStatus2 status;
  auto* expert = nKVVUX100::newInstanceAs<nKVOVX100::tTimingExpert>("nKVOVX100::tTimingExpert", status);
  ASSERT_TRUE(expert);
  nKVVIQ200::tItemList<tControlOperation> operations;
  expert->setSegment(1, status);
  expert->setSpansSegments(true, status);
  expert->addControlOperations(nKVWAJ100::kControlCommit, operations, status);
  expert->addControlOperations(nKVWAJ100::kControlUncommit, operations, status);
  EXPECT_FALSE(expert->queryTimingAttributePtr(kSampleRate, status));
  EXPECT_THAT(operations.items, IsEmpty());
  nKVVUX100::deleteObject(expert, status);
  EXPECT_EQ(status, 0);
}
}
}

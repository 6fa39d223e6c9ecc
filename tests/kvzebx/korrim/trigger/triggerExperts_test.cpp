/*
 * Tests the start, pause and reference trigger experts of a digital input engine by the routes,
 * tick counts and status codes that they give. A rig holds the three experts over one attribute
 * map; a test sets attributes as a user would, compiles, and then takes the refusal or commits and
 * compares the routes made. Errors gather in the rig's one status, so an expected refusal has to
 * be taken before the next step, and one left over fails the test when the rig is destroyed. Other
 * cases cover a chassis of two segments, one without time sync, and allocations that fail.
 */
#include "triggerExperts.h"
#include "lackOfMemory.h"
#include "tTwoSegmentChassis.h"
#include "triggerRig.h"

namespace nHostTest {
namespace {
using testing::Contains, testing::ElementsAre, testing::UnorderedElementsAre;

struct tEngineTriggers : tTriggerOwner {  // as a timing expert of digital inputs has them
  explicit tEngineTriggers(tTestWorld& world) : tTriggerOwner(world, kQRT5CDIOInputTimingExpertAttributeHash) {}
  void initialize(tStatus2& result) {
    attributes.clear();
    start.initialize(&task, chassis, *terminals, attributes, u"di/StartTrigger", timeRouting, result);
    pause.initialize(&task, chassis, *terminals, attributes, u"di/PauseTrigger", result);
    reference.initialize(&task, chassis, *terminals, attributes, result);
    static constexpr tDefault kRows[] = {{kStartTriggerType, kNone},   {kPauseTriggerType, kNone},       {kReferenceTriggerType, kNone},
                                         {kStartTriggerEdge, kRising}, {kReferenceTriggerEdge, kRising}, {kPauseTriggerLevel, kHigh},
                                         {kStartDelay, 4.0},           {kStartDelayUnits, kTicks},       {kStartTriggerTimescale, kDeviceTimescale}};
    // Follows the experts' initialize, which brings their attributes into the map that was just
    // cleared; before that there is nothing to give a default to.
    applyDefaults(kRows, attributes, result);
    timingType.setAllValues(kSampleClock, result);
    sampleMode.setAllValues(kFinite, result);
  }
  // The routes of the last compile go before the experts add theirs. Tests compile one rig many
  // times with other sources, and old routes would otherwise show up in the exact lists.
  void compile(tStatus2& result) {
    start.prepare(result);
    clearRoutes();
    start.compile(timingType, clocks, ticks, result);
    pause.compile(timingType, result);
    reference.compile(timingType, sampleMode, result);
  }
  std::vector<std::string> commit() {
    compile(status);
    return listCommittedRoutes([&](u32 code, tControlOperationAdder& adder) {
      for (tTriggerExpert* trigger : std::initializer_list<tTriggerExpert*>{&start, &pause, &reference})
        trigger->addControlOperations(code, adder, status);
    });
  }
  tAttribute<i32> timingType{kSampleTimingType}, sampleMode{kSampleMode};
  // One sample period is 80e6 / 1000 = 80,000 ticks with these rates. Tests overwrite tickRate,
  // and an empty one means that the rate is unknown.
  tStartDelayClocks clocks{.sampleRate = 1000.0, .tickRate = 80e6, .minimumTicks = 2};
  u32 ticks = 0;
  tStartTriggerExpert start;
  tPauseTriggerExpert pause;
  tReferenceTriggerExpert reference;
};

// Member order counts: twoSegments is built before the world that may use its product, and the rig
// comes last because its constructor takes the world.
struct triggerExperts : testing::Test {
  explicit triggerExperts(u32 product = tTestProducts::kChassis) : world(product, {}) { rig.initialize(rig.status); }
  tTwoSegmentChassis twoSegments;
  tTestWorld world;
  tEngineTriggers rig{world};
};
struct triggerExpertsInSegments : triggerExperts {
  triggerExpertsInSegments() : triggerExperts(tTwoSegmentChassis::kProduct) {}
};
}

TEST_F(triggerExperts, routeWhatTheUserChooses) {
  // Even with no trigger chosen, each of the three terminals gets a source: software for start and
  // reference, the inverted High for pause.
  EXPECT_THAT(rig.commit(),
              ElementsAre("Software -> /Dev1/di/StartTrigger", "/Dev1/High ~> /Dev1/di/PauseTrigger", "Software -> /Dev1/di/ReferenceTrigger"));
  EXPECT_EQ(rig.get(kPauseTriggerTerminal), u"/Dev1/di/PauseTrigger");
  rig.set(kPretriggerSamples, 100);
  // The 100 samples are kept but count as 0 while the reference type is kNone; the same value
  // comes back below once the type is kDigitalEdge.
  EXPECT_EQ(rig.reference.getPretriggerSamples(rig.status), 0u);

  rig.set(kStartTriggerType, kDigitalEdge);
  rig.set(kStartTriggerSource, u"PFI0");
  rig.set(kStartTriggerEdge, kFalling);
  rig.set(kStartTriggerExports, {u"PFI3"});
  rig.set(kPauseTriggerType, kDigitalLevel);
  rig.set(kPauseTriggerSource, u"PFI1");
  rig.set(kReferenceTriggerType, kDigitalEdge);
  rig.set(kReferenceTriggerSource, u"PFI2");
  // The falling edge and the level kHigh each invert their route, the rising reference edge does
  // not. The export begins at the engine's own terminal, behind the inversion, so it is plain too.
  EXPECT_THAT(rig.commit(), ElementsAre("/Dev1/PFI0 ~> /Dev1/di/StartTrigger", "/Dev1/di/StartTrigger -> /Dev1/PFI3",
                                        "/Dev1/PFI1 ~> /Dev1/di/PauseTrigger", "/Dev1/PFI2 -> /Dev1/di/ReferenceTrigger"));
  EXPECT_EQ(rig.reference.getPretriggerSamples(rig.status), 100u);
  rig.set(kPauseTriggerLevel, kLow);
  EXPECT_THAT(rig.commit(), Contains("/Dev1/PFI1 -> /Dev1/di/PauseTrigger"));
}

TEST_F(triggerExperts, refuseWhatTheTaskCannotHave) {
  // The comma makes the compile finish before the error is taken. Taking it also clears the
  // status, so the next refusal starts afresh.
  const auto refuse = [&] { return rig.compile(rig.status), rig.takeError(); };
  rig.set(kReferenceTriggerType, kDigitalEdge);
  EXPECT_EQ(refuse(), "-200797 43=5172");
  rig.set(kReferenceTriggerSource, u"/Dev9/PFI0");
  EXPECT_THAT(refuse(), testing::StartsWith("-200220"));
  // The trigger's own terminal cannot be its source.
  rig.set(kReferenceTriggerSource, u"di/ReferenceTrigger");
  EXPECT_THAT(refuse(), testing::HasSubstr("=5172"));
  rig.set(kReferenceTriggerSource, u"PFI0");
  rig.sampleMode.setAllValues(kContinuous, rig.status);
  EXPECT_EQ(refuse(), "-200358 43=5145, 83=10150, 43=4864, 83=10123");
  // The sample mode is still kContinuous, so this code shows that the timing type is judged before
  // it.
  rig.timingType.setAllValues(kOnDemand, rig.status);
  EXPECT_EQ(refuse(), "-200262 43=5145, 83=10150, 43=4935, 83=10390");
  rig.set(kReferenceTriggerType, kAnalogEdge);
  EXPECT_EQ(refuse(), "-50150");
  // With kNone the timing type and sample mode refused above no longer matter, and the three
  // routes are made.
  rig.set(kReferenceTriggerType, kNone);
  EXPECT_EQ(rig.commit().size(), 3u);
}

TEST_F(triggerExperts, turnTheStartDelayIntoTicks) {
  // Seconds round up, so 80.2 at 1 tick per second gives 81, but an excess as small as 4e-9 is
  // dropped. Sample periods and ticks round down: 0.025 periods of 100e3 / 1000 = 100 ticks are
  // 2.5 and give 2, while 4.99999995 still counts as 5.
  const struct {
    i32 units;
    f64 delay;
    f64k tickRate;
    i32 result;
    // A delay under the minimum of 2 ticks gives 2, and so does NaN. 60 s at 80 MHz would be 4.8e9
    // ticks, more than a u32 holds, and gives kAllOnes. Without a tick rate, or with kHertz, the
    // count is not written.
    u32 ticks;
    // What kStartDelay reads after the compile: the whole ticks turned back into the row's unit,
    // as 2 / 100 = 0.02 periods. A refused delay reads as it was set.
    f64 realized;
  } rows[] = {{kSeconds, 1e-6, 80e6, 0, 80, 1e-6},
              {kSeconds, 80.000000004, 1.0, 0, 80, 80},
              {kSeconds, 80.2, 1.0, 0, 81, 81},
              {kSamplePeriods, 2, 100e3, 0, 200, 2},
              {kSamplePeriods, 0.025, 100e3, 0, 2, 0.02},
              {kTicks, 4.99999995, {}, 0, 5, 5},
              {kTicks, 5.5, {}, 0, 5, 5},
              {kTicks, 1, {}, -200333, 2, 1},
              {kTicks, std::numeric_limits<f64>::quiet_NaN(), {}, -200333, 2, std::numeric_limits<f64>::quiet_NaN()},
              {kSeconds, 60, 80e6, -200334, kAllOnes, 60},
              {kSeconds, 1, {}, -200149, 0, 1},
              {kHertz, 3, 80e6, -50003, 0, 3}};
  for (const auto& row : rows) {
    rig.set(kStartDelayUnits, row.units);
    rig.set(kStartDelay, row.delay);
    rig.clocks.tickRate = row.tickRate;
    // Keeps the count of the row before from passing as this one's; the last two rows rely on it.
    rig.ticks = 0;
    rig.compile(rig.status);
    EXPECT_EQ(rig.takeCode(), row.result) << row.delay;
    EXPECT_EQ(rig.ticks, row.ticks) << row.delay;
    EXPECT_THAT(rig.get(kStartDelay), testing::NanSensitiveDoubleEq(row.realized));
  }

  rig.set(kStartDelay, 0.001);
  for (const auto& [units, frequency] : {std::pair(kSeconds, 1e3), {kSamplePeriods, 5e5}, {kTicks, 0.0}}) {
    rig.set(kStartDelayUnits, units);
    // Seconds give 1 / 0.001 = 1e3, sample periods 500 / 0.001 = 5e5. For ticks the frequency is
    // not known, which the check below turns into 0.
    const f64k found = rig.start.getDelayFrequency(500.0, rig.status);
    EXPECT_DOUBLE_EQ(found.known ? found.value : 0.0, frequency);
  }
  // 0.001 periods of 100 ticks are 0.1 tick, below the minimum. The error also carries the least
  // delay in the same unit, 2 / 100 = 0.02.
  rig.set(kStartDelayUnits, kSamplePeriods);
  rig.clocks.tickRate = 100e3;
  rig.compile(rig.status);
  EXPECT_EQ(rig.takeError(), "-200333 43=6230, 83=0.001, 116=0.02");
}

TEST_F(triggerExperts, countTheDelayThatWasAskedForWithAnotherTickRate) {
  rig.set(kStartDelayUnits, kSeconds);
  rig.set(kStartDelay, 25e-6);
  // 25e-6 s at 100 kHz are 2.5 ticks, rounded up to 3, which is 30e-6 s. The second count must
  // start from the 25e-6 asked for and give 2000, not from the rounded delay, which would give
  // 2400.
  for (const auto& [tickRate, ticks] : {std::pair(100e3, 3u), {80e6, 2000u}}) {
    rig.clocks.tickRate = tickRate;
    rig.compile(rig.status);
    EXPECT_EQ(rig.ticks, ticks);
    EXPECT_DOUBLE_EQ(rig.start.getDelayFrequency(1000.0, rig.status).value, 40e3);
  }
}

TEST_F(triggerExperts, allowNoDelayWithAClockFromOutside) {
  tAttribute<tCIWString> clock{kSampleClockSource};
  clock.setAllValues(u"PFI4", rig.status);
  // With a conflicting clock the default of 4 ticks still passes; only the delay set by the user
  // below is refused.
  rig.clocks.conflicting = &clock;
  rig.compile(rig.status);
  EXPECT_EQ(rig.ticks, 4u);
  rig.set(kStartDelay, 5.0);
  rig.compile(rig.status);
  EXPECT_EQ(rig.takeError(), "-200436 43=6226, 83=PFI4, 43=6230, 83=5");
}

TEST_F(triggerExperts, startByTimeInPlaceOfAnEdgeAndBack) {
  // Collects the control codes under which the start trigger adds an operation for the time
  // trigger's primitive. The settings may be absent, as without a time trigger, and then the list
  // is empty.
  const auto listCodes = [&] {
    nKVVIQ200::tItemList<tControlOperation> operations;
    using enum nKVWAJ100::tControlCode;
    for (const u32 code : {kControlCommit, kControlPreStart, kControlStart, kControlStop, kControlPostStop, kControlUncommit})
      rig.start.addControlOperations(code, operations, rig.status);
    std::vector<u32> codes;
    const auto* settings = rig.task.findSettings<nKVOVR100::tChassisCorratTimeTriggerSettings>();
    for (const auto& [id, code] : operations.items)
      if (settings && id == settings->getRuntimePrimitiveID(rig.status)) codes.push_back(code);
    return codes;
  };
  const auto listStarts = [&] {
    auto routes = rig.commit();
    std::erase_if(routes, [](const std::string& route) { return !route.ends_with("StartTrigger"); });
    return routes;
  };
  rig.set(kStartTriggerSource, u"PFI0");
  rig.set(kStartTriggerEdge, kFalling);
  rig.set(kStartTriggerTime, {.fraction = 0, .seconds = 4'000'000'000});
  // The second round goes back from time to edge: the source and edge set once above must still
  // hold, and no time operation may remain.
  for (int round = 0; round < 2; ++round) {
    rig.set(kStartTriggerType, kDigitalEdge);
    EXPECT_THAT(listStarts(), ElementsAre("/Dev1/PFI0 ~> /Dev1/di/StartTrigger"));
    EXPECT_THAT(listCodes(), testing::IsEmpty());
    rig.set(kStartTriggerType, kTime);
    // Has to run before listCodes, which does not compile and sees what the last compile left.
    EXPECT_THAT(listStarts(), ElementsAre("/Dev1/TimeTrigger0 -> /Dev1/di/StartTrigger"));
    EXPECT_THAT(listCodes(), ElementsAre(1, 4100, 2, 4101, 4));
  }
}

TEST(startTriggerExpert, cannotStartByTimeOnAChassisWithoutIt) {
  tProductVariant timeless(0x7945, 0x7945);
  // Taken away before the product is added. Both objects are declared ahead of the world, so they
  // outlive it.
  timeless.chassis.timeSync = nullptr;
  const tAddedProduct added(timeless.product, timeless.defaults);
  tTestWorld world(0x7945, {});
  tEngineTriggers rig(world);
  rig.initialize(rig.status);
  rig.set(kStartTriggerType, kTime);
  rig.start.prepare(rig.status);
  EXPECT_EQ(rig.takeCode(), -209843);
  // Compile must refuse by itself too, since takeCode has cleared the error from prepare.
  rig.start.compile(rig.timingType, rig.clocks, rig.ticks, rig.status);
  EXPECT_EQ(rig.takeCode(), -209843);
}

TEST_F(triggerExpertsInSegments, filterWhatNoTerminalCanAndCrossOnlyWithATrigger) {
  const tFilterLines lines = openFilterLines(&rig.task, rig.chassis, *rig.terminals, 1, rig.status);
  rig.start.reserveFilterLine(lines, rig.status);
  // Segment 1 counts from zero and shows as Segment2 in the routes. The reference trigger is not
  // moved and stays in Segment1.
  for (tTriggerExpert* trigger : std::initializer_list<tTriggerExpert*>{&rig.start, &rig.pause}) {
    trigger->setSegment(1);
    trigger->setSpansSegments(true);
  }
  rig.set(kStartTriggerType, kDigitalEdge);
  rig.set(kStartTriggerFilter.enable, 1);
  rig.set(kStartTriggerSource, u"ao/StartTrigger");
  // Only the start trigger crosses to Segment1; the pause trigger may span segments too, but has
  // no trigger chosen and gets no such route.
  EXPECT_THAT(rig.commit(),
              UnorderedElementsAre("/Dev1/Segment2/ao/StartTrigger -> /Dev1/Segment2/di/StartTrigger via Segment2FilterableInternalTrigger",
                                   "/Dev1/Segment2/di/StartTrigger -> /Dev1/Segment1/di/StartTrigger", "/Dev1/High ~> /Dev1/Segment2/di/PauseTrigger",
                                   "Software -> /Dev1/Segment1/di/ReferenceTrigger"));
  rig.start.configureFilterLine(lines, rig.status);
  // An assertion, because the next line dereferences the specification.
  ASSERT_TRUE(lines->getTriggerSpecification(0));
  EXPECT_EQ(lines->getTriggerSpecification(0)->sourceLine, rig.terminals->getLineKey(world.chassis, "Segment2/ao/StartTrigger", rig.status));

  rig.set(kStartTriggerSource, u"PFI0");
  // From PFI0 the route needs no filterable group, although the filter is still enabled.
  EXPECT_THAT(rig.commit(), Contains("/Dev1/PFI0 -> /Dev1/Segment2/di/StartTrigger"));
  rig.set(kStartTriggerType, kNone);
  rig.start.configureFilterLine(lines, rig.status);
  EXPECT_FALSE(lines->getTriggerSpecification(0));
}

TEST(engineTriggers, tellOfLackOfMemory) {
  tTestWorld world(tTestProducts::kChassis, {});
  // Optional, so that each run can build a fresh rig in place, outside the allocations that work
  // makes.
  std::optional<tEngineTriggers> rig;
  const auto work = [&](tStatus2& status) {
    rig->initialize(rig->status);
    rig->set(kPauseTriggerType, kDigitalLevel);
    rig->set(kPauseTriggerSource, u"PFI1");
    rig->set(kPauseTriggerExports, {u"PFI3"});
    rig->compile(rig->status);
    // Hands the error to the sweep and leaves the rig's status clear, as both the later commit and
    // the rig's destructor need it.
    status = std::exchange(rig->status, {});
  };
  EXPECT_EQ(sweepAllocations({.prepare = [&] { rig.emplace(world); },
                              .work = work,
                              .observe = [&] { return testing::PrintToString(rig->commit()); },
                              .recover = [&] { rig.emplace(world); },
                              .cleanUp = [&] { rig.reset(); }}),
            "");
}
}

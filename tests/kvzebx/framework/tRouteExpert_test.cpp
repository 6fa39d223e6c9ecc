/*
 * Tests the experts that turn source, polarity and export attributes into routes on a chassis. The
 * fixture lets three of them share one attribute map; the tests set attributes, have a route
 * compiled and take it from a global record to compare terminals and modifiers. Some go further
 * and have the commit operations performed, to see the connections that result. Other subjects are
 * the choice of a fast terminal, the names of the onboard clock and the behavior after errors and
 * without memory.
 */
#include "tRouteExpert.h"
#include <gmock/gmock.h>
#include "lackOfMemory.h"
#include "tTestWorld.h"

namespace nKVHARLEK_1_0 {
namespace {
using testing::ElementsAre, testing::IsEmpty;
// Has to hold the keys of all three experts in the fixture, since their attributes go into the one
// map.
constexpr tAttributeHash kKeys({kSampleTimebaseSource, kSampleTimebaseEdge, kPauseTriggerSource, kPauseTriggerLevel, kSampleClockExports});

struct tRouteExpertTest : testing::Test {
  tRouteExpertTest() {
    // The map gets its keys before an expert is initialized with it.
    attributes.initialize(&world.task, kKeys, world.status);
    timebase.initialize(&world.task, chassis, *terminals, attributes, world.status);
    pause.initialize(&world.task, chassis, *terminals, attributes, world.status);
    exports.initialize(&world.task, chassis, *terminals, attributes, world.status);
    timebase.source.setAllValues(u"80MHzTimebase", world.status);
    // Drops what was recorded so far, so that takeRoute() counts the routes of this test alone.
    nHostTest::takeCompiledRoutes();
  }
  // A test that provokes an error therefore needs a status of its own.
  ~tRouteExpertTest() override { EXPECT_EQ(world.status, 0); }
  static nKVDUZ220::tRoute takeRoute() {
    const auto routes = nHostTest::takeCompiledRoutes();
    // Gives a default route for none or for several, so there is no access to an empty list.
    return routes.size() == 1 ? routes[0] : nKVDUZ220::tRoute();
  }
  // Stands first, because the identity and the terminals below are built from it.
  nHostTest::tTestWorld world{0x7945, {0x7944}};
  const tDeviceIdentity chassis = identifyDevice(world.chassis, u"", world.status);
  const tTerminals terminals = openTerminals(&world.task, world.status);
  tZEBAttributeMap attributes;
  tEdgeInvertibleInputRouteExpert timebase{kSampleTimebaseSource, kSampleTimebaseEdge, true};
  tLevelInvertibleInputRouteExpert pause{kPauseTriggerSource, {kPauseTriggerLevel}, false};
  tOutputRouteExpert exports{kSampleClockExports};
};

TEST_F(tRouteExpertTest, invertsWhatIsActiveOnFallingEdgesAndHighLevels) {
  timebase.routeAndCompile(u"PFI0", u"ai/SampleClock", 0, world.status);
  EXPECT_EQ(takeRoute().signalModifiers, 0u);
  for (const auto& [edge, modifiers] : {std::pair(kRising, 0u), {kFalling, 2u}}) {
    timebase.polarity.setAllValues(edge, world.status);
    // Gets no terminals, so the result rests on what the routeAndCompile() call above left in the
    // expert.
    timebase.compileWithPolarity(world.status);
    const nKVDUZ220::tRoute route = takeRoute();
    EXPECT_EQ(route.signalModifiers, modifiers);
    EXPECT_EQ(route.sourceAttribute, i32{kSampleTimebaseSource});
    EXPECT_EQ(route.polarityAttribute, i32{kSampleTimebaseEdge});
  }
  // The inversion is toggled and not just set: 0 becomes 2, and a 2 passed in becomes 0, so two
  // inversions cancel.
  for (const auto& [modifiers, inverted] : {std::pair(0u, 2u), {2u, 0u}}) {
    pause.routeAndCompile(u"High", u"ai/PauseTrigger", modifiers, world.status);
    EXPECT_EQ(takeRoute().signalModifiers, inverted);
  }
  for (const auto& [level, modifiers] : {std::pair(kLow, 0u), {kHigh, 2u}}) {
    pause.polarity.setAllValues(level, world.status);
    pause.compileWithPolarity(kFilterableInternalTriggerGroup, world.status);
    EXPECT_EQ(takeRoute().signalModifiers, modifiers);
  }
}

TEST_F(tRouteExpertTest, bringsFastTimebasesToTheFastTerminal) {
  // The rate alone doesn't decide: 10MHzTimebase goes to the HF terminal, but 20MHzTimebase to the
  // plain one. In the second row the destination has the ending already; it isn't added twice, and
  // its case is kept.
  const struct {
    const char16_t *source, *destination, *expected;
  } rows[] = {{u"12.8MHzTimebase", u"ai/SampleClockTimebase", u"/Dev1/ai/SampleClockTimebaseHF"},
              {u"/Dev1Bank1/13.1072mhztimebase", u"ai/SampleClockTimebasehf", u"/Dev1/ai/SampleClockTimebasehf"},
              {u"10MHzTimebase", u"te0/SampleClockTimebase", u"/Dev1/te0/SampleClockTimebaseHF"},
              {u"20MHzTimebase", u"ai/SampleClockTimebase", u"/Dev1/ai/SampleClockTimebase"}};
  for (const auto& row : rows) {
    timebase.routeAndCompile(row.source, row.destination, 0, world.status);
    EXPECT_THAT(takeRoute().destinations, ElementsAre(row.expected));
  }
}

TEST_F(tRouteExpertTest, findsTheFastTerminalOrTellsOfLackOfMemory) {
  std::optional<nHostTest::tTaskObject> task;
  std::optional<tEdgeInvertibleInputRouteExpert> route;
  const auto prepare = [&] {
    // The map outlives the runs, while task and expert are made anew in each, so it must be empty
    // before the new expert joins it.
    attributes.clear();
    route.emplace(kSampleTimebaseSource, kSampleTimebaseEdge, true).initialize(&task.emplace(), chassis, *terminals, attributes, world.status);
    nHostTest::takeCompiledRoutes();
  };
  const auto observe = [&] {
    // Changes are applied before the operations are performed. The text is made from the
    // connections that result, not from the compiled routes, and thus shows whether the route
    // really works.
    task->applyChanges(world.status);
    nKVVIQ200::tItemList<tControlOperation> operations;
    route->addCommitControlOperations(operations, world.status);
    task->getRuntime(world.status)->performControlOperations(operations.items, world.status);
    std::string text;
    for (const nKVDUZ220::tRoute& made : nHostTest::getConnections()) text += toNarrow(made.source + u" " + made.destinations[0]).view();
    return text;
  };
  const auto work = [&](tStatus2& status) { route->routeAndCompile(u"13.1072MHzTimebase", u"ai/SampleClockTimebase", 0, status); };
  // The expert goes before the task, since it was initialized with a pointer to it.
  EXPECT_EQ(nHostTest::sweepAllocations({.prepare = prepare, .work = work, .observe = observe, .cleanUp = [&] { route.reset(), task.reset(); }}), "");
}

TEST_F(tRouteExpertTest, doesNothingAfterAFailedInitialization) {
  tStatus2 status;
  // With an error already set, each call below must do nothing and leave the code at -1. The
  // terminal then comes back empty.
  status.setCode(-1, "test");
  tEdgeInvertibleInputRouteExpert route(kSampleTimebaseSource, kSampleTimebaseEdge, true);
  route.initialize(&world.task, chassis, *terminals, attributes, status);
  route.routeAndCompile(u"PFI0", u"ai/SampleClock", 0, status);
  route.storeExpandedSourceTerminal(status);
  EXPECT_EQ(route.getDestinationTerminal(status), u"");
  EXPECT_EQ(status, -1);
}

TEST_F(tRouteExpertTest, knowsTheOnboardClockByAllItsNames) {
  // The empty name counts too, and case and device prefix make no difference.
  for (const char16_t* name : {u"", u"onboardclock", u"80MHzTimebase", u"/Dev1/80mhztimebase"})
    EXPECT_TRUE(timebase.isOnboardClock(name, world.status));
  EXPECT_FALSE(timebase.isOnboardClock(u"20MHzTimebase", world.status));
  pause.source.setAllValues(u"PFI1", world.status);
  // This expert was built with false as its last argument and doesn't know the name OnboardClock.
  // Its source PFI1, which was given to all values at once, still passes the next check.
  EXPECT_FALSE(pause.isOnboardClock(u"OnboardClock", world.status));
  EXPECT_TRUE(pause.isSourceOnboardClock(world.status));
  pause.storeExpandedSourceTerminal(world.status);
  // The full name goes into the coerced value.
  EXPECT_EQ(pause.source.getCoercedValue(), u"/Dev1/PFI1");
}

TEST_F(tRouteExpertTest, exportsToWhatTheUserLists) {
  exports.destinations.setValue(nKVVIQ200::kStateUser, {u"", u"PFI0", u"/Dev1/PFI1"}, world.status);
  exports.compileExportedSignal(u"ai/SampleClock", 0, world.status);
  // The empty entry is gone, and the short name has got its device.
  EXPECT_THAT(exports.destinations.getCoercedValue(), ElementsAre(u"/Dev1/PFI0", u"/Dev1/PFI1"));
  const nKVDUZ220::tRoute route = takeRoute();
  EXPECT_EQ(route.source, u"/Dev1/ai/SampleClock");
  EXPECT_EQ(route.destinations, exports.destinations.getCoercedValue());
  EXPECT_EQ(route.destinationAttribute, i32{kSampleClockExports});

  const auto work = [&](tStatus2& status) { exports.compileExportedSignal(u"ai/SampleClock", 0, status); };
  EXPECT_EQ(nHostTest::sweepAllocations({.work = work}), "");
  // The sweep compiled routes too; without this they would spoil the check for an empty list
  // below.
  nHostTest::takeCompiledRoutes();

  exports.destinations.setValue(nKVVIQ200::kStateUser, {u""}, world.status);
  exports.compileExportedSignal(u"ai/SampleClock", 0, world.status);
  EXPECT_THAT(nHostTest::takeCompiledRoutes(), IsEmpty());
  nKVVIQ200::tItemList<tControlOperation> operations;
  exports.addCommitControlOperations(operations, world.status);
  // A list with nothing but an empty name also gives up the earlier route, so nothing is left to
  // commit.
  EXPECT_THAT(operations.items, IsEmpty());
}
}
}

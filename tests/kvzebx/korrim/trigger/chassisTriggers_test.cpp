/*
 * Checks which routes the start, pause and reference triggers of a chassis commit, and which
 * errors they give. The fixture joins a world and a rig; a test sets attributes, then commit
 * selects the sub experts for the trigger types, compiles and lists the routes as text, "->" for a
 * plain route and "~>" for an inverted one. Errors collect in the rig's status, which commit does
 * not check, so tests take the code themselves. The last test repeats the work under failing
 * allocations.
 */
#include "lackOfMemory.h"
#include "tTwoSegmentChassis.h"
#include "triggerRig.h"

namespace nHostTest {
namespace {
using testing::Contains, testing::ElementsAre, testing::UnorderedElementsAre;

struct chassisTriggers : testing::Test {
  explicit chassisTriggers(u32 product = 0x7945) : world(product, {}) {
    rig.filterLines = openFilterLines(&rig.task, rig.chassis, *rig.terminals, 1, rig.status);
    rig.initialize(false, rig.status);
  }
  // Selection has to come before compile, which works with the sub experts selected last, even if
  // the type attribute has changed since.
  std::vector<std::string> commit() {
    rig.triggers.selectSubExperts(rig.status);
    rig.compile(rig.status);
    return rig.listCommittedRoutes();
  }
  std::vector<std::string> listStarts() {
    auto routes = commit();
    std::erase_if(routes, [](const std::string& route) { return route.find("StartTrigger") == std::string::npos; });
    return routes;
  }
  // Members are built in the order of declaration, so the two-segment product exists before
  // chassisTriggersInSegments builds its world from that product's number, and the rig comes after
  // the world it refers to.
  tTwoSegmentChassis twoSegments;
  tTestWorld world;
  tHolderRig rig{world};
};
struct chassisTriggersInSegments : chassisTriggers {
  chassisTriggersInSegments() : chassisTriggers(tTwoSegmentChassis::kProduct) {}
};
}

TEST_F(chassisTriggers, invertFallingEdgesAndHighLevels) {
  // Without any trigger set, start and reference come from software and the pause input is tied to
  // a constant level.
  EXPECT_THAT(commit(),
              ElementsAre("Software -> /Dev1/ai/StartTrigger", "/Dev1/High -> /Dev1/ai/PauseTrigger", "Software -> /Dev1/ai/ReferenceTrigger"));
  rig.set(kPauseTriggerType, kDigitalLevel);
  rig.set(kReferenceTriggerType, kDigitalEdge);
  rig.set(kReferenceTriggerSource, u"PFI2");
  rig.set(kReferenceTriggerExports, {u"PFI3", u"/Dev1/PFI4"});
  EXPECT_THAT(commit(), UnorderedElementsAre("Software -> /Dev1/ai/StartTrigger", "/Dev1/PFI1 ~> /Dev1/ai/PauseTrigger",
                                             "/Dev1/PFI2 -> /Dev1/ai/ReferenceTrigger", "/Dev1/ai/ReferenceTrigger -> /Dev1/PFI3",
                                             "/Dev1/ai/ReferenceTrigger -> /Dev1/PFI4"));
  // The exports were given as "PFI3" and "/Dev1/PFI4"; both are read back with the device's name
  // in front.
  EXPECT_THAT(rig.get(kReferenceTriggerExports), ElementsAre(u"/Dev1/PFI3", u"/Dev1/PFI4"));
  rig.set(kPauseTriggerLevel, kLow);
  rig.set(kReferenceTriggerEdge, kFalling);
  rig.set(kReferenceTriggerExports, {});
  // The list is complete, so it also shows that the two export routes of the commit before are
  // gone.
  EXPECT_THAT(commit(), UnorderedElementsAre("Software -> /Dev1/ai/StartTrigger", "/Dev1/PFI1 -> /Dev1/ai/PauseTrigger",
                                             "/Dev1/PFI2 ~> /Dev1/ai/ReferenceTrigger"));
}

TEST_F(chassisTriggers, keepTheKindBeforeWhenOneIsRefused) {
  rig.set(kStartTriggerType, kDigitalEdge);
  rig.triggers.selectSubExperts(rig.status);
  for (const i32 type : {kAnalogEdge, kAnalogWindow, kAnalogMultiEdge}) {
    rig.set(kStartTriggerType, type);
    rig.triggers.selectSubExperts(rig.status);
    EXPECT_EQ(rig.takeCode(), -200214);
  }
  // Compiles without a new selection: the type attribute still holds the refused kAnalogMultiEdge,
  // yet the route is that of the digital edge selected first.
  rig.compile(rig.status);
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1/PFI0 -> /Dev1/ai/StartTrigger"));
  EXPECT_EQ(rig.triggers.start.getTriggerWindow(rig.status), 0.0);

  rig.set(kStartTriggerType, kNone);
  // The start trigger is back to kNone, so the code below can only come from the pause trigger,
  // whose attribute gets kDigitalEdge directly and not through rig.set.
  needAttribute(rig.attributes, kPauseTriggerType, rig.status)->setAllValues(kDigitalEdge, rig.status);
  rig.triggers.selectSubExperts(rig.status);
  EXPECT_EQ(rig.takeCode(), -50150);
}

TEST(chassisStartTrigger, cannotStartByTimeOnAChassisWithoutIt) {
  // A variant under the same product number, without the time synchronization record. It is added
  // before the world is built, and the refusal comes at selection, without a compile.
  tProductVariant timeless(0x7945, 0x7945);
  timeless.chassis.timeSync = nullptr;
  const tAddedProduct added(timeless.product, timeless.defaults);
  tTestWorld world(0x7945, {});
  tHolderRig rig(world);
  rig.initialize(true, rig.status);
  rig.set(kStartTriggerType, kTime);
  rig.triggers.selectSubExperts(rig.status);
  EXPECT_EQ(rig.takeCode(), -209843);
}

TEST_F(chassisTriggersInSegments, tellTheFilterLinesAndTheirUsers) {
  // Segments count from 0 here, so index 1 shows up as "Segment2" in the terminal names.
  rig.triggers.setSegment(1, false, rig.status);
  rig.set(kStartTriggerType, kDigitalEdge);
  rig.set(kStartTriggerSource, u"PFI5");
  EXPECT_THAT(listStarts(), ElementsAre("/Dev1/PFI5 -> /Dev1/Segment2/ai/StartTrigger"));
  ASSERT_TRUE(rig.filterLines->getTriggerSpecification(0));
  EXPECT_EQ(rig.filterLines->getTriggerSpecification(0)->destinationLine, kAllOnes);

  const struct {
    u32 enable, secondEnable;
    f64 width;
    // At a timebase of 1e6 a tick lasts 1e-6 s. With enable set, a width of two ticks makes a
    // user, while half a tick or 0 does not, even with secondEnable. secondEnable alone does
    // without a width.
    bool isUser;
  } rows[] = {{1, 0, 2e-6, true}, {1, 0, 0.5e-6, false}, {1, 1, 0, false}, {0, 1, 0, true}, {0, 0, 2e-6, false}};
  rig.set(kStartTriggerFilter.timebaseRate, 1e6);
  for (const auto& row : rows) {
    rig.set(kStartTriggerFilter.enable, row.enable);
    rig.set(kStartTriggerFilter.secondEnable, row.secondEnable);
    rig.set(kStartTriggerFilter.minimumPulseWidth, row.width);
    // The route goes through the internal line in all five rows, even with both enables 0; the
    // rows differ only in the list of users.
    EXPECT_THAT(listStarts(), ElementsAre("/Dev1/PFI5 -> /Dev1/Segment2/ai/StartTrigger via Segment2FilterableInternalTrigger"));
    const auto& told = *rig.filterLines->getTriggerSpecification(0);
    EXPECT_EQ(std::tie(told.kind, told.flag, told.sourceDevice, told.sourceLine, told.destinationDevice, told.destinationLine),
              std::tuple(0u, 1u, world.chassis, 5u, world.chassis, 2u));
    EXPECT_EQ(rig.filterUsers.filterLines, row.isUser ? tVector<u32>{0} : tVector<u32>());
    EXPECT_EQ(rig.filterUsers.terminals, row.isUser ? tVector<tWString>{u"/Dev1/Segment2/?/StartTrigger"} : tVector<tWString>());
  }

  rig.set(kStartTriggerType, kNone);
  EXPECT_THAT(listStarts(), ElementsAre("Software -> /Dev1/Segment2/ai/StartTrigger"));
  // Going back to no trigger has to withdraw the specification, or the filter line would still be
  // described by the old source.
  EXPECT_FALSE(rig.filterLines->getTriggerSpecification(0));

  rig.set(kStartTriggerType, kDigitalEdge);
  rig.set(kStartTriggerFilter.enable, 1);
  // The chassis has two segments, so index 2 is one past the last.
  rig.triggers.setSegment(2, false, rig.status);
  commit();
  EXPECT_EQ(rig.takeCode(), -50150);
}

TEST_F(chassisTriggersInSegments, crossToTheOtherSegmentWithTheStartAndWithRealTriggers) {
  rig.set(kPauseTriggerType, kDigitalLevel);
  rig.triggers.setSegment(0, true, rig.status);
  // The software start crosses to the second segment, the software reference does not. The pause
  // trigger is inverted once, on its way into the first segment, and crosses plainly.
  EXPECT_THAT(commit(),
              UnorderedElementsAre("Software -> /Dev1/Segment1/ai/StartTrigger", "/Dev1/Segment1/ai/StartTrigger -> /Dev1/Segment2/ai/StartTrigger",
                                   "/Dev1/PFI1 ~> /Dev1/Segment1/ai/PauseTrigger", "/Dev1/Segment1/ai/PauseTrigger -> /Dev1/Segment2/ai/PauseTrigger",
                                   "Software -> /Dev1/Segment1/ai/ReferenceTrigger"));
}

TEST(chassisTriggersWithoutMemory, tellSoAndWorkAtTheNextTry) {
  const tTwoSegmentChassis twoSegments;
  tTestWorld world(tTwoSegmentChassis::kProduct, {});
  std::optional<tHolderRig> rig;
  const auto open = [&] {
    // emplace replaces the whole rig, so a try cannot profit from what the one before it left
    // behind.
    rig.emplace(world);
    rig->filterLines = openFilterLines(&rig->task, rig->chassis, *rig->terminals, 0, rig->status);
  };
  const auto work = [&](tStatus2& status) {
    rig->triggers.selectSubExperts(status);
    rig->compile(status);
  };
  const auto observe = [&] { return testing::PrintToString(rig->listCommittedRoutes()) + std::to_string(rig->filterUsers.terminals.size()); };
  const auto cleanUp = [&] { rig.reset(); };
  const auto initialize = [&](tStatus2& status) { rig->initialize(true, status); };
  // Here only initialize is under test; observe then does the remaining work itself, so a rig that
  // was initialized incompletely would show in its routes.
  EXPECT_EQ(sweepAllocations({.prepare = open, .work = initialize, .observe = [&] { return work(rig->status), observe(); }, .cleanUp = cleanUp}), "");

  const auto configure = [&] {
    open();
    initialize(rig->status);
    rig->set(kStartTriggerType, kTime);
    rig->set(kStartTriggerTimescale, kDeviceTimescale);
    rig->set(kStartTriggerTime, {.fraction = 0, .seconds = 4'000'000'000});
    rig->triggers.start.selectSubExpert(rig->status);
    rig->triggers.start.compile(rig->status);  // the task has the time's settings; an add that failed would not be tried again
    rig->set(kPauseTriggerType, kDigitalLevel);
    rig->set(kPauseTriggerFilter.secondEnable, 1);
    rig->set(kPauseTriggerExports, {u"PFI3"});
  };
  // With the start trigger already compiled, the pause trigger, its filter and its export are what
  // is new to the work under test.
  EXPECT_EQ(sweepAllocations({.prepare = configure, .work = work, .observe = observe, .cleanUp = cleanUp}), "");
}
}

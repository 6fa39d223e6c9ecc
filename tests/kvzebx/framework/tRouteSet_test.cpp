/*
 * Tests a set that holds routes under numbers chosen by its user. compile() creates or replaces
 * the route of a number, release() drops it, and two further methods give the operations that
 * connect or disconnect what the set holds. The tests compare the compiled routes, and then the
 * connections after those operations have run. Deferred routes go to a settings object instead,
 * where they wait for their placeholders to be resolved. On a chassis with two segments, one
 * request can lead to a second route into the other segment.
 */
#include "tRouteSet.h"
#include <gmock/gmock.h>
#include "tPlacedAdder.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"

namespace nKVHARLEK_1_0 {
namespace {
using nKVDUZ220::tRoute, testing::ElementsAre, testing::IsEmpty;

class tRouteSetTest : public testing::Test {
  // Stands before the world, so it exists when the world is built and is destroyed after it; the
  // segmented fixture takes its product from it.
  const nHostTest::tTwoSegmentChassis twoSegments;

 protected:
  explicit tRouteSetTest(u32 product = 0x7945) : world(product, {0x7944}) {
    routes.initialize(&world.task, identifyDevice(world.chassis, u"", world.status), world.status);
    nHostTest::takeCompiledRoutes();
  }
  // A test that expects an error has to take the code before it ends.
  ~tRouteSetTest() override { EXPECT_EQ(takeCode(), 0); }
  i32 takeCode() {
    // Copied first, since clear() would wipe the code.
    const i32 code = world.status;
    world.status.clear();
    return code;
  }
  tVector<tRoute> compile(u32 number, const tRouteEnds& ends) {
    routes.compile(number, ends, world.status);
    return nHostTest::takeCompiledRoutes();
  }
  // Each as "source > destination, ..."
  static std::vector<tWString> describe(const tVector<tRoute>& list) {
    std::vector<tWString> texts;
    for (const tRoute& route : list) {
      tWString text = route.source + u" >";
      // The text ends in > just before the first destination, which gets a space; later ones get a
      // comma as well.
      for (const tCIWString& destination : route.destinations) text += (text.ends_with(u">") ? u" " : u", ") + destination;
      texts.push_back(text);
    }
    return texts;
  }
  // Takes the commit or the uncommit method. Connections outlast a call, so the result shows all
  // that are connected afterwards, not just those made by this one.
  std::vector<tWString> perform(void (tRouteSet::*add)(tControlOperationAdder&, tStatus2&) const) {  // gives the connections then
    nKVVIQ200::tItemList<tControlOperation> operations;
    (routes.*add)(operations, world.status);
    world.task.applyChanges(world.status);
    world.task.getRuntime(world.status)->performControlOperations(operations.items, world.status);
    return describe(nHostTest::getConnections());
  }
  nHostTest::tTestWorld world;
  tRouteSet routes;
};
struct tSegmentedRouteSetTest : tRouteSetTest {
  // The index counts from 0 and the terminal names from 1: 1 stands for Segment2.
  tSegmentedRouteSetTest() : tRouteSetTest(nHostTest::tTwoSegmentChassis::kProduct) { routes.setSegment(1); }
};

TEST_F(tRouteSetTest, makesRoutesInTheOrderOfTheirNumbers) {
  // Compiled first but with the higher number; the commit below has to connect it after number 2.
  compile(5, {.source = u"PFI0", .destinations = {u"ai/StartTrigger"}});
  const tVector<tRoute> compiled = compile(2, {.source = u"ai/SampleClock",
                                               .destinations = {u"", u"PFI1", u"/Dev1/PFI2"},
                                               .modifiers = 2,
                                               .sourceAttribute = 1,
                                               .destinationAttribute = 2,
                                               .polarityAttribute = 3,
                                               .groupName = kFilterableInternalTriggerGroup,
                                               .mustDiffer = true,
                                               .spansSegments = true});
  // The empty destination is left out, and spansSegments adds no second route on this chassis.
  ASSERT_EQ(compiled.size(), 1u);
  EXPECT_EQ(compiled[0].signalModifiers, 2u);
  EXPECT_EQ(compiled[0].sourceAttribute, 1);
  EXPECT_EQ(compiled[0].destinationAttribute, 2);
  EXPECT_EQ(compiled[0].polarityAttribute, 3);
  EXPECT_EQ(compiled[0].passthroughTerminalGroupName, "FilterableInternalTrigger");
  EXPECT_EQ(compiled[0].errorOnIdenticalTerminals, 1u);
  EXPECT_THAT(perform(&tRouteSet::addCommitControlOperations),
              ElementsAre(u"/Dev1/ai/SampleClock > /Dev1/PFI1, /Dev1/PFI2", u"/Dev1/PFI0 > /Dev1/ai/StartTrigger"));
  EXPECT_THAT(perform(&tRouteSet::addUncommitControlOperations), IsEmpty());

  EXPECT_THAT(compile(2, {.source = u"ai/SampleClock", .destinations = {u""}}), IsEmpty());  // nothing to go to: released
  // No route has the number 7; this must change nothing and raise no error.
  routes.release(7, world.status);
  EXPECT_THAT(perform(&tRouteSet::addCommitControlOperations), ElementsAre(u"/Dev1/PFI0 > /Dev1/ai/StartTrigger"));
}

TEST_F(tRouteSetTest, findsItsPlaceAmongTheOperationsOfOthers) {
  struct tSharedList {  // as that of digital experts: place 0 is in front
    // Place 0 inserts before everything already there, so later additions come out ahead of
    // earlier ones.
    void add(const tControlOperation& operation, u32 place, tStatus2&) { items.insert(place == 0 ? items.begin() : items.end(), operation); }
    tVector<tControlOperation> items;
  } shared;
  // Stands for the operation of another user of the list and has to end up last.
  shared.items.push_back({7, 1});
  for (const u32 number : {0, 1}) compile(number, {.source = u"di/SampleClock", .destinations = {formatWide("PFI%u", number)}});
  nKVVIQ200::tItemList<tControlOperation> own;
  routes.addCommitControlOperations(own, world.status);
  tPlacedAdder inFront(shared, &tSharedList::add, 0);
  routes.addCommitControlOperations(inFront, world.status);
  ASSERT_EQ(shared.items.size(), 3u);
  // The second insertion pushes the first one back: shared item 0 is own item 1, and shared item 1
  // is own item 0.
  for (const u32 i : {0, 1}) EXPECT_EQ(shared.items[i].runtimePrimitiveID, own.items[1 - i].runtimePrimitiveID);
}

TEST_F(tRouteSetTest, reportsLackOfMemory) {
  // Lasts to the end of the test body, so both calls below run without memory.
  const nHostTest::tFailAllocations noMemory;
  EXPECT_FALSE(createRouteSpecifierStrategy(&world.task, true, world.status));
  // Also clears the status, so that the second call starts from 0 and shows its own error.
  EXPECT_EQ(takeCode(), kStatusNoMemory);
  EXPECT_FALSE(createRouteSpecifierStrategy(&world.task, false, world.status));
  EXPECT_EQ(takeCode(), kStatusNoMemory);
}

TEST_F(tRouteSetTest, keepsHoldOfARouteThatChangesItsKindUnderAnError) {
  tDeferredRoutingSettings settings;
  compile(0, {.source = u"PFI0", .destinations = {u"PFI1"}});
  world.status.setCode(-1, "test");
  // Would turn the plain route into a deferred one, but the status already holds an error. The
  // first route must stay in place.
  compile(0, {.source = u"SyncPulse?", .destinations = {u"PFI1"}, .deferred = &settings});
  EXPECT_EQ(takeCode(), -1);
  EXPECT_THAT(perform(&tRouteSet::addCommitControlOperations), ElementsAre(u"/Dev1/PFI0 > /Dev1/PFI1"));
  routes.release(0, world.status);
  // Empty settings show that release() still found the first route.
  EXPECT_THAT(world.task.getTaskSettings(), IsEmpty());
}

TEST_F(tRouteSetTest, leavesRoutesToTheRuntime) {
  tDeferredRoutingSettings settings, others;
  tRouteEnds ends{.source = u"SyncPulse?", .destinations = {u"Slot1/ConvertPulse"}, .deferred = &settings};
  EXPECT_THAT(compile(0, ends), IsEmpty());
  // The same request again must not add a second specifier.
  compile(0, ends);
  ASSERT_EQ(settings.routeSpecifiers.size(), 1u);
  EXPECT_THAT(perform(&tRouteSet::addCommitControlOperations), IsEmpty());
  // Fills the placeholder in the source: SyncPulse? with 1 becomes SyncPulse1. Until then a commit
  // connects nothing.
  settings.routeSpecifiers[0]->resolvePlaceholders(u"1", u"", world.status);
  settings.routeSpecifiers[0]->materializeAndCompile(&world.task, world.status);
  EXPECT_THAT(describe(nHostTest::takeCompiledRoutes()), ElementsAre(u"/Dev1/SyncPulse1 > /Dev1/Slot1/ConvertPulse"));

  ends.deferred = &others;  // of another supervisor, which needs a route of its own
  compile(0, ends);
  // The old specifier stays in its list and is marked as released, so the former settings can
  // still be read here.
  EXPECT_TRUE(settings.routeSpecifiers[0]->isReleased);
  // Without deferred settings the number changes back to a plain route, which is compiled at once
  // and releases the specifier.
  EXPECT_THAT(describe(compile(0, {.source = u"SyncPulse0", .destinations = {u"PFI0"}})), ElementsAre(u"/Dev1/SyncPulse0 > /Dev1/PFI0"));
  EXPECT_TRUE(others.routeSpecifiers[0]->isReleased);
}

TEST_F(tSegmentedRouteSetTest, staysInItsSegmentUnlessTheTaskSpansBoth) {
  tRouteEnds ends{.source = u"PFI0", .destinations = {u"te0/StartTrigger", u"te0/StartTrigger", u"/Dev1Bank1/SyncPulse", u"PFI1"}};
  // A short te0 name gets device and segment, PFI names get the device alone, and the full name
  // stays as it is. The doubled destination is kept twice.
  const std::vector<tWString> own{u"/Dev1/PFI0 > /Dev1/Segment2/te0/StartTrigger, /Dev1/Segment2/te0/StartTrigger, /Dev1Bank1/SyncPulse, /Dev1/PFI1"};
  EXPECT_EQ(describe(compile(0, ends)), own);
  ends.spansSegments = true;
  EXPECT_THAT(describe(compile(0, ends)),
              ElementsAre(own[0], u"/Dev1/Segment2/te0/StartTrigger > /Dev1/Segment1/te0/StartTrigger, /Dev1/Segment1/te0/StartTrigger"));
  EXPECT_EQ(perform(&tRouteSet::addCommitControlOperations).size(), 2u);
  // Compiled last, but connected first.
  EXPECT_TRUE(nHostTest::getConnections()[0].source == u"/Dev1/Segment2/te0/StartTrigger");
  EXPECT_THAT(perform(&tRouteSet::addUncommitControlOperations), IsEmpty());

  ends.destinations = {u"PFI1"};  // what went to the other segment is forgotten
  EXPECT_EQ(compile(0, ends).size(), 1u);
  EXPECT_THAT(perform(&tRouteSet::addCommitControlOperations), ElementsAre(u"/Dev1/PFI0 > /Dev1/PFI1"));
}

TEST_F(tSegmentedRouteSetTest, bringsTimebasesToBothSegmentsFromTheirSource) {
  const auto compileTimebase = [&](const tCIWString& source) {
    const auto compiled = compile(0, {.source = source, .destinations = {u"te0/SampleClockTimebase"}, .modifiers = 2, .spansSegments = true});
    // The second route starts at the source again and not at the first route's destination, so it
    // doesn't inherit the inversion and must carry the modifiers itself.
    EXPECT_EQ(compiled.back().signalModifiers, 2u);
    return describe(compiled).back();
  };
  EXPECT_EQ(compileTimebase(u"80MHzTimebase"), u"/Dev1/80MHzTimebase > /Dev1/Segment1/te0/SampleClockTimebase");
  // The source here belongs to a segment too, and is taken from the one the route leads to.
  EXPECT_EQ(compileTimebase(u"te1/SampleClock"), u"/Dev1/Segment1/te1/SampleClock > /Dev1/Segment1/te0/SampleClockTimebase");
}

TEST_F(tSegmentedRouteSetTest, knowsTheSegmentOfAModule) {
  // Stored before identifyDevice() runs below. This set gets no setSegment() call: slot 6 alone
  // has to lead to Segment2.
  nHostTest::setStoredValue(world.modules[0], nKVZODCF100::kSlotNumber, i64{6});
  tRouteSet moduleRoutes;
  moduleRoutes.initialize(&world.task, identifyDevice(world.modules[0], u"", world.status), world.status);
  moduleRoutes.compile(0, {.source = u"80MHzTimebase", .destinations = {u"Slot2/TimerTimebase"}}, world.status);
  EXPECT_THAT(describe(nHostTest::takeCompiledRoutes()), ElementsAre(u"/Dev1/80MHzTimebase > /Dev1/Segment2/Slot2/TimerTimebase"));
}
}
}

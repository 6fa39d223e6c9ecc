/*
 * Checks routes whose terminals have question marks in them, to be filled in when the task runs.
 * Compiling such a route only puts its proxy into the settings it is attached to; later the marks
 * are restored, replaced and the route compiled for real, which compileAtRunTime does in that
 * order. Settings share their proxies with clones, but make and own new ones when they are read
 * from a stream.
 */
#include <gmock/gmock.h>
#include "kvviq/hostTest.h"
#include "kvvux/typedStreams.h"
#include "kvzodcf/hostTest.h"
#include "tDeferredRoutingSettings.h"
#include "testProducts.h"

using namespace nKVOVR100;
using nKVVUX100::tTypedStream;
using testing::ElementsAre;

namespace {
class tDeferredRoute : public testing::Test {
 protected:
  tDeferredRoute() {
    nHostTest::addConfiguredDevice(u"Dev1", nHostTest::tTestProducts::kChassis);  // whose terminals may have any names
    // Drops routes compiled earlier, so that the counts below are those of this test.
    nHostTest::takeCompiledRoutes();
    route->attachCollector(&settings);
    route->setPrimitiveSettingsManager(&task);
  }
  ~tDeferredRoute() override {
    EXPECT_EQ(status.getCode(), 0);
    nHostTest::clearConfiguration();
  }
  nKVDUZ220::tRoute compileAtRunTime(tRouteSpecifierProxy& proxy, const char16_t* source, const char16_t* destination) {  // as supervisors do
    // Without this a second run would find the text of the first one in place of the marks.
    proxy.restorePlaceholders(status);
    EXPECT_TRUE(proxy.isPending);
    proxy.resolvePlaceholders(source, destination, status);
    const tRouteOperations operations = proxy.materializeAndCompile(&task, status);
    EXPECT_TRUE(operations.commit && operations.uncommit);
    EXPECT_FALSE(proxy.isPending || proxy.isRealized());
    const auto routes = nHostTest::takeCompiledRoutes();
    // Anything but one route gives an empty one, which then fails the caller's comparisons.
    return routes.size() == 1 ? routes[0] : nKVDUZ220::tRoute();
  }
  nHostTest::tTaskObject task;
  tStatus2 status;
  tDeferredRoutingSettings settings;
  std::shared_ptr<tRouteSpecifierProxy> route = std::make_shared<tRouteSpecifierProxy>();
};

TEST_F(tDeferredRoute, isCollectedOnceAndSharedWithCopies) {
  route->compile(status);
  // Compiling again must not add the proxy a second time.
  route->compile(status);
  EXPECT_THAT(settings.routeSpecifiers, ElementsAre(route));
  const std::unique_ptr<nKVVUX100::iCloneable> clone(settings.clone(status));
  route->release(status);
  EXPECT_THAT(dynamic_cast<const tDeferredRoutingSettings&>(*clone).routeSpecifiers, ElementsAre(route));
  EXPECT_TRUE(route->isReleased && !route->isPending);
  settings.removeRouteSpecifier(route, status);
  settings.removeRouteSpecifier(route, status);
  // Held by route and by the clone; the settings have let go, and the second removal did nothing.
  EXPECT_EQ(route.use_count(), 2);
}

TEST_F(tDeferredRoute, getsItsTerminalsFromTheDeviceAtEachRun) {
  route->setSource(u"/Dev1/SyncPulse?", status);
  route->setDestinations({u"/Dev1/?/Slot?", u"/Dev1/PFI0"}, status);
  route->setSignalModifiers(2, status);
  route->attachAttributeToSource(6226, status);
  route->detachAttributeFromSource(status);

  nKVDUZ220::tRoute made = compileAtRunTime(*route, u"0", u"te0");
  EXPECT_EQ(made.source, u"/Dev1/SyncPulse0");
  // Only the first mark of a terminal is filled in: with te0, /Dev1/?/Slot? becomes
  // /Dev1/te0/Slot?. A terminal without a mark stays as it is.
  EXPECT_THAT(made.destinations, ElementsAre(u"/Dev1/te0/Slot?", u"/Dev1/PFI0"));
  EXPECT_EQ(made.signalModifiers, 2u);
  // The attribute 6226 was detached again, which leaves -1.
  EXPECT_EQ(made.sourceAttribute, -1);
  // An empty text just takes the mark out, hence the two slashes.
  made = compileAtRunTime(*route, u"1", u"");
  EXPECT_EQ(made.source, u"/Dev1/SyncPulse1");
  EXPECT_THAT(made.destinations, ElementsAre(u"/Dev1//Slot?", u"/Dev1/PFI0"));

  route->setSource(u"/Dev1/PFI1", status);  // the user wants another one from now on
  EXPECT_EQ(compileAtRunTime(*route, u"2", u"ai").source, u"/Dev1/PFI1");
  route->dropRouteSpecifier();
  EXPECT_TRUE(route->isPending && !route->getRouteSpecifier());
}

TEST_F(tDeferredRoute, goesStraightToTheHostOnceRealized) {
  route->setSource(u"/Dev1/PFI1", status);
  // From here on the proxy has a real specifier, so compile goes to the host at once and nothing
  // is collected.
  route->createRouteSpecifier(status);
  route->setDestination(u"/Dev1/PFI2", status);
  route->compile(status);
  EXPECT_TRUE(settings.routeSpecifiers.empty());
  EXPECT_EQ(nHostTest::takeCompiledRoutes().size(), 1u);
  route->release(status);
}

TEST_F(tDeferredRoute, crossesStreamsAndIsOwnedThere) {
  route->setSource(u"/Dev1/?/StartTrigger", status);
  route->setDestination(u"/Dev1/PFI?", status);
  route->setPassthroughTerminalGroupName("FilterableInternalTrigger", status);
  route->setErrorOnIdenticalTerminals(1, status);
  route->compile(status);
  settings.conflictValue = 12;
  tTypedStream stream;
  settings.writeExternal(stream, status);

  std::weak_ptr<tRouteSpecifierProxy> read;
  {
    tDeferredRoutingSettings received;
    // Already there before reading, to show that the routes of the stream are added behind it.
    received.addRouteSpecifier(route, status);
    received.readExternal(stream, status);
    EXPECT_TRUE(stream.isAtEnd());
    ASSERT_EQ(received.routeSpecifiers.size(), 2u);
    EXPECT_EQ(received.routeSpecifiers[0], route);
    EXPECT_EQ(received.conflictValue, 12u);
    read = received.routeSpecifiers[1];
    const nKVDUZ220::tRoute made = compileAtRunTime(*received.routeSpecifiers[1], u"te1", u"3");
    EXPECT_EQ(made.source, u"/Dev1/te1/StartTrigger");
    EXPECT_THAT(made.destinations, ElementsAre(u"/Dev1/PFI3"));
    EXPECT_EQ(made.passthroughTerminalGroupName, "FilterableInternalTrigger");
    EXPECT_EQ(made.errorOnIdenticalTerminals, 1u);
  }
  // The settings were the only owner of the proxy they read.
  EXPECT_TRUE(read.expired());

  tTypedStream cut({u32{0}, u32{0}, u32{2}, u32{0}});  // two routes, the first one cut off
  tDeferredRoutingSettings damaged;
  i32 code = 0;
  damaged.readExternal(cut, code);
  EXPECT_EQ(code, kStatusUnexpected);
  // A route that could not be read to its end is not kept.
  EXPECT_TRUE(damaged.routeSpecifiers.empty());
}
}

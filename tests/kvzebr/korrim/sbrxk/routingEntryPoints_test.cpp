/*
 * Exercises routing sessions through their handles: routes are added to a session, a commit turns
 * them into connections, an uncommit takes these down but keeps the routes, and destroying the
 * session ends both. Results are judged by the list of connections and by the code gathered in one
 * status, which take() reads and empties, so that several calls can share one check. The tests
 * also inject failures into allocations and runtime steps, pass null pointers and closed handles,
 * list terminals through a callback and let eight threads work at once.
 */
#include <gmock/gmock.h>
#include <thread>
#include "kvduz/tRouteSpecifier.h"
#include "kvovru.h"
#include "lackOfMemory.h"
#include "tTestWorld.h"

using namespace nHostTest;
using testing::ElementsAre;

namespace {
class routingEntryPoints : public testing::Test {
 protected:
  // Starts from 7 so that a test can tell a route number of 0 written by addRoute from a variable
  // left alone.
  u32 add(const tWString& source, const tWString& destination) {
    u32 route = 7;
    addRoute(session, source, destination, 0, &route, &status);
    return route;
  }
  static std::vector<std::string> listConnections() {
    std::vector<std::string> list;
    for (const nKVDUZ220::tRoute& route : getConnections()) list.push_back((toNarrow(route.source) + " " + toNarrow(route.destinations[0])).c_str());
    return list;
  }
  i32 take() {  // the code so far, for a fresh start
    const i32 code = status.code;
    status = {};
    return code;
  }
  // Members are initialized in this order: the world and the status must exist before
  // createRoutingSession runs with the address of the status.
  tTestWorld world{0x7941, {0x7940}};
  tStatusRecord status;
  u32 session = createRoutingSession(&status);
};
}

TEST_F(routingEntryPoints, makeTheRightConnectionOrTellOfLackOfMemory) {
  const tWString source = u"/Dev1/13.1072MHzTimebase", destination = u"/Dev1/ai/SampleClockTimebase";
  destroyRoutingSession(session, &status);
  u32 own = 0;
  const auto work = [&](nKVJOXT100::tStatus2& result) {
    tStatusRecord record;
    u32 route = 0;
    own = createRoutingSession(&record);
    addRoute(own, source, destination, 0, &route, &record);
    commit(own, &record);
    result.setCode(record.code, "test");
  };
  // Serves as both recover and cleanUp, so it can run twice for one session. The exchange sets own
  // to 0 first, and a repeated call doesn't pass the same handle again.
  const auto end = [&] { destroyRoutingSession(std::exchange(own, 0), nullptr); };
  const auto observe = [] { return testing::PrintToString(listConnections()); };
  EXPECT_EQ(sweepAllocations({.work = work, .observe = observe, .recover = end, .cleanUp = end}), "");
}

TEST_F(routingEntryPoints, makeRoutesAndTakeThemDown) {
  const u32 first = add(u"/Dev1/PFI0", u"/Dev1/ai/StartTrigger");
  u32 second = 0;
  const tJZGUID device = world.chassis.getValue();
  addRouteWithGUID(session, &device, "PFI1", &device, "PFI2", 2, &second, &status);
  EXPECT_NE(first, second);
  commit(session, &status);
  // A repeated commit must neither fail nor list the connections twice.
  commit(session, &status);
  EXPECT_THAT(listConnections(), ElementsAre("/Dev1/PFI0 /Dev1/ai/StartTrigger", "/Dev1/PFI1 /Dev1/PFI2"));
  EXPECT_EQ(getConnections()[1].signalModifiers, 2u);

  // While the session is committed its routes are fixed: removing and adding both give -224626,
  // and the commit further down still brings back exactly two connections.
  removeRoute(session, first, &status);
  EXPECT_EQ(take(), -224626);
  add(u"/Dev1/PFI3", u"/Dev1/PFI4");
  EXPECT_EQ(take(), -224626);

  uncommit(session, &status);
  uncommit(session, &status);
  EXPECT_THAT(listConnections(), ElementsAre());
  commit(session, &status);
  EXPECT_EQ(listConnections().size(), 2u);
  uncommit(session, &status);
  removeRoute(session, first, &status);
  add(u"/Dev1/PFI3", u"/Dev1/PFI4");  // the runtime doesn't know it yet
  commit(session, &status);
  EXPECT_THAT(listConnections(), ElementsAre("/Dev1/PFI1 /Dev1/PFI2", "/Dev1/PFI3 /Dev1/PFI4"));
  EXPECT_EQ(take(), 0);
  // The session is still committed here, so destroying it has to take its connections down too.
  destroyRoutingSession(session, &status);
  EXPECT_THAT(listConnections(), ElementsAre());
  EXPECT_EQ(take(), 0);
}

TEST_F(routingEntryPoints, goBackWhenAStepFails) {
  for (const auto call : {commit, uncommit}) {
    call(session, &status);
    EXPECT_EQ(take(), -224623);  // no routes
  }
  std::size_t count = 0;
  // Each round adds one route from PFI0, to PFI1 up to PFI6, and lets one step fail. The first
  // commit must report -50400 and leave no connection, even for the uncommit and unreserve steps.
  // The second succeeds with all routes so far, as the failure is used up. The closing uncommit is
  // needed because a committed session would refuse the next route.
  for (const tRuntimeStep step : {kStepApply, kStepReserve, kStepCommit, kStepControl, kStepUncommit, kStepUnreserve}) {
    add(u"/Dev1/PFI0", formatWide("/Dev1/PFI%u", static_cast<u32>(++count)));
    failRuntimeStep(step, -50400);
    commit(session, &status);
    EXPECT_EQ(take(), -50400) << step;
    EXPECT_TRUE(listConnections().empty());
    commit(session, &status);
    EXPECT_EQ(take(), 0) << step;
    EXPECT_EQ(listConnections().size(), count);
    uncommit(session, &status);
  }
  // Names are not checked when a route is added, only at the commit, which gives the code paired
  // with the destination. The bad route stays in the session until it is removed; the second
  // removal no longer finds it and gives -229851.
  for (const auto& [destination, result] : {std::pair(u"/Nowhere/PFI0", -200220), {u"/Dev1/Nonsense", -299003}}) {
    const u32 wrong = add(u"/Dev1/PFI5", destination);
    EXPECT_EQ(take(), 0);
    commit(session, &status);
    EXPECT_EQ(take(), result);
    removeRoute(session, wrong, &status);
    removeRoute(session, wrong, &status);
    EXPECT_EQ(take(), -229851);
  }
  // With both bad routes gone, the six from the loop above can be committed again.
  commit(session, &status);
  EXPECT_EQ(take(), 0);
  EXPECT_EQ(listConnections().size(), count);
  destroyRoutingSession(session, &status);
}

TEST_F(routingEntryPoints, refuseWhatIsUnknownOrMissing) {
  addRouteWithGUID(session, nullptr, "PFI1", nullptr, "PFI2", 0, nullptr, &status);
  EXPECT_EQ(take(), kStatusNullReference);
  commit(session, &status);
  EXPECT_EQ(take(), -224623);  // nothing is left of it
  queryDUZTerminals(0, nullptr, &status);
  EXPECT_EQ(take(), kStatusNullReference);
  commit(session, nullptr);
  destroyRoutingSession(session, nullptr);

  // The session is closed by now. addRoute reports this and overwrites the 7 with 0, while
  // addRouteWithGUID below leaves its 7 as it was.
  EXPECT_EQ(add(u"/Dev1/PFI0", u"/Dev1/PFI1"), 0u);
  EXPECT_EQ(take(), -229852);
  const tJZGUID device = world.chassis.getValue();
  u32 route = 7;
  addRouteWithGUID(session, &device, "PFI1", &device, "PFI2", 0, &route, &status);
  EXPECT_EQ(route, 7u);
  EXPECT_EQ(take(), -229852);
  destroyRoutingSession(session, &status);
  // The status still holds the -229852 of destroying a closed session, and with such a status no
  // session is created: the handle is 0 and the code stays.
  EXPECT_EQ(createRoutingSession(&status), 0u);
  EXPECT_EQ(take(), -229852);
}

TEST_F(routingEntryPoints, tellTerminalsOfAllDevices) {
  struct tCollector : iTerminalCallback {
    void takeTerminal(const tNString& name, tStatusRecord& record) override {
      names.push_back(name.c_str());
      // The size is at least 1 after the push, so a limit of 0 never matches and the collector
      // takes all names without touching the record.
      if (names.size() == limit) mergeStatus(record.code, result);
    }
    std::vector<std::string> names;
    std::size_t limit = 0;
    i32 result = 0;
  };
  tCollector all, stopping, warning;
  queryDUZTerminals(0, &all, &status);
  EXPECT_THAT(all.names, testing::IsSupersetOf({"/Dev1/PFI0", "/Dev1/te0/SampleClock"}));
  EXPECT_EQ(take(), 0);
  // Both collectors merge their result at the second name. The error -9 ends the listing there,
  // with two names; the warning 9 lets it run to the end and is still reported.
  stopping.limit = warning.limit = 2;
  stopping.result = -9;
  warning.result = 9;
  queryDUZTerminals(0, &stopping, &status);
  EXPECT_EQ(stopping.names.size(), 2u);
  EXPECT_EQ(take(), -9);
  queryDUZTerminals(0, &warning, &status);
  EXPECT_EQ(warning.names, all.names);
  EXPECT_EQ(take(), 9);
  destroyRoutingSession(session, &status);
}

// Sessions of their own and one that all share, which anybody may close.
TEST_F(routingEntryPoints, serveManyThreads) {
#ifdef __SANITIZE_THREAD__
  constexpr std::chrono::seconds kDuration(5);
#else
  constexpr std::chrono::milliseconds kDuration(300);
#endif
  const auto end = std::chrono::steady_clock::now() + kDuration;
  std::atomic<u32> shared = session, rounds = 0;
  const auto work = [&](u32 number) {
    // Each thread has its own source, PFI0 to PFI7, but all share the destinations.
    const tWString source = formatWide("/Dev1/PFI%u", number);
    while (std::chrono::steady_clock::now() < end) {
      tStatusRecord own;
      const u32 mine = createRoutingSession(&own);
      u32 route = 0;
      addRoute(mine, source, u"/Dev1/ai/StartTrigger", 0, &route, &own);
      commit(mine, &own);
      uncommit(mine, &own);
      removeRoute(mine, route, &own);
      destroyRoutingSession(mine, &own);
      EXPECT_EQ(own.code, 0);

      tStatusRecord theirs;
      // Read once, so that the route and the commit go to the same session even if another thread
      // replaces the shared handle in between.
      const u32 common = shared;
      addRoute(common, source, u"/Dev1/ai/PauseTrigger", 0, &route, &theirs);
      commit(common, &theirs);
      // Another thread may have committed the shared session already (-224626) or closed it
      // (-229852); any other error is a failure.
      EXPECT_THAT(theirs.code, testing::AnyOf(0, -224626, -229852));
      // The count runs over all threads, and each value is seen by one thread only. The exchange
      // likewise gives each old handle to a single thread, which closes it.
      if (++rounds % 16 == 0) {
        const u32 old = shared.exchange(createRoutingSession(nullptr));
        destroyRoutingSession(old, nullptr);
      }
    }
  };
  std::vector<std::thread> threads;
  for (u32 i = 0; i < 8; ++i) threads.emplace_back(work, i);
  for (std::thread& thread : threads) thread.join();
  destroyRoutingSession(shared, &status);
  EXPECT_EQ(take(), 0);
  EXPECT_GT(rounds, 8u);
}

/*
 * Exercises route and terminal operation specifiers from compiling to connecting. A specifier's
 * compile puts primitive settings into the manager's change list, apply hands that list to the
 * runtime, and the commit operation finally makes the connection. The tests observe two global
 * records of the host, compiled routes and live connections, which the fixture checks or empties
 * around each test. Most of them need this order of compile, apply and commit, because the runtime
 * doesn't know the primitive before apply.
 */
#include <gmock/gmock.h>
#include <thread>
#include "kvduz/iTerminalUtilities.h"
#include "kvduz/tTerminalOperationSpecifier.h"
#include "kvjoxt/hardwareErrors.h"
#include "kvwaj/hostTest.h"
#include "kvzodcf/hostTest.h"

using namespace nKVDUZ220;
using nKVJOXT100::tStatus2;
using testing::ElementsAre;

namespace {
// Changes are only collected by the overrides; the runtime sees them with apply. Both pointers
// have to be set before use, and whoever set them destroys the objects, as the manager has no
// destructor for it.
class tManager : public iPrimitiveSettingsManager {  // over a runtime and its change list
 public:
  u32 isRemote(tStatus2&) override { return 0; }
  tWString& getHostName(tWString& hostName) override { return hostName = u""; }
  u32 createRuntimePrimitiveID(tStatus2& status) override { return runtime->createRuntimePrimitiveID(status); }
  void releaseRuntimePrimitiveID(u32 id, tStatus2& status) override { runtime->releaseRuntimePrimitiveID(id, status); }
  void addPrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const tNString& supervisorClassName,
                            const nKVWAJ100::tEnvironmentID& environment, tStatus2& status) override {
    changes->addPrimitiveSettings(settings, supervisorClassName, environment, status);
  }
  void removePrimitiveSettings(u32 id, const nKVWAJ100::tEnvironmentID& environment, tStatus2& status) override {
    changes->removePrimitiveSettings(id, environment, status);
  }
  void updatePrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const nKVWAJ100::tEnvironmentID& environment, u32 updateFlag,
                               tStatus2& status) override {
    changes->updatePrimitiveSettings(settings, environment, updateFlag, status);
  }
  void apply(tStatus2& status) {
    runtime->applyChangeList(changes, status);
    // Without this the next apply would bring the same additions and removals a second time.
    changes->clear(status);
  }
  void perform(const nKVWAJ100::tControlOperation& operation, tStatus2& status) {
    runtime->performControlOperation(operation, nullptr, nullptr, status);
  }

  nKVWAJ110::iRuntime* runtime = nullptr;
  nKVWAJ100::iRuntimeSpecificationChangeList* changes = nullptr;
};

struct tRouteTest : testing::Test {
  tRouteTest() {
    manager.runtime = nKVWAJ110::tRuntimeFactory::createRuntime("", status);
    manager.changes = nKVWAJ100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    // Empties the record that earlier tests may have left, since several tests count the routes
    // compiled.
    nHostTest::takeCompiledRoutes();
  }
  ~tRouteTest() override {
    // A status of its own lets the cleanup run independently of a code that the test left behind.
    tStatus2 own;
    nKVWAJ100::tRuntimeSpecificationChangeListFactory::destroyChangeList(manager.changes, own);
    nKVWAJ110::tRuntimeFactory::destroyRuntime(manager.runtime, own);
    nHostTest::clearConfiguration();
    // Destroying the runtime must end the connections that a test left committed.
    EXPECT_TRUE(nHostTest::getConnections().empty());
  }
  i32 takeCode() {
    const i32 code = status;
    status.clear();
    return code;
  }
  tStatus2 status;
  nKVVUX100::tGUID device = nHostTest::addConfiguredDevice(u"Dev1", 0x7941).device;
  tManager manager;
};
}

TEST_F(tRouteTest, ConnectsTerminalsFromCommitToRelease) {
  tRouteSpecifier route;
  route.initialize(&manager, status);
  // The operation can be fetched before anything is compiled, and it stays the same afterwards.
  // The route expects it only once compile has succeeded.
  const nKVWAJ100::tControlOperation commit = route.getCommitControlOperation(status);
  EXPECT_FALSE(route.expectsCommitControlOperation(status));
  route.setDefaultDevice(device, status);
  route.setSource(u"PFI0", status);
  // This overload takes a device with a local name, while the source above is completed by the
  // default device. Both end as full names under /Dev1.
  route.setDestination(device, "ai/StartTrigger", status);
  route.compile(status);
  EXPECT_TRUE(route.expectsCommitControlOperation(status));
  EXPECT_EQ(route.getCommitControlOperation(status), commit);
  // Applying creates the primitive but connects nothing; that is left to the commit.
  manager.apply(status);
  EXPECT_TRUE(nHostTest::getConnections().empty());
  manager.perform(commit, status);
  ASSERT_EQ(nHostTest::getConnections().size(), 1u);
  EXPECT_EQ(nHostTest::getConnections()[0].source, u"/Dev1/PFI0");
  EXPECT_THAT(nHostTest::getConnections()[0].destinations, ElementsAre(u"/Dev1/ai/StartTrigger"));
  manager.perform(route.getUncommitControlOperation(status), status);
  EXPECT_TRUE(nHostTest::getConnections().empty());

  manager.perform(commit, status);
  route.release(status);  // at once; the primitive stays until the next change list
  EXPECT_TRUE(nHostTest::getConnections().empty());
  EXPECT_FALSE(route.expectsUncommitControlOperation(status));
  // The old commit operation still works, as the removal is only waiting in the change list. It
  // connects the terminals once more, and the next release has to disconnect them again.
  manager.perform(commit, status);
  EXPECT_EQ(nHostTest::getConnections().size(), 1u);
  route.release(status);
  // Releasing twice is allowed and leaves the status at 0.
  route.release(status);
  EXPECT_TRUE(nHostTest::getConnections().empty());
  EXPECT_EQ(takeCode(), 0);
  // Now the removal reaches the runtime, so the same operation no longer finds its primitive.
  manager.apply(status);
  manager.perform(commit, status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);

  // A released route can be compiled again and keeps its commit operation. The connection is left
  // open on purpose for the check in the fixture's destructor.
  route.compile(status);
  manager.apply(status);
  manager.perform(commit, status);  // ends with the runtime
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tRouteTest, GivesALineOneSource) {
  const struct {
    const char16_t *source, *destination;
    // PFI0 accepts the same source twice, whatever the case of its name, but refuses a second
    // source and names the terminal as the caller wrote it. ai/PauseTrigger takes both PFI1 and
    // PFI0, so the limit is one for the lines and not for this destination.
    const char* report;  // null: it is made
  } cases[] = {{u"ai/StartTrigger", u"PFI0", nullptr},
               {u"/dev1/ai/starttrigger", u"PFI0", nullptr},
               {u"ai/SampleClock", u"pfi0", "409=\"/Dev1/pfi0\""},
               {u"PFI0", u"PFI0", nullptr},  // it is there already
               {u"ai/SampleClock", u"PFI1", nullptr},
               {u"PFI1", u"ai/PauseTrigger", nullptr},
               {u"PFI0", u"ai/PauseTrigger", nullptr}};
  // The routes are kept to the end, since later cases depend on the connections of earlier ones.
  // Holding pointers lets the vector grow without moving a route.
  std::vector<std::unique_ptr<tRouteSpecifier>> routes;
  for (const auto& [source, destination, report] : cases) {
    tRouteSpecifier& route = *routes.emplace_back(std::make_unique<tRouteSpecifier>());
    route.initialize(&manager, status);
    route.setDefaultDevice(device, status);
    route.setSource(source, status);
    route.setDestination(destination, status);
    route.compile(status);
    manager.apply(status);
    EXPECT_EQ(takeCode(), 0);
    manager.perform(route.getCommitControlOperation(status), status);
    // The description has to be read before takeCode, which clears the status. On success it may
    // be null, which counts as an empty text.
    EXPECT_EQ(std::string(status.getDescription() ? status.getDescription()->toText().c_str() : ""), report ? report : "");
    EXPECT_EQ(takeCode(), report ? nKVJOXT100::kHardwareTaken : 0);
  }
  // Routes 0 and 1 share the source of PFI0, so both are uncommitted. The refused route 2 can then
  // be committed without compiling it again.
  for (const u32 i : {0, 1}) manager.perform(routes[i]->getUncommitControlOperation(status), status);
  manager.perform(routes[2]->getCommitControlOperation(status), status);
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tRouteTest, ChangesALiveRoute) {
  tRouteSpecifier route;
  route.initialize(&manager, status);
  route.setSource(u"Software", status);
  // The empty name is dropped: the compiled route has one destination.
  route.setDestinations({u"/Dev1/PFI1", u""}, status);
  route.compile(status);
  manager.apply(status);
  route.setSignalModifiers(2, status);
  // Source and destination are now the same terminal, which is accepted until
  // setErrorOnIdenticalTerminals is called below.
  route.setSource(u"/dev1/PFI1", status);
  route.compile(status);
  EXPECT_EQ(takeCode(), 0);
  // Both compiles are recorded in their order, the second with the changed modifiers. The runtime
  // gets the change with the next apply.
  const tVector<tRoute> compiled = nHostTest::takeCompiledRoutes();
  ASSERT_EQ(compiled.size(), 2u);
  EXPECT_EQ(compiled[0].source, u"Software");
  EXPECT_EQ(compiled[0].destinations.size(), 1u);
  EXPECT_EQ(compiled[1].signalModifiers, 2u);
  manager.apply(status);
  manager.perform(route.getCommitControlOperation(status), status);
  EXPECT_EQ(nHostTest::getConnections()[0].signalModifiers, 2u);

  // The attribute is used for reporting: when the destination is at fault, its number appears in
  // the description as property 6393.
  route.attachAttributeToDestination(6393, status);
  route.setErrorOnIdenticalTerminals(1, status);
  route.compile(status);
  ASSERT_NE(status.getDescription(), nullptr);
  EXPECT_EQ(status.getDescription()->toText(), "43=property 6393");
  EXPECT_EQ(takeCode(), kStatusUnexpected);

  // The attribute stays attached after the failed compile, so the new error names both the unknown
  // device and the property.
  route.setDestination(u"/Dev9/PFI0", status);
  route.compile(status);
  ASSERT_NE(status.getDescription(), nullptr);
  EXPECT_EQ(status.getDescription()->toText(), "1=\"Dev9\", 43=property 6393");
  EXPECT_EQ(takeCode(), -200220);
}

TEST_F(tRouteTest, RefusesWhatIsNoRoute) {
  tRouteSpecifier route;
  route.initialize(nullptr, status);
  EXPECT_EQ(takeCode(), kStatusNullReference);
  const struct {
    const char16_t *source, *destination;
    i32 code;
  } cases[] = {{u"", u"/Dev1/PFI0", kStatusMissing},
               {u"/Dev1/PFI0", u"", kStatusMissing},
               {u"/Dev2/PFI0", u"/Dev1/PFI0", -200220},
               {u"PFI0", u"/Dev1/PFI0", -200220}};
  for (const auto& one : cases) {
    tRouteSpecifier tried;
    tried.initialize(&manager, status);
    tried.setSource(one.source, status);
    tried.setDestination(one.destination, status);
    tried.compile(status);
    EXPECT_EQ(takeCode(), one.code);
    // A failed compile leaves neither a commit to wait for nor an entry in the record of compiled
    // routes.
    EXPECT_FALSE(tried.expectsCommitControlOperation(status));
  }
  EXPECT_TRUE(nHostTest::takeCompiledRoutes().empty());
}

TEST_F(tRouteTest, CrossesAStream) {
  tRouteSpecifier route;
  route.initialize(&manager, status);
  route.setDefaultDevice(device, status);
  route.setSource(u"PFI0", status);
  route.setDestinations({u"PFI1", u"PFI2"}, status);
  route.setPassthroughTerminalGroupName("FilterableInternalTrigger", status);
  // The recorder has to exist before compile and apply, so that its first entry holds the settings
  // of this route.
  nHostTest::tRecorder recorder;
  route.compile(status);
  manager.apply(status);
  nKVVUX100::tTypedStream stream, second;
  const nKVWAJ100::iPrimitiveSettings& settings = *recorder.getSettings()[0].settings;
  writeObject(stream, &settings, status);
  // The settings are read back as a new object and written a second time. Equal value lists show
  // that nothing was lost on the way, and the end check shows that no value was left unread.
  const std::unique_ptr<nKVVUX100::tObject> copy(readObject(stream, status));
  EXPECT_TRUE(stream.isAtEnd());
  writeObject(second, nKVVUX100::objectCast<nKVWAJ100::iPrimitiveSettings>(copy.get(), status), status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(second.getValues(), stream.getValues());
}

TEST_F(tRouteTest, ExportsToWhereTheSignalIs) {
  nKVDUZ230::tTerminalOperationSpecifier operation;
  operation.initialize(&manager, status);
  operation.setDefaultDevice(device, status);
  // Having no terminals is no error: compile succeeds and there is nothing to commit.
  operation.compile(status);
  EXPECT_FALSE(operation.expectsCommitControlOperation(status));
  operation.setTerminals({u"PFI0", u"PFI1"}, status);
  operation.compile(status);
  EXPECT_TRUE(operation.expectsCommitControlOperation(status));
  // The first terminal in the list, PFI0, becomes the source of the route.
  EXPECT_EQ(nHostTest::takeCompiledRoutes()[0].source, u"/Dev1/PFI0");
  operation.setTerminals({}, status);
  operation.compile(status);
  EXPECT_FALSE(operation.expectsCommitControlOperation(status));
  EXPECT_EQ(status, 0);
}

TEST_F(tRouteTest, ServesSeveralThreads) {
  std::vector<std::thread> threads;
  for (u32 i = 0; i < 4; ++i) {
    // Each thread has its own status, device, manager and runtime; the destination on Dev1 and the
    // library's global tables are shared. The loop variable is captured by value because it
    // changes while the threads run.
    threads.emplace_back([i] {
      tStatus2 own;
      const tCIWString name = formatWide("Thread%u", i);
      nHostTest::addConfiguredDevice(name, 0x7941);
      tManager manager;
      manager.runtime = nKVWAJ110::tRuntimeFactory::createRuntime("", own);
      manager.changes = nKVWAJ100::tRuntimeSpecificationChangeListFactory::createChangeList(own);
      for (u32 line = 0; line < 20; ++line) {
        tRouteSpecifier route;
        route.initialize(&manager, own);
        route.setSource(u"/" + name + formatWide("/PFI%u", line), own);
        route.setDestination(u"/Dev1/ai/StartTrigger", own);
        route.compile(own);
        // Carries two changes from the second turn on: the removal left by the previous release
        // and the addition of this route.
        manager.apply(own);
        manager.perform(route.getCommitControlOperation(own), own);
        // Disconnects before the specifier leaves its scope, so the next turn starts without a
        // connection from this thread.
        route.release(own);
      }
      nKVWAJ100::tRuntimeSpecificationChangeListFactory::destroyChangeList(manager.changes, own);
      nKVWAJ110::tRuntimeFactory::destroyRuntime(manager.runtime, own);
      EXPECT_EQ(own, 0);
    });
  }
  // The count can only be read once the threads have ended: 4 threads with 20 routes give 80.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(nHostTest::takeCompiledRoutes().size(), 80u);
}

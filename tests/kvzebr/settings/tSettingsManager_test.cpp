/*
 * Drives settings managers against a host and checks the host's side, first with a fake task that
 * records what it is given and then with a fixture that owns a runtime and a change list. A
 * manager takes an id from its host in `initialize`, adds its settings at the first `commit`,
 * updates them at later ones and withdraws them in `uncommit`. Status is passed along from call to
 * call, so a test that goes on after an expected error clears it first.
 */
#include <gtest/gtest.h>
#include "controlOperations.h"
#include "kvviq/hostTest.h"
#include "kvwaj/hostTest.h"
#include "moduleSettings.h"
#include "owned.h"
#include "tPrimitiveSettingsManager.h"
#include "tSettingsManager.h"

using namespace nKVOVR100;

namespace {
// The 3 returns as the last number of the identifier that the first test expects of the added
// settings.
constexpr tSupervisorPlace kEEPROMPlace{"nKVOVR100::tBRXCartridgeEEPROMSupervisor", kEEPROMKind, 3};

TEST(SettingsManager, addsUpdatesAndWithdrawsTheSettingsOfATask) {
  nHostTest::tTaskObject task;
  tStatus2 status;
  const tGUID device = tGUID::createNew(0);
  {
    tSettingsManager<tEEPROMSettings> manager;
    manager.commit(status, 1);  // before `initialize`: nothing
    manager.initialize(&task, device, kEEPROMPlace, status);
    EXPECT_EQ(task.getUsedIDCount(), 1u);
    manager.uncommit(status);
    EXPECT_TRUE(task.getTaskSettings().empty());

    manager.getSettings().busID = 5;
    manager.commit(status, 1);
    ASSERT_EQ(task.getTaskSettings().size(), 1u);
    // Refers to the entry the task holds, so the update below shows in it without a new lookup. It
    // is not read again once `uncommit` has emptied the list.
    const nHostTest::tTaskSettings& added = *task.getTaskSettings()[0];
    EXPECT_EQ(added.runtimePrimitiveID, manager.getPrimitiveID());
    EXPECT_EQ(added.supervisorClassName, kEEPROMPlace.supervisor);
    EXPECT_EQ(added.environment, nKVWAJ100::tEnvironmentID(2, 0));
    EXPECT_EQ(added.updateCount, 0u);
    EXPECT_EQ(task.findSettings<tEEPROMSettings>()->identifier, tGeneralIdentifier(device, "tEEPROM", 3, status));

    manager.getSettings().busID = 6;
    manager.commit(status, 7);
    EXPECT_EQ(added.updateCount, 1u);
    EXPECT_EQ(added.updateFlag, 7u);
    EXPECT_EQ(task.findSettings<tEEPROMSettings>()->busID, 6u);

    nKVVIQ200::tItemList<tControlOperation> operations;
    // Only a committed manager or a valid id yields an operation: 4100 is kept for the manager,
    // the entry for `kAllOnes` is dropped and 77 is kept. After the uncommit the manager's 2 is
    // dropped as well, so two operations remain.
    tControlList(operations, status).add(manager, 4100).add(kAllOnes, 2).add(77, 2);
    manager.uncommit(status);
    EXPECT_TRUE(task.getTaskSettings().empty());
    tControlList(operations, status).add(manager, 2);
    EXPECT_EQ(operations.items, (tVector<tControlOperation>{{manager.getPrimitiveID(), 4100}, {77, 2}}));
    // An uncommitted manager keeps its id and can be committed again. It leaves its block while
    // committed, and its destructor must still hand the id back.
    manager.commit(status, 1);
    EXPECT_EQ(task.getTaskSettings().size(), 1u);
  }
  EXPECT_EQ(task.getUsedIDCount(), 0u);
  EXPECT_EQ(status.getCode(), 0);
}

class tRuntimeHost : public testing::Test {
 protected:
  // Runs after the managers local to a test are gone, so these still find the runtime and the
  // change list when they withdraw their settings.
  ~tRuntimeHost() override {
    nKVWAJ100::tRuntimeSpecificationChangeListFactory::destroyChangeList(changes, status);
    nKVWAJ110::tRuntimeFactory::destroyRuntime(runtime, status);
  }
  tStatus2 status;
  // Members are initialized in the order they are declared, so `status` has to come before both
  // factories and `host` after them.
  iRuntime* runtime = nKVWAJ110::tRuntimeFactory::createRuntime("", status);
  nKVWAJ100::iRuntimeSpecificationChangeList* changes = nKVWAJ100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
  tPrimitiveSettingsManager host{u"", runtime, changes};
};

// Refuses the first add.
struct tRefusingHost : tPrimitiveSettingsManager {
  using tPrimitiveSettingsManager::tPrimitiveSettingsManager;
  void addPrimitiveSettings(const nKVWAJ100::iPrimitiveSettings&, const tNString&, const nKVWAJ100::tEnvironmentID&, tStatus2& status) override {
    // The count survives from one manager to the next, so a test has to reset `adds` to 0 to have
    // the next add refused again.
    if (++adds == 1) status.setCode(kStatusUnexpected, "test");
  }
  void updatePrimitiveSettings(const nKVWAJ100::iPrimitiveSettings&, const nKVWAJ100::tEnvironmentID&, u32, tStatus2&) override { ++updates; }
  void removePrimitiveSettings(u32, const nKVWAJ100::tEnvironmentID&, tStatus2&) override { ++removes; }
  u32 adds = 0, updates = 0, removes = 0;
};

TEST_F(tRuntimeHost, getsAFailedAddAgainOnlyFromItsOwnManagers) {
  tRefusingHost refusing(u"", runtime, changes);
  const auto commitTwice = [&](auto& manager) {
    manager.initialize(&refusing, {}, kEEPROMPlace, status);
    refusing.adds = 0;
    manager.commit(status, 1);
    EXPECT_EQ(status.getCode(), kStatusUnexpected);
    manager.commit(status.clear(), 1);
    EXPECT_EQ(status.getCode(), 0);
  };
  tSettingsManager<tEEPROMSettings> ofTask;
  commitTwice(ofTask);
  // The manager of a task treats the refused add as done, so its second commit is an update.
  EXPECT_EQ(refusing.adds, 1u);
  EXPECT_EQ(refusing.updates, 1u);
  {
    tRuntimeSettingsManager<tEEPROMSettings> own;
    commitTwice(own);
    // Here both commits are adds, and the one update counted is still that of `ofTask`.
    EXPECT_EQ(refusing.adds, 2u);
    EXPECT_EQ(refusing.updates, 1u);
  }
  // `ofTask` is still alive at this point, so the one removal is that of `own` leaving its block.
  EXPECT_EQ(refusing.removes, 1u);  // it takes its settings along
}

TEST_F(tRuntimeHost, isLeftAsItWasFound) {
  const u32 idCount = nHostTest::getRuntimePrimitiveIDCount();
  tRuntimeSettingsManager<tBrindleBatchSettings> manager;
  manager.initialize(&host, {}, {"nKVOVR100::tBrindleBatchSupervisor"}, status);
  EXPECT_EQ(nHostTest::getRuntimePrimitiveIDCount(), idCount + 1);
  manager.commit(status, 0);
  manager.finalize(status);
  // A second `finalize` must not release the id twice: the count has to return to `idCount` and
  // not fall below it.
  manager.finalize(status);
  EXPECT_EQ(nHostTest::getRuntimePrimitiveIDCount(), idCount);
  EXPECT_EQ(manager.getPrimitiveID(), kAllOnes);

  // A host without a runtime has no id to give. The manager then keeps `kAllOnes` and reports no
  // error.
  tPrimitiveSettingsManager noRuntime(u"", nullptr, changes);
  manager.initialize(&noRuntime, {}, {}, status);
  EXPECT_EQ(manager.getPrimitiveID(), kAllOnes);
  EXPECT_EQ(status.getCode(), 0);
}

TEST_F(tRuntimeHost, tellsWhoItIs) {
  EXPECT_EQ(host.getDescriptionCode(), 267u);
  EXPECT_EQ(host.getDescription(), u"Calibration");
  EXPECT_EQ(host.isRemote(status), 0u);
  // The loopback address counts as local, like the empty name of `host`, while another machine's
  // name counts as remote.
  EXPECT_EQ(tPrimitiveSettingsManager(u"127.0.0.1", runtime, changes).isRemote(status), 0u);
  EXPECT_EQ(tPrimitiveSettingsManager(u"bench7", runtime, changes).isRemote(status), 1u);
}

TEST_F(tRuntimeHost, knowsARouteByItsCommitOperation) {
  tRuntimeSettingsManager<nKVDUZ220::tRouteSpecifier> route;
  iRuntimeSettingsManager& child = route;
  // The route's id comes from its commit operation, so the settings are initialized here and not
  // the manager.
  route.getSettings().initialize(&host, status);
  EXPECT_EQ(child.getRuntimePrimitiveID(status), route.getSettings().getCommitControlOperation(status).runtimePrimitiveID);
  child.commit(status, 0);
  EXPECT_EQ(status.getCode(), kStatusNotSupported);
}
}

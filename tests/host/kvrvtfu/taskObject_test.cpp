/*
 * Checks how a task object hands settings to its runtime, controls its primitives and tracks
 * hidden channels. A supervisor created by class name writes accepted levels and control codes
 * into one global list, which the tests compare with what they expect. Settings go into the task
 * first and reach the supervisor with applyChanges, so the list shows when and in which order they
 * arrive. The hidden channel test uses callbacks and a channel of its own instead.
 */
#include <gtest/gtest.h>

#include "kvviq/hostTest.h"
#include "kvviq/tAttribute.h"
#include "kvwaj/hostTest.h"

namespace nExample100 {
class tLevelSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  explicit tLevelSettings(u32 id = kAllOnes, i32 level = 0) : level(level) {
    i32 status = 0;
    setRuntimePrimitiveID(id, status);
  }
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tLevelSettings>(status, *this); }
  i32 level;
};
tVector<i32> levels;  // what the supervisors got; a negative one is refused
class tLevelSupervisor : public nKVWAJ100::iPrimitiveSupervisor {
 public:
  // Goes through updateSettings, so the list doesn't tell whether a level came with a new
  // primitive or with a change to an existing one.
  void initialize(const nKVWAJ100::iPrimitiveSettings& settings, nKVVUX100::tObject*, nKVJOXT100::tStatus2& status) override {
    updateSettings(settings, status);
  }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& settings, nKVJOXT100::tStatus2& status) override {
    const i32 level = nKVVUX100::objectCast<const tLevelSettings>(&settings)->level;
    if (level < 0)
      status.setCode(level, "test");
    else
      levels.push_back(level);
  }
  // Codes share the list with levels: {1, 257} means level 1 was applied before control 257.
  void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVJOXT100::tStatus2&) override {
    levels.push_back(static_cast<i32>(code));
  }
};
}
KV_REGISTER_CLASS(nExample100::tLevelSupervisor);

using namespace nExample100;
using nHostTest::tTaskObject, nKVJOXT100::tStatus2;

namespace {
const nKVWAJ100::tEnvironmentID kHere(1, 0);
constexpr char kSupervisor[] = "nExample100::tLevelSupervisor";

// id is made from task and status, so both must be declared above it. levels is global and has to
// be emptied before each test.
struct taskObject : testing::Test {
  taskObject() { levels.clear(); }
  void add(i32 level) { task.addPrimitiveSettings(tLevelSettings(id, level), kSupervisor, kHere, status); }
  void update(i32 level) { task.updatePrimitiveSettings(tLevelSettings(id, level), kHere, 1, status); }
  tStatus2 status;
  tTaskObject task;
  u32 id = task.createRuntimePrimitiveID(status);
};

TEST_F(taskObject, givesItsRuntimeWhatHasChanged) {
  // Level 1 is replaced before the first applyChanges and never reaches the supervisor; the second
  // applyChanges has nothing to pass on.
  add(1);
  update(2);
  task.applyChanges(status);
  task.applyChanges(status);
  EXPECT_EQ(levels, (tVector<i32>{2}));
  update(3);
  task.applyChanges(status);
  EXPECT_EQ(levels, (tVector<i32>{2, 3}));
  task.removePrimitiveSettings(id, kHere, status);
  add(4);
  task.applyChanges(status);
  EXPECT_EQ(levels, (tVector<i32>{2, 3, 4}));
  EXPECT_EQ(task.findSettings<tLevelSettings>()->level, 4);
  EXPECT_EQ(status, 0);
}

TEST_F(taskObject, triesRefusedSettingsAgainAsTheyAreThen) {
  // The refusal goes to a status of its own because the shared one must end at 0. The settings
  // stay in the task, so update(5) still finds them.
  add(-200077);
  tStatus2 refused;
  task.applyChanges(refused);
  EXPECT_EQ(refused, -200077);
  update(5);
  task.applyChanges(status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(levels, (tVector<i32>{5}));
}

TEST_F(taskObject, dropsSettingsWithTheirID) {
  add(1);
  task.applyChanges(status);
  task.releaseRuntimePrimitiveID(id, status);
  // Releasing an ID twice, or releasing kAllOnes, must neither fail nor bring the count below 0.
  task.releaseRuntimePrimitiveID(id, status);
  task.releaseRuntimePrimitiveID(kAllOnes, status);
  EXPECT_EQ(task.getUsedIDCount(), 0u);
  EXPECT_TRUE(task.getTaskSettings().empty());
  task.applyChanges(status);
  EXPECT_EQ(task.getRuntime(status)->getPrimitiveSupervisor(id, status), nullptr);
  EXPECT_EQ(status, 0);
  update(2);
  EXPECT_EQ(status, -50150);
}

TEST_F(taskObject, keepsItsSettingsWhenMemoryIsMissing) {
  add(1);
  {
    // Allocations fail until this block ends. The failed update must leave level 1 in place, and
    // the failed add for ID 77 must leave no entry behind, so the size stays 1.
    const nHostTest::tFailAllocations failing;
    update(2);
    EXPECT_EQ(status, -50352);
    status.clear();
    task.addPrimitiveSettings(tLevelSettings(77, 3), kSupervisor, kHere, status);
    EXPECT_EQ(status, -50352);
  }
  EXPECT_EQ(task.getTaskSettings().size(), 1u);
  EXPECT_EQ(task.findSettings<tLevelSettings>()->level, 1);
}

TEST_F(taskObject, controlsItsPrimitivesWhileItIsReserved) {
  add(1);
  task.applyChanges(status);
  tStatus2 early;
  task.performControlOperation({id, 257}, nullptr, nullptr, early);
  EXPECT_EQ(early, -200983);
  EXPECT_EQ(task.canPerformControlOperations(status), 0u);
  task.setReserved(true);
  EXPECT_EQ(task.canPerformControlOperations(status), 1u);
  task.performControlOperation({id, 257}, nullptr, nullptr, status);
  EXPECT_EQ(levels, (tVector<i32>{1, 257}));
  EXPECT_EQ(status, 0);
}

struct tHiddenChannel : nKVVIQ200::iChannelExpert {  // with attribute 8586 alone
  nKVVIQ200::tAttribute<u32> countsInScan{nKVRVTA100::kCountsInScan};
  void setChildChannelExpert(iChannelExpert&, tStatus2&) override {}
  nKVVIQ200::iAttribute* queryChannelAttributePtr(u32 id, const tCIWString&, tStatus2& status) override {
    return queryChannelAttributePtr(id, status);
  }
  nKVVIQ200::iAttribute* queryChannelAttributePtr(u32 id, tStatus2&) override { return id == countsInScan.getID() ? &countsInScan : nullptr; }
  nKVVUX100::tObject* queryChannelExpertInterfaceChainToParent(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  nKVVUX100::tObject* queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  void exportChannelAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
};

TEST_F(taskObject, forgetsHiddenChannelsWithTheirLastUser) {
  tHiddenChannel visible, hidden;
  tVector<tCIWString> disabled;
  // A nonzero default set beforehand shows that adding the hidden channel puts 0 there.
  hidden.countsInScan.setAllValues(1, status);
  task.channelMaker = [&](const auto&, tStatus2&) { return &hidden; };
  task.channelDisabler = [&](const tCIWString& name, tStatus2&) { disabled.push_back(name); };
  task.setChannelExpert(u"Dev1/ai0", &visible);

  task.addHiddenChannel({u"Dev1/_cjtemp0", u"Dev1", {u"_cjtemp0"}, {}}, u"Dev1/ai0", status);
  EXPECT_EQ(task.getChannelExpert(u"dev1/_CJTEMP0", status), &hidden);
  EXPECT_EQ(hidden.countsInScan.getDefaultValue(), 0u);
  task.addChannelUser(u"Dev1/_cjtemp0", u"Dev1/ai1", status);
  // The same user counts once however often it is added: the single release of ai1 below is enough
  // to disable the channel.
  task.addChannelUser(u"Dev1/_cjtemp0", u"Dev1/ai1", status);
  task.releaseChannelUser(u"Dev1/_cjtemp0", u"Dev1/ai0", status);
  EXPECT_EQ(task.getChannelUsers(u"Dev1/_cjtemp0"), (tVector<tCIWString>{u"Dev1/ai1"}));
  task.releaseChannelUser(u"Dev1/_cjtemp0", u"Dev1/ai1", status);
  EXPECT_EQ(disabled, (tVector<tCIWString>{u"Dev1/_cjtemp0"}));
  EXPECT_EQ(task.hasChannel(u"Dev1/_cjtemp0", status), 0u);

  // A channel given through setChannelExpert outlives its last user, and an empty channel name is
  // passed over without an error.
  task.addChannelUser(u"Dev1/ai0", u"trigger", status);
  task.releaseChannelUser(u"Dev1/ai0", u"trigger", status);
  task.releaseChannelUser(u"", u"trigger", status);
  EXPECT_EQ(task.hasChannel(u"Dev1/ai0", status), 1u);  // the user's own
  EXPECT_EQ(disabled.size(), 1u);
  EXPECT_EQ(status, 0);
}
}

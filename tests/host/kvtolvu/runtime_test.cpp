#include <gmock/gmock.h>
#include "kvvux/tClass.h"
#include "kvwaj/hostTest.h"

using namespace nKVWAJ100;
using namespace nKVWAJ110;
using nKVJOXT100::tStatus2;
using testing::ElementsAre;

namespace nExample100 {
class tGainSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tGainSettings>(status, *this); }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override {
    writer.writeU32(gain, status);
    tPrimitiveSettings::writeExternal(writer, status);
  }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override {
    gain = reader.readU32(status);
    tPrimitiveSettings::readExternal(reader, status);
  }
  u32 gain = 1;
};
class tGainSupervisor : public nKVWAJ100::iPrimitiveSupervisor {
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings& newSettings, nKVVUX100::tObject*, tStatus2& status) override {
    updateSettings(newSettings, status);
  }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& newSettings, tStatus2& status) override {
    if (const auto* own = nKVVUX100::objectCast<const tGainSettings>(&newSettings, status)) settings = *own;
  }
  void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock* reply, tStatus2& status) override {
    if (code == 77 && reply)
      reply->writeU32(settings.gain, status);
    else
      status.setCode(kStatusNotSupported, "kvovru");
  }

 private:
  tGainSettings settings;
};
}
KV_REGISTER_CLASS(nExample100::tGainSettings);
KV_REGISTER_CLASS(nExample100::tGainSupervisor);

namespace {
using nExample100::tGainSettings;

std::vector<std::string> events;  // what the supervisors of these tests were asked for
std::string failingEvent;         // gives -200983 once

// Tells its gain with every phase.
class tWitness : public iPrimitiveSupervisor {
 public:
  ~tWitness() override { events.push_back("delete " + name); }
  void initialize(const iPrimitiveSettings& settings, nKVVUX100::tObject*, tStatus2& status) override {
    name = std::to_string(nKVVUX100::objectCast<const tGainSettings>(&settings, status)->gain);
    note("initialize", status);
  }
  void updateSettings(const iPrimitiveSettings&, tStatus2& status) override { note("update", status); }
  void connect(iSupervisorLookup&, tStatus2& status) override { note("connect", status); }
  void prepare(tStatus2& status) override { note("prepare", status); }
  void reserve(tStatus2& status) override { note("reserve", status); }
  void unreserve(tStatus2& status) override { note("unreserve", status); }
  void unprepare(tStatus2& status) override { note("unprepare", status); }
  void disconnect(tStatus2& status) override { note("disconnect", status); }
  void control(u32 code, tFixedSizeControlParameterBlock*, tFixedSizeControlParameterBlock*, tStatus2& status) override {
    note(std::to_string(code), status);
  }

 private:
  void note(const std::string& what, tStatus2& status) {
    events.push_back(what + " " + name);
    if (events.back() == failingEvent) status.setCode(-200983, "test");
  }
  std::string name;
};

class tKernel : public nHostTest::iKernelDriver {
 public:
  tKernel() { nHostTest::setKernelDriver(this); }
  ~tKernel() override { nHostTest::setKernelDriver(nullptr); }
  iPrimitiveSupervisor* createSupervisor(const tNString&, tStatus2& status) override { return newObject<tWitness>(status); }
  void controlDevice(const nKVVUX100::tGUID&, u32, tFixedSizeControlParameterBlock*, tFixedSizeControlParameterBlock*, tStatus2&) override {}
};

// Runs a whole runtime of its own while its own one is being reserved.
class tNestingSupervisor : public iPrimitiveSupervisor {
 public:
  void initialize(const iPrimitiveSettings&, nKVVUX100::tObject*, tStatus2&) override {}
  void updateSettings(const iPrimitiveSettings&, tStatus2&) override {}
  void control(u32, tFixedSizeControlParameterBlock*, tFixedSizeControlParameterBlock*, tStatus2&) override {}
  void reserve(tStatus2& status) override {
    iRuntime* inner = tRuntimeFactory::createRuntime("", status);
    auto* changes = tRuntimeSpecificationChangeListFactory::createChangeList(status);
    changes->addPrimitiveSettings(tGainSettings(), "tWitness", {1, 0}, status);
    inner->applyChangeList(changes, status);
    inner->reserve(status);
    status.setCode(-200983, "test");
    tRuntimeSpecificationChangeListFactory::destroyChangeList(changes, status);
    tRuntimeFactory::destroyRuntime(inner, status);  // whatever the status holds
  }
};

struct tRuntimeTest : testing::Test {
  tRuntimeTest() {
    events.clear();
    failingEvent.clear();
  }
  ~tRuntimeTest() override {
    tStatus2 own;
    tRuntimeSpecificationChangeListFactory::destroyChangeList(changes, own);
    tRuntimeFactory::destroyRuntime(runtime, own);
    EXPECT_EQ(nHostTest::getRuntimeCount(), 0u);
  }
  void add(u32 id, const tNString& supervisor, u32 environment) {
    tGainSettings settings;
    settings.gain = id;
    settings.setRuntimePrimitiveID(id, status);
    changes->addPrimitiveSettings(settings, supervisor, {environment, 0}, status);
  }
  i32 takeCode() {
    const i32 code = status;
    status.clear();
    return code;
  }

  tStatus2 status;
  iRuntime* runtime = tRuntimeFactory::createRuntime("", status);
  iRuntimeSpecificationChangeList* changes = tRuntimeSpecificationChangeListFactory::createChangeList(status);
  tKernel kernel;
};
}
KV_REGISTER_CLASS(tWitness);
KV_REGISTER_CLASS(tNestingSupervisor);

TEST_F(tRuntimeTest, BringsSettingsAndSupervisorTogether) {
  nHostTest::tRecorder recorder;
  tGainSettings settings;
  settings.gain = 5;
  const u32 id = runtime->createRuntimePrimitiveID(status);
  settings.setRuntimePrimitiveID(id, status);
  changes->addPrimitiveSettings(settings, "nExample100::tGainSupervisor", tEnvironmentID(1, 0), status);
  settings.gain = 6;  // the list has its own copy
  runtime->applyChangeList(changes, status);
  changes->clear(status);
  runtime->reserve(status);
  runtime->commit(status);
  tFixedSizeControlParameterBlock reply(4, status);
  runtime->performControlOperation({id, 77}, nullptr, &reply, status);
  EXPECT_EQ(reply.readU32(status), 5u);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(recorder.findSettings<tGainSettings>("nExample100::tGainSupervisor")->gain, 5u);

  runtime->performControlOperations({{id, 78}, {id, 77}}, status);
  EXPECT_EQ(takeCode(), kStatusNotSupported);
  runtime->performControlOperation({id + 1, 77}, nullptr, &reply, status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);
  EXPECT_EQ(nHostTest::getRuntimePrimitiveIDCount(), 1u);
  runtime->releaseRuntimePrimitiveID(id, status);
  runtime->releaseRuntimePrimitiveID(kAllOnes, status);
  EXPECT_EQ(nHostTest::getRuntimePrimitiveIDCount(), 0u);
}

TEST_F(tRuntimeTest, StartsWithTheKernelSideAndEndsBackwards) {
  add(1, "tWitness", 1);
  add(2, "kernel's own", 2);
  runtime->applyChangeList(changes, status);
  events.clear();
  runtime->reserve(status);
  runtime->commit(status);
  runtime->unreserve(status);
  EXPECT_EQ(status, 0);
  EXPECT_THAT(events, ElementsAre("connect 2", "connect 1", "prepare 2", "prepare 1", "reserve 2", "reserve 1",  //
                                  "unreserve 1", "unreserve 2", "unprepare 1", "unprepare 2", "disconnect 1", "disconnect 2"));
}

TEST_F(tRuntimeTest, TakesAFailedStepBack) {
  add(1, "tWitness", 1);
  add(2, "tWitness", 1);
  failingEvent = "initialize 2";
  runtime->applyChangeList(changes, status);
  EXPECT_EQ(takeCode(), -200983);
  EXPECT_EQ(runtime->getPrimitiveSupervisor(1, status), nullptr);

  failingEvent = "prepare 2";
  runtime->applyChangeList(changes, status);
  events.clear();
  runtime->reserve(status);
  EXPECT_EQ(takeCode(), -200983);
  EXPECT_THAT(events, ElementsAre("connect 1", "connect 2", "prepare 1", "prepare 2", "unprepare 1", "disconnect 2", "disconnect 1"));
  EXPECT_EQ(runtime->getState(status), kRuntimeNew);

  failingEvent = "unreserve 2";  // on the way back the others still get their turn
  runtime->reserve(status);
  events.clear();
  runtime->unreserve(status);
  EXPECT_EQ(takeCode(), -200983);
  EXPECT_EQ(events.size(), 6u);
  EXPECT_EQ(runtime->getState(status), kRuntimeNew);
}

TEST_F(tRuntimeTest, ChangesPrimitivesInOrderAndOnlyWhenNew) {
  add(1, "tWitness", 1);
  runtime->applyChangeList(changes, status);
  changes->clear(status);
  tGainSettings settings;
  settings.setRuntimePrimitiveID(1, status);
  changes->updatePrimitiveSettings(settings, {1, 0}, 7, status);
  changes->removePrimitiveSettings(1, {1, 0}, status);
  changes->removePrimitiveSettings(1, {1, 0}, status);  // gone already: nothing to do
  add(1, "tWitness", 1);
  nHostTest::tRecorder recorder;
  events.clear();
  runtime->applyChangeList(changes, status);
  EXPECT_EQ(takeCode(), 0);
  EXPECT_THAT(events, ElementsAre("update 1", "delete 1", "initialize 1"));
  EXPECT_EQ(recorder.getSettings()[0].updateFlag, 7u);
  EXPECT_EQ(recorder.getSettings()[0].supervisorClassName, "tWitness");
  EXPECT_EQ(recorder.getSettings()[1].settings, nullptr);

  runtime->reserve(status);
  runtime->applyChangeList(changes, status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);
  runtime->unreserve(status);
  changes->clear(status);
  add(2, "unknown", 1);
  runtime->applyChangeList(changes, status);
  EXPECT_EQ(takeCode(), kStatusNoInterface);
}

TEST_F(tRuntimeTest, LosesItsStateAndFailsWhenATestWantsIt) {
  runtime->uncommit(status);
  runtime->unreserve(status);
  EXPECT_EQ(takeCode(), 0);
  runtime->commit(status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);
  add(1, "tWitness", 1);
  runtime->applyChangeList(changes, status);
  runtime->reserve(status);
  nHostTest::failRuntimeStep(nHostTest::kStepCommit, -88708);
  runtime->commit(status);
  EXPECT_EQ(takeCode(), -88708);
  EXPECT_EQ(runtime->getState(status), kRuntimeReserved);
  runtime->commit(status);
  EXPECT_EQ(runtime->getState(status), kRuntimeCommitted);

  nHostTest::loseRuntimes();
  EXPECT_EQ(runtime->getState(status), kAllOnes);
  events.clear();
  runtime->unreserve(status);
  EXPECT_EQ(runtime->getState(status), kRuntimeNew);
  EXPECT_THAT(events, ElementsAre("unreserve 1", "unprepare 1", "disconnect 1"));
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tRuntimeTest, KeepsNothingThatHadNoMemory) {
  {
    nHostTest::tFailAllocations failure;
    add(1, "tWitness", 1);
  }
  EXPECT_EQ(takeCode(), kStatusNoMemory);
  runtime->applyChangeList(changes, status);
  EXPECT_EQ(takeCode(), 0);
  EXPECT_TRUE(events.empty());
}

TEST_F(tRuntimeTest, LetsSupervisorsRunRuntimes) {
  const nHostTest::tRecorder recorder;
  add(1, "tNestingSupervisor", 1);
  runtime->applyChangeList(changes, status);
  runtime->reserve(status);
  EXPECT_EQ(takeCode(), -200983);
  EXPECT_THAT(events, ElementsAre("initialize 1", "connect 1", "prepare 1", "reserve 1", "unreserve 1", "unprepare 1", "disconnect 1", "delete 1"));
  EXPECT_EQ(nHostTest::getRuntimeCount(), 1u);
}

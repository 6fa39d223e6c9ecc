/*
 * Runs whole tasks through the public calls and checks which steps reach experts, supervisors and
 * a strategy, and in what order. Creating a channel builds a tree of tExpert objects, which add
 * primitive settings at compile; the runtime then creates the supervisor that gets the control
 * codes and supplies samples. The classes here write what happens to them into the global list
 * calls. Other tests look at simulated hardware, whose recorder tells the codes sent to the kernel
 * side. The fixture connects the library by stored class names and destroys the tasks at the end.
 */
#include "kernel/tSimulatedHardware.h"
#include "kvqyai/genericAttributes.h"
#include "kvqyai/hostTest.h"
#include "kvqyai/utilities.h"
#include "kvqyel/expressions.h"
#include "kvqyel/tTerminal.h"
#include "kvqyrl/streams.h"
#include "kvtoq/iSynchronizationStrategy.h"
#include "kvviq/tAttribute.h"
#include "kvwez/nulling.h"
#include "kvwaj/hostTest.h"
#include "kvzodcf/hostTest.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <cmath>
#include <thread>

// A small library: a chassis with one bank of two inputs, whose experts tell what the host asks of them.
namespace nTaskTest100 {
using namespace nKVVIQ200;
using namespace nKVRVTA100;
using nKVVUX100::classOf;
using nKVVUX100::tClass;
using nKVVUX100::tGUID;
using nKVVUX100::tObject;

std::vector<std::string> calls;
// Merged into the status at control 1. The fixture resets calls and script but not this value, so
// a test that changes it must set it back to 0.
i32 commitResult = 0;
constexpr const char* kKernelSupervisor = "nKVOVR100::tAOImmedTransferSupervisor";
struct tScript {                        // what a test wants otherwise
  bool isOnKernelSide = false;          // an output stream there stands in place of tSupervisor
  std::vector<u32> moreCodesOnWayDown;  // behind codes 3 and 4
  // These go into the stop list behind the strategy's own note.
  tVector<nKVWAJ100::tControlOperation> stopPairsOfStrategy;
} script;

class tSupplier : public nKVZODCF100::iPhysicalChannelSupplier {
 public:
  void getPhysicalChannels(const tGUID& device, tVector<nKVZODCF100::tPhysicalChannelInfo>& channels, nKVZODCF100::tZODConfiguration&,
                           tStatus2& status) override {
    // Names outside this list, such as ai9, are refused with -200170 when a channel is created.
    // The third one is there for the test that adds a hidden channel by hand.
    for (const char16_t* name : {u"ai0", u"ai1", u"hidden"}) {
      nKVZODCF100::tPhysicalChannelInfo info(status);
      info.device = device;
      info.setName(name, status);
      info.setExpert("nTaskTest100::tExpert", status);
      channels.push_back(info);
    }
  }
};
class tMapper : public nKVZODCF100::iParentPhysicalChannelMapper {  // the chassis stands before the bank
 public:
  // Pushes the parent's record first and the device's own second, both with the same channel names
  // and the same expert class. The device must be in the object table, since the result of find is
  // used unchecked.
  void getChildPhysicalChannels(nKVZODCF100::tZODConfiguration&, const nKVZODCF100::tPhysicalChannelRecord& record,
                                tVector<nKVZODCF100::tPhysicalChannelRecord>& records, tStatus2&) override {
    records.push_back({nKVZODCF100::tObjectTable::getInstance().find(record.device)->parent, record.channelNames, "nTaskTest100::tExpert"});
    records.push_back({record.device, record.channelNames, "nTaskTest100::tExpert"});
  }
};

class tSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tSettings>(status, *this); }
};
// One object is the supervisor and its own input stream, so control and read share the position in
// next.
class tSupervisor : public nKVWAJ100::iPrimitiveSupervisor, public nKVQYRL100::iInputStreamPrimitiveSupervisor, public nKVQYRL100::iInputStream {
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings&, tObject*, tStatus2&) override {}
  void updateSettings(const nKVWAJ100::iPrimitiveSettings&, tStatus2&) override {}
  void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock*, tStatus2& status) override {
    calls.push_back("control " + std::to_string(code));
    if (code == 1) mergeStatus(status, commitResult);
    // A start rewinds the samples, so each run of a task begins with 0 again.
    if (code == 2) next = 0;
  }
  nKVQYRL100::iInputStream* getInputStream(tStatus2&) override { return this; }
  // Gives at most what is left of the 10000 frames, and 0 frames once they are used up, without
  // waiting or setting an error. If 12000 are asked for at the start, 10000 come back.
  u64 read(void* frames, u32 frameSize, u64 frameCount, f64, tStatus2&) override {  // 10000 frames: 0, 1000000, 1, 1000001, ...
    const u64 count = std::min<u64>(frameCount, 10000 - next);
    for (u64 i = 0; i < count; ++i, ++next)
      for (u32 channel = 0; channel < frameSize / 4; ++channel) {
        // The channel number shows in the value. With frames of 8 bytes, frame 5 of a run has 5 at
        // byte 40 and 1000005 at byte 44.
        const u32 value = next + channel * 1000000;
        std::memcpy(static_cast<u8*>(frames) + i * frameSize + channel * 4, &value, 4);
      }
    return count;
  }

 private:
  // Kept between reads, so two reads of 5000 frames give 0 to 4999 and then 5000 to 9999.
  u32 next = 0;
};

class tPurposeAttribute : public tAttribute<i32> {  // tells when the user sets it
 public:
  using tAttribute::tAttribute;
  bool setAndCommit(u32 newState, const i32& value, tStatus2& status) override {
    // Values set in another state leave no entry. The entry is made before the base class sees the
    // value, so it is there even if the base class refuses it.
    if (newState == kStateUser) calls.push_back(std::to_string(getID()) + " is " + std::to_string(value));
    return tAttribute::setAndCommit(newState, value, status);
  }
};

class tChannel : public iChannelExpert,
                 public nKVQYEL200::iInputProviderExpert,
                 public nKVQYEL200::iOutputProviderExpert,
                 public iAttributeTransaction {
 public:
  // The input and output sides get the same byte offset and format, so one class serves input and
  // output tasks. The owner goes to usage alone, which is the attribute that a test tries to set
  // while the task is committed.
  tChannel(const tCIWString& name, u32 offset, iAttributeOwner* owner) : name(name) {
    specification.setSampleByteOffset(offset);
    specification.setRawSampleFormat(5);
    output.setSampleByteOffset(offset);
    output.setRawSampleFormat(5);
    usage.setOwner(owner);
  }
  void setChildChannelExpert(iChannelExpert&, tStatus2&) override {}
  iAttribute* queryChannelAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryChannelAttributePtr(id, status); }
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2&) override {
    for (tAttributeBase* one : std::initializer_list<tAttributeBase*>{&usage, &scanCount, &type, &counterUsage})
      if (one->getID() == id) return one;
    return nullptr;
  }
  // Returns the channel whatever class is asked for; the caller gets the input or the output
  // provider by casting the same object.
  tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) override { return this; }
  tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) override { return nullptr; }
  void exportChannelAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  nKVQYEL200::iInputExpression* getInputExpression(u32&, tStatus2&) override { return &specification; }
  nKVQYEL200::iOutputExpression* getScaledOutputExpression(u32&, tStatus2&) override { return &output; }
  void beginAttributeTransaction(u32 id, tStatus2&) override { calls.push_back("begin " + std::to_string(id)); }
  void endAttributeTransaction(u32 id, tStatus2&) override { calls.push_back("end " + std::to_string(id)); }
  tCIWString name;

 private:
  tAttribute<i32> usage{kInputUsage};
  tAttribute<u32> scanCount{kCountsInScan};
  tPurposeAttribute type{kChannelType}, counterUsage{kCounterOutputUsage};
  nKVQYEL200::tInputDataSpecification specification;
  nKVQYEL200::tOutputDataSpecification output;
};

// Plays both the chassis and the bank. A chassis is an expert without a parent, and several
// methods below decide by that pointer what to do.
class tExpert : public iDeviceExpert,
                public iTimingExpert,
                public iControlProviderExpert,
                public iSupportedSyncStrategies,
                public nKVQYEL200::iTerminalProviderExpert {
 public:
  ~tExpert() override { note("gone"); }
  // The name comes from the object table, so that entries in calls start with the device, as in
  // "Dev1Bank1 compile". The settings get their primitive ID here, before compile or the control
  // operations use it.
  void initialize(iTaskFacade* newTask, IkojObjectEZPtr device, tStatus2& status) override {
    task = newTask;
    tGUID guid;
    device->getGUID(guid);
    name = toNarrow(nKVZODCF100::tObjectTable::getInstance().find(guid)->name).c_str();
    settings.setRuntimePrimitiveID(task->createRuntimePrimitiveID(status), status);
    for (tAttributeBase* one : getTimingAttributes()) one->setOwner(task);
    mode.setAllValues(kFinite, status);
    // The same number as the frames that tSupervisor has to give, so a finite task finds exactly
    // the samples it expects.
    sampleCount.setAllValues(10000, status);
  }
  void setParentExpert(iDeviceExpert* newParent, tStatus2&) override { parent = newParent; }
  void addChildExpert(iDeviceExpert*, tStatus2&) override { note("child"); }
  // Each level keeps a tChannel of its own under the same name, the parent's made first from the
  // next place up. The returned pointer belongs to channels and is good until disableChannel or
  // the end of the expert.
  iChannelExpert* createChannel(const tCIWString& channel, const tPhysicalChannelConfigurationItr& place, tStatus2& status) override {
    const auto& configuration = place.getPhysicalChannelConfigurationRef();
    if (parent) parent->createChannel(channel, place.getParentPhysicalChannelConfigurationItr(), status);
    // ai1 lies at byte 4 of a frame and the other names at byte 0, which matches how tSupervisor
    // lays out its two values. At least one physical name is needed, as the first is read
    // unchecked.
    channels.push_back(std::make_unique<tChannel>(channel, configuration.getPhysicalChannelNameVtrRef()[0] == u"ai1" ? 4 : 0, task));
    return channels.back().get();
  }
  // Drops its own channel before it tells the parent, so the bank's entry stands before the
  // chassis's in calls.
  void disableChannel(const tCIWString& channel, tStatus2& status) override {
    note("disables " + std::string(toNarrow(channel).c_str()));
    std::erase_if(channels, [&](const auto& one) { return one->name == channel; });
    if (parent) parent->disableChannel(channel, status);
  }
  void exportDeviceAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  void analyzeChannels(tStatus2&) override { note("channels"); }
  void analyzeTiming(tStatus2& status) override {
    note("timing");
    // Rounds up to whole numbers: a requested 999.5 becomes 1000, while 1000 stays as it is.
    rate.setCoercedValue(std::ceil(rate.getRequestedValue()), status);
  }
  void compile(tStatus2& status) override {
    note("compile");
    // A bank adds no settings, so a tree has one primitive. isAdded keeps a later compile, after
    // an attribute has changed, from adding settings with the same ID again.
    if (parent || std::exchange(isAdded, true)) return;
    if (script.isOnKernelSide)
      task->addPrimitiveSettings(settings, kKernelSupervisor, {2, 0}, status);
    else
      task->addPrimitiveSettings(settings, "nTaskTest100::tSupervisor", {1, 0}, status);
  }
  tObject* queryExpertInterface(const tClass&, tStatus2&) override { return this; }
  iAttribute* queryDeviceAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryDeviceAttributePtr(id, status); }
  // Both levels of a tree answer for these two IDs, each with its own attribute; other IDs give
  // null.
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2&) override {
    if (id == bufferSize.getID()) return &bufferSize;
    return id == affected.getID() ? &affected : nullptr;
  }
  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryTimingAttributePtr(id, status); }
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2&) override {
    for (tAttributeBase* one : getTimingAttributes())
      if (one->getID() == id) return one;
    return nullptr;
  }
  void exportTimingAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  // Commit, start, stop and uncommit send codes 1, 2, 3 and 4, so "control 3" in calls is a stop.
  void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(1, adder, status); }
  void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(2, adder, status); }
  void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(3, adder, status); }
  void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(4, adder, status); }
  void getSupportedSyncStrategies(iItemAdder<tNString>& names, tStatus2& status) override {
    // No class is registered here under the first name, so the search for a strategy has to go on
    // to the second.
    for (const char* one : {"nNobody100::tStrategy", "nTaskTest100::tStrategy"}) names.add(one, status);
  }
  void addTerminals(iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override {
    // The adder gets a pointer to a member, so the expert must outlive its use. The width of 8
    // covers the two 4-byte samples at offsets 0 and 4.
    terminal.setPrimitiveID(settings.getRuntimePrimitiveID(status));
    terminal.setRawDataWidth(8);
    adder.add(&terminal, status);
    changed = 1;
  }

 private:
  void note(const std::string& what) { calls.push_back(name + " " + what); }
  void add(u32 code, tControlOperationAdder& adder, tStatus2& status) {
    adder.add({settings.getRuntimePrimitiveID(status), code}, status);
    // Commit and start send one pair each. On the way down the script's codes follow: with {4101,
    // 4106} a stop sends 3, 4101, 4106.
    if (code < 3) return;
    for (const u32 more : script.moreCodesOnWayDown) adder.add({settings.getRuntimePrimitiveID(status), more}, status);
  }
  // Owners are set and IDs are looked up over this one list, so a timing attribute added here gets
  // both.
  std::vector<tAttributeBase*> getTimingAttributes() { return {&mode, &sampleCount, &timingType, &rate}; }
  iTaskFacade* task = nullptr;
  std::string name;
  iDeviceExpert* parent = nullptr;
  std::vector<std::unique_ptr<tChannel>> channels;
  tAttribute<i32> mode{kSampleMode};
  tAttribute<u64> sampleCount{kSamplesPerChannel};
  tAttribute<u32> affected{kInputStatus10902.status};
  tAttribute<i32> timingType{kSampleTimingType};
  tAttribute<f64> rate{kSampleRate};
  tAttribute<u64> bufferSize{kInputBufferSize};
  tSettings settings;
  bool isAdded = false;
  nKVQYEL200::tTerminal terminal;
};

class tStrategy : public nKVTOQ100::iSynchronizationStrategy {
 public:
  void initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) override { deviceCount = task->getDevices(status).size(); }
  void reset(tStatus2&) override {}
  // Fits tasks with two devices and no others, so a task on one chassis runs without it. The count
  // is taken once, in initialize.
  u32 accepts(tStatus2&) override { return deviceCount == 2; }
  void analyzeTiming(tStatus2&) override { calls.push_back("strategy timing"); }
  void compile(tStatus2&) override { calls.push_back("strategy compile"); }
  void enumerateControlOperations(nKVTOQ100::tControlOperationList& commit, nKVTOQ100::tControlOperationList& start,
                                  nKVTOQ100::tControlOperationList& stop, nKVTOQ100::tControlOperationList& uncommit, tStatus2& status) override {
    u32 code = 0;
    // The counter runs along with the lists: commit gets note 1, start 2, stop 3 and uncommit 4.
    // The operations are handed over as raw pointers, and nothing here deletes them.
    for (auto* list : {&commit, &start, &stop, &uncommit}) list->add(new tNote(++code), status);
    auto* pairs = new nKVTOQ100::tWAJControlOperation(status);
    for (const auto& pair : script.stopPairsOfStrategy) pairs->add(pair, status);
    // Added even when the script has no pairs; it stands behind note 3.
    stop.add(pairs, status);
  }
  u32 getEventGeneratingStreamID(tStatus2&) override { return kAllOnes; }
  void exportTimingAttributes(nKVVUX100::iObjectWriter&, tStatus2&) override {}
  tObject* queryInterface(const tClass&, tStatus2&) override { return nullptr; }
  tObject* queryExpertInterface(const tClass&, tStatus2&) override { return nullptr; }

 private:
  struct tNote : nKVTOQ100::iControlOperation {
    explicit tNote(u32 code) : code(code) {}
    u32 perform(nKVTOQ100::iControlOperationExecutor&, tStatus2&) override {
      calls.push_back("strategy " + std::to_string(code));
      return 1;
    }
    u32 code;
  };
  std::size_t deviceCount = 0;
};
}
// The supplier, mapper, supervisor, expert and strategy are reached through strings that spell
// these names in full, so renaming one of them means changing its string too.
KV_REGISTER_CLASS(nTaskTest100::tSupplier);
KV_REGISTER_CLASS(nTaskTest100::tMapper);
KV_REGISTER_CLASS(nTaskTest100::tSettings);
KV_REGISTER_CLASS(nTaskTest100::tSupervisor);
KV_REGISTER_CLASS(nTaskTest100::tExpert);
KV_REGISTER_CLASS(nTaskTest100::tStrategy);

namespace {
using namespace nKVQYAI100;
using namespace nKVRVTA100;
using nTaskTest100::calls, nTaskTest100::script;
using testing::ElementsAre;

// The empty channel list picks the task's visible channels, so a task with ao0 and ao1 gets the
// value twice. An attribute of another value type is left out by the cast.
template <class T>
void setAttribute(tTask* task, tAttributeKey<T> key, const typename tAttributeKey<T>::tValue& value, tStatus2& status) {
  tVector<iAttribute*> attributes;
  getChannelAttributeList(task, key, {}, attributes, status);
  for (iAttribute* attribute : attributes)
    if (auto* typed = nKVVIQ200::castToAttribute<typename tAttributeKey<T>::tValue>(attribute, status))
      typed->setAndCommit(nKVVIQ200::kStateUser, value, status);
}

// Sets up Dev1 and the class names of both bank products for each test. Tests pass the shared
// status to calls that must succeed and use one of their own for expected errors.
struct tTasks : testing::Test {
  tTasks() {
    // Throws away what an earlier test has left in the log of task calls.
    nHostTest::takeTaskCalls();
    for (const u32 bank : {0x7940u, 0x7942u}) {
      nHostTest::setStoredValue(nHostTest::getDeviceClass(bank), nKVZODCF100::kClassSupplier, tWString(u"nTaskTest100::tSupplier"));
      nHostTest::setStoredValue(nHostTest::getDeviceClass(bank), nKVZODCF100::kClassMapper, tWString(u"nTaskTest100::tMapper"));
    }
    calls.clear();
    script = {};
  }
  ~tTasks() override {
    // Tasks go before the configuration is cleared. A test that destroys a task itself puts null
    // in its place, and destroying null must leave status at 0.
    for (tTask* task : tasks) MAPIDestroyTask(task, nullptr, status);
    EXPECT_EQ(nHostTest::getTaskCount(), 0u);
    // Catches an error of a call in the test body that had no check of its own.
    EXPECT_EQ(status, 0);
    nHostTest::disconnectLines();
    nHostTest::clearConfiguration();
  }
  tTask* createTask(const tWString& channels, i32 usageType, i32 channelType, i32 lineGrouping = 0) {
    tTask* task = nullptr;
    MAPICreateTask(task, u"", u"", u"", nullptr, u"", status);
    // Stored before the channels are created, so the destructor gets the task even if that fails.
    tasks.push_back(task);
    MAPICreateChannel(task, u"", channels, usageType, channelType, lineGrouping, u"", names, status);
    return task;
  }
  tStatus2 status;
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
  std::vector<tTask*> tasks;
  tVector<tCIWString> names;
};

TEST_F(tTasks, CountPulsesThatComeOverACable) {
  nHostTest::addPlainChannels(u"Dev1", u"_ctr0:3");
  nHostTest::connectLines(u"/Mod1/port1line0", u"/Mod2/port0line0");
  std::vector<u32> counts;
  tTask* inputs[2];
  // Input 0 is _ctr1 on /Mod2, where the cable ends; input 1 is _ctr2 on /Mod3, which has no
  // cable. Both start before the output, so they miss no edges.
  for (int i : {0, 1}) {
    inputs[i] = createTask(formatWide("Dev1/_ctr%d", i + 1), kCountEdges, kCounterInput);
    setAttribute(inputs[i], kCountInput.terminal, formatWide("/Mod%d/port0line0", i + 2), status);
    inputs[i]->start(status);
  }
  tTask* output = createTask(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput);
  setAttribute(output, kPulseOutputTerminal, u"/Mod1/port1line0", status);
  setAttribute(output, kPulseFirstTicks, 100, status);
  output->start(status);
  auto* done =
      nKVVUX100::objectCast<nKVTOQ100::iTaskDoneAccessor>(output->queryInterface(nKVVUX100::classOf<nKVTOQ100::iTaskDoneAccessor>(), status), status);
  // The counts are read after the output has finished; before that they could still be growing.
  done->waitUntilDone(10.0, status);
  for (tTask* input : inputs) {
    u32 count = 0;
    nKVQYRL100::tInterleavedInputScalingStrategy<u32> strategy(nKVQYRL100::iScaler::kRawU32, &count);
    input->getReader(status)->read(3, 1, strategy, nullptr, nullptr, status);
    counts.push_back(count);
  }
  // The cabled input has counted as many edges as kPulseFirstTicks asked for, the other none.
  EXPECT_THAT(counts, ElementsAre(100, 0));
  EXPECT_EQ(output->getReader(status), nullptr);
}

TEST_F(tTasks, KeepWhatIsWrittenToPlainOutputs) {
  nHostTest::addPlainChannels(u"Dev1", u"port0/line0:3, ao0:1");
  tTask* task = createTask(u"Dev1/ao0:1", kVoltage, kAnalogOutput);
  EXPECT_EQ(names, (tVector<tCIWString>{u"Dev1/ao0", u"Dev1/ao1"}));
  setAttribute(task, kOutputMaximum, 10.5, status);
  task->commit(status);
  f64 values[] = {1.5, 0.0};
  u64 count = 0;
  nKVQYRL100::tInterleavedOutputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values);
  task->getWriter(status)->write(1, 1, strategy, &count, nullptr, status);
  EXPECT_EQ(count, 1u);
  // Line grouping 1 makes a single channel of the four lines, named by the whole range.
  createTask(u"Dev1/port0/line0:3", kLineOutput, kDigitalOutput, 1);
  EXPECT_EQ(names.back(), u"Dev1/port0/line0:3");
  // The leading number tells the task. The attribute is set once for each of the two channels,
  // while commit and write come once for the task.
  EXPECT_THAT(nHostTest::takeTaskCalls(), ElementsAre("1 create", "1 channel Dev1/ao0:1 10322 10102", "1 set 4486 10.5", "1 set 4486 10.5",
                                                      "1 commit", "1 write 1.5 0", "2 create", "2 channel Dev1/port0/line0:3 10421 10153"));
}

TEST_F(tTasks, DriveExpertsInOrder) {
  tTask* task = createTask(u"Dev1Bank1/ai0:1", kVoltage, kAnalogInput);
  task->start(status);
  task->stop(status);
  // Channels are analyzed from the bank up to the chassis, and compile goes from the chassis down
  // to the bank. The start commits on its own, so the stop uncommits as well and sends 3 and 4.
  EXPECT_THAT(calls, ElementsAre("Dev1 child", "Dev1Bank1 channels", "Dev1 channels", "Dev1 timing", "Dev1 compile", "Dev1Bank1 compile", "control 1",
                                 "control 2", "control 3", "control 4"));
  calls.clear();
  // This time the task is committed before it starts, so its stop goes back to committed. Control
  // 4 then comes from giving up the verified state, which also makes the next start analyze and
  // compile again.
  task->commit(status);
  tStatus2 locked;
  setAttribute(task, kInputUsage, kCurrent, locked);
  EXPECT_EQ(locked, -200557);
  task->start(status);
  task->stop(status);  // back to where it was
  setAttributeStateNotVerified(task, status);
  task->start(status);
  EXPECT_THAT(calls, ElementsAre("control 1", "control 2", "control 3", "control 4", "Dev1Bank1 channels", "Dev1 channels", "Dev1 timing",
                                 "Dev1 compile", "Dev1Bank1 compile", "control 1", "control 2"));
  calls.clear();
  // A running task is stopped and uncommitted before its experts go, the bank ahead of its
  // chassis. Null stays in tasks so that the fixture doesn't destroy the task twice.
  MAPIDestroyTask(std::exchange(tasks[0], nullptr), nullptr, status);
  EXPECT_THAT(calls, ElementsAre("control 3", "control 4", "Dev1Bank1 gone", "Dev1 gone"));
}

TEST_F(tTasks, GoBackFromAFailedStep) {
  tTask* task = createTask(u"Dev1Bank1/ai0", kVoltage, kAnalogInput);
  // Verified and cleared beforehand, so that calls has nothing but control codes from here on.
  task->verify(status);
  calls.clear();
  nTaskTest100::commitResult = -50150;
  tStatus2 failed;
  task->start(failed);
  EXPECT_EQ(failed, -50150);
  // The failed commit is followed by an uncommit and no start, and the attributes are free to
  // change again.
  EXPECT_THAT(calls, ElementsAre("control 1", "control 4"));
  EXPECT_FALSE(nHostTest::getTaskObject(*task).areAttributesLocked(status));
  nTaskTest100::commitResult = 0;

  // Here the runtime's own step fails, and the task reports its -88708 as -200324. The second
  // start must succeed although the failure isn't taken back.
  nHostTest::failRuntimeStep(nHostTest::kStepCommit, -88708);
  failed.clear();
  task->start(failed);
  EXPECT_EQ(failed, -200324);
  task->start(status);
}

TEST_F(tTasks, ReadSamplesInChunks) {
  tTask* task = createTask(u"Dev1Bank1/ai0:1", kVoltage, kAnalogInput);
  // The task was never started, so the read has to start it.
  tReader* reader = task->getReader(status);
  tVector<f64> values(2 * 12000);
  nKVQYRL100::tNoninterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values.data());
  u64 count = 0;
  reader->read(1, 12000, strategy, &count, nullptr, status);  // the acquisition ends before
  EXPECT_EQ(count, 10000u);
  EXPECT_EQ(values[9999], 9999.0);
  // The second channel's block begins right behind the samples that arrived, at index 10000, not
  // behind the 12000 that were asked for.
  EXPECT_EQ(values[10000], 1000000.0);

  auto* names = nKVVIQ200::castToAttribute<tVector<tCIWString>>(getReadAttributePtr(task, kChannelsToRead, status), status);
  // Written in another case than the channel was created with, because channel names are compared
  // without regard to case.
  names->setAndCommit(nKVVIQ200::kStateUser, {u"dev1bank1/AI1"}, status);
  task->start(status);
  auto* done =
      nKVVUX100::objectCast<nKVTOQ100::iTaskDoneAccessor>(task->queryInterface(nKVVUX100::classOf<nKVTOQ100::iTaskDoneAccessor>(), status), status);
  done->waitUntilDone(0.0, status);  // keeps the samples for the next read
  reader->read(1, 5000, strategy, &count, nullptr, status);
  reader->read(1, 5000, strategy, &count, nullptr, status);
  EXPECT_EQ(count, 5000u);
  // The second read covers frames 5000 to 9999, and ai1 adds 1000000, so the last value is 9999 +
  // 1000000 = 1009999.
  EXPECT_EQ(values[4999], 1009999.0);
}

TEST_F(tTasks, EndTheWaitForAContinuousTask) {
  nHostTest::addPlainChannels(u"Dev1", u"_ctr1");
  const nHostTest::tManualClock clock;
  tTask* task = createTask(u"Dev1/_ctr1", kCountEdges, kCounterInput);
  task->start(status);
  auto* done =
      nKVVUX100::objectCast<nKVTOQ100::iTaskDoneAccessor>(task->queryInterface(nKVVUX100::classOf<nKVTOQ100::iTaskDoneAccessor>(), status), status);
  tStatus2 late;
  // Nothing ends this task by itself, so the limited wait runs out with an error.
  done->waitUntilDone(0.5, late);
  EXPECT_EQ(late, -299001);
  // The other thread uses a status of its own, since this one is using the shared one in the wait.
  // The join keeps the task from being destroyed while abort still runs.
  std::thread other([task] {
    tStatus2 own;
    task->abort(own);
  });
  done->waitUntilDone(-1.0, status);
  other.join();
}

TEST_F(tTasks, JoinDevicesByAStrategy) {
  nHostTest::addConfiguredDevice(u"Dev2", 0x7943);
  // Two chassis make two devices, which is what tStrategy accepts.
  tTask* task = createTask(u"Dev1Bank1/ai0, Dev2Bank2/ai1", kVoltage, kAnalogInput);
  calls.clear();
  u32 values[2] = {};
  nKVQYRL100::tInterleavedInputScalingStrategy<u32> strategy(nKVQYRL100::iScaler::kRawU32, values);
  task->getReader(status)->read(1, 1, strategy, nullptr, nullptr, status);
  // Each device gives its first frame: ai0 lies at offset 0 and holds 0, ai1 at offset 4 and holds
  // 1000000.
  EXPECT_THAT(values, ElementsAre(0, 1000000));
  // The strategy goes before the devices in timing, compile and start, and after them in commit,
  // stop and uncommit. Its numbers follow the same steps: "strategy 3" is its stop.
  EXPECT_THAT(calls, ElementsAre("Dev2Bank2 channels", "Dev2 channels", "Dev1Bank1 channels", "Dev1 channels", "strategy timing", "Dev1 timing",
                                 "Dev2 timing", "strategy compile", "Dev1 compile", "Dev1Bank1 compile", "Dev2 compile", "Dev2Bank2 compile",
                                 "control 1", "control 1", "strategy 1", "strategy 2", "control 2", "control 2", "control 3", "control 3",
                                 "strategy 3", "control 4", "control 4", "strategy 4"));
  tVector<iAttribute*> attributes;
  getTimingAttributePtrList(task, {}, kSampleMode, attributes, status);
  // Timing attributes come one for each device, so naming one channel leaves the attribute of its
  // device alone.
  EXPECT_EQ(attributes.size(), 2u);
  getTimingAttributePtrList(task, {u"Dev2Bank2/ai1"}, kSampleMode, attributes, status);
  EXPECT_EQ(attributes.size(), 1u);
}

TEST_F(tTasks, AddHiddenChannelsForTheirUsers) {
  tTask* task = createTask(u"Dev1Bank1/ai0", kVoltage, kAnalogInput);
  nHostTest::tTaskObject& object = nHostTest::getTaskObject(*task);
  // The last name is the hidden channel's first user; releasing that user further down removes the
  // channel from bank and chassis.
  object.addHiddenChannel({u"Dev1Bank1/hidden", u"Dev1Bank1", {u"hidden"}, {}}, u"Dev1Bank1/ai0", status);
  nKVVIQ200::iChannelExpert* expert = object.getChannelExpert(u"Dev1Bank1/hidden", status);
  ASSERT_NE(expert, nullptr);
  EXPECT_EQ(nKVVIQ200::castToAttribute<u32>(expert->queryChannelAttributePtr(kCountsInScan, status), status)->getState(), nKVVIQ200::kStateDefault);
  tVector<iAttribute*> attributes;
  getChannelAttributeList(task, kInputUsage, {}, attributes, status);
  EXPECT_EQ(attributes.size(), 1u);  // users don't see it
  calls.clear();
  object.releaseChannelUser(u"Dev1Bank1/hidden", u"Dev1Bank1/ai0", status);
  EXPECT_THAT(calls, ElementsAre("Dev1Bank1 disables Dev1Bank1/hidden", "Dev1 disables Dev1Bank1/hidden"));
  EXPECT_FALSE(object.hasChannel(u"Dev1Bank1/hidden", status));
}

TEST_F(tTasks, RefuseWhatTheyDoNotKnow) {
  tTask* task = createTask(u"Dev1Bank1/ai0", kVoltage, kAnalogInput);
  // Gives each step a fresh status, so an expected error neither hinders the next step nor reaches
  // the check in the fixture's destructor.
  const auto codeOf = [](const auto& step) {
    tStatus2 own;
    step(own);
    return own.getCode();
  };
  const auto createChannel = [&](const tWString& channels) {
    return codeOf([&](tStatus2& own) { MAPICreateChannel(task, u"", channels, kVoltage, kAnalogInput, 0, u"", names, own); });
  };
  EXPECT_EQ(createChannel(u"Dev9/ai0"), -200220);
  EXPECT_EQ(createChannel(u"Dev1Bank1/ai9"), -200170);
  // ai1 is fine but ai0 is already in the task, in another case, and the whole call is refused.
  // names must still hold what the first call gave.
  EXPECT_EQ(createChannel(u"Dev1Bank1/ai1, dev1bank1/AI0"), -200003);
  EXPECT_EQ(names, tVector<tCIWString>{u"Dev1Bank1/ai0"});
  tVector<iAttribute*> attributes;
  getChannelAttributeList(task, kInputUsage, {}, attributes, status);
  EXPECT_EQ(attributes.size(), 1u);  // a failed call leaves no channel behind
  tStatus2 refused;
  getChannelAttributeList(task, 9999, {}, attributes, refused);
  EXPECT_EQ(refused, -200452);
  EXPECT_EQ(refused.getDescription()->toText(), "43=property 9999");
  // ai5 isn't a channel of the task, which gives another code than an unknown attribute ID does.
  EXPECT_EQ(codeOf([&](tStatus2& own) { getChannelAttributeList(task, kInputUsage, {u"ai5"}, attributes, own); }), -200486);
}

TEST_F(tTasks, GiveAttributesOfChannelsAndDevices) {
  tTask* task = createTask(u"Dev1Bank1/ai0:1", kVoltage, kAnalogInput);
  calls.clear();
  beginAttributeTransaction(task, 4932, status);
  endAttributeTransaction(task, 4932, status);
  // One entry for each channel at each step, although bank and chassis both keep a tChannel for
  // it: only one level is told.
  EXPECT_THAT(calls, ElementsAre("begin 4932", "begin 4932", "end 4932", "end 4932"));
  tWString second;
  getChannelAttributeErrorContext(task, {}, 1, second, status);
  EXPECT_EQ(second, u"Dev1Bank1/ai1");
  // Starts at 1 so that the expected 0 must have been written by the call.
  u32 isAffected = 1, product = 0;
  get2A96(task, isAffected, status);
  EXPECT_EQ(isAffected, 0u);
  get231D(u"Dev1Bank1", product, status);
  EXPECT_EQ(product, 0x7940u);
  tCIWString parent;
  get29B7(u"Dev1Bank1", parent, status);
  EXPECT_EQ(parent, u"Dev1");
  tStatus2 none;
  get29B7(u"Dev1", parent, none);
  // A chassis has no parent device, so the question fails.
  EXPECT_EQ(none, -200197);
  tStatus2 lockStatus;
  // The lock lasts until the end of this statement, so the fixture can destroy the task
  // afterwards.
  EXPECT_TRUE(tAutoMutex(tTaskSyncManager::getInstance().getTaskMutex(task, status), lockStatus).isLocked());
}

TEST_F(tTasks, SetAndReadAttributesOfTheDevicesThatChannelsPick) {
  nHostTest::addConfiguredDevice(u"Dev2", 0x7943);
  tTask* task = createTask(u"Dev1Bank1/ai0, Dev2Bank2/ai1", kVoltage, kAnalogInput);
  task->verify(status);
  // Without channel names the value goes to both devices, and the read below succeeds because they
  // agree on 100.
  setTaskDeviceAttribute<u64>(task, {}, kInputBufferSize, 100, status);
  calls.clear();
  u64 size = 0;
  getTaskDeviceAttribute(task, {}, kInputBufferSize, size, status);
  EXPECT_EQ(size, 100u);
  EXPECT_THAT(calls, testing::Contains("Dev1 compile"));  // verified anew

  setTaskDeviceAttribute<u64>(task, {u"Dev2Bank2/ai1"}, kInputBufferSize, 200, status);
  getTaskDeviceAttribute(task, {u"Dev2Bank2/ai1"}, kInputBufferSize, size, status);
  EXPECT_EQ(size, 200u);
  getTaskDeviceAttribute(task, {u"Dev1Bank1/ai0"}, kInputBufferSize, size, status);
  EXPECT_EQ(size, 100u);
  tStatus2 refused;
  getTaskDeviceAttribute(task, {}, kInputBufferSize, size, refused);
  // The devices now hold 100 and 200, so there is no single value to return.
  EXPECT_EQ(refused, -200658);

  f64 rate = 0;
  setTaskTimingAttribute<f64>(task, {u"Dev1Bank1/ai0"}, kSampleRate, 999.5, status);
  getTaskTimingAttribute(task, {u"Dev1Bank1/ai0"}, kSampleRate, rate, status);
  // tExpert rounds 999.5 up when timing is analyzed, so reading the rate has to run that analysis
  // first.
  EXPECT_EQ(rate, 1000.0);

  getTaskTimingAttribute(task, {}, 9999, rate, refused.clear());
  EXPECT_EQ(refused, -200452);
  getTaskDeviceAttribute(task, {}, 9999, rate, refused.clear());
  EXPECT_EQ(refused, -200452);
  setTaskDeviceAttribute<u64>(task, {}, 9999, 1, refused.clear());
  EXPECT_EQ(refused, -200452);
  // ai1 exists on this bank but isn't in the task, which is enough to refuse it.
  setTaskDeviceAttribute<u64>(task, {u"Dev1Bank1/ai1"}, kInputBufferSize, 1, refused.clear());
  EXPECT_EQ(refused, -200486);
}

TEST_F(tTasks, TellCountersAndLinesTheirTypeFirst) {
  createTask(u"Dev1Bank1/ai0", kVoltage, kAnalogInput);
  createTask(u"Dev1Bank1/ai0", kPulseOutputTicks, kCounterOutput);
  createTask(u"Dev1Bank1/ai0", kLineOutput, kDigitalOutput);
  // A voltage channel has no such entry, a line gets its channel type in 6271, and a counter gets
  // that first and then its usage in 6325.
  EXPECT_THAT(calls, ElementsAre("Dev1 child", "Dev1 child", "6271 is 10132", "6325 is 10268", "Dev1 child", "6271 is 10153"));
}

TEST_F(tTasks, DropTheTreesOfACallThatFails) {
  const nHostTest::tConfiguredDevice other = nHostTest::addConfiguredDevice(u"Dev2", 0x7943);
  tTask* task = nullptr;
  MAPICreateTask(task, u"", u"", u"", nullptr, u"", status);
  tasks.push_back(task);
  const auto create = [&](const tWString& channels) {
    tStatus2 own;
    MAPICreateChannel(task, u"", channels, kVoltage, kAnalogInput, 0, u"", names, own);
    return own.getCode();
  };
  // ai0 was good and its tree already built when ai9 failed; both experts of that tree must be
  // gone afterwards.
  EXPECT_EQ(create(u"Dev2Bank1/ai0, Dev2Bank1/ai9"), -200170);
  EXPECT_EQ(nHostTest::getDeviceExpert(*task, other.device), nullptr);
  EXPECT_EQ(nHostTest::getDeviceExpert(*task, other.banks[0]), nullptr);
  // The same names work at once, so nothing of the failed call stands in the way.
  EXPECT_EQ(create(u"Dev2Bank1/ai0, Dev2Bank1/ai1"), 0);
  EXPECT_EQ(names.size(), 2u);

  EXPECT_EQ(create(u"Dev1Bank1/ai0, Dev2Bank2/ai0, Dev2Bank2/ai9"), -200170);
  // Dev1's tree is new in this call and goes completely, while Dev2's chassis is in use by the two
  // channels created before.
  EXPECT_EQ(nHostTest::getDeviceExpert(*task, dev.device), nullptr);
  EXPECT_NE(nHostTest::getDeviceExpert(*task, other.banks[1]), nullptr);  // its chassis knows it
  calls.clear();
  task->verify(status);
  // A chassis left over from Dev1 would make the device count 2, and the strategy would join in.
  EXPECT_THAT(calls, testing::Not(testing::Contains("strategy timing")));
}

struct tKernelSide {
  tKernelSide() { hardware.addDevice(u"Dev2", 0x7943); }
  // Empties the recorder as well, so each call gives the codes sent since the one before.
  std::vector<u32> takeCodes() {
    std::vector<u32> codes;
    for (const nHostTest::tRecordedRequest& request : recorder.getRequests()) codes.push_back(request.code);
    recorder.clear();
    return codes;
  }
  void fail(u32 code, i32 result) { hardware.failRequest(nTaskTest100::kKernelSupervisor, code, result); }
  nHostTest::tSimulatedHardware hardware;
  nHostTest::tRecorder recorder;
};
// tKernelSide comes first among the bases: the hardware is there before the fixture adds its
// device and is still there while the fixture's destructor destroys the tasks.
struct tTasksOnTheKernelSide : tKernelSide, tTasks {
  // Has to be set in this body, because the constructor of tTasks has just reset the script.
  tTasksOnTheKernelSide() { script.isOnKernelSide = true; }
  void write(tTask* task, std::array<u32, 2> frame) {
    nKVQYRL100::tInterleavedOutputScalingStrategy<u32> strategy(nKVQYRL100::iScaler::kRawU32, frame.data());
    task->getWriter(status)->write(1, 1, strategy, nullptr, nullptr, status);
  }
};

TEST_F(tTasksOnTheKernelSide, SendEveryPairOnTheWayDown) {
  script.moreCodesOnWayDown = {4101, 4106};
  tTask* task = createTask(u"Dev2Bank1/ai0", kVoltage, kAnalogOutput);
  task->commit(status);
  task->start(status);
  takeCodes();
  for (const auto& [code, step] : {std::pair(3u, &tTask::stop), std::pair(4u, &tTask::uncommit)}) {
    fail(code, -50001);
    fail(4101, -50002);
    // The runtime's own uncommit fails too in the second round. Its -50003 must not hide the first
    // error either.
    nHostTest::failRuntimeStep(nHostTest::kStepUncommit, code == 4 ? -50003 : 0);
    tStatus2 failed;
    (task->*step)(failed);
    EXPECT_EQ(failed, -50001);
    // The first pair fails with -50001 and the second with -50002. The remaining pairs are sent
    // all the same, and the first error is the one reported.
    EXPECT_THAT(takeCodes(), ElementsAre(code, 4101, 4106));
  }
}

TEST_F(tTasksOnTheKernelSide, StopAllDevicesAndTheStrategyButStartNoFurther) {
  tTask* task = createTask(u"Dev1Bank1/ai0, Dev2Bank1/ai0", kVoltage, kAnalogOutput);
  task->commit(status);
  const u32 primitive = nHostTest::getTaskObject(*task).getTaskSettings()[0]->runtimePrimitiveID;
  // The primitive's ID can be read once compile has added the settings, so the script is filled
  // after the commit. The strategy's stop list has to be gathered later than that for these pairs
  // to be sent.
  script.stopPairsOfStrategy = {{primitive, 4101}, {primitive, 4106}};
  takeCodes();
  fail(2, -50001);
  fail(3, -50002);
  fail(4101, -50003);
  tStatus2 failed;
  task->start(failed);
  EXPECT_EQ(failed, -50001);
  // The start ends at the first device, whose 2 fails. Then both devices get their 3, and the
  // strategy's two pairs follow, though a 3 and 4101 fail on the way.
  EXPECT_THAT(takeCodes(), ElementsAre(2, 3, 3, 4101, 4106));
}

TEST_F(tTasksOnTheKernelSide, FillTheBufferOfAClockedOutputBeforeItsStart) {
  tTask* task = createTask(u"Dev2Bank1/ai0:1", kVoltage, kAnalogOutput);
  setTaskTimingAttribute<i32>(task, {}, kSampleTimingType, kOnDemand, status);
  write(task, {1, 2});
  // On demand, a single write runs the task through commit, start, stop and uncommit.
  EXPECT_THAT(takeCodes(), ElementsAre(1, 2, 3, 4));
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(1, 0, 2, 0));

  setTaskTimingAttribute<i32>(task, {}, kSampleTimingType, kSampleClock, status);
  write(task, {3, 4});
  write(task, {5, 6});
  // With a sample clock the first write commits and the second adds to the buffer; neither starts
  // the task, yet both frames have been written.
  EXPECT_THAT(takeCodes(), ElementsAre(1));
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(3, 0, 4, 0, 5, 0, 6, 0));
  task->start(status);
  write(task, {7, 8});
  task->stop(status);
  // The writes have already committed the task, so start sends just 2, and stop goes back to
  // committed without a 4.
  EXPECT_THAT(takeCodes(), ElementsAre(2, 3));
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(7, 0, 8, 0));
}

TEST_F(tTasks, NullBridges) {
  tTask* task = createTask(u"Dev1Bank1/ai0:1", kVoltage, kAnalogInput);
  // A value that no calibration here yields, so a channel still at 0.25 wasn't touched.
  setAttribute(task, kBridgeInitialVoltage, 0.25, status);
  auto* toRead = nKVVIQ200::castToAttribute<tVector<tCIWString>>(getReadAttributePtr(task, kChannelsToRead, status), status);
  toRead->setAndCommit(nKVVIQ200::kStateUser, {u"Dev1Bank1/ai0"}, status);
  auto* nulling = nKVVUX100::newInstanceAs<nKVWEZ100::iBridgeNullCalibration>("nKVWEZ100::tSoftwareBridgeNullCalibration", status);
  // Returns the error code together with the values of both channels, read back after the run, so
  // one comparison shows what changed and what didn't.
  const auto null = [&](const tVector<tCIWString>& channels) {
    tStatus2 own;
    nulling->perform(task, channels, own);
    std::vector<f64> zeros;
    for (const char16_t* name : {u"Dev1Bank1/ai0", u"Dev1Bank1/ai1"})
      getTaskChannelAttribute(task, {tCIWString(name)}, kBridgeInitialVoltage, zeros.emplace_back(), status);
    return std::pair(own.getCode(), zeros);
  };
  // ai1 gets 1e6, the first sample it has in any run, though the user's list of channels to read
  // names ai0 alone. That list must be unchanged afterwards.
  EXPECT_EQ(null({u"Dev1Bank1/ai1"}), std::pair(0, std::vector{0.25, 1e6}));
  EXPECT_EQ(toRead->getCoercedValue(), (tVector<tCIWString>{u"Dev1Bank1/ai0"}));
  // An empty list stands for both channels: ai0 gets its first sample 0. ai1 stays at 1e6, as each
  // run begins with the same samples.
  EXPECT_EQ(null({}), std::pair(0, std::vector{0.0, 1e6}));

  setAttribute(task, kBridgeInitialVoltage, 0.25, status);
  task->start(status);
  // While the task runs its attributes are locked, so the calibration fails and must leave both
  // values alone.
  EXPECT_EQ(null({}), std::pair(-200557, std::vector{0.25, 0.25}));
  f64 first = -1;  // the samples of a running task are its user's
  nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, &first);
  task->getReader(status)->read(kScaledSamples, 1, strategy, nullptr, nullptr, status);
  // The first frame is still there, so the refused calibration has taken no samples from the
  // running task.
  EXPECT_EQ(first, 0.0);
  nKVVUX100::deleteObject(nulling, status);
}
}

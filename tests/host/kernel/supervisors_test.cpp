/*
 * Drives the kernel supervisors through a runtime over simulated hardware. The fixture adds a
 * primitive by writing settings as a plain list of typed values under a library class name, then
 * addresses it by its ID with numbered control requests. Streams are read or written through the
 * supervisor fetched from the runtime. Settings that refer to another primitive carry its ID, so
 * that primitive has to be added first. Status codes gather in one shared member, which a test
 * must empty after an expected error because the fixture checks it at the end.
 */
#include <gmock/gmock.h>

#include "kernel/tSimulatedHardware.h"
#include "kernel/wireForms.h"
#include "kvgufu/clock.h"
#include "kvjoxt/hardwareErrors.h"
#include "kvjwr/digitalSettings.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvpuqrl/tUserKernelProxyPrimitiveSettings.h"
#include "kvqyrl/streams.h"

using namespace nHostTest;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using nKVVUX100::tTypedValue;
using tBlock = nKVWAJ100::tFixedSizeControlParameterBlock;

namespace {
struct tToldSettings : nKVWAJ100::tPrimitiveSettings {  // written as a test tells
  tVector<tTypedValue> values;
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tToldSettings>(status, *this); }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override {
    // The cast to a reference throws std::bad_cast for another kind of writer, so these settings
    // can only be written as typed values.
    auto& stream = dynamic_cast<nKVVUX100::tValueWriter&>(writer);
    for (const tTypedValue& value : values) stream.writeValue(value, status);
    // The base part follows the told values; a reader that expects the class's own values first
    // depends on this order.
    tPrimitiveSettings::writeExternal(writer, status);
  }
};
}

namespace {
struct kernelSupervisors : testing::Test {
  // A code left in status fails the test here, so expected errors have to be taken with takeStatus
  // before the body ends.
  ~kernelSupervisors() override {
    nKVWAJ110::tRuntimeFactory::destroyRuntime(runtime, status);
    EXPECT_EQ(status, 0);
  }

  // Carries one primitive into the runtime with a change list of its own. The ID is released as
  // soon as the list is applied, yet the returned number goes on addressing the primitive in send
  // and ask.
  u32 add(nKVWAJ100::iPrimitiveSettings& settings, const char* supervisor) {
    const u32 id = runtime->createRuntimePrimitiveID(status);
    settings.setRuntimePrimitiveID(id, status);
    auto* changes = nKVWAJ100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    changes->addPrimitiveSettings(settings, supervisor, {2, 0}, status);
    runtime->applyChangeList(changes, status);
    nKVWAJ100::tRuntimeSpecificationChangeListFactory::destroyChangeList(changes, status);
    runtime->releaseRuntimePrimitiveID(id, status);
    return id;
  }
  // With settings of the library's class that are written as these values.
  u32 add(const char* settingsClass, const char* supervisor, const tVector<tTypedValue>& values) {
    // Ties the type token of tToldSettings to the requested class name. It has to stay in scope
    // until add returns, as the settings are written under that name during the call.
    const nKVVUX100::tClassImplementation named(settingsClass, &nKVVUX100::createAbstractInstance, &nKVVUX100::destroyInstance,
                                                nKVVUX100::typeTokenOf<tToldSettings>());
    tToldSettings settings;
    settings.values = values;
    return add(settings, supervisor);
  }
  // Builds the values around an identifier: before, the four GUID words, kind, index, behind. For
  // addTimestamp this gives u64 0, four words, "kind", 0 and u32 100, eight values in all. Types
  // count as much as order, so the index stays an i32.
  static tVector<tTypedValue> join(const tVector<tTypedValue>& before, const tGUID& device, const tVector<tTypedValue>& behind, i32 index = 0,
                                   const tNString& kind = "kind") {
    tVector<tTypedValue> values = before;
    for (u32 i = 0; i < 4; ++i) values.push_back(device.getWord(i));
    values.push_back(kind);
    values.push_back(index);
    values.insert(values.end(), behind.begin(), behind.end());
    return values;
  }
  // One settings class serves for several supervisors; the supervisor name decides how the
  // primitive behaves.
  u32 addOnDevice(const char* supervisor, i32 index = 0, const tNString& kind = "kind") {  // with settings that tell no more than an identifier
    return add("nKVOVR100::tBRXCartridgeRemovalSettings", supervisor, join({}, dev.device, {}, index, kind));
  }
  u32 addTimestamp() {  // 100 ns a tick
    return add("nKVOVR100::tChassisCorratTimestampSettings", "nKVOVR100::tChassisCorratTimestampSupervisor", join({u64{0}}, dev.device, {u32{100}}));
  }
  // The start is told in ticks: at the 100 ns of addTimestamp, 80000000 ticks are 8 s. The last
  // value is the ID of a coordinator, with kAllOnes where a test names none.
  u32 addTimeTrigger(const tGUID& device, u64 ticks, u32 coordinator = kAllOnes) {
    return add("nKVOVR100::tChassisCorratTimeTriggerSettings", "nKVOVR100::tChassisCorratTimeTriggerSupervisor",
               join({ticks}, device, {u32{0}, u32{0}, u32{0}, u32{0}, coordinator}));
  }
  // Returns nanoseconds since 1970. The reply block has 16 bytes, of which the first eight are
  // read.
  i64 askStartTime(u32 timestamp) {
    tBlock times(16, status);
    send(timestamp, 1001, {1000}, &times);
    return times.readI64(status);
  }
  // The request block is exactly four bytes a word, because supervisors refuse a wrong length.
  // Without words it is a block of size 0, not a null pointer.
  void send(u32 id, u32 code, std::initializer_list<u32> words = {}, tBlock* reply = nullptr) {
    tBlock request(static_cast<u32>(4 * words.size()), status);
    for (const u32 word : words) request.writeU32(word, status);
    runtime->performControlOperation({id, code}, &request, reply, status);
  }
  u32 ask(u32 id, u32 code, std::initializer_list<u32> words = {}) {
    tBlock reply(4, status);
    send(id, code, words, &reply);
    return reply.readU32(status);
  }
  // Reads and clears in one step, so that the next check sees only what came after it.
  i32 takeStatus() {
    const i32 code = status;
    status.clear();
    return code;
  }

  // The order of these members matters: dev is made by hardware, and both status and hardware have
  // to exist before the runtime is created.
  tStatus2 status;
  tSimulatedHardware hardware;
  const tConfiguredDevice dev = hardware.addDevice(u"Dev1", 0x7941);
  nKVWAJ110::iRuntime* runtime = nKVWAJ110::tRuntimeFactory::createRuntime("", status);
};

TEST_F(kernelSupervisors, checkSettingsAndRequests) {
  const u32 id = add("nKVOVR100::tBrindleBatchSettings", "nKVOVR100::tBrindleBatchSupervisor", {u32{1}});
  tRecorder recorder;
  send(id, 490);
  // The recorder lists the class name without its namespace, whereas setReply below takes the full
  // name.
  EXPECT_EQ(recorder.listRequests(), "tBrindleBatchSupervisor 490");
  EXPECT_EQ(takeStatus(), 0);
  // Request 490 takes no words, so one word too many is refused with -50150. An unknown request
  // code gives -50256 instead.
  send(id, 490, {1});
  EXPECT_EQ(takeStatus(), -50150);
  send(id, 703, {0, 2, 5});  // tells of two elements, brings one
  EXPECT_EQ(takeStatus(), -50150);
  send(id, 491234);
  EXPECT_EQ(takeStatus(), -50256);
  hardware.setReply("nKVOVR100::tBrindleBatchSupervisor", 472, 1u);
  EXPECT_EQ(ask(id, 472), 1u);
  // An i32 where the class expects a u32 is refused while the primitive is added, before a request
  // is sent.
  add("nKVOVR100::tBrindleBatchSettings", "nKVOVR100::tBrindleBatchSupervisor", {i32{1}});
  EXPECT_EQ(takeStatus(), -50150);
}

TEST_F(kernelSupervisors, shareAllButTheInputsOfABank) {
  // The result is what the second runtime gets while the first holds its reservation. Only
  // "InputSubsystem" with index 0 is exclusive; index -1 of the same kind is shared.
  const struct {
    const char* kind;
    i32 index, result;
  } cases[] = {{"brxCartridgeProcessor", 0, 0}, {"InputSubsystem", -1, 0}, {"InputSubsystem", 0, nKVJOXT100::kHardwareTaken}};
  nKVWAJ110::iRuntime *const first = runtime, *const second = nKVWAJ110::tRuntimeFactory::createRuntime("", status);
  for (const auto& [kind, index, result] : cases) {
    for (nKVWAJ110::iRuntime* one : {first, second}) {
      // add works on the member runtime, so it is switched to place the same primitive in both.
      // Primitives of earlier cases stay, which is why the exclusive case comes last.
      runtime = one;
      addOnDevice("nKVOVR100::tBaseAISubsystemSupervisor", index, kind);
    }
    first->reserve(status);
    EXPECT_EQ(takeStatus(), 0);
    second->reserve(status);
    EXPECT_EQ(takeStatus(), result) << kind << index;
    // Both are unreserved, even if the second reservation failed. The second must then succeed,
    // which shows that the first gave the hardware back.
    for (nKVWAJ110::iRuntime* one : {first, second}) one->unreserve(status);
    second->reserve(status);
    EXPECT_EQ(takeStatus(), 0);
    second->unreserve(status);
  }
  // The inner loop left the member runtime at second, so first is the one to destroy here.
  nKVWAJ110::tRuntimeFactory::destroyRuntime(first, status);  // the fixture ends the other one
}

TEST_F(kernelSupervisors, keepTheMemoriesOfAModule) {
  const u32 eeprom = add("nKVOVR100::tEEPROMSettings", "nKVOVR100::tBRXCartridgeEEPROMSupervisor", join({}, dev.banks[0], {u32{0}}));
  // Bytes 4 to 7 are 00 00 79 40. The reply block reads its words least significant byte first,
  // which turns them into 0x40790000.
  EXPECT_EQ(ask(eeprom, 266, {4, 4}), 0x40790000u);  // the product number, most significant byte first
  send(eeprom, 264, {1020, 4, 0x01020304});
  EXPECT_EQ(ask(eeprom, 268, {1020, 1, 4}), 0x01020304u);
  // The word written at 1020 ends the memory: its highest byte, 1, lands in the last place, 1023.
  EXPECT_EQ(hardware.getModule(dev.banks[0]).eeprom.back(), 1);
  EXPECT_EQ(takeStatus(), 0);
  // 1021 + 4 = 1025 goes one byte beyond the 1024 of the memory, so the whole read is refused.
  send(eeprom, 266, {1021, 4});
  EXPECT_EQ(takeStatus(), -50013);

  const u32 teds =
      add("nKVOVR100::tTEDSSettings", "nKVOVR100::tBRXCartridgeTEDSSupervisor", join({u32{0}, u32{0}, u32{0}, u32{0}}, dev.banks[0], {}));
  // The numbers agree with entries of two words: entry 127 starts at 127 * 8 = 1016, and its
  // second word, 2, is found at 1020. Entry 128 would start at 1024, beyond the end.
  send(teds, 414, {127, 1, 2});
  EXPECT_EQ(ask(teds, 410, {1020, 4, 0}), 2u);
  send(teds, 414, {128, 1, 2});
  EXPECT_EQ(takeStatus(), -50013);

  const u32 sensor = add("nKVOVR100::tAIPoweredSensorSettings", "nKVOVR100::tSensorSupervisor", join({}, dev.banks[0], {i32{0}, u32{0}}));
  send(sensor, 1403, {2, 77, 1});
  tBlock value(8, status);
  send(sensor, 1402, {2}, &value);
  EXPECT_EQ(value.readU32(status), 77u);
  EXPECT_EQ(value.readU32(status), 1u);

  const u32 leds =
      add("nKVOVR100::tOrvelChannelLEDSettings", "nKVOVR100::tOrvelChannelLEDControllerSupervisor", join({}, dev.banks[0], {u32{0}, i32{0}}));
  send(leds, 1501, {5});
  EXPECT_EQ(ask(leds, 1500), 5u);
  // The primitive was added while the module was there, so the missing module is noticed by the
  // request itself.
  getNetworkChassis(dev.device).slots[0] = 0;
  send(leds, 1502);
  EXPECT_EQ(takeStatus(), -200324);
}

TEST_F(kernelSupervisors, giveSamplesOfTheSubsystemThatNamesTheStream) {
  nKVPUQDR100::tDMATransferSettings transfer;
  transfer.values[nKVPUQDR100::kDMASamplesPerChannel] = 5;
  transfer.values[nKVPUQDR100::kDMAOverflowStatus] = -200010;
  // The stream comes first because the subsystem's settings carry its ID. Starting the subsystem
  // is then what makes samples available in the stream.
  const u32 stream = add(transfer, "nKVPUQDR100::tInputDMATransferSupervisor");
  const u32 subsystem = add("nKVOVR100::tQRT5InputDMATransferSettings", "nKVOVR100::tPardoxAISubsystemSupervisor",
                            join({i32{0}, u32{0}, stream, u32{0}}, dev.device, {u32{0}, u32{0}}));
  auto* supervisor = nKVVUX100::objectCast<nKVQYRL100::iInputStreamPrimitiveSupervisor>(runtime->getPrimitiveSupervisor(stream, status), status);
  nKVQYRL100::iInputStream* input = supervisor->getInputStream(status);
  u32 frames[8] = {};
  EXPECT_EQ(input->read(frames, 4, 8, 0, status), 0u);  // not started
  // The second run shows that 4100 starts the count again at 0. Of five samples a channel, the
  // first read takes 0 and 1 and the second takes 2, 3 and 4, so frames[2] is 4; after that a read
  // gives 0.
  for (int run = 0; run < 2; ++run) {
    send(subsystem, 4100);
    EXPECT_EQ(input->read(frames, 4, 2, 0, status), 2u);
    EXPECT_EQ(frames[0], 0u);
    send(subsystem, 2);  // starts nothing anew
    EXPECT_EQ(input->read(frames, 4, 8, 0, status), 3u);
    EXPECT_EQ(frames[2], 4u);
    EXPECT_EQ(input->read(frames, 4, 8, 0, status), 0u);
  }
  send(subsystem, 4100);
  // Request 3 ends the run before anything is read, so the five samples are no longer given.
  send(subsystem, 3);
  EXPECT_EQ(input->read(frames, 4, 8, 0, status), 0u);
  send(subsystem, 4100);
  // Lost samples are reported with the code that the transfer settings hold as overflow status,
  // here -200010.
  hardware.getChassis(dev.device).hasLostSamples = true;
  input->read(frames, 4, 1, 0, status);
  EXPECT_EQ(takeStatus(), -200010);
  hardware.getChassis(dev.device).hasLostSamples = false;
  // With the device gone, the open stream gives no frames and reports -200324.
  clearConfiguration();
  EXPECT_EQ(input->read(frames, 4, 1, 0, status), 0u);
  EXPECT_EQ(takeStatus(), -200324);
}

TEST_F(kernelSupervisors, takeWhatIsWrittenToAProxy) {
  using tSettings = nKVPUQRL100::tUserKernelProxyPrimitiveSettings;
  const tVector<tTypedValue> words{u32{0}, u32{0}, u32{0}, u32{0}, u32{0}, tNString(), u32{0}};
  tSettings dispatcher, proxy;
  // The shared stream name joins the two: what is written to the proxy reaches the dispatcher,
  // which passes it on to the primitive named by peerPrimitiveID.
  dispatcher.streamName = proxy.streamName = "outputs";
  dispatcher.peerPrimitiveID = add("nKVOVR100::tAOImmedTransferSettings", "nKVOVR100::tAOImmedTransferSupervisor", words);
  add(dispatcher, tSettings::getOutputStreamDispatcherPrimitiveSupervisorClassName());
  const u32 id = add(proxy, tSettings::getOutputStreamProxyPrimitiveSupervisorClassName());
  auto* supervisor = nKVVUX100::objectCast<nKVQYRL100::iOutputStreamPrimitiveSupervisor>(runtime->getPrimitiveSupervisor(id, status), status);
  runtime->reserve(status);
  supervisor->getOutputStream(status)->write(1, 0, {7, 8}, 0, status);
  EXPECT_THAT(hardware.takeWrittenCodes(), testing::ElementsAre(7, 8));
  runtime->unreserve(status);
  EXPECT_EQ(status, 0);
  // Writing needs a reserved runtime. After unreserve the write is refused with -50150.
  supervisor->getOutputStream(status)->write(1, 0, {9}, 0, status);
  EXPECT_EQ(takeStatus(), -50150);
}

TEST_F(kernelSupervisors, readPortsOneBehindTheOther) {
  hardware.getChassis(dev.device).lines = {{0, 0xFF}, {1, 0x1234}};
  nKVJWR100::tSplittingCombiningSettings combined;
  // Builds the chain from the inside out, since a reader needs the ID of its immediate primitive
  // and the combining reader needs those of both readers.
  for (const i32 port : {0, 1}) {
    nKVJWR110::tImmedDigSettings immediate;
    immediate.identifier = nKVWAJ100::tGeneralIdentifier(dev.device, nKVJWR100::kImmedDigPrimName, port, status);
    immediate.lineMask = 0xFFFFF;
    nKVJWR100::tImmedDigStreamSettings reader;
    reader.immediatePrimitiveID = add(immediate, nKVJWR100::kImmedDigPrimName);
    // Port 0 gives 0xFF & 0x0F = 0x0F in one byte. Port 1 gives 0x1234 & 0xFF0F = 0x1204 in two
    // bytes, low byte first: 04 12. A frame is therefore 0F 04 12.
    reader.lineMask = port == 0 ? 0x0F : 0xFF0F;
    combined.streams.push_back({add(reader, nKVJWR100::kImmedDigReaderSupName), port == 0 ? 1u : 2u});
  }
  nKVJWR100::tDigStreamSettings settings;
  settings.readerPrimitiveID = add(combined, nKVJWR100::kDigCombiningReaderSupName);
  const u32 id = add(settings, nKVJWR100::kDigInputStreamSupName);
  auto* supervisor = nKVVUX100::objectCast<nKVQYRL100::iInputStreamPrimitiveSupervisor>(runtime->getPrimitiveSupervisor(id, status), status);
  u8 frames[6];
  EXPECT_EQ(supervisor->getInputStream(status)->read(frames, 3, 2, 0, status), 2u);
  EXPECT_THAT(frames, testing::ElementsAre(0x0F, 0x04, 0x12, 0x0F, 0x04, 0x12));
}

TEST_F(kernelSupervisors, tellTheLatestStartOfTheDevice) {
  const u32 timestamp = addTimestamp();
  const u32 input = addOnDevice("nKVOVR100::tQRT5InputTimingControllerSupervisor");
  const u32 subsystem = addOnDevice("nKVOVR100::tPardoxAISubsystemSupervisor");
  const u32 output = addOnDevice("nKVOVR100::tOutputTimingControllerSupervisor");
  const u32 other = addOnDevice("nKVOVR100::tBRXCartridgeTimerSupervisor");
  const struct {
    u32 primitive, code;
    // One step runs at each second from 1 to 7. The subsystem starts with 4100 at 3, and its
    // request 2 at 4 changes nothing; the output and input controllers start with request 2 at 5
    // and 6. The stop at 7 keeps the start time.
    i64 startSecond;  // 0: not started
  } steps[] = {{other, 2, 0}, {output, 4100, 0}, {subsystem, 4100, 3}, {subsystem, 2, 3}, {output, 2, 5}, {input, 2, 6}, {input, 3, 6}};
  i64 second = 0;
  for (const auto& step : steps) {
    // The clock counts from 1904 while the supervisor answers from 1970, hence the offset. The
    // clock is made anew for each step.
    const tManualClock clock({0, kSecondsFrom1904To1970 + ++second});
    send(step.primitive, step.code);
    EXPECT_EQ(askStartTime(timestamp), step.startSecond * 1000000000) << second;
    EXPECT_EQ(takeStatus(), step.startSecond ? 0 : -209844) << second;
  }
}

TEST_F(kernelSupervisors, countATimeTriggerFromItsStartToItsUncommit) {
  const tManualClock clock({0, kSecondsFrom1904To1970 + 7});
  const u32 timestamp = addTimestamp();
  const u32 coordinator = add("nKVOVR100::tEmptySettings", "nKVOVR100::tKernelModeTimeTriggerCoordinatorSupervisor", {});
  // The two words form the coordinator's start of 90000000 ticks, 9 s. The late trigger has 0
  // ticks of its own and gets its time from there.
  send(coordinator, 1300, {90000000, 0});
  const u32 early = addTimeTrigger(dev.device, 80000000), late = addTimeTrigger(dev.device, 0, coordinator);
  send(addOnDevice("nKVOVR100::tPardoxAISubsystemSupervisor"), 4100);
  EXPECT_EQ(askStartTime(timestamp), 7000000000);
  // The latest start wins: 7 s of the subsystem, 8 s of early, 9 s of late. Request 4 takes late
  // out again, and the answer falls back to 8 s.
  send(early, 2);
  send(late, 2);
  send(late, 4101);
  EXPECT_EQ(askStartTime(timestamp), 9000000000);
  send(late, 4);
  EXPECT_EQ(askStartTime(timestamp), 8000000000);
}

TEST_F(kernelSupervisors, numberTimestampsAndTimeTriggersOfADevice) {
  const u32 first = addTimeTrigger(dev.device, 0), second = addTimeTrigger(dev.device, 0), third = addTimeTrigger(dev.device, 0);
  // A number is given at the first request and not when the primitive is added: second asks first
  // and gets 0, first gets 1, and second keeps its 0.
  EXPECT_EQ(ask(second, 1100), 0u);
  EXPECT_EQ(ask(first, 1100), 1u);
  EXPECT_EQ(ask(second, 1100), 0u);
  EXPECT_EQ(ask(addTimeTrigger(hardware.addDevice(u"Dev2", 0x7941).device, 0), 1100), 0u);
  EXPECT_EQ(ask(addTimestamp(), 1000), 0u);
  EXPECT_EQ(ask(addTimestamp(), 1000), 1u);
  // Request 4 frees number 0, which third then takes. Since first still holds 1, second gets 2
  // when it asks again.
  send(second, 4);
  EXPECT_EQ(ask(third, 1100), 0u);
  EXPECT_EQ(ask(second, 1100), 2u);
  runtime->reserve(status);
  runtime->unreserve(status);  // without an uncommit, as after a reserve alone
  EXPECT_EQ(ask(second, 1100), 0u);
}

TEST_F(kernelSupervisors, tellTheEngineOfTheirIdentifier) {
  const char *subsystem = "nKVOVR100::tPardoxAISubsystemSupervisor", *generator = "nKVOVR100::tBRXChassisSyncPulseGeneratorSupervisor";
  // For request 440 the subsystem gives engine 2, 0, 1 for index 0, 1, 2, and treats -1 as 0. For
  // request 450 the generator gives the index itself, with -1 again as 0; its answer to 440 is 0
  // even for index 1.
  const struct {
    const char* supervisor;
    u32 request;
    i32 index;
    u32 engine;
  } rows[] = {{subsystem, 440, 0, 2}, {subsystem, 440, 1, 0}, {subsystem, 440, 2, 1},  {subsystem, 440, -1, 2}, {subsystem, 450, 0, 0},
              {generator, 450, 0, 0}, {generator, 450, 1, 1}, {generator, 450, -1, 0}, {generator, 440, 1, 0}};
  for (const auto& row : rows) EXPECT_EQ(ask(addOnDevice(row.supervisor, row.index), row.request), row.engine) << row.request << " " << row.index;
  // A planned reply goes before the computed one: index 0 would give 2.
  hardware.setReply(subsystem, 440, 1u);
  EXPECT_EQ(ask(addOnDevice(subsystem), 440), 1u);
}

TEST(wireForms, matchTypedValuesOnly) {
  const tTypedValue one = u32{1}, text = tNString("a");
  // Two words go to the mark. The third value is the count of the bracketed group, so one pair of
  // u32 and text follows, and the last value fills the optional part in parentheses.
  EXPECT_TRUE(matchWireForm("mark:2u32 [u32 text] (u32)", {one, one, one, one, text, one}));
  tWireFields fields;
  // ID stands for an identifier: four GUID words, a text and an i32 index, seven values together
  // with the marked one.
  EXPECT_TRUE(matchWireForm("mark:u32 ID", {u32{9}, one, one, one, one, text, i32{3}}, &fields));
  EXPECT_EQ(fields.marked["mark"], tVector<u64>{9});
  EXPECT_EQ(fields.identifiers[0].index.value, 3);
  EXPECT_FALSE(matchWireForm("u32", {i32{1}}));
  EXPECT_FALSE(matchWireForm("u32", {one, one}));
  EXPECT_FALSE(matchWireForm("[u32]", {u32{kAllOnes}, one}));  // a count that the values don't hold
}
}

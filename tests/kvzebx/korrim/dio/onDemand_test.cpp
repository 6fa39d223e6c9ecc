// Lines without a clock, and what their modules do for them: tristate, filters, status.
#include <gmock/gmock.h>
#include "outputSettings.h"
#include "tBRXCartridgeDIODeviceExpert.h"
#include "kvvux/typedStreams.h"
#include "tLineTask.h"

namespace nHostTest {
namespace {
using namespace nKVOVR100;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;
constexpr u32 kParallel = tLineWorld::kParallel, kSerial = tLineWorld::kSerial;
constexpr char kDirectionSupervisor[] = "nKVOVR100::tBRXCartridgeDIODirectionSupervisor", kPortSupervisor[] = "nKVOVR100::tTestPortSupervisor";

// Each match overwrites the one before, so the last request wins, and without a match the result
// is empty. The recorder is cleared of all requests, also those with other codes, so every call
// sees just what came after the previous one.
std::vector<u32> takeWords(tRecorder& recorder, u32 code) {  // of the last request with that code
  std::vector<u32> words;
  for (const tRecordedRequest& request : recorder.getRequests()) {
    if (request.code != code) continue;
    words.resize(request.request.size() / sizeof(u32));
    std::memcpy(words.data(), request.request.data(), request.request.size());
  }
  recorder.clear();
  return words;
}

TEST(linesOnDemand, areWrittenAndReadBack) {
  tLineWorld world({kParallel});
  tRecorder recorder;
  {
    // The block ends this task before the tasks below use lines of the same port.
    tLineTask port(kDigitalOutput, {u"Dev1Bank1/port0"});
    ASSERT_EQ(port.commit(), "0");
    EXPECT_EQ(takeLineRequests(recorder), "direction 1, batch 490, misc 1, processor 1, batch 491, priming 461, port 1");
    port.write({0xA5});
    EXPECT_EQ(world.lines(2), 0xA5u);
    EXPECT_THAT(port.read(), ElementsAre(0xA5));
    EXPECT_EQ(port.settings<tBRXCartridgeDIODirectionSettings>().hasWatchdog, 1u);
    // The parts go down in the reverse order of the commit: port, processor, misc and direction
    // last, again with the middle ones inside a batch.
    port.task->uncommit(port.status);
    EXPECT_EQ(takeLineRequests(recorder), "port 4, batch 490, processor 4, misc 4, batch 491, direction 4");
    EXPECT_EQ(port.result(), "0");
  }
  EXPECT_THAT(tLineTask(kDigitalInput, {u"Dev1Bank1/port0/line4:7"}).read(), ElementsAre(0xA));
  // Writing one line must leave the others as they are: 0xA5 with bit 3 set is 0xAD.
  tLineTask(kDigitalOutput, {u"Dev1Bank1/port0/line3"}).write({1});
  EXPECT_EQ(world.lines(2), 0xADu);
}

TEST(linesOnDemand, mayLieInModulesOfBothKinds) {
  tLineWorld world({kSerial, kParallel, tTestProducts::kModule});
  // The first string is a single channel of two lines, named with the higher one first.
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line30, Dev1Bank1/port0/line9", u"Dev1Bank2/port0/line1:2", u"Dev1Bank3/port0"});
  world.lines(6) = 1;
  tRecorder recorder;
  ASSERT_EQ(task.commit(), "0");
  EXPECT_THAT(takeLineRequests(recorder), HasSubstr("misc 1, bus 1, processor 1"));
  task.write({0b10, 0b11, 0x9});
  EXPECT_EQ(task.result(), "0");
  EXPECT_THAT((std::vector{world.lines(6), world.lines(3), world.lines(4)}), ElementsAre(0x40000001, 0x6, 0x9));
  EXPECT_THAT(task.read(), ElementsAre(0b10, 0b11, 0x9));

  // The serial port's settings come third although its module is in the first slot. Index 6 is the
  // same one by which world.lines reaches this port.
  const auto& serial = task.settings<tBRXChassisImmedDigSettings>(2);
  EXPECT_TRUE(serial.serialPrimitive.device.value == world.modules[0] && serial.identifier.index.value == 6);
  // The port has to refer to the very bus primitive that the SPI settings of the same task
  // describe.
  EXPECT_EQ(serial.busID, task.settings<tBRXCartridgeSPISettings>().getRuntimePrimitiveID(task.status));
}

TEST(tristate, waitsForTheCompileOrGoesToTheRunningModule) {
  tLineWorld world({kParallel});
  tRecorder recorder;
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line0:2", u"Dev1Bank1/port0/line3"});
  const tVector<tCIWString> line3{u"Dev1Bank1/port0/line3"};
  ASSERT_EQ(task.verify(), "0");
  task.setChannel(kLineTristate, 1, line3);
  // The task is verified but not running, so the change stays in the attribute until the start
  // compiles it.
  EXPECT_EQ(takeLineRequests(recorder), "");
  ASSERT_EQ(task.start(), "0");
  const auto& directions = task.settings<tBRXCartridgeDIODirectionSettings>();
  EXPECT_TRUE(directions.tristateMask == 0x08 && directions.drivenMask == 0x07);

  // The module refuses the next change. The attribute must then keep its old value of 1, or the
  // task would claim a state that the hardware does not have. The same change goes through further
  // down, so the failure holds for one request.
  world.hardware.failRequest(kDirectionSupervisor, 282, -50150);
  task.setChannel(kLineTristate, 0, line3);
  EXPECT_THAT(task.result(), StartsWith("-50150"));
  u32 value = 0;
  nKVQYAI100::getTaskChannelAttribute(task.task, line3, kLineTristate, value, task.status);
  EXPECT_EQ(value, 1u);

  recorder.clear();
  task.setChannel(kLineTristate, 0, line3);
  EXPECT_THAT(takeWords(recorder, 282), ElementsAre(8, 8, 8, 8));
  // By now tristate is 0 on every line, so setting it for all channels changes nothing and must
  // send nothing.
  task.setChannel(kLineTristate, 0);
  EXPECT_EQ(takeLineRequests(recorder), "");
  task.setChannel(kLineTristate, 1, line3);
  EXPECT_THAT(takeWords(recorder, 282), ElementsAre(8, 0, 8, 0));
  EXPECT_EQ(task.result(), "0");
}

// The error comes from setting the attribute itself; no verification is needed to find it.
TEST(tristate, isRefusedBySerialModules) {
  tLineWorld world({kSerial});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line0"});
  task.setChannel(kLineTristate, 1);
  EXPECT_THAT(task.result(), StartsWith("-200077"));
}

TEST(tristate, isSavedLineByLine) {
  tLineWorld world({kParallel});
  constexpr char16_t kLines[] = u"Dev1Bank1/port0/line0:1";
  tLineTask task(kDigitalOutput, {kLines});
  iChannelExpert* channel = getTaskObject(*task.task).getChannelExpert(kLines, task.status);
  const auto save = [&] {
    nKVVUX100::tTypedStream stream;
    channel->exportChannelAttributes(stream, task.status);
    return stream.getValues();
  };
  const tVector<nKVVUX100::tTypedValue> before = save();
  tVector<iAttribute*> found;
  queryChainToParent<nKVVIQ200::iChannelExpertMultiAttributeAccessor>(channel, task.status)
      ->queryChannelAttributePtr(kLineTristate, u"Dev1Bank1/port0/line1", found, task.status);
  ASSERT_EQ(found.size(), 1u);
  nKVVIQ200::castToAttribute<u32>(found[0], task.status)->setAndCommit(nKVVIQ200::kStateUser, 1, task.status);
  const tVector<nKVVUX100::tTypedValue> after = save();
  ASSERT_GT(after.size(), before.size());
  // What was exported before must come first and unchanged; the lines' own values are appended
  // behind it.
  EXPECT_TRUE(std::equal(before.begin(), before.end(), after.begin()));
  EXPECT_EQ(tVector<nKVVUX100::tTypedValue>(after.begin() + before.size(), after.end()),
            (tVector<nKVVUX100::tTypedValue>{u32{16}, u32{32}, u32{6387}, u32{1}, u16{1}, u32{0}, u32{6387}, u32{1}, u16{1}, u32{1}, u32{65535}}));
  EXPECT_EQ(task.result(), "0");
}

TEST(linesOfAChannel, canBeNamedOneByOne) {
  tLineWorld world({kParallel, kParallel});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line0:2"});
  auto* lines = queryChainToParent<nKVVIQ200::iChannelExpertMultiAttributeAccessor>(
      getTaskObject(*task.task).getChannelExpert(u"Dev1Bank1/port0/line0:2", task.status), task.status);
  ASSERT_NE(lines, nullptr);
  // An empty name takes a call of its own, which stands for the whole channel. Other names are
  // resolved against the channel's lines.
  const auto expand = [&](u32 id, const tCIWString& name) {
    tVector<tCIWString> names;
    name.empty() ? lines->expandEmptyChannelContext(id, names, task.status) : lines->expandChannelContext(id, name, names, task.status);
    return names;
  };
  using tNames = tVector<tCIWString>;
  EXPECT_EQ(expand(kLineTristate, u""), (tNames{u"Dev1Bank1/port0/line0", u"Dev1Bank1/port0/line1", u"Dev1Bank1/port0/line2"}));
  EXPECT_EQ(expand(kLineTristate, u"dev1bank1/line2, port0/line7, port0/line1"), (tNames{u"Dev1Bank1/port0/line2", u"Dev1Bank1/port0/line1"}));
  EXPECT_EQ(expand(kLineTristate, u"Dev1Bank2/port0/line1"), tNames{});
  EXPECT_EQ(expand(kDigitalRegenerateOnboard, u"Dev1Bank1/port0/line2:0"), tNames{u"Dev1Bank1/port0/line2:0"});
  EXPECT_EQ(expand(kDigitalRegenerateOnboard, u"Dev1Bank1/port0/line1:0"), tNames{});
  EXPECT_EQ(expand(kLineOrder, u"").size(), 3u);
  tVector<iAttribute*> found;
  lines->queryChannelAttributePtr(kLineTristate, u"Dev1Bank1/port0/line1", found, task.status);
  EXPECT_EQ(found.size(), 1u);
  EXPECT_EQ(task.result(), "0");
}

TEST(linesOfAChannel, areAlsoNamedByTheChannel) {
  tLineWorld world({kParallel});
  tStatus2& status = world.status;
  world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tTessikChassisCDIODeviceExpert", world.chassis);
  auto* module = world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tBRXCartridgeDIODeviceExpert", world.modules[0]);
  // Each level of the chain names the same lines in the same order: the module by its own names,
  // the chassis with the slot in front.
  const tVector<nKVVIQ200::tPhysicalChannelConfiguration> chain{{world.modules[0], {u"port0/line0", u"port0/line2"}, u"Dev1Bank1"},
                                                                {world.chassis, {u"_slot1/port0/line0", u"_slot1/port0/line2"}}};
  auto* lines = queryChainToParent<nKVVIQ200::iChannelExpertMultiAttributeAccessor>(
      module->createChannel(u"valves", nKVVIQ200::tPhysicalChannelConfigurationItr(chain), status), status);
  ASSERT_NE(lines, nullptr) << describe(status);
  tVector<tCIWString> names;
  const auto count = [&](u32 id, const tCIWString& name) {
    tVector<iAttribute*> found;
    lines->queryChannelAttributePtr(id, name, found, status);
    return found.size();
  };
  // The channel's name stands for both of its lines here, and its case does not matter. For an
  // attribute of the whole channel the same name finds one, as checked below.
  EXPECT_EQ(count(kLineTristate, u"Valves"), 2u);
  EXPECT_EQ(count(kLineTristate, u"pumps"), 0u);
  EXPECT_EQ(count(kDigitalRegenerateOnboard, u"Valves"), 1u);
  EXPECT_EQ(count(kDigitalRegenerateOnboard, u"Dev1Bank1/port0/line2"), 0u);  // it belongs to no single line
  lines->expandEmptyChannelContext(kDigitalRegenerateOnboard, names, status);
  EXPECT_THAT(names, ElementsAre(u"valves"));
  EXPECT_EQ(status, 0);
}

TEST(linesOfAChannel, areAllNamedByTheListThatTheChannelWasMadeOf) {
  tLineWorld world({kParallel});
  constexpr char16_t kList[] = u"Dev1Bank1/port0/line0, Dev1Bank1/port0/line2";
  tLineTask task(kDigitalOutput, {kList});
  auto* lines = queryChainToParent<nKVVIQ200::iChannelExpertMultiAttributeAccessor>(getTaskObject(*task.task).getChannelExpert(kList, task.status),
                                                                                    task.status);
  ASSERT_NE(lines, nullptr);
  tVector<tCIWString> names;
  lines->expandChannelContext(kLineTristate, kList, names, task.status);
  EXPECT_THAT(names, ElementsAre(u"Dev1Bank1/port0/line0", u"Dev1Bank1/port0/line2"));
}

TEST(linesOfAModule, serveOnlyTheDirectionsThatTheyHave) {
  const tProductVariant& model = tLineProducts::get(kParallel);
  tProductVariant module(model.product, model.defaults, 0x7F2F);
  std::vector<tChannelRecord> records(module.channels.lines.begin(), module.channels.lines.end());
  // Just this copy of the records is narrowed, so the model that other tests use keeps both
  // directions on all lines.
  records[1].usages = records[1].usages.first(1);  // an input
  records[2].usages = records[2].usages.last(1);   // an output
  module.channels.lines = records;
  // The product has to be known before the world below is built with a module of that number.
  const tAddedProduct added{module.product, module.defaults};
  tLineWorld world({0x7F2F});
  for (const auto& [type, report] :
       {std::pair(kDigitalOutput, "-200012 1=Dev1Bank1, 30=port0/line1"), {kDigitalInput, "-200647 1=Dev1Bank1, 30=port0/line2"}})
    EXPECT_THAT(tLineTask(type, {u"Dev1Bank1/port0/line0:3"}).verify(), StartsWith(report));
}

TEST(filtersOfSerialLines, reachTheRunningModuleWhichTellsItsStatus) {
  tLineWorld world({kSerial});
  tRecorder recorder;
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line4:5"});
  task.setChannel(kModuleLineFilterWidth, 0.0001);
  task.setChannel(kModuleFilterEnable, 1);
  task.setChannel(kModuleFilterInterval, 0.000015);
  ASSERT_EQ(task.start(), "0");
  // Both values were rounded up to what the module can do: 0.0001 to a single step of 0.02, and
  // 0.000015 to 0.00002, which the settings below hold as 2.
  EXPECT_EQ(task.getChannel(kModuleLineFilterWidth), 0.02);
  EXPECT_EQ(task.getChannel(kModuleFilterInterval), 0.00002);
  const auto& port = task.settings<tBRXChassisImmedDigSettings>();
  EXPECT_TRUE(port.filterInterval == 2 && port.filterCounts.size() == 32 && port.filterCounts[4] == 1 && port.filterCounts[6] == 0);

  task.setChannel(kModuleLineFilterWidth, 1.0);
  std::vector<u32> expected(33);
  expected[0] = 32;
  expected[1 + 4] = expected[1 + 5] = 50;
  EXPECT_EQ(takeWords(recorder, 422), expected);

  // 0x30 has bits 4 and 5 set, which are the lines of the task's channel. The status is therefore
  // 1 and names that channel.
  world.hardware.setReply(kPortSupervisor, 420, 0x30);
  world.hardware.setReply(kPortSupervisor, 421, 0x1234);
  EXPECT_EQ(task.getDevice(kOutputStatus10728.status), 1u);
  EXPECT_EQ(task.getDevice(kOutputStatus10728.channels), tVector<tCIWString>{u"Dev1Bank1/port0/line4:5"});
  EXPECT_EQ(task.getDevice(kModuleStatus), 0x1234u);
  EXPECT_EQ(task.result(), "0");

  for (const u32 request : {420, 421, 422}) world.hardware.failRequest(kPortSupervisor, request, -50150);
  task.getDevice(kOutputStatus10728.status);
  EXPECT_THAT(task.result(), StartsWith("-50150"));
  task.getDevice(kModuleStatus);
  EXPECT_THAT(task.result(), StartsWith("-50150"));
  // The module refuses the new width, so the attribute must go on reporting 1.0, the last one that
  // it accepted.
  task.setChannel(kModuleLineFilterWidth, 2.0);
  EXPECT_THAT(task.result(), StartsWith("-50150"));
  EXPECT_EQ(task.getChannel(kModuleLineFilterWidth), 1.0);
}

TEST(filtersOfSerialLines, changeWithoutTakingACommittedTaskDown) {
  tLineWorld world({kSerial});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0"});
  task.useClock(2);
  task.write({1, 2});
  ASSERT_EQ(task.commit(), "0");
  // Created after the commit, so that it holds just what the change and the start send.
  tRecorder recorder;
  task.setChannel(kModuleLineFilterWidth, 1.0);
  ASSERT_EQ(task.start(), "0");
  // The new width goes out first and the start follows directly. Nothing is torn down or committed
  // anew in between, which would cost the data already written.
  EXPECT_THAT(takeLineRequests(recorder), StartsWith("port 422, fifo 4100"));

  ASSERT_EQ(task.stop(), "0");
  task.task->unreserve(task.status);
  ASSERT_EQ(task.commit(), "0");
  // The width was sent to a committed task. After the reservation is given up it must come from
  // the compiled settings again, as 1.0 / 0.02 = 50.
  EXPECT_EQ(task.settings<tBRXChassisImmedDigSettings>().filterCounts[0], 50u);
  EXPECT_EQ(task.getChannel(kModuleLineFilterWidth), 1.0);
}

TEST(filtersOfSerialLines, mustAgreeOnTheModule) {
  tLineWorld world({kSerial});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line0", u"Dev1Bank1/port0/line1"});
  // Set for one of two channels on the same module, so they disagree. Each step below settles one
  // attribute and lets the verification get to the next: first the enable, 10886, then the
  // interval, 10887.
  task.setChannel(kModuleFilterEnable, 1, {u"Dev1Bank1/port0/line1"});
  EXPECT_THAT(task.verify(), StartsWith("-200106 43=10886, 1="));
  task.setChannel(kModuleFilterEnable, 1);
  task.setChannel(kModuleFilterInterval, 1e-3, {u"Dev1Bank1/port0/line1"});
  EXPECT_THAT(task.verify(), StartsWith("-200106 43=10887, 1="));
  task.setChannel(kModuleFilterInterval, 1e-3);
  EXPECT_EQ(task.verify(), "0");
}

// The order of the steps follows the order of the checks: a clock, an interval that is set, one
// within range, and one that is equal on all channels. Each error hides those behind it, so a
// check that moves changes the code seen here.
TEST(lineFilterOfASlot, needsAClockAndAnIntervalThatAllChannelsShare) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0/line0", u"Dev1Bank1/port0/line1"});
  task.setChannel(kLineFilterEnable, 1);
  EXPECT_THAT(task.verify(), StartsWith("-201298 43=4935"));
  task.useClock();
  EXPECT_THAT(task.verify(), StartsWith("-200771 43=8662"));
  task.setChannel(kLineFilterInterval, 50e-9);
  EXPECT_THAT(task.verify(), StartsWith("-200077 43=8663"));
  task.setChannel(kLineFilterInterval, 5e-6, {u"Dev1Bank1/port0/line0"});
  EXPECT_THAT(task.verify(), StartsWith("-200106 43=8663"));
  task.setChannel(kLineFilterInterval, 5e-6);
  tRecorder recorder;
  ASSERT_EQ(task.commit(), "0");
  EXPECT_EQ(task.settings<tBRXCartridgeLineFilterSettings>().filter, 199u);
  // The filter is set up before the direction and the rest of the commit.
  EXPECT_THAT(takeLineRequests(recorder), StartsWith("filter 1, direction 1"));
}

TEST(channelOfLines, thatCannotBeMadeLeavesNothingBehind) {
  // The kind 9 makes the module's port unusable, so that making a channel on it fails after the
  // module itself has joined the task.
  static constexpr tPortRecord kOddPort[] = {{.kind = static_cast<tPortKind>(9), .lineCount = 8}};
  tProductVariant odd(tLineProducts::get(kParallel).product, tLineProducts::get(kParallel).defaults, 0x7F2F);
  const tDigitalRecord oddRecord{.ports = kOddPort};
  odd.product.digital = &oddRecord;
  const tAddedProduct added{odd.product, odd.defaults};
  tLineWorld world({kParallel, 0x7F2F});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0/line1"});
  task.add(u"Dev1Bank2/port0/line0");
  EXPECT_THAT(task.result(), StartsWith("-50150"));

  // The module stays in the task without channels, and is passed over.
  task.useClock();
  ASSERT_EQ(task.verify(), "0");
  EXPECT_EQ(task.findAll<tBRXChassisImmedDigSettings>().size(), 1u);
  // Only the bit of the first slot is set. Had the second module left a trace, its slot would
  // appear here and there would be two port settings above.
  EXPECT_EQ(task.settings<tBRX_DMAAdaptorSettings>().adaptor.slotMask, 1u);
}

TEST(expertsOfLines, needAProductWithLines) {
  constexpr const char* kChassisExperts[] = {"nKVOVX100::tQRT5CDIODeviceExpert", "nKVOVX100::tTessikChassisCDIODeviceExpert"};
  // The usual test chassis under another number and without its digital record, so that the loop
  // also covers a product where that pointer is null.
  tProductVariant withoutPorts(tTestProducts::get(tTestProducts::kChassis).product, tTestProducts::get(tTestProducts::kChassis).defaults, 0x7F2E);
  withoutPorts.product.digital = nullptr;
  const tAddedProduct added{withoutPorts.product, withoutPorts.defaults};
  for (const u32 chassis : {0x7945u, 0x7F2Eu}) {
    tTestWorld world(chassis, {0x7944});
    for (const char* name : kChassisExperts) {
      world.openExpert<nKVVIQ200::iDeviceExpert>(name, world.chassis);
      EXPECT_EQ(world.status, -223747) << name;
      // Cleared so that the next expert is judged by its own error and not by the one left from
      // this round.
      world.status.clear();
    }
    world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tBRXCartridgeDIODeviceExpert", world.modules[0]);
    EXPECT_EQ(world.status, -223747);
  }
}

TEST(expertsOfLines, withoutChannelsAnswerNothingAndCompile) {
  tLineWorld world({kParallel});
  auto* chassis = world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tTessikChassisCDIODeviceExpert", world.chassis);
  auto* module = world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tBRXCartridgeDIODeviceExpert", world.modules[0]);
  ASSERT_EQ(world.status, 0);
  // Without channels there is no timing and no buffer size to offer. The answer is null with the
  // status still at 0, so callers have to check the pointer as well.
  EXPECT_EQ(queryInterface<iTimingExpert>(*chassis, world.status), nullptr);
  EXPECT_EQ(chassis->queryDeviceAttributePtr(kInputBufferSize, world.status), nullptr);
  // Channels are analyzed from the module up to the chassis and compiled from the chassis down to
  // the module.
  for (auto* expert : {module, chassis}) expert->analyzeChannels(world.status);
  for (auto* expert : {chassis, module}) expert->compile(world.status);
  EXPECT_EQ(world.status, 0);
}

class tRefusingParent : public tDeviceExpert {
 public:
  iChannelExpert* createChannel(const tCIWString&, const nKVVIQ200::tPhysicalChannelConfigurationItr&, tStatus2& status) override {
    tError(-200014).value(u"_slot1/port0/line5", kUsagePhysicalChannel).raise(status);
    return nullptr;
  }
  // The class asked for is ignored: whatever the module queries, it gets the list or null. The
  // list stays a member of the parent, so the parent must outlive the module that uses it.
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override {
    if (!keepsList) return nullptr;
    return &list;
  }
  void analyzeChannels(tStatus2&) override {}
  void analyzeTiming(tStatus2&) override {}
  void compile(tStatus2&) override {}
  bool keepsList = false;

 private:
  void setUp(tStatus2&) override {}
  iChannelExpert* makeChannel(const tCIWString&, const nKVVIQ200::tPhysicalChannelConfiguration&, iChannelExpert*, tStatus2&) override {
    return nullptr;
  }
  void removeChannel(const tCIWString&, tStatus2&) override {}
  nKVJWX100::tDigControlProviderExpert list;
};

TEST(moduleOfLines, needsItsParentsListAndNamesRefusedLinesItsOwnWay) {
  // Declared before the world, so it is destroyed after the module's expert that keeps a link to
  // it.
  tRefusingParent parent;
  tLineWorld world({kParallel});
  auto* module = world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tBRXCartridgeDIODeviceExpert", world.modules[0]);
  module->setParentExpert(&parent, world.status);
  EXPECT_EQ(world.status, -89000);
  parent.keepsList = true;
  // The error of the first attempt is cleared in the same call, and the connection is tried again
  // on the same module.
  module->setParentExpert(&parent, world.status.clear());
  // Two empty configurations, one for the module and one for its parent. Their content does not
  // matter because the parent refuses without looking at them.
  const tVector<nKVVIQ200::tPhysicalChannelConfiguration> chain(2);
  EXPECT_EQ(module->createChannel(u"lines", nKVVIQ200::tPhysicalChannelConfigurationItr(chain), world.status), nullptr);
  // The parent reported _slot1/port0/line5. The module takes the slot off, so the user sees the
  // line under the module's own name, with the same error code.
  EXPECT_EQ(describe(world.status), "-200014 30=port0/line5");
}

TEST(parallelOutputExpression, shiftsOnlyForAPortBehindTheFirst) {
  tStatus2 status;
  nKVQYEL200::tOutputDigitalDataSpecification port;
  port.setLineBitOffsetVtr({1, 5}, status);
  nKVOVX100::tBRXCartridgeParallelDOScaleExpression lines;
  lines.ports = {0};
  lines.masks = {0b10};
  lines.lineOffsets = {0};
  lines.inner = &port;
  for (const auto& [shifts, expected] : {std::pair{tVector<u8>(), 0x02}, {tVector<u8>{0}, 0x02}, {tVector<u8>{4}, 0x20}}) {
    lines.shifts = shifts;
    u32 value = 1;
    // Starts at 0 in every round, so a bit left from the round before cannot pass for a result.
    u8 frame = 0;
    std::unique_ptr<nKVQYRL100::iScaler>(lines.createScaler(nullptr, status))
        ->scale(&value, 4, &frame, 1, 0, 1, nKVQYRL100::iScaler::kLineStatesU32, status);
    EXPECT_EQ(frame, expected);
  }
  EXPECT_EQ(status, 0);
}
}
}

// The counters of a device on the lines of a digital module.
#include <gmock/gmock.h>
#include "counterCodes.h"
#include "kvqrt5r/tCounterSettings.h"
#include "kvqyel/expressions.h"
#include "lackOfMemory.h"
#include "tCounterTask.h"

using namespace nKVOVX100;
using namespace nHostTest;
using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

namespace {
constexpr u32 kDevice = 0x7941, kLineModule = 0x7F12;

// The counter record and the four channel records live in this object, and product and channels
// are pointed at them. Each is copied from its source before the pointer is turned round. The
// object must stay in place for as long as its product is in use.
struct tLineModule : tProductVariant {
  tLineModule() : tProductVariant(tTestProducts::getModule(), tTestProducts::get(tTestProducts::kModule).defaults, kLineModule) {
    counters = *product.counters;
    counters.counterCount = 0;
    product.counters = &counters;
    for (u32 i = 0; i < std::size(records); ++i) {
      records[i] = channels.counters[i];
      records[i].expert = "nKVOVX100::tBRXCartridgeParallelCtrDeviceExpert";
    }
    channels.counters = records;
  }
  tCounterRecord counters;
  tChannelRecord records[4];
};

class parallelCounters : public testing::Test {
 protected:
  // Runs before any member goes, so a connection made in a test is undone while the world still
  // stands, also when a check failed halfway.
  ~parallelCounters() override { disconnectLines(); }
  // Past the module's own attribute.
  tCIWString getOfChassis(tCounterTask& task, tAttributeKey<tCIWString> key, const tCIWString& name = u"Dev1Bank1/ctr1") {
    EXPECT_EQ(task.verify(), 0) << task.takeError();
    auto* channel = getTaskObject(*task.task.get()).getChannelExpert(name, task.status);
    // The walk starts at the expert of the channel and goes up its parents until one offers
    // iInputProviderExpert; the attribute is then looked up there.
    tObject* counter = channel->queryChannelExpertInterfaceChainToParent(nKVVUX100::classOf<nKVQYEL200::iInputProviderExpert>(), task.status);
    return nKVVIQ200::findAttribute(*objectCast<iAttributeProvider>(counter), key, task.status)->getCoercedValue();
  }

  // The order of the members counts: added is built from module, and world needs the added product
  // for its two modules. They go in the opposite order.
  tLineModule module;
  const tAddedProduct added{module.product, module.defaults};
  tTestWorld world{kDevice, {kLineModule, kLineModule}};
};
}

TEST_F(parallelCounters, countOnTheModulesLines) {
  tCounterTask input(u"Dev1Bank1/ctr1");
  EXPECT_EQ(getOfChassis(input, kPhysicalChannel), u"Dev1/_ctr1");
  EXPECT_EQ(getOfChassis(input, kCountInput.terminal), u"/Dev1Bank1/PFI3");
  EXPECT_EQ(getOfChassis(input, kCountDirectionInput.terminal), u"/Dev1Bank1/PFI2");
  EXPECT_EQ(getOfChassis(input, kCountResetInput.terminal), u"/Dev1Bank1/PFI2");

  connectLines(u"/Dev1Bank2/PFI1", u"/Dev1Bank1/PFI3");
  tCounterTask output(u"Dev1Bank2/ctr0", kPulseOutputTicks, kCounterOutput);
  output.set(kPulseFirstTicks, 42);
  // The input starts first, so that it is already counting when the output begins.
  input.start();
  EXPECT_EQ(output.start(), 0);
  EXPECT_THAT(input.read(), ElementsAre(42));

  input.stop();
  // The short name is completed with the module of the counter, both past the module and in the
  // task itself.
  input.set(kCountInput.terminal, u"PFI5");
  EXPECT_EQ(getOfChassis(input, kCountInput.terminal), u"/Dev1Bank1/PFI5");
  EXPECT_EQ(input.get(kCountInput.terminal), u"/Dev1Bank1/PFI5");
  // The task counts edges, so a method for frequency is refused by the set itself, without a
  // verify.
  input.set(kFrequencyMethod, kOneCounterMethod);
  EXPECT_THAT(input.takeError(), StartsWith("-200452"));
}

TEST_F(parallelCounters, chooseTheLineByMeasurementAndMethod) {
  tCounterTask frequency(u"Dev1Bank1/ctr1", kFrequency);
  EXPECT_EQ(getOfChassis(frequency, kFrequencyInput.terminal), u"/Dev1Bank1/PFI2");
  // PFI5 is given under the method in force so far and does not carry over to the next one.
  frequency.set(kFrequencyInput.terminal, u"PFI5");
  frequency.set(kFrequencyMethod, kHighFrequencyMethod);  // has lines of its own
  EXPECT_EQ(getOfChassis(frequency, kFrequencyInput.terminal), u"/Dev1Bank1/PFI3");

  tCounterTask pulses(u"Dev1Bank1/ctr1", kPulseOutputFrequency, kCounterOutput);
  EXPECT_EQ(getOfChassis(pulses, kPulseOutputTerminal), u"/Dev1Bank1/PFI3");
}

TEST_F(parallelCounters, measureOnlyWhatTheyWereMadeFor) {
  tCounterTask edges(u"Dev1Bank1/ctr1"), frequency(u"Dev1Bank1/ctr0", kFrequency);
  edges.set(kCounterUsage, kFrequency);
  edges.set(kFrequencyMethod, kHighFrequencyMethod);
  edges.verify();
  EXPECT_THAT(edges.takeError(), AllOf(StartsWith("-200077 43=property 6304, 36="), HasSubstr("0=\"Dev1Bank1/ctr1\"")));
  // Going back to the usage the channel was made for is enough to make it valid again, with its
  // default line.
  edges.set(kCounterUsage, kCountEdges);
  EXPECT_EQ(getOfChassis(edges, kCountInput.terminal), u"/Dev1Bank1/PFI3");

  frequency.set(kCounterUsage, kPeriod);
  frequency.set(kPeriodMethod, kHighFrequencyMethod);
  frequency.verify();
  EXPECT_THAT(frequency.takeError(), StartsWith("-200077"));
  frequency.set(kCounterUsage, kFrequency);
  frequency.set(kFrequencyMethod, kHighFrequencyMethod);
  // The default name of the helper is that of the other counter, so ctr0 has to be named.
  EXPECT_EQ(getOfChassis(frequency, kFrequencyInput.terminal, u"Dev1Bank1/ctr0"), u"/Dev1Bank1/PFI1");
}

TEST_F(parallelCounters, leadTheirModulesAlsoAfterALackOfMemory) {
  std::optional<tCounterTask> task;
  const auto expertOf = [&](const tGUID& device) { return getDeviceExpert(*task->task.get(), device); };
  // Only joining the two experts is the work under test; the task is built in prepare and dropped
  // in cleanUp.
  const auto work = [&](tStatus2& status) { expertOf(world.chassis)->addChildExpert(expertOf(world.modules[0]), status); };
  EXPECT_EQ(sweepAllocations({.prepare = [&] { task.emplace(u"Dev1Bank1/ctr0"); }, .work = work, .cleanUp = [&] { task.reset(); }}), "");
}

TEST_F(parallelCounters, refuseWhatTheLinesOrTheSlotCannotDo) {
  // The product points at this record, so the change takes effect although added was made earlier,
  // with the fixture.
  module.counters.terminals[2] = {};
  tCounterTask pulses(u"Dev1Bank1/ctr1", kPulseOutputTicks, kCounterOutput);
  pulses.verify();
  EXPECT_THAT(pulses.takeError(), AllOf(StartsWith("-200077 43=property 6271, 36="), HasSubstr("10131"), HasSubstr("0=\"Dev1Bank1/ctr1\"")));

  tProductVariant device(kDevice, kDevice);
  // The records are changed in a copy, which has to outlive the product that refers to it. Index 1
  // is slot 2, the 288=2 of the error below.
  std::vector<tSlotRecord> slots(device.chassis.slots.begin(), device.chassis.slots.end());
  slots[1].hasCounters = false;
  device.chassis.slots = slots;
  const tAddedProduct addedDevice(device.product, device.defaults);
  tCounterTask task(u"Dev1Bank1/ctr0");
  // The refused channel leaves nothing behind: the error comes from add, and the task then
  // verifies with ctr0 alone.
  task.add(u"Dev1Bank2/ctr1");
  EXPECT_THAT(task.takeError(), AllOf(StartsWith("-201106 1="), HasSubstr("30=\"ctr1\""), HasSubstr("288=2")));
  EXPECT_EQ(task.verify(), 0);
  EXPECT_FALSE(task.findSettings<nKVQRT5R100::tCounterSettings>(1));  // the device has only the first counter
}

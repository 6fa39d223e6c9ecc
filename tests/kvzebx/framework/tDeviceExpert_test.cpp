/*
 * Runs the device expert base through small device and channel classes, which are registered by
 * name and opened on a test world with one chassis and one module. A channel is created on the
 * module with a chain that leads up to the chassis, and each of the two devices then has to hold a
 * channel object of its own. The first test goes on through analysis, compilation and removal; the
 * others check what is left, and what the error tells, when a step fails. Experts, task and stored
 * values meet in the world, whose status runs through the calls and is cleared after an expected
 * error.
 */
#include "tDeviceExpert.h"
#include <gtest/gtest.h>
#include "analogInputSettings.h"
#include "attributeAccess.h"
#include "errorCodes.h"
#include "tSettingsManager.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
using nKVVIQ200::tPhysicalChannelConfiguration, nKVVIQ200::tPhysicalChannelConfigurationItr, nKVVUX100::tClass;
inline constexpr tAttributeHash kChannelKeys({kSlotNumber, kSampleWidth});
inline constexpr tAttributeHash kDeviceKeys({kInputBufferSize});

class tSampleChannel : public tChannelExpert {  // on a chassis it has the slot number, on a module the sample width
 public:
  tSampleChannel(const tCIWString& name, iTaskFacade* task, iChannelExpert* parent, tStatus2& status) : tChannelExpert(name, task, parent, status) {
    attributes.initialize(task, kChannelKeys, status);
    // A module's channel doesn't get the slot number, although its key is in the hash. A read of
    // it there has to go on to the parent, which the first test relies on.
    attributes.addAttribute(parent ? sampleWidth : slotNumber, status);
  }
  // Null for a foreign class is an answer and not an error, so the status stays untouched and a
  // search along the chain can go on.
  tObject* queryExpertInterface(const tClass& wanted, tStatus2&) override { return wanted == nKVVUX100::classOf<tSampleChannel>() ? this : nullptr; }
  tAttribute<u32> slotNumber{kSlotNumber}, sampleWidth{kSampleWidth};
};

class tSampleDevice : public tDeviceExpert {  // serves a chassis as well as its modules
 public:
  void setUp(tStatus2& status) override {
    attributes.initialize(task, kDeviceKeys, status);
    attributes.addAttribute(bufferSize, status);
    // The first test reads this supervisor name back from the task's settings after compile().
    settings.initialize(task, identity.device, {"nKVOVR100::tBaseAISubsystemSupervisor", "AISubsystem"}, status);
  }
  tObject* queryExpertInterface(const tClass& wanted, tStatus2&) override {
    return wanted == nKVVUX100::classOf<nKVOVX100::iCapsProvider>() ? this : nullptr;
  }
  void analyzeChannels(tStatus2& status) override {
    // Needs a name: it then lasts until the method returns and spans the whole loop, while an
    // unnamed temporary would end on this line.
    const tNamingScope errorsNameTheDevice(identity.device, status);
    // Channels with a parent are those of the module. slotIndex counts from 0 and the attribute
    // from 1, so the module in the first slot offers 0 + 1 = 1.
    for (const auto& channel : channels.getAll())
      if (channel->parent) offerValue(*channel, kSlotNumber, identity.slotIndex + 1, status);
  }
  void analyzeTiming(tStatus2& status) override {
    // The chassis passes the call down; where there are no children, the recursion ends.
    for (iDeviceExpert* child : children) child->analyzeTiming(status);
  }
  void compile(tStatus2& status) override { settings.commit(status, 0); }

  tChannelList<tSampleChannel> channels;
  tAttribute<u64> bufferSize{kInputBufferSize};
  tSettingsManager<nKVOVR100::tAISubsystemSettings> settings;

 protected:
  iChannelExpert* makeChannel(const tCIWString& name, const tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override {
    // The name ai9 is the tests' switch for a failure. The parent channel exists by now, so the
    // caller has an object on the chassis to take back.
    if (place.getPhysicalChannelNameVtrRef().front() == u"ai9") status.setCode(kErrorPhysicalChannelUnknown, "test");
    return channels.add(std::make_unique<tSampleChannel>(name, task, parentChannel, status), name, status);
  }
  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }
};

struct tDeviceExpertTest : testing::Test {
  tSampleDevice* open(const tGUID& device) { return world.openExpert<tSampleDevice>("nHostTest::tSampleDevice", device); }
  iChannelExpert* create(const tCIWString& name, const tCIWString& physicalChannel) {  // as the host does: on the lowest expert only
    // The order counts: the module's link comes first, then that of the chassis with its internal
    // channel. The module must be open already, as its pointer is null until then.
    const tVector<tPhysicalChannelConfiguration> chain = {{world.modules[0], {physicalChannel}, u"Dev1Bank1"}, {world.chassis, {u"_ai0"}}};
    return module->createChannel(name, tPhysicalChannelConfigurationItr(chain), world.status);
  }
  tTestWorld world{0x7941, {0x7940}};
  tSampleDevice *chassis = nullptr, *module = nullptr;
};
}
}
// open() looks the class up by this very text, so both have to change together. The namespaces are
// closed for the macro and opened again below.
KV_REGISTER_CLASS(nHostTest::tSampleDevice);

namespace nHostTest {
namespace {
TEST_F(tDeviceExpertTest, bringsOneChannelFromItsCreationToItsSettings) {
  chassis = open(world.chassis);
  module = open(world.modules[0]);
  iChannelExpert* channel = create(u"Dev1Bank1/ai0", u"ai0");
  ASSERT_EQ(world.status, 0);
  module->analyzeChannels(world.status);
  // Offers nothing, since channels on the chassis have no parent.
  chassis->analyzeChannels(world.status);
  chassis->analyzeTiming(world.status);
  for (tSampleDevice* device : {chassis, module}) {
    device->compile(world.status);
    EXPECT_EQ(queryInterface<nKVOVX100::iCapsProvider>(*device, world.status)->getCaps(), device->identity.product);
  }
  ASSERT_EQ(world.task.getTaskSettings().size(), 2u);
  const auto* settings = world.task.findSettings<nKVOVR100::tAISubsystemSettings>(1);
  ASSERT_TRUE(settings);
  EXPECT_EQ(world.task.getTaskSettings()[1]->supervisorClassName, "nKVOVR100::tBaseAISubsystemSupervisor");

  // Written in other case than at creation: the lookup ignores case.
  tSampleChannel* chassisChannel = chassis->channels.find(u"DEV1BANK1/AI0");
  ASSERT_TRUE(chassisChannel);
  EXPECT_EQ(chassisChannel->child, channel);
  EXPECT_EQ(readValue(*channel, kSlotNumber, world.status), 1u);  // the module's channel asks that of its chassis
  // The value came from the module's analyzeChannels(), not from a user.
  EXPECT_EQ(chassisChannel->slotNumber.getState(), nKVVIQ200::kStateExpert);
  // Neither channel has this attribute; that gives null and leaves the status at 0.
  EXPECT_EQ(channel->queryChannelAttributePtr(kSampleRate, world.status), nullptr);
  EXPECT_EQ(queryChainToChild<tSampleChannel>(chassisChannel, world.status), chassisChannel);  // itself first
  EXPECT_EQ(queryChainToParent<nKVVIQ200::iChannelExpertScaler>(channel, world.status), nullptr);
  EXPECT_EQ(world.status, 0);

  // One call on the module has to remove the channels of both devices.
  module->disableChannel(u"dev1bank1/ai0", world.status);
  EXPECT_TRUE(module->channels.getAll().empty() && chassis->channels.getAll().empty());
}

TEST_F(tDeviceExpertTest, takesTheChassisChannelBackWhenTheModulesFails) {
  chassis = open(world.chassis);
  module = open(world.modules[0]);
  create(u"first", u"ai0");
  EXPECT_EQ(create(u"second", u"ai9"), nullptr);
  EXPECT_EQ(world.status, kErrorPhysicalChannelUnknown);
  // One channel on each device is the first one, which must survive the failure of the second.
  EXPECT_EQ(module->channels.getAll().size(), 1u);
  EXPECT_EQ(chassis->channels.getAll().size(), 1u);
  world.status.clear();
}

TEST_F(tDeviceExpertTest, namesTheDeviceThatCannotBeSetUp) {
  setStoredValue(world.modules[0], nKVZODCF100::kSlotNumber, i64{9});
  module = open(world.modules[0]);
  EXPECT_EQ(world.status, kStatusUnexpected);
  ASSERT_TRUE(world.status.getDescription());
  EXPECT_TRUE(world.status.getDescription()->hasReportItem(kUsageDevice));
  world.status.clear();

  tSampleDevice own;
  // With null as the second argument the error comes without a description, unlike the one above,
  // which names the device.
  own.initialize(&world.task, nullptr, world.status);
  EXPECT_EQ(world.status, kStatusNullReference);
  EXPECT_FALSE(world.status.getDescription());
  world.status.clear();
}
}
}

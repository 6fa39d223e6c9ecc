#include <gmock/gmock.h>
#include "kvzodcf/hostTest.h"

using namespace nKVZODCF100;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using testing::ElementsAre;

namespace {
constexpr i32 kDigitalInput = 1200010420;

class tSupplier : public iPhysicalChannelSupplier {  // ai0, ai1 and a port of two lines
 public:
  void getPhysicalChannels(const tGUID& device, tVector<tPhysicalChannelInfo>& channels, tZODConfiguration&, tStatus2& status) override {
    for (const char16_t* name : {u"ai0", u"ai1", u"port0", u"port0/line0", u"port0/line1"}) {
      tPhysicalChannelInfo channel(status);
      channel.setName(name, status);
      channel.setExpert(channel.getName().starts_with(u"ai") ? "tInput" : "tLines", status);
      if (channel.getName().starts_with(u"port")) channel.setUsageTypes({kDigitalInput}, status);
      if (channel.getName() == u"port0") {
        channel.setExpansionList({u"port0/line0", u"port0/line1"}, status);
        channel.lineCount = 2;
      }
      if (channel.getName() == u"port0/line1") channel.setAliases({u"line1"}, status);
      channel.device = device;
      channels.push_back(channel);
    }
  }
};
class tMapper : public iParentPhysicalChannelMapper {  // a bank's "ai1" is its device's "ai0"
 public:
  void getChildPhysicalChannels(tZODConfiguration& configuration, const tPhysicalChannelRecord& record, tVector<tPhysicalChannelRecord>& records,
                                tStatus2& status) override {
    const tGUID parent = configuration.getBRXConfiguration().getBRXChassisGUIDFromBRXModule(record.device, status);
    records.push_back({parent, {u"AI0"}, ""});
    records.push_back(record);
  }
};

struct tChannelTest : testing::Test {
  tChannelTest() {
    nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7940), kClassSupplier, tWString(u"tSupplier"));
    nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7940), kClassMapper, tWString(u"tMapper"));
    nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7941), kClassSupplier, tWString(u"tSupplier"));
  }
  ~tChannelTest() override { nHostTest::clearConfiguration(); }

  tStatus2 status;
  nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
  tZODConfiguration configuration;
  const tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
};
}
KV_REGISTER_CLASS(tSupplier);
KV_REGISTER_CLASS(tMapper);

TEST_F(tChannelTest, ExpandsPortsAndRanges) {
  tVector<tCIWString> names;
  devices.expandPortPhysicalChannel(dev.device, u"PORT0", names, status);
  EXPECT_THAT(names, ElementsAre(u"port0/line0", u"port0/line1"));
  devices.expandPortPhysicalChannel(dev.device, u"ai0", names, status);
  EXPECT_THAT(names, ElementsAre(u"ai0"));
  EXPECT_EQ(devices.getNumLinesInPort(dev.device, u"port0", status), 2u);
  EXPECT_EQ(devices.getNumLinesInPort(dev.device, u"port1", status), 0u);
  devices.getFilteredDevicePhysicalChannelsFromUsageType(dev.device, kDigitalInput, names, status);
  EXPECT_THAT(names, ElementsAre(u"Dev1/port0", u"Dev1/port0/line0", u"Dev1/port0/line1"));

  tVector<tPhysicalChannelRecord> components;
  devices.getComponentList(dev.device, u"port0, ai1:0, port0/line1, ai0", components, status);
  EXPECT_EQ(status, 0);
  ASSERT_EQ(components.size(), 1u);
  EXPECT_THAT(components[0].channelNames, ElementsAre(u"port0/line0", u"port0/line1", u"ai1", u"ai0", u"port0/line1", u"ai0"));
  devices.getComponentList(dev.device, u"ai0:2", components, status);
  EXPECT_EQ(status, -200170);
  EXPECT_EQ(components.size(), 1u);
}

TEST_F(tChannelTest, TellsWhichExpertsServeAChannel) {
  tVector<tPhysicalChannelRecord> records;
  devices.getChannelRecords({dev.banks[0], {u"ai1"}, {}}, records, status);
  ASSERT_EQ(records.size(), 2u);
  EXPECT_EQ(records[0].device, dev.device);
  EXPECT_EQ(records[0].expertClassName, "tInput");
  EXPECT_EQ(records[1].expertClassName, "tInput");
  devices.getChannelRecords({dev.device, {u"port0"}, {}}, records, status);  // no mapper: itself
  EXPECT_EQ(records[2].expertClassName, "tLines");
  EXPECT_EQ(status, 0);
  devices.getChannelRecords({dev.banks[0], {u"ai7"}, {}}, records, status);
  EXPECT_EQ(status, -200170);
  EXPECT_EQ(records.size(), 3u);
}

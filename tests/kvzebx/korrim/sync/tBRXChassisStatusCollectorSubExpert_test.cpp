/*
 * Checks how the status of a chassis is gathered from its modules. Two collectors share one
 * attribute map and one list of modules: the first, made from a set of keys, answers a status
 * together with the names of the channels behind it, the second, made from a single key, answers
 * bits alone. The map is initialized before the collectors, which are handed it, and the reads
 * then go through the map to the modules.
 */
#include "tBRXChassisStatusCollectorSubExpert.h"
#include <gmock/gmock.h>
#include "attributeAccess.h"

namespace nKVOVX100 {
namespace {
constexpr tChannelStatusKeys kKeys = kInputStatus12424;

struct tModule : nKVVIQ200::iDeviceExpert {
  tModule(const tVector<tCIWString>& affected, u32 value) {
    tStatus2 status;
    channels.setAllValues(affected, status);
    bits.setAllValues(value, status);
  }
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2&) override {
    // The cast gives both branches of the conditional one pointer type, since the two attributes
    // have different value types and neither pointer converts to the other.
    return id == channels.getID() ? static_cast<iAttribute*>(&channels) : id == bits.getID() ? &bits : nullptr;
  }
  iAttribute* queryDeviceAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  void initialize(iTaskFacade*, IkojObjectEZPtr, tStatus2&) override {}
  void setParentExpert(iDeviceExpert*, tStatus2&) override {}
  void addChildExpert(iDeviceExpert*, tStatus2&) override {}
  iChannelExpert* createChannel(const tCIWString&, const nKVVIQ200::tPhysicalChannelConfigurationItr&, tStatus2&) override { return nullptr; }
  void disableChannel(const tCIWString&, tStatus2&) override {}
  void exportDeviceAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  void analyzeChannels(tStatus2&) override {}
  void analyzeTiming(tStatus2&) override {}
  void compile(tStatus2&) override {}

  tAttribute<tVector<tCIWString>> channels{kKeys.channels};
  tAttribute<u32> bits{kModuleStatus};
};

TEST(tBRXChassisStatusCollectorSubExpert, gathersNamesForOneReadAndBitsWithoutAList) {
  static constexpr tAttributeHash<3> kHash({kKeys.status, kKeys.channels, kModuleStatus});
  tStatus2 status;
  tZEBAttributeMap attributes;
  attributes.initialize(nullptr, kHash, status);
  tBRXChassisStatusCollectorSubExpert::tModules modules;
  tBRXChassisStatusCollectorSubExpert names(kKeys), bits(kModuleStatus);
  names.initialize(modules, attributes, status);
  bits.initialize(modules, attributes, status);
  EXPECT_FALSE(names.supportsAttribute(kKeys.status, status));
  EXPECT_EQ(readValue(attributes, kKeys.status, status), 0u);

  tModule first({u"a"}, 0x1), second({u"b", u"c"}, 0x4);
  // Filled only after initialize(), and yet the reads below see both modules, so the collectors
  // refer to this vector and have no copy. It is declared before them and therefore outlives them.
  modules = {&first, &second};
  EXPECT_TRUE(names.supportsAttribute(kKeys.status, status));
  EXPECT_FALSE(names.supportsAttribute(kModuleStatus, status));
  // The bits of the modules are joined: 0x1 and 0x4 give 0x5.
  EXPECT_EQ(readValue(attributes, kModuleStatus, status), 0x5u);
  EXPECT_EQ(readValue(attributes, kKeys.status, status), 1u);
  EXPECT_TRUE(readValue(attributes, kKeys.channels, status) == (tVector<tCIWString>{u"a", u"b", u"c"}));
  EXPECT_EQ(status, 0);
  // The names are handed out once: the read above got a, b and c, this one gets an empty list and
  // an error.
  EXPECT_TRUE(readValue(attributes, kKeys.channels, status).empty());
  EXPECT_EQ(status, -201194);
}
}
}

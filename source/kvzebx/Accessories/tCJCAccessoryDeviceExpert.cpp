/*
 * Describes the cold-junction sensor of an accessory through attributes that stand in front of
 * those of the module's channel. The device expert follows its connection object to the module and
 * to the accessory, finds the table entry for a channel and gives it to the channel expert, which
 * fills its attributes from it while being constructed. Because the entry search takes
 * identity.product, setUp has to run before makeChannel. Requests for the input expression go up
 * the chain of parents to the first expert that provides one.
 */
#include "accessoryTable.h"
#include "kvqyel/expressions.h"
#include "kvzodcf/tObjectTable.h"
#include "tAccessoryDeviceExpert.h"

namespace nKVOVX100 {
using nKVQYEL200::iInputProviderExpert;

namespace {
// The ids stand in the same order as the attributes that the constructor passes to attributes.add;
// change the two lists together.
constexpr tAttributeHash kKeys({kColdJunctionChannel.id, kCJCSensorType.id, kSensorClass.id, kCJCCapability.id, kAccessoryScaling.id,
                                kAccessoryTemperatures.id, kAccessoryValues.id});
}

// Tells the host how to read the cold-junction sensor of an accessory, or which sensor serves a channel. The samples pass through.
class tCJCAccessoryChannelExpert : public tAccessoryChannelExpert, public virtual iInputProviderExpert {
 public:
  tCJCAccessoryChannelExpert() = default;
  tCJCAccessoryChannelExpert(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, const tAccessoryEntry* entry,
                             tStatus2& status)
      : tAccessoryChannelExpert(newName, newTask, newParent, status) {
    attributes.initialize(task, kKeys, status);
    attributes.add(std::tie(sensorChannel, sensorType, sensorClass, capability, scaling, temperatures, values), status);
    // These three get a value even without an entry: no scaling and empty tables, which takeTable
    // replaces when the entry brings a sensor table.
    scaling.setAllValues(kNoScaling, status);
    temperatures.setAllValues({}, status);
    values.setAllValues({}, status);
    if (!entry) return;
    runRangeInitializer(entry->rangeInitializer, status);
    // An entry without a sensor class leaves this attribute unset, so that queryOwnAttribute lets
    // the parent answer for it.
    if (*entry->sensorClass) sensorClass.setAllValues(entry->sensorClass, status);
    if (entry->sensorTable) takeTable(*entry->sensorTable, status);
  }

  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override {
    return !status.isFatal() && wanted == nKVVUX100::classOf<iInputProviderExpert>() ? this : nullptr;
  }
  nKVQYEL200::iInputExpression* getInputExpression(u32& changed, tStatus2& status) override {
    const tNamingScope errorsNameTheChannel(name, status);
    auto* module = queryChainToParent<iInputProviderExpert>(parent, status);
    if (!module) status.setCode(kStatusNoInterface, "kvovru");
    return status.isFatal() ? nullptr : module->getInputExpression(changed, status);
  }

 private:
  iAttribute* queryOwnAttribute(u32 id, tStatus2& status) override {  // one that nothing has set doesn't hide the module's
    // The cast relies on the map holding nothing but the tAttribute members that the constructor
    // added.
    auto* own = static_cast<nKVVIQ200::tAttributeBase*>(attributes.getAttributePtr(id, status));
    return own && own->getState() != nKVVIQ200::kStateConstructed ? own : nullptr;
  }

  // These classes come with the software of an accessory, which need not be installed.
  void runRangeInitializer(const tNString& className, tStatus2& status) {
    className.checkAllocation(status);
    i32 lookUp = 0;
    // The look-up reports into its own variable, so a class that isn't installed leaves status
    // untouched. Only an empty class together with kStatusNoInterface counts as that; after any
    // other outcome select still runs and can report into status.
    if (status.isFatal() || (nKVVUX100::tClass::forName(className, lookUp).isEmpty() && lookUp == kStatusNoInterface)) return;
    const auto run = [&](nKVVIQ200::iAttributeRangeInitializer& initializer, tStatus2& own) {
      initializer.initializeAttributeRanges(attributes, own);
    };
    tNamedInstance<nKVVIQ200::iAttributeRangeInitializer>().select(className, run, status);
  }

  void takeTable(const tSensorTable& table, tStatus2& status) {
    const tVector<f64> volts(table.values.begin(), table.values.end());
    tVector<f64> degrees(volts.size());
    // Degree i belongs to volts[i]: a table that starts at -20 with three values gives -20, -19
    // and -18. The loop is bounded by the vector that it writes, not by the table.
    for (std::size_t i = 0; i < degrees.size(); ++i) degrees[i] = table.firstTemperature + static_cast<f64>(i);
    checkAllocations(status, volts, degrees);
    scaling.setCoercedValue(kTableScaling, status);
    temperatures.setCoercedValue(degrees, status);
    values.setCoercedValue(volts, status);
  }

  tAttribute<tCIWString> sensorChannel{kColdJunctionChannel}, sensorClass{kSensorClass};
  tAttribute<i32> sensorType{kCJCSensorType}, capability{kCJCCapability}, scaling{kAccessoryScaling};
  tAttribute<tVector<f64>> temperatures{kAccessoryTemperatures}, values{kAccessoryValues};
};

// An accessory with a cold-junction sensor. Its object in the configuration is the connection between accessory and module.
class tCJCAccessoryDeviceExpert : public tAccessoryDeviceExpert {
 public:
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }

 private:
  u32 readProductNumber(u32 sideOfConnection, tStatus2& status) const {
    // The connection refers to both of its sides, and the property chooses which one is followed:
    // the module for setUp, the accessory for makeChannel.
    const IkojObjectEZPtr side = getStorageProperty(storageObject, &IkojObject::getObject, sideOfConnection, status);
    return getStorageObjectU32(side, nKVZODCF100::kPropertyProductNumber, status);
  }
  void setUp(tStatus2& status) override {
    // The base class identifies the device with an empty identity, so the product has to be filled
    // in here.
    const u32 moduleNumber = readProductNumber(nKVZODCF100::kPropertyConnectedDevice, status);
    identity.product = findProductDescriptor(moduleNumber, status);
  }
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override {
    const u32 accessoryNumber = readProductNumber(nKVZODCF100::kPropertyAccessory, status);
    // The entry is chosen by the first physical channel, so an empty list has to be refused before
    // front() is called.
    if (place.getPhysicalChannelNameVtrRef().empty()) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return nullptr;
    // Null is no error here: the channel expert is still made and keeps its defaults.
    const tAccessoryEntry* entry = findAccessoryEntry(accessoryNumber, place.getPhysicalChannelNameVtrRef().front(), identity.product, status);
    return addChannel<tCJCAccessoryChannelExpert>(status, name, parentChannel, entry);
  }
};
}
KV_REGISTER_CLASS(nKVOVX100::tCJCAccessoryChannelExpert);
KV_REGISTER_CLASS(nKVOVX100::tCJCAccessoryDeviceExpert);

/*
 * Answers where the wires of a channel go when an accessory sits between them and the module. The
 * device expert takes the module's product from its parent and gives it, with the accessory's
 * product number, to each channel expert that it makes. The channel expert finds the descriptor at
 * once but reads the pins from the parent channel only at the first question for one of its four
 * terminal attributes. From then on the translated names are served from those attributes.
 */
#include "accessoryTable.h"
#include "attributeAccess.h"
#include "capabilityLookups.h"
#include "channelOptions.h"
#include "kvzodcf/tObjectTable.h"
#include "tAccessoryDeviceExpert.h"

namespace nKVOVX100 {
// Translates the pins of a module's connector, as the module's channel names them, into the terminals of an accessory.
// It does so when somebody first asks, and keeps the names.
class tConnectionChannelExpert : public tAccessoryChannelExpert {
 public:
  tConnectionChannelExpert(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, u32 accessoryNumber,
                           const tProductDescriptor* module, tStatus2& status)
      : tAccessoryChannelExpert(newName, newTask, newParent, status), accessory(findAccessoryDescriptor(accessoryNumber, module, status)) {
    // buildNames dereferences the parent without a test, so a channel without one is refused here.
    if (!parent) status.setCode(kStatusUnexpected, "kvovru");
    for (tAttribute<tCIWString>* terminal : getTerminals()) {
      terminal->setOwner(task);
      terminal->setAllValues({}, status);
    }
  }

 private:
  std::array<tAttribute<tCIWString>*, 4> getTerminals() { return {&positive, &negative, &entryName, &connectorName}; }

  iAttribute* queryOwnAttribute(u32 id, tStatus2& status) override {
    for (tAttribute<tCIWString>* terminal : getTerminals()) {
      if (terminal->getID() != id) continue;
      // After a failure the flag stays false and the next question tries again. For an unknown
      // accessory, or one that is no connection, the empty attribute is returned all the same,
      // which keeps the question from reaching the parent.
      if (!areNamesBuilt && accessory && accessory->isConnection) buildNames(status);
      return terminal;
    }
    return nullptr;
  }

  void buildNames(tStatus2& status) {
    // Each terminal attribute has the same id as its counterpart in the module, so the own id also
    // serves to read the parent's value.
    const auto ofModule = [&](const tAttribute<tCIWString>& own) {
      tCIWString text = readValue(*parent, tAttributeKey<tCIWString>{own.getID()}, status);
      text.checkAllocation(status);
      return text;
    };
    const auto set = [&](tAttribute<tCIWString>& own, const tCIWString& text) {
      text.checkAllocation(status);
      own.setCoercedValue(text, status);
    };
    const tCIWString connector = ofModule(connectorName);
    // A module that names no connector gets the accessory's name in its place. The entry name
    // further down is taken over untranslated.
    connectorName.setAllValues(connector.empty() ? tCIWString(accessory->name) : connector, status);
    set(positive, translatePin(ofModule(positive)));
    set(entryName, ofModule(entryName));
    // Position 0 means that the name begins with the prefix, in any letter case. Such a ground
    // belongs to a channel number and not to a pin, and so needs the other translation.
    const tCIWString negativePin = ofModule(negative);
    set(negative, findInName(negativePin, kGroundPrefix) == 0 ? translateGround(negativePin) : translatePin(negativePin));
    areNamesBuilt = !status.isFatal();
  }

  tCIWString translatePin(const tCIWString& pinNumber) const {  // empty: the accessory has no terminal for it
    if (accessory->pins.empty()) return pinNumber;
    // The module gives its pins as text, while the table is searched by number: "68" looks for key
    // 68. The search depends on the ascending order of pins.
    const tAccessoryPin* pin = findSortedRecord(accessory->pins, wideToU32(pinNumber.c_str(), nullptr));
    return pin ? pin->terminal : u"";
  }
  tCIWString translateGround(const tCIWString& ground) const {  // the accessory may know the ground pin next to the channel
    // Skipping the prefix without a test is right only because buildNames has already found it at
    // the start.
    const u32 channel = wideToU32(ground.c_str() + kGroundPrefix.size(), nullptr);
    // With ground pins {24, 29, 32}, "AIGND/2" becomes "32", while "AIGND/5" lies beyond the list
    // and stays as it is. The result doesn't go through translatePin again.
    return channel < accessory->groundPins.size() ? tCIWString(formatWide("%d", accessory->groundPins[channel])) : ground;
  }

  static constexpr std::u16string_view kGroundPrefix = u"AIGND/";  // before the number of a channel
  const tAccessoryDescriptor* accessory;                           // null: unknown, and the names stay empty
  tAttribute<tCIWString> positive{kWiringPositiveTerminal}, negative{kWiringNegativeTerminal}, entryName{kWiringEntryName},
      connectorName{kWiringConnectorName};
  bool areNamesBuilt = false;
};

// A terminal block, cable adapter or kind of plug: it only renames where the wires go.
class tConnectionDeviceExpert : public tAccessoryDeviceExpert {
 public:
  void setParentExpert(iDeviceExpert* newParent, tStatus2& status) override {
    // The base class has to store the parent first, because the next line asks it for the module's
    // product. makeChannel later needs that product to find the descriptor.
    tAccessoryDeviceExpert::setParentExpert(newParent, status);
    const iCapsProvider* module = parent ? queryInterface<iCapsProvider>(*parent, status) : nullptr;
    if (module)
      identity.product = module->getCaps();
    else
      status.setCode(kStatusNoInterface, "kvovru");
  }
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override {
    // The same interface that setParentExpert looks for in its own parent, so one connection can
    // stand below another.
    return !status.isFatal() && wanted == nKVVUX100::classOf<iCapsProvider>() ? this : nullptr;
  }
  using tAccessoryDeviceExpert::queryDeviceAttributePtr;
  // The name is dropped, so the parent gets the question through its overload without one; the
  // base class would have passed the name on.
  iAttribute* queryDeviceAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryDeviceAttributePtr(id, status); }

 private:
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration&, iChannelExpert* parentChannel,
                              tStatus2& status) override {
    // Here the storage object is the accessory itself, not a connection with two sides, so the
    // number is read from it directly.
    const u32 accessoryNumber = getStorageObjectU32(storageObject, nKVZODCF100::kPropertyProductNumber, status);
    return addChannel<tConnectionChannelExpert>(status, name, parentChannel, accessoryNumber, identity.product);
  }
};
}
KV_REGISTER_CLASS(nKVOVX100::tConnectionDeviceExpert);

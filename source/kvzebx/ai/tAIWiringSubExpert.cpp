/*
 * Fills the string attributes that tell a user which terminals a channel is to be wired to.
 * createWiringTerminalNames() empties the names and then runs a tNameBuilder, which lives for that
 * one call, chooses a naming scheme by the module's connector and writes what it finds as coerced
 * values. Most schemes look pins up by keys derived from the channel's multiplexer codes, so those
 * codes, and for one model the chosen range too, have to be settled first. queryAttributePtr()
 * hides the names that the module can have no use for.
 */
#include "tAIWiringSubExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "capabilityLookups.h"
#include "codeTable.h"
#include "tTVRQ632Enums.h"
#include "usageTypes.h"

namespace nKVOVX100 {
namespace {
constexpr std::string_view kBridgeConnector = "KV-Q651", kMeterConnector = "Quillo", kRingLugConnector = "DoubleRingLug",
                           kDSubConnector = "37PinDSub";
constexpr i32 kFrontEndsThatFeedByTheInput[] = {4, 13};  // a sensor with three wires gets its current through the positive input's pin

// A module's pins are found by the codes of its inputs. A channel's other pins have keys at fixed distances from its positive input.
constexpr u32 kNoKey = kAllOnes, kFirstExcitationKeys = 400, kSecondExcitationKeys = 420, kExcitationKeyCount = 20, kSenseKeys = 446;
// kNoKey marks a pin that the channel does not have. As the default of each member, it lets the
// rows of kQ632Pins leave out trailing distances.
struct tKeys {
  u32 positive = kNoKey, negative = kNoKey, firstExcitation = kNoKey, secondExcitation = kNoKey, sense = kNoKey;
};

// The "KV Q632" uses its pins in another way for each kind of measurement.
struct tModePins {
  std::initializer_list<i32> modes;
  tKeys distances;
};
// The distances stand in the order of tKeys. In the first row {0, 8} puts input 2 on keys 2 and 10
// without excitation; in the second {400, 8} puts its positive terminal on key 402 and its
// negative one on 10.
constexpr tModePins kQ632Pins[] = {{{0, 1, 2, 4, 10}, {0, 8}},
                                   {{5}, {400, 8}},
                                   {{6, 7, 11, 12, 19, 20}, {0, 440, 400, 8}},
                                   {{8, 9, 15, 16}, {kNoKey, kNoKey, 400, 8}},
                                   {{13, 14}, {kNoKey, 440, 400, 8}},
                                   {{17}, {0, kNoKey, 400, 8}}};
// By the values of kStrainGageBridgeType.
constexpr tCodeRow<const char16_t*> kGageDiagrams[] = {{u"Strain Gage Full Bridge 2 NoSC", 10184},     {u"Strain Gage Full Bridge 3 NoSC", 10185},
                                                       {u"Strain Gage Half Bridge 1 NoSC", 10188},     {u"Strain Gage Half Bridge 2 NoSC", 10189},
                                                       {u"Strain Gage Quarter Bridge 1 NoQBC", 10271}, {u"Strain Gage Quarter Bridge 2 NoSC", 10272}};
constexpr tCodeRow<const char16_t*> kBridgeDiagrams[] = {{u"Full Bridge NoSC", kFullBridge},
                                                         {u"Half Bridge NoSC", kHalfBridge},
                                                         {u"Quarter Bridge NoQBC", kQuarterBridge}};

// Names the terminals to which a channel is wired, by the kind of connector. A name for which the module lacks the pin, or the channel the
// attribute, stays empty.
class tNameBuilder {
 public:
  tNameBuilder(const tProductDescriptor& product, const tAIWiringSubExpert::tChannel& channel, iAttributeProvider& options, iAttributeProvider& names,
               tStatus2& status)
      : product(product), channel(channel), options(options), names(names), status(status), keys{channel.codes.positive, channel.codes.negative} {
    // Input 3 has its excitation pins at keys 403 and 423. From input 20 on, the first key would
    // run into the second series (20 + 400 = 420, which belongs to input 0), so such inputs get
    // none.
    if (keys.positive >= kExcitationKeyCount) return;
    keys.firstExcitation = keys.positive + kFirstExcitationKeys;
    keys.secondExcitation = keys.positive + kSecondExcitationKeys;
  }

  void build() {
    const std::string_view connector = product.channels->connector;
    if (connector == kBridgeConnector)
      nameBridgeTerminals();
    else if (connector == kMeterConnector)
      nameMeterJacks();
    else if (connector == kRingLugConnector)
      nameRingLugs();
    else if (!product.channels->pins.empty())
      nameByPinNumbers();
  }

 private:
  const tPinRecord* findPin(u32 key) const { return findSortedRecord(product.channels->pins, static_cast<i32>(key)); }
  bool isModel(std::string_view model) const { return model == product.model; }
  template <class K>
  i32 getRequested(tAttributeKey<K> key) {  // 0: no such attribute
    const tAttribute<i32>* attribute = attributeOf(options, key, status);
    return attribute ? attribute->getRequestedValue() : 0;
  }
  template <class K>
  bool hasValue(tAttributeKey<K> key, i32 value) {
    // Reads the value in effect, which can add an error to the status, where getRequested() takes
    // just what was asked for. A missing attribute matches no value.
    tAttribute<i32>* attribute = attributeOf(options, key, status);
    return attribute && attribute->getValue(status) == value;
  }
  void set(tAttributeKey<tCIWString> key, const tCIWString& name) {
    name.checkAllocation(status);
    if (auto* attribute = needAttribute(names, key, status)) attribute->setCoercedValue(name, status);
  }
  void setPinNumber(tAttributeKey<tCIWString> key, u32 pinKey) {
    // Without a pin nothing is written, and the name keeps the empty string that
    // createWiringTerminalNames() gave it.
    if (const tPinRecord* pin = findPin(pinKey)) set(key, formatWide("%u", pin->pin));
  }

  void nameByPinNumbers() {
    const i32 frontEndKind = product.analogInput->frontEnd->kind;
    const bool hasThreeWires = getRequested(kResistanceConfiguration) == 3;
    // Moves the input's key over to the excitation: for input 2, firstExcitation becomes 2 instead
    // of 402, and positive becomes kNoKey. The code below then finds no positive pin.
    if (hasThreeWires && std::ranges::count(kFrontEndsThatFeedByTheInput, frontEndKind) != 0)
      keys.firstExcitation = std::exchange(keys.positive, kNoKey);
    else if (isModel("KV Q632"))
      followQ632Mode();
    else if (product.analogInput->model == kModelWithSensePins)
      keys.sense = keys.positive + kSenseKeys;

    const tPinRecord* positive = findPin(keys.positive);
    setPinNumber(kWiringPositiveTerminal, keys.positive);
    // A grounded negative side is named after the input, as in "AIGND/2". Without a positive pin
    // this holds for three wires on one model, and the number is then read from firstExcitation,
    // where the exchange above puts it.
    if (positive ? keys.negative == kAnalogGroundCode : hasThreeWires && isModel("KV Q623")) {
      set(kWiringNegativeTerminal, formatWide("AIGND/%d", static_cast<i32>(positive ? keys.positive : keys.firstExcitation)));
    } else if (const tPinRecord* negative = findPin(keys.negative)) {
      setPinNumber(kWiringNegativeTerminal, keys.negative);
      set(kWiringEntryName, negative->name);
    }
    // Comes after the negative pin's name, so that the positive one replaces it where both exist.
    if (positive) set(kWiringEntryName, positive->name);

    // Whatever is not kVoltage, a missing attribute included, goes to the names for current
    // excitation.
    const bool isVoltage = getRequested(kExcitationVoltageOrCurrent) == kVoltage;
    setPinNumber(isVoltage ? kWiringFirstVoltageExcitation : kWiringFirstCurrentExcitation, keys.firstExcitation);
    setPinNumber(isVoltage ? kWiringSecondVoltageExcitation : kWiringSecondCurrentExcitation, keys.secondExcitation);
    setPinNumber(kWiringSenseTerminal, keys.sense);
    if (product.analogInput->model == kModelWithSupplyPins && product.channels->connector == kDSubConnector) nameSupply(u"10", u"29");
  }

  void followQ632Mode() {
    // Discards the keys from the constructor, whose fixed distances do not hold for this model. A
    // cold junction leaves with all of them empty and so gets no pin names.
    keys = {};
    if (channel.measurement.kind == tMeasurementClass::kColdJunction) return;
    const i32 usageType = getUsageType(channel.measurement.usage, status).usageType;
    tStatus2 noMode;  // such a channel has no pins; its verify tells why
    // The mode depends on the ends of the chosen range, so the range has to be computed before the
    // names are built.
    const i32 mode = nKVOVP100::tTVRQ632Enums::getModeCode(usageType, channel.range.minimum.toF64(), channel.range.maximum.toF64(),
                                                           getRequested(kResistanceConfiguration), getRequested(kBridgeConfiguration), noMode);
    // kNoKey has to pass through unchanged: added to the input's code, it would wrap round to a
    // number that could be the key of a real pin.
    const auto keyAt = [&](u32 distance) { return distance == kNoKey ? kNoKey : channel.codes.positive + distance; };
    for (const auto& [modes, at] : kQ632Pins)
      if (std::ranges::count(modes, mode) != 0)
        keys = {keyAt(at.positive), keyAt(at.negative), keyAt(at.firstExcitation), keyAt(at.secondExcitation)};

    if (channel.measurement.kind != tMeasurementClass::kBridge) return;
    const bool isGage = usageType == kStrainGage;
    const i32 type = isGage ? getRequested(kStrainGageBridgeType) : getRequested(kBridgeConfiguration);
    // The two tables differ in length and so in type; the explicit span gives both branches of the
    // conditional one type. A bridge type that is in neither row set leaves the diagram's name
    // empty.
    for (const auto& diagram : isGage ? std::span<const tCodeRow<const char16_t*>>(kGageDiagrams) : kBridgeDiagrams)
      if (diagram.code == type) set(kWiringDiagram, diagram.value);
  }

  void nameBridgeTerminals() {
    // Stands before the search for the pin, as the supply terminals belong to the module and are
    // named even if the input has no pin.
    nameSupply(u"EX+", u"EX-");
    const tPinRecord* positive = findPin(keys.positive);
    if (!positive) return;
    set(kWiringEntryName, positive->name);
    // A quarter bridge is described by terminal labels, for input 3 "CH3/IN+", "CH3/QTR" and
    // "CH3/EX+". The early return keeps the pin numbers below from overwriting them.
    if (hasValue(kBridgeConfiguration, kQuarterBridge)) {
      set(kWiringPositiveTerminal, formatWide("CH%u/IN+", keys.positive));
      set(kWiringSenseTerminal, formatWide("CH%u/QTR", keys.positive));
      set(kWiringFirstVoltageExcitation, formatWide("CH%u/EX+", keys.positive));
      set(kWiringConnectorName, u"KV-Q651_qtr");
      return;
    }
    const auto setChannelPin = [&](tAttributeKey<tCIWString> key, u32 pinKey) {
      // Channel and pin number together make the name: pin 4 of input 0 becomes "CH0/4".
      if (const tPinRecord* pin = findPin(pinKey)) set(key, formatWide("CH%u/%u", keys.positive, pin->pin));
    };
    setChannelPin(kWiringPositiveTerminal, keys.positive);
    setChannelPin(kWiringNegativeTerminal, keys.negative);
    setChannelPin(kWiringFirstVoltageExcitation, keys.firstExcitation);
    setChannelPin(kWiringSecondVoltageExcitation, keys.secondExcitation);
  }

  void nameSupply(const char16_t* positive, const char16_t* negative) {
    // The supply terminals are named just for an external source; a channel without that attribute
    // counts as not external.
    if (!hasValue(kExcitationSource, kExternal)) return;
    set(kWiringPositiveSupply, positive);
    set(kWiringNegativeSupply, negative);
  }

  void nameMeterJacks() {
    constexpr std::u16string_view kVoltageJack = u"DMM VHI";
    constexpr u32 kCurrentJackKey = 5;
    const tPinRecord* positive = findPin(keys.positive);
    if (!positive) return;
    // A current measurement whose input leads to the voltage jack is sent to the pin with key 5
    // instead. That pin may be missing, so the pointer is tested again before its name is read.
    if (positive->name == kVoltageJack && channel.measurement.kind == tMeasurementClass::kCurrent) positive = findPin(kCurrentJackKey);
    if (positive) set(kWiringPositiveTerminal, positive->name);
    if (const tPinRecord* negative = findPin(keys.negative)) set(kWiringNegativeTerminal, negative->name);
    set(kWiringConnectorName, toWide(kMeterConnector));
  }

  void nameRingLugs() {
    static constexpr tCodeRow<const char16_t*> kLugs[] = {{u"AI+", 0}, {u"AI-", 1}};
    // Here the pin field is no number to print but a code for the lug: 0 gives "AI+" and 1 gives
    // "AI-". For other codes valueOf() is handed the status to report.
    for (const auto& [key, pinKey] : {std::pair(kWiringPositiveTerminal, keys.positive), std::pair(kWiringNegativeTerminal, keys.negative)})
      if (const tPinRecord* pin = findPin(pinKey)) set(key, valueOf(kLugs, static_cast<i32>(pin->pin), kStatusNotSupportedValue, status));
  }

  // References to the caller's objects, so a builder must not outlive the call that made it.
  const tProductDescriptor& product;
  const tAIWiringSubExpert::tChannel& channel;
  iAttributeProvider &options, &names;
  tStatus2& status;
  tKeys keys;
};
}

bool tAIWiringSubExpert::isWiringAttribute(u32 id) { return kAIWiringSubExpertAttributeHash.lookup(id) != kAllOnes; }

void tAIWiringSubExpert::initialize(nKVVIQ200::iAttributeOwner* owner, const tProductDescriptor& newProduct, tStatus2& status) {
  product = &newProduct;
  attributes.initialize(owner, kAIWiringSubExpertAttributeHash, status);
  // Pairs each attribute with the key at the same index, so `names` must not have more elements
  // than the hash has keys.
  for (std::size_t i = 0; i < names.size(); ++i) {
    names[i].setID(kAIWiringSubExpertAttributeHash.getKeys()[i]);
    attributes.addAttribute(names[i], status);
  }
}

void tAIWiringSubExpert::createWiringTerminalNames(const tChannel& channel, iAttributeProvider& channelAttributes, tStatus2& status) {
  for (auto& name : names) name.setAllValues({}, status);  // a failed attempt may have left some
  if (status.isFatal()) return;
  tNameBuilder(*product, channel, channelAttributes, attributes, status).build();
  // False if a step of the build left a fatal status, even though some names may already be set by
  // then.
  isBuilt = !status.isFatal();
}

iAttribute* tAIWiringSubExpert::queryAttributePtr(u32 id, tStatus2& status) {
  const tBridgeRecord* bridge = product->analogInput->frontEnd->bridge;
  const std::string_view connector = product->channels->connector;
  // A sense terminal needs a front end with a bridge that does not measure the resistance of a
  // quarter bridge.
  const bool hasSense = bridge && !bridge->measuresQuarterBridgeResistance;
  const bool hasSupply =
      connector == kBridgeConnector || (product->analogInput->model == kModelWithSupplyPins && connector.find(kDSubConnector) != connector.npos);
  // The sense name depends on hasSense, the two supply names on hasSupply, and other ids go
  // straight to the lookup. An id that is held back gives null without an error being set here.
  const bool isOffered = id == kWiringSenseTerminal ? hasSense : id == kWiringPositiveSupply || id == kWiringNegativeSupply ? hasSupply : true;
  return isOffered ? attributes.getAttributePtr(id, status) : nullptr;
}
}

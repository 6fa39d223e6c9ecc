/*
 * Reads and writes the supply of the sensors on a module's channels by requests that each run in a
 * runtime of their own. A read or write of an attribute first goes through `findChannel`, which
 * turns the channel's name into the expert's index, and then sends one or two requests through
 * `request`. Voltage and kind travel as one pair, a code and the index of an expert's entry, so
 * changing either half means reading the pair and writing it back. `initialize` has to come first,
 * because it stores the host, device and product that the requests use.
 */
#include "tOrvelWritableDeviceAttributes.h"
#include "analogInputSettings.h"
#include "capabilityLookups.h"
#include "codeTable.h"
#include "errorCodes.h"
#include "tControlTarget.h"
#include "tRuntimeHolder.h"
#include "tSettingsManager.h"

namespace nKVOVR100 {
using nKVJOK100::iValue, nKVJOK100::tValue;

enum tSensorRequest : u32 { kReadEnable = 1400, kWriteEnable, kReadSupply, kWriteSupply };
constexpr tCodeRow<i32> kKinds[] = {{kDC, 3}, {kACAndDC, 4}, {kAC, 5}};

void tOrvelWritableDeviceAttributes::initialize(const tNString& newHostName, const tGUID& newDevice, const tProductDescriptor& newProduct,
                                                tStatus2& status) {
  hostName = newHostName;
  hostName.checkAllocation(status);
  device = newDevice;
  // Kept as a pointer, so the descriptor has to outlive this object. It is set before the early
  // return: a product without powered sensors is no error here, but leaves `sensors` empty, and
  // `findChannel` then refuses the attributes.
  product = &newProduct;
  if (!product->poweredSensors || !*product->poweredSensors->expertData) return;
  sensors.select(
      product->poweredSensors->expertData, [&](auto& data, tStatus2& own) { data.initialize(product, own); }, status);
}

// The checks build on each other: `product` may still be null before `initialize`, but then
// `sensors` is empty too and the first check has made the status fatal. The 0 returned on failure
// means nothing by itself; callers must test the status.
u32 tOrvelWritableDeviceAttributes::findChannel(u32 attributeID, const tCIWString& name, tStatus2& status) const {
  const u32 known[] = {kPoweredSensorValue, kPoweredSensorEnable, kPoweredSensorUnits};
  if (!sensors.get() || std::ranges::count(known, attributeID) == 0) status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  if (!status.isFatal() && !product->channels) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return 0;
  for (const auto list : {&tChannelTable::analogInputs, &tChannelTable::analogOutputs, &tChannelTable::lines, &tChannelTable::counters})
    if (const tChannelRecord* channel = findNamedRecord(product->channels->*list, name, status))
      return sensors.get()->getChannelIndex(*channel, status);
  status.setCode(kStatusNotSupportedValue, "kvovru");
  return 0;
}

template <class... T>
void tOrvelWritableDeviceAttributes::request(u32 code, const std::tuple<T...>& fields, std::span<u8> answer, tStatus2& status) const {
  constexpr i32 kSensorDoesNotAnswer = -201288;
  constexpr u32 kSensorEnvironment = 10;  // the second word of the environment's ID
  tRuntimeHolder runtime(hostName, status);
  tSettingsManager<tAIPoweredSensorSettings> settings;
  settings.initialize(runtime.getHost(), device, {product->poweredSensors->supervisor, kPoweredSensorKind, 0, kInKernel, kSensorEnvironment}, status);
  // Follows the request and not the value: switching a sensor off is a kWriteEnable with 0 and
  // still sets this.
  settings.getSettings().isPowered = code == kWriteEnable || code == kWriteSupply;
  settings.commit(status, kUpdateFlagClear);
  runtime.start(status);
  if (status.isFatal()) return;
  tControlTarget(runtime.getRuntime(), settings.getPrimitiveID()).ask(code, fields, answer, status);
  if (status == kErrorNotKnownBeforeReserve) status.clear().setCode(kSensorDoesNotAnswer, "kvovru");
  runtime.stop(status);
}

tOrvelWritableDeviceAttributes::tSupply tOrvelWritableDeviceAttributes::readSupply(u32 channel, tStatus2& status) const {
  struct {
    u32 code = 0, entryIndex = 0;
  } answer;
  // The answer lands in the struct byte for byte, so its two words, 8 bytes, must keep this order:
  // code, then entry index.
  request(kReadSupply, std::tuple(channel), {reinterpret_cast<u8*>(&answer), sizeof(answer)}, status);
  const tPoweredSensorEntry entry = sensors.get()->getEntry(answer.entryIndex, status);
  return {sensors.get()->getVoltage(answer.code, entry, status), valueOf(kKinds, static_cast<i32>(entry.kind), kStatusNotSupportedValue, status)};
}
// The reverse of `readSupply`: the expert picks an entry for the voltage and kind, and its code
// goes out before its index, as they come in.
void tOrvelWritableDeviceAttributes::writeSupply(u32 channel, tSupply supply, tStatus2& status) const {
  tPoweredSensorEntry entry;
  sensors.get()->selectEntry(supply.voltage, supply.kind, entry, status);
  const u32 entryIndex = sensors.get()->getEntryIndex(entry, status);
  request(kWriteSupply, std::tuple(channel, entry.code, entryIndex), {}, status);
}

void tOrvelWritableDeviceAttributes::getAttribute(u32 attributeID, const tCIWString& channelName, iValue& receiver, tStatus2& status) {
  const u32 channel = findChannel(attributeID, channelName, status);
  if (status.isFatal()) return;
  if (attributeID == kPoweredSensorEnable) {
    u8 isEnabled = 0;
    request(kReadEnable, std::tuple(channel), {&isEnabled, 1}, status);
    if (!status.isFatal()) receiver.assign(tValue<u32>(isEnabled), status);
    return;
  }
  const tSupply supply = readSupply(channel, status);
  if (status.isFatal()) return;
  if (attributeID == kPoweredSensorValue)
    receiver.assign(tValue<f64>(supply.voltage), status);
  else
    receiver.assign(tValue<i32>(supply.kind), status);
}

void tOrvelWritableDeviceAttributes::setAttribute(u32 attributeID, const tCIWString& channelName, const iValue& value, tStatus2& status) {
  const u32 channel = findChannel(attributeID, channelName, status);
  if (status.isFatal()) return;
  if (attributeID == kPoweredSensorEnable) {
    const tValue<u32> isEnabled(value, status);
    request(kWriteEnable, std::tuple(channel, static_cast<u8>(isEnabled.get())), {}, status);
    return;
  }
  const bool isVoltage = attributeID == kPoweredSensorValue;  // the other half stays as it is
  tValue<f64> voltage;
  tValue<i32> kind;
  (isVoltage ? static_cast<iValue&>(voltage) : kind).assign(value, status);
  // With 5 V and kDC in force, setting the voltage to 10 reads {5, kDC} and passes {10, kDC} on.
  // This takes two runtimes, one to read and one to write.
  tSupply supply = readSupply(channel, status);
  if (isVoltage)
    supply.voltage = voltage.get();
  else
    supply.kind = kind.get();
  writeSupply(channel, supply, status);
}

void tOrvelWritableDeviceAttributes::resetAttribute(u32 attributeID, const tCIWString& channel, tStatus2& status) {
  if (attributeID == kPoweredSensorEnable)
    setAttribute(attributeID, channel, tValue<u32>(0), status);
  else
    status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
}
}

/*
 * Gives input channels their default attribute values and the values allowed, from constant
 * tables. applyDefaults seeks the row of kChannelRows that fits the channel's record in kind,
 * sensor and sensor class, and hands the row's table on to the general applyDefaults. Tables can
 * contain others, so the kinds share kInput. A cold-junction channel's row also names a class,
 * defined and registered at the end, which applies a table of its own.
 */
#include "tDefault.h"
#include "kvvux/tClass.h"
#include "errorCodes.h"
#include "tProductDescriptor.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
namespace {
// What the kinds of inputs share; the parameters are what differs. Apart from kInput6168, each
// entry allows its default and nothing else. The values are template arguments because kOnly and
// kOnlyText need them at compile time.
template <i32 tConfiguration, i32 tSensorType, i32 tCapability, tLiteral tSensorClass, tLiteral tSensor, f64 tSensorValue>
constexpr tDefault kInput[] = {
    {kTerminalConfiguration, tConfiguration, kOnly<tConfiguration>},
    {kCJCSensorType, tSensorType, kOnly<tSensorType>},
    {kSensorClass, tSensorClass.text, kOnlyText<tSensorClass>},
    {kCoupling, kDC, kOnly<kDC>},
    {kCJCCapability, tCapability, kOnly<tCapability>},
    {kColdJunctionChannel, tSensor.text, kOnlyText<tSensor>},
    {kSensorValue, tSensorValue, kOnly<tSensorValue>},
    {kInput6168, 1.0, kAnyNumber},
};
constexpr const auto& kPlainInput = kInput<kDifferential, 10442, 11456, u"", u"", 0.0>;

constexpr tDefault kVoltageInput[] = {{kInputUsage, kVoltage, kOneOf<kVoltage, kCurrent>}, {kPlainInput}};
constexpr tDefault kBridgeInput[] = {
    {kInputUsage, kStrainGage, kOneOf<kVoltageWithExcitation, kBridge, kForceBridge, kPressureBridge, kStrainGage, kTorqueBridge>},
    {kPlainInput},
};
// For example, kThermocoupleInput<u"_cjtemp0", 0.05> sets kColdJunctionChannel to "_cjtemp0" and
// kSensorValue to 0.05, with no other choice for either.
template <tLiteral tSensor, f64 tSensorValue>
constexpr tDefault kThermocoupleInput[] = {
    {kInputUsage, kThermocouple, kOneOf<kThermocouple, kVoltage>},
    {kInput<kDifferential, 10442, 11458, u"", tSensor, tSensorValue>},
};
// The sensor class is the name of the class at the end of this file.
constexpr tDefault kColdJunction[] = {
    {kInputUsage, kVoltage, kOneOf<kBuiltInSensor, kThermistor, kVoltage>},
    {kInput<kReferenced, 10444, 11456, u"nKVOVX100::nOVP4420CJTempSensor::tSensorChannelARI", u"", 0.0>},
};

struct tChannelRow {  // the channels that it is for, and what they get
  tChannelDefaults kind;
  std::span<const tDefault> defaults;
  tChannelSensor sensor = {u"", 0};
  const char* sensorClass = "";
};
// Uses the same sensor and value for the table and for the row's key, so that the two can't drift
// apart.
template <tLiteral tSensor, f64 tValue>
constexpr tChannelRow kThermocoupleRow{tChannelDefaults::kP4420Input, kThermocoupleInput<tSensor, tValue>, {tSensor.text, tValue}};
// The thermocouple rows are of one kind and differ just in sensor and value, so a new pair needs a
// row of its own. kInternalInput has an empty table: such a channel is known but gets no defaults,
// whereas one without a row is an error.
constexpr tChannelRow kChannelRows[] = {
    {tChannelDefaults::kP4410Input, kVoltageInput},
    kThermocoupleRow<u"_cjtemp0", 0.05>,
    kThermocoupleRow<u"_cjtemp0", 0.069>,
    kThermocoupleRow<u"_cjtemp0", 0.163>,
    kThermocoupleRow<u"_cjtemp0", 0.296>,
    kThermocoupleRow<u"_cjtemp1", 0.08>,
    kThermocoupleRow<u"_cjtemp1", 0.136>,
    kThermocoupleRow<u"_cjtemp1", 0.232>,
    kThermocoupleRow<u"_cjtemp1", 0.368>,
    {tChannelDefaults::kP4450Input, kBridgeInput},
    {tChannelDefaults::kInternalInput, {}},
    {tChannelDefaults::kColdJunction, kColdJunction, {u"", 0}, "nKVOVX100::nOVP4420CJTempSensor::tSensorChannelARI"},
};

bool isFor(const tChannelRow& row, const tChannelRecord& channel) {
  // A record without a sensor counts as an empty name and 0, which is also what rows without a
  // sensor hold.
  const tChannelSensor sensor = channel.sensor ? *channel.sensor : tChannelSensor{u"", 0};
  // The texts are compared by content, through views, and the value exactly: 0.05 matches, 0.0501
  // finds no row.
  return row.kind == channel.defaults && std::u16string_view(row.sensor.channel) == sensor.channel && row.sensor.value == sensor.value &&
         std::string_view(row.sensorClass) == channel.sensorClass;
}

// The input limits accept any number; the other entries are pinned to their default, some by a
// range whose two ends are equal.
constexpr tDefault kColdJunctionThermistor[] = {
    {kThermistor6345, 0.00112869705, kBetween<0.00112869705, 0.00112869705, 12>},
    {kThermistor6347, 0.000234171935, kBetween<0.000234171935, 0.000234171935, 12>},
    {kThermistor6346, 8.75429173e-08, kBetween<8.75429173e-08, 8.75429173e-08, 14>},
    {kThermistor4193, 28000.0, kOnly<28000.0, 12>},
    {kExcitationVoltageOrCurrent, kVoltage, kOnly<kVoltage>},
    {kResistanceConfiguration, 3, kOnly<3>},
    {kExcitationSource, kExternal, kOnly<kExternal>},
    {kExcitationValue, 2.5, kOnly<2.5, 12>},
    {kExcitationActualValue, 2.5, kOnly<2.5, 12>},
    {kInputMinimum, 0.0, kAnyNumber},
    {kInputMaximum, 100.0, kAnyNumber},
    {kSensorValue, 0.0, kOnly<0.0, 12>},
};
}

void applyDefaults(const tChannelRecord& channel, iAttributeProvider& expert, tStatus2& status) {
  const auto* row = std::ranges::find_if(kChannelRows, [&](const tChannelRow& row) { return isFor(row, channel); });
  // Without a row no attribute is touched, and the caller learns of it from the status.
  if (row == std::end(kChannelRows))
    status.setCode(kErrorProductNotInTable, "kvovru");
  else
    applyDefaults(row->defaults, expert, status);
}
}

namespace nKVOVX100::nOVP4420CJTempSensor {
// Gives the channel of a cold-junction thermistor its defaults. The host makes it by the name in the accessory and product tables.
class tSensorChannelARI : public nKVVIQ200::iAttributeRangeInitializer {
 public:
  void initializeAttributeRanges(iAttributeProvider& provider, tStatus2& status) override {
    applyDefaults(kColdJunctionThermistor, provider, status);
  }
};
}
// kColdJunction and the last row of kChannelRows spell out this name as text, so a renamed class
// or namespace has to be changed there too.
KV_REGISTER_CLASS(nKVOVX100::nOVP4420CJTempSensor::tSensorChannelARI);

/*
 * Translates in both directions through two constant tables in which a code is simply the index of
 * its row. `rowOf` goes from code to host value by indexing, `placeOf` goes back by searching, and
 * the four public functions only pick the table and the types. Adding, removing or moving a row
 * therefore changes the meaning of the codes after it, and the enumeration has to change with it.
 */
#include "usageTypes.h"
#include <algorithm>
#include "errorCodes.h"

namespace nKVHARLEK_1_0 {
namespace {
// Both in the order of the codes.
constexpr i32 kTerminalConfigurations[] = {kDifferential, kPseudodifferential, kReferenced, kNonreferenced};
// clang-format off
constexpr tUsageType kUsageTypes[] = {
    {kAnalogInput, kCurrent}, {kAnalogInput, kCurrentACRMS}, {kAnalogInput, kResistance}, {kAnalogInput, kStrainGage},
    {kAnalogInput, kBuiltInSensor}, {kAnalogInput, kRTD}, {kAnalogInput, kThermistor}, {kAnalogInput, kThermocouple}, {kAnalogInput, kVoltage},
    {kAnalogInput, kVoltageACRMS}, {kAnalogInput, kVoltageWithExcitation}, {kAnalogInput, kMicrophone}, {kAnalogInput, kAccelerometer},
    {kAnalogInput, kEddyCurrentProbe}, {kAnalogInput, kForceBridge}, {kAnalogInput, kForceIEPE}, {kAnalogInput, kPressureBridge},
    {kAnalogInput, kTorqueBridge}, {kAnalogInput, kBridge}, {kAnalogInput, kVelocityIEPE},
    {kAnalogOutput, kCurrent}, {kAnalogOutput, kVoltage},
    {kCounterInput, kCountEdges}, {kCounterInput, kDutyCycle}, {kCounterInput, kFrequency}, {kCounterInput, kPeriod}, {kCounterInput, kPulseWidth},
    {kCounterInput, kSemiPeriod}, {kCounterInput, kTwoEdgeSeparation}, {kCounterInput, kPulseFrequencyInput}, {kCounterInput, kPulseTimeInput},
    {kCounterInput, kPulseTicksInput}, {kCounterInput, kAngularPosition}, {kCounterInput, kLinearPosition}, {kCounterInput, kAngularVelocity},
    {kCounterInput, kLinearVelocity},
    {kCounterOutput, kKeyingFrequency}, {kCounterOutput, kKeyingTicks}, {kCounterOutput, kKeyingTime}, {kCounterOutput, kPulseOutputFrequency},
    {kCounterOutput, kPulseOutputTicks}, {kCounterOutput, kPulseOutputTime},
    {kDigitalInput, kLineInput}, {kDigitalOutput, kLineOutput}};
// clang-format on
static_assert(std::size(kUsageTypes) == static_cast<std::size_t>(tUsage::kNone));

// Gives a value-initialized `T`, thus zeros, after any fatal status, even one that was there
// before the call and with a valid code.
template <class T, std::size_t n, class tCode>
T rowOf(const T (&rows)[n], tCode code, tStatus2& status) {
  // A negative code turns into a huge unsigned number, so the one comparison below catches both
  // ends.
  const auto place = static_cast<std::size_t>(code);
  if (place >= n) status.setCode(kErrorCodeOutOfRange, "kvovru");
  return status.isFatal() ? T() : rows[place];
}

// `tCode` stands first because it appears only in the return type: callers name it and the rest is
// deduced. `kReferenced`, for example, is found in row 2 and gives the `tWiring` with value 2.
template <class tCode, class T, std::size_t n>
tCode placeOf(const T (&rows)[n], const T& wanted, tStatus2& status) {
  // Usage types compare by both fields, which keeps `kVoltage` of an input (row 8) apart from
  // `kVoltage` of an output (row 21).
  const T* found = std::ranges::find(rows, wanted);
  if (found == std::end(rows)) status.setCode(kErrorCodeOutOfRange, "kvovru");
  return status.isFatal() ? tCode::kNone : static_cast<tCode>(found - rows);
}
}

// `tUsage::kNone` equals the number of rows, so it lies just past the table and gives the error.
tUsageType getUsageType(tUsage usage, tStatus2& status) { return rowOf(kUsageTypes, usage, status); }
tUsage findUsage(const tUsageType& type, tStatus2& status) { return placeOf<tUsage>(kUsageTypes, type, status); }

i32 getTerminalConfiguration(tWiring wiring, tStatus2& status) { return rowOf(kTerminalConfigurations, wiring, status); }
tWiring findWiring(i32 terminalConfiguration, tStatus2& status) { return placeOf<tWiring>(kTerminalConfigurations, terminalConfiguration, status); }
}

#pragma once
#include "names.h"
#include "tScaledDecimal.h"

namespace nKVHARLEK_1_0 {
// Codes that records, constraints and module programs share.
enum class tUsage : u32 {  // what a channel can measure or put out
  kCurrent,
  kCurrentACRMS,
  kResistance,
  kStrainGage,
  kBuiltInSensor,
  kRTD,
  kThermistor,
  kThermocouple,
  kVoltage,
  kVoltageACRMS,
  kVoltageWithExcitation,
  kMicrophone,
  kAccelerometer,
  kEddyCurrentProbe,
  kForceBridge,
  kForceIEPE,
  kPressureBridge,
  kTorqueBridge,
  kBridge,
  kVelocityIEPE,
  kOutputCurrent,
  kOutputVoltage,
  kCountEdges,
  kDutyCycle,
  kFrequency,
  kPeriod,
  kPulseWidth,
  kSemiPeriod,
  kTwoEdgeSeparation,
  kPulseFrequencyInput,
  kPulseTimeInput,
  kPulseTicksInput,
  kAngularPosition,
  kLinearPosition,
  kAngularVelocity,
  kLinearVelocity,
  kKeyingFrequency,
  kKeyingTicks,
  kKeyingTime,
  kPulseOutputFrequency,
  kPulseOutputTicks,
  kPulseOutputTime,
  kLineInput,
  kLineOutput,
  kNone
};
enum class tWiring : u32 { kDifferential, kPseudodifferential, kReferenced, kNonreferenced, kInternal, kNone };
enum class tBridge : u32 { kFull, kHalf, kQuarter, kNoBridge, kNone };

enum class tChannelKind : i32 { kCounter = 1, kAnalogInput, kSegmentChannel, kLine };  // segment channel: see segmentChannels
enum class tChannelClass : u32 { kUser, kColdJunction, kInternal };
enum class tChannelDefaults : u32 { kInternalInput, kP4410Input, kP4420Input, kP4450Input, kColdJunction };  // beside those of the product

struct tChannelSensor {  // the cold-junction channel that serves a thermocouple channel
  const char16_t* channel;
  f64 value;  // kSensorValue
};
struct tChannelRecord {
  const char16_t* name = u"";
  tChannelKind kind = tChannelKind::kAnalogInput;
  tChannelClass channelClass = tChannelClass::kUser;
  u32 positiveInput = 0;              // multiplexer code; also the number of a counter or an output
  u32 negativeInput = kAllOnes;       // all ones: by the terminal configuration
  u32 nonreferencedInput = kAllOnes;  // negative input of that configuration; all ones: none
  std::span<const tWiring> wirings;
  std::span<const tUsage> usages;
  bool couplesDC = false, couplesAC = false, couplesGround = false;
  bool isStatus = false;  // tells the state of the module's counters
  const char* expert = "";
  tChannelDefaults defaults = tChannelDefaults::kInternalInput;
  const tChannelSensor* sensor = nullptr;
  const char* sensorClass = "";                // gives a sensor's attributes their ranges
  const char16_t* chassisChannel = nullptr;    // carries the samples of a module's channel
  const char16_t* segmentChannels[2] = {};     // the same where it depends on the segment
  u32 port = 0, line = 0;                      // of lines; a group has those of its first
  u32 lineCount = 0;                           // 0: a single line
  std::span<const char16_t* const> lineNames;  // of a group
  const char* alias = nullptr;
  bool isSpecialLine = false;  // not counted in names like "line3"
};
struct tPinRecord {  // a module's pin by the input code
  i32 key;
  const char16_t* name;
  u32 pin;
};
struct tChannelTable {
  const char* routableRegistrar = "";  // tells the host the product's routes
  std::span<const tChannelRecord> analogInputs, moreAnalogInputs, coldJunctions, analogOutputs, lines, counters;
  std::span<const tChannelRecord> segmentChannels;
  std::span<const tPinRecord> pins;   // ascending keys
  const char* defaultAccessory = "";  // class of an accessory that every module has
  const char* connector = "";
  u32 connectorFamily = 0;
  bool findsAccessoryByConnector = false;
  bool hasReferenceInput = false;  // kAnalogGroundCode, the negative input of nonreferenced channels
  tUsage defaultUsage = tUsage::kNone;
};
}

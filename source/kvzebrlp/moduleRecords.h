#pragma once
#include "inputRecords.h"

namespace nKVHARLEK_1_0 {
// The processor of a module: what it runs, and how the host reaches it
struct tFirmwareRecord {
  const char* name;
  std::span<const u32> program;  // 18-bit instructions
  u32 address = 0;
  u32 instruction = 0;  // stands there when the program starts
};
struct tBusRecord {  // the module's serial bus
  u32 clockDivisor = 0;
  i32 chipSelect = 0, options = 0, mode = 0;
  u32 pins = 0;  // mask
};
struct tHighSpeedBusRecord {
  u32 clockDivisor = 0;
  u32 laneCode = 0;  // 0 to 3: one lane more
  u32 mode = 0, options = 0;
};
// How a module is driven from its slot: its program, its bus, and the supervisors of both. `tModuleProcessor` reads it.
struct tProcessorRecord {
  const char* firmware = "";
  const char* onDemandFirmware = nullptr;  // of digital modules; null: none
  const tBusRecord* bus = nullptr;
  const tHighSpeedBusRecord* highSpeedBus = nullptr;  // in place of the other
  u32 family = 0;                                     // 2, 4: has line filters; 8: has segment channels; 9: the program must know
  u32 kind = 0;                                       // getCartridgeKindCount
  u32 syncPortCount = 0;                              // a module with such ports shares its timebases
  std::span<const tChannelRecord> segmentChannels;
  u32 chassisProduct = 0;  // that carries the module
  const char* chassisModel = "";
  // supervisors
  const char *actionBit = "", *dataMemory = "", *fifo = "", *lineFilter = "", *miscellaneous = "", *processor = "", *serialBus = "";
  const char *fastBus = "", *timer = "", *channelLED = "", *batch = "";
};
struct tTEDSRecord {
  const char* firmware = "";
  const tBusRecord* bus = nullptr;  // null: no access to data sheets
  const char* supervisor = "";
};
struct tChannelLEDRecord {
  u32 channelCount = 0;
};
struct tPoweredSensorEntry {
  u32 kind = 0;  // 3 DC, 5 AC, 4 both
  tScaledDecimalRange voltage;
  f64 value = 0;  // V
  u32 code = 0;
};
struct tPoweredSensorRecord {
  const char *supervisor = "", *expertData = "";
  std::span<const tPoweredSensorEntry> entries;
};

// EEPROM and calibration
struct tChecksumRepair {  // early images whose wrong checksum is accepted
  u32 highestDeviceWord;
  u32 headerChecksum;
};
inline constexpr u32 kStoredEEPROM = 1;  // the kind whose image is kept in the configuration
struct tEEPROMRecord {
  const char *supervisor = "", *manager = "";
  u32 kind = 0;
  u32 size = 0;  // bytes
  const tChecksumRepair* checksumRepair = nullptr;
};
enum tConstantKindOfModule : u32 {  // those with a rule of their own
  kConstantsByMode = 2,
  kConstantsWithNeutral = 6,       // a fourth channel, "neutral"
  kConstantsWithSensors = 7,       // cold-junction sensors count as channels, from kFirstSensorChannel on
  kConstantsWithColdJunction = 11  // an offset for each sensor follows the pairs
};
inline constexpr u32 kFirstSensorChannel = 8;
enum tFieldType : u32 { kF32 = 1, kI16, kI24, kI32, kU16, kU24, kU32 };  // of constants in an EEPROM
struct tConstantFormat {                                                 // the types: tFieldType; 0: none
  u32 kind = 0;                                                          // tConstantKindOfModule, or any other
  bool isOffsetNegated = false;
  u32 gainType = 0, offsetType = 0, auxiliaryType = 0, extraType = 0;
  i32 gainExponent = 0, offsetExponent = 0;  // of outputs; inputs have them for each range
};
struct tDeltaSigmaConstants {              // of each channel, one behind the other
  u32 countBeforeEntry3, countFromEntry3;  // kDSAEntry1 and 2 begin the first group, kDSAEntry3 the second
  u32 type;                                // tFieldType
};
}

namespace nKVOVRLP100 {
struct tCalRanges {  // constants by input range
  struct tLimits {   // as stored
    f64 maximumOffset, nominalOffset, minimumOffset, maximumGain, nominalGain, minimumGain;
  };
  struct tFormat {
    i32 offsetExponent, gainExponent;  // a value is the stored constant times ten to the power of this
  };
  template <class T>
  struct tEntry {
    const tScaledDecimalRange* range;
    T value;
  };
  std::span<const tEntry<tLimits>> limits;
  std::span<const tEntry<tFormat>> formats;

  // Null without an error: no such range.
  static const tEntry<tFormat>* findRange(const tCalRanges* table, const tScaledDecimalRange& range, tStatus2& status);
  // The range that the limits fill best.
  static const tEntry<tFormat>* selectRange(const tCalRanges* table, f64 low, f64 high, u16 kind, tStatus2& status);
};
}

namespace nKVHARLEK_1_0 {
struct tInformationTypeRecord {  // how the EEPROM keeps its texts
  u32 encoding = 0;              // 0: two bytes a character; no other can be written
  bool hasTerminator = true;
  u16 terminator = 0;
  u32 lengths[3] = {4, 4, 4};  // characters of the user's text, the second password and the password
};
inline constexpr tInformationTypeRecord kFourCharacterTexts;

inline constexpr i32 kTakesNoWords = -1, kHasNoWordFormat = 0;  // the second: nor a choice of nominal constants
inline constexpr u32 kConstantsInMemoryOrder = 1u << 8;         // of the layout: the least significant byte stands first
// How a module is calibrated and where it keeps the result, for its calibration manager and for the experts that scale by it.
struct tCalibrationRecord {
  const char *retriever = "", *manager = "", *calibrator = "";
  u32 identifier = 0;           // kCalibrationIdentifier
  u32 simulatedIdentifier = 0;  // the same of a simulated module
  bool canAdjust = false;
  u32 interval = 0;    // months
  u32 textLength = 4;  // characters that users can store
  bool hasSetup = false, hasExternalCalibration = false, hasSelfCalibration = false;
  bool hasIntegerPoints = false;
  bool hasBoardSensor = false;  // LM50
  bool isTemperatureNegated = false;
  i32 wordFormat = kHasNoWordFormat;  // of calibration words for the module
  u32 coldJunctionConstantCount = 0;
  u32 layout = 0;  // flags; `kLayouts` in constantLayouts.cpp tells what they choose
  const tConstantFormat *inputConstants = nullptr, *outputConstants = nullptr;
  const tDeltaSigmaConstants* deltaSigma = nullptr;
  const nKVOVRLP100::tCalRanges* ranges = nullptr;
  const tInformationTypeRecord* informationType = &kFourCharacterTexts;
};
}

#pragma once
#include "settingsRecords.h"

// What drives a module, whatever it measures. Its batch has all of them configured together and is committed last.
namespace nKVOVR100 {
// The program that a module's processor runs, and where it starts. This and the bus settings below are mostly filled by `tModuleProcessor`.
struct tBRXCartridgeProcessorSettings : tSettings<tBRXCartridgeProcessorSettings> {
  static auto fields(auto& s) { return tieFields(s.program, s.jumpInstruction, s.jumpAddress, s.reserved, s.runtimeData, s.isWatchdogManaged); }
  tVector<u32> program;           // an 18-bit instruction in each word
  u32 jumpInstruction = 0x3FFFF;  // stands at the address when the program starts; all bits: none
  u32 jumpAddress = 0;
  std::array<u32, 2> reserved{};
  tGenericBrindleRuntimeData runtimeData;
  u32 isWatchdogManaged = 0;
};

inline constexpr i32 kSamplingMode = 2, kClockedOutputMode = 3;  // the first also for sensor data sheets

// Tells the slot the kind of its module, the resolution and the mode of work. The module's experts and `tModuleProcessor` fill it.
struct tBRXCartridgeMiscSettings : tSettings<tBRXCartridgeMiscSettings> {
  static auto fields(auto& s) {
    return tieFields(s.kindCount, s.hasNoConverterProgram, s.hasConverterProgram, s.isKindNine, s.resolution, s.mode, s.runtimeData);
  }
  u32 kindCount = 0;              // by the kind of the module: 2, 3, 8 or 18
  i32 hasNoConverterProgram = 0;  // see tInputRecord
  i32 hasConverterProgram = 0;    // the same; of analog outputs: is unipolar
  i32 isKindNine = 0;
  u32 resolution = 10;  // of the converter, in bits
  i32 mode = 0;         // kSamplingMode, kClockedOutputMode, or 0
  tGenericBrindleRuntimeData runtimeData;
};

enum tFIFOTransfer : i32 { kHighSpeedTransfer, kNarrowTransfer, kWideTransfer };  // how samples pass between module and chassis

// Direction and size of the samples that pass through the data memory of a slot. Filled by the experts of modules that move samples.
struct tBRXCartridgeFIFOSettings : tSettings<tBRXCartridgeFIFOSettings> {
  static auto fields(auto& s) { return tieFields(s.isOutput, s.transferKind, s.bytesPerScan, s.sampleWidth, s.reserved, s.runtimeData); }
  i32 isOutput = 0;
  i32 transferKind = kNarrowTransfer;
  u16 bytesPerScan = 0;
  u8 sampleWidth = 16;  // bits
  u32 reserved = 0;
  tGenericBrindleRuntimeData runtimeData;
};

// Sets up the high-speed bus, for modules that have it in place of the serial one. `tModuleProcessor` fills it.
struct tBRXCartridgeHSISettings : tSettings<tBRXCartridgeHSISettings> {
  static auto fields(auto& s) {
    return tieFields(s.isEnabled, s.reserved0, s.clockDivisor, s.transferMode, s.laneCode, s.mode, s.hasNoOversampling, s.reserved1, s.options,
                     s.reserved2, s.reserved3, s.reserved4, s.reserved5, s.reserved6, s.chassis, s.identifier, s.userCode, s.user, s.batchID);
  }
  u32 isEnabled = 0, reserved0 = 0;
  u32 clockDivisor = 0;
  i32 transferMode = 0;  // 2 for samples
  i32 laneCode = 3;
  u32 mode = 7, hasNoOversampling = 1, reserved1 = 0;
  i32 options = 0;
  std::array<i32, 3> reserved2{3, 0, 3};
  std::array<u32, 2> reserved3{};
  i32 reserved4 = 0;
  std::array<u32, 2> reserved5{7, 3};
  u32 reserved6 = 0;
  tChassisLayoutRecord chassis;
  tGeneralIdentifier identifier;
  i32 userCode = 0;  // who works with the module: the description of a settings manager
  tWString user;
  u32 batchID = kAllOnes;
};

// Sets up the serial bus between a slot and its module: mode, clock and pins. `tModuleProcessor` and the experts of digital modules fill it.
struct tBRXCartridgeSPISettings : tSettings<tBRXCartridgeSPISettings> {
  static auto fields(auto& s) {
    return tieFields(s.mode, s.clockDivisor, s.chipSelect, s.pins, s.options, s.chassis, s.identifier, s.reserved0, s.userCode, s.user, s.reserved1,
                     s.batchID);
  }
  i32 mode = -1;
  u32 clockDivisor = 0;
  i32 chipSelect = -1;
  u32 pins = 0;  // mask
  i32 options = 0;
  tChassisLayoutRecord chassis;
  tGeneralIdentifier identifier;
  u32 reserved0 = 0;
  i32 userCode = 0;  // as above
  tWString user;
  u32 reserved1 = 1, batchID = kAllOnes;
};

// Takes the timer of a slot. The timing expert of the chassis's analog inputs fills it.
struct tBRXCartridgeTimerSettings : tSettings<tBRXCartridgeTimerSettings> {
  static auto fields(auto& s) { return tieFields(s.runtimeData); }
  tGenericBrindleRuntimeData runtimeData;
};

// The batch that the other settings of a module name by its ID. `tModuleProcessor` fills it.
struct tBrindleBatchSettings : tSettings<tBrindleBatchSettings> {
  static auto fields(auto& s) { return tieFields(s.parameter); }
  u32 parameter = 0;  // a period, as the chassis has it
};

struct tBRXCartridgeResourceRecord {
  static auto fields(auto& r) { return tieFields(r.identifier, r.batchID, r.bitMask); }
  tGeneralIdentifier identifier;
  u32 batchID = kAllOnes, bitMask = 0;
};
// Gives access to the action bits of a slot, which requests then work by masks. Filled by the managers of a module's EEPROM and outputs.
struct tBRXCartridgeActionBitSettings : tSettings<tBRXCartridgeActionBitSettings> {
  static auto fields(auto& s) { return tieFields(s.resource); }
  tBRXCartridgeResourceRecord resource;
};
// Gives access to the data memory of a slot, which a request then writes. `tOutputRuntime` fills it.
struct tBRXCartridgeDataMemorySettings : tSettings<tBRXCartridgeDataMemorySettings> {
  static auto fields(auto& s) { return tieFields(s.resource); }
  tBRXCartridgeResourceRecord resource;
};

// The base of `tEEPROMSettings`; it adds no field to the stream.
struct tSharedPrimitiveSettings : virtual nKVWAJ100::tPrimitiveSettings {};
// Gives access to the EEPROM of a module, which requests then read and write. `tZEBEEPROMRuntimeManager` fills it.
struct tEEPROMSettings : tSettings<tEEPROMSettings, tSharedPrimitiveSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier, s.busID); }
  tGeneralIdentifier identifier;
  u32 busID = kAllOnes;  // of the module, which reaches the EEPROM
};

// Names a module that a watchdog task relies on, for the supervisor of its removal. The watchdog's device expert fills it.
struct tBRXCartridgeRemovalSettings : tSettings<tBRXCartridgeRemovalSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier); }
  tGeneralIdentifier identifier;
};

// Gives access to the LEDs at a bank's channels; the supervisor reads, writes and clears their mask. Filled by `tOrvelChannelLEDController` and by
// the bank's device expert.
struct tOrvelChannelLEDSettings : tSettings<tOrvelChannelLEDSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier, s.processorID, s.isWritable); }
  tGeneralIdentifier identifier;
  u32 processorID = kAllOnes;
  i32 isWritable = 1;
};

// Gives access to the data sheets of a module's sensors, which requests then read and write. `tTEDSRuntimeManager` fills it.
struct tTEDSSettings : tSettings<tTEDSSettings> {
  static auto fields(auto& s) { return tieFields(s.module, s.batchID, s.identifier); }
  tModulePrimitivesRecord module;
  u32 batchID = kAllOnes;
  tGeneralIdentifier identifier;
};

// Nobody in the library fills these; they are there by name.
struct tBRXCartridgeDetectionSettings : tSettings<tBRXCartridgeDetectionSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier); }
  tGeneralIdentifier identifier;
};
// Nobody in the library fills this class or the next two. They are registered so that the host can make them by name and read their streams.
struct tBufferCoordinatorSettings : tSettings<tBufferCoordinatorSettings> {
  static auto fields(auto& s) { return tieFields(s.words); }
  std::array<u32, 4> words{};
};
// Only carried: the library gives its words no meaning.
struct tBRXCartridgeBaseEEPROMSettings : tSettings<tBRXCartridgeBaseEEPROMSettings> {
  static auto fields(auto& s) { return tieFields(s.words); }
  std::array<u32, 4> words{0, kAllOnes, kAllOnes, kAllOnes};
};
// Only carried, with the identifier of its primitive.
struct tPYLoKSettings : tSettings<tPYLoKSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier, s.words); }
  tGeneralIdentifier identifier;
  std::array<u32, 2> words{4091, 127};
};
}

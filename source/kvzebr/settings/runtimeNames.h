/*
 * Gives each kind of runtime primitive one spelling, which code that builds identifiers and code
 * that compares them can share. The constants are character arrays with a closing zero, so
 * `sizeof` counts one more than the text. The texts follow no single pattern in prefix or case, so
 * take one from its constant instead of deriving it.
 */
#pragma once

// Kinds of runtime primitives: the middle of a general identifier.
namespace nKVHARLEK_1_0 {
inline constexpr char kAnalogTriggerKind[] = "AnalogTrigger";
inline constexpr char kFrontEndKind[] = "AIScanningFrontEnd";
inline constexpr char kInputTimingKind[] = "AITimingController";
inline constexpr char kConverterKind[] = "AI_ADC";
inline constexpr char kAISubsystemKind[] = "AISubsystem";
inline constexpr char kPoweredSensorKind[] = "AIPoweredSensor";
// A kind apart from `AISubsystem` and `CISubsystem`, though all three texts end alike.
inline constexpr char kInputSubsystemKind[] = "InputSubsystem";
inline constexpr char kOutputConverterKind[] = "AO_DAC";
inline constexpr char kOutputTimingKind[] = "AOTiming";
inline constexpr char kSyncPulseChangeDetectionKind[] = "AOSyncPulseChangeDetection";
inline constexpr char kOutputScanListKind[] = "AOScanlist";
inline constexpr char kOutputWatchdogKind[] = "AOWatchdog";
inline constexpr char kActionBitKind[] = "brxCartridgeActionBit";
// The kind alone therefore does not tell a FIFO from a data memory.
inline constexpr char kDataMemoryKind[] = "brxCartridgeDataMemory";  // also of FIFOs
inline constexpr char kLineDirectionKind[] = "brxCartridgeDIODirection";
inline constexpr char kHighSpeedInterfaceKind[] = "brxCartridgeHSI";
inline constexpr char kMiscellaneousKind[] = "brxCartridgeMiscellaneous";
inline constexpr char kProcessorKind[] = "brxCartridgeProcessor";
inline constexpr char kSerialLinesKind[] = "brxCartridgeSerialDIOPrim";
// The serial bus; the high-speed one that some modules have in its place goes by
// `kHighSpeedInterfaceKind`.
inline constexpr char kBusKind[] = "brxCartridgeSPI";
inline constexpr char kTimerKind[] = "brxCartridgeTimer";
inline constexpr char kSyncPulseGeneratorKind[] = "brxChassisSyncPulseGenerator";
inline constexpr char kDMAAdaptorKind[] = "brxDMAAdaptor";
inline constexpr char kMultiChangeDetectionKind[] = "brxMultiChangeDetection";
// Digital timing has a kind for each direction, and neither text is built like
// `AITimingController`.
inline constexpr char kDigitalInputTimingKind[] = "CDITiming";
inline constexpr char kDigitalOutputTimingKind[] = "CDOTiming";
inline constexpr char kLatchingLinesKind[] = "ImmedDigLatchingPrim";
inline constexpr char kOutputPrimingKind[] = "DOPriming";
inline constexpr char kChangeDetectionKind[] = "ChangeDetectionPrim";
inline constexpr char kCISubsystemKind[] = "CISubsystem";
inline constexpr char kCounterKind[] = "CICounter";
inline constexpr char kLineFilterKind[] = "brxCartridgeLineFilterPrimitive";
// The text itself begins with the `t`.
inline constexpr char kEEPROMKind[] = "tEEPROM";
inline constexpr char kEndpointManagerKind[] = "BrindleEndpointManager";
inline constexpr char kSensorDataSheetKind[] = "TEDSCommunicator";
inline constexpr char kWatchdogTimerKind[] = "brxChassisWatchdogTimer";
inline constexpr char kRemovalKind[] = "Removal";
inline constexpr char kTimestampKind[] = "Timestamp";
inline constexpr char kTimeTriggerKind[] = "TimeTrigger";
inline constexpr char kLEDKind[] = "DeviceLED";
}

#pragma once
#include "kvgufu/types.h"

namespace nKVRVTA100 {
// Types of enumerated attributes, used as tAttributeEnum<tEdge>. Their values are i32 and have names below; a value with a
// number only is one that the library allows, and tells from others at most by a table.
enum tEdge : i32;                            // kRising, kFalling
enum tLevel : i32;                           // kLow, kHigh; expiration states also kTristate, kNoChange
enum tAcquisitionType : i32;                 // kFinite, kContinuous, kSinglePoint; any other value counts as not finite
enum tSampleTimingType : i32;                // kSampleClock, kOnDemand, kUnclocked, kChangeDetection
enum tSignal : i32;                          // kSampleClockSignal, 12494, kChangeDetectionSignal, kSampleCompleteSignal
enum tChannelType : i32;                     // kAnalogInput and so on
enum tUsageTypeAI : i32;                     // kVoltage and so on
enum tUsageTypeAO : i32;                     // kVoltage, kCurrent
enum tUsageTypeCI : i32;                     // kCountEdges and so on
enum tTerminalConfiguration : i32;           // kDifferential, kPseudodifferential, kReferenced, kNonreferenced
enum tCoupling : i32;                        // kAC, kDC, kGround
enum tDataTransferActiveTransferMode : i32;  // kNetworkDMA, kDMA, kInterrupts, kPolled
enum tInputDataTransferCondition : i32;      // kScanByScan (default), 10236, kInputWithBlock, 10238, kPerChannelMode
enum tOutputDataTransferCondition : i32;     // kOutputWithAnyRoom and so on
enum tOverwriteMode : i32;                   // kOverwrite, kDoNotOverwrite
enum tRegenerationMode : i32;                // kRegenerate, kDoNotRegenerate
enum tWaitMode : i32;                        // kWaitForInterrupt (not with buffers), kWaitByPolling, kWaitByYielding, kWaitWithTime
enum tSyncUnlockBehavior : i32;              // kMonitorSync, kIgnoreSync
enum tADCTimingMode : i32;                   // codes 1 to 5: kAutomaticADCTimingMode, kReject50Hz, kReject60Hz, kHighSpeed, kHighResolution
enum tTimeUnits : i32;                       // kSeconds, kTicks, kCustom
enum tDigitalWidthUnits : i32;               // kSamplePeriods, kTicks, kSeconds
enum tLengthUnits : i32;                     // 10219, 10379, kTicks, kCustom
enum tAngleUnits : i32;                      // 10146, 10273, kTicks, kCustom
enum tAngularVelocityUnits : i32;            // kRevolutionsPerMinute, kRadiansPerSecond, kDegreesPerSecond
enum tVelocityUnits : i32;                   // kMetersPerSecond, kInchesPerSecond
enum tVoltageUnits : i32;                    // kVolts
enum tCurrentUnits : i32;
enum tAINativeUnits : i32;                 // kVolts, 14663
enum tResolutionType : i32;                // 10109
enum tEncoderType : i32;                   // kDecodeX1 and so on
enum tEncoderZIndexPhase : i32;            // kAHighBHigh and so on
enum tCountDirection : i32;                // kCountUp, kCountDown, kCountByTerminal
enum tCounterFrequencyMethod : i32;        // kOneCounterMethod, kHighFrequencyMethod, kLargeRangeMethod
enum tExcitationSource : i32;              // kInternal, kExternal, kNone
enum tExcitationVoltageOrCurrent : i32;    // kVoltage, kCurrent
enum tExcitationDCorAC : i32;              // kDC, kAC, kNone
enum tExcitationIdleOutputBehavior : i32;  // kIdleSwitchedOff (where it can be), kIdleHeld
enum tAOIdleOutputBehavior : i32;          // kIdleSwitchedOff (the only one of synchronized modules), kIdleDisconnected, kIdleHeld
enum tSourceSelection : i32;               // kInternal, kExternal
enum tBridgeConfiguration : i32;           // kFullBridge, kHalfBridge, kQuarterBridge, kNoBridge
enum tStrainGageBridgeType : i32;          // 10183 to 10185 full, 10188 and 10189 half, 10271 and 10272 quarter bridge
enum tShuntCalSelect : i32;                // 12513
enum tResistanceConfiguration : i32;       // 2, 3, 4 wires
enum tCJCSensorType : i32;                 // 10442, 10444
enum tCJCCapability : i32;                 // 11456, 11458
enum tDataJustification : i32;             // 10279
enum tLogicLvlBehavior : i32;              // kNone, kPulledUp
enum tWatchdogAOExpirState : i32;          // kVoltage, kCurrent, kNoChange
enum tLineGrouping : i32;                  // 0 a channel for each line, 1 one for all lines

inline constexpr i32 kNone = 10230, kNoChange = 10160, kCustom = 10065;
inline constexpr i32 kRising = 10280, kFalling = 10171;
inline constexpr i32 kHigh = 10192, kLow = 10214, kTristate = 10310;
inline constexpr i32 kFinite = 10178, kContinuous = 10123, kSinglePoint = 12522;
inline constexpr i32 kSampleClock = 10388, kOnDemand = 10390, kUnclocked = 10451, kChangeDetection = 12504;
inline constexpr i32 kSampleClockSignal = 12487, kChangeDetectionSignal = 12511, kSampleCompleteSignal = 12530;
inline constexpr i32 kPulse = 10265, kLevel = 10210;  // exported sample clock
inline constexpr i32 kSeconds = 10364, kTicks = 10304, kSamplePeriods = 10286, kHertz = 10373, kVolts = 10348;

// channel types
inline constexpr i32 kAnalogInput = 10100, kAnalogOutput = 10102, kCounterInput = 10131, kCounterOutput = 10132;
inline constexpr i32 kDigitalInput = 10151, kDigitalOutput = 10153;

// usage types of analog input; of analog output kVoltage and kCurrent
inline constexpr i32 kVoltage = 10322, kCurrent = 10134, kVoltageACRMS = 10350, kCurrentACRMS = 10351, kResistance = 10278;
inline constexpr i32 kStrainGage = 10300, kBuiltInSensor = 10311, kRTD = 10301, kThermistor = 10302, kThermocouple = 10303;
inline constexpr i32 kVoltageWithExcitation = 10323, kMicrophone = 10354, kAccelerometer = 10356, kEddyCurrentProbe = 14835;
inline constexpr i32 kForceBridge = 15899, kForceIEPE = 15895, kPressureBridge = 15902, kTorqueBridge = 15905, kBridge = 15908;
inline constexpr i32 kVelocityIEPE = 15966;
// of counter input
inline constexpr i32 kCountEdges = 10125, kDutyCycle = 16070, kFrequency = 10179, kPeriod = 10256, kPulseWidth = 10359;
inline constexpr i32 kSemiPeriod = 10289, kTwoEdgeSeparation = 10267, kPulseFrequencyInput = 15864, kPulseTimeInput = 15865;
inline constexpr i32 kPulseTicksInput = 15866, kAngularPosition = 10360, kLinearPosition = 10361, kAngularVelocity = 16078;
inline constexpr i32 kLinearVelocity = 16079;
// of counter output
inline constexpr i32 kPulseOutputFrequency = 10119, kPulseOutputTicks = 10268, kPulseOutputTime = 10269;
inline constexpr i32 kKeyingFrequency = 10062, kKeyingTicks = 10063, kKeyingTime = 10064;  // frequency-shift keying
// of digital input and output
inline constexpr i32 kLineInput = 10420, kLineOutput = 10421;

// analog input
inline constexpr i32 kDifferential = 10106, kPseudodifferential = 12529, kReferenced = 10083, kNonreferenced = 10078;
inline constexpr i32 kAC = 10045, kDC = 10050, kGround = 10066, kACAndDC = 16147;  // the last: of powered sensors
inline constexpr i32 kInternal = 10200, kExternal = 10167;
inline constexpr i32 kFullBridge = 10182, kHalfBridge = 10187, kQuarterBridge = 10270, kNoBridge = 10228;
inline constexpr i32 kEverySample = 10164, kOnce = 10244;        // auto-zero modes; kNone
inline constexpr i32 kTableScaling = 10450, kNoScaling = 15952;  // of an accessory's sensor
inline constexpr i32 kAutomaticADCTimingMode = 16097, kHighSpeed = 14712, kHighResolution = 10195, kCustomADCTimingMode = 10137;
inline constexpr i32 kReject50Hz = 14713, kReject60Hz = 14714;  // the mains' hum
inline constexpr i32 k80MHzSource = 14636;                      // of a convert clock

// what an excitation does between tasks, and a delta-sigma output without samples
inline constexpr i32 kIdleSwitchedOff = 12526, kIdleDisconnected = 12527, kIdleHeld = 12528;

// counters
inline constexpr i32 kReadWithStatus = 16063;  // kCounterReadingMode: the module tells which samples are valid
inline constexpr i32 kPulledUp = 16064;        // logic level of an input that nothing drives
inline constexpr i32 kCountUp = 10128, kCountDown = 10124, kCountByTerminal = 10326;
inline constexpr i32 kDecodeX1 = 10090, kDecodeX2 = 10091, kDecodeX4 = 10092, kDecodeTwoPulse = 10313;
inline constexpr i32 kAHighBHigh = 10040, kAHighBLow = 10041, kALowBHigh = 10042, kALowBLow = 10043;  // kZIndexPhase
inline constexpr i32 kRevolutionsPerMinute = 16080, kRadiansPerSecond = 16081, kDegreesPerSecond = 16082;
inline constexpr i32 kMetersPerSecond = 15959, kInchesPerSecond = 15960;
inline constexpr i32 kOneCounterMethod = 10105, kHighFrequencyMethod = 10157, kLargeRangeMethod = 10205;  // of frequency and period

// transfer
inline constexpr i32 kNetworkDMA = 12590, kDMA = 10054, kInterrupts = 10204, kPolled = 10264;
inline constexpr i32 kScanByScan = 10241, kInputWithBlock = 10237, kPerChannelMode = 12546;  // when the device's memory asks for a transfer
inline constexpr i32 kOutputWithAnyRoom = 10242, kOutputWithRoomForBlock = 10239, kOutputWhenIdle = 10240;  // the same of outputs
inline constexpr i32 kWaitForInterrupt = 12523, kWaitByPolling = 12524, kWaitByYielding = 12525, kWaitWithTime = 12547;
inline constexpr i32 kOverwrite = 10252, kDoNotOverwrite = 10159, kRegenerate = 10097, kDoNotRegenerate = 10158;
inline constexpr i32 kMonitorSync = 15862, kIgnoreSync = 16129;
inline constexpr i32 kNoReferenceTrigger = 10425, kReferenceTrigger = 12578, kReferenceTriggerUnknown = 12579;  // acquisition codes

// triggers and synchronization
inline constexpr i32 kDigitalEdge = 10150, kDigitalLevel = 10152, kTime = 15996, kAnalogEdge = 10099, kAnalogLevel = 10101;
inline constexpr i32 kAnalogWindow = 10103, kAnalogMultiEdge = 16108;
inline constexpr i32 kAboveLevel = 10093, kBelowLevel = 10107;
inline constexpr i32 kEnteringWindow = 10163, kLeavingWindow = 10208, kInsideWindow = 10199, kOutsideWindow = 10251;
inline constexpr i32 kHostTimescale = 16126, kDeviceTimescale = 16127;  // whose clock tells the time; it counts from 1904 on both
inline constexpr i32 kClockMaster = 14831, kClockSlave = 14832, kNotSynchronized = 15861;
// events of waitForValidTimestamp
inline constexpr i32 kSampleClockEvent = 16130, kReferenceTriggerEvent = 12490, kStartTriggerEvent = 12491, kArmStartEvent = 14641;
inline constexpr i32 kPauseTrigger = 12489;  // beside those two triggers, where a device lists what it has

// calibration
inline constexpr i32 kSelfCalibration = 14693, kExternalCalibration = 14694;  // kinds of storage, collector, strategies
inline constexpr i32 kHeaderDate = 14687, kHeaderTemperature = 14688, kHeaderValue = 14689;
inline constexpr i32 kInfoText = 14690, kSecondPassword = 14691, kPassword = 14692;                                       // values of kTextField
inline constexpr i32 kGain = 14684, kOffset = 14685, kThirdCoefficient = 14683, kFourthCoefficient = 14682;               // of kConstantKind
inline constexpr i32 kAdditionalConstant = 16094;                                                                         // of kConstantKind
inline constexpr i32 kPolynomialConstants = 14681, kColdJunctionConstants = 16055;                                        // of kConstantGroup
inline constexpr i32 kSelfCalibrationPoint = 14734, kAdjustPoint = 14830, kDataPoint = 14731, kTemperatureEntry = 15919;  // of kAcquisitionKind
inline constexpr i32 kDSAEntry1 = 16137, kDSAEntry2 = 16138, kDSAEntry3 = 16139;                                          // of kAcquisitionKind
inline constexpr i32 kReadScaled = 14741, kReadRaw = 14742;                                                               // of kReadMode
inline constexpr i32 kStoreU8 = 14697, kStoreU16 = 14698, kStoreI16 = 14699, kStoreU32 = 14700, kStoreU32Other = 14701;
inline constexpr i32 kStoreI32 = 14702, kStoreF32 = 14703;  // of kStorageType
}

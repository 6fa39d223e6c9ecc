#pragma once
#include "kvgufu/clock.h"
#include "kvrvta/enumerations.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVRVTA100 {
using tAttributeID = u32;

template <class T>
struct tAttributeKey {  // an ID together with the type of its attribute
  using tValue = std::conditional_t<std::is_enum_v<T>, i32, T>;
  tAttributeID id;
  constexpr operator tAttributeID() const { return id; }
};

struct tFilterKeys {  // digital filter of a terminal: five IDs in a row
  constexpr tFilterKeys(tAttributeID first)
      : enable{first}, minimumPulseWidth{first + 1}, timebaseSource{first + 2}, timebaseRate{first + 3}, secondEnable{first + 4} {}
  tAttributeKey<u32> enable;
  tAttributeKey<f64> minimumPulseWidth;  // s
  tAttributeKey<tCIWString> timebaseSource;
  tAttributeKey<f64> timebaseRate;  // Hz
  tAttributeKey<u32> secondEnable;
};
struct tCounterInputKeys {  // a counter's input terminal; filters 12430, 12512, 12519 and 12529 have only their first two IDs
  tAttributeKey<tCIWString> terminal;
  tAttributeKey<tTerminalConfiguration> configuration;
  tAttributeKey<tLogicLvlBehavior> logicLevel;
  tFilterKeys filter;
};
struct tChannelStatusKeys {  // is a channel affected (u32), and the names of those that are: two IDs in a row
  constexpr tChannelStatusKeys(tAttributeID first) : status{first}, channels{first + 1} {}
  tAttributeKey<u32> status;
  tAttributeKey<tVector<tCIWString>> channels;
};

// Owners stand first in a comment. Capitals: experts of the chassis or device, AI analog input, AO analog output, CI counter
// input, DI and DO digital timing, DIO digital devices, CTR counters of the device itself; ai, ao, ci: experts of a module.
//
// A key that is named by its number, such as kTiming8941, has its meaning with the host or the device. The library only gives it a default and a
// range, holds it for the user, or passes it on; nothing that it computes depends on what the value stands for.

// Sample clock and sample timing: timing experts.
inline constexpr tAttributeKey<f64> kSampleRate{4932},                          // AI AO CI DI DO ai ao ci: Hz
    kMaximumSampleRate{8904},                                                   // AI AO CI DI DO ai ao ci: Hz; only coerced
    kSampleTimebaseRate{4867},                                                  // AI AO CI DI DO ai ao: Hz
    kReferenceTimebaseRate{4885},                                               // AI DI DO ai: Hz; timebase of tasks with delta-sigma modules
    kChosenTimebaseRate{10771},                                                 // AI: Hz
    kStartDelay{6230},                                                          // AI AO CI DI DO: start trigger to first sample, in kStartDelayUnits
    kConvertDelay{10620},                                                       // AI CI: s; sample clock to first conversion
    kConvertRate{10621},                                                        // AI CI: Hz
    kSignalTime{9556};                                                          // AI CI DI: s
inline constexpr tAttributeKey<u64> kSamplesPerChannel{4880},                   // AI AO CI DI DO
    kInputTransferBlockSize{8980},                                              // AI CI DI: samples
    kOutputTransferBlockSize{8981};                                             // AO DO: samples
inline constexpr tAttributeKey<u32> kPretriggerSamples{5189},                   // AI CI DI
    kSampleTimebaseDivisor{6379},                                               // AI AO CI DI DO ai ao
    kRequestedTimingEngine{10790},                                              // AI CI: 0 te0, 1 te1, 2 ai; all ones: the runtime chooses
    kTimingEngineInUse{12067},                                                  // AI CI: the same
    kSegment{12554},                                                            // AI AO DI DO
    kSignalID{8784},                                                            // AI CI DI: runtime primitive behind kSignalKind; all ones: none
    kRetriggerable{6415},                                                       // AI AO DI DO: also the repeat enable of the start trigger
    kWatchdogInteraction{12385},                                                // AI AO CI DI DO: 1 ordinary task, 0 hidden watchdog task
    kHardwareTimedOnDemand{8608},                                               // AO
    kDefaultRateAllowed{12540},                                                 // AO DO: delta-sigma output may choose its rate
    kReadBack{12026},                                                           // DI
    kChangeDetectionOverflow{8596};                                             // DI
inline constexpr tAttributeKey<tSampleTimingType> kSampleTimingType{4935};      // AI AO CI DI DO ai ao ci
inline constexpr tAttributeKey<tAcquisitionType> kSampleMode{4864};             // AI AO CI DI DO
inline constexpr tAttributeKey<tSignal> kSignalKind{8783};                      // AI CI DI
inline constexpr tAttributeKey<i32> kSampleClockEdge{4865},                     // AI AO CI DI DO ai ci: tEdge
    kSampleTimebaseEdge{6380},                                                  // AI AO CI DI DO ai: tEdge
    kStartDelayUnits{6344},                                                     // AI AO CI DI DO: tDigitalWidthUnits
    kExportedSampleClockBehavior{6251};                                         // AI CI: kPulse: SampleStart, kLevel: ScanInProgress
inline constexpr tAttributeKey<tCIWString> kSampleClockSource{6226},            // AI AO CI DI DO ai ci
    kSampleTimebaseSource{4872},                                                // AI AO CI DI DO ai ao
    kReferenceTimebaseSource{4886},                                             // AI DI DO ai
    kChosenTimebaseTerminal{10772},                                             // AI
    kSampleClockTerminal{12059},                                                // AI AO CI DI DO: only coerced
    kSampleTimebaseTerminal{12060};                                             // AI AO CI DI DO: only coerced
inline constexpr tAttributeKey<tVector<tCIWString>> kSampleClockExports{5731},  // AI AO CI DI DO
    kSampleTimebaseExports{6393},                                               // AI AO CI ai: empty entries only
    kChangeDetectionLines1{8597},                                               // DI
    kChangeDetectionLines2{8598},                                               // DI
    kChangeDetectionExports{8599};                                              // DI
inline constexpr tFilterKeys kSampleClockFilter{8734};                          // AI AO CI DI DO

// Sample timing of a module: module timing experts.
inline constexpr tAttributeKey<u32> kTimingControllerSettingsID{10613},  // ai ci: all ones: none
    kModuleChannelCount{12275},                                          // ai ci
    kConvertDivisor{4917},                                               // ai
    kAutomaticConvertTiming{10626},                                      // ai
    kArmStartFromChassis{12501};                                         // ci
inline constexpr tAttributeKey<f64> kSlowRateLimit{12274},               // ai: Hz
    kExtraConvertTime{10622},                                            // ai: s
    kMinimumSampleRate{10623},                                           // ai: Hz
    kSampleClockDelay{10624},                                            // ai: s
    kReachableSampleRate{10625},                                         // ai: Hz; at the chosen convert rate
    kConvertClockDelay{4887},                                            // ai: in kConvertClockDelayUnits
    kModuleConvertRate{6216},                                            // ai: Hz
    kMaximumConvertRate{8905},                                           // ai: Hz
    kModuleTimebaseRate{12538};                                          // ao: Hz
inline constexpr tAttributeKey<i32> kConvertTimebase{4921},              // ai: k80MHzSource
    kConvertClockDelayUnits{4868},                                       // ai: tDigitalWidthUnits
    kConvertClockEdge{6227};                                             // ai: tEdge
inline constexpr tAttributeKey<tCIWString> kConvertClockSource{5378},    // ai: marks a module with a convert clock
    kModuleTimebaseTerminal{12539};                                      // ao

// Synchronization: timing experts.
inline constexpr tAttributeKey<i32> kSyncRole{12423},                         // AI AO ai ao: kClockMaster, kClockSlave, kNotSynchronized
    kSyncPulseType{12598},                                                    // AI AO: kDigitalEdge, kTime
    kSyncPulseTimescale{12600};                                               // AI AO: kHostTimescale, kDeviceTimescale
inline constexpr tAttributeKey<tJZTimeAbsolute> kSyncPulseTime{12599};        // AI AO
inline constexpr tAttributeKey<tCIWString> kSyncPulseSource{8765},            // AI AO ai
    kSyncPulseTerminal{12165},                                                // AI AO ao: only coerced; marks a delta-sigma module
    kSyncDomainURI{12615},                                                    // AI AO CI CTR DI DO
    kDeviceTimescaleURI{12616},                                               // AI AO CI CTR DI DO
    kSystemTimescaleURI{12617};                                               // AI AO CI CTR DI DO
inline constexpr tAttributeKey<tVector<tCIWString>> kSyncPulseExports{8764};  // AI AO
inline constexpr tAttributeKey<f64> kSyncPulseMinimumDelay{8766},             // AI AO ai ao: s
    kSyncPulseDelay{8767},                                                    // AI AO: s
    kFilterDelay{12156},                                                      // AI AO ai ao: s
    kExtraSyncDelay{12157};                                                   // AI AO ai: s; aligns filter delays
inline constexpr tAttributeKey<u32> kSyncPulseGeneratorInUse{12413},          // AI AO: the master's kOwnSyncPulseGenerator
    kOwnSyncPulseGenerator{12414},                                            // AI AO: runtime primitive
    kSubsystemInUse{12415},                                                   // AI: the master's kOwnSubsystem
    kOwnSubsystem{12416},                                                     // AI CI: runtime primitive
    kSyncDomainStarted{12614},                                                // AI AO CI CTR DI DO
    kNoSyncDomain{12636},                                                     // AI AO CI DI DO: 1: time synchronization failed, don't try again
    kResetCorrelator{12637},                                                  // AI AO CI CTR DI DO
    kSyncPulseCoordinatorID{12638},                                           // AI AO: runtime primitive on the kernel side
    kStartTriggerCoordinatorID{12639};                                        // AI AO CI DI DO: the same

// Timestamps: timing experts.
inline constexpr tAttributeKey<u32> kSampleClockTimestampEnable{12601},        // AI AO CI CTR DI DO
    kReferenceTriggerTimestampEnable{12590},                                   // AI CI DI
    kStartTriggerTimestampEnable{12618},                                       // AI AO CI CTR DI DO
    kArmStartTimestampEnable{12595};                                           // CI CTR
inline constexpr tAttributeKey<tJZTimeAbsolute> kSampleClockTimestamp{12602},  // AI AO CI CTR DI DO
    kReferenceTriggerTimestamp{12591},                                         // AI CI DI
    kStartTriggerTimestamp{12619},                                             // AI AO CI CTR DI DO
    kArmStartTimestamp{12596};                                                 // CI CTR
inline constexpr tAttributeKey<i32> kSampleClockTimestampTimescale{12603},     // AI AO CI CTR DI DO
    kReferenceTriggerTimestampTimescale{12592},                                // AI CI DI
    kStartTriggerTimestampTimescale{12589},                                    // AI AO CI CTR DI DO
    kArmStartTimestampTimescale{12597};                                        // CI CTR

// Triggers: timing experts.
inline constexpr tAttributeKey<i32> kStartTriggerType{5011},                     // AI AO CI DI DO: observable
    kReferenceTriggerType{5145},                                                 // AI CI DI: observable
    kPauseTriggerType{4966},                                                     // AI AO CI DI DO: observable
    kArmStartType{5140},                                                         // CI: observable
    kStartTriggerTimescale{12342},                                               // AI AO CI CTR DI DO
    kArmStartTimescale{12594},                                                   // CI CTR
    kStartTriggerEdge{5124},                                                     // AI AO CI DI DO: tEdge
    kReferenceTriggerEdge{5168},                                                 // AI CI DI: tEdge
    kArmStartEdge{5141},                                                         // CI ci: tEdge
    kStartAnalogSlope{5015},                                                     // AI: tEdge
    kReferenceAnalogSlope{5155},                                                 // AI: tEdge
    kPauseAnalogCondition{4977},                                                 // AI: kAboveLevel, kBelowLevel
    kStartWindowCondition{5121},                                                 // AI: kEnteringWindow, kLeavingWindow
    kReferenceWindowCondition{5159},                                             // AI: the same
    kPauseWindowCondition{4980},                                                 // AI: kInsideWindow, kOutsideWindow
    kStartAnalogCoupling{8755},                                                  // AI: tCoupling
    kReferenceAnalogCoupling{8757},                                              // AI
    kPauseAnalogCoupling{8758},                                                  // AI
    kStartWindowCoupling{8756},                                                  // AI
    kReferenceWindowCoupling{6231},                                              // AI
    kPauseWindowCoupling{8759};                                                  // AI
inline constexpr tAttributeKey<tLevel> kPauseTriggerLevel{4992};                 // AI AO CI DI DO
inline constexpr tAttributeKey<tJZTimeAbsolute> kStartTriggerTime{12365},        // AI AO CI CTR DI DO: marks a device that keeps absolute time
    kArmStartTime{12593};                                                        // CI CTR
inline constexpr tAttributeKey<tCIWString> kStartTriggerSource{5127},            // AI AO CI DI DO
    kReferenceTriggerSource{5172},                                               // AI CI DI
    kPauseTriggerSource{4985},                                                   // AI AO CI DI DO
    kArmStartSource{5143},                                                       // CI ci
    kStartAnalogSource{5016},                                                    // AI: observable
    kReferenceAnalogSource{5156},                                                // AI: observable
    kPauseAnalogSource{4976},                                                    // AI
    kStartWindowSource{5120},                                                    // AI
    kReferenceWindowSource{5158},                                                // AI
    kPauseWindowSource{4979},                                                    // AI
    kStartMultiEdgeSources{12577},                                               // AI: observable; channels in one text
    kReferenceMultiEdgeSources{12582},                                           // AI: the same
    kStartTriggerTerminal{12062},                                                // AI AO CI DI DO: only coerced, like the next three
    kReferenceTriggerTerminal{12063},                                            // AI CI DI
    kPauseTriggerTerminal{12064},                                                // AI AO CI DI DO
    kArmStartTerminal{12159};                                                    // CI
inline constexpr tAttributeKey<tVector<tCIWString>> kStartTriggerExports{1412},  // AI AO CI DI DO
    kReferenceTriggerExports{1424},                                              // AI CI DI
    kPauseTriggerExports{5653};                                                  // AI AO CI DI DO
inline constexpr tAttributeKey<f64> kStartAnalogLevel{5014},                     // AI: observable
    kStartAnalogHysteresis{5013},                                                // AI: observable
    kReferenceAnalogLevel{5154},                                                 // AI: observable
    kReferenceAnalogHysteresis{5153},                                            // AI: observable
    kPauseAnalogLevel{4969},                                                     // AI
    kPauseAnalogHysteresis{4968},                                                // AI
    kStartWindowBottom{5122},                                                    // AI
    kStartWindowTop{5123},                                                       // AI
    kReferenceWindowBottom{5160},                                                // AI
    kReferenceWindowTop{5161},                                                   // AI
    kPauseWindowBottom{4981},                                                    // AI
    kPauseWindowTop{4982},                                                       // AI
    kStartTriggerWindow{12570},                                                  // AI
    kStartRetriggerWindow{12571},                                                // AI
    kReferenceTriggerWindow{12574},                                              // AI
    kReferenceRetriggerWindow{12575};                                            // AI
inline constexpr tAttributeKey<u32> kStartTriggerCount{12572},                   // AI
    kReferenceTriggerCount{12576},                                               // AI
    kReferenceRetriggerable{12573};                                              // AI
inline constexpr tAttributeKey<tVector<f64>> kStartMultiEdgeLevels{12579},       // AI
    kStartMultiEdgeHystereses{12580},                                            // AI
    kReferenceMultiEdgeLevels{12584},                                            // AI
    kReferenceMultiEdgeHystereses{12585};                                        // AI
inline constexpr tAttributeKey<tVector<i32>> kStartMultiEdgeSlopes{12578},       // AI
    kStartMultiEdgeCouplings{12581},                                             // AI
    kReferenceMultiEdgeSlopes{12583},                                            // AI
    kReferenceMultiEdgeCouplings{12586};                                         // AI
inline constexpr tFilterKeys kStartTriggerFilter{8739},                          // AI AO CI DI DO
    kReferenceTriggerFilter{11991},                                              // AI CI DI
    kPauseTriggerFilter{8744},                                                   // AI AO CI DI DO
    kArmStartFilter{8749};                                                       // CI ci

// Timing attributes that are only held, or given a default: timing experts.
inline constexpr tAttributeKey<u32> kTiming8941{8941},  // default 100
    kTiming8942{8942}, kTiming9554{9554}, kTiming9555{9555};
inline constexpr tAttributeKey<i32> kTiming8943{8943},  // tWaitMode; also of digital devices
    kTiming8986{8986},                                  // tWaitMode
    kTiming10593{10593},                                // 14615, 14616
    kTiming12028{12028},                                // 15862, 15863
    kTiming12029{12029},                                // 14615, 14616
    kTiming12160{12160},                                // kNone
    kTiming5912{5912},                                  // 10095, 10096
    kTiming5967{5967},                                  // kPulse, 10307
    kTiming6250{6250};                                  // tLevel
inline constexpr tAttributeKey<tVector<tCIWString>> kTiming5767{5767}, kTiming5911{5911}, kTiming8814{8814};

// Devices: device experts.
inline constexpr tAttributeKey<u64> kInputBufferSize{6252},                 // AI CI DIO: samples per channel; 0 set by the user: polled
    kInputOnboardBufferSize{8970},                                          // AI CI DIO: the same unit
    kOutputBufferSize{6253},                                                // AO DIO
    kOutputOnboardBufferSize{8971};                                         // AO DIO
inline constexpr tAttributeKey<tOverwriteMode> kOverwriteMode{4625};        // AI CI DIO
inline constexpr tAttributeKey<tRegenerationMode> kRegenerationMode{5203};  // AO DIO
inline constexpr tAttributeKey<tWaitMode> kInputWaitMode{8754},             // AI CI DIO
    kOutputWaitMode{8881};                                                  // AO DIO
inline constexpr tAttributeKey<f64> kInputWaitTime{8880},                   // AI CI DIO: s
    kOutputWaitTime{8882};                                                  // AO DIO: s
// Conditions that a module flags for each channel. The library asks for the mask and names the channels, whatever the condition is.
inline constexpr tChannelStatusKeys kInputStatus12424{12424},           // AI
    kInputStatus12568{12568},                                           // AI
    kInputStatus10761{10761},                                           // AI
    kInputStatus10726{10726},                                           // AI
    kInputStatus10902{10902},                                           // AI: a nulling fails on such channels; get2A96, get2A97
    kInputStatus10904{10904},                                           // AI
    kInputStatus12544{12544},                                           // AI
    kInputSyncLost{12605},                                              // AI CI CTR DIO
    kOutputStatus10730{10730},                                          // AO
    kOutputStatus10728{10728},                                          // AO DIO: also digital
    kOutputStatus12475{12475},                                          // AO
    kOutputStatus10732{10732},                                          // AO
    kOutputSyncLost{12607};                                             // AO CTR DIO
inline constexpr tAttributeKey<u32> kModuleStatus{10884},               // DIO: bits
    kADCSettingsID{10611},                                              // ai: all ones: none
    kFrontEndSettingsID{10612},                                         // ai: the same
    kCounterSettingsID{12493},                                          // ci: of a module's counter
    kLineRequestID{10769},                                              // runtime primitive that takes a digital module's requests
    kFIFOSettingsID{12068},                                             // of a digital module
    kSerialLineParameter{12553},                                        // of a digital module
    kModuleFilterCount{10900},                                          // of a digital module; 0: off
    kLargestLineCount{12552},                                           // DIO
    kDevice8985{8985},                                                  // AI DIO
    kDevice11976{11976};                                                // DIO
inline constexpr tAttributeKey<tVector<u32>> kLineFilterCounts{10901};  // of a digital module

// All kinds of channels: chassis channel experts, and module experts of lower-case owners.
inline constexpr tAttributeKey<tChannelType> kChannelType{6271};    // AI AO CI
inline constexpr tAttributeKey<tCIWString> kPhysicalChannel{6389},  // ai ao ci: digital channels have a list: kPhysicalLines
    kChannel6438{6438};                                             // AI AO CI
inline constexpr tAttributeKey<u32> kCountsInScan{8586},            // AI CI ai: 0: hidden channel
    kSlotNumber{10618},                                             // AI AO CI ai: from 1, of the channel's module; also of digital modules
    kSampleWidth{8922};                                             // AI ai: bits
inline constexpr tAttributeKey<f64> kConversionOffset{10619};       // AI CI ai: s
inline constexpr tAttributeKey<tSyncUnlockBehavior> kSyncUnlockBehavior{12604};  // AI AO CI CTR

// Analog input, chassis side: chassis channel experts.
inline constexpr tAttributeKey<tDataJustification> kDataJustification{80};
inline constexpr tAttributeKey<tDataTransferActiveTransferMode> kInputTransferMechanism{6177};
inline constexpr tAttributeKey<tInputDataTransferCondition> kInputTransferCondition{6283};
inline constexpr tAttributeKey<i32> kInputRawFormat{10614};              // kRawU16 to kRawI32
inline constexpr tAttributeKey<u32> kInputTransferConditionValue{6284},  // 0 for DMA
    kInputBulkTransferSize{10894},                                       // bytes
    kInputBulkTransferCount{12288},                                      // on a bus
    kInputTransfer8972{8972};                                            // samples, at most what the onboard buffer holds
inline constexpr tAttributeKey<f64> kPerChannelScanTime{12567};

// Analog input, module side: module channel experts.
inline constexpr tAttributeKey<tUsageTypeAI> kInputUsage{1685};
inline constexpr tAttributeKey<tTerminalConfiguration> kTerminalConfiguration{4247};
inline constexpr tAttributeKey<tCoupling> kCoupling{100};
inline constexpr tAttributeKey<tVoltageUnits> kInputVoltageUnits{4244};
inline constexpr tAttributeKey<tResolutionType> kInputResolutionUnits{5988};
inline constexpr tAttributeKey<tAINativeUnits> kNativeUnits{10681};
inline constexpr tAttributeKey<tADCTimingMode> kADCTimingMode{10745};
inline constexpr tAttributeKey<i32> kAutoZeroMode{5984},  // observable; kEverySample, kOnce, kNone
    kCurrentShuntLocation{6130},                          // kInternal, kExternal
    kAcquisitionKind{10757};                              // of calibrations
inline constexpr tAttributeKey<f64> kInputMaximum{6109}, kInputMinimum{6110}, kInputRangeHigh{6165}, kInputRangeLow{6166},
    kInputRangeLimitLow{8901},                            // what the module allows
    kInputRangeLimitHigh{8902}, kInputResolution{5989},   // bits
    kInput6168{6168}, kFilterCutoff{6147},                // Hz
    kCurrentShuntResistance{6131},                        // ohms
    kConversionTime{8552},                                // s
    kInputDelay{12269},                                   // only coerced; in kInputDelayUnits
    kSensorValue{10675};                                  // of a thermocouple channel's cold-junction sensor
inline constexpr tAttributeKey<u32> kFilterEnable{6146},  // 0 in the family
    kADCTimingCodeIndex{12139},                           // from 1; with the custom ADC timing mode
    kFrontEndSetting{12146},                              // equal on all channels of a scan
    kNominalConstants{10748},                             // 1: don't use the calibration constants
    kInput104{104},                                       // 0 in the family
    kInput6392{6392}, kInput9048{9048};
inline constexpr tAttributeKey<tDigitalWidthUnits> kInputDelayUnits{12401};
inline constexpr tAttributeKey<tVector<f64>> kCalibrationPolynomial{6448};
inline constexpr tAttributeKey<tVector<i32>> kSelfCalibrationConstants{10760};  // of a cold-junction channel
inline constexpr tAttributeKey<tCIWString> kInternalChannel{8600},              // "_external_channel": the user's terminals
    kGroundReferenceChannel{6431},                                              // hidden channel of the auto-zero mode; counters: the status channel
    kColdJunctionChannel{6432}, kSensorClass{6436};                             // range initializer of a sensor channel

// Bridges, excitation, sensors: module channel experts.
inline constexpr tAttributeKey<tBridgeConfiguration> kBridgeConfiguration{135};
inline constexpr tAttributeKey<tStrainGageBridgeType> kStrainGageBridgeType{2434};
inline constexpr tAttributeKey<tShuntCalSelect> kShuntCalSelect{8661};
inline constexpr tAttributeKey<tExcitationSource> kExcitationSource{6132};
inline constexpr tAttributeKey<tExcitationVoltageOrCurrent> kExcitationVoltageOrCurrent{6134};
inline constexpr tAttributeKey<tExcitationDCorAC> kExcitationDCorAC{6139};
inline constexpr tAttributeKey<tExcitationIdleOutputBehavior> kExcitationIdleBehavior{12472};
inline constexpr tAttributeKey<tResistanceConfiguration> kResistanceConfiguration{6273};  // 2, 3, 4 wires
inline constexpr tAttributeKey<tCJCSensorType> kCJCSensorType{6385};
inline constexpr tAttributeKey<tCJCCapability> kCJCCapability{7506};
inline constexpr tAttributeKey<f64> kBridgeResistance{6124},                                     // ohms
    kExcitationValue{6133},                                                                      // V or A
    kExcitationActualValue{6275},                                                                // used when set
    kThermistor6345{6345}, kThermistor6347{6347}, kThermistor6346{6346}, kThermistor4193{4193};  // the host scales by them
inline constexpr tAttributeKey<i32> kAccessoryScaling{12218};                                    // of cold-junction accessories; kTableScaling, kNone
inline constexpr tAttributeKey<tVector<f64>> kAccessoryValues{12219}, kAccessoryTemperatures{12220};
inline constexpr tAttributeKey<u32> kBridge148{148},          // 0, 1
    kBridgeUsedForScaling{6140}, kPoweredSensor12649{12649},  // only with powered sensors, like the next two
    kPoweredSensor12650{12650}, kPoweredSensor12651{12651};
// How a channel is wired. The supplies are those of an external excitation.
inline constexpr tAttributeKey<tCIWString> kWiringDiagram{8649}, kWiringConnectorName{8650}, kWiringPositiveTerminal{8654},
    kWiringNegativeTerminal{8655}, kWiringFirstCurrentExcitation{8657}, kWiringSecondCurrentExcitation{8658}, kWiringFirstVoltageExcitation{8659},
    kWiringSecondVoltageExcitation{8660}, kWiringSenseTerminal{8677}, kWiringEntryName{8853}, kWiringPositiveSupply{10676},
    kWiringNegativeSupply{10677};

// Scales and sensor corrections: the host's channel expert.
inline constexpr tAttributeKey<tCIWString> kInputScaleName{6112}, kOutputScaleName{4488};
inline constexpr tAttributeKey<f64> kBridgeInitialVoltage{6125},  // V; set by bridge nulling
    kLeadOffsetVoltage{12216},                                    // V; set by thermocouple lead-offset nulling
    kScale12166{12166},                                           // in range errors, like the next
    kScale6463{6463}, kInput4144{4144};
inline constexpr tAttributeKey<u32> kInput10765{10765}, kInput10766{10766}, kInput12217{12217}, kInput12221{12221};

// Analog output, chassis side: chassis channel experts.
inline constexpr tAttributeKey<tDataTransferActiveTransferMode> kOutputTransferMechanism{308};
inline constexpr tAttributeKey<tOutputDataTransferCondition> kOutputTransferCondition{6204};
inline constexpr tAttributeKey<u32> kRegenerateOnboard{6202}, kOutputOption{6287},  // must be 0
    kOutputBulkTransferSize{10895},                                                 // bytes
    kOutputBulkTransferCount{12289}, kDACSettingsID{10615},                         // all ones: none
    kOrderByIndex{12555};
inline constexpr tAttributeKey<i32> kOutputRawFormat{10616},  // 1 to 8
    kOutputTimingMode{10617};                                 // tOutputTimingMode

// Analog output, module side: module channel experts.
inline constexpr tAttributeKey<tUsageTypeAO> kOutputUsage{4360};
inline constexpr tAttributeKey<tCurrentUnits> kOutputCurrentUnits{4361};
inline constexpr tAttributeKey<tVoltageUnits> kOutputVoltageUnits{4484};
inline constexpr tAttributeKey<tSourceSelection> kDACReferenceSource{306}, kDACOffsetSource{8787};
inline constexpr tAttributeKey<tResolutionType> kOutputResolutionUnits{6187};
inline constexpr tAttributeKey<tTerminalConfiguration> kOutputTerminalConfiguration{6286};
inline constexpr tAttributeKey<tAOIdleOutputBehavior> kOutputIdleBehavior{8768};
inline constexpr tAttributeKey<tDigitalWidthUnits> kOutputWidthUnits{12406};
inline constexpr tAttributeKey<f64> kOutputMaximum{4486}, kOutputMinimum{4487}, kOutputResolution{6188},            // bits
    kDACRangeLow{6189}, kDACRangeHigh{6190}, kDACReferenceValue{6194}, kDACOffsetValue{8789}, kOutputWidth{12405};  // in kOutputWidthUnits
inline constexpr tAttributeKey<tVector<f64>> kOutputCalibrationCoefficients{6449};
inline constexpr tAttributeKey<u32> kDACFlag{307}, kOutput304{304}, kOutput6192{6192};
inline constexpr tAttributeKey<tCIWString> kDACReferenceTerminal{8786}, kDACOffsetTerminal{8788};

// Calibration of analog output: the host's channel expert.
inline constexpr tAttributeKey<i32> kOutput10776{10776}, kOutput10786{10786};
inline constexpr tAttributeKey<f64> kOutput10777{10777};
inline constexpr tAttributeKey<u32> kOutput10857{10857}, kOutput10858{10858}, kOutput10859{10859}, kOutput10862{10862};

// Counter input, chassis side: chassis channel experts.
inline constexpr tAttributeKey<tDataTransferActiveTransferMode> kCounterTransferMechanism{512};
inline constexpr tAttributeKey<tInputDataTransferCondition> kCounterTransferCondition{12027};
inline constexpr tAttributeKey<i32> kCounterRawSize{12494};           // kRawU64
inline constexpr tAttributeKey<u32> kCounterBulkTransferSize{10898},  // bytes
    kCounterBulkTransferCount{12292}, kCounter11986{11986};

// Counter input, module side: module channel experts.
inline constexpr tAttributeKey<tUsageTypeCI> kCounterUsage{6304};
inline constexpr tAttributeKey<f64> kCounterMaximum{6300}, kCounterMinimum{6301}, kCounterTimebaseRate{6322},  // Hz
    kCounterTimeout{12437},                                                                                    // s
    kSharedInputLevel{12471};                                                                                  // V
inline constexpr tAttributeKey<i32> kCounterReadingMode{12435};                                                // observable; kReadWithStatus
inline constexpr tAttributeKey<u32> kCounterMaskWidth{12436};                                                  // bits

// Edge counting: event-counting expert.
inline constexpr tAttributeKey<tCountDirection> kCountDirection{1686};
inline constexpr tAttributeKey<tEdge> kCountEdge{1687}, kCountResetEdge{12210};
inline constexpr tAttributeKey<tLevel> kCountGateLevel{12533};
inline constexpr tAttributeKey<u32> kCountInitialValue{1688}, kCountResetEnable{12207}, kCountResetValue{12208}, kCountGateEnable{12525};
inline constexpr tCounterInputKeys kCountInput{6343, 12443, 12444, 8694}, kCountDirectionInput{8673, 12445, 12446, 8689},
    kCountResetInput{12209, 12447, 12448, 12211}, kCountGateInput{12526, 12527, 12528, 12529};

// Frequency, period, pulse width, duty cycle: measurement experts.
inline constexpr tAttributeKey<tEdge> kFrequencyEdge{1945}, kPeriodEdge{2130}, kPulseWidthEdge{2085}, kDutyCycleEdge{12434};
inline constexpr tAttributeKey<tCounterFrequencyMethod> kFrequencyMethod{324}, kPeriodMethod{6444};
inline constexpr tAttributeKey<tTimeUnits> kPulseWidthUnits{2083};
inline constexpr tAttributeKey<i32> kFrequencyUnits{6305},           // kHertz, kTicks, kCustom
    kPeriodUnits{6307};                                              // tTimeUnits
inline constexpr tAttributeKey<f64> kFrequencyMeasurementTime{325},  // s
    kPeriodMeasurementTime{6445};                                    // s
inline constexpr tAttributeKey<u32> kFrequencyDivisor{327}, kPeriodDivisor{6446};
inline constexpr tCounterInputKeys kFrequencyInput{6306, 12439, 12440, 8679}, kPeriodInput{6308, 12441, 12442, 8684},
    kPulseWidthInput{6314, 12457, 12458, 8714}, kDutyCycleInput{12429, 12449, 12450, 12430};

// Position and velocity: measurement experts.
inline constexpr tAttributeKey<tEncoderType> kEncoderType{8678}, kVelocityEncoderType{12508};
inline constexpr tAttributeKey<tEncoderZIndexPhase> kZIndexPhase{2185};
inline constexpr tAttributeKey<tAngleUnits> kAngleUnits{6310};
inline constexpr tAttributeKey<tLengthUnits> kLengthUnits{6313};
inline constexpr tAttributeKey<tAngularVelocityUnits> kAngularVelocityUnits{12504};
inline constexpr tAttributeKey<tVelocityUnits> kVelocityUnits{12506};
inline constexpr tAttributeKey<u32> kZIndexEnable{2192}, kPulsesPerRevolution{2165}, kVelocityPulsesPerRevolution{12505}, kVelocityDivisor{12524};
inline constexpr tAttributeKey<f64> kZIndexValue{2184}, kInitialAngle{2177}, kDistancePerPulse{2321}, kInitialPosition{2325},
    kVelocityDistancePerPulse{12507}, kVelocityMeasurementTime{12523};  // s
inline constexpr tCounterInputKeys kEncoderAInput{8605, 12451, 12452, 8699}, kEncoderBInput{8606, 12453, 12454, 8704},
    kEncoderZInput{8607, 12455, 12456, 8709}, kVelocityAInput{12509, 12510, 12511, 12512}, kVelocityBInput{12516, 12517, 12518, 12519};

// Counter attributes that only the counter initializers set: the host's channel expert.
inline constexpr tAttributeKey<i32> kSemiPeriodUnits{6319},  // tTimeUnits
    kSemiPeriodEdge{8958},                                   // tEdge
    kTwoEdgeUnits{6316},                                     // tTimeUnits
    kTwoEdgeFirstEdge{2099},                                 // tEdge
    kTwoEdgeSecondEdge{2100},                                // tEdge
    kPulseFrequencyUnits{12043},                             // kHertz
    kPulseFrequencyEdge{12037},                              // tEdge
    kPulseTimeUnits{12051},                                  // kSeconds
    kPulseTimeEdge{12045},                                   // tEdge
    kPulseTicksEdge{12053},                                  // tEdge
    kCounterTimebaseEdge{322},                               // tEdge
    kCounter329{329};                                        // kLow
inline constexpr tAttributeKey<u32> kCounter328{328},        // 0
    kCounter336{336},                                        // 0
    kCounter8620{8620},                                      // 1
    kCounter8761{8761},                                      // 1, 2, 8
    kCounter11984{11984},                                    // 1; frequency
    kCounter11985{11985};                                    // 1; period
inline constexpr tAttributeKey<tCIWString> kSemiPeriodTerminal{6320}, kTwoEdgeGateTerminal{6318}, kTwoEdgeAuxiliaryTerminal{6317},
    kPulseFrequencyTerminal{12036}, kPulseTimeTerminal{12044}, kPulseTicksTerminal{12052}, kCounterTimebaseSource{323};
inline constexpr tFilterKeys kSemiPeriodFilter{8729}, kTwoEdgeFirstFilter{8719}, kTwoEdgeSecondFilter{8724}, kPulseFrequencyFilter{12038},
    kPulseTimeFilter{12046}, kPulseTicksFilter{12054}, kCounterTimebaseFilter{8817};

// Counter output: the host's channel expert.
inline constexpr tAttributeKey<i32> kCounterOutputUsage{6325},                       // kPulseOutputFrequency, kPulseOutputTicks, kPulseOutputTime
    kPulseIdleLevel{4464},                                                           // tLevel
    kPulseOutputFrequencyUnits{6357},                                                // kHertz
    kPulseOutputTimeUnits{6358},                                                     // kSeconds
    kCounterOutputTimebaseEdge{833},                                                 // tEdge
    kCounterOutputTransferMechanism{11980}, kCounterOutputTransferCondition{11981},  // kOutputWithAnyRoom
    kCounterOutput660{660};                                                          // kLow
inline constexpr tAttributeKey<f64> kPulseFrequency{4472},                           // Hz
    kPulseDutyCycle{4470}, kPulseInitialDelay{665},                                  // s; with a frequency
    kPulseFirstTime{6330},                                                           // s
    kPulseSecondTime{6331},                                                          // s
    kPulseTimeInitialDelay{6332},                                                    // s
    kCounterOutputTimebaseRate{6338};                                                // Hz
inline constexpr tAttributeKey<u32> kPulseFirstTicks{4457}, kPulseSecondTicks{4465}, kPulseInitialDelayTicks{664},
    kCounterOutputBulkTransferSize{10899},                                               // bytes
    kCounterOutputBulkTransferCount{12293}, kCounterOutput659{659},                      // 0
    kCounterOutput661{661},                                                              // 0 to 255
    kCounterOutput6414{6414},                                                            // 0
    kCounterOutput8813{8813},                                                            // 1, 2, 8
    kCounterOutput8959{8959},                                                            // 0
    kCounterOutput11977{11977}, kCounterOutput11979{11979}, kCounterOutput11987{11987};  // 0
inline constexpr tAttributeKey<tCIWString> kPulseOutputTerminal{6369}, kCounterOutputTimebaseSource{825};
inline constexpr tFilterKeys kCounterOutputTimebaseFilter{8822};

// Digital channels: digital channel and line experts.
inline constexpr tAttributeID kLineOrder = 10725;  // has no value: its context names the lines of a channel, each port from the highest on
inline constexpr tAttributeKey<tVector<tCIWString>> kPhysicalLines{6389};  // list form of kPhysicalChannel
inline constexpr tAttributeKey<tDataTransferActiveTransferMode> kDigitalInputTransferMechanism{8803}, kDigitalOutputTransferMechanism{8806};
inline constexpr tAttributeKey<tInputDataTransferCondition> kDigitalInputTransferCondition{8804};
inline constexpr tAttributeKey<tOutputDataTransferCondition> kDigitalOutputTransferCondition{8807};
inline constexpr tAttributeKey<u32> kDigitalInputBulkTransferCount{12290}, kDigitalInputBulkTransferSize{10896},
    kDigitalOutputBulkTransferCount{12291}, kDigitalOutputBulkTransferSize{10897}, kDigitalRegenerateOnboard{8805}, kLineTristate{6387},  // per line
    kLinesMayBeBuffered{6288},                                  // of a channel
    kLineFilterEnable{8662},                                    // per line
    kLine11990{11990},                                          // per line
    kLine12030{12030},                                          // per line
    kModuleFilterEnable{10886}, kSPIPrimitiveID{10770};         // all ones: none
inline constexpr tAttributeKey<f64> kLineFilterInterval{8663},  // s; per line
    kLine11989{11989},                                          // per line
    kModuleLineFilterWidth{10885},                              // s; per line of a module
    kModuleFilterInterval{10887};                               // s
inline constexpr tAttributeKey<tCIWString> kLine11988{11988};   // per line
inline constexpr tAttributeID kLineInputProperty{10602},        // only named in errors
    kLineOutputProperty{10603};                                 // only named in errors

// Watchdog: watchdog experts. A high or low state of a single line, "port0/line2", holds over that of its port, whichever was set later.
inline constexpr tAttributeKey<u32> kWatchdogExpired{8616},  // read from the running watchdog
    kWatchdog8988{8988},                                     // 1
    kWatchdog12381{12381};                                   // 0, 1
inline constexpr tAttributeKey<f64> kWatchdogTimeout{8617},  // s; -1: none
    kWatchdogOutputValue{12383};
inline constexpr tAttributeKey<tWatchdogAOExpirState> kWatchdogOutputType{12382};
inline constexpr tAttributeKey<tLevel> kWatchdogLineState{8615}, kWatchdogCounterState{12384};

// Readers: a task's reader.
inline constexpr tAttributeKey<f64> kReadTimeout{4644};                     // s
inline constexpr tAttributeKey<tVector<tCIWString>> kChannelsToRead{6179};  // empty: all

// Keys of calibration contexts: never attributes of a task; contexts hold task attributes as well.
inline constexpr tAttributeKey<tJZTimeAbsolute> kSelfCalibrationDate{6242},  // empty, or the time
    kExternalCalibrationDate{6245};                                          // the same
inline constexpr tAttributeKey<f64> kSelfCalibrationTemperature{6244},       // empty, or degrees Celsius
    kExternalCalibrationTemperature{6247},                                   // the same
    kReferenceValue{8960};                                                   // or the entered temperature
inline constexpr tAttributeKey<u32> kSelfCalibrationSupported{6240},         // of the information provider, like the next three
    kExternalCalibrationSupported{10720}, kInfoTextMaxLength{6428}, kCalibrationInterval{6248}, kCalibrationIdentifier{8962};  // the product's
inline constexpr tAttributeKey<i32> kConstantKind{10717}, kHeaderField{10718},  // present: four bytes, kHeaderValue
    kTextField{10719},                                                          // kInfoText, kPassword, kSecondPassword
    kConstantGroup{10721}, kReadMode{10747},                                    // kReadScaled, kReadRaw
    kStorageType{10755};                                                        // kStoreU8 to kStoreF32
inline constexpr tAttributeKey<tCIWString> kDataSupplierClass{10749}, kDataCollectorClass{10750}, kStorageStrategyClass{10751},
    kScalingStrategyClass{10752};
inline constexpr tAttributeKey<tVector<f64>> kScalingPolynomial{10754};

// Attributes of devices as their driver clients answer them: tValue of the type, through iDeviceAttributes. Typical rates are those on demand
// (tTypicalRates); an alias has the answer of its namesake.
inline constexpr tAttributeKey<tVector<i32>> kDeviceInputTimingTypes{12491},  // tSampleTimingType
    kDeviceInputTriggers{10630},                                              // kStartTriggerEvent, kReferenceTriggerEvent, kPauseTrigger
    kDeviceOutputTriggers{10631}, kDeviceLineInputTriggers{10632}, kDeviceLineOutputTriggers{10633}, kDeviceOutputTimingTypes{9028},
    kDeviceInputTransferMechanisms{9043}, kDeviceOutputTransferMechanisms{9044}, kDeviceInputTerminalConfigurations{9026},
    kDeviceOutputTerminalConfigurations{10659}, kDeviceInputCouplings{10644}, kDeviceInputSampleModes{12252}, kDeviceOutputSampleModes{12253},
    kDeviceLineInputSampleModes{12256}, kDeviceLineOutputSampleModes{12257};
inline constexpr tAttributeKey<tVector<u32>> kDeviceInputTimingEngines{12137};
inline constexpr tAttributeKey<tVector<tCIWString>> kDevice9019{9019},  // empty
    kDeviceInternalChannels{12248};
inline constexpr tAttributeKey<tVector<f64>> kDeviceTypicalInputClockRates{9016}, kDeviceInputRangeHighs{9022}, kDeviceInputRangeLows{9023},
    kDeviceOutputOffsets{9031}, kDeviceOutputRangeMagnitudes{9032}, kDeviceVoltageRanges{10640},  // pairs, like the next six
    kDeviceCurrentRanges{10641}, kDeviceResistanceRanges{10773}, kDeviceExcitedVoltageRanges{10774}, kDeviceBridgeRanges{12240},
    kDeviceOutputVoltageRanges{10651}, kDeviceOutputCurrentRanges{10652}, kDeviceFilterCutoffs{10645}, kDeviceExcitationVoltages{10697},
    kDeviceExcitationCurrents{10699};
inline constexpr tAttributeKey<f64> kDeviceInputBufferSize{9017},  // bytes
    kDeviceInputBasicRate{9021},                                   // Hz, like all rates
    kDeviceInputSingleChannelRate{10636}, kDeviceInputMultiChannelRate{10637}, kDeviceInputMinimumRate{10638}, kDeviceTypicalInputRate{9038},
    kDeviceOutputCount{9027}, kDeviceOutputRate{9029}, kDeviceTypicalOutputRate{9039}, kDeviceOutputMinimum{9045}, kDeviceOutputMaximum{9046},
    kDeviceOutputMaximumRate{10647}, kDeviceOutputMinimumRate{10648}, kDeviceTypicalLineInputRate{9040}, kDeviceTypicalLineOutputRate{9041},
    kDeviceLineInputMaximumRate{10649}, kDeviceLineOutputMaximumRate{10650}, kDeviceTypicalCounterRate{9042}, kDeviceCounterTimebaseRate{9035},
    kDeviceCounterTimebaseRateAlias{10656}, kDeviceMasterTimebaseRate{10740}, kDeviceAuxiliaryTimebaseRate{10742},
    kPoweredSensorValue{12652};                                                                                               // can be written
inline constexpr tAttributeKey<i32> kDeviceInputResolution{9025}, kDeviceOutputResolution{9030}, kPoweredSensorUnits{12654};  // can be written
inline constexpr tAttributeKey<u32> kDeviceIsOnDemandOnly{9018}, kDeviceTransferValue{9020}, kDeviceScanListSize{9047}, kDevice9033{9033},
    kDevice9034{9034}, kDevice9050{9050}, kDeviceHasSeveralInputs{10639}, kDeviceHasOutputClock{10646}, kDeviceLineInputCount{10660},
    kDeviceLineInputClocked{10661}, kDeviceLinesHaveClockedTiming{10662}, kDeviceLineOutputCount{10663}, kDeviceLineOutputClocked{10664},
    kDeviceLineInputHasSinglePoint{12362}, kDeviceLineOutputHasSinglePoint{12363}, kDeviceHasAnalogTrigger{10628}, kDeviceHasRouting{10629},
    kDeviceMasterTimebase{10739}, kDeviceAuxiliaryTimebase{10741}, kDevice10743{10743},  // 0
    kDeviceHasTimeEngine{12319}, kDeviceTimeTriggerCount{12609}, kDeviceTimestampCount{12610}, kDeviceCounterResolution{9036},
    kDeviceCounterResolutionAlias{10655}, kPoweredSensorEnable{12653};  // can be written
inline constexpr tAttributeKey<tCIWString> kDeviceFirmwareVersion{12224};
inline constexpr tAttributeID kDeviceCounterOutput9506{9506},  // answered by the timing-engine library, like all that follow
    kDeviceCounterOutputTriggers{10635}, kDeviceCounterOutput10657{10657}, kDeviceCounterOutput10658{10658}, kDeviceCounterOutput12123{12123},
    kDeviceCounterOutput12138{12138}, kDeviceCounterOutputSampleModes{12255}, kDeviceCounterInputTriggers{10634}, kDeviceCounterInput10654{10654},
    kDeviceCounterInputSampleModes{12254};
}

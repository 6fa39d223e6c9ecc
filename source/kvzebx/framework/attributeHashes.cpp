#include "attributeHashes.h"

namespace nKVHARLEK_1_0 {
namespace {
template <u32... ids>
constexpr tAttributeHash<sizeof...(ids)> kHashOf({ids...});
}

constinit const iAttributeHash& kAIWiringSubExpertAttributeHash =
    kHashOf<kWiringEntryName, kWiringConnectorName, kWiringSecondCurrentExcitation, kWiringSecondVoltageExcitation, kWiringNegativeSupply,
            kWiringNegativeTerminal, kWiringFirstCurrentExcitation, kWiringFirstVoltageExcitation, kWiringPositiveSupply, kWiringPositiveTerminal,
            kWiringSenseTerminal, kWiringDiagram>;
constinit const iAttributeHash& kBRXCartridgeAIChannelExpertAttributeHash =
    kHashOf<kInputUsage, kCJCSensorType, kADCTimingCodeIndex, kADCTimingMode, kAutoZeroMode, kBridgeConfiguration, kBridgeResistance, kBridge148,
            kShuntCalSelect, kCoupling, kCurrentShuntLocation, kCurrentShuntResistance, kCalibrationPolynomial, kInput104, kExcitationActualValue,
            kExcitationDCorAC, kExcitationIdleBehavior, kExcitationSource, kBridgeUsedForScaling, kExcitationValue, kExcitationVoltageOrCurrent,
            kInputDelay, kInputDelayUnits, kInput6392, kInput6168, kInternalChannel, kFilterCutoff, kFilterEnable, kInputMaximum, kInputMinimum,
            kFrontEndSetting, kDataJustification, kSampleWidth, kResistanceConfiguration, kInputResolution, kInputResolutionUnits, kInputRangeHigh,
            kInputRangeLow, kStrainGageBridgeType, kTerminalConfiguration, kInputVoltageUnits, kSensorClass, kInputRangeLimitHigh,
            kInputRangeLimitLow, kSensorValue, kAcquisitionKind, kConversionOffset, kSlotNumber, kGroundReferenceChannel, kNativeUnits,
            kColdJunctionChannel, kCJCCapability, kInput9048, kConversionTime, kCountsInScan, kSelfCalibrationConstants, kNominalConstants,
            kPhysicalChannel>;
constinit const iAttributeHash& kBRXCartridgeAIDeviceExpertAttributeHash =
    kHashOf<kADCSettingsID, kFrontEndSettingsID, kInputStatus10904.channels, kInputStatus12424.channels, kInputStatus12568.channels,
            kInputStatus10761.channels, kInputStatus10902.channels, kInputStatus10726.channels, kInputStatus12544.channels>;
constinit const iAttributeHash& kBRXCartridgeAITimingExpertAttributeHash =
    kHashOf<kConvertClockEdge, kMaximumConvertRate, kModuleConvertRate, kConvertClockSource, kConvertDivisor, kConvertTimebase, kConvertClockDelay,
            kConvertClockDelayUnits, kSampleTimebaseExports, kExtraConvertTime, kAutomaticConvertTiming, kTimingControllerSettingsID,
            kModuleChannelCount, kSlowRateLimit, kReachableSampleRate, kMinimumSampleRate, kSampleClockDelay, kSyncRole, kReferenceTimebaseSource,
            kReferenceTimebaseRate, kSampleClockEdge, kMaximumSampleRate, kSampleRate, kSampleClockSource, kSampleTimebaseEdge,
            kSampleTimebaseDivisor, kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimingType, kSyncPulseSource, kSyncPulseMinimumDelay,
            kFilterDelay, kExtraSyncDelay>;
constinit const iAttributeHash& kBRXChassisAIChannelExpertAttributeHash =
    kHashOf<kChannelType, kInputTransfer8972, kPerChannelScanTime, kInputTransferMechanism, kInputTransferCondition, kInputTransferConditionValue,
            kDataJustification, kSampleWidth, kInputBulkTransferCount, kInputBulkTransferSize, kChannel6438, kSyncUnlockBehavior, kInputRawFormat,
            kConversionOffset, kSlotNumber, kCountsInScan>;
constinit const iAttributeHash& kBRXChassisAIDeviceExpertAttributeHash =
    kHashOf<kInputBufferSize, kInputOnboardBufferSize, kInputStatus10904.channels, kInputStatus10904.status, kInputStatus12424.channels,
            kInputStatus12424.status, kInputStatus12568.channels, kInputStatus12568.status, kInputStatus10761.channels, kInputStatus10761.status,
            kInputStatus10902.channels, kInputStatus10902.status, kInputStatus10726.channels, kInputStatus10726.status, kInputStatus12544.channels,
            kInputStatus12544.status, kOverwriteMode, kInputWaitTime, kInputSyncLost.channels, kInputSyncLost.status, kInputWaitMode, kDevice8985>;
constinit const iAttributeHash& kBRXChassisAITimingExpertAttributeHash =
    kHashOf<kReferenceAnalogCoupling, kReferenceAnalogHysteresis, kReferenceAnalogLevel, kReferenceAnalogSlope, kReferenceAnalogSource,
            kStartAnalogCoupling, kStartAnalogHysteresis, kStartAnalogLevel, kStartAnalogSlope, kStartAnalogSource, kPauseAnalogCoupling,
            kPauseAnalogHysteresis, kPauseAnalogLevel, kPauseAnalogSource, kPauseAnalogCondition, kReferenceMultiEdgeCouplings,
            kReferenceMultiEdgeHystereses, kReferenceMultiEdgeLevels, kReferenceMultiEdgeSlopes, kReferenceMultiEdgeSources, kStartMultiEdgeCouplings,
            kStartMultiEdgeHystereses, kStartMultiEdgeLevels, kStartMultiEdgeSlopes, kStartMultiEdgeSources, kPauseWindowBottom, kPauseWindowCoupling,
            kPauseWindowSource, kPauseWindowTop, kPauseWindowCondition, kReferenceWindowBottom, kReferenceWindowCoupling, kReferenceWindowSource,
            kReferenceWindowTop, kReferenceWindowCondition, kStartWindowBottom, kStartWindowCoupling, kStartWindowSource, kStartWindowTop,
            kStartWindowCondition, kStartTriggerFilter.enable, kStartTriggerFilter.minimumPulseWidth, kStartTriggerFilter.timebaseRate,
            kStartTriggerFilter.timebaseSource, kStartTriggerFilter.secondEnable, kReferenceTriggerEdge, kReferenceTriggerSource,
            kReferenceTriggerFilter.enable, kReferenceTriggerFilter.minimumPulseWidth, kReferenceTriggerFilter.timebaseRate,
            kReferenceTriggerFilter.timebaseSource, kReferenceTriggerFilter.secondEnable, kStartTriggerEdge, kStartTriggerSource,
            kPauseTriggerFilter.enable, kPauseTriggerFilter.minimumPulseWidth, kPauseTriggerFilter.timebaseRate, kPauseTriggerFilter.timebaseSource,
            kPauseTriggerFilter.secondEnable, kPauseTriggerSource, kPauseTriggerLevel, kPauseTriggerExports, kReferenceTriggerExports,
            kExportedSampleClockBehavior, kSampleClockExports, kSampleTimebaseExports, kStartTriggerExports, kSyncPulseExports,
            kSampleClockTimestampEnable, kSampleClockTimestampTimescale, kSampleClockTimestamp, kSegment, kChosenTimebaseRate,
            kChosenTimebaseTerminal, kSyncPulseGeneratorInUse, kSubsystemInUse, kConvertDelay, kConvertRate, kOwnSyncPulseGenerator, kOwnSubsystem,
            kInputTransferBlockSize, kWatchdogInteraction, kResetCorrelator, kTimingEngineInUse, kNoSyncDomain, kSyncDomainStarted, kSyncDomainURI,
            kDeviceTimescaleURI, kSystemTimescaleURI, kSyncPulseCoordinatorID, kStartTriggerCoordinatorID, kPauseTriggerTerminal, kPauseTriggerType,
            kReferenceTimebaseRate, kReferenceTimebaseSource, kReferenceTriggerCount, kPretriggerSamples, kReferenceRetriggerable,
            kReferenceRetriggerWindow, kReferenceTriggerTerminal, kReferenceTriggerWindow, kReferenceTriggerType, kSampleClockEdge,
            kSampleClockFilter.enable, kSampleClockFilter.minimumPulseWidth, kSampleClockFilter.timebaseRate, kSampleClockFilter.timebaseSource,
            kSampleClockFilter.secondEnable, kMaximumSampleRate, kSampleRate, kSampleClockSource, kSampleClockTerminal, kSampleTimebaseEdge,
            kSampleTimebaseDivisor, kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimebaseTerminal, kSampleMode, kSamplesPerChannel,
            kRequestedTimingEngine, kSampleTimingType, kStartDelay, kStartDelayUnits, kStartTriggerCount, kRetriggerable, kStartRetriggerWindow,
            kStartTriggerTerminal, kStartTriggerWindow, kStartTriggerType, kSyncPulseDelay, kFilterDelay, kExtraSyncDelay, kSyncPulseSource,
            kSyncPulseMinimumDelay, kSyncPulseTerminal, kSyncPulseTimescale, kSyncPulseTime, kSyncPulseType, kSignalID, kSignalKind, kSignalTime,
            kReferenceTriggerTimestampEnable, kReferenceTriggerTimestampTimescale, kReferenceTriggerTimestamp, kStartTriggerTimestampEnable,
            kStartTriggerTimestampTimescale, kStartTriggerTimestamp, kStartTriggerTimescale, kStartTriggerTime, kSyncRole>;
constinit const iAttributeHash& kBRXCartridgeAOChannelExpertAttributeHash =
    kHashOf<kOutputUsage, kOutputCurrentUnits, kDACOffsetTerminal, kDACOffsetSource, kDACOffsetValue, kOutput6192, kOutput304, kDACReferenceTerminal,
            kDACReferenceSource, kDACReferenceValue, kDACRangeHigh, kDACRangeLow, kOutputCalibrationCoefficients, kOutputWidth, kOutputWidthUnits,
            kOutputIdleBehavior, kOutputMaximum, kOutputMinimum, kDACFlag, kOutputResolution, kOutputResolutionUnits, kOutputTerminalConfiguration,
            kOutputVoltageUnits, kPhysicalChannel>;
constinit const iAttributeHash& kBRXCartridgeAODeviceExpertAttributeHash =
    kHashOf<kOutputStatus12475.channels, kOutputStatus10730.channels, kOutputStatus10728.channels, kOutputStatus10732.channels>;
constinit const iAttributeHash& kBRXCartridgeAOTimingExpertAttributeHash =
    kHashOf<kSampleTimingType, kMaximumSampleRate, kSampleRate, kSampleTimebaseDivisor, kSampleTimebaseRate, kSampleTimebaseSource,
            kModuleTimebaseTerminal, kModuleTimebaseRate, kSyncRole, kSyncPulseTerminal, kSyncPulseMinimumDelay, kFilterDelay>;
constinit const iAttributeHash& kBRXChassisAOChannelExpertAttributeHash =
    kHashOf<kChannelType, kOutputTransferMechanism, kOutputTransferCondition, kOutputOption, kOutputBulkTransferCount, kOutputBulkTransferSize,
            kRegenerateOnboard, kChannel6438, kSyncUnlockBehavior, kDACSettingsID, kOutputRawFormat, kOutputTimingMode, kOrderByIndex, kSlotNumber>;
constinit const iAttributeHash& kBRXChassisAODeviceExpertAttributeHash =
    kHashOf<kOutputBufferSize, kOutputOnboardBufferSize, kOutputStatus12475.channels, kOutputStatus12475.status, kOutputStatus10730.channels,
            kOutputStatus10730.status, kOutputStatus10728.channels, kOutputStatus10728.status, kOutputStatus10732.channels, kOutputStatus10732.status,
            kRegenerationMode, kOutputWaitTime, kOutputSyncLost.channels, kOutputSyncLost.status, kOutputWaitMode>;
constinit const iAttributeHash& kBRXChassisAOTimingExpertAttributeHash = kHashOf<
    kStartTriggerFilter.enable, kStartTriggerFilter.minimumPulseWidth, kStartTriggerFilter.timebaseRate, kStartTriggerFilter.timebaseSource,
    kStartTriggerFilter.secondEnable, kStartTriggerEdge, kStartTriggerSource, kPauseTriggerFilter.enable, kPauseTriggerFilter.minimumPulseWidth,
    kPauseTriggerFilter.timebaseRate, kPauseTriggerFilter.timebaseSource, kPauseTriggerFilter.secondEnable, kPauseTriggerSource, kPauseTriggerLevel,
    kPauseTriggerExports, kSampleClockExports, kSampleTimebaseExports, kStartTriggerExports, kSyncPulseExports, kSampleClockTimestampEnable,
    kSampleClockTimestampTimescale, kSampleClockTimestamp, kSegment, kSyncPulseGeneratorInUse, kOwnSyncPulseGenerator, kSyncRole,
    kOutputTransferBlockSize, kWatchdogInteraction, kResetCorrelator, kNoSyncDomain, kSyncDomainStarted, kSyncDomainURI, kDeviceTimescaleURI,
    kSystemTimescaleURI, kStartTriggerCoordinatorID, kSyncPulseCoordinatorID, kHardwareTimedOnDemand, kPauseTriggerTerminal, kPauseTriggerType,
    kSampleClockEdge, kSampleClockFilter.enable, kSampleClockFilter.minimumPulseWidth, kSampleClockFilter.timebaseRate,
    kSampleClockFilter.timebaseSource, kSampleClockFilter.secondEnable, kMaximumSampleRate, kSampleRate, kSampleClockSource, kSampleClockTerminal,
    kSampleTimebaseEdge, kSampleTimebaseDivisor, kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimebaseTerminal, kDefaultRateAllowed,
    kSampleMode, kSamplesPerChannel, kSampleTimingType, kStartDelay, kStartDelayUnits, kRetriggerable, kStartTriggerTerminal, kStartTriggerType,
    kSyncPulseDelay, kExtraSyncDelay, kFilterDelay, kSyncPulseSource, kSyncPulseMinimumDelay, kSyncPulseTerminal, kSyncPulseTimescale, kSyncPulseTime,
    kSyncPulseType, kStartTriggerTimestampEnable, kStartTriggerTimestampTimescale, kStartTriggerTimestamp, kStartTriggerTimescale, kStartTriggerTime>;
constinit const iAttributeHash& kBRXCartridgeCIChannelExpertAttributeHash =
    kHashOf<kCounterUsage, kPhysicalChannel, kCounterTimebaseRate, kCounterMinimum, kCounterMaximum, kCounterTimeout, kCounterReadingMode,
            kCounterMaskWidth, kSharedInputLevel, kGroundReferenceChannel>;
constinit const iAttributeHash& kBRXCartridgeCIDeviceExpertAttributeHash = kHashOf<kCounterSettingsID>;
constinit const iAttributeHash& kBRXCartridgeCITimingExpertAttributeHash =
    kHashOf<kTimingControllerSettingsID, kArmStartFromChassis, kModuleChannelCount, kArmStartFilter.enable, kArmStartFilter.minimumPulseWidth,
            kArmStartEdge, kArmStartSource, kSampleClockEdge, kMaximumSampleRate, kSampleRate, kSampleClockSource, kSampleTimingType>;
constinit const iAttributeHash& kBRXChassisCIChannelExpertAttributeHash =
    kHashOf<kChannelType, kChannel6438, kSyncUnlockBehavior, kCounterRawSize, kConversionOffset, kSlotNumber, kCountsInScan,
            kCounterTransferMechanism, kCounterTransferCondition, kCounter11986, kCounterBulkTransferSize, kCounterBulkTransferCount>;
constinit const iAttributeHash& kBRXChassisCIDeviceExpertAttributeHash =
    kHashOf<kInputBufferSize, kInputOnboardBufferSize, kOverwriteMode, kInputWaitMode, kInputWaitTime, kInputSyncLost.channels,
            kInputSyncLost.status>;
constinit const iAttributeHash& kBRXChassisCITimingExpertAttributeHash =
    kHashOf<kArmStartTerminal, kArmStartType, kArmStartSource, kArmStartEdge, kArmStartFilter.enable, kArmStartFilter.minimumPulseWidth,
            kArmStartFilter.timebaseRate, kArmStartFilter.timebaseSource, kArmStartFilter.secondEnable, kStartTriggerFilter.enable,
            kStartTriggerFilter.minimumPulseWidth, kStartTriggerFilter.timebaseRate, kStartTriggerFilter.timebaseSource,
            kStartTriggerFilter.secondEnable, kReferenceTriggerEdge, kReferenceTriggerSource, kReferenceTriggerFilter.enable,
            kReferenceTriggerFilter.minimumPulseWidth, kReferenceTriggerFilter.timebaseRate, kReferenceTriggerFilter.timebaseSource,
            kReferenceTriggerFilter.secondEnable, kStartTriggerEdge, kStartTriggerSource, kPauseTriggerFilter.enable,
            kPauseTriggerFilter.minimumPulseWidth, kPauseTriggerFilter.timebaseRate, kPauseTriggerFilter.timebaseSource,
            kPauseTriggerFilter.secondEnable, kPauseTriggerSource, kPauseTriggerLevel, kPauseTriggerExports, kReferenceTriggerExports,
            kExportedSampleClockBehavior, kSampleClockExports, kSampleTimebaseExports, kStartTriggerExports, kSampleClockTimestampEnable,
            kSampleClockTimestampTimescale, kSampleClockTimestamp, kConvertDelay, kConvertRate, kOwnSubsystem, kInputTransferBlockSize,
            kWatchdogInteraction, kResetCorrelator, kTimingEngineInUse, kNoSyncDomain, kSyncDomainStarted, kSyncDomainURI, kDeviceTimescaleURI,
            kSystemTimescaleURI, kStartTriggerCoordinatorID, kPauseTriggerTerminal, kPauseTriggerType, kPretriggerSamples, kReferenceTriggerTerminal,
            kReferenceTriggerType, kSampleClockEdge, kSampleClockFilter.enable, kSampleClockFilter.minimumPulseWidth, kSampleClockFilter.timebaseRate,
            kSampleClockFilter.timebaseSource, kSampleClockFilter.secondEnable, kMaximumSampleRate, kSampleRate, kSampleClockSource,
            kSampleClockTerminal, kSampleTimebaseEdge, kSampleTimebaseDivisor, kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimebaseTerminal,
            kSampleMode, kSamplesPerChannel, kRequestedTimingEngine, kSampleTimingType, kStartDelay, kStartDelayUnits, kStartTriggerTerminal,
            kStartTriggerType, kArmStartTimescale, kArmStartTime, kArmStartTimestampEnable, kArmStartTimestampTimescale, kArmStartTimestamp,
            kReferenceTriggerTimestampEnable, kReferenceTriggerTimestampTimescale, kReferenceTriggerTimestamp, kStartTriggerTimestampEnable,
            kStartTriggerTimestampTimescale, kStartTriggerTimestamp, kStartTriggerTimescale, kStartTriggerTime, kSignalID, kSignalKind, kSignalTime>;
constinit const iAttributeHash& kBRXDutyCycleMeasurementExpertAttributeHash =
    kHashOf<kDutyCycleInput.logicLevel, kDutyCycleEdge, kDutyCycleInput.terminal, kDutyCycleInput.configuration, kDutyCycleInput.filter.enable,
            kDutyCycleInput.filter.minimumPulseWidth>;
constinit const iAttributeHash& kBRXEventCountingExpertAttributeHash =
    kHashOf<kCountEdge, kCountDirectionInput.filter.enable, kCountDirectionInput.filter.minimumPulseWidth, kCountDirectionInput.logicLevel,
            kCountDirectionInput.configuration, kCountResetInput.filter.enable, kCountResetInput.filter.minimumPulseWidth, kCountResetEdge,
            kCountResetEnable, kCountResetInput.logicLevel, kCountResetValue, kCountResetInput.terminal, kCountResetInput.configuration,
            kCountInput.filter.enable, kCountInput.filter.minimumPulseWidth, kCountDirection, kCountDirectionInput.terminal,
            kCountGateInput.filter.enable, kCountGateInput.filter.minimumPulseWidth, kCountGateEnable, kCountGateInput.logicLevel,
            kCountGateInput.terminal, kCountGateInput.configuration, kCountGateLevel, kCountInitialValue, kCountInput.terminal,
            kCountInput.configuration, kCountInput.logicLevel>;
constinit const iAttributeHash& kBRXFrequencyMeasurementExpertAttributeHash =
    kHashOf<kFrequencyUnits, kFrequencyInput.terminal, kFrequencyInput.configuration, kFrequencyEdge, kFrequencyMethod, kFrequencyMeasurementTime,
            kFrequencyDivisor, kFrequencyInput.logicLevel, kFrequencyInput.filter.enable, kFrequencyInput.filter.minimumPulseWidth, kPeriodUnits,
            kPeriodInput.terminal, kPeriodInput.configuration, kPeriodEdge, kPeriodMethod, kPeriodMeasurementTime, kPeriodDivisor,
            kPeriodInput.logicLevel, kPeriodInput.filter.enable, kPeriodInput.filter.minimumPulseWidth>;
constinit const iAttributeHash& kBRXPositionMeasurementExpertAttributeHash =
    kHashOf<kEncoderType, kEncoderAInput.logicLevel, kEncoderAInput.terminal, kEncoderAInput.configuration, kEncoderBInput.logicLevel,
            kEncoderBInput.terminal, kEncoderBInput.configuration, kEncoderZInput.logicLevel, kEncoderZInput.terminal, kEncoderZInput.configuration,
            kZIndexEnable, kZIndexValue, kZIndexPhase, kEncoderAInput.filter.enable, kEncoderAInput.filter.minimumPulseWidth,
            kEncoderBInput.filter.enable, kEncoderBInput.filter.minimumPulseWidth, kEncoderZInput.filter.enable,
            kEncoderZInput.filter.minimumPulseWidth, kInitialAngle, kAngleUnits, kPulsesPerRevolution, kDistancePerPulse, kInitialPosition,
            kLengthUnits>;
constinit const iAttributeHash& kBRXPulseWidthMeasurementExpertAttributeHash =
    kHashOf<kPulseWidthInput.logicLevel, kPulseWidthEdge, kPulseWidthInput.terminal, kPulseWidthInput.configuration, kPulseWidthUnits,
            kPulseWidthInput.filter.enable, kPulseWidthInput.filter.minimumPulseWidth>;
constinit const iAttributeHash& kBRXVelocityMeasurementExpertAttributeHash =
    kHashOf<kVelocityAInput.filter.enable, kVelocityAInput.filter.minimumPulseWidth, kVelocityAInput.logicLevel, kVelocityAInput.terminal,
            kVelocityAInput.configuration, kVelocityBInput.filter.enable, kVelocityBInput.filter.minimumPulseWidth, kVelocityBInput.logicLevel,
            kVelocityBInput.terminal, kVelocityBInput.configuration, kVelocityEncoderType, kVelocityPulsesPerRevolution, kAngularVelocityUnits,
            kVelocityDistancePerPulse, kVelocityUnits, kVelocityDivisor, kVelocityMeasurementTime>;
constinit const iAttributeHash& kQRT5CDIODeviceExpertAttributeHash =
    kHashOf<kInputBufferSize, kInputOnboardBufferSize, kOutputBufferSize, kOutputOnboardBufferSize, kOverwriteMode, kInputWaitTime,
            kInputSyncLost.channels, kInputSyncLost.status, kInputWaitMode, kTiming8942, kTiming8941, kDevice8985, kTiming8943,
            kOutputStatus10728.channels, kOutputStatus10728.status, kModuleStatus, kRegenerationMode, kOutputWaitTime, kOutputSyncLost.channels,
            kOutputSyncLost.status, kOutputWaitMode, kDevice11976, kLargestLineCount>;
constinit const iAttributeHash& kQRT5CDIOInputTimingExpertAttributeHash =
    kHashOf<kChangeDetectionLines2, kChangeDetectionLines1, kReadBack, kReferenceTriggerFilter.enable, kReferenceTriggerFilter.minimumPulseWidth,
            kReferenceTriggerFilter.timebaseRate, kReferenceTriggerFilter.timebaseSource, kReferenceTriggerFilter.secondEnable, kReferenceTriggerEdge,
            kReferenceTriggerSource, kStartTriggerFilter.enable, kStartTriggerFilter.minimumPulseWidth, kStartTriggerFilter.timebaseRate,
            kStartTriggerFilter.timebaseSource, kStartTriggerFilter.secondEnable, kStartTriggerEdge, kStartTriggerSource, kPauseTriggerFilter.enable,
            kPauseTriggerFilter.minimumPulseWidth, kPauseTriggerFilter.timebaseRate, kPauseTriggerFilter.timebaseSource,
            kPauseTriggerFilter.secondEnable, kPauseTriggerSource, kPauseTriggerLevel, kTiming8814, kChangeDetectionExports, kPauseTriggerExports,
            kReferenceTriggerExports, kSampleClockExports, kStartTriggerExports, kSampleClockTimestampEnable, kSampleClockTimestampTimescale,
            kSampleClockTimestamp, kSegment, kTiming9554, kTiming9555, kInputTransferBlockSize, kWatchdogInteraction, kResetCorrelator, kNoSyncDomain,
            kSyncDomainStarted, kSyncDomainURI, kDeviceTimescaleURI, kSystemTimescaleURI, kStartTriggerCoordinatorID, kPauseTriggerTerminal,
            kPauseTriggerType, kChangeDetectionOverflow, kTiming8942, kTiming8941, kTiming8943, kReferenceTimebaseRate, kReferenceTimebaseSource,
            kPretriggerSamples, kReferenceTriggerTerminal, kReferenceTriggerType, kSampleClockEdge, kSampleClockFilter.enable,
            kSampleClockFilter.minimumPulseWidth, kSampleClockFilter.timebaseRate, kSampleClockFilter.timebaseSource, kSampleClockFilter.secondEnable,
            kMaximumSampleRate, kSampleRate, kSampleClockSource, kSampleClockTerminal, kSampleTimebaseEdge, kSampleTimebaseDivisor,
            kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimebaseTerminal, kSampleMode, kSamplesPerChannel, kSampleTimingType, kStartDelay,
            kStartDelayUnits, kRetriggerable, kStartTriggerTerminal, kStartTriggerType, kReferenceTriggerTimestampEnable,
            kReferenceTriggerTimestampTimescale, kReferenceTriggerTimestamp, kStartTriggerTimestampEnable, kStartTriggerTimestampTimescale,
            kStartTriggerTimestamp, kStartTriggerTimescale, kStartTriggerTime, kSignalID, kSignalKind, kSignalTime, kTiming12160>;
constinit const iAttributeHash& kQRT5CDIOOutputTimingExpertAttributeHash =
    kHashOf<kStartTriggerFilter.enable, kStartTriggerFilter.minimumPulseWidth, kStartTriggerFilter.timebaseRate, kStartTriggerFilter.timebaseSource,
            kStartTriggerFilter.secondEnable, kStartTriggerEdge, kStartTriggerSource, kPauseTriggerFilter.enable,
            kPauseTriggerFilter.minimumPulseWidth, kPauseTriggerFilter.timebaseRate, kPauseTriggerFilter.timebaseSource,
            kPauseTriggerFilter.secondEnable, kPauseTriggerSource, kPauseTriggerLevel, kTiming8814, kPauseTriggerExports, kSampleClockExports,
            kStartTriggerExports, kSampleClockTimestampEnable, kSampleClockTimestampTimescale, kSampleClockTimestamp, kSegment, kTiming9554,
            kTiming9555, kOutputTransferBlockSize, kWatchdogInteraction, kResetCorrelator, kNoSyncDomain, kSyncDomainStarted, kSyncDomainURI,
            kDeviceTimescaleURI, kSystemTimescaleURI, kStartTriggerCoordinatorID, kPauseTriggerTerminal, kPauseTriggerType, kTiming8942, kTiming8941,
            kTiming8943, kReferenceTimebaseRate, kReferenceTimebaseSource, kSampleClockEdge, kSampleClockFilter.enable,
            kSampleClockFilter.minimumPulseWidth, kSampleClockFilter.timebaseRate, kSampleClockFilter.timebaseSource, kSampleClockFilter.secondEnable,
            kMaximumSampleRate, kTiming12028, kSampleRate, kSampleClockSource, kSampleClockTerminal, kSampleTimebaseEdge, kSampleTimebaseDivisor,
            kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimebaseTerminal, kTiming10593, kDefaultRateAllowed, kSampleMode, kSamplesPerChannel,
            kSampleTimingType, kStartDelay, kStartDelayUnits, kRetriggerable, kStartTriggerTerminal, kStartTriggerType, kStartTriggerTimestampEnable,
            kStartTriggerTimestampTimescale, kStartTriggerTimestamp, kStartTriggerTimescale, kStartTriggerTime, kTiming12160>;
constinit const iAttributeHash& kQRT5CounterChannelExpertAttributeHash = kHashOf<kSyncUnlockBehavior>;
constinit const iAttributeHash& kQRT5CounterDeviceExpertAttributeHash =
    kHashOf<kInputSyncLost.channels, kInputSyncLost.status, kOutputSyncLost.channels, kOutputSyncLost.status>;
constinit const iAttributeHash& kQRT5CounterTimingExpertAttributeHash =
    kHashOf<kSampleClockTimestampEnable, kSampleClockTimestampTimescale, kSampleClockTimestamp, kArmStartTimescale, kArmStartTime,
            kArmStartTimestampEnable, kArmStartTimestampTimescale, kArmStartTimestamp, kStartTriggerTimestampEnable, kStartTriggerTimestampTimescale,
            kStartTriggerTimestamp, kStartTriggerTimescale, kStartTriggerTime, kResetCorrelator, kSyncDomainStarted, kSyncDomainURI,
            kDeviceTimescaleURI, kSystemTimescaleURI>;
}

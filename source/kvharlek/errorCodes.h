#pragma once
#include "kvgufu/status.h"

namespace nKVHARLEK_1_0 {
// Codes that several parts of the library raise, beside the host's own in kvgufu/status.h.
enum tErrorCode : i32 {
  kErrorNoCalibration = -50303,
  kErrorCannotReserve = -88708,
  kErrorPhysicalChannelInUse = -200072,
  kErrorUnsupportedValue = -200077,  // or outside its range
  kErrorMinimumNotBelowMaximum = -200082,
  kErrorNoReaderOrWriter = -200092,
  kErrorValuesDiffer = -200106,  // must be equal on all channels
  kErrorTimebaseRateUnknown = -200132,
  kErrorDelayNeedsTimebaseRate = -200149,
  kErrorDeviceNotFound = -200152,    // or its EEPROM layout is not supported
  kErrorInvalidConstants = -200157,  // of a calibration: beyond their limits, of no such kind, or too few bytes
  kErrorPhysicalChannelUnknown = -200170,
  kErrorDeviceAttributeNotAnswered = -200197,
  kErrorTooFewSamplesAfterTrigger = -200213,
  kErrorBufferWithoutClock = -200217,
  kErrorMechanismAgainstTiming = -200218,
  kErrorUnknownDevice = -200220,
  kErrorNeedsHardwareTiming = -200262,
  kErrorTimebaseConflict = -200308,  // source and rate disagree
  kErrorDeviceNotPresent = -200324,
  kErrorRateTooHigh = -200332,
  kErrorDelayTooShort = -200336,
  kErrorDelayTooLong = -200337,
  kErrorNoTemperature = -200338,
  kErrorBufferExceedsFIFO = -200341,
  kErrorReferenceTriggerNotFinite = -200358,
  kErrorSamplesLost = -200361,
  kErrorClockSourceConflict = -200414,
  kErrorDelayWithExternalClock = -200436,
  kErrorCalibrationNotPossible = -200445,
  kErrorAttributeNotSupported = -200452,
  kErrorChannelListDoesNotFit = -200461,
  kErrorTaskNotReserved = -200475,
  kErrorNoChannels = -200478,
  kErrorChannelOfOtherDevice = -200648,
  kErrorOnboardMemoryMustRegenerate = -200656,
  kErrorWaitModeWithBuffer = -200691,
  kErrorSampleMissing = -200697,
  kErrorBufferNotMultipleOfBlock = -200877,
  kErrorWaitModeAgainstTiming = -200923,
  kErrorReadWhileNotReserved = -200973,
  kErrorNotKnownBeforeReserve = -200983,
  kErrorSinglePointWithoutClock = -200997,
  kErrorClockWithoutBuffer = -201025,
  kErrorClockWithPolling = -201026,
  kErrorRateNotSet = -201087,
  kErrorTimebaseSourceConflict = -201088,
  kErrorTimebaseRateConflict = -201089,
  kErrorBulkSettingNotOnBus = -201262,
  kErrorConflictingAttributes = -201298,
  kErrorTimestampsNotEnabled = -209842,
  kErrorValueNotKnown = -213706,
  kErrorCodeOutOfRange = -223744,
  kErrorProductNotInTable = -223747,   // or its initializer
  kErrorFirmwareNotInTable = -223749,  // or a capability
  kWarningRateBelowMinimum = 200027,   // the slowest rate is taken in its place
  kWarningInvalidCalibration = 200046  // the table of the external calibration is damaged
};
}

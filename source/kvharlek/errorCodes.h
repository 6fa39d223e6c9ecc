#pragma once
#include "kvgufu/status.h"

namespace nKVHARLEK_1_0 {
// Codes that several parts of the library raise, beside the host's own in kvgufu/status.h.
enum tErrorCode : i32 {
  kErrorUnsupportedValue = -200077,  // or outside its range
  kErrorMinimumNotBelowMaximum = -200082,
  kErrorValuesDiffer = -200106,  // must be equal on all channels
  kErrorTimebaseRateUnknown = -200132,
  kErrorDeviceNotFound = -200152,  // or its EEPROM layout is not supported
  kErrorPhysicalChannelUnknown = -200170,
  kErrorDeviceAttributeNotAnswered = -200197,
  kErrorNeedsHardwareTiming = -200262,
  kErrorTimebaseConflict = -200308,  // source and rate disagree
  kErrorDeviceNotPresent = -200324,
  kErrorRateTooHigh = -200332,
  kErrorDelayTooShort = -200336,
  kErrorDelayTooLong = -200337,
  kErrorClockSourceConflict = -200414,
  kErrorCalibrationNotPossible = -200445,
  kErrorAttributeNotSupported = -200452,
  kErrorChannelListDoesNotFit = -200461,
  kErrorAttributeLocked = -200557,
  kErrorTimebaseSourceConflict = -201088,
  kErrorConflictingAttributes = -201298,
  kErrorTimestampsNotEnabled = -209842,
  kErrorValueNotKnown = -213706,
  kErrorCodeOutOfRange = -223744,
  kErrorProductNotInTable = -223747,  // or its initializer
  kErrorFirmwareNotInTable = -223749  // or a capability
};
}

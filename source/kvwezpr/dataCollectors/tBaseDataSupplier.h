#pragma once
#include "kvwez/calibrationData.h"

namespace nKVWEZPR4TUH100 {
class tBaseDataSupplier : public nKVWEZ110::iCalibrationDataSupplier {};  // of the suppliers that come with a device; the library has none
}

#pragma once
#include "calibrationSession.h"
#include "tProductDescriptor.h"

// Small steps of calibrators and their managers.
namespace nKVOVR100 {
// What the device says that it is. Null after an error: -223747 for an unknown product, -50004 for one without a calibration record.
const tProductDescriptor* askCalibratedProduct(tDriverProxy* device, tStatus2& status);
bool isDataInterface(const nKVVUX100::tClass& wanted);  // that of a collector or of a data-point strategy

tVector<tCIWString> expandChannelList(const tWString& list, tStatus2& status);  // "Mod1/ai0:1" gives two names
const tChannelRecord* findInputChannel(const tWString& physicalChannel, const tProductDescriptor& product, tStatus2& status);  // none: -50150
// The place of a channel's constants. Unless the context asks for referenced inputs, the gaps between the input codes are closed.
i32 mapCalibrationChannelIndex(const tCIWString& physicalChannel, const tCalibrationContext& context, const tProductDescriptor* product,
                               tStatus2& status);
void setCalibratedChannel(tCalibrationContext& context, const tProductDescriptor& product, u32 index, tStatus2& status);  // no such input: -50150

f64 getMean(const tVector<f64>& samples, tStatus2& status);

struct tFittedLine {
  f64 slope, intercept;
};
tFittedLine fitLineLeastSquares(std::span<const f64> x, std::span<const f64> y);  // of one length; not finite unless both have different values
}

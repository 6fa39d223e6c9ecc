#pragma once
#include "f64k.h"
#include "tChannelExpert.h"

namespace nKVOVX100 {
enum tScalingMode : u32 { kFromHereToEnd, kFromHereToStart, kFromStartToHere, kFromEndToHere };

// Joins the scaling of one channel expert to those above and below it: one call scales along the chain.
class tChannelExpertScaler : public virtual nKVVIQ200::iChannelExpertScaler {
 public:
  f64 scaleValue(f64 value, u32 boundSelector, u32 mode, u32 coerce, u32* inverted, tStatus2& status) override;

 protected:
  // Forward goes away from the hardware: from raw codes to volts, from volts to the user's units.
  virtual f64 scaleForward(f64 value, u32 boundSelector, u32 coerce, u32* inverted, tStatus2& status) = 0;
  virtual f64 scaleBackward(f64 value, u32 boundSelector, u32 coerce, u32* inverted, tStatus2& status) = 0;
  virtual void prepareScaling(tStatus2& status) = 0;  // before the first value, when the chain is complete
  void prepareScalingOnce(tStatus2& status);
  void connectToParentScaler(iChannelExpert* parent, tStatus2& status);
  void connectToChildScaler(iChannelExpert* child, tStatus2& status);

  nKVVIQ200::iChannelExpertScaler *parentScaler = nullptr, *childScaler = nullptr;  // null: the chain ends here

 private:
  bool isScalingPrepared = false;
};

struct tScaledLimits {                                                              // of a device's range, in the user's units
  tScaledLimits(f64 lowest, f64 highest, nKVVIQ200::iChannelExpertScaler* scaler);  // without a scaler they stay as they are
  f64 minimum, maximum;
  bool isSwapped = false;  // a falling scale: the minimum comes from the maximum
  u32 isInverted = 0;      // as the scaling of the minimum tells it
};
struct tRefusedValue {  // a value that a device can't take
  u32 attributeID = 0;
  f64 requested = 0, coerced = 0;
  f64 minimum = 0, maximum = 0;  // what the device can take
};

// Base of the experts of analog channels, whose values have limits: it explains a refused limit in the user's own units.
class tScalingChannelExpert : public tChannelExpert, public tChannelExpertScaler {
 public:
  tScalingChannelExpert() = default;
  tScalingChannelExpert(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, tStatus2& status)
      : tChannelExpert(newName, newTask, newParent, status) {
    connectToParentScaler(newParent, status);
  }
  void initialize(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

  // Is the channel's minimum or maximum in the device's range? If not, the error tells what the user can ask for.
  void validateMinMax(const tAttribute<f64>& limit, const tRange<f64k>& range, f64 tolerance, tAttributeKey<f64> otherLimit, bool isInput,
                      tStatus2& status);
  // Explains a refused value that lies within the scaled limits; another one is left to the caller. `channel`: the task's.
  static void validateScaledRange(iChannelExpert* channel, const tRefusedValue& value, const tScaledLimits& limits, bool isInput, tStatus2& status);

 protected:
  void prepareScaling(tStatus2& status) override { connectToChildScaler(child, status); }
};
}

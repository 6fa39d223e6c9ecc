#pragma once
#include "channelOptions.h"
#include "kvqyel/expressions.h"

namespace nKVOVX100 {
// Auto-zero: the module also measures its ground, once or with every sample, and that reading is subtracted from the channel's.
// While the mode is on, the channel is a user of a hidden channel for the ground, which all channels of the module share.
class tAIAutoZeroSubExpert final : public nKVVIQ200::iAttributeObserver {
 public:
  enum tCode : u32 { kOffCode, kOnceCode, kEverySampleCode };  // in a channel's front-end record
  struct tNames {                                              // all outlive the sub-expert
    const tCIWString *device = nullptr, *channel = nullptr, *physicalChannel = nullptr;
  };

  tAIAutoZeroSubExpert() = default;
  tAIAutoZeroSubExpert(const tAIAutoZeroSubExpert&) = delete;
  tAIAutoZeroSubExpert& operator=(const tAIAutoZeroSubExpert&) = delete;
  ~tAIAutoZeroSubExpert() override;
  void initialize(tZEBAttributeMap& attributes, const tFrontEndRecord& frontEnd, nKVVIQ200::iChannelTaskFacade& newTask, const tNames& newNames,
                  tStatus2& status);

  void verify(i32& modeOfScan, tStatus2& status);  // the channels that have a mode have the same; kNone before the first
  tCode getAutoZeroCode(tStatus2& status);
  // The subtraction is put together in two steps: the hidden channel may get its expression after this one.
  void wrapInputExpression(nKVQYEL200::iInputExpression*& expression, tStatus2& status);
  void attachZeroReferenceExpression(u32& changed, tStatus2& status);

 private:
  void attributeChanged(const iAttribute& before, iAttribute& attribute, tStatus2& status) override;
  bool isNeverZeroed() const;
  bool isOn(i32 errorForUnknownMode, tStatus2& status);
  void holdZeroReference(tStatus2& status);
  void releaseZeroReference(tStatus2& status);

  nKVVIQ200::iChannelTaskFacade* task = nullptr;
  tNames names;
  bool isSupported = false;
  nKVVIQ200::tAttributeObservable<i32> mode{kAutoZeroMode};
  tAttribute<tCIWString> referenceName{kGroundReferenceChannel};
  tCIWString heldName;                  // of the hidden channel while this one is its user, whatever the attribute is set to
  iChannelExpert* reference = nullptr;  // its expert
  nKVQYEL200::tInputSubtractExpression subtraction;
};
}

#pragma once
#include "expertInterfaces.h"

namespace nKVOVX100 {
// Base of the timing experts of analog and counter inputs, which keep no containers of attributes: a host that asks for one gets -50256.
class tTimingExpertWithoutContainers : public virtual iTimingExpert {
 public:
  using iTimingExpert::queryTimingAttributePtr;
  iAttribute* queryTimingAttributePtr(u32, u32, tStatus2& status) override { return refuse(status), nullptr; }
  u32 createTimingAttributeContainer(u32, tStatus2& status) override { return refuse(status), 0; }
  void destroyTimingAttributeContainer(u32, tStatus2& status) override { refuse(status); }

 private:
  static void refuse(tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
};
}

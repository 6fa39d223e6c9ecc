#pragma once
#include "tChassisInputChannelExpert.h"

namespace nKVOVX100 {
// The chassis's half of a counter channel or of a module's status channel. The chassis's device expert makes and drives it.
class tBRXChassisCIChannelExpert : public tChassisInputChannelExpert {
 public:
  tBRXChassisCIChannelExpert() : tChassisInputChannelExpert(kCounterTransferKeys) {}
  void lendTransferValues(tScanTransfer& scan, tStatus2& status);  // to a scan in which no channel counts; none of them is a wish then

 private:
  const iAttributeHash& getKeys() const override;
  void setUp(tStatus2& status) override;

  tAttribute<u32> counter11986{kCounter11986};
};
}

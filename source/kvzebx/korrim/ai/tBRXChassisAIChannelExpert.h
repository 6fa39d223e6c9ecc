#pragma once
#include "analogInputSettings.h"
#include "tChassisInputChannelExpert.h"

namespace nKVOVX100 {
// The chassis's share of an analog input channel. The chassis's device expert makes it, and its digitizer leads it through a compile.
class tBRXChassisAIChannelExpert : public tChassisInputChannelExpert {
 public:
  tBRXChassisAIChannelExpert() : tChassisInputChannelExpert(kAnalogTransferKeys) {}

  bool isHiddenGroundReference(tStatus2& status);    // its child is no module's analog input: -50150
  std::pair<u32, u32> getScanKey(tStatus2& status);  // slot, and input where the module converts all at once
  u32 getRawWidth(tStatus2& status);                 // bytes; a format that it doesn't know: -50150
  nKVOVR100::tAIFrontEndChannelRecord buildRecord(tStatus2& status);
  void takeScanValues(const tScanTransfer& scan, tStatus2& status) override;
  void inheritConditionValue(const tBRXChassisAIChannelExpert& sibling, tStatus2& status);

  tAttribute<u32> sampleWidth{kSampleWidth};

 private:
  const iAttributeHash& getKeys() const override;
  void setUp(tStatus2& status) override;
  bool hides(u32 id) const override;
  void compareWithScan(tScanTransfer& scan, tStatus2& status) override;

  const tChannelRecord* record = nullptr;
  nKVVIQ200::tAttributeEnum<tDataJustification> justification{kDataJustification};
  tAttribute<u32> conditionValue{kInputTransferConditionValue}, transfer8972{kInputTransfer8972};
  tAttribute<f64> scanTime{kPerChannelScanTime};
};
}

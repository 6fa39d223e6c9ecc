#pragma once
#include "inputTransfers.h"
#include "tChassisInputChannelExpert.h"

namespace nKVOVX100 {
// A member of the device expert of a chassis's analog or counter inputs. It has the attributes of the task's buffer and both transfers,
// and chooses at each compile: samples with a clock come by DMA, samples on demand are polled.
class tInputTransferChoice {
 public:
  struct tRules {
    u32 mechanismID;            // the channels' attribute, for reports
    u64 minimumBufferSize = 0;  // samples per channel, of a buffer that the user leaves open
  };
  // The identity and the fields are the owner's, and need not be filled yet.
  tInputTransferChoice(const tRules& rules, const tDeviceIdentity& chassis, const tInputSubsystemFields& fields)
      : rules(rules), fields(fields), dma(chassis, fields, stream), polled(chassis, fields, stream), chassis(chassis) {}
  // Adds its attributes to the map, before the defaults are applied.
  void initialize(iTaskFacade* task, u32 subsystemID, tZEBAttributeMap& attributes, tStatus2& status);

  // The steps of a compile. Before the first the owner describes the acquisition in `stream`, before the second the layout of a scan.
  // `choose` refuses what doesn't fit together and settles the scan's mechanism; a buffer that it chooses gets the spare samples on top.
  void choose(tScanTransfer& scan, i32 timingType, u64 spareSamples, tStatus2& status);
  u32 compile(tScanTransfer& scan, f64 maximumRate, tStatus2& status);  // gives the stream's ID; the scan's values become the transfer's

  iDataTransferSubExpert* getChosen() const { return chosen; }  // null before the first compile

  tInputStream stream;
  tAttribute<u64> onboardBufferSize{kInputOnboardBufferSize};  // the owner computes it

 private:
  void refuseBulkSettings(const tScanTransfer& scan, tStatus2& status) const;
  void checkClocked(const tScanTransfer& scan, i32 timingType, tStatus2& status) const;
  void checkOnDemand(const tScanTransfer& scan, i32 timingType, tStatus2& status) const;
  void checkWaitMode(i32 mechanism, i32 timingType, tStatus2& status) const;
  void settleOpenAttributes(u64 spareSamples, tStatus2& status);

  const tRules rules;
  const tInputSubsystemFields fields;
  tAttribute<u64> bufferSize{kInputBufferSize};
  nKVVIQ200::tAttributeEnum<tOverwriteMode> overwriteMode{kOverwriteMode};
  nKVVIQ200::tAttributeEnum<tWaitMode> waitMode{kInputWaitMode};
  tAttribute<f64> waitTime{kInputWaitTime};
  tBRXChassisInputDMADataTransferSubExpert dma;
  tBRXChassisInputPolledDataTransferSubExpert polled;
  const tDeviceIdentity& chassis;
  tChassisInputTransfer* chosen = nullptr;
  bool usesDMA = false;
};
}

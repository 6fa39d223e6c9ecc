#pragma once
#include "tBRXCartridgeSerialDIOSubExpert.h"
#include "tDeviceExpert.h"
#include "tModuleLineClocking.h"

namespace nKVOVX100 {
// The digital lines of one module in a task. The host makes it by name, below the expert of its chassis, which has the timing, the stream
// and the list of control operations. It loads the module's program, and lets one sub-expert serve its parallel or serial port.
// Without channels it is passed over.
class tBRXCartridgeDIODeviceExpert : public tDeviceExpert,
                                     public virtual iAttributeProvider,
                                     private nKVVIQ200::iAttributeCommittalStrategy,
                                     private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  void setParentExpert(iDeviceExpert* newParent, tStatus2& status) override;  // one that keeps no list of operations: -89000
  iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) override;
  void disableChannel(const tCIWString& name, tStatus2& status) override;
  void exportDeviceAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  void analyzeChannels(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;

  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  using tDeviceExpert::queryDeviceAttributePtr;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* getAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override { return attributes.getAttributePtr(id, status); }

  u32 getSlotNumber(tStatus2& status) { return status.isFatal() ? 0 : slotNumber.getValue(status); }  // from 0
  bool hasChannels() const { return !channels.getAll().empty(); }

 private:
  void setUp(tStatus2& status) override;
  void setUpProcessor(tStatus2& status);
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override;
  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }
  void nameReservedLineAsModuleDoes(tStatus2& status) const;
  iTimingExpert* needTiming(tStatus2& status) const;

  bool commit(iAttribute& attribute, tStatus2& status) override;    // of a channel's filter width
  void retrieve(iAttribute& attribute, tStatus2& status) override;  // of the two statuses
  void retrieveFlaggedChannels(tStatus2& status);
  u32 ask(u32 request, tStatus2& status);

  tAttribute<tVector<tCIWString>> flaggedChannels{kOutputStatus10728.channels};
  tAttribute<u32> moduleStatus{kModuleStatus}, slotNumber{kSlotNumber}, fifoID{kFIFOSettingsID};
  tAttribute<u32> serialIndex{kSerialLineParameter}, lineRequestID{kLineRequestID};  // the chassis sets both, on serial modules

  tModuleProcessor processor;
  tModuleLineFilters filters;
  std::optional<tLineModule> parts;  // this and the next three come with the parent
  std::optional<tModuleLineClocking> clocking;
  std::optional<tBRXCartridgeParallelDIODirectionSubExpert> parallel;
  std::optional<tBRXCartridgeSerialDIOSubExpert> serial;
  tChannelList<tBRXCartridgeDIOChannelExpert> channels;
  const nKVVIQ200::tPhysicalChannelConfiguration* placeAtParent = nullptr;  // of the channel that is being made
};
}

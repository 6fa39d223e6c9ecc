#pragma once
#include "outputTransfers.h"
#include "tBRXChassisAOTimingExpert.h"
#include "tBRXChassisStatusCollectorSubExpert.h"
#include "tChassisServices.h"
#include "tOutputDeviceExpert.h"
#include "tSyncWatch.h"

namespace nKVOVX100 {
// The analog outputs that a task has on one chassis: their order in the stream, their buffer, and the way in which their codes travel.
// The host makes it by name and gives it the experts of the modules as children. It speaks for all of them when the task is run.
class tBRXChassisAODeviceExpert : public tOutputDeviceExpert, public virtual nKVQYEL200::iTerminalProviderExpert {
 public:
  ~tBRXChassisAODeviceExpert() override;
  void addChildExpert(iDeviceExpert* child, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  using tOutputDeviceExpert::queryDeviceAttributePtr;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;

  void analyzeChannels(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;  // not compiled: -50150
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  using tChannel = tBRXChassisAOChannelExpert;

  void setUp(tStatus2& status) override;
  bool hasChannel(const tCIWString& name) const override { return channels.find(name); }
  iChannelExpert* makeOutput(const tCIWString& name, const tCIWString& physicalName, u32 index, iChannelExpert* parentChannel,
                             tStatus2& status) override;
  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }

  const tChassisRecord& getChassis() const { return *identity.product->chassis; }
  tChannel& getFirstChannel() const { return *channels.getAll().front(); }
  template <class T>
  bool isSetOnAnyChannel(tTransferAttribute<T> tChannel::*attribute) const;  // by the user
  bool isOnDemand(tStatus2& status);
  bool needChannels(tStatus2& status) const;

  void takeBackTransferChoices(tStatus2& status);
  void checkAgreesWithFirst(tChannel& channel, tStatus2& status);
  void checkOnboardRegeneration(tChannel& channel, tStatus2& status);
  void chooseSegment(tStatus2& status);

  i32 chooseBuffer(tStatus2& status);
  void orderChannels(tStatus2& status);
  void chooseMechanism(i32 mechanism, i32 timingMode, tStatus2& status);
  void compileConverters(i32 timingMode, tStatus2& status);
  void chooseTransfer(i32 timingMode, tStatus2& status);

  tAttribute<u64> bufferSize{kOutputBufferSize}, onboardBufferSize{kOutputOnboardBufferSize};  // samples of each channel
  nKVVIQ200::tAttributeEnum<tRegenerationMode> regenerationMode{kRegenerationMode};
  nKVVIQ200::tAttributeEnum<tWaitMode> waitMode{kOutputWaitMode};
  tAttribute<f64> waitTime{kOutputWaitTime};
  tBRXChassisStatusCollectorSubExpert collectors[4] = {kOutputStatus10730, kOutputStatus10728, kOutputStatus12475, kOutputStatus10732};

  tChassisServices services;
  tSyncWatch syncWatch;
  tSettingsManager<nKVOVR100::tMultiAO_DACSettings> converters;
  tNamedInstance<tBRXChassisAOTimingExpert> timing;
  tChassisOutputs channels;  // from the first compile on in the order of the stream

  tChassisAOBulkTransferSubExpert regenerating;
  tChassisAOBulkNonRegenTransferSubExpert streaming;
  tChassisAOImmedDataTransferSubExpert immediate;
  tOutputTransfer* transfer = nullptr;  // one of these three; null before the first compile
  u32 sampleWidth = 0;                  // bytes: the widest code that the task ever had
};
}

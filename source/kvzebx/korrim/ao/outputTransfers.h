#pragma once
#include "channels.h"
#include "dataTransfers.h"
#include "dmaAdaptors.h"
#include "tBRXChassisAOChannelExpert.h"
#include "tZEBAttributeMap.h"

// The three ways in which the codes of analog outputs reach a chassis. Its device expert owns one of each, and chooses at each compile.
namespace nKVOVX100 {
class tBRXChassisAOTimingExpert;
using tChassisOutputs = tChannelList<tBRXChassisAOChannelExpert>;

u32 getUsedSlotMask(const tChassisOutputs& channels);  // bit 0: slot 1

// What the three share: the place of each channel in the stream, and the reports of attributes that a transfer can't work with.
class tOutputTransfer : public iDataTransferSubExpert {
 public:
  struct tContext {  // what the device expert lends; it outlives the transfers, and has channels whenever they compile
    iTaskFacade* task = nullptr;
    const tDeviceIdentity* chassis = nullptr;
    tZEBAttributeMap* attributes = nullptr;  // of the device
    tBRXChassisAOTimingExpert* timing = nullptr;
    const tChassisOutputs* channels = nullptr;
  };

  // The bytes that each code takes in the stream. Gives the samples of each channel that the device can hold.
  virtual u32 setSampleWidth(u32 bytes);

 protected:
  const tOutputRecord& getRecord() const { return *context.chassis->product->analogOutput; }
  u32 getChannelCount() const { return static_cast<u32>(context.channels->getAll().size()); }
  tBRXChassisAOChannelExpert& getFirstChannel() const { return *context.channels->getAll().front(); }
  virtual u32 getFIFOSize() const { return getRecord().fifoSize; }  // samples of all channels

  void placeChannels(u32 streamID, u32 bytesPerCode, tStatus2& status);  // one behind the other, and tells the timing controller their order
  void refuseMechanism(i32 code, tStatus2& status) const;
  void refuseWaitMode(tStatus2& status) const;

  tContext context;
  u32 sampleWidth = 0;
};

// Each write goes to the converters at once. For tasks on demand, with or without a clock.
class tChassisAOImmedDataTransferSubExpert : public tOutputTransfer {
 public:
  ~tChassisAOImmedDataTransferSubExpert() override;
  void initialize(const tContext& newContext, u32 converterID, tStatus2& status);
  void compile(tStatus2& status) override;
  void release(tStatus2& status) override;
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  tHandle<&nKVQYEL200::tStreamFlavorFactory::destroyStreamFlavor> flavor;
  nKVQYEL200::tTerminal terminal;
  tSettingsManager<nKVOVR100::tAOImmedTransferSettings> transfer;
};

// A buffer goes by DMA into the memory of the device, which repeats it by itself.
class tChassisAOBulkTransferSubExpert : public tOutputTransfer {
 public:
  ~tChassisAOBulkTransferSubExpert() override;
  void initialize(const tContext& newContext, tStatus2& status);
  void compile(tStatus2& status) override;
  void release(tStatus2& status) override;
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 protected:
  virtual u32 getWordSize() const { return sampleWidth; }  // bytes in which a segment takes its codes

  tSettingsManager<nKVOVR100::tOutputDMATransferSettings> transfer;

 private:
  u32 computeFrameSize() const;
  void configureWaiting(u64 bufferSize, tStatus2& status);
  void checkBuffer(u64 bufferSize, tStatus2& status);
  void configureBuffer(u64 bufferSize, tStatus2& status);
  void configureEndpoint(u64 bufferSize, tStatus2& status);

  tHandle<&nKVPUQDX100::tDMAExpertFactory::destroyOutputExpert> dma;
};

// The host sends every sample. An adaptor in each segment hands them to the modules.
class tChassisAOBulkNonRegenTransferSubExpert : public tChassisAOBulkTransferSubExpert {
 public:
  void compile(tStatus2& status) override;
  void release(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  u32 getFIFOSize() const override;
  u32 getWordSize() const override { return sizeof(u32); }

  tDMAAdaptorList adaptors;
};
}

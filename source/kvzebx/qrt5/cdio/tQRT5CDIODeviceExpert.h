#pragma once
#include "controlOperations.h"
#include "kvjwx/tDigDeviceExpert.h"
#include "tCDIOStreamBuilder.h"
#include "tQRT5CDIOInputTimingExpert.h"
#include "tQRT5CDIOOutputTimingExpert.h"

namespace nKVZODCF100 {
class tDeviceConfiguration;
}

namespace nKVOVX100 {
// The digital lines of a device whose timing engine can clock them. The host makes it by name. At each compile it decides how the task's
// samples travel, judges what depends on that, and has the builder of that kind of stream. The first channel tells the direction.
class tQRT5CDIODeviceExpert : public nKVJWX100::tDigDeviceExpert, public tControlProvider {
 public:
  void initialize(iTaskFacade* newTask, IkojObjectEZPtr storedDevice, tStatus2& status) override;
  void compile(tStatus2& status) override;
  void exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  using tDigDeviceExpert::queryDeviceAttributePtr;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 protected:
  nKVJWX100::tDigDeviceCapabilities* _createDeviceCapabilities(tStatus2& status) override;
  nKVJWX100::tImmedDigSettingsBuilder* _createImmedDigSettingsBuilder(tStatus2& status) override;
  nKVJWX100::tDigChannelExpert* _createChannelExpert(tStatus2& status) override;
  nKVJWX100::tLineTree* _createLineTree(tStatus2& status) override;
  nKVJWX100::tChannelGroup* _createChannelGroup(tStatus2& status) override;
  virtual tCDIOStreamBuilder* _createInputStreamBuilder(tStatus2& status);
  virtual tCDIOStreamBuilder* _createChangeDetectionStreamBuilder(tStatus2& status);
  virtual tCDIOStreamBuilder* _createOutputStreamBuilder(tStatus2& status);

  // For a chassis: the last steps before the builders compile, and what stands between the start of the stream and that of the clock.
  virtual void _prepareImmedDigSettingsBuilder(tStatus2&) {}
  virtual void _computeStreamByteOffsets(tStatus2&) {}
  virtual void addPrimingOperations(tControlOperationAdder&, tStatus2&) {}

  tDirection getDirection() const { return channels.empty() ? kInput : channels.front()->getChannelType(); }
  tCDIOTimingExpert& getTiming() { return getSide().timing; }
  const tDeviceIdentity& getDevice() const { return device->getIdentity(); }

  struct tSide {  // what inputs and outputs both have
    tCDIOTimingExpert& timing;
    u32 mechanismID;
    tAttribute<u64> bufferSize, onboardBufferSize;
    tAttribute<i32> waitMode;
    tAttribute<f64> waitTime;  // s
  };
  tSide& getSide() { return getDirection() == kInput ? input : output; }

  tCDIODeviceCapabilities* device = nullptr;  // both belong to the framework
  tCDIODeviceNode* node = nullptr;
  tCDIOStreamBuilder* timedBuilder = nullptr;  // the stream builder, unless the task is on demand
  tTerminals terminals;
  tZEBAttributeMap attributes;
  tQRT5CDIOOutputTimingExpert outputTiming;
  tQRT5CDIOInputTimingExpert inputTiming;
  tSide input{inputTiming,
              kDigitalInputTransferMechanism,
              tAttribute<u64>(kInputBufferSize),
              tAttribute<u64>(kInputOnboardBufferSize),
              tAttribute<i32>(kInputWaitMode),
              tAttribute<f64>(kInputWaitTime)};
  tSide output{outputTiming,
               kDigitalOutputTransferMechanism,
               tAttribute<u64>(kOutputBufferSize),
               tAttribute<u64>(kOutputOnboardBufferSize),
               tAttribute<i32>(kOutputWaitMode),
               tAttribute<f64>(kOutputWaitTime)};
  tAttribute<u32> largestLineCount{kLargestLineCount};

 private:
  static tError refuse(i32 code, std::source_location where = std::source_location::current());
  tAgreedValue& getMechanism() { return node->transfers[getDirection()].mechanism; }
  i32 getBufferedMechanism() const { return device->isOnBus() ? kNetworkDMA : kDMA; }

  tAccessMode chooseAccessMode(tStatus2& status);
  tAccessMode chooseForChangeDetection(tStatus2& status);
  void checkSignal(i32 expectedKind, tStatus2& status);
  void changeStreamBuilder(tAccessMode mode, tStatus2& status);

  // In transferRules.cpp.
  void raiseMechanismConflict(bool namesBufferFirst, tStatus2& status);
  const tSubdeviceNode* findUnclockedPort() const;
  void checkPortsAreClocked(tStatus2& status);
  void agreeOnChangeTransfer(tStatus2& status);
  void setUpWithoutBuffer(tStatus2& status);
  void setUpInput(tStatus2& status);
  void settleInputBuffer(tStatus2& status);
  u64 getDefaultInputBufferSize(tStatus2& status);
  void setUpOutput(tStatus2& status);
  void settleOutputBuffer(tStatus2& status);
  void settleSinglePointOutput(tStatus2& status);
  void checkSinglePointBuffer(tStatus2& status);
  void settleWaiting(tStatus2& status);

  // In changeDetectionLines.cpp.
  void selectChangeDetectionLines(tStatus2& status);
  void selectLines(const tVector<tCIWString>& names, bool tCDIOLineNode::*isSelected, tVector<u32>& outsideTask, tStatus2& status);
  tVector<tCIWString> findOwnLines(const nKVZODCF100::tDeviceConfiguration& devices, const tCIWString& name, tStatus2& status) const;

  nKVVIQ200::tAttributeEnum<tOverwriteMode> overwriteMode{kOverwriteMode};
  nKVVIQ200::tAttributeEnum<tRegenerationMode> regenerationMode{kRegenerationMode};
};
}

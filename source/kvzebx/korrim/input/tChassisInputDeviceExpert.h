#pragma once
#include "controlOperations.h"
#include "tChassisInputTimingExpert.h"
#include "tChassisServices.h"
#include "tDeviceExpert.h"
#include "tInputTransferChoice.h"
#include "tSyncWatch.h"

namespace nKVOVX100 {
// Base of the device experts of a chassis's analog and counter inputs. The experts of the modules are its children; the host deletes them
// first. A derived class has the subsystem's settings and the timing expert, and puts the steps of a compile in order.
class tChassisInputDeviceExpert : public tDeviceExpert,
                                  public virtual iBRXChassisInputDeviceExpert,
                                  public virtual nKVQYEL200::iTerminalProviderExpert,
                                  public tControlProvider {
 public:
  void addChildExpert(iDeviceExpert* child, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;
  using tDeviceExpert::queryDeviceAttributePtr;
  void analyzeTiming(tStatus2& status) override;
  u32 getChannelSlotMask(tStatus2& status) override;
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;  // not compiled: -50150
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 protected:
  virtual tChassisInputTimingExpert& getTiming() = 0;
  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }

  // A step of `setUp`, once the subsystem has its ID and the map its keys. The defaults follow.
  void setUpInput(tPrimitiveRegistration& newSubsystem, const tInputSubsystemFields& newFields, const tInputTransferChoice::tRules& rules,
                  tStatus2& status);

  // Steps of `compile`.
  void beginCompile(const char* subsystemKind, tStatus2& status);                // names the subsystem by its engine; no channels: -200478
  void chooseTransfer(tScanTransfer& scan, u64 spareSamples, tStatus2& status);  // after the timing is compiled
  u32 compileTransfer(tScanTransfer& scan, u32 bytesPerScan, u32 sampleWidth, tStatus2& status);  // tells the channels; gives the stream's ID
  void commitSettings(tStatus2& status);                                                          // the subsystem's, and those of all that serves it

  // Where the lists of control operations differ.
  virtual bool endsModulesBackwards() const { return false; }
  virtual void addBeforeTimingStarts(tControlList&) {}

  tChassisInputChannels channels;
  std::optional<tInputTransferChoice> transfer;  // from `setUpInput` on
  tChassisServices services;
  tSyncWatch syncWatch;

 private:
  tPrimitiveRegistration* subsystem = nullptr;
  nKVOVR100::tKorrimSubsystemResourceRecord* bank = nullptr;
};
}

#pragma once
#include "expertInterfaces.h"
#include "inputTimingSettings.h"
#include "tRouteSet.h"
#include "tSettingsManager.h"
#include "tTimingExpertWithoutContainers.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
class tAIScanlist;
class tBRXCartridgeAISampleClockSubExpert;

struct tModuleDeferredRoutes {  // of the chassis: they take a module's routes whose terminals only the runtime knows
  tSettingsManager<tDeferredRoutingSettings>* timingEngine[2] = {};  // modules add to the first of each pair, and commit all that have routes
  tSettingsManager<tDeferredRoutingSettings>* syncPulse[2] = {};
};

// The timing of one module's analog inputs. The module's device expert makes it by name and compiles it; the timing expert of the chassis
// pushes its choices into the attributes and has it analyze them. The kind of converter decides which clocks it has.
class tBRXCartridgeAITimingExpert : public tTimingExpertWithoutContainers,
                                    public virtual iBRXCartridgeAITimingExpert,
                                    public virtual iTimingExpertWithQueryInterface,
                                    public virtual iCapsProvider {
 public:
  tBRXCartridgeAITimingExpert();
  ~tBRXCartridgeAITimingExpert() override;

  // For the device expert, which owns all that it hands in.
  void initialize(iTaskFacade* task, const tDeviceIdentity& newModule, tAIScanlist& newChannels, iTerminalUtilities& newTerminals, tStatus2& status);
  void setParentTimingExpert(iTimingExpert* chassisTiming) { parent = chassisTiming; }
  void setModuleSettingIDs(const nKVOVR100::tModulePrimitivesRecord& ids, tStatus2& status);
  void updateChannelCount(tStatus2& status);
  bool getChannelModeFlag() const { return isPerChannelMode; }
  void compile(tStatus2& status) override;  // after the chassis's
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;

  // For the chassis.
  void setChannelModeFlag(bool isPerChannel) { isPerChannelMode = isPerChannel; }  // its transfer condition is kPerChannelMode
  void setTriggerUpdateEnabled(bool isEnabled) { isTriggerUpdateEnabled = isEnabled; }
  void setDeferredRoutingSettings(const tModuleDeferredRoutes& newRoutes) { deferredRoutes = newRoutes; }  // before each compile
  void updateTimebaseDivisor(tStatus2& status) override;
  void updateFromChannels(tStatus2& status) override;
  u32 getUserADCTimingCode(tStatus2& status) const;  // of the converter's mode that the user has set; 0: none
  u32 getSlotIndex() const override { return module ? module->slotIndex : kAllOnes; }
  const tGUID& getDevice() const override { return module->device; }
  const tProductDescriptor* getCaps() const override { return module ? module->product : nullptr; }

  // A module without channels in the task has only the attributes by which the chassis tells the kinds of modules apart.
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) override;
  using tTimingExpertWithoutContainers::queryTimingAttributePtr;
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;  // none can be saved: one that is set is an error
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

 private:
  bool hasParent(tStatus2& status) const;  // none: -89000
  void routeSampleClock(u32 engine, tStatus2& status);
  void fillAcquisition(u32 engine, tStatus2& status);

  const tDeviceIdentity* module = nullptr;
  tAIScanlist* channels = nullptr;
  iTerminalUtilities* terminals = nullptr;
  iTimingExpert* parent = nullptr;
  tSlot slot;
  tModuleDeferredRoutes deferredRoutes;
  bool isPerChannelMode = false, isTriggerUpdateEnabled = true;

  mutable tZEBAttributeMap attributes;  // its look-ups change nothing
  tAttribute<u32> settingsID{kTimingControllerSettingsID}, channelCount{kModuleChannelCount};
  tAttribute<f64> slowRateLimit{kSlowRateLimit};
  tAttribute<i32> syncRole{kSyncRole};
  tSettingsManager<nKVOVR100::tInputTimingControllerSettings> controller;
  tRouteSet actionBitRoute, clockRoutes;
  std::unique_ptr<iBRXCartridgeAnalogTriggerSubExpert> analogTrigger;  // null: the module has no comparator
  std::unique_ptr<tBRXCartridgeAISampleClockSubExpert> sampleClock;    // with the timebase or convert clock that it needs
};
}

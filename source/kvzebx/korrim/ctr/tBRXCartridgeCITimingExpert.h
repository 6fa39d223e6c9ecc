#pragma once
#include "attributeStates.h"
#include "controlOperations.h"
#include "expertInterfaces.h"
#include "inputTimingSettings.h"
#include "tRouteSet.h"
#include "tSettingsManager.h"
#include "tTimingExpertWithoutContainers.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
// The timing of a module's counters: it brings sample clock and arm start from the chassis to them, or the arm start from a line of the
// module to the chassis. The module's device expert owns and compiles it; the chassis's timing expert sets its attributes before that.
class tBRXCartridgeCITimingExpert : public tTimingExpertWithoutContainers,
                                    public virtual iBRXCartridgeAITimingExpert,
                                    public virtual iTimingExpertWithQueryInterface {
 public:
  // Module and terminals outlive it.
  void initialize(iTaskFacade* task, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals, tStatus2& status);

  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) override;
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override;  // without channels it has only their count
  using tTimingExpertWithoutContainers::queryTimingAttributePtr;
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { attributes.exportAttributes(writer, status); }
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

  void updateTimebaseDivisor(tStatus2&) override {}
  void updateFromChannels(tStatus2& status) override;
  void compile(tStatus2& status) override;
  u32 getSlotIndex() const override { return module ? module->slotIndex : kAllOnes; }
  const tGUID& getDevice() const override { return module->device; }

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const { tControlList(adder, status).add(routes, code); }

  bool hasChannels() const { return channelCount.getCoercedValue() != 0; }
  bool isArmStartSourceLocal() const { return isSourceLocal; }  // as last compiled
  f64 getFilterTimebaseRate() const { return module->product->counters->timebaseRate; }
  void resetArmStart(tStatus2& status);  // forgets all that the chassis has told of it

  // Set by the device expert.
  iTimingExpert* chassisTiming = nullptr;
  tAttribute<u32> channelCount{kModuleChannelCount};
  tSettingsManager<nKVOVR100::tInputTimingControllerSettings> controller;

  // Set by the chassis.
  tSettingsManager<tDeferredRoutingSettings>* engineRouting = nullptr;  // takes the routes that name the timing engine; committed here
  const tBRXCartridgeCITimingExpert* armStartModule = nullptr;          // has the source on one of its lines; null: none has
  tAttribute<i32> timingType{kSampleTimingType};
  tAttribute<f64> sampleRate{kSampleRate};
  tAttribute<tCIWString> armStartSource{kArmStartSource};
  tAttribute<i32> armStartEdge{kArmStartEdge};
  tAttribute<u32> isArmedByChassis{kArmStartFromChassis}, armStartFilterEnable{kArmStartFilter.enable};
  tAttribute<f64> armStartFilterWidth{kArmStartFilter.minimumPulseWidth};

 private:
  enum tRoute : u32 { kActionBit, kToReady, kToTimer, kToOversample, kArmStart, kToConvertPulse, kToSampleClock };  // in the order of commit

  tCIWString getSlotTerminal(const char* signal, tStatus2& status) const;
  void compileSampleClock(u32 engine, tStatus2& status);
  void compileArmStart(tStatus2& status);
  bool isOwnLine(const tCIWString& source, tStatus2& status) const;
  tCIWString getOversampleLineOf(const tBRXCartridgeCITimingExpert* other, tStatus2& status) const;
  void connect(tRoute route, const tCIWString& source, const tCIWString& destination, tStatus2& status);

  const tDeviceIdentity* module = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tZEBAttributeMap attributes;
  tAttribute<u32> controllerID{kTimingControllerSettingsID};
  tAttribute<i32> sampleClockEdge{kSampleClockEdge};
  tAttribute<f64> maximumSampleRate{kMaximumSampleRate};
  tAttribute<tCIWString> sampleClockSource{kSampleClockSource};
  tRouteSet routes;
  bool isSourceLocal = false;
};
}

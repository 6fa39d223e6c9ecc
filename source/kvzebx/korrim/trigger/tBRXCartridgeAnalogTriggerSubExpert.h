#pragma once
#include "analogInputSettings.h"
#include "analogTriggerRegistrations.h"
#include "tError.h"
#include "tSettingsManager.h"
#include "tThresholdCoder.h"

namespace nKVOVX100 {
// A module's side of the analog triggers. The triggers of the chassis register here, and it turns them into the codes of the comparator:
// settings of its own where the channels share one, records for the module's timing where each has its own.
// The module's timing expert makes one when its product has `analogTrigger`.
class tBRXCartridgeAnalogTriggerSubExpert : public virtual iBRXCartridgeAnalogTriggerSubExpert {
 public:
  // All four outlive it.
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& module, const iModuleChannels& newChannels,
                  nKVDUZ220::iTerminalUtilities& newTerminals, tStatus2& status);

  void setCartridgePrimitiveIDs(u32 miscID, u32 processorID, u32 busID, tStatus2& status) override;
  void setFiniteAcquisition(bool newIsFinite, tStatus2& status) override;
  void compile(tStatus2& status) override;
  void commit(tStatus2& status) override;
  void uncommit(tStatus2& status) override { manager.uncommit(status); }
  void addComparatorRecords(tVector<nKVOVR100::tAnalogComparatorRecord>& records, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const override;

  bool isTriggerSourceOnCartridge(const tAttribute<tCIWString>& source, tStatus2& status) override;
  void getValidTriggerSources(u32 sourceAttributeID, tVector<tCIWString>& sources, tStatus2& status) override;
  void registerAnalogEdgeTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) override;
  void registerAnalogMultiEdgeTrigger(const tAnalogMultiEdgeRegistration& trigger, tStatus2& status) override;
  void registerAnalogLevelTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) override;
  void registerAnalogWindowTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) override;
  void unregisterTrigger(const iBRXChassisTriggerSubExpert* key, tStatus2& status) override;
  bool isComparatorOutputInverted(tStatus2& status) const override;
  const tCIWString& getComparisonEventTerminal() const override { return comparisonEvent; }
  bool hasChannelComparators() const override { return getRecord().hasChannelComparators; }
  u32 getSignalModifiers() const override;
  u32 getAnalogTriggerKindCode() const override { return getRecord().kind; }

 private:
  enum class tForm { kNone, kLevel, kWindow };
  struct tTrigger : tAnalogTriggerRegistration {
    i32 condition;  // kAboveLevel, kBelowLevel, kInsideWindow or kOutsideWindow
  };
  struct tWatchedChannel {  // by the name that `compile` saw: later a strategy may put a terminal into the source attribute
    tCIWString name;
    tThresholdCodes codes;
    i32 slope;
  };
  using tTriggers = std::span<const tTrigger* const>;

  const tAnalogTriggerRecord& getRecord() const { return *input->analogTrigger; }
  void enter(const tTrigger& trigger, tStatus2& status);

  tVector<iBRXAIChannelQueries*> getChannels(tStatus2& status) const;
  iBRXAIChannelQueries* findChannel(const tCIWString& name, tStatus2& status) const;  // null: not in the task, or not on this module
  bool isMultiEdgeSourceListOnCartridge(const tAttribute<tCIWString>& source, tStatus2& status) const;
  bool isInternalChannel(const tCIWString& name, tStatus2& status) const;

  tError startConflict(i32 code, std::source_location where = std::source_location::current()) const;
  template <class T>
  void refuseDifference(const tAttribute<T>& first, const tAttribute<T>& other, tStatus2& status) const;
  template <class T>
  void requireAgreement(tTriggers active, tAttribute<T>* tAnalogTriggerRegistration::*attribute, const auto& differs, tStatus2& status) const;
  void checkACCouplingSupport(tStatus2& status) const;
  void checkFiniteAcquisition(const tAttribute<i32>& type, tStatus2& status) const;
  tForm determineTriggerKind(tStatus2& status) const;
  tAnalogTriggerSourceInfo getTriggerSourceInfo(const tCIWString& name, tStatus2& status) const;
  tAnalogTriggerSourceInfo checkCommonTriggerSource(tTriggers active, tStatus2& status) const;
  tThresholdCodes computeCodes(const tTrigger& trigger, const tAnalogTriggerSourceInfo& source, tStatus2& status) const;
  void computeTriggerCodes(tTriggers active, const tAnalogTriggerSourceInfo& source, tStatus2& status);
  void checkTriggerCoupling(tTriggers active, const tAnalogTriggerSourceInfo& source, tStatus2& status);
  void compileSharedComparator(tTriggers active, tStatus2& status);
  void compileChannelComparators(tTriggers active, tStatus2& status);
  void compileMultiEdge(tStatus2& status);
  void watchEdge(tStatus2& status);

  iTaskFacade* task = nullptr;
  const tInputRecord* input = nullptr;
  tGUID device;
  const iModuleChannels* channels = nullptr;
  nKVDUZ220::iTerminalUtilities* terminals = nullptr;
  tCIWString comparisonEvent;
  tSettingsManager<nKVOVR100::tAnalogTriggerSettings> manager;
  bool isFinite = false;

  tVector<tTrigger> triggers;    // in the order in which they came
  std::optional<tTrigger> edge;  // the latest edge among them
  std::optional<tAnalogMultiEdgeRegistration> multiEdge;

  // What `compile` found.
  tForm form = tForm::kNone;
  tThresholdCodes codes;
  i32 coupling = kDC;
  tVector<tWatchedChannel> watched;
};
}

#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "kvqrt5x/tCoveredAttributes.h"
#include "kvqrt5x/tShadowedTimingAttributes.h"

namespace nKVQRT5X100 {
using nKVRVTA100::tAttributeKey;

// The base of the library's strategies. What they write into the devices' attributes covers what the user has set there. It is taken back
// when the task is analyzed anew, and when the strategy goes.
class tBaseSyncStrategy : public virtual nKVTOQ100::iSynchronizationStrategy {
 public:
  struct tSignalMasterData {
    u32 isValid = 0;
    nKVVUX100::tGUID device;
    u32 deviceIndex = 0;
    tCIWString terminal;  // where the signal comes from, as the user set it: a terminal, for analog triggers a channel
  };

  tBaseSyncStrategy() = default;
  explicit tBaseSyncStrategy(const tWString& engineName) : engineName(engineName) {}
  ~tBaseSyncStrategy() override;  // deletes the shadowed timing attributes

  void initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) override;
  void reset(tStatus2& status) override;          // clears the way for another strategy: all is as the user has left it
  void analyzeTiming(tStatus2& status) override;  // gives all devices the analog triggers that the user has set on the clock master
  void compile(tStatus2&) override {}
  void enumerateControlOperations(nKVTOQ100::tControlOperationList&, nKVTOQ100::tControlOperationList&, nKVTOQ100::tControlOperationList&,
                                  nKVTOQ100::tControlOperationList&, tStatus2&) override {}
  u32 getEventGeneratingStreamID(tStatus2&) override { return kAllOnes; }
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) override;
  nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;  // those of the shadowed timing attributes
  nKVVUX100::tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  virtual u32 resolveChannelNameToRootDevice(const tDevices& devices, const tCIWString& channel, tStatus2& status);

 protected:
  void restoreUserSettings(tStatus2& status);  // takes back what the strategy has written and published for one verify
  template <class T>
  void write(nKVVIQ200::tAttribute<T>* attribute, u32 state, const std::type_identity_t<T>& value, tStatus2& status) {  // null: nothing
    if (attribute) ofVerify.write(*attribute, state, value, status);
  }
  template <class K>
  void publish(tAttributeKey<K> key, const typename tAttributeKey<K>::tValue& value, tStatus2& status) {  // what the task as a whole reads
    auto* ofTask = findTaskAttribute(key, status);
    if (!ofTask) return;
    ofTask->setCoercedValue(value, status);
    ofTask->setVerified(true);
  }

  void _errorIfOnDemandTiming(const tTimingExperts& experts, tStatus2& status);
  void _errorIfPauseTriggerConfigured(const tTimingExperts& experts, tStatus2& status);
  virtual u32 _areBusTypesConsistent(const tDevices& devices, tStatus2& status);  // 1; a test's strategy may say otherwise
  // A trigger is used when the user has set one with a source on the clock master. Its master is the device that owns that source.
  void _determineMasterSlaveTriggerMaster(const tSignalMasterData& clockMaster, nKVDUZ220::iTerminalUtilities* utilities, const tDevices& devices,
                                          const tTimingExperts& experts, u32& isStartUsed, tSignalMasterData& start, u32* isReferenceUsed,
                                          tSignalMasterData* reference, tStatus2& status);  // the last two may be null
  // A rising edge, unless the user has set a digital trigger from this very source.
  void _setupDigitalTrigger(nKVVIQ200::iTimingExpert* expert, u32 typeID, u32 selector, u32 sourceID, const tCIWString& source, u32 edgeID,
                            tStatus2& status);
  u32 _getTriggerSourceAttrID(u32 typeID, i32 triggerType);
  void _distributePreTriggerSamples(nKVVIQ200::iAttributeProvider& taskAttributes, const tTimingExperts& experts, tStatus2& status);
  // This device exports the signal where the user wants it. The others don't do it once more: only lists of their own stay.
  void _distributeExportedSignal(u32 exportsID, nKVVIQ200::iAttributeProvider& taskAttributes, nKVDUZ220::iTerminalUtilities* utilities,
                                 const tDevices& devices, const tTimingExperts& experts, u32 deviceIndex, tStatus2& status);
  void _distributeEventsAttributes(nKVVIQ200::iAttributeProvider&, const tTimingExperts&, const tSignalMasterData&, tStatus2&) {}

  // Values of an attribute on all devices. Both flags come in as 1. Mind the status: not last.
  template <class T>
  void _getTimingAttrInfo(const tTimingExperts& experts, u32 id, const T& reference, u32& isReferenceEverywhere, u32& isEqualEverywhere,
                          tVector<T>& values, tStatus2& status, u32 = 0, nKVVIQ200::iAttributeSerializationStrategy* = nullptr) {
    bool isMissing = false;
    for (nKVVIQ200::iTimingExpert* expert : experts) {
      iAttribute* attribute = expert->queryTimingAttributePtr(id, status);
      if (!attribute) {
        isMissing = true;
        continue;
      }
      auto* typed = nKVVIQ200::castToAttribute<T>(attribute, status);
      if (!typed) return;
      const T value = typed->getState() == nKVVIQ200::kStateExpert ? reference : typed->getValue(status);  // only what users chose counts
      if (!(value == reference)) isReferenceEverywhere = 0;
      if (!values.empty() && !(value == values[0])) isEqualEverywhere = 0;
      values.push_back(value);
    }
    values.checkAllocation(status);
    if (isMissing) status.setCode(kStatusNullReference, "kvqrt5ru");
  }

  nKVTOQ100::iSyncStrategyTaskFacade* taskFacade = nullptr;
  tSignalMasterInfo signalMasterInfo;
  iShadowedTimingAttributes* shadowedTimingAttributes = nullptr;  // owned
  nKVQY100::iStorageSession* storageSession = nullptr;
  nKVTOQ100::iRemoteTargetAccessor* remoteTargetAccessor = nullptr;
  nKVTOQ100::iChannelManager* channelManager = nullptr;
  tWString engineName;                      // "ao", "di", "do", "te0", "te1", "ai", "?" or ""
  tCoveredAttributes ofVerify, ofStrategy;  // covered until the next verify; for as long as the strategy stands

 private:
  template <class K>
  nKVVIQ200::tAttribute<typename tAttributeKey<K>::tValue>* findTaskAttribute(tAttributeKey<K> key, tStatus2& status) {  // null: the task has none
    return shadowedTimingAttributes ? nKVVIQ200::findAttribute(*shadowedTimingAttributes, key, status) : nullptr;
  }
};
}

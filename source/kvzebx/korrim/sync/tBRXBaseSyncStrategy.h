#pragma once
#include "kvqrt5x/tBaseSyncStrategy.h"
#include "signalRules.h"
#include "tDeviceGroup.h"
#include "tSyncDomain.h"

namespace nKVOVX100 {
// What all strategies are made of. The host makes one for a task over several devices, and calls `initialize` first. At each verify it
// calls `accepts`, then `analyzeTiming` before the devices analyze theirs, and `compile` before they compile.
// Operations that take a group need one with a master, as `needDevices` gives it.
class tBRXBaseSyncStrategy : public nKVQRT5X100::tBaseSyncStrategy {
 public:
  void initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;  // timestamps are the master's

 protected:
  struct tUserTrigger : tSignalMasterData {  // and the device where its signal enters
    u32 isUsed = 0;
  };
  struct tUserTriggers {
    tUserTrigger start, reference;
    bool hasReference = false;  // the kind of task knows such a trigger
  };

  // How strategies write the timing of a device. The user's own settings come back at the next verify.
  template <class K>
  void setAsExpert(iTimingExpert& timing, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {
    write(needAttribute(timing, key, status), nKVVIQ200::kStateExpert, value, status);
  }
  template <class K>
  void offerAsExpert(iTimingExpert& timing, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {  // if it has it
    write(attributeOf(timing, key, status), nKVVIQ200::kStateExpert, value, status);
  }
  template <class K>
  void setAsUser(iTimingExpert& timing, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {  // binds the device
    write(needAttribute(timing, key, status), nKVVIQ200::kStateUser, value, status);
  }

  // The task
  tDeviceGroup listDevices(tStatus2& status);  // none on an error, and when a device has no timing
  tDeviceGroup needDevices(tStatus2& status);  // none is -50150
  tVector<i32> readChannelTypes(tStatus2& status);
  bool fits(const tDeviceGroup& group, i32 channelType, tStatus2& status);  // there are devices, and channels of this type alone
  void checkChannelAttributeConsistent(u32 id, tStatus2& status);           // -201117
  tCIWString findSyncSource(const tGUID& chassis, tStatus2& status);        // the name of its module with a sync cable; none: -201483

  // Names
  tCIWString getDeviceName(const tGUID& device, tStatus2& status);
  tCIWString getMasterTerminal(const tDeviceGroup& group, const tWString& localName, tStatus2& status);  // in the segment of its task
  tCIWString getEngineTerminal(const tDeviceGroup& group, const char* signal, tStatus2& status);         // of the master, by `engineName`
  bool followMasterEngine(const tDeviceGroup& group, tStatus2& status);  // sets `engineName`; false: the runtime will choose

  // Signals
  void assignSyncRoles(const tDeviceGroup& group, tStatus2& status);
  void shareClocks(const tSignalRules& rules, const tDeviceGroup& group, tStatus2& status);
  tUserTriggers findUserTriggers(const tSignalRules& rules, const tDeviceGroup& group, tStatus2& status);
  void shareTriggers(const tSignalRules& rules, const tUserTriggers& triggers, const tDeviceGroup& group, tStatus2& status);
  void repointAnalogTrigger(const tDeviceGroup& group, tStatus2& status);  // at compile, when its device has set up the comparator
  void distributeExportedSignals(tExportKeys keys, const tDeviceGroup& group, tStatus2& status, u32 referenceDevice = kMaster);
  void finishAnalysis(const tDeviceGroup& group, tStatus2& status);  // tells the host who leads
  iAttributeProvider& getTaskAttributes() { return *shadowedTimingAttributes; }

  // Time. A service that fails is no error here: the task does without a domain. Only lack of memory passes on.
  static bool hasSucceeded(const tStatus2& serviceStatus, tStatus2& status);
  void prepareTimeSync(const tDeviceGroup& group, tStatus2& status);  // a domain beside the wires, if all devices keep time
  static void forbidSyncDomain(iTimingExpert& timing, bool isForbidden, tStatus2& status);
  void writeSyncDomain(const tDeviceGroup& group, bool isInUse, tStatus2& status);  // for as long as the strategy stands

  tWString hostName;
  tTerminals terminals;
  tSyncDomain domain;

 private:
  void followMasterRate(const tDeviceGroup& group, tStatus2& status);
  tSignalMasterData getClockMaster(const tDeviceGroup& group) const { return {1, group.devices[kMaster], kMaster, {}}; }
  tGUID resolveChannelDeviceGUID(const tCIWString& channel, tStatus2& status);  // no channel of the task: -200486
  tVector<tAttribute<i32>*> getChannelAttributes(const tVector<tCIWString>& names, u32 id, tStatus2& status);

  u32 analogTriggerDevice = kMaster;  // by the latest `shareTriggers`
  bool isTimeSyncPrepared = false;
};
}

#pragma once
#include <map>
#include "controlOperations.h"
#include "kvyif/tConnectionReestablishingSettings.h"
#include "tBRXCartridgeAO_DSAWatchdogDeviceSubExpert.h"
#include "tDeviceExpert.h"

namespace nKVOVX100 {
// The only expert of a watchdog task, which the host makes by name for a chassis. It holds the timeout and what each output does when the
// host falls silent, and passes the user's two actions on to the running watchdog. The task has no channels and no timing.
class tBRXChassisWatchdogTimerDeviceExpert : public tDeviceExpert,
                                             public virtual iAttributeProvider,
                                             public tControlProvider,
                                             public virtual nKVVIQ200::iDeviceExpertMultiAttributeAccessor,
                                             public virtual iTimingExpert,
                                             public virtual nKVVIQ200::iWatchdogExpert,
                                             private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override { return attributes.getAttributePtr(id, status); }
  iAttribute* getAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  void exportDeviceAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}

  // The first request for a channel makes its expiration state; one that fails leaves nothing behind.
  void getChannelAttributePtrs(u32 id, const tCIWString& channel, tVector<iAttribute*>& list, tStatus2& status) override;
  void getAllChannelAttributePtrs(u32 id, tVector<iAttribute*>& list, tStatus2& status) override;
  void expandChannelContext(u32, const tCIWString&, tVector<tCIWString>&, tStatus2&) override {}
  void expandEmptyChannelContext(u32, tVector<tCIWString>&, tStatus2&) override {}

  iAttribute* queryTimingAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryTimingAttributePtr(u32, tStatus2&) override { return nullptr; }
  using iTimingExpert::queryTimingAttributePtr;
  void exportTimingAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}

  void analyzeChannels(tStatus2&) override {}
  void analyzeTiming(tStatus2&) override {}
  void compile(tStatus2& status) override;

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

  // Only while the task is reserved.
  void watchdogControl470(tStatus2& status) override;
  void watchdogControl471(tStatus2& status) override;

 private:
  using tState = tBRXChannelExpirationState;
  using tRemoval = tSettingsManager<nKVOVR100::tBRXCartridgeRemovalSettings>;

  void setUp(tStatus2& status) override;
  iChannelExpert* makeChannel(const tCIWString&, const nKVVIQ200::tPhysicalChannelConfiguration&, iChannelExpert*, tStatus2&) override {
    return nullptr;
  }
  void removeChannel(const tCIWString&, tStatus2&) override {}
  void retrieve(iAttribute& attribute, tStatus2& status) override;
  void sendAction(u32 code, tStatus2& status);

  tState* addState(const tCIWString& channel, tState::tKind kind, tStatus2& status);
  void addOutput(const tCIWString& channel, tState& state, tStatus2& status);
  void checkDevice(const tCIWString& channel, tStatus2& status);
  void watchRemoval(const tCIWString& module, tStatus2& status);
  void listHiddenTaskChannels(tStatus2& status);
  tVector<u8> buildCounterCodes(tStatus2& status);
  void verifyCounters(tStatus2& status) const;
  u32 computeTimeoutTicks(tStatus2& status);

  tAttribute<u32> hasExpired{kWatchdogExpired}, attribute8988{kWatchdog8988}, attribute12381{kWatchdog12381};
  tAttribute<f64> timeout{kWatchdogTimeout};
  std::map<tCIWString, std::unique_ptr<tState>> states;                                       // by channel
  std::map<tCIWString, std::unique_ptr<tBRXCartridgeAO_DSAWatchdogDeviceSubExpert>> modules;  // those with a watchdog of their own
  tSettingsManager<nKVOVR100::tBRXChassisWatchdogSettings> watchdog;
  tSettingsManager<nKVOVR100::tBRXChassisWatchdogTaskCreationSettings> taskCreation;
  tSettingsManager<nKVYIF100::tConnectionReestablishingSettings> connection;
  tVector<std::unique_ptr<tRemoval>> removals;  // one for each module that was ever named
};
}

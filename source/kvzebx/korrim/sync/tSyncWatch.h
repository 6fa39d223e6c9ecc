#pragma once
#include "attributeAccess.h"
#include "synchronizationSettings.h"
#include "tDeviceIdentity.h"
#include "tSettingsManager.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
// A member of the device expert of a chassis that tells of lost synchronization: by attributes of the device, and by a monitor that
// stops the running task. Owners call it on every chassis; it knows which keep no time, are simulated or remote.
class tSyncWatch {
 public:
  enum tDirection { kInput, kOutput };           // kInputSyncLost, kOutputSyncLost
  using tBehaviors = tVector<tAttribute<i32>*>;  // kSyncUnlockBehavior of the channels that have it
  template <class tChannels>                     // any range of pointers to channel experts
  static tBehaviors behaviorsOf(const tChannels& channels, tStatus2& status) {
    tBehaviors behaviors;
    for (const auto& channel : channels)
      if (auto* behavior = attributeOf(static_cast<iChannelExpert&>(*channel), kSyncUnlockBehavior, status)) behaviors.push_back(behavior);
    behaviors.checkAllocation(status);
    return behaviors;
  }

  tSyncWatch() = default;
  explicit tSyncWatch(const char* ownerFile) : ownerFile(ownerFile) {}  // which its errors name in place of its own

  // Adds the two attributes of each direction to the map, before the defaults are applied, and takes the monitor's primitive ID.
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, std::initializer_list<tDirection> directions, tZEBAttributeMap& attributes,
                  tStatus2& status);
  // After the timing's analysis. Samples without a clock can't be watched: channels go to kIgnoreSync, or -201298 for a user's choice.
  void analyze(iTimingExpert& timing, const tBehaviors& channels, tStatus2& status, std::initializer_list<i32> unclockedTypes = {kOnDemand});
  // Commits the monitor when a channel asks for it; on a remote host that is -50256. `watchedID` is the primitive that hears of a loss.
  // A loss that the attributes of `direction` have told of counts from the start; none: only what the monitor finds itself.
  void compile(iTimingExpert& timing, u32 watchedID, const tBehaviors& channels, std::optional<tDirection> direction, tStatus2& status);
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;  // kControlStart last, kControlStop first

  static bool answers(u32 id);  // one of the four attributes
  // Brings it up to date; once lost stays lost. Null: not on this chassis or host, or of a direction that `initialize` didn't get.
  iAttribute* queryAttributePtr(u32 id, iTimingExpert& timing, const tVector<tCIWString>& channelNames, tStatus2& status);

 private:
  struct tLoss {
    explicit tLoss(tChannelStatusKeys keys) : isLost(keys.status), channels(keys.channels) {}
    tAttribute<u32> isLost;
    tAttribute<tVector<tCIWString>> channels;
    bool isOffered = false;
  };

  const char* ownerFile = nullptr;
  tLoss losses[2] = {tLoss(kInputSyncLost), tLoss(kOutputSyncLost)};  // by direction
  tSettingsManager<nKVOVR100::tBRXChassisSyncMonitorSettings> monitor;
  tBehaviors switchedOff;  // by the latest analysis; only compared, since a channel may be gone
  bool keepsTime = false, isSimulated = false, isRemote = false;
  bool isMonitoring = false;  // by the latest compile
};
}

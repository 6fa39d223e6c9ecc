#pragma once
#include "kvwez/tCalibrationContext.h"
#include "tHiddenTask.h"

namespace nKVWEZPR4TUH100 {
// One task of the host, as a calibration procedure needs it: made, set up from a context, run and destroyed. Derived classes know a
// type of channel. What needs a task gives -50004 without one.
class tCalibrationTaskFacade : public virtual tObject {
 public:
  using tCalibrationContext = nKVWEZ110::tCalibrationContext;

  virtual void createTask(const tWString& hostName, tStatus2& status);           // destroys an earlier one
  virtual void configure(const tCalibrationContext& context, tStatus2& status);  // passes over keys that are missing or of another type
  virtual void verifyTask(tStatus2& status) { run(&nKVTOQ100::iTask::verify, status); }
  virtual void prepareTask(tStatus2& status) { run(&nKVTOQ100::iTask::commit, status); }
  virtual void startTask(tStatus2& status) { run(&nKVTOQ100::iTask::start, status); }
  virtual void releaseTask(tStatus2& status) { run(&nKVTOQ100::iTask::unreserve, status); }
  virtual void destroyTask(tStatus2& status) { task.destroy(status); }                      // runs whatever the status holds
  virtual void addChannels(const tWString& physicalChannels, i32 usage, tStatus2& status);  // here -50150
  const tVector<tCIWString>& getChannelNames() const { return channelNames; }               // those added last; they outlast the task

 protected:
  struct tSetting {  // an attribute, which takes the context's value under its own ID, else that under the fallback key
    u32 id, fallbackKey;
    bool (*copy)(tHiddenTask& task, u32 id, const tCalibrationContext& context, u32 key, tStatus2& status);  // false: no such value
  };
  template <class K>
  static constexpr tSetting onChannels(tAttributeKey<K> key, u32 fallbackKey = kAllOnes) {
    return {key, fallbackKey, &copyToChannels<tValueOf<K>>};
  }
  void copySettings(std::span<const tSetting> settings, const tCalibrationContext& context, tStatus2& status);
  void addChannelsOfType(const tWString& physicalChannels, i32 usage, i32 channelType, tStatus2& status);

  tHiddenTask task;
  tVector<tCIWString> channelNames;

 private:
  template <class T>  // f64, i32, u32 or tCIWString
  static bool copyToChannels(tHiddenTask& task, u32 id, const tCalibrationContext& context, u32 key, tStatus2& status);
  bool requireTask(tStatus2& status) const;
  void run(void (nKVTOQ100::iTask::*step)(tStatus2&), tStatus2& status);
  void copyAcquisitionKind(const tCalibrationContext& context, tStatus2& status);
};
}

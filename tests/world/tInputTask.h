/*
 * Drives a task through the calls a user makes, for channels, timing and device alike, and keeps
 * one status for all of them. That status goes into each of these calls and comes out of `run` as
 * a code, so a test can make a whole series of settings and look at the result once. The channel
 * type is fixed at construction and goes with each `add`.
 */
#pragma once
#include <string>
#include "kvqyai/hostTest.h"
#include "tHiddenTask.h"

namespace nHostTest {
using namespace ::nKVHARLEK_1_0;

// A user's task with analog inputs or outputs. Calls go on until one fails; `takeError` tells how, and lets them go on again.
class tAnalogTask {
 public:
  using tChannels = tVector<tCIWString>;  // empty: all

  explicit tAnalogTask(i32 channelType) : channelType(channelType) {}
  void add(const tWString& channels, i32 usage = kVoltage) { task.addChannels(channels, channelType, usage, status); }

  template <class K>
  void set(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, const tChannels& channels = {}) {
    // Without a task object there is nothing to set; `status` also went into the making of the
    // task.
    if (task) nKVQYAI100::setTaskChannelAttribute<tValueOf<K>>(task.get(), channels, key, value, status);
  }
  template <class K>
  void setTiming(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    task.setOnTiming(key, value, status);
  }
  template <class K>
  void setOnDevice(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    if (task) nKVQYAI100::setTaskDeviceAttribute<tValueOf<K>>(task.get(), {}, key, value, status);
  }
  void setClock(f64 rate) {
    setTiming(kSampleTimingType, kSampleClock);
    setTiming(kSampleRate, rate);
  }

  // All three verify the task first.
  template <class K>
  tValueOf<K> get(tAttributeKey<K> key, const tChannels& channels = {}) {
    // Zero or empty is what the caller gets when there is no task, so the value tells something
    // only together with `status`.
    tValueOf<K> value{};
    if (task) nKVQYAI100::getTaskChannelAttribute(task.get(), channels, key, value, status);
    return value;
  }
  template <class K>
  tValueOf<K> getTiming(tAttributeKey<K> key) {
    tValueOf<K> value{};
    if (task) nKVQYAI100::getTaskTimingAttribute(task.get(), {}, key, value, status);
    return value;
  }
  template <class K>
  tValueOf<K> getOfDevice(tAttributeKey<K> key) {
    tValueOf<K> value{};
    if (task) nKVQYAI100::getTaskDeviceAttribute(task.get(), {}, key, value, status);
    return value;
  }

  // The comma lets the step finish before `status` is read and turned into its code.
  i32 run(void (nKVTOQ100::iTask::*step)(tStatus2&)) { return task.run(step, status), status; }
  i32 verify() { return run(&nKVTOQ100::iTask::verify); }
  std::string takeError() {  // "-200077 43=property 6110, ..."; without a report only the code
    const tStatus2 taken = std::exchange(status, tStatus2());
    return std::to_string(i32{taken}) + (taken.getDescription() ? " " + std::string(taken.getDescription()->toText()) : "");
  }
  template <class T>
  const T* findSettings(std::size_t index = 0) const {  // as the experts have compiled them; null: none
    // Unlike the calls above, this needs a task object that exists.
    return getTaskObject(*task.get()).findSettings<T>(index);
  }

  // Must be declared before `task`, whose initializer uses it.
  tStatus2 status;
  tHiddenTask task{u"Task", u"", status};

 private:
  i32 channelType;
};

class tInputTask : public tAnalogTask {
 public:
  tInputTask() : tAnalogTask(kAnalogInput) {}
  explicit tInputTask(const tWString& channels, i32 usage = kVoltage) : tInputTask() { add(channels, usage); }
};
}

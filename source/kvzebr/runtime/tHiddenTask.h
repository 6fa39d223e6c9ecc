#pragma once
#include "kvqyai/genericAttributes.h"
#include "owned.h"

namespace nKVHARLEK_1_0 {
void destroyHiddenTask(nKVQYAI100::tTask* task, tStatus2& status);

class tHiddenTask {  // a task of the library's own, destroyed on every way out; without one every call gives -50004
 public:
  tHiddenTask() = default;  // none
  tHiddenTask(const tWString& name, const tWString& hostName, tStatus2& status);

  void addChannels(const tWString& physicalChannels, i32 channelType, i32 usageType, tStatus2& status);
  template <class K>
  void setOnChannels(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {  // on all of them
    if (exists(status)) nKVQYAI100::setTaskChannelAttribute<tValueOf<K>>(get(), {}, key, value, status);
  }
  template <class K>
  void setOnTiming(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {
    if (exists(status)) nKVQYAI100::setTaskTimingAttribute<tValueOf<K>>(get(), {}, key, value, status);
  }
  void run(void (nKVTOQ100::iTask::*step)(tStatus2&), tStatus2& status) {  // such as &iTask::start
    if (exists(status)) (*get().*step)(status);
  }
  void destroy(tStatus2& status) { task.close(status); }  // runs whatever the status holds

  nKVQYAI100::tTask* get() const { return task.get(); }
  nKVQYAI100::tTask* operator->() const { return task.get(); }
  explicit operator bool() const { return get() != nullptr; }

 private:
  bool exists(tStatus2& status) const;
  tHandle<&destroyHiddenTask> task;
};
}

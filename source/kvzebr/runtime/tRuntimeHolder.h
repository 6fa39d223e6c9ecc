#pragma once
#include "owned.h"
#include "tPrimitiveSettingsManager.h"

namespace nKVHARLEK_1_0 {
class tRuntimeHolder {  // a runtime of one's own; declare settings managers and routes behind it, they go before it
 public:
  tRuntimeHolder(const tNString& hostName, tStatus2& status);  // "": this host
  tRuntimeHolder(const tRuntimeHolder&) = delete;
  tRuntimeHolder& operator=(const tRuntimeHolder&) = delete;
  ~tRuntimeHolder();

  iSettingsHost* getHost() { return &host; }              // for settings managers and routes
  iRuntime* getRuntime() const { return runtime.get(); }  // for requests; null: there was none to be had
  void apply(tStatus2& status);                           // the changes of settings, while nothing is reserved
  void start(tStatus2& status);                           // from wherever it stands to committed; after a failure nothing is reserved
  void stop(tStatus2& status);                            // the way back, whatever the status holds; `start` may follow
  void perform(const tVector<tControlOperation>& operations, tStatus2& status);  // a failed list is discarded
  // `stop` performs `end`, the latest first, unless the runtime is lost by then.
  void begin(const tVector<tControlOperation>& operations, const tVector<tControlOperation>& end, tStatus2& status);

 private:
  bool hasRuntime(tStatus2& status) const;

  tHandle<&nKVWAJ110::tRuntimeFactory::destroyRuntime> runtime;
  tHandle<&nKVWAJ100::tRuntimeSpecificationChangeListFactory::destroyChangeList> changes;
  nKVOVR100::tPrimitiveSettingsManager host;
  tVector<tVector<tControlOperation>> ends;
};
}

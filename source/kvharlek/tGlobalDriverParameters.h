#pragma once
#include "kvgufu/sync.h"
#include "names.h"
#include <map>

namespace nKVYOSK100 {
using nKVJOXT100::tStatus2;

// Reads the tunables that stand in the registry under the kernel driver's service key, for experts and the reservation of a chassis.
class tGlobalDriverParameters {
 public:
  static tGlobalDriverParameters& getInstance();
  tGlobalDriverParameters();
  ~tGlobalDriverParameters();
  tGlobalDriverParameters(const tGlobalDriverParameters&) = delete;
  tGlobalDriverParameters& operator=(const tGlobalDriverParameters&) = delete;

  // The default when the registry has no such value. What has been read once is kept, unless it is to be read again.
  void getParameter(const tWString& name, u32 defaultValue, u32& value, tStatus2& status, bool reread = false, const char* component = "kvovru");

 private:
  i32 initStatus = 0;
  iSyncObject* lock;
  std::map<tWString, u32> cache;
};
}

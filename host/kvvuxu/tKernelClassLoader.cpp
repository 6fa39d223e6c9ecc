#include "kvvux/tKernelClassLoader.h"

#include <map>
#include <mutex>

namespace nKVVUX100 {
// Stands for a loaded kernel library; only its loads are counted.
class tLibrary {
 public:
  explicit tLibrary(u32& loads) : loads(loads) {}
  u32& loads;
};

namespace {
struct tLoads {
  std::mutex mutex;
  std::map<std::string, u32, std::less<>> byClass;
};
tLoads& getLoads() {
  static tLoads& loads = *new tLoads;
  return loads;
}
}

tLibrary* tKernelClassLoader::load(const tNString& className, i32& status) {
  className.checkAllocation(status);
  if (status < 0) return nullptr;
  tLoads& loads = getLoads();
  const std::lock_guard lock(loads.mutex);
  u32& count = loads.byClass[std::string(className.view())];
  auto* library = newObject<tLibrary>(status, count);
  if (library) ++count;
  return library;
}

void tKernelClassLoader::unLoad(tLibrary* library, i32& status) {
  if (status < 0 || !library) return;
  const std::lock_guard lock(getLoads().mutex);
  --library->loads;
  delete library;
}
}

namespace nHostTest {
u32 getKernelClassLoads(const tNString& className) {
  auto& loads = nKVVUX100::getLoads();
  const std::lock_guard lock(loads.mutex);
  const auto found = loads.byClass.find(className.view());
  return found == loads.byClass.end() ? 0 : found->second;
}
}

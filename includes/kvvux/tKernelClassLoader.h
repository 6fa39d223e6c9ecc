#pragma once
#include "kvvux/tClass.h"

namespace nKVVUX100 {
class tLibrary;  // opaque
// Keeps a class of the kernel-side driver loaded from each `load` to its `unLoad`.
class tKernelClassLoader {
 public:
  static tLibrary* load(const tNString& className, i32& status);
  static void unLoad(tLibrary* library, i32& status);  // null allowed
};
}
namespace nHostTest {
u32 getKernelClassLoads(const tNString& className);  // loads minus unloads
}

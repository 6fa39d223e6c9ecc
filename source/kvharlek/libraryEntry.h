#pragma once
#include "kvgufu/package.h"
#include "kvgufu/windows.h"

extern "C" {
i32 jzMain(i32 reason);                                   // the package main: static initializers have done its work
i32 DllMain(tModule module, u32 reason, void* reserved);  // what the operating system calls at load and unload
}

namespace nKVHARLEK_1_0 {
class tPackageEntry {  // runs a package main at load and unload, and logs each step; under the loader's lock
 public:
  explicit tPackageEntry(tPackageMain packageMain) : packageMain(packageMain) {}
  bool enter(tModule module, u32 reason);  // false: the load fails

 private:
  void logStep(u32 step) const;
  bool reportFailure(tModule module, const char* location, const char* event, i32 status) const;
  tPackageMain packageMain;
  bool mainStarted = false;
  bool attached = false;
};
}

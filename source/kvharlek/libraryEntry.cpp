/*
 * Turns the loader's calls into steps of a package main. DllMain hands each call to one static
 * tPackageEntry, whose two flags carry what succeeded at attach over to detach. Attach runs the
 * start step and then the attach step; detach undoes them in reverse order and skips what did not
 * succeed.
 */
#include "libraryEntry.h"
#include "version.h"

#ifdef NDEBUG
#define KV_CONFIGURATION "release"
#else
#define KV_CONFIGURATION "debug"
#endif

namespace nKVHARLEK_1_0 {
// The order is fixed: Windows passes these numbers, 0 to 3, to DllMain.
enum tEntryReason : u32 { kProcessDetach, kProcessAttach, kThreadAttach, kThreadDetach };
enum tMainReason : i32 { kStart, kStop, kAttach, kDetach, kAttachThread, kDetachThread };  // steps of the event log have the same numbers

void tPackageEntry::logStep(u32 step) const {
  const tNString buildText = tJZVersion(nKVOVR100::kCurrentVersion).toString() + " " __DATE__ " " __TIME__ " " KV_CONFIGURATION;
  pkgModulePackageEventLog(step, "kvovru.dll", buildText.c_str(), "jzMain", packageMain);
}

bool tPackageEntry::reportFailure(tModule module, const char* location, const char* event, i32 status) const {
  constexpr i32 kFailureLevel = 10;
  char moduleName[260];
  // A result of 0 means that the path could not be had; moduleName is then not read.
  const char* name = GetModuleFileNameA(module, moduleName, sizeof(moduleName)) > 0 ? moduleName : "Unknown";
  _gufLogEvent("jzpkg32u", location, kFailureLevel, "", "DllMain(%s) of %s failed with status %d\n", event, name, status);
  return false;
}

bool tPackageEntry::enter(tModule module, u32 reason) {
  switch (reason) {
    case kProcessAttach:
      mainStarted = attached = false;
      for (const auto& [step, isDone] : {std::pair(kStart, &mainStarted), std::pair(kAttach, &attached)}) {
        logStep(step);
        // The flag is set only after success. If kAttach fails, Windows calls again with
        // kProcessDetach, and then only kStop runs.
        if (const i32 status = packageMain(step); status < 0)
          return reportFailure(module, "source/package/windows/tmplW32:84 - ", "DLL_PROCESS_ATTACH", status);
        *isDone = true;
      }
      return true;
    case kThreadAttach:
      // Windows ignores the result of a thread's call, so a failure here is logged but stops
      // nothing.
      if (const i32 status = packageMain(kAttachThread); status < 0)
        return reportFailure(module, "source/package/windows/tmplW32:94 - ", "DLL_THREAD_ATTACH", status);
      return true;
    case kThreadDetach:
      packageMain(kDetachThread);
      return true;
    case kProcessDetach:
      for (const auto& [step, isDone] : {std::pair(kDetach, &attached), std::pair(kStop, &mainStarted)}) {
        if (!*isDone) continue;
        packageMain(step);
        logStep(step);
      }
      return true;
    default:
      return true;
  }
}
}

i32 jzMain(i32) { return 0; }

i32 DllMain(tModule module, u32 reason, void*) {
  static nKVHARLEK_1_0::tPackageEntry entry(&jzMain);
  return entry.enter(module, reason);
}

/*
 * Tells which versions this build has and still serves, and checks them against the range a
 * component asks for. `compareVersion` lets `judgeVersionRange` turn the two ranges into a code,
 * merges that into the caller's status, and reports an error with both ranges in words.
 */
#include "version.h"
#include "kvgufu/package.h"
#include "kvjoxt/tTrace.h"

namespace nKVOVR100 {
u32 getCurrentVersion(i32&) { return kCurrentVersion; }
u32 getOldestCompatibleVersion(i32&) { return kOldestCompatibleVersion; }

static i32 judgeVersionRange(u32 newest, u32 oldest) {
  constexpr i32 kRangeReversed = -50000, kCallerNeedsNewer = -50252, kCallerTooOld = -50253;
  // A reversed range is sorted out first, since the tests below assume that `oldest` <= `newest`.
  // They ask only for an overlap: a `newest` above `kCurrentVersion` still passes if `oldest`
  // isn't above it.
  if (newest < oldest) return kRangeReversed;
  if (newest < kOldestCompatibleVersion) return kCallerTooOld;
  if (oldest > kCurrentVersion) return kCallerNeedsNewer;
  return 0;
}

void compareVersion(u32 newest, u32 oldest, i32& status, const char* component) {
  if (status < 0) return;
  mergeStatus(status, judgeVersionRange(newest, oldest));
  if (status >= 0) return;

  const char* sourceFile = "codegen/kvovr/version";
  const i32 line = component ? 119 : 107;
  if (!nKVJOXT100::evalCheck("warning", "kvovru", sourceFile, line)) return;
  nKVJOXT100::notificationAction("CHECK(gufStatusIsNonfatal(status))", "kvovru", sourceFile, line);
  nKVJOXT100::continuationAction("kvovru", sourceFile, line);
  const tNString caller = component ? tNString("Component '") + component + "'" : tNString("The calling component");
  nKVJOXT100::tTrace& trace = nKVJOXT100::tTrace::getInstance();
  trace.putPrefix("kvovru", line, sourceFile);
  trace.putf("version check failed with status = %d. %s desires the range %s - %s however the installed range is %s - %s", status, caller.c_str(),
             tJZVersion(oldest).toString().c_str(), tJZVersion(newest).toString().c_str(), tJZVersion(kOldestCompatibleVersion).toString().c_str(),
             tJZVersion(kCurrentVersion).toString().c_str());
  trace.endl();
}
}

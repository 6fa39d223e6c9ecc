#pragma once
#include "kvgufu/tString.h"

using tPackageMain = i32 (*)(i32 reason);  // 0 and 2 load, 3 and 1 unload, 4 thread attach, 5 thread detach
void pkgModulePackageEventLog(u32 step, const char* moduleFileName, const char* buildText, const char* packageMainName, tPackageMain packageMain);
[[gnu::format(printf, 5, 6)]] void _gufLogEvent(const char* facility, const char* location, i32 level, const char* prefix, const char* format, ...);

class tJZVersion {  // bits 31-24 major, 23-20 minor, 19-16 update, 15-14 phase (d a b f), 13-0 build
 public:
  explicit tJZVersion(u32 word) : word(word) {}
  u32 getWord() const { return word; }
  tNString toString() const;  // 0x1160C000: "17.6.0f0"

 private:
  u32 word;
};

namespace nHostTest {
struct tLoggedEvent {
  i32 step = -1;    // package step, or -1 for a message
  tNString module;  // module file name, or the facility
  tNString text;    // build text, or the formatted message
};
tVector<tLoggedEvent> takeEventLog();  // what has been logged since the last call
}

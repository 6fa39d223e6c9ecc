#pragma once
#include "kvgufu/tString.h"

namespace nKVJOXT100 {
bool evalCheck(const char* category, const char* component, const char* sourceFile, i32 line);  // report a failed check?
void notificationAction(const char* checkText, const char* component, const char* sourceFile, i32 line);
void continuationAction(const char* component, const char* sourceFile, i32 line);

class tTrace {  // one line at a time: putPrefix, putf, endl
 public:
  static tTrace& getInstance();
  void putPrefix(const char* component, i32 line, const char* sourceFile);
  [[gnu::format(printf, 2, 3)]] void putf(const char* format, ...);
  void endl();
};
}
namespace nHostTest {
void setCheckReporting(bool on);  // what evalCheck answers; true at start
tVector<tNString> takeTrace();    // lines since the last call; notificationAction adds its text as a line
}

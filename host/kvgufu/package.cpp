#include "kvgufu/package.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>

#include "kvgufu/text.h"

namespace {
struct tEventLog {
  std::mutex mutex;
  tVector<nHostTest::tLoggedEvent> events;
};
tEventLog& getLog() {
  static tEventLog& log = *new tEventLog;
  return log;
}
void logEvent(nHostTest::tLoggedEvent event) {
  tEventLog& log = getLog();
  const std::lock_guard lock(log.mutex);
  log.events.push_back(std::move(event));
}
}

void pkgModulePackageEventLog(u32 step, const char* moduleFileName, const char* buildText, const char*, tPackageMain) {
  logEvent({static_cast<i32>(step), moduleFileName, buildText});
}

void _gufLogEvent(const char* facility, const char* location, i32, const char*, const char* format, ...) {
  char message[1024];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);
  logEvent({-1, facility, tNString(location) + message});
}

tNString tJZVersion::toString() const {
  return formatText("%u.%u.%u%c%u", word >> 24, word >> 20 & 0xF, word >> 16 & 0xF, "dabf"[word >> 14 & 3], word & 0x3FFF);
}

namespace nHostTest {
tVector<tLoggedEvent> takeEventLog() {
  tEventLog& log = getLog();
  const std::lock_guard lock(log.mutex);
  return std::exchange(log.events, {});
}
}

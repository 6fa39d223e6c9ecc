#include "kvjoxt/tTrace.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <mutex>

#include "kvgufu/text.h"

namespace nKVJOXT100 {
namespace {
thread_local tNString* line = nullptr;  // of this thread, until it is whole; exit routines trace as well
std::atomic<bool> isCheckReported = true;

struct tLines {
  std::mutex mutex;
  tVector<tNString> lines;
};
tLines& getLines() {
  static tLines& lines = *new tLines;
  return lines;
}
}

bool evalCheck(const char*, const char*, const char*, i32) { return isCheckReported; }
void notificationAction(const char* checkText, const char* component, const char* sourceFile, i32 lineNumber) {
  tTrace& trace = tTrace::getInstance();
  trace.putPrefix(component, lineNumber, sourceFile);
  trace.putf("%s", checkText);
  trace.endl();
}
void continuationAction(const char*, const char*, i32) {}

tTrace& tTrace::getInstance() {
  static tTrace trace;
  return trace;
}
void tTrace::putPrefix(const char* component, i32 lineNumber, const char* sourceFile) {
  if (!line) line = new tNString;
  *line = formatText("%s|%s|%d| ", component ? component : "", sourceFile ? sourceFile : "", lineNumber);
}
void tTrace::putf(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  if (line) *line += text;
}
void tTrace::endl() {
  if (!line) return;
  static const bool isShown = std::getenv("KV_TRACE") != nullptr;
  if (isShown) std::fprintf(stderr, "%s\n", line->c_str());
  tLines& lines = getLines();
  const std::lock_guard lock(lines.mutex);
  lines.lines.push_back(std::move(*line));
  delete std::exchange(line, nullptr);
}
}

namespace nHostTest {
void setCheckReporting(bool on) { nKVJOXT100::isCheckReported = on; }
tVector<tNString> takeTrace() {
  auto& lines = nKVJOXT100::getLines();
  const std::lock_guard lock(lines.mutex);
  return std::exchange(lines.lines, {});
}
}

#include "tConsoleTraceDestination.h"
#include "kvgufu/text.h"
#include "kvgufu/windows.h"
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace nKVOZET000 {
constexpr std::size_t kBufferSize = 512;

void debugPrintf(const char* format, ...) {
  char buffer[kBufferSize];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(buffer, sizeof(buffer), format, arguments);
  va_end(arguments);
  OutputDebugStringA(buffer);
}

static std::string_view lastOf(std::string_view text, std::size_t count) { return text.substr(text.size() - std::min(count, text.size())); }

tNString makeDebugPrefix(std::string_view component, std::string_view file, u32 line) {
  const std::string_view shortComponent = lastOf(component, 10), shortFile = lastOf(file, 32);
  return formatText("[%10.*s|%32.*s|%04u] ", static_cast<int>(shortComponent.size()), shortComponent.data(), static_cast<int>(shortFile.size()),
                    shortFile.data(), line % 10000);
}

void tConsoleTraceDestination::write(const char* text, std::size_t length) {
  debugPrintf("%.*s", static_cast<int>(std::min(length, kBufferSize)), text);
}

void tConsoleTraceDestination::getArguments(char* buffer, u32 size, u32& neededLength) {
  constexpr char kArguments[] = " --destination ozet";
  neededLength = sizeof(kArguments);
  if (size == 0) return;
  std::memcpy(buffer, kArguments, std::min<std::size_t>(size, sizeof(kArguments)));
  buffer[size - 1] = 0;
}

tTrace& tTrace::getInstance() {
  static tTrace trace;
  return trace;
}

void tTrace::write(const char* text) {
  const std::lock_guard lock(mutex);
  destination.write(text);
}
}

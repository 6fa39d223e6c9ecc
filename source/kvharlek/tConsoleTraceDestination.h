#pragma once
#include "kvgufu/tString.h"
#include "kvozet/iTraceDestination.h"
#include <mutex>

namespace nKVOZET000 {
[[gnu::format(printf, 1, 2)]] void debugPrintf(const char* format, ...);                // to the debugger; at most 511 characters
tNString makeDebugPrefix(std::string_view component, std::string_view file, u32 line);  // of fixed width

// Puts the texts of `tTrace` on the console.
class tConsoleTraceDestination : public iTraceDestination {
 public:
  void write(const char* text, std::size_t length) override;
  void write(const char* text) override { debugPrintf("%s", text); }
  void flush() override {}
  void getArguments(char* buffer, u32 size, u32& neededLength) override;
  bool isAvailable() override { return true; }
  void close() override {}
  const char* getName() override { return "kvnuhbg_printf"; }
};

// The one trace of the process. It lets one thread at a time write to the console destination.
class tTrace {
 public:
  static tTrace& getInstance();
  void write(const char* text);  // from any thread

 private:
  tConsoleTraceDestination destination;
  std::mutex mutex;
};
}

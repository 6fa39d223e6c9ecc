#pragma once
#include "kvgufu/types.h"

namespace nKVOZET000 {
// Takes the finished lines of the host's trace, to show or store them.
class iTraceDestination {
 public:
  virtual ~iTraceDestination() = default;
  virtual void write(const char* text, std::size_t length) = 0;
  virtual void write(const char* text) = 0;
  virtual void flush() = 0;  // empty in the console destination
  virtual void getArguments(char* buffer, u32 size, u32& neededLength) = 0;
  virtual bool isAvailable() = 0;
  virtual void close() = 0;  // empty in the console destination
  virtual const char* getName() = 0;
};
}

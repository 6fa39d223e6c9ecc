#pragma once
#include "names.h"
#include <charconv>

namespace nKVHARLEK_1_0 {
namespace nParseUtilities {
// Tokens without the blanks around them; empty ones are left out.
void tokenize(std::u16string_view text, std::u16string_view separator, tVector<tWString>& tokens, tStatus2& status);
// "Dev1/port3": "Dev1", "port3" and 3; any other form: -201449.
void parseDevicePortName(const tWString& text, tWString& name, tWString& port, u32& portNumber, tStatus2& status);
}
bool isLoopbackHost(std::u16string_view hostName, i32 status);  // also an empty name; false on an error
u32 getTrailingNumber(std::u16string_view text, i32 status);    // all ones: no digit at the end, or an error

// Decimal, "0x1F", or with its base in front: "8#17". What is no digit ends it; arithmetic wraps.
u32 parseNumber(const char* text);
i32 parseDecimalI32(const char* text);  // the same with an optional "-"

template <std::size_t n>
char* formatU64Decimal(char (&buffer)[n], u64 value) {  // gives the place of the NUL
  static_assert(n >= 21);
  char* end = std::to_chars(buffer, buffer + n, value).ptr;
  *end = 0;
  return end;
}
template <std::size_t n>
char* formatU32Decimal(char (&buffer)[n], u32 value) {
  static_assert(n >= 11);
  char* end = std::to_chars(buffer, buffer + n, value).ptr;
  *end = 0;
  return end;
}
}

#include "kvgufu/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace {
constexpr char32_t kReplacement = 0xFFFD, kInvalid = kAllOnes;

// The next character; of an invalid sequence as much as belongs together.
char32_t take(const char*& at, const char* end) {
  const u8 first = static_cast<u8>(*at++);
  if (first < 0x80) return first;
  const u32 more = first < 0xC0 || first >= 0xF8 ? 0 : first < 0xE0 ? 1 : first < 0xF0 ? 2 : 3;
  char32_t character = first & (0x3F >> more);
  for (u32 i = 0; i < more; ++i, ++at) {
    if (at == end || (static_cast<u8>(*at) & 0xC0) != 0x80) return kInvalid;
    character = character << 6 | (static_cast<u8>(*at) & 0x3F);
  }
  constexpr char32_t kSmallest[] = {kInvalid, 0x80, 0x800, 0x10000};
  const bool isSurrogate = character >= 0xD800 && character < 0xE000;
  return character < kSmallest[more] || isSurrogate || character > 0x10FFFF ? kInvalid : character;
}

char32_t take(const char16_t*& at, const char16_t* end) {
  const char32_t first = *at++;
  if (first < 0xD800 || first >= 0xE000) return first;
  if (first >= 0xDC00 || at == end || *at < 0xDC00 || *at >= 0xE000) return kInvalid;
  return 0x10000 + ((first - 0xD800) << 10) + (*at++ - 0xDC00);
}

u32 put(char32_t character, char* units) {
  const u32 more = character < 0x80 ? 0 : character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  constexpr u8 kMarks[] = {0, 0xC0, 0xE0, 0xF0};
  for (u32 i = more; i > 0; --i, character >>= 6) units[i] = static_cast<char>(0x80 | (character & 0x3F));
  units[0] = static_cast<char>(kMarks[more] | character);
  return more + 1;
}

u32 put(char32_t character, char16_t* units) {
  if (character < 0x10000) {
    units[0] = static_cast<char16_t>(character);
    return 1;
  }
  units[0] = static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
  units[1] = static_cast<char16_t>(0xDC00 + (character & 0x3FF));
  return 2;
}

// The units written, or needed when `out` is null. 0 when they don't fit, or the text is invalid and must not be.
template <class tOut, class tIn>
std::size_t convert(std::basic_string_view<tIn> text, tOut* out, std::size_t capacity, bool mustBeValid) {
  std::size_t count = 0;
  for (const tIn *at = text.data(), *end = at + text.size(); at != end;) {
    char32_t character = take(at, end);
    if (character == kInvalid && mustBeValid) return 0;
    if (character == kInvalid) character = kReplacement;
    tOut units[4];
    const u32 length = put(character, units);
    if (out && capacity - count < length) return 0;
    if (out) std::copy_n(units, length, out + count);
    count += length;
  }
  return count;
}

template <class tOut, class tIn>
tBasicString<tOut> converted(std::basic_string_view<tIn> text) {
  tBasicString<tOut> result;
  result.resize(convert<tOut>(text, nullptr, 0, false));
  if (!result.allocationFailed()) convert(text, result.data(), result.size(), false);
  return result;
}

template <class tOut, class tIn>
i32 convertForCaller(const tIn* in, i32 inLength, tOut* out, i32 outLength) {
  if (!in) return 0;
  const std::size_t length = inLength < 0 ? std::char_traits<tIn>::length(in) + 1 : static_cast<std::size_t>(inLength);
  return static_cast<i32>(
      convert<tOut>(std::basic_string_view<tIn>(in, length), outLength > 0 ? out : nullptr, static_cast<std::size_t>(std::max(outLength, 0)), true));
}

tNString formatList(const char* format, va_list arguments) {
  va_list again;
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, again);
  va_end(again);
  tNString result;
  if (length <= 0) return result;
  result.resize(static_cast<std::size_t>(length));
  if (!result.allocationFailed()) std::vsnprintf(result.data(), result.size() + 1, format, arguments);
  return result;
}

constexpr char lowered(char character) { return character >= 'A' && character <= 'Z' ? static_cast<char>(character + 32) : character; }

u32 digitOf(char16_t character) {
  if (character >= u'0' && character <= u'9') return character - u'0';
  const char16_t letter = character | 0x20;
  return letter >= u'a' && letter <= u'z' ? letter - u'a' + 10u : kAllOnes;
}
}

tWString toWide(std::string_view utf8) { return converted<char16_t>(utf8); }
tNString toNarrow(std::u16string_view wide) { return converted<char>(wide); }

tNString formatText(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const tNString result = formatList(format, arguments);
  va_end(arguments);
  return result;
}

tWString formatWide(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const tNString result = formatList(format, arguments);
  va_end(arguments);
  return toWide(result);
}

int gufStriCmp(const char* a, const char* b) {
  while (*a && lowered(*a) == lowered(*b)) ++a, ++b;
  return static_cast<u8>(lowered(*a)) - static_cast<u8>(lowered(*b));
}

u32 wideToU32(const char16_t* text, const char16_t** end, u32 base) {
  const char16_t* at = text;
  while (*at == u' ' || (*at >= u'\t' && *at <= u'\r')) ++at;
  const bool isNegative = *at == u'-';
  if (*at == u'-' || *at == u'+') ++at;
  if (base == 16 && at[0] == u'0' && (at[1] | 0x20) == u'x' && digitOf(at[2]) < 16) at += 2;
  const char16_t* digits = at;
  u64 value = 0;
  for (; digitOf(*at) < base; ++at) value = std::min<u64>(value * base + digitOf(*at), u64{kAllOnes} + 1);
  if (end) *end = at == digits ? text : at;
  if (value > kAllOnes) return kAllOnes;
  return static_cast<u32>(isNegative ? 0 - value : value);
}

i32 MultiByteToWideChar(u32, u32, const char* in, i32 inLength, char16_t* out, i32 outLength) {
  return convertForCaller(in, inLength, out, outLength);
}
i32 WideCharToMultiByte(u32, u32, const char16_t* in, i32 inLength, char* out, i32 outLength, const char*, i32* usedDefault) {
  if (usedDefault) *usedDefault = 0;
  return convertForCaller(in, inLength, out, outLength);
}

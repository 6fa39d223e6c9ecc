#pragma once
#include "kvgufu/tString.h"

tWString toWide(std::string_view utf8);       // an invalid sequence becomes U+FFFD
tNString toNarrow(std::u16string_view wide);  // a lone surrogate becomes U+FFFD
template <std::derived_from<tNString> S>
tWString toWide(const S& utf8) {
  tWString wide = toWide(utf8.view());
  wide.inheritAllocationFailure(utf8);
  return wide;
}
template <std::derived_from<tWString> S>
tNString toNarrow(const S& wide) {
  tNString utf8 = toNarrow(wide.view());
  utf8.inheritAllocationFailure(wide);
  return utf8;
}
[[gnu::format(printf, 1, 2)]] tNString formatText(const char* format, ...);
[[gnu::format(printf, 1, 2)]] tWString formatWide(const char* format, ...);  // formatted as narrow text, then widened

int gufStriCmp(const char* a, const char* b);  // 0 when equal ignoring ASCII letter case

// Decimal or other digits as the C runtime reads them: blanks, a sign, then digits; saturates at 0xFFFFFFFF.
u32 wideToU32(const char16_t* text, const char16_t** end, u32 base = 10);

// Code-page conversion (code page 0, flags 0). Lengths in units, -1: up to and with the NUL. Size query with null, 0.
// The units written or needed; 0 when the text is not valid or does not fit.
i32 MultiByteToWideChar(u32 codePage, u32 flags, const char* in, i32 inLength, char16_t* out, i32 outLength);
i32 WideCharToMultiByte(u32 codePage, u32 flags, const char16_t* in, i32 inLength, char* out, i32 outLength, const char* defaultCharacter,
                        i32* usedDefault);

// Comparison without regard to case: 0 equal, -1 when a sorts first, else 1.
i32 compareCaseInsensitiveW(const char16_t* a, const char16_t* aEnd, const char16_t* b, const char16_t* bEnd);
// Index of the first match at or after / the last match at or before the start; -1 for none or an empty pattern.
i64 findCaseInsensitiveW(const char16_t* text, u64 length, u64 start, const char16_t* pattern, u64 patternLength);
i64 rfindCaseInsensitiveW(const char16_t* text, u64 length, u64 start, const char16_t* pattern, u64 patternLength);

/*
 * Checks text handling that works on UTF-16 units: comparing and searching by case folding,
 * converting to and from UTF-8, and reading unsigned numbers. Tables pair inputs with their
 * expected results, and two small helpers let the searches be written with string views.
 */
#include "kvgufu/text.h"

#include <gtest/gtest.h>

#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace {
i64 find(std::u16string_view text, u64 start, std::u16string_view pattern) {
  return findCaseInsensitiveW(text.data(), text.size(), start, pattern.data(), pattern.size());
}
i64 rfind(std::u16string_view text, u64 start, std::u16string_view pattern) {
  return rfindCaseInsensitiveW(text.data(), text.size(), start, pattern.data(), pattern.size());
}

TEST(text, comparesByFoldedUnits) {
  // order is the sign expected for a against b after folding: ß becomes ss, so it equals SS but
  // comes after a single s, and a comes before B although its code is larger.
  const struct {
    const char16_t *a, *b;
    int order;
  } cases[] = {{u"te0/SampleClock", u"TE0/sampleclock", 0},
               {u"Straße", u"STRASSE", 0},
               {u"\uFB01le", u"FILE", 0},
               {u"\uFB03", u"FFI", 0},
               {u"\u0130", u"i\u0307", 0},
               {u"\u0220\u01F1\u1E9E", u"\u019E\u01F3\u1E9E", 0},  // folded to a smaller unit, a digraph, outside the ranges
               {u"\u0391", u"\u03B1", -1},                         // Greek stays as it is
               {u"a", u"B", -1},
               {u"B", u"a", 1},
               {u"ab", u"ABx", -1},
               {u"ß", u"s", 1},
               {u"", u"", 0},
               {u"", u"a", -1}};
  for (const auto& [a, b, order] : cases) {
    const tCIWString left(a), right(b);
    EXPECT_EQ(left <=> right, order <=> 0) << toNarrow(a).c_str() << " " << toNarrow(b).c_str();
    EXPECT_EQ(right <=> left, 0 <=> order);
    EXPECT_EQ(left == b, order == 0);
  }
}

TEST(text, findsWithoutRegardToCase) {
  EXPECT_EQ(find(u"/Chassis/SLOT3/x", 0, u"slot"), 9);
  EXPECT_EQ(find(u"/Chassis/SLOT3/x", 10, u"slot"), -1);
  // For rfind the start is the last index where a match may begin: 100 is cut to the text, and 8
  // lies just before the match at 9.
  EXPECT_EQ(rfind(u"/Chassis/SLOT3/x", 100, u"slot"), 9);
  EXPECT_EQ(rfind(u"/Chassis/SLOT3/x", 8, u"slot"), -1);
  EXPECT_EQ(find(u"xSTRASS", 0, u"straß"), 1);
  EXPECT_EQ(find(u"stras", 0, u"straß"), -1);  // a match ends within the text
  EXPECT_EQ(find(u"text", 0, u""), -1);
  EXPECT_EQ(rfind(u"", 0, u"a"), -1);
}

TEST(text, convertsBetweenNarrowAndWide) {
  const char* narrow = "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80";
  EXPECT_EQ(toWide(narrow), u"aé€😀");
  EXPECT_EQ(toNarrow(u"aé€😀"), narrow);
  EXPECT_EQ(toWide("\xC3(\xED\xA0\x80\xC0\x80\xE2\x82"), u"\uFFFD(\uFFFD\uFFFD\uFFFD");  // cut, surrogate, too long, cut at the end
  EXPECT_EQ(toNarrow(std::u16string_view(u"\xD800x", 2)), "\xEF\xBF\xBDx");

  char16_t wide[8];
  // Five units, two of them for the emoji, and the terminator make 6. A buffer of 5 gives 0, not a
  // cut text.
  EXPECT_EQ(MultiByteToWideChar(0, 0, narrow, -1, nullptr, 0), 6);
  EXPECT_EQ(MultiByteToWideChar(0, 0, narrow, -1, wide, 5), 0);
  EXPECT_EQ(MultiByteToWideChar(0, 0, narrow, -1, wide, 6), 6);
  EXPECT_EQ(std::u16string_view(wide), u"aé€😀");
  EXPECT_EQ(MultiByteToWideChar(0, 0, "\xFF", 1, wide, 8), 0);
}

TEST(text, readsNumbersLikeTheRuntime) {
  const struct {
    const char16_t* text;
    u32 base, value;
    // Units consumed: blanks, sign and 0x count, but without a digit, as in " +", nothing is
    // consumed and end stays at the start.
    std::size_t used;
  } cases[] = {{u" \t42x", 10, 42, 4}, {u"-1", 10, 0xFFFFFFFF, 2}, {u"99999999999", 10, 0xFFFFFFFF, 11}, {u"0x1fg", 16, 31, 4}, {u" +", 10, 0, 0}};
  for (const auto& [text, base, value, used] : cases) {
    const char16_t* end = nullptr;
    EXPECT_EQ(wideToU32(text, &end, base), value);
    EXPECT_EQ(end, text + used);
  }
}
}

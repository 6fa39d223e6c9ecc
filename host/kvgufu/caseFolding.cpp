// Comparison and search by Unicode full case folding, for Latin text and the letters derived from it.
#include "kvgufu/text.h"

#include <array>

namespace {
// Every `step`th unit from `first` to `last` folds to the one `offset` further on.
struct tFolding {
  // The row from 0x0100 to 0x012E with step 2 and offset 1 folds 0x0100 to 0x0101 and 0x0102 to
  // 0x0103; the units it steps over are the small letters, which stay as they are.
  char16_t first, last, step;
  i32 offset;
};
// clang-format off
constexpr tFolding kFoldings[] = {
    {0x0041, 0x005A, 1, 32},   {0x00B5, 0x00B5, 1, 775},  {0x00C0, 0x00D6, 1, 32},  {0x00D8, 0x00DE, 1, 32},  {0x0100, 0x012E, 2, 1},
    {0x0132, 0x0136, 2, 1},    {0x0139, 0x0147, 2, 1},    {0x014A, 0x0176, 2, 1},   {0x0178, 0x0178, 1, -121}, {0x0179, 0x017D, 2, 1},
    {0x017F, 0x017F, 1, -268}, {0x0181, 0x0181, 1, 210},  {0x0182, 0x0184, 2, 1},   {0x0186, 0x0186, 1, 206}, {0x0187, 0x0187, 1, 1},
    {0x0189, 0x018A, 1, 205},  {0x018B, 0x018B, 1, 1},    {0x018E, 0x018E, 1, 79},  {0x018F, 0x018F, 1, 202}, {0x0190, 0x0190, 1, 203},
    {0x0191, 0x0191, 1, 1},    {0x0193, 0x0193, 1, 205},  {0x0194, 0x0194, 1, 207}, {0x0196, 0x0196, 1, 211}, {0x0197, 0x0197, 1, 209},
    {0x0198, 0x0198, 1, 1},    {0x019C, 0x019C, 1, 211},  {0x019D, 0x019D, 1, 213}, {0x019F, 0x019F, 1, 214}, {0x01A0, 0x01A4, 2, 1},
    {0x01A6, 0x01A6, 1, 218},  {0x01A7, 0x01A7, 1, 1},    {0x01A9, 0x01A9, 1, 218}, {0x01AC, 0x01AC, 1, 1},   {0x01AE, 0x01AE, 1, 218},
    {0x01AF, 0x01AF, 1, 1},    {0x01B1, 0x01B2, 1, 217},  {0x01B3, 0x01B5, 2, 1},   {0x01B7, 0x01B7, 1, 219}, {0x01B8, 0x01B8, 1, 1},
    {0x01BC, 0x01BC, 1, 1},    {0x01C4, 0x01C4, 1, 2},    {0x01C5, 0x01C5, 1, 1},   {0x01C7, 0x01C7, 1, 2},   {0x01C8, 0x01C8, 1, 1},
    {0x01CA, 0x01CA, 1, 2},    {0x01CB, 0x01DB, 2, 1},    {0x01DE, 0x01EE, 2, 1},   {0x01F1, 0x01F1, 1, 2},   {0x01F2, 0x01F4, 2, 1},
    {0x01F6, 0x01F6, 1, -97},  {0x01F7, 0x01F7, 1, -56},  {0x01F8, 0x021E, 2, 1},   {0x0220, 0x0220, 1, -130}, {0x0222, 0x0232, 2, 1},
    {0x1E00, 0x1E94, 2, 1},    {0x1E9B, 0x1E9B, 1, -58},  {0x2160, 0x216F, 1, 16},  {0x24B6, 0x24CF, 1, 26},  {0xFF21, 0xFF3A, 1, 32}};
// clang-format on

using tFolded = std::array<char16_t, 3>;  // unused units are 0
// For units that fold to two or three others, which an offset cannot express: 0x00DF becomes "ss".
struct tExpansion {
  char16_t unit;
  tFolded folded;
};
constexpr tExpansion kExpansions[] = {{0x00DF, {'s', 's'}},      {0x0130, {'i', 0x307}},    {0x0149, {0x2BC, 'n'}}, {0x01F0, {'j', 0x30C}},
                                      {0x1E96, {'h', 0x331}},    {0x1E97, {'t', 0x308}},    {0x1E98, {'w', 0x30A}}, {0x1E99, {'y', 0x30A}},
                                      {0x1E9A, {'a', 0x2BE}},    {0xFB00, {'f', 'f'}},      {0xFB01, {'f', 'i'}},   {0xFB02, {'f', 'l'}},
                                      {0xFB03, {'f', 'f', 'i'}}, {0xFB04, {'f', 'f', 'l'}}, {0xFB05, {'s', 't'}},   {0xFB06, {'s', 't'}}};

// Folded forms by the unit's high byte; the last page stands for none.
constexpr u8 kPages[] = {0x00, 0x01, 0x02, 0x1E, 0x21, 0x24, 0xFB, 0xFF};
// Built at compile time. The high byte of a unit selects a page and the low byte an entry in it,
// so eight pages of 256 entries are stored instead of an entry for all 65536 units.
struct tTable {
  u8 pageOf[256] = {};
  tFolded folded[std::size(kPages)][256] = {};
  constexpr tTable() {
    // One past the last page index marks a high byte without a page.
    for (u8& page : pageOf) page = std::size(kPages);
    for (u8 page = 0; page < std::size(kPages); ++page) {
      pageOf[kPages[page]] = page;
      // Units start out folding to themselves; the two loops below overwrite those that have a
      // row.
      for (u32 low = 0; low < 256; ++low) folded[page][low] = {static_cast<char16_t>(kPages[page] << 8 | low)};
    }
    for (const tFolding& row : kFoldings)
      for (u32 unit = row.first; unit <= row.last; unit += row.step) at(unit) = {static_cast<char16_t>(static_cast<i32>(unit) + row.offset)};
    for (const tExpansion& row : kExpansions) at(row.unit) = row.folded;
  }
  // Does not test for a missing page. A new row therefore needs its high byte in kPages; without
  // it the index lies outside the array and kTable no longer compiles.
  constexpr tFolded& at(u32 unit) { return folded[pageOf[unit >> 8]][unit & 0xFF]; }
};
constexpr tTable kTable;

tFolded fold(char16_t unit) {
  const u8 page = kTable.pageOf[unit >> 8];
  return page < std::size(kPages) ? kTable.folded[page][unit & 0xFF] : tFolded{unit};
}

bool isSameFolded(char16_t a, char16_t b) {
  // The combined bits reach 0x80 as soon as one unit is not ASCII. Both have to be ASCII for the
  // short way, since 0x017F folds to the ASCII letter s.
  if ((a | b) >= 0x80) return fold(a) == fold(b);
  // The subtraction is unsigned, so units below 'A' wrap to large numbers and one comparison tests
  // both ends of the range.
  const auto toLower = [](u32 unit) { return unit - 'A' < 26 ? unit + 32 : unit; };  // names are mostly ASCII
  return toLower(a) == toLower(b);
}

class tFoldedText {  // walks a text's folded units
 public:
  tFoldedText(const char16_t* at, const char16_t* end) : at(at), end(end) {}
  // Hands out the folded units one by one, so 0x00DF takes two calls and compares equal to two
  // separate letters s. Position 0 means that the next unit of the text has to be folded first.
  i32 next() {  // -1 at the end
    // The current form is used up after three units or at its first unused one. Testing position >
    // 0 lets a zero unit that is part of the text itself come out once.
    if (position == folded.size() || (position > 0 && folded[position] == 0)) position = 0;
    if (position == 0) {
      if (at == end) return -1;
      folded = fold(*at++);
    }
    return folded[position++];
  }

 private:
  const char16_t *at, *end;
  tFolded folded = {};
  std::size_t position = 0;
};

// True if the folded pattern is a prefix of the folded text. The match may end inside an expanded
// unit: the pattern "s" matches a text that starts with 0x00DF. Neither range may be empty,
// because both first units are read at once.
bool startsWith(const char16_t* text, const char16_t* textEnd, const char16_t* pattern, const char16_t* patternEnd) {
  // Rejects most positions of a search before the walkers are set up.
  if (fold(*text)[0] != fold(*pattern)[0]) return false;
  tFoldedText all(text, textEnd), wanted(pattern, patternEnd);
  // When the text ends first, its -1 differs from the wanted unit, so a pattern longer than the
  // rest of the text fails.
  for (i32 unit = wanted.next(); unit >= 0; unit = wanted.next())
    if (all.next() != unit) return false;
  return true;
}
}

i32 compareCaseInsensitiveW(const char16_t* a, const char16_t* aEnd, const char16_t* b, const char16_t* bEnd) {
  while (a != aEnd && b != bEnd && (*a == *b || isSameFolded(*a, *b))) ++a, ++b;
  tFoldedText left(a, aEnd), right(b, bEnd);
  while (true) {
    const i32 leftUnit = left.next(), rightUnit = right.next();
    // The end counts as -1, so a text that is a prefix of the other sorts before it.
    if (leftUnit != rightUnit) return leftUnit < rightUnit ? -1 : 1;
    if (leftUnit < 0) return 0;
  }
}

// The result is an index into the unfolded text. An empty pattern is not found anywhere, and
// neither is one searched from a start at or behind the end.
i64 findCaseInsensitiveW(const char16_t* text, u64 length, u64 start, const char16_t* pattern, u64 patternLength) {
  if (patternLength == 0) return -1;
  for (u64 i = start; i < length; ++i)
    if (startsWith(text + i, text + length, pattern, pattern + patternLength)) return static_cast<i64>(i);
  return -1;
}

i64 rfindCaseInsensitiveW(const char16_t* text, u64 length, u64 start, const char16_t* pattern, u64 patternLength) {
  if (length == 0 || patternLength == 0) return -1;
  // The index is lowered right after the test, so the first position tried is start itself, or the
  // last unit if start lies behind the end: length 5 and start 9 begin at 4. Position 0 is still
  // tried, and the unsigned index is not used after it wraps.
  for (u64 i = start < length ? start + 1 : length; i-- > 0;)
    if (startsWith(text + i, text + length, pattern, pattern + patternLength)) return static_cast<i64>(i);
  return -1;
}

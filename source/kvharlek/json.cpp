/*
 * Builds JSON text in place inside a character buffer, and scans such text without copying it.
 * Adding a member opens a gap at a position in the text, grows the buffer when the gap doesn't
 * fit, and gives the position just after the new value, where the next member can go. This relies
 * on the layout that jsonSetText leaves: the text, zero bytes, and a nonzero mark in the last
 * byte. The scanners descend recursively through containers and give the place after what they
 * read, or null with the error in the token.
 */
#include "json.h"
#include "kvgufu/allocation.h"
#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <string_view>

namespace nKVHARLEK_1_0 {
static bool isBlank(char character) { return character == ' ' || character == '\t' || character == '\r' || character == '\n'; }
// The cast matters where char is signed: bytes from 128 on, as in UTF-8, would be negative there
// and count as control characters.
static bool isControl(char character) { return static_cast<u8>(character) < 32 || character == 127; }
static bool isDigit(char character) { return character >= '0' && character <= '9'; }
static const char* skipBlanks(const char* text) {
  while (isBlank(*text)) ++text;
  return text;
}

// Building

char* jsonSetText(char* area, u32 size, const char* text) {
  // Without a text, the area keeps what it holds, and just the zeros and the mark are written
  // anew.
  const std::size_t length = text ? std::strlen(text) : strnlen(area, size);
  // Two bytes are kept back for the terminator and the mark, so "{}" needs a size of 4.
  if (length + 2 > size) return nullptr;
  if (text) std::memmove(area, text, length);
  std::memset(area + length, 0, size - length);
  // Stops the search for zero bytes in jsonMakeRoom before it can leave the buffer.
  area[size - 1] = 'J';
  // The last character, which for a container is its closing bracket, or the start of the area
  // when the text is empty.
  return area + length - (length > 0);
}

constexpr u32 kSmallestText = 512, kLargestText = 0x7FFFFFFF;  // bytes of a buffer

// A request for 0 bytes frees the buffer. A larger one than the present size is rounded up to a
// power of two, at least 512: 513 gives 1024. When it fails, the old buffer stays as it was.
bool jsonGrowBuffer(tJsonTextBuffer* buffer, u32 needed) {
  if (needed > 0 && needed <= buffer->size) return true;
  if (needed > kLargestText) return false;
  char* area = nullptr;
  u32 size = 0;
  if (needed > 0) {
    i32 status = 0;
    size = std::max(kSmallestText, std::bit_ceil(needed));
    area = static_cast<char*>(_memNewUsingCRT(size, 0, &status));
    if (!area) return false;
    jsonSetText(area, size, buffer->text ? buffer->text : "{}");
  }
  _memDelete(buffer->text);
  buffer->text = area;
  buffer->size = size;
  return true;
}

char* jsonStartObject(tJsonTextBuffer& buffer) {
  constexpr u32 kNeeded = 4;
  if (buffer.size < kNeeded && !(buffer.grow && buffer.grow(&buffer, kNeeded))) return nullptr;
  return jsonSetText(buffer.text, buffer.size, "{}");
}

const char* jsonFindContainerEnd(const char* text) {
  const char* end = *text == '{' ? jsonScanObject(text, nullptr) : *text == '[' ? jsonScanArray(text, nullptr) : nullptr;
  return end ? end - 1 : nullptr;
}
char* jsonFindContainerEnd(char* text) { return const_cast<char*>(jsonFindContainerEnd(static_cast<const char*>(text))); }

// The text may move, so the position is carried over as an offset. Null when the limit is reached
// or the text doesn't start with a complete container.
char* growJsonTextAt(char* position, void* data) {
  auto& buffer = *static_cast<tJsonTextBuffer*>(data);
  // With jsonGrowBuffer this doubles the size: 2 * 512 - 2 = 1022 is rounded up to 1024. The sum
  // is made in 64 bits because it can exceed a u32.
  const u64 needed = 2 * u64{buffer.size} - 2;
  if (buffer.size < 2 || needed > kLargestText) return nullptr;
  const std::ptrdiff_t offset = position - buffer.text;
  if (needed > buffer.size && !buffer.grow(&buffer, static_cast<u32>(needed))) return nullptr;
  return jsonFindContainerEnd(buffer.text) ? buffer.text + offset : nullptr;
}

static bool closes(char open, char close) { return (open == '{' && close == '}') || (open == '[' && close == ']'); }

// At an opening bracket the new member becomes the first, at a closing one the last; at the comma
// after a value it follows that value.
static char* jsonMakeRoom(char* position, std::size_t count) {  // gives the place of the new member; null: no room
  const bool isAfterOpening = *position == '{' || *position == '[';
  char* place = position + isAfterOpening;
  bool needsComma = *place != 0;
  if (isAfterOpening)
    needsComma = needsComma && !closes(*position, *skipBlanks(place));
  else if (*place == '}' || *place == ']') {
    const char* before = place - 1;
    while (isBlank(*before)) --before;
    // Brackets with only blanks between them are an empty container, so `[ ]` takes its first item
    // without a comma.
    needsComma = !closes(*before, *place);
  }
  const std::size_t needed = count + needsComma, rest = std::strlen(place);
  const char* free = place + rest + 1;
  // The gap uses up zero bytes behind the terminator. Reaching the mark means that the buffer is
  // too small, and the text is still unchanged.
  for (std::size_t i = 0; i < needed; ++i)
    if (free[i] != 0) return nullptr;
  std::memmove(place + needed, place, rest + 1);
  if (!needsComma) return place;
  // A new first member has its comma behind it: 1 put into `[2]` gives `[1,2]`.
  if (isAfterOpening) {
    place[count] = ',';
    return place;
  }
  *place = ',';
  return place + 1;
}

static char shortEscapeOf(char character) {  // 0: none
  constexpr std::string_view kCharacters = "\b\t\n\f\r\"\\", kLetters = "btnfr\"\\";
  const std::size_t index = kCharacters.find(character);
  return index == kCharacters.npos ? 0 : kLetters[index];
}

// Must agree with writeQuoted, which fills a gap of this size plus two quotes: a letter, a line
// feed and a byte of value 1 take 1 + 2 + 6 = 9.
static std::size_t getEscapedLength(std::string_view text) {
  std::size_t length = 0;
  for (const char character : text) length += shortEscapeOf(character) ? 2 : isControl(character) ? 6 : 1;
  return length;
}

static char* writeQuoted(char* place, std::string_view text) {
  *place++ = '"';
  for (const char character : text) {
    if (const char letter = shortEscapeOf(character)) {
      *place++ = '\\';
      *place++ = letter;
    } else if (isControl(character)) {
      // Six characters and the terminator of snprintf, which isn't copied into the text.
      char escape[7];
      std::snprintf(escape, sizeof(escape), "\\u%04x", static_cast<u8>(character));
      place = std::copy_n(escape, 6, place);
    } else
      *place++ = character;
  }
  *place++ = '"';
  return place;
}

template <class tWrite>
static char* addMember(char* position, const char* key, std::size_t valueLength, const tJsonGrowContext* context, const tWrite& writeValue) {
  // The 3 covers the key's quotes and the colon: `"a":"b"` takes 3 + 1 + 3 = 7. Array items have
  // no key.
  const std::size_t length = valueLength + (key ? getEscapedLength(key) + 3 : 0);
  char* place = nullptr;
  // Tries again after each growth, from the position that the grow function gives, since the old
  // one may point into freed memory.
  while (position && !(place = jsonMakeRoom(position, length)))
    position = context && context->grow ? context->grow(position, context->data) : nullptr;
  if (!place) return nullptr;
  if (key) {
    place = writeQuoted(place, key);
    *place++ = ':';
  }
  return writeValue(place);
}

char* jsonAddStringMember(char* position, const char* key, const char* value, const tJsonGrowContext* context) {
  return addMember(position, key, getEscapedLength(value) + 2, context, [&](char* place) { return writeQuoted(place, value); });
}

char* jsonAddIntegerMember(char* position, const char* key, i32 value, const tJsonGrowContext* context) {
  // Fits the longest value, -2147483648, with its terminator.
  char digits[12];
  const int length = std::snprintf(digits, sizeof(digits), "%i", value);
  return addMember(position, key, length, context, [&](char* place) { return std::copy_n(digits, length, place); });
}

// Scanning

constexpr u32 kDeepestNesting = 64;
static const char* scanValue(const char* text, tJsonToken& token, u32 depth);

static const char* fail(tJsonToken& token, const char* position, tJsonError error) {
  token = {.kind = kJsonError, .position = position, .error = error};
  return nullptr;
}

// The token leaves out the quotes and keeps escapes undecoded. The terminator counts as a control
// character, so an unclosed string fails there.
static const char* scanString(const char* text, tJsonToken& token) {
  if (*text != '"') return fail(token, text, kJsonNoString);
  const char* end = text + 1;
  for (; *end != '"'; ++end) {
    if (isControl(*end)) return fail(token, end, kJsonNoString);
    if (*end != '\\') continue;
    const char* escape = end++;
    if (*end == 'u') {
      // Ends on the fourth hex digit; the step of the outer loop then passes it.
      for (int i = 0; i < 4; ++i)
        if (++end; !isDigit(*end) && !(*end >= 'a' && *end <= 'f') && !(*end >= 'A' && *end <= 'F')) return fail(token, escape, kJsonBadEscape);
    } else if (*end == 0 || !std::strchr("\"/\\bfnrt", *end))
      return fail(token, escape, kJsonBadEscape);
  }
  token = {.kind = kJsonString, .position = text + 1, .length = static_cast<u64>(end - text - 1)};
  return end + 1;
}

// An exponent alone makes a number fractional too: 1e3 does, 12 doesn't. An `e` without a sign or
// digit after it isn't taken into the number.
static const char* scanNumber(const char* text, tJsonToken& token) {
  if (*text != '-' && !isDigit(*text)) return fail(token, text, kJsonNoString);
  const auto skipDigits = [](const char* place) {
    while (isDigit(*place)) ++place;
    return place;
  };
  const char* end = skipDigits(text + 1);
  const char* const wholeEnd = end;
  if (*end == '.') end = skipDigits(end + 1);
  if ((*end == 'e' || *end == 'E') && (end[1] == '+' || end[1] == '-' || isDigit(end[1]))) end = skipDigits(end + 2);
  token = {.kind = kJsonNumber, .position = text, .length = static_cast<u64>(end - text), .isFractional = end != wholeEnd};
  return end;
}

// Compares just the word's own length; what follows, as in `truex`, is left for the caller to
// judge.
static const char* scanWord(const char* text, std::string_view word, const tJsonToken& found, tJsonToken& token) {
  if (std::strncmp(text, word.data(), word.size()) != 0) return fail(token, text, kJsonNoString);
  token = found;
  token.position = text;
  return text + word.size();
}
static const char* scanBoolean(const char* text, tJsonToken& token) {
  const bool isTrue = *text == 't';
  return scanWord(text, isTrue ? "true" : "false", {.kind = kJsonBoolean, .isTrue = isTrue}, token);
}
static const char* scanNull(const char* text, tJsonToken& token) { return scanWord(text, "null", {.kind = kJsonNull}, token); }

// The value's token replaces the key's, so the key serves only to check the syntax.
static const char* scanMember(const char* text, tJsonToken& token, u32 depth) {
  text = scanString(text, token);
  if (!text) return nullptr;
  text = skipBlanks(text);
  return *text == ':' ? scanValue(skipBlanks(text + 1), token, depth) : fail(token, text, kJsonNoColon);
}

struct tContainer {
  tJsonKind kind;
  char open, close;
  tJsonError error;
  const char* (*scanItem)(const char* text, tJsonToken& token, u32 depth);
};
constexpr tContainer kObject{kJsonObject, '{', '}', kJsonNoObject, &scanMember};
constexpr tContainer kArray{kJsonArray, '[', ']', kJsonNoArray, &scanValue};

// One body for objects and arrays, which differ in their brackets, error and item scanner. Errors
// inside an item stay in the token as the item set them.
template <const tContainer& tBrackets>
static const char* scanContainer(const char* text, tJsonToken& token, u32 depth) {
  // The outermost container has depth 0, so 64 levels pass and the 65th fails. This bounds the
  // recursion.
  if (*text != tBrackets.open || depth >= kDeepestNesting) return fail(token, text, tBrackets.error);
  const char* place = skipBlanks(text + 1);
  // Only before the first item may the closing bracket stand here, as in `[]`; later the loop ends
  // through its break or an error.
  for (bool isFirst = true; !isFirst || *place != tBrackets.close; isFirst = false) {
    if (*place == 0) return fail(token, place, tBrackets.error);
    place = tBrackets.scanItem(place, token, depth + 1);
    if (!place) return nullptr;
    place = skipBlanks(place);
    if (*place == tBrackets.close) break;
    if (*place != ',') return fail(token, place, *place == 0 ? tBrackets.error : kJsonNoSeparator);
    place = skipBlanks(place + 1);
    if (*place == tBrackets.close) return fail(token, place, kJsonTrailingComma);
  }
  token = {.kind = tBrackets.kind, .position = text};
  return place + 1;
}

static const char* scanValue(const char* text, tJsonToken& token, u32 depth) {  // the first character tells the kind
  switch (*text) {
    case '{':
      return scanContainer<kObject>(text, token, depth);
    case '[':
      return scanContainer<kArray>(text, token, depth);
    case 't':
    case 'f':
      return scanBoolean(text, token);
    case 'n':
      return scanNull(text, token);
    default:
      // A character that starts no value ends up in scanString, which reports it as a missing
      // string.
      return *text == '-' || isDigit(*text) ? scanNumber(text, token) : scanString(text, token);
  }
}

// Gives the scanners a token to write to when the caller wants none. The extra argument is the
// starting depth of those that can nest. Blanks before the value are not skipped, nor is the text
// after it checked.
template <auto tScan, auto... tMore>
static const char* scanInto(const char* text, tJsonToken* token) {
  tJsonToken own;
  return tScan(text, token ? *token : own, tMore...);
}
const char* jsonScanValue(const char* text, tJsonToken* token) { return scanInto<&scanValue, 0u>(text, token); }
const char* jsonScanString(const char* text, tJsonToken* token) { return scanInto<&scanString>(text, token); }
const char* jsonScanNumber(const char* text, tJsonToken* token) { return scanInto<&scanNumber>(text, token); }
const char* jsonScanBoolean(const char* text, tJsonToken* token) { return scanInto<&scanBoolean>(text, token); }
const char* jsonScanNull(const char* text, tJsonToken* token) { return scanInto<&scanNull>(text, token); }
const char* jsonScanObject(const char* text, tJsonToken* token) { return scanInto<&scanContainer<kObject>, 0u>(text, token); }
const char* jsonScanArray(const char* text, tJsonToken* token) { return scanInto<&scanContainer<kArray>, 0u>(text, token); }
}

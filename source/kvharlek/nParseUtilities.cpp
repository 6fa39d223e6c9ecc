/*
 * Splits and reads short texts: separated lists, device port names, host names and numbers. The
 * narrow-character functions walk a NUL-terminated text with a pointer that readDigits moves
 * forward, so parseNumber can look at the character that stopped it. parseDecimalI32 adds only the
 * sign to what parseNumber gives.
 */
#include "nParseUtilities.h"
#include <cstring>

namespace nKVHARLEK_1_0 {
constexpr const char* kSourceFile = "includes/kvharlek/nParseUtilities";
constexpr std::u16string_view kBlanks = u" \t\r\n\f\v";

static bool isDigit(char16_t character) { return character >= u'0' && character <= u'9'; }

static std::u16string_view trim(std::u16string_view text) {
  const std::size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? std::u16string_view() : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

void nParseUtilities::tokenize(std::u16string_view text, std::u16string_view separator, tVector<tWString>& tokens, tStatus2& status) {
  if (status.isFatal()) return;
  tokens.clear();
  const auto append = [&](std::u16string_view token, i32 line) {
    if (token = trim(token); token.empty()) return;
    tokens.push_back(token);
    if (tokens.allocationFailed()) status.setCode(kStatusNoMemory, "kvovru", kSourceFile, line);
  };
  std::size_t start = 0;
  // An empty separator would be found at the same place without end, so the whole text is then one
  // token. With "," the text "a, ,b" gives "a" and "b".
  if (!separator.empty())
    for (std::size_t end; (end = text.find(separator, start)) != text.npos; start = end + separator.size())
      append(text.substr(start, end - start), 39);
  append(text.substr(start), 55);
}

void nParseUtilities::parseDevicePortName(const tWString& text, tWString& name, tWString& port, u32& portNumber, tStatus2& status) {
  if (status.isFatal()) return;
  const auto fail = [&](i32 code, i32 line) { status.setCode(code, "kvovru", kSourceFile, line); };
  constexpr i32 kNotADevicePort = -201449;
  const std::size_t slash = text.find(u'/');
  if (slash == text.npos || slash == 0) return fail(kNotADevicePort, 494);
  name.assign(text.view().substr(0, slash));
  if (name.allocationFailed()) return fail(kStatusNoMemory, 498);
  port.assign(text.view().substr(slash + 1));
  if (port.allocationFailed()) return fail(kStatusNoMemory, 502);
  // The shortest valid form is "port" and one digit.
  if (port.size() < 5) return fail(kNotADevicePort, 506);
  if (tCIWString(port.view().substr(0, 4)) != u"port") return fail(kNotADevicePort, 518);
  const char16_t* digits = port.c_str() + 4;
  const char16_t* end = digits;
  // Without a digit here, end stays at digits and the check below fails. That check also rejects
  // "port3/line0", where end stops at the slash; name, port and portNumber are already written by
  // then.
  if (isDigit(*digits)) portNumber = wideToU32(digits, &end);  // which would skip blanks and a sign
  if (end != port.c_str() + port.size()) fail(kNotADevicePort, 529);
}

bool isLoopbackHost(std::u16string_view hostName, i32 status) {
  // The comparison is exact, letter case included: "LocalHost" gives false.
  return status >= 0 && (hostName.empty() || hostName == u"localhost" || hostName == u"127.0.0.1");
}

u32 getTrailingNumber(std::u16string_view text, i32 status) {
  std::size_t first = text.size();
  while (first > 0 && isDigit(text[first - 1])) --first;
  if (status < 0 || first == text.size()) return kAllOnes;
  u32 value = 0;
  // "Dev12" gives 12; a number beyond 32 bits wraps.
  for (const char16_t digit : text.substr(first)) value = value * 10 + (digit - u'0');
  return value;
}

static const char* skipBlanks(const char* text) { return text + std::strspn(text, " \t\r\n\f\v"); }

static u32 digitValue(char character) {
  if (character >= '0' && character <= '9') return character - '0';
  if (character >= 'a' && character <= 'z') return character - 'a' + 10;
  if (character >= 'A' && character <= 'Z') return character - 'A' + 10;
  // Lies below no base, so it ends the loop in readDigits, also at the NUL.
  return kAllOnes;
}

static u32 readDigits(const char*& text, u32 base) {
  u32 value = 0;
  for (u32 digit; (digit = digitValue(*text)) < base; ++text) value = value * base + digit;
  return value;
}

u32 parseNumber(const char* text) {
  text = skipBlanks(text);
  if (std::string_view(text).starts_with("0x")) return readDigits(text += 2, 16);
  const u32 value = readDigits(text, 10);
  // "8#17" reads 8 and then 17 in base 8, which is 15. A text that starts with "#" has base 0, in
  // which no character is a digit, and gives 0.
  return *text == '#' ? readDigits(++text, value) : value;
}

i32 parseDecimalI32(const char* text) {
  text = skipBlanks(text);
  const bool isNegative = *text == '-';
  const u32 value = parseNumber(text + isNegative);
  // Negated while unsigned, where wrapping is defined: "-2147483648" gives the smallest i32.
  return static_cast<i32>(isNegative ? -value : value);
}
}

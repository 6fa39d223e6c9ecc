#include "kvqyai/utilities.h"

#include <charconv>
#include <map>
#include <mutex>

namespace nKVQYAI100 {
using nKVJOXT100::tStatus2;

namespace {
constexpr i32 kNotInList = -200461;
constexpr u32 kLongestRange = 0x10000;  // no device has more channels
constexpr const char* kComponent = "kvrvtfu";
constexpr std::u16string_view kDigits = u"0123456789";

tCIWString trim(const tCIWString& text) {
  const std::size_t start = text.find_first_not_of(u" \t");
  return start == tCIWString::npos ? tCIWString() : tCIWString(text.substr(start, text.find_last_not_of(u" \t") + 1 - start));
}

struct tNumberedName {  // "Dev1/ai12": "Dev1/ai" and 12
  tNumberedName(const tCIWString& name, tStatus2& status) : prefix(name.substr(0, name.find_last_not_of(kDigits) + 1)) {
    const tNString digits = toNarrow(name.view().substr(prefix.size()));
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (digits.empty() || error != std::errc()) status.setCode(kNotInList, kComponent);
  }
  // Is `end` this name without its first parts? "Dev1/port0/line" may end with "port0/line", "line" or "".
  bool endsWith(const tCIWString& end) const {
    if (end.empty()) return true;
    if (end.size() > prefix.size() || tCIWString(prefix.substr(prefix.size() - end.size())) != end) return false;
    return end.size() == prefix.size() || prefix[prefix.size() - end.size() - 1] == u'/';
  }
  tCIWString prefix;
  u32 number = 0;
};

void appendRange(const tCIWString& first, const tCIWString& last, tVector<tCIWString>& names, tStatus2& status) {
  const tNumberedName from(first, status), to(last, status);
  const u32 distance = from.number < to.number ? to.number - from.number : from.number - to.number;
  if (!from.endsWith(to.prefix) || distance >= kLongestRange) status.setCode(kNotInList, kComponent);
  if (status.isFatal()) return;
  for (u32 i = 0; i <= distance; ++i) names.push_back(from.prefix + formatWide("%u", from.number < to.number ? from.number + i : from.number - i));
}
}

void parseColonSyntaxStringToVectorW(const tWString& text, tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  tVector<tCIWString> found;
  tCIWString device;
  for (std::size_t start = 0, end; start < text.size(); start = end + 1) {
    end = std::min(text.find(u',', start), text.size());
    const tCIWString part = text.substr(start, end - start);
    const std::size_t colon = std::min(part.find(u':'), part.size());
    tCIWString first = trim(part.substr(0, colon));
    if (first.empty()) continue;
    if (first.find(u'/') == tCIWString::npos)
      first = device + first;
    else
      device = first.substr(0, first.find(u'/', 1) + 1);
    if (colon == part.size())
      found.push_back(first);
    else
      appendRange(first, trim(part.substr(colon + 1)), found, status);
  }
  found.checkAllocation(status);
  if (!status.isFatal()) names = std::move(found);
}

void parseNameToComponentsW(const tWString& name, tCIWString& device, tCIWString& channel, tStatus2& status) {
  if (status.isFatal()) return;
  const std::size_t start = name.starts_with(u"/");
  const std::size_t slash = name.find(u'/', start);
  device = slash == tWString::npos ? tWString() : name.substr(start, slash - start);
  channel = name.substr(slash == tWString::npos ? start : slash + 1);
  device.checkAllocation(status);
  channel.checkAllocation(status);
}

tWString cpVectorToStringWc(const tVector<tCIWString>& names, tStatus2& status) {
  tWString text;
  if (status.isFatal()) return text;
  for (const tCIWString& name : names) {
    if (!text.empty()) text += u", ";
    text += name;
  }
  text.checkAllocation(status);
  return text;
}

void u64_convertToF64(u64 value, f64* result, tStatus2& status) {
  if (!status.isFatal()) *result = static_cast<f64>(value);
}
void f64_convertToU64(f64 value, u64* result, tStatus2& status) {
  if (status.isFatal()) return;
  const bool fits = value >= 0.0 && value < 0x1p64;
  *result = fits ? static_cast<u64>(value) : 0;
  if (!fits) status.setCode(kStatusOverflow, kComponent);
}

namespace {
struct tTokens {
  std::mutex lock;
  std::map<u32, nKVVUX100::tObject*> objects;
  u32 last = 0;
};
tTokens& getTokens() {
  static tTokens& tokens = *new tTokens;
  return tokens;
}
}

u32 tTokenManager::addPointer(nKVVUX100::tObject* object, tStatus2& status) {
  tTokens& tokens = getTokens();
  const std::lock_guard guard(tokens.lock);
  u32 token = 0;
  tryAllocating(status, [&] {
    token = tokens.last;
    while (++token == 0 || tokens.objects.count(token)) {
    }
    tokens.objects.emplace(token, object);
    tokens.last = token;
  });
  return status.isFatal() ? 0 : token;
}
void tTokenManager::deleteToken(u32 token, tStatus2& status) {
  if (status.isFatal()) return;
  tTokens& tokens = getTokens();
  const std::lock_guard guard(tokens.lock);
  if (!tokens.objects.erase(token)) status.setCode(kStatusUnexpected, kComponent);
}
nKVVUX100::tObject* tTokenManager::getPointer(u32 token, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tTokens& tokens = getTokens();
  const std::lock_guard guard(tokens.lock);
  if (const auto found = tokens.objects.find(token); found != tokens.objects.end()) return found->second;
  status.setCode(kStatusUnexpected, kComponent);
  return nullptr;
}
}

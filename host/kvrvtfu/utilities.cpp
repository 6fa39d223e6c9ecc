#include "kvqyai/utilities.h"

#include <map>
#include <mutex>

#include "kvzodcf/physicalChannels.h"

namespace nKVQYAI100 {
using nKVJOXT100::tStatus2;

namespace {
constexpr const char* kComponent = "kvrvtfu";
}

void parseColonSyntaxStringToVectorW(const tWString& text, tVector<tCIWString>& names, tStatus2& status) {
  nKVZODCF100::expandChannelNames(text, true, names, status);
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

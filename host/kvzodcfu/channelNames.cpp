/*
 * Turns a user's list of channel names and ranges into single names. expandChannelNames splits the
 * text at commas, completes names that lack a device and passes ranges to appendRange, which takes
 * both ends apart as tNumberedName and counts from one to the other.
 */
#include <charconv>
#include "kvjoxt/setNamedCode.h"
#include "kvzodcf/physicalChannels.h"

namespace nKVZODCF100 {
using nKVJOXT100::tStatus2;

namespace {
constexpr i32 kWrongRange = -200461;
constexpr u32 kLongestRange = 0x10000;  // no device has more channels
constexpr const char* kComponent = "kvzodcfu";

tCIWString trim(const tCIWString& text) {
  const std::size_t start = text.find_first_not_of(u" \t");
  return text.substr(start, text.find_last_not_of(u" \t") + 1 - start);  // all blank: from behind the end
}

struct tNumberedName {  // "Dev1/ai12": "Dev1/ai" and 12
  tNumberedName(const tCIWString& name, tStatus2& status) : prefix(name.substr(0, name.find_last_not_of(u"0123456789") + 1)) {
    const tNString digits = toNarrow(name.view().substr(prefix.size()));
    checkAllocations(status, prefix, digits);
    // Fails without digits, as in "Dev1/ai", and for a number above 4294967295; both leave
    // hasNumber false.
    hasNumber = std::from_chars(digits.data(), digits.data() + digits.size(), number).ec == std::errc();
  }
  // Is `end` this name without its first parts? "Dev1/port0/line" may end with "port0/line", "line" or "".
  bool endsWith(const tCIWString& end) const {
    if (end.empty()) return true;
    if (end.size() > prefix.size() || tCIWString(prefix.substr(prefix.size() - end.size())) != end) return false;
    // A shorter end must begin right behind a slash: "line" fits "Dev1/port0/line", but "ine"
    // doesn't.
    return end.size() == prefix.size() || prefix[prefix.size() - end.size() - 1] == u'/';
  }
  tCIWString prefix;
  u32 number = 0;
  bool hasNumber = false;
};

// `range` is the user's text, for an error.
void appendRange(const tCIWString& range, const tCIWString& first, const tCIWString& last, tVector<tCIWString>& names, tStatus2& status) {
  const tNumberedName from(first, status), to(last, status);
  // The absolute distance, as a range may also run downwards: "ai3:0" gives ai3, ai2, ai1 and ai0.
  const u32 distance = from.number < to.number ? to.number - from.number : from.number - to.number;
  // The limit refuses a distance of 65536 or more, so a mistyped number can't fill the memory with
  // names.
  if (!from.hasNumber || !to.hasNumber || !from.endsWith(to.prefix) || distance >= kLongestRange)
    nKVJOXT100::setNamedCode(status, kWrongRange, kComponent, nKVJOXT100::kUsageChannelName, range);
  if (status.isFatal()) return;
  // Both ends are included. Leading zeros aren't kept: "ai01:03" gives ai1, ai2 and ai3.
  for (u32 i = 0; i <= distance; ++i) names.push_back(from.prefix + formatWide("%u", from.number < to.number ? from.number + i : from.number - i));
}
}

// With haveDevices, "Dev1/ai0:2, ai5" gives Dev1/ai0, Dev1/ai1, Dev1/ai2 and Dev1/ai5. Without it,
// names stay free of a device and a slash has no special meaning.
void expandChannelNames(const tWString& text, bool haveDevices, tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  tVector<tCIWString> found;
  tCIWString device;  // of the names that lack one
  for (std::size_t start = 0, end; start < text.size(); start = end + 1) {
    end = std::min(text.find(u',', start), text.size());
    const tCIWString part = text.substr(start, end - start);
    const std::size_t colon = std::min(part.find(u':'), part.size());
    tCIWString first = trim(part.substr(0, colon));
    checkAllocations(status, text, part, first, device);
    // Skips empty parts, such as the one between the commas of "ai0,,ai1".
    if (first.empty()) continue;
    if (!haveDevices || first.find(u'/') == tCIWString::npos)
      first = device + first;
    else
      device = first.substr(0, first.find(u'/', 1) + 1);
    if (colon == part.size())
      found.push_back(first);
    else
      appendRange(trim(part), first, trim(part.substr(colon + 1)), found, status);
  }
  found.checkAllocation(status);
  // The caller's list is replaced only if every part could be expanded.
  if (!status.isFatal()) names = std::move(found);
}
}

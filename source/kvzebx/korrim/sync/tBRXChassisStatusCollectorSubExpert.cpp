/*
 * Answers a chassis status by asking every module and merging what they say into one value.
 * Reading `summary` runs `retrieve`, which goes through the modules; in list form the same pass
 * fills `channels` and sets `isListFresh`, so the status must be read before the names. The
 * modules are reached through a pointer to the owner's list, which must outlive this object.
 */
#include "tBRXChassisStatusCollectorSubExpert.h"
#include "attributeAccess.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorStatusNotReadFirst = -201194;
}

void tBRXChassisStatusCollectorSubExpert::initialize(const tModules& children, tZEBAttributeMap& attributes, tStatus2& status) {
  modules = &children;
  attributes.addAttribute(summary, status);
  summary.setRetrievalStrategy(this);
  if (!hasList()) return;
  attributes.addAttribute(channels, status);
  channels.setRetrievalStrategy(this);
}

bool tBRXChassisStatusCollectorSubExpert::supportsAttribute(u32 id, tStatus2& status) const {
  if (status.isFatal() || !owns(id) || modules->empty()) return false;
  // Later modules may lack the attribute; the collecting loops skip those.
  return queryAttribute(*modules->front(), hasList() ? channels.getID() : summary.getID(), status) != nullptr;
}

void tBRXChassisStatusCollectorSubExpert::collectChannels(tStatus2& status) {
  tVector<tCIWString> collected;
  for (nKVVIQ200::iDeviceExpert* module : *modules)
    if (auto* attribute = attributeOf(*module, tAttributeKey<tVector<tCIWString>>{channels.getID()}, status)) {
      const tVector<tCIWString>& names = attribute->getValue(status);
      collected.insert(collected.end(), names.begin(), names.end());
    }
  collected.checkAllocation(status);
  channels.setCoercedValue(collected, status);
  summary.setCoercedValue(!collected.empty(), status);
  // After a fatal error the list doesn't count as collected, so reading the names then gives
  // -201194.
  isListFresh = !status.isFatal();
}

void tBRXChassisStatusCollectorSubExpert::collectBits(tStatus2& status) {
  u32 bits = 0;
  for (nKVVIQ200::iDeviceExpert* module : *modules)
    if (auto* attribute = attributeOf(*module, tAttributeKey<u32>{summary.getID()}, status)) bits |= attribute->getValue(status);
  summary.setCoercedValue(bits, status);
}

void tBRXChassisStatusCollectorSubExpert::retrieve(iAttribute& attribute, tStatus2& status) {
  if (&attribute == &summary)
    hasList() ? collectChannels(status) : collectBits(status);
  else if (&attribute != &channels)
    status.setCode(kStatusUnexpected, "kvovru");
  else if (!std::exchange(isListFresh, false)) {
    // The exchange has used up the flag: a second read without a new status gets an empty list and
    // the error.
    channels.setCoercedValue({}, status);
    status.setCode(kErrorStatusNotReadFirst, "kvovru");
  }
}
}

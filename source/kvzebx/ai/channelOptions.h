#pragma once
#include <algorithm>
#include "attributeStates.h"
#include "errorCodes.h"
#include "tError.h"
#include "tProductDescriptor.h"
#include "tZEBAttributeMap.h"

// What the sub-experts of a module's analog input channel share. Each holds the attributes of one option; the channel's expert owns and calls them.
namespace nKVOVX100 {
inline constexpr std::u16string_view kOwnInput = u"_external_channel";   // value of kInternalChannel: the user's terminals
inline constexpr std::u16string_view kGroundInput = u"_aignd_vs_aignd";  // ground against ground; also a physical channel
inline constexpr std::u16string_view kColdJunctionPrefix = u"_cjtemp";

enum class tMeasurementClass { kResistive, kBridge, kCurrent, kColdJunction, kOther };  // kBridge: also other excited voltages

struct tMeasurement {                       // what a channel measures, and where
  const tChannelRecord* channel = nullptr;  // null only after an error
  tMeasurementClass kind = tMeasurementClass::kOther;
  tUsage usage = tUsage::kNone;
};
struct tMultiplexerCodes {
  u32 positive = kAllOnes, negative = kAllOnes, select = 0;
};

// The ratio, in V/V, of a bridge whose other three arms have the nominal resistance.
inline f64 completeQuarterBridge(f64 ohms, f64 nominal) { return ohms < 0.0 ? 0.5 : nominal / (nominal + ohms) - 0.5; }

// The value is not among those that the module has: the error lists them, in the order given.
template <class T>
void refuseValue(u32 attributeID, const std::type_identity_t<T>& requested, const tVector<T>& allowed, tStatus2& status,
                 std::source_location where = std::source_location::current()) {
  allowed.checkAllocation(status);
  if (!status.isFatal()) tError(kErrorUnsupportedValue, where).allowed<T>(attributeID, requested, allowed).raise(status);
}

template <class T>
void addToSet(tVector<T>& ascending, const std::type_identity_t<T>& value) {  // each value once
  const auto place = std::lower_bound(ascending.begin(), ascending.end(), value);
  if (place == ascending.end() || *place != value) ascending.insert(place, value);
}

inline i64 findInName(std::u16string_view name, std::u16string_view part) {  // in any letter case; -1: not there
  return findCaseInsensitiveW(name.data(), name.size(), 0, part.data(), part.size());
}
}

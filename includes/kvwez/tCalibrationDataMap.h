#pragma once
#include <list>
#include "kvvux/tObject.h"
#include "kvwez/tCalibrationContext.h"

namespace nKVWEZ110 {
// What a calibration has collected: lists of values, each under the context that tells of what they are. Data suppliers fill it,
// storage strategies read it. A search takes the first entry whose context contains the wanted one, which is that with the fewest keys.
class tCalibrationDataMap : public virtual nKVVUX100::tObject {
 public:
  using tStatus2 = nKVJOXT100::tStatus2;
  using tValues = tVector<nKVJOK100::tValuePtr>;
  struct tEntry {
    tCalibrationContext context;
    tValues values;
  };

  const tEntry* find(const tCalibrationContext& context, tStatus2& status) const {  // null: none
    const auto found = locate(context, status);
    return found == entries.end() ? nullptr : &*found;
  }
  void erase(const tCalibrationContext& context, tStatus2& status) {
    if (const auto found = locate(context, status); found != entries.end()) entries.erase(found);
  }
  void clear() { entries.clear(); }
  const std::list<tEntry>& getEntries() const { return entries; }  // in the order of tCalibrationContext::lessThan

  // Replaces only an entry with the very same context. After an error the map is as it was.
  void setValues(const tCalibrationContext& context, const tValues& values, tStatus2& status) {
    std::list<tEntry> made;
    if (!tryAllocating(status, [&] { made.emplace_back(); })) return;
    made.front().context.assign(context, status);
    copyValues(values, made.front().values, status);
    if (status.isFatal()) return;
    auto place = std::ranges::lower_bound(entries, context, tCalibrationContext::lessThan, &tEntry::context);
    if (place != entries.end() && !tCalibrationContext::lessThan(context, place->context)) place = entries.erase(place);
    entries.splice(place, made);
  }

  // The values of the measurement that the context belongs to; false, and the list stays, when there are none.
  bool getValues(const tCalibrationContext& context, tValues& values, tStatus2& status) const {
    const tEntry* entry = find(makeLookupContext(context, status), status);
    if (entry) copyValues(entry->values, values, status);
    return entry && !status.isFatal();
  }

  // Only those keys that identify a measurement. Without channel, range or kind of acquisition: -50150. Empty after an error.
  static tCalibrationContext makeLookupContext(const tCalibrationContext& context, tStatus2& status) {
    using namespace nKVRVTA100;
    tCalibrationContext lookup;
    const auto take = [&](u32 key) {
      const auto found = context.getValues().find(static_cast<i32>(key));
      if (found != context.getValues().end()) lookup.setValue(key, found->second, status);
      return found != context.getValues().end();
    };
    context.checkAllocation(status);
    const bool isIdentified = take(kPhysicalChannel) && (take(kInputRangeHigh) || take(kDACRangeHigh)) &&
                              (take(kInputRangeLow) || take(kDACRangeLow)) && take(kAcquisitionKind);
    if (!isIdentified) status.setCode(kStatusUnexpected, "kvovru");
    take(kCoupling);
    take(kSampleRate);
    if (status.isFatal()) lookup.clear();
    return lookup;
  }

 private:
  std::list<tEntry>::const_iterator locate(const tCalibrationContext& context, tStatus2& status) const {
    context.checkAllocation(status);  // one that has lost a key would find too much
    return std::ranges::find_if(entries, [&](const tEntry& entry) { return tCalibrationContext::contains(entry.context, context, status); });
  }
  static void copyValues(const tValues& from, tValues& to, tStatus2& status) {
    if (status.isFatal()) return;
    to = tValues(from);
    const auto isEmpty = &nKVJOK100::tValuePtr::isEmpty;  // as a holder is whose value could not be cloned
    if (to.allocationFailed() || !std::ranges::equal(from, to, {}, isEmpty, isEmpty)) status.setCode(kStatusNoMemory, "kvovru");
  }

  std::list<tEntry> entries;
};
}

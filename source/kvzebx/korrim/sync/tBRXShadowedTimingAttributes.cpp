/*
 * Gathers the attributes of all devices of a task into one list for the host. Both kinds of query
 * fetch the experts from `taskFacade`, append a pointer for each one that answers, and end in
 * `finish`, which empties the list on an error. Device attributes are demanded of every device,
 * while timing attributes are looked for in the task first and skipped where a device lacks them.
 */
#include "tBRXShadowedTimingAttributes.h"
#include "errorCodes.h"
#include "tError.h"
#include "tSyncWatch.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXShadowedTimingAttributes);

namespace nKVOVX100 {
using nKVTOQ100::iSyncStrategyTaskFacade;

namespace {
constexpr i32 kErrorNotPerChannel = -201207;

// Also makes room for an attribute of each.
template <class T>
tVector<T*> listExperts(iSyncStrategyTaskFacade* task, void (iSyncStrategyTaskFacade::*list)(tVector<T*>&, tStatus2&),
                        tVector<iAttribute*>& attributes, tStatus2& status) {
  tVector<T*> experts;
  if (!task) status.setCode(kStatusNullReference, "kvovru");
  if (!status.isFatal()) (task->*list)(experts, status);
  // With room for one attribute from each expert, the `push_back` calls of the queries need no
  // further memory.
  attributes.reserve(attributes.size() + experts.size());
  checkAllocations(status, experts, attributes);
  return experts;
}
void finish(tVector<iAttribute*>& attributes, tStatus2& status) {
  attributes.checkAllocation(status);
  // This also drops entries that the caller had in the list before.
  if (status.isFatal()) attributes.clear();
}
}

void tBRXShadowedTimingAttributes::queryDevices(u32 id, const tCIWString* channel, tVector<iAttribute*>& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  const auto experts = listExperts(taskFacade, &iSyncStrategyTaskFacade::getDeviceExperts, attributes, status);
  for (nKVVIQ200::iDeviceExpertAccessor* expert : experts) {
    if (status.isFatal()) break;
    if (iAttribute* attribute = channel ? expert->queryDeviceAttributePtr(id, *channel, status) : expert->queryDeviceAttributePtr(id, status))
      attributes.push_back(attribute);
    else if (!tSyncWatch::answers(id))
      tError(kErrorAttributeNotSupported).property(id).raise(status);
  }
  finish(attributes, status);
}

void tBRXShadowedTimingAttributes::queryDeviceAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) {
  queryDevices(id, &channel, attributes, status);
}
void tBRXShadowedTimingAttributes::queryDeviceAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  queryDevices(id, nullptr, attributes, status);
}

void tBRXShadowedTimingAttributes::queryTimingAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) {
  // An empty channel name means the whole task. On a fatal status the other overload returns at
  // once and leaves the list as it is.
  if (status.isFatal() || channel.empty()) return queryTimingAttributePtr(id, attributes, status);
  tError(kErrorNotPerChannel).property(id).raise(status);
  attributes.clear();
}

void tBRXShadowedTimingAttributes::queryTimingAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  if (iAttribute* ofTask = getAttributePtr(id, status)) {
    attributes.push_back(ofTask);
    return finish(attributes, status);
  }
  const auto experts = listExperts(taskFacade, &iSyncStrategyTaskFacade::getTimingExperts, attributes, status);
  // Experts come with the master first, so a count of 1 leaves the master alone. With four devices
  // `kStartTriggerTime` gives one attribute and `kSampleRate` up to four; without experts the
  // count stays 0.
  const std::size_t count = std::ranges::count(kSingleDeviceTimingAttributes, id) ? std::min<std::size_t>(experts.size(), 1) : experts.size();
  for (std::size_t i = 0; i < count; ++i)
    if (iAttribute* attribute = _queryTimingAttributePtr(id, experts, i, status)) attributes.push_back(attribute);
  finish(attributes, status);
}
}

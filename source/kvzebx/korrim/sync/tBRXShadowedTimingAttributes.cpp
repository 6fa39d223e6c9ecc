#include "tBRXShadowedTimingAttributes.h"
#include "errorCodes.h"
#include "tError.h"
#include "tSyncWatch.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXShadowedTimingAttributes);

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorNotPerChannel = -201207;

// clang-format off
constexpr u32 kSingleDeviceTimingAttributes[] = {
    kStartTriggerType, kStartTriggerTimescale, kStartTriggerTime,
    kSyncPulseType, kSyncPulseTimescale, kSyncPulseTime, kSyncPulseSource, kSyncPulseTerminal,
    kSyncPulseMinimumDelay, kSyncPulseDelay, kFilterDelay, kExtraSyncDelay,
    kSampleClockTimestampEnable, kSampleClockTimestamp, kSampleClockTimestampTimescale,
    kStartTriggerTimestampEnable, kStartTriggerTimestamp, kStartTriggerTimestampTimescale,
    kReferenceTriggerTimestampEnable, kReferenceTriggerTimestamp, kReferenceTriggerTimestampTimescale};
// clang-format on

void makeRoom(tVector<iAttribute*>& attributes, std::size_t count, tStatus2& status) {
  attributes.reserve(attributes.size() + count);
  attributes.checkAllocation(status);
}
void finish(tVector<iAttribute*>& attributes, tStatus2& status) {
  attributes.checkAllocation(status);
  if (status.isFatal()) attributes.clear();
}
}

void tBRXShadowedTimingAttributes::queryDevices(u32 id, const tCIWString* channel, tVector<iAttribute*>& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  tVector<nKVVIQ200::iDeviceExpertAccessor*> experts;
  if (taskFacade)
    taskFacade->getDeviceExperts(experts, status);
  else
    status.setCode(kStatusNullReference, "kvovru");
  experts.checkAllocation(status);
  makeRoom(attributes, experts.size(), status);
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
  if (status.isFatal() || channel.empty()) return queryTimingAttributePtr(id, attributes, status);
  tError(kErrorNotPerChannel).property(id).raise(status);
  attributes.clear();
}

void tBRXShadowedTimingAttributes::queryTimingAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  if (iAttribute* copy = getAttributePtr(id, status)) {
    attributes.push_back(copy);
    return finish(attributes, status);
  }
  nKVQRT5X100::tTimingExperts experts;
  if (taskFacade)
    taskFacade->getTimingExperts(experts, status);
  else
    status.setCode(kStatusNullReference, "kvovru");
  experts.checkAllocation(status);
  makeRoom(attributes, experts.size(), status);
  const std::size_t count = std::ranges::count(kSingleDeviceTimingAttributes, id) ? std::min<std::size_t>(experts.size(), 1) : experts.size();
  for (std::size_t i = 0; i < count; ++i)
    if (iAttribute* attribute = _queryTimingAttributePtr(id, experts, i, status)) attributes.push_back(attribute);
  finish(attributes, status);
}
}

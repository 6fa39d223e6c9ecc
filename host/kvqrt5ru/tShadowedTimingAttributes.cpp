#include "kvqrt5x/tShadowedTimingAttributes.h"

#include <algorithm>

#include "kvjoxt/reportables.h"
#include "taskWideKeys.h"

namespace nKVQRT5X100 {
using nKVVIQ200::iDeviceExpertAccessor;

namespace {
tVector<iDeviceExpertAccessor*> listDeviceExperts(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  tVector<iDeviceExpertAccessor*> experts;
  if (!task) status.setCode(kStatusNullReference, kComponent);
  if (!status.isFatal()) task->getDeviceExperts(experts, status);
  experts.checkAllocation(status);
  if (status.isFatal()) experts.clear();
  return experts;
}

template <class T>
T* expertAt(const tVector<T*>& experts, u64 index, tStatus2& status) {
  if (index >= experts.size()) status.setCode(kStatusUnexpected, kComponent);
  return status.isFatal() ? nullptr : experts[index];
}

iAttribute* queryDevice(iDeviceExpertAccessor& expert, u32 id, const tCIWString& channel, tStatus2& status) {
  return channel.empty() ? expert.queryDeviceAttributePtr(id, status) : expert.queryDeviceAttributePtr(id, channel, status);
}
}

tTimingExperts listTimingExperts(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  tTimingExperts experts;
  if (!task) status.setCode(kStatusNullReference, kComponent);
  if (!status.isFatal()) task->getTimingExperts(experts, status);
  experts.checkAllocation(status);
  if (std::ranges::count(experts, nullptr)) status.setCode(kStatusNoInterface, kComponent);
  if (status.isFatal()) experts.clear();
  return experts;
}

void refuseAttribute(u32 id, tStatus2& status) {
  constexpr i32 kAttributeNotSupported = -200452;
  nKVJOXT100::tStatus2Description description;
  i32 itemStatus = 0;  // the error matters more than its item
  description.addReportItem(nKVJOXT100::kUsageProperty, nKVJOXT100::tPropertyIDReportable(id), itemStatus);
  status.setCode(kAttributeNotSupported, kComponent, &description);
}

void tShadowedTimingAttributes::initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tSignalMasterInfo& masters, const tTimingExperts& experts,
                                           tStatus2& status) {
  if (!task) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  taskFacade = task;
  signalMasters = &masters;
  auto* owner = nKVVUX100::objectCast<nKVVIQ200::iAttributeOwner>(task->queryInterface(nKVVUX100::classOf<nKVVIQ200::iAttributeOwner>(), status));
  forEachKey(kTaskWideKeys, [&]<class K>(tAttributeKey<K> key) {
    const auto* original = findFirst(experts, key, status);  // with its range, and what the user has set before any strategy stood
    std::unique_ptr<nKVVIQ200::tAttribute<K>> copy(original ? newObject<nKVVIQ200::tAttribute<K>>(status, *original) : nullptr);
    if (!copy) return;
    copy->checkAllocation(status);
    copy->setRetrievalStrategy(nullptr);
    copy->setCommittalStrategy(nullptr);
    copy->setLeader(nullptr);
    copy->setOwner(owner);
    tryAllocating(status, [&] { copies[key] = std::move(copy); });
  });
}

void tShadowedTimingAttributes::clear(tStatus2&) {
  taskFacade = nullptr;
  copies.clear();
}

void tShadowedTimingAttributes::exportAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) {
  for (const auto& [id, copy] : copies) copy->exportUserDesiredValue(writer, status);
}

u32 tShadowedTimingAttributes::attributesVerified(tStatus2& status) {
  return !status.isFatal() && std::ranges::all_of(copies, [](const auto& entry) { return entry.second->isVerified(); });
}

iAttribute* tShadowedTimingAttributes::getAttributePtr(u32 id, const tCIWString&, tStatus2& status) { return getAttributePtr(id, status); }
iAttribute* tShadowedTimingAttributes::getAttributePtr(u32 id, tStatus2& status) {
  const auto found = copies.find(id);
  return status.isFatal() || found == copies.end() ? nullptr : found->second.get();
}

iAttribute* tShadowedTimingAttributes::queryBufferAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) {
  return queryClockMasterBufferAttributePtr(id, channel, status);
}
void tShadowedTimingAttributes::queryBufferAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) {
  for (iDeviceExpertAccessor* expert : listDeviceExperts(taskFacade, status))
    if (iAttribute* attribute = queryDevice(*expert, id, channel, status)) attributes.push_back(attribute);
  attributes.checkAllocation(status);
}
iAttribute* tShadowedTimingAttributes::queryClockMasterBufferAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) {
  const auto experts = listDeviceExperts(taskFacade, status);
  iDeviceExpertAccessor* master = status.isFatal() ? nullptr : expertAt(experts, signalMasters->getClockMasterDeviceIndex(status), status);
  return master ? queryDevice(*master, id, channel, status) : nullptr;
}

void tShadowedTimingAttributes::queryDeviceAttributePtrErrorOnNoDeviceSupport(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  const std::size_t before = attributes.size();
  queryBufferAttributePtr(id, {}, attributes, status);
  if (attributes.size() == before) refuseAttribute(id, status);
}

iAttribute* tShadowedTimingAttributes::queryClockMasterTimingAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) {
  const tTimingExperts experts = listTimingExperts(taskFacade, status);
  return status.isFatal() ? nullptr : _queryTimingAttributePtr(id, channel, experts, signalMasters->getClockMasterDeviceIndex(status), status);
}
iAttribute* tShadowedTimingAttributes::queryClockMasterTimingAttributePtr(u32 id, tStatus2& status) {
  return queryClockMasterTimingAttributePtr(id, {}, status);
}
iAttribute* tShadowedTimingAttributes::queryTriggerMasterTimingAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) {
  const tTimingExperts experts = listTimingExperts(taskFacade, status);
  return status.isFatal() ? nullptr : _queryTimingAttributePtr(id, channel, experts, signalMasters->getStartTriggerMasterDeviceIndex(status), status);
}
iAttribute* tShadowedTimingAttributes::queryTriggerMasterTimingAttributePtr(u32 id, tStatus2& status) {
  return queryTriggerMasterTimingAttributePtr(id, {}, status);
}

iAttribute* tShadowedTimingAttributes::_queryTimingAttributePtr(u32 id, const tTimingExperts& experts, u64 deviceIndex, tStatus2& status) {
  return _queryTimingAttributePtr(id, {}, experts, deviceIndex, status);
}
iAttribute* tShadowedTimingAttributes::_queryTimingAttributePtr(u32 id, const tCIWString& channel, const tTimingExperts& experts, u64 deviceIndex,
                                                                tStatus2& status) {
  nKVVIQ200::iTimingExpert* expert = expertAt(experts, deviceIndex, status);
  if (!expert) return nullptr;
  return channel.empty() ? expert->queryTimingAttributePtr(id, status) : expert->queryTimingAttributePtr(id, channel, status);
}
}

/*
 * Puts one set of timing attributes for the whole task in front of those that its devices have,
 * and finds the attributes of single devices. initialize copies the attribute of the first device
 * that has a key into taskWide, from which getAttributePtr then answers. A write to such an
 * attribute passes through commit to the devices and is undone if one of them fails. The other
 * queries fetch the experts anew through taskFacade and choose a device by an index from
 * signalMasters, so they need initialize first.
 */
#include "kvqrt5x/tShadowedTimingAttributes.h"

#include <algorithm>

#include "kvjoxt/reportables.h"
#include "kvqyai/genericAttributes.h"
#include "taskWideKeys.h"

namespace nKVQRT5X100 {
using nKVVIQ200::iDeviceExpertAccessor;

namespace {
// The list is empty whenever the status is fatal, also if it was so on entry, so callers can loop
// over it without a check.
tVector<iDeviceExpertAccessor*> listDeviceExperts(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  tVector<iDeviceExpertAccessor*> experts;
  if (!task) status.setCode(kStatusNullReference, kComponent);
  if (!status.isFatal()) task->getDeviceExperts(experts, status);
  // Comes before the test below, so that a failed allocation empties the list, too.
  experts.checkAllocation(status);
  if (status.isFatal()) experts.clear();
  return experts;
}

// With two experts, the indexes 0 and 1 pass and 2 gives kStatusUnexpected. An error from before
// gives null even for a good index, so an index whose own query failed is not used.
template <class T>
T* expertAt(const tVector<T*>& experts, u64 index, tStatus2& status) {
  if (index >= experts.size()) status.setCode(kStatusUnexpected, kComponent);
  return status.isFatal() ? nullptr : experts[index];
}

iAttribute* queryDevice(iDeviceExpertAccessor& expert, u32 id, const tCIWString& channel, tStatus2& status) {
  return channel.empty() ? expert.queryDeviceAttributePtr(id, status) : expert.queryDeviceAttributePtr(id, channel, status);
}

// An attribute of the task as a whole, which each of its devices has, too. What the user sets here reaches every device at once. So a device's own
// attribute always holds the latest that the user has set for it, whether by its name or for all. This one reads like that of the first device,
// unless the strategy has published another value for the task, which then holds until the next analysis.
template <class K>
class tTaskWideAttribute final : public nKVVIQ200::tAttribute<typename tAttributeKey<K>::tValue>,
                                 nKVVIQ200::iAttributeRetrievalStrategy,
                                 nKVVIQ200::iAttributeCommittalStrategy {
  using tOfDevice = nKVVIQ200::tAttribute<typename tAttributeKey<K>::tValue>;

 public:
  // The object is its own strategy in both directions: retrieve and commit below do the work.
  tTaskWideAttribute(nKVTOQ100::iSyncStrategyTaskFacade* task, const tOfDevice& first) : tOfDevice(first), task(task) {  // with its range
    this->setRetrievalStrategy(this);
    this->setCommittalStrategy(this);
    // Lets retrieve follow the first device from the start.
    this->setVerified(false);
  }

 private:
  // Devices without the attribute are left out, so the list can be shorter than the task's list of
  // devices, and its front is the first device that has the attribute.
  tVector<tOfDevice*> listOfDevices(tStatus2& status) const {
    tVector<tOfDevice*> all;
    for (nKVVIQ200::iTimingExpert* expert : listTimingExperts(task, status))
      if (tOfDevice* one = findTimingAttribute(*expert, tAttributeKey<K>{this->getID()}, status)) all.push_back(one);
    all.checkAllocation(status);
    return all;
  }

  void retrieve(iAttribute&, tStatus2& status) override {
    const tVector<tOfDevice*> ofDevices = listOfDevices(status);
    // A verified value is the task's own and stays. Without any device the last value stays as
    // well.
    if (!this->isVerified() && !ofDevices.empty()) this->setCoercedValue(ofDevices.front()->getValue(status), status);
  }

  bool commit(iAttribute&, tStatus2& status) override {
    const tVector<tOfDevice*> ofDevices = listOfDevices(status);
    // Copies in the order of ofDevices: before[i] belongs to ofDevices[i] when they are put back.
    tVector<tOfDevice> before;
    for (const tOfDevice* one : ofDevices) before.push_back(*one);
    before.checkAllocation(status);
    // A copy may lack memory for its own value, too. Both checks come ahead of the first write, so
    // the return below leaves the devices untouched.
    for (const tOfDevice& one : before) one.checkAllocation(status);
    if (status.isFatal()) return false;

    bool mustVerify = false;
    // A reset of this attribute resets each device to its own default, and these may differ. With
    // |= the call is made for each device, even after one has already returned true.
    for (tOfDevice* one : ofDevices)
      if (isSetByUser(this))
        mustVerify |= nKVQYAI100::setUserValue(one, this->getRequestedValue(), status);
      else
        one->resetToDefaultAndCommit(status);
    // The loop above does not stop at an error, so devices after the failing one may have changed
    // as well; all are put back.
    if (status.isFatal())  // all devices take it, or none
      for (std::size_t i = 0; i < ofDevices.size(); ++i) *ofDevices[i] = std::move(before[i]);
    return mustVerify;
  }

  nKVTOQ100::iSyncStrategyTaskFacade* task;
};
}

tTimingExperts listTimingExperts(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  tTimingExperts experts;
  if (!task) status.setCode(kStatusNullReference, kComponent);
  if (!status.isFatal()) task->getTimingExperts(experts, status);
  experts.checkAllocation(status);
  // One null entry fails the whole list, so findFirst and others may dereference the entries
  // unchecked.
  if (std::ranges::count(experts, nullptr)) status.setCode(kStatusNoInterface, kComponent);
  if (status.isFatal()) experts.clear();
  return experts;
}

// explainError prints this item behind the label "Setting".
void refuseAttribute(u32 id, tStatus2& status) {
  constexpr i32 kAttributeNotSupported = -200452;
  nKVJOXT100::tStatus2Description description;
  i32 itemStatus = 0;  // the error matters more than its item
  description.addReportItem(nKVJOXT100::kUsageProperty, nKVJOXT100::tPropertyIDReportable(id), itemStatus);
  status.setCode(kAttributeNotSupported, kComponent, &description);
}

// Keeps the addresses of task and masters, so both must outlive this object or its next clear.
void tShadowedTimingAttributes::initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tSignalMasterInfo& masters, const tTimingExperts& experts,
                                           tStatus2& status) {
  if (!task) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  taskFacade = task;
  signalMasters = &masters;
  forEachKey(kTaskWideKeys, [&]<class K>(tAttributeKey<K> key) {
    const auto* first = findFirst(experts, key, status);
    // Null if no device has the key: taskWide then gets no entry, and getAttributePtr gives null
    // for it.
    std::unique_ptr<tTaskWideAttribute<K>> own(first ? newObject<tTaskWideAttribute<K>>(status, task, *first) : nullptr);
    if (!own) return;
    own->checkAllocation(status);
    // The new entry of the map needs memory, too. If that fails, own still holds the object, as
    // the move comes after the entry exists.
    tryAllocating(status, [&] { taskWide[key] = std::move(own); });
  });
}

// Pointers from getAttributePtr end here. signalMasters can stay: without a facade the queries
// fail before they read it.
void tShadowedTimingAttributes::clear(tStatus2&) {
  taskFacade = nullptr;
  taskWide.clear();
}

// 1 if all are verified, also for an empty map; 0 after an error.
u32 tShadowedTimingAttributes::attributesVerified(tStatus2& status) {
  return !status.isFatal() && std::ranges::all_of(taskWide, [](const auto& entry) { return entry.second->isVerified(); });
}

// The channel plays no part, as the attribute has one value for the task.
iAttribute* tShadowedTimingAttributes::getAttributePtr(u32 id, const tCIWString&, tStatus2& status) { return getAttributePtr(id, status); }
// An ID that is not task-wide gives null without an error.
iAttribute* tShadowedTimingAttributes::getAttributePtr(u32 id, tStatus2& status) {
  const auto found = taskWide.find(id);
  return status.isFatal() || found == taskWide.end() ? nullptr : found->second.get();
}

// One answer for a task of several devices: that of the clock master. The overload below collects
// from all devices.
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
  // The index is asked for only after the list has succeeded.
  iDeviceExpertAccessor* master = status.isFatal() ? nullptr : expertAt(experts, signalMasters->getClockMasterDeviceIndex(status), status);
  return master ? queryDevice(*master, id, channel, status) : nullptr;
}

// Compares sizes, as the caller's vector may hold entries already: two before and two after means
// that no device has the attribute.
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
// The other overload ends here, too. An empty channel stands for the device as a whole.
iAttribute* tShadowedTimingAttributes::_queryTimingAttributePtr(u32 id, const tCIWString& channel, const tTimingExperts& experts, u64 deviceIndex,
                                                                tStatus2& status) {
  nKVVIQ200::iTimingExpert* expert = expertAt(experts, deviceIndex, status);
  if (!expert) return nullptr;
  return channel.empty() ? expert->queryTimingAttributePtr(id, status) : expert->queryTimingAttributePtr(id, channel, status);
}
}

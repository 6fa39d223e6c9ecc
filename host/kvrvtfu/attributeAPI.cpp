// The task API's calls that reach attributes.
#include "kvqyai/attributes.h"
#include "kvqyai/utilities.h"
#include "tHostTask.h"

namespace nKVQYAI100 {
using namespace nKVRVTA100;
using nKVVUX100::classOf;
using nKVVUX100::objectCast;

namespace {
constexpr i32 kNoParent = -200197;

// Passes over channels whose chain of experts has no transaction. The step runs once per channel,
// so if the chains of two channels lead to the same object, it is called twice.
template <class tStep>
void forEachTransaction(tTask* task, tStatus2& status, const tStep& step) {
  auto* own = objectCast<tHostTask>(task, status);
  if (!own) return;
  for (const auto& channel : own->getChannels().getAll())
    if (auto* transaction = objectCast<nKVVIQ200::iAttributeTransaction>(
            channel->expert->queryChannelExpertInterfaceChainToParent(classOf<nKVVIQ200::iAttributeTransaction>(), status)))
      step(*transaction);
}

// Values of all devices that have the attribute; none: -200452.
template <class K, class tStep>
void forEachDeviceValue(tTask* task, tAttributeKey<K> key, tStatus2& status, const tStep& step) {
  tVector<iAttribute*> attributes;
  // The empty list of channels sets no limit. If nothing is found, the refusal is in the status
  // already and the loop has nothing to do.
  getDeviceAttributeList(task, key, {}, attributes, status);
  for (iAttribute* attribute : attributes)
    if (auto* typed = nKVVIQ200::castToAttribute<typename tAttributeKey<K>::tValue>(attribute, status)) step(typed->getValue(status));
}

// A watchdog task has no channels: its expert answers for the physical channels that the user names.
void listOfWatchdog(iDeviceExpert& watchdog, u32 id, const tVector<tCIWString>& channels, tVector<iAttribute*>& attributes, tStatus2& status) {
  // Relies on the caller to have cleared attributes, as the test at the end takes an empty list
  // for "not supported". A watchdog without this accessor ends in that refusal, too.
  auto* accessor = queryExpert<nKVVIQ200::iDeviceExpertMultiAttributeAccessor>(watchdog, status);
  channels.checkAllocation(status);
  if (accessor && channels.empty()) accessor->getAllChannelAttributePtrs(id, attributes, status);
  // Each text may stand for several names. If the user named none, this loop does nothing and the
  // call above has collected all channels.
  for (const tCIWString& text : channels) {
    tVector<tCIWString> names;
    parseColonSyntaxStringToVectorW(text, names, status);
    names.checkAllocation(status);
    for (const tCIWString& name : names)
      if (accessor) accessor->getChannelAttributePtrs(id, name, attributes, status);
  }
  if (attributes.empty()) refuseAttribute(id, status);
}

// Shared by the device and the timing lists, which differ only in the member function that they
// pass as query. Both members must have the same signature.
void listOfDevices(tTask* task, decltype(&tTaskAttributes::queryDevices) query, u32 id, const tVector<tCIWString>& channels,
                   tVector<iAttribute*>& attributes, tStatus2& status) {
  auto* own = objectCast<tHostTask>(task, status);
  if (!own) return;
  attributes.clear();
  // The result is not needed: the call is there for its status, so that a name which the task
  // lacks is reported.
  for (const tCIWString& name : channels) own->getChannels().find(name, status);
  (own->getAttributes().*query)(id, channels, attributes, status);
  if (attributes.empty()) refuseAttribute(id, status);
}
}

// No names means all channels of the task. What the caller's vector held before is dropped, also
// when the attribute is then refused.
void getChannelAttributeList(tTask* task, u32 id, const tVector<tCIWString>& channels, tVector<iAttribute*>& attributes, tStatus2& status) {
  auto* own = objectCast<tHostTask>(task, status);
  if (!own) return;
  attributes.clear();
  // Must come before the names are filled in: a watchdog task has no channels to take them from,
  // and listOfWatchdog treats an empty list in its own way.
  if (iDeviceExpert* watchdog = own->getChannels().getWatchdog()) return listOfWatchdog(*watchdog, id, channels, attributes, status);
  tVector<tCIWString> names = channels;
  names.checkAllocation(status);
  if (names.empty()) own->getChannels().getChannelNames(names, status);
  for (const tCIWString& name : names)
    if (const tTaskChannel* channel = own->getChannels().find(name, status)) channel->queryAttributes(id, attributes, status);
  if (attributes.empty()) refuseAttribute(id, status);
}
void getDeviceAttributeList(tTask* task, u32 id, const tVector<tCIWString>& channels, tVector<iAttribute*>& attributes, tStatus2& status) {
  listOfDevices(task, &tTaskAttributes::queryDevices, id, channels, attributes, status);
}
void getTimingAttributePtrList(tTask* task, const tVector<tCIWString>& channels, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  listOfDevices(task, &tTaskAttributes::queryTiming, id, channels, attributes, status);
}
// Notes what the user has set through an attribute list. The first attribute speaks for the whole
// list, and channels.empty() tells whether the value was meant for all channels. After an error
// nothing is noted.
void noteUserValue(tTask* task, const tVector<tCIWString>& channels, tAttributeHolder holder, const tVector<iAttribute*>& attributes,
                   tStatus2& status) {
  auto* own = status.isFatal() ? nullptr : objectCast<tHostTask>(task, status);
  if (own && !attributes.empty()) own->getChannels().getWordsToAll().note(holder, *attributes.front(), channels.empty(), status);
}
// A null task gives null and leaves the status as it was.
iAttribute* getReadAttributePtr(tTask* task, u32 id, tStatus2& status) {
  tReader* reader = task && !status.isFatal() ? task->getReader(status) : nullptr;
  return reader ? reader->getAttributePtr(id, status) : nullptr;
}
void beginAttributeTransaction(tTask* task, u32 id, tStatus2& status) {
  forEachTransaction(task, status, [&](auto& transaction) { transaction.beginAttributeTransaction(id, status); });
}
void endAttributeTransaction(tTask* task, u32 id, tStatus2& status) {
  forEachTransaction(task, status, [&](auto& transaction) { transaction.endAttributeTransaction(id, status); });
}
// position counts in the given list, or in all the task's channels if that is empty, just as
// getChannelAttributeList goes through them. For the channels "a" and "b", 1 gives "b", and 2
// leaves channelName as it was.
void getChannelAttributeErrorContext(tTask* task, const tVector<tCIWString>& channels, std::size_t position, tWString& channelName,
                                     tStatus2& status) {
  auto* own = objectCast<tHostTask>(task, status);
  tVector<tCIWString> names = channels;
  if (own && names.empty()) own->getChannels().getChannelNames(names, status);
  if (!status.isFatal() && position < names.size()) channelName = names[position];
  channelName.checkAllocation(status);
}
void setAttributeStateNotVerified(tTask* task, tStatus2& status) {
  auto* own = objectCast<tHostTask>(task, status);
  if (!own) return;
  own->getSteps().setNotVerified();
  tTaskChannels& channels = own->getChannels();
  channels.getWordsToAll().forgetTakenBack(channels.getDevices());  // users call this after a reset, too
}
void setAttributeStateCommitted(tTask* task, tStatus2& status) {
  if (auto* own = objectCast<tHostTask>(task, status)) own->getSteps().setSettingsBehind();
}
void verifyAttributes(tTask* task, tStatus2& status) {
  if (auto* own = objectCast<tHostTask>(task, status)) own->verify(status);
}

// Gives 1 or 0, not the devices' bits: values of 0 and 4 make 1. After an error the caller's
// variable keeps its value.
void get2A96(tTask* task, u32& isAnyAffected, tStatus2& status) {
  u32 found = 0;
  forEachDeviceValue(task, kInputStatus10902.status, status, [&](u32 value) { found |= value != 0; });
  if (!status.isFatal()) isAnyAffected = found;
}
// Joins the lists in the order of the devices and keeps duplicates. The result replaces what the
// caller's vector held, but only on success.
void get2A97(tTask* task, tVector<tCIWString>& channels, tStatus2& status) {
  tVector<tCIWString> found;
  forEachDeviceValue(task, kInputStatus10902.channels, status, [&](const auto& names) { found.insert(found.end(), names.begin(), names.end()); });
  found.checkAllocation(status);
  if (!status.isFatal()) channels = std::move(found);
}
void get231D(const tCIWString& device, u32& productNumber, tStatus2& status) {
  // Must live as long as devices, which is a reference obtained from it.
  tOpenConfiguration configuration(status);
  nKVZODCF100::tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
  const u32 found = devices.getProductNumber(devices.getDeviceGuidByDeviceIdentifier(device, status), status);
  if (!status.isFatal()) productNumber = found;
}
void get29B7(const tCIWString& device, tCIWString& parentDevice, tStatus2& status) {
  // The temporary configuration lasts to the end of this statement, which is enough because the
  // GUID is kept by value.
  const nKVVUX100::tGUID guid = tOpenConfiguration(status).getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(device, status);
  if (status.isFatal()) return;
  nKVZODCF100::tObjectTable& table = nKVZODCF100::tObjectTable::getInstance();
  // Held until the return, as found and parent point into the table and the name is still to be
  // copied. A device that is not in the table and one whose parent is not both end in kNoParent.
  const std::lock_guard guard(table.getLock());
  const nKVZODCF100::tStoredObject* found = table.find(guid);
  const nKVZODCF100::tStoredObject* parent = found ? table.find(found->parent) : nullptr;
  if (parent)
    parentDevice = parent->name;
  else
    status.setCode(kNoParent, "kvrvtfu");
}
void get223B(const tCIWString&, f64& value, tStatus2& status) {
  if (!status.isFatal()) value = 0.0;
}

tTaskSyncManager& tTaskSyncManager::getInstance() {
  // Made at the first call; the language lets only one thread construct it.
  static tTaskSyncManager manager;
  return manager;
}
// The mutex is the task's, so the pointer is of no use once the task is gone.
iSyncObject* tTaskSyncManager::getTaskMutex(tTask* task, tStatus2& status) {
  auto* own = objectCast<tHostTask>(task, status);
  return own ? own->getMutex() : nullptr;
}
}

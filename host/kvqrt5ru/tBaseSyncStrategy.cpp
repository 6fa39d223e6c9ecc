#include "kvqrt5x/tBaseSyncStrategy.h"

#include <algorithm>

#include "taskWideKeys.h"

namespace nKVQRT5X100 {
using nKVVIQ200::iTimingExpert, nKVVIQ200::tAttribute, nKVVIQ200::kStateExpert, nKVVIQ200::kStateUser;
using nKVVUX100::classOf, nKVVUX100::tGUID;

namespace {
constexpr i32 kNeedsHardwareTiming = -200262, kChannelOnNoDevice = -200482;

struct tTriggerSourceRow {
  u32 typeID;
  i32 type;
  u32 sourceID;
};
constexpr tTriggerSourceRow kTriggerSources[] = {
    {kStartTriggerType, kAnalogEdge, kStartAnalogSource},           {kStartTriggerType, kAnalogWindow, kStartWindowSource},
    {kStartTriggerType, kDigitalEdge, kStartTriggerSource},         {kStartTriggerType, kAnalogMultiEdge, kStartMultiEdgeSources},
    {kReferenceTriggerType, kAnalogEdge, kReferenceAnalogSource},   {kReferenceTriggerType, kAnalogWindow, kReferenceWindowSource},
    {kReferenceTriggerType, kDigitalEdge, kReferenceTriggerSource}, {kReferenceTriggerType, kAnalogMultiEdge, kReferenceMultiEdgeSources}};

constexpr bool isOnOneChannel(i32 triggerType) { return triggerType == kAnalogEdge || triggerType == kAnalogWindow; }

template <class K>
auto* needTimingAttribute(iTimingExpert& expert, tAttributeKey<K> key, tStatus2& status) {
  auto* attribute = findTimingAttribute(expert, key, status);
  if (!attribute) status.setCode(kStatusNoInterface, kComponent);
  return attribute;
}

// The index of the device that is this one or carries it; the number of devices: none does.
u32 findOutermost(const tDevices& devices, tGUID device, nKVQY100::iStorageSession* session, tStatus2& status) {
  const nKVQY100::tStorageSessionReaderWithLock storage(session, status);
  for (; !status.isFatal() && !device.isNull(); device = storage.getParent(device, status))
    if (const auto found = std::ranges::find(devices, device); found != devices.end()) return static_cast<u32>(found - devices.begin());
  return static_cast<u32>(devices.size());
}
}

tBaseSyncStrategy::~tBaseSyncStrategy() { delete shadowedTimingAttributes; }

void tBaseSyncStrategy::initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  if (!status.isFatal()) taskFacade = task;
}

void tBaseSyncStrategy::restoreUserSettings(tStatus2& status) {
  ofVerify.takeBack(status);
  forEachKey(kTaskWideKeys, [&](auto key) {
    if (auto* ofTask = findTaskAttribute(key, status)) ofTask->setVerified(false);  // what was published
  });
}

void tBaseSyncStrategy::reset(tStatus2& status) {
  restoreUserSettings(status);
  ofStrategy.takeBack(status);
}

void tBaseSyncStrategy::analyzeTiming(tStatus2& status) {
  const tTimingExperts experts = listTimingExperts(taskFacade, status);
  // Whichever device detects an analog trigger must know it.
  const u32 masterIndex = signalMasterInfo.getClockMasterDeviceIndex(status);
  if (masterIndex >= experts.size()) return;
  const auto giveToAll = [&](const auto* from, auto key) {
    if (!isSetByUser(from)) return;
    for (iTimingExpert* expert : experts) write(findTimingAttribute(*expert, key, status), kStateUser, from->getRequestedValue(), status);
  };
  for (const tAttributeKey<i32> typeKey : {kStartTriggerType, kReferenceTriggerType}) {
    const tAttribute<i32>* type = findTimingAttribute(*experts[masterIndex], typeKey, status);
    if (!isSetByUser(type) || !isOnOneChannel(type->getRequestedValue())) continue;
    const tAttributeKey<tCIWString> sourceKey{_getTriggerSourceAttrID(typeKey, type->getRequestedValue())};
    giveToAll(type, typeKey);
    giveToAll(findTimingAttribute(*experts[masterIndex], sourceKey, status), sourceKey);
  }
}

void tBaseSyncStrategy::exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) {
  if (shadowedTimingAttributes) shadowedTimingAttributes->exportAttributes(writer, status);
}

nKVVUX100::tObject* tBaseSyncStrategy::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  using namespace nKVTOQ100;
  const tClass offered[] = {classOf<nKVVIQ200::iAttributeProvider>(), classOf<iBufferAttributeAccessor>(), classOf<iMultiDeviceTimingExpert>(),
                            classOf<iMultiDeviceBufferAttributeAccessor>(), classOf<iMultiDeviceDeviceAttributeAccessor>()};
  return !status.isFatal() && std::find(std::begin(offered), std::end(offered), wanted) != std::end(offered) ? shadowedTimingAttributes : nullptr;
}

u32 tBaseSyncStrategy::resolveChannelNameToRootDevice(const tDevices& devices, const tCIWString& channel, tStatus2& status) {
  const tVector<tCIWString> names{channel};
  tVector<nKVVIQ200::tPhysicalChannelConfiguration> places;
  names.checkAllocation(status);
  if (!channelManager) status.setCode(kStatusNullReference, kComponent);
  if (!status.isFatal()) channelManager->getPhysicalChannelConfigurations(names, places, status);
  places.checkAllocation(status);
  const u32 index = findOutermost(devices, places.empty() ? tGUID() : places.front().getComponentGUIDRef(), storageSession, status);
  if (index == devices.size()) status.setCode(kChannelOnNoDevice, kComponent);
  return status.isFatal() ? 0 : index;
}

void tBaseSyncStrategy::_errorIfOnDemandTiming(const tTimingExperts& experts, tStatus2& status) {
  for (iTimingExpert* expert : experts) {
    const auto* type = findTimingAttribute(*expert, kSampleTimingType, status);
    if (!type) continue;
    // Not what an earlier verify has chosen in place of the default.
    const i32 wanted = isSetByUser(type) ? type->getRequestedValue() : type->getDefaultValue();
    if (wanted == kOnDemand) status.setCode(kNeedsHardwareTiming, kComponent);
  }
}

void tBaseSyncStrategy::_errorIfPauseTriggerConfigured(const tTimingExperts& experts, tStatus2& status) {
  for (iTimingExpert* expert : experts)
    if (auto* type = findTimingAttribute(*expert, kPauseTriggerType, status); type && type->getValue(status) != kNone)
      status.setCode(kStatusNotSupported, kComponent);
}

u32 tBaseSyncStrategy::_areBusTypesConsistent(const tDevices&, tStatus2& status) { return !status.isFatal(); }

void tBaseSyncStrategy::_determineMasterSlaveTriggerMaster(const tSignalMasterData& clockMaster, nKVDUZ220::iTerminalUtilities* utilities,
                                                           const tDevices& devices, const tTimingExperts& experts, u32& isStartUsed,
                                                           tSignalMasterData& start, u32* isReferenceUsed, tSignalMasterData* reference,
                                                           tStatus2& status) {
  if (!utilities || clockMaster.deviceIndex >= experts.size()) status.setCode(kStatusUnexpected, kComponent);
  if (status.isFatal()) return;
  iTimingExpert& master = *experts[clockMaster.deviceIndex];
  const auto determine = [&](tAttributeKey<i32> typeKey, tSignalMasterData& found) -> u32 {
    found = clockMaster;
    const tAttribute<i32>* type = findTimingAttribute(master, typeKey, status);
    const u32 sourceID = isSetByUser(type) ? _getTriggerSourceAttrID(typeKey, type->getRequestedValue()) : 0;
    const auto* source = sourceID ? needTimingAttribute(master, tAttributeKey<tCIWString>{sourceID}, status) : nullptr;
    if (!source) return 0;
    found.terminal = source->getRequestedValue();
    found.terminal.checkAllocation(status);

    u32 index = clockMaster.deviceIndex;  // also for a list of channels, and for a terminal outside the task
    if (isOnOneChannel(type->getRequestedValue()))
      index = resolveChannelNameToRootDevice(devices, found.terminal, status);
    else if (type->getRequestedValue() == kDigitalEdge) {
      tGUID owner;
      tNString localName;
      utilities->resolveTerminal(found.terminal, clockMaster.device, owner, localName, status);
      index = findOutermost(devices, owner, storageSession, status);
    }
    if (index < devices.size()) found.device = devices[found.deviceIndex = index];
    return 1;
  };
  isStartUsed = determine(kStartTriggerType, start);
  if (isReferenceUsed && reference) *isReferenceUsed = determine(kReferenceTriggerType, *reference);
}

void tBaseSyncStrategy::_setupDigitalTrigger(iTimingExpert* expert, u32 typeID, u32, u32 sourceID, const tCIWString& source, u32 edgeID,
                                             tStatus2& status) {
  source.checkAllocation(status);
  if (!expert) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  auto* type = needTimingAttribute(*expert, tAttributeKey<i32>{typeID}, status);
  auto* terminal = needTimingAttribute(*expert, tAttributeKey<tCIWString>{sourceID}, status);
  auto* edge = needTimingAttribute(*expert, tAttributeKey<i32>{edgeID}, status);
  if (status.isFatal()) return;
  if (isSetByUser(type) && type->getRequestedValue() == kDigitalEdge && isSetByUser(terminal) && terminal->getRequestedValue() == source) return;
  write(type, kStateExpert, kDigitalEdge, status);
  write(terminal, kStateExpert, source, status);
  write(edge, kStateExpert, kRising, status);
}

u32 tBaseSyncStrategy::_getTriggerSourceAttrID(u32 typeID, i32 triggerType) {
  for (const tTriggerSourceRow& row : kTriggerSources)
    if (row.typeID == typeID && row.type == triggerType) return row.sourceID;
  return 0;
}

void tBaseSyncStrategy::_distributePreTriggerSamples(nKVVIQ200::iAttributeProvider&, const tTimingExperts& experts, tStatus2& status) {
  const auto* wanted = findFirst(experts, kPretriggerSamples, status);
  if (!isSetByUser(wanted)) return;
  for (iTimingExpert* expert : experts)
    write(findTimingAttribute(*expert, kPretriggerSamples, status), kStateExpert, wanted->getRequestedValue(), status);
}

void tBaseSyncStrategy::_distributeExportedSignal(u32 exportsID, nKVVIQ200::iAttributeProvider&, nKVDUZ220::iTerminalUtilities*, const tDevices&,
                                                  const tTimingExperts& experts, u32 deviceIndex, tStatus2& status) {
  const tAttributeKey<tVector<tCIWString>> key{exportsID};
  const auto* wanted = findTimingAttribute(*experts[deviceIndex], key, status);
  if (!isSetByUser(wanted)) return;
  publish(key, wanted->getRequestedValue(), status);
  for (iTimingExpert* expert : experts) {
    auto* exports = findTimingAttribute(*expert, key, status);
    const bool isSame = isSetByUser(exports) && exports->getRequestedValue() == wanted->getRequestedValue();
    if (exports != wanted && isSame) write(exports, kStateExpert, {}, status);
  }
}
}

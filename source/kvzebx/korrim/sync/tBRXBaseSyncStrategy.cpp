#include "tBRXBaseSyncStrategy.h"
#include "slotTerminals.h"
#include "tBRXShadowedTimingAttributes.h"
#include "tError.h"
#include "triggerTraits.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tBRXBaseSyncStrategy);

namespace nKVOVX100 {
using nKVQY100::tStorageSessionReaderWithLock, nKVVUX100::classOf;

namespace {
constexpr i32 kErrorChannelNotInTask = -200486, kErrorChannelsDisagree = -201117;
constexpr i32 kErrorNoSyncSource = -201483;
constexpr f64 kMasterStartDelay = 22.0;  // ticks: the slaves must have heard the start before the first clock comes

constexpr bool isAnalog(i32 triggerType) { return triggerType == kAnalogEdge || triggerType == kAnalogWindow; }

template <class T>
T* needInterface(nKVTOQ100::iSyncStrategyTaskFacade& task, tStatus2& status) {
  return objectCast<T>(task.queryInterface(classOf<T>(), status), status);
}

tVector<nKVVIQ200::iDeviceExpertAccessor*> listDeviceExperts(nKVTOQ100::iSyncStrategyTaskFacade& task, tStatus2& status) {
  tVector<nKVVIQ200::iDeviceExpertAccessor*> experts;
  task.getDeviceExperts(experts, status);
  experts.checkAllocation(status);
  return experts;
}
}

void tBRXBaseSyncStrategy::initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  if (!task) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  taskFacade = task;
  storageSession = task->getStorageSession(status);
  remoteTargetAccessor = needInterface<nKVTOQ100::iRemoteTargetAccessor>(*task, status);
  channelManager = needInterface<nKVTOQ100::iChannelManager>(*task, status);
  if (status.isFatal()) return;
  remoteTargetAccessor->getTargetName(hostName, status);
  hostName.checkAllocation(status);
  terminals =
      tTerminals(nKVDUZ220::tTerminalUtilitiesFactory::createTerminalUtilities(remoteTargetAccessor->getTargetKind(status), hostName, status));

  const tDeviceGroup group = listDevices(status);
  delete std::exchange(shadowedTimingAttributes, newObject<tBRXShadowedTimingAttributes>(status));
  if (shadowedTimingAttributes) shadowedTimingAttributes->initialize(task, signalMasterInfo, group.experts, status);
}

tObject* tBRXBaseSyncStrategy::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal() || wanted != classOf<nKVVIQ200::iWaitForValidTimestamp>()) return tBaseSyncStrategy::queryExpertInterface(wanted, status);
  const auto experts = listDeviceExperts(*taskFacade, status);
  const u32 master = signalMasterInfo.getClockMasterDeviceIndex(status);
  if (master >= experts.size()) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? nullptr : experts[master]->queryExpertInterface(wanted, status);
}

void tBRXBaseSyncStrategy::analyzeTiming(tStatus2& status) {
  restoreUserSettings(status);  // a host may analyze a strategy again without asking whether it accepts
  tBaseSyncStrategy::analyzeTiming(status);
  followMasterRate(listDevices(status), status);
}

// Where nobody has said how fast a slave is to run.
void tBRXBaseSyncStrategy::followMasterRate(const tDeviceGroup& group, tStatus2& status) {
  const auto* wanted = group.size() ? attributeOf(group.master(), kSampleRate, status) : nullptr;
  if (!isSetByUser(wanted)) return;
  for (iTimingExpert* slave : group.slaves())
    if (!isSetByUser(attributeOf(*slave, kSampleRate, status)) && !isSetByUser(attributeOf(*slave, kSampleTimebaseDivisor, status)))
      offerAsExpert(*slave, kSampleRate, wanted->getRequestedValue(), status);
}

// The task

tDeviceGroup tBRXBaseSyncStrategy::listDevices(tStatus2& status) {
  if (status.isFatal()) return {};
  tDeviceGroup group{.devices = taskFacade->getDevices(status), .experts = {}};
  taskFacade->getTimingExperts(group.experts, status);
  checkAllocations(status, group.devices, group.experts);
  if (status.isFatal() || group.devices.size() != group.experts.size() || std::ranges::count(group.experts, nullptr)) return {};
  return group;
}

tDeviceGroup tBRXBaseSyncStrategy::needDevices(tStatus2& status) {
  tDeviceGroup group = listDevices(status);
  if (group.size() == 0) status.setCode(kStatusUnexpected, "kvovru");
  return group;
}

tVector<tAttribute<i32>*> tBRXBaseSyncStrategy::getChannelAttributes(const tVector<tCIWString>& names, u32 id, tStatus2& status) {
  tVector<iAttribute*> found;
  tVector<tAttribute<i32>*> typed;
  names.checkAllocation(status);
  if (!status.isFatal() && !names.empty()) channelManager->getChannelAttributes(names, id, found, status);
  for (iAttribute* attribute : found) typed.push_back(nKVVIQ200::castToAttribute<i32>(attribute, status));
  checkAllocations(status, found, typed);
  if (status.isFatal()) typed.clear();
  return typed;
}

tVector<i32> tBRXBaseSyncStrategy::readChannelTypes(tStatus2& status) {
  tVector<tCIWString> names;
  tVector<i32> types;
  if (!status.isFatal()) channelManager->getChannelNames(names, status);
  for (tAttribute<i32>* type : getChannelAttributes(names, kChannelType, status)) types.push_back(type->getValue(status));
  types.checkAllocation(status);
  return types;
}

bool tBRXBaseSyncStrategy::fits(const tDeviceGroup& group, i32 channelType, tStatus2& status) {
  if (group.size() == 0) return false;
  const tVector<i32> types = readChannelTypes(status);
  const bool areAllOfType = !types.empty() && std::ranges::all_of(types, [&](i32 type) { return type == channelType; });
  return areAllOfType && _areBusTypesConsistent(group.devices, status) && !status.isFatal();
}

void tBRXBaseSyncStrategy::checkChannelAttributeConsistent(u32 id, tStatus2& status) {
  if (status.isFatal()) return;
  tVector<tCIWString> names;
  channelManager->getChannelsWithAttribute(id, names, status);
  const auto attributes = getChannelAttributes(names, id, status);
  if (attributes.empty()) status.setCode(kStatusUnexpected, "kvovru");

  // Channels also agree when the user wants the same of all: one that came after a compile lacks what that has chosen for the others.
  const auto differ = [&](auto valueOf) { return std::ranges::adjacent_find(attributes, std::not_equal_to(), valueOf) != attributes.end(); };
  const auto current = [](const tAttribute<i32>* one) { return one->getCoercedValue(); };
  const auto wanted = [](const tAttribute<i32>* one) { return isSetByUser(one) ? one->getRequestedValue() : one->getDefaultValue(); };
  if (differ(current) && differ(wanted)) tError(kErrorChannelsDisagree).property(id, kUsageListedProperty).raise(status);
}

tCIWString tBRXBaseSyncStrategy::findSyncSource(const tGUID& chassis, tStatus2& status) {
  const tStorageSessionReaderWithLock storage(storageSession, status);
  tVector<tGUID> modules;
  storage.getChildren(chassis, modules, status);
  modules.checkAllocation(status);
  for (const tGUID& module : modules) {
    const tGUID moduleClass = storage.getClassIDForObject(module, status);
    if (!nKVQY100::tCapabilitiesAccessor::getClassU32Attribute(storage.getHostURL(status), moduleClass, nKVZODCF100::kClassSynchronizationSource,
                                                               status))
      continue;
    tVector<tWString> ports;  // a cable at the first makes no source
    storage.getAttributeStringList(module, nKVZODCF100::kSyncConnections, ports, status);
    const auto hasCable = [&](std::size_t port) {
      const tCIWString other = ports[port];
      other.checkAllocation(status);
      return other != nTerminals::kNone;
    };
    if (ports.size() >= 3 && (hasCable(1) || hasCable(2))) return storage.getName(module, status);
  }
  status.setCode(kErrorNoSyncSource, "kvovru");
  return {};
}

tGUID tBRXBaseSyncStrategy::resolveChannelDeviceGUID(const tCIWString& channel, tStatus2& status) {
  if (status.isFatal()) return {};
  tVector<tCIWString> names;
  const tVector<tCIWString> wanted{channel};
  tVector<nKVVIQ200::tPhysicalChannelConfiguration> places;
  channelManager->getChannelNames(names, status);
  checkAllocations(status, names, wanted);
  if (!status.isFatal() && std::find(names.begin(), names.end(), channel) != names.end())
    channelManager->getPhysicalChannelConfigurations(wanted, places, status);
  places.checkAllocation(status);
  if (places.empty()) status.setCode(kErrorChannelNotInTask, "kvovru");
  return status.isFatal() ? tGUID() : places.front().getComponentGUIDRef();
}

// Names

tCIWString tBRXBaseSyncStrategy::getDeviceName(const tGUID& device, tStatus2& status) {
  return tStorageSessionReaderWithLock(storageSession, status).getName(device, status);
}

tCIWString tBRXBaseSyncStrategy::getMasterTerminal(const tDeviceGroup& group, const tWString& localName, tStatus2& status) {
  const u32 segment = readValue(group.master(), kSegment, status);
  const tDeviceIdentity master = identifyDevice(group.devices[kMaster], hostName, status);
  return status.isFatal() ? tCIWString() : fullTerminal(*terminals, master, segment, localName, status);
}

tCIWString tBRXBaseSyncStrategy::getEngineTerminal(const tDeviceGroup& group, const char* signal, tStatus2& status) {
  return getMasterTerminal(group, engineName + u"/" + toWide(signal), status);
}

bool tBRXBaseSyncStrategy::followMasterEngine(const tDeviceGroup& group, tStatus2& status) {
  const auto* engine = needAttribute(group.master(), kRequestedTimingEngine, status);
  engineName = tTimingEngineTerminalNameMap::getTimingEngineName(isSetByUser(engine) ? engine->getRequestedValue() : kEngineUnknown, status);
  return isSetByUser(engine);
}

// Signals

void tBRXBaseSyncStrategy::assignSyncRoles(const tDeviceGroup& group, tStatus2& status) {
  setAsExpert(group.master(), kSyncRole, kClockMaster, status);
  for (iTimingExpert* slave : group.slaves()) setAsExpert(*slave, kSyncRole, kClockSlave, status);
}

void tBRXBaseSyncStrategy::shareClocks(const tSignalRules& rules, const tDeviceGroup& group, tStatus2& status) {
  if (rules.engine)
    engineName = rules.engine;
  else {
    if (!followMasterEngine(group, status)) {  // then the slaves ask the master's subsystem for it
      const u32 subsystem = readRequestedValue(group.master(), kOwnSubsystem, status);
      for (iTimingExpert* slave : group.slaves()) setAsExpert(*slave, kSubsystemInUse, subsystem, status);
    }
    assignSyncRoles(group, status);
  }

  const tCIWString clock = getEngineTerminal(group, "SampleClock", status);
  for (u32 i = 0; i < group.size(); ++i) {
    iTimingExpert& timing = *group.experts[i];
    const auto* source = needAttribute(timing, kSampleClockSource, status);
    if (!source) return;
    if (isSetByUser(source) && !namesOnboardClock(source->getRequestedValue())) continue;

    if (i == kMaster) {
      setAsUser(timing, kStartDelayUnits, kTicks, status);
      setAsUser(timing, kStartDelay, kMasterStartDelay, status);
    } else
      setAsUser(timing, kSampleClockSource, clock, status);
  }
}

tBRXBaseSyncStrategy::tUserTriggers tBRXBaseSyncStrategy::findUserTriggers(const tSignalRules& rules, const tDeviceGroup& group, tStatus2& status) {
  tUserTriggers triggers;
  triggers.hasReference = rules.hasReferenceTrigger;
  if (status.isFatal()) return triggers;

  // A start by time stays the master's own affair.
  if (const auto* type = needAttribute(group.master(), kStartTriggerType, status); isSetByUser(type) && type->getRequestedValue() != kTime)
    for (iTimingExpert* slave : group.slaves()) setAsUser(*slave, kStartTriggerType, type->getRequestedValue(), status);
  _determineMasterSlaveTriggerMaster(getClockMaster(group), terminals.get(), group.devices, group.experts, triggers.start.isUsed, triggers.start,
                                     triggers.hasReference ? &triggers.reference.isUsed : nullptr,
                                     triggers.hasReference ? &triggers.reference : nullptr, status);
  return triggers;
}

// Every slave follows the master, and the master the place where the signal enters. A slave that detects an analog trigger keeps it.
void tBRXBaseSyncStrategy::shareTriggers(const tSignalRules& rules, const tUserTriggers& triggers, const tDeviceGroup& group, tStatus2& status) {
  if (status.isFatal()) return;
  const auto isRelayedAnalog = [&](const tUserTrigger& trigger, const tTriggerTraits& traits) {
    return rules.relaysTriggers && trigger.isUsed && isAnalog(readValue(group.master(), traits.type, status));
  };
  const bool isStartAnalog = isRelayedAnalog(triggers.start, kStartTraits), isReferenceAnalog = isRelayedAnalog(triggers.reference, kReferenceTraits);

  // The task has one comparator for both triggers.
  tCIWString comparison;
  analogTriggerDevice = kMaster;
  if (isStartAnalog || isReferenceAnalog) {
    const tUserTrigger& detected = triggers.reference.isUsed ? triggers.reference : triggers.start;
    comparison = u"/" + getDeviceName(resolveChannelDeviceGUID(detected.terminal, status), status) + u"/" + nTerminals::kAnalogComparisonEvent;
    analogTriggerDevice = detected.deviceIndex;
  }

  const auto share = [&](const tUserTrigger& trigger, const tTriggerTraits& traits, bool isAnalogTrigger) {
    const u32 isReference = &traits == &kReferenceTraits;
    const auto setUp = [&](u32 device, const tCIWString& source) {
      _setupDigitalTrigger(group.experts[device], traits.type, isReference, traits.source, source, traits.edge, status);
    };
    const tCIWString terminal = getEngineTerminal(group, traits.signal, status);
    publish(traits.terminal, terminal, status);
    if (isReference && !trigger.isUsed) return;
    if (rules.relaysTriggers && trigger.isUsed && trigger.deviceIndex != kMaster) setUp(kMaster, isAnalogTrigger ? comparison : trigger.terminal);
    for (u32 slave = kMaster + 1; slave < group.size(); ++slave)
      if (!isAnalogTrigger || slave != analogTriggerDevice) setUp(slave, terminal);
  };
  share(triggers.start, kStartTraits, isStartAnalog);
  if (triggers.hasReference) share(triggers.reference, kReferenceTraits, isReferenceAnalog);

  if (!rules.relaysTriggers && triggers.reference.isUsed && !triggers.start.isUsed)
    offerAsExpert(group.master(), kStartTriggerSource, u"/" + getDeviceName(group.devices[kMaster], status) + u"/" + nTerminals::kSoftware, status);
}

// The device that detects the trigger must not act on it before the others do.
void tBRXBaseSyncStrategy::repointAnalogTrigger(const tDeviceGroup& group, tStatus2& status) {
  if (status.isFatal() || analogTriggerDevice == kMaster || analogTriggerDevice >= group.size()) return;
  iTimingExpert& detector = *group.experts[analogTriggerDevice];
  for (const tTriggerTraits* traits : {&kReferenceTraits, &kStartTraits}) {
    const i32 type = readRequestedValue(detector, traits->type, status);
    if (type == kNone) continue;
    const tAttributeKey<tCIWString> source{_getTriggerSourceAttrID(traits->type, type)};
    return setAsUser(detector, source, getEngineTerminal(group, traits->signal, status), status);
  }
}

void tBRXBaseSyncStrategy::distributeExportedSignals(tExportKeys keys, const tDeviceGroup& group, tStatus2& status, u32 referenceDevice) {
  for (const auto key : keys) {
    u32 device = key == kReferenceTriggerExports ? referenceDevice : kMaster;
    if (key == kTiming5767)  // not every kind of device has this signal
      while (device < group.size() && !hasAttribute(*group.experts[device], key, status)) ++device;
    if (!status.isFatal() && device < group.size())
      _distributeExportedSignal(key, getTaskAttributes(), terminals.get(), group.devices, group.experts, device, status);
  }
}

void tBRXBaseSyncStrategy::finishAnalysis(const tDeviceGroup& group, tStatus2& status) {
  _distributeEventsAttributes(getTaskAttributes(), group.experts, getClockMaster(group), status);
  signalMasterInfo.setClockMasterDeviceIndex(kMaster, status);
  signalMasterInfo.setStartTriggerMasterDeviceIndex(kMaster, status);
  signalMasterInfo.setReferenceTriggerMasterDeviceIndex(kMaster, status);
}

// Time

bool tBRXBaseSyncStrategy::hasSucceeded(const tStatus2& serviceStatus, tStatus2& status) {
  if (serviceStatus == kStatusNoMemory) status.merge(serviceStatus);
  return !serviceStatus.isFatal() && !status.isFatal();
}

void tBRXBaseSyncStrategy::prepareTimeSync(const tDeviceGroup& group, tStatus2& status) {
  if (isTimeSyncPrepared || !std::ranges::all_of(group.experts, [&](iTimingExpert* timing) { return keepsTime(*timing, status); })) return;
  const bool isForbidden = readValue(group.master(), kNoSyncDomain, status);
  if (status.isFatal()) return;

  // The timescales and their correlator serve the timestamps also when no device joins.
  tStatus2 service;
  domain.create(hostName, group.devices[kMaster], service);
  if (!isForbidden) domain.start(hostName, {group.devices.data(), group.size()}, service);
  domain.createCorrelator(service);
  const bool isCoherent = domain.isCoherent(service);
  const bool isInUse = hasSucceeded(service, status) && isCoherent;

  writeSyncDomain(group, isInUse, status);
  for (iTimingExpert* timing : group.experts) forbidSyncDomain(*timing, !isInUse, status);
  for (nKVVIQ200::iDeviceExpertAccessor* device : listDeviceExperts(*taskFacade, status))
    if (auto* isLost = attributeOf(*device, kInputSyncLost.status, status)) ofStrategy.writeCoercedValue(*isLost, !isInUse, status);
  isTimeSyncPrepared = domain.isStarted() && !status.isFatal();
}

// Stays for good: it tells every later strategy.
void tBRXBaseSyncStrategy::forbidSyncDomain(iTimingExpert& timing, bool isForbidden, tStatus2& status) {
  if (auto* attribute = needAttribute(timing, kNoSyncDomain, status)) pushValue(*attribute, isForbidden, status);
}

void tBRXBaseSyncStrategy::writeSyncDomain(const tDeviceGroup& group, bool isInUse, tStatus2& status) {
  for (iTimingExpert* timing : group.experts) {
    const auto tell = [&](auto key, const auto& value) {
      if (auto* attribute = needAttribute(*timing, key, status)) ofStrategy.write(*attribute, nKVVIQ200::kStateExpert, value, status);
    };
    if (isInUse) {
      tell(kSyncDomainURI, domain.getURI());
      tell(kSyncDomainStarted, 1);
    }
    tell(kDeviceTimescaleURI, domain.getDeviceTimescale());
    tell(kSystemTimescaleURI, domain.getSystemTimescale());
    tell(kResetCorrelator, 0);
  }
}
}

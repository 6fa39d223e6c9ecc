/*
 * Gives a group one timebase and one sync pulse, and later evens out the delays of its filters.
 * `shareTimebaseAndSyncPulse` settles primitives and engine first, then roles, timebase and pulse.
 * What the user has named for the pulse is sorted by `findWantedPulse`, on which all decisions
 * about its source rest. The two align methods need delays that the devices have already computed;
 * they write the common values to the devices and publish them for the task.
 */
#include "tBRX_DSABaseSyncStrategy.h"
#include "errorCodes.h"
#include "slotTerminals.h"
#include "tError.h"
#include "terminalNames.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tBRX_DSABaseSyncStrategy);

namespace nKVOVX100 {
namespace {
f64 findLargest(const tDeviceGroup& group, tAttributeKey<f64> key, tStatus2& status) {
  f64 largest = 0.0;
  // Devices without the attribute don't count; if none has it, the result is 0.
  for (iTimingExpert* timing : group.experts)
    if (auto* attribute = attributeOf(*timing, key, status)) largest = std::max(largest, attribute->getValue(status));
  return largest;
}
}

void tBRX_DSABaseSyncStrategy::shareTimebaseAndSyncPulse(const tSignalRules& rules, const tDeviceGroup& group, tStatus2& status) {
  if (status.isFatal()) return;
  // The slaves ask the master's primitives which line and which engine they have taken.
  const auto passOn = [&](tAttributeKey<u32> own, tAttributeKey<u32> inUse) {
    const u32 primitiveID = readRequestedValue(group.master(), own, status);
    for (iTimingExpert* slave : group.slaves()) setAsExpert(*slave, inUse, primitiveID, status);
  };
  passOn(kOwnSyncPulseGenerator, kSyncPulseGeneratorInUse);
  // A fixed engine in the rules spares the slaves from asking for the master's subsystem. Either
  // way the engine is settled before the roles and the signals.
  if (rules.engine)
    engineName = rules.engine;
  else {
    passOn(kOwnSubsystem, kSubsystemInUse);
    if (!attributeOf(group.master(), kRequestedTimingEngine, status)) status.setCode(kStatusNullReference, "kvovru");
    followMasterEngine(group, status);
  }
  assignSyncRoles(group, status);
  shareTimebase(group, status);
  shareSyncPulse(group, status);
}

void tBRX_DSABaseSyncStrategy::shareTimebase(const tDeviceGroup& group, tStatus2& status) {
  constexpr std::u16string_view kOwnTimebase = u"SampleClockTimebase";
  const tGUID& master = group.devices[kMaster];
  // A master that keeps time supplies the timebase itself; otherwise it comes from the module of
  // its chassis that has the sync cable.
  const tCIWString owner = keepsTime(group.master(), status) ? getDeviceName(master, status) : findSyncSource(master, status);
  const tCIWString timebase = u"/" + owner + u"/" + nTerminals::k12_8MHzTimebase;
  for (iTimingExpert* timing : group.experts) {
    auto* source = attributeOf(*timing, kSampleTimebaseSource, status);
    if (!source) continue;
    // A timebase that the user has named stays, unless it is just the onboard one under either of
    // its names.
    if (isSetByUser(source) && source->getRequestedValue() != nTerminals::kOnboardClock && source->getRequestedValue() != kOwnTimebase) continue;
    setAsExpert(*timing, kSampleTimebaseSource, timebase, status);
    offerAsExpert(*timing, kSampleTimebaseRate, kSharedTimebaseRate, status);
  }
}

tBRX_DSABaseSyncStrategy::tPulse tBRX_DSABaseSyncStrategy::findWantedPulse(const tDeviceGroup& group, u32 device, tStatus2& status) {
  const auto* source = attributeOf(*group.experts[device], kSyncPulseSource, status);
  // No wish of the user leaves the choice to the strategy.
  if (!isSetByUser(source) || source->getRequestedValue().empty()) return tPulse::kOpen;
  tGUID owner;
  tNString localName;
  terminals->resolveTerminal(source->getRequestedValue(), group.devices[device], owner, localName, status);
  const tCIWString name = toWide(localName);
  name.checkAllocation(status);
  // Only terminals of the device itself or of the master can mean a line of the group. This must
  // come before the names are compared, because a third device has terminals of the same names.
  if (owner != group.devices[device] && owner != group.devices[kMaster]) return tPulse::kOutside;
  if (name == nTerminals::kSyncPulse || name == nTerminals::kSoftware || name == nTerminals::kOnboardClock) return tPulse::kOpen;
  // Naming the first line counts as any line, so it doesn't keep the group from moving to the
  // second.
  if (name == nTerminals::kAnySyncPulse || name == kSyncPulseTerminals[0]) return tPulse::kAnyLine;
  return name == kSyncPulseTerminals[1] ? tPulse::kSecondLine : tPulse::kOutside;
}

bool tBRX_DSABaseSyncStrategy::isSyncPulseNamed(const tDeviceGroup& group, tStatus2& status) {
  for (u32 i = 0; i < group.size(); ++i)
    if (findWantedPulse(group, i, status) != tPulse::kOpen) return true;
  return false;
}

void tBRX_DSABaseSyncStrategy::forgetOpenPulseSources(const tDeviceGroup& group, tStatus2& status) {
  for (u32 i = 0; i < group.size(); ++i)
    if (auto* source = attributeOf(*group.experts[i], kSyncPulseSource, status);
        isSetByUser(source) && findWantedPulse(group, i, status) == tPulse::kOpen)
      ofVerify.writeDefault(*source, status);
}

// All devices wait for one pulse: the master makes it, or takes it from the terminal that the user has named for the task.
void tBRX_DSABaseSyncStrategy::shareSyncPulse(const tDeviceGroup& group, tStatus2& status) {
  forgetOpenPulseSources(group, status);
  tCIWString outside;
  // Only the master's wish can set an outside terminal for the task; a slave that names one must
  // match it in the loop below.
  if (findWantedPulse(group, kMaster, status) == tPulse::kOutside)
    terminals->expandTerminalName(readRequestedValue(group.master(), kSyncPulseSource, status), group.devices[kMaster], outside, status);
  bool isOnSecondLine = false;
  // One device that names the second line moves the whole group there, but not when the pulse
  // comes from outside.
  for (u32 i = 0; i < group.size(); ++i) isOnSecondLine |= outside.empty() && findWantedPulse(group, i, status) == tPulse::kSecondLine;
  const tCIWString ofMaster = isOnSecondLine ? u"/" + getDeviceName(group.devices[kMaster], status) + u"/" + kSyncPulseTerminals[1]
                                             : getMasterTerminal(group, nTerminals::kAnySyncPulse, status);

  for (u32 i = 0; i < group.size(); ++i) {
    iTimingExpert& timing = *group.experts[i];
    const auto* source = attributeOf(timing, kSyncPulseSource, status);
    if (!source) continue;
    if (findWantedPulse(group, i, status) != tPulse::kOutside) {
      // A master without a wish of its own keeps its default, unless the group moves to the second
      // line.
      if (i != kMaster || isSetByUser(source) || isOnSecondLine) setAsExpert(timing, kSyncPulseSource, ofMaster, status);
    } else if (terminals->isSameTerminal(source->getRequestedValue(), outside, group.devices[kMaster], status))
      setAsUser(timing, kSyncPulseSource, outside, status);
    else if (outside.empty() ||  // one generator may be wired to terminals of several devices
             resolveTerminal(*terminals, source->getRequestedValue(), group.devices[kMaster], status).owner != group.devices[i])
      tError(kErrorValuesDiffer).attribute(*source).value(group.devices[i], kUsageDevice).raise(status);
  }
}

void tBRX_DSABaseSyncStrategy::alignSyncPulseDelays(const tDeviceGroup& group, tStatus2& status) {
  if (status.isFatal()) return;
  // Every device must wait at least as long as the slowest needs. With minimums of 0.1 and 0.3 s
  // all get 0.3; a user's 0.2 on the master is raised to 0.3, and 0.5 is kept.
  const f64 minimum = findLargest(group, kSyncPulseMinimumDelay, status);
  const auto* wanted = attributeOf(group.master(), kSyncPulseDelay, status);
  const f64 delay = isSetByUser(wanted) ? std::max(minimum, wanted->getRequestedValue()) : minimum;
  for (iTimingExpert* timing : group.experts) offerAsExpert(*timing, kSyncPulseDelay, delay, status);
  publish(kSyncPulseMinimumDelay, minimum, status);
  publish(kSyncPulseDelay, delay, status);
}

void tBRX_DSABaseSyncStrategy::alignFilterDelays(const tDeviceGroup& group, tStatus2& status) {
  if (status.isFatal()) return;
  const f64 largest = findLargest(group, kFilterDelay, status);
  for (iTimingExpert* timing : group.experts) {
    const auto* own = attributeOf(*timing, kFilterDelay, status);
    auto* extra = attributeOf(*timing, kExtraSyncDelay, status);
    if (!own || !extra) continue;
    const f64 lead = largest - own->getCoercedValue();
    // Faster filters are held back by what they lack to the slowest. With delays of 2 and 5 ms and
    // a requested extra of 1 ms, the first device gets 1 + 3 = 4 ms and the second is left alone.
    // Counting from the requested value keeps an earlier coerced sum from being added again.
    if (lead > 0.0) ofVerify.writeCoercedValue(*extra, extra->getRequestedValue() + lead, status);
  }
  publish(kFilterDelay, largest, status);
}
}

/*
 * Finds the module whose comparator can watch the source of an analog trigger.
 * `findCartridgeAnalogTriggerSubExpert` asks the modules in order and takes the first that claims
 * the source. If none does, it raises an error with an empty list and then has that list filled
 * with the sources of all modules. A comparator of the exclusive kind is given out only if the
 * whole task consists of such modules.
 */
#include "triggerSources.h"
#include "triggerErrors.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorSourceNotUsable = -200131, kErrorModulesOfOtherKinds = -209831;
constexpr u32 kExclusiveKind = 22;  // its comparator only works when all modules of the task are of this kind

// Fills in the list that the error has left empty. It only explains the error, so it ends where something fails.
void listValidSources(const tVector<iTimingExpert*>& modules, u32 sourceAttributeID, tStatus2& status) {
  if (status != kErrorInvalidAnalogTriggerSource && status != kErrorSourceNotUsable && status != kErrorSourceNotFirstChannel) return;
  // Failures while the list is gathered go here, so that they do not disturb the error being
  // explained.
  tStatus2 dropped;
  u32 place = 0;
  auto* description = status.getDescription();
  if (!description || !description->findMatchingUsageType(kUsageValidSources, place, dropped)) return;

  tVector<tWString> all;
  for (iTimingExpert* module : modules) {
    tVector<tCIWString> sources;
    // After a failure `findComparator` returns null for the remaining modules, which ends the
    // gathering.
    if (auto* comparator = findComparator(module, dropped)) comparator->getValidTriggerSources(sourceAttributeID, sources, dropped);
    all.insert(all.end(), sources.begin(), sources.end());
  }
  // The marks of failure are cleared so that an incomplete list still gets into the error.
  all.clearAllocationFailed();
  dropped.clear();
  description->replaceReportItemAtIndex(place, kUsageValidSources, nKVJOXT100::tIntrinsicTypeReportable<tWString>(all, dropped), dropped);
}

void refuseOtherKinds(const tVector<iTimingExpert*>& modules, tStatus2& status) {
  tError error(kErrorModulesOfOtherKinds);
  bool hasOthers = false;
  for (iTimingExpert* module : modules) {
    const tInputRecord* input = findAnalogInputRecord(module);
    if (input && input->analogTrigger && input->analogTrigger->kind == kExclusiveKind) continue;
    // A module without analog inputs counts as another kind too, but is not named in the error.
    hasOthers = true;
    if (auto* timing = input ? objectCast<iBRXCartridgeAITimingExpert>(module) : nullptr) error.value(timing->getDevice(), kUsageDevice);
  }
  if (hasOthers) error.raise(status);
}
}

const tInputRecord* findAnalogInputRecord(iTimingExpert* module) {
  const auto* provider = objectCast<iCapsProvider>(module);
  const tProductDescriptor* product = provider ? provider->getCaps() : nullptr;
  return product ? product->analogInput : nullptr;
}

iBRXCartridgeAnalogTriggerSubExpert* findComparator(iTimingExpert* module, tStatus2& status) {
  auto* timing = status.isFatal() ? nullptr : objectCast<iTimingExpertWithQueryInterface>(module);
  return timing ? queryInterface<iBRXCartridgeAnalogTriggerSubExpert>(*timing, status) : nullptr;
}

void refuseTriggerSource(u32 sourceAttributeID, const tCIWString& source, tStatus2& status) {
  tError(kErrorInvalidAnalogTriggerSource)
      .property(sourceAttributeID, kUsageListedProperty)
      .value(source)
      .newline()
      .value(tVector<tWString>(), kUsageValidSources)
      .raise(status);
}

iBRXCartridgeAnalogTriggerSubExpert* findCartridgeAnalogTriggerSubExpert(const tVector<iTimingExpert*>& modules, const tAttribute<tCIWString>& source,
                                                                         tStatus2& status) {
  if (status.isFatal()) return nullptr;
  for (iTimingExpert* module : modules) {
    auto* comparator = findComparator(module, status);
    if (!comparator || !comparator->isTriggerSourceOnCartridge(source, status)) continue;
    if (comparator->getAnalogTriggerKindCode() == kExclusiveKind) refuseOtherKinds(modules, status);
    // The first match settles the search; a refusal for the modules' kinds does not move on to the
    // next one.
    return status.isFatal() ? nullptr : comparator;
  }
  // The error has to come first, because the list is written into its description.
  refuseTriggerSource(source.getID(), source.getRequestedValue(), status);
  listValidSources(modules, source.getID(), status);
  return nullptr;
}
}

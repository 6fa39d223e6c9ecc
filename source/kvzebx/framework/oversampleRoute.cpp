/*
 * Decides whether the timebase of an oversampling converter must travel by fast terminals, and
 * renames both ends of its route in place. The source is first resolved to its owner's product and
 * to the chassis it belongs to. One of two rule sets then refuses, keeps or renames it: input
 * chassis have their own, while the other takers share one. The destination is renamed last, and
 * only if those rules ask for it.
 */
#include "oversampleRoute.h"
#include "errorCodes.h"
#include "tError.h"
#include "tTimebaseChooser.h"

namespace nKVHARLEK_1_0 {
using namespace nTerminals;

namespace {
struct tSource {                                // where a timebase comes from
  tCIWString name;                              // without its device
  const tProductDescriptor* product = nullptr;  // null: an error
  bool isOfOtherChassis = false;

  // Reads the product without a check: findSource returns a source without one only along with a
  // fatal status, so that status must be looked at first.
  bool isModule() const { return product->processor; }
  bool isConverterTimebase() const {
    return name == u"ai/SampleClockTimebase" || name == u"ai/SampleClockTimebaseHF" || name == kAOSampleClockTimebase ||
           name == kAOSampleClockTimebaseHF;
  }
  bool isModuleOscillator() const { return name == k12_8MHzTimebase || name == k13_1072MHzTimebase; }
  bool sharesOscillators() const { return product->processor->syncPortCount > 0; }
  // The length is compared first, because the subtraction would wrap around for a name shorter
  // than the suffix.
  bool isFast() const { return name.size() >= kFastSuffix.size() && tCIWString(name.substr(name.size() - kFastSuffix.size())) == kFastSuffix; }
};

bool hasReferenceClock(const tProductDescriptor& product) { return product.timebases && product.timebases->hasReferenceClock; }

void refuse(i32 code, u32 attribute, const tCIWString& source, tStatus2& status) {
  tError(code).property(attribute, kUsageListedProperty).value(source).raise(status);
}

tSource findSource(const tOversampleRoute& route, const tCIWString& terminal, tStatus2& status) {
  tSource source;
  tGUID owner;
  tNString localName;
  route.terminals.resolveQualifiedTerminal(terminal, owner, localName, status);
  source.name = toWide(localName);
  source.name.checkAllocation(status);

  tWString hostName;
  const tStorageReader storage(route.host.getHostName(hostName), status);
  if (status.isFatal()) return {};
  // The lookup has a status of its own, so that a product missing from the table can be reported
  // to an input module as a conflict of timebase sources. The merge afterwards passes on the
  // lookup's error for the other takers.
  tStatus2 lookup;
  source.product = readProduct(owner, storage, lookup);
  if (lookup == kErrorProductNotInTable && route.taker == tOversampleTaker::kInputModule)
    refuse(kErrorTimebaseSourceConflict, kSampleTimebaseSource, terminal, status);
  status.merge(lookup);
  if (status.isFatal()) return {};

  // A chassis is compared by itself and a module by its parent, so "other chassis" means the same
  // for both kinds of taker and of source.
  const tGUID& chassis = route.device.product->chassis ? route.device.device : route.device.parent;
  source.isOfOtherChassis = (source.isModule() ? storage->getParent(owner, status) : owner) != chassis;
  return source;
}

// A module's timebase leaves it by the export terminal.
void takeExportTerminal(tCIWString& terminal, const tSource& source) {
  // Needs `terminal` to end in the source's local name, whose length is cut off:
  // "/Mod1/ai/SampleClockTimebase" loses 22 of its 28 characters and becomes "/Mod1/OversampleHF".
  terminal.resize(terminal.size() - source.name.size());
  terminal.append(u"OversampleHF");
}

// Both give true when the destination must be fast.
bool renameForConverters(const tOversampleRoute& route, const tSource& source, tCIWString& terminal, tStatus2& status) {
  // Only an input module that has a reference clock itself asks for one in the module that gives
  // the timebase.
  const bool lacksReferenceClock = route.taker == tOversampleTaker::kInputModule && source.isModule() && hasReferenceClock(*route.device.product) &&
                                   !hasReferenceClock(*source.product);
  const bool isOutputModule = route.taker == tOversampleTaker::kOutputModule;  // its chassis judges the same source
  // These sources can be routed to a fast destination under the name they have: fast twins, the
  // oscillators of modules with sync ports, and the known timebases of a chassis.
  const bool keepsName =
      source.isFast() || (source.isModule() ? source.isModuleOscillator() && source.sharesOscillators() : !!findTimebase(source.name));
  if (lacksReferenceClock || (!keepsName && !source.isModule() && source.isOfOtherChassis && !isOutputModule))
    refuse(kErrorUnsupportedValue, route.sourceAttribute, terminal, status);
  if (status.isFatal()) return false;
  if (keepsName) return true;

  const bool leavesItsDevice = (source.isModule() && source.isOfOtherChassis) || route.syncRole != kNotSynchronized;
  // Inside one device an ordinary route will do. The exception is kPort0Line3, which takes the
  // fast way even there, unless the taker is an output module.
  if (!leavesItsDevice && (isOutputModule || source.name != kPort0Line3)) return false;
  if (source.isModule() && (source.isConverterTimebase() || source.name == k12_8MHzTimebase))
    takeExportTerminal(terminal, source);
  else
    addFastSuffix(terminal);
  return true;
}

bool renameForInputChassis(const tOversampleRoute& route, const tSource& source, tCIWString& terminal, tStatus2& status) {
  const bool isFixed = findTimebase(source.name);
  // A chassis source is never renamed here. A known timebase makes the destination fast, and
  // another signal is good only from the same chassis.
  if (!source.isModule()) {
    if (source.isOfOtherChassis && !isFixed) refuse(kErrorUnsupportedValue, route.sourceAttribute, terminal, status);
    return isFixed;
  }
  const bool leavesItsDevice = source.isOfOtherChassis || route.syncRole != kNotSynchronized;
  // An oscillator that the module shares is left out, so its name stays as it is and the result
  // depends on findTimebase alone.
  const bool hasFastTwin = source.isConverterTimebase() || (source.isModuleOscillator() && !source.sharesOscillators());
  if (!leavesItsDevice || !hasFastTwin) return isFixed;
  // From another chassis the timebase comes through the module's export terminal; within a
  // synchronized task on the same chassis the suffix is enough.
  if (source.isOfOtherChassis)
    takeExportTerminal(terminal, source);
  else
    addFastSuffix(terminal);
  return true;
}
}

bool useFastTerminals(const tOversampleRoute& route, tCIWString& source, tCIWString& destination, tStatus2& status) {
  const bool isOfInputs = route.taker == tOversampleTaker::kInputModule || route.taker == tOversampleTaker::kInputChassis;
  // For inputs the carrier must have a chassis record, as it is read here. If that chassis
  // bypasses the timebase, both names stay unchanged.
  if (status.isFatal() || source.empty() || destination.empty() || (isOfInputs && route.device.carrier->chassis->bypassesTimebase)) return false;
  const tSource found = findSource(route, source, status);
  if (status.isFatal()) return false;
  const bool isFast = (route.taker == tOversampleTaker::kInputChassis ? renameForInputChassis : renameForConverters)(route, found, source, status);
  // The source may be renamed by now, but the destination follows only if nothing was refused, so
  // a refusal leaves both ends as they were.
  if (isFast && !status.isFatal()) addFastSuffix(destination);
  source.checkAllocation(status);
  destination.checkAllocation(status);
  return isFast && !status.isFatal();
}
}

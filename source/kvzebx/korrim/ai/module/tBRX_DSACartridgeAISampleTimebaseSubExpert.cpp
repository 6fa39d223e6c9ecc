/*
 * Settles where the oversample clock comes from and routes it through the slot's export line. The
 * sample clock calls prepare() at the start of an analysis to fill in open sources and the edge,
 * and compile() later turns these attributes into routes. A clock from one of the module's own
 * terminals needs just the route to the line, whereas an outside one is also led from the line
 * into the module and to the requested exports. On modules with a reference clock, the reference
 * source takes the place of the timebase source in that routing.
 */
#include "tBRX_DSACartridgeAISampleTimebaseSubExpert.h"
#include "attributeAccess.h"
#include "oversampleRoute.h"

namespace nKVOVX100 {
using namespace nTerminals;

namespace {
enum tRoute : u32 { kSourceRoute = kFirstTimebaseRoute, kExportLineRoute, kExportRoute };
constexpr char kSlotExportLine[] = "ExportOversample";
constexpr tName kConverterTimebase = u"ai/SampleClockTimebase";
constexpr tName kInternalTimebases[] = {kConverterTimebase, u"ai/SampleClockTimebaseHF", k12_8MHzTimebase};
constexpr f64 kLeastFastRate = 1e7;  // Hz, of what fast terminals carry

void refuseExports(tStatus2& status) { tError(kErrorAttributeNotSupported).property(kSampleTimebaseExports, kUsageListedProperty).raise(status); }
}

tBRX_DSACartridgeAISampleTimebaseSubExpert::tBRX_DSACartridgeAISampleTimebaseSubExpert(const tModuleTiming& timing, tStatus2& status)
    : timing(timing) {
  timing.attributes.add(std::tie(edge, rate, source, exports), status);
  // Registered just for modules that have a reference clock, so on others these two attributes
  // can't be reached through the map.
  if (timing.timebases.hasReferenceClock) timing.attributes.add(std::tie(referenceRate, referenceSource), status);
}

void tBRX_DSACartridgeAISampleTimebaseSubExpert::prepare(tStatus2& status) {
  setDefaultSource(source, timing.timebases.hasReferenceClock ? kOnboardClock : kConverterTimebase, status);
  if (timing.timebases.hasReferenceClock) setDefaultSource(referenceSource, k12_8MHzTimebase, status);
  // The falling edge makes compile() invert the signal on its way to the line; a rising edge
  // passes it unchanged.
  if (!isSetByUser(edge)) pushValue(edge, kFalling, status);
}

void tBRX_DSACartridgeAISampleTimebaseSubExpert::setDefaultSource(tAttribute<tCIWString>& attribute, tName terminal, tStatus2& status) const {
  // A source in the expert state, pushed from outside this class, survives. In any other state the
  // default is written again, which also replaces what an earlier analysis left there.
  if (attribute.getState() != nKVVIQ200::kStateExpert) attribute.setAllValues(timing.expandOnModule(terminal, status), status);
}

void tBRX_DSACartridgeAISampleTimebaseSubExpert::compile(tStatus2& status) {
  const tCIWString exportLine = timing.getSlotTerminal(kSlotExportLine, status);
  // Both strings may be changed by the validation that follows, so the destination is a copy: the
  // plain line name is still needed as the source of the last route.
  tCIWString terminal = timing.expandOnChassis(getRoutedSource().getValue(status), status), destination = exportLine;
  validateOversampleSource(terminal, destination, status);
  const tRouteEnds toLine{.source = terminal,
                          .destinations = {destination},
                          .modifiers = edge.getValue(status) == kRising ? kKeepSignal : kInvertSignal,
                          .sourceAttribute = kSampleTimebaseSource,
                          .polarityAttribute = kSampleTimebaseEdge,
                          .device = timing.module.device};
  timing.routes.compile(kSourceRoute, toLine, status);

  // Only a timebase from outside goes on from the line to the module, and to other terminals.
  timing.routes.release(kExportRoute, status);
  // A list that is empty or begins with an empty name counts as no request. Releasing the route
  // into the module drops one left from an earlier compile with an outside clock.
  if (isInternal(status)) {
    const tVector<tCIWString>& wanted = exports.getValue(status);
    if (!wanted.empty() && !wanted.front().empty()) refuseExports(status);
    return timing.routes.release(kExportLineRoute, status);
  }
  compileExportRoute(terminal, status);
  const tName input = timing.timebases.hasReferenceClock ? k12_8MHzTimebase : kConverterTimebase;
  timing.routes.compile(kExportLineRoute, {.source = exportLine, .destinations = {input}, .device = timing.module.device}, status);
}

void tBRX_DSACartridgeAISampleTimebaseSubExpert::validateOversampleSource(tCIWString& terminal, tCIWString& exportLine, tStatus2& status) {
  const tOversampleRoute route{.taker = tOversampleTaker::kInputModule,
                               .device = timing.module,
                               .host = timing.task,
                               .terminals = timing.terminals,
                               .syncRole = readValue(timing.attributes, kSyncRole, status),
                               .sourceAttribute = getRoutedSource().getID()};
  // The floor applies just when useFastTerminals() returns true: 12.8 MHz passes then, while 6.4
  // MHz is refused with the allowed range.
  if (!useFastTerminals(route, terminal, exportLine, status) || getRate(status) >= kLeastFastRate) return;
  tError(kErrorUnsupportedValue).outside<f64>(kSampleTimebaseRate, getRate(status), kLeastFastRate, timing.timebases.rate).raise(status);
}

bool tBRX_DSACartridgeAISampleTimebaseSubExpert::isInternal(tStatus2& status) {
  const tCIWString& terminal = getRoutedSource().getValue(status);
  // Compares terminals on this module's device instead of comparing text, so differently written
  // names of one terminal can match.
  return std::ranges::any_of(kInternalTimebases,
                             [&](tName own) { return timing.terminals.isSameTerminal(own, terminal, timing.module.device, status); });
}

// Only two lines can carry the timebase out, by their fast twins.
void tBRX_DSACartridgeAISampleTimebaseSubExpert::compileExportRoute(const tCIWString& terminal, tStatus2& status) {
  tRouteEnds ends{.source = terminal, .destinations = exports.getValue(status), .destinationAttribute = kSampleTimebaseExports, .mustDiffer = true};
  for (tCIWString& destination : ends.destinations) {
    if (destination.empty()) continue;
    tGUID owner;
    tNString localName;
    timing.terminals.resolveQualifiedTerminal(destination, owner, localName, status);
    tCIWString line = toWide(localName);
    // The suffix goes on a local copy for the comparison with the two permitted lines. The
    // destination itself gets it further down, and just where the chassis doesn't bypass the
    // timebase.
    addFastSuffix(line);
    line.checkAllocation(status);
    if (line != u"port1line3HF" && line != u"port2line3HF") refuseExports(status);
    if (!timing.module.carrier->chassis->bypassesTimebase) addFastSuffix(destination);
  }
  timing.routes.compile(kExportRoute, ends, status);
}
}

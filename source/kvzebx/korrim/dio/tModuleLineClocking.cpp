/*
 * Sets up a module's FIFO and routes for a task whose lines are clocked. `compile` chooses by
 * direction and kind of module: an input gets the FIFO, and a parallel one also routes from the
 * sample clock; a parallel output gets routes from the chassis's FIFO to its lines; a serial
 * output gets the module's FIFO unless it regenerates onboard. Routes are numbered afresh at each
 * compile, and `mostRoutes` remembers how far earlier ones went, so that leftovers can be
 * released.
 */
#include "tModuleLineClocking.h"

#include "attributeAccess.h"
#include "digitalErrors.h"
#include "slotTerminals.h"
#include "tPlacedAdder.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVJWX100::kBehind, nKVJWX100::kInFront;

tModuleLineClocking::tModuleLineClocking(const tLineModule& module, tAttribute<u32>& fifoID, tStatus2& status) : module(module), fifoID(fifoID) {
  routes.initialize(&module.task, module.identity, status);
}

void tModuleLineClocking::compile(tModuleLineChannels channels, iTimingExpert& timing, u32 serialBitCount, tStatus2& status) {
  constexpr u32 kParallelBitCount = 8, kSerialInputBitCount = 32;
  const bool isOutput = channels.front()->isOutput();
  checkRate(isOutput, timing, status);
  if (status.isFatal()) return;

  routeCount = 0;
  if (!isOutput) {
    compileFIFO(false, module.isSerial() ? kSerialInputBitCount : kParallelBitCount, status);
    if (!module.isSerial())
      for (const char* signal : {"DIConvert", "ActionBitZero"})
        addRoute(module.nameChassisTerminal(nTerminals::kDISampleClock, status), module.nameSlotTerminal(signal, status), status);
  } else if (!module.isSerial()) {
    routeOutputLines(channels, status);
  } else if (readValue(static_cast<iChannelExpert&>(*channels.front()), kDigitalRegenerateOnboard, status) == 0) {
    compileFIFO(true, serialBitCount, status);
  }
  // After a compile with 8 routes, one with 4 releases numbers 4 to 7. This is done before the
  // operations of the routes are listed.
  for (u32 number = routeCount; number < mostRoutes; ++number) routes.release(number, status);
  addRouteOperations(status);
}

void tModuleLineClocking::checkRate(bool isOutput, iTimingExpert& timing, tStatus2& status) const {
  const f64 limit = isOutput ? module.getRecord().maximumOutputRate : module.getRecord().maximumInputRate;
  tAttribute<f64>* rate = needAttribute(timing, kSampleRate, status);
  // A negative limit means that there is none, and a rate equal to the limit passes.
  if (!rate || limit < 0 || rate->getValue(status) <= limit) return;
  if (isOutput) {
    tAttribute<u32>* allowsDefault = attributeOf(timing, kDefaultRateAllowed, status);
    if (!allowsDefault) return errorOf(kLineModuleFile, kStatusUnexpected).raise(status);
    // An output whose rate was left at its default gets no warning if the timing expert allows the
    // default.
    if (rate->getState() == nKVVIQ200::kStateDefault && allowsDefault->getValue(status) != 0) return;
  }
  errorOf(kLineModuleFile, kWarningRateAboveLimit).raise(status);
}

void tModuleLineClocking::compileFIFO(bool isOutput, u32 bitCount, tStatus2& status) {
  constexpr i32 kParallelTransfer = 1, kSerialTransfer = 2;
  tSettingsManager<nKVOVR100::tBRXCartridgeFIFOSettings>& fifo = module.processor.fifo;
  nKVOVR100::tBRXCartridgeFIFOSettings& settings = fifo.getSettings();
  settings.isOutput = isOutput;
  settings.transferKind = module.isSerial() ? kSerialTransfer : kParallelTransfer;
  settings.sampleWidth = static_cast<u8>(bitCount);
  // In whole bytes: 32 bits give 4, 8 bits give 1.
  settings.bytesPerScan = settings.sampleWidth / 8;
  // Only an input names the batch; an output has all ones in its place.
  settings.runtimeData.batchID = isOutput ? kAllOnes : module.processor.batch.getPrimitiveID();

  // Goes to the front of the commit list now; the routes are added later and so run before it.
  module.atCommit({{fifo, kControlCommit}}, status);
  module.operations.addPreStartControlOperation({fifo.getPrimitiveID(), kControlPreStart}, kBehind, status);
  module.operations.addPostStopControlOperation({fifo.getPrimitiveID(), kControlPostStop}, kBehind, status);
  pushValue(fifoID, fifo.getPrimitiveID(), status);
  fifo.commit(status, kUpdateFlagClear);
}

// The chassis's FIFO has a lane for each slot of a segment.
void tModuleLineClocking::routeOutputLines(tModuleLineChannels channels, tStatus2& status) {
  const u32 slotNumber = slotOf(module.identity.slotIndex, module.getChassis(), status).number;
  const auto nameTerminal = [&](const tWString& localName) {
    localName.checkAllocation(status);
    return module.nameChassisTerminal(localName, status);
  };
  const tCIWString lane = nameTerminal(formatWide("QRT5DigitalFifoLane%u", slotNumber - 1));
  // Slot 3 reads from lane 2, and each line gets a route of its own from that one source.
  for (const auto& channel : channels)
    for (const auto& line : channel->getLines())
      addRoute(lane, nameTerminal(formatWide("_slot%u/port0/line%u", slotNumber, line->getNumberInModule())), status);
}

void tModuleLineClocking::addRoute(const tCIWString& source, const tCIWString& destination, tStatus2& status) {
  routes.compile(routeCount++, {.source = source, .destinations = {destination}}, status);
  mostRoutes = std::max(mostRoutes, routeCount);
}

// Each route goes in front of the one before at commit, and behind it at uncommit.
void tModuleLineClocking::addRouteOperations(tStatus2& status) {
  tPlacedAdder inFront(module.operations, &nKVJWX100::iDigControlProviderExpert::addCommitControlOperation, kInFront);
  routes.addCommitControlOperations(inFront, status);
  // Collected in a list first, since the operations are added in the reverse of the order in which
  // the route set gives them.
  nKVVIQ200::tItemList<tControlOperation> backwards;
  routes.addUncommitControlOperations(backwards, status);
  for (std::size_t i = backwards.items.size(); i-- > 0;) module.operations.addUncommitControlOperation(backwards.items[i], kBehind, status);
}
}

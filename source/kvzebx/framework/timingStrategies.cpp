/*
 * Fills in values that depend on the device's choices and changes the update rate of a task while
 * it runs. The retrieval strategies ask the device which sync pulse or timing engine it took, then
 * turn the number into a full terminal name or store it as it is. The update rate strategy needs
 * `initialize` for its attributes and then `setRates` for its limits before it can commit a rate.
 */
#include "timingStrategies.h"
#include "attributeAccess.h"
#include "codeTable.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tControlTarget.h"
#include "tError.h"

namespace nKVHARLEK_1_0 {
constexpr i32 kErrorUpdateRateTooHigh = -200490;
constexpr const char *kSyncPulseFile = "source/kvzebx/tUnknownSyncPulseDeferredRoutingRetrievalStrategy",
                     *kTimingEngineFile = "source/kvzebx/tUnknownTimingEngineDeferredRoutingRetrievalStrategy",
                     *kUpdateRateFile = "source/kvzebx/tUpdateRateCommittalStrategy";

static void writeFullTerminal(const tCIWString& terminal, u32 segment, const tDeviceIdentity& device, iTerminalUtilities& terminals,
                              iAttribute& attribute, tStatus2& status) {
  auto* text = nKVVIQ200::castToAttribute<tCIWString>(&attribute, status);
  const tCIWString name = fullTerminal(terminals, device, segment, terminal, status);
  name.checkAllocation(status);
  if (!status.isFatal()) text->setCoercedValue(name, status);
}

void updateTimingTerminalAttribute(const tTimingTerminalSet& set, iAttribute* attribute, tStatus2& status) {
  if (status.isFatal() || !attribute) return;
  // An attribute that the set does not list is left as it is, without an error.
  const auto found = std::ranges::find(set.names, attribute->getID(), [](const tTimingTerminal& row) { return row.attribute.id; });
  if (found != set.names.end()) writeFullTerminal(found->terminal, set.segment, set.device, set.terminals, *attribute, status);
}
}

namespace nKVOVX100 {
// The choice can only be asked for once the task can perform control operations; before that the
// caller gets an error. The request code tells the two kinds of strategy apart, for the request
// and for the place named in the error.
void tDeferredRoutingRetrievalStrategy::retrieve(iAttribute& attribute, tStatus2& status) {
  if (status.isFatal()) return;
  const bool isSyncPulse = getRequestCode() == kWhichSyncPulse;
  if (!task->canPerformControlOperations(status))
    status.setCode(kErrorNotKnownBeforeReserve, "kvovru", isSyncPulse ? kSyncPulseFile : kTimingEngineFile, isSyncPulse ? 71 : 73);
  const u32 choice = tControlTarget(task, primitiveID).ask<u16>(getRequestCode(), std::tuple(), status);
  if (!status.isFatal()) writeChoice(choice, attribute, status);
}

void tDeferredRoutingRetrievalStrategy::writeTerminal(const tCIWString& terminal, iAttribute& attribute, tStatus2& status) {
  writeFullTerminal(terminal, segment, device, terminals, attribute, status);
}

void tUnknownSyncPulseDeferredRoutingRetrievalStrategy::writeChoice(u32 syncPulse, iAttribute& attribute, tStatus2& status) {
  if (attribute.getID() != kSyncPulseTerminal) status.setCode(kStatusUnexpected, "kvovru", kSyncPulseFile, 111);
  // Checked before the table is read: only 0 and 1 have a name, so an answer of 2 ends as an error
  // and not as a read past the end.
  if (syncPulse >= std::size(kSyncPulseTerminals)) status.setCode(kStatusUnexpected, "kvovru");
  if (!status.isFatal()) writeTerminal(kSyncPulseTerminals[syncPulse], attribute, status);
}

void tUnknownTimingEngineDeferredRoutingRetrievalStrategy::writeChoice(u32 engine, iAttribute& attribute, tStatus2& status) {
  // This attribute wants the engine's number itself; the others get the name of one of its
  // signals.
  if (attribute.getID() == kRequestedTimingEngine) {
    if (auto* number = nKVVIQ200::castToAttribute<u32>(&attribute, status)) number->setCoercedValue(engine, status);
    return;
  }
  // Two attributes share SampleClockTimebase: the terminal of the timebase and the source of the
  // sample clock, which is divided from it.
  static constexpr struct {
    u32 attributeID;
    const char* signal;
  } kSignals[] = {{kSampleClockTerminal, "SampleClock"},           {kSampleTimebaseTerminal, "SampleClockTimebase"},
                  {kSampleClockSource, "SampleClockTimebase"},     {kStartTriggerTerminal, "StartTrigger"},
                  {kReferenceTriggerTerminal, "ReferenceTrigger"}, {kPauseTriggerTerminal, "PauseTrigger"}};
  const auto* row = std::ranges::find(kSignals, attribute.getID(), [](const auto& one) { return one.attributeID; });
  if (row == std::end(kSignals)) status.setCode(kStatusUnexpected, "kvovru", kTimingEngineFile, 221);
  if (!status.isFatal()) writeTerminal(engineTerminal(engine, row->signal, status), attribute, status);
}

void tUpdateRateCommittalStrategy::initialize(iTaskFacade* newTask, u32 newPrimitiveID, tRequestCode newRequestCode, iAttributeProvider& timing,
                                              tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  primitiveID = newPrimitiveID;
  requestCode = newRequestCode;
  timebaseRate = needAttribute(timing, kSampleTimebaseRate, status);
  divisor = needAttribute(timing, kSampleTimebaseDivisor, status);
}

// The limits come from the timebase rate at this moment, so call it again when that rate changes.
// A timebase of 100 MHz with divisors from 50 to 1000000 and a highest rate of 1 MHz allows 100 Hz
// to 1 MHz, as the 2 MHz that divisor 50 would give is cut.
void tUpdateRateCommittalStrategy::setRates(f64 newCurrentRate, u32 smallestDivisor, u32 largestDivisor, f64 highestRate, tStatus2& status) {
  if (status.isFatal()) return;
  currentRate = newCurrentRate;
  const f64 rate = timebaseRate->getValue(status);
  if (!status.isFatal()) rateRange = {rate / largestDivisor, std::min(rate / smallestDivisor, highestRate)};
}

// Returns true where the new rate was not put into effect here: nothing runs yet, the rate is too
// high, the device did not take the divisor, or an error arose on the way. False means that the
// rate is in effect, or that there was nothing to handle, as with any attribute other than the
// sample rate.
bool tUpdateRateCommittalStrategy::commit(iAttribute& attribute, tStatus2& status) {
  if (status.isFatal() || attribute.getID() != kSampleRate) return false;
  auto* sampleRate = nKVVIQ200::castToAttribute<f64>(&attribute, status);
  if (!sampleRate) return false;
  if (!task->canPerformControlOperations(status)) return true;  // nothing runs yet: the next compile takes the rate
  f64 rate = sampleRate->getValue(status);
  const f64 timebase = timebaseRate->getValue(status);
  if (rate > rateRange.getMaximum(status)) {
    tError(kErrorUpdateRateTooHigh)
        .at(kUpdateRateFile, 130)
        .conflicting(*timebaseRate, kUsageValue)
        .value(rate, kUsageActualRate)
        .value(rateRange.minimum.value, kUsageRangeMinimum)
        .value(rateRange.maximum.value, kUsageRangeMaximum)
        .raise(status);
    return true;
  }
  // Unlike a rate that is too high, one that is too low is raised to the minimum with a warning,
  // and the commit goes on.
  if (rate < rateRange.getMinimum(status)) {
    rate = rateRange.minimum.value;
    status.setCode(kWarningRateBelowMinimum, "kvovru", kUpdateRateFile, 137);
  }
  // The device already runs at this rate, so it is not asked again. This also catches a rate just
  // raised to the minimum when the task runs at it.
  if (rate == currentRate) {
    sampleRate->setCoercedValue(currentRate, status);
    return status.isFatal();
  }
  // At 100 MHz a wanted 30 kHz needs 3333.3; divisor 3333 gives about 30003 Hz, and that is what
  // `currentRate` and the attribute then hold.
  const u32 newDivisor = roundToU32(timebase / rate);
  const bool isTaken = tControlTarget(task, primitiveID).ask<u32>(requestCode, std::tuple(newDivisor), status);
  divisor->setCoercedValue(newDivisor, status);  // not after an error: the rate then stays, too
  if (!isTaken) return true;
  // Changed only after the device took the divisor, so the comparison with the running rate stays
  // true after a refusal.
  currentRate = timebase / newDivisor;
  sampleRate->setCoercedValue(currentRate, status);
  return false;
}
}

/*
 * Compiles a task of digital lines by choosing how its samples travel and joining a matching
 * stream builder with the timing of its direction. `initialize` sets up the timing of both
 * directions on one device node, through which timing and streams exchange their values. `compile`
 * resets that node, chooses the access mode, exchanges the builder if the mode has changed, and
 * then compiles the buffered transfer, the immediate settings and the stream. Control operations
 * place those of the stream among the steps of the timing.
 */
#include "tQRT5CDIODeviceExpert.h"

#include "attributeHashes.h"
#include "attributeStates.h"
#include "tCDIOChannelGroup.h"
#include "tCDIOImmedDigSettingsBuilder.h"
#include "tDefault.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVVUX100::newInstanceAs;

namespace {
constexpr i32 kErrorSignalDoesNotFitTiming = -200987;
constexpr u32 kInputAttributes[] = {kOverwriteMode,          kInputBufferSize, kChangeDetectionOverflow, kInputWaitMode, kInputWaitTime,
                                    kInputOnboardBufferSize, kDevice8985};
constexpr u32 kOutputAttributes[] = {kRegenerationMode, kOutputBufferSize,        kOutputWaitMode,
                                     kOutputWaitTime,   kOutputOnboardBufferSize, kLargestLineCount};
}

tError tQRT5CDIODeviceExpert::refuse(i32 code, std::source_location where) {
  return errorOf("source/kvzebx/qrt5/cdio/tQRT5CDIODeviceExpert", code, where);
}

nKVJWX100::tDigDeviceCapabilities* tQRT5CDIODeviceExpert::_createDeviceCapabilities(tStatus2& status) {
  return newObject<tCDIODeviceCapabilities>(status);
}
nKVJWX100::tImmedDigSettingsBuilder* tQRT5CDIODeviceExpert::_createImmedDigSettingsBuilder(tStatus2& status) {
  return newObject<tCDIOImmedDigSettingsBuilder>(status);
}
nKVJWX100::tLineTree* tQRT5CDIODeviceExpert::_createLineTree(tStatus2& status) { return newObject<tCDIOLineTree>(status); }
nKVJWX100::tChannelGroup* tQRT5CDIODeviceExpert::_createChannelGroup(tStatus2& status) { return newObject<tCDIOChannelGroup>(status); }
// This expert and the stream builders below are made by class name. The strings must match the
// registered names, which the compiler cannot check.
nKVJWX100::tDigChannelExpert* tQRT5CDIODeviceExpert::_createChannelExpert(tStatus2& status) {
  return newInstanceAs<tCDIOChannelExpert>("nKVOVX100::tCDIOChannelExpert", status);
}
tCDIOStreamBuilder* tQRT5CDIODeviceExpert::_createInputStreamBuilder(tStatus2& status) {
  return newInstanceAs<tCDIOStreamBuilder>("nKVOVX100::tQRT5CDIOInputStreamSettingsBuilder", status);
}
tCDIOStreamBuilder* tQRT5CDIODeviceExpert::_createChangeDetectionStreamBuilder(tStatus2& status) {
  return newInstanceAs<tCDIOStreamBuilder>("nKVOVX100::tQRT5ProgIOChangeDetectionStreamSettingsBuilder", status);
}
tCDIOStreamBuilder* tQRT5CDIODeviceExpert::_createOutputStreamBuilder(tStatus2& status) {
  return newInstanceAs<tCDIOStreamBuilder>("nKVOVX100::tQRT5CDIOOutputStreamSettingsBuilder", status);
}

void tQRT5CDIODeviceExpert::initialize(iTaskFacade* newTask, IkojObjectEZPtr storedDevice, tStatus2& status) {
  tDigDeviceExpert::initialize(newTask, std::move(storedDevice), status);
  if (status.isFatal()) return;
  terminals = openTerminals(task, status);
  node = getCDIODeviceNode(*lineTree, status);
  // The object comes from `_createDeviceCapabilities`; the cast gives the timing experts its own
  // type.
  device = objectCast<tCDIODeviceCapabilities>(capabilities.get(), status);
  if (status.isFatal()) return;
  node->isSimulated = getDevice().isSimulated;

  attributes.initialize(task, kQRT5CDIODeviceExpertAttributeHash, status);
  // Both directions are registered, whichever the task will have, because no channel has settled
  // that yet. `queryDeviceAttributePtr` sorts them out later.
  for (tSide* side : {&input, &output}) attributes.add(std::tie(side->bufferSize, side->onboardBufferSize, side->waitMode, side->waitTime), status);
  attributes.add(std::tie(overwriteMode, regenerationMode, largestLineCount), status);
  const tProductDescriptor& product = *getDevice().product;
  applyDefaults(product, &tAttributeDefaults::deviceCDIO, attributes, status);
  // Checked before the timing experts are initialized, since they dereference the timebases
  // without a test of their own.
  if (!product.digital || product.digital->ports.empty() || !product.timebases || !product.chassis) refuse(kErrorProductNotInTable).raise(status);
  if (status.isFatal()) return;

  outputTiming.initialize(task, *terminals, *device, *node, status);
  inputTiming.initialize(task, *terminals, *device, *node, status);
}

void tQRT5CDIODeviceExpert::exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  attributes.exportAttributes(writer, status);
  tDigDeviceExpert::exportDeviceAttributes(writer, status);
}

tObject* tQRT5CDIODeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (wanted != nKVVUX100::classOf<iTimingExpert>()) return tDigDeviceExpert::queryExpertInterface(wanted, status);
  // The channels decide the direction, so without one there is no telling which of the two timing
  // experts to hand out.
  return status.isFatal() || channels.empty() ? nullptr : &getTiming();
}

iAttribute* tQRT5CDIODeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  if (channels.empty()) return nullptr;
  // The arrays differ in length, so one branch is made a span to give both a common type.
  const std::span<const u32> offered = getDirection() == kInput ? std::span<const u32>(kInputAttributes) : kOutputAttributes;
  // An attribute of the other direction is in the set too, but is not taken from there: the base
  // class decides about it as about any unlisted one.
  return std::ranges::count(offered, id) > 0 ? attributes.getAttributePtr(id, status) : tDigDeviceExpert::queryDeviceAttributePtr(id, status);
}

// Compilation

void tQRT5CDIODeviceExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  node->bufferSize = 0;        // unless a rule below gives the task a buffer
  node->sampleMode = kFinite;  // also on demand, whatever clock the task had before
  // What the user has set stays. Anything else returns to its default, because an earlier compile
  // may have coerced it to suit another mode.
  const auto takeBackChoice = [&](auto&... chosen) { ((isSet(chosen) || chosen.setCoercedValue(chosen.getDefaultValue(), status)), ...); };
  if (!channels.empty()) takeBackChoice(getSide().bufferSize, getSide().waitMode, overwriteMode);
  removeUnusedSubdevices(status);
  controlProviderHost->reset(status);
  // The reset comes directly before, so the expert has to register itself again at each compile.
  controlProviderHost->registerControlProvider(this, nKVJWX100::kBehind, nKVJWX100::kBehind, status);
  channelGroup->compile(status);

  const tAccessMode mode = chooseAccessMode(status);
  // A builder is kept as long as the mode stays the same, and is then only compiled again.
  if (mode != node->accessMode) changeStreamBuilder(mode, status);
  if (status.isFatal()) return;
  // Inputs are asked for a buffer and not for the mode: polled change detection is not on demand
  // either, but `chooseForChangeDetection` has already set it up without one.
  if (getDirection() == kInput ? node->transfers[kInput].isBuffered() : mode != tAccessMode::kOnDemand) {
    getDirection() == kInput ? setUpInput(status) : setUpOutput(status);
    getTiming().configureFilterLines(status);
  }

  channelGroup->setCoercedAndMarkVerified(status);
  _prepareImmedDigSettingsBuilder(status);
  _computeStreamByteOffsets(status);
  immediateBuilder->compile(status);
  // The stream comes last because a buffered one reads buffer size, block size and sample rate
  // from the node, which the timing has filled by now.
  streamBuilder->compile(status);
}

tAccessMode tQRT5CDIODeviceExpert::chooseAccessMode(tStatus2& status) {
  // Returning the present mode makes `compile` see no change and keep its builder.
  if (status.isFatal()) return node->accessMode;
  // The timing of inputs decides this for both directions. In a task of outputs it keeps its default.
  if (inputTiming.timingType.getValue(status) != kOnDemand && !device->isOnBus())
    for (tAgreedTransfer& transfer : node->transfers) transfer.mechanism.setUnlessChosen(kDMA);

  const i32 type = getTiming().timingType.getValue(status);
  if (type == kOnDemand) {
    setUpWithoutBuffer(status);
    return tAccessMode::kOnDemand;
  }
  // Off the bus DMA has been agreed above for both directions. On it the device proposes its
  // buffered mechanism, and a choice already made wins in either case.
  if (device->isOnBus()) getMechanism().setUnlessChosen(getBufferedMechanism());
  // Outputs with a clock always have a buffer; the signal and change detection concern inputs
  // alone.
  if (getDirection() == kOutput) return tAccessMode::kBuffered;
  checkSignal(type == kChangeDetection ? kChangeDetectionSignal : kSampleClockSignal, status);
  return type == kChangeDetection ? chooseForChangeDetection(status) : tAccessMode::kBuffered;
}

// An event that the user wants to hear of must be the one that takes the samples.
void tQRT5CDIODeviceExpert::checkSignal(i32 expectedKind, tStatus2& status) {
  // All ones stands for no signal. It is set first, so that neither an unset nor a refused signal
  // leaves the ID of an earlier compile.
  node->signalID = kAllOnes;
  if (!isSetByUser(inputTiming.signalKind)) return;
  const i32 kind = inputTiming.signalKind.getValue(status);
  if (kind == expectedKind)
    node->signalID = inputTiming.signalID.getValue(status);
  else
    refuse(kErrorSignalDoesNotFitTiming).allowed<i32>(kSignalKind, kind, {expectedKind}).raise(status);
}

tAccessMode tQRT5CDIODeviceExpert::chooseForChangeDetection(tStatus2& status) {
  selectChangeDetectionLines(status);
  if (status.isFatal()) return node->accessMode;
  node->sampleMode = inputTiming.sampleMode.getValue(status);
  tAgreedValue& mechanism = getMechanism();
  if (node->sampleMode != kSinglePoint) {
    agreeOnChangeTransfer(status);
  } else if (const tSubdeviceNode* port = findUnclockedPort()) {
    // The message names the port's first line, so `findUnclockedPort` must return a port that has
    // lines.
    refuse(kErrorAttributeNotSupported)
        .attribute(inputTiming.sampleMode)
        .value(getDevice().device, kUsageDevice)
        .value(port->getLines().begin()->second->getName(), kUsageLineName)
        .raise(status);
  } else {
    // Assigned directly and not through `setUnlessChosen`: single point takes DMA whatever was
    // agreed before.
    mechanism.value = kDMA;
  }

  if (node->transfers[kInput].isBuffered()) return tAccessMode::kBufferedChanges;
  // Without a buffer only polling is left. Any other mechanism is refused, and so is polling
  // together with a buffer size other than 0.
  if (mechanism.value != kPolled)
    refuse(kErrorUnsupportedValue).allowed<i32>(input.mechanismID, static_cast<i32>(mechanism.value), {kDMA}).raise(status);
  else if (input.bufferSize.getValue(status) != 0)
    raiseMechanismConflict(false, status);
  setUpWithoutBuffer(status);
  return tAccessMode::kPolledChanges;
}

// The old builder stays until the new one is ready for use.
void tQRT5CDIODeviceExpert::changeStreamBuilder(tAccessMode mode, tStatus2& status) {
  if (status.isFatal()) return;
  // A second view of the object that `builder` owns, null on demand, when the builder is not of
  // this type.
  tCDIOStreamBuilder* timed = nullptr;
  if (mode == tAccessMode::kPolledChanges)
    timed = _createChangeDetectionStreamBuilder(status);
  else if (mode != tAccessMode::kOnDemand)
    timed = getDirection() == kInput ? _createInputStreamBuilder(status) : _createOutputStreamBuilder(status);
  // Ownership is taken at once, so each early return below frees the new builder.
  std::unique_ptr<nKVJWX100::iDigStreamBuilder> builder(timed ? timed : _createStreamBuilder(status));
  if (status.isFatal()) return;

  // Must be set before `initialize`, which may need it in `setUp`.
  if (timed) timed->timingPrimitiveID = getTiming().getPrimitiveID();
  builder->initialize(task, controlProviderHost.get(), device, lineTree.get(), channelGroup.get(), status);
  // The old settings are taken back only after the new builder has been initialized. If that
  // fails, the old one stays in use with its settings.
  if (!status.isFatal()) streamBuilder->removeAllSettingsFromRuntime(status);
  if (status.isFatal()) return;
  // The assignment destroys the old builder, to which `timedBuilder` still points, so both change
  // together. The mode follows last: after an early return it is still the old one, and the next
  // compile tries the change again.
  streamBuilder = std::move(builder);
  timedBuilder = timed;
  node->accessMode = mode;
}

// Control operations

void tQRT5CDIODeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (status.isFatal()) return;
  tControlList list(adder, status);
  tCDIOTimingExpert& timing = getTiming();
  if (code == kControlStart) {
    // For inputs on the bus the stream starts before the timing's pre-start; in the other cases it
    // starts after it.
    if (getDirection() == kInput && device->isOnBus())
      list.add(timedBuilder, code).add(timing, kControlPreStart);
    else
      list.add(timing, kControlPreStart).add(timedBuilder, code);
    // Priming stands between the start of the stream and that of the timing, so that it is done
    // before the clock runs.
    addPrimingOperations(adder, status);
    list.add(timing, code);
  } else {
    // On demand `timedBuilder` is null and the timing stands alone.
    list.addNested(code, timedBuilder, timing);
    // The timing's post-stop belongs to the same stage, behind the stream's stop, just as its
    // pre-start is part of start above.
    if (code == kControlStop) list.add(timing, kControlPostStop);
  }
}
}

// Registers the class under its name, which is also how `newInstanceAs` finds the builders above.
KV_REGISTER_CLASS(nKVOVX100::tQRT5CDIODeviceExpert);

/*
 * Leads the analog inputs of a chassis through set-up and compile, and owns the settings that the
 * subsystem runs by. A compile collects the primitives of the modules, lets the digitizer merge
 * the channels into one scan, compiles the timing, then sizes the transfer and places the samples,
 * and commits last. The scan state passes from step to step, while the subsystem's record and bank
 * fill up along the way. Slow modules are set to their mode just before the commit.
 */
#include "tBRXChassisAIDeviceExpert.h"
#include "attributeHashes.h"
#include "engineRequests.h"
#include "numbers.h"
#include "runtimeNames.h"
#include "tBRXCartridgeAIDeviceExpert.h"
#include "tDefault.h"

namespace nKVOVX100 {
using enum nKVWAJ100::tControlCode;

void tBRXChassisAIDeviceExpert::setUp(tStatus2& status) {
  constexpr u64 kSmallestBuffer = 34;
  const tProductDescriptor& product = *identity.product;
  // Both tables are read through pointers later, chassis for the slow modules and analogInput a
  // few lines below, so a product without either ends here.
  if (!product.chassis || !product.analogInput) status.setCode(kErrorProductNotInTable, "kvovru");
  if (status.isFatal()) return;
  attributes.initialize(task, kBRXChassisAIDeviceExpertAttributeHash, status);
  for (auto& collector : collectors) collector.initialize(children, attributes, status);
  subsystem.initialize(task, identity.device, {.supervisor = product.analogInput->subsystemSupervisor}, status);
  auto& settings = subsystem.getSettings();
  setUpInput(subsystem, tInputSubsystemFields::of(settings, settings.subsystem.header), {kInputTransferMechanism, kSmallestBuffer}, status);
  applyDefaults(product, &tAttributeDefaults::deviceAI, attributes, status);
}

iChannelExpert* tBRXChassisAIDeviceExpert::makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                       iChannelExpert* parentChannel, tStatus2& status) {
  return digitizer.createChannel(task, name, place, parentChannel, status);
}

iAttribute* tBRXChassisAIDeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  // A status that a collector owns but finds unsupported comes back as null, and no error is set
  // here. Other attributes go on to the base class.
  for (const auto& collector : collectors)
    if (collector.owns(id) && !collector.supportsAttribute(id, status)) return nullptr;
  return tChassisInputDeviceExpert::queryDeviceAttributePtr(id, status);
}

void tBRXChassisAIDeviceExpert::analyzeChannels(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  digitizer.analyzeChannels(status);
}

void tBRXChassisAIDeviceExpert::compile(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  beginCompile(kAISubsystemKind, status);
  if (status.isFatal()) return;
  auto& record = subsystem.getSettings().subsystem;
  auto& bank = subsystem.getSettings().bank;
  bank.converterIDs = collectPrimitiveIDs(children, kADCSettingsID, status);
  bank.frontEndIDs = collectPrimitiveIDs(children, kFrontEndSettingsID, status);
  tScanTransfer scan = digitizer.computeScanState(record.scan.channels, status);
  // Set after the channels have joined, so it replaces whatever scan time they asked for. Outside
  // per-channel mode -1 takes its place, and takeScanValues treats that as a value.
  scan.scanTime.value = timing.isInPerChannelMode() ? computeScanTime(status) : -1.0;

  timing.compileTiming(status);
  record.slotMask = getChannelSlotMask(status);
  record.header.transfersScans = !timing.isInPerChannelMode();
  bank.transfersBeforeTiming = timing.transfersBeforeTiming(status);
  compileSamples(scan, status);
  applySlowModuleModes(status);
  commitSettings(status);
}

bool tBRXChassisAIDeviceExpert::hasOversamplingModule(tStatus2& status) {
  return std::ranges::any_of(children, [&](iDeviceExpert* child) {
    const auto* module = objectCast<tBRXCartridgeAIDeviceExpert>(child, status);
    return module && module->getCaps()->processor->highSpeedBus && module->getCaps()->analogInput->timing->oversampling;
  });
}

f64 tBRXChassisAIDeviceExpert::computeScanTime(tStatus2& status) {
  const auto forModulesWithChannels = [&](const auto& visit) {
    for (iDeviceExpert* child : children)
      if (auto* module = objectCast<tBRXCartridgeAIDeviceExpert>(child, status); module && module->getChannelCount() != 0) visit(*module);
  };
  // Each module's timing depends on the extremes over all modules, hence two passes. Modules with
  // 2, 0 and 8 channels give fewest 2 and most 8: the empty one is passed over, as it would pull
  // fewest down to 0. With no channels at all the sum stays 0.
  u32 fewest = kAllOnes, most = 0;
  forModulesWithChannels([&](const tBRXCartridgeAIDeviceExpert& module) {
    fewest = std::min(fewest, module.getChannelCount());
    most = std::max(most, module.getChannelCount());
  });
  f64 time = 0;
  const auto count = static_cast<u32>(channels.getAll().size());
  forModulesWithChannels([&](tBRXCartridgeAIDeviceExpert& module) { time += module.computeModuleScanTiming(count, fewest, most, status); });
  return time;
}

// The way of the samples, from the chassis's memory to their places in a frame.
void tBRXChassisAIDeviceExpert::compileSamples(tScanTransfer& scan, tStatus2& status) {
  constexpr u64 kSamplesInConverter = 4;  // that an oversampling converter still delivers after the last one
  const bool needsSpare = hasOversamplingModule(status) && timing.buffersPretriggerSamples(status);
  chooseTransfer(scan, needsSpare ? kSamplesInConverter : 0, status);
  const auto [sampleWidth, bytesPerScan] = digitizer.computeSampleLayout(status);
  // The order is fixed by what each step hands on: the layout gives the bytes per scan that the
  // transfer needs, and the transfer gives the stream ID that the channels are placed in.
  digitizer.placeChannels(compileTransfer(scan, bytesPerScan, sampleWidth, status), sampleWidth, status);
  if (status.isFatal()) return;
  const tInputBufferRecord& memory = *identity.product->analogInput->buffer;
  // Counts samples per channel, rounded down. A memory of 4096 with entries of 8, samples of 2 and
  // 4 channels gives (4096 + 8 - 2) / 2 = 2051, and 2051 / 4 = 512.
  transfer->onboardBufferSize.setCoercedValue((memory.size + memory.entrySize - sampleWidth) / sampleWidth / channels.getAll().size(), status);
}

// A slow module converts for each sample where it can keep up. Else it runs by itself, and its samples repeat.
void tBRXChassisAIDeviceExpert::applySlowModuleModes(tStatus2& status) {
  const f64k rate = timing.getSelectedRate(), timebaseRate = timing.getTimebaseRate();
  const f64 tolerance = timebaseRate.known ? 1 / (2 * timebaseRate.value) : kRateTolerance;
  bool hasSlowModule = false;
  for (iDeviceExpert* child : children) {
    auto* module = objectCast<iBRXSlowAIDeviceProxy>(queryInterface<iBRXSlowAIDeviceProxy>(*child, status), status);
    auto* moduleTiming = objectCast<iTimingExpert>(queryInterface<iTimingExpert>(*child, status), status);
    if (status.isFatal()) return;
    // A slow module without channels doesn't count. This pass writes the mode of every child,
    // false included, so a choice from an earlier compile doesn't linger.
    const bool isSlow = module->isSlowDevice() && readValue(*moduleTiming, kModuleChannelCount, status) != 0;
    hasSlowModule |= isSlow;
    module->setConvertsForEachSample(isSlow && timing.getTimingType() == kOnDemand, status);
  }
  if (!hasSlowModule || timing.getTimingType() != kSampleClock || !rate.known) return;

  for (iDeviceExpert* child : children) {
    auto* moduleTiming = queryInterface<iTimingExpert>(*child, status);
    auto* limit = moduleTiming ? attributeOf(*moduleTiming, kSlowRateLimit, status) : nullptr;
    auto* module = queryInterface<iBRXSlowAIDeviceProxy>(*child, status);
    if (!limit || !module) continue;
    // With a limit of 100, a rate of 50 turns conversion for each sample on. At 1000 the mode
    // stays false from the first pass, and the compile fails unless the chassis allows slow
    // modules. The tolerance keeps a rate that misses the limit by rounding alone on the allowed
    // side.
    if (tTolerantF64(rate.value, tolerance) <= limit->getValue(status))
      module->setConvertsForEachSample(true, status);
    else if (!identity.product->chassis->allowsSlowModules)
      status.setCode(kErrorUnsupportedValue, "kvovru");
  }
}

void tBRXChassisAIDeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tChassisInputDeviceExpert::addControlOperations(code, adder, status);
  if (code == kControlCommit) timing.addLastCommitOperation(adder, status);
}

void tBRXChassisAIDeviceExpert::addBeforeTimingStarts(tControlList& list) { list.add(subsystem, kControlBeforeTiming); }
}

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisAIDeviceExpert);

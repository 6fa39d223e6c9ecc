/*
 * Gathers the counter channels of a chassis and turns them into device settings at each compile.
 * Channels go into one of two lists by their physical name: counters, or the status channels of
 * modules. A compile checks the slots, collects the modules' settings, lists the counters,
 * compiles the timing and lays out the frame, whose order then gives the channels their byte
 * offsets in the stream. The counter records and the frame both follow the order of the counter
 * list, so the analysis that sorts it by slot has to come first.
 */
#include "tBRXChassisCIDeviceExpert.h"
#include "attributeHashes.h"
#include "counterCodes.h"
#include "tBRXCartridgeCITerminalSubExpert.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisCIDeviceExpert);

namespace nKVOVX100 {

void tBRXChassisCIDeviceExpert::setUp(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  const tInputRecord* input = product.analogInput;  // counters borrow its timing engine and its buffer
  // Later code uses these parts of the product without a check, such as the input's buffer in
  // `compile`, so a product that lacks one has to be refused before anything is initialized.
  if (!product.counters || !product.chassis || !product.timebases || !product.transfer || !input || !input->timing || !input->buffer)
    status.setCode(kStatusNotSupported, "kvovru");
  if (status.isFatal()) return;
  attributes.initialize(task, kBRXChassisCIDeviceExpertAttributeHash, status);
  subsystem.initialize(task, identity.device, {.supervisor = product.counters->subsystemSupervisor}, status);
  auto& settings = subsystem.getSettings();
  setUpInput(subsystem, tInputSubsystemFields::of(settings, settings.subsystem), {.mechanismID = kCounterTransferMechanism}, status);
  applyDefaults(product, &tAttributeDefaults::deviceCI, attributes, status);
}

iChannelExpert* tBRXChassisCIDeviceExpert::makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                       iChannelExpert* parentChannel, tStatus2& status) {
  const bool isStatus = getPhysicalName(place, status) == nTerminals::kCounterStatus;
  std::unique_ptr<tChassisInputChannelExpert> channel(newObject<tBRXChassisCIChannelExpert>(status));
  if (status.isFatal()) return nullptr;
  // A status channel too gets the first counter as its sibling, and null while there is no counter
  // yet.
  const tChassisInputChannelExpert* sibling = channels.getAll().empty() ? nullptr : channels.getAll().front().get();
  channel->open(task, parentChannel, sibling, name, place, *identity.product, status);
  return (isStatus ? statusChannels : channels).add(std::move(channel), name, status);
}

void tBRXChassisCIDeviceExpert::removeChannel(const tCIWString& name, tStatus2&) {
  // The name alone doesn't tell which list holds the channel, so both are asked.
  channels.remove(name);
  statusChannels.remove(name);
}

// Compiling.

void tBRXChassisCIDeviceExpert::compile(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  checkSlots(status);
  beginCompile(kCISubsystemKind, status);
  if (status.isFatal()) return;
  listModuleSettings(status);
  tScanTransfer scan = listCounters(status);
  timing.compileTiming(status);
  chooseTransfer(scan, 0, status);

  const tFrame frame = layOutFrame(status);
  const u32 streamID = compileTransfer(scan, static_cast<u32>(frame.size()) * kCounterSampleSize, kCounterSampleSize, status);
  for (u32 place = 0; place < frame.size(); ++place) frame[place]->placeInStream(streamID, place * kCounterSampleSize, status);
  // The buffer is shared out evenly among the counters: a size of 4096 with 8-byte samples and 4
  // counters gives 128 samples for each.
  transfer->onboardBufferSize.setCoercedValue(identity.product->analogInput->buffer->size / kCounterSampleSize / channels.getAll().size(), status);
  commitSettings(status);
}

// A channel that was made on the chassis itself has no module to tell it a slot, nor to count for it.
void tBRXChassisCIDeviceExpert::checkSlots(tStatus2& status) {
  for (const auto& channel : channels.getAll()) {
    const tNamingScope errorsNameTheChannel(channel->name, status);
    if (channel->slotNumber.getValue(status) == 0) status.setCode(kStatusUnexpected, "kvovru");
  }
}

void tBRXChassisCIDeviceExpert::listModuleSettings(tStatus2& status) {
  tVector<u32> ids = collectPrimitiveIDs(children, kCounterSettingsID, status);
  // `std::unique` only compares neighbours, so without the sort an ID that several children report
  // could stay in the list twice. After a fatal error the settings keep their former list.
  std::ranges::sort(ids);
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  if (!status.isFatal()) subsystem.getSettings().bank.frontEndIDs = std::move(ids);
}

// The chassis only learns in which slot each counter is; what it does is the module's business.
tScanTransfer tBRXChassisCIDeviceExpert::listCounters(tStatus2& status) {
  tScanTransfer scan;
  // The reference leads into the subsystem's settings, so the records are written in place.
  // Assigning an empty list first drops those of the previous compile.
  tVector<nKVOVR100::tCICounterRecord>& records = subsystem.getSettings().subsystem.list.counters = {};
  for (const auto& channel : channels.getAll()) {
    channel->joinScan(scan, status);
    nKVOVR100::tCICounterRecord record;
    record.isLast = channel == channels.getAll().back();
    // Channels number slots from 1 and the record from 0, so slot 3 becomes index 2. A slot of 0
    // would wrap around here; `checkSlots` reports it earlier.
    record.slotIndex = channel->slotNumber.getValue(status) - 1;
    record.resetSelect = 0;
    records.push_back(record);
  }
  records.checkAllocation(status);
  // Without a mechanism from the joined channels, the first one lends its values before the scan
  // goes to `chooseTransfer`. The cast holds because `makeChannel` fills the list with this class
  // alone.
  if (!scan.mechanism.value) static_cast<tBRXChassisCIChannelExpert&>(*channels.getAll().front()).lendTransferValues(scan, status);
  return scan;
}

// The counters are in the order of their slots by now. A module without counters sends nothing, not even its status.
auto tBRXChassisCIDeviceExpert::layOutFrame(tStatus2& status) -> tFrame {
  tFrame frame;
  const std::span counters = channels.getAll();
  for (std::size_t i = 0; i < counters.size(); ++i) {
    // Offsets in the stream are multiples of one fixed sample size, so a counter with another raw
    // format can't be placed.
    if (counters[i]->rawFormat.getValue(status) != kRawU64) status.setCode(kStatusNotSupported, "kvovru");
    frame.push_back(counters[i].get());
    const u32 slot = counters[i]->slotNumber.getValue(status);
    // Only the last counter of a slot goes on to the status channels. Counters in slots 2, 2 and 5
    // give the frame: both of slot 2, status of 2, counter of 5, status of 5. In an unsorted list
    // a status could appear twice.
    if (i + 1 < counters.size() && counters[i + 1]->slotNumber.getValue(status) == slot) continue;
    for (const auto& statusChannel : statusChannels.getAll())
      if (statusChannel->slotNumber.getValue(status) == slot) frame.push_back(statusChannel.get());
  }
  frame.checkAllocation(status);
  return frame;
}

// Running.

void tBRXChassisCIDeviceExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) {
  if (isCompiled()) tChassisInputDeviceExpert::addTerminals(adder, changed, status);
}

void tBRXChassisCIDeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (isCompiled()) tChassisInputDeviceExpert::addControlOperations(code, adder, status);
}
}

/*
 * Holds the lookups and list builders that the answer tables share. Channel helpers read the
 * product's channel lists, and the others turn flags into lists of attribute values through
 * `listOffered`. They keep no state.
 */
#include "attributeAnswers.h"
#include "capabilityLookups.h"
#include "errorCodes.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
// A product without channel records gives an empty span, so callers can loop without a test. The
// span is a view of the product's records, not a copy.
tChannelRecords listChannels(const tReflectedDevice& device, tChannelRecords tChannelTable::*list) {
  return fieldOf(device.product->channels, list).value_or(tChannelRecords());
}

bool hasUsage(tChannelRecords channels, tUsage usage) {
  return std::ranges::any_of(channels, [&](const tChannelRecord& channel) { return std::ranges::count(channel.usages, usage) > 0; });
}

const tChannelRecord* needChannel(const tReflectedDevice& device, std::initializer_list<tChannelRecords tChannelTable::*> lists,
                                  const tCIWString& name, tStatus2& status) {
  for (const auto list : lists)
    if (const tChannelRecord* channel = findNamedRecord(listChannels(device, list), name, status)) return channel;
  // Set after every list has failed. As an error counts as an answer, the caller sees this code.
  status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  return nullptr;
}

// Keeps the order of the choices, which thus fixes the order of the values in the answer.
tVector<i32> listOffered(std::initializer_list<tChoice> choices) {
  tVector<i32> values;
  for (const tChoice& choice : choices)
    if (choice.isOffered) values.push_back(choice.value);
  return values;
}

tVector<i32> listTerminalConfigurations(const tChannelRecord* channel) {
  const auto has = [&](tWiring wiring) { return channel && std::ranges::count(channel->wirings, wiring) > 0; };
  return listOffered({{has(tWiring::kReferenced), kReferenced},
                      {has(tWiring::kNonreferenced), kNonreferenced},
                      {has(tWiring::kDifferential), kDifferential},
                      {has(tWiring::kPseudodifferential), kPseudodifferential}});
}

tVector<i32> listTriggers(const tTriggerSupport& triggers) {
  return listOffered({{triggers.pause, kPauseTrigger}, {triggers.reference, kReferenceTriggerEvent}, {triggers.start, kStartTriggerEvent}});
}

tVector<i32> listSampleModes(bool hasSinglePoint) { return listOffered({{true, kFinite}, {true, kContinuous}, {hasSinglePoint, kSinglePoint}}); }

// Names the mechanism without telling whether the product offers it; callers pair it with their
// own flag. A missing transfer record means plain DMA.
i32 getDMAMechanism(const tReflectedDevice& device) {
  return device.product->transfer && device.product->transfer->connection == tConnection::kBus ? kNetworkDMA : kDMA;
}
}

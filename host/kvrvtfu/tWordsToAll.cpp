/*
 * Remembers which attribute values were set for the whole task and gives them to devices that join
 * later. `note` keeps one word for each pair of holder and ID, `noteLoaded` works the words out
 * again from the devices' saved attributes, and `repeat` imports them into a new device. A word
 * with an empty value marks an attribute that was set for single devices only: `repeat` passes
 * over it, and `noteLoaded` doesn't turn it into a value for all.
 */
#include "tWordsToAll.h"

#include <algorithm>
#include "kvviq/iTimingExpert.h"
#include "kvviq/tAttribute.h"
#include "tTaskChannels.h"

namespace nKVQYAI100 {
using nKVVIQ200::iTimingExpert;
using nKVVUX100::tTypedStream, nKVVUX100::tTypedValue;

namespace {
iTimingExpert* getTiming(iDeviceExpert& device, tStatus2& status) {
  return nKVVUX100::objectCast<iTimingExpert>(device.queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), status));
}

iAttribute* queryAttribute(iDeviceExpert& device, tAttributeHolder holder, u32 id, tStatus2& status) {  // null: it has none
  if (holder == kHeldByDevice) return device.queryDeviceAttributePtr(id, status);
  iTimingExpert* timing = getTiming(device, status);
  return timing ? timing->queryTimingAttributePtr(id, status) : nullptr;
}

// What is saved of an attribute begins with its ID, its state and a u16. No value holds a u16.
tVector<u32> listSavedAttributes(iDeviceExpert& device, tAttributeHolder holder, tStatus2& status) {
  constexpr std::size_t kFromIDToMark = 2;
  tTypedStream saved;
  if (holder == kHeldByDevice)
    device.exportDeviceAttributes(saved, status);
  else if (iTimingExpert* timing = getTiming(device, status))
    timing->exportTimingAttributes(saved, status);

  tVector<u32> ids;
  const tVector<tTypedValue>& values = saved.getValues();
  // With the values u32 7, a state and a u16, index 2 holds the mark and index 0 the ID, so 7 is
  // listed. Fewer than three values give no ID.
  for (std::size_t i = kFromIDToMark; i < values.size(); ++i)
    if (const u32* id = std::get_if<u32>(&values[i - kFromIDToMark]); id && std::holds_alternative<u16>(values[i])) ids.push_back(*id);
  checkAllocations(status, values, ids);
  return ids;
}
}

bool tWordsToAll::isNoted(tAttributeHolder holder, u32 id) const {
  return std::ranges::any_of(words, [&](const tWord& word) { return word.holder == holder && word.id == id; });
}

void tWordsToAll::note(tAttributeHolder holder, const iAttribute& attribute, bool isForAll, tStatus2& status) {
  tWord word{holder, attribute.getID(), {}};
  // A value for a single device doesn't displace what is noted already, so an earlier value for
  // the whole task goes on reaching new devices.
  if (status.isFatal() || (!isForAll && isNoted(holder, word.id))) return;
  if (isForAll) {
    attribute.exportUserDesiredValue(word.value, status);
    // Reads past the ID, so that `repeat` can import from where the stream then stands.
    word.value.readU32(status);
  }
  if (status.isFatal()) return;
  // The new word goes to the end: A=1, B=2, A=3 leaves B=2, A=3, and `repeat` follows that order.
  std::erase_if(words, [&](const tWord& earlier) { return earlier.holder == holder && earlier.id == word.id; });
  tryAllocating(status, [&] { words.push_back(std::move(word)); });
}

void tWordsToAll::forgetTakenBack(std::span<const tTaskDevice> devices) {
  // One outermost device on which the attribute isn't at its default is enough to keep a word.
  // Without outermost devices all words go.
  std::erase_if(words, [&](const tWord& word) {
    return std::ranges::none_of(devices, [&](const tTaskDevice& device) {
      tStatus2 lacking;
      iAttribute* found = device.parent ? nullptr : queryAttribute(*device.expert, word.holder, word.id, lacking);
      const auto* attribute = nKVVUX100::objectCast<nKVVIQ200::tAttributeBase>(found);
      return attribute && attribute->getState() != nKVVIQ200::kStateDefault;  // its expert may have put another value in the user's place
    });
  });
}

void tWordsToAll::noteLoaded(std::span<const tTaskDevice> devices, tStatus2& status) {
  const auto first = std::ranges::find(devices, nullptr, &tTaskDevice::parent);
  if (first == devices.end()) return;
  for (const tAttributeHolder holder : {kHeldByDevice, kHeldByTiming})
    for (const u32 id : listSavedAttributes(*first->expert, holder, status)) {
      tStatus2 ofModule;  // modules are saved with their device, which doesn't answer for them
      // Whatever is noted already stays as it is, the empty words included.
      const iAttribute* ofFirst = isNoted(holder, id) ? nullptr : queryAttribute(*first->expert, holder, id, ofModule);
      if (!ofFirst) continue;
      tTypedStream wanted;
      ofFirst->exportUserDesiredValue(wanted, status);
      // A device without the attribute doesn't object: 5, 5 and a device that lacks it count as
      // the same, while 5, 5 and 6 don't.
      const auto differs = [&](const tTaskDevice& device) {
        tStatus2 lacking;
        const iAttribute* attribute = device.parent ? nullptr : queryAttribute(*device.expert, holder, id, lacking);
        tTypedStream own;
        if (attribute) attribute->exportUserDesiredValue(own, status);
        return attribute && own.getValues() != wanted.getValues();
      };
      if (std::ranges::none_of(devices, differs)) note(holder, *ofFirst, true, status);
    }
}

void tWordsToAll::repeat(iDeviceExpert& joined, tStatus2& status) const {
  for (const tWord& word : words) {
    tStatus2 own;  // an attribute that a device lacks or refuses is no error here
    // Importing reads from the stream, so it works on a copy and the word can be repeated to the
    // next device.
    tTypedStream value = word.value;
    iAttribute* attribute = value.isAtEnd() ? nullptr : queryAttribute(joined, word.holder, word.id, own);
    if (attribute) attribute->importUserDesiredValue(value, own);
    if (own == kStatusNoMemory) status.merge(own);
  }
}
}

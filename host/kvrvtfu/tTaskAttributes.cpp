/*
 * Collects pointers to the attributes with one ID, asking the device experts anew at each call.
 * Both queries use isPicked to narrow the devices to those of the named channels. An expert
 * without the attribute is passed over, so an empty list without an error means that nobody
 * offered it.
 */
#include "tTaskAttributes.h"

namespace nKVQYAI100 {
// Null stands for the device of the channels without an expert of the library.
bool tTaskAttributes::isPicked(const iDeviceExpert* outermost, const tVector<tCIWString>& channelNames, tStatus2& status) const {
  // No names pick every device. Otherwise one match is enough: with channels on devices X and Y,
  // both X and Y are picked. An unknown name makes find set an error, and then nothing is picked.
  bool isNamed = channelNames.empty();
  for (const tCIWString& name : channelNames)
    if (const tTaskChannel* channel = channels.find(name, status)) isNamed |= channel->outermostDevice == outermost;
  return isNamed && !status.isFatal();
}

void tTaskAttributes::queryDevices(u32 id, const tVector<tCIWString>& channelNames, tVector<iAttribute*>& attributes, tStatus2& status) const {
  for (const tTaskDevice& device : channels.getDevices()) {
    // Modules have a parent and are skipped; their channels count for the outermost device above
    // them.
    if (device.parent || !isPicked(device.expert, channelNames, status)) continue;
    if (iAttribute* attribute = device.expert->queryDeviceAttributePtr(id, status)) attributes.push_back(attribute);
  }
  attributes.checkAllocation(status);
}

void tTaskAttributes::queryTiming(u32 id, const tVector<tCIWString>& channelNames, tVector<iAttribute*>& attributes, tStatus2& status) const {
  const auto addOf = [&](nKVVIQ200::iTimingExpert* timing) {
    if (iAttribute* attribute = timing ? timing->queryTimingAttributePtr(id, status) : nullptr) attributes.push_back(attribute);
  };
  using nKVTOQ100::iMultiDeviceTimingExpert;
  // The strategy speaks for the whole task, so it is not asked when channels are named. In that
  // case, or if it lacks the interface, the devices answer one by one.
  auto* whole =
      strategy.get() && channelNames.empty() ? strategy.get()->queryInterface(nKVVUX100::classOf<iMultiDeviceTimingExpert>(), status) : nullptr;
  if (auto* timing = nKVVUX100::objectCast<iMultiDeviceTimingExpert>(whole))
    timing->queryTimingAttributePtr(id, attributes, status);
  else
    for (const tTaskDevice& device : channels.getDevices())
      if (!device.parent && isPicked(device.expert, channelNames, status)) addOf(queryExpert<nKVVIQ200::iTimingExpert>(*device.expert, status));
  tPlainDevice& plain = channels.getPlainDevice();
  // The plain device is asked in addition to the strategy or the devices, but not while its frame
  // is empty.
  if (plain.getFrameSize() > 0 && isPicked(nullptr, channelNames, status)) addOf(&plain);
  attributes.checkAllocation(status);
}
}

/*
 * Makes the channels of an analog output device by looking up the physical channel in the
 * product's table. The lookup runs twice: createChannel() does it first, so that an unknown name
 * or a taken output is reported before the base class is called, and makeChannel() repeats it to
 * hand the record's positive input to makeOutput() as the index.
 */
#include "tOutputDeviceExpert.h"
#include "capabilityLookups.h"

namespace nKVOVX100 {
const tChannelRecord* tOutputDeviceExpert::findOutput(const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status) const {
  if (status.isFatal()) return nullptr;
  const tVector<tCIWString>& names = place.getPhysicalChannelNameVtrRef();
  const std::u16string_view name = names.empty() ? std::u16string_view() : std::u16string_view(names.front());
  const tChannelTable* table = identity.product->channels;
  // A product without a channel table ends in the same error as a name that its table lacks.
  const tChannelRecord* output = table ? findNamedRecord(table->analogOutputs, name, status) : nullptr;
  if (!output) tError(kErrorPhysicalChannelUnknown).value(identity.device, kUsageDevice).value(name, kUsagePhysicalChannel).raise(status);
  return output;
}

iChannelExpert* tOutputDeviceExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                                   tStatus2& status) {
  const tChannelRecord* output = findOutput(place.getPhysicalChannelConfigurationRef(), status);
  if (!output) return nullptr;
  checkIsFree(name, *output, status);
  if (getRecord().refusesChannels) status.setCode(kStatusNotSupported, "kvovru");
  return tDeviceExpert::createChannel(name, place, status);
}

iChannelExpert* tOutputDeviceExpert::makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                 iChannelExpert* parentChannel, tStatus2& status) {
  const tChannelRecord* output = findOutput(place, status);
  iChannelExpert* channel =
      output ? makeOutput(name, place.getPhysicalChannelNameVtrRef().front(), output->positiveInput, parentChannel, status) : nullptr;
  // The parent may have its channel already when makeOutput() gives none, so that one is taken
  // back. This uses a status of its own because the caller's may hold the error.
  if (channel || !parentChannel) return channel;
  tLocalStatus own(status);  // the parent's half has no slot by itself
  parent->disableChannel(name, own);
  return nullptr;
}

void tOutputDeviceExpert::disableChannel(const tCIWString& name, tStatus2& status) {
  if (hasChannel(name)) tDeviceExpert::disableChannel(name, status);
}
}

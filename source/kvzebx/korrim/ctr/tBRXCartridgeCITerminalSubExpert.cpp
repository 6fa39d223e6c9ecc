/*
 * Finds out which physical channel of the product a configuration names, takes the number from the
 * end of such a name, and registers the attributes that hold the channel and its usage.
 */
#include "tBRXCartridgeCITerminalSubExpert.h"
#include "capabilityLookups.h"
#include "errorCodes.h"
#include "tError.h"

namespace nKVOVX100 {
const tCIWString& getPhysicalName(const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status) {
  // Static, because the function returns a reference that must outlive the call even when there is
  // no name.
  static const tCIWString kNoName;
  const tVector<tCIWString>& names = place.getPhysicalChannelNameVtrRef();
  names.checkAllocation(status);
  if (names.empty()) status.setCode(kErrorPhysicalChannelUnknown, "kvovru");
  return names.empty() ? kNoName : names[0];
}

u32 getCounterOrLineNumber(std::u16string_view name, tStatus2& status) {
  // In "ctr12" the last character that isn't a digit is at 2, so "12" is read. An empty name has
  // none either and fails like "12" alone.
  const std::size_t lastOther = name.find_last_not_of(u"0123456789");
  if (lastOther == name.npos) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return 0;
  u64 number = 0;
  // Limiting at each digit also keeps the u64 from overflowing, however long the number is.
  for (const char16_t digit : name.substr(lastOther + 1)) number = std::min<u64>(number * 10 + (digit - u'0'), kAllOnes);
  return static_cast<u32>(number);
}

void tBRXCartridgeCITerminalSubExpert::initialize(const tProductDescriptor& module, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                  tZEBAttributeMap& attributes, tStatus2& status) {
  attributes.add(std::tie(physicalChannel, usage), status);
  physicalName = getPhysicalName(place, status);
  physicalName.checkAllocation(status);
  physicalChannel.setAllValues(place.isEndpoint() ? place.getEndpointDeviceName() + u"/" + physicalName : tCIWString(), status);
  if (status.isFatal()) return;
  if (module.channels) record = findNamedRecord(module.channels->counters, physicalName, status);
  if (!record)
    tError(kErrorPhysicalChannelUnknown).value(place.getEndpointDeviceName(), kUsageDevice).value(physicalName, kUsagePhysicalChannel).raise(status);
}
}

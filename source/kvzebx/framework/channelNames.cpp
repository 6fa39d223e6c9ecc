/*
 * Splits channel names into device and channel, checks each half, and puts a channel's name on
 * another device. Splitting comes first, since the other functions take the halves. A product is
 * searched by the channel half alone, while terminal utilities settle which device a name means.
 */
#include "channelNames.h"
#include "capabilityLookups.h"
#include "nString.h"

namespace nKVHARLEK_1_0 {
tChannelName splitNameAtFirstSlash(const tCIWString& name) {
  const std::size_t slash = name.find(u'/');
  if (slash == tCIWString::npos) return {name, std::nullopt};
  // "Dev1/ai0" has its slash at 4 and gives "ai0" and "Dev1"; a name with a slash in front would
  // get an empty device.
  return {name.substr(slash + 1), name.substr(0, slash)};
}

bool isProductChannelName(const tChannelName& name, const tProductDescriptor& product, tStatus2& status) {
  if (!product.channels) return false;
  const tChannelTable& table = *product.channels;
  const std::span<const tChannelRecord> lists[] = {table.analogInputs, table.moreAnalogInputs, table.coldJunctions, table.analogOutputs,
                                                   table.lines,        table.counters};
  return std::ranges::any_of(lists, [&](const auto& list) { return findNamedRecord(list, name.channel, status); });
}

bool nameResolvesToDevice(const tChannelName& name, const tGUID& device, nKVDUZ220::iTerminalUtilities& terminals, tStatus2& status) {
  // Without a device half the name fits whichever device is asked about.
  if (!name.device) return true;
  tGUID owner;
  tNString localName;
  terminals.resolveTerminal(tCIWString(u"/") + *name.device + u"/" + name.channel, device, owner, localName, status);
  return owner == device;
}

tCIWString buildNameOnDevice(const tChannelName& name, const tGUID& device, nKVDUZ220::iTerminalUtilities& terminals, tStatus2& status) {
  tNString channel;
  tCIWString qualified;
  convertToNarrowString(name.channel, channel, status);
  terminals.qualifyTerminal(device, channel, qualified, status);
  qualified.checkAllocation(status);
  // An empty name must become an error first, as it has no slash to drop.
  if (qualified.empty()) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? tCIWString() : qualified.substr(1);  // without the slash in front
}
}

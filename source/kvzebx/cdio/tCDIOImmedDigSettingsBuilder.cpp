/*
 * Fits the base builder's settings for a port to the access mode in the device node, and returns
 * the name of the port's lane.
 */
#include "tCDIOImmedDigSettingsBuilder.h"

#include "runtimeNames.h"

namespace nKVOVX100 {
tNString tCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(nKVJWR110::tImmedDigSettings* settings, tSubdeviceNode* subdevice,
                                                                        tGUID device, tNString& name, u32& flag, tStatus2& status) {
  constexpr u32 kBesideInputStream = 6, kBesideOutputStream = 7;
  tImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(settings, subdevice, device, name, flag, status);
  const tCDIODeviceNode* node = getCDIODeviceNode(*lineTree, status);
  if (!node) return {};

  const u32 port = subdevice->getSubdeviceNumber();
  // Polled changes get an identifier of their own kind, numbered by port. The two buffered modes
  // change only the access kind, by stream direction, and on-demand access changes neither.
  if (node->accessMode == tAccessMode::kPolledChanges)
    settings->identifier = nKVWAJ100::tGeneralIdentifier(device, kLatchingLinesKind, static_cast<i32>(port), status);
  else if (node->accessMode != tAccessMode::kOnDemand)
    settings->accessKind = streamDirection == 0 ? kBesideInputStream : kBesideOutputStream;

  const auto* lanes = objectCast<tCDIODeviceCapabilities>(capabilities, status);
  return lanes ? lanes->getLaneName(port, status) : tNString();
}
}

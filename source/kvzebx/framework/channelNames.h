/*
 * Takes channel names apart at their first slash, so that the halves can be tested against a
 * product or a device, or the channel half named anew on a device that replaces the old one.
 */
#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "tProductDescriptor.h"

namespace nKVHARLEK_1_0 {
struct tChannelName {  // of "Dev1/ai0"
  tCIWString channel;
  std::optional<tCIWString> device;
};
tChannelName splitNameAtFirstSlash(const tCIWString& name);
bool isProductChannelName(const tChannelName& name, const tProductDescriptor& product, tStatus2& status);  // only the channel counts
bool nameResolvesToDevice(const tChannelName& name, const tGUID& device, nKVDUZ220::iTerminalUtilities& terminals, tStatus2& status);
tCIWString buildNameOnDevice(const tChannelName& name, const tGUID& device, nKVDUZ220::iTerminalUtilities& terminals,
                             tStatus2& status);  // "Dev1/ai0"
}

#pragma once
#include "lineModel.h"

// Where the lines of a chassis's modules lie: in which port, and where in a sample. Arithmetic for the chassis's device expert.
namespace nKVOVX100 {
struct tLinePlace {
  u32 port, line;
};

// A clock puts out the lines of parallel modules from the chassis's own ports, two for each segment. These lead there from the port of
// a slot, and back. Without a fitting table of ports: -50150.
tLinePlace placeOnChassisPort(const tCDIODeviceCapabilities& chassis, tLinePlace inSlot, tStatus2& status);
tLinePlace placeOnSlotPort(const tCDIODeviceCapabilities& chassis, tLinePlace onChassis, tStatus2& status);

// Gives the lines of parallel modules their places in the DMA samples of a chassis with two segments, each of which begins a new word.
void layOutSegments(const tCDIODeviceCapabilities& chassis, const nKVJWX100::tLineTree& lines, tCDIODeviceNode& node);
}

#pragma once
#include "slotTerminals.h"

namespace nKVHARLEK_1_0 {
// The timebase of oversampling converters is too fast for ordinary lines. It travels by twins of the terminals, whose names end in "HF".
enum class tOversampleTaker { kInputModule, kInputChassis };  // each has rules of its own

struct tOversampleRoute {
  tOversampleTaker taker;
  const tDeviceIdentity& device;  // the module or chassis that takes the timebase
  iSettingsHost& host;
  iTerminalUtilities& terminals;
  i32 syncRole = kNotSynchronized;
  u32 sourceAttribute = kSampleTimebaseSource;  // named when the source is refused
};

// Renames the ends of a timebase's route, `source` being a full name. True: the destination is the fast twin.
// -200077: the source is a signal of another chassis, or of a module without the reference clock that the taker needs.
// Its product is unknown: -201088 for a module, -223747 for a chassis.
bool useFastTerminals(const tOversampleRoute& route, tCIWString& source, tCIWString& destination, tStatus2& status);
}

#pragma once
#include "slotTerminals.h"

namespace nKVHARLEK_1_0 {
// The timebase of oversampling converters is too fast for ordinary lines. It travels by twins of the terminals, whose names end in "HF".
enum class tOversampleTaker { kInputModule, kInputChassis, kOutputModule, kOutputChassis };  // each has rules of its own

struct tOversampleRoute {
  tOversampleTaker taker;
  const tDeviceIdentity& device;  // the module or chassis that takes the timebase
  iSettingsHost& host;
  iTerminalUtilities& terminals;
  i32 syncRole = kNotSynchronized;
  u32 sourceAttribute = kSampleTimebaseSource;  // named when the source is refused
};

// Renames the ends of a timebase's route, `source` being a full name. True: the destination is the fast twin.
// -200077: the source is a signal of another chassis, or of a module without the reference clock that an input module needs; an output
// module refuses nothing. The source's product is unknown: -201088 for an input module, else -223747.
bool useFastTerminals(const tOversampleRoute& route, tCIWString& source, tCIWString& destination, tStatus2& status);
}

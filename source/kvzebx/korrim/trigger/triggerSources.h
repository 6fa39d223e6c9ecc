#pragma once
#include "expertInterfaces.h"

// Which module of a task has the channel that an analog trigger watches. Modules are their timing experts; null ones are passed over.
namespace nKVOVX100 {
const tInputRecord* findAnalogInputRecord(iTimingExpert* module);                              // null: it has no analog inputs
iBRXCartridgeAnalogTriggerSubExpert* findComparator(iTimingExpert* module, tStatus2& status);  // null without an error: it has none

// The comparator of the first module that has the source. Null: an error; where that lists valid sources, they are those of all modules.
iBRXCartridgeAnalogTriggerSubExpert* findCartridgeAnalogTriggerSubExpert(const tVector<iTimingExpert*>& modules, const tAttribute<tCIWString>& source,
                                                                         tStatus2& status);

void refuseTriggerSource(u32 sourceAttributeID, const tCIWString& source, tStatus2& status);  // -200265, with an empty list of valid ones
}

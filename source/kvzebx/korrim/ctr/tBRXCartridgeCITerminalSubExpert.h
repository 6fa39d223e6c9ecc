#pragma once
#include "tProductDescriptor.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
// The name that a device's share of a counter channel has; none: "" and -200170.
const tCIWString& getPhysicalName(const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status);
// The decimal digits that end the name. Nothing but digits: -50150. Unlike `getTrailingNumber` it gives 0 for none, as a status channel
// needs, and a number that is too large doesn't wrap around to that of a real counter.
u32 getCounterOrLineNumber(std::u16string_view name, tStatus2& status);

// A member of a module's counter channel: which counter of the module the channel is, and what it measures.
class tBRXCartridgeCITerminalSubExpert {
 public:
  // Before the defaults are applied. The product has no such counter: -200170.
  void initialize(const tProductDescriptor& module, const nKVVIQ200::tPhysicalChannelConfiguration& place, tZEBAttributeMap& attributes,
                  tStatus2& status);
  const tCIWString& getPhysicalChannelName() const { return physicalName; }  // "ctr0"
  bool isStatusChannel() const { return record && record->isStatus; }

  nKVVIQ200::tAttributeEnum<tUsageTypeCI> usage{kCounterUsage};

 private:
  tAttribute<tCIWString> physicalChannel{kPhysicalChannel};  // with its device, where the user has named the module
  tCIWString physicalName;
  const tChannelRecord* record = nullptr;
};
}

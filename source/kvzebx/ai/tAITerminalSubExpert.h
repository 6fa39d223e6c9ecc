#pragma once
#include "channelOptions.h"

namespace nKVOVX100 {
// Knows where a channel's signal enters its module and what kind of signal it is: the other sub-experts start from what it tells.
class tAITerminalSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, const tProductDescriptor& newProduct, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                  tStatus2& status);

  const tCIWString& getPhysicalName() const { return physicalName; }  // "ai0"
  const tChannelRecord* findTerminalRecord(tStatus2& status) const;   // the module has no such channel: null and -200170
  tMeasurementClass getMeasurementClass() const;
  tUsage getMeasurementTableIndex(tStatus2& status) const;
  tMeasurement getMeasurement(tStatus2& status) const;
  tWiring getWiring(tStatus2& status);
  tMultiplexerCodes getMultiplexerCodes(tStatus2& status);  // of the internal channel, if one is selected

  // All channels of a scan select the same internal channel. `ofScan` is empty before the first, and then has a copy of its value.
  void verify(std::optional<tCIWString>& ofScan, tStatus2& status);
  void buildChannelSettings(tStatus2& status);  // before the codes are read

  tAttribute<tCIWString> internalChannel{kInternalChannel};
  tAttribute<i32> usageType{kInputUsage};

 private:
  u32 getNegativeInput(const tChannelRecord& channel, tStatus2& status);

  const tProductDescriptor* product = nullptr;
  const tChannelRecord* record = nullptr;
  tCIWString physicalName, endpointDevice;
  tAttribute<i32> configuration{kTerminalConfiguration};
  tAttribute<tCIWString> endpoint{kPhysicalChannel};
};
}

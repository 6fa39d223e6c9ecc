#pragma once
#include "tBRXCartridgeDIOChannelExpert.h"

namespace nKVOVX100 {
using tModuleLineChannels = std::span<const std::unique_ptr<tBRXCartridgeDIOChannelExpert>>;

// The three ways in which a module keeps short pulses off its lines: a width for each line, a filter of the whole module beside it, and
// the line filter that the chassis has for the module's slot. Channels ask for them; the module's device expert owns this, which makes
// them agree and turns times into counts.
class tModuleLineFilters {
 public:
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, tStatus2& status);
  bool hasLineFilter() const { return lineFilter.getPrimitiveID() != kAllOnes; }
  bool hasFiltersPerLine() const { return getRecord().filter && getRecord().filter->isPerLine; }

  void analyze(tModuleLineChannels channels, tAttribute<i32>& timingType, tStatus2& status);  // each channel, then its filters
  void compile(const tLineModule& parts, tStatus2& status);
  void sendLineCounts(tModuleLineChannels channels, u32 primitiveID, tStatus2& status);  // to the running module

  // For the chassis, whose immediate settings carry them.
  tAttribute<u32> moduleFilterCount{kModuleFilterCount};  // 0: off
  tAttribute<tVector<u32>> lineCounts{kLineFilterCounts};

 private:
  using tChannel = tBRXCartridgeDIOChannelExpert;
  struct tFilter {  // as the first channel asks for it
    u32 enable = 0;
    f64 interval = 0;  // s
    u32 count = 0;
  };

  const tDigitalRecord& getRecord() const { return *module->product->digital; }
  tVector<u32> makeLineCounts(tStatus2& status) const;
  void countLines(tChannel& channel, tVector<u32>& counts, tStatus2& status) const;
  void analyzeModuleFilter(tChannel& channel, bool isFirst, tFilter& filter, tStatus2& status) const;
  void analyzeLineFilter(tChannel& channel, bool isFirst, tAttribute<i32>& timingType, tStatus2& status);
  void checkAgreement(const tFilter& filter, const tAttribute<u32>& enable, const tAttribute<f64>& interval, tStatus2& status) const;
  void refuse(i32 code, u32 attributeID, tStatus2& status) const;

  iTaskFacade* task = nullptr;
  const tDeviceIdentity* module = nullptr;
  tFilter slotFilter;
  tSettingsManager<nKVOVR100::tBRXCartridgeLineFilterSettings> lineFilter;
};
}

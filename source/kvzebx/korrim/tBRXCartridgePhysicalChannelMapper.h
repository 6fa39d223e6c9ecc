#pragma once
#include "kvzodcf/tZODConfiguration.h"
#include "tDeviceIdentity.h"
#include "tPhysicalChannelSupplier.h"

namespace nKVOVX100 {
// Tells the host, while it makes a channel of a module, whose experts take part: those of the chassis, of the module, of its accessory.
// The digital experts look up lines here.
class tBRXCartridgePhysicalChannelMapper : public nKVZODCF100::iParentPhysicalChannelMapper {
 public:
  void getChildPhysicalChannels(nKVZODCF100::tZODConfiguration& configuration, const nKVZODCF100::tPhysicalChannelRecord& channel,
                                tVector<nKVZODCF100::tPhysicalChannelRecord>& records, tStatus2& status) override;

  // All of these take names in any letter case, and give null and -200170 for one that they don't find.
  static const tChannelRecord* findModuleChannelDescriptor(const tProductDescriptor& module, const tProductDescriptor& chassis,
                                                           const tCIWString& name, tStatus2& status);
  static const tChannelRecord* findSegmentDependentRecord(const tProductDescriptor& module, const tProductDescriptor& chassis, const tCIWString& name,
                                                          tStatus2& status);
  // A line or port by its name, or by "line3": the fourth single line, counted across all ports.
  static const tChannelRecord* findLineRecord(const tProductDescriptor& product, const tCIWString& name, tStatus2& status);
  // The way back from a line of a chassis: the slot whose module has it, and its name there, like "port0/line3".
  static void getPortLineName(const tProductDescriptor& chassis, const tCIWString& name, tCIWString& moduleLine, u32& slotIndex, tStatus2& status);
};

// Tells the host which channels a module has in its slot. Single lines are also called "line0" and "PFI0", and so on.
class tBRXCartridgePhysicalChannelSupplier : public tPhysicalChannelSupplier {
 public:
  void getPhysicalChannels(const tGUID& device, tInfos& channels, nKVZODCF100::tZODConfiguration& configuration, tStatus2& status) override;

 protected:
  void addCounterChannels(const tGUID& device, tInfos& channels, tStatus2& status) override;
  void addAliases(const tChannelRecord& line, tVector<tCIWString>& aliases, tStatus2& status) override;

 private:
  tDeviceIdentity module;
  u32 lineAliasCounter = 0;
};
}

#pragma once
#include "kvzodcf/tZODConfiguration.h"
#include "tProductDescriptor.h"

namespace nKVOVX100 {
// Tells the host which channels a device has, from the product table, before any expert is made.
class tPhysicalChannelSupplier : public nKVZODCF100::iPhysicalChannelSupplier {
 public:
  using tInfos = tVector<nKVZODCF100::tPhysicalChannelInfo>;
  void getPhysicalChannels(const tGUID& device, tInfos& channels, nKVZODCF100::tZODConfiguration& configuration, tStatus2& status) override;

 protected:
  void addPhysicalChannels(std::span<const tChannelRecord> records, const tGUID& device, tInfos& channels, tStatus2& status);
  virtual void addCounterChannels(const tGUID& device, tInfos& channels, tStatus2& status);
  virtual void addAliases(const tChannelRecord& /*line*/, tVector<tCIWString>& /*aliases*/, tStatus2&) {}  // other names of a line or port

  const tProductDescriptor* product = nullptr;  // of the latest device; null: unknown

 private:
  void addPhysicalChannelInfo(const tChannelRecord& record, const tGUID& device, tInfos& channels, tStatus2& status);
};

// Also gives each line a second name: "line0", "line1" and so on across all ports.
class tZEBPhysicalChannelSupplier : public tPhysicalChannelSupplier {
 public:
  void getPhysicalChannels(const tGUID& device, tInfos& channels, nKVZODCF100::tZODConfiguration& configuration, tStatus2& status) override;

 protected:
  void addAliases(const tChannelRecord& line, tVector<tCIWString>& aliases, tStatus2& status) override;

 private:
  u32 lineCounter = 0;
};
}

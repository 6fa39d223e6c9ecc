#pragma once
#include "kvzodcf/tZODConfiguration.h"
#include "names.h"

namespace nKVOVX100 {
using nKVZODCF100::tPhysicalChannelRecord;
using tPhysicalChannelRecords = tVector<tPhysicalChannelRecord>;

// Tells the host which accessory experts stand behind an analog input: the channel itself, then a record for each of them.
class tChildAccessoriesPhysicalChannelMapper : public nKVZODCF100::iParentPhysicalChannelMapper {
 public:
  void getChildPhysicalChannels(nKVZODCF100::tZODConfiguration& configuration, const tPhysicalChannelRecord& parent, tPhysicalChannelRecords& records,
                                tStatus2& status) override;
};

void validateChannelRecord(const tPhysicalChannelRecord& record, tStatus2& status);  // -50352 when a part of it could not be allocated
// Position 0: behind all others.
void addChannelRecord(tPhysicalChannelRecords& records, const tPhysicalChannelRecord& record, std::size_t position, tStatus2& status);
// The parent's first channel, as a channel of `device` that `expert` serves.
void addChildRecord(tPhysicalChannelRecords& records, const tGUID& device, const tPhysicalChannelRecord& parent, const char* expert,
                    std::size_t position, tStatus2& status);
}

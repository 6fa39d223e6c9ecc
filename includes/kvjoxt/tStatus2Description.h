#pragma once
#include <memory>
#include "kvjoxt/iReportable.h"

namespace nKVJOXT100 {
enum tReportUsage : u32 {  // what an item means
  kUsageChannelName = 0,
  kUsageDevice = 1,  // GUID, or the device's or module's name
  kUsageSourceTerminal = 5,
  kUsageAllowedValues = 19,
  kUsageConflictingValue = 25,  // value of the property before it
  kUsagePhysicalChannel = 30,   // also a line name
  kUsageNewChannel = 31,        // also a header
  kUsageRequestedValue = 36,
  kUsageOutputMinimum = 37,
  kUsageOutputMaximum = 38,
  kUsageValidSources = 42,
  kUsageProperty = 43,
  kUsageCount = 45,
  kUsageNamedChannel = 69,
  kUsageActualRate = 81,
  kUsageValue = 83,  // value of the listed property before it
  kUsageSecondValue = 84,
  kUsageMinimumSamples = 85,
  kUsageHeader = 86,  // also a second property ID
  kUsageBufferSize = 100,
  kUsageLineName = 108,  // also a physical channel name
  kUsageMaximum = 115,
  kUsageMinimum = 116,
  kUsageChangeDetectionProperty = 122,
  kUsageContextChannels = 133,
  kUsageNumber = 136,
  kUsageFIFOSize = 141,
  kUsageScaleName = 145,
  kUsageSecondChannel = 148,
  kUsageScaledMinimum = 152,
  kUsageScaledMaximum = 153,   // also a maximum sample count
  kUsageListedProperty = 166,  // property ID of a property and value pair
  kUsageSupportedValues = 171,
  kUsageRangeMinimum = 179,
  kUsageRangeMaximum = 180,
  kUsageOutputValue = 195,
  kUsageValidValues = 197,
  kUsageTimeout = 200,
  kUsageMaximumPosttrigger = 205,
  kUsageEnumValue = 282,
  kUsageSlotNumber = 288,  // counted from 1
  kUsageGroup = 304,       // header of a property and value pair
  kUsageServiceText = 311,
  kUsagePointCount = 404,
  kUsagePointsPerChannel = 405,
  kUsageSeveralChannels = 408,  // names joined by commas
  kUsageNewline = 0xFFFFFFFF    // entry made by addNewline
};

// What a status carries beside its code, as those see it who only copy, send or print it.
class iStatus2Description : public virtual nKVVUX100::iCloneableExternalizable {
 public:
  virtual void toString(char* buffer, std::size_t size) const = 0;  // cut to the size, always terminated
};

// The details of an error: items in the order in which they were added, each with a usage that tells what it means. As text: "43=property 4932,
// 36=12.5, 115=10".
class tStatus2Description : public iStatus2Description {
 public:
  tStatus2Description() = default;
  tStatus2Description(const tStatus2Description& other);
  tStatus2Description& operator=(const tStatus2Description& other);

  void addReportItem(u32 usage, const iReportable& value, i32& status);  // copies the value
  void addHeader(u32 usage, i32& status);                                // an entry without a value
  void addNewline(i32& status);
  bool findMatchingUsageType(u32 usage, u32& index, i32& status, u32 startIndex = 0) const;  // first at or after the start
  void replaceReportItemAtIndex(u32 index, u32 usage, const iReportable& value, i32& status);
  bool hasReportItem(u32 usage) const;
  u32 getReportItemCount() const;  // all entries, headers and new lines too
  u32 getReportItemUsage(u32 index) const;
  const iReportable* getReportItem(u32 index) const;  // null for a header or a new line

  void toString(char* buffer, std::size_t size) const override;
  tNString toText() const;  // the same, whole
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

 private:
  struct tEntry {
    u32 usage = 0;
    std::unique_ptr<iReportable> value;
  };
  tVector<tEntry> entries;
};
}

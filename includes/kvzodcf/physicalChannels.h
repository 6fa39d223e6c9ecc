#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVZODCF100 {
class tZODConfiguration;

class tPhysicalChannelInfo {  // what a supplier tells of one physical channel
 public:
  explicit tPhysicalChannelInfo(nKVJOXT100::tStatus2&) {}
  void setName(const tCIWString& value, nKVJOXT100::tStatus2& status) { set(name, value, status); }
  void setExpert(const tNString& className, nKVJOXT100::tStatus2& status) { set(expert, className, status); }
  void setSupportedTerminalConfigurationTypes(const tVector<i32>& values, nKVJOXT100::tStatus2& status) {
    set(terminalConfigurations, values, status);
  }
  void setUsageTypes(const tVector<i32>& values, nKVJOXT100::tStatus2& status) { set(usageTypes, values, status); }
  void setExpansionList(const tVector<tCIWString>& names, nKVJOXT100::tStatus2& status) { set(expansionList, names, status); }
  void setAliases(const tVector<tCIWString>& names, nKVJOXT100::tStatus2& status) { set(aliases, names, status); }
  const tCIWString& getName() const { return name; }
  const tNString& getExpert() const { return expert; }
  const tVector<i32>& getSupportedTerminalConfigurationTypes() const { return terminalConfigurations; }
  const tVector<i32>& getUsageTypes() const { return usageTypes; }
  const tVector<tCIWString>& getExpansionList() const { return expansionList; }
  const tVector<tCIWString>& getAliases() const { return aliases; }

  nKVVUX100::tGUID device;
  u32 value = 0;         // the descriptor's info value
  u32 channelClass = 0;  // 0 for users, 1 cold junction, 2 internal channel of a bank
  u32 isLine = 0;        // 1: a single digital line
  u32 firstPortValue = 0;
  u32 secondPortValue = 0;
  u32 reserved[4] = {};
  u32 lineCount = 0;

 private:
  template <class T>
  static void set(T& member, const T& value, nKVJOXT100::tStatus2& status) {
    if (status.isFatal()) return;
    member = value;
    member.checkAllocation(status);
  }
  tCIWString name;
  tNString expert;
  tVector<i32> terminalConfigurations;
  tVector<i32> usageTypes;
  tVector<tCIWString> expansionList;
  tVector<tCIWString> aliases;
};

struct tPhysicalChannelRecord {  // channels of one device, and the expert that serves them
  nKVVUX100::tGUID device;
  tVector<tCIWString> channelNames;  // without the device's name: "ai0"
  tNString expertClassName;
};

// Names between commas and ranges, one by one: "Dev1/ai0:2, ai7" is Dev1/ai0, Dev1/ai1, Dev1/ai2, Dev1/ai7. Replaces the list.
// Names of one device come without it: "port0/line1, ai7".
void expandChannelNames(const tWString& text, bool haveDevices, tVector<tCIWString>& names, nKVJOXT100::tStatus2& status);

// Lists a device's channels. The host creates it by the name in the device's class, asks once and deletes it.
class iPhysicalChannelSupplier : public virtual nKVVUX100::tObject {
 public:
  virtual void getPhysicalChannels(const nKVVUX100::tGUID& device, tVector<tPhysicalChannelInfo>& channels, tZODConfiguration& configuration,
                                   nKVJOXT100::tStatus2& status) = 0;  // appends
};
// Tells which devices and experts serve a channel, the outermost first: for a bank's "ai0" the chassis, the bank, then accessories. Created, asked
// and deleted like a supplier.
class iParentPhysicalChannelMapper : public virtual nKVVUX100::tObject {
 public:
  virtual void getChildPhysicalChannels(tZODConfiguration& configuration, const tPhysicalChannelRecord& record,
                                        tVector<tPhysicalChannelRecord>& records, nKVJOXT100::tStatus2& status) = 0;  // appends
};
}

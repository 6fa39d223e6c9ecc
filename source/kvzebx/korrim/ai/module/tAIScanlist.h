#pragma once
#include "channels.h"
#include "tBRXCartridgeAIChannelExpert.h"

namespace nKVOVX100 {
// The channels of one module in scan order. The digitizer owns it; the clocks read and write the timing mode of the converter through it,
// which all channels have in common. Without channels the queries give 0.
class tAIScanlist : public tModuleChannelList<tBRXCartridgeAIChannelExpert> {
 public:
  enum tValueKind { kRequested, kCoerced };

  bool isEmpty() const { return getAll().empty(); }
  u32 getCount() const { return static_cast<u32>(getAll().size()); }  // a module has a few inputs, and each only once
  // It speaks for all: the first that isn't hidden, else the first. None: -200478.
  tBRXCartridgeAIChannelExpert* getFirstChannel(tStatus2& status) const;

  // Of a custom mode that the table lacks: -223749. A module without a table has no code.
  u32 getADCTimingCode(const tConversionModes* table, tValueKind kind, tStatus2& status) const;
  u32 getCustomADCTimingIndex(tValueKind kind, tStatus2& status) const;  // from 1
  bool isADCTimingModeSet(tStatus2& status) const;                       // by the user
  bool isADCTimingModeNonDefault(tStatus2& status) const;                // by anybody
  // Both write the coerced values of all channels. `mode` is a record of the table.
  void setADCTimingMode(u32 code, u32 index, tStatus2& status);
  void setADCTimingMode(const tConversionModes& table, const tConversionMode& mode, tStatus2& status);

 private:
  template <class K>
  tAttribute<tValueOf<K>>* findCommonAttribute(tAttributeKey<K> key, tStatus2& status) const;
};
}

#pragma once
#include <variant>
#include "lineModel.h"

// The nine attributes by which channels choose how their samples travel. Each channel has all; their group makes them agree.
namespace nKVOVX100 {
struct tTransferAttributeRow {
  u32 id;
  tDirection direction;
  tAgreedValue tAgreedTransfer::*agreed;
  i64 withoutChannel = 0;  // of a bulk count the product tells it

  constexpr bool isEnumeration() const { return agreed == &tAgreedTransfer::mechanism || agreed == &tAgreedTransfer::condition; }
  constexpr bool needsBus() const { return agreed == &tAgreedTransfer::bulkCount || agreed == &tAgreedTransfer::bulkSize; }
};

inline constexpr i64 kDefaultBulkTransferSize = 32768;
inline constexpr tTransferAttributeRow kTransferAttributes[] = {  // in the order of exports and error reports
    {kDigitalInputTransferMechanism, kInput, &tAgreedTransfer::mechanism, kPolled},
    {kDigitalInputTransferCondition, kInput, &tAgreedTransfer::condition, kInputWithBlock},
    {kDigitalInputBulkTransferCount, kInput, &tAgreedTransfer::bulkCount},
    {kDigitalInputBulkTransferSize, kInput, &tAgreedTransfer::bulkSize, kDefaultBulkTransferSize},
    {kDigitalOutputTransferMechanism, kOutput, &tAgreedTransfer::mechanism, kPolled},
    {kDigitalOutputTransferCondition, kOutput, &tAgreedTransfer::condition, kOutputWhenIdle},
    {kDigitalOutputBulkTransferCount, kOutput, &tAgreedTransfer::bulkCount},
    {kDigitalOutputBulkTransferSize, kOutput, &tAgreedTransfer::bulkSize, kDefaultBulkTransferSize},
    {kDigitalRegenerateOnboard, kOutput, &tAgreedTransfer::usesOnboardMemory}};

// One of the nine, of whichever type. The group asks it for the channel's wish and gives it the value that all agreed on.
class tTransferAttribute {
 public:
  void initialize(const tTransferAttributeRow& newRow, iTaskFacade* task);
  const tTransferAttributeRow& getRow() const { return *row; }
  nKVVIQ200::tAttributeBase& get();
  const nKVVIQ200::tAttributeBase& get() const { return const_cast<tTransferAttribute*>(this)->get(); }

  // What the channel asks for: the value that was set, or else the default. Never what an earlier verification has made of it.
  tAgreedValue getWish() const;
  void takeAgreedValue(const tCDIODeviceNode& node, tStatus2& status);  // and counts as verified

 private:
  const tTransferAttributeRow* row = nullptr;
  std::variant<tAttribute<u32>, tAttribute<i32>> attribute;
};
}

#pragma once
#include "kvqyel/expressions.h"
#include "tChannelExpert.h"
#include "tDeviceIdentity.h"
#include "tTransferAttribute.h"

namespace nKVOVX100 {
// The chassis's side of one analog output: how its codes travel, and their place in the stream. The chassis's device expert makes it;
// its child is the module's expert of the same channel, which tells it slot, format and converter.
class tBRXChassisAOChannelExpert : public tChannelExpert, public virtual nKVQYEL200::iOutputProviderExpert {
 public:
  struct tSetUp {
    iTaskFacade* task;
    iChannelExpert* parent;
    const tProductDescriptor& chassis;
    const tBRXChassisAOChannelExpert* first;  // of the task; null: this one
    u32 index;                                // on its module
  };
  tBRXChassisAOChannelExpert() = default;
  tBRXChassisAOChannelExpert(const tCIWString& name, const tSetUp& setUp, tStatus2& status);

  iAttribute* queryChannelAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { attributes.exportAttributes(writer, status); }
  nKVQYEL200::iOutputExpression* getScaledOutputExpression(u32& changed, tStatus2& status) override;

  u32 getSlotIndex() const { return slotNumber.getCoercedValue() - 1; }  // over the whole chassis; all ones before the module's analysis
  u32 getKey() const;                                                    // slot and index, as the settings name a channel

  tTransferAttribute<i32> mechanism{kOutputTransferMechanism}, condition{kOutputTransferCondition};
  tTransferAttribute<u32> bulkSize{kOutputBulkTransferSize}, bulkCount{kOutputBulkTransferCount}, regeneratesOnboard{kRegenerateOnboard};
  tAttribute<u32> option{kOutputOption};
  tAttribute<i32> timingMode{kOutputTimingMode};

  // Written by the module's expert
  tAttribute<u32> slotNumber{kSlotNumber}, converterID{kDACSettingsID}, isOrderedByIndex{kOrderByIndex};
  tAttribute<i32> rawFormat{kOutputRawFormat};

  nKVQYEL200::tOutputDataSpecification placeInStream;  // the transfer fills it

 private:
  nKVVIQ200::tAttributeEnum<tChannelType> type{kChannelType};
  tAttribute<tCIWString> channel6438{kChannel6438};
  nKVVIQ200::tAttributeEnum<tSyncUnlockBehavior> syncUnlockBehavior{kSyncUnlockBehavior};
  u32 index = 0;
  bool isOnBus = false;
};
}

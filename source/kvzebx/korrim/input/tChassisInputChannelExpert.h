#pragma once
#include "kvqyel/expressions.h"
#include "tChannelExpert.h"
#include "tDeviceIdentity.h"
#include "tTransferAttribute.h"

namespace nKVOVX100 {
struct tScanTransfer {  // how the samples of a scan travel: what all channels that count in it must agree on
  tShared<i32> mechanism, condition;
  tShared<u32> bulkSize, bulkCount;
  bool isMechanismSet = false, isBulkSizeSet = false, isBulkCountSet = false;  // on any channel

  // Only analog inputs have these.
  tShared<f64> scanTime;
  tShared<u32> conditionValue, transfer8972;
  bool isConditionValueSet = false;
};

struct tInputTransferKeys {  // analog and counter channels call the same things apart
  tAttributeKey<tDataTransferActiveTransferMode> mechanism;
  tAttributeKey<tInputDataTransferCondition> condition;
  tAttributeKey<u32> bulkSize, bulkCount;
  tAttributeKey<i32> rawFormat;
};
inline constexpr tInputTransferKeys kAnalogTransferKeys{kInputTransferMechanism, kInputTransferCondition, kInputBulkTransferSize,
                                                        kInputBulkTransferCount, kInputRawFormat};
inline constexpr tInputTransferKeys kCounterTransferKeys{kCounterTransferMechanism, kCounterTransferCondition, kCounterBulkTransferSize,
                                                         kCounterBulkTransferCount, kCounterRawSize};

// The chassis's share of an analog or counter input channel: how its samples travel, and where they lie in the stream. The chassis's
// device expert owns it; the module's channel expert is its child, and fills in the slot and the raw format.
class tChassisInputChannelExpert : public tChannelExpert, public virtual nKVQYEL200::iInputProviderExpert {
 public:
  explicit tChassisInputChannelExpert(const tInputTransferKeys& keys);

  // After the constructor. `sibling`: a channel of the same scan, whose transfer it takes over; null: it is the first.
  void open(iTaskFacade* newTask, iChannelExpert* newParent, const tChassisInputChannelExpert* sibling, const tCIWString& newName,
            const nKVVIQ200::tPhysicalChannelConfiguration& place, const tProductDescriptor& chassis, tStatus2& status);

  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  using tChannelExpert::queryChannelAttributePtr;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  nKVQYEL200::iInputExpression* getInputExpression(u32& changed, tStatus2& status) override;

  // Before a compile, for all channels of a device.
  static void takeBackTransferChoices(const tChannelList<tChassisInputChannelExpert>& channels, tStatus2& status);

  // The steps of a compile, in their order. Errors name the channel.
  void joinScan(tScanTransfer& scan, tStatus2& status);                      // -200106: it differs from those before it
  virtual void takeScanValues(const tScanTransfer& scan, tStatus2& status);  // as the transfer has settled them
  void placeInStream(u32 streamID, u32 byteOffset, tStatus2& status);

  tCIWString physicalChannel;  // of the chassis, such as "_ai0"
  tAttribute<i32> rawFormat;
  nKVVIQ200::tAttributeEnum<tInputDataTransferCondition> transferCondition;
  tAttribute<u32> slotNumber{kSlotNumber}, countsInScan{kCountsInScan};
  tAttribute<f64> conversionOffset{kConversionOffset};

 protected:
  virtual const iAttributeHash& getKeys() const = 0;
  virtual void setUp(tStatus2& status) = 0;  // adds its own attributes, and applies the defaults
  virtual bool hides(u32 id) const;          // an attribute of its own that this chassis has no use for
  virtual void compareWithScan(tScanTransfer& scan, tStatus2& status);
  void compareMechanism(tScanTransfer& scan, tStatus2& status);
  void compareConditionAndBulk(tScanTransfer& scan, tStatus2& status);

  const tProductDescriptor* product = nullptr;

 private:
  tTransferAttribute<i32> mechanism;
  tTransferAttribute<u32> bulkSize, bulkCount;
  tAttribute<tCIWString> channel6438{kChannel6438};
  nKVVIQ200::tAttributeEnum<tChannelType> channelType{kChannelType};
  nKVVIQ200::tAttributeEnum<tSyncUnlockBehavior> syncUnlockBehavior{kSyncUnlockBehavior};
  nKVQYEL200::tInputDataSpecification inputData;
  bool hasInputDataChanged = true;
};

using tChassisInputChannels = tChannelList<tChassisInputChannelExpert>;
}

/*
 * Holds the chassis's attributes for one analog output channel and answers queries for them. The
 * constructor registers the attributes, applies the product's defaults and then lets later
 * channels inherit transfer choices from the task's first. The module's expert fills in slot,
 * format and converter afterwards, and only then do getSlotIndex and getKey give usable results.
 */
#include "tBRXChassisAOChannelExpert.h"
#include "attributeHashes.h"
#include "outputModes.h"
#include "outputSettings.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisAOChannelExpert);

namespace nKVOVX100 {

tBRXChassisAOChannelExpert::tBRXChassisAOChannelExpert(const tCIWString& name, const tSetUp& setUp, tStatus2& status)
    : tChannelExpert(name, setUp.task, setUp.parent, status), index(setUp.index), isOnBus(setUp.chassis.transfer->connection == tConnection::kBus) {
  const bool keepsTime = setUp.chassis.chassis->timeSync;
  attributes.initialize(task, kBRXChassisAOChannelExpertAttributeHash, status);
  attributes.add(std::tie(converterID, rawFormat, regeneratesOnboard, type, mechanism, condition, bulkSize, bulkCount, option, channel6438,
                          timingMode, isOrderedByIndex, slotNumber),
                 status);
  // Registered only where the chassis keeps synchronized time.
  if (keepsTime) attributes.addAttribute(syncUnlockBehavior, status);
  applyDefaults(setUp.chassis, &tAttributeDefaults::channelAO, attributes, status);

  // What experts tell each other is no product's choice.
  static constexpr tDefault kNotToldYet[] = {
      {kDACSettingsID, kAllOnes}, {kOutputRawFormat}, {kOutputTimingMode, kSoftwareTimed}, {kOrderByIndex}, {kSlotNumber}};
  // Applied after the product's defaults, so these starting values have the last word.
  applyDefaults(kNotToldYet, attributes, status);

  if (setUp.first) {
    // Two loops, because the members are of two types, i32 and u32, and one list of member
    // pointers cannot mix them.
    for (const auto member : {&tBRXChassisAOChannelExpert::mechanism, &tBRXChassisAOChannelExpert::condition})
      (this->*member).inherit(setUp.first->*member, status);
    for (const auto member :
         {&tBRXChassisAOChannelExpert::bulkSize, &tBRXChassisAOChannelExpert::bulkCount, &tBRXChassisAOChannelExpert::regeneratesOnboard})
      (this->*member).inherit(setUp.first->*member, status);
  }
  if (keepsTime && task->isRemote(status)) syncUnlockBehavior.setCoercedValue(kIgnoreSync, status);  // no monitor runs on another host
}

iAttribute* tBRXChassisAOChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  // Off a bus, the two bulk attributes are not answered here but passed to the parent channel, if
  // there is one.
  if (isOnBus || (id != kOutputBulkTransferSize && id != kOutputBulkTransferCount)) return tChannelExpert::queryChannelAttributePtr(id, status);
  return parent && !status.isFatal() ? parent->queryChannelAttributePtr(id, status) : nullptr;
}

tObject* tBRXChassisAOChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  return !status.isFatal() && wanted == nKVVUX100::classOf<nKVQYEL200::iOutputProviderExpert>() ? this : nullptr;
}

nKVQYEL200::iOutputExpression* tBRXChassisAOChannelExpert::getScaledOutputExpression(u32& changed, tStatus2&) {
  // Reports a change on every call, so callers get no hint that the expression stayed the same.
  changed = 1;
  return &placeInStream;
}

u32 tBRXChassisAOChannelExpert::getKey() const { return nKVOVR100::outputChannelAddress(getSlotIndex(), index); }
}

#pragma once
#include <algorithm>
#include "kvqyai/attributes.h"
#include "kvqyts/tGenericStatusDescription.h"
#include "kvviq/tAttribute.h"

namespace nKVQYAI100 {
// Sets and reads attributes of a task as its user would. An empty channel list means all channels, or all devices with those that join later.

template <class T>
bool setUserValue(iAttribute* attribute, const T& value, tStatus2& status) {  // true: the task must be verified again
  auto* typed = nKVVIQ200::castToAttribute<T>(attribute, status);
  if (!typed) return false;
  if (typed->getCommittalStrategy()) return typed->setAndCommit(nKVVIQ200::kStateUser, value, status);
  if (typed->isUserValue(value)) return false;
  const bool isSet = typed->getState() == nKVVIQ200::kStateUser && typed->getRequestedValue() == value;  // a strategy has chosen it
  return isSet ? typed->confirm() : typed->setAndCommit(nKVVIQ200::kStateUser, value, status);
}

// For a value that needs no verify at once: a committal strategy has given it to the devices, but no compile has seen it.
template <class T>
void noteCommittedValue(tTask* task, iAttribute* attribute, tStatus2& status) {
  if (auto* typed = nKVVIQ200::castToAttribute<T>(attribute, status); typed && typed->getCommittalStrategy())
    setAttributeStateCommitted(task, status);
}

inline void checkAttributeList(const tVector<iAttribute*>& attributes, i32 line, tStatus2& status) {
  if (attributes.allocationFailed()) status.setCode(kStatusNoMemory, "kvovru", "includes/kvqyai/genericAttributes", line);
}

// Names the attribute's channel in the status's error, unless that names a channel or device already.
inline void addChannelContext(tTask* task, const tVector<tCIWString>& channels, u32 id, const iAttribute* attribute, tStatus2& status) {
  tWString name;
  tVector<iAttribute*> own;
  for (std::size_t i = 0; std::find(own.begin(), own.end(), attribute) == own.end(); ++i) {  // a channel may have none of it, or one for each line
    tStatus2 lookUp;                                                                         // the error matters more than its context
    name.clear();
    getChannelAttributeErrorContext(task, channels, i, name, lookUp);
    if (name.empty() || lookUp.isFatal()) return;
    getChannelAttributeList(task, id, {name}, own, lookUp);
  }
  if (!status.getDescription()) status.setDescription(nKVQYTS100::tGenericStatusDescription());
  nKVJOXT100::tStatus2Description* description = status.getDescription();
  if (!description || description->hasReportItem(nKVJOXT100::kUsageChannelName) || description->hasReportItem(nKVJOXT100::kUsageDevice)) return;
  i32 itemStatus = 0;
  description->addReportItem(nKVJOXT100::kUsageChannelName, nKVJOXT100::tIntrinsicTypeReportable<tWString>(name, itemStatus), itemStatus);
}

template <class T>
void setTaskChannelAttribute(tTask* task, const tVector<tCIWString>& channels, u32 id, const std::type_identity_t<T>& value, tStatus2& status) {
  tVector<iAttribute*> attributes;
  getChannelAttributeList(task, id, channels, attributes, status);
  checkAttributeList(attributes, 449, status);
  if (status.isFatal()) return;
  tStatus2 transaction = status;
  beginAttributeTransaction(task, id, transaction);
  status.merge(transaction);
  bool hasChanged = false;
  for (std::size_t i = 0; i < attributes.size() && !status.isFatal(); ++i) {
    const bool needsVerify = setUserValue<T>(attributes[i], value, status);
    hasChanged |= needsVerify;
    if (!needsVerify) noteCommittedValue<T>(task, attributes[i], status);
    if (status.isFatal()) addChannelContext(task, channels, id, attributes[i], status);
  }
  if (hasChanged) {  // also when a later channel failed
    nKVJOXT100::tLocalStatus own(status);
    setAttributeStateNotVerified(task, own);
  }
  endAttributeTransaction(task, id, transaction);
  status.merge(transaction);
}

template <class T>
void setUserValues(tTask* task, const tVector<iAttribute*>& attributes, const T& value, tStatus2& status) {
  for (std::size_t i = 0; i < attributes.size() && !status.isFatal(); ++i) {
    if (setUserValue<T>(attributes[i], value, status))
      setAttributeStateNotVerified(task, status);
    else
      noteCommittedValue<T>(task, attributes[i], status);
  }
}

template <class T>
void setTaskTimingAttribute(tTask* task, const tVector<tCIWString>& channels, u32 id, const std::type_identity_t<T>& value, tStatus2& status) {
  tVector<iAttribute*> attributes;
  getTimingAttributePtrList(task, channels, id, attributes, status);
  checkAttributeList(attributes, 1732, status);
  setUserValues<T>(task, attributes, value, status);
  noteUserValue(task, channels, kHeldByTiming, attributes, status);
}

template <class T>
void setTaskDeviceAttribute(tTask* task, const tVector<tCIWString>& channels, u32 id, const std::type_identity_t<T>& value, tStatus2& status) {
  tVector<iAttribute*> attributes;
  getDeviceAttributeList(task, id, channels, attributes, status);
  setUserValues<T>(task, attributes, value, status);
  noteUserValue(task, channels, kHeldByDevice, attributes, status);
}

// The value that all of the attributes have. If they differ, the error tells by its code how `channels` picked them.
template <class T>
void getCommonValue(const tVector<iAttribute*>& attributes, const tVector<tCIWString>& channels, T& value, tStatus2& status) {
  constexpr i32 kDifferInList = -200657, kDifferInTask = -200658, kDifferInChannel = -200659;
  auto* first = nKVVIQ200::castToAttribute<T>(attributes.empty() ? nullptr : attributes.front(), status);
  if (!first) return;
  T common = first->getValue(status);
  for (std::size_t i = 1; i < attributes.size() && !status.isFatal(); ++i) {
    auto* other = nKVVIQ200::castToAttribute<T>(attributes[i], status);
    if (other && !(other->getValue(status) == common))
      other->setStatusAndDescription(channels.empty() ? kDifferInTask : channels.size() == 1 ? kDifferInChannel : kDifferInList, status);
  }
  if constexpr (tHasAllocationFlag<T>) common.checkAllocation(status);
  if (!status.isFatal()) value = std::move(common);
}

// The getters verify the task first, and give the value that all of the channels or their devices have.
template <class T>
void getTaskChannelAttribute(tTask* task, const tVector<tCIWString>& channels, u32 id, T& value, tStatus2& status) {
  verifyAttributes(task, status);
  tVector<iAttribute*> attributes;
  getChannelAttributeList(task, id, channels, attributes, status);
  checkAttributeList(attributes, 449, status);
  getCommonValue(attributes, channels, value, status);
}

template <class T>
void getTaskTimingAttribute(tTask* task, const tVector<tCIWString>& channels, u32 id, T& value, tStatus2& status) {
  verifyAttributes(task, status);
  tVector<iAttribute*> attributes;
  getTimingAttributePtrList(task, channels, id, attributes, status);
  getCommonValue(attributes, channels, value, status);
}

template <class T>
void getTaskDeviceAttribute(tTask* task, const tVector<tCIWString>& channels, u32 id, T& value, tStatus2& status) {
  verifyAttributes(task, status);
  tVector<iAttribute*> attributes;
  getDeviceAttributeList(task, id, channels, attributes, status);
  getCommonValue(attributes, channels, value, status);
}
}

#pragma once
#include <optional>
#include "kvjoxt/tIntrinsicTypeReportable.h"
#include "kvviq/tRangeFactory.h"

namespace nKVVIQ200 {
enum tAttributeState : u32 {
  kStateDefault = 0,
  kStateUser = 1,    // set through the task API
  kStateExpert = 2,  // set by an expert or strategy
  kStateConstructed = 3
};

// What attributes of all types share: who set the value, and the strategies.
class tAttributeBase : public iAttribute {
 public:
  tAttributeID getID() const override { return id; }
  void setID(tAttributeID newID) { id = newID; }
  u32 getState() const { return state; }
  bool isVerified() const { return verified; }  // every change clears it
  void setVerified(bool value) { verified = value; }

  void setOwner(iAttributeOwner* newOwner) { owner = newOwner; }  // null: never locked
  // Strategies belong to whoever attaches them; null takes one away.
  void setRetrievalStrategy(iAttributeRetrievalStrategy* strategy) { retrieval = strategy; }
  iAttributeCommittalStrategy* getCommittalStrategy() const { return committal; }
  void setCommittalStrategy(iAttributeCommittalStrategy* strategy) { committal = strategy; }

  void invokeRetrievalStrategy(tStatus2& status) {  // refreshes the coerced value; nothing without a strategy
    if (retrieval && !status.isFatal()) retrieval->retrieve(*this, status);
  }
  bool invokeCommittalStrategy(tStatus2& status) { return committal && !status.isFatal() && committal->commit(*this, status); }
  void setStatusAndDescription(i32 code, tStatus2& status) const;  // with item 43, the ID

  // A synchronization strategy or the attribute's own expert covers what the user has asked for with another value, until it takes that
  // back. Meanwhile a save still gives the user's value. Once the user sets or resets the attribute, nothing is covered any more: that value
  // stays.
  virtual bool isCovered() const = 0;
  virtual void uncover(tStatus2& status) = 0;  // the user's value, else the default; a failure leaves it covered

 protected:
  tAttributeID id = 0;
  iAttributeOwner* owner = nullptr;
  iAttributeRetrievalStrategy* retrieval = nullptr;
  iAttributeCommittalStrategy* committal = nullptr;
  u32 state = kStateConstructed;
  bool verified = false;
};

// Values on a stream.
template <class T>
void writeAttributeValue(nKVVUX100::iObjectWriter& writer, const T& value, i32& status) {
  nKVJOXT100::writeReportedValue(writer, value, status);
}
template <class T>
void readAttributeValue(nKVVUX100::iObjectReader& reader, T& value, i32& status) {
  nKVJOXT100::readReportedValue(reader, value, status);
}
inline void writeAttributeValue(nKVVUX100::iObjectWriter& writer, const tJZTimeAbsolute& value, i32& status) {
  writer.writeU64(value.fraction, status);
  writer.writeI64(value.seconds, status);
}
inline void readAttributeValue(nKVVUX100::iObjectReader& reader, tJZTimeAbsolute& value, i32& status) {
  value.fraction = reader.readU64(status);
  value.seconds = reader.readI64(status);
}
template <class T>
void writeAttributeValue(nKVVUX100::iObjectWriter& writer, const tVector<T>& list, i32& status) {
  writer.writeU32(static_cast<u32>(list.size()), status);
  for (const T& value : list) writeAttributeValue(writer, value, status);
}
template <class T>
void readAttributeValue(nKVVUX100::iObjectReader& reader, tVector<T>& list, i32& status) {
  const auto readOne = [&reader](i32& own) {
    T value{};
    readAttributeValue(reader, value, own);
    return value;
  };
  nKVVUX100::readList(reader, list, readOne, status);
}

// T: u32, i32, u64, f64, tCIWString, tJZTimeAbsolute, tVector of u32, i32, f64 or tCIWString.
// Holds three values: the default, the requested one as it was set, and the coerced one that the device really uses. Setting makes the last two
// equal, within the range; an analysis then writes the coerced one. A set that is refused changes nothing: -200077 outside the range, -200557
// while the task is reserved.
template <class T>
class tAttribute : public tAttributeBase {
 public:
  tAttribute() = default;
  explicit tAttribute(tAttributeID attributeID) { id = attributeID; }
  template <class K>
  explicit tAttribute(nKVRVTA100::tAttributeKey<K> key) : tAttribute(key.id) {
    static_assert(std::is_same_v<typename nKVRVTA100::tAttributeKey<K>::tValue, T>, "this attribute has another type");
  }

  const T& getValue(tStatus2& status) {  // THE value: refreshed, coerced
    invokeRetrievalStrategy(status);
    return coerced;
  }
  const T& getCoercedValue() const { return coerced; }
  const T& getRequestedValue() const { return requested; }
  const T& getDefaultValue() const { return defaultValue; }
  bool isUserValue(const T& value) const {  // also while a strategy covers it
    return covered ? covered->isSet && covered->value == value : state == kStateUser && requested == value;
  }
  void checkAllocation(tStatus2& status) const {
    check(defaultValue, status);
    check(requested, status);
    check(coerced, status);
    if (covered) check(covered->value, status);
  }

  bool setValue(u32 newState, const T& value, tStatus2& status) {  // true: changed
    if (status.isFatal()) return false;
    if (!committal && owner && owner->areAttributesLocked(status)) {
      constexpr i32 kAttributeLocked = -200557;
      setStatusAndDescription(kAttributeLocked, status);
      return false;
    }
    check(value, status);  // what is left of a failed copy may well equal the present value
    if (status.isFatal()) return false;
    if (newState == state && value == requested) return newState == kStateUser && confirm();
    if (!assign(newState, value, status)) return false;
    if (newState == kStateUser) confirm();
    return true;
  }
  bool confirm() {  // the user sets the value that it has; true: that was not the user's
    const bool wasCovered = isCovered();
    covered.reset();
    return wasCovered;
  }
  // What users and experts call: setValue, then the committal strategy, also for the same value again: the runtime may have declined it.
  // A failure restores everything.
  virtual bool setAndCommit(u32 newState, const T& value, tStatus2& status) {  // true: the task must be verified again
    if (!committal) return setValue(newState, value, status);
    tAttribute before = *this;
    before.checkAllocation(status);
    setValue(newState, value, status);
    if (status.isFatal()) return false;
    const bool result = invokeCommittalStrategy(status);
    return status.isFatal() ? restoreValues(before) : result;
  }
  bool setCoercedValue(const T& value, tStatus2& status) {  // true: it differed; the state stays
    check(value, status);
    if (status.isFatal() || value == coerced) return false;
    T newCoerced = value;
    check(newCoerced, status);
    if (status.isFatal()) return false;
    coerced = std::move(newCoerced);
    return true;
  }
  void setAllValues(const T& value, tStatus2& status) {  // default, requested and coerced; without checks or strategies
    if (status.isFatal()) return;
    tAttribute fresh;
    fresh.defaultValue = fresh.requested = fresh.coerced = value;
    fresh.checkAllocation(status);
    fresh.state = kStateDefault;
    if (!status.isFatal()) restoreValues(fresh);
  }
  void resetToDefault(tStatus2& status) { setAllValues(defaultValue, status); }
  virtual void resetToDefaultAndCommit(tStatus2& status) {  // what users call
    resetToDefault(status);
    invokeCommittalStrategy(status);
  }
  // Each keeps what the user has asked for. Strategies write through a `tCoveredAttributes`.
  void cover(u32 newState, const T& value, tStatus2& status) {
    std::optional<tWish> wish = getWish(status);
    if (status.isFatal()) return;
    setAndCommit(newState, value, status);
    if (!status.isFatal()) covered = std::move(wish);
  }
  void coverCoercedValue(const T& value, tStatus2& status) {
    std::optional<tWish> wish = getWish(status);
    setCoercedValue(value, status);
    if (!status.isFatal()) covered = std::move(wish);
  }
  void coverWithDefault(tStatus2& status) {
    std::optional<tWish> wish = getWish(status);
    setAllValues(defaultValue, status);
    if (!status.isFatal()) covered = std::move(wish);
  }
  bool isCovered() const override { return covered.has_value(); }
  void uncover(tStatus2& status) override {
    if (status.isFatal() || !covered) return;
    if (!covered->isSet)
      setAllValues(defaultValue, status);
    else if (assign(kStateUser, covered->value, status))
      covered.reset();
  }

  template <class tDescription>
  void setRange(const tDescription& description, tStatus2& status) {  // keeps the address: static data
    if (status.isFatal()) return;
    rangeDescription = &description;
    range = tRangeFactory::getRangeInstancePtr(description, status);
  }

  void exportUserDesiredValue(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override {
    if (covered ? covered->isSet : state == kStateUser) exportAsSet(covered ? covered->value : requested, writer, status);
  }
  void exportRequestedValue(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {  // as if the user had set it
    exportAsSet(requested, writer, status);
  }
  void importUserDesiredValue(nKVVUX100::iObjectReader& reader, tStatus2& status) override {  // whoever found the attribute has read the ID
    reader.readU32(status);
    reader.readU16(status);
    T value{};
    readAttributeValue(reader, value, status);
    setAndCommit(kStateUser, value, status);
  }

 protected:
  bool restoreValues(tAttribute& before) {  // moves them: needs no memory
    state = before.state;
    verified = before.verified;
    defaultValue = std::move(before.defaultValue);
    requested = std::move(before.requested);
    coerced = std::move(before.coerced);
    covered = std::move(before.covered);
    return false;
  }
  static void check(const T& value, tStatus2& status) {
    if constexpr (tHasAllocationFlag<T>)
      if (value.allocationFailed()) status.setCode(kStatusNoMemory, "kvovru", "includes/kvviq/tAttribute", std::is_same_v<T, tCIWString> ? 445 : 503);
  }

 private:
  struct tWish {  // of the user
    bool isSet;
    T value;
  };
  tWish getWish(tStatus2& status) const {
    tWish wish = covered ? *covered : state == kStateUser ? tWish{true, requested} : tWish{false, T{}};
    check(wish.value, status);
    return wish;
  }
  bool assign(u32 newState, const T& value, tStatus2& status) {  // false: refused, and nothing has changed
    T newRequested = value;
    T newCoerced = value;
    check(newRequested, status);
    check(newCoerced, status);
    if (range && !status.isFatal()) range->coerce(id, rangeDescription, newCoerced, status);
    if (status.isFatal()) return false;
    state = newState;
    verified = false;
    requested = std::move(newRequested);
    coerced = std::move(newCoerced);
    return true;
  }
  void exportAsSet(const T& value, nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
    checkAllocation(status);
    writer.writeU32(id, status);
    writer.writeU32(kStateUser, status);
    writer.writeU16(1, status);
    writeAttributeValue(writer, value, status);
  }

  T defaultValue{};
  T requested{};
  T coerced{};
  std::optional<tWish> covered;
  const iRange<T>* range = nullptr;
  const void* rangeDescription = nullptr;
};

template <class E>
class tAttributeEnum : public tAttribute<i32> {  // is a tAttribute<i32> for every cast
 public:
  using tAttribute<i32>::tAttribute;
};

// Tells an observer of each change. T: i32, f64, tCIWString.
template <class T>
class tAttributeObservable : public tAttribute<T> {
 public:
  using tAttribute<T>::tAttribute;
  void setObserver(iAttributeObserver* newObserver) { observer = newObserver; }  // not owned; null: none

  bool setAndCommit(u32 newState, const T& value, tStatus2& status) override {
    if (!observer) return tAttribute<T>::setAndCommit(newState, value, status);
    tAttributeObservable before = *this;
    before.checkAllocation(status);
    const bool hasChanged = this->setValue(newState, value, status);
    if (status.isFatal()) return false;
    if (hasChanged) observer->attributeChanged(before, *this, status);
    const bool result = this->getCommittalStrategy() ? this->invokeCommittalStrategy(status) : hasChanged;
    return status.isFatal() ? this->restoreValues(before) : result;
  }
  void resetToDefaultAndCommit(tStatus2& status) override {
    tAttributeObservable before = *this;
    before.checkAllocation(status);
    this->resetToDefault(status);
    tellObserver(before, status);
    this->invokeCommittalStrategy(status);
  }
  void setAllValuesAndCommit(const T& value, tStatus2& status) {  // setAllValues that tells the observer
    tAttributeObservable before = *this;
    before.checkAllocation(status);
    this->setAllValues(value, status);
    tellObserver(before, status);
  }

 private:
  void tellObserver(tAttributeObservable& before, tStatus2& status) {  // who refuses the change undoes it
    if (status.isFatal()) return;
    if (observer) observer->attributeChanged(before, *this, status);
    if (status.isFatal()) this->restoreValues(before);
  }

  iAttributeObserver* observer = nullptr;
};

// Typed attribute; -89000 for null and for another type.
template <class T>
tAttribute<T>* castToAttribute(iAttribute* attribute, tStatus2& status) {
  return nKVVUX100::objectCast<tAttribute<T>>(attribute, status);
}

// The provider's attribute of a key; null without an error when it has none.
template <class K>
auto findAttribute(iAttributeProvider& provider, nKVRVTA100::tAttributeKey<K> key, tStatus2& status) {
  using tValue = typename nKVRVTA100::tAttributeKey<K>::tValue;
  iAttribute* attribute = provider.getAttributePtr(key, status);
  return attribute ? castToAttribute<tValue>(attribute, status) : nullptr;
}

// Compiled once, in kvrvtfu.
extern template class tAttribute<u32>;
extern template class tAttribute<i32>;
extern template class tAttribute<u64>;
extern template class tAttribute<f64>;
extern template class tAttribute<tCIWString>;
extern template class tAttribute<tJZTimeAbsolute>;
extern template class tAttribute<tVector<u32>>;
extern template class tAttribute<tVector<i32>>;
extern template class tAttribute<tVector<f64>>;
extern template class tAttribute<tVector<tCIWString>>;
extern template class tAttributeObservable<i32>;
extern template class tAttributeObservable<f64>;
extern template class tAttributeObservable<tCIWString>;
}

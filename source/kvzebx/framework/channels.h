#pragma once
#include "errorCodes.h"
#include "expertInterfaces.h"
#include "tError.h"
#include <algorithm>
#include <memory>

namespace nKVHARLEK_1_0 {
// A value that all channels of a scan must have in common. Each channel expert offers its own while it is verified.
template <class T>
class tShared {
 public:
  explicit tShared(i32 code = kErrorValuesDiffer) : code(code) {}
  // The first channel sets it, another value later is an error. Coerced values, unless told otherwise.
  void take(tAttribute<T>& attribute, tStatus2& status) { take(attribute, attribute.getValue(status), status); }
  void take(tAttribute<T>& attribute, const std::type_identity_t<T>& newValue, tStatus2& status) {
    if (status.isFatal()) return;
    if (!value) value = newValue;
    if (*value == newValue) return;
    attribute.invokeRetrievalStrategy(status);
    tError(code).conflicting(attribute, kUsageValue).raise(status);
  }
  std::optional<T> value;

 private:
  i32 code;
};

// Owns the channel experts of a device expert in scan order, and finds them by name.
template <class T>
class tChannelList {
 public:
  tChannelList() = default;
  tChannelList(const tChannelList&) = delete;
  tChannelList& operator=(const tChannelList&) = delete;
  ~tChannelList() { clear(); }

  T* add(std::unique_ptr<T> channel, const tCIWString& name, tStatus2& status) {  // null: an error, and the channel is gone
    if (status.isFatal()) return nullptr;
    const std::size_t count = channels.size();
    names.push_back(name);
    channels.push_back(std::move(channel));
    names.checkAllocation(status);
    channels.checkAllocation(status);
    if (!status.isFatal()) return channels.back().get();
    names.resize(count);
    channels.resize(count);
    names.clearAllocationFailed();
    channels.clearAllocationFailed();
    return nullptr;
  }
  T* find(const tCIWString& name) const {  // null: none
    const std::size_t place = placeOf(name);
    return place < channels.size() ? channels[place].get() : nullptr;
  }
  void remove(const tCIWString& name) {
    if (const std::size_t place = placeOf(name); place < channels.size()) removeAt(place);
  }
  void clear() {
    while (!channels.empty()) removeAt(channels.size() - 1);
  }
  std::span<const std::unique_ptr<T>> getAll() const { return {channels.data(), channels.size()}; }
  template <class tKey>
  void sort(const tKey& keyOf) {  // changes the scan order; equal keys keep theirs
    for (std::size_t i = 1; i < channels.size(); ++i)
      for (std::size_t place = i; place > 0 && keyOf(*channels[place]) < keyOf(*channels[place - 1]); --place) {
        std::swap(names[place], names[place - 1]);
        std::swap(channels[place], channels[place - 1]);
      }
  }

 private:
  std::size_t placeOf(const tCIWString& name) const { return std::find(names.begin(), names.end(), name) - names.begin(); }
  void removeAt(std::size_t place) {
    const std::unique_ptr<T> leaving = std::move(channels[place]);  // goes last: its destructor may come back here
    names.erase(names.begin() + place);
    channels.erase(channels.begin() + place);
  }

  tVector<tCIWString> names;
  tVector<std::unique_ptr<T>> channels;
};

// The analog input channels of a module, in a list that its comparator can look through for a trigger's source.
template <class T>
class tModuleChannelList : public tChannelList<T>, public nKVOVX100::iModuleChannels {
 public:
  tVector<nKVOVX100::iBRXAIChannelQueries*> getChannels() const override {  // the caller checks the allocation
    tVector<nKVOVX100::iBRXAIChannelQueries*> all;
    for (const auto& channel : this->getAll()) all.push_back(channel.get());
    return all;
  }
};

// Raises `error`, the caller's kErrorPhysicalChannelInUse, for a new channel whose input another has.
inline void refuseUsedInput(tError&& error, const tCIWString& otherName, const tCIWString& newName,
                            const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status) {
  error.value(otherName, kUsageChannelName).value(newName, kUsageNewChannel).value(place.getPhysicalChannelNameVtrRef().front(), kUsageLineName);
  error.value(place.getComponentGUIDRef(), kUsageDevice).raise(status);
}
}

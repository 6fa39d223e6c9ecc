#pragma once
#include "attributeStates.h"
#include "channels.h"

namespace nKVOVX100 {
// How the samples of all channels travel. Each channel has the attribute, and they must agree. A compile writes its own choice over
// the coerced value, so the next analysis starts again from what the user wished.
template <class T>
class tTransferAttribute : public tAttribute<T> {
 public:
  using tAttribute<T>::tAttribute;
  void inherit(const tTransferAttribute& first, tStatus2& status) {  // a new channel follows the task's first one
    inherited = first.getWishedValue();
    takeBackChoice(status);
  }
  void forgetInherited() { inherited.reset(); }  // the user has reset what it followed
  void takeBackChoice(tStatus2& status) { this->setCoercedValue(getWishedValue(), status); }

 private:
  T getWishedValue() const { return inherited && this->getState() == nKVVIQ200::kStateDefault ? *inherited : this->getRequestedValue(); }
  std::optional<T> inherited;
};

template <class T, class tChannel>
void takeBackChoices(const tChannelList<tChannel>& channels, tTransferAttribute<T> tChannel::*attribute, tStatus2& status) {
  const bool isUsers = std::ranges::any_of(channels.getAll(), [&](const auto& channel) { return isSetByUser((*channel).*attribute); });
  for (const auto& channel : channels.getAll()) {
    if (!isUsers) ((*channel).*attribute).forgetInherited();
    ((*channel).*attribute).takeBackChoice(status);
  }
}
}

#pragma once
#include <map>
#include <memory>

#include "tDefault.h"

using namespace nKVHARLEK_1_0;

class tTestAttributes : public iAttributeProvider {  // an expert that has the attributes of some keys
 public:
  template <class... K>
  explicit tTestAttributes(tAttributeKey<K>... keys) {
    (attributes.emplace(keys, std::make_unique<tAttribute<tValueOf<K>>>(keys)), ...);
  }
  template <class K>
  tAttribute<tValueOf<K>>& operator[](tAttributeKey<K> key) {
    return dynamic_cast<tAttribute<tValueOf<K>>&>(*attributes.at(key));
  }
  template <class K>
  bool accepts(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    tStatus2 status;
    (*this)[key].setValue(nKVVIQ200::kStateUser, value, status);
    return !status.isFatal();
  }
  iAttribute* getAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return getAttributePtr(id, status); }
  iAttribute* getAttributePtr(u32 id, tStatus2&) override {
    ++lookupCount;
    const auto found = attributes.find(id);
    return found == attributes.end() ? nullptr : found->second.get();
  }
  std::map<u32, std::unique_ptr<iAttribute>> attributes;
  u32 lookupCount = 0;
};

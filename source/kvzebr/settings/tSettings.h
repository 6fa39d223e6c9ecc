#pragma once
#include "kvwaj/identifiers.h"
#include "kvwaj/tPrimitiveSettings.h"
#include "names.h"
#include <array>

namespace nKVHARLEK_1_0 {
using nKVWAJ100::tGeneralIdentifier, nKVVUX100::iObjectReader, nKVVUX100::iObjectWriter;

template <class... T>
constexpr auto tieFields(T&... members) {  // for `fields`: compiles far faster than a tuple
  return [&... part = members](const auto& visit) { return visit(part...); };
}

// A settings class: all that the host asks of it, from `static auto fields(auto& s) { return tieFields(s.a, s.b); }` of class S, which
// names its members in stream order. The records in it have such `fields` as well. Whoever registers it includes "settingsForm.h".
template <class S, class tBase = nKVWAJ100::tPrimitiveSettings>
class tSettings : public tBase {
 public:
  virtual void checkStatus(i32& status) const;  // -50352 for a text or list that could not grow
  virtual tGeneralIdentifier* getIdentifier();  // the first among its own members; null: none
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(iObjectWriter& writer, i32& status) const override;
  void readExternal(iObjectReader& reader, i32& status) override;  // what an error keeps from being read stays as it was
};
}

#pragma once
#include <type_traits>
#include <typeinfo>
#include "kvgufu/status.h"

namespace nKVVUX100 {
class tClass;

class tTypeToken {  // one per class, made by typeTokenOf
 public:
  const std::type_info* type;
};

// The root of all interfaces and registered classes. Derive from it, and from any interface, virtually: else an object may hold it twice, and
// casts give null.
class tObject {
 public:
  tObject() = default;
  tObject(const tObject&) = default;
  tObject& operator=(const tObject&) = default;
  virtual ~tObject() = default;

  tClass getClass(i32& status) const;  // the class registered for the object's own type
};

template <class T>
const tTypeToken& typeTokenOf() {
  static constexpr tTypeToken token{&typeid(T)};
  return token;
}

// The cast that code calls. Null for a null pointer and for an object that is no T.
template <class T, class tFrom>
T* objectCast(tFrom* from) noexcept {
  return dynamic_cast<T*>(from);
}

// The same; null sets -89000.
template <class T, class tFrom>
T* objectCast(tFrom* from, i32& status) noexcept {
  if (status < 0) return nullptr;
  T* result = dynamic_cast<T*>(from);
  if (!result) mergeStatus(status, kStatusNoInterface);
  return result;
}
}

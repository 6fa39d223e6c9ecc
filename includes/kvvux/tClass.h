#pragma once
#include "kvgufu/allocation.h"
#include "kvgufu/tString.h"
#include "kvvux/tObject.h"

namespace nKVVUX100 {
using tCreateFunction = tObject* (*)(i32& status);
using tDestroyFunction = void (*)(tObject* object, i32& status);
struct tClassRecord;

class tClass {  // a small value: the class of a registered type or of an interface
 public:
  tClass() = default;                                            // empty
  static tClass forName(const tNString& fullName, i32& status);  // unknown: empty and -89000
  static tClass forType(const tTypeToken& token);
  // The caller owns it. Null when the status holds an error; a class whose registration has ended: -89000.
  tObject* newInstance(i32& status) const;
  // Does nothing when the status holds an error: `deleteObject` is the sure way.
  void deleteInstance(tObject* object, i32& status) const;
  tNString getName() const;  // "" for a type that is not registered
  bool isEmpty() const { return record == nullptr; }
  friend bool operator==(const tClass& a, const tClass& b) { return a.record && a.record == b.record; }  // empty equals nothing

 private:
  const tClassRecord* record = nullptr;
};

// The class of T, registered or not: the argument of queryInterface and its like, and what it compares with.
template <class T>
tClass classOf() {
  static const tClass result = tClass::forType(typeTokenOf<T>());
  return result;
}

// A registration, which lasts as long as this object. A later one of the same name stands in front meanwhile: so a test replaces a class.
class tClassImplementation {
 public:
  tClassImplementation(const char* fullName, tCreateFunction create, tDestroyFunction destroy, const tTypeToken& token);
  ~tClassImplementation();
  tClassImplementation(const tClassImplementation&) = delete;
  tClassImplementation& operator=(const tClassImplementation&) = delete;

 private:
  tClassRecord& record;
};

template <class T>
tObject* createInstance(i32& status) {
  return newObject<T>(status);
}
void destroyInstance(tObject* object, i32& status);          // through the virtual destructor
tObject* createAbstractInstance(i32& status);                // -88306, null
void destroyAbstractInstance(tObject* object, i32& status);  // -88306

// Creates by class or name and casts. A wrong class: -89000, and the instance is deleted again.
template <class T>
T* newInstanceAs(const tClass& wanted, i32& status) {
  tObject* object = wanted.newInstance(status);
  T* result = objectCast<T>(object, status);
  if (object && !result) {
    i32 own = 0;
    wanted.deleteInstance(object, own);
    mergeStatus(status, own);
  }
  return result;
}
template <class T>
T* newInstanceAs(const tNString& fullName, i32& status) {
  return newInstanceAs<T>(tClass::forName(fullName, status), status);
}

// Deletes an object made by name, whatever the status holds; a failure is merged into it. Null allowed.
void deleteObject(tObject* object, i32& status);
}

#define KV_JOIN_NAMES(a, b) a##b
#define KV_UNIQUE_NAME(a, b) KV_JOIN_NAMES(a, b)
// clang-format off
// One line in the source file that defines the class, outside any namespace, with the class's full name.
#define KV_REGISTER_CLASS(fullName)                                                         \
  static const ::nKVVUX100::tClassImplementation KV_UNIQUE_NAME(kvRegistration, __LINE__) { \
    #fullName, &::nKVVUX100::createInstance<fullName>, &::nKVVUX100::destroyInstance,       \
        ::nKVVUX100::typeTokenOf<fullName>()                                                \
  }
#define KV_REGISTER_ABSTRACT_CLASS(fullName)                                                    \
  static const ::nKVVUX100::tClassImplementation KV_UNIQUE_NAME(kvRegistration, __LINE__) {     \
    #fullName, &::nKVVUX100::createAbstractInstance, &::nKVVUX100::destroyAbstractInstance,     \
        ::nKVVUX100::typeTokenOf<fullName>()                                                    \
  }
// clang-format on

#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "names.h"

namespace nKVHARLEK_1_0 {
template <auto tRelease>
class tHandle;
// Owns an object that a factory of the host gave, and gives it back there. Call `close` where an error of that step matters.
template <class T, void (*tRelease)(T*, tStatus2&)>
class tHandle<tRelease> {
 public:
  explicit tHandle(T* object = nullptr) : object(object) {}
  tHandle(tHandle&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
  tHandle& operator=(tHandle&& other) noexcept {
    tHandle old(std::exchange(object, std::exchange(other.object, nullptr)));
    return *this;
  }
  ~tHandle() {
    tStatus2 dropped;  // nobody is left to hear of it
    close(dropped);
  }
  void close(tStatus2& status) {  // runs whatever the status holds
    tLocalStatus own(status);
    if (T* closing = std::exchange(object, nullptr)) tRelease(closing, own);
  }
  T* get() const { return object; }
  T& operator*() const { return *object; }
  T* operator->() const { return object; }
  explicit operator bool() const { return object != nullptr; }

 private:
  T* object;
};

using tTerminals = tHandle<&nKVDUZ220::tTerminalUtilitiesFactory::destroyTerminalUtilities>;
inline tTerminals openTerminals(iSettingsHost* host, tStatus2& status) {  // of the machine that `host` stands for; null: -89000
  tWString hostName;
  if (!host) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return tTerminals();
  return tTerminals(nKVDUZ220::tTerminalUtilitiesFactory::createTerminalUtilities(host->isRemote(status), host->getHostName(hostName), status));
}

// Owns an object that is made by its class name, and keeps it while the name stays, in whatever letter case.
template <class T>
class tNamedInstance {
 public:
  tNamedInstance() = default;
  tNamedInstance(const tNamedInstance&) = delete;
  tNamedInstance& operator=(const tNamedInstance&) = delete;
  ~tNamedInstance() { clear(); }

  // `start(T&, status)` readies a new one; null, and none is kept, when that or the creation fails.
  template <class tStart>
  T* select(const tNString& className, const tStart& start, tStatus2& status) {
    if (status.isFatal()) return nullptr;
    if (object && gufStriCmp(name.c_str(), className.c_str()) == 0) return object;
    clear();
    name = className;
    name.checkAllocation(status);
    object = nKVVUX100::newInstanceAs<T>(className, status);
    if (object) start(*object, status);
    if (status.isFatal()) clear();
    return object;
  }
  T* get() const { return object; }
  void clear() {
    i32 dropped = 0;
    nKVVUX100::deleteObject(std::exchange(object, nullptr), dropped);
  }

 private:
  tNString name;
  T* object = nullptr;
};
}

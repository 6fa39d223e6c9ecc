/*
 * Sends requests about a chassis's detection thread to a dispatcher in the kernel, directly on
 * this host or through a network session on another. Registering a chassis also puts an entry into
 * a map shared by the process, whose loader keeps the thread's class loaded until the entry goes.
 * The map's lock is held while a loader is replaced and started, but not during a request to the
 * dispatcher.
 */
#include "cartridgeDetection.h"
#include "kvvux/tKernelClassLoader.h"
#include "owned.h"
#include "statusProxies.h"
#include <map>
#include <mutex>

namespace nKVOVR100 {
// Keeps the class of the kernel side's detection thread loaded, from `start` until it is deleted.
class tBRXCartridgeDetectionThreadLoader : public iBRXCartridgeDetectionThread {
 public:
  ~tBRXCartridgeDetectionThreadLoader() override {
    i32 dropped = 0;
    nKVVUX100::tKernelClassLoader::unLoad(library, dropped);
  }
  void start(const tGUID&, tStatus2& status) override {
    // A second start keeps the library it has, so that the one unload in the destructor matches
    // one load.
    if (!library) library = nKVVUX100::tKernelClassLoader::load("nKVOVR100::tBRXCartridgeDetectionThread", status);
  }

 private:
  nKVVUX100::tLibrary* library = nullptr;
};
}
KV_REGISTER_ABSTRACT_CLASS(nKVOVR100::iBRXCartridgeDetectionThread);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDetectionThreadLoader);

namespace nKVOVR100 {
namespace {
constexpr char kDispatcher[] = "nKVOVR100::tBRXCartridgeDetectionThreadBrokerDispatcher";
enum tOperation : u32 { kRegister = 1, kUnregister = 2, kSuspend = 3, kResume = 4, kRegisterWithoutLoader = 5 };

struct tRequest {
  tGUID chassis;
  u8 reserved[64] = {};
};
// The request travels as raw bytes: 16 of the GUID and 64 reserved. Its size is part of what both
// sides agree on.
static_assert(sizeof(tRequest) == 80);

struct tBroker {
  std::mutex lock;
  std::map<tGUID, tNamedInstance<iBRXCartridgeDetectionThread>> loaders;  // of registered chassis; empty where none is wanted
};
tBroker& getBroker() {
  static tBroker broker;
  return broker;
}

void callKernel(tOperation operation, const tRequest& request, tStatus2& status) {
  if (status.isFatal()) return;
  iLibraryLink* link = libLoad({.uri = "gufktp://localhost/kvovrk"}, status);
  // Without a link or an entry the proxy gets null, and reports that in the status instead of
  // calling.
  iKernelEntry* entry = link ? link->lookup(kDispatcher, 0, 0, status) : nullptr;
  tStatus2KernelProxyWrapper(entry).call({reinterpret_cast<const u8*>(&request), sizeof request}, operation, status);
  i32 releasing = 0, unloading = 0;  // the request has had its answer
  // The entry came from the library, so it is released before the library is unloaded.
  if (entry) link->release(entry, releasing);
  if (link) libUnload(link, unloading);
}

void callHost(const tNString& hostName, tOperation operation, const tRequest& request, tStatus2& status) {
  if (hostName.empty()) return callKernel(operation, request, status);
  if (status.isFatal()) return;
  // The proxy is a temporary: its session opens and closes around this one request.
  tStatus2NetworkProxy(hostName, kDispatcher, status).call({reinterpret_cast<const u8*>(&request), sizeof request}, operation, status);
}

void forget(const tGUID& chassis) {
  const std::lock_guard guard(getBroker().lock);
  getBroker().loaders.erase(chassis);
}

void enroll(const tGUID& chassis, tOperation operation, tStatus2& status) {
  if (status.isFatal()) return;
  {
    const std::lock_guard guard(getBroker().lock);
    tryAllocating(status, [&] {
      // Makes the entry if there is none, and clears the loader of an earlier registration.
      // Without loader the entry simply stays empty.
      auto& loader = getBroker().loaders[chassis];
      loader.clear();
      const auto start = [&](iBRXCartridgeDetectionThread& thread, tStatus2& own) { thread.start(chassis, own); };
      if (operation == kRegister) loader.select("nKVOVR100::tBRXCartridgeDetectionThreadLoader", start, status);
    });
  }
  // If the loader failed, the status is fatal and the kernel is not asked; the entry is removed
  // below all the same.
  callKernel(operation, {chassis}, status);
  if (status.isFatal()) forget(chassis);  // nobody unregisters what did not come up
}
}

void registerChassis(const tGUID& chassis, tStatus2& status) { enroll(chassis, kRegister, status); }
void registerChassisWithoutLoader(const tGUID& chassis, tStatus2& status) { enroll(chassis, kRegisterWithoutLoader, status); }
void unregisterChassis(const tGUID& chassis, tStatus2& status) {
  callKernel(kUnregister, {chassis}, status);
  // When the kernel refuses, the entry stays, and with it the class that a thread still registered
  // may need.
  if (!status.isFatal()) forget(chassis);
}
void startDetection(const tGUID& chassis, tStatus2& status) { callKernel(kResume, {chassis}, status); }
void suspendDetection(const tNString& hostName, const tGUID& chassis, tStatus2& status) { callHost(hostName, kSuspend, {chassis}, status); }
void resumeDetection(const tNString& hostName, const tGUID& chassis, tStatus2& status) { callHost(hostName, kResume, {chassis}, status); }
}

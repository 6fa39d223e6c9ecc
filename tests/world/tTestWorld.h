#pragma once
#include "kernel/tSimulatedHardware.h"
#include "kvviq/hostTest.h"
#include "testProducts.h"

namespace nHostTest {
struct tLentObjects {  // runtimes, primitive IDs, tasks, routes and the like: its end stops the program when there are more than at its start
  tLentObjects();
  ~tLentObjects();
  tLentObjects(const tLentObjects&) = delete;
  tLentObjects& operator=(const tLentObjects&) = delete;

 private:
  std::vector<std::size_t> atStart;
};

// The whole host with a chassis "Dev1" and its modules "Dev1Bank1" and so on, whose constants are in the configuration,
// and a task object for single experts. At its end everything that it lent must be back.
class tTestWorld {
  const tLentObjects lent;
  const tTestProducts products;

 public:
  tTestWorld(u32 chassisProduct, std::initializer_list<u32> moduleProducts);
  ~tTestWorld();
  tTestWorld(const tTestWorld&) = delete;
  tTestWorld& operator=(const tTestWorld&) = delete;

  // An expert as the host makes it: by name, initialized, linked to the latest one of its chassis.
  // T: a face of the expert, or an interface that it offers.
  template <class T>
  T* openExpert(const tNString& className, const nKVVUX100::tGUID& device) {
    nKVVIQ200::iDeviceExpert* expert = open(className, device);
    if (T* face = nKVVUX100::objectCast<T>(expert)) return face;
    return expert ? nKVVUX100::objectCast<T>(expert->queryExpertInterface(nKVVUX100::classOf<T>(), status), status) : nullptr;
  }

  void setEEPROM(const nKVVUX100::tGUID& module, const tVector<u8>& image);  // in the module, and in the configuration

  tSimulatedHardware hardware;
  nKVVUX100::tGUID chassis;
  tVector<nKVVUX100::tGUID> modules;
  tTaskObject task;
  nKVJOXT100::tStatus2 status;

 private:
  struct tOpenExpert {
    nKVVUX100::tGUID device;
    nKVVIQ200::iDeviceExpert* expert;
  };
  nKVVIQ200::iDeviceExpert* open(const tNString& className, const nKVVUX100::tGUID& device);
  std::vector<tOpenExpert> experts;
};
}

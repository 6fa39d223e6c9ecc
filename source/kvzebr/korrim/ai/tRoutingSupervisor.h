#pragma once
#include "tRuntimeHolder.h"
#include "tSupervisor.h"

namespace nKVHARLEK_1_0 {
// Base of the supervisors that finish the routes which experts had to leave open. It makes them in a runtime of its own.
template <class T, class S>
class tRoutingSupervisor : public tSupervisor<T, S> {
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings& newSettings, tObject* context, tStatus2& status) override {
    status.merge(std::exchange(creation, {}));
    tSupervisor<T, S>::initialize(newSettings, context, status);
  }

 private:
  tStatus2 creation;

 protected:
  tRuntimeHolder runtime{"", creation};
};
}

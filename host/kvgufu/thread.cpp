#include "kvgufu/iThread.h"

#include <mutex>
#include <system_error>
#include <thread>

#include "kvgufu/allocation.h"

namespace {
// A standard thread, which is joined at the latest when this ends.
class tController : public iThreadController {
 public:
  explicit tController(iThread& body) : thread([&body] { body.run(); }) {}
  ~tController() override { join(); }
  void waitForCompletion(i32* status) override {
    if (!status || *status >= 0) join();
  }

 private:
  void join() {
    std::call_once(joined, [this] { thread.join(); });
  }
  std::once_flag joined;
  std::thread thread;
};
}

iThreadController* tThreadControllerFactory::create(const tParam& parameters, i32* status) {
  i32 own = 0;
  i32& result = status ? *status : own;
  if (!parameters.body) mergeStatus(result, kStatusUnexpected);
  if (result < 0) return nullptr;
  try {
    return new tController(*parameters.body);
  } catch (const std::system_error&) {
  } catch (const std::bad_alloc&) {
  }
  mergeStatus(result, kStatusUnexpected);
  return nullptr;
}

void tThreadControllerFactory::destroy(iThreadController* controller, i32* status) {
  if (!status || *status >= 0) delete controller;
}

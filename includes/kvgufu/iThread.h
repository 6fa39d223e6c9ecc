#pragma once
#include "kvgufu/status.h"

// What a thread does. It must live until its controller is destroyed.
class iThread {
 public:
  virtual ~iThread() = default;
  virtual u32 run() = 0;  // the body; gives 0
};
// The handle by which the owner of a running thread waits for its end.
class iThreadController {
 public:
  virtual ~iThreadController() = default;
  virtual void waitForCompletion(i32* status) = 0;  // returns once the body has returned; at once if it has
};
// Starts a thread on a body, and takes its controller back.
class tThreadControllerFactory {
 public:
  struct tParam {
    u32 kind = 1;
    iThread* body = nullptr;  // not owned
    u32 reserved[3] = {};
  };
  static iThreadController* create(const tParam& parameters, i32* status);  // starts the body once
  static void destroy(iThreadController* controller, i32* status);          // waits for the body if nobody has
};
// For those who poll. On the thread that made a tManualClock it only advances that clock.
class tThreadUtility {
 public:
  static void sleep(u32 milliseconds, i32* status = nullptr);
};

#pragma once
#include "tKernelSupervisor.h"

namespace nHostTest {
// The watchdog of a chassis. It expires when its timeout has passed since its start, its last feeding, or the clearing of an expiration.
class tWatchdogSupervisor : public tKernelSupervisor {
 public:
  using tKernelSupervisor::tKernelSupervisor;

  // All with the host locked.
  void keepLines(i32 port, u32 mask, u32 states, tStatus2& status);  // to be written to the chassis at each expiration
  void keepCodes(const tVector<u16>& codes, tStatus2& status);       // the same for analog outputs
  void passTime(f64 seconds);

 private:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override;
  void expire();

  struct tLines {
    i32 port;
    u32 mask, states;
  };
  tVector<tLines> lines;
  tVector<u16> codes;
  f64 silence = 0;  // s
  bool hasExpired = false;
};

// While it keeps messages, what its task writes isn't put out, but goes to the watchdog of the chassis.
class tMessagePersistenceSupervisor : public tKernelSupervisor {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  bool keepsFor(const tWatchdogSupervisor& watchdog) const;

 private:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override;
  bool isKeeping = false;
};

// The watchdog that gets what this one writes now; null: none does. With the host locked.
tWatchdogSupervisor* findKeeper(const tSimulatedHost& host, const tKernelSupervisor& writer);
}

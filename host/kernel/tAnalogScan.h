#pragma once
#include "tKernelSupervisor.h"

namespace nHostTest {
// The converters behind an analog input subsystem, as its settings and those of its banks' front ends describe them. Input streams make
// one at their first read, and have it turn the signals at the inputs into frames.
class tAnalogScan {
 public:
  void collect(const tSimulatedHost& host, const tKernelSupervisor& subsystem);  // with the host locked; any other supervisor has no channels
  void findSteps();                                                              // then without the lock: it asks the configuration
  void takeInputs(tSimulatedHost& host);  // with the host locked, before each read: signals may change while a task runs
  bool isEmpty() const { return converters.empty(); }
  void convert(f64 seconds, std::span<u8> frame) const;

 private:
  struct tConverter {
    u32 offset = 0;  // in a frame
    tGUID bank = {};
    u32 inputCode = 0;
    tSimulatedInput input = {};
    u32 bits = 24;
    f64 range = 0, excitation = 0;
    f64 step = 0;                      // V
    u32 offsetWord = 0, gainWord = 0;  // both 0: no correction

    i32 getCode(f64 seconds) const;
  };
  static tConverter describe(const tSimulatedHost& host, const tKernelSupervisor& frontEnd, std::size_t record);

  std::vector<tConverter> converters;
  u32 sampleWidth = 0;  // bytes
};
}

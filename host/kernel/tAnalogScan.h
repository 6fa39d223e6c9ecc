#pragma once
#include "tKernelSupervisor.h"

namespace nHostTest {
// The converters behind an analog input subsystem, as its settings and those of its banks' front ends describe them. Input streams make
// one for each read, and have it turn the signals at the inputs into frames.
class tAnalogScan {
 public:
  void collect(tSimulatedHost& host, const tKernelSupervisor& subsystem);  // with the host locked; any other supervisor has no channels
  void findSteps();                                                        // then without the lock: it asks the configuration
  bool isEmpty() const { return converters.empty(); }
  void convert(f64 seconds, std::span<u8> frame) const;

 private:
  struct tConverter {
    u32 offset = 0;  // in a frame
    tGUID bank = {};
    tSimulatedInput input = {};
    u32 bits = 24;
    f64 range = 0, excitation = 0;
    f64 step = 0;                      // V
    u32 offsetWord = 0, gainWord = 0;  // both 0: no correction

    i32 getCode(f64 seconds) const;
  };
  static tConverter describe(tSimulatedHost& host, const tKernelSupervisor& frontEnd, std::size_t record);

  std::vector<tConverter> converters;
  u32 sampleWidth = 0;  // bytes
};
}

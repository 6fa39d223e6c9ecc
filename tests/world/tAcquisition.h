#pragma once
#include <vector>
#include "kvduz/tRouteSpecifier.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "tInputTask.h"

namespace nHostTest {
// An analog input task that is run and read, too.
class tAcquisition : public tInputTask {
 public:
  using tInputTask::tInputTask;

  void setFinite(f64 rate, u64 samples) {
    setClock(rate);
    setTiming(kSampleMode, kFinite);
    setTiming(kSamplesPerChannel, samples);
  }

  i32 start() { return run(&nKVTOQ100::iTask::start); }
  i32 stop() { return run(&nKVTOQ100::iTask::stop); }
  std::vector<f64> read(u64 samples, u32 channelCount) {  // volts, the channels of a sample side by side; as many as came
    std::vector<f64> values(samples * channelCount);
    nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values.data());
    u64 count = 0;
    if (auto* reader = task ? task->getReader(status) : nullptr) reader->read(1, samples, strategy, &count, nullptr, status);
    values.resize(count * channelCount);
    return values;
  }
  const nKVPUQDR100::tDMATransferSettings* findDMA() const { return findSettings<nKVPUQDR100::tDMATransferSettings>(); }
};

inline std::function<f64(f64)> makeSteady(f64 volts) {
  return [volts](f64) { return volts; };
}

inline std::string listConnections() {  // "/Dev1/PFI0 > /Dev1/ai/StartTrigger", a line for each destination
  std::string text;
  for (const nKVDUZ220::tRoute& route : getConnections())
    for (const tCIWString& destination : route.destinations)
      text += std::string(route.source.begin(), route.source.end()) + " > " + std::string(destination.begin(), destination.end()) + "\n";
  return text;
}
}

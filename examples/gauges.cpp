#include "kernel/tSimulatedHardware.h"
#include "kvgufu/windows.h"
#include "kvqyai/genericAttributes.h"
#include <cstdio>

extern "C" i32 DllMain(tModule module, u32 reason, void* reserved);  // the library's entry

int main() {
  using namespace nKVQYAI100;
  using namespace nKVRVTA100;
  const tLoadedLibrary library(DllMain, "kvovru.dll");
  nHostTest::tSimulatedHardware network;  // stands in for yours
  const auto bridgeDeck = network.addDevice(u"BridgeDeck", 0x7943);
  for (u32 gauge = 0; gauge < 4; ++gauge) network.getModule(bridgeDeck.banks[0]).inputs[gauge].signal = [=](f64) { return 0.001 * (gauge + 1); };

  nKVJOXT100::tStatus2 status;  // every step adds to it; after an error the next ones do nothing
  network.open(status);
  tTask* task = nullptr;
  tVector<tCIWString> channels;
  MAPICreateTask(task, u"", u"", u"", nullptr, u"", status);
  MAPICreateChannel(task, u"", u"BridgeDeckBank1/ai0:3", kStrainGage, kAnalogInput, 0, u"", channels, status);
  setTaskTimingAttribute<f64>(task, {}, kSampleRate, 10000, status);

  static f64 volts[1000][4];
  u64 count = 0;  // of samples that came; they may be fewer than asked for
  nKVQYRL100::tInterleavedInputScalingStrategy<f64> readings(nKVQYRL100::iScaler::kScaledF64, volts[0]);
  if (tReader* reader = task ? task->getReader(status) : nullptr) reader->read(kScaledSamples, 1000, readings, &count, nullptr, status);
  MAPIDestroyTask(task, nullptr, status);

  if (count == 1000)
    for (const f64 last : volts[999]) std::printf("%.3f mV, ", last * 1000);
  std::printf("%g samples, status %d\n", static_cast<f64>(count), status.getCode());
  return status.isFatal() || count < 1000;
}

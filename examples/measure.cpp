// What ./run does: known signals go into a simulated OV-P4410, a task reads them, and each sample is checked.
#include <numbers>
#include "example.h"
using namespace nExample;

namespace {
constexpr f64 kWantedRate = 9900;
constexpr u64 kSampleCount = 400;
constexpr f64 kTolerance = 5e-6;  // V: four steps of the converter

f64 sine(f64 hertz, f64 seconds) { return std::sin(2 * std::numbers::pi * hertz * seconds); }
struct tSignal {
  const char* name;
  f64 (*volts)(f64 seconds);
};
// The square wave looks 10 µs ahead, so that its first sample isn't decided by sin(0) = 0, which
// would give -2.5 V. The signals must stay inside the 10 V set below: at the wanted rate the ramp
// ends at 200 * 399 / 9900, about 8.06 V.
constexpr tSignal kSignals[] = {{"sine, 50 Hz", [](f64 t) { return 5 * sine(50, t); }},
                                {"square, 70 Hz", [](f64 t) { return sine(70, t + 1e-5) > 0 ? 2.5 : -2.5; }},
                                {"ramp", [](f64 t) { return 200 * t; }},
                                {"dying ring", [](f64 t) { return 9 * std::exp(-60 * t) * sine(100, t); }}};
// The channel string in `main`, ai0:3, must name as many inputs as there are signals.
constexpr std::size_t kChannelCount = std::size(kSignals);

std::string draw(const std::vector<f64>& values) {  // one line of bars, from the lowest value to the highest
  constexpr const char* kBars[] = {"▁", "▂", "▃", "▄", "▅", "▆", "▇", "█"};
  constexpr std::size_t kWidth = 40;
  const auto [low, high] = std::ranges::minmax(values);
  std::string picture;
  for (std::size_t column = 0; column < kWidth; ++column) {
    // Each column shows one value, without averaging: with 400 values, column 3 takes number 3 *
    // 400 / 40 = 30. Equal values would divide by zero, so they get height 0, the lowest bar.
    const f64 height = high > low ? (values[column * values.size() / kWidth] - low) / (high - low) : 0;
    picture += kBars[std::lround(height * (std::size(kBars) - 1))];
  }
  return picture;
}
}

int main() {
  tHost host;
  const auto turbine = host.network.addDevice(u"Turbine", kOVP4410);
  for (u32 i = 0; i < kChannelCount; ++i) host.network.getModule(turbine.banks[0]).inputs[i].signal = kSignals[i].volts;
  host.network.open(host.status);
  std::puts("A simulated OV-P4410, \"Turbine\", is up. Known signals are on the four inputs of its first bank.");

  tUserTask task(host.status);
  task.add(u"TurbineBank1/ai0:3", kAnalogInput, kVoltage);
  task.set(kInputMinimum, -10);
  task.set(kInputMaximum, 10);
  task.setClock(kWantedRate, kFinite, kSampleCount);
  // The expected values below must be worked out for the times of the real rate; with the wanted
  // one they would drift away from the samples.
  const f64 rate = task.getTiming(kSampleRate);
  const std::vector<f64> samples = task.read(kSampleCount);
  if (samples.size() < kSampleCount * kChannelCount) return host.finish(false);
  std::printf("A task asks for %g samples a second, gets the device's next rate, %g, and reads %g of each input.\n\n", kWantedRate, rate,
              static_cast<f64>(kSampleCount));

  std::puts("channel  range        signal         peak put in  peak read   worst error  what was read");
  bool isRight = true;
  for (std::size_t channel = 0; channel < kChannelCount; ++channel) {
    std::vector<f64> putIn, read;
    f64 worst = 0;
    for (u64 i = 0; i < kSampleCount; ++i) {
      putIn.push_back(kSignals[channel].volts(i / rate));
      // All channels of one sample stand together: sample 2 of channel 1 is at 2 * 4 + 1 = 9.
      read.push_back(samples[i * kChannelCount + channel]);
      const f64 error = std::abs(read.back() - putIn.back());
      worst = std::max(worst, error);
      isRight = isRight && error < kTolerance;
    }
    const tVector<tCIWString> name{task.names[channel]};
    std::printf("ai%zu      %g to %g V  %-13s  %.6f V   %.6f V  %.1f µV       %s\n", channel, task.get(kInputRangeLow, name),
                task.get(kInputRangeHigh, name), kSignals[channel].name, std::ranges::max(putIn), std::ranges::max(read), worst * 1e6,
                draw(read).c_str());
  }
  // This comes before the wrong setting, whose error would hide a real one.
  if (host.status.isFatal() || !isRight) return host.finish(false);

  std::puts("\nNow a wrong setting: up to 50 V.\n");
  task.set(kInputMaximum, 50);
  task.verify();
  // Takes the expected error out of the host's status. Left there, it would make `finish` return
  // 1, although the refusal is what this part wants.
  const tStatus2 refusal = std::exchange(host.status, {});
  if (refusal.isFatal()) std::fputs(explainError(refusal).c_str(), stdout);
  return host.finish(refusal.isFatal());
}

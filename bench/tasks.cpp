// packages: libsigrok-dev
// modules: libsigrok
#include "comparison.h"
#include "kernel/tSimulatedHardware.h"
#include "kvgufu/text.h"
#include "kvgufu/windows.h"
#include "tAcquisition.h"

#include <libsigrok/libsigrok.h>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>

extern "C" i32 DllMain(tModule module, u32 reason, void* reserved);

namespace {
using namespace nHostTest;
using nKVQYRL100::iScaler;

constexpr u32 kOVP4410 = 0x7945, kChannelCount = 8, kFrameCount = 10000;
constexpr f64 kRate = 10000, kOtherRate = 25000;

void demand(bool holds, const char* what) {  // the time of a failure means nothing
  if (holds) return;
  std::fprintf(stderr, "Failed: %s\n", what);
  std::abort();
}

class tRack {  // the host with "Dev0" and the devices behind it
 public:
  explicit tRack(u32 deviceCount) {
    tStatus2 status;
    for (u32 device = 0; device < deviceCount; ++device) hardware.addDevice(formatWide("Dev%u", device), kOVP4410);
    hardware.open(status);
    demand(status == 0, "bring-up");
  }

 private:
  const tLoadedLibrary library{DllMain, "kvovru.dll"};
  tSimulatedHardware hardware;
};

tWString listInputs(u32 deviceCount) {
  tWString names;
  for (u32 device = 0; device < deviceCount; ++device)
    names += formatWide("%sDev%uBank1/ai0:3,Dev%uBank2/ai0:3", names.empty() ? "" : ",", device, device);
  return names;
}

void commitAt(tAcquisition& task, f64 rate) {
  task.setTiming(kSampleRate, rate);
  task.verify();
  if (task.run(&nKVTOQ100::iTask::commit) != 0) demand(false, task.takeError().c_str());
}

void commitNew(tAcquisition& task) {
  task.setTiming(kSampleTimingType, kSampleClock);
  commitAt(task, kRate);
}

// Codes to volts

// Scales other frames again in the pieces in which a reader has handed its own over, with the scalers that it has lent.
class tRepeatingStrategy : public nKVQYRL100::tInterleavedInputScalingStrategy<f64> {
 public:
  explicit tRepeatingStrategy(f64* volts) : tInterleavedInputScalingStrategy(iScaler::kScaledF64, volts) {}
  void scale(u64, u64, void* const*, const u32* frameSize, u64 sampleCount, tStatus2&) override {
    demand(*frameSize == kFrameSize, "the size of a frame");
    pieces.push_back(sampleCount);
  }
  void repeat(i32* codes, tStatus2& status) {
    u64 done = 0;
    for (const u64 count : pieces) {
      void* frames = codes + done * kChannelCount;
      tInterleavedInputScalingStrategy::scale(kFrameCount, done, &frames, &kFrameSize, count, status);
      done += count;
    }
  }

 private:
  static constexpr u32 kFrameSize = kChannelCount * sizeof(i32);
  std::vector<u64> pieces;
};

class tScaling {  // random codes, and a running task of an OV-P4410 that makes volts of them
 public:
  tScaling() {
    task.setFinite(kRate, kFrameCount);
    task.start();
    if (auto* reader = task.task->getReader(task.status)) reader->read(1, kFrameCount, strategy, nullptr, nullptr, task.status);

    // The peers get the constants of the first channel; with nominal calibration all channels have them.
    constexpr i32 kLargestCode = (1 << 23) - 1;
    codes[kChannelCount] = kLargestCode;
    scale();
    offset = volts[0];
    gain = (volts[kChannelCount] - offset) / kLargestCode;
    demand(task.status == 0 && gain > 0, "read");

    std::minstd_rand random;
    for (i32& code : codes) code = std::uniform_int_distribution(-kLargestCode, kLargestCode)(random);
  }

  void scale() { strategy.repeat(codes.data(), task.status); }
  template <class T>
  void demandVolts(const std::vector<T>& values) const {
    for (std::size_t i = 0; i < codes.size(); ++i) demand(std::abs(values[i] - (codes[i] * gain + offset)) < 1e-5, "the same volts");
  }

  std::vector<i32> codes = std::vector<i32>(kFrameCount * kChannelCount);
  std::vector<f64> volts = std::vector<f64>(codes.size());
  f64 offset = 0, gain = 0;

 private:
  const tRack rack{1};
  tAcquisition task{listInputs(1)};
  tRepeatingStrategy strategy{volts.data()};
};

void scaleByTask(benchmark::State& state) {
  tScaling scaling;
  for ([[maybe_unused]] auto round : state) scaling.scale();
  scaling.demandVolts(scaling.volts);
}

void scaleByLoop(benchmark::State& state) {
  tScaling scaling;
  const f64 offset = scaling.offset, gain = scaling.gain;
  for ([[maybe_unused]] auto round : state) {
    for (std::size_t i = 0; i < scaling.codes.size(); ++i) scaling.volts[i] = scaling.codes[i] * gain + offset;
    benchmark::DoNotOptimize(scaling.volts.data());
    benchmark::ClobberMemory();
  }
}

void scaleBySigrok(benchmark::State& state) {
  tScaling scaling;
  const auto toRational = [](f64 value) { return sr_rational{std::llround(value * 0x1p52), u64{1} << 52}; };
  sr_analog_encoding encoding{.unitsize = sizeof(i32), .is_signed = true, .scale = toRational(scaling.gain), .offset = toRational(scaling.offset)};
  GSList channels[kChannelCount] = {};  // only their number counts
  for (u32 i = 1; i < kChannelCount; ++i) channels[i - 1].next = &channels[i];
  sr_analog_meaning meaning{.mq = SR_MQ_VOLTAGE, .unit = SR_UNIT_VOLT, .channels = channels};
  sr_analog_spec digits{};
  const sr_datafeed_analog packet{scaling.codes.data(), kFrameCount, &encoding, &meaning, &digits};
  std::vector<float> volts(scaling.codes.size());
  for ([[maybe_unused]] auto round : state) sr_analog_to_float(&packet, volts.data());
  scaling.demandVolts(volts);
}

const tComparison besideLoop("10,000 frames of 8 codes to volts; a plain loop", scaleByTask, scaleByLoop, 4);
const tComparison besideSigrok("10,000 frames of 8 codes to volts; sr_analog_to_float", scaleByTask, scaleBySigrok, 1);

// From creation to commit

// New tasks of all inputs, one after the other. The host knows no other devices, so that a small task doesn't pay for those of a large one.
template <u32 deviceCount, u32 taskCount>
void commitNewTasks(benchmark::State& state) {
  const tRack rack(deviceCount);
  const tWString inputs = listInputs(deviceCount);
  for ([[maybe_unused]] auto round : state)
    for (u32 i = 0; i < taskCount; ++i) {
      std::optional<tAcquisition> task(inputs);
      commitNew(*task);
      state.PauseTiming();
      task.reset();
      state.ResumeTiming();
    }
}

void commitNewRates(benchmark::State& state) {
  const tRack rack(1);
  tAcquisition task(listInputs(1));
  commitNew(task);
  f64 rate = kRate, next = kOtherRate;
  for ([[maybe_unused]] auto round : state) {
    state.PauseTiming();
    task.run(&nKVTOQ100::iTask::unreserve);  // only then the rate may change; as with new tasks, the way down isn't timed
    std::swap(rate, next);
    state.ResumeTiming();
    commitAt(task, rate);
  }
}

const tComparison manyDevices("Create and commit a task of 16 devices; 8 tasks of 2", commitNewTasks<16, 1>, commitNewTasks<2, 8>, 1.5);
const tComparison newRate("Commit 8 channels at a new rate; a new task", commitNewRates, commitNewTasks<1, 1>, 0.5);
}

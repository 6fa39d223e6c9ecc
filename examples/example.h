// What the examples share: the host with the library and a simulated network, a task that ends with its scope, and errors in words.
#pragma once
#include <cmath>
#include <cstdio>
#include <string>
#include <vector>
#include "kernel/tSimulatedHardware.h"
#include "kvgufu/windows.h"
#include "kvqyai/errorText.h"
#include "kvqyai/genericAttributes.h"

extern "C" i32 DllMain(tModule module, u32 reason, void* reserved);  // the library's entry

namespace nExample {
using namespace nKVQYAI100;
using namespace nKVRVTA100;
using nKVQYRL100::iScaler;

inline constexpr u32 kOVP4410 = 0x7945, kOVP4420 = 0x7941, kOVP4450 = 0x7943;  // product numbers

// The host with the library in it. Add devices to `network`, which stands in for yours, and open it.
struct tHost {
  const tLoadedLibrary library{DllMain, "kvovru.dll"};
  nHostTest::tSimulatedHardware network;
  tStatus2 status;  // every step adds to it; after an error the next ones do nothing

  // What `main` returns: 0 when no step failed and the result is as it should be.
  int finish(bool isRight) const {
    if (status.isFatal())
      std::fputs(explainError(status).c_str(), stdout);
    else if (!isRight)
      std::puts("That is not what it should be.");
    if (status == kStatusUnexpected) std::puts("Perhaps the device isn't up: `network.open` comes between `addDevice` and the first task.");
    return status.isFatal() || !isRight;
  }
};

// A task of the host, without the arguments that the examples leave empty. Settings are for all of its channels or devices.
class tUserTask {
 public:
  explicit tUserTask(tStatus2& status) : status(status) { MAPICreateTask(task, u"", u"", u"", nullptr, u"", status); }
  tUserTask(tTask* created, tStatus2& status) : task(created), status(status) {}
  ~tUserTask() { MAPIDestroyTask(task, nullptr, status); }
  tUserTask(const tUserTask&) = delete;
  tUserTask& operator=(const tUserTask&) = delete;

  void add(const tWString& channels, i32 type, i32 usage) {
    const bool areLines = type == kDigitalInput || type == kDigitalOutput;  // these make one channel together
    MAPICreateChannel(task, u"", channels, usage, type, areLines, u"", names, status);
  }
  template <class K, class T = typename tAttributeKey<K>::tValue>
  void set(tAttributeKey<K> key, const std::type_identity_t<T>& value, const tVector<tCIWString>& channels = {}) {
    setTaskChannelAttribute<T>(task, channels, key, value, status);
  }
  template <class K, class T = typename tAttributeKey<K>::tValue>
  void setTiming(tAttributeKey<K> key, const std::type_identity_t<T>& value) {
    setTaskTimingAttribute<T>(task, {}, key, value, status);
  }
  void setClock(f64 rate, i32 mode, u64 samplesPerChannel) {
    setTiming(kSampleTimingType, kSampleClock);
    setTiming(kSampleRate, rate);
    setTiming(kSampleMode, mode);
    setTiming(kSamplesPerChannel, samplesPerChannel);
  }

  // These give what the device really does, which may differ from what was set.
  template <class K, class T = typename tAttributeKey<K>::tValue>
  T get(tAttributeKey<K> key, const tVector<tCIWString>& channels = {}) {
    T value{};
    getTaskChannelAttribute(task, channels, key, value, status);
    return value;
  }
  template <class K, class T = typename tAttributeKey<K>::tValue>
  T getTiming(tAttributeKey<K> key) {
    T value{};
    getTaskTimingAttribute(task, {}, key, value, status);
    return value;
  }

  void run(void (nKVTOQ100::iTask::*step)(tStatus2&)) {
    if (task) (task->*step)(status);
  }
  void verify() { run(&tTask::verify); }
  void start() { run(&tTask::start); }
  void stop() { run(&tTask::stop); }
  template <class T>
  T* query() {  // another interface of the task; null after an error
    return task ? nKVVUX100::objectCast<T>(task->queryInterface(nKVVUX100::classOf<T>(), status), status) : nullptr;
  }

  // Values are f64, or u32 for the states of lines; the channels of a sample stand side by side. Returns only what came: that may be less than asked
  // for, without an error, when a finite task ends or the time is up.
  template <class T = f64>
  std::vector<T> read(u64 samplesPerChannel) {
    std::vector<T> values(samplesPerChannel * names.size());
    nKVQYRL100::tInterleavedInputScalingStrategy<T> strategy(kFormat<T>, values.data());
    u64 count = 0;
    if (tReader* reader = need(&tTask::getReader)) reader->read(kMode<T>, samplesPerChannel, strategy, &count, nullptr, status);
    values.resize(count * names.size());
    return values;
  }
  template <class T>
  void write(std::vector<T> values) {
    nKVQYRL100::tInterleavedOutputScalingStrategy<T> strategy(kFormat<T>, values.data());
    if (tWriter* writer = need(&tTask::getWriter)) writer->write(kMode<T>, values.size() / names.size(), strategy, nullptr, nullptr, status);
  }

  tTask* task = nullptr;
  tVector<tCIWString> names;  // of its channels

 private:
  template <class T>
  static constexpr auto kFormat = std::is_same_v<T, f64> ? iScaler::kScaledF64 : iScaler::kLineStatesU32;
  template <class T>
  static constexpr i32 kMode = std::is_same_v<T, f64> ? kScaledSamples : kLineStates;
  template <class T>
  T* need(T* (tTask::*get)(tStatus2&)) {  // a task has a reader only for inputs, a writer only for outputs
    constexpr i32 kNothingToReadOrWrite = -200092;
    T* found = task ? (task->*get)(status) : nullptr;
    if (!found) status.setCode(kNothingToReadOrWrite, "example");
    return found;
  }
  tStatus2& status;
};
}

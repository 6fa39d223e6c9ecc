#pragma once
#include "describeStatus.h"
#include "kvduz/tRouteSpecifier.h"
#include "kvqyai/genericAttributes.h"
#include "kvqyai/hostTest.h"
#include "kvwaj/hostTest.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"
#include "testLines.h"

namespace nHostTest {
// A world whose product table has all test products with lines.
struct tLineTables {
  const tLineProducts lineProducts;
  const tTwoSegmentChassis twoSegments;
};
struct tLineWorld : private tLineTables, public tTestWorld {
  static constexpr u32 kParallel = tLineProducts::kParallelModule, kSerial = tLineProducts::kSerialModule;
  tLineWorld(std::initializer_list<u32> moduleProducts, u32 chassisProduct = tTestProducts::kChassis) : tTestWorld(chassisProduct, moduleProducts) {}
  u32& lines(i32 port) { return hardware.getChassis(chassis).lines[port]; }
};

// A task with channels of lines, as a user handles it. All calls share one status.
class tLineTask {
 public:
  tLineTask(i32 channelType, std::initializer_list<const char16_t*> channels, const char16_t* remoteHost = u"") : channelType(channelType) {
    nKVQYAI100::MAPICreateTask(task, u"lines", u"", u"", nullptr, remoteHost, status);
    for (const char16_t* lines : channels) add(lines);
  }
  ~tLineTask() { nKVQYAI100::MAPIDestroyTask(task, nullptr, status); }
  tLineTask(const tLineTask&) = delete;
  tLineTask& operator=(const tLineTask&) = delete;

  void add(const tWString& lines) {  // one channel for all of them, named like them
    lines.checkAllocation(status);
    tVector<tCIWString> names;
    nKVQYAI100::MAPICreateChannel(task, u"", lines, channelType == kDigitalInput ? kLineInput : kLineOutput, channelType, 1, u"", names, status);
    if (!status.isFatal()) ++channelCount;
  }
  template <class K>
  void setChannel(tAttributeKey<K> key, const tValueOf<K>& value, const tVector<tCIWString>& channels = {}) {
    nKVQYAI100::setTaskChannelAttribute<tValueOf<K>>(task, channels, key, value, status);
  }
  template <class K>
  void setTiming(tAttributeKey<K> key, const tValueOf<K>& value) {
    nKVQYAI100::setTaskTimingAttribute<tValueOf<K>>(task, {}, key, value, status);
  }
  template <class K>
  void setDevice(tAttributeKey<K> key, const tValueOf<K>& value) {
    nKVQYAI100::setTaskDeviceAttribute<tValueOf<K>>(task, {}, key, value, status);
  }
  template <class K>
  tValueOf<K> getChannel(tAttributeKey<K> key) {
    return get<K>(&nKVQYAI100::getTaskChannelAttribute<tValueOf<K>>, key);
  }
  template <class K>
  tValueOf<K> getTiming(tAttributeKey<K> key) {
    return get<K>(&nKVQYAI100::getTaskTimingAttribute<tValueOf<K>>, key);
  }
  template <class K>
  tValueOf<K> getDevice(tAttributeKey<K> key) {
    return get<K>(&nKVQYAI100::getTaskDeviceAttribute<tValueOf<K>>, key);
  }

  void useClock(u64 samples = 1000, i32 mode = kFinite) {
    setTiming(kSampleTimingType, kSampleClock);
    setTiming(kSampleMode, mode);
    setTiming(kSamplesPerChannel, samples);
  }
  void detectChanges(const tVector<tCIWString>& rising, const tVector<tCIWString>& falling = {}) {
    setTiming(kSampleTimingType, kChangeDetection);
    setTiming(kChangeDetectionLines1, rising);
    setTiming(kChangeDetectionLines2, falling);
  }

  // Each gives the status in short, "0" for success, and clears it.
  std::string result() {
    const std::string text = describe(status);
    status.clear();
    return text;
  }
  std::string verify() { return task->verify(status), result(); }
  std::string commit() { return task->commit(status), result(); }
  std::string start() { return task->start(status), result(); }
  std::string stop() { return task->stop(status), result(); }

  // The values of all channels, sample by sample.
  void write(std::vector<u32> values) {
    nKVQYRL100::tInterleavedOutputScalingStrategy<u32> strategy(nKVQYRL100::iScaler::kLineStatesU32, values.data());
    if (nKVQYAI100::tWriter* writer = task->getWriter(status))
      writer->write(kLineStates, values.size() / channelCount, strategy, nullptr, nullptr, status);
  }
  std::vector<u32> read(u64 samples = 1) {
    std::vector<u32> values(samples * channelCount);
    nKVQYRL100::tInterleavedInputScalingStrategy<u32> strategy(nKVQYRL100::iScaler::kLineStatesU32, values.data());
    u64 count = 0;
    if (nKVQYAI100::tReader* reader = task->getReader(status)) reader->read(kLineStates, samples, strategy, &count, nullptr, status);
    values.resize(count * channelCount);
    return values;
  }

  template <class S>
  std::vector<const S*> findAll() const {  // in the order in which the task got them
    std::vector<const S*> all;
    while (const S* one = getTaskObject(*task).findSettings<S>(all.size())) all.push_back(one);
    return all;
  }
  template <class S>
  const S& settings(std::size_t index = 0) const {
    return *findAll<S>().at(index);
  }
  std::size_t countSettings() const { return getTaskObject(*task).getTaskSettings().size(); }

  nKVQYAI100::tTask* task = nullptr;
  nKVJOXT100::tStatus2 status;

 private:
  static constexpr i32 kLineStates = 2;
  template <class K, class tGetter>
  tValueOf<K> get(tGetter getter, u32 id) {
    tValueOf<K> value{};
    getter(task, {}, id, value, status);
    return value;
  }

  const i32 channelType;
  std::size_t channelCount = 0;
};

// The requests to the primitives of lines since the last call: "T 4100, P 2". T is the timing controller, P the device's transfer,
// S the host's stream, A an adaptor.
inline std::string takeLineRequests(tRecorder& recorder) {
  static constexpr std::pair<std::string_view, const char*> kNames[] = {{"TimingController", "T"},
                                                                        {"TestLineInput", "P"},
                                                                        {"TestLineOutput", "P"},
                                                                        {"DMATransfer", "S"},
                                                                        {"DMAAdaptor", "A"},
                                                                        {"FIFO", "fifo"},
                                                                        {"Batch", "batch"},
                                                                        {"DIODirection", "direction"},
                                                                        {"CartridgeMisc", "misc"},
                                                                        {"CartridgeSPI", "bus"},
                                                                        {"DOPriming", "priming"},
                                                                        {"TestPort", "port"},
                                                                        {"CartridgeProcessor", "processor"},
                                                                        {"MultiCartridge", "lanes"},
                                                                        {"ChangeDetection", "lane"},
                                                                        {"LineFilter", "filter"}};
  std::string text;
  for (const tRecordedRequest& request : recorder.getRequests()) {
    const auto* row =
        std::ranges::find_if(kNames, [&](const auto& one) { return request.supervisorClassName.view().find(one.first) != std::string_view::npos; });
    if (row != std::end(kNames)) text += (text.empty() ? "" : ", ") + (row->second + (" " + std::to_string(request.code)));
  }
  recorder.clear();
  return text;
}

// The routes that are made now, each as "source>destination" without the name of the chassis.
inline std::vector<std::string> listLineRoutes() {
  const auto shorten = [](const tCIWString& terminal) {
    const std::string name = toNarrow(terminal).c_str();
    return name.starts_with("/Dev1/") ? name.substr(6) : name;
  };
  std::vector<std::string> routes;
  for (const nKVDUZ220::tRoute& route : getConnections())
    for (const tCIWString& destination : route.destinations) routes.push_back(shorten(route.source) + ">" + shorten(destination));
  return routes;
}
}

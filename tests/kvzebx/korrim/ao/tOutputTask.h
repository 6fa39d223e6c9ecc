/*
 * Lets tests build analog output tasks and compare what comes of them as short texts and plain
 * records. A tOutputTask gathers errors in its status, which takeStatus() hands over and resets,
 * so the next call shows only what happened since. Likewise takeRequests() empties its recorder,
 * while listRoutes() just looks at the current connections. A tModuleVariant has to be adjusted
 * before its task is made.
 */
#pragma once
#include <gmock/gmock.h>
#include "describeStatus.h"
#include "kvduz/tRouteSpecifier.h"
#include "moduleSettings.h"
#include "outputSettings.h"
#include "tInputTask.h"
#include "tTestWorld.h"

namespace nHostTest {
using namespace nKVOVR100;
using nKVTOQ100::iTask;
using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Not, testing::StartsWith;

class tOutputTask : public tAnalogTask {  // with analog outputs, and written to
 public:
  tOutputTask() : tAnalogTask(kAnalogOutput) {}
  explicit tOutputTask(const tWString& channels) : tOutputTask() { add(channels); }

  void write(const std::vector<f64>& sample) {  // a value for each channel
    // No size goes along with the pointer, so sample must hold a value for every channel of the
    // task.
    nKVQYRL100::tInterleavedOutputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, const_cast<f64*>(sample.data()));
    if (auto* writer = task->getWriter(status)) writer->write(1, 1, strategy, nullptr, nullptr, status);
  }
  std::string takeStatus() { return describe(std::exchange(status, tStatus2())); }
  std::string takeVerdict() { return verify(), takeStatus(); }

  template <class T>
  T settings(std::size_t index = 0) const {
    // A missing setting fails the test without stopping it, so the caller goes on with a default
    // T.
    const T* found = findSettings<T>(index);
    EXPECT_TRUE(found) << "no " << typeid(T).name();
    return found ? *found : T();
  }
  tAODACChannelRecord getConverter() const {
    const auto records = settings<tAORefactorDACSettings>().channels;
    return records.empty() ? tAODACChannelRecord() : records.front();
  }
};

// What is connected now: "Software -> /Dev1/Slot2/ConvertPulse inverted", and " by" the group that it passes.
inline std::vector<std::string> listRoutes() {
  std::vector<std::string> texts;
  for (const nKVDUZ220::tRoute& route : getConnections())
    for (const tCIWString& destination : route.destinations) {
      const std::string group = route.passthroughTerminalGroupName.c_str();
      texts.push_back(std::string(toNarrow(route.source).c_str()) + " -> " + toNarrow(destination).c_str() +
                      (route.signalModifiers ? " inverted" : "") + (group.empty() ? "" : " by " + group));
    }
  return texts;
}

inline std::string takeRequests(tRecorder& recorder) {  // "tBRXCartridgeFIFO 4100, tOutputTimingController 4100"
  std::string text = recorder.listRequests().c_str();
  // Every match is cut out, so "tBRXCartridgeFIFOSupervisor 4100" loses its middle; the loop ends
  // when a search finds none.
  for (std::size_t place; (place = text.find("Supervisor")) != text.npos;) text.erase(place, std::strlen("Supervisor"));
  recorder.clear();
  return text;
}

struct tOutputWorld : tTestWorld {  // "Dev1" with test modules in slots 1 and 2
  tOutputWorld() : tTestWorld(tTestProducts::kChassis, {tTestProducts::kModule, tTestProducts::kModule}) {}
};

struct tModuleVariant : tProductVariant {  // in place of a test product; change `record` before the task is made
  // The original record is copied before the body points the product at the copy. That pointer
  // leads into this object, which must therefore stay in place while the product is in use.
  explicit tModuleVariant(u32 number = tTestProducts::kModule) : tProductVariant(number, number), record(*product.analogOutput) {
    product.analogOutput = &record;
  }
  tOutputRecord record;
  const tAddedProduct added{product, defaults};
};
}

#pragma once
#include <map>
#include "tHiddenTask.h"
#include "tTaskRig.h"

namespace nHostTest {
using tFacts = std::map<std::string, std::string>;  // what can be seen of a task, by what it is: "timing 4932" -> "1000"

// A task of any kind in the hands of its user. It does nothing while the status holds an error, and needs no memory of the host's own.
class tUserTask {
 public:
  static constexpr std::size_t kAllChannels = ~std::size_t{};

  tUserTask(tTaskRig& rig, tStatus2& status);
  ~tUserTask();

  void addChannel(tStatus2& status);  // the next one of its kind
  std::size_t getChannelCount() const { return channelCount; }
  // The attributes of one channel or its device, or those of all; empty: the task has none.
  tVector<iAttribute*> find(tScope scope, u32 id, std::size_t channel) const;
  void set(const tChoice& choice, std::size_t value, std::size_t channel, tStatus2& status);
  void reset(const tChoice& choice, std::size_t channel, tStatus2& status);  // to the default
  void setUp(tStatus2& status);                                              // all channels, and the usual values
  void run(void (nKVTOQ100::iTask::*step)(tStatus2&), tStatus2& status);
  void transfer(tStatus2& status);  // reads or writes a few samples
  void destroy(tStatus2& status) { task.close(status); }
  nKVQYAI100::tTask* get() const { return task.get(); }

  // Runtime primitives go by the names of their supervisors and devices, so that two tasks can be compared.
  tFacts tellState();  // settings, connections, and the samples of the last transfer; comes before the next two
  void tellValues(tFacts& facts) const;
  void tellRequests(const tRecorder& recorder, tFacts& facts) const;

 private:
  template <class T>
  void transferAs(nKVQYRL100::iScaler::tScaledDataFormat format, i32 mode, tStatus2& status);
  std::string nameIDs(std::string text) const;
  tVector<tCIWString> nameChannels(std::size_t channel) const;

  tTaskRig& rig;
  tHandle<&destroyHiddenTask> task;
  std::size_t channelCount = 0;
  std::vector<f64> samples;
  std::map<u64, std::string> primitiveNames;
};

std::string describe(const tUserValue& value);
std::string describe(const tFacts& facts);  // a line for each
tFacts findDifferences(const tFacts& facts, const tFacts& expected);
}

/*
 * Gives the channel tests a task on one simulated bank, samples made of chosen codes, and short
 * ways to read a value, an error or a channel's front-end record. readCodes installs its codes and
 * runs a whole cycle from start to unreserve, so the task can be changed again afterwards.
 * takeReport takes the error out of the task, whereas recordOf verifies first and thus shows what
 * the present attributes lead to.
 */
#pragma once
#include "tBankTask.h"

namespace nHostTest {
using testing::DoubleEq, testing::DoubleNear, testing::IsEmpty;

struct tChannelTask : tBankTask {  // has a sample clock where its bank can't do without
  explicit tChannelTask(tTestBank::tKind kind) : tBankTask(kind) {}
  tChannelTask(tTestBank::tKind kind, const tWString& channels, i32 usage = kVoltage) : tBankTask(kind) { add(channels, usage); }
  void add(const tWString& channels, i32 usage = kVoltage) {
    tBankTask::add(channels, usage);
    if (bank.timing.oversampling) setClock(1000);
  }
};

inline void giveCodes(tBankTask& task, std::function<i32(u32 placeInScan)> codeOf) {  // from now on, in every sample
  task.world.hardware.getChassis(task.world.chassis).makeSample = [=](u64, u8* sample, u32 size) {
    for (u32 place = 0; place < size / sizeof(i32); ++place) {
      const i32 code = codeOf(place);
      std::memcpy(sample + place * sizeof(code), &code, sizeof(code));
    }
  };
}

// What the user reads of the first channel when the scan has these codes.
inline f64 readCodes(tBankTask& task, std::vector<i32> codes) {
  // A scan with more channels than codes, hidden ones included, makes at() throw.
  giveCodes(task, [=](u32 place) { return codes.at(place); });
  std::vector<f64> values(codes.size());
  nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values.data());
  u64 count = 0;
  task.run(&iTask::start);
  // If there is no reader, the values stay 0 and the error waits in the task's status for
  // takeReport.
  if (auto* reader = task.task->getReader(task.status)) reader->read(1, 1, strategy, &count, nullptr, task.status);
  task.run(&iTask::stop);
  task.run(&iTask::unreserve);
  return values[0];
}

inline void setLimits(tInputTask& task, f64 minimum, f64 maximum) {
  task.set(kInputMinimum, minimum);
  task.set(kInputMaximum, maximum);
}
inline std::string takeReport(tInputTask& task) {  // without quotes; "0": no error
  std::string report = task.takeError();
  std::erase(report, '"');
  return report;
}
inline std::string refusal(tInputTask& task) { return task.verify(), takeReport(task); }
inline const tAIFrontEndChannelRecord& recordOf(tBankTask& task, std::size_t placeInScan = 0) {
  // Static because a reference to it is returned when there are no settings or no such place.
  static const tAIFrontEndChannelRecord kNone;
  EXPECT_GE(task.verify(), 0) << task.takeError();
  const auto* settings = task.findSettings<tAIScanningFrontEndSettings>();
  return settings && placeInScan < settings->scan.channels.size() ? settings->scan.channels[placeInScan] : kNone;
}
}

/*
 * Writes the expiration values of outputs and lines once when the watchdog task is reserved,
 * through up to three short-lived hidden tasks: analog outputs, tristate lines, line states.
 * `writeExpirationStates` encloses them between a begin and an end request to the watchdog that
 * `findPeers` looked up. Each task gets its channels first and then passes through `runOnce`,
 * which commits, writes and goes back without a start. A fatal status makes the remaining writers
 * return at once, but does not hold back the end request.
 */
#include "tBRXChassisWatchdogTaskCreationSupervisor.h"
#include "errorCodes.h"
#include "tControlTarget.h"
#include "tError.h"
#include "tHiddenTask.h"
#include "watchdogOutputs.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXChassisWatchdogTaskCreationSupervisor);

namespace nKVOVR100 {
using nKVQYRL100::iScaler, nKVQYRL100::tInterleavedOutputScalingStrategy, nKVTOQ100::iTask;

namespace {
constexpr u32 kBeginExpirationStates = 475, kEndExpirationStates = 476;  // requests to the watchdog

// Refers to the scaling strategy without owning it; the strategy in turn is built on the data of
// the caller's vector, so both have to live until `runOnce` returns.
struct tSample {  // one for each channel
  i32 mode;
  nKVQYRL100::iScalingStrategy& values;
};

// Commits a task whose channels stand, writes the sample if there is one, and goes back.
void runOnce(tHiddenTask& task, const tSample* sample, tStatus2& status) {
  constexpr u32 kOfTheWatchdog = 0;
  task.setOnTiming(kWatchdogInteraction, kOfTheWatchdog, status);
  nKVQYAI100::tWriter* writer = sample && !status.isFatal() ? task->getWriter(status) : nullptr;
  if (sample && !writer) status.setCode(kErrorNoReaderOrWriter, "kvovru");
  task.run(&iTask::verify, status);
  task.run(&iTask::reserve, status);
  if (status.isFatal()) return;

  task.run(&iTask::commit, status);
  tStatus2 uncommitting, unreserving;  // dropped: the states are with the chassis by then, or an earlier error counts
  if (!status.isFatal()) {
    // The count is in samples per channel: with two voltages and one current, three values go out
    // and `written` must be 1.
    u64 written = 0;
    if (writer) writer->write(sample->mode, 1, sample->values, &written, nullptr, status);
    if (writer && written != 1) status.setCode(kStatusUnexpected, "kvovru");
    // Undone only after a commit that worked; `unreserve` below also runs when the commit failed.
    task.run(&iTask::uncommit, uncommitting);
  }
  task.run(&iTask::unreserve, unreserving);
}

// With the widest limits, so that the task takes every value that the module can give.
void addOutput(tHiddenTask& task, const tWString& name, i32 usage, tStatus2& status) {
  if (status.isFatal()) return;
  task.addChannels(name, kAnalogOutput, usage, status);
  if (status == kErrorUnknownDevice) tError(kErrorPhysicalChannelUnknown).value(name, kUsageChannelName).raise(status.clear());
  const tProductDescriptor* module = findOutputProduct(getDeviceOfChannel(name, status), status);
  const tVector<tCIWString> channel{name};
  channel.checkAllocation(status);
  if (status.isFatal()) return;
  nKVQYAI100::setTaskChannelAttribute<f64>(task.get(), channel, kOutputMaximum, module->analogOutput->internal.maximum, status);
  nKVQYAI100::setTaskChannelAttribute<f64>(task.get(), channel, kOutputMinimum, module->analogOutput->internal.minimum, status);
}

// Each string becomes one channel for all its lines, so a task for `settings.lines` takes one
// state word for each string.
tHiddenTask openLineTask(const tVector<tWString>& lines, tStatus2& status) {
  tHiddenTask task(u"", u"", status);
  for (const tWString& line : lines) task.addChannels(line, kDigitalOutput, kLineOutput, status);
  return task;
}
}

void tBRXChassisWatchdogTaskCreationSupervisor::findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) {
  watchdog = lookup.getPrimitiveSupervisor(settings.watchdogID, status);
}

void tBRXChassisWatchdogTaskCreationSupervisor::writeExpirationStates(tControlBlock*, tControlBlock*, tStatus2& status) {
  tControlTarget(watchdog).send(kBeginExpirationStates, std::tuple(), status);
  settings.checkStatus(status);
  // Two voltage channels with one voltage, for example, give kStatusUnexpected, and then none of
  // the three writers opens a task.
  const bool haveTheirValues = settings.voltageChannels.size() == settings.voltages.size() &&
                               settings.currentChannels.size() == settings.currents.size() && settings.lines.size() == settings.lineStates.size();
  if (!haveTheirValues) status.setCode(kStatusUnexpected, "kvovru");
  writeOutputs(status);
  tristateLines(status);
  writeLines(status);

  // A status of its own lets the end request go out after an earlier error as well, so that the
  // begin request does not stay open.
  tLocalStatus own(status);
  tControlTarget(watchdog).send(kEndExpirationStates, std::tuple(), own);
}

void tBRXChassisWatchdogTaskCreationSupervisor::writeOutputs(tStatus2& status) const {
  if (status.isFatal() || (settings.voltages.empty() && settings.currents.empty())) return;
  tHiddenTask task(u"", u"", status);
  for (const tWString& name : settings.voltageChannels) addOutput(task, name, kVoltage, status);
  for (const tWString& name : settings.currentChannels) addOutput(task, name, kCurrent, status);
  task.setOnTiming(kHardwareTimedOnDemand, 1, status);

  // Voltages first, then currents, because the channels were added in that order: two voltages and
  // one current make {v0, v1, i0}.
  tVector<f64> values = settings.voltages;
  values.insert(values.end(), settings.currents.begin(), settings.currents.end());
  values.checkAllocation(status);
  tInterleavedOutputScalingStrategy<f64> strategy(iScaler::kScaledF64, values.data());
  const tSample sample{nKVQYAI100::kScaledSamples, strategy};
  runOnce(task, &sample, status);
}

void tBRXChassisWatchdogTaskCreationSupervisor::tristateLines(tStatus2& status) const {
  if (status.isFatal() || settings.tristateLines.empty()) return;
  tHiddenTask task = openLineTask(settings.tristateLines, status);
  task.setOnChannels(kLineTristate, 1, status);
  runOnce(task, nullptr, status);
}

void tBRXChassisWatchdogTaskCreationSupervisor::writeLines(tStatus2& status) const {
  if (status.isFatal() || settings.lines.empty()) return;
  tHiddenTask task = openLineTask(settings.lines, status);
  tVector<u32> states = settings.lineStates;
  states.checkAllocation(status);
  tInterleavedOutputScalingStrategy<u32> strategy(iScaler::kLineStatesU32, states.data());
  const tSample sample{nKVQYAI100::kLineStates, strategy};
  runOnce(task, &sample, status);
}
}

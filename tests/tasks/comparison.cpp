#include "comparison.h"
#include <sstream>

namespace nHostTest {
using nKVTOQ100::iTask;

namespace {
// Where the history may show. Facts go by the start of their names.
constexpr std::string_view kMayDiffer[] = {
    "settings tUnknown",  // deferred routes stand in the order of their making, with the device's last answer: the connections count
    "value 12552",        // the first verify moves the lines of clocked parallel modules to the chassis's wider ports
    // What a kind of trigger has made of its source and levels still reads back when another kind has taken over.
    "value 5127",
    "value 5172",
    "value 4985",
    "value 5143",
    "value 5013",
    "value 5014",
    "value 5122",
    "value 5123",
    "value 5153",
    "value 5154",
};
// Primitives that a task no longer needs may stay with it, as long as they get no requests.
constexpr std::string_view kMayStay[] = {"settings tBRXChassisSyncMonitorSupervisor",  "settings tChassisCorratTimestampSupervisor",
                                         "settings tTimestampCorrelationSupervisor",   "settings tChassisCorratTimeTriggerSupervisor",
                                         "settings tKernelModeTimeTriggerCoordinator", "settings tUserModeTime",
                                         "settings tBRXCartridgeFIFOSupervisor",       "settings tRouteSupervisor",
                                         "settings tBRXCartridgeRemovalSupervisor"};

constexpr std::string_view kOfTheTimebase[] = {"value 4867", "value 4872", "value 6379", "value 8904"};  // lines leave it while they do not use it

bool isExcepted(const tTaskKind& kind, const std::string& name, const std::string& fact, tFacts& ofNewTask) {
  const auto begins = [&](std::string_view start) { return name.starts_with(start); };
  const bool usesTimebase = ofNewTask["connections"].find("SampleClockTimebase\" >") != std::string::npos;
  if (std::ranges::any_of(kOfTheTimebase, begins)) return !usesTimebase && (kind.channelType == kDigitalInput || kind.channelType == kDigitalOutput);
  if (std::ranges::none_of(kMayStay, begins)) return std::ranges::any_of(kMayDiffer, begins);
  std::istringstream needed(ofNewTask[name]);
  for (std::string primitive; std::getline(needed >> std::ws, primitive, ';');)
    if (fact.find(primitive) == fact.npos) return false;
  return true;
}
}

tFacts observeRun(tUserTask& task) {
  tStatus2 status;
  task.run(&iTask::unreserve, status);
  task.run(&iTask::verify, status);
  // Of several channels with the same fault, the report may name any.
  if (status.isFatal()) return {{"result", std::to_string(status.getCode()) + " at the verify"}};
  const tRecorder recorder;
  task.run(&iTask::start, status);
  task.transfer(status);
  tFacts facts = task.tellState();
  if (!status.isFatal()) task.tellValues(facts);
  tStatus2 onTheWayDown;
  task.run(&iTask::unreserve, onTheWayDown);
  task.tellRequests(recorder, facts);
  facts["result"] = std::to_string(std::min(status.getCode(), 0));  // a warning comes only from the verify that compiles
  return facts;
}

tFacts compare(const tTaskKind& kind, tFacts facts, tFacts expected) {
  const std::string result = facts["result"], newResult = expected["result"];
  if (result != newResult) return {{"result " + result, "IN PLACE OF " + newResult}};
  tFacts differences = findDifferences(facts, expected);
  std::erase_if(differences, [&](const auto& difference) { return isExcepted(kind, difference.first, facts[difference.first], expected); });
  return differences;
}
}

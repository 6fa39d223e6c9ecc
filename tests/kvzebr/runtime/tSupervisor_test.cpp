/*
 * Checks how tSupervisor finds the methods of a derived class in its kSteps table, calls them for
 * phases and control codes, and undoes them. The small supervisor here writes each call into a
 * log, so the log shows both the order and that nothing runs twice.
 */
#include "tSupervisor.h"
#include <gtest/gtest.h>
#include "moduleSettings.h"

using namespace ::nKVHARLEK_1_0;
using namespace nKVWAJ100;
using nKVOVR100::tBrindleBatchSettings, nKVOVR100::tBRXCartridgeTimerSettings;

namespace {
class tSwitchSupervisor : public tSupervisor<tSwitchSupervisor, tBrindleBatchSettings> {
 public:
  void hold(tControlBlock*, tControlBlock*, tStatus2&) { log += "reserve "; }
  void turnOn(tControlBlock*, tControlBlock* reply, tStatus2& status) {
    log += "on ";
    // Control may be called without a reply block.
    if (reply) reply->writeU32(settings.parameter, status);
  }
  void turnOff(tControlBlock*, tControlBlock*, tStatus2&) { log += "off "; }
  static constexpr tStep kSteps[] = {{kPhaseReserve, &tSwitchSupervisor::hold},
                                     {kControlCommit, &tSwitchSupervisor::turnOn},
                                     {kControlUncommit, &tSwitchSupervisor::turnOff}};
  std::string log;
};
}

TEST(tSupervisor, runsItsStepsAndTakesThemBack) {
  tStatus2 status;
  tSwitchSupervisor supervisor;
  tBrindleBatchSettings settings;
  settings.parameter = 7;
  supervisor.initialize(settings, nullptr, status);
  supervisor.reserve(status);
  tControlBlock reply(4, status);
  supervisor.control(kControlCommit, nullptr, &reply, status);
  EXPECT_EQ(reply.readU32(status), 7u);
  EXPECT_EQ(status, 0);
  // kControlStart is not in the table. kPhaseReserve is, but as a phase, so control must refuse it
  // too.
  for (const u32 unknown : {u32{kControlStart}, u32{kPhaseReserve}}) {
    supervisor.control(unknown, nullptr, nullptr, status);
    EXPECT_EQ(status, kStatusNotSupported);
    status.clear();
  }
  supervisor.abort(status);
  supervisor.abort(status);
  supervisor.unreserve(status);
  // The first abort takes the commit back; the second finds nothing to undo. Unreserving adds
  // nothing, as no step stands for it in the table.
  EXPECT_EQ(supervisor.log, "reserve on off ");
  supervisor.updateSettings(tBRXCartridgeTimerSettings(), status);
  EXPECT_EQ(status, kStatusNoInterface);
}

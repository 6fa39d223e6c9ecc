/*
 * Turns the description of an output into the settings of the priming primitive and adds the
 * requests that make it act. initialize() must run first, because compile() registers this object
 * with the `operations` kept there. At commit it decides by the compiled settings which request to
 * add; serial priming is added separately, when the owner asks for it.
 */
#include "tTessikChassisDOPrimingSubExpert.h"

#include "numbers.h"
#include "runtimeNames.h"

namespace nKVOVX100 {
namespace {
enum tPrimingRequest : u32 { kPrimeLanes = 460, kSkipPriming = 461, kPrimeSerialModules = 462 };
enum tPrimingMode : u32 { kParallelMode = 1, kSerialMode = 7 };
}

tTessikChassisDOPrimingSubExpert::~tTessikChassisDOPrimingSubExpert() {
  tStatus2 own;  // nobody is left to hear of an error
  priming.uncommit(own);
}

void tTessikChassisDOPrimingSubExpert::initialize(iTaskFacade* task, nKVJWX100::iDigControlProviderExpert& newOperations, const tGUID& chassis,
                                                  tStatus2& status) {
  operations = &newOperations;
  priming.initialize(task, chassis, {"nKVOVR100::tTessikChassisDOPrimingSupervisor", kOutputPrimingKind}, status);
}

void tTessikChassisDOPrimingSubExpert::compile(const tOutput& output, tStatus2& status) {
  if (status.isFatal()) return;
  nKVOVR100::tTessikChassisDOPrimingSettings& settings = priming.getSettings();
  settings.streamID = output.adaptorID;
  settings.timingID = output.timingID;
  settings.isOutput = output.isClocked;
  // Lanes are primed if the chassis's memory holds the samples, or if a clock drives parallel
  // lines.
  settings.isEnabled = output.usesOnboardMemory || (output.isClocked && !output.hasSerialLines);
  settings.mode = output.hasSerialLines ? kSerialMode : kParallelMode;
  settings.laneMask = 0;
  // Emptied first, so that a further compile doesn't append to the lanes of the last one.
  settings.lineMasks = tVector<u32>();
  for (const nKVOVR100::tPortLineMask& lane : output.lanes) {
    // `lineMasks` has entries only for the lanes given, in their order. Ports 0 and 2 with masks
    // 255 and 15 give a `laneMask` of 5 and the list 255, 15.
    settings.laneMask |= bitOf(lane.port);
    settings.lineMasks.push_back(lane.lineMask);
  }
  settings.lineMasks.checkAllocation(status);
  operations->registerControlProvider(this, nKVJWX100::kInFront, nKVJWX100::kBehind, status);
  priming.commit(status, kUpdateFlagSet);
}

void tTessikChassisDOPrimingSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (code != nKVWAJ100::kControlCommit) return;
  const nKVOVR100::tTessikChassisDOPrimingSettings& settings = priming.getSettings();
  // A clocked output that isn't enabled, such as one with serial lines, adds nothing here;
  // addSerialPriming() serves it later.
  if (settings.isEnabled || !settings.isOutput) tControlList(adder, status).add(priming, settings.isEnabled ? kPrimeLanes : kSkipPriming);
}

void tTessikChassisDOPrimingSubExpert::addSerialPriming(tControlOperationAdder& adder, tStatus2& status) {
  tControlList(adder, status).add(priming, kPrimeSerialModules);
}
}

KV_REGISTER_CLASS(nKVOVX100::tTessikChassisDOPrimingSubExpert);

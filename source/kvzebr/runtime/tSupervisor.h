#pragma once
#include "tSettings.h"
#include "tSupStateTracker.h"

namespace nKVHARLEK_1_0 {
using tControlBlock = nKVWAJ100::tFixedSizeControlParameterBlock;
struct tParameterBlockValidateHelper {  // for steps that cannot do without a block
  static void checkPointer(const tControlBlock* block, tStatus2& status) {
    if (!block) status.setCode(kStatusNullReference, "kvovru");
  }
};

// Base of the supervisors that run in this process. T lists in `kSteps` what it does, by control code or phase; phases without a step
// do nothing, other codes are refused. Each step is told to the state tracker, which knows what `abort` has to take back.
template <class T, class S>
class tSupervisor : public nKVWAJ100::iPrimitiveSupervisor {
 public:
  struct tStep {
    u32 code;
    void (T::*run)(tControlBlock* request, tControlBlock* reply, tStatus2& status);  // phases have no blocks
  };
  void initialize(const nKVWAJ100::iPrimitiveSettings& newSettings, tObject*, tStatus2& status) override {
    if (status.isFatal()) return;
    tracker = {};
    for (const tStep& step : T::kSteps) tracker.setTakesPartIn(step.code, status);
    bracket(nKVWAJ100::kPhaseInitialize, status, [&] { updateSettings(newSettings, status); });
  }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& newSettings, tStatus2& status) override {
    const S* own = objectCast<const S>(&newSettings, status);
    if (!own) return;
    settings = *own;
    settings.checkStatus(status);
  }
  void connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override {
    bracket(nKVWAJ100::kPhaseConnect, status, [&] { findPeers(lookup, status); });
  }
  void prepare(tStatus2& status) override { runPhase(nKVWAJ100::kPhasePrepare, status); }
  void reserve(tStatus2& status) override { runPhase(nKVWAJ100::kPhaseReserve, status); }
  void unreserve(tStatus2& status) override { runPhase(nKVWAJ100::kPhaseUnreserve, status); }
  void unprepare(tStatus2& status) override { runPhase(nKVWAJ100::kPhaseUnprepare, status); }
  void disconnect(tStatus2& status) override {
    struct tNobody : nKVWAJ100::iSupervisorLookup {
      nKVWAJ100::iPrimitiveSupervisor* getPrimitiveSupervisor(u32, tStatus2&) override { return nullptr; }
    } nobody;
    bracket(nKVWAJ100::kPhaseDisconnect, status, [&] { findPeers(nobody, status); });
  }
  void control(u32 code, tControlBlock* request, tControlBlock* reply, tStatus2& status) override {
    const tStep* step = isPhase(code) ? nullptr : findStep(code);
    if (!step) status.setCode(kStatusNotSupported, "kvovru");
    bracket(code, status, [&] { (static_cast<T*>(this)->*step->run)(request, reply, status); });
  }
  void abort(tStatus2& status) override {  // back to where it was reserved
    bracket(nKVWAJ100::kPhaseAbort, status, [&] { unwindSupervisorControlOperations(tracker, *this, status); });
  }

 protected:
  virtual void findPeers(nKVWAJ100::iSupervisorLookup&, tStatus2&) {}  // supervisors that the settings name by ID; null again after `disconnect`

  S settings;
  nKVYOSK100::tSupStateTracker tracker;

 private:
  static constexpr bool isPhase(u32 code) {
    using namespace nKVWAJ100;
    return code >= kPhaseInitialize && code <= kPhaseAbort && code != kControlPreStart && code != kControlPostStop;
  }
  static const tStep* findStep(u32 code) {
    for (const tStep& step : T::kSteps)
      if (step.code == code) return &step;
    return nullptr;
  }
  template <class tWork>
  void bracket(u32 code, tStatus2& status, const tWork& work) {
    if (status.isFatal()) return;
    tracker.beginControlOperation(static_cast<i32>(code), status);
    work();
    tracker.endControlOperation(static_cast<i32>(code), status);
  }
  void runPhase(u32 code, tStatus2& status) {
    bracket(code, status, [&] {
      if (const tStep* step = findStep(code)) (static_cast<T*>(this)->*step->run)(nullptr, nullptr, status);
    });
  }
};
}

#pragma once
#include "digitalSettings.h"
#include "tCDIOStreamBuilder.h"

namespace nKVOVX100 {
// The settings of change detection on a chassis: for each lane its masks and the reservation of watched lines that no channel has, and
// one for all lanes together. Both stream builders of change detection own one.
class tChangeDetectionLanes {
 public:
  enum class tOrder { kFirstLaneFirst, kLastLaneFirst };  // on the way down

  tChangeDetectionLanes(const char* sourceFile, tOrder order) : sourceFile(sourceFile), order(order) {}
  // Capabilities and node outlive it.
  void initialize(iTaskFacade* task, const tCDIODeviceCapabilities& capabilities, tCDIODeviceNode& newNode, tStatus2& status);
  void compile(tVector<tChangeMasks> byPort, u32 segment, tStatus2& status);  // a watched port that is no lane: -201020
  void withdraw(tStatus2& status);                                            // runs whatever the status holds
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;

  tSettingsManager<nKVOVR100::tBRXMultiCartridgeChangeDetectionSettings> all;  // the owner fills in what is its own before `compile`

 private:
  struct tLane {
    tSettingsManager<nKVOVR100::tQRT5ChangeDetectionSettings> detection;
    tSettingsManager<nKVOVR100::tBRXChassisImmedDigSettings> outsideTask;
  };
  std::span<tLane> getLanes() const { return {lanes.get(), lanes ? chassis->slotCount : 0}; }
  void compileLane(tLane& lane, const tChangeMasks& masks, tStatus2& status);

  const char* const sourceFile;  // of the owner, for errors
  const tOrder order;
  const tChassisRecord* chassis = nullptr;
  tCDIODeviceNode* node = nullptr;
  std::unique_ptr<tLane[]> lanes;
};
}

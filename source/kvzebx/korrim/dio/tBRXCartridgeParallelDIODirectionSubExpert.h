#pragma once
#include "digitalSettings.h"
#include "tLineModule.h"

namespace nKVOVX100 {
// Tells a parallel module which of its lines are inputs, outputs, or outputs that drive nothing. Its device expert compiles it; the
// tristate attributes of its lines call it while the task is reserved.
class tBRXCartridgeParallelDIODirectionSubExpert {
 public:
  tBRXCartridgeParallelDIODirectionSubExpert(const tLineModule& module, tStatus2& status);

  void compile(const tLineMasks& masks, tStatus2& status);  // without lines it withdraws its settings
  bool canActAtOnce(tStatus2& status) const { return module.task.canPerformControlOperations(status) != 0; }
  u32 getTristateLines() const { return directions.getSettings().tristateMask; }
  u32 getOutputLines() const { return directions.getSettings().outputMask; }
  void setTristateLines(u32 toTristate, u32 toDrive, tStatus2& status);  // a request that fails leaves the masks alone

 private:
  void storeTristateLines(u32 mask);

  const tLineModule module;
  tSettingsManager<nKVOVR100::tBRXCartridgeDIODirectionSettings> directions;
};
}

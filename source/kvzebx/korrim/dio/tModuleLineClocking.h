#pragma once
#include "tModuleLineFilters.h"

namespace nKVOVX100 {
// What a module needs so that a sample clock or change detection can take its lines: its FIFO, and the routes of a parallel module.
// The module's device expert owns it, and compiles it for such tasks only.
class tModuleLineClocking {
 public:
  tModuleLineClocking(const tLineModule& module, tAttribute<u32>& fifoID, tStatus2& status);
  // There is at least one channel. `serialBitCount`: the width of each serial module in a sample of an output.
  void compile(tModuleLineChannels channels, iTimingExpert& timing, u32 serialBitCount, tStatus2& status);

 private:
  void checkRate(bool isOutput, iTimingExpert& timing, tStatus2& status) const;
  void compileFIFO(bool isOutput, u32 bitCount, tStatus2& status);
  void routeOutputLines(tModuleLineChannels channels, tStatus2& status);
  void addRoute(const tCIWString& source, const tCIWString& destination, tStatus2& status);
  void addRouteOperations(tStatus2& status);

  const tLineModule module;
  tAttribute<u32>& fifoID;
  tRouteSet routes;
  u32 routeCount = 0, mostRoutes = 0;  // of this compile, and of all
};
}

#pragma once
#include "tLineModule.h"

namespace nKVOVX100 {
// Prepares a module whose lines the chassis reaches over the serial bus: the bus, and the routes by which software or a sample clock
// starts each transfer. Its device expert compiles it.
class tBRXCartridgeSerialDIOSubExpert {
 public:
  tBRXCartridgeSerialDIOSubExpert(const tLineModule& module, tStatus2& status);
  void compile(bool isHardwareTimed, bool isOutput, tStatus2& status);

 private:
  void compileRoutes(bool isHardwareTimed, bool isOutput, tStatus2& status);
  void addControlOperations(bool isHardwareTimed, tStatus2& status);
  void fillSettings(tStatus2& status);

  const tLineModule module;
  tRouteSet routes;
};
}

#pragma once
#include "kvduz/tRouteSpecifier.h"

namespace nKVDUZ230 {
class tTerminalOperationSpecifier {  // for exports of a signal to the terminal where it already is: an operation in place of a route
 public:
  void initialize(nKVDUZ220::iPrimitiveSettingsManager* manager, nKVJOXT100::tStatus2& status) { route.initialize(manager, status); }
  void setDefaultDevice(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) { route.setDefaultDevice(device, status); }
  void setWhatToDo(u32 what, nKVJOXT100::tStatus2& status);  // 0
  void setTerminals(const tVector<tCIWString>& list, nKVJOXT100::tStatus2& status);
  void compile(nKVJOXT100::tStatus2& status);
  void release(nKVJOXT100::tStatus2& status) { route.release(status); }
  bool expectsCommitControlOperation(nKVJOXT100::tStatus2& status) const { return route.expectsCommitControlOperation(status); }
  nKVWAJ100::tControlOperation getCommitControlOperation(nKVJOXT100::tStatus2& status) const { return route.getCommitControlOperation(status); }
  bool expectsUncommitControlOperation(nKVJOXT100::tStatus2& status) const { return route.expectsUncommitControlOperation(status); }
  nKVWAJ100::tControlOperation getUncommitControlOperation(nKVJOXT100::tStatus2& status) const { return route.getUncommitControlOperation(status); }

 private:
  nKVDUZ220::tRouteSpecifier route;  // from the first terminal to all of them
  tVector<tCIWString> terminals;
};
}

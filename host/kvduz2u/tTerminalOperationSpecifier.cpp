/*
 * Keeps a list of terminals and compiles it into a route whose source is the first terminal and
 * whose destinations are the whole list; compiling an empty list releases the route instead.
 */
#include "kvduz/tTerminalOperationSpecifier.h"

namespace nKVDUZ230 {
using nKVJOXT100::tStatus2;

void tTerminalOperationSpecifier::setWhatToDo(u32 what, tStatus2& status) {
  if (what != 0) status.setCode(kStatusNotSupportedValue, "kvduz2u");
}

void tTerminalOperationSpecifier::setTerminals(const tVector<tCIWString>& list, tStatus2& status) {
  if (!status.isFatal()) terminals = list;
  terminals.checkAllocation(status);
}

void tTerminalOperationSpecifier::compile(tStatus2& status) {
  if (terminals.empty()) return route.release(status);
  route.setSource(terminals.front(), status);
  route.setDestinations(terminals, status);
  route.compile(status);
}
}

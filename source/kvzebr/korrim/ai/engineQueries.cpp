#include "engineQueries.h"

namespace nKVOVR100 {
u16 askEngine(nKVWAJ100::iPrimitiveSupervisor* supervisor, const tEngineQuery& query, tStatus2& status) {
  if (status.isFatal()) return 0;
  tLocalStatus own(status);
  const u16 engine = tControlTarget(supervisor).ask<u16>(query.code, std::tuple(), own);
  if (own == kStatusDataRanOut) own.setCode(kStatusUnexpected, "kvovru");
  return engine;
}

std::u16string_view nameEngine(const tEngineQuery& query, u16 engine, tStatus2& status) {
  if (!status.isFatal() && engine < query.names.size()) return query.names[engine];
  status.setCode(kStatusUnexpected, "kvovru");
  return u"?";
}
}

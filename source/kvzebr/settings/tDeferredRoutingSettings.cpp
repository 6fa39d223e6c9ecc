/*
 * Keeps the routes that proxies hand in, told apart by pointer, and joins them with routes read
 * from a stream.
 */
#include "tDeferredRoutingSettings.h"
#include "lists.h"
#include "settingsForm.h"
#include <algorithm>

namespace nKVOVR100 {
void tDeferredRoutingSettings::addRouteSpecifier(const std::shared_ptr<tRouteSpecifierProxy>& route, tStatus2& status) {
  // An unrealized proxy hands itself in at each compile and release, so the same pointer can come
  // again.
  if (status.isFatal() || std::count(routeSpecifiers.begin(), routeSpecifiers.end(), route)) return;
  append(routeSpecifiers, route, status);
}

void tDeferredRoutingSettings::removeRouteSpecifier(const std::shared_ptr<tRouteSpecifierProxy>& route, tStatus2& status) {
  const auto place = std::find(routeSpecifiers.begin(), routeSpecifiers.end(), route);
  if (!status.isFatal() && place != routeSpecifiers.end()) routeSpecifiers.erase(place);
}

void tDeferredRoutingSettings::clearRouteSpecifiers(tStatus2& status) {
  if (!status.isFatal()) routeSpecifiers.clear();
}

void tDeferredRoutingSettings::readExternal(iObjectReader& reader, i32& status) {
  // The base class reads into this same member, so present routes step aside first: a, b present
  // and c read give a, b, c.
  const auto present = std::exchange(routeSpecifiers, {});
  tSettings::readExternal(reader, status);
  routeSpecifiers.insert(routeSpecifiers.begin(), present.begin(), present.end());
  routeSpecifiers.checkAllocation(status);
}
}

KV_REGISTER_CLASS(nKVOVR100::tDeferredRoutingSettings);

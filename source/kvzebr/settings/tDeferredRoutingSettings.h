#pragma once
#include "tRouteSpecifierProxy.h"

namespace nKVOVR100 {
// Takes the routes that only the runtime can settle, for the supervisor that asks the device for their terminals. Copies share the routes.
class tDeferredRoutingSettings : public tSettings<tDeferredRoutingSettings>, public iDeferredRouteSpecifierCollector {
 public:
  static auto fields(auto& s) {
    return tieFields(s.sourceQueryPrimitiveID, s.destinationQueryPrimitiveID, s.routeSpecifiers, s.conflictValue, s.conflictKind);
  }
  void addRouteSpecifier(const std::shared_ptr<tRouteSpecifierProxy>& route, tStatus2& status) override;
  void removeRouteSpecifier(const std::shared_ptr<tRouteSpecifierProxy>& route, tStatus2& status) override;
  void clearRouteSpecifiers(tStatus2& status) override;            // by a chassis, at the start of each compile
  void readExternal(iObjectReader& reader, i32& status) override;  // routes that are there stay in front

  u32 sourceQueryPrimitiveID = 0, destinationQueryPrimitiveID = 0;  // who knows the terminals by then
  tVector<std::shared_ptr<tRouteSpecifierProxy>> routeSpecifiers;
  u32 conflictValue = kAllOnes;  // kSignalID
  u32 conflictKind = 0;          // kSignalKind: 0 none, 1, 2
};
}

#pragma once
#include "kvviq/iItemAdder.h"
#include "kvviq/iTaskFacade.h"
#include "kvviq/iTimingExpert.h"
#include "kvviq/tAttribute.h"
#include "kvwaj/drivers.h"
#include "kvwaj/iRuntime.h"
#include <optional>
#include <span>
#include <tuple>

namespace nKVHARLEK_1_0 {  // the host's everyday names
using nKVVIQ200::iAttribute, nKVVIQ200::tAttribute, nKVVIQ200::iAttributeProvider, nKVVIQ200::iTaskFacade, nKVVIQ200::iChannelExpert;
using nKVVUX100::tObject, nKVVUX100::tGUID, nKVVUX100::objectCast, nKVJOXT100::tStatus2, nKVJOXT100::tLocalStatus, nKVWAJ110::iRuntime;
using nKVWAJ100::tControlOperation, nKVVIQ200::tControlOperationAdder, nKVWAJ100::tDriverProxy, nKVVIQ200::iTimingExpert;
using iSettingsHost = nKVDUZ220::iPrimitiveSettingsManager;  // takes settings: the task object, or an adapter over a runtime
using namespace nKVRVTA100;                                  // attribute keys and enumeration values
using enum nKVJOXT100::tReportUsage;
template <class K>
using tValueOf = typename tAttributeKey<K>::tValue;

template <class... tInterfaces>
bool isOneOf(const nKVVUX100::tClass& wanted) {  // for those who answer a query for an interface
  return ((wanted == nKVVUX100::classOf<tInterfaces>()) || ...);
}
}

// The library's own namespaces see them without a word; sources outside any namespace say `using namespace ::nKVHARLEK_1_0;`.
namespace nKVOVR100 {
using namespace ::nKVHARLEK_1_0;
}
namespace nKVOVX100 {
using namespace ::nKVHARLEK_1_0;
}
namespace nKVOVP100 {
using namespace ::nKVHARLEK_1_0;
}
namespace nKVOVRLP100 {
using namespace ::nKVHARLEK_1_0;
}
namespace nKVWEZPR4TUH100 {
using namespace ::nKVHARLEK_1_0;
}

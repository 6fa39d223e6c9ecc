#pragma once
#include "kvyif/networkChassis.h"
#include "tProductDescriptor.h"

// How this host comes to hold a chassis on the network.
namespace nKVOVR100 {
enum tReservationError : i32 { kErrorReservationFailed = -201401, kErrorChassisNotReserved = -201388 };
enum tReservationRequest : i32 { kNothingRequested = 15954, kReserveRequested = 15955, kReleaseRequested = 15956 };  // by a configuration utility
bool isNetworkError(i32 code);

u32 readDriverParameter(const char16_t* name, u32 defaultValue, tStatus2& status);  // as the registry has it now
inline constexpr u32 kDefaultConnectionTimeout = 5000;
inline u32 getConnectionTimeout(tStatus2& status) { return readDriverParameter(u"ConnectionTimeout", kDefaultConnectionTimeout, status); }  // ms

void describeReservation(const tProductDescriptor& product, nKVYIF100::tReservationInfo& info, tStatus2& status);
void reserveChassis(const tGUID& chassis, const tProductDescriptor& product, u32 first, u32 timeoutMilliseconds, tStatus2& status);
void storeReservedFlag(const tGUID& chassis, const tWString& hostName, bool isReserved, tStatus2& status);
}

#pragma once
#include "kvgufu/tString.h"

namespace nHostTest {
struct tSyncServiceCall {
  tNString function;            // without "kvnuhsapi_"
  tVector<tNString> arguments;  // the texts, in order
};
tVector<tSyncServiceCall> takeSyncServiceCalls();                     // since the last call
void setSyncDomainsCoherent(bool coherent);                           // what started domains answer; true at start
void failSyncService(const char* function, i32 code, u32 times = 1);  // the next calls of this function fail
u32 getSyncServiceObjectCount();                                      // domains and correlators not yet deleted
void resetSyncService();                                              // as at start
}

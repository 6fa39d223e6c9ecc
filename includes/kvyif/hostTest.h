#pragma once
#include "kvvux/tGUID.h"

namespace nHostTest {
enum tChassisHolder { kHeldByThisHost, kHeldByNobody, kHeldByAnotherHost };
struct tNetworkChassis {
  bool isOnline = true;
  tChassisHolder holder = kHeldByThisHost;
  u32 firmwareVersion = 0x11100000;
  u32 busyCount = 0;   // so many reservations fail with -201401 first
  tVector<u32> slots;  // product number of the module in each slot; 0: empty
};
tNetworkChassis& getNetworkChassis(const nKVVUX100::tGUID& device);  // at first as above, with the modules of the configuration in its slots

struct tListedChassis {  // as given to `addChassis`
  u32 productNumber = 0;
  tWString chassisName;
  u32 address = 0;
  tWString text;
  u32 value = 0;
};
tVector<tListedChassis> getListedChassis();
void clearNetworkChassis();  // forgets chassis and list
}

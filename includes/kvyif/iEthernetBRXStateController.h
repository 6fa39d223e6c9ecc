#pragma once
#include "kvjoxt/tStatus2.h"

namespace nKVYIF100 {
struct tReservationInfo {  // what the host that reserves tells the chassis
  tNString version1;       // numbers as texts: "0x1160C000"
  tNString version2;
  tNString version3;
  tNString version4;
  tWString file1;  // paths of firmware files; "" for none
  tWString file2;
  u32 slotCount = 0;
};
class iEthernetBRXStateController : public virtual nKVVUX100::tObject {  // offered by the network chassis clients
 public:
  virtual void reconnect(nKVJOXT100::tStatus2& status) = 0;
  virtual void prepareForDisconnect(nKVJOXT100::tStatus2& status) = 0;
  virtual void getReservationInfo(tReservationInfo& info, nKVJOXT100::tStatus2& status) = 0;
  virtual void resetIfNeeded(nKVJOXT100::tStatus2& status) = 0;
  virtual void isResetNeeded(u32* answer, nKVJOXT100::tStatus2& status, u32 flag) = 0;  // flag 0; the status is not last
  virtual u32 isConnected(nKVJOXT100::tStatus2& status) = 0;
  virtual void resetAndRedetect(nKVJOXT100::tStatus2& status) = 0;
};
}

#pragma once
#include <set>
#include "kvqy/storageSessions.h"

namespace nKVHUV100 {
struct tLEDState {
  u32 kind = 1;
  u32 channelIndex = 0;
  u32 state = 0;  // 0 off, 8 on
};
// The LEDs at a bank's channels, offered by its driver client. A state that is neither on nor off: -209818.
class iLEDController : public virtual nKVVUX100::tObject {
 public:
  virtual nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass& wanted, nKVJOXT100::tStatus2& status) = 0;
  virtual void getLEDState(tVector<tLEDState>& states, nKVJOXT100::tStatus2& status) = 0;
  virtual void setLEDState(const tVector<tLEDState>& states, nKVJOXT100::tStatus2& status) = 0;
};
class iTEDSCommunicator : public virtual nKVVUX100::tObject {  // electronic data sheets of sensors
 public:
  virtual void readTEDSBytes(u32 a, u32 count, u32 b, u8* buffer, nKVJOXT100::tStatus2& status) = 0;
  virtual void writeTEDSBytes(u32 a, u32 b, u32 count, const u8* bytes, nKVJOXT100::tStatus2& status) = 0;
  virtual void readTEDSBlockA(u32 a, u8* eightBytes, nKVJOXT100::tStatus2& status) = 0;
  virtual void readTEDSBlockB(u32 a, u8* eightBytes, nKVJOXT100::tStatus2& status) = 0;
  virtual void writeTEDSBlock(u32 a, const u8* eightBytes, nKVJOXT100::tStatus2& status) = 0;
  virtual u32 queryTEDSValue(u32 a, nKVJOXT100::tStatus2& status) = 0;
};
// Finds out which synchronization ports are cabled together. The host creates it by name.
class iSyncConnectionsConfigurationStrategy : public virtual nKVVUX100::tObject {
 public:
  // Appends pairs: an output port, then the input port that is cabled to it.
  virtual void detectSyncConnections(const std::set<tCIWString>& portNames, tVector<tCIWString>& connections, nKVJOXT100::tStatus2& status) = 0;
  virtual void abortSyncConnectionDetection(nKVJOXT100::tStatus2& status) = 0;  // from another thread
  virtual nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass& wanted, nKVJOXT100::tStatus2& status) = 0;
};
class iRemoteTargetSupportInitialization : public virtual nKVVUX100::tObject {  // called before the detection
 public:
  virtual void initializeRemoteTargetSupport(const nKVQY100::tURL& target, nKVJOXT100::tStatus2& status) = 0;
};
}

#pragma once
#include "kvvux/tGUID.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVYUDK100 {
inline constexpr const char* kBRXChassisWatchdogManagerSupervisor = "nKVYUDK100::tBRXChassisWatchdogManagerSupervisor";
inline constexpr const char* kBRXChassisWatchdogManagerPoolIdentifier = "brxChassisWatchdogManagerPool";  // kind name of an identifier
inline constexpr const char* kChassisDeviceResetSentinelSupervisorClassName = "nKVYUDK100::tChassisDeviceResetSentinelSupervisor";

struct tBRXChassisWatchdogManagerRuntimeData {
  void checkStatus(i32&) const {}  // nothing here can fail to allocate
  nKVVUX100::tGUID device;         // the chassis
};
struct tBRXChassisWatchdogManagerPrimData {
  void checkStatus(i32&) const {}
  u32 interaction = 0;  // 1: ordinary task, 0: hidden watchdog task
};
// Makes a task known to the watchdog manager of its chassis. The chassis's device experts fill it.
class tBRXChassisWatchdogManagerSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;  // GUID, interaction, base
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  tBRXChassisWatchdogManagerRuntimeData runtimeData;
  tBRXChassisWatchdogManagerPrimData primData;
};

struct tChassisDeviceResetSentinelRuntimeData {
  void checkStatus(i32&) const {}
  nKVVUX100::tGUID device;
};
// Names the chassis of whose reset a task must hear. The chassis's device experts fill it.
class tChassisDeviceResetSentinelSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;  // GUID, base
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  tChassisDeviceResetSentinelRuntimeData runtimeData;
};
}

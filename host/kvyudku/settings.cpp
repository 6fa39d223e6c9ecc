/*
 * Lets two kinds of settings be cloned, written and read back through the object streams. Each
 * write method and its read method must name the same fields in the same order, with the base
 * class part last.
 */
#include "kvyudk/settings.h"

#include "kvvux/tClass.h"

namespace nKVYUDK100 {
nKVVUX100::iCloneable* tBRXChassisWatchdogManagerSettings::clone(i32& status) const {
  return newObject<tBRXChassisWatchdogManagerSettings>(status, *this);
}
void tBRXChassisWatchdogManagerSettings::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  runtimeData.device.writeExternal(writer, status);
  // The interaction lies between the device and the base class part, which is where readExternal
  // expects it.
  writer.writeU32(primData.interaction, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tBRXChassisWatchdogManagerSettings::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  runtimeData.device.readExternal(reader, status);
  // The stream holds a plain u32, so it goes through readInto to reach the field's own type.
  nKVVUX100::readInto(primData.interaction, reader.readU32(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}

nKVVUX100::iCloneable* tChassisDeviceResetSentinelSettings::clone(i32& status) const {
  return newObject<tChassisDeviceResetSentinelSettings>(status, *this);
}
void tChassisDeviceResetSentinelSettings::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  runtimeData.device.writeExternal(writer, status);
  // No fields of its own besides the device, so the base class part follows directly.
  tPrimitiveSettings::writeExternal(writer, status);
}
void tChassisDeviceResetSentinelSettings::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  runtimeData.device.readExternal(reader, status);
  tPrimitiveSettings::readExternal(reader, status);
}
}
KV_REGISTER_CLASS(nKVYUDK100::tBRXChassisWatchdogManagerSettings);
KV_REGISTER_CLASS(nKVYUDK100::tChassisDeviceResetSentinelSettings);

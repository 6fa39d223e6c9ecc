/*
 * Gives the simulation a settings class that can be cloned, written and read, and a supervisor
 * that accepts such settings but carries out no control request. Both classes are registered at
 * the end.
 */
#include "kvvux/tClass.h"
#include "kvwaj/iPrimitiveSupervisor.h"
#include "kvyif/tConnectionReestablishingSettings.h"

namespace nKVYIF100 {
nKVVUX100::iCloneable* tConnectionReestablishingSettings::clone(i32& status) const {
  return newObject<tConnectionReestablishingSettings>(status, *this);
}
void tConnectionReestablishingSettings::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  // The device goes first, then the base class part; readExternal takes them in the same order, so
  // change both together.
  runtimeData.device.writeExternal(writer, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tConnectionReestablishingSettings::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  runtimeData.device.readExternal(reader, status);
  tPrimitiveSettings::readExternal(reader, status);
}

class tConnectionReestablishingSupervisor : public nKVWAJ100::iPrimitiveSupervisor {  // the simulated network reconnects by itself
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings& settings, nKVVUX100::tObject*, nKVJOXT100::tStatus2& status) override {
    updateSettings(settings, status);
  }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& settings, nKVJOXT100::tStatus2& status) override {
    // The cast is made for its status alone: settings of another type show up as an error, and
    // nothing is kept from them.
    nKVVUX100::objectCast<const tConnectionReestablishingSettings>(&settings, status);
  }
  void control(u32, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVJOXT100::tStatus2& status) override {
    status.setCode(kStatusNotSupported, "kvyifu");
  }
};
}
KV_REGISTER_CLASS(nKVYIF100::tConnectionReestablishingSettings);
KV_REGISTER_CLASS(nKVYIF100::tConnectionReestablishingSupervisor);

#pragma once
#include "kvviq/iDeviceExpert.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
// A member of the device expert of a chassis that answers a status by asking all modules. With a list, the status tells whether any
// module names a channel, and the names can be read once after it. Without one, the status holds the bits of all modules.
class tBRXChassisStatusCollectorSubExpert : private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  using tModules = tVector<nKVVIQ200::iDeviceExpert*>;
  tBRXChassisStatusCollectorSubExpert(tChannelStatusKeys keys) : summary(keys.status), channels(keys.channels) {}
  tBRXChassisStatusCollectorSubExpert(tAttributeKey<u32> key) : summary(key) {}

  // Adds its attributes to the map, before the defaults are applied. `children` is the owner's list, which may still grow.
  void initialize(const tModules& children, tZEBAttributeMap& attributes, tStatus2& status);
  bool owns(u32 id) const { return id == summary.getID() || (hasList() && id == channels.getID()); }
  bool supportsAttribute(u32 id, tStatus2& status) const;  // it is its own, and the first module has it

 private:
  void retrieve(iAttribute& attribute, tStatus2& status) override;
  void collectChannels(tStatus2& status);
  void collectBits(tStatus2& status);
  bool hasList() const { return channels.getID() != 0; }

  const tModules* modules = nullptr;
  tAttribute<u32> summary;
  tAttribute<tVector<tCIWString>> channels;
  bool isListFresh = false;  // collected, and not read yet
};
}

#pragma once
#include "kvrvts/tCaseInsensitiveBasicString.h"
#include "kvzodcf/storageObjects.h"

namespace nKVJWX100 {
struct tSubdeviceCaps {
  static constexpr u32 kBothDirections = 0, kOutputOnly = 1;
  u32 subdeviceNumber = 0;
  u32 direction = kBothDirections;
  u32 lineCount = 0;
};
// The ports (subdevices) and lines that a device has, read once from the physical channels of the configuration.
class tDigDeviceCapabilities : public virtual nKVVUX100::tObject {
 public:
  virtual void initialize(IkojObjectEZPtr device, nKVJOXT100::tStatus2& status);
  const tVector<tSubdeviceCaps>& getSubdeviceCapsList() const { return subdevices; }                   // ascending, from 0 without gaps
  const tSubdeviceCaps* findSubdeviceCapsByNumber(u32 subdevice, nKVJOXT100::tStatus2& status) const;  // null: no such port
  bool findPhysicalChannelByName(const tCIWString& name, u32& subdevice, u32& line, nKVJOXT100::tStatus2& status) const;  // "port0/line3"
  const nKVVUX100::tGUID& getDeviceGUID() const { return device; }
  const tCIWString& getDeviceName() const { return deviceName; }

 protected:
  tSubdeviceCaps* needSubdevice(u32 number, nKVJOXT100::tStatus2& status);  // also for a port without physical channels; null: an error

 private:
  nKVVUX100::tGUID device;
  tCIWString deviceName;
  tVector<tSubdeviceCaps> subdevices;
  std::map<tCIWString, std::pair<u32, u32>> lines;
};
// "Dev1/port0/line3" is "Dev1" and "port0/line3"; the second part may name several lines. Without a slash the device is empty.
void parseFullyQualifiedPhysicalChannel(const tCIWString& name, tCIWString& device, tCIWString& channels, nKVJOXT100::tStatus2& status);
}

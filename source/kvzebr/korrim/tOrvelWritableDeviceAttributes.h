#pragma once
#include "expertInterfaces.h"
#include "kvhuv/deviceAttributes.h"

namespace nKVOVR100 {
// Supply of the sensors on a module's channels: voltage, whether it is on, and its kind. Each request has a runtime of its own.
class tOrvelWritableDeviceAttributes : public virtual nKVHUV100::iWriteableDeviceAttributes {
 public:
  void initialize(const tNString& newHostName, const tGUID& newDevice, const tProductDescriptor& newProduct, tStatus2& status);

  void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) override;
  void setAttribute(u32 attributeID, const tCIWString& channel, const nKVJOK100::iValue& value, tStatus2& status) override;
  void resetAttribute(u32 attributeID, const tCIWString& channel, tStatus2& status) override;  // switches off

 private:
  struct tSupply {
    f64 voltage;
    i32 kind;  // kDC, kAC, kACAndDC
  };
  u32 findChannel(u32 attributeID, const tCIWString& name, tStatus2& status) const;
  tSupply readSupply(u32 channel, tStatus2& status) const;
  void writeSupply(u32 channel, tSupply supply, tStatus2& status) const;
  template <class... T>
  void request(u32 code, const std::tuple<T...>& fields, std::span<u8> answer, tStatus2& status) const;

  tNString hostName;
  tGUID device;
  const tProductDescriptor* product = nullptr;
  tNamedInstance<nKVOVX100::iPoweredSensorExpertData> sensors;  // none: the product powers no sensors
};
}

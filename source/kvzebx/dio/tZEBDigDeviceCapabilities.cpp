#include "tZEBDigDeviceCapabilities.h"

namespace nKVOVX100 {
void tZEBDigDeviceCapabilities::initialize(IkojObjectEZPtr device, tStatus2& status) {
  tDigDeviceCapabilities::initialize(device, status);
  tDeviceIdentity found = identifyDevice(device, status);
  if (status.isFatal()) return;
  identity = std::move(found);

  // Lines are moved onto ports that have no physical channels, and a sample has room for all lines of a port.
  const tDigitalRecord* digital = identity.product->digital;
  for (u32 number = 0; digital && number < digital->ports.size(); ++number)
    if (nKVJWX100::tSubdeviceCaps* port = needSubdevice(number, status)) port->lineCount = std::max(port->lineCount, getLane(number).lineCount);
}

const tProductDescriptor* tZEBDigDeviceCapabilities::getProductDescriptor(tStatus2& status) const {
  if (!identity.product) status.setCode(kStatusNullReference, "kvovru");
  return identity.product;
}

const tPortRecord& tZEBDigDeviceCapabilities::getLane(u32 number) const {
  static constexpr tPortRecord kNoLane{.kind = tPortKind::kOther};
  const tDigitalRecord* digital = identity.product ? identity.product->digital : nullptr;
  return digital && number < digital->ports.size() ? digital->ports[number] : kNoLane;
}

tNString tZEBDigDeviceCapabilities::getLaneName(u32 number, tStatus2& status) const {
  getProductDescriptor(status);
  tNString name = getLane(number).supervisor;
  name.checkAllocation(status);
  return name;
}
}

/*
 * Adds to the framework's device capabilities and device node what comes from the product record,
 * and the wait mode a node starts with.
 */
#include "lineModel.h"

#include "dataTransfers.h"

namespace nKVOVX100 {
void tCDIODeviceCapabilities::initialize(IkojObjectEZPtr device, tStatus2& status) {
  tZEBDigDeviceCapabilities::initialize(std::move(device), status);
  if (!status.isFatal()) digitalExtension = getIdentity().product->digital;
}

std::optional<tConnection> tCDIODeviceCapabilities::getConnection() const {
  const tProductDescriptor* product = getIdentity().product;
  // Without a product there is no connection either, so isOnBus is false then.
  return product && product->transfer ? std::optional(product->transfer->connection) : std::nullopt;
}

tCDIODeviceNode::tCDIODeviceNode(tStatus2& status) : tDeviceNode(status), waitMode(kWaitByYielding) {}
}

#pragma once
#include "kvvux/tClass.h"
#include "deviceRequests.h"
#include "errorCodes.h"
#include "tControlTarget.h"
#include "tProductDescriptor.h"

// What the initializers, clients and finalizers of devices share.
namespace nKVOVR100 {
inline const tProductDescriptor* readChassisProduct(tControlTarget driver, tStatus2& status) {  // null, and an error: no chassis, or unknown
  const tProductDescriptor* product = findProductDescriptor(driver.ask<u32>(kGetProductNumber, std::tuple(), status), status);
  if (product && !product->chassis) status.setCode(kErrorProductNotInTable, "kvovru");
  return status.isFatal() ? nullptr : product;
}
}

/*
 * Leads from a channel's name to its device and on to the product record, from which callers take
 * the output limits of the module.
 */
#include "watchdogOutputs.h"
#include "errorCodes.h"
#include "kvqyai/attributes.h"
#include "nParseUtilities.h"

namespace nKVOVR100 {
tCIWString getDeviceOfChannel(std::u16string_view channel, tStatus2& status) {
  tVector<tWString> parts;
  nParseUtilities::tokenize(channel, u"/", parts, status);
  tCIWString device = parts.empty() ? tCIWString() : tCIWString(parts.front());
  device.checkAllocation(status);
  return device;
}

const tProductDescriptor* findOutputProduct(const tCIWString& device, tStatus2& status) {
  u32 productNumber = 0;
  nKVQYAI100::get231D(device, productNumber, status);
  const tProductDescriptor* product = status.isFatal() ? nullptr : findProductDescriptor(productNumber, status);
  // A failed lookup and a product without analog outputs end alike, so a non-null result has
  // `analogOutput`.
  if (!product || !product->analogOutput) status.setCode(kErrorProductNotInTable, "kvovru");
  return status.isFatal() ? nullptr : product;
}
}

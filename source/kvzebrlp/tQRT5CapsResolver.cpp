#include "tProductDescriptor.h"

namespace nKVOVR100 {
// Answers the host's timing-engine library from the product table: what the engine of a product, given by number or name, can do.
class tQRT5CapsResolver : public nKVQRT5R100::iQRT5CapsResolver {
 public:
  const nKVQRT5R100::tTimingEngineCapabilities* getCapsByProductID(u32, u32 productNumber, tStatus2& status) override {
    const tProductDescriptor* product = findProductDescriptor(productNumber, status);
    return product ? product->timingEngine : nullptr;
  }
  const nKVQRT5R100::tTimingEngineCapabilities* getCapsByProductName(const tNString& name, tStatus2& status) override {
    const tProductDescriptor* product = findProductDescriptorByName(name, status);
    return product ? product->timingEngine : nullptr;
  }
};
}
KV_REGISTER_CLASS(nKVOVR100::tQRT5CapsResolver);

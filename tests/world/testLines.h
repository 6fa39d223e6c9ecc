#pragma once
#include "testProducts.h"

namespace nHostTest {
// While this exists, the product table has what tasks with digital lines need beside the test chassis. Make it before the world.
// The lines of a parallel module in slot S are the chassis's port 1 + S, those of a serial one its port 5 + S.
struct tLineProducts {
  static constexpr u32 kParallelModule = 0x7F20;  // "port0" of 8 lines, with a line filter
  static constexpr u32 kSerialModule = 0x7F21;    // "port0" of 32 lines, with a filter for each
  static constexpr u32 kDeviceWithPort = 0x7F22;  // "port0" of 32 lines on its own timing engine
  static constexpr u32 kBusDeviceWithPort = 0x7F23;

  static const tProductVariant& get(u32 productNumber);  // one of these four, added or not

  const tAddedProduct parallel = add(kParallelModule), serial = add(kSerialModule), device = add(kDeviceWithPort),
                      busDevice = add(kBusDeviceWithPort);

 private:
  static tAddedProduct add(u32 productNumber) { return {get(productNumber).product, get(productNumber).defaults}; }
};
}

#pragma once
#include "testProducts.h"

namespace nHostTest {
// While this exists, the product table has a test chassis with filter lines, whose eight slots belong to two segments.
// It takes the family's banks and the test modules. Make it before the world.
class tTwoSegmentChassis {
 public:
  static constexpr u32 kProduct = 0x7F03;
  static const tProductVariant& get();

 private:
  const tAddedProduct added{get().product, get().defaults};
};
}

#pragma once
#include "tProductDescriptor.h"

namespace nHostTest {
using namespace ::nKVHARLEK_1_0;

// What no product of the family has: analog outputs, counters of a module, digital lines.
// While this exists, the product table has a chassis and a module with all of them, and their experts have defaults.
// For a variant copy a descriptor and its records, change the copy and add that.
struct tTestProducts {
  static constexpr u32 kChassis = 0x7F01, kModule = 0x7F02;
  static const tProductDescriptor& getChassis();
  static const tProductDescriptor& getModule();
  static const tAttributeDefaults& getDefaults();  // for both

  const tAddedProduct chassis{getChassis(), getDefaults()}, module{getModule(), getDefaults()};
};
}

#pragma once
#include "tProductDescriptor.h"

namespace nHostTest {
using namespace ::nKVHARLEK_1_0;

// A product made from one that the tables have now, with its defaults. The descriptor points at this object's copies of the model's
// records, so change these in place; other records are the model's until the descriptor is given new ones.
// It enters the tables through `tAddedProduct{variant.product, variant.defaults}`.
struct tProductVariant {
  tProductVariant(u32 modelNumber, u32 productNumber, const char* name = nullptr);  // the numbers may be equal; null: the model's name
  tProductVariant(const tProductDescriptor& model, const tAttributeDefaults& modelDefaults, u32 productNumber, const char* name = nullptr);
  tProductVariant(const tProductVariant&) = delete;
  tProductVariant& operator=(const tProductVariant&) = delete;

  tProductDescriptor product;
  tChannelTable channels;
  tChassisRecord chassis;
  tProcessorRecord processor;
  tCalibrationRecord calibration;
  tAttributeDefaults defaults;
};

// What no product of the family has: analog outputs, counters of a module, digital lines. While this exists, the product table has a
// chassis and a module with all of them, and a module with delta-sigma outputs. The chassis also takes the family's banks.
struct tTestProducts {
  static constexpr u32 kChassis = 0x7F01, kModule = 0x7F02, kDeltaSigmaModule = 0x7F04;
  static const tProductVariant& get(u32 productNumber);  // one of these three, added or not
  static const tProductDescriptor& getChassis() { return get(kChassis).product; }
  static const tProductDescriptor& getModule() { return get(kModule).product; }

  const tAddedProduct chassis = add(kChassis), module = add(kModule), deltaSigmaModule = add(kDeltaSigmaModule);

 private:
  static tAddedProduct add(u32 productNumber) { return {get(productNumber).product, get(productNumber).defaults}; }
};
}

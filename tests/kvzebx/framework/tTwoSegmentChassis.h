#pragma once
#include "testProducts.h"

namespace nHostTest {
class tTwoSegmentChassis {  // while it exists, there is a product whose eight slots belong to two segments, with filter lines
 public:
  static constexpr u32 kProduct = 0x7F03;

 private:
  static constexpr tFilterLineRecord kFilterLines{4};
  static tChassisRecord makeRecord() {
    tChassisRecord record = *tTestProducts::getChassis().chassis;
    record.slotCount = 8;
    record.segmentCount = 2;
    record.slotsPerSegment = 4;
    record.filterLines = &kFilterLines;
    return record;
  }
  static tProductDescriptor makeProduct(const tChassisRecord& record) {
    tProductDescriptor product = tTestProducts::getChassis();
    product.productNumber = kProduct;
    product.chassis = &record;
    return product;
  }
  const tChassisRecord record = makeRecord();
  const tProductDescriptor product = makeProduct(record);
  const tAddedProduct added{product, tTestProducts::getDefaults()};
};
}

#include "tTwoSegmentChassis.h"
#include "testKinds.h"

namespace nHostTest {
namespace {
constexpr tFilterLineRecord kFilterLines{4};
constexpr tSlotRecord kSlots[] = {{u"_slot1/port0", 4}, {u"_slot2/port0", 5}, {u"_slot3/port0", 6},  {u"_slot4/port0", 7},
                                  {u"_slot5/port0", 8}, {u"_slot6/port0", 9}, {u"_slot7/port0", 10}, {u"_slot8/port0", 11}};

struct tTwoSegments : tProductVariant {
  explicit tTwoSegments(const tProductVariant& model)
      : tProductVariant(model.product, model.defaults, tTwoSegmentChassis::kProduct, "Test chassis with two segments") {
    chassis.slotCount = 8;
    chassis.segmentCount = 2;
    chassis.slotsPerSegment = 4;
    chassis.firstSegmentSlots = 0x0F;
    chassis.slots = kSlots;
    chassis.filterLines = &kFilterLines;
    addLinesToChassis(*this);
  }
};
}

const tProductVariant& tTwoSegmentChassis::get() {
  static const tTwoSegments variant(tTestProducts::get(tTestProducts::kChassis));
  return variant;
}
}

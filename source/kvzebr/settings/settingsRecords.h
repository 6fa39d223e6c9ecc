#pragma once
#include "tScaledDecimal.h"
#include "tSettings.h"

// Records that settings of several kinds hold. IDs are those of other runtime primitives, all ones for none. Members called `reserved`
// have no writer in the library, unless their comment tells of one; they go with their values.
namespace nKVOVR100 {
enum tAcquisitionCode : i32 { kEndlessAcquisition = 1, kCountedAcquisition = 2 };  // of inputs: kContinuous, kFinite

struct tScaledDecimalRecord {  // a tScaledDecimal as it travels
  static auto fields(auto& r) { return tieFields(r.mantissa, r.exponent, r.kind); }
  constexpr tScaledDecimalRecord(const tScaledDecimal& value = {})
      : mantissa(value.mantissa), exponent(value.exponent), kind(static_cast<i16>(value.kind)) {}
  i32 mantissa;
  i16 exponent, kind;
};

struct tModulePrimitivesRecord {  // what drives a module
  static auto fields(auto& r) { return tieFields(r.miscID, r.processorID, r.busID); }
  u32 miscID = kAllOnes, processorID = kAllOnes, busID = kAllOnes;
};

struct tGenericBrindleRuntimeData {  // of a primitive that its module's batch configures with others
  static auto fields(auto& r) { return tieFields(r.identifier, r.batchID); }
  tGeneralIdentifier identifier;
  u32 batchID = kAllOnes;
};

struct tChassisLayoutRecord {
  static auto fields(auto& r) { return tieFields(r.slotCount, r.segmentCount, r.slotsPerSegment); }
  u32 slotCount = 0, segmentCount = 0, slotsPerSegment = 0;
};

enum tAdaptorTransfer : u8 { kPolledAdaptor = 0, kDMAAdaptor = 2 };
struct tDMAAdaptorRecord {  // joins the modules of one segment to a stream
  static auto fields(auto& r) { return tieFields(r.slotMask, r.reserved, r.transferCode, r.isInput, r.moreReserved); }
  u32 slotMask = 0;  // of its segment
  u8 reserved = 3;   // every transfer writes 0
  u8 transferCode = kPolledAdaptor, isInput = 0;
  std::array<u8, 2> moreReserved{};
};
}

#pragma once
#include <algorithm>
#include <iterator>
#include "kvgufu/types.h"

namespace nHostTest {
// All that the stand-ins know of a device of the family: the configuration makes its classes and banks from it, the kernel side its EEPROMs and
// samples. It stands for the hardware, and so takes nothing from the library's own product table.
struct tSimulatedProduct {
  const char* name;
  const char* use;  // what it measures
  u32 deviceNumber, bankNumber;
  u32 bankCount, inputCount;       // inputs of a bank, without its cold junctions
  const char16_t* bankTopography;  // the library's class with a bank's terminals

  // The calibration data in a bank's EEPROM: pairs of offset and gain, then zeros.
  u32 pairCount, constantSize, spareSize = 0;  // sizes in bytes

  f64 codeSpan = 0;             // V from the lowest code to the highest; 0: the channel's range
  bool hasRatioRanges = false;  // a range is in volts for each volt of excitation
};

// clang-format off
inline constexpr tSimulatedProduct kSimulatedProducts[] = {
    {.name = "OV-P4410", .use = "voltages and currents",
     .deviceNumber = 0x7945, .bankNumber = 0x7944, .bankCount = 2, .inputCount = 4, .bankTopography = u"nOvq_DSA_AI::tTopography",
     .pairCount = 4, .constantSize = 4, .codeSpan = 21.002},
    {.name = "OV-P4420", .use = "temperatures, with thermocouples",
     .deviceNumber = 0x7941, .bankNumber = 0x7940, .bankCount = 1, .inputCount = 8, .bankTopography = u"nOvq_SZEB_AI::tTopography",
     .pairCount = 10, .constantSize = 3, .spareSize = 6},  // two pairs and the spare bytes are for its cold junctions
    {.name = "OV-P4450", .use = "strain, force and pressure, with bridges",
     .deviceNumber = 0x7943, .bankNumber = 0x7942, .bankCount = 2, .inputCount = 4, .bankTopography = u"nOvq_DSA_AI::tTopography",
     .pairCount = 48, .constantSize = 4, .hasRatioRanges = true},
};
// clang-format on

// By `&tSimulatedProduct::deviceNumber` or `bankNumber`; null: none of the family.
inline const tSimulatedProduct* findSimulatedProduct(u32 tSimulatedProduct::*kind, u32 productNumber) {
  const auto* row = std::ranges::find(kSimulatedProducts, productNumber, kind);
  return row == std::end(kSimulatedProducts) ? nullptr : row;
}
}

#pragma once
#include <vector>
#include "tDefault.h"
#include "testProducts.h"

namespace nHostTest {
// A bank with analog inputs of a kind that the family lacks. While this exists it stands in the tables in place of the family's bank from
// which it is made, whose number, chassis, EEPROM and defaults it keeps. Make it before the world, and change its records in place:
//   tTestBank bank(tTestBank::kMultiplexed);
//   bank.input.model = 12;
//   tTestWorld world(bank.getChassis(), {bank.getNumber()});
class tTestBank : public tProductVariant {
 public:
  enum tKind {
    // As they are, for changes of a test's own
    kP4410,
    kP4420,
    kP4450,
    // Made from the OV-P4420
    kMultiplexed,            // auto-zero, resistance with 2 or 4 wires, current, internal channels, cutoffs of 50, 60 and 100 Hz; model 1
    kColdJunctionConstants,  // three for each sensor
    // Made from the OV-P4410
    kReferenceClock,       // its conversion modes are filters, with cutoffs of 512 Hz (code 5), 1000 (2), 2000 (3) and 4000 (4)
    kHighSpeedBus,         // four lanes, and a scan divider
    kWithoutCalibration,   // no such record
    kLinearConstants,      // scaled by stored constants: the offset in negated mV, the gain in pV a code
    kPolynomialConstants,  // the same after a polynomial
    kPoweredSensors,       // 5 to 24 V DC
    kSharedComparator,     // one of 16 bits for analog triggers, with up to 2 V of hysteresis; the bank also takes a pause trigger
    kChannelComparators    // one for each channel, and lists of sources
  };
  explicit tTestBank(tKind kind);

  u32 getNumber() const { return product.productNumber; }
  u32 getChassis() const { return processor.chassisProduct; }
  void addComparator() { input.analogTrigger = &analogTrigger; }  // to a bank of any kind
  // Behind the rows that it has, so that they win.
  void addTimingDefaults(std::span<const tDefault> rows) { addDefaults(rows, timingRows, defaults.timingAI); }
  void addChannelDefaults(std::span<const tDefault> rows) { addDefaults(rows, channelRows, defaults.channelAI); }

  tInputRecord input = *product.analogInput;
  tConverterRecord converter = *input.converter;
  tFrontEndRecord frontEnd = *input.frontEnd;
  tInputTimingRecord timing = *input.timing;
  tTimebaseRecord timebases = *product.timebases;
  tAnalogTriggerRecord analogTrigger{.resolution = 16, .maximumHysteresis = 2.0, .supervisor = "nKVOVR100::tTestAnalogTriggerSupervisor"};
  tConstantFormat constants = *calibration.inputConstants;

 private:
  void addDefaults(std::span<const tDefault> rows, std::vector<tDefault>& own, std::span<const tDefault>& table);
  void makeMultiplexed();
  void followReferenceClock();
  void scaleByConstants(const char* retriever);

  std::vector<tDefault> timingRows, channelRows;
  nKVOVRLP100::tCalRanges::tEntry<nKVOVRLP100::tCalRanges::tFormat> format{};
  nKVOVRLP100::tCalRanges calibrationRanges;
  std::optional<tAddedProduct> added;
};
}

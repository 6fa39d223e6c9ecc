/*
 * Writes the same nominal gain and offset for each of the bank's analog inputs and cold junctions,
 * when the base class asks for default constants.
 */
#include "p4420Constants.h"
#include "tDefaultConstantBRXCartridgeCalibrationManager.h"

namespace nKVOVR100 {
// For an OV-P4420 bank that may be adjusted: its defaults are the nominal constants.
class tP4420CalibrationManager : public tDefaultConstantBRXCartridgeCalibrationManager {
  void writeDefaultConstants(tStatus2& status) override {
    if (!require(product->channels, kStatusUnexpected, status)) return;
    const auto inputs = product->channels->analogInputs, coldJunctions = product->channels->coldJunctions;
    // `first` below must not ask for more channels than there are. A product with 7 inputs ends
    // here, before anything is written.
    if (!require(inputs.size() >= nP4420::kInputCount && coldJunctions.size() >= nP4420::kColdJunctionCount, kStatusUnexpected, status)) return;
    // 8 inputs and 2 cold junctions with two constants each make 20 writes.
    for (const auto channels : {inputs.first(nP4420::kInputCount), coldJunctions.first(nP4420::kColdJunctionCount)})
      for (const tChannelRecord& channel : channels) {
        // One selector serves both constants of a channel: the channel name stays, and the inner
        // loop replaces the constant kind.
        tCalibrationContext constant;
        constant.setValue(kPhysicalChannel, channel.name, status);
        for (const auto& [kind, code] : {std::pair(kGain, nP4420::kNominalGain), std::pair(kOffset, nP4420::kNominalOffset)}) {
          constant.setValue(kConstantKind, kind, status);
          storage->writeCalibrationValue(constant, tValue<u32>(code), status);
        }
      }
  }
};
}

KV_REGISTER_CLASS(nKVOVR100::tP4420CalibrationManager);

#include "eepromFields.h"
#include "errorCodes.h"
#include "numbers.h"
#include "outputSettings.h"
#include "tBRXCartridgeBaseAORuntimeManager.h"

namespace nKVOVR100 {
namespace {
enum tActionBitRequest : u32 { kDisarmActionBits = 723, kArmActionBits = 724, kTriggerActionBits = 726, kAwaitActionBits = 727 };

// A delta-sigma module takes its values from a record in its data memory, when an action bit tells its program so.
class tDeltaSigmaRuntime : public tOutputRuntime {
 public:
  tDeltaSigmaRuntime(const tNString& hostName, const tDeviceIdentity& module, tStatus2& status) : tOutputRuntime(hostName, module, status) {
    if (!output.deltaSigma) status.setCode(kStatusNullReference, "kvovru");
    setUpProcessor(status);
    if (status.isFatal()) return;
    actionBit.initialize(holder.getHost(), module.parent, {module.product->processor->actionBit, kActionBitKind, static_cast<i32>(module.slotIndex)},
                         status);
    actionBit.getSettings().resource.batchID = program.batch.getPrimitiveID();
    actionBit.getSettings().resource.bitMask = getMask();
    actionBit.commit(status, kUpdateFlagClear);
    setUpConvertRoutes(status);
  }

  // The image has the gains and offsets of all channels first, then their values. These reach the module with the next start.
  void loadValues(u32 address, const tVector<u8>& image, tStatus2& status) {
    const tConstantFormat& format = *module.product->calibration->outputConstants;
    const u32 pairSize = getFieldSize(format.gainType, status) + getFieldSize(format.offsetType, status);
    if (output.coefficientSize != getFieldSize(kU24, status)) status.setCode(kStatusUnexpected, "kvovru");
    if (address > image.size()) status.setCode(kErrorDeviceNotFound, "kvovru");  // so that no sum wraps around
    const u32 first = address + pairSize * output.channelCount;
    for (u32 channel = 0; channel < output.channelCount && !status.isFatal(); ++channel) {
      const u32 value = static_cast<u32>(readBits(image, first + output.coefficientSize * channel, output.coefficientSize, status));
      if (channel < values.size()) values[channel] = value;
    }
  }

  void start(tStatus2& status) {
    using namespace nKVWAJ100;
    commit(status);
    connectRoutes(status);
    const u32 batch = program.batch.getPrimitiveID();
    load({{batch, kControlBatchBegin},
          {program.processor.getPrimitiveID(), kControlCommit},
          {program.bus.getPrimitiveID(), kControlCommit},
          {program.misc.getPrimitiveID(), kControlCommit},
          {batch, kControlBatchEnd}},
         program.getUnloadOperations(), status);
    writeRecord(status);
    getTarget(actionBit).send(kArmActionBits, std::tuple(getMask()), status);
    isArmed |= !status.isFatal();
  }

  void write(tStatus2& status) {
    constexpr u32 kTimeout = 10000;
    getTarget(actionBit).send(kTriggerActionBits, std::tuple(getMask()), status);
    getTarget(actionBit).send(kAwaitActionBits, std::tuple(getMask(), kTimeout), status);
  }

  void tearDown(tStatus2& status) override {
    if (isArmed) {
      tLocalStatus own(status);
      const bool isLost = holder.getRuntime()->getState(own) == kAllOnes;
      if (!isLost) getTarget(actionBit).send(kDisarmActionBits, std::tuple(getMask()), own);
    }
    tOutputRuntime::tearDown(status);
  }

 private:
  u32 getMask() const { return bitOf(output.deltaSigma->actionBit); }

  void writeRecord(tStatus2& status) {
    constexpr u32 kBothChannels = 0b01'01'1'1;  // a bit for each, then two bits for each
    constexpr u32 kRecordMode = 2 << 16, kConfigurationShift = 18, kConfigurationMask = 0x3F, kDefaultConfiguration = 1;
    const u32 configuration = output.deltaSigma->configuration ? *output.deltaSigma->configuration : kDefaultConfiguration;
    const tVector<u32> words{values[0], values[1], kBothChannels, kRecordMode | (configuration & kConfigurationMask) << kConfigurationShift};
    words.checkAllocation(status);
    tVector<u8> bytes;
    packWordsBigEndian(words, bytes, status);
    getTarget(dataMemory)
        .send(kWriteDataMemory, std::tuple(output.deltaSigma->memoryAddress, static_cast<u32>(words.size()), std::span(bytes)), status);
  }

  const tOutputRecord& output = *module.product->analogOutput;
  tSettingsManager<tBRXCartridgeActionBitSettings> actionBit;
  std::array<u32, 2> values{};  // 24 bits each; the record has no room for more channels
  bool isArmed = false;
};
}

// Sets the outputs of a delta-sigma module to the values in its EEPROM, without a task. Its clients make it by name.
class tBRXCartridgeDSA_AORuntimeManager : public tAORuntimeManagerOf<tDeltaSigmaRuntime> {};
}

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDSA_AORuntimeManager);

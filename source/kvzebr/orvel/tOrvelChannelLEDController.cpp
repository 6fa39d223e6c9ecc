/*
 * Reads, sets and resets the LEDs at a bank's channels, for which the bank's processor has to run
 * its program. `runWithLEDs` sets up processor, bus and LEDs in a new runtime, loads the program,
 * lets the caller's lambda send its one request and stops the runtime. States travel as a mask
 * with one bit for a channel. `initialize` must have succeeded first, or the operations end with
 * kStatusNullReference.
 */
#include "tOrvelChannelLEDController.h"
#include "errorCodes.h"
#include "nString.h"
#include "runtimeNames.h"
#include "tControlTarget.h"
#include "tModuleProcessor.h"
#include "tRuntimeHolder.h"

KV_REGISTER_CLASS(nKVOVR100::tOrvelChannelLEDController);

namespace nKVOVR100 {
using nKVHUV100::tLEDState;

enum tLEDRequest : u32 { kReadLEDs = 1500, kWriteLEDs, kResetLEDs };  // the first two with a mask of channels
enum tLEDCode : u32 { kOff = 0, kOn = 8 };
constexpr u32 kMaskBits = 32;

void tOrvelChannelLEDController::initialize(const tNString& newHostName, const tGUID& device, const tProductDescriptor& product, tStatus2& status) {
  if (status.isFatal()) return;
  hostName = newHostName;
  hostName.checkAllocation(status);
  tWString wideName;
  convertToWideString(hostName, wideName, status);
  tDeviceIdentity found = identifyDevice(device, wideName, status);
  if (!product.channelLEDs || !product.processor) status.setCode(kStatusNullReference, "kvovru");
  // `bank` changes only past this point, so a failure leaves it as it was.
  if (status.isFatal()) return;
  bank = found;
  bank.product = &product;
}

// Any other class gives null without an error, so a caller can go on asking elsewhere.
tObject* tOrvelChannelLEDController::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  return !status.isFatal() && wanted == nKVVUX100::classOf<nKVHUV100::iLEDController>() ? this : nullptr;
}

template <class tWork>
void tOrvelChannelLEDController::runWithLEDs(bool isWritable, const tWork& work, tStatus2& status) const {
  if (!bank.product) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  tRuntimeHolder runtime(hostName, status);
  tModuleProcessor processor;
  processor.initialize(runtime.getHost(), bank, bank.product->processor->firmware, status);
  processor.addBus(u"Orvel LED Control", status);
  tSettingsManager<tOrvelChannelLEDSettings> leds;
  leds.initialize(runtime.getHost(), bank.device, {bank.product->processor->channelLED, kLEDKind}, status);
  leds.getSettings().processorID = processor.processor.getPrimitiveID();
  leds.getSettings().isWritable = isWritable;
  // Just the parts set up above; `processor.commit` would leave out the LEDs and include misc and
  // the watchdog manager, which are not set up here.
  for (tPrimitiveRegistration* part : std::initializer_list<tPrimitiveRegistration*>{&processor.bus, &processor.processor, &leds, &processor.batch})
    part->commit(status, kUpdateFlagClear);

  runtime.start(status);
  if (status == kErrorCannotReserve) status.clear().setCode(kErrorDeviceNotPresent, "kvovru");
  runtime.begin(processor.getLoadOperations(), processor.getUnloadOperations(), status);
  if (!status.isFatal()) work(tControlTarget(runtime.getRuntime(), leds.getPrimitiveID()));
  runtime.stop(status);
}

void tOrvelChannelLEDController::getLEDState(tVector<tLEDState>& states, tStatus2& status) {
  const auto read = [&](tControlTarget leds) {
    const u32 channelCount = bank.product->channelLEDs->channelCount;
    // Reached only once the program is loaded, so an earlier failure leaves the caller's list
    // untouched.
    states.clear();
    states.reserve(channelCount);
    states.checkAllocation(status);
    if (status.isFatal()) return;
    const u32 mask = leds.ask<u32>(kReadLEDs, std::tuple(), status);
    // The remainder is taken first and keeps the shift below 32. A mask of 5 gives kOn for
    // channels 0 and 2 and kOff for channel 1.
    for (u32 channel = 0; channel < channelCount; ++channel) states.push_back({1, channel, mask >> channel % kMaskBits & 1 ? kOn : kOff});
  };
  runWithLEDs(false, read, status);
}

void tOrvelChannelLEDController::setLEDState(const tVector<tLEDState>& states, tStatus2& status) {
  constexpr i32 kNeitherOnNorOff = -209818;
  u32 mask = 0;
  for (const tLEDState& state : states) {
    const u32 bit = 1u << state.channelIndex % kMaskBits;
    if (state.state != kOn && state.state != kOff) status.setCode(kNeitherOnNorOff, "kvovru");
    // The last entry for a channel wins: 0 on, 2 on, 0 off takes the mask from 1 to 5 to 4.
    mask = state.state == kOn ? mask | bit : mask & ~bit;
  }
  if (mask == kAllOnes) status.setCode(kNeitherOnNorOff, "kvovru");
  // An invalid state has made the status fatal by now, so `runWithLEDs` returns before it opens a
  // runtime.
  runWithLEDs(
      true, [&](tControlTarget leds) { leds.send(kWriteLEDs, std::tuple(mask), status); }, status);
}

void tOrvelChannelLEDController::resetChannelLEDs(tStatus2& status) {
  runWithLEDs(
      true, [&](tControlTarget leds) { leds.send(kResetLEDs, std::tuple(), status); }, status);
}
}

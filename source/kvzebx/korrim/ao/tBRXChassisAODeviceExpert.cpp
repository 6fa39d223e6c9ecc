/*
 * Runs the analog output of a whole chassis: it owns the channels, the timing expert, the
 * converter settings and three ways of transferring samples. Analysis checks that the channels
 * agree with the first one and has modules and clock work out their timing. Compilation then
 * settles buffer, channel order, mechanism, converters and transfer, each step using results of
 * earlier ones. addControlOperations finally lists the parts in the order that each control code
 * needs, with the transfer that compile chose.
 */
#include "tBRXChassisAODeviceExpert.h"
#include "attributeHashes.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "outputModes.h"
#include "tBRXCartridgeAODeviceExpert.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisAODeviceExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVVUX100::classOf;

namespace {
constexpr i32 kErrorTooManyChannelsToRegenerate = -201365, kErrorRegenerationWithPolling = -200819;

// Used by chooseBuffer when neither the user nor a default asks for a size and the task is not
// polled.
constexpr u64 kDefaultBufferSize = 1000;
constexpr u32 kDefaultBulkSize = 32768, kDefaultBulkCount = 4;  // on a bus
}

tBRXChassisAODeviceExpert::~tBRXChassisAODeviceExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  converters.uncommit(dropped);
}

void tBRXChassisAODeviceExpert::setUp(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  // These records are dereferenced without a test later on, for instance in makeOutput and
  // chooseMechanism, so set-up ends here if one is missing.
  if (!product.analogOutput || !product.chassis || !product.transfer) return void(status.setCode(kErrorProductNotInTable, "kvovru"));

  attributes.initialize(task, kBRXChassisAODeviceExpertAttributeHash, status);
  attributes.add(std::tie(bufferSize, onboardBufferSize, regenerationMode, waitMode, waitTime), status);
  syncWatch.initialize(task, identity, {tSyncWatch::kOutput}, attributes, status);
  for (auto& collector : collectors) collector.initialize(children, attributes, status);
  applyDefaults(product, &tAttributeDefaults::deviceAO, attributes, status);

  // The product record names the timing expert. It must be selected before the transfers are
  // initialized, because their context carries its pointer.
  timing.select(
      getRecord().timingExpert, [&](tBRXChassisAOTimingExpert& expert, tStatus2& own) { expert.initialize(task, identity, *terminals, own); },
      status);
  converters.initialize(task, identity.device, {getRecord().converterSupervisor}, status);
  services.initialize(task, identity, status);

  // All three transfers get the same context and so work on the same channels, attributes and
  // clock; compile decides which of them is used.
  const tOutputTransfer::tContext context{task, &identity, &attributes, timing.get(), &channels};
  regenerating.initialize(context, status);
  streaming.initialize(context, status);
  // Takes the converters' primitive ID, so converters must have been initialized before.
  immediate.initialize(context, converters.getPrimitiveID(), status);
}

void tBRXChassisAODeviceExpert::addChildExpert(iDeviceExpert* child, tStatus2& status) {
  // There is no timing expert if setUp stopped early, and then no module can join.
  if (!child || !timing.get()) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  tOutputDeviceExpert::addChildExpert(child, status);
  if (status.isFatal()) return;
  timing.get()->addModuleTimingExpert(child->queryExpertInterface(classOf<iTimingExpert>(), status), status);
  // The base class has already put the module into children, so dropping the last entry undoes
  // just this call.
  if (status.isFatal()) children.pop_back();  // the host ends a module that could not join
}

iChannelExpert* tBRXChassisAODeviceExpert::makeOutput(const tCIWString& name, const tCIWString&, u32 index, iChannelExpert* parentChannel,
                                                      tStatus2& status) {
  // The first channel gets null here, as it has no predecessor to inherit transfer choices from.
  const tChannel::tSetUp setUp{task, parentChannel, *identity.product, channels.getAll().empty() ? nullptr : &getFirstChannel(), index};
  return channels.add(std::unique_ptr<tChannel>(newObject<tChannel>(status, name, setUp, status)), name, status);
}

tObject* tBRXChassisAODeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (isOneOf<iTerminalProviderExpert, iControlProviderExpert>(wanted)) return this;
  if (isOneOf<iTimingExpert, nKVVIQ200::iSupportedSyncStrategies>(wanted)) return timing.get();
  // The timestamp interface is offered only on a chassis that keeps synchronized time.
  return wanted == classOf<nKVVIQ200::iWaitForValidTimestamp>() && timing.get() && getChassis().timeSync ? timing.get() : nullptr;
}

iAttribute* tBRXChassisAODeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  if (status.isFatal() || !timing.get()) return nullptr;
  // The sync watch answers its own attributes and needs the names of the channels for that.
  if (tSyncWatch::answers(id)) {
    tVector<tCIWString> names;
    for (const auto& channel : channels.getAll()) names.push_back(channel->name);
    return syncWatch.queryAttributePtr(id, *timing.get(), names, status);
  }
  // An attribute that a collector gathers from the modules counts as absent if they do not support
  // it.
  for (const auto& collector : collectors)
    if (collector.owns(id) && !collector.supportsAttribute(id, status)) return nullptr;
  return attributes.getAttributePtr(id, status);
}

template <class T>
bool tBRXChassisAODeviceExpert::isSetOnAnyChannel(tTransferAttribute<T> tChannel::*attribute) const {
  // One channel set by the user is enough: the channels must agree, so that value stands for the
  // whole task.
  return std::ranges::any_of(channels.getAll(), [&](const auto& channel) { return isSetByUser((*channel).*attribute); });
}

bool tBRXChassisAODeviceExpert::isOnDemand(tStatus2& status) {
  return readValue<iTimingExpert>(*timing.get(), kSampleTimingType, status) == kOnDemand;
}

bool tBRXChassisAODeviceExpert::needChannels(tStatus2& status) const {
  if (channels.getAll().empty()) status.setCode(kErrorNoChannels, "kvovru");
  return !status.isFatal();
}

// Analysis

void tBRXChassisAODeviceExpert::analyzeChannels(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  if (!needChannels(status)) return;
  // What an earlier run chose is taken back first, so that the checks below do not mistake it for
  // a value in force.
  timing.get()->takeBackChoices(status);
  takeBackTransferChoices(status);
  for (const auto& channel : channels.getAll())
    if (channel->option.getValue(status) != 0) status.setCode(kStatusNotSupported, "kvovru");

  // The first channel speaks for all of them; checkAgreesWithFirst below reports any that differ.
  const bool regeneratesOnboard = getFirstChannel().regeneratesOnboard.getValue(status);
  // The channel limit does not concern on-demand tasks, since chooseTransfer considers onboard
  // regeneration for clocked ones only.
  if (regeneratesOnboard && !isOnDemand(status) && channels.getAll().size() > getRecord().regenerationChannelLimit)
    status.setCode(kErrorTooManyChannelsToRegenerate, "kvovru");
  for (const auto& channel : channels.getAll()) {
    // Errors raised in this pass carry the channel's name in place of the device's until the scope
    // ends.
    const tNamingScope errorsNameTheChannel(channel->name, status);
    checkAgreesWithFirst(*channel, status);
    if (regeneratesOnboard) checkOnboardRegeneration(*channel, status);
  }
  chooseSegment(status);
}

void tBRXChassisAODeviceExpert::takeBackTransferChoices(tStatus2& status) {
  for (const auto attribute : {&tChannel::mechanism, &tChannel::condition}) takeBackChoices(channels, attribute, status);
  for (const auto attribute : {&tChannel::bulkSize, &tChannel::bulkCount, &tChannel::regeneratesOnboard})
    takeBackChoices(channels, attribute, status);
}

void tBRXChassisAODeviceExpert::checkAgreesWithFirst(tChannel& channel, tStatus2& status) {
  // A generic lambda, since the members are i32 and u32 attributes; the two lists below exist for
  // the same reason. The first channel is compared with itself and passes.
  const auto check = [&](auto member) {
    if ((channel.*member).getValue(status) != (getFirstChannel().*member).getValue(status))
      tError(kErrorValuesDiffer).property((channel.*member).getID()).value(identity.device, kUsageDevice).raise(status);
  };
  for (const auto member : {&tChannel::mechanism, &tChannel::condition}) check(member);
  for (const auto member : {&tChannel::bulkSize, &tChannel::bulkCount, &tChannel::regeneratesOnboard}) check(member);
}

void tBRXChassisAODeviceExpert::checkOnboardRegeneration(tChannel& channel, tStatus2& status) {
  if (regenerationMode.getValue(status) == kDoNotRegenerate) status.setCode(kErrorOnboardMemoryMustRegenerate, "kvovru");
  // Only a polled mechanism that the user set is an error; one that is merely in force by default
  // is let through.
  if (channel.mechanism.getValue(status) == kPolled && isSetByUser(channel.mechanism)) status.setCode(kErrorRegenerationWithPolling, "kvovru");
  for (iDeviceExpert* child : children) {
    const auto* module = objectCast<tBRXCartridgeAODeviceExpert>(child, status);
    // Modules without channels in the task have no say. One that takes part but lacks support
    // leaves 0 as the only allowed value.
    if (!module || !module->hasChannels() || module->getRecord().supportsOnboardRegeneration) continue;
    constexpr u32 kAllowed[] = {0};
    tError(kErrorUnsupportedValue)
        .attribute<u32>(channel.regeneratesOnboard, kUsageProperty, kUsageRequestedValue)
        .value(std::span(kAllowed), kUsageAllowedValues)
        .raise(status);
  }
}

// The timing engine is that of the first segment which has a channel.
void tBRXChassisAODeviceExpert::chooseSegment(tStatus2& status) {
  // With a single segment there is nothing to choose.
  if (status.isFatal() || getChassis().segmentCount < 2) return;
  // Built from the slots of the channels, so the modules must have written their slot numbers by
  // now.
  const auto [first, isSpanning] = findSegments(getChassis(), getUsedSlotMask(channels));
  if (first) timing.get()->setSegment(*first, status);
  timing.get()->setSpansSegments(isSpanning);
}

void tBRXChassisAODeviceExpert::analyzeTiming(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  if (!needChannels(status)) return;
  // The modules go before the chassis clock, and the sync watch comes last because it analyzes the
  // finished timing.
  timing.get()->validateDSATiming(status);
  for (iDeviceExpert* child : children) child->analyzeTiming(status);
  timing.get()->analyzeTiming(status);
  syncWatch.analyze(*timing.get(), tSyncWatch::behaviorsOf(channels.getAll(), status), status);
}

// Compilation

void tBRXChassisAODeviceExpert::compile(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  if (!needChannels(status)) return;
  tBRXChassisAOTimingExpert& clock = *timing.get();
  // The buffer comes first, because compileTiming has to know whether there is one, and the timing
  // mode it returns steers the steps after it.
  const i32 mechanism = chooseBuffer(status);
  // Has to precede compileConverters, which lists addresses and converters in the order of the
  // channels.
  orderChannels(status);
  const i32 timingMode = clock.compileTiming(static_cast<u32>(channels.getAll().size()), bufferSize.getValue(status) != 0, status);
  chooseMechanism(mechanism, timingMode, status);
  compileConverters(timingMode, status);
  services.compile(clock, status);

  // Needs the sample width that compileConverters has just found.
  chooseTransfer(timingMode, status);
  if (status.isFatal()) return;
  transfer->compile(status);
  clock.commitSettings(status);
  syncWatch.compile(clock, clock.getControllerID(), tSyncWatch::behaviorsOf(channels.getAll(), status), tSyncWatch::kOutput, status);
}

// A task has a buffer, unless it is on demand or polled. Gives the mechanism that goes with it.
i32 tBRXChassisAODeviceExpert::chooseBuffer(tStatus2& status) {
  const i32 mechanism = getFirstChannel().mechanism.getValue(status);
  // isPolled means that the user asked for polling, not that polling happens to be the value in
  // force.
  const bool isMechanismUsers = isSetOnAnyChannel(&tChannel::mechanism), isPolled = isMechanismUsers && mechanism == kPolled;
  if (isPolled && !isOnDemand(status)) status.setCode(kErrorClockWithPolling, "kvovru");
  // A size set by the user stands, even 0, and leaves the mechanism alone.
  if (isSetByUser(bufferSize)) return mechanism;

  // On demand with no mechanism from the user: no buffer size is chosen here, the attribute
  // returns to its default, and samples are polled.
  if (isOnDemand(status) && !isMechanismUsers) {
    bufferSize.resetToDefaultAndCommit(status);
    return kPolled;
  }
  const u64 wanted = bufferSize.getRequestedValue();
  // A wanted 0 becomes 1000 unless the user asked for polling. On demand with another mechanism
  // set by the user gets the 1000 as well, and chooseMechanism then refuses the buffer if the
  // timing turns out to be software timed.
  bufferSize.setCoercedValue(wanted == 0 && !isPolled ? kDefaultBufferSize : wanted, status);
  return mechanism;
}

// By slot. Within a module they stay as the user made them, unless the module has an order of its own.
void tBRXChassisAODeviceExpert::orderChannels(tStatus2& status) {
  // A channel whose module has not told its slot yet has number 0, and 0 - 1 wraps to 4294967295,
  // which fails this test too.
  for (const auto& channel : channels.getAll())
    if (channel->getSlotIndex() >= getChassis().slotCount) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  // Channels 3 and 1 of slot index 0 both get the key (0, 0) and stay in the user's order, which
  // relies on a stable sort. If the module orders by index, the address takes the place of the
  // second 0.
  channels.sort(
      [](const tChannel& channel) { return std::pair(channel.getSlotIndex(), channel.isOrderedByIndex.getCoercedValue() ? channel.getKey() : 0); });
}

void tBRXChassisAODeviceExpert::chooseMechanism(i32 mechanism, i32 timingMode, tStatus2& status) {
  if (bufferSize.getValue(status) != 0) {
    // A buffer is filled ahead of a clock, which a software-timed task does not have.
    if (timingMode == kSoftwareTimed)
      tError(kErrorBufferWithoutClock)
          .conflicting(bufferSize)
          .property(kSampleTimingType)
          .enumeration(kSampleTimingType, kOnDemand, kUsageConflictingValue)
          .raise(status);
    // The product's preference counts only for buffered tasks, and gives way as soon as the user
    // has set a mechanism on some channel.
    if (getRecord().prefersNetworkDMA && !isSetOnAnyChannel(&tChannel::mechanism)) mechanism = kNetworkDMA;
  }
  const bool isOnBus = identity.product->transfer->connection == tConnection::kBus;
  for (const auto& channel : channels.getAll()) {
    channel->mechanism.setCoercedValue(mechanism, status);
    // Asks about the whole task, not this channel, so that a default never stands beside a user's
    // value on another channel.
    if (isOnBus && !isSetOnAnyChannel(&tChannel::bulkSize)) channel->bulkSize.setCoercedValue(kDefaultBulkSize, status);
    if (isOnBus && !isSetOnAnyChannel(&tChannel::bulkCount)) channel->bulkCount.setCoercedValue(kDefaultBulkCount, status);
  }
}

// Tells the kernel side which converter each place of the stream goes to, and the modules how they are timed and fed.
void tBRXChassisAODeviceExpert::compileConverters(i32 timingMode, tStatus2& status) {
  if (status.isFatal()) return;
  // Parallel lists: entry n of both belongs to the channel at place n of the stream.
  tVector<u32> addresses, converterIDs;
  for (const auto& channel : channels.getAll()) {
    channel->timingMode.setCoercedValue(timingMode, status);
    addresses.push_back(channel->getKey());
    converterIDs.push_back(channel->converterID.getValue(status));
    // The widest raw format sets the width of the whole stream: with formats of 2 and 4 bytes it
    // is 4, and the modules are told 32 bits.
    sampleWidth = std::max(sampleWidth, getRawWidth(channel->rawFormat.getValue(status)));
  }
  checkAllocations(status, addresses, converterIDs);
  if (sampleWidth == 0) status.setCode(kStatusUnexpected, "kvovru");
  for (iDeviceExpert* child : children)
    if (auto* module = objectCast<tBRXCartridgeAODeviceExpert>(child, status)) module->setSampleWidthBits(8 * sampleWidth);

  // Moved out only after the allocation check and the modules' turn; the lists are empty from here
  // on.
  converters.getSettings().addresses = std::move(addresses);
  converters.getSettings().values = std::move(converterIDs);
  converters.commit(status, kUpdateFlagSet);
}

void tBRXChassisAODeviceExpert::chooseTransfer(i32 timingMode, tStatus2& status) {
  if (status.isFatal()) return;
  tOutputTransfer* chosen = &streaming;
  // Anything not clocked by hardware goes out immediately, whether or not regeneration was asked
  // for.
  if (timingMode != kClocked)
    chosen = &immediate;
  else if (getFirstChannel().regeneratesOnboard.getValue(status) && channels.getAll().size() <= getRecord().regenerationChannelLimit)
    chosen = &regenerating;
  // A recompile may choose another transfer, and the former one must give up what it holds. If
  // that fails, transfer still points to it.
  if (transfer && transfer != chosen) transfer->release(status);
  if (status.isFatal()) return;
  transfer = chosen;

  // The user can't choose it, only confirm it.
  const u64 onboardSamples = transfer->setSampleWidth(sampleWidth);
  if (isSetByUser(onboardBufferSize) && onboardBufferSize.getRequestedValue() != onboardSamples)
    tError(kErrorUnsupportedValue)
        .value(identity.device, kUsageDevice)
        .newline()
        .attribute(onboardBufferSize, kUsageProperty, kUsageRequestedValue)
        .newline()
        .value(onboardSamples, kUsageAllowedValues)
        .raise(status);
  onboardBufferSize.setCoercedValue(onboardSamples, status);
}

void tBRXChassisAODeviceExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) {
  // The terminals belong to the chosen transfer, so compile must have run before.
  if (!transfer) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  changed = 1;
  transfer->addTerminals(adder, changed, status);
}

void tBRXChassisAODeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (status.isFatal() || !timing.get()) return;
  tControlList list(adder, status);
  tBRXChassisAOTimingExpert& clock = *timing.get();
  const auto addModules = [&] { addChildOperations(code, false, adder, status); };

  if (code == kControlCommit) {
    // Clock before modules on commit, and the converters ahead of the transfer that feeds them.
    list.add(services, code).add(clock, code);
    addModules();
    list.add(converters, code).add(transfer, code);
  } else if (code == kControlStart) {  // the clock runs only once the samples flow
    addModules();
    // The modules are started before this. The clock prepares, the transfer starts, and only then
    // does the clock run, with the sync watch after it.
    list.add(clock, kControlPreStart).add(transfer, code).add(clock, code).add(syncWatch, code);
  } else if (code == kControlStop) {
    // The reverse of the start: the watch ends first, then the clock, so that no more samples are
    // asked for when the transfer stops. The clock's own clean-up waits until the modules have
    // stopped too.
    list.add(syncWatch, code).add(clock, code).add(transfer, code);
    addModules();
    list.add(clock, kControlPostStop);
  } else {
    addModules();
    // The remaining codes take converters and services last, where commit has services first.
    list.add(clock, code).add(transfer, code).add(converters, code).add(services, code);
  }
}
}

/*
 * Runs counter tasks through a device expert, a timing expert and one expert per channel, which
 * share a single tCounterDevice with the task, the capabilities and the list of channels. The
 * device expert finds the device, makes the timing expert and then creates channels on request.
 * Compiling goes from the device to the timing expert, which assigns each input its place in a
 * common stream and lets the channels hand their settings to the task. Terminals and control
 * operations are then drawn from the channels that were added. Attributes hold the settings, with
 * defaults from an initializer class that may be absent.
 */
#include "kvqrt5x/counterExperts.h"
#include <algorithm>
#include "counterAttributes.h"
#include "kvduz/terminals.h"
#include "kvqrt5r/tCounterSettings.h"
#include "kvvux/tClass.h"
#include "kvzodcf/tZODConfiguration.h"

namespace nKVQRT5X100 {
using namespace nKVRVTA100;
using namespace nKVWAJ100;
using nKVVIQ200::iChannelExpert, nKVVIQ200::tControlOperationAdder, nKVVUX100::classOf, nKVVUX100::tClass, nKVVUX100::tObject;

namespace {
constexpr const char* kComponent = "kvqrt5ru";
constexpr i32 kUnknownPhysicalChannel = -200170, kValueNotSupported = -200077;
constexpr i32 kRawFormatU32 = 5;
constexpr u32 kPulseModeCount = 3;

// The settings of the counters and the terminal of the device name the same environment.
tEnvironmentID inKernel() { return {2, 0}; }

// Gives null without an error when the class is not registered, so callers must check the pointer
// as well as the status. Only a lack of memory is passed on.
template <class T>
T* createIfRegistered(const char* className, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tStatus2 own;  // a host without the library is no error
  T* object = nKVVUX100::newInstanceAs<T>(className, own);
  if (own == kStatusNoMemory) status.merge(own);
  return object;
}

// Also answers before initialize has made the set, or after that failed, with null instead of a
// crash.
iAttribute* findIn(const std::unique_ptr<tCounterAttributes>& attributes, u32 id, tStatus2& status) {
  return attributes && !status.isFatal() ? attributes->find(id) : nullptr;
}

// For inputs, clocks and triggers: they make no routes, which would tell of a terminal that the device lacks.
void checkTerminal(const tCounterDevice& device, const tCIWString& terminal, tStatus2& status) {
  // The onboard clock is a name for a source inside the device and no terminal, so it is let
  // through before the name is expanded.
  if (terminal != u"OnboardClock") nKVDUZ220::checkTerminal(nKVDUZ220::getFullTerminalName(terminal, device.guid, status), status);
}

// Returns a null pointer so that functions with any pointer type can refuse in a single return
// statement.
std::nullptr_t refuse(tStatus2& status) {
  status.setCode(kStatusNotSupported, kComponent);
  return nullptr;
}
}

// Channels

tCounterChannelExpert::tCounterChannelExpert(const tCounterChannelParameters& parameters) : parameters(parameters) {}

// Reaches the task through the shared device, so the channel must go before the device expert's
// own members do.
tCounterChannelExpert::~tCounterChannelExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  pulsesRoute.release(dropped);
  if (primitiveID != kAllOnes) parameters.device->task->releaseRuntimePrimitiveID(primitiveID, dropped);
}

void tCounterChannelExpert::initialize(tStatus2& status) {
  const tCounterDevice& device = *parameters.device;
  parameters.name.checkAllocation(status);
  attributes = tCounterAttributes::create(tCounterAttributes::kOfChannel, device.task, status);
  // create gives null for any fatal status, so a failed copy of the name ends here too, before the
  // set is used.
  if (!attributes) return;
  primitiveID = device.task->createRuntimePrimitiveID(status);
  pulsesRoute.initialize(device.task, status);
  pulsesRoute.setDefaultDevice(device.guid, status);
  // Counter 2 becomes the device name followed by "/_ctr2".
  attributes->get(kPhysicalChannel).setAllValues(device.name + formatWide("/_ctr%u", parameters.counter), status);
  // Without the initializer the attributes simply keep the values they were made with. With it,
  // the calls fill in defaults through this expert, so the set must exist by now.
  if (!device.initializer) return;
  device.initializer->initializeChannelAttributes(nullptr, nullptr, *this, status);
  applyMeasurementDefaults(status);
}

void tCounterChannelExpert::applyMeasurementDefaults(tStatus2& status) {  // of all: nobody knows yet what the channel will do
  using I = iCounterLEQInitializer;
  I& initializer = *parameters.device->initializer;
  const tCounterNames& names = *parameters.device->timingEngine;
  // These initializers share one signature and can be called through member pointers. Those for
  // pulses also take a mode, from 1 to 3, and need the loop below.
  for (const auto apply : {&I::initializeEventCountingAttributes, &I::initializePeriodAttributes, &I::initializeFrequencyAttributes,
                           &I::initializeSemiPeriodAttributes, &I::initializeTwoEdgeSeparationAttributes, &I::initializePulseWidthAttributes,
                           &I::initializeLinearEncoderAttributes, &I::initializeAngularEncoderAttributes})
    (initializer.*apply)(parameters.counter, names, *this, status);
  for (u32 mode = 1; mode <= kPulseModeCount; ++mode) {
    initializer.initializeInputPulseAttributes(parameters.counter, mode, names, *this, status);
    initializer.initializeOutputPulseAttributes(parameters.counter, mode, names, *this, status);
  }
}

u32 tCounterChannelExpert::getPrimitiveID(tStatus2& status) const { return status.isFatal() ? kAllOnes : primitiveID; }
// Every channel type other than counter output is treated as an input. Needs the attribute set, so
// initialize must have succeeded.
bool tCounterChannelExpert::isInput() const { return attributes->get(kChannelType).getCoercedValue() != kCounterOutput; }

// Counter 2 with the signal "SampleClock" gives "_Ctr2SampleClock", which is then expanded to the
// full name on this device.
tCIWString tCounterChannelExpert::getTerminal(const char* signal, tStatus2& status) const {
  return nKVDUZ220::getFullTerminalName(toWide(formatText("_Ctr%u%s", parameters.counter, signal)), parameters.device->guid, status);
}
void tCounterChannelExpert::getStartTriggerDestinationTerminal(tCIWString& terminal, tStatus2& status) const {
  if (!status.isFatal()) terminal = getTerminal("StartTrigger", status);
}
void tCounterChannelExpert::getStartArmTriggerDestinationTerminal(tCIWString& terminal, tStatus2& status) const {
  if (!status.isFatal()) terminal = getTerminal("ArmStartTrigger", status);
}

void tCounterChannelExpert::compile(u32 streamID, u32 frameOffset, tStatus2& status) {
  nKVQRT5R100::tCounterSettings settings;
  settings.setRuntimePrimitiveID(primitiveID, status);
  settings.identifier = tGeneralIdentifier(parameters.device->guid, "Counter", static_cast<i32>(parameters.counter), status);
  // Inputs read the terminal of edge counting, whichever measurement was chosen.
  settings.terminal = attributes->get(isInput() ? kCountInput.terminal : kPulseOutputTerminal).getCoercedValue();
  if (isInput()) {
    settings.streamID = streamID;
    settings.frameOffset = frameOffset;
    settings.initialCount = attributes->get(kCountInitialValue).getCoercedValue();
    settings.countsDown = attributes->get(kCountDirection).getCoercedValue() == kCountDown;
    // Must come before the new offset is stored. An input that moves from byte 4 to byte 0,
    // because the one ahead of it was disabled, sets the flag; or-ing keeps it set over several
    // compiles until getInputExpression reports it.
    hasCountMoved |= frameOffset != count.getSampleByteOffset();
    count.setStreamPrimitiveID(streamID);
    count.setSampleByteOffset(frameOffset);
    count.setRawSampleFormat(kRawFormatU32);
  } else {
    settings.pulseCount = attributes->get(kPulseFirstTicks).getCoercedValue();
    // Outputs get a route instead of a terminal check, and a route left from an earlier compile
    // may be released here.
    compilePulsesRoute(settings.terminal, status);
  }
  settings.checkAllocation(status);
  if (isInput()) checkTerminal(*parameters.device, settings.terminal, status);
  if (status.isFatal()) return;
  // The task knows this primitive after the first successful compile, so from then on the settings
  // are updated and no second set is added.
  if (isAdded)
    parameters.device->task->updatePrimitiveSettings(settings, inKernel(), 1, status);
  else
    parameters.device->task->addPrimitiveSettings(settings, nKVQRT5R100::kCounterSupervisor, inKernel(), status);
  // A failed update does not clear the flag, as the earlier settings are still with the task.
  isAdded |= !status.isFatal();
}

void tCounterChannelExpert::compilePulsesRoute(const tCIWString& terminal, tStatus2& status) {
  const tCIWString own = getTerminal("Out", status);
  // Pulses that leave at the counter's own output, or at no chosen terminal, need no route, and
  // one made for an earlier terminal is given up. Full names are compared, so the short and the
  // long form of the same terminal count as equal.
  if (terminal.empty() || nKVDUZ220::getFullTerminalName(terminal, parameters.device->guid, status) == own) return pulsesRoute.release(status);
  pulsesRoute.setSource(own, status);
  pulsesRoute.setDestination(terminal, status);
  pulsesRoute.compile(status);
}

nKVQYEL200::iInputExpression* tCounterChannelExpert::getInputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal() || !isInput()) return nullptr;
  // Simulated counters only count, up or down. A module's channel makes its own measurement of that, but a user would take it for a frequency.
  const bool isForModule = child && child->queryChannelExpertInterfaceChainToChild(classOf<iInputProviderExpert>(), status);
  const auto &usage = attributes->get(kCounterUsage), &direction = attributes->get(kCountDirection);
  const bool isCount = usage.getCoercedValue() == kCountEdges;
  // The error is attached to the attribute that has to change: the direction if edges are counted
  // but a terminal sets the direction, otherwise the kind of measurement.
  if (!isForModule && (!isCount || direction.getCoercedValue() == kCountByTerminal)) {
    (isCount ? direction : usage).setStatusAndDescription(kValueNotSupported, status);
    return nullptr;
  }
  // Reports a move of the count within the frame once. The variable is only ever raised, so a
  // change noted by someone else is kept.
  if (std::exchange(hasCountMoved, false)) changed = 1;
  // Points into this channel, so it is valid only as long as the channel lives.
  return &count;
}

// The child is not owned; the destructor leaves it alone.
void tCounterChannelExpert::setChildChannelExpert(iChannelExpert& newChild, tStatus2&) { child = &newChild; }

iAttribute* tCounterChannelExpert::queryChannelAttributePtr(u32 id, const tCIWString&, tStatus2& status) {
  return queryChannelAttributePtr(id, status);
}
iAttribute* tCounterChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  const auto measures = [&](i32 usage) { return attributes && isInput() && attributes->get(kCounterUsage).getCoercedValue() == usage; };
  // The method attributes exist in every set, but are shown here only while the channel measures
  // frequency or period respectively. getAttributePtr gives them regardless.
  if ((id == kFrequencyMethod && !measures(kFrequency)) || (id == kPeriodMethod && !measures(kPeriod))) return nullptr;
  return getAttributePtr(id, status);
}
iAttribute* tCounterChannelExpert::getAttributePtr(u32 id, const tCIWString&, tStatus2& status) { return getAttributePtr(id, status); }
iAttribute* tCounterChannelExpert::getAttributePtr(u32 id, tStatus2& status) { return findIn(attributes, id, status); }

// The search towards the parent ends here, as a counter channel knows of no parent.
tObject* tCounterChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status) {
  return !status.isFatal() && wanted == classOf<iInputProviderExpert>() ? this : nullptr;
}
tObject* tCounterChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status) {
  tObject* own = queryChannelExpertInterfaceChainToParent(wanted, status);
  // The channel offers itself first and only then asks its child, if there is one.
  return own || !child ? own : child->queryChannelExpertInterfaceChainToChild(wanted, status);
}
void tCounterChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  if (attributes) attributes->exportAll(writer, status);
}

// Timing

iAttribute* tUnimplementedMethodsTimingExpert::queryTimingAttributePtr(u32, const tCIWString&, tStatus2& status) { return refuse(status); }
iAttribute* tUnimplementedMethodsTimingExpert::queryTimingAttributePtr(u32, u32, tStatus2& status) { return refuse(status); }
// The comma discards the null pointer from refuse and returns 0 along with the error.
u32 tUnimplementedMethodsTimingExpert::createTimingAttributeContainer(u32, tStatus2& status) { return refuse(status), 0; }
void tUnimplementedMethodsTimingExpert::destroyTimingAttributeContainer(u32, tStatus2& status) { refuse(status); }
iAttribute* tUnimplementedMethodsTimingExpert::getAttributePtr(u32, const tCIWString&, tStatus2& status) { return refuse(status); }

tCounterTimingExpert::tCounterTimingExpert() = default;
tCounterTimingExpert::tCounterTimingExpert(tCounterDevice& device) : device(&device) {}
tCounterTimingExpert::~tCounterTimingExpert() = default;

void tCounterTimingExpert::initialize(tStatus2& status) {
  attributes = tCounterAttributes::create(tCounterAttributes::kOfTiming, device->task, status);
  if (!attributes) return;
  // Set ahead of the initializer, so a default from there takes precedence.
  attributes->get(kWatchdogInteraction).setAllValues(1, status);
  if (device->initializer) device->initializer->initializeTimingAttributes(nullptr, *this, status);
}

void tCounterTimingExpert::analyzeTiming(tStatus2&) {}

// Gives the terminals, checks the chosen sources and then compiles the channels. A task without
// channels compiles to nothing, which is no error.
void tCounterTimingExpert::compile(tStatus2& status) {
  const tCounterChannelExpert* first = _findFirstChannel(status);
  if (!first) return;
  // The timing signals of the whole task belong to the counter of the first channel: if that is
  // counter 0, the sample clock is "_Ctr0SampleClock".
  attributes->get(kSampleClockTerminal).setCoercedValue(first->getTerminal("SampleClock", status), status);
  attributes->get(kStartTriggerTerminal).setCoercedValue(first->getTerminal("StartTrigger", status), status);
  attributes->get(kArmStartTerminal).setCoercedValue(first->getTerminal("ArmStartTrigger", status), status);

  const auto checkSource = [&](tAttributeKey<tCIWString> source, auto typeKey, i32 typeWithSource) {
    // A source is checked only while the matching type says it is in use; otherwise its value has
    // no effect and must not cause an error.
    if (attributes->get(typeKey).getCoercedValue() == typeWithSource) checkTerminal(*device, attributes->get(source).getCoercedValue(), status);
  };
  checkSource(kSampleClockSource, kSampleTimingType, kSampleClock);
  checkSource(kStartTriggerSource, kStartTriggerType, kDigitalEdge);
  checkSource(kArmStartSource, kArmStartType, kDigitalEdge);

  u32 streamID = kAllOnes, frameOffset = 0;  // the first input carries the counts of all
  for (tCounterChannelExpert* channel : device->channels) {
    // With an output followed by two inputs, the first input lends its primitive ID as the stream
    // and gets offset 0, and the second gets the same stream at offset 4. Outputs take no room in
    // the frame, and compile ignores both values for them.
    if (channel->isInput() && streamID == kAllOnes) streamID = channel->primitiveID;
    channel->compile(streamID, frameOffset, status);
    if (channel->isInput()) frameOffset += sizeof(u32);
  }
}

// Channels that the task does not know yet are left out, as there is no primitive to address.
void tCounterTimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  for (const tCounterChannelExpert* channel : device->channels)
    if (channel->isAdded) adder.add({channel->primitiveID, code}, status);
}
// Routes are committed ahead of the counters, so the path is in place before a counter drives it.
void tCounterTimingExpert::addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  for (const tCounterChannelExpert* channel : device->channels)
    if (channel->pulsesRoute.expectsCommitControlOperation(status)) adder.add(channel->pulsesRoute.getCommitControlOperation(status), status);
  addControlOperations(kControlCommit, adder, status);
}
void tCounterTimingExpert::addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  addControlOperations(kControlStart, adder, status);
}
void tCounterTimingExpert::addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  addControlOperations(kControlStop, adder, status);
}
void tCounterTimingExpert::addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  // The reverse of committing: the counters let go first, then the routes they were using.
  addControlOperations(kControlUncommit, adder, status);
  for (const tCounterChannelExpert* channel : device->channels)
    if (channel->pulsesRoute.expectsUncommitControlOperation(status)) adder.add(channel->pulsesRoute.getUncommitControlOperation(status), status);
}

// Null also stands for an expert without a device or a device without channels, and then compile
// has nothing to do.
tCounterChannelExpert* tCounterTimingExpert::_findFirstChannel(tStatus2& status) const {
  return status.isFatal() || !device || device->channels.empty() ? nullptr : device->channels[0];
}
iAttribute* tCounterTimingExpert::queryTimingAttributePtr(u32 id, tStatus2& status) { return getAttributePtr(id, status); }
iAttribute* tCounterTimingExpert::getAttributePtr(u32 id, tStatus2& status) { return findIn(attributes, id, status); }
void tCounterTimingExpert::exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  if (attributes) attributes->exportAll(writer, status);
}

// Devices

tCounterDeviceExpert::tCounterDeviceExpert() = default;

tCounterDeviceExpert::~tCounterDeviceExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  // The timing expert and the channels use the shared device, so they go before its parts. After a
  // failed initialize some of these pointers can still be null, which delete accepts.
  delete timingExpert;
  for (tCounterChannelExpert* channel : device.channels) delete channel;
  nKVVUX100::deleteObject(device.initializer, dropped);
  // The terminal does not own its stream flavor; it was made in initialize and has to be returned
  // to the factory here.
  nKVQYEL200::tStreamFlavorFactory::destroyStreamFlavor(terminal.getStreamFlavorPtr(), dropped);
}

tCounterTimingExpert* tCounterDeviceExpert::allocateTimingExpert(nKVVIQ200::iTaskFacade*, tStatus2& status) {
  // The expert keeps a pointer to the member itself and so sees channels that are created later.
  return newObject<tCounterTimingExpert>(status, device);
}
tCounterChannelExpert* tCounterDeviceExpert::allocateChannelExpert(const tCounterChannelParameters& parameters, tStatus2& status) {
  return newObject<tCounterChannelExpert>(status, parameters);
}

void tCounterDeviceExpert::initialize(nKVVIQ200::iTaskFacade* task, IkojObjectEZPtr storageObject, tStatus2& status) {
  if (!task || !storageObject) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  device.task = task;
  device.storageObject = std::move(storageObject);
  // Must come first, as the device name, GUID and capabilities found here are what the channels
  // and the initializer work with later.
  findDevice(status);
  device.initializer = createIfRegistered<iCounterLEQInitializer>("nKVOVX100::tMerrowCounterLEQInitializer", status);
  attributes = tCounterAttributes::create(tCounterAttributes::kOfDevice, task, status);
  terminal.setEnvironment(inKernel(), status);
  terminal.setStreamFlavorPtr(nKVQYEL200::tStreamFlavorFactory::createInputStreamFlavor(status));
  if (!status.isFatal()) timingExpert = allocateTimingExpert(task, status);
  // Past this point the timing expert and the attribute set both exist, which the two steps below
  // need.
  if (status.isFatal()) return;
  timingExpert->initialize(status);
  if (device.initializer) device.initializer->initializeDeviceAttributes(nullptr, *this, status);
}

void tCounterDeviceExpert::findDevice(tStatus2& status) {
  status.setCode(statusFromResult(device.storageObject->getGUID(device.guid)), kComponent);
  nKVZODCF100::tZODConfiguration configuration;
  device.name = configuration.getDeviceConfiguration().getDeviceIdentifier(device.guid, status);
  device.name.checkAllocation(status);
  const u32 productNumber = configuration.getDeviceConfiguration().getProductNumber(device.guid, status);

  auto* resolver = createIfRegistered<nKVQRT5R100::iQRT5CapsResolver>("nKVOVR100::tQRT5CapsResolver", status);
  // The resolver picks capabilities by product number; without it the built-in ones apply. The
  // result is used long after the resolver is deleted, so it must not point into it.
  device.timingEngine = resolver ? resolver->getCapsByProductID(0, productNumber, status) : &nKVQRT5R100::kDeviceTimingEngine;
  // Null means that the resolver knows no capabilities for this product, and the device is
  // refused.
  if (!device.timingEngine) refuse(status);
  nKVJOXT100::tLocalStatus own(status);
  // Deleted on a status of its own, so the cleanup does not depend on an error already found
  // above.
  nKVVUX100::deleteObject(resolver, own);
}

void tCounterDeviceExpert::setParentExpert(iDeviceExpert*, tStatus2& status) { refuse(status); }  // a timing engine has nothing above it

void tCounterDeviceExpert::addChildExpert(iDeviceExpert* child, tStatus2& status) {
  if (status.isFatal()) return;
  children.push_back(child);
  children.checkAllocation(status);
  // The failure is now in status. Clearing the mark keeps it from being reported again by the next
  // use of the list.
  children.clearAllocationFailed();
}

iChannelExpert* tCounterDeviceExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                                    tStatus2& status) {
  if (status.isFatal()) return nullptr;
  const tVector<tCIWString>& physicalNames = place.getPhysicalChannelConfigurationRef().getPhysicalChannelNameVtrRef();
  // Takes the last character as a digit, so counters run from 0 to 9. A missing name gives
  // kAllOnes, and a character below '0' wraps to a huge number; both fail the comparison with the
  // counter count.
  const u32 counter = physicalNames.empty() || physicalNames[0].empty() ? kAllOnes : physicalNames[0].back() - u'0';  // of "_ctr2"
  if (counter >= device.timingEngine->counterCount) status.setCode(kUnknownPhysicalChannel, kComponent);
  // The pointer owns the channel until it is safely listed, so every early return deletes it again
  // and gives back its primitive ID.
  std::unique_ptr<tCounterChannelExpert> channel(status.isFatal() ? nullptr : allocateChannelExpert({&device, name, counter}, status));
  if (channel) channel->initialize(status);
  if (status.isFatal()) return nullptr;
  // Listed only after initialize succeeded, so the timing expert never meets a half-made channel.
  // From here on the list decides its lifetime.
  device.channels.push_back(channel.get());
  device.channels.checkAllocation(status);
  device.channels.clearAllocationFailed();
  return status.isFatal() ? nullptr : channel.release();
}

void tCounterDeviceExpert::disableChannel(const tCIWString& name, tStatus2& status) {
  const auto found = std::ranges::find(device.channels, name, &tCounterChannelExpert::getChannelName);
  // An unknown name is ignored without an error.
  if (status.isFatal() || found == device.channels.end()) return;
  // Takes over the channel before its entry goes, and deletes it at the end of the function, when
  // the list no longer holds it. The next compile closes the gap in the frame.
  const std::unique_ptr<tCounterChannelExpert> leaving(*found);
  device.channels.erase(found);
}

void tCounterDeviceExpert::analyzeChannels(tStatus2&) {}

void tCounterDeviceExpert::analyzeTiming(tStatus2& status) {
  // Children come first, and each is asked even after an error, with the status passed along.
  for (iDeviceExpert* child : children) child->analyzeTiming(status);
  if (!status.isFatal()) timingExpert->analyzeTiming(status);
}

void tCounterDeviceExpert::compile(tStatus2& status) {
  if (!status.isFatal()) timingExpert->compile(status);
}

void tCounterDeviceExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) {
  u32 streamID = kAllOnes, frameSize = 0;
  for (const tCounterChannelExpert* channel : device.channels) {
    // Must count the same inputs as the timing expert did when it gave out offsets: two inputs
    // make a frame of 8 bytes. They all carry the same stream ID, so the last one read will do.
    if (!channel->isAdded || !channel->isInput()) continue;
    streamID = channel->count.getStreamPrimitiveID();
    frameSize += sizeof(u32);
  }
  // A task with outputs alone has no data to read and offers no terminal.
  if (status.isFatal() || frameSize == 0) return;
  // Compared before the new values are stored, or the change would go unnoticed.
  if (streamID != terminal.getPrimitiveID() || frameSize != terminal.getRawDataWidth()) changed = 1;
  terminal.setPrimitiveID(streamID);
  terminal.setRawDataWidth(frameSize);
  adder.add(&terminal, status);
}

void tCounterDeviceExpert::addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  timingExpert->addCommitControlOperations(adder, status);
}
void tCounterDeviceExpert::addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  timingExpert->addStartControlOperations(adder, status);
}
void tCounterDeviceExpert::addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  timingExpert->addStopControlOperations(adder, status);
}
void tCounterDeviceExpert::addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  timingExpert->addUncommitControlOperations(adder, status);
}

tObject* tCounterDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // Timing is answered by a separate object, while the interfaces listed below are answered by the
  // device expert itself. Others give null without an error.
  if (wanted == classOf<nKVVIQ200::iTimingExpert>()) return timingExpert;
  const tClass offered[] = {classOf<iDeviceExpert>(), classOf<iDeviceExpertAccessor>(), classOf<iControlProviderExpert>(),
                            classOf<iAttributeProvider>(), classOf<iTerminalProviderExpert>()};
  return std::find(std::begin(offered), std::end(offered), wanted) != std::end(offered) ? this : nullptr;
}

// The query with a string finds nothing and reports no error, whereas getAttributePtr below
// ignores the string and looks up the ID.
iAttribute* tCounterDeviceExpert::queryDeviceAttributePtr(u32, const tCIWString&, tStatus2&) { return nullptr; }
iAttribute* tCounterDeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) { return findIn(attributes, id, status); }
iAttribute* tCounterDeviceExpert::getAttributePtr(u32 id, const tCIWString&, tStatus2& status) { return getAttributePtr(id, status); }
iAttribute* tCounterDeviceExpert::getAttributePtr(u32 id, tStatus2& status) { return queryDeviceAttributePtr(id, status); }
void tCounterDeviceExpert::exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  if (attributes) attributes->exportAll(writer, status);
}
}

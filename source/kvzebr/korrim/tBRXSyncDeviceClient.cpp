/*
 * Detects cables by trial. `findPorts` sorts the ports into inputs and outputs; for one output
 * after another, `createOutput` prepares pulses, and `findCabledInput` starts edge counters on the
 * candidate inputs, sends the pulses and looks for a counter that isn't zero. The lock guards the
 * tasks and the abort flag, since `abortSyncConnectionDetection` may be called while a detection
 * runs.
 */
#include "tBRXSyncDeviceClient.h"
#include "deviceClients.h"
#include "lookups.h"
#include "tHardwareConfigurationScope.h"
#include <algorithm>

KV_REGISTER_CLASS(nKVOVR100::tBRXSyncDeviceClient);

namespace nKVOVR100 {
using nKVTOQ100::iTask, nKVTOQ100::iTaskDoneAccessor;

tBRXSyncDeviceClient::tBRXSyncDeviceClient() {
  i32 dropped = 0;  // without the lock every detection fails
  lock = syncOpen({}, dropped);
}
tBRXSyncDeviceClient::~tBRXSyncDeviceClient() { syncClose(lock); }

void tBRXSyncDeviceClient::initializeRemoteTargetSupport(const nKVQY100::tURL& newTarget, tStatus2& status) {
  if (!status.isFatal()) target = newTarget;
}

tObject* tBRXSyncDeviceClient::queryInterface(const nKVVUX100::tClass& wanted, tStatus2&) {
  return isOneOf<nKVHUV100::iSyncConnectionsConfigurationStrategy, nKVHUV100::iRemoteTargetSupportInitialization>(wanted) ? this : nullptr;
}

// Splits a name such as "Dev1/port0" at the slash to get its module, then looks up the chassis of
// that module. The last character decides the direction: "0" makes an input, anything else an
// output. A name without a slash ends the search with an error.
void tBRXSyncDeviceClient::findPorts(const std::set<tCIWString>& names, tPorts& inputPorts, tPorts& outputPorts, tStatus2& status) const {
  tHardwareConfigurationScope configuration(target.getText(), status);
  auto& devices = configuration->getDeviceConfiguration();
  for (const tCIWString& name : names) {
    const std::size_t slash = name.find(u'/');
    if (slash == name.npos) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return;
    tPort port{name, name.substr(0, slash)};
    const tGUID module = devices.getDeviceGuidByDeviceIdentifier(port.module, status);
    port.chassis = devices.getDeviceIdentifier(configuration->getBRXConfiguration().getBRXChassisGUIDFromBRXModule(module, status), status);
    tPorts& ports = name.back() == u'0' ? inputPorts : outputPorts;
    // Walks back to just behind the last port of the same chassis. With chassis A, A, B and a new
    // A, it stops at position 2 and gives A, A, A, B. If it reaches the beginning, the chassis is
    // new and the port goes to the end. `findCabledInput` relies on this grouping when it numbers
    // counters.
    auto place = ports.end();  // ports of one chassis stand together
    while (place != ports.begin() && std::prev(place)->chassis != port.chassis) --place;
    ports.insert(place == ports.begin() ? ports.end() : place, port);
    ports.checkAllocation(status);
  }
}

void tBRXSyncDeviceClient::createOutput(const tPort& port, tStatus2& status) {
  constexpr i32 kAborted = -201452;
  constexpr u32 kHalfPulseTicks = 100;
  const tAutoMutex guard(lock, status);
  // Taking the flag also clears it, so one abort fails one detection and the next can run.
  if (!status.isFatal() && std::exchange(isAborted, false)) status.setCode(kAborted, "kvovru");
  if (status.isFatal()) return;
  output = tHiddenTask(u"", target.getText(), status);
  // Counter 0 of the chassis makes the pulses, which is why the inputs are numbered from 1.
  output.addChannels(port.chassis + u"/_ctr0", kCounterOutput, kPulseOutputTicks, status);
  output.setOnChannels(kPulseOutputTerminal, u"/" + port.name + u"line0", status);
  output.setOnChannels(kPulseFirstTicks, kHalfPulseTicks, status);
  output.setOnChannels(kPulseSecondTicks, kHalfPulseTicks, status);
  output.setOnChannels(kPulseIdleLevel, kLow, status);
}

// `port` must stay where it is until `destroyInputs`, because the list keeps its address.
void tBRXSyncDeviceClient::startInput(const tPort& port, u32 counter, tStatus2& status) {
  {
    const tAutoMutex guard(lock, status);
    tHiddenTask task(u"", target.getText(), status);
    task.addChannels(port.chassis + formatWide("/_ctr%u", counter), kCounterInput, kCountEdges, status);
    task.setOnChannels(kCountInput.terminal, u"/" + port.name + u"line0", status);
    task.setOnChannels(kCountEdge, kRising, status);
    task.setOnChannels(kCountDirection, kCountUp, status);
    task.setOnChannels(kCountInitialValue, 0, status);
    if (status.isFatal() || !tryAllocating(status, [&] { inputs.push_back({std::move(task), &port}); })) return;
  }
  // The task is listed under the lock but started outside it, so that an abort needn't wait for
  // the start and already finds the task.
  inputs.back().task.run(&iTask::start, status);
}

// The counters must be running before this is called, or they miss the pulses. The wait is limited
// to 10 s.
void tBRXSyncDeviceClient::sendPulses(tStatus2& status) {
  constexpr f64 kTimeout = 10;  // s
  output.run(&iTask::start, status);
  if (status.isFatal()) return;
  auto* done = objectCast<iTaskDoneAccessor>(output->queryInterface(nKVVUX100::classOf<iTaskDoneAccessor>(), status), status);
  if (done) done->waitUntilDone(kTimeout, status);
  output.run(&iTask::stop, status);
}

void tBRXSyncDeviceClient::destroyInputs(tStatus2& status) {
  tStatus2 own;  // they go in any case
  // Under the lock, so that an abort doesn't walk through the list while it is being emptied.
  const tAutoMutex guard(lock, own);
  for (tInput& input : inputs) input.task.run(&iTask::stop, status);
  inputs.clear();
}

// Tests the inputs in rounds, as a chassis lends three counters at a time. Ports of the source's
// own module are left out. Returns a pointer into `ports`, or null if no counter moved or an error
// occurred.
const tBRXSyncDeviceClient::tPort* tBRXSyncDeviceClient::findCabledInput(const tPort& source, const tPorts& ports, tStatus2& status) {
  constexpr u32 kCountersPerChassis = 3;
  tVector<const tPort*> untested;
  for (const tPort& port : ports)
    if (port.module != source.module) untested.push_back(&port);
  untested.checkAllocation(status);

  const tPort* found = nullptr;
  while (!found && !untested.empty() && !status.isFatal()) {
    tVector<const tPort*> later;
    for (u32 i = 0, counter = 0; i < untested.size(); ++i) {
      // Numbers the ports within a chassis and starts again at 1 for the next. Of five ports in
      // one chassis, the first three get counters 1 to 3; the other two wait in `later` and get 1
      // and 2 in the second round.
      counter = i > 0 && untested[i]->chassis == untested[i - 1]->chassis ? counter + 1 : 1;
      if (counter > kCountersPerChassis)
        later.push_back(untested[i]);
      else if (!status.isFatal())
        startInput(*untested[i], counter, status);
    }
    later.checkAllocation(status);
    sendPulses(status);
    const auto counted = std::ranges::find_if(inputs, [&](const tInput& input) { return readOneU32Sample(input.task.get(), status) != 0; });
    // The port belongs to the caller's list, so it stays valid when the inputs are destroyed in
    // the next step.
    if (counted != inputs.end()) found = counted->port;
    destroyInputs(status);
    untested = std::move(later);
  }
  return found;
}

// Appends the names in pairs, the output first and then its input. Outputs without a cable add
// nothing.
void tBRXSyncDeviceClient::detectSyncConnections(const std::set<tCIWString>& portNames, tVector<tCIWString>& connections, tStatus2& status) {
  tPorts inputPorts, outputPorts;
  findPorts(portNames, inputPorts, outputPorts, status);
  for (const tPort& source : outputPorts) {
    if (inputPorts.empty() || status.isFatal()) return;
    createOutput(source, status);
    if (const tPort* input = findCabledInput(source, inputPorts, status)) {
      connections.push_back(source.name);
      connections.push_back(input->name);
      connections.checkAllocation(status);
      // An input that has its cable is no candidate for later outputs. `input` points into this
      // vector, so its name must be used before the erasure.
      inputPorts.erase(inputPorts.begin() + (input - inputPorts.data()));
    }
    tStatus2 own;
    const tAutoMutex guard(lock, own);
    // Emptied after errors too, and before the next output, which may need counter 0 of the same
    // chassis.
    output = {};
  }
}

void tBRXSyncDeviceClient::abortSyncConnectionDetection(tStatus2& status) {
  const tAutoMutex guard(lock, status);
  if (status.isFatal()) return;
  // The flag stops the detection at its next `createOutput`; aborting the tasks as well ends what
  // is running now.
  isAborted = true;
  for (tInput& input : inputs) input.task.run(&iTask::abort, status);
  if (output) output.run(&iTask::abort, status);
}
}

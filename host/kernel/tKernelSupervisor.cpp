/*
 * Plays the kernel's part for one runtime primitive, keeping its settings, claiming hardware for
 * it and answering its control codes. updateSettings gathers the device, index and wire fields
 * that the later calls work from, so it has to come before them. reserve turns these into a
 * resource and compares it with the claims of the other supervisors in the shared host. control
 * checks a request, then lets the host call answer, where start and stop change the running state.
 * The host's mutex guards what supervisors see of one another.
 */
#include "tKernelSupervisor.h"

#include <algorithm>

#include "kvgufu/clock.h"
#include "kvgufu/text.h"
#include "kvjoxt/hardwareErrors.h"
#include "kvjoxt/reportables.h"
#include "kvjoxt/setNamedCode.h"
#include "kvqrt5r/tCounterSettings.h"

namespace nHostTest {
using nKVWAJ100::iPrimitiveSettings;
namespace {
constexpr u32 kOutputDivisor = 257, kInputDivisor = 0x696E7075, kFilterRoutes = 1937007432;
// The names run on from 1400, so kWriteSensorSupply is 1403.
enum : u32 { kReadSensorEnable = 1400, kWriteSensorEnable, kReadSensorSupply, kWriteSensorSupply };
// The codes that every supervisor takes, most without doing anything, with the sizes of their blocks.
// clang-format off
constexpr tRequestForm kCommonRequests[] = {
    {1}, {2}, {3}, {4}, {4100}, {4101}, {4106}, {256}, {kOutputDivisor, 4}, {kInputDivisor, 4}, {259}, {260}, {261}, {262}, {282, 16}, {420}, {421},
    {422, 4, 0, 4}, {430}, {431}, {432}, {433}, {434}, {435}, {436}, {437}, {440}, {450}, {451}, {460}, {461}, {462}, {463}, {470}, {471}, {472},
    {473}, {474}, {475}, {476}, {490}, {491}, {703, 8, 4, 4}, {720, 4}, {723, 4}, {724, 4}, {726, 4}, {727, 8}, {740, 1}, {743}, {747}, {748, 4},
    {749, 4}, {750, 4}, {1000}, {1001, 4}, {1100}, {1200}, {1300, 8}, {kReadSensorEnable, 4}, {kWriteSensorEnable, 5}, {kReadSensorSupply, 4},
    {kWriteSensorSupply, 12}, {4105, 2}, {4107}, {4108}, {4109}, {4110}, {4111}, {kFilterRoutes, 4, 0, 8}};
// clang-format on

constexpr std::string_view kLibraryNamespace = "nKVOVR100::";

// Strips the namespace and looks up the rest. A class of another namespace gives null just as an
// unlisted one does, and updateSettings then leaves the fields empty without an error.
const tWireForm* findWireForm(const tNString& className) {  // null: a class without one
  const std::string_view name = className;
  if (!name.starts_with(kLibraryNamespace)) return nullptr;
  const auto* found = std::ranges::find(kWireForms, name.substr(kLibraryNamespace.size()), &tWireForm::name);
  return found == std::end(kWireForms) ? nullptr : found;
}

tVector<u8> copyBytes(const tBlock* block) {
  return block ? tVector<u8>(block->getBufferPtr(), block->getBufferPtr() + block->getSize()) : tVector<u8>();
}
}

tKernelSupervisor::tKernelSupervisor(std::shared_ptr<tSimulatedHost> host, const tNString& className, const tSupervisorRole& role)
    : host(std::move(host)), className(className), role(role) {
  // Needs this->host, since the parameter of the same name hides the member and has been moved
  // from.
  const std::lock_guard lock(this->host->mutex);
  this->host->supervisors.push_back(this);
}
tKernelSupervisor::~tKernelSupervisor() {
  // The list holds plain pointers, so this one must go before the object does; the member host
  // keeps the mutex alive until after this body.
  const std::lock_guard lock(host->mutex);
  std::erase(host->supervisors, this);
}

// Converts and clones into locals first, so that a fatal status up to the return below leaves the
// earlier settings in force.
void tKernelSupervisor::updateSettings(const iPrimitiveSettings& newSettings, tStatus2& status) {
  nKVVUX100::tTypedStream stream;
  newSettings.writeExternal(stream, status);
  const tNString settingsClass = newSettings.getClass(status).getName();
  checkAllocations(status, className, settingsClass);
  const tWireForm* form = findWireForm(settingsClass);
  tWireFields newFields;
  if (form && !status.isFatal() && !matchWireForm(form->form, stream.getValues(), &newFields)) status.setCode(kStatusUnexpected, kComponent);
  if (newFields.isIncomplete) status.setCode(kStatusNoMemory, kComponent);
  std::shared_ptr<const iPrimitiveSettings> copy(nKVVUX100::objectCast<const iPrimitiveSettings>(newSettings.clone(status), status));
  if (status.isFatal()) return;

  const std::lock_guard lock(host->mutex);
  settings = copy;
  fields = std::move(newFields);
  id = copy->getRuntimePrimitiveID(status);
  // The first identifier with a device wins and gives the index too. An index of -1 becomes
  // 4294967295, for which findEngine answers with the driver's own choice.
  for (const auto& identifier : fields.identifiers) {
    device = identifier.device.value;
    index = static_cast<u32>(identifier.index.value);
    if (!device.isNull()) break;
  }
  if (const auto* counter = getSettings<nKVQRT5R100::tCounterSettings>()) device = counter->identifier.device.value;  // no wire form
}

// Of all that settings name, runtimes share the rest: those for EEPROMs, sensors and LEDs use the processor and the bus of a running task.
std::optional<tResource> tKernelSupervisor::findResource() const {
  // The order decides: the analog engine goes before a counter, and a counter before the named
  // kinds. Counters clash by number, so 2 and 3 of one device can be held at once.
  if (role.takesAnalogEngine) return tResource{device, "engine for analog inputs"};
  if (const auto* counter = getSettings<nKVQRT5R100::tCounterSettings>()) return tResource{device, "counter", counter->identifier.index.value};
  constexpr std::pair<std::string_view, std::string_view> kNames[] = {{"InputSubsystem", "inputs"}, {"brxChassisWatchdogTimer", "watchdog"}};
  for (const auto& identifier : fields.identifiers)
    for (const auto& [kind, name] : kNames)
      if (identifier.kind.value.view() == kind && identifier.index.value != -1 && !role.isSubsystem) return tResource{device, name};
  return std::nullopt;
}

void tKernelSupervisor::connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2&) {
  const std::lock_guard lock(host->mutex);
  runtime = &lookup;
  // The devices belong to the runtime connected before; checkTask gathers them again for this one.
  taskDevices.clear();
}
void tKernelSupervisor::disconnect(tStatus2&) {
  const std::lock_guard lock(host->mutex);
  runtime = nullptr;
}

// Search and claim share one lock, so two runtimes cannot both find the hardware free. The
// supervisor's own claim is in the list as well: unreserve has to come before the same resource is
// reserved again. Settings that need no resource drop the claim and succeed.
void tKernelSupervisor::reserve(tStatus2& status) {
  if (status.isFatal()) return;
  const std::lock_guard lock(host->mutex);
  const std::optional<tResource> wanted = findResource();
  if (!wanted || std::ranges::none_of(host->supervisors, [&](const tKernelSupervisor* other) { return other->taken == wanted; })) {
    taken = wanted;
    return;
  }
  // Counter 2 is reported as "counter 2", a resource numbered -1 by its name alone.
  const tWString number = wanted->number < 0 ? tWString() : formatWide(" %d", wanted->number);
  nKVJOXT100::setNamedCode(status, nKVJOXT100::kHardwareTaken, kComponent, nKVJOXT100::kUsageResource, toWide(wanted->name) + number);
  i32 own = 0;  // without memory the report lacks the device
  if (auto* report = status.getDescription()) report->addReportItem(nKVJOXT100::kUsageDevice, nKVJOXT100::tGUIDReportable(wanted->device), own);
}
void tKernelSupervisor::unreserve(tStatus2&) {
  const std::lock_guard lock(host->mutex);
  taken.reset();
}

// Works with a status of its own, so that the record shows what this request came to; the caller's
// status gets it last. Failed requests are recorded too.
void tKernelSupervisor::control(u32 code, tBlock* request, tBlock* reply, tStatus2& status) {
  if (status.isFatal()) return;
  tStatus2 result;
  if (request) request->rewind();
  if (reply) reply->clear();
  // Both checks come before the lock, as the first asks the configuration. Their errors don't skip
  // perform, which still counts the request but then leaves out the answer.
  tSimulatedHost::checkReachable(device, result);
  checkRequest({getOwnRequests(), kCommonRequests}, code, request, result);
  {
    const std::lock_guard lock(host->mutex);
    host->perform(className, code, request, reply, result, [&](tBlock& sent, tBlock& answered) { answer(code, sent, answered, result); });
  }
  recordRequest({tGUID(), className, id, code, copyBytes(request), copyBytes(reply), result.getCode()});
  status.merge(result);
}

// Codes without a case write nothing, and the host fills their reply with zeros. The engine
// request is compared first because its code depends on the role.
void tKernelSupervisor::answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) {
  // Takes the sensor's number off the front of the request, so it must run before the values
  // behind it are read: 4 bytes of number, then 8 of value and encoding when a supply is written.
  const auto getSensor = [&]() -> tSimulatedSensor& { return host->modules[device].sensors[request.readU32(status)]; };
  if (code == role.engines.request) return reply.writeU16(findEngine(), status);
  switch (code) {
    case kReadSensorEnable:
      reply.writeU8(getSensor().isEnabled, status);
      break;
    case kWriteSensorEnable: {
      tSimulatedSensor& sensor = getSensor();
      sensor.isEnabled = request.readU8(status);
      break;
    }
    case kReadSensorSupply: {
      const tSimulatedSensor& sensor = getSensor();
      reply.writeU32(sensor.value, status);
      reply.writeU32(sensor.encoding, status);
      break;
    }
    case kWriteSensorSupply: {
      tSimulatedSensor& sensor = getSensor();
      sensor.value = request.readU32(status);
      sensor.encoding = request.readU32(status);
      break;
    }
    case nKVWAJ100::kControlPreStart:
      hasStarted = hasStopped = false;
      if (role.isSubsystem) start();
      break;
    case nKVWAJ100::kControlStart:
      // A subsystem already runs since the pre-start; starting it again would move its start time
      // and count one start twice. Once stopped, it does start here.
      if (!role.isSubsystem || !isRunning()) start();
      break;
    case nKVWAJ100::kControlStop:
      hasStopped = true;
      break;
    case kOutputDivisor:
    case kInputDivisor:
      reply.writeU32(isRunning(), status);
  }
}

// Gathers the devices under the lock but asks for them after its release, since checkReachable
// reads the configuration. The set is kept until the next connect.
void tKernelSupervisor::checkTask(tStatus2& status) {
  if (taskDevices.empty()) {
    const std::lock_guard lock(host->mutex);
    for (const tKernelSupervisor* other : host->supervisors) {
      if (other->runtime != runtime) continue;
      taskDevices.insert(other->device);
      for (const auto& identifier : other->fields.identifiers) taskDevices.insert(identifier.device.value);
    }
  }
  for (const tGUID& one : taskDevices) tSimulatedHost::checkReachable(one, status);
}

i64 tKernelSupervisor::readClock() {
  const tJZTimeAbsolute now = tGUFSysInfo::getTime();
  // Two seconds and 5 ns after the start of 1970 give 2000000005.
  return (now.seconds - kSecondsFrom1904To1970) * 1000000000 + nanosecondsOf(now);
}

// Called from answer, thus with the host locked. Clearing hasStopped lets a stopped task count as
// running again.
void tKernelSupervisor::start() {
  startTime = readClock();
  hasStarted = true;
  hasStopped = false;
  ++startCount;
}

// Index 1 gives byIndex[1]; from 3 on the table has no entry.
u16 tKernelSupervisor::findEngine() const { return index < std::size(role.engines.byIndex) ? role.engines.byIndex[index] : role.engines.otherwise; }

// The span points into fields, which updateSettings replaces, so it must not be kept once the host
// is unlocked.
std::span<const u64> tKernelSupervisor::getAllMarked(const char* name) const {
  const auto found = fields.marked.find(name);
  return found == fields.marked.end() ? std::span<const u64>() : std::span(found->second.data(), found->second.size());
}
u64 tKernelSupervisor::getMarked(const char* name, u64 otherwise) const {
  const std::span values = getAllMarked(name);
  return values.empty() ? otherwise : values.front();
}
bool tKernelSupervisor::namesStream(u32 streamID) const { return std::ranges::count(getAllMarked("stream"), streamID) > 0; }
}

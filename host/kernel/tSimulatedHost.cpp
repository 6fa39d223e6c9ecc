/*
 * Answers requests to devices and to module detection from a simulated state. controlDevice asks
 * the configuration for the device's presence, takes the mutex, checks the request and lets
 * perform choose between a planned failure, the answer and a planned reply. Requests for detection
 * arrive through call or serve, and both end in detect, which packs its status into the reply. The
 * mutex guards the maps and plans, while the configuration has a lock of its own and is asked when
 * the mutex is not held.
 */
#include "tSimulatedHost.h"

#include <algorithm>

namespace nHostTest {
using namespace nKVZODCF100;
namespace {
constexpr i32 kNotPresent = -200324, kConnectionLost = -201190, kBlockTooSmall = 50650;
// Codes 1 and 3 stand twice, as they come with and without 4 bytes of request.
constexpr tRequestForm kDeviceRequests[] = {
    {1},  {1, 4},  {2},  {3},  {3, 4},          {8}, {10, 8, 4, 1}, {11}, {16}, {19}, {23}, {24}, {25, 11, 7, 1, 2}, {32},
    {58}, {59, 4}, {68}, {72}, {73, 0, -1, 88}, {74}};
constexpr u32 kAnsweredOffline[] = {2, 8, 11, 16, 19, 32, 58};

// A value that is missing or not a number counts as 0, which callers take for no. They hold the
// table's lock.
u32 numberOf(const tGUID& object, u32 id) {
  const tStoredValue* value = tObjectTable::getInstance().findValue(object, id);
  const i64* number = value ? std::get_if<i64>(value) : nullptr;
  return number ? static_cast<u32>(*number) : 0;
}

struct tPresence {
  bool isKnown = false, isOnline = false, isSimulated = false;
  u32 productNumber = 0;  // of the module that stands in the slot; 0: none
};
// An unknown device keeps the defaults, so it has no product and counts as not present.
tPresence findPresence(const tGUID& device) {
  tPresence result;
  tGUID chassis = device;
  u32 slot = 0;
  {
    const tObjectTable& table = tObjectTable::getInstance();
    const std::lock_guard lock(tObjectTable::getInstance().getLock());
    const tStoredObject* object = table.find(device);
    if (!object) return result;
    // The product number is the device's own for now; for a module, what stands in its slot
    // replaces it below.
    result = {true, false, numberOf(device, kPropertySimulated) != 0, numberOf(device, kClassProductNumber)};
    if (numberOf(device, kPropertyIsModule) != 0) {
      chassis = object->parent;
      slot = numberOf(device, kSlotNumber);
    }
  }
  const tNetworkChassis& network = getNetworkChassis(chassis);
  result.isOnline = network.isOnline;
  // With two slots filled, slot 2 reads slots[1] and slot 3 gives 0. A chassis has slot 0 and
  // keeps its own number.
  if (slot > 0) result.productNumber = slot <= network.slots.size() ? network.slots[slot - 1] : 0;
  return result;
}

// The request has a head of 11 bytes with both lengths in it, least significant byte first, and
// the message behind it. A message of 1, 2 with an answer length of 5 comes back as 1, 2, 1, 2, 1;
// an empty one gives zeros.
void answerMessage(tBlock& request, tBlock& reply, tStatus2& status) {  // repeats what was sent
  const u8* bytes = request.getBufferPtr();
  const u32 length = bytes[7] | bytes[8] << 8, answerLength = bytes[9] | bytes[10] << 8;
  for (u32 i = 0; i < answerLength; ++i) reply.writeU8(length > 0 ? bytes[11 + i % length] : 0, status);
}

void answerChassis(tSimulatedChassis& chassis, u32 code, tBlock& request, tBlock& reply, tStatus2& status) {
  switch (code) {
    case 1:
      chassis.isResetNeeded = false;
      break;
    case 2:
      chassis.isConnected = false;
      break;
    case 3:
      // The form without a request connects but doesn't report whether a reset is needed.
      if (request.getSize() > 0) reply.writeU32(chassis.isResetNeeded, status);
      chassis.isConnected = true;
      break;
    case 32:
      reply.writeU32(!chassis.hasModuleDetection, status);
      break;
    case 58:
      reply.writeU32(chassis.isConnected, status);
      break;
    case 59:
      reply.writeU32(chassis.isResetNeeded, status);
      break;
    case 68: {
      const auto& sizes = chassis.endpointBufferSizes;
      // The count goes out before the size is checked, so a caller with too small a block still
      // learns how much it needs: three sizes take 16 bytes.
      reply.writeU32(static_cast<u32>(sizes.size()), status);
      if (reply.getSize() < 4 * (1 + sizes.size()))
        status.setCode(kBlockTooSmall, kComponent);
      else
        for (const u32 size : sizes) reply.writeU32(size, status);
    }
  }
}
}

u32 tSimulatedHost::findProductNumber(const tGUID& device) { return findPresence(device).productNumber; }

// Being offline goes before an empty slot, and a null device passes. This takes the lock of the
// object table, so the host must not be locked.
void tSimulatedHost::checkReachable(const tGUID& device, tStatus2& status) {
  if (device.isNull()) return;
  const tPresence presence = findPresence(device);
  if (presence.isKnown && !presence.isOnline)
    status.setCode(kConnectionLost, kComponent);
  else if (presence.productNumber == 0)
    status.setCode(kNotPresent, kComponent);
}

void tSimulatedHost::countRequest(tStatus2& status) {
  tCountedFailure& plan = countedFailure;
  // Requests are counted while a failure is planned. With position 3 the first two pass and the
  // third fails; the fourth passes again unless the failure is lasting.
  if (plan.position == 0 || ++plan.requestCount < plan.position) return;
  if (plan.isLasting || plan.requestCount == plan.position) status.setCode(plan.result, kComponent);
}

bool tSimulatedHost::takeFailure(const tNString& target, u32 code, tStatus2& status) {
  const auto found = failures.find({target, code});
  if (found == failures.end() || found->second.times == 0) return false;
  // kAllOnes is not counted down. A plan used up stays in the map with 0 and has no effect.
  if (found->second.times != kAllOnes) --found->second.times;
  return status.setCode(found->second.result, kComponent);
}

// A planned reply drops what the answer wrote. Two planned bytes in a block of four are followed
// by two zeros, and a longer reply is cut to the block.
void tSimulatedHost::replaceReply(const tNString& target, u32 code, tBlock& reply) const {
  i32 own = 0;
  if (const auto found = replies.find({target, code}); found != replies.end()) {
    reply.clear();
    reply.writeBytes(found->second.data(), std::min(static_cast<u32>(found->second.size()), reply.getSize()), own);
  }
  while (reply.getWrittenSize() < reply.getSize()) reply.writeU8(0, own);
}

void tSimulatedHost::controlDevice(const tGUID& device, u32 code, tBlock* request, tBlock* reply, tStatus2& status) {
  // Comes before the lock, since the configuration must not be asked while the driver is locked.
  const tPresence presence = findPresence(device);
  const std::lock_guard lock(mutex);
  const auto own = chassis.find(device);
  // A chassis that went offline loses its connection, so code 58 gives 0 until code 3 connects it
  // again.
  if (own != chassis.end() && !presence.isOnline) own->second.isConnected = false;
  if (own == chassis.end() && !modules.contains(device)) status.setCode(kNotPresent, kComponent);
  if (!presence.isOnline && std::ranges::find(kAnsweredOffline, code) == std::end(kAnsweredOffline)) status.setCode(kConnectionLost, kComponent);
  if (presence.productNumber == 0) status.setCode(kNotPresent, kComponent);
  checkRequest({kDeviceRequests}, code, request, status);
  // Called even when a check has failed, so that the request is counted. Codes 11, 19 and 25 are
  // answered for modules too; for the others a module's reply is zeros.
  perform("device", code, request, reply, status, [&](tBlock& sent, tBlock& answer) {
    if (code == 11)
      answer.writeU32(presence.productNumber, status);
    else if (code == 19)
      answer.writeU32(presence.isSimulated, status);
    else if (code == 25)
      answerMessage(sent, answer, status);
    else if (own != chassis.end())
      answerChassis(own->second, code, sent, answer, status);
  });
}

void tSimulatedHost::detect(u32 operationCode, const void* request, u32 length, void* reply, u32 capacity, tStatus2& status) {
  enum tOperation : u32 { kRegister = 1, kForget = 2, kSuspend = 3, kStart = 4, kRegisterWithoutClass = 5 };
  tGUID device;
  {
    tBlock block(const_cast<void*>(request), length);
    if (length < sizeof device) status.setCode(kStatusUnexpected, kComponent);
    tJZGUID bytes;
    block.readBytes(&bytes, sizeof bytes, status);
    device = bytes;
    const std::lock_guard lock(mutex);
    // The device has been read by now, so no blocks are passed; planned failures still apply to
    // the dispatcher's name.
    perform(kDetectionDispatcher, operationCode, nullptr, nullptr, status, [&](tBlock&, tBlock&) {
      if (operationCode == kForget)
        detection.erase(device);
      else if (operationCode >= kRegister && operationCode <= kRegisterWithoutClass)
        detection[device] = operationCode == kStart;
      else
        status.setCode(kStatusNotSupported, kComponent);
    });
  }
  // Runs after the mutex is released, as it asks the configuration. findPresence takes the table's
  // lock again inside the loop, so that lock has to allow this to its holder.
  if (!status.isFatal() && operationCode == kStart) {
    tVector<tGUID> found;
    const std::lock_guard lock(tObjectTable::getInstance().getLock());
    tObjectTable::getInstance().getChildren(device, found);
    found.checkAllocation(status);
    tTableEdit edit;
    for (const tGUID& module : found)
      if (numberOf(module, kSlotNumber) > 0 && findPresence(module).productNumber > 0) edit.setValue(module, kPropertyPresent, i64{1}, status);
    // Saved together or not at all: an error with one module leaves the table as it was.
    if (!status.isFatal()) edit.save();
  }
  const auto* bytes = static_cast<const u8*>(request);
  recordRequest({tGUID(), kDetectionDispatcher, kAllOnes, operationCode, tVector<u8>(bytes, bytes + length), {}, status.getCode()});

  // Warnings set the flag as well. The reply holds it in its first 4 bytes and, when it is 1, the
  // status behind it.
  const u32 flag = status != 0;
  if (capacity < sizeof flag) return;
  std::memcpy(reply, &flag, sizeof flag);
  if (flag == 0) return;
  nKVVUX100::tArrayWriter writer;
  i32 own = 0;
  status.writeExternal(writer, own);
  // The code stands first in the status, most significant byte first, and must arrive even when there is no memory for the rest.
  const i32 code = status.getCode();
  // Code -200324 becomes FF FC F1 7C.
  const u8 codeAlone[] = {static_cast<u8>(code >> 24), static_cast<u8>(code >> 16), static_cast<u8>(code >> 8), static_cast<u8>(code)};
  const tVector<u8>& written = writer.getBytes();
  const std::span<const u8> sent = written.size() < sizeof codeAlone ? std::span<const u8>(codeAlone) : std::span(written.data(), written.size());
  // A status longer than the rest of the reply is cut, which spares the code in front as long as 4
  // bytes are left for it.
  std::memcpy(static_cast<u8*>(reply) + sizeof flag, sent.data(), std::min<std::size_t>(sent.size(), capacity - sizeof flag));
}

void tSimulatedHost::call(const void* block, u32 blockSize, u32, u32, u32, u32 operationCode, u32, i32& status) {
  struct tArguments {
    const void* request;
    u32 length, reserved1;
    void* reply;
    u32 capacity, reserved2;
    u32* code;
  };
  // The caller lays the block out with 8-byte pointers, so this must hold for the copy below to
  // find the fields.
  static_assert(sizeof(tArguments) == 40);
  if (blockSize != sizeof(tArguments)) mergeStatus(status, kStatusUnexpected);
  if (status < 0) return;
  tArguments arguments;
  std::memcpy(&arguments, block, sizeof arguments);
  tStatus2 result;
  // An error of the detection reaches the caller through the reply; status tells just whether the
  // block had the right size.
  detect(operationCode, arguments.request, arguments.length, arguments.reply, arguments.capacity, result);
}

i32 tSimulatedHost::serve(u32 operationCode, const void* request, u32 requestLength, void* reply, u32 replyCapacity) {
  tStatus2 result;
  detect(operationCode, request, requestLength, reply, replyCapacity, result);
  return result;
}
}

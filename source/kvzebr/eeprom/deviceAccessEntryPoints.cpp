#include "deviceRequests.h"
#include "errorCodes.h"
#include "exportFrames.h"
#include "nString.h"
#include "tDeviceIdentity.h"
#include "tZEBEEPROMRuntimeManager.h"

using namespace ::nKVHARLEK_1_0;
using namespace nKVOVR100;

namespace {
tGUID findDevice(const char* name, nKVZODCF100::tStorageClass storageClass, tStatus2& status) {
  tWString wideName;
  refuseNull(status, name);
  convertToWideString(name, wideName, status);
  return tStorageReader(u"", status)->getObjectGUIDFromName(storageClass, wideName, status);
}

enum tAccessEnd { kDropItsError, kTellItsError };

// Runs `step(manager, status)` on the module's open EEPROM, for `count` bytes from `address` on.
template <class tStep>
i32 accessEEPROM(const char* name, u32 address, u32 count, tAccessEnd accessEnd, const tStep& step) {
  return runForCode([&](tStatus2& status) {
    const tGUID module = findDevice(name, nKVZODCF100::kStorageClassModule, status);
    const tProductDescriptor* product = readProduct(module, tStorageReader(u"", status), status);
    if (!status.isFatal() && !product->eeprom) status.setCode(kErrorDeviceNotFound, "kvovru");
    if (!status.isFatal() && u64{address} + count > product->eeprom->size) status.setCode(kErrorBeyondEEPROM, "kvovru");
    if (status.isFatal()) return;

    const tDriverProxy proxy(module, status);
    const auto open = [&](tZEBEEPROMRuntimeManager& manager, tStatus2& own) {
      manager.bindDriverProxy(&proxy, own);
      manager.setRuntimeOptions(kForBytesOnly, own);
      manager.openRuntime(own);
    };
    tNamedInstance<tZEBEEPROMRuntimeManager> managers;
    tZEBEEPROMRuntimeManager* manager = managers.select(product->eeprom->manager, open, status);
    if (!manager) return;
    step(*manager, status);
    tStatus2 end;
    manager->endUpdate(end);
    if (accessEnd == kTellItsError) status.merge(end);
    manager->closeRuntime(status);
  });
}

void writeBatch(tZEBEEPROMRuntimeManager& manager, u32 start, std::span<const u8> bytes, tStatus2& status) {
  manager.beginUpdate(status);
  for (u32 i = 0; i < bytes.size() && !status.isFatal(); ++i) manager.writeEEPROMByte(kWriteBatched, start + i, bytes[i], status);
  if (bytes.empty()) manager.renewAllChecksums(status);
  manager.commitWrites(status);
  tStatus2 dropped;  // the failure itself is what counts
  if (status.isFatal()) manager.undoWrites(dropped);
}

// The request is the header and the data.
template <class... T>
void askDevice(const char* name, i32* code, u32 request, const std::tuple<T...>& header, std::span<const u8> data = {}, std::span<u8> reply = {}) {
  constexpr std::size_t kHeaderSize = (sizeof(T) + ... + 0);
  runWithCode(code, [&](tStatus2& status) {
    if (!data.empty()) refuseNull(status, data.data());
    if (data.size() > kAllOnes - kHeaderSize) status.setCode(kStatusOverflow, "kvovru");
    tDriverProxy device(findDevice(name, nKVZODCF100::kStorageClassDevice, status), status);
    tControlTarget(&device).ask(request, std::tuple_cat(header, std::tuple(data)), reply, status);
  });
}
}

i32 writeEEPROM(const char* module, u32 address, u8 value) {
  return accessEEPROM(module, address, 1, kDropItsError, [&](tZEBEEPROMRuntimeManager& manager, tStatus2& status) {
    manager.beginUpdate(status);
    manager.writeEEPROMByte(kWriteNow, address, value, status);
  });
}
i32 writeEEPROM_MultiByte(const char* module, u32 start, const u8* bytes, u32 count) {
  if (!bytes && count) return kStatusNullReference;
  return accessEEPROM(module, start, count, kDropItsError, [&](tZEBEEPROMRuntimeManager& manager, tStatus2& status) {
    writeBatch(manager, start, {bytes, count}, status);
  });
}
i32 setEEPROM(const char* module, u32 address, const u8* value) {
  if (!value) return kStatusNullReference;
  return accessEEPROM(module, address, 1, kTellItsError, [&](tZEBEEPROMRuntimeManager& manager, tStatus2& status) {
    writeBatch(manager, address, {value, 1}, status);
  });
}

i32 readEEPROM(const char* module, u32 address, u8* value) { return readEEPROM_MultiByte(module, address, value, 1); }
i32 readEEPROM_MultiByte(const char* module, u32 address, u8* buffer, u32 count) {
  if (!buffer && count) return kStatusNullReference;
  return accessEEPROM(module, address, count, kDropItsError, [&](tZEBEEPROMRuntimeManager& manager, tStatus2& status) {
    manager.load(status);
    manager.readEEPROMBlock({buffer, count}, address, status);
  });
}

void downloadFlash(const char* device, i32 region, const u8* data, u32 size, i32* status) {
  askDevice(device, status, kDownloadFlash, std::tuple(region, size), {data, size});
}
void forceFirmwareUpdate(const char* device, i32* status) { askDevice(device, status, kForceFirmwareUpdate, std::tuple()); }
void forceBootstrapUpdate(const char* device, i32* status) { askDevice(device, status, kForceBootstrapUpdate, std::tuple()); }
void sendBrindleMessage(const char* device, u8 header, u16 word1, u16 word2, u16 word3, u16 payloadLength, u16 replyLength, const u8* payload,
                        u8* reply, i32* status) {
  askDevice(device, status, kSendBrindleMessage, std::tuple(header, word1, word2, word3, payloadLength, replyLength), {payload, payloadLength},
            {reply, reply ? replyLength : std::size_t{0}});
}

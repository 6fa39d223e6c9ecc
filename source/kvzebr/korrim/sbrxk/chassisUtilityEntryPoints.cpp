#include "kvyif/iEthernetBRXStateController.h"
#include "exportFrames.h"
#include "tDeviceIdentity.h"

using namespace ::nKVHARLEK_1_0;
using nKVWAJ120::iDriverClient, nKVWAJ120::tDriverBroker, nKVYIF100::iEthernetBRXStateController;

namespace {
constexpr i32 kErrorNameTooLong = -229862;
using tOpenClient = tHandle<&tDriverBroker::destroyDriverClient>;

tOpenClient openClient(const tJZGUID* device, tStatus2& status) {
  refuseNull(status, device);
  return tOpenClient(status.isFatal() ? nullptr : tDriverBroker::createDriverClient(*device, status));
}
iEthernetBRXStateController* findStateController(iDriverClient& client, tStatus2& status) {
  return objectCast<iEthernetBRXStateController>(client.queryInterface(nKVVUX100::classOf<iEthernetBRXStateController>(), status), status);
}
tWString readName(const tJZGUID* device, tStatus2& status) {
  refuseNull(status, device);
  if (status.isFatal()) return {};
  tWString name = tStorageReader(u"", status)->getName(*device, status);
  name.checkAllocation(status);
  return name;
}
}

void doesDeviceNeedReset(const tJZGUID* device, u32* answer, tStatusRecord* record) {
  runWithRecord(record, [&](tStatus2& status) {
    if (answer) *answer = 0;
    refuseNull(status, answer);
    tOpenClient client = openClient(device, status);
    if (auto* driver = objectCast<iDriverClient>(client.get(), status)) {
      tStatus2 dropped;  // who can't tell needs none
      u32 isNeeded = 0;
      if (auto* controller = findStateController(*driver, dropped)) controller->isResetNeeded(&isNeeded, dropped, 0);
      if (!dropped.isFatal()) *answer = isNeeded;
    }
    client.close(status);
  });
}

void deviceReset(const tJZGUID* device, tStatusRecord* record) {
  runWithRecord(record, [&](tStatus2& status) {
    tOpenClient client = openClient(device, status);
    if (auto* driver = objectCast<iDriverClient>(client.get(), status)) {
      tStatus2 dropped;  // most devices have no state controller
      if (auto* controller = findStateController(*driver, dropped))
        controller->resetAndRedetect(status);
      else
        driver->reset(status);
    }
    client.close(status);
  });
}

void getDeviceNameSize(const tJZGUID* device, u32* size, tStatusRecord* record) {
  runWithRecord(record, [&](tStatus2& status) {
    const tWString name = readName(device, status);
    if (size && !status.isFatal()) *size = static_cast<u32>(name.size());
  });
}

void getDeviceNameByGUID(const tJZGUID* device, tWString* name, tStatusRecord* record) {
  runWithRecord(record, [&](tStatus2& status) {
    refuseNull(status, name);
    const tWString stored = readName(device, status);
    if (!status.isFatal() && name->capacity() < stored.size()) status.setCode(kErrorNameTooLong, "kvovru");  // the string never grows
    if (status.isFatal()) return;
    *name = stored;
    name->checkAllocation(status);
  });
}

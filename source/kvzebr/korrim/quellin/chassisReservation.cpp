/*
 * Gathers what this host shows when it reserves a network chassis, namely version texts, firmware
 * paths and the slot count, and passes it to the reserver. Small helpers read driver parameters,
 * recognize network errors and store whether the chassis is reserved.
 */
#include "chassisReservation.h"
#include "nRegistryUtils.h"
#include "nString.h"
#include "tDeviceIdentity.h"
#include "tGlobalDriverParameters.h"
#include "version.h"
#include <algorithm>

namespace nKVOVR100 {
bool isNetworkError(i32 code) {
  constexpr i32 kNetworkErrors[] = {-201250, -50405, -50400, -50802, -50803, -50401};
  return std::ranges::count(kNetworkErrors, code) > 0;
}

u32 readDriverParameter(const char16_t* name, u32 defaultValue, tStatus2& status) {
  u32 value = defaultValue;
  nKVYOSK100::tGlobalDriverParameters::getInstance().getParameter(name, defaultValue, value, status, true);
  return value;
}

static tWString findFirmwareFile(const char* name, tStatus2& status) {
  tWString path, file;
  // No name gives an empty path, not that of the bare folder. A name "a/b.bin" ends up as
  // "fpgaFiles\a\b.bin" below the installation path.
  if (!*name) return path;
  getDriverInstallationPath(path, status);
  widenString(name, file, status);
  std::ranges::replace(file, u'/', u'\\');
  path += u"fpgaFiles\\";
  path += file;
  path.checkAllocation(status);
  return path;
}

void describeReservation(const tProductDescriptor& product, nKVYIF100::tReservationInfo& info, tStatus2& status) {
  if (status.isFatal()) return;
  // Stands in where the product has no flash record, so that the reads below need no case of their
  // own.
  constexpr tFlashRecord kNoFlash;
  const tFlashRecord& flash = product.flash ? *product.flash : kNoFlash;
  const auto formatVersion = [](u32 version) { return formatText("0x%08X", version); };
  info.version1 = info.version4 = formatVersion(kCurrentVersion);
  // Depends on whether there is a firmware name: without one the text is "0x00000000".
  info.version2 = formatVersion(*flash.firmware ? kCurrentVersion : 0);
  info.version3 = formatVersion(flash.firmwareVersion);
  for (const tNString& version : {info.version1, info.version2, info.version3, info.version4}) version.checkAllocation(status);
  info.file1 = findFirmwareFile(flash.firmware, status);
  info.file2 = findFirmwareFile(flash.networkConfiguration, status);
  // The product must be a chassis, as its chassis record is read here.
  info.slotCount = product.chassis->slotCount;
}

void reserveChassis(const tGUID& chassis, const tProductDescriptor& product, u32 first, u32 timeoutMilliseconds, tStatus2& status) {
  nKVYIF100::tReservationInfo info;
  describeReservation(product, info, status);
  nKVYIF100::tChassisReserver::reserveChassis(chassis, first, timeoutMilliseconds, info, 0, status);
}

void storeReservedFlag(const tGUID& chassis, const tWString& hostName, bool isReserved, tStatus2& status) {
  const tStorageWriter storage(hostName, status);
  storage->setAttributeU32(chassis, nKVZODCF100::kReservedFlag, isReserved, status);
  storage->save(status);
}
}

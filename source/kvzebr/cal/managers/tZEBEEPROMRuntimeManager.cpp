#include "tZEBEEPROMRuntimeManager.h"
#include "deviceRequests.h"
#include "runtimeNames.h"

KV_REGISTER_CLASS(nKVOVR100::tZEBEEPROMRuntimeManager);

namespace nKVOVR100 {
enum tEEPROMRequest : u32 {
  kSetCalibrationKind = 255,
  kGetCalibrationKind,
  kLoad = 261,
  kBeginAccess,
  kEndAccess,
  kRead = 266,
  kReadImage,
  kReadBlock,
  kCommitWrites,
  kRequest270,  // only passed on
  kCopyExternalToSelf,
  kWriteText = 281,
  kWriteTextBatched,
  kReadText,
  kReadTextAlternate,
  kGetSize = 286
};

tZEBEEPROMRuntimeManager::~tZEBEEPROMRuntimeManager() {
  tStatus2 dropped;  // nobody is left to hear of it
  tZEBEEPROMRuntimeManager::closeRuntime(dropped);
}

void tZEBEEPROMRuntimeManager::bindDriverProxy(const tDriverProxy* module, tStatus2& status) {
  if (!module) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  proxy.reset(module->clone(status));
  if (status.isFatal()) return;
  device = proxy->getDeviceGUID(status);
  hostName = proxy->getHostname(status);
  hostName.checkAllocation(status);
  tControlTarget target(proxy.get());
  isSimulated = target.ask<i32>(kIsSimulated, std::tuple(), status) != 0;
  product = findProductDescriptor(target.ask<u32>(kGetProductNumber, std::tuple(), status), status);
}

void tZEBEEPROMRuntimeManager::openRuntime(tStatus2& status) {
  if (status.isFatal()) return;
  closeRuntime(status);
  if (!product || !product->eeprom) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  runtime = startRuntime(status);
  if (!status.isFatal()) readContents(status);
  tStatus2 dropped;  // the first error is what counts
  if (status.isFatal()) closeRuntime(dropped);
}

tSupervisorPlace tZEBEEPROMRuntimeManager::getPlace() const { return {.supervisor = product->eeprom->supervisor, .kind = kEEPROMKind}; }

std::unique_ptr<tEEPROMRuntime> tZEBEEPROMRuntimeManager::startRuntime(tStatus2& status) {
  std::unique_ptr<tEEPROMRuntime> started(newObject<tEEPROMRuntime>(status, hostName, status));
  if (status.isFatal()) return started;
  started->eeprom.initialize(started->holder.getHost(), device, getPlace(), status);
  started->eeprom.commit(status, kUpdateFlagClear);
  started->holder.start(status);
  const u32 id = started->eeprom.getPrimitiveID();
  started->holder.begin({{id, nKVWAJ100::kControlCommit}}, {{id, nKVWAJ100::kControlUncommit}}, status);
  return started;
}

void tZEBEEPROMRuntimeManager::closeRuntime(tStatus2& status) {
  if (runtime) runtime->holder.stop(status);
  runtime.reset();
}

void tZEBEEPROMRuntimeManager::setRuntimeOptions(u32 newOptions, tStatus2& status) {
  if (!status.isFatal()) options = newOptions;
}

tControlTarget tZEBEEPROMRuntimeManager::getTarget() const {
  if (!runtime) return tControlTarget(static_cast<iRuntime*>(nullptr), kAllOnes);
  return tControlTarget(runtime->holder.getRuntime(), runtime->eeprom.getPrimitiveID());
}

void tZEBEEPROMRuntimeManager::setCalibrationKind(u32 kind, tStatus2& status) { getTarget().send(kSetCalibrationKind, std::tuple(kind), status); }
u32 tZEBEEPROMRuntimeManager::getCalibrationKind(tStatus2& status) {
  return status.isFatal() ? u32{kSelfCalibration} : getTarget().ask<u32>(kGetCalibrationKind, std::tuple(), status);
}
void tZEBEEPROMRuntimeManager::load(tStatus2& status) { getTarget().send(kLoad, std::tuple(), status); }
void tZEBEEPROMRuntimeManager::beginUpdate(tStatus2& status) { getTarget().send(kBeginAccess, std::tuple(), status); }
void tZEBEEPROMRuntimeManager::endUpdate(tStatus2& status) {
  if (runtime) getTarget().send(kEndAccess, std::tuple(), status);
}
void tZEBEEPROMRuntimeManager::commitWrites(tStatus2& status) { getTarget().send(kCommitWrites, std::tuple(), status); }
void tZEBEEPROMRuntimeManager::sendRequest270(tStatus2& status) { getTarget().send(kRequest270, std::tuple(), status); }
void tZEBEEPROMRuntimeManager::copyExternalToSelfCalibration(tStatus2& status) { getTarget().send(kCopyExternalToSelf, std::tuple(), status); }
u32 tZEBEEPROMRuntimeManager::getEEPROMSize(tStatus2& status) {
  const u32 size = getTarget().ask<u32>(kGetSize, std::tuple(), status);
  if (!status.isFatal() && size > product->eeprom->size) status.setCode(kErrorBeyondEEPROM, "kvovru");  // before anyone makes room for it
  return status.isFatal() ? kAllOnes : size;
}

// Only modules whose images have a known layout can do these.
bool tZEBEEPROMRuntimeManager::checkCalibrationArea(tStatus2& status) {
  status.setCode(kStatusUnexpected, "kvovru");
  return false;
}
void tZEBEEPROMRuntimeManager::writeValue(const tCalibrationContext&, const iValue&, tStatus2& status) {
  status.setCode(kStatusNotSupportedValue, "kvovru");
}
void tZEBEEPROMRuntimeManager::writeCalibrationValue(const tCalibrationContext&, const iValue&, tStatus2& status) {
  status.setCode(kStatusNotSupportedValue, "kvovru");
}
void tZEBEEPROMRuntimeManager::readValue(const tCalibrationContext&, iValue&, tStatus2& status) {
  status.setCode(kStatusNotSupportedValue, "kvovru");
}
void tZEBEEPROMRuntimeManager::readCachedValue(const tCalibrationContext&, iValue&, tStatus2& status) {
  status.setCode(kStatusNotSupportedValue, "kvovru");
}

void tZEBEEPROMRuntimeManager::sendText(u32 request, u32 key, const tWString& text, tStatus2& status) {
  constexpr std::size_t kMaximumUnits = 5;
  tVector<u16> units(text.begin(), text.end());
  units.push_back(0);
  units.resize(std::min(units.size(), kMaximumUnits));
  units.checkAllocation(status);
  getTarget().send(request, std::tuple(key, static_cast<u32>(2 * units.size()), units), status);
}
tWString tZEBEEPROMRuntimeManager::askText(u32 request, u32 key, u32 maximumLength, tStatus2& status) {
  if (status.isFatal()) return {};
  tVector<u8> bytes(std::size_t{2} * maximumLength);
  tWString text(std::size_t{2} + maximumLength, u'\0');
  bytes.checkAllocation(status);
  text.checkAllocation(status);
  getTarget().ask(request, std::tuple(key, 2 * maximumLength), bytes, status);
  for (u32 i = 0; i < maximumLength && !status.isFatal(); ++i) {
    text[i] = static_cast<char16_t>(bytes[2 * i] | bytes[2 * i + 1] << 8);
    if (text[i] == 0) break;
  }
  return text;
}
void tZEBEEPROMRuntimeManager::writeString(u32 key, const tWString& text, tStatus2& status) { sendText(kWriteText, key, text, status); }
void tZEBEEPROMRuntimeManager::writeStringBatched(u32 key, const tWString& text, tStatus2& status) { sendText(kWriteTextBatched, key, text, status); }
tWString tZEBEEPROMRuntimeManager::readString(u32 key, u32 maximumLength, tStatus2& status) { return askText(kReadText, key, maximumLength, status); }
tWString tZEBEEPROMRuntimeManager::readStringAlternate(u32 key, u32 maximumLength, tStatus2& status) {
  return askText(kReadTextAlternate, key, maximumLength, status);
}

void tZEBEEPROMRuntimeManager::writeBytes(tEEPROMWrite request, u32 address, std::span<const u8> bytes, tStatus2& status) {
  getTarget().send(request, std::tuple(address, static_cast<u32>(bytes.size()), bytes), status);
  if (!status.isFatal()) recordAccess(address, bytes, status);
}
void tZEBEEPROMRuntimeManager::readBytes(u32 address, std::span<u8> bytes, tStatus2& status) {
  getTarget().ask(kRead, std::tuple(address, static_cast<u32>(bytes.size())), bytes, status);
  if (!status.isFatal()) recordAccess(address, bytes, status);
}
void tZEBEEPROMRuntimeManager::readEEPROMBlock(std::span<u8> bytes, u32 address, tStatus2& status) {
  getTarget().ask(kReadBlock, std::tuple(address, u32{1}, static_cast<u32>(bytes.size())), bytes, status);
}
void tZEBEEPROMRuntimeManager::readEEPROMImage(std::span<u8> bytes, tStatus2& status) {
  getTarget().ask(kReadImage, std::tuple(u32{0}, static_cast<u32>(bytes.size())), bytes, status);
}
}

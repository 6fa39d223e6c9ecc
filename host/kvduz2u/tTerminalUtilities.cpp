/*
 * Translates terminal names between the local form "PFI0" and the qualified form "/Dev1/PFI0",
 * gives terminals numeric line keys, and checks names against the terminals that a device's
 * topography lists. Expansion and resolution go through the device configuration, which maps
 * device GUIDs to names and back. Results reach the caller through output parameters, while errors
 * collect in the status that is handed from call to call. The line keys of names outside the PFI
 * range and the terminal list of the family are kept for the whole process, each behind its own
 * mutex.
 */
#include <algorithm>
#include <charconv>
#include <map>
#include <memory>
#include <mutex>
#include "kernel/simulatedProducts.h"
#include "kvduz/iTerminalUtilities.h"
#include "kvduz/terminals.h"
#include "kvduz/topography.h"
#include "kvjoxt/hardwareErrors.h"
#include "kvjoxt/setNamedCode.h"
#include "kvzodcf/tZODConfiguration.h"

namespace nKVDUZ220 {
using nKVJOXT100::tLocalStatus;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

namespace {
constexpr const char* kComponent = "kvduz2u";
constexpr i32 kNoSecondSlash = -200040;
// Keys from here on are handed out by findOtherLineKey, so a key alone tells whether it is a PFI
// number.
constexpr u32 kFirstOtherLineKey = 0x10000;  // below: numbers of PFI lines

// T is deduced from the result alone, so a string expression or a conditional converts to the
// output's type. The value is checked before the copy and the result after it, because the copy
// can itself run out of memory.
template <class T>
void give(const std::type_identity_t<T>& value, T& result, tStatus2& status) {  // outputs change only on success
  value.checkAllocation(status);
  if (status.isFatal()) return;
  result = value;
  result.checkAllocation(status);
}

// Answers the experts' questions on terminals from the configuration and the devices' topographies.
class tTerminalUtilities : public iTerminalUtilities {
 public:
  // An empty local name stays empty instead of becoming "/Dev1/", but the device is looked up in
  // both cases, so its errors still reach the status.
  void qualifyTerminal(const tGUID& device, const tNString& localName, tCIWString& qualified, tStatus2& status) override {
    const tCIWString deviceName = devices.getDeviceIdentifier(device, status);
    localName.checkAllocation(status);
    give(localName.empty() ? tCIWString() : u"/" + deviceName + u"/" + toWide(localName), qualified, status);
  }
  // A name without a leading slash is qualified with the device. One with a slash comes back
  // unchanged and is resolved just to have its form and device checked; the owner and local name
  // found on the way are dropped. An empty name stays empty without a look at the device.
  void expandTerminalName(const tCIWString& terminal, const tGUID& device, tCIWString& expanded, tStatus2& status) override {
    terminal.checkAllocation(status);
    if (!terminal.empty() && !terminal.starts_with(u"/")) return qualifyTerminal(device, toNarrow(terminal), expanded, status);
    tGUID owner;
    tNString localName;
    if (!terminal.empty()) resolveQualifiedTerminal(terminal, owner, localName, status);
    give(terminal, expanded, status);
  }
  void resolveTerminal(const tCIWString& terminal, const tGUID& device, tGUID& owner, tNString& localName, tStatus2& status) override {
    terminal.checkAllocation(status);
    if (terminal.starts_with(u"/")) return resolveQualifiedTerminal(terminal, owner, localName, status);
    // The identifier is not needed here; the call is made for the error it may put into the
    // status, which then keeps give from writing the local name.
    devices.getDeviceIdentifier(device, status);
    give(toNarrow(terminal), localName, status);
    owner.assign(device, status);
  }
  void resolveQualifiedTerminal(const tCIWString& qualified, tGUID& owner, tNString& localName, tStatus2& status) override {
    qualified.checkAllocation(status);
    // The search starts behind the leading slash. In "/Dev1/PFI0" it finds index 5, so the device
    // name is the 4 characters from index 1 and the local name starts at index 6.
    const std::size_t slash = qualified.starts_with(u"/") ? qualified.find(u'/', 1) : tCIWString::npos;
    if (slash == tCIWString::npos) status.setCode(kNoSecondSlash, kComponent);
    const tCIWString deviceName = qualified.substr(1, slash - 1);
    deviceName.checkAllocation(status);
    const tGUID device = devices.getDeviceGuidByDeviceIdentifier(deviceName, status);
    give(toNarrow(qualified.view().substr(slash + 1)), localName, status);
    owner.assign(device, status);
  }
  // Both names are expanded with the same device first, so "PFI0" and "/Dev1/PFI0" are equal on
  // Dev1. After an error the result is false, which then says nothing about the names.
  bool isSameTerminal(const tCIWString& a, const tCIWString& b, const tGUID& device, tStatus2& status) override {
    tCIWString fullA, fullB;
    expandTerminalName(a, device, fullA, status);
    expandTerminalName(b, device, fullB, status);
    return !status.isFatal() && fullA == fullB;
  }

  // "PFI7" gives 7. "PFI", "PFI1x" and "PFI70000" fail one of the three conditions on the number
  // (digits present, nothing behind them, below 65536) and get a key from the table, like names
  // without the prefix. kAllOnes reports a device that could not be looked up.
  u32 getLineKey(const tGUID& device, const tNString& localName, tStatus2& status) override {
    devices.getDeviceIdentifier(device, status);
    if (status.isFatal()) return kAllOnes;
    const tNString prefix = localName.substr(0, 3);
    prefix.checkAllocation(status);
    if (gufStriCmp(prefix.c_str(), "PFI") == 0) {
      const std::string_view digits = localName.view().substr(3);
      u32 line = 0;
      const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), line);
      if (error == std::errc() && end == digits.data() + digits.size() && line < kFirstOtherLineKey) return line;
    }
    return findOtherLineKey(device, toWide(localName), status);
  }
  // The device plays no part: both set names stand for the same set, the lines whose key is a PFI
  // number.
  bool belongsToTerminalSet(const tGUID&, u32 lineKey, const tNString& setName, tStatus2& status) override {
    setName.checkAllocation(status);
    return !status.isFatal() && lineKey < kFirstOtherLineKey && (setName == "FilterableUserTerminal" || setName == "Q706PFI");
  }

 private:
  // Numbers names in the order they are first asked for: the first pair of device and name gets
  // 0x10000, the next 0x10001. Entries are not removed, so the map's size always yields a fresh
  // key and a key once given stays valid. If memory runs out, the result is kAllOnes.
  static u32 findOtherLineKey(const tGUID& device, const tCIWString& localName, tStatus2& status) {
    // The mutex and the map are never deleted, so they can still be used while static objects are
    // being destroyed at exit.
    static std::mutex& lock = *new std::mutex;
    static auto& keys = *new std::map<std::pair<tGUID, tCIWString>, u32>;  // the same in the whole process
    const std::lock_guard guard(lock);
    u32 key = kAllOnes;
    localName.checkAllocation(status);
    // The size is read before the insertion, and try_emplace leaves the key of a known pair as it
    // is.
    tryAllocating(status, [&] { key = keys.try_emplace({device, localName}, kFirstOtherLineKey + static_cast<u32>(keys.size())).first->second; });
    return key;
  }

  nKVZODCF100::tZODConfiguration configuration;
  // Initialised from configuration, so it must stay declared after it.
  const nKVZODCF100::tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
};
}

iTerminalUtilities* tTerminalUtilitiesFactory::createTerminalUtilities(u32, const tWString&, tStatus2& status) {
  return newObject<tTerminalUtilities>(status);
}
void tTerminalUtilitiesFactory::destroyTerminalUtilities(iTerminalUtilities* utilities, tStatus2&) { delete utilities; }

// Reads the names from the topography of the device's class. A class without one: -50202.
static void readTerminals(const tGUID& device, tVector<tNString>& names, tStatus2& status) {
  tNString className;
  {
    nKVZODCF100::tObjectTable& table = nKVZODCF100::tObjectTable::getInstance();
    // The value points into the table, so the text is copied out under the lock. The block ends
    // before the topography is created, which keeps the lock from being held during that call.
    const std::lock_guard guard(table.getLock());
    const nKVZODCF100::tStoredValue* value = table.findValue(device, nKVZODCF100::kClassTopography);
    if (const auto* text = value ? std::get_if<tWString>(value) : nullptr) className = toNarrow(*text);
  }
  className.checkAllocation(status);
  // Covers a missing value, a value that is not text and an empty text alike.
  if (className.empty()) status.setCode(kStatusNotFound, kComponent);
  const std::unique_ptr<nKVDUZ230::iReferenceCountingTopography> topography(
      status.isFatal() ? nullptr : nKVVUX100::newInstanceAs<nKVDUZ230::iReferenceCountingTopography>(className, status));
  if (!topography) return;
  topography->acquireTopography(status);
  const nKVDUZ210::tTopographyInformation* information = status.isFatal() ? nullptr : topography->getTopographyInformation();
  // The names are copied before releaseTopography below, as the information belongs to the
  // acquired topography.
  if (information)
    for (const nKVDUZ210::tTerminalName& terminal : information->names) names.push_back(terminal.name);
  names.checkAllocation(status);
  // The release gets a status of its own, so an error from acquiring or copying is not passed into
  // it.
  tLocalStatus own(status);
  topography->releaseTopography(own);
}

// Appends to names and keeps what is already there. The prefix comes from the caller's deviceName,
// while the device GUID decides which topography is read.
void QueryTerminals2(const tNString&, const tCIWString& deviceName, const tGUID& device, u32, u32, u32, tVector<tNString>& names, tStatus2& status) {
  nKVZODCF100::tZODConfiguration().getDeviceConfiguration().getDeviceIdentifier(device, status);
  tVector<tNString> localNames;
  if (!status.isFatal()) readTerminals(device, localNames, status);
  const tNString prefix = "/" + toNarrow(deviceName) + "/";
  for (const tNString& name : localNames) names.push_back(prefix + name);
  names.checkAllocation(status);
}

// All devices of the family have the same terminals, so they are read once. Without the library nobody knows them, and any name will do.
static bool isTerminalOfFamily(const tGUID& device, const tNString& localName, tStatus2& status) {
  static std::mutex& lock = *new std::mutex;
  static tVector<tNString>& known = *new tVector<tNString>;
  const std::lock_guard guard(lock);
  // Failing to read the topography must not fail the caller, so the errors stay in this status;
  // lack of memory alone is passed on.
  tStatus2 own;
  if (known.empty()) readTerminals(device, known, own);
  if (own == kStatusNoMemory) status.merge(own);
  // A failed read may have left part of the names. Dropping them keeps valid terminals from being
  // refused for good and lets the next call read again.
  if (own.isFatal()) known.clear();
  return known.empty() || std::ranges::any_of(known, [&](const tNString& name) { return gufStriCmp(name.c_str(), localName.c_str()) == 0; });
}

// "Software" belongs to no device and is kept as it is; expandTerminalName would turn it into
// something like "/Dev1/Software".
tCIWString getFullTerminalName(const tCIWString& terminal, const tGUID& device, tStatus2& status) {
  tCIWString full;
  if (terminal == u"Software")
    full = terminal;
  else if (!status.isFatal())
    tTerminalUtilities().expandTerminalName(terminal, device, full, status);
  full.checkAllocation(status);
  return full;
}

void checkTerminal(const tCIWString& terminal, tStatus2& status) {
  if (!terminal.starts_with(u"/")) return;  // "Software"
  tGUID device;
  tNString localName;
  tTerminalUtilities().resolveQualifiedTerminal(terminal, device, localName, status);
  const u32 product = nKVZODCF100::tZODConfiguration().getDeviceConfiguration().getProductNumber(device, status);
  // Names are checked just for devices whose product number is among the simulated products; for
  // others a name that resolves is accepted.
  if (status.isFatal() || !nHostTest::findSimulatedProduct(&nHostTest::tSimulatedProduct::deviceNumber, product)) return;
  if (!isTerminalOfFamily(device, localName, status))
    nKVJOXT100::setNamedCode(status, nKVJOXT100::kUnknownTerminal, kComponent, nKVJOXT100::kUsageSourceTerminal, terminal);
}
}

#pragma once
#include "errorCodes.h"
#include "kvwez/calibrationData.h"
#include "kvwez/tCalibrationContext.h"
#include "names.h"

// What calibration managers, collectors and calibrators share.
namespace nKVHARLEK_1_0 {
using nKVJOK100::iValue, nKVJOK100::tValue, nKVJOK100::tValuePtr;
using nKVWEZ110::iCalibrationStorage, nKVWEZ110::kContextSamplesPerChannel, nKVWEZ110::tCalibrationContext;

enum tCalibrationCode : i32 {
  kErrorPasswordTooLong = -200109,
  kErrorWrongPassword = -200110,
  kErrorWrongCalibrationHandle = -200112,
  kErrorCalibrationIsOpen = -224628,
  kErrorNoDataCollected = -225349,
  kWarningInfoTextTooLong = 200013
};

inline constexpr i32 kStoreCalibration = 0;  // the action that closes a calibration and keeps it; all others discard it
inline constexpr std::size_t kPasswordLength = 4;

struct tCalibrationKind {
  u32 code;  // as storages and collectors know it
  u32 dateKey, temperatureKey;
};
inline constexpr tCalibrationKind kCalibrationKinds[] = {  // by the number that users give
    {kSelfCalibration, kSelfCalibrationDate, kSelfCalibrationTemperature},
    {kExternalCalibration, kExternalCalibrationDate, kExternalCalibrationTemperature}};
constexpr const tCalibrationKind& getKind(u32 code) { return kCalibrationKinds[code == kExternalCalibration]; }

tCalibrationContext makeSelector(u32 key, tStatus2& status);  // only this key, without a value

template <class T>
void giveDataPoints(std::span<const T> points, tValuePtr& holder, tStatus2& status) {  // after an error the holder stays
  const tValue<tVector<T>> list(tVector<T>(points.begin(), points.end()));
  if (iValue* copy = list.clone(status)) holder = tValuePtr(copy);
}

// Stands for a calibration manager's open external calibration: a token of the host, which is given back in any case.
class tCalibrationHandle {
 public:
  tCalibrationHandle() = default;
  tCalibrationHandle(const tCalibrationHandle&) = delete;
  tCalibrationHandle& operator=(const tCalibrationHandle&) = delete;
  ~tCalibrationHandle();

  bool isOpen() const { return token != 0; }
  u32 get() const { return token; }
  void open(tObject* manager, u32& callersHandle, tStatus2& status);  // only while none is open
  void close(u32& callersHandle, tStatus2& status);                   // runs whatever the status holds

 private:
  u32 token = 0;
};

// Each of these scopes ends what it has begun, whatever happened; how that went is merged into `endStatus`.
class tOpenStorage {
 public:
  tOpenStorage(iCalibrationStorage& storage, tStatus2& status) : tOpenStorage(storage, status, status) {}
  tOpenStorage(iCalibrationStorage& storage, tStatus2& status, tStatus2& endStatus);
  tOpenStorage(const tOpenStorage&) = delete;
  tOpenStorage& operator=(const tOpenStorage&) = delete;
  ~tOpenStorage();
  i32 getOpeningCode() const { return openingCode; }  // also a warning that the caller's status had no room for
  bool areConstantsDamaged(u32 kind) const;           // in the table of this kind of calibration

 private:
  iCalibrationStorage& storage;
  tStatus2& endStatus;
  i32 openingCode = 0;
};

// Keeps an update of an open storage going while it exists. Whoever writes constants makes one first.
class tStorageUpdate {
 public:
  tStorageUpdate(iCalibrationStorage& storage, tStatus2& status) : tStorageUpdate(storage, status, status) {}
  tStorageUpdate(iCalibrationStorage& storage, tStatus2& status, tStatus2& endStatus);
  tStorageUpdate(const tStorageUpdate&) = delete;
  tStorageUpdate& operator=(const tStorageUpdate&) = delete;
  ~tStorageUpdate();

 private:
  iCalibrationStorage& storage;
  tStatus2& endStatus;
};

// The frame around the values of one calibration: `write()` gives them to the storage, which then commits them, and copies them to the
// self-calibration table if that is wanted. `isComplete()` tells whether `write` renews all constants of its table. Where it doesn't, damaged ones
// are refused with -200157 before anything is written: the commit gives every table fresh checksums, so they would pass for good ones.
template <class tCheck, class tWrite>
void storeCalibration(iCalibrationStorage& storage, u32 kind, bool isCopied, const tCheck& isComplete, const tWrite& write, tStatus2& status) {
  tStatus2 dropped;  // once the commit has succeeded, the calibration is stored
  const tOpenStorage opened(storage, status, dropped);
  const auto keepsDamage = [&](u32 table) { return opened.areConstantsDamaged(table) && !(table == kind && isComplete()); };
  if (keepsDamage(kExternalCalibration) || (!isCopied && keepsDamage(kSelfCalibration))) status.setCode(kErrorInvalidConstants, "kvovru");
  const tStorageUpdate update(storage, status, dropped);
  storage.setCalibrationKind(kind, status);
  write();
  storage.commit(status);
  if (isCopied) storage.copyExternalToSelfCalibration(status);
}
}

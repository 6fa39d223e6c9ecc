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

// Keeps an update of an open storage going while it exists. Whoever writes to a storage makes one first. When `status` then holds an error,
// an EEPROM gets back what it had, with its checksums. If that fails too, the checksums no longer fit, and the next bring-up warns.
class tStorageUpdate {
 public:
  tStorageUpdate(iCalibrationStorage& storage, tStatus2& status) : tStorageUpdate(storage, status, status) {}
  tStorageUpdate(iCalibrationStorage& storage, tStatus2& status, tStatus2& endStatus);
  tStorageUpdate(const tStorageUpdate&) = delete;
  tStorageUpdate& operator=(const tStorageUpdate&) = delete;
  ~tStorageUpdate();

 private:
  iCalibrationStorage& storage;
  tStatus2 &status, &endStatus;
};

// Takes the values of a calibration in the storage's place, so that all of them are found before the first is written.
class tFoundValues : public iCalibrationStorage {
 public:
  explicit tFoundValues(iCalibrationStorage& storage) : storage(storage) {}
  void store(tStatus2& status) const;  // in the order in which they were found

  void writeCalibrationValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override;
  void readCachedValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override;  // also one that was just found

  void open(tStatus2& status) override { storage.open(status); }
  void close(tStatus2& status) override { storage.close(status); }
  void setCalibrationKind(u32 kind, tStatus2& status) override { storage.setCalibrationKind(kind, status); }
  u32 getCalibrationKind(tStatus2& status) override { return storage.getCalibrationKind(status); }
  bool checkCalibrationArea(tStatus2& status) override { return storage.checkCalibrationArea(status); }
  void load(tStatus2& status) override { storage.load(status); }
  void beginUpdate(tStatus2& status) override { storage.beginUpdate(status); }
  void endUpdate(tStatus2& status) override { storage.endUpdate(status); }
  void commit(tStatus2& status) override { storage.commit(status); }
  void sendRequest270(tStatus2& status) override { storage.sendRequest270(status); }
  void copyExternalToSelfCalibration(tStatus2& status) override { storage.copyExternalToSelfCalibration(status); }
  void writeValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override { storage.writeValue(context, value, status); }
  void readValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override { storage.readValue(context, value, status); }

 private:
  struct tFoundValue {
    bool allocationFailed() const { return context.allocationFailed() || value.isEmpty(); }
    tCalibrationContext context;
    tValuePtr value;
  };
  iCalibrationStorage& storage;
  tVector<tFoundValue> values;
};

// The frame around the values of one calibration: `find(storage)` gives them to what stands for the storage. Only when all are found, the
// storage gets and commits them, and copies them to the self-calibration table if that is wanted. `isComplete()` tells whether `find` renews all
// constants of its table. Where it doesn't, damaged ones are refused with -200157 before anything is written: they would get a fresh checksum,
// or be copied over good ones.
template <class tCheck, class tFind>
void storeCalibration(iCalibrationStorage& storage, u32 kind, bool isCopied, const tCheck& isComplete, const tFind& find, tStatus2& status) {
  tStatus2 dropped;  // once the commit has succeeded, the calibration is stored
  const tOpenStorage opened(storage, status, dropped);
  const auto keepsDamage = [&](u32 table) { return opened.areConstantsDamaged(table) && !(table == kind && isComplete()); };
  if (keepsDamage(kExternalCalibration) || (!isCopied && keepsDamage(kSelfCalibration))) status.setCode(kErrorInvalidConstants, "kvovru");
  const tStorageUpdate update(storage, status, dropped);
  storage.setCalibrationKind(kind, status);
  tFoundValues values(storage);
  find(values);
  values.store(status);
  storage.commit(status);
  if (isCopied) storage.copyExternalToSelfCalibration(status);
}
}

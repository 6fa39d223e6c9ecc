#pragma once
#include "kvwez/calibrationData.h"
#include "kvwez/tCalibrationContext.h"
#include "moduleSettings.h"
#include "tControlTarget.h"
#include "tProductDescriptor.h"
#include "tRuntimeHolder.h"
#include "tSettingsManager.h"

namespace nKVOVR100 {
using nKVJOK100::iValue, nKVWEZ110::tCalibrationContext;

inline constexpr i32 kErrorBeyondEEPROM = -50013;

enum tEEPROMWrite : u32 { kWriteNow = 264, kWriteBatched = 265 };  // batched: a later commit or the end of the access completes it
enum tEEPROMOption : u32 {
  kWithoutConnectionWatch = 1,
  kForBytesOnly = 2  // opens a module whatever stands in its EEPROM
};

struct tEEPROMRuntime {  // what an open manager has in the host's runtime layer
  tEEPROMRuntime(const tNString& hostName, tStatus2& status) : holder(hostName, status) {}
  virtual ~tEEPROMRuntime() = default;
  tRuntimeHolder holder;
  tSettingsManager<tEEPROMSettings> eeprom;
};

// A module's EEPROM as the storage of its calibration. Each operation is a request to the EEPROM's supervisor, which a runtime of its own
// holds while the manager is open; a closed one answers -50150.
class tZEBEEPROMRuntimeManager : public virtual nKVWEZ110::iCalibrationStorage {
 public:
  tZEBEEPROMRuntimeManager() = default;
  tZEBEEPROMRuntimeManager(const tZEBEEPROMRuntimeManager&) = delete;
  tZEBEEPROMRuntimeManager& operator=(const tZEBEEPROMRuntimeManager&) = delete;
  ~tZEBEEPROMRuntimeManager() override;

  virtual void bindDriverProxy(const tDriverProxy* module, tStatus2& status);  // first of all; keeps a clone
  virtual void openRuntime(tStatus2& status);                                  // closes it first; after an error it is closed
  virtual void closeRuntime(tStatus2& status);                                 // runs whatever the status holds
  void setRuntimeOptions(u32 newOptions, tStatus2& status);                    // of the next opening: tEEPROMOption
  u32 getRuntimeOptions() const { return options; }

  void open(tStatus2& status) override { openRuntime(status); }
  void close(tStatus2& status) override { closeRuntime(status); }
  void setCalibrationKind(u32 kind, tStatus2& status) override;
  u32 getCalibrationKind(tStatus2& status) override;
  bool checkCalibrationArea(tStatus2& status) override;
  void load(tStatus2& status) override;
  void beginUpdate(tStatus2& status) override;
  void endUpdate(tStatus2& status) override;  // closed: nothing
  void commit(tStatus2& status) override { commitWrites(status); }
  void sendRequest270(tStatus2& status) override;
  void copyExternalToSelfCalibration(tStatus2& status) override;
  void writeValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override;
  void writeCalibrationValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override;
  void readValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override;
  void readCachedValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override;

  // Texts by their number, which is a value of kTextField. The supervisor takes four characters.
  virtual void writeString(u32 key, const tWString& text, tStatus2& status);
  virtual void writeStringBatched(u32 key, const tWString& text, tStatus2& status);
  virtual tWString readString(u32 key, u32 maximumLength, tStatus2& status);  // two characters longer, filled up with NULs
  virtual tWString readStringAlternate(u32 key, u32 maximumLength, tStatus2& status);
  virtual void commitWrites(tStatus2& status);
  virtual void renewAllChecksums(tStatus2&) {}  // over whatever stands there; only a manager that knows the layout can do it
  virtual void undoWrites(tStatus2&) {}         // of the present access; only a manager that knows the old bytes can do it
  virtual u32 getEEPROMSize(tStatus2& status);  // bytes; all ones on an error

  void writeEEPROMByte(tEEPROMWrite request, u32 address, u8 value, tStatus2& status) { writeNumber(request, address, value, status); }
  void writeEEPROMU16(tEEPROMWrite request, u32 address, u16 value, tStatus2& status) { writeNumber(request, address, value, status); }
  void writeEEPROMU32(tEEPROMWrite request, u32 address, u32 value, tStatus2& status) { writeNumber(request, address, value, status); }
  void writeEEPROMU64(tEEPROMWrite request, u32 address, u64 value, tStatus2& status) { writeNumber(request, address, value, status); }
  void writeEEPROMF32(tEEPROMWrite request, u32 address, f32 value, tStatus2& status) { writeNumber(request, address, value, status); }
  void readEEPROMByte(u32 address, u8& value, tStatus2& status) { readNumber(address, value, status); }
  void readEEPROMU16(u32 address, u16& value, tStatus2& status) { readNumber(address, value, status); }
  void readEEPROMU32(u32 address, u32& value, tStatus2& status) { readNumber(address, value, status); }
  void readEEPROMU64(u32 address, u64& value, tStatus2& status) { readNumber(address, value, status); }
  void readEEPROMBlock(std::span<u8> bytes, u32 address, tStatus2& status);
  void readEEPROMImage(std::span<u8> bytes, tStatus2& status);  // from the start

 protected:
  virtual void writeBytes(tEEPROMWrite request, u32 address, std::span<const u8> bytes, tStatus2& status);
  void readBytes(u32 address, std::span<u8> bytes, tStatus2& status);
  tControlTarget getTarget() const;

  virtual std::unique_ptr<tEEPROMRuntime> startRuntime(tStatus2& status);
  virtual void readContents(tStatus2&) {}                                        // the end of the opening
  virtual void recordAccess(u32 /*address*/, std::span<const u8>, tStatus2&) {}  // what was written or read
  tSupervisorPlace getPlace() const;

  std::unique_ptr<tDriverProxy> proxy;
  tGUID device;
  tNString hostName;
  const tProductDescriptor* product = nullptr;
  bool isSimulated = false;
  std::unique_ptr<tEEPROMRuntime> runtime;  // null: closed

 private:
  template <class T>
  void writeNumber(tEEPROMWrite request, u32 address, T value, tStatus2& status) {  // as it lies in memory
    writeBytes(request, address, std::span(reinterpret_cast<const u8*>(&value), sizeof(value)), status);
  }
  template <class T>
  void readNumber(u32 address, T& value, tStatus2& status) {
    readBytes(address, std::span(reinterpret_cast<u8*>(&value), sizeof(value)), status);
  }
  void sendText(u32 request, u32 key, const tWString& text, tStatus2& status);
  tWString askText(u32 request, u32 key, u32 maximumLength, tStatus2& status);

  u32 options = 0;
};
}

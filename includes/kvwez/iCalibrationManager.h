#pragma once
#include "kvgufu/clock.h"
#include "kvwaj/drivers.h"

namespace nKVWEZ100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tClass;
using nKVVUX100::tObject;

// Calibrates one device, and tells of its last calibration. A user opens a calibration, asks `queryInterface` for the points to apply and for the
// collector, has each point collected, and closes. What the product can't do: -200445. Give each call a clean status: after an error it does nothing.
// Only the closing differs: the manager of the family's banks closes all the same, and then action 0 still stores the date.
class iCalibrationManager : public virtual tObject {
 public:
  // One at a time. The handle holds until the closing, which sets it to 0.
  virtual void openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) = 0;
  virtual void closeExternalCalibration(i32 action, u32& handle, tStatus2& status) = 0;  // 0 stores, anything else discards
  virtual tJZTimeAbsolute getCalibrationDateAndTime(u32 kind, tStatus2& status) = 0;     // 0 self-calibration, 1 external calibration
  virtual f64 getCalibrationTemperature(u32 kind, tStatus2& status) = 0;
  virtual void changeExternalCalibrationPassword(const tWString& oldPassword, const tWString& newPassword, tStatus2& status) = 0;
  virtual tWString getCalibrationInfoText(tStatus2& status) = 0;
  virtual void setCalibrationInfoText(const tWString& text, tStatus2& status) = 0;
  virtual u32 getCalibrationInfoTextMaxLength(tStatus2& status) = 0;
  virtual u32 isSelfCalibrationSupported(tStatus2& status) = 0;
  virtual void selfCalibrate(tStatus2& status) = 0;
  // In months.
  virtual u32 getCalibrationInterval(tStatus2& status) = 0;
  virtual void restoreExternalCalibrationConstants(tStatus2& status) = 0;
};
// Measures how warm a device is, for the manager that stores this with a calibration.
class iCalibrationTemperature : public virtual tObject {
 public:
  virtual f64 getTemperature(tStatus2& status) = 0;  // degrees Celsius; -200338: none to be had
};
}
namespace nKVWEZ110 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tClass;
using nKVVUX100::tObject;

// A manager as a driver client makes it by name: it is told its device, and gives the host the parts of a procedure.
class iCalibrationManager : public virtual nKVWEZ100::iCalibrationManager {
 public:
  virtual void initialize(nKVWAJ120::tDriverProxy* proxy, tStatus2& status) = 0;
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;  // iCalibrationDataCollector, iCalibrationDataPointStrategy
};
}
namespace nKVWEZ100 {
class iCalibrationManagerBroker : public virtual tObject {  // offered by driver clients
 public:
  virtual nKVWEZ110::iCalibrationManager* createCalibrationManager(tStatus2& status) = 0;  // stays the client's
  virtual void destroyCalibrationManager(tStatus2& status) = 0;  // once for each create: the client's destructor does not do it
};
}

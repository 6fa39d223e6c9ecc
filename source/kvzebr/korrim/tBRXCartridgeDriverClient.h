#pragma once
#include "kvhuv/deviceAttributes.h"
#include "kvwez/iCalibrationManager.h"
#include "tAttributeReflector.h"
#include "tLM50CalibrationTemperature.h"
#include "tOrvelWritableDeviceAttributes.h"
#include "tTEDSRuntimeManager.h"

namespace nKVOVR100 {
// Serves a module while it is open: the host asks it for attributes, calibration managers and the data sheets of sensors.
class tBRXCartridgeDriverClient : public virtual nKVWAJ120::iDriverClient,
                                  public virtual nKVWAJ100::iDriverClientCompatibilityAdapter,
                                  public virtual nKVWEZ100::iCalibrationManagerBroker,
                                  public virtual nKVHUV100::iDeviceAttributes,
                                  public virtual nKVHUV100::iWriteableDeviceAttributes {
 public:
  void initialize(nKVWAJ120::tDriverProxy& newProxy, tStatus2& status) override;
  void finalize(tStatus2& status) override;  // makes sure that the EEPROM is still the module's
  void reset(tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

  void preReset(tStatus2& status) override;
  void postReset(tStatus2& status) override;

  nKVWEZ110::iCalibrationManager* createCalibrationManager(tStatus2& status) override;
  void destroyCalibrationManager(tStatus2& status) override;

  void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) override;
  void setAttribute(u32 attributeID, const tCIWString& channel, const nKVJOK100::iValue& value, tStatus2& status) override;
  void resetAttribute(u32 attributeID, const tCIWString& channel, tStatus2& status) override;

 protected:
  virtual bool hasWritableDeviceAttributes(tStatus2& status);

  std::unique_ptr<tDriverProxy> proxy;
  tNString hostName;       // "": this host
  tWString wideHostName;   // the same
  tDeviceIdentity module;  // without a product until `initialize` has succeeded

 private:
  tObject* openTemperature(tStatus2& status);
  void resetChassisIfNeeded(tStatus2& status) const;
  void restoreSyncConnections(tStatus2& status) const;
  struct tAttributes {
    tAttributeReflector readable;
    tOrvelWritableDeviceAttributes writable;  // answers nothing unless the module has such attributes
  };
  tAttributes* openAttributes(tStatus2& status);  // null: an error

  std::unique_ptr<tTEDSRuntimeManager> dataSheets;
  std::unique_ptr<tTVRCartridgeTemperatureDataScaler> temperatureScaler;
  std::unique_ptr<tLM50CalibrationTemperature> temperature;
  std::unique_ptr<tAttributes> attributes;
  nKVWEZ110::iCalibrationManager* calibrationManager = nullptr;  // the host has it destroyed
};
}

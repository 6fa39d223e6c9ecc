#pragma once
#include "expertInterfaces.h"
#include "tTVRContentMap.h"

namespace nKVOVX100 {
using nKVOVR100::tCalibrationContext, nKVOVR100::tTVRContentMap;

// Reads a module's constants from the image of its EEPROM that the host's configuration keeps, without the module.
class tBaseTVRCalibrationDataRetriever : public virtual iCalibrationDataRetriever {
 public:
  void initialize(const IkojObjectEZPtr& newModule, const tProductDescriptor* newProduct, tStatus2& status) override;
  void loadCalibrationData(tStatus2& status) override;

 protected:
  virtual void fillCalibrationContext(iChannelExpert& channel, tCalibrationContext& context, tStatus2& status) const;  // what names its constants
  tCalibrationContext makeContext(iChannelExpert& channel, i32 constantKind, tStatus2& status) const;                  // kGain, kOffset and the like
  f64 readScaledField(const tCalibrationContext& context, f64 scale, u32 type, tStatus2& status) const;

  IkojObjectEZPtr module;
  const tProductDescriptor* product = nullptr;
  tGUID device;
  bool usesDefaults = false;  // the module is scaled with ideal constants; there is no image
  tVector<u8> image;
  std::unique_ptr<tTVRContentMap> contents;  // null: not loaded
};
}

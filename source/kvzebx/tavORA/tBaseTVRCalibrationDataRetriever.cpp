/*
 * Loads a module's calibration image from the host's stored configuration and reads single
 * constants from it. initialize records the module, the product and whether defaults apply;
 * loadCalibrationData then fetches the image and builds the content map over it. After that, a
 * context filled from a channel's attributes leads through the map to an address, where a field is
 * read and scaled. With defaults the load does nothing, so derived classes must test usesDefaults
 * before they ask for a constant.
 */
#include "tBaseTVRCalibrationDataRetriever.h"
#include "attributeAccess.h"
#include "constantLayouts.h"
#include "eepromFields.h"
#include "errorCodes.h"
#include "kvzodcf/tZODConfiguration.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tBaseTVRCalibrationDataRetriever);

namespace nKVOVX100 {
using namespace nKVZODCF100;

// A null module is an error here, but a null product is not: loadCalibrationData reports that, and
// only if defaults do not apply.
void tBaseTVRCalibrationDataRetriever::initialize(const IkojObjectEZPtr& newModule, const tProductDescriptor* newProduct, tStatus2& status) {
  if (status.isFatal()) return;
  product = newProduct;
  module = newModule;
  if (!module) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  status.setCode(statusFromResult(module->getGUID(device)), "kvovru");
  if (!getStorageObjectU32(module, kPropertyPresent, status)) status.setCode(kErrorDeviceNotPresent, "kvovru");
  usesDefaults = getStorageObjectU32(module, kPropertySimulated, status) != 0;
}

void tBaseTVRCalibrationDataRetriever::loadCalibrationData(tStatus2& status) {
  if (status.isFatal() || usesDefaults) return;
  if (!product) status.setCode(kStatusNullReference, "kvovru");
  // What the latest access to the EEPROM ended with
  status.setCode(static_cast<i32>(getStorageProperty(module, &IkojObject::getI64, kPropertyEEPROMStatus, status)), "kvovru");
  IkojObjectEZPtr capability;
  if (!tZODConfiguration::getCapabilityByCLSID(module, kCalibrationCapability, capability, status)) status.setCode(kErrorNoCalibration, "kvovru");
  const IkojByteSourceEZPtr source = getStorageProperty(capability, &IkojObject::getByteSource, kPropertyEEPROMImage, status);
  if (!source) status.setCode(kErrorNoCalibration, "kvovru");
  if (status.isFatal()) return;

  // Reads twice: the first call, with no buffer, only asks for the size, and the second fills the
  // image. Fewer bytes than announced count as invalid constants.
  u32 size = 0, readSize = 0;
  status.setCode(statusFromResult(source->read(0, nullptr, size)), "kvovru");
  image.resize(size);
  image.checkAllocation(status);
  if (!status.isFatal()) status.setCode(statusFromResult(source->read(size, image.data(), readSize)), "kvovru");
  if (readSize < size) status.setCode(kErrorInvalidConstants, "kvovru");
  // A repeated call refreshes the image but keeps the map that is already there.
  if (status.isFatal() || contents) return;

  constexpr u32 kSelfCalibrationData = 4;
  std::unique_ptr<tTVRContentMap> loaded(newObject<tTVRContentMap>(status, kExternalCalibration, false, device, *product));
  if (loaded) loaded->load(image, status);
  if (loaded) loaded->verifySection(kSelfCalibrationData, image, status);
  // The map is kept only once loading and the check of its section have succeeded, so a non-null
  // `contents` means a usable map.
  if (!status.isFatal()) contents = std::move(loaded);
}

// The channel's value, if it has such an attribute.
template <class K>
static void copyAttribute(iChannelExpert& channel, tAttributeKey<K> key, tCalibrationContext& context, tStatus2& status) {
  // A status of its own keeps a missing attribute from failing the caller. Trouble with storing
  // the value in the context still reaches the caller's status.
  tStatus2 own;
  const auto value = readValue(channel, key, own);
  if (!own.isFatal()) context.setValue(key, value, status);
}

void tBaseTVRCalibrationDataRetriever::fillCalibrationContext(iChannelExpert& channel, tCalibrationContext& context, tStatus2& status) const {
  // A generic lambda, because the keys have different value types; the fold copies them one by one
  // in the order given.
  const auto copy = [&](auto... keys) { (copyAttribute(channel, keys, context, status), ...); };
  copy(kInputRangeLow, kInputRangeHigh, kDACRangeLow, kDACRangeHigh, kDACReferenceValue, kExcitationValue, kPhysicalChannel, kInputUsage,
       kBridgeConfiguration, kBridgeResistance, kResistanceConfiguration);
}

tCalibrationContext tBaseTVRCalibrationDataRetriever::makeContext(iChannelExpert& channel, i32 constantKind, tStatus2& status) const {
  tCalibrationContext context;
  fillCalibrationContext(channel, context, status);
  context.setValue(kConstantKind, constantKind, status);
  return context;
}

// Returns 0 after any failure, so a caller that divides by the result has to provide for 0.
f64 tBaseTVRCalibrationDataRetriever::readScaledField(const tCalibrationContext& context, f64 scale, u32 type, tStatus2& status) const {
  if (!contents) status.setCode(kStatusMissing, "kvovru");
  if (status.isFatal()) return 0.0;
  const nKVOVR100::tEEPROMConstant place = contents->locateCoefficient(context, status);
  // The map's size for the constant must agree with the type asked for; otherwise the read would
  // take in a neighbour's bytes or leave some out.
  if (getFieldSize(type, status) != place.size) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? 0.0 : readField(image, place.address, type, status) * scale;
}
}

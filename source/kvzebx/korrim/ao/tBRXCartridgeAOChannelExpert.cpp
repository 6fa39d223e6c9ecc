/*
 * Turns one analog output's settings into a converter record and a chain of expressions that
 * scales the user's values into codes. The constructor registers the attributes and fills in the
 * record's fixed part. After that, validateOutputConfiguration picks the converter ranges,
 * compileDACChannelRecord copies the codes found there into the record, and compileOutputScaling
 * links the limit check and the calibration to the parent's expression. The two compile steps read
 * what the validation left in `ranges`, so they must follow it. Errors travel in the status, and a
 * step that finds it fatal on entry leaves its work undone.
 */
#include "tBRXCartridgeAOChannelExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "attributeStates.h"
#include "errorCodes.h"
#include "numbers.h"
#include "outputModes.h"
#include "runtimeNames.h"
#include "tDefault.h"
#include "tError.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAOChannelExpert);

namespace nKVOVX100 {
using nKVQYEL200::iOutputProviderExpert;

namespace {
// The values that a product record's topCodeMode may have. getHighestValue reports any other,
// except with an external reference, where the mode makes no difference.
enum tTopCodeMode : u32 { kReachesMaximum, kEndsOneCodeBelow };

i32 getConverterFormat(u32 resolution, bool isBipolar, tStatus2& status) {
  if (resolution != 16 && resolution != 24) status.setCode(kStatusUnexpected, "kvovru");
  return getRawFormat(resolution, isBipolar);
}
}

// Does nothing once the status is fatal, so callers can pass on a value computed from a failed
// step without testing it first.
void tBRXCartridgeAOChannelExpert::setOnParent(auto key, auto value, tStatus2& status) {
  if (!parent) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  if (auto* attribute = needAttribute(*parent, key, status)) pushValue(*attribute, value, status);
}

tBRXCartridgeAOChannelExpert::tBRXCartridgeAOChannelExpert(const tCIWString& name, const tCIWString& physicalName, const tSetUp& setUp,
                                                           tStatus2& status)
    : tScalingChannelExpert(name, setUp.task, setUp.parent, status), place(setUp.place), retriever(setUp.retriever) {
  if (status.isFatal()) return;
  // The attributes must be in the map before applyDefaults runs over it.
  addAttributes(status);
  applyDefaults(*place.module->product, &tAttributeDefaults::channelAO, attributes, status);
  // Module "Mod1" and physical name "ao0" give "Mod1/ao0".
  physicalChannel.setAllValues(place.module->name + u"/" + physicalName, status);
  coefficients.setAllValues({}, status);

  // Address and identifier depend only on where the output sits, so they are set once here;
  // compileDACChannelRecord fills in the fields that follow the user's settings.
  record.address = nKVOVR100::outputChannelAddress(place.module->slotIndex, place.index);
  record.identifier = tGeneralIdentifier(place.module->device, kOutputConverterKind, static_cast<i32>(place.index), status);
  setOnParent(kDACSettingsID, setUp.converterID, status);
  setOnParent(kOrderByIndex, u32{place.getRecord().deltaSigma != nullptr}, status);  // such a module takes its samples in a fixed order
}

void tBRXCartridgeAOChannelExpert::addAttributes(tStatus2& status) {
  attributes.initialize(task, kBRXCartridgeAOChannelExpertAttributeHash, status);
  attributes.add(std::tie(flag, ranges.high, ranges.low, terminalConfiguration, usage, voltageUnits, ranges.maximum, ranges.minimum, currentUnits),
                 status);
  for (tDACInput* input : {&ranges.reference, &ranges.offset}) attributes.add(std::tie(input->terminal, input->source, input->value), status);
  attributes.add(std::tie(output6192, output304, coefficients, resolutionUnits, resolution, physicalChannel), status);
  // compileDACChannelRecord tests the same condition before it touches idleBehavior, so the
  // attribute is used only where it was registered.
  if (place.getRecord().deltaSigma) attributes.add(std::tie(idleBehavior, width, widthUnits), status);
}

// With fewer than two offsets to choose from, the three offset attributes are answered by the
// parent instead of this channel's own. The module pointer is tested before getRecord, which needs
// a place on a module.
iAttribute* tBRXCartridgeAOChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  const bool isOfOffset = id == kDACOffsetSource || id == kDACOffsetTerminal || id == kDACOffsetValue;
  if (isOfOffset && place.module && place.getRecord().offsets.size() < 2)  // the user has no choice
    return parent && !status.isFatal() ? parent->queryChannelAttributePtr(id, status) : nullptr;
  return tScalingChannelExpert::queryChannelAttributePtr(id, status);
}

tObject* tBRXCartridgeAOChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (!status.isFatal() && wanted == nKVVUX100::classOf<iOutputProviderExpert>()) return this;
  return tScalingChannelExpert::queryExpertInterface(wanted, status);
}

nKVQYEL200::iOutputExpression* tBRXCartridgeAOChannelExpert::getScaledOutputExpression(u32& changed, tStatus2&) {
  // Always reports a change, so a caller never keeps an older chain. The result is the head of the
  // chain that compileOutputScaling links.
  changed = 1;
  return &limitCheck;
}

void tBRXCartridgeAOChannelExpert::validateOutputConfiguration(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  resolution.setCoercedValue(place.getRecord().resolution, status);

  tDACInput &reference = ranges.reference, &offset = ranges.offset;
  nKVVIQ200::tAttributeBase* const inputs[] = {&reference.terminal, &reference.source, &reference.value, &offset.terminal,
                                               &offset.source,      &offset.value,     &ranges.high,     &ranges.low,
                                               &ranges.maximum,     &ranges.minimum,   &voltageUnits};
  // The range selection depends on all of these together, so a single unverified one, such as a
  // new ranges.high, repeats it for the whole set.
  if (std::ranges::all_of(inputs, &nKVVIQ200::tAttributeBase::isVerified)) return;
  ranges.select(*this, status);
  // A failed selection leaves them all unverified, so the next call tries again instead of
  // returning early with ranges that were never settled.
  for (auto* attribute : inputs) attribute->setVerified(!status.isFatal());
}

// Returns a reference to the member, which the next call overwrites; a caller that collects
// records has to copy them. With a fatal status the record comes back as it last stood.
const nKVOVR100::tAODACChannelRecord& tBRXCartridgeAOChannelExpert::compileDACChannelRecord(i32 syncRole, tStatus2& status) {
  if (status.isFatal()) return record;
  const tNamingScope errorsNameTheChannel(name, status);
  record.timingMode = readValue(*parent, kOutputTimingMode, status);
  record.isBipolar = ranges.isBipolar;
  record.isFlagged = flag.getValue(status) != 0;
  record.referenceCode = ranges.reference.code;
  record.offsetCode = ranges.offset.code;
  if (place.getRecord().deltaSigma) checkIdleBehavior(syncRole, status);
  return record;
}

// A synchronized module needs its idle outputs switched off. If the user set nothing, that value
// is coerced, and going back to the requested value otherwise undoes an earlier coercion when the
// synchronization ends. A conflicting choice by the user is an error, not silently replaced.
void tBRXCartridgeAOChannelExpert::checkIdleBehavior(i32 syncRole, tStatus2& status) {
  const bool isSynchronized = syncRole != kNotSynchronized;
  if (!isSetByUser(idleBehavior))
    idleBehavior.setCoercedValue(isSynchronized ? kIdleSwitchedOff : idleBehavior.getRequestedValue(), status);
  else if (isSynchronized && idleBehavior.getValue(status) != kIdleSwitchedOff)
    tError(kErrorUnsupportedValue)
        .property(kOutputIdleBehavior, kUsageListedProperty)
        .enumeration(kOutputIdleBehavior, idleBehavior.getCoercedValue(), kUsageRequestedValue)
        .enumeration(kOutputIdleBehavior, kIdleSwitchedOff, kUsageAllowedValues)
        .value(physicalChannel.getValue(status), kUsagePhysicalChannel)
        .raise(status);
}

// Where no calibration leaves room above the range, the converter's last code lies one step below its upper end.
f64 tBRXCartridgeAOChannelExpert::getHighestValue(tStatus2& status) const {
  const tOutputRecord& output = place.getRecord();
  // The last code as a fraction of the range's upper end. The sign takes one bit: 16 bits give 1 -
  // 2^-15 = 0.9999695 if bipolar and 1 - 2^-16 = 0.9999847 if unipolar, so a bipolar 10 V range
  // ends at about 9.999695 V.
  const f64 lastCode = 1.0 - std::ldexp(1.0, ranges.isBipolar - static_cast<int>(output.resolution));
  const f64 maximum = ranges.outputRange.getMaximum(status), top = ranges.converterRange.getMaximum(status);
  // The smaller of the two counts: a maximum of 5 V in a 10 V range stays 5 V, while 10 V comes
  // down to the last code.
  if (ranges.reference.isExternal() || output.topCodeMode == kEndsOneCodeBelow) return std::min(maximum, lastCode * top);
  if (output.topCodeMode != kReachesMaximum) status.setCode(kStatusNotSupportedValue, "kvovru");
  // With an external offset only a maximum at the top of the converter's range is lowered. The
  // tolerance lets one that misses the top by mere rounding count as reaching it.
  return ranges.offset.isExternal() && tTolerantF64{maximum, kVoltageTolerance} >= top ? maximum * lastCode : maximum;
}

void tBRXCartridgeAOChannelExpert::compileOutputScaling(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  const f64 minimum = ranges.outputRange.getMinimum(status), maximum = ranges.outputRange.getMaximum(status);
  const i32 format = getConverterFormat(place.getRecord().resolution, ranges.isBipolar, status);
  const f64 highest = getHighestValue(status);
  setOnParent(kOutputRawFormat, format, status);

  tVector<f64> line;  // code = line[0] + line[1] * value
  retriever->getScalingCoefficients(line, *this, status);
  line.checkAllocation(status);
  if (line.size() < 2) status.setCode(kStatusUnexpected, "kvovru");
  auto* stream = queryChainToParent<iOutputProviderExpert>(parent, status);
  if (!stream) status.setCode(kStatusNoInterface, "kvovru");
  pushValue(coefficients, line, status);
  // The checks above only record their failures; this return acts on them before line[0], line[1]
  // and stream are used.
  if (status.isFatal()) return;

  u32 changed = 0;
  limitCheck.setScaledLimits(minimum, maximum);
  // The limits that the user asked for and those that the converter reaches differ only at the
  // upper end, for instance 10 V and 9.999695 V.
  limitCheck.setCoercedScaledLimits(minimum, highest);
  limitCheck.setOutputPtr(&calibration);
  // Slope first, then offset: the reverse of their order in `line`.
  calibration.setScalingValues(line[1], line[0]);
  calibration.setOutputPtr(&passThrough);
  passThrough.setOutputPtr(stream->getScaledOutputExpression(changed, status));
}

f64 tBRXCartridgeAOChannelExpert::getCodeStep(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  validateOutputConfiguration(status);
  const f64 step = std::ldexp(ranges.converterRange.getWidth(status), -static_cast<int>(place.getRecord().resolution));
  return status.isFatal() ? 1.0 : step;
}
}

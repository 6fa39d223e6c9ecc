/*
 * Answers attribute queries for one counter of a module, has its settings turned into a counter
 * record and supplies the expression that scales its samples. A query looks up the current usage
 * in a table; what the base class doesn't find is sought in a measurement expert, which is made at
 * that moment and kept. At verify, prepare checks that this expert exists and still fits the
 * usage, buildCounterRecord lets it fill the record, and updateInputExpression has it scale the
 * sample that the chassis provides. A status channel has no measurement and passes its words on as
 * raw U64. Choosing to read with status makes a counter a user of that channel until its
 * destructor runs.
 */
#include "tBRXCartridgeCIChannelExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "expertInterfaces.h"
#include "pulseMeasurementExperts.h"
#include "tBRXEventCountingExpert.h"
#include "tBRXFrequencyMeasurementExpert.h"
#include "tBRXPositionMeasurementExpert.h"
#include "tBRXVelocityMeasurementExpert.h"
#include "tDefault.h"
#include "terminalNames.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeCIChannelExpert);

namespace nKVOVX100 {
namespace {
// Gives the expert classes one common signature, so that the table can hold a plain function
// pointer. The object belongs to the caller; createMeasurement puts it into a unique_ptr at once.
template <class T>
tBRXCounterBaseMeasurementExpert* make(const tMeasurementContext& context, tStatus2& status) {
  return newObject<T>(status, context);
}

// Ties a usage to the expert that measures it. A row may consist of its usage alone: the usage is
// then known, but createMeasurement refuses it with kStatusUnexpected, whereas a usage without a
// row gives kErrorCodeOutOfRange.
struct tMeasurementRow {
  i32 usage;
  tBRXCounterBaseMeasurementExpert* (*make)(const tMeasurementContext& context, tStatus2& status) = nullptr;  // null: no module has it
  bool isTimed = true;  // a sample can time out, so there is a status to read
};
// Frequency and period share one class, as do the two positions and the two velocities; the
// context hands the row's usage on to the expert. The rows marked false refuse the timeout, the
// reading mode and the mask width.
constexpr tMeasurementRow kMeasurements[] = {{kCountEdges, &make<tBRXEventCountingExpert>, false},
                                             {kDutyCycle, &make<tBRXDutyCycleMeasurementExpert>},
                                             {kFrequency, &make<tBRXFrequencyMeasurementExpert>},
                                             {kPeriod, &make<tBRXFrequencyMeasurementExpert>},
                                             {kPulseWidth, &make<tBRXPulseWidthMeasurementExpert>},
                                             {kAngularPosition, &make<tBRXPositionMeasurementExpert>, false},
                                             {kLinearPosition, &make<tBRXPositionMeasurementExpert>, false},
                                             {kAngularVelocity, &make<tBRXVelocityMeasurementExpert>},
                                             {kLinearVelocity, &make<tBRXVelocityMeasurementExpert>},
                                             {kSemiPeriod},
                                             {kTwoEdgeSeparation},
                                             {kPulseFrequencyInput},
                                             {kPulseTimeInput},
                                             {kPulseTicksInput}};

// Returns a fully initialized expert or null. One whose set-up failed is destroyed here, so the
// channel doesn't keep it and a later query tries again.
std::unique_ptr<tBRXCounterBaseMeasurementExpert> createMeasurement(const tMeasurementRow& row, const tMeasurementContext& context,
                                                                    tStatus2& status) {
  if (!row.make) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return nullptr;
  std::unique_ptr<tBRXCounterBaseMeasurementExpert> measurement(row.make(context, status));
  if (measurement) measurement->initialize(status);
  if (status.isFatal()) measurement.reset();
  return measurement;
}
}

tBRXCartridgeCIChannelExpert::tBRXCartridgeCIChannelExpert(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent,
                                                           const tDeviceIdentity& newModule, nKVDUZ220::iTerminalUtilities& newTerminals,
                                                           const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status)
    : tChannelExpert(newName, newTask, newParent, status), module(&newModule), terminals(&newTerminals) {
  // The parent is needed below for countsInScan, so a channel without one stops here. Its
  // joinedChannel is still empty then, and the destructor has nothing to release.
  if (!parent) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  attributes.initialize(task, kBRXCartridgeCIChannelExpertAttributeHash, status);
  terminal.initialize(*module->product, place, attributes, status);
  counter = getCounterOrLineNumber(terminal.getPhysicalChannelName(), status);
  attributes.add(std::tie(common.minimum, common.maximum, common.timeout, common.readingMode, common.maskWidth), status);
  attributes.add(std::tie(timebaseRate, statusChannel, sharedLevel), status);
  common.readingMode.setObserver(this);
  countsInScan = needAttribute(*parent, kCountsInScan, status);
  // The defaults come last, when the terminal's attributes and those added above are in the map.
  applyDefaults(*module->product, &tAttributeDefaults::channelCI, attributes, status);
}

tBRXCartridgeCIChannelExpert::~tBRXCartridgeCIChannelExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  // joinedChannel is filled only after the task has accepted this channel as a user, so a join
  // that failed isn't undone here.
  if (!joinedChannel.empty()) task->releaseChannelUser(joinedChannel, name, dropped);
}

iAttribute* tBRXCartridgeCIChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  if (id == kCounterUsage) return status.isFatal() ? nullptr : &terminal.usage;  // whatever it is, so that it can be set back
  // The usage decides what may be asked. With kCountEdges a query for kCounterTimeout raises
  // kErrorAttributeNotSupported; with kFrequency the same query goes on to the lookups below.
  const auto* row = std::ranges::find(kMeasurements, terminal.usage.getValue(status), &tMeasurementRow::usage);
  if (row == std::end(kMeasurements))
    status.setCode(kErrorCodeOutOfRange, "kvovru");
  else if (!row->isTimed && (id == kCounterTimeout || id == kCounterReadingMode || id == kCounterMaskWidth))
    tError(kErrorAttributeNotSupported).property(id).raise(status);
  if (status.isFatal()) return nullptr;

  if (iAttribute* attribute = tChannelExpert::queryChannelAttributePtr(id, status)) return attribute;
  // Made once and then kept: a later change of the usage doesn't replace it, and prepare reports
  // the difference. For a status channel none is made, so the result is null.
  if (!measurement && !isStatusChannel()) measurement = createMeasurement(*row, {row->usage, counter, task, *module, *terminals, common}, status);
  return measurement ? measurement->attributes.getAttributePtr(id, status) : nullptr;
}

void tBRXCartridgeCIChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  attributes.exportAttributes(writer, status);
  if (measurement) measurement->attributes.exportAttributes(writer, status);
  if (parent && !status.isFatal()) parent->exportChannelAttributes(writer, status);
}

tObject* tBRXCartridgeCIChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool isOffered = isOneOf<iInputProviderExpert, iInputProviderExpert2>(wanted);
  return isOffered && !status.isFatal() ? this : nullptr;
}

// The constructor registers this observer for the reading mode alone, so another ID is refused.
void tBRXCartridgeCIChannelExpert::attributeChanged(const iAttribute&, iAttribute& attribute, tStatus2& status) {
  if (attribute.getID() != kCounterReadingMode) status.setCode(kStatusNotSupported, "kvovru");
  // The status is looked at after the read, so that a value from a failed read doesn't bring in
  // the status channel.
  if (common.readingMode.getValue(status) == kReadWithStatus && !status.isFatal()) joinStatusChannel(status);
}

// All counters of a module share one status channel. It stays until the last of them goes, whatever their reading modes become.
void tBRXCartridgeCIChannelExpert::joinStatusChannel(tStatus2& status) {
  // The name depends on the module alone, so its counters arrive at the same channel: the first
  // one adds it as a hidden channel, the next ones find it and become further users under their
  // own names.
  nKVVIQ200::tLocalChannelSpecification wanted{.name = module->name + u"/" + tCIWString(nTerminals::kCounterStatus),
                                               .endpointDevice = module->name,
                                               .physicalChannelNames = {nTerminals::kCounterStatus},
                                               .scaleNames = {}};
  checkAllocations(status, wanted.name, wanted.endpointDevice, wanted.physicalChannelNames);
  if (status.isFatal()) return;
  if (task->hasChannel(wanted.name, status))
    task->addChannelUser(wanted.name, name, status);
  else
    task->addHiddenChannel(wanted, name, status);
  if (status.isFatal()) return;
  joinedChannel = std::move(wanted.name);
  pushValue(statusChannel, joinedChannel, status);
}

// True means both that the expert exists and that the status isn't fatal, so callers may use the
// pointer without another check.
bool tBRXCartridgeCIChannelExpert::hasMeasurement(tStatus2& status) const {
  if (!measurement) status.setCode(kStatusUnexpected, "kvovru");
  return !status.isFatal();
}

void tBRXCartridgeCIChannelExpert::prepare(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  if (!hasMeasurement(status)) return;
  // The usage can be changed after the measurement was made. The attributes set on the measurement
  // belong to its old usage, so a difference is an error and not a reason to build a new one.
  if (const i32 usage = terminal.usage.getValue(status); usage != measurement->getUsage())
    tError(kErrorUnsupportedValue).allowed<i32>(kCounterUsage, usage, {measurement->getUsage()}).raise(status);
  // Cleared at each prepare and set again by updateInputExpression, so that a counter reports a
  // new expression only after a compile has made one.
  hasExpressionChanged = false;
  if (module->product->counters->sampleWidth != kCounterSampleSize) status.setCode(kStatusNotSupported, "kvovru");
  if (auto* rawFormat = needAttribute(*parent, kCounterRawSize, status)) pushValue(*rawFormat, kRawU64, status);
}

void tBRXCartridgeCIChannelExpert::tellSlotNumber(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // slotIndex counts from 0 and the attribute from 1: index 3 becomes slot 4.
  if (auto* slotNumber = needAttribute(*parent, kSlotNumber, status)) pushValue(*slotNumber, module->slotIndex + 1, status);
}

tCICounterRecord tBRXCartridgeCIChannelExpert::buildCounterRecord(const tCounterTiming& timing, tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // The record is empty if there is no measurement or the status was fatal before, so the caller
  // has to look at the status before using it.
  if (!hasMeasurement(status)) return {};
  const tCICounterRecord record = measurement->buildCounterSettings(timing, status);
  countsInScan->invokeRetrievalStrategy(status);
  attributes.markAllCompiled(status);
  return record;
}

std::optional<f64> tBRXCartridgeCIChannelExpert::getSharedLevel(tStatus2& status) {
  // A failure also gives none, so it adds no false level to the comparison in the device expert.
  return hasMeasurement(status) && measurement->usesSharedLevel() ? std::optional(sharedLevel.getValue(status)) : std::nullopt;
}

// Built anew each time: units and pulse sizes change the scale also when the channel keeps its place.
iInputExpression* tBRXCartridgeCIChannelExpert::updateInputExpression(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // The search starts at the parent, so this channel, which offers the same interface, doesn't
  // find itself.
  auto* chassis = queryChainToParent<iInputProviderExpert>(parent, status);
  u32 hasMoved = 0;
  // No provider and an expression of another type both leave null here and end in
  // kStatusNoInterface.
  const auto* sample = chassis ? dynamic_cast<tInputDataSpecification*>(chassis->getInputExpression(hasMoved, status)) : nullptr;
  if (!sample) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return nullptr;
  hasExpressionChanged = true;
  if (measurement) return expression = measurement->createScaleExpression(*sample, status);
  // Works on a copy, because the raw format must change for this channel without touching the
  // chassis's specification. The returned pointer leads to a member and is good as long as the
  // channel lives.
  statusWords = *sample;
  statusWords.setRawSampleFormat(kRawU64);
  return expression = &statusWords;
}

iInputExpression* tBRXCartridgeCIChannelExpert::getInputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // The flag is raised but not cleared, so a caller that asks several channels with one variable
  // keeps an earlier 1. The expression is null until updateInputExpression has run.
  if (hasExpressionChanged) changed = 1;
  return expression;
}

iInputExpression* tBRXCartridgeCIChannelExpert::getAuxiliaryInputExpression(u32& changed, iInputExpression* data, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  changed = 1;
  // The measurement combines the data with the module's status words; statusExpression is null if
  // the module has no status channel. A status channel itself has nothing to mask.
  return measurement ? measurement->getInputMaskingExpression(data, statusExpression, status) : nullptr;
}
}

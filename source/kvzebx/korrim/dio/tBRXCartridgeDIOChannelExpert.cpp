/*
 * Runs one channel of a module's digital lines on top of a parent channel expert, which does the
 * chassis's share. It keeps the line list, filters and tristates itself, passes other attributes
 * on to the parent and copies line names and tristates to it. After initialize, analyzeChannel
 * settles the direction, checks the lines and pushes changed values to the parent;
 * collectLineMasks then enters the lines in the module's masks and rebuilds the scale expressions.
 * The verified state of physicalLines links the two: while it is unset, names are pushed and
 * expressions rebuilt again.
 */
#include "tBRXCartridgeDIOChannelExpert.h"

#include <numeric>
#include "attributeAccess.h"
#include "digitalErrors.h"
#include "expertInterfaces.h"
#include "kvviq/tMultiAttributePersister.h"
#include "numbers.h"
#include "tBRXCartridgePhysicalChannelMapper.h"
#include "tDefault.h"

namespace nKVOVX100 {
using namespace nKVQYEL200;
using nKVVIQ200::iChannelExpertMultiAttributeAccessor;

namespace {
constexpr i32 kErrorLineIsNoOutput = -200012, kErrorLineIsNoInput = -200647;
constexpr tAttributeHash<6> kKeys({kPhysicalLines, kModuleFilterEnable, kModuleFilterInterval, kModuleLineFilterWidth, kLineFilterEnable,
                                   kLineFilterInterval});
}

// Returns whether the task must be verified again: only a compile makes a change outlast the reservation.
bool tBRXCartridgeDIOChannelExpert::tDIOLine::commit(iAttribute& attribute, tStatus2& status) {
  if (&attribute != &tristate) status.setCode(kStatusUnexpected, "kvovru");
  const u32 value = tristate.getValue(status);
  if (status.isFatal()) return true;
  if (directions) {
    // When the directions cannot be changed at once, the value waits for the compile, where
    // collectLineMasks puts it into the masks.
    if (!directions->canActAtOnce(status)) return true;
    if ((directions->getOutputLines() & getBit()) == 0) return false;  // an input never drives its line
    // The line's bit is in exactly one of the two masks. For a bit of 8, value 1 gives toTristate
    // 8 and toDrive 0, value 0 the reverse. A line already in the wanted state needs neither a
    // write nor a new verification.
    const u32 toTristate = value != 0 ? getBit() : 0, toDrive = getBit() & ~toTristate;
    if ((directions->getTristateLines() & getBit()) == toTristate) return false;
    directions->setTristateLines(toTristate, toDrive, status);
  }
  // Reached after an immediate change too, so that the parent's value keeps up with the line's.
  if (parentTristate) pushValue(*parentTristate, value, status);
  return true;
}

void tBRXCartridgeDIOChannelExpert::initialize(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, const tModule& newModule,
                                               const tVector<tCIWString>& lineNames, const tVector<tCIWString>& parentLineNames, tStatus2& status) {
  if (!newParent) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  tChannelExpert::initialize(newName, newTask, newParent, status);
  module = newModule;
  attributes.initialize(task, kKeys, status);
  attributes.add(std::tie(physicalLines, moduleFilterEnable, moduleFilterInterval, filterWidth, lineFilterEnable, lineFilterInterval), status);
  physicalLines.setAllValues({}, status);
  lineFilterEnable.setAllValues(0, status);
  lineFilterInterval.setAllValues(0.0, status);
  if (hasFiltersPerLine()) applyDefaults(*module.identity->product, &tAttributeDefaults::channelDIO, *this, status);

  // Both mayBeBuffered and parentLines can be null, so their users test them first.
  mayBeBuffered = attributeOf(*parent, kLinesMayBeBuffered, status);
  parentLines = queryChainToParent<iChannelExpertMultiAttributeAccessor>(parent, status);
  tVector<iAttribute*> parentTristates;
  if (parentLines) parentLines->queryChannelAttributePtr(kLineTristate, parentTristates, status);
  const std::size_t count = lineNames.size();
  // Names, parent names and parent tristates are paired by index, so their counts must agree. A
  // parent may offer no tristates at all; each line then gets a null pointer and pushes nothing.
  if (parentLineNames.size() != count || (!parentTristates.empty() && parentTristates.size() != count)) status.setCode(kStatusUnexpected, "kvovru");
  for (std::size_t i = 0; i < count && !status.isFatal(); ++i)
    addLine(lineNames[i], parentLineNames[i], parentTristates.empty() ? nullptr : parentTristates[i], status);

  if (auto* busID = needAttribute(*parent, kSPIPrimitiveID, status)) pushValue(*busID, module.busID, status);
  if (auto* slot = needAttribute(*parent, kSlotNumber, status)) pushValue(*slot, module.identity->slotIndex, status);
}

void tBRXCartridgeDIOChannelExpert::addLine(const tCIWString& lineName, const tCIWString& parentLineName, iAttribute* parentTristate,
                                            tStatus2& status) {
  const tChannelRecord* record = tBRXCartridgePhysicalChannelMapper::findLineRecord(*module.identity->product, lineName, status);
  // The record must stand for a single line, which has a lineCount of 0, and its port must lie
  // within the table indexed below.
  if (record && (record->lineCount != 0 || record->port >= getRecord().ports.size())) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  std::unique_ptr<tDIOLine> line(newObject<tDIOLine>(status, *record, getRecord().ports[record->port]));
  if (!line) return;
  line->lineName = lineName;
  line->parentLineName = parentLineName;
  checkAllocations(status, line->lineName, line->parentLineName);
  line->parentTristate = parentTristate ? nKVVIQ200::castToAttribute<u32>(parentTristate, status) : nullptr;
  line->directions = module.directions;

  // Only the lines of a parallel port have drivers that can be switched off.
  line->tristate.setOwner(task);
  line->tristate.setAllValues(0, status);
  if (line->port.kind == tPortKind::kParallel)
    line->tristate.setCommittalStrategy(line.get());
  else if (line->port.kind <= tPortKind::kOther)
    line->tristate.setRange(kOnly<0u>, status);
  else
    status.setCode(kStatusUnexpected, "kvovru");
  // Only the owning pointer moves. The line stays where it is when the vector grows, so the
  // strategy set above and the tristate pointers given out by queries remain valid.
  lines.push_back(std::move(line));
  lines.checkAllocation(status);
}

// Settles the direction once; later calls leave it alone. It does nothing until a query for
// kChannelType has fetched the attribute. An unexpected type raises an error and counts as input.
void tBRXCartridgeDIOChannelExpert::resolveDirection(tStatus2& status) {
  if (direction || !channelType || status.isFatal()) return;
  const i32 type = channelType->getValue(status);
  if (type != kDigitalInput && type != kDigitalOutput) status.setCode(kStatusUnexpected, "kvovru");
  direction = type == kDigitalOutput ? kDigitalOutput : kDigitalInput;
}

iAttribute* tBRXCartridgeDIOChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  // Whoever asks for the type may be about to set it.
  if (id != kChannelType) resolveDirection(status);
  if (status.isFatal() || !parent) return nullptr;
  if (id == kChannelType) return channelType ? channelType : channelType = attributeOf(*parent, kChannelType, status);
  if (id == kPhysicalLines) return &physicalLines;

  // An unsettled direction counts as both, so the filter attributes of inputs and outputs are then
  // all within reach. A filter that the module lacks gives null without an error and is not sought
  // in the parent.
  const bool mayBeInput = direction != kDigitalOutput, mayBeOutput = direction != kDigitalInput;
  if (mayBeInput && (id == kLineFilterEnable || id == kLineFilterInterval)) return module.hasLineFilter ? getAttributePtr(id, status) : nullptr;
  if (mayBeOutput && (id == kModuleLineFilterWidth || id == kModuleFilterEnable || id == kModuleFilterInterval))
    return hasFiltersPerLine() ? getAttributePtr(id, status) : nullptr;
  // This error is also a signal: queryWholeChannel clears it and reports that the attribute exists
  // for each line. For a known input the request goes on to the parent instead.
  if (mayBeOutput && id == kLineTristate) status.setCode(kErrorAttributeIsPerLine, "kvovru");
  return status.isFatal() ? nullptr : parent->queryChannelAttributePtr(id, status);
}

// The analysis sets the module filter of an input as if the user had, while only outputs offer it.
void tBRXCartridgeDIOChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  for (const nKVVIQ200::tAttributeBase* own : std::initializer_list<const nKVVIQ200::tAttributeBase*>{
           &physicalLines, &moduleFilterEnable, &moduleFilterInterval, &filterWidth, &lineFilterEnable, &lineFilterInterval})
    if (!status.isFatal() && (own != &moduleFilterEnable || direction != kDigitalInput)) own->exportUserDesiredValue(writer, status);
  if (!status.isFatal()) parent->exportChannelAttributes(writer, status);

  tVector<tAttribute<u32>*> tristates;
  for (const auto& line : lines) tristates.push_back(&line->tristate);
  tristates.checkAllocation(status);
  if (!status.isFatal()) nKVVIQ200::tMultiAttributePersister<u32>::exportUserDesiredValues(tristates, writer, status);
}

tObject* tBRXCartridgeDIOChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2&) {
  const bool isOffered = isOneOf<iChannelExpertMultiAttributeAccessor, iInputProviderExpert, iOutputProviderExpert>(wanted);
  return isOffered ? this : nullptr;
}

// Analysis

void tBRXCartridgeDIOChannelExpert::analyzeChannel(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  // This query fetches channelType, without which resolveDirection would do nothing.
  queryChannelAttributePtr(kChannelType, status);
  resolveDirection(status);
  if (mayBeBuffered && !mayBeBuffered->isVerified()) checkUsages(status);
  if (hasFiltersPerLine() && !moduleFilterEnable.isVerified())
    moduleFilterEnable.setAndCommit(nKVVIQ200::kStateUser, moduleFilterEnable.getRequestedValue(), status);

  // The parent knows the lines by its own names, so it gets those rather than the user's. The flag
  // makes the expression getters below report a change.
  if (!physicalLines.isVerified()) {
    tVector<tCIWString> parentNames;
    for (const auto& line : lines) parentNames.push_back(line->parentLineName);
    parentNames.checkAllocation(status);
    if (auto* ofParent = needAttribute(*parent, kPhysicalLines, status)) pushValue(*ofParent, parentNames, status);
    haveExpressionsChanged = true;
  }
  // Pushes only tristates changed since collectLineMasks last marked them verified.
  for (const auto& line : lines)
    if (line->parentTristate && !line->tristate.isVerified()) pushValue(*line->parentTristate, line->tristate.getValue(status), status);
}

void tBRXCartridgeDIOChannelExpert::checkUsages(tStatus2& status) {
  // Outputs are checked in any case, inputs only if they may be buffered. The caller must have
  // made sure that mayBeBuffered is not null.
  if (!isOutput() && mayBeBuffered->getValue(status) == 0) return;
  const tUsage needed = isOutput() ? tUsage::kLineOutput : tUsage::kLineInput;
  for (const auto& line : lines)
    if (std::ranges::count(line->record.usages, needed) == 0)
      tError(isOutput() ? kErrorLineIsNoOutput : kErrorLineIsNoInput)
          .value(module.identity->name, kUsageDevice)
          .value(line->lineName, kUsagePhysicalChannel)
          .raise(status);
}

// Compilation

void tBRXCartridgeDIOChannelExpert::collectLineMasks(tLineMasks& masks, bool isOnDemand, const tSerialPlace& serialPlace, tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  const bool usesOnboardMemory = isOutput() && readValue(*parent, kDigitalRegenerateOnboard, status) != 0;
  // A serial channel takes the output path only when it regenerates from onboard memory, a
  // parallel one for any output that is not on demand. Serial expressions are rebuilt on each
  // call, as serialPlace may differ from the last one.
  const bool usesOutputPath = isSerial() ? usesOnboardMemory : isOutput() && !isOnDemand;
  if (!physicalLines.isVerified() || usesOutputPath != usedOutputPath || isSerial())
    rebuildExpressions(usesOutputPath, isOnDemand, serialPlace, status);
  if (status.isFatal()) return;

  // Sets or clears one bit and leaves those of other channels alone, so a line that changed
  // direction keeps no stale bit. A driven output with bit 4 loses it in input, gains it in output
  // and loses it in tristate; an input always has its tristate bit set.
  const auto assign = [](u32& mask, u32 bit, bool isSet) { mask = isSet ? mask | bit : mask & ~bit; };
  for (const auto& line : lines) {
    assign(masks.input, line->getBit(), !isOutput());
    assign(masks.output, line->getBit(), isOutput());
    assign(masks.tristate, line->getBit(), !isOutput() || line->tristate.getValue(status) != 0);
    line->tristate.setVerified(true);
  }
  usedOutputPath = usesOutputPath;
  if (mayBeBuffered) masks.isUnbuffered = mayBeBuffered->getValue(status) == 0;
  attributes.markAllCompiled(status);
}

void tBRXCartridgeDIOChannelExpert::rebuildExpressions(bool usesOutputPath, bool isOnDemand, const tSerialPlace& serialPlace, tStatus2& status) {
  physicalLines.setVerified(false);  // until all of this has succeeded
  if (!isSerial()) describePort(usesOutputPath, status);
  u32 changed = 0;
  // The chassis's expressions become the inner ones of the parallel pair. A serial channel hands
  // them out directly; a parallel one hands out its own, but only where the parent provides for
  // that direction.
  auto* inputs = queryChainToParent<iInputProviderExpert>(parent, status);
  auto* outputs = queryChainToParent<iOutputProviderExpert>(parent, status);
  inputExpression = parallelInput.inner = inputs ? inputs->getInputExpression(changed, status) : nullptr;
  outputExpression = parallelOutput.inner = outputs ? outputs->getScaledOutputExpression(changed, status) : nullptr;

  if (isSerial()) {
    if (outputExpression && !isOnDemand) placeInSerialSample(serialPlace, status);
    return;
  }
  if (inputs) inputExpression = &parallelInput;
  if (outputs) outputExpression = &parallelOutput;
}

// The lines of a clocked output lie in the chassis's own port, where each slot has one byte. All others begin at bit 0 of their port.
void tBRXCartridgeDIOChannelExpert::describePort(bool usesOutputPath, tStatus2& status) {
  const tDigitalRecord* chassis = module.identity->carrier->digital;
  // A chassis port 1 of 32 lines has 4 bytes, so a clocked output in slot 5 lies in byte 5 % 4 =
  // 1. With no such port, the byte is 0.
  const u32 bytesOfChassisPort = chassis && chassis->ports.size() > 1 ? chassis->ports[1].lineCount / kBitsPerByte : 0;
  tBRXCartridgeParallelDIOScaleExpression port;
  if (!lines.empty()) {
    u32 mask = 0;
    for (const auto& line : lines) mask |= line->record.line < kBitsPerByte ? 1u << line->record.line : 0;
    port.ports = {usesOutputPath && bytesOfChassisPort != 0 ? module.identity->slotIndex % bytesOfChassisPort : 0};
    port.masks = {static_cast<u8>(mask)};
    port.shifts = {static_cast<u8>(lines.front()->port.firstLine)};
  }

  // A name for several lines gives them from the highest to the lowest.
  for (const tCIWString& physicalName : physicalLines.getValue(status)) {
    // Bits of a value go on from name to name. After two lines, a name for four has first = 2 and
    // adds 5, 4, 3, 2.
    const auto first = static_cast<u32>(port.lineOffsets.size());
    for (auto count = static_cast<u32>(expandPhysicalChannel(physicalName, status).size()); count > 0; --count)
      port.lineOffsets.push_back(first + count - 1);
  }
  port.checkAllocation(status);
  // Only the part shared by both directions is assigned, so each expression keeps its own inner
  // pointer.
  for (tBRXCartridgeParallelDIOScaleExpression* own :
       std::initializer_list<tBRXCartridgeParallelDIOScaleExpression*>{&parallelInput, &parallelOutput}) {
    *own = port;
    own->checkAllocation(status);
  }
}

// The modules of a clocked output share each sample in the order of their slots, all with the same width.
void tBRXCartridgeDIOChannelExpert::placeInSerialSample(const tSerialPlace& place, tStatus2& status) {
  auto* specification = objectCast<tOutputDigitalDataSpecification>(outputExpression, status);
  if (!specification || specification->getPortByteOffsetVtr().empty()) return;
  tVector<u32> bytes = specification->getPortByteOffsetVtr(), bits = specification->getLineBitOffsetVtr();
  checkAllocations(status, bytes, bits);
  if (status.isFatal()) return;

  // Bit offsets count from the start of the sample, so the old start is taken off and the new one
  // added. With index 2 and a bitCount of 16, bytes {1, 2} become {4, 5}, and bit 8 becomes 8 + 32
  // - 8 = 32, the start of byte 4. For index 0 the difference wraps around as unsigned, and the
  // sum still comes out right.
  const u32 oldFirstBit = kBitsPerByte * bytes.front();
  std::iota(bytes.begin(), bytes.end(), place.bitCount / kBitsPerByte * place.index);
  for (u32& bit : bits) bit += place.index * place.bitCount - oldFirstBit;
  specification->setPortByteOffsetVtr(bytes, status);
  specification->setLineBitOffsetVtr(bits, status);
}

iInputExpression* tBRXCartridgeDIOChannelExpert::getInputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // Here changed is only ever raised, never reset to 0, so a caller can gather the answers of
  // several channels in one variable.
  if (haveExpressionsChanged) changed = 1;
  return inputExpression;
}

iOutputExpression* tBRXCartridgeDIOChannelExpert::getScaledOutputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (haveExpressionsChanged) changed = 1;
  return outputExpression;
}
}

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeDIOChannelExpert);

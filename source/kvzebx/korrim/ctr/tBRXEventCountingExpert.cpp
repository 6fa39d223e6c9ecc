/*
 * Sets up a counter that counts edges. initialize registers the attributes and gives them
 * defaults; buildMeasurementSettings turns their values into one counter record, with the builder
 * looking up each terminal. The inputs for direction, reset and gate are translated when they are
 * in use, and each is then compared with the counted input, whose line they may not share.
 */
#include "tBRXEventCountingExpert.h"
#include "attributeHashes.h"
#include "tDefault.h"

namespace nKVOVX100 {
void tBRXEventCountingExpert::initialize(tStatus2& status) {
  attributes.initialize(context.task, kBRXEventCountingExpertAttributeHash, status);
  for (tCounterInput* input : {&counted, &directionInput, &reset, &gate}) input->addTo(attributes, status);
  attributes.add(std::tie(edge, resetEdge, direction, gateLevel, initialCount, resetEnable, resetValue, gateEnable), status);
  applyDefaults(*context.module.product, &tAttributeDefaults::eventCounting, attributes, status);
  setDefaultTerminal(counted, kFirstInputs, status);
  setDefaultTerminal(reset, kSecondInputs, status);
  setDefaultTerminal(directionInput, kThirdInputs, status);
}

void tBRXEventCountingExpert::buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming&,
                                                       tStatus2& status) {
  record.mode = kModeCountEdges;
  builder.setInput(record.first, counted, status);
  record.first.isInverted = edge.getValue(status) == kFalling;
  record.initialCount = initialCount.getValue(status);

  // An input that isn't in use may name any terminal.
  record.countDirection = direction.getValue(status) == kCountDown;
  // With kCountByTerminal, countDirection stays false and the second input is set up as the source
  // of the direction.
  record.directionFromSecond = direction.getValue(status) == kCountByTerminal;
  if (record.directionFromSecond) builder.setInput(record.second, directionInput, status);

  record.isResetEnabled = resetEnable.getValue(status);
  if (record.isResetEnabled) {
    builder.setResetInput(record, reset, status);
    record.resetEdge = resetEdge.getValue(status) == kFalling;
    record.resetValue = resetValue.getValue(status);
  }

  record.isGateEnabled = gateEnable.getValue(status);
  if (record.isGateEnabled) {
    builder.setInput(record.third, gate, status);
    record.third.isInverted = gateLevel.getValue(status) == kLow;
  }

  // Compared after translation, because two spellings of one terminal, such as in other letter
  // case, give the same line number.
  const i32 line = record.first.line;
  if (record.directionFromSecond && record.second.line == line) refuseSharedLine(directionInput, counted, status);
  // The builder stores PFI3 as kResetByFirstLine + 3, so the subtraction gives back 3 to compare
  // with the counted line.
  if (record.isResetEnabled && record.resetSelect - kResetByFirstLine == line) refuseSharedLine(reset, counted, status);
  if (record.isGateEnabled && record.third.line == line) refuseSharedLine(gate, counted, status);
}
}

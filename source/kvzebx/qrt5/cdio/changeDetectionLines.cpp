// How the device expert of lines finds those that the user's two lists of change detection name.
#include "errorCodes.h"
#include "kvzodcf/tZODConfiguration.h"
#include "numbers.h"
#include "slotTerminals.h"
#include "tQRT5CDIODeviceExpert.h"

namespace nKVOVX100 {
using nKVZODCF100::tPhysicalChannelRecord;

namespace {
constexpr i32 kErrorNoLinesToWatch = -200751;

}

void tQRT5CDIODeviceExpert::selectChangeDetectionLines(tStatus2& status) {
  // The nodes keep their marks from one call to the next, and `selectLines` only sets them.
  // Without this, a line that the user has since taken off a list would stay selected.
  for (const auto& [portNumber, port] : lineTree->getSubdevices())
    for (const auto& [number, line] : port->getLines())
      if (tCDIOLineNode* own = castToCDIOLineNode(line.get(), status)) own->firstSetSelected = own->secondSetSelected = false;
  if (status.isFatal()) return;
  node->readsBack = inputTiming.readsBack.getValue(status) != 0;
  node->samplesPerChannel = inputTiming.samplesPerChannel.getValue(status);

  const tVector<tCIWString>&first = inputTiming.firstLines.getValue(status), &second = inputTiming.secondLines.getValue(status);
  // One list may well name nothing; only when both do is there nothing to detect.
  if (namesNothing(first) && namesNothing(second))
    refuse(kErrorNoLinesToWatch)
        .value(getDevice().device, kUsageDevice)
        .attribute(inputTiming.timingType)
        .property(kChangeDetectionLines1, kUsageChangeDetectionProperty)
        .property(kChangeDetectionLines2, kUsageChangeDetectionProperty)
        .raise(status);
  // The same method serves both lists: the pointer to member says which mark to set in a line of
  // the task, the vector takes the lines outside it.
  selectLines(first, &tCDIOLineNode::firstSetSelected, node->firstSetMasks, status);
  selectLines(second, &tCDIOLineNode::secondSetSelected, node->secondSetMasks, status);
}

// A line of the task is marked in its node, any other in the masks.
void tQRT5CDIODeviceExpert::selectLines(const tVector<tCIWString>& names, bool tCDIOLineNode::*isSelected, tVector<u32>& outsideTask,
                                        tStatus2& status) {
  if (status.isFatal()) return;
  IkojStorageEZPtr storage;
  refuse(statusFromResult(storageObject->getStorage(storage))).raise(status);
  nKVZODCF100::tZODConfiguration configuration;
  configuration.initialize2(storage, status);
  // The loop below only adds bits, so the masks of an earlier call have to go first.
  outsideTask = tVector<u32>();

  for (const tCIWString& name : names) {
    // Blank entries are allowed and stand for no line.
    if (name.empty()) continue;
    // One name can stand for several lines. After an error the result is empty, so the remaining
    // names pass through without effect.
    for (const tCIWString& lineName : findOwnLines(configuration.getDeviceConfiguration(), name, status)) {
      u32 port = 0, number = 0;
      if (!device->findPhysicalChannelByName(lineName, port, number, status))
        return refuse(kErrorLineCannotDetectChanges).value(getDevice().device, kUsageDevice).value(lineName, kUsageLineName).raise(status);
      if (nKVJWX100::tLineNode* inTask = lineTree->find(port, number)) {
        if (tCDIOLineNode* line = castToCDIOLineNode(inTask, status)) line->*isSelected = true;
        continue;
      }
      if (outsideTask.size() <= port) outsideTask.resize(port + 1);
      // Has to precede the write, which would otherwise go past the end after a failed resize.
      if (outsideTask.allocationFailed()) return refuse(kStatusNoMemory).raise(status);
      outsideTask[port] |= bitOf(number);
    }
  }
}

// The names that this device has for what the user named. Lines of a module are lines of its chassis too.
tVector<tCIWString> tQRT5CDIODeviceExpert::findOwnLines(const nKVZODCF100::tDeviceConfiguration& devices, const tCIWString& name,
                                                        tStatus2& status) const {
  if (status.isFatal()) return {};
  tCIWString deviceName, channelNames;
  nKVJWX100::parseFullyQualifiedPhysicalChannel(name, deviceName, channelNames, status);
  const tGUID named = devices.getDeviceGuidByDeviceIdentifier(deviceName, status);
  // The status is cleared first, so that this error takes the place of the one from the look-up.
  if (status == kErrorUnknownDevice) refuse(kErrorNoLinesToWatch).raise(status.clear());

  tVector<tPhysicalChannelRecord> components, records;
  devices.getComponentList(named, channelNames, components, status);
  for (const tPhysicalChannelRecord& component : components) devices.getChannelRecords(component, records, status);
  tVector<tCIWString> lines;
  for (const tPhysicalChannelRecord& record : records) {
    record.channelNames.checkAllocation(status);
    // What the user named may bring records of several devices, the module and its chassis for
    // example; only the names under this device can be found in its line tree.
    if (record.device == getDevice().device) lines.insert(lines.end(), record.channelNames.begin(), record.channelNames.end());
  }
  lines.checkAllocation(status);
  // Nothing left means that the name is known but its lines belong to another device.
  if (lines.empty()) refuse(kErrorChannelOfOtherDevice).value(getDevice().device, kUsageDevice).value(name, kUsageLineName).raise(status);
  return status.isFatal() ? tVector<tCIWString>() : std::move(lines);
}
}

#include <algorithm>
#include "kvjwx/tDigDeviceCapabilities.h"
#include "kvrvta/enumerations.h"
#include "kvzodcf/tZODConfiguration.h"

namespace nKVJWX100 {
using nKVJOXT100::tStatus2;

namespace {
constexpr char kComponent[] = "kvjwxu";
constexpr i32 kUsagesPerDirection = 100000000;  // a usage type has the channel's direction in front

bool canBeRead(const nKVZODCF100::tPhysicalChannelInfo& line) {
  return std::ranges::any_of(line.getUsageTypes(), [](i32 usage) { return usage % kUsagesPerDirection == nKVRVTA100::kLineInput; });
}
}

void tDigDeviceCapabilities::initialize(IkojObjectEZPtr object, tStatus2& status) {
  if (!object) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  IkojStorageEZPtr storage;
  status.setCode(statusFromResult(object->getGUID(device)), kComponent);
  status.setCode(statusFromResult(object->getStorage(storage)), kComponent);
  nKVZODCF100::tZODConfiguration configuration;
  configuration.initialize2(storage, status);
  deviceName = configuration.getDeviceConfiguration().getDeviceIdentifier(device, status);
  tVector<nKVZODCF100::tPhysicalChannelInfo> channels;
  configuration.getDeviceConfiguration().getPhysicalChannels(device, channels, status);

  for (const nKVZODCF100::tPhysicalChannelInfo& line : channels) {
    tSubdeviceCaps* port = line.isLine ? needSubdevice(line.firstPortValue, status) : nullptr;
    if (!port) continue;
    const bool isOutputOnlySoFar = port->lineCount == 0 || port->direction == tSubdeviceCaps::kOutputOnly;
    port->direction = isOutputOnlySoFar && !canBeRead(line) ? tSubdeviceCaps::kOutputOnly : tSubdeviceCaps::kBothDirections;
    port->lineCount = std::max(port->lineCount, line.secondPortValue + 1);
    tryAllocating(status, [&] {
      const auto entry = lines.try_emplace(line.getName(), line.firstPortValue, line.secondPortValue).first;
      entry->first.checkAllocation(status);
    });
  }
}

tSubdeviceCaps* tDigDeviceCapabilities::needSubdevice(u32 number, tStatus2& status) {
  while (!status.isFatal() && subdevices.size() <= number) {
    subdevices.push_back({.subdeviceNumber = static_cast<u32>(subdevices.size())});
    subdevices.checkAllocation(status);
  }
  return status.isFatal() ? nullptr : &subdevices[number];
}

const tSubdeviceCaps* tDigDeviceCapabilities::findSubdeviceCapsByNumber(u32 subdevice, tStatus2& status) const {
  return !status.isFatal() && subdevice < subdevices.size() ? &subdevices[subdevice] : nullptr;
}

bool tDigDeviceCapabilities::findPhysicalChannelByName(const tCIWString& name, u32& subdevice, u32& line, tStatus2& status) const {
  name.checkAllocation(status);
  const auto found = lines.find(name);
  if (status.isFatal() || found == lines.end()) return false;
  std::tie(subdevice, line) = found->second;
  return true;
}

void parseFullyQualifiedPhysicalChannel(const tCIWString& name, tCIWString& device, tCIWString& channels, tStatus2& status) {
  if (status.isFatal()) return;
  const std::u16string_view text = name.view().substr(name.view().starts_with(u'/') ? 1 : 0);
  const std::size_t slash = text.find(u'/');
  device = tCIWString(text.substr(0, slash == text.npos ? 0 : slash));
  channels = tCIWString(slash == text.npos ? text : text.substr(slash + 1));
  checkAllocations(status, name, device, channels);
}
}

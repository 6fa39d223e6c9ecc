/*
 * Answers questions about a device's digital lines from the records of its product and its
 * carrier, and from the host's configuration where a port is concerned. The table at the end pairs
 * each attribute with a function; most of these exist once as a template, and kDirections supplies
 * what differs between input and output. Lines are found by name and checked for their usage
 * before their clock is considered. An answer that does not apply comes back as an empty optional,
 * as false, or as kErrorDeviceAttributeNotAnswered in the status.
 */
#include "attributeAnswers.h"
#include "errorCodes.h"
#include "tHardwareConfigurationScope.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
namespace {
using tDevice = tReflectedDevice;
enum tDirection { kInput, kOutput };
struct tDirectionTraits {
  tUsage usage;
  i32 hostUsageType;
  tTriggerSupport tDigitalRecord::*triggers;
  f64 tDigitalRecord::*maximumRate;
};
// tDirection indexes these rows, so they must keep the order of its enumerators. The host's usage
// type is a multiple of 100,000,000 plus the usage: 1,200,000,000 + kLineInput for the first row,
// which still fits an i32 (at most 2,147,483,647).
constexpr tDirectionTraits kDirections[] = {
    {tUsage::kLineInput, 12 * 100000000 + kLineInput, &tDigitalRecord::inputTriggers, &tDigitalRecord::maximumInputRate},
    {tUsage::kLineOutput, 13 * 100000000 + kLineOutput, &tDigitalRecord::outputTriggers, &tDigitalRecord::maximumOutputRate}};

// Whether lines can follow a sample clock. Those of a module do so through the chassis, by the port of its slot.
bool isPortClocked(const tProductDescriptor& product, u32 port) {
  // A product without digital record, or a port beyond its list, counts as not clocked and is no
  // error.
  return product.digital && port < product.digital->ports.size() && product.digital->ports[port].isClocked;
}
bool isLineClocked(const tDevice& device, const tChannelRecord& line) {
  if (device.product->chassis) return isPortClocked(*device.product, line.port);
  // For a module the port in its own line record plays no part. Its slot index picks a slot of the
  // carrier, and that slot's port number is looked up in the carrier's digital record; an index
  // past the last slot gives false.
  const auto slots = device.carrier->chassis->slots;
  return device.slotIndex < slots.size() && isPortClocked(*device.carrier, slots[device.slotIndex].portNumber);
}

const tChannelRecord* needLine(const tDevice& device, tUsage usage, const tCIWString& name, tStatus2& status) {
  const tChannelRecord* line = needChannel(device, {&tChannelTable::lines}, name, status);
  // A line that exists but serves the other direction is refused like an attribute that does not
  // apply. Callers get a line only together with a status that is not fatal.
  if (line && !hasUsage({line, 1}, usage)) status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  return status.isFatal() ? nullptr : line;
}
// By the name of a line, or that of a whole port where only the host knows its lines.
const tChannelRecord* needLineOrPort(const tDevice& device, tUsage usage, const tCIWString& name, tStatus2& status) {
  // The first lookup has its own status, because its failure does not count if the name turns out
  // to be a port.
  tStatus2 own;
  if (const tChannelRecord* line = needLine(device, usage, name, own); line || !device.product->chassis || status.isFatal()) {
    status.merge(own);
    return line;
  }
  tStatus2 ofPort;
  tVector<tCIWString> lines;
  tHardwareConfigurationScope(device.hostName, ofPort)->getDeviceConfiguration().expandPortPhysicalChannel(device.device, name, lines, ofPort);
  // A name that expands to fewer than two lines is not taken for a port. The first line then
  // stands for the whole port, in usage as in clock.
  const tChannelRecord* first = lines.size() > 1 ? needLine(device, usage, lines.front(), ofPort) : nullptr;
  // If the port leads nowhere either, the caller hears why the name was no line; what went wrong
  // in expanding it stays in `ofPort`.
  if (!first) status.merge(own);
  return first;
}
template <tDirection tOf>
bool isClocked(const tDevice& device, const tCIWString& name, tStatus2& status) {
  const tChannelRecord* line = needLineOrPort(device, kDirections[tOf].usage, name, status);
  return line && isLineClocked(device, *line);
}
bool hasClockedLines(const tDevice& device, tUsage usage, tStatus2& status) {
  const tChannelRecords lines = listChannels(device, &tChannelTable::lines);
  // No line of this usage at all is an error, while lines that merely lack a clock give plain
  // false.
  if (!hasUsage(lines, usage)) status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  return std::ranges::any_of(lines, [&](const tChannelRecord& line) { return hasUsage({&line, 1}, usage) && isLineClocked(device, line); });
}

template <tDirection tOf>
std::optional<tVector<i32>> listLineTriggers(const tDevice& device, const tCIWString&, tStatus2& status) {
  const auto triggers = fieldOf(device.carrier->digital, kDirections[tOf].triggers);
  // The triggers are tested first, so a carrier that records none gives an empty answer without an
  // error from the search for lines.
  return triggers && hasClockedLines(device, kDirections[tOf].usage, status) ? std::optional(listTriggers(*triggers)) : std::nullopt;
}
template <tDirection tOf>
std::optional<f64> findMaximumRate(const tDevice& device, const tCIWString&, tStatus2& status) {  // Hz, of module and chassis together
  const tDigitalRecord *own = device.product->digital, *chassis = device.carrier->digital;
  if (!chassis || !hasClockedLines(device, kDirections[tOf].usage, status)) return {};
  const f64 rate = own->*kDirections[tOf].maximumRate, chassisRate = chassis->*kDirections[tOf].maximumRate;
  // A negative rate sets no limit of its own: -1 with a chassis rate of 10e6 gives 10e6, and 1e6
  // with -1 gives 1e6. With 1e6 and 10e6 the slower side decides, 1e6. A product without ports
  // takes the chassis rate as it is, even a negative one.
  return own->ports.empty() || rate < 0 ? chassisRate : chassisRate < 0 ? rate : std::min(rate, chassisRate);
}
template <tDirection tOf>
std::optional<tVector<i32>> listLineSampleModes(const tDevice& device, const tCIWString& name, tStatus2& status) {
  return isClocked<tOf>(device, name, status) ? std::optional(listSampleModes(device.product->digital->supportsSinglePoint)) : std::nullopt;
}
template <tDirection tOf>
bool hasSinglePoint(const tDevice& device, const tCIWString& name, tStatus2& status) {
  return isClocked<tOf>(device, name, status) && device.product->digital->supportsSinglePoint;
}

template <tDirection tOf>
u32 countLines(const tDevice& device, const tCIWString& port, tStatus2& status) {  // of a port with several
  // Errors of the host stay in here; a caller sees them as an attribute that is not answered.
  tStatus2 own;
  tVector<tCIWString> ports;
  u32 count = 0;
  {
    tHardwareConfigurationScope configuration(device.hostName, own);
    const auto& devices = configuration->getDeviceConfiguration();
    count = devices.getNumLinesInPort(device.device, port, own);
    devices.getFilteredDevicePhysicalChannelsFromUsageType(device.device, kDirections[tOf].hostUsageType, ports, own);
  }
  // The host lists ports with the device in front, so "port0" of "Mod1" is sought as "Mod1/port0".
  // With 8 lines and a match the answer is 8; a port of one line, or of the other direction, gets
  // the error.
  if (count >= 2 && std::ranges::count(ports, tCIWString(device.name + u"/" + port)) > 0) return count;
  status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  return 0;
}

bool hasClockedTiming(const tDevice& device, const tCIWString& name, tStatus2& status) {
  // A product with a chassis record answers for itself as a whole, without looking at the name.
  if (device.product->chassis) return !device.product->isOnDemandOnly;
  const auto ports = device.product->digital->ports;
  // The name must be that of an input line, otherwise the status carries an error. The first port
  // tells whether the module is serial; one without ports passes as not serial.
  return isClocked<kInput>(device, name, status) && (ports.empty() || ports.front().kind != tPortKind::kSerial);
}

template <class T, T tTypicalRates::tLines::*tField>
std::optional<T> findTypical(const tDevice& device) {
  // Two steps down the record: where the product has no typical rates, a null pointer goes on to
  // the second fieldOf, so both gaps are dealt with in one place.
  return fieldOf(fieldOf(device.product->typicalRates, &tTypicalRates::lines).value_or(nullptr), tField);
}

constexpr tAttributeAnswer kAnswers[] = {{kDevice9033, by<findTypical<u32, &tTypicalRates::tLines::inputValue>>},
                                         {kDevice9034, by<findTypical<u32, &tTypicalRates::tLines::outputValue>>},
                                         {kDevice9050, by<findTypical<u32, &tTypicalRates::tLines::clockValue>>},
                                         {kDeviceTypicalLineInputRate, by<findTypical<f64, &tTypicalRates::tLines::input>>},
                                         {kDeviceTypicalLineOutputRate, by<findTypical<f64, &tTypicalRates::tLines::output>>},
                                         {kDeviceLineInputTriggers, by<listLineTriggers<kInput>>},
                                         {kDeviceLineOutputTriggers, by<listLineTriggers<kOutput>>},
                                         {kDeviceLineInputMaximumRate, by<findMaximumRate<kInput>>},
                                         {kDeviceLineOutputMaximumRate, by<findMaximumRate<kOutput>>},
                                         {kDeviceLineInputCount, by<countLines<kInput>>},
                                         {kDeviceLineOutputCount, by<countLines<kOutput>>},
                                         {kDeviceLineInputClocked, by<isClocked<kInput>>},
                                         {kDeviceLineOutputClocked, by<isClocked<kOutput>>},
                                         {kDeviceLinesHaveClockedTiming, by<hasClockedTiming>},
                                         {kDeviceLineInputSampleModes, by<listLineSampleModes<kInput>>},
                                         {kDeviceLineOutputSampleModes, by<listLineSampleModes<kOutput>>},
                                         {kDeviceLineInputHasSinglePoint, by<hasSinglePoint<kInput>>},
                                         {kDeviceLineOutputHasSinglePoint, by<hasSinglePoint<kOutput>>}};
}

// constinit sets the span before any dynamic initialization, so initializers of other static
// objects can already read the table.
constinit const std::span<const tAttributeAnswer> kDigitalAnswers{kAnswers};
}

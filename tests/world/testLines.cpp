// Digital lines of the test products: their channels, records and defaults.
#include "testLines.h"

#include <deque>
#include "testKinds.h"

namespace nHostTest {
namespace {
// Builds the digital side of the test products: line channels, port records and tables of default
// attribute values. A tLines object owns the names, channels and ports of one product. Its add
// functions fill it, and give() comes last, after which the tProductVariant points into that
// object. addLinesToChassis and addLinesToModule extend a variant handed to them, while
// tLineProducts::get makes four variants out of the test chassis and the test module. Channels
// carry a port number but the port records here carry none, so the order of the addPort calls has
// to match those numbers.
constexpr char kChassisLine[] = "nKVOVX100::tTessikChassisCDIODeviceExpert", kModuleLine[] = "nKVOVX100::tBRXCartridgeDIODeviceExpert";
constexpr char kDeviceLine[] = "nKVOVX100::tQRT5CDIODeviceExpert";
constexpr tUsage kLineUsages[] = {tUsage::kLineInput, tUsage::kLineOutput};

struct tLines {  // what the records of one product point to
  // The number in `port` is stored in the channels and need not agree with the name:
  // "_slot1/port0" can be port 2.
  void addLines(const tWString& portName, u32 port, u32 count, const char* expert) {
    for (u32 line = 0; line < count; ++line) {
      // The channel record keeps a bare pointer to the text, so the string goes into `names`
      // first.
      const char16_t* name = names.emplace_back(portName + formatWide("/line%u", line)).c_str();
      channels.push_back({.name = name, .kind = tChannelKind::kLine, .usages = kLineUsages, .expert = expert, .port = port, .line = line});
    }
  }
  // Call this once and before addLines: the loop takes the names of whatever channels exist by
  // then, and lineNames refers to firstPortNames, which must not grow afterwards.
  void addFirstPort(u32 count, const char* expert) {  // its lines, and "port0" for all of them
    addLines(u"port0", 0, count, expert);
    for (const tChannelRecord& line : channels) firstPortNames.push_back(line.name);
    // Added after the loop, or the port's own name would land among its lines. A count of 4 makes
    // five channels.
    channels.push_back(
        {.name = u"port0", .kind = tChannelKind::kLine, .usages = kLineUsages, .expert = expert, .lineCount = count, .lineNames = firstPortNames});
  }
  // The position in `ports` serves as the port's number, so the first call describes port 0. The
  // width is at least 8: 4 lines give 8, and 32 lines give 32.
  void addPort(tPortKind kind, u32 lineCount) {
    ports.push_back({.supervisor = "nKVOVR100::tTestPortSupervisor",
                     .kind = kind,
                     .lineCount = lineCount,
                     .width = std::max(lineCount, 8u),
                     .isClocked = true,
                     .isAccessible = true,
                     .driveKind = 3});
  }
  // Call this last: a vector that grows later may move its elements away from where the variant
  // looks for them. The record may be a temporary, so it is copied before its address is handed
  // out.
  void give(tProductVariant& variant, const tDigitalRecord& record) {
    digital = record;
    digital.ports = ports;
    variant.channels.lines = channels;
    variant.product.digital = &digital;
  }

  // The objects live until the program ends, because variants keep pointers into them. A deque
  // leaves its elements in place when it grows at the end; in a vector they could move, and
  // &digital would dangle.
  static tLines& make() {
    static std::deque<tLines> all;
    return all.emplace_back();
  }

  // A deque here too: a short string may hold its text inside the string object, so moving it
  // would invalidate the pointer from c_str().
  std::deque<tWString> names;
  std::vector<const char16_t*> firstPortNames;
  std::vector<tChannelRecord> channels;
  std::vector<tPortRecord> ports;
  tDigitalRecord digital;
};

constexpr tLineFilterRecord kLineFilter{.kind = 1, .isPerLine = true};
// Leaves out the ports, which give() fills in for the product at hand. The chassis and both
// devices with a port use this record.
constexpr tDigitalRecord kChassisDigital{.maximumInputRate = 10e6,
                                         .maximumOutputRate = 10e6,
                                         .maximumExternalRate = 20e6,
                                         .inputTriggers = {true, true, true},
                                         .outputTriggers = {.start = true, .pause = true},
                                         .inputBufferSize = 2047,
                                         .outputBufferSize = 2047,
                                         .sampleWidth = 4,
                                         .inputTransferSupervisor = "nKVOVR100::tTestLineInputSupervisor",
                                         .outputTransferSupervisor = "nKVOVR100::tTestLineOutputSupervisor"};

// Defaults. Experts skip what they lack; an attribute without a row stays as it was constructed.
constexpr const auto& kFlags = kOneOf<0u, 1>;
// One array for each filter, picked by its attribute keys, so that a timing table can take in the
// five rows as one.
template <tFilterKeys tKeys>
constexpr tDefault kFilter[] = {{tKeys.enable}, {tKeys.secondEnable}, {tKeys.minimumPulseWidth}, {tKeys.timebaseSource}, {tKeys.timebaseRate}};
// A row holds an attribute, its default and the values it may take, or takes in a whole table. The
// clock defaults agree: 80e6 / 80000 = 1000 samples per second. Timing type and clock source are
// left to the input and output tables, where they differ.
constexpr tDefault kTiming[] = {{kSampleRate, 1000.0, kBetween<kSmallest, 80e6>},
                                {kMaximumSampleRate, 80e6},
                                {kSampleTimebaseRate, 80e6, kBetween<kSmallest, 80e6>},
                                {kSampleTimebaseDivisor, 80000, kBetween<1u, kAllOnes>},
                                {kSampleMode, kContinuous, kOneOf<kFinite, kContinuous, kSinglePoint>},
                                {kSamplesPerChannel, 1000},
                                {kSampleClockEdge, kRising, kEdges},
                                {kSampleClockExports},
                                {kFilter<kSampleClockFilter>},
                                {kSampleTimebaseSource, u"80MHzTimebase"},
                                {kSampleTimebaseEdge, kRising, kEdges},
                                {kStartDelay, 4.0},
                                {kStartDelayUnits, kTicks, kOneOf<kTicks, kSeconds, kSamplePeriods>},
                                {kStartTriggerType, kNone, kOneOf<kNone, kDigitalEdge, kTime>},
                                {kStartTriggerSource, u"PFI0"},
                                {kStartTriggerEdge, kRising, kEdges},
                                {kFilter<kStartTriggerFilter>},
                                {kRetriggerable, 0, kFlags},
                                {kPauseTriggerType, kNone, kOneOf<kNone, kDigitalLevel>},
                                {kPauseTriggerSource, u"PFI1"},
                                {kPauseTriggerLevel, kHigh, kOneOf<kHigh, kLow>},
                                {kFilter<kPauseTriggerFilter>},
                                {kWatchdogInteraction, 1},
                                {kSynchronizationRows}};
// Adds what output lacks: change detection as a third timing type, and the reference trigger with
// its pretrigger samples.
constexpr tDefault kInputTiming[] = {{kTiming},
                                     {kSampleTimingType, kOnDemand, kOneOf<kOnDemand, kSampleClock, kChangeDetection>},
                                     {kSampleClockSource, u"di/SampleClockTimebase"},
                                     {kInputTransferBlockSize},
                                     {kReferenceTriggerType, kNone, kOneOf<kNone, kDigitalEdge>},
                                     {kReferenceTriggerSource, u"PFI1"},
                                     {kReferenceTriggerEdge, kRising, kEdges},
                                     {kFilter<kReferenceTriggerFilter>},
                                     {kPretriggerSamples, 2},
                                     {kChangeDetectionLines1},
                                     {kChangeDetectionLines2},
                                     {kChangeDetectionOverflow},
                                     {kReadBack, 1, kFlags},
                                     {kSignalKind, kSampleClockSignal},
                                     {kSignalID, kAllOnes}};
constexpr tDefault kOutputTiming[] = {{kTiming},
                                      {kSampleTimingType, kOnDemand, kOneOf<kOnDemand, kSampleClock>},
                                      {kSampleClockSource, u"do/SampleClockTimebase"},
                                      {kOutputTransferBlockSize},
                                      {kDefaultRateAllowed}};

// Input may wait for an interrupt; the output row does not accept that mode.
constexpr tDefault kDevice[] = {{kInputBufferSize},
                                {kOutputBufferSize},
                                {kInputOnboardBufferSize, 2047},
                                {kOutputOnboardBufferSize, 2047},
                                {kOverwriteMode, kDoNotOverwrite, kOneOf<kOverwrite, kDoNotOverwrite>},
                                {kRegenerationMode, kRegenerate, kOneOf<kRegenerate, kDoNotRegenerate>},
                                {kInputWaitMode, kWaitByPolling, kOneOf<kWaitForInterrupt, kWaitByPolling, kWaitByYielding, kWaitWithTime>},
                                {kOutputWaitMode, kWaitByPolling, kOneOf<kWaitByPolling, kWaitByYielding, kWaitWithTime>},
                                {kInputWaitTime, 0.001, kWaitTimes},
                                {kOutputWaitTime, 0.001, kWaitTimes},
                                {kLargestLineCount}};
constexpr tDefault kChassisDevice[] = {{kInputSyncLost.status}, {kOutputSyncLost.status}, {kOutputStatus10728.status}, {kModuleStatus}};
constexpr tDefault kChassisChannel[] = {
    {kDigitalInputTransferMechanism, kDMA},   {kDigitalOutputTransferMechanism, kDMA}, {kDigitalInputTransferCondition, 10241},
    {kDigitalOutputTransferCondition, 10242}, {kDigitalInputBulkTransferSize, 32768},  {kDigitalOutputBulkTransferSize, 32768},
    {kDigitalInputBulkTransferCount},         {kDigitalOutputBulkTransferCount},       {kDigitalRegenerateOnboard, 0, kFlags}};

constexpr tDefault kModuleDevice[] = {{kLineRequestID, kAllOnes}, {kSlotNumber}, {kModuleStatus}};
constexpr tDefault kModuleChannel[] = {{kModuleLineFilterWidth, 0.0, kAnyNumber},
                                       {kModuleFilterEnable, 0, kFlags},
                                       {kModuleFilterInterval, 0.0, kAnyNumber}};

// Gives the module a single port, number 0. The filter may be null; otherwise it must outlive the
// module, since the record keeps the pointer.
void addModulePort(tProductVariant& module, tPortKind kind, u32 lineCount, const tLineFilterRecord* filter) {
  tLines& lines = tLines::make();
  lines.addFirstPort(lineCount, kModuleLine);
  lines.addPort(kind, lineCount);
  lines.give(module, {.filter = filter, .maximumInputRate = 1e6, .maximumOutputRate = 1e6});
  module.defaults.deviceDIO = kModuleDevice;
  module.defaults.channelDIO = kModuleChannel;
}

struct tVariantOf : tProductVariant {
  tVariantOf(u32 testProduct, u32 productNumber, const char* name)
      : tProductVariant(tTestProducts::get(testProduct).product, tTestProducts::get(testProduct).defaults, productNumber, name) {}
};

struct tLineModule : tVariantOf {
  tLineModule(u32 productNumber, const char* name, tPortKind kind) : tVariantOf(tTestProducts::kModule, productNumber, name) {
    constexpr u32 kFamilyWithLineFilters = 2;
    product.analogOutput = nullptr;
    product.counters = nullptr;
    // Drops the channels that came with the test module, except for the registrar. This must
    // precede addModulePort, which sets channels.lines.
    channels = {.routableRegistrar = channels.routableRegistrar};
    const bool isSerial = kind == tPortKind::kSerial;
    // A parallel module gets this family number and, below, no filter record. A serial one keeps
    // the test module's family and gets kLineFilter.
    if (!isSerial) processor.family = kFamilyWithLineFilters;
    processor.lineFilter = "nKVOVR100::tTestLineFilterSupervisor";
    addModulePort(*this, kind, isSerial ? 32 : 8, isSerial ? &kLineFilter : nullptr);
  }
};

// Points to its own transfer member, so an object has to stay where it was constructed. A copy
// would still point into the first object.
struct tDeviceWithPort : tVariantOf {
  tDeviceWithPort(u32 productNumber, const char* name, tConnection connection) : tVariantOf(tTestProducts::kChassis, productNumber, name) {
    // Copied so that changing the connection leaves the test chassis's record alone. The pointer
    // must not be null.
    transfer = *product.transfer;
    transfer.connection = connection;
    product.transfer = &transfer;
    tLines& lines = tLines::make();
    lines.addFirstPort(32, kDeviceLine);
    lines.addPort(tPortKind::kParallel, 32);
    lines.give(*this, kChassisDigital);
  }
  tTransferRecord transfer;
};
}

// Each segment has two ports of its own. Behind them come a port for each slot's parallel module, then one for each slot's serial module.
void addLinesToChassis(tProductVariant& chassis) {
  // Also stores the result in the chassis. With one segment and four slots it is 2: parallel
  // modules get ports 2 to 5, and serial ones 6 to 9.
  const u32 slotCount = chassis.chassis.slotCount, first = chassis.chassis.firstModulePort = 2 * chassis.chassis.segmentCount;
  tLines& lines = tLines::make();
  // Four lines of port 0 get channels, although its port record below has 32.
  lines.addFirstPort(4, kChassisLine);
  for (u32 port = 0; port < first; ++port) lines.addPort(tPortKind::kChassis, 32);
  for (u32 slot = 0; slot < slotCount; ++slot) {
    lines.addPort(tPortKind::kSlot, 8);
    // Names count slots from one. Slot 3 has index 2, so "_slot3/port0" is port 2 + 2 = 4.
    lines.addLines(formatWide("_slot%u/port0", slot + 1), first + slot, 8, kChassisLine);
  }
  // A loop of its own, because the serial ports follow the last parallel one. Slot 3 of four gets
  // port 2 + 4 + 2 = 8.
  for (u32 slot = 0; slot < slotCount; ++slot) {
    lines.addPort(tPortKind::kSerial, 32);
    lines.addLines(formatWide("_slot%u/port1", slot + 1), first + slotCount + slot, 32, kChassisLine);
  }
  lines.give(chassis, kChassisDigital);

  chassis.chassis.minimumLineFilter = 8;
  chassis.defaults.deviceCDIO = kDevice;
  chassis.defaults.deviceDIO = kChassisDevice;
  chassis.defaults.inputTimingCDIO = kInputTiming;
  chassis.defaults.outputTimingCDIO = kOutputTiming;
  chassis.defaults.channelCDIO = kChassisChannel;
}

void addLinesToModule(tProductVariant& module) { addModulePort(module, tPortKind::kParallel, 4, &kLineFilter); }

// The first call builds all four variants, whichever is asked for, and the references stay valid
// until the program ends. A number other than the first three gives the bus device.
const tProductVariant& tLineProducts::get(u32 productNumber) {
  static const tLineModule parallel(kParallelModule, "Test parallel module", tPortKind::kParallel);
  static const tLineModule serial(kSerialModule, "Test serial module", tPortKind::kSerial);
  static const tDeviceWithPort device(kDeviceWithPort, "Test device with a port", tConnection::kNetworkChassis);
  static const tDeviceWithPort busDevice(kBusDeviceWithPort, "Test bus device with a port", tConnection::kBus);
  if (productNumber == kParallelModule) return parallel;
  if (productNumber == kSerialModule) return serial;
  return productNumber == kDeviceWithPort ? device : busDevice;
}
}

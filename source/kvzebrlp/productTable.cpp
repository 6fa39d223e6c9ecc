/*
 * Describes three chassis and the banks that go into them as constant records, and finds the
 * descriptor of a product by its number or its name. Small records for channels, ranges, timing
 * and calibration are built at compile time and referred to by larger ones, up to the product
 * table at the end, so a record has to stand above its users. The links are pointers and spans to
 * constants with static storage, so they hold for the whole run. Both lookups share one search,
 * which asks the added products before the table. Errors travel in a status that the caller passes
 * along.
 */
#include "tProductDescriptor.h"
#include <array>
#include "bankRates.h"
#include "errorCodes.h"

namespace nKVHARLEK_1_0 {
namespace {
// Terminals that many lists share
constexpr tWiring kDifferentialOnly[] = {tWiring::kDifferential}, kReferencedOnly[] = {tWiring::kReferenced}, kInternalOnly[] = {tWiring::kInternal};

// Chassis: OV-P4410, OV-P4420, OV-P4450
constexpr tUsage kVoltageOnly[] = {tUsage::kVoltage};
// The four numbered counters share this list, which mixes measurements with pulse outputs. The
// status channel of the counter table names no usages.
constexpr tUsage kCounterUsages[] = {tUsage::kCountEdges,        tUsage::kDutyCycle,
                                     tUsage::kFrequency,         tUsage::kPeriod,
                                     tUsage::kPulseWidth,        tUsage::kSemiPeriod,
                                     tUsage::kTwoEdgeSeparation, tUsage::kPulseFrequencyInput,
                                     tUsage::kPulseTimeInput,    tUsage::kPulseTicksInput,
                                     tUsage::kAngularPosition,   tUsage::kLinearPosition,
                                     tUsage::kAngularVelocity,   tUsage::kLinearVelocity,
                                     tUsage::kKeyingFrequency,   tUsage::kKeyingTicks,
                                     tUsage::kKeyingTime,        tUsage::kPulseOutputFrequency,
                                     tUsage::kPulseOutputTicks,  tUsage::kPulseOutputTime};

// Sizes both the names and the channels below. The names have room for two digits, so the count
// can be at most 100: with i = 100 the tens digit would become the character after '9'.
constexpr u32 kChassisInputCount = 64;
// Room for the longest name, the five characters of "_ai63", and the zero that ends it.
struct tInputName {
  char16_t text[6];  // "_ai63"
};
// Spells the names at compile time and keeps them in an array of their own, because the channel
// records below refer to the text. The array starts zeroed, and the zeros left behind the last
// digit end the strings.
constexpr auto kChassisInputNames = [] {
  std::array<tInputName, kChassisInputCount> names{};
  for (u32 i = 0; i < names.size(); ++i) {
    // `copy_n` returns the position behind the prefix, so the digits follow directly.
    char16_t* end = std::copy_n(u"_ai", 3, names[i].text);
    // A tens digit is written only from 10 on, which avoids a leading zero: 7 gives "_ai7", while
    // 63 writes '6' and then '3'.
    if (i >= 10) *end++ = static_cast<char16_t>(u'0' + i / 10);
    *end = static_cast<char16_t>(u'0' + i % 10);
  }
  // No terminator is written in the loop. The longest name fills five of the six characters, so at
  // least one zero of the initialisation remains.
  return names;
}();
// Number, name and input code run together: entry 63 has the name "_ai63" and the positive input
// 63. The banks refer to these channels by name, for example ai0 of a bank to "_ai0".
constexpr auto kChassisInputs = [] {
  std::array<tChannelRecord, kChassisInputCount> channels{};
  for (u32 i = 0; i < channels.size(); ++i)
    channels[i] = {.name = kChassisInputNames[i].text,
                   .channelClass = tChannelClass::kInternal,
                   .positiveInput = i,
                   .wirings = kInternalOnly,
                   .usages = kVoltageOnly,
                   .couplesDC = true,
                   .expert = "nKVOVX100::tBRXChassisAIDeviceExpert"};
  return channels;
}();
// The number of the counter goes into `positiveInput`, the same field that holds the input code of
// an analog channel.
constexpr tChannelRecord makeCounter(const char16_t* name, u32 number) {
  return {.name = name,
          .kind = tChannelKind::kCounter,
          .channelClass = tChannelClass::kInternal,
          .positiveInput = number,
          .usages = kCounterUsages,
          .expert = "nKVOVX100::tQRT5CounterDeviceExpert"};
}
// The status entry is written out because it has no number and no usages of its own. It is marked
// by `isStatus` and has another expert than the counters.
constexpr tChannelRecord kChassisCounters[] = {makeCounter(u"_ctr0", 0),
                                               makeCounter(u"_ctr1", 1),
                                               makeCounter(u"_ctr2", 2),
                                               makeCounter(u"_ctr3", 3),
                                               {.name = u"_ctrStatus",
                                                .kind = tChannelKind::kCounter,
                                                .channelClass = tChannelClass::kInternal,
                                                .isStatus = true,
                                                .expert = "nKVOVX100::tBRXChassisCIDeviceExpert"}};
// The three chassis share this one table, so a change here reaches them all.
constexpr tChannelTable kChassisChannels{.routableRegistrar = "nKVOVR100::tMerrowRoutableRegistrar",
                                         .analogInputs = kChassisInputs,
                                         .counters = kChassisCounters};

// Divisors of the 80 MHz rate, in the order of the names below: 80 MHz / 1 = 80 MHz, / 4 = 20 MHz,
// / 800 = 100 kHz. A new divisor needs its name at the same position.
constexpr u32 kBaseDivisors[] = {1, 4, 800};
constexpr const char16_t* kBaseTimebases[] = {u"80MHzTimebase", u"20MHzTimebase", u"100kHzTimebase"};
constexpr tTimebaseRecord kChassisTimebases{.rate = 80e6, .alternativeRate = 80e6, .divisors = kBaseDivisors, .names = kBaseTimebases};
constexpr tTransferRecord kChassisTransfer{.connection = tConnection::kNetworkChassis, .dataPath = 1, .dmaChannelCount = 4};
constexpr f64 kChassisClockRate[] = {1000};
constexpr tTypicalRates::tLines kChassisLineRates{.inputValue = 1, .outputValue = 1, .input = 900, .output = 900};
constexpr tTypicalRates kChassisRates{.inputClock = kChassisClockRate, .input = 500, .output = 900, .counter = 900, .lines = &kChassisLineRates};

constexpr tConverterRecord kChassisConverter{.resolution = 24, .singleChannelTicks = 3, .multiChannelTicks = 3};
constexpr tFrontEndRecord kChassisFrontEnd{.scanListSize = 4095};
// The default start delay has to stay within the limits of `startDelay`: 4 lies above the least
// value of 2.
constexpr tInputTimingRecord kChassisTiming{.defaultConvertDivisor = 3,
                                            .firstConvertTicks = 10,
                                            .startDelay = {2, kAllOnes},
                                            .defaultStartDelay = 4,
                                            .minimumSamples = 2};
constexpr tInputBufferRecord kChassisBuffer{.size = 8188, .entrySize = 4};
constexpr tInputTransferRecord kChassisInputTransfer{.hasDMA = true, .hasPolling = true, .dmaChannelCount = 4};
constexpr tInputRecord kChassisInput{.channelCount = 1,
                                     .converter = &kChassisConverter,
                                     .frontEnd = &kChassisFrontEnd,
                                     .timing = &kChassisTiming,
                                     .buffer = &kChassisBuffer,
                                     .transfer = &kChassisInputTransfer,
                                     .triggers = {.start = true},
                                     .subsystemSupervisor = "nKVOVR100::tPardoxAISubsystemSupervisor",
                                     .timingExpert = "nKVOVX100::tBRXChassisAITimingExpert",
                                     .selfTest = "VarnelAITest"};

// The module ports are numbered from here, in the slot list as well as in the chassis record. Both
// use the constant so that they can't drift apart.
constexpr u32 kFirstModulePort = 2;
// In slot order, with consecutive ports: slot 1 has port 2 and slot 4 has port 5. `makeChassis`
// gives the slot count as a plain 4, so a longer list needs a change there too.
constexpr tSlotRecord kSlots[] = {{.port = u"_slot1/port0", .portNumber = kFirstModulePort},
                                  {.port = u"_slot2/port0", .portNumber = kFirstModulePort + 1},
                                  {.port = u"_slot3/port0", .portNumber = kFirstModulePort + 2},
                                  {.port = u"_slot4/port0", .portNumber = kFirstModulePort + 3}};
constexpr tWatchdogRecord kWatchdog{.supervisor = "nKVOVR100::tBRXChassisWatchdogSupervisor",
                                    .taskCreationSupervisor = "nKVOVR100::tBRXChassisWatchdogTaskCreationSupervisor",
                                    .timebaseRate = 40e6};
constexpr tTimeSyncRecord kTimeSync{.triggerCount = 5,
                                    .timestampCount = 4,
                                    .tickPeriod = 25,
                                    .triggerSupervisor = "nKVOVR100::tChassisCorratTimeTriggerSupervisor",
                                    .timestampSupervisor = "nKVOVR100::tChassisCorratTimestampSupervisor"};
constexpr f64 kFixedRates[] = {10.24e6, 12.288e6, 12.8e6, 13.1072e6};
constexpr const char16_t* kFixedTimebases[] = {u"10.24MHzTimebase", u"12.288MHzTimebase", u"12.8MHzTimebase", u"13.1072MHzTimebase"};
// Everything but the modules is common to the three chassis. The span is kept and not copied, so
// the module list must have static storage. The mask 0x0F has four bits set, as many as there are
// slots. `convertOffset` is in seconds: 7.5e-8 s are 6 ticks at 80 MHz, the number that the scan
// ticks of the OV-P4420 bank take off again.
constexpr tChassisRecord makeChassis(std::span<const char* const> modules) {
  return {.slotCount = 4,
          .slotsPerSegment = 4,
          .firstSegmentSlots = 0x0F,
          .slots = kSlots,
          .firstModulePort = kFirstModulePort,
          .modules = modules,
          .classID = "6e6d140b-ac04-434f-9c9f-3db8b99055b9",
          .extraScanTime = 7.5e-8,
          .convertOffset = 7.5e-8,
          .allowsSlowModules = true,
          .inputEngines = tInputEngines::kDedicated,
          .inputBufferSize = 1023,
          .outputBufferSize = 1024,
          .batchPeriod = 1000,
          .watchdog = &kWatchdog,
          .timeSync = &kTimeSync,
          .fixedTimebaseRates = kFixedRates,
          .fixedTimebaseNames = kFixedTimebases,
          .adaptorSupervisor = "nKVOVR100::tBRX_DMAAdaptorSupervisor",
          .changeDetectionSupervisor = "nKVOVR100::tBRXCartridgeChangeDetectionSupervisor",
          .clientUpdateProvider = "nKVOVR100::tPardoxDAVQClientUpdateResourceProvider"};
}
// These are the names under which the banks stand in `kProducts`, with the suffix "_Bank". The
// lookup by name compares whole strings, so a renamed bank has to be renamed here as well.
// OV-P4410 and OV-P4450 have two banks, OV-P4420 has one.
constexpr const char *kP4410Modules[] = {"OV-P4410_Bank", "OV-P4410_Bank"}, *kP4420Modules[] = {"OV-P4420_Bank"},
                     *kP4450Modules[] = {"OV-P4450_Bank", "OV-P4450_Bank"};
constexpr tChassisRecord kP4410Chassis = makeChassis(kP4410Modules), kP4420Chassis = makeChassis(kP4420Modules),
                         kP4450Chassis = makeChassis(kP4450Modules);
constexpr tDriverClassNames kChassisDrivers{.driver = "nKVOVR100::tMerrowDriver",
                                            .initializer = "nKVOVR100::tPardoxDriverInitializer",
                                            .client = "nKVOVR100::tMerrowDriverClient",
                                            .finalizer = "nKVOVR100::tBRXChassisDriverFinalizer"};
constexpr tFlashRecord kFlash{.usbConfiguration = "zebusb/uasFlash.cfg",
                              .networkConfiguration = "zebnetwork/orvel/kvorvel.cfg",
                              .firmwareVersion = 0x11100000};

// The descriptor keeps the address of `chassis`, so the argument must be a constant with static
// storage and not a temporary. Name and model are the same for a chassis, whereas a bank has the
// model of its chassis and a name of its own.
constexpr tProductDescriptor makeChassisProduct(u32 productNumber, const char* name, const tChassisRecord& chassis) {
  return {.productNumber = productNumber,
          .name = name,
          .model = name,
          .channels = &kChassisChannels,
          .timebases = &kChassisTimebases,
          .transfer = &kChassisTransfer,
          .typicalRates = &kChassisRates,
          .analogInput = &kChassisInput,
          .chassis = &chassis,
          .timingEngine = &nKVQRT5R100::kDeviceTimingEngine,
          .drivers = &kChassisDrivers,
          .flash = &kFlash};
}

// All banks
constexpr tChannelRecord makeInput(const char16_t* name, const char16_t* chassisChannel, u32 code, std::span<const tUsage> usages,
                                   tChannelDefaults defaults, const tChannelSensor* sensor = nullptr) {
  // A channel is known by two names, its own within the bank and that of the chassis channel which
  // it occupies. `sensor` stays null except for thermocouple inputs, which point to their
  // cold-junction entry.
  return {.name = name,
          .positiveInput = code,
          .wirings = kDifferentialOnly,
          .usages = usages,
          .couplesDC = true,
          .expert = "nKVOVX100::tBRXCartridgeAIDeviceExpert",
          .defaults = defaults,
          .sensor = sensor,
          .chassisChannel = chassisChannel};
}
// For the two delta-sigma banks. The OV-P4420 bank has a registrar with other traits.
constexpr const char kDeltaSigmaRegistrar[] = "nKVOVR100::tBRXCartridgeRoutableRegistrar<nKVOVR100::tBRX_DSA_AIRoutableTraits>";
constexpr tInternalChannel kOwnTerminals[] = {{u"_external_channel"}};

// The banks leave every field at its default. They still point to a record, so the pointer in
// their descriptors isn't null.
constexpr tTransferRecord kBankTransfer{};
constexpr u32 kUndivided[] = {1};
constexpr tTimebaseRecord kDeltaSigmaTimebases{.rate = 12.8e6, .alternativeRate = kFastDeltaSigmaTimebase, .divisors = kUndivided};
constexpr f64 kDeltaSigmaClockRate[] = {10000};
constexpr tTypicalRates kDeltaSigmaRates{.inputClock = kDeltaSigmaClockRate, .input = 200};

constexpr tEEPROMRecord kEEPROM{.supervisor = "nKVOVR100::tBRXCartridgeEEPROMSupervisor",
                                .manager = "nKVOVR100::tBRXCartridgeEEPROMRuntimeManager",
                                .kind = kStoredEEPROM,
                                .size = 1024};
constexpr tBusRecord kBankBus{.clockDivisor = 16, .chipSelect = 1, .mode = 1, .pins = 1008};
// Only the firmware and the chassis differ between the banks. The product number and the model
// have to belong to the same chassis, since nothing here compares them.
constexpr tProcessorRecord makeProcessor(const char* firmware, u32 chassisProduct, const char* chassisModel) {
  return {.firmware = firmware,
          .bus = &kBankBus,
          .family = 1,
          .kind = 3,
          .chassisProduct = chassisProduct,
          .chassisModel = chassisModel,
          .actionBit = "nKVOVR100::tBRXCartridgeActionBitSupervisor",
          .dataMemory = "nKVOVR100::tBRXCartridgeDataMemorySupervisor",
          .fifo = "nKVOVR100::tBRXCartridgeFIFOSupervisor",
          .miscellaneous = "nKVOVR100::tBRXCartridgeMiscSupervisor",
          .processor = "nKVOVR100::tBRXCartridgeProcessorSupervisor",
          .serialBus = "nKVOVR100::tBRXCartridgeSPISupervisor",
          .timer = "nKVOVR100::tBRXCartridgeTimerSupervisor",
          .channelLED = "nKVOVR100::tOrvelChannelLEDControllerSupervisor",
          .batch = "nKVOVR100::tBrindleBatchSupervisor"};
}
// The numbers are those of the chassis entries in `kProducts` and not of the banks, which have the
// number below: the bank of chassis 0x7945 is 0x7944.
constexpr tProcessorRecord kP4410Processor = makeProcessor("kvP4410korrim2firmware", 0x7945, "OV-P4410"),
                           kP4420Processor = makeProcessor("kvP4420korrim2firmware", 0x7941, "OV-P4420"),
                           kP4450Processor = makeProcessor("kvP4450korrim2firmware", 0x7943, "OV-P4450");
// Counted by the inputs ai0 and up. The OV-P4420 bank has eight of them, although its channel
// count of 10 includes two cold junctions.
constexpr tChannelLEDRecord kFourLEDs{4}, kEightLEDs{8};

// Keeps the addresses of the three records, so they must be constants with static storage. The
// result is returned by value, which lets the OV-P4420 bank change a field before its own constant
// is made.
constexpr tInputRecord makeBankInput(u32 channelCount, i32 model, const tConverterRecord& converter, const tFrontEndRecord& frontEnd,
                                     const tInputTimingRecord& timing) {
  return {.channelCount = channelCount,
          .model = model,
          .converter = &converter,
          .frontEnd = &frontEnd,
          .timing = &timing,
          .triggers = {.start = true},
          .converterSupervisor = "nKVOVR100::tBRXCartridgeAI_ADCSupervisor",
          .frontEndSupervisor = "nKVOVR100::tBRXCartridgeAIScanningFrontEndSupervisor",
          .subsystemSupervisor = "nKVOVR100::tBaseAISubsystemSupervisor",
          .timingControllerSupervisor = "nKVOVR100::tBRXCartridgeAITimingControllerSupervisor",
          .timingExpert = "nKVOVX100::tBRXCartridgeAITimingExpert",
          .selfTest = "AIMultiMeasTest"};
}

using nKVOVRLP100::tCalRanges, nKVOVRLP100::tDiscreteSampleRateCaps;
// 0xFFFFFF is 2^24 - 1 = 16777215, which an f64 holds exactly.
constexpr f64 kLargestConstant = 0xFFFFFF;  // constants have 24 bits
// Shared by the ranges of the three banks. The nominal offset 0x800000 = 8388608 lies in the
// middle of 0 to 0xFFFFFF. The nominal gain 0x555555 = 5592405 is a third of the largest, so a
// gain can grow to three times its nominal value.
constexpr tCalRanges::tLimits kConstantLimits{.maximumOffset = kLargestConstant,
                                              .nominalOffset = 0x800000,
                                              .minimumOffset = 0,
                                              .maximumGain = kLargestConstant,
                                              .nominalGain = 0x555555,
                                              .minimumGain = 0};
constexpr tCalRanges::tFormat kConstantExponents{.offsetExponent = -6, .gainExponent = -6};

// OV-P4410 and OV-P4450 banks: delta-sigma converters
constexpr tScaledDecimalRange kTenVolts{{-10}, {10}};  // ranges: a whole number, and its power of ten
// -38 and 38 with the power -3 are -0.038 and 0.038, as a ratio and not in volts. The range list,
// the constraint and the calibration entries point to this one object. `kP4450Bridge` repeats the
// limits as plain numbers, so they have to be changed there too.
constexpr tScaledDecimalRange kBridgeRange{{-38, -3, kRatioQuantity}, {38, -3, kRatioQuantity}};
// One filter serves both delta-sigma banks, so the list has the range of the OV-P4410 as well as
// that of the OV-P4450. A new range of either bank needs an entry here.
constexpr tDiscreteSampleRateCaps::tEntry kFilterDelayEntries[] = {{&kTenVolts, 0.0}, {&kBridgeRange, 0.0}};
constexpr tDiscreteSampleRateCaps kFilterDelays{kFilterDelayEntries};
// The sample delay 133.40625 and the tick delay 5.5 stand again in `makeOversampling`. The two
// places are kept equal by hand.
constexpr tFilterRecord kDigitalFilter[] = {{.maximumRate = kHighestDeltaSigmaRate,
                                             .sampleDelay = 133.40625,
                                             .delays = &kFilterDelays,
                                             .parityDelays = {5.5, 5.5, 5.5},
                                             .divisorDelay = 144}};
// Only the factor and the start delay depend on the oversampling. The other delays and the filter
// are the same for each factor.
constexpr tOversamplingRecord makeOversampling(u32 factor, f64 startDelay) {
  return {.factor = factor, .sampleDelay = 133.40625, .tickDelay = 5.5, .startDelay = startDelay, .filters = kDigitalFilter};
}
// The factors double from 128 to 4096, and the start delay nearly doubles with them, so it is
// stored for each factor. The smallest factor has to stay first, because the assertion below looks
// at the first entry only.
constexpr tOversamplingRecord kOversamplingRecords[] = {makeOversampling(128, 55.23),   makeOversampling(256, 110.02),
                                                        makeOversampling(512, 219.61),  makeOversampling(1024, 438.79),
                                                        makeOversampling(2048, 877.15), makeOversampling(4096, 1753.86)};
static_assert(kOversamplingRecords[0].factor == kLeastDeltaSigmaDivisor);  // without it the highest rate is out of reach
// The largest clock divisor in the timing record below follows from this table: the factor 4096
// with the divisor 5 gives 20480. A change of the factors or of the divisor count has to be
// carried over there.
constexpr tOversamplingTable kOversampling{.records = kOversamplingRecords, .divisorCount = 5};
// The limits are divisors of the timebase. At 12.8 MHz the upper one gives 12.8e6 / 20480 = 625
// samples per second.
constexpr tInputTimingRecord kDeltaSigmaTiming{.sampleClockDivisor = {kLeastDeltaSigmaDivisor, 20480}, .oversampling = &kOversampling};
// Entries go by channel name. Both delta-sigma banks call their inputs ai0 to ai3, so one list is
// enough for them.
constexpr tChannelDelay kDeltaSigmaDelays[] = {{u"ai0", 50}, {u"ai1", 50}, {u"ai2", 50}, {u"ai3", 50}};  // ticks
constexpr tConverterRecord kDeltaSigmaConverter{.resolution = 24, .channelDelays = kDeltaSigmaDelays};

// OV-P4410 bank
constexpr tUsage kP4410Usages[] = {tUsage::kVoltage, tUsage::kCurrent};
// The code is the digit in both names, and the pin list refers to an input by this code.
constexpr tChannelRecord kP4410Inputs[] = {makeInput(u"ai0", u"_ai0", 0, kP4410Usages, tChannelDefaults::kP4410Input),
                                           makeInput(u"ai1", u"_ai1", 1, kP4410Usages, tChannelDefaults::kP4410Input),
                                           makeInput(u"ai2", u"_ai2", 2, kP4410Usages, tChannelDefaults::kP4410Input),
                                           makeInput(u"ai3", u"_ai3", 3, kP4410Usages, tChannelDefaults::kP4410Input)};
// Pins: the input code, a name, and the pin
constexpr tPinRecord kP4410Pins[] = {{0, u"", 0}, {1, u"", 0}, {2, u"", 0}, {3, u"", 0}, {8, u"", 1}, {9, u"", 1}, {10, u"", 1}, {11, u"", 1}};
// The pin list also has the codes 8 to 11, which aren't the positive input of any channel here.
// The default usage has to be one of `kP4410Usages`.
constexpr tChannelTable kP4410Channels{.routableRegistrar = kDeltaSigmaRegistrar,
                                       .analogInputs = kP4410Inputs,
                                       .pins = kP4410Pins,
                                       .findsAccessoryByConnector = true,
                                       .hasReferenceInput = true,
                                       .defaultUsage = tUsage::kVoltage};
constexpr const tScaledDecimalRange* kP4410RangeList[] = {&kTenVolts};
constexpr tInputRangeTable kP4410Ranges{.ranges = kP4410RangeList};
// The voltage limits of 10.501 are wider than the nominal range of 10 beside them, so the one
// can't stand in for the other.
constexpr tFrontEndRecord kP4410FrontEnd{.kind = 9,
                                         .voltage = {{-10.501, 10.501}, &kTenVolts},
                                         .ranges = &kP4410Ranges,
                                         .internalChannels = kOwnTerminals};
constexpr tInputRecord kP4410Input = makeBankInput(4, kP4410Model, kDeltaSigmaConverter, kP4410FrontEnd, kDeltaSigmaTiming);
constexpr tConstantFormat kP4410Constants{.kind = 9, .isOffsetNegated = true, .gainType = kU32, .offsetType = kI32};
// Limits and formats are looked up by range, so each range of the bank's list needs an entry in
// both. This bank has only one range.
constexpr tCalRanges::tEntry<tCalRanges::tLimits> kP4410Limits[] = {{&kTenVolts, kConstantLimits}};
constexpr tCalRanges::tEntry<tCalRanges::tFormat> kP4410Formats[] = {{&kTenVolts, kConstantExponents}};
constexpr tCalRanges kP4410CalibrationRanges{kP4410Limits, kP4410Formats};
constexpr tCalibrationRecord kP4410Calibration{.retriever = "nKVOVX100::tTVR_AIAnalogRangeHardwareCalibrationDataRetriever",
                                               .manager = "nKVOVR100::tBRXCartridgeCalibrationManager",
                                               .identifier = 27,
                                               .interval = 24,
                                               .wordFormat = 8,
                                               .layout = 0x1B,
                                               .inputConstants = &kP4410Constants,
                                               .ranges = &kP4410CalibrationRanges};

// OV-P4450 bank: bridges
constexpr tUsage kP4450Usages[] = {tUsage::kStrainGage,     tUsage::kVoltageWithExcitation, tUsage::kForceBridge,
                                   tUsage::kPressureBridge, tUsage::kTorqueBridge,          tUsage::kBridge};
constexpr tChannelRecord kP4450Inputs[] = {makeInput(u"ai0", u"_ai0", 0, kP4450Usages, tChannelDefaults::kP4450Input),
                                           makeInput(u"ai1", u"_ai1", 1, kP4450Usages, tChannelDefaults::kP4450Input),
                                           makeInput(u"ai2", u"_ai2", 2, kP4450Usages, tChannelDefaults::kP4450Input),
                                           makeInput(u"ai3", u"_ai3", 3, kP4450Usages, tChannelDefaults::kP4450Input)};
// Covers just the four codes that the channels have as their positive input.
constexpr tPinRecord kP4450Pins[] = {{0, u"CH0", 0}, {1, u"CH1", 0}, {2, u"CH2", 0}, {3, u"CH3", 0}};
// The default usage has to be one of `kP4450Usages`. Plain voltage isn't among them, only voltage
// with excitation.
constexpr tChannelTable kP4450Channels{.routableRegistrar = kDeltaSigmaRegistrar,
                                       .analogInputs = kP4450Inputs,
                                       .pins = kP4450Pins,
                                       .hasReferenceInput = true,
                                       .defaultUsage = tUsage::kStrainGage};
constexpr const tScaledDecimalRange* kP4450RangeList[] = {&kBridgeRange};
constexpr tRangeConstraint kP4450Constraints[] = {{.range = &kBridgeRange, .bridge = tBridge::kNoBridge}};
constexpr tInputRangeTable kP4450Ranges{kP4450RangeList, kP4450Constraints};
constexpr tBridgeRecord kP4450Bridge{{{-0.038, 0.038}, &kBridgeRange}};
constexpr tExcitationRecord kTenVoltExcitation{tExcitationOrigin::kInternal, {10}}, kThreeVoltExcitation{tExcitationOrigin::kInternal, {3}},
    kFiveVoltExcitation{tExcitationOrigin::kInternal, {5}};
constexpr const tExcitationRecord* kP4450ExcitationList[] = {&kTenVoltExcitation, &kThreeVoltExcitation, &kFiveVoltExcitation};
// The default of 3 V points to an entry of the list and isn't a copy. The order of the list
// doesn't tell the default: 10 V stands first.
constexpr tExcitationTable kP4450Excitation{.current = &kUnsetExcitation,
                                            .voltage = &kThreeVoltExcitation,
                                            .excitations = kP4450ExcitationList,
                                            .isPerChannel = true};
// The voltage limits match the bridge range at the default excitation: 0.038 V/V * 3 V = 0.114 V.
// Whoever changes the range or the default has to work them out again.
constexpr tFrontEndRecord kP4450FrontEnd{.kind = 9,
                                         .voltage = {{-0.114, 0.114}},
                                         .bridge = &kP4450Bridge,
                                         .excitation = &kP4450Excitation,
                                         .ranges = &kP4450Ranges,
                                         .internalChannels = kOwnTerminals};
constexpr tInputRecord kP4450Input = makeBankInput(4, kP4450Model, kDeltaSigmaConverter, kP4450FrontEnd, kDeltaSigmaTiming);
constexpr tConstantFormat kP4450Constants{.kind = 10, .isOffsetNegated = true, .gainType = kU32, .offsetType = kI32};
constexpr tCalRanges::tEntry<tCalRanges::tLimits> kP4450Limits[] = {{&kBridgeRange, kConstantLimits}};
constexpr tCalRanges::tEntry<tCalRanges::tFormat> kP4450Formats[] = {{&kBridgeRange, kConstantExponents}};
constexpr tCalRanges kP4450CalibrationRanges{kP4450Limits, kP4450Formats};
constexpr tCalibrationRecord kP4450Calibration{.retriever = "nKVOVX100::tTVR_AIHardwareCalibrationDataRetriever",
                                               .manager = "nKVOVR100::tBRXCartridgeCalibrationManager",
                                               .interval = 24,
                                               .wordFormat = 20,
                                               .inputConstants = &kP4450Constants,
                                               .ranges = &kP4450CalibrationRanges};
// Has the values of `kBankBus` but for the mode, 3 in place of 1, which is why it is a record of
// its own.
constexpr tBusRecord kTEDSBus{.clockDivisor = 16, .chipSelect = 1, .mode = 3, .pins = 1008};
constexpr tTEDSRecord kTEDS{"kvtedskorrimfirmware", &kTEDSBus, "nKVOVR100::tBRXCartridgeTEDSSupervisor"};

// OV-P4420 bank: thermocouples
constexpr tUsage kP4420Usages[] = {tUsage::kThermocouple, tUsage::kVoltage};
constexpr tUsage kColdJunctionUsages[] = {tUsage::kBuiltInSensor, tUsage::kThermistor, tUsage::kVoltage};
// Indexed by the input code, so the order must be that of the inputs. Even inputs go with _cjtemp1
// and odd ones with _cjtemp0: ai2 has _cjtemp1 and 0.136, ai3 has _cjtemp0 and 0.069.
constexpr tChannelSensor kP4420Sensors[] = {  // of ai0 to ai7: the cold-junction channel, and kSensorValue
    {u"_cjtemp1", 0.08},  {u"_cjtemp0", 0.05},  {u"_cjtemp1", 0.136}, {u"_cjtemp0", 0.069},
    {u"_cjtemp1", 0.232}, {u"_cjtemp0", 0.163}, {u"_cjtemp1", 0.368}, {u"_cjtemp0", 0.296}};
// `code` is used twice, as the positive input and as the index of the sensor entry, so it must be
// from 0 to 7.
constexpr tChannelRecord makeThermocouple(const char16_t* name, const char16_t* chassisChannel, u32 code) {
  return makeInput(name, chassisChannel, code, kP4420Usages, tChannelDefaults::kP4420Input, &kP4420Sensors[code]);
}
constexpr tChannelRecord kP4420Inputs[] = {makeThermocouple(u"ai0", u"_ai0", 0), makeThermocouple(u"ai1", u"_ai1", 1),
                                           makeThermocouple(u"ai2", u"_ai2", 2), makeThermocouple(u"ai3", u"_ai3", 3),
                                           makeThermocouple(u"ai4", u"_ai4", 4), makeThermocouple(u"ai5", u"_ai5", 5),
                                           makeThermocouple(u"ai6", u"_ai6", 6), makeThermocouple(u"ai7", u"_ai7", 7)};
// Doesn't go through `makeInput`, because a cold junction has another channel class, referenced
// wiring and a sensor class. It has no sensor entry, being itself the channel to which the
// thermocouples' entries refer.
constexpr tChannelRecord makeColdJunction(const char16_t* name, const char16_t* chassisChannel, u32 code) {
  return {.name = name,
          .channelClass = tChannelClass::kColdJunction,
          .positiveInput = code,
          .wirings = kReferencedOnly,
          .usages = kColdJunctionUsages,
          .couplesDC = true,
          .expert = "nKVOVX100::tBRXCartridgeAIDeviceExpert",
          .defaults = tChannelDefaults::kColdJunction,
          .sensorClass = "nKVOVX100::nOVP4420CJTempSensor::tSensorChannelARI",
          .chassisChannel = chassisChannel};
}
// The names have to match those in `kP4420Sensors`. On the chassis the two follow the eight
// thermocouples as _ai8 and _ai9, while their input codes are 274 and 275, so a code can't be
// derived from a position.
constexpr tChannelRecord kP4420ColdJunctions[] = {makeColdJunction(u"_cjtemp0", u"_ai8", 274), makeColdJunction(u"_cjtemp1", u"_ai9", 275)};
// 8 + 2 = 10. The constraints, the scan ticks and the channel count of the input record take their
// size from here, so an added channel reaches them by itself.
constexpr u32 kP4420ChannelCount = std::size(kP4420Inputs) + std::size(kP4420ColdJunctions);
// 20 entries for 10 channels. The codes 0 to 7, 274 and 275 are positive inputs of channels; 8 to
// 15, 444 and 445 occur in this list only.
constexpr tPinRecord kP4420Pins[] = {{0, u"", 45},  {1, u"", 36},  {2, u"", 20},   {3, u"", 12},   {4, u"", 47},  {5, u"", 38},  {6, u"", 29},
                                     {7, u"", 27},  {8, u"", 42},  {9, u"", 33},   {10, u"", 17},  {11, u"", 9},  {12, u"", 44}, {13, u"", 35},
                                     {14, u"", 26}, {15, u"", 24}, {274, u"", 10}, {275, u"", 21}, {444, u"", 6}, {445, u"", 18}};
constexpr tChannelTable kP4420Channels{.routableRegistrar = "nKVOVR100::tBRXCartridgeRoutableRegistrar<nKVOVR100::tBRX_SZEB_AIRoutableTraits>",
                                       .analogInputs = kP4420Inputs,
                                       .coldJunctions = kP4420ColdJunctions,
                                       .pins = kP4420Pins,
                                       .hasReferenceInput = true,
                                       .defaultUsage = tUsage::kThermocouple};
constexpr const char16_t* kP4420TimebaseNames[] = {u"80MHzTimebase"};
constexpr tTimebaseRecord kP4420Timebases{.rate = 80e6, .alternativeRate = 80e6, .divisors = kUndivided, .names = kP4420TimebaseNames};
constexpr f64 kP4420ClockRate[] = {2};
constexpr tTypicalRates kP4420Rates{.inputClock = kP4420ClockRate, .input = 2};

// Whole numbers keep the limits exact: 2500 * 10^-3 = 2.5 V, and 78125 * 10^-6 = 0.078125 V, which
// is 1/32 of the wide range. The front end repeats the wide limits as plain numbers.
constexpr tScaledDecimalRange kWideRange{{-2500, -3}, {2500, -3}}, kNarrowRange{{-78125, -6}, {78125, -6}};
constexpr const tScaledDecimalRange* kP4420RangeList[] = {&kWideRange, &kNarrowRange};
// One entry for each channel, thermocouples first. The array has exactly as many places as the two
// lists have channels, so the iterator ends at its end and no entry stays empty.
constexpr auto kP4420Constraints = [] {  // thermocouples have the narrow range, their sensors the wide one
  std::array<tRangeConstraint, kP4420ChannelCount> constraints{};
  auto next = constraints.begin();
  // The code is read from the channel record and not counted, so it can't disagree with the
  // channel table.
  for (const tChannelRecord& channel : kP4420Inputs)
    *next++ = {.range = &kNarrowRange, .leavesNoOther = true, .positiveInput = channel.positiveInput};
  // Goes on where the first loop stopped: the entries 8 and 9 get the codes 274 and 275.
  for (const tChannelRecord& channel : kP4420ColdJunctions)
    *next++ = {.range = &kWideRange, .leavesNoOther = true, .positiveInput = channel.positiveInput};
  return constraints;
}();
constexpr tInputRangeTable kP4420Ranges{kP4420RangeList, kP4420Constraints};
constexpr tFrontEndRecord kP4420FrontEnd{.kind = 15, .voltage = {{-2.5, 2.5}, &kWideRange}, .ranges = &kP4420Ranges};
// All channels convert at once. Ticks are those of the 80 MHz timebase.
constexpr u32 kP4420HighSpeedTicks = 941200;  // of the shortest conversion
// The delay is the conversion time less a fixed number of ticks: in the high-speed mode 941200 -
// 164960 = 776240 ticks, about 9.7 ms. `ticks` must not be less than 164960, or the unsigned
// difference wraps to a huge delay.
constexpr tConversionMode makeP4420Mode(u32 code, u32 ticks) {
  constexpr u32 kTicksBehindSample = 164960;  // whatever the mode
  return {.code = code, .step = ticks, .delay = ticks - kTicksBehindSample};
}
// At 80 MHz the conversions take about 556 ms, 141 ms, 120 ms and 11.8 ms, in this order. That is
// roughly 1.8, 7.1, 8.3 and 85 samples per second.
constexpr tConversionMode kP4420ModeList[] = {makeP4420Mode(kHighResolutionCode, 44444444), makeP4420Mode(kReject50HzCode, 11267600),
                                              makeP4420Mode(kReject60HzCode, 9638480), makeP4420Mode(kHighSpeedCode, kP4420HighSpeedTicks)};
// The default is given by its code and so has to be the code of one of the listed modes.
constexpr tConversionModes kP4420Modes{.defaultCode = kHighSpeedCode, .modes = kP4420ModeList};
// The ticks that the chassis adds are taken off beforehand, so that the sum is the conversion time
// again: 941194 + 6 = 941200. The 6 is worked out by hand from 7.5e-8 s at 80 MHz and has to
// follow a change of `convertOffset` in `makeChassis`.
constexpr auto kP4420ScanTicks = [] {
  constexpr u32 kChassisTicks = 6;  // that the chassis adds: its `convertOffset`
  std::array<u32, kP4420ChannelCount> ticks{};
  ticks.fill(kP4420HighSpeedTicks - kChassisTicks);
  return ticks;
}();
// One channel takes as many ticks as several, since they convert at once. These are the ticks of
// the high-speed mode, so a new default mode calls for new values here and in the scan ticks.
constexpr tConverterRecord kP4420Converter{.resolution = 24,
                                           .singleChannelTicks = kP4420HighSpeedTicks,
                                           .multiChannelTicks = kP4420HighSpeedTicks,
                                           .scanTicks = kP4420ScanTicks,
                                           .modes = &kP4420Modes};
constexpr tInputTimingRecord kP4420Timing{.automaticTimingDivisor = kLeastP4420Divisor};
// `makeBankInput` has no parameter for a slow module, so the flag is set on its result before that
// becomes a constant. The chassis records admit such modules with `allowsSlowModules`.
constexpr tInputRecord kP4420Input = [] {
  tInputRecord input = makeBankInput(kP4420ChannelCount, kP4420Model, kP4420Converter, kP4420FrontEnd, kP4420Timing);
  input.isSlow = true;
  return input;
}();
// Gain and offset are both `kU24` here, whereas the delta-sigma banks have `kU32` and `kI32`. The
// numeric limits are the same for the three banks.
constexpr tConstantFormat kP4420Constants{.kind = kConstantsWithColdJunction, .isOffsetNegated = true, .gainType = kU24, .offsetType = kU24};
// This bank has two ranges, so limits and formats have two entries each, in the order of
// `kP4420RangeList`.
constexpr tCalRanges::tEntry<tCalRanges::tLimits> kP4420Limits[] = {{&kWideRange, kConstantLimits}, {&kNarrowRange, kConstantLimits}};
constexpr tCalRanges::tEntry<tCalRanges::tFormat> kP4420Formats[] = {{&kWideRange, kConstantExponents}, {&kNarrowRange, kConstantExponents}};
constexpr tCalRanges kP4420CalibrationRanges{kP4420Limits, kP4420Formats};
// The only one of the three calibration records that names a calibrator.
constexpr tCalibrationRecord kP4420Calibration{.retriever = "nKVOVX100::tTVR_AIHardwareCalibrationDataRetriever",
                                               .manager = "nKVOVR100::tBRXCartridgeCalibrationManager",
                                               .calibrator = "nKVOVR100::tVerifyOnlyCalibrator",
                                               .identifier = 27,
                                               .interval = 12,
                                               .wordFormat = 20,
                                               .inputConstants = &kP4420Constants,
                                               .ranges = &kP4420CalibrationRanges};

// The search takes the first match, so number and name must be unique; the model isn't, since a
// bank shares it with its chassis. The entries aren't sorted by number. A chassis entry has a
// chassis record and a timing engine, a bank entry has a processor, an EEPROM and a calibration.
constexpr tProductDescriptor kProducts[] = {{.productNumber = 0x7942,
                                             .name = "OV-P4450_Bank",
                                             .model = "OV-P4450",
                                             .pinouts = "Device_Pinouts::OV-P4450.html",
                                             .channels = &kP4450Channels,
                                             .timebases = &kDeltaSigmaTimebases,
                                             .transfer = &kBankTransfer,
                                             .typicalRates = &kDeltaSigmaRates,
                                             .analogInput = &kP4450Input,
                                             .processor = &kP4450Processor,
                                             .eeprom = &kEEPROM,
                                             .calibration = &kP4450Calibration,
                                             .teds = &kTEDS,
                                             .channelLEDs = &kFourLEDs},
                                            makeChassisProduct(0x7945, "OV-P4410", kP4410Chassis),
                                            makeChassisProduct(0x7943, "OV-P4450", kP4450Chassis),
                                            makeChassisProduct(0x7941, "OV-P4420", kP4420Chassis),
                                            {.productNumber = 0x7944,
                                             .name = "OV-P4410_Bank",
                                             .model = "OV-P4410",
                                             .pinouts = "Device_Pinouts::OV-P4410.html",
                                             .channels = &kP4410Channels,
                                             .timebases = &kDeltaSigmaTimebases,
                                             .transfer = &kBankTransfer,
                                             .typicalRates = &kDeltaSigmaRates,
                                             .analogInput = &kP4410Input,
                                             .processor = &kP4410Processor,
                                             .eeprom = &kEEPROM,
                                             .calibration = &kP4410Calibration,
                                             .channelLEDs = &kFourLEDs},
                                            {.productNumber = 0x7940,
                                             .name = "OV-P4420_Bank",
                                             .model = "OV-P4420",
                                             .pinouts = "Device_Pinouts::OV-P4420.html",
                                             .channels = &kP4420Channels,
                                             .timebases = &kP4420Timebases,
                                             .transfer = &kBankTransfer,
                                             .typicalRates = &kP4420Rates,
                                             .analogInput = &kP4420Input,
                                             .processor = &kP4420Processor,
                                             .eeprom = &kEEPROM,
                                             .calibration = &kP4420Calibration,
                                             .channelLEDs = &kEightLEDs}};

// Walks the added products and then the table, and returns the first that `fits` accepts. An added
// product therefore hides a table entry with the same number or name. The result points into the
// list or the table, so the caller doesn't own it; it is null on failure.
template <class tTest>
const tProductDescriptor* findProduct(const tTest& fits, i32& status) {
  // An earlier error is kept and ends the lookup with null. Zero and positive values don't stop
  // it.
  if (status < 0) return nullptr;
  // Goes from the latest product back to the earliest, so the one added last wins. With no added
  // products the first pointer is null and the loop doesn't run. The result lies inside the added
  // product, which must live as long as the result is used.
  for (const tAddedProduct* added = tAddedProduct::getLatest(); added; added = added->getPrevious())
    if (fits(added->product)) return &added->product;
  for (const tProductDescriptor& product : kProducts)
    if (fits(product)) return &product;
  // Reached only when nothing fits. After a match the status is left as the caller passed it.
  status = kErrorProductNotInTable;
  return nullptr;
}
}

// A chassis and its banks have different numbers: 0x7945 finds the chassis OV-P4410 and 0x7944 its
// bank.
const tProductDescriptor* findProductDescriptor(u32 productNumber, i32& status) {
  return findProduct([&](const tProductDescriptor& product) { return product.productNumber == productNumber; }, status);
}
// Compares the whole name, including upper and lower case: "OV-P4410" finds the chassis, and only
// "OV-P4410_Bank" finds the bank. A model isn't searched for.
const tProductDescriptor* findProductDescriptorByName(std::string_view name, i32& status) {
  return findProduct([&](const tProductDescriptor& product) { return product.name == name; }, status);
}

// A weak default: an ordinary definition elsewhere in the program takes its place when it is
// linked in. Without one the program still links, and the null makes the search go straight to the
// table.
[[gnu::weak]] const tAddedProduct* tAddedProduct::getLatest() { return nullptr; }
}

// Analog outputs of the test products: their channels, records and defaults.
#include "testKinds.h"
#include "eepromFields.h"

namespace nHostTest {
namespace {
// Describes four analog output channels for the test chassis and four for a test module, as
// constants worked out at compile time. makeOutput and makeOutputRecord build the channel and
// hardware records, and the tables after them give default attribute values. The three functions
// at the end point a tProductVariant at these constants, so nothing is allocated and no lifetime
// needs managing. The chassis and module halves belong together: module channels name chassis
// channels, and the ordinary module's timing table is also the first part of the chassis's. The
// delta-sigma module is the ordinary one with three entries replaced.
constexpr char kChassisOutput[] = "nKVOVX100::tBRXChassisAODeviceExpert", kModuleOutput[] = "nKVOVX100::tBRXCartridgeAODeviceExpert";
// Arrays of one element, since a channel record takes a list. They are named constants because a
// compile-time record can only refer to objects with static storage.
constexpr tWiring kReferenced[] = {tWiring::kReferenced};
constexpr tUsage kOutputUsages[] = {tUsage::kOutputVoltage};
// The number is the channel's index on its own device. A module channel also names its counterpart
// on the chassis; for chassis channels that stays null.
constexpr tChannelRecord makeOutput(const char16_t* name, u32 number, const char* expert, const char16_t* chassisChannel = nullptr) {
  return {.name = name, .positiveInput = number, .wirings = kReferenced, .usages = kOutputUsages, .expert = expert, .chassisChannel = chassisChannel};
}
constexpr tChannelRecord kChassisOutputs[] = {makeOutput(u"_ao0", 0, kChassisOutput), makeOutput(u"_ao1", 1, kChassisOutput),
                                              makeOutput(u"_ao2", 2, kChassisOutput), makeOutput(u"_ao3", 3, kChassisOutput)};
// Keep the last argument in step with the names in kChassisOutputs: "ao2" has number 2 and refers
// to "_ao2", which has number 2 there too. The names are plain text, so a mismatch would still
// compile.
constexpr tChannelRecord kModuleOutputs[] = {makeOutput(u"ao0", 0, kModuleOutput, u"_ao0"), makeOutput(u"ao1", 1, kModuleOutput, u"_ao1"),
                                             makeOutput(u"ao2", 2, kModuleOutput, u"_ao2"), makeOutput(u"ao3", 3, kModuleOutput, u"_ao3")};

// 16 bits, +-10 V
constexpr f64 kReferences[] = {10}, kOffsets[] = {0};
// The basis of all three output records, so a change here reaches the chassis, the ordinary module
// and the delta-sigma module. Some numbers depend on others: 16 bits take 2 bytes, hence
// coefficientSize. The smallest sample clock divisor is 800, and 80e6 / 800 = 100000 is the
// kMaximumSampleRate in kClock. A block of 16777216 is 2^24, and 256 of them come to 2^32, one
// more than a u32 can hold.
constexpr tOutputRecord makeOutputRecord(const char* timingExpert) {
  return {.channelCount = 4,
          .resolution = 16,
          .coefficientSize = 2,
          .isBipolar = true,
          .bipolar = {-10, 10},
          .internal = {-10, 10},
          .references = kReferences,
          .offsets = kOffsets,
          .clockDivisor = 800,
          .sampleClockDivisor = {800, kAllOnes},
          .startDelay = {2, kAllOnes},
          .startDelayDivisor = 2,
          .minimumSamples = 2,
          .blockSize = 16777216,
          .maximumBlockCount = 256,
          .canChangeRate = true,
          .triggers = {.start = true, .pause = true},
          .fifoSize = 8192,
          .transferBlockSize = 32,
          .regenerationChannelLimit = 16,
          .supportsOnboardRegeneration = true,
          .hasDMA = true,
          .prefersNetworkDMA = true,
          .hasChannelStatus = true,
          .settlingTime = 1,
          .converterSupervisor = "nKVOVR100::tTestConverterSupervisor",
          .timingControllerSupervisor = "nKVOVR100::tOutputTimingControllerSupervisor",
          .scanListSupervisor = "nKVOVR100::tTestScanListSupervisor",
          .transferSupervisor = "nKVOVR100::tTestTransferSupervisor",
          .immediateSupervisor = "nKVOVR100::tAOImmedTransferSupervisor",
          .immediateFactory = "nKVOVR100::tPolyWriteAOImmedTransferPrimitiveFactory",
          .timingExpert = timingExpert,
          .runtimeManager = "nKVOVR100::tBRXCartridgeAORuntimeManager"};
}
constexpr tOutputRecord kChassisOutputRecord = makeOutputRecord("nKVOVX100::tBRXChassisAOTimingExpert");
// Differs from the chassis record in the timing expert alone.
constexpr tOutputRecord kModuleOutputRecord = makeOutputRecord("nKVOVX100::tBRXCartridgeAO_ZEBTimingExpert");
// Gains are unsigned and offsets signed, so an offset can be negative. Both kinds of module use
// this format, because the delta-sigma one changes the retriever but not the constants.
constexpr tConstantFormat kOutputConstants{.gainType = kU32, .offsetType = kI32, .gainExponent = -9, .offsetExponent = -6};

// Delta-sigma: 24 bits, +-10 V, on the timebases of a delta-sigma bank
constexpr u32 kDeltaSigmaDivisors[] = {1, 2, 4, 5, 8};
// Reached through the deltaSigma field of kDeltaSigmaOutputRecord; makeOutputRecord does not set
// that field, so the other two records do not refer to it.
constexpr tOutputDeltaSigmaRecord kDeltaSigma{.oversampling = 256,
                                              .sampleDelay = 32,
                                              .tickDelay = 4,
                                              .channelSampleDelay = 2,
                                              .channelDelay = 1e-6,
                                              .divisors = kDeltaSigmaDivisors,
                                              .minimumRate = 1000};
// Calling a lambda on the spot lets the record be altered step by step and still be constexpr.
// What is not assigned here, such as the four channels, the +-10 V range and the DMA flags, comes
// from makeOutputRecord.
constexpr tOutputRecord kDeltaSigmaOutputRecord = [] {
  tOutputRecord record = makeOutputRecord("nKVOVX100::tBRXCartridgeAO_DSATimingExpert");
  // Goes together with the next line: 24 bits take 3 bytes.
  record.resolution = 24;
  record.coefficientSize = 3;
  record.deltaSigma = &kDeltaSigma;
  record.timingControllerSupervisor = "nKVOVR100::tTestDeltaSigmaTimingControllerSupervisor";
  record.watchdogSupervisor = "nKVOVR100::tTestOutputWatchdogSupervisor";
  record.runtimeManager = "nKVOVR100::tBRXCartridgeDSA_AORuntimeManager";
  return record;
}();

// Defaults. Experts skip what they lack; an attribute without a row would count as set.
constexpr const auto& kSwitch = kOneOf<0u, 1>;
// One table for each filter, chosen by its attribute keys, so that a timing table can take in the
// five rows as one. Both enable switches start at 0 and accept 0 or 1.
template <tFilterKeys tKeys>
constexpr tDefault kFilter[] = {{tKeys.enable, 0, kSwitch},
                                {tKeys.minimumPulseWidth},
                                {tKeys.timebaseSource},
                                {tKeys.timebaseRate, 80e6},
                                {tKeys.secondEnable, 0, kSwitch}};
// Puts a status and its channels attribute side by side; kDevice takes in five such pairs.
template <tChannelStatusKeys tKeys>
constexpr tDefault kChannelStatus[] = {{tKeys.status}, {tKeys.channels}};

// Serves alone as the ordinary module's timing table and is the first row of the other two, so a
// row added here appears in all three. The defaults fit the 80 MHz timebase in the chassis's
// table: 80e6 / 80000 = 1000 samples per second. The divisor's range starts at 1, which keeps zero
// out.
constexpr tDefault kClock[] = {{kSampleRate, 1000.0, kBetween<kSmallest, 80e6>},
                               {kMaximumSampleRate, 100000.0},
                               {kSampleTimebaseDivisor, 80000, kBetween<1u, kAllOnes>},
                               {kSyncRole, kNotSynchronized},
                               {kSyncPulseTerminal, u"SyncPulse"},
                               {kSyncPulseMinimumDelay},
                               {kFilterDelay}};
// Holds the rows that the modules' tables do without: triggers, exports, filters and the sync
// pulse's type, source and delay. Retriggering accepts nothing but 0, whereas the table for
// digital lines also accepts 1. The default start delay of 4 ticks lies above the 2 at which the
// output record's startDelay begins.
constexpr tDefault kChassisTiming[] = {{kClock},
                                       {kSampleTimingType, kOnDemand, kOneOf<kOnDemand, kSampleClock>},
                                       {kHardwareTimedOnDemand, 0, kSwitch},
                                       {kSampleMode, kContinuous, kOneOf<kFinite, kContinuous, kSinglePoint>},
                                       {kSamplesPerChannel, 1000},
                                       {kOutputTransferBlockSize},
                                       {kDefaultRateAllowed, 0, kSwitch},
                                       {kSampleClockSource, u"ao/SampleClockTimebase"},
                                       {kSampleClockEdge, kRising, kEdges},
                                       {kSampleClockExports},
                                       {kFilter<kSampleClockFilter>},
                                       {kSampleTimebaseSource, u"OnboardClock"},
                                       {kSampleTimebaseRate, 80e6, kBetween<kSmallest, 80e6>},
                                       {kSampleTimebaseEdge, kRising, kEdges},
                                       {kSampleTimebaseExports},
                                       {kStartDelay, 4.0},
                                       {kStartDelayUnits, kTicks, kOneOf<kTicks, kSeconds, kSamplePeriods>},
                                       {kRetriggerable, 0, kOnly<0u>},
                                       {kStartTriggerType, kNone, kOneOf<kNone, kDigitalEdge, kTime>},
                                       {kStartTriggerSource},
                                       {kStartTriggerEdge, kRising, kEdges},
                                       {kStartTriggerExports},
                                       {kFilter<kStartTriggerFilter>},
                                       {kPauseTriggerType, kNone, kOneOf<kNone, kDigitalLevel>},
                                       {kPauseTriggerSource},
                                       {kPauseTriggerLevel, kHigh, kOneOf<kHigh, kLow>},
                                       {kPauseTriggerExports},
                                       {kFilter<kPauseTriggerFilter>},
                                       {kSyncPulseType, kDigitalEdge, kOneOf<kDigitalEdge, kTime>},
                                       {kSyncPulseSource},
                                       {kSyncPulseExports},
                                       {kSyncPulseDelay, 0.0, kBetween<0.0, kLargest>},
                                       {kExtraSyncDelay, 0.0, kBetween<0.0, kLargest>},
                                       {kWatchdogInteraction, 1},
                                       {kSynchronizationRows}};
// The timebase rate is not in kClock because it differs: 12.8e6 here, with a limit of 13.1072e6,
// against 80e6 on the chassis. The timing type is kept out for the same reason, as the chassis
// also accepts on demand and starts with it.
constexpr tDefault kDeltaSigmaTiming[] = {{kClock},
                                          {kSampleTimingType, kSampleClock, kOnly<kSampleClock>},  // its codes are too wide for single writes
                                          {kSampleTimebaseRate, 12.8e6, kBetween<kSmallest, 13.1072e6>},
                                          {kModuleTimebaseRate, 12.8e6}};

// The chassis and both kinds of module share this table, so a row added for one of them reaches
// the others.
constexpr tDefault kDevice[] = {{kOutputBufferSize},
                                {kOutputOnboardBufferSize},
                                {kRegenerationMode, kRegenerate, kOneOf<kRegenerate, kDoNotRegenerate>},
                                {kOutputWaitMode, kWaitByPolling, kOneOf<kWaitByPolling, kWaitByYielding, kWaitWithTime>},
                                {kOutputWaitTime, 0.001, kWaitTimes},
                                {kChannelStatus<kOutputStatus10728>},
                                {kChannelStatus<kOutputStatus10730>},
                                {kChannelStatus<kOutputStatus10732>},
                                {kChannelStatus<kOutputStatus12475>},
                                {kChannelStatus<kOutputSyncLost>}};

// Network DMA as the default agrees with prefersNetworkDMA in the output record, and polling is
// the one alternative accepted. The transfer condition has to be one of the three codes listed.
constexpr tDefault kChassisChannel[] = {{kChannelType, kAnalogOutput, kOnly<kAnalogOutput>},
                                        {kOutputTransferMechanism, kNetworkDMA, kOneOf<kNetworkDMA, kPolled>},
                                        {kOutputTransferCondition, 10242, kOneOf<10239, 10240, 10242>},
                                        {kOutputBulkTransferSize},
                                        {kOutputBulkTransferCount},
                                        {kRegenerateOnboard, 0, kSwitch},
                                        {kOutputOption},
                                        {kChannel6438},
                                        {kSyncUnlockBehavior, kIgnoreSync, kOneOf<kMonitorSync, kIgnoreSync>}};
// Several defaults repeat the output record and should change with it: -10 and 10 are its bipolar
// range, 10.0 is the value in kReferences and 0.0 the one in kOffsets. Rows with kAnyNumber set no
// limits of their own, so a range outside +-10 V is not refused by this table.
constexpr tDefault kModuleChannel[] = {{kOutputMinimum, -10.0, kAnyNumber},
                                       {kOutputMaximum, 10.0, kAnyNumber},
                                       {kOutputUsage, kVoltage, kOneOf<kVoltage, kCurrent>},
                                       {kOutputVoltageUnits, kVolts, kOneOf<kVolts>},
                                       {kOutputCurrentUnits},
                                       {kOutputTerminalConfiguration, nKVRVTA100::kReferenced},
                                       {kDACRangeLow, -10.0, kAnyNumber},
                                       {kDACRangeHigh, 10.0, kAnyNumber},
                                       {kDACReferenceSource, kInternal, kOneOf<kInternal, kExternal>},
                                       {kDACReferenceTerminal},
                                       {kDACReferenceValue, 10.0, kAnyNumber},
                                       {kDACOffsetSource, kInternal, kOneOf<kInternal, kExternal>},
                                       {kDACOffsetTerminal},
                                       {kDACOffsetValue, 0.0, kAnyNumber},
                                       {kDACFlag},
                                       {kOutput304},
                                       {kOutput6192},
                                       {kOutputResolution, 16.0, kAnyNumber},
                                       {kOutputResolutionUnits, 10109},
                                       {kOutputIdleBehavior, 12528, kOneOf<12526, 12527, 12528>},
                                       {kOutputWidth},
                                       {kOutputWidthUnits, kSamplePeriods, kOneOf<kSamplePeriods, kSeconds>}};
}

// Replaces the chassis's output entries and leaves the rest of the variant alone. Calibration is
// set for modules but not here.
void addOutputsToChassis(tProductVariant& chassis) {
  chassis.channels.analogOutputs = kChassisOutputs;
  chassis.product.analogOutput = &kChassisOutputRecord;
  chassis.defaults.deviceAO = kDevice;
  chassis.defaults.timingAO = kChassisTiming;
  chassis.defaults.channelAO = kChassisChannel;
}

void addOutputsToModule(tProductVariant& module) {
  module.channels.analogOutputs = kModuleOutputs;
  module.product.analogOutput = &kModuleOutputRecord;
  module.calibration.retriever = "nKVOVX100::tBaseTVR_AOCalibrationDataRetriever";
  module.calibration.outputConstants = &kOutputConstants;
  module.defaults.deviceAO = kDevice;
  // The clock rows alone: start delay, triggers and exports have their defaults in the chassis's
  // table.
  module.defaults.timingAO = kClock;
  module.defaults.channelAO = kModuleChannel;
}

void addDeltaSigmaOutputsToModule(tProductVariant& module) {
  // Has to come first, because it writes the same three fields as the lines below and would undo
  // them if called later. Channels, calibration constants, device defaults and channel defaults
  // stay as it sets them.
  addOutputsToModule(module);
  module.product.analogOutput = &kDeltaSigmaOutputRecord;
  module.defaults.timingAO = kDeltaSigmaTiming;
  module.calibration.retriever = "nKVOVX100::tBaseTVR_AO_DSACalibrationDataRetriever";
}
}

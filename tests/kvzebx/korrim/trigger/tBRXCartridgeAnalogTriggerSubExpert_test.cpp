/*
 * Tests analog triggers from the attributes of a chassis down to the comparator modes and codes of
 * its modules. tSmallChannel and tSmallModule stand in for real channels and modules and let a
 * test choose range, scale and constants; tAnalogRig puts three such modules under one chassis. A
 * check runs in two phases: analyze selects the sub experts and lets the modules compile their
 * comparators, then finish compiles the chassis and commits the modules. verify joins both and
 * returns either the error or the comparator settings as text. analogTriggers uses a comparator
 * shared by a module's channels, channelComparators one for each channel.
 */
#include "tBRXCartridgeAnalogTriggerSubExpert.h"
#include "channels.h"
#include "lackOfMemory.h"
#include "tAICalibrationDataRetrievers.h"
#include "tScalingChannelExpert.h"
#include "tTestBank.h"
#include "triggerRig.h"

// The triggers of a chassis with the comparators of small modules, whose channels can have any range, scale and constants.
namespace nHostTest {
namespace {
using testing::Contains, testing::ElementsAre, testing::EndsWith, testing::IsEmpty, testing::StartsWith;
constexpr tAttributeHash kChannelKeys({kCoupling, kInputScaleName});
constexpr f64 kNaN = std::numeric_limits<f64>::quiet_NaN();

// Serves as its own scaler and its own source of calibration constants. Its fields are read again
// at each query, so a test can change them between two calls of verify.
struct tSmallChannel : tChannelExpert, virtual iBRXAIChannelQueries, nKVVIQ200::iChannelExpertScaler, iCalibrationDataRetriever {
  tSmallChannel(const tCIWString& name, u32 number, iTaskFacade& task, tStatus2& status)
      : tChannelExpert(name, &task, nullptr, status), number(number) {
    attributes.initialize(&task, kChannelKeys, status);
    attributes.add(std::tie(coupling, scaleName), status);
  }
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  const tCIWString& getName() const override { return name; }
  bool lacksFirstChannelCapability() const override { return false; }
  // Hands out the address of range, not a copy, so the channel has to outlive the scaling it
  // returns.
  tChannelScaling getScaling(tStatus2&) override { return {&range, this, minimum, 10.0}; }
  u32 getMultiplexerSelect(tStatus2&) override { return number; }
  // Constants given by a test go first, then the channel's own coefficients. With neither there is
  // no retriever, which is how a channel without calibration is made.
  iCalibrationDataRetriever* getCalibrationDataRetriever() const override {
    if (rangeConstants) return rangeConstants;
    return coefficients ? const_cast<tSmallChannel*>(this) : nullptr;
  }

  // Toward the device the value is divided: with a factor of -2 the user's level -2 is 1 V.
  // inverted is only ever set to 1 and is left alone otherwise, so the caller has to start it at
  // 0.
  f64 scaleValue(f64 value, u32, u32 mode, u32, u32* inverted, tStatus2&) override {
    if (inverted && factor < 0) *inverted = 1;
    return mode == kFromEndToHere ? value / factor : value * factor;
  }
  void initialize(const IkojObjectEZPtr&, const tProductDescriptor*, tStatus2&) override {}
  using tChannelExpert::initialize;
  void loadCalibrationData(tStatus2&) override {}
  // The coefficients are read unchecked; getCalibrationDataRetriever hands out this object only
  // while they have a value.
  void getScalingCoefficients(tVector<f64>& list, iChannelExpert&, tStatus2&) override { list = *coefficients; }

  u32 number;
  tScaledDecimalRange range{{-10}, {10}};
  iCalibrationDataRetriever* rangeConstants = nullptr;  // in place of its own
  std::optional<f64> minimum = -10.0;
  f64 factor = 1.0;  // user's units to a volt
  // First the offset in volts, then the volts of one code: 1 V gives (1 - 0) / 0.001 = 1000.
  std::optional<tVector<f64>> coefficients = tVector<f64>{0.0, 0.001};
  tAttribute<i32> coupling{kCoupling};
  tAttribute<tCIWString> scaleName{kInputScaleName};
};

// A module whose comparator is a real sub expert. It registers its own address with the rig, so it
// must stay where it was built; the array in tAnalogRig sees to that.
struct tSmallModule : virtual iBRXCartridgeAITimingExpert, virtual iTimingExpertWithQueryInterface, iCapsProvider {
  tSmallModule(tHolderRig& rig, const tGUID& device, u32 channelCount) : identity(identifyDevice(device, u"", rig.status)) {
    for (u32 i = 0; i < channelCount; ++i) {
      const tCIWString name = identity.name + formatWide("/ai%u", i);
      rig.task.setChannelExpert(name, channels.add(std::make_unique<tSmallChannel>(name, i, rig.task, rig.status), name, rig.status));
    }
    // Depends on the product's description: a module without an analog trigger gets no comparator,
    // and the methods below then do nothing.
    if (getCaps()->analogInput->analogTrigger) comparator.emplace().initialize(&rig.task, identity, channels, *rig.terminals, rig.status);
    rig.modules.push_back(this);
  }
  iAttribute* queryTimingAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryTimingAttributePtr(u32, tStatus2&) override { return nullptr; }
  using iTimingExpert::queryTimingAttributePtr;
  void exportTimingAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  void updateTimebaseDivisor(tStatus2&) override {}
  // First phase. Whether the acquisition is finite must be known before the comparator compiles,
  // as some triggers are refused without it.
  void updateFromChannels(tStatus2& status) override {
    if (!comparator) return;
    comparator->setFiniteAcquisition(isFinite, status);
    comparator->compile(status);
  }
  void compile(tStatus2& status) override {
    if (!comparator) return;
    comparator->commit(status);
    // The records are not emptied here, yet the tests expect those of the latest commit alone, so
    // addComparatorRecords has to replace what is there.
    comparator->addComparatorRecords(records, status);
  }
  u32 getSlotIndex() const override { return identity.slotIndex; }
  const tGUID& getDevice() const override { return identity.device; }
  const tProductDescriptor* getCaps() const override { return identity.product; }
  // Answers with the comparator whichever class is asked for, which is enough as the module has
  // nothing else to offer.
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return comparator ? &*comparator : nullptr; }

  const tDeviceIdentity identity;
  tModuleChannelList<tSmallChannel> channels;
  // Declared after the channels it was given, so it is destroyed before them.
  std::optional<tBRXCartridgeAnalogTriggerSubExpert> comparator;
  tVector<nKVOVR100::tAnalogComparatorRecord> records;
  bool isFinite = true;
};

// Two banks with a comparator and three channels each, then one of the family.
struct tAnalogRig : tHolderRig {
  // The base is built first, so the banks can enter themselves in its list of modules; initialize
  // then runs with the list complete. The sources start out as the first channel of the first
  // bank, which leaves a test only types and levels to set.
  explicit tAnalogRig(tTestWorld& world)
      : tHolderRig(world), banks{{*this, world.modules[0], 3}, {*this, world.modules[1], 3}, {*this, world.modules[2], 1}} {
    initialize(true, status);
    for (const auto key : {kStartAnalogSource, kStartWindowSource, kReferenceAnalogSource, kPauseAnalogSource, kPauseWindowSource})
      set(key, u"Dev1Bank1/ai0");
  }
  // The status is a parameter because the allocation test brings its own. The phases are separate
  // so that a test can change a source between them.
  void analyze(tStatus2& result) {
    triggers.selectSubExperts(result);
    for (tSmallModule& bank : banks) bank.updateFromChannels(result);
  }
  void finish(tStatus2& result) {
    compile(result);
    for (tSmallModule& bank : banks) bank.compile(result);
  }
  std::string verify() {  // the error, or mode and codes of the shared comparators
    analyze(status);
    finish(status);
    if (status != 0) return takeError();
    std::string text;
    // Goes through the settings until there are no more. Those of two modules would give "mode"
    // twice, so a single one in an expected text also means that no other module kept its
    // settings.
    for (std::size_t i = 0; const auto* settings = task.findSettings<nKVOVR100::tAnalogTriggerSettings>(i); ++i)
      text += formatText("mode %d: %u %u", settings->comparatorMode, settings->upperCode, settings->lowerCode).c_str();
    return text;
  }
  // Lists the first bank alone, as multiplexer select, level code, hysteresis code and slope.
  std::vector<std::array<i32, 4>> listRecords() const {
    std::vector<std::array<i32, 4>> list;
    for (const auto& one : banks[0].records) list.push_back({i32(one.multiplexerSelect), i32(one.levelCode), i32(one.hysteresisCode), one.slope});
    return list;
  }
  void setEdge(f64 level, f64 hysteresis, i32 slope = kRising) {
    set(kStartTriggerType, kAnalogEdge);
    set(kStartAnalogLevel, level);
    set(kStartAnalogHysteresis, hysteresis);
    set(kStartAnalogSlope, slope);
  }
  // The sources expand to ai2, ai0 and ai1 in this order, and the other lists follow it: the level
  // -0.5 with the falling slope belongs to ai0.
  void setMultiEdge() {
    set(kStartTriggerType, kAnalogMultiEdge);
    set(kStartMultiEdgeSources, u"Dev1Bank1/ai2,Dev1Bank1/ai0:1");
    set(kStartMultiEdgeLevels, {1, -0.5, 2});
    set(kStartMultiEdgeHystereses, {0.01, 0.01, 0.01});
    set(kStartMultiEdgeSlopes, {kRising, kFalling, kRising});
  }
  tSmallChannel& getChannel() { return *banks[0].channels.getAll()[0]; }
  tSmallModule banks[3];
};

struct analogTriggers : testing::Test {
  explicit analogTriggers(tTestBank::tKind kind = tTestBank::kSharedComparator) : bank(kind) {}
  // The bank comes before the world, which is built from its product number.
  tTestBank bank;
  tTestWorld world{tTestProducts::kChassis, {bank.getNumber(), bank.getNumber(), 0x7942}};
  tAnalogRig rig{world};
};
struct channelComparators : analogTriggers {
  channelComparators() : analogTriggers(tTestBank::kChannelComparators) {}
};
}

// The range from -10 to 10 V has 65536 codes. Level 1 is 11 / 20 * 65536 = 36044.8, so 36045; a
// rising edge puts the hysteresis of 0.1 below it, 10.9 / 20 * 65536 = 35717, a falling one above
// it, 36372. With the factor -2 the user's -2 and 0.2 are 1 V and 0.1 V, and the rising edge
// becomes a falling one. Level 10 would need code 65536, one more than there is.
TEST_F(analogTriggers, turnEdgesIntoModesAndCodes) {
  const struct {
    f64 level, hysteresis;
    i32 slope;
    f64 factor;
    const char* result;
  } rows[] = {{1, 0.1, kRising, 1, "mode 3: 36045 35717"},
              {1, 0.1, kFalling, 1, "mode 4: 36372 36045"},
              {1, 0, kRising, 1, "mode 1: 36045 36045"},
              {-10, 0, kFalling, 1, "mode 0: 0 0"},
              {-2, 0.2, kRising, -2, "mode 4: 36372 36045"},
              {10, 0, kRising, 1, "-200077 43=5014, 36=10, 115=9.99969482421875, 116=-10, 0=Dev1Bank1/ai0"},
              {-9.5, 0.6, kRising, 1, "-200077 43=5013, 36=0.6, 115=0.5, 116=0, 0=Dev1Bank1/ai0"},
              {0, 2.5, kRising, 1, "-200077 43=5013, 36=2.5, 115=2, 116=0, 0=Dev1Bank1/ai0"}};
  for (const auto& row : rows) {
    rig.getChannel().factor = row.factor;
    rig.setEdge(row.level, row.hysteresis, row.slope);
    EXPECT_EQ(rig.verify(), row.result);
    if (row.result[0] == 'm') {
      // One code is 20 / 65536 = 0.000305 V. Rounding moves a level by up to half of that and a
      // hysteresis, the difference of two codes, by up to one; the factor -2 doubles both, to
      // 0.000305 and 0.00061 in the user's units.
      EXPECT_NEAR(rig.get(kStartAnalogLevel), row.level, 4e-4);
      EXPECT_NEAR(rig.get(kStartAnalogHysteresis), row.hysteresis, 7e-4);
    }
  }
}

TEST_F(analogTriggers, followTheRangesAndTheHysteresisOfTheModule) {
  rig.set(kStartTriggerType, kAnalogEdge);
  rig.set(kStartAnalogLevel, 5.0);
  rig.getChannel().minimum = 0.0;
  // The channel measures from 0 to 10 V, but the comparator still covers -10 to 10: 15 / 20 *
  // 65536 = 49152. With the asymmetric range below it is 5 / 10 * 65536 = 32768.
  EXPECT_EQ(rig.verify(), "mode 1: 49152 49152");
  bank.analogTrigger.hasAsymmetricRange = true;
  EXPECT_EQ(rig.verify(), "mode 1: 32768 32768");

  // A tenth of the range, about 6553 codes, applies while the user has set no hysteresis: 32768 -
  // 6553 = 26215.
  bank.analogTrigger.automaticHysteresis = 0.1;
  EXPECT_EQ(rig.verify(), "mode 3: 32768 26215");
  rig.set(kStartAnalogLevel, 9.9);
  rig.set(kStartAnalogSlope, kFalling);
  // The level 9.9 is code 64881, and the hysteresis above it would pass the end, so the upper code
  // stops at 65535 where the user's own hysteresis would be refused.
  EXPECT_EQ(rig.verify(), "mode 4: 65535 64881");
  // A hysteresis of 0 set by the user differs from one not set: it switches the automatic one off.
  rig.set(kStartAnalogHysteresis, 0.0);
  EXPECT_EQ(rig.verify(), "mode 0: 64881 64881");

  // Without a minimum the channel's range is not known, and no code can be derived from a level.
  rig.getChannel().minimum.reset();
  EXPECT_EQ(rig.verify(), "-213706");
}

TEST_F(analogTriggers, correctLevelsWithTheConstantsOfTheRange) {
  // Those of a simulated module: its gain is that of 254 codes in place of 256.
  bank.converter.resolution = 8;
  bank.converter.isLeftJustified = false;
  tTVR_MCalCalibrationDataRetriever retriever;
  retriever.initialize(openStorageObject(world.hardware.addDevice(u"Dev2", 0x7945, true).banks[0]), &bank.product, rig.status);
  rig.getChannel().rangeConstants = &retriever;
  rig.setEdge(5, 0);
  // 5 V is a quarter of the 20 V, so the code is 32768 + 254 * 256 / 4 = 49024, where the ideal
  // gain would give 49152.
  EXPECT_EQ(rig.verify(), "mode 1: 49024 49024");
  // The constants belong to a range, and there are none for an empty one.
  rig.getChannel().range = {};
  EXPECT_EQ(rig.verify(), "-50150");
}

TEST_F(analogTriggers, invertForWindowsAndPauses) {
  rig.set(kPauseTriggerType, kAnalogWindow);
  rig.set(kPauseWindowTop, 2.0);
  rig.set(kPauseWindowBottom, -1.0);
  // The top is 12 / 20 * 65536 = 39322 and the bottom 9 / 20 * 65536 = 29491. The event is
  // inverted for a pause outside of what the condition asks for, so kOutsideWindow below gives a
  // plain route.
  EXPECT_EQ(rig.verify(), "mode 2: 39322 29491");
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1Bank1/AnalogComparisonEvent ~> /Dev1/ai/PauseTrigger"));
  rig.set(kPauseWindowCondition, kOutsideWindow);
  rig.getChannel().factor = -1;
  // The factor -1 mirrors the window from -1 and 2 to -2 and 1 V, so top and bottom change places:
  // 11 / 20 * 65536 = 36045 and 8 / 20 * 65536 = 26214.
  EXPECT_EQ(rig.verify(), "mode 2: 36045 26214");
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1Bank1/AnalogComparisonEvent -> /Dev1/ai/PauseTrigger"));
  EXPECT_NEAR(rig.get(kPauseWindowTop), 2.0, 2e-4);
  // An empty window is refused, and the error names both of its limits.
  rig.set(kPauseWindowBottom, 2.0);
  EXPECT_EQ(rig.verify(), "-200082 166=4982, 83=2\n166=4981, 83=2");
  rig.set(kPauseWindowBottom, -11.0);
  EXPECT_THAT(rig.verify(), StartsWith("-200077 43=4981"));

  rig.set(kPauseTriggerType, kAnalogLevel);
  rig.set(kPauseAnalogCoupling, kAC);
  EXPECT_EQ(rig.verify(), "mode 0: 32768 32768");
  EXPECT_EQ(rig.task.findSettings<nKVOVR100::tAnalogTriggerSettings>()->isACCoupled, 1);
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1Bank1/AnalogComparisonEvent ~> /Dev1/ai/PauseTrigger"));
}

TEST_F(analogTriggers, mustAgreeOnASharedComparator) {
  // Checks the kind of conflict at the start of the error and the two attributes with their values
  // at its end; what stands between depends on the set-up.
  const auto differ = [&](const char* attributes) {
    const std::string error = rig.verify();
    EXPECT_THAT(error, StartsWith("-201104 1="));
    EXPECT_THAT(error, EndsWith(std::string("\n[86]\n") + attributes));
  };
  rig.setEdge(1, 0);
  rig.set(kReferenceTriggerType, kAnalogEdge);
  rig.set(kReferenceAnalogLevel, 2.0);
  differ("166=5014, 83=1\n166=5154, 83=2");
  // Triggers have to agree in codes, not in the user's numbers: 11.00001 / 20 * 65536 rounds to
  // 36045 as well. The level read back is that of the code, 36045 * 20 / 65536 - 10.
  rig.set(kReferenceAnalogLevel, 1.00001);
  EXPECT_EQ(rig.verify(), "mode 1: 36045 36045");
  EXPECT_EQ(rig.get(kReferenceAnalogLevel), 1.00006103515625);

  rig.set(kReferenceAnalogCoupling, kAC);
  EXPECT_THAT(rig.verify(), testing::AllOf(StartsWith("-200452 1="), EndsWith("\n166=8757, 83=10045")));
  bank.analogTrigger.supportsACCoupling = true;
  differ("166=8755, 83=10050\n166=8757, 83=10045");
  // The differences pile up from here on and the error names just one pair. The type goes before
  // the source, then slope, hysteresis and coupling, so a new conflict hides the ones set earlier.
  rig.set(kReferenceAnalogHysteresis, 0.5);
  differ("166=5013, 83=0\n166=5153, 83=0.5");
  rig.set(kReferenceAnalogSlope, kFalling);
  differ("166=5015, 83=10280\n166=5155, 83=10171");
  rig.set(kReferenceAnalogSource, u"Dev1Bank1/ai1");
  differ("166=5016, 83=Dev1Bank1/ai0\n166=5156, 83=Dev1Bank1/ai1");
  rig.set(kPauseTriggerType, kAnalogWindow);
  differ("166=5011, 83=10099\n166=4966, 83=10103");
}

TEST_F(analogTriggers, leaveAModuleThatNoLongerHasTheirSource) {
  // Finds the modules that feel responsible for the trigger: of the six codes asked, a comparator
  // in use answers three with an operation, an idle one none.
  const auto listOwners = [&] {
    std::vector<u32> banks;
    for (u32 i = 0; i < 2; ++i) {
      nKVVIQ200::tItemList<tControlOperation> operations;
      for (const u32 code : {1, 4100, 2, 3, 4101, 4}) rig.banks[i].comparator->addControlOperations(code, operations, rig.status);
      if (!operations.items.empty()) banks.push_back(i);
      EXPECT_THAT(operations.items.size(), testing::AnyOf(0u, 3u));
    }
    return banks;
  };
  rig.setEdge(1, 0);
  rig.verify();
  EXPECT_THAT(listOwners(), ElementsAre(0));
  // The source moves to the other bank, in a different spelling. The first bank has to give up its
  // settings and operations, or both would drive the trigger.
  rig.set(kStartAnalogSource, u"dev1bank2/AI1");
  EXPECT_EQ(rig.verify(), "mode 1: 36045 36045");
  EXPECT_THAT(listOwners(), ElementsAre(1));

  // The third bank has no comparator, so its channel is no possible source, and the error lists
  // those that are.
  rig.set(kStartAnalogSource, u"Dev1Bank3/ai0");
  EXPECT_THAT(rig.verify(), StartsWith("-200265 166=5016, 83=Dev1Bank3/ai0\n42=Dev1Bank1/ai0"));
  rig.set(kStartTriggerType, kNone);
  EXPECT_EQ(rig.verify(), "");
  EXPECT_THAT(listOwners(), IsEmpty());
}

TEST_F(analogTriggers, needTheFirstChannelBehindAMultiplexer) {
  static constexpr const char* kInternal[] = {"_cjtemp"};
  // A comparator behind the multiplexer sees the channel selected at the time, so the first
  // channel is accepted as a source and the second is not.
  bank.frontEnd.isMultiplexed = true;
  bank.analogTrigger.internalChannels = kInternal;
  bank.analogTrigger.internalRange = {-2.5, 2.5};
  rig.setEdge(1, 0);
  EXPECT_EQ(rig.verify(), "mode 1: 36045 36045");
  rig.set(kStartAnalogSource, u"Dev1Bank1/ai1");
  EXPECT_THAT(rig.verify(), testing::AllOf(StartsWith("-201102 1="), EndsWith("\n166=5016, 83=Dev1Bank1/ai1\n42=Dev1Bank1/ai0; /Dev1Bank1/_cjtemp; "
                                                                              "Dev1Bank2/ai0; /Dev1Bank2/_cjtemp")));
  rig.set(kStartAnalogSource, u"Dev1Bank2/_cjtemp");
  EXPECT_EQ(rig.verify(), "-89000");  // it is found, but has no channel to calibrate the level

  rig.set(kStartTriggerType, kNone);
  rig.set(kReferenceWindowSource, u"Dev1Bank1/ai0");
  // A reference trigger is refused for both types while the bank scans several channels through
  // one multiplexer, and so is the pause trigger further down.
  for (const i32 type : {kAnalogWindow, kAnalogEdge}) {
    rig.set(kReferenceTriggerType, type);
    EXPECT_THAT(rig.verify(), testing::AllOf(StartsWith("-201123"), EndsWith("\n45=3")));
  }
  rig.set(kPauseTriggerType, kAnalogLevel);
  EXPECT_THAT(rig.verify(), StartsWith("-201103"));
  // With ai0 as the only channel left in the bank nothing is switched any more, and the same
  // set-up is accepted.
  for (const char16_t* name : {u"Dev1Bank1/ai1", u"Dev1Bank1/ai2"}) rig.banks[0].channels.remove(name);
  EXPECT_EQ(rig.verify(), "mode 1: 32768 32768");
}

TEST_F(analogTriggers, ofAnExclusiveKindTolerateNoOtherModule) {
  bank.analogTrigger.kind = 22;
  rig.setEdge(1, 0);
  // The expected error is raised and described the same way as the real one, so the comparison
  // covers the device it names: the third module, which is then taken off the list.
  tStatus2 expected;
  tError(-209831).value(world.modules[2], kUsageDevice).raise(expected);
  EXPECT_EQ(rig.verify(), describe(expected));
  rig.modules.pop_back();
  EXPECT_EQ(rig.verify(), "mode 1: 36045 36045");
}

TEST_F(analogTriggers, takeTheMastersTerminalOnASlave) {
  rig.setEdge(1, 0);
  rig.analyze(rig.status);
  pushValue(rig.syncRole, kClockSlave, rig.status);
  // The comparator was already chosen from the channel's name. compile has to read the source
  // again and route from the terminal it finds now, not from the first bank's own event.
  rig.set(kStartAnalogSource, u"/Dev1Bank2/AnalogComparisonEvent");  // as a strategy does between analysis and compile
  rig.finish(rig.status);
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1Bank2/AnalogComparisonEvent -> /Dev1/ai/StartTrigger"));
}

TEST_F(analogTriggers, cutWindowsToThePeriodsOfTheModules) {
  bank.input.triggerWindowRate = 4;
  rig.set(kStartTriggerWindow, 2.6);
  rig.verify();
  // The bank's rate of 4 allows 2.5, but a module that counts whole seconds leaves 2.0.
  EXPECT_EQ(rig.triggers.start.getTriggerWindow(rig.status), 2.0);  // the family's bank counts seconds
  EXPECT_EQ(rig.triggers.start.getRetriggerWindow(rig.status), -1.0);
  rig.modules.pop_back();
  rig.verify();
  // The value asked for is kept: 2.5 is 2.6 cut to quarters, 10 / 4, which the 2.0 from before
  // could not have given.
  EXPECT_EQ(rig.get(kStartTriggerWindow), 2.5);
  rig.set(kReferenceRetriggerWindow, -0.5);
  EXPECT_EQ(rig.verify(), "-209847");
}

TEST_F(channelComparators, giveARecordForEachSource) {
  using tRecord = std::array<i32, 4>;
  rig.setMultiEdge();
  EXPECT_EQ(rig.verify(), "");
  // Records come in the order of the sources, not of the channels. At 0.001 V a code the levels 1,
  // -0.5 and 2 V are 1000, -500 and 2000, and the hysteresis of 0.01 is 10.
  EXPECT_THAT(rig.listRecords(), ElementsAre(tRecord{2, 1000, 10, kRising}, tRecord{0, -500, 10, kFalling}, tRecord{1, 2000, 10, kRising}));
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1Bank1/AnalogComparisonEvent ~> /Dev1/ai/StartTrigger"));
  EXPECT_THAT(rig.get(kStartMultiEdgeCouplings), ElementsAre(0, 0, 0));

  rig.getChannel().coefficients = {1.0, 0.25};
  rig.setEdge(0.375, 0.1, kFalling);
  EXPECT_EQ(rig.verify(), "");
  // (0.375 - 1) / 0.25 = -2.5 is rounded to -3, and 0.1 / 0.25 = 0.4 to 0. The level read back is
  // 1 - 3 * 0.25 = 0.25.
  EXPECT_THAT(rig.listRecords(), ElementsAre(tRecord{0, -3, 0, kFalling}));
  EXPECT_EQ(rig.get(kStartAnalogLevel), 0.25);
  EXPECT_THAT(rig.listCommittedRoutes(), Contains("/Dev1Bank1/AnalogComparisonEvent -> /Dev1/ai/StartTrigger"));
  rig.getChannel().coefficients = {0.0, 1e-6};
  rig.verify();
  // At 1e-6 V a code even 0.1 V is 100000 codes, so both values are held at the ends of their 16
  // bits, signed for the level and unsigned for the hysteresis.
  EXPECT_THAT(rig.listRecords(), ElementsAre(tRecord{0, 32767, 65535, kFalling}));

  rig.set(kStartTriggerType, kNone);
  rig.verify();
  EXPECT_THAT(rig.listRecords(), IsEmpty());
}

TEST_F(channelComparators, refuseWhatTheyCannotDo) {
  const struct {
    std::function<void()> spoil;
    const char *start, *end;
  } rows[] = {{[&] {
                 // Two levels for three sources; the error gives both counts.
                 rig.set(kStartMultiEdgeLevels, {1, 2});
               },
               "-209826 166=12577, 45=3, 166=12579, 45=2", "45=2"},
              {[&] {
                 rig.set(kStartMultiEdgeLevels, {1, kNaN, 2});
               },
               "-200077 43=12579", "0=Dev1Bank1/ai0"},
              {[&] {
                 // The first hysteresis belongs to ai2, the first source, and that is the channel
                 // the error names.
                 rig.set(kStartMultiEdgeHystereses, {kNaN, 0, 0});
               },
               "-200077 43=12580", "0=Dev1Bank1/ai2"},
              {[&] { rig.set(kStartMultiEdgeSources, u"Dev1Bank1/ai0:1,Dev1Bank2/ai2"); }, "-209828 166=12577, 25=", "Dev1Bank2/ai2"},
              {[&] { rig.set(kStartMultiEdgeSources, u"Dev1Bank1/ai0:1,Dev1Bank1/AI0"); }, "-200489", "0=Dev1Bank1/AI0"},
              {[&] { rig.set(kStartMultiEdgeSources, u"Dev1Bank1/ai1:3"); }, "-200265", "Dev1Bank2/ai2"},
              {[&] { rig.banks[0].isFinite = false; }, "-201298", "[86]\n166=5011, 83=16108\n166=4864, 83=10123"},
              {[&] {
                 // With 0 volts to a code no level can be turned into one.
                 rig.getChannel().coefficients = {1.0, 0.0};
               },
               "-50150", ""},
              {[&] { rig.getChannel().coefficients.reset(); }, "-50150", ""},
              {[&] { bank.analogTrigger.hasChannelComparators = false; }, "-50150", ""},
              {[&] {
                 // This row has to stay last: the loop does not set the couplings back, and its
                 // first check would fail in a row after this one.
                 rig.set(kStartMultiEdgeCouplings, {kDC, kAC, kDC});
               },
               "-200452", "166=12581, 83=10045"}};
  for (const auto& row : rows) {
    rig.setMultiEdge();
    rig.banks[0].isFinite = bank.analogTrigger.hasChannelComparators = true;
    rig.getChannel().coefficients = {0.0, 0.001};
    // Shows that the row before has been undone, so that the error below comes from spoil alone.
    EXPECT_EQ(rig.verify(), "");
    row.spoil();
    EXPECT_THAT(rig.verify(), testing::AllOf(StartsWith(row.start), EndsWith(row.end)));
  }

  rig.set(kStartMultiEdgeCouplings, {kDC, kDC, kDC});
  rig.triggers.selectSubExperts(rig.status);
  // One slope is left for three sources after the selection is over. The bank has to compare the
  // lengths itself and answer with an error instead of reading past the end of the list.
  rig.set(kStartMultiEdgeSlopes, {kRising});  // behind the chassis's back
  rig.banks[0].updateFromChannels(rig.status);
  EXPECT_EQ(rig.takeCode(), -50150);
}

TEST(analogTriggersWithoutMemory, tellSoAndWorkAtTheNextTry) {
  for (const auto kind : {tTestBank::kSharedComparator, tTestBank::kChannelComparators}) {
    const tTestBank bank(kind);
    tTestWorld world(tTestProducts::kChassis, {bank.getNumber(), bank.getNumber(), 0x7942});
    std::optional<tAnalogRig> rig;
    const auto observe = [&] {
      // The comparators of the channels are described by records and not by these settings, so a
      // missing one counts as 0.
      const auto* settings = rig->task.findSettings<nKVOVR100::tAnalogTriggerSettings>();
      return testing::PrintToString(std::tuple(rig->listRecords(), settings ? settings->lowerCode : 0, rig->listCommittedRoutes()));
    };
    // A plain edge at 0 is verified first, then the set-up under test replaces it, so the tries
    // change a working trigger and do not start from nothing.
    const auto prepare = [&] {
      rig.emplace(world).setEdge(0, 0);
      rig->verify();  // the task has the settings; an add that failed would not be tried again
      kind == tTestBank::kSharedComparator ? rig->setEdge(1, 0.1) : rig->setMultiEdge();
    };
    EXPECT_EQ(sweepAllocations({.prepare = prepare,
                                .work = [&](tStatus2& status) { rig->analyze(status), rig->finish(status); },
                                .observe = observe,
                                .cleanUp = [&] { rig.reset(); }}),
              "");
  }
}
}

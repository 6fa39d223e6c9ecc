#include <gmock/gmock.h>
#include <cstdio>
#include "describeStatus.h"
#include "kvqyai/hostTest.h"
#include "kvqyai/tPlainSignals.h"
#include "kvwez/tCalibrationDataMap.h"
#include "lackOfMemory.h"
#include "tAITaskFacade.h"
#include "tBaseBRXCartridgeCalibrator.h"
#include "tCalibrating.h"
#include "tTestWorld.h"

using namespace nHostTest;
using namespace nKVWEZ110;
using namespace testing;
using nKVVUX100::newInstanceAs, nKVWEZPR4TUH100::tAITaskFacade, nKVWEZPR4TUH100::tCalibrationTaskFacade;

namespace nTest100 {
std::map<std::string, f64> stored;  // "external ai0 16 gain", "self date"
struct {
  std::map<i32, tCIWString> texts;  // by kTextField; none: no password
  i32 openingCode = 0, readingCode = 0;
  bool isOpen = false, isUpdating = false;
} storageState;

class tMemoryStorage : public iCalibrationStorage {
 public:
  void open(tStatus2& status) override {
    storageState.isOpen = true;
    status.setCode(storageState.openingCode, "test");
  }
  void close(tStatus2& status) override { storageState.isOpen &= status.isFatal(); }
  void setCalibrationKind(u32 newKind, tStatus2&) override { kind = newKind; }
  u32 getCalibrationKind(tStatus2&) override { return kind; }
  bool checkCalibrationArea(tStatus2&) override { return true; }
  void load(tStatus2&) override {}
  void beginUpdate(tStatus2&) override { storageState.isUpdating = true; }
  void endUpdate(tStatus2& status) override { storageState.isUpdating &= status.isFatal(); }
  void commit(tStatus2&) override {}
  void sendRequest270(tStatus2&) override {}
  void copyExternalToSelfCalibration(tStatus2& status) override {
    for (const auto& [name, value] : stored)
      if (name.starts_with("external")) tryAllocating(status, [&] { stored["self" + name.substr(8)] = value; });
  }
  void writeValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override {
    if (!status.isFatal()) storageState.texts[context.getValue(kTextField, status)] = tValue<tCIWString>(value, status).get();
  }
  void writeCalibrationValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override {
    tryAllocating(status, [&] { stored[getName(context)] = toNumber<u8, i16, u16, u32, i32, f32, f64>(value); });
  }
  void readValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override {
    status.setCode(storageState.readingCode, "test");
    const auto text = storageState.texts.find(context.getValue(kTextField, status));
    if (text != storageState.texts.end()) value.assign(tValue<tCIWString>(text->second), status);
  }
  void readCachedValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override {
    if (auto* gain = dynamic_cast<tValue<u32>*>(&value)) return gain->set(static_cast<u32>(stored[getName(context)]));
    value.assign(tValue<i32>(static_cast<i32>(stored[getName(context)])), status);
  }

 private:
  template <class... T>
  static f64 toNumber(const iValue& value) {  // a date: 0
    return ((dynamic_cast<const tValue<T>*>(&value) ? static_cast<f64>(static_cast<const tValue<T>&>(value).get()) : 0.0) + ...);
  }
  std::string getName(const tCalibrationContext& context) const {
    const std::string area = kind == kExternalCalibration ? "external " : "self ";
    const tCIWString* channel = context.peekValue(kPhysicalChannel);
    if (!channel) return area + (context.hasKey(kSelfCalibrationDate) || context.hasKey(kExternalCalibrationDate) ? "date" : "temperature");
    char range[16];
    std::snprintf(range, sizeof(range), " %g", *context.peekValue(kInputRangeHigh));
    return area + std::string(channel->begin(), channel->end()) + range + (*context.peekValue(kConstantKind) == kGain ? " gain" : " offset");
  }
  u32 kind = 0;
};

tContext makeMeasurement(const tCIWString& channel, i32 kind) {
  return tContext().with(kPhysicalChannel, channel).with(kInputRangeHigh, 10).with(kInputRangeLow, -10).with(kAcquisitionKind, kind);
}
tVector<tCalibrationContext> listStorageContexts(u32 kind) {
  const auto constant = [&](const tCIWString& channel, i32 constantKind, i32 type, const tCIWString& strategy) {
    return makeMeasurement(channel, kind == kExternalCalibration ? kAdjustPoint : kSelfCalibrationPoint)
        .with(kScalingPolynomial, {0.5, 2.0})
        .with(kConstantKind, constantKind)
        .with(kStorageType, type)
        .with(kStorageStrategyClass, strategy);
  };
  const tCIWString passThrough = u"nKVWEZPR4TUH100::tPassThroughFormattingStorageStrategy";
  tStatus2 status;
  return {constant(u"ai1", kOffset, kStoreF32, passThrough), constant(u"ai0", kOffset, kStoreF32, passThrough),
          constant(u"ai0", kGain, kStoreU16, u"nKVWEZPR4TUH100::tBaseScalingStorageStrategy").with(kScalingStrategyClass, passThrough),
          makeSelector(getKind(kind).dateKey, status), makeSelector(getKind(kind).temperatureKey, status)};
}
const tVector<tCalibrationContext> kStorageContexts[] = {listStorageContexts(kSelfCalibration), listStorageContexts(kExternalCalibration)};
const tContext kSelfMeasurement = makeMeasurement(u"ai0", kSelfCalibrationPoint).with(kDataSupplierClass, u"nTest100::tSupplier");

class tClient : public nKVWAJ120::iDriverClient, public tMemoryStorage, public iCalibrationInfoProvider, public nKVWEZ100::iCalibrationTemperature {
  void initialize(tDriverProxy&, tStatus2&) override {}
  void finalize(tStatus2&) override {}
  void reset(tStatus2&) override {}
  tObject* queryInterface(const tClass&, tStatus2&) override { return this; }
  f64 getTemperature(tStatus2&) override { return 24.5; }
  void getAttribute(const tCalibrationContext&, u32 id, iValue& value, tStatus2& status) override {
    if (id == kDataCollectorClass) return value.assign(tValue<tCIWString>(u"nKVWEZPR4TUH100::tDataCollector"), status);
    value.assign(tValue<u32>(4), status);
  }
  void getAcquisitionContexts(const tCalibrationContext& adjustment, tVector<tCalibrationContext>& contexts, tStatus2& status) override {
    contexts.push_back(tCalibrationContext::merge(kSelfMeasurement, adjustment, status));
  }
  void getStorageContexts(u32 kind, tVector<tCalibrationContext>& contexts, tStatus2&) override {
    contexts = kStorageContexts[kind == kExternalCalibration];
  }
};

class tSupplier : public iCalibrationDataSupplier {  // the first sample is the reference, or 3; the second one the rate, or 5
  void initialize(const tDriverProxy*, tStatus2&) override {}
  void acquireData(const tCalibrationContext& acquisition, tCalibrationDataMap& data, tStatus2& status) override {
    const f64 *reference = acquisition.peekValue(kReferenceValue), *rate = acquisition.peekValue(kSampleRate);
    tCalibrationDataMap::tValues values;
    values.push_back(tValuePtr(tValue<tVector<f64>>({reference ? *reference : 3.0, rate ? *rate : 5.0}).clone(status)));
    data.setValues(acquisition, values, status);
  }
};
}
KV_REGISTER_CLASS(nTest100::tClient);
KV_REGISTER_CLASS(nTest100::tSupplier);
using namespace nTest100;

namespace {
struct tProcedure {
  tProcedure() {
    stored.clear();
    storageState = {};
    addDriver(world.chassis, u"Dev1", {"", "nTest100::tClient", ""});
    tDriverProxy proxy(world.chassis, world.status);
    manager->initialize(&proxy, world.status);
  }
  void calibrate(const tContext* point, i32 action, tStatus2& status) {
    u32 handle = 0;
    manager->openExternalCalibration(u"any", handle, status);
    auto* collector = objectCast<iCalibrationDataCollector>(manager->queryInterface(nKVVUX100::classOf<iCalibrationDataCollector>(), status));
    if (point) collector->collectData(*point, status);
    tLocalStatus own(status);
    if (handle != 0) manager->closeExternalCalibration(status.isFatal() ? 1 : action, handle, own);
  }
  tTestWorld world{0x7945, {0x7944}};
  const std::unique_ptr<iCalibrationManager> manager{newInstanceAs<iCalibrationManager>("nKVWEZPR4TUH100::tCalibrationManager", world.status)};
  const tContext point = tContext().with(kAcquisitionKind, kAdjustPoint);
};
}

TEST(tCalibrationManager, storesWhatWasCollectedAndNothingElse) {
  tProcedure user;
  tStatus2& status = user.world.status;
  user.manager->selfCalibrate(status);
  EXPECT_THAT(stored, ElementsAre(Pair("self ai0 10 gain", 10), Pair("self ai0 10 offset", 6.5), Key("self date"), Pair("self temperature", 24.5)));
  stored.clear();
  user.calibrate(&user.point, 1, status);
  user.calibrate(nullptr, 0, status);
  EXPECT_THAT(stored, ElementsAre(Key("external date"), Key("external temperature"), Key("self date"), Key("self temperature")));
  user.calibrate(&user.point, 0, status);
  EXPECT_THAT(stored, AllOf(SizeIs(8), Contains(Pair("external ai0 10 offset", 6.5)), Contains(Pair("self ai0 10 gain", 10))));
  EXPECT_EQ(status, 0);

  const auto before = stored;
  const std::pair<tContext, i32> faults[] = {{user.point.with(kReferenceValue, 1e39), -50175},
                                             {user.point.with(kReferenceValue, 7).with(kSampleRate, 1e9), -50175},  // the gain, behind a good offset
                                             {user.point.with(kDataSupplierClass, u"nKVWEZPR4TUH100::tBaseDataSupplier"), -88306},
                                             {user.point.with(kDataSupplierClass, u"nTest100::tClient"), -89000},
                                             {user.point.with(kDataSupplierClass, u"nTest100::tClient"), -89000}};
  for (const auto& fault : faults) {
    EXPECT_EQ(codeOfCall([&](tStatus2& own) { user.calibrate(&fault.first, 0, own); }), fault.second);
    EXPECT_FALSE(storageState.isOpen || storageState.isUpdating);
    EXPECT_EQ(stored, before);
  }
  u32 none = 0;
  user.manager->closeExternalCalibration(0, none, status);
  EXPECT_EQ(status, -200112);
}

TEST(tCalibrationManager, guardsWithEitherPassword) {
  tProcedure user;
  const auto open = [&](const tWString& password) {
    u32 handle = 0;
    const i32 code = codeOfCall([&](tStatus2& status) { user.manager->openExternalCalibration(password, handle, status); });
    EXPECT_EQ(handle != 0, code == 0);
    if (handle != 0) user.manager->closeExternalCalibration(1, handle, user.world.status);
    return code;
  };
  user.manager->changeExternalCalibrationPassword(u"any", u"Ab1", user.world.status);
  for (const std::size_t blanks : {0, 4}) {
    storageState.texts[kSecondPassword] = tCIWString(blanks, u'\0');
    for (const char16_t* wrong : {u"", u"ab1", u"Ab", u"Ab1z"}) EXPECT_EQ(open(wrong), -200110);
  }
  storageState.texts[kPassword].push_back(u'\0');
  storageState.texts[kSecondPassword] = u"x";
  EXPECT_THAT((std::vector{open(u"Ab1"), open(u"x"), open(u"X")}), ElementsAre(0, 0, -200110));

  storageState.readingCode = -50405;  // a field that can't be read is not an empty one
  EXPECT_EQ(open(u""), -50405);
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { user.manager->changeExternalCalibrationPassword(u"", u"new", status); }), -50405);
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { user.manager->getCalibrationTemperature(1, status); }), -200445);
  EXPECT_FALSE(storageState.isOpen || storageState.isUpdating);
  storageState.readingCode = 0;
  EXPECT_EQ(open(u"new"), -200110);
}

TEST(tCalibrationManager, keepsAnOpenCalibrationOverASelfCalibrationAndRestoresNoDamagedTable) {
  tProcedure user;
  tStatus2& status = user.world.status;
  u32 handle = 0;
  user.manager->openExternalCalibration(u"", handle, status);
  EXPECT_EQ(codeOfCall([&](tStatus2& own) { user.manager->openExternalCalibration(u"", handle, own); }), -225346);
  objectCast<iCalibrationDataCollector>(user.manager->queryInterface(nKVVUX100::classOf<iCalibrationDataCollector>(), status))
      ->collectData(user.point.with(kReferenceValue, 4), status);
  user.manager->selfCalibrate(status);
  user.manager->closeExternalCalibration(0, handle, status);
  EXPECT_EQ(stored["external ai0 10 offset"], 8.5);

  user.manager->selfCalibrate(status);
  for (const auto& [openingCode, result, offset] : {std::tuple(200046, -200157, 6.5), {0, 0, 8.5}}) {
    storageState.openingCode = openingCode;
    EXPECT_EQ(codeOfCall([&](tStatus2& own) { user.manager->restoreExternalCalibrationConstants(own); }), result);
    EXPECT_EQ(stored["self ai0 10 offset"], offset);
  }
  EXPECT_EQ(status, 0);
}

TEST(tCalibrationManager, letsNoDamagedTablePassForGood) {
  tProcedure user;
  const auto calibrate = [&](std::initializer_list<const char16_t*> channels) {
    stored.clear();
    return codeOfCall([&](tStatus2& status) {
      u32 handle = 0;
      user.manager->openExternalCalibration(u"", handle, status);
      auto* collector = objectCast<iCalibrationDataCollector>(user.manager->queryInterface(nKVVUX100::classOf<iCalibrationDataCollector>(), status));
      for (const char16_t* channel : channels) collector->collectData(user.point.with(kPhysicalChannel, channel), status);
      status.clear();
      user.manager->closeExternalCalibration(0, handle, status);
    });
  };
  storageState.openingCode = 200046;  // the external table
  for (const auto& channels : {std::initializer_list<const char16_t*>{}, {u"ai0"}}) {
    EXPECT_EQ(calibrate(channels), -200157);
    EXPECT_THAT(stored, IsEmpty());
  }
  EXPECT_EQ(calibrate({u"ai0", u"ai1"}), 200046);
  EXPECT_THAT(stored, Contains(Key("external ai1 10 offset")));
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { user.manager->selfCalibrate(status); }), -200157);
  storageState.openingCode = 200047;  // the other one, which a calibration overwrites
  EXPECT_EQ(calibrate({u"ai0"}), 200047);
  EXPECT_FALSE(storageState.isOpen || storageState.isUpdating);
}

TEST(tPassThroughFormattingStorageStrategy, storesOnlyWhatFitsTheWidth) {
  constexpr struct {
    i32 type;
    f64 value;
    i32 result;
    f64 kept;
  } kCases[] = {{kStoreU8, 255.9, 0, 255},   {kStoreU8, -1, 0, 255},      {kStoreU8, 300, -50175, 0},   {kStoreU8, -129, -50175, 0},
                {kStoreI16, -1.5, 0, -1},    {kStoreI16, 65535, 0, -1},   {kStoreU32, 4e9, 0, 4e9},     {kStoreU32Other, 5e9, -50175, 0},
                {kStoreI32, NAN, -50175, 0}, {kStoreF32, NAN, -50175, 0}, {kStoreF32 + 1, 1, -50003, 0}};
  tStatus2 made;
  const std::unique_ptr<iCalibrationStorageStrategy> strategy(
      newInstanceAs<iCalibrationStorageStrategy>("nKVWEZPR4TUH100::tPassThroughFormattingStorageStrategy", made));
  const tContext offset = makeMeasurement(u"ai0", kAdjustPoint).with(kConstantKind, kOffset);
  tCalibrationDataMap data;
  tCalibrationDataMap::tValues values(1);  // the samples may also stand second
  values.push_back(tValuePtr(tValue<tVector<f64>>(tVector<f64>{0.0}).clone(made)));
  data.setValues(offset, values, made);
  tMemoryStorage storage;
  const auto store = [&](const tContext& context) { return codeOfCall([&](tStatus2& status) { strategy->store(context, data, &storage, status); }); };
  for (const auto& [type, value, result, kept] : kCases) {
    stored.clear();
    EXPECT_EQ(store(offset.with(kScalingPolynomial, {value}).with(kStorageType, type)), result) << value;
    EXPECT_EQ(stored["self ai0 10 offset"], kept) << value;
  }
  EXPECT_EQ(store(offset), -50150);
  EXPECT_EQ(store(offset.with(tAttributeKey<f64>{kScalingPolynomial}, 1)), -89000);
}

TEST(tCalibrationManager, tellsOfLackOfMemory) {
  std::optional<tProcedure> user;
  EXPECT_EQ(sweepAllocations({.prepare = [&] { user.emplace(); },
                              .work = [&](tStatus2& status) { user->calibrate(&user->point, 0, status); },
                              .observe = [] { return PrintToString(stored); },
                              .cleanUp = [&] { user.reset(); },
                              .stride = 3}),
            "");
}

TEST(tCalibrationDataMap, keepsMeasurementsWithMoreKeysApart) {
  const tContext plain = makeMeasurement(u"ai0", kAdjustPoint), timed = plain.with(kSampleRate, 5);
  tStatus2 status;
  tCalibrationDataMap data;
  tCalibrationDataMap::tValues values;
  for (const auto& [context, count] : {std::pair(&timed, 1u), {&plain, 2u}, {&plain, 3u}})
    data.setValues(*context, tCalibrationDataMap::tValues(count), status);
  EXPECT_EQ(data.getEntries().size(), 2);
  EXPECT_TRUE(data.getValues(plain.with(kReferenceValue, 1), values, status) && values.size() == 3);
  EXPECT_TRUE(data.getValues(timed, values, status) && values.size() == 1);
  EXPECT_TRUE(tCalibrationContext::lessThan(timed, plain.with(kCoupling, kDC)));  // the larger key first
  EXPECT_FALSE(data.getValues(tContext(), values, status));
  EXPECT_EQ(status, -50150);
}

TEST(tCalibrationTaskFacade, setsUpAndReadsATask) {
  tTestWorld world(0x7945, {0x7944});
  addPlainChannels(u"Dev1Bank1", u"ai0:1, ao0");
  const tPlainSignals signals([](const tCIWString& channel, u64 sample) { return (channel.back() == u'1' ? 10.5 : 0.5) + static_cast<f64>(sample); });
  const tContext context = tContext()
                               .with(kInputRangeHigh, 5)
                               .with(kInputRangeLow, -5)
                               .with(kSampleRate, 1000)
                               .with(kContextSamplesPerChannel, 3)
                               .with(kReadTimeout, 2.5)
                               .with(kOutputMaximum, 4)
                               .with(tAttributeKey<f64>{kCoupling}, 1);
  const std::unique_ptr<tAITaskFacade> input(newInstanceAs<tAITaskFacade>("nKVWEZPR4TUH100::tAITaskFacade", world.status));
  tVector<tVector<f64>> samples;
  const auto read = [&](tStatus2& status, u64 count = 3) {
    input->createTask(u"", status);
    input->addChannels(u"Dev1Bank1/ai0:1", kVoltage, status);
    input->configure(context, status);
    input->readScaledSamples(samples, count, status);
    input->destroyTask(status);
  };
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { input->verifyTask(status); }), -50004);
  takeTaskCalls();
  EXPECT_EQ(codeOfCall(read), 0);
  EXPECT_THAT(takeTaskCalls(), IsSupersetOf<tNString>({"1 set 6109 5", "1 set 6110 -5", "1 set 4932 1000", "1 set 4880 3", "1 set 4644 2.5"}));
  EXPECT_THAT(samples, ElementsAre(ElementsAre(0.5, 1.5, 2.5), ElementsAre(10.5, 11.5, 12.5)));
  EXPECT_EQ(sweepAllocations({.prepare = [&] { samples = {}; }, .work = read, .observe = [&] { return PrintToString(samples); }, .stride = 7}), "");
  for (const u64 tooMany : {u64{1} << 62, u64{1} << 63}) EXPECT_EQ(codeOfCall([&](tStatus2& status) { read(status, tooMany); }), -50352);
  const tPlainSamples onlyTwo(0, 2);
  EXPECT_EQ(codeOfCall(read), -200697);

  takeTaskCalls();
  const std::unique_ptr<tCalibrationTaskFacade> output(newInstanceAs<tCalibrationTaskFacade>("nKVWEZPR4TUH100::tAOTaskFacade", world.status));
  for (int twice = 0; twice < 2; ++twice) output->createTask(u"", world.status);
  output->addChannels(u"Dev1Bank1/ao0", kVoltage, world.status);
  output->configure(context, world.status);
  EXPECT_THAT(takeTaskCalls(), IsSupersetOf<tNString>({"1 destroy", "2 channel Dev1Bank1/ao0 10322 10102", "2 set 4486 4"}));
}

TEST(tBaseBRXCartridgeCalibrator, bindsNoProductThatLacksARecord) {
  using nKVOVR100::tBaseBRXCartridgeCalibrator;
  void (*const removals[])(tProductVariant&) = {
      [](tProductVariant& bank) { bank.product.calibration = nullptr; }, [](tProductVariant& bank) { bank.product.analogInput = nullptr; },
      [](tProductVariant& bank) { bank.calibration.ranges = nullptr; }, [](tProductVariant& bank) { bank.calibration.inputConstants = nullptr; }};
  tMemoryStorage storage;
  for (const char* name : {"nKVOVR100::tP4420Calibrator", "nKVOVR100::tQ628Calibrator", "nKVOVR100::tQ658Calibrator"})
    for (const auto& remove : removals) {
      SCOPED_TRACE(name + (" " + std::to_string(&remove - removals)));
      tProductVariant bank(0x7940, 0x7940);
      remove(bank);
      tStatus2 made;
      const std::unique_ptr<tBaseBRXCartridgeCalibrator> calibrator(newInstanceAs<tBaseBRXCartridgeCalibrator>(name, made));
      EXPECT_EQ(codeOfCall([&](tStatus2& status) { calibrator->bind(bank.product, storage, "", u"Dev1Bank1", status); }), -50004);
      EXPECT_EQ(codeOfCall([&](tStatus2& status) { calibrator->collectData(makePoint(u"Dev1Bank1/ai0", 0), status); }), -50004);
    }
}

namespace {
class aQ628Calibrator : public Test {
 protected:
  aQ628Calibrator() {
    using tRanges = nKVOVRLP100::tCalRanges;
    static constexpr tScaledDecimalRange k16{{-16}, {16}}, k60{{-60}, {60}}, k5{{-5}, {5}}, kSmall{{-65, -3}, {65, -3}},
        kAmperes{{-20, -3, kCurrentQuantity}, {20, -3, kCurrentQuantity}}, kRatio{{-22, -3, kRatioQuantity}, {22, -3, kRatioQuantity}};
    constexpr tRanges::tLimits kWide{1e7, 0, -1e7, 1e7, 1e6, 0};
    static constexpr tRanges::tEntry<tRanges::tLimits> kLimits[] = {{&k16, kWide},    {&k60, kWide},      {&k5, kWide},
                                                                    {&kSmall, kWide}, {&kAmperes, kWide}, {&kRatio, kWide}};
    static constexpr tRanges::tEntry<tRanges::tFormat> kFormats[] = {{&kSmall, {-9, -15}}, {&k16, {-9, -12}}, {&kRatio, {-9, -15}}};
    static constexpr tRanges kRanges{kLimits, kFormats};
    addPlainChannels(u"Dev1Bank1", u"ai0:1");
    variant.calibration.canAdjust = true;
    variant.calibration.ranges = &kRanges;
    stored.clear();
    storageState = {};
    calibrator->bind(variant.product, storage, "", u"Dev1Bank1", status);
  }
  void select(f64 limit, i32 usage = kVoltage) {
    calibrator->setSetupContext(makePoint(both, 0).with(kInputMinimum, -limit).with(kInputMaximum, limit).with(kInputUsage, usage), status);
  }
  void takeAllPoints(f64 codesPerUnit, f64 codeOfZero) {
    for (const f64 reference : askPoints(calibrator.get(), makePoint(both, 0), status)) {
      const tPlainSamples samples(std::round(codesPerUnit * reference + codeOfZero));
      calibrator->collectData(makePoint(both, reference), status);
    }
  }
  std::string takeStatus() { return describe(std::exchange(status, {})); }

  using tCalibrator = nKVOVR100::tBaseBRXCartridgeCalibrator;
  tTestWorld world{0x7945, {0x7944}};
  tStatus2& status = world.status;
  tProductVariant variant{0x7944, 0x7944};
  tMemoryStorage storage;
  const std::unique_ptr<tCalibrator> calibrator{newInstanceAs<tCalibrator>("nKVOVR100::tQ628Calibrator", status)};
  const tCIWString both = u"Dev1Bank1/ai0:1";
};
}

TEST_F(aQ628Calibrator, fitsRangesAndDerivesOthersFromThem) {
  for (const f64 limit : {16, 5}) {
    select(limit);
    const std::vector<f64> points = askPoints(calibrator.get(), makePoint(both, 0), status);
    EXPECT_EQ(points, (limit == 16 ? std::vector{-12.0, 0.0, 12.0} : std::vector{0.0, 1.0, 3.0}));
    for (const f64 volts : points) {  // the small range takes RMS values
      const tPlainSignals signals([&](const tCIWString&, u64 sample) { return 470000 * (limit == 5 && sample % 2 ? -volts : volts) + 700; });
      calibrator->collectData(makePoint(both, volts), status);
    }
  }
  select(60);
  EXPECT_EQ(codeOfCall([&](tStatus2& own) { calibrator->collectData(makePoint(both, 400000), own); }), -201494);
  EXPECT_EQ(codeOfCall([&](tStatus2& own) { calibrator->collectData(makePoint(u"Dev1Bank1/ai1", 405000), own); }), -201501);
  calibrator->collectData(makePoint(u"Dev1Bank1/ai1", 400000), status);
  calibrator->storeData(kExternalCalibration, status);
  EXPECT_EQ(status, 0);
  const std::map<std::string, f64> expected{{"external ai0 16 gain", 2127659}, {"external ai0 16 offset", 1489361},
                                            {"external ai0 5 gain", 2127659},  {"external ai0 5 offset", 1489361},
                                            {"external ai1 60 gain", 7978719}, {"external ai1 60 offset", 5585102}};
  EXPECT_THAT(stored, AllOf(IsSupersetOf(expected), Not(Contains(Key("external ai0 60 gain")))));

  calibrator->clearData(status);  // a range can't be derived from one that was never calibrated
  stored.clear();
  calibrator->collectData(makePoint(u"Dev1Bank1/ai1", 400000), status);
  EXPECT_EQ(codeOfCall([&](tStatus2& own) { calibrator->storeData(kExternalCalibration, own); }), -200157);
  EXPECT_THAT(stored, Not(Contains(Key("external ai1 60 gain"))));

  using tLine = std::array<std::pair<f64, f64>, 3>;  // references and their codes
  const tLine kOneReference{{{5, 700}, {5, 702}, {5, 699}}}, kOnlyItsGainFits{{{-12, 2e7}, {0, 3e7}, {12, 4e7}}};
  for (const tLine& line : {kOneReference, kOnlyItsGainFits}) {
    calibrator->clearData(status);
    select(16);
    for (const auto& [reference, code] : line) {
      const tPlainSamples samples(code);
      calibrator->collectData(makePoint(both, reference), status);
    }
    EXPECT_EQ(codeOfCall([&](tStatus2& own) { calibrator->storeData(kExternalCalibration, own); }), -200157);
    EXPECT_THAT(stored, Not(Contains(Key("external ai0 16 gain"))));
  }
  select(10);
  EXPECT_THAT(describe(status), MatchesRegex("-201298.*171=-16; -0.065; -5; -60,.*171=16; 0.065; 5; 60"));
}

TEST_F(aQ628Calibrator, derivesTheCurrentFromItsShuntAndExcitesABridge) {
  select(0.065);
  takeAllPoints(1.1e8, 700);
  select(0.02, kCurrent);
  takeTaskCalls();
  calibrator->collectData(makePoint(both, 0), status);
  EXPECT_THAT(takeTaskCalls(), IsEmpty());

  const auto kExcitesAFullBridge =
      IsSupersetOf({HasSubstr("set 6132 10200"), HasSubstr("set 6133 3.3"), HasSubstr("set 6134 10322"), HasSubstr("set 135 10182")});
  select(0.022, kBridge);
  EXPECT_THAT(takeTaskCalls(), kExcitesAFullBridge);
  takeAllPoints(3e8, -1000);
  EXPECT_THAT(takeTaskCalls(), kExcitesAFullBridge);

  calibrator->storeData(kExternalCalibration, status);
  EXPECT_EQ(takeStatus(), "0");
  const std::map<std::string, f64> expected{{"external ai0 0.065 gain", 9090909}, {"external ai0 0.065 offset", 6363},
                                            {"external ai0 0.02 gain", 3020235},  {"external ai1 0.02 offset", 2113},
                                            {"external ai1 0.022 gain", 3333333}, {"external ai1 0.022 offset", -3333}};
  EXPECT_THAT(stored, IsSupersetOf(expected));
}

TEST_F(aQ628Calibrator, takesPointsOnlyForTheRangeAndChannelsOfItsSetup) {
  const auto ask = [&] { return askPoints(calibrator.get(), makePoint(both, 0), status), takeStatus(); };
  const auto collect = [&](const tCIWString& channels) { return calibrator->collectData(makePoint(channels, 400000), status), takeStatus(); };
  select(16, kResistance);
  EXPECT_EQ(takeStatus(), "-200077 43=1685, 36=10278, 19=10322; 10134; 15908");
  EXPECT_EQ(ask(), "-201497");
  EXPECT_EQ(collect(both), "-201005");
  select(0.02, kCurrent);
  EXPECT_EQ(ask(), "-201499");
  EXPECT_EQ(collect(u"Dev1Bank1/ai1"), "-200461 133=Dev1Bank1/ai1, 171=Dev1Bank1/ai0; Dev1Bank1/ai1");
  select(60);
  EXPECT_EQ(collect(u"Dev1Bank1/ai2"), "-201500");
}

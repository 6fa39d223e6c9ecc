#include "tBRXCartridgeEEPROMRuntimeManager.h"
#include <gmock/gmock.h>
#include "eepromFields.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using nKVJOK100::tValue;

namespace {
constexpr char kEEPROM[] = "nKVOVR100::tBRXCartridgeEEPROMSupervisor";

class anEEPROM : public testing::Test {
 protected:
  anEEPROM() : module(world.modules[1]), proxy(module, status), memory(world.hardware.getModule(module).eeprom) {}
  ~anEEPROM() override { EXPECT_EQ(status, 0); }

  template <class T = tBRXCartridgeEEPROMRuntimeManager>
  std::unique_ptr<T> open() {
    auto manager = std::make_unique<T>();
    manager->bindDriverProxy(&proxy, status);
    manager->openRuntime(status);
    return manager;
  }
  tCalibrationContext nameConstant(const char16_t* channel, i32 kind) {
    tCalibrationContext context;
    context.setValue(kPhysicalChannel, channel, status);
    context.setValue(kConstantKind, kind, status);
    return context;
  }
  template <class K>
  tCalibrationContext name(tAttributeKey<K> key, const nKVJOK100::tValuePtr& value = {}) {
    tCalibrationContext context;
    context.setValue(key.id, value, status);
    return context;
  }
  tVector<u8> getStoredImage() const {
    return std::get<tVector<u8>>(*nKVZODCF100::tObjectTable::getInstance().findValue(module, nKVZODCF100::kPropertyEEPROMImage));
  }

  tStatus2 status;
  tTestWorld world{0x7945, {0x7944, 0x7944}};
  const tGUID module;
  tDriverProxy proxy;
  tVector<u8>& memory;
};

tVector<tVector<u8>> listWrites(const tRecorder& recorder) {
  tVector<tVector<u8>> writes;
  for (const tRecordedRequest& request : recorder.getRequests())
    if (request.supervisorClassName == kEEPROM && (request.code == kWriteNow || request.code == kWriteBatched)) writes.push_back(request.request);
  return writes;
}
}

TEST_F(anEEPROM, isReachedThroughTheModulesProcessor) {
  const tRecorder recorder;
  auto manager = open();
  EXPECT_EQ(recorder.listRequests(),
            "device 19, device 11, tBRXCartridgeActionBitSupervisor 720, tBrindleBatchSupervisor 490, tBRXCartridgeSPISupervisor 1, "
            "tBRXCartridgeMiscSupervisor 1, tBRXCartridgeProcessorSupervisor 1, tBrindleBatchSupervisor 491, tBRXCartridgeEEPROMSupervisor 1, "
            "tBRXCartridgeEEPROMSupervisor 261, tBRXCartridgeEEPROMSupervisor 286, tBRXCartridgeEEPROMSupervisor 267, "
            "tBRXCartridgeEEPROMSupervisor 263");
  tNString supervisors;
  for (const tRecordedSettings& settings : recorder.getSettings())
    supervisors += settings.supervisorClassName.substr(settings.supervisorClassName.find("::") + 2) + " ";
  EXPECT_EQ(supervisors,
            "tConnectionReestablishingSupervisor tBRXChassisWatchdogManagerSupervisor tBRXCartridgeEEPROMSupervisor tBRXCartridgeSPISupervisor "
            "tBRXCartridgeActionBitSupervisor tBRXCartridgeProcessorSupervisor tBRXCartridgeMiscSupervisor tBrindleBatchSupervisor ");
  const auto* bus = recorder.findSettings<tBRXCartridgeSPISettings>("nKVOVR100::tBRXCartridgeSPISupervisor");
  ASSERT_TRUE(bus);
  EXPECT_EQ(std::tuple(bus->mode, bus->clockDivisor, bus->chipSelect, bus->pins), std::tuple(2, 80u, 1, 1008u));

  const tRecorder closing;
  manager->closeRuntime(status);
  manager->closeRuntime(status);
  EXPECT_EQ(closing.listRequests(),
            "tBRXCartridgeEEPROMSupervisor 4, tBrindleBatchSupervisor 490, tBRXCartridgeProcessorSupervisor 4, tBRXCartridgeMiscSupervisor 4, "
            "tBRXCartridgeSPISupervisor 4, tBrindleBatchSupervisor 491");
  manager->load(status);
  EXPECT_EQ(status, kStatusUnexpected);
  manager->endUpdate(status.clear());
  manager->setRuntimeOptions(1, status);
  const tRecorder reopening;
  manager->openRuntime(status);
  EXPECT_FALSE(reopening.findSettings<nKVWAJ100::tPrimitiveSettings>("nKVYIF100::tConnectionReestablishingSupervisor"));
}

TEST_F(anEEPROM, isClosedWhenItsOpeningFails) {
  for (const u32 code : {1u, 261u, 267u}) {
    world.hardware.failRequest(kEEPROM, code, -50999);
    auto manager = open();
    EXPECT_EQ(status, -50999);
    EXPECT_EQ(getRuntimeCount(), 0u);
    status.clear();
  }
  memory[20] = 0;
  open();
  EXPECT_EQ(status, -200152);
  status.clear();
  world.hardware.setReply(kEEPROM, 286, 256 << 20);
  const tRecorder recorder;
  open();
  EXPECT_EQ(status, kErrorBeyondEEPROM);
  EXPECT_THAT(recorder.listRequests(), testing::Not(testing::HasSubstr(" 267")));  // reads no image of that size
  status.clear();
}

TEST_F(anEEPROM, keepsWhatIsWritten) {
  const struct {
    tCalibrationContext context;
    std::shared_ptr<iValue> value, empty;
  } cases[] = {{name(kExternalCalibrationDate), std::make_shared<tValue<tJZTimeAbsolute>>(tJZTimeAbsolute{0, 3900000000}),
                std::make_shared<tValue<tJZTimeAbsolute>>()},
               {name(kSelfCalibrationTemperature), std::make_shared<tValue<f64>>(-10.0), std::make_shared<tValue<f64>>()},
               {name(kTextField, nKVJOK100::tValuePtr(new tValue<i32>(kPassword))), std::make_shared<tValue<tCIWString>>(u"Key1"),
                std::make_shared<tValue<tCIWString>>()},
               {nameConstant(u"ai3", kGain), std::make_shared<tValue<u32>>(0xFEDCBA98), std::make_shared<tValue<u32>>()},
               {nameConstant(u"ai0", kOffset), std::make_shared<tValue<i32>>(-5), std::make_shared<tValue<i32>>()}};
  for (const i32 kind : {kSelfCalibration, kExternalCalibration})
    for (const auto& [context, value, empty] : cases) {
      auto manager = open();
      manager->setCalibrationKind(static_cast<u32>(kind), status);
      manager->writeValue(context, *value, status);
      manager.reset();
      EXPECT_EQ(getStoredImage(), memory);

      auto again = open();  // any wrong checksum would be a warning
      again->setCalibrationKind(static_cast<u32>(kind), status);
      again->readValue(context, *empty, status);
      EXPECT_TRUE(value->equals(*empty));
      const tRecorder recorder;
      again->readCachedValue(context, *empty, status);
      EXPECT_TRUE(value->equals(*empty));
      EXPECT_EQ(recorder.listRequests(), "");
      EXPECT_EQ(status, 0);
    }
}

TEST_F(anEEPROM, keepsShortConstantsInTheByteOrderOfItsProduct) {
  constexpr tConstantFormat kShort{.gainType = kU16, .offsetType = kI16};
  constexpr u32 kInMemoryOrder = 1 << 8, kSecondPair = 104 + 32 + 15 + 4;
  for (const auto& [order, bytes] : {std::pair(0u, std::array<u8, 4>{0xFF, 0xFB, 0x12, 0x34}), {kInMemoryOrder, {0xFB, 0xFF, 0x34, 0x12}}}) {
    tProductVariant variant(0x7944, 0x7944);
    variant.calibration.inputConstants = &kShort;
    variant.calibration.layout |= order;
    const tAddedProduct added{variant.product, variant.defaults};
    open()->writeValue(nameConstant(u"ai1", kOffset), tValue<i16>(-5), status);
    open()->writeValue(nameConstant(u"ai1", kGain), tValue<u16>(0x1234), status);
    EXPECT_THAT(std::span(memory).subspan(kSecondPair, 4), testing::ElementsAreArray(bytes));
    tValue<i16> offset;
    open()->readValue(nameConstant(u"ai1", kOffset), offset, status);
    EXPECT_EQ(offset.get(), -5);
  }
}

TEST_F(anEEPROM, roundsAndCuts) {
  auto manager = open();
  const auto writeAndRead = [&]<class T>(const tCalibrationContext& context, const T& value) {
    tValue<T> stored;
    manager->writeCalibrationValue(context, tValue<T>(value), status);
    manager->commit(status);
    manager->readValue(context, stored, status);
    return stored.get();
  };
  for (const auto& [written, read] : {std::pair(23.9, 23.0), std::pair(-0.5, 0.0), std::pair(-10.9, -10.0)})
    EXPECT_EQ(writeAndRead(name(kSelfCalibrationTemperature), written), read);
  constexpr u64 kHalf = u64{1} << 63;
  for (const auto& [written, read] : {std::pair(0, 0), std::pair(1, 2)})
    EXPECT_EQ(writeAndRead(name(kSelfCalibrationDate), tJZTimeAbsolute{kHalf, written}), (tJZTimeAbsolute{0, read}));
  const tCalibrationContext text = name(kTextField, nKVJOK100::tValuePtr(new tValue<i32>(kInfoText)));
  EXPECT_EQ(writeAndRead(text, tCIWString(u"Bridge")).view(), u"Brid");
  EXPECT_EQ(writeAndRead(text, tCIWString(u"AB")).view(), std::u16string_view(u"AB\0\0", 4));
}

TEST_F(anEEPROM, endsATextAsItsProductDoes) {
  const struct {
    tInformationTypeRecord texts;
    u8 behind;  // the bytes behind the four characters, which an earlier row may have left
    i32 code;
  } rows[] = {{{.terminator = 0x2121}, 0x21, 0}, {{.hasTerminator = false}, 0x21, 0}, {{.encoding = 1}, 0x21, kStatusUnexpected}, {{}, 0, 0}};
  for (const auto& row : rows) {
    tProductVariant variant(0x7944, 0x7944);
    variant.calibration.informationType = &row.texts;
    const tAddedProduct added{variant.product, variant.defaults};
    auto manager = open();
    tStatus2 own;
    manager->writeString(kInfoText, u"wxyz", own);
    EXPECT_EQ(own, row.code);
    const u8 kEnd[] = {0, 'y', 0, 'z'};
    const auto text = std::ranges::search(memory, kEnd);
    ASSERT_FALSE(text.empty());
    EXPECT_EQ(*text.end(), row.behind);
  }
}

TEST_F(anEEPROM, getsAChecksumWithEachChange) {
  auto manager = open();
  const tCalibrationContext gain = nameConstant(u"ai1", kGain);
  const u8 address = 104 + 32 + 15 + 8 + 4, checksumAddress = 104 + 32 + 15 + 32;  // of the self-calibration
  const tRecorder first;
  manager->writeValue(gain, tValue<u32>(0x1234), status);
  EXPECT_THAT(listWrites(first), testing::ElementsAre(tVector<u8>{address, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0x12, 0x34},
                                                      tVector<u8>{checksumAddress, 0, 0, 0, 1, 0, 0, 0, memory[checksumAddress]}));
  const tRecorder second;
  manager->writeValue(gain, tValue<u32>(0x1234), status);
  EXPECT_EQ(listWrites(second).size(), 1u);

  manager->writeValue(gain, tValue<f64>(1.0), status);
  EXPECT_EQ(status, kStatusNoInterface);
  manager->writeValue(name(kHeaderField), tValue<u32>(1), status.clear());
  EXPECT_EQ(status, kStatusNotSupportedValue);
  status.clear();
}

TEST_F(anEEPROM, tellsOfDamageAndLeavesIt) {
  constexpr u32 kDateOfSelfCalibration = 104 + 32;
  memory[kDateOfSelfCalibration] ^= 1;
  const tRecorder recorder;
  auto manager = open();
  EXPECT_EQ(status, 200047);
  tValue<tJZTimeAbsolute> date;
  manager->readValue(name(kSelfCalibrationDate), date, status.clear());
  EXPECT_EQ(status, 200047);
  EXPECT_TRUE(listWrites(recorder).empty());
  status.clear();
}

TEST_F(anEEPROM, showsAWriteThatFailedHalfWay) {
  struct tUnlucky : tBRXCartridgeEEPROMRuntimeManager {
    void recordAccess(u32 address, std::span<const u8> bytes, tStatus2& own) override {
      tBRXCartridgeEEPROMRuntimeManager::recordAccess(address, bytes, own);
      hardware->failRequest(kEEPROM, kWriteNow, -50999);  // the next one: the checksum
    }
    tSimulatedHardware* hardware = nullptr;
  };
  auto manager = open<tUnlucky>();
  manager->hardware = &world.hardware;
  manager->writeValue(nameConstant(u"ai1", kGain), tValue<u32>(7), status);
  EXPECT_EQ(status, -50999);
  status.clear();
  manager.reset();
  EXPECT_EQ(getStoredImage(), memory);
  open();
  EXPECT_EQ(status, 200047);
  status.clear();
}

TEST_F(anEEPROM, getsBackWhatAnAccessHasOverwritten) {
  const tVector<u8> before = memory;
  auto manager = open();
  const auto write = [&] {
    manager->beginUpdate(status);
    manager->writeCalibrationValue(nameConstant(u"ai1", kGain), tValue<u32>(7), status);
    manager->commit(status);
  };
  write();
  world.hardware.failRequest(kEEPROM, kWriteBatched, -50999);
  manager->writeEEPROMByte(kWriteBatched, 1000, 7, status);
  EXPECT_EQ(status, -50999);
  memory[1000] = 7;  // the request arrived, only its answer didn't
  manager->undoWrites(status.clear());
  EXPECT_EQ(memory, before);

  write();
  manager->endUpdate(status);
  manager->undoWrites(status);
  EXPECT_NE(memory, before);
}

TEST_F(anEEPROM, restoresTheExternalCalibration) {
  auto manager = open();
  manager->setCalibrationKind(kExternalCalibration, status);
  manager->writeCalibrationValue(nameConstant(u"ai2", kOffset), tValue<i32>(42), status);
  manager->copyExternalToSelfCalibration(status);
  EXPECT_EQ(manager->getCalibrationKind(status), u32{kExternalCalibration});
  manager->setCalibrationKind(kSelfCalibration, status);
  tValue<i32> offset;
  manager->readValue(nameConstant(u"ai2", kOffset), offset, status);
  EXPECT_EQ(offset.get(), 42);
  EXPECT_FALSE(manager->checkCalibrationArea(status));
  EXPECT_EQ(status, kStatusNotSupportedValue);
  manager->closeRuntime(status.clear());
  EXPECT_TRUE(manager->checkCalibrationArea(status));
}

TEST_F(anEEPROM, refusesConstantsOfNoKnownType) {
  const tProductDescriptor& bank = *findProductDescriptor(0x7944, status);
  tCalibrationRecord calibration = *bank.calibration;
  calibration.layout = 0b101101;  // constants by small ranges, and one block for other timing modes
  tInputRecord input = *bank.analogInput;
  input.model = 8;
  tProductDescriptor product = bank;
  product.calibration = &calibration;
  product.analogInput = &input;
  const tAddedProduct added(product, {});
  auto manager = open();
  tCalibrationContext context = nameConstant(u"ai0", kOffset);
  context.setValue(kInputRangeHigh, 2.5, status);
  context.setValue(kInputRangeLow, -2.5, status);
  context.setValue(kADCTimingMode, 0, status);
  tValue<i32> offset;
  manager->readValue(context, offset, status);
  EXPECT_EQ(status, kStatusNotSupportedValue);
  status.clear();
}

TEST_F(anEEPROM, isLeftAloneByAManagerThatWroteNothing) {
  const tVector<u8> before = getStoredImage();
  memory[1000] = 1;
  open();
  EXPECT_EQ(getStoredImage(), before);
}

TEST(aSimulatedEEPROM, needsNoLayout) {
  tStatus2 status;
  tSimulatedHardware hardware;
  const tGUID module = hardware.addDevice(u"Dev1", 0x7941, true).banks[0];
  tVector<u8>& memory = hardware.getModule(module).eeprom;
  memory = tVector<u8>(1024);
  const tDriverProxy proxy(module, status);
  tBRXCartridgeEEPROMRuntimeManager manager;
  manager.bindDriverProxy(&proxy, status);
  manager.openRuntime(status);
  manager.writeEEPROMByte(kWriteBatched, 9, 7, status);
  manager.commit(status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(memory[9], 7);
}

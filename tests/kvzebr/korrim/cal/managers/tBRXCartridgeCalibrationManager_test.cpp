/*
 * Exercises the calibration managers of the banks, real and simulated, and checks the result both
 * in the samples a task reads and in the bytes of the module's EEPROM. tBank holds the simulated
 * world, the opened driver and the manager. Its open, take and close calls follow a user's path:
 * open, collect reference points, then store with action 0 or discard with 1. Opening puts default
 * constants into the self table, so whatever ends the calibration has to store new ones or bring
 * the old ones back. Several tests repeat this path with failing requests, damaged bytes or lack
 * of memory.
 */
#include <gmock/gmock.h>
#include "describeStatus.h"
#include "kvqyai/utilities.h"
#include "lackOfMemory.h"
#include "tAcquisition.h"
#include "tBaseBRXCartridgeCalibrator.h"
#include "tCalibrating.h"
#include "tTestWorld.h"

using namespace nHostTest;
using namespace testing;
using nKVWEZ110::iCalibrationDataCollector;

namespace nTest100 {
// Stands in for a product's calibrator during self-calibration. At a self-calibration point
// adjust() names the object itself as the committing strategy, and commit() then writes the gain,
// so the 77 shows up in the EEPROM only if the manager goes through both steps.
class tSelfCalibrator : public nKVOVR100::tBaseBRXCartridgeCalibrator, nKVOVR100::iCalConstantCommittalStrategy {  // gives ai0 the gain 77
  void adjust(tCalibrationContext& context, tStatus2& status) override {
    if (context.getValue(kAcquisitionKind, status) == kSelfCalibrationPoint) constantCommittal = this;
  }
  void commit(u32, iCalibrationStorage& constants, tStatus2& status) override {
    constants.writeCalibrationValue(tContext().with(kPhysicalChannel, u"ai0").with(kConstantKind, kGain), tValue<u32>(77), status);
  }
};
}
// Registered under its qualified name, since restoresAndSelfCalibrates selects the calibrator by
// that string.
KV_REGISTER_CLASS(nTest100::tSelfCalibrator);

namespace {
// An input takes six bytes, three for the offset and three for the gain. For ai5 the gain begins
// at the table's address + 5 * 6 + 3. The two tables lie 82 bytes apart.
constexpr u32 kExternalTable = 103, kSelfTable = 185;  // where an OV-P4420 bank has its constants
constexpr char16_t kInput[] = u"Dev1Bank1/ai0";

class tBank {  // a user with the calibration manager of "Dev1Bank1"
 public:
  explicit tBank(u32 product = 0x7940, bool isSimulated = false) : world(product + 1, {product}) {
    // Has to be set before bringUp(), so that the driver is opened on a bank already marked as
    // simulated.
    if (isSimulated) setStoredValue(bank, nKVZODCF100::kPropertySimulated, i64{1});
    // The input's error: a slope of 1.01 and an offset of 0.0005 V, so 0.05 V arrives as 0.051 V
    // until the bank is calibrated.
    module.inputs[0] = {nullptr, 1.01, 0.0005};
    bringUp();
  }
  ~tBank() { endManager(); }
  void bringUp() {
    auto* client = objectCast<nKVWAJ120::iDriverClient>(openDriver(bank, status));
    broker =
        objectCast<nKVWEZ100::iCalibrationManagerBroker>(client->queryInterface(nKVVUX100::classOf<nKVWEZ100::iCalibrationManagerBroker>(), status));
    manager = broker->createCalibrationManager(status);
  }
  void endManager() { broker->destroyCalibrationManager(status); }
  void takeDown() {
    endManager();
    closeDriver(bank, status);
    // Empties the published image, so that the next bring-up cannot live on what this one left
    // behind.
    setStoredValue(bank, nKVZODCF100::kPropertyEEPROMImage, tVector<u8>());
  }
  void restart() {
    takeDown();
    bringUp();
  }
  // Asked for anew at each use, because restart() replaces the manager and with it the collector.
  // The status of its own keeps the query from touching the one under test.
  iCalibrationDataCollector* getCollector() {
    tStatus2 own;
    return objectCast<iCalibrationDataCollector>(manager->queryInterface(nKVVUX100::classOf<iCalibrationDataCollector>(), own));
  }
  // The status is reset as the argument is passed, so the returned code belongs to this call
  // alone. A positive code is a warning, and callers that accept one compare with >= 0.
  i32 open(const tWString& password = u"") { return manager->openExternalCalibration(password, handle, status = {}), status; }
  i32 close(i32 action) { return manager->closeExternalCalibration(action, handle, status = {}), status; }
  i32 collect(const tContext& point) { return getCollector()->collectData(point, status = {}), status; }
  // The reference is what the user claims to have connected, applied is what the input really
  // gets. Giving two different values plays a user's mistake.
  i32 take(f64 reference, f64 applied) {
    module.inputs[0].signal = makeSteady(applied);
    return collect(makePoint(kInput, reference));
  }
  i32 takeAll(f64 reference) {  // on every input
    for (u32 input = 0; input < 8; ++input) module.inputs[input].signal = makeSteady(reference);
    return collect(makePoint(u"Dev1Bank1/ai0:7", reference));
  }
  // Takes the two points that the manager asks for, 0 and 0.07 V, and stops at the first error.
  // This covers ai0 alone, which is not enough to repair a table with a damaged gain.
  bool takeBoth() { return open() >= 0 && take(0, 0) >= 0 && take(0.07, 0.07) >= 0; }
  bool takeBothOfAll() { return open() >= 0 && takeAll(0) >= 0 && takeAll(0.07) >= 0; }
  f64 read() {  // of 0.05 V
    module.inputs[0].signal = makeSteady(0.05);
    tAcquisition task(kInput);
    const std::vector<f64> values = task.read(1, 1);
    // An acquisition without samples gives its status code as the value, so a failed comparison
    // shows the error and no index runs past the end.
    return values.empty() ? task.status.getCode() : values[0];
  }
  u32 getField(u32 address, u32 size = 3) const {
    u32 value = 0;
    // The first byte is the highest, so 0x55 0x55 0x55 gives 5592405, the default gain.
    for (u32 i = 0; i < size; ++i) value = value << 8 | module.eeprom[address + i];
    return value;
  }
  // True when the image in the object table equals the module's EEPROM byte for byte. The property
  // has to exist already, as the pointer is followed without a check.
  bool isPublished() const {
    return std::get<tVector<u8>>(*nKVZODCF100::tObjectTable::getInstance().findValue(bank, nKVZODCF100::kPropertyEEPROMImage)) == module.eeprom;
  }

  tManualClock clock;
  // The bank and the module are taken from the world, so it has to be declared before them.
  tTestWorld world;
  const tGUID bank = world.modules[0];
  tSimulatedModule& module = world.hardware.getModule(bank);
  tStatus2 status;
  nKVWEZ100::iCalibrationManagerBroker* broker = nullptr;
  nKVWEZ110::iCalibrationManager* manager = nullptr;
  // Filled by open() and 0 again after a close, so a test that needs the old token has to copy it
  // first.
  u32 handle = 0;
};
// The tolerance is far below the uncalibrated error of 0.001 V, so a bank on default constants
// cannot pass.
const auto kIsRight = DoubleNear(0.05, 1e-7);
}

TEST(tP4420CalibrationManager, makesABankReadRight) {
  const tAdjustableBank adjustable;
  tBank user;
  EXPECT_NEAR(user.read(), 0.051, 1e-7);
  EXPECT_THAT(askPoints(user.getCollector(), makePoint(kInput, 0), user.status), ElementsAre(0.0, 0.07));
  // The second round calibrates a bank that is already right and expects the same constants, which
  // shows that the new ones are not reckoned on top of the old.
  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(user.takeBoth()) << describe(user.status);
    ASSERT_EQ(user.close(0), 0);
    for (const u32 table : {kExternalTable, kSelfTable}) {
      // The offset of 0.0005 V puts the constant 40265 above the default 8388608. The gain undoes
      // the slope: 5592405 / 1.01 is about 5537034. The third field is the gain of ai1, which was
      // not calibrated and keeps its default.
      EXPECT_NEAR(user.getField(table), 8428873, 2);
      EXPECT_NEAR(user.getField(table + 3), 5537034, 2);
      EXPECT_EQ(user.getField(table + 9), 5592405);
    }
    EXPECT_THAT(user.read(), kIsRight);
    // The constants have to work without the manager, and after the restart they have to come from
    // the EEPROM again.
    user.endManager();
    EXPECT_THAT(user.read(), kIsRight);
    user.restart();
    EXPECT_THAT(user.read(), kIsRight);
  }
  // An input has to exist and match exactly: ai8 is past the last input, AI0 differs in case, and
  // the last name belongs to another bank.
  for (const char16_t* other : {u"Dev1Bank1/ai8", u"Dev1Bank1/AI0", u"Dev1Bank1/_cjtemp0", u"Dev2Bank1/ai0"})
    EXPECT_EQ(user.collect(makePoint(other, 0)), -200444);
}

TEST(tP4420CalibrationManager, keepsTheOldConstantsWhenACalibrationIsDiscardedOrRefused) {
  const tAdjustableBank adjustable;
  tBank user;
  ASSERT_TRUE(user.takeBoth() && user.close(0) == 0);
  // Five ways to leave a calibration without a result. The fourth tries to store after the point
  // at 0 alone, one of two. The last claims 0.07 V while 0 V is applied, so both references
  // measure the same and no gain follows from them.
  const std::function<void()> endings[] = {[&] { EXPECT_EQ(user.close(1), 0); }, [&] { EXPECT_EQ(user.close(2), 0); },
                                           [&] { user.endManager(), user.bringUp(); },
                                           [&] {
                                             user.close(0);
                                             EXPECT_EQ(describe(user.status), "-201368 404=1, 405=2");
                                           },
                                           [&] {
                                             user.take(0.07, 0);
                                             EXPECT_EQ(user.close(0), -200157);
                                           }};
  for (const auto& end : endings) {
    ASSERT_EQ(user.open(), 0);
    const u32 token = user.handle;
    // While a calibration is open the self table holds the defaults, so that the points are
    // measured uncorrected. This is what the ending has to undo.
    EXPECT_EQ(std::pair(user.getField(kSelfTable), user.getField(kSelfTable + 3)), std::pair(8388608u, 5592405u));
    user.take(0, 0);
    end();
    EXPECT_THAT(user.read(), kIsRight);
    EXPECT_TRUE(user.isPublished());
    // The copied token must no longer lead to anything once the calibration has ended, whichever
    // way it went.
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { nKVQYAI100::tTokenManager::getPointer(token, status); }), -50150);
  }
}

TEST(tP4420CalibrationManager, commitsTheDefaultsAndWritesTheOldTableBackOnce) {
  // The defaults are written byte by byte, 20 constants of 3 bytes, while the way back rewrites a
  // whole table of 82 bytes.
  constexpr u32 kConstantBytes = 20 * 3, kTableBytes = 82, kWrite = 265, kCommit = 269;
  const tAdjustableBank adjustable;
  tBank user;
  ASSERT_TRUE(user.takeBoth() && user.close(0) == 0);
  // Started after the first calibration, so that the requests counted are those of the opening and
  // the discard.
  const tRecorder recorder;
  ASSERT_TRUE(user.open() == 0 && user.close(1) == 0);
  std::vector<std::pair<u32, u32>> writes;  // codes, and how often each comes in a row
  for (const tRecordedRequest& request : recorder.getRequests()) {
    if (request.code != kWrite && request.code != kCommit) continue;
    // Requests with the same code in a row are folded into one entry. A second commit or an
    // interleaved write would therefore show up as an extra pair or a higher count.
    if (writes.empty() || writes.back().first != request.code) writes.emplace_back(request.code, 0);
    ++writes.back().second;
  }
  EXPECT_THAT(writes, ElementsAre(Pair(kWrite, kConstantBytes), Pair(kCommit, 1), Pair(kWrite, kTableBytes), Pair(kCommit, 1)));
}

TEST(tP4420CalibrationManager, survivesEachFailingRequest) {
  const tAdjustableBank adjustable;
  for (const bool isLasting : {false, true})
    for (u32 n = 1, hasCome = true; hasCome; n += getSweepStride(23)) {
      SCOPED_TRACE(std::to_string(n) + (isLasting ? " and all behind it" : ""));
      tBank user;
      ASSERT_TRUE(user.takeBoth() && user.close(0) == 0);
      // A new error for the input makes old and new constants tell apart: 0.05 V arrives as 0.0492
      // V, which the old constants turn into about 0.0482 V.
      user.module.inputs[0] = {nullptr, 0.99, -0.0003};
      const f64 old = user.read();
      user.world.hardware.failNthRequest(n, -50405, isLasting);
      // A calibration whose points failed is discarded. One that was taken counts as stored only
      // if the close succeeds too.
      const bool isTaken = user.takeBoth(), isStored = user.close(isTaken ? 0 : 1) >= 0 && isTaken;
      // Asked before the next line replaces the setting that the question is about.
      hasCome = user.world.hardware.hasNthRequestCome();
      user.world.hardware.failNthRequest(0, 0);
      if (isStored) {
        EXPECT_THAT(user.read(), kIsRight);
      }
      // After a single failure the roll-back can still get through, so the old reading has to
      // return exactly, before the restart and after it.
      if (!isTaken && !isLasting) {
        EXPECT_EQ(user.read(), old);
        user.status.clear();
        user.restart();
        EXPECT_EQ(user.read(), old);
      }
      ASSERT_TRUE(user.takeBothOfAll() && user.close(0) >= 0) << describe(user.status);  // a table that was cut off needs all its inputs
      EXPECT_THAT(user.read(), kIsRight);
    }
}

// After a failed request a bank corrects its samples by the old constants or by the new ones, never by a mixture, and one of the two
// passwords opens it. When all requests fail from there on, the next bring-up may warn instead.
TEST(tP4420CalibrationManager, keepsWhatIsGoodWhicheverRequestFails) {
  constexpr char16_t kOld[] = u"Old", kNew[] = u"New4";
  constexpr u32 kInputs = 8;
  const tAdjustableBank adjustable;
  tBank user;
  // Touches the first count inputs and leaves the others as they are, so a second call can lay a
  // different slope over some of them.
  const auto setErrors = [&](u32 count, f64 slope) {
    for (u32 input = 0; input < count; ++input) user.module.inputs[input] = {nullptr, slope, 0.0005};
  };
  const auto readAll = [&] {
    for (u32 input = 0; input < kInputs; ++input) user.module.inputs[input].signal = makeSteady(0.05);
    return tAcquisition(u"Dev1Bank1/ai0:7").read(1, kInputs);
  };
  const auto changePassword = [&](const tWString& from, const tWString& to) {
    user.manager->changeExternalCalibrationPassword(from, to, user.status = {});
  };
  setErrors(kInputs, 1.01);
  ASSERT_TRUE(user.takeBothOfAll() && user.close(0) == 0);
  changePassword(u"", kOld);
  // The state that each run starts from: calibrated on eight inputs and locked with the old
  // password.
  const tVector<u8> good = user.module.eeprom;

  const auto open = [&] { ASSERT_GE(user.open(kOld), 0); };
  const auto takeOne = [&] {
    open();
    ASSERT_TRUE(user.take(0, 0) >= 0 && user.take(0.07, 0.07) >= 0);
  };
  const auto takeAll = [&] {
    open();
    ASSERT_TRUE(user.takeAll(0) >= 0 && user.takeAll(0.07) >= 0);
  };
  const auto store = [&] { user.close(0); };
  const auto restore = [&] { user.manager->restoreExternalCalibrationConstants(user.status = {}); };
  // Enters a temperature and closes without a point, so the constants have to stay while the table
  // around them is written again.
  const auto verify = [&] { user.open(kOld) >= 0 && user.collect(makePoint(u"", 31, kTemperatureEntry)) >= 0 && user.close(0) >= 0; };
  // One row for each kind of work. prepare runs before the failure is armed, so the sweep counts
  // the requests from work onwards. driftedInputs tells how many inputs get a new error and so
  // read differently by old and new constants.
  const struct {
    const char* name;
    u32 quickStride, driftedInputs;
    std::function<void()> prepare, work;
    bool isDamaged = false;
  } kWorks[] = {{"one input", 43, 1, takeOne, store},
                {"all inputs", 43, kInputs, takeAll, store},
                {"a damaged table", 43, kInputs, takeAll, store, true},
                {"a discarded calibration", 43, 0, open, [&] { user.close(1); }},
                {"a verification", 43, 0, [] {}, verify},
                {"a restore", 43, 0, [] {}, restore},
                {"a new password", 5, 0, [] {}, [&] { changePassword(kOld, kNew); }}};
  for (const auto& [name, quickStride, driftedInputs, prepare, work, isDamaged] : kWorks)
    for (const bool isLasting : {false, true})
      for (u32 n = 1, hasCome = true; hasCome; n += getSweepStride(quickStride)) {
        SCOPED_TRACE(std::string(name) + ", request " + std::to_string(n) + (isLasting ? " and all behind it" : ""));
        // The driver has to be down while the EEPROM is exchanged, so that the bring-up reads the
        // new bytes. Resetting them here keeps one run's damage out of the next.
        user.takeDown();
        user.module.eeprom = good;
        // Flips one bit in the first gain byte of ai5 in the external table.
        if (isDamaged) user.module.eeprom[kExternalTable + 5 * 6 + 3] ^= 1;
        user.status.clear();
        user.bringUp();
        setErrors(kInputs, 1.01);
        // With a slope of 0.97 a drifted input reads about 0.048 V by the old constants and 0.05 V
        // by the new ones.
        setErrors(driftedInputs, 0.97);
        const std::vector<f64> before = readAll();
        prepare();
        user.world.hardware.failNthRequest(n, -50405, isLasting);
        work();
        hasCome = user.world.hardware.hasNthRequestCome();
        // Taken down while the failure is still in force, so a lasting one also hits the end of
        // the manager. The bring-up that follows runs on working hardware and has to cope with
        // what was left.
        user.takeDown();
        user.world.hardware.failNthRequest(0, 0);
        user.status.clear();
        user.bringUp();

        // A positive status is a warning from the bring-up.
        const bool isTold = user.status > 0;
        // Either the whole list equals the readings from before, or all eight inputs are right.
        // Some old and some new among the drifted ones match neither.
        const auto isOldOrNew = AnyOf(before, AllOf(SizeIs(kInputs), Each(kIsRight)));
        if (!isLasting || !isTold) {
          EXPECT_THAT(readAll(), isOldOrNew);
          EXPECT_TRUE(user.open(kOld) >= 0 || user.open(kNew) >= 0);
          // Discards, because the successful open has put the defaults into the self table.
          user.close(1);
        }
        if (!isTold) {  // then the external constants are good as well
          // The restore makes the bank read by its external constants, so this checks the table
          // that the readings above do not show.
          restore();
          EXPECT_EQ(user.status, 0);
          EXPECT_THAT(readAll(), isOldOrNew);
        }
        // A warning is accepted after a lasting failure or on a damaged table. A single failed
        // request must not lead to one.
        EXPECT_TRUE(!isTold || isLasting || isDamaged);
      }
}

TEST(tP4420CalibrationManager, findsAllConstantsBeforeItWritesTheFirst) {
  const tAdjustableBank adjustable;
  tBank user;
  user.module.eeprom[kExternalTable + 5 * 6 + 3] ^= 1;
  const tVector<u8> before = user.module.eeprom;
  ASSERT_TRUE(user.open() >= 0 && user.takeAll(0) >= 0);
  // ai4 comes last and gets 0 V for the reference of 0.07 V. It lies in the middle of the table,
  // so a manager that wrote as it went could have stored other inputs before finding out.
  for (const char16_t* inputs : {u"Dev1Bank1/ai0:3", u"Dev1Bank1/ai5:7", u"Dev1Bank1/ai4"}) {
    for (u32 input = 0; input < 8; ++input) user.module.inputs[input].signal = makeSteady(inputs[12] == u'4' ? 0 : 0.07);
    ASSERT_GE(user.collect(makePoint(inputs, 0.07)), 0);
  }
  const tRecorder recorder;
  EXPECT_EQ(user.close(0), -200157);  // ai4 gives the same for both references
  EXPECT_THAT(std::string(recorder.listRequests()), Not(HasSubstr("EEPROMSupervisor 265")));
  EXPECT_EQ(user.module.eeprom, before);
}

TEST(tP4420CalibrationManager, triesAFailedRollBackAgainAndRollsNoStoredCalibrationBack) {
  const tAdjustableBank adjustable;
  tBank user;
  ASSERT_TRUE(user.takeBoth() && user.close(0) == 0);
  const tRecorder recorder;
  // Nothing is open, so the close is refused without a request, and the calibration just stored
  // stays in place.
  EXPECT_EQ(user.close(1), -200112);
  EXPECT_TRUE(recorder.getRequests().empty());

  ASSERT_EQ(user.open(), 0);
  user.world.hardware.failNthRequest(1, -50405, true);
  EXPECT_LT(user.close(1), 0);
  user.world.hardware.failNthRequest(0, 0);
  // The failed close has left the defaults in the self table. Ending the manager then tries again
  // and brings back the gain 5537034.
  EXPECT_EQ(user.getField(kSelfTable + 3), 5592405);
  user.status.clear();
  user.endManager();
  EXPECT_NEAR(user.getField(kSelfTable + 3), 5537034, 2);
}

TEST(tP4420CalibrationManager, neverLetsADamagedTablePassForGood) {
  // The cold junction's gain follows those of the eight inputs, and none of the works below takes
  // a point for it.
  constexpr u32 kDate = kExternalTable - 11, kGain = kExternalTable + 3, kColdJunctionGain = kGain + 8 * 6;
  const tAdjustableBank adjustable;
  tBank user;
  ASSERT_TRUE(user.takeBoth() && user.close(0) == 0);
  const tVector<u8> good = user.module.eeprom;
  const std::pair<const char*, std::function<bool()>> kWorks[] = {{"verify", [&] { return user.open() >= 0; }},
                                                                  {"one input", [&] { return user.takeBoth(); }},
                                                                  {"all inputs", [&] { return user.takeBothOfAll(); }}};
  // For each damage, whether each of the three works may store. The date is written anew by a
  // verification already. A damaged gain takes new points on all eight inputs, even where ai0 is
  // the damaged one and has just been calibrated. The cold junction's gain is not renewed by any
  // of them.
  const struct {
    std::vector<u32> damaged;
    std::array<bool, std::size(kWorks)> isRepaired;
  } kCases[] = {{{kDate}, {true, true, true}},
                {{kGain}, {false, false, true}},
                {{kColdJunctionGain}, {false, false, false}},
                {{kGain, kSelfTable + 3}, {false, false, true}}};
  for (const auto& [damaged, isRepaired] : kCases)
    for (std::size_t i = 0; i < std::size(kWorks); ++i) {
      SCOPED_TRACE(std::to_string(damaged.front()) + " " + kWorks[i].first);
      tVector<u8>& eeprom = user.module.eeprom;
      eeprom = good;
      for (const u32 address : damaged) eeprom[address] ^= 1;
      const tVector<u8> before = eeprom;
      ASSERT_TRUE(kWorks[i].second()) << describe(user.status);
      // A repair succeeds with the warning 200046 and the next opening is silent. A refusal is an
      // error, and the next opening warns again.
      EXPECT_EQ(user.close(0), isRepaired[i] ? 200046 : -200157);
      EXPECT_EQ(user.open(), isRepaired[i] ? 0 : 200046);
      EXPECT_EQ(user.close(1), 0);
      if (isRepaired[i]) {
        EXPECT_THAT(user.read(), kIsRight);
      } else {
        // Compared with the copy made after the damage: a refusal must leave the bad byte as it
        // was, and must not make the table look good.
        EXPECT_EQ(eeprom, before);
      }
    }
}

TEST(tP4420CalibrationManager, keepsAnOpenCalibrationWhenItRefusesASelfCalibration) {
  tAdjustableBank adjustable;
  adjustable.calibration.hasSelfCalibration = true;
  tBank user;
  ASSERT_TRUE(user.takeBoth());
  // The refusal must leave the handle and the points alone, since the close that follows still has
  // to store them.
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { user.manager->selfCalibrate(status); }), -224628);
  EXPECT_EQ(user.close(0), 0);
  EXPECT_THAT(user.read(), kIsRight);
}

TEST(tP4420CalibrationManager, guardsWithThePassword) {
  const tAdjustableBank adjustable;
  tBank user;
  const auto change = [&](const tWString& from, const tWString& to) {
    return codeOfCall([&](tStatus2& status) { user.manager->changeExternalCalibrationPassword(from, to, status); });
  };
  const tRecorder recorder;
  EXPECT_EQ(user.close(0), -200112);
  EXPECT_TRUE(recorder.getRequests().empty());
  // A new password may have four characters at most. When opening, a longer one is accepted and
  // what follows the fourth character is ignored.
  EXPECT_EQ(change(u"", u"abcde"), -200109);
  EXPECT_EQ(change(u"", u"Ab1z"), 0);
  EXPECT_EQ(change(u"x", u"y"), -200110);
  // The list holds the former empty password, another case, a mere beginning, and the one that the
  // refused change would have set.
  for (const char16_t* wrong : {u"", u"ab1z", u"Ab1", u"y"}) {
    user.open(wrong);
    EXPECT_EQ(describe(user.status), "-200110");
  }
  EXPECT_EQ(user.open(u"Ab1z and more"), 0);
  EXPECT_EQ(user.open(u"Ab1z"), -224628);
}

TEST(tP4420CalibrationManager, restoresAndSelfCalibrates) {
  tAdjustableBank adjustable;
  adjustable.calibration.hasSelfCalibration = true;
  adjustable.calibration.calibrator = "nTest100::tSelfCalibrator";
  tBank user;
  const auto restore = [&](tStatus2& status) { user.manager->restoreExternalCalibrationConstants(status); };
  const auto selfCalibrate = [&](tStatus2& status) { user.manager->selfCalibrate(status); };
  EXPECT_EQ(codeOfCall(selfCalibrate), 0);
  // A self-calibration changes the self table and leaves the external gain alone. The restore then
  // overwrites the 77 with the external constant.
  EXPECT_EQ(std::tuple(user.getField(kExternalTable + 3), user.getField(kSelfTable + 3), user.isPublished()), std::tuple(5592405, 77, true));
  EXPECT_EQ(codeOfCall(restore), 0);
  EXPECT_EQ(std::tuple(user.getField(kSelfTable + 3), user.isPublished()), std::tuple(5592405, true));

  EXPECT_EQ(codeOfCall(selfCalibrate), 0);
  user.module.eeprom[kExternalTable] ^= 1;  // a damaged external table must not cost the good constants
  const tVector<u8> before = user.module.eeprom;
  EXPECT_EQ(codeOfCall(restore), -200157);
  EXPECT_EQ(codeOfCall(selfCalibrate), -200157);  // nor pass for good behind it
  EXPECT_EQ(user.open(), 200046);
  EXPECT_EQ(user.close(1), 0);
  EXPECT_EQ(user.module.eeprom, before);
}

TEST(tBRXCartridgeCalibrationManager, verifiesTheBanksOfTheFamily) {
  tBank user;
  const auto enter = [&](f64 temperature) { return user.collect(makePoint(u"", temperature, kTemperatureEntry)); };
  // A braced list is evaluated from left to right, so the calls form one session. The temperature
  // of 500 and the point on ai0 are refused, yet the session stays open and the close stores 31.9.
  EXPECT_THAT((std::vector{user.open(), enter(31.9), enter(500), user.take(0, 0), user.close(0)}), ElementsAre(0, 0, -200113, -200445, 0));
  // The 5 goes with the discarded calibration, and the next one stores without a temperature. The
  // 31 read below is therefore still that of the first session, with its fraction cut off.
  EXPECT_THAT((std::vector{user.open(), enter(5), user.close(1), user.open(), user.close(0)}), Each(0));
  for (const u32 kind : {0, 1}) {
    EXPECT_EQ(user.manager->getCalibrationTemperature(kind, user.status), 31.0);
    EXPECT_NEAR(user.manager->getCalibrationDateAndTime(kind, user.status).seconds, tGUFSysInfo::getTime().seconds, 1);
  }
  EXPECT_EQ(std::tuple(user.getField(kSelfTable), user.getField(kSelfTable + 3), user.isPublished()), std::tuple(8388608, 5592405, true));
  // The text holds four characters, and a longer one is cut with a warning instead of being
  // refused.
  user.manager->setCalibrationInfoText(u"abcde", user.status);
  EXPECT_EQ(user.status, 200013);
  EXPECT_TRUE(user.manager->getCalibrationInfoText(user.status) == u"abcd");
  EXPECT_EQ(user.manager->getCalibrationInterval(user.status), 12);
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { user.manager->getCalibrationTemperature(2, status); }), -200445);

  EXPECT_THAT((std::vector{user.open(), enter(22)}), Each(0));
  user.status.setCode(-50405, "test");  // of a step before the closing, which stores all the same
  // Called directly, because close() would reset the status whose error is to be carried in.
  user.manager->closeExternalCalibration(0, user.handle, user.status);
  EXPECT_EQ(std::pair(user.handle, user.manager->getCalibrationTemperature(1, user.status = {})), std::pair(0u, 22.0));

  user.module.eeprom[kExternalTable + 3] ^= 1;  // the bank reads right by its other table, and shall go on to
  const tVector<u8> before = user.module.eeprom;
  EXPECT_THAT((std::vector{user.open(), user.close(0)}), ElementsAre(200046, -200157));
  EXPECT_EQ(user.module.eeprom, before);
}

TEST(tBRXCartridgeCalibrationManager, opensNothingWithoutACalibratorOrOnASimulatedBank) {
  for (const auto& [product, isSimulated] : {std::pair(0x7942, false), {0x7944, false}, {0x7944, true}}) {
    tBank user(product, isSimulated);
    const tRecorder recorder;
    EXPECT_EQ(user.manager->getCalibrationInterval(user.status), 24);
    if (isSimulated) {
      EXPECT_EQ(user.manager->getCalibrationDateAndTime(1, user.status), tJZTimeAbsolute());
    }
    EXPECT_EQ(user.open(), -200445);
    // The refusal has to come before the hardware is asked for anything.
    EXPECT_TRUE(recorder.getRequests().empty());
  }
}

TEST(tSimulatedCalibrationManager, playsAlongWhereTheProductCanBeCalibrated) {
  const tAdjustableBank adjustable;
  tBank user(0x7940, true);
  EXPECT_THAT((std::vector{user.open(u"any"), user.open()}), ElementsAre(0, -224628));
  // The last argument 0 marks the points as meant for this device. Without it the same point is
  // refused.
  for (const i32 kind : {kAdjustPoint, kDataPoint}) EXPECT_EQ(user.collect(makePoint(kInput, 0, kind, 0)), 0);
  EXPECT_EQ(user.collect(makePoint(kInput, 0)), -200445);
  // A second close answers -50150 here, while the manager of a real bank answers -200112.
  EXPECT_THAT((std::vector{user.close(0), user.close(0)}), ElementsAre(0, -50150));
}

TEST(tSimulatedCalibrationManager, answersAsTheProductWould) {
  tAdjustableBank adjustable;
  tBank user(0x7940, true);
  iCalibrationDataCollector* collector = user.getCollector();
  const tContext point = makePoint(kInput, 0, kAdjustPoint, 0);
  const auto change = [&](const tWString& to) {
    return codeOfCall([&](tStatus2& status) { user.manager->changeExternalCalibrationPassword(u"any", to, status); });
  };
  EXPECT_THAT((std::vector{change(u"abcd"), change(u"abcde")}), ElementsAre(0, -200109));
  for (const bool isOffered : {false, true}) {
    // Changed while the manager lives, so its answers have to follow the product's present
    // description and not one read at the bring-up.
    adjustable.calibration.hasSetup = adjustable.calibration.hasSelfCalibration = isOffered;
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { collector->setSetupContext(point, status); }), isOffered ? 0 : -200445);
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { user.manager->selfCalibrate(status); }), isOffered ? 0 : -200445);
  }

  EXPECT_THAT(askPoints(collector, point, user.status), ElementsAre(0.0));
  EXPECT_EQ(codeOfCall([&](tStatus2& status) { askPoints(collector, makePoint(kInput, 0), status); }), -200445);  // for another device
  adjustable.calibration.hasIntegerPoints = true;
  tValuePtr points;
  // Asked directly to look at the type of the list, which has to hold i32 values once the product
  // wants integer points.
  objectCast<nKVWEZ110::iCalibrationDataPointStrategy>(collector)->getDataPoints(point, points, user.status);
  ASSERT_EQ(user.status, 0);
  EXPECT_THAT(tValue<tVector<i32>>(*points.get(), user.status).get(), ElementsAre(0));
}

TEST(tBRXCartridgeCalibrationManager, andTheOthersRefuseToWorkWithoutADevice) {
  // The managers are created by name and not by a broker, so they have no device. They have to
  // answer with an error instead of reaching for one.
  for (const auto& [name, error] : {std::pair("nKVOVR100::tP4420CalibrationManager", -50150),
                                    {"nKVOVR100::tSimulatedCalibrationManager", -50004},
                                    {"nKVWEZPR4TUH100::tCalibrationManager", -50004}}) {
    u32 handle = 0;
    tStatus2 made;
    const std::unique_ptr<nKVWEZ110::iCalibrationManager> manager(nKVVUX100::newInstanceAs<nKVWEZ110::iCalibrationManager>(name, made));
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { manager->openExternalCalibration(u"", handle, status); }), error);
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { manager->getCalibrationInterval(status); }), error);
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { manager->restoreExternalCalibrationConstants(status); }), error);
    if (std::string_view(name).find("Simulated") != std::string_view::npos) continue;
    EXPECT_EQ(codeOfCall([&](tStatus2& status) { manager->getCalibrationDateAndTime(0, status); }), -200445);
  }
}

TEST(tBRXCartridgeCalibrationManager, tellsOfLackOfMemory) {
  // Optional, so that the sweep can build a fresh bank before a run and destroy it after.
  std::optional<tBank> user;
  const tContext temperature = makePoint(u"", 31.9, kTemperatureEntry);
  const auto work = [&](tStatus2& status) {
    user->manager->openExternalCalibration(u"", user->handle, status);
    user->getCollector()->collectData(temperature, status);
    // isFatal() serves as the action: false is 0 and stores, true is 1 and discards. Without a
    // handle there is nothing to close.
    if (user->handle != 0) user->manager->closeExternalCalibration(status.isFatal(), user->handle, status);
  };
  const auto observe = [&] { return std::to_string(user->getField(kSelfTable - 7, 1)) + (user->isPublished() ? " published" : ""); };
  EXPECT_EQ(sweepAllocations({.prepare = [&] { user.emplace(); }, .work = work, .observe = observe, .cleanUp = [&] { user.reset(); }, .stride = 41}),
            "");
}

TEST(tBRXCartridgeCalibrationManager, opensItsStorageAgainAfterLackOfMemory) {
  // One bank serves the whole sweep, so a storage left half opened by one failed attempt would
  // spoil the next.
  tBank user;
  const auto read = [&](tStatus2& status) { user.manager->getCalibrationInfoText(status); };
  EXPECT_EQ(sweepAllocations({.work = read}), "");
}

TEST(tQ658Calibrator, fitsALineThrough51Points) {
  static constexpr tScaledDecimalRange kRange{{-10}, {10}};
  static constexpr nKVOVRLP100::tCalRanges::tEntry<nKVOVRLP100::tCalRanges::tLimits> kLimits[] = {{&kRange, {1e7, 0, -1e7, 1e7, 1e6, 1}}};
  static constexpr nKVOVRLP100::tCalRanges::tEntry<nKVOVRLP100::tCalRanges::tFormat> kFormats[] = {{&kRange, {-9, -12}}};
  static constexpr nKVOVRLP100::tCalRanges kRanges{kLimits, kFormats};
  tProductVariant variant(0x7944, 0x7944);
  variant.calibration.calibrator = "nKVOVR100::tQ658Calibrator";
  variant.calibration.canAdjust = true;
  variant.calibration.ranges = &kRanges;
  // Added before the bank is made, so that the bank is brought up with this calibrator.
  const tAddedProduct added{variant.product, variant.defaults};
  tBank user(0x7944);
  addPlainChannels(u"Dev1Bank1", u"ai0");
  const std::vector<f64> points = askPoints(user.getCollector(), makePoint(kInput, 0), user.status);
  ASSERT_EQ(points.size(), 51);
  // The first pass lacks one point and has to be refused with the EEPROM untouched. The second
  // opens again and takes the full set, which also shows that the refused close ended its
  // calibration.
  for (const u32 count : {50, 51}) {
    const tVector<u8> before = user.module.eeprom;
    ASSERT_EQ(user.open(), 0);
    EXPECT_EQ(user.collect(makePoint(u"Dev1Bank1/ai0, Dev2/ai0", 0)), -200444);
    for (const f64 volts : std::span(points).first(count)) {
      // The raw values lie on a line with 700000 steps per volt and 300 steps at 0 V.
      const tPlainSamples samples(std::round(700000 * volts + 300));
      // Empties the record, so that the calls checked below belong to this one point. The task has
      // to be gone by the time collectData() returns.
      takeTaskCalls();
      ASSERT_EQ(user.collect(makePoint(kInput, volts)), 0);
      EXPECT_THAT(takeTaskCalls(), IsSupersetOf<tNString>({"1 set 4932 8330", "1 set 4880 2000", "1 destroy"}));
    }
    EXPECT_EQ(user.close(0), count == 51 ? 0 : -201368);
    EXPECT_EQ(user.module.eeprom == before, count == 50);
  }
  // Volts are (raw - 300) / 700000. The offset's size, 300 / 700000, is 428571 in steps of 1e-9,
  // and the gain, 1 / 700000, is 1428571 in steps of 1e-12, as kFormats lays down.
  EXPECT_EQ(std::pair(user.getField(kExternalTable, 4), user.getField(kExternalTable + 4, 4)), std::pair(428571u, 1428571u));
}

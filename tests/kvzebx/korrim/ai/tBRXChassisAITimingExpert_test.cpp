/*
 * Checks how a chassis works out its analog input timing from what a task asks and from what its
 * banks allow: rates and timebases, clocks and triggers, delays, transfer modes and the spacing of
 * conversions. A test builds a simulated world of chassis and banks, sets attributes on a task,
 * and then compares attributes read back, computed settings, routes or samples with worked values.
 * Tests of bad requests mostly go through one helper that wants a given error and no request to
 * the hardware. Altered products must be described before the world that uses them is built, and
 * must outlive it. Two timing experts defined here stand in for awkward banks and are found by
 * their registered names.
 */
#include <gtest/gtest.h>
#include <cmath>
#include <set>
#include "analogInputSettings.h"
#include "attributeAccess.h"
#include "digitalSettings.h"
#include "inputTransfers.h"
#include "moduleSettings.h"
#include "routingSettings.h"
#include "synchronizationSettings.h"
#include "tAcquisition.h"
#include "tBRXCartridgeAITimingExpert.h"
#include "tTestBank.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"

namespace nHostTest {
// Writes back half of what is requested on each call and skips the base class, so a caller that
// offers the result again sees 10, 5, 2.5 and so on without an end.
struct tSinkingTimingExpert : nKVOVX100::tBRXCartridgeAITimingExpert {  // never takes the rate that it is offered
  void updateFromChannels(tStatus2& status) override {
    if (auto* rate = objectCast<tAttribute<f64>>(queryTimingAttributePtr(kSampleRate, status)))
      rate->setCoercedValue(rate->getRequestedValue() / 2, status);
  }
};

// Lets the base class do its work first, then adds a limit of 40 and a special failure at exactly
// 13. Both depend on the rate being in the expert state, so a rate that a user has set, or none at
// all, passes without a word.
struct tFussyTimingExpert : nKVOVX100::tBRXCartridgeAITimingExpert {  // tells its limits only when it is offered a rate
  void updateFromChannels(tStatus2& status) override {
    tBRXCartridgeAITimingExpert::updateFromChannels(status);
    const auto* rate = attributeOf(*this, kSampleRate, status);
    // Without this return the limit would be known from the start, and the tests could not show
    // that the task copes with one that turns up during the negotiation.
    if (!rate || rate->getState() != nKVVIQ200::kStateExpert) return;
    if (rate->getRequestedValue() == 13) status.setCode(-200077, "test");
    if (auto* highest = needAttribute(*this, kMaximumSampleRate, status)) highest->setCoercedValue(40, status);
  }
};

namespace {
using namespace nKVOVR100;
using nKVTOQ100::iTask;

// Each bank number is one below the number of its chassis, as 0x7940 is to 0x7941. The two are not
// interchangeable: a world takes the chassis number first and then a list of bank numbers.
constexpr u32 kP4420 = 0x7941, kP4450 = 0x7943, kP4410 = 0x7945, kP4420Bank = 0x7940, kP4450Bank = 0x7942, kP4410Bank = 0x7944;
// Small on purpose, so that ordinary sample and trigger counts reach the limits. Static storage
// matters too, because banks keep only a pointer to it.
constexpr tRetriggerRecord kMemory{.memorySize = 1001, .minimumSamples = 2, .maximumTriggerCount = 100};

// Passes no usage, so the channels get the default one of tAcquisition and only the range is
// narrowed. Tests that want real thermocouple channels hand kThermocouple to tAcquisition instead.
struct tThermocoupleInputs : tAcquisition {  // within the range of an OV-P4420
  explicit tThermocoupleInputs(const tWString& channels) : tAcquisition(channels) {
    set(kInputMinimum, -0.075);
    set(kInputMaximum, 0.075);
  }
};

// The change itself must succeed, since the refusal is expected only when the task starts. The
// error is compared as a prefix, so an entry may stop before details that do not matter; an empty
// one would match anything.
struct tRefusal {
  std::function<void(tAcquisition&)> change;
  std::string error;  // how it begins
};
// Gives every entry a fresh task, so that no refusal can depend on what an earlier entry has set.
// A task is prepared, changed and started, and the start has to fail before anything is asked of
// the hardware.
void expectRefusals(const std::function<void(tAcquisition&)>& prepare, const std::vector<tRefusal>& refusals) {
  for (const auto& [change, error] : refusals) {
    // Created before the task, so it also sees requests made while the task is prepared.
    const tRecorder recorder;
    tAcquisition task;
    prepare(task);
    change(task);
    // A failure here means that the attribute was rejected as it was set, not at the start. The
    // assertion leaves the helper, so the entries after it are not tried, while the calling test
    // goes on.
    ASSERT_EQ(task.status, 0) << error << ": " << task.takeError();
    task.start();
    // The error is cut to the expected length before it is compared. A shorter error stays as it
    // is and therefore fails.
    EXPECT_EQ(task.takeError().substr(0, error.size()), error);
    EXPECT_EQ(recorder.listRequests(), "") << error;
  }
}

// As a host does it that lets its user name a bank.
template <class K>
void setOnBank(tAcquisition& task, const tGUID& chassis, const tCIWString& bank, tAttributeKey<K> key, const tValueOf<K>& value) {
  auto* timing = queryInterface<iTimingExpert>(*getDeviceExpert(*task.task.get(), chassis), task.status);
  nKVQYAI100::setUserValue(nKVVIQ200::castToAttribute<tValueOf<K>>(timing->queryTimingAttributePtr(key, bank, task.status), task.status), value,
                           task.status);
  // The value went straight to the attribute, past the task, so the task has to be told that an
  // earlier verification no longer counts.
  nKVQYAI100::setAttributeStateNotVerified(task.task.get(), task.status);
}

// The newline ties the match to the end of a list entry, so a route to /Dev1/PFI1 is not found in
// one to /Dev1/PFI10. It relies on every entry, the last included, ending with a newline.
bool isConnected(const std::string& route) { return listConnections().find(route + "\n") != std::string::npos; }

TEST(ChassisAITiming, DeltaSigmaBanksNeedARateAndRunOnceTheyHaveIt) {
  for (const auto& [chassis, bank, usage] : {std::tuple(kP4410, kP4410Bank, kVoltage), std::tuple(kP4450, kP4450Bank, kStrainGage)}) {
    tTestWorld world(chassis, {bank});
    tAcquisition task(u"Dev1Bank1/ai0", usage);
    EXPECT_EQ(task.verify(), -201087);
    // Called to clear the status, not for its text; otherwise the old error would spoil the steps
    // that follow.
    task.takeError();
    task.setTiming(kSampleRate, 1000.0);
    // Nobody has set the timing type yet: giving a rate is enough to turn it to the sample clock.
    EXPECT_EQ(task.getTiming(kSampleTimingType), kSampleClock) << task.takeError();
    task.setTiming(kSampleTimingType, kOnDemand);
    EXPECT_EQ(task.verify(), -200077);
    task.takeError();
    // The rate of 1000 is still in place from before, so going back to the sample clock is all
    // that the task needs to run.
    task.setTiming(kSampleTimingType, kSampleClock);
    EXPECT_EQ(task.read(5, 1).size(), 5u) << task.takeError();
  }
}

TEST(ChassisAITiming, TakesTheRatesOfDeltaSigmaBanksAlsoWhenTheyAreTypedToSomeDecimals) {
  // Of the 30 products only 20 differ, as 256 is both 128 * 2 and 256 * 1. The set drops the
  // repeats and keeps the rest in rising order, which the search for a neighbour below relies on.
  std::set<u32> divisors;  // of the timebase
  for (const u32 factor : {128, 256, 512, 1024, 2048, 4096})
    for (const u32 divisor : {1, 2, 3, 4, 5}) divisors.insert(factor * divisor);

  tTestWorld world(kP4410, {kP4410Bank, kP4410Bank});
  tAcquisition task(u"Dev1Bank1/ai0, Dev1Bank2/ai0");
  for (const f64 timebaseRate : {10.24e6, 12.8e6, 13.1072e6}) {
    task.setTiming(kSampleTimebaseRate, timebaseRate);
    for (const u32 own : divisors)
      for (const f64 scale : {1e3, 1e4, 1e5, 1e6}) {
        // Imitates a user who types a rounded rate. With 12.8 MHz and divisor 768 the true rate is
        // 16666.666..., and three decimals make it 16666.667, slightly more than the divisor can
        // give.
        const f64 typed = std::round(timebaseRate / own * scale) / scale;
        for (const u64 samples : {100, 200}) {  // the second verify finds what the first has left
          task.setFinite(typed, samples);
          const f64 rate = task.getTiming(kSampleRate);
          ASSERT_EQ(task.status, 0) << std::to_string(typed) << " Hz: " << task.takeError();
          const auto chosen = divisors.find(task.getTiming(kSampleTimebaseDivisor));
          ASSERT_NE(chosen, divisors.end());
          // Compared exactly: the task has to report the quotient that the hardware will run at,
          // not the rounded rate that was typed.
          EXPECT_EQ(rate, timebaseRate / *chosen);
          // A smaller divisor means a higher rate, so the next higher rate belongs to the entry
          // just before own. It is accepted only if rounding went up. At the last entry, 20480,
          // std::next would reach the end, but all three timebases divide by it evenly, to 500,
          // 625 and 640 Hz, so the first condition is false there. Keep this in mind when adding a
          // timebase.
          const bool isNextHigher = typed * own > timebaseRate && *std::next(chosen) == own;  // right where much was rounded up
          EXPECT_TRUE(*chosen == own || isNextHigher) << std::to_string(typed) << " Hz: " << rate;
          // Both banks must divide by the same total, or they would drift apart. How the total is
          // split between oversampling and timer is left open; only the product is checked.
          for (const std::size_t bank : {0, 1}) {
            const tTimingControllerRecord& record = task.findSettings<tInputTimingControllerSettings>(bank)->timing;
            EXPECT_EQ(record.oversampling * record.timerDivisor, *chosen);
          }
        }
      }
  }
  // With six decimals the rounding error is so small that the intended divisor is demanded, with
  // no way out to the neighbour. 16666.666667 * 768 is only 0.000256 above 12.8 MHz; going to the
  // next divisor in the set, 640, would give 20000 Hz.
  for (const auto& [timebaseRate, typed, divisor] :
       {std::tuple(12.8e6, 16666.666667, 768), {13.1072e6, 17066.666667, 768}, {10.24e6, 26666.666667, 384}}) {
    task.setTiming(kSampleTimebaseRate, timebaseRate);
    task.setClock(typed);
    EXPECT_EQ(task.getTiming(kSampleRate), timebaseRate / divisor) << task.takeError();
  }
}

TEST(ChassisAITiming, SharesAFixedTimebaseThatGivesTheRateExactly) {
  tTestWorld world(kP4410, {kP4410Bank, kP4410Bank});
  tAcquisition task(u"Dev1Bank2/ai0, Dev1Bank1/ai0");
  task.setClock(48000);
  // 12288000 / 256 is exactly 48000, while 12.8 MHz would need a divisor of 266.67. Giving the
  // rate alone is enough for the task to find the timebase that has it.
  task.setTiming(kSampleTimebaseRate, 12288000.0);
  EXPECT_EQ(task.getTiming(kSampleTimebaseSource), u"/Dev1/12.288MHzTimebase");
  EXPECT_EQ(task.getTiming(kSampleTimebaseDivisor), 256u);
  EXPECT_EQ(task.getTiming(kSampleRate), 48000.0);
  // Bank 2 is named first in this task, and its clock is the one that is shared.
  EXPECT_EQ(task.getTiming(kSampleClockSource), u"/Dev1Bank2/ai/SampleClock");
  EXPECT_EQ(task.status, 0) << task.takeError();

  tAcquisition named(u"Dev1Bank1/ai0");
  named.setClock(51200);
  named.setTiming(kSampleTimebaseSource, u"13.1072MHzTimebase");
  // Reading the rate makes the task derive it from the name of the source. That derived value is
  // what must be gone after the next change of source.
  EXPECT_EQ(named.getTiming(kSampleTimebaseRate), 13107200.0);
  named.setTiming(kSampleTimebaseSource, u"PFI0");  // the rate that was chosen for the other is no wish
  EXPECT_EQ(named.verify(), -201096);
  named.takeError();
  named.setTiming(kSampleTimebaseRate, 12.8e6);
  EXPECT_EQ(named.getTiming(kSampleTimebaseSource), u"/Dev1/PFI0") << named.takeError();
}

TEST(ChassisAITiming, SharesTheOscillatorOfTheBankThatIsNamed) {
  // The oscillator must be shared in the same way whether or not the chassis has a time
  // synchronisation record.
  for (const bool keepsTime : {true, false}) {
    tProductVariant chassis(kP4410, kP4410);
    if (!keepsTime) chassis.chassis.timeSync = nullptr;
    // Declared after its variant is complete and before the world, so the changed product is known
    // when the world is built and is withdrawn only after the world has gone.
    const tAddedProduct added{chassis.product, chassis.defaults};
    tTestWorld world(kP4410, {kP4410Bank, kP4410Bank});
    tAcquisition task(u"Dev1Bank1/ai0, Dev1Bank2/ai0");
    task.setClock(1000);
    // Bank 1 comes first in the task, so the results below can only come from the name given here.
    task.setTiming(kSampleTimebaseSource, u"/Dev1Bank2/ai/SampleClockTimebase");
    EXPECT_EQ(task.getTiming(kSampleClockSource), u"/Dev1Bank2/ai/SampleClock") << task.takeError();
    EXPECT_EQ(task.getTiming(kSampleTimebaseRate), 12.8e6);
    ASSERT_EQ(task.run(&iTask::commit), 0) << task.takeError();
    // Bank 1 receives the oscillator of bank 2 through its own slot, which shows that the choice
    // reaches the routes and not just the attributes.
    EXPECT_TRUE(isConnected("/Dev1Bank2/ai/SampleClockTimebase > /Dev1/Slot1/ExportOversample")) << listConnections();
    task.run(&iTask::unreserve);

    // The named oscillator runs at 12.8 MHz as checked above, so a different rate for it
    // contradicts the source and is refused.
    task.setTiming(kSampleTimebaseRate, 13.1072e6);
    EXPECT_EQ(task.verify(), -200308);
  }
}

TEST(ChassisAITiming, RefusesABankThatCountsOnAnotherRateOfAnOutsideTimebase) {
  tTestWorld world(kP4410, {kP4410Bank, kP4410Bank});
  tAcquisition task(u"Dev1Bank1/ai0, Dev1Bank2/ai0");
  task.setClock(48000);
  task.setTiming(kSampleTimebaseSource, u"PFI0");
  task.setTiming(kSampleTimebaseRate, 12.288e6);
  // The task says 12.288 MHz for the line and bank 2 now says 12 MHz. One line can have only one
  // rate, and the error has to show the value that does not fit.
  setOnBank(task, world.chassis, u"Dev1Bank2", kSampleTimebaseRate, 12e6);
  // The return value is not needed, because the next line takes the whole error from the task.
  task.verify();
  EXPECT_TRUE(task.takeError().starts_with("-201089 166=property 4867, 83=12000000"));
  // With both banks in agreement again the task recovers, and 12.288 MHz / 256 gives 48000.
  setOnBank(task, world.chassis, u"Dev1Bank2", kSampleTimebaseRate, 12.288e6);
  EXPECT_EQ(task.getTiming(kSampleRate), 48000.0) << task.takeError();
}

TEST(ChassisAITiming, RefusesToTakeATimebaseForFasterThanItsNameTells) {
  tTestWorld world(kP4410, {kP4410Bank});
  // The short name, the full name and one in other letter case must all be recognised as 100 kHz,
  // and the last one as 10 MHz. Each contradicts the 12.8 MHz that the task claims, so a spelling
  // that was not recognised would show up as a different error or none.
  for (const char16_t* source : {u"100kHzTimebase", u"/Dev1/100kHzTimebase", u"/dev1/100KHZTIMEBASE", u"10MHzRefClock"})
    expectRefusals(
        [](tAcquisition& task) {
          task.add(u"Dev1Bank1/ai0");
          task.setClock(12800);
          task.setTiming(kSampleTimebaseRate, 12.8e6);
        },
        {{[&](auto& task) { task.setTiming(kSampleTimebaseSource, source); }, "-200308 166=property 4872"}});
}

TEST(ChassisAITiming, TakesAReferenceClockFromOutsideOnceItKnowsItsRate) {
  tTestBank bank(tTestBank::kReferenceClock);
  tTestWorld world(bank.getChassis(), {bank.getNumber()});
  const auto prepare = [](tAcquisition& task) {
    task.add(u"Dev1Bank1/ai0");
    task.setClock(1250);
  };
  // Three separate reasons: a rate that the bank cannot follow, a source that does not suit it,
  // and a line whose rate nobody has told.
  expectRefusals(prepare, {{[](auto& task) { task.setTiming(kReferenceTimebaseRate, 11e6); }, "-200744 166=property 4886"},
                           {[](auto& task) { task.setTiming(kReferenceTimebaseSource, u"20MHzTimebase"); }, "-200415 166=property 4886"},
                           {[](auto& task) { task.setTiming(kReferenceTimebaseSource, u"PFI0"); }, "-200735"}});

  tAcquisition task;
  prepare(task);
  task.setTiming(kReferenceTimebaseSource, u"PFI0");
  // The rate is what was lacking in the last refusal above; with it the same line is accepted.
  task.setTiming(kReferenceTimebaseRate, 10e6);
  ASSERT_EQ(task.start(), 0) << task.takeError();
  EXPECT_EQ(task.getTiming(kSampleRate), 1250.0);  // from the bank's own oscillator, which the reference only steers
  EXPECT_TRUE(isConnected("/Dev1/PFI0 > /Dev1/Slot1/ExportOversample")) << listConnections();

  tAcquisition changed;
  prepare(changed);
  // The read is part of the test: it makes the task settle on 12.8 MHz by itself, so the next step
  // can show that this value does not cling to another source.
  EXPECT_EQ(changed.getTiming(kReferenceTimebaseRate), 12.8e6);
  changed.setTiming(kReferenceTimebaseSource, u"100kHzTimebase");
  EXPECT_EQ(changed.getTiming(kReferenceTimebaseRate), 0.0);  // as in a new task: not the rate of the clock that it has left
}

TEST(ChassisAITiming, GeneratesTheSyncPulseUnlessALineIsNamed) {
  tTestWorld world(kP4410, {kP4410Bank});
  tAcquisition task(u"Dev1Bank1/ai0");
  // Verifies first, because the settings it looks up are a result of that. Call it after each
  // change; the tuple holds enabled, line index, whether the line is still to be chosen, and
  // delay.
  const auto generator = [&] {
    EXPECT_EQ(task.verify(), 0) << task.takeError();
    const auto& settings = *task.findSettings<tBRXChassisSyncPulseGeneratorSettings>();
    return std::tuple(settings.isEnabled, settings.identifier.index.value, settings.isLineDeferred, settings.delay);
  };
  task.setClock(30000);
  task.setTiming(kSyncPulseExports, {u"PFI0"});
  // The generator is on, but no line is taken yet: the index stays at -1 and the choice is
  // deferred. The commit below settles on SyncPulse0.
  EXPECT_EQ(generator(), std::tuple(1u, -1, 1u, 5u));
  task.run(&iTask::commit);
  EXPECT_EQ(task.getTiming(kSyncPulseTerminal), u"/Dev1/SyncPulse0");
  EXPECT_TRUE(isConnected("/Dev1/Software > /Dev1/SyncPulse0") && isConnected("/Dev1/SyncPulse0 > /Dev1/PFI0")) << listConnections();
  task.run(&iTask::unreserve);

  // The export to PFI0 is still set, and it cannot be combined with a line that is named as the
  // source.
  task.setTiming(kSyncPulseSource, u"SyncPulse0");
  task.verify();
  // 25 is the length of the expected text; change both together.
  EXPECT_EQ(task.takeError().substr(0, 25), "-201092 166=property 8764");
  // An empty list and a list with one empty name both have to count as no export, which lifts the
  // refusal.
  for (const tVector<tCIWString>& nothing : {tVector<tCIWString>(), tVector<tCIWString>{u""}}) {
    task.setTiming(kSyncPulseExports, nothing);
    EXPECT_EQ(task.verify(), 0) << task.takeError();
  }

  tAcquisition fixed(u"Dev1Bank1/ai0");
  fixed.setClock(30000);
  fixed.setTiming(kSyncPulseSource, u"SyncPulse0");
  fixed.setTiming(kSyncPulseDelay, 0.0075);
  // Naming a line is enough to make the type a digital edge. The read also brings the settings up
  // to date, so they can be looked up next without a verify.
  EXPECT_EQ(fixed.getTiming(kSyncPulseType), kDigitalEdge);
  const auto& settings = *fixed.findSettings<tBRXChassisSyncPulseGeneratorSettings>();
  // With a named line the generator is off, the index is fixed at 0 and nothing is deferred. The
  // delay of 0.0075 arrives as 8, in line with 7.5 thousandths brought to a whole number.
  EXPECT_EQ(std::tuple(settings.isEnabled, settings.identifier.index.value, settings.isLineDeferred, settings.delay), std::tuple(0u, 0, 0u, 8u));
}

TEST(ChassisAITiming, TakesTheSyncPulseFromATimeInPlaceOfSoftwareAndBack) {
  tTestWorld world(kP4410, {kP4410Bank});
  tAcquisition task(u"Dev1Bank1/ai0");
  tJZTimeAbsolute time = tGUFSysInfo::getTime();
  // Far enough ahead that the time has not passed when the task is committed.
  time.seconds += 100;
  task.setClock(1000);
  task.setTiming(kSyncPulseTime, time);
  // Goes to a time and back on one task, so routes left over from the previous type would be
  // noticed. The time itself stays set throughout and must have no effect while the type is kNone.
  for (const i32 type : {kNone, kTime, kNone}) {
    // A new recorder for each pass, so that the requests of the pass with the time do not count
    // for the one after it.
    const tRecorder recorder;
    task.setTiming(kSyncPulseType, type);
    ASSERT_EQ(task.run(&iTask::commit), 0) << task.takeError();
    EXPECT_EQ(isConnected("/Dev1/TimeTrigger0 > /Dev1/SyncPulse0"), type == kTime) << listConnections();
    EXPECT_EQ(isConnected("/Dev1/Software > /Dev1/SyncPulse0"), type != kTime) << listConnections();
    EXPECT_EQ(recorder.listRequests().view().find("TimeTriggerSupervisor") != std::string_view::npos, type == kTime);
    task.run(&iTask::unreserve);
  }
}

TEST(ChassisAITiming, RefusesMoreSamplesAfterTheTriggerThanTheEngineCounts) {
  tProductVariant chassis(kP4420, kP4420);
  // Works on copies, because the product only points to its records. The copies are linked back
  // below and have to live as long as the world and its tasks.
  tInputRecord input = *chassis.product.analogInput;
  tInputTimingRecord limits = *input.timing;
  limits.maximumSamples = 1000;
  limits.maximumPretriggerSamples = 50;
  input.timing = &limits;
  chassis.product.analogInput = &input;
  const tAddedProduct added{chassis.product, chassis.defaults};
  tTestWorld world(kP4420, {kP4420Bank});
  // Up to 1000 samples may follow the trigger and 50 precede it, so 1051 exceeds even the sum of
  // 1050. Without a reference trigger nothing can precede, and 1001 is already too many. With one,
  // 2 samples come before it unless told otherwise, and 1003 - 2 = 1001 is again one too many.
  expectRefusals(
      [](tAcquisition& task) { task.add(u"Dev1Bank1/ai0", kThermocouple); },
      {{[](auto& task) { task.setFinite(10, 1051); }, "-200077 43=property 4880, 36=1051, 115=1050"},
       {[](auto& task) { task.setFinite(10, 1001); }, "-200306 166=property 4880, 83=1001"},
       {[](auto& task) { task.setFinite(10, 1003), task.setTiming(kReferenceTriggerType, kDigitalEdge); }, "-200575 166=property 5189, 83=2"}});
}

TEST(ChassisAITiming, RefusesWhatDeltaSigmaBanksCannotDo) {
  tTestWorld world(kP4410, {kP4410Bank});
  // Each entry breaks one rule of a task that is otherwise fine at 1000 Hz. The property number in
  // the error is part of the check, as it tells the user which setting to change.
  expectRefusals(
      [](tAcquisition& task) {
        task.add(u"Dev1Bank1/ai0");
        task.setClock(1000);
      },
      {{[](auto& task) { task.setTiming(kSampleRate, 200000.0); }, "-200077 43=property 4932, 36=200000"},
       {[](auto& task) { task.setTiming(kSampleTimebaseRate, 11e6); }, "-200308 166=property 4872"},
       {[](auto& task) { task.setTiming(kSampleTimebaseSource, u"20MHzTimebase"); }, "-201088 166=property 4872"},
       {[](auto& task) { task.setTiming(kSampleTimebaseSource, u"/Dev1Bank1/12.8MHzTimebase"); }, "-201096"},
       {[](auto& task) { task.setTiming(kSampleClockSource, u"PFI0"); }, "-200414 166=property 6226"},
       {[](auto& task) { task.setTiming(kStartDelay, 10.0); }, "-201429 166=property 6230"},
       {[](auto& task) { task.setTiming(kPauseTriggerType, kDigitalLevel); }, "-200452 1="},
       {[](auto& task) { task.setTiming(kReferenceTriggerType, kDigitalEdge); }, "-200358 166=property 5145"},
       {[](auto& task) { task.setFinite(1000, 1); }, "-200077 43=property 4880, 36=1, 115=4294967295, 116=2"},
       {[](auto& task) {
          // 11 samples with 10 before the trigger leave just 1 after it, which is refused even
          // though 11 samples alone are within the limits.
          task.setFinite(1000, 11);
          task.setTiming(kReferenceTriggerType, kDigitalEdge);
          task.setTiming(kPretriggerSamples, 10);
        },
        "-200213 166=property 5189, 83=10"}});
}

TEST(ChassisAITiming, CountsALongStartDelayWithASlowerTimebase) {
  tTestWorld world(kP4420, {kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  task.setClock(10);
  task.setTiming(kStartDelayUnits, kSeconds);
  // The delay is counted in 32 bits, up to 4294967295. 53.687 s at 80 MHz is 4294960000 ticks and
  // just fits; 53.6872 s is 4294976000 and does not, so the task changes to 20 MHz.
  for (const auto& [delay, timebaseRate] : {std::pair(53.687, 80e6), {53.6872, 20e6}}) {
    task.setTiming(kStartDelay, delay);
    EXPECT_EQ(task.getTiming(kSampleTimebaseRate), timebaseRate) << task.takeError();
  }
}

TEST(ChassisAITiming, KnowsOnlyItsOwnTimebasesByName) {
  tTestWorld world(kP4420, {kP4420Bank});
  // The second chassis really exists, so the refusal below is not due to an unknown device.
  world.hardware.addDevice(u"Dev2", kP4420);
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  task.setClock(10);
  task.setTiming(kSampleTimebaseSource, u"/Dev1/12.8MHzTimebase");
  EXPECT_EQ(task.getTiming(kSampleTimebaseRate), 12.8e6) << task.takeError();
  task.setTiming(kSampleTimebaseSource, u"/Dev2/12.8MHzTimebase");
  // The name ends in the same words, but the timebase belongs to another chassis, so its rate is
  // not taken from the name. It is treated like any outside source and accepted once the rate is
  // given.
  EXPECT_EQ(task.verify(), -200132);
  task.takeError();
  task.setTiming(kSampleTimebaseRate, 12.8e6);
  EXPECT_EQ(task.verify(), 0) << task.takeError();
}

TEST(ChassisAITiming, RunsAgainOnceADelayThatTheBankCannotWaitIsTakenBack) {
  tTestWorld world(kP4410, {kP4410Bank});
  tAcquisition task(u"Dev1Bank1/ai0");
  task.setFinite(1000, 10);
  // Longer than this bank can wait, so verify fails. The rest shows that the failure leaves
  // nothing behind on the task once the delay is zero again.
  task.setTiming(kExtraSyncDelay, 0.02);
  EXPECT_EQ(task.verify(), -200077);
  task.takeError();
  task.setTiming(kExtraSyncDelay, 0);
  EXPECT_EQ(task.read(10, 1).size(), 10u) << task.takeError();
}

TEST(ChassisAITiming, RefusesWhatTheEngineCannotDo) {
  tTestWorld world(kP4420, {kP4420Bank});
  // Shared by the entries that need a clock from outside, where neither a divisor nor a start
  // delay is accepted.
  const auto external = [](tAcquisition& task) { task.setTiming(kSampleClockSource, u"PFI0"); };
  // Some entries differ only in the code they expect: a start delay of 1 is refused at one end of
  // the range and 1e10 at the other, the latter being more than 32 bits hold. A rate of 2e5 from a
  // timebase of 1e5 fails because a divisor can only slow a clock down.
  expectRefusals(
      [](tAcquisition& task) {
        task.add(u"Dev1Bank1/ai0", kThermocouple);
        task.setClock(10);
      },
      {{[](auto& task) { task.setTiming(kSampleTimebaseRate, 1.5e7); }, "-200308 166=property 4872"},
       {[](auto& task) { task.setTiming(kSampleTimebaseSource, u"PFI0"); }, "-200132 166=property 4872"},
       {[](auto& task) { task.setTiming(kSampleTimebaseSource, u"100MHzTimebase"); }, "-200132 166=property 4872"},
       {[](auto& task) { task.setTiming(kSampleTimebaseSource, u"/Dev1/10MHzRefClock"), task.setTiming(kSampleTimebaseRate, 20e6); },
        "-200308 166=property 4872"},
       {[](auto& task) { task.setTiming(kSampleTimebaseRate, 1e5), task.setTiming(kSampleRate, 2e5); }, "-200332 166=property 4932"},
       {[](auto& task) {
          // A delay in seconds can be turned into ticks only if the timebase rate is known. PFI0
          // has none, and a fixed divisor leaves nothing to derive it from, so the error lists the
          // settings involved and shows the unknown rate as a dash.
          task.setTiming(kSampleTimebaseSource, u"PFI0");
          task.setTiming(kSampleTimebaseDivisor, 100);
          task.setTiming(kStartDelayUnits, kSeconds);
          task.setTiming(kStartDelay, 0.5);
        },
        "-200149 166=property 4872, 83=\"/Dev1/PFI0\"\n166=property 4867, 83=\"-\"\n166=property 6230, 83=0.5\n166=property 6344"},
       {[&](auto& task) { external(task), task.setTiming(kSampleTimebaseDivisor, 100); }, "-201100 166=property 6379"},
       {[&](auto& task) { external(task), task.setTiming(kStartDelay, 10.0); }, "-200436 166=property 6230"},
       {[](auto& task) { task.setTiming(kSampleClockSource, u"100kHzTimebase"); }, "-201002 81=10, 5=\"100kHzTimebase\""},
       {[](auto& task) { task.setTiming(kSampleClockSource, u"/Dev1/12.8mhztimebase"); }, "-201002 81=10"},
       {[](auto& task) { task.setTiming(kStartDelay, 1.0); }, "-200336 166=property 6230"},
       {[](auto& task) { task.setTiming(kStartDelay, 1e10); }, "-200337 166=property 6230"},
       {[](auto& task) { task.setTiming(kSampleTimebaseExports, {u"PFI0"}); }, "-200452 166=property 6393"}});
}

TEST(ChassisAITiming, DelaysTheStartAndTakesAClockFromOutside) {
  tTestWorld world(kP4420, {kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  task.setClock(10);
  task.setTiming(kStartDelayUnits, kSeconds);
  task.setTiming(kStartDelay, 100.0);  // too many ticks of 80 MHz
  EXPECT_EQ(task.getTiming(kSampleTimebaseSource), u"/Dev1/20MHzTimebase") << task.takeError();
  // 100 s * 20 MHz = 2000000000 ticks, which fits into 32 bits where the 8000000000 ticks of 80
  // MHz do not.
  EXPECT_EQ(task.findSettings<tKorrimAISubsystemSettings>()->subsystem.timing.sampleDelay, 2000000000u);

  tThermocoupleInputs outside(u"Dev1Bank1/ai0");
  outside.setClock(10);
  outside.setTiming(kSampleClockSource, u"PFI0");
  // PFI0 is the source of the clock and one of its exports as well. That export must appear as a
  // route from the line to itself, not as the sample clock driven back onto its own source, which
  // is ruled out at the end.
  outside.setTiming(kSampleClockExports, {u"PFI0", u"PFI1"});
  ASSERT_EQ(outside.start(), 0) << outside.takeError();
  for (const char* route : {"/Dev1/PFI0 > /Dev1/ai/SampleClock", "/Dev1/ai/SampleClock > /Dev1/PFI1", "/Dev1/PFI0 > /Dev1/PFI0",
                            "/Dev1/80MHzTimebase > /Dev1/ai/SampleClockTimebase", "/Dev1/ai/SampleStart > /Dev1/ai/SamplePulse"})
    EXPECT_TRUE(isConnected(route)) << route << " in\n" << listConnections();
  EXPECT_FALSE(isConnected("/Dev1/ai/SampleClock > /Dev1/PFI0"));
}

TEST(ChassisAITiming, KeepsItsRoutesForAnotherStartWhenARunIsAborted) {
  for (const auto& [chassis, bank, usage] : {std::tuple(kP4420, kP4420Bank, kThermocouple), std::tuple(kP4410, kP4410Bank, kVoltage)}) {
    tTestWorld world(chassis, {bank});
    tAcquisition task(u"Dev1Bank1/ai0", usage);
    task.setFinite(100, 10);
    // Committed on its own before the start, so that the abort ends a run of a task that was
    // already committed.
    task.run(&iTask::commit);
    task.start();
    const std::string routes = listConnections();
    // The start after abort and stop must find the same routes again, neither lost nor doubled;
    // the text of all connections is compared to catch both.
    for (const auto step : {&iTask::abort, &iTask::stop, &iTask::start}) task.run(step);
    EXPECT_EQ(listConnections(), routes);
    EXPECT_EQ(task.read(10, 1).size(), 10u) << task.takeError();
  }
}

TEST(ChassisAITiming, FiltersAClockFromOutsideInTheTasksSegment) {
  // Only its lifetime matters: it has to exist before the world asks for the product and until the
  // world is gone.
  const tTwoSegmentChassis twoSegments;
  // Four banks fill the first segment, so the fifth is the first one in the second. With fewer
  // banks the task would not leave segment 1 and the test would prove nothing.
  tTestWorld world(tTwoSegmentChassis::kProduct, {kP4420Bank, kP4420Bank, kP4420Bank, kP4420Bank, kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank5/ai0");
  task.setClock(10);
  task.setTiming(kSampleClockSource, u"PFI0");
  task.setTiming(kSampleClockFilter.enable, 1);
  task.setTiming(kSampleClockFilter.timebaseRate, 1e6);
  // Two ticks of the 1 MHz filter timebase set above.
  task.setTiming(kSampleClockFilter.minimumPulseWidth, 2e-6);
  ASSERT_EQ(task.start(), 0) << task.takeError();
  const auto* users = task.findSettings<tBRXDeferredFilterRouteSettings>();
  ASSERT_TRUE(users);
  EXPECT_EQ(users->terminals, tVector<tWString>{u"/Dev1/Segment2/?/SampleClock"});
  EXPECT_TRUE(std::ranges::any_of(getConnections(),
                                  [](const auto& route) { return route.passthroughTerminalGroupName == "Segment2FilterableInternalTrigger"; }));

  task.stop();
  // The filter is still enabled, but a width of zero filters nothing, so the settings for its
  // route have to disappear.
  task.setTiming(kSampleClockFilter.minimumPulseWidth, 0.0);
  EXPECT_EQ(task.verify(), 0);
  EXPECT_FALSE(task.findSettings<tBRXDeferredFilterRouteSettings>());
}

TEST(ChassisAITiming, ClocksOtherBanksFromADeltaSigmaBankAndSlowsOnlyThoseThatKeepUp) {
  tTestWorld world(tTestProducts::kChassis, {kP4410Bank, kP4420Bank});
  world.hardware.getModule(world.modules[0]).inputs[0].signal = makeSteady(0.04);
  world.hardware.getModule(world.modules[1]).inputs[3].signal = makeSteady(-0.03);
  // Names the slower kind of bank first, so the test can tell the order of the samples, which
  // follows the task, from the choice of the clock, which does not.
  tThermocoupleInputs task(u"Dev1Bank2/ai3, Dev1Bank1/ai0");
  task.setTiming(kSampleRate, 30000.0);
  const auto volts = task.read(1, 2);
  ASSERT_EQ(volts.size(), 2u) << task.takeError();
  EXPECT_NEAR(volts[0], -0.03, 1e-6);
  EXPECT_NEAR(volts[1], 0.04, 2e-6);
  EXPECT_EQ(task.getTiming(kSampleClockSource), u"/Dev1Bank1/ai/SampleClock");
  // 30000 Hz is not available; 12.8 MHz / 384 is the next rate above it, as 512 would give only
  // 25000.
  EXPECT_DOUBLE_EQ(task.getTiming(kSampleRate), 12.8e6 / 384);
  // Finds the settings of the second module by its device number, since their order is not
  // promised by the test.
  for (const std::size_t bank : {0, 1})
    if (const auto& frontEnd = *task.findSettings<tAIScanningFrontEndSettings>(bank); frontEnd.identifier.device.value == world.modules[1]) {
      EXPECT_EQ(frontEnd.scan.isSlow, 0u);
    }
}

TEST(ChassisAITiming, PassesOverABankWhoseChannelWasRefused) {
  tTestWorld world(kP4410, {kP4410Bank, kP4410Bank});
  tAcquisition task(u"Dev1Bank2/ai0");
  task.add(u"Dev1Bank1/ai0", kThermocouple);
  // Takes the expected failure out of the task and clears it in one step, or the calls below would
  // stop at it.
  EXPECT_TRUE(std::exchange(task.status, {}).isFatal());
  task.setClock(1000);
  EXPECT_EQ(task.read(3, 1).size(), 3u) << task.takeError();
  // Only bit 1 is set, for slot 2. Slot 1 must stay out, though its bank was named in the task.
  EXPECT_EQ(task.findSettings<tKorrimAISubsystemSettings>()->subsystem.slotMask, 2u);
}

TEST(ChassisAITiming, AnswersOnlyTheAttributesThatItsBanksGiveAMeaning) {
  tTestWorld world(kP4420, {kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  // Reads attributes by bare id, so that supported and unsupported ones can share one loop. The
  // status is reset on each pass, which keeps one error from hiding the next result.
  for (const auto& [id, error] : {std::pair(kSyncPulseDelay.id, -200452),
                                  {kReferenceTimebaseRate.id, -200452},
                                  {kStartTriggerWindow.id, -200452},
                                  {kSampleClockFilter.timebaseRate.id, -200452},
                                  {kSlowRateLimit.id, -201126},
                                  {kSampleTimebaseRate.id, 0}}) {
    task.getTiming(tAttributeKey<f64>{id});
    EXPECT_EQ(std::exchange(task.status, {}), error) << id;
  }
}

TEST(ChassisAITiming, RecordsIntoTheBanksMemoryOnceForEachTrigger) {
  tTestBank bank(tTestBank::kP4410);
  // Has to be set before the chassis and bank numbers are taken for the world.
  bank.input.retrigger = &kMemory;
  tTestWorld world(bank.getChassis(), {bank.getNumber()});
  const auto prepare = [](tAcquisition& task) {
    task.add(u"Dev1Bank1/ai0:1");
    task.setFinite(1000, 100);
    task.setTiming(kStartTriggerType, kDigitalEdge);
    task.setTiming(kStartTriggerCount, 5);
  };
  {
    tAcquisition task;
    prepare(task);
    // Nobody asked for this mode; five triggers on one start make the task choose it, and make it
    // retriggerable too.
    EXPECT_EQ(task.get(kInputTransferCondition), kPerChannelMode) << task.takeError();
    EXPECT_EQ(task.getTiming(kRetriggerable), 1u);
    // Room for all triggers: 5 * 100 samples.
    EXPECT_EQ(task.findDMA()->get(nKVPUQDR100::kDMASamplesPerChannel), 500);
    EXPECT_EQ(task.findDMA()->get(nKVPUQDR100::kDMAOverflowStatus), -209829);

    // A single trigger does not need the bank's memory, so the mode and the retriggerable flag
    // must both fall back by themselves.
    task.setTiming(kStartTriggerCount, 1);
    EXPECT_EQ(task.get(kInputTransferCondition), 10241);
    EXPECT_EQ(task.getTiming(kRetriggerable), 0u);
    EXPECT_EQ(task.getTiming(kSampleClockTimestampEnable), 1u);
    task.setTiming(kStartTriggerCount, 0);
    task.setTiming(kRetriggerable, 1);
    // A count of 0 with retriggering asked for reads back as the largest count that the memory
    // allows.
    EXPECT_EQ(task.getTiming(kStartTriggerCount), 9u) << task.takeError();
  }
  // The limits fit a memory of 1001 in which each trigger costs one place besides its samples: 9 *
  // 101 = 909 fits, 10 * 101 = 1010 does not, and a single record may have 1000 samples. The other
  // entries ask for something that cannot go together with five triggers.
  expectRefusals(prepare, {{[](auto& task) { task.setTiming(kStartTriggerCount, 10); }, "-200077 43=property 12572, 36=10, 115=9, 116=0"},
                           {[](auto& task) { task.setTiming(kSamplesPerChannel, 1001); }, "-200077 43=property 4880, 36=1001, 115=1000, 116=2"},
                           {[](auto& task) { task.setTiming(kSampleMode, kContinuous); }, "-201298 166=property 4864"},
                           {[](auto& task) { task.set(kInputTransferCondition, 10241); }, "-201298 166=property 6283"},
                           {[](auto& task) { task.set(kInputTransferCondition, 10236); }, "-209830 43=property 6283"},
                           {[](auto& task) { task.setTiming(kRetriggerable, 0); }, "-201298 [86]"},
                           {[](auto& task) { task.setTiming(kReferenceTriggerType, kDigitalEdge); }, "-209827 [86]"},
                           {[](auto& task) { task.setTiming(kStartTriggerTimestampEnable, 1); }, "-201298 166=property 6283"}});
}

TEST(ChassisAITiming, NamesWhatNeedsTheBanksMemoryWhereItCannotBeUsed) {
  // Static, because the bank refers to the table after this line. It has one entry for each number
  // of channels, so it ends at two.
  static constexpr u32 kScanTicks[] = {256, 512};
  tTestBank bank(tTestBank::kChannelComparators);
  bank.input.retrigger = &kMemory;
  bank.converter.scanTicks = kScanTicks;
  tTestWorld world(tTestProducts::kChassis, {bank.getNumber(), kP4420Bank});
  const auto prepare = [](tAcquisition& task) {
    task.add(u"Dev1Bank1/ai0:1");
    task.setFinite(25000, 100);
  };
  // Sets the transfer mode as a user would, which stops the task from choosing a suitable one and
  // forces the conflict into the open.
  const auto want = [](tAcquisition& task, i32 mode) { task.set(kInputTransferCondition, mode); };
  // Two channels take 512 ticks a scan, and 12.8 MHz / 512 = 25000 Hz is the limit that the errors
  // quote. Going faster needs the bank's memory, which continuous sampling or a user's wish for
  // scan by scan excludes; the end of the message names which of the two it was.
  expectRefusals(prepare, {{[](auto& task) { task.setClock(50000), task.setTiming(kSampleMode, kContinuous); },
                            "-200332 166=property 4932, 25=50000, 115=25000, 166=property 4864"},
                           {[&](auto& task) { task.setTiming(kSampleRate, 50000.0), want(task, kScanByScan); },
                            "-200332 166=property 4932, 25=50000, 115=25000, 86=property 6283"},
                           {[&](auto& task) {
                              task.setTiming(kStartTriggerType, kAnalogEdge);
                              task.setTiming(kStartAnalogSource, u"Dev1Bank1/ai0");
                              want(task, kScanByScan);
                            },
                            "-201298 166=property 6283, 25=10241, 86=property 5011"},
                           {[&](auto& task) {
                              // A window on the reference trigger also conflicts with scan by
                              // scan, and the error has to name the window and its value, not the
                              // trigger type.
                              task.setTiming(kReferenceTriggerType, kDigitalEdge);
                              task.setTiming(kReferenceTriggerWindow, 2.0);
                              want(task, kScanByScan);
                            },
                            "-201298 166=property 6283, 25=10241, 86=property 12574, 83=2"},
                           {[&](auto& task) { task.setTiming(kSyncPulseType, kTime), want(task, kPerChannelMode); },
                            "-201298 166=property 6283, 25=12546, 86=property 12598"},
                           {[&](auto& task) { task.add(u"Dev1Bank2/ai0", kThermocouple), want(task, kPerChannelMode); }, "-209830 1="},
                           {[](auto& task) { task.add(u"Dev1Bank1/ai2"); }, "-50150"}});  // the bank's table ends before

  tAcquisition task;
  prepare(task);
  EXPECT_EQ(task.get(kInputTransferCondition), kScanByScan);
  // Twice what scan by scan can do with two channels. As the user has not fixed the mode, the task
  // changes it instead of refusing the rate.
  task.setTiming(kSampleRate, 50000.0);
  EXPECT_EQ(task.get(kInputTransferCondition), kPerChannelMode) << task.takeError();
}

TEST(ChassisAITiming, TakesSegmentAndTimerOfTheBankThatDetectsTheTrigger) {
  const tTwoSegmentChassis twoSegments;
  tTestBank bank(tTestBank::kReferenceClock);
  // The bank is completed before its number is taken, and six of them are needed so that the last
  // lies in the second slot of the second segment.
  bank.input.retrigger = &kMemory;
  bank.addComparator();
  bank.analogTrigger.hasChannelComparators = true;
  const u32 number = bank.getNumber();
  tTestWorld world(tTwoSegmentChassis::kProduct, {number, number, number, number, number, number});
  for (const auto& [type, source] : {std::pair(kStartTriggerType, kStartAnalogSource), std::pair(kReferenceTriggerType, kReferenceAnalogSource)}) {
    // A new task for each trigger type, so that the start trigger of the first pass does not take
    // part in the second.
    tAcquisition task(u"Dev1Bank1/ai0, Dev1Bank5/ai0, Dev1Bank6/ai0");
    task.setFinite(1000, 100);
    task.setTiming(type, kAnalogEdge);
    // Segments are counted from 0 in the attribute but from 1 in terminal names. Bank 6 comes
    // first because the task names bank 1 first; a task that simply took its first channel would
    // fail here at once.
    for (const auto& [channel, segment, timer] :
         {std::tuple(u"Dev1Bank6/ai0", 1u, u"/Dev1/Segment2/Slot2/Timer"), std::tuple(u"Dev1Bank1/ai0", 0u, u"/Dev1/Segment1/Slot1/Timer")}) {
      task.setTiming(source, channel);
      ASSERT_EQ(task.getTiming(kSegment), segment) << task.takeError();
      EXPECT_EQ(task.findSettings<tSyncPulseAndTriggerRoutingSettings>()->destination, timer);
      EXPECT_EQ(task.read(100, 3).size(), 300u) << task.takeError();
      // Gives the routes back before the trigger moves to a bank in the other segment.
      task.run(&iTask::unreserve);
    }
  }
}

TEST(ChassisAITiming, LetsASlotsTimerStartBanksThatFollowAReferenceClock) {
  tTestBank bank(tTestBank::kReferenceClock);
  bank.input.retrigger = &kMemory;
  tTestWorld world(bank.getChassis(), {bank.getNumber(), bank.getNumber()});
  tAcquisition task(u"Dev1Bank2/ai0");
  task.setFinite(1000, 100);
  task.set(kInputTransferCondition, kPerChannelMode);
  ASSERT_EQ(task.verify(), 0) << task.takeError();
  EXPECT_EQ(task.getTiming(kReferenceTimebaseSource), u"/Dev1/12.8MHzTimebase");
  // Counted from 0, so 1 is slot 2, where the bank sits. The destination below names the same
  // timer.
  EXPECT_EQ(task.findSettings<tBRXCartridgeTimerSettings>()->runtimeData.identifier.index.value, 1);
  EXPECT_EQ(task.findSettings<tSyncPulseAndTriggerRoutingSettings>()->destination, u"/Dev1/Slot2/Timer");
  EXPECT_EQ(task.findSettings<tKorrimAISubsystemSettings>()->subsystem.timing.isClockedByReference, 1u);
  EXPECT_EQ(task.read(100, 1).size(), 100u) << task.takeError();

  task.set(kInputTransferCondition, 10241);
  ASSERT_EQ(task.verify(), 0) << task.takeError();
  // Without the mode that needs it, the slot's timer has to be released, not merely left unused.
  EXPECT_FALSE(task.findSettings<tBRXCartridgeTimerSettings>());
  task.getTiming(kSampleTimebaseSource);
  EXPECT_EQ(task.status, -209845);
}

TEST(ChassisAITiming, SpacesTheConversionsOfAMultiplexedBank) {
  tTestBank bank(tTestBank::kMultiplexed);
  tTestWorld world(bank.getChassis(), {bank.getNumber()});
  // Gives each input its own level, 0.001 for ai0 up to 0.003 for ai2, so a swapped channel shows
  // in the samples.
  for (const u32 input : {0, 1, 2}) world.hardware.getModule(world.modules[0]).inputs[input].signal = makeSteady(0.001 * (input + 1));
  tAcquisition task(u"Dev1Bank1/ai2, Dev1Bank1/ai0:1");
  task.set(kInputMinimum, -0.01);
  task.set(kInputMaximum, 0.01);
  task.setClock(10);
  const f64 first = task.getTiming(kConvertDelay), period = 1 / task.getTiming(kConvertRate);
  ASSERT_EQ(task.status, 0) << task.takeError();
  f64 place = 0;
  // A multiplexed bank converts in the order of the task, ai2 first, one period apart.
  for (const tCIWString channel : {u"Dev1Bank1/ai2", u"Dev1Bank1/ai0", u"Dev1Bank1/ai1"})
    EXPECT_DOUBLE_EQ(task.get(kConversionOffset, {channel}), first + place++ * period);

  // The hidden conversion must not reach the user: there are still three values, and the first is
  // still that of ai2.
  task.set(kAutoZeroMode, kEverySample);  // adds a hidden channel in front
  const auto volts = task.read(1, 3);
  ASSERT_EQ(volts.size(), 3u) << task.takeError();
  for (const auto& [at, expected] : {std::pair(0, 0.003), {1, 0.001}, {2, 0.002}}) EXPECT_NEAR(volts[at], expected, 1e-6);
}

TEST(ChassisAITiming, ConvertsBankByBankWhateverOrderTheTaskNames) {
  tTestWorld world(kP4420, {kP4420Bank, kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank2/ai0, Dev1Bank1/ai1, Dev1Bank1/ai0");
  // The second rate uses the same task, so offsets kept from the first one would be found out.
  for (const f64 rate : {10.0, 20.0}) {
    task.setClock(rate);
    const f64 first = task.getTiming(kConvertDelay), period = 1 / task.getTiming(kConvertRate);
    f64 place = 0;
    // Sorted by bank and then by channel, the reverse of how the task names them.
    for (const tCIWString channel : {u"Dev1Bank1/ai0", u"Dev1Bank1/ai1", u"Dev1Bank2/ai0"})
      EXPECT_DOUBLE_EQ(task.get(kConversionOffset, {channel}), first + place++ * period) << task.takeError();
  }
}

TEST(ChassisAITiming, CollectsTheChannelsInTheOrderInWhichTheyAreReady) {
  tTestWorld world(kP4420, {kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank1/ai0:2");
  task.setClock(10);
  task.set(kConversionOffset, 2e-3, {u"Dev1Bank1/ai0"});
  task.set(kConversionOffset, 1e-3, {u"Dev1Bank1/ai1"});
  // Read after the offsets are set, so it belongs to the final timing.
  const f64 period = 1 / task.getTiming(kConvertRate);
  f64 place = 0;
  // ai2 has no offset of its own and goes first, then ai1 with 1 ms and ai0 with 2 ms. All wait
  // for the 2 ms and then follow one period apart. A quarter of a period allows for rounding but
  // cannot mistake a place for its neighbour.
  for (const tCIWString channel : {u"Dev1Bank1/ai2", u"Dev1Bank1/ai1", u"Dev1Bank1/ai0"})  // none before the last is
    EXPECT_NEAR(task.get(kConversionOffset, {channel}), 2e-3 + place++ * period, period / 4) << task.takeError();
}

TEST(ChassisAITiming, HearsOfLimitsThatABankTellsLate) {
  tTestBank bank(tTestBank::kP4420);
  bank.input.timingExpert = "nHostTest::tFussyTimingExpert";
  tTestWorld world(bank.getChassis(), {bank.getNumber()});
  // 50 Hz is above the late limit of 40. The second entry asks for the same 50 Hz as 80 MHz /
  // 1600000, so the limit comes back as a smallest divisor, 80 MHz / 40 = 2000000. In the third
  // the expert's own error at 13 is replaced by one that names the rate.
  expectRefusals([](tAcquisition& task) { task.add(u"Dev1Bank1/ai0", kThermocouple); },
                 {{[](auto& task) { task.setClock(50); }, "-200332 166=property 4932, 36=50, 83=50\n115=40"},
                  {[](auto& task) { task.setTiming(kSampleTimebaseRate, 80e6), task.setTiming(kSampleTimebaseDivisor, 1600000); },
                   "-200332 166=property 6379, 83=1600000\n116=2000000"},
                  {[](auto& task) { task.setTiming(kSampleClockSource, u"PFI0"), task.setClock(13); }, "-201093 166=property 4932, 83=13"}});
}

TEST(ChassisAITiming, SwitchesOffChangeDetectionAcrossModulesWhereTheChassisHasIt) {
  tProductVariant chassis(kP4410, kP4410);
  chassis.chassis.detectsChangesAcrossModules = true;
  const tAddedProduct added{chassis.product, chassis.defaults};
  tTestWorld world(kP4410, {kP4410Bank});
  tAcquisition task(u"Dev1Bank1/ai0");
  task.setClock(1000);
  EXPECT_EQ(task.read(1, 1).size(), 1u) << task.takeError();
  // The settings must exist and say off; leaving them out would not do on a chassis that has the
  // feature.
  const auto* detection = task.findSettings<tBRXMultiCartridgeChangeDetectionSettings>();
  ASSERT_TRUE(detection);
  EXPECT_EQ(detection->isEnabled, 0u);
}

TEST(ChassisAITiming, GivesUpOnABankThatKeepsLoweringTheRate) {
  tTestBank bank(tTestBank::kP4420);
  bank.input.timingExpert = "nHostTest::tSinkingTimingExpert";
  tTestWorld world(bank.getChassis(), {bank.getNumber()});
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  task.setClock(10);
  // What counts is that verify returns at all, with an error, instead of offering halved rates for
  // ever.
  EXPECT_EQ(task.verify(), -213708);
}

TEST(ChassisAITiming, ClampsADivisorToTheChassisLimit) {
  tProductVariant chassis(kP4420, kP4420);
  tInputRecord input = *chassis.product.analogInput;
  tInputTimingRecord limits = *input.timing;
  // Far below what 1 Hz needs: even the slowest timebase, 100 kHz, would have to be divided by
  // 100000.
  limits.sampleClockDivisor.maximum = 10000;
  input.timing = &limits;
  chassis.product.analogInput = &input;
  const tAddedProduct added{chassis.product, chassis.defaults};
  tTestWorld world(kP4420, {kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  task.setClock(1);
  // A positive code is a warning, so the task stays usable at the coerced rate of 100 kHz / 10000
  // = 10 Hz.
  EXPECT_EQ(task.verify(), 200027);
  EXPECT_EQ(task.getTiming(kSampleTimebaseDivisor), 10000u);
  EXPECT_EQ(task.getTiming(kSampleRate), 10.0);  // of the slowest timebase
}

TEST(ChassisAITiming, WarnsOfARateThatNeedsMoreThanTheLargestDivisor) {
  // Once a day would take 100000 * 86400 = 8640000000 ticks of the slowest timebase, about twice
  // what 32 bits can count.
  constexpr f64 kSlowest = 100e3 / kAllOnes, kOnceADay = 1.0 / 86400;
  tTestWorld world(kP4420, {kP4420Bank});
  tThermocoupleInputs task(u"Dev1Bank1/ai0");
  // Both end at the same rate. Only the second was changed to get there, so only it may warn.
  for (const auto& [rate, code] : {std::pair(kSlowest, 0), {kOnceADay, 200027}}) {
    task.setClock(rate);
    EXPECT_EQ(task.verify(), code) << task.takeError();
    EXPECT_EQ(task.getTiming(kSampleRate), kSlowest);
  }
}
}
}

// The names must match the strings that the tests put into a bank's timingExpert. That is also why
// the two classes stand outside the unnamed namespace, where they can be named from here.
KV_REGISTER_CLASS(nHostTest::tSinkingTimingExpert);
KV_REGISTER_CLASS(nHostTest::tFussyTimingExpert);

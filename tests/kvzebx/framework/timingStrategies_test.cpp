/*
 * Checks the strategies that connect attributes to the runtime: some fetch a value when it is
 * read, another hands a new rate to a running task. A control handler plays the runtime; it counts
 * the requests, keeps the last operation and replies with answer. A test steers a strategy through
 * answer and sees from the counters and the attributes what was sent and what was kept. The
 * fixture for the update rate adds a map with the attributes among which its strategy works.
 */
#include "timingStrategies.h"
#include <gtest/gtest.h>
#include "attributeAccess.h"
#include "owned.h"
#include "tTestWorld.h"
#include "tZEBAttributeMap.h"

using namespace nKVHARLEK_1_0;
using namespace nKVOVX100;

namespace {
inline constexpr tAttributeHash kTimingKeys({kSampleRate, kSampleTimebaseRate, kSampleTimebaseDivisor});

struct tTimingStrategiesTest : testing::Test {
  tTimingStrategiesTest() {
    world.task.controlHandler = [this](const tControlOperation& operation, auto* request, auto* reply, tStatus2& own) {
      ++requestCount;
      lastOperation = operation;
      // An operation can come without request data; divisorAsked then keeps its last value.
      if (request) divisorAsked = request->readU32(own);
      // These two operations get a reply of 16 bits and the others one of 32, so the width has to
      // follow the code.
      if (operation.code == 440 || operation.code == 450)
        reply->writeU16(static_cast<u16>(answer), own);
      else
        reply->writeU32(answer, own);
    };
  }
  // Reads the attribute once through a new strategy and returns the code. The value stays in the
  // attribute, where the test looks at it afterwards.
  template <class tStrategy>
  i32 read(tAttribute<tCIWString>& attribute) {
    tStrategy strategy(&world.task, 7, device, *terminals);
    attribute.setRetrievalStrategy(&strategy);
    tStatus2 own;
    attribute.getValue(own);
    // The strategy lives only in this call, so the attribute must not keep a pointer to it.
    attribute.setRetrievalStrategy(nullptr);
    return own;
  }
  nHostTest::tTestWorld world{0x7941, {}};
  const tDeviceIdentity device = identifyDevice(world.chassis, u"", world.status);
  const tTerminals terminals = openTerminals(&world.task, world.status);
  tControlOperation lastOperation{};
  u32 answer = 1, divisorAsked = 0, requestCount = 0;
};

TEST_F(tTimingStrategiesTest, tellWhichSyncPulseTheRuntimeTook) {
  using tStrategy = tUnknownSyncPulseDeferredRoutingRetrievalStrategy;
  tAttribute<tCIWString> terminal(kSyncPulseTerminal), other(kSampleClockTerminal);
  EXPECT_EQ(read<tStrategy>(terminal), 0);
  EXPECT_EQ(terminal.getCoercedValue(), u"/Dev1/SyncPulse1");
  EXPECT_EQ(lastOperation.code, 450u);
  EXPECT_EQ(lastOperation.runtimePrimitiveID, 7u);
  // This strategy serves only the sync pulse terminal, so another key is an error even with a good
  // answer.
  EXPECT_EQ(read<tStrategy>(other), kStatusUnexpected);
  answer = 2;
  EXPECT_EQ(read<tStrategy>(terminal), kStatusUnexpected);
  world.task.controlHandler = nullptr;  // nothing runs
  // With no runtime to ask, the read fails, but the attribute keeps the name from its last good
  // read.
  EXPECT_EQ(read<tStrategy>(terminal), -200983);
  EXPECT_EQ(terminal.getCoercedValue(), u"/Dev1/SyncPulse1");
}

TEST_F(tTimingStrategiesTest, tellTheTerminalsOfTheEngineThatTheRuntimeChose) {
  using tStrategy = tUnknownTimingEngineDeferredRoutingRetrievalStrategy;
  // Engine 2 appears as ai in the names below and as the plain number in kRequestedTimingEngine.
  // An answer of 3 names no engine here and is refused at the end.
  answer = 2;
  const std::pair<tAttributeKey<tCIWString>, const char16_t*> kTerminals[] = {
      {kSampleClockTerminal, u"/Dev1/ai/SampleClock"},           {kSampleTimebaseTerminal, u"/Dev1/ai/SampleClockTimebase"},
      {kSampleClockSource, u"/Dev1/ai/SampleClockTimebase"},     {kStartTriggerTerminal, u"/Dev1/ai/StartTrigger"},
      {kReferenceTriggerTerminal, u"/Dev1/ai/ReferenceTrigger"}, {kPauseTriggerTerminal, u"/Dev1/ai/PauseTrigger"}};
  for (const auto& [key, name] : kTerminals) {
    tAttribute<tCIWString> terminal(key);
    EXPECT_EQ(read<tStrategy>(terminal), 0);
    EXPECT_EQ(terminal.getCoercedValue(), name);
  }
  tAttribute<u32> engine(kRequestedTimingEngine);
  tStrategy strategy(&world.task, 7, device, *terminals);
  engine.setRetrievalStrategy(&strategy);
  EXPECT_EQ(engine.getValue(world.status), 2u);

  tAttribute<tCIWString> terminal(kSampleClockTerminal), other(kArmStartTerminal);
  EXPECT_EQ(read<tStrategy>(other), kStatusUnexpected);
  answer = 3;
  EXPECT_EQ(read<tStrategy>(terminal), kStatusUnexpected);
}

TEST_F(tTimingStrategiesTest, fillInTheTerminalsOfAnExpert) {
  constexpr tTimingTerminal kNames[] = {{kSampleClockTerminal, u"ao/SampleClock"}};
  const tTimingTerminalSet set{device, *terminals, kNames};
  tAttribute<tCIWString> clock(kSampleClockTerminal), trigger(kStartTriggerTerminal);
  // Only the first has a name in the set. The trigger has to stay empty, and a null pointer, as
  // for an attribute that an expert lacks, has to be passed over without an error.
  for (iAttribute* attribute : {static_cast<iAttribute*>(&clock), static_cast<iAttribute*>(&trigger), static_cast<iAttribute*>(nullptr)})
    updateTimingTerminalAttribute(set, attribute, world.status);
  EXPECT_EQ(clock.getCoercedValue(), u"/Dev1/ao/SampleClock");
  EXPECT_EQ(trigger.getCoercedValue(), u"");
  EXPECT_EQ(world.status, 0);
}

// The map gets its attributes before the strategy gets the map, and the timebase rate is there
// before limits are derived from it. The task is reserved last, so a test begins in the state
// where a new rate has to go through the strategy.
struct tUpdateRateTest : tTimingStrategiesTest {
  tUpdateRateTest() {
    map.initialize(&world.task, kTimingKeys, world.status);
    map.add(std::tie(rate, timebaseRate, divisor), world.status);
    timebaseRate.setAllValues(80e6, world.status);
    strategy.initialize(&world.task, 7, strategy.kOutputRate, map, world.status);
    // With a timebase of 80 MHz, divisors from 2 to 80000000 allow rates from 40 MHz down to 1 Hz;
    // 1000.0 is the rate at the start.
    strategy.setRates(1000.0, 2, 80000000, std::numeric_limits<f64>::infinity(), world.status);
    rate.setCommittalStrategy(&strategy);
    world.task.setReserved(true);
  }
  tAttribute<f64> rate{kSampleRate}, timebaseRate{kSampleTimebaseRate};
  tAttribute<u32> divisor{kSampleTimebaseDivisor};
  tZEBAttributeMap map;
  tUpdateRateCommittalStrategy strategy;
};

TEST_F(tUpdateRateTest, reachesTheRunningTask) {
  // The result tells whether the change is left to the next verification: false here, as the
  // runtime took the divisor 27, the whole number for 80e6 / 3e6 = 26.67.
  EXPECT_FALSE(rate.setAndCommit(nKVVIQ200::kStateUser, 3e6, world.status));
  EXPECT_EQ(rate.getCoercedValue(), 80e6 / 27);
  EXPECT_EQ(divisor.getCoercedValue(), 27u);
  EXPECT_EQ(divisorAsked, 27u);
  EXPECT_EQ(lastOperation.code, 257u);

  EXPECT_FALSE(rate.setAndCommit(nKVVIQ200::kStateUser, 80e6 / 27, world.status));  // it has this rate
  EXPECT_EQ(requestCount, 1u);
  // 0.5 Hz would need a divisor of 160000000, twice the largest, so the rate stops at 1.0 with a
  // warning.
  EXPECT_FALSE(rate.setAndCommit(nKVVIQ200::kStateUser, 0.5, world.status));
  EXPECT_EQ(world.status, 200027);
  EXPECT_EQ(world.status.getLine(), 137);
  EXPECT_EQ(rate.getCoercedValue(), 1.0);
}

TEST_F(tUpdateRateTest, leavesToTheNextVerificationWhatTheRuntimeDoesNotTake) {
  // A reply of 0 means that the runtime declined. The attributes still take the new rate and its
  // divisor, 80e6 / 2000 = 40000, and true asks for a verification.
  answer = 0;
  EXPECT_TRUE(rate.setAndCommit(nKVVIQ200::kStateUser, 2000.0, world.status));
  EXPECT_EQ(rate.getCoercedValue(), 2000.0);
  EXPECT_EQ(divisor.getCoercedValue(), 40000u);
  world.task.controlHandler = nullptr;
  world.task.setReserved(false);
  // 50 MHz is above the limit of 40 MHz, but with the task no longer reserved the strategy raises
  // no error and leaves the matter to verification.
  EXPECT_TRUE(rate.setAndCommit(nKVVIQ200::kStateUser, 50e6, world.status));
  EXPECT_EQ(world.status, 0);
}

TEST_F(tUpdateRateTest, asksAgainForARateThatTheRuntimeDeclined) {
  answer = 0;
  EXPECT_TRUE(rate.setAndCommit(nKVVIQ200::kStateUser, 2000.0, world.status));
  answer = 1;
  // A declined rate must not count as the one in use, or this second try would be skipped like a
  // repeated rate that was taken, and the count would stay at 1.
  EXPECT_FALSE(rate.setAndCommit(nKVVIQ200::kStateUser, 2000.0, world.status));
  EXPECT_EQ(requestCount, 2u);
}

TEST_F(tUpdateRateTest, refusesARateAboveThatOfTheSmallestDivisor) {
  rate.setAndCommit(nKVVIQ200::kStateUser, 2000.0, world.status);
  // 80 / 50 = 1.6 is below the smallest divisor, 2. The strategy refuses before it asks the
  // runtime, so the count stays at 1 and the former rate remains.
  EXPECT_FALSE(rate.setAndCommit(nKVVIQ200::kStateUser, 50e6, world.status));
  EXPECT_EQ(world.status, -200490);
  EXPECT_EQ(world.status.getLine(), 130);
  EXPECT_EQ(rate.getCoercedValue(), 2000.0);
  EXPECT_EQ(requestCount, 1u);
}
}

/*
 * Checks the lookup of supply voltages for powered sensors: which table entry a wanted voltage
 * selects, and how unknown names, entries and indexes are refused. A fixture makes the expert data
 * from a test bank, whose table pointer a test can clear to reach the second kind of refusal.
 */
#include <gtest/gtest.h>
#include "expertInterfaces.h"
#include "owned.h"
#include "tTestBank.h"

using namespace nHostTest;
using nKVOVX100::iPoweredSensorExpertData;

namespace {
struct aSensorSupply : testing::Test {
  tTestBank bank{tTestBank::kPoweredSensors};
  tStatus2 status;
  tNamedInstance<iPoweredSensorExpertData> instance;
  iPoweredSensorExpertData& data = *instance.select(
      bank.product.poweredSensors->expertData, [&](iPoweredSensorExpertData& made, tStatus2& own) { made.initialize(&bank.product, own); }, status);
  // Returns the status and clears it, so that one failure does not carry over into the next call.
  i32 takeError() { return std::exchange(status, tStatus2()); }
};
}

TEST_F(aSensorSupply, givesTheNextLowerVoltageThatItHas) {
  // 24.01 V falls to 24 V and 4.99 V to 4.979616 V. A request for 30 V, or for AC, ends at 0 V
  // without an error, while ground is refused.
  const struct {
    f64 wanted;
    i32 type;
    u32 kind, code;
    f64 given;
    i32 result = 0;
  } cases[] = {{12, kDC, 3, 533, 11.988312}, {24.01, kDC, 3, 0, 24}, {4.99, kDC, 3, 844, 4.979616},
               {30, kDC, 0, 0, 0},           {12, kAC, 0, 0, 0},     {12, kGround, 0, 0, 0, -50003}};
  // Copied by value, because selectEntry writes the voltage given and the type back into its
  // arguments.
  for (auto [voltage, type, kind, code, given, result] : cases) {
    SCOPED_TRACE(testing::Message() << voltage << " V of " << type);
    // The nines show that kind and code are overwritten even where the result is zero.
    tPoweredSensorEntry entry{.kind = 9, .code = 9};
    data.selectEntry(voltage, type, entry, status);
    EXPECT_EQ(std::tuple(entry.kind, entry.code, type, takeError()), std::tuple(kind, code, kDC, result));
    EXPECT_NEAR(voltage, given, 1e-9);
    EXPECT_EQ(entry.value, voltage);
  }
}

TEST_F(aSensorSupply, knowsOnlyWhatItsTablesHold) {
  EXPECT_EQ(data.getChannelIndex({.name = u"AI2"}, status), 2u);
  EXPECT_EQ(data.getEntryIndex({3, {{5000, -3}, {24}}}, status), 0u);
  EXPECT_EQ(data.getVoltage(0, data.getEntry(0, status), status), 24);
  EXPECT_EQ(takeError(), 0);

  const tPoweredSensorEntry foreign{3, {{5}, {12}}};
  const std::function<void()> refused[] = {[&] { data.getChannelIndex({.name = u"ai4"}, status); }, [&] { data.getEntryIndex(foreign, status); },
                                           [&] { data.getEntry(1, status); }, [&] { data.getVoltage(1, foreign, status); }};
  // The first pass runs with the tables in place; the pointer is then cleared, so the second pass
  // gets the other code from the same four calls.
  for (const i32 result : {-50003, -50004}) {
    for (const auto& call : refused) EXPECT_EQ((call(), takeError()), result);
    bank.product.poweredSensors = nullptr;
  }
}

/*
 * Opens attribute reflectors on a device and a product descriptor, then asks them for attributes.
 * An answer goes through ask with the shared status, which must still be 0 at the end; an
 * attribute that doesn't apply goes through refuse, which returns the code, -200197. The first
 * test uses known products, the second varies the records a descriptor points to, and the third
 * has reflectors that were never or not successfully initialized.
 */
#include "tAttributeReflector.h"
#include <gmock/gmock.h>
#include "askDevice.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;

namespace {
const tProductDescriptor& productOf(u32 productNumber) {
  i32 status = 0;
  return *findProductDescriptor(productNumber, status);
}

class anAttributeReflector : public testing::Test {
 protected:
  // Returns the reflector even if initialize fails, so that a test can ask such a one too. The
  // failure is seen only in the fixture's status, which gathers the errors of the whole test.
  std::unique_ptr<tAttributeReflector> open(const tGUID& device, const tProductDescriptor& product) {
    auto reflector = std::make_unique<tAttributeReflector>();
    reflector->initialize("", device, product, status);
    return reflector;
  }
  tStatus2 status;
};
}

TEST_F(anAttributeReflector, answersForChassisAndBank) {
  tTestWorld world(0x7945, {0x7944, 0x7944});
  const auto chassis = open(world.chassis, productOf(0x7945)), bank = open(world.modules[1], productOf(0x7944));
  // Chassis and bank must agree on these. The codes of refuse don't get into status, so refused
  // attributes don't spoil the check at the end.
  for (tAttributeReflector* reflector : {chassis.get(), bank.get()}) {
    EXPECT_EQ(ask(*reflector, kDeviceTransferValue, status), 0u);
    EXPECT_EQ(ask(*reflector, kDeviceHasAnalogTrigger, status), 0u);
    EXPECT_EQ(ask(*reflector, kDeviceHasRouting, status), 1u);
    EXPECT_EQ(ask(*reflector, kDeviceHasTimeEngine, status), 1u);
    EXPECT_EQ(ask(*reflector, kDeviceMasterTimebase, status), 0u);
    EXPECT_EQ(ask(*reflector, kDeviceAuxiliaryTimebase, status), 0u);
    EXPECT_THAT(ask(*reflector, kDeviceInputTimingTypes, status), testing::ElementsAre(10388, 10390));
    for (const u32 unanswered : {10740u, 10742u, 12345u}) EXPECT_EQ(refuse(*reflector, unanswered), -200197) << unanswered;
  }
  EXPECT_EQ(ask(*chassis, kDeviceTimeTriggerCount, status), 5u);
  EXPECT_EQ(ask(*chassis, kDeviceTimestampCount, status), 4u);
  EXPECT_EQ(ask(*chassis, kDeviceTypicalCounterRate, status), 900.0);
  EXPECT_EQ(ask(*chassis, kDeviceCounterTimebaseRate, status), 80e6);
  EXPECT_EQ(ask(*chassis, kDeviceCounterResolution, status), 32u);
  EXPECT_EQ(ask(*chassis, tAttributeKey<u32>{kDeviceCounterOutput9506}, status), 4u);
  EXPECT_THAT(ask(*chassis, tAttributeKey<tVector<i32>>{kDeviceCounterInputSampleModes}, status), testing::ElementsAre(10178, 10123));
  // The bank does answer for time triggers, with a count of 0, whereas it refuses the counter
  // attributes altogether.
  EXPECT_EQ(ask(*bank, kDeviceTimeTriggerCount, status), 0u);
  for (const u32 counters : {9042u, 9035u, 9036u, 9506u, 10635u, 10634u}) EXPECT_EQ(refuse(*bank, counters), -200197) << counters;
  EXPECT_EQ(status, 0);
}

// What no product of the family has: master timebase, counters and ports of a module.
TEST_F(anAttributeReflector, followsTheRecordsOfTheProduct) {
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
  // The descriptors hold pointers to these records, so the records are static and outlive every
  // product made below.
  static constexpr u32 kDivisors[] = {1, 4};
  static constexpr const char16_t* kNames[] = {u"mastertimebase", u"MasterTimebase"};
  static constexpr tTimebaseRecord kTimebases{.rate = 80e6, .divisors = kDivisors, .masterTimebase = 7, .masterNames = kNames, .auxiliaryRate = 5e6};
  // kOwnCounters describes counters of the module itself. kLineCounters sets no field at all, so
  // here it matters only that the record is present.
  static constexpr tCounterRecord kOwnCounters{.counterCount = 2, .resolution = 24, .timebaseRate = 1e6}, kLineCounters{};
  static constexpr tPortRecord kInputs[] = {{.direction = tPortDirection::kInput}}, kOutputs[] = {{.direction = tPortDirection::kOutput}};
  static constexpr tDigitalRecord kInputModule{.ports = kInputs}, kOutputModule{.ports = kOutputs};

  // Without a counter record neither direction is served, and with counters of its own a module
  // has only inputs. With kLineCounters the ports decide: input ports give inputs, output ports
  // give outputs, and no digital record gives outputs as well.
  const struct {
    const tCounterRecord* counters;
    const tDigitalRecord* digital;
    bool hasInputs, hasOutputs;  // that the timing engine serves
  } cases[] = {{nullptr, nullptr, false, false},
               {&kOwnCounters, nullptr, true, false},
               {&kLineCounters, nullptr, false, true},
               {&kLineCounters, &kInputModule, true, false},
               {&kLineCounters, &kOutputModule, false, true}};
  for (const auto& one : cases) {
    tProductDescriptor product = tTestProducts::getModule();
    product.timebases = &kTimebases;
    product.counters = one.counters;
    product.digital = one.digital;
    const auto opened = open(world.modules[0], product);
    tAttributeReflector& reflector = *opened;
    // refuse gives 0 when the attribute is answered after all, so one check covers both columns of
    // the table.
    EXPECT_EQ(refuse(reflector, kDeviceCounterInput10654), one.hasInputs ? 0 : -200197);
    EXPECT_EQ(refuse(reflector, kDeviceCounterOutput10657), one.hasOutputs ? 0 : -200197);
    // The third timing type comes with kLineCounters, whatever the ports are; the other cases have
    // two.
    EXPECT_EQ(ask(reflector, kDeviceInputTimingTypes, status).size(), one.counters == &kLineCounters ? 3u : 2u);
    // Only this record states a rate and a resolution to compare with.
    if (one.counters == &kOwnCounters) {
      EXPECT_EQ(ask(reflector, kDeviceCounterTimebaseRate, status), 1e6);
      EXPECT_EQ(ask(reflector, kDeviceCounterResolutionAlias, status), 24u);
    }
    // 20e6 is the rate of 80e6 over the divisor 4, while the auxiliary rate is passed on as it
    // stands in the record.
    EXPECT_EQ(ask(reflector, kDeviceMasterTimebaseRate, status), 20e6);
    EXPECT_EQ(ask(reflector, kDeviceAuxiliaryTimebaseRate, status), 5e6);
  }

  tProductDescriptor chassis = tTestProducts::getChassis();
  chassis.timingEngine = nullptr;
  // The temporary pointer keeps the reflector alive until the end of the statement, which is long
  // enough for the question.
  EXPECT_EQ(refuse(*open(world.chassis, chassis), kDeviceCounterOutput9506), -200197);
  chassis.timingEngine = &nKVQRT5R100::kDeviceTimingEngine;
  chassis.isOnDemandOnly = true;
  // An on-demand product still answers, but with an empty list of triggers, in contrast to the
  // refusal without a timing engine.
  EXPECT_THAT(ask(*open(world.chassis, chassis), tAttributeKey<tVector<i32>>{kDeviceCounterInputTriggers}, status), testing::IsEmpty());
  EXPECT_EQ(status, 0);
}

TEST_F(anAttributeReflector, refusesWhatItCannotIdentify) {
  tAttributeReflector empty;
  EXPECT_EQ(refuse(empty, kDevice10743), -200197);

  tSimulatedHardware hardware;
  // The bank is a 0x7944 as in the first test, but it sits in a 0x7946, and opening it must give
  // -223747. The reflector then refuses just like the empty one above.
  const tConfiguredDevice device = hardware.addChassis(u"Dev1", 0x7946, tVector<u32>(1, 0x7944));
  const auto reflector = open(device.banks[0], productOf(0x7944));
  EXPECT_EQ(status, -223747);
  EXPECT_EQ(refuse(*reflector, kDevice10743), -200197);
}

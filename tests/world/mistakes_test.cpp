// What a beginner does wrong, and what the host then says. The words must tell what to change.
#include <gmock/gmock.h>
#include "kvqyai/errorText.h"
#include "tInputTask.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
struct tMistakes : testing::Test {
  tMistakes() {
    network.addDevice(u"Dev1", 0x7945);
    network.addDevice(u"Dev2", 0x7941);
    network.addDevice(u"Dev3", 0x7943);
    network.open(task.status);
  }
  void setUp() {
    task.add(u"Dev1Bank1/ai0");
    task.setClock(10000);
    task.setTiming(kSampleMode, kFinite);
    task.setTiming(kSamplesPerChannel, 1000);
  }
  std::string explain() { return nKVQYAI100::explainError(std::exchange(task.status, {})).c_str(); }

  const tLentObjects lent;
  tSimulatedHardware network;
  tInputTask task;
};
}

TEST_F(tMistakes, WithNames) {
  task.add(u"Dev1Bank1/ai0:7");
  EXPECT_EQ(explain(),
            "Error -200170: No such channel on the device; inputs have names like Dev1Bank1/ai0\n"
            "  Channel        \"Dev1Bank1/ai4\"\n");
  task.add(u"Dev1/ai0");
  EXPECT_THAT(explain(), testing::EndsWith("  Channel        \"Dev1/ai0\"\n"));
  for (const std::string name : {"ai0", "Dev1Bank1", "Dev1Bank1/"}) {
    task.add(toWide(name.c_str()));
    EXPECT_THAT(explain(), testing::AllOf(testing::StartsWith("Error -200170"), testing::EndsWith("  Channel        \"" + name + "\"\n")));
  }
  task.add(u"Dev9Bank1/ai0");
  EXPECT_EQ(explain(),
            "Error -200220: No such device or module\n"
            "  Device         \"Dev9Bank1\"\n");
  setUp();
  task.setTiming(kStartTriggerType, kDigitalEdge);
  task.setTiming(kStartTriggerSource, u"/Dev9/PFI0");
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200220: No such device or module\n"
            "  Device         \"Dev9\"\n");
}

TEST_F(tMistakes, WithValues) {
  setUp();
  task.set(kInputMinimum, -50);
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200077: Value not supported or outside its range\n"
            "  Setting        lowest value to measure\n"
            "  You asked for  -50\n"
            "  At least       -10\n"
            "  At most        10\n"
            "  Channel        \"Dev1Bank1/ai0\"\n");
  task.set(kInputMinimum, -10);
  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  task.setTiming(kReferenceTriggerSource, u"PFI0");
  task.setTiming(kPretriggerSamples, 1000);
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200213: Too few samples after the reference trigger\n"
            "  Setting        samples before the reference trigger\n"
            "  Its value      1000\n"
            "  Setting        samples per channel\n"
            "  Its value      1000\n"
            "  At least       2\n"
            "  Device         \"Dev1\"\n");
  task.add(u"Dev1Bank1/ai1", kThermocouple);
  EXPECT_EQ(explain(),
            "Error -200077: Value not supported or outside its range\n"
            "  Setting        what the channel measures\n"
            "  You asked for  thermocouple\n"
            "  It can be      voltage; current\n");
}

TEST_F(tMistakes, WithKindsOfDevices) {
  task.add(u"Dev2Bank1/ai0");
  setUp();
  task.verify();
  EXPECT_EQ(explain(),
            "Error -201484: The first device makes no sync pulse; name a delta-sigma channel first\n"
            "  Device         \"Dev2\"\n");
  tInputTask bridge;
  bridge.add(u"Dev3Bank1/ai0", kStrainGage);
  bridge.set(kBridgeConfiguration, kQuarterBridge);
  bridge.set(kExcitationValue, 10);
  bridge.setClock(10000);
  bridge.verify();
  EXPECT_THAT(nKVQYAI100::explainError(bridge.status).c_str(), testing::HasSubstr("  Setting        excitation\n  Its value      10\n"));
}
}

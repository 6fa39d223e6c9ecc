// What users copy from the examples.
#include <gmock/gmock.h>
#include "../examples/example.h"

using namespace nExample;
using testing::Each;
using testing::SizeIs;

TEST(exampleTask, readsOnlyWhatComes) {
  tHost host;
  const auto device = host.network.addDevice(u"Dev1", kOVP4410);
  for (const u32 input : {0, 1}) host.network.getModule(device.banks[0]).inputs[input].signal = [](f64) { return 1.0; };
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"Dev1Bank1/ai0:1", kAnalogInput, kVoltage);
  task.setClock(10000, kFinite, 1000);
  task.start();
  for (const std::size_t expected : {300, 300, 300, 100, 0})
    EXPECT_THAT(task.read(300), testing::AllOf(SizeIs(2 * expected), Each(testing::DoubleNear(1, 1e-5))));
  EXPECT_EQ(host.status, 0);

  host.status.setCode(kStatusUnexpected, "test");
  EXPECT_THAT(task.read(300), SizeIs(0));
}

TEST(exampleTask, reportsWhatItCannotReadOrWrite) {
  tHost host;
  host.network.addDevice(u"Dev1", kOVP4410);
  host.network.open(host.status);

  tUserTask input(host.status), output(host.status);
  input.add(u"Dev1Bank1/ai0", kAnalogInput, kVoltage);
  input.write<f64>({1, 2});
  EXPECT_EQ(std::exchange(host.status, {}), -200092);
  output.add(u"Dev1/_ctr0", kCounterOutput, kPulseOutputTicks);
  EXPECT_THAT(output.read(1), SizeIs(0));
  EXPECT_EQ(host.status, -200092);
}

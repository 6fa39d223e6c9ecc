/*
 * Checks that powered sensor attributes, set by channel name, reach the right simulated sensor and
 * can be read back, and that wrong ones are refused. The fixture gives the attributes object a
 * copy of a product with a sensor record added. That record names tTestSensorData, which turns a
 * voltage and a power type into an entry and a code and back again.
 */
#include "tOrvelWritableDeviceAttributes.h"
#include <gtest/gtest.h>
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using nKVJOK100::tValue;

namespace nHostTest {
class tTestSensorData : public virtual nKVOVX100::iPoweredSensorExpertData {  // codes in V; DC and AC entries
 public:
  void initialize(const tProductDescriptor* newProduct, tStatus2&) override { product = newProduct; }
  u32 getChannelIndex(const tChannelRecord& channel, tStatus2&) override { return channel.positiveInput; }
  // Kind 5 is entry 1 and kind 3 is entry 0, which is their order in kEntries and the index that
  // getEntry takes.
  u32 getEntryIndex(const tPoweredSensorEntry& entry, tStatus2&) override { return entry.kind == 5; }
  tPoweredSensorEntry getEntry(u32 index, tStatus2&) override { return product->poweredSensors->entries[index]; }
  void selectEntry(f64& voltage, i32& powerType, tPoweredSensorEntry& entry, tStatus2& status) override {
    // Replaces the whole entry, so the code has to be filled in after it. For kAC and 24.0 V this
    // gives the entry of kind 5 with code 24; a fraction of a volt would be cut off.
    entry = getEntry(powerType == kAC, status);
    entry.code = static_cast<u32>(voltage);
  }
  f64 getVoltage(u32 code, const tPoweredSensorEntry&, tStatus2&) override { return code; }

 private:
  // Not owned; initialize has to set it before getEntry reads through it.
  const tProductDescriptor* product = nullptr;
};
}
// Needed because kSensors gives the class only by name.
KV_REGISTER_CLASS(nHostTest::tTestSensorData);

namespace {
constexpr i32 kNotAnswered = -200197;

class writableAttributes : public testing::Test {
 protected:
  writableAttributes() { attributes.initialize("", world.modules[0], product, status); }

  static constexpr tPoweredSensorEntry kEntries[] = {{.kind = 3}, {.kind = 5}};
  static constexpr tPoweredSensorRecord kSensors{"nKVOVR100::tTestSensorSupervisor", "nHostTest::tTestSensorData", kEntries};
  tStatus2 status;
  tTestWorld world{0x7945, {0x7944}};
  tProductDescriptor product = [&] {
    tProductDescriptor powering = *findProductDescriptor(0x7944, status);
    powering.poweredSensors = &kSensors;
    return powering;
  }();
  tSimulatedSensor& sensor = world.hardware.getModule(world.modules[0]).sensors[2];
  tOrvelWritableDeviceAttributes attributes;
};
}

TEST_F(writableAttributes, supplySensors) {
  sensor = {0, 12, 0};
  const tRecorder recorder;
  // Upper case finds the same sensor as ai2. Only the encoding changes, from 0 to 1; the value 12
  // that was there is kept.
  attributes.setAttribute(kPoweredSensorUnits, u"AI2", tValue<i32>(kAC), status);
  EXPECT_EQ(recorder.listRequests(), "tTestSensorSupervisor 1402, tTestSensorSupervisor 1403");
  EXPECT_EQ(sensor.encoding, 1u);
  EXPECT_EQ(sensor.value, 12u);
  attributes.setAttribute(kPoweredSensorValue, u"ai2", tValue<f64>(24), status);
  EXPECT_EQ(sensor.encoding, 1u);
  EXPECT_EQ(sensor.value, 24u);
  attributes.setAttribute(kPoweredSensorEnable, u"ai2", tValue<u32>(1), status);
  EXPECT_EQ(sensor.isEnabled, 1u);

  tValue<f64> voltage;
  tValue<i32> kind;
  tValue<u32> isEnabled;
  attributes.getAttribute(kPoweredSensorValue, u"ai2", voltage, status);
  attributes.getAttribute(kPoweredSensorUnits, u"ai2", kind, status);
  attributes.getAttribute(kPoweredSensorEnable, u"ai2", isEnabled, status);
  EXPECT_EQ(std::tuple(voltage.get(), kind.get(), isEnabled.get()), std::tuple(24.0, kAC, 1u));
  attributes.resetAttribute(kPoweredSensorEnable, u"ai2", status);
  EXPECT_EQ(sensor.isEnabled, 0u);
  EXPECT_EQ(status, 0);
}

TEST_F(writableAttributes, refuseWhatCannotBe) {
  constexpr i32 kSensorDoesNotAnswer = -201288;
  const tRecorder recorder;
  attributes.setAttribute(kPoweredSensorValue, u"ai2", tValue<i32>(24), status);
  EXPECT_EQ(status, kStatusNoInterface);
  attributes.setAttribute(kPoweredSensorValue, u"ai4", tValue<f64>(24), status.clear());
  EXPECT_EQ(status, kStatusNotSupportedValue);
  // Only the enable attribute can be reset here, as the test above does; the value cannot.
  attributes.resetAttribute(kPoweredSensorValue, u"ai2", status.clear());
  EXPECT_EQ(status, kNotAnswered);
  EXPECT_TRUE(recorder.getRequests().empty());

  // The failure of request 1402 is reported under another code, and request 1403 is not sent after
  // it.
  world.hardware.failRequest("nKVOVR100::tTestSensorSupervisor", 1402, -200983);
  attributes.setAttribute(kPoweredSensorValue, u"ai2", tValue<f64>(24), status.clear());
  EXPECT_EQ(status, kSensorDoesNotAnswer);
  EXPECT_EQ(recorder.listRequests(), "tTestSensorSupervisor 1402");

  tOrvelWritableDeviceAttributes ofBank;  // of the family
  // The product as found, without kSensors, refuses even the reset that works above.
  ofBank.initialize("", world.modules[0], *findProductDescriptor(0x7944, status.clear()), status);
  ofBank.resetAttribute(kPoweredSensorEnable, u"ai2", status);
  EXPECT_EQ(status, kNotAnswered);
}

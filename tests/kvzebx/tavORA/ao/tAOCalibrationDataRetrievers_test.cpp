/*
 * Checks how the constants of analog outputs are turned into a line of offset and slope, and which
 * raw words can be read beside them. Each test loads a module's constants through the fixture,
 * then asks for the line of a channel by name. The status is shared by all calls of a test, so it
 * is checked before a step that is meant to change it.
 */
#include "tAOCalibrationDataRetrievers.h"
#include <gmock/gmock.h>
#include "tChannelExpert.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
using namespace nKVOVX100;
using testing::DoubleEq, testing::ElementsAre;

// Answers for two attributes and gives null for all others.
struct tOutput : tChannelExpert {  // with what names its constants
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2&) override {
    return id == kPhysicalChannel ? static_cast<iAttribute*>(&channel) : id == kDACReferenceValue ? &reference : nullptr;
  }
  tAttribute<tCIWString> channel{kPhysicalChannel};
  tAttribute<f64> reference{kDACReferenceValue};
};

struct outputConstants : testing::Test {
  void load(const tGUID& module, u32 product) {
    retriever.initialize(openStorageObject(module), findProductDescriptor(product, status), status);
    retriever.loadCalibrationData(status);
  }
  tVector<f64> getLine(const char16_t* name) {
    tOutput output;
    output.channel.setAllValues(name, status);
    // Sets the reference to 10, which spans 20 from end to end; the ideal slope below is 65536 /
    // 20.
    output.reference.setAllValues(10.0, status);
    tVector<f64> line;
    retriever.getScalingCoefficients(line, output, status);
    return line;
  }
  tTestWorld world{tTestProducts::kChassis, {tTestProducts::kDeltaSigmaModule, tTestProducts::kModule}};
  tBaseTVR_AO_DSACalibrationDataRetriever retriever;
  tVector<i32> words;
  tStatus2 status;
};
}

TEST_F(outputConstants, areThoseOfTheSelfCalibrationTurnedAround) {
  const auto external = makeCalibrationData(tVector<tSimulatedConstants>(4, {0, 1}), 4, 3);
  // For ao1, 500'000 millionths and 2'000'000'000 billionths mean 0.5 + 2x. Turned around, that is
  // an offset of -0.5 / 2 = -0.25 and a slope of 1 / 2 = 0.5. The third numbers are the words,
  // with both ends of the signed 24-bit range among them.
  const auto own = makeCalibrationData({{0, 1192, 1}, {500'000, 2'000'000'000, -2}, {-1'000'000, 0, 0x7FFFFF}, {0, 1192, -0x800000}}, 4, 3);
  world.setEEPROM(world.modules[0], makeEEPROMImage(tTestProducts::kDeltaSigmaModule, external, own));
  load(world.modules[0], tTestProducts::kDeltaSigmaModule);
  EXPECT_THAT(getLine(u"Dev1Bank1/ao1"), ElementsAre(DoubleEq(-0.25), DoubleEq(0.5)));
  retriever.readCalibrationCoefficients(words, status);
  EXPECT_THAT(words, ElementsAre(1, -2, 0x7FFFFF, -0x800000));
  EXPECT_EQ(status, 0);
  // The stored gain is 0 and can't be inverted, so 1 takes its place and a warning is given.
  EXPECT_THAT(getLine(u"Dev1Bank1/ao2"), ElementsAre(DoubleEq(1.0), 1.0));
  EXPECT_EQ(status, 200046);
}

TEST_F(outputConstants, haveWordsOfThreeBytesOnly) {
  load(world.modules[1], tTestProducts::kModule);
  retriever.readCalibrationCoefficients(words, status);
  EXPECT_EQ(status, -50150);
  EXPECT_TRUE(words.empty());
}

TEST_F(outputConstants, areIdealOnASimulatedModule) {
  // The same product is refused its words in the test above; simulated, it gives four zeros
  // without an error.
  load(world.hardware.addDevice(u"Dev2", 0x7945, true).banks[0], tTestProducts::kModule);
  EXPECT_THAT(getLine(u"Dev2Bank1/ao0"), ElementsAre(0.0, 65536 / 20.0));
  retriever.readCalibrationCoefficients(words, status);
  EXPECT_THAT(words, ElementsAre(0, 0, 0, 0));
  EXPECT_EQ(status, 0);
}
}

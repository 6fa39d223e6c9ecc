/*
 * Checks how calibration constants are found in a module's stored image and what is reported when
 * they can't be had. A retriever is first initialized with a storage object and a product
 * descriptor, then loads the image, and after that reads scaled fields for a context made from a
 * channel. The first tests change the properties of a simulated module, while the last supplies a
 * storage object of its own.
 */
#include "tBaseTVRCalibrationDataRetriever.h"
#include <gtest/gtest.h>
#include "tChannelExpert.h"
#include "tTestWorld.h"

using namespace nKVOVX100;
using namespace nHostTest;
using namespace nKVZODCF100;

namespace {
// Makes the protected helpers public and reads one offset and one gain, with the scales 0.5 and
// 2.0. The field types come from the product's record, so loading must come first.
struct tRetriever : tBaseTVRCalibrationDataRetriever {
  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override {
    coefficients.push_back(readScaledField(makeContext(channel, kOffset, status), 0.5, product->calibration->inputConstants->offsetType, status));
    coefficients.push_back(readScaledField(makeContext(channel, kGain, status), 2.0, product->calibration->inputConstants->gainType, status));
  }
  using tBaseTVRCalibrationDataRetriever::makeContext, tBaseTVRCalibrationDataRetriever::readScaledField;
};

// The lower range limit is left out on purpose of the answers, so a context made from this channel
// must do without that key.
struct tChannel : tChannelExpert {  // with two of the attributes that name constants
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2&) override {
    return id == kPhysicalChannel ? static_cast<iAttribute*>(&channel) : id == kInputRangeHigh ? &high : nullptr;
  }
  tAttribute<tCIWString> channel{kPhysicalChannel};
  tAttribute<f64> high{kInputRangeHigh};
};

class aRetriever : public testing::Test {
 protected:
  // Kept apart from the construction so that a test can change the stored properties first and
  // initialize a new retriever afterwards.
  void initialize() {
    i32 own = 0;
    retriever.initialize(openStorageObject(module), findProductDescriptor(0x7940, own), status);
  }
  tStatus2 status;
  tTestWorld world{0x7941, {0x7940}};
  // Must stay below world, since members are initialized in the order of their declaration.
  const tGUID module = world.modules[0];
  tRetriever retriever;
};
}

TEST_F(aRetriever, readsConstantsFromTheConfiguration) {
  initialize();
  retriever.loadCalibrationData(status);
  tChannel channel;
  channel.channel.setAllValues(u"Dev1Bank1/ai7", status);
  channel.high.setAllValues(2.5, status);
  const nKVOVR100::tCalibrationContext context = retriever.makeContext(channel, kGain, status);
  EXPECT_EQ(context.getValue(kInputRangeHigh, status), 2.5);
  EXPECT_FALSE(context.hasKey(kInputRangeLow));
  tVector<f64> coefficients;
  retriever.getScalingCoefficients(coefficients, channel, status);
  // 4194304 is 0.5 times 0x800000, and 11184810 is 2 times 0x555555.
  EXPECT_EQ(coefficients, (tVector<f64>{4194304, 11184810}));
  EXPECT_EQ(status, 0);
  // The type given must match the size of the stored field; otherwise the result is 0 and the
  // status tells of the error.
  EXPECT_EQ(retriever.readScaledField(context, 1.0, 1, status), 0.0);  // of another size
  EXPECT_EQ(status, kStatusUnexpected);
}

TEST_F(aRetriever, tellsWhyThereIsNoCalibration) {
  const tVector<u8> image = makeEEPROMImage(0x7940);
  tVector<u8> damaged = image;
  // One flipped bit is enough to give a warning, while an empty image is an error.
  damaged[190] ^= 1;
  // Each case carries the value that puts the module right again, so the next one starts from a
  // sound module and fails for its own reason alone.
  const struct {
    u32 property;
    tStoredValue value, restored;
    i32 result;
  } cases[] = {{kPropertyPresent, i64{0}, i64{1}, -200324},
               {kPropertyEEPROMStatus, i64{-201190}, i64{0}, -201190},
               {kPropertyEEPROMImage, tVector<u8>(), image, -50150},
               {kPropertyEEPROMImage, damaged, image, 200047},
               {kPropertySimulated, i64{1}, i64{0}, 0}};
  for (const auto& [property, value, restored, result] : cases) {
    setStoredValue(module, property, value);
    // A new retriever keeps nothing of the image loaded in the case before.
    retriever = {};
    initialize();
    retriever.loadCalibrationData(status);
    EXPECT_EQ(status, result) << property;
    status.clear();
    setStoredValue(module, property, restored);
  }
}

namespace {
// A module that is its own calibration capability, and whose image ends a byte before its size.
struct tModuleWithShortImage : IkojObject, IkojByteSource, std::enable_shared_from_this<tModuleWithShortImage> {
  // A call without a buffer asks for the size and gets 1024. With a buffer it reports one byte
  // less than was asked for and still returns 0, so the count is the sole sign of the shortage.
  i32 read(u32 count, void* buffer, u32& countRead) override { return countRead = buffer ? count - 1 : 1024, 0; }
  // shared_from_this needs an owner that is a shared pointer, so the object has to be made with
  // make_shared, as the test does.
  i32 queryInterface(const tGUID&, IkojObjectEZPtr& object) override { return object = shared_from_this(), 0; }
  i32 getByteSource(u32, IkojByteSourceEZPtr& source) override { return source = shared_from_this(), 0; }
  // Gives 1 for the property that tells of presence and 0 for every other one.
  i32 getU32(u32 propertyID, u32& value) override { return value = propertyID == kPropertyPresent, 0; }

  i32 write(u32, const void*) override { return 0; }
  i32 getGUID(tGUID&) override { return 0; }
  i32 getClassGUID(tGUID&) override { return 0; }
  i32 isOfClass(u32, const tGUID&, bool&) override { return 0; }
  i32 getStorage(IkojStorageEZPtr&) override { return 0; }
  i32 getI64(u32, i64&) override { return 0; }
  i32 getText(u32, tWString&) override { return 0; }
  i32 getTextList(u32, tVector<tWString>&) override { return 0; }
  i32 getObject(u32, IkojObjectEZPtr&) override { return 0; }
  i32 getObjectList(u32, tVector<IkojObjectEZPtr>&) override { return 0; }
  i32 setU32(u32, u32) override { return 0; }
};
}

TEST(calibrationImage, oneThatGivesFewerBytesThanItsSizeIsRefused) {
  tStatus2 status;
  tRetriever retriever;
  retriever.initialize(std::make_shared<tModuleWithShortImage>(), findProductDescriptor(0x7944, status), status);
  retriever.loadCalibrationData(status);
  // The read itself succeeded, so the retriever must have compared the count of bytes with the
  // size.
  EXPECT_EQ(status, -200157);
}

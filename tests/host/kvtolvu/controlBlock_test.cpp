#include <gmock/gmock.h>
#include "kvwaj/identifiers.h"
#include "kvwaj/tFixedSizeControlParameterBlock.h"

using namespace nKVWAJ100;
using testing::ElementsAre;

TEST(tFixedSizeControlParameterBlock, HoldsValuesLeastSignificantByteFirst) {
  i32 status = 0;
  tFixedSizeControlParameterBlock block(12, status);
  block.writeU16(0x0102, status);
  block.writeI32(-2, status);
  block.writeString("ab", status);  // units only
  block.writeWideString(u"c", status);
  EXPECT_EQ(block.getWrittenSize(), 10u);
  EXPECT_THAT(tVector<u8>(block.getBufferPtr(), block.getBufferPtr() + 12), ElementsAre(2, 1, 0xFE, 0xFF, 0xFF, 0xFF, 'a', 'b', 'c', 0, 0, 0));
  EXPECT_EQ(block.readU16(status), 0x0102);
  EXPECT_EQ(block.readI32(status), -2);
  block.rewind();
  EXPECT_EQ(block.readU8(status), 2);
  EXPECT_EQ(status, 0);
  block.readString(status);
  EXPECT_EQ(status, kStatusNotSupported);
  EXPECT_EQ(block.readU8(status), 0);
}

TEST(tFixedSizeControlParameterBlock, StaysWithinItsBytes) {
  i32 status = 0;
  tFixedSizeControlParameterBlock block(6, status);
  block.writeU32(7, status);
  block.writeU32(8, status);
  EXPECT_EQ(std::exchange(status, 0), kStatusOverflow);
  block.writeWideString(u"ab", status);
  EXPECT_EQ(std::exchange(status, 0), kStatusOverflow);
  EXPECT_EQ(block.getWrittenSize(), 4u);
  EXPECT_EQ(block.readU32(status), 7u);
  EXPECT_EQ(block.readU16(status), 0u);
  EXPECT_EQ(std::exchange(status, 0), kStatusDataRanOut);
  EXPECT_EQ(block.readU8(status), 0u);
  EXPECT_EQ(std::exchange(status, 0), kStatusOverflow);

  tFixedSizeControlParameterBlock empty(0, status);
  empty.clear();
  empty.writeU8(1, status);
  EXPECT_EQ(status, kStatusOverflow);
}

TEST(tFixedSizeControlParameterBlock, WorksOnTheCallersBytes) {
  i32 status = 0;
  u8 bytes[4] = {1, 2, 3, 4};
  tFixedSizeControlParameterBlock block(bytes, sizeof bytes);
  EXPECT_EQ(block.readU32(status), 0x04030201u);
  block.writeU8(9, status);  // from the start, like any reply
  block.rewind();
  EXPECT_EQ(block.readU32(status), 0x04030209u);
  EXPECT_EQ(status, 0);
  block.clear();
  block.readU8(status);
  EXPECT_EQ(status, kStatusDataRanOut);
  EXPECT_THAT(bytes, testing::Each(0));
}

TEST(tGeneralIdentifier, ComparesAndCrossesAStream) {
  i32 status = 0;
  const tGeneralIdentifier converter(nKVVUX100::tGUID::createNew(0), "AI_ADC", 3, status);
  nKVVUX100::tTypedStream stream;
  converter.writeExternal(stream, status);
  tGeneralIdentifier copy;
  EXPECT_FALSE(converter.equalTo(&copy));
  copy.readExternal(stream, status);
  EXPECT_EQ(status, 0);
  EXPECT_TRUE(stream.isAtEnd());
  EXPECT_TRUE(converter.equalTo(&copy));
  EXPECT_EQ(converter.getHashCode(), copy.getHashCode());
  EXPECT_FALSE(converter.equalTo(nullptr));

  for (u32 successes = 0; successes < 3; ++successes) {  // the object, its text
    status = 0;
    nHostTest::tFailAllocations failure(successes);
    const std::unique_ptr<nKVVUX100::iCloneable> clone(converter.clone(status));
    EXPECT_EQ(clone == nullptr, status == kStatusNoMemory);
    EXPECT_EQ(clone != nullptr, successes == 2);
  }
}

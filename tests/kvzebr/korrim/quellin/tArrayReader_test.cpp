/*
 * Reads back with tArrayReader what a tArrayWriter wrote, then feeds it arrays that are too short.
 * One status runs through each sequence of calls, so an error in an early read would spoil the
 * later ones. Missing bytes count as zeros for the plain reader and as an error for
 * tSafeObjectReader.
 */
#include "tArrayReader.h"
#include <gtest/gtest.h>
#include "kvvux/typedStreams.h"

using nKVHARLEK_1_0::tArrayReader;

TEST(anArrayReader, readsWhatAWriterWrote) {
  nKVVUX100::tArrayWriter writer;
  i32 status = 0;
  writer.writeU8(200, status);
  writer.writeI16(-2, status);
  writer.writeU32(0x01020304, status);
  writer.writeI64(-3, status);
  writer.writeF32(0.5f, status);
  writer.writeF64(-1e300, status);
  writer.writeString("Dev\xE4", status);
  writer.writeWideString(u"\u20AC1", status);
  tArrayReader reader(writer.getBytes());
  EXPECT_EQ(reader.readU8(status), 200);
  EXPECT_EQ(reader.readI16(status), -2);
  EXPECT_EQ(reader.readU32(status), 0x01020304u);
  EXPECT_EQ(reader.readI64(status), -3);
  EXPECT_EQ(reader.readF32(status), 0.5f);
  EXPECT_EQ(reader.readF64(status), -1e300);
  EXPECT_EQ(reader.readString(status), "Dev\xE4");
  EXPECT_EQ(reader.readWideString(status), u"\u20AC1");
  EXPECT_EQ(status, 0);
}

TEST(anArrayReader, fillsUpWhatIsMissing) {
  const u8 bytes[] = {0, 0, 0, 3, 'a', 'b'}, number[] = {1, 2};
  i32 status = 0;
  // The two bytes present are the high ones and zeros follow: 0x01020000 is 16908288.
  EXPECT_EQ(tArrayReader(number).readU32(status), 16908288u);
  EXPECT_EQ(status, kStatusDataRanOut);
  status = 100;  // an earlier warning changes nothing
  // The count says 3 but two characters follow, so the third is a zero character.
  EXPECT_EQ(tArrayReader(bytes).readString(status), std::string_view("ab\0", 3));
  EXPECT_EQ(status, 100);
  // With an error already in the status the answer is 0, although both bytes are there.
  status = -1;
  EXPECT_EQ(tArrayReader(number).readU16(status), 0);
}

TEST(anArrayReader, takesNoCountOnTrust) {
  // A count of 0xFFFFFFFF is not filled up with zeros like a short one; it yields an empty string
  // and kStatusNoMemory.
  const u8 bytes[] = {0xFF, 0xFF, 0xFF, 0xFF, 'a'};
  i32 status = 0;
  EXPECT_EQ(tArrayReader(bytes).readString(status), "");
  EXPECT_EQ(status, kStatusNoMemory);
  status = 0;
  EXPECT_EQ(tArrayReader(bytes).readWideString(status), u"");
  EXPECT_EQ(status, kStatusNoMemory);
}

TEST(aSafeReader, takesMissingBytesForAnErrorAlsoUnderAWarning) {
  const u8 bytes[] = {1, 2};
  for (i32 status : {0, 100}) {
    tArrayReader data(bytes);
    nKVVUX100::tSafeObjectReader(data).readU32(status);
    EXPECT_EQ(status, kStatusUnexpected);
  }
}

/*
 * Checks the order and types in which digital settings cross a stream. expectForm reads the
 * expected values into a fresh object, makes sure none is left over, then writes the original and
 * the copy and compares both with the same list.
 */
#include "kvjwr/digitalSettings.h"
#include <gtest/gtest.h>
#include "kvvux/typedStreams.h"

using nKVVUX100::tTypedStream, nKVVUX100::tTypedValue;

namespace {
template <class S>
void expectForm(const S& settings, const tVector<tTypedValue>& form) {
  i32 status = 0;
  tTypedStream stream(form), second;
  S copy;
  copy.readExternal(stream, status);
  EXPECT_TRUE(stream.isAtEnd());
  for (const S* one : {&settings, &std::as_const(copy)}) {
    // Without a new stream the copy's values would follow the original's.
    second = tTypedStream();
    one->writeExternal(second, status);
    EXPECT_EQ(second.getValues(), form);
  }
  EXPECT_EQ(status, 0);
}
}

TEST(digitalSettings, CrossAStreamInTheirForm) {
  i32 status = 0;
  nKVJWR110::tImmedDigSettings port;
  port.identifier = {tJZGUID{1}, "port", 2, status};
  port.lineMask = 0xF0;
  port.accessKind = 6;
  expectForm(port, {u32{1}, u32{0}, u32{0}, u32{0}, tNString("port"), i32{2}, u32{0xF0}, u32{0}, u32{0}, u32{6}, kAllOnes});

  nKVJWR100::tImmedDigStreamSettings reader;
  reader.lineMask = 3;
  reader.immediatePrimitiveID = 5;
  reader.width = 1;
  reader.option = 4;
  expectForm(reader, {u32{3}, u32{5}, u32{1}, u32{4}, kAllOnes});

  nKVJWR100::tDigStreamSettings stream;
  stream.readerPrimitiveID = 6;
  stream.width = 2;
  stream.secondOption = 1;
  expectForm(stream, {u32{6}, u32{2}, u32{0}, u32{1}, kAllOnes});

  nKVJWR100::tSplittingCombiningSettings combiner;
  combiner.streams = {{7, 1}, {8, 2}};
  combiner.setRuntimePrimitiveID(11, status);
  // The two streams come first as a count, then as the pairs 7, 1 and 8, 2; the runtime ID 11
  // closes the form.
  expectForm(combiner, {u32{2}, u32{7}, u32{1}, u32{8}, u32{2}, u32{0}, u32{11}});
}

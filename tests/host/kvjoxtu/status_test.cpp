/*
 * Checks statuses that carry a place and a description along with their code, the descriptions and
 * typed items inside them, and the trace. One range description and its expected text serve
 * several tests, so a change to one needs the same change to the other. An error, once set, is not
 * replaced by a later setCode, so several calls can share one status that is checked at the end.
 */
#include <gmock/gmock.h>

#include "kvjoxt/reportables.h"
#include "kvjoxt/tIntrinsicTypeReportable.h"
#include "kvjoxt/tStatus2.h"
#include "kvjoxt/tTrace.h"
#include "kvvux/typedStreams.h"

using namespace nKVJOXT100;

namespace {
tStatus2Description makeRangeDescription() {
  i32 status = 0;
  tStatus2Description description;
  description.addReportItem(kUsageProperty, tPropertyIDReportable(4932), status);
  description.addReportItem(kUsageRequestedValue, tIntrinsicTypeReportable<f64>(12.5, status), status);
  description.addReportItem(kUsageAllowedValues, tEnumPropertyReportable(4932, {10, -1}, status), status);
  description.addNewline(status);
  description.addHeader(kUsageGroup, status);
  description.addReportItem(kUsageChannelName, tIntrinsicTypeReportable<tWString>(u"é", status), status);
  description.addReportItem(kUsageValue, tIntrinsicTypeReportable<u64>(tVector<u64>(), status), status);
  EXPECT_EQ(status, 0);
  return description;
}
// Items read as usage=value. The list separates its values with semicolons, the text is quoted in
// UTF-8 and the empty value prints as a dash; no comma stands at the line break.
constexpr const char* kRangeText = "43=property 4932, 36=12.5, 19=10; -1\n[304], 0=\"\xC3\xA9\", 83=-";

TEST(status, passesThroughPlainCodes) {
  tStatus2 status;
  nKVVUX100::tTypedStream stream;
  stream.writeU32(7, status);            // takes i32&
  EXPECT_EQ(stream.readI32(status), 0);  // another type than was written
  EXPECT_EQ(status, kStatusUnexpected);
  {
    tLocalStatus own(status);  // runs although the status holds an error
    stream.rewind();
    EXPECT_EQ(stream.readU32(own), 7u);
    own.setCode(-5, "kvovru");
  }
  // The outer status keeps its first error when the block ends, so -5 does not show up here.
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_FALSE(status.hasImplementation());
}

TEST(status, keepsPlaceAndDescriptionWithTheirCode) {
  tStatus2 status;
  status.setCode(200018, "kvovru");
  const tStatus2Description description = makeRangeDescription();
  // An error replaces the warning 200018. The call must stay directly above the line that computes
  // __LINE__ - 1, since the status records the line of its caller.
  EXPECT_TRUE(status.setCode(-200077, "kvovru", &description));
  const i32 line = __LINE__ - 1;
  EXPECT_FALSE(status.setCode(-1, "other"));
  tStatus2 copy;
  copy.merge(status);
  // Clearing the source shows that the copy does not depend on it.
  status.clear();
  EXPECT_STREQ(copy.getComponent(), "kvovru");
  EXPECT_STREQ(copy.getSourceFile(), "host/kvjoxtu/status_test");
  EXPECT_EQ(copy.getLine(), line);
  EXPECT_EQ(copy.getDescription()->toText(), kRangeText);
  // This writes the bare code past setCode. The place and description belong to -200077, so they
  // no longer count once the code differs.
  static_cast<i32&>(copy) = -3;  // another code has none of it
  EXPECT_EQ(copy.getDescription(), nullptr);
  EXPECT_EQ(copy.getLine(), 0);
}

TEST(status, crossesAStreamEvenWhenItIsCut) {
  i32 result = 0;
  tStatus2 status, read;
  const tStatus2Description description = makeRangeDescription();
  status.setCode(-200077, "kvovru", "source/x", 7, &description);
  nKVVUX100::tTypedStream stream;
  status.writeExternal(stream, result);
  read.readExternal(stream, result);
  EXPECT_EQ(read, -200077);
  EXPECT_STREQ(read.getSourceFile(), "source/x");
  EXPECT_EQ(read.getDescription()->toText(), kRangeText);

  const auto& values = stream.getValues();
  // The two values are the code and the component. read still holds the full status from before,
  // so the empty source file shows that the old place is not kept.
  nKVVUX100::tTypedStream cut(tVector<nKVVUX100::tTypedValue>(values.begin(), values.begin() + 2));
  read.readExternal(cut, result);
  EXPECT_EQ(result, 0);
  EXPECT_EQ(read, -200077);
  EXPECT_STREQ(read.getComponent(), "kvovru");
  EXPECT_STREQ(read.getSourceFile(), "");
}

TEST(status, survivesLackOfMemory) {
  const tStatus2Description description = makeRangeDescription();
  tStatus2 status;
  // One allocation succeeds and the later ones fail, so the description is built beforehand. The
  // code has to survive even without its description.
  const nHostTest::tFailAllocations failing(1);
  status.setCode(-200077, "kvovru", &description);
  EXPECT_EQ(status, -200077);
  EXPECT_EQ(status.getDescription(), nullptr);
  i32 itemStatus = 0;
  tStatus2Description().addReportItem(0, tPropertyIDReportable(1), itemStatus);
  EXPECT_EQ(itemStatus, kStatusNoMemory);
}

TEST(description, findsAndReplacesItems) {
  i32 status = 0;
  tStatus2Description description = makeRangeDescription();
  u32 index = 0;
  EXPECT_TRUE(description.findMatchingUsageType(kUsageRequestedValue, index, status));
  // A search without a match leaves index alone; the replacement below still uses the one found
  // first.
  EXPECT_FALSE(description.findMatchingUsageType(kUsageRequestedValue, index, status, index + 1));
  description.replaceReportItemAtIndex(index, kUsageRequestedValue, tIntrinsicTypeReportable<u32>(3u, status), status);
  // Room for 29 characters and the terminator, so the text is cut after "19=10".
  char text[30];
  description.toString(text, sizeof text);
  EXPECT_STREQ(text, "43=property 4932, 36=3, 19=10");
  description.replaceReportItemAtIndex(99, 0, tPropertyIDReportable(1), status);
  EXPECT_EQ(status, kStatusUnexpected);
}

TEST(reportable, ofEachKindCrossesAStream) {
  i32 status = 0;
  // The object read must equal the one sent and differ from the other; an equals that said yes to
  // everything would fail here too.
  const auto cross = [&](const iReportable& sent, const iReportable& other) {
    nKVVUX100::tTypedStream stream;
    nKVVUX100::writeObject(stream, &sent, status);
    const std::unique_ptr<iReportable> read(nKVVUX100::objectCast<iReportable>(nKVVUX100::readObject(stream, status)));
    return read && read->equals(sent, status) && !read->equals(other, status);
  };
  const auto crossValue = [&]<class T>(T sent, T other) {
    return cross(tIntrinsicTypeReportable<T>(sent, status), tIntrinsicTypeReportable<T>(other, status));
  };
  EXPECT_TRUE(cross(tPropertyIDReportable(4932), tPropertyIDReportable(4933)));
  EXPECT_TRUE(cross(tEnumPropertyReportable(4932, {10, -1}, status), tEnumPropertyReportable(4932, 10, status)));
  EXPECT_TRUE(cross(tGUIDReportable(nKVVUX100::tGUID::createNew(status)), tGUIDReportable()));
  EXPECT_TRUE(crossValue(i32{-3}, i32{3}));
  EXPECT_TRUE(crossValue(u32{3}, u32{4}));
  EXPECT_TRUE(crossValue(u64{1} << 40, u64{0}));
  EXPECT_EQ(status, 0);
}

TEST(reportable, equalsItsOwnKindOnly) {
  i32 status = 0;
  const tIntrinsicTypeReportable<f64> one(1.0, status), same(1.0, status), none(NAN, status);
  EXPECT_TRUE(one.equals(same, status));
  EXPECT_FALSE(none.equals(none, status));
  EXPECT_EQ(status, 0);
  EXPECT_FALSE(one.equals(tIntrinsicTypeReportable<u32>(1u, status), status));
  EXPECT_EQ(status, kStatusNoInterface);
}

TEST(trace, keepsWholeLines) {
  nHostTest::takeTrace();
  tTrace& trace = tTrace::getInstance();
  trace.putPrefix("kvovru", 84, "source/x");
  // Pieces are gathered until endl, so they come out as one line.
  trace.putf("%d ", 1);
  trace.putf("two");
  trace.endl();
  notificationAction("CHECK(x)", "kvovru", "source/x", 85);
  EXPECT_THAT(nHostTest::takeTrace(), testing::ElementsAre("kvovru|source/x|84| 1 two", "kvovru|source/x|85| CHECK(x)"));
}

TEST(statusText, knowsTheCodesOfTheHost) {
  EXPECT_STREQ(getStatusText(-229651), "Line attribute asked of a channel");
  EXPECT_STREQ(getStatusText(209804), "Time taken outside a coherent sync domain");
  EXPECT_STREQ(getStatusText(0), "");
}
}

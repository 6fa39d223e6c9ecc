/*
 * Text helpers come first here, followed by string conversion, the search in the device tree and
 * the timer deadline. The parsing tests walk through tables of inputs and results, among them
 * empty text, stray blanks and names that are refused. The tree and the clock are state held by
 * nHostTest, so the tree test clears the tree at its end and each deadline case makes a clock of
 * its own.
 */
#include "nParseUtilities.h"
#include "nGufTree.h"
#include "nString.h"
#include "tTimerDeadline.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

TEST(nParseUtilities, splitsIntoTokens) {
  // Tokens are trimmed and empty ones dropped, so "  a, b ,,c  " gives a, b and c. The separator
  // is matched as a whole: -> splits but - > doesn't. An empty separator leaves the text in one
  // piece.
  const struct {
    const char16_t *text, *separator;
    tVector<tWString> tokens;
  } kCases[] = {{u"  a, b ,,c  ", u",", {u"a", u"b", u"c"}},
                {u"a", u"separator", {u"a"}},
                {u"a->b - > c->", u"->", {u"a", u"b - > c"}},
                {u" \t\r\n", u",", {}},
                {u"", u",", {}},
                {u"a b", u"", {u"a b"}}};
  for (const auto& one : kCases) {
    tStatus2 status;
    // The old entry shows that tokenize replaces the content, even when it finds no token.
    tVector<tWString> tokens = {u"old"};
    nParseUtilities::tokenize(one.text, one.separator, tokens, status);
    EXPECT_EQ(tokens, one.tokens);
    EXPECT_EQ(status, 0);
  }
}

TEST(nParseUtilities, splitsDevicePortNames) {
  tWString name, port;
  u32 number = 0;
  tStatus2 status;
  for (const char16_t* good : {u"Dev1/port3", u"Dev1/PORT3"}) {
    nParseUtilities::parseDevicePortName(good, name, port, number, status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(name, u"Dev1");
    // Dev1/ is five characters long; what follows comes back in its own spelling, though PORT is
    // accepted like port.
    EXPECT_EQ(port, tWString(good).substr(5));
    EXPECT_EQ(number, 3u);
  }
  for (const char16_t* bad : {u"Dev1", u"/port3", u"Dev1/port", u"Dev1/prt33", u"Dev1/port3x", u"Dev1/port-3", u"Dev1/port 3"}) {
    // Without the clear, the error of the first bad name would satisfy the check for all the
    // others.
    nParseUtilities::parseDevicePortName(bad, name, port, number, status.clear());
    EXPECT_EQ(status, -201449) << toNarrow(bad).c_str();
  }
}

TEST(nParseUtilities, readsAndWritesNumbers) {
  // Digits before # give the base, so 8#17 is 8 + 7 = 15. Reading stops at the first character
  // that doesn't fit, as in 2#101x. Large numbers wrap at 32 bits: 4294967297 is 2^32 + 1 and
  // gives 1.
  const struct {
    const char* text;
    i32 value;
  } kCases[] = {{"  -42", -42}, {"0x1F", 31}, {"8#17", 15}, {"16#ff", 255}, {"2#101x", 5}, {"12 3", 12}, {"", 0}, {"   ", 0}, {"4294967297", 1}};
  for (const auto& one : kCases) EXPECT_EQ(parseDecimalI32(one.text), one.value) << one.text;
  EXPECT_EQ(getTrailingNumber(u"port1/line12", 0), 12u);
  EXPECT_EQ(getTrailingNumber(u"line", 0), kAllOnes);
  EXPECT_EQ(getTrailingNumber(u"line12", -1), kAllOnes);
  // The largest u64 has 20 digits and needs one more character for the NUL. The returned pointer
  // stands on that NUL, so its distance from buffer is the length.
  char buffer[21];
  EXPECT_EQ(formatU64Decimal(buffer, ~u64{0}), buffer + 20);
  EXPECT_STREQ(buffer, "18446744073709551615");
  EXPECT_EQ(formatU32Decimal(buffer, 0), buffer + 1);
  EXPECT_STREQ(buffer, "0");
}

TEST(nParseUtilities, knowsTheLoopbackHost) {
  EXPECT_TRUE(isLoopbackHost(u"", 0) && isLoopbackHost(u"localhost", 0) && isLoopbackHost(u"127.0.0.1", 0));
  EXPECT_FALSE(isLoopbackHost(u"LOCALHOST", 0) || isLoopbackHost(u"10.0.0.1", 0) || isLoopbackHost(u"", -1));
}

TEST(nString, convertsByCodePageOrByBytes) {
  tStatus2 status;
  tWString wide = u"old";
  tNString narrow = "old";
  // The literal is split because a hex escape takes every hex digit that follows, and the c of cke
  // is one.
  convertToWideString(
      "Br\xC3\xBC"
      "cke",
      wide, status);
  EXPECT_EQ(wide, u"Br\u00FCcke");
  convertToNarrowString(wide, narrow, status);
  EXPECT_EQ(narrow,
            "Br\xC3\xBC"
            "cke");
  convertToNarrowString(u"", narrow, status);
  EXPECT_TRUE(narrow.empty());
  // This conversion extends the sign of the byte, so 0x80 becomes 0xFF80; widenString takes the
  // same byte as unsigned.
  convertAsciiToWideString("a\x80", wide, status);
  EXPECT_EQ(wide, u"a\uFF80");
  widenString("a\x80", wide, status);
  EXPECT_EQ(wide, u"a\u0080");
  EXPECT_EQ(status, 0);
  convertToWideString("\xFF", wide, status);
  EXPECT_EQ(status, -200811);
  // The reported line is checked as well, so it has to stay 166 when the conversion is edited.
  EXPECT_EQ(status.getLine(), 166);
}

TEST(nGufTree, findsADeviceByItsGUID) {
  const tJZGUID device{1}, other{2}, foreign{3};
  nHostTest::addDeviceNode(other);
  // This node has the GUID searched for below but the wrong kind, so a matching GUID alone isn't
  // enough.
  nHostTest::addDeviceNode(foreign, deviceKind("disk"));
  iDeviceNode* added = nHostTest::addDeviceNode(device, deviceKind("user"));
  tStatus2 status;
  iDeviceNode* node = nullptr;
  nGufTree::findDeviceNodeByGUID(device, node, status);
  EXPECT_EQ(node, added);
  EXPECT_EQ(status, 0);
  // Here node still points at the device found before, so the check also shows that a failed
  // search resets it.
  nGufTree::findDeviceNodeByGUID(foreign, node, status);
  EXPECT_EQ(node, nullptr);
  EXPECT_EQ(status, kStatusNodeNotFound);
  nHostTest::clearDeviceTree();
}

TEST(tTimerDeadline, neverPassesEarly) {
  // A duration is counted in the unit of the clock and goes beyond the timeout: with unit 3 and
  // resolution 1 a timeout of 10 becomes 11, with unit 4 a timeout of 2500 becomes 3.
  const struct {
    u32 unit;
    u64 resolution;
    u32 timeout;
    u64 duration;
  } kCases[] = {{3, 1, 0, 1}, {3, 1, 10, 11}, {2, 100, 1, 1200}, {2, 300, 1, 1300}, {4, 1, 2500, 3}};
  for (const auto& one : kCases) {
    nHostTest::tManualClock clock({0, 3800000000}, one.unit, one.resolution);
    i32 status = 0;
    const tTimerDeadline deadline(one.timeout, status);
    EXPECT_EQ(deadline.getDuration(), one.duration) << one.unit;
    // When exactly the timeout has gone by, the deadline must still be open.
    clock.advance(one.timeout);
    EXPECT_FALSE(deadline.hasPassed(status));
    clock.advance(1000);
    EXPECT_TRUE(deadline.hasPassed(status));
    EXPECT_TRUE(deadline.isValid());
  }
  i32 status = -1;
  // An error that is already in the status leaves the deadline invalid.
  EXPECT_FALSE(tTimerDeadline(1, status).isValid());
}

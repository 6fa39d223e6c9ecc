/*
 * A tStatusRecord has text fields of fixed size and takes codes by one rule: an error replaces 0
 * or a warning, a warning replaces only 0, and the first error stays. callWithRecord fills a
 * record from a tStatus2, runs the callback and brings the outcome back. The trace tests write to
 * the debugger and fetch the text with takeDebugOutput, which also empties it for the next check.
 */
#include "tStatusRecord.h"
#include "tConsoleTraceDestination.h"
#include "kvgufu/windows.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

TEST(tStatusRecord, takesCodesByTheMergeRule) {
  tStatusRecord record;
  EXPECT_FALSE(mergeStatusRecord(record, 0, "a", "b", 1));
  // The component is cut to nine characters. The file loses its middle: of 154 characters the
  // first 49 and the last 49 stay, with two dots between them, which makes 100.
  EXPECT_TRUE(mergeStatusRecord(record, 7, "twelve chars", std::string(150, 'x') + "tail", 3));
  EXPECT_STREQ(record.component, "twelve ch");
  EXPECT_EQ(std::string(record.file), std::string(49, 'x') + ".." + std::string(45, 'x') + "tail");
  EXPECT_FALSE(mergeStatusRecord(record, 8, "", "", 0));
  EXPECT_TRUE(mergeStatusRecord(record, -5, "kvovru", std::string(100, 'y'), 9));
  EXPECT_EQ(std::string(record.file), std::string(100, 'y'));
  EXPECT_FALSE(mergeStatusRecord(record, 7, "", "", 0));
  EXPECT_EQ(record.code, -5);
  EXPECT_EQ(record.line, 9u);
}

TEST(tStatusRecord, aShortOneHasOnlyItsCode) {
  tStatusRecord source, target;
  // At this size the record has room for little more than its code, so the component must not be
  // written.
  target.size = 8;
  std::fill(std::begin(source.component), std::end(source.component), 'c');  // not terminated
  std::fill(std::begin(source.extra), std::end(source.extra), 1);
  source.extra[3] = 0;
  source.code = -5;
  EXPECT_TRUE(mergeStatusRecordInto(target, source));
  EXPECT_EQ(target.code, -5);
  EXPECT_EQ(target.component[0], 0);

  tStatusRecord whole;
  // The copy of extra ends with the first 0, here at index 3, so the 9 at index 4 stays.
  whole.extra[3] = whole.extra[4] = 9;
  EXPECT_TRUE(mergeStatusRecordInto(whole, source));
  // The source has no NUL in its component, so the copy has to add one after the ninth character.
  EXPECT_STREQ(whole.component, "ccccccccc");
  EXPECT_EQ(whole.extra[2], 1u);
  EXPECT_EQ(whole.extra[3], 0u);
  EXPECT_EQ(whole.extra[4], 9u);
  tStatusRecord from;
  EXPECT_TRUE(mergeStatusRecordInto(from, target));
  EXPECT_EQ(from.line, 0u);
}

TEST(tStatusRecord, carriesAStatusThereAndBack) {
  tStatus2 status;
  callWithRecord(status, [](tStatusRecord& record) { mergeStatusRecord(record, -50204, "kvovru", "source/a", 12); });
  EXPECT_EQ(status, -50204);
  EXPECT_STREQ(status.getSourceFile(), "source/a");
  EXPECT_EQ(status.getLine(), 12);
  EXPECT_EQ(status.getDescription(), nullptr);
  callWithRecord(status, [](tStatusRecord& record) {
    EXPECT_EQ(record.code, -50204);
    EXPECT_STREQ(record.file, "source/a");
    // The record already carries an error, so the -1 is dropped and the status comes back as it
    // was.
    mergeStatusRecord(record, -1, "", "", 0);
  });
  EXPECT_EQ(status, -50204);
  tStatus2 bare;
  static_cast<i32&>(bare) = -3;  // a code without a location arrives too
  callWithRecord(bare, [](tStatusRecord& record) { EXPECT_EQ(record.code, -3); });
}

TEST(tConsoleTraceDestination, writesToTheDebugger) {
  nHostTest::takeDebugOutput();
  nKVOZET000::tConsoleTraceDestination destination;
  // Five characters are written, and the percent signs arrive as they are, so the text isn't used
  // as a format.
  destination.write("100%s sure", 5);
  destination.write("|50%");
  EXPECT_EQ(nHostTest::takeDebugOutput(), "100%s|50%");
  destination.write(std::string(600, 'x').c_str());
  EXPECT_EQ(nHostTest::takeDebugOutput().size(), 511u);
  // The component is set to the right in 10 characters and the file in 32, and both keep their end
  // when too long. The line shows its last four digits: 123456 gives 3456, and 7 gives 0007.
  EXPECT_EQ(nKVOZET000::makeDebugPrefix("kvovru", std::string(40, 'f') + "end", 123456),
            tNString("[    kvovru|") + std::string(29, 'f') + "end|3456] ");
  EXPECT_EQ(nKVOZET000::makeDebugPrefix("a long component", "f", 7), tNString("[ component|") + std::string(31, ' ') + "f|0007] ");
}

TEST(tConsoleTraceDestination, cutsItsArgumentsToTheBuffer) {
  nKVOZET000::tConsoleTraceDestination destination;
  char buffer[32] = "untouched";
  u32 needed = 0;
  // With no room, not even a NUL is written, but needed still tells the full size: 19 characters
  // and the NUL.
  destination.getArguments(buffer, 0, needed);
  EXPECT_STREQ(buffer, "untouched");
  EXPECT_EQ(needed, 20u);
  // Five characters hold four of the text and the NUL.
  destination.getArguments(buffer, 5, needed);
  EXPECT_STREQ(buffer, " --d");
  destination.getArguments(buffer, sizeof(buffer), needed);
  EXPECT_STREQ(buffer, " --destination ozet");
}

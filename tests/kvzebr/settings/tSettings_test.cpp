/*
 * Sends settings objects through streams of typed values and checks that nothing is lost, added or
 * half copied. The parameterized tests run once for each entry of `kWireForms`: `tFormWriter`
 * turns the entry's textual form into values, the class named there reads them, and what it or its
 * clone writes back must be the same values. `tFilledSettings` keeps such an object together with
 * its values for the failure tests. The remaining tests take single classes through damaged lists,
 * failed allocations and byte packing.
 */
#include <gtest/gtest.h>
#include "analogInputSettings.h"
#include "digitalSettings.h"
#include "kernel/wireForms.h"
#include "moduleSettings.h"
#include "outputSettings.h"
#include "watchdogSettings.h"

using namespace nKVOVR100;
using nKVVUX100::tTypedStream, nKVVUX100::tTypedValue;

namespace {
// Writes out what a wire form describes: ever new values, lists of two elements.
class tFormWriter {
 public:
  // Nested calls append to the same `values` and their results are ignored, so only the outermost
  // result counts. The form `2u8 [u16]` gives 1 and 2, then the list length 2 and its elements 3
  // and 4.
  tVector<tTypedValue> write(std::string_view form) {
    // `find_first_not_of` returns `npos` when nothing follows, so it is clamped to the size:
    // `remove_prefix` must not go past the end.
    for (; !form.empty(); form.remove_prefix(std::min(form.size(), form.find_first_not_of(' ')))) {
      // Drops a member name before a colon, but looks only as far as the first space or bracket,
      // so that a colon inside a bracket is left for the nested call.
      if (const std::size_t colon = form.substr(0, form.find_first_of(" [(")).find(':'); colon != form.npos) form.remove_prefix(colon + 1);
      // Without digits the count stays 0, and the `max` below still writes the item once.
      u32 count = 0;
      for (; std::isdigit(form[0]); form.remove_prefix(1)) count = 10 * count + static_cast<u32>(form[0] - '0');
      const std::size_t length = getLength(form);
      const std::string_view item = form.substr(0, length);
      for (u32 i = 0; i < std::max(count, 1u); ++i) writeItem(item);
      form.remove_prefix(length);
    }
    return values;
  }

 private:
  static std::size_t getLength(std::string_view form) {  // of a word or a bracket
    if (form[0] != '[' && form[0] != '(') return std::min(form.size(), form.find(' '));
    std::size_t end = 0;
    // Both kinds of bracket share one depth, and `end == 0` lets the loop start while the depth is
    // still 0. For `[u8 (u16)] f64` it stops at 10, just behind the outer bracket.
    for (i32 depth = 0; end == 0 || depth > 0; ++end)
      depth += form[end] == '[' || form[end] == '(' ? 1 : form[end] == ']' || form[end] == ')' ? -1 : 0;
    return end;
  }
  void writeItem(std::string_view item) {
    const std::string_view inner = item.substr(1, item.size() - 2);
    if (item[0] == '(') {
      write(inner);
    } else if (item[0] == '[') {
      // The count goes ahead of the elements, which differ from each other because `number` runs
      // on.
      values.push_back(u32{2});
      write(inner);
      write(inner);
    } else if (std::isupper(item[0])) {
      // A capitalized word names a record, whose own form is written in its place.
      for (const nHostTest::tWireForm& record : nHostTest::kWireRecords)
        if (item == record.name) write(record.form);
    } else {
      ++number;
      // A value is built for each kind, but only the one asked for is kept. Signed kinds are
      // negative, `u64` has bit 32 set and `f64` ends in a half, so a member held in an unsuitable
      // type changes its value. `u8` wraps past 255 (300 gives 44), and `wide` is empty whenever
      // the number is a multiple of 7.
      const std::pair<std::string_view, tTypedValue> kinds[] = {{"u8", static_cast<u8>(number)},
                                                                {"i16", static_cast<i16>(-number)},
                                                                {"u16", static_cast<u16>(number)},
                                                                {"i32", -number},
                                                                {"u32", static_cast<u32>(number)},
                                                                {"i64", -i64{number}},
                                                                {"u64", u64{1} << 32 | static_cast<u32>(number)},
                                                                {"f64", number + 0.5},
                                                                {"text", tNString(std::to_string(number))},
                                                                {"wide", tWString(static_cast<std::size_t>(number % 7), u'x')}};
      for (const auto& [name, value] : kinds)
        if (item == name) values.push_back(value);
    }
  }
  tVector<tTypedValue> values;
  i32 number = 0;
};

class tEverySettingsClass : public testing::TestWithParam<nHostTest::tWireForm> {};

TEST_P(tEverySettingsClass, crossesStreamsInItsForm) {
  i32 status = 0;
  const tNString name = tNString("nKVOVR100::") + GetParam().name;
  const std::unique_ptr<nKVWAJ100::tPrimitiveSettings> settings(nKVVUX100::newInstanceAs<nKVWAJ100::tPrimitiveSettings>(name, status));
  ASSERT_TRUE(settings) << status;
  EXPECT_EQ(settings->getClass(status).getName(), name);

  tTypedStream written(tFormWriter().write(GetParam().form));
  settings->readExternal(written, status);
  ASSERT_EQ(status, 0);
  // A class that reads fewer values than its form has leaves some behind. One that reads more runs
  // out of data and fails the status check above.
  EXPECT_TRUE(written.isAtEnd());
  tTypedStream again, cloned;
  settings->writeExternal(again, status);
  EXPECT_EQ(again.getValues(), written.getValues());

  const std::unique_ptr<nKVVUX100::iCloneable> clone(settings->clone(status));
  ASSERT_TRUE(clone);
  nKVVUX100::objectCast<nKVWAJ100::iPrimitiveSettings>(clone.get())->writeExternal(cloned, status);
  EXPECT_EQ(cloned.getValues(), written.getValues());
  EXPECT_EQ(status, 0);
}

// Settings whose every member has a value of its own.
struct tFilledSettings {
  explicit tFilledSettings(const nHostTest::tWireForm& form) {
    i32 status = 0;
    settings.reset(nKVVUX100::newInstanceAs<nKVWAJ100::tPrimitiveSettings>(tNString("nKVOVR100::") + form.name, status));
    // Keeps the values as the expectation for `areHeldBy` in the same step that feeds the stream.
    tTypedStream stream(values = tFormWriter().write(form.form));
    settings->readExternal(stream, status);
  }
  // Compares by writing `one` out, so the settings classes need no comparison of their own.
  bool areHeldBy(const nKVWAJ100::iPrimitiveSettings& one) const {
    i32 status = 0;
    tTypedStream stream;
    one.writeExternal(stream, status);
    return status == 0 && stream.getValues() == values;
  }
  std::unique_ptr<nKVWAJ100::tPrimitiveSettings> settings;
  tVector<tTypedValue> values;
};

TEST_P(tEverySettingsClass, staysAsItIsWhenNothingCanBeRead) {
  // A const `unique_ptr` still gives access to a mutable object, so the settings in `filled` can
  // be read into below.
  const tFilledSettings filled(GetParam());
  // With -1 the read starts on a failure that has to stay; with 0 the empty stream itself has to
  // cause one.
  for (i32 status : {-1, 0}) {
    tTypedStream empty;
    filled.settings->readExternal(empty, status);
    EXPECT_LT(status, 0);
    EXPECT_TRUE(filled.areHeldBy(*filled.settings));
  }
}

TEST_P(tEverySettingsClass, isClonedWholeOrNotAtAll) {
  const tFilledSettings filled(GetParam());
  // Lets `successes` allocations pass and fails the next one, until a round ends without a
  // failure. A clone that needs three allocations fails in rounds 0 to 2 and succeeds in round 3,
  // which ends the loop.
  for (u32 successes = 0, failureCount = 1; failureCount > 0; ++successes) {
    i32 status = 0;
    std::unique_ptr<nKVVUX100::iCloneable> clone;
    {
      // Confined to this block, because the checks below write to streams and need memory
      // themselves.
      const nHostTest::tFailAllocations failing(successes, 1);
      clone.reset(filled.settings->clone(status));
      failureCount = failing.getFailureCount();
    }
    EXPECT_EQ(status, clone ? 0 : kStatusNoMemory);
    EXPECT_TRUE(!clone || filled.areHeldBy(*nKVVUX100::objectCast<nKVWAJ100::iPrimitiveSettings>(clone.get()))) << successes;
  }
}
// Names each case after its class, so that a test filter can pick a class by name.
INSTANTIATE_TEST_SUITE_P(, tEverySettingsClass, testing::ValuesIn(nHostTest::kWireForms),
                         [](const auto& info) { return std::string(info.param.name); });

template <class S>
tVector<tTypedValue> write(const S& settings, i32 expectedStatus = 0) {
  i32 status = 0;
  tTypedStream stream;
  settings.writeExternal(stream, status);
  EXPECT_EQ(status, expectedStatus);
  return stream.getValues();
}

TEST(Settings, endAListWhereTheDataEnd) {
  i32 status = 0;
  tMultiAO_DACSettings settings;
  settings.addresses = {1, 2, 3};
  settings.values = {4, 5, 6};
  // The count claims `kAllOnes` elements, but the data end after two. The elements that did arrive
  // replace the old list.
  tTypedStream damaged({kAllOnes, u32{32}, u32{35}});
  settings.readExternal(damaged, status);
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_EQ(settings.addresses, (tVector<u32>{32, 35}));
  EXPECT_EQ(settings.values, (tVector<u32>{4, 5, 6}));  // never reached
}

TEST(Settings, tellOfAListThatCouldNotGrow) {
  i32 status = 0;
  tMultiAO_DACSettings settings;
  settings.addresses = {32};
  {
    const nHostTest::tFailAllocations noMemory;
    settings.values.push_back(7);
  }
  // The list remembers its failed growth, so the error is reported here although memory is
  // available again.
  EXPECT_TRUE(write(settings, kStatusNoMemory).empty());
  EXPECT_EQ(settings.clone(status), nullptr);
  EXPECT_EQ(status, kStatusNoMemory);

  tAORefactorDACSettings nested;
  nested.channels.resize(2);
  status = 0;
  {
    const nHostTest::tFailAllocations noMemory;
    nested.channels[1].identifier = tGeneralIdentifier({}, "AO_DAC", 1, status);
  }
  // Cleared, so that the error can only come from `checkStatus` looking into the channels.
  status = 0;
  nested.checkStatus(status);
  EXPECT_EQ(status, kStatusNoMemory);

  status = 0;
  const tAI_ADCSettings good;
  // Declared after `good`, so that only the clone meets the failure.
  const nHostTest::tFailAllocations noMemory;
  EXPECT_EQ(good.clone(status), nullptr);
  EXPECT_EQ(status, kStatusNoMemory);
}

TEST(OutputSettings, packWordsMostSignificantByteFirst) {
  i32 status = 0;
  const tVector<u32> words{0x01020304, 0xA0B0C0D0};
  tVector<u8> bytes{9};
  // Replaces the 9 instead of appending to it. On failure the target ends up empty and does not
  // keep its former bytes.
  packWordsBigEndian(words, bytes, status);
  EXPECT_EQ(bytes, (tVector<u8>{1, 2, 3, 4, 0xA0, 0xB0, 0xC0, 0xD0}));
  const nHostTest::tFailAllocations noMemory;
  packWordsBigEndian(words, bytes, status);
  EXPECT_EQ(status, kStatusNoMemory);
  EXPECT_TRUE(bytes.empty());
}
}

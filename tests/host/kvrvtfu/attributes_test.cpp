/*
 * Checks attributes, which hold a requested value, a coerced value, a default and a state, and the
 * ranges that accept or refuse a value. setAndCommit passes a new value through the range, stores
 * it, then runs the committal strategy or the observer; when one of these fails, the earlier
 * values come back. cover lays a value over the user's own until uncover. Exporting writes what
 * the user set, in a form that an import can read back. Each test builds its own attributes, so
 * none depends on another.
 */
#include <gtest/gtest.h>

#include "kvqyts/tGenericStatusDescription.h"
#include "kvviq/tMultiAttributePersister.h"
#include "kvvux/typedStreams.h"

using namespace nKVVIQ200;
using namespace nKVRVTA100;
using nKVVUX100::tTypedStream, nKVVUX100::tTypedValue;

namespace {
constexpr tContinuousRangeFlyweight<f64> kRates{500.0, 102400.0, 0};

// Reads the coerced value during the call, so applied shows that the new value is already in place
// when the strategy runs. It fails after that, which forces the attribute to undo a finished
// change.
struct tCommittal : iAttributeCommittalStrategy {  // keeps what it applied, or fails
  i32 failure = 0;
  u32 calls = 0;
  f64 applied = 0.0;
  bool commit(iAttribute& attribute, tStatus2& status) override {
    ++calls;
    if (auto* rate = objectCast(attribute)) applied = rate->getCoercedValue();
    if (failure) status.setCode(failure, "test");
    return status.isFatal();
  }
  static tAttribute<f64>* objectCast(iAttribute& attribute) { return nKVVUX100::objectCast<tAttribute<f64>>(&attribute); }
};

tNString textOf(const tStatus2& status) { return status.getDescription() ? status.getDescription()->toText() : tNString("none"); }

TEST(attributes, applyWhatTheRangeTakes) {
  tStatus2 status, refused;
  tCommittal apply;
  tAttribute<f64> rate(kSampleRate);
  rate.setAllValues(1000.0, status);
  rate.setRange(kRates, status);
  rate.setCommittalStrategy(&apply);
  EXPECT_FALSE(rate.setAndCommit(kStateUser, 51200.0, status));  // applied: nothing to verify
  rate.setAndCommit(kStateUser, 1.0e6, refused);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(refused, -200077);
  EXPECT_EQ(textOf(refused), "43=property 4932, 36=1000000, 116=500, 115=102400");
  // The refused 1000000 lies above 102400 and does not reach the strategy, so the last applied
  // value is still there.
  EXPECT_EQ(apply.applied, 51200.0);
  EXPECT_EQ(rate.getRequestedValue(), 51200.0);
}

TEST(attributes, runTheStrategyAlsoForTheSameValueAndState) {
  tStatus2 status;
  tCommittal apply;
  tAttribute<f64> rate(kSampleRate);
  rate.setAllValues(2.0, status);
  rate.setRange(kRates, status);  // refuses the default
  rate.setCommittalStrategy(&apply);
  EXPECT_FALSE(rate.setValue(kStateDefault, 2.0, status));
  // 2.0 lies below the range's 500, but with the default state it is let through; the same number
  // set as the user is refused below.
  rate.setAndCommit(kStateDefault, 2.0, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(apply.calls, 1u);
  rate.setAndCommit(kStateUser, 2.0, status);
  EXPECT_EQ(status, -200077);

  tStatus2 other;
  tAttribute<tCIWString> source(kSampleClockSource);
  EXPECT_TRUE(source.setAndCommit(kStateExpert, u"/Dev1/PFI0", other));
  source.setVerified(true);
  // Names compare without case, so with an equal state this is no change and the verified mark
  // stays. A new state alone counts as a change and clears it.
  EXPECT_FALSE(source.setAndCommit(kStateExpert, u"/DEV1/pfi0", other));
  EXPECT_TRUE(source.isVerified());
  EXPECT_TRUE(source.setAndCommit(kStateUser, u"/DEV1/pfi0", other));
  EXPECT_FALSE(source.isVerified());
  EXPECT_TRUE(source.getCoercedValue().view() == u"/DEV1/pfi0");
}

TEST(attributes, stayWhenAStrategyFails) {
  tStatus2 status;
  tCommittal apply;
  tAttribute<f64> rate(kSampleRate);
  rate.setAllValues(1000.0, status);
  // With 1000 requested and 999 coerced, a rollback that restored both from one value would show.
  rate.setCoercedValue(999.0, status);
  rate.setVerified(true);
  rate.setCommittalStrategy(&apply);
  apply.failure = -200490;
  EXPECT_FALSE(rate.setAndCommit(kStateUser, 2000.0, status));
  EXPECT_EQ(status, -200490);
  EXPECT_EQ(rate.getState(), kStateDefault);
  EXPECT_EQ(rate.getRequestedValue(), 1000.0);
  EXPECT_EQ(rate.getCoercedValue(), 999.0);
  EXPECT_TRUE(rate.isVerified());
}

TEST(attributes, ofALockedTaskChangeOnlyByTheirStrategy) {
  struct tLocked : iAttributeOwner {
    bool areAttributesLocked(tStatus2&) override { return true; }
  } task;
  tStatus2 status;
  tCommittal apply;
  tAttribute<f64> rate(kSampleRate);
  rate.setOwner(&task);
  rate.setCommittalStrategy(&apply);
  // A strategy may still change an attribute of a locked task; without one the call gives -200557
  // and 5.0 stays.
  rate.setAndCommit(kStateUser, 5.0, status);
  EXPECT_EQ(status, 0);
  rate.setCommittalStrategy(nullptr);
  EXPECT_FALSE(rate.setAndCommit(kStateUser, 6.0, status));
  EXPECT_EQ(status, -200557);
  EXPECT_EQ(textOf(status), "43=property 4932");
  EXPECT_EQ(rate.getRequestedValue(), 5.0);
}

TEST(attributes, keepWhatTheUserHasSaidUnderTheValueOfAStrategy) {
  tStatus2 status;
  tAttribute<f64> rate(kSampleRate);
  rate.setAllValues(1000.0, status);
  rate.setAndCommit(kStateUser, 2000.0, status);
  rate.cover(kStateExpert, 5000.0, status);
  // A second cover replaces the covering value and not the one beneath, so the export still finds
  // the user's 2000 and a single uncover brings it back.
  rate.cover(kStateUser, 6000.0, status);
  EXPECT_EQ(rate.getCoercedValue(), 6000.0);
  tTypedStream saved;
  rate.exportUserDesiredValue(saved, status);
  EXPECT_EQ(saved.getValues(), (tVector<tTypedValue>{kSampleRate.id, u32{kStateUser}, u16{1}, 2000.0}));
  rate.uncover(status);
  EXPECT_EQ(rate.getState(), kStateUser);
  EXPECT_EQ(rate.getCoercedValue(), 2000.0);

  rate.cover(kStateUser, 6000.0, status);
  EXPECT_TRUE(rate.setAndCommit(kStateUser, 6000.0, status));  // it was not the user's: to be verified again
  rate.uncover(status);
  // Setting a covered attribute also changes the value underneath; otherwise 2000 would return
  // here.
  EXPECT_EQ(rate.getRequestedValue(), 6000.0);

  rate.coverWithDefault(status);
  // The reset works beneath the cover, so uncover returns to the default 1000 and not to 6000.
  rate.resetToDefault(status);
  rate.uncover(status);
  EXPECT_EQ(rate.getState(), kStateDefault);
  EXPECT_EQ(rate.getRequestedValue(), 1000.0);
  EXPECT_EQ(status, 0);
}

TEST(attributes, stayCoveredWithoutMemory) {
  tStatus2 status, lacking;
  tAttribute<tCIWString> source(kSampleClockSource);
  source.setAndCommit(kStateUser, tCIWString(100, u'x'), status);
  source.cover(kStateExpert, u"/Dev1/PFI0", status);
  {
    const nHostTest::tFailAllocations failing;
    // Bringing back 100 characters needs memory. On failure the cover and the saved text both
    // stay, so a later uncover succeeds.
    source.uncover(lacking);
  }
  EXPECT_EQ(lacking, -50352);
  EXPECT_TRUE(source.isCovered());
  source.uncover(status);
  EXPECT_EQ(source.getRequestedValue().size(), 100u);
}

TEST(attributes, refreshBeforeTheyAreRead) {
  struct tRefresh : iAttributeRetrievalStrategy {
    void retrieve(iAttribute& attribute, tStatus2& status) override { castToAttribute<u32>(&attribute, status)->setCoercedValue(7, status); }
  } refresh;
  tStatus2 status;
  tAttribute<u32> engine(kTimingEngineInUse);
  engine.setRetrievalStrategy(&refresh);
  // getCoercedValue gives the stored value, while getValue runs the retrieval strategy first. The
  // strategy sets only the coerced value, so the requested one stays 0.
  EXPECT_EQ(engine.getCoercedValue(), 0u);
  EXPECT_EQ(engine.getValue(status), 7u);
  EXPECT_EQ(engine.getRequestedValue(), 0u);
}

TEST(attributes, tellTheirObserverWhatWas) {
  struct tObserver : iAttributeObserver {
    i32 before = 0, after = 0, failure = 0;
    void attributeChanged(const iAttribute& old, iAttribute& attribute, tStatus2& status) override {
      before = nKVVUX100::objectCast<const tAttribute<i32>>(&old)->getCoercedValue();
      after = castToAttribute<i32>(&attribute, status)->getCoercedValue();
      if (failure) status.setCode(failure, "test");
    }
  } observer;
  tStatus2 status;
  tAttributeObservable<i32> mode(kAutoZeroMode);
  mode.setObserver(&observer);
  tAttribute<i32>* plain = &mode;
  EXPECT_TRUE(plain->setAndCommit(kStateUser, kOnce, status));
  mode.setAllValuesAndCommit(kNone, status);
  EXPECT_EQ(observer.before, kOnce);
  EXPECT_EQ(observer.after, kNone);
  observer.failure = -200452;
  // The observer fails after the new value is in place, so both the value and the state go back to
  // those left by setAllValuesAndCommit.
  EXPECT_FALSE(plain->setAndCommit(kStateUser, kEverySample, status));
  EXPECT_EQ(status, -200452);
  EXPECT_EQ(mode.getCoercedValue(), kNone);
  EXPECT_EQ(mode.getState(), kStateDefault);
}

TEST(attributes, reportMissingMemoryAndStay) {
  const tCIWString longText(100, u'x');
  tAttribute<tCIWString> text(kChannel6438);
  tAttribute<tVector<f64>> list(kCalibrationPolynomial);
  tCommittal apply;
  // One status per call, or the first error would hide whether the later calls report theirs.
  tStatus2 status, textStatus, listStatus, coercedStatus, defaultStatus;
  text.setAllValues(u"a", status);
  text.setCommittalStrategy(&apply);
  const tVector<f64> values{1.0, 2.0};
  {
    const nHostTest::tFailAllocations failing(1);  // the copy that a failure would bring back still succeeds
    text.setAndCommit(kStateUser, longText, textStatus);
    list.setAndCommit(kStateUser, values, listStatus);
    text.setCoercedValue(longText, coercedStatus);
    text.setAllValues(longText, defaultStatus);
  }
  EXPECT_EQ(textStatus, -50352);
  EXPECT_EQ(listStatus, -50352);
  EXPECT_EQ(coercedStatus, -50352);
  EXPECT_EQ(defaultStatus, -50352);
  EXPECT_EQ(text.getDefaultValue(), u"a");
  EXPECT_EQ(text.getCoercedValue(), u"a");
  EXPECT_TRUE(list.getRequestedValue().empty());
  text.checkAllocation(status);
  list.checkAllocation(status);
  EXPECT_EQ(status, 0);  // nothing is left of it
  EXPECT_EQ(apply.calls, 0u);
}

TEST(attributes, takeNoFailedCopyForTheEmptyValueThatTheyHave) {
  const tCIWString longText(100, u'x');
  const nHostTest::tFailAllocations failing;
  // The failed copy is empty but remembers its failure. It equals the attribute's empty value, so
  // the failure has to be noticed before an unchanged value is skipped, or the call would end
  // without an error.
  const tCIWString failedCopy = longText;
  tAttribute<tCIWString> text(kChannel6438);
  tStatus2 requestedStatus, coercedStatus;
  text.setValue(text.getState(), failedCopy, requestedStatus);
  text.setCoercedValue(failedCopy, coercedStatus);
  EXPECT_EQ(requestedStatus, -50352);
  EXPECT_EQ(coercedStatus, -50352);
}

TEST(attributes, compareListsElementByElement) {
  tStatus2 status;
  tAttribute<tVector<f64>> list(kCalibrationPolynomial);
  const tVector<f64> unknown{std::numeric_limits<f64>::quiet_NaN()};
  // NaN differs from itself, so setting the same list again still counts as a change; 1.0, 2.0 set
  // twice does not.
  EXPECT_TRUE(list.setCoercedValue(unknown, status));
  EXPECT_TRUE(list.setCoercedValue(unknown, status));
  EXPECT_TRUE(list.setCoercedValue({1.0, 2.0}, status));
  EXPECT_FALSE(list.setCoercedValue({1.0, 2.0}, status));
}

// Coerces value in place under property 12 and returns an empty text on success, otherwise the
// text of the status description.
template <class T, class tDescription>
tNString coerceBy(const tDescription& description, T& value) {
  tStatus2 status;
  tRangeFactory::getRangeInstancePtr(description, status)->coerce(12, &description, value, status);
  return status == 0 ? tNString("") : textOf(status);
}

TEST(ranges, takeStepsAndListedValues) {
  // Values go in steps of 512 from 1024 and are rounded up: 1025 becomes 1536. Values outside the
  // limits are refused, not moved to the nearest limit.
  constexpr tIntervalRangeFlyweight<u32> sizes{1024, 524288, 512, 0};
  struct {
    u32 value, coerced;
  } const steps[] = {{1024, 1024}, {1025, 1536}, {524288, 524288}, {524287, 524288}};
  // Bound by copy, since steps is const and coerceBy writes to its argument.
  for (auto [value, coerced] : steps) {
    EXPECT_EQ(coerceBy(sizes, value), "");
    EXPECT_EQ(value, coerced);
  }
  u32 tooLarge = 524289, tooSmall = 0;
  EXPECT_EQ(coerceBy(sizes, tooLarge), "43=property 12, 36=524289, 116=1024, 115=524288");
  EXPECT_EQ(coerceBy(sizes, tooSmall), "43=property 12, 36=0, 116=1024, 115=524288");

  static constexpr i32 edges[] = {kRising, kFalling};
  i32 edge = kFalling, level = kHigh;
  EXPECT_EQ(coerceBy(tDiscreteRangeFlyweight<i32>{edges, 2, 0, 0}, edge), "");
  EXPECT_EQ(coerceBy(tDiscreteRangeFlyweight<i32>{edges, 2, 0, 0}, level), "43=property 12, 36=10192, 19=10280; 10171");

  static constexpr const char16_t* names[] = {u"OnboardClock", u""};
  tCIWString clock = u"onboardclock", other = u"PFI0";
  EXPECT_EQ(coerceBy(tDiscreteRangeFlyweight<tCIWString>{names, 2, 0, 0}, clock), "");
  EXPECT_EQ(coerceBy(tDiscreteRangeFlyweight<tCIWString>{names, 2, 0, 0}, other), "43=property 12, 36=\"PFI0\", 19=\"OnboardClock\"; \"\"");

  // NaN is neither below the minimum nor above the maximum, so a range that tested just for these
  // two would let it in.
  f64 unknown = std::numeric_limits<f64>::quiet_NaN();
  EXPECT_NE(coerceBy(kRates, unknown), "");
}

TEST(attributes, crossAStreamWhenTheUserSetThem) {
  tStatus2 status;
  tAttribute<f64> rate(kSampleRate), copy(kSampleRate);
  tAttribute<tJZTimeAbsolute> time(kStartTriggerTime);
  nKVVUX100::tArrayWriter bytes;
  tTypedStream stream;
  rate.setAndCommit(kStateExpert, 5.0, status);
  rate.exportUserDesiredValue(bytes, status);
  EXPECT_TRUE(bytes.getBytes().empty());
  rate.setAndCommit(kStateUser, 5.0, status);
  rate.exportUserDesiredValue(bytes, status);
  // 4 bytes of ID, 4 of state, 2 for the u16 and 8 for the f64.
  EXPECT_EQ(bytes.getBytes().size(), 18u);
  rate.exportUserDesiredValue(stream, status);
  time.setAndCommit(kStateUser, {3, 4}, status);
  time.exportUserDesiredValue(stream, status);

  EXPECT_EQ(stream.readU32(status), kSampleRate);
  // The import starts at the state, so the ID has to be read from the stream first.
  copy.importUserDesiredValue(stream, status);
  EXPECT_EQ(copy.getRequestedValue(), 5.0);
  EXPECT_EQ(copy.getState(), kStateUser);
  const tVector<tTypedValue> written{u32{12365}, u32{1}, u16{1}, u64{3}, i64{4}};
  // The rate takes four values in the stream, so those of the time start at index 4.
  EXPECT_TRUE(std::equal(written.begin(), written.end(), stream.getValues().begin() + 4, stream.getValues().end()));
  EXPECT_EQ(status, 0);
}

TEST(attributes, readNoMoreThanTheStreamHolds) {
  tStatus2 status;
  // The list claims 0xFFFFFFF0 elements but one value follows. The import has to end with an error
  // and keep nothing of the partial list.
  tTypedStream damaged({tTypedValue(u32{1}), tTypedValue(u16{1}), tTypedValue(u32{0xFFFFFFF0}), tTypedValue(1.5)});
  tAttribute<tVector<f64>> list(kCalibrationPolynomial);
  list.importUserDesiredValue(damaged, status);
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_TRUE(list.getRequestedValue().empty());
}

TEST(attributes, ofSeveralLinesAreExportedAsOneWhenAlike) {
  tStatus2 status;
  tAttribute<u32> first(kLineTristate), second(kLineTristate);
  const tVector<tAttribute<u32>*> lines{&first, &second};
  tTypedStream untouched, alike, different;
  tMultiAttributePersister<u32>::exportUserDesiredValues(lines, untouched, status);
  EXPECT_TRUE(untouched.getValues().empty());
  // One line set by the user is enough to export both. While the values agree, ID, state, u16 and
  // value are written once.
  second.setAndCommit(kStateUser, 0, status);
  tMultiAttributePersister<u32>::exportUserDesiredValues(lines, alike, status);
  EXPECT_EQ(alike.getValues().size(), 4u);
  EXPECT_EQ(first.getState(), kStateConstructed);  // exporting changes nothing
  second.setAndCommit(kStateUser, 1, status);
  tMultiAttributePersister<u32>::exportUserDesiredValues(lines, different, status);
  // Unlike values are written line by line, and the first line goes out with the user's state
  // although it was not set.
  EXPECT_EQ(different.getValues(),
            (tVector<tTypedValue>{u32{16}, u32{32}, u32{6387}, u32{1}, u16{1}, u32{0}, u32{6387}, u32{1}, u16{1}, u32{1}, u32{65535}}));
}

TEST(genericStatusDescription, replacesAnItem) {
  i32 status = 0;
  nKVQYTS100::tGenericStatusDescription description;
  description.set(0, u"Dev1/ai0", status);
  description.set(0, u"Dev1/ai1", status);
  EXPECT_EQ(description.toText(), "0=\"Dev1/ai1\"");
}
}

/*
 * Descriptions that go with an error are built here and read back through toText, which writes an
 * item as its number, an equals sign and its value, in the order of adding. The first tests fill
 * descriptions directly. The later ones go through setStatusWithPropertyID, tError and
 * tNamingScope, which put a description into a tStatus2 beside its code, so what is already in the
 * status decides whether anything changes.
 */
#include "statusDescriptions.h"
#include "tError.h"
#include "kvqyts/tGenericStatusDescription.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;
namespace nDescriptions = nKVOVX100::nKVHARLEK_1_0;

TEST(statusDescriptions, rangeErrorsTellWhatIsAllowed) {
  tStatus2 status;
  const nDescriptions::tContinuousRangeErrorDescription<f64> rate(12.5, 4932, 0, 10, status);
  // The property is written first although the value is the first argument, and the maximum, item
  // 115, stands before the minimum, item 116.
  EXPECT_EQ(rate.toText(), "43=property 4932, 36=12.5, 115=10, 116=0");
  const nDescriptions::tDiscreteRangeErrorDescription<i32> edge(3, 4865, {10280, 10171}, status);
  // Allowed values share one item and are parted by semicolons.
  EXPECT_EQ(edge.toText(), "43=property 4865, 36=3, 19=10280; 10171");
  const nDescriptions::tDiscreteRangeErrorDescription<tCIWString> source(u"PFI9", 6226, {u"PFI0", u"PFI1"}, status);
  EXPECT_EQ(source.toText(), "43=property 6226, 36=\"PFI9\", 19=\"PFI0\"; \"PFI1\"");
  EXPECT_EQ(status, 0);
}

TEST(statusDescriptions, conflictsTellAllAttributes) {
  // Each call adds a pair, the property as item 43 and its value as item 25, so the pairs must
  // stay together for the text to make sense.
  nDescriptions::tConflictingAttributesStatusDescription conflict;
  conflict.addEnumAttribute(4865, 10280);
  conflict.addF64Attribute(4932, 0.5);
  conflict.addU32Attribute(5189, 7);
  // 2^40 needs more than 32 bits, so this shows that the value isn't cut.
  conflict.addU64Attribute(4880, u64{1} << 40);
  conflict.addStringAttribute(6226, u"PFI0");
  EXPECT_EQ(conflict.toText(),
            "43=property 4865, 25=10280, 43=property 4932, 25=0.5, 43=property 5189, 25=7, 43=property 4880, 25=1099511627776, 43=property 6226, "
            "25=\"PFI0\"");
}

TEST(statusDescriptions, negativeEnumerationValuesAreNumbers) {
  i32 status = 0;
  nKVJOXT100::tStatus2Description description;
  // A negative value isn't stored as an enumeration value but as a plain u32, so -1 is written as
  // 2^32 - 1 = 4294967295. The 3 below keeps its link to the property.
  nDescriptions::addEnumValueOrNumberReportItem(83, 4865, -1, description, status);
  nDescriptions::addEnumValueOrNumberReportItem(83, 4865, 3, description, status);
  EXPECT_TRUE(objectCast<const nKVJOXT100::tIntrinsicTypeReportable<u32>>(description.getReportItem(0)));
  EXPECT_TRUE(objectCast<const nKVJOXT100::tEnumPropertyReportable>(description.getReportItem(1)));
  EXPECT_EQ(description.toText(), "83=4294967295, 83=3");
}

TEST(statusDescriptions, aChannelIsNamedOnce) {
  i32 status = 0;
  nDescriptions::tGenericStatusDescription own;
  nKVQYTS100::tGenericStatusDescription frameworks;
  for (nKVJOXT100::tStatus2Description* description :
       {static_cast<nKVJOXT100::tStatus2Description*>(&own), static_cast<nKVJOXT100::tStatus2Description*>(&frameworks)}) {
    nDescriptions::addChannelNameToStatusDescription(*description, u"Dev1/ai0", status);
    nDescriptions::addChannelNameToStatusDescription(*description, u"Dev1/ai1", status);
    EXPECT_EQ(description->toText(), "0=\"Dev1/ai0\"");
  }
}

TEST(statusDescriptions, lackOfMemoryStaysInTheDescription) {
  nDescriptions::tGenericStatusDescription description;
  {
    // Allocations fail while this object lives. Its block ends before the checks, so they can
    // allocate again.
    const nHostTest::tFailAllocations failing;
    description.addF64ReportItem(83, 1.0);
  }
  // The call has no status argument, so the failure is kept in the description itself, and the
  // item is left out.
  EXPECT_EQ(description.getStatus(), kStatusNoMemory);
  EXPECT_EQ(description.getReportItemCount(), 0u);
}

TEST(statusDescriptions, setsACodeWithItsAttribute) {
  tStatus2 status;
  // A code of 0 changes nothing.
  nDescriptions::setStatusWithPropertyID(6389, 0, "file", 1, status);
  EXPECT_EQ(status, 0);
  nDescriptions::setStatusWithPropertyID(6389, 200053, "file", 1, status);
  // A warning doesn't replace the warning before it, so 200053 stays; the error that follows does
  // replace it.
  nDescriptions::setStatusWithPropertyID(6389, 200017, "file", 2, status);
  EXPECT_EQ(status, 200053);
  nDescriptions::setStatusWithPropertyID(6389, -200452, "source/x", 3, status);
  EXPECT_EQ(status, -200452);
  EXPECT_EQ(status.getDescription()->toText(), "43=property 6389");
  EXPECT_STREQ(status.getSourceFile(), "source/x");
  EXPECT_EQ(status.getLine(), 3);
}

TEST(tError, listsItsItemsInOrder) {
  tStatus2 status;
  tAttribute<f64> rate(4932);
  tAttribute<i32> edge(4865);
  rate.setValue(1, 5.0, status);
  edge.setValue(1, 10280, status);
  // An attribute gives two items, the property as 166 and the value as 83. A newline takes the
  // place of the comma, and a vector of strings becomes one item. The status is passed to raise at
  // the end, so the chain before it only collects.
  tError(-200332).attribute(rate).newline().value(4.5, kUsageMaximum).value(tVector<tCIWString>{u"a", u"b"}, 19).raise(status);
  EXPECT_EQ(status.getDescription()->toText(), "166=property 4932, 83=5\n115=4.5, 19=\"a\"; \"b\"");
  EXPECT_TRUE(tNString(status.getSourceFile()).ends_with("statusDescriptions_test"));

  tError(-1).raise(status);  // the first error stays
  EXPECT_EQ(status, -200332);
  status.clear();
  const tGUID device(tJZGUID{1});
  // A vector of GUIDs gives an item of its own for each element, unlike the strings above. The
  // place given to at is reported instead of the caller's.
  tError(-200106).at("source/here", 12).conflicting(edge).value(tNString("te0"), 5).value(tVector<tGUID>{device, device}, kUsageDevice).raise(status);
  const tNString guid = device.toString();
  EXPECT_EQ(status.getDescription()->toText(), tNString("43=property 4865, 25=10280, 5=\"te0\", 1=") + guid + ", 1=" + guid);
  EXPECT_EQ(status.getLine(), 12);
}

TEST(tNamingScope, namesErrorsRaisedWithin) {
  tStatus2 status;
  const tCIWString channel = u"Dev1/ai0", outer = u"Dev1";
  {
    // Names are added when the scopes end, the inner one first. A description that has a channel
    // name takes no second one, so Dev1 doesn't appear.
    const tNamingScope outerScope(outer, status);
    const tNamingScope scope(channel, status);
    tError(-200077).property(4932).raise(status);
  }
  EXPECT_EQ(status.getDescription()->toText(), "43=property 4932\n0=\"Dev1/ai0\"");
  {
    const tNamingScope scope(channel, status.clear());
    // This error has no description of its own, so the scope makes one that holds just the name.
    status.setCode(-5, "test");
  }
  EXPECT_EQ(status.getDescription()->toText(), "0=\"Dev1/ai0\"");
  {
    status.clear();
    status.setCode(-5, "test");
    const tNamingScope scope(channel, status);  // an error from before is not the channel's
  }
  EXPECT_EQ(status.getDescription(), nullptr);
}

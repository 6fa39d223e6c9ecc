#include <gtest/gtest.h>

#include "kvqyai/hostTest.h"
#include "kvqyai/read.h"
#include "kvzodcf/hostTest.h"

using namespace nKVQYAI100;
using namespace nKVRVTA100;

namespace {
struct genericAttributes : testing::Test {  // a task on three counters
  genericAttributes() {
    nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
    nHostTest::addPlainChannels(u"Dev1", u"_ctr0:3");
    MAPICreateTask(task, u"", u"", u"", nullptr, u"", status);
  }
  ~genericAttributes() override {
    MAPIDestroyTask(task, nullptr, status);
    nHostTest::clearConfiguration();
    EXPECT_EQ(status, 0);
  }
  void addCounters(i32 usage, i32 type) { MAPICreateChannel(task, u"", u"Dev1/_ctr0:2", usage, type, 0, u"", names, status); }
  template <class K>
  auto& attributeOf(const tCIWString& channel, tAttributeKey<K> key) {
    tVector<iAttribute*> attributes;
    getChannelAttributeList(task, key, {channel}, attributes, status);
    return *nKVVIQ200::castToAttribute<typename tAttributeKey<K>::tValue>(attributes[0], status);
  }
  tStatus2 status;
  tTask* task = nullptr;
  tVector<tCIWString> names;
};

TEST_F(genericAttributes, endAtTheFirstChannelThatRefuses) {
  addCounters(kPulseOutputTicks, kCounterOutput);
  setTaskChannelAttribute<u32>(task, {}, kPulseFirstTicks, 3, status);
  static constexpr nKVVIQ200::tContinuousRangeFlyweight<u32> range{2, 5, 0};
  attributeOf(names[1], kPulseFirstTicks).setRange(range, status);

  tStatus2 refused, otherType;
  setTaskChannelAttribute<u32>(task, {}, kPulseFirstTicks, 7, refused);
  EXPECT_EQ(refused, -200077);
  EXPECT_EQ(refused.getDescription()->toText(), "43=property 4457, 36=7, 116=2, 115=5, 0=\"Dev1/_ctr1\"");
  EXPECT_EQ(attributeOf(names[0], kPulseFirstTicks).getRequestedValue(), 7u);
  EXPECT_EQ(attributeOf(names[1], kPulseFirstTicks).getRequestedValue(), 3u);
  EXPECT_EQ(attributeOf(names[2], kPulseFirstTicks).getRequestedValue(), 3u);

  setTaskChannelAttribute<f64>(task, {names[2]}, kPulseFirstTicks, 7.0, otherType);
  EXPECT_EQ(otherType, -89000);
  EXPECT_EQ(otherType.getDescription()->toText(), "0=\"Dev1/_ctr2\"");
}

TEST_F(genericAttributes, mayBeSetAgainWhileTheTaskIsReserved) {
  addCounters(kPulseOutputTicks, kCounterOutput);
  setTaskChannelAttribute<tCIWString>(task, {}, kPulseOutputTerminal, u"/Mod1/port1line0", status);
  task->reserve(status);
  setTaskChannelAttribute<tCIWString>(task, {}, kPulseOutputTerminal, u"/mod1/port1line0", status);
  EXPECT_EQ(status, 0);
  tStatus2 locked;
  setTaskChannelAttribute<tCIWString>(task, {}, kPulseOutputTerminal, u"/Mod1/port1line1", locked);
  EXPECT_EQ(locked, -200557);
}

TEST_F(genericAttributes, areReadWhenAllChannelsAgree) {
  addCounters(kPulseOutputTicks, kCounterOutput);
  setTaskChannelAttribute<u32>(task, {}, kPulseFirstTicks, 3, status);
  u32 ticks = 0;
  getTaskChannelAttribute(task, {}, kPulseFirstTicks, ticks, status);
  EXPECT_EQ(ticks, 3u);
  setTaskChannelAttribute<u32>(task, {names[1]}, kPulseFirstTicks, 4, status);
  tStatus2 ofAll, ofTwo;
  getTaskChannelAttribute(task, {}, kPulseFirstTicks, ticks, ofAll);
  getTaskChannelAttribute(task, {names[0], names[1]}, kPulseFirstTicks, ticks, ofTwo);
  EXPECT_EQ(ofAll, -200658);
  EXPECT_EQ(ofTwo, -200657);
  EXPECT_EQ(ticks, 3u);
  getTaskChannelAttribute(task, {names[1]}, kPulseFirstTicks, ticks, status);
  EXPECT_EQ(ticks, 4u);
}

TEST_F(genericAttributes, ofTimingAndReader) {
  addCounters(kCountEdges, kCounterInput);
  setTaskTimingAttribute<u64>(task, {}, kSamplesPerChannel, 500, status);
  tVector<iAttribute*> timing;
  getTimingAttributePtrList(task, {}, kSamplesPerChannel, timing, status);
  EXPECT_EQ(nKVVIQ200::castToAttribute<u64>(timing[0], status)->getRequestedValue(), 500u);

  tReader* reader = task->getReader(status);
  auto* timeout = nKVVIQ200::castToAttribute<f64>(reader->getAttributePtr(kReadTimeout, status), status);
  setReaderF64Attribute(2.5, task, reader, task->getReaderValueCache(), status);
  EXPECT_EQ(timeout->getRequestedValue(), 2.5);
  timeout->setAndCommit(nKVVIQ200::kStateUser, 4.0, status);
  setReaderF64Attribute(2.5, task, reader, task->getReaderValueCache(), status);  // as far as the cache knows, nothing to do
  EXPECT_EQ(timeout->getRequestedValue(), 4.0);

  struct tBareReader : tReader {
    void read(i32, u64, nKVQYRL100::iScalingStrategy&, u64*, void*, tStatus2&) override {}
    iAttribute* getAttributePtr(u32, tStatus2&) override { return nullptr; }
  } bare;
  tStatus2 missing;
  tReaderValueCache cache;
  setReaderF64Attribute(2.5, task, &bare, cache, missing);
  EXPECT_EQ(missing, -200452);
  EXPECT_EQ(missing.getDescription()->toText(), "43=property 4644");
  EXPECT_FALSE(cache.isKnown);
}
}

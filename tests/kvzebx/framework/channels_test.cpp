#include "channels.h"
#include <gtest/gtest.h>

using namespace nKVHARLEK_1_0;

namespace {
struct tScanChannel {
  explicit tScanChannel(u32 slot) : slot(slot) {}
  ~tScanChannel() {
    EXPECT_FALSE(list && list->find(name));  // gone from the list before it goes
  }
  u32 slot;
  tCIWString name;
  const tChannelList<tScanChannel>* list = nullptr;
};

TEST(tChannelList, keepsTheScanOrder) {
  tStatus2 status;
  tChannelList<tScanChannel> channels;
  for (const auto& [name, slot] : {std::pair{u"a", 2u}, std::pair{u"b", 1u}, std::pair{u"c", 2u}, std::pair{u"d", 1u}})
    channels.add(std::make_unique<tScanChannel>(slot), name, status);
  channels.sort([](const tScanChannel& channel) { return channel.slot; });
  for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(channels.getAll()[i].get(), channels.find(tCIWString(1, u"BDAC"[i])));

  tScanChannel* leaving = channels.find(u"a");
  leaving->name = u"a";
  leaving->list = &channels;
  channels.remove(u"A");
  channels.remove(u"unknown");
  EXPECT_EQ(channels.getAll().size(), 3u);
  {
    auto late = std::make_unique<tScanChannel>(3);
    const nHostTest::tFailAllocations noMemory;
    EXPECT_EQ(channels.add(std::move(late), u"late", status), nullptr);
  }
  EXPECT_EQ(status, kStatusNoMemory);
  EXPECT_EQ(channels.getAll().size(), 3u);
  status.clear();
  EXPECT_TRUE(channels.add(std::make_unique<tScanChannel>(3), u"e", status));
}

TEST(tShared, refusesAnotherValue) {
  tStatus2 status;
  tAttribute<f64> first(kFilterCutoff), second(kFilterCutoff);
  first.setAllValues(1000.0, status);
  second.setAllValues(2000.0, status);
  tShared<f64> cutoff;
  cutoff.take(first, status);
  cutoff.take(first, status);
  EXPECT_EQ(status, 0);
  cutoff.take(second, status);
  EXPECT_EQ(status, kErrorValuesDiffer);
  EXPECT_EQ(status.getDescription()->toText(), "43=property 6147, 83=2000");
}
}

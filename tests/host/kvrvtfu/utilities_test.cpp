#include "kvqyai/utilities.h"

#include <gtest/gtest.h>
#include <cmath>
#include <limits>

namespace {
using namespace nKVQYAI100;
using nKVJOXT100::tStatus2;

TEST(Names, SplitListsWithRanges) {
  const struct {
    const char16_t *text, *names;
  } cases[] = {
      {u"", u""},
      {u" Dev1/ai0 ,, Dev2/ai1 ", u"Dev1/ai0, Dev2/ai1"},
      {u"Dev1/ai0:3", u"Dev1/ai0, Dev1/ai1, Dev1/ai2, Dev1/ai3"},
      {u"Dev1/ai2:Dev1/ai0", u"Dev1/ai2, Dev1/ai1, Dev1/ai0"},
      {u"Dev1/port0/line6:line7, ai9:10", u"Dev1/port0/line6, Dev1/port0/line7, Dev1/ai9, Dev1/ai10"},
  };
  for (const auto& one : cases) {
    tStatus2 status;
    tVector<tCIWString> names{u"old"};
    parseColonSyntaxStringToVectorW(one.text, names, status);
    EXPECT_EQ(toNarrow(cpVectorToStringWc(names, status)), toNarrow(one.names));
    EXPECT_EQ(status, 0);
  }
  for (const char16_t* text : {u"Dev1/ai0:Dev2/ai3", u"Dev1/ai0:ao3", u"Dev1/ai:3", u"Dev1/ai0:", u"Dev1/ai0:4000000000", u"Dev1/ai0:99999999999"}) {
    tStatus2 status;
    tVector<tCIWString> names{u"old"};
    parseColonSyntaxStringToVectorW(text, names, status);
    EXPECT_EQ(status, -200461) << toNarrow(text).c_str();
    EXPECT_EQ(names, tVector<tCIWString>{u"old"});
  }
}

TEST(Names, SplitDeviceAndChannel) {
  const struct {
    const char16_t *name, *device, *channel;
  } cases[] = {{u"Dev1/port0/line3", u"Dev1", u"port0/line3"}, {u"/Dev1/ai0", u"Dev1", u"ai0"}, {u"ai0", u"", u"ai0"}};
  for (const auto& one : cases) {
    tStatus2 status;
    tCIWString device(u"old"), channel;
    parseNameToComponentsW(one.name, device, channel, status);
    EXPECT_EQ(device, one.device);
    EXPECT_EQ(channel, one.channel);
  }
}

TEST(Numbers, ConvertOnlyWhatFits) {
  tStatus2 status;
  u64 result = 1;
  f64_convertToU64(1.8446744073709550e19, &result, status);
  EXPECT_EQ(result, 18446744073709549568u);
  EXPECT_EQ(status, 0);
  for (const f64 value : {-1.0, 0x1p64, std::nan(""), std::numeric_limits<f64>::infinity()}) {
    tStatus2 own;
    f64_convertToU64(value, &result, own);
    EXPECT_EQ(result, 0u);
    EXPECT_EQ(own, -50175);
  }
}

TEST(Tokens, LeadBackToTheirObjects) {
  struct tThing : virtual nKVVUX100::tObject {
  } first, second;
  tStatus2 status;
  const u32 tokens[] = {tTokenManager::addPointer(&first, status), tTokenManager::addPointer(&second, status)};
  EXPECT_NE(tokens[0], 0u);
  EXPECT_EQ(tTokenManager::getPointer(tokens[1], status), &second);
  tTokenManager::deleteToken(tokens[0], status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(tTokenManager::getPointer(tokens[0], status), nullptr);
  EXPECT_EQ(status, -50150);
  EXPECT_EQ(tTokenManager::addPointer(&first, status), 0u);
  status.clear();
  tTokenManager::deleteToken(tokens[1], status);
  tTokenManager::deleteToken(tokens[1], status);
  EXPECT_EQ(status, -50150);
}
}

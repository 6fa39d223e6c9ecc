#include "json.h"
#include <gtest/gtest.h>
#include <cstring>
#include <memory>
#include <string>

using namespace ::nKVHARLEK_1_0;

namespace {
struct tBuffer : tJsonTextBuffer {  // frees its text
  tBuffer() : tJsonTextBuffer{0, 0, &jsonGrowBuffer, nullptr} {}
  ~tBuffer() { jsonGrowBuffer(this, 0); }
};

// Exactly as long as the text, so that the sanitizer sees a read past its end.
std::unique_ptr<char[]> copyExactly(std::string_view text) {
  auto copy = std::make_unique<char[]>(text.size() + 1);
  std::copy(text.begin(), text.end(), copy.get());
  return copy;
}
}

TEST(json, insertsMembersAtEitherEnd) {
  tBuffer buffer;
  char* end = jsonStartObject(buffer);
  ASSERT_TRUE(end);
  EXPECT_EQ(buffer.size, 512u);
  EXPECT_EQ(buffer.text[511], 'J');
  EXPECT_EQ(*jsonAddStringMember(end, "a", "b", nullptr), '}');
  EXPECT_STREQ(buffer.text, R"({"a":"b"})");
  jsonAddIntegerMember(jsonFindContainerEnd(buffer.text), "c", 1, nullptr);
  EXPECT_STREQ(buffer.text, R"({"a":"b","c":1})");
  jsonAddIntegerMember(buffer.text, "d", -2147483647 - 1, nullptr);
  EXPECT_STREQ(buffer.text, R"({"d":-2147483648,"a":"b","c":1})");

  jsonSetText(buffer.text, buffer.size, "[ ]");
  jsonAddStringMember(buffer.text, nullptr, "x\t\"\\\x01\x7F\xC3\xA9", nullptr);
  EXPECT_STREQ(buffer.text, "[\"x\\t\\\"\\\\\\u0001\\u007f\xC3\xA9\" ]");
  EXPECT_EQ(jsonFindContainerEnd(buffer.text), buffer.text + std::strlen(buffer.text) - 1);
}

TEST(json, needsRoomForTheComma) {
  char area[] = "{\"a\":1}.......J";
  const u32 size = sizeof(area) - 1;
  ASSERT_TRUE(jsonSetText(area, size, R"({"a":1})"));  // 6 bytes are free
  EXPECT_EQ(jsonAddIntegerMember(area, "b", 12, nullptr), nullptr);
  EXPECT_STREQ(area, R"({"a":1})");
  EXPECT_TRUE(jsonAddIntegerMember(area, "b", 1, nullptr));
  EXPECT_STREQ(area, R"({"b":1,"a":1})");
  EXPECT_EQ(jsonSetText(area, 4, "{} "), nullptr);
}

TEST(json, growsWhenAMemberNeedsIt) {
  tBuffer buffer;
  const tJsonGrowContext context{&growJsonTextAt, &buffer};
  const std::string value(1500, 'v');
  EXPECT_TRUE(jsonAddStringMember(jsonStartObject(buffer), "key", value.c_str(), &context));
  EXPECT_EQ(std::string(buffer.text), R"({"key":")" + value + R"("})");
  EXPECT_EQ(buffer.size, 2048u);
  EXPECT_FALSE(jsonGrowBuffer(&buffer, 0x80000000));
  EXPECT_TRUE(jsonGrowBuffer(&buffer, 100));
  EXPECT_EQ(buffer.size, 2048u);
}

TEST(json, scansEveryKindOfValue) {
  const struct {
    const char* text;
    tJsonKind kind;
    std::size_t end;
    u64 length;
    bool flag;
  } kCases[] = {{R"("a\"\u00e9" ,)", kJsonString, 11, 9, false},
                {"-12.5e+3,", kJsonNumber, 8, 8, true},
                {"007", kJsonNumber, 3, 3, false},
                {"1.", kJsonNumber, 2, 2, true},
                {"1ex", kJsonNumber, 1, 1, false},
                {"true", kJsonBoolean, 4, 0, true},
                {"false", kJsonBoolean, 5, 0, false},
                {"null", kJsonNull, 4, 0, false},
                {R"({"a" : [1, {"b":[]}] } x)", kJsonObject, 22, 0, false},
                {"[ \t\r\n]", kJsonArray, 6, 0, false}};
  for (const auto& one : kCases) {
    tJsonToken token;
    const auto text = copyExactly(one.text);
    const char* end = jsonScanValue(text.get(), &token);
    ASSERT_TRUE(end) << one.text;
    EXPECT_EQ(end - text.get(), static_cast<std::ptrdiff_t>(one.end)) << one.text;
    EXPECT_EQ(token.kind, one.kind);
    EXPECT_EQ(token.length, one.length);
    EXPECT_EQ(token.isTrue || token.isFractional, one.flag) << one.text;
  }
}

TEST(json, tellsWhereATextIsWrong) {
  const struct {
    std::string text;
    tJsonError error;
    std::ptrdiff_t position;
  } kCases[] = {{R"({"a":[1,2,],"b":2})", kJsonTrailingComma, 10},
                {R"({"a" 1})", kJsonNoColon, 5},
                {R"({"a":1 "b":2})", kJsonNoSeparator, 7},
                {R"({"a":1)", kJsonNoObject, 6},
                {R"({"a":1,)", kJsonNoObject, 7},
                {"{", kJsonNoObject, 1},
                {"[1", kJsonNoArray, 2},
                {"[1 2]", kJsonNoSeparator, 3},
                {"\"a\tb\"", kJsonNoString, 2},
                {"\"abc", kJsonNoString, 4},
                {R"("a\x")", kJsonBadEscape, 2},
                {"\"\\", kJsonBadEscape, 1},
                {"\"\\u12", kJsonBadEscape, 1},
                {"tru", kJsonNoString, 0},
                {"", kJsonNoString, 0},
                {std::string(65, '['), kJsonNoArray, 64},
                {std::string(100000, '['), kJsonNoArray, 64}};
  for (const auto& one : kCases) {
    tJsonToken token;
    const auto text = copyExactly(one.text);
    EXPECT_EQ(jsonScanValue(text.get(), &token), nullptr) << one.text;
    EXPECT_EQ(token.kind, kJsonError);
    EXPECT_EQ(token.error, one.error) << one.text;
    EXPECT_EQ(token.position - text.get(), one.position) << one.text;
  }
  EXPECT_TRUE(jsonFindContainerEnd((std::string(64, '[') + std::string(64, ']')).c_str()));
  EXPECT_EQ(jsonFindContainerEnd("\"a\""), nullptr);
}

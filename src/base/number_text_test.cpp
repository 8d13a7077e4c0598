#include "base/number_text.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "base/clock_and_ids.h"
#include "base/numbers.h"

namespace base {
namespace {

TEST(NumberText, IntegersStopBeforeTheyOverflow) {
  EXPECT_EQ(WideStringToInt(u"-12ab"), -12);
  EXPECT_EQ(WideStringToInt(u"+1"), 0);
  EXPECT_EQ(WideStringToInt(u"2147483639"), 2147483639);
  EXPECT_EQ(WideStringToInt(u"2147483647"), 214748364);
  EXPECT_EQ(ByteStringToInt64("9223372036854775807"), 922337203685477580);
}

TEST(NumberText, ReadsPdfNumbers) {
  const std::pair<const char*, int> integers[] = {
      {"42", 42}, {"-7", -7}, {"+3", 3}, {"", 0}, {"5-3", 5}, {"4294967292", -4}, {"-2147483648", INT_MIN}};
  for (const auto& [text, value] : integers) {
    EXPECT_TRUE(ParseNumber(text).is_integer) << text;
    EXPECT_EQ(ParseNumber(text).integer, value) << text;
  }
  const std::pair<const char*, float> reals[] = {
      {"1.25", 1.25f}, {"-.5", -0.5f}, {"+-3.", 3}, {"--2.0", -2}, {"50000000000", 5e10f}};
  for (const auto& [text, value] : reals) {
    EXPECT_FALSE(ParseNumber(text).is_integer) << text;
    EXPECT_FLOAT_EQ(ParseNumber(text).real, value) << text;
  }
}

TEST(NumberText, WideRealsTellWhereTheyEnd) {
  size_t used = 0;
  EXPECT_FLOAT_EQ(WideStringToFloat(u"-12.5pt", &used), -12.5f);
  EXPECT_EQ(used, 5u);
}

TEST(NumberText, WritesShortRealsWithoutExponent) {
  const std::pair<float, const char*> cases[] = {{1.5f, "1.5"},           {0.1f, "0.1"},
                                                 {-0.25f, "-0.25"},       {100000, "100000"},
                                                 {123456.7f, "123457"},   {12345.67f, "12345.7"},
                                                 {0.000004f, "0.000004"}, {-1e-7f, "0"},
                                                 {1e10f, "10000000000"},  {NAN, "0"},
                                                 {INFINITY, "0"}};
  for (const auto& [value, text] : cases) EXPECT_EQ(FloatToChars(value), text);
}

TEST(NumberText, WritesOtherRadixes) {
  EXPECT_EQ(IntToText(-255, 16), "-ff");
  EXPECT_EQ(IntToText(INT64_MIN, 2).size(), 65u);
  EXPECT_EQ(IntToText(1, 17), "");
  EXPECT_EQ(FormatHex16(0x1A2B), "1A2B");
  EXPECT_EQ(FormatUuidBytes({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}, true),
            "00010203-0405-0607-0809-0A0B0C0D0E0F");
  EXPECT_EQ(HashWideString(u"Ab", true), 97u * 1313 + 98);
}

TEST(Numbers, ConversionsToIntSaturate) {
  struct Case {
    double value;
    int truncated, rounded, floor, ceiling;
  };
  const Case cases[] = {{2.5, 2, 3, 2, 3},
                        {-2.5, -2, -3, -3, -2},
                        {NAN, 0, 0, 0, 0},
                        {1e30, INT_MAX, INT_MAX, INT_MAX, INT_MAX},
                        {-INFINITY, INT_MIN, INT_MIN, INT_MIN, INT_MIN}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.value);
    EXPECT_EQ(ToIntClamped(c.value), c.truncated);
    EXPECT_EQ(RoundToInt(c.value), c.rounded);
    EXPECT_EQ(FloorToInt(c.value), c.floor);
    EXPECT_EQ(CeilToInt(c.value), c.ceiling);
  }
}

TEST(Numbers, OverflowSticks) {
  EXPECT_EQ((CheckedInt32(0x3FFFFFFF) * 2 + 1).Value(), INT_MAX);
  EXPECT_FALSE((CheckedInt32(0x40000000) * 4 * 0).IsValid());
  EXPECT_FALSE((Checked<size_t>(1) * -1).IsValid());
}

}  // namespace
}  // namespace base

/*
 * Checks number texts from the bottom up: first how a number is found in a word, then its common
 * form and the conversion of percentages, then the aggregates built on these. Tables of cases
 * cover the rules for signs, separators and percent signs. A last test compares addition and
 * comparison of long numbers with integer arithmetic.
 */
#include "editors/table/texts/aggregates.h"

#include <gtest/gtest.h>

#include <random>

#include "editors/table/texts/decimal_text.h"
#include "editors/table/texts/number_text.h"

namespace editors {
namespace {

// Only the word itself tells here what a comma or point means: "1,234" is read as 1234, but
// "45,50" and "0,125" as decimals. If both signs occur, as in "1.234,567", the last one is the
// decimal sign.
TEST(TableNumbers, AreFoundInWhatPeopleWrite) {
  struct Case {
    const char16_t* word;
    const char* number;  // null for none
  };
  const Case cases[] = {
      {u"1,234.50", "1234.50"},
      {u"3.5kg", "3.5"},
      {u"12%34", "12%"},
      {u"1.2.3", "1.2"},
      {u"-.5", "-.5"},
      {u"+7", "+7"},
      {u"0", "0"},
      {u"5-3", "5"},
      {u"1.,5", "1."},
      {u",-5", nullptr},
      {u"-", nullptr},
      {u"%", nullptr},
      {u"45,50", "45.50"},
      {u"-1.234.567,5%", "-1234567.5%"},
      {u"0,125", "0.125"},
      {u"1,234", "1234"},
      {u"1.234,567", "1234.567"},
      {u"3,5.", "3.5"},
      {u"7,-", "7"},
      {u"1,2,3", "123"},
      {u".5", nullptr},
      {u"$5", nullptr},
      {u"Total:", nullptr},
      {u"\uFF15", nullptr},
  };
  for (const Case& c : cases) {
    const std::optional<std::string> number = FindNumber(c.word);
    EXPECT_EQ(number.value_or("none"), c.number ? c.number : "none");
  }
}

// The common form has no plus, no needless zeros and no negative zero, but keeps a percent sign.
// Code may therefore compare values as text, as `SumNumbers` does with "0".
TEST(TableNumbers, HaveOneFormAndBecomePercentages) {
  const std::pair<const char*, const char*> forms[] = {{"+007.500", "7.5"}, {"-0.0", "0"},     {"-0%", "0%"},
                                                       {"-.5", "-0.5"},     {"0.50%", "0.5%"}, {"1.", "1"},
                                                       {"-00012", "-12"}};
  for (const auto& [text, form] : forms) EXPECT_EQ(NormalizeNumber(text), form);
  const std::pair<const char*, const char*> percentages[] = {
      {"50%", "0.5"}, {"150%", "1.5"}, {"0.5%", "0.005"}, {"-20%", "-0.2"}, {"0%", "0"}, {"12.5%", "0.125"}};
  for (const auto& [percentage, decimal] : percentages) EXPECT_EQ(PercentToDecimal(percentage), decimal);
  // The last case has no zero before the point. `SumNumbers` and `AverageNumbers` normalize such a
  // percentage before they return it.
  const std::pair<const char*, const char*> decimals[] = {{"0.25", "25%"},        {"2", "200%"},
                                                          {"0.12345", "12.345%"}, {"0", "0%"},
                                                          {"-0.2", "-20%"},       {"0.005", ".5%"}};
  for (const auto& [decimal, percentage] : decimals) EXPECT_EQ(DecimalToPercent(decimal), percentage);
}

TEST(TableAggregates, ComputeWhatAPersonExpects) {
  struct Case {
    NumberTexts numbers;
    int cells;
    const char *sum, *average, *largest, *smallest;
  };
  // In the case of "20%", "1" and "-1", the sum 0.2 is shown as a percentage and so is its third,
  // while the largest number stays "1" because plain numbers take part. Without a cell, "7" still
  // has a sum but no average.
  const Case cases[] = {
      {{"1.5", "2.25", "-0.75"}, 3, "3", "1", "2.25", "-0.75"},
      {{"0.1", "0.2"}, 2, "0.3", "0.15", "0.2", "0.1"},
      {{"10%", "20%"}, 2, "30%", "15%", "20%", "10%"},
      {{"50%", "-50%"}, 2, "0%", "0%", "50%", "-50%"},
      {{"20%", "3"}, 2, "3.2", "1.6", "3", "0.2"},
      {{"20%", "1", "-1"}, 3, "20%", "6.66667%", "1", "-1"},
      {{"5", "-5"}, 2, "0", "0", "5", "-5"},
      {{"0", "10"}, 2, "10", "5", "10", "0"},
      {{"0", "0"}, 2, "0", "0", "0", "0"},
      {{"2", "3", "5"}, 3, "10", "3.333333", "5", "2"},
      {{"1", "0.5", "0.5"}, 3, "2", "0.666667", "1", "0.5"},
      {{"3", "4", "5"}, 2, "12", "6", "5", "3"},  // two numbers in one cell
      {{"-3", "-12.5"}, 2, "-15.5", "-7.75", "-3", "-12.5"},
      {{"50%", "0.3"}, 2, "0.8", "0.4", "0.5", "0.3"},
      {{"7"}, 0, "7", "", "7", "7"},
      {{}, 0, "", "", "", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.sum);
    EXPECT_EQ(SumNumbers(c.numbers), c.sum);
    EXPECT_EQ(AverageNumbers(c.numbers, c.cells), c.average);
    EXPECT_EQ(MaxNumber(c.numbers), c.largest);
    EXPECT_EQ(MinNumber(c.numbers), c.smallest);
  }
}

// Against 128-bit integers: hundredths of numbers with up to 30 digits.
TEST(TableAggregates, AddAndCompareExactly) {
  std::mt19937_64 random(7);
  const auto text_of = [](__int128 hundredths) {
    std::string digits;
    // At least three digits are made, so that one is left before the point: 5 becomes "005" and
    // then "0.05". The minus is taken off first, since the remainder of a negative number would be
    // negative.
    for (__int128 rest = hundredths < 0 ? -hundredths : hundredths; rest || digits.size() < 3; rest /= 10)
      digits.insert(digits.begin(), static_cast<char>('0' + static_cast<int>(rest % 10)));
    digits.insert(digits.size() - 2, ".");
    return NormalizeNumber((hundredths < 0 ? "-" : "") + digits);
  };
  const auto pick = [&] {
    // The factors have at most 63 and 64 bits, so the product fits into a signed 128-bit integer.
    // The shift by 40 to 119 bits gives numbers of very different lengths and leaves room for the
    // sum of two.
    const auto value =
        static_cast<__int128>(random() >> 1) * static_cast<__int128>(random() >> (random() % 64));
    return (value >> (40 + random() % 80)) * (random() % 2 ? 1 : -1);
  };
  for (int i = 0; i < 2000; ++i) {
    const __int128 a = pick(), b = pick();
    ASSERT_EQ(AddNumbers(text_of(a), text_of(b)), text_of(a + b));
    // The result must be exactly -1, 0 or 1, because `FindExtreme` compares it with its `sign`.
    ASSERT_EQ(CompareNumbers(text_of(a), text_of(b)), a < b ? -1 : a > b ? 1 : 0);
  }
}

}  // namespace
}  // namespace editors

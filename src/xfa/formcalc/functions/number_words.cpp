// Writes amounts in words, for the function WordNum.

#include <string>

#include "xfa/formcalc/functions/groups.h"

namespace {

// Splits an amount into whole units and cents and spells each by recursion over the scales.
// NumberToWords checks the range, rounds to text and reads both parts from its digits; Words then
// turns each into English, taking numbers below twenty straight from this table, whose index is
// the number itself.
constexpr std::u16string_view kOnes[] = {u"Zero",    u"One",     u"Two",       u"Three",    u"Four",
                                         u"Five",    u"Six",     u"Seven",     u"Eight",    u"Nine",
                                         u"Ten",     u"Eleven",  u"Twelve",    u"Thirteen", u"Fourteen",
                                         u"Fifteen", u"Sixteen", u"Seventeen", u"Eighteen", u"Nineteen"};
// Indexed by the tens digit; the first two stay empty because kOnes covers everything below
// twenty.
constexpr std::u16string_view kTens[] = {u"",      u"",      u"Twenty",  u"Thirty", u"Forty",
                                         u"Fifty", u"Sixty", u"Seventy", u"Eighty", u"Ninety"};

struct Scale {
  int64_t value;
  std::u16string_view name;
};
// Must run from large to small, as Words takes off one scale after the other.
constexpr Scale kScales[] = {{1'000'000'000'000, u"Trillion"},
                             {1'000'000'000, u"Billion"},
                             {1'000'000, u"Million"},
                             {1000, u"Thousand"},
                             {100, u"Hundred"}};

void AppendWord(std::u16string& words, std::u16string_view word) {
  if (!words.empty()) words += u' ';
  words += word;
}

std::u16string Words(int64_t number) {
  if (number < 20) return std::u16string(kOnes[number]);
  std::u16string words;
  for (const Scale& scale : kScales) {
    if (number < scale.value) continue;
    // The count may itself need scales: 922337 trillions are spelled with "Thousand" before
    // "Trillion".
    AppendWord(words, Words(number / scale.value));
    AppendWord(words, scale.name);
    number %= scale.value;
  }
  // Keeps 100 from ending in "Zero".
  if (number == 0) return words;
  if (number < 20) {
    AppendWord(words, kOnes[number]);
    return words;
  }
  AppendWord(words, kTens[number / 10]);
  if (number % 10) {
    words += u'-';
    words += static_cast<char16_t>(kOnes[number % 10][0] - 'A' + 'a');
    words += kOnes[number % 10].substr(1);
  }
  return words;
}

}  // namespace

CJXQ_WideString xfa::NumberToWords(double number, int format) {
  constexpr double kMost = 922337217429372928;
  // NaN fails this test as well.
  if (!(number >= 0 && number <= kMost)) return u"*";
  // Rounding comes before the split, so whole and cents stem from the same rounded amount. The
  // code below needs a point and two digits after it.
  const CJXQ_WideString digits = RoundToText(number, 2);
  const size_t point = digits.find(u'.');
  int64_t whole = 0;
  for (const char16_t c : digits.substr(0, point)) whole = whole * 10 + (c - '0');
  const int cents = (digits[point + 1] - '0') * 10 + (digits[point + 2] - '0');
  switch (format) {
    case 0:
      return Words(whole);
    case 1:
      return Words(whole) + u" Dollars";
    case 2:
      return Words(whole) + u" Dollars And " + Words(cents) + u" Cents";
    default:
      return {};
  }
}

/*
 * Writes integers as circled numbers, Chinese numerals and letters. FormatChineseNumber cuts a
 * number into groups of four digits and lets FormatChineseGroup write each of them; the other
 * functions stand alone.
 */
#include "editors/page_elements/number_styles.h"

#include <algorithm>
#include <string_view>

namespace editors {
namespace {

constexpr std::u16string_view kDigits[] = {u"零壹贰叁肆伍陆柒捌玖", u"零一二三四五六七八九"};
constexpr std::u16string_view kPlaces[][4] = {{u"", u"拾", u"佰", u"仟"}, {u"", u"十", u"百", u"千"}};

}  // namespace

std::u16string GetCircledNumber(int number) {
  if (number < 1 || number > 50) return {};
  // Unicode keeps these in three runs, for 1 to 20, 21 to 35 and 36 to 50. Each base is lowered by
  // the first number of its run, so 21 gives 0x3251.
  const int first = number <= 20 ? 0x2460 - 1 : number <= 35 ? 0x3251 - 21 : 0x32B1 - 36;
  return {static_cast<char16_t>(first + number)};
}

std::u16string FormatChineseGroup(int number, ChineseDigits digits) {
  const auto variant = static_cast<size_t>(digits);
  std::u16string text;
  // Starts as true so that zeros at the end write nothing. A run of zeros further up writes one 零:
  // 1005 becomes 一千零五.
  bool was_zero = true;
  for (int place = 0; place < 4 && number > 0; ++place, number /= 10) {
    const int digit = number % 10;
    if (digit != 0) {
      text = std::u16string(1, kDigits[variant][digit]) + std::u16string(kPlaces[variant][place]) + text;
    } else if (!was_zero) {
      text = u"零" + text;
    }
    was_zero = digit == 0;
  }
  return text;
}

std::u16string FormatChineseNumber(int number, ChineseDigits digits) {
  constexpr std::u16string_view kGroups[] = {u"", u"万", u"亿"};
  constexpr int kGroupSize = 10000, kFourDigits = 1000;
  if (number <= 0) return u"零";
  std::u16string text;
  int below = 0;
  for (const std::u16string_view unit : kGroups) {
    if (number == 0) break;
    const int group = number % kGroupSize;
    // A lower group with fewer than four digits needs a 零 before it: 10005 splits into 1 and 5 and
    // becomes 壹万零伍.
    if (below > 0 && below < kFourDigits) text = u"零" + text;
    if (group != 0) text = FormatChineseGroup(group, digits) + std::u16string(unit) + text;
    below = group;
    number /= kGroupSize;
  }
  return text;
}

std::u16string FormatLetters(int number, bool lower_case) {
  std::u16string text;
  // There is no letter for zero, hence the - 1: 52 gives z, then 51 / 26 = 1 gives a. The letters
  // come last first.
  for (; number > 0; number = (number - 1) / 26)
    text += static_cast<char16_t>((lower_case ? u'a' : u'A') + (number - 1) % 26);
  std::ranges::reverse(text);
  return text;
}

}  // namespace editors

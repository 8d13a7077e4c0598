/*
 * Finds amounts in text and turns them into plain decimal numbers. FindAmounts tries to read each
 * line as a single amount, and falls back to its separate words if that fails. The amounts keep
 * their commas and points, because one alone may be ambiguous: FindDecimalSign weighs them
 * together, and FindNumber takes such a sign to settle what "1.234" means. The remaining functions
 * work on numbers that already have a plain point, and leave the arithmetic to MovePoint.
 */
#include "editors/table/texts/number_text.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "editors/table/texts/decimal_text.h"
#include "pdf/edit/text/text_breaks.h"

namespace editors {
namespace {

constexpr std::u16string_view kDigits = u"0123456789", kNumberSigns = u"0123456789.,";
constexpr size_t kThousands = 3;  // digits in each group

size_t CountDigits(std::u16string_view text) {
  return std::min(text.find_first_not_of(kDigits), text.size());
}

bool IsMinus(char16_t c) {
  constexpr char16_t kMinus = u'\u2212', kSoftHyphen = u'\u00AD';
  return c == kMinus || c == kSoftHyphen || GetCharClass(c) == base::CharClass::Dash;
}

// Returns the length of "€", "US$", "EUR" or "Fr." at the start of a text; 0 if no money sign is there.
size_t MeasureMoneySign(std::u16string_view text) {
  constexpr std::u16string_view kNames[] = {
      u"EUR", u"Euro", u"EURO", u"euro", u"euros", u"USD", u"CAD", u"AUD", u"GBP", u"CHF", u"Fr",  u"SEK",
      u"NOK", u"DKK",  u"kr",   u"PLN",  u"CZK",   u"JPY", u"CNY", u"INR", u"Rs",  u"BRL", u"MXN", u"ZAR"};
  // The letters at the start are taken as one run, so a name must match it whole and in this
  // spelling: "EURx" is no money sign.
  const auto end = std::ranges::find_if_not(text, base::IsAsciiLetter);
  const size_t letters = static_cast<size_t>(end - text.begin());
  // Letters right before a currency symbol belong to it, whichever they are: "US$" gives 2 + 1.
  if (end != text.end() && GetCharClass(*end) == base::CharClass::CurrencySymbol) return letters + 1;
  if (std::ranges::find(kNames, text.substr(0, letters)) == std::end(kNames)) return 0;
  // Adds 1 for the point of an abbreviation such as "Fr.".
  return letters + text.substr(letters).starts_with(u'.');
}

// Returns the length of the dashes that stand for no cents behind an amount: "20,–", "20.--", "20:-", "20/-".
size_t MeasureNoCents(std::u16string_view text) {
  // The separator has to come first. An empty text gives npos here, so the step past the first
  // character below is never taken on it.
  if (text.find_first_of(u".,:/") != 0) return 0;
  const auto end = std::find_if_not(text.begin() + 1, text.end(), IsMinus);
  // A separator without a dash behind it is ordinary punctuation and counts as 0.
  return end - text.begin() > 1 ? static_cast<size_t>(end - text.begin()) : 0;
}

// "1 200,50" is one number: no more than three digits, and then three in each group.
bool GoesOnWithThousands(std::u16string_view number, std::u16string_view next) {
  if (number.starts_with(u'+') || number.starts_with(u'-')) number.remove_prefix(1);
  // The next word needs exactly three digits at its start, but may go on with a fraction: "1" and
  // "200,50" join, "1" and "2000" do not.
  return !number.empty() && number.size() <= kThousands && CountDigits(number) == number.size() &&
         CountDigits(next) == kThousands;
}

// Writes amounts among other words as FindNumber reads them: "−$1'200" becomes "-1200".
std::u16string WithPlainSigns(std::u16string_view text) {
  std::u16string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    const bool is_behind_digit = i > 0 && base::IsAsciiDigit(text[i - 1]);
    // An apostrophe is dropped only between a digit and exactly three more. In "5'10" it stays.
    if ((c == u'\'' || c == u'\u2019') && is_behind_digit && CountDigits(text.substr(i + 1)) == kThousands)
      continue;
    // A symbol right behind a digit is kept, as in "500€". FindNumber stops reading there.
    if (GetCharClass(c) == base::CharClass::CurrencySymbol && !is_behind_digit) {
      // An amount begins here: "2 $500" is not 2500.
      if (!plain.ends_with(u'-')) plain += u'\n';
      continue;
    }
    plain += IsMinus(c) ? u'-' : c;
  }
  return plain;
}

// Blanks between thousands part no words, but the ends of lines do.
std::vector<std::u16string> SplitWords(std::u16string_view text) {
  const auto is_space = [](char16_t c) { return IsSpaceChar(c); };
  std::vector<std::u16string> words;
  // Holds the latest piece, not the joined word, so that a number can go on for several groups: "1
  // 200 300" becomes "1200300", as "200" is again a full group. After "200,50" nothing is joined,
  // for it is no plain group.
  std::u16string_view last;
  for (auto begin = text.begin();;) {
    const auto gap = begin;
    begin = std::find_if_not(begin, text.end(), is_space);
    if (begin == text.end()) return words;
    if (std::any_of(gap, begin, pdf::IsBreakUnit)) last = {};
    const auto end = std::find_if(begin, text.end(), is_space);
    const std::u16string_view word(begin, end);
    if (GoesOnWithThousands(last, word)) {
      // There is a word to extend, because `last` is empty until one has been added.
      words.back() += word;
    } else {
      words.emplace_back(word);
    }
    last = word;
    begin = end;
  }
}

// Reads a line that is one amount and nothing else. Its money and its sign may stand anywhere around the
// number, and brackets are a minus, too: "-$500", "- 500 €", "500.00-", "($ 500)".
std::optional<Amount> ReadAmount(std::u16string_view line) {
  const size_t first = line.find_first_of(kDigits);
  if (first == line.npos) return {};
  const size_t end = line.find_last_of(kDigits) + 1;
  // Everything from the first digit to the last must read as one word of digits, points and
  // commas. "12-15" fails by its dash, and "25 (2)" by being two words.
  const std::vector<std::u16string> numbers = SplitWords(WithPlainSigns(line.substr(first, end - first)));
  if (numbers.size() != 1 || numbers[0].find_first_not_of(kNumberSigns) != line.npos) return {};

  const size_t no_cents = MeasureNoCents(line.substr(end));
  const bool has_tenths_of_cents = numbers[0].size() == 5 && numbers[0][1] == u'.';  // fuel costs "$3.459"
  Amount amount{.number = {}, .is_money = no_cents > 0};
  std::u16string around(line.substr(0, first)), signs;
  (around += u'0') += line.substr(end + no_cents);
  for (std::u16string_view rest = around; !rest.empty();) {  // "- (EUR 0 %)" becomes "- ( 0 %)"
    const size_t money = MeasureMoneySign(rest);
    if (money == 0) signs += IsMinus(rest[0]) ? u'-' : IsSpaceChar(rest[0]) ? u' ' : rest[0];
    // "3.459" reads either way, and among amounts without money FindDecimalSign chooses the point.
    // Marked as money, it would become 3459.
    amount.is_money |= money > 0 && !(has_tenths_of_cents && base::Contains(u"$£", rest.substr(0, 1)));
    rest.remove_prefix(std::max<size_t>(money, 1));
  }
  // The 0 put between the two sides marks where the number stood. It is the only digit here, since
  // both sides lie outside the first and the last digit of the line.
  const size_t number = signs.find(u'0');  // in "500 (EUR)" the brackets say nothing about it
  const bool is_opened = signs.find(u'(') < number, is_closed = signs.find(u')', number) != signs.npos;
  // What is left of any other word rejects the line. An opening bracket before the number needs a
  // closing one behind it, and the other way round.
  if (signs.find_first_not_of(u" 0+-()%*") != signs.npos || is_opened != is_closed) return {};

  // "2-" is a little worse than 2.
  const bool is_school_mark = signs == u"0-" && numbers[0].size() == 1 && !amount.is_money;
  if ((is_opened || base::Contains(signs, u"-")) && !is_school_mark) amount.number = u'-';
  amount.number += numbers[0];
  // A percent sign is kept if no blank comes before it: "12%" stays a percentage, while "12 %"
  // becomes 12.
  if (base::Contains(signs, u"%") && !base::Contains(signs, u" %")) amount.number += u'%';
  return amount;
}

std::u16string_view WithoutSignAndUnit(std::u16string_view word) {
  word.remove_prefix(word.starts_with(u'+') || word.starts_with(u'-'));
  // Cuts at the first character that is no number sign: "-1.200,50€" leaves "1.200,50".
  word = word.substr(0, word.find_first_not_of(kNumberSigns));
  return word.substr(0, word.find_last_not_of(u".,") + 1);  // a sentence may end behind it
}

// Tells whether a number makes sense with this sign before its fraction, and the other one between thousands.
// Indian groups have two digits, but the last.
bool MayBeDecimalSign(char16_t sign, std::u16string_view number) {
  const char16_t thousands_sign = sign == u',' ? u'.' : u',';
  const size_t fraction = std::min(number.find(sign), number.size());
  // Behind the fraction's sign only digits may follow, so the point cannot be the decimal sign of
  // "1.234.567".
  if (number.find_first_not_of(kDigits, fraction + 1) != number.npos) return false;
  std::u16string_view whole = number.substr(0, fraction);
  size_t group = whole.find(thousands_sign);
  if (group == whole.npos) return true;
  // The first group has one to three digits and no leading zero. That is why "0.375" can only be a
  // fraction.
  if (group == 0 || group > kThousands || whole[0] == u'0') return false;
  // Groups in the middle have two or three digits, and the last one exactly three: "12,34,567"
  // passes, "12,34" does not.
  while (group != whole.npos) {
    whole.remove_prefix(group + 1);
    group = whole.find(thousands_sign);
    if (group != whole.npos && group != 2 && group != kThousands) return false;
  }
  return whole.size() == kThousands;
}

}  // namespace

std::vector<Amount> FindAmounts(std::u16string_view text) {
  std::vector<Amount> amounts, remarks;
  // Set once a line with words or with an amount outside brackets has been seen. An amount in
  // brackets is put aside as a remark only after that.
  bool is_below_others = false;
  while (!text.empty()) {
    const std::u16string_view line = text.substr(0, text.find_first_of(u"\r\n"));
    // Takes one break character along. The empty line between "\r" and "\n" adds neither an amount
    // nor a word.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (std::optional<Amount> amount = ReadAmount(line)) {
      const bool is_in_brackets = line.find(u'(') < line.find_first_of(kDigits);
      (is_in_brackets && is_below_others ? remarks : amounts).push_back(std::move(*amount));
      is_below_others |= !is_in_brackets;
      continue;
    }
    std::vector<std::u16string> words = SplitWords(WithPlainSigns(line));
    is_below_others |= !words.empty();
    for (std::u16string& word : words) {
      // The result only tells whether a number is there. The word is stored with its own
      // separators, which FindDecimalSign needs.
      if (FindNumber(word)) amounts.push_back({.number = std::move(word)});
    }
  }
  // More amounts are a column of an account, in which brackets are a minus.
  if (amounts.size() > 1 || remarks.size() > 1) std::ranges::move(remarks, std::back_inserter(amounts));
  return amounts;
}

char16_t FindDecimalSign(std::span<const Amount> amounts) {
  // An amount is evidence for a sign if it makes sense with that one and not with the other.
  // Evidence for the comma is looked for first.
  const auto must_be = [&](char16_t sign, char16_t other) {
    return std::ranges::any_of(amounts, [&](const Amount& amount) {
      const std::u16string_view number = WithoutSignAndUnit(amount.number);
      return MayBeDecimalSign(sign, number) && !MayBeDecimalSign(other, number);
    });
  };
  if (must_be(u',', u'.')) return u',';
  if (must_be(u'.', u',') || std::ranges::none_of(amounts, &Amount::is_money)) return u'.';
  const auto has_point = [](const Amount& amount) { return base::Contains(amount.number, u"."); };
  // Here each amount can be read both ways, and some are money. Their signs therefore part
  // thousands: if there is a point, the comma must be the decimal sign, so "€1.234" is 1234.
  return std::ranges::any_of(amounts, has_point) ? u',' : u'.';
}

std::optional<std::string> FindNumber(std::u16string_view word, char16_t usual_decimal_sign) {
  const std::u16string_view digits = WithoutSignAndUnit(word);
  char16_t decimal_sign = u'.';
  // The last sign that fits wins, so the usual one decides if both do. "45,50" fits the comma
  // alone, whatever is usual. If none fits, the point remains, and "1.2.3" is read as far as
  // "1.2".
  for (const char16_t sign : {u'.', u',', usual_decimal_sign}) {
    if (MayBeDecimalSign(sign, digits)) decimal_sign = sign;
  }
  const char16_t thousands_sign = decimal_sign == u',' ? u'.' : u',';
  std::string number;
  bool has_point = false;
  for (size_t i = 0; i < word.size(); ++i) {
    const char16_t c = word[i];
    // Thousands signs are skipped only before the fraction. Behind the point, one ends the number.
    if (c == thousands_sign && !has_point) continue;
    const bool is_sign = i == 0 && (c == u'+' || c == u'-');
    const bool is_point = i > 0 && c == decimal_sign && !has_point;
    if (!is_sign && !is_point && !base::IsAsciiDigit(c) && c != u'%') break;
    number += is_point ? '.' : static_cast<char>(c);
    has_point = has_point || is_point;
    if (c == u'%') break;
  }
  // A lone sign or "%" is no number.
  if (std::ranges::none_of(number, base::IsAsciiDigit)) return {};
  return number;
}

std::string NormalizeNumber(std::string_view number) {
  if (number.size() < 2) return std::string(number);
  const bool is_percentage = number.ends_with('%');
  if (is_percentage) number.remove_suffix(1);
  // Moving the point by no places just splits and joins the number again: "+007.50%" becomes
  // "7.5%".
  return MovePoint(number, 0) + (is_percentage ? "%" : "");
}

std::optional<std::string> PercentToDecimal(std::string_view number) {
  if (!number.ends_with('%')) return {};
  return MovePoint(number.substr(0, number.size() - 1), -2);
}

std::string DecimalToPercent(std::string_view number) {
  std::string percentage = MovePoint(number, 2);
  // `start` is 1 behind a minus, so "-0.5" becomes "-.5". A plain "0" has no point and stays "0%".
  if (const size_t start = percentage.starts_with('-'); percentage.substr(start, 2) == "0.")
    percentage.erase(start, 1);
  return percentage + '%';
}

}  // namespace editors

/*
 * Recognizes short texts by word lists and by the characters they are made of, and reads numbers
 * from them. The word questions compare a text with each entry of a list, mostly through a
 * WordTest that the caller picks, so one list serves for containing, starting or ending. The
 * number questions strip a wrapper or dashes where these are allowed and then require every
 * remaining character to be of the right set. ParseNumberText goes further and gives a value,
 * either from digits of any script or from a Chinese numeral. The functions keep no state and do
 * not change their input.
 */
#include "layout/framework/characters/keywords.h"

#include "base/number_text.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/numerals.h"

namespace layout {
namespace {

bool MatchesAny(WordList words, std::u16string_view text, WordTest test) {
  // A null `test` matches nothing. Only MatchesFieldLabelWord puts a default in its place before
  // it comes here.
  return test && std::ranges::any_of(words, [&](std::u16string_view word) { return test(text, word); });
}

bool ContainsWord(std::u16string_view text, std::u16string_view word) { return text.find(word) != text.npos; }

// `text` must not be empty, as substr throws for a start beyond the end. Both callers make sure of
// three characters.
std::u16string_view InnerText(std::u16string_view text) { return text.substr(1, text.size() - 2); }

std::u16string_view WithoutNumberWrapper(std::u16string_view text) {
  constexpr std::u16string_view kWrappers[] = {u"()",   u"[]",   u"（）", u"［］",
                                               u"第页", u"第章", u"第节", u"第篇"};
  // Three characters leave at least one inside, so "()" stays whole and later fails on its
  // brackets. Only one wrapper comes off.
  const bool is_wrapped = text.size() >= 3 && std::ranges::any_of(kWrappers, [text](auto wrapper) {
                            return text.front() == wrapper[0] && text.back() == wrapper[1];
                          });
  return is_wrapped ? InnerText(text) : text;
}

// "3", "A.3", "B12", "IV." or "A:"
bool BeginsWithCaptionNumber(std::u16string_view text) {
  const char16_t first = CharAt(text, 0), second = CharAt(text, 1);
  if (IsDigitOfAnyWidth(first)) return true;
  // Covers "b12" as well as "a.3" and "a-3": if the second character is a dot or hyphen, the digit
  // is looked for in the third. An "s" is allowed here, since a digit follows.
  if (base::InRange(first, 'a', 'z') && IsDigitOfAnyWidth(IsOneOf(second, U".-") ? CharAt(text, 2) : second))
    return true;
  const bool is_plural = first == 's';  // "Tables:"
  if (base::InRange(first, 'a', 'z') && !is_plural && IsOneOf(second, U".:)")) return true;
  // Roman numerals, which must reach the end or a punctuation mark. "iv:" stops at 2 on the colon
  // and passes; the "cloths" of "tablecloths" stops at 2 on "o" and fails; the "ping" of "mapping"
  // stops at 0.
  const size_t end = text.find_first_not_of(u"ivxlcdm");
  // An empty text also gives npos, which is not 0, so it needs its own test; otherwise the bare
  // word "table" would pass.
  return end != 0 && !text.empty() && (end == text.npos || IsOneOf(text[end], U".:)-–—"));
}

// The digits of a script follow each other.
int ValueOfDigit(char32_t c) {
  // Counts the digits directly before `c`, which must be a digit itself. For "3" these are "2",
  // "1" and "0", then "/" ends the count at 3. The limit of 9 keeps the result to one digit.
  int value = 0;
  while (value < 9 && IsUnicodeDigit(c - value - 1)) ++value;
  return value;
}

}  // namespace

bool WideStringStartsWith(std::u16string_view text, std::u16string_view word) {
  return text.starts_with(word);
}

bool WideStringStartsOrEndsWithLower(std::u16string_view text, std::u16string_view word) {
  // Only the copy of the text is put in lower case, so a word with a capital would not match it.
  CJXQ_WideString lower(text);
  lower.MakeLower();
  return lower.starts_with(word) || lower.ends_with(word);
}

// ---- Words

bool IsContentsHeadingText(std::u16string_view text) {
  constexpr size_t kLongest = 4;
  return text.size() <= kLongest && (text.ends_with(u"目次") || text.ends_with(u"目录"));
}

bool IsNumberedCaption(std::u16string_view text) {
  // Forms with and without a dot are both needed: "fig" leaves ".3" of "fig.3", which does not
  // begin as a number, while "fig." leaves "3". The order is free, since each word is tried until
  // one fits.
  constexpr std::u16string_view kWords[] = {
      u"figure",     u"figura",  u"figuur",    u"figur",   u"fig.",    u"fig",      u"abbildung",
      u"abb.",       u"abb",     u"bild",      u"rysunek", u"rys.",    u"obrázek",  u"obr.",
      u"afbeelding", u"kuva",    u"Şekil",     u"table",   u"tabelle", u"tableau",  u"tabla",
      u"tabela",     u"tabella", u"tabell",    u"tabel",   u"tabulka", u"taulukko", u"tablo",
      u"tab.",       u"tab",     u"scheme",    u"map",     u"box",     u"plate",    u"diagram",
      u"chart",      u"exhibit", u"algorithm", u"listing", u"Рисунок", u"Рис.",     u"Таблица",
      u"Табл.",      u"图",      u"圖",        u"図",      u"表",      u"그림",     u"표"};
  return std::ranges::any_of(kWords, [text](std::u16string_view word) {
    return text.starts_with(word) && BeginsWithCaptionNumber(text.substr(word.size()));
  });
}

bool MatchesFieldLabelWord(std::u16string_view text, Edition edition, WordTest test) {
  static constexpr std::u16string_view kWords[] = {
      u"主编", u"主任", u"主办", u"顾问", u"版本", u"版次", u"地址", u"电话", u"网址",     u"书号",
      u"编委", u"编辑", u"委员", u"印张", u"印刷", u"邮箱", u"传真", u"班级", u"姓名",     u"专业",
      u"学号", u"密级", u"年级", u"题目", u"组长", u"成果", u"Tel",  u"Fax",  u"工作人员", u"类别代码"};
  // Of forms about a person.
  static constexpr std::u16string_view kFullOnlyWords[] = {u"学历", u"籍贯", u"民族", u"住址", u"政治面貌"};
  if (!test) test = ContainsWord;
  return MatchesAny(kWords, text, test) ||
         (edition == Edition::Full && MatchesAny(kFullOnlyWords, text, test));
}

bool MatchesTableWord(std::u16string_view text, WordTest test) {
  static constexpr std::u16string_view kWords[] = {u"表", u"table"};
  return MatchesAny(kWords, text, test);
}

bool MatchesContinuedMark(std::u16string_view text, WordTest test) {
  static constexpr std::u16string_view kMarks[] = {u"(续)", u"（续）"};
  return MatchesAny(kMarks, text, test);
}

bool IsSerialNumberHeader(std::u16string_view text) {
  CJXQ_WideString upper(text);
  // Upper case makes "No", "no" and "NO" equal. The whole text is compared, so "No." is refused.
  upper.MakeUpper();
  return upper == u"序号" || upper == u"NO";
}

bool ContainsCausalPair(std::u16string_view a, std::u16string_view b) {
  constexpr std::u16string_view kBecause = u"因为", kTherefore = u"所以";
  return (ContainsWord(a, kBecause) && ContainsWord(b, kTherefore)) ||
         (ContainsWord(a, kTherefore) && ContainsWord(b, kBecause));
}

bool BothSingleColons(std::u16string_view a, std::u16string_view b) {
  return a.size() == 1 && b.size() == 1 && IsBasicColonChar(a[0]) && IsBasicColonChar(b[0]);
}

// ---- Numbers

bool IsAllDigitsText(std::u16string_view text) { return AllCharsMatch(text, IsUnicodeDigit); }

bool IsNumberingToken(std::u16string_view text) {
  constexpr int kMaxDashes = 2;
  const std::u16string_view number = WithoutNumberWrapper(text);
  // A dash must stand between numbers, so "1-" and "-1" fail, and so does "(-1)" once its brackets
  // are off.
  if (number.empty() || IsDashOrTildeChar(number.front()) || IsDashOrTildeChar(number.back())) return false;
  return std::ranges::count_if(number, IsDashOrTildeChar) <= kMaxDashes &&
         std::ranges::all_of(number, [](char32_t c) { return IsNumberingChar(c) || IsDashOrTildeChar(c); });
}

bool IsChapterLabelText(std::u16string_view text) {
  if (IsNumberingToken(text)) return true;
  if (!text.starts_with(u'第') || !IsClosePunctuation(text.back())) return false;
  // The search skips the first character, but the distance is taken from the start of `text`.
  // Without an opening bracket it equals the size, so `bracketed` becomes 0 and the next test
  // fails.
  const size_t bracket = std::ranges::find_if(text.substr(1), IsOpenPunctuation) - text.begin();
  const size_t bracketed = text.size() - bracket;
  // Three to five characters are the brackets with one to three between them. "第三章（上）" has its
  // bracket at 3 of 6, which leaves 3, and "第三章" is a numbering token.
  return bracketed >= 3 && bracketed <= 5 && IsNumberingToken(text.substr(0, bracket));
}

bool IsDashWrappedDigits(std::u16string_view text) {
  const auto is_dash = [](char16_t c) { return GetCharClass(c) == base::CharClass::Dash; };
  // At most one dash comes off each end, and either may be missing. A lone "-" is empty after this
  // line, so the next must ask again before it calls back().
  if (!text.empty() && is_dash(text.front())) text.remove_prefix(1);
  if (!text.empty() && is_dash(text.back())) text.remove_suffix(1);
  return IsAllDigitsText(text);
}

bool IsDottedNumberText(std::u16string_view text) {
  // A single character can only be the dot; a digit alone is no list number. Longer texts need at
  // least one of each.
  if (text.size() == 1) return IsLeaderDotChar(text[0]);
  return std::ranges::any_of(text, IsDigitOrChineseNumeral) && std::ranges::any_of(text, IsLeaderDotChar) &&
         std::ranges::all_of(text,
                             [](char32_t c) { return IsDigitOrChineseNumeral(c) || IsLeaderDotChar(c); });
}

bool IsBracketedNumberText(std::u16string_view text) {
  // The size keeps out "()", whose empty inside all_of would accept.
  return text.size() >= 3 && IsOpenPunctuation(text.front()) && IsClosePunctuation(text.back()) &&
         std::ranges::all_of(InnerText(text), IsDigitOrChineseNumeral);
}

std::optional<int> ParseNumberText(std::u16string_view text) {
  if (text.empty()) return std::nullopt;
  if (IsAllDigitsText(text)) {
    int number = 0;
    // AppendDigit is relied on to stay within int: the test expects the largest int for
    // "99999999999".
    for (const char16_t c : text) number = AppendDigit(number, ValueOfDigit(c));
    return number;
  }
  int64_t total = 0;
  int digit = 0;
  for (const char16_t c : text) {
    // Zero is given its value here instead of being looked up. It leaves `digit` at 0, so a
    // further digit may follow it, as in "一百零五".
    const std::optional<int> value = c == u'零' ? 0 : GetChineseNumeralMap().Find(c);
    if (!value || !IsChineseNumeralChar(c)) return std::nullopt;
    const bool is_unit = *value >= 10;
    // Digit and unit must take turns: a unit needs a digit waiting, and a digit needs none. "十二"
    // fails at its first character, "二二" at its second.
    if (is_unit == (digit == 0)) return std::nullopt;
    // For "一百零五" the 1 waits until 百 makes it 100, the zero changes nothing, and the final 5 is
    // still waiting when the loop ends; the return adds it, which gives 105.
    total += is_unit ? digit * *value : 0;
    digit = is_unit ? 0 : *value;
  }
  return static_cast<int>(std::min<int64_t>(total + digit, std::numeric_limits<int>::max()));
}

bool StringsAreConsecutiveNumbers(std::span<const CJXQ_WideString> texts) {
  const auto breaks_off = [](const CJXQ_WideString& text, const CJXQ_WideString& next) {
    // The sum is taken in 64 bits, because adding 1 to the largest int would overflow.
    return WideStringToInt(next) != int64_t{WideStringToInt(text)} + 1;
  };
  // The first pair that breaks off decides. An empty list has no such pair and gives true, unlike
  // a single text.
  return texts.size() != 1 && std::ranges::adjacent_find(texts, breaks_off) == texts.end();
}

// ---- Characters

bool LinesShareFirstLastChar(std::span<const CJXQ_WideString> texts) {
  // Empty texts must be refused before front() and back() are called on them.
  if (texts.size() < 2 || std::ranges::any_of(texts, &CJXQ_WideString::empty)) return false;
  const char16_t first = texts.front().front(), last = texts.front().back();
  return std::ranges::all_of(texts, [first](const CJXQ_WideString& text) { return text.front() == first; }) ||
         std::ranges::all_of(texts, [last](const CJXQ_WideString& text) { return text.back() == last; });
}

}  // namespace layout

/*
 * Judges texts mainly by their characters: whether a line is a date, a percentage, a label, a
 * dictionary entry, a list of names or a contact, and how much leader stands at one end. The
 * functions take views or small structs and keep no state between calls, so they can be called in
 * any order. Many work as a chain of rejections, returning false at the first thing that does not
 * fit. The word lists they search come from the included line_words.inc. Two helpers at the end
 * deal in numbers instead: a colour distance and a tiny range that starts at a value.
 */
#include "layout/paragraph/lines/line_texts.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <vector>

#include "base/ascii.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/fonts/font_name.h"

namespace layout {
namespace {

using base::CharClass;

#include "layout/paragraph/lines/line_words.inc"

constexpr size_t kNotFound = std::u16string_view::npos;

bool IsAnyOf(std::u16string_view text, WordList words) {
  return std::ranges::find(words, text) != std::ranges::end(words);
}

size_t CountLeadingCjk(std::u16string_view text) {
  return std::ranges::find_if_not(text, base::IsCjk) - text.begin();
}

// Takes a text apart from its start.
class TextReader {
 public:
  explicit TextReader(std::u16string_view text) : rest_(text) {}

  bool AtEnd() const { return rest_.empty(); }
  char16_t Next() const { return CharAt(rest_, 0); }
  bool Take(char16_t c) {
    // The test for the end is needed as well, because Next() still gives a value there and
    // removing from an empty view is undefined.
    if (Next() != c || AtEnd()) return false;
    rest_.remove_prefix(1);
    return true;
  }
  // -1 when there are fewer than `least` digits; those beyond `most` stay.
  int TakeNumber(int least, int most) {
    // Reads greedily and leaves the rest: with most at 4, "20245" gives 2024 and the 5 stays.
    // Digits are used up even when there are too few of them.
    int value = 0, count = 0;
    for (; count < most && base::InRange(Next(), '0', '9'); ++count) {
      value = value * 10 + (Next() - '0');
      rest_.remove_prefix(1);
    }
    return count < least ? -1 : value;
  }

 private:
  std::u16string_view rest_;
};

bool IsDayOfCalendar(int year, int month, int day) {
  constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  // The month is checked before it indexes kDays. 29 February passes for 2024 and 2000 but not for
  // 1900, which 100 divides and 400 does not.
  if (year < 1000 || month < 1 || month > 12 || day < 1) return false;
  const bool is_leap_year = (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
  return day <= kDays[month - 1] + (month == 2 && is_leap_year ? 1 : 0);
}

}  // namespace

// ---- Leaders

int LeaderWeight(char32_t c) {
  // A weight is the number of dots the character shows, so that "…" and "..." weigh the same.
  constexpr CharSet kOneDot = U".\u00B7\u2022\u2024\u2027\u2219\u30FB\uFBB2\uFBB3\uFE52\uFF0E\uFF65";
  if (c == U'‥') return 2;
  if (c == U'…' || c == U'┅') return 3;
  if (c == U'┉') return 4;
  return kOneDot.Contains(c) ? 1 : 0;
}

int CountLeaderWeight(std::u16string_view text, bool from_start) {
  // An empty text gives -1, to tell it from a text with no leader at that end, which gives 0.
  // "..…5" gives 5 from the start and 0 from the end.
  if (text.empty()) return -1;
  int sum = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const int weight = LeaderWeight(from_start ? text[i] : text[text.size() - 1 - i]);
    if (weight == 0) break;
    sum += weight;
  }
  return sum;
}

// ---- Characters and brackets

std::span<const BracketPair> GetBracketPairMap() {
  static constexpr BracketPair kPairs[] = {{u'(', u')'},   {u'[', u']'},   {u'{', u'}'},   {u'«', u'»'},
                                           {u'‘', u'’'},   {u'“', u'”'},   {u'《', u'》'}, {u'「', u'」'},
                                           {u'『', u'』'}, {u'【', u'】'}, {u'（', u'）'}, {u'［', u'］'},
                                           {u'｛', u'｝'}, {u'｟', u'｠'}, {u'｢', u'｣'}};
  return kPairs;
}

int DecimalValue(char32_t digit) {
  // The digits of a script stand in a row, in some places several rows one after the other.
  int place = 0;
  while (IsUnicodeDigit(digit - 1)) --digit, ++place;
  // The loop steps back to the first digit of the row, so '7' gives 7. The mathematical digits
  // have five rows in succession; a 3 in the second is 13 places in, and 13 % 10 is 3. The
  // argument itself is not checked and must be a digit.
  return place % 10;
}

bool AreAllCjk(std::u16string_view text) { return AllCharsMatch(text, base::IsCjk); }

// ---- Whole texts

bool IsNumeralLabelText(std::u16string_view text) {
  constexpr CharSet kBrackets = U"()/[]（）";
  return AllCharsMatch(text, [&](char32_t c) {
    return kBrackets.Contains(c) || IsLeaderChar(c) || IsUnicodeDigit(c) || RomanNumeralDigitValue(c);
  });
}

bool IsDateText(std::u16string_view text) {
  TextReader reader(text);
  const int year = reader.TakeNumber(4, 4);
  // The mark after the month must be the same as after the year, or 月 after 年, so "2024-1/5"
  // fails.
  char16_t after_year = reader.Next(), after_month = after_year;
  if (after_year == u'年') {
    after_month = u'月';
  } else if (!CharSet(U"-/.").Contains(after_year)) {
    return false;
  }
  reader.Take(after_year);
  const int month = reader.TakeNumber(1, 2);
  if (!reader.Take(after_month)) return false;
  const int day = reader.TakeNumber(1, 2);
  if (after_year == u'年' && !reader.Take(u'日')) return false;
  // A number that was too short is -1 here and fails the calendar test, as does 30 February.
  return reader.AtEnd() && IsDayOfCalendar(year, month, day);
}

bool IsChineseDateText(std::u16string_view text, int part_count, bool ends_sentence) {
  if (text.size() < 3) return false;
  if (IsOpenPunctuation(text.front()) && IsClosePunctuation(text.back()))
    text = text.substr(1, text.size() - 2);

  int year = -1, month = -1, day = -1;  // where their signs stand last
  int digits = 0;                       // before the year's sign
  const int length = static_cast<int>(text.size()), last = length - 1;
  for (int i = 0; i < length; ++i) {
    if (text[i] == u'年') year = i;
    if (text[i] == u'月') month = i;
    if (text[i] == u'日' || text[i] == u'号') day = i;
    if (year < 0 && IsDigitOfAnyWidth(text[i])) ++digits;
  }

  // One to five characters may stand before 年. "二〇二四年三月五日" has its signs at 4, 6 and 8, and 8 is
  // the last place. Without a day sign, up to two characters may follow 月, as in "2024年5月12",
  // unless the line ends a sentence.
  if (year > 0 && year < 6 && year < month) {
    if (month < day && day == last) return true;
    if (day < 0 && (month == last || (month + 3 >= length && !ends_sentence))) return true;
  } else if (day < 0 && month < 0 && year == last && year - digits < 2) {
    // A year alone may have one character before it that is no digit: "约2024年" gives 5 - 4 = 1.
    return true;
  }
  // A form to be filled in: 年   月   日
  return part_count == 3 && year >= 0 && month == year + 1 && day == month + 1;
}

bool IsPlainNumber(std::u16string_view text) {
  const size_t point = text.find(u'.');
  // Turns away ".5" and "5.", and also the empty text: there point is npos, and npos + 1 wraps
  // round to 0, the size.
  if (point == 0 || point + 1 == text.size()) return false;
  for (size_t i = 0; i < text.size(); ++i) {
    if (i != point && !IsUnicodeDigit(text[i])) return false;
  }
  return true;
}

bool IsPercentageText(std::u16string_view text) {
  if (text.size() < 2) return false;
  // The place of the first digit since the last percent sign. In "3.5%-4%" the numbers are "3.5"
  // and "4", both plain; in "3-5%" it is "3-5", which is not.
  size_t number = kNotFound;
  bool has_number = false, has_stray_sign = false, are_all_plain = true;
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsUnicodeDigit(text[i])) {
      number = std::min(number, i);
    } else if (text[i] == u'%') {
      if (has_stray_sign) continue;  // from then on no number is recognised
      if (number == kNotFound) {
        has_stray_sign = true;
      } else {
        has_number = true;
        are_all_plain &= IsPlainNumber(text.substr(number, i - number));
        number = kNotFound;
      }
    } else if (!CharSet(U"+-.").Contains(text[i])) {
      return false;
    }
  }
  return has_number && are_all_plain;
}

bool EndsWithOrganisationWord(std::u16string_view text) {
  if (text.size() < 4 || !AreAllCjk(text)) return false;
  return std::ranges::any_of(kOrganisationWords, [&](std::u16string_view word) {
    const size_t found = text.find(word);
    return found != 0 && found != kNotFound && found + word.size() == text.size();
  });
}

bool IsDictionaryEntryText(std::u16string_view text) {
  // Takes apart an entry such as "run/rʌn/v.跑": the word up to the first slash, the sound up to
  // the last slash before the full stop, then either nothing or one of kPartsOfSpeech.
  const size_t first = text.find(u'/');
  if (first == 0 || first == kNotFound) return false;
  size_t last = kNotFound, end = kNotFound;
  for (size_t i = first + 1; i < text.size() && end == kNotFound; ++i) {
    if (text[i] == u'/') last = i;
    if (text[i] == u'.' && last != kNotFound) end = i;
  }
  if (last == kNotFound) return false;
  if (end == kNotFound) {
    const auto is_ideograph = [](char16_t c) { return base::InRange(c, 0x4E00, 0x9FFF); };
    const auto found = std::ranges::find_if(text.substr(last), is_ideograph);
    if (found == text.end()) return false;
    end = found - text.begin();
  }
  const bool has_word = std::ranges::all_of(text.substr(0, first), base::IsAsciiLower);
  return has_word && (end == last + 1 || IsAnyOf(text.substr(last + 1, end - last - 1), kPartsOfSpeech));
}

bool IsCheckboxPairText(std::u16string_view text) {
  constexpr CharSet kBoxes = U"√✔☑✓■✘☐☒✗□";
  return text.size() >= 3 && text.size() <= 15 && kBoxes.Contains(text.front()) &&
         !IsPunctuation(text.back()) && std::ranges::count_if(text, kBoxes) == 2;
}

bool IsOrderNoteText(std::u16string_view text) {
  // "By … order", and "in no particular order".
  constexpr std::u16string_view kOrders[] = {u"排序", u"顺序", u"排列"};
  constexpr std::u16string_view kNoOrders[] = {u"不分先后", u"无先后", u"顺序无关"};
  if (text.size() < 5 || text.front() != u'（' || text.find(u'）') != text.size() - 1) return false;
  const auto holds_any = [](std::u16string_view in, WordList words) {
    return std::ranges::any_of(words, [in](std::u16string_view word) { return in.find(word) != kNotFound; });
  };
  const std::u16string_view note = text.substr(1, text.size() - 2);
  const size_t by = note.find_first_of(u"按以依");
  // The order word must come after 按, 以 or 依: in "（按姓氏笔画排序）" 按 is at 0 of the note and 排序 follows
  // it.
  return holds_any(note, kNoOrders) || (by != kNotFound && holds_any(note.substr(by + 1), kOrders));
}

bool IsFramedText(std::u16string_view text, Edition edition) {
  size_t pairs = 0;
  // Compares from both ends inwards, up to half the length, so no character is paired with itself:
  // six equal leader characters make three pairs, five only two.
  while (pairs < text.size() / 2 && text[pairs] == text[text.size() - 1 - pairs] &&
         IsLeaderChar(text[pairs])) {
    ++pairs;
  }
  return pairs >= 3 || (edition == Edition::Full && text.starts_with(u"/*") && text.ends_with(u"*/"));
}

bool LooksLikeUrl(std::u16string_view text) {
  constexpr int kFewSlashes = 3;
  return (text.find(u"http") != kNotFound || text.find(u"www") != kNotFound) &&
         std::ranges::count_if(text, CharSet(U"/\\")) > kFewSlashes;
}

bool LooksLikePersonNames(std::u16string_view text, Edition edition) {
  constexpr size_t kLongestName = 4, kLongestWord = 10, kMaxNames = 10;
  const auto cannot_be_in_name = [edition](char32_t c) {
    if (CharSet(U"?＂？").Contains(c)) return true;
    if (edition == Edition::Lite) return IsDigitOfAnyWidth(c);
    const CharClass kind = GetCharClass(c);
    return kind == CharClass::Digit || kind == CharClass::UpperLetter || kind == CharClass::LowerLetter;
  };
  if (text.size() < 2 || std::ranges::any_of(text, cannot_be_in_name)) return false;

  // A name of two characters is often spaced out to the width of longer ones: "王　伟".
  std::vector<std::u16string> names;
  std::u16string single;
  for (size_t begin = 0; begin < text.size();) {
    const size_t end =
        std::ranges::find_if(text.substr(begin), [](char16_t c) { return IsSpaceChar(c); }) - text.begin();
    const std::u16string_view word = text.substr(begin, end - begin);
    begin = end + 1;
    if (word.empty()) continue;
    if (word.size() > kLongestWord) return false;
    // A single character waits for the next word. If that is single as well, the two make one
    // name; if it is longer, the waiting one is dropped.
    if (word.size() == 1 && single.empty()) {
      single = word;
      continue;
    }
    if (word.size() == 1) {
      names.push_back(single += word);
    } else if (word.size() <= kLongestName) {
      // Words of five to ten characters neither count as names nor rule out the text, while a
      // longer one has already ended the search above.
      names.emplace_back(word);
    }
    single.clear();
  }
  // One known surname is enough. Each stored name has at least two characters, so name[1] is
  // there.
  return names.size() <= kMaxNames && std::ranges::any_of(names, [](const std::u16string& name) {
           return IsChineseSurname(name[0], name[1]) || IsChineseSurname(name[0]);
         });
}

// ---- Where lines end

bool BreaksAnywhere(std::u16string_view text) {
  const base::Script script = GetUnicodeScript(text.front());
  return IsCjkScript(script) && script != base::Script::Hangul;
}

bool EndWithSameName(std::u16string_view text, std::u16string_view next) {
  // Without a space rfind gives npos, and npos + 1 is 0, so the whole line is the last word. A
  // space at the end gives an empty word and no match.
  const auto last_word = [](std::u16string_view line) { return line.substr(line.rfind(u' ') + 1); };
  const std::u16string_view word = last_word(text);
  return !word.empty() && GetCharClass(word.front()) == CharClass::UpperLetter && word == last_word(next);
}

// ---- How it begins

bool HasCoverFieldLabel(std::u16string_view text, Edition edition) {
  constexpr PerEdition<size_t> kLastStart{.full = 4, .lite = 3};
  if (edition == Edition::Full && ContainsAny(text, U",，")) return false;
  return std::ranges::any_of(kCoverLabels, [&](const CoverLabel& label) {
    // Cutting the text limits where a label may start: in Full a label of two characters is sought
    // in the first six, so it starts at 4 at the latest.
    return (edition == Edition::Full || !label.full_only) &&
           text.substr(0, kLastStart[edition] + label.text.size()).find(label.text) != text.npos;
  });
}

bool StartsWithAbstractLabel(std::u16string_view text) {
  return std::ranges::any_of(kAbstractLabels,
                             [&](std::u16string_view label) { return text.starts_with(label); });
}

bool StartsWithParticle(std::u16string_view text) {
  constexpr std::u16string_view kParticles[] = {u"が",     u"を",     u"へ",       u"によ", u"にな",
                                                u"にわた", u"につい", u"において", u"では", u"まで"};
  return std::ranges::any_of(kParticles, [&](std::u16string_view word) { return text.starts_with(word); });
}

bool HasRomanChoiceRow(std::u16string_view text) {
  // Capital iota passes for Ⅰ.
  constexpr CharSet kNumerals[] = {U"ⅠⅰΙ", U"Ⅱⅱ", U"Ⅲⅲ", U"Ⅳⅳ"};
  constexpr int kLeastDistance = 3;
  const auto is_circled = [](char16_t c) { return base::InRange(c, U'①', U'④'); };
  if (std::ranges::count_if(text, is_circled) <= 3) return false;
  int places[] = {-1, -1, -1, -1};
  for (int i = 0; i < std::ssize(text); ++i) {
    for (int n = 0; n < 4; ++n) {
      if (kNumerals[n].Contains(text[i])) places[n] = i;
    }
  }
  return places[0] >= 0 && places[1] >= places[0] + kLeastDistance &&
         places[2] >= places[1] + kLeastDistance && places[3] >= places[2] + kLeastDistance;
}

namespace {

// Where the marker of a letter stands, or -1. A full stop makes a better marker than any other dot, a dot a
// better one than a bracket, and a capital a better one than a small letter.
int FindOptionMarker(std::u16string_view text, char16_t capital) {
  const int dots = GetDotLeaderCount();
  int best_rank = std::numeric_limits<int>::max(), place = -1;
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    const bool is_capital = text[i] == capital;
    if (!is_capital && text[i] != capital - 'A' + 'a') continue;
    // With D dots, ranks run from 0 to D - 1 for a capital with a dot, then to 2D - 1 for a small
    // letter with one; brackets follow from 2D to 2D + 3.
    int rank = 0;
    if (const size_t dot = kDotLeaders.find(text[i + 1]); dot != kDotLeaders.npos) {
      rank = static_cast<int>(dot) + (is_capital ? 0 : dots);
    } else if (text[i + 1] == u')' || text[i + 1] == u'）') {
      rank = 2 * dots + (is_capital ? 0 : 2) + (text[i + 1] == u')' ? 0 : 1);
    } else {
      continue;
    }
    if (rank < best_rank) {
      best_rank = rank;
      place = static_cast<int>(i);
    }
  }
  return place;
}

}  // namespace

OptionMarkers FindOptionMarkers(std::u16string_view text) {
  const int a = FindOptionMarker(text, u'A'), b = FindOptionMarker(text, u'B');
  const int c = FindOptionMarker(text, u'C'), d = FindOptionMarker(text, u'D');
  // As -1 stands for a missing letter, a place for A that is found and less than b proves B found
  // too. C and D are judged apart, so a line with only those two still sets cd.
  const bool ab = a >= 0 && a < b;
  return {.ab = ab, .cd = c >= 0 && c < d, .abc = ab && b < c};
}

// ---- Contacts

namespace {

// "电话：010-12345678"
bool IsLabelledNumber(const ContactText& line) {
  constexpr size_t kShortestValue = 6;
  if (line.colon_index < 0 || line.colon_index > 3) return false;
  const std::u16string_view value =
      line.text.substr(std::min<size_t>(line.colon_index + 1, line.text.size()));
  const auto starts_text = [&](std::u16string_view label) { return line.text.starts_with(label); };
  return value.size() >= kShortestValue && std::ranges::any_of(kContactLabels, starts_text) &&
         std::ranges::all_of(value, [](char32_t c) {
           return IsUnicodeDigit(c) || IsOpenPunctuation(c) || IsClosePunctuation(c) || IsLeaderChar(c);
         });
}

// "联系电话   010-12345678"
bool HasLabelBeforeGap(const ContactText& line) {
  const size_t length = CountLeadingCjk(line.text);
  if (line.part_count < 2 || length == line.text.size() || length < 2 || length > 8) return false;
  const std::u16string_view head = line.text.substr(0, length);
  const auto label = std::ranges::find_if(kContactLabels, [&](std::u16string_view label) {
    const size_t found = head.find(label);
    // The label must close the Chinese head: in "联系电话" the label 电话 is found at 2, and 2 + 2 is
    // the length. A label that is not found gives npos and fails the first test.
    return found <= 2 && found + 2 == length;
  });
  return label != std::end(kContactLabels) && (*label != kMailboxLabel || line.text.ends_with(u"com"));
}

bool IsMailAddress(std::u16string_view text) {
  const size_t at = text.find(u'@');
  // A character after the sign is required, so domain below is not empty and its front() and
  // back() are valid.
  if (at == 0 || at == kNotFound || at + 1 >= text.size()) return false;
  std::u16string_view name = text.substr(0, at);
  if (const size_t colon = name.find(u':'); colon != 0 && colon != kNotFound) name = name.substr(colon + 1);
  const auto may_be_in_name = [](char32_t c) {
    // Capitals do not fit, so the caller has to pass lower case text, as IsContactText does.
    return IsDigitOfAnyWidth(c) || base::IsAsciiLower(c) || CharSet(U".-_").Contains(c);
  };
  if (!std::ranges::all_of(name, may_be_in_name) || name.starts_with(u'.') || name.ends_with(u'.'))
    return false;

  const std::u16string_view domain = text.substr(at + 1);
  if (IsPunctuation(domain.front()) || IsPunctuation(domain.back())) return false;
  const std::u16string_view ending = domain.substr(domain.rfind(u'.') + 1);  // all of it without a dot
  return ending.size() <= 4 && std::ranges::any_of(kAddressSuffixes, [&](std::u16string_view suffix) {
           return ending.starts_with(suffix);
         });
}

// Some words before an address may say whose it is. With more of them, it is a sentence that ends there.
bool IsSentenceWithAddress(std::u16string_view text) {
  constexpr int kMostWords = 4;
  // Needs the text with its spaces; in the dense text there would be none to count.
  return std::ranges::count(text.substr(0, text.find(u'@')), u' ') > kMostWords;
}

// "王伟 13812345678"
bool IsNameWithNumber(std::u16string_view text) {
  const size_t length = CountLeadingCjk(text);
  if (length < 2 || length > 4 || length == text.size()) return false;
  const auto may_be_in_number = [](char32_t c) {
    return IsDigitOfAnyWidth(c) || CharSet(U"-()（）").Contains(c);
  };
  return std::ranges::all_of(text.substr(length), may_be_in_number) &&
         (IsChineseSurname(text[0], text[1]) || IsChineseSurname(text[0]));
}

}  // namespace

bool IsContactText(const ContactText& line) {
  if (line.text.empty()) return false;
  // These two use the text and its part count; the tests below need run_text, which still has its
  // spaces, and a dense lower case copy of it.
  if (IsLabelledNumber(line) || HasLabelBeforeGap(line)) return true;
  std::u16string dense(line.run_text);
  LowerCaseWithoutSpaces(dense);
  if (dense.size() < 4) return false;
  return (line.latin_only && IsMailAddress(dense) && !IsSentenceWithAddress(line.run_text)) ||
         IsNameWithNumber(dense);
}

// ---- Colours

float ColorDifferenceCIE94(const LabPoint& reference, const LabPoint& sample) {
  // The reference's chroma sets the weights, so the arguments are not interchangeable. At equal
  // lightness, a reference with a 3 and b 4 against a grey sample gives 5 / 1.225, about 4.1; the
  // other way round it gives 5.
  constexpr float kChromaWeight = 0.045f, kHueWeight = 0.015f;
  const float chroma = std::sqrt(reference.a * reference.a + reference.b * reference.b);
  const float chroma_difference = chroma - std::sqrt(sample.a * sample.a + sample.b * sample.b);
  const float a = reference.a - sample.a, b = reference.b - sample.b;
  // Rounding can take the difference slightly below zero, and its root would then be NaN.
  const float hue_squared = std::max(a * a + b * b - chroma_difference * chroma_difference, 0.0f);
  const float light = reference.l - sample.l;
  const float weighted_chroma = chroma_difference / (1 + kChromaWeight * chroma);
  const float weighted_hue = std::sqrt(hue_squared) / (1 + kHueWeight * chroma);
  return std::sqrt(light * light + weighted_chroma * weighted_chroma + weighted_hue * weighted_hue);
}

CJXQDFLR_FloatRange MakePointRange(float value) {
  constexpr float kSlivers[] = {1e-6f, 1e-5f, 1e-4f, 1e-3f, 0.01f, 0.1f};  // by the number of digits
  float sliver = 1, limit = 100000;
  // Picks the sliver by the size of the value, as a tiny fixed one would vanish in the rounding of
  // large floats. For 12.5 the limits from 100000 down to 100 hold and 10 does not, which leaves
  // 1e-4; from 100000 on it stays 1.
  for (int i = 5; i >= 0 && std::fabs(value) < limit; --i, limit /= 10) sliver = kSlivers[i];
  return {value, value + sliver};
}

}  // namespace layout

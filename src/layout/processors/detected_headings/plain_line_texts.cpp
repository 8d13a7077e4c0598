// What a line says tells what it is, whatever it looks like.

#include <algorithm>
#include <ranges>

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/processors/detected_headings/heading_rules.h"
#include "layout/processors/detected_headings/plain_line.h"
#include "layout/textrun/links/web_addresses.h"

namespace layout::plain_headings {

bool IsLetter(char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; }

// The text must not be empty, since its first character is read. GoesOnIn checks this before it
// calls.
bool BeginsSmall(std::u16string_view text) {
  return GetCharClass(text.front()) == base::CharClass::LowerLetter;
}

// Blanks and capitals are removed first, so "Table 3" is compared as "table3", and spaced letters
// make no difference.
bool IsCaptionText(std::u16string_view text) {
  CJXQ_WideString letters = WithoutBlanks(CJXQ_WideString(text));
  letters.MakeLower();
  return IsNumberedCaption(letters);
}

// The first check is broad, so a second sign is needed: fewer than half of all characters are
// letters, blanks included in the total, or there is an equals sign. "a = b + c" has 3 letters in
// 9 characters.
bool IsFormula(std::u16string_view text) {
  constexpr float kMostlyLetters = 0.5f;
  const auto letters = static_cast<float>(std::ranges::count_if(text, IsLetter));
  return LooksLikeNumberOrFormula(text) &&
         (letters < kMostlyLetters * static_cast<float>(text.size()) || text.find(u'=') != text.npos);
}

// Signs and blanks count for neither side, and a tie is no number. "Tel. 030 12345" has 8 digits
// against 3 letters.
bool IsMostlyNumber(std::u16string_view text) {
  return std::ranges::count_if(text, IsDigitOfAnyWidth) > std::ranges::count_if(text, IsLetter);
}

// "No. 052273" has a sign.
bool HasLongNumber(std::u16string_view text) {
  // A blank ends a run of digits but leaves the sign before it in force. "D-10115" is long at its
  // fifth digit, while "#052273" and "# 12 34567" are passed over because the last other character
  // is the number sign.
  constexpr int kPostcode = 5;
  constexpr CharSet kNumberSigns = U"\u00B0\u00BA\u2116#(";
  int digits = 0;
  char16_t before = 0;
  for (const char16_t c : text) {
    digits = IsDigitOfAnyWidth(c) ? digits + 1 : 0;
    if (digits >= kPostcode && !kNumberSigns(before)) return true;
    if (digits == 0 && c != u' ') before = c;
  }
  return false;
}

bool IsStreet(std::u16string_view text) {
  constexpr size_t kLongest = 30, kFewestDigits = 2, kMostDigits = 3;
  // Without a digit this is the length of the text, which leaves no digits and fails below. For
  // "High Street 12" it is 12, with 2 digits left. Everything from the first digit on must be a
  // digit, and there must be something before it.
  const size_t number = std::ranges::find_if(text, IsDigitOfAnyWidth) - text.begin();
  const size_t digits = text.size() - number;
  return text.size() <= kLongest && kFewestDigits <= digits && digits <= kMostDigits &&
         std::ranges::all_of(text.substr(number), IsDigitOfAnyWidth) && number > 0 &&
         std::ranges::all_of(text.substr(0, number),
                             [](char16_t c) { return IsLetter(c) || IsOneOf(c, U" .-"); });
}

bool IsInCapitals(std::u16string_view text) {
  constexpr int kFewestCapitals = 4;
  const auto count = [&](base::CharClass wanted) {
    return std::ranges::count_if(text, [&](char16_t c) { return GetCharClass(c) == wanted; });
  };
  // Finds the end of the Roman number. In "II. RESULTS" it is 2, where the stop stands. A text of
  // nothing but I, V and X gives npos, which is cut to the size so that no character past the end
  // is read.
  const size_t number = std::min(text.find_first_not_of(u"IVX"), text.size());
  return number > 0 && number < text.size() && text[number] == u'.' &&
         count(base::CharClass::UpperLetter) >= kFewestCapitals && count(base::CharClass::LowerLetter) == 0;
}

bool IsNumberedSection(const HeadingCandidate& line) {
  constexpr int kMinutes = 5, kGreatest = 99;
  if (line.numbering.form != LabelForm::kMultiLevel || line.numbering.kind != NumberingKind::kDigit ||
      line.line_count != 1) {
    return false;
  }
  const std::u16string_view text = line.text;
  const std::vector<int> numbers = EvalMultiLevelLabelNumbers(text.substr(0, line.LabelLength()));
  const size_t title = text.find_first_not_of(u' ', line.LabelLength());
  // These checks guard what follows: the greatest of no numbers is undefined, and text[title]
  // needs a title. A full year such as 2024 is over 99, which keeps dates out.
  if (numbers.size() < 2 || title == text.npos || std::ranges::max(numbers) > kGreatest) return false;
  // "10.30 Opening" and "9.00 Start" are times, and so is "2.10", while "2.1" and "2.12" are
  // sections. Labels of three or more levels are not taken for times.
  const bool is_time =
      numbers.size() == 2 && (numbers[1] == 0 || (numbers[1] > 9 && numbers[1] % kMinutes == 0));
  // "3. 2つ以上" begins with a quantity: the blank behind the last level tells.
  const bool is_cjk = IsCjkScript(GetUnicodeScript(text[title]));
  const bool is_apart = numbers.size() > 2 || title > size_t(line.LabelLength()) ||
                        (line.spaced_text.size() > title && line.spaced_text[title] == u' ');
  return !is_time && IsLetter(text[title]) && GetCharClass(text[title]) != base::CharClass::LowerLetter &&
         (!is_cjk || is_apart);
}

// The text must not be empty. Half-width and full-width brackets may be mixed.
bool IsInBrackets(std::u16string_view text) {
  return IsOneOf(text.front(), U"(\uFF08") && IsOneOf(text.back(), U")\uFF09");
}

bool BeginsAbstract(std::u16string_view text) {
  constexpr std::u16string_view kWords[] = {u"abstract", u"zusammenfassung", u"résumé", u"resumen",
                                            u"resumo"};
  CJXQ_WideString letters(text);
  letters.MakeLower();
  return std::ranges::any_of(kWords, [&](std::u16string_view word) {
    // The word must end there, so "Abstractions" does not count. The size is compared first, so
    // the character behind the word exists when it is read.
    return letters.starts_with(word) && (letters.size() == word.size() || !IsLetter(letters[word.size()]));
  });
}

namespace {

// Of a title, not of names: "A History in Pictures".
bool LinksWords(std::u16string_view word) {
  // The comparison is exact and in small letters: GoesOnIn lowers its words first, while
  // MayBeNames passes them as written. "and" and "und" are left out, since they also join names.
  constexpr std::u16string_view kWords[] = {u"at",  u"between", u"by",   u"for", u"from", u"in",
                                            u"of",  u"on",      u"the",  u"to",  u"with", u"aus",
                                            u"für", u"im",      u"über", u"mit", u"zum",  u"zur"};
  return std::ranges::find(kWords, word) != std::end(kWords);
}

// The second letter must be small, so "Anna" counts, but "USA" and "J." do not.
bool IsCapitalized(std::u16string_view word) {
  return word.size() > 1 && GetCharClass(word[0]) == base::CharClass::UpperLetter &&
         GetCharClass(word[1]) == base::CharClass::LowerLetter;
}

}  // namespace

// A name such as "Boats.com" may begin a heading.
bool HoldsInternetAddress(const HeadingCandidate& line) {
  const std::u16string_view text = line.text, words = line.words;
  const size_t at = words.find(u'@');
  // The first @ must have a character other than a blank on each side and a dot somewhere after
  // it, so "5 @ 3" is no address.
  const bool has_mail = at != words.npos && at > 0 && at + 1 < words.size() && words[at - 1] != u' ' &&
                        words[at + 1] != u' ' && words.find(u'.', at) != words.npos;
  // Without a blank, rfind gives npos, and adding 1 wraps to 0: the whole text is then the last
  // word.
  return has_mail || text.find(u"://") != text.npos || text.find(u"www.") != text.npos ||
         IsWebAddressCandidate(words.substr(words.rfind(u' ') + 1));
}

bool GoesOnIn(std::u16string_view text, std::u16string_view next) {
  if (text.empty() || next.empty()) return false;
  // Just the two words at the break matter. "Rules for the" goes on in "Boats" because of its last
  // word, and "NOTICE" in "OF THE MEETING" because of the next one. A colon at the end of the
  // upper line stops this in each case.
  CJXQ_WideString last(text.substr(text.rfind(u' ') + 1)), first(next.substr(0, next.find(u' ')));
  last.MakeLower();
  first.MakeLower();
  return !kColons(text.back()) &&
         (BeginsSmall(next) || LinksWords(first) || first == u"and" || first == u"und" || LinksWords(last));
}

bool MayBeNames(std::u16string_view text) {
  constexpr size_t kLongestLink = 3;  // "and", "van"
  constexpr int kFewestNames = 2;
  int names = 0;
  for (const auto part : std::views::split(text, u' ')) {
    const std::u16string_view word(part.begin(), part.end());
    // Short words such as "van" or "J." are let through but do not count as names. "A History in
    // Pictures" fails at "in", and "Terms of Use" at "of".
    if (LinksWords(word) || (!IsCapitalized(word) && word.size() > kLongestLink)) return false;
    names += IsCapitalized(word);
  }
  return names >= kFewestNames && !kColons(text.back());
}

// Counts the words of the current name and starts again at a comma or a joining word. In "Anna
// Miller, Robert Fox and Peggy Hall" the count reaches 2 before the comma, before "and" and at the
// end. "Anna Miller and Robert Fox" has no comma and is no list.
bool IsListOfNames(std::u16string_view text) {
  constexpr int kFewestWords = 2;  // of each name
  bool has_comma = false;
  int words = 0;
  for (const auto part : std::views::split(text, u' ')) {
    const std::u16string_view word(part.begin(), part.end());
    if (word.empty()) continue;
    const bool is_link = !IsCapitalized(word);
    // Whatever is not capitalized is a link, initials too, and must follow a full name. So "Anna
    // J. Miller, Robert Fox" fails at "J.", and so does an "and" right after a comma.
    if (is_link && words < kFewestWords) return false;
    words = is_link ? 0 : words + 1;
    if (word.back() != u',') continue;
    if (words < kFewestWords) return false;
    has_comma = true;
    words = 0;
  }
  return has_comma && words >= kFewestWords;
}

}  // namespace layout::plain_headings

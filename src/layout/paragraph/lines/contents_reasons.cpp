// Lines that end with a number, yet are no entries of a table of contents.

#include "base/ascii.h"
#include "layout/basics/range_gaps.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/paragraph/lines/contents_entries.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

using PageNumberReader = CJXQDFLR_TxtRcgr_TOC_PageNumber;

// A line with what its reasons share.
struct NumberedLine {
  const LineEntry& line;
  const TrailingNumber& number;
  // Back() is the last word together with whatever stands close to it, not always the number
  // alone.
  CJXQDFLR_RangeList words;  // the ink, without narrow gaps

  std::u16string_view text() const { return line.text; }
  Edition edition() const { return line.content().block().edition(); }
  // Needs at least two words, since with one there is no gap and the index would be -1. The
  // callers test the count first.
  float LastGap() const { return words.GapAt(words.GapCount() - 1).Length(); }
  bool IsReadRightwards() const {
    return line.element->GetOrientation().WithDefaults().GetWritingDirection() ==
           WritingDirection::kLeftToRight;
  }
};

using EntryReason = bool (*)(const NumberedLine&);

// Works on a copy, so the text of the line keeps its case for the other reasons.
CJXQ_WideString LowerEnd(const NumberedLine& n, int length) {
  CJXQ_WideString end = n.line.text.Right(length);
  end.MakeLower();
  return end;
}

// Whether the text ends with the number behind one of these marks.
bool EndsWithMarkedNumber(const NumberedLine& n, WordList marks) {
  return std::ranges::any_of(marks, [&](std::u16string_view mark) {
    // For the mark "<" and the number "5" this is "<5". Case and spaces are removed from it before
    // the comparison, as number.text may hold Roman letters.
    CJXQ_WideString end = CJXQ_WideString(mark) + n.number.text;
    LowerCaseWithoutSpaces(end);
    return n.text().ends_with(end);
  });
}

// Letters that serve as Roman digits pass too, so a text without any Arabic digit can consist
// wholly of such characters.
bool IsNumberOrLeader(char32_t c) {
  return IsLeaderChar(c) || RomanNumeralDigitValue(c) || IsUnicodeDigit(c);
}

// ---- Text right before the number. These hold for lines without a leader.

// "… on 5 January 12"
bool EndsWithMonth(const NumberedLine& n) {
  constexpr std::u16string_view kMonths[] = {u"no.",     u"january",  u"february", u"march",  u"april",
                                             u"may",     u"june",     u"july",     u"august", u"september",
                                             u"october", u"november", u"december"};
  // The line needs at least seven gaps in its ink. The month may stand anywhere in the last ten
  // characters, of which "january12" takes nine; 年 or 月 must be among the last four.
  constexpr int kManyGaps = 6, kMonthEnd = 10, kChineseEnd = 4;
  return n.line.ink_ranges.GapCount() > kManyGaps &&
         (ContainsAny(LowerEnd(n, kMonthEnd), kMonths) || ContainsAny(LowerEnd(n, kChineseEnd), U"年月"));
}

// In small type: "Excel 2007"
bool IsProductVersion(const NumberedLine& n) {
  constexpr std::u16string_view kVersions[] = {u"excel97",   u"excel2000", u"excel2002", u"excel2003",
                                               u"excel2007", u"excel2010", u"excel2013"};
  constexpr float kSmallType = 9.5f, kNarrowGap = 8.5f;  // points
  const CJXQDFLR_RangeList& ink = n.line.ink_ranges;
  // A line in one piece, or one whose last part stands more than 8.5 points away, is not judged
  // here: such a number may well stand in a column of its own.
  if (n.line.font_size > kSmallType || ink.GapCount() == 0 ||
      ink.GapAt(ink.GapCount() - 1).Length() > kNarrowGap) {
    return false;
  }
  const CJXQ_WideString lower = LowerEnd(n, n.line.text.GetLength());
  return std::ranges::any_of(kVersions, [&](std::u16string_view version) {
    const size_t found = lower.find(version);
    // The name must close the line; with anything behind it the number is not part of the name.
    return found != lower.npos && found + version.size() == lower.size();
  });
}

bool EndsWithWebAddress(const NumberedLine& n) {  // "https://example.org/top10"
  // Only the last word is searched, so an address earlier in the line does not matter.
  return n.words.Count() > 0 && n.line.content().TextIn(n.words.Back()).find(u"://") != CJXQ_WideString::npos;
}

// ---- The same for plain lines, which are no link either

bool EndsWithComparison(const NumberedLine& n) {  // "a < 5"
  constexpr std::u16string_view kComparisons[] = {u"<", u">", u"=="};
  return EndsWithMarkedNumber(n, kComparisons);
}

bool IsNameAndValue(const NumberedLine& n) {  // "Total:        5"
  constexpr std::u16string_view kColons[] = {u":", u"："};
  constexpr float kLongest = 2, kWideGap = 2;  // in line heights
  return n.words.Count() >= 2 && n.words.Back().Length() <= kLongest * n.line.line_height &&
         n.LastGap() >= kWideGap * n.line.line_height && EndsWithMarkedNumber(n, kColons);
}

bool IsMadeOfVariables(const NumberedLine& n) {  // "x = y3"
  return n.words.Count() >= 2 && std::ranges::all_of(n.text(), [](char32_t c) {
           return IsUnicodeDigit(c) || IsOneOf(c, U"()xyijk><=⩵");
         });
}

bool HasUnderlinedNumber(const NumberedLine& n) {  // to be filled in
  constexpr float kNearText = 3.5f;                // in line heights
  // A number further away than this is left alone even when underlined, since page numbers tend to
  // stand apart.
  if (!n.IsReadRightwards() || n.words.Count() < 2 || n.LastGap() > kNearText * n.line.line_height)
    return false;
  return std::ranges::any_of(LeadingChildren(*n.line.element), [&](const auto* child) {
    return HasCode(*child, attr::kDecoration, Decoration::kUnderline) &&
           n.line.content().frame().Along(BoxOf(*child)).Contains(n.words.Back());
  });
}

bool IsRowOfTable(const NumberedLine& n) {  // "12     apples     about 5"
  constexpr float kWideGap = 1.5f;          // in line heights
  const float least = kWideGap * n.line.line_height;
  return n.IsReadRightwards() && n.words.Count() >= 3 && n.words.GapAt(0).Length() >= least &&
         n.LastGap() >= least && IsNumeralLabelText(n.line.content().TextIn(n.words.Front())) &&
         !IsNumeralLabelText(n.line.content().TextIn(n.words.Back()));
}

bool EndsWithMixedNumber(const NumberedLine& n) {  // "MD12"
  const CJXQ_WideString& number = n.number.text;
  // Searches from the back for the last character that is no digit: in "MD12" it passes 2 and 1
  // and stops at D, a Roman digit. With digits alone it reaches rend(), which must not be read.
  const auto letter = std::find_if_not(number.rbegin(), number.rend(), base::IsAsciiDigit);
  return n.number.value > 0 && letter != number.rend() && RomanNumeralDigitValue(*letter);
}

// ---- Other signs before the number, in plain lines

bool EndsWithLongBrackets(const NumberedLine& n) {  // "(as told on page 12)"
  constexpr size_t kLongNumber = 7;
  const std::u16string_view text = n.text();
  return !n.number.text.empty() && std::ranges::any_of(GetBracketPairMap(), [&](BracketPair pair) {
    if (text.size() < 2 || text.back() != pair.closing) return false;
    // The search starts just before the closing bracket and goes backwards, which gives the
    // nearest opening one.
    const size_t opening = text.rfind(pair.opening, text.size() - 2);
    // A line wholly in brackets does not count. The difference includes the opening bracket, so at
    // least seven characters must stand between the two: "(1901)" is too short and is left to
    // EndsWithYear.
    return opening != text.npos && opening > 0 && text.size() - 1 - opening > kLongNumber;
  });
}

bool IsNameOfStandard(const NumberedLine& n) {  // "见gb50016-2014"
  // Longer names stand before those they begin with. Were "gb" tried before "gb/t", the rest would
  // start with "/t" and fail the test for digits.
  constexpr std::u16string_view kStandards[] = {u"dbj/t", u"gb/t", u"gb/z", u"jgj",
                                                u"gbj",   u"dbj",  u"cjj",  u"gb"};
  constexpr int kFirstYear = 1901, kLastYear = 2098;
  constexpr size_t kShortestNumber = 4;
  if (n.number.text.empty() || n.number.value < kFirstYear || n.number.value > kLastYear) return false;
  for (const std::u16string_view standard : kStandards) {
    const size_t found = n.text().find(standard);
    // A name at the very start has no title before it and is passed over.
    if (found == 0 || found == std::u16string_view::npos) continue;
    const std::u16string_view rest = n.text().substr(found + standard.size());
    // The first name found behind other text decides. In "见gb50016-2014" it is "gb" at 1, and the
    // rest "50016-2014" has only digits and a dash.
    return rest.size() >= kShortestNumber &&
           std::ranges::all_of(rest, [](char32_t c) { return IsUnicodeDigit(c) || IsDashLeaderChar(c); });
  }
  return false;
}

bool IsPageNumberAlone(const NumberedLine& n) {  // "- 12 -", "P-12"
  std::u16string_view text = n.text();
  // "P-12" is judged as "-12".
  if (!text.empty() && IsOneOf(text[0], U"Pp")) text.remove_prefix(1);
  return std::ranges::all_of(text, IsNumberOrLeader);
}

// Five characters are the whole name, so "gpt-35" does not match: its end is "pt-35".
bool IsModelName(const NumberedLine& n) { return n.line.text.Right(5).EqualsNoCase(u"gpt-3"); }

// ---- Any plain line

bool IsReference(const NumberedLine& n) {  // "[12] Smith, 1998"
  constexpr BracketPair kPairs[] = {{u'[', u']'}, {u'【', u'】'}};
  constexpr size_t kShortestLine = 5;
  if (n.text().size() < kShortestLine) return false;
  for (const BracketPair pair : kPairs) {
    const size_t opening = n.text().find(pair.opening), closing = n.text().find(pair.closing);
    if (opening == n.text().npos || closing == n.text().npos) continue;
    // The first pair with both brackets in the text decides. In "[12]smith" closing is 3, so the
    // two characters from 1 on are tested. The test for opening == 0 comes first and ensures that
    // closing is at least 1, so the length cannot wrap around.
    return opening == 0 && std::ranges::all_of(n.text().substr(1, closing - 1), IsUnicodeDigit);
  }
  return false;
}

bool HasOnlyNumbers(const NumberedLine& n) {  // "12/13"
  // Such a line has no words that could be a title.
  return std::ranges::all_of(n.text(), [](char32_t c) { return c == '/' || IsNumberOrLeader(c); });
}

// Tokens are found inside others and inside words: "==" also counts as "=", and "before" contains
// "for". The least counts of the two users below have to allow for this.
constexpr std::u16string_view kCodeTokens[] = {u"++",   u"+",      u"--",  u"-",     u"*", u"/", u"!=",
                                               u"==",   u"=",      u"<<",  u">>",    u"<", u">", u"if",
                                               u"else", u"return", u"for", u"while", u"||"};

bool LooksLikeCode(const NumberedLine& n) {  // "if (a == b) return c + 1"
  constexpr int kFewestTokens = 3, kGapsAtEnd = 3;
  constexpr float kWideGap = 3.5f;  // in font sizes
  if (!IsWesternText(n.text(), n.edition()) || HasCjkCharacter(n.text())) return false;
  const CJXQDFLR_RangeList& letters = n.line.char_ranges;
  // Looks at the last three gaps between characters, or fewer in a short line. In type of size 10,
  // a gap above 35 means that the number stands apart as a page number does, and the line is not
  // taken for code.
  for (int i = std::max(letters.GapCount() - kGapsAtEnd, 0); i < letters.GapCount(); ++i) {
    if (letters.GapAt(i).Length() > kWideGap * n.line.font_size) return false;
  }
  // Counts different tokens, not how often they occur. "if(a==b)returnc+1" has five: "+", "==",
  // "=", "if" and "return".
  return std::ranges::count_if(kCodeTokens, [&](std::u16string_view token) {
           return n.text().find(token) != n.text().npos;
         }) >= kFewestTokens;
}

int CountOf(std::u16string_view token, std::u16string_view text) {
  int count = 0;
  // Goes on behind each place found, so "+++" holds "++" once. The token must not be empty, or the
  // search would stay where it is forever.
  for (size_t i = text.find(token); i != text.npos; i = text.find(token, i + token.size())) ++count;
  return count;
}

bool IsFullOfOperators(const NumberedLine& n) {  // "a + b - c / d = e * 5 + 1"
  constexpr int kFewestGaps = 3, kFewestNarrowGaps = 3, kFewestTokens = 6;
  constexpr float kWideGap = 2.5f;  // in font sizes
  const auto narrow = std::ranges::count_if(Gaps(n.line.ink_ranges), [&](const RangeGap& gap) {
    return !(gap.Width() > kWideGap * n.line.font_size);
  });
  // Wide gaps are allowed as long as three others are narrow, at most 25 in type of size 10.
  if (n.line.ink_ranges.GapCount() < kFewestGaps || narrow < kFewestNarrowGaps) return false;
  // The true minus sign is not among kCodeTokens and is counted apart.
  int count = CountOf(u"\u2212", n.text());
  // Here repetitions count, unlike in LooksLikeCode. The example reaches exactly six: "+" twice,
  // and "-", "/", "=" and "*" once each.
  for (const std::u16string_view token : kCodeTokens) count += CountOf(token, n.text());
  return count >= kFewestTokens;
}

// "A)", "(A)" and the like
bool StartsWithChoice(std::u16string_view text, CharSet letters) {
  // Used as 0 or 1 to shift the places: the letter of "A)" is at 0 and its bracket at 1, those of
  // "(A)" at 1 and 2.
  const bool has_bracket = !text.empty() && IsOneOf(text[0], U"(（");
  const char16_t closing = CharAt(text, has_bracket + 1);
  // An opening bracket must be of the same width as the closing one, so "(A）" is refused.
  const bool fits = !has_bracket || (text[0] == u'(') == (closing == u')');
  return letters(CharAt(text, has_bracket)) && fits && IsOneOf(closing, U")）");
}

bool IsRowOfOptions(const NumberedLine& n) {  // "A) 12      B) 34"
  constexpr float kWideGap = 1.39f;           // in line heights
  // The line is cut in two at its widest gap, and both halves must begin with a choice: A or C on
  // the left, B or D on the right. Without any gap there is nothing to cut.
  const std::optional<RangeGap> widest = Gaps(n.line.ink_ranges).Widest();
  if (!widest || widest->Width() < kWideGap * n.line.line_height) return false;
  const LineContent& content = n.line.content();
  return StartsWithChoice(content.TextIn(n.line.ink_ranges.Front().United(widest->before)), U"AaCc") &&
         StartsWithChoice(content.TextIn(widest->after.United(n.line.ink_ranges.Back())), U"BbDd");
}

bool IsDate(const NumberedLine& n) {  // "jan.2020"
  // Full names stand before their short forms. If "jan" were tried first, "january" would leave
  // "uary", whose "u" is neither number nor leader.
  constexpr std::u16string_view kMonths[] = {
      u"january", u"jan",     u"february", u"feb",      u"march", u"mar",      u"april", u"apr",
      u"may",     u"june",    u"jun",      u"july",     u"jul",   u"august",   u"aug",   u"september",
      u"sep",     u"october", u"oct",      u"november", u"nov",   u"december", u"dec"};
  const CJXQ_WideString lower = LowerEnd(n, n.line.text.GetLength());
  std::u16string_view rest = lower;
  while (!rest.empty()) {
    const auto month = std::ranges::find_if(kMonths, [&](auto name) { return rest.starts_with(name); });
    if (month == std::end(kMonths) && !IsNumberOrLeader(rest[0])) return false;
    // Takes away a whole month or a single character: "jan.2020" loses "jan", then the full stop,
    // then four digits. Something is removed each time, so the loop ends.
    rest.remove_prefix(month == std::end(kMonths) ? 1 : month->size());
  }
  // An empty text skips the loop and must not pass for a date.
  return !lower.empty();
}

bool EndsWithDate(const NumberedLine& n) {  // "signed here, 2020-02-29"
  const size_t comma = n.text().find_last_of(u",，");
  // The comma has to be tested before substr: npos + 1 is 0 and would hand over the whole line.
  return n.edition() == Edition::Full && comma != n.text().npos && IsDateText(n.text().substr(comma + 1));
}

// The number stands in the sentence like any other word.
bool EndsWithYear(const NumberedLine& n) {  // "The old mill, built in 1901", "The old mill (1901)"
  constexpr int kFirstYear = 1000, kLastYear = 2100;
  constexpr float kBlank = 1;  // of the line's height
  // Blanks below half the line's height are already closed in words, so "built in 1901" is one
  // long word and matches at once. The 2 allows for brackets: "(1901)" has six characters, no more
  // than 4 + 2, and then counts only if it follows the text by less than one line height.
  return n.number.value >= kFirstYear && n.number.value <= kLastYear && n.words.Count() > 0 &&
         (n.line.content().TextIn(n.words.Back()).size() > n.number.text.size() + 2 ||
          (n.words.Count() > 1 && n.LastGap() < kBlank * n.line.line_height));
}

// ---- Which reasons count

constexpr EntryReason kAfterWordWithoutLeader[] = {EndsWithMonth, IsProductVersion, EndsWithWebAddress};
constexpr EntryReason kAfterWord[] = {EndsWithComparison,  IsNameAndValue, IsMadeOfVariables,
                                      HasUnderlinedNumber, IsRowOfTable,   EndsWithMixedNumber};
constexpr EntryReason kBracketed[] = {EndsWithLongBrackets};
constexpr EntryReason kAfterHyphen[] = {IsNameOfStandard, IsPageNumberAlone, IsModelName};
// Asked whatever stands before the number, once the verdict shows that one was read.
constexpr EntryReason kOnPlainLines[] = {IsReference,    HasOnlyNumbers, LooksLikeCode, IsFullOfOperators,
                                         IsRowOfOptions, IsDate,         EndsWithDate,  EndsWithYear};

}  // namespace

bool IsNoContentsEntry(const LineEntry& line, const TrailingNumber& number) {
  constexpr float kWordGap = 0.5f;  // of the line's height
  // False means only that nothing speaks against the number. A leader outweighs all reasons, so
  // none of them has to look for one.
  if (number.verdict <= PageNumberReader::kMore || line.has_leader) return false;
  const NumberedLine numbered{line, number, WithoutGapsBelow(line.ink_ranges, kWordGap * line.line_height)};
  const auto holds = [&](std::span<const EntryReason> reasons) {
    return std::ranges::any_of(reasons, [&](EntryReason reason) { return reason(numbered); });
  };
  const int verdict = number.verdict;
  // Has to come before the test for links, or a linked web address that ends in digits would keep
  // its number.
  if (verdict == PageNumberReader::kAfterWord && holds(kAfterWordWithoutLeader)) return true;
  if (line.is_link) return false;
  return (verdict == PageNumberReader::kAfterWord && holds(kAfterWord)) ||
         (verdict == PageNumberReader::kBracketed && holds(kBracketed)) ||
         (verdict == PageNumberReader::kAfterHyphen && holds(kAfterHyphen)) || holds(kOnPlainLines);
}

// ---- Code

bool IsCodeText(std::u16string_view text) {
  constexpr std::u16string_view kKeywords[] = {u"break",   u"class",  u"continue", u"def",     u"enum",
                                               u"extends", u"final",  u"function", u"import",  u"interface",
                                               u"return",  u"static", u"struct",   u"typedef", u"yield"};
  // Compares beginnings only, not whole words: "definitions" counts because of "def".
  if (StartsWithAny(text, kKeywords)) return true;
  if (!text.empty() && IsOneOf(text[0], U",#")) return true;
  // Stops at the first character beyond ASCII, so signs behind it do not make the text code.
  for (size_t i = 0; i < text.size() && text[i] < 0x80; ++i) {
    if (IsOneOf(text[i], U"{}[]=")) return true;
    // These marks also occur in plain titles and count only right before a digit, as in "f(a,1)";
    // "atitle:one" is no code.
    if (IsOneOf(text[i], U":;,)") && base::IsAsciiDigit(CharAt(text, i + 1))) return true;
  }
  return false;
}

// Reads is_contents_entry and has_leader, so both must be settled before. The line remains an
// entry; only the flag is added.
void LineEntry::DetectCodeLine() { is_code_line = is_contents_entry && !has_leader && IsCodeText(text); }

void LineEntry::DetectTrailingNumberAfterGap() {
  if (!is_contents_entry || has_leader) return;
  const ReadingFrame& frame = content_->frame();
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    const CJXQDFLR_TextElement* inked = AsTextElement(content);
    if (!inked) continue;
    CJXQDFLR_Rect digit, before;
    const CJXQDFLR_IntRange characters = inked->GetCharIntRange();
    // Goes backwards through the element and ends at the first visible character before the
    // number. A blank with an empty box leaves before empty, so the search continues to the
    // character in front of it.
    for (int i = characters.end - 1; i >= characters.begin && before.IsEmpty(); --i) {
      if (IsInvalidCharCode(inked->GetCharCode(i))) continue;
      const CJXQDFLR_Rect box = inked->GetCharBBox(i);
      if (!base::IsAsciiDigit(inked->GetCharCodePoint(i))) {
        // Characters behind the number, such as a full stop, are passed over as long as no digit
        // has been found.
        if (!digit.IsEmpty()) before = box;
      } else if (!box.IsEmpty()) {
        // Replaced by each digit further to the front: in "c   12" it ends as the box of 1, and
        // the gap is measured from c to there.
        digit = box;
      }
    }
    // One element with such a gap is enough, and later ones cannot clear the flag.
    trailing_number_after_gap |= frame.GapAlong(before, digit) >= line_height;
  }
}

}  // namespace layout

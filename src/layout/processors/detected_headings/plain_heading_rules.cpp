// Which lines are headings, where neither a model nor bookmarks tell? Each list names its reasons.

#include <algorithm>
#include <cmath>
#include <ranges>

#include "layout/elements/element_access.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/page_numbers.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/detected_headings/heading_rules.h"
#include "layout/processors/detected_headings/plain_line.h"

namespace layout::plain_headings {
namespace {

using Reason = Rule<bool(const PlainLine&)>;

template <class Reasons>
bool HasAny(const Reasons& reasons, const PlainLine& place) {
  return AnyOf(place.line.element->GetRecognizeContext(), reasons, place);
}

bool HasLargeType(const PlainLine& place) { return IsMuchLarger(place.line.size, place.page.text_size); }

// ---- What is no heading, wherever it stands

bool RunsUpMargin(const PlainLine& place) {
  return place.line.element->GetOrientation().GetRotation() != BlockRotation::kUpright;
}

bool IsPartOfText(const PlainLine& place) {
  const int most_lines = HasLargeType(place) ? 3 : 2;
  const CJXQDFLR_StructureElement& element = *place.line.element;
  return place.line.line_count > most_lines || !IsOfParagraph(element) ||
         (place.line.line_count > 1 && !element.Is(StructureType::kParagraph));
}

bool EndsLikeText(const PlainLine& place) {
  constexpr CharSet kEnds = U".,;\u3002\uFF0C";
  return kEnds(place.line.text.back());
}

bool HasHardlyLetters(const PlainLine& place) {
  constexpr int kFewestLetters = 3;
  const std::u16string_view text = place.line.text;
  const auto is_cjk = [](char16_t c) { return IsCjkScript(GetUnicodeScript(c)); };
  return std::ranges::count_if(text, IsLetter) < kFewestLetters && !is_cjk(text.front()) &&
         !is_cjk(text.back());
}

// "Form 1234" in the corner of a form. The number of a chapter is shorter.
bool IsLargeByNumber(const PlainLine& place) {
  constexpr size_t kFewestCharacters = 3;
  const HeadingCandidate& line = place.line;
  CJXQ_WideString large;
  for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(*line.element)) {
    if (IsMuchLarger(GetElementFontSize(*text).value_or(line.size), place.page.text_size))
      large += text->GetText();
  }
  large = WithoutBlanks(large);
  const auto digits = std::ranges::count_if(large, IsDigitOfAnyWidth);
  return large.size() >= kFewestCharacters && large.size() < WithoutBlanks(line.text).size() && digits > 0 &&
         std::ranges::count_if(large, IsLetter) <= digits;
}

// "Send all forms to:". Titles that end so are numbered, or short and stand out.
bool ExpectsMore(const PlainLine& place) {
  constexpr size_t kLongestLabel = 50;
  const HeadingCandidate& line = place.line;
  const bool is_label = (line.looks_bold || HasLargeType(place)) && line.text.size() <= kLongestLabel;
  return kColons(line.text.back()) && !line.IsNumbered() && !is_label;
}

constexpr Reason kNoHeadings[] = {
    {"no heading: it runs up or down the margin", RunsUpMargin},
    {"no heading: part of a list or of a longer paragraph", IsPartOfText},
    {"no heading: it ends like text", EndsLikeText},
    {"no heading: more must follow its colon", ExpectsMore},
    {"no heading: hardly any letters", HasHardlyLetters},
    {"no heading: a telephone number or an account",
     [](const auto& place) { return IsMostlyNumber(place.line.text) && HasLongNumber(place.line.text); }},
    {"no heading: a mail or web address", [](const auto& place) { return HoldsInternetAddress(place.line); }},
    {"no heading: the number of the page",
     [](const auto& place) { return IsLabelledPageNumber(place.line.text); }},
    {"no heading: a caption", [](const auto& place) { return IsCaptionText(place.line.text); }},
    {"no heading: a note in brackets", [](const auto& place) { return IsInBrackets(place.line.text); }},
    {"no heading: a formula", [](const auto& place) { return IsFormula(place.line.text); }},
    {"no heading: only its number is large", IsLargeByNumber},
    {"no heading: wide gaps", [](const auto& place) { return HasWideGaps(place.line); }},
};

// Such a line may still go on from a heading.
constexpr Reason kNoBeginnings[] = {
    {"no heading: it begins with a small letter",
     [](const auto& place) { return BeginsSmall(place.line.text); }},
};

// ---- Over text

// Over small print, such as a footnote, all text is large: it must be so for its page.
bool StandsOut(const PlainLine& place, const HeadingCandidate& next) {
  constexpr float kLarger = 1.08f, kAsLarge = 0.95f;
  const HeadingCandidate& line = place.line;
  if (line.looks_bold && !next.looks_bold) return line.size > kAsLarge * next.size;
  return line.size > kLarger * std::max(next.size, place.page.text_size);
}

// Whether running text, a paragraph of a law, or the heading of a lower level, begins closely below. A date
// above a bold heading is less than that.
bool OpensText(const PlainLine& place) {
  if (!place.next) return false;
  const HeadingCandidate &line = place.line, &next = *place.next;
  if (next.text.front() == u'§') return true;
  const bool is_numbered = IsDigitOfAnyWidth(line.text.front());
  const bool is_lower_heading = next.is_heading && (line.looks_bold || is_numbered || !next.looks_bold);
  return (IsBodyText(next, place.page.candidates) || is_lower_heading) && !BeginsSmall(next.text) &&
         IsCloselyOver(line, next);
}

// The lines of a title often end by their sense: "Rules for the Use of the Boats" above "of the Society of
// Foxbury". The first line of the page may stand far above the text.
bool OpensTextInLines(const PlainLine& place) {
  const HeadingCandidate& line = place.line;
  const TitleLines title = FindTitleLines(place);
  return title.AreSeveral() && title.first == &line && title.below &&
         IsBodyText(*title.below, place.page.candidates) && !BeginsSmall(title.below->text) &&
         StandsOut(place, *title.below) && (IsCentred(line) || !place.above) &&
         (!place.above || IsCloselyOver(*title.last, *title.below));
}

constexpr Reason kHeadingsOverText[] = {
    {"heading: a title in several lines, over text", OpensTextInLines},
    {"heading: bold or larger, over text",
     [](const auto& place) { return OpensText(place) && StandsOut(place, *place.next); }},
    {"heading: a Roman number and capitals, over text",
     [](const auto& place) {
       return OpensText(place) && place.line.line_count == 1 && IsInCapitals(place.line.text);
     }},
};

// ---- In much larger type

// "12345 Berlin", "Total: 571.04 € plus tax", or the foot of a page, such as "206 Courts and Prisons".
constexpr Reason kNumbersOfOtherText[] = {
    {"no title: it begins with the number of a page",
     [](const auto& place) {
       constexpr size_t kPageNumber = 3;  // digits: a section has fewer, a year more
       const std::u16string_view text = place.line.text;
       const size_t digits = std::ranges::find_if_not(text, IsDigitOfAnyWidth) - text.begin();
       return digits == kPageNumber && digits < text.size() &&
              (text[digits] == u' ' || IsLetter(text[digits]));
     }},
    {"no title: it has a postcode or a telephone number",
     [](const auto& place) { return HasLongNumber(place.line.text); }},
    {"no title: an amount of money",
     [](const auto& place) {
       constexpr CharSet kCurrencies = U"€$£¥";
       const std::u16string_view text = place.line.text;
       const std::u16string_view value = text.substr(std::ranges::find_if(text, kColons) - text.begin());
       return kCurrencies(text.back()) || std::ranges::any_of(value, kCurrencies);
     }},
};

bool IsDayWithYear(const PlainLine& place) {
  constexpr size_t kDigitsOfYear = 4;
  const std::u16string_view text = place.line.text;
  return IsDigitOfAnyWidth(text.front()) && text.size() > kDigitsOfYear &&
         std::ranges::all_of(text.substr(text.size() - kDigitsOfYear), IsDigitOfAnyWidth);
}

constexpr float kOfTitlePage = 1.5f;

bool IsNameAboveAddress(const PlainLine& place) {
  return place.next && (HasLongNumber(place.next->text) || IsStreet(place.next->text)) &&
         place.line.size < kOfTitlePage * place.next->size;
}

// "SUMMER" above "1999" in yet larger type, as on posters.
bool IsWordAboveYear(const PlainLine& place) {
  return place.next && place.next->size > place.line.size &&
         std::ranges::all_of(place.next->text, IsDigitOfAnyWidth) &&
         place.line.spaced_text.find(u' ') == CJXQ_WideString::npos;
}

bool IsOverTextThatGoesOn(const PlainLine& place) {
  return !place.above && place.next && !place.line.IsNumbered() && !place.next->IsNumbered() &&
         BeginsSmall(place.next->text) && IsBodyText(*place.next, place.page.candidates);
}

bool IsOneOfSeveralLines(const PlainLine& place) {
  constexpr int kShortest = 6;  // "Sign" above "here" are a label
  const HeadingCandidate& line = place.line;
  const bool has_more =
      (place.next && AreClose(line, *place.next)) || (place.above && AreClose(*place.above, line));
  return has_more && (line.size < kOfTitlePage * place.page.text_size || line.text.GetLength() < kShortest);
}

// Addresses or other texts of several lines look like this one, or the numbers in a filled-in form.
bool IsLookOfText(const PlainLine& place) {
  constexpr int kFewestPairs = 2, kFewestNumbers = 3;
  int pairs = 0, numbers = 0;
  const HeadingCandidate* above = nullptr;
  for (const auto& other : place.page.candidates) {
    if (LookAlike(*other, place.line)) {
      pairs += above && AreClose(*above, *other);
      numbers += IsMostlyNumber(other->text);
    }
    above = other.get();
  }
  return pairs >= kFewestPairs || numbers >= kFewestNumbers;
}

// "Ann Clark" above "by: Ann Clark", or beside the same name in print.
bool IsSignature(const PlainLine& place) {
  constexpr int kFewestNames = 2;
  const CJXQ_WideString name = WithoutBlanks(place.line.text);
  const auto is_capital = [](char16_t c) { return GetCharClass(c) == base::CharClass::UpperLetter; };
  return place.above && std::ranges::count_if(name, is_capital) >= kFewestNames &&
         std::ranges::any_of(place.page.candidates, [&](const auto& other) {
           const CJXQ_WideString text = WithoutBlanks(other->text);
           return other.get() != &place.line && text.ends_with(name) &&
                  (text.size() == name.size() || kColons(text[text.size() - name.size() - 1]));
         });
}

constexpr Reason kNoTitles[] = {
    {"no title: a date", IsDayWithYear},
    {"no title: a name above an address", IsNameAboveAddress},
    {"no title: a word above a year", IsWordAboveYear},
    {"no title: text that goes on stands below", IsOverTextThatGoesOn},
    {"no title: one of several lines", IsOneOfSeveralLines},
    {"no title: other text looks like it", IsLookOfText},
    {"no title: a signature", IsSignature},
};

// It needs no text below: a table or a picture may follow.
bool IsTitle(const PlainLine& place) {
  return HasLargeType(place) && !HasAny(kNumbersOfOtherText, place) && !HasAny(kNoTitles, place);
}

// ---- Over other headings, and over tables

// "Rules of the house" above "for all guests": one heading in two lines. Where the type is that of the text,
// it is centred or not the only one.
bool GoesOnInHeading(const PlainLine& place) {
  constexpr int kFewestLetters = 10;  // "Sign" above "here" are a label
  constexpr int kFewestAlike = 3;
  const HeadingCandidate &line = place.line, *next = place.next;
  if (!next || !next->is_heading || next->in_heading || !AreClose(line, *next) ||
      (place.above && AreClose(*place.above, line)) ||
      line.text.GetLength() + next->text.GetLength() <= kFewestLetters) {
    return false;
  }
  int alike = 0;
  const HeadingCandidate* first = nullptr;
  for (const auto& second : place.page.candidates) {
    alike += first && second->is_heading && LookAlike(*first, line) && AreClose(*first, *second);
    first = second.get();
  }
  return HasLargeType(place) ||
         (line.looks_bold && ((IsCentred(line) && IsCentred(*next)) || alike >= kFewestAlike));
}

// A bold line that stands alone over a table. The sum below other entries is none, nor is the head of
// columns.
bool IsTitleOfTable(const PlainLine& place) {
  constexpr int kLongest = 60;
  const HeadingCandidate& line = place.line;
  return line.looks_bold && line.text.GetLength() <= kLongest &&
         !(place.above && IsNextLine(*place.above, line)) && !(place.next && AreClose(line, *place.next)) &&
         IsAloneOnItsBand(line, place.page.candidates) && FindTablesBelow(place).close;
}

constexpr Reason kOtherHeadings[] = {
    {"heading: a number of several levels", [](const auto& place) { return IsNumberedSection(place.line); }},
    {"heading: much larger type", IsTitle},
    {"heading: it goes on in the heading below", GoesOnInHeading},
    {"heading: bold, over a table", IsTitleOfTable},
};

// ---- Like other headings

// Below the caption of a table its first row begins.
bool MayBeOneOfSeveral(const PlainLine& place) {
  return place.may_be_heading && !IsOneOf(place.line.text.back(), U"!\uFF01") &&
         !(place.above && IsCaptionText(place.above->text)) && !HasAny(kNumbersOfOtherText, place);
}

// "Question 1" and "Question 2", each over a short line.
bool IsOneOfLoneLines(const PlainLine& place) {
  constexpr int kFewest = 2;
  const HeadingCandidate& line = place.line;
  const std::vector<const HeadingCandidate*>& lone = place.page.lone_lines;
  const auto is_like = [&](const HeadingCandidate* other) {
    return LookAlike(*other, line) && AreAligned(*other, line);
  };
  return std::ranges::find(lone, &line) != lone.end() && std::ranges::count_if(lone, is_like) >= kFewest;
}

// "Times:" above a short answer, on a page where "Place:" and "Costs:" are headings by what stands below
// them.
bool IsLikeOtherHeadings(const PlainLine& place) {
  constexpr float kLarger = 1.08f;
  const HeadingCandidate &line = place.line, *above = place.above, *next = place.next;
  const bool is_larger = line.size > kLarger * place.page.text_size;
  const int fewest = is_larger ? 1 : 2;
  const bool is_running_head = !above && next && IsNextLine(line, *next);
  if (!((line.looks_bold && !is_running_head) || is_larger) || (above && AreClose(*above, line)) ||
      (next && AreClose(line, *next))) {
    return false;
  }
  const auto looks_alike = [&](const auto& other) {
    const bool is_smaller = line.looks_bold && is_larger && other->looks_bold && other->size < line.size;
    return other->is_heading && !other->in_heading && (is_smaller || LookAlike(*other, line)) &&
           other->alignment == line.alignment && kColons(other->text.back()) == kColons(line.text.back());
  };
  return std::ranges::count_if(place.page.candidates, looks_alike) >= fewest && MayBeOneOfSeveral(place);
}

constexpr Reason kLikeHeadings[] = {
    {"heading: one of several bold lines that stand apart", IsOneOfLoneLines},
    {"heading: other headings look like it", IsLikeOtherHeadings},
};

// ---- Below a heading

constexpr Reason kFurtherLines[] = {
    {"heading: it goes on from the heading above",
     [](const auto& place) {
       const TitleLines title = FindTitleLines(place);
       return title.AreSeveral() && title.first != &place.line;
     }},
};

// ---- What only looks like a heading

// "Anna Miller and Robert Fox" below the title of a paper, and above an e-mail address or the abstract.
bool IsNamesOfAuthors(const PlainLine& place) {
  const HeadingCandidates& lines = place.page.candidates;
  const auto own = std::ranges::find(lines, &place.line, [](const auto& line) { return line.get(); });
  const auto is_title = [&](const auto& line) { return line->is_heading && line->size > place.line.size; };
  if (place.line.in_heading || std::none_of(lines.begin(), own, is_title)) return false;
  if (!MayBeNames(place.line.words)) return false;
  const auto text =
      std::find_if(std::next(own), lines.end(), [&](const auto& line) { return IsBodyText(*line, lines); });
  return IsListOfNames(place.line.words) || (text != lines.end() && BeginsAbstract((*text)->text)) ||
         std::any_of(std::next(own), text, [](const auto& line) {
           return line->text.find(u'@') != CJXQ_WideString::npos || BeginsAbstract(line->text);
         });
}

// "Ann B. Clark, Example University"
bool HasNameWithInitial(const PlainLine& place) {
  const std::u16string_view text = place.line.text;
  const auto is = [&](size_t index, base::CharClass wanted) { return GetCharClass(text[index]) == wanted; };
  if (text.find(u',') == text.npos) return false;
  for (size_t i = 1; i + 2 < text.size(); ++i) {
    if (is(i - 1, base::CharClass::LowerLetter) && is(i, base::CharClass::UpperLetter) &&
        text[i + 1] == u'.' && is(i + 2, base::CharClass::UpperLetter)) {
      return true;
    }
  }
  return false;
}

bool HasChineseNames(const PlainLine& place) {
  constexpr size_t kLongestName = 4;
  constexpr int kFewestNames = 3;
  const std::u16string_view text = place.line.text;
  if (place.line.IsNumbered() || text.find_first_of(u".\u00B7") != text.npos) return false;
  int names = 0;
  bool is_spaced_out = true;  // a title, letter by letter
  for (const auto name : std::views::split(std::u16string_view(place.line.spaced_text), u' ')) {
    const auto length = static_cast<size_t>(std::ranges::size(name));
    if (length > kLongestName) return false;
    is_spaced_out = is_spaced_out && length == 1;
    ++names;
  }
  return names >= kFewestNames && !is_spaced_out && IsCjkScript(GetUnicodeScript(text.front()));
}

// Codes of a font that does not say what it shows.
bool IsUnreadable(std::u16string_view text) {
  return std::ranges::any_of(text, [](char16_t c) { return base::InRange(c, 0xDB80, 0xDBFF); });
}

// "P.O. Box 12" and "Hillside, CA 12345", which earlier steps take for numbered lines or titles.
bool IsAddress(const PlainLine& place) {
  const std::u16string_view text = place.line.text;
  return !IsUnreadable(text) &&
         (text.find(u"P.O.") != text.npos || (text.find(u',') != text.npos && HasLongNumber(text)));
}

// "14 May 2021" on a cover.
bool IsDayOfCover(std::u16string_view text) {
  constexpr size_t kDigitsOfYear = 4;
  const size_t month = std::ranges::find_if_not(text, IsDigitOfAnyWidth) - text.begin();
  return (month == 1 || month == 2) && text.size() > month + kDigitsOfYear &&
         std::ranges::count_if(text, IsDigitOfAnyWidth) == int(month + kDigitsOfYear) &&
         std::ranges::all_of(text.substr(text.size() - kDigitsOfYear), IsDigitOfAnyWidth);
}

bool IsDay(const PlainLine& place) {  // "May 1, 2020"
  constexpr int kShortestMonth = 3, kLongestMonth = 9;
  const std::u16string_view text = place.line.text;
  const auto letters = std::ranges::count_if(text, IsLetter);
  return !IsUnreadable(text) && letters <= kLongestMonth &&
         (ContainsDateText(text) || (place.may_be_author && letters >= kShortestMonth && IsDayOfCover(text)));
}

// "Confidential" at the head of a page and again at its foot is a marking.
bool IsAgainAtFoot(const PlainLine& place) {
  constexpr float kFoot = 0.1f;  // of the page
  if (place.above) return false;
  const CJXQDFLR_Rect page = place.line.element->GetRecognizeContext().GetPageRect();
  const CJXQ_WideString text = WithoutBlanks(place.line.text);
  return std::ranges::any_of(place.page.candidates, [&](const auto& other) {
    return other.get() != &place.line && LookAlike(*other, place.line) &&
           BoxOf(*other->element).top < page.bottom + kFoot * page.Height() &&
           WithoutBlanks(other->text).ends_with(text);
  });
}

bool GoesOnFromAbove(const PlainLine& place) {
  return place.above && !place.above->is_heading && AreClose(*place.above, place.line) &&
         !(place.line.IsNumbered() && place.line.in_heading);
}

// The row may have been taken for an item, but not for running text, whose blanks may be wide, too.
bool IsHeadOfTable(const PlainLine& place) {
  const HeadingCandidate* next = place.next;
  const bool has_text_below =
      !next || (IsOfParagraph(*next->element) && IsBodyText(*next, place.page.candidates));
  if (!has_text_below && IsCloselyOver(place.line, *next) && HeadsColumns(place.line, *next->element))
    return true;
  const CJXQDFLR_StructureElement* table = FindTablesBelow(place).close;
  const StructureList rows = table ? CollectDescendants(*table, StructureType::kTableRow) : StructureList();
  return !rows.empty() && HeadsColumns(place.line, *rows.front());
}

// It stands closely below a chart, in the middle.
bool IsNameOfAxis(const PlainLine& place) {
  constexpr float kClose = 1;         // type sizes
  constexpr float kOffCentre = 0.1f;  // of the chart's width: its labels stand at the left
  const CJXQDFLR_Rect line = BoxOf(*place.line.element);
  const ReadingFrame frame(place.line.element->GetOrientation());
  return std::ranges::any_of(CollectDescendants(place.page.root, StructureType::kDecoration),
                             [&](const CJXQDFLR_StructureElement* chart) {
                               const CJXQDFLR_Rect box = BoxOf(*chart);
                               const CJXQDFLR_FloatRange axis = frame.Along(box), name = frame.Along(line);
                               const float gap = frame.GapAcross(box, line);
                               return IsDecoratedAs(*chart, {Decoration::kAxisChart}) &&
                                      axis.Contains(name) &&
                                      std::fabs(axis.Center() - name.Center()) < kOffCentre * axis.Length() &&
                                      std::fabs(gap) < kClose * place.line.size;
                             });
}

constexpr Reason kOtherTexts[] = {
    {"other text: authors below the title",
     [](const auto& place) { return place.may_be_author && IsNamesOfAuthors(place); }},
    {"other text: authors",
     [](const auto& place) { return place.may_be_author && HasNameWithInitial(place); }},
    {"other text: authors with Chinese names",
     [](const auto& place) {
       return place.may_be_author && !place.line.in_heading && HasChineseNames(place);
     }},
    {"other text: an address", IsAddress},
    {"other text: a date", IsDay},
    {"other text: it stands at the foot of the page, too", IsAgainAtFoot},
    {"other text: it goes on from the line above", GoesOnFromAbove},
    {"other text: the head of a table", IsHeadOfTable},
    {"other text: the name of an axis", IsNameOfAxis},
};

}  // namespace

bool MayBePartOfHeading(const PlainLine& place) {
  return place.line.IsWorthAsking() && !HasAny(kNoHeadings, place);
}

bool MayBePlainHeading(const PlainLine& place) {
  return place.may_be_part_of_heading && !HasAny(kNoBeginnings, place);
}

bool IsFurtherLineOfHeading(const PlainLine& place) {
  return place.may_be_part_of_heading && place.above && place.above->is_heading &&
         HasAny(kFurtherLines, place);
}

// The head of a page is none.
bool IsLoneLine(const PlainLine& place) {
  const HeadingCandidate &line = place.line, *above = place.above, *next = place.next;
  return above && next && line.looks_bold && !next->looks_bold && !IsNextLine(*above, line) &&
         StandsOut(place, *next) && IsCloselyOver(line, *next) && MayBeOneOfSeveral(place) &&
         IsAloneOnItsBand(line, place.page.candidates);
}

// A running head that no other sign told stands above a rule, and is but a little larger than the text.
bool IsAboveRuleOfPage(const PlainLine& place) {
  constexpr float kMuchLarger = 1.3f, kAcross = 0.9f;
  if (place.above || !place.next || place.line.looks_bold || place.line.IsNumbered() ||
      place.line.size > kMuchLarger * place.page.text_size) {
    return false;
  }
  const CJXQDFLR_Rect line = BoxOf(*place.line.element), below = BoxOf(*place.next->element);
  bool has_rule = false;
  ForEachContentElement(place.page.root, [&](const CJXQDFLR_ContentElement& content) {
    const CJXQDFLR_Rect box = BoxOf(content);
    has_rule |= box.IsRuleLike() && box.top < line.bottom && box.bottom > below.top &&
                box.Width() > kAcross * below.Width();
  });
  return has_rule;
}

// Without a text below it, it opens a table.
bool IsPlainHeading(const PlainLine& place) {
  return place.may_be_heading && !IsAboveRuleOfPage(place) &&
         (HasAny(kHeadingsOverText, place) ||
          ((place.next || FindTablesBelow(place).has_any) && HasAny(kOtherHeadings, place)));
}

bool IsLikePlainHeadings(const PlainLine& place) { return HasAny(kLikeHeadings, place); }

bool IsOtherText(const PlainLine& place) { return HasAny(kOtherTexts, place); }

}  // namespace layout::plain_headings

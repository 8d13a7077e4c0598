#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <ranges>

#include "base/text/unicode_classes.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/characters/page_numbers.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/detected_headings/heading_detector.h"
#include "layout/processors/detected_headings/heading_rules.h"

namespace layout {
namespace {

using Candidate = HeadingCandidate;

bool IsOfParagraph(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* owner = element.GetOwner();
  return element.Is(StructureType::kParagraph) || (owner && owner->Is(StructureType::kParagraph));
}

bool BeginsSmall(const Candidate& line) {
  return GetCharClass(line.text.front()) == base::CharClass::LowerLetter;
}

bool IsLetter(char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; }

// "results_3.xlsx" and "main.c", but not "Example.io".
bool IsFileName(std::u16string_view text) {
  constexpr size_t kOfWebSites = 2, kLongest = 5;
  const size_t dot = text.rfind(u'.');
  if (dot == text.npos || dot == 0 || text.find(u' ') != text.npos) return false;
  const std::u16string_view type = text.substr(dot + 1);
  const auto is_small = [](char16_t c) { return GetCharClass(c) == base::CharClass::LowerLetter; };
  return type.size() != kOfWebSites && type.size() <= kLongest && std::ranges::any_of(type, is_small) &&
         std::ranges::all_of(type, [&](char16_t c) { return is_small(c) || IsDigitOfAnyWidth(c); });
}

// "(amount in words)", as below a line to fill in.
bool IsNote(std::u16string_view text) {
  return IsOneOf(text.front(), U"(\uFF08") && IsOneOf(text.back(), U")\uFF09");
}

constexpr CharSet kColons = U":\uFF1A";

// "Guests:" below "Place: Town hall" and the like, where nobody filled in a name.
bool IsEmptyEntry(const Candidate& line, const Candidate* above) {
  constexpr size_t kLongestName = 20;
  if (!above || !kColons(line.text.back())) return false;
  const std::u16string_view text = above->text;
  const size_t colon = std::ranges::find_if(text, kColons) - text.begin();
  return colon > 0 && colon <= kLongestName && colon + 1 < text.size() && IsLetter(text[colon - 1]);
}

// "Table 3: Results"
bool IsCaption(const Candidate& line) {
  CJXQ_WideString letters = WithoutBlanks(line.text);
  letters.MakeLower();
  return IsNumberedCaption(letters);
}

// Words with a date, a few hyphens or brackets are none.
bool IsFormula(std::u16string_view text) {
  constexpr float kMostlyLetters = 0.5f;
  const auto letters = static_cast<float>(std::ranges::count_if(text, IsLetter));
  return LooksLikeNumberOrFormula(text) &&
         (letters < kMostlyLetters * static_cast<float>(text.size()) || text.find(u'=') != text.npos);
}

bool IsMuchLarger(float size, float text_size) {
  constexpr float kMuchLarger = 1.25f;
  return size >= kMuchLarger * text_size;
}
bool IsMuchLarger(const Candidate& line, float text_size) { return IsMuchLarger(line.size, text_size); }

// A telephone number, or an account.
bool IsMostlyNumber(std::u16string_view text) {
  return std::ranges::count_if(text, IsDigitOfAnyWidth) > std::ranges::count_if(text, IsLetter);
}

// "Form 1234" in the corner of a form, where only the number is large. That of a chapter is shorter.
bool IsLargeByNumber(const Candidate& line, float text_size) {
  constexpr size_t kFewestCharacters = 3;
  CJXQ_WideString large;
  for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(*line.element)) {
    if (IsMuchLarger(GetElementFontSize(*text).value_or(line.size), text_size)) large += text->GetText();
  }
  large = WithoutBlanks(large);
  const auto digits = std::ranges::count_if(large, IsDigitOfAnyWidth);
  return large.size() >= kFewestCharacters && large.size() < WithoutBlanks(line.text).size() && digits > 0 &&
         std::ranges::count_if(large, IsLetter) <= digits;
}

bool ReadsAsHeading(const Candidate& line, float text_size) {
  constexpr CharSet kEnds = U".,;\u3002\uFF0C";
  constexpr int kFewestLetters = 3;
  constexpr size_t kLongestLabel = 50;
  const std::u16string_view text = line.text;
  const auto letters_in_text = std::ranges::count_if(text, IsLetter);
  const auto is_cjk = [](char16_t c) { return IsCjkScript(GetUnicodeScript(c)); };
  const bool is_short = letters_in_text < kFewestLetters && !is_cjk(text.front()) && !is_cjk(text.back());
  const bool is_label = (line.all_bold || IsMuchLarger(line, text_size)) && text.size() <= kLongestLabel;
  const bool is_address = text.find(u"://") != text.npos;
  if (is_address || IsFileName(text) || IsNote(text) || IsLabelledPageNumber(text) ||
      (kColons(text.back()) && !is_label)) {
    return false;
  }
  return !BeginsSmall(line) && !kEnds(text.back()) && !is_short && !IsMostlyNumber(text) &&
         !IsCaption(line) && !ContainsDateText(text) && !IsFormula(text) && !LooksLikeCode(text) &&
         !IsLargeByNumber(line, text_size);
}

// The type size of the page's text: half of the characters are no larger.
float MedianSize(const HeadingCandidates& candidates) {
  std::map<float, int> characters;
  int rest = 0;
  for (const auto& line : candidates) {
    characters[line->size] += line->text.GetLength();
    rest += line->text.GetLength();
  }
  rest /= 2;
  for (const auto& [size, count] : characters) {
    if ((rest -= count) <= 0) return size;
  }
  return 0;
}

// Over small print, such as a footnote, all text is large: it must be so for its page.
bool StandsOut(const Candidate& line, const Candidate& next, float text_size) {
  constexpr float kLarger = 1.08f, kAsLarge = 0.95f;
  if (line.all_bold && !next.all_bold) return line.size > kAsLarge * next.size;
  return line.size > kLarger * std::max(next.size, text_size);
}

bool LookAlike(const Candidate& a, const Candidate& b) {
  constexpr float kSameSize = 0.05f;
  return a.all_bold == b.all_bold && std::fabs(a.size - b.size) < kSameSize * a.size;
}

bool IsNextLine(const Candidate& above, const Candidate& line) {
  constexpr float kNextLine = 1;  // type sizes
  const CJXQDFLR_Rect box = BoxOf(*line.element), other = BoxOf(*above.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(other, box);
  return frame.Along(box).Intersects(frame.Along(other)) && gap > -line.size && gap < kNextLine * line.size;
}

// Whether two lines that look alike follow each other, as those of an address do.
bool AreClose(const Candidate& above, const Candidate& line) {
  return LookAlike(line, above) && IsNextLine(above, line);
}

// A tab may follow the number.
bool HasWideGaps(const Candidate& line) {
  const auto has_gap = [&](const CJXQDFLR_StructureElement* part) {
    return !LineGapsWithinLimit(*part, line.size, line.alignment, line.LabelLength());
  };
  return line.element->Is(StructureType::kLine) ? has_gap(line.element)
                                                : std::ranges::any_of(Children(*line.element), has_gap);
}

// Running text has many lines, long ones, or ends as a sentence does. Addresses, signatures and what stands
// below the names of authors have a few short or centred lines.
bool IsBodyText(const Candidate& line, const HeadingCandidates& candidates) {
  constexpr int kFewLines = 4;
  constexpr float kLongLine = 20;  // type sizes
  constexpr int kSentence = 20;
  constexpr CharSet kSentenceEnds = U".:?!\u3002\uFF1A";
  const CJXQDFLR_StructureElement* block = line.element->GetOwner();
  if (line.line_count > kFewLines || (block && block->Is(StructureType::kListItem))) return true;
  const Candidate* last = &line;
  if (line.element->Is(StructureType::kLine) && block) last = candidates.Find(Children(*block).back());
  if (last && (last != &line || line.text.GetLength() > kSentence) && kSentenceEnds(last->text.back()))
    return true;
  const ReadingFrame frame(line.element->GetOrientation());
  return line.line_count > 1 && line.alignment != HeadingAlignment::kCentred &&
         frame.Along(BoxOf(*line.element)).Length() > kLongLine * line.size;
}

// The label of a drawing stands anywhere over the text below it.
bool IsAlignedOver(CJXQDFLR_FloatRange line, CJXQDFLR_FloatRange text, float size) {
  constexpr float kNear = 2, kIndent = 0.4f;  // type sizes, and of the text's length
  return line.Intersects(text) && (line.lo - text.lo < std::max(kIndent * text.Length(), kNear * size) ||
                                   std::fabs(line.Center() - text.Center()) < kNear * size ||
                                   std::fabs(line.hi - text.hi) < kNear * size);
}

bool IsCloselyOver(const Candidate& line, const Candidate& next) {
  constexpr float kFarBelow = 3;  // type sizes
  const CJXQDFLR_Rect box = BoxOf(*line.element), below = BoxOf(*next.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(box, below);
  return IsAlignedOver(frame.Along(box), frame.Along(below), line.size) && gap > -line.size &&
         gap < kFarBelow * line.size;
}

// Whether running text, a paragraph of a law, or the heading of a lower level, begins closely below. A date
// above a bold heading is less than that.
bool OpensText(const Candidate& line, const Candidate& next, const HeadingCandidates& candidates) {
  if (next.text.front() == u'§') return true;
  const bool is_numbered = IsDigitOfAnyWidth(line.text.front());
  const bool is_lower_heading = next.is_heading && (line.all_bold || is_numbered || !next.all_bold);
  return (IsBodyText(next, candidates) || is_lower_heading) && !BeginsSmall(next) &&
         IsCloselyOver(line, next);
}

// "Ann B. Clark, Example University", or Chinese names side by side.
bool IsOfNames(const Candidate& line) {
  const std::u16string_view text = line.text;
  const auto is = [&](size_t index, base::CharClass wanted) { return GetCharClass(text[index]) == wanted; };
  if (text.find(u',') != text.npos) {
    for (size_t i = 1; i + 2 < text.size(); ++i) {
      if (is(i - 1, base::CharClass::LowerLetter) && is(i, base::CharClass::UpperLetter) &&
          text[i + 1] == u'.' && is(i + 2, base::CharClass::UpperLetter)) {
        return true;
      }
    }
  }
  if (line.IsNumbered() || text.find_first_of(u".\u00B7") != text.npos) return false;
  constexpr size_t kLongestName = 4;
  constexpr int kFewestNames = 3;
  int names = 0;
  bool is_spaced_out = true;  // a title, letter by letter
  for (const auto name : std::views::split(std::u16string_view(line.spaced_text), u' ')) {
    const auto length = static_cast<size_t>(std::ranges::size(name));
    if (length > kLongestName) return false;
    is_spaced_out = is_spaced_out && length == 1;
    ++names;
  }
  return names >= kFewestNames && !is_spaced_out && IsCjkScript(GetUnicodeScript(text.front()));
}

// "2.1 Title", but neither "10.30 Lunch" nor "1.5.2020 Meeting".
bool IsNumberedSection(const Candidate& line) {
  constexpr int kMinutes = 5, kGreatest = 99;
  if (line.numbering.form != LabelForm::kMultiLevel || line.numbering.kind != NumberingKind::kDigit ||
      line.line_count != 1) {
    return false;
  }
  const std::u16string_view text = line.text;
  const std::vector<int> numbers = EvalMultiLevelLabelNumbers(text.substr(0, line.LabelLength()));
  const size_t title = text.find_first_not_of(u' ', line.LabelLength());
  if (numbers.size() < 2 || title == text.npos || std::ranges::max(numbers) > kGreatest) return false;
  const bool is_time =
      numbers.size() == 2 && (numbers[1] == 0 || (numbers[1] > 9 && numbers[1] % kMinutes == 0));
  // "3. 2つ以上" begins with a quantity: the blank behind the last level tells.
  const bool is_cjk = IsCjkScript(GetUnicodeScript(text[title]));
  const bool is_apart = numbers.size() > 2 || title > size_t(line.LabelLength()) ||
                        (line.spaced_text.size() > title && line.spaced_text[title] == u' ');
  return !is_time && IsLetter(text[title]) && GetCharClass(text[title]) != base::CharClass::LowerLetter &&
         (!is_cjk || is_apart);
}

// A postcode or a telephone number, but not "No. 052273" with its sign.
bool HasLongNumber(std::u16string_view text) {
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

// "12345 Berlin", "Total: 571.04 € plus tax", or the foot of a page, such as "206 Courts and Prisons".
bool HasNumberOfOtherText(std::u16string_view text) {
  constexpr CharSet kCurrencies = U"€$£¥";
  constexpr size_t kPageNumber = 3;  // digits: a section has fewer, a year more
  const size_t digits = std::ranges::find_if_not(text, IsDigitOfAnyWidth) - text.begin();
  const bool has_page_number =
      digits == kPageNumber && digits < text.size() && (text[digits] == u' ' || IsLetter(text[digits]));
  const std::u16string_view value = text.substr(std::ranges::find_if(text, kColons) - text.begin());
  return has_page_number || HasLongNumber(text) || kCurrencies(text.back()) ||
         std::ranges::any_of(value, kCurrencies);
}

// "High Street 12", "Station Rd. 5"
bool IsStreet(std::u16string_view text) {
  constexpr size_t kLongest = 30, kFewestDigits = 2, kMostDigits = 3;
  const size_t number = std::ranges::find_if(text, IsDigitOfAnyWidth) - text.begin();
  const size_t digits = text.size() - number;
  return text.size() <= kLongest && kFewestDigits <= digits && digits <= kMostDigits &&
         std::ranges::all_of(text.substr(number), IsDigitOfAnyWidth) && number > 0 &&
         std::ranges::all_of(text.substr(0, number),
                             [](char16_t c) { return IsLetter(c) || IsOneOf(c, U" .-"); });
}

// "Ann Clark" above "by: Ann Clark", or beside the same name in print.
bool IsSignature(const Candidate& line, const HeadingCandidates& candidates) {
  constexpr int kFewestNames = 2;
  const CJXQ_WideString name = WithoutBlanks(line.text);
  const auto is_capital = [](char16_t c) { return GetCharClass(c) == base::CharClass::UpperLetter; };
  return std::ranges::count_if(name, is_capital) >= kFewestNames &&
         std::ranges::any_of(candidates, [&](const auto& other) {
           const CJXQ_WideString text = WithoutBlanks(other->text);
           return other.get() != &line && text.ends_with(name) &&
                  (text.size() == name.size() || kColons(text[text.size() - name.size() - 1]));
         });
}

// "SUMMER" above "1999" in yet larger type, as on posters.
bool IsWordAboveYear(const Candidate& line, const Candidate& next) {
  return next.size > line.size && std::ranges::all_of(next.text, IsDigitOfAnyWidth) &&
         line.spaced_text.find(u' ') == line.spaced_text.npos;
}

// Whether addresses or other texts of several lines look like this one, or the numbers in a filled-in form.
bool IsLookOfText(const Candidate& line, const HeadingCandidates& candidates) {
  constexpr int kFewestPairs = 2, kFewestNumbers = 3;
  int pairs = 0, numbers = 0;
  const Candidate* above = nullptr;
  for (const auto& other : candidates) {
    if (LookAlike(*other, line)) {
      pairs += above && AreClose(*above, *other);
      numbers += IsMostlyNumber(other->text);
    }
    above = other.get();
  }
  return pairs >= kFewestPairs || numbers >= kFewestNumbers;
}

// A line in much larger type needs no text below: a table or a picture may follow. But it is none of several
// lines that look alike, nor a date, a name above an address, or a running head over text that goes on.
bool IsTitle(const Candidate& line, const Candidate* above, const Candidate* next, float text_size,
             const HeadingCandidates& candidates) {
  constexpr float kOfTitlePage = 1.5f;
  constexpr size_t kShortest = 6;  // of two lines: "Sign" above "here" are a label
  constexpr size_t kDigitsOfYear = 4;
  const std::u16string_view text = line.text;
  const bool is_date = IsDigitOfAnyWidth(text.front()) && text.size() > kDigitsOfYear &&
                       std::ranges::all_of(text.substr(text.size() - kDigitsOfYear), IsDigitOfAnyWidth);
  const bool is_running_head = !above && next && !line.IsNumbered() && !next->IsNumbered() &&
                               BeginsSmall(*next) && IsBodyText(*next, candidates);
  const bool is_question = line.line_count > 1 && IsOneOf(text.back(), U"?？");
  const bool belongs_to_next =
      next &&
      (((HasLongNumber(next->text) || IsStreet(next->text)) && line.size < kOfTitlePage * next->size) ||
       IsWordAboveYear(line, *next));
  const bool is_one_of_several = (next && AreClose(line, *next)) || (above && AreClose(*above, line));
  return IsMuchLarger(line, text_size) && !is_date && !is_question && !HasNumberOfOtherText(text) &&
         !belongs_to_next && !is_running_head &&
         !(is_one_of_several && (line.size < kOfTitlePage * text_size || text.size() < kShortest)) &&
         !IsLookOfText(line, candidates) && !(above && IsSignature(line, candidates));
}

// "II. RESULTS", also in small capitals: of the text's size and weight.
bool IsInCapitals(const Candidate& line) {
  constexpr int kFewestCapitals = 4;
  const auto count = [&](base::CharClass wanted) {
    return std::ranges::count_if(line.text, [&](char16_t c) { return GetCharClass(c) == wanted; });
  };
  const std::u16string_view text = line.text;
  const size_t number = std::min(text.find_first_not_of(u"IVX"), text.size());
  return line.line_count == 1 && number > 0 && number < text.size() && text[number] == u'.' &&
         count(base::CharClass::UpperLetter) >= kFewestCapitals && count(base::CharClass::LowerLetter) == 0;
}

// Text that runs up or down the margin is none.
bool MayBeHeading(const Candidate& line, float text_size) {
  const int most_lines = IsMuchLarger(line, text_size) ? 3 : 2;
  return line.IsWorthAsking() && line.element->GetOrientation().GetRotation() == BlockRotation::kUpright &&
         line.line_count <= most_lines &&
         (line.line_count == 1 || line.element->Is(StructureType::kParagraph)) &&
         IsOfParagraph(*line.element) && ReadsAsHeading(line, text_size) && !HasWideGaps(line);
}

// Whether no text like it stands beside the line, as the heads of other columns do.
bool IsAloneOnItsBand(const Candidate& line, const HeadingCandidates& candidates) {
  const ReadingFrame frame(line.element->GetOrientation());
  const CJXQDFLR_FloatRange band = frame.Across(BoxOf(*line.element));
  return std::ranges::none_of(candidates, [&](const auto& other) {
    return other.get() != &line && LookAlike(*other, line) &&
           RangesOverlap(band, frame.Across(BoxOf(*other->element)));
  });
}

// "Rules of the house" above "for all guests": one heading in two lines. Where the type is that of the text,
// it is centred or not the only one.
bool GoesOnInHeading(const Candidate& line, const Candidate* above, const Candidate& next, float text_size,
                     const HeadingCandidates& candidates) {
  constexpr int kFewestLetters = 10;  // "Sign" above "here" are a label
  constexpr int kFewestAlike = 3;
  if (!next.is_heading || next.in_heading || !AreClose(line, next) || (above && AreClose(*above, line)) ||
      line.text.GetLength() + next.text.GetLength() <= kFewestLetters) {
    return false;
  }
  int alike = 0;
  const Candidate* first = nullptr;
  for (const auto& second : candidates) {
    alike += first && second->is_heading && LookAlike(*first, line) && AreClose(*first, *second);
    first = second.get();
  }
  const bool is_centred =
      line.alignment == HeadingAlignment::kCentred && next.alignment == HeadingAlignment::kCentred;
  return IsMuchLarger(line, text_size) || (line.all_bold && (is_centred || alike >= kFewestAlike));
}

struct TablesBelow {
  bool has_any = false;
  // One that begins closely below where the line does, or is centred there, in type no larger.
  const CJXQDFLR_StructureElement* close = nullptr;
};

TablesBelow FindTablesBelow(const Candidate& line, const CJXQDFLR_StructureElement& page) {
  constexpr float kClose = 3;  // type sizes
  constexpr float kAsLarge = 0.95f;
  const CJXQDFLR_Rect box = BoxOf(*line.element);
  const ReadingFrame frame(line.element->GetOrientation());
  TablesBelow below;
  for (const CJXQDFLR_StructureElement* table : CollectDescendants(page, StructureType::kTable)) {
    const CJXQDFLR_FloatRange along = frame.Along(BoxOf(*table));
    const float gap = frame.GapAcross(box, BoxOf(*table));
    if (gap <= 0 || !frame.Along(box).Intersects(along)) continue;
    below.has_any = true;
    if (gap < kClose * line.size && IsAlignedOver(frame.Along(box), along, line.size) &&
        line.size > kAsLarge * MeanFontSize(*table).value_or(0)) {
      below.close = table;
    }
  }
  return below;
}

// A bold line that stands alone over a table. The sum below other entries is none, nor is the head of
// columns.
bool IsTitleOfTable(const Candidate& line, const Candidate* above, const Candidate* next,
                    const HeadingCandidates& candidates) {
  constexpr int kLongest = 60;
  return line.all_bold && line.text.GetLength() <= kLongest && !(above && IsNextLine(*above, line)) &&
         !(next && (AreClose(line, *next) || IsWordAboveYear(line, *next))) &&
         IsAloneOnItsBand(line, candidates);
}

// Without a text below it, it opens a table.
bool IsPlainHeading(const Candidate& line, const Candidate* above, const Candidate* next, float text_size,
                    const HeadingCandidates& candidates, const CJXQDFLR_StructureElement& page) {
  if (!MayBeHeading(line, text_size)) return false;
  if (next && (StandsOut(line, *next, text_size) || IsInCapitals(line)) && OpensText(line, *next, candidates))
    return true;
  const TablesBelow tables = FindTablesBelow(line, page);
  if (IsEmptyEntry(line, above) || (!next && !tables.has_any)) return false;
  return IsNumberedSection(line) || IsTitle(line, above, next, text_size, candidates) ||
         (next && GoesOnInHeading(line, above, *next, text_size, candidates)) ||
         (tables.close && IsTitleOfTable(line, above, next, candidates));
}

// Below the caption of a table its first row begins.
bool MayBeOneOfSeveral(const Candidate& line, const Candidate* above, float text_size) {
  return MayBeHeading(line, text_size) && !IsOneOf(line.text.back(), U"!\uFF01") &&
         !HasNumberOfOtherText(line.text) && !(above && IsCaption(*above));
}

// "Times:" above a short answer, on a page where "Place:" and "Costs:" are headings by what stands below
// them.
bool IsLikeOtherHeadings(const Candidate& line, const Candidate* above, const Candidate* next,
                         float text_size, const HeadingCandidates& candidates) {
  constexpr float kLarger = 1.08f;
  const bool is_larger = line.size > kLarger * text_size;
  const int fewest = is_larger ? 1 : 2;
  const bool is_running_head = !above && next && IsNextLine(line, *next);
  if (!((line.all_bold && !is_running_head) || is_larger) || !MayBeOneOfSeveral(line, above, text_size) ||
      (above && AreClose(*above, line)) || (next && AreClose(line, *next))) {
    return false;
  }
  const auto looks_alike = [&](const auto& other) {
    const bool is_smaller = line.all_bold && is_larger && other->all_bold && other->size < line.size;
    return other->is_heading && !other->in_heading && (is_smaller || LookAlike(*other, line)) &&
           other->alignment == line.alignment && kColons(other->text.back()) == kColons(line.text.back());
  };
  return std::ranges::count_if(candidates, looks_alike) >= fewest;
}

// Bold lines that stand apart, each over text that is not bold. The head of a page is none.
std::vector<const Candidate*> FindLoneLines(const HeadingCandidates& candidates, float text_size) {
  std::vector<const Candidate*> lone;
  const Candidate *above = nullptr, *line = nullptr;
  for (const auto& next : candidates) {
    if (above && line->all_bold && !next->all_bold && !IsNextLine(*above, *line) &&
        StandsOut(*line, *next, text_size) && IsCloselyOver(*line, *next) &&
        MayBeOneOfSeveral(*line, above, text_size) && IsAloneOnItsBand(*line, candidates)) {
      lone.push_back(line);
    }
    above = std::exchange(line, next.get());
  }
  return lone;
}

// "Question 1" and "Question 2", each over a short line.
bool IsOneOfSeveral(const Candidate& line, const std::vector<const Candidate*>& lone) {
  constexpr int kFewest = 2;
  const auto is_like = [&](const Candidate* other) {
    return LookAlike(*other, line) && other->alignment == line.alignment &&
           (line.alignment == HeadingAlignment::kCentred || std::fabs(other->start - line.start) < line.size);
  };
  return std::ranges::find(lone, &line) != lone.end() && std::ranges::count_if(lone, is_like) >= kFewest;
}

// A running head that no other sign told stands above a rule, and is but a little larger than the text.
bool IsAboveRuleOfPage(const Candidate& first, const Candidate& next, float text_size,
                       const CJXQDFLR_StructureElement& page) {
  constexpr float kMuchLarger = 1.3f, kAcross = 0.9f;
  if (first.all_bold || first.size > kMuchLarger * text_size) return false;
  const CJXQDFLR_Rect line = BoxOf(*first.element), below = BoxOf(*next.element);
  bool has_rule = false;
  ForEachContentElement(page, [&](const CJXQDFLR_ContentElement& content) {
    const CJXQDFLR_Rect box = BoxOf(content);
    has_rule |= box.IsRuleLike() && box.top < line.bottom && box.bottom > below.top &&
                box.Width() > kAcross * below.Width();
  });
  return has_rule;
}

// "Confidential" at the head of a page and again at its foot is a marking.
bool IsAgainAtFoot(const Candidate& first, const HeadingCandidates& candidates) {
  constexpr float kFoot = 0.1f;  // of the page
  const CJXQDFLR_Rect page = first.element->GetRecognizeContext().GetPageRect();
  const CJXQ_WideString text = WithoutBlanks(first.text);
  return std::ranges::any_of(candidates, [&](const auto& other) {
    return other.get() != &first && LookAlike(*other, first) &&
           BoxOf(*other->element).top < page.bottom + kFoot * page.Height() &&
           WithoutBlanks(other->text).ends_with(text);
  });
}

// From the bottom, since a heading may open another one.
void MarkPlainHeadings(const HeadingCandidates& candidates, float text_size,
                       const CJXQDFLR_StructureElement& page) {
  const Candidate* next = nullptr;
  for (auto place = candidates.end(); place != candidates.begin();) {
    Candidate& line = **--place;
    const bool is_first = place == candidates.begin();
    const Candidate* above = is_first ? nullptr : std::prev(place)->get();
    line.is_heading = line.is_heading || line.in_heading ||
                      (IsPlainHeading(line, above, next, text_size, candidates, page) &&
                       !(is_first && next && IsAboveRuleOfPage(line, *next, text_size, page)));
    next = &line;
  }
}

// What goes on in the look of the line above is no heading, nor an example for others.
void UnmarkFurtherLines(const HeadingCandidates& candidates) {
  const Candidate* above = nullptr;
  for (const auto& line : candidates) {
    if (above && !above->is_heading && !line->in_heading && !line->IsNumbered() && AreClose(*above, *line))
      line->is_heading = false;
    above = line.get();
  }
}

void MarkLikeHeadings(const HeadingCandidates& candidates, float text_size) {
  const std::vector<const Candidate*> lone = FindLoneLines(candidates, text_size);
  for (auto place = candidates.begin(); place != candidates.end(); ++place) {
    Candidate& line = **place;
    const Candidate* above = place == candidates.begin() ? nullptr : std::prev(place)->get();
    const Candidate* next = std::next(place) == candidates.end() ? nullptr : std::next(place)->get();
    line.is_heading = line.is_heading || IsOneOfSeveral(line, lone) ||
                      IsLikeOtherHeadings(line, above, next, text_size, candidates);
  }
}

// Codes of a font that does not say what it shows.
bool IsUnreadable(std::u16string_view text) {
  return std::ranges::any_of(text, [](char16_t c) { return base::InRange(c, 0xDB80, 0xDBFF); });
}

// "P.O. Box 12", "Hillside, CA 12345" and "May 1, 2020", which earlier steps take for numbered lines or
// titles.
bool IsAddressOrDate(std::u16string_view text) {
  constexpr int kLongestMonth = 9;
  if (IsUnreadable(text)) return false;
  return text.find(u"P.O.") != text.npos || (text.find(u',') != text.npos && HasLongNumber(text)) ||
         (ContainsDateText(text) && std::ranges::count_if(text, IsLetter) <= kLongestMonth);
}

// "Name Age Town", where each column of the row below begins under a word of its own. The words of a title in
// larger type may stand there by chance.
bool HeadsColumns(const Candidate& line, const CJXQDFLR_StructureElement& row) {
  constexpr float kBetweenColumns = 0.6f, kSameStart = 0.2f;  // type sizes
  constexpr float kMuchLarger = 1.4f;
  constexpr int kFewestColumns = 3;
  if (line.size > kMuchLarger * MeanFontSize(row).value_or(line.size)) return false;
  const ReadingFrame frame(line.element->GetOrientation());
  const ElementList words = GetContentElementsDeep(*line.element);
  CJXQDFLR_RangeList texts;
  for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(row))
    texts.InsertRange(frame.Along(BoxOf(*text)));
  int columns = 1;
  for (const RangeGap& gap : Gaps(texts)) {
    if (gap.Width() < kBetweenColumns * line.size) continue;
    if (std::ranges::none_of(words, [&](const CJXQDFLR_ContentElement* word) {
          return std::fabs(frame.Along(BoxOf(*word)).lo - gap.after.lo) < kSameStart * line.size;
        })) {
      return false;
    }
    ++columns;
  }
  return columns >= kFewestColumns;
}

// The row may have been taken for an item, but not for running text, whose blanks may be wide, too.
bool IsHeadOfTable(const Candidate& line, const Candidate* next, const HeadingCandidates& candidates,
                   const CJXQDFLR_StructureElement& page) {
  const bool has_text_below = !next || (IsOfParagraph(*next->element) && IsBodyText(*next, candidates));
  if (!has_text_below && IsCloselyOver(line, *next) && HeadsColumns(line, *next->element)) return true;
  const CJXQDFLR_StructureElement* table = FindTablesBelow(line, page).close;
  const StructureList rows = table ? CollectDescendants(*table, StructureType::kTableRow) : StructureList();
  return !rows.empty() && HeadsColumns(line, *rows.front());
}

bool HasBookmarks(const DocumentMemory* memory) {
  if (!memory || !memory->outline) return false;
  const std::scoped_lock lock(memory->outline->mutex);
  return memory->outline->HasOutlines();
}

}  // namespace

Status PlainHeadingProcessor::Run(IJXQDFLR_CallBack*) {
  const CJXQDFLR_RecognizeOptions& options = context().options;
  if (!context().result_root || options.heading_model == 0 || ModelsOf(context()).machine_learning ||
      HasBookmarks(options.memory)) {
    return kFinished;
  }
  StructureList sections;
  CollectTextSections(*context().result_root, sections);
  HeadingCandidates candidates = CollectHeadingCandidates(sections);
  MergeParagraphCandidates(candidates);
  const float text_size = MedianSize(candidates);
  const CJXQDFLR_StructureElement& page = *context().result_root;
  for (int round = 0; round < 2; ++round) {  // the first finds examples for the second
    MarkPlainHeadings(candidates, text_size, page);
    UnmarkFurtherLines(candidates);
    MarkLikeHeadings(candidates, text_size);
  }
  // From the top, since a size gets its level from the first heading that has it.
  bool may_have_authors = context().GetPageIndex() == 0;  // above the first text
  const Candidate* above = nullptr;
  for (auto place = candidates.begin(); place != candidates.end(); ++place) {
    const auto& line = *place;
    const Candidate* next = std::next(place) == candidates.end() ? nullptr : std::next(place)->get();
    CJXQDFLR_StructureElement& element = *line->element;
    CJXQDFLR_StructureElement& block = element.Is(StructureType::kParagraph) ? element : *element.GetOwner();
    may_have_authors = may_have_authors && (line->is_heading || !IsBodyText(*line, candidates));
    const bool goes_on = above && !above->is_heading && AreClose(*above, *line);
    const bool is_other_text = (may_have_authors && IsOfNames(*line)) || IsAddressOrDate(line->text) ||
                               (!above && IsAgainAtFoot(*line, candidates)) ||
                               (goes_on && !line->IsNumbered()) ||
                               (line->is_heading && IsHeadOfTable(*line, next, candidates, page));
    if (line->is_heading && is_other_text) {
      line->is_heading = false;
      if (line->in_heading) block.SetType(StructureType::kParagraph);
    } else if (line->is_heading && !line->in_heading) {
      line->is_heading = !goes_on;
      if (line->is_heading) block.SetType(HeadingOfSize(options.memory, line->size));
    }
    above = line.get();
  }
  return kFinished;
}

}  // namespace layout

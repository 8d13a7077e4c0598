// What the wide gaps of a line mean: columns, room for an answer, the number of a formula.

#include "layout/basics/range_gaps.h"
#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/pdf_font.h"

namespace layout {
namespace {

constexpr CharSet kOpeningAnswer = U"(（", kClosingAnswer = U")）";

// By which gaps are judged, in a line that may mix sizes.
float UsualSize(const LineMeasures& line) {
  return line.font_size_range.HasLength() ? line.font_size_range.Center() : kDefaultFontSize;
}

// A full stop or a closing bracket that the maker of the file has set apart is no column of its own.
bool EndsWithLoneMark(const std::vector<CJXQDFLR_TextWalkItem>& runs) {
  if (runs.size() < 2 || !IsGap(runs[runs.size() - 2])) return false;
  const CJXQDFLR_TextWalkItem& last = runs.back();
  if (last.kind != WalkItemKind::kCharRun || last.range.Length() != 1) return false;
  const CJXQDFLR_TextElement& mark = *AsTextElement(last.element->AsContentElement());
  if (IsInvalidCharCode(mark.GetCharCode(last.range.begin)) || !mark.GetFont()) return false;
  const char32_t c = mark.GetCharCodePoint(last.range.begin);
  const bool is_wide_stop = c == '.' && mark.GetFont()->GetFace().GetFamilyName() == u"NewOptr2k";
  return is_wide_stop || (runs[runs.size() - 2].kind == WalkItemKind::kElementGap && kClosingAnswer(c));
}

}  // namespace

void LineMakeup::DetectColumnGaps() {
  constexpr float kWordGap = 0.6f, kWideGap = 2;                       // in usual sizes
  constexpr float kVeryWideGap = 5;                                    // in font sizes
  constexpr float kSingleGap = 7, kSameGaps = 1.39f, kNarrowGaps = 3;  // in line heights
  const float size = UsualSize(*this);
  const CJXQDFLR_RangeList words = WithoutGapsBelow(part_ranges, kWordGap * size);
  if (words.GapCount() == 0) {
    const CJXQDFLR_RangeList ink = WithoutGapsBelow(coarse_ranges, kWideGap * size);
    const bool has_two_very_wide = content_->block().edition() == Edition::Full && ink.GapCount() == 2 &&
                                   ink.ExtremeGap(Extreme::kSmallest) > kVeryWideGap * font_size;
    has_column_gaps = ink.GapCount() > 2 || has_two_very_wide;
    return;
  }
  const float narrowest = words.ExtremeGap(Extreme::kSmallest), widest = words.ExtremeGap(Extreme::kLargest);
  if (words.GapCount() == 1 && widest > kSingleGap * line_height) {
    has_column_gaps = true;
  } else {
    const bool are_even = widest - narrowest <= kSameGaps * line_height && widest < kNarrowGaps * line_height;
    has_column_gaps = !are_even && !EndsWithLoneMark(text_runs);
  }
}

// ---- "(     )"

namespace {

// Whether "(" ends the first of two texts and ")" begins the other, or the second is a remark in brackets.
bool AreAroundAnswer(std::u16string_view first, std::u16string_view next, std::u16string_view last) {
  if (first.empty() || next.empty() || last.empty()) return false;
  const char16_t end = first.back(), begin = next.front();
  return (end == u'(' && begin == u')') || (end == u'（' && begin == u'）') ||
         (IsOneOf(end, U".。") && kOpeningAnswer(begin) && kClosingAnswer(last.back()));
}

// Whether a gap of that width stands between an opening and a closing bracket.
bool HasBlankInBrackets(const LineWording& line, float width) {
  bool is_open = false, has_blank = false;
  const std::span<const LineChar> characters = line.content().Chars();
  auto next = characters.begin();
  for (int run = 0; run < std::ssize(line.text_runs); ++run) {
    const CJXQDFLR_TextWalkItem& item = line.text_runs[run];
    // Gaps between characters are told in thousandths of the font size.
    const bool is_between_texts = IsGap(item) && item.kind != WalkItemKind::kBoxGap;
    has_blank |= is_between_texts && is_open && item.distance * line.font_size / 1000 > width;

    const auto end = std::find_if(next, characters.end(), [run](const LineChar& c) { return c.run > run; });
    const auto bracket = std::find_if(next, end, [](const LineChar& c) {
      return kOpeningAnswer(c.code_point) || kClosingAnswer(c.code_point);
    });
    if (bracket != end) {
      const bool closes = kClosingAnswer(bracket->code_point);
      if (closes && is_open && has_blank) return true;
      is_open = !closes;
      has_blank &= is_open;
    }
    next = end;
  }
  return false;
}

}  // namespace

void LineMakeup::DetectAnswerBracket() {
  constexpr float kWideGap = 2;  // in usual sizes
  const float size = UsualSize(*this);
  const CJXQDFLR_RangeList parts = WithoutGapsBelow(part_ranges, kWideGap * size);
  if (parts.Count() != 2) return;

  const ReadingFrame& frame = content_->frame();
  const CJXQDFLR_ContentElement *first_end = nullptr, *second_begin = nullptr, *second_end = nullptr;
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    const CJXQDFLR_Rect box = BoxOf(*content);
    if (!frame.Across(bbox).Contains(frame.Across(box))) continue;
    if (parts.At(0).Contains(frame.Along(box))) first_end = content;
    if (!parts.At(1).Contains(frame.Along(box))) continue;
    if (!second_begin) second_begin = content;
    second_end = content;
  }
  if (!first_end || !second_begin || !first_end->IsText() || !second_begin->IsText() || !second_end->IsText())
    return;
  const CJXQ_WideString first = GetElementText(*first_end), next = GetElementText(*second_begin),
                        last = GetElementText(*second_end);
  if (first.empty() || next.empty() || last.empty()) return;
  answer_bracket_line = AreAroundAnswer(first, next, last) || HasBlankInBrackets(*this, kWideGap * size);
}

// ---- Formulas

namespace {

// "(12)", "（3.1）", "(eq 4)"
bool IsEquationNumber(std::u16string_view text) {
  return text.size() >= 3 && kOpeningAnswer(text.front()) && kClosingAnswer(text.back()) &&
         std::ranges::all_of(text.substr(1, text.size() - 2),
                             [](char32_t c) { return IsDigitOfAnyWidth(c) || IsOneOf(c, U". eq"); });
}

}  // namespace

void LineMakeup::DetectFormulaLine() {
  constexpr float kLatinGap = 1.6f;  // in font sizes
  if (element->IsLeaf()) return;
  const StructureSpan children = MainChildren(*element);
  has_formula = std::ranges::any_of(
      children, [](const CJXQDFLR_StructureElement* child) { return child->Is(StructureType::kFormula); });
  if (part_ranges.IsEmpty()) return;

  // Fractions make the line higher, but the gaps in it no wider.
  const float size = has_formula ? std::min(UsualSize(*this), font_size) : font_size;
  const CJXQDFLR_RangeList parts = WithoutGapsBelow(part_ranges, latin_only ? kLatinGap * size : size);
  const int count = parts.Count();
  if (count == 1 && content_->block().edition() == Edition::Lite)
    has_equation_number = has_formula && children.size() == 1;
  // A matrix has gaps of its own.
  if (count < 2 || (count > 3 && !has_formula)) return;
  if (!IsEquationNumber(content_->TextIn(parts.Back()))) return;
  const bool has_mark_before = count == 3 && parts.Front().Length() < font_size;
  const float room_before = has_mark_before ? parts.GapAt(0).Length() : start_indent;
  const float least_room = has_formula ? size : line_height;
  has_equation_number = room_before >= least_room && parts.GapAt(count - 2).Length() >= least_room;
}

}  // namespace layout

/*
 * Decides whether a text reads as a page number and finds the elements that make one up: at the
 * bottom of a rectangle, under the gap between two columns, or in the page's margin. The finders
 * first narrow the elements by position, then sort them from left to right, since the joined text
 * is what gets judged. IsPageNumberText is the test they share. Two of them also ask
 * EndsColumnAbove, so that the last figure of a column is not taken for a page number. The results
 * point to the elements passed in; y grows upwards.
 */
#include "layout/generators/header_footer/page_numbers.h"

#include <set>

#include "base/text/unicode_classes.h"
#include "layout/basics/range_places.h"
#include "layout/basics/turns.h"
#include "layout/elements/text/span_text.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/characters/page_numbers.h"

namespace layout {
namespace {

// Looks at single letters only; whether they form a numeral in the right order is not checked.
constexpr bool IsRomanLetter(char16_t c) {
  return std::u16string_view(u"ivxlcdmIVXLCDM").find(c) != std::u16string_view::npos;
}

// A closing bracket or a full stop after two numbers belongs to a clause, a dash frames a page number.
bool EndsInPunctuation(std::u16string_view text) {
  // Spaces at the end are skipped, so "1 (2) " still ends in its bracket. A text of nothing but
  // spaces ends in no punctuation.
  const auto last = std::find_if_not(text.rbegin(), text.rend(), [](char16_t c) { return IsSpaceChar(c); });
  if (last == text.rend()) return false;
  const base::CharClass kind = GetCharClass(*last);
  return base::MajorOf(kind) == base::MajorClass::Punctuation && kind != base::CharClass::Connector &&
         kind != base::CharClass::Dash;
}

// "12,345", "$ 350", "7 €"
bool IsAmount(std::u16string_view text) {
  constexpr std::u16string_view kCurrencies = u"$€£¥₹₽¢￥￡", kSeparators = u",.'’ \u00A0\u202F";
  if (text.find_first_of(kCurrencies) != text.npos) return true;
  // The check of the bound lets the loop ask for the character after the last one.
  const auto is_digit = [&](size_t i) { return i < text.size() && IsNumberChar(text[i]); };
  // Looks for a separator with a digit before it and exactly three after it. In "12,345" that is
  // the comma at index 2; "1,2345" has a fourth digit and is no amount. A space separates too, so
  // "12 345" is one.
  for (size_t i = 1; i + 3 < text.size(); ++i) {
    if (is_digit(i - 1) && kSeparators.find(text[i]) != kSeparators.npos && is_digit(i + 1) &&
        is_digit(i + 2) && is_digit(i + 3) && !is_digit(i + 4)) {
      return true;
    }
  }
  return false;
}

// The last number of a column, or the last word of a paragraph: as far below the line above it as lines there
// are from each other, and begins or ends where they do.
bool EndsColumnAbove(const CJXQDFLR_Rect& number, ElementSpan elements) {
  constexpr int kLinesAbove = 4;
  constexpr float kClearlyMore = 1.25f, kAligned = 2;
  const auto middle_of = [](const CJXQDFLR_Rect& box) {
    // Keeps the middle half of the height, 103 to 109 for a box from 100 to 112, so that lines
    // whose boxes touch or overlap slightly remain separate rows.
    return CJXQDFLR_FloatRange{box.bottom + box.Height() / 4, box.top - box.Height() / 4};
  };
  CJXQDFLR_RangeList rows;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText() && box.HasArea()) rows.InsertRange(middle_of(box));
  }
  const int own = IndexOfRangeHolding(rows, CJXQDFLR_FloatRange::At(number.Vertical().Center()));
  // Rows run upwards, so `own` + 1 is the line above the number. Two rows above are needed, or
  // there would be no gap to compare with and `gaps` would be empty below.
  if (own < 0 || own + 2 >= rows.Count()) return false;
  std::vector<float> gaps;
  const int last = std::min(own + kLinesAbove, rows.Count() - 1);
  for (int i = own + 1; i < last; ++i) gaps.push_back(rows.GapAt(i).Length());
  std::ranges::sort(gaps);
  // Compares with the median of up to three gaps between the lines above. With gaps of 6, 6 and 7
  // the number may be at most 7.5 below its neighbour.
  if (rows.GapAt(own).Length() > kClearlyMore * gaps[gaps.size() / 2]) return false;
  // Begins at the upper end of the number's own row, so that the number is not found to be aligned
  // with itself.
  const CJXQDFLR_FloatRange above{rows.At(own).hi, rows.At(last).hi};
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return element->IsText() && above.ContainsValue(box.Vertical().Center()) &&
           (std::fabs(box.left - number.left) < kAligned || std::fabs(box.right - number.right) < kAligned);
  });
}

}  // namespace

bool IsPageNumberText(std::u16string_view text) {
  constexpr int kMaxOtherChars = 6, kTooLong = 6;
  constexpr float kLeastShare = 0.3f;
  if (IsAmount(text)) return false;
  CJXQDFLR_IntRangeSet numbers, numerals;
  bool only_numbers = true;
  const int length = static_cast<int>(text.size());
  for (int i = 0; i < length; ++i) {
    // Holds only while nothing but digits or numeral letters came before. In "p. 5" the "p" has
    // already cleared the flag, and the dot does no harm.
    if (i > 0 && only_numbers && IsDotLeaderChar(text[i])) return false;  // "12.3", "xiv."
    if (IsNumberChar(text[i])) {
      // Neighbouring indices join into runs, so the counts below are of numbers, not of digits.
      numbers.Insert(CJXQDFLR_IntRange::At(i));
    } else if (IsRomanLetter(text[i])) {
      numerals.Insert(CJXQDFLR_IntRange::At(i));
    } else {
      only_numbers = false;
    }
  }
  if (numbers.IsEmpty()) {
    // Without digits the whole text must be one numeral: "xiv" passes, "page xiv" does not.
    if (numerals.Count() != 1 || numerals.TotalLength() != length) return false;
    numbers = numerals;
  } else if (!numerals.IsEmpty()) {
    // Next to digits any numeral letter refuses the text, also one within a word: "Section 12"
    // fails because of its "c" and "i".
    return false;
  }
  if (length - numbers.TotalLength() > kMaxOtherChars) return false;
  // A number of six or more digits is too long, and so is a text with three numbers.
  if (numbers.Count() > 2 || numbers.ExtremeLength(Extreme::kLargest) >= kTooLong) return false;
  // A single number needs no more. Two must also cover enough and not end in punctuation, so "1
  // (2)" is refused for its bracket.
  return numbers.Count() == 1 || (!(numbers.CoverageRatio() < kLeastShare) && !EndsInPunctuation(text));
}

std::optional<ElementList> FindPageNumberAtBottom(ElementSpan elements, const CJXQDFLR_Rect& rect,
                                                  float pixel_size) {
  constexpr size_t kMaxOthers = 5;
  constexpr float kNearlyAll = 0.9f, kWideGap = 5, kMostOfWidth = 0.67f;
  ElementList texts, others;
  for (CJXQDFLR_ContentElement* element : elements) {
    // Leaves only what reaches down to within a pixel of the lower edge; everything higher is
    // ignored until the look at the column above.
    if (BoxOf(*element).bottom - rect.bottom > pixel_size) continue;
    (element->IsText() ? texts : others).push_back(element);
  }
  if (texts.empty() || others.size() > kMaxOthers) return std::nullopt;

  const CJXQDFLR_Rect text_box = BoxOf(texts);
  for (const CJXQDFLR_ContentElement* element : others) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    // A graphic wholly below the texts and about as wide in place means that they are not the last
    // thing in the rectangle.
    if (text_box.bottom > box.top &&
        FloatRangesOverlapByRatio(box.Horizontal(), text_box.Horizontal(), kNearlyAll)) {
      return std::nullopt;
    }
  }
  const CJXQDFLR_RangeList columns = ProjectBoxes(texts, Axis::X);
  const CJXQDFLR_FloatRange gap = columns.GapAt(columns.ExtremeGapIndex(Extreme::kLargest));
  if (gap.Length() > kWideGap * pixel_size) {
    const CJXQDFLR_FloatRange extent = columns.Extent();
    // Texts with a wide gap that fill most of the width and end at the right edge are a spread
    // line, not a number standing free.
    if (extent.Length() > kMostOfWidth * rect.Width() && std::fabs(extent.hi - rect.right) < pixel_size) {
      return std::nullopt;
    }
    if (gap.Contains(ProjectBoxes(others, Axis::X).Extent())) return std::nullopt;
  }
  SortElementsByLeft(texts);
  // Passes all elements, not just the lowest ones, because the lines above are needed for the
  // comparison.
  return IsPageNumberText(TextOf(texts)) && !EndsColumnAbove(text_box, elements)
             ? std::optional(std::move(texts))
             : std::nullopt;
}

ElementList FindPageNumberUnderGutter(ElementSpan elements) {
  constexpr float kDigitHeight = 0.7f;                        // in font sizes, as are the next ones
  constexpr float kLeastDrop = 0.25f, kGreatestDrop = 1.25f;  // below the last line; scripts stay nearer
  constexpr float kColumnEnd = 12, kLeastColumn = 8;
  constexpr size_t kFewestLines = 4;
  const auto baseline_of = [](const CJXQDFLR_ContentElement* element) { return element->GetMatrix().f; };
  ElementList texts;
  std::ranges::copy_if(elements, std::back_inserter(texts), [](const CJXQDFLR_ContentElement* element) {
    // Only for upright text is the matrix's f the height of the baseline, on which all that
    // follows relies.
    return element->IsText() && MatrixQuarterTurnAngle(element->GetMatrix()) == 0 &&
           BoxOf(*element).HasArea();
  });
  std::ranges::stable_sort(texts, {}, baseline_of);
  // The texts within one unit of the lowest baseline form the line of the number. Without any
  // texts the search ends at once, before `texts[0]` is touched, and the function returns below.
  const auto last_line = std::ranges::find_if(texts, [&](const CJXQDFLR_ContentElement* element) {
    return baseline_of(element) > baseline_of(texts[0]) + 1;
  });
  if (last_line == texts.end()) return {};
  ElementList number(texts.begin(), last_line);
  texts.erase(texts.begin(), last_line);
  SortElementsByLeft(number);
  const CJXQDFLR_Rect box = BoxOf(number);
  // Infers the font size from the height of the box: 7 high gives 10, and the drop must then lie
  // between 2.5 and 12.5. A NaN fails the test, as it is written with a negation.
  const float size = box.Height() / kDigitHeight, drop = baseline_of(texts[0]) - baseline_of(number[0]);
  if (!(drop > kLeastDrop * size && drop < kGreatestDrop * size) || !IsPageNumberText(TextOf(number)))
    return {};

  // Keeps only the texts up to twelve sizes above the last line. A heading across both columns
  // further up would otherwise close the gap.
  std::erase_if(texts, [&, end = baseline_of(texts[0]) + kColumnEnd * size](const auto* element) {
    return baseline_of(element) > end;
  });
  const CJXQDFLR_RangeList columns = ProjectBoxes(texts, Axis::X);
  const float middle = box.Horizontal().Center();
  const int gutter = IndexOfGapHolding(columns, CJXQDFLR_FloatRange::At(middle));
  if (gutter < 0) return {};
  const auto is_column = [&](const CJXQDFLR_FloatRange& column) {
    // Rounded baselines count the lines and not the elements: two texts at 99.8 and 100.2 both
    // give 100 and make one line.
    std::set<int> lines;
    for (const CJXQDFLR_ContentElement* element : texts) {
      if (column.Contains(BoxOf(*element).Horizontal()))
        lines.insert(static_cast<int>(std::round(baseline_of(element))));
    }
    return column.Length() > kLeastColumn * size && lines.size() >= kFewestLines;
  };
  // Gap i lies between the columns i and i + 1, and both must be wide enough and have four lines.
  return is_column(columns.At(gutter)) && is_column(columns.At(gutter + 1)) ? number : ElementList();
}

bool IsNumberedTitle(ElementList texts) {
  constexpr float kFarApart = 0.3f;  // of the band's width
  // Two texts are also what makes `texts[1]` and `end()[-2]` valid below.
  if (texts.size() < 2 || !std::ranges::all_of(texts, &CJXQDFLR_ContentElement::IsText)) return false;
  SortElementsByLeft(texts);
  const CJXQDFLR_Rect all = BoxOf(texts);
  const auto is_number_beside = [&](const CJXQDFLR_ContentElement& text,
                                    const CJXQDFLR_ContentElement& next) {
    return IsPageNumberText(text.GetText()) && BoxOf(text).Vertical().Intersects(BoxOf(next).Vertical()) &&
           FloatRangeGapBetween(BoxOf(text).Horizontal(), BoxOf(next).Horizontal()).Length() >
               kFarApart * all.Width();
  };
  return is_number_beside(*texts.front(), *texts[1]) || is_number_beside(*texts.back(), *texts.end()[-2]);
}

ElementList FindPageNumberInMargin(ElementSpan elements, const CJXQDFLR_Rect& page, BandSide side) {
  constexpr float kMargin = 0.13f;   // of the page's height
  constexpr float kApart = 1.1f;     // line heights
  constexpr size_t kMostTexts = 16;  // "Page 3 of 12", painted letter by letter
  const bool is_header = side == BandSide::kHeader;
  // Upwards from the foot, or downwards from the head.
  const auto depth_of = [&](const CJXQDFLR_Rect& box) {
    // Measures from the page's edge inwards, so that one set of comparisons serves head and foot.
    // On a page with its top at 800, a head from 768 to 780 has the depth 20 to 32.
    return is_header ? CJXQDFLR_FloatRange{page.top - box.top, page.top - box.bottom}
                     : CJXQDFLR_FloatRange{box.bottom - page.bottom, box.top - page.bottom};
  };
  ElementList texts, graphics;
  CJXQDFLR_FloatRange line;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.IsInvalid() || (element->IsText() && !box.HasArea())) continue;
    (element->IsText() ? texts : graphics).push_back(element);
    if (element->IsText() && (!line.IsValid() || depth_of(box).lo < line.lo)) line = depth_of(box);
  }
  // The outermost text must lie entirely within the margin, up to 104 deep on a page 800 high.
  if (!line.IsValid() || line.hi > kMargin * page.Height()) return {};

  ElementList number;
  // Starts at the full height, so that a page without further text has its body as far away as can
  // be.
  float body = page.Height();
  for (CJXQDFLR_ContentElement* text : texts) {
    const CJXQDFLR_FloatRange depth = depth_of(BoxOf(*text));
    if (line.ContainsValue(depth.Center())) {
      number.push_back(text);
    } else {
      body = std::min(body, depth.lo);
    }
  }
  // For a line at depth 20 to 32 the next text must begin at 45.2 or deeper.
  if (number.size() > kMostTexts || body < line.hi + kApart * line.Length()) return {};
  SortElementsByLeft(number);
  // "3 Results" may be a heading, and "Total 360" the end of a table.
  const CJXQ_WideString text = TextOf(number);
  const bool has_letters = std::ranges::any_of(
      text, [](char16_t c) { return base::MajorOf(GetCharClass(c)) == base::MajorClass::Letter; });
  // A title with its number far aside passes at the foot only, and not if its rightmost text ends
  // a column above.
  const bool is_numbered_foot =
      !is_header && IsNumberedTitle(number) && !EndsColumnAbove(BoxOf(*number.back()), elements);
  if (!is_numbered_foot && (has_letters ? !IsLabelledPageNumber(text) : !IsPageNumberText(text))) return {};

  // Pictures may stand in the margin as well. A rule over the number may be that of a table.
  const CJXQDFLR_FloatRange columns = BoxOf(number).Horizontal();
  for (CJXQDFLR_ContentElement* graphic : graphics) {
    const CJXQDFLR_Rect box = BoxOf(*graphic);
    // A picture joins only if it ends before both the body and the margin's limit; one that
    // reaches further is left out without spoiling the result.
    if (depth_of(box).hi < std::min(body, kMargin * page.Height()) && graphic->IsImage()) {
      number.push_back(graphic);
    } else if (!graphic->IsImage() && columns.Intersects(box.Horizontal()) &&
               depth_of(box).lo < line.hi + kApart * line.Length()) {
      return {};
    }
  }
  return number;
}

void SortElementsByLeft(ElementList& elements) {
  std::ranges::stable_sort(elements, {}, [](const CJXQDFLR_ContentElement* element) {
    const float left = BoxOf(*element).left;
    // A NaN among the keys would break the strict order that sorting requires; infinity puts such
    // elements last. Equal edges keep their order, as the sort is stable.
    return std::isnan(left) ? std::numeric_limits<float>::infinity() : left;
  });
}

}  // namespace layout

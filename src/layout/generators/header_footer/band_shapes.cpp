/*
 * Judges bands of rows by their shape, for the most part by projecting text or rule pixels onto an
 * axis and comparing the lengths of the runs and gaps that come out. IsContentBelowFooter leaves
 * the picture for the structure tree and compares boxes in page space, and HeaderSizeContrastTest
 * reads text sizes and characters from the elements. The tests take their input as const and keep
 * nothing between calls, so they need no order. Row and column ranges are half-open: the last row
 * of a band is `end - 1`.
 */
#include "layout/generators/header_footer/band_shapes.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/thumbnail_rows.h"

namespace layout {
namespace {

// One row, three rows off the middle of the page, or two rows, five off.
bool IsShortAndApart(CJXQDFLR_IntRange band, CJXQDFLR_IntRange gap) {
  return (band.Length() == 1 && gap.Length() >= 3) || (band.Length() == 2 && gap.Length() >= 5);
}

// The columns that hold text in at least one of the rows, as runs; texts in different rows that
// overlap sideways fall into one run.
CJXQDFLR_IntRangeSet TextRuns(const KeyBitmap& bitmap, CJXQDFLR_IntRange rows) {
  return bitmap.Project<IsTextPixel>({0, rows.begin, bitmap.width(), rows.Length()}, Axis::X);
}

}  // namespace

bool IsThreeBandPage(const BandSearch& search, const PixelRect& page, const PixelRect& section, int margin) {
  constexpr float kEdge = 0.1f, kMostOfPage = 0.7f, kMostOfPageWithMargins = 0.8f;
  const KeyBitmap& bitmap = search.picture.bitmap;
  const CJXQDFLR_IntRangeSet& bands = search.row_bands;
  // The calls of At(2) and GapAt(1) below rely on there being exactly three bands.
  if (bands.Count() != 3) return false;
  // A blank row is tolerated only in the outermost `margin + 1` rows at either end. With a margin
  // of 4 and 60 rows, rows 5 to 54 must all be marked, so one blank line within the middle is
  // enough to fail.
  for (int row = margin + 1; row < bitmap.height() - margin - 1; ++row) {
    if (!bitmap.Any<IsMarkedPixel>(bitmap.Line(Axis::X, row))) return false;
  }
  if (!IsShortAndApart(bands.At(0), bands.GapAt(0)) || !IsShortAndApart(bands.At(2), bands.GapAt(1))) {
    return false;
  }
  const auto page_height = static_cast<float>(page.height);
  // On a page 80 pixels high the edge is 8, on one of 200 it is capped at 10. A section that comes
  // this close to both ends of the page needs a middle of more than 70% of the page height,
  // another one more than 80%.
  const float edge = std::min(10.0f, kEdge * page_height);
  const bool spans_page =
      static_cast<float>(section.y)<edge&& static_cast<float>(section.Rows().end)> static_cast<float>(
          page.Rows().end) -
      edge;
  return static_cast<float>(bands.At(1).Length()) >
         (spans_page ? kMostOfPage : kMostOfPageWithMargins) * page_height;
}

bool IsContentBelowFooter(const BandSearch& search, CJXQDFLR_IntRange band) {
  constexpr float kWholePage = 0.98f, kHalfPixel = 0.5f;
  const CJXQDFLR_Rect footer = search.picture.PageBox(search.picture.Rows(band));
  const CJXQDFLR_StructureElement* root = GetRootStructureElement(search.section);
  if (footer.IsInvalid() || !root) return false;
  const CJXQDFLR_Rect page = BoxOf(*root);
  // Climbs from the section through its owners. The child of the root that holds the section
  // reaches at least as low as its own contents and would otherwise count as lying below the
  // footer.
  const auto is_section_or_around_it = [&](const CJXQDFLR_StructureElement* element) {
    for (const CJXQDFLR_StructureElement* at = &search.section; at; at = at->GetOwner()) {
      if (at == element) return true;
    }
    return false;
  };
  return std::ranges::any_of(Children(*root), [&](const CJXQDFLR_StructureElement* child) {
    if (child->Is(StructureType::kArtifacts) || child->Is(StructureType::kDecoration) ||
        is_section_or_around_it(child)) {
      return false;
    }
    const CJXQDFLR_Rect box = BoxOf(*child);
    // A figure that covers nearly the whole page is a background, not content. In page space y
    // grows upwards, so a smaller `bottom` is lower; half a pixel of difference is put down to
    // rounding to the grid.
    const bool is_ground = child->Is(StructureType::kFigure) && box.NearlyContains(page, kWholePage);
    return !is_ground && footer.bottom > box.bottom + kHalfPixel * search.pixel_size();
  });
}

bool BottomRunsContinueAbove(const KeyBitmap& bitmap, const CJXQDFLR_IntRangeSet& runs) {
  constexpr int kLeastHeight = 5, kLongest = 10;  // pixels
  // Without this test an empty set of runs would pass, since all_of holds for no elements.
  if (runs.IsEmpty() || bitmap.height() < kLeastHeight) return false;
  const CJXQDFLR_IntRangeSet above = bitmap.Runs<IsTextPixel>(Axis::X, bitmap.height() - 2);
  if (above.Extent().Less(runs.Extent())) return false;
  // A run must recur in the last row but one with the same begin and end: a run over columns 12 to
  // 15 does not match one over 12 to 16. A single run longer than 10 pixels fails the whole row.
  return std::ranges::all_of(runs.Stored(), [&](const CJXQDFLR_IntRange& run) {
    return run.Length() <= kLongest && std::ranges::find(above.Stored(), run) != above.Stored().end();
  });
}

bool IsTextRuleTextBand(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Edition edition) {
  constexpr int kWordSpace = 2;  // pixels
  constexpr float kNearlyAll = 0.9f, kMostOfGap = 0.7f, kHalf = 0.5f, kWholeWidth = 0.95f;
  constexpr Editions kNotOverWholeWidth = kFullOnly;
  if (!band.HasLength()) return false;
  CJXQDFLR_IntRangeSet text = TextRuns(bitmap, band);
  const CJXQDFLR_IntRangeSet rules =
      bitmap.Project<IsRulePixel>({0, band.begin, bitmap.width(), band.Length()}, Axis::X);
  // Closes the spaces between letters and words first, so that the two runs required next are
  // whole texts and GapAt(0) is the space between them.
  text.MergeCloserThan(kWordSpace);
  if (rules.Count() != 1 || text.Count() != 2) return false;

  const CJXQDFLR_IntRange rule = rules.At(0), extent = text.Extent(), gap = text.GapAt(0);
  const auto width = static_cast<float>(bitmap.width());
  // In a picture 80 pixels wide the texts must span more than 25 pixels together, in one of 40
  // more than 20. The rule has to fill most of the gap: in a gap of 20, a rule of 13 is too short
  // and one of 15 will do.
  return static_cast<float>(extent.Length()) > std::min(25.0f, kHalf * width) && extent.Contains(rule) &&
         (!kNotOverWholeWidth[edition] || extent.Length() < static_cast<int>(kWholeWidth * width)) &&
         IntRangesNearlyOverlap(gap, rule, kNearlyAll) &&
         static_cast<float>(rule.Length()) > kMostOfGap * static_cast<float>(gap.Length());
}

bool HeaderSizeContrastTest(const BandSearch& search, CJXQDFLR_IntRange band, CJXQDFLR_IntRange below) {
  constexpr int kMaxRows = 2, kLeastGap = 3;
  constexpr PerEdition<int> kWideGap{.full = 3, .lite = 4};  // pixels
  constexpr float kSmallPrint = 8, kSmaller = 0.8f, kWholeWidth = 0.93f, kHalf = 0.5f;
  if (!below.IsValid() || band.Length() > kMaxRows) return false;
  const int gap = below.begin - band.end;
  if (gap < kLeastGap) return false;
  const ElementList elements = CollectBandElements(search, band, BandSide::kHeader);
  const float size = MeanTextSize(elements);
  const float size_below = MeanTextSize(CollectBandElements(search, below, BandSide::kHeader));
  // Small print far above larger text is enough by itself, with no look at width or numbers. A
  // size of 0 must not pass for small print.
  if (gap > kWideGap[search.edition()] && 0 < size && size < kSmallPrint && size_below > kSmallPrint) {
    return true;
  }
  // Testing `size_below` first keeps the division from having a zero below it. Size 9 over 12
  // gives 0.75 and goes on; 10 over 12 gives 0.83 and fails.
  if (!(size_below > 0 && size / size_below < kSmaller)) return false;

  const float width = BoxOf(elements).Width();
  if (kWholeWidth * search.picture.grid.rect.Width() > width) return false;
  CJXQDFLR_RangeList covered;
  bool has_number = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const auto* text = AsTextElement(element);
    if (!text) {
      covered.InsertRange(BoxOf(*element).Horizontal());
      continue;
    }
    // Characters are entered one by one, because a single text element may hold both ends of the
    // line, and its own box would hide the gap between them.
    for (int i = text->GetCharIntRange().begin; i < text->GetCharIntRange().end; ++i) {
      covered.InsertRange(text->GetCharBBox(i).Horizontal());
      has_number |= IsNumberChar(text->GetCharCodePoint(i));
    }
  }
  return has_number && covered.ExtremeGap(Extreme::kLargest) > kHalf * width;
}

bool RuleUnderTextTest(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, BandSide side, Edition edition) {
  constexpr PerEdition<int> kSameLength{.full = 5, .lite = 3};  // pixels
  constexpr int kColumnGap = 10, kWordGap = 5;                  // pixels
  if (band.Length() < 2 || bitmap.width() < 1) return false;
  // The last row of the band is taken as the rule; the extent runs from its first rule pixel to
  // its last, across breaks. The text is sought above it, in a header just in the row next to the
  // rule, in a footer in all the rows before it.
  const CJXQDFLR_IntRange rule = bitmap.Runs<IsRulePixel>(Axis::X, band.end - 1).Extent();
  if (!rule.IsValid()) return false;
  const bool is_header = side == BandSide::kHeader;
  const CJXQDFLR_IntRangeSet text = TextRuns(bitmap, {is_header ? band.end - 2 : band.begin, band.end - 1});
  const CJXQDFLR_IntRange extent = text.Extent();

  // Text and rule of about the same length count as underlining, unless a gap of more than 10
  // pixels parts the text into columns, as where a title and a number stand over one long line.
  if (std::abs(extent.Length() - rule.Length()) <= kSameLength[edition]) {
    for (int i = 0; i < text.GapCount(); ++i) {
      const CJXQDFLR_IntRange gap = text.GapAt(i);
      if (gap.Length() > kColumnGap && gap.begin > 0 && gap.end < bitmap.width()) return false;
    }
    return true;
  }
  const int widest_gap = text.ExtremeGap(Extreme::kLargest);
  if (extent.IsValid() && extent.Less(rule) &&
      (!extent.Intersects(rule) || (extent.Contains(rule) && widest_gap < kWordGap))) {
    return true;
  }
  // For a footer, text that is clearly longer than the rule also counts, if no gap in it is wider
  // than the rule. In the full edition, text of 40 over a rule of 30 with a widest gap of 12
  // passes.
  return !is_header && widest_gap <= rule.Length() && extent.Length() > rule.Length() + kSameLength[edition];
}

// ---- IsRuledStructureBand

namespace {

bool ColumnIsRuleBetween(const KeyBitmap& bitmap, int column, int upper, int lower) {
  return bitmap.AllMatch<IsRulePixel>({column, upper + 1, 1, lower - upper - 1});
}

bool SomeColumnJoins(const KeyBitmap& bitmap, int upper, int lower) {
  for (int column = 0; column < bitmap.width(); ++column) {
    if (ColumnIsRuleBetween(bitmap, column, upper, lower)) return true;
  }
  return false;
}

// Whether the text between two rules stands in rows and columns.
bool HasTextGridBetween(const KeyBitmap& bitmap, int upper, int lower) {
  // More than five gaps either way make a grid, or a product of gaps above 9: five columns in four
  // rows give 4 * 3 = 12 and pass, four by four give 3 * 3 = 9 and fail. Close runs are merged
  // first, so that word spaces do not count as columns.
  constexpr int kColumnGap = 4, kRowGap = 3, kManyGaps = 5, kManyCells = 9;
  const PixelRect between{0, upper + 1, bitmap.width(), lower - upper - 1};
  CJXQDFLR_IntRangeSet columns = bitmap.Project<IsTextPixel>(between, Axis::X);
  CJXQDFLR_IntRangeSet rows = bitmap.Project<IsTextPixel>(between, Axis::Y);
  columns.MergeCloserThan(kColumnGap);
  rows.MergeCloserThan(kRowGap);
  return columns.GapCount() > kManyGaps || rows.GapCount() > kManyGaps ||
         columns.GapCount() * rows.GapCount() > kManyCells;
}

}  // namespace

bool IsRuledStructureBand(const BandFacts& band) {
  constexpr float kMostOfWidth = 0.75f;
  const KeyBitmap& bitmap = band.bitmap();
  const CJXQDFLR_IntRange rows = band.rows;
  if (!rows.HasLength() || rows.Length() > 2) return false;
  const bool is_top = rows.begin < bitmap.height() / 2;
  const int edge = is_top ? rows.begin : rows.end - 1;
  // If the band holds anything but paths, its outermost row must itself be covered over most of
  // the width. The scan therefore starts from the outer side.
  if (!std::ranges::all_of(band.elements, &CJXQDFLR_ContentElement::IsPath) &&
      FindCoveredRow(bitmap, rows, kMostOfWidth, is_top ? Scan::kDown : Scan::kUp) != edge) {
    return false;
  }
  std::vector<int> rules;
  // Gathers the covered rows from top to bottom. The step reads `rules.back()`, which exists by
  // then, because a search that finds nothing leaves the loop.
  for (int row = 0; row < bitmap.height(); row = rules.back() + 1) {
    const int rule = FindCoveredRow(bitmap, {row, bitmap.height()}, kMostOfWidth, Scan::kDown);
    if (rule < 0) break;
    rules.push_back(rule);
  }
  if (rules.size() < 2) return false;
  if (rules.size() == 2) return HasTextGridBetween(bitmap, rules[0], rules[1]);
  // Three rules are taken for a structure as they are. With more, a vertical rule is sought
  // between the second and the last but one; if there is none, nothing shows that the outer rules
  // stand apart from a frame.
  if (rules.size() == 3 || !SomeColumnJoins(bitmap, rules[1], rules.end()[-2])) return true;
  // The inner rules are joined, so the band's own rule must be joined to its neighbour too. With
  // rules in rows 2, 10, 30, 50 and 58 and the band at 58, some column must be ruled through rows
  // 51 to 57; otherwise the rule lies outside the frame.
  if (rows.ContainsValue(rules[0])) return SomeColumnJoins(bitmap, rules[0], rules[1]);
  if (rows.ContainsValue(rules.back())) return SomeColumnJoins(bitmap, rules.end()[-2], rules.back());
  return true;
}

}  // namespace layout

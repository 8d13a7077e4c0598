// Music, printed as two staves, or as numbers with strokes under and between them.

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/rules/element_bands.h"

namespace layout::ColumnSplit {
namespace {

// Height or width is compared with the diagonal of a stroke's box, so a stroke counts as level or
// upright if it leans by less than ten degrees. A diagonal of 10 allows a height below 1.736.
constexpr float kSinTenDegreesOfStroke = 0.1736f;

// Strokes of music may be drawn as shapes or pictures; the lite edition knows rules only.
ElementSpan StrokesOf(const ColumnContext& context, const ColumnBlock& block) {
  return context.edition() == Edition::Full ? block.elements : block.line_elements;
}

bool IsNotatedTextBand(const ColumnContext& context, const ColumnBlock& block) {
  const float unit = GetContextMinUnit(context);
  const float height = block.extent.Length();
  // Numbers with their strokes need more room than a bare line and leave wide spaces. With a unit
  // of 10 the band must be 12 to 35 high, and its text may cover no more than half.
  if (height > 3.5f * unit || height < 1.2f * unit || block.text_profile.IsEmpty() ||
      block.text_profile.CoverageRatio() > 0.5f) {
    return false;
  }

  constexpr float kShortestStroke = 1.25f;  // points
  const CJXQDFLR_Rect text = BoxOf(context, block.text_elements);
  ElementList underlines, bars;
  for (CJXQDFLR_ContentElement* element : StrokesOf(context, block)) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const float diagonal = std::hypot(box.Width(), box.Height());
    // Written as a negation so that a diagonal that is not a number is dropped too.
    if (!(diagonal >= kShortestStroke)) continue;
    // Level strokes count only if their top lies below the top of the text, and slanted strokes
    // belong to neither group.
    if (box.Height() < kSinTenDegreesOfStroke * diagonal) {
      if (text.top > box.top) underlines.push_back(element);
    } else if (box.Width() < kSinTenDegreesOfStroke * diagonal) {
      bars.push_back(element);
    }
  }
  if (underlines.empty() || bars.empty()) return false;

  const CJXQDFLR_RangeList bars_x = ProjectElementsOnAxis(context, bars, Axis::X);
  const CJXQDFLR_RangeList bars_y = ProjectElementsOnAxis(context, bars, Axis::Y);
  // The bars must stand in a single row, no more than two units high, and be thin against the
  // spaces between them.
  if (bars_y.Count() > 1 || bars_y.TotalLength() > 2 * unit || bars_x.IsEmpty() ||
      bars_x.CoverageRatio() > 0.25f) {
    return false;
  }
  const CJXQDFLR_RangeList lines_x = ProjectElementsOnAxis(context, underlines, Axis::X);
  const CJXQDFLR_RangeList lines_y = ProjectElementsOnAxis(context, underlines, Axis::Y);
  // The lowest three tenths of the block: from 100 to 109 for one that runs from 100 to 130.
  const CJXQDFLR_FloatRange foot = {block.extent.lo, block.extent.lo + 0.3f * height};
  // Underlines may be stacked in up to three levels lying close together, one of them at the foot.
  // No bar may share its horizontal position with an underline, and text must accompany the
  // underlines over at least 85 percent of their reach.
  return lines_y.Count() <= 3 && RangeListAnyOverlaps(lines_y, foot, Touching::Counts) &&
         lines_y.ExtremeGap(Extreme::kLargest) <= 0.25f * unit &&
         IntersectRangeLists(bars_x, lines_x).IsEmpty() &&
         IntersectRangeLists(lines_x, block.text_profile).Extent().Length() >=
             0.85f * lines_x.Extent().Length();
}

// Ten long lines, with a wider gap in the middle.
bool HasTwoStaves(const ColumnContext& context, const ColumnBlock& block, ElementSpan elements) {
  constexpr int kLinesOfStaff = 5;
  const float unit = GetContextMinUnit(context);
  std::vector<CJXQDFLR_FloatRange> lines;
  for (const RuleBand& band : BuildCrossBands(context, elements, Axis::Y, unit)) {
    // Short strokes form bands too, so only those with one unbroken stretch over nearly the whole
    // block count as staff lines.
    if (band.profile.ExtremeLength(Extreme::kLargest) >= 0.85f * block.covered_length) {
      lines.push_back(band.extent);
    }
  }
  if (lines.size() != 2 * kLinesOfStaff) return false;
  for (size_t i = 1; i < lines.size(); ++i) {
    // Gap i lies above or below line i, so only the gap between the fifth and the sixth line may
    // be wide, and it must be. With a unit of 10, wide means more than 7.5.
    const bool is_wide = FloatRangeGapBetween(lines[i - 1], lines[i]).Length() > 0.75f * unit;
    if (is_wide != (i == kLinesOfStaff)) return false;
  }
  return true;
}

bool IsStaffBand(const ColumnContext& context, const ColumnBlock& block) {
  const float unit = GetContextMinUnit(context);
  const float height = block.extent.Length();
  // Cheap limits come before the bands are built. With a unit of 10 the block must be 20 to 60
  // high and cover at least 50, with one rule that spans nearly all of it.
  if (height < 2 * unit || height > 6 * unit || block.covered_length < 5 * unit ||
      block.text_profile.IsEmpty() || block.line_elements.empty() ||
      block.profile.ExtremeGap(Extreme::kLargest) > unit ||
      block.line_profile.ExtremeLength(Extreme::kLargest) < 0.85f * block.covered_length) {
    return false;
  }
  const ElementSpan strokes = StrokesOf(context, block);
  if (HasTwoStaves(context, block, strokes)) return true;
  // The second try keeps only flat, thin and fairly long strokes, because upright ones that cross
  // the staves stand in the very gaps that HasTwoStaves measures.
  ElementList flat;
  for (CJXQDFLR_ContentElement* element : strokes) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (box.Height() <= 0.5f * box.Width() && box.Height() <= 0.65f * unit && box.Width() >= 1.25f * unit) {
      flat.push_back(element);
    }
  }
  return HasTwoStaves(context, block, flat);
}

}  // namespace

bool IsSheetMusic(const ColumnContext& context, const ColumnBlock& block) {
  return IsBandOfLines(block) && (IsNotatedTextBand(context, block) || IsStaffBand(context, block));
}

}  // namespace layout::ColumnSplit

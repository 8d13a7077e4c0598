#include "layout/columnsplit/context/continuous_column.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/filters/first/succession.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/elements/tree/structure_element.h"

namespace layout::ColumnSplit {
namespace {

// Whether the lines of a section change their font size at `cut`, though each has one size on the whole.
bool AreLinesUniformAroundStep(const ColumnContext& section, const CJXQDFLR_FloatRange& cut) {
  constexpr float kStep = 1.5f;   // points
  constexpr float kSameSize = 1;  // points
  const LineGapPairs breaks = CollectLinePairsAcrossGap(section, cut, section.box.Vertical());
  if (breaks.empty()) return false;
  const LineGapPair& first = breaks.front();
  if (std::fabs(first.Right().first_font_size - first.Left().last_font_size) < kStep) return false;

  std::vector<float> sizes;
  for (const ColumnTextLine& line : section.lines) {
    if (const std::optional<float> size = GetLineFontSize(section, line)) sizes.push_back(*size);
  }
  if (sizes.empty()) return false;
  const auto [smallest, largest] = std::ranges::minmax(sizes);
  return largest - smallest < kSameSize;
}

// What the columns on one side of a gutter cover, as far as the text reads on from one to the next.
CJXQDFLR_RangeList RowsBesideGap(const ColumnContext& section, int column, int step) {
  const ColumnStrips& columns = GapContextStrips(section, Axis::X);
  CJXQDFLR_RangeList rows = columns.items[column].profile;
  for (int next = column + step; next >= 0 && next < columns.Count(); next += step) {
    const int gap = std::min(next, next - step);
    if (!RObjIdxSuccessAcross(section, columns.items[gap], columns.items[gap + 1], columns.ranges.GapAt(gap),
                              /*strict=*/true)) {
      break;
    }
    rows.AddAll(columns.items[next].profile);
  }
  return rows;
}

// Whether the rows on both sides of a gutter correspond. Yes when there is no gutter.
bool AreGapSidesCorresponding(const ColumnContext& section, const CJXQDFLR_FloatRange& gutter) {
  constexpr float kOverlap = 0.7f;
  const ColumnStrips& columns = GapContextStrips(section, Axis::X);
  const int gap = columns.FindGap(CJXQDFLR_FloatRange::At(gutter.Center()));
  if (gap < 0) return true;
  return AreBlocksLineAligned(columns.items[gap], columns.items[gap + 1], kOverlap,
                              {.allow_unmatched = true, .profile = Profile::kAll}) &&
         RangeListsCorrespond(RowsBesideGap(section, gap, -1), RowsBesideGap(section, gap + 1, 1),
                              Counts::kMayDiffer, kOverlap, Unmatched::kAllowed);
}

bool HasLineOver(const ColumnContext& section, const CJXQDFLR_FloatRange& range) {
  return std::ranges::any_of(section.lines,
                             [&](const ColumnTextLine& line) { return line.cross_extent.Contains(range); });
}

// Whether the lines bear out that the region was cut from its neighbours.
bool IsCutSupportedByLines(const ColumnContext& region, const ColumnContext& parent) {
  const bool read_on = std::ranges::all_of(
      region.lines, [&](const ColumnTextLine& line) { return LineHasRObjSucInlineGap(region, line); });
  if (region.lines.empty() ? region.edition() == Edition::Full : !read_on) return false;

  const CJXQDFLR_FloatRange cut = ColumnContextAxisExtent(region, Axis::X);
  if (!cut.HasLength()) return false;
  for (const ColumnTextLine& line : parent.lines) {
    if (line.cross_extent.Contains(cut) && LineHasRObjSucInlineGap(parent, line)) {
      return region.edition() == Edition::Full && AreLinesUniformAroundStep(parent, cut);
    }
  }
  if (HasLineOver(parent, cut) || !AreGapSidesCorresponding(parent, cut)) return true;
  if (region.edition() == Edition::Lite) return false;
  const ColumnContext* anchor = LookupColumnContext(&GetRegionAnchor(region));
  return !anchor || !HasLineOver(*anchor, cut);
}

// Whether a gutter of the region goes on between the keys of a table's head.
bool CrossesHeaderRanges(const ColumnContext& region) {
  const CJXQDFLR_RangeList keys = GetBlanksBetweenKeys(region);
  if (keys.IsEmpty()) return false;
  return std::ranges::any_of(Gaps(GapContextRangesForAxis(region, Axis::X)),
                             [&](const RangeGap& gap) { return IndicesOver(keys, gap.range).HasLength(); });
}

}  // namespace

bool IsContinuousColumnRegion(const ColumnContext& context) {
  return context.answers.Ask(ColumnContext::Question::kContinuesColumns, [&] {
    if (!IsInColumnSection(context)) return false;
    const ColumnContext* parent = LookupColumnContext(context.region.GetOwner());
    if (!parent || parent->frame.LineAxis() != context.frame.LineAxis() ||
        parent->split_result.kind == SplitKind::kOneLine) {
      return false;
    }
    return !IsCutSupportedByLines(context, *parent) || CrossesHeaderRanges(context);
  });
}

}  // namespace layout::ColumnSplit

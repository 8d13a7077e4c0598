/*
 * Tests a whole region by its lines, texts and shading, to tell layouts that are no ordinary table
 * and to find a header or caption at the top. The tests read the lines and the marks of the region
 * and change nothing, except that NoteCaptionInTopRows sets `has_caption`. FindShadedHeaderBand
 * reads that flag to decide where its band has to start, so the caption must be noted before it is
 * called. CollectElementsInRect supplies the elements from which text rows are built.
 */
#include "layout/generators/tables/fill/table_layout.h"

#include "base/numbers.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/fill/line_queries.h"
#include "layout/generators/tables/fill/shading/shading_mask.h"

namespace layout {
namespace {

// The one measured line of at most three that run through the whole table, if it lies near an edge.
std::optional<int> FindOnlyEdgeLine(const CJXQDFLR_BorderInfoData& lines, Axis axis) {
  constexpr float kNearEdge = 0.1f;
  constexpr size_t kFew = 3;
  const PixelRect table = lines.TableBox();
  std::vector<int> positions = CollectRulingPositionsInSpan(lines, axis, Along(table, axis));
  // The limit applies to all lines that run through, before those without a measured length are
  // removed. Four lines thus fail even if only one of them was measured.
  if (positions.size() > kFew) return std::nullopt;
  std::erase_if(positions, [&](int position) { return !lines.Lengths(axis).contains(position); });
  if (positions.size() != 1) return std::nullopt;
  const auto size = static_cast<float>(Along(table, Other(axis)).Length());
  const int position = positions.front();
  // Near means within a tenth of the size, rounded towards the middle: for a size of 205,
  // positions below 21 or above 184.
  const bool is_near_edge =
      position < base::CeilToInt(kNearEdge * size) || position > base::FloorToInt((1 - kNearEdge) * size);
  return is_near_edge ? std::optional(position) : std::nullopt;
}

// The margin that a line near an edge cuts off.
CJXQDFLR_IntRange CutOffCorner(int position, int size) {
  // The nearer edge decides: in a size of 200, a line at 10 cuts off 0–10 and one at 190 cuts off
  // 190–200.
  return 2 * position < size ? CJXQDFLR_IntRange{0, position} : CJXQDFLR_IntRange{position, size};
}

}  // namespace

ElementList CollectElementsInRect(const TableRegion& region, const PixelRect& box, bool only_text) {
  ElementList elements;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (only_text && !entry.element->IsText()) continue;
    // One overlapping mark is enough, and an element with several marks in the box is still listed
    // once.
    if (std::ranges::any_of(entry.marks, [&](const ElementMark& mark) {
          return !mark.place.box.Intersection(box).IsEmpty();
        })) {
      elements.push_back(entry.element);
    }
  }
  return elements;
}

//  1. |  Text that is set   A rule beside text and one above it make no table when next to nothing, or prose,
//  ---+-------------------  stands in the corner that they cut off.
//     |
bool IsFewRowLayout(const CJXQDFLR_BorderInfoData& lines) {
  constexpr float kWhole = 0.95f;
  const std::optional<int> row = FindOnlyEdgeLine(lines, kRowLines),
                           column = FindOnlyEdgeLine(lines, kColumnLines);
  // Both lines are needed, as the corner examined below is where their two margins cross.
  if (!row || !column) return false;

  const PixelRect table = lines.TableBox();
  const PixelRect inside =
      PixelRect::FromRanges(Axis::X, CutOffCorner(*column, table.width), CutOffCorner(*row, table.height));
  const std::vector<TableGridBand> rows =
      BuildRowBandsFromElements(CollectElementsInRect(lines.region(), inside));
  const float unit = lines.section_pixel();
  const CJXQDFLR_RangeList all = UniteExtents(rows);
  // Fewer than two rows of text, or fewer than two clear gaps between their extents, cannot form
  // columns, so the corner counts as next to nothing. This also keeps an empty list from the
  // measuring below.
  if (rows.size() < 2 || CountClearGaps(all, unit) < 2) return true;

  const CJXQDFLR_FloatRange extent = all.Extent();
  size_t like_prose = 0;
  for (const TableGridBand& text : rows) {
    const float indent = text.cross_extents.LeadingEdgeAt(0) - extent.lo;
    // A row can score twice: for a slight indent, less than `unit`, and for filling nearly the
    // whole width. Six rows therefore need at least 5 points of the 12 they could reach.
    like_prose += indent > 0 && indent < unit;
    like_prose += text.cross_extents.Extent().Length() > kWhole * extent.Length();
  }
  return like_prose > 2 * rows.size() / 3;
}

bool IsCoveredByRotatedText(const CJXQDFLR_BorderInfoData& lines) {
  constexpr float kNearlyAll = 0.9f;
  std::optional<int> turns;  // of all texts, in quarters
  CJXQDFLR_Rect all;
  for (const ElementMarks::Entry& entry : lines.region().marks.entries()) {
    if (!entry.element->IsText()) continue;
    const CJXQ_Matrix matrix = entry.element->GetMatrix();
    const float angle = VectorAngleDegrees({matrix.a, matrix.b});
    const int quarters = base::RoundToInt(angle / 90);
    // Odd quarters are text that runs up or down the page. An angle of 89.7 degrees passes, while
    // 80 also rounds to one quarter but is too far off. A single level, slanted or differently
    // turned text rules out the whole region.
    if (quarters % 2 == 0 || !(std::fabs(angle - 90 * static_cast<float>(quarters)) < 0.5f) ||
        (turns && *turns != quarters)) {
      return false;
    }
    turns = quarters;
    all.Union(BoxOf(*entry.element));
  }
  // Without any text `turns` is unset and the answer is no. The area is that of one box around all
  // texts, so the space between them counts as covered.
  return turns && all.Area() >= kNearlyAll * lines.region().grid().rect.Area();
}

bool IsBottomRuleFullWidth(const CJXQDFLR_BorderInfoData& lines) {
  constexpr float kNearlyAll = 0.95f;
  const KeyBitmap picture = lines.region().picture();
  const std::vector<int>& rows = lines.Separators(kRowLines);
  const int last = LastLine(picture, kRowLines);
  // The last separator must be the very last line of the picture, and its pixels are counted
  // there, so a rule with large gaps does not pass.
  return !rows.empty() && rows.back() == last &&
         static_cast<float>(picture.Count<IsRulePixel>(picture.Line(kRowLines, last))) >=
             kNearlyAll * static_cast<float>(picture.width());
}

bool HasCaptionInTopRows(const CJXQDFLR_BorderInfoData& lines) {
  constexpr int kTopRows = 5;
  const TableRegion& region = lines.region();
  if (region.height() < kTopRows) return false;
  const ElementList texts =
      CollectElementsInRect(region, {0, 0, region.width(), kTopRows}, /*only_text=*/true);
  std::vector<TableGridBand> rows = BuildRowBandsFromTextElements(texts);
  // What follows the caption may begin in these rows, too.
  if (rows.size() == 3) rows.pop_back();
  return !rows.empty() && rows.size() <= 2 && IsTableCaptionBand(rows);
}

void NoteCaptionInTopRows(CJXQDFLR_BorderInfoData& lines) {
  // A caption noted before is kept and not tested again; the flag is never cleared here.
  lines.has_caption = lines.has_caption || HasCaptionInTopRows(lines);
}

std::optional<CJXQDFLR_IntRange> FindShadedHeaderBand(const CJXQDFLR_BorderInfoData& lines) {
  constexpr float kNearlyAll = 0.95f, kThird = 0.33f;
  constexpr int kTopRows = 5, kHighest = 14, kLeastBody = 10;
  const TableRegion& region = lines.region();
  const int width = region.width(), height = region.height();
  const std::vector<int>& rows = lines.Separators(kRowLines);
  // At least one row line is required, and the row lines must be drawn over nearly the full width.
  if (rows.empty() || !AreLinesDrawn(lines, kRowLines, kNearlyAll * static_cast<float>(width)))
    return std::nullopt;

  int top = 0;
  if (lines.has_caption) {
    // The band follows below the caption.
    const CJXQDFLR_IntRangeSet shaded =
        CollectMarkedRows(region.picture(), {0, 0, width, kTopRows}, kNearlyAll);
    // Shading that begins in the very first row leaves no room for a caption above it.
    if (shaded.IsEmpty() || shaded.At(0).begin == 0) return std::nullopt;
    top = shaded.At(0).begin;
    // A line within a pixel of the shading's start is taken as the exact top, because the mask
    // must begin at precisely that row below.
    if (rows.size() > 1 && std::abs(top - rows[1]) <= 1) top = rows[1];
  }

  const FillMask mask(region);
  if (mask.IsEmpty()) return std::nullopt;
  const CJXQDFLR_IntRangeSet shaded =
      CollectMarkedRows(mask.picture(), {0, top, width, height - top}, kNearlyAll);
  // Only the first shaded stretch counts, and it must start at `top`; shading further down is no
  // header.
  if (shaded.IsEmpty() || shaded.At(0).begin != top) return std::nullopt;
  CJXQDFLR_IntRange band = shaded.At(0);
  const auto next = std::ranges::upper_bound(rows, top);
  // Shading that runs past the next row line is cut there: with lines at 0 and 12 and shading over
  // 0–30, the band is 0–12.
  if (next != rows.end() && band.ContainsValue(*next)) band.end = *next;
  if (rows.size() > 1 && band.Contains({rows[0], rows[1]})) band = {rows[0], rows[1]};
  // The band may be 2 to 14 pixels high and must leave at least 10 below it, so the band 0–12
  // needs a region of 22 or more.
  if (band.Length() < 2 || band.Length() > kHighest || height - band.end < kLeastBody) return std::nullopt;

  // The shading may go on below the band when its text stands in columns.
  if (CollectMarkedRows(mask.picture(), {0, band.end, width, 2}, kThird).IsEmpty()) return band;
  const ElementList texts =
      CollectElementsInRect(region, {0, band.begin, width, band.Length()}, /*only_text=*/true);
  const CJXQDFLR_RangeList columns = UniteExtents(BuildRowBandsFromTextElements(texts));
  // One gap wider than `section_pixel` between the united extents of the texts is enough to show
  // columns. A band without text has no gap and is rejected.
  const bool has_columns = std::ranges::any_of(
      Gaps(columns), [&](const RangeGap& gap) { return gap.Width() > lines.section_pixel(); });
  return has_columns ? std::optional(band) : std::nullopt;
}

}  // namespace layout

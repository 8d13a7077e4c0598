// A table of which every other row or column is shaded, or the head alone: a generator of filled_tables.h.

#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/grid/columns_of_rows.h"
#include "layout/generators/tables/shaded/filled_grid.h"
#include "layout/generators/tables/shaded/filled_tables.h"
#include "layout/generators/tables/shaded/stripes.h"

namespace layout {
namespace {

// The share must be exceeded, not just met: in a picture 100 wide, a share of 0.5 needs 51 pixels.
template <PixelTest kMark>
bool PixelShareExceeds(const KeyBitmap& picture, int row, float share) {
  return static_cast<float>(CountOnLine<kMark>(picture, Axis::X, row)) >
         share * static_cast<float>(picture.width());
}

// How many pixels above the bottom edge a rule ends the picture: none or one.
std::optional<int> FindBottomRule(const KeyBitmap& picture) {
  constexpr float kFull = 0.95f, kMostlyBlank = 0.8f;
  const int last = picture.height() - 1;
  // The row above the last is tried first and counts only if the last is mostly blank. The check
  // for last > 0 keeps a picture of one row from being read at row -1.
  if (last > 0 && PixelShareExceeds<IsRulePixel>(picture, last - 1, kFull) &&
      PixelShareExceeds<IsBlankPixel>(picture, last, kMostlyBlank)) {
    return 1;
  }
  return PixelShareExceeds<IsRulePixel>(picture, last, kFull) ? std::optional(0) : std::nullopt;
}

// The boxes of all elements with text marks are laid over each other, so a gap is a strip that no
// such element crosses anywhere in the region. It must be wider than one and a half pixels, in
// page units.
bool HasTextColumns(const TableRegion& region) {
  constexpr float kGap = 1.5f;
  CJXQDFLR_RangeList content;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (std::ranges::any_of(entry.marks, [](const ElementMark& mark) { return mark.ink == InkClass::kText; }))
      content.InsertRange(BoxOf(*entry.element).Horizontal());
  }
  return content.GapCount() > 0 && content.ExtremeGap(Extreme::kLargest) > kGap * region.pixel_size();
}

// Shaded rows and others take turns, and in most of them the text leaves gaps.
bool HasStripesWithColumns(const KeyBitmap& picture) {
  // Rows of pixels are joined into bands as long as they stay shaded or unshaded. In a picture 40
  // high with rows 0 to 9 and 20 to 29 shaded, 20 rows lie within the limits of 12 and 28, and of
  // the four bands at least three must have a gap in their text wider than two pixels.
  constexpr float kFull = 0.95f, kMostShaded = 0.7f, kLeastShaded = 0.3f, kMaxBands = 0.7f;
  constexpr int kNarrow = 2;  // pixels
  const auto height = static_cast<float>(picture.height());
  int shaded = 0, bands = 0, with_gaps = 0;
  for (int begin = 0; begin < picture.height();) {
    const bool is_shaded = PixelShareExceeds<IsGraphicPixel>(picture, begin, kFull);
    int end = begin + 1;
    while (end < picture.height() && PixelShareExceeds<IsGraphicPixel>(picture, end, kFull) == is_shaded)
      ++end;
    const CJXQDFLR_IntRangeSet text =
        picture.Project<IsTextPixel>({0, begin, picture.width(), end - begin}, Axis::X);
    shaded += is_shaded ? end - begin : 0;
    with_gaps += text.ExtremeIntGap(Extreme::kLargest) > kNarrow;
    ++bands;
    // There is no other step: end is at least begin + 1, so the loop moves on even for a band of
    // one row.
    begin = end;
  }
  return static_cast<float>(shaded) <= kMostShaded * height &&
         static_cast<float>(shaded) >= kLeastShaded * height &&
         static_cast<float>(with_gaps) > kMaxBands * static_cast<float>(bands);
}

bool FindFillBands(TableRegion& region) {
  constexpr size_t kMaxElements = 10'000;
  constexpr float kFull = 0.95f, kLeastHeight = 0.333334f;
  if (region.elements.empty() || region.elements.size() > kMaxElements) return false;
  const std::vector<GridPlace> fills = GroupAreaElements(region, /*only_boxes=*/false);
  const auto width = static_cast<float>(region.width()), height = static_cast<float>(region.height());
  float filled = 0;
  bool reaches_bottom = false;
  for (const GridPlace& fill : fills) {
    // A single fill that spans neither direction to 95 per cent rules out the whole region,
    // however many bands there are.
    if (static_cast<float>(fill.box.width) < kFull * width &&
        static_cast<float>(fill.box.height) < kFull * height)
      return false;
    // Heights are summed for columns as well, which the test for are_columns below relies on.
    filled += static_cast<float>(fill.box.height);
    reaches_bottom |= fill.box.Rows().end == region.height();
  }
  const KeyBitmap picture = region.picture();
  if (fills.empty()) return false;
  if (fills.size() == 1) {
    // Below a lone band, such as a shaded head, the table must end with a rule.
    const std::optional<int> inset = FindBottomRule(picture);
    if (!inset) return false;
    // The inset outlives the new search for rulings in BuildFilledGrid, which saves the insets and
    // puts them back.
    if (*inset > 0) region.frame_insets.bottom = *inset;
  }
  if (filled < kLeastHeight * height) return false;
  if (!reaches_bottom && FindBitmapRuns(picture, Axis::Y, region.height()).empty() &&
      !TextColumnsBelowFullRule(picture)) {
    return false;
  }
  // Three shaded columns in a region 40 high sum up to 120, more than 0.95 * 40 * 3 = 114, while
  // three rows of 8 give just 24.
  const bool are_columns = filled > kFull * height * static_cast<float>(fills.size());
  return are_columns ? HasTextColumns(region) : HasStripesWithColumns(picture);
}

bool BuildStripedCells(TableRegion& region) {
  // The columns are completed before BuildFilledGrid starts, and the flag tells whether the
  // attempt already has one of the two verdicts.
  CompleteColumnsOfRows(region, IsStripedTable(region.attempt) || IsGridBelowShadedHead(region.attempt));
  // Along Y, a rule in a picture 100 high must run for 50 pixels to count. The plan's defaults ask
  // for three lines each way and a review of the grid.
  return BuildFilledGrid(region, {.least_run = {0.9f, 0.5f}, .fill = FillShadedTable});
}

// The region must be prepared before the later rules read its picture and marks, and the bands may
// set the bottom inset before cells are built.
constexpr Rule<bool(TableRegion&)> kIsStripedTable[] = {
    {"stripes in a finer picture",
     [](TableRegion& region) {
       return region.EnsurePrepared() && region.attempt.IsWorthFinerLook(region.picture());
     }},
    {"bands from side to side",
     [](TableRegion& region) {
       // Either verdict spares FindFillBands, and with it the checks of the fills and the bottom
       // inset.
       return IsStripedTable(region.attempt) || IsGridBelowShadedHead(region.attempt) ||
              FindFillBands(region);
     }},
    {"cells in bands", BuildStripedCells},
};

}  // namespace

bool CJXQDFLR_BackgroundHalfTableGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kHalfShaded);
  return AllOf(attempt.context(), kIsStripedTable, region);
}

}  // namespace layout

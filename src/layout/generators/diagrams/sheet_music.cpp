// Staves that bar lines join: a generator of drawn_kinds.h.

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/bitmap_runs.h"
#include "layout/generators/diagrams/drawn_kinds.h"
#include "layout/generators/layer_plan.h"

namespace layout {
namespace {

// Two staves of five lines give ten rules, the least that can pass. CheckStaffRaster applies the
// same bounds to pixel rows, where a line lying across two rows may count twice, hence the room
// above ten.
constexpr int kLinesOfTwoStaves = 10, kMaxStaffRules = 17;

bool IsStaffLineCount(int count) { return count >= kLinesOfTwoStaves && count <= kMaxStaffRules; }

// The distance between the lines of a staff. Nothing unless there are just two staves over each other.
std::optional<float> FindStaffSpacing(ElementSpan elements, float width) {
  constexpr float kTouching = 2.5f, kSameGap = 0.5f;
  CJXQDFLR_RangeList content, lines;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    content.InsertRange(box.Vertical());
    if (element->IsPath() && box.Width() >= 0.95f * width && box.IsRuleLike())
      lines.InsertRange(box.Vertical());
  }
  // Bar lines have to close the space between the staves: the boxes of all elements together may
  // leave no vertical gap above 2.5, however far apart the lines alone are. A line thicker than
  // that is refused too.
  if (!IsStaffLineCount(lines.Count()) || lines.ExtremeLength(Extreme::kLargest) > kTouching ||
      content.ExtremeGap(Extreme::kLargest) > kTouching) {
    return std::nullopt;
  }

  struct Bucket {
    float gap;
    int count;
  };
  std::vector<Bucket> buckets;
  for (int i = 0; i < lines.GapCount(); ++i) {
    const float gap = lines.GapAt(i).Length();
    const auto same = std::ranges::find_if(
        buckets, [gap](const Bucket& bucket) { return std::fabs(bucket.gap - gap) < kSameGap; });
    if (same == buckets.end()) {
      buckets.push_back({gap, 1});
    } else {
      ++same->count;
    }
  }
  std::ranges::sort(buckets, {}, &Bucket::gap);
  const bool are_two_staves = buckets.size() == 2 && buckets[0].count == 8 && buckets[1].count == 1;
  return are_two_staves ? std::optional(buckets[0].gap) : std::nullopt;
}

bool IsNearlyAllRuled(const KeyBitmap& picture, const PixelRect& line) {
  return picture.Count<IsRulePixel>(line) > 0.95 * static_cast<double>(line.Area());
}

// Bar lines join the two staves, which fill the picture.
bool CheckStaffRaster(const KeyBitmap& picture) {
  constexpr int kLeastDistance = 10;  // pixels
  CJXQDFLR_IntRangeSet staff_rows;
  int rows = 0;
  for (const BitmapRun& run : FindBitmapRuns(picture, Axis::X)) {
    if (!IsNearlyAllRuled(picture, picture.Line(Axis::X, run.line))) continue;
    staff_rows.Insert(CJXQDFLR_IntRange::At(run.line));
    ++rows;
  }
  if (!IsStaffLineCount(rows)) return false;
  const int first = staff_rows.Front().begin, last = staff_rows.Back().end - 1;
  if (first > picture.height() / 3 || last < 2 * picture.height() / 3) return false;

  const int middle = (first + last) / 2;
  int gaps = 0;
  for (int i = 0; i < staff_rows.GapCount(); ++i) {
    const CJXQDFLR_IntRange gap = staff_rows.GapAt(i);
    // The gap must hold the middle row. With lines in rows 0, 2, 4, 6, 8 and 21, 23, 25, 27, 29
    // the middle is 14, and the gap of rows 9 to 20 is 12 long, so it counts.
    gaps += gap.Length() > kLeastDistance && gap.begin <= middle && middle + 1 <= gap.end;
  }
  const std::vector<BitmapRun> columns = FindBitmapRuns(picture, Axis::Y);
  // A column must be ruled through both staves and the gap between them, so one that merely
  // crosses the lines fails.
  return gaps == 1 && std::ranges::count_if(columns, [&](const BitmapRun& run) {
                        return IsNearlyAllRuled(picture, {run.line, first, 1, last - first});
                      }) > 1;
}

}  // namespace

bool CJXQDFLR_SheetMusicGenerator::Run(Attempt& attempt) {
  constexpr size_t kMaxElements = 1000;
  constexpr int kHighestPicture = 75;  // pixels
  constexpr float kSmallestCell = 2;
  const ElementSpan elements = attempt.elements();
  if (elements.empty() || elements.size() > kMaxElements) return false;
  const std::optional<float> spacing = FindStaffSpacing(elements, BoxOf(attempt.section).Width());
  // A pixel covers half the spacing, so lines less than 4 apart are refused.
  if (!spacing || *spacing * 0.5f < kSmallestCell) return false;

  // Half the distance of two lines for each pixel.
  const CJXQDFLR_PixelGrid grid{attempt.recipe.canvas->grid.rect, *spacing * 0.5f};
  LayerBitmap bitmap = CreateLayerBitmap(grid);
  const CJXQDFLR_ThumbnailOptions options{
      .detail = true, .segment_analysis = true, .text_rules = true, .underline_only = true};
  PixelPoint offset;
  // Trimming comes before the height and raster checks, because CheckStaffRaster places the staves
  // by thirds of the picture and blank margins would shift these.
  if (!bitmap || !RenderThumbnailColor(*bitmap, grid, elements, options) ||
      !TrimBitmapMargins(bitmap, offset) || bitmap->height() > kHighestPicture ||
      !attempt.IsWorthFinerLook(*bitmap) || !CheckStaffRaster(*bitmap)) {
    return false;
  }
  LayerPlan plan(attempt);
  plan.AddSettled(elements);
  return plan.Apply();
}

}  // namespace layout

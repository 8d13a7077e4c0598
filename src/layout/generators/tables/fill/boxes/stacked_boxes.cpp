// Boxes that stand on each other are one table when they have the same columns.

#include "layout/generators/tables/fill/boxes/box_parts.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {
namespace {

// Whether a gap of the header goes on as this gap of a box below.
bool GoesOnAs(const CJXQDFLR_FloatRange& title_gap, const CJXQDFLR_FloatRange& gap, float width) {
  const CJXQDFLR_FloatRange common = title_gap.Intersection(gap);
  if (!common.HasLength()) return false;
  const float slack = std::max(2.5f, 0.1f * gap.Length());
  const bool lies_inside = common.lo - gap.lo <= slack && gap.hi - common.hi <= slack;
  const float least_below_wide = lies_inside ? 0.25f : 0.5f;  // below others it is twice that
  return (title_gap.Length() > 2 * width && gap.Length() > least_below_wide * width) ||
         (title_gap.Length() < 2 * width && gap.Length() > 2 * least_below_wide * width);
}

// Matches the gaps of a thin header with those of the boxes below it.
class HeaderStack {
 public:
  HeaderStack(const Fill& fill, const Boxes& boxes, const PixelRect& all)
      : fill_(fill),
        size_(CharactersOf(fill.At(all))),
        titles_(fill.At(boxes.front()).Content(Axis::X)),
        columns_(titles_),
        followers_{boxes.front()} {
    for (const RangeGap& gap : Gaps(titles_)) {
      if (gap.Padded(size_.width) > size_.Gap()) title_gaps_.push_back(gap.range);
    }
  }

  bool HasColumns() const { return title_gaps_.size() >= 2; }
  // False when the box speaks against the whole stack.
  bool Take(const PixelRect& box) {
    const Area area = fill_.At(box);
    const int lines = area.Content(Axis::Y).Count();
    const bool is_narrow = box.height <= kOneLine && lines == 1;
    const CJXQDFLR_RangeList& columns = area.Content(Axis::X);
    if (columns.IsEmpty()) {
      followers_.push_back(box);
      return true;
    }
    const size_t shared = CountGoingOn(columns, is_narrow ? 4 * size_.Gap() : size_.Gap());
    if (shared == 0 || 2 * shared < title_gaps_.size()) return is_narrow || lines <= 2;
    if (shared == 1 && !fill_.lines.has_caption) return false;
    if (shared + 1 < title_gaps_.size()) return false;
    followers_.push_back(box);
    columns_.AddAll(columns);
    return true;
  }
  // Some boxes follow the header and some do not, and all that follow leave its gaps free.
  bool IsOneTable(size_t count) const {
    return followers_.size() > 1 && followers_.size() < count &&
           !LacksSharedWideGaps(columns_, titles_, size_.Gap());
  }
  bool Follows(const PixelRect& box) const { return std::ranges::find(followers_, box) != followers_.end(); }
  const CharSize& size() const { return size_; }

 private:
  size_t CountGoingOn(const CJXQDFLR_RangeList& columns, float width) const {
    return std::ranges::count_if(title_gaps_, [&](const CJXQDFLR_FloatRange& title_gap) {
      return std::ranges::any_of(Gaps(columns), [&](const RangeGap& gap) {
        return gap.Padded(size_.width) >= 0.25f * width && GoesOnAs(title_gap, gap.range, width);
      });
    });
  }

  const Fill& fill_;
  CharSize size_;  // of all boxes
  CJXQDFLR_RangeList titles_, columns_;
  std::vector<CJXQDFLR_FloatRange> title_gaps_;
  Boxes followers_;  // have the columns of the header
};

// A header of several lines, with no rule that would part them, goes with everything below it.
bool IsWholeTableUnderTallHeader(const Fill& fill, const PixelRect& header, const PixelRect& all,
                                 float char_height) {
  if (all != fill.fill_box) return false;
  // One edition looks for the rule in the header, the other in all of the stack.
  const PixelRect& ruled = fill.edition() == Edition::Full ? header : all;
  const RunMap& rules = fill.lines.Lengths(kRowLines);
  const auto rule = rules.lower_bound(ruled.y + 1);
  if (rule != rules.end() && rule->first < ruled.y + ruled.height) return false;
  if (IsSingleColumnCell(fill.At(all))) return false;

  const CJXQDFLR_RangeList lines = fill.At(header).Content(Axis::Y);
  if (lines.Count() != 2) return lines.Count() > 2;
  const float low = lines.ExtremeLength(Extreme::kSmallest), high = lines.ExtremeLength(Extreme::kLargest);
  return 1.75f * low < high && char_height < low;
}

}  // namespace

Boxes MergeStackedBoxes(Fill& fill, const Boxes& boxes) {
  if (boxes.size() < 3) return boxes;
  const std::optional<PixelRect> all = UnionOfStack(boxes);
  const std::span<const PixelRect> body = std::span(boxes).subspan(1);
  const auto is_full_width = [&](const PixelRect& box) { return box.width == fill.fill_box.width; };
  if (!all || !std::ranges::all_of(body, is_full_width)) return boxes;
  const PixelRect& header = boxes.front();
  if (header.height > kLowHeader || fill.At(header).Lines(kRowLines).size() != 2) return boxes;

  HeaderStack stack(fill, boxes, *all);
  if (!stack.HasColumns()) return boxes;
  for (const PixelRect& box : body) {
    if (!stack.Take(box)) return boxes;
  }
  if (!stack.IsOneTable(boxes.size())) return boxes;
  if (!IsWholeTableUnderTallHeader(fill, header, *all, stack.size().height)) {
    for (const PixelRect& box : boxes) {
      if (!stack.Follows(box)) fill.content = RecordLineCut(fill, fill.At(box));
    }
  }
  return {*all};
}

Boxes MergeStackedBoxesSplittingHeader(Fill& fill, const Boxes& boxes) {
  if (boxes.size() < 3 || !UnionOfStack(boxes)) return boxes;
  const PixelRect& first = boxes.front();
  const std::vector<int> rows = fill.At(first).Lines(kRowLines);
  if (rows.size() < 3 || rows[1] - rows[0] > kLowHeader) return boxes;
  Boxes parts{RowsOf(first, {first.y, first.y + rows[1] - rows[0]}), RowsOf(first, {rows[1], rows.back()})};
  parts.insert(parts.end(), boxes.begin() + 1, boxes.end());
  const Boxes merged = MergeStackedBoxes(fill, parts);
  return merged.size() == 1 ? merged : boxes;
}

// Shaded rows name the groups below them, which have columns in common, also where one is a single row:
//
//   ░Hot░drinks░░░░░░░░░░░
//   Tea       pot     2.10
//   ░Cold░drinks░░░░░░░░░░
//   Milk      glass   1.80
Boxes MergeShadedGroups(Fill& fill, const Boxes& boxes) {
  const std::optional<PixelRect> all = boxes.size() < 4 ? std::nullopt : UnionOfStack(boxes);
  if (!all) return boxes;
  const auto is_title = [&](const PixelRect& box) {
    constexpr float kNearlyAll = 0.9f;
    const Area area = fill.At(box);
    return area.Content(Axis::Y).Count() == 1 && IsSingleColumnCell(area) &&
           std::ranges::any_of(fill.shaded_areas, [&](const PlacedElement& shading) {
             return shading.box.Rows().Intersects(box.Rows()) && shading.box.height <= box.height + 2 &&
                    static_cast<float>(shading.box.width) > kNearlyAll * static_cast<float>(box.width);
           });
  };
  Boxes titles;
  CJXQDFLR_RangeList columns;
  bool has_row = false;
  for (const PixelRect& box : boxes) {
    if (is_title(box)) {
      titles.push_back(box);
      continue;
    }
    has_row = has_row || !IsSingleColumnCell(fill.At(box));
    columns.AddAll(fill.At(box).Content(Axis::X));
  }
  const CharSize size = CharactersOf(fill.At(*all));
  const bool has_gap = std::ranges::any_of(
      Gaps(columns), [&](const RangeGap& gap) { return gap.Padded(size.width) > size.Gap(); });
  if (titles.size() < 2 || !has_row || !has_gap) return boxes;
  for (const PixelRect& title : titles) fill.content = RecordLineCut(fill, fill.At(title));
  return {*all};
}

// Between short rules stand thin rows of columns, and tall ones of running text in one of them:
//
//   Bolt                    12     120
//   Galvanised steel, for
//   use in salt water.
//   Nut                     10      40
Boxes MergeAlternatingBands(Fill& fill, const Boxes& boxes) {
  constexpr int kThin = 7, kTall = 9;  // pixels
  const std::optional<PixelRect> all = boxes.size() < 5 ? std::nullopt : UnionOfStack(boxes);
  if (!all || IsSingleColumnCell(fill.At(*all))) return boxes;

  std::vector<CJXQDFLR_RangeList> thin;
  for (const PixelRect& box : boxes) {
    const Area area = fill.At(box);
    const bool is_text = IsSingleColumnCell(area);
    if (is_text ? box.height < kTall : box.height > kThin) return boxes;
    if (!is_text) thin.push_back(area.Content(Axis::X));
  }
  const PerEdition<size_t> rounding{.full = 2, .lite = 0};
  const size_t third = (boxes.size() + rounding[fill.edition()]) / 3;
  if (thin.size() < third || boxes.size() - thin.size() < third) return boxes;
  for (const CJXQDFLR_RangeList& a : thin) {
    for (const CJXQDFLR_RangeList& b : thin) {
      if (&a != &b && !AreRangeListsAligned(a, b, fill.lines.section_pixel())) return boxes;
    }
  }
  return {*all};
}

}  // namespace layout

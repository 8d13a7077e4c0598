/*
 * Looks for two adjacent rulings at the top or bottom edge of a region, the outer one short and
 * the inner one nearly as wide as the region. The pixel rulings pick the edge, then the ranges
 * covered on the page give the exact gap. The elements on both sides of it must confirm that a
 * bare rule is cut off.
 */
#include "layout/generators/tables/frame/detached_rule.h"

#include "layout/elements/element_access.h"

namespace layout {

std::optional<SplitGap> FindDetachedEdgeRule(const TableRegion& region) {
  constexpr int kFewestRows = 3, kShortest = 4;
  constexpr float kShort = 0.9f, kFull = 0.95f, kLeastGap = 2, kLeastGapInPixels = 0.5f;
  const std::vector<int>& rows = region.rulings.rows();
  const int last = region.height() - 1;
  if (std::ssize(rows) < kFewestRows) return std::nullopt;
  const bool is_double_at_top = rows[0] == 0 && rows[1] == 1;
  const bool is_double_at_bottom = rows[rows.size() - 2] == last - 1 && rows.back() == last;
  const auto width = static_cast<float>(region.width());
  // In a region 100 pixels wide, the outer rule has 4 to 89 pixels and the inner one more than 95.
  const auto is_detached = [&](int rule, int line) {
    const int length = RunOf(region.rulings.lengths.x, rule);
    return length >= kShortest &&
           static_cast<float>(
               length)<kShort * width&& static_cast<float>(RunOf(region.rulings.lengths.x, line))>
                   kFull * width;
  };
  if (!is_double_at_top && !is_double_at_bottom) return std::nullopt;
  const bool is_at_top = is_detached(rows[0], rows[1]);
  if (!is_at_top && !is_detached(rows.back(), rows[rows.size() - 2])) return std::nullopt;

  const KeyBitmap picture = region.picture();
  const PixelRect edge = picture.Line(Axis::X, is_at_top ? 0 : last);
  if (picture.Any<IsTextPixel>(edge) || picture.Any<IsGraphicPixel>(edge)) return std::nullopt;
  // On the page, the top is the end.
  const CJXQDFLR_RangeList covered = region.Spans(Axis::Y);
  const CJXQDFLR_FloatRange gap = covered.GapAt(is_at_top ? covered.GapCount() - 1 : 0);
  // At a pixel size of 2 the gap must be at least 2 long, at 6 at least 3.
  if (!(gap.Length() >= std::max(kLeastGap, kLeastGapInPixels * region.pixel_size()))) return std::nullopt;

  ElementList above, below;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
    if (box.IsEmpty()) return std::nullopt;
    if (box.bottom > gap.Center()) {
      above.push_back(element);
    } else if (box.top < gap.Center()) {
      below.push_back(element);
    }
  }
  // The whole box of the cut-off side is tested, so a rule with text beside it gives no gap.
  const bool is_rule =
      !above.empty() && !below.empty() && BoxOf(is_at_top ? above : below).IsRuleLike(region.pixel_size());
  return is_rule ? std::optional(SplitGap{Axis::X, gap}) : std::nullopt;
}

}  // namespace layout

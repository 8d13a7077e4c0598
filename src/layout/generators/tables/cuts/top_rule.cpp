/*
 * Finds a top rule with another one right below it, by setting aside the rules along the region's
 * first pixel row and checking whether the rest, seen as a region of its own, starts with a rule
 * too.
 */
#include "layout/generators/tables/cuts/top_rule.h"

namespace layout {
namespace {

bool IsAlongTop(const TableRegion& region, const CJXQDFLR_ContentElement& element, OpenSides open) {
  const ElementMark* const mark = region.marks.OnlyOf(element);
  if (!mark || !mark->IsRule() || mark->place.box.y != 0) return false;
  const CJXQDFLR_IntRange columns = mark->place.box.Columns();
  // On an open side a shorter rule will do, as long as it reaches that side.
  return columns.Length() == region.width() || (open.left && columns.begin == 0) ||
         (open.right && columns.end == region.width());
}

bool BeginsWithRule(const TableRegion& region, ElementSpan elements) {
  constexpr float kMostMissing = 0.02f;
  // The rest gets its own picture, so row 0 is the top of what remains.
  TableRegion look(region.attempt, region.kind);
  look.PreCheck({.elements = elements});
  if (!look.HasPicture()) return false;
  const KeyBitmap picture = look.picture();
  const int missing = picture.width() - picture.Count<IsRulePixel>(picture.Line(Axis::X, 0));
  return !(static_cast<float>(missing) > kMostMissing * static_cast<float>(picture.width()));
}

}  // namespace

std::optional<SectionCut> HasRuleBelowTopLines(const TableRegion& region, OpenSides open) {
  constexpr float kLeastOverhang = 3, kMostThickness = 0.5f;  // in pixels
  SectionCut cut;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    (IsAlongTop(region, *element, open) ? cut.first : cut.second).push_back(element);
  }
  if (cut.first.empty()) return std::nullopt;

  const CJXQDFLR_Rect top = BoxOf(cut.first), rest = BoxOf(cut.second);
  const float pixel = region.pixel_size();
  // With both sides closed, the rule must also be at least 3 pixels wider than the rest.
  const bool must_overhang = !open.left && !open.right;
  if ((must_overhang && top.Width() - rest.Width() < kLeastOverhang * pixel) ||
      top.Height() > kMostThickness * pixel || !BeginsWithRule(region, cut.second)) {
    return std::nullopt;
  }
  return cut;
}

}  // namespace layout

/*
 * Cuts a section in two along the middle of a gap: elements are sorted to either side, text across
 * a gutter between columns is cut, and both lists go to ReplaceSectionByParts as the last step.
 */
#include "layout/generators/tables/cuts/blank_ranges.h"

#include "layout/generators/tables/cuts/element_sharing.h"
#include "layout/generators/tables/cuts/part_layers.h"

namespace layout {

bool HasRoomForCells(const TableRegion& region) {
  constexpr float kFewestPixels = 5;  // of the section's own picture, in which a letter takes one
  // With pixels of size 2, the short side must measure at least 10.
  return !(kFewestPixels * region.section_pixel_size() > region.grid().rect.ShortSide());
}

bool SplitAtRange(TableRegion& region, const SplitGap& gap) {
  if (!gap.range.HasLength() || !HasRoomForCells(region)) return false;

  const CJXQDFLR_Rect& whole = region.grid().rect;
  const CJXQDFLR_Rect between = CJXQDFLR_Rect::FromRanges(gap.axis, Along(whole, gap.axis), gap.range);
  SidedElements sides = SplitElementsByMidline(region.elements, between, gap.axis);
  std::vector<TextCut> cuts;
  if (!sides.rest.empty()) {
    if (gap.axis == Axis::X) return false;
    const CJXQDFLR_Rect left{whole.left, gap.range.Center(), whole.bottom, whole.top};
    cuts = SplitTextElementsAtRect(sides.rest, left);
    // Fewer cuts than elements means that something could not be cut, such as a picture across the
    // gutter.
    if (cuts.size() != sides.rest.size()) return false;
    for (const TextCut& cut : cuts) {
      const SidedElements pieces = SplitElementsByMidline(cut.pieces, between, gap.axis);
      // A piece that still touches the middle belongs to neither side.
      if (!pieces.rest.empty()) return false;
      sides.first.insert(sides.first.end(), pieces.first.begin(), pieces.first.end());
      sides.second.insert(sides.second.end(), pieces.second.begin(), pieces.second.end());
    }
  }
  return ReplaceSectionByParts(region, std::array{sides.first, sides.second}, cuts);
}

}  // namespace layout

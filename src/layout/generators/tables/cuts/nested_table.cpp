/*
 * Looks for a frame of rulings that other lines stick out of, and puts the two into separate
 * layers. Elements are sorted by their line marks alone. What is left is then tried as a table
 * region of its own, and the cut counts only if that region's picture turns out to be ruled.
 */
#include "layout/generators/tables/cuts/nested_table.h"

#include "layout/elements/scans/ruled_edges.h"

namespace layout {

std::optional<SectionCut> FindNestedRuledTable(const TableRegion& region) {
  const BitmapLineSet& lines = region.rulings.positions;
  if (lines.x.size() < 2 || lines.y.size() < 2) return std::nullopt;
  // Positions in y are columns and those in x are rows; one is added since the last line belongs
  // to the frame.
  const PixelRect frame = PixelRect::FromRanges(Axis::X, {lines.y.front(), lines.y.back() + 1},
                                                {lines.x.front(), lines.x.back() + 1});
  SectionCut cut;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const std::span<const ElementMark> marks = region.marks.Of(*element);
    const bool sticks_out =
        region.marks.ElementHasLineRecord(*element) &&
        !std::ranges::all_of(marks, [&](const ElementMark& mark) { return frame.Contains(mark.place.box); });
    (sticks_out ? cut.first : cut.second).push_back(element);
  }
  if (cut.first.empty() || cut.second.empty()) return std::nullopt;

  TableRegion inside(region.attempt, region.kind);
  inside.PreCheck({.elements = cut.second});
  const bool is_ruled = inside.HasPicture() && (IsBorderMostlyRuled(inside.picture(), false) ||
                                                FindRuledOppositeEdges(inside.picture(), /*lenient=*/true));
  return is_ruled ? std::optional(cut) : std::nullopt;
}

bool RunNestedRuledTable(TableRegion& region) {
  const std::optional<SectionCut> cut = FindNestedRuledTable(region);
  return cut && SplitSectionIntoLayers(region, *cut);
}

}  // namespace layout

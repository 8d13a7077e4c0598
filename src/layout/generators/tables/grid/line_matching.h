#pragma once

// On which line of the grid does a part of an element stand: the side of a box, a segment of a path, text
// that rests on a rule?

#include <optional>

#include "layout/generators/tables/element_checks.h"

namespace layout {

struct GridLine {
  Axis axis;  // along which it runs
  int position;

  bool operator==(const GridLine&) const = default;
};

// For a grid that does not change any more. Boxes are pixels of the region's picture.
class GridLineMatcher {
 public:
  // `paths` are other paths that may continue an element up to its line; may be null.
  explicit GridLineMatcher(TableRegion& region, const PathNeighbours* paths = nullptr)
      : region_(region), paths_(paths) {}

  // Adds the lines of all four sides, from the left one on against the clock. False as soon as one has none;
  // the sides before it have been added then.
  bool MatchBoxSidesToGridLines(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box,
                                std::vector<GridLine>& lines) const;
  // Adds the line of each edge that has one. False while there is none in `lines`.
  bool MatchEdgeRectsToGridLines(const CJXQDFLR_ContentElement& element, std::span<const GridPlace> edges,
                                 std::vector<GridLine>& lines) const;

  std::optional<GridLine> MatchEdgeToGridLine(const CJXQDFLR_ContentElement& element,
                                              const PixelRect& edge) const;
  std::optional<GridLine> MatchEdgeToGridLineOnAxis(const CJXQDFLR_ContentElement& element,
                                                    const PixelRect& edge, Axis axis) const;

  // The first line of the double rule that the pixel lies on.
  std::optional<GridLine> FindGridLineInBand(PixelPoint point, Axis axis) const;
  // The first line whose rule, which may be several pixels thick, contains the box or lies in it.
  std::optional<GridLine> FindGridLineContainingRect(const PixelRect& box, Axis axis) const;

 private:
  const CJXQDFLR_IntRangeSet& InkOfLine(Axis axis, int position) const;
  bool IsDrawnAlong(Axis axis, int position, CJXQDFLR_IntRange stretch) const;
  PixelRect PlaceOfLine(Axis axis, int position, const PixelRect& edge) const;
  bool ContinuesToLine(const CJXQDFLR_ContentElement& element, const PixelRect& edge, const PixelRect& line,
                       Axis axis) const;
  bool OtherRulesLeadOn(const CJXQDFLR_ContentElement& element, Side side) const;

  TableRegion& region_;  // its `line_members.ink` keeps what has been measured
  const PathNeighbours* paths_;
  // What OtherRulesLeadOn has answered for one element, which may have many edges.
  mutable const CJXQDFLR_ContentElement* last_element_ = nullptr;
  mutable PerSide<std::optional<bool>> last_answers_;
};

}  // namespace layout

/*
 * Turns the elements that draw a table's lines into a flat list of pieces and indexes them twice:
 * by box, to find those around a cell, and by line of pixels, to count them. The index of boxes
 * knows a piece by its position in the list, so the list must be complete and in its final order
 * before the boxes are added.
 */
#include "layout/generators/tables/cells/border_pieces.h"

#include <ranges>
#include <unordered_set>

#include "layout/elements/content_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout {
namespace {

// Keeps the order of the elements, with all pieces of one element side by side.
std::vector<BorderPiece> CollectBorderPieces(const TableRegion& region, ElementSpan elements) {
  std::vector<BorderPiece> pieces;
  for (const CJXQDFLR_ContentElement* element : elements) {
    for (const ElementMark& mark : region.marks.Of(*element)) {
      for (const GridPlace& place : RulingsIn(*element, mark)) pieces.push_back({element, place});
    }
  }
  return pieces;
}

CJXQDFLR_Rect AsBox(const PixelRect& pixels) {
  const auto range = [](CJXQDFLR_IntRange covered) {
    // Ends on the last pixel covered, not one past it: three pixels from 5 become 5 to 7, and a
    // single pixel has no extent.
    return CJXQDFLR_FloatRange{static_cast<float>(covered.begin), static_cast<float>(covered.end - 1)};
  };
  return CJXQDFLR_Rect::FromRanges(Axis::X, range(pixels.Columns()), range(pixels.Rows()));
}

}  // namespace

std::span<const GridPlace> RulingsIn(const CJXQDFLR_ContentElement& element, const ElementMark& mark) {
  if (!mark.IsRule() || mark.place.box.IsEmpty()) return {};
  const std::span<const GridPlace> whole(&mark.place, 1);
  // The order of the cases matters: a path that is itself a rule or dot counts whole, even if it
  // has segments. The spans point into the mark and last only as long as it does.
  if (!element.IsPath() || IsRuleOrDot(mark.place.rect)) return whole;
  if (mark.HasSegments()) return mark.segments;
  return mark.was_promoted ? whole : std::span<const GridPlace>();
}

ElementList ElementsOfLines(const LineMembers& members) {
  ElementList elements;
  std::unordered_set<const CJXQDFLR_ContentElement*> known;
  const auto add = [&](const ElementList& line) {
    for (CJXQDFLR_ContentElement* element : line) {
      if (known.insert(element).second) elements.push_back(element);
    }
  };
  // An element that draws both columns and rows keeps its place among the columns, as its first
  // insertion wins.
  for (const auto& [position, line] : members.lines.y) add(line);
  for (const auto& [position, line] : std::views::reverse(members.lines.x)) add(line);
  return elements;
}

// A cell over columns 1 to 3 lies between entries 1 and 3 of columns(); the line it spans is
// skipped.
int GetBorderLine(const RulingGrid& rulings, const CJXQDFLR_TableCell& cell, Side side) {
  switch (side) {
    case Side::Left:
      return rulings.columns()[cell.columns.begin];
    case Side::Bottom:
      return rulings.rows()[cell.rows.end];
    case Side::Right:
      return rulings.columns()[cell.columns.end];
    default:
      return rulings.rows()[cell.rows.begin];
  }
}

bool HasBorderElements(const TableRegion& region, const CJXQDFLR_TableCell& cell) {
  return std::ranges::any_of(base::kSides, [&](Side side) {
    const std::map<int, ElementList>& lines = region.line_members.lines[Other(AxisOf(side))];
    // Needs the exact line of pixels, with no tolerance for the ones beside it.
    const auto line = lines.find(GetBorderLine(region.rulings, cell, side));
    return line != lines.end() && !line->second.empty();
  });
}

BorderPieces::BorderPieces(const TableRegion& region, ElementSpan elements)
    : pieces_(CollectBorderPieces(region, elements)),
      boxes_(AsBox(region.picture().Bounds()), pieces_.size()) {
  for (const BorderPiece& piece : pieces_) {
    const PixelRect& box = piece.place.box;
    boxes_.Add(AsBox(box));
    // A square piece may belong to either direction and is counted in both.
    if (box.width >= box.height) ++counts_.x[box.y];
    if (box.height >= box.width) ++counts_.y[box.x];
  }
}

std::vector<const BorderPiece*> BorderPieces::Near(const PixelRect& box) const {
  constexpr float kReach = 2;  // points
  std::vector<const BorderPiece*> found;
  // A box of pixels 10 to 19 reaches from 8 to 21, so a piece at 21 is found and one at 22 is not.
  // The pointers are valid as long as this object keeps its list.
  for (const int index : boxes_.Meeting(AsBox(box).Inflated(kReach, kReach)))
    found.push_back(&pieces_[index]);
  return found;
}

int BorderPieces::CountOnLine(Axis axis, int line) const {
  int count = 0;
  for (const int position : {line - 1, line, line + 1}) {
    const auto found = counts_[axis].find(position);
    if (found != counts_[axis].end()) count += found->second;
  }
  return count;
}

}  // namespace layout

/*
 * Places cells in a grid, settles their borders and builds the table element from them. The cell
 * records are what the steps share: their boxes yield the row and column edges, these edges yield
 * the rows and columns each cell covers, and the drawing elements yield thickness and colour of
 * the borders. The last step turns the records into elements, grouped by row, with the rulings
 * ahead of the rows. It reads the row ranges, so cells must have been placed before, and borders
 * settled later than that no longer reach the elements. Matching one grid line against a list is a
 * separate service that uses none of this.
 */
#include "layout/processors/column_tables/grid_table.h"

#include <algorithm>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using enum StructureType;

// A border thinner than this counts as absent, both when attributes are read and when they are
// written.
constexpr float kThinnestBorder = 1e-6f;

std::optional<Argb> GetElementColorArgb(const CJXQDFLR_ContentElement& element) {
  if (element.IsText() || element.IsImage()) return GetElementColor(element);
  const CJXQDFLR_PathElement* path = ElementCast<CJXQDFLR_PathElement>(&element);
  if (!path || !path->link()) return std::nullopt;
  const std::optional<Argb> stroke = path->IsStrokedPath() ? GetPathStrokeColor(*path->link()) : std::nullopt;
  // The stroke colour comes first, and the fill is asked only if there is none. A path that is
  // neither stroked nor filled has no colour.
  return stroke || !path->IsFilledPath() ? stroke : GetPathFillColor(*path->link());
}

CJXQDFLR_StructureElement& WrapInStructureElement(CJXQDFLR_StructureElement& element, StructureType type) {
  return NewGroup(element.GetRecognizeContext(), type, {&element}, ContentsKind::kStacked);
}

// The result may be another element than the one passed in: figures and decorations change their
// type in place, while other kinds are wrapped in a new element.
CJXQDFLR_StructureElement& AsRuling(CJXQDFLR_StructureElement& element) {
  if (!element.Is(kFigure) && !element.Is(kDecoration) && !element.Is(kRulings))
    return WrapInStructureElement(element, kRulings);
  if (element.Is(kRulings)) return element;
  element.SetType(kRulings);
  element.RemoveAttr(attr::kRowColSpan);
  return element;
}

// `element` must be set for kContent and kChildrenOf. With kNothing the cell stays empty.
CJXQDFLR_StructureElement& MakeCellElement(CJXQDFLR_RecognizeContext& context,
                                           const CJXQDFLR_CPGridCell& cell) {
  StructureList children;
  if (cell.source == CellSource::kContent) children = {cell.element};
  if (cell.source == CellSource::kChildrenOf) children = TakeChildren(*cell.element);
  if (cell.source == CellSource::kElements) children = cell.elements;
  CJXQDFLR_StructureElement& made =
      NewGroup(context, kTableCell, std::move(children), ContentsKind::kStacked);
  // Cells made from a list or from nothing may have no element to take the direction from, and are
  // then written from left to right.
  const bool is_vertical =
      cell.element && GetColumnWritingMode(*cell.element) == WritingDirection::kVerticalRightToLeft;
  made.SetAttr(attr::kColumnWritingMode,
               is_vertical ? WritingMode::kVerticalRightToLeft : WritingMode::kLeftToRight);
  return made;
}

// An existing cell is used as it is, and for the other sources a new one is made. All of them
// learn their rows and columns.
CJXQDFLR_StructureElement& BuildGridCellElement(CJXQDFLR_RecognizeContext& context,
                                                const CJXQDFLR_CPGridCell& cell) {
  const bool is_cell = cell.source == CellSource::kKeptCell || cell.source == CellSource::kCell;
  CJXQDFLR_StructureElement& element = is_cell ? *cell.element : MakeCellElement(context, cell);
  element.SetAttr(attr::kRowColSpan, {.rows = cell.rows, .columns = cell.columns});
  // A kept cell retains its own box and border attributes.
  if (cell.source == CellSource::kKeptCell) return element;

  element.SetRect(cell.rect);
  for (const Side side : base::kSides) {
    const CJXQDFLR_CPRule& border = cell.borders[side];
    // Skipping before GetOrCreateAttr means that a cell without visible borders is given no border
    // attributes.
    if (border.thickness < kThinnestBorder) continue;
    element.GetOrCreateAttr(attr::kBorderThickness)[side] = border.thickness;
    element.GetOrCreateAttr(attr::kBorderStyle)[side] = BorderStyle::kSolid;
    element.GetOrCreateAttr(attr::kBorderColor)[side] = border.color;
  }
  return element;
}

}  // namespace

const CJXQDFLR_CPGridLine* FindMatchingGridLine(const std::vector<CJXQDFLR_CPGridLine>& lines,
                                                const CJXQDFLR_CPGridLine& line, bool from_end) {
  using enum CJXQDFLR_CPGridLine::Flag;
  // A line without flags or with a band of no length matches nothing.
  if (!line.band.HasLength() || !line.flags) return nullptr;
  const auto matches = [&](const CJXQDFLR_CPGridLine& other) {
    const CJXQDFLR_FloatRange common = line.band.Intersection(other.band);
    // Bands that only touch don't match, unless the other band is itself a single point: 100 to
    // 120 matches a band at 110, but not one from 120 to 130. If `line` is visible, the positions
    // have to meet as well.
    return (common.HasLength() || (common.IsValid() && !other.band.HasLength())) &&
           (!(line.flags & (kFromSeparator | kHasSegments)) || line.position.Intersects(other.position));
  };
  if (from_end) {
    const auto found = std::find_if(lines.rbegin(), lines.rend(), matches);
    // The pointer leads into `lines` and is good only until that vector changes.
    return found == lines.rend() ? nullptr : &*found;
  }
  const auto found = std::ranges::find_if(lines, matches);
  return found == lines.end() ? nullptr : &*found;
}

// ---- Rows and columns

CJXQDFLR_IntRange CoveredGapIndexRange(const CJXQDFLR_RangeList& edges, const CJXQDFLR_FloatRange& span) {
  // Gap `i` lies between the stored edges `i` and `i + 1`.
  const std::span<const CJXQDFLR_FloatRange> stored = edges.Stored();
  // With edges at 0, 10, 20 and 30, a span from 10 to 30 covers the gaps {1, 3}. One from 12 to 30
  // covers just {2, 3}, since a gap must lie inside entirely, and one from 12 to 18 covers none.
  const auto first =
      std::ranges::partition_point(stored, [&](const auto& edge) { return edge.hi < span.lo; });
  const auto last =
      std::ranges::partition_point(stored, [&](const auto& edge) { return edge.lo <= span.hi; });
  const int begin = static_cast<int>(first - stored.begin());
  const int end = static_cast<int>(last - stored.begin()) - 1;
  if (!span.HasLength() || begin >= end) return {};
  // Counted from the other end, first and last change places: of three gaps, {1, 3} becomes {0,
  // 2}.
  return edges.forward ? CJXQDFLR_IntRange{begin, end}
                       : CJXQDFLR_IntRange{edges.FlipGapIndex(end - 1), edges.FlipGapIndex(begin) + 1};
}

CJXQDFLR_FloatRange SpanOfCoveredGaps(const CJXQDFLR_RangeList& edges, const CJXQDFLR_FloatRange& span) {
  const CJXQDFLR_IntRange gaps = CoveredGapIndexRange(edges, span);
  // The first gap may lie above or below the last, depending on the walking direction, and United
  // gives the same range either way.
  return gaps.HasLength() ? edges.GapAt(gaps.begin).United(edges.GapAt(gaps.end - 1)) : CJXQDFLR_FloatRange{};
}

GridEdges CollectCellEdgeRanges(const std::vector<CJXQDFLR_CPGridCell>& cells) {
  constexpr float kSliver = 0.0001f;
  GridEdges edges;
  for (const CJXQDFLR_CPGridCell& cell : cells) {
    // The sliver starts at the edge itself, so the box of the cell reaches its own edges again
    // when CoveredGapIndexRange compares them.
    for (const float edge : {cell.rect.bottom, cell.rect.top}) edges.rows.InsertRange({edge, edge + kSliver});
    for (const float edge : {cell.rect.left, cell.rect.right})
      edges.columns.InsertRange({edge, edge + kSliver});
  }
  return edges;
}

bool AssignCellGridSpans(std::vector<CJXQDFLR_CPGridCell>& cells, const GridEdges& edges) {
  // Goes on after a cell without a place, so that the others still get theirs. The one left out
  // has an empty range, and one without rows is later passed over by BuildGridTableStructure.
  bool all_placed = true;
  for (CJXQDFLR_CPGridCell& cell : cells) {
    cell.rows = CoveredGapIndexRange(edges.rows, cell.rect.Vertical());
    cell.columns = CoveredGapIndexRange(edges.columns, cell.rect.Horizontal());
    all_placed &= cell.rows.HasLength() && cell.columns.HasLength();
  }
  return all_placed;
}

// ---- Borders

bool ResolveBorderFromElements(CJXQDFLR_CPRule& rule, const CJXQDFLR_FloatRange& span, Axis across) {
  if (!rule.element) return false;
  // Set even if no colour turns up and the result is false.
  rule.thickness = Along(BoxOf(*rule.element), across).Length();
  const CJXQDFLR_ContentElement* longest = nullptr;
  float length = 0;
  for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*rule.element)) {
    const CJXQDFLR_FloatRange extent = Across(BoxOf(*element), across);
    // The first one counts with all its length.
    const float own_length = (longest ? extent.Intersection(span) : extent).Length();
    // Later elements must be strictly longer within the span, so the earlier one wins a tie. For a
    // span of 0 to 100, a first element 80 long gives way to one from 0 to 300, which counts as
    // 100.
    if (longest && !(own_length > length && own_length > 0)) continue;
    longest = element;
    length = own_length;
  }
  const std::optional<Argb> color = longest ? GetElementColorArgb(*longest) : std::nullopt;
  if (color) rule.color = *color;
  return color.has_value();
}

void ResolveCellBorders(std::vector<CJXQDFLR_CPGridCell>& cells) {
  for (CJXQDFLR_CPGridCell& cell : cells) {
    // The extent of a border is the side of the cell it runs along. Borders without an element
    // keep the values they have.
    for (const Side side : base::kSides)
      ResolveBorderFromElements(cell.borders[side], Across(cell.rect, AxisOf(side)), AxisOf(side));
  }
}

void ReadCellBorderAttrs(CJXQDFLR_CPGridCell& cell) {
  if (!cell.element) return;
  const auto* thickness = cell.element->FindAttr(attr::kBorderThickness);
  const auto* color = cell.element->FindAttr(attr::kBorderColor);
  const auto* style = cell.element->FindAttr(attr::kBorderStyle);
  for (const Side side : base::kSides) {
    // A side known to be too thin is passed over with its colour and style. If there is no
    // thickness attribute, colour and style are still taken over.
    if (thickness && (*thickness)[side] < kThinnestBorder) continue;
    CJXQDFLR_CPRule& border = cell.borders[side];
    if (thickness) border.thickness = (*thickness)[side];
    if (color) border.color = (*color)[side];
    if (style) border.style = (*style)[side];
  }
}

// ---- The table

void BuildGridTableStructure(std::vector<CJXQDFLR_CPGridCell>& cells,
                             const std::vector<CJXQDFLR_CPRule>& rules, const GridEdges& edges,
                             CJXQDFLR_StructureElement& table) {
  CJXQDFLR_RecognizeContext& context = table.GetRecognizeContext();
  StructureList parts;
  // Every rule passed in must have an element.
  for (const CJXQDFLR_CPRule& rule : rules) parts.push_back(&AsRuling(*rule.element));

  // A cell that covers several rows stands in the first one.
  const int row_count = edges.rows.GapCount();
  std::vector<StructureList> rows(row_count);
  // The predicate does the work: it builds the element of the cell and then lets the record go.
  // That is sound because std::erase_if calls it exactly once for each cell.
  std::erase_if(cells, [&](const CJXQDFLR_CPGridCell& cell) {
    // A range that begins before the grid is cut to row 0, so {-1, 2} stands there. One that
    // begins at or after the last edge stays in `cells`.
    const int row = std::max(cell.rows.begin, 0);
    if (!cell.rows.HasLength() || row >= std::min(cell.rows.end, row_count)) return false;
    rows[row].push_back(&BuildGridCellElement(context, cell));
    return true;
  });
  for (StructureList& row : rows) {
    // A row that is only covered by cells from above gets no row element.
    if (row.empty()) continue;
    // The cells arrive in the order of the list, which need not be the order in the row.
    SortElementsByOrientation(row, ReadingFrame(), kLineStart);
    parts.push_back(&NewGroup(context, kTableRow, std::move(row), ContentsKind::kSideBySide));
  }
  table.SetAttr(attr::kDecoration, Decoration::kColumnTable);
  table.SetAttr(attr::kLRMode, LRMode::kColumn);
  table.GetContents().SetStructureChildren(std::move(parts), ContentsKind::kStacked);
  table.SetType(kTable);
}

}  // namespace layout

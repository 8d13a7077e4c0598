/*
 * Works out where the lines of a table lie from the boxes and spans of its cells, and turns boxes
 * back into spans. The cells are collected first, their edges are then gathered by line number,
 * and the result is one sorted list of ranges for each axis. Rows are numbered from the top but
 * stored from the bottom, so the order is turned round on the way in and out.
 */
#include "layout/processors/nested_tables/table_lines.h"

#include <map>

#include "layout/elements/tree/structure_checks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Doesn't go below a cell, so tables inside cells are never reached.
void CollectCells(const Element& element, std::vector<PlacedCell>& cells) {
  for (Element* child : Children(element)) {
    if (IsTableCell(*child)) {
      cells.push_back({child, BoxOf(*child), child->GetAttr(attr::kRowColSpan)});
    } else if (!child->Is(StructureType::kRulings) && !child->Is(StructureType::kTable)) {
      CollectCells(*child, cells);
    }
  }
}

// By the number of the line, the edges that lie on it.
using Edges = std::map<int, CJXQDFLR_FloatRange>;

void AddEdges(const CJXQDFLR_IntRange& span, float first, float last, Edges& edges) {
  if (!span.IsValid()) return;
  // The edge gets a tiny length, and Union widens the line to take in each cell that ends there:
  // edges at 199 and 201 make one line from 199 to just over 201.
  edges[span.begin].Union({first, first + kEpsilon});
  edges[span.end].Union({last, last + kEpsilon});
}

std::optional<CJXQDFLR_RangeList> ToLines(const Edges& edges, bool ascends) {
  constexpr float kLeastDistance = 1;  // points
  CJXQDFLR_RangeList lines;
  const CJXQDFLR_FloatRange* before = nullptr;
  for (const auto& [_, edge] : edges) {
    // The slack makes up for the length added in AddEdges. Lines in the wrong order have a
    // negative distance and fail here too.
    if (before && (ascends ? edge.lo - before->hi : before->lo - edge.hi) < kLeastDistance - 2 * kEpsilon) {
      return std::nullopt;
    }
    lines.InsertRange(edge);
    before = &edge;
  }
  return lines;
}

}  // namespace

std::vector<PlacedCell> CollectTableCells(const Element& table) {
  std::vector<PlacedCell> cells;
  if (!table.Is(StructureType::kFrame)) {
    CollectCells(table, cells);
    return cells;
  }
  for (Element* child : Children(table)) {
    if (!child->Is(StructureType::kRulings)) cells.push_back({child, BoxOf(table), {{0, 1}, {0, 1}}});
  }
  return cells;
}

std::optional<TableLines> BuildGridLines(std::span<const PlacedCell> cells) {
  Edges rows, columns;
  for (const auto& [element, box, span] : cells) {
    // A cell may give only one of its spans; AddEdges skips the other.
    if (!span.rows.IsValid() && !span.columns.IsValid()) continue;
    if (box.IsInvalid()) return std::nullopt;
    AddEdges(span.rows, box.top, box.bottom, rows);
    AddEdges(span.columns, box.left, box.right, columns);
  }
  std::optional<CJXQDFLR_RangeList> x = ToLines(columns, /*ascends=*/true),
                                    y = ToLines(rows, /*ascends=*/false);
  if (!x || !y) return std::nullopt;
  return TableLines{std::move(*x), std::move(*y)};
}

int FindLineIndex(const CJXQDFLR_RangeList& lines, float position) {
  return lines.FindContainingRange(CJXQDFLR_FloatRange::At(position));
}

std::optional<CellSpan> FindSpan(const CJXQDFLR_Rect& box, const TableLines& lines) {
  const int left = FindLineIndex(lines.columns, box.left), right = FindLineIndex(lines.columns, box.right);
  const int bottom = FindLineIndex(lines.rows, box.bottom), top = FindLineIndex(lines.rows, box.top);
  // A right or top edge on no line is -1 and fails the comparisons. With four lines, bottom 1 and
  // top 3 become rows 0 to 2.
  if (left < 0 || bottom < 0 || left >= right || bottom >= top) return std::nullopt;
  const int last = lines.rows.Count() - 1;
  return CellSpan{{last - top, last - bottom}, {left, right}};
}

}  // namespace layout

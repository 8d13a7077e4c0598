// A row with one text has no gap that tells its columns: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/lines/drawn_lines.h"

namespace layout {
namespace {

// Returns whether a text is set like those of a column: they begin, end or have their middle at one place.
bool IsSetLike(const CJXQDFLR_FloatRange& text, const CJXQDFLR_FloatRange& column, float tolerance) {
  return std::min({std::fabs(text.lo - column.lo), std::fabs(text.hi - column.hi),
                   std::fabs(text.Center() - column.Center())}) < tolerance;
}

//                   Price    A title of the whole table would stand at its left, or in its middle.
//  ======================
//  Bolt    M8       12.50
//
//  Item    Weight   Price
//  ----------------------
//              kg            A unit is set like the numbers below it. In the middle it goes for all of them.
//  ----------------------
//  Bolt      1.20   12.50
bool StandsInOneColumn(const TableGridBand& line, const Area& body) {
  const std::vector<Area> columns = body.Columns();
  const std::optional<CJXQDFLR_Rect> first = columns.front().PageBox(), last = columns.back().PageBox();
  if (!first || !last) return false;
  const CJXQDFLR_FloatRange text = line.cross_extents.Extent();
  if (text.lo >= last->left) return true;
  const auto is_in_middle_from = [&](float left) {
    return std::fabs(text.Center() - (left + last->right) / 2) < line.char_width;
  };
  if (is_in_middle_from(first->left) || is_in_middle_from(first->right)) return false;
  return std::ranges::any_of(columns.begin() + 1, columns.end(), [&](const Area& column) {
    const std::optional<CJXQDFLR_Rect> page = column.PageBox();
    return page && page->Horizontal().Contains(text) &&
           IsSetLike(text, column.Content(Axis::X).Extent(), line.char_width / 2);
  });
}

// A cell may be painted by itself: an arrow, say, points from one title to the next.
bool HasOwnGround(const Fill& fill, const PixelRect& cell) {
  const auto is_ground = [&](const ElementMark& mark) {
    const PixelRect& box = mark.place.box;
    return mark.ink == InkClass::kGraphic && std::abs(box.x - cell.x) <= 1 &&
           std::abs(box.Columns().end - cell.Columns().end) <= 1 && cell.Rows().Contains(box.Rows());
  };
  return std::ranges::any_of(fill.region().marks.entries(), [&](const ElementMarks::Entry& entry) {
    return std::ranges::any_of(entry.marks, is_ground);
  });
}

}  // namespace

void ExtendColumnsBetweenTitles(Fill& fill, const Area& table) {
  constexpr size_t kFewestColumns = 3, kMostLines = 3;
  const std::vector<Area> rows = table.Rows();
  const auto is_undivided = [](const Area& row) { return row.Lines(kColumnLines).size() == 2; };
  if (rows.size() < 3 || !is_undivided(rows[0]) || rows[0].Text().size() > kMostLines) return;
  // The name of a group may lie between.
  const std::vector<Area> columns = rows[is_undivided(rows[1]) ? 2 : 1].Columns();
  const CJXQDFLR_RangeList& titles = rows[0].Content(Axis::X);
  if (columns.size() < kFewestColumns || !std::ranges::all_of(columns, [&](const Area& column) {
        const Area title = rows[0].Part(Axis::X, column.Span(Axis::X));
        return !title.IsEmpty() || HasOwnGround(fill, title.box());
      }))
    return;
  std::map<int, float> places;
  for (const Area& column : std::span(columns).subspan(1)) {
    const int line = column.Span(Axis::X).begin;
    const std::optional<float> place = DrawnPlace(fill.lines, kColumnLines, line);
    if (!place || !IsInGap(titles, *place)) return;
    places.emplace(line, *place);
  }
  for (const auto& [line, place] : places)
    AddColumn(fill, line, place, rows[0].Span(Axis::Y), "columns go on between their titles");
}

void ExtendColumnsToLoneTitle(Fill& fill, const Area& table) {
  constexpr size_t kFewestColumns = 3, kRowsOfHead = 2;
  const std::vector<int> rows = table.Lines(kRowLines);
  for (size_t i = 0; i < kRowsOfHead && i + 2 < rows.size(); ++i) {
    const CJXQDFLR_IntRange row{rows[i], rows[i + 1]};
    const Area body = table.Part(Axis::Y, {row.end, rows[i + 2]});
    const std::vector<int> columns = body.Lines(kColumnLines);
    if (columns.size() <= kFewestColumns || table.Part(Axis::Y, row).Lines(kColumnLines).size() != 2)
      continue;
    // Some of its text may have been set aside as a row across all columns.
    const TextRows lines = PaintedAt(fill, table.box()).Part(Axis::Y, row).Text();
    if (lines.size() != 1 || !StandsInOneColumn(lines.front(), body)) continue;
    for (size_t k = 1; k + 1 < columns.size(); ++k)
      AddColumn(fill, columns[k], DrawnPlace(fill.lines, kColumnLines, columns[k]), row,
                "the only text of a row stands in one column");
  }
}

}  // namespace layout

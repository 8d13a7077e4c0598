// Tables push down what follows them, as texts do.

#include <algorithm>
#include <cmath>
#include <utility>

#include "editors/section/room_below/find_room.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/room_below.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

// Moves what lies around or on a table when the table changes. GetNeighbours lists the candidates,
// and the other methods start from that list: FindMissingRoom only calculates, MakeRoomBelow
// pushes what follows down or lets it return, and MoveOthersWithCells shifts what lies on cells
// that have moved. The pushes that the latter returns tell MakeRoomBelow which neighbours have
// moved already. Between calls, room_below.growth keeps how far the table reaches below its first
// bottom edge.
std::vector<editors::Neighbour> CJXQPDF_TableEditor::GetNeighbours(const Table& table) const {
  CJXQPDF_TextEditor* const texts = GetTextEditor();
  if (!texts || !table.GetPDFPage()) return {};
  std::vector<editors::Neighbour> neighbours =
      editors::NeighboursOn(*table.page, texts->GetTextsAround(*table.page, &table));
  // The texts in the cells take along what lies on them.
  std::vector<const CJXQPDF_PageSectionEdit*> sections;
  table.ForEachCell([&](const TableCellPtr& cell) {
    for (const auto& content : cell->GetContents())
      if (const CJXQPDF_PageSectionEdit* const section = editors::SectionOf(*content))
        sections.push_back(section);
  });
  // An annotation that stayed in the list would be moved twice, with its text and as a neighbour.
  std::erase_if(neighbours, [&](const editors::Neighbour& neighbour) {
    return neighbour.is_annotation &&
           std::ranges::any_of(sections, [&](const CJXQPDF_PageSectionEdit* section) {
             return section->TakesAlong(neighbour.key);
           });
  });
  return neighbours;
}

// Returns how much room is missing if the table is to end at `bottom`, without moving anything.
// The distance counts from the first bottom edge: with old_rect.bottom at 200, a growth of 30 and
// a new bottom of 180, it is 230 - 180 = 50.
float CJXQPDF_TableEditor::FindMissingRoom(const Table& table, const CJXQ_FloatRect& old_rect,
                                           float bottom) const {
  if (!table.GetPDFPage() || old_rect.bottom - bottom < editors::kTolerance) return 0;
  CJXQ_FloatRect first = old_rect;
  first.bottom += table.room_below.growth;
  const CJXQ_FloatRect& page = table.GetPDFPage()->GetBBox();
  const std::vector<editors::Neighbour> neighbours = GetNeighbours(table);
  const editors::Surroundings around = table.room_below.GetSurroundings(neighbours, first, {}, page);
  const editors::PushedDown down = editors::FindRoomBelow(around, nullptr, first.bottom - bottom);
  // The table itself has to stay above the margin, but one that already ends lower is measured
  // from there. With the margin at 20, an old bottom of 12 and a new one of 5, 7 is missing, not
  // 15.
  return std::max(down.missing, std::min(page.bottom + editors::kLeastMargin, old_rect.bottom) - bottom);
}

void CJXQPDF_TableEditor::MakeRoomBelow(Table& table, const CJXQ_FloatRect& old_rect,
                                        editors::Pushes& pushes) {
  constexpr float kRounding = 0.01f;
  editors::RoomBelow& room = table.room_below;
  CJXQ_FloatRect first = old_rect;
  first.bottom += room.growth;
  // Measured from the first bottom edge, not from the last change: with that at 230, a table
  // ending at 180 has a growth of 50, and of 20 once it shrinks to 210. It is never negative.
  const float growth = std::max(first.bottom - table.GetObjectRect().bottom, 0.0f);
  if (!table.GetPDFPage() || std::abs(growth - room.growth) < kRounding) return;
  // `first` needs the former growth, so it has to be calculated before this line.
  const float old_growth = std::exchange(room.growth, growth);

  const CJXQ_FloatRect& page = table.GetPDFPage()->GetBBox();
  const std::vector<editors::Neighbour> neighbours = GetNeighbours(table);
  const editors::Surroundings around = room.GetSurroundings(neighbours, first, {}, page);
  editors::PushedDown down = editors::FindRoomBelow(around, nullptr, growth);
  editors::DrawnTable frames = {.rect = first, .cell = first, .paths = {}};
  editors::AddFrames(around.edges, frames);
  // Frames around the table go down by the full growth, whatever distance was found for them.
  for (const size_t i : frames.paths) down.distances[i] = growth;
  // Neighbours that are listed in `pushes`, and annotations that lay wholly in the old table, keep
  // the distance the room has for them. Otherwise they would be pushed in addition to the move
  // with their cell.
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const bool has_moved = std::ranges::count(pushes, neighbours[i].key, &editors::Push::key) > 0;
    if (has_moved || (neighbours[i].is_annotation && old_rect.ContainsRect(neighbours[i].on_page)))
      down.distances[i] = room.DistanceOf(neighbours[i]);  // it goes with its cell
  }
  room.Move(neighbours, down, &frames, first, {}, pushes);
  // The host hears of missing room only when the table has grown, not when it shrinks and still
  // lacks some.
  const bool leaves_page = table.GetObjectRect().bottom < page.bottom;
  if (growth > old_growth && (!down.has_room || leaves_page))
    GetEnvironment().GetHost().HostTextLacksRoom(table.page->PageViewGetPageIndex());
}

editors::Pushes CJXQPDF_TableEditor::MoveOthersWithCells(Table& table, const CJXQ_FloatRect& old_rect,
                                                         const editors::CellPlaces& old_places) const {
  // Returns how far the top left corner of a cell has moved, in steps of 1/64: 10.01 becomes 641 /
  // 64 = 10.015625. A cell that the table no longer holds at its place counts as not moved.
  const auto way_of = [&table](const auto& place) {
    const auto& [cell, old_cell] = place;
    if (table.CellAt(cell->row, cell->column) != cell) return CJXQ_PointF{};  // it was deleted
    constexpr float kSteps = 64;  // of a unit: such sums are exact, and all comes back to where it was
    return CJXQ_PointF{std::round((cell->GetRect().left - old_cell.left) * kSteps) / kSteps,
                       std::round((cell->GetRect().top - old_cell.top) * kSteps) / kSteps};
  };
  const auto has_moved = [&](const auto& place) { return way_of(place) != CJXQ_PointF{}; };
  if (!table.page || std::ranges::none_of(old_places, has_moved)) return {};
  editors::Pushes pushes;
  for (const editors::Neighbour& neighbour : GetNeighbours(table)) {
    if (!(neighbour.is_annotation || neighbour.is_text) || !old_rect.ContainsRect(neighbour.on_page))
      continue;
    const CJXQ_PointF centre = neighbour.on_page.Center();
    // The old cell under the centre decides, so a neighbour that overlaps two cells still follows
    // just one.
    const auto place = std::ranges::find_if(
        old_places, [&](const auto& old) { return old.second.ContainsPoint(centre.x, centre.y); });
    if (place == old_places.end() || !has_moved(*place)) continue;
    const CJXQ_PointF way = way_of(*place);
    // A large word may lie over cells that part.
    const auto is_torn_by = [&](const auto& other) {
      return !other.second.Intersected(neighbour.on_page).IsEmpty() && way_of(other) != way;
    };
    // A text stays where it is if another cell it touches goes a different way, say one by -10 and
    // the other not at all. An annotation follows the cell under its centre in any case.
    if (neighbour.is_text && std::ranges::any_of(old_places, is_torn_by)) continue;
    neighbour.move(way);
    // The neighbour has been moved by now. Its key is what lets MakeRoomBelow recognise it.
    pushes.push_back({.key = neighbour.key, .distance = 0, .way = way});
  }
  return pushes;
}

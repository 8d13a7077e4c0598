// Tables push down what follows them, as texts do.

#include <algorithm>
#include <cmath>
#include <utility>

#include "editors/section/room_below.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

namespace {

// How far the row around a point has moved down, if the table still has the same rows.
float DistanceOfRow(CJXQ_PointF point, const TableBorderGrid& before, const TableBorderGrid& after) {
  if (before.ys.size() != after.ys.size() || before.xs.empty() || point.x < before.xs.front() ||
      point.x > before.xs.back())
    return 0;
  const auto below = std::ranges::find_if(before.ys, [&](float y) { return y < point.y; });
  if (below == before.ys.begin() || below == before.ys.end()) return 0;
  const auto row = std::distance(before.ys.begin(), below) - 1;
  return before.ys[row] - after.ys[row];
}

}  // namespace

std::vector<editors::Neighbour> CJXQPDF_TableEditor::GetNeighbours(const Table& table) const {
  CJXQPDF_TextEditor* const texts = GetTextEditor();
  if (!texts || !table.GetPDFPage()) return {};
  return editors::NeighboursOn(*table.page, texts->GetTextsAround(*table.page, &table));
}

editors::Pushes CJXQPDF_TableEditor::MakeRoomBelow(Table& table, const CJXQ_FloatRect& old_rect,
                                                   const TableBorderGrid& old_grid) {
  constexpr float kRounding = 0.01f;
  editors::RoomBelow& room = table.room_below;
  CJXQ_FloatRect first = old_rect;
  first.bottom += room.growth;
  const float growth = std::max(first.bottom - table.GetObjectRect().bottom, 0.0f);
  if (!table.GetPDFPage() || std::abs(growth - room.growth) < kRounding) return {};
  const float old_growth = std::exchange(room.growth, growth);

  const CJXQ_FloatRect& page = table.GetPDFPage()->GetBBox();
  const std::vector<editors::Neighbour> neighbours = GetNeighbours(table);
  const editors::Surroundings around = room.GetSurroundings(neighbours, first, {}, page);
  editors::PushedDown down = editors::FindRoomBelow(around, nullptr, growth);
  editors::DrawnTable frames = {.rect = first, .cell = first, .paths = {}};
  editors::AddFrames(around.edges, frames);
  for (const size_t i : frames.paths) down.distances[i] = growth;
  // Fields and notes go with their rows.
  for (size_t i = 0; i < around.rects.size(); ++i) {
    if (neighbours[i].is_annotation && old_rect.ContainsRect(neighbours[i].on_page))
      down.distances[i] = room.DistanceOf(neighbours[i]) +
                          DistanceOfRow(neighbours[i].on_page.Center(), old_grid, table.grid);
  }
  editors::Pushes pushes;
  room.Move(neighbours, down, &frames, first, {}, pushes);
  const bool leaves_page = table.GetObjectRect().bottom < page.bottom;
  if (growth > old_growth && (!down.has_room || leaves_page))
    GetEnvironment().GetHost().HostTextLacksRoom(table.page->PageViewGetPageIndex());
  return pushes;
}

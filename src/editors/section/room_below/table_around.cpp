#include "editors/section/room_below/table_around.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/surroundings.h"

namespace editors {
namespace {

using Drawings = std::vector<pdf::PathEdges>;

float HeightOfLine(const Surroundings& around) { return std::min(around.line_height, around.text.Height()); }

// The table around the beginning of the first or last line.
std::optional<DrawnTable> FindAtLine(bool last, const Surroundings& around, const Drawings& drawings) {
  const CJXQ_FloatRect& text = around.text;
  const float height = HeightOfLine(around);
  const float y = last ? text.bottom + height / 2 : text.top - height / 2;
  return FindDrawnTable({text.left + std::min(height, text.Width()) / 2, y}, drawings);
}

// Boxes to tick that stand below each other look like rows, too.
bool EndsBeforeMiddle(const DrawnTable& table, const CJXQ_FloatRect& text) {
  return text.Center().x > table.rect.right;
}

// Whether the cell is not the only one, or the ground of a row without rules.
bool IsTable(const DrawnTable& table, const Surroundings& around) {
  constexpr float kLarger = 3;
  const CJXQ_FloatRect &text = around.text, &cell = table.cell;
  const auto is_beside = [&](const CJXQ_FloatRect& other) {
    return cell.ContainsRect(other) && std::abs(other.top - text.top) < kSameHeight;
  };
  const bool has_more_cells =
      table.rect.Width() > cell.Width() + kLarger || table.rect.Height() > cell.Height() + kLarger;
  return has_more_cells || (cell.Height() < text.Height() + 2 * HeightOfLine(around) &&
                            std::ranges::any_of(TextsOf(around), is_beside));
}

// Whether the only cell is the frame or ground of a text. Larger ones are those of the page or of a column,
// and what stands in a chart has to stay there.
bool IsNote(const DrawnTable& box, const Surroundings& around) {
  constexpr float kTallest = 0.5f;  // of the page
  const float tallest = kTallest * around.paper.Height();
  if (box.cell.Height() > tallest || around.text.bottom < box.cell.bottom - kRuleReach) return false;
  const auto holds_drawing = [&](const CJXQ_FloatRect& frame) {
    return std::ranges::any_of(around.drawings, [&](const CJXQ_FloatRect& drawing) {
      return frame.ContainsRect(drawing) && std::min(drawing.Height(), drawing.Width()) > around.line_height;
    });
  };
  if (holds_drawing(box.rect)) return false;
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& frame = around.rects[i];
    if (!around.edges[i].empty() && frame.Height() < tallest && frame.ContainsRect(box.rect) &&
        holds_drawing(frame))
      return false;
  }
  return true;
}

// What may draw a table that grows: the first choice that does is right.
std::vector<Drawings> ChoicesToGrow(const Surroundings& around) {
  constexpr size_t kRectangle = 4;
  // A ground of the page may begin where the table does, but is no row of it.
  Drawings above_foot = around.edges;
  for (size_t i = 0; i < above_foot.size(); ++i) {
    if (above_foot[i].size() == kRectangle && RisesFromPaperEdge(around.rects[i], around.floors))
      above_foot[i].clear();
  }
  // White grounds that nobody sees touch frames that stand apart.
  Drawings seen = above_foot;
  for (const size_t i : around.unseen_grounds) seen[i].clear();
  std::vector<Drawings> choices = {std::move(seen), std::move(above_foot)};
  if (!around.floors.bar) choices.push_back(around.edges);  // else the ground of the slide and its bar
  return choices;
}

// Whether another text begins a row beside the first lines of this one.
bool HasRowBeside(const DrawnTable& table, const Surroundings& around) {
  const CJXQ_FloatRect& text = around.text;
  return std::ranges::any_of(TextsOf(around), [&](const CJXQ_FloatRect& other) {
    const CJXQ_PointF centre = other.Center();
    return table.rect.ContainsPoint(centre.x, centre.y) && centre.y < table.cell.bottom &&
           other.top > text.bottom && other.top < text.top - HeightOfLine(around) &&
           (centre.x < text.left || centre.x > text.right);
  });
}

}  // namespace

bool IsFrameOfPage(const CJXQ_FloatRect& cell, const CJXQ_FloatRect& page) {
  constexpr float kNearlyAll = 0.9f, kMost = 0.5f;
  return cell.Width() > kNearlyAll * page.Width() && cell.Height() > kMost * page.Height();
}

std::optional<DrawnTable> FindTableAround(const Surroundings& around) {
  Drawings drawings = around.edges;
  for (const size_t i : around.shared_grounds) drawings[i].clear();  // no cells
  std::optional<DrawnTable> table = FindAtLine(/*last=*/false, around, drawings);
  if (!table || EndsBeforeMiddle(*table, around.text) || !IsTable(*table, around)) return {};
  return table;
}

std::optional<DrawnTable> FindGrowingTable(const Surroundings& around) {
  std::optional<DrawnTable> table;
  const std::vector<Drawings> choices = ChoicesToGrow(around);
  const auto choice = std::ranges::find_if(choices, [&](const Drawings& drawings) {
    table = FindAtLine(/*last=*/false, around, drawings);
    return table.has_value();
  });
  if (!table || EndsBeforeMiddle(*table, around.text)) return {};
  const auto is_unseen = [&](size_t path) { return std::ranges::count(around.unseen_grounds, path) > 0; };
  table->is_page = IsFrameOfPage(table->cell, around.paper) && std::ranges::any_of(table->paths, is_unseen);
  if (!IsTable(*table, around)) {
    table->is_box = IsNote(*table, around);
    return table->is_box ? std::move(table) : std::nullopt;
  }
  // Each line of a text may have a ground of its own, and its last one grows.
  if (around.text.Height() > table->cell.Height() && !HasRowBeside(*table, around)) {
    const std::optional<DrawnTable> last = FindAtLine(/*last=*/true, around, *choice);
    if (last && last->rect == table->rect)
      table->cell.bottom = std::min(table->cell.bottom, last->cell.bottom);
  }
  return table;
}

}  // namespace editors

#include "editors/table/model/cell_margins.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

namespace editors {
namespace {

// The free room before and behind a content, within the borders of its cell.
struct Room {
  float before, behind;
  float size;  // of the content

  float Least() const { return std::min(before, behind); }
  float Offset() const { return before - behind; }
};

enum class Place : uint8_t { Before, Centred, Behind };

// Where a content lies in its cell, as far as it can tell by itself.
Place PlaceAcross(const Room& room) {
  constexpr float kCentred = 1.5f;
  if (std::abs(room.Offset()) < kCentred) return Place::Centred;
  return room.Offset() < room.size / 2 ? Place::Before : Place::Behind;
}

// A cell that has no room for another line tells nothing. Its text begins at the top then.
Place PlaceDown(const Room& room) {
  if (room.before + room.behind < room.size || room.Offset() < 0) return Place::Before;
  return room.Offset() < room.size / 2 ? Place::Centred : Place::Behind;
}

// Contents of different sizes in one row or column show what they have in common.
std::optional<Place> CommonPlace(const Room& room, const std::vector<Room>& line) {
  constexpr float kSame = 1, kOtherSize = 3;
  constexpr float kMostUneven = 12;  // of two margins: indented texts may have a common middle anywhere
  const bool may_be_centred = std::abs(room.Offset()) < kMostUneven;
  int before = 0, centred = 0, behind = 0;
  for (const Room& other : line) {
    if (std::abs(other.size - room.size) < kOtherSize) continue;
    before += std::abs(other.before - room.before) < kSame;
    behind += std::abs(other.behind - room.behind) < kSame;
    centred += may_be_centred && std::abs(other.Offset() - room.Offset()) < kSame;
  }
  if (before + centred + behind == 0) return {};
  if (before >= centred && before >= behind) return Place::Before;
  return behind >= centred ? Place::Behind : Place::Centred;
}

// The least room that the contents leave, but for those that touch a border.
float MarginOf(const std::vector<Room>& line) {
  constexpr float kTouching = 0.5f, kRounding = 0.1f;
  float margin = std::numeric_limits<float>::max();
  for (const Room& room : line) {
    if (room.Least() >= kTouching) margin = std::min(margin, room.Least() - kRounding);
  }
  return margin;
}

struct Paddings {
  float before, behind;
};

Paddings PaddingsOf(const Room& room, Place place, float margin) {
  // Texts are as wide as their words, whose places are rounded.
  constexpr float kRounding = 0.1f;
  const auto give_way = [&](float free) { return std::clamp(free - kRounding, 0.0f, margin); };
  return {place == Place::Before ? room.before : give_way(room.before),
          place == Place::Behind ? room.behind : give_way(room.behind)};
}

}  // namespace

void ReadMargins(CJXQPDF_TableEditHandle& table,
                 const std::unordered_map<TableCellPtr, CJXQ_FloatRect>& contents) {
  using namespace cell_alignment;
  constexpr float kWidestMargin = 6, kHighestMargin = 4;
  struct Entry {
    TableCellPtr cell;
    Room across, down;
  };
  std::vector<Entry> entries;
  // By the first one and the number of them that a cell covers.
  std::map<std::pair<int, int>, std::vector<Room>> columns, rows;
  std::vector<Room> all_across, all_down;
  table.ForEachCell([&](const TableCellPtr& cell) {
    const auto found = contents.find(cell);
    if (found == contents.end()) {
      cell->padding = {1, 0, 1, 0};
      return;
    }
    const CJXQ_FloatRect inner = cell->GetInnerRect(), &content = found->second;
    const auto room = [](float before, float behind, float size) {
      // A long text that the cell cuts off begins behind its margin.
      if (before > 0 && before + behind < 0) return Room{before, 0, size};
      // What reaches over a border needs so much of the room on the other side.
      return Room{std::max(before + std::min(behind, 0.0f), 0.0f),
                  std::max(behind + std::min(before, 0.0f), 0.0f), size};
    };
    entries.push_back({cell, room(content.left - inner.left, inner.right - content.right, content.Width()),
                       room(inner.top - content.top, content.bottom - inner.bottom, content.Height())});
    const Entry& entry = entries.back();
    all_across.push_back(entry.across);
    all_down.push_back(entry.down);
    columns[{cell->column, cell->column_span}].push_back(entry.across);
    rows[{cell->row, cell->row_span}].push_back(entry.down);
  });
  const float least_across = MarginOf(all_across), least_down = std::min(MarginOf(all_down), kHighestMargin);
  for (const auto& [cell, across, down] : entries) {
    const std::vector<Room>& column = columns[{cell->column, cell->column_span}];
    const Place place = CommonPlace(across, column).value_or(PlaceAcross(across));
    float margin = MarginOf(column);
    // Where no rules are drawn, all texts may touch the edge of their column.
    if (margin > kWidestMargin) margin = std::min(least_across, kWidestMargin);
    // The room beside centred texts tells nothing of a margin.
    if (place == Place::Centred) margin = std::min(margin, kWidestMargin);
    const Paddings sides = PaddingsOf(across, place, margin);

    const Place level = CommonPlace(down, rows[{cell->row, cell->row_span}]).value_or(PlaceDown(down));
    const Paddings ends = PaddingsOf(down, level, least_down);
    cell->padding = {sides.before, ends.behind, sides.behind, ends.before};
    cell->alignment = (place == Place::Before   ? kLeft
                       : place == Place::Behind ? kRight
                                                : kCentre) |
                      (level == Place::Before   ? kTop
                       : level == Place::Behind ? kBottom
                                                : kMiddle);
  }
  // What is typed into an empty cell begins where the others of its column do, but for the head.
  std::map<std::pair<int, int>, const TableCellPtr*> models;
  for (const Entry& entry : entries) {
    const TableCellPtr*& model = models[{entry.cell->column, entry.cell->column_span}];
    if (!model || (*model)->row == 0) model = &entry.cell;
  }
  table.ForEachCell([&](const TableCellPtr& cell) {
    const auto model = models.find({cell->column, cell->column_span});
    if (contents.contains(cell) || model == models.end()) return;
    const CJXQPDF_TableDataCell& filled = **model->second;
    cell->padding.left = filled.padding.left;
    cell->padding.right = filled.padding.right;
    cell->alignment = (filled.alignment & kHorizontal) | (cell->alignment & kVertical);
  });
}

}  // namespace editors

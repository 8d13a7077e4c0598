#include "editors/section/room_below/find_room.h"

#include <algorithm>
#include <limits>
#include <unordered_set>
#include <utility>
#include <vector>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/frame_sides.h"
#include "editors/section/room_below/moving_together.h"

namespace editors {

PushedDown GrowRow(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                   size_t text_count, const DrawnTable& table, std::span<const FixedRule> rules,
                   const Floors& floors, float line_height, Depth deepest) {
  constexpr float kMostMargin = 6, kTight = 3;
  constexpr float kNoFloor = -std::numeric_limits<float>::max();
  const float row_bottom = table.cell.bottom;
  struct Group {
    std::vector<size_t> members;
    std::vector<CJXQ_FloatRect> rects;
    size_t text_count = 0;
  } in_row, outside;
  std::vector<size_t> below;
  const std::unordered_set<size_t> drawn_by(table.paths.begin(), table.paths.end());
  const auto add = [&](Group& group, size_t i) {
    group.members.push_back(i);
    group.rects.push_back(neighbours[i]);
    group.text_count += i < text_count;
  };
  // A ground of the page lies around the table, too.
  const auto is_within = [&](const CJXQ_FloatRect& rect) {
    const CJXQ_PointF centre = rect.Center();
    return table.rect.ContainsPoint(centre.x, centre.y) && rect.Width() < table.rect.Width() + kMostMargin &&
           rect.Height() < table.rect.Height() + kMostMargin;
  };
  for (size_t i = 0; i < neighbours.size(); ++i) {
    if (drawn_by.contains(i)) continue;
    const CJXQ_PointF centre = neighbours[i].Center();
    if (!is_within(neighbours[i])) {
      add(outside, i);
    } else if (centre.y < row_bottom) {
      below.push_back(i);
    } else if (centre.y < table.cell.top) {
      add(in_row, i);
    }
  }

  PushedDown pushed{.distances = std::vector<float>(neighbours.size())};
  const auto push_mates = [&](const Floors& ends) {
    return PushDown(text, growth, in_row.rects, in_row.text_count, {}, ends, line_height);
  };
  // In a cell, what follows draws closer. On a white page it keeps its distance where there is room.
  PushedDown mates;
  if (table.is_page) mates = push_mates(floors);
  if (!mates.keeps_gaps) mates = push_mates({kNoFloor, kNoFloor});
  float lowest = text.bottom, lowest_now = text.bottom - growth;
  for (size_t k = 0; k < in_row.members.size(); ++k) {
    pushed.distances[in_row.members[k]] = mates.distances[k];
    lowest = std::min(lowest, in_row.rects[k].bottom);
    lowest_now = std::min(lowest_now, in_row.rects[k].bottom - mates.distances[k]);
  }
  // Another text of the row may have grown, too.
  const float margin = lowest < row_bottom - kTight ? 0 : std::min(lowest - row_bottom, kMostMargin);
  float row = std::max(row_bottom + margin - lowest_now, 0.0f);
  const float lowest_end = std::max(floors.lowest, floors.bar.value_or(floors.lowest));
  const float missing = std::min(row, std::max(lowest_end - (table.rect.bottom - row), 0.0f));
  PushedDown rest = PushDown(table.rect, row - missing, outside.rects, outside.text_count, rules, floors,
                             line_height, deepest);
  pushed.has_room = missing <= 0 && rest.has_room;
  pushed.why = rest.why;
  if (missing > 0) pushed.why = {.floor = Floor{"the end of the page", lowest_end}};
  pushed.why.table = table;
  if (table.is_box) {  // what it holds stays on the page
    for (const size_t i : in_row.members)
      pushed.distances[i] = std::max(pushed.distances[i] - missing - rest.missing, 0.0f);
  }
  row = std::max(row - missing - rest.missing, 0.0f);
  for (size_t k = 0; k < outside.members.size(); ++k)
    pushed.distances[outside.members[k]] = rest.distances[k];
  for (const size_t i : below) pushed.distances[i] = row;
  for (const size_t i : table.paths) pushed.distances[i] = row;
  // Numbers may stand before the first column. Those behind other texts belong to another table.
  const auto begins_line = [&](size_t i) {
    const CJXQ_FloatRect& label = neighbours[i];
    return std::ranges::none_of(neighbours.first(text_count), [&](const CJXQ_FloatRect& other) {
      return other.left < label.left && other.bottom < label.Center().y && other.top > label.Center().y;
    });
  };
  std::vector<size_t> with_labels = below;
  std::ranges::copy_if(outside.members, std::back_inserter(with_labels), begins_line);
  TakeLabelsAlong(neighbours, text_count, with_labels, line_height, line_height, pushed.distances);
  return pushed;
}

PushedDown FindRoomBelow(const Surroundings& around, const DrawnTable* table, float growth, Depth deepest) {
  std::vector<FixedRule> rules;
  Floors floors = around.floors;
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const bool draws_table = table && std::ranges::count(table->paths, i) > 0;
    if (draws_table || IsBelow(around.rects[i], around.text)) continue;
    for (const CJXQ_FloatRect& edge : around.edges[i])
      if (edge.Width() > edge.Height()) floors.frames.push_back({edge.left, edge.right, edge.top});
  }
  if (floors.bar) {  // nothing is pushed over it
    constexpr float kEverywhere = std::numeric_limits<float>::max();
    rules.push_back({-kEverywhere, kEverywhere, *floors.bar});
  }
  PushedDown down = table ? GrowRow(around.text, growth, around.rects, around.text_count, *table, rules,
                                    floors, around.line_height, deepest)
                          : PushDown(around.text, growth, around.rects, around.text_count, rules, floors,
                                     around.line_height, deepest);
  LengthenSides(around, table, down);
  return down;
}

float FindRoomAbove(const Surroundings& around, const CJXQ_FloatRect& page) {
  const CJXQ_FloatRect& text = around.text;
  const float least_height = std::max(text.top - kTightLines, text.Center().y);
  float lowest = page.top;
  const auto stop_at = [&](const CJXQ_FloatRect& rect) {
    const bool is_above = rect.bottom >= least_height && rect.Center().y > text.top;
    if (is_above && SharedWidth(rect, text.left, text.right) > kTouching)
      lowest = std::min(lowest, rect.bottom);
  };
  std::ranges::for_each(around.rects, stop_at);
  for (const pdf::PathEdges& edges : around.edges) std::ranges::for_each(edges, stop_at);
  return std::max(lowest - text.top, 0.0f);
}

}  // namespace editors

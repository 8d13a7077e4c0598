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

namespace {

// Some of what stands around a text.
struct Part {
  void Add(const Surroundings& around, size_t i) {
    places.push_back(i);
    rects.push_back(around.rects[i]);
    text_count += i < around.text_count;
  }
  // Tells `all` how far each thing of this part has moved.
  void Report(std::span<const float> distances, std::vector<float>& all) const {
    for (size_t k = 0; k < places.size(); ++k) all[places[k]] = distances[k];
  }

  std::vector<size_t> places;  // among what stands around the text
  std::vector<CJXQ_FloatRect> rects;
  size_t text_count = 0;
};

// What stands in the row of a text, in those below it, and outside the table.
struct Parts {
  Part in_row, below, outside;
};

Parts DivideBy(const DrawnTable& table, const Surroundings& around) {
  constexpr float kMostMargin = 6;
  constexpr float kLeastWithin = 4;  // the first line below a table may touch its foot
  // A ground of the page lies around the table, too.
  const auto is_within = [&](const CJXQ_FloatRect& rect) {
    const CJXQ_PointF centre = rect.Center();
    return table.rect.ContainsPoint(centre.x, centre.y) && rect.Width() < table.rect.Width() + kMostMargin &&
           rect.Height() < table.rect.Height() + kMostMargin;
  };
  // Of frames that stand side by side, a tall one may follow its text, and draw no row.
  const auto begins_below = [&](const CJXQ_FloatRect& text) {
    return text.top < table.cell.bottom &&
           table.rect.ContainsPoint(text.Center().x, text.top - kLeastWithin) &&
           text.Width() < table.rect.Width() + kMostMargin;
  };
  const std::unordered_set<size_t> drawn_by(table.paths.begin(), table.paths.end());
  Parts parts;
  for (size_t i = 0; i < around.rects.size(); ++i) {
    if (drawn_by.contains(i)) continue;
    const float y = around.rects[i].Center().y;
    if (i < around.text_count && begins_below(around.rects[i])) {
      parts.below.Add(around, i);
      if (around.rects[i].bottom > table.rect.bottom - kLeastWithin) continue;
      // What reaches out of the table pushes what follows.
      parts.outside.Add(around, i);
      parts.outside.rects.back().top = table.rect.bottom;
    } else if (!is_within(around.rects[i])) {
      parts.outside.Add(around, i);
    } else if (y < table.cell.bottom) {
      parts.below.Add(around, i);
    } else if (y < table.cell.top) {
      parts.in_row.Add(around, i);
    }
  }
  return parts;
}

// Returns how far what follows the text in its row moves. In a cell, that draws closer. On a white page it
// keeps its distance where there is room.
std::vector<float> PushInRow(const Surroundings& around, float growth, const Part& in_row, bool is_page,
                             const Floors& floors) {
  constexpr float kNoFloor = -std::numeric_limits<float>::max();
  const auto push = [&](const Floors& ends) {
    return PushDown(around.text, growth, in_row.rects, in_row.text_count, {}, ends, around.line_height);
  };
  if (is_page) {
    if (PushedDown pushed = push(floors); pushed.keeps_gaps) return std::move(pushed.distances);
  }
  return push({kNoFloor, kNoFloor}).distances;
}

// Returns by how much a row has to grow for what has moved in it.
float FindGrowthOfRow(const Surroundings& around, float growth, const Part& in_row,
                      std::span<const float> distances, float row_bottom) {
  constexpr float kMostMargin = 6, kTight = 3;
  float lowest = around.text.bottom, lowest_now = around.text.bottom - growth;
  for (size_t k = 0; k < in_row.rects.size(); ++k) {
    lowest = std::min(lowest, in_row.rects[k].bottom);
    lowest_now = std::min(lowest_now, in_row.rects[k].bottom - distances[k]);
  }
  // Another text of the row may have grown, too.
  const float margin = lowest < row_bottom - kTight ? 0 : std::min(lowest - row_bottom, kMostMargin);
  return std::max(row_bottom + margin - lowest_now, 0.0f);
}

// Numbers may stand before the first column of a table. Those behind other texts belong to another one.
void TakeRowNumbersAlong(const Surroundings& around, const Parts& parts, std::vector<float>& distances) {
  const auto begins_line = [&](size_t i) {
    const CJXQ_FloatRect& label = around.rects[i];
    return std::ranges::none_of(TextsOf(around), [&](const CJXQ_FloatRect& other) {
      return other.left < label.left && other.bottom < label.Center().y && other.top > label.Center().y;
    });
  };
  std::vector<size_t> with_labels = parts.below.places;
  std::ranges::copy_if(parts.outside.places, std::back_inserter(with_labels), begins_line);
  TakeLabelsAlong(around.rects, around.text_count, with_labels, around.line_height, around.line_height,
                  distances);
}

// Does what `PushDown` does for a text in a table that is drawn on the page. Its row grows as far as the text
// needs it, with all that draws the table; the rows below and what follows the table move down.
PushedDown GrowRow(const Surroundings& around, float growth, const DrawnTable& table,
                   std::span<const FixedRule> rules, const Floors& floors, Depth deepest) {
  const Parts parts = DivideBy(table, around);
  const std::vector<float> in_row = PushInRow(around, growth, parts.in_row, table.is_page, floors);
  const float wanted = FindGrowthOfRow(around, growth, parts.in_row, in_row, table.cell.bottom);
  const float end = std::max(floors.lowest, floors.bar.value_or(floors.lowest));
  const float beyond_end = std::min(wanted, std::max(end - (table.rect.bottom - wanted), 0.0f));
  const PushedDown outside = PushDown(table.rect, wanted - beyond_end, parts.outside.rects,
                                      parts.outside.text_count, rules, floors, around.line_height, deepest);
  const float row = std::max(wanted - beyond_end - outside.missing, 0.0f);

  PushedDown pushed = {.distances = std::vector<float>(around.rects.size()),
                       .has_room = beyond_end <= 0 && outside.has_room,
                       .why = outside.why};
  if (beyond_end > 0) pushed.why = {.floor = Floor{"the end of the page", end}};
  pushed.why.table = table;
  parts.in_row.Report(in_row, pushed.distances);
  if (table.is_box) {  // what it holds stays on the page
    for (const size_t i : parts.in_row.places)
      pushed.distances[i] = std::max(pushed.distances[i] - beyond_end - outside.missing, 0.0f);
  }
  parts.outside.Report(outside.distances, pushed.distances);
  for (const size_t i : parts.below.places) pushed.distances[i] = row;
  for (const size_t i : table.paths) pushed.distances[i] = row;
  TakeRowNumbersAlong(around, parts, pushed.distances);
  return pushed;
}

}  // namespace

PushedDown FindRoomBelow(const Surroundings& around, const DrawnTable* table, float growth, Depth deepest) {
  std::vector<FixedRule> rules;
  Floors floors = around.floors;
  std::unordered_set<size_t> drawn_by;
  if (table) drawn_by.insert(table->paths.begin(), table->paths.end());
  for (size_t i = 0; i < around.rects.size(); ++i) {
    if (drawn_by.contains(i) || IsBelow(around.rects[i], around.text)) continue;
    for (const CJXQ_FloatRect& edge : around.edges[i])
      if (edge.Width() > edge.Height()) floors.frames.push_back({edge.left, edge.right, edge.top});
  }
  std::ranges::sort(floors.frames, {}, &FixedRule::y);
  if (floors.bar) {  // nothing is pushed over it
    constexpr float kEverywhere = std::numeric_limits<float>::max();
    rules.push_back({-kEverywhere, kEverywhere, *floors.bar});
  }
  PushedDown down = table ? GrowRow(around, growth, *table, rules, floors, deepest)
                          : PushDown(around.text, growth, around.rects, around.text_count, rules, floors,
                                     around.line_height, deepest);
  for (const auto& [name, path] : around.names) down.distances[name] = down.distances[path];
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

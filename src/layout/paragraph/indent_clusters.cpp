#include "layout/paragraph/indent_clusters.h"

#include <algorithm>
#include <cmath>

namespace layout {
namespace {

// How far lines may start from each other and yet at the same place, in heights of the lowest line. Indents
// of large text are smaller in proportion.
float ToleranceFor(float line_height) {
  constexpr struct {
    float up_to, share;
  } kShares[] = {{1, 4}, {2, 2.5f}, {5, 1}, {10.5f, 0.6f}, {18, 0.5f}, {20, 0.45f}, {24, 0.42f}, {28, 0.41f}};
  constexpr float kShareOfLargeText = 0.4f;
  const auto row = std::ranges::find_if(kShares, [&](const auto& row) { return line_height <= row.up_to; });
  return row == std::end(kShares) ? kShareOfLargeText : row->share;
}

}  // namespace

void ClusterLineStarts(CJXQDFLR_TextBlockProcessorState& block) {
  const float height = block.SmallestLineHeight({0, block.StateGetItemCount()});
  const float share = ToleranceFor(height), tolerance = share * height;

  // The second line of an entry in a table of contents, with the dots and the number, belongs to the first.
  const auto start_of = [&](int i) {
    const CJXQDFLR_StatisticLine& line = *block.lines[i];
    if (i == 0 || !line.has_leader || !(line.is_contents_entry || line.is_known_contents_entry))
      return line.start_indent;
    const CJXQDFLR_StatisticLine& above = *block.lines[i - 1];
    const auto near = [&](float a, float b) { return std::fabs(a - b) < height * (0.1f + share); };
    const bool continues = !above.has_leader && !above.is_contents_entry && !above.is_known_contents_entry &&
                           near(above.start_indent, line.start_indent) &&
                           near(above.end_indent, line.end_indent);
    return continues ? above.start_indent : line.start_indent;
  };

  std::vector<float> places;  // ascending; the first line that starts there says where it is
  const auto first_within_reach = [&](float start) {
    return std::ranges::partition_point(places, [&](float place) { return start - place >= tolerance; });
  };
  const auto is_near = [&](auto place, float start) {
    return place != places.end() && std::fabs(start - *place) < tolerance;
  };
  for (int i = 0; i < block.StateGetItemCount(); ++i) {
    const float start = start_of(i);
    if (std::isnan(start) || is_near(first_within_reach(start), start)) continue;
    places.insert(std::ranges::upper_bound(places, start), start);
  }
  for (int i = 0; i < block.StateGetItemCount(); ++i) {
    const float start = start_of(i);
    auto place = first_within_reach(start);
    if (!is_near(place, start)) continue;
    const auto next = place + 1;
    if (next != places.end() && std::fabs(start - *next) <= std::fabs(start - *place)) place = next;
    block.lines[i]->indent_level = static_cast<int>(place - places.begin()) + 1;
  }
}

}  // namespace layout

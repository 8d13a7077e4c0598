/*
 * Turns a request for a line into a segment of the fill's border data, and notes the rule's name
 * first. A place on the page must become a pixel line before that; when it can't, nothing is noted
 * or added.
 */
#include "layout/generators/tables/fill/add_separator.h"

#include "layout/framework/verdicts.h"

namespace layout {

bool AddLine(Fill& fill, Axis axis, int position, std::optional<float> page_position, CJXQDFLR_IntRange span,
             std::string_view rule) {
  NoteDecision(fill.region().context(), rule);
  return fill.lines.AddRulingSegment(axis, position, page_position, span);
}

// The position comes back even if the segment was there already.
std::optional<int> AddLineAt(Fill& fill, Axis axis, float page_position, CJXQDFLR_IntRange span,
                             std::string_view rule) {
  const std::optional<int> position = PixelLineAt(fill.lines, axis, page_position);
  if (position) AddLine(fill, axis, *position, page_position, span, rule);
  return position;
}

std::optional<int> PixelLineAt(const CJXQDFLR_BorderInfoData& lines, Axis axis, float page_position) {
  constexpr float kHalfStrip = 0.05f, kSamePlace = 0.0001f;
  const TableRegion& region = lines.region();
  const CJXQDFLR_FloatRange strip{page_position - kHalfStrip, page_position + kHalfStrip};
  const std::optional<PixelRect> pixels =
      region.PixelBox(CJXQDFLR_Rect::FromRanges(axis, Along(region.grid().rect, axis), strip));
  if (!pixels) return std::nullopt;
  const CJXQDFLR_IntRange across = Along(*pixels, Other(axis));
  if (across.begin < 0 || across.end > lines.LineCount(axis)) return std::nullopt;
  const std::map<int, float>& known = lines.GetLineCoordinateMap(axis);
  for (const int neighbour : {across.begin - 1, across.begin + 1}) {
    const auto line = known.find(neighbour);
    if (line != known.end() && FloatNearlyEqual(line->second, page_position, kSamePlace)) return neighbour;
  }
  return across.begin;
}

}  // namespace layout

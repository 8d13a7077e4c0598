#pragma once

// What is drawn of lines that do not run through their part of the table.

#include "layout/generators/tables/fill/line_queries.h"

namespace layout {

// The exact place on the page, if a stroke tells it.
inline std::optional<float> DrawnPlace(const CJXQDFLR_BorderInfoData& lines, Axis axis, int position) {
  const std::map<int, float>& places = lines.GetLineCoordinateMap(axis);
  const auto place = places.find(position);
  return place == places.end() ? std::nullopt : std::optional(place->second);
}

struct DrawnLine {
  int position;
  const CJXQDFLR_IntRangeSet& runs;
};
// Returns those between two lines that run along the same axis.
inline std::vector<DrawnLine> DrawnLinesBetween(const CJXQDFLR_BorderInfoData& lines, Axis axis, int first,
                                                int last) {
  std::vector<DrawnLine> found;
  const LineRuns& all = lines.GetLinePixelSet(axis);
  for (auto line = all.upper_bound(first); line != all.end() && line->first < last; ++line)
    found.push_back({line->first, line->second});
  return found;
}

// Returns whether a line at exactly this position passes the pixel.
inline bool IsPassedBy(const CJXQDFLR_BorderInfoData& lines, Axis axis, int position, int pixel) {
  const LineRuns& all = lines.GetLinePixelSet(axis);
  const auto line = all.find(position);
  return line != all.end() && line->second.ContainsRange(CJXQDFLR_IntRange::At(pixel));
}

// Returns whether a rule between two rows of a header ends on a line between columns: its cells are complete.
inline bool HasJoinedRule(const CJXQDFLR_BorderInfoData& lines, CJXQDFLR_IntRange header) {
  return std::ranges::any_of(DrawnLinesBetween(lines, kRowLines, header.begin, header.end),
                             [&](const DrawnLine& rule) {
                               const CJXQDFLR_IntRange extent = rule.runs.Extent();
                               return IsPassedBy(lines, kColumnLines, extent.begin, rule.position) ||
                                      IsPassedBy(lines, kColumnLines, extent.end, rule.position);
                             });
}

// The lines of a table below its caption.
inline std::vector<int> RowsBelowCaption(const Area& table) {
  std::vector<int> rows = table.Lines(kRowLines);
  if (table.lines().has_caption && !rows.empty()) rows.erase(rows.begin());
  return rows;
}

// Returns whether the place lies between two pieces of content.
inline bool IsInGap(const CJXQDFLR_RangeList& content, float place) {
  return content.FindGapContainingValue(place) >= 0;
}

}  // namespace layout

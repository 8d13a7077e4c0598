/*
 * Decides whether lines of text begin or end at a common edge, either that of the whole table or
 * that of one column. Each line becomes a flag that tells whether its end is near enough to the
 * edge, and the flags are then judged together, so a few lines out of place do not matter in long
 * tables. The two checks differ in tolerance and in how empty lines count.
 */
#include "layout/generators/tables/fill/gaps/edge_alignment.h"

#include <map>

#include "layout/generators/tables/fill/gaps/row_extents.h"

namespace layout {
namespace {

// The list must not be empty; callers pass only rows or groups that have pieces.
float EndOf(const CJXQDFLR_RangeList& list, TextEnd end) {
  return end == TextEnd::kStart ? list.LeadingEdgeAt(0) : list.TrailingEdgeAt(list.Count() - 1);
}

}  // namespace

bool IsFlagRunMostlySet(const std::vector<bool>& flags, int count) {
  constexpr float kMost = 0.83f;
  // Of ten rows this is 8, so nine must be set. With fewer than six flags, unset ones may only be
  // trimmed off the ends, and what is left must be all set and still longer than this.
  const int least = static_cast<int>(kMost * static_cast<float>(count));
  auto first = flags.begin(), last = flags.end();
  const auto set = std::count(first, last, true);
  while (true) {
    const auto size = last - first;
    if (size >= 6 && set > least) return true;
    if (size < 2 || size <= least) return false;
    if (!*first) {
      ++first;
    } else if (*(last - 1)) {
      return set == size;
    } else {
      --last;
    }
  }
}

bool AreBandsAlignedAtTableEdge(std::span<const TableGridBand> rows, TextEnd end, InnerGaps gaps) {
  const CJXQDFLR_RangeList all = UniteExtents(rows);
  const std::optional<CharSize> character = TypicalCharacters(rows);
  if (all.IsEmpty() || !character || rows.size() < 2) return false;
  if (gaps == InnerGaps::kRefused && all.ExtremeGap(Extreme::kLargest) > character->width) return false;
  const bool is_tall = character->Gap() > character->width;
  const float tolerance = character->width * (is_tall ? 0.5f : 0.25f);
  std::vector<bool> flags;
  for (const TableGridBand& row : rows) {
    if (!row.cross_extents.IsEmpty())
      flags.push_back(std::fabs(EndOf(all, end) - EndOf(row.cross_extents, end)) < tolerance);
  }
  // Empty rows give no flag but are counted here, so they weigh against the edge: of ten rows with
  // two empty, eight flags are not enough.
  return IsFlagRunMostlySet(flags, static_cast<int>(rows.size()));
}

bool AreBandsAlignedInColumn(std::span<const TableGridBand> rows, const CJXQDFLR_FloatRange& column,
                             float size, TextEnd end) {
  if (rows.size() <= 2) return false;
  // Bands with the same key are judged as one line; pieces that stick out of the column are left
  // out.
  std::map<int, CJXQDFLR_RangeList> inside;
  for (const TableGridBand& row : rows) {
    for (const CJXQDFLR_FloatRange& piece : row.cross_extents) {
      if (column.Contains(piece)) inside[row.key].InsertRange(piece);
    }
  }
  if (inside.size() < 3) return false;

  const float edge = end == TextEnd::kStart ? column.lo : column.hi, near = 0.25f * size;
  std::vector<bool> flags;
  float sum = 0;
  for (const auto& [key, pieces] : inside) {
    const float inwards = end == TextEnd::kStart ? EndOf(pieces, end) - edge : edge - EndOf(pieces, end);
    const bool is_aligned = std::fabs(inwards) < near || (inwards > 0 && inwards < size);
    flags.push_back(is_aligned);
    if (is_aligned) sum += std::fabs(inwards);
  }
  const auto aligned = static_cast<float>(std::ranges::count(flags, true));
  // Being aligned one by one is not enough: on average the lines may stand in by half of `size`.
  // For 10, insets of 0, 4 and 9 pass with 13 of 15; three of 9 make 27 and fail.
  return sum <= 2 * near * aligned && IsFlagRunMostlySet(flags, static_cast<int>(flags.size()));
}

}  // namespace layout

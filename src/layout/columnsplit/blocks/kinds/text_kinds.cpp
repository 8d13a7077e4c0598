// Blocks known by their text, such as numbered lines and spaced titles: tests of kind_checks.h.

#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/lines/kinds/spaced_phrases.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kOneLineHigh = 1.2f;  // in font sizes

}  // namespace

bool IsDispersedPhrases(const ColumnContext& context, const ColumnBlock& block) {
  const std::span<const ColumnTextLine> lines =
      CollectLinesOverlappingSpan(context, ExtentAcrossLines(block));
  // The check for no lines is needed because all_of is true for an empty list.
  return !lines.empty() && std::ranges::all_of(lines, [&](const ColumnTextLine& line) {
    return IsDispersePhraseLine(context, line);
  });
}

bool IsNumberedLine(const ColumnContext& context, const ColumnBlock& block) {
  constexpr float kLeastCoverage = 0.7f;
  // The block must be one line high, so at most 12 for a font size of 10, and densely filled
  // without a gap wider than the font size. The negated comparison also rejects a ratio that is
  // not a number.
  if (!IsBandOfLines(block) || block.extent.Length() > kOneLineHigh * block.font_size ||
      !(block.profile.CoverageRatio() >= kLeastCoverage) ||
      block.profile.ExtremeGap(Extreme::kLargest) > block.font_size) {
    return false;
  }
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  return line && !line->items.empty() && IsNumberingChar(line->items.front().FirstChar());
}

bool IsSpacedTitle(const ColumnContext& context, const ColumnBlock& block) {
  // The same limit serves for the height of the line and for the width of each piece, so each
  // piece can hold about one character. Three pieces are needed to have two gaps to compare.
  const float one_character = kOneLineHigh * block.font_size;
  if (!IsBandOfLines(block) || block.extent.Length() > one_character || !block.graphic_profile.IsEmpty() ||
      !block.line_profile.IsEmpty() || block.profile.Count() < 3 ||
      block.profile.ExtremeLength(Extreme::kLargest) > one_character) {
    return false;
  }
  const float usual_space = RangeListAverageGap(block.profile, {0, one_character}).width;
  // Even spacing is required: the widest gap may exceed the average by 5 at a font size of 10, and
  // by 6 at a size of 30.
  if (block.profile.ExtremeGap(Extreme::kLargest) - usual_space > std::max(0.2f * block.font_size, 5.0f)) {
    return false;
  }

  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  if (!line || line->profile.ExtremeLength(Extreme::kLargest) > one_character) return false;
  const auto is_twice_as_large_as = [&](const ColumnTextLine* other) {
    // A missing neighbour passes. Beside a line of size 10 the title needs at least 20, and beside
    // one of 1.5 it needs 3.5, as the difference must be at least 2.
    return !other || line->font_size - other->font_size >= std::max(other->font_size, 2.0f);
  };
  return is_twice_as_large_as(NeighbourLine(context, *line, Neighbour::kBefore)) &&
         is_twice_as_large_as(NeighbourLine(context, *line, Neighbour::kAfter));
}

}  // namespace layout::ColumnSplit

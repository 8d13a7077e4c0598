// The groups of a table of contents stand apart, and yet they are one section.

#include <algorithm>
#include <array>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

// "目   录" above the entries.
bool IsContentsHeadingLine(const ColumnContext& context, const ColumnTextLine& line) {
  const ColumnBlock* block = FindSingleBlockOverlapping(context, line.extent, Axis::Y);
  if (!block || !IsSeperateHeaderBlock(context, *block)) return false;
  // Exactly two pieces must remain once the narrow gaps are closed. In 10 point type the shorter
  // may be at most 25 points long, and just the longer one's text is compared with the known
  // headings.
  const CJXQDFLR_RangeList words = WithoutGapsBelow(
      line.profile, GetProfileGapLimitForSize(line.profile, line.font_size, /*of_line=*/false));
  if (words.Count() != 2 || words.ExtremeLength(Extreme::kSmallest) > 2.5f * line.font_size) return false;
  const std::optional<LineItem> text =
      MergeLineItemsInSpan(line, words.At(words.ExtremeLengthIndex(Extreme::kLargest)));
  return text && IsContentsHeadingText(text->text);
}

// Whether nearly all lines over a stretch are entries. `is_entry` has a place for each line of the region.
bool IsContentsStretch(std::span<const ColumnTextLine> lines, const std::vector<bool>& is_entry) {
  int entries = 0, others = 0, longest_run = 0;
  for (const ColumnTextLine& line : lines) {
    entries += is_entry[line.index];
    // Counts others in a row, starting again at each entry. Four entries and two others pass (4 >=
    // 3.96), but three others in a row fail however many entries surround them.
    others = is_entry[line.index] ? 0 : others + 1;
    longest_run = std::max(longest_run, others);
  }
  return entries > 1 && entries >= 0.66f * lines.size() && longest_run <= 2;
}

}  // namespace

void CJXQDFLR_EntireCatalog_SOFilter(GapRun& run) {
  const ColumnContext& context = run.Region();
  // Sized for the whole region, since line.index counts there; lines outside the run stay false.
  std::vector<bool> is_entry(context.lines.size());
  CJXQDFLR_RangeList entries;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, run.Ranges().Extent())) {
    is_entry[line.index] = IsContentsLine(context, line) || IsContentsHeadingLine(context, line);
    if (is_entry[line.index]) entries.InsertRange(line.extent);
  }
  if (entries.IsEmpty()) return;

  CJXQDFLR_RangeList stretches;
  // Bands without an entry drop out here, so neighbours in this list may have others between them.
  // The stretch covers those too, and their lines count against it in IsContentsStretch.
  const CJXQDFLR_RangeList bands = RangeListKeepOverlapping(run.Ranges(), entries);
  for (int i = 0; i < bands.GapCount(); ++i) {
    const CJXQDFLR_FloatRange stretch = bands.At(i).United(bands.At(i + 1));
    if (IsContentsStretch(CollectLinesOverlappingSpan(context, stretch), is_entry)) {
      stretches.InsertRange(stretch);
    }
  }
  if (stretches.IsEmpty()) return;
  // The stretches are settled before any gap closes, so closing one cannot change the verdict on
  // the next. Even inside a stretch, a gap over three times the wide threshold stays open.
  run.CloseIf([&](const Gap& gap) {
    return gap.Width() <= 3 * GetWideGapThreshold(context) && stretches.ContainsRange(gap.Range()) &&
           !IsValueCoverFOGapRelation(context, gap.Range());
  });
}

}  // namespace layout::ColumnSplit

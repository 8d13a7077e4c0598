// The options of a question stand in columns: "A. north    B. south" over "C. east     D. west".

#include <algorithm>

#include "layout/columnsplit/context/continuous_column.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/framework/characters/characters.h"

namespace layout::ColumnSplit {
namespace {

bool IsBoxToTick(char32_t c) { return IsOneOf(c, U"□☐☑☒❏❐❑❒"); }

struct OptionLines {
  int count = 0;
  int with_labels_down_columns = 0;
  CJXQDFLR_FloatRange extent;  // of those that are written through, along the lines
  CJXQDFLR_RangeList phrases;  // of all
};

OptionLines CollectOptionLines(const ColumnContext& region, std::span<const ColumnTextLine> lines) {
  OptionLines options;
  for (const ColumnTextLine& line : lines) {
    if (!IsOptionLine(region, line)) continue;
    ++options.count;
    options.with_labels_down_columns += line.options_go_on_below;
    if (LineHasRObjSucInlineGap(region, line)) options.extent.Union(line.cross_extent);
    options.phrases.AddAll(GetLinePhraseSegments(region, line));
  }
  return options;
}

// The more lines break at wide gaps, the more must be option lines.
float LeastOptionLines(const GapRun& run) {
  float least = 1;
  for (int i = 0; i < run.Ranges().GapCount(); ++i) {
    const Gap gap = run.GapAt(i);
    if (gap.Width() < run.Unit()) continue;
    const LineBreaks breaks = CollectFirstLineGapsAtProbe(run.Region(), gap.Range(), gap.RowsAcross());
    const float count = static_cast<float>(breaks.pairs.size());
    const bool is_gutter = breaks.Share() >= 0.6f && count >= 4;
    const bool is_straight =
        is_gutter && PairsNearGapShare(breaks.pairs, gap.Range(), 0.3f * run.Unit()) > 0.6f;
    least = std::max(least, count * (is_straight ? 0.5f : is_gutter ? 0.33f : 0.25f));
  }
  return least;
}

// What stands beside the options must share their lines, or be written in turns with them.
bool BelongsToOptions(const Gap& gap, const CJXQDFLR_FloatRange& options, const CJXQDFLR_FloatRange& rows) {
  if (options.Contains(gap.Range())) return true;
  const auto align = [&](Profile profile) {
    return AreBlocksLineAligned(gap.Before(), gap.After(), 0.75f,
                                {.allow_unmatched = true, .profile = profile});
  };
  if (!align(Profile::kText)) return false;
  const bool before = RangesOverlap(gap.Before().extent, options, Touching::Counts),
             after = RangesOverlap(gap.After().extent, options, Touching::Counts);
  if (before == after || align(Profile::kAll)) return true;
  const CJXQDFLR_IntRange written = UniteItemIndexRangesInRange(gap.Region(), rows, options);
  const CJXQDFLR_IntRange beside =
      UniteItemIndexRangesInRange(gap.Region(), rows, (before ? gap.After() : gap.Before()).extent);
  return written.Intersects(beside) ||
         (gap.Region().edition() == Edition::Lite && (written.IsEmpty() || beside.IsEmpty()));
}

bool IsOptionRegion(const GapRun& run) {
  const ColumnContext& region = run.Region();
  if (run.Ranges().GapCount() == 0 || IsContinuousColumnRegion(region)) return false;

  const CJXQDFLR_FloatRange rows = GetBlocksSpan(run.Blocks());
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(region, rows);
  const OptionLines options = CollectOptionLines(region, lines);
  if (options.count == 0 || LeastOptionLines(run) > options.count + kEpsilon) return false;

  bool has_gutter = false;
  for (int i = 0; i < run.Ranges().GapCount() && !has_gutter; ++i) {
    has_gutter = IsGapCleanAcrossLines(region, run.GapAt(i).RowsAcross(), run.Ranges().GapAt(i));
  }
  const bool run_down = run.edition() == Edition::Full && options.with_labels_down_columns == options.count;
  if (has_gutter && (options.count != std::ssize(lines) || run_down)) return false;

  for (int i = 0; i < run.Ranges().GapCount(); ++i) {
    if (!BelongsToOptions(run.GapAt(i), options.extent, rows)) return false;
  }
  // In one of several columns the options must not be a small part.
  return !IsInColumnSection(region) ||
         std::ranges::none_of(options.phrases, [&](const CJXQDFLR_FloatRange& phrase) {
           return 0.5f * CountItemRowsInRange(region, rows, phrase) > options.count;
         });
}

// Boxes to tick that run across: "□ ski  □ swim     □ fish" over "□ box  □ ride     □ sail". With one box in
// each column they are lists.
bool AreBoxesInRows(const GapRun& run) {
  constexpr float kBoxesInColumn = 1.25f;  // on average
  int boxes = 0, pieces = 0;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(run.Region(), GetBlocksSpan(run.Blocks()))) {
    for (const ColumnBlock& block : run.Blocks()) {
      const CJXQ_WideString text = CollectLineItemsInSpan(line, block.extent);
      if (text.IsEmpty()) continue;
      const bool begins_line = line.cross_extent.lo >= block.extent.lo;
      if (!begins_line && !IsBoxToTick(text.front())) return false;
      boxes += static_cast<int>(std::ranges::count_if(text, IsBoxToTick));
      ++pieces;
    }
  }
  return static_cast<float>(boxes) > kBoxesInColumn * static_cast<float>(pieces);
}

}  // namespace

void CJXQDFLR_OptionGapFilter(GapRun& run) {
  if (AreBoxesInRows(run) || IsOptionRegion(run)) run.CloseAll();
}

}  // namespace layout::ColumnSplit

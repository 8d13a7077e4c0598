// Cuts a single line of text into columns at its widest gaps.

#include <limits>

#include "base/text/unicode_classes.h"
#include "layout/basics/range_places.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/generators/columns/splitters.h"

namespace layout {
namespace {

using namespace ColumnSplit;

// Between words of Chinese or Japanese. Nothing when one is a single character: then it is print set wide.
std::vector<int> GapsBetweenWords(const ColumnContext& context, const ColumnStrips& pieces) {
  const float wide = 1.5f * GetContextMinUnit(context);
  std::vector<int> cuts;
  int characters = 0;
  for (int i = 0; i < pieces.Count(); ++i) {
    characters += pieces.items[i].char_count;
    const bool is_last = i == pieces.GapCount();
    // A narrow gap joins its pieces into one word, so the count runs on. With a unit of 10 the
    // limit is 15: pieces of 2, 2, 3 and 1 characters with gaps of 4, 20 and 3 make two words of
    // 4, and the only cut is at gap 1.
    if (!is_last && pieces.ranges.GapAt(i).Length() < wide) continue;
    // This also drops the cuts found so far: one lone character decides for the whole line. The
    // last piece gets here too, so a final word is checked as well.
    if (characters == 1) return {};
    if (!is_last) cuts.push_back(i);
    characters = 0;
  }
  return cuts;
}

// In a Latin line, those that are no blanks between words.
std::vector<int> GapsWiderThanBlanks(const ColumnContext& context, const ColumnStrips& pieces) {
  const std::vector<ColumnBlock>& bands = GapContextVectorForAxis(context, Axis::Y);
  if (!context.lines.front().is_latin || (!bands.empty() && IsFigureBand(context, bands.front()))) return {};
  const CJXQDFLR_RangeList& texts = context.text_extents.x;
  float least = std::numeric_limits<float>::max();
  for (const auto& [cluster, widths] : RangeListGapClusterRanges(texts, 0.35f * context.base_unit)) {
    // A cluster counts by its narrowest gap. With a base unit of 12 the limit is 9: a cluster from
    // 3 up is ignored, and one from 20 up sets least to 20. If none qualifies, least stays at the
    // maximum and nothing is cut.
    if (widths.lo >= 0.75f * context.base_unit) least = std::min(least, widths.lo);
  }
  std::vector<int> cuts;
  for (const RangeGap& gap : Gaps(pieces.ranges)) {
    // Taking a hundredth off both ends lets the gap be found among those of the text even if their
    // edges differ slightly.
    const float margin = 0.01f * gap.Width();
    const int blank = IndexOfGapHolding(texts, gap.range.Deflate(margin, margin));
    if (blank >= 0 && texts.GapAt(blank).Length() >= least) cuts.push_back(gap.index);
  }
  return cuts;
}

}  // namespace

ColumnSplitProposal SplitSingleLine(const ColumnContext& context) {
  constexpr float kMostCharacters = 0.66f;
  // The test for exactly one line must come before lines.front() is used, here and in
  // GapsWiderThanBlanks.
  if (!context.CutsSingleLines() || !context.box.HasArea() || context.lines.size() != 1 ||
      IsBelowOneAndQuarterOf(GetContextMinUnit(context), context.lines.front().extent.Length())) {
    return std::nullopt;
  }
  const ColumnStrips& pieces = GapContextStrips(context, Axis::X);
  const float cjk_share = AverageOverElementsBy(context.elements, IsCjkScriptChar).share;
  std::vector<int> cuts;
  // A mixed line, with a share of 0.4 for instance, meets neither condition and stays whole.
  if (cjk_share >= kMostCharacters) cuts = GapsBetweenWords(context, pieces);
  if (cjk_share == 0) cuts = GapsWiderThanBlanks(context, pieces);
  ColumnCut cut;
  for (const int gap : cuts) {
    cut.strips.push_back({pieces.ranges.GapAt(gap), CutStrip::Edges::kNarrowed, /*is_section=*/false});
  }
  return cuts.empty() ? std::nullopt : ProposeCut(context, SplitKind::kOneLine, std::move(cut));
}

}  // namespace layout

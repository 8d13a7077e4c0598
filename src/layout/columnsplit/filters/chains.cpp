/*
 * Decides which gaps of a region stay open by running ordered tables of filters over them. One
 * table is for gaps between columns and pieces of a block, the other for gaps between bands of
 * lines. The filters of a chain share one GapRun over the caller's ranges and blocks, so each sees
 * what the earlier ones have left, and the order of the rows is part of the result. Bands are
 * filtered first; then each block is divided and gets the reduced first table. A single block can
 * also be put through its own, longer chain, once.
 */
#include "layout/columnsplit/filters/chains.h"

#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

// Either kind of filter.
class FilterRef {
 public:
  // Both constructors are implicit, so that a row of a table can name its function directly; the
  // type of the function picks the constructor, and the other pointer stays null.
  constexpr FilterRef(GapTest* test) : test_(test) {}
  constexpr FilterRef(GapFilter* filter) : filter_(filter) {}

  void operator()(GapRun& run) const {
    // A test is handed to the run, which closes gaps by it, while a filter gets the whole run and
    // changes it itself.
    if (test_) run.CloseIf(test_);
    if (filter_) filter_(run);
  }

 private:
  GapTest* test_ = nullptr;
  GapFilter* filter_ = nullptr;
};

// The values go from wide to narrow use: a row with kAll runs in each chain, one with
// kFullAndBlock not in the reduced chain, and one with kFull in the full chain alone.
enum class Chains : uint8_t { kAll, kFullAndBlock, kFull };

// One step of a chain. A row with only a name and a filter runs in each chain and in both
// editions, without a condition.
struct ChainRow {
  std::string_view name;  // of what leaves the gaps
  FilterRef filter;
  Chains chains = Chains::kAll;
  Editions editions = kBothEditions;
  // For neighbouring rows with the same condition it is asked only once, before the first.
  bool (*only_if)(const GapRun&) = nullptr;
  // In the chain for blocks, those with a number follow all others, in turns: first all 1, then 2, then 3.
  // So options, lists and formulas see only the gaps that the rest has left open.
  int late_in_blocks = 0;
};

// A line of text as wide as the region may consist of phrases far apart. Then its gaps need stronger reasons.
bool IsNoSpreadLine(const GapRun& run) {
  // Turned round, so that true means the gaps of the line are in doubt and the filters with this
  // condition should look at them.
  return !IsSeparableOneLineBand(run.Region(), run.Ranges(), run.Blocks(), run.Unit());
}

// The second question is asked only if the first holds. Gaps that follow the columns of the parent
// region count as real columns, and the filters for loose text leave them alone.
bool MayBeLooseText(const GapRun& run) {
  return IsNoSpreadLine(run) &&
         !FollowsParentColumns(run.Region(), run.Ranges(), run.Blocks(), /*loose=*/false);
}

using enum Chains;

// Between columns, and between the pieces of a block.
constexpr ChainRow kFirstOrder[] = {
    {"times behind dates", IsBlankBeforeTimes},
    {"values behind colons", IsBlankBeforeColons},
    {"lines of a program", IsInsideProgram},
    {"lists side by side", PartListsSideBySide},
    {"captions side by side", PartCaptionsSideBySide},
    {"outline headings", CJXQDFLR_MultHeader_Outline_FOFilter},
    {"keys of a table", CJXQDFLR_NBTBKey_FOFilter},
    {"texts of a flow chart", CJXQDFLR_FlowChartKey_FOFilter, kAll, kFullOnly},
    {"page number", CJXQDFLR_PageWord_FOFilter, kFull, kFullOnly},
    {"narrow gap", CJXQDFLR_NoSence_FOFilter},
    {"raised and lowered pieces", CJXQDFLR_GroupRect_FOFilter},
    {"written across", CJXQDFLR_RltspRObjIdxSuccess_FOFilter},
    {"turned text", CJXQDFLR_MixWMPriority_FOFilter},
    {"one line", CJXQDFLR_OneLineNorm_FOFilter, kAll, kBothEditions, IsNoSpreadLine},
    {"narrow piece in one line", CJXQDFLR_OneLineMidPriority_FOFilter, kAll, kBothEditions, IsNoSpreadLine},
    {"row of a table", CJXQDFLR_OneLineOfTBRow_FOFilter},
    {"text in a figure", CJXQDFLR_AltText_FOFilter, kFullAndBlock},
    {"leader dots", CJXQDFLR_DotLine_FOFilter, kFullAndBlock},
    {"few lines", CJXQDFLR_ShallowMultLine_FOFilter, kFullAndBlock, kBothEditions, MayBeLooseText},
    {"loose text", CJXQDFLR_ShallowLoose_FOFilter, kFullAndBlock, kBothEditions, MayBeLooseText},
    {"words", CJXQDFLR_EnglishWord_FOFilter, kFullAndBlock, kBothEditions, MayBeLooseText},
    {"values behind names", JoinValuesWithNames, kFullAndBlock},
    {"columns of text", KeepGuttersOfText, kFullAndBlock},
    {"cell of a table", CJXQDFLR_TBReadingOrderFilter, kFullAndBlock, kBothEditions, MayBeLooseText},
    {"names", CJXQDFLR_TBSurnameFilter, kFullAndBlock, kBothEditions, MayBeLooseText},
    {"crossing line", CJXQDFLR_TLineCover_FOFilter},
    {"phrases far apart", CJXQDFLR_InlineDisperseGapFitler, kFullAndBlock},
    {"blank in a line", CJXQDFLR_InlineGapFilter, kFullAndBlock},
    {"written in order", CJXQDFLR_SucObjIdxGapFilter, kFullAndBlock},
    {"table of contents", CJXQDFLR_CatalogGapFilter, kFullAndBlock},
    {"list labels", CJXQDFLR_ListNorm_FOFilter, kFullAndBlock, kBothEditions, nullptr, 2},
    {"list items", CJXQDFLR_ListItem_FOFilter, kFullAndBlock, kBothEditions, nullptr, 2},
    {"mixed lists", CJXQDFLR_MixListGap_LG_FOFilter, kFullAndBlock, kBothEditions, nullptr, 2},
    {"poem", CJXQDFLR_Poem_FOFilter, kFullAndBlock},
    {"underlines", CJXQDFLR_UnderlineGapFilter, kFullAndBlock},
    {"separate pieces", CJXQDFLR_UnIntersectedGapFilter, kFullAndBlock},
    {"interlaced lines", CJXQDFLR_InterlacedLine_UIGFilter, kFullAndBlock},
    {"separate lines", CJXQDFLR_UnIntersectedTLineGapFilter, kFullAndBlock},
    {"icons and links", CJXQDFLR_IConOrLinkGapFilter, kFullAndBlock},
    {"row of figures", CJXQDFLR_SucFigureGapFilter, kFullAndBlock},
    {"formula", CJXQDFLR_FormulaGapFilter, kFullAndBlock, kBothEditions, nullptr, 3},
    {"bar code", CJXQDFLR_BarCode_FOFilter, kFull},
    {"inseparable blocks", CJXQDFLR_UnsperateBlockGapFilter, kFull},
    {"options", CJXQDFLR_OptionGapFilter, kFullAndBlock, kBothEditions, nullptr, 1},
    {"head over columns", CJXQDFLR_BugleNBTB_FOFilter, kFull},
    {"grid", CJXQDFLR_GridPriority_FOFilter, kFull, kFullOnly},
    {"shared baselines", CJXQDFLR_BaseLinePriority_FOFilter, kFull, kFullOnly},
};

// Between bands of lines.
constexpr ChainRow kSecondOrder[] = {
    {"text beside lists", KeepTextFromListsSideBySide},
    {"line of text", CJXQDFLR_TLine_SOFilter},
    {"phrases", CJXQDFLR_Phrase_SOFilter},
    {"narrow gap between bands", CJXQDFLR_NoSenceGap_SOFilter},
    {"underlined text", CJXQDFLR_Underline_SOFilter},
    {"half-ruled table", CJXQDFLR_HalfTable_SOFilter},
    {"dots", CJXQDFLR_DotArtifact_SOFilter},
    {"characters in a grid", CJXQDFLR_MixWM_SOFilter},
    {"text turned otherwise", CJXQDFLR_RotationOfDiffWM_SOFilter},
    {"columns go on", CJXQDFLR_StrictFOGap_SOFilter},
    {"columns of a group go on", CJXQDFLR_GroupFOGap_SOFilter},
    {"usual line gap", CJXQDFLR_LineStat_SOFilter},
    {"narrow gap between bands, again", CJXQDFLR_NoSenceGap_SOFilter, kAll, kFullOnly},
    {"bands of little content", CJXQDFLR_NoSenceDeep_SOFilter, kAll, kLiteOnly},
    {"figure in text", CJXQDFLR_Float_SOFilter},
    {"figure over columns", CJXQDFLR_Cover_SOFilter},
    {"table of contents", CJXQDFLR_EntireCatalog_SOFilter},
    {"list", CJXQDFLR_ListSection_SOFilter},
    {"like lines", CJXQDFLR_ParallelStruct_SOFilter},
    {"longer column", CJXQDFLR_LongerColumn_SOFilter},
};

// Reads only the chain of the row; the edition and the condition are left to the runner.
bool IsIn(const ChainRow& row, FirstOrderChain chain) {
  switch (chain) {
    case FirstOrderChain::kFull:
      return true;
    case FirstOrderChain::kBlock:
      return row.chains != kFull;
    case FirstOrderChain::kReduced:
      return row.chains == kAll;
  }
  // Reached only with a value outside the enumeration.
  return false;
}

// Carries the run and the last condition asked from row to row, so one runner must serve a whole
// chain.
class ChainRunner {
 public:
  explicit ChainRunner(GapRun run) : run_(std::move(run)) {}

  void Run(const ChainRow& row) {
    // Stands before the condition, so a row of another edition neither asks it nor replaces the
    // remembered answer.
    if (!row.editions[run_.edition()] || run_.IsOver()) return;
    // The answer is kept although a filter may change the gaps in the meantime. A row with another
    // condition, or with none, ends this: "few lines", "loose text" and "words" share one answer,
    // "values behind names" clears it, and "cell of a table" asks again.
    if (row.only_if != asked_) {
      asked_ = row.only_if;
      holds_ = !asked_ || asked_(run_);
    }
    if (!holds_) return;
    // The name is noted only if the filter has reduced the number of gaps; one that ran without
    // such an effect leaves no trace.
    const int gaps_before = run_.Ranges().GapCount();
    row.filter(run_);
    if (run_.Ranges().GapCount() < gaps_before) NoteDecision(run_.Region().job(), row.name);
  }

 private:
  GapRun run_;
  // Null together with holds_ = true lets rows without a condition run from the start.
  bool (*asked_)(const GapRun&) = nullptr;
  bool holds_ = true;
};

}  // namespace

void RunGapFilters(const ColumnContext& context, CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks,
                   float unit, FirstOrderChain chain) {
  // Must be at least the highest late_in_blocks in the table: a row with a 4 would be skipped in
  // the chain for blocks without notice.
  constexpr int kLatest = 3;
  ChainRunner runner({context, ranges, blocks, unit});
  const bool for_blocks = chain == FirstOrderChain::kBlock;
  // The other chains make a single pass in table order and ignore the numbers. For blocks the
  // table is walked four times, so "options" comes before the lists and "formula", though it
  // stands below them.
  for (int turn = 0; turn <= (for_blocks ? kLatest : 0); ++turn) {
    for (const ChainRow& row : kFirstOrder) {
      if (IsIn(row, chain) && (!for_blocks || row.late_in_blocks == turn)) runner.Run(row);
    }
  }
}

void RunBandFilters(const ColumnContext& context, CJXQDFLR_RangeList& ranges,
                    std::vector<ColumnBlock>& blocks, float unit) {
  if (blocks.empty()) return;
  ChainRunner runner({context, ranges, blocks, unit});
  // The rows for bands do not pass through IsIn, so chains and late_in_blocks would have no effect
  // in that table; editions and conditions still count.
  for (const ChainRow& row : kSecondOrder) runner.Run(row);
  // Asked only if no gap is left between the bands, and before the blocks are divided.
  if (ranges.GapCount() == 0) ConfirmFloatsBesideLines(context, ranges);
  for (ColumnBlock& block : blocks) {
    // The division comes first, because the filters then work on the profile and the sub-blocks of
    // this block. They measure with the unit of the region, not with the font size of the block.
    DivideBlock(context, block);
    RunGapFilters(context, block.profile, block.sub_blocks, unit, FirstOrderChain::kReduced);
  }
}

void RunBlockFilters(const ColumnContext& context, ColumnBlock& block) {
  if (block.block_filters_done) return;
  // Set before the work starts, so a further call for the same block returns at once and its gaps
  // are not filtered twice.
  block.block_filters_done = true;
  DivideBlock(context, block);
  // Here the font size of the block itself is the measure, unlike in the pass over all blocks of a
  // region.
  RunGapFilters(context, block.profile, block.sub_blocks, block.font_size, FirstOrderChain::kBlock);
}

}  // namespace layout::ColumnSplit

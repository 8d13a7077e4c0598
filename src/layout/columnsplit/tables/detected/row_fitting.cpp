/*
 * Runs the steps that correct the rows of a detected table, all on one RowFit that changes the
 * table in place. Rows that do not belong are dropped first, so that growing starts from true edge
 * rows. Rows farther out come next, and shading, if it gives an answer, ends the work there.
 * Otherwise the top grows, then the bottom.
 */
#include "layout/columnsplit/tables/detected/row_fitting.h"

#include <span>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/tables/detected/row_fit.h"

namespace layout::ColumnSplit {
namespace {

constexpr FitStep* kGrowUpwards[] = {AddRowsOfPhrases, AddHeadings, AddSinglePhrases, AddCentredHeading,
                                     AddWrappedRows};
constexpr FitStep* kGrowDownwards[] = {AddRowsOfPhrases, AddSinglePhrases, AddWrappedRows};

// Each step adds at least one row if it does anything, so this ends.
void GrowWhilePossible(RowFit& fit, TableEdge edge, std::span<FitStep* const> steps) {
  // The whole list runs again after any success, since a row added by a later step gives the
  // earlier ones a new edge to compare with.
  for (bool has_grown = true; has_grown;) {
    has_grown = false;
    for (FitStep* step : steps) {
      if (step(fit, edge)) has_grown = true;
    }
  }
}

}  // namespace

CJXQDFLR_RangeList FindRowBlocks(const ColumnContext& context, std::span<const TextTableRow> rows) {
  CJXQDFLR_RangeList blocks(/*forward=*/false);
  for (const TextTableRow& row : rows) blocks.InsertRange(row.extent);
  RangeListCloseGapsBelow(blocks, std::max(GetContextMinUnit(context), 10.0f));
  std::vector<int> narrow;
  // Gathered first and merged in one call, as merging one by one would shift the indices of later
  // gaps.
  for (int gap = 0; gap < blocks.GapCount(); ++gap) {
    if (!IsLargeGapRelation(context, blocks.GapAt(gap))) narrow.push_back(gap);
  }
  RangeListMergeAtGaps(blocks, std::move(narrow));
  return blocks;
}

void FitRows(const ColumnContext& context, TextTable& table) {
  RowFit fit(context, table);
  for (FitStep* drop : {DropKeyValueBlock, DropTitles}) drop(fit, TableEdge::kTop);
  for (FitStep* drop : {DropSinglePhrases, DropStrayRows}) {
    for (const TableEdge edge : {TableEdge::kTop, TableEdge::kBottom}) drop(fit, edge);
  }
  StretchToLikeRows(fit);
  if (FollowShading(fit)) return;
  GrowWhilePossible(fit, TableEdge::kTop, kGrowUpwards);
  GrowWhilePossible(fit, TableEdge::kBottom, kGrowDownwards);
  AddShortTail(fit);
  WidenOverContent(fit);
}

}  // namespace layout::ColumnSplit

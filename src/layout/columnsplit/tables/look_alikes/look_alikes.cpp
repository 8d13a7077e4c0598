/*
 * Decides whether a table found in text is really something else, by putting one Candidate through
 * lists of named tests. Each call builds its own candidate, which collects the rows within the
 * table's extent at once and the texts over a span on demand, so the tests share both. Tables
 * built from text face the look-alikes alone, while boxes face two more tests for irregular rows
 * and page headers.
 */
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"

#include <cmath>

#include "layout/basics/range_places.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/tables/look_alikes/candidate.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

constexpr Rule<bool(const Candidate&)> kLookAlikes[] = {
    {"contents, no table", IsContents},
    {"running text, no table", IsTextAcrossColumns},
    {"list, no table", IsList},
    {"articles side by side, no table", IsArticlePage},
    {"form, no table", IsForm},
    {"options, no table", AreOptions},
    {"names, no table", AreNames},
    {"numbered formulas, no table", AreNumberedFormulas},
    {"upright rule, another table", HasUprightRule},
    {"titles, no table", AreTitles},
};

constexpr Rule<bool(const Candidate&)> kFaultsOfBoxes[] = {
    {"irregular rows, no table", HasNoRegularRows},
    {"page header, no table", IsPageHeader},
};

}  // namespace

// `inside` spans from the first gap between columns to the last, so the table needs at least two
// columns. Columns at 0–10, 20–30 and 40–50 give a width of 0–50 and an inside of 10–40.
Candidate::Candidate(const ColumnContext& context, const TextTable& table)
    : context(context),
      table(table),
      unit(GetContextMinUnit(context)),
      rows(CollectLineRecordsInSpan(context, table.extent)),
      width(table.columns.Extent()),
      inside(table.columns.GapAt(0).United(table.columns.GapAt(table.columns.GapCount() - 1))) {}

// Spans are compared for equality, so even a slightly different one is collected and kept anew.
std::span<const LineItem> Candidate::TextsOver(const CJXQDFLR_FloatRange& span) const {
  const auto known = std::ranges::find(texts_, span, &Texts::span);
  if (known != texts_.end()) return known->items;
  return texts_.emplace_back(Texts{span, CollectLinePartsInSpan(context, span, table.extent)}).items;
}

bool RejectTable(const ColumnContext& context, const TextTable& table) {
  Candidate candidate(context, table);
  return AnyOf(context.job(), kLookAlikes, candidate);
}

bool RejectBox(const ColumnContext& context, const TextTable& table) {
  Candidate candidate(context, table);
  // Only kDetected can be let off by its drawing; kDetectedUnsure has to pass all of the tests.
  if (table.kind == TextTable::Kind::kDetected && IsConfirmedByDrawing(candidate)) return false;
  return AnyOf(context.job(), kFaultsOfBoxes, candidate) || AnyOf(context.job(), kLookAlikes, candidate);
}

bool IsInBlockPairBand(const ColumnContext& context, const TextTable& table) {
  if (context.lines.empty()) return true;
  // A single band counts only if its length differs from the region's by more than 1: in a region
  // 700 high, a band of 699.5 is no answer, but one of 600 is.
  const CJXQDFLR_RangeList& bands = GetSingleRangeSpans(context);
  const int band = IndexOfRangeHolding(bands, table.extent);
  if (band < 0) return false;
  // A single frame around all of the region says nothing about the table.
  return bands.Count() > 1 || std::fabs(Along(context.box, Axis::Y).Length() - bands.At(band).Length()) > 1;
}

}  // namespace layout::ColumnSplit

#include "layout/columnsplit/tables/text_table.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/rules/band_checks.h"

namespace layout::ColumnSplit {
namespace {

// The lowest of the rules that meet the space under the line. The rules come from the top down.
const TextTableRule* FindRuleUnder(std::span<const TextTableRule> rules, const TextTableRow& row) {
  const float size = row.line->font_size;
  const float centre = row.extent.Center();
  float reach = row.extent.lo - (row.next ? 0.8f : 0.75f) * size;
  if (row.next) reach = std::max(reach, row.next->extent.Center());
  if (!(reach < centre)) return nullptr;

  const auto below = std::ranges::partition_point(
      rules, [reach](const TextTableRule& rule) { return rule.extent.hi >= reach; });
  if (below == rules.begin()) return nullptr;
  const TextTableRule& rule = *std::prev(below);
  return RangesOverlap(rule.extent, {reach, centre}) ? &rule : nullptr;
}

// Whether the rule underlines the phrases, so that its gaps tell where the cells end.
bool DoesRuleFollowPhrases(const ColumnContext& context, const TextTableRule& rule, const TextTableRow& row,
                           float tolerance) {
  if (RangeListCoversAll(rule.profile, row.phrases, tolerance)) return true;
  const CJXQDFLR_RangeList met = RangeListKeepOverlapping(rule.profile, row.phrases);
  return met.Count() >= 2 && RangeListCoversAll(rule.profile, met, tolerance) &&
         AreAllJoinedByKnownGaps(context, row.line->index_set);
}

// Finds the rule under a line. What stands over one piece of it is one phrase, however wide its blanks:
//
//   Sales  by  region     2021
//   -----------------     ----
void AttachLineToBlock(const ColumnContext& context, std::span<const TextTableRule> rules,
                       TextTableRow& row) {
  row.rule = FindRuleUnder(rules, row);
  if (!row.rule) return;
  const TextTableRule& rule = *row.rule;
  const float tolerance = std::clamp(0.55f * GetContextMinUnit(context), 3.5f, 6.5f);
  if (!DoesRuleFollowPhrases(context, rule, row, tolerance) || row.phrases.Count() == 1) return;

  // A single rule under the whole line parts rows, it joins no phrases.
  const CJXQDFLR_FloatRange reach = rule.profile_extent.Inflated(tolerance, tolerance);
  if (rule.profile.Count() == 1 && reach.Contains(row.phrase_extent)) return;
  if (rule.profile.CoverageRatio() >= 0.95f &&
      reach.Length() >= 0.75f * Along(context.box, Axis::X).Length() &&
      reach.Contains(row.phrases.Extent())) {
    return;
  }

  std::vector<int> joined;
  for (const RangeGap& gap : Gaps(row.phrases)) {
    if (RangeNearList(gap.range, rule.profile, tolerance)) joined.push_back(gap.index);
  }
  RangeListMergeAtGaps(row.phrases, std::move(joined));
}

}  // namespace

TextTableRows::TextTableRows(const ColumnContext& context) {
  if (context.lines.empty()) return;
  rows.resize(context.lines.size());
  for (size_t i = 0; i < rows.size(); ++i) {
    TextTableRow& row = rows[i];
    row.line = &context.lines[i];
    row.extent = row.line->extent;
    row.phrases = GetLinePhraseSegments(context, *row.line);
    row.phrase_extent = row.phrases.Extent();
    RangeListCloseGapsBelow(row.phrases, std::max(5.5f, 0.5f * row.line->font_size));
    if (i > 0) row.previous = &rows[i - 1];
    if (i + 1 < rows.size()) row.next = &rows[i + 1];
  }

  for (const RuleBand& band : GetContextBlockList(context, Axis::Y)) {
    TextTableRule& rule = rules.emplace_back();
    rule.band = &band;
    rule.extent = band.extent;
    rule.profile = GetRefinedProfile(context, band);
    rule.profile_extent = rule.profile.Extent();
    RangeListRemoveShorterThan(rule.profile, 1.5f * GetContextMinUnit(context));
  }
  for (TextTableRow& row : rows) AttachLineToBlock(context, rules, row);
}

const TextTableRows& GetContextCommonANAData(const ColumnContext& context) {
  return context.Keep<TextTableRows>();
}

}  // namespace layout::ColumnSplit

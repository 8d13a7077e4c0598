// A table with hardly any lines, which a detection step has found: a generator of filled_tables.h.

#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/shaded/filled_grid.h"
#include "layout/generators/tables/shaded/filled_tables.h"

namespace layout {
namespace {

std::vector<int> FullWidthRules(const TableRegion& region) {
  return LinesWhere(region.rulings.lengths.x,
                    [&](int length) { return std::abs(region.width() - length) < 2; });
}

// Lines between columns are drawn in the table's head, but stop short there.
bool HasBrokenHeaderColumns(const TableRegion& region) {
  constexpr size_t kFewestRows = 3;
  const RunMaps& lengths = region.rulings.lengths;
  const std::vector<int> rules = FullWidthRules(region);
  if (lengths.y.empty() || lengths.x.size() < kFewestRows || rules.size() < 2 || rules.front() > 1)
    return false;

  const KeyBitmap picture = region.picture();
  const auto column_part = [&](int column, int begin, int end) {
    return picture.Project<IsRulePixel>({column, begin, 1, end - begin}, Axis::Y);
  };
  std::vector<int> hits(rules.size());
  for (const auto& [column, length] : lengths.y) {
    const CJXQDFLR_IntRangeSet runs = column_part(column, rules.front() + 1, rules.back() + 1);
    for (size_t i = 0; i < rules.size(); ++i) hits[i] += runs.ContainsRange(CJXQDFLR_IntRange::At(rules[i]));
  }
  const auto most = std::ranges::max_element(hits);
  const int head = rules[most - hits.begin()];
  if (*most == 0 || head - rules.front() > region.height() / 2) return false;
  return std::ranges::any_of(lengths.y, [&](const auto& line) {
    const CJXQDFLR_IntRangeSet runs = column_part(line.first, 0, head);
    return !runs.IsEmpty() && head - runs.TotalLength() >= 2 &&
           (runs.Count() >= 2 || runs.At(0).Length() >= 2);
  });
}

// A low head between two rules, and nothing ruled at the very bottom.
bool HasTopAndHeaderRules(const TableRegion& region) {
  constexpr int kHighest = 14;  // pixels
  const std::vector<int> rules = FullWidthRules(region);
  return rules.size() >= 2 && rules[0] <= 1 && rules[1] - rules[0] <= kHighest &&
         region.height() - region.rulings.lengths.x.rbegin()->first >= 2;
}

}  // namespace

bool CJXQDFLR_BorderlessTableGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kBorderless);
  if (!region.EnsurePrepared()) return false;
  ExtractRulingLines(region, {.accept_single_lines = true});
  const bool has_ruled_head = HasBrokenHeaderColumns(region) || HasTopAndHeaderRules(region);
  // With a ruled head all rules count, else only the long ones.
  FillPlan plan{.least_run = {0, 0}, .fill = FillShadedTable, .least_lines = 2, .review = false};
  if (!has_ruled_head) {
    plan.least_run = {0.9f, 0.5f};
    plan.fill = FillBorderlessTable;
  }
  return BuildFilledGrid(region, plan);
}

}  // namespace layout

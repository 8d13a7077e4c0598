/*
 * Decides whether the cells of a table agree on their lines of text, so that they can be divided
 * alike. The two functions for groups unite the extents of each cell into one list and compare
 * these lists by count and by whether pieces run across each other's gaps.
 */
#include "layout/generators/tables/fill/gaps/row_agreement.h"

#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/row_pairs.h"

namespace layout {

bool AreRowListsConsistent(std::span<const CJXQDFLR_RangeList> lists, int least_lists, int least_pieces) {
  if (std::ssize(lists) < std::max(least_lists, 1) || lists.front().Count() < least_pieces) return false;
  const CJXQDFLR_RangeList& first = lists.front();
  const auto has_as_many = [&](const CJXQDFLR_RangeList& list) {
    // Whole-number division: 8 pieces may differ by 2, while fewer than 4 allow no difference.
    return std::abs(list.Count() - first.Count()) <= first.Count() / 4;
  };
  // The union is counted too, because lists that each fit the first may together close its gaps or
  // add many pieces.
  return has_as_many(UnionOf(lists)) &&
         std::ranges::all_of(lists.subspan(1), [&](const CJXQDFLR_RangeList& list) {
           return list.IsEmpty() || (has_as_many(list) && IsDivisionCompatible(first, list));
         });
}

bool AreGroupedRowsColumnConsistent(std::span<const std::vector<TableGridBand>> cells, int least_cells,
                                    int least_lines) {
  std::vector<CJXQDFLR_RangeList> lists;
  for (const std::vector<TableGridBand>& rows : cells) {
    // Empty cells are left out and so do not count towards `least_cells`.
    if (!rows.empty()) lists.push_back(UniteExtents(rows, &TableGridBand::along_extents));
  }
  return AreRowListsConsistent(lists, least_cells, least_lines);
}

bool AreBandGroupDivisionsCompatible(std::span<const std::vector<TableGridBand>> cells) {
  if (cells.size() < 2 || cells.front().empty()) return false;
  std::vector<CJXQDFLR_RangeList> lists;
  for (const std::vector<TableGridBand>& rows : cells)
    lists.push_back(UniteExtents(rows, &TableGridBand::along_extents));
  const int all = UnionOf(lists).Count(), first = lists.front().Count();
  const auto keeps = [&](size_t i, size_t k) {
    // A list with as many pieces as the union passes without a look at its gaps. Each pair is
    // tried both ways, since compatibility depends on the direction.
    return lists[k].Count() == all || IsDivisionCompatible(lists[i], lists[k]);
  };
  return first >= 2 && std::abs(all - first) <= 1 &&
         AllPairsPass(lists.size(), [&](size_t i, size_t k) { return keeps(i, k) && keeps(k, i); });
}

}  // namespace layout

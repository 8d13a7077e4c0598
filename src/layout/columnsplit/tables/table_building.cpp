// Finds the columns that lines have in common:
//
//   Region       2021     2022
//   North          12       15
//   South and
//   islands         7       11
//
// Phrases that start, end or are centred in line, in at least half of the rows that have one there, make a
// column. The blanks beside them are its separators.

#include <algorithm>
#include <cmath>
#include <map>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {
namespace {

// Blanks that several rows show at one place are one separator, as wide as all of them leave it. It does what
// RangeListNarrowOrAppend does, but finds its place by binary search: separators never meet each other.
class SeparatorList {
 public:
  // Touching counts as meeting. A blank that meets no entry becomes a new one; otherwise one entry
  // shrinks to what it shares with the blank, so 10..20 followed by 15..30 leaves 15..20. Since
  // entries either stand clear of the rest or shrink, they stay disjoint, and the binary search
  // relies on that.
  void Add(const CJXQDFLR_FloatRange& blank) {
    if (!blank.IsValid()) return;
    auto met = by_start_.upper_bound(blank.lo);
    if (met != by_start_.begin() && std::prev(met)->second.hi >= blank.lo) --met;
    auto oldest = by_start_.end();
    for (; met != by_start_.end() && met->first <= blank.hi; ++met) {
      // The oldest entry takes the blank and the others keep their width. Say a region 0..100 has
      // a right margin 90..100 and a younger separator 40..60. A short row that ends at 50 adds
      // 50..100, which meets both but goes to the margin, so the separator is not cut to 50..60.
      if (oldest == by_start_.end() || met->second.number < oldest->second.number) oldest = met;
    }
    if (oldest == by_start_.end()) {
      by_start_[blank.lo] = {blank.hi, static_cast<int>(by_start_.size())};
      return;
    }
    const Entry narrowed{std::min(oldest->second.hi, blank.hi), oldest->second.number};
    const float start = std::max(oldest->first, blank.lo);
    by_start_.erase(oldest);
    by_start_[start] = narrowed;
  }

  void AddMargins(const CJXQDFLR_FloatRange& region, const CJXQDFLR_FloatRange& content) {
    Add({std::min(region.lo, content.lo), content.lo});
    Add({content.hi, std::max(region.hi, content.hi)});
  }

  std::vector<CJXQDFLR_FloatRange> Sorted() const {
    std::vector<CJXQDFLR_FloatRange> sorted;
    for (const auto& [start, entry] : by_start_) sorted.push_back({start, entry.hi});
    return sorted;
  }

 private:
  struct Entry {
    float hi;
    int number;  // the order in which they were added
  };
  std::map<float, Entry> by_start_;
};

CJXQDFLR_RangeList ColumnsBetween(std::span<const CJXQDFLR_FloatRange> separators) {
  CJXQDFLR_RangeList columns;
  for (size_t i = 1; i < separators.size(); ++i) {
    columns.InsertRange({separators[i - 1].hi, separators[i].lo});
  }
  return columns;
}

// The rules under column heads have gaps where the columns part.
std::vector<CJXQDFLR_FloatRange> SeparatorsOfRules(const ColumnContext& context,
                                                   const CJXQDFLR_FloatRange& band,
                                                   const CJXQDFLR_FloatRange& region) {
  const float unit = GetContextMinUnit(context);
  const float narrow = GetClampedTenth(unit);
  const CJXQDFLR_FloatRange content = BuildOverlappingBlockProfile(context, band, Axis::Y).Extent();
  const CJXQDFLR_FloatRange inner = content.Deflate(1.5f * unit, 1.5f * unit);

  SeparatorList separators;
  for (const TextTableRule& rule : GetContextCommonANAData(context).rules) {
    if (rule.profile.IsEmpty() || !RangesOverlap(rule.extent, band, Touching::DoesNotCount)) continue;
    const CJXQDFLR_FloatRange extent = rule.profile.Extent();
    // A rule with exactly one gap does not pass here, however wide that gap is; it still counts if
    // it is short.
    const bool parts_columns =
        rule.profile.GapCount() != 1 && rule.profile.ExtremeGap(Extreme::kLargest) >= narrow;
    // With content 0..200 and a unit of 10, inner is 15..185. A rule 100..190 does not cover that
    // and is 90 long, under the limit of 130, so it counts even without gaps.
    const bool is_short =
        !extent.Contains(inner) && content.Contains(extent) && extent.Length() <= 0.65f * content.Length();
    if (!parts_columns && !is_short) continue;
    separators.AddMargins(region, extent);
    for (const RangeGap& gap : Gaps(rule.profile)) separators.Add(gap.range);
  }
  return separators.Sorted();
}

// The phrases of a row, joined where a rule runs on under the blank between them.
CJXQDFLR_RangeList JoinOverRules(CJXQDFLR_RangeList phrases, const CJXQDFLR_RangeList& rule_columns) {
  // What follows a joined phrase stays apart.
  for (int gap = 0; gap < phrases.GapCount(); ++gap) {
    // After a merge the index moves on, past the gap that now stands in its place. Four phrases
    // over one rule column therefore become two pairs: the first gap is closed, then the one
    // between the third and the fourth phrase.
    if (rule_columns.ContainsRange(phrases.GapAt(gap))) phrases.MergeWithNext(gap);
  }
  return phrases;
}

float PlaceOf(const CJXQDFLR_FloatRange& phrase, Align align) {
  return align == Align::Starts ? phrase.lo : align == Align::Ends ? phrase.hi : phrase.Center();
}

// All phrases of the rows, and how many rows have one in each range of their union.
struct TablePhrases {
  std::vector<CJXQDFLR_RangeList> rows;
  CJXQDFLR_RangeList all;
  std::vector<int> row_counts;

  void Count() {
    all = UnionOf(rows);
    row_counts.assign(all.Count(), 0);
    for (const CJXQDFLR_RangeList& row : rows) {
      int last = -1;
      for (const CJXQDFLR_FloatRange& phrase : row) {
        const int index = IndexOfRangeHolding(all, phrase);
        // The phrases of a row come from left to right, so two in the same range follow each other
        // and count as one row. This happens where a wide phrase of another row bridges the blank
        // between them.
        if (index >= 0 && index != last) ++row_counts[index];
        last = index;
      }
    }
  }
};

// How many rows have exactly one phrase at each of the places.
std::vector<int> CountRowsAt(const CJXQDFLR_RangeList& places, std::span<const CJXQDFLR_RangeList> rows,
                             Align align) {
  std::vector<int> hits(places.Count(), 0);
  for (const CJXQDFLR_RangeList& row : rows) {
    int at = 0, phrases_there = 0;
    // Closes the current place for this row. Two phrases at one place give no hit: at a place
    // 10..12, a row with phrases that start at 10 and 11.5 is not counted.
    const auto leave = [&] {
      if (phrases_there == 1) ++hits[at];
      phrases_there = 0;
      ++at;
    };
    for (const CJXQDFLR_FloatRange& phrase : row) {
      const float value = PlaceOf(phrase, align);
      while (at < places.Count() && value > places.At(at).hi) leave();
      if (at == places.Count()) break;
      if (value < places.At(at).lo) continue;
      ++phrases_there;
      if (places.At(at).hi <= phrase.hi) leave();
    }
    if (at < places.Count()) leave();
  }
  return hits;
}

// Where phrases of several rows start, end or are centred in line.
CJXQDFLR_RangeList FilterAlignmentClusters(const TablePhrases& phrases, Align align, float unit) {
  std::vector<float> values;
  for (const CJXQDFLR_RangeList& row : phrases.rows) {
    for (const CJXQDFLR_FloatRange& phrase : row) values.push_back(PlaceOf(phrase, align));
  }
  std::ranges::sort(values);
  CJXQDFLR_RangeList places;
  for (const float value : values) places.InsertRange(CJXQDFLR_FloatRange::At(value));

  const float tolerance = 0.35f * unit;
  // With a unit of 10 the tolerance is 3.5, so starts at 50, 52 and 55 become one place 50..55.
  // Chains can grow long, though: starts in steps of 3 from 50 to 65 span 15, more than the 12
  // allowed below, and are dropped.
  RangeListCloseGapsBelow(places, tolerance);
  std::vector<int> removed;
  for (int i = 0; i < places.Count(); ++i) {
    if (places.At(i).Length() > 1.2f * unit) removed.push_back(i);
  }
  RangeListRemoveByIndexSet(places, std::move(removed));

  // Counted after the long places are gone, because hits is indexed by the places that remain.
  const std::vector<int> hits = CountRowsAt(places, phrases.rows, align);
  removed.clear();
  for (int i = 0; i < places.Count(); ++i) {
    const CJXQDFLR_FloatRange probe =
        places.At(i).Inflated(align == Align::Ends ? tolerance : 0, align == Align::Starts ? tolerance : 0);
    const int column = RangeListFindOverlapping(phrases.all, probe);
    const int rows = column >= 0 ? phrases.row_counts[column] : static_cast<int>(phrases.rows.size());
    // Half of the rows that have a phrase in this column, with .5 rounded up, but at least two: of
    // 5 rows 3 are needed, of 2 rows both.
    if (hits[i] < std::max(2, static_cast<int>(std::lround(0.5f * rows)))) removed.push_back(i);
  }
  RangeListRemoveByIndexSet(places, std::move(removed));
  return places;
}

std::vector<CJXQDFLR_FloatRange> FindSeparators(const TablePhrases& phrases,
                                                const CJXQDFLR_FloatRange& region,
                                                std::span<const CJXQDFLR_FloatRange> of_rules, float unit) {
  const CJXQDFLR_RangeList starts = FilterAlignmentClusters(phrases, Align::Starts, unit);
  const CJXQDFLR_RangeList ends = FilterAlignmentClusters(phrases, Align::Ends, unit);
  const CJXQDFLR_RangeList centres = FilterAlignmentClusters(phrases, Align::Centres, unit);
  if (starts.IsEmpty() && ends.IsEmpty()) return {};
  const auto holds = [](const CJXQDFLR_RangeList& places, float value) {
    return places.ContainsRange(CJXQDFLR_FloatRange::At(value));
  };

  SeparatorList separators;
  for (const CJXQDFLR_RangeList& row : phrases.rows) {
    if (row.IsEmpty()) continue;
    // The margins go in before the gaps of the row. Say the region is 0..100 and the row before
    // ended at 50. A row with a gap 40..60 that ends at 90 first narrows the margin to 90..100; in
    // the other order its gap would meet 50..100 and be cut to 50..60.
    separators.AddMargins(region, row.Extent());
    for (const RangeGap& gap : Gaps(row)) {
      if (holds(ends, gap.range.lo) || holds(starts, gap.range.hi)) separators.Add(gap.range);
    }
  }

  // Of 10 rows this gives 5, so both sides of a gap need phrases in at least 6; with 2 or 3 rows
  // both sides need 2.
  int most_rows = static_cast<int>(0.55f * phrases.rows.size());
  if (most_rows < 2) most_rows = 1;
  for (const RangeGap& gap : Gaps(phrases.all)) {
    const int before = phrases.row_counts[gap.index], after = phrases.row_counts[gap.index + 1];
    const bool is_centred = holds(centres, gap.before.Center()) || holds(centres, gap.after.Center());
    const bool is_shared = most_rows < std::min(before, after) || (gap.index == 0 && before < after);
    if (is_centred || (gap.range.Length() > unit && is_shared)) separators.Add(gap.range);
  }
  // The first and last range are the margins of the rules and stay out. The bound is written with
  // i + 1 because size() - 1 would wrap round for an empty list.
  for (size_t i = 1; i + 1 < of_rules.size(); ++i) separators.Add(of_rules[i]);

  constexpr float kHair = 0.1f;  // points
  // The margins stay, however narrow.
  std::vector<CJXQDFLR_FloatRange> sorted = separators.Sorted();
  // Rows can narrow a separator to nothing, as the blanks 10..20 and 20..30 do. Once it is
  // dropped, the text on both sides of it falls into one column.
  if (sorted.size() > 2) {
    const auto narrow =
        std::remove_if(sorted.begin() + 1, sorted.end() - 1,
                       [](const CJXQDFLR_FloatRange& range) { return range.Length() < kHair; });
    sorted.erase(narrow, sorted.end() - 1);
  }
  return sorted;
}

}  // namespace

// Gathers the rows that meet the band, finds where their phrases line up and turns the separators
// into columns. Returns nothing for fewer than two rows, when no separator stands between the
// margins, or when the columns together span less than 10 points.
std::optional<TextTable> BuildBorderlessTable(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  constexpr float kNarrowest = 10;  // points
  const CJXQDFLR_FloatRange region = Along(context.box, Axis::X);
  if (!band.IsValid() || !(region.Length() >= kEpsilon)) return std::nullopt;
  const float unit = GetContextMinUnit(context);
  TextTable table;
  // Drawn in first, so that lines which the band merely grazes stay out, then set to the full
  // height of the lines it still meets.
  table.extent = band.Deflate(0.25f * unit, 0.25f * unit);
  const CJXQDFLR_RangeList& lines = context.text_extents[Axis::Y];
  const int first = RangeListFindOverlapping(lines, table.extent);
  const int last = RangeListFindOverlapping(lines, table.extent, /*first=*/false);
  if (first >= 0 && last >= 0) table.extent = lines.At(first).United(lines.At(last));

  const std::vector<CJXQDFLR_FloatRange> of_rules = SeparatorsOfRules(context, table.extent, region);
  const CJXQDFLR_RangeList rule_columns = ColumnsBetween(of_rules);
  const TextTableRows& all = GetContextCommonANAData(context);
  TablePhrases phrases;
  for (size_t i = 0; i < all.rows.size(); ++i) {
    const TextTableRow& row = all.rows[i];
    if (!RangesOverlap(row.extent, table.extent, Touching::DoesNotCount)) continue;
    if (phrases.rows.empty()) table.first_row = static_cast<int>(i);
    table.last_row = static_cast<int>(i);
    // The phrases are joined in a copy, so the rows that the context keeps stay as they are for
    // the next table.
    phrases.rows.push_back(JoinOverRules(row.phrases, rule_columns));
  }
  if (phrases.rows.size() < 2) return std::nullopt;
  phrases.Count();

  table.separators = FindSeparators(phrases, region, of_rules, unit);
  if (table.separators.size() < 3) return std::nullopt;
  table.columns = ColumnsBetween(table.separators);
  if (table.columns.Count() < 2 || !(table.columns.Extent().Length() >= kNarrowest)) return std::nullopt;
  // The counter lives with the rows that the context keeps, and a band that fails one of the
  // checks above uses up no number.
  table.number = ++all.table_count;
  return table;
}

}  // namespace layout::ColumnSplit

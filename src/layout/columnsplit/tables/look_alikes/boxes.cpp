// What the looks of a box say about the table in it.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/tables/look_alikes/candidate.h"
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/kinds_and_codes.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

// Rows with more phrases than that are full, whatever the columns are.
constexpr int kManyPhrases = 8;
// A table that is wider is looked at more closely, since it may reach over several things.
constexpr float kWideTable = 800;  // points

const std::vector<TextTableRule>& AllRules(const Candidate& table) {
  return GetContextCommonANAData(table.context).rules;
}

// ---- Regular rows

bool HasIrregularRowGaps(const Candidate& table, const CJXQDFLR_RangeList& rows) {
  constexpr int kManyRows = 16;
  const bool is_small = table.ColumnCount() == 2 && rows.Count() <= 3;
  if (!is_small && !(table.width.Length() > kWideTable)) return false;
  const int gaps = rows.GapCount();
  int wide = 0, narrow = 0;
  for (const RangeGap& gap : Gaps(rows)) {
    wide += gap.Width() > std::max(3 * table.unit, 35.0f);
    narrow += gap.Width() < std::min(0.1f * table.unit, 1.0f);
  }
  if (wide >= std::max(2, std::min(gaps, 4))) return true;
  const float widest_column = table.table.columns.ExtremeLength(Extreme::kLargest);
  return narrow == gaps || (wide > 1 && narrow > 1 && !is_small && gaps > kManyRows &&
                            widest_column > std::max(12 * table.unit, 100.0f));
}

bool HasIrregularColumnGaps(const Candidate& table) {
  int wide = 0, narrow = 0;
  for (const RangeGap& gap : Gaps(table.table.columns)) {
    const bool is_wide = gap.Width() > std::max(12 * table.unit, 90.0f);
    wide += is_wide;
    narrow += !is_wide && gap.Width() < std::min(0.1f * table.unit, 1.0f);
  }
  return wide >= 2 || narrow >= std::max(2, table.table.columns.GapCount());
}

// A first line of many words, all in one column, with a blank below it: a title.
bool HasTitleInFirstRows(const Candidate& table) {
  if (table.RowCount() < 10 || table.ColumnCount() < 3) return false;
  const std::span first_rows = table.rows.first(2);
  const auto row = std::ranges::find_if(
      first_rows, [](const TextTableRow& row) { return row.phrases.Count() > kManyPhrases; });
  if (row == first_rows.end()) return false;
  const float size = row->line->font_size;
  return row->phrases.ExtremeGap(Extreme::kSmallest) >= std::max(3 * size, 30.0f) && row->next &&
         RangesMeeting(table.table.columns, row->phrase_extent).Count() == 1 &&
         LineRecordGap(*row, *row->next, MeasureFrom::kRules) >=
             std::max(2.5f * size, GetLargeGapThreshold(table.context));
}

// ---- Confirmed by rules or shading

// The least number of inner separators that must be met.
int MostInnerSeparators(const Candidate& table, int least_share, int otherwise) {
  const int most = static_cast<int>(0.66f * table.InnerSeparatorCount());
  return most < least_share ? otherwise : most;
}

// The heads of all columns are underlined, and the rows between stand below them.
bool ConfirmSingleBlockTable(const Candidate& table) {
  if (table.table.separators.size() < 3) return false;
  const TextTableRule* only = nullptr;
  for (const TextTableRule& rule : AllRules(table)) {
    if (!RangesOverlap(rule.extent, table.table.extent, Touching::DoesNotCount)) continue;
    if (only) return false;
    only = &rule;
  }
  if (!only || only->profile.Count() < 2 || !table.table.extent.Contains(only->extent) ||
      MatchBlockToSeparators(table.context, *only, table.table) != table.InnerSeparatorCount()) {
    return false;
  }
  const CJXQDFLR_FloatRange heads{only->extent.lo, table.table.extent.hi};
  if (!heads.IsValid() || heads.Contains(table.table.extent)) return false;
  const std::span<const TextTableRow> rows = CollectLineRecordsInSpan(table.context, heads);
  if (rows.empty() || rows.size() > 5) return false;
  CJXQDFLR_RangeList phrases;
  for (const TextTableRow& row : rows) phrases.AddAll(row.phrases);
  return RangeListCoversAll(only->profile, phrases, 0.5f * table.unit);
}

// A row of rules under heads or sums. Fields of a form have them too, but there the text stands between.
bool ConfirmBlockAlignedTable(const Candidate& table) {
  if (table.table.separators.size() <= 3) return false;
  const int least = MostInnerSeparators(table, 2, 1);
  return std::ranges::any_of(AllRules(table), [&](const TextTableRule& rule) {
    if (rule.profile.Count() < 3 ||
        MatchBlockToSeparators(table.context, rule, table.table).value_or(-1) <= least) {
      return false;
    }
    CJXQDFLR_FloatRange reach = rule.extent;
    reach.hi += GetLocalGapAllowance(table.context, *rule.band, table.unit);
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(table.context, reach);
    if (!line || (IsListLine(table.context, *line) && line->labels.are_several)) return false;
    const CJXQDFLR_RangeList& texts = GetLinePieces(table.context, *line);
    return RangeListKeepUnmatched(rule.profile, texts).Count() != rule.profile.Count();
  });
}

// A row with all columns has shading of its own, and not as a part of a larger shaded block.
bool ConfirmPhraseAlignedTable(const Candidate& table) {
  if (table.table.separators.size() <= 3) return false;
  const int least = MostInnerSeparators(table, 3, 2);
  const CJXQDFLR_FloatRange span = FloatRangeVectorEnvelope(table.table.separators);
  const bool has_shaded_row = std::ranges::any_of(table.rows, [&](const TextTableRow& row) {
    return row.phrases.Count() >= 3 &&
           RangesOverlap(row.extent, table.table.extent, Touching::DoesNotCount) &&
           CountSingleSeparatorGaps(row.phrases, table.table) >= least &&
           IsAreaCoveredByLikeElements(table.context, row.extent, span);
  });
  if (!has_shaded_row) return false;
  const ColumnBlock* block = FindSingleBlockOverlapping(table.context, table.table.extent, Axis::Y);
  return !block || !block->extent.Contains(table.table.extent) ||
         !IsAreaCoveredByLikeElements(table.context, table.table.extent, block->cross_extent);
}

// ---- Tables in the header or the footer of a page

struct EdgeRules {
  bool above = false, below = false;  // there are rules next to the first row, and to the last one
  bool enclose = false;
};
EdgeRules FindEdgeRules(const Candidate& table) {
  EdgeRules found;
  if (table.rows.size() < 2) return found;
  const CJXQDFLR_FloatRange head = RowProbeBeyond(table.rows.front(), Neighbour::kBefore);
  const CJXQDFLR_FloatRange foot = RowProbeBeyond(table.rows.back(), Neighbour::kAfter);
  if (!head.IsValid() || !foot.IsValid()) return found;
  const TextTableRule* lower = nullptr;
  for (const TextTableRule& rule : AllRules(table)) {
    found.above |= rule.extent.Intersects(head);
    if (!lower && rule.extent.Intersects(foot)) lower = &rule;
  }
  found.below = lower != nullptr;
  if (!found.above || !found.below) return found;
  // Below a long table only a rule that is mostly there counts.
  if (table.rows.size() > 40 && !lower->profile.IsEmpty() &&
      lower->profile.TotalLength() < 0.5f * lower->profile.Extent().Length()) {
    found.below = false;
    return found;
  }
  found.enclose = true;
  return found;
}

// One of many columns is shaded from top to bottom.
bool IsSingleBlockColumn(const Candidate& table) {
  constexpr float kGapBetweenShades = 5;  // points
  if (table.ColumnCount() < 5 || table.rows.size() < 3) return false;
  const ColumnBlock* block = FindSingleBlockOverlapping(table.context, table.table.extent, Axis::Y);
  if (!block || block->graphic_profile.Count() != 1 ||
      RangeListIndexRangeOverlapping(table.table.columns, block->graphic_profile.Front()).Length() != 1) {
    return false;
  }
  CJXQDFLR_RangeList covered;
  for (const CJXQDFLR_ContentElement* element : block->elements.WrittenOut()) {
    covered.InsertRange(Along(BoxOf(table.context, *element), Axis::Y));
  }
  RangeListCloseGapsBelow(covered, kGapBetweenShades);
  return covered.Count() == 1 && covered.Front().Contains(table.table.extent);
}

// Most rows have a rule under all columns, or follow below the last such row with cells in all columns.
bool HasTrailingTableRows(const Candidate& table, const EdgeRules& edges) {
  constexpr size_t kLongTable = 40;  // rows; there a few rules and many columns are enough
  constexpr int kFewRules = 5, kManyColumns = 6;
  if (table.ColumnCount() <= 2) return false;
  int underlined = 0, partly = 0;
  CJXQDFLR_FloatRange reach;
  for (const TextTableRow& row : table.rows) {
    if (!row.rule) continue;
    if (row.rule->profile_extent.Contains(table.width)) {
      ++underlined;
      reach.Union(row.rule->extent);
    } else {
      ++partly;
    }
  }
  if (table.rows.size() > kLongTable && underlined > kFewRules && table.ColumnCount() > kManyColumns)
    return true;
  const int most = table.RowShare(0.8f, 3);
  if (underlined > most || (underlined > table.RowShare(0.6f, 3) && underlined + partly > most)) return true;
  if (!edges.above || !reach.IsValid()) return false;

  reach.Union({table.table.extent.hi, table.table.extent.hi});
  int below = 0, full = 0;
  for (size_t i = table.rows.size(); i-- > 0 && !table.rows[i].extent.Intersects(reach);) {
    const int phrases = table.rows[i].phrases.Count();
    ++below;
    full += phrases == table.ColumnCount() || phrases > kManyColumns;
  }
  return full >= std::max(2, static_cast<int>(0.6f * below));
}

// Shaded rows, one below the other or with plain ones between.
bool HasStackedBlocks(const Candidate& table) {
  if (table.rows.size() < 3 || table.ColumnCount() < 2) return false;
  const float unit = table.unit;
  CJXQDFLR_RangeList shaded, plain;
  for (const ColumnBlock& block : GapContextVectorForAxis(table.context, Axis::Y)) {
    if (!block.extent.Intersects(table.table.extent)) continue;
    const CJXQDFLR_RangeList shading = RangesMeeting(block.graphic_profile, table.width);
    const bool is_shaded = shading.ExtremeGap(Extreme::kLargest) < std::min(0.2f * unit, 2.0f) &&
                           shading.Extent().Contains(table.width);
    (is_shaded ? shaded : plain).InsertRange(block.extent);
  }
  if (shaded.Count() < 3) return false;
  RangeListCloseGapsBelow(plain, std::max(unit, 10.0f));
  const float highest = std::max(3.5f * unit, 40.0f);
  return shaded.ExtremeGap(Extreme::kLargest) <= highest &&
         shaded.ExtremeLength(Extreme::kLargest) <= highest &&
         plain.ExtremeLength(Extreme::kLargest) <= highest;
}

// "表 3" in the line above.
bool HasTableTitleAbove(const Candidate& table) {
  const TextTableRow* above = table.rows.front().previous;
  return above &&
         MatchesTableWord(CollectLineItemsInSpan(*above->line, above->phrase_extent), WideStringStartsWith);
}

// Whether the first and the last row have all columns, and most rows between them too. Nothing when the rows
// say neither yes nor no.
enum class RowsSay : uint8_t { kNoTable, kTable, kNothing };
RowsSay AskRows(const Candidate& table) {
  constexpr int kMaxColumns = 16;
  const int rows = table.RowCount(), columns = table.ColumnCount();
  if (rows < 3 || columns < 2 || columns > kMaxColumns) return RowsSay::kNoTable;
  const int first = table.rows.front().phrases.Count(), last = table.rows.back().phrases.Count();
  const bool is_first_full = first == columns || first == columns - 1;
  const bool ends_match = last == columns && (first == last || (columns > 2 && first == columns - 1));
  if (!ends_match && std::min(first, last) <= kManyPhrases && !HasTableTitleAbove(table)) {
    return RowsSay::kNoTable;
  }

  const bool ends_fit = columns == 2 ? first == 2 && (last > kManyPhrases || last == 2)
                                     : last > kManyPhrases || (is_first_full && last == columns);
  if (rows < (columns == 2 ? 5 : 3) || !ends_fit) return RowsSay::kNothing;
  const auto full = 2 + std::ranges::count_if(table.rows.subspan(1, rows - 2), [&](const TextTableRow& row) {
                      return row.phrases.Count() == columns;
                    });
  const float share = columns == 2 ? 0.8f : 0.66f;
  return full >= std::max(3, static_cast<int>(std::ceil(share * rows))) ? RowsSay::kTable : RowsSay::kNothing;
}

// What stands behind the first row and the last one.
enum class Ends : uint8_t { kInOneBlock, kSetOff, kPlain };
Ends FindEnds(const Candidate& table, const EdgeRules& edges) {
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(table.context, Axis::Y);
  const std::vector<ColumnBlock>& blocks = GapContextVectorForAxis(table.context, Axis::Y);
  const int first = IndexOfRangeHolding(bands, table.rows.front().extent);
  const int last = IndexOfRangeHolding(bands, table.rows.back().extent);
  if (std::ssize(blocks) != bands.Count() || first < 0 || last < 0) return Ends::kPlain;
  if (first == last) return Ends::kInOneBlock;
  const bool is_first_shaded = !blocks[first].graphic_profile.IsEmpty();
  const bool is_last_shaded = !blocks[last].graphic_profile.IsEmpty();
  const bool are_set_off =
      (is_first_shaded && (is_last_shaded || edges.below)) || (is_last_shaded && edges.above);
  return are_set_off ? Ends::kSetOff : Ends::kPlain;
}

// Whether something around the table shows that it is a part of the page's decoration.
bool IsFramed(const Candidate& table) {
  const ColumnContext& context = table.context;
  const CJXQDFLR_FloatRange extent = table.table.extent;
  if (IsInBlockPairBand(context, table.table) ||
      std::ranges::any_of(GetContextBlockList(context, Axis::X),
                          [&](const RuleBand& rules) { return rules.profile.ContainsRange(extent); })) {
    return true;
  }
  return context.region.Is(StructureType::kTableCell) &&
         0.8f * context.frame.Across(BoxOf(context.region)).Length() <= extent.Length();
}

}  // namespace

bool HasNoRegularRows(const Candidate& table) {
  if (table.ColumnCount() < 2 || table.rows.size() < 2) return true;
  CJXQDFLR_RangeList rows;
  for (const TextTableRow& row : table.rows) rows.InsertRange(row.extent);
  return rows.Count() < 2 || HasIrregularRowGaps(table, rows) ||
         (table.width.Length() > kWideTable && rows.Count() > 8 && HasIrregularColumnGaps(table)) ||
         HasTitleInFirstRows(table);
}

bool IsPageHeader(const Candidate& table) {
  if (table.table.kind != TextTable::Kind::kDetectedUnsure) return false;
  if (table.context.frame.orientation().GetWritingDirection() != WritingDirection::kLeftToRight ||
      table.rows.empty())
    return true;
  const EdgeRules edges = FindEdgeRules(table);
  if (edges.enclose || IsFramed(table)) return true;

  const Ends ends = FindEnds(table, edges);
  if (ends == Ends::kInOneBlock) return !IsSingleBlockColumn(table);
  if (ends == Ends::kSetOff) return true;
  const RowsSay answer = AskRows(table);
  if (answer != RowsSay::kNothing) return answer == RowsSay::kNoTable;
  return !HasTrailingTableRows(table, edges) && !HasStackedBlocks(table);
}

bool IsConfirmedByDrawing(const Candidate& table) {
  return ConfirmSingleBlockTable(table) || ConfirmBlockAlignedTable(table) ||
         ConfirmPhraseAlignedTable(table);
}

}  // namespace layout::ColumnSplit

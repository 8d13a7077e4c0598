/*
 * Looks for a table head in the region's own row or in the nearest part above it that is no
 * decoration, and derives the gutters between the table's columns from it. The search runs once,
 * on the first call of Gutters(), and the result is kept with the row, so the columns of a row
 * share it. A part is a head if it is set off by a background, frame, table or rules and the lines
 * below repeat its columns. The test for this also fills the state that the other queries read, so
 * they ask for the gutters first.
 */
#include "layout/columnsplit/tables/header_keys.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_gaps.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

using Section = CJXQDFLR_StructureElement;

// The head of a table without rules, in the row of the section that lies above this one.
//
//   Region     2021     2022      the head, which was cut off as a row of its own
//   North        12       15      the region, whose lines repeat its columns
class HeaderKeys {
 public:
  explicit HeaderKeys(const ColumnContext& owner) : owner_(owner) {}

  const CJXQDFLR_RangeList& Gutters() {
    if (!is_parsed_) {
      // Set before parsing, so that a request made meanwhile returns the gutters as they stand,
      // and a failed search is not repeated.
      is_parsed_ = true;
      Parse();
    }
    return gutters_;
  }

  bool HoldsLines(const CJXQDFLR_FloatRange& band) {
    // Gutters exist only after a head was found, so past this line `section_` and `rows_` are set.
    if (Gutters().IsEmpty()) return false;
    if (lines_.Contains(band)) return true;
    int matching = 0;
    const std::span<const ColumnTextLine> over = CollectLinesOverlappingSpan(*section_, band);
    for (const ColumnTextLine& line : over) matching += rows_->LineMatchesBestRow(line);
    // A band that overlaps the known lines needs one matching line. One apart from them needs half
    // of its lines; the epsilon lets exactly half pass, such as 2 of 4.
    return (RangesOverlap(lines_, band, Touching::DoesNotCount) && matching > 0) ||
           (!over.empty() && matching + kEpsilon > 0.5f * over.size());
  }

  // Tells whether every gap between the head's cells meets a gutter. The cells are kept only for a
  // head that is a table, so other heads give false.
  bool HasCellsApart() {
    if (Gutters().IsEmpty() || cells_.GapCount() == 0) return false;
    return std::ranges::all_of(Gaps(cells_), [&](const RangeGap& gap) {
      return RangeListAnyOverlaps(gutters_, gap.range, Touching::DoesNotCount);
    });
  }

 private:
  CJXQDFLR_Rect BoxOf(const Section& part) const { return section_->frame.Turn(part.GetBBox()); }
  CJXQDFLR_FloatRange RowsOf(const Section& part) const { return BoxOf(part).Vertical(); }

  void Parse() {
    Section* row = FindSpanAncestor(owner_);
    Section* container = row ? FindAncestorIf(*row, HasNoRowSpan) : nullptr;
    section_ = LookupColumnContext(container);
    if (!section_) return;
    // This has to come before IsHead, which looks up the following part in the list.
    CollectParts(*container);
    Section* head = row;
    if (!IsHead(*row)) {
      const auto here = std::ranges::find(parts_, row);
      // A reverse iterator made from `here` starts at the part just before the row, so the search
      // runs upwards.
      const auto above =
          std::find_if(std::make_reverse_iterator(here), parts_.rend(),
                       [](const Section* part) { return !part->Is(StructureType::kDecoration); });
      if (here == parts_.end() || above == parts_.rend() || !IsHead(**above)) return;
      head = *above;
    }
    // Starting from the columns' own extent keeps the margins outside them from becoming gutters.
    CJXQDFLR_RangeList extent({columns_.Extent()}, columns_.forward);
    gutters_ = RangeListSplitByGaps(extent, columns_);
    // In the lite edition the head is marked outright; elsewhere only a block type that it already
    // has is replaced.
    if (!gutters_.IsEmpty() &&
        (section_->edition() == Edition::Lite || head->HasAttr(attr::kColumnBlockType))) {
      head->SetAttr(attr::kColumnBlockType, kHeaderBlock);
    }
  }

  // The parts of the section in reading order. Rows that were cut from a column are parts of their own.
  void CollectParts(Section& part) {
    // Divided parts are replaced by their children, at any depth; decorations, leaves and
    // undivided parts stay whole.
    if (!part.Is(StructureType::kDecoration) && !part.IsLeaf() && IsDivided(part)) {
      for (Section* child : Children(part)) CollectParts(*child);
    } else {
      parts_.push_back(&part);
    }
  }
  bool IsDivided(const Section& part) const {
    const auto children = Children(part);
    if (HasCode(part, attr::kLRMode, LRMode::kColumn)) {
      // One child that fails HasNoRowSpan is enough to divide a column.
      return !std::ranges::all_of(children, [](const Section* child) { return HasNoRowSpan(*child); });
    }
    if (!HasCode(part, attr::kLRMode, LRMode::kHalfTable)) return false;
    CJXQDFLR_FloatRange above;
    for (const Section* child : children) {
      const CJXQDFLR_FloatRange rows = RowsOf(*child);
      // Each child is compared with the span of all before it, so the children must be stacked in
      // order. Rows at 100 to 120 and then 80 to 100 only touch and pass; a third at 70 to 90
      // would fail.
      if (RangesOverlap(above, rows, Touching::DoesNotCount)) return false;
      above.Union(rows);
    }
    return true;
  }
  const Section* PartAfter(const Section& part) const {
    const auto here = std::ranges::find(parts_, &part);
    return here == parts_.end() || here + 1 == parts_.end() ? nullptr : *(here + 1);
  }

  // ---- Is it a head?

  // One line on a background of its own.
  bool IsLineOnBackground(const Section& part) const {
    const Section* ground = GetBackgroundCompanion(part);
    if (!ground) return false;
    const float unit = GetContextMinUnit(*section_);
    const CJXQDFLR_FloatRange rows = RowsOf(*ground);
    // The text is taken from the whole section, so a neighbouring line that the background only
    // partly covers can make the test fail.
    const CJXQDFLR_FloatRange text = RangeListSpanOverlapping(section_->text_extents.y, rows);
    return rows.Inflated(0.5f * unit, 0.5f * unit).Contains(text) &&
           IsBelowOneAndQuarterOf(unit, text.Length());
  }

  // Whether a single rule under all of the part is the upper edge of what follows.
  bool StandsOnEdge(const Section& part, const RuleBand& rule, const CJXQDFLR_FloatRange& below) const {
    const float margin = 0.25f * GetContextMinUnit(*section_);
    // The rule has to lie across the upper edge of what follows, in one piece, and may fall short
    // of the part's sides by a quarter of a unit.
    return rule.extent.ContainsValue(below.hi) && rule.profile.Count() == 1 &&
           rule.profile.Front().Inflated(margin, margin).Contains(BoxOf(part).Horizontal());
  }

  // Rules part it from what follows, and cover its texts.
  bool IsRuledOff(const Section& part) {
    const Section* next = PartAfter(part);
    if (!next) return false;
    const ColumnContext& section = *section_;
    const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(section, Axis::Y);
    const CJXQDFLR_FloatRange here = RangeListSpanOverlapping(bands, RowsOf(part));
    const CJXQDFLR_FloatRange below = RangeListSpanOverlapping(bands, RowsOf(*next));
    if (!here.IsValid() || !below.IsValid() || RangesOverlap(here, below, Touching::DoesNotCount))
      return false;
    const float width = FloatRangeGapBetween(here, below).Length();
    if (width > GetWideGapThreshold(section)) return false;

    const float unit = GetContextMinUnit(section);
    const CJXQDFLR_FloatRange text = RangeListSpanOverlapping(section.text_extents.y, RowsOf(part));
    // The window dips into both neighbours, to catch rules that touch the text. With a unit of 10,
    // a tall strip below ending at 100 and a head line of height 10 starting at 112, it runs from
    // 96.5 to 115.5.
    const CJXQDFLR_FloatRange window{std::max(below.hi - 0.35f * std::min(below.Length(), unit), 0.0f),
                                     text.lo + 0.35f * std::min(text.Length(), unit)};
    if (!window.HasLength()) return false;
    const std::span<const RuleBand> rules = GetContextBlockList(section, Axis::Y);
    CJXQDFLR_RangeList heights, covered;
    int first = -1;
    for (int i = 0; i < std::ssize(rules); ++i) {
      const RuleBand& band = rules[i];
      if ((band.kind != RuleBand::Kind::kPlain && band.kind != RuleBand::Kind::kOfText) ||
          !RangesOverlap(band.element_extent, window, Touching::DoesNotCount)) {
        continue;
      }
      if (first < 0) first = i;
      heights.InsertRange(band.element_extent);
      covered.AddAll(band.profile);
    }
    // The full edition measures against the gap between the parts, the others against the unit.
    const float scale = section.edition() == Edition::Full ? width : unit;
    // The rules found must lie close enough to act as one line. For a scale of 12, gaps between
    // them may reach 3.6 and their whole height 6.
    if (first < 0 || heights.ExtremeGap(Extreme::kLargest) > 0.3f * scale ||
        heights.Extent().Length() > 0.5f * scale) {
      return false;
    }

    CJXQDFLR_FloatRange head = text;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(section, text);
    const bool names_table =
        line && !line->items.empty() && MatchesTableWord(line->items.front().text, WideStringStartsWith);
    // A part higher than about one line, or one that begins with a word for a table, may hold more
    // than the head, so the head is sought between two rules.
    if (!IsBelowOneAndQuarterOf(unit, text.Length()) || names_table) {
      // With no rule before the first one found there is no pair, and only the full edition
      // accepts a rule on the edge instead.
      if (first == 0) return section.edition() == Edition::Full && StandsOnEdge(part, rules[0], below);
      // The head lies between two rules.
      if (!AreBlockRecordsParallel(section, rules[first - 1], rules[first])) return false;
      head = rules[first - 1].element_extent.United(rules[first].element_extent);
      // Kept for KeysOf, which then reads the cells between the rules and not from the whole part.
      between_rules_ = head;
    }
    // The rules must cover each phrase of the head, so that a stray short rule does not part it
    // off.
    return RangeListCoversAll(covered, CollectSpanPhraseSegments(section, head), 0.35f * scale);
  }

  // The last row of a table, or all of another part: what it covers of the page's height, and its cells.
  struct Keys {
    CJXQDFLR_FloatRange rows;
    CJXQDFLR_RangeList cells;
  };
  Keys KeysOf(const Section& part) {
    const ColumnContext& section = *section_;
    Keys keys;
    if (part.Is(StructureType::kTable) && !between_rules_.IsValid()) {
      const StructureList cells = CollectDescendants(part, StructureType::kTableCell);
      CJXQDFLR_IntRange all;
      for (const Section* cell : cells) all.Union(GetRowColSpanRange(*cell, Axis::Y));
      for (const Section* cell : cells) {
        // The end is exclusive, so `end - 1` is the last row. With rows 0 to 2 the end is 3, and a
        // cell spanning rows 1 and 2 counts too.
        if (!all.HasLength() || !GetRowColSpanRange(*cell, Axis::Y).ContainsValue(all.end - 1)) continue;
        const CJXQDFLR_Rect box = BoxOf(*cell);
        keys.rows.Union(box.Vertical());
        // A cell gives the extent of its texts and not of its box, since the boxes of neighbours
        // may leave no gap between them.
        keys.cells.InsertRange(
            RangeListSpanOverlapping(CollectSpanPhraseSegments(section, box.Vertical()), box.Horizontal()));
      }
      if (keys.rows.IsValid()) {
        keys.rows = RangeListSpanOverlapping(section.text_extents.y, keys.rows);
      }
      // A table whose last row yields no height is treated like any other part below, which
      // replaces the cells gathered so far.
      if (keys.rows.HasLength()) return keys;
    }
    keys.rows = between_rules_.IsValid() ? between_rules_ : RowsOf(part);
    keys.cells = CollectSpanPhraseSegments(section, keys.rows);
    return keys;
  }

  // Whether the lines below repeat its columns.
  bool IsHead(const Section& part) {
    constexpr int kLinesBelow = 3;
    const ColumnContext& section = *section_;
    const bool is_table = part.Is(StructureType::kTable);
    // Cleared for each part, or KeysOf would use the rules found around the part tested before.
    between_rules_ = {};
    if (!IsLineOnBackground(part) && !part.Is(StructureType::kFrame) && !is_table) {
      const Section* next = PartAfter(part);
      // A decoration right after the part is enough; the rules are then not examined and
      // `between_rules_` stays empty.
      if (!(next && next->Is(StructureType::kDecoration)) && !IsRuledOff(part)) return false;
    }
    const Keys keys = KeysOf(part);
    const std::span<const ColumnTextLine> head = CollectLinesOverlappingSpan(section, keys.rows);
    if (head.empty()) return false;
    const int first = head.front().index, end = first + static_cast<int>(head.size());
    // Near the end of the section fewer than three lines may be left; with none, `following` stays
    // empty and the part is no head.
    const int below = std::min<int>(kLinesBelow, std::ssize(section.lines) - end);
    CJXQDFLR_RangeList following;
    for (int i = 0; i < below; ++i) following.AddAll(GetLinePhraseSegments(section, section.lines[end + i]));
    if (keys.cells.Count() < 2 || following.IsEmpty()) return false;

    const int shared = RangeListKeepOverlapping(keys.cells, following).Count();
    const std::span<const ColumnTextLine> lines =
        std::span(section.lines).subspan(first, head.size() + below);
    // At least 60 percent of the cells must recur below: of 4 cells, 3 do and 2 do not suffice. A
    // bordered table with a single line below it and several head lines must also meet all phrases
    // of that line.
    if (shared == 0 || 0.6f * keys.cells.Count() > shared ||
        (is_table && HasCode(part, attr::kLRMode, LRMode::kBordered) && below == 1 && lines.size() > 2 &&
         shared != following.Count())) {
      return false;
    }
    // Built anew for each part tested. HoldsLines uses it later to match further lines against the
    // same columns.
    rows_.emplace(section);
    if (!rows_->Evaluate(lines) || rows_->Rows().share < 0.6f) return false;
    CJXQDFLR_RangeList columns = rows_->Rows().columns;
    // The cells must meet half of the columns, and never fewer than two: 2 of 3, or 3 of 6.
    if (RangeListKeepOverlapping(keys.cells, columns).Count() < std::max(0.5f * columns.Count(), 2.0f)) {
      return false;
    }
    // Adds columns that only the head has, which the lines below may leave blank.
    if (is_table) columns.AddAll(keys.cells);
    if (columns.Count() < 4 && IsContentsHeading(head, lines.subspan(head.size()), columns)) return false;

    // Results are stored only once all tests have passed, so a failed try on the row leaves
    // nothing behind for the try on the part above.
    if (is_table) cells_ = keys.cells;
    columns_ = std::move(columns);
    lines_ = lines.front().extent.United(lines.back().extent);
    return true;
  }

  // "Contents", above entries with page numbers.
  bool IsContentsHeading(std::span<const ColumnTextLine> head, std::span<const ColumnTextLine> below,
                         const CJXQDFLR_RangeList& columns) {
    return head.size() == 1 &&
           std::ranges::any_of(below,
                               [&](const ColumnTextLine& line) { return IsContentsLine(*section_, line); }) &&
           std::ranges::any_of(columns, [&](const CJXQDFLR_FloatRange& column) {
             // Each column's text is tested by itself, so the heading is recognised with other
             // texts beside it on the line.
             return IsContentsHeadingText(CollectLineItemsInSpan(head.front(), column));
           });
  }

  const ColumnContext& owner_;
  const ColumnContext* section_ = nullptr;  // all rows
  bool is_parsed_ = false;
  CJXQDFLR_FloatRange between_rules_;
  // The head and the up to three lines below it that were tested with it.
  CJXQDFLR_FloatRange lines_;
  CJXQDFLR_RangeList columns_, gutters_;
  CJXQDFLR_RangeList cells_;  // the texts of the head, if that is the last row of a table
  StructureList parts_;
  std::optional<CJXQDFLR_NBTBLineParse> rows_;
};

// Kept with the row that the region is, or is a part of.
HeaderKeys* KeysOfRow(const ColumnContext& context) {
  Section* row = FindSpanAncestor(context);
  if (!row) return nullptr;
  // The row's own context comes first, so that all its columns share one search; the region's
  // anchor stands in if the row has none.
  const ColumnContext* owner = row == &context.region ? &context : LookupColumnContext(row);
  if (!owner) owner = LookupColumnContext(&GetRegionAnchor(context));
  return owner ? &owner->Keep<HeaderKeys>() : nullptr;
}

}  // namespace

CJXQDFLR_RangeList GetBlanksBetweenKeys(const ColumnContext& context) {
  HeaderKeys* keys = KeysOfRow(context);
  return keys ? keys->Gutters() : CJXQDFLR_RangeList();
}

bool IsHeaderKeyBand(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  HeaderKeys* keys = KeysOfRow(context);
  return keys && keys->HoldsLines(band);
}

bool AreKeyCellGapsHeaderGaps(const ColumnContext& context) {
  HeaderKeys* keys = KeysOfRow(context);
  return keys && keys->HasCellsApart();
}

bool IsInHeaderKeyRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                        const CJXQDFLR_FloatRange& gap) {
  HeaderKeys* keys = KeysOfRow(context);
  // Both must hold: the gap meets a gutter, and the band belongs to the table's lines. A blank in
  // line with a gutter but beside unrelated text does not count.
  return keys && RangeListAnyOverlaps(keys->Gutters(), gap, Touching::DoesNotCount) && keys->HoldsLines(band);
}

}  // namespace layout::ColumnSplit

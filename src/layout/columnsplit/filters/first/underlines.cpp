// The blanks of a form are underlined: "Name ________  Date ______". The gap beside such a rule lies inside a
// line.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// Closes a gap when underlined blanks beside it show that it lies inside lines. The filter at the
// end builds one object for each side of a gap and runs it once. The call first gathers the rules
// under the block on that side into spans, blanks and counts, then applies the test for that side,
// and last rules out a table. The later tests read what the gathering left behind, so they mean
// nothing before it.
class UnderlinedGap {
 public:
  UnderlinedGap(const Gap& gap, bool before)
      : gap_(gap),
        region_(gap.Region()),
        block_(before ? gap.Before() : gap.After()),
        is_before_(before),
        unit_(GetContextMinUnit(region_)) {}

  bool operator()() {
    return FindUnderlines() && (is_before_ ? IsUnderlineBeforeGap() : IsUnderlineAfterGap()) &&
           IsNotUnderlineRuledTable();
  }

 private:
  using Kind = RuleBand::Kind;

  std::span<const RuleBand> Rules() const { return GetContextBlockList(region_, Other(block_.axis)); }

  bool FindUnderlines() {
    AddUnderlines(/*beside_gap=*/false);
    constexpr Editions kAsksLinesBesideGap = kLiteOnly;  // when no other line tells anything
    // The second pass starts the count and the lowness afresh but keeps the narrowest blank of the
    // first.
    if (!has_span_ && kAsksLinesBesideGap[region_.edition()]) AddUnderlines(/*beside_gap=*/true);
    return rule_count_ > 0;
  }

  // Lines beside the gap have all their text on one side of it.
  void AddUnderlines(bool beside_gap) {
    rule_count_ = 0;
    all_are_low_ = true;
    for (const RuleBand& rules : Rules()) {
      const CJXQDFLR_FloatRange span = RangeListSpanOverlapping(rules.profile, block_.extent);
      if (rules.kind != Kind::kOfText || !span.HasLength() ||
          !RangesOverlap(rules.extent, block_.cross_extent, Touching::DoesNotCount)) {
        continue;
      }
      // Counts each rule under the block, even one that Add then drops, as the limit of lines per
      // rule depends on it.
      ++rule_count_;
      Add(rules, span, beside_gap);
    }
  }

  void Add(const RuleBand& rules, const CJXQDFLR_FloatRange& span, bool beside_gap) {
    const float reach = GetLocalGapAllowance(region_, rules, unit_);
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(region_, rules.extent.Inflated(0, reach));
    bool is_joined = false;
    CJXQDFLR_RangeList texts = line ? line->item_ranges : CJXQDFLR_RangeList();
    // With the rule added as if it were text, only the blank it leaves open remains. Items at 0-50
    // and 120-160 with a rule at 50-100 leave 100-120, a blank of 20 instead of 70.
    texts.InsertRange(span);
    const int gap = line ? IndexOfGapHolding(texts, gap_.Range()) : -1;
    // Past this check there is always a line, so it can be dereferenced below.
    if (gap < 0 && !(line && beside_gap)) {
      all_are_low_ = false;
      return;
    }
    const CJXQDFLR_FloatRange blank = gap < 0 ? CJXQDFLR_FloatRange() : texts.GapAt(gap);
    if (blank.IsValid() && (!blank_.IsValid() || blank.Length() < blank_.Length())) blank_ = blank;
    if (const int space = IndexOfGapHolding(line->item_ranges, gap_.Range()); space >= 0) {
      is_joined = IsPairJoinedByKnownGap(region_, {const_cast<const ColumnTextLine*>(line), space});
    }
    // In a line from 100 to 110, the rule's upper edge may reach 103.5. One higher rule clears the
    // flag for all.
    all_are_low_ &= rules.extent.hi <= line->extent.lo + 0.35f * line->extent.Length();
    // A line that spans the gap with a wide blank needs writing that goes on there. With a unit of
    // 10, a blank of 7.5 or more is wide. A rule dropped here still counts in blank_ and
    // all_are_low_.
    if (!is_joined && !(blank.Length() < 0.75f * unit_) && line->cross_extent.Contains(gap_.Range())) return;

    common_ = has_span_ ? common_.Intersection(span) : span;
    if (common_.IsEmpty()) common_ = {};
    has_span_ = true;
    united_.Union(span);
    bands_.Union(rules.extent);
  }

  // Whether the rules reach up to the gap.
  bool ReachGap() const {
    // The shortest and the longest rule must end close together on the side of the gap, and the
    // block must end there too. The distance is half a unit but at least 5: 6 for a unit of 12, 5
    // for a unit of 8.
    const Align edge = is_before_ ? Align::Ends : Align::Starts;
    const float near = std::max(0.5f * unit_, 5.0f);
    return RangesWithinDistance(united_, common_, near, edge) &&
           RangesWithinDistance(block_.extent, united_, near, edge);
  }

  MatchCount WrittenOn() const {
    return GetMatchingSegmentRatio(region_, gap_.Spaces(), IsPairJoinedByKnownGap);
  }

  bool IsUnderlineBeforeGap() const {
    constexpr int kMaxLinesForOneRule = 4;  // else one rule would close a gutter beside a whole page
    if (blank_.Length() > 0.75f * unit_ || !ReachGap()) return false;
    // Either most lines were written across the gap or none was. A share between them refuses.
    // With none, two low rules can answer for eight lines, but not for nine.
    const MatchCount written_on = WrittenOn();
    return written_on.Share() >= 0.75f ||
           (written_on.matched == 0 && all_are_low_ && written_on.total <= kMaxLinesForOneRule * rule_count_);
  }

  bool IsUnderlineAfterGap() const {
    if (!ReachGap()) return false;
    const ColumnBlock &a = gap_.Before(), &b = gap_.After();
    const float written_on = WrittenOn().Share(), blank = blank_.Length();
    if (blank > 0.75f * unit_ && written_on < 0.75f && !gap_.Spaces().empty()) return false;
    // Without a narrow blank as proof, one of the blocks must lie wholly near the rules' own rows.
    if (!blank_.IsValid() || blank > 2.5f * unit_) {
      const CJXQDFLR_FloatRange reach =
          bands_.HasLength() ? bands_.Inflated(1.5f * unit_, 1.5f * unit_) : bands_;
      if (!reach.Contains(a.cross_extent) && !reach.Contains(b.cross_extent)) return false;
    }
    // A rule under nearly the whole block settles it, without a look at the rows.
    if (united_.Contains(b.extent.Deflate(0.5f * unit_, 0.5f * unit_))) return true;
    if (written_on < kEpsilon &&
        !AreRowsBaselineAlignedAcrossGap(region_, gap_.RowsAcross(), gap_.WithBlocks())) {
      return false;
    }
    return !region_.CutsSingleLines() || a.text_profile.IsEmpty() || b.text_profile.IsEmpty() ||
           RangeListsCorrespond(b.text_profile, a.text_profile, Counts::kMayDiffer, 0.55f,
                                Unmatched::kAllowed);
  }

  // The rules may part the rows of a table.
  bool IsNotUnderlineRuledTable() const {
    // Only rows that read on across the gap can be those of a table, so fewer joined lines need no
    // check.
    if (WrittenOn().Share() < 0.75f) return true;
    const CJXQDFLR_FloatRange rows = gap_.RowsAcross();
    CJXQDFLR_RangeList rules;
    for (const RuleBand& band : Rules()) {
      if ((band.kind == Kind::kOfText || band.kind == Kind::kPlain) && rows.Contains(band.extent) &&
          band.profile.ContainsRange(common_)) {
        rules.InsertRange(band.extent);
      }
    }
    // One stretch between two rules that reads as rows of three or more columns is enough to keep
    // the gap open.
    return std::ranges::none_of(Gaps(rules), [&](const RangeGap& between) {
      const TableRows table =
          ReadTableRows(region_, CollectLinesOverlappingSpan(region_, between.range), united_);
      return table.share > 0.66f && table.columns.Count() >= 3;
    });
  }

  const Gap& gap_;
  const ColumnContext& region_;
  const ColumnBlock& block_;
  const bool is_before_;
  const float unit_;

  int rule_count_ = 0;
  // Of the rules that belong to a line which goes on at the gap
  bool has_span_ = false;
  CJXQDFLR_FloatRange common_, united_;  // along them
  CJXQDFLR_FloatRange bands_;            // across them

  CJXQDFLR_FloatRange blank_;  // the narrowest that the lines have at the gap, beside their rules
  bool all_are_low_ = true;    // in their lines
};

}  // namespace

void CJXQDFLR_UnderlineGapFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  if (run.Blocks().empty() || run.Blocks().front().axis != Axis::X ||
      GetContextBlockList(region, Axis::Y).empty() ||
      FollowsParentColumns(region, run.Ranges(), run.Blocks(), /*loose=*/false)) {
    return;
  }
  run.CloseIf([](const Gap& gap) {
    // Each side gets a fresh object, as the spans and counts of one must not mix with those of the
    // other.
    return UnderlinedGap(gap, /*before=*/true)() || UnderlinedGap(gap, /*before=*/false)();
  });
}

}  // namespace layout::ColumnSplit

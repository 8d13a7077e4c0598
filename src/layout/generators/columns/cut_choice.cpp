/*
 * Decides between two proposed cuts on one axis, and recognises gaps that are no column boundary.
 * IsBetterCut sends cuts along X to ChooseSplitResultSimple and others to ChooseSplitResult; both
 * compare the places held by CutPlace, containment first, then kind and position. SplitResultTest
 * breaks ties along X and keeps its answer in the result. The three Parts functions look at the
 * text around a finished winner instead, and the caller drops an X cut when one of them returns
 * true.
 */
#include "layout/generators/columns/cut_choice.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_merge.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"

namespace layout {

using namespace ColumnSplit;

namespace {

// The place of a cut: where it is made, and how far that reaches.
struct CutPlace {
  CutPlace(const ColumnContext& context, const ColumnSplitResult& result, Axis axis)
      : region(Along(GetSplitRegionRect(context, result), axis)),
        bounds(Along(GetSplitBoundsRect(context, result), axis)) {}

  CJXQDFLR_FloatRange region, bounds;
};

// ---- Columns

// A rule with a column on each side, right beside the gap of the other cut.
bool IsRuleBetweenColumns(const ColumnContext& context, const ColumnSplitResult& at_rule,
                          const CutPlace& place) {
  const auto is_apart = [&](const ElementList& column) {
    return RangesApart(BoxOf(context, column).Horizontal(), place.bounds);
  };
  return at_rule.groups.size() == 3 && is_apart(at_rule.groups.front()) && is_apart(at_rule.groups.back());
}

// True means the candidate replaces the winner. The place that contains the other wins; if each
// contains the other, the first test keeps the winner.
bool ChooseSplitResultSimple(const ColumnContext& context, const ColumnSplitResult& candidate,
                             const ColumnSplitResult& winner) {
  const CutPlace mine(context, candidate, Axis::X), theirs(context, winner, Axis::X);
  if (theirs.region.Contains(mine.region)) return false;
  if (mine.region.Contains(theirs.region)) return true;

  const bool is_rule = candidate.kind == SplitKind::kArtifact;
  // The other cut must be a gap, so two rules fall through to the tests below. Returning is_rule
  // lets the rule win from either side.
  if (is_rule || winner.kind == SplitKind::kArtifact) {
    const ColumnSplitResult& at_rule = is_rule ? candidate : winner;
    if ((is_rule ? winner : candidate).kind == SplitKind::kGap && RangesTouch(mine.region, theirs.region) &&
        IsRuleBetweenColumns(context, at_rule, is_rule ? mine : theirs)) {
      return is_rule;
    }
  }
  // Decides only when exactly one of the two passes. A gap never passes, so it loses here to a
  // figure or rule that does.
  if (const bool fits = SplitResultTest(context, candidate); fits != SplitResultTest(context, winner))
    return fits;
  // Here the cut that begins further left wins, except that a gap clear of the winner is taken
  // wherever it lies: a gap at 300 to 310 replaces a figure at 100 to 110, while a figure at 300
  // would not.
  if (mine.region.Intersects(theirs.region) || candidate.kind != SplitKind::kGap) {
    return theirs.region.lo > mine.region.lo;
  }
  return true;
}

// ---- Bands

// The bands over a stretch of the region as one, after a first look at its gaps.
ColumnBlock MergeBands(const ColumnContext& context, const CJXQDFLR_FloatRange& stretch) {
  ColumnBlock all;
  for (const ColumnBlock& band : CollectBlocksOverlapping(context, stretch, Axis::Y)) {
    const ColumnBlock& divided = Divided(context, band);
    MergeColumnBlockInto(context, all, divided);
  }
  // Without sub-blocks there is no pair of columns whose gap could be filtered.
  if (!all.sub_blocks.empty()) {
    RunGapFilters(context, all.profile, all.sub_blocks, all.font_size, FirstOrderChain::kReduced);
  }
  return all;
}

// Whether what the later cut would leave above itself has columns. Then that cut goes first, or the earlier
// one would divide them.
bool LeavesColumnsAbove(const ColumnContext& context, const ColumnSplitResult& later,
                        const CutPlace& later_place, const CutPlace& earlier_place) {
  const CJXQDFLR_Rect above = BoxOf(context, later.groups.front());
  // If the upper group reaches into the cut's own bounds, it does not lie clear above the cut, and
  // its columns prove nothing.
  if (above.Intersects(GetSplitBoundsRect(context, later))) return false;
  const ColumnBlock band = MergeBands(context, above.Vertical());
  // A figure or rule may have gaps running through its own height. Then a gap above it counts only
  // if the columns on both sides extend past the earlier cut, which would really divide them.
  const bool has_columns_itself =
      later.kind != SplitKind::kGap &&
      !MergedBlocksGaps(context, CollectBlocksOverlapping(context, later_place.bounds, Axis::Y)).IsEmpty();

  return std::ranges::any_of(Gaps(band.profile), [&](const RangeGap& gap) {
    const ColumnBlock &a = band.sub_blocks[gap.index], &b = band.sub_blocks[gap.index + 1];
    const float limit = GetBlockPairGapLimit(context, a, b, gap.range, context.box.Width(),
                                             GapTolerance::kWide, GetContextMinUnit(context));
    // A limit near zero rejects the gap instead of letting every width pass. With a limit of 12, a
    // gap of 15 counts and one of 10 does not.
    return limit >= kEpsilon && limit < gap.Width() &&
           (!has_columns_itself ||
            (a.cross_extent.Contains(earlier_place.bounds) && b.cross_extent.Contains(earlier_place.bounds)));
  });
}

bool ChooseSplitResult(const ColumnContext& context, const ColumnSplitResult& candidate,
                       const ColumnSplitResult& winner) {
  const CutPlace mine(context, candidate, Axis::Y), theirs(context, winner, Axis::Y);
  if (theirs.bounds.Contains(mine.bounds)) return false;
  if (mine.bounds.Contains(theirs.bounds)) return true;

  // Y grows upwards, so the greater upper end is the higher cut.
  const bool is_above = mine.bounds.hi > theirs.bounds.hi;
  if (RangesOverlap(mine.bounds, theirs.bounds)) {
    // For partly overlapping places, a rule holds its ground unless the other cut's bounds cover
    // the rule's whole region. The winner is asked first, so it stays when both are rules and
    // neither covers the other.
    if (winner.kind == SplitKind::kArtifact && !mine.bounds.Contains(theirs.region)) return false;
    if (candidate.kind == SplitKind::kArtifact && !theirs.bounds.Contains(mine.region)) return true;
    if (is_above) return true;
  }
  // The lower cut is always passed as the later one. With the winner at 300 and the candidate at
  // 500, the candidate is taken unless the winner would leave columns above itself.
  return is_above ? !LeavesColumnsAbove(context, winner, theirs, mine)
                  : LeavesColumnsAbove(context, candidate, mine, theirs);
}

bool HasDigit(const CJXQ_WideString& text) { return std::ranges::any_of(text, IsDigitOfAnyWidth); }

int CountLetters(const CJXQ_WideString& text) {
  return static_cast<int>(std::ranges::count_if(
      text, [](char16_t c) { return base::MajorOf(GetCharClass(c)) == base::MajorClass::Letter; }));
}

// "$60", "12.05.2021" or "943.00 EUR"
bool IsValue(const CJXQ_WideString& text) {
  // "943.00 EUR" passes with 10 characters, 3 letters and a digit; "March 5" fails on its 5
  // letters.
  constexpr int kLongest = 14, kMostLetters = 4;
  return text.GetLength() <= kLongest && CountLetters(text) <= kMostLetters && HasDigit(text);
}

struct LabelledValue {
  CJXQ_WideString label;  // the phrase before the value
  CJXQ_WideString value;
  float label_end = 0;
  int numbers = 0;  // more than one in a table with more columns
};

LabelledValue ReadLabelledValue(const ColumnTextLine& line, float place) {
  constexpr float kPhraseGap = 1.5f;  // in type sizes
  LabelledValue read;
  for (const LineItem& item : line.items) {
    if (item.extent.hi <= place) {
      // Only the phrase nearest the value is kept. At type size 10, an item that starts more than
      // 15 after the previous one drops what was read so far. For the first item the label is
      // still empty, so the starting label_end of 0 does no harm.
      if (item.extent.lo - read.label_end > kPhraseGap * line.font_size) read.label.clear();
      read.label += item.text;
      read.label_end = item.extent.hi;
    } else {
      read.value += item.text;
      // Counts items with a digit, not numbers: "12 500" held as two items counts as two.
      read.numbers += HasDigit(item.text);
    }
  }
  return read;
}

}  // namespace

bool PartsLabelsFromValues(const ColumnContext& context, const ColumnSplitResult& cut) {
  constexpr float kFull = 4;  // type sizes that a full line may lack
  const CJXQDFLR_FloatRange place = GetSplitRegionRect(context, cut).Horizontal();
  if (cut.kind != SplitKind::kGap || cut.groups.size() != 2 || !place.IsValid()) return false;
  const float full_line = BoxOf(context, cut.groups.front()).right - kFull * GetContextMinUnit(context);
  int values = 0, others = 0;
  // A full line that goes on below its value is the text of a cell.
  const ColumnTextLine* full = nullptr;
  for (const ColumnTextLine& line : context.lines) {
    const LabelledValue read = ReadLabelledValue(line, place.Center());
    if (read.value.IsEmpty()) {
      // The full line stays remembered until the next line with a value, so a line in another type
      // size between them does not end the check.
      if (full && std::fabs(full->font_size - line.font_size) < kSameFontSize) return false;
      ++others;
      continue;
    }
    // At least half of the label must be letters: "Room 12" passes with 4 of 7. The minimum of 1
    // makes an empty label fail.
    const bool is_label = 2 * CountLetters(read.label) >= std::max(read.label.GetLength(), 1);
    if (!is_label || read.numbers != 1 || !IsValue(read.value)) return false;
    full = read.label_end > full_line ? &line : nullptr;
    ++values;
  }
  return values >= 2 && others > 0;  // a value in each row makes a table
}

bool PartsJustifiedText(const ColumnContext& context, const ColumnSplitResult& cut) {
  constexpr float kSameEdge = 0.2f;  // in type sizes
  const CJXQDFLR_FloatRange place = GetSplitRegionRect(context, cut).Horizontal();
  if (cut.kind != SplitKind::kGap || !place.IsValid() || context.lines.size() < 3 ||
      !context.region.Is(StructureType::kTableCell))
    return false;
  // The lowest line, which may end short in justified text. The size check above ensures that
  // there is one.
  const auto last =
      std::ranges::min_element(context.lines, {}, [](const ColumnTextLine& line) { return line.extent.lo; });
  const auto is_justified = [&](const ColumnTextLine& line) {
    const CJXQDFLR_FloatRange& words = line.cross_extent;
    const float near = kSameEdge * line.font_size;
    return FloatNearlyEqual(words.lo, context.box.left, near) &&
           (&line == &*last ? words.hi < place.Center()
                            : FloatNearlyEqual(words.hi, context.box.right, near)) &&
           std::ranges::none_of(line.items, [](const LineItem& item) { return HasDigit(item.text); });
  };
  return std::ranges::all_of(context.lines, is_justified);
}

bool PartsStrokesFromText(const ColumnSplitResult& cut) {
  const auto is_stroke = [](char16_t c) {
    // Blanks count as strokes, so the indents between them do not make a group look like text.
    return base::InRange(c, 0x2500, 0x257F) || IsOneOf(c, U"|`+- \u00A0");
  };
  return cut.kind == SplitKind::kGap &&
         std::ranges::all_of(cut.groups.front(), [&](const CJXQDFLR_ContentElement* element) {
           return element->IsText() && std::ranges::all_of(element->GetText(), is_stroke);
         });
}

bool IsBetterCut(const ColumnContext& context, const ColumnSplitResult& candidate,
                 const ColumnSplitResult& winner, Axis axis) {
  return axis == Axis::X ? ChooseSplitResultSimple(context, candidate, winner)
                         : ChooseSplitResult(context, candidate, winner);
}

bool SplitResultTest(const ColumnContext& context, const ColumnSplitResult& result) {
  // Computed once for each result, so its place must not change after the first call.
  return result.is_supported.Get([&] {
    const CJXQDFLR_FloatRange place = GetSplitRegionRect(context, result).Horizontal();
    if ((result.kind != SplitKind::kFigure && result.kind != SplitKind::kArtifact) || !place.HasLength())
      return false;

    CJXQDFLR_RangeList columns, graphics;
    for (const ColumnBlock& column : GapContextStrips(context, Axis::X).Over(place)) {
      columns.InsertRange(column.extent);
      graphics.AddAll(UniteRangeLists(column.graphic_profile, column.line_profile));
    }
    // With a unit of 10, the column may stick out of the place by 3.5 on each side, and the
    // graphics may stop 3.5 short of the top and bottom of the box.
    const float margin = 0.35f * GetContextMinUnit(context);
    return columns.Count() == 1 && graphics.Count() == 1 &&
           place.Inflated(margin, margin).Contains(columns.Extent()) &&
           graphics.Extent().Inflated(margin, margin).Contains(context.box.Vertical());
  });
}

}  // namespace layout

// Spaces that part two texts on one line: cells of a row, a label and its value, two columns that share a
// baseline.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/spaces/space_parses.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// ---- By what lies behind and around the text

// Both texts stand on graphics that leave the space free, and these are as high as the line: shaded cells.
bool IsGraphicSeparatedGap(const ColumnContext& context, const LineGapPair& space) {
  // Two checks follow, across the line and up it. The block's graphic profile has to hold both
  // items whole and stay away from the space; the heights of those same graphics then have to take
  // in the line.
  const ColumnTextLine& line = *space.line;
  const ColumnBlock* block = FindSingleBlockOverlapping(context, line.extent, Axis::Y);
  if (!block) return false;
  const CJXQDFLR_RangeList& graphics = block->graphic_profile;
  const CJXQDFLR_FloatRange left = space.Left().extent, right = space.Right().extent;
  if (!graphics.ContainsRange(left) || !graphics.ContainsRange(right) ||
      RangeNearList(space.Range(), graphics, 0.2f * line.font_size)) {
    return false;
  }
  // The graphic profile tells nothing about height, so a thin rule under both texts would pass the
  // check above. Collecting the vertical ranges sorts it out: for a line at 50 to 60, a shade at
  // 44 to 64 holds the line, while a rule at 48 to 49 does not even meet it. Graphics that just
  // touch are left out.
  CJXQDFLR_RangeList heights;
  for (const CJXQDFLR_ContentElement* element : block->graphic_elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (RangesOverlap(box.Horizontal(), left.United(right), Touching::DoesNotCount) &&
        RangesOverlap(box.Vertical(), line.extent, Touching::DoesNotCount)) {
      heights.InsertRange(box.Vertical());
    }
  }
  return heights.ContainsRange(line.extent);
}

// A broken rule leaves the space free, and the texts stand above or below its pieces.
bool IsRuleRecordSeparatedGap(const ColumnContext& context, const LineGapPair& space) {
  using Kind = RuleBand::Kind;
  const ColumnTextLine& line = *space.line;
  const float unit = GetContextMinUnit(context);
  // The slack of 0.35 units lets the text stick out a little past the pieces of the rule.
  const auto covers_line = [&](const RuleBand& band) {
    return RangeListCoversAll(band.profile, line.profile, 0.35f * unit);
  };
  // The band grows at one end, by the second argument, so a rule under the line can reach up to it
  // while one over the line gains nothing. A line that just touches the grown band counts.
  const auto lies_above = [&](const RuleBand& band) {
    const float reach = GetLocalGapAllowance(context, band, unit);
    return RangesOverlap(band.element_extent.Inflated(0, reach), line.extent, Touching::Counts);
  };

  // Set by the lite edition alone. There a nearby band that neither covers nor matches the line
  // refuses the space at once, so a yes has to wait until the last band has been seen. The full
  // edition returns at the first band that confirms.
  bool is_found = false;
  for (const RuleBand& band : GetContextBlockList(context, Axis::Y)) {
    if (band.kind != Kind::kPlain && band.kind != Kind::kFrameOpen && band.kind != Kind::kOfText) continue;
    if (context.edition() == Edition::Lite) {
      if (!lies_above(band)) continue;
      if (!covers_line(band) && !DoesLineMatchProfile(line, band)) return false;
      is_found = true;
      continue;
    }
    // In the full edition a band that comes near the space proves nothing either way, so the
    // search goes on with the next band instead of ending.
    if (RangeNearList(space.Range(), band.profile, 0.1f * unit)) continue;
    // Two pairs of conditions can confirm the space, and they are not interchangeable: the band's
    // own reach goes with covering the line, the one-sided reach of lies_above with matching the
    // line's profile.
    if (RangesOverlap(ReachOfRuleBand(context, band, unit), line.extent, Touching::Counts) &&
        covers_line(band)) {
      return true;
    }
    if (lies_above(band) && DoesLineMatchProfile(line, band)) return true;
  }
  return is_found;
}

// Whether framed or shaded columns of a block above or below take in the line, with its wide spaces between
// them.
bool FallsIntoColumnsOf(const ColumnContext& context, const LineGapPair& space,
                        const ColumnBlock& neighbour) {
  const float unit = GetContextMinUnit(context);
  const float tolerance = 0.35f * unit;
  const ColumnTextLine& line = *space.line;
  if (neighbour.graphic_profile.IsEmpty() || IsBelowOneAndQuarterOf(unit, neighbour.extent.Length()))
    return false;

  // A copy, because lines and phrases may be added to it below and the neighbour must keep its own
  // profile.
  CJXQDFLR_RangeList columns = neighbour.graphic_profile;
  if (IsTextInsideGraphicFrames(context, neighbour)) columns.AddAll(neighbour.line_profile);
  // If some of the neighbour's text lies outside these ranges, its graphics are not the columns of
  // that text and say nothing about this line.
  if (!RangeListCoversAll(columns, neighbour.text_profile, tolerance)) return false;
  // A line that sticks out can still belong to the columns if there are at least two and its
  // phrases match them one to one. The phrases then widen the columns, so the gaps below are
  // measured against both.
  if (!RangeListCoversAll(columns, line.profile, tolerance)) {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context, line);
    if (columns.Count() < 2 ||
        !RangeListsCorrespond(columns, phrases, Counts::kMustBeEqual, 0.85f, Unmatched::kRefused)) {
      return false;
    }
    columns.AddAll(phrases);
  }

  // Gaps narrower than this are taken for blanks inside a column and may lie anywhere. With
  // columns 20 apart and a space of 15 the limit is 15: a blank of 5 is ignored, but one of 18
  // over a column refuses the line. The limit never exceeds the space's own width, and kEpsilon
  // absorbs rounding, so the space in question is tested too.
  const float narrowest = std::min(columns.ExtremeGap(Extreme::kSmallest), space.Range().Length());
  return std::ranges::none_of(Gaps(line.item_ranges), [&](const RangeGap& gap) {
    return gap.Width() + kEpsilon > narrowest && RangeNearList(gap.range, columns, tolerance);
  });
}

// Applies to a line that is alone in its block, since a block of several lines shows its own
// columns. Lines are compared by address. One neighbour that takes in the line is enough, and the
// one after it is asked first.
bool IsGapUnderNeighbourColumns(const ColumnContext& context, const LineGapPair& space) {
  const CJXQDFLR_FloatRange& extent = space.line->extent;
  const ColumnBlock* block = FindSingleBlockOverlapping(context, extent, Axis::Y);
  if (!block || FindSingleLineOverlappingSpan(context, block->extent) != space.line) return false;
  for (const Neighbour side : {Neighbour::kAfter, Neighbour::kBefore}) {
    const ColumnBlock* neighbour = FindAdjacentBlock(context, extent, Axis::Y, side);
    if (neighbour && FallsIntoColumnsOf(context, space, *neighbour)) return true;
  }
  return false;
}

// ---- By the text on both sides

class TextDelimiter {
 public:
  TextDelimiter(const ColumnContext& context, const LineGapPair& space)
      : context_(context),
        space_(space),
        line_(*space.line),
        left_(space.Left()),
        right_(space.Right()),
        gap_(space.Range()),
        unit_(GetContextMinUnit(context)),
        is_full_(context.edition() == Edition::Full) {}

  // A minimum width comes first, then any one sign of a break is enough. At font size 10 and
  // character width 6 the full edition asks for max(4.5, 3.9) = 4.5 and the lite one for max(10,
  // 7.2) = 10, so a space of 8 is looked at in the full edition alone.
  bool PartsTexts() {
    const float narrowest = is_full_ ? std::max(0.45f * line_.font_size, 0.65f * line_.char_width)
                                     : std::max(line_.font_size, 1.2f * line_.char_width);
    if (gap_.Length() < narrowest) return false;
    // The last test is kept for a right item whose indices begin before those of the left item
    // end, which means that it does not simply follow the left one in the content.
    return IsFontOrRotationBreak() || IsBreakAlignedInNeighbourLines(Neighbour::kBefore) ||
           IsBreakAlignedInNeighbourLines(Neighbour::kAfter) || IsCaptionWordAfterGap() ||
           (is_full_ && right_.index_range.begin < left_.index_range.end &&
            IsBreakRepeatedInNeighbourLine(right_, Neighbour::kBefore));
  }

 private:
  // Gathers what the item continues with in one direction, starting from the given line. The
  // result is empty if nothing follows, and some callers use just that fact.
  std::optional<LineSegment> Follow(const ColumnTextLine& line, const LineItem& item, Neighbour direction,
                                    std::optional<int> count = {}) {
    return FindLineSegmentSpan(context_, line, item.extent, direction, IndexJoin::kFlow, count);
  }

  // ---- The looks change, and something else confirms it

  bool IsFontOrRotationBreak() {
    // A font change is required but never enough alone. The question goes through TestInlineGap,
    // so its answer is kept with the line while the question about parting is still open.
    if (!TestInlineGap(context_, space_, SpaceKind::kFontChange)) return false;
    // With the pair not joined in the flow, it is enough that one item continues away from the
    // space: the left one backwards or the right one forwards.
    if (!IsPairJoinedInFlow(context_, space_) &&
        (Follow(line_, left_, Neighbour::kBefore, 2) || Follow(line_, right_, Neighbour::kAfter, 2))) {
      return true;
    }
    if (TestInlineGap(context_, space_, SpaceKind::kTurnedText) || IsMultiRowItemBreak()) return true;
    if (!is_full_) return false;
    // The last two alternatives mirror each other: one item goes on in the line before, while the
    // other stands under a graphic of the block there.
    return IsNarrowTurnedColumn(left_) || IsNarrowTurnedColumn(right_) ||
           (IsBreakRepeatedInNeighbourLine(left_, Neighbour::kBefore) &&
            IsBreakUnderNeighbourBlockColumns(right_, Neighbour::kBefore)) ||
           (IsBreakRepeatedInNeighbourLine(right_, Neighbour::kBefore) &&
            IsBreakUnderNeighbourBlockColumns(left_, Neighbour::kBefore));
  }

  // At font size 10 an item 15 wide or wider is refused before any block is looked up.
  bool IsNarrowTurnedColumn(const LineItem& item) {
    if (item.extent.Length() >= 1.5f * line_.font_size) return false;
    const ColumnBlock* column = FindSingleBlockOverlapping(context_, item.extent, Axis::X);
    return column && IsDiffWMBlock(context_, *column);
  }

  // A large text beside several small lines:
  //
  //   TOTAL   net of tax
  //           and shipping
  bool IsMultiRowItemBreak() {
    // On equal sizes the left item counts as the large one, so the right one is followed.
    const bool left_is_large = left_.last_font_size >= right_.last_font_size;
    const LineItem& small = left_is_large ? right_ : left_;
    const float tolerance = 0.2f * line_.font_size;

    // Grows over all that the small item continues with in both directions. The space then has to
    // be free over this whole height, not just beside the line itself.
    CJXQDFLR_FloatRange band;
    for (const Neighbour direction : {Neighbour::kBefore, Neighbour::kAfter}) {
      if (const auto found = Follow(line_, small, direction)) band.Union(found->extent);
    }
    const CJXQDFLR_RangeList text = GetLineProfilesInSpan(context_, band);
    if (RangeNearList(gap_, text, tolerance)) return false;

    const CJXQDFLR_RangeList left_rows = ItemRowsInRange(context_, band, left_.extent);
    const CJXQDFLR_RangeList right_rows = ItemRowsInRange(context_, band, right_.extent);
    if (left_rows.Count() < 2 && right_rows.Count() < 2) return false;
    // Items with separate index ranges can be told apart by their rows alone. Several rows on both
    // sides settle it. So does a single left row if the right side has a row before those it
    // meets, or a single right row if the left side has one after. In the drawing, "and shipping"
    // comes before the row that meets TOTAL, because rows count upwards from the lowest.
    if (!DoIndexRangesMeet(left_.index_range, right_.index_range)) {
      if (left_rows.Count() >= 2 && right_rows.Count() >= 2) return true;
      if (left_rows.Count() == 1 && IndicesOver(right_rows, left_.profile.Extent()).begin > 0) return true;
      const int last = IndicesOver(left_rows, right_.profile.Extent()).end - 1;
      if (right_rows.Count() == 1 && last >= 0 && last < left_rows.Count() - 1) return true;
    }
    // Otherwise the large item must be a single row, and the small rows must line up at the edge
    // that faces the space: their starts if they stand on the right, their ends if on the left.
    // Two of three aligned rows pass with 0.667, two of four do not.
    if ((left_is_large ? left_rows : right_rows).Count() != 1) return false;
    const CJXQDFLR_FloatRange piece = RangeListSpanOverlapping(text, small.extent);
    const Align edge = left_is_large ? Align::Starts : Align::Ends;
    const MatchCount aligned = LineEdgeAlignRatio(context_, piece, band, edge, tolerance);
    return (aligned.matched > 1 && aligned.Share() > 0.66f) ||
           AreLineEdgesAligned(context_, piece, band, ClipToPhraseSegments);
  }

  // The item goes on in the next line, and clear of the space.
  bool IsBreakRepeatedInNeighbourLine(const LineItem& item, Neighbour side) {
    const ColumnTextLine* neighbour = NeighbourLine(context_, line_, side);
    const auto found = neighbour ? Follow(*neighbour, item, side) : std::nullopt;
    // A continuation that runs across the space would show text going through it, and one that
    // does not overlap the item sideways is no repeat of it.
    if (!found || found->cross_extent.Contains(gap_) ||
        !RangesOverlap(found->cross_extent, item.extent, Touching::DoesNotCount)) {
      return false;
    }
    return ApplyToLinesInSpan(context_, line_.extent.United(neighbour->extent),
                              found->cross_extent.United(item.extent))
        .IsValid();
  }

  // A picture or frame above the item ends at the space, and is no part of a row.
  bool IsBreakUnderNeighbourBlockColumns(const LineItem& item, Neighbour side) {
    const ColumnTextLine* neighbour = NeighbourLine(context_, line_, side);
    const ColumnBlock* block =
        neighbour ? FindSingleBlockOverlapping(context_, neighbour->extent, Axis::Y) : nullptr;
    if (!block) return false;
    const CJXQDFLR_RangeList graphics = RangesMeeting(GraphicsAndRulesOf(*block), item.extent);
    const CJXQDFLR_FloatRange extent = graphics.Extent();
    // With a unit of 10, the pieces may be up to 2 apart, have to span at least 12.5 together, and
    // let the item stick out by 6.5 on each side. Written as a negated comparison, the width test
    // also refuses a length that is not a number.
    if (graphics.ExtremeGap(Extreme::kLargest) > 0.2f * unit_ || !(extent.Length() >= 1.25f * unit_) ||
        !extent.Inflated(0.65f * unit_, 0.65f * unit_).Contains(item.extent)) {
      return false;
    }
    // The index names a gap in the block's profile, so ranges exist at gap and gap + 1. The
    // graphic has to belong to one of these two, and rows that share baselines across the gap
    // refuse it.
    const int gap = RangeListFindOverlappingGap(block->profile, gap_, /*first=*/true);
    if (gap < 0) return false;
    const bool is_beside = RangesOverlap(block->profile.At(gap), extent, Touching::DoesNotCount) ||
                           RangesOverlap(block->profile.At(gap + 1), extent, Touching::DoesNotCount);
    return is_beside && !AreRowsBaselineAlignedAcrossGap(context_, block->extent, block->profile.GapAt(gap));
  }

  // ---- The lines around break there too

  bool IsBreakAlignedInNeighbourLines(Neighbour side) {
    const ColumnTextLine* const neighbour = NeighbourLine(context_, line_, side);
    if (!neighbour) return false;
    const CJXQDFLR_FloatRange between = FloatRangeGapBetween(neighbour->extent, line_.extent);
    if (!is_full_ && !IsRGapAlignedRelation(context_, between)) return false;

    // Collects neighbouring lines that reach over the space from both sides. If the nearest is
    // short, the next two reach over and the fourth is short, the full edition stops at once with
    // nothing, while the lite one takes the second and third. Short lines that are passed over
    // still count towards kFarthestLine.
    CJXQDFLR_FloatRange band;
    int visited = 0;
    for (const ColumnTextLine* line = neighbour; line && visited < kFarthestLine;
         line = NeighbourLine(context_, *line, side), ++visited) {
      if (line->cross_extent.Contains(gap_)) {
        band.Union(line->extent);
      } else if (is_full_ || band.IsValid()) {
        break;  // the lite edition passes over short lines at first
      }
    }
    if (band.IsValid() && IsBreakAlignedAcrossBand(band.United(line_.extent))) return true;
    // The second try lets ExtendLineRunToLargeGap choose the lines, for when the walk found none
    // or its band did not confirm the break.
    return IsBreakAlignedAcrossBand(ExtendLineRunToLargeGap(context_, between, side));
  }

  bool IsBreakAlignedAcrossBand(const CJXQDFLR_FloatRange& band) {
    if (!band.IsValid()) return false;
    const CJXQDFLR_RangeList phrases = CollectSpanPhraseSegments(context_, band);
    const CJXQDFLR_RangeList pieces = BuildLineRangesInSpan(context_, band);
    const CJXQDFLR_FloatRange wider = RangeListGapOverlapping(phrases, gap_, Extreme::kLargest);
    if (!wider.IsValid() && !RangeListGapOverlapping(pieces, gap_, Extreme::kLargest).IsValid()) {
      return false;  // other lines have text there
    }
    // The gap between phrases is preferred as the place to look, since it is what the lines of the
    // band leave free together. If phrases close it but the single pieces do not, the space itself
    // serves.
    const CJXQDFLR_FloatRange probe = wider.IsValid() ? wider : gap_;
    const LineGapPairs pairs = CollectLinePairsAcrossGap(context_, probe, band);
    // At least two thirds of the pairs must break near the probe and at most one third may be
    // joined by a known gap. Of three pairs, two near and one joined pass with 0.667 and 0.333; of
    // two pairs, one joined is already too many.
    if (pairs.empty() || PairsNearGapShare(pairs, probe, Tolerance()) < 0.66f ||
        GetMatchingSegmentRatio(context_, pairs, IsPairJoinedByKnownGap).Share() > 0.34f) {
      return false;
    }
    // Narrows the columns to those that the pairs touch. Without it, a third column elsewhere on
    // the lines would fail the test for exactly two.
    CJXQDFLR_FloatRange items;
    for (const LineGapPair& pair : pairs) items.Union(pair.Left().extent.United(pair.Right().extent));
    return IsTwoColumnEdgeMatch(band, RangesMeeting(phrases, items)) ||
           IsTwoColumnEdgeMatch(band, RangesMeeting(pieces, items));
  }

  // Two columns that part at the space, and in which the phrases on both sides begin.
  bool IsTwoColumnEdgeMatch(const CJXQDFLR_FloatRange& band, const CJXQDFLR_RangeList& columns) {
    if (columns.Count() != 2 || !RangesMergeableWithGap(gap_, columns.GapAt(0), line_.font_size, 0.5f)) {
      return false;
    }
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line_);
    // Compares the phrase around the item, not the item, because the item may stand at the end of
    // a longer phrase that begins where the column does.
    const auto begins_with = [&](const LineItem& item, const CJXQDFLR_FloatRange& column) {
      return RangesWithinDistance(RangeListSpanOverlapping(phrases, item.extent), column, Tolerance(),
                                  Align::Starts);
    };
    const bool is_left_aligned = begins_with(left_, columns.At(0));
    const bool is_right_aligned = begins_with(right_, columns.At(1));
    // If just one side begins with its column, that column must also have text of one size to make
    // up for the other side.
    return (is_left_aligned && is_right_aligned) ||
           (is_left_aligned && AreBandFontSizesUniform(band, columns.At(0))) ||
           (is_right_aligned && AreBandFontSizesUniform(band, columns.At(1)));
  }

  bool AreBandFontSizesUniform(const CJXQDFLR_FloatRange& band, const CJXQDFLR_FloatRange& column) {
    ElementList elements;
    for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context_, band)) {
      const ElementList more = ElementsOver(context_, line.elements, column, Axis::X);
      elements.insert(elements.end(), more.begin(), more.end());
    }
    // Filled by AreElementSizesUniform, so that call has to stay ahead of the comparison. Sizes 9
    // and 10 pass the limit of 1, sizes 9 and 10.5 do not.
    SizeRange sizes;
    return AreElementSizesUniform(context_, elements, line_.font_size, &sizes) &&
           sizes.largest - sizes.smallest <= 1;
  }

  // For a character width of 6 and a font size of 10 this is max(2.1, 2) = 2.1.
  float Tolerance() const { return std::max(0.35f * line_.char_width, 0.2f * line_.font_size); }

  // ---- Two captions side by side, each below its picture

  bool IsCaptionWordAfterGap() {
    // In lower case, because they are compared with lowered text. They need only open the phrase,
    // so "Figure2" counts like "Figure 2".
    constexpr std::u16string_view kCaptionWords[] = {u"图", u"figure", u"表"};
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line_);
    // A space inside a phrase has no such gap and is refused; otherwise the phrase at gap + 1 is
    // the one that begins after the space.
    const int gap = IndexOfGapHolding(phrases, gap_);
    if (gap < 0) return false;
    const CJXQ_WideString caption = LowerText(phrases.At(gap + 1));
    const auto opens_caption = [&](std::u16string_view word) {
      return std::u16string_view(caption).starts_with(word);
    };
    if (std::ranges::none_of(kCaptionWords, opens_caption)) return false;

    const ColumnBlock* block = FindSingleBlockOverlapping(context_, line_.extent, Axis::Y);
    if (!block) return false;
    for (const Neighbour side : {Neighbour::kAfter, Neighbour::kBefore}) {
      CJXQDFLR_RangeList pictures = FindCaptionColumnProfile(*block, side);
      if (pictures.IsEmpty()) continue;
      // Joins pictures and phrases, so that the range over the left item spans its whole column
      // and the text read from it starts at the beginning of the caption.
      pictures.AddAll(phrases);
      const CJXQ_WideString other = LowerText(RangeListSpanOverlapping(pictures, left_.extent));
      // Just the first characters are compared, so "Fig. 1" beside "Figure 2" passes. The
      // emptiness test has to come before front().
      if (!other.IsEmpty() && other.front() == caption.front()) return true;
    }
    return false;
  }

  CJXQ_WideString LowerText(const CJXQDFLR_FloatRange& span) const {
    CJXQ_WideString text = CollectLineItemsInSpan(line_, span);
    text.MakeLower();
    return text;
  }

  // What the nearest row of pictures covers, if the space lies between two of them. Empty when there is none.
  CJXQDFLR_RangeList FindCaptionColumnProfile(const ColumnBlock& block, Neighbour side) {
    constexpr int kNearestBlocks = 4;
    const float tolerance = 0.2f * unit_;
    CJXQDFLR_FloatRange passed;
    const ColumnBlock* next = FindBlockBesideBlock(context_, block, side);
    for (int i = 0; i < kNearestBlocks && next; ++i, next = FindBlockBesideBlock(context_, *next, side)) {
      passed.Union(next->extent);
      if (!IsGraphicDominatedBlock(context_, *next)) continue;
      if (RangeNearList(gap_, GraphicsAndRulesOf(*next), tolerance)) return {};
      const CJXQDFLR_RangeList profile = BuildOverlappingBlockProfile(context_, passed, Axis::Y);
      return RangeNearList(gap_, profile, tolerance) ? CJXQDFLR_RangeList{} : profile;
    }
    return {};
  }

  const ColumnContext& context_;
  const LineGapPair space_;
  // The line and its items are held by reference, so the object must not outlive them. It is made
  // and used within one expression.
  const ColumnTextLine& line_;
  const LineItem& left_;
  const LineItem& right_;
  const CJXQDFLR_FloatRange gap_;
  const float unit_;
  const bool is_full_;
};

// What the rows of a table without rules cover together. Every space of every row asks for it.
const CJXQDFLR_RangeList& ColumnsOfTableLines(const ColumnContext& context, const CJXQDFLR_FloatRange& rows) {
  struct Kept {
    CJXQDFLR_FloatRange rows;
    CJXQDFLR_RangeList columns;
  };
  // One result is kept, for the rows asked about last, so spaces of the same table share it.
  // Asking for other rows overwrites it, and with it what an earlier returned reference shows;
  // callers have to finish with one before asking for the next.
  Kept& kept = context.Keep<Kept>();
  if (kept.rows != rows) kept = {rows, BuildOverlappingBlockProfile(context, rows, Axis::Y)};
  return kept.columns;
}

// The line lies in a table without rules, whose columns leave the space free.
bool IsHalfTableDelmGap(const ColumnContext& context, const LineGapPair& space) {
  for (const CJXQDFLR_FloatRange& band : GetTableLineSpans(context)) {
    if (!RangesOverlap(band, space.line->extent, Touching::DoesNotCount)) return false;
    const CJXQDFLR_RangeList& columns = ColumnsOfTableLines(context, band);
    if (!RangeNearList(space.Range(), columns, 0.2f * space.line->font_size)) return true;
  }
  return false;
}

}  // namespace

// Stops at the first sign that holds, and a TextDelimiter is built just when the three tests
// before it have failed. Nothing is remembered here; rules that ask repeatedly go through
// TestInlineGap.
bool IsCompositeDelmGap(const ColumnContext& context, const LineGapPair& space) {
  return IsGraphicSeparatedGap(context, space) || IsRuleRecordSeparatedGap(context, space) ||
         IsGapUnderNeighbourColumns(context, space) || TextDelimiter(context, space).PartsTexts() ||
         IsHalfTableDelmGap(context, space);
}

}  // namespace layout::ColumnSplit

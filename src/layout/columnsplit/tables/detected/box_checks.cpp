/*
 * Decides whether a box is wide enough to be a table, by comparing it with the text and rules that
 * stand at its height. The box is first tested as it is. If that fails, a wider box is built from
 * rules that belong to its text, or from lines that read on beyond it, and goes through the same
 * test. The box itself is not changed: a wider one merely shows that what lies outside belongs to
 * the same content. The rows and phrases for these later tests are gathered once and shared by
 * both.
 */
#include "layout/columnsplit/tables/detected/box_checks.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/tables/row_checks.h"

namespace layout::ColumnSplit {
namespace {

// A box to be tested, with what stands at its height.
struct BoxInRegion {
  // Members are set up in the order of their declaration, not of this list. The rows are collected
  // from the band, so the band has to stay declared before them.
  BoxInRegion(const ColumnContext& context, const CJXQDFLR_Rect& box)
      : context(context),
        unit(GetContextMinUnit(context)),
        box(box),
        band(Along(box, Axis::Y)),
        span(Along(box, Axis::X)),
        rows(CollectLineRecordsInSpan(context, band)) {
    for (const TextTableRow& row : rows) phrases.AddAll(row.phrases);
  }

  // Kept as a reference, so the context must outlive this object.
  const ColumnContext& context;
  const float unit;
  const CJXQDFLR_Rect box;
  const CJXQDFLR_FloatRange band, span;  // across the lines, and along them
  const std::span<const TextTableRow> rows;
  CJXQDFLR_RangeList phrases;  // of all rows
};

// ---- The content at the height of a box

bool HasRuledTableBlock(const ColumnContext& context, const CJXQDFLR_Rect& box) {
  // Needs a single block at this height and refuses otherwise. The block is divided first, so that
  // one piece alone may hold the box and be a ruled table.
  const ColumnBlock* block = FindSingleBlockOverlapping(context, Along(box, Axis::Y), Axis::Y);
  if (!block) return false;
  const ColumnBlock& divided = Divided(context, *block);
  return std::ranges::any_of(divided.sub_blocks, [&](const ColumnBlock& piece) {
    return piece.extent.Contains(Along(box, Axis::X)) && IsRuledTableBlock(context, piece);
  });
}

// Whether the box takes a part out of text that has no gap there.
bool IsUnsplitBlockBand(const ColumnContext& context, const CJXQDFLR_Rect& box, float unit) {
  const CJXQDFLR_FloatRange band = Along(box, Axis::Y);
  const ColumnBlock* block = FindSingleBlockOverlapping(context, band, Axis::Y);
  // A gap of more than 0.2 units, or 2 points for a unit of 10, means that the text is split, and
  // the box may then follow that split.
  if (!block || block->profile.IsEmpty() || IsWithoutText(*block) ||
      block->profile.ExtremeGap(Extreme::kLargest) > 0.2f * unit) {
    return false;
  }
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const CJXQDFLR_FloatRange reach = Along(box, Axis::X).Inflated(1.25f * unit, 1.25f * unit);
  // Three things must hold: there are lines beyond the band, and both the profile of the block and
  // that of its text reach more than 1.25 units past the box. A band that takes in all lines is
  // not judged here.
  return !RangeListSpanOverlapping(lines, band).Contains(lines.Extent()) &&
         !reach.Contains(block->profile.Extent()) && !reach.Contains(block->text_profile.Extent());
}

// How far the lines and the rules over a band reach.
CJXQDFLR_FloatRange ContentOver(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  CJXQDFLR_FloatRange content;
  for (const RuleBand& rules : GetContextBlockList(context, Axis::Y)) {
    if (RangesOverlap(rules.extent, band, Touching::DoesNotCount)) {
      content.Union(GetRefinedProfile(context, rules).Extent());
    }
  }
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, band)) {
    content.Union(line.item_ranges.Extent());
  }
  return content;
}

// Works in two stages. The extent of the blocks can accept the box at once; if it does not, the
// measured lines and rules are compared instead, and this second way can still be vetoed by a
// ruled table block or by text without a gap.
bool HoldsAllContent(const ColumnContext& context, const CJXQDFLR_Rect& box) {
  const float unit = GetContextMinUnit(context);
  const float tolerance = 1.2f * unit;
  const CJXQDFLR_FloatRange span = Along(box, Axis::X);
  // Reaches one point below the box, so that content just under its lower edge counts: a box from
  // 100 to 200 is tested from 99 to 200.
  const CJXQDFLR_FloatRange band{box.bottom - 1, box.top};
  // A box narrower than twice the tolerance, 24 points for a unit of 10, could match content that
  // it hardly shares.
  if (!(span.Length() >= 2 * tolerance)) return false;

  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, band, Axis::Y);
  if (blocks.empty()) return false;
  CJXQDFLR_RangeList covered;
  CJXQDFLR_FloatRange extent;
  for (const ColumnBlock& block : blocks) {
    covered.AddAll(block.profile);
    extent.Union(block.cross_extent);
  }
  const auto is_as_wide = [&](const CJXQDFLR_FloatRange& content) {
    return RangesWithinDistance(content, span, tolerance, Align::StartsAndEnds);
  };
  if (is_as_wide(extent)) return true;
  const CJXQDFLR_FloatRange reach = span.Inflated(tolerance, tolerance);
  // Accepts content that lacks more on one side than the tolerance allows. With a unit of 10, a
  // box at 0 to 100 and blocks at 14 to 100 miss by 14, over the 12 allowed, but share 86 of 100
  // and pass.
  if (reach.Contains(extent) && span.Intersection(extent).Length() > 0.85f * span.United(extent).Length()) {
    return true;
  }

  // Specks beside the text do not count.
  const CJXQDFLR_FloatRange content = ContentOver(context, band);
  const bool fits =
      is_as_wide(content) || (reach.Contains(content) && (GetContextBlockList(context, Axis::Y).empty() ||
                                                          AreBlocksAlignedInBand(context, band, content)));
  if (!fits || HasRuledTableBlock(context, box)) return false;
  // Blocks that meet the box must span everything that is covered; a block wholly beside it means
  // that content was left out.
  return covered.IsEmpty() || (RangeListSpanOverlapping(covered, span).Contains(covered.Extent()) &&
                               !IsUnsplitBlockBand(context, box, unit));
}

// The asked box is united with the new one, so the test cannot pass on a box that leaves part of
// it out.
bool HoldsAllContentWith(const BoxInRegion& asked, const CJXQDFLR_FloatRange& band,
                         const CJXQDFLR_FloatRange& span) {
  return HoldsAllContent(asked.context, CJXQDFLR_Rect::FromRanges(Axis::Y, band, span).United(asked.box));
}

// ---- Boxes that are too narrow

// Whether the rules belong to the text in the box, though they are longer:
//
//   Region          2021       2022
//   -------------   --------   --------
bool IsArtifactBlockOfBox(const BoxInRegion& asked, const TextTableRule& rule) {
  constexpr float kWideBox = 200;  // points
  const CJXQDFLR_RangeList& pieces = rule.profile;
  const CJXQDFLR_FloatRange& extent = rule.profile_extent;
  // Rules that end within the box give no reason to widen it.
  if (asked.span.Contains(extent)) return false;
  // A wide box over one of two pieces may be one of two tables side by side. If the rule is 500
  // long, a box of 230 is refused, being under 275.
  if (pieces.Count() == 2 && asked.span.Length() > kWideBox &&
      asked.span.Length() < 0.55f * extent.Length() && RangesMeeting(pieces, asked.span).Count() == 1) {
    return false;
  }
  // The match must hold both ways: the rule reaches over all phrases, and the phrases over all its
  // pieces.
  const CJXQDFLR_FloatRange text = RangeListSpanOverlapping(asked.phrases, extent);
  if (!text.Contains(asked.phrases.Extent()) ||
      !RangeListSpanOverlapping(pieces, text).Contains(pieces.Extent())) {
    return false;
  }
  if (pieces.Count() <= 1) return true;
  // With two or three pieces, a match to the phrases is not enough; one of them must also be
  // shorter than 6 units.
  if (RangeListsCorrespond(pieces, asked.phrases, Counts::kMustBeEqual, 0.75f, Unmatched::kRefused) &&
      (pieces.Count() >= 4 || pieces.ExtremeLength(Extreme::kSmallest) < 6 * asked.unit)) {
    return true;
  }

  // Lines that read on across the gaps between the rules.
  const CJXQDFLR_FloatRange gaps = RangeListGapEnvelope(pieces);
  // The reach of such lines is added up, so several lines can cover the gaps together.
  CJXQDFLR_FloatRange read_on;
  for (const TextTableRow& row : asked.rows) {
    if (LineHasRObjSucInlineGap(asked.context, *row.line)) read_on.Union(row.line->cross_extent);
    if (read_on.Contains(gaps)) return true;
  }
  return false;
}

// The first rule found to belong to the box decides. If the box widened by it fails, later rules
// are not tried.
bool HoldsAllContentWithRules(const BoxInRegion& asked) {
  for (const TextTableRule& rule : GetContextCommonANAData(asked.context).rules) {
    if (RangesOverlap(rule.extent, asked.band, Touching::DoesNotCount) && IsArtifactBlockOfBox(asked, rule)) {
      return rule.extent.IsValid() && rule.profile_extent.IsValid() &&
             HoldsAllContentWith(asked, rule.extent, rule.profile_extent);
    }
  }
  return false;
}

// The lines were written from one side to the other, so that a column outside the box belongs to those in it.
bool HoldsAllContentWithReadOnText(const BoxInRegion& asked) {
  constexpr float kMost = 0.66f;
  if (asked.rows.empty()) return false;
  CJXQDFLR_FloatRange outlier;
  int outliers = 0;
  // A phrase that does not meet the box is an outlier. One is allowed if it is shorter than 60
  // points or 8 units, whichever is more, so that a whole column of text is not drawn in.
  for (const CJXQDFLR_FloatRange& phrase : asked.phrases) {
    if (phrase.Intersects(asked.span)) continue;
    outlier = phrase;
    ++outliers;
  }
  if (outliers > 1 || outlier.Length() >= std::max(8 * asked.unit, 60.0f)) return false;

  struct Counted {
    int lines = 0, reading_on = 0;
    // The share is cut down to a whole number: of 4 lines, 3 must read on. With no lines the
    // result is false, so the method refuses if no line reaches beyond the box.
    bool AreMost() const { return reading_on > static_cast<int>(kMost * static_cast<float>(lines)); }
  };
  Counted all, in_outlier;
  for (const TextTableRow& row : asked.rows) {
    const CJXQDFLR_FloatRange& extent = row.line->cross_extent;
    if (asked.span.Contains(extent)) continue;
    // A line reads on if its pieces that meet the box already span the whole line, leaving no
    // separate piece outside.
    const bool reads_on =
        RangeListSpanOverlapping(GetLinePieces(asked.context, *row.line), asked.span).Contains(extent);
    ++all.lines;
    all.reading_on += reads_on;
    if (!outlier.Intersects(extent)) continue;
    ++in_outlier.lines;
    in_outlier.reading_on += reads_on;
  }
  // The lines at the outlier must pass by themselves too, or many lines elsewhere could outvote
  // them.
  return all.AreMost() && (outliers == 0 || in_outlier.AreMost()) &&
         HoldsAllContentWith(asked, asked.band, asked.phrases.Extent());
}

}  // namespace

// The plain test comes first because it does not need the rows and phrases that BoxInRegion
// collects.
bool IsBLTBRectAccepted(const ColumnContext& context, const CJXQDFLR_Rect& box) {
  if (HoldsAllContent(context, box)) return true;
  const BoxInRegion asked(context, box);
  return HoldsAllContentWithRules(asked) || HoldsAllContentWithReadOnText(asked);
}

}  // namespace layout::ColumnSplit

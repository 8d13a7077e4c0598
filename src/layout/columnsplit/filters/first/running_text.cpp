// Running text has wide blanks too: between the words of a set line, behind a drop capital, in a few lines of
// which one happens to break below the other.

#include <algorithm>
#include <array>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/content_element.h"
#include "layout/framework/characters/element_scripts.h"

namespace layout::ColumnSplit {
namespace {

bool IsSingleChar(const LineItem& item) { return item.text.GetLength() == 1; }

// The band of lines above or below runs on where the gap is.
bool IsGapClosedByAdjacentRow(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  if (!AreBlocksLineAligned(gap.Before(), gap.After(), 0.75f, {.allow_unmatched = true})) return false;
  const float unit = GetContextMinUnit(region);
  // A break in the neighbouring band counts only if it is wide enough: a quarter of this gap at
  // least, so 10 for a gap of 40, and never less than the wide tolerance.
  const float least = std::max(GetScaledGapTolerance(unit, GapTolerance::kWide), 0.25f * gap.Width());
  const Axis across = Other(gap.Before().axis);
  // One side is enough. If the band on one side is missing or has a break here, the other can
  // still close the gap.
  return std::ranges::any_of(std::array{Neighbour::kAfter, Neighbour::kBefore}, [&](Neighbour side) {
    const ColumnBlock* band = FindAdjacentBlock(region, gap.RowsAcross(), across, side);
    // A thin band without text, such as a rule, says nothing about how the text runs. With a unit
    // of 10 it is passed over when less than 3 high.
    if (!band || (band->extent.Length() < 0.3f * unit && IsWithoutText(*band))) return false;
    const CJXQDFLR_FloatRange between = FloatRangeGapBetween(band->extent, gap.RowsAcross());
    return between.Length() <= GetWideGapThreshold(region) &&
           !TestSpanAgainstBlockProfile(region, across, between, GapSides::kEither, 1.5f,
                                        /*fallback=*/false) &&
           !RangeFitsInGap(band->profile, gap.Range(), least, BeyondEnds::kIsGap);
  });
}

// All lines have a blank there, and read on behind it.
bool AreLinePairsJoinableAcrossGap(const Gap& gap) {
  const LineGapPairs& spaces = gap.Spaces();
  if (spaces.empty()) return false;
  const bool aligned = AreBlocksLineAligned(gap.Before(), gap.After(), 0.7f,
                                            {.allow_unmatched = true, .profile = Profile::kText});
  // Blocks that do not line up get one more chance: a single line with one character before the
  // blank, where the text behind it was not written earlier. A large first letter beside smaller
  // text can be such a case.
  if (!aligned && (spaces.size() > 1 || !IsSingleChar(spaces[0].Left()) ||
                   spaces[0].Right().index_range.begin < spaces[0].Left().last_index)) {
    return false;
  }
  return std::ranges::all_of(spaces, [&](const LineGapPair& pair) {
    const ColumnTextLine& line = *pair.line;
    // The blank may be at most 2.5 characters wide, so 10 for characters of width 4, even if the
    // font size would allow more.
    const float widest = std::min(2.5f * line.char_width, std::max(1.25f * line.font_size, kDefaultFontSize));
    // A negative index means that the item has no place in the order of writing, so the pair is
    // refused before the ranges are compared.
    return pair.Range().Length() <= widest && pair.Left().last_index >= 0 && pair.Right().first_index >= 0 &&
           AreRangesJoinableByGap(gap.Region(), pair.Left().index_range, pair.Right().index_range);
  });
}

bool IsDropCapGap(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  const ColumnBlock &capital = gap.Before(), &text = gap.After();
  // For text of size 10 the capital needs size 16 or more, and at size 16 neither side of its
  // block may exceed 24. A capital that lines up with the text beside it is an ordinary letter.
  // The check for exactly one text element also makes the access to text_elements[0] below valid.
  if (gap.Width() > GetContextMinUnit(region) || capital.font_size < 1.6f * text.font_size ||
      std::max(capital.cross_extent.Length(), capital.extent.Length()) > 1.5f * capital.font_size ||
      capital.text_elements.size() != 1 ||
      AreBlocksLineAligned(capital, text, 0.7f, {.allow_unmatched = true, .profile = Profile::kText})) {
    return false;
  }
  // The pairs are collected anew over the height of the capital alone, because lines further down
  // do not face it. Exactly one line may do so.
  const LineGapPairs spaces = CollectLinePairsAcrossGap(region, gap.Range(), capital.cross_extent);
  if (spaces.size() != 1 || !IsPairJoinedByKnownGap(region, spaces[0])) return false;
  const LineItem &left = spaces[0].Left(), &right = spaces[0].Right();
  return IsSingleChar(left) && !right.profile.IsEmpty() && !right.index_range.Contains(left.index_range) &&
         ElementGroupLooksLikeLabel(capital.elements) &&
         IsSoleElementOfPageObject(region, *capital.text_elements[0]);
}

// ---- Blocks of a few lines that face each other

// Whether text left of the blank was written as one, and that right of it too, the latter first.
bool IsInterleavedReadingSplit(const Gap& gap, const LineGapPair& pair) {
  const ColumnContext& region = gap.Region();
  const LineItem &left = pair.Left(), &right = pair.Right();
  // If the right text starts only after the left one ends, the order of writing is that of
  // reading, and there is nothing to split.
  if (right.index_range.begin >= left.index_range.end) return false;
  const CJXQDFLR_FloatRange rows = GetBlocksSpan(gap.Blocks());
  // Both stretches reach to the outer ends of the whole run of blocks, not just to the two blocks
  // at this gap, so that the other columns count as well.
  const CJXQDFLR_FloatRange before{gap.Blocks().front().extent.lo, left.extent.hi},
      behind{right.extent.lo, gap.Blocks().back().extent.hi};
  if (!before.IsValid() || !behind.IsValid() || CountItemRowsInRange(region, rows, behind) <= 1) return false;
  // With only one row before the blank, the left item's own indexes stand for that side. The side
  // behind must have more than one row, or the function has already returned.
  const CJXQDFLR_IntRange written_before = CountItemRowsInRange(region, rows, before) > 1
                                               ? ApplyToLinesInSpan(region, rows, before)
                                               : left.index_range;
  const CJXQDFLR_IntRange written_behind = ApplyToLinesInSpan(region, rows, behind);
  return written_before.HasLength() && written_behind.HasLength() &&
         !DoIndexRangesMeet(written_before, written_behind);
}

// Boxes of the charts and similar objects in a region, gathered once so that
// HasDetectedObjectInGap need not go through the elements for every line pair.
struct DetectedObjects {
  explicit DetectedObjects(const ColumnContext& region) {
    constexpr PerEdition<ElementKind> kLast{.full = ElementKind::kBibliography,
                                            .lite = ElementKind::kPieChart};
    for (CJXQDFLR_ContentElement* element : region.elements) {
      const ElementKind kind = element->GetKind();
      // This relies on the order in which ElementKind is declared: a kind added between the two
      // ends is taken in here as well. The upper end depends on the edition.
      if (kind >= ElementKind::kAxisChart && kind <= kLast[region.edition()] &&
          kind != ElementKind::kChemFormula) {
        boxes.push_back(BoxOf(region, *element));
      }
    }
  }

  std::vector<CJXQDFLR_Rect> boxes;
};

// A chart or a note lies over the line, and reaches across the gap.
bool HasDetectedObjectInGap(const Gap& gap, const LineGapPair& pair) {
  // The object must cover the full width of the gap. One that merely reaches into it, or only
  // touches the line's height, does not count.
  return std::ranges::any_of(gap.Region().Keep<DetectedObjects>().boxes, [&](const CJXQDFLR_Rect& box) {
    return RangesOverlap(Along(box, Axis::Y), pair.line->extent, Touching::DoesNotCount) &&
           Along(box, Axis::X).Contains(gap.Range());
  });
}

// Two texts side by side, each with straight edges of its own.
bool AreSeparateTexts(const Gap& gap, const LineGapPair& pair) {
  const ColumnContext& region = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  // Both sides need at least two stretches of text, which also makes At(1) valid. If the second
  // stretch of b starts beyond the last of a, at most one stretch of b can face a, and that is too
  // little to call them two texts.
  if (gap.Width() < 1.5f * GetContextMinUnit(region) || IsPairJoinedInFlow(region, pair) ||
      std::min(a.text_profile.Count(), b.text_profile.Count()) < 2 ||
      b.text_profile.At(1).lo > a.text_profile.At(a.text_profile.Count() - 1).hi) {
    return false;
  }
  // Both blocks must have aligned edges. One straight side also occurs in running text beside a
  // label.
  return std::ranges::all_of(std::array{&a, &b}, [&](const ColumnBlock* block) {
    return AreLineEdgesAligned(region, block->extent, block->cross_extent, ClipToPhraseSegments);
  });
}

// Whether the line can be one text, in spite of the blank.
bool DoesLineReadOn(const Gap& gap, const LineGapPair& pair) {
  const ColumnContext& region = gap.Region();
  const ColumnTextLine& line = *pair.line;
  // The blank passes if its own pair is joined, or else if all the ranges of the line are.
  if (!IsPairJoinedByKnownGap(region, pair) && !AreAllJoinedByKnownGaps(region, line.index_set)) return false;
  // A heading is held to its phrases: the blank must lie within one of them, however well the pair
  // joins.
  if (IsOutlineHeaderLine(line) && !GetLinePhraseSegments(region, line).ContainsRange(pair.Range())) {
    return false;
  }
  // With several lines the caller asks this of every one, so they support each other and the tests
  // below are left out.
  if (gap.Spaces().size() > 1) return true;

  // A single line has to give better evidence.
  if (!IsPairJoinedInFlow(region, pair) &&
      std::fabs(pair.Left().last_font_size - pair.Right().first_font_size) > 1 &&
      !AllAdjacentRangesSatisfy(region, line.index_set, [&](const auto& a, const auto& b) {
        return AreRangesJoinedInFlow(region, a, b);
      })) {
    return false;
  }
  // At size 12 a blank below 18 is accepted at once. A wider one must also show no split in the
  // order of writing and no object across it, and outside the full edition the sides must not be
  // separate texts.
  return pair.Range().Length() < 1.5f * line.font_size ||
         (!IsInterleavedReadingSplit(gap, pair) && !HasDetectedObjectInGap(gap, pair) &&
          (region.edition() == Edition::Full || !AreSeparateTexts(gap, pair)));
}

// Whether the gap is as straight as one between columns.
bool IsStraightGutter(const Gap& gap, int facing_rows) {
  const ColumnContext& region = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const LineGapPairs& spaces = gap.Spaces();
  if (b.profile.Count() == facing_rows) {
    // A short note beside a long text makes no gutter. With 3 facing rows, a needs at least 8 rows
    // and more than twice the coverage of b.
    if (0.4f * a.profile.Count() > facing_rows &&
        0.5f * a.profile.CoverageRatio() > b.profile.CoverageRatio()) {
      return false;
    }
    // A single pair that passes either test is enough to deny the gutter.
    if (gap.Share(IsContinuingTextPair) > 0 || gap.Share(IsSemanticSucInlineGapPair) > 0) return false;
  }
  const float unit = GetContextMinUnit(region);
  // The tolerance is half the gap, but between 0.3 and 1 unit. With a unit of 10, gaps of 4, 12
  // and 30 give 3, 6 and 10.
  const float near = std::min(unit, std::max(0.5f * gap.Width(), 0.3f * unit));
  // Three quarters of the pairs must lie close to the gap's edges. With three pairs or fewer that
  // can be chance, so where a has no rows beyond the facing ones and the rows are under 4.5 units
  // high, the line edges must align too.
  return PairsNearGapShare(spaces, gap.Range(), near) >= 0.75f &&
         (spaces.size() > 3 || a.profile.Count() != facing_rows || gap.RowsAcross().Length() >= 4.5f * unit ||
          LineEdgeAlignRatio(region, a.extent, a.cross_extent, Align::Any, near).Share() >= 0.66f);
}

// A label that is level with the middle of two lines beside it, and so with neither.
bool IsLabelBetweenLines(const Gap& gap) {
  constexpr float kLevel = 0.35f;  // in font sizes
  const ColumnBlock &label = gap.Before(), &text = gap.After();
  // With exactly one row, Front() below is that row.
  if (label.text_profile.Count() != 1) return false;
  bool has_above = false, has_below = false;
  for (const CJXQDFLR_ContentElement* element : gap.Region().elements) {
    const CJXQDFLR_Rect box = BoxOf(gap.Region(), *element);
    if (!element->IsText() || !text.extent.Contains(box.Horizontal())) continue;
    const float higher = box.Vertical().Center() - label.text_profile.Front().Center();
    // For a label of size 10, a text whose centre is within 3.5 of the label's is level with it
    // and settles the matter. Texts 6 above and 6 below, and none between, give true.
    if (std::fabs(higher) <= kLevel * label.font_size) return false;
    (higher > 0 ? has_above : has_below) = true;
  }
  return has_above && has_below;
}

}  // namespace

bool CJXQDFLR_ShallowMultLine_FOFilter(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  // This comes before the limit on height, since a drop capital stands beside several lines and
  // would fail it.
  if (IsDropCapGap(gap)) return true;
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const float unit = GetContextMinUnit(region), few_lines = 2.5f * unit;
  // With a unit of 10, blocks that together cover more than 25 in height are refused, unless they
  // share no more than 25, have at most two line pairs and at least one pair is interleaved with
  // its line.
  if (UniteRangeLists(a.profile, b.profile).TotalLength() > few_lines &&
      (IntersectRangeLists(a.profile, b.profile).TotalLength() > few_lines || gap.Spaces().size() > 2 ||
       gap.Share(IsPairInterleavedWithLine) <= 0)) {
    return false;
  }
  if (IsGapClosedByAdjacentRow(gap)) return true;
  // Within a column, a gap of at most one unit is also taken as a blank if the surrounding lines
  // leave no gap of sufficient width at this place.
  if (gap.Width() <= unit && IsInColumnSection(region) &&
      AreBlocksLineAligned(a, b, 0.75f, {.check_sizes = true}) &&
      !RangeFitsInGap(GapContextRangesForAxis(region, Axis::X), gap.Range(),
                      GetBlockPairGapTolerance(region, a, b, GapTolerance::kWide, kDefaultFontSize),
                      BeyondEnds::kIsGap)) {
    return true;
  }
  return AreLinePairsJoinableAcrossGap(gap);
}

bool CJXQDFLR_ShallowLoose_FOFilter(const Gap& gap) {
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const float unit = GetContextMinUnit(gap.Region());
  // Asked first, because such a label belongs to both lines beside it and must not be joined to
  // either.
  if (IsLabelBetweenLines(gap)) return false;
  if (!AreBlocksLineAligned(a, b, 0.55f, {.allow_unmatched = true, .check_sizes = true})) return false;
  const CJXQDFLR_RangeList facing = RangeListKeepOverlapping(a.profile, b.profile);
  // Above 4.5 units of facing height, the blocks pass only with fewer than five facing stretches
  // and without a tall graphic stretch on both sides.
  if (facing.TotalLength() > 4.5f * unit) {
    const CJXQDFLR_RangeList graphics = RangeListKeepOverlapping(a.graphic_profile, b.graphic_profile);
    if (facing.Count() >= 5 || !IsBelowOneAndQuarterOf(unit, graphics.ExtremeLength(Extreme::kLargest))) {
      return false;
    }
  }
  const LineGapPairs& spaces = gap.Spaces();
  // One to four line pairs are accepted. A single pair cannot show whether a gutter is straight,
  // so DoesLineReadOn alone decides there, with its stricter tests for one line.
  return !spaces.empty() && spaces.size() < 5 &&
         (spaces.size() == 1 || !IsStraightGutter(gap, facing.Count())) &&
         std::ranges::all_of(spaces, [&](const LineGapPair& pair) { return DoesLineReadOn(gap, pair); });
}

// The blank is one of many like it in the line.
bool CJXQDFLR_EnglishWord_FOFilter(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const float unit = GetContextMinUnit(region);
  // With a unit of 10, the gap may be 12 wide and the shorter of the two blocks may cover 35. The
  // check for empty spaces is needed because all_of is true for an empty list.
  return gap.Width() <= 1.2f * unit && std::min(a.covered_length, b.covered_length) <= 3.5f * unit &&
         !gap.Spaces().empty() &&
         AreBlocksLineAligned(a, b, 0.7f, {.allow_unmatched = true, .check_sizes = true}) &&
         std::ranges::all_of(gap.Spaces(),
                             [&](const LineGapPair& pair) {
                               return IsRObjSucInlineGapOver(region, *pair.line, pair.Range()) &&
                                      !IsOutlineHeaderLine(*pair.line);
                             }) &&
         gap.Share([](const ColumnContext& region, const LineGapPair& pair) {
           // Only half of the pairs need to look like word spacing, whereas the test above must
           // hold for every pair.
           return IsWordSpacingGap(region, *pair.line, pair.Range());
         }) >= 0.5f;
}

// This closes nothing; it only claims the gaps that part running text.
void KeepGuttersOfText(GapRun& run) {
  for (int i = 0; i < run.Ranges().GapCount(); ++i) {
    if (const Gap gap = run.GapAt(i); gap.PartsRunningText()) run.Claim(gap.Range());
  }
}

}  // namespace layout::ColumnSplit

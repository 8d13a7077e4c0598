// A gap that lines of text cover: they run across it, or break there for reasons of their own, such as a
// blank between two characters, in a number, or in a headline.
//
//   The quick brown fox jumps over the dog      <- runs across
//   and 12 345 others           run after it    <- breaks there by chance
//             ^ the gap
//
// Two long columns whose lines all break there are settled first: nothing covers their gutter. Then any of
// these closes the gap, in this order: figures above or below it that run across, a single line that covers
// it, a large line beside a smaller one, breaks that stand alone among those of the other lines, and graphics
// as high as the band that they stand in. If what stands on the left was all written before what stands on
// the right, only figures and single lines count.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kSamePlace = 0.5f;  // see RangesMergeableWithGap

// The break of a line that holds a place; nothing when it has none there.
std::optional<LineGapPair> BreakAt(const ColumnTextLine& line, const CJXQDFLR_FloatRange& place) {
  const int index = IndexOfGapHolding(line.item_ranges, place);
  if (index < 0) return std::nullopt;
  // The pair keeps a pointer to the line, so the line has to outlive it.
  return LineGapPair{&line, index};
}

// The place is measured along the line, the result up and down: the rows of those items that stand
// in the place.
CJXQDFLR_RangeList RowsInside(const ColumnTextLine& line, const CJXQDFLR_FloatRange& place) {
  CJXQDFLR_RangeList rows;
  CollectLineItemProfilesInSpan(line, place, rows);
  return rows;
}

// ---- Two long regular columns

bool AreLongRegularColumns(const Gap& gap, const LineBreaks& breaks) {
  constexpr int kManyLines = 6;
  // With a unit of 10, each side needs at least 6 rows of text that cover more than 50.
  const float long_column = 5 * GetContextMinUnit(gap.Region());
  const auto is_long = [&](const ColumnBlock& block) {
    return block.text_profile.Count() >= kManyLines && block.covered_length > long_column;
  };
  // The share must exceed 1 - kEpsilon, so one line without a break there is enough to leave the
  // gap to the later checks.
  if (!is_long(gap.Before()) || !is_long(gap.After()) || breaks.Share() + kEpsilon <= 1) return false;
  const float joined = SubBlockSuccessionRatio(gap.Region(), gap.Range(), gap.RowsAcross()).Share();
  // Either nothing was written on from the left to the right, or everything was. A mixture points
  // to chance breaks and is not settled here.
  return joined < kEpsilon || joined > 1 - kEpsilon;
}

// ---- Figures above or below, which run across

bool DoFiguresCoverGap(const Gap& gap, const LineGapPairs& pairs) {
  const ColumnContext& region = gap.Region();
  const float unit = GetContextMinUnit(region);
  const CJXQDFLR_FloatRange rows = gap.RowsAcross();
  // Figures are a reason only at a narrow gap, at most half a unit wide.
  if (gap.Width() > 0.5f * unit) return false;
  std::vector<const ColumnBlock*> figures;
  CJXQDFLR_RangeList figure_rows;
  for (const ColumnBlock& band : CollectBlocksOverlapping(region, rows, Axis::Y)) {
    if (!IsFigureBand(region, band)) continue;
    figures.push_back(&band);
    figure_rows.InsertRange(band.extent);
  }
  if (figures.empty()) return false;

  // The rows are widened by a unit so that a figure at their edge still has a stretch beyond it.
  // Rows 100 to 200 with a unit of 10 and a figure at 140 to 160 give the parts 90 to 140 and 160
  // to 210.
  const CJXQDFLR_RangeList between = RangeListSplitByGaps({rows.Inflated(unit, unit)}, figure_rows);
  for (int i = 0; i < between.Count(); ++i) {
    // Drops parts that lie only in the added margin.
    if (!RangesOverlap(between.At(i), rows, Touching::Counts)) continue;
    LineGapPairs there;
    CJXQDFLR_FloatRange common;
    for (const LineGapPair& pair : pairs) {
      if (!RangesOverlap(pair.line->extent, between.At(i), Touching::DoesNotCount)) continue;
      there.push_back(pair);
      // The full edition joins the breaks of the lines into one range, the other narrows them down
      // to what they share. The first break starts the range in both.
      if (region.edition() == Edition::Full || !common.IsValid()) {
        common.Union(pair.Range());
      } else {
        common.Intersect(pair.Range());
      }
    }
    // The figures can outweigh only lines whose two sides were written apart, so other parts are
    // passed over.
    if (!AreGapSidesApartInOrder(region, there)) continue;
    for (const ColumnBlock* figure : figures) {
      // Part i lies between the gaps i - 1 and i, where the figures are. Only a figure next to
      // this part, and reaching across the whole gap, is compared with its lines.
      if ((!RangesOverlap(figure->extent, between.GapAt(i - 1), Touching::Counts) &&
           !RangesOverlap(figure->extent, between.GapAt(i), Touching::Counts)) ||
          !figure->cross_extent.Contains(gap.Range())) {
        continue;
      }
      const int found = IndexOfGapHolding(figure->profile, gap.Range());
      // A figure without a blank there runs across. One with a blank still covers the gap if that
      // blank does not fit the breaks of the lines.
      if (found < 0 || !RangesMergeableWithGap(common, figure->profile.GapAt(found), unit, kSamePlace)) {
        return true;
      }
    }
  }
  return false;
}

// ---- Single lines

// The text reads on there, although the line has a blank.
bool DoesBreakBelongToText(const ColumnContext& region, const ColumnTextLine& line,
                           const LineGapPair& space) {
  // Goes from the surest sign to the weakest: the rows on both sides must match, then a narrow
  // blank is enough, and a wider one needs proof from its characters, the order of writing and the
  // lines beside it.
  const LineItem &left = space.Left(), &right = space.Right();
  const float width = space.Range().Length();
  if (!RangeListsCorrespond(left.profile, right.profile, Counts::kMustBeEqual, 0.85f, Unmatched::kRefused)) {
    return false;
  }
  // The sizes are taken at the blank itself, the last of the left item and the first of the right
  // one, as a line may change its size there.
  const auto [smaller, larger] = std::minmax(left.last_font_size, right.first_font_size);
  if (width < GetScaledGapTolerance(larger, GapTolerance::kWide)) return true;
  // Sizes 9 and 12 allow a blank under 4.5, if each side is a single row and the items of the line
  // are level.
  if (width < 0.5f * smaller && left.profile.Count() == 1 && right.profile.Count() == 1 &&
      !HasMisalignedLineItems(line)) {
    return true;
  }
  // From here on the blank must be narrower than the font size and stand at a bracket or digit, in
  // text known to be joined and without a sign that parts texts.
  if (line.font_size <= width || !IsBracketOrDigitBreak(region, space) ||
      !IsPairJoinedByKnownGap(region, space) || TestInlineGap(region, space, SpaceKind::kPartsTexts)) {
    return false;
  }
  const auto breaks_there_too = [&](Neighbour side) {
    const ColumnTextLine* neighbour = NeighbourLine(region, line, side);
    // A missing neighbour, or one without a blank at this place, counts as no break.
    const auto other = neighbour ? BreakAt(*neighbour, space.Range()) : std::nullopt;
    return other && RangesMergeableWithGap(space.Range(), other->Range(), line.font_size, kSamePlace);
  };
  // A blank that a neighbouring line repeats at the same place may be a gutter, so it no longer
  // belongs to the text.
  return !breaks_there_too(Neighbour::kBefore) && !breaks_there_too(Neighbour::kAfter);
}

// A line that has a blank there is judged by that blank alone. Otherwise something stands in the
// gap, and the limits on width and height below decide whether it is running text.
bool DoesLineCoverGap(const ColumnContext& region, const ColumnTextLine& line,
                      const CJXQDFLR_FloatRange& gap) {
  if (!line.cross_extent.Contains(gap)) return false;
  if (const auto space = BreakAt(line, gap)) return DoesBreakBelongToText(region, line, *space);
  // Something stands in the gap, but a gap too wide for the size of the line is not taken as
  // covered by it.
  if (gap.Length() > GetScaledGapTolerance(line.font_size, GapTolerance::kWide)) return false;
  const CJXQDFLR_FloatRange rows = RowsInside(line, gap).Extent();
  // The full edition also checks the height of what stands in the gap, so that items in several
  // rows do not pass for one line. Without any rows there is nothing to check.
  return region.edition() == Edition::Lite || !rows.IsValid() ||
         IsBelowOneAndQuarterOf(line.font_size, rows.Length());
}

// A line whose items stand at several heights counts only where one of them runs through.
bool CountsForCover(const ColumnContext& region, const ColumnTextLine& line, const CJXQDFLR_FloatRange& gap) {
  if (!HasMisalignedLineItems(line)) return true;
  // The Lite edition leaves out every line with uneven items. The full one keeps it if its items
  // fill the gap without a blank.
  if (region.edition() == Edition::Lite || !line.item_ranges.ContainsRange(gap)) return false;
  const CJXQDFLR_RangeList rows = RowsInside(line, gap);
  return IsBelowOneAndQuarterOf(line.font_size, rows.ExtremeLength(Extreme::kLargest)) &&
         AreRowsBaselineAlignedAcrossGap(region, rows.Extent(), gap);
}

// One covering line is enough, but the loop goes on after finding it: the breaks of the remaining
// lines can still overrule it at the end.
bool DoLinesCoverGap(const Gap& gap, std::span<const ColumnTextLine> lines) {
  const ColumnContext& region = gap.Region();
  bool is_covered = false;
  CJXQDFLR_FloatRange common;
  for (const ColumnTextLine& line : lines) {
    if (!CountsForCover(region, line, gap.Range())) continue;
    if (DoesLineCoverGap(region, line, gap.Range())) {
      is_covered = true;
    } else if (const auto space = BreakAt(line, gap.Range())) {
      // As with figures, the full edition gathers the breaks into their union and the other into
      // their common part.
      if (region.edition() == Edition::Full || !common.IsValid()) {
        common.Union(space->Range());
      } else {
        common.Intersect(space->Range());
      }
    }
  }
  // If the breaks of the other lines fit the gap, they outweigh the covering line and the gap is
  // not closed here.
  return is_covered && !RangesMergeableWithGap(common, gap.Range(), GetContextMinUnit(region), kSamePlace);
}

// ---- A large line beside a smaller one

bool DoesLargeLineCoverGap(const ColumnContext& region, const ColumnTextLine& line,
                           const ColumnTextLine* neighbour, const CJXQDFLR_FloatRange& gap) {
  // The first and last lines have no neighbour on one side.
  if (!neighbour) return false;
  const float size = line.font_size, other_size = neighbour->font_size;
  // Beside a size of 10 a line counts as large from 12 on, as min(15, 12) = 12. Under a size of 4
  // the factor gives the lower limit: 3 needs 4.5.
  if (size < std::min(1.5f * other_size, other_size + 2) || !line.cross_extent.Contains(gap)) return false;
  const auto own = BreakAt(line, gap);
  // A large line that reaches across the gap without a blank covers it, whatever the smaller line
  // does.
  if (!own) return true;
  // The large line has a blank there, so it covers the gap only if its text is known to go on
  // across it.
  if (!IsPairJoinedByKnownGap(region, *own)) return false;

  const float width = own->Range().Length();
  const auto other = BreakAt(*neighbour, gap);
  if (!other) {
    // The smaller line has no blank there and must stay clear of the gap. At size 14 the blank
    // must lie between 14 and 35, as words in a large headline may stand far apart, and must not
    // fit the gap itself.
    return width > size && width < 2.5f * size && size - other_size > 1 &&
           !RangesOverlap(gap, neighbour->cross_extent, Touching::DoesNotCount) &&
           !RangesMergeableWithGap(gap, own->Range(), size, kSamePlace);
  }
  // The braces matter: this form of minmax returns copies, while the one with two arguments would
  // return references to temporary lengths that are gone after this line.
  const auto [narrower, wider] = std::minmax({width, other->Range().Length()});
  // At size 14, either the large line's own blank is under 7, or one of the two is under 7 and the
  // other over 21. Blanks at the same place are a sign of a gutter and do not count.
  if ((width < 0.5f * size || (narrower < 0.5f * size && wider > 1.5f * size)) &&
      !RangesMergeableWithGap(own->Range(), other->Range(), size, kSamePlace)) {
    return true;
  }
  // The last chance, in the full edition only: a blank at a bracket or digit between two single
  // rows, beside a line whose rows do not share their baselines across the gap.
  return region.edition() == Edition::Full && own->Left().profile.Count() == 1 &&
         own->Right().profile.Count() == 1 && IsBracketOrDigitBreak(region, *own) &&
         !AreRowsBaselineAlignedAcrossGap(region, neighbour->extent, gap);
}

// ---- Breaks that stand alone among those of the other lines

// A rule between the lines, under all of the text, or with the name of a table.
bool IsRuledBetween(const ColumnContext& region, const ColumnTextLine& line, const ColumnTextLine& other) {
  const float tolerance = 0.2f * line.font_size;
  // Widened by a fifth of the font size at both ends, so that a rule that slightly touches either
  // line still lies between them.
  const CJXQDFLR_FloatRange between =
      FloatRangeGapBetween(line.extent, other.extent).Inflated(tolerance, tolerance);
  return std::ranges::any_of(GetContextBlockList(region, Axis::Y), [&](const RuleBand& rule) {
    // The rule must lie wholly between the two lines. It then counts if it spans the text of the
    // first one or if that line matches its profile.
    return !rule.elements.empty() && between.Contains(rule.element_extent) &&
           (RangeListCoversAll(rule.profile, line.profile, tolerance) || DoesLineMatchProfile(line, rule));
  });
}

// Two breaks at one place are a gutter, unless the lines tell otherwise.
bool AreBreaksOfGutter(const ColumnContext& region, const LineGapPair& a, const LineGapPair& b) {
  const ColumnTextLine &line = *a.line, &other = *b.line;
  const float size = line.font_size;
  // Breaks at different places cannot belong to one gutter, so nothing else is looked at.
  if (!RangesMergeableWithGap(a.Range(), b.Range(), size, kSamePlace)) return false;
  constexpr float kOtherSize = 1.5f;  // points between the sizes of two lines
  const float left = a.Left().last_font_size, other_left = b.Left().last_font_size;
  // One of these is enough: sizes more than 1.5 points apart, a common blank at least as wide as
  // the font size, text edges that do not line up, sizes that change at a break, left sides of
  // nearly the same size, or lines next to each other.
  const bool needs_evidence =
      std::fabs(size - other.font_size) > kOtherSize || a.Range().Intersection(b.Range()).Length() >= size ||
      !RangeListsAlignAt(line.profile, other.profile, a.Range().Intersection(b.Range()), 0.2f * size) ||
      std::fabs(left - a.Right().first_font_size) >= kSameFontSize || std::fabs(left - other_left) <= 1 ||
      std::fabs(other_left - b.Right().first_font_size) >= kSameFontSize ||
      std::abs(line.index - other.index) == 1;
  return needs_evidence &&
         (!IsSemanticSucInlineGapPair(region, a) || TestInlineGap(region, b, SpaceKind::kReadsOn) ||
          RangesWithinDistance(a.Range(), b.Range(), std::max(0.5f * line.char_width, 0.35f * size),
                               Align::StartsAndEnds));
}

// Whether the text of a line was written on across its break, while that of the line beside it was not.
bool IsLoneBreak(const ColumnContext& region, const LineGapPair& pair, const LineGapPair& beside) {
  // The first argument is the break under suspicion, the second the one it is compared with;
  // swapping them changes the answer. Each test up to the gutter test can only deny that the break
  // is alone.
  const ColumnTextLine &line = *pair.line, &other = *beside.line;
  const float size = line.font_size, tolerance = 0.2f * size;
  // If the text beside it was written on as well, the break does not differ from its neighbour.
  if (IsPairJoinedByKnownGap(region, beside)) return false;
  // Only a wide break, over 12 at size 10, could be that of a table or heading. It is not alone if
  // a rule lies between the lines, their phrases stand alike, or a sign parts the texts.
  if (pair.Range().Length() > 1.2f * size) {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(region, line);
    const CJXQDFLR_RangeList& others = GetLinePhraseSegments(region, other);
    if (IsRuledBetween(region, line, other) ||
        (RangeListsCorrespond(phrases, others, Counts::kMustBeEqual, 0.85f, Unmatched::kRefused) &&
         RangeListsMatchAll(phrases, others, tolerance, Align::Any)) ||
        TestInlineGap(region, pair, SpaceKind::kPartsTexts)) {
      return false;
    }
  }
  if (AreBreaksOfGutter(region, pair, beside)) return false;

  // The stretch from one line to the other, with whatever lies between them.
  const CJXQDFLR_FloatRange both = line.extent.United(other.extent);
  const auto runs_down = [&](const LineItem& item) {
    return ApplyToLinesInSpan(region, both, item.extent, ClipToLinePieces).IsValid();
  };
  // If neither side of the break goes on as a column through both lines, the break stands alone.
  if (!runs_down(pair.Left()) && !runs_down(pair.Right())) return true;
  const ColumnTextLine* neighbour = NeighbourLine(region, line, Neighbour::kBefore);
  // The line before is preferred, but only if it lies within the stretch of the two lines.
  // Otherwise the line after is taken, without that check.
  if (!neighbour || !both.Contains(neighbour->extent)) {
    neighbour = NeighbourLine(region, line, Neighbour::kAfter);
  }
  // A side does run down, so the break is alone only if the line cannot be joined with its
  // neighbour across the gap, or has none.
  return !neighbour || !CanJoinLinesAcrossGap(region, line, *neighbour);
}

bool DoBreaksFollowRows(const ColumnContext& region, const LineGapPairs& pairs) {
  // Alone is meant in comparison with another break, so one pair proves nothing.
  if (pairs.size() < 2) return false;
  const int joined = GetMatchingSegmentRatio(region, pairs, IsPairJoinedByKnownGap).matched;
  // Joined breaks must be the exception: 2 of 6 pass (2 <= 2.04), 3 do not. Exactly one passes in
  // any case, even one of two, where the limit would be 0.68.
  if (joined != 1 && joined > 0.34f * pairs.size()) return false;
  for (size_t i = 0; i < pairs.size(); ++i) {
    const LineGapPair& pair = pairs[i];
    const ColumnTextLine& line = *pair.line;
    // Only a break that the text was written across can be a chance one. With none of these the
    // loop finds nothing.
    if (!IsPairJoinedByKnownGap(region, pair) || LineIsOneLineThick(region, line)) continue;
    const CJXQDFLR_RangeList rows = UniteRangeLists(pair.Left().profile, pair.Right().profile);
    // Both sides together must make a single row of the height of the text. Otherwise the blank
    // parts pieces of several rows.
    if (rows.Count() != 1 || !IsBelowOneAndQuarterOf(line.font_size, rows.Front().Length())) continue;
    const ColumnBlock* band = FindSingleBlockOverlapping(region, line.extent, Axis::Y);
    if (band && RangeListCoversAll(band->text_profile, band->graphic_profile, 0.2f * line.font_size)) {
      continue;
    }
    // Compared with the next and the previous break in the list, where there is one; standing
    // apart from either is enough.
    if ((i + 1 < pairs.size() && IsLoneBreak(region, pair, pairs[i + 1])) ||
        (i > 0 && IsLoneBreak(region, pair, pairs[i - 1]))) {
      return true;
    }
  }
  return false;
}

// ---- Graphics as high as the band that they stand in, beside lines that read on across a narrow blank

class GraphicRows {
 public:
  // Picks out the lines that read on across their blank, which the later checks compare with the
  // graphics. The gap and the pairs are held by reference and must outlive the object.
  GraphicRows(const Gap& gap, const LineGapPairs& pairs)
      : gap_(gap), pairs_(pairs), region_(gap.Region()), unit_(GetContextMinUnit(region_)) {
    for (const LineGapPair& pair : pairs) {
      if (!TestInlineGap(region_, pair, SpaceKind::kReadsOn)) continue;
      reading_on_.push_back(pair);
      lines_.InsertRange(pair.line->extent);
      const bool is_full = region_.edition() == Edition::Full;
      if (is_full && reading_on_.size() > 1) continue;  // there the first one decides
      const float size = is_full ? pair.line->font_size : pair.line->char_width;
      // With a unit of 10 and a size of 8 the limit is max(6.5, 10) = 10. The flag starts true and
      // one wide blank clears it for good; the size is that of the font in the full edition and
      // the character width in the other.
      are_narrow_ &= pair.Range().Length() < std::max(0.65f * unit_, 1.25f * size);
    }
  }

  // Needs a line that reads on, a graphic at least 1.25 units long beside the gap, and then a band
  // in which a graphic fills the height next to the gap.
  bool CoverGap() {
    const auto longest = [](const ColumnBlock& block) {
      return GraphicsAndRulesOf(block).ExtremeLength(Extreme::kLargest);
    };
    const bool is_full = region_.edition() == Edition::Full;
    // Wide blanks end the check at once in the full edition. In the other they do so only where
    // text stands on both sides in line after line.
    if (reading_on_.empty() || (!are_narrow_ && (is_full || HasTextOnBothSides())) ||
        std::max(longest(gap_.Before()), longest(gap_.After())) < 1.25f * unit_) {
      return false;
    }
    bool is_found = false;
    CJXQDFLR_FloatRange rows_before, rows_after;
    for (const ColumnBlock& band : CollectBlocksOverlapping(region_, gap_.RowsAcross(), Axis::Y)) {
      if (!HasGraphicsOrRules(band)) continue;
      const CJXQDFLR_RangeList graphics = GraphicsAndRulesOf(band);
      const auto lies_on_graphics = [&](const ColumnBlock& column) {
        // The column is shrunk by half a unit at each end, so one that juts out a little beyond
        // the graphics still lies on them.
        return graphics.ContainsRange(column.extent.Deflate(0.5f * unit_, 0.5f * unit_));
      };
      // Noted before the band may be skipped below, since the final check needs the rows of every
      // band with such graphics, also of those with text lines in them.
      if (lies_on_graphics(gap_.Before())) rows_before.Union(band.extent);
      if (lies_on_graphics(gap_.After())) rows_after.Union(band.extent);
      // Thin bands and those that hold a line reading on cannot show graphics that stand apart
      // from the text.
      if (BlockIsOneLineThick(region_, band) ||
          RangeListAnyOverlaps(lines_, band.extent, Touching::DoesNotCount)) {
        continue;
      }
      const std::optional<bool> fills = IsFilledBesideGap(band);
      // Nothing means that a low graphic speaks against the whole case, so no further band is
      // tried. False only means that this band does not help.
      if (!fills) return false;
      is_found |= *fills;
    }
    // Wide blanks come this far only in the Lite edition, and there the filled band alone decides.
    if (!is_found || !are_narrow_) return is_found;
    // With narrow blanks the lines that read on must also stay clear of the bands whose graphics
    // carry the columns, and their breaks must be alike.
    return !RangeListAnyOverlaps(lines_, rows_before, Touching::DoesNotCount) &&
           !RangeListAnyOverlaps(lines_, rows_after, Touching::DoesNotCount) && AreBreaksAlike();
  }

 private:
  // Whether a graphic beside the gap is as high as the band; nothing where a low one stands in no line.
  std::optional<bool> IsFilledBesideGap(const ColumnBlock& band) {
    const ColumnBlock& divided = Divided(region_, band);
    const int gap = IndexOfGapHolding(divided.profile, gap_.Range());
    // The band has no blank at the gap, so there is no piece beside it to judge. This is a plain
    // no and the search goes on.
    if (gap < 0) return false;
    const float height = divided.extent.Length();
    // With a unit of 10, a band 50 high allows 5, one 100 high is capped at 6.5, and one 10 high
    // still gets 2.
    const float margin = std::max(0.2f * unit_, std::min(0.1f * height, 0.65f * unit_));
    bool fills = false;
    // Gap i lies between the pieces i and i + 1, so these are its two sides.
    for (const int index : {gap, gap + 1}) {
      const ColumnBlock& piece = divided.sub_blocks[index];
      // Only a piece of one unbroken run is judged. Others neither help nor end the search.
      if (piece.profile.Count() != 1 || !HasGraphicsOrRules(piece)) continue;
      const CJXQDFLR_FloatRange drawn = GraphicsAndRulesOf(piece).Extent();
      // In the full edition a drawing of at most three quarters of the height ends the case,
      // unless it stands as a figure in a line across the gap.
      if (region_.edition() == Edition::Full && drawn.Length() <= 0.75f * height &&
          !IsInlineFigureAcross(region_, divided.extent, gap_.Range())) {
        return std::nullopt;
      }
      // One side that fills the height is enough, but the loop goes on, as the other side may
      // still end the case.
      fills |= drawn.Inflated(margin, margin).Contains(divided.extent);
    }
    return fills;
  }

  // Line after line has much text on both sides: two columns that were written row by row.
  bool HasTextOnBothSides() const {
    constexpr int kSomeLines = 4;
    return std::ranges::count_if(pairs_, [&](const LineGapPair& pair) {
             const CJXQDFLR_FloatRange line = pair.line->cross_extent, blank = pair.Range();
             // The shorter side counts. With a unit of 10, both sides of the blank need more than
             // 50 of the line, in at least 4 lines.
             return std::min(blank.lo - line.lo, line.hi - blank.hi) > 5 * unit_;
           }) >= kSomeLines;
  }

  // The editions judge differently: Lite by the widest blank and by signs that part texts, full by
  // whether the breaks stand under one another.
  bool AreBreaksAlike() const {
    if (region_.edition() == Edition::Lite) {
      float widest = 0;
      bool has_delimiter = false;
      for (const LineGapPair& pair : reading_on_) {
        widest = std::max(widest, pair.Range().Length());
        has_delimiter |= TestInlineGap(region_, pair, SpaceKind::kPartsTexts);
      }
      // Without such a sign any width will do. One sign in any line limits the blanks of all lines
      // to 0.65 of a unit.
      return !has_delimiter || widest <= 0.65f * unit_;
    }
    for (size_t i = 1; i < reading_on_.size(); ++i) {
      const LineGapPair &previous = reading_on_[i - 1], &pair = reading_on_[i];
      // Each break is compared only with the one before it, at its start or its end. Small shifts
      // can therefore add up down the page, and a single break always passes.
      if (!RangesWithinDistance(previous.Range(), pair.Range(), 0.5f * pair.line->font_size,
                                Align::StartsOrEnds)) {
        return false;
      }
    }
    return true;
  }

  const Gap& gap_;
  const LineGapPairs& pairs_;
  const ColumnContext& region_;
  // Declared after region_, from which it is computed, and before the constructor's body, which
  // uses it.
  const float unit_;
  LineGapPairs reading_on_;
  CJXQDFLR_RangeList lines_;  // up and down
  bool are_narrow_ = true;
};

}  // namespace

// True closes the gap. The order decides the result: each early return settles the gap for all
// checks after it.
bool CJXQDFLR_TLineCover_FOFilter(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  const LineBreaks breaks = CollectFirstLineGapsAtProbe(region, gap.Range(), gap.RowsAcross());
  if (AreLongRegularColumns(gap, breaks)) return false;
  if (DoFiguresCoverGap(gap, breaks.pairs) || DoLinesCoverGap(gap, breaks.lines)) return true;
  // Has to come after the figures and single lines, which may close a gap even where the two sides
  // were written one after the other.
  if (AreGapSidesApartInOrder(region, breaks.pairs)) return false;
  // Both checks in here compare breaks with one another, so they need at least two of them.
  if (breaks.pairs.size() >= 2 && breaks.lines.size() >= breaks.pairs.size()) {
    for (const ColumnTextLine& line : breaks.lines) {
      if (DoesLargeLineCoverGap(region, line, NeighbourLine(region, line, Neighbour::kBefore), gap.Range()) ||
          DoesLargeLineCoverGap(region, line, NeighbourLine(region, line, Neighbour::kAfter), gap.Range())) {
        return true;
      }
    }
    if (DoBreaksFollowRows(region, breaks.pairs)) return true;
  }
  // The object lives only for this expression, so the references it holds to the gap and the
  // breaks stay valid.
  return GraphicRows(gap, breaks.pairs).CoverGap();
}

}  // namespace layout::ColumnSplit

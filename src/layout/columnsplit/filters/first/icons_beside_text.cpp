// A column of icons, bullets or check boxes belongs to the text beside it.

#include <map>
#include <set>

#include "layout/basics/range_algebra.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_boxes.h"

namespace layout::ColumnSplit {
namespace {

// Closes gaps that merely separate icons, bullets or boxes from the text they belong to.
// FindIconPair decides for each gap which neighbour holds the icons, describes both in an
// IconColumn, accepts the pair if one of several row tests succeeds, and then lets other tests
// veto it. The filter collects the accepted pairs over the whole run before GapsOfIcons looks at
// them, because icons between two texts are assigned by what the other icons do. Row comparisons
// here are loose, since icons and lines seldom agree exactly in number or height.
bool DoRowsMatch(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  return RangeListsCorrespond(a, b, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed);
}

// Holds references to the gap and its two blocks, so it must not outlive them; the rows are its
// own. It is filled by position, and as both blocks have the same type, swapping them would
// compile unnoticed.
struct IconColumn {
  const Gap& gap;
  const ColumnBlock &icons, &text;
  CJXQDFLR_RangeList rows;  // of the icons

  const ColumnContext& Region() const { return gap.Region(); }
  float Unit() const { return GetContextMinUnit(gap.Region()); }
};

// An icon may be drawn in pieces that are no rows: with the gaps between them closed it is as high as a line
// or two of the text.
bool DoClosedRowsMatch(const IconColumn& column) {
  const float unit = column.Unit();
  const CJXQDFLR_RangeList& lines = column.text.text_profile;
  if (column.rows.GapCount() == 0 || !IsBelowOneAndQuarterOf(unit, lines.ExtremeLength(Extreme::kLargest))) {
    return false;
  }
  for (const RangeGap& gap : Gaps(column.rows)) {
    // The first gap close to a line of text decides, since the loop returns at the end of that
    // pass. Later gaps are not tried.
    if (!RangeNearList(gap.range, lines, 0.2f * unit)) continue;
    // Half the lowest line, kept between 0.25 and 0.45 units: with a unit of 10, lines of 8 give
    // 4, lines of 12 give 4.5 and lines of 4 give 2.5.
    const float tolerance =
        std::min(std::max(0.25f * unit, 0.5f * lines.ExtremeLength(Extreme::kSmallest)), 0.45f * unit);
    // Merging changes the list in place, so it works on a copy, while the gaps to close are chosen
    // from the untouched rows.
    CJXQDFLR_RangeList closed = column.rows;
    RangeListMergeAtGaps(closed, RangeListGapsInSameCluster(column.rows, tolerance, gap.index));
    return closed.ExtremeLength(Extreme::kLargest) < 3 * unit && DoRowsMatch(closed, lines);
  }
  return false;
}

// As many boxes as lines of text: boxes that touch are no rows. Each has an upper and a lower edge, which may
// be one element.
bool HasBoxForEachLine(const IconColumn& column) {
  constexpr float kWholeWidth = 0.9f;
  const int lines = column.text.text_profile.Count();
  // The upright sides of a box are too narrow to pass the width test, so what is counted are its
  // horizontal edges or the box as one element.
  const auto edges =
      std::ranges::count_if(column.icons.elements, [&](const CJXQDFLR_ContentElement* element) {
        return BoxOf(column.Region(), *element).Width() > kWholeWidth * column.icons.extent.Length();
      });
  // For 4 lines, 4 or 8 wide elements pass. Touching boxes that share edges would give 5, which
  // fails.
  return lines > 1 && (edges == lines || edges == 2 * lines);
}

// The block reaches into a corner of the page.
bool IsInPageCorner(const IconColumn& column) {
  const float unit = column.Unit();
  // Icons that begin and end with the text are its neighbours, wherever on the page they stand.
  if (RangesWithinDistance(column.icons.cross_extent, column.text.cross_extent, 0.35f * unit,
                           Align::StartsAndEnds)) {
    return false;
  }
  // The page is turned into the region's frame, because the extents of the blocks are measured
  // there.
  const CJXQDFLR_Rect page = column.Region().frame.Turn(column.Region().job().GetPageRect());
  const auto reaches_edge = [&](const CJXQDFLR_FloatRange& of_page, const CJXQDFLR_FloatRange& extent) {
    // A block that runs off the page is cut at the edge and so counts as reaching it. One that
    // lies wholly outside leaves no valid range.
    const CJXQDFLR_FloatRange visible = of_page.Intersection(extent);
    return visible.IsValid() &&
           RangesWithinDistance(visible, of_page, std::min(0.2f * unit, 4.5f), Align::StartsOrEnds);
  };
  return reaches_edge(page.Horizontal(), column.icons.extent) &&
         reaches_edge(page.Vertical(), column.icons.cross_extent);
}

// A decoration that begins above the text and ends inside it, or the other way round.
bool StraddlesText(const IconColumn& column) {
  const ColumnBlock &icons = column.icons, &text = column.text;
  if (RangesWithinDistance(icons.cross_extent, text.cross_extent, 0.25f * column.Unit(),
                           Align::StartsOrEnds) ||
      icons.cross_extent.Contains(text.cross_extent) || text.cross_extent.Contains(icons.cross_extent) ||
      icons.graphic_elements.size() < 2 || icons.profile.Count() != 1 || text.profile.Count() != 1) {
    return false;
  }
  CJXQDFLR_FloatRange centres;
  for (const CJXQDFLR_ContentElement* element : icons.graphic_elements) {
    centres.AddValue(BoxOf(column.Region(), *element).Vertical().Center());
  }
  // With text from 100 to 140, graphics centred at 80 and 110 straddle it: their range overlaps
  // the text but sticks out. Centres at 105 and 130 lie inside and do not.
  return !text.cross_extent.Contains(centres) && RangesOverlap(centres, text.cross_extent, Touching::Counts);
}

// A single icon needs more: near text that was written next to it.
bool IsLoneIconApart(const IconColumn& column) {
  // If all of the icon was written in succession with the text, neither distance nor place
  // matters. The epsilon absorbs rounding in the share.
  if (column.rows.Count() != 1 ||
      SubBlockSuccessionRatio(column.Region(), column.gap.Range(), column.icons.cross_extent).Share() +
              kEpsilon >=
          1) {
    return false;
  }
  return column.gap.Width() > 1.5f * column.Unit() ||
         (column.Region().edition() == Edition::Full && (IsInPageCorner(column) || StraddlesText(column)));
}

// The icon holds smaller text, whose lines are not those of the text beside it.
bool HoldsSmallerText(const IconColumn& column) {
  constexpr float kSmaller = 1.5f;  // points between font sizes
  const ColumnBlock &icons = column.icons, &text = column.text;
  // Font sizes of 12 beside 10 go on, 11.5 beside 10 do not. The icon's text must form one
  // unbroken block higher than 1.5 of its font size, so a single letter or digit is not taken for
  // a paragraph.
  if (column.rows.Count() != 1 || text.text_profile.IsEmpty() || icons.font_size <= 0 ||
      text.font_size - icons.font_size <= kSmaller || icons.text_profile.Count() != 1 ||
      icons.text_profile.TotalLength() <= 1.5f * icons.font_size) {
    return false;
  }
  // The rows are built anew from the elements, since the text profile has run together into one
  // range by now.
  CJXQDFLR_RangeList lines;
  for (const CJXQDFLR_ContentElement* element : icons.text_elements) {
    if (element->GetKind() != ElementKind::kAnnotation) {
      lines.InsertRange(BoxOf(column.Region(), *element).Vertical());
    }
  }
  return !DoRowsMatch(lines, text.text_profile);
}

// Both are block indices in the run. They differ by one, and the smaller is also the index of the
// gap between them.
struct IconPair {
  int icons, text;  // neighbouring blocks
};

std::optional<IconPair> FindIconPair(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  const float unit = GetContextMinUnit(region);
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const auto is_drawn_in = [](const ColumnBlock& block) {
    return !block.graphic_profile.IsEmpty() || !block.line_profile.IsEmpty();
  };
  if ((!is_drawn_in(a) && !is_drawn_in(b)) || (a.text_profile.IsEmpty() && b.text_profile.IsEmpty())) {
    return std::nullopt;
  }
  const CJXQDFLR_FloatRange found =
      IconOrLinkGapAcross(region, gap.RowsAcross(), gap.Range(), gap.WithBlocks());
  // Touching is enough here, so when the found range meets both blocks, the one after the gap
  // counts as the icons.
  const bool meets_after = RangesOverlap(found, b.extent, Touching::Counts);
  if (!found.HasLength() || (!RangesOverlap(found, a.extent, Touching::DoesNotCount) &&
                             !RangesOverlap(found, b.extent, Touching::DoesNotCount))) {
    return std::nullopt;
  }

  const ColumnBlock &icons = meets_after ? b : a, &text = meets_after ? a : b;
  const IconColumn column{gap, icons, text, UniteRangeLists(icons.graphic_profile, icons.line_profile)};
  // One match is enough. The last two tests serve icons whose drawn rows are not the rows of the
  // text.
  if (!DoRowsMatch(column.rows, text.profile) &&
      !AreRowsBaselineAlignedAcrossGap(region, gap.RowsAcross(), gap.WithBlocks()) &&
      !DoClosedRowsMatch(column) && !HasBoxForEachLine(column)) {
    return std::nullopt;
  }
  const float speck = std::min(0.2f * unit, 2.0f), highest = column.rows.ExtremeLength(Extreme::kLargest);
  const bool is_full = region.edition() == Edition::Full;
  // Very low but wide, so a drawn line rather than an icon. With a unit of 10 it is lower than 2,
  // and at a height of 1 wider than 12.5 in the full edition or 3 otherwise.
  const bool is_rule =
      highest < speck && icons.extent.Length() > std::max(3 * highest, is_full ? 1.25f * unit : 0);
  if ((is_rule &&
       (!is_full ||
        UniteRangeLists(text.text_profile, column.rows).ExtremeLength(Extreme::kLargest) < speck)) ||
      IsLoneIconApart(column) || (is_full && HoldsSmallerText(column)) ||
      IsAttchFOGapRelation(region, gap.Range())) {
    return std::nullopt;
  }
  const int before = gap.Index();
  return meets_after ? IconPair{before + 1, before} : IconPair{before, before + 1};
}

// Icons between two texts belong to one of them: to that which was written with them, or else to the side on
// which the other icons have theirs.
std::vector<int> GapsOfIcons(const GapRun& run, std::span<const IconPair> pairs) {
  std::map<int, std::set<int>> texts_of;
  for (const IconPair& pair : pairs) texts_of[pair.icons].insert(pair.text);

  const CJXQDFLR_FloatRange rows = GetBlocksSpan(run.Blocks());
  const auto gap_of = [](int icons, int text) { return std::min(icons, text); };
  // A test that rejects every text leaves the set as it was, so icons do not lose their last
  // partner.
  const auto keep_if = [](std::set<int>& texts, auto test) {
    std::set<int> kept;
    std::ranges::copy_if(texts, std::inserter(kept, kept.end()), test);
    if (!kept.empty()) texts = std::move(kept);
  };
  int before = 0, after = 0;
  // This pass must finish before the next one, which needs the counts from all icons that have one
  // text left.
  for (auto& [icons, texts] : texts_of) {
    if (texts.size() > 1) {
      keep_if(texts, [&, icons = icons](int text) {
        const MatchCount joined =
            SubBlockSuccessionRatio(run.Region(), run.Ranges().GapAt(gap_of(icons, text)), rows);
        return joined.Share() > kEpsilon && joined.matched >= 2;
      });
    }
    if (texts.size() == 1) ++(*texts.begin() < icons ? before : after);
  }
  std::vector<int> gaps;
  for (auto& [icons, texts] : texts_of) {
    if (texts.size() > 1) {
      // A tie goes to the text after the icons. If block 2 stands between texts 1 and 3, with one
      // vote before and two after, text 3 is kept and gap 2 is returned, while gap 1 is not.
      keep_if(texts, [&, icons = icons](int text) { return (text > icons) == (after >= before); });
    }
    for (const int text : texts) gaps.push_back(gap_of(icons, text));
  }
  return gaps;
}

}  // namespace

void CJXQDFLR_IConOrLinkGapFilter(GapRun& run) {
  std::vector<IconPair> pairs;
  // The pairs are gathered as a side effect of the search; the indices that Find returns are not
  // used, as some of them may still be dropped.
  run.Find([&](const Gap& gap) {
    const std::optional<IconPair> pair = FindIconPair(gap);
    if (pair) pairs.push_back(*pair);
    return pair.has_value();
  });
  run.Close(GapsOfIcons(run, pairs));
}

}  // namespace layout::ColumnSplit

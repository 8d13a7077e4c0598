/*
 * Bundles covers into groups and puts back into the content those groups that do not really part
 * columns. VerifyCoverGroups forms the groups, orders them along the primary axis and has
 * StaysCover judge each against the bands it reaches over. A group that fails any test is
 * dissolved into the shared context at once, so the groups after it are judged against the changed
 * content. The caller learns through `changed` that another round is needed.
 */
#include "layout/generators/covers/groups.h"

#include <algorithm>
#include <unordered_set>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/rect_checks.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/generators/covers/column_gaps.h"
#include "layout/generators/covers/sorting.h"

namespace layout::covers {
namespace {

// The columns that a group reaches over.
struct ColumnsUnder {
  CoverBands bands;
  CJXQDFLR_RangeList intervals, secondaries;
};

// Whether what the two columns have under the group was all painted before it, or all after it. What shines
// through does not ask.
bool IsPaintedApart(const CoverGroup& group, const CoverBand& a, const CoverBand& b) {
  CoverItems under;
  for (const CoverBand* band : {&a, &b}) {
    std::ranges::copy_if(band->items, std::back_inserter(under),
                         [&](const CoverItem* item) { return item->rect.Intersects(group.whole.rect); });
  }
  if (under.empty()) return true;
  const auto index_of = [](const CoverItem* item) { return item->element->GetPageObjectIndex(); };
  // minmax needs at least one item, hence the return above. With indices 3, 4 and 9 under the
  // group, a group at 2 or 10 passes and one at 6 does not.
  const auto [first, last] = std::ranges::minmax(under, {}, index_of);
  const int index = group.whole.element->GetPageObjectIndex();
  return index < index_of(first) || index > index_of(last);
}

// Whether two columns have lines at the same height.
bool DoBandsShareLines(const CoverBand& a, const CoverBand& b) {
  return a.interval.Intersects(b.interval) || HaveCommonPart(a.secondary_projection, b.secondary_projection);
}

bool LiesAcrossGap(const CoverGroup& group, const ColumnsUnder& columns) {
  // Fewer than two intervals leave no gap to judge, so the decision is left to the other tests in
  // StaysCover.
  if (columns.intervals.Count() < 2) return true;
  const bool is_painted = !ElementShowsNoInk(*group.whole.element, group.whole.rect);
  for (int i = 0; i < columns.intervals.GapCount(); ++i) {
    const CoverBand* before = FindBand(columns.bands, columns.intervals.At(i));
    const CoverBand* after = FindBand(columns.bands, columns.intervals.At(i + 1));
    if (!before || !after) continue;
    // This comes before the width of the gap is looked at, so a group painted in between the items
    // of two columns is refused even where their gap is narrow.
    if (is_painted && !IsPaintedApart(group, *before, *after)) return false;
    if (columns.intervals.GapAt(i).Length() > BandPairGapThreshold(before, after, /*beside_graphic=*/true) &&
        DoBandsShareLines(*before, *after)) {
      return true;
    }
  }
  return false;
}

// Whether the group fills a blank between two paragraphs that all its columns have.
bool LiesBetweenBlocks(const CoverGroup& group, const CJXQDFLR_RangeList& blocks, float text_size) {
  for (int i = 0; i < blocks.GapCount(); ++i) {
    // With text of size 10, a group from 105 to 135 between blocks 0 to 100 and 140 to 300 counts:
    // it lies in the gap, and the shorter block is longer than 20.
    if (blocks.GapAt(i).Contains(group.whole.secondary) &&
        std::min(blocks.At(i).Length(), blocks.At(i + 1).Length()) > 2 * text_size) {
      return true;
    }
  }
  return false;
}

// Whether nearly all lines of the columns lie within the group.
bool SwallowsLines(CoverContext& context, const CoverGroup& group, const ColumnsUnder& columns) {
  constexpr float kNearlyAll = 0.9f;
  CoverItems items;
  for (const CoverBand& band : columns.bands) items.insert(items.end(), band.items.begin(), band.items.end());
  int swallowed = 0;
  for (const CJXQDFLR_FloatRange& line : columns.secondaries) {
    if (!group.whole.secondary.Contains(line)) continue;
    // When the work budget refuses, the group counts as swallowing the lines and is given up.
    if (!context.work.Spend(std::ssize(items))) return true;
    const CJXQDFLR_FloatRange beside = ProjectItemsBeside(items, line).projection.Extent();
    if (!beside.IsValid()) continue;
    ++swallowed;
    // Of 15 lines, the 14th within the group passes the mark of 13.5. From that line on, one whose
    // items lie within the group along the primary axis too is enough.
    if (swallowed > kNearlyAll * columns.secondaries.Count() && group.whole.primary.Contains(beside))
      return true;
  }
  return false;
}

// A frame or panel that was drawn just before what stands in it:
//
//   +-------------------+
//   |  a note in a box  |
//   +-------------------+
bool FramesLaterContent(const CoverContext& context, const CoverItem& frame) {
  // Items inside must be painted after the frame and follow each other without a break. Then
  // either they fill the frame well along the secondary axis, or their margins have to be fairly
  // even.
  constexpr float kFilled = 1.3f, kCentred = 1.1f, kShare = 0.2f;
  if (!frame.element->IsImage() && !frame.element->IsPath()) return false;
  CoverItems inside;
  for (const CoverItem* item : context.content) {
    if (item->HasArea() && frame.rect.Contains(item->rect) &&
        item->element->GetPageObjectIndex() > frame.element->GetPageObjectIndex()) {
      inside.push_back(item);
    }
  }
  if (inside.empty()) return false;
  SortByDrawingOrder(inside);
  const auto is_apart = [](const CoverItem* a, const CoverItem* b) {
    return !AreIndicesContiguousInContent(*a->element, *b->element);
  };
  if (std::ranges::adjacent_find(inside, is_apart) != inside.end()) return false;

  CJXQDFLR_FloatRange primary, secondary;
  for (const CoverItem* item : inside) {
    primary.Union(item->primary);
    secondary.Union(item->secondary);
  }
  // In a frame 100 high, content 80 high is enough, as 1.3 times 80 is 104. At 70 it comes to 91,
  // and the margins decide.
  if (kFilled * secondary.Length() > frame.secondary.Length()) return true;
  const auto margins = [](const CJXQDFLR_FloatRange& outer, const CJXQDFLR_FloatRange& inner) {
    // The braces matter: the list form of minmax returns values, while the form with two arguments
    // would return references to temporaries.
    return std::minmax({outer.hi - inner.hi, inner.lo - outer.lo});
  };
  const auto [least_secondary, most_secondary] = margins(frame.secondary, secondary);
  const auto [least_primary, most_primary] = margins(frame.primary, primary);
  // Margins of 10 and 10.5 are even, as 10.5 is below 11. One even axis is enough; if both are
  // uneven, the differences must stay below a fifth of the frame. For a frame 200 wide, margins of
  // 10 and 40 still pass, as 30 is below 40.
  const bool is_askew =
      most_secondary >= kCentred * least_secondary && most_primary >= kCentred * least_primary;
  return !is_askew || (most_secondary - least_secondary < kShare * frame.secondary.Length() &&
                       most_primary - least_primary < kShare * frame.primary.Length());
}

// Whether content stands above the group and below it, with blanks between.
bool SitsAmidVerticalFlow(const CoverContext& context, const CoverItem& whole) {
  const bool is_upright = context.primary == Axis::X;
  // A copy, so that the group's own extent does not get into the projections of the context.
  CJXQDFLR_RangeList flow = is_upright ? context.all_secondary : context.all_primary;
  const CJXQDFLR_FloatRange extent = is_upright ? whole.secondary : whole.primary;
  flow.InsertRange(extent);
  if (CloseNarrowGaps(flow, 0.5f * context.text_size) == 0) return false;
  const int index = IndexOfRangeHolding(flow, extent);
  // Content beside the group merges with its range. With ranges 0 to 100, 120 to 160 and 180 to
  // 300, a group in the second has index 1 of 3 and sits amid the flow; in the first or last it
  // does not.
  return index > 0 && index < flow.Count() - 1;
}

bool StaysCover(CoverContext& context, const CoverGroup& group, const CJXQDFLR_FloatRange& content_extent) {
  constexpr float kLeastColumn = 1;  // points
  const CoverItem& whole = group.whole;
  // A refusal by the budget gives the group up, as does a column that holds its whole primary
  // extent.
  if (!context.work.Spend(std::ssize(context.content))) return false;
  ColumnsUnder columns;
  for (const CoverBand& band : context.bands) {
    if (!band.IsUsable() || band.interval.Length() < kLeastColumn) continue;
    if (band.interval.Contains(whole.primary)) return false;
    if (!band.interval.Intersects(whole.primary)) continue;
    columns.bands.push_back(band);
    columns.intervals.InsertRange(band.interval);
    columns.secondaries.AddAll(band.secondary_projection);
  }
  // Only a group that sticks out beyond the columns it touches is asked whether it is an inline
  // graphic.
  if (!columns.intervals.Extent().Contains(whole.primary) && IsInlineGraphic(context.content, whole)) {
    return false;
  }
  return LiesAcrossGap(group, columns) && whole.secondary.Intersection(content_extent).HasLength() &&
         !LiesBetweenBlocks(group, columns.secondaries, context.text_size) &&
         !SwallowsLines(context, group, columns) && !FramesLaterContent(context, whole) &&
         !SitsAmidVerticalFlow(context, whole);
}

}  // namespace

std::vector<CoverGroup> GroupCovers(CoverContext& context) {
  SortByDrawingOrder(context.covers);
  std::vector<CoverGroup> groups;
  for (const CoverItem* cover : context.covers) {
    // A cover is compared with the last member alone, so a group is a chain whose ends may lie far
    // apart. The sorted order stays in context.covers, and FindIdleRun in refinement.cpp relies on
    // it when it compares neighbours.
    const CoverItem* previous = groups.empty() ? nullptr : groups.back().members.back();
    if (previous && previous->element->GetKind() == cover->element->GetKind() &&
        AreIndicesContiguousInContent(*previous->element, *cover->element) &&
        RectsNear(cover->rect, previous->rect)) {
      CoverGroup& group = groups.back();
      group.whole.primary.Union(cover->primary);
      group.whole.secondary.Union(cover->secondary);
      group.whole.rect.Union(cover->rect);
      group.members.push_back(cover);
    } else {
      groups.push_back({*cover, {cover}});
    }
  }
  return groups;
}

void DissolveGroup(CoverContext& context, const CoverGroup& group) {
  // A set, so that one pass over the covers removes all members.
  const std::unordered_set<const CoverItem*> members(group.members.begin(), group.members.end());
  std::erase_if(context.covers, [&](const CoverItem* cover) { return members.contains(cover); });
  for (const CoverItem* member : group.members) context.AddToContent(*member);
}

bool VerifyCoverGroups(CoverContext& context, bool& changed) {
  // Taken once, before anything is dissolved, so that all groups are measured against the same
  // extent.
  const CJXQDFLR_FloatRange content_extent = CollectSecondaryProjections(context.bands).Extent();
  std::vector<CoverGroup> groups = GroupCovers(context);
  if (groups.empty()) return false;
  std::ranges::stable_sort(groups, {}, [](const CoverGroup& group) {
    return std::pair(group.whole.primary.lo, group.whole.primary.hi);
  });
  for (const CoverGroup& group : groups) {
    // Groups that passed earlier in this loop are not asked again here, though the content may
    // have grown since; `changed` makes VerifyCovers start another round.
    if (StaysCover(context, group, content_extent)) continue;
    DissolveGroup(context, group);
    changed = true;
    if (context.bands.size() < 2) {
      context.GiveUpCovers();
      return false;
    }
  }
  return true;
}

}  // namespace layout::covers

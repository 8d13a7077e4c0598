/*
 * Checks the covers round after round until a round changes nothing, and afterwards releases those
 * that merely back a text box. A round finds the columns, tests the groups against them, dissolves
 * groups that rest on other content, finds the columns again and releases runs that fill no gap.
 * Whatever is released becomes content in the shared context and can change the verdict on the
 * remaining covers, which is why the rounds repeat.
 */
#include "layout/generators/covers/refinement.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/generators/covers/column_gaps.h"
#include "layout/generators/covers/groups.h"

namespace layout::covers {
namespace {

// ---- Covers that rest on content

// Whether all that the band has under the group are rules.
bool HoldsOnlyRulesUnder(const CoverBand& band, const CoverItem& whole) {
  // A band with nothing under the group gives false, the same as one with text there.
  bool has_any = false;
  for (const CoverItem* item : band.items) {
    if (!item->HasArea() || !item->primary.Intersects(whole.primary)) continue;
    if (!item->is_ruling) return false;
    has_any = true;
  }
  return has_any;
}

// Whether the group ends over nothing but rules. A column that holds both of its ends is asked once.
bool EndsOverRules(const CoverBands& bands, const CoverItem& whole) {
  bool low = false, high = false;
  for (const CoverBand& band : bands) {
    if (!band.IsUsable()) continue;
    if (!low && band.interval.ContainsValue(whole.primary.lo)) {
      if (!HoldsOnlyRulesUnder(band, whole)) return false;
      low = true;
    } else if (low && high) {
      return true;
    } else if (!high && band.interval.ContainsValue(whole.primary.hi)) {
      if (!HoldsOnlyRulesUnder(band, whole)) return false;
      high = true;
    }
  }
  // One end over rules is enough, as the other may lie over a gap. For a band from 0 to 100 and a
  // group from 20 to 80, `low` is set and `high` stays false, because the first branch takes the
  // band.
  return low || high;
}

// A group, with what only the columns tell of it.
struct GroupOnColumns {
  CoverGroup group;
  bool holds_column = false;
  bool ends_over_rules = false;
};

void AskColumns(CoverContext& context, std::vector<GroupOnColumns>& groups) {
  for (GroupOnColumns& each : groups) {
    each.holds_column = std::ranges::any_of(context.bands, [&](const CoverBand& band) {
      return band.IsUsable() && each.group.whole.primary.Contains(band.interval);
    });
    // A refused budget counts as ending over rules, which makes RestsOn true, so the group is
    // given up and not kept unchecked.
    each.ends_over_rules =
        !context.work.Spend(std::ssize(context.content)) || EndsOverRules(context.bands, each.group.whole);
  }
}

bool RestsOn(const GroupOnColumns& each, const CoverItem& item) {
  constexpr float kMostOfIt = 0.9f;
  const CoverItem& whole = each.group.whole;
  if (item.primary.Contains(whole.primary) || item.rect.Contains(whole.rect) || each.ends_over_rules)
    return true;
  // A group that spans a whole column naturally overlaps much of what stands in it, so partial
  // overlap proves nothing here.
  if (each.holds_column) return false;
  const auto shares_most = [&](CJXQDFLR_FloatRange CoverItem::*extent) {
    // The share is that of the item, not of the group: an item from 0 to 100 and a group from 5 to
    // 200 have 95 in common, more than 90.
    return (item.*extent).Intersection(whole.*extent).Length() > kMostOfIt * (item.*extent).Length();
  };
  const auto holds_an_end = [&](CJXQDFLR_FloatRange CoverItem::*extent) {
    return (item.*extent).ContainsValue((whole.*extent).lo) ||
           (item.*extent).ContainsValue((whole.*extent).hi);
  };
  // The item lies mostly within the group's extent along one axis and holds one of its edges along
  // the other, so the group ends on top of it.
  const bool reaches_in = (shares_most(&CoverItem::secondary) && holds_an_end(&CoverItem::primary)) ||
                          (shares_most(&CoverItem::primary) && holds_an_end(&CoverItem::secondary));
  return reaches_in && IsCoverCandidate(item, kDefaultFontSize) && !OneShowsThrough(item, whole);
}

// Whether covers remain.
bool DissolveGroupsOnContent(CoverContext& context) {
  if (context.covers.empty() || context.content.empty()) return false;
  // Existing content is walked in drawing order. The loop below goes by index and reads the size
  // anew each time, because dissolved groups make the list longer.
  SortByDrawingOrder(context.content);
  std::vector<GroupOnColumns> groups;
  for (CoverGroup& group : GroupCovers(context)) groups.push_back({std::move(group)});
  AskColumns(context, groups);

  // What is dissolved joins the content, and may take others along.
  for (size_t i = 0; i < context.content.size() && !groups.empty(); ++i) {
    // Refers to the item, not to its slot, so it stays valid while the list grows.
    const CoverItem& item = *context.content[i];
    if (!item.HasArea() || item.element->IsText()) continue;
    for (size_t k = 0; k < groups.size();) {
      // With fewer than two bands no gap is left, and the remaining groups go without being asked.
      // After an erase `k` stays, as the next group has moved into its place.
      if (context.bands.size() >= 2 && !RestsOn(groups[k], item)) {
        ++k;
        continue;
      }
      DissolveGroup(context, groups[k].group);
      groups.erase(groups.begin() + static_cast<ptrdiff_t>(k));
      AskColumns(context, groups);
    }
  }
  return !context.covers.empty();
}

// ---- Runs of covers

// Whether the run fills a good part of a gap between columns.
bool SpansGap(const CJXQDFLR_FloatRange& run, const CJXQDFLR_RangeList& columns) {
  constexpr float kLeastShare = 0.3f;
  for (int i = 0; i < columns.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = columns.GapAt(i), common = gap.Intersection(run);
    // For a gap from 184 to 210 the share is 7.8: a run from 150 to 240 covers all 26 and passes,
    // one from 180 to 190 covers 6 and does not.
    if (common.HasLength() && common.Length() > kLeastShare * gap.Length()) return true;
  }
  return false;
}

bool ContinuesRun(const CJXQDFLR_FloatRange& run, const CoverItem& last, const CoverItem& cover) {
  // A cover 100 long may stand 5 away from the run; one 40 long gets the minimum of 2.5.
  const float reach = std::max(0.05f * cover.primary.Length(), 2.5f);
  return AreIndicesContiguousInContent(*last.element, *cover.element) &&
         FloatRangeGapBetween(run, cover.primary).Length() <= reach;
}

// The first run that spans no gap, as indices of covers; null when there is none.
CJXQDFLR_IntRange FindIdleRun(const CoverItems& covers, const CJXQDFLR_RangeList& columns) {
  // The covers have to be in drawing order, since each is compared with the one before it. The end
  // of the result is exclusive: if covers 0 and 1 form an idle run and 2 starts another, it is 0
  // to 2.
  CJXQDFLR_FloatRange run;
  int first = 0;
  for (int i = 0; i < std::ssize(covers); ++i) {
    if (run.IsNull()) {
      run = covers[i]->primary;
      first = i;
    } else if (ContinuesRun(run, *covers[i - 1], *covers[i])) {
      run.Union(covers[i]->primary);
    } else if (SpansGap(run, columns)) {
      run = {};  // the cover that ends a good run is not looked at itself
    } else {
      return {first, i};
    }
  }
  return run.IsNull() || SpansGap(run, columns) ? CJXQDFLR_IntRange{}
                                                : CJXQDFLR_IntRange{first, static_cast<int>(covers.size())};
}

void ReleaseIdleRuns(CoverContext& context, const CJXQDFLR_RangeList& columns, bool& changed) {
  CoverItems& covers = context.covers;
  // The search starts over after each removal, since erasing makes new neighbours. Each turn takes
  // out at least one cover, so it ends.
  for (CJXQDFLR_IntRange run; !(run = FindIdleRun(covers, columns)).IsNull(); changed = true) {
    const auto begin = covers.begin() + run.begin, end = covers.begin() + run.end;
    // Copied before the erase, which invalidates both iterators.
    context.content.insert(context.content.end(), begin, end);
    covers.erase(begin, end);
  }
}

bool FindColumns(CoverContext& context, CJXQDFLR_RangeList& columns) {
  columns = CollectRanges(context.bands);
  return AnalyseColumnGaps(context, context.bands, columns);
}

// One round. False when the covers had to be given up.
bool VerifyOnce(CoverContext& context, bool& changed) {
  CJXQDFLR_RangeList columns;
  if (!FindColumns(context, columns) || !VerifyCoverGroups(context, changed)) return false;
  // Dissolving only shrinks the list, so comparing sizes is enough to notice it. The columns are
  // then found again, because the runs must be measured against the gaps that are left.
  const size_t count = context.covers.size();
  if (!DissolveGroupsOnContent(context)) return false;
  changed |= context.covers.size() != count;
  if (!FindColumns(context, columns)) return false;
  ReleaseIdleRuns(context, columns, changed);
  return true;
}

}  // namespace

bool VerifyCovers(CoverContext& context) {
  // A round that sets `changed` has taken away at least one cover, so the loop comes to an end.
  for (bool changed = true; changed && !context.covers.empty();) {
    changed = false;
    if (!VerifyOnce(context, changed)) context.GiveUpCovers();
  }
  return !context.covers.empty();
}

bool ReleaseTextBoxCovers(CoverContext& context) {
  struct TextRun {
    int index;
    CJXQDFLR_Rect box;
  };
  std::vector<TextRun> runs;
  for (const ElementList& run : GroupElementsByExactIndexRuns(ElementsOf(context.content))) {
    // A run is known by the index of its first element, but its box goes around its text alone.
    TextRun text{run.front()->GetPageObjectIndex(), {}};
    for (const CJXQDFLR_ContentElement* element : run) {
      if (element->IsText()) text.box.Union(BoxOf(*element, Measure::kFontClipped));
    }
    runs.push_back(text);
  }

  SortByDrawingOrder(context.covers);
  CJXQDFLR_IntRange held;  // runs, by all covers so far
  bool has_released = false;
  // Walks a copy, because covers are erased from the list in the loop.
  for (const CoverItem* cover : CoverItems(context.covers)) {
    bool holds_text = false;
    for (int i = 0; i < std::ssize(runs); ++i) {
      // Only text painted after the cover, and wholly within it, can be text in its box.
      if (runs[i].index <= cover->element->GetPageObjectIndex() || !cover->rect.Contains(runs[i].box))
        continue;
      held.AddIndex(i);
      holds_text = true;
      // All covers together may hold one run only. Several covers behind the same run can go, but
      // a second run ends the search.
      if (held.Length() > 1) return false;
    }
    if (!holds_text) continue;
    std::erase(context.covers, cover);
    context.AddToContent(*cover);
    has_released = true;
  }
  return has_released;
}

}  // namespace layout::covers

/*
 * Puts elements into groups, by the painting order of their page objects and by the place they
 * take on an axis. For the first, the elements are sorted and a caller's test decides where a
 * group ends; the main flow is picked from such groups by its share of the characters. For the
 * second, what the elements cover is cut into short runs, and a sweep gives runs with the same
 * elements one shared profile across the axis. The coverage ratio is summed from these runs.
 */
#include "layout/columnsplit/context/element_runs.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/elements/element_access.h"

namespace layout::ColumnSplit {
namespace {

// The result is one unbroken range, so page objects that lie between those of the elements fall
// into it too.
CJXQDFLR_IntRange IndexRangeOf(ElementSpan elements) {
  CJXQDFLR_IntRange indices;
  for (const CJXQDFLR_ContentElement* element : elements) indices.Union(PageObjectOf(*element));
  return indices;
}

std::vector<ElementRuns::Run> CutIntoRuns(const CJXQDFLR_RangeList& covered, float length) {
  constexpr float kMostRuns = 100'000;  // tiny text must not make millions
  // The length grows with what is covered: at 500,000 in all, a length of 2 becomes 5. The shorter
  // last run of a range can come on top of the limit.
  length = std::max(length, covered.TotalLength() / kMostRuns);
  std::vector<ElementRuns::Run> runs;
  for (const CJXQDFLR_FloatRange& range : covered) {
    // A range of 5 cut by 2 gives three runs, of 2, 2 and 1. Against the axis they are counted
    // from `hi`, so the short one is still the last in walking order.
    const int count = static_cast<int>(std::ceil(range.Length() / length));
    for (int i = 0; i < count; ++i) {
      const float begin = length * i, end = length * (i + 1);
      const CJXQDFLR_FloatRange span = covered.forward
                                           ? CJXQDFLR_FloatRange{range.lo + begin, range.lo + end}
                                           : CJXQDFLR_FloatRange{range.hi - end, range.hi - begin};
      // The 0 holds the place until the sweep in GroupElementsIntoRuns sets the content.
      runs.push_back({span.Intersection(range), 0});
    }
  }
  return runs;
}

}  // namespace

ElementGroups GroupElementsByIndexRuns(
    ElementSpan elements, base::FunctionRef<bool(const CJXQDFLR_IntRange&, const CJXQDFLR_IntRange&)> joins) {
  ElementList sorted(elements.begin(), elements.end());
  SortInPaintingOrder(sorted);
  ElementGroups groups;
  CJXQDFLR_IntRange last;
  for (CJXQDFLR_ContentElement* element : sorted) {
    const CJXQDFLR_IntRange indices = PageObjectOf(*element);
    // An element is held against the one just before it, not against the whole group. The first
    // has nothing before it, so `joins` is not asked.
    if (groups.empty() || !joins(last, indices)) groups.emplace_back();
    groups.back().push_back(element);
    last = indices;
  }
  return groups;
}

CJXQDFLR_IntRange DominantFlowIndexRange(const ColumnContext& context, ElementSpan elements) {
  const ElementGroups groups =
      GroupElementsByIndexRuns(elements, [&](const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
        return AreRangesJoinedInFlow(context, a, b);
      });
  // A single group wins without a count, even if its elements have no characters.
  if (groups.size() == 1) return IndexRangeOf(groups.front());

  std::vector<int> chars;
  int chars_in_all = 0;
  for (const ElementList& group : groups) {
    int& of_group = chars.emplace_back(0);
    for (const CJXQDFLR_ContentElement* element : group) of_group += GetElementSourceInfo(context, *element);
    chars_in_all += of_group;
  }
  for (size_t i = 0; i < groups.size(); ++i) {
    // Of 10 characters a group needs 6, of 11 it needs 7, so two groups can't both pass.
    if (chars[i] > (chars_in_all + 1) / 2) return IndexRangeOf(groups[i]);
  }
  return {};
}

bool DoesPageObjectStraddleSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& span, Axis axis,
                                ElementSpan elements) {
  struct Sides {
    bool inside = false, outside = false;
  };
  std::unordered_map<int, Sides> sides_of;
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(context, *element), axis);
    // Mostly the centre decides: for a span from 10 to 20, text from 12 to 24 is inside. A rule
    // from 12 to 24 is outside, as it has to fit entirely.
    const bool sticks_out =
        GetElementCacheEntry(context, *element) == ElementClass::kRule && !span.Contains(extent);
    const bool is_inside = !sticks_out && span.ContainsValue(extent.Center());
    Sides& sides = sides_of[element->GetPageObjectIndex()];
    (is_inside ? sides.inside : sides.outside) = true;
    return sides.inside && sides.outside;
  });
}

ElementRuns GroupElementsIntoRuns(const ColumnContext& context, ElementSpan elements, Axis axis) {
  // A unit of 8 gives runs of 1.6; from 10 on they are 2 long. Narrower blanks are closed before
  // the cut, so a full run can't fall wholly into one and be left without elements.
  const float length = std::min(0.2f * GetContextMinUnit(context), 2.0f);
  CJXQDFLR_RangeList covered = ProjectElementsOnAxis(context, elements, axis);
  covered.MergeCloserThan(length);

  ElementRuns result;
  result.runs = CutIntoRuns(covered, length);
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(context, *element), axis);
    const auto begins_before = [&](const ElementRuns::Run& run) {
      return covered.forward ? run.span.hi <= extent.lo : run.span.lo >= extent.hi;
    };
    const auto begins_within = [&](const ElementRuns::Run& run) {
      return covered.forward ? run.span.lo < extent.hi : run.span.hi > extent.lo;
    };
    // Both searches rely on the runs being in walking order. With runs of 2 from 0, an element
    // from 3 to 5 lies in runs 1 and 2, stored as {1, 3}. Merely touching a run doesn't count.
    const auto first = std::ranges::partition_point(result.runs, begins_before);
    const auto last = std::partition_point(first, result.runs.end(), begins_within);
    if (first == last) continue;
    result.members.push_back(
        {element,
         {static_cast<int>(first - result.runs.begin()), static_cast<int>(last - result.runs.begin())}});
  }
  std::ranges::stable_sort(result.members, {},
                           [](const ElementRuns::Member& member) { return member.runs.begin; });

  // Where an element begins or ends, the content changes.
  std::vector<int> changes;
  for (const ElementRuns::Member& member : result.members) {
    changes.push_back(member.runs.begin);
    changes.push_back(member.runs.end);
  }
  // Members in the runs {0, 3} and {2, 5} give the changes 0, 2, 3 and 5, hence three contents:
  // one for runs 0 and 1, one for run 2 with both elements, one for runs 3 and 4.
  std::ranges::sort(changes);
  changes.erase(std::unique(changes.begin(), changes.end()), changes.end());

  // These point into `result.members`, which must not grow or be sorted again during the sweep.
  // `next` moves forward only, which is why the members are sorted by their first run.
  std::vector<const ElementRuns::Member*> present;
  auto next = result.members.begin();
  for (size_t i = 0; i + 1 < changes.size(); ++i) {
    std::erase_if(present, [&](const auto* member) { return member->runs.end <= changes[i]; });
    for (; next != result.members.end() && next->runs.begin == changes[i]; ++next) present.push_back(&*next);
    // Out of budget, the whole result is dropped, as the remaining runs would still have their
    // placeholder content.
    if (!context.job().budget.Spend(present.size())) return {};

    CJXQDFLR_RangeList pieces;
    for (const ElementRuns::Member* member : present) {
      pieces.Append(Across(BoxOf(context, *member->element), axis));
    }
    ElementRuns::Content& content = result.contents.emplace_back();
    content.cross_profile.AddAll(pieces);
    content.cross_span = content.cross_profile.Extent();
    for (int run = changes[i]; run < changes[i + 1]; ++run) {
      result.runs[run].content = static_cast<int>(result.contents.size()) - 1;
    }
  }
  return result;
}

float ComputeRunCoverageRatio(const ColumnContext& context, ElementSpan elements) {
  const CJXQDFLR_Rect box = BoxOf(context, elements);
  if (box.IsInvalid()) return -1;
  const ElementRuns runs = GroupElementsIntoRuns(context, elements, Axis::Y);
  // An exhausted budget ends here too, so -1 can also mean that no answer was reached.
  if (runs.runs.empty()) return -1;
  float covered = 0;
  for (const ElementRuns::Run& run : runs.runs) {
    covered += run.span.Length() * runs.ContentOf(run).cross_profile.TotalLength();
  }
  // In a box 100 wide and 10 high, with half the height covered over 100 and half over 40, this is
  // 700 of 1000, or 0.7. A box without area gives 0.
  return box.Area() > kEpsilon ? covered / box.Area() : 0;
}

}  // namespace layout::ColumnSplit

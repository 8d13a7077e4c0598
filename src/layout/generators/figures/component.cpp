/*
 * Implements the components that the figure generator joins, the rules for joining them and the
 * search for overlaps. A component keeps its boxes, page object ranges and first painted element
 * in step with its elements, so the rules can decide from these summaries alone. The merging
 * functions ask a rule about a pair and let Absorb combine the summaries. Painting order, as
 * Precedes defines it, is used by several rules and is what OverlapGraph expects of its input.
 */
#include "layout/generators/figures/component.h"

#include "layout/basics/merge_until_stable.h"
#include "layout/elements/layers/element_groups.h"

namespace layout {
namespace {

constexpr float kNearly = 0.9f;

bool IsBlended(const CJXQDFLR_ContentElement* element) { return !element->IsNormalBlend(); }

}  // namespace

// The later members are computed from `elements`, so it must be declared before them. An empty
// list would leave min_element without anything to point to. A box outside the grid gets an empty
// pixel box.
Component::Component(ComponentKind kind, ElementList members, const CJXQDFLR_PixelGrid& grid)
    : kind(kind),
      elements(std::move(members)),
      box(BoxOf(elements)),
      pixel_box(ClipRectToGrid(grid, box).value_or(PixelRect())),
      index_ranges(CollectElementIndexRanges(elements)),
      first_painted(*std::ranges::min_element(elements, ElementContentOrderLess)) {
  // Blending is recorded for figures and backgrounds only; other kinds start at -1 and get a
  // higher value only by absorbing one.
  if (!IsFigure()) return;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const int index = element->GetPageObjectIndex();
    if (index > last_blended && IsBlended(element)) last_blended = index;
  }
}

// `kind` and `has_merged_text` are left alone, so a caller that merges text has to set the flag
// itself. `other` stays in its list until the caller removes it.
void Component::Absorb(Component&& other) {
  elements.insert(elements.end(), other.elements.begin(), other.elements.end());
  box.Union(other.box);
  pixel_box.Union(other.pixel_box);
  index_ranges.AddAll(other.index_ranges);
  if (ElementContentOrderLess(other.first_painted, first_painted)) first_painted = other.first_painted;
  last_blended = std::max(last_blended, other.last_blended);
}

bool Precedes(const Component& a, const Component& b) {
  const CJXQDFLR_IntRangeSet &first = a.index_ranges, &second = b.index_ranges;
  // Components without page objects come last and are equal to each other.
  if (first.IsEmpty() || second.IsEmpty()) return !first.IsEmpty() && second.IsEmpty();
  for (int i = 0; i < std::min(first.Count(), second.Count()); ++i) {
    // The first differing range decides: {2 to 4, 6} comes before {2 to 4, 9}. If one list is the
    // beginning of the other, the shorter comes first.
    if (first.At(i) != second.At(i)) return first.At(i).Less(second.At(i));
  }
  if (first.Count() != second.Count()) return first.Count() < second.Count();
  return ElementContentOrderLess(a.first_painted, b.first_painted);  // pieces of one page object
}

void SortComponentsByLayerOrder(ComponentList& components) { std::ranges::stable_sort(components, Precedes); }

void AppendComponents(ComponentList& to, ComponentList&& from) {
  to.insert(to.end(), std::move_iterator(from.begin()), std::move_iterator(from.end()));
  from.clear();
}

bool RangeListsJoinWithoutNewGaps(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  CJXQDFLR_IntRangeSet both = a;
  both.AddAll(b);
  // Objects 1 to 3 and 7 to 9 joined with 4 to 6 close a gap, which passes. Joining 1 to 3 with 5
  // alone opens one, because object 4 lies between, and fails.
  return both.GapCount() <= a.GapCount() + b.GapCount();
}

// ---- Rules

bool CJXQDFLR_CanMerge(const Component& whole, const Component& part) {
  return whole.box.NearlyContains(part.box, kNearly);
}

bool CJXQDFLR_AbsoluteContains(const Component& whole, const Component& part) {
  return whole.box.Contains(part.box);
}

bool CJXQDFLR_MergeIntersect(const Component& whole, const Component& part) {
  return whole.box.Intersects(part.box);
}

bool CJXQDFLR_NonRingText(const Component& whole, const Component& part) {
  return !part.has_merged_text && CJXQDFLR_CanMerge(whole, part);
}

bool CJXQDFLR_PathMergeFigure(const Component& whole, const Component& part) {
  // Merged text bars only figures, frames and tables; a path or a text with the flag may still be
  // taken.
  const bool has_own_text = (part.IsFigure() || part.IsFrameOrTable()) && part.has_merged_text;
  return !has_own_text && CJXQDFLR_AbsoluteContains(whole, part);
}

bool CJXQDFLR_FigureMergeText(const Component& whole, const Component& part) {
  return CJXQDFLR_CanMerge(whole, part) && Precedes(whole, part);
}

bool CJXQDFLR_TableMergeFigure(const Component& whole, const Component& part) {
  constexpr float kMostMargin = 1, kMostShared = 0.8f;
  // The margin is a twentieth of the size but at most 0.5: a table 200 wide gets 0.5, one 4 wide
  // gets 0.2.
  const CJXQDFLR_Rect widened = whole.box.Inflated(std::min(0.1f * whole.box.Width(), kMostMargin) / 2,
                                                   std::min(0.1f * whole.box.Height(), kMostMargin) / 2);
  if (widened.Contains(part.box)) return true;
  // A part without area, such as a thin line, cannot pass this comparison and can join only
  // through the widened box.
  return !part.has_merged_text && RangeListsJoinWithoutNewGaps(whole.index_ranges, part.index_ranges) &&
         whole.box.Intersection(part.box).Area() > kMostShared * part.box.Area();
}

bool CJXQDFLR_TableMergeText(const Component& whole, const Component& part) {
  return whole.box.Intersects(part.box) && (part.elements.size() == 1 || CJXQDFLR_CanMerge(whole, part));
}

bool CJXQDFLR_GMergeGViaBlendType(const Component& whole, const Component& part) {
  // Without ranges GetFirstIndex gives -1, and any blended part would pass, hence the first test.
  // A whole that starts at object 5 takes a part whose last blended object is 8, if their boxes
  // intersect.
  return !whole.index_ranges.IsEmpty() && part.last_blended > whole.GetFirstIndex() &&
         whole.box.Intersects(part.box);
}

bool CJXQDFLR_ContainsWithIndexOrder(const Component& whole, const Component& part) {
  return whole.box.Contains(part.box) && Precedes(whole, part);
}

bool CJXQDFLR_AlmostContainsWithIndexOrder(const Component& whole, const Component& part) {
  return CJXQDFLR_FigureMergeText(whole, part);
}

bool CJXQDFLR_RMergeG(const Component& whole, const Component& part) {
  return whole.box.NearlyContains(part.box, 0.85f);
}

bool HaveSideInCommon(const Component& whole, const Component& part) {
  constexpr float kMargin = 2.5f;  // points
  const auto meet_across = [&](Axis axis) {
    const CJXQDFLR_FloatRange a = Along(whole.box, axis), b = Along(part.box, axis);
    const CJXQDFLR_FloatRange over = Across(whole.box, axis), under = Across(part.box, axis);
    // Two rows from 0 to 200 across, one from 0 to 20 down and the next from 21 to 40, agree at
    // both ends and lie 1 apart, so they meet.
    return FloatNearlyEqual(a.lo, b.lo, kMargin) && FloatNearlyEqual(a.hi, b.hi, kMargin) &&
           (FloatNearlyEqual(over.lo, under.hi, kMargin) || FloatNearlyEqual(over.hi, under.lo, kMargin));
  };
  return meet_across(Axis::X) || meet_across(Axis::Y);
}

// ---- Merging

void MergeAll(ComponentList& components) {
  if (components.size() < 2) return;
  // The reference stays valid because only what follows the first component is erased.
  Component& all = components.front();
  for (size_t i = 1; i < components.size(); ++i) all.Absorb(std::move(components[i]));
  // A background that took in everything else is no longer just a background.
  if (all.kind == ComponentKind::kBackground) all.kind = ComponentKind::kFigure;
  all.has_merged_text = false;
  components.erase(components.begin() + 1, components.end());
}

void MergeWithinList(ComponentList& components, MergeRule* rule) {
  MergeUntilStable(components, rule,
                   [](Component& whole, Component& part) { whole.Absorb(std::move(part)); });
}

void MergeAcrossLists(ComponentList& targets, ComponentList& sources, MergeRule* rule) {
  for (Component& target : targets) MergeIntoComponent(target, sources, rule);
}

bool MergeIntoComponent(Component& target, ComponentList& sources, MergeRule* rule) {
  // What sticks out joins at the end, so that the target does not grow while others are tried.
  ComponentList joining;
  // The test also does the work: a source is absorbed or set aside, and returning true then
  // removes it from the list.
  const size_t removed = std::erase_if(sources, [&](Component& source) {
    if (!rule(target, source)) return false;
    if (target.pixel_box.Contains(source.pixel_box)) {
      target.Absorb(std::move(source));
    } else {
      joining.push_back(std::move(source));
    }
    return true;
  });
  // Sources refused above are not tried again against the larger target; that takes another call.
  for (Component& source : joining) target.Absorb(std::move(source));
  return removed > 0;
}

// ---- Overlaps

OverlapGraph::OverlapGraph(const ComponentList& components,
                           base::FunctionRef<bool(const Component&, const Component&)> related)
    : before_(components.size()), after_(components.size()) {
  for (size_t later = 0; later < components.size(); ++later) {
    // Each pair is tested once, and both loops run upwards, which keeps the lists of indices
    // ascending. The boxes are compared first, as `related` may cost much more.
    for (size_t earlier = 0; earlier < later; ++earlier) {
      if (!components[earlier].box.Meets(components[later].box)) continue;
      if (!related(components[earlier], components[later])) continue;
      before_[later].push_back(static_cast<int>(earlier));
      after_[earlier].push_back(static_cast<int>(later));
    }
  }
}

const BoxGrid& ComponentOverlapRelation::BoxesIn(const Component& component) {
  const auto known = boxes_.find(&component);
  if (known != boxes_.end()) return known->second;
  // The map keeps its entries in place when it grows, so references returned earlier remain valid.
  return boxes_.emplace(&component, BoxGrid(BoxesOf(component.elements))).first->second;
}

bool ComponentOverlapRelation::operator()(const Component& a, const Component& b) {
  if (a.IsText() && b.IsText()) return false;
  if (!a.box.Meets(b.box)) return false;
  // A frame or table counts with its whole box, so content in its blank inside overlaps it too.
  if (a.IsFrameOrTable() || b.IsFrameOrTable()) return a.box.Intersects(b.box);

  // The component with fewer elements is walked through and the other one is looked up in its
  // grid, which keeps the number of lookups low.
  const Component& small = a.elements.size() < b.elements.size() ? a : b;
  const BoxGrid& others = BoxesIn(&small == &a ? b : a);
  CJXQDFLR_RecognizeContext& context = small.elements.front()->GetRecognizeContext();
  return std::ranges::any_of(small.elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    const std::vector<int> near = others.Meeting(box);
    // A heap of content on one spot costs a lot, and overlaps anyway.
    if (!context.budget.Spend(std::ssize(near) + 1)) return true;
    return std::ranges::any_of(near, [&](int index) { return others[index].Intersects(box); });
  });
}

}  // namespace layout

// A heading over the left of three columns, and two of them below it:
//
//   Heading        | text      Heading
//   text | text    | text  ->  text | text | text
//   text | text    | text      text | text | text
//
// The page was first cut beside the heading, so that two columns lie in the left one of two. They belong
// together if all are about as high.

#include <algorithm>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

using enum StructureType;

// How far a set may reach into what stands before or behind it in its column.
float ReachInto(const CJXQDFLR_FloatRange& neighbour, Edition edition) {
  constexpr PerEdition<float> kShare{.full = 0.35f, .lite = 0};
  constexpr float kFurthest = 5;  // points
  return std::min(kShare[edition] * neighbour.Length(), kFurthest);
}

// The extent of the inner set across the lines, stretched to its neighbours, or to the ends of the outer set
// where it has none. On a vertical page the previous part counts as the one on the left.
CJXQDFLR_FloatRange InnerColumnSetBand(const CJXQDFLR_StructureElement& outer,
                                       const CJXQDFLR_StructureElement& inner, Axis across) {
  const StructureSpan siblings = Children(*inner.GetOwner());
  const auto place = std::ranges::find(siblings, &inner);
  const CJXQDFLR_FloatRange ends = Along(BoxOf(outer), across);
  CJXQDFLR_FloatRange band = Along(BoxOf(inner), across);

  const auto box_of = [&](auto at) { return at == siblings.end() ? CJXQDFLR_Rect() : BoxOf(**at); };
  CJXQDFLR_Rect high = box_of(place == siblings.begin() ? siblings.end() : place - 1);
  CJXQDFLR_Rect low = box_of(place + 1);
  if (across == Axis::X) std::swap(high, low);
  const CJXQDFLR_FloatRange above = Along(high, across), below = Along(low, across);
  const Edition edition = inner.GetVersion();
  band.hi = std::max(band.hi, high.HasArea() ? above.lo + ReachInto(above, edition) : ends.hi);
  band.lo = std::min(band.lo, low.HasArea() ? below.hi - ReachInto(below, edition) : ends.lo);
  return band;
}

bool HasRotatedColumn(const CJXQDFLR_StructureElement& element) {
  return std::ranges::any_of(
      CollectDescendants(element, kSection, Nested::kToo),
      [](const CJXQDFLR_StructureElement* section) { return section->GetAttr(attr::kRotation) != 0; });
}

// Whether the texts of two neighbouring columns were painted in turns.
bool HasInterleavedColumns(const CJXQDFLR_StructureElement& set) {
  CJXQDFLR_IntRange previous;
  for (const CJXQDFLR_StructureElement* column : Children(set)) {
    const CJXQDFLR_IntRange texts = GetContentIndexRangeIf(*column, IsTextContentElement);
    if (previous.Intersects(texts)) return true;
    previous = texts;
  }
  return false;
}

// What the outer set holds besides the inner one.
struct Surroundings {
  std::vector<CJXQDFLR_FloatRange> same_column;  // across the lines
  CJXQDFLR_FloatRange other_columns;
  bool has_rotated_column = false;
};

Surroundings LookAround(const CJXQDFLR_StructureElement& outer, const CJXQDFLR_StructureElement& inner,
                        Axis across) {
  Surroundings found;
  const CJXQDFLR_StructureElement* below = &inner;
  for (const CJXQDFLR_StructureElement* at = inner.GetOwner();; below = at, at = at->GetOwner()) {
    for (const CJXQDFLR_StructureElement* child : Children(*at)) {
      if (child == below) continue;
      const CJXQDFLR_FloatRange extent = Along(BoxOf(*child), across);
      if (at != &outer) {
        found.same_column.push_back(extent);
      } else {
        found.other_columns.Union(extent);
        found.has_rotated_column |= HasRotatedColumn(*child);
      }
    }
    if (at == &outer) return found;
  }
}

bool ReachesAllColumns(const CJXQDFLR_FloatRange& band, const CJXQDFLR_FloatRange& columns, Edition edition) {
  if (edition == Edition::Full) return band.Contains(columns);
  const float margin = std::clamp(0.05f * columns.Length(), 1.0f, 5.0f);
  return band.Contains(columns.Deflate(margin, margin));
}

bool StandsInTheWay(const CJXQDFLR_FloatRange& part, const CJXQDFLR_FloatRange& band, Edition edition) {
  constexpr Editions kMayReachIn = kFullOnly;  // as long as the middle stays outside
  return band.Intersects(part) && (!kMayReachIn[edition] || band.ContainsValue(part.Center()));
}

bool NestedColumnSetFits(const CJXQDFLR_StructureElement& outer, const CJXQDFLR_StructureElement& inner,
                         WritingDirection direction) {
  const Edition edition = inner.GetVersion();
  const Axis across = Other(ColumnFrame(direction).LineAxis());
  const CJXQDFLR_FloatRange band = InnerColumnSetBand(outer, inner, across);
  const Surroundings around = LookAround(outer, inner, across);
  if (!ReachesAllColumns(band, around.other_columns, edition)) return false;
  if (std::ranges::any_of(around.same_column,
                          [&](const auto& part) { return StandsInTheWay(part, band, edition); })) {
    return false;
  }
  if (!around.has_rotated_column || HasRotatedColumn(inner)) return true;
  return HasInterleavedColumns(edition == Edition::Full ? outer : inner);
}

void MergeNestedColumnSet(CJXQDFLR_StructureElement& outer, CJXQDFLR_StructureElement& inner,
                          WritingDirection direction) {
  StructureList columns = TakeChildren(inner), rows{&outer}, emptied;
  CJXQDFLR_StructureElement* below = &inner;
  for (CJXQDFLR_StructureElement* at = inner.GetOwner();; below = at, at = at->GetOwner()) {
    for (CJXQDFLR_StructureElement* child : TakeChildren(*at)) {
      (child == below ? emptied : at == &outer ? columns : rows).push_back(child);
    }
    if (at == &outer) break;
  }

  const ReadingFrame frame = ColumnFrame(direction);
  SortElementsByOrientation(columns, frame, kLineStart);
  NumberColumns(columns);
  outer.GetContents().SetStructureChildren(std::move(columns), ContentsKind::kSideBySide);
  SortElementsByOrientation(rows, frame, kHead);
  NumberRows(rows);

  CJXQDFLR_StructureElement& place = *outer.GetOwner();
  StructureList siblings = TakeChildren(place);
  CJXQDFLR_StructureElement& stack =
      NewGroup(outer.GetRecognizeContext(), kGroup, std::move(rows), ContentsKind::kStacked);
  stack.SetAttr(attr::kRowColSpan, outer.GetAttr(attr::kRowColSpan));
  if (outer.HasAttr(attr::kLRMode)) stack.SetAttr(attr::kLRMode, outer.GetAttr(attr::kLRMode));
  std::ranges::replace(siblings, &outer, &stack);
  place.GetContents().SetStructureChildren(std::move(siblings), ContentsKind::kStacked);
  for (CJXQDFLR_StructureElement* element : emptied) Retire(*element);
}

// The set in one of whose columns this one lies, with nothing but stacks in between. Null without one.
CJXQDFLR_StructureElement* FindOuterColumnSet(const CJXQDFLR_StructureElement& inner,
                                              WritingDirection direction) {
  for (CJXQDFLR_StructureElement* above = inner.GetOwner(); above; above = above->GetOwner()) {
    const bool is_set = above->Is(kColumnSet);
    if (!is_set && !(above->HasAttr(attr::kRowColSpan) && ChildrenAllLackColumnSpan(*above))) return nullptr;
    if (GetColumnWritingMode(*above) != direction) return nullptr;
    if (is_set) return above;
  }
  return nullptr;
}

}  // namespace

Visit StepMergeNestedColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  if (!element.Is(kColumnSet)) return Visit::kDescend;
  const WritingDirection direction = GetColumnWritingMode(element);
  CJXQDFLR_StructureElement* outer = FindOuterColumnSet(element, direction);
  if (!outer || !outer->GetOwner() || !NestedColumnSetFits(*outer, element, direction))
    return Visit::kDescend;
  for (CJXQDFLR_StructureElement* column : Children(element)) work.walk.Add(*column);
  MergeNestedColumnSet(*outer, element, direction);
  return Visit::kSkip;
}

}  // namespace layout

/*
 * Nested groups are brought on one level, first where their parts stand side by side and later
 * where they are stacked. Both passes share one way of flattening: the children are taken out of
 * the element, groups of the same kind and direction are replaced by what they hold, and the list
 * is numbered and stored back. The column pass also decides where columns are looked for at all,
 * and leaves marks and main parts in the shared work for elements visited later.
 */
#include "layout/processors/columns/column_flattening.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

using enum StructureType;

bool IsGroupType(const CJXQDFLR_StructureElement& element) {
  return element.Is(kDocument) || element.Is(kRoot) || element.Is(kGroup) || element.Is(kTableCell);
}

// ---- Where columns are looked for

bool ChildBoxesOverlap(const StructureList& elements) {
  // Each box is compared with the hull of all before it, not with each single one. After {0, 10,
  // 0, 10} and {20, 30, 20, 30} the hull is {0, 30, 0, 30}, so {22, 28, 0, 10} overlaps though it
  // touches neither. A box without area counts as overlapping too.
  CJXQDFLR_Rect covered;
  for (const CJXQDFLR_StructureElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!box.HasArea() || covered.Intersects(box)) return true;
    covered.Union(box);
  }
  return false;
}

// The one whose content covers most, measured by its projections. Null when none covers anything.
const CJXQDFLR_StructureElement* SelectDominantChild(const StructureList& elements) {
  // A lone element is not measured, and is returned even if it covers nothing.
  if (elements.size() == 1) return elements.front();
  const CJXQDFLR_StructureElement* largest = nullptr;
  float largest_area = 0;
  for (const CJXQDFLR_StructureElement* element : elements) {
    const ElementList content = GetContentElementsDeep(*element);
    const float area =
        ProjectBoxes(content, Axis::X).TotalLength() * ProjectBoxes(content, Axis::Y).TotalLength();
    // Of equal areas the earlier one wins, and an area of zero never does.
    if (area <= largest_area) continue;
    largest_area = area;
    largest = element;
  }
  return largest;
}

// The parts of a section but for its graphics, from the left.
StructureList PartsFromLeft(const CJXQDFLR_StructureElement& section) {
  StructureList parts(Children(section).begin(), Children(section).end());
  std::erase_if(parts, [](const auto* part) { return part->Is(kDecoration) || part->Is(kFigure); });
  SortElementsByOrientation(parts, ReadingFrame(), kLineStart);
  return parts;
}

// Where the parts of a section overlap, they are no columns. Then only the main one is looked into, and in a
// figure none.
bool AdmitColumnCandidate(const CJXQDFLR_StructureElement& element, ColumnWork& work) {
  // The entry was made when the owner was visited, which comes before its children. If the main
  // part is null, no child is admitted.
  if (const auto found = work.main_parts.find(element.GetOwner()); found != work.main_parts.end())
    return found->second == &element;

  switch (element.GetAttr(attr::kLRMode)) {
    case LRMode::kBordered:
    case LRMode::kHalfTable:
      // The mark keeps later passes from looking for tables in it, but columns are still looked
      // for.
      if (element.Is(kTable)) work.marks[&element] |= kKeptAsItIs;
      return true;
    case LRMode::kFigure:
      return !ChildBoxesOverlap(PartsFromLeft(element));
    case LRMode::kSection: {
      if (!element.Is(kGroup)) return true;
      const StructureList parts = PartsFromLeft(element);
      // The section itself is still admitted; the entry only holds back its children other than
      // the main one.
      if (ChildBoxesOverlap(parts)) work.main_parts[&element] = SelectDominantChild(parts);
      return true;
    }
    default:
      return true;
  }
}

// ---- Many levels into one

// The children of `top` in order, each group that dissolves replaced by its own children.
StructureList FlattenBelow(CJXQDFLR_StructureElement& top,
                           base::FunctionRef<bool(CJXQDFLR_StructureElement&)> dissolves) {
  // The open elements are a stack, so groups within dissolved groups are tested as well, at any
  // depth. Until the caller stores the result, `top` has no children.
  StructureList flat, open = TakeChildren(top);
  std::ranges::reverse(open);  // the next one is the last
  while (!open.empty()) {
    CJXQDFLR_StructureElement& element = *open.back();
    open.pop_back();
    if (!dissolves(element)) {
      flat.push_back(&element);
      continue;
    }
    // The children are taken out before the group is retired, and pushed in reverse so that the
    // first is on top. With [a, [b, c], d] the stack after a and the group is d, c, b, and b comes
    // next.
    const StructureList children = TakeChildren(element);
    Retire(element);
    open.insert(open.end(), children.rbegin(), children.rend());
  }
  return flat;
}

}  // namespace

std::optional<WritingDirection> DirectionOfColumnsIn(CJXQDFLR_StructureElement& element) {
  if (Children(element).empty() || !(IsGroupType(element) || element.Is(kDecoration)) ||
      !ChildrenAllLackRowSpan(element)) {
    return std::nullopt;
  }
  const WritingDirection direction = GetColumnWritingMode(element);
  // Children that do not follow each other strictly in this direction are no columns, even when
  // none has a row.
  return ChildrenOverlapAlongInline(element, direction) ? std::nullopt : std::optional(direction);
}

void BuildColumnSet(CJXQDFLR_StructureElement& element, WritingDirection direction) {
  // A child that holds no columns yields an empty optional, which equals no direction, so it stays
  // whole. The element's own direction has to be known beforehand, as it is empty by now.
  StructureList columns = FlattenBelow(
      element, [&](CJXQDFLR_StructureElement& child) { return DirectionOfColumnsIn(child) == direction; });
  NumberColumns(columns);
  // Only a plain group may change its type. A root, document, cell or decoration keeps its own and
  // gets the new set as its only child.
  if (element.Is(kGroup)) {
    StoreChildren(element, std::move(columns));
    element.SetType(kColumnSet);
    return;
  }
  CJXQDFLR_StructureElement& set = NewGroup(element.GetRecognizeContext(), kColumnSet, std::move(columns),
                                            element.GetContentsKind(), element.GetOrientation());
  set.SetAttr(attr::kColumnWritingMode, direction == WritingDirection::kVerticalRightToLeft
                                            ? WritingMode::kVerticalRightToLeft
                                            : WritingMode::kLeftToRight);
  set.SetAttr(attr::kLRMode, LRMode::kColumn);
  StoreChildren(element, StructureList{&set});
}

// A column set is no group type here, so within a stack it stays one row and is not dissolved.
bool IsRowStackCandidate(const CJXQDFLR_StructureElement& element) {
  return IsGroupType(element) && element.GetAttr(attr::kColumnBlockType) != kTableBlock &&
         ChildrenAllLackColumnSpan(element);
}

void FlattenRowStack(CJXQDFLR_StructureElement& element) {
  // Asked before the flattening takes the children away, since the direction may have to come from
  // the text below.
  const WritingDirection direction = GetColumnWritingMode(element);
  StructureList rows = FlattenBelow(element, [&](CJXQDFLR_StructureElement& child) {
    return IsRowStackCandidate(child) && GetColumnWritingMode(child) == direction;
  });
  NumberRows(rows);
  StoreChildren(element, std::move(rows));
}

// ---- The passes

Visit StepBuildColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  if (!AdmitColumnCandidate(element, work)) {
    // Nothing below is visited in this pass, and the mark tells later ones to look for no tables
    // here.
    work.marks[&element] |= kKeptAsItIs;
    return Visit::kSkip;
  }
  if (const auto direction = DirectionOfColumnsIn(element)) BuildColumnSet(element, *direction);
  return Visit::kDescend;
}

Visit StepFlattenRowStacks(CJXQDFLR_StructureElement& element, ColumnWork&) {
  if (IsRowStackCandidate(element)) FlattenRowStack(element);
  return Visit::kDescend;
}

}  // namespace layout

/*
 * Makes single figures out of pieces, in two ways. BuildFigureElements takes groups of members
 * that may be spread over the tree, collects their text blocks and content, and puts one decorated
 * figure under a common ancestor, after pruning what the members left empty. MergeFigureDivs looks
 * for groups of nothing but figures that meet the given regions, and turns the pieces into one
 * figure in place. In both, content is detached from its old elements before those are retired.
 */
#include "layout/processors/figures/figure_elements.h"

#include <algorithm>
#include <deque>
#include <optional>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using enum StructureType;

// ---- Where the figure goes

// The lowest element above all members, but no part of a table or text block.
CJXQDFLR_StructureElement* FindGroupAncestor(const FigureGroup& group) {
  // The search starts at the member's owner, so a member is not above itself.
  const auto is_above = [](const CJXQDFLR_StructureElement& element,
                           const CJXQDFLR_StructureElement* member) {
    const CJXQDFLR_StructureElement* at = member->GetOwner();
    while (at && at != &element) at = at->GetOwner();
    return at != nullptr;
  };
  // Climbs from the first member's owner until the others are below as well. The group must not be
  // empty.
  CJXQDFLR_StructureElement* ancestor = group.front()->GetOwner();
  while (ancestor &&
         !std::ranges::all_of(group, [&](const auto* member) { return is_above(*ancestor, member); })) {
    ancestor = ancestor->GetOwner();
  }
  // Cells are not in this list, so a figure whose members share a cell stays in that cell. Null if
  // the climb runs out of owners.
  while (ancestor && (ancestor->Is(kTable) || ancestor->Is(kTableRow) || ancestor->Is(kSection))) {
    ancestor = ancestor->GetOwner();
  }
  return ancestor;
}

// ---- What the members leave behind

// Retires what holds nothing any more. An empty cell stays, unless its whole table is empty.
bool PruneEmptyElement(CJXQDFLR_StructureElement& element, bool cells_too);

void PruneEmptyChildren(CJXQDFLR_StructureElement& element, bool cells_too) {
  const auto is_gone = [&](CJXQDFLR_StructureElement* child) { return PruneEmptyElement(*child, cells_too); };
  const StructureSpan leading = LeadingChildren(element), main = MainChildren(element);
  // Copies, because children are retired while the lists are filtered and the element is given new
  // ones afterwards.
  StructureList kept_leading(leading.begin(), leading.end()), kept(main.begin(), main.end());
  const size_t leading_count = kept_leading.size(), count = kept.size();
  std::erase_if(kept_leading, is_gone);
  std::erase_if(kept, is_gone);
  if (kept.size() != count) {
    // Without anything to lead, leading children become the main ones.
    if (kept.empty()) kept = std::exchange(kept_leading, {});
    // The leading children are cleared before the main ones are stored and set again after that,
    // since they may just have become the main ones.
    element.GetContents().SetLeadingChildren({});
    StoreChildren(element, std::move(kept));
    if (!kept_leading.empty()) element.GetContents().SetLeadingChildren(kept_leading);
  } else if (kept_leading.size() != leading_count) {
    element.GetContents().SetLeadingChildren(kept_leading);
  }
}

bool PruneEmptyElement(CJXQDFLR_StructureElement& element, bool cells_too) {
  const bool may_go = cells_too || !element.Is(kTableCell);
  // Children go first, so an element that is emptied by this is itself found empty below.
  if (!element.IsLeaf()) PruneEmptyChildren(element, cells_too);
  if (!Children(element).empty() || !Content(element).empty()) {
    // Empty cells that stayed still count as children, so a table is judged by its content
    // instead: one with nothing but empty cells goes as a whole.
    if (!element.Is(kTable) || !GetContentElementsDeep(element).empty()) return false;
  } else if (!may_go) {
    return false;
  }
  Retire(element);
  // Tells the caller to drop its pointer to the element.
  return true;
}

// ---- Rows and columns

void ReorderChildrenBySpan(CJXQDFLR_StructureElement& element) {
  const StructureSpan current = MainChildren(element);
  StructureList children(current.begin(), current.end());
  std::optional<Axis> axis;
  for (const CJXQDFLR_StructureElement* child : children) {
    const CellSpan span = child->GetAttr(attr::kRowColSpan);
    if (span.rows.HasLength() || span.columns.HasLength()) {
      // The first child with a span decides for all, and rows win over columns if it has both.
      axis = span.rows.HasLength() ? Axis::Y : Axis::X;
      break;
    }
  }
  if (axis) {
    // Rows from the top, columns from the left; what has no box comes last.
    std::ranges::stable_sort(children, {}, [&](const CJXQDFLR_StructureElement* child) {
      const CJXQDFLR_Point centre = BoxOf(*child).Center();
      // Up is positive on the page, so y is negated to bring the top row first.
      const float place = *axis == Axis::X ? centre.x : -centre.y;
      // NaN has no place in an order and would break the sort, hence infinity.
      return std::isnan(place) ? std::numeric_limits<float>::infinity() : place;
    });
  }
  for (int index = 0; index < std::ssize(children); ++index) {
    CellSpan& span = children[index]->GetOrCreateAttr(attr::kRowColSpan);
    // Spans are numbered anew by position, one step for each child: the third gets At(2), whatever
    // it spanned before, and the other axis is cleared. Without an axis the children merely get
    // the attribute if they had none.
    if (axis == Axis::X) span = {.rows = {}, .columns = CJXQDFLR_IntRange::At(index)};
    if (axis == Axis::Y) span = {.rows = CJXQDFLR_IntRange::At(index), .columns = {}};
  }
  StoreChildren(element, std::move(children));
}

void BuildFigureElement(const FigureGroup& group) {
  // Has to be found while the members are still in their places, as it goes by their owners.
  CJXQDFLR_StructureElement* const anchor = FindGroupAncestor(group);
  if (!anchor) return;
  StructureList texts;
  ElementList content;
  for (CJXQDFLR_StructureElement* member : group) {
    if (member->Is(kSection)) {
      // The span told its place among its former siblings and means nothing in the new group.
      member->RemoveAttr(attr::kRowColSpan);
      ChildEdit(*member->GetOwner()).Remove(*member);
      texts.push_back(member);
    } else if (member->Is(kFigure) || member->Is(kDecoration) || member->Is(kRulings)) {
      // Only the content is taken. The emptied element stays in the tree until PruneEmptyChildren
      // retires it.
      const ElementList own = DetachContentElementsDeep(*member);
      content.insert(content.end(), own.begin(), own.end());
    }
  }
  // The content was collected member by member, which need not be the order in which it is
  // painted.
  SortInPaintingOrder(content);

  CJXQDFLR_RecognizeContext& context = anchor->GetRecognizeContext();
  StructureList parts{&NewLeaf(context, kFigure, std::move(content))};
  if (!texts.empty()) parts.push_back(&NewGroup(context, kGroup, std::move(texts)));
  CJXQDFLR_StructureElement& figure = NewGroup(context, kDecoration, std::move(parts));
  MarkDetected(figure);
  figure.SetAttr(attr::kDecoration, Decoration::kFigure);

  PruneEmptyChildren(*anchor, /*cells_too=*/false);
  // Read again after the pruning, which may have replaced the list.
  const StructureSpan kept = MainChildren(*anchor);
  StructureList children(kept.begin(), kept.end());
  children.push_back(&figure);
  anchor->GetContents().SetStructureChildren(std::move(children), ContentsKind::kComposed);
  // The figure was added at the end. If its siblings are rows or columns, this moves it to its
  // place and numbers them all again; otherwise it stays last.
  ReorderChildrenBySpan(*anchor);
}

// ---- Figures in pieces

bool IsFigureDiv(const CJXQDFLR_StructureElement& element) {
  const StructureSpan children = Children(element);
  if (!element.Is(kGroup) || children.size() < 2 ||
      !std::ranges::all_of(children, [](const auto* child) { return child->Is(kFigure); })) {
    return false;
  }
  const ElementList content = GetContentElementsDeep(element);
  // Drawings and images are not mixed: a group with paths in one piece and an image in another
  // stays in pieces.
  return std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsPath) ||
         std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsImage);
}

void MakeOneFigure(CJXQDFLR_StructureElement& group) {
  ElementList content = DetachContentElementsDeep(group);
  for (CJXQDFLR_StructureElement* piece : TakeChildren(group)) Retire(*piece);
  CJXQDFLR_StructureElement& figure = NewLeaf(group.GetRecognizeContext(), kFigure, std::move(content));
  figure.SetAttr(attr::kLRMode, LRMode::kDetected);
  figure.SetAttr(attr::kDecoration, Decoration::kFigure);
  // The group itself stays and now has one child, so IsFigureDiv no longer holds for it.
  group.GetContents().SetStructureChildren({&figure}, ContentsKind::kBlocks);
}

}  // namespace

void BuildFigureElements(const std::vector<FigureGroup>& groups) {
  // Groups are built one after the other in the changed tree. They must not share members, since
  // one emptied for the first group may be retired before the next is built.
  for (const FigureGroup& group : groups) BuildFigureElement(group);
}

void MergeFigureDivs(CJXQDFLR_StructureElement& root, const FigureRegions& regions) {
  std::deque<CJXQDFLR_StructureElement*> queue{&root};
  // Goes down level by level. The step of the loop removes the front, so continue drops an element
  // without looking at its children.
  for (; !queue.empty(); queue.pop_front()) {
    CJXQDFLR_StructureElement& element = *queue.front();
    const CJXQDFLR_Rect box = BoxOf(element);
    const auto meets_it = [&](const CJXQDFLR_Rect& region) { return region.Intersects(box); };
    // An element that meets no region ends the search on its branch, as do text blocks, tables and
    // decorations, whose figures are left alone.
    if (element.Is(kSection) || element.Is(kTable) || element.Is(kDecoration) || element.IsLeaf() ||
        std::ranges::none_of(regions, meets_it)) {
      continue;
    }
    if (IsFigureDiv(element)) {
      MakeOneFigure(element);
    } else {
      const StructureSpan children = Children(element);
      queue.insert(queue.end(), children.begin(), children.end());
    }
  }
}

}  // namespace layout

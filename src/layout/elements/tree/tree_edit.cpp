/*
 * Changes the tree of elements in place: makes leaves and groups, empties and refills them, and
 * retires what has dropped out. Most changes take a list out or copy it, alter the copy and store
 * it back, so a search that fails returns before the tree is touched. The stores keep the kind and
 * orientation of the element unless the sort of its items changes. Conversion of a detected region
 * joins the steps: content is gathered from below, handed to a new element with the same owner,
 * and the old element is retired.
 */
#include "layout/elements/tree/tree_edit.h"

#include <cassert>

#include "layout/elements/element_access.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// As the child leaves the leading children of `parent`.
bool TakeFromHead(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child) {
  // A copy, because the spans only view the list that the element holds.
  StructureList leading(LeadingChildren(parent).begin(), LeadingChildren(parent).end());
  // The number of erased entries tells whether the child was leading at all. With 0 nothing is
  // stored and its attribute stays.
  if (std::erase(leading, &child) == 0) return false;
  parent.GetContents().SetLeadingChildren(leading);
  child.RemoveAttr(attr::kDecoration);
  return true;
}

// One instance for each region class, all with the same signature, so that a table can hold them
// as plain function pointers.
template <class Region>
CJXQDFLR_AIContentElement* ConvertTo(CJXQDFLR_StructureElement& element) {
  // Detaching has to come before Retire, which marks all that is still below the element. Once the
  // leaves are empty, only structure elements are left to mark, and the content lives on in the
  // region.
  CJXQDFLR_AIContentElement& region = element.GetRecognizeContext().New<Region>(
      element.GetRecognizeContext(), element.GetOwner(), DetachContentElementsDeep(element));
  Retire(element);
  return &region;
}

}  // namespace

CJXQDFLR_StructureElement& NewStructure(CJXQDFLR_RecognizeContext& context, StructureType type) {
  return context.New<CJXQDFLR_StructureElement>(context, type);
}

CJXQDFLR_StructureElement& NewLeaf(CJXQDFLR_RecognizeContext& context, StructureType type,
                                   ElementList content, ContentsKind kind, BlockOrientation orientation) {
  // The kind must suit the items: leaf kinds for content, the others for structure elements.
  // Builds with NDEBUG do not check it.
  assert(IsLeafKind(kind));
  CJXQDFLR_StructureElement& leaf = NewStructure(context, type);
  leaf.GetContents().SetChildren(std::move(content), kind, orientation);
  return leaf;
}

CJXQDFLR_StructureElement& NewGroup(CJXQDFLR_RecognizeContext& context, StructureType type,
                                    StructureList children, ContentsKind kind, BlockOrientation orientation) {
  assert(!IsLeafKind(kind));
  CJXQDFLR_StructureElement& group = NewStructure(context, type);
  group.GetContents().SetStructureChildren(std::move(children), kind, orientation);
  return group;
}

StructureList TakeChildren(CJXQDFLR_StructureElement& element) {
  // Leading children go in front: {u} leading and {a, b} main give {u, a, b}.
  StructureList children = element.GetContents().TakeLeading();
  const StructureList main = element.GetContents().TakeMain();
  children.insert(children.end(), main.begin(), main.end());
  return children;
}

ElementList TakeContentElements(CJXQDFLR_StructureElement& leaf) { return leaf.GetContents().TakeContent(); }

void StoreChildren(CJXQDFLR_StructureElement& element, StructureList children) {
  // A kFlow line stays kFlow, even when it is given an empty list. Only a leaf changes its kind
  // here.
  const ContentsKind kind = element.IsLeaf() ? ContentsKind::kBlocks : element.GetContentsKind();
  element.GetContents().SetStructureChildren(std::move(children), kind, element.GetOrientation());
}

void StoreChildren(CJXQDFLR_StructureElement& leaf, ElementList content) {
  const ContentsKind kind = leaf.IsLeaf() ? leaf.GetContentsKind() : ContentsKind::kContent;
  leaf.GetContents().SetChildren(std::move(content), kind, leaf.GetOrientation());
}

// Each leaf hands over its list, and each group joins those of its children in their order. The
// child lists themselves are not altered, so the loop may run over them directly.
ElementList DetachContentElementsDeep(CJXQDFLR_StructureElement& element) {
  if (element.IsLeaf()) return TakeContentElements(element);
  ElementList content;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    const ElementList below = DetachContentElementsDeep(*child);
    content.insert(content.end(), below.begin(), below.end());
  }
  return content;
}

bool ReinsertHeldBackElements(CJXQDFLR_RecognizeContext& context, const ElementList& elements) {
  if (elements.empty()) return true;
  // Tested before anything is made, so that a refusal leaves no trace.
  if (!context.result_root || context.result_root->IsLeaf()) return false;
  CJXQDFLR_StructureElement* group = FindArtifactGroup(context);
  if (!group) {
    group = &NewLeaf(context, StructureType::kArtifacts, {});
    // Stores when this block ends, so the new group is already a child of the root when content is
    // put into it below.
    ChildEdit page(*context.result_root);
    page.items.insert(page.items.begin(), group);
  }
  // Old and new content are sorted as one list. Appending alone would leave the new pieces behind
  // all the old ones.
  ElementList all = DetachContentElementsDeep(*group);
  all.insert(all.end(), elements.begin(), elements.end());
  SortInPaintingOrder(all);
  StoreChildren(*group, std::move(all));
  return true;
}

void ApplyBlockOrientation(CJXQDFLR_StructureElement& element, BlockOrientation orientation) {
  element.GetContents().SetOrientation(orientation);
}

void Retire(IJXQDFLR_Element& element) {
  element.retired_ = true;
  element.NoteEdit();
  const CJXQDFLR_StructureElement* structure = element.AsStructureElement();
  // Content elements have nothing below them, so the recursion ends here.
  if (!structure) return;
  for (int index = 0; index < structure->GetContents().Count(); ++index) {
    IJXQDFLR_Element& item = *structure->GetContents().At(index);
    // The list may still name an item that now belongs elsewhere. The owner decides, not the list.
    if (item.GetOwner() == structure) Retire(item);
  }
}

// ---- Single changes

bool InsertContentElementByCharOrder(CJXQDFLR_StructureElement& leaf, const CJXQDFLR_ContentElement& place,
                                     CJXQDFLR_ContentElement& element) {
  // For an element that holds structure children this list is empty: the place is not found,
  // nothing is stored, and the element does not turn into a leaf.
  ContentEdit content(leaf);
  // With `place` beginning at character 4, a piece that begins at 2 goes before it, and one that
  // begins at 4 or 9 goes after it.
  return element.GetCharIntRange().begin < place.GetCharIntRange().begin
             ? content.InsertBefore(place, element)
             : content.InsertAfter(place, element);
}

bool MoveChildToHead(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child) {
  StructureList main(MainChildren(parent).begin(), MainChildren(parent).end());
  if (std::erase(main, &child) == 0) return false;
  StructureList leading(LeadingChildren(parent).begin(), LeadingChildren(parent).end());
  leading.push_back(&child);
  // In this order: without main children there can be no leading ones.
  parent.GetContents().SetLeadingChildren(leading);
  // Until this store the child stands in both lists.
  StoreChildren(parent, std::move(main));
  return true;
}

bool MoveHeadChildToMain(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child) {
  // Asked first, because TakeFromHead comes last and would report a missing child only after the
  // main list had changed.
  if (std::ranges::count(LeadingChildren(parent), &child) == 0) return false;
  StructureList main(MainChildren(parent).begin(), MainChildren(parent).end());
  main.push_back(&child);
  // Main before leading here too, so that the main list is filled while others still lead.
  StoreChildren(parent, std::move(main));
  return TakeFromHead(parent, child);
}

bool RemoveHeadStructureElement(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child) {
  // The child is not retired. A caller that drops it for good does that itself.
  return TakeFromHead(parent, child);
}

CJXQDFLR_AIContentElement* ConvertToAIContentElement(CJXQDFLR_StructureElement& element) {
  struct Conversion {
    Decoration region;
    CJXQDFLR_AIContentElement* (*convert)(CJXQDFLR_StructureElement&);
    Editions editions = kBothEditions;
  };
  // Regions without a row are not converted. A row without a third entry holds for both editions.
  static constexpr Conversion kConversions[] = {
      {Decoration::kAxisChart, ConvertTo<CJXQDFLR_AxisChartElement>},
      {Decoration::kFlowChart, ConvertTo<CJXQDFLR_FlowChartElement>},
      {Decoration::kPieChart, ConvertTo<CJXQDFLR_PieChartElement>},
      {Decoration::kFormula, ConvertTo<CJXQDFLR_FormulaElement>},
      {Decoration::kChemFormula, ConvertTo<CJXQDFLR_ChemFormulaElement>},
      {Decoration::kFigure, ConvertTo<CJXQDFLR_AIFigureElement>, kFullOnly},
      {Decoration::kFootNote, ConvertTo<CJXQDFLR_FootNoteElement>, kFullOnly},
      {Decoration::kBibliography, ConvertTo<CJXQDFLR_BibliographyElement>, kFullOnly},
  };
  const Edition edition = element.GetVersion();
  // The type is judged first, then the row: a kDecoration needs the full edition whatever its
  // region, while a kFigure marked kAxisChart passes in both.
  const bool may_convert =
      element.Is(StructureType::kFigure) || (kFullOnly[edition] && element.Is(StructureType::kDecoration));
  if (!may_convert || !element.GetOwner()) return nullptr;
  const auto found = std::ranges::find(kConversions, element.GetAttr(attr::kDecoration), &Conversion::region);
  // The last way out, since the conversion empties the element.
  if (found == std::end(kConversions) || !found->editions[edition]) return nullptr;
  return found->convert(element);
}

}  // namespace layout

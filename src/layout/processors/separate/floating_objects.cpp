/*
 * Moves detected figures and notes between two forms: elements of the tree, and single content
 * elements inside the text block next to them. Going in, the objects are listed first and folded
 * in afterwards, then groups that hold only another group are collapsed. A root without groups
 * gets one made of its formulas instead. Going back, a block that holds such elements is cut into
 * leaves, which take its place under its owner. One table tells for both directions what counts as
 * an object.
 */
#include "layout/processors/separate/floating_objects.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// A row ties the two forms of an object together: `decoration` and `type` name it in the tree,
// `element` names it inside a block. A kind missing from the table is neither folded in nor taken
// out again.
struct DetectedKind {
  Decoration decoration;
  StructureType type;
  ElementKind element;
};

// In the order in which they follow the text that they are taken from.
constexpr DetectedKind kDetectedKinds[] = {
    {Decoration::kFormula, StructureType::kFigure, ElementKind::kFormula},
    {Decoration::kAxisChart, StructureType::kFigure, ElementKind::kAxisChart},
    {Decoration::kFlowChart, StructureType::kFigure, ElementKind::kFlowChart},
    {Decoration::kPieChart, StructureType::kFigure, ElementKind::kPieChart},
    {Decoration::kChemFormula, StructureType::kFigure, ElementKind::kChemFormula},
    {Decoration::kFigure, StructureType::kFigure, ElementKind::kFigure},
    {Decoration::kFootNote, StructureType::kDecoration, ElementKind::kFootNote},
    {Decoration::kBibliography, StructureType::kDecoration, ElementKind::kBibliography},
};

bool IsDetectedObject(const CJXQDFLR_StructureElement& element) {
  return std::ranges::any_of(kDetectedKinds, [&](const DetectedKind& kind) {
    return element.Is(kind.type) && HasCode(element, attr::kDecoration, kind.decoration);
  });
}

bool IsFormulaFigure(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kFigure) &&
         (HasCode(element, attr::kDecoration, Decoration::kFormula) ||
          HasCode(element, attr::kDecoration, Decoration::kChemFormula));
}

// Does not go into artifacts, figures or decorations, whether or not they are detected, so an
// object nested in another is left to the outer one. The list is filled before any edit, which
// keeps the walk clear of changes to the child lists it reads.
void CollectFloatingObjects(CJXQDFLR_StructureElement& element, StructureList& found) {
  if (IsDetectedObject(element)) found.push_back(&element);
  if (element.Is(StructureType::kArtifacts) || element.Is(StructureType::kFigure) ||
      element.Is(StructureType::kDecoration)) {
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) CollectFloatingObjects(*child, found);
}

// The only text block beside an object; null when there is none, or another one.
CJXQDFLR_StructureElement* FindOnlyTextBlock(const CJXQDFLR_StructureElement& parent,
                                             const CJXQDFLR_StructureElement& object) {
  CJXQDFLR_StructureElement* block = nullptr;
  // Counts groups of any sort, also empty ones and ones with children. A filled leaf next to an
  // empty group therefore gives null, as the choice would not be clear.
  int groups = 0;
  for (CJXQDFLR_StructureElement* child : Children(parent)) {
    if (child == &object || !child->Is(StructureType::kGroup)) continue;
    ++groups;
    if (child->IsLeaf() && !Content(*child).empty()) block = child;
  }
  return groups == 1 ? block : nullptr;
}

// ---- Groups that hold nothing but another group

void TakeOver(CJXQDFLR_StructureElement& outer, CJXQDFLR_StructureElement& inner) {
  const ContentsKind kind = inner.GetContentsKind();
  const BlockOrientation orientation = inner.GetOrientation();
  if (inner.IsLeaf()) {
    TakeChildren(outer);
    outer.GetContents().SetChildren(TakeContentElements(inner), kind, orientation);
  } else {
    outer.GetContents().SetStructureChildren(TakeChildren(inner), kind, orientation);
  }
  Retire(inner);
}

CJXQDFLR_StructureElement* OnlyGroupIn(const CJXQDFLR_StructureElement& element) {
  const StructureSpan children = Children(element);
  return children.size() == 1 && children[0]->Is(StructureType::kGroup) ? children[0] : nullptr;
}

// Below the root one level of a chain goes at a time.
void CollapseSingleDivs(CJXQDFLR_StructureElement& element) {
  // With A > B > C, A takes over what B held and is left holding C; the return ends the walk
  // there, so C stays.
  CJXQDFLR_StructureElement* const inner = OnlyGroupIn(element);
  if (inner && element.Is(StructureType::kGroup)) {
    TakeOver(element, *inner);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) CollapseSingleDivs(*child);
}

}  // namespace

void InlineFloatingObjects(CJXQDFLR_StructureElement& root) {
  StructureList objects;
  CollectFloatingObjects(root, objects);
  for (CJXQDFLR_StructureElement* object : objects) {
    CJXQDFLR_StructureElement* const parent = object->GetOwner();
    // The object is a figure or decoration and so no group, which means that folding it in does
    // not change the count for the next object: two charts beside one block both go into it.
    CJXQDFLR_StructureElement* const block = parent ? FindOnlyTextBlock(*parent, *object) : nullptr;
    if (!block) continue;
    ContentEdit(*block).Append(*ConvertToAIContentElement(*object));
    ChildEdit(*parent).Remove(*object);
  }

  while (CJXQDFLR_StructureElement* inner = OnlyGroupIn(root)) TakeOver(root, *inner);
  CollapseSingleDivs(root);
}

void GroupRootFormulas(CJXQDFLR_StructureElement& root) {
  const StructureSpan children = Children(root);
  const auto is_group = [](const auto* child) { return child->Is(StructureType::kGroup); };
  const auto is_formula = [](const auto* child) { return IsFormulaFigure(*child); };
  // Any group at the top ends the call, even an empty one, and both tests run before the children
  // are taken, so an early return leaves the root as it was.
  if (std::ranges::any_of(children, is_group) || std::ranges::none_of(children, is_formula)) return;

  StructureList others;
  ElementList formulas;
  for (CJXQDFLR_StructureElement* child : TakeChildren(root)) {
    if (IsFormulaFigure(*child)) {
      formulas.push_back(ConvertToAIContentElement(*child));
    } else {
      others.push_back(child);
    }
  }
  others.push_back(&NewLeaf(root.GetRecognizeContext(), StructureType::kGroup, std::move(formulas)));
  root.GetContents().SetStructureChildren(std::move(others), ContentsKind::kBlocks);
}

namespace {

// The text first, then the objects kind by kind.
StructureList SeparateObjects(CJXQDFLR_StructureElement& block) {
  CJXQDFLR_RecognizeContext& context = block.GetRecognizeContext();
  ElementList rest = TakeContentElements(block);
  StructureList parts;
  // Order comes from the table, not from the block: text, foot note, formula A, formula B gives
  // text, A, B, foot note.
  for (const DetectedKind& kind : kDetectedKinds) {
    for (CJXQDFLR_ContentElement* object : rest) {
      if (object->GetKind() != kind.element) continue;
      ElementList members = AsAIContentElement(object)->TakeChildren();
      SortInPaintingOrder(members);
      CJXQDFLR_StructureElement& part = NewLeaf(context, kind.type, std::move(members));
      part.SetAttr(attr::kDecoration, kind.decoration);
      MarkDetected(part);
      parts.push_back(&part);
      // Only marked here, since `rest` is being walked; the marked ones are dropped below, before
      // what is left becomes the first part.
      Retire(*object);
    }
  }
  std::erase_if(rest, [](const CJXQDFLR_ContentElement* element) { return element->IsRetired(); });
  if (!rest.empty()) {
    SortInPaintingOrder(rest);
    parts.insert(parts.begin(),
                 &NewLeaf(context, StructureType::kFigure, std::move(rest), block.GetContentsKind()));
  }
  return parts;
}

bool IsObjectInText(const CJXQDFLR_ContentElement& element) {
  return std::ranges::any_of(kDetectedKinds,
                             [&](const DetectedKind& kind) { return element.GetKind() == kind.element; });
}

}  // namespace

void RestoreDetectedObjects(CJXQDFLR_StructureElement& element) {
  if (!element.IsLeaf()) {
    // A copy, because a child that is cut up replaces itself in this element's child list during
    // the loop.
    const StructureList children(Children(element).begin(), Children(element).end());
    for (CJXQDFLR_StructureElement* child : children) RestoreDetectedObjects(*child);
    return;
  }
  if (std::ranges::none_of(Content(element), [](const auto* each) { return IsObjectInText(*each); })) return;

  StructureList parts = SeparateObjects(element);
  CJXQDFLR_StructureElement* const owner = element.GetOwner();
  // A leaf without an owner has nowhere to put the parts, so it stays and becomes their parent,
  // with a contents kind chosen from the one it had as a leaf.
  if (!owner) {
    const ContentsKind kind = element.GetContentsKind();
    element.GetContents().SetStructureChildren(std::move(parts),
                                               kind == ContentsKind::kSpareContent ? ContentsKind::kDecorated
                                               : kind == ContentsKind::kTextRun    ? ContentsKind::kFlow
                                                                                   : ContentsKind::kBlocks,
                                               element.GetOrientation());
    return;
  }
  ChildEdit siblings(*owner);
  if (siblings.Replace(element, parts)) {
    Retire(element);
  } else {
    siblings.items.insert(siblings.items.end(), parts.begin(), parts.end());
  }
}

}  // namespace layout

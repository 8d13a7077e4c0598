/*
 * Moves recognized elements out of a leaf and into a watermark decoration at the end of the result
 * tree. Both marking functions follow one path: LeafContent hands out the elements, Finish gives
 * the leaf back the rest, and AppendToPage adds the new element under the root and tidies the
 * tree. If no element can be taken, the tree is left as it was. Finish must come before
 * AppendToPage, which may move or prune what the leaf still holds.
 */
#include "layout/processors/watermarks/watermark_output.h"

#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// Hands out the content of a leaf, each element once.
class LeafContent {
 public:
  explicit LeafContent(CJXQDFLR_StructureElement& leaf) : leaf_(leaf) {
    left_.insert(Content(leaf).begin(), Content(leaf).end());
  }

  ElementList Take(const ElementList& wanted) {
    ElementList taken;
    for (CJXQDFLR_ContentElement* element : wanted) {
      // Erasing succeeds once per element, so one named twice goes to the first group that names
      // it, and one that is not in the leaf is skipped.
      if (left_.erase(element)) taken.push_back(element);
    }
    return taken;
  }
  // The leaf keeps the others, in their order.
  void Finish() {
    // The content is taken out whole, filtered and put back. Until this runs, Take has changed
    // only the set, not the leaf.
    ElementList kept = TakeContentElements(leaf_);
    std::erase_if(kept, [&](const auto* element) { return !left_.contains(element); });
    leaf_.GetContents().SetChildren(std::move(kept), ContentsKind::kContent);
  }

 private:
  CJXQDFLR_StructureElement& leaf_;
  std::unordered_set<const CJXQDFLR_ContentElement*> left_;
};

void AppendToPage(CJXQDFLR_StructureElement& watermark) {
  CJXQDFLR_RecognizeContext& context = watermark.GetRecognizeContext();
  CJXQDFLR_StructureElement& root = *context.result_root;
  StructureList children;
  // A root with structure children keeps them. One that holds content directly has it moved into a
  // new group first, so that the watermark can stand beside it; an empty one gets the watermark as
  // its only child.
  if (!root.IsLeaf()) {
    children.assign(MainChildren(root).begin(), MainChildren(root).end());
  } else if (ElementList content = TakeContentElements(root); !content.empty()) {
    children.push_back(&NewLeaf(context, StructureType::kGroup, std::move(content)));
  }
  children.push_back(&watermark);
  root.GetContents().SetStructureChildren(std::move(children), ContentsKind::kComposed);
  PruneEmptyStructureElements(root);  // never all of it: there is the watermark
  FlattenGroupElements(root);
}

// This is also true of a group without any children, but AppendToPage prunes such groups before it
// flattens.
bool HoldsOnlyGroups(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kGroup) && !element.IsLeaf() &&
         std::ranges::all_of(Children(element),
                             [](const auto* child) { return child->Is(StructureType::kGroup); });
}

}  // namespace

void MarkWatermark(CJXQDFLR_StructureElement& leaf, const ElementGroups& groups) {
  LeafContent content(leaf);
  ElementList marked;
  for (const ElementList& group : groups) {
    const ElementList taken = content.Take(group);
    marked.insert(marked.end(), taken.begin(), taken.end());
  }
  // Returning before Finish leaves the leaf untouched.
  if (marked.empty()) return;

  content.Finish();
  auto& watermark = NewLeaf(leaf.GetRecognizeContext(), StructureType::kDecoration, std::move(marked));
  watermark.SetAttr(attr::kDecoration, Decoration::kWatermark);
  AppendToPage(watermark);
}

// Unlike MarkWatermark, this keeps each group as a figure with its own placement inside the
// decoration. A group whose elements were all taken by earlier groups yields no figure.
void MarkWatermarkGroups(CJXQDFLR_StructureElement& leaf, bool weak, const std::vector<PlacedGroup>& groups) {
  CJXQDFLR_RecognizeContext& context = leaf.GetRecognizeContext();
  LeafContent content(leaf);
  StructureList parts;
  for (const PlacedGroup& group : groups) {
    ElementList taken = content.Take(group.elements);
    if (taken.empty()) continue;
    parts.push_back(&NewLeaf(context, StructureType::kFigure, std::move(taken)));
    parts.back()->SetAttr(attr::kPlacement,
                          group.is_behind ? Placement::kBackground : Placement::kForeground);
  }
  if (parts.empty()) return;

  content.Finish();
  auto& watermark = NewGroup(context, StructureType::kDecoration, std::move(parts), ContentsKind::kFlow);
  watermark.SetAttr(attr::kLRMode, LRMode::kWatermark);
  watermark.SetAttr(attr::kDecoration, Decoration::kWatermark);
  // The attribute is left unset, rather than set to 0, for a watermark that is not weak.
  if (weak) watermark.SetAttr(attr::kWeakWatermark, 1);
  AppendToPage(watermark);
}

// Works from the bottom up: a group whose only child is an empty leaf loses that child, is then
// empty itself and is dropped by its parent. The element passed in is never retired here; the
// result tells the caller that it is empty.
bool PruneEmptyStructureElements(CJXQDFLR_StructureElement& element) {
  if (element.IsLeaf()) return Content(element).empty();
  StructureList kept(MainChildren(element).begin(), MainChildren(element).end());
  const size_t before = kept.size();
  std::erase_if(kept, [](CJXQDFLR_StructureElement* child) {
    const bool is_empty = PruneEmptyStructureElements(*child);
    if (is_empty) Retire(*child);
    return is_empty;
  });
  const bool is_empty = kept.empty();
  // The children are written back only if some were dropped.
  if (kept.size() < before)
    element.GetContents().SetStructureChildren(std::move(kept), element.GetContentsKind());
  return is_empty;
}

// Replaces each child that is a group of nothing but groups by its own children, then does the
// same one level down. Groups that hold content or other kinds of elements stay.
void FlattenGroupElements(CJXQDFLR_StructureElement& element) {
  if (element.IsLeaf()) return;
  StructureList children(MainChildren(element).begin(), MainChildren(element).end());
  bool has_changed = false;
  // The first of the children put in a group's place is not itself looked at; the recursion comes to it.
  for (size_t i = 0; i < children.size(); ++i) {
    // This refers to the element and not to its slot in the list, so it remains valid when the
    // list changes below.
    CJXQDFLR_StructureElement& group = *children[i];
    if (!HoldsOnlyGroups(group)) continue;
    // The inner groups are taken out before the outer one is retired, since they live on in its
    // place.
    const StructureList inner = TakeChildren(group);
    // Erasing returns the freed position, so the order is kept: A, G, B with g1 and g2 in G
    // becomes A, g1, g2, B.
    children.insert(children.erase(children.begin() + i), inner.begin(), inner.end());
    Retire(group);
    has_changed = true;
  }
  // The list is not moved from, because the loop below still walks it.
  if (has_changed) element.GetContents().SetStructureChildren(children, element.GetContentsKind());
  for (CJXQDFLR_StructureElement* child : children) FlattenGroupElements(*child);
}

}  // namespace layout

/*
 * Collects the groups that a rule has chosen and turns them into children of the root in one go.
 * `Add` and `Divide` only record; `Apply` checks the record, makes an element of each group,
 * reduces the divided blocks to their rest and hands the new elements to
 * `CollectGroupsIntoElement`, which puts them before what the root still holds. Each element of a
 * divided block must be in a group or in the rest, unless it is retired.
 */
#include "layout/processors/artifacts/partition.h"

#include <cassert>
#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

bool IsOneForThePage(GroupKind kind) {
  return kind == GroupKind::kSetAside || kind == GroupKind::kHeader || kind == GroupKind::kFooter;
}

StructureType TypeOf(GroupKind kind) {
  switch (kind) {
    case GroupKind::kContent:
      return StructureType::kGroup;
    case GroupKind::kGraphic:
      return StructureType::kFigure;
    case GroupKind::kSetAside:
      return StructureType::kArtifacts;
    default:
      return StructureType::kDecoration;
  }
}

Decoration DecorationOf(GroupKind kind) {
  switch (kind) {
    case GroupKind::kHeader:
      return Decoration::kHeader;
    case GroupKind::kFooter:
      return Decoration::kFooter;
    case GroupKind::kWatermark:
      return Decoration::kWatermark;
    default:
      return Decoration::kNone;
  }
}

CJXQDFLR_StructureElement& MakeElement(CJXQDFLR_RecognizeContext& context, ContentGroup group,
                                       bool mark_color) {
  // Has to be read before the elements are moved into the new leaf below.
  const std::optional<Argb> color =
      mark_color ? GetElementsColor(group.elements, /*test_edges=*/false) : std::nullopt;
  CJXQDFLR_StructureElement& made = NewLeaf(context, TypeOf(group.kind), std::move(group.elements));
  if (const Decoration decoration = DecorationOf(group.kind); decoration != Decoration::kNone) {
    made.SetAttr(attr::kDecoration, decoration);
  }
  if (color) made.SetAttr(attr::kColor, *color);
  return made;
}

}  // namespace

StructureList ContentBlocks(CJXQDFLR_StructureElement& root) {
  // An undivided root is its own block, even when it holds nothing.
  if (root.IsLeaf()) return {&root};
  StructureList blocks;
  for (CJXQDFLR_StructureElement* child : Children(root)) {
    if (child->Is(StructureType::kGroup)) blocks.push_back(child);
  }
  return blocks;
}

void Partition::Add(GroupKind kind, ElementList elements) {
  if (elements.empty()) return;
  const auto known = std::ranges::find(groups_, kind, &ContentGroup::kind);
  // Later finds of such a kind join its first group; content, graphics and watermarks get a new
  // group with each call.
  if (IsOneForThePage(kind) && known != groups_.end()) {
    known->elements.insert(known->elements.end(), elements.begin(), elements.end());
  } else {
    groups_.push_back({kind, std::move(elements)});
  }
}

void Partition::Add(std::vector<ContentGroup> groups) {
  for (ContentGroup& group : groups) Add(group.kind, std::move(group.elements));
}

void Partition::Divide(CJXQDFLR_StructureElement& block, ElementList rest) {
  blocks_.push_back({&block, std::move(rest)});
}

// Does nothing where NDEBUG is defined. A retired element may be missing, since a rule that breaks
// one up places the pieces instead.
void Partition::AssertComplete() const {
#ifndef NDEBUG
  std::unordered_set<const CJXQDFLR_ContentElement*> placed;
  const auto place = [&](const ElementList& elements) {
    for (const CJXQDFLR_ContentElement* element : elements) {
      [[maybe_unused]] const bool is_new = placed.insert(element).second;
      assert(is_new && "an element is in two groups");
    }
  };
  for (const ContentGroup& group : groups_) place(group.elements);
  for (const DividedBlock& block : blocks_) place(block.rest);
  for (const DividedBlock& block : blocks_) {
    for ([[maybe_unused]] const CJXQDFLR_ContentElement* element : Content(*block.element)) {
      assert((element->IsRetired() || placed.contains(element)) && "an element is in no group");
    }
  }
#endif
}

void Partition::Apply(CJXQDFLR_StructureElement& root, bool mark_colors) {
  AssertComplete();
  // What is set aside comes last.
  std::ranges::stable_partition(groups_,
                                [](const ContentGroup& group) { return group.kind != GroupKind::kSetAside; });
  StructureList made;
  for (ContentGroup& group : groups_) {
    made.push_back(&MakeElement(root.GetRecognizeContext(), std::move(group), mark_colors));
  }
  // Has to come before the groups are collected: a block can be the root itself, and elements it
  // still held would then be wrapped into a second group.
  for (DividedBlock& block : blocks_) {
    TakeContentElements(*block.element);
    StoreChildren(*block.element, std::move(block.rest));
  }
  Clear();
  CollectGroupsIntoElement(root, std::move(made));
}

void CollectGroupsIntoElement(CJXQDFLR_StructureElement& parent, StructureList groups) {
  // Without groups the parent stays as it is, and even its empty children are kept.
  if (groups.empty()) return;
  if (parent.IsLeaf()) {
    ElementList rest = TakeContentElements(parent);
    if (!rest.empty()) {
      groups.push_back(&NewLeaf(parent.GetRecognizeContext(), StructureType::kGroup, std::move(rest)));
    }
  } else {
    for (CJXQDFLR_StructureElement* child : TakeChildren(parent)) {
      // A block whose elements have all gone into groups is empty by now and is retired here.
      child->GetContents().Count() > 0 ? groups.push_back(child) : Retire(*child);
    }
  }

  // A header and one group of content become two children. A group of content on its own adds no
  // level: what it holds goes straight into the parent. A lone figure, in contrast, is kept as a
  // child.
  if (groups.size() > 1 || !groups.front()->Is(StructureType::kGroup)) {
    parent.GetContents().SetStructureChildren(std::move(groups), ContentsKind::kComposed);
    return;
  }
  CJXQDFLR_StructureElement& only = *groups.front();
  if (only.IsLeaf()) {
    parent.GetContents().SetChildren(TakeContentElements(only), ContentsKind::kContent);
  } else {
    parent.GetContents().SetStructureChildren(TakeChildren(only), ContentsKind::kComposed);
  }
  // Its contents were taken out above, so only the empty shell is retired.
  Retire(only);
}

}  // namespace layout

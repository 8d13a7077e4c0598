/*
 * Prepares the text inside detected notes and pictures for the recognizers, and runs them. Run
 * collects the blocks first, splits each picture into a figure and a group of texts, hands notes
 * and text groups to the loop, and lets it work. At the end the groups that merely wrap the texts
 * of a block are dissolved. The order matters: a group gets children to hand on to its block only
 * through the recognizers.
 */
#include "layout/processors/separate/detected_blocks.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsDetectedNote(const Element& element) {
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return HasCode(element, attr::kLRMode, LRMode::kDetected) &&
         (kind == Decoration::kFootNote || kind == Decoration::kBibliography);
}

bool IsDetectedPicture(const Element& element) {
  const Decoration kind = element.GetAttr(attr::kDecoration);
  // Charts count whatever their mode is, a plain figure only when it was detected.
  return kind == Decoration::kFlowChart || kind == Decoration::kAxisChart || kind == Decoration::kPieChart ||
         (kind == Decoration::kFigure && HasCode(element, attr::kLRMode, LRMode::kDetected));
}

// Gathers the blocks in a list of its own before any is split, so the tree is not changed during
// the walk.
StructureList CollectDetectedBlocks(const Element& root) {
  StructureList blocks;
  for (const StructureType type : {StructureType::kFigure, StructureType::kDecoration}) {
    for (Element* found : CollectDescendants(root, type, Nested::kToo)) {
      if (IsDetectedNote(*found) || IsDetectedPicture(*found)) blocks.push_back(found);
    }
  }
  return blocks;
}

// Parts a picture from the texts in it, which are returned; null when there are none.
Element* SplitPicture(Element& picture) {
  Element* owner = picture.GetOwner();
  // All checks come before the content is taken, so a picture that is turned down stays whole.
  if (!owner || !picture.IsLeaf() || Content(picture).empty()) return nullptr;
  ChildEdit siblings(*owner);
  if (std::ranges::find(siblings.items, &picture) == siblings.items.end()) return nullptr;

  CJXQDFLR_RecognizeContext& context = picture.GetRecognizeContext();
  ElementList texts, others;
  // Link annotations go with the texts, which keeps them together with the words in the group.
  for (CJXQDFLR_ContentElement* element : TakeContentElements(picture)) {
    (element->IsText() || IsLinkAnnotElement(*element) ? texts : others).push_back(element);
  }
  StructureList parts;
  if (!others.empty()) {
    SortInPaintingOrder(others);
    parts.push_back(&NewLeaf(context, StructureType::kFigure, std::move(others)));
  }
  Element* text = nullptr;
  if (!texts.empty()) {
    SortInPaintingOrder(texts);
    text = &NewLeaf(context, StructureType::kGroup, std::move(texts));
    parts.push_back(text);
  }
  Element& block = NewGroup(context, StructureType::kDecoration, std::move(parts));
  // Mode and kind move to the new block, as UnwrapDetectedBlocks later knows a detected picture by
  // them.
  block.SetAttr(attr::kLRMode, picture.GetAttr(attr::kLRMode));
  block.SetAttr(attr::kDecoration, picture.GetAttr(attr::kDecoration));
  block.marks.detected = true;
  siblings.Replace(picture, {&block});
  // Retired after the block has taken its place among the siblings, as Replace looks for the
  // picture there.
  Retire(picture);
  return text;
}

// A group that holds all texts of a block says nothing.
void UnwrapDetectedBlocks(const Element& root) {
  for (Element* block : CollectDescendants(root, StructureType::kDecoration, Nested::kToo)) {
    if (block->IsLeaf() || (!IsDetectedNote(*block) && !IsDetectedPicture(*block))) continue;
    const auto is_group = [](const Element* child) { return child->Is(StructureType::kGroup); };
    const StructureSpan children = MainChildren(*block);
    // Dissolves a group only if it is the sole one and has children, which then take its place in
    // the block. With two groups both stay.
    const auto group = std::ranges::find_if(children, is_group);
    // One without sections still has all of its content.
    if (group == children.end() || std::ranges::count_if(children, is_group) > 1 || (*group)->IsLeaf()) {
      continue;
    }
    Element& wrapper = **group;
    ChildEdit(*block).Replace(wrapper, TakeChildren(wrapper));
    Retire(wrapper);
  }
}

}  // namespace

Status CJXQDFLR_Separate2Processor::Run(IJXQDFLR_CallBack* callback) {
  if (!context().result_root) return kFailure;
  Element& root = *context().result_root;
  RecognizerLoop& loop = state_->loop;
  // The cursor, the blocks and the loop are kept in the state, so they outlast a single call of
  // Run.
  return RunStages(state_->cursor,
                   {[&] {
                      state_->blocks = CollectDetectedBlocks(root);
                      // Without blocks the stages below are skipped.
                      return state_->blocks.empty() ? kSkipRest : kDone;
                    },
                    [&] {
                      for (Element* block : state_->blocks) {
                        // A note goes to the loop as a whole, a picture only with its group of
                        // texts. One without texts gives null and is left out.
                        Element* text = IsDetectedNote(*block) ? block : SplitPicture(*block);
                        if (text) loop.Add(*text);
                      }
                    },
                    [&] { loop.CreateRecognizers(context()); }, [&] { return loop.RunRecognizers(); },
                    [&] { UnwrapDetectedBlocks(root); }},
                   callback);
}

}  // namespace layout

/*
 * Turns the first list directly below a text block into contents, if the block is marked as such,
 * is large on its page and holds little else. All checks come before the first change, so a list
 * that is refused stays as it was. Then the list is retyped in place from the top down, and the
 * page is noted.
 */
#include "layout/processors/text_blocks/contents_from_lists.h"

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/text_blocks/block_facts.h"

namespace layout {
namespace {

// With the lists and items inside it.
void MakeContentsOf(CJXQDFLR_StructureElement& element) {
  if (element.Is(StructureType::kList)) {
    element.SetType(StructureType::kContents);
  } else if (element.Is(StructureType::kListItem)) {
    element.SetType(StructureType::kContentsItem);
  } else {
    // Leaves a caption as it is, and does not look for lists below it.
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) MakeContentsOf(*child);
}

bool IsLargeOnPage(const CJXQDFLR_TextBlockProcessorState& block) {
  const CJXQDFLR_Rect page = BoxOf(*block.context->result_root);
  // One direction is enough: on a page 600 wide, a block 300 wide passes at any height.
  return !(page.Width() * 0.5f > block.block_rect.Width() &&
           page.Height() * 0.5f > block.block_rect.Height());
}

// So that the next page may go on with them.
void NotePageWithContents(const CJXQDFLR_TextBlockProcessorState& block) {
  if (JXQDFLR_CrossPageRecord* page = RecordOfPage(*block.context, block.context->GetPageIndex())) {
    page->has_contents = true;
  }
}

}  // namespace

void ConvertListToContents(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr int kMaxOtherLines = 2;
  if (!block.block_contents_mark || !IsLargeOnPage(block)) return;
  const StructureSpan children = Children(*block.element);
  const auto list =
      std::ranges::find_if(children, [](const auto* child) { return child->Is(StructureType::kList); });
  if (list == children.end()) return;

  for (const CJXQDFLR_StructureElement* item : CollectDescendants(**list, StructureType::kListItem)) {
    // One such item keeps the whole list from being converted.
    if (item->GetContents().Count() > 1) return;
  }
  const auto lines_in_list = static_cast<int>(CollectDescendants(**list, StructureType::kLine).size());
  if (block.StateGetItemCount() - lines_in_list > kMaxOtherLines) return;

  MakeContentsOf(**list);
  NotePageWithContents(block);
}

}  // namespace layout

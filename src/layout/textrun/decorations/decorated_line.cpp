/*
 * Measures a line's content and moves content elements between its blocks. Fusing and merging take
 * the elements out of the old blocks before these are retired, then store the joined content
 * sorted along the line. Splitting leaves the order of what stays in the run as it was.
 */
#include "layout/textrun/decorations/decorated_line.h"

#include <unordered_set>

#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

CJXQDFLR_Rect DecoratedLine::CharBox(const CJXQDFLR_TextElement& text, int index, Measure measure) const {
  return frame.rotation() ? text.GetCharRotatedBBox(index, *frame.rotation(), measure)
                          : text.GetCharBBox(index, measure);
}

const CJXQDFLR_Rect& DecoratedLine::InkBox() {
  // Measured at the first call and kept, so later changes to the children don't show in it.
  // Candidates are not part of it, only what stands in `children`.
  if (ink_) return *ink_;
  ink_.emplace();
  const auto add = [&](const CJXQDFLR_ContentElement& element) {
    const auto* text = AsTextElement(&element);
    if (!text) {
      ink_->Union(BoxOf(element, frame));
      return;
    }
    for (const MeasuredChar& c : MeasuredChars(*text)) {
      const CJXQDFLR_Rect box = CharBox(*text, c.index, Measure::kFontClipped);
      // Where clipping to the font leaves nothing, the box of the glyph itself counts.
      ink_->Union(box.IsEmpty() ? CharBox(*text, c.index) : box);
    }
  };
  for (const Element* child : children) ForEachContentElement(*child, add);
  return *ink_;
}

CJXQDFLR_StructureElement& DecoratedLine::SplitOff(Element& run, const ElementList& content) {
  const std::unordered_set<const CJXQDFLR_ContentElement*> parting(content.begin(), content.end());
  ElementList kept = TakeContentElements(run);
  std::erase_if(kept, [&](const CJXQDFLR_ContentElement* element) { return parting.contains(element); });
  StoreChildren(run, std::move(kept));
  // The rectangle set before may still span the elements that have left.
  run.SetRect({});
  Element& piece = NewLeaf(context(), run.GetType(), content, run.GetContentsKind(), run.GetOrientation());
  piece.CopyAttrsFrom(run);
  line.Replace(run, {&run, &piece});
  return piece;
}

void DecoratedLine::StoreSorted(Element& leaf, ElementList content, ContentsKind kind) const {
  SortElementsByOrientation(content, frame, kLineStart);
  leaf.SetRect({});
  leaf.GetContents().SetChildren(std::move(content), kind, element().GetOrientation());
}

CJXQDFLR_StructureElement& DecoratedLine::FuseIntoBlock(const StructureList& members, StructureType type) {
  ElementList content;
  for (Element* member : members) {
    const ElementList part = DetachContentElementsDeep(*member);
    // The content must be out of the member before it is retired.
    Append(content, part);
    Retire(*member);
  }
  // Members may come from either list, so both are cleared of retired blocks. The new block is in
  // neither yet.
  for (StructureList* list : {&children, &candidates}) {
    std::erase_if(*list, [](const Element* element) { return element->IsRetired(); });
  }
  Element& block = NewStructure(context(), type);
  StoreSorted(block, std::move(content), ContentsKind::kContent);
  return block;
}

bool DecoratedLine::MergeBlockContents(Element& target, Element& source) {
  // Tested before anything is taken out, so that a refusal leaves both blocks whole.
  if (!target.IsLeaf() || !source.IsLeaf()) return false;
  ElementList content = TakeContentElements(target);
  const ElementList added = TakeContentElements(source);
  Append(content, added);
  Retire(source);
  SortElementsByOrientation(content, frame, kLineStart);
  StoreChildren(target, std::move(content));
  return true;
}

bool HasOnly(ElementSpan content, std::initializer_list<ElementKind> kinds) {
  return std::ranges::all_of(content, [&](const CJXQDFLR_ContentElement* element) {
    return std::ranges::find(kinds, element->GetKind()) != kinds.end();
  });
}

}  // namespace layout

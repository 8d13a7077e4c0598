// Lines without text, and lines that are links.

#include "layout/elements/element_factory.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// Sets has_no_text from the line's own content when it is a leaf, and from its main children
// otherwise.
void LineMakeup::DetectNonTextLine() {
  const auto is_text = [](const CJXQDFLR_ContentElement* content) { return content->IsText(); };
  if (element->IsLeaf()) {
    has_no_text = std::ranges::none_of(content_->Elements(), is_text);
    return;
  }
  const StructureSpan children = MainChildren(*element);
  if (children.empty()) {
    // With no main children to ask, the edition alone decides: true in Lite, false in Full.
    has_no_text = content_->block().edition() == Edition::Lite;
    return;
  }
  has_figure_child = std::ranges::any_of(children, [](const CJXQDFLR_StructureElement* child) {
    return child->Is(StructureType::kFigure) && !BoxOf(*child).IsDotLike();
  });
  // An ActualText child counts as text once it has a part; any other child needs a text element at
  // some depth.
  has_no_text = std::ranges::none_of(children, [&](const CJXQDFLR_StructureElement* child) {
    return child->Is(StructureType::kActualText)
               ? child->GetPartCount() > 0
               : std::ranges::any_of(GetContentElementsDeep(*child), is_text);
  });
}

void LineMakeup::DetectLinkLine() {
  constexpr float kShortLink = 0.13f, kShortLinkInLongLine = 0.105f;  // of the line
  constexpr float kLongLine = 0.9f;                                   // of the block
  constexpr float kLongLink = 2.5f;                                   // in font sizes
  constexpr float kCovered = 0.9f;
  const CJXQDFLR_TextBlockProcessorState& block = content_->block();
  const ReadingFrame& frame = content_->frame();
  if (element->HasAttr(attr::kLinkElement)) {
    is_link = link_covers_line = true;
    return;
  }

  const float length = frame.Along(bbox).Length();
  const bool fills_block = length > kLongLine * frame.Along(block.block_rect).Length();
  const float least = (fills_block ? kShortLinkInLongLine : kShortLink) * length;
  CJXQDFLR_Rect inked;
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    if (content->IsText()) inked.Union(BoxOf(*content));
    if (!IsLinkAnnotElement(*content)) continue;
    const CJXQDFLR_Rect box = BoxOf(*content);
    const float link = frame.Along(box).Length();
    // The negated form also skips a NaN length, which fails both comparisons.
    if (!(link >= least || link >= kLongLink * font_size)) continue;
    is_link = true;
    link_covers_line = box.NearlyContains(bbox, kCovered);
    return;
  }

  // Links that lie over the text, but stand beside it in the tree.
  if (!inked.HasArea()) return;
  // Reached only when no link annotation in the line was long enough, so inked holds all the
  // line's text by now.
  const BoxGrid& links = block.LinksAround();
  for (const int index : links.Meeting(inked)) {
    const CJXQDFLR_Rect common = links[index].Intersection(inked);
    if (!common.HasArea() || !FloatRangesOverlapByRatio(frame.Across(common), frame.Across(inked), kCovered))
      continue;
    is_link = true;
    link_covers_line = links[index].NearlyContains(bbox, kCovered);
    return;
  }
}

}  // namespace layout

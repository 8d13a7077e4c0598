/*
 * Works out style and position facts about structure elements. ElementStyleSummary feeds the
 * contents of a leaf and the main children of an element to a StyleCollector, whose running sums
 * become the summary in Take. IsTrailingLineAtPageBottom goes from cheap to costly tests: the
 * line's place on the page, then in its section, then the section's place among the blocks that
 * CollectBlockElements finds.
 */
#include "layout/elements/order/block_facts.h"

#include "layout/elements/element_access.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

bool IsBold(const CJXQDFLR_TextElement& text) {
  constexpr int kBoldWeight = 700;
  CJXQDFLR_FontUtils& fonts = text.GetFontUtils();
  const CJXQPDF_TextObject& object = text.GetTextObject();
  return fonts.GetFontWeight(object) >= kBoldWeight || fonts.IsBoldFont(object, StyleBy::kName) ||
         fonts.IsBoldFont(object, StyleBy::kFontData);
}

bool IsUnified(const CJXQDFLR_StructureElement* element) {
  return element && element->GetContentsKind() == ContentsKind::kUnified;
}

class StyleCollector {
 public:
  StyleCollector(BlockOrientation orientation, bool collect_text)
      : frame_(orientation), collect_text_(collect_text) {}

  // Here any content with a font size counts towards the mean, whereas AddChild skips what is not
  // text, except within actual text.
  void AddLeaf(const CJXQDFLR_StructureElement& leaf) {
    for (const CJXQDFLR_ContentElement* element : Content(leaf)) {
      if (const CJXQDFLR_TextElement* text = AsTextElement(element)) AddText(*text, /*is_overprinted=*/false);
      AddSize(*element, GetElementFontSize(*element));
    }
  }

  void AddChild(const CJXQDFLR_StructureElement& child) {
    if (child.Is(StructureType::kActualText)) return AddDrawnText(child);
    const auto add = [this](const CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_TextElement* text = AsTextElement(&element);
      if (!text) return;
      AddText(*text, IsUnified(text->GetOwner()));
      AddSize(*text, GetElementFontSize(*text));
    };
    // Of a unified child only the element painted last is added, so that its text and length are
    // counted once.
    if (!IsUnified(&child)) return ForEachContentElement(child, add);
    if (const CJXQDFLR_ContentElement* topmost = LastPainted(child)) add(*topmost);
  }

  // Moves the text out, so it must be the last call. Without any measured length the size is 0,
  // which avoids a division by zero.
  StyleSummary Take() {
    return {bold_.value_or(false), length_ > 0 ? weighted_sizes_ / length_ : 0, std::move(text_)};
  }

 private:
  // Printing a text several times makes it bold too.
  void AddText(const CJXQDFLR_TextElement& text, bool is_overprinted) {
    // Empty until the first text with a font, and from then on true only while each such text is
    // bold: one regular text makes it false for good. Texts without a font have no say.
    if (text.GetFont()) bold_ = bold_.value_or(true) && (is_overprinted || IsBold(text));
    if (collect_text_) text_ += text.GetAllText();
  }

  void AddDrawnText(const CJXQDFLR_StructureElement& span) {
    if (collect_text_ && span.FindPartList()) text_ += span.FindPartList()->CollectEntryTexts();
    ForEachContentElement(span, [this](const CJXQDFLR_ContentElement& element) {
      // The extent across the lines stands in for the font size here.
      AddSize(element, frame_.Across(BoxOf(element)).Length());
    });
  }

  void AddSize(const CJXQDFLR_ContentElement& element, std::optional<float> size) {
    const float length = frame_.Along(BoxOf(element)).Length();
    // A single infinite or undefined product would spoil the sums for all other elements. As an
    // example of the mean, 100 units at size 10 and 50 at size 16 give 1800 / 150 = 12.
    if (!size || !std::isfinite(length * *size)) return;
    weighted_sizes_ += length * *size;
    length_ += length;
  }

  const ReadingFrame frame_;
  const bool collect_text_;
  std::optional<bool> bold_;
  float weighted_sizes_ = 0, length_ = 0;
  CJXQ_WideString text_;
};

void CollectBlocks(CJXQDFLR_StructureElement& element, StructureList& blocks) {
  using enum StructureType;
  // The walk stops at a block, so a table inside a section is not listed by itself. The element
  // passed in may be the only result.
  if (element.Is(kSection) || element.Is(kTable) || element.Is(kFigure)) return blocks.push_back(&element);
  if (element.Is(kArtifacts) || element.Is(kDecoration)) return;
  for (CJXQDFLR_StructureElement* child : Children(element)) CollectBlocks(*child, blocks);
}

}  // namespace

StyleSummary ElementStyleSummary(const CJXQDFLR_StructureElement& element, bool collect_text) {
  StyleCollector collector(element.GetOrientation(), collect_text);
  if (element.IsLeaf()) collector.AddLeaf(element);
  for (const CJXQDFLR_StructureElement* child : MainChildren(element)) collector.AddChild(*child);
  return collector.Take();
}

bool IsInPageDecoration(const CJXQDFLR_StructureElement& element) {
  // Each round goes on from the decoration found last, so a header around some other kind of
  // decoration is still found.
  for (const auto* above = &element; (above = FindAncestor(*above, StructureType::kDecoration));) {
    const Decoration kind = above->GetAttr(attr::kDecoration);
    if (kind == Decoration::kHeader || kind == Decoration::kFooter || kind == Decoration::kWatermark)
      return true;
  }
  return false;
}

StructureList CollectBlockElements(CJXQDFLR_StructureElement& element) {
  StructureList blocks;
  CollectBlocks(element, blocks);
  return blocks;
}

bool IsTrailingLineAtPageBottom(const CJXQDFLR_StructureElement& line) {
  constexpr float kUpperPage = 0.65f;
  constexpr float kMostBlankInFullLine = 5;  // line heights

  const CJXQDFLR_RecognizeContext& context = line.GetRecognizeContext();
  const CJXQDFLR_Rect page = context.GetPageRect();
  CJXQDFLR_Rect lower_page = page;
  // On a page from 0 to 800 the top drops by 520 to 280, which leaves the lowest 35 percent.
  lower_page.top -= kUpperPage * page.Height();
  const CJXQDFLR_StructureElement* block = line.GetOwner();
  if (!lower_page.Contains(BoxOf(line).Intersection(page)) || !block || !block->Is(StructureType::kSection))
    return false;

  const StructureList lines = CollectDescendants(*block, StructureType::kLine);
  // A section of one line has no previous line to measure, and the code below relies on there
  // being one.
  if (lines.size() < 2 || lines.back() != &line) return false;
  const ReadingFrame frame(block->GetOrientation());
  const CJXQDFLR_Rect previous = BoxOf(*lines[lines.size() - 2]);
  if (frame.Inset(previous, BoxOf(*block), kLineEnd) > kMostBlankInFullLine * frame.Across(previous).Length())
    return false;

  const StructureList blocks =
      context.result_root ? CollectBlockElements(*context.result_root) : StructureList();
  return !blocks.empty() && blocks.back() == block;
}

}  // namespace layout

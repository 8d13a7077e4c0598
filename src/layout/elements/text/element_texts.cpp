/*
 * Gives the characters of content elements, their number and their boxes, with one answer for
 * texts and another for elements that have recognised parts. For a line, the texts of its own
 * content come first and those of its children after, all appended to one string that is handed
 * down. The rectangle is handed down with it, and at each step an empty one means that nothing is
 * cut off.
 */
#include "layout/elements/text/element_texts.h"

#include "base/utf8.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// `rect` is null where all is wanted.
void AppendParts(const CJXQDFLR_ElementPartList* parts, const CJXQDFLR_Rect& rect, CJXQ_WideString& text) {
  if (parts) text += rect.IsEmpty() ? parts->CollectEntryTexts() : parts->CollectTextsInRect(rect);
}

void AppendCharacters(const CJXQDFLR_TextElement& element, const CJXQDFLR_Rect& rect, CJXQ_WideString& text) {
  // A character counts as inside when half of it is.
  constexpr float kShareInside = 0.5f;
  if (rect.IsEmpty()) {
    text += element.GetText();
    return;
  }
  const CJXQDFLR_IntRange inside =
      element.FindCharRangeInRect(rect, kShareInside).value_or(CJXQDFLR_IntRange{});
  for (int i = inside.begin; i < inside.end; ++i) {
    // An item without a code point, such as a kerning, is skipped.
    if (const char32_t character = element.GetCharCodePoint(i)) base::AppendUtf16CodePoint(text, character);
  }
}

void AppendSpan(const CJXQDFLR_StructureElement& span, const CJXQDFLR_Rect& rect, CJXQ_WideString& text) {
  const auto append = [&](const CJXQDFLR_ContentElement* element) {
    if (const auto* characters = AsTextElement(element)) AppendCharacters(*characters, rect, text);
  };
  // Texts printed over each other are one unified span, and only the one painted last is read. A
  // text run is read whole and in order; a span of another kind adds nothing.
  if (span.GetContentsKind() == ContentsKind::kUnified) append(LastPainted(span));
  if (span.GetContentsKind() == ContentsKind::kTextRun) std::ranges::for_each(Content(span), append);
}

void AppendChild(const CJXQDFLR_StructureElement& child, const CJXQDFLR_Rect& rect, CJXQ_WideString& text) {
  if (child.Is(StructureType::kActualText)) AppendParts(child.FindPartList(), rect, text);
  if (child.Is(StructureType::kSpan)) AppendSpan(child, rect, text);
}

}  // namespace

CJXQ_WideString GetElementText(const CJXQDFLR_ContentElement& element) {
  if (element.IsText()) return element.GetText();
  // Decided before the parts are looked at, so a formula gives one character however many parts it
  // has.
  const bool is_formula =
      element.GetKind() == ElementKind::kFormula || element.GetKind() == ElementKind::kChemFormula;
  if (is_formula) return u"+";
  return element.FindPartList() ? element.FindPartList()->CollectEntryTexts() : CJXQ_WideString();
}

int GetElementCharCount(const CJXQDFLR_ContentElement& element) {
  return element.IsText() ? element.GetCharIntRange().Length() : element.GetPartCount();
}

CJXQDFLR_Rect GetElementItemBox(const CJXQDFLR_ContentElement& element, int index) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    // The index counts from the text's own first item: if its range begins at 5, index 1 is item
    // 6.
    return text->GetCharFontClippedBBox(text->GetCharIntRange().begin + index);
  }
  const std::optional<CJXQDFLR_ElementPart> part = element.GetPart(index);
  return part ? part->box : CJXQDFLR_Rect{};
}

int GetElementMappedCharCount(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text ? text->CountCodedChars() : element.GetPartCount();
}

CharShare AverageOverElementsBy(ElementSpan elements, base::FunctionRef<bool(char32_t)> test) {
  int passed = 0, total = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQ_WideString text = GetElementText(*element);
    // All characters are pooled, so long texts weigh more: two hits in a text of 4 and none in one
    // of 10 make 2/14.
    passed += static_cast<int>(std::ranges::count_if(text, test));
    total += static_cast<int>(text.size());
  }
  return {total > 0 ? static_cast<float>(passed) / static_cast<float>(total) : 0, total};
}

CJXQ_WideString GetStructureElementText(const CJXQDFLR_StructureElement& line, const CJXQDFLR_Rect& rect) {
  CJXQ_WideString text;
  if (!line.Is(StructureType::kLine)) return text;
  for (const CJXQDFLR_ContentElement* content : Content(line)) {
    if (const auto* characters = AsTextElement(content)) {
      AppendCharacters(*characters, rect, text);
    } else {
      AppendParts(content->FindPartList(), rect, text);
    }
  }
  for (const CJXQDFLR_StructureElement* child : MainChildren(line)) {
    AppendChild(*child, rect, text);
    // Goes one level into a link, and takes from there the same kinds of children as from the line
    // itself.
    if (!child->Is(StructureType::kLink)) continue;
    for (const CJXQDFLR_StructureElement* linked : Children(*child)) AppendChild(*linked, rect, text);
  }
  return text;
}

}  // namespace layout

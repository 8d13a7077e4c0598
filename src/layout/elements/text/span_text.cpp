/*
 * Joins the texts of elements in list order and, in SpanText, notes for each UTF-16 unit the
 * element and character it came from, so that a position in the text can be led back to the page.
 */
#include "layout/elements/text/span_text.h"

#include "base/utf8.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

CJXQ_WideString TextOf(ElementSpan elements) {
  CJXQ_WideString text;
  for (const CJXQDFLR_ContentElement* element : elements) text.append(element->GetText());
  return text;
}

CJXQ_WideString TextOf(const CJXQDFLR_StructureElement& element) {
  CJXQ_WideString text;
  ForEachContentElement(element,
                        [&text](CJXQDFLR_ContentElement& content) { text.append(content.GetText()); });
  return text;
}

SpanText::SpanText(ElementSpan elements) {
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* characters = AsTextElement(element);
    if (!characters) {
      text.append(element->GetText());
      origins.resize(text.size(), {element, -1});
      continue;
    }
    const auto [begin, end] = characters->GetCharIntRange();
    for (int i = begin; i < end; ++i) {
      if (const char32_t character = characters->GetCharCodePoint(i))
        base::AppendUtf16CodePoint(text, character);
      // This fills only the places that were added: a surrogate pair gets two equal origins, and a
      // character without a code point gets none. Both lists thus stay equally long.
      origins.resize(text.size(), {element, i});
    }
  }
}

SpanText::SpanText(const CJXQDFLR_StructureElement& element) : SpanText(GetContentElementsDeep(element)) {}

}  // namespace layout

#pragma once

// Goes through the elements of pasted HTML.

#include <gumbo.h>

#include "editors/html_paste/style_sheet.h"
#include "editors/html_paste/text_flow.h"

namespace editors {

// Takes what is no text.
class HtmlListener {
 public:
  virtual ~HtmlListener() = default;
  virtual void OnImage(HtmlImage) {}
  // Returns false if the table's text shall follow like any other.
  virtual bool OnTable(const GumboElement&) { return false; }
};

// The text of an element's children, in the element's own style.
void WalkContent(const StyleSheet& sheet, const GumboElement& element, const ElementStyle& style,
                 TextFlow& flow, HtmlListener& listener);

// Returns null for a node that is no element of HTML.
const GumboElement* AsElement(const GumboNode& node);

template <class Visit>
void ForEachChild(const GumboElement& element, Visit visit) {
  for (unsigned i = 0; i < element.children.length; ++i)
    visit(*static_cast<const GumboNode*>(element.children.data[i]));
}

// An image's source is never fetched: what is not in the HTML itself is only named.
HtmlImage ReadImage(const GumboElement& element);

}  // namespace editors

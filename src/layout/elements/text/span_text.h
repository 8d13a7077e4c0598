#pragma once

// The text of several elements, in the order in which they are listed and with nothing put between them.

#include <vector>

#include "base/wide_string.h"
#include "layout/elements/fwd.h"

namespace layout {

CJXQ_WideString TextOf(ElementSpan elements);
CJXQ_WideString TextOf(const CJXQDFLR_StructureElement& element);  // of all content below it

// The same text, with the way back from each of its UTF-16 units.
struct SpanText {
  struct Origin {
    CJXQDFLR_ContentElement* element;
    int index;  // of the character in a text element; -1 for characters recognised in graphics

    bool operator==(const Origin&) const = default;
  };

  explicit SpanText(ElementSpan elements);
  explicit SpanText(const CJXQDFLR_StructureElement& element);

  CJXQ_WideString text;
  std::vector<Origin> origins;
};

}  // namespace layout

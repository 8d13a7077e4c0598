#pragma once

#include "layout/generators/text/char_groups.h"
#include "layout/generators/text/line_filling.h"

namespace layout {

// A text element whose characters stand in several lines, and the new elements that are to replace it.
struct SplitElement {
  CJXQDFLR_ContentElement* element;
  ElementList pieces;
};

// Where lines of text touch, their cells say little. This takes the text that lies on such cells and puts it
// into lines character by character: up to one section of horizontal and one of vertical lines. Without a
// result the text stays pending.
//
// No element of the tree is changed. Those in `splits` are to be replaced once the section has been taken.
std::vector<CJXQDFLR_TextSection> RelineComplexSection(std::vector<CJXQDFLR_TextLine>& cells,
                                                       PendingText& text, const TextThumbnail& thumbnail,
                                                       const GroupingFacts& facts,
                                                       std::vector<SplitElement>& splits);

}  // namespace layout

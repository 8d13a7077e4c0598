#pragma once

// Two columns, and the paragraphs between which a text may go on.

#include "layout/processors/continuation/column_layouts.h"

namespace layout {

struct ParagraphPair {
  CJXQDFLR_StructureElement *tail, *head;
};
// `texts` are the indices of the page's text objects. Nothing when the two blocks are no columns of one text.
std::optional<ParagraphPair> FindParagraphsAtBreak(const ColumnBlocks& blocks,
                                                   const CJXQDFLR_IntRangeSet& texts);

}  // namespace layout

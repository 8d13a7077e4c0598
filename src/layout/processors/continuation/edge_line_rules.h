#pragma once

// Which paragraphs at the top of a page may go on from the page before, and which last lines may go on on the
// next page?

#include <string_view>

#include "layout/processors/continuation/para_line.h"

namespace layout {

bool AcceptHeadParagraph(const CJXQDFLR_ParaLineArray& paragraph);
bool AcceptTailLine(const CJXQDFLR_ParaLine& line);

// ---- Parts of the above

float FormulaCoverage(const CJXQDFLR_StructureElement& line);  // the share of its length
int CountSectLines(const CJXQDFLR_StructureElement& element);
CJXQ_WideString GetParagraphText(const CJXQDFLR_StructureElement& paragraph);  // of an item too

// Returns whether it is a label such as "Figure 3: ...", but not "图3所示".
bool IsCaptionLabelText(std::u16string_view text);
bool StartsWithNoteLabel(std::u16string_view text);
bool StartsWithQuantity(std::u16string_view text);  // "3 kg", "x = "

}  // namespace layout

#pragma once

// Ties citations such as "[3, 5]" to the numbered entries of the bibliography, which may follow many pages
// later.

#include <vector>

#include "layout/elements/fwd.h"
#include "layout/elements/text/text_cuts.h"

namespace layout {

// Leads the citations that are still open to their entries, if the section belongs to a bibliography.
void ResolveCitationsFrom(const CJXQDFLR_StructureElement& section);
// Returns whether the section is running text: neither in a bibliography nor in a footnote.
bool MayHoldCitations(const CJXQDFLR_StructureElement& section);
// Each number of a citation becomes a reference of its own. The line says the same as before.
void LinkCitations(CJXQDFLR_StructureElement& line);

// "[3,5]" has the pieces "[", "3", ",", "5", "]". Empty for a text that is no citation.
std::vector<SpanPiece> CitationPieces(std::u16string_view text);

}  // namespace layout

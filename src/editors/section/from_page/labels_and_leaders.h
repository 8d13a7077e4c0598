#pragma once

// What lines of lists and tables of contents have beside their text: a label before it, and dots that lead
// from it to a number.

#include <vector>

#include "pdf/edit/text/records.h"

namespace editors {

// Returns the kind of list whose label the line begins with: bullets, then digits, small and capital letters
// with a full stop or a bracket; 0 for none.
int ListKindOf(const std::vector<CJXQPVT_Word>& line);

// Blanks before a label, as by a tab, only bring it to its place. New items begin with one, too.
void RemoveBlanksBeforeLabel(std::vector<CJXQPVT_Word>& line);

// Dots that lead to the end of a line, or to a number there, may become fewer. Returns whether there are any.
bool MarkLeader(std::vector<CJXQPVT_Word>& line);

// The blank before a leader grows when the text gets shorter, so that all behind it stays where it was. Null
// if there is none.
CJXQPVT_Word* FindGapBeforeLeader(std::vector<CJXQPVT_Word>& line);

}  // namespace editors

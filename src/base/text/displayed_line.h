#pragma once

// Finds the text of a line from what the line shows. Programs put right-to-left text on the page by the
// Unicode Bidirectional Algorithm (Unicode Standard Annex 9):
//
//   text:  שלום Transport Layer Security (TLS) 1.2, עולם
//   page:  םלוע ,Transport Layer Security (TLS) 1.2 םולש
//
// The text that is wanted is the one that this algorithm displays as the line. Several texts may look alike,
// and some hold marks that overrule the algorithm; so the text wins that reads best and needs the fewest
// marks.

#include <string_view>
#include <vector>

#include "base/text/bidi_runs.h"

namespace base {

// Returns the runs of the line in the order in which they are read. `shown` has a character for each thing in
// the line, from left to right; tabs part what stands by itself, such as the cells of a table. `line` is the
// direction in which the text around it is read.
std::vector<BidiRun> FindReadingOrder(std::u32string_view shown, BidiDirection line);

// Returns which characters are read as their mirror images: most fonts show "(" on the right of "אבג" as ")".
std::vector<bool> FindMirrored(std::u32string_view shown, const std::vector<BidiRun>& runs);

}  // namespace base

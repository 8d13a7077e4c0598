#pragma once

// What the readings of some glyphs say about all of them.

#include "layout/input/glyph_ocr/ocr_candidate.h"

namespace layout {

// Returns which text a sample bears out. Undecided for fewer than five.
TextSource VoteOnSample(CandidateSpan sample);

// Returns whether many were read with confidence, and yet none of their other texts agrees with that
// throughout.
bool SampleContradictsText(CandidateSpan sample);

// Finds how the glyphs of one font lie, by the first few. They keep what they were read as when drawn
// plainly.
GlyphOrientation VoteOnOrientation(CandidateSpan candidates, CJXQDFLR_FontUtils& fonts);

}  // namespace layout

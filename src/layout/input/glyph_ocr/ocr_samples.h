#pragma once

// Reading a glyph is dear, so fonts and pages are judged by samples: half frequent glyphs, half any. The
// choice is the same in every run. All in a sample have been through the model.

#include "layout/input/glyph_ocr/ocr_candidate.h"

namespace layout {

inline constexpr size_t kFullSample = 10;

// A full sample of those that have text of their own, and others that have been read already.
CandidateList SampleCandidates(CandidateList candidates, CJXQDFLR_FontUtils& fonts);

// Returns up to fifteen; the more of the page the frequent glyphs make up, the more of those.
CandidateList SamplePageCandidates(CandidateList all, CJXQDFLR_FontUtils& fonts);

}  // namespace layout

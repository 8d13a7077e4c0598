#pragma once

#include <vector>

#include "layout/framework/model_modules.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout {

// Completes what fonts don't tell: words in text without blanks, and bold type that was made by printing
// twice or with outlines.
void CompleteByModels(CJXQDFLR_RecognizeContext& context, const HeadingCandidates& candidates);

// Says of each candidate whether it is a heading. Where no rule decides, the model does. Returns the numbered
// lines that are none.
std::vector<HeadingCandidate*> DecideHeadings(const HeadingCandidates& candidates,
                                              CJXQDF_MachineLearning_Module& model);

// Returns whether the text of a line has no wide gaps, but for one in a centred line, and one behind the
// first `label_length` characters.
bool LineGapsWithinLimit(const CJXQDFLR_StructureElement& line, float size, HeadingAlignment alignment,
                         int label_length = 0);

// ---- Of a whole text

CJXQ_WideString WithoutBlanks(CJXQ_WideString text);
bool ContainsDateText(std::u16string_view text);    // "2023-05-01", "2023年5月1日", "May 1, 2023"
bool ContainsPageMarker(std::u16string_view text);  // "第3页" anywhere in it
bool LooksLikeNumberOrFormula(std::u16string_view text);
bool LooksLikeCode(std::u16string_view text);        // "int count = 3"
bool IsPercentageNoLabel(std::u16string_view text);  // "1.5% of all"

}  // namespace layout

#pragma once

// Stamps, codes, figures and tables without rules: what may belong to one, and what does.

#include "layout/processors/detection/claim.h"

namespace layout {

ElementList CollectStampCandidates(AnalysedPage& page);
ElementList CollectBarCodeCandidates(AnalysedPage& page);
ElementList CollectFigureCandidates(AnalysedPage& page);
ElementList CollectTableCandidates(AnalysedPage& page);

void CollectStampsAndCodes(Claim& claim);
void CollectFigures(Claim& claim);

// The boxes of compact marks, where graphics lie over other content.
std::vector<CJXQDFLR_Rect> FindStampRegions(const AnalysedPage& page);

}  // namespace layout

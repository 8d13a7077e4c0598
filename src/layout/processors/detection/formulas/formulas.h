#pragma once

#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/claim.h"

namespace layout {

ElementList CollectFormulaCandidates(AnalysedPage& page);  // notes has_small_signs

void CollectChemicalFormulas(Claim& claim);
void CollectFormulas(Claim& claim);

// One group for each formula in `groups`, without the text that the detection has caught at its edges: that
// is answered.
ElementList RestoreFormulaGroups(std::vector<ElementList>& groups, Edition edition);

// Drops boxes that are too large for a formula. The others become bands across the whole page.
void FilterAndPadCandidateBoxes(std::vector<CJXQDFLR_Rect>& boxes, const CJXQDFLR_BaseAnalyzer& raster,
                                const CJXQDFLR_Rect& page);

}  // namespace layout

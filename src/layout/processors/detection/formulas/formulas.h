#pragma once

#include "layout/processors/detection/claim.h"

namespace layout {

ElementList CollectFormulaCandidates(AnalysedPage& page);  // notes has_small_signs

void CollectChemicalFormulas(Claim& claim);
void CollectFormulas(Claim& claim);

}  // namespace layout

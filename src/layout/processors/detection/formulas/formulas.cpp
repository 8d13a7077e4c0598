/*
 * Yields no formula candidates and leaves every claim as it was.
 */
#include "layout/processors/detection/formulas/formulas.h"

namespace layout {

ElementList CollectFormulaCandidates(AnalysedPage&) { return {}; }

void CollectChemicalFormulas(Claim&) {}
void CollectFormulas(Claim&) {}

}  // namespace layout

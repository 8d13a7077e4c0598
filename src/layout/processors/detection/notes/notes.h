#pragma once

// Footnotes, lists of references and running heads.

#include "layout/processors/detection/claim.h"

namespace layout {

ElementList CollectFootnoteCandidates(AnalysedPage& page);
ElementList CollectReferenceCandidates(AnalysedPage& page);  // notes reference_heading
ElementList CollectRunningHeadCandidates(AnalysedPage& page);

void CollectFootnotes(Claim& claim);
void CollectReferences(Claim& claim);

}  // namespace layout

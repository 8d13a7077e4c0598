/*
 * Defines the collectors so that they collect nothing: the candidate lists are empty and a claim
 * stays unchanged.
 */
#include "layout/processors/detection/notes/notes.h"

namespace layout {

ElementList CollectFootnoteCandidates(AnalysedPage&) { return {}; }
ElementList CollectReferenceCandidates(AnalysedPage&) { return {}; }
ElementList CollectRunningHeadCandidates(AnalysedPage&) { return {}; }

void CollectFootnotes(Claim&) {}
void CollectReferences(Claim&) {}

}  // namespace layout

#pragma once

#include "layout/elements/document_outline.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout {

// Gives a heading a paragraph of its own: what stood before and behind it becomes others, and a list around
// it falls apart into paragraphs.
void SeparateHeading(const HeadingCandidate& heading);

// Measures the headings of a page against those of the pages before, and gives each its level.
void AssignHeadingLevels(const std::vector<HeadingCandidate*>& headings, CJXQDFLR_OutlineData& outline);

// Notes the page's headings and numbered items for the document. Past some thousands nothing is kept.
void AppendHeadingRecords(const std::vector<HeadingCandidate*>& headings,
                          const std::vector<HeadingCandidate*>& items, int page_index,
                          CJXQDFLR_OutlineData& outline);

}  // namespace layout

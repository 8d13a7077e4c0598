#pragma once

// The lines of headers and footers, as they are kept to be compared from page to page.

#include <vector>

#include "layout/elements/layers/element_groups.h"
#include "layout/framework/page_records.h"
#include "layout/framework/recognize_context.h"

namespace layout {

// The stretches of `axis` that the boxes cover; gaps below `gap` are closed.
CJXQDFLR_RangeList ProjectElementsToRangeList(ElementSpan elements, float gap, Axis axis);
CJXQDFLR_RangeList ProjectLinesToRangeList(const std::vector<JXQDFLR_CrossPageText>& lines, float gap,
                                           Axis axis);

// The graphics that are small or stand for text, in runs along their rows.
ElementGroups GroupGraphicsIntoRuns(ElementSpan elements);
ElementGroups GroupTextIntoLines(ElementSpan elements);
// Does both, but for text that is not upright.
ElementGroups GroupBandElementsIntoLines(ElementSpan elements);

bool IsUprightText(const CJXQDFLR_ContentElement& element);

enum class BandLineText : uint8_t { kWhole, kWithoutPunctuation };
// One for each group, those on one line of the page merged.
std::vector<JXQDFLR_CrossPageText> MakeBandLines(const ElementGroups& groups, BandLineText text);
void MergeBandTextLines(std::vector<JXQDFLR_CrossPageText>& lines);

std::vector<JXQDFLR_CrossPageBox> MakeBandItems(ElementSpan elements);

// Notes a header or footer that has been recognised, for the pages to come. The first one noted stays.
void RecordGeneratedBand(ElementSpan elements, Decoration kind);

}  // namespace layout

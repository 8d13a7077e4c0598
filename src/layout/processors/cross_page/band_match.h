#pragma once

// Sets headers and footers apart that an earlier page had too.

#include "layout/processors/cross_page/page_frame.h"

namespace layout {

// Compares the candidates with one earlier page, and moves those that repeat its header or footer into a
// decoration of the page.
void MatchBandWithRecord(const PageFrame& page, PageBand band, const ElementList& candidates,
                         const JXQDFLR_CrossPageRecord& record);

// A header that is nothing but a long rule, which all recorded pages had.
void MatchRecurringHeaderRule(const PageFrame& page, const ElementList& candidates);

}  // namespace layout

#pragma once

// Reads a region's content into its context, once for each split.

#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// A brief preparation measures the content and finds the lines; it leaves out what only the split itself
// asks.
enum class Preparation : uint8_t { kFull, kBrief };
void ColumnContextPrepare(ColumnContext& context, Preparation preparation = Preparation::kFull);

// Reads the elements and their box again, after text has been cut or joined.
void RefreshContent(ColumnContext& context);

// Returns whether every band is one line of text without wide blanks, apart from short phrases.
bool AllBandsSingleLines(const ColumnContext& context);

// Rules and graphics that belong to the text after all, such as dashes that were typed. They get that class.
ElementList ReclassifyStrayElements(const ColumnContext& context);

}  // namespace layout::ColumnSplit

#pragma once

// Ruled tables in which some rows have no line: the passes of CompleteRulings.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Rows that all column lines run through, and no other line. (ruling_completion.cpp)
void SplitRowsOfRuledRegion(Fill& fill, const Area& table);
// Groups of columns below a double rule, each divided in its own way.
void SplitRowsUnderHeaderStrip(Fill& fill, const Area& table);

// Chinese tax invoices, which are known by the words before the tax number. (invoice_forms.cpp)
void SplitRowsForInvoiceForm(Fill& fill, const Area& table);
void SplitInvoiceItemRows(Fill& fill, const Area& table);

// Draws a line in each gap of `lines`, but for those above text that goes on in the row above. False when
// there is none. (rows_from_text.cpp)
bool AddRowsBetweenLines(Fill& fill, const Area& part, const CJXQDFLR_RangeList& lines);

// Returns whether a line has been added strictly inside.
bool HasAddedLineInside(const Fill& fill, Axis axis, const PixelRect& box);

}  // namespace layout

#pragma once

// A destination is an array: a page, a zoom mode, and that mode's numbers. Any may be null here.

#include <cstddef>
#include <string_view>

#include "pdf/core/objects/fwd.h"

namespace pdf {

enum class ZoomMode { Unknown, XYZ, Fit, FitH, FitV, FitR, FitB, FitBH, FitBV };

// Returns what the "Dest" of a link or the "D" of an action means: the array itself, or the one that it
// names.
CJXQPDF_Array* ResolveDestination(const CJXQPDF_Document& document, const CJXQPDF_Object* value);

}  // namespace pdf

// Looks into the "Dests" name tree, else into the catalog's "Dests" dictionary.
CJXQPDF_Array* DocLookupNamedDest(const CJXQPDF_Document& document, std::string_view name);

// Returns -1 for a page that the document does not have; but 0 without a destination.
int DestGetPageIndex(const CJXQPDF_Array* destination, CJXQPDF_Document& document);
pdf::ZoomMode DestGetZoomMode(const CJXQPDF_Array* destination);
float DestGetParam(const CJXQPDF_Array* destination, size_t index);

#pragma once

#include <optional>

#include "base/function_ref.h"
#include "layout/elements/layers/key_bitmap.h"

namespace layout {

// Whether content lies over what seems to be a gap between columns: `gap` in pixels of the picture.
using IsGapCovered = bool(const PixelRect& gap);

// Rows of the picture that belong together, in horizontal text: those along an upright rule, or else along a
// gap between columns.
std::optional<CJXQDFLR_IntRange> FindSplitRows(const KeyBitmap& picture,
                                               base::FunctionRef<IsGapCovered> is_covered);
// Columns of the picture, in vertical text: those of a figure.
std::optional<CJXQDFLR_IntRange> FindSplitColumns(const KeyBitmap& picture);

}  // namespace layout

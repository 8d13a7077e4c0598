#pragma once

// Where exactly does a separator go whose gap is known? Onto a drawn line in the gap; else where a line is
// known to lie; else to the edge of a shaded area; else into the middle.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// The place of the edge of shading that stands out among these pixel lines, or lies in their middle.
std::optional<float> PickRulingPixelLine(const Fill& fill, Axis axis, CJXQDFLR_IntRange window);
// Returns that edge, if it lies within the gap; else `position`.
float SnapSeparatorToRuling(const Fill& fill, Axis axis, const CJXQDFLR_FloatRange& gap, float position);
// A line or a proposal that lies within the gap. Lines are looked for among the pixel lines of `window`.
std::optional<float> PositionInGap(const Fill& fill, Axis axis, CJXQDFLR_IntRange window,
                                   const CJXQDFLR_FloatRange& gap);

// Adds one between two lines of text of a strip, whose columns of pixels are `columns`; the lower line comes
// first. Returns nothing when a drawn line there is no ruling, or when `known` has it. Without `check`, any
// drawn line is good.
std::optional<float> AddSeparatorBetweenBands(const Fill& fill, const CJXQDFLR_Rect& strip,
                                              CJXQDFLR_IntRange columns, const CJXQDFLR_FloatRange& lower,
                                              const CJXQDFLR_FloatRange& upper,
                                              std::span<const float> known = {}, bool check = true);

// ---- Drawn lines that are rulings, and no part of a drawing or of text

// `span` are the pixels along the line that it is wanted for.
bool IsTableRulingLine(const Fill& fill, Axis axis, CJXQDFLR_IntRange span, int position);
// Returns whether it consists of nothing but the sides of shaded boxes. Only columns can.
bool IsBoxEdgeLine(const Fill& fill, Axis axis, int position);

}  // namespace layout

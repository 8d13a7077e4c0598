#pragma once

// What kind of line is it? All are false for an element of the wrong kind.

#include "layout/elements/fwd.h"

namespace layout {

// Rules that have a dash pattern, or are drawn dot by dot and dash by dash.
bool IsDottedRule(const CJXQDFLR_ContentElement& element);
bool IsDashedRule(const CJXQDFLR_ContentElement& element);
// A wavy underline of straight strokes.
bool IsZigzagRule(const CJXQDFLR_ContentElement& element);
// One slanted stroke, as across the corner cell of a table.
bool IsDiagonalLine(const CJXQDFLR_ContentElement& element);

// Drawings of many straight strokes, such as the curve of a chart, in which some look like rules by chance.
// `thickness` is the most that a rule may have.
bool StrokedPathHasFewRules(const CJXQDFLR_PathElement& path, float thickness);
bool StrokedPathIsMostlySlanted(const CJXQDFLR_PathElement& path, float thickness);

// A single glyph that is a line and stands for no text.
bool IsRuleLikeGlyphElement(const CJXQDFLR_ContentElement& element);

}  // namespace layout

#pragma once

// What kind of line is it? All are false for an element of the wrong kind.

#include "layout/elements/fwd.h"

namespace layout {

// Returns whether it is a rule that has a dash pattern, or is drawn dot by dot and dash by dash.
bool IsDottedRule(const CJXQDFLR_ContentElement& element);
bool IsDashedRule(const CJXQDFLR_ContentElement& element);
// Returns whether it is a wavy underline of straight strokes.
bool IsZigzagRule(const CJXQDFLR_ContentElement& element);
// Returns whether it is one slanted stroke, as across the corner cell of a table.
bool IsDiagonalLine(const CJXQDFLR_ContentElement& element);

// Drawings of many straight strokes, such as the curve of a chart, in which some look like rules by chance.
// `thickness` is the most that a rule may have.
bool StrokedPathHasFewRules(const CJXQDFLR_PathElement& path, float thickness);
bool StrokedPathIsMostlySlanted(const CJXQDFLR_PathElement& path, float thickness);

// Returns whether it is a single glyph that is a line and stands for no text.
bool IsRuleLikeGlyphElement(const CJXQDFLR_ContentElement& element);

}  // namespace layout

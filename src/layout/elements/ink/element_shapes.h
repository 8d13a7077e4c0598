#pragma once

// Is an element a rule, a dot, the corner of a frame? Rules come as strokes, as thin fills, and as text.

#include <string>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// Judges by the box. With `need_color` a rule must also be of one colour.
bool IsRuleOrDotElement(const CJXQDFLR_ContentElement& element, bool need_color = false);

// ---- Paths

// Returns whether it draws rules or dots of at most that thickness: with some of its parts or, if `strict`,
// with all. False for an element that is no path.
bool PathElementRuleTest(const CJXQDFLR_ContentElement& element, float thickness, bool strict,
                         bool use_default_thickness = false);
inline bool PathElementIsRuleWithin(const CJXQDFLR_ContentElement& element, bool strict,
                                    bool use_default_thickness = true) {
  return PathElementRuleTest(element, kDefaultFontSize, strict, use_default_thickness);
}

// The values of a path's `rounded_corner`.
enum RoundedCorner : uint8_t { kNoCorner, kTopLeft, kBottomLeft, kBottomRight, kTopRight };

// Returns whether its curves only round off corners: a hollow frame, arcs in the corners of its box, or one
// such arc. For arcs it notes the corner in the path's findings. OnlyRoundsCorners keeps the answer.
bool FindRoundedCorners(const CJXQDFLR_PathElement& path);

// ---- Characters

enum class RuleText : uint8_t { kNone, kRule, kBoxCorner };

// Judges by the first character alone. No other text is a rule or a corner.
bool MayBeRuleText(const CJXQDFLR_TextElement& text);

// A thin row of dashes, dots or underscores, or a single corner or crossing of a box drawn in characters.
RuleText ClassifyRuleText(const CJXQDFLR_TextElement& text, float thickness);
inline bool TextElementIsRuleText(const CJXQDFLR_TextElement& text, float thickness, bool allow_corner) {
  const RuleText found = ClassifyRuleText(text, thickness);
  return found == RuleText::kRule || (allow_corner && found == RuleText::kBoxCorner);
}

// Returns whether characters have been recognised in a picture or drawing.
bool ElementPartsHaveMarks(const CJXQDFLR_ContentElement& element, bool require_non_leader = false);

// Returns whether a text, or what has been recognised in a path, has a character that runs from right to
// left. Appends the characters up to and with that one to `read`.
bool HasRightToLeftCharacter(const CJXQDFLR_ContentElement& element, std::u32string& read);

}  // namespace layout

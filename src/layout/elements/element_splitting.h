#pragma once

// Breaks elements into smaller ones over the same page object, so that decorations, rules and leaders can be
// judged apart from what they were drawn with. The element given becomes the first piece; the others have
// its owner, which does not list them yet. Without pieces the element is as it was.

#include "layout/elements/fwd.h"

namespace layout {

// All give one element for each part. `size` is that of the text around.
// Strokes that leave most of their box blank.
ElementList SplitSparsePath(CJXQDFLR_PathElement& path, float size);
// Several rules, or one with gaps.
ElementList SplitBrokenRule(CJXQDFLR_PathElement& path, float size);
// The borders of a table, drawn as thin boxes of one filled path.
ElementList SplitGrid(CJXQDFLR_PathElement& path, float size);
// The grounds of a table's rows: rectangles with room for text, below each other with gaps between.
ElementList SplitGrounds(CJXQDFLR_PathElement& path, float size);

// Each dot or dash becomes a piece, unless the text is a number or one character repeated.
ElementList SplitTextAtLeaders(CJXQDFLR_TextElement& text);

struct SplitText {
  ElementList pieces;
  ElementList others;  // blanks, and what is left without characters

  bool WasSplit() const { return !pieces.empty() || !others.empty(); }
};
// Cuts at spaces and wide gaps; the pieces are then split at leaders.
SplitText SplitTextAtGaps(CJXQDFLR_TextElement& text);

}  // namespace layout

#pragma once

// Cutting text into pieces. No ink is lost; the blanks at a cut belong to neither side.

#include <optional>
#include <span>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"
#include "layout/elements/tree/kinds_and_codes.h"

namespace layout {

// ---- A span, at characters

struct SpanPiece {
  size_t length;  // in units of TextOf(span)
  StructureType type = StructureType::kSpan;
};

// "see [3]" with the lengths 5, 1, 1 becomes "see [", "3", "]". Returns the pieces in order, but for those of
// blanks only. The first is `span` itself; the others get its attributes and orientation, and follow it among
// its owner's children. Content without text stays with the piece before it.
//
// Nothing is cut, and nothing answered, unless the span is a leaf and the lengths add up to its text and part
// no character. Views of the owner's children go stale, and an open ChildEdit must be given the pieces.
StructureList CutSpan(CJXQDFLR_StructureElement& span, std::span<const SpanPiece> pieces);

// ---- A text element, at characters
//
// Before these, which ascend; places outside the text are passed over. Returns the pieces in order, but for
// those of blanks only. The first is `text` itself, the others have its owner, which does not list them yet.
ElementList CutTextAt(CJXQDFLR_TextElement& text, std::span<const int> characters);

// Its characters, each a piece that JoinPieces knows; blanks are left out.
ElementList CutIntoCharacters(CJXQDFLR_TextElement& text);

// ---- A text element, at a box, in a way that can be taken back

struct TextPieces {
  CJXQDFLR_TextElement* before = nullptr;  // may be null
  CJXQDFLR_TextElement* inside = nullptr;
  CJXQDFLR_TextElement* after = nullptr;  // may be null
};

// Makes new elements, which no owner lists yet; `text` stays as it is, and is `inside` if all of it is. A
// character is inside with `share` of its length. Nothing when none is.
std::optional<TextPieces> CutText(CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& rect, float share = 0.5f);

// Unites the pieces from CutText that follow each other in the list and in their text. Where they are
// complete, the element that was cut comes back.
void JoinPieces(ElementList& elements);

}  // namespace layout

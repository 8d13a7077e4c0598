#pragma once

// What there is in a line that an organizer might act on. Most lines are one run of Latin text, which few
// organizers touch; the others are not even asked.

#include <cstdint>

#include "layout/elements/fwd.h"

namespace layout {

enum LineTraits : uint16_t {
  kNoTraits = 0,
  kSeveralParts = 1 << 0,  // more than one content element
  kGraphics = 1 << 1,      // content that is no text
  kDecorations = 1 << 2,
  kLinksOrMarkup = 1 << 3,   // annotations
  kStackedRows = 1 << 4,     // rows above each other, as in a fraction
  kRightToLeft = 1 << 5,     // letters of such a script, or a line that is read so
  kClusterScripts = 1 << 6,  // Thai, Tibetan, Devanagari, Burmese
  kMongolian = 1 << 7,
  kRaisedCharacters = 1 << 8,  // also lowered ones; those that Unicode has as such
  kOperators = 1 << 9,         // of formulas
  kDotsInWords = 1 << 10,      // as in addresses
  kHyphenAtEnd = 1 << 11,
  kFormulas = 1 << 12,          // children that are formulas already
  kRecognizedText = 1 << 13,    // characters read from a picture, which may have been misread
  kPaintedBackwards = 1 << 14,  // letters painted against the direction of the line
  kAnyLine = 0xFFFF,            // in a row of the chain: also lines without any of these
};

constexpr LineTraits operator|(LineTraits a, LineTraits b) {
  return static_cast<LineTraits>(static_cast<uint16_t>(a) | static_cast<uint16_t>(b));
}
constexpr LineTraits& operator|=(LineTraits& a, LineTraits b) { return a = a | b; }

LineTraits TraitsOf(const CJXQDFLR_StructureElement& line);

// Returns whether a character was read from a picture of its glyph. The zero 〇 counts as such: fonts confuse
// it too.
bool MayBeMisread(const CJXQDFLR_TextElement& text, int index);

}  // namespace layout

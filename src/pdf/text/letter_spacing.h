#pragma once

#include <span>
#include <unordered_map>

#include "pdf/page/fwd.h"
#include "pdf/text/merge/placed_objects.h"

namespace pdf {

class GlyphTables;

// Design programs space out the letters of a word by painting each as a text of its own. Returns for each
// such letter how far it stands from its neighbours, in text space.
std::unordered_map<const CJXQPDF_TextObject*, float> FindSpacedOutLetters(std::span<const PlacedText> texts,
                                                                          GlyphTables& glyph_tables);

// The greatest distance, in font sizes, of letters that are still one word. Where blanks are drawn too, these
// tell the words apart.
constexpr float GreatestLetterSpacing(bool has_blanks) { return has_blanks ? 0.5f : 0.24f; }

// In font sizes. Figures that a text spaces out further stand in the columns of a table.
inline constexpr float kGreatestCharSpacing = 2;

inline constexpr int kFewestSpacedLetters = 4;

}  // namespace pdf

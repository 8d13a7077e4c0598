#pragma once

// The characters of a run, and which of them make one.

#include <span>
#include <vector>

#include "layout/elements/text_element.h"
#include "layout/textrun/line_edit.h"

namespace layout {

// With ink. The box is turned so that text runs to the right.
struct RunChar {
  CJXQDFLR_FloatRange FontClippedAlong(const ReadingFrame& frame) const;

  CJXQDFLR_TextElement* text;
  int index;
  int code;
  char32_t code_point;
  int object;  // of the page
  CJXQDFLR_Rect box;
};
using RunChars = std::span<const RunChar>;

enum class UnitKind : uint8_t {
  kUnify,      // one character, printed more than once
  kRawPacked,  // glyphs of several objects, squeezed together
  kNormal,
};

struct CharUnit {
  UnitKind kind;
  std::vector<RunChar> characters;
  CJXQDFLR_Rect box;  // around them

  void AddChar(const RunChar& character) {
    characters.push_back(character);
    box.Union(character.box);
  }
};

// unit_formation.cpp
//
// Characters in reading order into units, which come in the same order.
std::vector<CharUnit> FormUnits(const std::vector<RunChar>& characters, const ReadingFrame& frame);

// hidden_characters.cpp
//
// Moves the characters that are drawn in the colour of the ground, or next to transparent, out of the list.
std::vector<RunChar> TakeHiddenCharacters(const LineEdit& line, const CJXQDFLR_Rect& run_box,
                                          std::vector<RunChar>& characters);
// Gives each to the character that it covers, or a unit of its own.
void PlaceHiddenCharacters(const std::vector<RunChar>& hidden, std::vector<CharUnit>& units);

// part_texts.cpp
//
// Where the text recognised in a drawing was printed over the drawing as well, the two become one element.
void MergeTextPieceRuns(LineEdit& line);

}  // namespace layout

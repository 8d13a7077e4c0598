#pragma once

// The characters of a line as the checks see them. Boxes are turned, so that the text runs right.

#include <vector>

#include "layout/textrun/line_edit.h"

namespace layout {

struct CheckedChar {
  char16_t character;
  CJXQDFLR_Rect box;
  bool may_be_misread;

  // Where it comes from: a text, or a part of a drawing.
  const CJXQDFLR_TextElement* text = nullptr;
  CJXQDFLR_StructureElement* drawing = nullptr;
  int index = 0;
};

struct CheckedLine {
  std::vector<CheckedChar> characters;
  std::vector<CJXQDFLR_IntRange> words{};  // all characters, in order
  CJXQDFLR_Rect box;
};

// Runs all checks over the words of a line.
void CorrectMisreadings(CheckedLine& line);

}  // namespace layout

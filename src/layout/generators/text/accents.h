#pragma once

// Accents painted as texts of their own, as by fonts that have only plain letters. Over a capital letter they
// stand above the line, and would become a line by themselves; so would underscores within words, below it.

#include "layout/generators/text/text_line.h"

namespace layout {

struct LooseAccent {
  CJXQDFLR_ContentElement* accent;
  const CJXQDFLR_ContentElement* letter;
};

// Takes them out of a text in painting order. Lines will have that frame.
std::vector<LooseAccent> TakeLooseAccents(ElementList& text, const ReadingFrame& frame);

// Adds each to the line of its letter, or to `rest` if the letter has found none.
void PlaceAccents(std::span<const LooseAccent> accents, std::span<CJXQDFLR_TextSection> sections,
                  ElementList& rest);

}  // namespace layout

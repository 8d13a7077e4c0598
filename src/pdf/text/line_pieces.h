#pragma once

#include <vector>

#include "pdf/text/object_order.h"

namespace pdf {

// Texts that follow each other on one merged line. A row of a table has several.
struct LinePiece {
  // Both on the page, of the first text.
  float Baseline() const { return texts[0].Position().y; }
  float FontSize() const;

  std::vector<PlacedText> texts;
  CJXQ_FloatRect box;
};

std::vector<LinePiece> CutIntoPieces(const OrderedTexts& texts);
void SetOrder(OrderedTexts& texts, std::vector<LinePiece> pieces);

// The box of a line without its upper and lower edge, where lines may reach into each other.
CJXQ_FloatRect BodyOf(CJXQ_FloatRect box);

// Returns whether it runs along the page's x axis, with its letters upright.
bool IsUpright(const PlacedText& text);

}  // namespace pdf

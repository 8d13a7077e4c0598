/*
 * Groups a page's ordered texts into pieces that share a merged line, and writes such pieces back
 * as one flat sequence.
 */
#include "pdf/text/line_pieces.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/merge_geometry.h"

namespace pdf {

// The matrix may mirror the text, so the sign is dropped. A piece must hold at least one text.
float LinePiece::FontSize() const { return std::abs(texts[0].object->GetFontSize() * texts[0].ToPage().d); }

std::vector<LinePiece> CutIntoPieces(const OrderedTexts& texts) {
  std::vector<LinePiece> pieces;
  for (const PlacedText& text : texts.objects) {
    // Only the latest piece is compared, so a line that is left and resumed later gives two
    // pieces.
    if (pieces.empty() || !texts.lines.OnSameLine(pieces.back().texts[0].object, text.object))
      pieces.emplace_back();
    pieces.back().texts.push_back(text);
    pieces.back().box.UnionNonEmpty(text.Box());
  }
  return pieces;
}

void SetOrder(OrderedTexts& texts, std::vector<LinePiece> pieces) {
  texts.objects.clear();
  for (LinePiece& piece : pieces) std::ranges::move(piece.texts, std::back_inserter(texts.objects));
}

CJXQ_FloatRect BodyOf(CJXQ_FloatRect box) {
  constexpr float kReach = 0.25f;  // of the height
  // A negative inflation shrinks: a box 12 high loses 3 at either edge and keeps 6.
  box.Inflate(0, -kReach * box.Height());
  return box;
}

bool IsUpright(const PlacedText& text) {
  const CJXQ_Matrix m = text.ToPage();
  // The slope is b against a. The slant in c is not looked at, so oblique letters pass.
  return m.a > 0 && std::abs(m.b) < kSinFiveDegrees * m.a && m.d > 0 &&
         !text.object->GetFont()->IsVerticalCIDFont();
}

}  // namespace pdf

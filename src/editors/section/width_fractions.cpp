/*
 * Works out what a character's width loses when only whole thousandths are kept. Simple fonts are
 * looked up in Widths, Type 3 fonts are scaled by their matrix first, and CID fonts go through W,
 * which is parsed once into ranges. Those are kept by the address of the array, so they hold only
 * as long as it lives.
 */
#include "editors/section/width_fractions.h"

#include <cmath>

#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/type3_font.h"

namespace editors {
namespace {

float FractionOf(float width) { return width > 0 ? width - std::floor(width) : 0; }

// The index is signed and wide, so that a code below FirstChar gives 0 instead of wrapping round.
float StatedWidth(const CJXQPDF_Dictionary& simple_font, uint32_t code) {
  const CJXQPDF_Array* const widths = simple_font.GetArrayFor("Widths");
  const int64_t index = int64_t{code} - simple_font.GetIntegerFor("FirstChar");
  return widths && index >= 0 && index < std::ssize(*widths) ? widths->GetNumberAt(index) : 0;
}

}  // namespace

float WidthFractions::Of(const CJXQPDF_Font& font, uint32_t code) {
  const CJXQPDF_Dictionary* const dictionary = font.GetFontDict();
  if (!dictionary || font.IsVerticalCIDFont()) return 0;
  if (const CJXQPDF_Type3Font* const type3_font = font.AsType3Font()) {
    // Glyph space has its own scale: with 0.01 in the matrix, a stated 27.783 becomes 277.83. The
    // result is negative if the engine's advance is the larger one.
    const float unit = type3_font->GetFontMatrix().a * pdf::kGlyphUnitsPerEm;
    const float width = StatedWidth(*dictionary, code) * unit;
    return width > 0 ? width - static_cast<float>(font.GetCharAdvance(code)) : 0;
  }
  const CJXQPDF_CIDFont* const cid_font = font.AsCIDFont();
  if (!cid_font) return FractionOf(StatedWidth(*dictionary, code));

  const CJXQPDF_Array* const descendants = dictionary->GetArrayFor("DescendantFonts");
  const CJXQPDF_Dictionary* const descendant = descendants ? descendants->GetDictAt(0) : nullptr;
  const CJXQPDF_Array* const widths = descendant ? descendant->GetArrayFor("W") : nullptr;
  if (!widths) return 0;
  const auto [entry, is_new] = by_list_.try_emplace(widths);
  Ranges& ranges = entry->second;
  if (is_new) ranges = ReadRanges(*widths);
  const int cid = cid_font->CIDFromCharCode(code);
  // Looks at the last range that begins at or before the CID: with 10 to 20 and 30 to 40, CID 25
  // meets the first, lies behind its end and gets 0.
  const auto behind = ranges.upper_bound(cid);
  if (behind == ranges.begin()) return 0;
  const Range& range = std::prev(behind)->second;
  return cid <= range.last ? range.fraction : 0;
}

// Whole widths get no range, which Of reads as 0. Of two entries with the same first CID, the
// earlier stays.
WidthFractions::Ranges WidthFractions::ReadRanges(const CJXQPDF_Array& widths) {
  Ranges ranges;
  const auto add = [&](int first, int last, float width) {
    if (const float fraction = FractionOf(width); fraction > 0) ranges.try_emplace(first, last, fraction);
  };
  // Either the first CID and a list of widths, or the first, the last and the width of all.
  for (size_t i = 0; i + 1 < widths.size();) {
    int first = widths.GetIntegerAt(i);
    if (const CJXQPDF_Array* const list = widths.GetArrayAt(i + 1)) {
      for (size_t at = 0; at < list->size(); ++at, ++first) add(first, first, list->GetNumberAt(at));
      i += 2;
    } else {
      if (i + 2 < widths.size()) add(first, widths.GetIntegerAt(i + 1), widths.GetNumberAt(i + 2));
      i += 3;
    }
  }
  return ranges;
}

}  // namespace editors

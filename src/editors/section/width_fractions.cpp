#include "editors/section/width_fractions.h"

#include <cmath>

#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/cid_font.h"

namespace editors {

WidthFractions::WidthFractions(const CJXQPDF_Font& font) : font_(font) {
  const CJXQPDF_Dictionary* const dictionary = font.GetFontDict();
  if (!dictionary || font.GetKind() == FontKind::kType3 || font.IsVerticalCIDFont()) return;
  const auto add = [this](int first, int last, float width) {
    if (width > 0 && width != std::floor(width)) ranges_.try_emplace(first, last, width - std::floor(width));
  };
  const auto add_list = [&](const CJXQPDF_Array& widths, int first) {
    for (size_t i = 0; i < widths.size(); ++i, ++first) add(first, first, widths.GetNumberAt(i));
  };
  if (!font.AsCIDFont()) {
    if (const CJXQPDF_Array* widths = dictionary->GetArrayFor("Widths"))
      add_list(*widths, dictionary->GetIntegerFor("FirstChar"));
    return;
  }
  const CJXQPDF_Array* const descendants = dictionary->GetArrayFor("DescendantFonts");
  const CJXQPDF_Dictionary* const descendant = descendants ? descendants->GetDictAt(0) : nullptr;
  const CJXQPDF_Array* const widths = descendant ? descendant->GetArrayFor("W") : nullptr;
  // Either the first CID and a list of widths, or the first, the last and the width of all.
  for (size_t i = 0; widths && i + 1 < widths->size();) {
    const int first = widths->GetIntegerAt(i);
    if (const CJXQPDF_Array* const list = widths->GetArrayAt(i + 1)) {
      add_list(*list, first);
      i += 2;
    } else {
      if (i + 2 < widths->size()) add(first, widths->GetIntegerAt(i + 1), widths->GetNumberAt(i + 2));
      i += 3;
    }
  }
}

float WidthFractions::Of(uint32_t code) const {
  if (ranges_.empty()) return 0;
  const CJXQPDF_CIDFont* const cid_font = font_.AsCIDFont();
  const int key = cid_font ? cid_font->CIDFromCharCode(code) : static_cast<int>(code);
  const auto behind = ranges_.upper_bound(key);
  if (behind == ranges_.begin()) return 0;
  const Range& range = std::prev(behind)->second;
  return key <= range.last ? range.fraction : 0;
}

}  // namespace editors

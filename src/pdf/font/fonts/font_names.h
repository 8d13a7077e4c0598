#pragma once

// The names under which fonts are shown and compared.

#include <string_view>

#include "base/wide_string.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/fwd.h"

CJXQ_WideString GetBaseFontText(const CJXQPDF_Font& font);
CJXQ_WideString GetDescendantFamilyText(const CJXQPDF_Font& font);

// The family of the installed font of that name. If there is none: the name as it is, or the empty
// text with `installed_only`.
CJXQ_WideString NormalizeFontName(std::u16string_view name, bool installed_only = false);

namespace pdf {

// The weight that a descriptor's "StemV" suggests: 400 is regular, 700 bold.
constexpr int WeightOfStem(int stem_width) {
  constexpr int kThickStem = 140;
  return stem_width < kThickStem ? stem_width * 5 : stem_width * 4 + kThickStem;
}

}  // namespace pdf

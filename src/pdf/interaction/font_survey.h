#pragma once

// Some fonts tell a wrong text for their codes, or none. An application that can find it out, for example
// from the look of the letters, is shown the fonts of a page before the first of its texts is edited.

#include <cstdint>
#include <map>
#include <string>

#include "base/geometry.h"
#include "pdf/page/fwd.h"

class CJXQPDF_Font;

namespace pdf {

// Where each text object of a font lies on the page: the matrix leads from its text space.
struct SurveyedFonts {
  std::map<const CJXQPDF_Font*, std::map<const CJXQPDF_TextObject*, CJXQ_Matrix>> texts;
};

// What the application has found out. It is kept for as long as the page is shown.
class FontSurvey {
 public:
  virtual ~FontSurvey() = default;
  // Returns an empty text where the font is right.
  virtual std::u16string GetText(const CJXQPDF_Font& font, uint32_t code) const = 0;
};

}  // namespace pdf

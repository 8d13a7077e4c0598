#pragma once

// What form fields ask about a stored appearance, and the picture that stands for a movie.

#include <memory>
#include <optional>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/annot/annotation.h"

class CJXQPDF_Font;

namespace pdf {

struct AppearanceText {
  CJXQ_WideString text;
  std::shared_ptr<CJXQPDF_Font> font;  // the first
};

}  // namespace pdf

// Returns the font size of the first visible text that has one, else of the first invisible one.
std::optional<float> AnnotGetAppearanceFontSize(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                                pdf::AppearanceMode mode = pdf::AppearanceMode::Normal);
// Reads an appearance that shows text and nothing else.
std::optional<pdf::AppearanceText> AnnotGetAppearanceText(
    CJXQPDF_Annot& annot, const CJXQPDF_Page& page, pdf::AppearanceMode mode = pdf::AppearanceMode::Normal);

// Appends a movie's poster to `owner`; false if it has none. The poster is as large as the owner's objects
// together or, without any, as `own_box`. `placement` leads from the owner to the device, `matrix` from the
// page.
bool AnnotInsertMoviePoster(const CJXQPDF_Annot& annot, CJXQPDF_PageObjects& owner,
                            const CJXQ_FloatRect& own_box, const CJXQ_Matrix& matrix,
                            const CJXQ_Matrix& placement);

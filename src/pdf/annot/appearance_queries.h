#pragma once

// What form fields ask about a stored appearance, and the picture that stands for a movie.

#include <memory>
#include <optional>
#include <vector>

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

// Of the first visible text that has a size, else of the first invisible one.
std::optional<float> AnnotGetAppearanceFontSize(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                                pdf::AppearanceMode mode = pdf::AppearanceMode::Normal);
// Only of an appearance that shows text and nothing else.
std::optional<pdf::AppearanceText> AnnotGetAppearanceText(
    CJXQPDF_Annot& annot, const CJXQPDF_Page& page, pdf::AppearanceMode mode = pdf::AppearanceMode::Normal);

// Appends a movie's poster to `owner`, and notes it in `inserted`. It is as large as the owner's objects
// together or, without any, as `own_box`. `placement` leads from the owner to the device, `matrix` from the
// page.
void AnnotInsertMoviePoster(const CJXQPDF_Annot& annot, std::vector<CJXQPDF_PageObject*>& inserted,
                            CJXQPDF_PageObjects& owner, const CJXQ_FloatRect& own_box,
                            const CJXQ_Matrix& matrix, const CJXQ_Matrix& placement);
// Destroys those of the objects that the owner holds, and empties the vector.
void RemovePageObjects(std::vector<CJXQPDF_PageObject*>& objects, CJXQPDF_PageObjects& owner);

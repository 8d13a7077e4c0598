#pragma once

// The plain border that stands for an annotation without an appearance.

#include <memory>

#include "base/geometry.h"
#include "graphics/device/fwd.h"
#include "pdf/annot/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/render/page/fwd.h"

namespace pdf {

// Whether the annotation's flags allow it on paper, or on the screen.
bool FlagsLetShow(const CJXQPDF_Annot& annot, bool printing);

}  // namespace pdf

// For both, the options may be null, and may ask for printing too.
void AnnotDrawBorder(const CJXQPDF_Annot& annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& user_matrix,
                     const CJXQPDF_RenderOptions* options, bool printing = false);
// In the space of the page, and built once. Null where there is no border, for widgets, and outside a list.
std::shared_ptr<CJXQPDF_Form> AnnotGetBorderForm(CJXQPDF_Annot& annot, bool printing,
                                                 const CJXQPDF_RenderOptions* options);

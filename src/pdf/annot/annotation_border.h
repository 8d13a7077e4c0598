#pragma once

// The plain border, with its width, dashes and colour, that stands for an annotation without an appearance.
// Most links are such annotations.

#include <memory>

#include "base/geometry.h"
#include "graphics/device/fwd.h"
#include "pdf/annot/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/render/page/fwd.h"

namespace pdf {

// Returns whether the annotation's flags allow it on paper, or on the screen.
bool IsVisibleByFlags(const CJXQPDF_Annot& annot, bool printing);

}  // namespace pdf

// Draws the border of an annotation that has no appearance stream. `options` may be null; printing may also
// be asked for there.
void AnnotDrawBorder(const CJXQPDF_Annot& annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& user_matrix,
                     const CJXQPDF_RenderOptions* options, bool printing = false);
// Returns the same border as page content, which is built once. Null where there is no border, for widgets,
// and outside a list.
std::shared_ptr<CJXQPDF_Form> AnnotGetBorderForm(CJXQPDF_Annot& annot, bool printing,
                                                 const CJXQPDF_RenderOptions* options);

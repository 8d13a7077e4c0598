#pragma once

// Draws elements as the page shows them, but alone, on a transparent ground.
//
// A picture covers the whole pixels around `rect` at `scale` pixels a unit; where that would be too large the
// scale is lowered. There is none for a box that is invalid or not finite, nor once the page's budget is
// spent. `flags` are further bits of pdf::render_flag. For questions about one element, element_ink.h and
// element_color.h keep what they render.

#include <optional>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"
#include "layout/elements/ink/bitmap_metric.h"
#include "pdf/page/fwd.h"

namespace layout {

using ElementPicture = CJXQDFTR_BitmapMetric;

// Returns whether the budget of the element's page is spent. Then there are no more pictures, which says
// nothing about what is seen.
bool HasCostEnough(const CJXQDFLR_ContentElement& element);

// The scale that a picture of `rect` really gets, and `rect` at that scale.
float CappedScale(const CJXQDFLR_Rect& rect, float scale);
CJXQDFLR_Rect ScaleRectCapped(const CJXQDFLR_Rect& rect, float scale);
CJXQDFLR_Rect RoundRectOutward(const CJXQDFLR_Rect& rect, bool keep_one_pixel);

// Draws only the characters or path parts in `range`. A detected region is drawn as the list of its children;
// footnotes and bibliographies have no picture. That of a hidden annotation is empty.
std::optional<ElementPicture> RenderElementToBitmap(const CJXQDFLR_ContentElement& element,
                                                    CJXQDFLR_IntRange range, const CJXQDFLR_Rect& rect,
                                                    float scale, uint32_t flags = 0);
std::optional<ElementPicture> RenderElementToBitmap(const CJXQDFLR_ContentElement& element,
                                                    const CJXQDFLR_Rect& rect, float scale);
// Right in its alpha only: an opaque image is not decoded.
std::optional<ElementPicture> RenderElementSilhouette(const CJXQDFLR_ContentElement& element,
                                                      const CJXQDFLR_Rect& rect, float scale);

// Draws in painting order, each element cut to its box. The picture covers what the boxes take of `clip`;
// there is none when they all miss it.
std::optional<ElementPicture> RenderElementsToBitmap(ElementSpan elements, const CJXQDFLR_Rect& clip,
                                                     float scale, uint32_t flags = 0);

// ---- Drawn together, as they stand on the page: for those who read the picture, such as recognisers

// The elements share the forms around them. The picture covers all of `region`; what cannot be drawn is left
// out, and there is none when no element meets the region.
enum class Drawn : uint8_t { kTogether };
std::optional<ElementPicture> RenderElementsToBitmap(ElementSpan elements, const CJXQDFLR_Rect& region,
                                                     float scale, Drawn);
// All content below the element.
std::optional<ElementPicture> RenderStructureElementToBitmap(const CJXQDFLR_StructureElement& element,
                                                             const CJXQDFLR_Rect& region, float scale);

// `matrix` leads from the object's space to that of `rect`. The forms around the object play no part.
std::optional<ElementPicture> RenderPageObjectToBitmap(CJXQPDF_Page& page, CJXQPDF_PageObject& object,
                                                       const CJXQ_Matrix& matrix, const CJXQDFLR_Rect& rect,
                                                       float scale, uint32_t flags = 0);

}  // namespace layout

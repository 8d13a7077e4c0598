#pragma once

// What an element really paints, found out by rendering it alone. Pictures are kept, so asking again is
// cheap. Where a clip is given, the null box is no clip.

#include <optional>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"
#include "pdf/page/fwd.h"

namespace layout {

// ---- How much ink

// Returns whether it paints next to nothing: ink on no more than 7.5 % of its box. What is blended counts as
// no ink, and text as ink unless its state hides it.
bool ElementShowsNoInk(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip = {});
// Returns whether a single pixel of it can be seen.
bool ElementRendersVisiblePixels(const CJXQDFLR_ContentElement& element);
// Returns whether what lies beneath it shows through, its margins apart.
bool ElementInkIsSparse(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip = {});

// Returns whether the object paints nothing in `region`; `matrix` leads there. A small region is never blank.
bool PageObjectRegionIsBlank(CJXQPDF_Page& page, CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix,
                             const CJXQDFLR_Rect& region, const CJXQDFLR_Rect& clip = {});

// ---- Where. The box around the ink in `within`; nothing unless that is clearly smaller than `within`.
// Without any ink it is the pixel in the lower right corner.

std::optional<CJXQDFLR_Rect> InkBoxOfElements(ElementSpan elements, const CJXQDFLR_Rect& within);
std::optional<CJXQDFLR_Rect> GetElementInkBoxWithin(const CJXQDFLR_ContentElement& element,
                                                    const CJXQDFLR_Rect& within);
// Looks for ink only within the elements' own boxes.
std::optional<CJXQDFLR_Rect> GetElementInkBox(const CJXQDFLR_ContentElement& element);
std::optional<CJXQDFLR_Rect> GetStructureElementInkBox(const CJXQDFLR_StructureElement& element);

// ---- The three things that most rules want to know: `InkOf(rule).Colour()`.

class InkOf {
 public:
  explicit InkOf(const CJXQDFLR_ContentElement& element) : element_(element) {}

  bool IsVisible() const { return ElementRendersVisiblePixels(element_); }
  std::optional<Argb> Color() const;  // see GetElementColor
  CJXQDFLR_Rect Box() const;          // the element's own box, unless the ink is clearly smaller

 private:
  const CJXQDFLR_ContentElement& element_;
};

}  // namespace layout

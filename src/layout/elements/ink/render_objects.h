#pragma once

// The page objects that draw exactly one element, and nothing else of the page.

#include <memory>
#include <unordered_map>
#include <vector>

#include "base/geometry.h"
#include "layout/basics/ranges.h"
#include "layout/elements/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/page/page_object.h"

namespace layout {

struct RenderObjects {
  CJXQPDF_PageObject* own = nullptr;                        // the page's own object, where that will do,
  std::vector<std::unique_ptr<CJXQPDF_PageObject>> made{};  // or else objects made for the purpose
  CJXQ_Matrix to_page;                                      // from their space to page space
};

// Adds what draws the characters or path parts in `range`. The element has a link.
RenderObjects AddElementRenderObjects(const CJXQDFLR_ContentElement& element, CJXQDFLR_IntRange range);

// Returns whether it is an image without a mask of any kind: it inks all of its square, whatever it shows.
bool IsOpaqueImage(const CJXQDFLR_ContentElement& element);
// A black square in place of such an image, for questions that are not worth decoding it.
RenderObjects SilhouetteOfImage(const CJXQDFLR_ContentElement& image);

// Puts the objects into copies of the forms around the element, which bring their clips, masks and opacity.
void WrapInEnclosingForms(const CJXQDFLR_ContentElement& element, RenderObjects& objects);

// The same for several elements at once. What a form holds of them shares one copy of it, and so is masked,
// blended and faded together.
class SharedForms {
 public:
  // Elements must be added in painting order.
  void Add(const CJXQDFLR_ContentElement& element, RenderObjects objects);
  const std::vector<RenderObjects>& drawn() const { return drawn_; }

 private:
  std::vector<RenderObjects> drawn_;
  std::unordered_map<const CJXQDFLR_PageObjectElement*, CJXQPDF_Form*> copies_;
};

}  // namespace layout

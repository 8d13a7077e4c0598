#pragma once

// The form that a watermark shows, and where its copies go on a page.

#include <vector>

#include "editors/page_elements/element_forms.h"
#include "editors/page_elements/placement.h"
#include "editors/page_elements/watermark_editor.h"

class CPWL_FontMap;

namespace editors {

struct WatermarkForm {
  const CJXQPDF_Stream* form = nullptr;  // null if it cannot be made
  CJXQ_FloatRect box;
  float gap = 0;  // between copies in a row
};

// A grid of text fills the whole page within the form.
WatermarkForm MakeWatermarkForm(const WatermarkSettings& settings, const PageFrame& page, ElementForms& forms,
                                CPWL_FontMap& fonts);

// Each matrix leads from the form to the page; the first is the watermark itself.
std::vector<CJXQ_Matrix> PlaceWatermark(const WatermarkForm& form, const PageFrame& page,
                                        const WatermarkSettings& settings);

}  // namespace editors

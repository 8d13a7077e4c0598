#pragma once

#include <optional>
#include <string>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace test {

// The texts in drawing order, with a bar behind all that stand in a row on one height.
inline std::u16string LinesOf(const CJXQPDF_PageObjects& page) {
  std::u16string all;
  std::optional<float> height;
  for (const auto& object : page.GetObjects()) {
    if (!object->IsText()) continue;
    const float y = object->AsText()->GetPosition().y;
    if (height && *height != y) all += u'|';
    height = y;
    all += std::u16string_view(object->AsText()->GetUnicodeText());
  }
  return height ? all + u'|' : all;
}

}  // namespace test

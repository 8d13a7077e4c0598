#pragma once

#include <memory>
#include <string_view>

#include "pdf/core/objects/document.h"
#include "pdf/form/appearance/canvas.h"
#include "pdf/form/fonts/widget_font_map.h"

namespace pdf {

// Writes the words of a control that are no part of the form. Their fonts stay out of the form's document.
class CaptionText {
 public:
  float WidthOf(std::u16string_view text, float size);
  // `origin` is where the baseline begins.
  void Draw(Canvas& canvas, std::u16string_view text, CJXQ_PointF origin, float size,
            const DeviceColor& color);
  void DrawCentred(Canvas& canvas, std::u16string_view text, const CJXQ_FloatRect& rect, float size,
                   const DeviceColor& color);

 private:
  std::vector<TextRun> RunsOf(std::u16string_view text, float size, float& width);

  CJXQPDF_Document document_;
  CPWL_FontMap fonts_{document_};
};

}  // namespace pdf

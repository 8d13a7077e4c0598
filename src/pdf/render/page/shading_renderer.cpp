// Draws shadings, as objects and as patterns.

#include "pdf/core/objects/object.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/shading_object.h"
#include "pdf/render/page/render_buffer.h"
#include "pdf/render/page/render_status.h"
#include "pdf/render/shading/shading_painter.h"

namespace {

// Cost of one visible pixel in the run's budget: parts of 100 by 50 pixels spend 20000.
constexpr int kBufferWorkPerPixel = 4;

// Gives null for a bare shading, which has no background, and for an array with fewer numbers than
// the colour space has components, so that OpaqueColorOf does not read past its end.
const CJXQPDF_Array* BackgroundOf(const CJXQPDF_ShadingPattern& shading,
                                  const CJXQPDF_Dictionary& dictionary) {
  const CJXQPDF_Array* background =
      shading.is_bare_shading() ? nullptr : dictionary.GetArrayFor("Background");
  return background && std::ssize(*background) >= shading.color_space()->component_count() ? background
                                                                                           : nullptr;
}

}  // namespace

// A Pattern space has no components to convert, so it yields black. If the conversion fails, a
// default Rgb takes its place, and the result is opaque either way.
pdf::Argb pdf::OpaqueColorOf(const CJXQPDF_ColorSpace& space, const CJXQPDF_Array& components) {
  if (space.family() == ColorSpaceFamily::Pattern) return kOpaqueBlack;
  ComponentScratch values(space.component_count());
  for (size_t i = 0; i < values.size(); ++i) values[i] = components.GetNumberAt(i);
  return kOpaqueBlack | ToRgb8(space.ComponentsToRGB(values).value_or(Rgb{})).AsRgbWord();
}

void CJXQPDF_RenderStatus::ProcessShading(const CJXQPDF_ShadingObject& object, const CJXQ_Matrix& matrix) {
  if (!object.shading || !object.shading->Load()) return;
  DrawShading(*object.shading, object.matrix * matrix, GetClippedDeviceRect(object, matrix),
              GetPaint(object, pdf::PaintUse::Fill, matrix).opacity);
}

void CJXQPDF_RenderStatus::DrawShading(CJXQPDF_ShadingPattern& shading, const CJXQ_Matrix& shading_to_device,
                                       const CJXQ_IntRect& area, float opacity) {
  const CJXQPDF_Dictionary& dictionary = *shading.shading_object()->GetDict();
  CJXQ_IntRect rect = area;
  // BBox is given in shading space. Rounding its device rectangle outwards keeps pixels that the
  // box covers in part, and a turned box counts with its bounding rectangle.
  if (dictionary.GetArrayFor("BBox")) {
    rect.Intersect(shading_to_device.TransformRect(dictionary.GetRectFor("BBox")).GetOuterRect());
  }
  std::vector<CJXQ_IntRect> parts = pdf::VisibleParts(device_, rect);
  CJXQPDF_ScaledRenderBuffer buffer(run_);
  // The tests run from cheap to dear: nothing is spent when no part is visible, and no buffer is
  // set up once the budget refuses.
  if (parts.empty() || !run_.budget.Spend(pdf::PixelsIn(parts) * kBufferWorkPerPixel) || !buffer.Setup(rect))
    return;
  // From here on the parts count from the corner of the buffer: with rect.left at 100, a part that
  // began at 130 begins at 30.
  for (CJXQ_IntRect& part : parts) part.Offset(-rect.left, -rect.top);

  const uint8_t alpha = pdf::ChannelToByte(opacity);
  // The background goes in before the shading, so it remains wherever the shading paints nothing,
  // and it carries the same alpha.
  if (const CJXQPDF_Array* background = BackgroundOf(shading, dictionary)) {
    buffer.bitmap().Clear(pdf::WithAlpha(pdf::OpaqueColorOf(*shading.color_space(), *background), alpha));
  }
  pdf::PaintShading({buffer.bitmap(), shading_to_device * buffer.matrix(), alpha, parts, run_.budget},
                    shading);
  // Background and shading are recoloured together, which is why this waits until both are in the
  // buffer.
  ApplyColorScheme(buffer.bitmap());
  buffer.PutToDevice(device_, parts);
}

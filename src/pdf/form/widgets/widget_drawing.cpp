// Draws the widgets of a form, with their highlight.

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation.h"
#include "pdf/form/appearance/borders.h"
#include "pdf/form/appearance/marks.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

using pdf::AppearanceMode;
using pdf::FieldType;

// A check box that has no look for its state is still to be seen.
bool CPDFSDK_Widget::DrawWidgetAppearance(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                                          AppearanceMode mode, const CJXQPDF_RenderOptions* options) {
  constexpr pdf::Argb kGreyFrame = 0xFFAAAAAA;
  const bool is_drawn = DrawAppearance(device, matrix, mode, options);
  // The grey frame stands in only when nothing was drawn for a checkable field in normal mode and
  // its appearance is invalid. An unchecked box without an "Off" stream is valid, so it gets no
  // frame.
  if (is_drawn || !pdf::IsCheckable(GetFieldType()) || mode != AppearanceMode::Normal ||
      IsWidgetAppearanceValid())
    return is_drawn;
  const CJXQ_StrokeStyleData line;
  return device.DrawPath(BuildSquarePath(GetRect()), &matrix, &line, {}, kGreyFrame, {});
}

// Fills in a mark where the appearance stream exists but draws nothing.
void CPDFSDK_Widget::DrawCheckFallbackMark(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  constexpr int kLongestBlankStream = 96;  // bytes; more of them draw something
  constexpr float kNarrowestField = 5;
  constexpr pdf::Argb kBlack = 0xFF000000;
  const CJXQPDF_Page* const page = SDKAnnotGetPDFPage();
  const std::shared_ptr<CJXQPDF_Form> form = page ? AnnotGetAppearanceForm(*GetPDFAnnot(), *page) : nullptr;
  if (!form || !form->GetFormStream()) return;
  // The cheap test on the stream's length comes first and spares long streams the bounding box
  // below.
  if (form->GetFormStream()->GetDict()->GetIntegerFor("Length") > kLongestBlankStream) return;
  const CJXQ_FloatRect rect = GetRect();
  // A box that is not empty means the stream does draw something. In a field 5 units wide or less
  // no mark is drawn.
  if (!form->CalcBoundingBox().IsEmpty() || rect.Width() <= kNarrowestField) return;
  // Filled without a stroke and drawn in by 1 on each side: a field 12 wide gets a black square 10
  // wide.
  device.DrawPath(BuildSquarePath(FloatRectDeflatedCopy(rect, 1)), &matrix, nullptr, kBlack, {},
                  {.rule = pdf::FillRule::Winding});
}

void CPDFSDK_Widget::DrawButtonFrame(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  constexpr float kWidth = 0.75f;
  constexpr pdf::Argb kBlue = 0xFF3B7CEB;
  const CJXQ_FloatRect rect = GetRect();
  if (rect.IsEmpty()) return;
  CJXQ_StrokeStyleData line;
  line.line_width = kWidth;
  // A stroke lies half on each side of its path. Moving the path in by 0.375 puts the line's outer
  // edge on the widget's rectangle, so the frame does not spill over.
  device.DrawPath(BuildSquarePath(FloatRectDeflatedCopy(rect, kWidth / 2)), &matrix, &line, {}, kBlue, {});
}

void CPDFSDK_Widget::DrawHighlight(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  constexpr float kInset = 0.75f;
  const FieldType type = GetFieldType();
  // Push buttons hold no value to fill in, so they get no highlight even if the form has one for
  // their type.
  if (type == FieldType::Unknown || type == FieldType::PushButton || !form_.IsHighlighted(type)) return;
  const bool is_required = (GetFieldFlags() & pdf::field_flag::kRequired) != 0;
  // The colour fills the low 24 bits and the alpha is put above it: alpha 0x64 with colour
  // 0x0000FF gives 0x640000FF. The colour's top byte must be 0, or it would mix into the alpha.
  const uint32_t color = is_required ? form_.GetRequiredHighlightColor(type) : form_.GetHighlightColor(type);
  const CJXQ_FloatRect area = matrix.TransformRect(FloatRectDeflatedCopy(GetRect(), kInset));
  // The casts cut off fractions, so an edge at 10.9 falls on pixel 10.
  const CJXQ_IntRect pixels{static_cast<int>(area.left), static_cast<int>(area.bottom),
                            static_cast<int>(area.right), static_cast<int>(area.top)};
  // Text that is already there stays as dark as it is.
  device.FillRect(pixels, uint32_t{form_.GetHighlightAlpha()} << 24 | color, BlendType::Multiply);
}

/*
 * Picks the annotations of a list that may be shown, fits each one's appearance to its rectangle,
 * and either paints it at once or queues it as a layer for a later render. Both list functions
 * filter through AnnotListForEachShown, and all appearances get their form and matrix from
 * AnnotGetAppearanceFormAndMatrix. Direct painting goes through an AppearancePainter, layers
 * through AnnotDrawToRenderContext. In both list functions an annotation without a form falls back
 * to its border.
 */
#include "pdf/annot/annotation_display.h"

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_border.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/render/page/layer_canvas.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"

using pdf::AnnotDisplay;
using pdf::AppearanceMode;
using pdf::NoZoom;

namespace {

constexpr size_t kLargestInkAppearance = 100 << 20;

bool IsReplyNote(const CJXQPDF_Annot& annot) {
  return annot.GetDict().GetDictFor("IRT") && AnnotGetSubtype(annot) == "Text";
}

bool IsShown(const CJXQPDF_Annot& annot, const AnnotDisplay& display) {
  if (!pdf::IsVisibleByFlags(annot, display.printing) || IsReplyNote(annot)) return false;
  IJXQPDF_OCContext* layers = display.options ? display.options->OptionalContent : nullptr;
  if (layers && !layers->IsGroupVisible(annot.GetDict().GetDictFor("OC"))) return false;
  if (!display.clip) return true;
  // The test is made on whole device pixels: a box from 20 to 60 misses a clip that starts at 60
  // and meets one that starts at 59.
  const CJXQ_IntRect box = display.user_matrix.TransformRect(AnnotGetShownRect(annot)).GetOuterRect();
  return !box.Intersected(*display.clip).IsEmpty();
}

// Empty if nobody is to be told.
std::function<void()> ReportOf(CJXQPDF_Annot& annot, const AnnotDisplay& display) {
  if (!display.on_drawn) return {};
  // The context number, the callback and the matrix are copied now, so `display` may go before the
  // report is made. The annotation is only referred to and must outlive it.
  const int context = annot.GetOwnerList() ? annot.GetOwnerList()->GetDisplayContext() : 0;
  return [&annot, context, tell = display.on_drawn, matrix = display.user_matrix] {
    tell(context, annot, matrix);
  };
}

// Only while the appearance is the one that was made from the strokes: another program may have changed it.
void OfferInkMarkup(const CJXQPDF_Annot& annot, const CJXQPDF_Form& form, const CJXQ_RenderDevice& device) {
  pdf::InkMarkupRenderer* renderer = device.render_options() ? device.render_options()->InkMarkup : nullptr;
  const CJXQPDF_Dictionary* ink = annot.GetDict().GetDictFor("InkML");
  if (!renderer || !ink || !annot.GetDict().GetDictFor("MK")) return;
  const CJXQPDF_StreamReader content(form.GetFormStream());
  if (content.GetSize() == 0 || content.GetSize() > kLargestInkAppearance) return;
  if (AnnotInkMLDigest(content.GetText()) != ink->GetConstStringFor("Md5")) return;

  const CJXQPDF_StreamReader xml(ink->GetStreamFor("DefXML"));
  const CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  if (xml.GetSize() > 0 && !rect.IsEmpty()) renderer->Render(xml.GetText(), rect);
}

// Draws appearances straight onto a device, all on one budget.
class AppearancePainter {
 public:
  // `run_` is built from `context_`, so `context_` has to stay declared before it. `display` is
  // kept by reference and must outlive the painter.
  AppearancePainter(CJXQPDF_Page& page, CJXQ_RenderDevice& device, const AnnotDisplay& display)
      : page_(page),
        device_(device),
        display_(display),
        context_(page),
        run_(context_, device, display.user_matrix) {}

  void DrawForm(const CJXQPDF_Form& form, const CJXQ_Matrix& matrix) {
    pdf::DrawLayer(run_, device_, form, matrix, display_.options);
  }

  bool DrawAppearance(CJXQPDF_Annot& annot, AppearanceMode mode) {
    const auto [form, matrix] =
        AnnotGetAppearanceFormAndMatrix(page_, annot, mode, display_.user_matrix, NoZoom::Obey);
    if (!form) return false;
    OfferInkMarkup(annot, *form, device_);
    DrawForm(*form, matrix);
    // Without a callback ReportOf returns an empty function, and calling that would throw.
    if (display_.on_drawn) ReportOf(annot, display_)();
    return true;
  }

 private:
  CJXQPDF_Page& page_;
  CJXQ_RenderDevice& device_;
  const AnnotDisplay& display_;
  CJXQPDF_RenderContext context_;
  pdf::RenderRun run_;
};

}  // namespace

void AnnotListForEachShown(CJXQPDF_AnnotList& list, const AnnotDisplay& display,
                           const std::function<void(CJXQPDF_Annot&)>& draw) {
  // Held through all calls of `draw`, so a slow callback keeps other users of the list waiting.
  const std::scoped_lock lock(list.GetMutex());
  for (const bool widget_pass : {false, true}) {
    if (!(widget_pass ? display.widgets : display.ordinary)) continue;
    for (size_t i = 0; i < list.GetAnnots().size(); ++i) {  // a callback may change the list
      const pdf::AnnotPtr annot = list.GetAnnots()[i];
      if (AnnotIsWidget(*annot) == widget_pass && IsShown(*annot, display)) draw(*annot);
    }
  }
}

void AnnotListDisplay(CJXQPDF_AnnotList& list, CJXQPDF_RenderContext& context, const AnnotDisplay& display) {
  AnnotListForEachShown(list, display, [&](CJXQPDF_Annot& annot) {
    const CJXQ_ByteString subtype = AnnotGetSubtype(annot);
    // Forms cached earlier are dropped here, so the next line looks these two subtypes up afresh
    // for paper.
    if (display.printing && (subtype == "FreeText" || subtype == "Link")) AnnotClearAppearanceCache(annot);
    if (AnnotDrawToRenderContext(annot, list.GetPage(), context, AppearanceMode::Normal, display)) return;
    // Even an annotation that shows nothing is reported, in its turn among the layers.
    if (display.on_drawn) context.AddCallbackLayer(ReportOf(annot, display));
  });
}

void AnnotListDisplay(CJXQPDF_AnnotList& list, CJXQ_RenderDevice& device, const AnnotDisplay& display) {
  // One painter serves the whole list, or each annotation would start with a budget of its own.
  AppearancePainter painter(list.GetPage(), device, display);
  AnnotListForEachShown(list, display, [&](CJXQPDF_Annot& annot) {
    if (painter.DrawAppearance(annot, AppearanceMode::Normal)) return;
    AnnotDrawBorder(annot, device, display.user_matrix, display.options, display.printing);
  });
}

pdf::PlacedAppearance AnnotGetAppearanceFormAndMatrix(const CJXQPDF_Page& page, CJXQPDF_Annot& annot,
                                                      AppearanceMode mode, const CJXQ_Matrix& user_matrix,
                                                      NoZoom no_zoom) {
  std::shared_ptr<CJXQPDF_Form> form = AnnotGetAppearanceForm(annot, page, mode);
  if (!form) return {};
  const CJXQPDF_Dictionary& dictionary = *form->GetDict();
  // The form's own Matrix turns BBox into an upright box, which is then fitted to the annotation's
  // rectangle. With BBox [5 5 15 15] and Matrix [0 2 -2 0 9 9] the box spans -21 to -1 across and
  // 19 to 39 up. For a rectangle from 20 to 60, `to_page` then scales by 2 and shifts by 62 and
  // -18.
  const CJXQ_FloatRect box = dictionary.GetMatrixFor("Matrix").TransformRect(dictionary.GetRectFor("BBox"));
  const CJXQ_FloatRect rect = AnnotGetShownRect(annot);
  CJXQ_Matrix to_page;
  to_page.MatchRect(rect, box);
  if (no_zoom == NoZoom::Ignore || !(AnnotGetFlags(annot) & pdf::kAnnotNoZoom)) {
    return {std::move(form), to_page * user_matrix};
  }
  // Upright and one pixel to the unit, hanging from where the top left corner of the rectangle is.
  const CJXQ_PointF corner = user_matrix.Transform({rect.left, rect.top});
  // With the rectangle from 20 to 60 and its corner at (40, 80) on the device, the shifts are 20
  // and 140. So (20, 60) lands on (40, 80) and (60, 20) on (80, 120), which is 40 pixels wide at
  // any zoom.
  return {std::move(form), to_page * CJXQ_Matrix{1, 0, 0, -1, corner.x - rect.left, corner.y + rect.top}};
}

bool AnnotRenderAppearance(CJXQPDF_Annot& annot, CJXQPDF_Page& page, CJXQ_RenderDevice& device,
                           AppearanceMode mode, const AnnotDisplay& display) {
  return AppearancePainter(page, device, display).DrawAppearance(annot, mode);
}

bool AnnotRenderShapesOnly(CJXQPDF_Annot& annot, CJXQPDF_Page& page, CJXQ_RenderDevice& device,
                           AppearanceMode mode, const AnnotDisplay& display) {
  const auto [form, matrix] =
      AnnotGetAppearanceFormAndMatrix(page, annot, mode, display.user_matrix, NoZoom::Ignore);
  if (!form) return false;
  const std::unique_ptr<CJXQPDF_Form> shapes = form->Clone();  // others read the text of the cached form
  // Backwards, since a removal shifts the objects behind it.
  for (size_t i = shapes->CountObjects(); i-- > 0;) {
    const CJXQPDF_PageObject& object = *shapes->GetObjectAtIndex(i);
    if (!object.IsPath() && !object.IsForm()) shapes->RemoveObject(i);
  }
  // This goes round DrawAppearance, so neither the ink renderer nor `on_drawn` is called.
  AppearancePainter(page, device, display).DrawForm(*shapes, matrix);
  return true;
}

bool AnnotDrawToRenderContext(CJXQPDF_Annot& annot, const CJXQPDF_Page& page, CJXQPDF_RenderContext& context,
                              AppearanceMode mode, const AnnotDisplay& display) {
  // On paper the flag is ignored, and the appearance grows with the page.
  pdf::PlacedAppearance placed = AnnotGetAppearanceFormAndMatrix(
      page, annot, mode, display.user_matrix, display.printing ? NoZoom::Ignore : NoZoom::Obey);
  if (!placed.form)
    placed = {AnnotGetBorderForm(annot, display.printing, display.options), display.user_matrix};
  if (!placed.form) return false;
  // The layer holds on to its form: the cache may be cleared before the context renders.
  const auto on_drawn = [form = placed.form, report = ReportOf(annot, display)] {
    if (report) report();
  };
  // Passed even where there is no report, because `on_drawn` is what keeps the form alive.
  context.AddLayer(*placed.form, placed.matrix, on_drawn, &annot.GetMutex());
  return true;
}

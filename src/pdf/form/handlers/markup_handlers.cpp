#include "pdf/form/handlers/markup_handlers.h"

#include <algorithm>

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_border.h"
#include "pdf/annot/appearance_queries.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/actions/action_handler.h"
#include "pdf/form/handlers/markup_shapes.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

namespace {

void DrawShape(const CPDFSDK_Annot& annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  const CJXQ_FloatRect visible =
      matrix.InverseOrIdentity().TransformRect(CJXQ_FloatRect::FromIntRect(device.GetClipBox()));
  const std::optional<pdf::MarkupShape> shape = pdf::MarkupShapeOf(*annot.GetAnnotDict(), visible);
  if (!shape) return;
  const bool is_filled = shape->fill != 0;
  device.DrawPath(shape->path, &matrix, shape->line ? &*shape->line : nullptr, shape->fill, shape->stroke,
                  {.rule = is_filled ? pdf::FillRule::Winding : pdf::FillRule::None});
}

// Over whatever the movie's appearance draws.
void DrawPoster(CPDFSDK_Annot& annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                const CJXQPDF_RenderOptions* options) {
  CJXQPDF_Page* const page = annot.SDKAnnotGetPDFPage();
  if (!page) return;
  const CJXQ_FloatRect rect = annot.GetRect();
  const CJXQ_Matrix placement = CJXQ_Matrix{1, 0, 0, 1, rect.left, rect.bottom} * matrix;
  CJXQPDF_Form form(page->GetDocument(), nullptr);
  const CJXQ_FloatRect own_box{0, rect.Width(), 0, rect.Height()};
  if (!AnnotInsertMoviePoster(*annot.GetPDFAnnot(), form, own_box, matrix, placement)) return;
  CJXQPDF_RenderContext context(*page);
  context.AppendLayerAndRender(device, form, placement, options);
}

}  // namespace

std::unique_ptr<CPDFSDK_Annot> CPDFSDK_AnnotBaseHandler::NewAnnot(const pdf::AnnotPtr& annot,
                                                                  CPDFSDK_ViewPage& view) {
  if (type_ == "FreeText") return std::make_unique<CPDFSDK_FreeText>(annot, view);
  return std::make_unique<CPDFSDK_Annot>(annot, view);
}

void CPDFSDK_AnnotBaseHandler::OnDraw(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
                                      const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) {
  if (!annot || !annot->GetPDFAnnot()) return;
  const bool is_drawn = annot->DrawAppearance(device, matrix, pdf::AppearanceMode::Normal, options);
  if (type_ == "Movie") {
    DrawPoster(*annot, device, matrix, options);
  } else if (!is_drawn) {
    DrawShape(*annot, device, matrix);
  }
}

// ---- Links ----

CJXQ_FloatRect CPDFSDK_LinkAnnotHandler::GetViewBBox(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot) {
  return annot.GetRect();
}

bool CPDFSDK_LinkAnnotHandler::HitTest(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot, CJXQ_PointF point) {
  return annot.GetRect().ContainsPoint(point.x, point.y);
}

// A link shows its border, and never an appearance.
void CPDFSDK_LinkAnnotHandler::OnDraw(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
                                      const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) {
  if (!annot || !annot->GetPDFAnnot()) return;
  if (!pdf::IsVisibleByFlags(*annot->GetPDFAnnot(), options && options->Has(pdf::render_flag::kPrinting)))
    return;
  IJXQPDF_OCContext* const layers = options ? options->OptionalContent : nullptr;
  if (layers && !layers->IsGroupVisible(annot->GetAnnotDict()->GetDictFor("OC"))) return;
  const CJXQ_IntRect box = matrix.TransformRect(annot->GetRect()).GetOuterRect();
  if (!box.Intersected(device.GetClipBox()).IsEmpty()) annot->DrawBorder(device, matrix, options);
}

bool CPDFSDK_LinkAnnotHandler::OnPointer(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot,
                                         const pdf::PointerEvent& event) {
  if (!annot || event.kind != pdf::PointerKind::LeftDown) return false;
  // The link may send or read the field that is being typed in.
  environment_.EnvGetSDKDocument().KillFocusAnnot(event.keys);
  if (annot->IsGone()) return true;
  CPDFSDK_ActionHandler& actions = environment_.EnvGetActionHandler();
  if (const CJXQPDF_Dictionary* const action = annot->GetAction()) return actions.DoActionLink(action);
  const CJXQPDF_Object* const destination = annot->GetAnnotDict()->GetDirectObjectFor("Dest");
  return actions.GoTo(pdf::ResolveDestination(environment_.EnvGetPDFDocument(), destination));
}

// ---- Redactions ----

CJXQ_FloatRect CPDFSDK_RedactAnnotHandler::GetViewBBox(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot) {
  return annot.GetRect();
}

bool CPDFSDK_RedactAnnotHandler::HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) {
  const auto is_hit = [point](const CJXQ_FloatRect& box) { return box.ContainsPoint(point.x, point.y); };
  const CJXQPDF_Array* const quads = annot.GetAnnotDict()->GetArrayFor("QuadPoints");
  if (!quads || quads->empty()) return is_hit(GetViewBBox(view, annot));
  return std::ranges::any_of(pdf::QuadBoxesOf(*quads), is_hit);
}

void CPDFSDK_RedactAnnotHandler::OnDraw(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
                                        const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) {
  if (!annot) return;
  const bool is_hovered = std::ranges::count(hovered_, annot) > 0;
  const auto mode = is_hovered ? pdf::AppearanceMode::Rollover : pdf::AppearanceMode::Normal;
  if (!annot->DrawAppearance(device, matrix, mode, options)) DrawShape(*annot, device, matrix);
}

bool CPDFSDK_RedactAnnotHandler::OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot,
                                           const pdf::PointerEvent& event) {
  if (event.kind == pdf::PointerKind::Enter) {
    for (const CPDFSDK_Annot* const left : std::exchange(hovered_, {annot}))
      left->GetPageView().RepaintPageObject(*left);
  } else if (event.kind == pdf::PointerKind::Leave) {
    std::erase(hovered_, annot);
  } else {
    return false;
  }
  view.RepaintPageObject(*annot);
  return true;
}

// ---- The others ----

namespace pdf {

std::vector<std::unique_ptr<IPDFSDK_AnnotHandler>> MakePlainHandlers() {
  constexpr std::string_view kKinds[][2] = {
      {"Highlight", "HighlightHandler"}, {"Underline", "UnderlineHandler"},
      {"Squiggly", "SquigglyHandler"},   {"StrikeOut", "StrikeOutHandler"},
      {"Square", "SquareHandler"},       {"Circle", "CircleHandler"},
      {"Polygon", "PolygonHandler"},     {"PolyLine", "PolyLineHandler"},
      {"Line", "LineHandler"},           {"Ink", "InkHandler"},
      {"Text", "TextHandler"},           {"Screen", "ScreenHandler"},
      {"Movie", "MovieHandler"},         {"Stamp", "StampHandler"},
      {"FreeText", "FreeTextHandler"},   {"UnRegisterAnnot", "UnRegisterAnnotHandler"},
  };
  std::vector<std::unique_ptr<IPDFSDK_AnnotHandler>> handlers;
  for (const auto& [type, name] : kKinds)
    handlers.push_back(std::make_unique<CPDFSDK_AnnotBaseHandler>(type, name));
  return handlers;
}

}  // namespace pdf

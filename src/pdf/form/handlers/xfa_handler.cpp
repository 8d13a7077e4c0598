#include "pdf/form/handlers/xfa_handler.h"

#include <utility>

#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_engine.h"

using pdf::EventFlags;
using pdf::XfaKeyFlags;
using pdf::XfaWidgetHandler;

namespace {

class XfaSdkWidget final : public CPDFSDK_Annot {
 public:
  XfaSdkWidget(IXFA_Widget& widget, CPDFSDK_ViewPage& view) : CPDFSDK_Annot(nullptr, view), widget_(widget) {}

  bool IsXFAField() const override { return true; }
  IXFA_Widget* GetXFAWidgetNode() const override { return &widget_; }
  CJXQ_ByteString GetSubType() const override { return {}; }
  CJXQ_FloatRect GetRect() const override {
    XfaWidgetHandler* const handler = GetPageView().GetEnvironment().GetXfaWidgetHandler();
    return handler ? handler->GetBox(widget_) : CJXQ_FloatRect();
  }

 private:
  IXFA_Widget& widget_;
};

}  // namespace

namespace pdf {

unsigned XfaKeyFlags(EventFlags flags) {
  constexpr std::pair<unsigned, unsigned> kBits[] = {{0x1, 0x4},  {0x2, 0x2},   {0x4, 0x1},
                                                     {0x40, 0x8}, {0x80, 0x20}, {0x100, 0x10}};
  unsigned keys = 0;
  for (const auto& [ours, theirs] : kBits) keys |= flags & ours ? theirs : 0;
  return keys;
}

}  // namespace pdf

template <class Use>
bool CPDFSDK_XFAAnnotHandler::WithWidget(const CPDFSDK_Annot* annot, Use use) const {
  XfaWidgetHandler* const handler = environment_.GetXfaWidgetHandler();
  IXFA_Widget* const widget = annot ? annot->GetXFAWidgetNode() : nullptr;
  return handler && widget && use(*handler, *widget);
}

bool CPDFSDK_XFAAnnotHandler::CanAnswer(CPDFSDK_Annot& annot) { return annot.GetXFAWidgetNode() != nullptr; }

std::unique_ptr<CPDFSDK_Annot> CPDFSDK_XFAAnnotHandler::NewXFAAnnot(IXFA_Widget& widget,
                                                                    CPDFSDK_ViewPage& view) {
  return std::make_unique<XfaSdkWidget>(widget, view);
}

CJXQ_FloatRect CPDFSDK_XFAAnnotHandler::GetViewBBox(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot) {
  CJXQ_FloatRect box = annot.GetRect();
  box.Inflate(1, 1);
  return box;
}

bool CPDFSDK_XFAAnnotHandler::HitTest(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot, CJXQ_PointF point) {
  return WithWidget(
      &annot, [&](XfaWidgetHandler& handler, IXFA_Widget& widget) { return handler.HitTest(widget, point); });
}

void CPDFSDK_XFAAnnotHandler::OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
                                     const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions*) {
  WithWidget(annot, [&](XfaWidgetHandler& handler, IXFA_Widget& widget) {
    handler.Draw(widget, device, matrix, /*highlighted=*/view.GetSDKDocument().GetFocusAnnot() != annot);
    return true;
  });
}

bool CPDFSDK_XFAAnnotHandler::OnPointer(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot,
                                        const pdf::PointerEvent& event) {
  return WithWidget(annot, [&](XfaWidgetHandler& handler, IXFA_Widget& widget) {
    return handler.OnPointer(widget, {event.kind, event.point, XfaKeyFlags(event.keys), event.wheel});
  });
}

bool CPDFSDK_XFAAnnotHandler::OnChar(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, char32_t character,
                                     EventFlags flags) {
  return WithWidget(annot, [=](XfaWidgetHandler& handler, IXFA_Widget& widget) {
    return handler.OnChar(widget, character, XfaKeyFlags(flags));
  });
}

bool CPDFSDK_XFAAnnotHandler::OnKeyDown(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, int key, EventFlags flags) {
  return WithWidget(annot, [=](XfaWidgetHandler& handler, IXFA_Widget& widget) {
    return handler.OnKey(widget, key, XfaKeyFlags(flags), /*down=*/true);
  });
}

bool CPDFSDK_XFAAnnotHandler::OnKeyUp(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, int key, EventFlags flags) {
  return WithWidget(annot, [=](XfaWidgetHandler& handler, IXFA_Widget& widget) {
    return handler.OnKey(widget, key, XfaKeyFlags(flags), /*down=*/false);
  });
}

bool CPDFSDK_XFAAnnotHandler::OnKillFocus(CPDFSDK_Annot& annot, EventFlags) {
  WithWidget(&annot, [](XfaWidgetHandler& handler, IXFA_Widget&) { return handler.SetFocus(nullptr); });
  return true;
}

bool CPDFSDK_XFAAnnotHandler::OnXFAFocusChange(CPDFSDK_Annot*, CPDFSDK_Annot* new_annot) {
  XfaWidgetHandler* const handler = environment_.GetXfaWidgetHandler();
  IXFA_Widget* const widget = new_annot ? new_annot->GetXFAWidgetNode() : nullptr;
  if (!handler || !widget) return true;
  const bool has_moved = handler->SetFocus(widget);
  return handler->GetFocus() == widget || has_moved;
}

bool CPDFSDK_XFAAnnotHandler::IsEditing(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot) {
  return WithWidget(annot, [](XfaWidgetHandler& handler, IXFA_Widget& widget) {
    return !handler.IsSignature(widget) && handler.IsEditing(widget);
  });
}

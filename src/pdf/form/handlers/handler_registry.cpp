#include "pdf/form/handlers/handler_registry.h"

#include <algorithm>

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/handlers/markup_handlers.h"
#include "pdf/form/handlers/tab_order.h"
#include "pdf/form/handlers/widget_handler.h"
#include "pdf/form/handlers/xfa_handler.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// Of text that can be typed over.
bool HoldsOneLine(CPDFSDK_Annot& annot) {
  const CPDFSDK_Widget* const widget = annot.AsWidget();
  if (!widget) return false;
  const int flags = widget->GetFieldFlags();
  return widget->GetFieldType() == pdf::FieldType::Text ? (flags & pdf::field_flag::kMultiLine) == 0
                                                        : widget->GetFieldType() == pdf::FieldType::ComboBox;
}

}  // namespace

CPDFSDK_AnnotHandlerMgr::CPDFSDK_AnnotHandlerMgr(CPDFDoc_Environment& environment) {
  RegisterHandler(
      std::make_unique<CPDFSDK_BFAnnotHandler>(environment, &environment.FormFillGetOrCreateFormFiller()));
  RegisterHandler(std::make_unique<CPDFSDK_LinkAnnotHandler>(environment));
  for (auto& handler : pdf::MakePlainHandlers()) RegisterHandler(std::move(handler));
  RegisterHandler(std::make_unique<CPDFSDK_SignatureAnnotHandler>(environment));
  RegisterHandler(std::make_unique<CPDFSDK_RedactAnnotHandler>());
  if (environment.EnvGetSDKDocument().GetXFADocument())
    RegisterHandler(std::make_unique<CPDFSDK_XFAAnnotHandler>(environment));
}

CPDFSDK_AnnotHandlerMgr::~CPDFSDK_AnnotHandlerMgr() = default;

void CPDFSDK_AnnotHandlerMgr::RegisterHandler(std::unique_ptr<IPDFSDK_AnnotHandler> handler) {
  handlers_.push_back(std::move(handler));
}

IPDFSDK_AnnotHandler* CPDFSDK_AnnotHandlerMgr::GetHandlerByType(std::string_view type) const {
  const auto find = [this](std::string_view wanted) -> IPDFSDK_AnnotHandler* {
    for (auto handler = handlers_.rbegin(); handler != handlers_.rend(); ++handler) {
      if ((*handler)->GetType() == wanted) return handler->get();
    }
    return nullptr;
  };
  IPDFSDK_AnnotHandler* const handler = find(type);
  return handler || type == "XFAWidget" ? handler : find("UnRegisterAnnot");
}

IPDFSDK_AnnotHandler* CPDFSDK_AnnotHandlerMgr::GetHandlerByAnnot(const CPDFSDK_Annot* annot) const {
  if (!annot) return nullptr;
  if (annot->GetPDFAnnot()) return GetHandlerByType(annot->GetAnnotDict()->GetConstStringFor("Subtype"));
  return annot->GetXFAWidgetNode() ? GetHandlerByType("XFAWidget") : nullptr;
}

// ---- Life ----

std::unique_ptr<CPDFSDK_Annot> CPDFSDK_AnnotHandlerMgr::NewXFAAnnot(IXFA_Widget& widget,
                                                                    CPDFSDK_ViewPage& view) {
  IPDFSDK_AnnotHandler* const handler = GetHandlerByType("XFAWidget");
  return handler ? handler->NewXFAAnnot(widget, view) : nullptr;
}

std::unique_ptr<CPDFSDK_Annot> CPDFSDK_AnnotHandlerMgr::NewAnnot(const pdf::AnnotPtr& annot,
                                                                 CPDFSDK_ViewPage& view) {
  return GetHandlerByType(annot->GetDict().GetConstStringFor("Subtype"))->NewAnnot(annot, view);
}

void CPDFSDK_AnnotHandlerMgr::OnCreate(CPDFSDK_Annot& annot) {
  if (CJXQPDF_Dictionary* const dictionary = annot.GetAnnotDict()) {
    dictionary->SetStringFor("M", DateRecordToPDFString(GetLocalDateRecord()));
    dictionary->MarkChanged();
  }
  Forward(&IPDFSDK_AnnotHandler::OnCreate, annot);
}

void CPDFSDK_AnnotHandlerMgr::OnLoad(CPDFSDK_Annot& annot) { Forward(&IPDFSDK_AnnotHandler::OnLoad, annot); }

void CPDFSDK_AnnotHandlerMgr::ReleaseAnnot(std::unique_ptr<CPDFSDK_Annot> annot) {
  if (!annot) return;
  Forward(&IPDFSDK_AnnotHandler::OnRelease, *annot);
  pdf::EventScope::Release(std::move(annot));
}

// ---- Events ----

CJXQ_FloatRect CPDFSDK_AnnotHandlerMgr::GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) {
  IPDFSDK_AnnotHandler* const handler = GetHandlerByAnnot(&annot);
  return handler ? handler->GetViewBBox(view, annot) : annot.GetRect();
}

bool CPDFSDK_AnnotHandlerMgr::HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) {
  IPDFSDK_AnnotHandler* const handler = GetHandlerByAnnot(&annot);
  return handler && handler->CanAnswer(annot) && handler->HitTest(view, annot, point);
}

bool CPDFSDK_AnnotHandlerMgr::OnSetFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags) {
  return Forward(&IPDFSDK_AnnotHandler::OnSetFocus, annot, flags);
}

bool CPDFSDK_AnnotHandlerMgr::OnKillFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags) {
  return Forward(&IPDFSDK_AnnotHandler::OnKillFocus, annot, flags);
}

bool CPDFSDK_AnnotHandlerMgr::OnXFAFocusChange(CPDFSDK_Annot* new_annot, CPDFSDK_Annot* old_annot) {
  const auto is_xfa = [](const CPDFSDK_Annot* annot) { return annot && annot->GetXFAWidgetNode(); };
  IPDFSDK_AnnotHandler* const handler = GetHandlerByType("XFAWidget");
  if (!handler || (!is_xfa(new_annot) && !is_xfa(old_annot))) return true;
  return handler->OnXFAFocusChange(old_annot, new_annot);
}

bool CPDFSDK_AnnotHandlerMgr::OnKeyDown(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, int key,
                                        pdf::EventFlags flags) {
  constexpr int kTab = 9;
  CPDFSDK_Annot* const focus = view.GetFocusAnnotIfOnPage();
  if (key == kTab && focus && (flags & (pdf::kAltKey | pdf::kCtrlKey)) == 0) {
    CPDFSDK_Annot* const next = GetNextTabAnnot(*focus, /*forward=*/(flags & pdf::kShiftKey) == 0);
    if (next && next != focus) {
      // First, so that the caret counts where the window has no room for all of the field.
      view.GetEnvironment().GetHost().HostShowRect(view.PageViewGetPageIndex(), next->GetRect());
      const CJXQ_WideString text_before = next->AsWidget() ? next->AsWidget()->GetTextToEdit() : u"";
      view.GetSDKDocument().FormFillEnvSetFocusAnnot(next);
      CPDFSDK_Annot* const reached = view.IsGone() ? nullptr : view.GetFocusAnnotIfOnPage();
      if (reached && reached == next && reached->AsWidget()) {
        // What is typed goes on behind a text that a script has written just now.
        const CJXQ_WideString text = reached->AsWidget()->GetTextToEdit();
        const int end = static_cast<int>(text.size());
        if (text != text_before) {
          GetHandlerByAnnot(reached)->SetSelection(*reached, end, end);
        } else if (HoldsOneLine(*reached)) {
          GetHandlerByAnnot(reached)->SetSelection(*reached, 0, -1);
        }
      }
      return true;
    }
  }
  return Forward(&IPDFSDK_AnnotHandler::OnKeyDown, view, annot, key, flags);
}

CPDFSDK_Annot* CPDFSDK_AnnotHandlerMgr::GetNextTabAnnot(CPDFSDK_Annot& annot, bool forward) {
  const CPDFSDK_ViewPage& view = annot.GetPageView();
  if (annot.IsXFAField()) {
    pdf::XfaWidgetHandler* const widgets = view.GetEnvironment().GetXfaWidgetHandler();
    if (!widgets) return nullptr;
    return view.FindXFAWidgetAnnot(widgets->GetNextInTabOrder(*annot.GetXFAWidgetNode(), forward));
  }
  const CBA_AnnotIterator order(view, "Widget FreeText");
  return forward ? order.GetNextAnnot(&annot) : order.GetPrevAnnot(&annot);
}

void CPDFSDK_AnnotHandlerMgr::EndPageEditing(CPDFSDK_ViewPage& view, bool flag) {
  GetHandlerByType("FreeText")->EndPageEditing(view, flag);
  GetHandlerByType("Widget")->EndPageEditing(view, true);
}

// From the mouse and the keyboard to the annotation that is meant.

#include "pdf/form/handlers/annotation_iterator.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Handler = IPDFSDK_AnnotHandler;

namespace {

// Holds for one event: the lock, and all that a script removes in between.
struct InputEvent {
  explicit InputEvent(const CPDFSDK_ViewPage& view)
      : lock(view.GetEnvironment().GetMutex()), handlers(view.GetEnvironment().GetAnnotHandlerMgr()) {}
  const std::scoped_lock<std::recursive_mutex> lock;
  const pdf::EventScope scope;
  CPDFSDK_AnnotHandlerMgr& handlers;
};

}  // namespace

// While a tool for notes is chosen, the mouse belongs to them, wherever it is.
bool CPDFSDK_ViewPage::IsNoteTool() const {
  constexpr int kFirstNoteTool = 1, kLastNoteTool = 3;
  return document_.GetEditMode() == pdf::EditMode::Boxes && document_.GetEditTool() >= kFirstNoteTool &&
         document_.GetEditTool() <= kLastNoteTool;
}

// In the mode for notes, a click or key on the bare page may paste one.
template <class Operation, class... Arguments>
bool CPDFSDK_ViewPage::PassToNotes(Operation operation, Arguments... arguments) {
  return document_.GetEditMode() == pdf::EditMode::Boxes &&
         GetEnvironment().GetAnnotHandlerMgr().Forward(operation, *this, nullptr, arguments...);
}

CPDFSDK_Annot* CPDFSDK_ViewPage::GetAnnotAtPoint(CJXQ_PointF point) const {
  CPDFSDK_AnnotHandlerMgr& handlers = GetEnvironment().GetAnnotHandlerMgr();
  CPDFSDK_ViewPage& self = const_cast<CPDFSDK_ViewPage&>(*this);
  const CPDFSDK_AnnotIterator topmost_first(*this);
  for (CPDFSDK_Annot* const annot : topmost_first.GetAnnots()) {
    if (handlers.HitTest(self, *annot, point)) return annot;
  }
  return nullptr;
}

CPDFSDK_Annot* CPDFSDK_ViewPage::FindInputTarget(CJXQ_PointF point) const {
  return captured_ ? captured_ : GetAnnotAtPoint(point);
}

void CPDFSDK_ViewPage::Hover(CPDFSDK_Annot* annot, pdf::EventFlags flags) {
  if (annot == hovered_) return;
  CPDFSDK_AnnotHandlerMgr& handlers = GetEnvironment().GetAnnotHandlerMgr();
  if (CPDFSDK_Annot* const left = std::exchange(hovered_, nullptr))
    handlers.Forward(&Handler::OnMouseExit, *this, *left, flags);
  if (!annot || annot->IsGone() || IsGone()) return;
  hovered_ = annot;
  handlers.Forward(&Handler::OnMouseEnter, *this, *annot, flags);
}

bool CPDFSDK_ViewPage::OnMouseMove(CJXQ_PointF point, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnMouseMove(*this, flags, point);
  if (IsNoteTool()) return event.handlers.Forward(&Handler::OnMouseMove, *this, nullptr, flags, point);
  CPDFSDK_Annot* const target = FindInputTarget(point);
  Hover(target, flags);
  if (!target || target->IsGone() || IsGone()) return target != nullptr;
  return event.handlers.Forward(&Handler::OnMouseMove, *this, target, flags, point);
}

bool CPDFSDK_ViewPage::OnMouseWheel(CJXQ_PointF point, int delta, pdf::EventFlags flags) {
  const InputEvent event(*this);
  CPDFSDK_Annot* const target = GetAnnotAtPoint(point);
  return target && event.handlers.Forward(&Handler::OnMouseWheel, *this, target, flags, delta, point);
}

// A click beside a field commits what is being typed there.
bool CPDFSDK_ViewPage::OnLButtonDown(CJXQ_PointF point, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnLButtonDown(*this, flags, point);
  if (IsNoteTool()) return event.handlers.Forward(&Handler::OnLButtonDown, *this, nullptr, flags, point);
  CPDFSDK_Annot* const target = GetAnnotAtPoint(point);
  if (!target) {
    document_.KillFocusAnnot(flags);
    return PassToNotes(&Handler::OnLButtonDown, flags, point);
  }
  Hover(target, flags);
  if (target->IsGone() || IsGone()) return true;
  captured_ = target;
  return event.handlers.Forward(&Handler::OnLButtonDown, *this, target, flags, point);
}

bool CPDFSDK_ViewPage::OnLButtonUp(CJXQ_PointF point, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnLButtonUp(*this, flags, point);
  if (IsNoteTool()) return event.handlers.Forward(&Handler::OnLButtonUp, *this, nullptr, flags, point);
  CPDFSDK_Annot* const target = FindInputTarget(point);
  captured_ = nullptr;
  if (!target) return PassToNotes(&Handler::OnLButtonUp, flags, point);
  return event.handlers.Forward(&Handler::OnLButtonUp, *this, target, flags, point);
}

bool CPDFSDK_ViewPage::OnLButtonDblClk(CJXQ_PointF point, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnLButtonDblClk(*this, flags, point);
  CPDFSDK_Annot* const target = GetAnnotAtPoint(point);
  return target && event.handlers.Forward(&Handler::OnLButtonDblClk, *this, target, flags, point);
}

bool CPDFSDK_ViewPage::OnRButtonDown(CJXQ_PointF point, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnRButtonDown(*this, flags, point);
  CPDFSDK_Annot* const target = GetAnnotAtPoint(point);
  if (!target) return PassToNotes(&Handler::OnRButtonDown, flags, point);
  return event.handlers.Forward(&Handler::OnRButtonDown, *this, target, flags, point);
}

bool CPDFSDK_ViewPage::OnRButtonUp(CJXQ_PointF point, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnRButtonUp(*this, flags, point);
  CPDFSDK_Annot* const target = GetAnnotAtPoint(point);
  if (!target) return PassToNotes(&Handler::OnRButtonUp, flags, point);
  return event.handlers.Forward(&Handler::OnRButtonUp, *this, target, flags, point);
}

bool CPDFSDK_ViewPage::OnKeyDown(int key, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnKeyDown(*this, key, flags);
  CPDFSDK_Annot* const target = GetFocusAnnotIfOnPage();
  if (!target) return PassToNotes(&Handler::OnKeyDown, key, flags);
  return event.handlers.OnKeyDown(*this, target, key, flags);
}

bool CPDFSDK_ViewPage::OnChar(char32_t character, pdf::EventFlags flags) {
  const InputEvent event(*this);
  if (pdf::PageEditor* const editor = document_.GetPageEditorInUse())
    return editor->OnChar(*this, character, flags);
  CPDFSDK_Annot* const target = GetFocusAnnotIfOnPage();
  return target && event.handlers.Forward(&Handler::OnChar, *this, target, character, flags);
}

// From the mouse and the keyboard to the annotation that is meant.

#include "pdf/form/handlers/annotation_iterator.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Handler = IPDFSDK_AnnotHandler;
using pdf::PointerKind;

namespace {

// Holds for one event: the lock, and all that a script removes in between. That may be the document with its
// lock, so it goes last.
struct InputEvent {
  explicit InputEvent(const CPDFSDK_ViewPage& view)
      : lock(view.GetEnvironment().GetMutex()), handlers(view.GetEnvironment().GetAnnotHandlerMgr()) {}
  const pdf::EventScope scope;
  const std::scoped_lock<std::recursive_mutex> lock;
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
  const auto tell = [&](CPDFSDK_Annot& whom, PointerKind kind) {
    handlers.Forward(&Handler::OnPointer, *this, &whom, pdf::PointerEvent{.kind = kind, .keys = flags});
  };
  if (CPDFSDK_Annot* const left = std::exchange(hovered_, nullptr)) tell(*left, PointerKind::Leave);
  if (!annot || annot->IsGone() || IsGone()) return;
  hovered_ = annot;
  tell(*annot, PointerKind::Enter);
}

bool CPDFSDK_ViewPage::OnPointer(const pdf::PointerEvent& event) {
  using enum pdf::PointerKind;
  const InputEvent input(*this);
  const auto is = [&](auto... kinds) { return ((event.kind == kinds) || ...); };
  pdf::PageEditor* const editor = is(Wheel) ? nullptr : document_.GetPageEditorInUse();
  if (editor) return editor->OnPointer(*this, event);
  if (is(Move, LeftDown, LeftUp) && IsNoteTool())
    return input.handlers.Forward(&Handler::OnPointer, *this, nullptr, event);

  CPDFSDK_Annot* const target =
      is(Move, LeftUp) ? FindInputTarget(event.point) : GetAnnotAtPoint(event.point);
  if (is(LeftUp)) captured_ = nullptr;
  if (is(Move) || (is(LeftDown) && target)) {
    Hover(target, event.keys);
    if (target && (target->IsGone() || IsGone())) return true;
  }
  if (is(LeftDown) && target) captured_ = target;
  if (target) return input.handlers.Forward(&Handler::OnPointer, *this, target, event);
  // A click beside a field commits what is being typed there.
  if (is(LeftDown)) document_.KillFocusAnnot(event.keys);
  return is(LeftDown, LeftUp, RightDown, RightUp) && PassToNotes(&Handler::OnPointer, event);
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

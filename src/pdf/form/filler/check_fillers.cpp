/*
 * Connects check boxes, radio buttons and push buttons to their widgets. A click or a key press on
 * a checkable button ends in Press, which sets the control and commits; StoreData then copies the
 * control's state into the widget. A control starts with the widget's state, so a difference
 * between the two means an unsaved change. An arrow key in a radio group moves the focus to a
 * neighbour and sends Enter to that neighbour's filler, so the choice takes the same path.
 */
#include "pdf/form/filler/check_fillers.h"

#include "pdf/core/objects/object.h"
#include "pdf/form/controls/buttons.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using pdf::EventFlags;

namespace {

bool IsPressKey(char32_t key) { return key == pdf::key::kEnter || key == pdf::key::kSpace; }

template <class Control>
std::unique_ptr<CPWL_Wnd> MakeCheckable(const CPWL_CreateParams& params, bool checked) {
  // Starting from the widget's state matters: HasUnsavedChange compares the two and would
  // otherwise report a change nobody made.
  auto control = std::make_unique<Control>();
  control->Create(params);
  control->SetCheck(checked);
  return control;
}

}  // namespace

bool pdf::CheckableFiller::Press(CPDFSDK_ViewPage& view, EventFlags flags) {
  // The cast relies on MakeWindow of the derived classes, which makes checkable controls only.
  auto* const control = static_cast<CPWL_CheckableButton*>(GetWindow(view));
  if (!control) return false;
  // The state is set outright, not toggled, so it does not matter whether the control has already
  // changed itself on the same click.
  control->SetCheck(StateAfterPress());
  return CommitValue(view, flags);
}

bool pdf::CheckableFiller::OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) {
  // Read before the base class handles the event, since a release may clear it there.
  const bool was_pressed = IsMouseDown();
  const bool is_used = CFFL_Button::OnPointer(view, event);
  if (event.kind != PointerKind::LeftUp) return is_used;
  // A click counts when it both began and ended on the widget; a press dragged off it changes
  // nothing.
  if (!was_pressed || !GetWidget().GetRect().ContainsPoint(event.point.x, event.point.y)) return false;
  return !IsValid() || IsWidgetReadOnly(GetWidget()) || Press(view, event.keys);
}

bool pdf::CheckableFiller::OnKeyDown(int key, EventFlags flags) {
  // Enter and Space are merely claimed here. The press itself happens in OnChar, so one keystroke
  // does not press twice.
  return IsPressKey(static_cast<char32_t>(key)) || CFFL_Button::OnKeyDown(key, flags);
}

bool pdf::CheckableFiller::OnChar(char32_t character, EventFlags flags) {
  const EventScope scope;
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (!view) return false;
  if (character == pdf::key::kEscape) {
    // Has to be asked before the commit, which makes widget and control agree. Escape keeps a
    // change instead of discarding it, and the result tells whether there was one.
    const bool had_change = HasUnsavedChange(*view);
    if (had_change) CommitValue(*view, flags);
    // Committing may end this filler, so that is checked before its window is dropped.
    if (!IsGone()) InvalidateAndDrop(*view, /*drop=*/true);
    return had_change;
  }
  if (!IsPressKey(character) || IsWidgetReadOnly(GetWidget())) return false;
  CFFL_IFormFiller& form_filler = GetEnvironment().FormFillGetOrCreateFormFiller();
  // A key has no button release of its own, so the form filler is asked here. If its verdict is
  // reset or exit, the state stays as it is, but the key still counts as used.
  const CFFL_IFormFiller::ButtonVerdict verdict = form_filler.OnButtonUp(GetWidget(), view, flags);
  if (!verdict.reset && !verdict.exit) Press(*view, flags);
  return true;
}

bool pdf::CheckableFiller::HasUnsavedChange(CPDFSDK_ViewPage& view) {
  const auto* const control = static_cast<const CPWL_CheckableButton*>(FindWindow(&view));
  return control && control->IsChecked() != GetWidget().IsChecked();
}

void pdf::CheckableFiller::StoreData(CPDFSDK_ViewPage& view, bool /*page_closes*/) {
  const auto* const control = static_cast<const CPWL_CheckableButton*>(FindWindow(&view));
  if (!control) return;
  // The widget stores the state without notifying; the host is told once, afterwards.
  GetWidget().SetChecked(control->IsChecked(), pdf::Notify::No);
  NotifyHostDataChanged();
}

std::unique_ptr<CPWL_Wnd> CFFL_CheckBox::MakeWindow(const CPWL_CreateParams& params,
                                                    CPDFSDK_ViewPage& /*view*/) {
  return MakeCheckable<CPWL_CheckBox>(params, GetWidget().IsChecked());
}

std::unique_ptr<CPWL_Wnd> CFFL_RadioButton::MakeWindow(const CPWL_CreateParams& params,
                                                       CPDFSDK_ViewPage& /*view*/) {
  return MakeCheckable<CPWL_RadioButton>(params, GetWidget().IsChecked());
}

std::unique_ptr<CPWL_Wnd> CFFL_PushButton::MakeWindow(const CPWL_CreateParams& params,
                                                      CPDFSDK_ViewPage& /*view*/) {
  auto button = std::make_unique<CPWL_PushButton>();
  button->Create(params);
  return button;
}

// ---- Groups of radio buttons ----

CPDFSDK_Annot* CFFL_RadioButton::Neighbour(bool forward) const {
  const CJXQPDF_Dictionary* const own = GetWidget().GetAnnotDict();
  const CJXQPDF_Dictionary* const group = own->GetDictFor("Parent");
  // The parent counts as the group only if it holds the field type itself; a parent without it
  // merely gathers fields.
  const CJXQPDF_Array* const kids = group && group->KeyExist("FT") ? group->GetArrayFor("Kids") : nullptr;
  const size_t count = kids ? kids->size() : 0;
  for (size_t i = 0; i < count; ++i) {
    if (kids->GetDictAt(i) != own) continue;
    // Adding count - 1 steps back without taking the unsigned index below zero: from the first of
    // three, (0 + 2) % 3 is 2, the last. A group of one leads back to itself, which gives null.
    const CJXQPDF_Dictionary* const next = kids->GetDictAt((i + (forward ? 1 : count - 1)) % count);
    return next == own ? nullptr : GetWidget().GetPageView().PageViewFindAnnotByDict(next);
  }
  return nullptr;
}

bool CFFL_RadioButton::OnKeyDown(int key, EventFlags flags) {
  const bool forward = key == pdf::key::kRight || key == pdf::key::kDown;
  if (!forward && key != pdf::key::kLeft && key != pdf::key::kUp)
    return CheckableFiller::OnKeyDown(key, flags);
  CPDFSDK_Annot* const next = Neighbour(forward);
  if (!next || !next->AsWidget()) return false;
  const pdf::EventScope scope;
  // Held in a local, so that nothing below reads this filler once the focus has moved away from
  // it.
  CPDFDoc_Environment& environment = GetEnvironment();
  // Moving the focus may remove the neighbour, so it is checked again before its filler is looked
  // up.
  if (!environment.EnvGetSDKDocument().FormFillEnvSetFocusAnnot(next, flags) || next->IsGone()) return false;
  CFFL_FormFiller* const filler = environment.FormFillGetOrCreateFormFiller().FindFiller(*next->AsWidget());
  // The neighbour handles Enter as if it had been typed there, including its read-only test and
  // its button actions.
  return filler && filler->OnChar(pdf::key::kEnter, flags);
}

/*
 * Hands pointer, key, focus and drawing calls for a widget to the filler kept for it in fillers_,
 * and runs the widget's actions around them. A script may remove the widget, end the view or
 * change the appearance, so RunAction and OnKeyStroke compare ages from before and after it, and
 * return values tell callers whether to go on. While an action runs, is_notifying_ keeps others
 * from starting. Pointer, key and focus handlers open a ChangeStep, which gathers what one event
 * changes, scripts included, into one undo step.
 */
#include "pdf/form/filler/form_filler.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using pdf::EventFlags;
using pdf::FieldType;
using pdf::PointerEvent;
using pdf::PointerKind;
using pdf::Trigger;

namespace {

constexpr char32_t kTabCharacter = 9;

CPDFSDK_FieldActionData EventData(EventFlags flags) {
  CPDFSDK_FieldActionData data;
  data.modifier = (flags & pdf::kCtrlKey) != 0;
  data.shift = (flags & pdf::kShiftKey) != 0;
  return data;
}

// True just for a checked check box whose on-state is called "On"; one whose state is called "Yes"
// gets no fallback mark from the drawing code below.
bool ShowsOnState(const CPDFSDK_Widget& widget) {
  const CJXQPDF_FormControl* const control = widget.GetFormControl();
  return widget.GetFieldType() == FieldType::CheckBox && control && control->FormControlIsChecked() &&
         control->FormControlGetOnStateName() == "On";
}

}  // namespace

CFFL_IFormFiller::CFFL_IFormFiller(CPDFDoc_Environment& environment) : environment_(environment) {}
CFFL_IFormFiller::~CFFL_IFormFiller() = default;

// ---- Fillers ----

CFFL_FormFiller* CFFL_IFormFiller::FindFiller(const CPDFSDK_Widget& widget) const {
  const auto found = fillers_.find(&widget);
  return found == fillers_.end() ? nullptr : found->second.get();
}

CFFL_FormFiller* CFFL_IFormFiller::GetFormFiller(CPDFSDK_Widget& widget, bool create) {
  CFFL_FormFiller* const present = FindFiller(widget);
  if (present || !create || widget.IsGone()) return present;
  std::unique_ptr<CFFL_FormFiller> filler = pdf::MakeFieldFiller(environment_, widget);
  return filler ? (fillers_[&widget] = std::move(filler)).get() : nullptr;
}

void CFFL_IFormFiller::ForgetWidget(const CPDFSDK_Widget& widget) {
  // The entry leaves the map first, so whatever DropWindow sets off finds no filler for this
  // widget. Ownership then passes to EventScope instead of ending here, since a script can remove
  // a field while that field's filler is still on the call stack.
  auto node = fillers_.extract(&widget);
  if (!node) return;
  node.mapped()->DropWindow(widget.GetPageView());
  pdf::EventScope::Release(std::move(node.mapped()));
}

// Only while the widget has the focus.
CFFL_FormFiller* CFFL_IFormFiller::FocusedFiller(const CPDFSDK_Widget& widget) const {
  return environment_.EnvGetSDKDocument().GetFocusAnnot() == &widget ? FindFiller(widget) : nullptr;
}

// ---- Actions ----

bool CFFL_IFormFiller::RunAction(Trigger trigger, CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view,
                                 EventFlags flags) {
  if (is_notifying_ || !widget.ReactsTo(trigger)) return !widget.IsGone();
  const int appearance_age = widget.GetAppearanceAge(), value_age = widget.GetValueAge();
  CPDFSDK_FieldActionData data = EventData(flags);
  const bool is_about_focus = trigger == Trigger::GetFocus || trigger == Trigger::LoseFocus;
  // Focus actions get a filler made for them so that it can fill in the record; other triggers
  // pass just the modifier keys.
  if (CFFL_FormFiller* const filler = is_about_focus ? GetFormFiller(widget, /*create=*/true) : nullptr)
    filler->FillActionRecord(view, trigger, data);
  {
    const base::ScopedValue notifying(is_notifying_, true);
    widget.OnAAction(trigger, data);
  }
  if (widget.IsGone() || view.IsGone()) return false;
  CFFL_FormFiller* const filler = FindFiller(widget);
  // If a script recolours the field, the appearance age goes from, say, 4 to 5 while the value age
  // stays 7, and what the user has typed survives the rebuild. If the value age moves too, the
  // typed text is given up.
  if (filler && filler->FindWindow(&view) && widget.GetAppearanceAge() != appearance_age)
    filler->RebuildWindow(view, /*keep_typed_value=*/widget.GetValueAge() == value_age);
  return true;
}

CFFL_IFormFiller::Verdict CFFL_IFormFiller::RunCommitAction(Trigger trigger, CPDFSDK_Widget& widget,
                                                            CPDFSDK_ViewPage& view, EventFlags flags) {
  if (is_notifying_ || !widget.GetAAction(trigger)) return {};
  CPDFSDK_FieldActionData data = EventData(flags);
  data.key_down = true;
  // Lets one keystroke script tell the final commit from the single changes that OnKeyStroke
  // reports with will_commit false.
  data.will_commit = trigger == Trigger::KeyStroke;
  if (CFFL_FormFiller* const filler = FindFiller(widget)) {
    filler->FillActionRecord(view, trigger, data);
    filler->KeepState(view);
  }
  const base::ScopedValue notifying(is_notifying_, true);
  widget.OnAAction(trigger, data);
  // The two answers are independent: a script can accept the value and remove the field as well,
  // so callers must look at exit before they touch the widget.
  return {.accepted = data.result, .exit = widget.IsGone() || view.IsGone()};
}

CFFL_IFormFiller::Verdict CFFL_IFormFiller::OnKeyStrokeCommit(CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view,
                                                              EventFlags flags) {
  return RunCommitAction(Trigger::KeyStroke, widget, view, flags);
}

CFFL_IFormFiller::Verdict CFFL_IFormFiller::OnValidate(CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view,
                                                       EventFlags flags) {
  return RunCommitAction(Trigger::Validate, widget, view, flags);
}

void CFFL_IFormFiller::OnCalculate(CPDFSDK_Widget& widget) {
  if (!is_notifying_) widget.GetForm().RunCalculateScripts(widget.GetFormField());
}

void CFFL_IFormFiller::OnFormat(CPDFSDK_Widget& widget) {
  CJXQPDF_FormField* const field = widget.GetFormField();
  if (is_notifying_ || !field) return;
  // The formatted text goes to the appearances; nothing here writes it to the field's value, so a
  // 5 shown as 5.00 is still 5. The script can remove the widget, hence the check before the field
  // is used again.
  const CPDFSDK_InterForm::FormattedText shown = widget.GetForm().RunFormatScript(*field);
  if (!shown.is_formatted || widget.IsGone()) return;
  widget.GetForm().ResetFieldAppearances(*field, shown.text, /*value_changed=*/true);
  widget.GetForm().InvalidateField(*field);
}

CFFL_IFormFiller::ButtonVerdict CFFL_IFormFiller::OnButtonUp(CPDFSDK_Widget& widget, CPDFSDK_ViewPage* view,
                                                             EventFlags flags) {
  if (!view) return {.exit = true};
  // RunAction makes the control anew when the appearance age moves, so reset warns the calling
  // control that it may have been replaced. It stays false if the widget is gone, where exit says
  // it all.
  const int age = widget.GetAppearanceAge();
  const bool is_there = RunAction(Trigger::ButtonUp, widget, *view, flags);
  return {.reset = is_there && widget.GetAppearanceAge() != age, .exit = !is_there};
}

pdf::KeyStrokeVerdict CFFL_IFormFiller::OnKeyStroke(const pdf::AttachedWidget* attached,
                                                    CPDFSDK_FieldActionData data, EventFlags flags) {
  if (!attached || !attached->widget || !attached->view || is_notifying_) return {};
  CPDFSDK_Widget& widget = *attached->widget;
  CPDFSDK_ViewPage& view = *attached->view;
  CFFL_FormFiller* const filler = FindFiller(widget);
  if (!filler || !widget.ReactsTo(Trigger::KeyStroke)) return {};

  const pdf::EventScope scope;
  const int appearance_age = widget.GetAppearanceAge(), value_age = widget.GetValueAge();
  // The control has filled in the change; these four are set here whatever it passed. A script
  // that leaves result alone thus accepts.
  data.modifier = (flags & pdf::kCtrlKey) != 0;
  data.shift = (flags & pdf::kShiftKey) != 0;
  data.will_commit = false;
  data.result = true;
  filler->FillActionRecord(view, Trigger::KeyStroke, data);
  // Has to come before the script, since a refusal goes back to this state through
  // RestoreKeptState.
  filler->KeepState(view);

  // Unlike in RunAction, the flag stays up until the return, so it also covers the rebuild, the
  // applying and CommitValue below: the commit, validate, calculate and format steps do nothing
  // while it is up.
  const base::ScopedValue notifying(is_notifying_, true);
  const bool has_run = widget.OnAAction(Trigger::KeyStroke, data);
  if (widget.IsGone() || view.IsGone()) return {.apply = false, .exit = true};
  if (!has_run) return {};

  // From here the filler makes the change, not the control. If b was typed and the script turned
  // it into BB, ApplyActionRecord enters BB, and an apply of true would let the control add b too.
  pdf::KeyStrokeVerdict verdict{.apply = false, .refused = !data.result};
  // Rebuilt before the record is applied, so that the change lands in the new window; exit tells
  // the calling control that it has been replaced.
  if (widget.GetAppearanceAge() != appearance_age) {
    filler->RebuildWindow(view, /*keep_typed_value=*/widget.GetValueAge() == value_age);
    verdict.exit = true;
  }
  if (data.result) {
    filler->ApplyActionRecord(view, Trigger::KeyStroke, data);
  } else {
    filler->RestoreKeptState(view);
  }
  // The script has moved the focus away, so the value is stored now and the control is told to
  // stop.
  if (environment_.EnvGetSDKDocument().GetFocusAnnot() != &widget) {
    filler->CommitValue(view, flags);
    verdict.exit = true;
  }
  return verdict;
}

// ---- Places ----

pdf::PopupPlace CFFL_IFormFiller::PlacePopup(const pdf::AttachedWidget& attached, float min_height,
                                             float max_height, float width) {
  // Popups up to this height are shown whole; taller ones are cut to it, or to min_height if that
  // is more.
  constexpr float kUsualHeight = 140;
  const CPDFSDK_Widget& widget = *attached.widget;
  const CJXQ_FloatRect rect = widget.GetRect();
  const CJXQPDF_Page* const pdf_page = widget.IsGone() ? nullptr : widget.SDKAnnotGetPDFPage();
  const CJXQ_FloatRect page = pdf_page ? pdf_page->GetBBox() : rect;
  float below = rect.bottom - page.bottom, above = page.top - rect.top;
  // Below and above are meant as the reader of the turned widget sees them: at 90 degrees the room
  // below is what lies to the right of the widget on the page.
  switch (widget.GetRotate()) {
    case 90:
      below = page.right - rect.right, above = rect.left - page.left;
      break;
    case 180:
      below = page.top - rect.top, above = rect.bottom - page.bottom;
      break;
    case 270:
      below = rect.left - page.left, above = page.right - rect.right;
      break;
    default:
      break;
  }
  pdf::PopupPlace place;
  place.height = max_height <= kUsualHeight ? max_height : std::max(min_height, kUsualHeight);
  // Take a height of 140 with 100 below. With 680 above it opens upward at 140; with 130 above it
  // also opens upward, that side being larger, but shrinks to 130; with 60 above it opens downward
  // at 100.
  if (below <= place.height) {
    place.opens_upward = above > place.height || above > below;
    if (above <= place.height) place.height = std::max(above, below);
  }
  // The shift is negative, to the left: on a page 600 wide, a popup 120 wide at 520 would end at
  // 640 and is moved by -40.
  if (width >= 0.0001f && rect.left + width > page.Width()) place.shift = page.Width() - rect.left - width;
  return place;
}

void CFFL_IFormFiller::MoveWindowTo(const pdf::AttachedWidget& attached, const CJXQ_FloatRect& rect) {
  CFFL_FormFiller* const filler = attached.widget ? FindFiller(*attached.widget) : nullptr;
  if (!filler || !attached.view) return;
  // The old box must be read before the move. Joined with the new one it makes a single repaint
  // that also clears what the window no longer covers.
  CJXQ_FloatRect area = filler->WindowToPageRect(filler->GetWindowBox(*attached.view));
  area.Union(filler->WindowToPageRect(rect));
  filler->MoveWindowTo(*attached.view, rect);
  area.Inflate(0.5f, 0.5f);
  filler->RepaintRect(area);
}

bool CFFL_IFormFiller::HitTest(const CPDFSDK_Widget& widget, CJXQ_PointF point) const {
  return widget.GetRect().ContainsPoint(point.x, point.y);
}

CJXQ_IntRect CFFL_IFormFiller::GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget) {
  if (CFFL_FormFiller* const filler = FindFiller(widget)) return filler->GetViewBBox(view);
  // Without a filler the box is the rectangle plus 1 on each side, rounded outward: 10.4 to 50.2
  // becomes 9 to 52.
  CJXQ_FloatRect box = widget.GetRect();
  box.Inflate(1, 1);
  return box.GetOuterRect();
}

// ---- Drawing ----

void CFFL_IFormFiller::DrawFocus(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CFFL_FormFiller& filler,
                                 CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  constexpr pdf::Argb kBlack = 0xFF000000;
  const CJXQ_FloatRect rect = filler.GetFocusRect(view);
  if (pdf::IsButton(widget.GetFieldType()) && !rect.IsEmpty()) {
    CJXQ_PathData frame;
    frame.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
    CJXQ_StrokeStyleData dashed;
    dashed.dashes = {1, 1};
    device.DrawPath(frame, &matrix, &dashed, {}, kBlack, {});
  }
  if (ShowsOnState(widget)) widget.DrawCheckFallbackMark(device, matrix);
}

// What nobody works with shows its stored appearance, which is formatted already. No script runs here.
void CFFL_IFormFiller::OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_RenderDevice& device,
                              const CJXQ_Matrix& matrix, bool printing) {
  CFFL_FormFiller* const filler = FindFiller(widget);
  // On paper a field looks as if nobody worked with it, unless its new value has not been stored yet.
  if (printing && !(filler && filler->IsValid() && filler->GetWindowState(view))) {
    // Paper never gets the highlight or the hover frame: a print returns here, or it has a valid
    // filler and gets no further than that filler's drawing.
    widget.DrawWidgetAppearance(device, matrix, pdf::AppearanceMode::Normal);
    if (ShowsOnState(widget)) widget.DrawCheckFallbackMark(device, matrix);
    return;
  }
  if (!IsWidgetVisible(widget)) return;
  const bool has_focus = view.GetFocusAnnotIfOnPage() == &widget;
  if (filler && filler->IsValid()) {
    filler->OnDraw(view, device, matrix);
    if (has_focus) DrawFocus(view, widget, *filler, device, matrix);
    return;
  }
  if (filler) {
    filler->OnDrawInactive(view, device, matrix);
  } else {
    widget.DrawWidgetAppearance(device, matrix, pdf::AppearanceMode::Normal);
  }
  if (!has_focus && ShowsOnState(widget)) widget.DrawCheckFallbackMark(device, matrix);
  if (IsWidgetReadOnly(widget) || !IsWidgetFillable(widget)) return;
  widget.DrawHighlight(device, matrix);
  if (view.GetHoveredAnnot() == &widget && !pdf::IsButton(widget.GetFieldType()))
    widget.DrawButtonFrame(device, matrix);  // buttons draw their own
}

// ---- Events ----

bool CFFL_IFormFiller::OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, const PointerEvent& event) {
  if (event.kind == PointerKind::LeftUp) return OnLeftUp(view, widget, event);
  if (event.kind == PointerKind::RightUp && pdf::HasTypedValue(widget.GetFieldType())) {
    view.GetSDKDocument().FormFillEnvSetFocusAnnot(&widget);  // a field keeps what its menu pastes only so
    if (widget.IsGone() || view.IsGone()) return true;
  }
  // Opened after the focus has moved, so that what the former field stores is not mixed into this
  // step.
  const ChangeStep step(*this);
  std::optional<Trigger> trigger;
  switch (event.kind) {
    case PointerKind::Enter:
      trigger = Trigger::CursorEnter;
      break;
    case PointerKind::Leave:
      trigger = Trigger::CursorExit;
      break;
    case PointerKind::LeftDown:
      if (HitTest(widget, event.point)) trigger = Trigger::ButtonDown;
      break;
    default:
      break;
  }
  if (trigger && !RunAction(*trigger, widget, view, event.keys)) return true;
  // A Leave or RightUp reaches a filler that exists but makes none.
  const bool is_first = event.kind == PointerKind::Enter || event.kind == PointerKind::Move ||
                        event.kind == PointerKind::LeftDown;
  CFFL_FormFiller* const filler = GetFormFiller(widget, /*create=*/is_first);
  return filler && filler->OnPointer(view, event);
}

bool CFFL_IFormFiller::OnLeftUp(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, const PointerEvent& event) {
  const bool is_inside =
      GetViewBBox(view, widget).Contains(static_cast<int>(event.point.x), static_cast<int>(event.point.y));
  // A button takes the focus only if released inside its box; other fields take it wherever the
  // release falls, as when a text selection is dragged past the edge.
  if (is_inside || !pdf::IsButton(widget.GetFieldType()))
    view.GetSDKDocument().FormFillEnvSetFocusAnnot(&widget);
  if (widget.IsGone() || view.IsGone()) return true;
  const ChangeStep step(*this);  // what was typed into the field that had the focus is another
  CFFL_FormFiller* const filler = FindFiller(widget);
  const bool is_used = filler && filler->OnPointer(view, event);
  if (widget.IsGone() || view.IsGone()) return true;
  // The action runs after the filler has handled the release, so its script meets the state that
  // the release has led to. Without the focus it does not run at all.
  if (view.GetFocusAnnotIfOnPage() == &widget && !RunAction(Trigger::ButtonUp, widget, view, event.keys))
    return true;
  return is_used;
}

bool CFFL_IFormFiller::OnKeyDown(CPDFSDK_Widget& widget, int key, EventFlags flags) {
  const ChangeStep step(*this);
  CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->OnKeyDown(key, flags);
}

// Tab moves the focus: it is no text.
bool CFFL_IFormFiller::OnChar(CPDFSDK_Widget& widget, char32_t character, EventFlags flags) {
  if (character == kTabCharacter) return true;
  const ChangeStep step(*this);
  CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->OnChar(character, flags);
}

bool CFFL_IFormFiller::OnInsertText(CPDFSDK_Widget& widget, std::u16string_view text, int caret) {
  CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->OnInsertText(text, caret);
}

bool CFFL_IFormFiller::OnSetFocus(CPDFSDK_Widget& widget, EventFlags flags) {
  const pdf::EventScope scope;
  const ChangeStep step(*this);
  CPDFSDK_ViewPage& view = widget.GetPageView();
  // The action comes before the filler takes the focus, and false stops the change if its script
  // removed the widget or the view.
  if (!RunAction(Trigger::GetFocus, widget, view, flags)) return false;
  CFFL_FormFiller* const filler = GetFormFiller(widget, /*create=*/true);
  if (!filler) return true;
  if (!filler->TakeFocus(flags) || widget.IsGone()) return false;
  if (widget.GetSubType() == "Widget") environment_.GetHost().OnFieldFocus(*view.page, widget.GetRect());
  return true;
}

bool CFFL_IFormFiller::OnKillFocus(CPDFSDK_Widget& widget, EventFlags flags) {
  const pdf::EventScope scope;
  const ChangeStep step(*this);
  CFFL_FormFiller* const filler = FindFiller(widget);
  if (!filler) return true;
  // The filler lets go before the LoseFocus action runs; if it refuses, the action is left out.
  // Once it has let go the answer is true, even if the action then removes the widget.
  if (!filler->ReleaseFocus(flags)) return false;
  if (!widget.IsGone()) RunAction(Trigger::LoseFocus, widget, widget.GetPageView(), flags);
  return true;
}

void CFFL_IFormFiller::StoreChoice(CPDFSDK_Widget& widget) {
  if (CFFL_FormFiller* const filler = FindFiller(widget)) filler->CommitValue(widget.GetPageView(), 0);
}

// ---- The control that is being used ----

bool CFFL_IFormFiller::IsOverScrollBar(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_PointF point) {
  const CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->IsOverScrollBar(view, point);
}

CPWL_Wnd* CFFL_IFormFiller::GetWindowAtPoint(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget,
                                             CJXQ_PointF point) {
  const CFFL_FormFiller* const filler = FindFiller(widget);
  return filler ? filler->GetWindowAtPoint(view, point) : nullptr;
}

bool CFFL_IFormFiller::GetScrollThumbRect(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget,
                                          CJXQ_FloatRect& rect) {
  const CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->GetScrollThumbRect(view, rect);
}

bool CFFL_IFormFiller::GetCaretRect(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_FloatRect& rect) {
  const CFFL_FormFiller* const filler = FocusedFiller(widget);
  if (!filler || widget.GetFieldType() != FieldType::Text || !filler->GetCaretBox(view, rect)) return false;
  // The filler's box is relative to the widget's lower left corner: a caret at (5, 3) in a widget
  // at (100, 200) is at (105, 203) on the page.
  rect.Translate(widget.GetRect().left, widget.GetRect().bottom);
  return true;
}

bool CFFL_IFormFiller::GetCaretLine(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget,
                                    std::vector<CJXQ_PointF>& points) {
  const CFFL_FormFiller* const filler = FocusedFiller(widget);
  return filler && widget.GetFieldType() == FieldType::Text && filler->GetCaretLine(view, points);
}

bool CFFL_IFormFiller::GetEditCaretRect(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget,
                                        CJXQ_FloatRect& rect) {
  const CFFL_FormFiller* const filler = FocusedFiller(widget);
  return filler && filler->GetEditCaretRect(view, rect);
}

bool CFFL_IFormFiller::GetWindowState(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget) {
  CFFL_FormFiller* const filler = FocusedFiller(widget);
  return filler && widget.GetFieldType() != FieldType::PushButton && filler->GetWindowState(view);
}

bool CFFL_IFormFiller::ComboBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget) {
  // Unlike the caret queries, this and the two below also answer for a widget without the focus,
  // as long as its filler exists.
  const CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->ComboBoxQuery(view);
}

bool CFFL_IFormFiller::TextFieldQuery(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget) {
  const CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->TextFieldQuery(view);
}

bool CFFL_IFormFiller::ListBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget) {
  const CFFL_FormFiller* const filler = FindFiller(widget);
  return filler && filler->ListBoxQuery(view);
}

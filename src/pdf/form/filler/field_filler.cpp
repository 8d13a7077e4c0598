#include "pdf/form/filler/field_filler.h"

#include <utility>

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/controls/control.h"
#include "pdf/form/controls/painter.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using pdf::AppearanceMode;
using pdf::ControlState;
using pdf::EventFlags;
using pdf::FieldType;
using pdf::PointerEvent;
using pdf::PointerKind;

// A control, and the record that it knows its widget by.
struct CFFL_FormFiller::Window {
  pdf::AttachedWidget attached;
  std::unique_ptr<CPWL_Wnd> control;
};

namespace {

constexpr int kEnterKey = 13;

// The view's boxes are in whole units; right and top lie outside.
bool IsInBox(const CJXQ_IntRect& box, CJXQ_PointF point) {
  return box.Contains(static_cast<int>(point.x), static_cast<int>(point.y));
}

}  // namespace

CFFL_FormFiller::CFFL_FormFiller(CPDFDoc_Environment& environment, CPDFSDK_Widget& widget)
    : environment_(environment), widget_(widget) {}

CFFL_FormFiller::~CFFL_FormFiller() {
  for (auto& [view, window] : windows_) window->control->Destroy(/*kill_focus=*/false);
}

// ---- For the controls ----

CJXQ_Matrix CFFL_FormFiller::GetWindowMatrix(const pdf::AttachedWidget* attached) {
  if (!attached || !attached->view) return {};
  return GetWidgetMatrix() * attached->view->view_matrix;
}

std::u16string CFFL_FormFiller::LoadMenuString(int index) {
  return environment_.GetHost().GetMenuLabel(index);
}

// ---- The control ----

CPWL_Wnd* CFFL_FormFiller::FindWindow(const CPDFSDK_ViewPage* view) const {
  const auto found = windows_.find(view);
  return found == windows_.end() ? nullptr : found->second->control.get();
}

CPWL_Wnd* CFFL_FormFiller::GetWindow(CPDFSDK_ViewPage& view, float font_size) {
  if (const auto found = windows_.find(&view); found != windows_.end()) {
    const pdf::AttachedWidget& attached = found->second->attached;
    if (attached.appearance_age == widget_.GetAppearanceAge()) return found->second->control.get();
    return RebuildWindow(view, /*keep_typed_value=*/attached.value_age == widget_.GetValueAge());
  }
  auto window = std::make_unique<Window>();
  window->attached = {&widget_, &view, widget_.GetAppearanceAge(), widget_.GetValueAge()};
  CPWL_CreateParams params = BuildCreateParams();
  params.attached = &window->attached;
  if (font_size > 0) params.text_scale_reference = font_size;
  window->control = MakeWindow(params, view);
  if (!window->control) return nullptr;
  CPWL_Wnd* const control = (windows_[&view] = std::move(window))->control.get();
  RepaintViewBox(view);  // a control may have a frame around it
  return control;
}

void CFFL_FormFiller::DropWindow(const CPDFSDK_ViewPage& view) {
  auto node = windows_.extract(&view);
  if (!node) return;
  std::unique_ptr<Window> window = std::move(node.mapped());
  window->control->Destroy();
  window->control->MarkGone();
  pdf::EventScope::Release(std::move(window));  // it may be the one that has started this
}

void CFFL_FormFiller::ShowWindow(const CPDFSDK_ViewPage& view, bool visible) {
  CPWL_Wnd* const window = FindWindow(&view);
  if (window && window->IsVisible() != visible) window->SetVisible(visible);
}

void CFFL_FormFiller::InvalidateAndDrop(CPDFSDK_ViewPage& view, bool drop) {
  valid_ = false;
  RepaintViewBox(view);
  if (drop) DropWindow(view);
}

CPWL_Wnd* CFFL_FormFiller::RebuildWindow(CPDFSDK_ViewPage& view, bool /*keep_typed_value*/) {
  return FindWindow(&view);
}

CPDFSDK_ViewPage* CFFL_FormFiller::GetCurrentPageView(bool /*existing_only*/) const {
  return widget_.GetPageView().IsGone() ? nullptr : &widget_.GetPageView();
}

CPWL_CreateParams CFFL_FormFiller::BuildCreateParams() {
  CPWL_CreateParams params;
  params.rect = widget_.GetRotatedRect();
  params.system_handler = &environment_.GetSystemHandler();
  params.provider = this;
  params.style = PWL_STYLE_BORDER | PWL_STYLE_BACKGROUND | PWL_STYLE_VISIBLE;
  if (IsWidgetReadOnly(widget_)) params.style |= PWL_STYLE_READONLY;
  params.background = widget_.GetFillPWLColor();
  params.border_color = widget_.GetBorderPWLColor();
  params.text_color = widget_.GetTextPWLColor();
  params.border_style = widget_.SDKAnnotGetBorderStyle();
  params.border_width = widget_.SDKAnnotGetBorderWidth();
  if (params.border_style == CPWL_BorderStyle::Beveled || params.border_style == CPWL_BorderStyle::Inset)
    params.border_width *= 2;
  params.dash = {3, params.border_style == CPWL_BorderStyle::Dashed ? 3 : 0, 0};
  params.font_size = widget_.GetFontSize();
  if (params.font_size <= 0) params.style |= PWL_STYLE_AUTOFONTSIZE;
  return params;
}

// ---- Looks ----

CJXQ_IntRect CFFL_FormFiller::GetViewBBox(CPDFSDK_ViewPage& view) {
  const CPWL_Wnd* const window = FindWindow(&view);
  CJXQ_FloatRect box = window ? WindowToPageRect(window->GetWindowRect()) : widget_.GetRect();
  box.UnionNonEmpty(GetFocusRect(view));
  box.Inflate(1, 1);
  return box.GetOuterRect();
}

void CFFL_FormFiller::OnDraw(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  if (CPWL_Wnd* const window = FindWindow(&view)) {
    window->DrawAppearance(device, GetWidgetMatrix() * matrix);
  } else if (IsWidgetVisible(widget_)) {
    OnDrawInactive(view, device, matrix);
  }
}

void CFFL_FormFiller::OnDrawInactive(CPDFSDK_ViewPage&, CJXQ_RenderDevice& device,
                                     const CJXQ_Matrix& matrix) {
  widget_.DrawWidgetAppearance(device, matrix, AppearanceMode::Normal);
}

// Empty if it would leave the page.
CJXQ_FloatRect CFFL_FormFiller::GetFocusRect(CPDFSDK_ViewPage& view) const {
  const CPWL_Wnd* const window = FindWindow(&view);
  const CJXQPDF_Page* const page = view.IsGone() ? nullptr : view.PageViewGetPDFPage();
  if (!window || !page) return {};
  const CJXQ_FloatRect rect = WindowToPageRect(window->GetFocusRect());
  return page->GetBBox().ContainsRect(rect) ? rect : CJXQ_FloatRect();
}

void CFFL_FormFiller::RepaintRect(const CJXQ_FloatRect& rect) const {
  environment_.FormFillEnvRepaintRect(widget_.SDKPageObjectGetPage(), rect);
}

void CFFL_FormFiller::RepaintViewBox(CPDFSDK_ViewPage& view) {
  constexpr float kFrame = 1;  // the frame around the field in use reaches out of its box
  CJXQ_FloatRect area = CJXQ_FloatRect::FromIntRect(GetViewBBox(view));
  area.Inflate(kFrame, kFrame);
  RepaintRect(area);
}

void CFFL_FormFiller::NotifyHostDataChanged() const {
  environment_.SetChanged(true);
  environment_.GetHost().OnFormDataStored();
}

// ---- Events ----

void CFFL_FormFiller::Hover(CPDFSDK_ViewPage& view, bool is_over) {
  CPWL_Wnd* const window = FindWindow(&view);
  if (window && window->GetAppearanceState() == ControlState::Pressed) return;
  if (window) window->SetAppearanceState(is_over ? ControlState::Hovered : ControlState::Normal);
  RepaintViewBox(view);
}

bool CFFL_FormFiller::Press(CPDFSDK_ViewPage& view, const PointerEvent& event) {
  CPWL_Wnd* const window = GetWindow(view);
  if (!window) return false;
  valid_ = true;
  RepaintViewBox(view);
  if (!IsInBox(GetViewBBox(view), event.point)) return false;
  const bool is_used = window->OnPointer(event.At(PageToWindowPoint(event.point)));
  if (window->IsGone()) return true;
  if (window->GetAppearanceState() != ControlState::Pressed) {
    window->SetAppearanceState(ControlState::Pressed);
    RepaintViewBox(view);
  }
  return is_used;
}

bool CFFL_FormFiller::OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) {
  switch (event.kind) {
    case PointerKind::Enter:
    case PointerKind::Leave:
      Hover(view, /*is_over=*/event.kind == PointerKind::Enter);
      return true;
    case PointerKind::LeftDown:
      return Press(view, event);
    case PointerKind::LeftUp:
      RepaintViewBox(view);
      break;
    case PointerKind::Wheel:
      if (!valid_) return false;
      GetWindow(view);
      break;
    case PointerKind::RightDown:
      GetWindow(view);
      break;
    default:
      break;
  }
  CPWL_Wnd* const window = FindWindow(&view);
  if (!window) return false;
  const bool is_used = window->OnPointer(event.At(PageToWindowPoint(event.point)));
  return is_used || (event.kind != PointerKind::Wheel && event.kind != PointerKind::RightUp);
}

// Enter in a combo box is the end of the edit.
bool CFFL_FormFiller::OnKeyDown(int key, EventFlags flags) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  CPWL_Wnd* const window = valid_ && view ? FindWindow(view) : nullptr;
  if (!window) return false;
  const bool is_used = window->OnKeyDown(key, flags);
  if (IsGone()) return true;
  const bool ends_edit = key == kEnterKey && widget_.GetFieldType() == FieldType::ComboBox;
  return ends_edit ? ReleaseFocus(flags) && is_used : is_used;
}

bool CFFL_FormFiller::OnChar(char32_t character, EventFlags flags) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  CPWL_Wnd* const window = valid_ && view ? FindWindow(view) : nullptr;
  return window && window->OnChar(character, flags);
}

bool CFFL_FormFiller::OnInsertText(std::u16string_view text, int caret) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  CPWL_Wnd* const window = valid_ && view ? FindWindow(view) : nullptr;
  return window && window->SetCompositionText(text, caret);
}

bool CFFL_FormFiller::TakeFocus(EventFlags) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (!view) return false;
  if (CPWL_Wnd* const window = GetWindow(*view)) {
    window->SetAppearanceState(ControlState::Pressed);
    window->SetFocus();
  }
  valid_ = true;
  RepaintViewBox(*view);
  return true;
}

bool CFFL_FormFiller::ReleaseFocus(EventFlags flags) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (!valid_ || !view) return true;
  const pdf::EventScope scope;
  const auto has_focus = [&] { return environment_.EnvGetSDKDocument().GetFocusAnnot() == &widget_; };
  const bool had_focus = has_focus();
  CommitValue(*view, flags);
  if (IsGone()) return true;
  if (!had_focus && has_focus()) return false;  // a script that has refused the value has brought it back
  if (CPWL_Wnd* const window = FindWindow(view)) {
    window->SetAppearanceState(ControlState::Normal);
    window->KillFocus();
  }
  InvalidateAndDrop(*view, /*drop=*/pdf::IsButton(widget_.GetFieldType()));
  return true;
}

// ---- The end of an edit ----

bool CFFL_FormFiller::CommitValue(CPDFSDK_ViewPage& view, EventFlags flags) {
  const pdf::EventScope scope;
  const bool page_closes = (flags & pdf::kPageCloses) != 0;
  CPWL_Wnd* const window = valid_ ? FindWindow(&view) : nullptr;
  if (window) window->ClearComposition();
  if (!HasUnsavedChange(view)) {
    if (NeedsQuietSave(view)) StoreData(view, page_closes);
    return true;
  }
  CFFL_IFormFiller& form_filler = environment_.FormFillGetOrCreateFormFiller();
  const CFFL_IFormFiller::ChangeStep step(form_filler);
  for (const auto ask : {&CFFL_IFormFiller::OnKeyStrokeCommit, &CFFL_IFormFiller::OnValidate}) {
    const CFFL_IFormFiller::Verdict verdict = (form_filler.*ask)(widget_, view, flags);
    if (verdict.exit) return true;
    if (verdict.accepted) continue;
    RepaintViewBox(view);  // with a calendar or a list that is open
    RebuildWindow(view, /*keep_typed_value=*/false);
    RepaintViewBox(view);
    return true;
  }
  StoreData(view, page_closes);
  if (IsGone()) return true;
  widget_.InvalidateField();  // it may stand in several places
  form_filler.OnCalculate(widget_);
  if (!IsGone()) form_filler.OnFormat(widget_);
  return true;
}

void CFFL_FormFiller::FillActionRecord(CPDFSDK_ViewPage&, pdf::Trigger, CPDFSDK_FieldActionData& data) {
  data.value = widget_.GetValue();
}

bool CFFL_FormFiller::GetWindowState(CPDFSDK_ViewPage& view) {
  const CPWL_Wnd* const window = FindWindow(&view);
  return window && window->IsModified();
}

// ---- Window space ----

CJXQ_Matrix CFFL_FormFiller::GetWidgetMatrix() const {
  const CJXQ_FloatRect rect = widget_.GetRect();
  CJXQ_Matrix matrix = widget_.GetMatrix();
  matrix.Translate(rect.left, rect.bottom);
  return matrix;
}

CJXQ_PointF CFFL_FormFiller::PageToWindowPoint(CJXQ_PointF point) const {
  return GetWidgetMatrix().InverseOrIdentity().Transform(point);
}

CJXQ_PointF CFFL_FormFiller::WindowToPagePoint(CJXQ_PointF point) const {
  return GetWidgetMatrix().Transform(point);
}

CJXQ_FloatRect CFFL_FormFiller::WindowToPageRect(const CJXQ_FloatRect& rect) const {
  return GetWidgetMatrix().TransformRect(rect);
}

CJXQ_FloatRect CFFL_FormFiller::GetWindowBox(const CPDFSDK_ViewPage& view) const {
  const CPWL_Wnd* const window = FindWindow(&view);
  return window ? window->GetWindowRect() : CJXQ_FloatRect();
}

void CFFL_FormFiller::MoveWindowTo(CPDFSDK_ViewPage& view, const CJXQ_FloatRect& rect) {
  if (CPWL_Wnd* const window = FindWindow(&view)) window->Move(rect, /*reposition=*/true, /*repaint=*/false);
}

// ---- Buttons ----

void CFFL_Button::OnDraw(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  CPDFSDK_Widget& widget = GetWidget();
  const CJXQPDF_FormControl* const control = widget.GetFormControl();
  AppearanceMode mode = AppearanceMode::Normal;
  if (control && control->FormControlGetHighlightingMode() == HighlightingMode::Push) {
    if (mouse_down_ && widget.IsWidgetAppearanceValid(AppearanceMode::Down)) {
      mode = AppearanceMode::Down;
    } else if (mouse_inside_ && widget.IsWidgetAppearanceValid(AppearanceMode::Rollover)) {
      mode = AppearanceMode::Rollover;
    }
  }
  widget.DrawWidgetAppearance(device, matrix, mode);
  if (!mouse_inside_ || view.GetFocusAnnotIfOnPage() == &widget) return;
  constexpr float kShadow = 3.0075188f;
  widget.DrawButtonFrame(device, matrix);
  pdf::ScreenCanvas canvas(device, matrix);
  pdf::PaintShadow(canvas, widget.GetRect(), pdf::ColorFromRgb(0xD4D4D4), kShadow);
}

bool CFFL_Button::OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) {
  switch (event.kind) {
    case PointerKind::Enter:
    case PointerKind::Leave:
      mouse_inside_ = event.kind == PointerKind::Enter;
      break;
    case PointerKind::Move:
      return true;
    case PointerKind::LeftDown:
      if (!GetWidget().GetRect().ContainsPoint(event.point.x, event.point.y)) return false;
      mouse_down_ = true;
      SetValid(true);
      break;
    case PointerKind::LeftUp:
      mouse_down_ = false;
      break;
    default:
      return CFFL_FormFiller::OnPointer(view, event);
  }
  RepaintViewBox(view);
  return true;
}

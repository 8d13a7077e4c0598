/*
 * Implements the base of the form controls: a tree in which each control owns its rectangle, style
 * and children, and shares one input router with the rest of the tree. Create builds a control
 * before its children and lays them out; Destroy takes the tree down but leaves the objects in
 * place. The router holds a keyboard path and a mouse path from the control in use up to the root,
 * and events descend along them one child at a time. Changes of place or visibility end in
 * InvalidateRect, which turns an area into device pixels and reports it to the host.
 */
#include "pdf/form/controls/control.h"

#include "base/scope_exit.h"
#include "graphics/device/render_device.h"
#include "pdf/form/controls/painter.h"
#include "pdf/form/controls/scroll_bar.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/sdk/page_view.h"

using pdf::ControlState;

namespace {

constexpr float kClipMargin = 1;  // repaints may reach out of a control by so much

}  // namespace

// ---- Life ----

CPWL_Wnd::CPWL_Wnd() = default;

CPWL_Wnd::~CPWL_Wnd() {
  // After Destroy the router has forgotten this control already.
  if (created_ && router()) router()->Forget(*this);
}

void CPWL_Wnd::Create(const CPWL_CreateParams& params) {
  if (created_) return;
  params_ = params;
  // Derived controls may alter the parameters here, before the rectangle, router and styles below
  // are read from them.
  OnCreate(params_);
  params_.rect.Normalize();
  rect_ = params_.rect;
  SetClipRect(FloatRectDeflatedCopy(rect_, -kClipMargin));
  // The root makes the router. The copy for the children is taken afterwards, so they share it.
  if (!params_.router) params_.router = std::make_shared<CPWL_InputRouter>();

  CPWL_CreateParams for_children = params_;
  for_children.style &= ~kOwnStyles;
  for_children.child_matrix = {};
  if (HasFlag(PWL_STYLE_VSCROLL)) {
    CPWL_CreateParams bar = for_children;
    bar.style = PWL_STYLE_CHILD | PWL_STYLE_BACKGROUND | PWL_STYLE_AUTOTRANSPARENT | PWL_STYLE_NOREFRESHCLIP;
    bar.background = pdf::GrayColor(1);
    bar.transparency = CPWL_ScrollBar::kIdleTransparency;
    bar.cursor = pdf::cursor::kArrow;
    scroll_bar_ = AddChild(std::make_unique<CPWL_ScrollBar>(), bar);
  }
  CreateChildren(for_children);
  // Set directly, since SetVisible does nothing before `created_` is true.
  visible_ = HasFlag(PWL_STYLE_VISIBLE);
  OnCreated();
  // Runs while `created_` is still false: the children can be moved, but this control reports no
  // repaint yet.
  RepositionChildren();
  created_ = true;
}

void CPWL_Wnd::Destroy(bool kill_focus) {
  if (!created_) return;
  // The focus goes first, while the control is still on the router's path and its handlers find it
  // whole.
  if (kill_focus) KillFocus();
  OnDestroy();
  EndTimer();
  // Cleared before the children go, so a nested call to Destroy returns at once and repaints are
  // ignored.
  created_ = false;
  router()->Forget(*this);
  scroll_bar_ = nullptr;
  // They stay where they are: one of them may be at work, and its parent with it.
  for (size_t i = children_.size(); i-- > 0;) children_[i]->Destroy();
}

void CPWL_Wnd::SetVisible(bool visible) {
  if (!created_) return;
  for (const auto& child : children_) child->SetVisible(visible);
  SetOwnVisible(visible);
}

void CPWL_Wnd::SetOwnVisible(bool visible) {
  if (!created_ || visible == visible_) return;
  visible_ = visible;
  // The layout may depend on visibility, so it is redone before the repaint.
  RepositionChildren();
  InvalidateRect();
}

void CPWL_Wnd::Move(const CJXQ_FloatRect& rect, bool reposition, bool repaint) {
  constexpr float kFrame = 2;  // drawn around the field in use
  if (!created_) return;
  const CJXQ_FloatRect before = rect_;
  rect_ = params_.rect = rect.Normalized();
  SetClipRect(FloatRectDeflatedCopy(rect_, -kClipMargin));
  // Laying out the children again is skipped if the rectangle is the same. Combo boxes must
  // therefore set their state before a Move that changes the size.
  if (reposition && before != rect_) RepositionChildren();
  if (!repaint) return;
  // Both the old and the new place need painting. When a list closes, for instance, the area it
  // covered would otherwise keep its picture.
  CJXQ_FloatRect area = before;
  area.Union(rect_);
  area.Inflate(kFrame, kFrame);
  // The clip already fits the new place and would cut off the old one, so it is widened for this
  // one call.
  const base::ScopedValue whole_area(clip_, area);
  InvalidateRect(&area);
}

void CPWL_Wnd::RepositionChildren() {
  constexpr float kGap = 1;  // between bar and border
  if (!scroll_bar_) return;
  const auto frame = static_cast<float>(GetBorderWidth() + GetInnerFrameWidth());
  const CJXQ_FloatRect content = FloatRectDeflatedCopy(rect_, frame);
  // The gap is taken out of kWidth: the left edge is kWidth from the border, the right edge kGap.
  scroll_bar_->Move(
      {content.right - CPWL_ScrollBar::kWidth, content.right - kGap, content.bottom, content.top},
      /*reposition=*/true, /*repaint=*/false);
}

// ---- Keys ----

bool CPWL_Wnd::IsOnKeyboardPath(const CPWL_Wnd* control) const {
  return router() && CPWL_InputRouter::Contains(router()->keyboard, control);
}

bool CPWL_Wnd::IsOnMousePath(const CPWL_Wnd* control) const {
  return router() && CPWL_InputRouter::Contains(router()->mouse, control);
}

CPWL_Wnd* CPWL_Wnd::ChildOn(const CPWL_InputRouter::Path& path) const {
  for (const auto& child : children_) {
    if (CPWL_InputRouter::Contains(path, child.get())) return child.get();
  }
  return nullptr;
}

// The next control down the keyboard path, or null at its end. With the focus in the edit of a
// combo box, the parent finds the combo box here and the combo box its edit.
CPWL_Wnd* CPWL_Wnd::NextForKeys() const {
  return TakesInput() && IsOnKeyboardPath(this) ? ChildOn(router()->keyboard) : nullptr;
}

bool CPWL_Wnd::OnKeyDown(int key, Flags flags) {
  CPWL_Wnd* const next = NextForKeys();
  return next && next->OnKeyDown(key, flags);
}

bool CPWL_Wnd::OnKeyUp(int key, Flags flags) {
  CPWL_Wnd* const next = NextForKeys();
  return next && next->OnKeyUp(key, flags);
}

bool CPWL_Wnd::OnChar(char32_t character, Flags flags) {
  CPWL_Wnd* const next = NextForKeys();
  return next && next->OnChar(character, flags);
}

// Starts with this control and ends with the root, so the front of a path is the innermost one.
CPWL_InputRouter::Path CPWL_Wnd::PathToRoot() {
  CPWL_InputRouter::Path path;
  for (CPWL_Wnd* control = this; control; control = control->GetParentWindow()) path.push_back(control);
  return path;
}

void CPWL_Wnd::SetFocus() {
  if (!router()) return;
  // Only the innermost control is told to let go, not its parents. The focus can thus pass from a
  // combo box's list to its edit without the combo box closing its popup.
  if (!IsFocused() && !router()->keyboard.empty()) router()->keyboard.front()->KillFocus();
  router()->keyboard = PathToRoot();
  router()->focused = this;
  OnSetFocus();
}

void CPWL_Wnd::KillFocus() {
  // Works from any control on the path, so a parent can end the focus of its child.
  if (!IsOnKeyboardPath(this)) return;
  // Holds the router by a reference of its own, since OnKillFocus may run code that destroys this
  // control.
  const std::shared_ptr<CPWL_InputRouter> held = params_.router;
  if (held->focused) held->focused->OnKillFocus();
  held->keyboard.clear();
  held->focused = nullptr;
}

// ---- Mouse ----

bool CPWL_Wnd::OnPointer(const PointerEvent& event) {
  if (!TakesInput()) return false;
  // The wheel goes where the keys go, not to the control under the pointer.
  if (event.kind == PointerKind::Wheel) {
    SetCursor();
    CPWL_Wnd* const next = NextForKeys();
    return next && next->OnPointer(event.At(next->ParentToChild(event.point)));
  }
  // During a capture the event goes down the captured path wherever the pointer is. Each step
  // converts the point into the child's coordinates.
  if (IsOnMousePath(this)) {
    if (CPWL_Wnd* const child = ChildOn(router()->mouse))
      return child->OnPointer(event.At(child->ParentToChild(event.point)));
    SetCursor();
    return false;
  }
  // The first child hit gets the event, and its answer is final even if it is false.
  for (const auto& child : children_) {
    const CJXQ_PointF inside = child->ParentToChild(event.point);
    if (child->HitTestWindow(inside)) return child->OnPointer(event.At(inside));
  }
  if (HitTestWindow(event.point)) SetCursor();
  return false;
}

void CPWL_Wnd::SetCapture() {
  if (!router()) return;
  // The path includes the parents, because the events come in at the root and each parent has to
  // pass them on.
  router()->mouse = PathToRoot();
  router()->captured = this;
}

void CPWL_Wnd::ReleaseCapture() {
  if (!router()) return;
  router()->mouse.clear();
  router()->captured = nullptr;
}

void CPWL_Wnd::SetCursor() {
  if (created_ && GetSystemHandler()) GetSystemHandler()->SetCursor(params_.cursor);
}

// ---- Places ----

CJXQ_FloatRect CPWL_Wnd::GetClientRect() const {
  const CJXQ_FloatRect window = GetWindowRect();
  const auto frame = static_cast<float>(GetBorderWidth() + GetInnerFrameWidth());
  CJXQ_FloatRect client = window;
  client.Inflate(-frame, -frame);
  if (scroll_bar_) client.right -= scroll_bar_->GetBarWidth();
  client.Normalize();
  // A thick frame can turn the rectangle inside out. With a width of 4 and a frame of 5 the edges
  // become 5 and -1, normalised -1 to 5, which sticks out of the window and so yields an empty
  // rectangle.
  return window.ContainsRect(client) ? client : CJXQ_FloatRect{};
}

CJXQ_FloatRect CPWL_Wnd::GetFocusRect() const {
  CJXQ_FloatRect rect = GetWindowRect();
  rect.Inflate(1, 1);
  return rect;
}

CJXQ_FloatRect CPWL_Wnd::ParentToChild(const CJXQ_FloatRect& rect) const {
  return GetChildTransform().InverseOrIdentity().TransformRect(rect);
}

CJXQ_PointF CPWL_Wnd::ParentToChild(CJXQ_PointF point) const {
  return GetChildTransform().InverseOrIdentity().Transform(point);
}

CJXQ_Matrix CPWL_Wnd::GetChildTransform() const {
  // A control without the child style is a root and has no transform of its own.
  return HasFlag(PWL_STYLE_CHILD) ? params_.child_matrix : CJXQ_Matrix{};
}

CJXQ_Matrix CPWL_Wnd::GetChildToRootMatrix() const {
  CJXQ_Matrix matrix;
  for (const CPWL_Wnd* control = this; control && control->HasFlag(PWL_STYLE_CHILD);
       control = control->GetParentWindow()) {
    // The innermost transform applies first, then those of the parents up to the first control
    // that is no child.
    matrix = matrix * control->GetChildTransform();
  }
  return matrix;
}

CJXQ_Matrix CPWL_Wnd::GetWindowMatrix() const {
  const CJXQ_Matrix to_root = GetChildToRootMatrix();
  return GetProvider() ? to_root * GetProvider()->GetWindowMatrix(GetAttachedData()) : to_root;
}

bool CPWL_Wnd::HitTestWindow(CJXQ_PointF point) const {
  return TakesInput() && GetWindowRect().ContainsPoint(point.x, point.y);
}

bool CPWL_Wnd::HitTestClient(CJXQ_PointF point) const {
  return TakesInput() && GetClientRect().ContainsPoint(point.x, point.y);
}

// ---- Looks ----

void CPWL_Wnd::InvalidateRect(const CJXQ_FloatRect* rect) {
  constexpr int kMargin = 2;        // for edges that are smoothed
  constexpr float kFarAway = 1e8f;  // where the text of a huge font may reach
  if (!created_) return;
  CJXQ_FloatRect area = rect ? *rect : GetWindowRect();
  // Repaints stay within the control's clip, except for controls such as scroll bars that opt out
  // of it.
  if (!HasFlag(PWL_STYLE_NOREFRESHCLIP) && !clip_.IsEmpty()) area.Intersect(clip_);
  // y grows upward, so a bottom above the top means that the clip left nothing.
  if (area.left > area.right || area.bottom > area.top || area == CJXQ_FloatRect{}) return;
  if (!GetSystemHandler() || !GetAttachedData()) return;
  CJXQ_FloatRect on_screen = GetWindowMatrix().TransformRect(area);
  // Keeps the coordinates within an int: 1e8 plus the margin is far below the limit of about
  // 2.1e9, whereas huge text could exceed it.
  on_screen.Intersect({-kFarAway, kFarAway, -kFarAway, kFarAway});
  CJXQ_IntRect pixels = on_screen.ToRoundedIntRect();
  pixels = {pixels.left - kMargin, pixels.top - kMargin, pixels.right + kMargin, pixels.bottom + kMargin};
  GetSystemHandler()->ReportPageRect(GetAttachedData()->view, pixels, pdf::RectSpace::Device);
}

void CPWL_Wnd::SetTransparency(uint8_t transparency) {
  for (const auto& child : children_) child->SetTransparency(transparency);
  params_.transparency = transparency;
}

void CPWL_Wnd::SetAppearanceState(ControlState state) {
  // Passed on to the children, so the button of a combo box can look pressed along with it.
  state_ = state;
  for (const auto& child : children_) child->SetAppearanceState(state);
}

pdf::DeviceColor CPWL_Wnd::GetBorderColor() const {
  return HasFlag(PWL_STYLE_BORDER) ? params_.border_color : pdf::DeviceColor{};
}

pdf::DeviceColor CPWL_Wnd::GetBevelLightColor(CPWL_BorderStyle style) const {
  if (style == CPWL_BorderStyle::Beveled) return pdf::GrayColor(1);
  return style == CPWL_BorderStyle::Inset ? pdf::GrayColor(0.5f) : pdf::DeviceColor{};
}

pdf::DeviceColor CPWL_Wnd::GetBevelShadowColor(CPWL_BorderStyle style) const {
  // The shadow follows the background, while an inset border has fixed greys.
  if (style == CPWL_BorderStyle::Beveled) return ColorDivide(GetBackgroundColor(), 2);
  return style == CPWL_BorderStyle::Inset ? pdf::GrayColor(0.75f) : pdf::DeviceColor{};
}

pdf::WidgetBorder CPWL_Wnd::GetBorder() const {
  return {.style = GetBorderStyle(),
          .width = static_cast<float>(GetBorderWidth()),
          .color = GetBorderColor(),
          .left_top = GetBevelLightColor(GetBorderStyle()),
          .right_bottom = GetBevelShadowColor(GetBorderStyle()),
          .dash = GetBorderDash()};
}

void CPWL_Wnd::DrawAppearance(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  pdf::ScreenCanvas canvas(device, matrix);
  DrawAppearance(canvas);
}

void CPWL_Wnd::DrawAppearance(pdf::Canvas& canvas) {
  if (!TakesInput()) return;
  // Parents are normally painted below their children; `children_first_` turns that round.
  // Invisible controls return above and take their whole subtree with them.
  if (!children_first_) Draw(canvas);
  for (const auto& child : children_) {
    if (const auto place = pdf::PlaceOnScreen(canvas, child->GetChildTransform())) {
      child->DrawAppearance(*place);
    } else {
      child->DrawAppearance(canvas);
    }
  }
  if (children_first_) Draw(canvas);
}

void CPWL_Wnd::Draw(pdf::Canvas& canvas) {
  const CJXQ_FloatRect rect = GetWindowRect();
  if (rect.IsEmpty()) return;
  canvas.alpha = GetTransparency();
  // The border covers its part of the background, unless one can look through it.
  const bool shows_below = !canvas.IsScreen() || GetBorderStyle() == CPWL_BorderStyle::Dashed ||
                           GetBorderStyle() == CPWL_BorderStyle::Underline;
  const auto frame = static_cast<float>(GetBorderWidth() + GetInnerFrameWidth());
  if (HasFlag(PWL_STYLE_BACKGROUND)) {
    // Where the border hides what is under it, the background stops at the frame's inner edge.
    canvas.FillRect(shows_below ? rect : FloatRectDeflatedCopy(rect, frame), GetBackgroundColor());
  }
  if (HasFlag(PWL_STYLE_BORDER)) DrawBorder(canvas, rect, GetBorder());
  // The canvas is shared, so what is drawn next must not inherit this transparency.
  canvas.alpha = UINT8_MAX;
}

void CPWL_Wnd::DrawFieldHighlight(pdf::Canvas& canvas) {
  constexpr int kHiddenFlags = 0x23;  // invisible, hidden, not on the screen (ISO 32000-1, table 165)
  const pdf::AttachedWidget* const attached = GetAttachedData();
  // The check for a screen must come first, as the cast at the end relies on it.
  if (!canvas.IsScreen() || !TakesInput() || state_ == ControlState::Pressed || !attached ||
      !attached->widget)
    return;
  CPDFSDK_Widget& widget = *attached->widget;
  const pdf::FieldType type = widget.GetFieldType();
  const bool has_text =
      type == pdf::FieldType::ComboBox || type == pdf::FieldType::ListBox || type == pdf::FieldType::Text;
  // Colours set by the host for this state take the place of the highlight.
  if (!has_text || (widget.GetAnnotFlags() & kHiddenFlags) != 0 || HasStateColor(state_)) return;
  if (IsWidgetReadOnly(widget) || !IsWidgetFillable(widget) || !attached->view) return;
  widget.DrawHighlight(static_cast<pdf::ScreenCanvas&>(canvas).device(), attached->view->view_matrix);
}

bool CPWL_Wnd::ReportSelection(const CJXQ_FloatRect& rect) {
  const pdf::AttachedWidget* const attached = GetAttachedData();
  if (!GetSystemHandler() || !GetSystemHandler()->CanReportControlRect() || !attached || !attached->view)
    return false;
  // The window matrix leads to device space, and the inverse of the view matrix leads back from
  // there to the page.
  const CJXQ_Matrix to_page = GetWindowMatrix() * attached->view->view_matrix.InverseOrIdentity();
  GetSystemHandler()->ReportControlRect(attached->view->page, to_page, rect);
  return true;
}

void CPWL_Wnd::DrawBoundsHint(pdf::Canvas& canvas, const CJXQ_FloatRect& rect) {
  constexpr float kMargin = 1.5f;
  constexpr float kLineWidth = 3.0075188f;
  if (!canvas.IsScreen() || rect.IsEmpty()) return;
  const auto& screen = static_cast<const pdf::ScreenCanvas&>(canvas);
  const CJXQ_FloatRect pixels = screen.matrix().TransformRect(rect);
  const auto whole =
      static_cast<float>(screen.device().width()) * static_cast<float>(screen.device().height());
  // Compares areas in pixels. On a device of 800 by 600 the limit is 480000: a field that covers
  // 1000 by 500 pixels exceeds it and gets the border outside its edge instead of the grey line.
  if (pixels.Width() * pixels.Height() <= whole) {
    pdf::StrokeRect(canvas, rect, pdf::GrayColor(212.0f / 255), kLineWidth);
    return;
  }
  CJXQ_FloatRect around = rect;
  around.Inflate(kMargin, kMargin);
  pdf::WidgetBorder border;
  border.width = kMargin;
  border.color = pdf::GrayColor(screen.IsMirrored() ? 0.0f : 1.0f);
  DrawBorder(canvas, around, border);
}

// ---- The host's colours ----

bool CPWL_Wnd::HasStateFillColor(ControlState state) const {
  const pdf::AttachedWidget* const attached = GetAttachedData();
  // The whole chain is checked here, so the getters below may dereference it once this is true.
  return attached && attached->widget && attached->widget->GetBackgroundOverride(static_cast<int>(state));
}

bool CPWL_Wnd::HasStateBorderColor(ControlState state) const {
  const pdf::AttachedWidget* const attached = GetAttachedData();
  return attached && attached->widget && attached->widget->GetBorderOverride(static_cast<int>(state));
}

bool CPWL_Wnd::HasStateColor(ControlState state) const {
  return HasStateFillColor(state) || HasStateBorderColor(state);
}

CPWL_Wnd::StateColor CPWL_Wnd::GetStateFillColor(ControlState state) const {
  if (HasStateFillColor(state)) {
    const pdf::StateColor own = *GetAttachedData()->widget->GetBackgroundOverride(static_cast<int>(state));
    return {own.color, own.alpha};
  }
  // Without a colour from the host, a normal control gets the empty default, a hovered or pressed
  // one opaque white.
  return state == ControlState::Normal ? StateColor{} : StateColor{pdf::RgbColor(1, 1, 1), UINT8_MAX};
}

CPWL_Wnd::StateColor CPWL_Wnd::GetStateBorderColor(ControlState state) const {
  if (HasStateBorderColor(state)) {
    const pdf::StateColor own = *GetAttachedData()->widget->GetBorderOverride(static_cast<int>(state));
    return {own.color, own.alpha};
  }
  switch (state) {
    case ControlState::Normal:
      // Alpha 0: the normal state has a colour but shows no border.
      return {pdf::RgbColor(0, 0, 0), 0};
    case ControlState::Hovered:
      return {pdf::kHoverColor, UINT8_MAX};
    case ControlState::Pressed:
      break;
  }
  return {pdf::kPressedColor, UINT8_MAX};
}

#pragma once

// What a form field becomes while somebody fills it in. Controls are rectangles on the page, not windows of
// the operating system: the form filler passes them the events, and the page's view draws them. They form
// trees; a combo box has a text edit, a button and a list.
//
//   CPWL_CreateParams params;
//   params.rect = {0, 100, 0, 20};
//   params.style = PWL_STYLE_VISIBLE | PWL_STYLE_BORDER;
//   params.system_handler = &environment.GetSystemHandler();
//   auto edit = std::make_unique<CPWL_Edit>();
//   edit->Create(params);
//   edit->SetFocus();
//   edit->OnChar('a', 0);
//
// A control is in its parent's space, the root in that of the form filler. Handlers return whether they have
// used the event. Before Create and after Destroy a control does nothing and returns nothing.

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/form/appearance/borders.h"
#include "pdf/form/controls/control_timer.h"
#include "pdf/form/controls/input_router.h"
#include "pdf/form/widgets/control_owner.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/interaction/pointer_event.h"

class CJXQ_RenderDevice;
class CPWL_ScrollBar;
class IJXQ_Edit_FontMap;

// Styles of all controls. Each kind has its own in the lower half.
enum : uint32_t {
  PWL_STYLE_CHILD = 0x80000000,  // the child matrix applies
  PWL_STYLE_BORDER = 0x40000000,
  PWL_STYLE_BACKGROUND = 0x20000000,
  PWL_STYLE_VSCROLL = 0x08000000,
  PWL_STYLE_VISIBLE = 0x04000000,
  PWL_STYLE_READONLY = 0x01000000,
  PWL_STYLE_AUTOFONTSIZE = 0x00800000,     // the text chooses its size
  PWL_STYLE_AUTOTRANSPARENT = 0x00400000,  // a scroll bar is opaque only while it is pressed
  PWL_STYLE_NOREFRESHCLIP = 0x00200000,    // repaints may leave the clip rectangle
  kOwnStyles = 0x0000FFFF,
};

// Is told when a text control gets or loses the keys.
class IPWL_FocusHandler {
 public:
  virtual ~IPWL_FocusHandler() = default;
  virtual void OnSetFocus(CPWL_Wnd& control) = 0;
  virtual void OnKillFocus(CPWL_Wnd& control) = 0;
};

namespace pdf {

// Numbers by which the host knows its cursors.
namespace cursor {
inline constexpr int kArrow = -2;
inline constexpr int kHand = -21;
inline constexpr int kText = 0xD0;
inline constexpr int kVerticalText = 0xD1;
}  // namespace cursor

enum class ControlState : uint8_t { Normal, Hovered, Pressed };

}  // namespace pdf

// All pointers are borrowed, and may be null.
struct CPWL_CreateParams {
  CJXQ_FloatRect rect;
  CJXQ_SystemHandler* system_handler = nullptr;
  IJXQ_Edit_FontMap* font_map = nullptr;
  IPWL_Provider* provider = nullptr;
  IPWL_FocusHandler* focus_handler = nullptr;
  uint32_t style = 0;
  pdf::DeviceColor background;
  CPWL_BorderStyle border_style = CPWL_BorderStyle::Solid;
  int border_width = 1;
  pdf::DeviceColor border_color;
  pdf::DeviceColor text_color, text_stroke_color;
  uint8_t transparency = UINT8_MAX;  // 255: opaque
  float font_size = 9;
  CPWL_Dash dash;
  const pdf::AttachedWidget* attached = nullptr;
  CPWL_Wnd* parent = nullptr;
  std::shared_ptr<CPWL_InputRouter> router;  // the root makes one
  int cursor = pdf::cursor::kArrow;
  CJXQ_Matrix child_matrix;  // to the parent's space
  float text_scale_reference = -1;
  pdf::TextPlacement text_placement = {};
};

class CPWL_Wnd : public CPWL_TimerHandler, public pdf::Removable {
 public:
  using Flags = pdf::EventFlags;
  using PointerEvent = pdf::PointerEvent;
  using PointerKind = pdf::PointerKind;

  CPWL_Wnd();
  ~CPWL_Wnd() override;

  virtual const char* GetClassName() const { return "CPWL_Wnd"; }

  // ---- Life ----
  void Create(const CPWL_CreateParams& params);
  void Destroy(bool kill_focus = true);
  bool IsCreated() const { return created_; }
  bool IsVisible() const { return visible_; }
  virtual void SetVisible(bool visible);  // with its children
  virtual void SetOwnVisible(bool visible);
  void Move(const CJXQ_FloatRect& rect, bool reposition, bool repaint);

  // ---- Keys: they go to the focused control ----
  virtual bool OnKeyDown(int key, Flags flags);
  virtual bool OnKeyUp(int key, Flags flags);
  virtual bool OnChar(char32_t character, Flags flags);
  // Shows what an input method writes while it is at work. `caret` counts from the start of the text.
  virtual bool SetCompositionText(std::u16string_view /*text*/, int /*caret*/) { return false; }
  virtual bool ClearComposition() { return false; }

  // The mouse: events go to the control under it, or to the one that has captured it; the wheel to the
  // focused control.
  virtual bool OnPointer(const PointerEvent& event);

  virtual void SetFocus();
  virtual void KillFocus();
  void SetCapture();
  void ReleaseCapture();
  bool IsFocused() const { return router() && router()->focused == this; }
  bool HoldsMouseCapture() const { return IsOnMousePath(this); }
  bool IsOnKeyboardPath(const CPWL_Wnd* control) const;
  bool IsOnMousePath(const CPWL_Wnd* control) const;

  // ---- What children tell their parent ----
  virtual void OnScrolled(float /*y*/) {}                // the user has moved the scroll bar
  virtual void OnButtonPressed(CPWL_Wnd& /*button*/) {}  // one that opens a popup
  virtual void OnItemChosen(CPWL_Wnd& /*list*/) {}

  // ---- Looks ----
  void DrawAppearance(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);  // to the device
  void DrawAppearance(pdf::Canvas& canvas);
  void SetAppearanceState(pdf::ControlState state);  // with its children
  pdf::ControlState GetAppearanceState() const { return state_; }
  void SetChildrenFirst(bool first) { children_first_ = first; }
  // Without a rectangle all of the control is repainted.
  void InvalidateRect(const CJXQ_FloatRect* rect = nullptr);
  virtual void SetCursor();

  virtual void SetTextColor(const pdf::DeviceColor& color) { params_.text_color = color; }
  virtual pdf::DeviceColor GetBackgroundColor() const { return params_.background; }
  virtual pdf::DeviceColor GetBorderColor() const;
  virtual pdf::DeviceColor GetTextColor() const { return params_.text_color; }
  virtual void SetTextStrokeColor(const pdf::DeviceColor& color) { params_.text_stroke_color = color; }
  virtual pdf::DeviceColor GetTextStrokeColor() const { return params_.text_stroke_color; }
  virtual pdf::DeviceColor GetBevelLightColor(CPWL_BorderStyle style) const;
  virtual pdf::DeviceColor GetBevelShadowColor(CPWL_BorderStyle style) const;
  CPWL_BorderStyle GetBorderStyle() const { return params_.border_style; }
  const CPWL_Dash& GetBorderDash() const { return params_.dash; }
  int GetBorderWidth() const { return HasFlag(PWL_STYLE_BORDER) ? params_.border_width : 0; }
  virtual int GetInnerFrameWidth() const { return 0; }
  uint8_t GetTransparency() const { return params_.transparency; }
  void SetTransparency(uint8_t transparency);  // with its children
  virtual float GetFontSize() const { return params_.font_size; }
  virtual void SetFontSize(float size) { params_.font_size = size; }

  // ---- Places ----
  virtual CJXQ_FloatRect GetWindowRect() const { return rect_; }
  virtual CJXQ_FloatRect GetClientRect() const;  // without border and scroll bar
  virtual CJXQ_FloatRect GetFocusRect() const;
  const CJXQ_FloatRect& GetClipRect() const { return clip_; }
  void SetClipRect(const CJXQ_FloatRect& rect) { clip_ = rect.Normalized(); }
  CJXQ_PointF GetCenterPoint() const { return GetClientRect().Center(); }
  CJXQ_FloatRect ParentToChild(const CJXQ_FloatRect& rect) const;
  CJXQ_PointF ParentToChild(CJXQ_PointF point) const;
  CJXQ_Matrix GetChildTransform() const;
  CJXQ_Matrix GetChildToRootMatrix() const;
  CJXQ_Matrix GetWindowMatrix() const;  // to the device
  bool HitTestWindow(CJXQ_PointF point) const;
  bool HitTestClient(CJXQ_PointF point) const;

  // ---- Queries that only some controls override ----
  virtual bool IsModified() const { return false; }  // by the user
  virtual bool IsPopupShown() const { return false; }
  virtual bool IsEditScrollBarShown() const { return false; }
  virtual bool IsListScrollBarShown() const { return false; }

  // ---- The rest of the parameters ----
  const CPWL_CreateParams& GetCreationParams() const { return params_; }
  bool HasFlag(uint32_t flags) const { return (params_.style & flags) != 0; }
  void AddFlag(uint32_t flags) { params_.style |= flags; }
  void RemoveFlag(uint32_t flags) { params_.style &= ~flags; }
  bool IsReadOnly() const { return HasFlag(PWL_STYLE_READONLY); }
  CJXQ_SystemHandler* GetSystemHandler() const override { return params_.system_handler; }
  IJXQ_Edit_FontMap* GetFontMap() const { return params_.font_map; }
  IPWL_Provider* GetProvider() const { return params_.provider; }
  IPWL_FocusHandler* GetFocusHandler() const { return params_.focus_handler; }
  CPWL_Wnd* GetParentWindow() const { return params_.parent; }
  const pdf::AttachedWidget* GetAttachedData() const { return params_.attached; }
  CPWL_ScrollBar* GetVScrollBar() const { return HasFlag(PWL_STYLE_VSCROLL) ? scroll_bar_ : nullptr; }

  static bool IsShiftKeyDown(Flags flags) { return (flags & pdf::kShiftKey) != 0; }
  static bool IsCtrlKeyDown(Flags flags) { return (flags & pdf::kCtrlKey) != 0; }
  static bool IsAltKeyDown(Flags flags) { return (flags & pdf::kAltKey) != 0; }

 protected:
  virtual void OnCreate(CPWL_CreateParams& /*params*/) {}  // may change them
  virtual void CreateChildren(const CPWL_CreateParams& /*params*/) {}
  virtual void OnCreated() {}
  virtual void OnDestroy() {}
  virtual void RepositionChildren();
  virtual void OnSetFocus() {}
  virtual void OnKillFocus() {}
  // Draws what lies below the children.
  virtual void Draw(pdf::Canvas& canvas);

  // The child is owned by this control. It must be created after whatever it must know first.
  template <class T>
  T* AddChild(std::unique_ptr<T> child, CPWL_CreateParams params) {
    T* const added = child.get();
    children_.push_back(std::move(child));
    params.parent = this;
    added->Create(params);
    return added;
  }

  // ---- Parts of looks ----
  pdf::WidgetBorder GetBorder() const;
  // The colour that marks a field as one to fill in.
  void DrawFieldHighlight(pdf::Canvas& canvas);
  // A frame around the field in use. Shows on the screen only.
  static void DrawBoundsHint(pdf::Canvas& canvas, const CJXQ_FloatRect& rect);
  // Leaves it to the host to mark a selected area. False if it does not.
  bool ReportSelection(const CJXQ_FloatRect& rect);
  // The host's own colours for the widget in a state; where it has none, those of the program.
  bool HasStateFillColor(pdf::ControlState state) const;
  bool HasStateBorderColor(pdf::ControlState state) const;
  bool HasStateColor(pdf::ControlState state) const;  // either
  struct StateColor {
    pdf::DeviceColor color;
    uint8_t alpha = 0;
  };
  StateColor GetStateFillColor(pdf::ControlState state) const;
  StateColor GetStateBorderColor(pdf::ControlState state) const;

 private:
  CPWL_InputRouter* router() const { return params_.router.get(); }
  bool TakesInput() const { return created_ && visible_; }
  CPWL_Wnd* ChildOn(const CPWL_InputRouter::Path& path) const;
  CPWL_Wnd* NextForKeys() const;
  CPWL_InputRouter::Path PathToRoot();

  std::vector<std::unique_ptr<CPWL_Wnd>> children_;
  CPWL_CreateParams params_;
  CPWL_ScrollBar* scroll_bar_ = nullptr;  // one of the children
  CJXQ_FloatRect rect_, clip_;
  pdf::ControlState state_ = pdf::ControlState::Normal;
  bool created_ = false;
  bool visible_ = false;
  bool children_first_ = false;
};

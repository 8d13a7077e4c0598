#pragma once

// Edits page content. The manager owns the handles of all open pages and an editor for each kind of object,
// knows what is being edited, and passes events to it. There is one for each environment:
//
//   CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(environment);
//   environment.EnvGetSDKDocument().SetEditMode(pdf::EditMode::Content);
//   manager.OnPointerDown(view, 0, point);

#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

#include "editors/clipboard/edit_clipboard.h"
#include "editors/fwd.h"
#include "editors/handles/handle_registry.h"
#include "editors/handles/layer_order.h"
#include "editors/manager/editor_base.h"
#include "editors/manager/overlay.h"
#include "editors/undo/undo_recorder.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/page_editor.h"

class CJXQPDF_EditFormatState;

namespace layout {
struct PublisherNotice;
}

namespace editors {

class PageSession;

// Which objects have a frame. Selected ones have one in both of the latter modes.
enum class FrameMode { None = 0, All = 1, HoveredOnly = 2 };

// What a drag changes.
enum class DragKind { None, Move, Rotate, Resize, ControlPoint, TableBorder };
// What the selection rectangle selects while the user draws it with the pointer.
enum class Band { None, Page, Cells, Rows, Columns };

// The tools of the application, as CPDFSDK_FormFillDoc::GetEditTool returns them.
namespace tool {
inline constexpr int kNone = 0;
inline constexpr int kText = 4;                                // a click begins a new text
inline constexpr int kFirstForPaths = 22, kLastForPaths = 25;  // only paths can be selected
inline constexpr int kSwallow = 26;                            // a press does nothing
}  // namespace tool
bool IsPathTool(const CPDFSDK_ViewPage& page);

// Knows which text shows a caret.
class TextCaretState {
 public:
  void Show(CJXQPDF_EditHandle& text) { text_ = text.weak_from_this(); }
  void ResetForPage(const CPDFSDK_ViewPage* page);
  void HideCaret(CJXQPDF_EditDrawDevice& device);

 private:
  std::weak_ptr<CJXQPDF_EditHandle> text_;
};

// Every operation that is called from outside of the editors begins with one. It holds the lock; at the end
// of the outermost scope the frames of changed pages are shown anew.
class [[nodiscard]] EditScope {
 public:
  explicit EditScope(CJXQPDF_EditManager& manager);
  EditScope(const EditScope&) = delete;
  EditScope& operator=(const EditScope&) = delete;
  ~EditScope();

 private:
  const std::lock_guard<std::recursive_mutex> lock_;
  const pdf::EventScope events_;
  CJXQPDF_EditManager& manager_;
};

}  // namespace editors

class CJXQPDF_EditManager final : public CJXQPDF_EditDrawDevice, public pdf::PageEditor {
 public:
  using Handle = CJXQPDF_EditHandle;

  explicit CJXQPDF_EditManager(CPDFDoc_Environment& environment);
  ~CJXQPDF_EditManager() override;

  std::recursive_mutex& GetMutex() const;

  // ---- Its parts ----
  void CreateEditors();  // one for each kind; see editor_kinds.cpp
  // Returns null for a kind without an editor.
  IJXQPDF_EditorBase* GetEditorByKind(editors::Kind kind) const;
  IJXQPDF_EditorBase* GetEditorOf(const Handle* handle) const {
    return handle ? GetEditorByKind(handle->kind) : nullptr;
  }
  void SetEditor(editors::Kind kind, std::unique_ptr<IJXQPDF_EditorBase> editor);
  EditHandleRegistry& GetRegistry() { return registry_; }
  const EditHandleRegistry& GetRegistry() const { return registry_; }
  EditHandleLayerOrder& GetLayerOrder() { return layer_order_; }
  EditUndoRecorder& GetUndoRecorder() { return undo_recorder_; }
  EditClipboard& GetClipboard() { return *clipboard_; }
  CJXQPDF_MixedEditHandle& GetMultiSelection() { return *multi_selection_; }
  CJXQPDF_EditFormatState& GetFormatState() { return *format_state_; }
  editors::TextCaretState& GetTextCaret() { return caret_; }

  // ---- Permissions ----
  // Whether the document's security settings let its reader change it, or copy from it.
  bool MayModify() const;
  bool MayCopy() const;

  // ---- Focus, hover, selection ----
  Handle* GetFocusHandle() const { return focus_.lock().get(); }
  Handle* GetHoverHandle() const { return hover_.lock().get(); }
  // With `force` the application is told about the selection even if the handle has the focus already.
  void SetFocusHandle(Handle* handle, bool force = false);
  void ClearHover(bool refresh);
  void DropFocus(CPDFSDK_ViewPage* page, bool keep_hover);
  // Selects all objects of a kind, or of all kinds.
  bool SelectAllOnPage(CPDFSDK_ViewPage* page, std::optional<editors::Kind> kind = {});
  bool DeselectAllOnPage(CPDFSDK_ViewPage* page);
  // Takes all objects of a page from the reach of the user, or gives them back. The page shows them as ever.
  bool ToggleHidden(CPDFSDK_ViewPage* page);
  pdf::SelectionKind GetSelectionKind() const;
  editors::FrameMode GetFrameMode() const { return frame_mode_; }
  void SetFrameMode(editors::FrameMode mode) { frame_mode_ = mode; }
  // Returns true for null and for an invalid handle as well.
  bool CanEditHandle(Handle* handle) const;
  bool IsPageModified(const CPDFSDK_ViewPage* page) const;
  CPDFSDK_ViewPage* GetLastPointerPage() const { return last_page_; }
  void SetLastPointerPage(CPDFSDK_ViewPage* page) { last_page_ = page; }
  CJXQ_PointF GetLastPointerPoint() const { return last_point_; }
  bool IsPointerDown() const { return button_down_; }
  // Returns what the pointer selects now. Where tables have markers, rows and columns count until the next
  // press.
  editors::Band GetBand() const { return band_ == editors::Band::None ? last_lines_ : band_; }

  // ---- Clip paths. While one is edited, its editor handles the keys and sets the cursor. ----
  bool IsClipEditing() const { return clip_editing_; }
  void SetClipEditing(bool editing) { clip_editing_ = editing; }
  void EndClipEditing();
  // The same on this page. Returns false if none was edited there.
  bool PageViewRunEditCommand(const CPDFSDK_ViewPage& page);

  // ---- The life of a page ----
  // Makes the handles of a page, unless they were made before. Every event of a page begins with this.
  void OpenPage(CPDFSDK_ViewPage& page);
  // By which the watermarks of a journal are known on pages that are opened from now on. It must outlive the
  // manager; null for none.
  void SetPublisherNotice(const layout::PublisherNotice* notice) { publisher_notice_ = notice; }
  const layout::PublisherNotice* GetPublisherNotice() const { return publisher_notice_; }
  // Returns whether an object is an underline or the like, which is edited with its text, or a ruling.
  bool IsTextDecoration(const CPDFSDK_ViewPage& page, const CJXQPDF_PageObject& object) const;
  // Writes the content of all edited pages. Must be called before pages are saved, printed or read.
  bool WriteEditedPages();
  bool ReleasePage(CPDFSDK_ViewPage* page);
  bool ForgetPage(CPDFSDK_ViewPage* page);
  bool EndInteraction();
  bool OnToolLeft(CPDFSDK_ViewPage* page);
  bool OnToolChanged(CPDFSDK_ViewPage* page);

  // ---- Showing ----
  void RefreshPageFrames(CPDFSDK_ViewPage* page);
  bool CancelTracking();
  // Gives up the selection rectangle. The drag that drew it has made a new shape instead.
  void DropBand();

  // ---- Input. Points are in page coordinates. All return whether the event was used. ----
  bool OnPointerMove(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnPointerDown(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnPointerUp(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnSecondaryDown(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnSecondaryUp(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnKeyDown(CPDFSDK_ViewPage* page, int key, pdf::EventFlags flags);
  bool OnDoubleClick(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnTripleClick(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point);
  bool OnText(CPDFSDK_ViewPage* page, std::u16string_view text, bool composing = false, int cursor = 0);
  bool OnTextWithFont(CPDFSDK_ViewPage* page, std::u16string_view font, std::u16string_view text);
  bool OnRotateByAngle(CPDFSDK_ViewPage* page, float degrees, bool active);
  bool CanEditAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point);

  // ---- For the page views ----
  void Draw(CPDFSDK_ViewPage& page, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
            const CJXQPDF_RenderOptions& options) override;
  void EndEditing(CPDFSDK_ViewPage& page) override;
  void OnToolChosen(CPDFSDK_ViewPage& page) override { OnToolChanged(&page); }
  bool OnPointer(CPDFSDK_ViewPage& page, const pdf::PointerEvent& event) override;
  bool OnKeyDown(CPDFSDK_ViewPage& page, int key, pdf::EventFlags flags) override {
    return OnKeyDown(&page, key, flags);
  }
  // Takes Enter and Tab as text. Ignores other control characters, since OnKeyDown has handled their keys.
  bool OnChar(CPDFSDK_ViewPage& page, char32_t character, pdf::EventFlags flags) override;
  void OnViewClosing(CPDFSDK_ViewPage& page) override { ReleasePage(&page); }
  bool RouteEdit(CPDFSDK_ViewPage& page) override { return PageViewRunEditCommand(page); }
  std::shared_ptr<void> Suspend(CPDFSDK_ViewPage& page) override;
  void Resume(CPDFSDK_ViewPage& page, const std::shared_ptr<void>& suspended) override;

 private:
  friend class editors::EditScope;

  // Returns what an event handler must return at once, because the page is not open for editing; nothing if
  // the event is to be handled.
  std::optional<bool> AnswerAtOnce(const CPDFSDK_ViewPage* page) const;
  void ShowFrames(CPDFSDK_ViewPage& page);
  EditHandleRegistry::Handles ShowHidden(CPDFSDK_ViewPage* page);  // returns what was hidden
  void PostTrackingEnded() const;

  // ---- pointer_input.cpp ----
  struct Started {
    bool handled = false;  // the press hit this handle
    bool started = false;  // it also began a drag or a selection
  };
  Started BeginTracking(CPDFSDK_ViewPage& page, Handle& handle, pdf::EventFlags flags, CJXQ_PointF point,
                        bool notify, Handle* other = nullptr);
  bool BeginTableZone(Handle& handle, IJXQPDF_EditorBase& editor, CJXQ_PointF point);
  void Track(CPDFSDK_ViewPage& page, CJXQ_PointF point, pdf::EventFlags flags, editors::Phase phase);
  bool FinishTracking(CPDFSDK_ViewPage* page, CJXQ_PointF point, pdf::EventFlags flags);
  bool PressFocus(CPDFSDK_ViewPage& page, Handle* focus, Handle* under, pdf::EventFlags flags,
                  CJXQ_PointF point);
  bool PressHandle(CPDFSDK_ViewPage& page, Handle& handle, pdf::EventFlags flags, CJXQ_PointF point,
                   bool primary);
  bool MakeTextAt(CPDFSDK_ViewPage& page, CJXQ_PointF point);
  std::optional<Handle*> FindClicked(CPDFSDK_ViewPage& page, CJXQ_PointF release) const;
  void Hover(CPDFSDK_ViewPage& page, pdf::EventFlags flags, CJXQ_PointF point);
  bool IsPointerBlocked(const CPDFSDK_ViewPage& page, const Handle* handle, CJXQ_PointF point) const;
  Handle* HitHandleForTool(CPDFSDK_ViewPage& page, CJXQ_PointF point) const;
  bool FocusHandleAt(CPDFSDK_ViewPage& page, CJXQ_PointF point);

  // ---- selection_band.cpp ----
  bool BeginBand(CJXQ_PointF point);
  bool TrackBand(CPDFSDK_ViewPage& page, CJXQ_PointF point, pdf::EventFlags flags);
  void EndBand(CPDFSDK_ViewPage* page);
  void FocusSelection();

  // ---- keys.cpp ----
  bool OnKeyInText(CPDFSDK_ViewPage& page, Handle& focus, int key, pdf::EventFlags flags);
  bool OnKeyOnObject(CPDFSDK_ViewPage& page, Handle& focus, int key, pdf::EventFlags flags);
  bool PasteOnPage(CPDFSDK_ViewPage& page, pdf::EventFlags flags);
  void MoveByOne(CPDFSDK_ViewPage& page, Handle& focus, int key);
  void FocusNeighbour(CPDFSDK_ViewPage& page, Handle& focus, EditHandleRegistry::Neighbour which);

  // ---- cursors.cpp ----
  void UpdateCursor(CPDFSDK_ViewPage& page, Handle* handle, CJXQ_PointF point, pdf::EventFlags flags);
  std::optional<int> CursorFor(CPDFSDK_ViewPage& page, Handle& handle, CJXQ_PointF point) const;
  bool SetToolCursor(const CPDFSDK_ViewPage& page) const;

  EditHandleRegistry registry_{*this};
  EditHandleLayerOrder layer_order_{registry_};
  EditUndoRecorder undo_recorder_;
  const std::unique_ptr<EditClipboard> clipboard_;
  std::shared_ptr<CJXQPDF_MixedEditHandle> multi_selection_;
  std::array<std::unique_ptr<IJXQPDF_EditorBase>, editors::kKindCount> editors_;
  std::unique_ptr<CJXQPDF_EditFormatState> format_state_;
  std::unique_ptr<editors::PageSession> session_;
  editors::TextCaretState caret_;

  std::weak_ptr<Handle> focus_, hover_;
  editors::FrameMode frame_mode_ = editors::FrameMode::All;
  const layout::PublisherNotice* publisher_notice_ = nullptr;
  bool clip_editing_ = false;
  int scopes_ = 0;
  std::set<CPDFSDK_ViewPage*> stale_frames_;  // shown anew at the end of the event
  bool keeps_boxes_ = false;                  // the event moves the pointer only: no object changes its place

  // The state of the pointer. Pointers to pages are reset when a page closes.
  bool button_down_ = false;
  editors::DragKind drag_ = editors::DragKind::None;
  int drag_index_ = -1;  // of the grip or the control point
  editors::TableBorderHit table_border_;
  editors::Band band_ = editors::Band::None;
  CJXQ_FloatRect band_rect_;
  editors::Band last_lines_ = editors::Band::None;
  int band_line_ = 0;  // the row or column on which the selection began
  bool is_table_line_pressed_ = false;
  CPDFSDK_ViewPage* press_page_ = nullptr;
  CPDFSDK_ViewPage* last_page_ = nullptr;
  CJXQ_PointF press_point_, last_point_;
  bool was_tool_changed_ = false;  // since editing began
};

// Returns the manager of the environment, which is created when it is first needed.
CJXQPDF_EditManager& FormFillEnvGetEditManager(CPDFDoc_Environment& environment);

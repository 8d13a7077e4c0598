#pragma once

// Editing of page content: owns the handles of all open pages and an editor for each kind of thing, knows
// what is being edited, and leads events to it. One for each environment:
//
//   CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(environment);
//   environment.EnvGetSDKDocument().SetEditMode(pdf::EditMode::Content);
//   manager.OnPointerDown(view, 0, point);

#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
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

namespace editors {

class PageSession;

// Which frames are shown.
enum class FrameMode { None = 0, All = 1, Selected = 2 };

// The drag under way, and what it has hold of.
enum class Drag { None, Move, Rotate, Resize, ControlPoint, TableBorder };
enum class Band { None = -1, Page = 0, Cells = 1, Rows = 2, Columns = 3 };

// Stands at every way into the editors. Holds the lock, and refreshes the frames of the pages that have
// changed once the outermost scope ends.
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
  // Null for a kind without an editor.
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
  void SetClipboard(std::unique_ptr<EditClipboard> clipboard) { clipboard_ = std::move(clipboard); }
  CJXQPDF_MixedEditHandle& GetMultiSelection() { return *multi_selection_; }
  CJXQPDF_EditFormatState& GetFormatState() { return *format_state_; }

  // ---- Permissions ----
  // The document may forbid these to its reader. Asked here, and nowhere else.
  bool MayModify() const;
  bool MayCopy() const;
  bool MayAnnotate() const;

  // ---- Focus, hover, selection ----
  Handle* GetFocusHandle() const { return focus_.lock().get(); }
  Handle* GetHoverHandle() const { return hover_.lock().get(); }
  // `force` reports the selection again even if the handle has the focus already.
  void SetFocusHandle(Handle* handle, bool force = false);
  void ClearHover(bool refresh);
  void DropFocus(CPDFSDK_ViewPage* page, bool keep_hover);
  // Nothing stands for all kinds.
  bool SelectAllOnPage(CPDFSDK_ViewPage* page, std::optional<editors::Kind> kind = {});
  bool DeselectAllOnPage(CPDFSDK_ViewPage* page);
  pdf::SelectionKind GetSelectionKind() const;
  editors::FrameMode GetFrameMode() const { return frame_mode_; }
  void SetFrameMode(editors::FrameMode mode) { frame_mode_ = mode; }
  // Also true for null and for an invalid handle.
  bool CanEditHandle(Handle* handle) const;
  bool IsPageModified(const CPDFSDK_ViewPage* page) const;
  CPDFSDK_ViewPage* GetLastPointerPage() const { return last_page_; }
  void SetLastPointerPage(CPDFSDK_ViewPage* page) { last_page_ = page; }

  // ---- Clip paths: while one is edited, the keys and the cursor are its editor's ----
  bool IsClipEditing() const { return clip_editing_; }
  void SetClipEditing(bool editing) { clip_editing_ = editing; }
  void EndClipEditing();

  // ---- The life of a page ----
  // Finds what can be edited there, unless that was done already. Every event of a page does it.
  void OpenPage(CPDFSDK_ViewPage& page);
  // Writes the content of all pages that were edited. To be called before anybody saves, prints or reads
  // them.
  bool WriteEditedPages();
  bool ReleasePage(CPDFSDK_ViewPage* page);
  bool ForgetPage(CPDFSDK_ViewPage* page);
  bool EndInteraction();
  bool OnToolLeft(CPDFSDK_ViewPage* page);
  bool OnToolChanged(CPDFSDK_ViewPage* page);
  bool ToggleHidden(CPDFSDK_ViewPage* page);

  // ---- Showing ----
  void RefreshPageFrames(CPDFSDK_ViewPage* page);
  bool CancelTracking();

  // ---- Input. Points are in page coordinates; all answer whether the event was used. ----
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
  void EndEditing(CPDFSDK_ViewPage& page) override { OnToolLeft(&page); }
  void OnViewClosing(CPDFSDK_ViewPage& page) override { ReleasePage(&page); }

 private:
  friend class editors::EditScope;

  EditHandleRegistry registry_{*this};
  EditHandleLayerOrder layer_order_{registry_};
  EditUndoRecorder undo_recorder_;
  std::unique_ptr<EditClipboard> clipboard_;
  std::shared_ptr<CJXQPDF_MixedEditHandle> multi_selection_;
  std::array<std::unique_ptr<IJXQPDF_EditorBase>, editors::kKindCount> editors_;
  std::unique_ptr<CJXQPDF_EditFormatState> format_state_;
  std::unique_ptr<editors::PageSession> session_;

  std::weak_ptr<Handle> focus_, hover_;
  editors::FrameMode frame_mode_ = editors::FrameMode::All;
  bool clip_editing_ = false;
  CPDFSDK_ViewPage* last_page_ = nullptr;
};

// Makes it if there is none.
CJXQPDF_EditManager& FormFillEnvGetEditManager(CPDFDoc_Environment& environment);

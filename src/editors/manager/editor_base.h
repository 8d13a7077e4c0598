#pragma once

// What an editor of one kind of thing can do. The manager makes one of each kind and hands it whichever
// handle is being edited. An editor overrides what its kind does differently; all else has a body here or is
// refused.
//
// Operations answer whether they have done, or found, what they were asked for. `record` makes a change one
// step that can be undone; undoing calls the same operations without it.

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "editors/fwd.h"
#include "editors/handles/edit_handle.h"
#include "editors/manager/overlay.h"
#include "editors/manager/snapping.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/field_event.h"

class CJXQ_RenderDevice;
struct CJXQPDF_RenderOptions;

namespace editors {

// What a tracker is told.
enum class Phase { Press = 0, Drag = 1, Release = 2, Cancel = 3 };

enum class LayerMove { BringToFront = 0, SendToBack = 1, SendBackward = 2, BringForward = 3 };

// Both: of the page's box.
enum class PageAlignment { Top = 0, Middle = 1, Bottom = 2, Left = 3, Centre = 4, Right = 5, Both = 6 };

// What the application asks an editor to do: each kind has its own record, which derives from this. The mask
// says which of its members apply; see run_command.h.
struct EditCommand {
  explicit EditCommand(uint32_t steps = 0) : mask(steps) {}
  virtual ~EditCommand() = default;
  uint32_t mask;
};
// What it wants to know. The editor fills in what the mask asks for.
struct EditProperties {
  explicit EditProperties(uint32_t wanted = 0) : mask(wanted) {}
  virtual ~EditProperties() = default;
  // For what several things have in common: null and true where nobody asks.
  virtual std::unique_ptr<EditProperties> Clone() const { return nullptr; }
  virtual bool AgreesWith(const EditProperties&) const { return true; }
  uint32_t mask;
};

// A line of a table that is under the pointer or being dragged.
struct TableBorderHit {
  int first = -1, second = -1;
  float from = 0, to = 0;
  int direction = 0;  // bit 0
  CJXQ_PointF point;
};

// What things are aligned with. A single thing knows only the page.
enum class AlignmentReference { Selection = 0, Page = 1, LastMember = 2 };

// Lines and cells of a table under the pointer.
enum class TableZone {
  RowSelector,
  ColumnSelector,
  RowStart,
  RowEnd,
  ColumnStart,
  ColumnEnd,
  RowLine,
  ColumnLine,
  RowHeader,
  ColumnHeader,
};

// Device and matrix of a page that is being painted.
struct Painting {
  CJXQ_RenderDevice& device;
  const CJXQ_Matrix& page_to_device;
  const CJXQPDF_RenderOptions& options;
};

}  // namespace editors

class IJXQPDF_EditorBase : public CJXQPDF_EditDrawDevice {
 public:
  using Handle = CJXQPDF_EditHandle;
  using HandlePtr = std::shared_ptr<CJXQPDF_EditHandle>;

  // Without a manager nothing sticks and nothing can be undone.
  IJXQPDF_EditorBase(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager);
  IJXQPDF_EditorBase(const IJXQPDF_EditorBase&) = delete;
  IJXQPDF_EditorBase& operator=(const IJXQPDF_EditorBase&) = delete;
  ~IJXQPDF_EditorBase() override;

  CJXQPDF_EditManager* GetManager() const { return manager_; }

  // ---- Handles of a page ----
  // Makes all handles of this kind anew.
  virtual bool RebuildPageHandles(CPDFSDK_ViewPage*) { return false; }
  // Makes handles for the blocks of text that were found on the page.
  virtual void AddTextHandles(CPDFSDK_ViewPage&, std::vector<TextBoxBlock>) {}
  virtual bool AddHandlesForObjects(CPDFSDK_ViewPage*, CJXQPDF_PageObject*) { return false; }
  // A copy of the handle's object that is on no page yet.
  virtual HandlePtr CreateEditHandle(Handle*) { return nullptr; }
  // An empty block of text.
  virtual HandlePtr CreateTextBlockAt(CPDFSDK_ViewPage&, CJXQ_PointF) { return nullptr; }
  virtual CPDFSDK_ViewPage* GetHandlePage(Handle* handle) const;

  // ---- Showing ----
  // Paints a handle that the page itself does not show. Null: only the scale has changed.
  virtual bool Draw(Handle* handle, CPDFSDK_ViewPage* page, const editors::Painting* painting, float scale);
  virtual bool DrawTrackingOutline(CPDFSDK_ViewPage* page, Handle* handle, uint32_t colour);
  virtual bool DrawHandle(CPDFSDK_ViewPage* page, Handle* handle);
  virtual bool ShowsFrame(Handle* handle) const;
  // What is selected within the handle that has the focus, for the application to paint.
  virtual void AddSelectionFrames(Handle&, std::vector<pdf::EditFrameRecord>&) {}
  // Makes the application show the handle; `notify` makes it the focus too and repaints `rect` with it.
  virtual bool ScrollIntoView(Handle* handle, const CJXQ_FloatRect& rect, bool notify);

  // ---- Commands ----
  virtual bool ApplyEdits(Handle* handle) = 0;  // writes what was edited back to the page
  virtual bool QueryProperties(Handle* handle, editors::EditProperties& properties) = 0;
  virtual bool ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                              CPDFSDK_ViewPage* page) = 0;
  virtual bool ReleaseObjectResources(Handle*) { return true; }

  // ---- Drags ----
  virtual bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                         bool snaps);
  virtual bool TrackResize(Handle* handle, CJXQ_PointF point, int grip, editors::Phase phase,
                           bool keep_ratio);
  // `free` does not round to whole degrees, and does not report the angle.
  virtual bool TrackRotate(Handle* handle, CJXQ_PointF point, const CJXQ_FloatRect& rect,
                           editors::Phase phase, bool free);
  virtual bool TrackRotateAngle(Handle* handle, float angle, const CJXQ_FloatRect& rect, editors::Phase phase,
                                bool free);
  virtual bool TrackControlPoint(Handle*, CJXQ_PointF, int /*index*/, editors::Phase) { return true; }
  virtual bool TrackTableBorder(Handle*, CJXQ_PointF, editors::TableBorderHit&, editors::Phase, bool) {
    return false;
  }

  // ---- Changes of an object ----
  virtual bool ChangeLayer(Handle* handle, editors::LayerMove move);
  virtual bool Rotate(Handle* handle, float degrees, const CJXQ_FloatRect& centre,
                      const CJXQ_FloatRect& text_rect, bool bind_to_table, bool record);
  virtual bool Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to,
                      bool bind_to_table, bool record);
  virtual bool Flip(Handle* handle, bool vertical, bool record);
  virtual bool SetOpacity(Handle*, float /*opacity*/, bool /*record*/) { return false; }
  virtual std::optional<float> GetOpacity(Handle*) { return {}; }
  // Moves the object, without its clip, and answers by how much in its own space.
  virtual std::optional<CJXQ_PointF> MeasureOffset(Handle* handle, const CJXQ_FloatRect& target);
  virtual bool Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, bool record);
  // The handle of the copy on the other page.
  virtual HandlePtr MoveToPage(Handle* handle, const CJXQ_FloatRect& target, CPDFSDK_ViewPage* page);
  // `index` receives where the object was in its list.
  virtual bool Delete(Handle* handle, bool mark, bool record, size_t* index = nullptr);
  virtual bool RestoreObject(Handle* handle, size_t index, bool keep_layer);
  virtual bool DeleteObject(Handle* handle, bool flag = false);
  virtual bool AlignToPage(Handle* handle, editors::PageAlignment alignment, editors::AlignmentReference to);
  virtual bool AlignByCommand(Handle* handle, int command, editors::AlignmentReference to);

  // ---- What lies under the pointer ----
  virtual bool HitTestObject(Handle* handle, CJXQ_PointF point);
  virtual bool HitMoveArea(Handle* handle, CJXQ_PointF point);  // the band along the frame
  virtual bool HitMoveAreaAt(Handle* handle, CJXQ_PointF point) { return HitMoveArea(handle, point); }
  virtual bool HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point);
  virtual std::optional<int> HitGrip(Handle* handle, CJXQ_PointF point);
  virtual std::optional<int> HitControlPoint(Handle*, CJXQ_PointF) { return {}; }
  virtual bool IsControlPointMode() const { return false; }
  // The index of the row or column.
  virtual std::optional<int> HitTableZone(Handle*, CJXQ_PointF, editors::TableZone) { return {}; }
  struct Cell {
    int row, column;
  };
  virtual std::optional<Cell> HitTableCell(Handle*, CJXQ_PointF) { return {}; }
  virtual std::optional<editors::TableBorderHit> HitTableBorder(Handle*, CJXQ_PointF) { return {}; }
  // Into the space in which the object stands upright.
  virtual CJXQ_PointF MapPointToObject(Handle*, CJXQ_PointF point) const { return point; }

  // ---- Tables; see the table editor ----
  virtual bool SelectTableLines(Handle*, CJXQ_PointF, bool /*rows*/, bool /*first*/) { return false; }
  // What a press on the zone, cell or band of cells selects.
  virtual bool SelectTableZone(Handle*, editors::TableZone, int /*index*/, bool /*extend*/) { return false; }
  virtual bool SelectTableCells(Handle*, const CJXQ_FloatRect& /*band*/) { return false; }
  virtual bool SelectTableCell(Handle*, Cell) { return false; }
  virtual bool ResetTableSelection(Handle*) { return false; }
  virtual bool HasTableSelectionAt(Handle*, CJXQ_PointF) { return false; }
  virtual bool FinishTableSelection(Handle*) { return false; }
  virtual bool PlaceCaretInTable(Handle*, CJXQ_PointF) { return false; }
  virtual bool ShowTableHover(Handle*) { return false; }
  virtual bool UpdateTableBinding(Handle* /*table, or null*/, Handle*) { return false; }
  virtual std::unique_ptr<IJXQPDF_EditUndoRedo> MakeTableBindUndo(Handle& /*table*/, Handle&,
                                                                  bool /*contained*/) {
    return nullptr;
  }
  virtual bool IsInTableCell(Handle*) const { return false; }

  // ---- Text ----
  virtual bool HasTextInput() const { return true; }
  virtual bool OnHomeKey(Handle*, pdf::EventFlags) { return true; }
  virtual bool OnEndKey(Handle*, pdf::EventFlags) { return true; }
  virtual bool OnArrowKey(Handle*, int /*key*/, pdf::EventFlags) { return true; }
  virtual bool OnBackDelete(Handle*) { return true; }
  virtual bool SelectAll(Handle*) { return true; }
  virtual bool SetCaretVisible(Handle*, bool) { return false; }
  virtual bool InsertText(Handle*, std::u16string_view) { return true; }
  virtual bool InsertTextWithFont(Handle*, std::u16string_view /*font*/, std::u16string_view) { return true; }
  virtual bool SetCompositionText(Handle*, std::u16string_view, int /*cursor*/) { return true; }
  // Of what is selected in it, or of all, as a clipboard takes it.
  virtual std::u16string GetCopyHtml(Handle*) { return {}; }
  virtual bool OnPointerDragInObject(Handle*, CJXQ_PointF, pdf::EventFlags, bool /*moving*/,
                                     bool /*pressed*/) {
    return true;
  }
  virtual bool OnPointerDownInObject(Handle*, pdf::EventFlags, CJXQ_PointF) { return true; }
  virtual bool OnDoubleClick(Handle*, pdf::EventFlags, CJXQ_PointF) { return true; }
  virtual bool OnTripleClick(Handle*, pdf::EventFlags, CJXQ_PointF) { return true; }

  // ---- The life of an edit ----
  virtual bool CanEdit(Handle* handle) const;
  virtual bool CanRotate() const { return true; }
  virtual bool SelectHandle(Handle*, bool /*flag*/) { return true; }
  virtual bool BeginTrack(Handle*) { return true; }
  virtual bool DeselectHandle(Handle*, bool /*flag*/) { return true; }
  virtual bool SetEditing(Handle*, bool) { return true; }
  // Puts back on the page what was taken off for editing, as it was.
  virtual bool ReleaseHandleEdits(Handle*) { return true; }
  // The page view is closing.
  virtual bool CommitHandle(Handle*) { return true; }

  // Makes the handle the focus; null takes the focus away.
  virtual void NotifyChanged(Handle* handle);
  // The item may be null. False if it was not recorded.
  virtual bool RecordUndo(CPDFSDK_ViewPage* page, std::unique_ptr<IJXQPDF_EditUndoRedo> item,
                          editors::Kind kind, bool at_front = false);
  virtual bool MarkDirty(CPDFSDK_ViewPage* page, editors::Kind kind);

  // ---- What editors share ----
  Handle* GetFocusHandle() const;
  // While several things are changed at once: whoever does that repaints.
  bool IsBatchMode() const;
  void BeginUndoGroup();
  void EndUndoGroup(bool reverse_undo, bool last_item_last);
  bool SetPageModified(CPDFSDK_ViewPage* page, bool modified);
  bool GetPageModified(const CPDFSDK_ViewPage* page) const;
  void ForgetPage(const CPDFSDK_ViewPage* page);
  // For things that lie over a table: they move with it.
  bool UpdateTableBindingFor(Handle* handle, bool record);
  std::optional<editors::Outline> GetLastOutline(const Handle* handle) const;

  void SetScriptReports(bool on) { script_reports_ = on; }
  void ReportScriptResult(std::string_view name, bool ok) const;
  void ReportScriptEvent(const std::map<std::string, std::string>& report) const;

  // Whole degrees, 0 to 359: by how much the centre sees `other` ahead of `point`, counter-clockwise.
  static float AngleBetween(CJXQ_PointF point, CJXQ_PointF other, CJXQ_PointF centre);
  // The same angle as users are told it, from -179 to 180.
  static int ShownAngle(int degrees) { return degrees > 180 ? (degrees - 181) % 360 - 179 : degrees; }
  static int MatrixAngle(const CJXQPDF_PageObject& object);
  // Moves the dragged corner so that the rectangle keeps its ratio. False for a grip that is no corner, and
  // for an empty rectangle.
  static bool ConstrainAspect(const CJXQ_FloatRect& rect, int grip, CJXQ_PointF& point);
  // Subtracts what brings the rectangle onto the box.
  static void ApplyAlignDelta(editors::PageAlignment alignment, const CJXQ_FloatRect& box,
                              const CJXQ_FloatRect& rect, CJXQ_PointF& delta);

  // ---- Who else uses a resource? ----
  bool IsResourcesShared(const CJXQPDF_PageObjects* holder);
  bool IsResourceObjectShared(const CJXQPDF_Object* object, std::string_view category, bool any_use);
  void RemoveResourceEntry(CJXQPDF_PageObjects* holder, const CJXQPDF_Object* object,
                           std::string_view category);
  std::string AddPageResource(CJXQPDF_PageObjects& holder, const CJXQPDF_Object& object,
                              std::string_view category);

 protected:
  // Shows where the handle is being dragged to, unless several things are.
  void PostOutline(Handle* handle, const editors::Outline& outline, bool draw);
  // Returns where the pointer, which is at `point` now, has moved the object. `by` is in the object's own
  // space, `page` where it may snap to others.
  CJXQ_FloatRect FollowPointer(const CPDFSDK_ViewPage* page, Handle& handle, CJXQ_PointF point,
                               CJXQ_PointF by, bool snaps);
  void ResetDrag(Handle* handle);

  std::optional<CJXQ_PointF> press_point_;  // of the drag under way
  std::vector<editors::Outline> outlines_;
  float rotation_ = 0;  // degrees of the drag under way
  std::unique_ptr<CJXQPDF_EditAlignment> alignment_;
  // The resources of pages that several pages have, by object number, as long as the document has so many
  // pages.
  std::map<uint32_t, bool> shared_resources_;
  int shared_resources_pages_ = -1;

 private:
  CJXQPDF_EditManager* const manager_;
  std::map<const CPDFSDK_ViewPage*, bool> page_modified_;
  bool script_reports_ = true;
};

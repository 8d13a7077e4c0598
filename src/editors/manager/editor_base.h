#pragma once

// The interface of editors, each of which edits one kind of object: texts, images, paths, shadings, tables,
// or a selection of several. The manager owns one of each kind. An editor overrides what differs for its
// kind; the other operations are implemented here, or do nothing.
//
// Operations return whether they have done, or found, what they were asked for.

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
#include "editors/undo/undoable.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/field_event.h"

class CJXQ_RenderDevice;
struct CJXQPDF_RenderOptions;

namespace editors {

// The phases of a drag.
enum class Phase { Press = 0, Drag = 1, Release = 2, Cancel = 3 };

enum class LayerMove { BringToFront = 0, SendToBack = 1, SendBackward = 2, BringForward = 3 };

// Where an object goes on the page. `Both` centres it in both directions.
enum class PageAlignment { Top = 0, Middle = 1, Bottom = 2, Left = 3, Centre = 4, Right = 5, Both = 6 };

// A command of the application. Each editor has its own record, which derives from this; the mask tells which
// of its members apply. See editors/objects/run_command.h.
struct EditCommand {
  explicit EditCommand(uint32_t steps = 0) : mask(steps) {}
  virtual ~EditCommand() = default;
  uint32_t mask;
};
// A query of the application. The editor fills in the members that the mask asks for.
struct EditProperties {
  explicit EditProperties(uint32_t wanted = 0) : mask(wanted) {}
  virtual ~EditProperties() = default;
  // These two find out what several objects have in common. Kinds that do not support that return null and
  // true.
  virtual std::unique_ptr<EditProperties> Clone() const { return nullptr; }
  virtual bool AgreesWith(const EditProperties&) const { return true; }
  uint32_t mask;
};

// A border of a table cell that is under the pointer or being dragged.
struct TableBorderHit {
  int first = -1, second = -1;
  float from = 0, to = 0;
  int direction = 0;  // bit 0
  CJXQ_PointF point;
};

// What objects are aligned with. A single object can only be aligned with the page.
enum class AlignmentReference { Selection = 0, Page = 1, LastMember = 2 };

// The controls around a table for its rows and columns.
enum class TableZone {
  BottomTab,
  RightTab,
  RowStart,
  RowEnd,
  ColumnStart,
  ColumnEnd,
  RowSelector,
  ColumnSelector,
  RowHeader,
  ColumnHeader,
};

// How a page is being painted.
struct Painting {
  CJXQ_RenderDevice& device;
  const CJXQ_Matrix& page_to_device;
  const CJXQPDF_RenderOptions& options;
};

}  // namespace editors

// What all editors of objects do alike, and what they may do otherwise. The functions for drags, changes of
// objects and shared resources are defined in editors/objects/, the others in editor_base.cpp.
class IJXQPDF_EditorBase : public CJXQPDF_EditDrawDevice {
 public:
  using Handle = CJXQPDF_EditHandle;
  using HandlePtr = std::shared_ptr<CJXQPDF_EditHandle>;
  using Undoable = editors::Undoable;

  // `manager` may be null. Dragged objects do not snap then, and nothing can be undone.
  IJXQPDF_EditorBase(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager);
  IJXQPDF_EditorBase(const IJXQPDF_EditorBase&) = delete;
  IJXQPDF_EditorBase& operator=(const IJXQPDF_EditorBase&) = delete;
  ~IJXQPDF_EditorBase() override;

  CJXQPDF_EditManager* GetManager() const { return manager_; }

  // ---- Handles of a page ----
  // Replaces all handles of this kind on the page.
  virtual bool RebuildPageHandles(CPDFSDK_ViewPage*) { return false; }
  // Makes handles for the blocks of text that were found on the page.
  virtual void AddTextHandles(CPDFSDK_ViewPage&, std::vector<TextBoxBlock>) {}
  virtual bool AddHandlesForObjects(CPDFSDK_ViewPage*, CJXQPDF_PageObject*) { return false; }
  // Returns a handle for a copy of the object, which lies on no page yet.
  virtual HandlePtr CreateEditHandle(Handle*) { return nullptr; }
  // Returns an empty block of text.
  virtual HandlePtr CreateTextBlockAt(CPDFSDK_ViewPage&, CJXQ_PointF) { return nullptr; }

  // ---- Showing ----
  // Paints an object that the page does not contain while it is edited. `painting` is null if only the scale
  // has changed.
  virtual bool Draw(Handle* handle, CPDFSDK_ViewPage* page, const editors::Painting* painting, float scale);
  virtual bool DrawTrackingOutline(CPDFSDK_ViewPage* page, Handle* handle, uint32_t color);
  virtual bool DrawHandle(CPDFSDK_ViewPage* page, Handle* handle);
  virtual bool ShowsFrame(Handle* handle) const;
  // Adds the frames of what is selected within the object that has the focus.
  virtual void AddSelectionFrames(Handle&, std::vector<pdf::EditFrameRecord>&) {}
  // Scrolls to the object. With `notify` it also gets the focus, and `rect` is repainted.
  virtual bool ScrollIntoView(Handle* handle, const CJXQ_FloatRect& rect, bool notify);

  // ---- Commands ----
  virtual bool ApplyEdits(Handle* handle) = 0;  // writes what was edited back to the page
  // Notes that the pictures and shadings behind the object are no longer used (see pdf::RemovedObjects).
  // Returns false if the object is not of the editor's kind.
  virtual bool ReleaseObjectResources(Handle*) { return true; }
  virtual bool QueryProperties(Handle* handle, editors::EditProperties& properties) = 0;
  virtual bool ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                              CPDFSDK_ViewPage* page) = 0;

  // ---- Drags ----
  virtual bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                         bool snaps);
  virtual bool TrackResize(Handle* handle, CJXQ_PointF point, int grip, editors::Phase phase,
                           bool keep_ratio);
  // With `free` the angle is not rounded to whole degrees, and the application is not told about it.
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
                      const CJXQ_FloatRect& text_rect, bool bind_to_table, Undoable undoable);
  virtual bool Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to,
                      bool bind_to_table, Undoable undoable);
  virtual bool Flip(Handle* handle, bool vertical, Undoable undoable);
  virtual bool SetOpacity(Handle*, float /*opacity*/, Undoable) { return false; }
  virtual std::optional<float> GetOpacity(Handle*) { return {}; }
  // Moves the object, without its clip. Returns by how much it has moved in the space of its form.
  virtual std::optional<CJXQ_PointF> MeasureOffset(Handle* handle, const CJXQ_FloatRect& target);
  virtual bool Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, Undoable undoable);
  // Returns the handle of the copy on the other page.
  virtual HandlePtr MoveToPage(Handle* handle, const CJXQ_FloatRect& target, CPDFSDK_ViewPage* page);
  // `index` receives the former index of the object in its list.
  virtual bool Delete(Handle* handle, bool mark, Undoable undoable, size_t* index = nullptr);
  virtual bool RestoreObject(Handle* handle, size_t index, bool keep_layer);
  virtual bool DeleteObject(Handle* handle, bool flag = false);
  // Deletes all of an object that is selected as a whole, else what DeleteObject does.
  virtual bool DeleteHandle(Handle* handle, bool flag = false);
  virtual bool AlignToPage(Handle* handle, editors::PageAlignment alignment, editors::AlignmentReference to);
  virtual bool AlignByCommand(Handle* handle, int command, editors::AlignmentReference to);

  // ---- What lies under the pointer ----
  virtual bool HitTestObject(Handle* handle, CJXQ_PointF point);
  // Returns the height of the line of text that lies there, or 0.
  virtual float HitLine(Handle*, CJXQ_PointF) { return 0; }
  virtual bool HitMoveArea(Handle* handle, CJXQ_PointF point);  // the band along the frame
  virtual bool HitMoveAreaAt(Handle* handle, CJXQ_PointF point) { return HitMoveArea(handle, point); }
  virtual bool HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point);
  virtual std::optional<int> HitGrip(Handle* handle, CJXQ_PointF point);
  virtual std::optional<int> HitControlPoint(Handle*, CJXQ_PointF) { return {}; }
  virtual bool IsControlPointMode() const { return false; }
  // Returns the index of the row or column.
  virtual std::optional<int> HitTableZone(Handle*, CJXQ_PointF, editors::TableZone) { return {}; }
  // Returns the row or column at the height or the distance of the point, which may lie beside the table.
  virtual std::optional<int> FindTableLine(Handle*, CJXQ_PointF, bool /*is_row*/) { return {}; }
  struct Cell {
    int row, column;
  };
  virtual std::optional<Cell> HitTableCell(Handle*, CJXQ_PointF) { return {}; }
  virtual std::optional<editors::TableBorderHit> HitTableBorder(Handle*, CJXQ_PointF) { return {}; }
  // Maps a point of the page into the space in which the object is not turned.
  virtual CJXQ_PointF MapPointToObject(Handle*, CJXQ_PointF point) const { return point; }

  // ---- Tables; see the table editor ----
  virtual bool InsertTableLine(Handle*, CJXQ_PointF, bool /*rows*/, bool /*first*/) { return false; }
  // Select what belongs to a control, to a rectangle over the cells, or to a single cell.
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
  // Returns the selected part, or else the whole object, in the clipboard's HTML format.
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
  // Texts and tables are drawn by their editor while they are edited. This begins it. With `notify` the user
  // is told why something can't be edited.
  virtual bool SelectHandle(Handle*, bool /*notify*/) { return true; }
  // Writes the changes to the page, which draws the object from then on. They can still be undone.
  virtual bool DeselectHandle(Handle*, bool /*flag*/) { return true; }
  // Takes an object back from the page after DeselectHandle.
  virtual bool BeginTrack(Handle*) { return true; }
  virtual bool SetEditing(Handle*, bool) { return true; }
  // Returns the objects that were taken off the page for editing, unchanged.
  virtual bool ReleaseHandleEdits(Handle*) { return true; }
  // Ends the editing of an object whose page is being closed.
  virtual bool CommitHandle(Handle*) { return true; }

  // Gives the focus to the handle; nothing has it if that is null.
  virtual void NotifyChanged(Handle* handle);
  // Marks the page as modified and records the item, which may be null. Returns whether it was recorded.
  virtual bool RecordUndo(CPDFSDK_ViewPage* page, std::unique_ptr<IJXQPDF_EditUndoRedo> item,
                          editors::Kind kind, bool at_front = false);
  virtual bool MarkDirty(CPDFSDK_ViewPage* page, editors::Kind kind);

  // ---- What editors share ----
  Handle* GetFocusHandle() const;
  // Returns whether several objects are being changed at once. The caller repaints them all at the end then.
  bool IsBatchMode() const;
  void BeginUndoGroup();
  void EndUndoGroup(bool reverse_undo, bool last_item_last);
  bool SetPageModified(CPDFSDK_ViewPage* page, bool modified);
  bool GetPageModified(const CPDFSDK_ViewPage* page) const;
  void ForgetPage(const CPDFSDK_ViewPage* page);
  // Binds an object to the table that it lies on, so that it moves with the table, or frees it from one.
  bool UpdateTableBindingFor(Handle* handle, Undoable undoable);
  std::optional<editors::Outline> GetLastOutline(const Handle* handle) const;

  void SetScriptReports(bool on) { script_reports_ = on; }
  void ReportScriptResult(std::string_view name, bool ok) const;
  void ReportScriptEvent(const std::map<std::string, std::string>& report) const;

  // Returns the angle from `point` to `other` as seen from the centre, counter-clockwise in whole degrees
  // from 0 to 359.
  static float AngleBetween(CJXQ_PointF point, CJXQ_PointF other, CJXQ_PointF centre);
  // Returns the same angle in the range from -179 to 180, which is shown to the user.
  static int ShownAngle(int degrees) { return degrees > 180 ? (degrees - 181) % 360 - 179 : degrees; }
  static int MatrixAngle(const CJXQPDF_PageObject& object);
  // Moves the dragged corner so that the rectangle keeps its aspect ratio. Returns false for grips on sides,
  // and for an empty rectangle.
  static bool ConstrainAspect(const CJXQ_FloatRect& rect, int grip, CJXQ_PointF& point);
  // Subtracts from `delta` the distance from the rectangle to its place in the box.
  static void ApplyAlignDelta(editors::PageAlignment alignment, const CJXQ_FloatRect& box,
                              const CJXQ_FloatRect& rect, CJXQ_PointF& delta);

  // ---- Resources that other pages or objects may use too ----
  bool IsResourcesShared(const CJXQPDF_PageObjects* holder);
  // Returns whether pages name it more than once; with `any_use`, whether they name it at all.
  bool IsResourceObjectShared(const CJXQPDF_Object* object, std::string_view category, bool any_use = false);
  void RemoveResourceEntry(CJXQPDF_PageObjects* holder, const CJXQPDF_Object* object,
                           std::string_view category);
  std::string AddPageResource(CJXQPDF_PageObjects& holder, const CJXQPDF_Object& object,
                              std::string_view category);

 protected:
  // Shows where the object is being dragged to, unless several objects are.
  void PostOutline(Handle* handle, const editors::Outline& outline, bool draw);
  // Returns where the pointer, which is at `point` now, has moved the object. `by` is in the object's own
  // space, `page` where it may snap to others.
  CJXQ_FloatRect FollowPointer(const CPDFSDK_ViewPage* page, Handle& handle, CJXQ_PointF point,
                               CJXQ_PointF by, bool snaps);
  void ResetDrag(Handle* handle);
  // Begins or cancels a drag, and returns what its tracker must return. Returns nothing if the drag goes on.
  // `handle` is null for an object that can't be dragged.
  std::optional<bool> BeginOrCancelDrag(Handle* handle, CJXQ_PointF point, editors::Phase phase);

  // Shows the object turned by `rotation_` degrees about the centre of `rect`. Unless `free` is set, makes
  // the angle whole and tells the application.
  void ShowTurned(Handle& handle, const CJXQ_FloatRect& rect, bool free, CJXQ_PointF pointer);

  std::optional<CJXQ_PointF> press_point_;  // of the drag or selection under way
  std::vector<editors::Outline> outlines_;
  float rotation_ = 0;  // degrees of the drag under way, for all selected objects of this kind
  std::unique_ptr<CJXQPDF_EditAlignment> alignment_;
  // Whether several pages use a resource dictionary, by its object number. Valid while the document has
  // `shared_resources_pages_` pages.
  std::map<uint32_t, bool> shared_resources_;
  int shared_resources_pages_ = -1;

 private:
  CJXQPDF_EditManager* const manager_;
  std::map<const CPDFSDK_ViewPage*, bool> page_modified_;
  bool script_reports_ = true;
};

namespace editors {

// While this exists, the undo item of a changed object is recorded. What the change means for the table
// around it becomes part of the same undo step.
class TableBinding {
 public:
  TableBinding(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, bool binds_to_table);
  TableBinding(const TableBinding&) = delete;
  TableBinding& operator=(const TableBinding&) = delete;
  ~TableBinding();

 private:
  IJXQPDF_EditorBase& editor_;
  CJXQPDF_EditHandle& handle_;
  const bool is_active_;
};

}  // namespace editors

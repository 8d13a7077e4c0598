#pragma once

// The editor for the clip path of an object. While the clip path is edited, the page shows the whole object,
// and the application paints the outline of the clip path, whose points it gets from QueryProperties.

#include <map>
#include <memory>
#include <vector>

#include "base/function_ref.h"
#include "editors/manager/editor_base.h"
#include "editors/paths/shapes.h"
#include "editors/undo/undo_item.h"
#include "pdf/page/state/clip_path.h"

namespace editors {

namespace clip_step {
inline constexpr uint32_t kLine = 0x2;
inline constexpr uint32_t kRectangle = 0x4;
inline constexpr uint32_t kEllipse = 0x8;
inline constexpr uint32_t kPointMode = 0x10;
inline constexpr uint32_t kEditing = 0x20;
inline constexpr uint32_t kRemove = 0x40;
inline constexpr uint32_t kDeletePath = 0x80;
inline constexpr uint32_t kSelectPath = 0x100;
inline constexpr uint32_t kFinish = 0x200;
inline constexpr uint32_t kShowGuides = 0x400;
}  // namespace clip_step

// The points of each path by its index, in page coordinates.
using ClipPoints = std::map<int, std::vector<CJXQ_PathPoint>>;

}  // namespace editors

// Its mask is made of clip_step's bits.
struct ClipPathEditParams final : editors::EditCommand {
  using EditCommand::EditCommand;
  CJXQ_FloatRect rect;      // to show guides for
  bool point_mode = false;  // single points, not whole paths, are dragged
  bool editing = false;
  bool apply = false;          // keeps what was edited
  int path_index = -1;         // to be selected
  editors::ShapeSpec shape;    // of a new clip
  editors::ClipPoints points;  // to be applied when editing ends
};

struct ClipPathProperties final : editors::EditProperties {
  using EditProperties::EditProperties;
  bool has_clip = false;
  CJXQ_FloatRect rect;
  editors::ClipPoints points;
};

class CJXQPDF_ClipPathEditor final : public IJXQPDF_EditorBase {
 public:
  using IJXQPDF_EditorBase::IJXQPDF_EditorBase;

  bool RebuildPageHandles(CPDFSDK_ViewPage*) override { return true; }
  bool ApplyEdits(Handle*) override { return true; }
  bool ReleaseObjectResources(Handle*) override { return false; }
  bool HasTextInput() const override { return false; }
  void NotifyChanged(Handle*) override {}

  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;

  // Begins editing, for which the object loses its clip path; or ends it, which restores that.
  bool SetEditing(Handle* handle, bool on) override;
  // `handle` may be null, which asks whether any clip path is being edited.
  bool IsEditing(const Handle* handle) const;
  bool IsControlPointMode() const override { return active_; }

  bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                 bool snaps) override;
  bool TrackControlPoint(Handle* handle, CJXQ_PointF point, int index, editors::Phase phase) override;
  // These two select the path that they hit.
  bool HitMoveArea(Handle* handle, CJXQ_PointF point) override;
  std::optional<int> HitControlPoint(Handle* handle, CJXQ_PointF point) override;
  bool HitRotateGrip(CPDFSDK_ViewPage*, Handle*, CJXQ_PointF) override { return false; }
  std::optional<int> HitGrip(Handle* handle, CJXQ_PointF point) override;

  // Both are called by undo items. The clip path is in the space of the object.
  void SetWorkingClip(const CJXQPDF_ClipPath& clip);
  bool SetObjectClip(Handle* handle, const CJXQPDF_ClipPath& clip);

 private:
  Handle* Edited() const { return edited_.lock().get(); }
  bool Attach(Handle* handle);
  void Finish(bool apply);
  bool ReplaceClip(editors::Shape shape, const editors::ShapeSpec& spec);
  bool ApplyPointEdits(const editors::ClipPoints& points);
  bool RemoveClip(Handle* handle);
  void RecordChange(Handle& handle, const CJXQPDF_ClipPath& before, const CJXQPDF_ClipPath& after);
  bool DeleteSelectedPath(Handle* handle);
  int CountPaths() const { return working_ ? static_cast<int>(working_->paths.size()) : 0; }
  // The outermost first.
  std::vector<const CJXQPDF_ClipPathData::Entry*> Paths() const;
  // Returns false if no path is selected.
  bool ChangeSelectedPath(base::FunctionRef<void(std::vector<CJXQ_PathPoint>&)> change);
  void RepaintHandle(Handle& handle) { InvalidateArea(handle.page, handle.GetObjectRect()); }

  std::weak_ptr<Handle> edited_;
  CJXQPDF_ClipPath saved_;    // the object's own
  CJXQPDF_ClipPath working_;  // in page coordinates
  bool changed_ = false;
  bool active_ = false;  // the clip is off the object
  bool point_mode_ = false;
  int current_path_ = -1;  // that is selected
  CJXQ_PointF press_origin_;
  CJXQ_FloatRect dirty_;
};

class CJXQPDF_ClipPathChangeUndoAction final : public CJXQPDF_ObjEditUndoRedo<CJXQPDF_ClipPathEditor> {
 public:
  struct State {
    CJXQPDF_ClipPath clip;
    CJXQPDF_Stream* form;  // the stream of the form that contains the object
  };
  CJXQPDF_ClipPathChangeUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, State before,
                                   State after)
      : CJXQPDF_ObjEditUndoRedo(editor, handle), before_(std::move(before)), after_(std::move(after)) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { Set(handle, before_); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { Set(handle, after_); }
  void Set(CJXQPDF_EditHandle& handle, const State& state) const;

  const State before_, after_;
};

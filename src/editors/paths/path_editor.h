#pragma once

// The editor of paths, which draws new shapes, changes colours and lines, and moves single points.

#include <vector>

#include "editors/objects/object_editor.h"
#include "editors/paths/shapes.h"
#include "editors/undo/undo_item.h"
#include "graphics/raster/stroke_style.h"

namespace editors {

namespace path_step {
inline constexpr uint32_t kOpacity = 0x1;
inline constexpr uint32_t kRotate = 0x2;
inline constexpr uint32_t kFlip = 0x4;
inline constexpr uint32_t kStrokeColor = 0x8;
inline constexpr uint32_t kFillColor = 0x10;
inline constexpr uint32_t kLineWidth = 0x20;
inline constexpr uint32_t kRect = 0x40;
inline constexpr uint32_t kInsertLine = 0x80;
inline constexpr uint32_t kInsertRectangle = 0x100;
inline constexpr uint32_t kInsertEllipse = 0x200;
inline constexpr uint32_t kLayer = 0x400;
inline constexpr uint32_t kDashes = 0x800;
inline constexpr uint32_t kLineCap = 0x1000;
inline constexpr uint32_t kLineJoin = 0x2000;
inline constexpr uint32_t kControlPoints = 0x4000;
}  // namespace path_step

// The colour with which a path is filled or stroked.
struct PathPaint {
  uint32_t color = 0;  // 0x00RRGGBB; kNoPathColor if the path has none
  bool none = false;
  bool operator==(const PathPaint&) const = default;
};
inline constexpr uint32_t kNoPathColor = 0xFF000000;

struct ControlPoint {
  int index = -1;
  CJXQ_PointF point;  // on the page
};

}  // namespace editors

// Its mask is made of path_step's bits.
struct PathCommandRecord final : editors::EditCommand {
  using EditCommand::EditCommand;
  float opacity = 1;
  float angle = 0;  // degrees, counter-clockwise unless `clockwise`
  bool clockwise = false;
  bool flip_horizontally = false, flip_vertically = false;
  editors::PathPaint stroke, fill;
  int control_point_mode = 1;
  CJXQ_FloatRect rect;       // empty: the two points of `shape` are its corners
  editors::ShapeSpec shape;  // of a new path
  editors::LayerMove layer = editors::LayerMove::BringToFront;
  CJXQ_StrokeStyleData line;  // width, cap, join and dashes, also of a new path
};

struct PathPropertyRecord final : editors::EditProperties {
  using EditProperties::EditProperties;
  std::unique_ptr<EditProperties> Clone() const override {
    return std::make_unique<PathPropertyRecord>(*this);
  }
  // Compares only the members that the mask names.
  bool AgreesWith(const EditProperties& other) const override;

  float opacity = 1;
  float rotation = 0;  // degrees, clockwise
  CJXQ_Matrix::Mirroring mirrored;
  editors::PathPaint stroke, fill;
  int control_point_mode = 0;
  CJXQ_FloatRect rect;
  CJXQ_StrokeStyleData line;
};

class CJXQPDF_PathEditor final : public editors::ObjectEditor {
 public:
  CJXQPDF_PathEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
      : ObjectEditor(editors::Kind::Path, environment, manager) {}

  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  bool ReleaseObjectResources(Handle*) override { return true; }

  // ---- Styles ----
  std::optional<editors::PathPaint> GetStrokeColor(Handle* handle) const;
  std::optional<editors::PathPaint> GetFillColor(Handle* handle) const;
  bool SetStrokeColor(Handle* handle, editors::PathPaint paint, Undoable undoable);
  bool SetFillColor(Handle* handle, editors::PathPaint paint, Undoable undoable);
  bool SetLineWidth(Handle* handle, float width, Undoable undoable);
  bool SetLineCap(Handle* handle, pdf::LineCap cap, Undoable undoable);
  bool SetLineJoin(Handle* handle, pdf::LineJoin join, Undoable undoable);
  bool SetDashPattern(Handle* handle, const std::vector<float>& dashes, Undoable undoable);
  bool SetOpacity(Handle* handle, float opacity, Undoable undoable) override;
  std::optional<float> GetOpacity(Handle* handle) override;

  // Returns the handle of the new path; null for a shape without extent.
  HandlePtr InsertShape(editors::Shape shape, const PathCommandRecord& record, CPDFSDK_ViewPage* page);

  // ---- Single points, in a mode that the application must have switched on ----
  bool SetControlPointMode(Handle* handle, int mode);
  bool IsControlPointMode() const override { return control_point_mode_ != 0; }
  bool MoveControlPoint(Handle* handle, editors::ControlPoint to, Undoable undoable);
  // Does the same for undo items, and shows the points.
  bool PutControlPoint(Handle* handle, editors::ControlPoint to, Undoable undoable);
  bool GetPathPoints(Handle* handle, std::vector<CJXQ_PathPoint>& points) const;
  bool SetPathPoints(Handle* handle, const std::vector<CJXQ_PathPoint>& points, Undoable undoable);
  std::optional<int> HitControlPoint(Handle* handle, CJXQ_PointF point) override;
  bool TrackControlPoint(Handle* handle, CJXQ_PointF point, int index, editors::Phase phase) override;
  bool OnDoubleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;
  bool SetEditing(Handle* handle, bool on) override;
  void NotifyChanged(Handle* handle) override;
  // Tells the application which points it shall paint. There are none without a handle, and outside of the
  // mode.
  void PostPathEditInfo(const Handle* handle, int point_index = -1, CJXQ_PointF pointer = {}) const;

  bool HitMoveArea(Handle* handle, CJXQ_PointF point) override;
  bool HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point) override;
  std::optional<int> HitGrip(Handle* handle, CJXQ_PointF point) override;

 private:
  template <class Item, class Value>
  bool ChangeLine(Handle* handle, Value CJXQ_StrokeStyleData::*member, const Value& value, Undoable undoable);
  template <class Item>
  bool ChangePaint(Handle* handle, const editors::PathPaint& paint, bool is_fill, Undoable undoable);
  std::optional<editors::PathPaint> PaintOf(const Handle* handle, bool is_fill) const;

  int control_point_mode_ = 0;
};

using CJXQPDF_PathControlPointUndoAction = SetterUndo<&CJXQPDF_PathEditor::PutControlPoint>;
using CJXQPDF_PathDashPatternUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetDashPattern>;
using CJXQPDF_PathFillColorUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetFillColor>;
using CJXQPDF_PathStrokeColorUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetStrokeColor>;
using CJXQPDF_PathLineCapUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetLineCap>;
using CJXQPDF_PathLineJoinUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetLineJoin>;
using CJXQPDF_PathLineWidthUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetLineWidth>;
using CJXQPDF_PathOpacityUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetOpacity>;
using CJXQPDF_PathPointsUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetPathPoints>;

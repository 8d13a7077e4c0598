#pragma once

// A path or shading of a page: a new one while it is drawn, or one that is moved, resized and turned by its
// handles.

#include <vector>

#include "editors/page_objects/sdk_page_object.h"
#include "editors/page_objects/shape_handles.h"
#include "graphics/raster/path_data.h"

namespace pdf {

// What a drawing tool draws. The tools from 14 on draw the same shapes, filled with a gradient.
enum class ShapeTool {
  None = 0,
  Line = 5,
  Rectangle = 6,
  RoundedRectangle = 7,
  Ellipse = 8,
  Polyline = 9,
  Polygon = 10,
  Curve = 11,
  ClosedCurve = 12,
  Freehand = 13,
};
ShapeTool ShapeOfTool(int edit_tool);
inline bool MakesGradient(int edit_tool) { return edit_tool >= 14 && edit_tool <= 21; }

// The points of a shape that is spanned by two points, or goes through all that were clicked.
std::vector<CJXQ_PathPoint> PointsOfShape(ShapeTool tool, CJXQ_PointF start, CJXQ_PointF present,
                                          const std::vector<CJXQ_PointF>& clicked);

}  // namespace pdf

class CPDFSDK_GeometryPageObject final : public CPDFSDK_PageObject {
 public:
  using CPDFSDK_PageObject::CPDFSDK_PageObject;
  // A new path, which comes to the page when it is finished.
  CPDFSDK_GeometryPageObject(std::unique_ptr<CJXQPDF_PageObject> path, CPDFSDK_ViewPage& view);

  // The box is in the path's own coordinates; that of a shading is in page space.
  CJXQ_FloatRect GetRect() override;
  CJXQ_FloatRect GetTransformedBox();
  bool HitTest(CJXQ_PointF point) override;
  bool IsRemoved() const override { return !IsOnPage() && !is_new_; }
  bool IsDrawing() const { return drawing_; }

  bool OnPointer(CPDFSDK_ViewPage& view, const pdf::PointerEvent& event) override;
  bool OnKeyDown(int key, pdf::EventFlags flags) override;
  bool OnChar(char32_t, pdf::EventFlags) override { return true; }
  void OnTimer() override { Refresh(); }
  void OnDraw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) override;
  bool Refresh() override;
  void EndEditing() override;

  // Steps of undo items.
  bool SetMatrix(const CJXQ_Matrix& matrix);
  bool InsertIntoPage() override;

 private:
  bool Press(CJXQ_PointF point);
  bool Drag(CJXQ_PointF point);
  bool Release();
  bool EndClicks();  // of a shape that is drawn by clicks
  const CJXQ_Matrix& GetObjectMatrix() const { return *GetPDFObject().GetMatrix(); }
  int GetTool() const;
  bool IsEditMode() const;
  void Finish();
  void RebuildShape();
  void CompleteFreehandPath();
  void TransformBy(const CJXQ_Matrix& step);
  bool BecomeGradient();
  void DrawHandles(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_FloatRect& box);
  void DrawPoints(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_FloatRect& box);

  bool is_new_ = false;  // not yet finished
  int tool_ = 0;         // that draws it
  bool pressed_ = false, drawing_ = false, hovered_ = false, shows_points_ = false;
  pdf::ShapeHandle handle_ = pdf::ShapeHandle::None;
  CJXQ_PointF last_point_, current_point_;
  CJXQ_Matrix matrix_at_press_;
  std::vector<CJXQ_PointF> clicked_;
};

#pragma once

// What the application paints over a page that is being edited. All places are in the page's coordinates, and
// colours are 0xAARRGGBB.

#include <array>
#include <cstdint>
#include <variant>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/interaction/edit_events.h"

namespace pdf {

enum class EditNotice {
  ShowGuides = 1,
  HideGuides = 2,
  SetFrames = 3,      // all frames of a page
  SetEmptyFrame = 4,  // the page has none
  ShowAngle = 5,
  HideAngle = 6,
  ShowHover = 7,
  HideHover = 8,
  ShowCalloutLines = 9,
  HideCalloutLines = 10,
  PathEdited = 11,
  ShowSelection = 12,  // a frame with grips
  HideSelection = 13,
  ShowOutlines = 14,  // of what is dragged, and the selection band
  HideOutlines = 15,
  ShowTable = 16,  // that is being edited
  FocusOverlayGone = 17,
  ShowTableControls = 18,  // of the table under the pointer
  TableHoverGone = 19,
};

// An object that is moved lines up with others here.
struct EditGuideLine {
  CJXQ_PointF from, to;
  int page_index = -1;
  bool shown = true;
};

struct EditFrameRecord {
  CJXQ_Quad quad;  // from the lower left corner, counter-clockwise
  uint32_t color = 0;
  int page_index = -1;
  float line_width = 1;
  float dash = 0;
  bool is_selection = false;  // of text or cells: to be filled with the colour, not framed
};

// The line of a callout that is dragged, from its tip over its knee to its box.
struct CalloutLineRecord {
  std::array<CJXQ_PointF, 3> points;
  uint32_t color = 0;
  int page_index = -1;
};

struct SelectionFrameRecord {
  CJXQ_FloatRect rect;
  CJXQ_FloatRect rotate_grip;
  float rotation = 0;       // degrees
  float page_rotation = 0;  // by which the page is shown; told for text only
  int page_index = -1;
  bool has_grips = true;
  // Line, selection and frame colours, then those of the grips as the application names them.
  uint32_t line_color = 0, select_color = 0, frame_color = 0;
  uint32_t colors[6] = {};
};

struct RotationAngleRecord {
  CJXQ_PointF pointer;
  int page_index = -1;
  int degrees = 0;  // -179 to 180
};

// The path whose points are being edited. Nothing but the defaults: there is none.
struct PathEditInfo {
  int page_index = -1;
  int point_index = -1;  // that is dragged
  FillRule fill_rule = FillRule::None;
  CJXQ_StrokeStyleData stroke;  // caps, joins and width
  float horizontal_scale = 0, vertical_scale = 0;
  uint32_t color = 0xFF417FF9;
  CJXQ_PointF pointer;
  std::vector<CJXQ_PathPoint> points;
};

// What lies under the pointer.
enum class TableControl {
  None = -1,
  Frame = 0,
  BottomTab = 1,
  ResizeGrip = 2,
  RightTab = 3,
  RowAbove = 4,
  RowBelow = 5,
  ColumnLeft = 6,
  ColumnRight = 7,
  RowSelector = 8,
  ColumnSelector = 9,
  CellBorder = 10,
};

// The frame of a table and the controls around it; empty rectangles are not there.
struct TableOverlayRecord {
  CJXQ_FloatRect frame;
  float frame_margin = 4;  // by which the frame is drawn larger
  CJXQ_FloatRect move_grip, resize_grip;
  CJXQ_FloatRect bottom_tab, right_tab;  // append a row, and a column
  // Insert one before, and behind, the row or column under the pointer.
  CJXQ_FloatRect row_markers[2], column_markers[2];
  CJXQ_FloatRect row_bar, column_bar;
  std::vector<EditGuideLine> insertion_line;  // one, or none
  std::vector<EditGuideLine> hidden_borders;
  TableControl under_pointer = TableControl::None;
  int page_index = -1;
  float rotation = 0;  // degrees by which the page is shown turned
  // Line, selection and frame colours, then those of the grips as the application names them.
  uint32_t line_color = 0, select_color = 0, frame_color = 0;
  uint32_t colors[6] = {};
  uint32_t selected_cell_color = 0, insertion_line_color = 0xFFFFFFFF;
};

// What the payload is follows from the code; "hide" and "gone" have none.
struct EditNotifyEvent {
  EditNotice code;
  std::variant<std::monostate, std::vector<EditGuideLine>, std::vector<EditFrameRecord>, SelectionFrameRecord,
               RotationAngleRecord, PathEditInfo, std::vector<CalloutLineRecord>, TableOverlayRecord>
      payload = {};
};

}  // namespace pdf

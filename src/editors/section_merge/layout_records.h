#pragma once

// What the section merge hands to the editors: the tables of a page, cell by cell. The text that lies outside
// of them comes as blocks; see pdf/text/merge/merge_records.h.

#include <vector>

#include "base/axis.h"
#include "base/geometry.h"
#include "pdf/page/fwd.h"
#include "pdf/text/merge/merge_records.h"

struct TableBorderSide {
  static constexpr int kHidden = 0, kSolid = 1, kDashed = 2;

  bool operator==(const TableBorderSide&) const = default;
  // Sides that are not present are not drawn.
  bool IsPresent() const { return shown && style != kHidden; }

  int color = 0;  // 0xRRGGBB
  int style = kSolid;
  float width = 0;
  bool shown = false;
};

namespace editors {

// The bits of TableCellBase::alignment: one of each three.
namespace cell_alignment {
inline constexpr int kTop = 1, kMiddle = 2, kBottom = 4;
inline constexpr int kLeft = 8, kCentre = 16, kRight = 32;
inline constexpr int kVertical = kTop | kMiddle | kBottom;
inline constexpr int kHorizontal = kLeft | kCentre | kRight;
}  // namespace cell_alignment

enum class Diagonal : uint8_t {
  None = 0,
  Falling = 1,  // from the upper left corner
  Rising = 2,   // to the upper right corner
};

}  // namespace editors

// Place and look of a table's cell. Rows count from the top, columns from the left.
struct TableCellBase {
  int row = -1, column = -1;
  int row_span = -1, column_span = -1;
  int background = -1;  // 0xRRGGBB; -1 for none
  base::PerSide<TableBorderSide> sides;
  editors::Diagonal diagonal = editors::Diagonal::None;
  float diagonal_width = 0;
  int diagonal_color = 0;
  base::PerSide<float> padding{1, 1, 1, 1};  // between the border and the content
  int alignment = editors::cell_alignment::kLeft | editors::cell_alignment::kMiddle;
};

struct MergeTableCell : TableCellBase {
  CJXQ_FloatRect rect;
  std::vector<TextBoxBlock> blocks;
  std::vector<CJXQPDF_PageObject*> objects;             // images and drawings in the cell
  std::vector<CJXQPDF_PageObject*> background_objects;  // the paths that colour it
};

// One table. The objects lie on the page.
struct MergeSectionRecord {
  float angle = 0;  // degrees by which the page is turned
  CJXQ_FloatRect rect;
  std::vector<CJXQPDF_PageObject*> ruling_objects;
  std::vector<std::vector<MergeTableCell>> rows;
};

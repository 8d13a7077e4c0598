#pragma once

// What a cell is filled with, and how its borders look.

#include <unordered_map>

#include "layout/generators/tables/cells/border_location.h"
#include "layout/generators/tables/cells/border_pieces.h"
#include "layout/generators/tables/cells/ruling_looks.h"
#include "layout/generators/tables/cells/table_cells.h"

namespace layout {

// Returns for each cell the colour of the largest image or filled path that lies in it. Without any it is
// that of the ground, if the region begins with one, or white.
std::vector<Argb> ComputeCellFillColors(const TableRegion& region, std::span<const CellPlace> places);

// Chooses one ruling for each side of a cell. One in the colour of the cell, or of its neighbour, is only the
// edge of a fill, and counts only where nothing else is drawn.
class CellBorderChooser {
 public:
  // `fills` has the colours of all cells.
  CellBorderChooser(const TableRegion& region, std::span<const Argb> fills);

  Borders ComputeCellBorders(int cell, const CellPlace& place);

 private:
  struct Look {
    Argb color;
    BorderStyle style;
    std::optional<float> path_width = std::nullopt;
    CJXQDFLR_Rect object_box = {};  // of a path
  };
  struct BorderSample {
    CJXQDFLR_Rect rect;
    CJXQDFLR_FloatRange extent;  // along the side
    Argb color;
    float width;
    BorderStyle style;
  };
  using Samples = std::vector<BorderSample>;
  struct Question;

  const Look& LookOf(const BorderPiece& piece);
  BorderSample Measure(const BorderPiece& piece, Side side);
  std::optional<Side> SideOf(const BorderPiece& piece, const PixelRect& cell) const;
  void ChooseBorderSides(std::span<const BorderPiece* const> pieces, const Question& question,
                         Borders& borders);
  SideColor ChooseSample(const Samples& samples, const Question& question, Side side, Argb last_color,
                         Borders& borders) const;

  const TableRegion& region_;
  const std::span<const Argb> fills_;
  const CellFinder finder_;
  const BorderPieces pieces_;
  std::unordered_map<const CJXQDFLR_ContentElement*, Look> looks_;
};

}  // namespace layout

// Rows of a box that hold a detected chart, figure or note are no rows of its table.

#include "layout/elements/content_element.h"
#include "layout/generators/tables/fill/boxes/box_parts.h"

namespace layout {
namespace {

// Formulas stand in cells like text.
bool IsFigureOrNote(const RowContent::Entry& entry) {
  const ElementKind kind = entry.element->GetKind();
  return IsRegionKind(kind) && kind != ElementKind::kFormula && kind != ElementKind::kChemFormula;
}

}  // namespace

Boxes SplitBoxAtSpecialBands(Fill& fill, const PixelRect& box) {
  constexpr int kDoubleRule = 2;  // lines that are no further apart enclose nothing
  const std::vector<int> lines = fill.At(box).Lines(kRowLines);
  if (lines.size() < 2) return {box};
  Boxes pieces;
  int top = box.y;
  const auto add_piece = [&](int bottom) {
    if (bottom - top > kDoubleRule) pieces.push_back(RowsOf(box, {top, bottom}));
  };
  for (size_t i = 1; i < lines.size(); ++i) {
    if (std::ranges::none_of(fill.content.In({lines[i - 1], lines[i]}), IsFigureOrNote)) continue;
    add_piece(lines[i - 1]);
    top = lines[i];
  }
  add_piece(box.y + box.height);
  return pieces;
}

}  // namespace layout

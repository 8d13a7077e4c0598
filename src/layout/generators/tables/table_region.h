#pragma once

// A section while it is looked at as a table: its elements, a picture in which rules, areas and text have
// their channels, and what has been found out so far. All generators of tables work on one, as lists of
// stages. A stage is a function with the name of its question:
//
//   // A crossing may have lost its pixel, though three arms meet there.
//   void CloseCrossings(TableRegion& region);
//   // The rules frame a chart.
//   bool DetectBarChartGrid(const TableRegion& region);
//
// All positions and pixel boxes count in `picture()`. Whatever is per axis goes by the axis along which lines
// run, so the lines between rows are those of Axis::X.
//
// A second look at some of the elements, or with other options, is a region of its own:
//
//   TableRegion look(region.attempt, region.kind);
//   if (look.PreCheck({.elements = paths})) ...

#include "layout/generators/cascade.h"
#include "layout/generators/tables/element_marks.h"
#include "layout/generators/tables/ruling_grid.h"
#include "layout/generators/tables/segment_grid.h"
#include "layout/generators/tables/table_cell.h"

namespace layout {

// What a generator takes the section for.
enum class TableKind : uint8_t {
  kRuled = 1,  // sheet music too
  kHalfRuled = 2,
  kShaded = 3,
  kDiagram = 4,
  kHalfShaded = 5,
  kBorderless = 6,
};

constexpr bool IsRuledKind(TableKind kind) {
  return kind == TableKind::kRuled || kind == TableKind::kHalfRuled;
}
constexpr bool IsShadedKind(TableKind kind) {
  return kind == TableKind::kShaded || kind == TableKind::kHalfShaded;
}

class TableRegion {
 public:
  struct LookOptions {
    std::optional<ElementSpan> elements = std::nullopt;  // all of the section, if not given
    int factor = 2;                                      // pixels for each cell of the section's picture
    bool trim = true;                                    // blank margins off the picture
    bool plain = false;  // each element by its kind alone; nothing is cleaned up, and there are no marks
    // Sets rules aside that a later fill hides. Only the first look of a region does.
    bool find_hidden_rules = false;
  };

  TableRegion(Attempt& attempt, TableKind kind);
  TableRegion(const TableRegion&) = delete;
  TableRegion& operator=(const TableRegion&) = delete;

  // Draws the picture, and fills `elements` and `marks`. False, and all stays as it was but for these two,
  // when the section is too small or shows nothing.
  bool PreCheck(const LookOptions& options);
  // The usual look, unless there is a picture already.
  bool EnsurePrepared();
  // For those who have drawn one themselves. `offset` is its place in the grid. The marks keep theirs.
  void SetPicture(LayerBitmap bitmap, const CJXQDFLR_PixelGrid& grid, PixelPoint offset);

  // ---- The section

  Attempt& attempt;
  const TableKind kind;

  CJXQDFLR_StructureElement& section() const { return attempt.section; }
  CJXQDFLR_SectRecipe& recipe() const { return attempt.recipe; }
  CJXQDFLR_RecognizeContext& context() const { return attempt.context(); }
  Edition edition() const { return attempt.edition(); }

  // In painting order. Stages take out what has found its place.
  ElementList elements;
  // Hidden rules. They stay in the section until it is a table; CommitHeldOutElements then sets them aside.
  ElementList held_out_elements;
  // The paths of a rounded frame, or of one that was found apart from the rulings.
  ElementList frame_elements;
  CJXQDFLR_Rect content_rect;  // around `elements`, as far as they are on the page

  // ---- The picture

  bool HasPicture() const { return bitmap_ != nullptr; }
  KeyBitmap picture() const { return bitmap_ ? KeyBitmap(*bitmap_) : KeyBitmap(); }
  // As it was before any stage changed its marks. Not to be changed.
  KeyBitmap pristine() const { return pristine_ ? KeyBitmap(*pristine_) : KeyBitmap(); }
  int width() const { return picture().width(); }
  int height() const { return picture().height(); }

  // Its grid reaches further than the picture, whose corner is at `offset()` in it.
  const CJXQDFLR_PixelGrid& grid() const { return grid_; }
  PixelPoint offset() const { return offset_; }
  float pixel_size() const { return grid_.cell; }                          // in page units
  float section_pixel_size() const { return recipe().canvas->grid.cell; }  // of the section's own picture

  // The pixels under a box; they may stick out of the picture. Nothing for a box that misses the grid.
  std::optional<PixelRect> PixelBox(const CJXQDFLR_Rect& box) const;
  std::optional<PixelRect> PixelBox(const CJXQDFLR_ContentElement& element) const;
  CJXQDFLR_Rect PageBox(const PixelRect& pixels) const;

  // ---- What was painted. These change the marks and the picture together; nothing else may.

  ElementMarks marks;

  void Promote(ElementMark& mark);       // an area is a rule after all
  void PromoteOver(ElementMark& mark);   // the same, and what it covers stays an area too
  void Demote(ElementMark& mark);        // a rule is an area
  void DemoteToText(ElementMark& mark);  // a rule is text
  // A rule has come out beside its line. Others that lie under it stay.
  void MoveRule(ElementMark& mark, const PixelRect& box);
  // All rules among the marks of these elements.
  void DemoteElementRulings(ElementSpan elements);

  struct Seen {
    bool text = false, area = false, rule = false, thin_rule = false;
  } seen;
  // How far thin rules reach that begin at the left, and at the top edge of the grid; in page space.
  CJXQDFLR_RangeList left_edge_rules, top_edge_rules;
  PerAxis<CJXQDFLR_RangeList> spans;  // what the elements cover, in page space

  // ---- The table, as far as it is known

  RulingGrid rulings;
  SegmentGrid segments;
  TableCells cells;
  LineMembers line_members;
  // Blank bands that part the section, as ranges of pixel lines.
  PerAxis<std::vector<CJXQDFLR_IntRange>> gap_bands;

  // ---- What stages tell later ones

  bool rulings_extracted = false;  // clear it to have them sought again
  bool gap_split_pending = false;  // the section comes apart at the first of `gap_bands`
  bool split_result = true;        // what the run answers after it was cut at a blank range
  bool text_only = false;          // the section's own picture shows neither rules nor areas
  bool single_cross = false;       // one line each way, through the middle
  bool single_bottom_rule = false;
  bool gutter_grid = false;          // all rules are double; one line stands for the two
  bool separators_accepted = false;  // the review was content: missing lines need not be sought
  bool rows_stop_short = false;      // by one pixel, of the frame at the left or right
  bool may_leave_tree = false;  // graphics over the region: if it is no table, they go to their neighbour
  // The distance of a second frame line inside each side of the picture; 0 where there is none.
  PerSide<int> frame_insets;

 private:
  LayerBitmap bitmap_, pristine_;
  CJXQDFLR_PixelGrid grid_;
  PixelPoint offset_;
};

}  // namespace layout

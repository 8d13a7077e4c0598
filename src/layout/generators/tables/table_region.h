#pragma once

// The state of a section while a generator tries to make a table of it: the elements, a picture with one
// channel each for rules, areas and text, and all that earlier stages found. A generator is a list of stages.
// A stage is a function, often a test:
//
//   // A crossing may have lost its pixel, though three arms meet there.
//   void CloseCrossings(TableRegion& region);
//   // The rules frame a chart.
//   bool DetectBarChartGrid(const TableRegion& region);
//
// Positions and pixel boxes are pixels of `picture()`. A PerAxis member is indexed by the axis along which
// lines run: the lines between rows are those of Axis::X.
//
// To look again at some elements, or with other options, make another region:
//
//   TableRegion look(region.attempt, region.kind);
//   if (look.PreCheck({.elements = paths})) ...

#include "layout/generators/cascade.h"
#include "layout/generators/tables/element_marks.h"
#include "layout/generators/tables/ruling_grid.h"
#include "layout/generators/tables/segment_grid.h"
#include "layout/generators/tables/table_cell.h"

namespace layout {

// What a generator tries to make of the section.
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
    bool plain = false;  // draws each element by its kind alone, without marks or cleaning up
    // Sets aside rules that a later fill hides. Only the first look at a region does.
    bool find_hidden_rules = false;
  };

  TableRegion(Attempt& attempt, TableKind kind);
  TableRegion(const TableRegion&) = delete;
  TableRegion& operator=(const TableRegion&) = delete;

  // Draws the picture and fills `elements` and `marks`. Returns false when the section is too small or shows
  // nothing; then everything but these two stays as it was.
  bool PreCheck(const LookOptions& options);
  // Takes the usual look unless there is a picture already.
  bool EnsurePrepared();
  // Installs a picture that the caller has drawn. `offset` is its place in the grid. The marks don't move.
  void SetPicture(LayerBitmap bitmap, const CJXQDFLR_PixelGrid& grid, PixelPoint offset);

  // ---- The section

  Attempt& attempt;
  const TableKind kind;

  CJXQDFLR_StructureElement& section() const { return attempt.section; }
  CJXQDFLR_SectRecipe& recipe() const { return attempt.recipe; }
  CJXQDFLR_RecognizeContext& context() const { return attempt.context(); }
  Edition edition() const { return attempt.edition(); }

  // In painting order. Stages remove the elements that they have placed.
  ElementList elements;
  // Rules that a later fill hides, taken out of `elements`. They stay in the section until it becomes a
  // table; then CommitHeldOutElements sets them aside.
  ElementList hidden_rules;
  // Visible rules, taken out of `elements` too: the paths of a rounded frame, or those that
  // IsolateRulingFrame has told from the drawings in the cells.
  ElementList frame_elements;
  CJXQDFLR_Rect content_rect;  // around `elements`, as far as they are on the page

  // ---- The picture

  bool HasPicture() const { return bitmap_ != nullptr; }
  KeyBitmap picture() const { return bitmap_ ? KeyBitmap(*bitmap_) : KeyBitmap(); }
  // Returns the picture as it was before any stage changed its marks. It must not be changed.
  KeyBitmap pristine() const { return pristine_ ? KeyBitmap(*pristine_) : KeyBitmap(); }
  int width() const { return picture().width(); }
  int height() const { return picture().height(); }

  // The grid reaches further than the picture, whose top left corner lies at `offset()` in the grid.
  const CJXQDFLR_PixelGrid& grid() const { return grid_; }
  PixelPoint offset() const { return offset_; }
  float pixel_size() const { return grid_.cell; }                          // in page units
  float section_pixel_size() const { return recipe().canvas->grid.cell; }  // of the section's own picture

  // Returns the pixels under a box, which may stick out of the picture, or nothing for a box outside the
  // grid.
  std::optional<PixelRect> PixelBox(const CJXQDFLR_Rect& box) const;
  std::optional<PixelRect> PixelBox(const CJXQDFLR_ContentElement& element) const;
  CJXQDFLR_Rect PageBox(const PixelRect& pixels) const;

  // ---- What was painted. Only these functions may change marks, since the picture must change with them.

  ElementMarks marks;

  void Promote(ElementMark& mark);       // an area becomes a rule
  void PromoteOver(ElementMark& mark);   // the same, but its pixels stay marked as an area too
  void Demote(ElementMark& mark);        // a rule becomes an area
  void DemoteToText(ElementMark& mark);  // a rule becomes text
  // Moves a rule that was drawn a pixel beside its line. Rules beneath it stay.
  void MoveRule(ElementMark& mark, const PixelRect& box);
  // Turns all rules of these elements into areas.
  void DemoteElementRulings(ElementSpan elements);

  struct Seen {
    bool text = false, area = false, rule = false, thin_rule = false;
  } seen;
  // What thin rules cover that begin at the left edge, or at the top edge, of the grid; in page space.
  CJXQDFLR_RangeList left_edge_rules, top_edge_rules;
  std::vector<CJXQDFLR_Rect> painted;         // what each piece covers, in page space
  CJXQDFLR_RangeList Spans(Axis axis) const;  // of all these together

  // ---- The table, as far as it is known

  RulingGrid rulings;
  SegmentGrid segments;
  TableCells cells;
  LineMembers line_members;
  // Blank bands at which the section comes apart, as ranges of pixel lines.
  PerAxis<std::vector<CJXQDFLR_IntRange>> gap_bands;

  // ---- What later stages need to know

  bool rulings_extracted = false;  // clear it to extract them again
  bool gap_split_pending = false;  // the section comes apart at the first of `gap_bands`
  bool text_only = false;          // the section's own picture shows neither rules nor areas
  bool single_cross = false;       // one line each way, through the middle
  bool single_bottom_rule = false;
  bool gutter_grid = false;          // all rules are double; one line stands for the two
  bool separators_accepted = false;  // the review found nothing wrong: no line is missing
  bool rows_stop_short = false;      // by one pixel, of the frame at the left or right
  bool may_leave_tree = false;  // later graphics cover the region: if it is no table, it joins its neighbour
  // The distance of a second frame line inside each side of the picture; 0 where there is none.
  PerSide<int> frame_insets;

 private:
  LayerBitmap bitmap_, pristine_;
  CJXQDFLR_PixelGrid grid_;
  PixelPoint offset_;
};

}  // namespace layout

// Rows at the edges of a region that are no part of its table, and boxes without any columns.

#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Trims the top first and the bottom second, as CutsLast reads first_ to know which rows are still
// in the table. columns_ counts column lines with both edges, so 2 means that no line runs inside.
class EdgeTrimmer {
 public:
  explicit EdgeTrimmer(const Area& table)
      : table_(table), slices_(table.Rows()), columns_(table.Lines(kColumnLines).size()) {}

  PixelRect Trim() {
    // CountTopSlices reads slices_[1], so a single row is returned whole before it is called.
    if (slices_.size() < 2) return table_.box();
    first_ = CountTopSlices();
    const size_t last = slices_.size() - 1;
    const bool is_cut = first_ <= last && CutsLast(last);
    // If two rows are a caption and an empty one, first_ is 2 and passes last, which is 1; top and
    // bottom are then both the lower edge, and the box has no height.
    const int top = first_ > last ? table_.Span(Axis::Y).end : slices_[first_].box().y,
              bottom = is_cut ? slices_[last].box().y : table_.Span(Axis::Y).end;
    return table_.Part(Axis::Y, {top, std::max(top, bottom)}).box();
  }

 private:
  // A caption, a title or nothing above the table. An empty slice below a caption goes with it.
  size_t CountTopSlices() const {
    const bool has_caption = table_.lines().has_caption;
    const Area& top = slices_.front();
    const bool stands_apart = slices_.size() > 2 && IsMeasured(slices_[1].box().y) &&
                              CheckCellSplitAgainstNeighbour(top, slices_[1]);
    const bool is_cut = IsTableCaptionRow(top) || stands_apart || HasNoColumns(top, /*is_first=*/true);
    if (has_caption && slices_[1].IsEmpty()) return 2;
    return is_cut ? 1 : 0;
  }

  // A label, and an amount that ends where the last column does.
  static bool AreSums(const Area& slice, const Area& above) {
    const CJXQDFLR_FloatRange columns = above.Content(Axis::X).Extent();
    const TextRows& lines = slice.Text();
    return !lines.empty() && std::ranges::all_of(lines, [&](const TableGridBand& line) {
      // Gaps below 1.5 characters are closed, so a label of several words is one piece. With a
      // width of 6, word spaces of 3 vanish and a gap of 60 stays; an amount ending at 297 under
      // columns ending at 300 is near enough.
      const CJXQDFLR_RangeList texts = WithoutGapsBelow(line.cross_extents, 1.5f * line.char_width);
      return texts.Count() >= 2 && std::fabs(texts.Back().hi - columns.hi) < line.char_width &&
             IsNumberWithoutWords(GetBandTextInRange(line, texts.Back()));
    });
  }

  // A note below the table, or text in other columns.
  bool CutsLast(size_t last) const {
    const Area& slice = slices_[last];
    // Sums come first, because a long label may run across the column gaps and would be cut by the
    // tests below. If last equals first_, the row above is already cut and is not compared.
    if (last > first_ && AreSums(slice, slices_[last - 1])) return false;
    if (slices_.size() - first_ > 2 && columns_ == 2 && IsMeasured(slice.box().y)) {
      const TableKind kind = table_.lines().region().kind;
      if (kind != TableKind::kHalfRuled && kind != TableKind::kHalfShaded && !IsSingleColumnCell(slice))
        return false;
      const Area& header = slices_[first_];
      const bool is_header = table_.lines().has_caption || header.Height() <= kOneLine;
      if ((is_header && AreColumnGapsDiscontinued(header, slice)) ||
          AreColumnGapsDiscontinued(slices_[last - 1], slice)) {
        return true;
      }
    }
    return HasNoColumns(slice, /*is_first=*/false);
  }

  bool IsMeasured(int line) const { return table_.lines().Lengths(kRowLines).contains(line); }

  bool HasNoColumns(const Area& slice, bool is_first) const {
    // A row with as many column lines as the whole table has its columns, even if its cells are
    // empty.
    if (columns_ > 2 && slice.Lines(kColumnLines).size() == columns_) return false;
    const TextRows& lines = slice.ContentRows();
    if (lines.empty()) return true;
    if (lines.size() == 1) {
      const CJXQDFLR_RangeList& pieces = lines.front().cross_extents;
      return pieces.GapCount() == 0 ||
             !(pieces.ExtremeGap(Extreme::kLargest) > slice.Characters().value_or(CharSize()).Gap());
    }
    // At the top, several lines of text are not taken as a row without columns; such a caption has
    // to be found by the other tests in CountTopSlices.
    return !is_first && IsLabelledNote(lines);
  }

  // One column, or a label whose text begins on the next line:
  //
  //   Note:
  //          Figures are rounded.
  static bool IsLabelledNote(const TextRows& lines) {
    const CJXQDFLR_RangeList all = UniteExtents(lines);
    const int widest = all.ExtremeGapIndex(Extreme::kLargest);
    if (widest < 0) return true;
    const CJXQDFLR_FloatRange gap = all.GapAt(widest);
    // If the label spans 10 to 40 and the other lines begin at 60, the widest gap is 40 to 60 and
    // this is a note. A later line that starts left of the gap makes it none.
    return lines.front().cross_extents.Back().hi <= gap.lo &&
           std::all_of(lines.begin() + 1, lines.end(),
                       [&](const TableGridBand& line) { return line.cross_extents.Front().lo >= gap.hi; });
  }

  const Area& table_;
  const std::vector<Area> slices_;
  const size_t columns_;
  size_t first_ = 0;
};

bool IsSlanted(const CJXQDFLR_ContentElement& text) {
  const CJXQ_Matrix matrix = text.GetMatrix();
  const float angle = VectorAngleDegrees({matrix.a, matrix.b});
  // Within half a degree of level is straight: 359.7 is level, 2 is slanted, and so is a quarter
  // turn of 90.
  return angle > 0.5f && angle < 359.5f;
}

}  // namespace

PixelRect TrimCellEdgeSlices(const Area& table) { return EdgeTrimmer(table).Trim(); }

bool IsUndividedCell(const Area& box) {
  const CJXQDFLR_BorderInfoData& lines = box.lines();
  if (HasRuleInsideRect(lines, box.box(), /*only_long=*/true)) return false;
  const std::optional<CJXQDFLR_Rect> page = box.PageBox();
  const ElementList elements = box.content().ElementsIn(box.Span(Axis::Y));
  if (!page || elements.empty()) return true;
  for (const CJXQDFLR_ContentElement* const element : elements) {
    // A picture with labels of its own makes a table of pictures.
    const auto labelled = lines.share.element_boxes.find(element);
    if (element->IsImage() && labelled != lines.share.element_boxes.end() && page->Contains(labelled->second))
      return false;
    if (element->IsText() && page->Contains(BoxOf(*element)) && IsSlanted(*element)) return true;
  }
  const TextRows text = box.Alone().Text();
  if (text.empty()) return box.ContentRows().empty();
  // All three must hold: a numbered first column or a clear gap shared by the lines speaks for a
  // table, even without rules.
  return !IsFirstColumnNumbered(box) && HasNoCommonClearGap(text) && IsSingleColumnCell(box);
}

}  // namespace layout

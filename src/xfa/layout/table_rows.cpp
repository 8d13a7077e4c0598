// Tables: rows of cells that share the widths of their columns.

#include <algorithm>

#include "xfa/fields/property_views.h"
#include "xfa/layout/node_layouter.h"
#include "xfa/model/document.h"

using enum XfaElement;
using xfa::FirstContent;

namespace {

CXFA_ContentLayoutItem* NextContent(const CXFA_LayoutItem& item) {
  return item.GetNextSibling() ? item.GetNextSibling()->AsContent() : nullptr;
}

// Repeated spaces give empty parts, which are left out: "10pt  20pt" yields two widths, not three.
// The views point into `text`, which must live as long as the loop.
std::vector<float> ReadColumnWidths(const CXFA_Node& table) {
  std::vector<float> widths;
  const CJXQ_WideString text = table.GetTextOrEmpty(XfaAttribute::kColumnWidths);
  CJXQ_WideView rest = text;
  while (!rest.empty()) {
    const CJXQ_WideView part = rest.substr(0, rest.find(u' '));
    if (!part.empty()) widths.push_back(XfaMeasurement::Parse(part).ToPoints());
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
  }
  return widths;
}

// Where a row stands while the widths of the columns are found.
struct RowCursor {
  CXFA_ContentLayoutItem* cell;
  // Columns the cell has still to cover; a negative span stands for all that are left.
  int span = 0;
  float width = 0;  // that the columns still to come must have

  explicit RowCursor(CXFA_ContentLayoutItem* first) : cell(first) { Measure(); }
  void Measure() {
    span = cell ? cell->GetFormNode().GetIntegerOrZero(XfaAttribute::kColSpan) : 0;
    width = cell ? cell->box.width : 0;
  }
  void SkipFinishedCells() {
    // A cell with a negative span covers the rest of the row, so it ends the walk. Cells that are
    // used up or take no space give way to the next one, which is measured afresh.
    while (cell && (span <= 0 || !xfa::TakesSpace(cell->GetFormNode()))) {
      const bool takes_all = span < 0 && xfa::TakesSpace(cell->GetFormNode());
      cell = takes_all ? nullptr : NextContent(*cell);
      Measure();
    }
  }
};

// The size a cell takes in a given width; a height that is not given follows from the content.
float HeightInWidth(const CXFA_ContentLayoutItem& cell, float width, std::optional<float> height) {
  CXFA_Node& node = cell.GetFormNode();
  if (!node.Is(kField) && !node.Is(kDraw)) return height.value_or(cell.box.height);
  return node.GetDocument().GetFormNotify()->MeasureField(node, width, height).height;
}

// The content of a cell that became higher moves as its paragraph is aligned.
void MoveContentDown(CXFA_ContentLayoutItem& cell, float growth) {
  const CXFA_Node* const paragraph = cell.GetFormNode().FindChildByElement(kPara);
  if (!paragraph || growth <= 0) return;
  const XfaEnum alignment = paragraph->GetEnumOrUnknown(XfaAttribute::kVAlign);
  // With a growth of 20 the content moves by 20 at the bottom, by 10 in the middle and not at all
  // otherwise.
  const float shift = alignment == XfaEnum::kBottom ? growth : alignment == XfaEnum::kMiddle ? growth / 2 : 0;
  for (CXFA_ContentLayoutItem* item = FirstContent(cell); item; item = NextContent(*item))
    item->box.y += shift;
}

}  // namespace

// Works in passes whose order matters: the rows are laid out as children, their cells then help to
// find the open column widths, and only with those are the cells placed and the rows stacked. Once
// item_ exists, a further call does nothing.
void CXFA_NodeLayouter::LayoutTable() {
  if (item_ || !MakeItem()) return;
  const xfa::ContainerSize given = xfa::GetContainerSize(node_);
  const float room = given.has_auto_width ? xfa::kNoLimit : given.width - xfa::GetInsets(node_).Width();
  const CXFA_Node* table = &node_;
  while (table->Is(kSubformSet) && table->GetParent()) table = table->GetParent();
  column_widths_ = ReadColumnWidths(*table);
  const size_t given_count = column_widths_.size();

  // Rows see the widths the table gives, or null if it gives none. Widths found from the cells
  // come too late for them, which is why the cells are placed again below.
  const xfa::LayoutContext context{.column_widths = given_count > 0 ? &column_widths_ : nullptr};
  while (walk_.Advance()) {
    if (walk_.GetStage() != ChildWalk::Stage::kContainer || walk_.Current()->Is(kVariables)) continue;
    CXFA_NodeLayouter layouter(*walk_.Current(), items_, pages_);
    layouter.Layout(false, xfa::kNoLimit, xfa::kNoLimit, &context);
    if (CXFA_ContentLayoutItem* const row = layouter.TakeItem()) item_->AppendChild(*row);
  }
  FillColumnWidths(given_count);

  float width = 0, y = 0;
  for (CXFA_ContentLayoutItem* row = FirstContent(*item_); row; row = NextContent(*row)) {
    const CXFA_Node& node = row->GetFormNode();
    if (!xfa::TakesSpace(node)) continue;
    if (node.Is(kSubform) && xfa::IsRowLayout(node)) PlaceRowCells(*row, column_widths_);
    row->box.x = given.has_auto_width ? 0 : xfa::ShareBefore(node, room - row->box.width);
    row->box.y = y;
    width = std::max(width, row->box.Right());
    y += row->box.height;
  }
  const xfa::Box size = xfa::SizeForContent(node_, given, width, y);
  item_->box.width = size.width;
  item_->box.height = size.height;
}

// Columns whose width the table leaves open are as wide as their widest cell.
void CXFA_NodeLayouter::FillColumnWidths(size_t given_count) {
  // One cursor for each row lets the rows be walked side by side, a column at a time. Empty rows
  // and children that are no rows have no say in the widths.
  std::vector<RowCursor> rows;
  for (CXFA_ContentLayoutItem* row = FirstContent(*item_); row; row = NextContent(*row)) {
    const CXFA_Node& node = row->GetFormNode();
    if (node.Is(kSubform) && xfa::TakesSpace(node) && xfa::IsRowLayout(node) && row->GetFirstChild())
      rows.emplace_back(FirstContent(*row));
  }
  bool has_more = true;
  for (size_t column = 0; has_more; ++column) {
    has_more = false;
    bool is_open = false;
    for (RowCursor& row : rows) {
      row.SkipFinishedCells();
      if (!row.cell) continue;
      has_more = column < given_count;
      // A cell counts in the last column it covers, when its span is down to 1. One that is 100
      // wide over two columns, the first of them 40, still asks for 60 in the second.
      if (row.span != 1) continue;
      if (column >= column_widths_.size()) column_widths_.resize(column + 1);
      // The flag holds for the whole round: once the first row has widened the column it no longer
      // looks open, yet wider cells in later rows must still count.
      is_open |= column_widths_[column] < xfa::kTolerance;
      if (is_open) column_widths_[column] = std::max(column_widths_[column], row.width);
    }
    const float width = column < column_widths_.size() ? column_widths_[column] : 0;
    for (RowCursor& row : rows) {
      --row.span;
      row.width -= width;
    }
  }
}

void CXFA_NodeLayouter::PlaceRowCells(CXFA_ContentLayoutItem& row, const std::vector<float>& widths) {
  const CXFA_Node& node = row.GetFormNode();
  const xfa::ContainerSize given = xfa::GetContainerSize(node);
  const xfa::Insets insets = xfa::GetInsets(node);
  const float room = given.has_auto_width ? xfa::kNoLimit : given.width - insets.Width();
  const std::optional<float> given_height =
      given.has_auto_height ? std::nullopt : std::optional(row.box.height - insets.Height());

  size_t column = 0;
  float x = 0, height = 0;
  bool met_whole_row = false;
  for (CXFA_ContentLayoutItem* cell = FirstContent(row); cell; cell = NextContent(*cell)) {
    const int span = cell->GetFormNode().GetIntegerOrZero(XfaAttribute::kColSpan);
    const size_t rest = widths.size() - std::min(column, widths.size());
    // The sign is tested first, as the cast would turn a negative span into a huge number. With
    // widths 50, 60 and 70 and column 1, a span of -1 or 5 takes the two columns left, 130 in all.
    const bool is_cut = span < 0 || static_cast<size_t>(span) > rest;
    const size_t count = is_cut ? rest : static_cast<size_t>(span);
    float width = 0;
    for (size_t i = 0; i < count; ++i) width += widths[column + i];
    // A cut cell keeps at least the width it had, unless an earlier cell took the whole rest. The
    // flag is set after this line so that the first such cell still gets its width.
    if (is_cut) width = met_whole_row ? 0 : std::max(width, cell->box.width);
    met_whole_row |= span < 0;
    cell->box.x = x;
    cell->box.y = 0;
    cell->box.width = width;
    // A cell that takes no space gets a place but moves neither x nor the column, so the next cell
    // starts at the same point.
    if (!xfa::TakesSpace(cell->GetFormNode())) continue;
    x += width;
    column += count;
    cell->box.height = HeightInWidth(*cell, width, given_height);
    height = std::max(height, cell->box.height);
  }
  // Only now is the highest cell known: with heights of 20 and 35 the first cell grows by 15.
  for (CXFA_ContentLayoutItem* cell = FirstContent(row); cell && given.has_auto_height;
       cell = NextContent(*cell)) {
    const float growth = height - cell->box.height;
    cell->box.height = height;
    MoveContentDown(*cell, growth);
  }
  const float width = given.has_auto_width ? std::max(x, 0.0f) : room;
  // Mirroring comes last, as it needs the width of the row: in a width of 200, a cell at 0 that is
  // 50 wide moves to 150.
  if (xfa::GetLayoutOf(node) == XfaEnum::kRlRow) {
    for (CXFA_ContentLayoutItem* cell = FirstContent(row); cell; cell = NextContent(*cell))
      cell->box.x = width - cell->box.x - cell->box.width;
  }
  const xfa::Box size = xfa::SizeForContent(node, given, width, height);
  row.box.width = size.width;
  row.box.height = size.height;
}

/*
 * Gathers where content stands across cells, and how often each character width occurs in it.
 * Every call of ColumnsIn adds to one tally of widths, so CharacterWidth answers for all cells
 * measured before it. Boxes keeps the order of the entries, because Only takes its numbers as
 * indexes into them.
 */
#include "layout/generators/tables/fill/checks/cell_content.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"

namespace layout {

CJXQDFLR_RangeList CellContent::ColumnsIn(const CJXQDFLR_Rect& cell) {
  CharMetrics metrics;
  for (const RowContent::Entry& entry : entries_) {
    if (const CJXQDFLR_TextElement* const text = AsTextElement(entry.element)) {
      // Emptied for each element, as its widths are weighted by its own height; the extents keep
      // growing over all elements.
      metrics.widths.clear();
      lines_.probe().CollectCharMetrics(*text, cell, metrics);
      for (const float width : metrics.widths) widths_[width] += entry.rows.Length();
    } else if (const CJXQDFLR_Rect box = ContentBoxOf(lines_, *entry.element); cell.Contains(box)) {
      metrics.extents[Axis::X].InsertRange(box.Horizontal());
    }
  }
  return std::move(metrics.extents[Axis::X]);
}

BoxGrid CellContent::Boxes() const {
  std::vector<CJXQDFLR_Rect> boxes;
  boxes.reserve(entries_.size());
  for (const RowContent::Entry& entry : entries_) {
    const CJXQDFLR_TextElement* const text = AsTextElement(entry.element);
    boxes.push_back(text ? lines_.probe().BoxAround(*text) : ContentBoxOf(lines_, *entry.element));
  }
  return BoxGrid(boxes);
}

CellContent CellContent::Only(std::span<const int> boxes) const {
  CellContent content(lines_);
  for (const int box : boxes) content.entries_.push_back(entries_[box]);
  content.widths_ = widths_;
  return content;
}

std::optional<float> CellContent::CharacterWidth() const {
  if (widths_.empty()) return lines_.region_pixel();
  constexpr int64_t kMost = std::numeric_limits<int>::max();
  std::vector<WeightedSample> samples;
  for (const auto& [width, count] : widths_)
    samples.push_back({width, static_cast<int>(std::min(count, kMost))});
  return Typical(std::move(samples));
}

}  // namespace layout

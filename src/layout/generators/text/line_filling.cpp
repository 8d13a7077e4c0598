/*
 * Keeps the text that waits for a line and hands it to lines by the thumbnail cells they cover.
 * Entries are never removed: taking an element only clears its flag, so its number stays the same
 * in entries_, cells_ and index_, and pending_count_ must follow each change of a flag.
 * FinishSection sorts before it fills, so an element on the cells of two lines goes to the earlier
 * one.
 */
#include "layout/generators/text/line_filling.h"

#include "layout/generators/text/line_merging.h"

namespace layout {
namespace {

CJXQDFLR_Rect BoxOfCells(const PixelRect& cells) {
  const auto to_float = [](int value) { return static_cast<float>(value); };
  return {to_float(cells.x), to_float(cells.Columns().end), to_float(cells.y), to_float(cells.Rows().end)};
}

// What has no area, such as a glyph without width, joins a line on which it nearly lies.
constexpr int kRowsBeside = 1, kCellsBeside = 2;

// Measures the gap on either side. For the run [10, 14), cell 17 widened to [16, 19) is 2 cells
// away and near; cell 18 is not.
bool RangeListsNear(const CJXQDFLR_IntRangeSet& runs, const CJXQDFLR_IntRange& range) {
  return std::ranges::any_of(runs.Stored(), [&](const CJXQDFLR_IntRange& run) {
    return range.begin - run.end <= kCellsBeside && run.begin - range.end <= kCellsBeside;
  });
}

// Ranges exclude their end, hence the + 1: cell 7 gives [6, 9).
CJXQDFLR_IntRange WithNeighbours(int cell) { return {cell - kRowsBeside, cell + kRowsBeside + 1}; }

}  // namespace

PendingText::PendingText(const TextThumbnail& thumbnail, ElementSpan text)
    : thumbnail_(thumbnail), cells_(BoxOfCells(thumbnail.picture().Bounds()), text.size()) {
  Add(text);
}

void PendingText::Add(ElementSpan elements) {
  for (CJXQDFLR_ContentElement* element : elements) {
    const auto [known, is_new] = index_.try_emplace(element, static_cast<int>(entries_.size()));
    if (is_new) {
      const std::optional<GridPlace> place = thumbnail_.LocateElement(*element);
      entries_.push_back({element, place ? place->box : PixelRect(), place && place->rect.HasArea(), false});
      // An element without a place gets a box too, as the numbers from cells_.Meeting must be
      // indices into entries_.
      cells_.Add(place ? BoxOfCells(place->box) : CJXQDFLR_Rect());
    }
    Entry& entry = entries_[known->second];
    // Adding an element that is still pending leaves the count alone.
    pending_count_ += !entry.is_pending;
    entry.is_pending = true;
  }
}

ElementList PendingText::GetElements() const {
  ElementList pending;
  for (const Entry& entry : entries_) {
    if (entry.is_pending) pending.push_back(entry.element);
  }
  return pending;
}

ElementList PendingText::TakeAll() {
  ElementList all = GetElements();
  for (Entry& entry : entries_) entry.is_pending = false;
  pending_count_ = 0;
  return all;
}

ElementList PendingText::TakeOnCells(const CJXQDFLR_TextLine& line) {
  const auto [rows, runs] = line.GetCellExtent();
  if (IsEmpty() || !rows.IsValid()) return {};
  const Axis axis = line.frame().LineAxis();
  // The search must reach as far as the test below accepts: for runs from cell 10, a thin element
  // passes down to cell 6, which is 2 * kCellsBeside away.
  const CJXQDFLR_Rect reach = BoxOfCells(PixelRect::FromRanges(axis, runs.Extent(), rows))
                                  .Inflated(2 * kCellsBeside, 2 * kCellsBeside);

  ElementList taken;
  for (const int index : cells_.Meeting(reach)) {
    Entry& entry = entries_[index];
    if (!entry.is_pending) continue;
    const bool lies_on_line = entry.has_area
                                  ? line.IntersectsCells(entry.cells)
                                  : rows.Intersects(WithNeighbours(Across(entry.cells, axis).begin)) &&
                                        RangeListsNear(runs, WithNeighbours(Along(entry.cells, axis).begin));
    if (!lies_on_line) continue;
    entry.is_pending = false;
    --pending_count_;
    taken.push_back(entry.element);
  }
  return taken;
}

void PendingText::AssignElementsToLine(CJXQDFLR_TextLine& line) { line.AddElements(TakeOnCells(line)); }

void PendingText::FinishSection(CJXQDFLR_TextSection& section) {
  SortSectionLines(section);
  for (CJXQDFLR_TextLine& line : section.lines) AssignElementsToLine(line);
  // Must come last, since a line may have cells but no content until it is filled.
  std::erase_if(section.lines, [](const CJXQDFLR_TextLine& line) { return !line.HasContent(); });
}

}  // namespace layout

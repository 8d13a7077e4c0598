/*
 * Fills a line with cells and elements, joins it to another line and takes it apart again. Each
 * element that comes in widens the boxes and index sets at once, while reading ranges and text
 * size are worked out when asked for and kept until the text changes. Cells and content are
 * separate: MergeFrom() leaves the rows of cells alone, and TakeCellsOf() leaves the elements
 * alone. Boxes are stored already turned by the frame and are united as they are, so merging
 * relies on both lines having the same frame.
 */
#include "layout/generators/text/text_line.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/text/font_size.h"
#include "layout/generators/text/text_checks.h"

namespace layout {

// The two must be different lists: with the same one, the insertion would read from the list that
// it grows.
void MoveBehind(ElementList& target, ElementList& source) {
  target.insert(target.end(), source.begin(), source.end());
  source.clear();
}

// ---- Cells

void CJXQDFLR_TextLine::AddCells(const PixelRect& cells) {
  // A box that begins above the picture, say at row -2, is filed in row 0.
  const int row = std::max(Across(cells, frame_.LineAxis()).begin, 0);
  rows_[row].InsertRange(Along(cells, frame_.LineAxis()));
}

bool CJXQDFLR_TextLine::IntersectsCells(const PixelRect& cells) const {
  const CJXQDFLR_IntRange run = Along(cells, frame_.LineAxis()), rows = Across(cells, frame_.LineAxis());
  // Rows are sorted and their range is half-open: with rows 2, 5 and 9 stored and a box from 3 to
  // 6, row 5 alone is looked at.
  for (auto row = rows_.lower_bound(rows.begin); row != rows_.end() && row->first < rows.end; ++row) {
    if (std::ranges::any_of(row->second.Stored(), [&](const auto& own) { return own.Intersects(run); }))
      return true;
  }
  return false;
}

CJXQDFLR_TextLine::CellExtent CJXQDFLR_TextLine::GetCellExtent() const {
  CellExtent extent;
  if (rows_.empty()) return extent;
  // The end is one past the last row: rows 4 and 7 give 4 to 8, though 5 and 6 are empty.
  extent.rows = {rows_.begin()->first, rows_.rbegin()->first + 1};
  for (const auto& [row, runs] : rows_) extent.runs.AddAll(runs);
  return extent;
}

void CJXQDFLR_TextLine::TakeCellsOf(CJXQDFLR_TextLine& other) {
  for (const auto& [row, runs] : other.rows_) rows_[row].AddAll(runs);
  other.rows_.clear();
}

// ---- Content

void CJXQDFLR_TextLine::AddElement(CJXQDFLR_ContentElement& element) {
  const Measure measure = IsOversizedGlyphElement(element) ? Measure::kFontClipped : Measure::kGlyphs;
  const CJXQDFLR_Rect box = TurnedBoxOf(element, frame_, measure);
  if (ShowsText(element)) {
    text_.push_back(&element);
    text_box_.Union(box);
    ForgetMeasures();
  } else {
    // The kept measures stay valid here, since both are computed from text_ alone.
    others_.push_back(&element);
    other_indices_.InsertRange(CJXQDFLR_IntRange::At(element.GetPageObjectIndex()));
  }
  full_box_.Union(box);
  // "Name ____": the blank hangs below the words, and belongs to their row.
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  // A blank of size 12 whose box reaches from 100 to 101 counts as reaching up to 106. With size
  // 0, for other elements or an unknown font size, the box is used as it is.
  const float size = text && IsBlankToWriteOn(*text) ? GetElementFontSize(element).value_or(0) : 0;
  row_box_.Add(size > 0
                   ? CJXQDFLR_Rect{box.left, box.right, box.bottom, std::max(box.top, box.bottom + size / 2)}
                   : box);
  content_indices_.InsertRange(CJXQDFLR_IntRange::At(element.GetPageObjectIndex()));
}

void CJXQDFLR_TextLine::AddElements(ElementSpan elements) {
  for (CJXQDFLR_ContentElement* element : elements) AddElement(*element);
}

void CJXQDFLR_TextLine::AttachDecoration(int kind, ElementList elements) {
  const CJXQDFLR_Rect box = frame_.Turn(BoxOf(elements, frame_));
  full_box_.Union(box);
  row_box_.Add(box);
  content_indices_.AddAll(CollectElementIndexRanges(elements));
  // Moved last, because the box and the indices above are read from the list.
  decorations_[kind].push_back(std::move(elements));
}

void CJXQDFLR_TextLine::MergeFrom(CJXQDFLR_TextLine& other) {
  MoveBehind(text_, other.text_);
  MoveBehind(others_, other.others_);
  for (auto& [kind, lists] : other.decorations_) {
    std::ranges::move(lists, std::back_inserter(decorations_[kind]));
  }
  content_indices_.AddAll(other.content_indices_);
  other_indices_.AddAll(other.other_indices_);
  text_box_.Union(other.text_box_);
  full_box_.Union(other.full_box_);
  row_box_.Add(other.row_box_);
  // The elements have been moved by now; this resets the boxes, index sets and measures of
  // `other`, and its result is dropped.
  other.TakeElements();
  ForgetMeasures();
}

ElementList CJXQDFLR_TextLine::TakeElements() {
  ElementList all = std::move(text_);
  MoveBehind(all, others_);
  for (auto& [kind, lists] : decorations_) {
    for (ElementList& list : lists) MoveBehind(all, list);
  }
  text_.clear();
  decorations_.clear();
  content_indices_.Clear();
  other_indices_.Clear();
  text_box_.SetNull();
  full_box_.SetNull();
  row_box_ = {};
  ForgetMeasures();
  return all;
}

ElementList CJXQDFLR_TextSection::TakeElements() {
  ElementList all;
  for (CJXQDFLR_TextLine& line : lines) {
    ElementList own = line.TakeElements();
    MoveBehind(all, own);
  }
  return all;
}

// ---- Measures

const CJXQDFLR_RangeList& CJXQDFLR_TextLine::GetReadingRanges() const {
  if (!reading_ranges_) {
    reading_ranges_.emplace();
    for (const CJXQDFLR_ContentElement* element : text_) {
      // Plain glyph boxes, even for characters that AddElement() measured by kFontClipped.
      reading_ranges_->InsertRange(TurnedBoxOf(*element, frame_).Horizontal());
    }
  }
  return *reading_ranges_;
}

float CJXQDFLR_TextLine::GetTextSize() const {
  // An unknown size is stored as NaN, so that it counts as worked out and is not tried again at
  // each call.
  if (!text_size_) text_size_ = MeanFontSize(text_).value_or(kNaN);
  return *text_size_;
}

}  // namespace layout

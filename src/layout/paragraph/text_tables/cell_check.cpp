// Is the grid filled like a table?

#include "base/ascii.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/text_tables/text_grid.h"

namespace layout {
namespace {

// The bounds of the rows or the columns, ascending.
class Bounds {
 public:
  // Find() relies on this order. It also loses the direction in which the places were given, so
  // CheckTableCells has to remember that for the rows.
  explicit Bounds(std::vector<float> places) : places_(std::move(places)) { std::ranges::sort(places_); }

  int Count() const { return static_cast<int>(places_.size()) - 1; }
  CJXQDFLR_FloatRange At(int index) const { return {places_[index], places_[index + 1]}; }
  // The first that holds all of the extent; -1 when none does.
  int Find(const CJXQDFLR_FloatRange& extent) const {
    // The search goes by the upper end alone, and At() then tests the whole extent. With places 0,
    // 10, 20 the extent 12 to 20 stops at place 20 and gives index 1. The extent 5 to 15 stops
    // there too, but 10 to 20 does not hold its 5, so the result is -1.
    const auto end = std::ranges::lower_bound(places_, extent.hi);
    const int index = std::max(static_cast<int>(end - places_.begin()) - 1, 0);
    return end != places_.end() && At(index).Contains(extent) ? index : -1;
  }

 private:
  std::vector<float> places_;
};

struct Cell {
  float covered = 0;
  int elements = 0;
  const CJXQDFLR_ContentElement* last = nullptr;
  CJXQ_WideString text;

  bool IsEmpty() const {
    // A single text of fewer than two characters does not fill a cell, but a single element that
    // is not text does.
    return elements == 0 || (elements == 1 && last->IsText() && last->GetCharIntRange().Length() < 2);
  }
  bool IsLabel() const { return text.ends_with(u':'); }
  bool IsNumber() const { return !text.empty() && std::ranges::all_of(text, base::IsAsciiDigit); }
};

bool AreOneHigh(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return FloatRangesOverlapByRatio(a, b, 0.9f) && FloatRangesOverlapByRatio(b, a, 0.9f);
}

// Of two rows or columns, one may be filled with much more than the other, but not with more than that.
bool AreBalanced(const Bounds& bounds, std::span<const CJXQDFLR_FloatRange> extents) {
  constexpr float kMost = 15;
  if (bounds.Count() != 2) return true;
  std::array<CJXQDFLR_FloatRange, 2> filled;
  for (const CJXQDFLR_FloatRange& extent : extents) {
    // An extent that crosses a bound belongs to neither side and is left out.
    if (const int index = bounds.Find(extent); index >= 0) filled[index].Union(extent);
  }
  const float first = filled[0].Length(), second = filled[1].Length();
  // Lengths of 10 and 150 pass, 10 and 151 do not. A side with nothing in it fails too.
  return filled[0].HasLength() && filled[1].HasLength() &&
         kMost * std::min(first, second) >= std::max(first, second);
}

}  // namespace

// Gives nullopt when the grid is not filled like a table, otherwise the texts of its filled cells,
// row by row. A grid outside the size limits gives an empty list instead, so the two results must
// be kept apart.
std::optional<std::vector<CJXQ_WideString>> CheckTableCells(const RangeFacts& range, const TextGrid& grid) {
  constexpr int kMaxCells = 2400, kLargeTable = 160;
  const int count = grid.Rows() * grid.Columns();
  if (grid.Rows() < 2 || grid.Columns() < 2 || count > kMaxCells) return std::vector<CJXQ_WideString>{};
  const CJXQDFLR_TextBlockProcessorState& block = range.block;
  const ReadingFrame& frame = block.frame;
  const std::vector<float> coordinates =
      ComputeRowCoordinates(block, BoxOfLines(block, range.lines), grid.row_lines);
  // Row coordinates run from head to foot and may descend, while Bounds sorts them. The flag turns
  // sorted indices back into rows counted from the head.
  const bool rows_ascend = coordinates.front() < coordinates.back();
  const Bounds rows(coordinates), columns(grid.column_bounds);

  std::vector<Cell> cells(count);
  std::vector<CJXQDFLR_FloatRange> along, across;
  for (const CJXQDFLR_StatisticLine& line : range.Lines()) {
    for (const CJXQDFLR_StructureElement* child : Children(*line.element)) {
      if (!child->Is(StructureType::kActualText) && !child->Is(StructureType::kFormula)) continue;
      const CJXQDFLR_Rect box = BoxOf(*child);
      // One of these across a bound rejects the whole grid, while ordinary content across a bound
      // is merely skipped below.
      if (rows.Find(frame.Across(box)) < 0 || columns.Find(frame.Along(box)) < 0) return std::nullopt;
    }
    for (const CJXQDFLR_ContentElement* content : GetContentElementsDeep(*line.element)) {
      const CJXQDFLR_StructureElement* around =
          FindAncestorIf(*content, [](const CJXQDFLR_StructureElement& above) {
            return above.Is(StructureType::kLine) || above.Is(StructureType::kActualText) ||
                   above.Is(StructureType::kFormula);
          });
      // Content whose nearest such ancestor is an actual text or a formula adds nothing to a cell.
      if (around && !around->Is(StructureType::kLine)) continue;
      const CJXQDFLR_Rect box = BoxOf(*content);
      along.push_back(frame.Along(box));
      across.push_back(frame.Across(box));
      const int row = rows.Find(across.back()), column = columns.Find(along.back());
      if (row < 0 || column < 0) continue;
      // With three descending rows, sorted index 2 is the one at the head and becomes row 0.
      Cell& cell = cells[(rows_ascend ? row : rows.Count() - 1 - row) * columns.Count() + column];
      cell.covered += box.Area();
      cell.last = content;
      ++cell.elements;
      if (content->IsText()) cell.text += content->GetText();
    }
  }
  if (along.empty()) return std::nullopt;

  std::vector<CJXQ_WideString> texts;
  int empty = 0;
  const auto extent_of = [&](int i) {
    const int row = i / columns.Count();
    return rows.At(rows_ascend ? row : rows.Count() - 1 - row);
  };
  for (int i = 0; i < count; ++i) {
    const Cell& cell = cells[i];
    if (cell.IsEmpty()) {
      ++empty;
      continue;
    }
    texts.push_back(cell.text);
    // For the first cell of a row, i - 1 is the last cell of the row above. Comparing the heights
    // keeps a label there from counting.
    const bool follows_label = i > 0 && cells[i - 1].IsLabel() && AreOneHigh(extent_of(i - 1), extent_of(i));
    const float area = extent_of(i).Length() * columns.At(i % columns.Count()).Length();
    // Thin text counts as empty here although its text is already in the result. A cell of 100 by
    // 12 needs 300 covered, unless it is a label, a number or the value behind a label.
    empty += !cell.IsLabel() && !cell.IsNumber() && !follows_label && cell.covered < 0.25f * area;
  }
  // Of 4 cells at most 1 may be empty. Of 161 the limit is 112, so 111 may be.
  const bool is_filled = count > kLargeTable ? empty < static_cast<int>(0.7 * count) : 2 * empty < count;
  if (!is_filled || !AreBalanced(columns, along) || !AreBalanced(rows, across)) return std::nullopt;
  return texts;
}

}  // namespace layout

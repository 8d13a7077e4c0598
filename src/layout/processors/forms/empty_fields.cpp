// Finds text fields in empty cells and on rules that wait for an answer.

#include <algorithm>
#include <numeric>

#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/forms/form_field.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Null for a line without text.
CJXQDFLR_Rect TextBoxOfLine(const Element& line) {
  CJXQDFLR_Rect box;
  for (const Element* child : MainChildren(line)) {
    if (!child->IsLeaf() || !(child->Is(StructureType::kSpan) || child->Is(StructureType::kActualText)))
      continue;
    box = box.HasArea() ? box.United(BoxOf(*child)) : BoxOf(*child);
  }
  return box.HasArea() ? box : CJXQDFLR_Rect{};
}

// ---- How high a line of text would be in an empty cell

// The mean height, without the smallest ones as long as they pull it away from the middle: indices and stray
// marks are no lines.
float TrimmedMeanFromBelow(std::vector<float> heights) {
  std::ranges::sort(heights);
  const float largest = heights.back();
  double sum = std::accumulate(heights.begin(), heights.end(), 0.0);
  auto first = heights.begin();
  const auto mean = [&] { return sum / static_cast<double>(heights.end() - first); };
  while (*first < largest && std::abs((*first + largest) / 2 - mean()) > mean() / 4) {
    const auto next = std::upper_bound(first, heights.end(), *first);
    sum -= std::accumulate(first, next, 0.0);
    first = next;
  }
  return static_cast<float>(mean());
}

// The lines of text in a row of a table.
class RowLines {
 public:
  explicit RowLines(const Element& row) {
    for (Element* cell : Children(row)) {
      if (!cell->Is(StructureType::kTableCell) || IsField(*cell, FormType::kTextBox)) continue;
      for (const Element* line : CollectLineElements(*cell)) {
        const CJXQDFLR_Rect text = TextBoxOfLine(*line);
        if (text.HasArea()) lines_.push_back({BoxOf(*cell).Vertical(), text.Height()});
      }
    }
  }

  // From the cells that are as high as this one, if they have any text.
  float EstimateRowLineHeight(const Element& cell) const {
    const CJXQDFLR_FloatRange band = BoxOf(cell).Vertical();
    std::vector<float> level, others;
    for (const Line& line : lines_) {
      const bool is_level = FloatNearlyEqual(line.band.lo, band.lo, kLeastFieldSide) &&
                            FloatNearlyEqual(line.band.hi, band.hi, kLeastFieldSide);
      (is_level ? level : others).push_back(line.height);
    }
    if (!level.empty()) return TrimmedMeanFromBelow(std::move(level));
    return others.empty() ? band.Length() / 2 : TrimmedMeanFromBelow(std::move(others));
  }

 private:
  struct Line {
    CJXQDFLR_FloatRange band;
    float height;
  };
  std::vector<Line> lines_;
};

// Half the room, unless the estimate fits into it.
float FitLineHeight(float estimate, float room) {
  return estimate >= kLeastFieldSide && estimate <= room ? estimate : room / 2;
}

// ---- Underlines

// Text may reach a little into one end of the line to write on.
bool IsFreeToWriteOn(const Element& underline, const Element& line, const ReadingFrame& frame) {
  const CJXQDFLR_FloatRange extent = frame.Along(BoxOf(underline));
  const float thickness = frame.Across(BoxOf(line)).Length();
  return std::ranges::all_of(MainChildren(line), [&](const Element* part) {
    const CJXQDFLR_FloatRange own = frame.Along(BoxOf(*part));
    if (!extent.Intersects(own)) return true;
    const CJXQDFLR_FloatRange common = extent.Intersection(own);
    const bool is_at_an_end = FloatNearlyEqual(common.lo, extent.lo, kLeastFieldSide) ||
                              FloatNearlyEqual(common.hi, extent.hi, kLeastFieldSide);
    return thickness > common.Length() && is_at_an_end;
  });
}

}  // namespace

void MarkEmptyCellTextBox(Element& cell) {
  if (cell.GetContents().Count() == 0 && !cell.HasAttr(attr::kFormType)) {
    cell.SetAttr(attr::kFormType, FormType::kTextBox);
  }
}

void SizeEmptyCellTextBoxes(const Element& table) {
  for (const Element* row : Children(table)) {
    if (!row->Is(StructureType::kTableRow)) continue;
    std::optional<RowLines> lines;
    for (Element* cell : Children(*row)) {
      if (!cell->Is(StructureType::kTableCell) || !IsField(*cell, FormType::kTextBox)) continue;
      const CJXQDFLR_Rect room = InsetByBorderThickness(*cell);
      if (room.IsNull()) continue;
      if (!lines) lines.emplace(*row);
      MarkTextBox(*cell, room, FitLineHeight(lines->EstimateRowLineHeight(*cell), room.Height()));
    }
  }
}

void MarkUnderlineTextBoxes(Element& lines) {
  const CJXQDFLR_Rect room = BoxOf(lines);
  for (const Element* line : CollectLineElements(lines)) {
    const ReadingFrame frame(line->GetOrientation());
    for (Element* mark : LeadingChildren(*line)) {
      if (!HasCode(*mark, attr::kDecoration, Decoration::kUnderline) || mark->HasAttr(attr::kFormType) ||
          !IsFreeToWriteOn(*mark, *line, frame)) {
        continue;
      }
      mark->SetAttr(attr::kFormType, FormType::kTextBox);
      if (!(room.Width() >= kLeastFieldSide && room.Height() >= kLeastFieldSide)) continue;

      float height = TextBoxOfLine(*line).Height();
      if (std::isnan(height)) {
        const Element* row =
            lines.Is(StructureType::kTableCell) ? FindAncestor(lines, StructureType::kTableRow) : nullptr;
        if (!row) continue;
        height = FitLineHeight(RowLines(*row).EstimateRowLineHeight(lines), room.Height());
      }
      const CJXQDFLR_Rect box = BoxOf(*mark);
      MarkTextBox(*mark, {box.left, box.right, box.bottom, box.bottom + height}, height);
    }
  }
}

}  // namespace layout

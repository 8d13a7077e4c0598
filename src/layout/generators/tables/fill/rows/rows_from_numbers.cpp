// Rows by their numbers. A cell holds one number, so that lines which all end with one are rows, however
// close they stand:
//
//   ---------------------------------
//   Age          2.706**      0.170*
//                (0.969)     (0.190)
//   ---------------------------------
//                  Total      511.82

#include <map>

#include "layout/elements/text/measured_chars.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"

namespace layout {
namespace {

// What a line of text has in one column.
struct CellText {
  int digits = 0, letters = 0, characters = 0;

  bool IsNumber() const { return digits > letters; }
};

struct NumberLine {
  CJXQDFLR_FloatRange extent;  // from bottom to top
  std::vector<CellText> cells;
};

using Columns = std::vector<CJXQDFLR_FloatRange>;

// From the top. Nothing when some text doesn't run along the lines.
std::optional<std::vector<NumberLine>> ReadNumberLines(const Area& strip, const CJXQDFLR_Rect& box,
                                                       const Columns& columns) {
  constexpr float kSameBaseline = 1;  // points
  std::map<float, NumberLine, std::greater<>> lines;
  for (const CJXQDFLR_ContentElement* element : ElementsAround(strip)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text || !box.Vertical().ContainsValue(BoxOf(*text).Vertical().Center())) continue;
    const CJXQ_Matrix matrix = text->GetMatrix();
    if (matrix.b != 0 || matrix.c != 0) return std::nullopt;
    auto line = lines.lower_bound(matrix.f + kSameBaseline);
    if (line == lines.end() || line->first < matrix.f - kSameBaseline)
      line = lines.emplace_hint(line, matrix.f, NumberLine{{}, std::vector<CellText>(columns.size())});
    for (const MeasuredChar& character : MeasuredChars(*text)) {
      const CJXQDFLR_Rect place = character.Box();
      if (character.kind == CharKind::kBlank) continue;
      const auto column = std::ranges::find_if(columns, [&](const CJXQDFLR_FloatRange& range) {
        return range.ContainsValue(place.Horizontal().Center());
      });
      if (column == columns.end()) continue;
      CellText& cell = line->second.cells[column - columns.begin()];
      cell.digits += IsUnicodeDigit(character.code_point);
      cell.letters += base::MajorClassOf(character.code_point) == base::MajorClass::Letter;
      ++cell.characters;
      line->second.extent.Union(place.Vertical());
    }
  }
  std::vector<NumberLine> found;
  for (auto& [baseline, line] : lines) {
    if (line.extent.IsValid()) found.push_back(std::move(line));
  }
  return found;
}

// What stands in a box of its own is one cell: "(1, 0)" above "0.25".
bool IsRowOfDrawnCells(const Fill& fill, const Area& strip) {
  const std::vector<int>& columns = strip.Lines(kColumnLines);
  return columns.size() > 2 && std::all_of(columns.begin() + 1, columns.end() - 1, [&](int column) {
           return fill.lines.Lengths(kColumnLines).contains(column);
         });
}

}  // namespace

bool BuildRowsFromNumbers(Fill& fill, const Area& strip, float character_height) {
  if (IsRowOfDrawnCells(fill, strip)) return false;
  const std::optional<CJXQDFLR_Rect> box = strip.PageBox();
  Columns columns;
  for (const Area& column : strip.Columns()) {
    const std::optional<CJXQDFLR_Rect> place = column.PageBox();
    if (place && !column.IsEmpty()) columns.push_back(place->Horizontal());
  }
  if (!box || columns.size() < 2) return false;
  const std::optional<std::vector<NumberLine>> lines = ReadNumberLines(strip, *box, columns);
  // A label further down stands in the middle of its rows.
  if (!lines || lines->size() < 2 || lines->front().cells.front().characters == 0) return false;
  const bool all_end_with_number =
      std::ranges::all_of(*lines, [](const NumberLine& line) { return line.cells.back().IsNumber(); });
  const auto has_text_in_all = [&](size_t column) {
    return std::ranges::all_of(*lines,
                               [&](const NumberLine& line) { return line.cells[column].characters > 0; });
  };
  bool has_another = false;
  for (size_t i = 0; i + 1 < columns.size(); ++i) has_another |= has_text_in_all(i);
  if (!all_end_with_number || !has_another) return false;
  std::vector<float> places;
  for (size_t i = 1; i < lines->size(); ++i) {
    // The rule of a row may end before the first column, and lie off the middle where letters reach down.
    const CJXQDFLR_FloatRange gap{(*lines)[i].extent.hi, (*lines)[i - 1].extent.lo};
    const std::optional<int> drawn = FindLineInPageRect(
        fill.lines, kRowLines, {box->left, box->right, gap.lo, gap.hi}, strip.Span(Axis::X));
    places.push_back(drawn ? fill.lines.PagePosition(kRowLines, *drawn).value_or(gap.Center())
                           : gap.Center());
  }
  std::ranges::sort(places);
  ProposeNewRows(fill, strip, places, character_height, "a cell holds one number");
  return true;
}

}  // namespace layout

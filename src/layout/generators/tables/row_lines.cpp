/*
 * Sorts text elements by their top edge and gathers them into lines, each with the stretches its
 * characters cover, the place of its digits and its largest font size.
 */
#include "layout/generators/tables/row_lines.h"

#include "layout/elements/element_access.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/character_sets.h"

namespace layout {

std::vector<RowLine> ReadRowLines(ElementList texts) {
  constexpr float kBlank = 0.7f;  // between columns, in heights of the line
  std::ranges::stable_sort(texts, std::greater(), [](const auto* text) { return BoxOf(*text).top; });
  std::vector<RowLine> lines;
  for (const CJXQDFLR_ContentElement* element : texts) {
    const CJXQDFLR_TextElement& text = *AsTextElement(element);
    const CJXQDFLR_FloatRange height = BoxOf(text).Vertical();
    // Just the latest line is tried, which the sort allows; its extent grows with each element
    // that joins.
    if (lines.empty() || !lines.back().extent.ContainsValue(height.Center())) lines.emplace_back();
    lines.back().extent.Union(height);
    lines.back().font_size = std::max(lines.back().font_size, GetElementFontSize(text).value_or(0));
    for (const MeasuredChar& character : MeasuredChars(text)) {
      const CJXQDFLR_FloatRange place = text.GetCharBBox(character.index).Horizontal();
      lines.back().columns.InsertRange(place);
      if (IsUnicodeDigit(character.code_point)) lines.back().digits.Union(place);
    }
  }
  // This waits until the line's height is final: at a height of 10, gaps under 7 close, which
  // joins words but not columns.
  for (RowLine& line : lines) line.columns.MergeCloserThan(kBlank * line.extent.Length());
  return lines;
}

}  // namespace layout

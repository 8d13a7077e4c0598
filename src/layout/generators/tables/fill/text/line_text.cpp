#include "layout/generators/tables/fill/text/line_text.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {

LineText::LineText(const TableGridBand& line) {
  ElementList elements = line.elements;
  SortElementsByOrientation(elements, ReadingFrame(), kLineStart);
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      for (const MeasuredChar& character : MeasuredChars(*text)) {
        pieces_.push_back(
            {character.Box(Measure::kFontClipped).Horizontal(), text->GetCharText(character.index)});
      }
    } else if (HasPathOrImageParts(*element)) {
      pieces_.push_back({BoxOf(*element).Horizontal(), element->FindPartList()->CollectEntryTexts()});
    } else {
      is_readable_ = false;
    }
  }
}

CJXQ_WideString LineText::TextIn(const CJXQDFLR_FloatRange& range) const {
  CJXQ_WideString text;
  for (const Piece& piece : pieces_) {
    if (range.Contains(piece.range)) text.append(piece.text);
  }
  return text;
}

std::optional<CJXQ_WideString> LineText::In(const CJXQDFLR_FloatRange& range) const {
  if (!is_readable_) return std::nullopt;
  CJXQ_WideString text = TextIn(range);
  return text.IsEmpty() ? std::nullopt : std::optional(std::move(text));
}

void SortBandTextElements(BlockOrientation orientation, TableGridBand& line) {
  if (std::ranges::all_of(line.elements, &CJXQDFLR_ContentElement::IsText))
    SortElementsByOrientation(line.elements, ReadingFrame(orientation), kLineStart);
}

bool ManyBandsHaveCjkPunctuation(std::span<const TableGridBand> lines) {
  constexpr CharSet kMarks = U"\u3001\u3002\uFF01\uFF0C\uFF1B\uFF1F";
  const auto count = std::ranges::count_if(lines, [&](const TableGridBand& line) {
    return !line.cross_extents.IsEmpty() &&
           std::ranges::any_of(line.elements, [&](const CJXQDFLR_ContentElement* element) {
             return ContainsAny(element->GetText(), kMarks);
           });
  });
  return count >= 2 && std::ssize(lines) / 3 <= count;
}

bool AreBandsTextEqual(const TableGridBand& a, const TableGridBand& b) {
  constexpr float kAsHigh = 0.95f;
  const float first = a.extent.Length(), second = b.extent.Length();
  if (a.cross_extents.Count() != b.cross_extents.Count() || second * kAsHigh > first ||
      second < first * kAsHigh) {
    return false;
  }
  CJXQDFLR_RangeList both = a.cross_extents;
  both.AddAll(b.cross_extents);
  return both.Count() == a.cross_extents.Count() && GetBandText(a) == GetBandText(b);
}

}  // namespace layout

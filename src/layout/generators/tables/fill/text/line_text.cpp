/*
 * Reads the text of a table line from its elements and compares lines by it. LineText sorts the
 * elements once and stores characters with their horizontal ranges, so that several parts can be
 * read without sorting again. The functions for several lines go back to the elements for shares
 * and marks, and to the stored text only for equality.
 */
#include "layout/generators/tables/fill/text/line_text.h"

#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {

LineText::LineText(const TableGridBand& line) {
  // Sorts a copy, so the order in the line stays as it was.
  ElementList elements = line.elements;
  SortElementsByOrientation(elements, ReadingFrame(), kLineStart);
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      for (const MeasuredChar& character : MeasuredChars(*text)) {
        pieces_.push_back(
            {character.Box(Measure::kFontClipped).Horizontal(), text->GetCharText(character.index)});
      }
    } else if (HasPathOrImageParts(*element)) {
      // Recognised text is one piece with the box of the whole drawing, so a range takes in all of
      // it or nothing.
      pieces_.push_back({BoxOf(*element).Horizontal(), element->FindPartList()->CollectEntryTexts()});
    } else {
      // Concerns the whole line: In() then returns nothing for any range, even one far from this
      // element, while TextIn() still gives the text.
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
  // A line with anything but text keeps its order.
  if (std::ranges::all_of(line.elements, &CJXQDFLR_ContentElement::IsText))
    SortElementsByOrientation(line.elements, ReadingFrame(orientation), kLineStart);
}

bool AreBandsMostlyLatin1(std::span<const TableGridBand> lines) {
  constexpr char32_t kLast = 0xFE;
  std::unordered_set<const CJXQDFLR_ContentElement*> counted;
  size_t latin = 0, all = 0;
  for (const TableGridBand& line : lines) {
    for (const CJXQDFLR_ContentElement* element : line.elements) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      // An element may stand in several lines, and insert() reports whether it is new.
      if (!text || !counted.insert(element).second) continue;
      const std::vector<MeasuredChar> characters = MeasuredChars(*text);
      all += characters.size();
      latin += std::ranges::count_if(characters, [](const MeasuredChar& c) { return c.code_point <= kLast; });
    }
  }
  // Whole numbers avoid rounding, and exactly nine tenths are not enough: 9 of 10 gives 90 > 90,
  // 10 of 11 gives 100 > 99. Without characters the result is false.
  return 10 * latin > 9 * all;
}

bool ManyBandsHaveCjkPunctuation(std::span<const TableGridBand> lines) {
  constexpr CharSet kMarks = U"\u3001\u3002\uFF01\uFF0C\uFF1B\uFF1F";
  const auto count = std::ranges::count_if(lines, [&](const TableGridBand& line) {
    return !line.cross_extents.IsEmpty() &&
           std::ranges::any_of(line.elements, [&](const CJXQDFLR_ContentElement* element) {
             return ContainsAny(element->GetText(), kMarks);
           });
  });
  // The division rounds down: two such lines are enough among eight, but nine need three. Lines
  // without extents still count in the total.
  return count >= 2 && std::ssize(lines) / 3 <= count;
}

bool AreBandsTextEqual(const TableGridBand& a, const TableGridBand& b) {
  constexpr float kAsHigh = 0.95f;
  constexpr float kBlank = 0.5f;  // between columns, in heights of the line
  const float first = a.extent.Length(), second = b.extent.Length();
  // Neither height may exceed the other by much more than a twentieth. 20 and 21 pass, as 21 *
  // 0.95 = 19.95; 20 and 22 do not, as 20.9 > 20.
  if (second * kAsHigh > first || second < first * kAsHigh) return false;
  // The columns of both may begin a little apart, so that no letter stands below its like.
  CJXQDFLR_RangeList columns = a.cross_extents, others = b.cross_extents;
  columns.MergeCloserThan(kBlank * first);
  others.MergeCloserThan(kBlank * first);
  CJXQDFLR_RangeList both = columns;
  both.AddAll(others);
  // A column of one line in a gap of the other raises the count of the union, and one that bridges
  // two columns lowers it. So equal counts mean that the columns pair up.
  return both.Count() == columns.Count() && columns.Count() == others.Count() &&
         GetBandText(a) == GetBandText(b);
}

}  // namespace layout

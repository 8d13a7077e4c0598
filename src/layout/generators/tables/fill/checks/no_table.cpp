// Frames around text that is no table, by what it says.

#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/line_kinds.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/fill/text/page_parts.h"

namespace layout {

// More than nine tenths of the characters must have a code below 0xFF. Nine of ten are too few (90
// is not above 90), 19 of 20 are enough, and a box without characters fails.
bool IsRegionTextMostlyLatin1(const Area& box) {
  constexpr char32_t kLast = 0xFF;
  const std::optional<CJXQDFLR_Rect> page = box.PageBox();
  if (!page) return false;
  // Font boxes narrower or lower than a fifth of a region pixel are replaced by the box of the
  // glyph, so that such characters are still counted.
  const float thin = box.lines().region_pixel() / 5;
  size_t latin = 0, count = 0;
  for (const CJXQDFLR_ContentElement* const element : box.content().ElementsIn(box.content().Rows())) {
    const CJXQDFLR_TextElement* const text = AsTextElement(element);
    // The elements come from whole rows and can lie outside the box, so those that don't meet it
    // are skipped before their characters are measured.
    if (!text || !page->Meets(BoxOf(*text, Measure::kFontClipped))) continue;
    for (const MeasuredChar& character : MeasuredChars(*text)) {
      CJXQDFLR_Rect place = character.Box(Measure::kFontClipped);
      if (place.Width() < thin || place.Height() < thin) place = character.Box(Measure::kGlyphs);
      // A character that sticks out of the box counts on neither side of the share.
      if (!place.HasArea() || !page->Contains(place)) continue;
      ++count;
      latin += character.code_point < kLast;
    }
  }
  return 10 * latin > 9 * count;
}

// Only a formula that lies wholly in the box puts the rows to the test: they must then line up at
// their start. Without one the box passes, but a box with no place on the page fails.
bool PassesFormulaRowCheck(const Area& box) {
  const std::optional<CJXQDFLR_Rect> page = box.PageBox();
  if (!page) return false;
  const ElementList elements = box.content().ElementsIn(box.Span(Axis::Y));
  const bool has_formula = std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    return element->GetKind() == ElementKind::kFormula && page->Contains(BoxOf(*element));
  });
  return !has_formula || AreBandsAlignedAtTableEdge(box.ContentRows(), TextEnd::kStart, InnerGaps::kAllowed);
}

// Two column lines enclose a single column. Only then does the first line of content decide, and a
// column without content passes.
bool IsNotChapterOrNameColumn(const Area& box) {
  if (box.Lines(kColumnLines).size() != 2) return true;
  const TextRows& lines = box.ContentRows();
  return lines.empty() || !IsChapterOrNameLabelBand(lines.front());
}

bool HasSliceWithCentredLargeRows(const Area& box) {
  constexpr size_t kFewest = 10;
  if (box.Lines(kColumnLines).size() != 2) return false;
  // The order of the slices matters. The first that has inner column lines or fewer than ten lines
  // of text ends the search with false, even if a later one would pass, while a match before it
  // has already returned true.
  for (const Area& slice : box.Rows()) {
    const TextRows& text = slice.Text();
    if (slice.Lines(kColumnLines).size() != 2 || text.size() < kFewest) return false;
    // Equal counts mean that no other content adds a line of its own to those of the text.
    if (text.size() == slice.ContentRows().size() && HasCentredLargeTextRows(text)) return true;
  }
  return false;
}

bool HasContentsSlice(const Area& box) {
  return std::ranges::any_of(box.Rows(),
                             [](const Area& slice) { return IsTableOfContentsRegion(slice.ContentRows()); });
}

bool IsNumberWrappedInCell(std::span<const TableGridBand> lines, const Area& cell) {
  const std::optional<CJXQDFLR_Rect> page = cell.PageBox();
  return page && IsNumberWrappedAcrossBands(lines, page->Horizontal());
}

// Both signs are needed: lines that share no clear gap, and the punctuation of sentences in many
// of them.
bool IsPunctuatedTextBlock(const Area& box) {
  const TextRows& text = box.Text();
  return HasNoCommonClearGap(text) && ManyBandsHaveCjkPunctuation(text);
}

bool HasTableStructureAncestor(const CJXQDFLR_StructureElement& element) {
  const auto is_part_of_table = [](const CJXQDFLR_StructureElement& each) {
    const StructureType type = each.GetType();
    return type == StructureType::kTableRow || type == StructureType::kTableHeaderCell ||
           type == StructureType::kTableCell || type == StructureType::kFrame;
  };
  // The element itself is tested first, then those above it, so a cell counts as well as the text
  // within it. A frame counts like a part of a table.
  return is_part_of_table(element) || FindAncestorIf(element, is_part_of_table);
}

}  // namespace layout

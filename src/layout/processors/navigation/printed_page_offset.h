#pragma once

// A printed table of contents often counts from the first chapter, not from the cover. What its lines say is
// first taken as the page's place in the file; the pages that follow show how far that is off.

#include <array>
#include <string>
#include <string_view>

#include "layout/elements/fwd.h"
#include "layout/framework/page_records.h"

namespace layout {

// Moves the targets of the printed table of contents, in all that the document remembers, if this page tells
// by how much. Each is moved once: later pages leave it alone.
void CorrectPrintedPages(CJXQDFLR_RecognizeContext& context);

// Returns whether most lines of a page, or five in a row, hold leaders.
bool IsContentsLikePage(StructureSpan lines);

// ---- Page numbers in headers and footers

// "- 12 -" has the number "12". No text when there is anything else, or more than one number.
struct PageNumberRun {
  std::u16string text;
  bool is_decimal = false;  // else Roman
};
PageNumberRun ExtractPageNumberRun(std::u16string_view text);
bool EqualsIgnoringDigitWidth(std::u16string_view a, std::u16string_view b);
bool PageNumberPartEquals(std::u16string_view text, std::u16string_view number);
bool TextMatchesLabel(std::u16string_view text, std::u16string_view label);

// Returns by how much the printed numbers of the first numbered page, in its footer and its header, are ahead
// of the page's place in the file. -1 where they are not.
std::array<int, 2> PageNumberHintOffsets(const CJXQDFLR_PageNumberTexts& hint);

}  // namespace layout

#pragma once

// Does a text read as a page number, and does the section end in one?

#include <optional>
#include <string_view>

#include "layout/elements/element_access.h"
#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Returns whether it is a number, Arabic or Roman, with a few words around it: "- 5 -", "xiv", "Page 5 of
// 12", "第5页".
bool IsPageNumberText(std::u16string_view text);

// The texts, from left to right, that reach down to the bottom of `rect` if they read as a page number and
// stand free. Nothing otherwise.
std::optional<ElementList> FindPageNumberAtBottom(ElementSpan elements, const CJXQDFLR_Rect& rect,
                                                  float pixel_size);

// The texts of a page number that stands under the gap between two columns, closer than a line below them.
// Nothing otherwise.
ElementList FindPageNumberUnderGutter(ElementSpan elements);

// Returns whether the texts are a title with the page's number far to one side.
bool IsNumberedTitle(ElementList texts);

// The texts of a page number that stands alone at the page's upper or lower edge, clearly apart from all text
// of the section, and the pictures beside it. Nothing otherwise.
ElementList FindPageNumberInMargin(ElementSpan elements, const CJXQDFLR_Rect& page, BandSide side);

// Sorts by the left edges; elements without a box come last.
void SortElementsByLeft(ElementList& elements);

}  // namespace layout

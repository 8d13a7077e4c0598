#pragma once

// HTML as clipboards hold it: behind a header of five lines that tells, in bytes of UTF-8, where the document
// and the copied fragment begin and end.

#include <string>
#include <string_view>

// `head` is a whole head element.
std::u16string BuildHtmlClipboardText(std::u16string_view head, std::u16string_view fragment);
// With a head of ours.
std::u16string WrapSectionHtmlFragment(std::u16string_view fragment);
// The same in an older version, whose fragment has the line ends around it.
std::u16string CopyHtmlToClipboardFormat(std::u16string_view head, std::u16string_view fragment);
std::u16string CopyHtmlDefaultHead();

namespace editors {

// Numbers without any locale.
std::u16string FixedText(double value, int decimals);
// "1,2,3"
std::u16string RgbText(uint32_t rgb);
// For a "font-family" in a style attribute. A document chooses its fonts' names: none may end the value, or
// the attribute.
std::u16string StyleFontName(std::u16string_view name);
// Text between tags, with all of its blanks.
std::u16string HtmlText(std::u16string_view text);

}  // namespace editors

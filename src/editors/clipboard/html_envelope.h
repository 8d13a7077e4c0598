#pragma once

// The HTML format of clipboards. A header of five lines tells where the document and the copied fragment
// begin and end, in bytes of UTF-8.

#include <string>
#include <string_view>

// `head` is a complete "head" element.
std::u16string BuildHtmlClipboardText(std::u16string_view head, std::u16string_view fragment);
// Uses the default "head" element.
std::u16string WrapSectionHtmlFragment(std::u16string_view fragment);
// Writes an older version, in which the fragment includes the line breaks around it.
std::u16string CopyHtmlToClipboardFormat(std::u16string_view head, std::u16string_view fragment);
std::u16string CopyHtmlDefaultHead();

namespace editors {

// Formats a number independently of the locale.
std::u16string FixedText(double value, int decimals);
// Returns a colour in the form "1,2,3".
std::u16string RgbText(uint32_t rgb);
// Returns a colour in the form "0a80ff".
std::u16string HexRgb(uint32_t rgb);
// Escapes a font name for "font-family" in a style attribute. Names come from the document, and must not be
// able to end the value or the attribute.
std::u16string StyleFontName(std::u16string_view name);
// Where a line begins or ends beside a text, and where another blank stands before it.
struct LineEnds {
  bool before = true, behind = true;
};
// Escapes text between tags, and keeps all of its spaces. Only those that a browser would drop become
// no-break spaces.
std::u16string HtmlText(std::u16string_view text, LineEnds ends = {});

// Returns an "img" element that contains the picture. `png` is a PNG file in Base64.
std::u16string PictureHtml(int width, int height, std::string_view png);

}  // namespace editors

/*
 * Builds the text of the HTML clipboard format and the small pieces of markup that go into it. The
 * three functions that build the complete text differ in version, head and fragment limits, and
 * leave the layout to Wrap, which computes the byte offsets before it joins the parts. The helpers
 * in `editors` turn numbers, colours, font names, text and pictures into HTML that can stand in a
 * fragment.
 */
#include "editors/clipboard/html_envelope.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "base/markup.h"
#include "base/utf8.h"
#include "base/wide_string.h"

namespace {

constexpr std::u16string_view kBeforeHead = u"<html>\r\n", kBeforeBody = u"\r\n<body>\r\n",
                              kBegin = u"<!--StartFragment-->", kEnd = u"<!--EndFragment-->",
                              kAfterEnd = u"\r\n</body>\r\n</html>", kLineEnd = u"\r\n";

// Pads the number with zeros to ten digits, so 105 becomes "0000000105". The header thus has the
// same length whatever the offsets are, and they can be computed before it is written. The min
// keeps the unsigned subtraction from wrapping around.
std::u16string HeaderLine(std::u16string_view name, size_t offset) {
  constexpr size_t kDigits = 10;
  const std::string digits = std::to_string(offset);
  std::u16string line(name);
  line.append(kDigits - std::min(digits.size(), kDigits), u'0');
  line.append(digits.begin(), digits.end());
  line += kLineEnd;
  return line;
}

enum class FragmentIs { Exact, WithLineEnds };

std::u16string Wrap(std::u16string_view version, std::u16string_view head, std::u16string_view before_body,
                    std::u16string_view fragment, FragmentIs extent) {
  // This is the length of the five header lines: 13 for the version, then 22, 20, 26 and 24 for
  // the offsets. It has to be changed along with any name, digit count or version text of another
  // length.
  constexpr size_t kHeaderSize = 105;
  const size_t line_end = kLineEnd.size();
  const size_t around = extent == FragmentIs::WithLineEnds ? line_end : 0;
  // Offsets count bytes of UTF-8, so the head and the fragment are measured after conversion. The
  // fixed parts are plain ASCII, where a character is one byte. The sum must follow the order in
  // which the parts are joined below.
  const size_t begin = kHeaderSize + kBeforeHead.size() + Utf16ToUtf8String(head).size() +
                       before_body.size() + kBegin.size() + line_end;
  const size_t end = begin + Utf16ToUtf8String(fragment).size();
  const size_t total = end + line_end + kEnd.size() + kAfterEnd.size();

  std::u16string text(version);
  text += HeaderLine(u"StartHTML:", kHeaderSize);
  text += HeaderLine(u"EndHTML:", total);
  text += HeaderLine(u"StartFragment:", begin - around);
  text += HeaderLine(u"EndFragment:", end + around);
  for (const std::u16string_view part :
       {kBeforeHead, head, before_body, kBegin, kLineEnd, fragment, kLineEnd, kEnd, kAfterEnd}) {
    text += part;
  }
  return text;
}

// Replaces incomplete surrogate pairs, which can't be written as UTF-8. The offsets would be wrong otherwise.
std::u16string WellFormed(std::u16string_view text) {
  return CJXQ_WideString::FromUTF8(Utf16ToUtf8String(text));
}

constexpr std::u16string_view kOldVersion = u"Version:0.9\r\n", kVersion = u"Version:1.0\r\n";

}  // namespace

std::u16string BuildHtmlClipboardText(std::u16string_view head, std::u16string_view fragment) {
  return Wrap(kVersion, head, kBeforeBody, WellFormed(fragment), FragmentIs::Exact);
}

std::u16string WrapSectionHtmlFragment(std::u16string_view fragment) {
  return Wrap(kOldVersion, CopyHtmlDefaultHead(), u"<body>\r\n", WellFormed(fragment), FragmentIs::Exact);
}

std::u16string CopyHtmlToClipboardFormat(std::u16string_view head, std::u16string_view fragment) {
  return Wrap(kOldVersion, head, kBeforeBody, WellFormed(fragment), FragmentIs::WithLineEnds);
}

std::u16string CopyHtmlDefaultHead() {
  return u"<head>\r\n"
         u"<meta http-equiv=Content-Type content=\"text/html;charset=utf-8\">\r\n"
         u"<meta name=ProgId content=ZelvoPDF>\r\n"
         u"<meta name=Generator content=\"tolvane zelvopdf\">\r\n"
         u"<meta name=Originator content=tolvane>\r\n"
         u"<style>\r\n"
         u"</style>\r\n"
         u"</head>";
}

std::u16string editors::FixedText(double value, int decimals) {
  constexpr double kMost = 1e9;
  std::array<char, 40> buffer;
  // Written as a negated test so that NaN, which fails every comparison, also becomes 0. The limit
  // keeps the number short enough for the buffer: a sign, ten digits after rounding up and a point
  // leave room for 28 decimals.
  if (!(value > -kMost && value < kMost)) value = 0;
  const auto end = std::to_chars(buffer.begin(), buffer.end(), value, std::chars_format::fixed, decimals).ptr;
  return std::u16string(buffer.begin(), end);
}

std::u16string editors::RgbText(uint32_t rgb) {
  const std::string text = std::to_string(rgb >> 16 & 0xFF) + ',' + std::to_string(rgb >> 8 & 0xFF) + ',' +
                           std::to_string(rgb & 0xFF);
  return std::u16string(text.begin(), text.end());
}

std::u16string editors::PictureHtml(int width, int height, std::string_view png) {
  return u"<img style='height:" + FixedText(height, 0) + u"pt;width:" + FixedText(width, 0) +
         u"pt' src=\"data:image/png;base64," + std::u16string(png.begin(), png.end()) + u"\"/>";
}

std::u16string editors::HexRgb(uint32_t rgb) {
  std::u16string digits;
  // Goes through the lower 24 bits from the highest group of four to the lowest. Leading zeros
  // stay, and anything above the colour is ignored.
  for (int shift = 20; shift >= 0; shift -= 4) digits += u"0123456789abcdef"[rgb >> shift & 0xF];
  return digits;
}

std::u16string editors::StyleFontName(std::u16string_view name) {
  // These characters are dropped, not escaped, because a browser resolves the escapes of an
  // attribute before it reads the style. What remains, such as an ampersand, is escaped as usual.
  constexpr std::u16string_view kEndValues = u"\"'\\;:{}()<>,/";
  std::u16string safe;
  std::ranges::copy_if(name, std::back_inserter(safe),
                       [&](char16_t unit) { return kEndValues.find(unit) == kEndValues.npos; });
  return EscapeMarkup(safe);
}

std::u16string editors::HtmlText(std::u16string_view text, LineEnds ends) {
  constexpr char16_t kBlankThatStays = 0xA0;
  std::u16string kept(text);
  for (size_t i = 0; i < kept.size(); ++i) {
    // Looks at the text as changed so far. Of three blanks between two words the second becomes a
    // no-break space, and the third can then stay, since it no longer follows a plain blank.
    const bool would_go =
        (i == 0 ? ends.before : kept[i - 1] == u' ') || (i + 1 == kept.size() && ends.behind);
    if (kept[i] == u' ' && would_go) kept[i] = kBlankThatStays;
  }
  return EscapeMarkup(kept);
}

/*
 * Writes the words of an editor as HTML. WriteRuns does the shared work: it cuts the words into
 * runs of equal look, finds the font of each, sets the "div" tags of the paragraphs and calls back
 * for the markup of each run. BuildCopyHtml and GetWordsHtml differ in that callback, the first
 * with all styles, the second with fewer. TextCopyHtml and GetWordsHtml also wrap the result for
 * the clipboard.
 */
#include "editors/clipboard/words_html.h"

#include <algorithm>
#include <cmath>

#include "base/function_ref.h"
#include "base/markup.h"
#include "base/number_text.h"
#include "base/numbers.h"
#include "editors/clipboard/html_envelope.h"
#include "editors/section/text_format.h"
#include "pdf/font/fonts/pdf_font.h"

namespace editors {
namespace {

namespace word_style = pdf::word_style;

struct FontLook {
  std::u16string name;
  bool bold = false, italic = false;
};

bool IsInSameParagraph(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  return a.props.laid_out.section == b.props.laid_out.section;
}

bool LooksAlike(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  constexpr float kSameSize = 0.1f;
  const CJXQPVT_WordProps &x = a.props, &y = b.props;
  // Sizes may differ by less than 0.1, so 10 and 10.05 share a run. Flags that belong to a single
  // word are masked out, or they would split runs that look the same.
  return std::abs(x.font_size - y.font_size) < kSameSize && a.font_index == b.font_index &&
         x.fill_color == y.fill_color && ((x.style_flags ^ y.style_flags) & ~word_style::kOfOneWord) == 0 &&
         x.highlight_color == y.highlight_color && x.script_kind == y.script_kind;
}

// Where lines of a page are joined, the blank between them may be small.
bool JoinsLines(WordSpan words, size_t index) {
  // The test for a next word must come before the reads of it. The last word therefore never joins
  // lines.
  return words[index].character == u' ' && index + 1 < words.size() &&
         IsInSameParagraph(words[index], words[index + 1]) &&
         words[index].props.laid_out.line != words[index + 1].props.laid_out.line;
}

using WriteRun = base::FunctionRef<void(std::u16string& html, const FontLook& font,
                                        const CJXQPVT_WordProps& props, std::u16string_view text)>;

// Calls `write` once for each run, in order, with text that is already escaped. The result is
// empty, without even a "div", if there are no words or the first one has no font.
std::u16string WriteRuns(WordSpan words, IJXQ_Edit_FontMap& fonts, bool no_div, WriteRun write) {
  if (words.empty() || !fonts.GetFontByIndex(words.front().font_index)) return {};
  FontLook font;  // of the previous run, if this one has none
  std::u16string html(no_div ? u"" : u"<div>");
  for (size_t begin = 0, end = 0; begin < words.size(); begin = end) {
    const CJXQPVT_Word& first = words[begin];
    std::u16string text;
    // Words are compared with the first of the run, not with their neighbour, so small differences
    // in size cannot add up: after 10 and 10.06, a word of 10.12 begins a new run. The first word
    // equals itself for any finite size, so the loop moves on.
    for (end = begin; end < words.size() && (JoinsLines(words, end) || LooksAlike(first, words[end])) &&
                      IsInSameParagraph(first, words[end]);
         ++end)
      text += words[end].character;
    // Each paragraph has its own "div", so that only empty ones after it need a line break.
    const auto line_ends = no_div ? 0 : std::ranges::count(text, u'\n');
    // The line ends were counted above and must not be removed earlier. Without "div" tags they
    // stay in the text for HtmlText.
    if (!no_div) std::erase_if(text, [](char16_t unit) { return unit == u'\r' || unit == u'\n'; });
    if (begin > 0 && !no_div && !IsInSameParagraph(words[begin - 1], first)) html += u"</div><div>";
    if (const pdf::FontPtr known = fonts.GetFontByIndex(first.font_index)) {
      font = {.name = std::u16string(std::u16string_view(known->GetDisplayFontName())),
              .bold = known->GetFace().IsBold(),
              .italic = known->GetFace().IsItalic()};
      // A font without a display name still needs one in the markup; the first run takes the
      // default, later runs a fixed name.
      if (font.name.empty()) font.name = begin == 0 ? DefaultFontName() : u"SimSun";
    }
    // A copy, so that bold or italic added for this run is not passed on to a next run that has no
    // font of its own.
    FontLook look = font;
    look.bold = look.bold || first.props.HasStyle(word_style::kSyntheticBold);
    look.italic = look.italic || first.props.HasStyle(word_style::kSyntheticItalic);
    // The comparison with 0 comes first because there is no word before the first one.
    const bool begins_paragraph = begin == 0 || !IsInSameParagraph(words[begin - 1], first);
    const bool ends_paragraph =
        line_ends > 0 || end == words.size() || !IsInSameParagraph(words[end - 1], words[end]);
    // A blank before the run counts like the start of a paragraph, because HTML folds neighbouring
    // blanks into one even across two spans.
    write(html, look, first.props,
          HtmlText(text, {.before = begins_paragraph || words[begin - 1].character == u' ',
                          .behind = ends_paragraph}));
    // The first line end is the close of the paragraph itself. Three of them give two empty
    // paragraphs.
    for (auto line = line_ends; line > 1; --line) html += u"</div><div><br>";
  }
  if (!no_div) html += u"</div>";
  return html;
}

}  // namespace

std::u16string BuildCopyHtml(WordSpan words, IJXQ_Edit_FontMap& fonts, bool no_div) {
  return WriteRuns(
      words, fonts, no_div,
      [](std::u16string& html, const FontLook& font, const CJXQPVT_WordProps& props,
         std::u16string_view text) {
        struct Tag {
          bool holds;
          std::u16string_view name;
        };
        // The names carry their closing bracket, so that "<" or "</" in front completes a tag.
        const Tag tags[] = {{props.script_kind == pdf::ScriptKind::Subscript, u"sub>"},
                            {props.script_kind == pdf::ScriptKind::Superscript, u"sup>"},
                            {props.HasStyle(word_style::kStrikeOut), u"s>"},
                            {props.HasStyle(word_style::kUnderline), u"u>"},
                            {font.italic, u"i>"},
                            {font.bold, u"b>"}};
        for (const Tag& tag : tags) {
          if (tag.holds) html.append(u"<").append(tag.name);
        }
        html += u"<span style=\"mso-spacerun:'yes';font-family:'" + StyleFontName(font.name) + u"'";
        if (props.HasStyle(word_style::kHighlight)) {
          // The colour is written in several notations, for programs that understand only one of
          // them.
          const std::u16string rgb = u"rgb(" + RgbText(props.highlight_color) + u")";
          html += u";background-color:" + rgb + u";mso-highlight:" + rgb + u";background-color: #" +
                  HexRgb(props.highlight_color);
        }
        const std::string size = FloatToChars(props.font_size);
        // The name of the font is prepared twice in different ways, by StyleFontName for the style
        // and by EscapeMarkup for the attribute of "font".
        html += u";color:rgb(" + RgbText(props.fill_color) + u");color: #" + HexRgb(props.fill_color) +
                u";font-size:" + std::u16string(size.begin(), size.end()) +
                u"pt;mso-font-kerning:0pt;\" ><font face=\"" + EscapeMarkup(font.name) + u"\">";
        html.append(text).append(u"</font></span>");
        // Closes in reverse order, so that the tags nest: underlined bold text gives <u><b> and
        // then </b></u>. The index is compared before it is lowered, which keeps the unsigned
        // value from wrapping inside the loop.
        for (size_t i = std::size(tags); i-- > 0;) {
          if (tags[i].holds) html.append(u"</").append(tags[i].name);
        }
      });
}

std::u16string TextCopyHtml(WordSpan words, IJXQ_Edit_FontMap& fonts) {
  return CopyHtmlToClipboardFormat(CopyHtmlDefaultHead(), BuildCopyHtml(words, fonts, /*no_div=*/false));
}

std::u16string GetWordsHtml(WordSpan words, IJXQ_Edit_FontMap& fonts) {
  // Runs are still cut where highlight, script or underline change, though these are not written,
  // so neighbouring spans can have the same style.
  const std::u16string fragment = WriteRuns(
      words, fonts, /*no_div=*/false,
      [](std::u16string& html, const FontLook& font, const CJXQPVT_WordProps& props,
         std::u16string_view text) {
        const std::u16string_view style = font.bold && font.italic ? u"font-style:italic; font-weight:bold"
                                          : font.bold              ? u"font-weight:bold"
                                          : font.italic            ? u"font-style:italic"
                                                                   : u"";
        html += u"<span style=\"mso-spacerun:'yes';font-family:" + StyleFontName(font.name) + u";color:rgb(" +
                RgbText(props.fill_color) + u");font-size:" + FixedText(props.font_size, 4) +
                u"pt;mso-font-kerning:0.0000pt;";
        html.append(style).append(u"\" ><font face=\"").append(EscapeMarkup(font.name)).append(u"\">");
        html.append(text).append(u"</font></span>");
      });
  // An empty fragment is returned without the wrapping, so that callers can see that there is
  // nothing to copy.
  return fragment.empty() ? fragment : WrapSectionHtmlFragment(fragment);
}

}  // namespace editors

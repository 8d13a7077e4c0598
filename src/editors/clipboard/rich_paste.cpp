#include "editors/clipboard/rich_paste.h"

#include <algorithm>

#include "base/utf8.h"
#include "editors/html_paste/html_reader.h"
#include "editors/section/typing_properties.h"
#include "pdf/edit/rtf/rtf_import.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/form/fonts/widget_font_map.h"

namespace editors {
namespace {

namespace word_style = pdf::word_style;

constexpr uint32_t kOpaqueAlpha = 0xFF000000;

HtmlRun FromRtf(const JXQRTFTextRun& source) {
  const auto has = [&](uint32_t flag) { return (source.flags & flag) != 0; };
  HtmlRun run{.font_family = source.font_name,
              .color = source.text_color | kOpaqueAlpha,
              .font_size = source.font_size,
              .bold = has(pdf::rtf_flag::kBold),
              .italic = has(pdf::rtf_flag::kItalic),
              .underline = has(pdf::rtf_flag::kUnderline),
              .line_through = has(pdf::rtf_flag::kStrikeOut),
              .superscript = has(pdf::rtf_flag::kSuperscript),
              .subscript = has(pdf::rtf_flag::kSubscript)};
  if (source.charset > 0 && source.charset <= 255)
    run.charset = static_cast<pdf::FontCharset>(source.charset);
  if (has(pdf::rtf_flag::kHighlight)) run.highlight_color = source.highlight_color | kOpaqueAlpha;
  for (const char16_t unit : source.text) {
    if (unit != u'\r') run.text += unit;
  }
  return run;
}

CJXQPVT_WordProps PropsOf(const HtmlRun& run, std::optional<uint32_t> ground, const CJXQPVT_WordProps& like) {
  constexpr float kBoldStroke = 0.028571f;  // of the font size
  CJXQPVT_WordProps props;
  props.text_matrix = like.text_matrix;
  props.style_matrix = like.style_matrix;
  props.horz_scale = like.horz_scale == 0 ? 100 : like.horz_scale;
  props.font_size = run.font_size;
  props.fill_color = run.color >> 24 == 0 ? run.color | kOpaqueAlpha : run.color;
  if (run.superscript || run.subscript) {
    props.script_kind = run.superscript ? pdf::ScriptKind::Superscript : pdf::ScriptKind::Subscript;
    props.script_scale = pdf::kSmallScript;
  }
  const std::optional<uint32_t> highlight = run.highlight_color ? run.highlight_color : ground;
  if (highlight) props.highlight_color = *highlight | kOpaqueAlpha;
  if (run.bold) {
    props.render_mode = 2;
    props.stroke_width = run.font_size * kBoldStroke;
  }
  props.style_flags =
      (highlight ? word_style::kHighlight : 0) | (run.underline ? word_style::kUnderline : 0) |
      (run.line_through ? word_style::kStrikeOut : 0) | (run.bold ? word_style::kSyntheticBold : 0) |
      (run.italic ? word_style::kSyntheticItalic : 0) | (run.is_label ? word_style::kListLabel : 0);
  pdf::ApplySyntheticItalic(props, run.italic);
  return props;
}

}  // namespace

RichText ReadRichText(std::u16string_view html, std::string_view rtf) {
  RichText text;
  if (!html.empty()) {
    text.runs = CJXQPDF_HtmlPasteReader(html).ReadRuns();
    if (!text.runs.empty()) text.format = PasteFormat::Html;
  }
  if (text.runs.empty() && !rtf.empty()) {
    const pdf::RtfText read = RtfParserRun(rtf);
    for (const JXQRTFTextRun& run : read.runs) text.runs.push_back(FromRtf(run));
    if (!text.runs.empty()) text.format = PasteFormat::Rtf;
    if (read.shading_color != pdf::kNoRtfColor) text.ground = read.shading_color;
  }
  return text;
}

int PasteFonts::Find(const Wanted& wanted, char32_t character) {
  if (wanted.family.empty()) return fonts_.GetLetterFontIndex(character, wanted.font_index);
  // Quotes and dots are in Latin and in Chinese fonts; they belong to the text around them.
  const int font = fonts_.FontIndexForName(wanted.family, wanted.charset);
  if (fonts_.CoversChar(font, character)) return font;
  return fonts_.GetLetterFontIndex(character, fonts_.FontIndexForCharName(wanted.family, character));
}

bool PasteFonts::Choose(const Wanted& wanted, char32_t character, CJXQPVT_WordProps& props) {
  const auto [font, is_new] = known_[wanted].try_emplace(character, -1);
  if (is_new) font->second = Find(wanted, character);
  if (font->second < 0) return ShowAsBox(fonts_, character, props);
  props.font_index = font->second;
  props.char_code = fonts_.GetCharCodeInFont(font->second, character);
  return true;
}

std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          PasteFonts& fonts) {
  const HtmlRun* last_named = nullptr;
  std::vector<CJXQPVT_Word> words;
  for (const HtmlRun& run : text.runs) {
    if (!run.font_family.empty()) last_named = &run;
    const HtmlRun& named = last_named ? *last_named : run;
    StyledRun styled{.text = run.text, .props = PropsOf(run, text.ground, like)};
    for (char16_t& unit : styled.text) {
      if (unit == u'\t' || unit == 0xA0) unit = u' ';
    }
    const PasteFonts::Wanted font{.family = named.font_family,
                                  .charset = named.charset.value_or(pdf::FontCharset::kAnsi),
                                  .font_index = named.font_family.empty() ? like.font_index : -1};
    const std::vector<CJXQPVT_Word> of_run = WordsFrom(
        {&styled, 1},
        [&](char32_t character, CJXQPVT_WordProps& props) { return fonts.Choose(font, character, props); });
    words.insert(words.end(), of_run.begin(), of_run.end());
  }
  return words;
}

std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          CPWL_FontMap& fonts) {
  PasteFonts known(fonts);
  return WordsOfRichText(text, like, known);
}

std::vector<CJXQPVT_Word> WordsOfPlainText(std::u16string_view text, const CJXQPVT_WordProps& like,
                                           CPWL_FontMap& fonts) {
  PasteFonts known(fonts);
  StyledRun run{.text = std::u16string(std::u16string_view(DecomposeThaiSaraAm(text))),
                .props = TypingProps(like)};
  std::ranges::replace(run.text, u'\t', u' ');
  return WordsFrom({&run, 1}, [&](char32_t character, CJXQPVT_WordProps& props) {
    if (LeaveGapForBlank(fonts, character, props)) return true;
    return known.Choose({.font_index = props.font_index}, character, props);
  });
}

std::map<std::string, std::string> PasteReport(PasteFormat format) {
  std::map<std::string, std::string> report{{"eventname", "pdf_func_source"}, {"funcname", "PasteFormat"}};
  format == PasteFormat::Html ? report.emplace("button1", "html") : report.emplace("button2", "rtf");
  return report;
}

}  // namespace editors

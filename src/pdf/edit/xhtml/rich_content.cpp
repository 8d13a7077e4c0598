/*
 * Converts between words with their looks and the two texts that describe them: rich content in
 * XHTML and a short default style. For writing, words are gathered into paragraphs and then into
 * runs of the same look, with one span for each run. For reading, pdf::ReadRichText splits the
 * markup into text and style strings, StylesOf resolves those on top of the body style, and the
 * result is one record per character. The functions share no state; fonts are named through a
 * callback that the caller supplies.
 */
#include "pdf/edit/xhtml/rich_content.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>

#include "base/ascii.h"
#include "base/css_values.h"
#include "base/markup.h"
#include "base/number_text.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/thai_forms.h"

namespace {

constexpr std::string_view kUsualFont = "SimSun";
// Larger sizes are ignored on reading, and the character keeps the size it had.
constexpr float kLargestSize = 1638;

// ---- Writing ----

bool LooksTheSame(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  namespace style = pdf::word_style;
  // Only flags that a span can express split a run. Words that differ in highlight alone share a
  // span.
  constexpr uint32_t kWritten =
      style::kUnderline | style::kStrikeOut | style::kSyntheticBold | style::kSyntheticItalic;
  return ((a.props.style_flags ^ b.props.style_flags) & kWritten) == 0 &&
         std::abs(a.props.font_size - b.props.font_size) < FLT_EPSILON &&
         std::abs(a.props.stroke_width - b.props.stroke_width) < FLT_EPSILON &&
         a.props.font_index == b.props.font_index && a.props.fill_color == b.props.fill_color &&
         a.props.script_kind == b.props.script_kind;
}

std::string HexColor(uint32_t argb) {
  // Room for six digits and the terminator, which suffices because the mask removes the opacity:
  // 0xFF0A0B0C becomes 0a0b0c.
  char digits[8];
  std::snprintf(digits, sizeof digits, "%06x", argb & 0xFFFFFF);
  return digits;
}

// Other control characters may not stand in XML, not even as references.
void AppendReference(std::string& markup, char32_t character) {
  const bool is_allowed = character >= ' ' || character == '\t';
  if (is_allowed && !base::IsSurrogate(character) && character != 0xFFFE && character != 0xFFFF)
    markup += "&#" + std::to_string(static_cast<uint32_t>(character)) + ";";
}

// The run must not be empty: its first word gives the look for the whole span.
void WriteRichSpan(std::string& markup, std::span<const CJXQPVT_Word> run, pdf::FontNameOf font_name) {
  const CJXQPVT_WordProps& props = run[0].props;
  std::string font = font_name(props.font_index);
  if (font.empty()) font = kUsualFont;
  const auto has_face = [&](std::string_view name) { return font.find(name) != font.npos; };
  // Bold and italic come from the synthetic style or from the font's name, so a font named
  // Arial-BoldItalic sets both. The search is case-sensitive.
  const bool is_bold = props.HasStyle(pdf::word_style::kSyntheticBold) || has_face("Bold");
  const bool is_italic =
      props.HasStyle(pdf::word_style::kSyntheticItalic) || has_face("Italic") || has_face("Oblique");
  markup += "<span style=\"text-align:left;font-size:" + FloatToChars(props.font_size) +
            "pt;font-style:" + (is_italic ? "italic" : "normal") +
            ";font-weight:" + (is_bold ? "bold" : "normal") + ";color:#" + HexColor(props.fill_color) +
            ";font-family:" + EscapeMarkup(font) + ";";
  if (props.script_kind == pdf::ScriptKind::Superscript) markup += "vertical-align:super;";
  if (props.script_kind == pdf::ScriptKind::Subscript) markup += "vertical-align:sub;";
  const bool is_underlined = props.HasStyle(pdf::word_style::kUnderline);
  const bool is_struck = props.HasStyle(pdf::word_style::kStrikeOut);
  if (is_underlined || is_struck) markup += "text-decoration:";
  // The blank separates the two values when both lines are drawn.
  if (is_underlined) markup += is_struck ? "underline " : "underline";
  if (is_struck) markup += "line-through";
  markup += "\">";
  std::u16string text;
  for (const CJXQPVT_Word& word : run) text += word.character;
  // Done on the whole run and not word by word, because composing can join neighbouring
  // characters.
  text = pdf::AsWritten(text);
  // NextCodePoint moves `i` on and joins surrogate pairs, so a character outside the basic plane
  // becomes one reference. As all text is written as references, it needs no escaping.
  for (size_t i = 0; i < text.size();) AppendReference(markup, base::NextCodePoint(text, i));
  markup += "</span>";
}

// ---- Reading ----

uint32_t ParseHexColor(std::string_view text) {
  // Eight digits fill the 32 bits; longer text gives 0 instead of overflowing. A character that is
  // no hex digit counts as 0, so 1g is read as 0x10.
  constexpr size_t kMaxDigits = 8;
  if (text.size() > kMaxDigits) return 0;
  uint32_t value = 0;
  for (const char c : text) value = value * 16 + static_cast<uint32_t>(std::max(base::HexDigitValue(c), 0));
  return value;
}

// Empty pieces are left out: a;;b visits a and b. Visitors can therefore read the first character
// without a check. The pieces point into `text` and must not outlive it.
template <class Visit>
void ForEachPiece(std::string_view text, char separator, Visit visit) {
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    if (end > 0) visit(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

// "Times New Roman 12pt": the size is the part that begins with a digit.
void ReadFont(std::string_view value, pdf::DefaultStyle& style) {
  std::string family;
  ForEachPiece(value, ' ', [&](std::string_view piece) {
    if (base::IsAsciiDigit(piece[0]) || piece[0] == '.') {
      // Only the first number sets the size. Later ones are dropped and do not become part of the
      // name either.
      if (style.font_size == 0)
        style.font_size =
            std::max(StringToFloat(piece.substr(0, piece.find_first_not_of("0123456789."))), 0.0f);
    } else {
      family += (family.empty() ? "" : " ") + std::string(piece);
    }
  });
  std::erase_if(family, [](char c) { return c == '\'' || c == '"'; });
  // Of a list of families only the first is kept: 'Times New Roman', serif gives Times New Roman.
  style.font_name = base::TrimBlanks(std::string_view(family).substr(0, family.find(',')));
}

// In points, which many leave out.
float SizeOf(std::string_view value, float around) {
  constexpr std::pair<std::string_view, float> kUnits[] = {
      {"px", 0.75f}, {"in", 72}, {"cm", 72 / 2.54f}, {"mm", 72 / 25.4f}};
  const float number = base::ReadNumber(value);
  // Relative sizes refer to `around`, the size in force so far: 150% of 10 is 15. Absolute units
  // are converted, so 16px is 12, and a number with pt or an unlisted unit is taken as points.
  if (value.ends_with("%")) return around * number / 100;
  if (value.ends_with("em")) return around * number;
  for (const auto& [unit, points] : kUnits) {
    if (value.ends_with(unit)) return number * points;
  }
  return number;
}

// "italic bold 12pt Arial": what stands before the family is part of its name by now.
void ApplyFont(std::string_view value, RichCharStyle& character) {
  pdf::DefaultStyle font;
  ReadFont(value, font);
  if (font.font_size > 0 && font.font_size <= kLargestSize) character.font_size = font.font_size;
  std::string_view name = font.font_name;
  // The shorthand resets both, even when it names neither.
  character.bold = character.italic = false;
  for (bool goes_on = true; goes_on;) {
    const std::string_view word = name.substr(0, name.find(' '));
    const bool is_bold = word == "bold", is_italic = word == "italic" || word == "oblique";
    // A word is taken off only if another follows, so a family called just "bold" remains a name.
    // From "italic bold Arial" two words go and Arial is left.
    goes_on = word.size() < name.size() && (is_bold || is_italic || word == "normal");
    if (!goes_on) break;
    character.bold |= is_bold;
    character.italic |= is_italic;
    name.remove_prefix(word.size() + 1);
  }
  if (!name.empty()) character.font_family = CJXQ_WideString::FromUTF8(name);
}

}  // namespace

// Splits Arabic ligatures of lam and alef back into their letters and joins the parts of Thai SARA
// AM, so that the text holds characters as people write them and not the forms used for drawing.
std::u16string pdf::AsWritten(std::u16string_view letters) {
  constexpr char16_t kFirstLamAlef = 0xFEF5, kLastLamAlef = 0xFEFC;
  std::u16string written;
  for (const char16_t unit : letters) {
    written +=
        unit >= kFirstLamAlef && unit <= kLastLamAlef ? DecomposeUnicodeChar(unit) : std::u16string(1, unit);
  }
  return ComposeThaiSaraAm(written);
}

std::string WriteRichContent(std::span<const CJXQPVT_Word> words, pdf::FontNameOf font_name,
                             std::span<const CJXQPVT_SecProps> paragraphs) {
  // Indexed by the number of the alignment, so the entries must follow the order of TextAlignment,
  // and a new value there needs one here. Those without an attribute are written like left-aligned
  // text.
  constexpr std::string_view kAlignments[] = {"", " style=\"text-align:center\"",
                                              " style=\"text-align:right\"", "", ""};
  std::string markup = std::string(pdf::kRichTextHead) + ">";
  int paragraph = 0;
  for (size_t begin = 0; begin < words.size();) {
    if (pdf::IsBreakWord(words[begin])) {
      ++begin;
      continue;
    }
    const int own = words[begin].place.section;
    // Paragraphs without words are known only from the gap in the section numbers. If words stand
    // in sections 0 and 3, two empty paragraphs are written for 1 and 2.
    for (; paragraph < own; ++paragraph) markup += "<p dir = \"ltr\"></p>";
    const size_t index = static_cast<size_t>(own);
    // The caller may pass fewer properties than there are paragraphs; the rest count as
    // left-aligned.
    const auto alignment = index < paragraphs.size() ? paragraphs[index].alignment : pdf::TextAlignment::Left;
    markup.append("<p dir = \"ltr\"").append(kAlignments[static_cast<size_t>(alignment)]).append(">");
    const auto goes_on = [&](size_t i) {
      return i < words.size() && !pdf::IsBreakWord(words[i]) && words[i].place.section == own;
    };
    while (goes_on(begin)) {
      size_t end = begin + 1;
      while (goes_on(end) && LooksTheSame(words[begin], words[end])) ++end;
      WriteRichSpan(markup, words.subspan(begin, end - begin), font_name);
      begin = end;
    }
    markup += "</p>";
    paragraph = own + 1;
  }
  return markup + "</body>";
}

// The first word speaks for the whole text. Without words there is no style at all, and without a
// font name only an empty font declaration.
std::optional<std::string> WriteDefaultStyle(std::span<const CJXQPVT_Word> words, pdf::FontNameOf font_name) {
  if (words.empty()) return std::nullopt;
  const CJXQPVT_WordProps& props = words[0].props;
  const std::string font = font_name(props.font_index);
  if (font.empty()) return "font:";
  return "font:" + font + " " + FloatToChars(props.font_size) +
         "pt;font-stretch:Normal;text-align:left;color:#" + HexColor(props.fill_color);
}

// `character` must come in with the inherited look, since relative sizes and decorations build on
// it. Declarations apply in order, so a later one overrides an earlier one; unknown names are
// skipped.
void ParseRichTextStyle(std::string_view style, RichCharStyle& character) {
  for (const auto& [name, value] : base::Declarations(style)) {
    const auto says = [&value](std::string_view part) { return base::Contains(value, part); };
    if (name == "font") {
      ApplyFont(value, character);
    } else if (name == "font-family") {
      character.font_family = base::CleanFontFamily(value);
    } else if (name == "font-size") {
      const float size = SizeOf(value, character.font_size);
      if (size > 0 && size <= kLargestSize) character.font_size = size;
    } else if (name == "color") {
      // An unreadable colour leaves the inherited one. CSS colours here carry no opacity, so the
      // result is made opaque.
      if (const auto color = base::ParseColor(value)) character.color = 0xFF000000 | *color;
    } else if (name == "text-decoration") {  // adds to that of the elements around
      character.underline = !says("none") && (character.underline || says("underline") || says("word"));
      character.line_through = !says("none") && (character.line_through || says("line-through"));
    } else if (name == "text-align") {
      // 0 is left, 1 centre, 2 right and 3 justified; unknown values count as left.
      character.text_align = value == "right" ? 2 : value == "center" ? 1 : value == "justify" ? 3 : 0;
    } else if (name == "font-weight") {
      character.bold = base::IsBoldWeight(value);
    } else if (name == "font-style") {
      character.italic = says("italic") || says("oblique");
    } else if (name == "vertical-align") {
      const float shift = base::ReadNumber(value);
      // A number counts only by its sign: 3pt raises the text like super (1), -3pt lowers it like
      // sub (2).
      character.vertical_align = value == "super" || shift > 0 ? 1 : value == "sub" || shift < 0 ? 2 : 0;
    } else if (name == "line-height") {
      character.line_height = std::max(base::ReadNumber(value), 0.0f);
    } else if (name == "letter-spacing") {
      character.letter_spacing = std::max(base::ReadNumber(value), 0.0f);
    }
  }
}

std::vector<RichCharStyle> pdf::StylesOf(const RichText& rich, const RichCharStyle& defaults) {
  RichCharStyle body = defaults;
  ParseRichTextStyle(rich.body_style, body);
  std::vector<RichCharStyle> styles;
  // Each style starts from a fresh copy of the body's look, so none affects the next. The order is
  // kept, because style_of refers to the styles by index.
  for (const std::string& style : rich.styles) ParseRichTextStyle(style, styles.emplace_back(body));
  return styles;
}

std::optional<std::vector<RichCharStyle>> ReadRichContent(std::string_view text) {
  const std::optional<pdf::RichText> rich = pdf::ReadRichText(text);
  if (!rich) return std::nullopt;
  const std::vector<RichCharStyle> styles = pdf::StylesOf(*rich, {});
  std::vector<RichCharStyle> characters;
  int paragraph = 0;
  for (size_t i = 0; i < rich->text.size(); ++i) {
    // A carriage return separates paragraphs and yields no record, so indexes count only real
    // characters: in ab\rc the c has index 2 and paragraph 1.
    if (rich->text[i] == u'\r') {
      ++paragraph;
      continue;
    }
    RichCharStyle& character = characters.emplace_back(styles[rich->style_of[i]]);
    character.index = static_cast<int>(characters.size()) - 1;
    character.character = rich->text[i];
    character.paragraph = paragraph;
  }
  return characters;
}

pdf::DefaultStyle ParseDefaultStyle(std::string_view text) {
  pdf::DefaultStyle style;
  ForEachPiece(text, ';', [&](std::string_view declaration) {
    std::vector<std::string_view> tokens;
    ForEachPiece(declaration, ':', [&](std::string_view token) { tokens.push_back(token); });
    // A declaration without a value is passed over, and whatever follows a second colon is
    // ignored.
    if (tokens.size() < 2) return;
    const std::string_view name = base::TrimBlanks(tokens[0]);
    std::string value(tokens[1]);
    // Must come before the blanks are removed, since ReadFont splits name and size at them.
    if (name == "font") return ReadFont(value, style);
    std::erase(value, ' ');
    if (value.empty()) return;
    if (name == "text-align") style.text_align = value;
    if (name == "color") {
      const std::string_view digits = value;
      // The # is optional, and of eight digits the first two are dropped: #FF112233 gives
      // 0x112233. The check for an empty value above makes reading the first character possible.
      style.color = ParseHexColor(digits.substr(digits[0] == '#' ? 1 : 0)) & 0xFFFFFF;
    }
  });
  return style;
}

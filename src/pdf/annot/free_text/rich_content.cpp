/*
 * Turns the words of a free text into XHTML markup and a default style string, and reads both
 * back. Writing makes one paragraph of each section and one span of each run of words that look
 * alike. Reading walks from body to paragraph to span, handing a copy of the style inwards so that
 * each level overrides only what it names, and yields one styled record per UTF-16 unit. The
 * default style has a smaller parser of its own, because its "font" holds family and size
 * together.
 */
#include "pdf/annot/free_text/rich_content.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>

#include "base/number_text.h"
#include "base/utf8.h"
#include "base/xml_reader.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/thai_forms.h"

namespace {

// Leaves the body element open; WriteRichContent closes it.
constexpr std::string_view kHead =
    "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\" "
    "xmlns:xfa=\"http://www.xfa.org/schema/xfa-data/1.0/\" xfa:APIVersion=\"Acrobat:11.0.0\" "
    "xfa:spec=\" 2.0.2\">";
constexpr std::string_view kUsualFont = "SimSun";

// ---- Writing ----

bool LooksTheSame(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  namespace style = pdf::word_style;
  // Only flags that WriteRichSpan puts into the markup count. A difference in another flag would
  // split a span into two with the same style.
  constexpr uint32_t kWritten =
      style::kUnderline | style::kStrikeOut | style::kSyntheticBold | style::kSyntheticItalic;
  return ((a.props.style_flags ^ b.props.style_flags) & kWritten) == 0 &&
         std::abs(a.props.font_size - b.props.font_size) < FLT_EPSILON &&
         std::abs(a.props.stroke_width - b.props.stroke_width) < FLT_EPSILON &&
         a.props.font_index == b.props.font_index && a.props.fill_color == b.props.fill_color;
}

// Drops the alpha byte and keeps leading zeros: 0xFF00FF00 gives "00ff00". The buffer has room for
// the six digits and the terminator.
std::string HexColor(uint32_t argb) {
  char digits[8];
  std::snprintf(digits, sizeof digits, "%06x", argb & 0xFFFFFF);
  return digits;
}

// Meant for text inside an attribute in double quotes, which is where the font name goes; an
// apostrophe or ">" may stand there unescaped.
void AppendEscaped(std::string& markup, std::string_view text) {
  for (const char c : text) {
    switch (c) {
      case '&':
        markup += "&amp;";
        break;
      case '<':
        markup += "&lt;";
        break;
      case '"':
        markup += "&quot;";
        break;
      default:
        markup += c;
    }
  }
}

// Other control characters may not stand in XML, not even as references.
void AppendReference(std::string& markup, char32_t character) {
  // Of the characters below the space only the tab passes; line breaks are dropped here, since
  // paragraphs express them. An "A" becomes "&#65;".
  const bool is_allowed = character >= ' ' || character == '\t';
  if (is_allowed && !base::IsSurrogate(character) && character != 0xFFFE && character != 0xFFFF)
    markup += "&#" + std::to_string(static_cast<uint32_t>(character)) + ";";
}

// The run must not be empty: its first word supplies the style for all of them, which holds
// because the caller groups words with LooksTheSame.
void WriteRichSpan(std::string& markup, std::span<const CJXQPVT_Word> run, pdf::FontNameOf font_name) {
  const CJXQPVT_WordProps& props = run[0].props;
  std::string font = font_name(props.font_index);
  if (font.empty()) font = kUsualFont;
  // A bold or italic font may carry that only in its name, as in "Arial-BoldItalic", with no
  // synthetic style set. Both sources count.
  const auto has_face = [&](std::string_view name) { return font.find(name) != font.npos; };
  const bool is_bold = props.HasStyle(pdf::word_style::kSyntheticBold) || has_face("Bold");
  const bool is_italic =
      props.HasStyle(pdf::word_style::kSyntheticItalic) || has_face("Italic") || has_face("Oblique");
  markup += "<span style=\"text-align:left;font-size:" + FloatToChars(props.font_size) +
            "pt;font-style:" + (is_italic ? "italic" : "normal") +
            ";font-weight:" + (is_bold ? "bold" : "normal") + ";color:#" + HexColor(props.fill_color) +
            ";font-family:";
  AppendEscaped(markup, font);
  markup += ";";
  const bool is_underlined = props.HasStyle(pdf::word_style::kUnderline);
  const bool is_struck = props.HasStyle(pdf::word_style::kStrikeOut);
  if (is_underlined || is_struck) markup += "text-decoration:";
  // The space is needed only when both decorations follow each other, as in "underline
  // line-through".
  if (is_underlined) markup += is_struck ? "underline " : "underline";
  if (is_struck) markup += "line-through";
  markup += "\">";
  std::u16string text;
  for (const CJXQPVT_Word& word : run) text += word.character;
  // Works on the text of the whole run, so it has to come before the text is split into single
  // references.
  text = ComposeThaiSaraAm(text);
  // NextCodePoint moves the index on, by two units for a surrogate pair, so that the pair becomes
  // one reference. As every character is written as a number, "<" and "&" need no escaping here.
  for (size_t i = 0; i < text.size();) AppendReference(markup, base::NextCodePoint(text, i));
  markup += "</span>";
}

// ---- Reading ----

std::u16string StyleProperty(std::u16string_view style, std::u16string_view name) {
  const size_t at = style.find(name);
  const size_t colon = at == style.npos ? style.npos : style.find(u':', at);
  if (colon == style.npos) return {};
  // For the last property there may be no semicolon. The length then comes out huge and substr
  // cuts it at the end of the style.
  std::u16string value(style.substr(colon + 1, style.find(u';', colon) - colon - 1));
  std::erase(value, u'\'');
  return value;
}

template <class Text>
uint32_t ParseHexColor(const Text& text) {
  // Eight hex digits fill 32 bits, so longer input is refused with 0 instead of overflowing. A
  // character that is no hex digit counts as 0. "1A" gives 1 * 16 + 10 = 26.
  constexpr size_t kMaxDigits = 8;
  if (text.size() > kMaxDigits) return 0;
  uint32_t value = 0;
  for (const auto c : text) {
    const int digit = c >= '0' && c <= '9'   ? c - '0'
                      : c >= 'a' && c <= 'f' ? c - 'a' + 10
                      : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                             : 0;
    value = value * 16 + static_cast<uint32_t>(digit);
  }
  return value;
}

// The result is a view into the given text, which must outlive it. Text of nothing but white space
// gives an empty view.
std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kSpace = " \t\r\n\f\v";
  const size_t begin = text.find_first_not_of(kSpace);
  return begin == text.npos ? "" : text.substr(begin, text.find_last_not_of(kSpace) - begin + 1);
}

template <class Visit>
void ForEachPiece(std::string_view text, char separator, Visit visit) {
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    // Empty pieces are skipped, so "a;;b" visits "a" and "b", and visitors may read the first
    // character without a check.
    if (end > 0) visit(text.substr(0, end));
    // Without a further separator the piece reaches the end, and one more would go past it; the
    // limit makes the text empty and ends the loop.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

// "Times New Roman 12pt": the size is the part that begins with a digit.
void ReadFont(std::string_view value, pdf::DefaultStyle& style) {
  std::string family;
  ForEachPiece(value, ' ', [&](std::string_view piece) {
    if ((piece[0] >= '0' && piece[0] <= '9') || piece[0] == '.') {
      // The first size above zero stays; later pieces that begin with a digit are ignored. The
      // unit is cut off before the conversion, so "12pt" is read as "12".
      if (style.font_size == 0)
        style.font_size =
            std::max(StringToFloat(piece.substr(0, piece.find_first_not_of("0123456789."))), 0.0f);
    } else {
      family += (family.empty() ? "" : " ") + std::string(piece);
    }
  });
  std::erase(family, '\'');
  // Of a list of families only the first is kept.
  style.font_name = Trimmed(std::string_view(family).substr(0, family.find(',')));
}

std::u16string FirstText(const CJXQ_XMLElement& element) {
  return element.CountChildren() > 0 ? std::u16string(element.GetContent(0)) : std::u16string();
}

// The style comes by value, so the changes of one element do not reach its siblings.
RichCharStyle StyledBy(const CJXQ_XMLElement& element, RichCharStyle style) {
  if (const auto own = element.GetAttrValue("style")) ParseRichTextStyle(*own, style);
  return style;
}

}  // namespace

std::string WriteRichContent(std::span<const CJXQPVT_Word> words, pdf::FontNameOf font_name) {
  std::string markup(kHead);
  int paragraph = 0;
  for (size_t begin = 0; begin < words.size();) {
    // Break words yield no markup themselves; the section numbers decide where paragraphs begin.
    if (pdf::IsBreakWord(words[begin])) {
      ++begin;
      continue;
    }
    const int own = words[begin].place.section;
    // Sections without words still need their paragraph. Words in sections 0 and 2 give a
    // paragraph, an empty one and another, so the numbering survives reading.
    for (; paragraph < own; ++paragraph) markup += "<p dir = \"ltr\"></p>";
    markup += "<p dir = \"ltr\">";
    const auto goes_on = [&](size_t i) {
      return i < words.size() && !pdf::IsBreakWord(words[i]) && words[i].place.section == own;
    };
    // The word at the start always passes the test on entry, so a paragraph gets at least one span
    // and the outer loop moves on.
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

// The first word's look stands for the whole text. No words give no style at all, while a font
// without a name gives a bare "font:", which ParseDefaultStyle passes over.
std::optional<std::string> WriteDefaultStyle(std::span<const CJXQPVT_Word> words, pdf::FontNameOf font_name) {
  if (words.empty()) return std::nullopt;
  const CJXQPVT_WordProps& props = words[0].props;
  const std::string font = font_name(props.font_index);
  if (font.empty()) return "font:";
  return "font:" + font + " " + FloatToChars(props.font_size) +
         "pt;font-stretch:Normal;text-align:left;color:#" + HexColor(props.fill_color);
}

// Changes only the properties that the style names, so the caller's values for the others stay as
// inherited.
void ParseRichTextStyle(std::u16string_view style, RichCharStyle& character) {
  const auto apply = [&](std::u16string_view name, auto set) {
    // An empty value counts as absent, which lets the setters below read the first character.
    if (const std::u16string value = StyleProperty(style, name); !value.empty()) set(value);
  };
  const auto holds = [](const std::u16string& value, std::u16string_view part) {
    return value.find(part) != value.npos;
  };
  apply(u"font-family",
        [&](const auto& value) { character.font_family = value.substr(0, value.find(u',')); });
  apply(u"font-size", [&](const auto& value) {
    const float size = WideStringToFloat(value);
    // A size that reads as 0 falls back to 12.
    character.font_size = size == 0 ? 12 : size;
  });
  apply(u"color", [&](const auto& value) {
    const std::u16string_view digits = value;
    // The colour is made opaque: "#00FF00" gives 0xFF00FF00. The "#" may be left out.
    character.color = 0xFF000000 | ParseHexColor(digits.substr(digits[0] == u'#' ? 1 : 0));
  });
  apply(u"text-decoration", [&](const auto& value) {
    // Both flags are set anew, so a value such as "none" takes away an inherited decoration.
    character.underline = holds(value, u"underline") || holds(value, u"word");
    character.line_through = holds(value, u"line-through");
  });
  apply(u"text-align", [&](const auto& value) {
    // 0 is left, 1 centre, 2 right and 3 justified; an unknown value becomes left.
    character.text_align = value == u"right" ? 2 : value == u"center" ? 1 : value == u"justify" ? 3 : 0;
  });
  apply(u"font-weight", [&](const auto& value) { character.bold = holds(value, u"bold"); });
  apply(u"font-style", [&](const auto& value) { character.italic = holds(value, u"italic"); });
  // A leading minus, as in "-3pt", gives 2 like a "sub" element; "3pt" gives 1 like "sup".
  apply(u"vertical-align", [&](const auto& value) { character.vertical_align = value[0] == u'-' ? 2 : 1; });
  apply(u"line-height",
        [&](const auto& value) { character.line_height = std::max(WideStringToFloat(value), 0.0f); });
  apply(u"letter-spacing",
        [&](const auto& value) { character.letter_spacing = std::max(WideStringToFloat(value), 0.0f); });
}

// Returns nothing if the text does not parse or its root is not "body". A body without text gives
// an empty list instead, so callers can tell the two apart.
std::optional<std::vector<RichCharStyle>> ReadRichContent(std::string_view text) {
  const auto body = CJXQ_XMLElement::Parse(text, /*keep_spaces=*/true);
  if (!body || body->GetTagName() != "body") return std::nullopt;
  std::vector<RichCharStyle> characters;
  const RichCharStyle body_style = StyledBy(*body, {});
  int paragraph = 0;
  for (int i = 0; i < body->CountChildren(); ++i) {
    const CJXQ_XMLElement* const p = body->GetElement(i);
    // Text directly in the body, such as white space between paragraphs, has no element and is
    // skipped without counting as a paragraph.
    if (!p || p->GetTagName() != "p") continue;
    const RichCharStyle paragraph_style = StyledBy(*p, body_style);
    for (int k = 0; k < p->CountChildren(); ++k) {
      const CJXQ_XMLElement* const child = p->GetElement(k);
      RichCharStyle style = paragraph_style;
      std::u16string content;
      // A child that is not an element is text standing directly in the paragraph, and it takes
      // the paragraph's style.
      if (!child) {
        content = p->GetContent(k);
      } else if (child->GetTagName() == "span") {
        style = StyledBy(*child, paragraph_style);
        content = FirstText(*child);
        for (int n = 0; n < child->CountChildren(); ++n) {
          const CJXQ_XMLElement* const script = child->GetElement(n);
          const bool is_raised = script && script->GetTagName() == "sup";
          if (!is_raised && !(script && script->GetTagName() == "sub")) continue;
          style.vertical_align = is_raised ? 1 : 2;
          content = FirstText(*script);
          break;
        }
      }
      style.paragraph = paragraph;
      for (const char16_t character : content) {
        // The index runs on across paragraphs and equals the record's place in the list. A
        // character outside the basic plane takes two records.
        style.index = static_cast<int>(characters.size());
        style.character = character;
        characters.push_back(style);
      }
    }
    // Empty paragraphs count as well, which matches the ones WriteRichContent inserts for sections
    // without words.
    ++paragraph;
  }
  return characters;
}

pdf::DefaultStyle ParseDefaultStyle(std::string_view text) {
  pdf::DefaultStyle style;
  ForEachPiece(text, ';', [&](std::string_view declaration) {
    std::vector<std::string_view> tokens;
    ForEachPiece(declaration, ':', [&](std::string_view token) { tokens.push_back(token); });
    if (tokens.size() < 2) return;
    const std::string_view name = Trimmed(tokens[0]);
    std::string value(tokens[1]);
    // The font must be handled before the spaces are removed, because ReadFont splits at them.
    if (name == "font") return ReadFont(value, style);
    std::erase(value, ' ');
    if (value.empty()) return;
    if (name == "text-align") style.text_align = value;
    if (name == "color") {
      const std::string_view digits = value;
      // Only the 24 colour bits are kept here, without the opaque alpha that ParseRichTextStyle
      // adds.
      style.color = ParseHexColor(digits.substr(digits[0] == '#' ? 1 : 0)) & 0xFFFFFF;
    }
  });
  return style;
}

/*
 * Walks the parsed tree and turns it into text lines, pictures and tables. WalkContent goes
 * through the children of an element and WalkElement handles one of them, then calls WalkContent
 * again for what is inside, so the recursion is as deep as the tree and whoever starts it must
 * bound the nesting. Styles are passed down by reference, each made from that of the parent. Text,
 * line ends, indents and list markers go to the TextFlow, while pictures and tables are offered to
 * the HtmlListener.
 */
#include "editors/html_paste/html_walk.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/roman_numerals.h"

namespace editors {
namespace {

// Whatever else they are, their text stands on lines of its own.
bool HasOwnLines(GumboTag tag) {
  // Cells are not among these: the cells of a row share its line, and WalkElement parts them by a
  // blank.
  switch (tag) {
    case GUMBO_TAG_P:
    case GUMBO_TAG_DIV:
    case GUMBO_TAG_H1:
    case GUMBO_TAG_H2:
    case GUMBO_TAG_H3:
    case GUMBO_TAG_H4:
    case GUMBO_TAG_H5:
    case GUMBO_TAG_H6:
    case GUMBO_TAG_UL:
    case GUMBO_TAG_OL:
    case GUMBO_TAG_LI:
    case GUMBO_TAG_DL:
    case GUMBO_TAG_DT:
    case GUMBO_TAG_DD:
    case GUMBO_TAG_PRE:
    case GUMBO_TAG_BLOCKQUOTE:
    case GUMBO_TAG_ADDRESS:
    case GUMBO_TAG_CENTER:
    case GUMBO_TAG_ARTICLE:
    case GUMBO_TAG_ASIDE:
    case GUMBO_TAG_SECTION:
    case GUMBO_TAG_HEADER:
    case GUMBO_TAG_FOOTER:
    case GUMBO_TAG_MAIN:
    case GUMBO_TAG_NAV:
    case GUMBO_TAG_FIGURE:
    case GUMBO_TAG_FIGCAPTION:
    case GUMBO_TAG_DETAILS:
    case GUMBO_TAG_SUMMARY:
    case GUMBO_TAG_FIELDSET:
    case GUMBO_TAG_FORM:
    case GUMBO_TAG_HR:
    case GUMBO_TAG_TABLE:
    case GUMBO_TAG_CAPTION:
    case GUMBO_TAG_TR:
      return true;
    default:
      return false;
  }
}

// Indents are blanks, as many as there are tabulator stops, if those lie farther apart than usual.
int BlanksBefore(const ElementStyle& paragraph) {
  constexpr float kUsualStop = 10;
  constexpr int kMaxStops = 20, kBlanksOfStop = 4;
  const bool is_indented = paragraph.text_indent != 0 && paragraph.margin_left != 0;
  // Written with a negation so that NaN is turned away too; it also keeps the division below from
  // a zero. An indent of -21 and a margin of 63 with stops 21 apart make (-21 + 63) / 21 = 2
  // stops, which are 8 blanks. More than 80 never come out, and a negative sum gives none.
  if (!is_indented || !(paragraph.tab_interval > kUsualStop)) return 0;
  const float stops = (paragraph.text_indent + paragraph.margin_left) / paragraph.tab_interval;
  return std::clamp(base::ToIntClamped(stops), 0, kMaxStops) * kBlanksOfStop;
}

bool IsNoText(GumboTag tag) {
  switch (tag) {
    case GUMBO_TAG_HEAD:
    case GUMBO_TAG_TITLE:
    case GUMBO_TAG_STYLE:
    case GUMBO_TAG_SCRIPT:
    case GUMBO_TAG_TEMPLATE:
      return true;
    default:
      return false;
  }
}

// Returns what the item with that number has before its text.
std::u16string MarkerOf(char kind, int64_t number) {
  if (kind == 0) return {};
  if (kind == '*') return u"\u2022 ";
  const base::Case letters = base::IsAsciiUpper(kind) ? base::Case::Upper : base::Case::Lower;
  constexpr int kLetters = 26, kMostRoman = 3999;
  std::u16string marker;
  if ((kind == 'i' || kind == 'I') && number <= kMostRoman) marker = base::RomanNumeral(number, letters);
  if (kind == 'a' || kind == 'A') {
    // These digits run from 1 to 26 and have no zero, hence the - 1 in both places. For 28, 27 %
    // 26 = 1 gives 'b', then 27 / 26 = 1 gives 'a' in front of it: "ab".
    for (int64_t left = number; left > 0; left = (left - 1) / kLetters)
      marker.insert(marker.begin(), static_cast<char16_t>(kind + (left - 1) % kLetters));
  }
  // Plain numbers end up here, and so do those that have no letters, such as 0, and Roman ones
  // above 3999.
  if (marker.empty()) marker = CJXQ_WideString::FromLatin1(std::to_string(number));
  return marker + u". ";
}

// `number` is that of an item, if it is in a list.
void WalkElement(const StyleSheet& sheet, const GumboElement& element, const ElementStyle& parent,
                 std::optional<int64_t> number, TextFlow& flow, HtmlListener& listener) {
  if (IsNoText(element.tag)) return;
  if (element.tag == GUMBO_TAG_BR) return flow.BreakLine();
  if (element.tag == GUMBO_TAG_IMG) {
    flow.Object();
    return listener.OnImage(ReadImage(element));
  }
  ElementStyle style = sheet.StyleOf(element, parent);
  // The background itself is not handed down, but the run is. So text in inner elements keeps the
  // highlight until one sets its own.
  if (style.background) style.run.highlight_color = style.background;
  const bool has_own_lines = HasOwnLines(element.tag);
  if (has_own_lines) {
    // Text of an earlier sibling must not share a line with this element.
    flow.EndLine();
    flow.SetIndent(BlanksBefore(style));
  }
  // The marker waits in the flow for the item's first text. So an item whose text is within a
  // paragraph still gives "9. nine" on one line.
  if (number) flow.SetMarker(MarkerOf(style.list_marker, *number));
  // A listener that returns true has taken the whole table, and its text must not follow a second
  // time.
  if (element.tag != GUMBO_TAG_TABLE || !listener.OnTable(element))
    WalkContent(sheet, element, style, flow, listener);
  if (has_own_lines) {
    flow.EndLine();
    flow.SetIndent(0);
  }
  if (number) flow.SetMarker({});  // the item may have no text
  // The blank has the style of the row, so a cell's underline or highlight does not run on into
  // it.
  if (element.tag == GUMBO_TAG_TD || element.tag == GUMBO_TAG_TH) flow.Blank(parent);
}

}  // namespace

// The type is checked first because the node's data is a union. Elements of SVG are turned away,
// and with them the text inside, since the walk does not enter what gives null.
const GumboElement* AsElement(const GumboNode& node) {
  const bool is_element =
      node.type == GUMBO_NODE_ELEMENT && node.v.element.tag_namespace == GUMBO_NAMESPACE_HTML;
  return is_element ? &node.v.element : nullptr;
}

void WalkContent(const StyleSheet& sheet, const GumboElement& element, const ElementStyle& style,
                 TextFlow& flow, HtmlListener& listener) {
  // Wider than the int that a value is clamped to, so counting on from 2147483647 does not
  // overflow.
  int64_t next_number = 1;
  const auto read_number = [&](std::string_view value) {
    if (!value.empty()) next_number = base::ToIntClamped(ReadNumber(value));
  };
  read_number(GetAttribute(element, "start"));
  const auto number_of = [&](const GumboElement& child) -> std::optional<int64_t> {
    const bool is_list = element.tag == GUMBO_TAG_UL || element.tag == GUMBO_TAG_OL;
    // Unordered lists are counted as well, because the style of an item may still ask for numbers.
    // An li outside of a list gets no number and so no marker.
    if (!is_list || child.tag != GUMBO_TAG_LI) return std::nullopt;
    read_number(GetAttribute(child, "value"));
    return next_number++;
  };
  ForEachChild(element, [&](const GumboNode& child) {
    // Whitespace between elements goes to the flow too, as it may be the only blank between two
    // words. Comments match neither branch.
    if (child.type == GUMBO_NODE_TEXT || child.type == GUMBO_NODE_WHITESPACE ||
        child.type == GUMBO_NODE_CDATA) {
      flow.Text(style, child.v.text.text);
    } else if (const GumboElement* const inner = AsElement(child)) {
      WalkElement(sheet, *inner, style, number_of(*inner), flow, listener);
    }
  });
}

HtmlImage ReadImage(const GumboElement& element) {
  constexpr std::string_view kEmbedded = "data:", kEncoding = "base64";
  constexpr float kUsualSize = 100;
  const std::string_view source = GetAttribute(element, "src");
  HtmlImage image{.is_embedded = source.starts_with(kEmbedded)};
  if (source.empty()) return image;
  if (image.is_embedded) {
    // One character, a comma, stands behind the encoding.
    const size_t data = source.find(kEncoding);
    // In "data:image/png;base64,AAAA" the encoding starts at 15, so the data starts at 15 + 6 + 1
    // = 22. The bound keeps substr from throwing if the text ends with the encoding. Other
    // encodings leave the source empty.
    if (data != source.npos)
      image.source = source.substr(std::min(data + kEncoding.size() + 1, source.size()));
    return image;
  }
  const auto read_size = [&](const char* name, const char* original) {
    const std::string_view size = GetAttribute(element, name);
    // The second attribute is asked only if the first is missing or empty. A size of 0 counts as
    // none and becomes 100.
    const float number = ReadNumber(size.empty() ? GetAttribute(element, original) : size);
    return number == 0 ? kUsualSize : number;
  };
  image.width = read_size("width", "oriwidth");
  image.height = read_size("height", "oriheight");
  image.source = source;
  image.alt_text = GetAttribute(element, "alt");
  return image;
}

}  // namespace editors

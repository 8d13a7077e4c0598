#include "xfa/text/text_layout.h"

#include <algorithm>

#include "pdf/edit/text/variable_text.h"

namespace xfa {
namespace {

constexpr float kEndless = 1e5f;

// Of the font size. What a line has beyond its text stands below it.
constexpr float kLineHeight = 1.2f;  // where a form does not say
constexpr float kAscent = 0.77f;

pdf::TextAlignment AlignmentOf(XfaEnum alignment) {
  switch (alignment) {
    case XfaEnum::kCenter:
      return pdf::TextAlignment::Centre;
    case XfaEnum::kRight:
      return pdf::TextAlignment::Right;
    case XfaEnum::kJustify:
      return pdf::TextAlignment::JustifySpaces;
    case XfaEnum::kJustifyAll:
      return pdf::TextAlignment::Distribute;
    default:
      return pdf::TextAlignment::Left;
  }
}

}  // namespace

int TextLayout::FontFor(const CharLook& look) {
  const auto [known, is_new] = known_fonts_.try_emplace({look.typeface, look.bold, look.italic}, -1);
  if (!is_new) return known->second;
  CJXQ_WideString name = look.typeface;
  if (look.bold || look.italic) name += u',';
  if (look.bold) name += u"Bold";
  if (look.italic) name += u"Italic";
  known->second = fonts_.FontIndexForName(name, pdf::FontCharset::kAnsi);
  if (known->second < 0) known->second = fonts_.DefaultFontIndex();
  return known->second;
}

TextBox TextLayout::Layout(const ShownText& text, std::optional<float> width) {
  TextBox box;
  for (const TextParagraph& paragraph : text.paragraphs) LayoutParagraph(paragraph, width, box);
  if (box.lines.size() == 1) {
    // Line heights part lines; a single one is as high as its font.
    TextLineBox& line = box.lines[0];
    const float height = std::min(line.height, (line.baseline - line.top) / kAscent);
    box.height -= line.height - height;
    line.height = height;
  }
  return box;
}

void TextLayout::LayoutParagraph(const TextParagraph& paragraph, std::optional<float> width, TextBox& box) {
  if (paragraph.spans.empty()) return;
  const float margins = paragraph.margin_left + paragraph.margin_right;
  CJXQPDF_VariableText text;
  text.SetProvider(&provider_);
  const float room = width ? std::max(*width - margins, 1.0f) : kEndless;
  text.SetPlateRect(CJXQ_FloatRect::FromCorners(0, -kEndless, room, 0));
  text.SetRichText(true);
  text.SetMultiLine(true);
  text.SetAutoReturn(width.has_value());
  text.SetFontSize(paragraph.spans[0].look.size);
  const CJXQPVT_SecProps section{.alignment =
                                     width ? AlignmentOf(paragraph.alignment) : pdf::TextAlignment::Left};
  text.Initialize();
  std::vector<const CharLook*> look_of_word;
  for (const TextSpan& span : paragraph.spans) {
    CJXQPVT_WordProps props;
    props.font_index = FontFor(span.look);
    props.font_size = span.look.size;
    props.char_space = span.look.letter_spacing;
    props.horz_scale = span.look.horizontal_scale;
    const pdf::TextStyle style{&section, &props};
    if (&span == &paragraph.spans[0]) text.SetText(u"", pdf::FontCharset::kAnsi, style);
    text.InsertText(text.GetEndWordPlace(), span.text, pdf::FontCharset::kAnsi, style);
    const auto count = span.text.size() - std::ranges::count(span.text, u'\n');
    look_of_word.insert(look_of_word.end(), count, &span.look);
  }
  text.RearrangeAll();

  struct Line {
    float font_size = 0;  // the largest
    std::vector<TextPiece> pieces = {};
  };
  std::map<std::pair<int, int>, Line> lines;
  CJXQPDF_VariableText_Iterator walk = text.GetIterator();
  for (size_t index = 0; walk.NextWord();) {
    const std::optional<CJXQPVT_Word> word = walk.GetWord();
    if (!word || index >= look_of_word.size()) continue;
    const CharLook& look = *look_of_word[index++];
    Line& line = lines[{word->place.section, word->place.line}];
    line.font_size = std::max(line.font_size, look.size);
    const float x = word->x + paragraph.margin_left;
    std::vector<TextPiece>& pieces = line.pieces;
    if (pieces.empty() || pieces.back().look != look || pieces.back().font_index != word->font_index)
      pieces.push_back({.text = {}, .x = x, .font_index = word->font_index, .look = look});
    pieces.back().text += word->character;
    pieces.back().width = x + word->width - pieces.back().x;
  }

  box.height += paragraph.space_above;
  walk = text.GetIterator();
  int section_before = 0;
  do {
    const std::optional<CJXQPVT_Line> found = walk.GetLine();
    if (!found) break;
    if (std::exchange(section_before, found->line_place.section) != found->line_place.section)
      box.lines.back().ends_paragraph = true;
    Line& line = lines[{found->line_place.section, found->line_place.line}];
    if (line.font_size == 0) line.font_size = paragraph.spans[0].look.size;
    const float height = paragraph.line_height > 0 ? paragraph.line_height : kLineHeight * line.font_size;
    box.lines.push_back({.top = box.height,
                         .height = height,
                         .baseline = box.height + kAscent * line.font_size,
                         .pieces = std::move(line.pieces)});
    box.height += height;
    box.width = std::max(box.width, found->width + margins);
  } while (walk.NextLine());
  if (!box.lines.empty()) box.lines.back().ends_paragraph = true;
  box.height += paragraph.space_below;
}

}  // namespace xfa

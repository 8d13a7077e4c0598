/*
 * Turns paragraphs of styled text into positioned lines, whose pieces are runs of one look and one
 * font. A paragraph is fed to the PDF variable-text engine, which breaks it into lines; its words
 * are read back, matched by index to their looks, sorted from left to right, and merged into
 * pieces while tabs move to their stops. Paragraphs append to the same box, whose height serves as
 * the running y, so they must be laid out in order. Fonts are picked per character, the form's own
 * first, and the picks for a face are kept for later calls.
 */
#include "xfa/text/text_layout.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/ascii.h"
#include "base/utf8.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/font/faces/face_names.h"
#include "xfa/text/arabic_letters.h"

namespace xfa {
namespace {

// Stands for the room of a line without a given width, and for the height of the engine's plate.
// MakePieces compares with it to learn whether there is a right side to align to.
constexpr float kEndless = 1e5f;

// Of the font size. What a line has beyond its text stands below it.
constexpr float kLineHeight = 1.2f;  // where a form does not say
// With text of 10 points and a line of 12, the baseline lies 7.7 below the top. Layout divides by
// this factor to get the font size back, so both uses must agree.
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

template <class Visit>
void VisitWords(CJXQPDF_VariableText& text, Visit visit) {
  // A word of the engine is a single character. The walk has to step before its first read.
  for (CJXQPDF_VariableText_Iterator walk = text.GetIterator(); walk.NextWord();) {
    if (const std::optional<CJXQPVT_Word> word = walk.GetWord()) visit(*word);
  }
}

// A character on its line, before tabs have moved it.
struct PlacedWord {
  char16_t unit = 0;
  // Measured in the engine's plate, so without the paragraph's left margin.
  float x = 0, width = 0;
  int font_index = -1;
  // Borrowed from a span of the paragraph.
  const CharLook* look = nullptr;
};

// Takes the first match in list order, so the stops must be sorted by position. A tab that begins
// exactly at a stop goes on to the next one.
TabStop NextTabStop(const TextParagraph& paragraph, float x) {
  for (const TabStop& stop : paragraph.tab_stops) {
    if (stop.position > x) return stop;
  }
  // Behind the listed stops come multiples of the interval, counted from the left end and not from
  // the last stop: with 36, both x = 36 and x = 50 lead to 72. The interval must not be 0.
  return {.position = (std::floor(x / paragraph.tab_interval) + 1) * paragraph.tab_interval};
}

// Dots stand in the same places on all lines that end at the same stop.
void AddLeader(const TabStop& stop, float from, const PlacedWord& tab, float margin,
               std::vector<TextPiece>& pieces) {
  if (stop.leader == TabStop::Leader::kNone) return;
  const bool is_rule = stop.leader == TabStop::Leader::kRule;
  const float width = tab.look->size / 4;
  // A rule is a piece without text, whose underline fills its width. Dots take the look and font
  // of the tab itself.
  TextPiece dot{.text = is_rule ? u"" : u".", .font_index = tab.font_index, .look = *tab.look};
  if (is_rule) {
    dot.x = from + margin;
    dot.width = stop.position - from;
    dot.look.underline = {.count = 1};
    pieces.push_back(std::move(dot));
    return;
  }
  dot.width = width;
  constexpr int kMaxDots = 1000;  // more than fit on any page
  // A step below a quarter of the font size is raised to that.
  const float step = std::max(stop.leader_step, width);
  // Counts back from the stop, not on from the text: size 12 gives a step of 3, so a stop at 100
  // and text that ends at 90 get dots at 97, 94 and 91.
  float x = stop.position - step;
  for (int i = 0; i < kMaxDots && x >= from; ++i, x -= step) {
    dot.x = x + margin;
    pieces.push_back(dot);
  }
}

// Blanks at the end of a line don't push its text away from the side to which it is set.
float ShiftOfLastBlanks(std::span<const PlacedWord> words, XfaEnum alignment, float room) {
  const auto last = std::ranges::find_if(words.rbegin(), words.rend(),
                                         [](const PlacedWord& word) { return word.unit != u' '; });
  const bool is_left = alignment != XfaEnum::kRight && alignment != XfaEnum::kCenter;
  // Also covers a line that is empty or all blanks, so words[0] below exists.
  if (is_left || last == words.rbegin() || last == words.rend()) return 0;
  const float free = room - (last->x + last->width - words[0].x);
  // Moves the first character to where the text without its last blanks belongs. In a room of 100,
  // 40 points of text set right with 10 of blanks start at 50; the free space is 60, so the shift
  // is 10.
  return (alignment == XfaEnum::kCenter ? free / 2 : free) - words[0].x;
}

// Runs of one look, with what stands behind a tab moved to its stop.
std::vector<TextPiece> MakePieces(std::span<const PlacedWord> words, const TextParagraph& paragraph,
                                  float left, float room) {
  std::vector<TextPiece> pieces;
  // Grows with each tab that finds a stop, and applies to all that follows on the line.
  float shift = room < kEndless ? ShiftOfLastBlanks(words, paragraph.alignment, room) : 0;
  bool starts_piece = true;
  for (size_t i = 0; i < words.size(); ++i) {
    const PlacedWord& word = words[i];
    const float x = word.x + shift;
    if (word.unit == u'\t') {
      const TabStop stop = NextTabStop(paragraph, x);
      if (stop.position > room + 1) continue;  // there is no such place on this line
      const auto rest = words.subspan(i + 1);
      const auto next_tab = std::ranges::find(rest, u'\t', &PlacedWord::unit);
      // Reaches to the next tab or the end of the line. The test for nothing behind the tab also
      // keeps rest[0] from being read when the tab comes last.
      const float width_behind =
          next_tab == rest.begin() ? 0 : std::prev(next_tab)->x + std::prev(next_tab)->width - rest[0].x;
      float start = stop.position;
      if (stop.alignment == TabStop::Alignment::kCenter) start -= width_behind / 2;
      if (stop.alignment == TabStop::Alignment::kRight) start -= width_behind;
      // Text is pulled left to stay within the room, but not back over what precedes the tab. With
      // 30 points behind a right stop at 150, it starts at 120, or at 130 if the tab itself is
      // there.
      start = std::max(std::min(start, room - width_behind), x);
      AddLeader(stop, x, word, left, pieces);
      // The next character stood at the tab's right end and now lands on `start`: a tab at 20, 5
      // wide, with a stop at 72 adds 47, which takes 25 to 72.
      shift += start - (x + word.width);
      starts_piece = true;
      continue;
    }
    // `starts_piece` must be tested first, as there may be no piece yet. After a tab the last
    // piece may be a leader, which must not take up the text.
    if (starts_piece || pieces.back().look != *word.look || pieces.back().font_index != word.font_index)
      pieces.push_back({.text = {}, .x = x + left, .font_index = word.font_index, .look = *word.look});
    starts_piece = false;
    pieces.back().text += word.unit;
    pieces.back().width = x + left + word.width - pieces.back().x;
  }
  return pieces;
}

}  // namespace

// Programs that make forms put the fonts of their texts into the resources of the PDF form: at least their
// widths, often the letters too.
int TextLayout::FindFormFont(const CharLook& look) {
  CJXQPDF_Document* const document = fonts_.OwnerDocument();
  const CJXQPDF_Dictionary* const root = document ? document->GetRoot() : nullptr;
  const CJXQPDF_Dictionary* const form = root ? root->GetDictFor("AcroForm") : nullptr;
  const CJXQPDF_Dictionary* const resources = form ? form->GetDictFor("DR") : nullptr;
  const CJXQPDF_Dictionary* const fonts = resources ? resources->GetDictFor("Font") : nullptr;
  if (!fonts) return -1;
  const CJXQ_WideString family = pdf::ParseFaceName(look.typeface).family;
  for (const auto& [key, value] : *fonts) {
    CJXQPDF_Dictionary* const font = fonts->GetDictFor(key);
    // Composite fonts keep their widths in a descendant font, so they are passed over here.
    if (!font || !font->KeyExist("Widths")) continue;
    const pdf::FaceName name =
        pdf::ParseFaceName(CJXQ_WideString::FromLatin1(font->GetStringFor("BaseFont")));
    // Family, bold and italic must all agree; the first such font wins.
    if (name.family == family && name.bold == look.bold && name.italic == look.italic)
      return fonts_.GetOrAddFont(document->LoadFont(font));
  }
  return -1;
}

const TextLayout::FaceFonts& TextLayout::FontsFor(const CharLook& look) {
  // Size and colour play no part in the key. Returned references stay valid as faces are added,
  // since map entries don't move.
  const auto [known, is_new] = known_fonts_.try_emplace({look.typeface, look.bold, look.italic});
  if (!is_new) return known->second;
  CJXQ_WideString name = look.typeface;
  // Bold and italic together give the typeface followed by ",BoldItalic".
  if (look.bold || look.italic) name += u',';
  if (look.bold) name += u"Bold";
  if (look.italic) name += u"Italic";
  int installed = fonts_.FontIndexForName(name, pdf::FontCharset::kAnsi);
  if (installed < 0) installed = fonts_.DefaultFontIndex();
  known->second = {.in_form = FindFormFont(look), .installed = installed};
  return known->second;
}

int TextLayout::FontThatShows(char32_t character, const FaceFonts& fonts) {
  const auto has = [&](int font) {
    return font >= 0 && fonts_.GetCharCodeInFont(font, character) != pdf::kNoCharCode;
  };
  if (has(fonts.in_form)) return fonts.in_form;
  // Control characters and the blank don't set off a search for another font, even if the
  // installed one lacks them.
  if (character <= U' ' || has(fonts.installed)) return fonts.installed;
  const int other = fonts_.GetCharFontIndex(character, pdf::FontCharset::kDefault, fonts.installed);
  const int found = other >= 0 ? other : fonts_.GetFallbackFontIndex(character);
  // If nothing has the character, the installed font still takes it.
  return found >= 0 ? found : fonts.installed;
}

TextBox TextLayout::Layout(const ShownText& text, std::optional<float> width,
                           std::vector<CharacterPlace>* characters) {
  TextBox box;
  for (const TextParagraph& paragraph : text.paragraphs) LayoutParagraph(paragraph, width, box, characters);
  if (box.lines.size() == 1) {
    // Line heights part lines; a single one is as high as its font.
    TextLineBox& line = box.lines[0];
    // The quotient is the font size: 7.7 / 0.77 = 10, so a line of 12 shrinks to 10. A smaller
    // height set by the form stays.
    const float height = std::min(line.height, (line.baseline - line.top) / kAscent);
    box.height -= line.height - height;
    line.height = height;
  }
  return box;
}

void TextLayout::LayoutParagraph(const TextParagraph& paragraph, std::optional<float> width, TextBox& box,
                                 std::vector<CharacterPlace>* characters) {
  // Without spans, not even the spacing is added. The code below relies on spans[0].
  if (paragraph.spans.empty()) return;
  const float first_indent = paragraph.first_indent;  // or, below 0, that of all other lines
  const float left = paragraph.margin_left;
  const float margins = left + paragraph.margin_right;
  CJXQPDF_VariableText text;
  text.SetProvider(&provider_);
  // Margins wider than the box still leave 1 point of room.
  const float room = width ? std::max(*width - margins, 1.0f) : kEndless;
  text.SetPlateRect(CJXQ_FloatRect::FromCorners(0, -kEndless, room, 0));
  text.SetRichText(true);
  text.SetMultiLine(true);
  text.SetAutoReturn(width.has_value());
  text.SetFontSize(paragraph.spans[0].look.size);
  const CJXQPVT_SecProps section{.alignment =
                                     width ? AlignmentOf(paragraph.alignment) : pdf::TextAlignment::Left};
  text.Initialize();
  // Runs parallel to `units`: one entry for each UTF-16 unit except line ends, in the order in
  // which the engine returns its words. Anything that adds or drops units on one side only would
  // shift all later looks.
  std::vector<const CharLook*> look_of_word;
  std::u16string units;
  for (const TextSpan& span : paragraph.spans) {
    CJXQPVT_WordProps props;
    const FaceFonts& fonts = FontsFor(span.look);
    props.font_index = fonts.installed;
    props.font_size = span.look.size;
    props.char_space = span.look.letter_spacing;
    props.horz_scale = span.look.horizontal_scale;
    const pdf::TextStyle style{&section, &props};
    if (&span == &paragraph.spans[0]) text.SetText(u"", pdf::FontCharset::kAnsi, style);
    const CJXQ_WideString shown = JoinArabicLetters(span.text);
    // Inserts runs that one font can show. If "c" in "abc" needs another font, the inner loop
    // stops with i = 2, "ab" goes in, and the next run begins at "c".
    for (size_t begin = 0, i = 0; begin < shown.size(); begin = i) {
      const int font = FontThatShows(base::NextCodePoint(shown, i), fonts);
      for (size_t next = i; i < shown.size(); i = next) {
        if (FontThatShows(base::NextCodePoint(shown, next), fonts) != font) break;
      }
      props.font_index = font;
      text.InsertText(text.GetEndWordPlace(), CJXQ_WideView(shown).substr(begin, i - begin),
                      pdf::FontCharset::kAnsi, style);
    }
    // Taken from `shown`, as joining may change the units of the span.
    std::ranges::copy_if(shown, std::back_inserter(units), [](char16_t unit) { return unit != u'\n'; });
    // Fills only the new entries; those of earlier spans keep their looks.
    look_of_word.resize(units.size(), &span.look);
  }
  for (int i = 0; i < text.GetSectionCount() && first_indent != 0; ++i) {
    const CJXQPVT_LineProps first{.indent = std::max(first_indent, 0.0f)};
    const CJXQPVT_LineProps others{.indent = std::max(-first_indent, 0.0f)};
    // An indent of 18 moves only the first line of the paragraph; -18 moves the others instead. A
    // line behind a forced line end counts as one of the others.
    text.SetLineProps(i, 0, i == 0 ? first : others);
    text.SetLineProps(i, 1, others);
  }
  text.RearrangeAll();

  // Text that just spills onto a second line is tried on one. In a room of 100, text of 101.5 is
  // within the 2 % allowed, so the plate becomes 101.6 wide and the lines are made anew.
  if (width && text.GetSectionCount() == 1 && text.GetEndWordPlace().line == 1) {
    float pen = 0, whole = 0;  // without blanks at the end
    VisitWords(text, [&](const CJXQPVT_Word& word) {
      pen += word.width;
      if (word.character != u' ') whole = pen;
    });
    if (whole <= room * (1 + kMostOverhang)) {
      text.SetPlateRect(CJXQ_FloatRect::FromCorners(0, -kEndless, whole + 0.1f, 0));
      text.RearrangeAll();
    }
  }

  std::map<std::pair<int, int>, std::vector<PlacedWord>> lines;
  size_t index = 0;
  // Goes on from the lines of earlier paragraphs.
  size_t line_number = box.lines.size();
  std::optional<std::pair<int, int>> line_before;
  VisitWords(text, [&](const CJXQPVT_Word& word) {
    if (index >= look_of_word.size()) return;
    const std::pair<int, int> line{word.place.section, word.place.line};
    if (line_before && *line_before != line) ++line_number;
    line_before = line;
    if (characters) {
      CharacterPlace place{line_number, word.x + left, word.x + left + word.width};
      if (word.right_to_left) std::swap(place.start, place.end);
      characters->push_back(place);
    }
    // Brackets and the like face the other way when read from the right.
    const char32_t shown = word.right_to_left ? MirroredChar(word.character) : word.character;
    // A tab comes back from the engine as a blank, so blanks take their unit from the source;
    // MakePieces needs the tab to find its stop.
    lines[{word.place.section, word.place.line}].push_back(
        {.unit = word.character == u' ' ? units[index] : static_cast<char16_t>(shown),
         .x = word.x,
         .width = word.width,
         .font_index = word.font_index,
         .look = look_of_word[index]});
    ++index;
  });
  // Text is drawn from the left, also where it is read from the right.
  for (auto& [place, words] : lines) std::ranges::stable_sort(words, {}, &PlacedWord::x);

  box.height += paragraph.space_above;
  CJXQPDF_VariableText_Iterator walk = text.GetIterator();
  int section_before = 0;
  do {
    const std::optional<CJXQPVT_Line> found = walk.GetLine();
    if (!found) break;
    // A new section means that the line before stood at a forced line end. Counting starts at 0,
    // the first section, so by then this paragraph has added a line.
    if (std::exchange(section_before, found->line_place.section) != found->line_place.section)
      box.lines.back().ends_paragraph = true;
    std::vector<PlacedWord>& words = lines[{found->line_place.section, found->line_place.line}];
    float font_size = 0;  // the largest
    for (const PlacedWord& word : words) font_size = std::max(font_size, word.look->size);
    // A line without characters takes its height from the first span.
    if (font_size == 0) font_size = paragraph.spans[0].look.size;
    // Sizes 10 and 20 on one line give a height of 24, with the baseline 15.4 below the top.
    const float height = paragraph.line_height > 0 ? paragraph.line_height : kLineHeight * font_size;
    box.lines.push_back({.top = box.height,
                         .height = height,
                         .baseline = box.height + kAscent * font_size,
                         .pieces = MakePieces(words, paragraph, left, room)});
    box.height += height;
    box.width = std::max(box.width, found->width + margins);
  } while (walk.NextLine());
  if (!box.lines.empty()) box.lines.back().ends_paragraph = true;
  box.height += paragraph.space_below;
}

}  // namespace xfa

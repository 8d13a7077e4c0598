// What a toolbar shows of the text that is selected, and what it changes.

#include <cmath>

#include "base/numbers.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/section_edit.h"
#include "editors/section/text_format.h"
#include "editors/section/typing_properties.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Section = CJXQPDF_PageSectionEdit;
using Format = CJXQPDF_SectionTextFormat;
namespace bits = pdf::text_format;
namespace word_style = pdf::word_style;

namespace {

// One level of first-line indent is this wide, in the units of LineLook::indent. GetTextFormat
// takes it off again, to report the left indent alone.
constexpr float kIndentStep = 12;
// Spacings, indents and character spaces come out of float arithmetic, so a difference of up to
// this much still counts as equal.
constexpr float kSameValue = 0.01f;
// The lower three bytes of a fill colour. The top byte holds the opacity, which is compared,
// reported and set apart from them.
constexpr uint32_t kRgb = 0xFFFFFF;

bool AreSame(float a, float b) { return std::abs(a - b) <= kSameValue; }

// No font gives an empty name, so two words without a font have the same name.
std::u16string NameOf(const pdf::FontPtr& font, pdf::FontNameVariant variant) {
  return font ? std::u16string(std::u16string_view(font->GetDisplayFontName(variant))) : std::u16string();
}

// The properties of one word, as far as they are compared and reported.
struct WordLook {
  // Bold and italic may come from a style flag or from the face itself. Either is enough, so a
  // truly bold face and a simulated one agree. Without a font only the flag counts.
  WordLook(const CJXQPVT_WordProps& word, const pdf::FontPtr& word_font)
      : props(word),
        font(word_font),
        bold(word.HasStyle(word_style::kSyntheticBold) || (word_font && word_font->GetFace().IsBold())),
        italic(word.HasStyle(word_style::kSyntheticItalic) ||
               (word_font && word_font->GetFace().IsItalic())) {}

  // The bits of the mask in which the two agree.
  uint32_t Agreements(const WordLook& other) const {
    // Coarser than kSameValue: sizes of 12 and 12.05 are the same to a toolbar.
    constexpr float kSameSize = 0.1f;
    const CJXQPVT_WordProps& a = props;
    const CJXQPVT_WordProps& b = other.props;
    // Words agree in a style when both have it or when neither has it.
    const auto same_style = [&](uint32_t style) { return a.HasStyle(style) == b.HasStyle(style); };
    const auto when = [](bool agrees, uint32_t bit) { return agrees ? bit : 0; };
    const bool same_highlight = same_style(word_style::kHighlight) && a.highlight_color == b.highlight_color;
    // Each property gives its bit or 0. Fills of 0x80FF0000 and 0xFFFF0000 agree in kColor but not
    // in kOpacity. Two fonts of one family differ in kFont and can still agree in kFamilyName,
    // which compares names when the pointers differ.
    return when(a.font_index == b.font_index, bits::kFont) |
           when(std::abs(a.font_size - b.font_size) <= kSameSize, bits::kFontSize) |
           when((a.fill_color & kRgb) == (b.fill_color & kRgb), bits::kColor) |
           when(a.fill_color >> 24 == b.fill_color >> 24, bits::kOpacity) |
           when(a.horz_scale == b.horz_scale, bits::kHorzScale) |
           when(AreSame(a.char_space, b.char_space), bits::kCharSpace) |
           when(a.script_kind == b.script_kind, bits::kScript) | when(bold == other.bold, bits::kBold) |
           when(italic == other.italic, bits::kItalic) |
           when(same_style(word_style::kUnderline), bits::kUnderline) |
           when(same_style(word_style::kStrikeOut), bits::kStrikeOut) |
           when(same_highlight, bits::kHighlight) |
           when(font == other.font || NameOf(font, pdf::FontNameVariant::kFamilyFirst) ==
                                          NameOf(other.font, pdf::FontNameVariant::kFamilyFirst),
                bits::kFamilyName);
  }

  CJXQPVT_WordProps props;
  pdf::FontPtr font;
  bool bold, italic;
};

// Where a comparison starts. Each further word can only take bits away, so the result doesn't
// depend on the order of the words after the first.
constexpr uint32_t kAllOfWords = bits::kFont | bits::kFontSize | bits::kColor | bits::kOpacity |
                                 bits::kHorzScale | bits::kCharSpace | bits::kScript | bits::kBold |
                                 bits::kItalic | bits::kUnderline | bits::kStrikeOut | bits::kHighlight |
                                 bits::kFamilyName;

// Fills only the fields whose bit is set; the others keep their defaults. `agreed` is a copy that
// loses the bits of a missing font or family name before it goes into the mask, so a set bit means
// that its field was filled.
void ReportWords(const WordLook& look, uint32_t agreed, uint32_t default_highlight, Format& format) {
  const CJXQPVT_WordProps& props = look.props;
  if (look.font && (agreed & bits::kFont)) {
    format.font_name = NameOf(look.font, pdf::FontNameVariant::kBaseNameFirst);
    // Fonts of this kind may have no name of their own, and the toolbar still needs something to
    // show.
    if (format.font_name.empty() && look.font->GetKind() == FontKind::kType3) format.font_name = u"Type3";
    format.font_index = props.font_index;
  } else {
    agreed &= ~bits::kFont;
  }
  if (agreed & bits::kFontSize) format.font_size = props.font_size;
  if (agreed & bits::kColor) format.color = props.fill_color;
  // The top byte as a number from 0 to 255: 0x80112233 gives 128.
  if (agreed & bits::kOpacity) format.alpha = static_cast<int>(props.fill_color >> 24);
  if (agreed & bits::kHorzScale) format.horz_scale = static_cast<float>(props.horz_scale);
  if (agreed & bits::kCharSpace) format.char_space = props.char_space;
  if (agreed & bits::kScript) format.script_kind = static_cast<int>(props.script_kind);
  if (agreed & bits::kBold) format.bold = look.bold;
  if (agreed & bits::kItalic) format.italic = look.italic;
  if (agreed & bits::kUnderline) format.underline = props.HasStyle(word_style::kUnderline);
  if (agreed & bits::kStrikeOut) format.strike_out = props.HasStyle(word_style::kStrikeOut);
  if (agreed & bits::kHighlight) {
    format.highlighted = props.HasStyle(word_style::kHighlight);
    // Text without a highlight offers the document's default colour, not what the word happens to
    // store.
    format.highlight_color = format.highlighted ? props.highlight_color : default_highlight;
  }
  const std::u16string family = NameOf(look.font, pdf::FontNameVariant::kFamilyFirst);
  if (family.empty()) agreed &= ~bits::kFamilyName;
  if (agreed & bits::kFamilyName) format.family_name = family;
  // Adds to the mask, so the caller must have set the bits for lines before.
  format.mask |= agreed;
}

// The first line of a text has no spacing by nature; those below tell what the paragraph has.
float SpacingOfFirstParagraph(const CJXQ_Edit& edit, const CJXQPVT_WordPlace& place) {
  // Spacing is stored as what exceeds a single line, so 1 is added for the toolbar. Stored values
  // of 0, 0.5 and 0.5 give 1.5, for the first is passed over; 0, 0.5 and 1 disagree and give 1. A
  // paragraph with fewer than two lines has nothing to compare, and the section is asked.
  const auto lines = edit.GetSectionLineProps(0);
  if (!lines || lines->size() < 2) return edit.GetSectionLineSpacing(place) + 1;
  for (size_t i = 2; i < lines->size(); ++i) {
    if (!AreSame((*lines)[i].spacing, (*lines)[1].spacing)) return 1;
  }
  return (*lines)[1].spacing + 1;
}

// What is compared of a line. The indent includes the part that comes from the first-line level.
struct LineLook {
  pdf::TextAlignment alignment = pdf::TextAlignment::Left;
  float spacing = 0, indent = 0, first_line_indent = 0;
};

// Alignment and first-line level are asked by place; spacing and indent come from the properties
// of the line.
LineLook LookOfLine(const CJXQ_Edit& edit, const CJXQPVT_WordPlace& place, const CJXQPVT_LineProps& props) {
  return {edit.GetSectionAlignment(place), props.spacing, props.indent, edit.GetFirstLineIndentLevel(place)};
}

}  // namespace

// `format` goes both ways: of what comes in, only kWholeText is read. A selection is compared word
// by word and line by line with its first word and line; a bare caret reports the look of typing.
// False means that a selection held no words, and `format` is then already reset.
bool Section::GetTextFormat(Format& format) {
  // Must be read before the next line clears the mask.
  const uint32_t request = format.mask & bits::kWholeText;
  format = {};
  uint32_t agreed = kAllOfWords, agreed_lines = bits::kIndent | bits::kAlignment | bits::kFirstLine;
  std::optional<WordLook> look;
  LineLook line;
  bool is_first_line = false;
  const Place caret = edit_.GetCaretWordPlace();
  if (edit_.IsSelected()) {
    const Words words = GetWords(/*selected_only=*/true);
    if (words.empty()) return false;
    look.emplace(words[0].props, fonts_->GetFontByIndex(words[0].props.font_index));
    for (const CJXQPVT_Word& word : words) {
      // For the whole text the first word speaks for all: the loop ends at once and every bit
      // stays. It also ends when no agreement is left to lose.
      if (request || agreed == 0) break;
      // Breaks and tabs show no letter, so their look must not spoil an agreement.
      if (IsLineBreakOrTab(word.character)) continue;
      agreed &= look->Agreements({word.props, fonts_->GetFontByIndex(word.props.font_index)});
    }

    const std::vector<Place> places = edit_.GetSelectedLinePlaces();
    bool same_spacing = true;
    for (size_t i = 0; i < places.size(); ++i) {
      const auto lines = edit_.GetSectionLineProps(places[i].section);
      // A line that has no properties is compared as one with default values.
      const bool has_props = lines && places[i].line < std::ssize(*lines);
      const LineLook next =
          LookOfLine(edit_, places[i], has_props ? (*lines)[places[i].line] : CJXQPVT_LineProps{});
      if (i == 0) {
        line = next;
        is_first_line = places[i].section == 0 && places[i].line == 0;
        continue;
      }
      // Line spacing has no bit to lose here, since the mask reports kLineSpacing in any case.
      // Lines that differ leave the default in format.line_spacing.
      same_spacing = same_spacing && AreSame(next.spacing, line.spacing);
      if (!AreSame(next.indent, line.indent)) agreed_lines &= ~bits::kIndent;
      if (next.alignment != line.alignment) agreed_lines &= ~bits::kAlignment;
      if (!AreSame(next.first_line_indent, line.first_line_indent)) agreed_lines &= ~bits::kFirstLine;
    }
    // The special case is for the first line alone. With more lines selected, the comparison above
    // decides.
    is_first_line = is_first_line && places.size() == 1;
    if (same_spacing)
      format.line_spacing = is_first_line ? SpacingOfFirstParagraph(edit_, caret) : line.spacing + 1;
  } else {
    // Without a selection the toolbar shows what the next typed character will look like, not the
    // word beside the caret.
    look.emplace(word_props_, fonts_->GetFontByIndex(word_props_.font_index));
    line = LookOfLine(edit_, caret, edit_.GetCaretLineProps().value_or(CJXQPVT_LineProps{}));
    is_first_line = caret.section == 0 && caret.line == 0;
    format.line_spacing = is_first_line ? SpacingOfFirstParagraph(edit_, caret) : line.spacing + 1;
    // From here on the flag means the first line of any section, as the indent below needs it; for
    // the spacing it was the first line of the whole text.
    is_first_line = caret.line == 0;
  }
  format.alignment = static_cast<int>(line.alignment);
  format.first_line_indent = line.first_line_indent;
  // An indent of 36 with a first-line level of 2 is reported as 36 - 24 = 12. At a bare caret this
  // holds only for the first line of a section; other lines are not moved by that level.
  format.left_indent =
      line.indent - (edit_.IsSelected() || is_first_line ? kIndentStep * line.first_line_indent : 0);
  format.mask = request | agreed_lines | bits::kLineSpacing;
  ReportWords(*look, agreed, page_view_->GetSDKDocument().GetTextStyleFor().highlight_color, format);
  return true;
}

// Changes the selected text or the paragraphs, and in any case the look of typing through
// SetWordFormat. `format` is a working copy; `wanted` keeps the mask as it was asked for.
bool Section::ApplyTextFormat(const Format& wanted, Undoable undoable) {
  Format format = wanted;
  const auto has = [&](uint32_t mask) { return (format.mask & mask) != 0; };
  // Resolved once up front, so that the text and the look of typing get the same font.
  if (has(bits::kFont) && format.font_index < 0) {
    format.font_index = fonts_->FontIndexForName(format.font_name, pdf::FontCharset::kDefault);
  }
  // Taken before the change, so these words still have their old properties further down.
  const Words selected = GetWords(/*selected_only=*/true);
  const bool has_standing_words = std::ranges::any_of(
      selected, [](const CJXQPVT_Word& word) { return word.props.HasStyle(word_style::kVertical); });
  // Standing characters get a font of the same name that is looked up for a Chinese charset. -1
  // means that there are none or that no font is wanted.
  const int vertical_font = has(bits::kFont) && has_standing_words
                                ? fonts_->FontIndexForName(format.font_name, pdf::FontCharset::kGb2312)
                                : -1;
  const CJXQ_FloatRect before = rect_;
  RememberOpening();  // an alignment changes the box too
  edit_.EnableUndo(undoable == Undoable::Yes);
  const bool has_text = edit_.GetTotalWords() > 0;
  // Indents need some text. Spacing, alignment and lists apply to an empty section too.
  if (edit_.IsSelected() || (has_text && has(bits::kIndent | bits::kFirstLine)) ||
      has(bits::kLineSpacing | bits::kAlignment | bits::kListKind)) {
    // Compared after the group, to see whether the edit has recorded a step.
    const int steps = undo_steps_;
    if (edit_.IsSelected()) deleted_look_.reset();  // it may be the old one of these words
    format.mask &= ~bits::kListKind;  // which all paragraphs would get, not only those that are selected
    // The format and the list are undone together, as one step.
    edit_.BeginGroupUndo();
    edit_.SetTextFormat(format, vertical_font);
    // Asks `wanted`, since the bit has just been removed from `format`.
    if (wanted.mask & bits::kListKind) {
      const CJXQPVT_WordProps look = editors::TypingProps(word_props_);
      edit_.MakeList(edit_.GetSelectWordRange(), format.list_kind, format.list_start, &look);
      word_props_ = look;  // not that of the bullet
    }
    edit_.EndGroupUndo();
    // With undo off the count can't tell, so a change is reported in any case.
    if (undoable == Undoable::No || undo_steps_ != steps)
      NotifyChanged();  // it may have looked like that before
  }
  if (has(bits::kWholeText) && has(bits::kFont)) {
    for (const CJXQPVT_Word& word : selected) {
      CJXQPVT_WordProps props = word.props;
      if (!IsLineBreakOrTab(word.character))
        RecordFontSubstitution({&word.character, 1}, format.font_index, props);
    }
  }
  SetWordFormat(format);
  edit_.EnableUndo(true);
  // The box may have moved or shrunk, so the area it had before must be painted as well.
  RepaintPageArea(page_view_, before, angle_);
  return true;
}

// Changes only word_props_, never text. The order matters: the stroke of bold needs the new size,
// and italic needs the new font.
void Section::SetWordFormat(const Format& format, const CJXQ_Matrix* text_matrix,
                            const CJXQ_Matrix* italic_matrix) {
  CJXQPVT_WordProps& props = word_props_;
  const auto has = [&](uint32_t bit) { return (format.mask & bit) != 0; };
  const auto set_style = [&](uint32_t style, bool on) {
    props.style_flags = on ? props.style_flags | style : props.style_flags & ~style;
  };
  // Keeps the opacity: 0x80112233 with a wanted 0xFF445566 becomes 0x80445566.
  if (has(bits::kColor)) props.fill_color = (props.fill_color & ~kRgb) | (format.color & kRgb);
  if (has(bits::kOpacity))
    props.fill_color = (props.fill_color & kRgb) | static_cast<uint32_t>(format.alpha) << 24;
  // In other modes the size for typing stays as it is.
  if (has(bits::kFontSize) && format.size_mode == 0) props.font_size = format.font_size;
  if (has(bits::kHorzScale)) props.horz_scale = base::ToIntClamped(format.horz_scale);
  if (has(bits::kScript)) {
    props.script_kind = static_cast<pdf::ScriptKind>(std::clamp(format.script_kind, 0, 2));
    props.script_scale = props.script_kind == pdf::ScriptKind::Normal ? 1 : pdf::kSmallScript;
  }
  if (has(bits::kCharSpace)) props.char_space = format.char_space;
  if (has(bits::kFont) && fonts_) {
    // The fallback name only matters when no index is given.
    const std::u16string_view given = format.font_name, name = given.empty() ? u"SimSun" : given;
    const int font = format.font_index >= 0 ? format.font_index
                                            : fonts_->FontIndexForName(name, pdf::FontCharset::kDefault);
    // The mark belongs to the font that was replaced. Choosing the same font again keeps it,
    // unless clearing is asked for.
    if (font != props.font_index || has(bits::kClearSubstitution))
      set_style(word_style::kSubstitutedFont, false);
    props.font_index = font;
    const pdf::FontPtr chosen = fonts_->GetFontByIndex(font);
    // An exact face needs no memory of another font that was asked for.
    if (chosen && chosen->IsExactFace()) props.requested_font_index = -1;
  }
  if (has(bits::kBold)) {
    constexpr float kBoldStroke = 0.028571f;  // of the font size
    set_style(word_style::kSyntheticBold, format.bold);
    props.render_mode = format.bold ? 2 : 0;  // fills and strokes
    // At a size of 14 the stroke is about 0.4 wide. It doesn't follow a later change of size
    // unless bold is set again.
    props.stroke_width = format.bold ? props.font_size * kBoldStroke : 0;
  }
  if (has(bits::kUnderline)) set_style(word_style::kUnderline, format.underline);
  if (has(bits::kStrikeOut)) set_style(word_style::kStrikeOut, format.strike_out);
  if (has(bits::kHighlight)) {
    set_style(word_style::kHighlight, format.highlighted);
    // The highlight is stored as opaque, whatever the top byte of the wanted colour says.
    props.highlight_color = 0xFF000000 | format.highlight_color;
  }
  if (has(bits::kExtraAdvance)) props.extra_advance = format.extra_advance;
  // Matrices are multiplied onto what is there, so repeated calls add up.
  if (text_matrix) props.text_matrix.Concat(*text_matrix);
  if (italic_matrix) props.style_matrix.Concat(*italic_matrix);
  if (has(bits::kItalic)) {
    set_style(word_style::kSyntheticItalic, format.italic);
    const pdf::FontPtr font = fonts_ ? fonts_->GetFontByIndex(props.font_index) : nullptr;
    // A face that is italic by itself must not be slanted a second time.
    if (!font || !font->GetFace().IsItalic()) pdf::ApplySyntheticItalic(props, format.italic);
  }
  // Only the turn and the scale belong to the look; a shift would move each typed character.
  props.text_matrix.e = props.text_matrix.f = 0;
}

// Where the selected lines differ, this is the alignment of the first one; if there is nothing to
// report, the default. GetTextFormat ignores the bit set here.
int Section::GetCurrentAlignment() {
  Format format{.mask = bits::kAlignment};
  GetTextFormat(format);
  return format.alignment;
}

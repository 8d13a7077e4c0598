#include "pdf/form/appearance/rich_field_text.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "base/utf8.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/form/appearance/rich_field_styles.h"
#include "pdf/form/appearance/styled_text.h"
#include "pdf/form/model/form_field.h"

namespace pdf {
namespace {

TextAlignment AlignmentOf(const RichCharStyle& style) {
  constexpr TextAlignment kAlignments[] = {TextAlignment::Left, TextAlignment::Centre, TextAlignment::Right,
                                           TextAlignment::JustifySpaces};
  return kAlignments[style.text_align];
}

// The size of text that nobody has given one.
float UsualSize(const CJXQPDF_FormControl& control) {
  constexpr float kUsual = 12, kLineHeight = 1.2f;
  return std::min(kUsual, control.GetWidget().GetRectFor("Rect").Normalized().Height() / kLineHeight);
}

}  // namespace

std::optional<RichFieldText> RichFieldText::Of(const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                                               std::optional<std::u16string_view> shown) {
  const CJXQPDF_FormField& field = control.GetField();
  const bool is_comb = field.HasFlag(field_flag::kComb) && field.FormFieldGetMaxLen() > 0;
  const bool is_rich =
      field.FormFieldGetPublicType() == FieldType::Text && field.HasFlag(field_flag::kRichText);
  if (!is_rich || is_comb || field.IsPassword()) return std::nullopt;

  RichFieldText rich;
  rich.text_ = field.GetRichText();
  if (shown) rich.text_ = WithText(rich.text_, *shown);
  rich.text_.styles.emplace_back();

  const CJXQPDF_DAString appearance = control.FormControlGetDefaultAppearance();
  RichCharStyle plain = DefaultStyleOf(appearance, {});
  plain.text_align = std::clamp(control.FormControlGetAlignment(), 0, 2);

  const CJXQ_ByteString default_key = appearance.DAStringGetFont().key;
  std::map<std::tuple<std::u16string, bool, bool>, int> known_fonts;
  const auto read = [&](const RichCharStyle& from) {
    const CharacterLook look = LookOf(from);
    const auto [font, is_new] = known_fonts.try_emplace({from.font_family, from.bold, from.italic});
    if (is_new) font->second = FontIndexOf(fonts, look, default_key);
    return Style{WordPropsOf(look, font->second), AlignmentOf(from)};
  };
  for (const RichCharStyle& own : StylesInField(control, rich.text_)) rich.styles_.push_back(read(own));
  const Style plain_style = read(plain);
  if (std::ranges::all_of(rich.styles_, [&](const Style& own) { return own == plain_style; }))
    return std::nullopt;
  rich.shrinks_ = plain.font_size <= 0;
  for (size_t i = 0; i < rich.styles_.size(); ++i) {
    CJXQPVT_WordProps& look = rich.styles_[i].look;
    look.source_style = static_cast<int>(i);
    if (look.font_size <= 0) look.font_size = UsualSize(control);
  }
  return rich;
}

void RichFieldText::Put(CJXQ_Edit& edit, bool undo) const {
  IJXQ_Edit_FontMap& fonts = *edit.GetFontMap();
  const CJXQPVT_WordProps& usual = styles_.back().look;
  edit.SetRichText(true);

  std::vector<CJXQPVT_Word> words;
  for (size_t i = 0; i < text_.text.size();) {
    size_t end = i;
    const char32_t character = base::NextCodePoint(text_.text, end);
    CJXQPVT_Word word{.props = styles_[text_.style_of[i]].look};
    const int font = IsBreakUnit(text_.text[i])
                         ? -1
                         : fonts.GetCharFontIndex(character, FontCharset::kDefault, word.props.font_index);
    if (font >= 0) word.props.font_index = font;
    for (; i < end; ++i) {
      word.character = text_.text[i];
      words.push_back(word);
    }
  }
  edit.BeginGroupUndo();
  edit.SelectAll();
  undo ? static_cast<void>(edit.Clear()) : edit.DeleteAll();
  edit.GetVariableText().ClearAllLineProps();  // no lines hang behind the label of an item
  edit.SetTypingLook(usual);
  edit.SetAutoFontSize(false);
  edit.SetFontSize(usual.font_size);
  edit.SetAutoFit(shrinks_);
  edit.InsertWords(words, undo);
  edit.EndGroupUndo();

  CJXQPDF_VariableText& text = edit.GetVariableText();
  for (int i = 0; i < text.GetSectionCount(); ++i) {
    auto it = text.GetIterator();
    it.SetAt({i, 0, 0});
    const std::optional<CJXQPVT_Word> first = it.GetWord();
    const Style& style = first ? styles_[first->props.source_style] : styles_.back();
    text.SetSecProps(i, {.alignment = style.alignment});
    if (style.alignment == TextAlignment::JustifySpaces) text.SetAlignment(style.alignment);
  }
  edit.SetCaretByIndex(0);
  edit.Paint();
}

RichFieldText RichFieldText::Read(CJXQ_Edit& edit) const {
  RichFieldText now = *this;
  now.text_.text.clear();
  now.text_.style_of.clear();
  const auto add = [&](char16_t unit, int style) {
    now.text_.text += unit;
    now.text_.style_of.push_back(style);
  };
  int section = 0, style = static_cast<int>(styles_.size()) - 1;
  for (auto it = edit.GetVariableText().GetIterator(); it.NextWord();) {
    for (; section < it.GetAt().section; ++section) add(u'\r', style);
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (word) add(word->character, style = word->props.source_style);
  }
  return now;
}

}  // namespace pdf

// Lists that somebody makes of paragraphs, by choosing a kind of bullet or number.

#include <algorithm>

#include "pdf/edit/edit.h"
#include "pdf/edit/list_labels.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/pdf_font.h"

namespace {

// The gap behind a word lies to its right. Before text that runs to the left, a blank has it.
bool HasBlankBehindLabel(std::u16string_view paragraph, size_t label) {
  const std::u16string_view rest = paragraph.substr(label);
  return rest.starts_with(u' ') && (rest.size() == 1 || IsRightToLeftChar(rest[1]));
}

}  // namespace

// A label is text like any other, and somebody may have erased it or typed over it. The gap behind it, which
// only labels have, tells it apart. `page_label` is the length of one that the page brought, which has a
// blank.
float CJXQ_Edit::RemoveLabel(int section, int list_kind, size_t page_label) {
  const Place begin{section, 0, -1};
  const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const bool has_bullet =
      !paragraph.empty() && GetBulletSigns(list_kind).find(paragraph[0]) != paragraph.npos;
  size_t length = IsBulletKind(list_kind) ? has_bullet : FindNumberLabel(list_kind, paragraph);
  const bool has_blank = length > 0 && HasBlankBehindLabel(paragraph, length);
  length += has_blank;
  if (page_label > 0) length = std::min(paragraph.find_first_not_of(u' ', page_label), paragraph.size());
  float width = 0, gap = 0;
  auto it = text_.GetIterator();
  it.SetAt(begin);
  for (size_t found = 0; found < length && it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;  // in a narrow box the label goes on in the next line
    width += word->width;
    gap = page_label > 0 ? word->width : word->props.extra_advance;
    ++found;
  }
  if (gap <= 0) return 0;
  text_.DeleteWords({begin, it.GetAt()});
  return has_blank ? 0 : width;
}

float CJXQ_Edit::InsertLabel(int section, int list_kind, int number, const CJXQPVT_WordProps* look) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  const bool is_bullet = IsBulletKind(list_kind);
  std::u16string label = is_bullet ? GetBulletSigns(list_kind) : GetNumberLabelText(list_kind, number);
  if (!fonts || label.empty()) return 0;

  Place at{section, 0, -1};
  auto it = text_.GetIterator();
  it.SetAt(at);
  const std::optional<CJXQPVT_Word> first =
      it.NextWord() && it.GetAt().section == section ? it.GetWord() : std::nullopt;
  constexpr float kUsualSize = 12;
  CJXQPVT_WordProps props = first  ? pdf::LookOf(first->props)
                            : look ? pdf::LookOf(*look)
                                   : CJXQPVT_WordProps{.font_size = kUsualSize};
  const int text_font = props.font_index;
  if (is_bullet) {
    const pdf::FontPtr symbols = fonts->GetSymbolFont();
    props.font_index = symbols ? fonts->GetOrAddFont(symbols) : -1;
    const auto is_shown = [&](char16_t sign) {
      if (fonts->GetCharCodeInFont(props.font_index, sign) != pdf::kNoCharCode) return true;
      const int other = fonts->GetCharFontIndex(sign, pdf::FontCharset::kDefault, text_font);
      if (fonts->GetCharCodeInFont(other, sign) == pdf::kNoCharCode) return false;
      props.font_index = other;
      return true;
    };
    const auto sign = std::ranges::find_if(label, is_shown);
    if (sign == label.end()) return 0;
    label = *sign;
  } else if (!first && !look) {
    props.font_index = fonts->GetTextFontIndex(label, fonts->DefaultFontIndex());
  }

  props.style_flags |= pdf::word_style::kListLabel;
  const bool has_blank = !first || IsRightToLeftChar(first->character);  // any script may be typed there
  float total = 0, gap = 0;
  const int label_font = props.font_index;
  for (const char16_t unit : label) {
    props.font_index = label_font;
    props.char_code = fonts->GetCharCodeInFont(label_font, unit);
    if (props.char_code == pdf::kNoCharCode && !is_bullet) {
      props.font_index = fonts->GetFallbackFontIndex(unit);
      props.char_code = fonts->GetCharCodeInFont(props.font_index, unit);
    }
    const pdf::FontPtr font = fonts->GetFontByIndex(props.font_index);
    if (!font || props.char_code == pdf::kNoCharCode) continue;
    const float width = static_cast<float>(font->GetCharAdvance(props.char_code)) * props.font_size / 1000;
    const bool is_suffix = !is_bullet && unit == label.back();
    gap = is_bullet ? width : is_suffix ? 3 * width : 0;  // the text keeps its distance
    props.extra_advance = has_blank ? 0 : gap;
    total += width + gap;
    at = text_.InsertWord(at, {.character = unit, .charset = pdf::FontCharset::kAnsi, .props = &props});
  }
  if (has_blank && gap > 0) {
    if (text_font >= 0) props.font_index = text_font;
    props.char_code = pdf::kNoCharCode;
    props.extra_advance = gap;
    props.style_flags |= pdf::word_style::kFixedWidth;
    text_.InsertWord(at, {.character = u' ', .charset = pdf::FontCharset::kAnsi, .props = &props});
  }
  return has_blank ? 0 : total;  // the label may stand at the other end of the line
}

void CJXQ_Edit::SetBulletsOrList(int list_kind, int first_number) {
  MakeList(GetWholeWordRange(), list_kind, first_number, /*look=*/nullptr);
}

void CJXQ_Edit::MakeList(const Range& items, int list_kind, int first_number, const CJXQPVT_WordProps* look) {
  if (!IsReady() || !IsRichText()) return;
  const Range all = GetWholeWordRange();
  const int first = items.begin.section;
  pdf::TextSlice before;
  if (undo_enabled_) before = text_.CopyText(all);
  const pdf::CaretState caret = GetCaretState();
  pdf::TypesetState before_change = text_.GetTypesetState();

  std::vector<size_t> page_labels;
  for (int i = 0; i < GetSectionCount(); ++i) {
    const std::u16string label = IsListItem(i) ? GetItemLabel(i) : std::u16string();
    const Place begin{i, 0, -1};
    const bool has_blank =
        text_.GetText({begin, text_.GetSectionEndPlace(begin)}).substr(0, label.size() + 1).ends_with(u' ');
    page_labels.push_back(has_blank ? label.size() : 0);
  }

  BeginGroupUndo();
  pdf::SectionLook first_look = text_.GetSectionLook(0);
  const auto label_section = [&](int section) {
    CJXQPVT_SecProps props = text_.GetSecProps(section).value_or(CJXQPVT_SecProps{});
    const int old_length = text_.GetSectionEndPlace({section, 0, -1}).word;
    const float old_width = RemoveLabel(section, props.list_kind, page_labels[section]);
    const float growth = InsertLabel(section, list_kind, first_number + section - first, look) - old_width;
    const int added = text_.GetSectionEndPlace({section, 0, -1}).word - old_length;
    for (Place* const place : {&caret_, &selection_begin_, &selection_end_}) {
      if (place->section == section) place->word = std::max(place->word + added, -1);
    }
    // The other lines begin where the text of the first does. In new text, they have followed already.
    std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
    for (int i = 1; text_.KeepsLineHeights() && i < std::ssize(lines); ++i) {
      lines[i].indent += growth;
      SetLineProps(section, i, lines[i]);
    }
    props.list_kind = list_kind;
    return text_.SetSecProps(section, props);
  };
  // "2." is an item as long as "1." stands above it.
  for (int section = items.end.section; section >= first; --section) label_section(section);
  // The properties of the text's first paragraph are no part of a piece of text.
  if (first == 0 && undo_enabled_) {
    std::vector<pdf::SectionChange::Section> changed;
    changed.push_back({0, std::move(first_look), text_.GetSectionLook(0)});
    AddEditUndoItem(std::make_unique<pdf::SectionChange>(*this, pdf::TypesetState(before_change),
                                                         std::move(changed), caret));
  }
  RelayoutAll();
  if (undo_enabled_) {
    AddEditUndoItem(std::make_unique<pdf::TextChange>(*this, std::move(before_change), all.begin,
                                                      std::move(before), text_.CopyText(GetWholeWordRange()),
                                                      caret, GetCaretState()));
  }
  EndGroupUndo();
  Paint();
}

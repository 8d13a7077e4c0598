// The words of a label: a new item gets those of the one above, with the next number.

#include <algorithm>

#include "pdf/edit/edit.h"
#include "pdf/edit/list_labels.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/pdf_font.h"

// Returns the first `count` words of a paragraph.
std::vector<CJXQPVT_Word> CJXQ_Edit::LabelWords(const Place& begin, size_t count) {
  std::vector<CJXQPVT_Word> words;
  auto it = text_.GetIterator();
  it.SetAt(begin);
  while (words.size() < count && it.NextWord() && it.GetAt().section == begin.section) {
    if (const std::optional<CJXQPVT_Word> word = it.GetWord()) words.push_back(*word);
  }
  return words;
}

// Gives words that begin with a label another one, which looks the same.
void CJXQ_Edit::Relabel(std::vector<CJXQPVT_Word>& words, size_t old_size, std::u16string_view label) {
  const CJXQPVT_Word first = words[0];
  if (label.size() > old_size) words.insert(words.begin(), label.size() - old_size, first);
  if (label.size() < old_size) words.erase(words.begin(), words.begin() + (old_size - label.size()));
  for (size_t i = 0; i < label.size(); ++i) {
    CJXQPVT_Word& word = words[i];
    if (word.character == label[i]) continue;
    word.character = word.code_point = label[i];
    word.props.char_code = pdf::kNoCharCode;
    word.props.on_page.glyph = 0;
    // A subset may have all numbers of a list but the next one.
    int& asked = word.props.requested_font_index;
    if (asked < 0) asked = word.props.font_index;
    const int font = GetFontMap() ? GetFontMap()->GetLetterFontIndex(label[i], asked) : -1;
    if (font >= 0) word.props.font_index = font;
    if (word.props.font_index == asked) asked = -1;
  }
}

// Text that touches its number stays in place when that gets shorter: "10.Figs" becomes "9. Figs".
void CJXQ_Edit::KeepWidth(std::vector<CJXQPVT_Word>& label, float width) {
  CJXQPVT_WordProps& last = label.back().props;
  last.extra_advance = std::max(last.extra_advance + width - WidthInFonts(label), 0.0f);
}

// Whether a row holds several items, as "11. Tea    12. Figs" does.
bool CJXQ_Edit::HasBehindGap(int section, std::u16string_view label) {
  const Place begin{section, 0, -1};
  const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const size_t found = text.find(u' ' + std::u16string(label) + u' ');
  if (label.size() < 2 || found == text.npos) return false;
  const std::vector<CJXQPVT_Word> words = LabelWords(begin, found + 2);
  const auto last = std::find_if(words.rbegin() + 1, words.rend(),
                                 [](const CJXQPVT_Word& word) { return word.character != u' '; });
  return words.size() == found + 2 && last != words.rend() &&
         words.back().x - last->x - last->width > words.back().font_size;
}

// Returns the label and the gap behind it for an item that is begun at this place.
std::vector<CJXQPVT_Word> CJXQ_Edit::LabelForNewItem(const Place& at) {
  const int item = FindItemWith(at.section);
  if (!IsRichText() || !IsListItem(item)) return {};
  const std::u16string label = GetItemLabel(item), next = GetLabelBelow(item);
  const Place begin{item, 0, -1};
  const std::u16string text =
      text_.GetText({begin, item == at.section ? at : text_.GetSectionEndPlace(begin)});
  const size_t size =
      std::min(text.find_first_not_of(pdf::kLabelBlanks, std::min(label.size(), text.size())), text.size());
  std::vector<CJXQPVT_Word> words = LabelWords(begin, size + 1);
  if (next.empty() || size < label.size() || words.size() < label.size() || HasBehindGap(item, next))
    return {};
  std::optional<CJXQPVT_Word> behind;
  if (words.size() > size) {
    behind = words.back();
    words.pop_back();
    // The item may begin with words in bold; its last ones tell how text goes on.
    Place end = at;  // before the blanks with which many lines end
    std::optional<CJXQPVT_Word> last = GetWordAt(end);
    while (last && last->character == u' ' && end.word > 0)
      last = GetWordAt({end.section, end.line, --end.word});
    const bool is_text =
        last && last->character != u' ' && last->props.script_kind == pdf::ScriptKind::Normal;
    if (is_text && (item != at.section || end.word >= static_cast<int>(size))) behind->props = last->props;
  }
  const float start = words[0].x, width = WidthInFonts(words);
  Relabel(words, label.size(), next);
  if (!behind) KeepWidth(words, width);
  if (behind && words.size() > next.size()) FitGapBehindLabel(words, next.size(), start, *behind);
  return words;
}

float CJXQ_Edit::WidthInFonts(std::span<const CJXQPVT_Word> words) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  float width = 0;
  for (const CJXQPVT_Word& word : words) {
    const CJXQPVT_WordProps& props = word.props;
    const pdf::FontPtr font = fonts ? fonts->GetFontByIndex(props.font_index) : nullptr;
    const uint32_t code = font && props.char_code == pdf::kNoCharCode
                              ? fonts->GetCharCodeInFont(props.font_index, word.character)
                              : props.char_code;
    const int advance = font && code != pdf::kNoCharCode ? font->GetCharAdvance(code) : 0;
    width += static_cast<float>(advance) * props.font_size / 1000 *
                 static_cast<float>(std::abs(props.horz_scale)) / 100 +
             props.extra_advance;
  }
  return width;
}

void CJXQ_Edit::FitGapBehindLabel(std::vector<CJXQPVT_Word>& words, size_t label, float start,
                                  const CJXQPVT_Word& text) {
  constexpr float kLeastGap = 0.2f;  // in font sizes
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  if (words[label].character != u' ') return;  // an ideographic one is as wide in any text
  const CJXQPVT_WordProps& old = words[label].props;
  const bool looks_alike = old.font_index == text.props.font_index && old.font_size == text.props.font_size &&
                           old.fill_color == text.props.fill_color;
  const CJXQPVT_Word& last = words[label - 1];
  if (!fonts || (looks_alike && text.x - last.x - last.width < text.font_size / 2)) return;
  if (text.x < start) return;  // text that runs to the left
  const float gap =
      std::max(text.x - start - WidthInFonts(std::span(words).first(label)), kLeastGap * text.font_size);
  words.resize(label + 1);
  CJXQPVT_WordProps& props = words.back().props;
  const uint32_t of_chosen_label = props.style_flags & pdf::word_style::kListLabel;
  props = pdf::LookOf(text.props);
  props.extra_advance = 0;  // for the width of the blank itself
  props.extra_advance = std::max(gap - WidthInFonts(std::span(words).last(1)), 0.0f);
  props.style_flags |= pdf::word_style::kFixedWidth | of_chosen_label;
}

// Returns the spacing with which a line stands as far below another one as the model does. Bullets of another
// font make their line higher.
static float SpacingLike(const CJXQPVT_LineProps& model, const CJXQPVT_LineHeight& line) {
  if (!model.height.IsKnown() || !line.IsKnown()) return model.spacing;
  const float to_baseline =
      (model.height.ascent - model.height.descent) * model.spacing + model.height.ascent;
  return (to_baseline - line.ascent) / (line.ascent - line.descent);
}

CJXQPVT_WordPlace CJXQ_Edit::InsertItemLabel(int item_above, const Place& place,
                                             const std::vector<CJXQPVT_Word>& label, bool is_before_item) {
  if (label.empty() || place.section == item_above) return place;
  // The new item begins where the one above does, and is as far from it as the closest neighbours are.
  const std::vector<CJXQPVT_LineProps> above = LinePropsOf(item_above),
                                       below = LinePropsOf(place.section + 1);
  const std::vector<CJXQPVT_LineProps> lines = text_.GetSectionLook(place.section).line_props;
  if (!above.empty() && !lines.empty()) {
    CJXQPVT_LineProps first = lines[0];
    first.indent = above[0].indent;
    if (item_above > 0) first.spacing = SpacingLike(above[0], first.height);
    if (is_before_item && !below.empty()) {
      const float spacing = SpacingLike(below[0], first.height);
      first.spacing = item_above > 0 ? std::min(first.spacing, spacing) : spacing;
    }
    SetLineProps(place.section, 0, first);
    std::optional<CJXQPVT_SecProps> props = text_.GetSecProps(place.section);
    // Without a distance in common, each line has its own.
    constexpr float kNone = 1e-6f;
    const bool has_common = props && (props->inner_spacing || std::abs(props->line_spacing) > kNone);
    if (props && (has_common || lines.size() == 1)) {
      if (!props->inner_spacing)
        props->inner_spacing = has_common         ? props->line_spacing
                               : above.size() > 1 ? above[1].spacing
                                                  : lines[0].spacing;
      props->line_spacing = first.spacing;
      text_.SetSecProps(place.section, *props);
    }
  }
  return InsertRecords(place, label);
}

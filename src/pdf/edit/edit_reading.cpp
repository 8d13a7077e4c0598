// What owners and clipboards read.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pdf/edit/edit.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"

namespace {

// One indent level in the units of the text: an indent of 24 is level 2.
constexpr float kIndentStep = 12;
constexpr char16_t kZeroWidthSpace = 0x200B;

// Words, with paragraph ends between sections.
class WordCollector {
 public:
  // The number is that of the section where reading begins. Starting at 0 for a selection in
  // section 3 would put three paragraph ends in front of it.
  WordCollector(int section, bool in_page_order) : section_(section), in_page_order_(in_page_order) {}

  void EnterSection(int section) {
    // Each section passed adds one break, so going from section 0 to 2 adds two and an empty
    // paragraph between them is kept. The section is sorted before its break is added, which
    // therefore stays last. The break takes the look of the word before it, if there is one.
    for (; section_ < section; ++section_) {
      FinishSection();
      pdf::AppendBreak(words_, pdf::kParagraphEnd, words_.empty() ? CJXQPVT_Word{} : words_.back());
      section_start_ = words_.size();
    }
  }
  void Add(const std::optional<CJXQPVT_Word>& word) {
    const bool is_shown = word && word->character != kZeroWidthSpace && !word->props.IsHidden();
    if (is_shown) words_.push_back(*word);
  }
  std::vector<CJXQPVT_Word> Finish() {
    FinishSection();
    return std::move(words_);
  }

 private:
  void FinishSection() {
    if (!in_page_order_) return;
    // Only the words since the last break are sorted, so none leaves its paragraph. Words with the
    // same display index stay in reading order.
    std::stable_sort(
        words_.begin() + static_cast<ptrdiff_t>(section_start_), words_.end(),
        [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) { return a.display_index < b.display_index; });
  }

  int section_;
  const bool in_page_order_;
  std::vector<CJXQPVT_Word> words_;
  size_t section_start_ = 0;
};

}  // namespace

// ---- Plain text ----

CJXQ_WideString CJXQ_Edit::GetSelText() const {
  return IsSelected() ? GetRangeText(GetSelectWordRange(), /*drop_hyphens=*/true) : CJXQ_WideString();
}

CJXQ_WideString CJXQ_Edit::GetRangeText(const Range& range, bool drop_hyphens) const {
  return CJXQ_WideString(text_.GetText(range, !drop_hyphens));
}

CJXQ_WideString CJXQ_Edit::GetRangeUnicodeText(const Range& range) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  std::u16string text;
  auto it = text_.GetIterator();
  it.SetAt(range.begin);
  int section = range.begin.section;
  // The iterator steps before it reads, so the word at the beginning of the range is left out and
  // the one at its end is included: from word 0 to word 3 are words 1, 2 and 3.
  while (fonts && it.NextWord() && it.GetAt() <= range.end) {
    if (std::exchange(section, it.GetAt().section) != it.GetAt().section) text += u"\r\n";
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    // A ligature is several words already, of which the first has its code.
    const bool has_code = word->props.char_code != pdf::kNoCharCode &&
                          !word->props.HasStyle(pdf::word_style::kOtherText | pdf::word_style::kNoOwnGlyph);
    const pdf::FontPtr font = has_code ? fonts->GetFontByIndex(word->font_index) : nullptr;
    const CJXQ_WideString known = font ? font->UnicodeFromCharCode(word->props.char_code) : CJXQ_WideString();
    // A code that stands for several characters, or for none, falls back to the word's own
    // character, so each word adds just one unit.
    text += known.size() == 1 ? known[0] : word->character;
  }
  return CJXQ_WideString(text);
}

// ---- Words ----

std::vector<CJXQPVT_Word> CJXQ_Edit::GetAllWords(bool in_page_order) {
  if (!IsReady()) return {};
  // This setting is not taken back afterwards: the text stays rich once its words have been read.
  text_.SetRichText(true);
  WordCollector words(0, in_page_order);
  auto it = GetIterator();
  while (it.NextWord()) {
    words.EnterSection(it.GetAt().section);
    words.Add(it.GetWord());
  }
  return words.Finish();
}

std::vector<CJXQPVT_Word> CJXQ_Edit::GetSelectionWords(bool in_page_order) {
  if (!IsReady() || !IsSelected()) return {};
  const Range selection = GetSelectWordRange();
  WordCollector words(selection.begin.section, in_page_order);
  auto it = text_.GetIterator();
  it.SetAt(selection.begin);
  while (it.NextWord() && it.GetAt() <= selection.end) {
    words.EnterSection(it.GetAt().section);
    words.Add(it.GetWord());
  }
  return words.Finish();
}

std::optional<CJXQPVT_Word> CJXQ_Edit::GetWordAt(Place place) {
  if (!IsReady()) return std::nullopt;
  // The place is a copy, so it can be adjusted to the present text without changing the caller's.
  text_.UpdateWordPlace(place);
  auto it = text_.GetIterator();
  it.SetAt(place);
  return it.GetWord();
}

std::optional<CJXQPVT_Word> CJXQ_Edit::GetCaretWord() {
  if (!IsReady()) return std::nullopt;
  auto it = text_.GetIterator();
  it.SetAt(caret_);
  const std::optional<CJXQPVT_Word> word = it.GetWord();
  // The word in front of the caret comes first. Only where there is none, as at the beginning of a
  // paragraph, does the iterator step to the one behind.
  return word || !it.NextWord() ? word : it.GetWord();
}

CJXQ_FloatRect CJXQ_Edit::GetWordRect(const Place& place) {
  if (!IsReady()) return {};
  auto it = text_.GetIterator();
  it.SetAt(place);
  std::optional<CJXQPVT_Word> word = it.GetWord();
  if (!word && it.NextWord()) word = it.GetWord();
  if (!word) {
    // The step forward may have moved the iterator, so it goes back to the place before it looks
    // the other way. The line read below is that of the word finally taken.
    it.SetAt(place);
    if (it.PrevWord()) word = it.GetWord();
  }
  const std::optional<CJXQPVT_Line> line = it.GetLine();
  if (!word || !line) return {};
  return {word->x, word->x + word->width, word->y + line->descent, word->y + line->ascent};
}

std::vector<pdf::CharacterBox> CJXQ_Edit::GetTextWithRects() {
  std::vector<pdf::CharacterBox> boxes;
  auto it = text_.GetIterator();
  int section = 0;
  while (it.NextWord()) {
    // Line feeds get an empty rectangle, one for each section passed, so characters and boxes stay
    // in step.
    for (; section < it.GetAt().section; ++section) boxes.push_back({.character = u'\n', .rect = {}});
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    if (!word || !line) continue;
    boxes.push_back(
        {word->character, {word->x, word->x + word->width, word->y + line->descent, word->y + line->ascent}});
  }
  return boxes;
}

bool CJXQ_Edit::SelectionHasRightToLeft() {
  if (!IsReady() || !IsSelected()) return false;
  const Range selection = GetSelectWordRange();
  auto it = text_.GetIterator();
  it.SetAt(selection.begin);
  while (it.NextWord() && it.GetAt() <= selection.end) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (word && word->right_to_left) return true;
  }
  return false;
}

int CJXQ_Edit::GetTextAngle() {
  auto it = text_.GetIterator();
  while (it.NextWord()) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    const CJXQ_Matrix& matrix = word->props.text_matrix;
    // The first readable word decides for the whole text. The result of atan2 lies between -180
    // and 180 degrees, so -90 becomes 270. The vertical style adds 270 more: 90 becomes 360 and
    // thus 0.
    int angle =
        static_cast<int>(std::lround(std::atan2(matrix.b, matrix.a) * 180 / std::numbers::pi_v<float>));
    if (angle < 0) angle += 360;
    if (owner_data_ && word->props.HasStyle(pdf::word_style::kVertical)) angle = (angle + 270) % 360;
    return angle;
  }
  // No angle is negative after the steps above, so -1 can tell that there is no word.
  return -1;
}

std::optional<float> CJXQ_Edit::GetBaselineOffset(Place place) {
  if (!IsReady()) return std::nullopt;
  auto it = text_.GetIterator();
  it.SetAt(place);
  do {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    // Thai marks are passed over towards the beginning until a base letter is found, whose offset
    // counts.
    if (word && !IsThaiCombiningChar(word->character)) return word->props.baseline_offset;
  } while (it.PrevWord());
  return std::nullopt;
}

// ---- Lines and sections ----

int CJXQ_Edit::GetTotalLines() const {
  // The iterator already stands on the first line, so a text without a further line has one.
  int lines = 1;
  auto it = const_cast<CJXQPDF_VariableText&>(text_).GetIterator();
  while (it.NextLine()) ++lines;
  return lines;
}

std::optional<CJXQPVT_LineProps> CJXQ_Edit::GetCaretLineProps() const {
  const auto lines = text_.GetSectionLineProps(caret_.section);
  // The caret's line may lie outside the properties the text returns, so it is checked on both
  // sides.
  if (!lines || caret_.line < 0 || caret_.line >= std::ssize(*lines)) return std::nullopt;
  return (*lines)[caret_.line];
}

pdf::TextAlignment CJXQ_Edit::GetSectionAlignment(const Place& place) const {
  return text_.GetSecProps(place.section).value_or(CJXQPVT_SecProps{}).alignment;
}

float CJXQ_Edit::GetSectionLineSpacing(const Place& place) const {
  return text_.GetSecProps(place.section).value_or(CJXQPVT_SecProps{}).line_spacing;
}

float CJXQ_Edit::GetSectionIndentLevel(const Place& place) const {
  return text_.GetSecProps(place.section).value_or(CJXQPVT_SecProps{}).indent / kIndentStep;
}

float CJXQ_Edit::GetFirstLineIndentLevel(const Place& place) const {
  const auto lines = text_.GetSectionLineProps(place.section);
  if (!lines || lines->empty()) return 0;
  float others = 0;
  if (lines->size() > 1) {
    // The first line is compared with the least indented of the others: indents of 24, 0 and 12
    // give (24 - 0) / 12 = 2. A paragraph of one line is compared with 0.
    others = std::min_element(lines->begin() + 1, lines->end(), [](const auto& a, const auto& b) {
               return a.indent < b.indent;
             })->indent;
  }
  const float level = ((*lines)[0].indent - others) / kIndentStep;
  // Rounding remainders and hanging first lines, whose difference is negative, both count as 0.
  return level < 0.001f ? 0 : level;
}

float CJXQ_Edit::GetLineHeightAt(const Place& place) {
  auto it = text_.GetIterator();
  it.SetAt(place);
  const std::optional<CJXQPVT_Line> line = it.GetLine();
  // The descent is measured from the baseline like the ascent, so 8 and -2 give 10.
  return line ? std::abs(line->ascent - line->descent) : 0;
}

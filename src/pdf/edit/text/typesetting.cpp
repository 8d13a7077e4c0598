/*
 * Breaks sections of text into lines and gives each word its place. Rearrange drives this:
 * RearrangeSections stacks the sections from the top down, and a short-lived CTypeset for a
 * section that needs it breaks the lines in SplitLines and places them in OutputLines. A second
 * pass for justified sections keeps those breaks and places the words again. The results live in
 * the section, where the lines and the laid_out entries of the previous run also serve as input:
 * they tell which words have changed lines and how much a line has grown. So they must survive
 * until the baseline offsets are adjusted, and OutputLine overwrites laid_out after that.
 */
#include "pdf/edit/text/typesetting.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

#include "base/ascii.h"
#include "base/numbers.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "pdf/edit/text/breaker.h"
#include "pdf/edit/text/drop_cap.h"
#include "pdf/font/fonts/thai_forms.h"

using pdf::TextAlignment;

namespace {

constexpr float kTiny = std::numeric_limits<float>::epsilon();
constexpr char16_t kInvisibleSpace = 0x200B;
constexpr float kSubscriptDrop = 0.15f;  // of the font size

bool IsZero(float value) { return std::abs(value) < kTiny; }

bool IsJustified(TextAlignment alignment) {
  return alignment == TextAlignment::JustifySpaces || alignment == TextAlignment::Distribute;
}

}  // namespace

// Null in plain text even if the section has properties, so callers test the result and then fall
// back to the settings of the whole text.
const CJXQPVT_SecProps* CTypeset::SecProps() const {
  return text_.rich_text_ && section_.info.sec_props ? &*section_.info.sec_props : nullptr;
}

TextAlignment CTypeset::Alignment() const { return SecProps() ? SecProps()->alignment : text_.alignment_; }

// Returns the index of the first word behind a run of words with the label style, or 0 if there is
// no such run or nothing follows it. The run has to begin no later than the first blank. If "1",
// "2", "." and a blank come first and the style starts at "2" and ends with ".", the result is 3,
// the blank itself.
int CTypeset::FindTextBehindChosenLabel() const {
  const auto is_of_label = [](const CJXQPVT_WordInfo& word) {
    return word.props && word.props->HasStyle(pdf::word_style::kListLabel);
  };
  const auto is_blank = [](const CJXQPVT_WordInfo& word) { return word.character == u' '; };
  // Somebody may have typed more digits before it.
  const auto label =
      std::find_if(section_.words.begin(), std::ranges::find_if(section_.words, is_blank), is_of_label);
  const auto text = std::find_if_not(label, section_.words.end(), is_of_label);
  return text == section_.words.end() || text == label ? 0 : static_cast<int>(text - section_.words.begin());
}

// Skips blanks in front of the first sign. In a section of blanks alone the result is the word
// count, which callers must not use as an index before they know that there is text.
int CTypeset::FindTypedLabel() const {
  const auto is_sign = [](const CJXQPVT_WordInfo& word) { return word.character != u' '; };
  if (text_.keeps_line_heights_) return 0;
  return static_cast<int>(std::ranges::find_if(section_.words, is_sign) - section_.words.begin());
}

// Recognises a label by its characters if no word is styled as one: the signs up to the first
// blank are the label, and the next sign that is no blank begins the text. Returns 0 if there is
// no label or no text behind it, which is unambiguous because a text behind a label cannot begin
// at 0.
int CTypeset::FindTextOfItem(Label kind) const {
  if (const int text = FindTextBehindChosenLabel(); text > 0) return text;
  const std::vector<CJXQPVT_WordInfo>& words = section_.words;
  const auto is_blank = [](const CJXQPVT_WordInfo& word) { return word.character == u' '; };
  const auto label_begin = words.begin() + FindTypedLabel();
  const auto label_end = std::find_if(label_begin, words.end(), is_blank);
  const auto text = std::find_if_not(label_end, words.end(), is_blank);
  if (text == words.end()) return 0;
  std::u16string label;
  for (auto word = label_begin; word != label_end; ++word) label += word->character;
  // Behind an amount, as in "2.5 litres", there is only a blank.
  constexpr float kWidestBlank = 0.7f;  // in font sizes
  // Adds up all blanks between label and text and compares them with the size of the last one that
  // has properties. At size 10 the gap must exceed 7, so two blanks of 4 are enough and one is
  // not. Without any properties the size stays 0 and no gap counts as wide.
  const auto has_wide_gap = [&] {
    float width = 0, size = 0;
    for (auto word = label_end; word != text; ++word) {
      width += text_.GetWordWidth(section_, static_cast<int>(word - words.begin()));
      if (word->props) size = word->props->font_size;
    }
    return size > 0 && width > kWidestBlank * size;
  };
  // Years and postal codes are longer. Wide blanks stand around all numbers of Chinese text.
  constexpr size_t kLongestNumber = 3;
  const auto is_plain_number = [&] {
    return !label.empty() && label.size() <= kLongestNumber &&
           std::ranges::all_of(label, base::IsAsciiDigit) &&
           !base::IsCjk(section_.CodePointAt(static_cast<int>(text - words.begin())));
  };
  // A list label is accepted with any blank behind it, whereas a number needs the wide gap as
  // well. Plain numbers of up to three digits are considered just for callers that ask for
  // OrNumber.
  const bool is_number = base::IsSectionNumber(label) || (kind == Label::OrNumber && is_plain_number());
  if (base::IsListLabel(label) || (is_number && has_wide_gap()))
    return static_cast<int>(text - words.begin());
  return 0;
}

// Tries the surest signs first: a label of the default kind, then a column found on the page, then
// a blank marked as standing behind a number, and at last a label of the kind asked for.
int CTypeset::FindTextBehindLabel(Label kind) const {
  if (const int text = FindTextOfItem(); text > 0) return text;
  const std::vector<CJXQPVT_WordInfo>& words = section_.words;
  // What comes with an amount to the next line begins at the left.
  int end = FindAmount();
  const auto is_before_column = [](const CJXQPVT_WordInfo& word) {
    return word.props && word.props->on_page.next_begin > 0;
  };
  const auto is_behind_number = [](const CJXQPVT_WordInfo& word) {
    return word.props && word.props->on_page.is_behind_number;
  };
  while (end > 0 && !is_before_column(words[end - 1])) --end;
  // The loop walks back from the amount to the last word with a next_begin, so end is the index
  // right behind that word. It reaches 0 if there is no such word.
  if (end > 0) return end;
  // The first, since a row may have been joined to another one with a number and a text of its own.
  const auto blank = std::ranges::find_if(words, is_behind_number);
  // The marked word is the blank itself, hence the step of one to the text.
  return blank == words.end() ? FindTextOfItem(kind) : static_cast<int>(blank - words.begin()) + 1;
}

// Sums the words in front of the text, blanks included, so the result is the distance from the
// start of the label to the start of the text. It is 0 without a label.
float CTypeset::WidthOfLabel(Label kind) const {
  const int text = FindTextBehindLabel(kind);
  float width = 0;
  // On a page, justification holds columns in their places; in new text, it changes with each line break.
  for (int i = 0; i < text; ++i)
    width += text_.GetWordWidth(section_, i, /*with_justification=*/text_.keeps_line_heights_);
  return width;
}

// With a bullet or a first number, such as "1." or "(a)". Below the 24th of May, "1. June" is a day, too.
bool CTypeset::BeginsList() const {
  const int text = FindTextOfItem();
  if (text == 0) return false;
  if (FindTextBehindChosenLabel() > 0) return true;
  // Counts from the first sign of the label, so blanks typed before it do not shift the
  // comparison.
  const auto sign_at = [&](int i) { return section_.words[FindTypedLabel() + i].character; };
  // A label of a single sign has no punctuation to judge by, so the decision also depends on
  // whether the text begins with a digit.
  if (sign_at(1) == u' ')
    return base::CanOpenItems(sign_at(0), base::IsAsciiDigit(section_.words[text].character));
  constexpr std::u16string_view kFirst = u"1aAi";
  const int number = sign_at(0) == u'(';
  // In "(a) Text" the bracket moves the look-up to "a", which is a first number, and ")" is
  // punctuation, so a list begins. "2. Text" fails at once because "2" is not among the first
  // numbers. The look at the section above is left to labels that start with a digit, as "(1)" is
  // no day.
  return kFirst.find(sign_at(number)) != kFirst.npos &&
         base::MajorClassOf(sign_at(number + 1)) == base::MajorClass::Punctuation &&
         !(base::IsAsciiDigit(sign_at(0)) && IsBelowDay());
}

// Sections have smaller numbers: a list may begin right below "3. Preparation". A date in a single line is a
// heading.
bool CTypeset::IsBelowDay() const {
  // Passes over empty sections to the nearest one with words. The loop stops at section 0, and for
  // the first section of the text the index is -1, which the next check catches.
  int above = index_ - 1;
  while (above > 0 && text_.sections_[above]->words.empty()) --above;
  if (above < 0) return false;
  const CTypeset day(text_, above);
  const int number = day.FindTypedLabel();
  // Reads the line count of the section above, so that one must have been broken into lines
  // before. The text has to begin at least two words behind the label's start, which keeps the
  // look at the second digit in range. "24. December" passes the digit test, and "3. Preparation"
  // does not, since its second sign is a full stop.
  if (day.section_.LineCount() < 2 || day.FindTextOfItem() < number + 2) return false;
  const std::vector<CJXQPVT_WordInfo>& words = day.section_.words;
  return base::IsAsciiDigit(words[number].character) && base::IsAsciiDigit(words[number + 1].character);
}

// "24. December" may as well begin a sentence. In new text, items begin a list or have one above them.
bool CTypeset::IsItem() const {
  // Kept text needs no further proof: if it has no label, WidthOfLabel gives 0 and nothing hangs.
  if (text_.keeps_line_heights_) return true;
  if (!text_.rich_text_) return false;  // other programs show fields so, too
  const int text = FindTextBehindLabel();
  if (text == 0 || IsRightToLeftChar(section_.words[text].character))
    return false;  // indents are on the left
  // Long lists begin far above their last items.
  for (int i = 0; i <= index_; ++i) {
    // The search includes this section, so the first item of a list finds itself.
    if (CTypeset(text_, i).BeginsList()) return true;
  }
  return false;
}

// Justified and distributed text counts as starting at the left, too.
bool CTypeset::StartsLeft() const {
  return Alignment() != TextAlignment::Centre && Alignment() != TextAlignment::Right;
}

float CTypeset::Hang() const { return IsItem() ? WidthOfLabel(Label::OrNumber) : 0; }

// For a section with line properties; a new line takes those of the one before. It begins beside a drop cap
// as far as that hangs down, then below it, and below the text of a list item.
CJXQPVT_LineProps& CTypeset::LinePropsAt(int line) {
  // The vector must hold at least one entry before a line beyond its end is asked for, as new
  // entries are copied from the last one. The returned reference becomes invalid when a later call
  // appends entries.
  std::vector<CJXQPVT_LineProps>& props = section_.line_props;
  if (std::ssize(props) > line) return props[line];
  const int text = text_.keeps_line_heights_ && StartsLeft() ? pdf::FindTextBesideDropCap(section_) : 0;
  // Measures the drop cap: width is how far the text beside it is moved in, and depth is how far
  // its baseline lies below that of the text. Both stay 0 without a drop cap, and then no line is
  // beside it.
  float width = 0, depth = 0;
  for (int i = 0; i < text; ++i) {
    width += text_.GetWordWidth(section_, i);
    depth = std::max(depth, section_.words[i].BaselineOffset() - section_.words[text].BaselineOffset());
  }
  while (std::ssize(props) <= line) {
    CJXQPVT_LineProps next = props.back();
    const float distance = (next.height.ascent - next.height.descent) * (1 + next.spacing);
    const auto is_beside = [&](size_t index) {
      return (static_cast<float>(index) - 0.5f) * distance < depth;
    };
    const size_t index = props.size();
    if (index == 1 && is_beside(index)) next.indent += width;
    if (index == 1 && StartsLeft()) next.indent += Hang();
    // The first line below the drop cap goes back to the indent of the section's first line, and
    // the lines after it copy that.
    if (index > 1 && is_beside(index - 1) && !is_beside(index)) next.indent = props[0].indent;
    props.push_back(next);
  }
  return props[line];
}

// ---- Breaking ----

void CTypeset::SetEmptyLine() {
  // An empty section still gets one line, so that it has a height. The font is -1 without a
  // provider.
  const int font = text_.provider_ ? text_.provider_->GetDefaultFontIndex() : -1;
  section_.lines = {{.ascent = text_.GetFontAscent(font, text_.font_size_),
                     .descent = text_.GetFontDescent(font, text_.font_size_)}};
  const CJXQPVT_LineProps props = section_.line_props.empty() ? CJXQPVT_LineProps{} : section_.line_props[0];
  if (text_.keeps_line_heights_ && props.height.IsKnown()) {
    section_.lines[0].ascent = props.height.ascent;
    section_.lines[0].descent = props.height.descent;
  }
  // Line widths include the indent, since OutputLines takes the indent out again when it works out
  // the free space.
  section_.lines[0].width = props.indent;
  section_.height = (props.spacing + 1) * section_.lines[0].Height();
}

// Tells whether the character would be left without a visible glyph in the font of its word. The
// word's own font index counts in plain text, that of its properties in rich text.
bool CTypeset::IsCharMissing(int index) const {
  const CJXQPVT_WordInfo& word = section_.words[index];
  if (word.character == u' ') return false;  // needs no glyph
  const bool is_rich = text_.rich_text_ && word.props;
  const int font = is_rich ? word.props->font_index : word.font_index;
  const char32_t character = section_.CodePointAt(index);
  const uint32_t code = word.props ? word.props->char_code : pdf::kNoCharCode;
  if (text_.IsCharCodeValid(font, character, code)) return false;
  // Ligatures and small capitals have codes of their own, which no character leads to.
  if (code == pdf::kNoCharCode || !text_.provider_) return true;
  // A code of its own counts as present if its glyph has a box with some area.
  const pdf::GlyphBox box = text_.provider_->GetCharBBox(font, character, code);
  return box.left >= box.right || box.bottom >= box.top;
}

// Lines with properties have indents of their own.
float CTypeset::LineRoom() const {
  // Right edges are measured from the same origin as the starts of lines, because the width of a
  // line includes its start. That is why the indent is subtracted just in the case without line
  // properties, where StartOf gives 0.
  if (column_) return column_->right;
  if (section_.line_props.empty()) return std::max(PlateWidth() - Indent(), 0.0f);
  return PlateWidth() - beside_.right - (SecProps() ? SecProps()->on_page.right_indent : 0);
}

void CTypeset::EnterLine(int line) {
  beside_ = {};
  if (text_.rooms_for_pictures_.empty() || section_.line_props.empty()) return;
  const CJXQPVT_LineProps& props = LinePropsAt(line);
  const float height = props.height.IsKnown() ? props.height.ascent - props.height.descent : text_.font_size_;
  // The middle of the line to come. With the section at 100, 28.8 of finished lines, a height of
  // 12 and a spacing of 0.2, this is 100 + 28.8 + 0.7 * 12 = 137.2.
  const float middle = section_.rect.top + section_.height + (props.spacing + 0.5f) * height;
  beside_ = pdf::RoomBeside(middle, text_.rooms_for_pictures_);
}

// What BreakLines asks and tells while it breaks. Its functions are not virtual, so a variant such
// as Counting takes effect because BreakLines works with the variant's own type.
struct CTypeset::SettingRules {
  CTypeset& typeset;
  float WidthOf(int word) const {
    const CSection& section = typeset.section_;
    // A Thai mark that continues a cluster stands over or under its base character and must not
    // use up room in the line.
    const bool is_thai_mark =
        section.words[word].continues_cluster && IsThaiCombiningChar(section.words[word].character);
    return is_thai_mark ? 0 : typeset.LeastWidth(word);
  }
  // The tolerance keeps rounding errors from pushing the last word of a full line to the next one.
  bool IsTooWide(float width, float room) const { return width - room > 0.01f; }
  // Has a side effect: for sections with line properties it enters the line and so sets beside_,
  // which LineRoom and FinishLine read. Hence the start of a line must be asked for before its
  // room.
  float StartOf(int line) const {
    if (typeset.column_) return typeset.column_->StartOf(line);
    if (typeset.section_.line_props.empty()) return 0;
    typeset.EnterLine(line);
    const CJXQPVT_LineProps& props = typeset.LinePropsAt(line);
    // At right alignment the offset becomes part of the width, and the line ends that far before
    // the edge. With a room of 200, an offset of 5 and 80 of text, the width is 85, so OutputLines
    // starts at 115 and the text ends at 195.
    return props.indent + typeset.beside_.left +
           (typeset.Alignment() == TextAlignment::Right ? props.offset : 0);
  }
  int EndOfPageLine(int begin, float start) const { return typeset.EndOfPageLine(begin, start); }
  void Finish(int line, int begin, int end, float width, bool is_last) const {
    typeset.FinishLine(line, begin, end, width, is_last);
  }
};

// Dots that lead to something at the end of a line get fewer before the line wraps.
void CTypeset::ShortenLeader() {
  // Hides as few dots as are needed to reach the smallest number of lines that the text can have.
  // Nothing is done if lines do not wrap, if there are no dots, or if the section begins with
  // them.
  const auto is_leader = [](const CJXQPVT_WordInfo& word) {
    return word.props && word.props->HasStyle(pdf::word_style::kLeader);
  };
  const int begin =
      static_cast<int>(std::ranges::find_if(section_.words, is_leader) - section_.words.begin());
  const int count = section_.WordCount();
  if (!text_.auto_return_ || begin == 0 || begin == count) return;

  // Breaks the text as usual but drops the finished lines, so that trials leave the lines of the
  // previous run and the section's height alone.
  struct Counting : SettingRules {
    void Finish(int, int, int, float, bool) const {}
  };
  const auto count_lines = [&] { return BreakLines(Counting{{*this}}); };
  // Hides the dots before the given index and shows the others, so each call sets the whole state
  // anew and trials may come in any order.
  const auto hide_until = [&](int end) {
    for (int i = begin; i < count; ++i)
      if (is_leader(section_.words[i])) Show(i, i >= end);
    CloseGaps();  // without dots, the text needs more room before what they led to
  };
  if (count_lines() == 1) return;
  // With all dots hidden the count is the least that can be reached. The search below then looks
  // for the first index from which dots may stay visible without exceeding it.
  hide_until(count);
  const int least = count_lines();
  const auto is_too_long = [&](int hidden_end) {
    hide_until(hidden_end);
    return count_lines() > least;
  };
  // A binary search, which works because hiding more dots does not make the text longer. If dots
  // start at 10 and six of them have to go, it ends at 16. The state must be set once more, as the
  // last trial need not have been the chosen one.
  hide_until(*std::ranges::partition_point(std::views::iota(begin, count), is_too_long));
}

// Sets the columns of a row one after the other, with line numbers running on from column to
// column. The height starts at 0 for each, since they stand side by side, and the section takes
// that of the tallest. column_ points to the loop's own copy and has to be cleared before others
// read it.
int CTypeset::BreakColumns(const std::vector<RowText>& texts) {
  int line = 0;
  float height = 0;
  for (RowText text : texts) {
    text.line = line;
    column_ = &text;
    section_.height = 0;
    line = BreakLines(SettingRules{*this}, line);
    height = std::max(height, section_.height);
  }
  column_ = nullptr;
  section_.height = height;
  return line;
}

void CTypeset::SplitLines() {
  section_.height = 0;
  // Undoes what an earlier run has done to the words, as both stretched blanks and hidden words
  // would falsify the widths that the breaking relies on.
  for (int i = 0; i < section_.WordCount(); ++i) {
    section_.words[i].justify_space = 0;
    Show(i, true);
  }
  section_.info.has_right_to_left =
      std::ranges::any_of(section_.words, IsRightToLeftChar, &CJXQPVT_WordInfo::character);
  if (section_.words.empty()) {
    SetEmptyLine();
    return;
  }

  CloseGaps();
  ShortenLeader();
  const std::vector<RowText> columns = FindRowColumns();
  const int line_count = columns.empty() ? BreakLines(SettingRules{*this}) : BreakColumns(columns);
  // Words that come from lines which are no more still need the heights of those.
  for (int k = line_count; k < section_.LineCount(); ++k) {
    CJXQPVT_LineInfo& line = section_.lines[k];
    line.previous_ascent = line.ascent;
    line.previous_descent = line.descent;
  }
  // Has to come before the resize, because words may have come from lines beyond the new end, and
  // their old heights are looked up there.
  AdjustBaselineOffsets(line_count);
  section_.lines.resize(line_count);
  columns.empty() ? OpenGaps() : OpenColumnGaps();
}

// Affects just words that may yield. The flag is toggled, which is correct because the check
// before has made sure that the present state is the opposite one. The change goes into a copy, as
// other words may hold the same properties.
void CTypeset::Show(int index, bool shows) {
  CJXQPVT_WordInfo& word = section_.words[index];
  if (!word.props || !word.props->HasStyle(pdf::word_style::kYields) || word.IsHidden() != shows) return;
  CJXQPVT_WordProps props = *word.props;
  props.style_flags ^= pdf::word_style::kNoOwnGlyph;
  word.props = text_.Share(props);
}

// Takes the highest ascent and the lowest descent of the words from begin to end, end included. A
// largest_size of 0 in the result means that the line has no letters with properties, which
// KeptHeight relies on.
CJXQPVT_LineHeight CTypeset::MeasureHeight(int begin, int end, bool is_last) const {
  CJXQPVT_LineHeight height;
  // A drop cap would make its line as tall as itself. The limit to end keeps at least one word to
  // measure.
  if (begin == 0 && text_.keeps_line_heights_) begin = std::min(pdf::FindTextBesideDropCap(section_), end);
  for (int i = begin; i <= end; ++i) {
    const CJXQPVT_WordInfo& word = section_.words[i];
    if (word.character == kInvisibleSpace && !is_last) continue;
    // The font of bullets is taller than that of their text.
    const bool is_label = word.props && word.props->HasStyle(pdf::word_style::kListLabel);
    // A bullet of size 12 before text of size 12 is left out, while one of size 14 counts. A label
    // at the end of the line has nothing to be compared with and counts, too.
    const CJXQPVT_WordProps* const next = is_label && i < end ? section_.words[i + 1].props.get() : nullptr;
    if (next && word.character != u' ' && word.props->font_size <= next->font_size) continue;
    const pdf::LineMetrics metrics = text_.GetWordMetrics(section_, i, /*ignore_script=*/true);
    height.ascent = std::max(height.ascent, metrics.ascent);
    height.descent = std::min(height.descent, metrics.descent);
    if (!word.props || word.character == u' ') continue;  // blanks may be of any size
    const float size = word.props->font_size;
    // The first letter sets the smallest size, since a minimum with the initial 0 would stay 0.
    height.smallest_size = height.largest_size > 0 ? std::min(height.smallest_size, size) : size;
    height.largest_size = std::max(height.largest_size, size);
  }
  return height;
}

// Returns the size that one sees of a line's letters if all of them are larger than their font size tells,
// else 0.
float CTypeset::SizeOfEnlargedLetters(int begin, int end) const {
  // Some fonts have letters larger than the font size says, so both are multiplied: size 1 with
  // letters of 12 gives 12. The letter size is asked for again just when the font changes from
  // word to word.
  float smallest = 0, letter_size = 1;
  int font = -1;
  for (int i = begin; i <= end; ++i) {
    const CJXQPVT_WordInfo& word = section_.words[i];
    if (!word.props || word.character == u' ') continue;
    if (text_.provider_ && font != word.props->font_index)
      letter_size = text_.provider_->GetLetterSize(font = word.props->font_index);
    if (letter_size <= 1) return 0;
    const float size = word.props->font_size * letter_size;
    smallest = smallest > 0 ? std::min(smallest, size) : size;
  }
  return smallest;
}

// A line grows and shrinks only when all of its text does, as when somebody chooses another size for it.
CJXQPVT_LineHeight CTypeset::KeptHeight(int line, int begin, int end, bool is_last) {
  constexpr float kSameSize = 1.01f;
  const CJXQPVT_LineHeight measured = MeasureHeight(begin, end, is_last);
  if (!text_.keeps_line_heights_ || section_.line_props.empty()) return measured;
  const bool has_letters = measured.largest_size > 0;
  CJXQPVT_LineHeight& known = LinePropsAt(line).height;
  // The first measured height of a line with letters is stored in its properties and is the
  // reference from then on. Blanks alone are measured but not stored, since they may be of any
  // size.
  if (!known.IsKnown()) return has_letters ? known = measured : measured;
  CJXQPVT_LineHeight height = known;
  if (!has_letters) return height;
  // Ensures that the line is at least as tall as enlarged letters. It is 0 for other text and then
  // has no effect on the growth.
  const float least = SizeOfEnlargedLetters(begin, end) / (known.ascent - known.descent);
  // If the line was known with sizes 10 to 12, then text that is all 24 doubles it (24 / 12), and
  // text that is all 5 halves it (5 / 10). A mixture of 8 and 20 overlaps the known range and
  // leaves the height as it is. The growth is applied to a copy, so repeated runs do not add up.
  float growth =
      measured.smallest_size > known.largest_size * kSameSize   ? measured.smallest_size / known.largest_size
      : measured.largest_size * kSameSize < known.smallest_size ? measured.largest_size / known.smallest_size
                                                                : 1;
  growth = std::max(growth, least);
  height.ascent *= growth;
  height.descent *= growth;
  return height;
}

void CTypeset::FinishLine(int index, int begin, int end, float width, bool is_last) {
  if (index >= section_.LineCount()) section_.lines.emplace_back();
  CJXQPVT_LineInfo& line = section_.lines[index];
  // A line of the previous run is reused, and its heights are saved before new ones replace them.
  // AdjustBaselineOffsets needs both to tell the growth.
  line.previous_ascent = line.ascent;
  line.previous_descent = line.descent;
  line.word_count = end - begin + 1;
  line.begin_word = begin;
  line.end_word = end;
  line.width = width;
  line.beside = beside_;
  line.column.reset();
  // True for the first line of each column but the first, which OutputLines then moves back up to
  // the top of the section.
  line.is_beside = column_ && index == column_->line && index > 0;
  if (column_) {
    const float start = column_->StartOf(index);
    // The width includes the start, so the text itself is width - start. With a right edge of 200,
    // a start of 120 and a width of 170, a column that keeps its end begins at 200 - 50 = 150.
    line.column = column_->keeps_end ? column_->right - (width - start) : start;
  }
  if (column_ && index > 0) line.pushed = 0;
  // Hyphens inside the line are hidden if they may yield, and the last word is left out because a
  // hyphen there is needed.
  for (int i = begin; i < end; ++i)
    if (section_.IsLineEndHyphen(i)) Show(i, false);
  // If the line ends elsewhere than on the page, the blanks that filled it no longer fit its
  // words. They are fitted anew, and the width changes with them.
  if (WasJustified() && EndOfPageLine(begin, LinePropsAt(index).indent + beside_.left) != end + 1)
    line.width = FitBlanks(index, is_last);

  // A section with a lone blank keeps the height that its line has, as long as there is one.
  if (!section_.HasLoneBlank() || line.Height() <= 0) {
    const CJXQPVT_LineHeight height = KeptHeight(index, begin, end, is_last);
    line.ascent = height.ascent;
    line.descent = height.descent;
  }

  float spacing = Spacing();
  if (!section_.line_props.empty()) {
    CJXQPVT_LineProps& props = LinePropsAt(index);
    const bool is_first = index_ == 0 && index == 0;
    const std::optional<float> inner = index > 0 && SecProps() ? SecProps()->inner_spacing : std::nullopt;
    // A line beside the first one must share its spacing, or their baselines would differ.
    // Otherwise inner spacing wins over the section's spacing, and with neither the line keeps its
    // own. The section's spacing is not applied above the very first line of the text.
    if (line.is_beside) {
      props.spacing = section_.line_props[0].spacing;
    } else if (inner) {
      props.spacing = *inner;
    } else if (!IsZero(spacing)) {
      props.spacing = is_first ? 0 : spacing;
    }
    spacing = props.spacing;
  }
  section_.height += (spacing + 1) * line.Height();
}

// ---- Raised and lowered words ----

// A word that stands off its line's middle keeps its relative height when the line grows or the word comes to
// another line.
void CTypeset::AdjustBaselineOffsets(int line_count) {
  // Decides line by line whether offsets need work, by means of the laid_out entries that still
  // describe the previous run. A growth from 12 to 12.05 is below one percent and is ignored
  // unless words have come from other lines.
  if (!text_.rich_text_) return;
  for (int k = 0; k < line_count; ++k) {
    const CJXQPVT_LineInfo& line = section_.lines[k];
    const float previous = line.previous_ascent - line.previous_descent;
    const float growth = previous >= kTiny ? line.Height() / previous : 1;
    bool has_newcomers = false, has_set_words = false;
    for (int i = std::max(line.begin_word, 0); i <= line.end_word && !has_newcomers; ++i) {
      const int from = section_.words[i].laid_out.line;
      has_newcomers = from != k && from >= 0;
      has_set_words = has_set_words || from >= 0;
    }
    if (!has_set_words) continue;  // the whole line is new, and was measured as it is
    if (has_newcomers || std::abs(growth - 1) >= 0.01f) AdjustLineOffsets(k, growth);
  }
}

void CTypeset::AdjustLineOffsets(int line_index, float growth) {
  const CJXQPVT_LineInfo& line = section_.lines[line_index];
  const auto set_offset = [&](CJXQPVT_WordInfo& word, float offset) {
    if (word.BaselineOffset() == offset) return;
    CJXQPVT_WordProps props = *word.props;
    props.baseline_offset = offset;
    word.props = text_.Share(props);
  };

  // Raised and lowered words keep their distance to the baseline.
  constexpr float kOffTheBaseline = 0.08f;  // in font sizes
  // Returns how far the word stood from the baseline of its old line, or 0 if it stood on it or
  // its old line is not known in this section.
  const auto distance_before = [&](const CJXQPVT_WordInfo& word) {
    const int from = word.laid_out.line;
    const bool was_here = word.laid_out.section == index_ && from >= 0 && from < section_.LineCount();
    if (!was_here || IsZero(word.BaselineOffset())) return 0.0f;
    const CJXQPVT_LineInfo& old_line = section_.lines[from];
    return word.BaselineOffset() - (old_line.previous_ascent + old_line.previous_descent) / 2;
  };
  // Offsets are measured from the middle of a line, positive downwards. With an ascent of 9 and a
  // descent of -3 the baseline lies 3 below the middle.
  const float baseline = (line.ascent + line.descent) / 2;

  std::vector<int> newcomers;
  const CJXQPVT_WordInfo* before = nullptr;
  for (int i = std::max(line.begin_word, 0); i <= line.end_word; ++i) {
    CJXQPVT_WordInfo& word = section_.words[i];
    if (!word.props || word.laid_out.line == CJXQPVT_WordInfo::kPutBack) continue;
    const bool is_script = word.props->script_kind != pdf::ScriptKind::Normal;
    const bool is_newcomer = word.laid_out.line != line_index;
    const float distance = is_script || is_newcomer ? distance_before(word) : 0;
    // At size 12 a word counts as raised or lowered from a distance of more than 0.96. It gets the
    // same distance from the new baseline, whatever the height of the line.
    if (std::abs(distance) > kOffTheBaseline * word.props->font_size) {
      set_offset(word, baseline + distance);
    } else if (is_newcomer && !is_script) {
      newcomers.push_back(i);
    } else if (!is_script) {
      const bool joined =
          word.laid_out.line != -1 && before && before->laid_out.section != word.laid_out.section;
      // Passes the section on along the line. Otherwise the next word would match the old entry of
      // this one, would not be seen as joined, and would keep an offset meant for another line.
      if (joined) word.laid_out.section = before->laid_out.section;
      set_offset(word, joined ? before->BaselineOffset() : word.BaselineOffset() * growth);
    }
    before = &word;
  }

  // The number before a text may stand higher.
  const int text = line_index == 0 && !newcomers.empty() ? FindTextBehindLabel() : 0;
  // Newcomers wait until the words that were here have their final offsets, because they copy one
  // from a neighbour of similar size. They cannot pick each other, as their laid_out still names
  // another line.
  for (const int newcomer : newcomers) {
    const auto is_alike = [&](int i) {
      const CJXQPVT_WordInfo& word = section_.words[i];
      return word.props && word.laid_out.line == line_index &&
             word.props->script_kind == pdf::ScriptKind::Normal &&
             std::abs(word.props->font_size - section_.words[newcomer].props->font_size) <= 1;
    };
    // The numbers of a fraction stand above and below the text.
    const auto is_on_baseline = [&](int i) {
      constexpr float kFarOff = 0.2f;  // in font sizes
      const CJXQPVT_WordInfo& word = section_.words[i];
      return is_alike(i) && std::abs(word.BaselineOffset() - baseline) < kFarOff * word.props->font_size;
    };
    // Prefers a neighbour near the baseline and otherwise takes any similar word. An index beyond
    // the line's end means that there is none.
    const auto find_from = [&](int i) {
      int found = i;
      while (found <= line.end_word && !is_on_baseline(found)) ++found;
      if (found <= line.end_word) return found;
      while (i <= line.end_word && !is_alike(i)) ++i;
      return i;
    };
    int neighbour = find_from(std::max(line.begin_word, text));
    // If nothing behind the label fits, the label is searched as well. Failing that, the offset
    // becomes 0, which BaselineOf takes as standing on the baseline.
    if (neighbour > line.end_word) neighbour = find_from(std::max(line.begin_word, 0));
    set_offset(section_.words[newcomer],
               neighbour <= line.end_word ? section_.words[neighbour].BaselineOffset() : 0);
  }
}

// ---- Placing ----

pdf::InnerRect CTypeset::SetLines(bool justify) {
  // The justifying pass reuses the lines of an earlier call without justification, so that one
  // must come first.
  if (!justify) SplitLines();
  section_.UpdateReadingOrder();
  return OutputLines(justify);
}

pdf::InnerRect CTypeset::OutputLines(bool justify) {
  const float room = std::max(PlateWidth() - Indent(), 0.0f);
  float widest = 0;
  for (const CJXQPVT_LineInfo& line : section_.lines) widest = std::max(widest, line.width);
  const TextAlignment alignment = Alignment();
  // The left edge of the section's rectangle. Lines and words are stored relative to it, so it is
  // subtracted from each position.
  const float left = alignment == TextAlignment::Centre  ? (room - widest) / 2
                     : alignment == TextAlignment::Right ? room - widest
                                                         : 0;
  section_.bottom_gap = 0;
  float top = 0, pushed = 0;
  for (int k = 0; k < section_.LineCount(); ++k) {
    CJXQPVT_LineInfo& line = section_.lines[k];
    CJXQPVT_LineProps props = k < std::ssize(section_.line_props)
                                  ? section_.line_props[k]
                                  : CJXQPVT_LineProps{.indent = Indent(), .spacing = Spacing()};
    props.indent += line.beside.left;
    // The start at which the text would end at the right edge. With a room of 200, an indent of 20
    // and a width of 80, this is 140, and the 60 of text end at 200.
    const float free = room - line.beside.right - line.width + props.indent;
    const bool ends_at_right =
        justify && IsJustified(alignment) && k == section_.LastLine() && section_.layout.BeginsAtRight();
    const float start = line.column                          ? *line.column
                        : alignment == TextAlignment::Centre ? free / 2 - props.offset
                        : alignment == TextAlignment::Right  ? free
                        : ends_at_right                      ? free + JustifiedWidth() - room
                                                             : props.indent - props.offset;
    // Has to precede OutputLine, which moves its pen by the widths of the words. Lines in columns
    // keep their blanks.
    if (justify && IsJustified(alignment) && !line.column) JustifyLine(alignment, k);
    if (line.is_beside) top = section_.lines[0].pushed;
    line.x = start - left;
    // The baseline, with the spacing above the line. From a top of 0, a height of 12 with an
    // ascent of 9 and a spacing of 0.2 gives 2.4 + 9 = 11.4, and the next line starts at 14.4.
    line.y = top + line.Height() * props.spacing + line.pushed + line.ascent;
    pushed += line.pushed;
    top = line.y - line.descent;
    const float lowest = OutputLine(k, start, left);
    if (k == section_.LineCount() - 1 && !text_.keeps_line_heights_)
      section_.bottom_gap = std::max(lowest - top, 0.0f);
  }
  return {left, 0, left + widest, section_.height + pushed};
}

// Returns how far down its words reach.
float CTypeset::OutputLine(int line_index, float start, float section_left) {
  constexpr float kRounded = 0.01f;
  CJXQPVT_LineInfo& line = section_.lines[line_index];
  line.has_outgrown = false;
  float pen = start, lowest = line.y - line.descent;
  const int text_end = section_.TextEndOf(line);
  section_.GetDisplayOrder(line, order_);
  // What hangs over the end of a line that runs to the left stands before its first word.
  if (BlanksHangOver(line_index + 1 == section_.LineCount())) {
    for (const int i : order_) {
      if (i <= text_end) break;
      pen -= text_.GetWordWidth(section_, i);
    }
  }
  for (size_t position = 0; position < order_.size(); ++position) {
    const int i = order_[position];
    CJXQPVT_WordInfo& word = section_.words[i];
    word.x = pen - section_left;
    word.y = word.props ? BaselineOf(line, i) : line.y;
    word.display_index = line.begin_word + static_cast<int>(position);
    // Records the present place for the next run. From here on, nothing is left of where the word
    // stood before.
    word.laid_out = {index_, line_index, i};
    // Such a word gets a position but takes no width and has no influence on how far the line
    // reaches.
    if (word.HasNoOwnGlyph()) continue;
    if (word.props) {
      const pdf::LineMetrics metrics = text_.GetWordMetrics(section_, i, /*ignore_script=*/false);
      lowest = std::max(lowest, word.y - metrics.descent);
      const float raised = line.y - word.y;
      // Adds how far the word is raised to its own metrics and compares the result with the
      // line's. One word that sticks out above or below is enough.
      line.has_outgrown = line.has_outgrown || raised + metrics.ascent > line.ascent + kRounded ||
                          raised + metrics.descent < line.descent - kRounded;
    }
    pen += text_.GetWordWidth(section_, i);
  }
  return lowest;
}

// An offset is counted from the middle of the line, and 0 stands for none. Without one, scripts of
// the usual scale are moved by their own small metrics: with a descent of -2 and a size of 10, a
// subscript lies 2 + 1.5 = 3.5 lower.
float CTypeset::BaselineOf(const CJXQPVT_LineInfo& line, int index) const {
  const CJXQPVT_WordProps& props = *section_.words[index].props;
  if (!IsZero(props.baseline_offset)) {
    return line.y - line.ascent + line.Height() / 2 + props.baseline_offset;
  }
  const bool has_usual_scale = IsZero(props.script_scale - pdf::kSmallScript);
  if (props.script_kind == pdf::ScriptKind::Normal || !has_usual_scale) return line.y;
  const pdf::LineMetrics metrics = text_.GetWordMetrics(section_, index, /*ignore_script=*/false);
  return props.script_kind == pdf::ScriptKind::Superscript
             ? line.y - metrics.ascent
             : line.y - metrics.descent + props.font_size * kSubscriptDrop;
}

// ---- The whole text ----

void CJXQPDF_VariableText::RearrangeSections(int first, int last) {
  // Sections in the range are broken anew if the settings have changed since, and those behind the
  // first are at least moved, as the ones above may have changed their height. Sections before the
  // range stay where they are.
  pdf::InnerRect content;
  float top = 0;
  for (int i = 0; i < GetSectionCount(); ++i) {
    CSection& section = *sections_[i];
    const float height = section.rect.Height();
    // The room beside pictures depends on where a section stands, so a section that moves has to
    // be broken again even if its text is the same.
    const bool may_meet_pictures = !rooms_for_pictures_.empty() && section.rect.top != top;
    const bool is_set = i < first || i > last || section.typeset_at == settings_;
    if (is_set && !may_meet_pictures) {
      if (i >= first) {
        section.rect.top = top;
        section.rect.bottom = top + height;
      }
    } else {
      // Set before the typesetting, because EnterLine reads the top to find the pictures beside
      // each line.
      section.rect.top = top;
      CTypeset typeset(*this, i);
      const pdf::InnerRect extent = char_array_ > 0 ? typeset.LayoutCharArray() : typeset.SetLines(false);
      section.rect = {extent.left, top + extent.top, extent.right, top + extent.bottom};
      section.typeset_at = settings_;
    }
    // Starts the union with a real rectangle, so that the empty initial one does not take part.
    if (i == 0) content = section.rect;
    content.Union(section.rect);
    top += section.rect.Height();
  }
  content.bottom += sections_.back()->bottom_gap;
  SetContentRect(content);
}

CJXQ_FloatRect CJXQPDF_VariableText::Rearrange(const CJXQPVT_WordRange& range) {
  if (!IsValid()) return {};
  for (const auto& section : sections_) {
    // Both steps come before any breaking. A typeset_at of 0 marks a section that has not been set
    // yet, and its line starts are looked for just this once.
    if (section->typeset_at != settings_) MeasureJoinedLetters(*section);
    if (section->typeset_at == 0) FindLineStarts(*section);
  }
  // A new font size concerns all sections, so the range is ignored and everything is set from
  // first to last.
  if (auto_font_size_) {
    FitFontSize();
    RearrangeSections(0, GetSectionCount() - 1);
    return GetContentRect();
  }
  RearrangeSections(range.begin.section, range.end.section);
  // The range may reach beyond the sections, hence the limits. Justification is a second pass
  // because it needs the finished breaks of the first.
  for (int i = std::max(range.begin.section, 0); i <= std::min(range.end.section, GetSectionCount() - 1);
       ++i) {
    const std::optional<CJXQPVT_SecProps> props = rich_text_ ? sections_[i]->info.sec_props : std::nullopt;
    if (!props || !IsJustified(props->alignment)) continue;
    // Where the page has given a width for blanks, the first pass already suffices for justified
    // spaces. Distributed text takes the second pass in any case.
    const bool is_done = props->on_page.blank_width > 0 && props->alignment == TextAlignment::JustifySpaces;
    if (!is_done) CTypeset(*this, i).SetLines(/*justify=*/true);
  }
  // The largest float stands for a depth without limit. The lines are spaced last, when their
  // breaks and heights are settled.
  const bool has_foot = depth_ < std::numeric_limits<float>::max();
  if (rich_text_ && (keeps_line_heights_ || has_foot) && provider_) SpaceLines();
  return GetContentRect();
}

CJXQ_FloatRect CJXQPDF_VariableText::RearrangeAll() {
  return Rearrange({GetBeginWordPlace(), GetEndWordPlace()});
}

CJXQ_FloatRect CJXQPDF_VariableText::RearrangePart(const CJXQPVT_WordRange& range) {
  return Rearrange(range);
}

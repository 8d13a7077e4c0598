// The labels with which the items of lists and the titles of sections begin.

#include "layout/paragraph/lines/line_labels.h"

#include "base/ascii.h"
#include "base/utf8.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/list_recognizers.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// Finds the labels at the head of a line, such as bullets, numbers and raised note numbers, and
// compares the labels of two lines. The Detect methods append to `labels`, so one head may get
// several: "1.2.3 A section" has one from DetectNumberedLabel and one from
// DetectSectionNumberLabel. Some feed the line to a recogniser through content_->Feed and then
// filter its answer. DetectPartLabel steps in only where there are no labels yet, so it belongs
// after the others. IsNextLabel, NumbersOfLabel and their neighbours read the finished labels to
// tell whether lines follow on from each other.
std::optional<SmallHead> FindSmallHead(const LineWording& line) {
  constexpr float kSmall = 0.75f;
  if (line.text_runs.empty() || line.text_runs.front().kind != WalkItemKind::kCharRun) return std::nullopt;
  const ReadingFrame& frame = line.content().frame();
  const CJXQDFLR_Rect head = BoxOf(*line.text_runs.front().element);
  const CJXQDFLR_FloatRange inner = frame.Across(head), outer = frame.Across(line.bbox);
  // The head has to lie within the line's height and take up at most three quarters of it: 6 in a
  // line of 10 is small, 8 is not.
  if (!outer.Contains(inner) || inner.Length() > kSmall * outer.Length()) return std::nullopt;
  return SmallHead{frame.Inset(head, line.bbox, kHead), frame.Inset(head, line.bbox, kFoot)};
}

namespace {

// Each word is one character long. IsFollowedByDateWord counts on that when it looks at end + 1.
constexpr std::u16string_view kDateWords[] = {u"年", u"月", u"日"};

// Reads the numbers of "1.2.3 Title". What follows the last number must be apart from it.
class SectionNumberReader final : public CJXQDFLR_TextRecognizer {
 public:
  // The numbers finished so far; the one still being read is in value_.
  std::vector<int> numbers;

  // An element behind a later number ends the label and keeps the numbers already taken. Any
  // earlier there is no section number yet, so they are dropped.
  int FeedElement(const IJXQDFLR_Element&) override {
    return state_ == State::kLaterNumber ? Reject() : Fail();
  }
  // A line that ends while its number is being read has no title, so nothing is kept: "1.2" alone
  // is no label.
  int Finish() override { return Fail(); }

 private:
  // kLaterNumber covers both the number behind a dot and the space after it; a value_ of 0 tells
  // the second from the first.
  enum class State : uint8_t { kStart, kFirstNumber, kDot, kLaterNumber };

  int Fail() {
    numbers.clear();
    return Reject();
  }
  // Resets value_ in the same step, because the next number starts from 0 and Read takes 0 to mean
  // that no number is pending.
  int TakeNumber(State next) {
    numbers.push_back(std::exchange(value_, 0));
    return Enter(state_, next);
  }

  // In "1.2.3 A" the 1 and 2 are taken at their dots and the 3 at the space; the A then finds
  // value_ at 0 and rejects, with {1, 2, 3} kept. "0.5" fails at its dot, as the first number must
  // be above 0.
  int Read(char32_t c) override {
    if (base::IsAsciiDigit(c)) {
      value_ = AppendDigit(value_, static_cast<int>(c - '0'));
      if (state_ == State::kStart) return Enter(state_, State::kFirstNumber);
      return Enter(state_, state_ == State::kDot ? State::kLaterNumber : state_);
    }
    switch (state_) {
      case State::kStart:
        return c == ' ' ? kMore : Fail();
      case State::kFirstNumber:
        return c == '.' && value_ > 0 ? TakeNumber(State::kDot) : Fail();
      case State::kDot:
        return Fail();
      case State::kLaterNumber:
        break;
    }
    if (IsOneOf(c, U"=⁼₌")) {  // an equation
      numbers.clear();
      return kMore;
    }
    // Reject() keeps what was taken before. In "1.2Title" the 2 runs into a letter and is not
    // taken, which leaves {1}, too few for a section number.
    if (value_ == 0 || (c != '.' && c != ' ')) return Reject();
    return TakeNumber(c == '.' ? State::kDot : state_);
  }

  State state_ = State::kStart;
  int value_ = 0;
};

// "aB" and "it" are words, "b" and "iv" are labels.
bool IsWordForLabel(std::u16string_view letters) {
  if (!AllCharsMatch(letters, base::IsAsciiLetter)) return false;
  const bool has_capitals = std::ranges::any_of(letters, base::IsAsciiUpper);
  const bool has_small = std::ranges::any_of(letters, base::IsAsciiLower);
  // A single letter may be a label, and so may a Roman numeral in one case. "Iv" is a word because
  // it mixes them.
  return (has_capitals && has_small) || (letters.size() > 1 && !IsRomanNumeral(letters));
}

// "Mix it up" begins with letters that all stand for Roman digits.
bool StartsWithWordOfRomanLetters(std::u16string_view run_text) {
  const size_t length = run_text.find(u' ');
  // Without a space find gives npos, which is above 4 and is refused as well.
  if (length < 2 || length > 4) return false;
  const std::u16string_view word = run_text.substr(0, length);
  return std::ranges::all_of(word, [](char16_t c) { return IsOneOf(base::ToAsciiLower(c), U"cdilmvx"); }) &&
         std::ranges::any_of(word, base::IsAsciiUpper) && std::ranges::any_of(word, base::IsAsciiLower);
}

// "U.S. ships", "J. R. Smith". "I.A." and "V.B." may be numbers of sections.
bool StartsWithInitials(std::u16string_view run_text) {
  const auto is_initial = [&](size_t i) {
    return base::IsAsciiUpper(CharAt(run_text, i)) && CharAt(run_text, i + 1) == '.';
  };
  // The second initial stands at 2 in "U.S." and at 3 in "J. R.", behind the space.
  const size_t second = CharAt(run_text, 2) == ' ' ? 3 : 2;
  return is_initial(0) && is_initial(second) && !IsOneOf(run_text[0], U"IVX");
}

// "+ faster" and "✓ free" may be items, but "+ 3x" goes on with a formula, and "✓ ✓ 12" is a row of a table.
bool IsSignWithoutWord(std::u16string_view run_text) {
  constexpr size_t kShortestItemOfPlus = 3;
  // The space at index 1 also ensures that substr(2) below does not start beyond the end of the
  // text.
  if (!IsOneOf(CharAt(run_text, 0), U"+✓✔✗✘") || CharAt(run_text, 1) != ' ') return false;
  const size_t length = run_text[0] == '+' ? kShortestItemOfPlus : 1;
  const std::u16string_view word = run_text.substr(2, length);
  // A plus needs three letters behind it: "+ faster" has "fas", but "+ 3x" has only two characters
  // left. The other signs need one letter.
  return word.size() < length || !std::ranges::all_of(word, [](char16_t c) {
           return base::MajorClassOf(c) == base::MajorClass::Letter;
         });
}

// "2019年，" behind the label: it is a date after all. "3 月薪" is none.
bool IsFollowedByDateWord(std::u16string_view text, std::u16string_view label) {
  const size_t begin = text.find(label);
  if (begin == text.npos) return false;
  const size_t end = begin + label.size();
  return std::ranges::any_of(kDateWords, [&](std::u16string_view word) {
    // For the label "2019" in "2019年，" end is 4, where 年 stands, and the comma behind it confirms
    // the date. An ideograph there, as in 月薪, makes a longer word; with that, with 、 or with
    // nothing behind the date word, the label stands.
    return text.find(word) == end && end + 1 < text.size() && !base::InRange(text[end + 1], 0x4E00, 0x9FFF) &&
           text[end + 1] != u'、';
  });
}

}  // namespace

void LineHead::DetectBulletLabel() {
  constexpr size_t kShortestLine = 4;
  constexpr std::u16string_view kDirectives[] = {u"#define", u"#include", u"#undef", u"#if",     u"#elif",
                                                 u"#else",   u"#endif",   u"#ifdef", u"#ifndef", u"#pragma"};
  // Gives up only if both texts are short. An empty `text` therefore means a run_text of at least
  // 4 characters, which makes front() below valid.
  if (text.size() < kShortestLine && run_text.size() < kShortestLine) return;
  const std::u16string_view examined = text.empty() ? run_text : text;
  if (IsOneOf(examined.front(), U"(（") || IsSignWithoutWord(run_text)) return;
  // Without this the # of "#define" is read as a bullet. The tests expect that in the Lite
  // edition, with code 0x4064: kBullet plus the 'd' behind the sign.
  if (content_->block().edition() == Edition::Full && StartsWithAny(text, kDirectives)) return;

  CJXQDFLR_TxtRcgr_ListBullet recognizer(content_->fonts());
  const int answer = content_->Feed(
      recognizer, [&](const LineChar* next) { recognizer.font = next ? next->text->GetFont() : nullptr; });
  if (answer != recognizer.kRejected) labels.push_back({.code = answer, .form = number_form::kApart});
}

namespace {

// Whether a Chinese label fits the lines above: it may follow one of its like that stands further in, but
// does not stick out from a line with another label.
bool FitsLinesAbove(const LineMeasures& line, const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr int kLinesAbove = 3;
  constexpr float kLargeLine = 18, kClearGap = 6, kVeryClearGap = 3, kFurtherOut = 0.51f;
  const int count = block.StateGetItemCount();
  // Looks at three lines at most, the nearest first. The last item of the block is taken for the
  // line just above, so this has to run before the line itself is added.
  for (int i = count - 1; i >= 0 && i >= count - kLinesAbove; --i) {
    const CJXQDFLR_StatisticLine& above = *block.StateGetItem(i);
    const float gap = block.frame.GapAcross(above.content_box, line.content_box);
    if (i == count - 1 && ((gap - line.line_height > kClearGap && above.line_height > kLargeLine) ||
                           gap > kVeryClearGap * line.line_height)) {
      return true;
    }
    // Lines without labels are skipped; the first one that has any decides.
    if (!above.HasLabels()) continue;
    // One Chinese label above is enough. Otherwise the line may stick out by 0.51 of its height at
    // most, about 6 for a height of 12.
    return std::ranges::any_of(above.labels,
                               [](const LineLabel& label) { return IsChineseForm(label.form); }) ||
           !(block.frame.Inset(above.bbox, line.bbox, kLineStart) > kFurtherOut * line.line_height);
  }
  return true;
}

}  // namespace

void LineHead::DetectNumberedLabel() {
  constexpr int kSmallestYear = 1001, kGreatestYear = 9998;
  const Edition edition = content_->block().edition();
  const char16_t first = FirstChar();
  // Three characters are enough behind a digit or a letter from a to e at the head. Other texts
  // need five, unless the line is mostly not text.
  const size_t shortest = IsDigitOfAnyWidth(first) || base::InRange(first, 'a', 'e') ? 3 : 5;
  if ((text.size() < shortest && !is_mostly_non_text) || StartsWithInitials(run_text)) return;

  // Collects the characters handed to the recogniser, since its answer gives the sort and form of
  // the label but not its text.
  CJXQ_WideString fed;
  CJXQDFLR_TxtRcgr_ListLbl recognizer;
  const int answer = content_->Feed(recognizer, [&](const LineChar* next) {
    if (next) base::AppendUtf16CodePoint(fed, next->code_point);
  });
  if (answer == recognizer.kRejected) return;
  // The answer packs two bytes: 0x105 splits into code 0x100, a number, and form 0x05, one before
  // a bracket.
  const int code = answer & 0xFF00, form = answer & 0xFF;
  // The checks for words, years and dates do not apply to circled numbers.
  if (form != number_form::kCircled) {
    if (IsChineseForm(form) && !FitsLinesAbove(*this, content_->block())) return;
    if (form != number_form::kDot && ContainsAny(fed, kDateWords)) return;
    std::u16string_view letters = fed;
    // IsWordForLabel accepts letters only, so the dot has to go before "it." can be told for a
    // word.
    if (form == number_form::kDot && !letters.empty()) letters.remove_suffix(1);
    // Full judges the letters that were read. Other editions look at the whole first word, and
    // only for labels set apart without a mark, which refuses "Mix it up".
    const bool is_word = edition == Edition::Full
                             ? IsWordForLabel(letters)
                             : form == number_form::kApart && StartsWithWordOfRomanLetters(run_text);
    const bool is_year = base::InRange(recognizer.result_value, kSmallestYear, kGreatestYear);
    // "2015 was a good year" has the value 2015 and no dot, so it is refused. In "1815. That was
    // the year" the dot saves the label.
    if (is_word || (is_year && !ContainsAny(fed, U"."))) return;
    if (IsFollowedByDateWord(text, fed)) return;
  }
  // The value is not always a usable number: the tests expect 0 for "12. twelfth item" and -1 for
  // "B. Ropes". NumbersOfLabel passes over such values.
  labels.push_back({.code = code, .form = form, .numbers = {recognizer.result_value}});
}

void LineHead::DetectSectionNumberLabel() {
  constexpr size_t kShortestLine = 5;
  if (text.size() < kShortestLine) return;
  SectionNumberReader reader;
  content_->Feed(reader);
  // A single number is left to DetectNumberedLabel.
  if (reader.numbers.size() >= 2)
    labels.push_back({.code = label_code::kSectionNumber,
                      .form = number_form::kDot,
                      .numbers = std::move(reader.numbers)});
}

void LineHead::DetectDotBulletLabel() {
  constexpr size_t kShortestLine = 5;
  constexpr float kWidestDot = 1.39f, kNarrowestGap = 0.65f;  // of the font size
  const bool is_rightwards =
      element->GetOrientation().WithDefaults().GetWritingDirection() == WritingDirection::kLeftToRight;
  if (text.size() < kShortestLine || !is_rightwards || !(is_link || link_covers_line) ||
      char_ranges.Count() < 2)
    return;
  // A font_size that is not a number would make both comparisons below false and let any first
  // range through.
  const float size = std::isnan(font_size) ? line_height : font_size;
  // In type of size 10 the first range may be 13.9 wide at most and needs a gap of at least 6.5
  // behind it.
  if (char_ranges.Front().Length() > kWidestDot * size ||
      char_ranges.GapAt(0).Length() < kNarrowestGap * size)
    return;
  if (IsDotLeaderChar(FirstChar()))
    labels.push_back({.code = label_code::kDotOfLink, .form = number_form::kDot});
}

namespace {

// The number of "Part IV. Title".
std::optional<int> ReadPartNumber(std::u16string_view run_text) {
  constexpr std::u16string_view kPart = u"Part ";
  constexpr size_t kShortestRest = 5, kLongestNumber = 3;
  if (!run_text.starts_with(kPart)) return std::nullopt;
  const std::u16string_view rest = run_text.substr(kPart.size());
  const size_t length = rest.find(u' ');
  // In "Part IV. The end" the space at 3 leaves "IV.", which gives 4 once the dot is gone. The
  // limit includes the dot, so "VIII" is too long; npos exceeds it too. Refusing 0 keeps
  // number.back() valid.
  if (rest.size() < kShortestRest || length == 0 || length > kLongestNumber) return std::nullopt;
  std::u16string_view number = rest.substr(0, length);
  if (IsDotLeaderChar(number.back())) number.remove_suffix(1);
  return ParseRomanNumeral(number);
}

}  // namespace

void LineHead::DetectPartLabel() {
  constexpr size_t kShortestLine = 6;
  if (run_text.size() < kShortestLine || HasLabels()) return;
  if (const std::optional<int> number = ReadPartNumber(run_text)) {
    labels.push_back({.code = label_code::kNumber, .form = number_form::kApart, .numbers = {*number}});
    return;
  }
  // Only a lone digit can be the number of a note, so "12 boats" is out. So is a line that ends
  // with punctuation, unless that is a number separator.
  const bool is_note = IsUnicodeDigit(run_text[0]) && !IsUnicodeDigit(run_text[1]) &&
                       (!IsPunctuation(run_text.back()) || IsNumberSeparatorChar(run_text.back())) &&
                       IsWesternText(run_text, content_->block().edition());
  const std::optional<SmallHead> head = is_note ? FindSmallHead(*this) : std::nullopt;
  // The digit is raised if it comes within 1 of the line's top and keeps at least 1 clear of its
  // foot. The label is given neither a form nor a number.
  if (head && head->room_above <= 1 && head->room_below >= 1) labels.push_back({.code = label_code::kNumber});
}

ListLabelCode OrdinalLabelOf(const LineHead& line) {
  // 0 unpacks to the empty label, so callers can test the result itself.
  return UnpackLabel(StatisticLineFirstPositive(line).value_or(0));
}

// The span points into line.labels and is valid only until they change. The longest list wins, so
// (1)(2)(3) goes before (3); among equals the first does.
std::span<const int> NumbersOfLabel(const LineHead& line) {
  std::span<const int> numbers;
  if (OrdinalLabelOf(line).kind != NumberingKind::kDigit) return numbers;
  for (const LineLabel& label : line.labels) {
    // An empty list never passes the size test, which makes back() valid.
    if (label.numbers.size() > numbers.size() && label.numbers.back() > 0) numbers = label.numbers;
  }
  return numbers;
}

int QuantityOf(const LineHead& line) {
  constexpr size_t kMostDigits = 6;
  const CJXQ_WideString& text = line.run_text;
  const size_t blank = text.find(u' ');
  // A missing space gives npos, which exceeds kMostDigits, so the iterators are formed only for a
  // space that exists.
  if (blank == 0 || blank > kMostDigits || blank + 1 >= text.size() ||
      !std::all_of(text.begin(), text.begin() + blank, IsDigitOfAnyWidth)) {
    return 0;
  }
  const auto end = std::find_if(text.begin() + blank + 1, text.end(),
                                [](char16_t c) { return GetCharClass(c) != base::CharClass::LowerLetter; });
  // "300 people" gives 300. In "2 vol. 1" the small letters stop at a dot, and in "12 Title" there
  // are none, so both give 0.
  const bool is_word = end != text.begin() + blank + 1 && (end == text.end() || *end != u'.');
  return is_word ? CJXQ_WideString(text.substr(0, blank)).GetInteger() : 0;
}

bool StartsBehindLabel(const LineHead& item, const LineHead& line) {
  const CJXQDFLR_RangeList& parts = item.part_ranges;
  if (!item.HasLabels() || parts.Count() < 2) return false;
  const bool runs_backwards = item.line_end < item.line_start;
  // In a line that runs backwards the label is the last part, and the text behind it starts at the
  // upper end of the part before.
  const float text = runs_backwards ? parts.At(parts.Count() - 2).hi : parts.At(1).lo;
  return std::fabs(text - line.line_start) < 0.3f * line.font_size;
}

// Of the answers to a question, every second or third one may stand in this column. I, V and X may be
// numbers.
bool AreNames(const LineHead& line, const LineHead& next) {
  constexpr int kMostColumns = 3;
  const auto initial_of = [](const LineHead& line) {
    const char16_t first = CharAt(line.run_text, 0);  // `text` has small letters only
    const bool is_initial = base::IsAsciiUpper(first) && CharAt(line.run_text, 1) == '.';
    return is_initial && !IsOneOf(first, U"IVX") ? static_cast<int>(first) : 0;
  };
  const int a = initial_of(line), b = initial_of(next);
  // From J to A the step is -9, so these are names. From A to C it is 2, which fits answers set in
  // columns, so those are not.
  return a > 0 && b > 0 && !base::InRange(b - a, 1, kMostColumns);
}

bool IsNextLabel(const LineHead& item, const LineHead& line) {
  if (!item.HasLabels() || !line.HasLabels() || item.text.empty() || line.text.empty()) return false;
  // The codes of bullets lie above kBullet because the character behind the bullet is added. Half
  // a surrogate pair does not tell which character it belongs to, so such bullets never match.
  if (line.labels.front().code > label_code::kBullet) {
    return item.labels.front().code > label_code::kBullet && item.text[0] == line.text[0] &&
           !base::IsHighSurrogate(line.text[0]);  // all letters of some fonts have no Unicode
  }
  const ListLabelCode before = OrdinalLabelOf(item), label = OrdinalLabelOf(line);
  if (!label || before.form != label.form || before.kind != label.kind) return false;
  const std::span<const int> a = NumbersOfLabel(item), b = NumbersOfLabel(line);
  if (!a.empty() || !b.empty()) {
    // The sizes must be compared first: one list is not empty, so with equal sizes neither is, and
    // size() - 1 cannot wrap round. "2.4" follows "2.3", but "3.1" does not.
    return a.size() == b.size() && std::ranges::equal(a.first(a.size() - 1), b.first(b.size() - 1)) &&
           b.back() == a.back() + 1;
  }
  // Skips the opening bracket: the letter is at 1 in "(b)" and at 0 in "b)".
  const size_t begin = label.form == LabelForm::kBracketed;
  if (label.kind != NumberingKind::kDigit) return CharAt(line.text, begin) == CharAt(item.text, begin) + 1;
  const auto first_number = [begin](const LineHead& head) {
    const std::vector<int> numbers = EvalMultiLevelLabelNumbers(std::u16string_view(head.text).substr(begin));
    // Where neither line has numbers both give 0, and the comparison below fails.
    return numbers.empty() ? 0 : numbers.front();
  };
  return first_number(line) == first_number(item) + 1;
}

}  // namespace layout

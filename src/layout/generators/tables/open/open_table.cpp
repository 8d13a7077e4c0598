#include "layout/generators/tables/open/open_table.h"

#include <algorithm>
#include <cmath>

#include "layout/basics/range_list.h"
#include "layout/basics/running_text.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/generators/tables/half_ruled/ruled_rows.h"

namespace layout {
namespace {

// All distances are in type sizes, unless a comment says otherwise.
constexpr float kBlank = 0.7f;  // between columns

struct Word {
  CJXQDFLR_FloatRange extent;
  int digits = 0, letters = 0, others = 0;
  float value = 0;  // of the digits
  char32_t first = 0, last = 0;
  bool has_equals_sign = false;
  CJXQDFLR_IntRange painted;  // the places of its texts in painting order
};

// What stands between two wide blanks.
using Phrase = Word;

struct TextLine {
  float baseline = 0, size = 0;
  CJXQDFLR_FloatRange height = {};
  std::vector<Word> words = {};
  std::vector<Phrase> phrases = {};
};

// "1." or "b2)"
bool IsItemLabel(const Phrase& phrase) {
  return phrase.digits > 0 && phrase.letters <= 1 &&
         (phrase.last == U'.' || (phrase.last == U')' && phrase.first != U'('));
}

// It may have a unit or a currency.
bool IsNumber(const Phrase& phrase) {
  constexpr int kLongestUnit = 8;
  return phrase.digits > 0 && (phrase.digits >= phrase.letters ||
                               (IsUnicodeDigit(phrase.first) && phrase.letters <= kLongestUnit));
}

void Append(Word& word, const Word& next) {
  word.extent.Union(next.extent);
  word.digits += next.digits;
  word.letters += next.letters;
  word.others += next.others;
  if (word.first == 0) word.first = next.first;
  word.last = next.last;
  word.has_equals_sign |= next.has_equals_sign;
  word.painted.Union(next.painted);
  word.value = word.value * std::pow(10.0f, static_cast<float>(next.digits)) + next.value;
}

bool IsCurrencySign(const Word& word) {
  return word.others == 1 && word.digits + word.letters == 0 &&
         GetCharClass(word.first) == base::CharClass::CurrencySymbol;
}

// In a statement, the sign of the first amount stands at the left side of the column. In a price list, signs
// may stand apart behind the amounts.
void JoinCurrencySigns(std::vector<Word>& words) {
  const auto first = std::ranges::find_if(words, IsCurrencySign);
  if (first == words.end()) return;
  const bool ends_with_sign = IsCurrencySign(words.back());
  // "Rent $ 35,301 $" lacks its last amount.
  if (ends_with_sign && (first == words.begin() || std::prev(first)->digits == 0)) return;
  for (size_t i = words.size() - 1; i > 0; --i) {
    const Word &sign = words[ends_with_sign ? i : i - 1], &amount = words[ends_with_sign ? i - 1 : i];
    if (!IsCurrencySign(sign) || amount.digits == 0) continue;
    Append(words[i - 1], words[i]);
    words.erase(words.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

// ---- Lines

struct PlacedText {
  const CJXQDFLR_TextElement* text;
  float baseline, size;
  int painted;
};

// Nothing when a text does not run along the lines.
std::optional<std::vector<PlacedText>> PlaceTexts(ElementSpan elements) {
  std::vector<PlacedText> texts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const CJXQ_Matrix matrix = text->GetMatrix();
    const std::optional<float> size = GetElementFontSize(*text);
    if (matrix.b != 0 || matrix.c != 0 || text->IsVertical() || !size || !(*size > 0)) return std::nullopt;
    texts.push_back({text, matrix.f, *size, static_cast<int>(texts.size())});
  }
  std::ranges::stable_sort(texts, std::greater(), &PlacedText::baseline);
  return texts;
}

void ReadWords(std::span<const PlacedText> texts, TextLine& line) {
  constexpr float kBetweenWords = 0.15f;
  struct Character {
    CJXQDFLR_FloatRange extent;
    char32_t code_point;
    int painted;
  };
  std::vector<Character> characters;
  for (const PlacedText& placed : texts) {
    line.size = std::max(line.size, placed.size);
    for (const MeasuredChar& character : MeasuredChars(*placed.text)) {
      if (character.kind == CharKind::kBlank) continue;
      const CJXQDFLR_Rect box = character.Box();
      characters.push_back({box.Horizontal(), character.code_point, placed.painted});
      line.height.Union(box.Vertical());
    }
  }
  std::ranges::stable_sort(characters, {}, [](const Character& character) { return character.extent.lo; });
  for (const auto& [extent, code_point, painted] : characters) {
    const bool is_letter = base::MajorClassOf(code_point) == base::MajorClass::Letter;
    const bool is_digit = IsUnicodeDigit(code_point);
    const Word character{.extent = extent,
                         .digits = is_digit,
                         .letters = is_letter,
                         .others = !is_digit && !is_letter,
                         .value = is_digit ? static_cast<float>(FullwidthDigitToAscii(code_point) - U'0') : 0,
                         .first = code_point,
                         .last = code_point,
                         .has_equals_sign = code_point == U'=',
                         .painted = CJXQDFLR_IntRange::At(painted)};
    const float blank = line.words.empty() ? 0 : extent.lo - line.words.back().extent.hi;
    if (line.words.empty() || blank > kBetweenWords * line.size) {
      line.words.push_back(character);
    } else {
      Append(line.words.back(), character);
    }
  }
  JoinCurrencySigns(line.words);
  for (const Word& word : line.words) {
    if (line.phrases.empty() || word.extent.lo - line.phrases.back().extent.hi > kBlank * line.size) {
      line.phrases.push_back(word);
    } else {
      Append(line.phrases.back(), word);
    }
  }
}

// Some fonts have quotation marks on a baseline of their own.
bool IsMarkIn(const TextLine& mark, std::span<const TextLine> lines) {
  return !lines.empty() && lines.back().height.Contains(mark.height) &&
         std::ranges::all_of(mark.words, [](const Word& word) { return word.letters + word.digits == 0; });
}

// From the top.
std::vector<TextLine> ReadTextLines(std::span<const PlacedText> texts) {
  constexpr float kSameLine = 0.45f;  // raised letters are on the line too
  std::vector<TextLine> lines;
  for (size_t first = 0, last = 0; first < texts.size(); first = last) {
    while (last < texts.size() &&
           texts[first].baseline - texts[last].baseline < kSameLine * texts[first].size) {
      ++last;
    }
    TextLine line{.baseline = texts[first].baseline};
    ReadWords(texts.subspan(first, last - first), line);
    if (!line.words.empty() && !IsMarkIn(line, lines)) lines.push_back(std::move(line));
  }
  return lines;
}

// ---- Rows

class RowsFromText {
 public:
  RowsFromText(std::vector<TextLine> lines, std::vector<CJXQDFLR_Rect> rules)
      : lines_(std::move(lines)), rules_(std::move(rules)) {}

  std::optional<OpenTable> Find() {
    for (int first = 0; first < std::ssize(lines_);) {
      if (!IsRowOfNumbers(first) || AreYearsBesideNames(first)) {
        ++first;
        continue;
      }
      first_ = first;
      FollowRows();
      if (IsTable()) {
        AddTitles();
        const bool has_rule = FindRuleAbove(body_);
        if ((!has_rule || first_ < body_) && !IsBesideNeighbour(first_) && !IsBesideNeighbour(last_ + 1))
          return Build();
      }
      first = last_ + 1;
    }
    return std::nullopt;
  }

 private:
  static constexpr float kNarrowest = 0.1f;  // what is left of a blank between columns

  static std::span<const Phrase> ValuesOf(const TextLine& line) { return std::span(line.phrases).subspan(1); }
  static bool IsEquation(const TextLine& line) {
    return std::ranges::any_of(ValuesOf(line), [](const Phrase& phrase) {
      return phrase.has_equals_sign || (phrase.digits + phrase.letters == 0 && IsMathSymbol(phrase.first));
    });
  }
  // Two columns may be a list, unless titles stand above a rule.
  int FewestColumns(int line) const { return FindRuleAbove(line) ? 2 : 3; }
  bool IsRowOfNumbers(int line) const {
    const std::vector<Phrase>& phrases = lines_[line].phrases;
    return std::ssize(phrases) >= FewestColumns(line) && std::ranges::any_of(phrases, IsNumber) &&
           !IsEquation(lines_[line]);
  }
  // Titles may be numbers, too. Then the names of the rows begin in the next line.
  bool AreYearsBesideNames(int line) const {
    if (line + 1 == std::ssize(lines_)) return false;
    const std::vector<Phrase>&titles = lines_[line].phrases, &next = lines_[line + 1].phrases;
    return next.size() > titles.size() && next[0].extent.hi < titles[0].extent.lo;
  }
  // One between this line and the last, as long as this line or longer.
  const CJXQDFLR_Rect* FindRuleAbove(int line) const {
    constexpr float kSameSide = 3;  // points; a dotted one ends with a dot of its own
    if (line == 0) return nullptr;
    const std::vector<Phrase>& phrases = lines_[line].phrases;
    const float top = std::min(lines_[line].height.hi, lines_[line].baseline + lines_[line].size);
    const CJXQDFLR_FloatRange between{top, lines_[line - 1].baseline},
        text{phrases.front().extent.lo, phrases.back().extent.hi};
    const auto rule = std::ranges::find_if(rules_, [&](const CJXQDFLR_Rect& box) {
      return between.ContainsValue(box.Vertical().Center()) &&
             box.Horizontal().Inflated(kSameSide, kSameSide).Contains(text);
    });
    return rule == rules_.end() ? nullptr : &*rule;
  }

  // A rule with the same sides higher up shows that these are the last rows of a ruled table, unless text
  // runs across the columns between them.
  const CJXQDFLR_Rect* FindRuleAboveSum() const {
    constexpr float kSameSide = 2;  // points
    const CJXQDFLR_Rect* sum = IsInRowAbove(last_) ? nullptr : FindRuleAbove(last_);
    const auto text = std::find_if(lines_.rend() - first_, lines_.rend(), [&](const TextLine& line) {
      const CJXQDFLR_IntRange columns = ColumnsOf(line.phrases[0].extent);
      return columns.begin == 0 && columns.end > 1;
    });
    const float top = text == lines_.rend() ? std::numeric_limits<float>::max() : text->baseline;
    const bool is_of_ruled_table = sum && std::ranges::any_of(rules_, [&](const CJXQDFLR_Rect& rule) {
                                     return rule.bottom > sum->top && rule.top < top &&
                                            std::fabs(rule.left - sum->left) < kSameSide &&
                                            std::fabs(rule.right - sum->right) < kSameSide;
                                   });
    return is_of_ruled_table ? nullptr : sum;
  }

  float StepAbove(int line) const { return lines_[line - 1].baseline - lines_[line].baseline; }
  // Lines that overlap are not those of one column: a table beside a text, or labels of two lines beside one.
  bool IsBesideNeighbour(int line) const {
    constexpr float kNearest = 0.9f;
    return line > 0 && line < std::ssize(lines_) && StepAbove(line) < kNearest * lines_[line].size;
  }
  bool IsLone(int line) const { return lines_[line].phrases.size() == 1; }

  // What the words leave of a blank between two columns.
  static void TakeFrom(CJXQDFLR_RangeList& blanks, std::span<const Word> words, float narrowest) {
    for (const Word& word : words) {
      CJXQDFLR_RangeList left;
      for (const CJXQDFLR_FloatRange& blank : blanks) {
        const CJXQDFLR_FloatRange before{blank.lo, std::min(blank.hi, word.extent.lo)},
            after{std::max(blank.lo, word.extent.hi), blank.hi};
        if (before.hi - before.lo > narrowest) left.Append(before);
        if (after.hi - after.lo > narrowest) left.Append(after);
      }
      blanks = std::move(left);
    }
  }

  // The blanks between columns as the line leaves them. Nothing if it runs across one.
  std::optional<CJXQDFLR_RangeList> Narrow(const TextLine& line) const {
    CJXQDFLR_RangeList all;
    int close = 0;
    for (const CJXQDFLR_FloatRange& blank : blanks_) {
      CJXQDFLR_RangeList left{blank};
      TakeFrom(left, line.phrases, kNarrowest * line.size);
      // One long text may come close to the next column.
      if (left.IsEmpty() && close++ == 0) {
        left = CJXQDFLR_RangeList{blank};
        TakeFrom(left, line.words, kNarrowest * line.size);
        if (!left.IsEmpty()) left = CJXQDFLR_RangeList{left.At(left.ExtremeLengthIndex(Extreme::kLargest))};
      }
      if (left.IsEmpty()) return std::nullopt;
      for (const CJXQDFLR_FloatRange& piece : left) all.Append(piece);
    }
    return all;
  }

  // Reads on below the first row as long as lines keep to its columns.
  void FollowRows() {
    constexpr float kFarthest = 3;
    constexpr float kMostStretched = 2.2f, kApart = 1.3f;  // in steps
    constexpr int kMostLone = 2;
    const TextLine& first = lines_[first_];
    blanks_.Clear();
    for (size_t i = 1; i < first.phrases.size(); ++i)
      blanks_.Append({first.phrases[i - 1].extent.hi, first.phrases[i].extent.lo});
    extent_ = {first.phrases.front().extent.lo, first.phrases.back().extent.hi};
    last_ = first_;
    rows_ = 1;
    step_ = std::numeric_limits<float>::max();
    equations_ = 0;
    for (int next = first_ + 1, lone = 0; next < std::ssize(lines_); ++next) {
      const TextLine& line = lines_[next];
      const float step = StepAbove(next);
      if (IsBesideNeighbour(next) || step > kFarthest * line.size || step > kMostStretched * step_) break;
      if (IsLone(next)) {
        if (!IsNameOfRows(next) || ++lone > kMostLone) break;
        if (lone == 1 && GoesOnAbove(next)) last_ = next;
        continue;
      }
      // A line between two blank ones is the heading of another table.
      const bool has_heading = lone > 0 && step > kApart * step_ && StepAbove(last_ + 1) > kApart * step_;
      std::optional<CJXQDFLR_RangeList> narrowed = Narrow(line);
      if (has_heading || !narrowed) break;
      equations_ += IsEquation(line);
      blanks_ = std::move(*narrowed);
      extent_.Union(line.phrases.front().extent);
      extent_.Union(line.phrases.back().extent);
      if (lone == 0) step_ = std::min(step_, step);
      lone = 0;
      last_ = next;
      ++rows_;
    }
  }

  // Lines of one cell are closer than rows, or go on with a small letter.
  bool GoesOnAbove(int line) const {
    constexpr float kSameStep = 0.9f;
    const Phrase& text = lines_[line].phrases[0];
    return StepAbove(line) < kSameStep * step_ ||
           (GetCharClass(text.first) == base::CharClass::LowerLetter && text.extent.lo <= blanks_.At(0).lo &&
            StepAbove(line) * kSameStep < step_);
  }

  int ColumnCount() const { return blanks_.Count() + 1; }
  CJXQDFLR_FloatRange ColumnAt(int column) const {
    return {column == 0 ? extent_.lo : blanks_.At(column - 1).hi,
            column == blanks_.Count() ? extent_.hi : blanks_.At(column).lo};
  }
  // Those that a text stands in. Between two it belongs to the nearer one.
  CJXQDFLR_IntRange ColumnsOf(const CJXQDFLR_FloatRange& text) const {
    CJXQDFLR_IntRange columns;
    int nearest = 0;
    float least = std::numeric_limits<float>::max();
    for (int i = 0; i < ColumnCount(); ++i) {
      const CJXQDFLR_FloatRange column = ColumnAt(i);
      const float distance = std::max(column.lo - text.hi, text.lo - column.hi);
      if (distance < 0) columns.Union(CJXQDFLR_IntRange::At(i));
      if (distance < least) {
        least = distance;
        nearest = i;
      }
    }
    return columns.HasLength() ? columns : CJXQDFLR_IntRange::At(nearest);
  }

  // The rule right below a title and no other, beside the names of the rows.
  const CJXQDFLR_Rect* FindUnderline(int line, const Phrase& title) const {
    const CJXQDFLR_FloatRange between{lines_[line + 1].baseline, lines_[line].baseline};
    const auto rule = std::ranges::find_if(rules_, [&](const CJXQDFLR_Rect& box) {
      const auto is_above = [&](const Phrase& text) { return box.Horizontal().Intersects(text.extent); };
      return between.ContainsValue(box.Vertical().Center()) && box.left > ColumnAt(0).hi &&
             box.Horizontal().Contains(title.extent) &&
             std::ranges::count_if(lines_[line].phrases, is_above) == 1;
    });
    return rule == rules_.end() ? nullptr : &*rule;
  }

  // The columns of a title. Titles may stand at the left of columns whose numbers stand at the right, and the
  // underlined title of a group stands over all columns that its rule does.
  CJXQDFLR_IntRange ColumnsOfTitle(int number, int title) const {
    const TextLine& line = lines_[number];
    if (const CJXQDFLR_Rect* rule = FindUnderline(number, line.phrases[title]))
      return ColumnsOf(rule->Horizontal());
    const auto stands_before = [&](int i) {
      const CJXQDFLR_FloatRange& text = line.phrases[i].extent;
      return text.hi <= ColumnAt(i).hi && (i == 0 || text.lo >= ColumnAt(i - 1).hi);
    };
    bool all_stand_before = std::ssize(line.phrases) == ColumnCount();
    for (int i = 0; all_stand_before && i < ColumnCount(); ++i) all_stand_before = stands_before(i);
    if (all_stand_before) return CJXQDFLR_IntRange::At(title);
    // A long name may reach below the title of the next column.
    constexpr float kMostBeside = 0.4f;
    const CJXQDFLR_FloatRange& text = line.phrases[title].extent;
    const float beside = std::min(kMostBeside * line.size, text.Length() / 3);
    return ColumnsOf(text.Inflated(-beside, -beside));
  }

  // ---- Is it a table?

  bool IsTable() const {
    constexpr int kFewestRows = 3;
    return rows_ >= kFewestRows && 2 * equations_ <= rows_ && ColumnCount() >= FewestColumns(first_) &&
           HasColumnsOfTable() && !HasParagraph() && !IsContents() && !IsPartOfList() && !IsProgram() &&
           !IsListInColumns() && !ArePaintedApart() && HasWideBlanks();
  }

  // What the rows have in a column; a null extent where that is nothing.
  std::vector<Word> TextsOf(int column) const {
    std::vector<Word> texts;
    for (int i = first_; i <= last_; ++i) {
      if (IsLone(i)) continue;
      Word& text = texts.emplace_back();
      for (const Word& word : lines_[i].words) {
        if (word.extent.Intersects(ColumnAt(column))) Append(text, word);
      }
    }
    std::erase_if(texts, [](const Word& text) { return !text.extent.IsValid(); });
    return texts;
  }

  // Many lines of a paragraph are long, and end at its side or with a sentence.
  bool HasParagraph() const {
    constexpr float kLongText = 12, kNearlyFull = 0.8f;
    for (int column = 0; column < ColumnCount(); ++column) {
      const CJXQDFLR_FloatRange extent = ColumnAt(column);
      int lines = 0, full = 0;
      for (int i = first_; i <= last_; ++i) {
        Word text;
        for (const Word& word : lines_[i].words) {
          if (word.extent.Intersects(extent)) Append(text, word);
        }
        const float length = text.extent.Length();
        lines += text.extent.IsValid();
        full += length > kLongText * lines_[i].size &&
                (length > kNearlyFull * extent.Length() || text.last == U'.' || text.last == U',');
      }
      if (full > 1 && 3 * full > lines) return true;
    }
    return false;
  }

  // Words begin, end or are centred in line; numbers may stand around their decimal points.
  bool AreInLine(std::span<const Word> texts) const {
    constexpr float kInLine = 0.3f, kMost = 0.7f;
    const auto count_in_line = [&](auto place) {
      std::vector<float> places;
      for (const Word& text : texts) places.push_back(place(text.extent));
      std::ranges::sort(places);
      const float reach = kInLine * lines_[first_].size;
      std::ptrdiff_t most = 0;
      for (auto from = places.begin(), to = from; from != places.end(); ++from) {
        while (to != places.end() && *to - *from <= reach) ++to;
        most = std::max(most, to - from);
      }
      return most;
    };
    const std::ptrdiff_t most = std::max({count_in_line([](const auto& extent) { return extent.lo; }),
                                          count_in_line([](const auto& extent) { return extent.hi; }),
                                          count_in_line([](const auto& extent) { return extent.Center(); })});
    return static_cast<float>(most) >= kMost * static_cast<float>(texts.size());
  }

  bool HasColumnsOfTable() const {
    constexpr float kLeastFilled = 0.7f, kLeastNumbers = 0.6f;
    const auto share = [](float part, auto count) { return part * static_cast<float>(count); };
    bool has_numbers = false, has_row_numbers = false;
    int filled = 0;
    float covered = 0;
    for (int column = 0; column < ColumnCount(); ++column) {
      const std::vector<Word> texts = TextsOf(column);
      const auto numbers = static_cast<float>(std::ranges::count_if(texts, IsNumber));
      const bool is_numeric = 2 * std::ssize(texts) > rows_ && numbers >= share(kLeastNumbers, texts.size());
      if (!is_numeric && texts.size() > 2 && !AreInLine(texts)) return false;
      // Those of a form, or of a list.
      const auto labels = std::ranges::count_if(
          texts, [](const Word& text) { return text.last == U':' || IsItemLabel(text); });
      if (column > 0 && 2 * labels > std::ssize(texts)) return false;
      (column == 0 ? has_row_numbers : has_numbers) |= is_numeric;
      filled += static_cast<int>(texts.size());
      for (const Word& text : texts) covered += text.extent.Length();
    }
    const int cells = rows_ * ColumnCount();
    return (has_numbers || (has_row_numbers && filled == cells)) &&
           static_cast<float>(filled) >= share(kLeastFilled, cells) &&
           !FillRowsAsText(covered, extent_.Length(), rows_);
  }

  // Numbers of chapters, titles and pages: the last column rises, and never falls.
  bool IsContents() const {
    constexpr int kMostColumns = 3;
    if (ColumnCount() > kMostColumns) return false;
    float last = 0;
    bool has_title = false;
    for (int i = first_; i <= last_; ++i) {
      if (IsLone(i)) continue;
      has_title |=
          std::ranges::any_of(lines_[i].phrases, [](const Phrase& phrase) { return phrase.digits == 0; });
      const Phrase& page = lines_[i].phrases.back();
      if (page.digits == 0) continue;  // Roman, as before the first chapter
      if (page.letters + page.others > 0 || page.value < last) return false;
      last = page.value;
    }
    return has_title && last > lines_[first_].phrases.back().value;
  }

  // A blank between words that lie below each other parts no columns.
  bool HasWideBlanks() const {
    return std::ranges::all_of(blanks_, [&](const CJXQDFLR_FloatRange& blank) {
      int wide = 0, all = 0;
      for (int i = first_; i <= last_; ++i) {
        const std::vector<Word>& words = lines_[i].words;
        const auto next =
            std::ranges::find_if(words, [&](const Word& word) { return word.extent.lo >= blank.Center(); });
        if (IsLone(i) || next == words.begin() || next == words.end()) continue;
        ++all;
        wide += next->extent.lo - std::prev(next)->extent.hi > kBlank * lines_[i].size;
      }
      return 2 * wide > all;
    });
  }

  // The numbers of a list begin in a line above, or go on in one below.
  bool IsPartOfList() const {
    const auto goes_on = [&](int line) {
      if (line <= 0 || line >= std::ssize(lines_)) return false;
      const Word &above = lines_[line - 1].words.front(), &below = lines_[line].words.front();
      const auto is_number = [](const Word& word) {
        return word.digits > 0 && word.letters + word.others == 0;
      };
      return is_number(above) && is_number(below) && below.value == above.value + 1 &&
             std::fabs(above.extent.lo - below.extent.lo) < lines_[line].size;
    };
    return goes_on(first_) || goes_on(last_ + 1);
  }

  // Statements that print a table, each with its semicolon.
  bool IsProgram() const {
    const auto statements =
        std::count_if(lines_.begin() + first_, lines_.begin() + last_ + 1,
                      [](const TextLine& line) { return line.words.back().last == U';'; });
    return 2 * statements > rows_;
  }

  // Items are numbered on from one column of text to the next.
  bool IsListInColumns() const {
    bool has_text = false;
    int numberings = 0;
    for (int column = 0; column < ColumnCount(); ++column) {
      const std::vector<Word> texts = TextsOf(column);
      has_text |= 2 * std::ranges::count_if(texts, IsNumber) < std::ssize(texts);
      numberings += std::ranges::adjacent_find(texts, [](const Word& number, const Word& next) {
                      return next.letters > 0 || next.value != number.value + 1;
                    }) == texts.end();
    }
    return has_text && numberings > 1;
  }

  // Whether all that stands before a blank is painted before all that stands behind it.
  bool IsPaintedInTurn(int blank) const {
    CJXQDFLR_IntRange before, behind;
    for (int i = first_; i <= last_; ++i) {
      for (const Word& word : lines_[i].words)
        (word.extent.hi <= blanks_.At(blank).Center() ? before : behind).Union(word.painted);
    }
    return before.end <= behind.begin;
  }

  // Two lists or tables beside each other: the rows of one are painted to the last before the other begins.
  // So are an address, and the labels and the dates beside it.
  bool ArePaintedApart() const {
    int in_turn = 0;
    for (int blank = 0; blank < blanks_.Count(); ++blank) in_turn += IsPaintedInTurn(blank);
    if (in_turn == blanks_.Count()) return true;
    for (int blank = 1; blank + 1 < blanks_.Count(); ++blank) {
      if (IsPaintedInTurn(blank) && !IsPaintedInTurn(0) && !IsPaintedInTurn(blanks_.Count() - 1)) return true;
    }
    return false;
  }

  // ---- Titles

  void AddTitles() {
    constexpr float kFarthest = 3, kMostStretched = 2.2f;
    constexpr int kMostLines = 4;
    body_ = first_;
    // The first group of rows has its name below the titles.
    for (int line = first_ - 1; line >= 0 && body_ - line <= kMostLines; --line) {
      const float step = StepAbove(line + 1);
      if (step > kFarthest * lines_[line].size || step > kMostStretched * step_) break;
      if (AreTitles(line)) {
        first_ = line;
      } else if (line != body_ - 1 || !IsNameOfRows(line)) {
        break;
      }
    }
    if (first_ < body_ && IsNameOfRows(body_ - 1)) --body_;
  }

  bool IsNameOfRows(int line) const {
    if (!IsLone(line)) return false;
    const CJXQDFLR_FloatRange& text = lines_[line].phrases[0].extent;
    return text.lo <= blanks_.At(0).lo && text.hi <= extent_.hi;
  }

  // Each stands over columns of its own. What begins at the side and runs across columns is a caption.
  bool AreTitles(int number) const {
    constexpr float kWider = 3;  // than the numbers in the outer columns
    const TextLine& line = lines_[number];
    if (line.phrases.size() == 1 && line.phrases[0].extent.lo <= blanks_.At(0).lo) return false;
    int next = 0;
    for (int i = 0; i < std::ssize(line.phrases); ++i) {
      const CJXQDFLR_IntRange columns = ColumnsOfTitle(number, i);
      if (columns.begin < next || (columns.begin == 0 && columns.end > 1)) return false;
      next = columns.end;
    }
    const CJXQDFLR_FloatRange extent{line.phrases.front().extent.lo, line.phrases.back().extent.hi};
    const CJXQDFLR_Rect* rule = FindRuleAbove(body_);
    return extent_.Inflated(kWider * line.size, kWider * line.size).Contains(extent) ||
           (rule && rule->Horizontal().Contains(extent));
  }

  // ---- Cells

  // Whether a line belongs to the row above: a label has several lines, above its numbers or below them, or
  // titles have.
  bool IsInRowAbove(int line) const {
    if (line == first_ || line == body_ || !GoesOnAbove(line)) return false;
    if (line > body_) return IsLone(line) != IsLone(line - 1);
    return std::ranges::all_of(lines_[line - 1].phrases, [&](const Phrase& title) {
      const CJXQDFLR_Rect* rule = FindUnderline(line - 1, title);
      return ColumnsOf(rule ? rule->Horizontal() : title.extent).Length() == 1;
    });
  }

  static void AddText(std::vector<OpenTable::Cell>& row, OpenTable::Cell text) {
    std::erase_if(row, [&](const OpenTable::Cell& cell) {
      if (!cell.columns.Intersects(text.columns)) return false;
      text.columns.Union(cell.columns);
      text.extent.Union(cell.extent);
      return true;
    });
    row.push_back(text);
  }

  OpenTable Build() const {
    OpenTable table;
    CJXQDFLR_FloatRange sides = extent_;
    std::vector<OpenTable::Cell> row;
    for (int i = first_; i <= last_; ++i) {
      const TextLine& line = lines_[i];
      if (!IsInRowAbove(i)) {
        table.cells.insert(table.cells.end(), row.begin(), row.end());
        row.clear();
        table.rows.push_back(i == first_ ? line.height.hi : (lines_[i - 1].height.lo + line.height.hi) / 2);
      }
      const int number = static_cast<int>(table.rows.size()) - 1;
      if (i == body_) table.body_row = number;
      const std::vector<Word>& texts = i < body_ || IsLone(i) ? line.phrases : line.words;
      for (int k = 0; k < std::ssize(texts); ++k) {
        const CJXQDFLR_FloatRange& text = texts[k].extent;
        AddText(row, {number, i < body_ ? ColumnsOfTitle(i, k) : ColumnsOf(text), text});
        sides.Union(text);
      }
      std::ranges::sort(row, {}, [](const OpenTable::Cell& cell) { return cell.columns.begin; });
    }
    table.cells.insert(table.cells.end(), row.begin(), row.end());
    table.rows.push_back(lines_[last_].height.lo);
    const CJXQDFLR_Rect *below_titles = FindRuleAbove(body_), *above_sum = FindRuleAboveSum();
    if (const CJXQDFLR_Rect* rule = below_titles ? below_titles : above_sum) {
      table.ruled_row = below_titles ? table.body_row : table.LastRow();
      table.rows[table.ruled_row] = rule->Vertical().Center();
      sides.Union(rule->Horizontal());
    }
    table.columns.push_back(sides.lo);
    for (const CJXQDFLR_FloatRange& blank : blanks_) table.columns.push_back(blank.Center());
    table.columns.push_back(sides.hi);
    return table;
  }

  const std::vector<TextLine> lines_;
  const std::vector<CJXQDFLR_Rect> rules_;
  int first_ = 0, body_ = 0, last_ = 0;  // lines of the table, and the first one below its titles
  int rows_ = 0;                         // without those of a single text
  int equations_ = 0;                    // rows with one, such as "n = 12"
  float step_ = 0;                       // from row to row, on the page
  CJXQDFLR_FloatRange extent_;           // along the lines
  CJXQDFLR_RangeList blanks_;            // between the columns
};

// Rules below the titles of columns, or above their sums, and then also one that ends the table. They part no
// rows, as they leave out their names. Those below the titles of groups reach over several columns.
//
//                    2024       2023
//                  -------    -------
//   Rent            35,301     34,900
//   Postage            304        276
//                  -------    -------
//   Total           35,605     35,176
//   ---------------------------------
std::vector<CJXQDFLR_Rect> FindColumnRules(ElementSpan elements, const OpenTable& table) {
  constexpr float kNear = 12;  // points
  const CJXQDFLR_Rect around = table.Box().Inflated(kNear, kNear);
  std::vector<CJXQDFLR_Rect> rules = FindLongRules(elements);
  std::erase_if(rules, [&](const CJXQDFLR_Rect& rule) { return !around.Contains(rule); });
  // Where a rule parts the titles from the body, the ruled tables know better which columns each has.
  const bool may_have_groups = table.body_row != table.ruled_row;
  const auto is_of_columns = [&](const CJXQDFLR_Rect& rule) {
    return (may_have_groups && rule.bottom > table.rows[table.body_row]) ||
           std::ranges::none_of(table.columns,
                                [&](float side) { return rule.left < side && side < rule.right; });
  };
  float names = table.columns.front();  // where they end
  for (const OpenTable::Cell& cell : table.cells) {
    if (cell.columns.end == 1) names = std::max(names, cell.extent.hi);
  }
  std::vector<CJXQDFLR_Rect> found, others;
  for (const CJXQDFLR_Rect& rule : rules) (rule.left > names ? found : others).push_back(rule);
  if (std::ranges::count_if(found, is_of_columns) < 2) found.clear();  // one is an underline
  if (found.empty() && !table.HasRuledSum()) return {};
  std::ranges::copy_if(others, std::back_inserter(found),
                       [&](const CJXQDFLR_Rect& rule) { return rule.bottom <= table.rows.back(); });
  return found;
}

// Whether something is drawn in the table or next to it, such as the rules around its rows. The one below its
// titles does not count.
bool HasDrawings(ElementSpan elements, const OpenTable& table, std::span<const CJXQDFLR_Rect> column_rules) {
  const CJXQDFLR_Rect box = table.Box();
  float row = 0;  // the highest
  for (size_t i = 1; i < table.rows.size(); ++i) row = std::max(row, table.rows[i - 1] - table.rows[i]);
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    constexpr float kOnRule = 1;  // points
    const CJXQDFLR_FloatRange height = BoxOf(*element).Vertical();
    const bool is_its_rule =
        table.IsRuled() && element->IsPath() &&
        CJXQDFLR_FloatRange::At(table.rows[table.ruled_row]).Inflated(kOnRule, kOnRule).Contains(height);
    const bool is_column_rule = std::ranges::any_of(
        column_rules, [&](const CJXQDFLR_Rect& rule) { return rule.Contains(BoxOf(*element)); });
    return !element->IsText() && !is_its_rule && !is_column_rule &&
           BoxOf(*element).Intersects(box.Inflated(0.5f * row, row));
  });
}

}  // namespace

std::optional<OpenTable> FindOpenTable(ElementSpan elements) {
  constexpr size_t kFewestTexts = 3;
  if (elements.size() < kFewestTexts) return std::nullopt;
  const std::optional<std::vector<PlacedText>> texts = PlaceTexts(elements);
  if (!texts) return std::nullopt;
  std::optional<OpenTable> table = RowsFromText(ReadTextLines(*texts), FindLongRules(elements)).Find();
  if (!table) return std::nullopt;
  const std::vector<CJXQDFLR_Rect> column_rules = FindColumnRules(elements, *table);
  if (HasDrawings(elements, *table, column_rules)) return std::nullopt;
  table->has_column_rules = !column_rules.empty();
  for (const CJXQDFLR_Rect& rule : column_rules) {
    table->columns.front() = std::min(table->columns.front(), rule.left);
    table->columns.back() = std::max(table->columns.back(), rule.right);
    table->rows.back() = std::min(table->rows.back(), rule.bottom);
  }
  return table;
}

}  // namespace layout

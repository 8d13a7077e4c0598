#include "editors/section/column_gaps.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/text/unicode_classes.h"

namespace editors {
namespace {

using Words = std::vector<CJXQPVT_Word>;

// From how wide a gap on, in font sizes. A narrow one is a gap only above or below wide ones, before a price,
// or before a text at the margin.
constexpr float kWide = 3, kNarrow = 1;
// What stands behind such a one in another line shows whether texts begin or end below each other.
constexpr float kNoUsualBlank = 0.7f;
constexpr float kSameColumn = 0.5f;

// Some fonts name their blank a tab. The edit engine takes either for a blank.
bool IsBlank(const CJXQPVT_Word& word) { return word.character == u' ' || word.character == u'\t'; }

// Whether the line has only numbers, as below the axis of a chart: three or more, far apart.
bool IsScale(const Words& line) {
  constexpr int kFewest = 3;
  constexpr std::u16string_view kSigns = u".,+-%\u2212";
  int numbers = 0;
  for (auto word = std::ranges::find_if_not(line, IsBlank); word != line.end(); ++numbers) {
    const auto blank = std::find_if(word, line.end(), IsBlank);
    const auto is_in_number = [&](const CJXQPVT_Word& letter) {
      return base::MajorClassOf(letter.code_point) == base::MajorClass::Number ||
             kSigns.find(letter.character) != kSigns.npos;
    };
    if (!std::all_of(word, blank, is_in_number)) return false;
    word = std::find_if_not(blank, line.end(), IsBlank);
    const CJXQPVT_Word& last = *std::prev(blank);
    if (word != line.end() && word->x - last.x - last.width <= kNarrow * word->font_size) return false;
  }
  return numbers >= kFewest;
}

bool IsCurrency(const CJXQPVT_Word& word) {
  return GetCharClass(word.code_point) == base::CharClass::CurrencySymbol;
}

// Accounts have the sign at the left of the column, and the amount at the right.
bool BeginsWithCurrency(const Words& line) {
  const auto sign = std::ranges::find_if_not(line, IsBlank);
  return sign != line.end() && IsCurrency(*sign) && std::next(sign) != line.end() &&
         IsBlank(*std::next(sign));
}

// A blank may be drawn close before the next number. The gap is all that is between them.
void WidenBlanks(Words& line) {
  for (size_t i = 1; i + 1 < line.size(); ++i) {
    if (!IsBlank(line[i]) || IsBlank(line[i - 1])) continue;
    line[i].x = line[i - 1].x + line[i - 1].width;
  }
}

// All of a line, from left to right.
std::vector<WideGap> FindGaps(Words& line, float width) {
  const auto are_letters = [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    return base::MajorClassOf(a.code_point) == base::MajorClass::Letter &&
           base::MajorClassOf(b.code_point) == base::MajorClass::Letter;
  };
  if (RunsToTheLeft(line)) return {};
  std::vector<WideGap> gaps;
  // The bullets and numbers of lists are no text.
  const auto text = IsScale(line) || BeginsWithCurrency(line)
                        ? line.begin()
                        : std::adjacent_find(line.begin(), line.end(), are_letters);
  for (auto blank = std::find_if(text, line.end(), IsBlank); blank != line.end();) {
    const auto next = std::find_if_not(blank, line.end(), IsBlank);
    if (next == line.end()) break;
    const auto next_blank = std::find_if(next, line.end(), IsBlank);
    if (next->x - blank->x > width * next->font_size) {
      gaps.push_back({&*std::prev(next), {next->x, 0}});
    }
    if (!gaps.empty()) gaps.back().behind.end = std::prev(next_blank)->x + std::prev(next_blank)->width;
    blank = next_blank;
  }
  return gaps;
}

WideGap FindWideGap(Words& line, float width) {
  const std::vector<WideGap> gaps = FindGaps(line, width);
  return gaps.empty() ? WideGap() : gaps.back();
}

bool HoldsAmount(const WideGap& gap, const Words& line) {
  return std::any_of(line.begin() + (gap.blank - line.data()), line.end(), [&](const CJXQPVT_Word& word) {
    return word.character >= u'0' && word.character <= u'9' && word.x < gap.behind.end;
  });
}

// Whether a text with more behind it is a label with its value, as in "No. 5: 3 kg".
bool HoldsLabel(const WideGap& gap, const Words& line) {
  const auto begin = line.begin() + (gap.blank - line.data());
  const auto end = std::find_if(
      begin, line.end(), [&](const CJXQPVT_Word& word) { return !IsBlank(word) && word.x > gap.behind.end; });
  const auto is_label_end = [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    return a.character == u':' && IsBlank(b);
  };
  return end != line.end() && std::adjacent_find(begin, end, is_label_end) != end;
}

// Whether the texts behind the gaps begin at one place, rather than end there. A line by itself is told by
// those around it; if they say nothing, several blanks lead to where a text begins, and so do labels.
bool IsBeforeColumn(const WideGap& gap, const Words& line, std::span<const WideGap> all,
                    std::span<const CJXQ_FloatRect> texts_around) {
  constexpr float kSameInk = 1;
  const bool has_several_blanks = IsBlank(*std::prev(gap.blank));
  int begin = 0, end = 0;
  for (const WideGap& other : all) {
    if (!other.blank || other.blank == gap.blank) continue;
    begin += std::abs(other.behind.start - gap.behind.start) < kSameColumn;
    end += std::abs(other.behind.end - gap.behind.end) < kSameColumn;
  }
  if (begin == end) {
    for (const CJXQ_FloatRect& text : texts_around) {
      // Blanks stand anywhere, and typewritten lines may just be as long.
      if (text.IsEmpty()) continue;
      if (has_several_blanks && text.left < gap.blank->x) continue;
      const bool begins = std::abs(text.left - gap.behind.start) < kSameInk;
      const bool ends = std::abs(text.right - gap.behind.end) < kSameInk;
      begin += begins && !ends;
      end += ends && !begins;
    }
  }
  return begin != end ? begin > end : has_several_blanks || !HoldsAmount(gap, line) || HoldsLabel(gap, line);
}

// Whether what stands behind the gap is in no column: few texts of the next rows begin where it does, or end
// there if it keeps its end. Blanks that somebody typed make no exact columns, but amounts stay below each
// other there, too.
bool IsBeforeLoneText(const WideGap& gap, const Words& line, std::span<const WideGap> all,
                      std::span<const CJXQ_FloatRect> texts_around) {
  constexpr int kFewestInLine = 2;
  constexpr float kSameInk = 1, kNextRows = 4;  // the latter in font sizes
  if (IsBlank(*std::prev(gap.blank)) && !HoldsAmount(gap, line)) return true;
  const auto is_in_line = [&](float begin, float end, float y, float same) {
    return std::abs(y - gap.blank->y) < kNextRows * gap.blank->font_size &&
           std::abs(gap.is_before_column ? begin - gap.behind.start : end - gap.behind.end) < same;
  };
  const auto in_text = std::ranges::count_if(all, [&](const WideGap& other) {
    return other.blank != gap.blank &&
           is_in_line(other.behind.start, other.behind.end, other.blank->y, kSameColumn);
  });
  const auto around = std::ranges::count_if(texts_around, [&](const CJXQ_FloatRect& text) {
    return !text.IsEmpty() && is_in_line(text.left, text.right, text.Center().y, kSameInk);
  });
  return in_text + around < kFewestInLine;
}

float EndOf(const Words& line) {
  float end = 0;
  for (const CJXQPVT_Word& word : line) end = std::max(end, IsBlank(word) ? 0 : word.x + word.width);
  return end;
}

// Whether the lines are a justified paragraph. In a narrow column, its blanks may be as wide as gaps, but
// those of one line are alike, and the last line has usual ones.
bool AreJustified(std::span<Words* const> lines) {
  constexpr size_t kFewestLines = 3;
  constexpr float kSameEnd = 1, kSameWidth = 0.1f;  // the latter in font sizes
  if (lines.size() < kFewestLines) return false;
  const float end = EndOf(*lines[0]);
  if (EndOf(*lines.back()) > end - kSameEnd || FindWideGap(*lines.back(), kNoUsualBlank).blank) return false;
  size_t most_blanks = 0;
  for (const Words* const line : lines.first(lines.size() - 1)) {
    std::vector<float> blanks;  // in font sizes
    for (auto blank = std::ranges::find_if(*line, IsBlank); blank != line->end();) {
      const auto next = std::find_if_not(blank, line->end(), IsBlank);
      if (next == line->end()) break;
      if (blank != line->begin())
        blanks.push_back((next->x - std::prev(blank)->x - std::prev(blank)->width) / next->font_size);
      blank = std::find_if(next, line->end(), IsBlank);
    }
    if (std::abs(EndOf(*line) - end) > kSameEnd) return false;
    if (blanks.empty()) continue;
    const auto [least, most] = std::ranges::minmax(blanks);
    if (most - least > kSameWidth) return false;
    most_blanks = std::max(most_blanks, blanks.size());
  }
  return most_blanks > 1;
}

// Whether no other blank of the line is nearly as wide.
bool StandsOut(const WideGap& gap, const Words& line) {
  constexpr float kMuchWider = 2;
  float width = 0, widest_other = 0;
  for (auto blank = std::ranges::find_if(line, IsBlank); blank != line.end();) {
    const auto next = std::find_if_not(blank, line.end(), IsBlank);
    if (next == line.end()) break;
    float& found = &*std::prev(next) == gap.blank ? width : widest_other;
    found = std::max(found, next->x - blank->x);
    blank = std::find_if(next, line.end(), IsBlank);
  }
  return kMuchWider * widest_other <= width;
}

bool HasLettersBehind(const WideGap& gap, const Words& line) {
  return std::any_of(line.begin() + (gap.blank - line.data()), line.end(), [](const CJXQPVT_Word& word) {
    return base::MajorClassOf(word.code_point) == base::MajorClass::Letter;
  });
}

// An amount close behind a long text, which ends below those of other rows.
bool IsInColumnOfAmounts(const WideGap& gap, const Words& line, std::span<const WideGap> others,
                         std::span<const CJXQ_FloatRect> texts_around) {
  constexpr int kFewestBelow = 2;
  constexpr float kSameInk = 1;
  const auto ends_below = [&](float end) { return std::abs(end - gap.behind.end) < kSameInk; };
  const auto count =
      std::ranges::count_if(
          others, [&](const WideGap& other) { return other.blank && ends_below(other.behind.end); }) +
      std::ranges::count_if(texts_around, ends_below, &CJXQ_FloatRect::right);
  return count >= kFewestBelow && HoldsAmount(gap, line) && !HasLettersBehind(gap, line) &&
         StandsOut(gap, line);
}

// A price close behind its goods.
bool IsBeforePrice(const WideGap& gap, const Words& line) {
  const auto behind = line.begin() + (gap.blank - line.data()) + 1;
  return HoldsAmount(gap, line) && std::any_of(behind, line.end(), IsCurrency) &&
         !HasLettersBehind(gap, line) && StandsOut(gap, line);
}

// The points behind a question of an exam: no other text ends further right. In a justified paragraph, the
// gap between two sentences may be as wide.
bool IsBeforeMargin(const WideGap& gap, std::span<Words* const> lines, const Words& line,
                    std::span<const CJXQ_FloatRect> texts_around) {
  constexpr float kSameInk = 1;
  if (!StandsOut(gap, line) || (lines.size() > 1 && !HoldsAmount(gap, line))) return false;
  const float margin = gap.behind.end + kSameInk;
  return std::ranges::all_of(lines, [&](const Words* other) { return EndOf(*other) < margin; }) &&
         std::ranges::all_of(texts_around, [&](const CJXQ_FloatRect& text) { return text.right < margin; }) &&
         lines.size() + texts_around.size() > 1;
}

// Returns the gaps before answers to tick, as in "yes [ ]  no [ ]": the box stands in the gap, or behind its
// text.
std::vector<WideGap> FindGapsBeforeAnswers(Words& line, std::span<const CJXQ_FloatRect> tick_boxes) {
  constexpr float kFarthest = 1;  // in font sizes
  std::vector<WideGap> gaps = FindGaps(line, kNarrow);
  std::erase_if(gaps, [&](const WideGap& gap) {
    auto word = line.begin() + (gap.blank - line.data());
    while (word != line.begin() && IsBlank(*word)) --word;
    const float begin = word->x + word->width, end = gap.behind.end + kFarthest * word->font_size;
    return std::ranges::none_of(tick_boxes, [&](const CJXQ_FloatRect& box) {
      const float middle = box.Center().x;
      const bool is_beside =
          middle > begin && box.left < end && !(middle > gap.behind.start && middle < gap.behind.end);
      return is_beside && box.bottom < word->y + word->font_size && box.top > word->y;
    });
  });
  for (WideGap& gap : gaps) gap.is_before_column = true;
  return gaps;
}

struct TextBegin {
  CJXQPVT_Word* blank = nullptr;  // before it; null: none
  float place = 0;
  bool is_apart = false;  // by more than usual blanks
};

// Returns where the text of a row begins that has a number, a time or a mark before it, and maybe more marks.
TextBegin FindTextBehindNumber(Words& row) {
  using enum base::MajorClass;
  const auto is = [](base::MajorClass kind) {
    return [kind](const CJXQPVT_Word& word) { return base::MajorClassOf(word.code_point) == kind; };
  };
  TextBegin begin;
  auto blank = std::ranges::find_if(row, IsBlank);
  if (RunsToTheLeft(row) || std::any_of(row.begin(), blank, is(Letter))) return begin;
  while (blank != row.end()) {
    const auto next = std::find_if_not(blank, row.end(), IsBlank);
    if (next == row.end()) return {};
    begin.is_apart |= next->x - blank->x > kNoUsualBlank * next->font_size;
    begin.blank = &*std::prev(next);
    begin.place = next->x;
    blank = std::find_if(next, row.end(), IsBlank);
    if (std::any_of(next, blank, is(Letter)) || std::any_of(next, blank, is(Number))) return begin;
  }
  return {};
}

}  // namespace

std::vector<std::vector<WideGap>> FindWideGaps(std::span<Words* const> lines,
                                               base::FunctionRef<AroundLines()> find_around) {
  constexpr int kFewestBelow = 2;
  std::vector<std::vector<WideGap>> gaps(lines.size());
  for (Words* const line : lines)
    if (IsScale(*line)) WidenBlanks(*line);
  const auto has_gap = [](Words* line) { return FindWideGap(*line, kNarrow).blank != nullptr; };
  if (std::ranges::none_of(lines, has_gap) || AreJustified(lines)) return gaps;
  const auto [texts_around, tick_boxes] = find_around();
  std::vector<WideGap> wide;
  for (Words* const line : lines) wide.push_back(FindWideGap(*line, kWide));
  std::vector<WideGap> all;
  for (Words* const line : lines) {
    const std::vector<WideGap> found = FindGaps(*line, kNoUsualBlank);
    all.insert(all.end(), found.begin(), found.end());
  }
  for (size_t i = 0; i < lines.size(); ++i) {
    // Beside a wide gap, narrower ones part columns, too.
    if (wide[i].blank || IsScale(*lines[i])) {
      gaps[i] = FindGaps(*lines[i], kNarrow);
    } else {
      const WideGap narrow = FindWideGap(*lines[i], kNarrow);
      const auto is_below = [&](const WideGap& other) {
        return other.blank && std::abs(other.behind.start - narrow.behind.start) < kSameColumn;
      };
      if (narrow.blank &&
          (std::ranges::count_if(wide, is_below) >= kFewestBelow || IsBeforePrice(narrow, *lines[i]) ||
           IsInColumnOfAmounts(narrow, *lines[i], wide, texts_around) ||
           IsBeforeMargin(narrow, lines, *lines[i], texts_around)))
        gaps[i] = {narrow};
    }
    for (WideGap& gap : gaps[i]) {
      gap.is_before_column = IsBeforeColumn(gap, *lines[i], all, texts_around);
      gap.is_before_lone_text = IsBeforeLoneText(gap, *lines[i], all, texts_around);
    }
    if (gaps[i].empty()) gaps[i] = FindGapsBeforeAnswers(*lines[i], tick_boxes);
  }
  return gaps;
}

void MarkTextBehindNumbers(std::span<Words* const> rows) {
  constexpr size_t kFewest = 3;
  constexpr float kMost = 0.8f, kSameInk = 1;
  std::vector<TextBegin> begins;
  for (Words* const row : rows) {
    if (const TextBegin begin = FindTextBehindNumber(*row); begin.blank) begins.push_back(begin);
  }
  for (const TextBegin& column : begins) {
    std::vector<TextBegin> below;
    std::ranges::copy_if(begins, std::back_inserter(below), [&](const TextBegin& other) {
      return std::abs(other.place - column.place) < kSameInk;
    });
    if (below.size() < kFewest || static_cast<float>(below.size()) < kMost * static_cast<float>(rows.size()))
      continue;
    if (std::ranges::none_of(below, &TextBegin::is_apart)) return;
    for (const TextBegin& begin : below) {
      pdf::WordOnPage& blank = begin.blank->props.on_page;
      blank.is_behind_number = !blank.IsGap();
    }
    return;
  }
}

}  // namespace editors

#include "editors/section/column_gaps.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/ascii.h"
#include "base/text/list_label.h"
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
// What may be chosen on a form, or noted in a row, rather than a sentence.
constexpr int kLongestEntry = 20;
constexpr float kSameInk = 1;  // letters differ in how far they stand off their beginning
// So many other texts that begin, or end, at one place show a column.
constexpr int kFewestInColumn = 2;

// Some fonts name their blank a tab. The edit engine takes either for a blank.
bool IsBlank(const CJXQPVT_Word& word) { return word.character == u' ' || word.character == u'\t'; }

// Some producers write the blank right before the next text.
float EndOfTextBefore(const Words& line, Words::const_iterator blank) {
  if (blank == line.begin()) return blank->x;
  const CJXQPVT_Word& before = *std::prev(blank);
  return before.width > 0 ? std::min(blank->x, before.x + before.width) : blank->x;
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
  const auto text = std::adjacent_find(line.begin(), line.end(), are_letters);
  for (auto blank = std::find_if(text, line.end(), IsBlank); blank != line.end();) {
    const auto next = std::find_if_not(blank, line.end(), IsBlank);
    if (next == line.end()) break;
    const auto next_blank = std::find_if(next, line.end(), IsBlank);
    if (next->x - EndOfTextBefore(line, blank) > width * next->font_size) {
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

// Returns the blank behind a number or time that a line begins with, or null. Lists look after their labels.
WideGap FindGapBehindNumber(Words& line) {
  constexpr float kNarrowest = 0.5f;  // in font sizes
  constexpr int kLongestUnit = 3;     // as in "18,50 €" and "20 pcs"
  const auto blank = std::ranges::find_if(line, IsBlank);
  const auto text = std::find_if_not(blank, line.end(), IsBlank);
  if (blank == line.begin() || text == line.end() || RunsToTheLeft(line)) return {};
  std::u16string number;
  for (auto word = line.begin(); word != blank; ++word) number += word->character;
  const auto is_part = [](char16_t unit) {
    return base::IsAsciiDigit(unit) || base::MajorClassOf(unit) == base::MajorClass::Punctuation;
  };
  if (!base::IsAsciiDigit(number[0]) || !std::ranges::all_of(number, is_part) || base::IsListLabel(number) ||
      line.end() - text <= kLongestUnit ||
      text->x - EndOfTextBefore(line, blank) < kNarrowest * text->font_size)
    return {};
  return {.blank = &*std::prev(text),
          .behind = {text->x, text->x},
          .is_before_column = true,
          .is_behind_number = true};
}

bool HoldsAmount(const WideGap& gap, const Words& line) {
  return std::any_of(line.begin() + (gap.blank - line.data()), line.end(), [&](const CJXQPVT_Word& word) {
    return word.character >= u'0' && word.character <= u'9' && word.x < gap.behind.end;
  });
}

// How many letters stand behind the gap, up to the next one.
ptrdiff_t LengthBehind(const WideGap& gap, const Words& line) {
  const auto begin = line.begin() + (gap.blank - line.data()) + 1;
  return std::count_if(begin, line.end(), [&](const CJXQPVT_Word& word) { return word.x < gap.behind.end; });
}

// Whether the texts behind the gaps begin at one place, rather than end there. A line by itself is told by
// those around it; if they say nothing, several blanks lead to where a text begins.
bool IsBeforeColumn(const WideGap& gap, const Words& line, std::span<const WideGap> all,
                    std::span<const CJXQ_FloatRect> texts_around) {
  constexpr int kLongestAmount = 12;  // with its currency
  const bool has_several_blanks = IsBlank(*std::prev(gap.blank));
  int begin = 0, end = 0;
  for (const WideGap& other : all) {
    if (!other.blank || other.blank == gap.blank) continue;
    begin += std::abs(other.behind.start - gap.behind.start) < kSameColumn;
    end += std::abs(other.behind.end - gap.behind.end) < kSameColumn;
  }
  if (begin == end) {
    for (const CJXQ_FloatRect& text : texts_around) {
      // Typewritten lines may just be as long.
      if (has_several_blanks && text.left < gap.blank->x) continue;
      const bool begins = std::abs(text.left - gap.behind.start) < kSameInk;
      const bool ends = std::abs(text.right - gap.behind.end) < kSameInk;
      begin += begins && !ends;
      end += ends && !begins;
    }
  }
  return begin != end
             ? begin > end
             : has_several_blanks || !HoldsAmount(gap, line) || LengthBehind(gap, line) > kLongestAmount;
}

// The first blank of a gap gets its whole width.
void PutBehindTextBefore(const CJXQPVT_Word& last_blank, Words& line) {
  auto blank = line.begin() + (&last_blank - line.data());
  while (blank != line.begin() && IsBlank(*std::prev(blank))) --blank;
  const float end = EndOfTextBefore(line, blank);
  if (blank->x - end > kNoUsualBlank * blank->font_size) blank->x = end;
}

float EndOf(const Words& line) {
  float end = 0;
  for (const CJXQPVT_Word& word : line) end = std::max(end, IsBlank(word) ? 0 : word.x + word.width);
  return end;
}

constexpr float kMuchWider = 2;

// Whether no other blank of the line is nearly as wide.
bool StandsOut(const WideGap& gap, const Words& line) {
  const auto width_of = [&](size_t i) { return line[i + 1].x - line[i].x; };
  const size_t index = static_cast<size_t>(gap.blank - line.data());
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    if (i != index && IsBlank(line[i]) && kMuchWider * width_of(i) > width_of(index)) return false;
  }
  return true;
}

// Whether all gaps of the line are much wider than its other blanks. Where it has none, that may as well be
// a justified line, or a title with letters far apart.
bool StandOut(std::span<const WideGap> gaps, const Words& line) {
  float narrowest = std::numeric_limits<float>::max(), widest_blank = 0;
  if (gaps.empty()) return false;
  for (auto blank = std::ranges::find_if(line, IsBlank); blank != line.end();) {
    const auto next = std::find_if_not(blank, line.end(), IsBlank);
    if (next == line.end()) break;
    const float width = next->x - EndOfTextBefore(line, blank);
    const bool is_gap = std::ranges::find(gaps, &*std::prev(next), &WideGap::blank) != gaps.end();
    if (is_gap) narrowest = std::min(narrowest, width);
    if (!is_gap) widest_blank = std::max(widest_blank, width);
    blank = std::find_if(next, line.end(), IsBlank);
  }
  return narrowest > kMuchWider * (widest_blank > 0 ? widest_blank : line[0].font_size);
}

// A single blank may be as wide as that by itself, as between words in Japanese.
bool IsWideBlank(const WideGap& gap) {
  return !IsBlank(*std::prev(gap.blank)) &&
         gap.behind.start - gap.blank->x - gap.blank->width < gap.blank->font_size / 2;
}

// How many texts begin, or end, at a place. Those that other text touches there are only parts of a line.
ptrdiff_t CountAt(float place, float CJXQ_FloatRect::*side, std::span<const CJXQ_FloatRect> texts) {
  const float CJXQ_FloatRect::*const other_side =
      side == &CJXQ_FloatRect::left ? &CJXQ_FloatRect::right : &CJXQ_FloatRect::left;
  return std::ranges::count_if(texts, [&](const CJXQ_FloatRect& text) {
    return std::abs(text.*side - place) < kSameInk && std::ranges::none_of(texts, [&](const auto& other) {
             return &other != &text &&
                    std::abs(other.*other_side - text.*side) < kNoUsualBlank * text.Height() &&
                    other.VerticalOverlapAtLeast(text, 0.5f);
           });
  });
}

// Sentences end at the margin like all others.
bool StandsInColumn(const WideGap& gap, const Words& line, std::span<const CJXQ_FloatRect> texts_around) {
  return CountAt(gap.behind.start, &CJXQ_FloatRect::left, texts_around) >= kFewestInColumn ||
         (LengthBehind(gap, line) <= kLongestEntry &&
          CountAt(gap.behind.end, &CJXQ_FloatRect::right, texts_around) >= kFewestInColumn);
}

// A price close behind its goods.
bool IsBeforePrice(const WideGap& gap, const Words& line) {
  const auto behind = line.begin() + (gap.blank - line.data()) + 1;
  const auto is_currency = [](const CJXQPVT_Word& word) {
    return GetCharClass(word.code_point) == base::CharClass::CurrencySymbol;
  };
  const auto is_letter = [](const CJXQPVT_Word& word) {
    return base::MajorClassOf(word.code_point) == base::MajorClass::Letter;
  };
  return HoldsAmount(gap, line) && std::any_of(behind, line.end(), is_currency) &&
         std::none_of(behind, line.end(), is_letter) && StandsOut(gap, line);
}

// The points behind a question of an exam: no other text ends further right. In a justified paragraph, the
// gap between two sentences may be as wide.
bool IsBeforeMargin(const WideGap& gap, std::span<Words* const> lines, const Words& line,
                    std::span<const CJXQ_FloatRect> texts_around) {
  if (!StandsOut(gap, line) || (lines.size() > 1 && !HoldsAmount(gap, line))) return false;
  const float margin = gap.behind.end + kSameInk;
  return std::ranges::all_of(lines, [&](const Words* other) { return EndOf(*other) < margin; }) &&
         std::ranges::all_of(texts_around, [&](const CJXQ_FloatRect& text) { return text.right < margin; }) &&
         lines.size() + texts_around.size() > 1;
}

// Gaps that are no wider than some blanks part columns where other texts show these, or where the line stands
// by itself and holds short entries.
std::vector<WideGap> FindColumns(Words& line, bool is_single, std::span<const CJXQ_FloatRect> texts_around) {
  std::vector<WideGap> gaps = FindGaps(line, kNarrow);
  if (!StandOut(gaps, line)) return {};
  const auto is_entry = [&](const WideGap& gap) { return LengthBehind(gap, line) <= kLongestEntry; };
  const bool is_row = is_single && std::ranges::all_of(gaps, is_entry);
  std::erase_if(gaps, [&](const WideGap& gap) {
    return IsWideBlank(gap) || (!is_row && !StandsInColumn(gap, line, texts_around));
  });
  return gaps;
}

// Text behind the number of a line, or behind a time, keeps its place where others begin there, too.
void AddGapsBehindNumbers(std::span<const WideGap> behind_numbers,
                          std::span<const CJXQ_FloatRect> texts_around,
                          std::vector<std::vector<WideGap>>& gaps) {
  for (size_t i = 0; i < gaps.size(); ++i) {
    const WideGap& gap = behind_numbers[i];
    if (!gap.blank || (!gaps[i].empty() && gaps[i][0].blank <= gap.blank)) continue;
    const auto begins_there = [&](const WideGap& other) {
      return other.blank && &other != &gap && std::abs(other.behind.start - gap.behind.start) < kSameInk;
    };
    if (CountAt(gap.behind.start, &CJXQ_FloatRect::left, texts_around) +
            std::ranges::count_if(behind_numbers, begins_there) >=
        kFewestInColumn)
      gaps[i].insert(gaps[i].begin(), gap);
  }
}

}  // namespace

std::vector<std::vector<WideGap>> FindWideGaps(
    std::span<Words* const> lines, base::FunctionRef<std::vector<CJXQ_FloatRect>()> find_texts_around) {
  std::vector<std::vector<WideGap>> gaps(lines.size());
  std::vector<WideGap> behind_numbers;
  for (Words* const line : lines) behind_numbers.push_back(FindGapBehindNumber(*line));
  if (std::ranges::none_of(lines, [](Words* line) { return FindWideGap(*line, kNarrow).blank; }) &&
      std::ranges::none_of(behind_numbers, [](const WideGap& gap) { return gap.blank; }))
    return gaps;
  const std::vector<CJXQ_FloatRect> texts_around = find_texts_around();
  std::vector<WideGap> wide;
  for (Words* const line : lines) wide.push_back(FindWideGap(*line, kWide));
  std::vector<WideGap> all;
  for (Words* const line : lines) {
    const std::vector<WideGap> found = FindGaps(*line, kNoUsualBlank);
    all.insert(all.end(), found.begin(), found.end());
  }
  for (size_t i = 0; i < lines.size(); ++i) {
    // Beside a wide gap, narrower ones part columns, too.
    if (wide[i].blank) {
      gaps[i] = FindGaps(*lines[i], kNarrow);
    } else {
      const WideGap narrow = FindWideGap(*lines[i], kNarrow);
      const auto is_below = [&](const WideGap& other) {
        return other.blank && std::abs(other.behind.start - narrow.behind.start) < kSameColumn;
      };
      if (narrow.blank &&
          (std::ranges::count_if(wide, is_below) >= kFewestInColumn || IsBeforePrice(narrow, *lines[i]) ||
           IsBeforeMargin(narrow, lines, *lines[i], texts_around)))
        gaps[i] = {narrow};
      std::vector<WideGap> several = FindColumns(*lines[i], lines.size() == 1, texts_around);
      if (several.size() > gaps[i].size()) gaps[i] = std::move(several);
    }
  }
  for (size_t i = 0; i < lines.size(); ++i) {
    for (WideGap& gap : gaps[i]) gap.is_before_column = IsBeforeColumn(gap, *lines[i], all, texts_around);
  }
  AddGapsBehindNumbers(behind_numbers, texts_around, gaps);
  for (size_t i = 0; i < lines.size(); ++i) {
    for (const WideGap& gap : gaps[i]) PutBehindTextBefore(*gap.blank, *lines[i]);
  }
  return gaps;
}

}  // namespace editors

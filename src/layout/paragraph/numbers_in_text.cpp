#include "layout/paragraph/numbers_in_text.h"

#include "base/ascii.h"
#include "layout/framework/characters/character_sets.h"

namespace layout {
namespace {

// The number with which a line begins, if it looks like a label of one level: 12 for "12. August". -1 for
// none.
int NumberAtHead(const CJXQDFLR_StatisticLine& line) {
  const bool is_section =
      std::ranges::any_of(line.labels, [](const auto& l) { return l.numbers.size() > 1; });
  if (!line.HasLabels() || is_section || !base::IsAsciiDigit(line.FirstChar())) return -1;
  return line.first_part_text.GetInteger();
}

// Whether the first word of a line had no room on the line above, whose sentence goes on.
bool GoesOnWithText(const CJXQDFLR_StatisticLine& above, const CJXQDFLR_StatisticLine& line) {
  constexpr float kBlankAndDot = 0.6f;  // of the font size
  return !above.ends_with_sentence_mark && !above.ends_with_colon &&
         above.end_indent < line.first_token_length + kBlankAndDot * above.font_size;
}

// Items that stand beside each other are counted across, "1. Boats  2. Nets" above "3. Crews  4. Ropes": the
// heads of the lines rise by the same step.
bool AreCountedAcross(std::vector<int> numbers) {
  std::erase_if(numbers, [](int number) { return number < 0; });
  if (numbers.size() < 3) return false;
  const int step = numbers[1] - numbers[0];
  const auto has_other_step = [step](int above, int below) { return below - above != step; };
  return step > 0 && std::ranges::adjacent_find(numbers, has_other_step) == numbers.end();
}

// "4", without a text of its own.
bool HoldsOnlyNumber(const CJXQDFLR_StatisticLine& line) {
  return !line.HasLabels() && !line.text.empty() && std::ranges::all_of(line.text, IsDigitOfAnyWidth);
}

// "3 write it down": as in a program, neither a dot nor a bracket stands behind the number.
bool HasWordBehindNumber(const CJXQDFLR_StatisticLine& line) {
  const auto word = std::ranges::find_if_not(line.text, IsDigitOfAnyWidth);
  return word != line.text.end() && base::MajorClassOf(*word) == base::MajorClass::Letter;
}

}  // namespace

void UnlabelNumbersInText(CJXQDFLR_TextBlockProcessorState& block) {
  std::vector<int> numbers;
  for (const auto& line : block.lines) numbers.push_back(NumberAtHead(*line));
  if (AreCountedAcross(numbers)) return;
  for (size_t i = 1; i < numbers.size(); ++i) {
    if (numbers[i] < 0 || !GoesOnWithText(*block.lines[i - 1], *block.lines[i])) continue;
    const auto counts_on = [&](int other) { return other >= 0 && std::abs(other - numbers[i]) == 1; };
    if (std::ranges::none_of(numbers, counts_on)) block.lines[i]->labels.clear();
  }
}

void LabelLoneNumbersInLists(CJXQDFLR_TextBlockProcessorState& block) {
  const auto& lines = block.lines;
  for (auto lone = lines.begin(); lone != lines.end(); ++lone) {
    if (!HoldsOnlyNumber(**lone)) continue;
    const auto is_item = [&](const auto& line) {
      return NumberAtHead(*line) >= 0 && HasWordBehindNumber(*line) &&
             FloatNearlyEqual(line->line_start, (*lone)->line_start, line->font_size);
    };
    const auto above = std::find_if(std::make_reverse_iterator(lone), lines.rend(), is_item);
    const auto below = std::find_if(lone + 1, lines.end(), is_item);
    if (above == lines.rend() || below == lines.end()) continue;
    const int number = (*lone)->text.GetInteger();
    if (NumberAtHead(**above) >= number || number >= NumberAtHead(**below)) continue;
    (*lone)->is_number_list = false;
    (*lone)->labels = (*above)->labels;
    for (LineLabel& label : (*lone)->labels) {
      if (!label.numbers.empty()) label.numbers = {number};
    }
  }
}

}  // namespace layout

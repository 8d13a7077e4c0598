/*
 * Reads a number or a lone letter at the start of the lines and tests whether these count up by
 * one. The search object finds the left edge of all lines and gathers values with the indices of
 * their rows, while a reader passed to it decides what a line says. Letters get one pass. Digits
 * get a second, stricter one when the first finds numbers that do not count up. Values may be left
 * in the result even when the test fails, so `count_up` must be asked first.
 */
#include "layout/generators/tables/fill/text/row_numbers.h"

#include "base/ascii.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Nine digits always fit into a 32-bit int, while ten may not.
constexpr int kMaxDigits = 9;

class RowNumberSearch {
 public:
  explicit RowNumberSearch(std::span<const TableGridBand> lines) : lines_(lines) {
    for (const TableGridBand& line : lines) {
      // `start_` begins as NaN, and std::fmin then returns the other value, so the first line that
      // is not empty sets it.
      if (!line.cross_extents.IsEmpty()) start_ = std::fmin(start_, line.cross_extents.Extent().lo);
    }
  }

  // `read` gives the number of a line, nothing for a line without one, and sets `failed` to end the search.
  template <class Read>
  bool Collect(RowNumbers& numbers, Read read) const {
    constexpr float kFarthest = 4;  // characters from the edge
    for (size_t i = 0; i < lines_.size(); ++i) {
      const TableGridBand& line = lines_[i];
      // With characters 10 wide and the edge at 50, a line that begins at 95 is skipped, since 45
      // > 40. If all lines are empty, `start_` stays NaN but is not used, as the emptiness is
      // tested first.
      if (line.cross_extents.IsEmpty() ||
          line.cross_extents.Extent().lo - start_ > kFarthest * line.char_width) {
        continue;
      }
      bool failed = false;
      const std::optional<int> number = read(line, failed);
      // What was gathered before the failure stays in `numbers`.
      if (failed) return false;
      if (!number) continue;
      numbers.values.push_back(*number);
      numbers.rows.push_back(static_cast<int>(i));
    }
    return numbers.values.size() >= 3;
  }

  // The numbered lines reach as far down as their share of all lines.
  bool AreSpreadOut(const RowNumbers& numbers) const {
    // Needs at least one row, so it may only be called after Collect() has returned true. If 5 of
    // 10 lines are numbered and all lines are 200 high, the numbered ones must reach over at least
    // 100.
    const float numbered = lines_[numbers.rows.front()].extent.hi - lines_[numbers.rows.back()].extent.lo,
                all = lines_.front().extent.hi - lines_.back().extent.lo;
    return !(numbered * static_cast<float>(lines_.size()) < all * static_cast<float>(numbers.rows.size()));
  }

 private:
  const std::span<const TableGridBand> lines_;
  float start_ = kNaN;
};

// 3, 4, 5 passes; 3, 4, 6 and 3, 4, 4 do not. An empty list would pass too, so the least count has
// to come from Collect().
bool CountUp(const std::vector<int>& values) {
  return std::ranges::adjacent_find(values, [](int a, int b) { return b != a + 1; }) == values.end();
}

// The text that the first character of the line belongs to.
const CJXQDFLR_TextElement* FirstTextOf(const TableGridBand& line) {
  const float start = line.cross_extents.Extent().lo;
  const CJXQDFLR_TextElement* first = nullptr;
  float least = std::numeric_limits<float>::infinity();
  for (const MeasuredChar& character : MeasuredChars(line.elements)) {
    const float distance = std::fabs(character.Box(Measure::kFontClipped).left - start);
    // Of two characters equally near, the first one stays. Without characters the result is null.
    if (!(distance < least)) continue;
    least = distance;
    first = character.text;
  }
  return first;
}

// Keeps its state from one Read() to the next, so that a number can be put together from several
// texts.
struct Number {
  int value = 0, digits = 0;
  bool has_ended = false;  // something else followed

  void Read(const CJXQDFLR_TextElement& text) {
    for (const MeasuredChar& character : MeasuredChars(text)) {
      // A character without area is neither a digit nor the end of the number.
      if (!character.Box(Measure::kFontClipped).HasArea()) continue;
      has_ended = !base::IsAsciiDigit(character.code_point);
      if (has_ended) return;
      // Further digits are counted but not added, so `value` cannot overflow, and the callers
      // refuse the number by its `digits`.
      if (++digits <= kMaxDigits) value = 10 * value + static_cast<int>(character.code_point - '0');
    }
  }
};

// Digits may be texts of their own. Nothing when a text follows too far away.
std::optional<Number> ReadAcrossTexts(TableGridBand line) {
  // Sorts the caller's copy, which is why the line is taken by value.
  SortBandTextElements({}, line);
  Number number;
  const CJXQDFLR_ContentElement* previous = nullptr;
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    // Measured before the element is read, so "1" with a text three characters behind it gives
    // nothing. Once something other than a digit has been read, the distance to later elements no
    // longer matters.
    if (previous && BoxOf(*element).left - BoxOf(*previous).right > 2 * line.char_width) return std::nullopt;
    previous = element;
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) number.Read(*text);
    if (number.has_ended) break;
  }
  return number;
}

}  // namespace

RowNumbers AreRowsLetterNumbered(std::span<const TableGridBand> lines) {
  RowNumbers numbers;
  if (lines.size() < 2) return numbers;
  const RowNumberSearch search(lines);
  const bool found = search.Collect(numbers, [](const TableGridBand& line, bool& failed) {
    const CJXQDFLR_TextElement* const text = FirstTextOf(line);
    const char32_t letter = text ? text->GetCharCodePoint(text->GetCharIntRange().begin) : 0;
    // One line near the edge that begins with anything but a single letter ends the whole search.
    // The returned value is then not used.
    failed = !text || text->GetCharCount() != 1 || !base::IsAsciiLetter(letter);
    return std::optional(static_cast<int>(letter));
  });
  // Letters compare by code: "A", "B", "C" are 65, 66, 67, but "Z" and "a" do not follow each
  // other.
  numbers.count_up = found && search.AreSpreadOut(numbers) && CountUp(numbers.values);
  return numbers;
}

RowNumbers AreRowsDigitNumbered(std::span<const TableGridBand> lines) {
  RowNumbers numbers;
  if (lines.size() < 2) return numbers;
  const RowNumberSearch search(lines);
  const bool found = search.Collect(numbers, [](const TableGridBand& line, bool& failed) {
    const CJXQDFLR_TextElement* const text = FirstTextOf(line);
    failed = !text;
    Number number;
    if (text) number.Read(*text);
    failed |= number.digits > kMaxDigits;
    // A line whose first text has no digit in front is passed over here, not refused.
    return number.digits > 0 ? std::optional(number.value) : std::nullopt;
  });
  if (!found || !search.AreSpreadOut(numbers)) return numbers;
  numbers.count_up = CountUp(numbers.values);
  if (numbers.count_up) return numbers;

  // Reached when there are enough numbers, well spread, that do not count up. If each digit is a
  // text of its own, 8, 9, 10, 11 was read as 8, 9, 1, 1. The old values must go, since Collect()
  // appends.
  numbers = {};
  numbers.count_up = search.Collect(numbers, [](const TableGridBand& line, bool& failed) {
    const std::optional<Number> number = ReadAcrossTexts(line);
    // In this pass each line near the edge must begin with a number.
    failed = !number || number->digits == 0 || number->digits > kMaxDigits;
    return number ? std::optional(number->value) : std::nullopt;
  }) && CountUp(numbers.values);
  return numbers;
}

}  // namespace layout

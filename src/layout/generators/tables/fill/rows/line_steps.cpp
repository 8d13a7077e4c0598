// Rows by the distances between baselines. Within a text that takes several lines these follow each other
// more closely than from one row to the next:
//
//   Bolt, galvanised     12    M8
//   or stainless
//
//   Nut                   7    M8
//
//   Washer, of brass
//   or nylon             31    M10

#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// How much further apart rows are than lines of one text.
constexpr float kClearStep = 1.2f;

// Nothing when a line holds something else than upright text.
std::optional<float> BaselineOf(const TableGridBand& line) {
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const CJXQ_Matrix matrix = text->GetMatrix();
    return matrix.b == 0 && matrix.c == 0 ? std::optional(matrix.f) : std::nullopt;
  }
  return std::nullopt;
}

// The texts of a column, one for each row.
using ColumnTexts = std::vector<CJXQDFLR_FloatRange>;  // from the top

// Cuts a column at its widest steps.
std::optional<ColumnTexts> GroupBySteps(const TextRows& lines, size_t count) {
  constexpr size_t kFewestRows = 3;
  const std::optional<std::vector<float>> steps = MeasureLineSteps(lines);
  if (!steps || count < kFewestRows || lines.size() <= count) return std::nullopt;
  std::vector<float> sorted = *steps;
  std::ranges::sort(sorted, std::greater());
  const float between_rows = sorted[count - 2], within = sorted[count - 1];
  if (between_rows < kClearStep * within) return std::nullopt;
  ColumnTexts texts{lines.front().extent};
  for (size_t i = 1; i < lines.size(); ++i) {
    if ((*steps)[i - 1] >= between_rows) {
      texts.push_back(lines[i].extent);
    } else {
      texts.back().Union(lines[i].extent);
    }
  }
  return texts;
}

// What stands next to a place between two rows, in one column.
struct Neighbours {
  const TableGridBand *above = nullptr, *below = nullptr;
};
Neighbours NeighboursOf(const TextRows& lines, float place) {
  Neighbours found;
  for (const TableGridBand& line : lines) {
    if (line.extent.Center() > place) found.above = &line;
    if (line.extent.Center() < place && !found.below) found.below = &line;
  }
  return found;
}

bool BeginsWithSmallLetter(const TableGridBand& line) {
  const CJXQ_WideString text = GetBandText(line);
  return !text.IsEmpty() && GetCharClass(text[0]) == base::CharClass::LowerLetter;
}
bool EndsSentence(const TableGridBand& line) {
  const CJXQ_WideString text = GetBandText(line);
  return !text.IsEmpty() && IsOneOf(text[text.GetLength() - 1], U".!?");
}

// Whether each row ends with a sentence, and some of these take several lines.
bool HasSentencesInRows(const TextRows& lines, std::span<const float> places) {
  bool goes_on = false;
  for (size_t i = 0; i < lines.size(); ++i) {
    const bool is_last = i + 1 == lines.size() || std::ranges::any_of(places, [&](float place) {
                           return lines[i + 1].extent.Center() < place && place < lines[i].extent.Center();
                         });
    if (is_last && !EndsSentence(lines[i])) return false;
    goes_on = goes_on || (!is_last && BeginsWithSmallLetter(lines[i + 1]));
  }
  return goes_on;
}

// Rows of which all texts take several lines:
//
//   The boats lie in the    Each farm sends one
//   harbour all winter.     man and one cart.
//
//   We save time, since     It takes some weeks
//   nobody has to wait.     to learn.
//
// They are further apart than lines in all columns. Where all lines are as far apart, a row begins where all
// columns begin a sentence.
std::vector<float> FindRowsOfSentences(const StripRows& rows, std::span<const TextRows> columns) {
  float least = std::numeric_limits<float>::max();
  for (const TextRows& column : columns) {
    const std::optional<std::vector<float>> steps = MeasureLineSteps(column);
    if (!steps || steps->empty()) return {};
    least = std::min(least, std::ranges::min(*steps));
  }
  const auto find_places = [&](auto parts_rows) {
    std::vector<float> places;
    for (const RangeGap& gap : Gaps(rows.lines)) {
      const auto begins_row = [&](const TextRows& column) {
        return parts_rows(NeighboursOf(column, gap.range.Center()), gap);
      };
      if (std::ranges::all_of(columns, begins_row)) places.push_back(gap.range.Center());
    }
    return places;
  };
  std::vector<float> places = find_places([&](const Neighbours& lines, const RangeGap&) {
    return !lines.above || !lines.below ||
           *BaselineOf(*lines.above) - *BaselineOf(*lines.below) >= kClearStep * least;
  });
  if (places.empty()) {
    places = find_places([](const Neighbours& lines, const RangeGap& gap) {
      if (!lines.above || !lines.below || !EndsSentence(*lines.above)) return false;
      const float next = lines.below->extent.Center();
      return gap.before.ContainsValue(next) || gap.after.ContainsValue(next);
    });
  }
  const bool have_sentences = std::ranges::all_of(
      columns, [&](const TextRows& column) { return HasSentencesInRows(column, places); });
  return have_sentences ? places : std::vector<float>();
}

}  // namespace

std::optional<std::vector<float>> MeasureLineSteps(const TextRows& lines) {
  std::vector<float> steps;
  std::optional<float> above;
  for (const TableGridBand& line : lines) {
    const std::optional<float> baseline = BaselineOf(line);
    if (!baseline || (above && *baseline >= *above)) return std::nullopt;
    if (above) steps.push_back(*above - *baseline);
    above = baseline;
  }
  return steps;
}

bool AreLinesEvenlySpaced(const TextRows& lines) {
  const std::optional<std::vector<float>> steps = MeasureLineSteps(lines);
  if (!steps || steps->empty()) return false;
  const auto [least, most] = std::ranges::minmax(*steps);
  return most < kClearStep * least;
}

bool BuildRowsFromLineSteps(Fill& fill, const StripRows& rows) {
  std::vector<TextRows> columns;
  for (const Area& column : rows.strip.Columns()) {
    if (!column.Text().empty()) columns.push_back(column.Text());
  }
  if (columns.size() < 2) return false;
  constexpr std::string_view kRule = "rows are further apart than their lines";
  if (const std::vector<float> places = FindRowsOfSentences(rows, columns); !places.empty()) {
    ProposeNewRows(fill, rows.strip, places, rows.character.height, kRule);
    return true;
  }
  const auto wrapped = std::ranges::max_element(columns, {}, &TextRows::size);
  size_t count = 0;
  for (const TextRows& column : columns) {
    if (&column != &*wrapped) count = std::max(count, column.size());
  }
  const std::optional<ColumnTexts> texts = GroupBySteps(*wrapped, count);
  if (!texts) return false;
  // Each row has one line in the other columns, or none.
  for (const TextRows& column : columns) {
    if (&column == &*wrapped) continue;
    auto text = texts->begin();
    for (const TableGridBand& line : column) {
      text = std::find_if(text, texts->end(), [&](const CJXQDFLR_FloatRange& extent) {
        return extent.ContainsValue(line.extent.Center());
      });
      if (text == texts->end()) return false;
      ++text;
    }
  }
  std::vector<float> places;
  for (size_t i = 1; i < count; ++i) places.push_back(((*texts)[i - 1].lo + (*texts)[i].hi) / 2);
  ProposeNewRows(fill, rows.strip, places, rows.character.height, kRule);
  return true;
}

}  // namespace layout

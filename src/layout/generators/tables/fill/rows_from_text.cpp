// A ruled table may leave out lines between rows. Where the texts of all columns stand side by side, each
// line of text is a row:
//
//   +-----+--------+-------+
//   | 1   | Bolt   |    12 |
//   | 2   | Nut    |     7 |
//   +-----+--------+-------+

#include <set>

#include "base/numbers.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/column_agreement.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"
#include "layout/generators/tables/fill/ruling_completion.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Most lines are as long as the first one, or begin much further right.
bool AreLinesOfOneText(const TextRows& lines, size_t column_lines) {
  constexpr float kLong = 0.9f;
  constexpr int kFewCharacters = 6;
  const TableGridBand& first = lines.front();
  const CJXQDFLR_FloatRange extent = first.cross_extents.Extent();
  const float length = kLong * extent.Length();
  int long_lines = 1, short_lines = 0;
  for (const TableGridBand& line : std::span(lines).subspan(1)) {
    const CJXQDFLR_FloatRange own = line.cross_extents.Extent();
    // A line without a valid extent also answers yes, so the guarded caller draws no rows from
    // text it cannot measure. The same goes for a line that begins more than two characters to the
    // right of the first one.
    if (!own.IsValid() || own.lo - extent.lo > 2 * first.char_width) return true;
    ++(own.Length() <= kLong * length ? short_lines : long_lines);
  }
  return base::CeilToInt(length / first.char_width) > kFewCharacters && short_lines < long_lines &&
         (column_lines < 5 || !AreBandsAlignedAtTableEdge(lines, TextEnd::kStart, InnerGaps::kRefused));
}

// The first column leaves a tall gap that others fill: its texts span several rows.
bool HasSpanningTitles(const CJXQDFLR_RangeList& first, const CJXQDFLR_RangeList& all) {
  if (first.Count() == all.Count()) return false;
  // One and a half times the mean height of a line in all columns: four lines that cover 40
  // together make 15 the least height of a tall gap.
  const float tall = 1.5f * all.TotalLength() / static_cast<float>(all.Count());
  for (const RangeGap& gap : Gaps(first)) {
    // The gaps are read in order, and a low one ends the search before any later gap is looked at.
    // Tall gaps that hold no whole line of another column are passed over.
    if (gap.Width() < tall) return false;
    const auto line = std::ranges::lower_bound(all.Stored(), gap.range.lo, {}, &CJXQDFLR_FloatRange::lo);
    if (line != all.Stored().end() && gap.range.Contains(*line)) return true;
  }
  return false;
}

// Each column has a line of text at the same heights, and these fill the height evenly. Lines of one cell
// stand closer.
bool AreLinesRows(const std::vector<Area>& columns, const CJXQDFLR_RangeList& all, const Area& part) {
  constexpr float kApart = 1.5f, kEven = 0.95f;
  const std::optional<CJXQDFLR_Rect> box = part.PageBox();
  if (!box || all.Count() < 2 || columns.size() < 2 || HaveOnlyLongTexts(columns)) return false;
  // The union must have as many lines as each column. If one of three lines stood at its own
  // height in some column, the union would have four and the test would fail.
  if (!std::ranges::all_of(columns, [&](const Area& column) {
        return column.Content(Axis::Y).Count() == all.Count() && std::ssize(column.Text()) == all.Count();
      })) {
    return false;
  }
  // Lines that touch each other make one here, and have no single baseline.
  const TextRows& texts = columns.front().Text();
  const bool are_single = std::ranges::all_of(
      texts, [](const TableGridBand& line) { return line.extent.Length() < 2 * line.char_height; });
  // Baselines come first, and the margins below decide when a step cannot be measured or lines
  // have merged. In a box 100 high, five lines whose smallest step is 20 give 100, which is over
  // 95. With a smallest step of 12 they give 60, so they stand too close to be rows.
  if (const auto steps = MeasureLineSteps(texts); steps && are_single) {
    return static_cast<float>(all.Count()) * std::ranges::min(*steps) > kEven * box->Height();
  }
  const float margin = std::min(all.Extent().lo - box->bottom, box->top - all.Extent().hi);
  // With a margin of 4 between the text and the nearer edge of the box, the smallest gap between
  // lines must be over 6.
  return all.ExtremeGap(Extreme::kSmallest) > kApart * margin;
}

// Adds a line between all lines of text.
bool AddRowsBetweenAll(Fill& fill, const Area& part, const CJXQDFLR_RangeList& lines) {
  for (const RangeGap& gap : Gaps(lines)) {
    const float place = gap.range.Center();
    const std::optional<int> position = PixelLineAt(fill.lines, kRowLines, place);
    if (!position) return false;
    AddRow(fill, *position, place, part.Span(Axis::X), "each column has these lines of text");
  }
  fill.lines.SortLines();
  return true;
}

// The first line stands further out than the next rows, which have numbers.
template <class HasNumber>
bool HeadsGroup(std::span<const TableGridBand> lines, HasNumber has_number) {
  constexpr int kFewestRows = 2;
  const auto begin = [](const TableGridBand& line) { return line.cross_extents.Extent().lo; };
  const float further_in = begin(lines.front()) + lines.front().char_width / 2;
  int rows = 0;
  for (size_t i = 1; i < lines.size() && rows < kFewestRows; ++i) {
    // Lines without a number are passed over, not counted, so a label that wraps does not end the
    // group. A heading needs two numbered lines below it, both at least half a character further
    // in.
    if (!has_number(lines[i])) continue;
    if (begin(lines[i]) < further_in) return false;
    ++rows;
  }
  return rows == kFewestRows;
}

// Where some of the columns have a line between their rows.
std::set<int> InnerRowLines(const std::vector<Area>& columns) {
  std::set<int> lines;
  for (const Area& column : columns) {
    const std::vector<int>& own = column.Lines(kRowLines);
    // The first and last entries are the edges of the column, so two entries mean that nothing
    // divides it.
    if (own.size() > 2) lines.insert(own.begin() + 1, own.end() - 1);
  }
  return lines;
}

}  // namespace

// Answers yes if the lines of each cell, except its last, are longer than 0.65 of the cell's width
// and than 12 characters, as in text that wraps. The last line may end anywhere, so a cell of one
// line passes unmeasured.
bool HaveOnlyLongTexts(const std::vector<Area>& cells) {
  constexpr float kFull = 0.65f;
  constexpr float kLong = 12;  // characters
  return std::ranges::all_of(cells, [](const Area& cell) {
    const float width = cell.PageBox().value_or(CJXQDFLR_Rect{}).Width();
    const TextRows& lines = cell.Text();
    // The max keeps the subtraction from going below zero for a cell without text, where first(0)
    // then measures nothing.
    return std::ranges::all_of(std::span(lines).first(std::max<size_t>(lines.size(), 1) - 1),
                               [width](const TableGridBand& line) {
                                 const float length = line.cross_extents.Extent().Length();
                                 return length > kFull * width && length > kLong * line.char_width;
                               });
  });
}

// The first column must have a line for each line of the part, and more than half of the other
// filled columns must hold nothing but numbers. All places are collected before the first AddRow,
// so a false answer comes before any row is added.
bool AddRowsBetweenNumbers(Fill& fill, const Area& part) {
  const std::vector<Area> columns = part.Columns();
  const TextRows& lines = part.Text();
  if (lines.size() < 2 || columns.size() < 3 || columns.front().Text().size() != lines.size()) return false;
  CJXQDFLR_RangeList numbers;
  int filled = 0, with_numbers = 0;
  for (const Area& column : std::span(columns).subspan(1)) {
    if (column.Text().empty()) continue;
    ++filled;
    if (!std::ranges::all_of(
            column.Text(), [](const TableGridBand& line) { return IsNumberWithoutWords(GetBandText(line)); }))
      continue;
    ++with_numbers;
    for (const TableGridBand& line : column.Text()) numbers.InsertRange(line.extent);
  }
  const auto has_number = [&](const TableGridBand& line) {
    // The centre of the line is tested, so a number may stand slightly higher or lower than its
    // label.
    return numbers.ContainsRange(CJXQDFLR_FloatRange::At(line.extent.Center()));
  };
  for (size_t i = 0; i < lines.size(); ++i) {
    // A line without a number may go on with the label above.
    if (!has_number(lines[i]) && !HeadsGroup(std::span(lines).subspan(i), has_number)) return false;
  }
  // Two number columns out of three filled ones are enough (4 > 3), but one out of two is not (2
  // <= 2).
  if (2 * with_numbers <= filled) return false;
  const std::set<int> drawn = InnerRowLines(columns);
  std::map<int, float> found;  // places on the page by their pixel line
  bool has_new = false;
  for (size_t i = 1; i < lines.size(); ++i) {
    const float place = (lines[i - 1].extent.lo + lines[i].extent.hi) / 2;
    const std::optional<int> position = PixelLineAt(fill.lines, kRowLines, place);
    if (!position) return false;
    // A line that only some columns have goes on through the others.
    const auto near = drawn.lower_bound(*position - 1);
    const bool is_drawn = near != drawn.end() && *near <= *position + 1;
    has_new |= !is_drawn;
    found.emplace(is_drawn ? *near : *position,
                  is_drawn ? fill.lines.PagePosition(kRowLines, *near).value_or(place) : place);
  }
  // Where all rows have their lines, cells without them span several.
  if (!has_new) return false;
  for (const auto& [position, place] : found)
    AddRow(fill, position, place, part.Span(Axis::X), "lines of numbers");
  fill.lines.SortLines();
  return true;
}

// Puts one line in the middle of each gap, unless the text below it continues a row. False means
// that no place was found, or that one has no pixel line; no row has been added then.
bool AddRowsBetweenLines(Fill& fill, const Area& part, const CJXQDFLR_RangeList& lines) {
  constexpr float kWide = 3;  // times the height of both lines: then there is an empty row
  std::vector<CJXQDFLR_FloatRange> continuations;
  for (const TableGridBand& line : SplitSpanningBands(fill, part).others)
    continuations.push_back(line.along_extents.Extent());
  std::ranges::sort(continuations, {}, &CJXQDFLR_FloatRange::lo);
  const auto goes_on = [&](const CJXQDFLR_FloatRange& line) {
    const auto same = std::ranges::lower_bound(continuations, line.lo - 1e-6f, {}, &CJXQDFLR_FloatRange::lo);
    return same != continuations.end() && same->NearlyEqual(line);
  };

  std::map<int, float> found;  // places on the page by their pixel line
  for (const RangeGap& gap : Gaps(lines)) {
    const float lower = gap.before.Length(), upper = gap.after.Length();
    std::vector<float> places;
    // Here the lines are set half a text height away from each neighbour, and the space between
    // them becomes the empty row. With texts 10 high and a gap from 100 to 170, 70 is over 60 and
    // the places are 105 and 165. Continuations are not asked about in this case.
    if (gap.Width() > kWide * (lower + upper)) {
      places = {gap.range.lo + 0.5f * lower, gap.range.hi - 0.5f * upper};
    } else if (!goes_on(gap.before)) {
      places = {gap.range.Center()};
    }
    for (const float place : places) {
      const std::optional<int> position = PixelLineAt(fill.lines, kRowLines, place);
      if (!position) return false;
      found.emplace(*position, place);
    }
  }
  for (const auto& [position, place] : found)
    AddRow(fill, position, place, part.Span(Axis::X), "lines of text side by side");
  fill.lines.SortLines();
  return !found.empty();
}

// With guard set, the lines must also pass AreLinesOfOneText and AreRowListsColumnConsistent
// before they count as rows. SplitRowsOfRuledRegion sets it, SplitRowsUnderHeaderStrip does not.
bool InsertRowSeparatorsByTextLines(Fill& fill, const Area& part, bool guard) {
  constexpr int kLeastHeight = 8;  // pixels
  std::vector<Area> columns = part.Columns();
  if (guard && part.box().y > 0) {
    const CJXQDFLR_RangeList lines = part.Content(Axis::Y);
    if (AreLinesRows(columns, lines, part)) return AddRowsBetweenAll(fill, part, lines);
  }
  if (part.Height() < kLeastHeight) return false;
  while (!columns.empty() && columns.front().Text().empty()) {
    // Leading columns without text are dropped while at least five are left, so four or more
    // remain. A strip at the top edge keeps them and is given up. Dropping one turns the guard on,
    // whatever the caller asked for.
    if (part.box().y == 0 || columns.size() < 5) return false;
    columns.erase(columns.begin());
    guard = true;
  }
  if (columns.size() < 2) return false;
  const Area& first = columns.front();
  // New lines span the remaining columns and do not run into the dropped ones.
  const Area region = part.Part(Axis::X, {first.box().x, columns.back().Span(Axis::X).end});

  const TextRows& texts = first.Text();
  if (AreTextBandsWrappedParagraph(fill.lines, texts, &first.box()) ||
      (texts.size() == 2 && !AreBandsSimilarSeparateLines(texts[0], texts[1])) ||
      texts.front().cross_extents.IsEmpty() || (guard && AreLinesOfOneText(texts, columns.size() + 1))) {
    return false;
  }
  std::vector<CJXQDFLR_RangeList> lists;
  std::vector<int> counts;
  for (const Area& column : columns) {
    const CJXQDFLR_RangeList& lines = column.Content(Axis::Y);
    // Columns without content count as zero here but get no entry in lists, so the two may differ
    // in length.
    counts.push_back(lines.Count());
    if (!lines.IsEmpty()) lists.push_back(lines);
  }
  const CJXQDFLR_RangeList all = UnionOf(lists);
  if (lists.empty() || (guard && !AreRowListsColumnConsistent(all, lists, counts))) return false;
  if (HasSpanningTitles(lists.front(), all)) {
    FillRows(fill, region);
    // True here means that the strip has been handed over, not that a line was added.
    return true;
  }
  return AddRowsBetweenLines(fill, region, all);
}

}  // namespace layout

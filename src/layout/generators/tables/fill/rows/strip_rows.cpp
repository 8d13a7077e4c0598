#include "layout/generators/tables/fill/rows/strip_rows.h"

#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// A low strip at the top of a part that goes on below it for more than this share of its height.
bool IsThinHeader(const Fill& fill, const Area& strip, float least_body) {
  const PixelRect &box = strip.box(), &part = fill.pass_box;
  const bool is_open_table =
      fill.IsBorderless() && box.y == 0 && !fill.lines.Lengths(kRowLines).contains(box.Rows().end);
  return box.height <= kLowHeader && !part.IsEmpty() && box.y == part.y && !is_open_table &&
         static_cast<float>(part.height - box.height) > least_body * static_cast<float>(box.height);
}

// Titles of several lines, each in its own column. Rows would have numbers, and as much room between them as
// there is above and below them together.
//
//   -----------------------------
//               Fresh     Sold
//     Harbour   catch     boats
//              (tonnes)
//   -----------------------------
bool IsRowOfTitles(const StripRows& rows) {
  constexpr float kClose = 0.9f;
  const std::optional<CJXQDFLR_Rect> box = rows.strip.PageBox();
  const std::vector<Area> columns = rows.strip.Columns();
  if (!box || columns.size() < 2) return false;
  const float room = box->Height() - rows.lines.Extent().Length();
  if (rows.lines.ExtremeGap(Extreme::kLargest) > kClose * room) return false;
  size_t in_columns = 0;
  for (const Area& column : columns) {
    for (const TableGridBand& line : column.Text()) {
      if (IsNumberWithoutWords(GetBandText(line))) return false;
    }
    in_columns = std::max(in_columns, column.Text().size());
  }
  return in_columns == rows.strip.Text().size();
}

// All lines of text between two rules stand in one column, and close to each other, as a long question beside
// empty boxes does. Where the rows are ruled, they are one text.
//
//   +------------------+--------+--------+
//   | Do you know the  |        |        |
//   | harbour's rules? |        |        |
//   +------------------+--------+--------+
bool IsLoneTextOfRuledRow(const Fill& fill, const StripRows& rows) {
  constexpr size_t kFewestRules = 4;  // around a head and two rows
  const RunMap& rules = fill.lines.Lengths(kRowLines);
  const CJXQDFLR_IntRange span = rows.strip.Span(Axis::Y);
  return !fill.IsBorderless() && rules.size() >= kFewestRules && rules.contains(span.begin) &&
         rules.contains(span.end) && rows.lines.ExtremeGap(Extreme::kLargest) < rows.character.height &&
         std::ranges::count_if(rows.strip.Columns(),
                               [](const Area& column) { return !column.Text().empty(); }) == 1;
}

// Several lines between two rules are one row where all texts run on.
bool IsRuledRowOfLongTexts(const Fill& fill, const Area& strip) {
  const RunMap& rules = fill.lines.Lengths(kRowLines);
  const CJXQDFLR_IntRange span = strip.Span(Axis::Y);
  const std::vector<Area> cells = strip.Columns();
  return !fill.IsBorderless() && rules.contains(span.begin) && rules.contains(span.end) && cells.size() > 1 &&
         std::ranges::any_of(cells, [](const Area& cell) { return cell.Text().size() > 1; }) &&
         HaveOnlyLongTexts(cells);
}

struct LineGaps {
  int count = 0;
  float typical = 0;
};

// The gaps between lines of text, without those that are much wider than most. `narrow` ones do not count.
LineGaps MeasureLineGaps(const StripRows& rows, float narrow, bool skips_narrow) {
  constexpr float kLopsided = 0.25f;
  constexpr int kFewPixelRows = 9;
  std::vector<float> sizes;
  float sum = 0;
  for (const RangeGap& gap : Gaps(rows.lines)) {
    const float shorter = std::min(gap.before.Length(), gap.after.Length());
    if (gap.Width() < narrow && (skips_narrow || shorter < narrow)) continue;
    sizes.push_back(gap.Width());
    sum += gap.Width();
  }
  if (sizes.empty()) return {};
  std::ranges::sort(sizes);
  const float least = sizes.front();
  const auto mean = [&] { return sum / static_cast<float>(sizes.size()); };
  float typical = mean();
  while (std::fabs((least + sizes.back()) / 2 - typical) > kLopsided * typical) {
    for (const float most = sizes.back(); !sizes.empty() && sizes.back() == most; sizes.pop_back())
      sum -= most;
    if (sizes.empty()) break;
    typical = mean();
  }
  if (sizes.size() == 2) {
    const float most = sizes.back();
    if (most > 2 * least) typical = least;
    CJXQDFLR_IntRangeSet covered;
    for (const RowContent::Entry& entry : rows.strip.content().In(rows.strip.Span(Axis::Y)))
      covered.Insert(entry.rows);
    if (covered.TotalLength() <= kFewPixelRows && rows.strip.Width() > 4 * rows.strip.Height() &&
        least < rows.character.height && most > 1.5f * least) {
      typical = most;
    }
  }
  return {static_cast<int>(sizes.size()), typical};
}

// The lines stand as close as those of a paragraph.
bool AreLinesTight(const StripRows& rows, const LineGaps& gaps) {
  const CharSize& character = rows.character;
  const float least = ExceedsRatio135(character.height, character.width) ? 0.15f : 0.25f;
  return (gaps.count == 1 && gaps.typical < 0.67f * character.height) ||
         gaps.typical < least * character.height;
}

// From now on only lines that begin a row count as such. Returns those that lie between them; below the last
// row, the room between lines is remembered as no place for a separator.
std::vector<CJXQDFLR_FloatRange> TakeRowStarts(Fill& fill, const RowStarts& starts, StripRows& rows) {
  rows.lines.Clear();
  for (const TableGridBand& line : starts.starts) rows.lines.InsertRange(line.along_extents.Extent());
  std::vector<CJXQDFLR_FloatRange> continuations;
  float foot = rows.lines.Extent().lo;
  for (const TableGridBand& line : starts.others) {
    const CJXQDFLR_FloatRange extent = line.along_extents.Extent();
    if (extent.hi < foot) {
      const float between = extent.hi + (foot - extent.hi) / 2;
      fill.closed_places[kRowLines][rows.strip.Span(Axis::X)].insert(between);
      foot = extent.lo;
    } else {
      continuations.push_back(extent);
    }
  }
  return continuations;
}

}  // namespace

std::optional<Area> BuildStripRowSeparators(Fill& fill, const Area& strip) {
  constexpr float kNoSize = 1e-6f;
  const auto finish = [&]() -> std::optional<Area> {
    Finish(fill, kRowLines, strip);
    return std::nullopt;
  };
  if (AddRowRulingsFromFirstColumn(fill, strip) || AddRowsBetweenNumbers(fill, strip)) return std::nullopt;
  if (fill.region().kind != TableKind::kRuled &&
      BuildRowsFromNumbers(fill, strip, strip.Characters().value_or(CharSize()).height))
    return finish();
  StripGate gate = PreCheckStrip(fill, strip);
  if (gate.narrower) return std::move(gate.narrower);
  if (gate.answer == StripAnswer::kFinished) return finish();
  const std::optional<CharSize> character = strip.Characters();
  if (gate.answer == StripAnswer::kLeft) {
    const bool has_rows =
        character && BuildRowsFromLineSteps(fill, {strip, strip.Content(Axis::Y), *character});
    return has_rows ? finish() : std::nullopt;
  }
  if (!CheckStripAgainstRuledStrips(fill, strip))
    return fill.edition() == Edition::Lite ? finish() : std::nullopt;

  if (!character || std::min(character->width, character->height) < kNoSize) return std::nullopt;
  StripRows rows{strip, strip.Content(Axis::Y), *character};
  if (rows.lines.Count() < 2) return std::nullopt;
  if (IsLoneTextOfRuledRow(fill, rows) || IsRuledRowOfLongTexts(fill, strip)) return finish();
  if ((rows.lines.Count() == 2 && IsThinHeader(fill, strip, 1.5f)) ||
      (IsThinHeader(fill, strip, 0.5f) && IsRowOfTitles(rows))) {
    return finish();
  }

  if (BuildRowsFromLineSteps(fill, rows)) return finish();

  const std::optional<ColumnHints> hints = AssessStripColumns(rows);
  if (!hints) return std::nullopt;
  const bool skips_narrow = !hints->have_all_rows && !fill.IsBorderless();
  const float least_gap = std::max(0.25f * fill.lines.section_pixel(), 0.1f * character->height);
  const LineGaps gaps = MeasureLineGaps(rows, least_gap, skips_narrow);
  if (gaps.typical == 0) return std::nullopt;
  if (skips_narrow && AreLinesTight(rows, gaps)) return finish();
  rows.line_gap = gaps.typical;

  if (!hints->have_all_rows && BuildRowGridFromColumnBands(fill, rows)) return std::nullopt;
  if (hints->has_finer_first && BuildRowsFromSubTable(fill, rows, least_gap)) return std::nullopt;
  const std::optional<CJXQDFLR_Rect> box = strip.PageBox();
  if (!box) return std::nullopt;

  GapSearch search{.box = *box, .skips_narrow = skips_narrow};
  if (const RowStarts starts = SplitSpanningBands(fill, strip))
    search.continuations = TakeRowStarts(fill, starts, rows);
  search.checks_drawn_lines = !DoColumnsShareRowDivision(strip, &rows.lines);
  std::vector<float> places = ProposeRowSeparators(fill, rows, search);
  CompleteRowSeparators(rows, fill.edition(), places);
  std::ranges::sort(places);
  if (places.empty() || (!hints->has_finer_first && !AcceptStripRowSeparators(fill, strip, places)))
    return finish();
  ProposeNewRows(fill, strip, places, rows.line_gap, "gaps between lines of text");
  return std::nullopt;
}

}  // namespace layout

// Finds the header by how its lines meet the rule below it: the first part of table_layout.h.

#include "layout/generators/tables/fill/line_queries.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// How far down the header may reach. It counts from the top of the table, not from that of the box.
int LowestHeaderRow(const PixelRect& box) { return box.height < 56 ? box.height / 2 : 28; }

bool IsHeaderRow(const PixelRect& box, int row) {
  return box.y < row && row <= LowestHeaderRow(box) && box.Rows().end - row >= 2;
}

int KnownHeight(CJXQDFLR_IntRange known) { return known.IsValid() ? known.Length() : 0; }

// Rules between rows that run through the box, or nearly.
std::vector<int> LongRows(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box) {
  constexpr float kNearlyAll = 0.95f;
  return LinesWhere(lines.Lengths(kRowLines), [&](int length) {
    return static_cast<float>(length) >= kNearlyAll * static_cast<float>(box.width);
  });
}

// Columns that lie well inside the box.
bool IsInner(const PixelRect& box, int column) {
  return column >= box.x + 2 && column <= box.Columns().end - 2;
}

// The known band is still closed by column lines that end with it.
bool IsConfirmed(const LineRuns& columns, const PixelRect& box, CJXQDFLR_IntRange known) {
  if (!known.IsValid()) return false;
  size_t ends_there = 0, meets = 0;
  for (const auto& [column, runs] : columns) {
    if (column < box.x - 1 || column > box.Columns().end + 1) continue;
    const bool ends = AreBeside(runs.Extent().end, known.end);
    ends_there += ends;
    meets += ends || runs.ContainsRange(CJXQDFLR_IntRange::At(known.end));
  }
  return ends_there >= 2 && columns.size() - meets <= 1;
}

}  // namespace

//  | a | b |
//  +-------+   The lines between columns stop at the rule.
//  |       |
std::optional<CJXQDFLR_IntRange> TestVerticalsEndAtRule(const CJXQDFLR_BorderInfoData& lines,
                                                        const PixelRect& box, CJXQDFLR_IntRange known) {
  const LineRuns& columns = lines.GetLinePixelSet(kColumnLines);
  if (2 * KnownHeight(known) > box.height || columns.empty()) return std::nullopt;
  if (IsConfirmed(columns, box, known)) return known;

  const std::vector<int> rules = LongRows(lines, box);
  std::optional<int> row;
  for (const auto& [column, runs] : columns) {
    if (!IsInner(box, column)) continue;
    if (runs.Count() != 1) return std::nullopt;
    const int end = runs.At(0).end;
    if (!row) {
      const auto rule = std::ranges::find_if(rules, [&](int other) { return AreBeside(end, other); });
      if (rule == rules.end()) return std::nullopt;
      row = *rule;
    }
    if (!AreBeside(end, *row)) return std::nullopt;
  }
  return row && IsHeaderRow(box, *row) ? std::optional(CJXQDFLR_IntRange{box.y, *row}) : std::nullopt;
}

//  |       |
//  +-------+   All lines between columns meet the rule, or begin at it.
//  | a | b |
std::optional<CJXQDFLR_IntRange> TestVerticalsMeetRule(const CJXQDFLR_BorderInfoData& lines,
                                                       const PixelRect& box, CJXQDFLR_IntRange known) {
  constexpr size_t kSeveral = 4;
  const LineRuns& columns = lines.GetLinePixelSet(kColumnLines);
  if (2 * KnownHeight(known) > box.height || columns.empty()) return std::nullopt;

  const std::vector<int> rules = LongRows(lines, box);
  const auto inner_rule = std::ranges::find_if(
      rules, [&](int row) { return std::abs(row - box.y) >= 2 && std::abs(box.Rows().end - row) >= 2; });
  std::optional<int> row;
  std::vector<int> meeting;
  for (const auto& [column, runs] : columns) {
    if (!IsInner(box, column)) continue;
    if (row && *row > 0) {
      const CJXQDFLR_IntRange extent = runs.Extent(), inner{extent.begin + 1, extent.end - 1};
      if (inner.IsValid() && CJXQDFLR_IntRange{*row, box.Rows().end}.Contains(inner)) continue;
    }
    if (inner_rule == rules.end()) return std::nullopt;
    const CJXQDFLR_IntRange run = runs.At(0);
    const bool meets =
        (run.end > *inner_rule && *inner_rule - run.begin >= 2) || AreBeside(*inner_rule, run.end);
    if (!meets) return std::nullopt;
    row = *inner_rule;
    meeting.push_back(column);
  }
  if (!row || meeting.size() < kSeveral || !IsHeaderRow(box, *row)) return std::nullopt;

  const PixelRect header{box.x, box.y, box.width, *row - box.y};
  if (header.height > kLowHeader) {
    // A tall band must be divided by rows somewhere, or it is a row like the others.
    const std::vector<int> cells = CollectLinesInRect(lines, kColumnLines, header);
    bool is_divided = false;
    for (size_t i = 1; i < cells.size() && cells.size() >= 3 && !is_divided; ++i)
      is_divided = !IsSingleBox(lines, {cells[i - 1], header.y, cells[i] - cells[i - 1], header.height});
    if (!is_divided) return std::nullopt;
  }
  const bool all_meet = std::ranges::all_of(columns, [&](const auto& line) {
    const bool is_side = std::abs(line.first - box.x) < 2 || std::abs(box.Columns().end - line.first) < 2;
    return is_side || std::ranges::any_of(meeting, [&](int column) { return AreBeside(column, line.first); });
  });
  return all_meet ? std::optional(header.Rows()) : std::nullopt;
}

std::optional<CJXQDFLR_IntRange> TestColumnStrips(const CJXQDFLR_BorderInfoData& lines,
                                                  const PixelRect& box) {
  std::vector<int> columns;
  for (const auto& [column, runs] : lines.GetLinePixelSet(kColumnLines)) {
    if (AreBeside(column, box.x) || AreBeside(column, box.Columns().end) ||
        (AreBeside(runs.At(0).begin, box.y) && AreBeside(runs.At(0).end, box.Rows().end))) {
      columns.push_back(column);
    }
  }
  // The first strip holds the titles of rows, and may look different.
  std::optional<CJXQDFLR_IntRange> common;
  for (size_t i = 2; i < columns.size(); ++i) {
    const PixelRect strip{columns[i - 1], box.y, columns[i] - columns[i - 1], box.height};
    std::optional<CJXQDFLR_IntRange> band = TestVerticalsEndAtRule(lines, strip);
    if (!band) band = TestVerticalsMeetRule(lines, strip);
    if (!band || band->Length() > kLowHeader || (common && *band != *common)) return std::nullopt;
    common = band;
  }
  return common;
}

std::optional<CJXQDFLR_IntRange> MatchesAnyCellTest(const CJXQDFLR_BorderInfoData& lines,
                                                    const PixelRect& box, CJXQDFLR_IntRange known) {
  if (const auto band = TestVerticalsEndAtRule(lines, box, known)) return band;
  if (const auto band = TestVerticalsMeetRule(lines, box, known)) return band;
  return TestColumnStrips(lines, box);
}

}  // namespace layout

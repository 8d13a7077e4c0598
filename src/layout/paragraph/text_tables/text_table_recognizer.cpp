/*
 * Decides whether a range of lines is a table whose columns are parted by blank space alone, and
 * makes a record with its grid if so. CreateRecord measures the range into facts_, which the later
 * checks read, then runs the lasting vetoes, the tests on spacing and names, and FindGrid.
 * FindGrid picks one gap width from the number of lines and hands it to the line checks and to the
 * grid builder, so that they agree on what parts two columns. Only then does it read the cells, to
 * turn down choices, name lists, forms and programs.
 */
#include "layout/paragraph/text_tables/text_table_recognizer.h"

#include "base/numbers.h"
#include "layout/elements/element_access.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// ---- Vetoes that hold for all longer ranges too

// A cell that spans columns, or one of a table that was found here.
bool IsInsideTable(const RangeFacts& range) {
  const CJXQDFLR_StructureElement& section = *range.block.element;
  const CJXQDFLR_IntRange columns = section.GetAttr(attr::kRowColSpan).columns;
  return columns.HasLength() || section.GetAttr(attr::kGenerateByTBPTable) > 0;
}

// The first line has no gap that any table would take for one between columns.
bool BeginsWithoutColumns(const RangeFacts& range) {
  // This is also the smallest factor in LargestGapInCell, the one for seven lines or more. If that
  // one sinks below it, this veto could end the search for ranges that would pass later on.
  constexpr float kSmallestGap = 0.9f;  // in mean line heights
  const CJXQDFLR_RangeList& extents = range.First().child_ranges;
  // The comparison is negated so that a NaN counts as no columns as well.
  return extents.GapCount() == 0 ||
         !(extents.ExtremeGap(Extreme::kLargest) > kSmallestGap * range.LeastMeanHeight());
}

// A hit here sets gives_up_, while the later checks refuse just the range at hand. Add only
// conditions that further lines cannot undo.
constexpr RangeVeto kLastingTableVetoes[] = {
    {"text table: no columns", BeginsWithoutColumns},
    {"text table: not in running text",
     [](const RangeFacts& range) {
       // Cells of a table region pass here; IsInsideTable then refuses those that span columns.
       return range.block.region_kind != RegionKind::kNone && range.block.region_kind != RegionKind::kTable;
     }},
    {"text table: inside another table", IsInsideTable},
    {"text table: vertical text",
     [](const RangeFacts& range) {
       return range.block.element->GetOrientation().GetWritingDirection() ==
              WritingDirection::kVerticalRightToLeft;
     }},
    {"text table: a line of the outline", HasOutlineLine},
    {"text table: another direction", Fails<&Block::SameRotation>},
    {"text table: a line without text", Fails<&Block::AllLinesHaveText>},
};

// ---- The lines

bool HasUnusualSpacing(const RangeFacts& range) {
  const Block& block = range.block;
  const float height = range.mean_height;
  float largest = -1;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i)
    largest = std::max(largest, block.LineGapBefore(i));
  // With a mean height of 10, the largest gap must lie above 1.5 and not above 13.9. A range of
  // one line keeps the -1 and counts as unusual.
  if (largest > 1.39f * height || largest <= 0.15f * height) return true;
  const float least_around = 0.65f * height;
  // A neighbour outside the range that stands closer than this suggests that the text goes on, so
  // the range would be cut out of a larger block. At the edges of the segment there is no
  // neighbour to measure.
  return (range.lines.begin > block.segment_lines.begin &&
          block.LineGapBefore(range.lines.begin) < least_around) ||
         (range.lines.end < block.segment_lines.end && block.LineGapBefore(range.lines.end) < least_around);
}

// The widest gap that parts no columns. The fewer lines agree on a gap, the wider it must be.
float LargestGapInCell(const RangeFacts& range) {
  const float height = range.mean_height;
  const int count = range.Count();
  // For a mean height of 10 the limit is 30 for two lines, or 17 if the first overlaps a
  // neighbour; 13.9 for three, or 16.5 if two of them have leaders; 13.9 for four; 10 for five or
  // six; and 9 beyond that.
  if (count == 2) return (LineOverlapsNeighbour(range.block, range.lines.begin) ? 1.7f : 3) * height;
  if (count == 3) {
    const int leaders =
        range.CountOf([](const Line& line) { return line.has_leader || line.has_leader_run; });
    return (leaders >= 2 ? 1.65f : 1.39f) * height;
  }
  return (count == 4 ? 1.39f : count <= 6 ? 1 : 0.9f) * height;
}

// The first gap that all lines have in common; nothing when the lines do not keep to columns.
std::optional<float> CheckColumnGapConsistency(const RangeFacts& range, float gap) {
  // The union of what the lines cover so far; its gaps are those that no line has filled yet.
  CJXQDFLR_RangeList columns;
  int without_gap = 0, gaps_above = 0, drops = 0;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    if (range.At(i).child_ranges.IsEmpty()) return std::nullopt;
    const CJXQDFLR_RangeList segments = CloseNarrowGaps(range.At(i).child_ranges, gap);
    if (segments.Count() == 1) {
      // The first and the last line must show a gap themselves; only lines between them may lack
      // one.
      if (i == range.lines.begin || i + 1 == range.lines.end) return std::nullopt;
      ++without_gap;
    }
    columns.AddAll(segments);
    // Counts the lines in a row that each cost the union a gap. Gap counts of 3, 2, 1 refuse the
    // range, but 3, 2, 2, 1 do not, as the third line sets the count back to 0.
    drops = columns.GapCount() < gaps_above ? drops + 1 : 0;
    gaps_above = columns.GapCount();
    if (drops == 2) return std::nullopt;
  }
  // Where a longer line closes the gap between two texts, both would be one cell.
  const auto has_closed_gap = [&](const Line& line) {
    const CJXQDFLR_RangeList segments = CloseNarrowGaps(line.child_ranges, gap);
    for (int i = 0; i < segments.GapCount(); ++i) {
      if (columns.ContainsRange(segments.GapAt(i))) return true;
    }
    return false;
  };
  // This needs the union of all lines, hence a second pass after the loop.
  if (range.CountOf(has_closed_gap) > 0) return std::nullopt;
  // Half is rounded down, so it is 2 for five lines. A single common gap is not enough when more
  // than half of the lines hold options, and lines without a gap and lines with options may not
  // both reach half.
  const int half = range.Count() / 2, choices = range.CountOf(&Line::options_abc);
  const bool is_consistent = columns.GapCount() > 0 && (columns.GapCount() > 1 || choices <= half) &&
                             (without_gap < half || choices < half);
  return is_consistent ? std::optional(columns.GapAt(0).Length()) : std::nullopt;
}

// At most half of the lines run over the whole width, and never four in a row.
bool CheckFullWidthLines(const RangeFacts& range, float gap) {
  constexpr int kManyInRow = 4;
  const Block& block = range.block;
  const float width = block.frame.Along(BoxOfLines(block, range.lines)).Length();
  int in_row = 0, total = 0;
  for (const Line& line : range.Lines()) {
    // A row that spans the width but keeps a gap between columns has more than one segment and is
    // not full.
    const bool is_full = CloseNarrowGaps(line.child_ranges, gap).Count() == 1 &&
                         std::fabs(width - block.LengthOf(line)) <= 0.2f * gap;
    in_row = is_full ? in_row + 1 : 0;
    total += is_full;
    if (in_row == kManyInRow) return false;
  }
  // Of five lines two may be full, but not three.
  return 2 * total <= range.Count();
}

// ---- Two columns

// Labels with underlined blanks behind them, to be filled in.
bool IsFormWithBlanks(const RangeFacts& range, const TextGrid& grid) {
  constexpr float kNearlyAll = 0.9f, kMostOfColumn = 0.8f;
  const ReadingFrame& frame = range.block.frame;
  const std::vector<float>& bounds = grid.column_bounds;
  // A blank has to match one column: a line drawn across both, or a short stroke under a word,
  // should not count.
  const auto fills = [&](const CJXQDFLR_FloatRange& extent, const CJXQDFLR_FloatRange& column) {
    return FloatRangesOverlapByRatio(column, extent, kNearlyAll) &&
           extent.Length() > kMostOfColumn * column.Length();
  };
  const int blanks = range.CountOf([&](const Line& line) {
    return std::ranges::any_of(LeadingChildren(*line.element), [&](const CJXQDFLR_StructureElement* mark) {
      const CJXQDFLR_FloatRange extent = frame.Along(BoxOf(*mark));
      return HasCode(*mark, attr::kDecoration, Decoration::kUnderline) &&
             (fills(extent, {bounds[0], bounds[1]}) || fills(extent, {bounds[1], bounds[2]}));
    });
  });
  // Of seven lines one may lack its blank (6/7 is about 0.857), while of six lines none may (5/6
  // is about 0.833).
  return static_cast<float>(blanks) > 0.85f * static_cast<float>(range.Count());
}

// Reads three column bounds, so the grid must have exactly two columns; FindGrid checks that
// before the call.
bool IsNoTableOfTwoColumns(const RangeFacts& range, const TextGrid& grid, float first_gap) {
  const int count = range.Count();
  const float first = grid.column_bounds[1] - grid.column_bounds[0];
  const float second = grid.column_bounds[2] - grid.column_bounds[1];
  const float narrow = std::min(first, second), wide = std::max(first, second);
  const float wide_text = count < 3 ? 3 : count < 5 ? 2.5f : 2;
  if (count < 3 && grid.Rows() <= 2) return true;
  if (range.block.HasColonLabelGap(range.lines)) return true;
  // Markers before a much wider second column point to a list: 2.5 times as wide for three or four
  // lines, twice from five lines on.
  if (second >= wide_text * first && range.block.AnyLineHasMarkers(range.lines)) return true;
  // With a mean height of 10, a first gap of 20 and a narrow column of 35, 28 exceeds 25, so the
  // range is refused once the other column is wider than 210.
  if (2.8f * range.mean_height > narrow - first_gap / 2 && wide > 6 * narrow) return true;
  if (IsFormWithBlanks(range, grid)) return true;
  const int with_text = range.CountOf([](const Line& line) { return !line.text.empty(); });
  return static_cast<float>(with_text) > 0.9f * static_cast<float>(count);
}

// ---- What the cells say

bool AreAnswersToChoose(const RangeFacts& range, const TextGrid& grid) {
  constexpr int kFewColumns = 3;
  return grid.Columns() <= kFewColumns && 2 * range.CountOf(&Line::HasOptions) >= range.Count();
}

bool AreMostlyNames(const std::vector<CJXQ_WideString>& texts) {
  const auto names = std::ranges::count_if(texts, [](const CJXQ_WideString& text) {
    // The length test comes first because text[1] is read; both a surname of two characters and
    // one of a single character count.
    return text.size() >= 2 && (IsChineseSurname(text[0], text[1]) || IsChineseSurname(text[0]));
  });
  // Of four filled cells at least three must begin with a surname.
  return names > RoundFloatToInt(static_cast<float>(texts.size()) / 2);
}

bool IsForm(const RangeFacts& range) {
  // The two counts are not added up: one of them alone must reach half. Half is at least 1 here,
  // because CreateRecord turns down ranges of fewer than two lines; at 0 each range would be a
  // form.
  const int half = RoundFloatToInt(static_cast<float>(range.Count()) / 2);
  return range.CountOf(&Line::has_cover_field_label) >= half ||
         range.CountOf([](const Line& line) { return line.ends_with_colon || line.is_dialogue; }) >= half;
}

bool IsProgram(const RangeFacts& range) {
  // Exactly half is not enough: of four lines three must end with a semicolon.
  return 2 * range.CountOf([](const Line& line) { return line.LastChar() == ';'; }) > range.Count();
}

std::optional<TextGrid> FindGrid(const RangeFacts& range) {
  const float gap = LargestGapInCell(range);
  const std::optional<float> first_gap = CheckColumnGapConsistency(range, gap);
  if (!first_gap || !CheckFullWidthLines(range, gap)) return std::nullopt;
  std::optional<TextGrid> grid = BuildTextTableGrid(range, gap);
  if (!grid || grid->Columns() < 2 || AreAnswersToChoose(range, *grid)) return std::nullopt;
  // The width of the first common gap is handed on, since the grid keeps only the bounds of its
  // columns.
  if (grid->Columns() == 2 && IsNoTableOfTwoColumns(range, *grid, *first_gap)) return std::nullopt;
  const std::optional<std::vector<CJXQ_WideString>> texts = CheckTableCells(range, *grid);
  if (!texts || AreMostlyNames(*texts) || IsForm(range) || IsProgram(range)) return std::nullopt;
  return grid;
}

}  // namespace

bool IsMostlyNameList(const Block& block, CJXQDFLR_IntRange lines) {
  int others = 0;
  for (int i = lines.begin; i < lines.end; ++i) others += !block.lines[i]->looks_like_person_names;
  // Two lines or fewer are never a name list, however they look, so a short table of names is left
  // to the later checks.
  return lines.Length() > 2 && others < 2;
}

RecordRef CJXQDFLR_TBPTableRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr int kLevels[] = {5};
  // Cleared before the length test, so a single line does not keep the verdict of an earlier call
  // and end the search.
  gives_up_ = false;
  if (lines.Length() < 2) return nullptr;
  facts_.Measure(lines);
  gives_up_ = AnyOf(*block_.context, kLastingTableVetoes, facts_);
  // Only the vetoes set gives_up_. A refusal by spacing, names or grid returns null and leaves it
  // false, as more lines can change those results.
  if (gives_up_ || HasUnusualSpacing(facts_) || IsMostlyNameList(block_, lines)) return nullptr;
  std::optional<TextGrid> grid = FindGrid(facts_);
  if (!grid) return nullptr;
  const auto record = MakeCounted<CJXQDFLR_TBPTableRecord>(*this, lines);
  record->grid = std::move(*grid);
  record->score = CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

}  // namespace layout

/*
 * Completes the missing lines of a table region and answers whether it is a table. An entry point
 * at the end builds a Fill over the region, adds the lines that shading implies, runs at most one
 * of the three generators and writes the lines back. A generator first rules out layouts it does
 * not handle, then narrows the region from table_box to fill_box, both kept in the shared Fill
 * that later steps read. The ruled and half-ruled ones cut the content into boxes, drop those with
 * nothing to divide and search the rest for rows and columns; the borderless one searches a single
 * box.
 */
#include "layout/generators/tables/fill/fill_kinds.h"

#include "layout/generators/tables/fill/borderless/borderless_table.h"
#include "layout/generators/tables/fill/box_passes.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/fill_pass.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/ruled_fill.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"
#include "layout/generators/tables/fill/shading/fill_columns.h"
#include "layout/generators/tables/fill/shading/fill_edges.h"
#include "layout/generators/tables/fill/shading/shading_lines.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

using TableRule = Rule<bool(const Fill&, const Area&)>;

bool HasTwoLinesEachWay(const Fill& fill) {
  return fill.lines.Separators(kRowLines).size() >= 2 && fill.lines.Separators(kColumnLines).size() >= 2;
}

// ---- What is no table that can be completed

using LayoutRule = Rule<bool(const CJXQDFLR_BorderInfoData&)>;

constexpr LayoutRule kHasOtherLayout[] = {
    {"a frame inside a cell", HasPlainLargeCell},
    {"one rule each way, near the edges", IsFewRowLayout},
    {"a chart, figure or note fills it", HasLargeNestedElement},
};

template <bool (*kAsk)(const Area&)>
bool AskArea(const Fill&, const Area& table) {
  return kAsk(table);
}
bool IsImplausible(const Fill&, const Area& table) { return !IsPlausibleRuledGrid(table); }
bool HoldsBoxesOnShortRule(const Fill& fill, const Area& table) {
  return HasPartialRuleOverRegionRow(fill.lines, table.box(), GetFillBoxes(fill).pixels);
}

constexpr TableRule kIsNoRuledTable[] = {
    {"its lines contradict its content", IsImplausible},
    {"images and shading divide it", IsPictureFrameRegion},
    {"boxes stand on a short rule", HoldsBoxesOnShortRule},
};
constexpr TableRule kIsNoHalfRuledTable[] = {
    {"its lines contradict its content", IsImplausible},
    {"images and shading divide it", IsPictureFrameRegion},
    {"rows of two blocks", AskArea<IsTwoBlockRowTable>},
    {"column lines change from row to row", AskArea<HasVaryingRowStructure>},
    {"column lines break at each row", AskArea<AreColumnLinesInContentGaps>},
    {"boxes stand on a short rule", HoldsBoxesOnShortRule},
};

// ---- From the table's box to the boxes that become grids

constexpr BoxPass kRuledBoxes[] = {
    {"cut around images", Each<SplitBoxAroundImageBlocks>},
};
// The merge that splits a header is tried only when the plain one leaves the boxes as they were,
// so one call never returns the result of both.
Boxes MergeAllStacked(Fill& fill, const Boxes& boxes) {
  const Boxes merged = MergeStackedBoxes(fill, boxes);
  return merged != boxes ? merged : MergeStackedBoxesSplittingHeader(fill, boxes);
}
constexpr BoxPass kHalfRuledBoxes[] = {
    {"cut at charts, figures and notes", Each<SplitBoxAtSpecialBands>},
    {"cut off a source note", Each<SplitOffSourceNote>},
    {"cut around images", Each<SplitBoxAroundImageBlocks>},
    {"cut at shaded rows", Each<SplitCellByFillBands>},
    {"cut at rows that lines set apart", Each<SplitCellAtRuledBands>},
    {"thin and tall rows in turn are one box", MergeAlternatingBands},
    {"boxes with the same columns are one", MergeAllStacked},
    {"groups below shaded titles are one", MergeShadedGroups},
    {"cut where columns end", Only<SplitCellBelowHangingColumns>},
    {"cut below the header of even rows", Only<SplitHeaderFromUniformRows>},
    {"cut at columns of text", Each<SplitTallCellColumns>},
};

// The boxes of a table without rules are not used, but the passes may add lines.
constexpr BoxPass kBorderlessBoxes[] = {
    {"cut off a source note", Each<SplitOffSourceNote>},
    {"cut around images", Each<SplitBoxAroundImageBlocks>},
    {"cut at shaded rows", Each<SplitCellByFillBands>},
    {"cut at rows that lines set apart", Each<SplitCellAtRuledBands>},
    {"boxes with the same columns are one", MergeAllStacked},
};

// ---- The way that both kinds go

// Whether the table as a whole is one that is searched. Nothing when it is settled.
std::optional<bool> AcceptWholeTable(Fill& fill, const Area& table) {
  // Where something stands apart from the text, only the parts can tell.
  if (!fill.images.empty() || !fill.shaded_areas.empty()) return false;
  // AcceptTableBox is not asked once TryStatementTable has succeeded. Either way the empty answer
  // makes the generator stop and return true, unlike false, which sends the boxes to be judged one
  // by one.
  if (TryStatementTable(fill, table) || !AcceptTableBox(fill, table)) return std::nullopt;
  return true;
}

void FillBox(Fill& fill, const PixelRect& box) {
  fill.pass_box = box;
  FillGrid(fill, fill.At(box));
}

Boxes WithoutUndividedBoxes(Fill& fill, Boxes boxes) {
  std::erase_if(boxes, [&](const PixelRect& box) { return box.IsEmpty() || IsUndividedCell(fill.At(box)); });
  return boxes;
}

// The verdict on the whole table is reused just when the passes left one box equal to fill_box.
// Other boxes have not been judged yet and are asked for themselves.
bool AcceptBox(Fill& fill, const Boxes& boxes, const PixelRect& box, bool whole_is_table) {
  return (boxes.size() == 1 && box == fill.fill_box && whole_is_table) || AcceptTableBox(fill, fill.At(box));
}

// Lines that are missing in the table as a whole.
void CompleteHalfTableLines(Fill& fill) {
  const Area table = fill.At(fill.table_box);
  if (!fill.shaded_areas.empty()) {
    CollectFillBands(fill, table);
    AddWideFillRowRulings(fill, table);
    AddHalfFillRowRulings(fill, table);
    AddBoxFillRulings(fill, table);
  }
  DivideWhiteHead(fill, table);
  ExtendHeaderLinesBelowCaption(fill, table);
  CompleteThinHeaderBand(fill, table);
  SplitSubdividedHeader(fill, table);
  TallyFillEdges(fill);
  MarkRotatedTextRows(fill, table);
}

// Rules above and below paragraphs, or a line down the page, make no table: it has rows and columns.
bool HasRowsAndColumns(const Fill& fill) {
  // Two lines each way are just the frame; a third each way means at least two rows and two
  // columns.
  constexpr size_t kFrame = 2;
  return fill.lines.Separators(kRowLines).size() > kFrame &&
         fill.lines.Separators(kColumnLines).size() > kFrame;
}

// Listings stand between rules, and so do their titles and the text that explains them. That the words of one
// of them leave a gap makes no columns: nothing is drawn there, and all other rows run on.
bool IsTextBetweenRules(const Fill& fill) {
  constexpr size_t kFewLines = 3;
  const std::vector<int>& columns = fill.lines.Separators(kColumnLines);
  // Three column lines are the two sides and one between them. If that one has a recorded length
  // it is drawn, and the region is not taken for text.
  if (columns.size() != 3 || fill.lines.Lengths(kColumnLines).contains(columns[1])) return false;
  const Area table = fill.At(fill.lines.TableBox());
  const std::vector<Area> rows = table.Rows();
  size_t rows_with_columns = 0, lines = 0;
  for (const Area& row : rows) {
    if (row.Columns().size() < 2) continue;
    ++rows_with_columns;
    lines += row.Text().size();
  }
  // With four rows, one of them divided and holding three lines of text, the answer is yes; a
  // second divided row, or a fourth line in the divided one, makes it no.
  return rows.size() > 1 && rows_with_columns == 1 && lines <= kFewLines;
}

}  // namespace

// A large plain cell stops the completion but not the answer, which is no only when a direction
// has no lines at all.
bool AddShadedEdges(Fill& fill) {
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  if (lines.Separators(kRowLines).empty() || lines.Separators(kColumnLines).empty()) return false;
  if (!HasPlainLargeCell(lines)) {
    CompleteBandRulings(fill);
    CompleteColumnBandRulings(fill);
  }
  return true;
}

bool AddShadedEdgesOfHalfTable(Fill& fill) {
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  if (lines.Separators(kRowLines).empty() || lines.Separators(kColumnLines).empty()) return false;
  const size_t rows = CollectLinesInRect(lines, kRowLines, lines.TableBox()).size();
  // The shaded columns are compared from band to band only if there are at least three row lines,
  // and as many across the table box as have lengths recorded.
  if (rows >= 3 && rows == lines.Lengths(kRowLines).size()) {
    NoteCaptionInTopRows(fill.lines);
    const FillBandMap columns = FindFillColumns(fill);
    const auto other_rows = [](const auto& left, const auto& right) {
      // Bands count as neighbours when the second begins at most one past the end of the first, as
      // with 8 and 9.
      return right.first.begin - left.first.end <= 1 && !left.second.Equals(right.second);
    };
    // One pair of neighbours with different columns is enough to answer yes and leave out the
    // completion of shaded edges for the whole table.
    if (std::ranges::adjacent_find(columns, other_rows) != columns.end()) return true;
  }
  return AddShadedEdges(fill);
}

bool GenerateRuledTable(Fill& fill) {
  const CJXQDFLR_RecognizeContext& context = fill.region().context();
  if (!HasTwoLinesEachWay(fill)) return false;
  // From here on, yes can also mean that nothing was filled: the region stays a table with the
  // lines it has.
  if (AnyOf(context, kHasOtherLayout, fill.lines) || !BuildElementRowMap(fill)) return true;

  fill.table_box = fill.lines.TableBox();
  if (AnyOf(context, kIsNoRuledTable, fill, fill.At(fill.table_box))) return true;
  TallyFillEdges(fill);
  MarkRotatedTextRows(fill, fill.At(fill.table_box));
  const std::optional<bool> whole = AcceptWholeTable(fill, fill.At(fill.table_box));
  if (!whole) return true;
  const PixelRect content = TrimCellEdgeSlices(fill.At(fill.table_box));
  if (!CheckFramedBox(fill, fill.At(content))) return true;
  fill.fill_box = content;

  const Boxes parts = fill.images.empty() ? Boxes{content} : RunBoxPasses(fill, kRuledBoxes, {content});
  const Boxes boxes = WithoutUndividedBoxes(fill, parts);
  // No box is left to search. If the content was never cut, it is one undivided cell and no table;
  // if cutting gave several parts, the answer stays yes.
  if (boxes.empty()) return parts.size() != 1;
  if (boxes.size() == 1) RecordCrossingLineCuts(fill, fill.At(boxes.front()));
  for (const PixelRect& box : boxes) {
    if (AcceptBox(fill, boxes, box, *whole)) FillBox(fill, box);
  }
  // Comes after the loop because the cuts are committed over fill_box as a whole and not box by
  // box.
  CommitLineCuts(fill, fill.fill_box);
  return true;
}

bool GenerateHalfRuledTable(Fill& fill) {
  const CJXQDFLR_RecognizeContext& context = fill.region().context();
  if (!HasTwoLinesEachWay(fill)) return false;
  if (AnyOf(context, kHasOtherLayout, fill.lines) || !BuildElementRowMap(fill)) return true;

  fill.table_box = fill.lines.TableBox();
  // Turned text takes its lines from the gaps in the text; the checks and box passes below are not
  // run for it.
  fill.lines.is_turned_text = IsCoveredByRotatedText(fill.lines);
  if (fill.lines.is_turned_text) {
    BuildSeparatorsFromTextGaps(fill, fill.At(fill.table_box));
    return true;
  }
  if (AnyOf(context, kIsNoHalfRuledTable, fill, fill.At(fill.table_box))) return true;
  CompleteHalfTableLines(fill);
  const std::optional<bool> whole = AcceptWholeTable(fill, fill.At(fill.table_box));
  if (!whole) return true;

  // Each trim starts from the box left by the one before, while table_box keeps the full extent
  // for the steps at the end.
  PixelRect content = CutContinuedTableCaption(fill, fill.At(fill.table_box));
  content = CutTrailingNoteLine(fill, fill.At(content));
  content = TrimCellEdgeSlices(fill.At(content));
  if (HasInnerCaptionRow(fill.At(content)) || !CheckFramedBox(fill, fill.At(content))) return true;
  fill.fill_box = content;

  const Boxes parts = RunBoxPasses(fill, kHalfRuledBoxes, {content});
  const Boxes boxes = WithoutUndividedBoxes(fill, parts);
  // Unlike the ruled generator, this one gives up only if there is no caption either. Otherwise it
  // goes on without boxes, and the steps after the loop still run.
  if (boxes.empty() && !fill.lines.has_caption && parts.size() == 1) return false;
  if (boxes.size() == 1) {
    if (boxes.front() == fill.fill_box) BridgeDanglingRulingsBothWays(fill, fill.At(boxes.front()));
    RecordCrossingLineCuts(fill, fill.At(boxes.front()));
  }
  for (const PixelRect& box : boxes) {
    const Area area = fill.At(box);
    // A match here skips a single box, whereas rows of two blocks, asked below, end the generator
    // with what has been filled so far.
    if (HasCornerRulePair(fill.lines, box, /*full_length=*/false) || HasContentsSlice(area) ||
        HasSliceWithCentredLargeRows(area)) {
      continue;
    }
    if (IsTwoBlockRowTable(area)) return true;
    if (AcceptBox(fill, boxes, box, *whole)) FillBox(fill, box);
  }
  CommitLineCuts(fill, fill.fill_box);
  ExtendColumnsToLoneTitle(fill, fill.At(fill.table_box));
  ExtendColumnsBetweenTitles(fill, fill.At(fill.table_box));
  ExtendColumnsBesidePictures(fill, fill.At(fill.table_box));
  return true;
}

bool GenerateBorderlessTable(Fill& fill) {
  if (!HasTwoLinesEachWay(fill)) return false;
  if (!BuildElementRowMap(fill)) return true;
  fill.table_box = fill.lines.TableBox();
  const Area whole = fill.At(fill.table_box);
  TallyFillEdges(fill);
  MarkRotatedTextRows(fill, whole);
  if (fill.images.empty() && fill.shaded_areas.empty() && TryStatementTable(fill, whole)) return true;

  BorderlessTable table(fill, CutContinuedTableCaption(fill, whole));
  // The table stays one box: both are called for the lines that they add.
  if (!fill.images.empty()) SplitBoxAroundImageBlocks(fill, table.box);
  if (!fill.shaded_areas.empty()) {
    CollectFillBands(fill, table.Whole());
    SplitCellByFillBands(fill, table.box);
  }

  const auto count_lines = [&] {
    return fill.lines.Records(kRowLines).size() + fill.lines.Records(kColumnLines).size();
  };
  // Taken before the header steps, so that the comparison further down can tell whether they added
  // a record in either direction.
  const size_t before = count_lines();
  InferFirstRowSeparator(table);
  RecordBracketedNoteLines(table);
  SplitFirstRowBelowWidestLine(table);
  SplitTwoPartHeaderLine(table);
  while (SplitColumnHeaderBlock(table)) continue;
  while (SplitHeaderLines(table)) continue;
  fill.fill_box = table.box;
  AnalyseRegion(table);
  const Area body = table.Whole();
  // A first row still taller than kLowHeader, in a body with two or more columns, gets a second
  // try at a separator.
  if (const std::vector<int>& rows = body.Lines(kRowLines);
      rows.size() >= 2 && body.Lines(kColumnLines).size() >= 3 && rows[1] - rows[0] > kLowHeader) {
    InferFirstRowSeparator(table);
  }
  while (DropTitleRow(table)) continue;
  // The header steps added nothing, so the box passes get a turn. The boxes they return are
  // dropped; what counts is the lines they add to the Fill.
  if (count_lines() == before) {
    table.box = TrimCellEdgeSlices(table.Whole());
    RunBoxPasses(fill, kBorderlessBoxes, {table.box});
  }
  // Set anew because the trimming may have changed table.box; the grid search compares its first
  // row line with the top of fill_box.
  fill.fill_box = fill.pass_box = table.box;
  FillBorderlessGrid(fill, table.Whole());
  CommitLineCuts(fill, table.box);
  return true;
}

// ---- What the generators of tables call. The region gets its lines back whatever the answer.

bool FillRuledTable(TableRegion& region) {
  Fill fill(region);
  bool is_table = AddShadedEdges(fill);
  if (is_table) {
    // Both add lines, so neither may be left out.
    const bool has_shaded_columns = RunGridPass(fill), needs_fill = CompleteRulings(fill);
    // With no shaded columns and nothing to complete, the region counts as a table as it stands
    // and the generator is not asked.
    is_table = (!has_shaded_columns && !needs_fill) || GenerateRuledTable(fill);
  }
  fill.lines.WriteBack();
  return is_table;
}

void AddLinesOfShading(TableRegion& region) {
  Fill fill(region);
  RunGridPass(fill);
  fill.lines.WriteBack();
}

bool FillHalfRuledTable(TableRegion& region) {
  Fill fill(region);
  // Each step runs only after a yes from the one before. The last two read the lines as the
  // generator left them, so they must stay behind it.
  const bool is_table = AddShadedEdgesOfHalfTable(fill) && CompleteHalfTableFillRulings(fill) &&
                        GenerateHalfRuledTable(fill) && HasRowsAndColumns(fill) && !IsTextBetweenRules(fill);
  fill.lines.WriteBack();
  return is_table;
}

// The answer is yes in any case: the half-ruled generator fills in what it can, and what it
// returns is ignored.
bool FillShadedTable(TableRegion& region) {
  Fill fill(region);
  RunGridPass(fill);
  if (AddShadedEdges(fill)) GenerateHalfRuledTable(fill);
  fill.lines.WriteBack();
  return true;
}

// A region that lacks lines in one direction skips the generator and still counts as a table.
bool FillBorderlessTable(TableRegion& region) {
  Fill fill(region);
  RunGridPass(fill);
  if (AddShadedEdges(fill)) GenerateBorderlessTable(fill);
  fill.lines.WriteBack();
  return true;
}

}  // namespace layout

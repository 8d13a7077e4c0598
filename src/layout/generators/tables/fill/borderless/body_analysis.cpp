// The body of a table without lines: the last parts of borderless_table.h.

#include <algorithm>

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/borderless/borderless_table.h"
#include "layout/generators/tables/fill/borderless/column_blocks.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

// With kHeader, text rows are read only under the strokes, new rows become no wider than the
// strokes and the proposed columns, and they are noted in inferred_rows.
enum class BlockKind : uint8_t { kAlone, kHeader };  // a header stands over other blocks
// Callers react differently to each value. After kNoColumns they still try the rows alone; after
// kNoRows they don't, since a stroke that can't end a row would fail there as well.
enum class Outcome : uint8_t { kPlaced, kNothingToPlace, kNoRows, kNoColumns };

// AnalyseRegion turns the strokes of one box into blocks and hands them to AnalyseBlock or
// AnalyseBlocks. These add lines to the fill, and may call AnalyseRegion again for a smaller box.
// Lines added on one level are read back through Lines() on the next, so the order of the steps
// matters.
class BodyAnalysis {
 public:
  // Both members are references, so the table and its fill must outlive this object.
  explicit BodyAnalysis(BorderlessTable& table) : table_(table), fill_(table.fill) {}

  void AnalyseRegion(const PixelRect& box, std::span<const GridPlace> strokes, int depth = 0);

 private:
  // A part of the body with its strokes.
  struct Part {
    PixelRect box;
    // A view of the vector that AnalyseRegion filled for this box. It stays valid for nested
    // calls, because they return before that vector goes.
    std::span<const GridPlace> strokes;
    // ExtendRunsToColumnLines adds to the columns in here, so TextOf must be asked after it to see
    // the new span ends.
    BorderEntries entries;
    int depth;
  };

  // The search for columns in the gaps of the text and the widening of inferred rows run only when
  // this holds, not for the smaller boxes of nested calls.
  bool IsWholeBody(const PixelRect& box) const { return box == fill_.fill_box; }
  float pixel() const { return fill_.lines.section_pixel(); }
  BlockSurroundings TextOf(const Part& part) const {
    return {fill_.At(part.box).Content(Axis::X), part.entries.columns, pixel()};
  }

  void JoinTouchingRows(BorderEntries& entries) const;
  void DropKnownRows(const PixelRect& box, BorderlessBlocks& blocks) const;
  void ExtendRunsToColumnLines(Part& part, BorderlessBlocks& blocks) const;

  void AnalyseBlock(const Part& part, const BorderlessBlock& block);
  void AnalyseBlocks(const Part& part, BorderlessBlocks blocks);
  void AnalyseBelowHeader(const Part& part, const BorderlessBlock& header);

  void AddFoundLine(Axis axis, int position, std::optional<float> place, CJXQDFLR_IntRange span);
  void AddColumns(const Part& part, const std::map<int, std::optional<float>>& places);
  Outcome PlaceBlockSeparators(const Part& part, const BorderlessBlock& block, BlockKind kind);
  Outcome PlaceColumnsFromGaps(const Part& part, const BorderlessBlock& block, BlockKind kind);
  Outcome PlaceBlockRowSeparators(const Part& part, const BorderlessBlock& block);
  CJXQDFLR_IntRange RowSpan(const Part& part, const BorderlessBlock& block, BlockKind kind,
                            const std::map<int, std::optional<float>>& columns) const;
  bool IsFirstRowOnConfirmedLine(const Part& part, const BorderlessBlock& block) const;
  void ExtendInferredRowSeparators(const PixelRect& box);

  // Needed for inferred_rows, which PlaceBlockSeparators fills and ExtendInferredRowSeparators
  // reads.
  BorderlessTable& table_;
  Fill& fill_;
};

// ---- The strokes of a part

void BodyAnalysis::JoinTouchingRows(BorderEntries& entries) const {
  // Folds two rows of strokes, each one pixel high, into the lower one when they adjoin in the
  // picture and lie at most a quarter of a pixel apart on the page. Chains work too: of rows 10,
  // 11 and 12, 10 goes into 11, and that into 12.
  for (auto upper = entries.spans.begin(); upper != entries.spans.end();) {
    const auto lower = std::next(upper);
    if (lower == entries.spans.end()) return;
    const CJXQDFLR_FloatRange above = entries.page_rows.at(upper->first),
                              below = entries.page_rows.at(lower->first);
    const bool are_one = upper->first.Length() <= 1 && lower->first.Length() <= 1 &&
                         lower->first.begin == upper->first.end &&
                         (above.Intersects(below) || above.lo - below.hi <= 0.25f * pixel());
    if (are_one) {
      // Only the spans move. The upper row keeps its entry in page_rows, and the lower one keeps
      // its own height there, which is where the line will go.
      lower->second.AppendAll(upper->second);
      entries.spans.erase(upper);
    }
    upper = lower;
  }
}

void BodyAnalysis::DropKnownRows(const PixelRect& box, BorderlessBlocks& blocks) const {
  const RunMap& lengths = fill_.lines.Lengths(kRowLines);
  // A block row up to two pixels thick that holds a known line would only tell the same line
  // again, so it is taken out. Known means that the row is a line of this box and has an entry in
  // Lengths.
  std::vector<int> known = fill_.At(box).Lines(kRowLines);
  std::erase_if(known, [&](int row) { return !lengths.contains(row); });
  if (known.empty()) return;
  for (BorderlessBlock& block : blocks) {
    // Backwards, because a removal shifts the indices behind it.
    for (int i = block.rows.Count() - 1; i >= 0; --i) {
      const CJXQDFLR_IntRange rows = block.rows.At(i);
      if (rows.Length() <= 2 && std::ranges::any_of(known, [&](int row) { return rows.ContainsValue(row); }))
        block.rows.RemoveAt(i);
    }
  }
  // Later steps ask for rows.Front() and rows.Back() without a test, so no block without rows may
  // stay.
  std::erase_if(blocks, [](const BorderlessBlock& block) { return block.rows.IsEmpty(); });
}

// A stroke that stops short of the next column line, with nothing but blank between, reaches it.
void BodyAnalysis::ExtendRunsToColumnLines(Part& part, BorderlessBlocks& blocks) const {
  const std::vector<int> columns = fill_.At(part.box).Lines(kColumnLines);
  // The part of the page beside a stroke, if nothing stands in that strip over the full height of
  // the part. Nothing is returned when the stroke already reaches the line, as the strip is then
  // empty.
  const auto page_beside = [&](int from, int to) -> std::optional<CJXQDFLR_Rect> {
    if (from >= to) return std::nullopt;
    const Area blank = fill_.At(PixelRect::FromRanges(Axis::X, {from, to}, part.box.Rows()));
    return blank.IsEmpty() ? blank.PageBox() : std::nullopt;
  };
  for (size_t i = 0; i + 1 < columns.size(); ++i) {
    // The end is exclusive, so one more takes in the pixel of the next line. With lines at 10 and
    // 50 the column is 10 to 51, and a stroke from 14 to 47 with blank on both sides grows to 10
    // to 51.
    const CJXQDFLR_IntRange column{columns[i], columns[i + 1] + 1};
    for (BorderlessBlock& block : blocks) {
      int first = -1, last = -1;
      for (int span = 0; span < block.spans.Count(); ++span) {
        // Only strokes wholly inside the column count, and one that begins on the line itself is
        // left as it is.
        if (!column.Contains(block.spans.At(span)) || block.spans.At(span).begin == column.begin) continue;
        if (first < 0) first = span;
        last = span;
      }
      if (first < 0) continue;
      CJXQDFLR_IntRange run = block.spans.At(first);
      if (const auto page = page_beside(column.begin, run.begin)) {
        // A span needs a page coordinate for both of its ends, or SpanToPageRange gives an empty
        // range. A coordinate measured from strokes is kept, as emplace doesn't replace it.
        part.entries.columns.emplace(column.begin, page->left);
        run.begin = column.begin;
        block.spans.SetAt(first, run);
      }
      // Read again from the block, since first and last may be the same stroke, whose beginning
      // has just moved.
      run = block.spans.At(last);
      if (const auto page = page_beside(run.end, column.end)) {
        part.entries.columns.emplace(column.end, page->right);
        run.end = column.end;
        block.spans.SetAt(last, run);
      }
    }
  }
}

void BodyAnalysis::AnalyseRegion(const PixelRect& box, std::span<const GridPlace> strokes, int depth) {
  constexpr int kDeepest = 32;
  // The depth bounds the nesting. A region is also left alone until there are two lines each way
  // to bound it.
  if (box.IsEmpty() || depth > kDeepest || fill_.lines.Separators(kRowLines).size() < 2 ||
      fill_.lines.Separators(kColumnLines).size() < 2) {
    return;
  }
  std::vector<GridPlace> inside;
  // A stroke that only touches the box partly is passed on too; CollectBorderEntries decides what
  // may stay.
  std::ranges::copy_if(strokes, std::back_inserter(inside),
                       [&](const GridPlace& stroke) { return !stroke.box.Intersection(box).IsEmpty(); });
  std::optional<BorderEntries> entries = CollectBorderEntries(inside, box);
  if (!entries) return;
  Part part{box, inside, std::move(*entries), depth};
  // This must come before the blocks are built, or a stroke drawn as two touching rows would give
  // a block two rows, or two blocks when the halves differ.
  JoinTouchingRows(part.entries);
  BorderlessBlocks blocks = BuildBorderBlocks(box, part.entries.spans);
  DropKnownRows(box, blocks);
  if (blocks.empty()) return;
  ExtendRunsToColumnLines(part, blocks);
  // A lone block can't have a header among other blocks, so the search for one is left out.
  if (blocks.size() == 1) {
    AnalyseBlock(part, blocks.front());
    return;
  }
  // The rows under a header are entered in inferred_rows during this call, so the extension has to
  // follow it.
  AnalyseBlocks(part, std::move(blocks));
  if (IsWholeBody(box)) ExtendInferredRowSeparators(box);
}

// ---- Blocks

void BodyAnalysis::AnalyseBlock(const Part& part, const BorderlessBlock& block) {
  constexpr int kManySpans = 5;
  // When the columns can't be told, the rows are still worth placing. In all other cases the work
  // ends here, also when a stroke doesn't fit between the rows of text.
  if (PlaceBlockSeparators(part, block, BlockKind::kAlone) != Outcome::kNoColumns) return;
  PlaceBlockRowSeparators(part, block);
  if (!IsWholeBody(part.box) || block.spans.Count() < 2 || block.rows.Count() < 2) return;
  // Gaps in the text are consulted only when the strokes take up more than half of the box in one
  // direction. Across, at least five spans are needed as well: in a box 200 wide, five spans from
  // 40 to 160 are enough, as 200 is less than 240.
  const bool is_wide =
      block.spans.Count() >= kManySpans && part.box.width < 2 * block.spans.IntExtent().Length();
  if (is_wide || part.box.height < 2 * block.rows.IntExtent().Length())
    PlaceColumnsFromGaps(part, block, BlockKind::kAlone);
}

void BodyAnalysis::AnalyseBlocks(const Part& part, BorderlessBlocks blocks) {
  const BlockSurroundings text = TextOf(part);
  std::optional<BorderlessBlock> header = FindStackedHeader(part.box, blocks);
  if (!header) {
    // Without a header all blocks are equals. Widening comes first, since it can make the spans of
    // two blocks agree, and only then does the merge find them.
    WidenBlockLayouts(text, blocks);
    MergeContainedBlocks(blocks);
    for (const BorderlessBlock& block : blocks) {
      if (PlaceBlockSeparators(part, block, BlockKind::kAlone) == Outcome::kNoColumns)
        PlaceBlockRowSeparators(part, block);
    }
    return;
  }
  // The titles must be widened before they are placed, because their ends propose the columns.
  WidenHeaderSpans(text, blocks, *header);
  switch (PlaceBlockSeparators(part, *header, BlockKind::kHeader)) {
    case Outcome::kPlaced:
      AnalyseBelowHeader(part, *header);
      break;
    case Outcome::kNoColumns: {
      if (PlaceBlockRowSeparators(part, *header) != Outcome::kPlaced) break;
      const std::vector<int> rows = fill_.At(part.box).Lines(kRowLines);
      if (rows.size() < 3) break;
      // The header gave rows but no columns, so the search goes on below the last line but one.
      // With lines at 0, 12 and 60 in a box that ends at 61, the next region is 12 to 61. Strokes
      // on row 12 are ignored there, as CollectBorderEntries skips what touches the top row.
      const CJXQDFLR_IntRange last{rows[rows.size() - 2], part.box.Rows().end};
      AnalyseRegion(PixelRect::FromRanges(Axis::X, part.box.Columns(), last), part.strokes, part.depth + 1);
      break;
    }
    default:
      break;
  }
}

// Each column by itself; below the header where a title covers it.
void BodyAnalysis::AnalyseBelowHeader(const Part& part, const BorderlessBlock& header) {
  constexpr float kNearly = 0.9f;
  const std::vector<int> columns = fill_.At(part.box).Lines(kColumnLines);
  // Fewer than three lines bound at most one column, so there would be nothing to take apart.
  if (columns.size() < 3 || header.IsEmpty()) return;
  const auto as_floats = [](CJXQDFLR_IntRange range) {
    return CJXQDFLR_FloatRange{static_cast<float>(range.begin), static_cast<float>(range.end)};
  };
  for (size_t i = 0; i + 1 < columns.size(); ++i) {
    const CJXQDFLR_IntRange column{columns[i], columns[i + 1]};
    CJXQDFLR_IntRange rows = part.box.Rows();
    const bool has_title = std::ranges::any_of(header.spans.Stored(), [&](CJXQDFLR_IntRange span) {
      return FloatRangesOverlapByRatio(as_floats(column), as_floats(span), kNearly);
    });
    if (has_title) {
      // Marked over the full height, so this has to stand before the top of the range moves down.
      fill_.finished[kColumnLines].Mark(column, rows);
      // The last row of the header becomes the top row of the nested region. Its strokes are
      // skipped there, so the title isn't found a second time. A column without a title keeps its
      // full height.
      rows.begin = header.rows.Back().begin;
    }
    AnalyseRegion(PixelRect::FromRanges(Axis::X, column, rows), part.strokes, part.depth + 1);
  }
}

// ---- Lines

void BodyAnalysis::AddFoundLine(Axis axis, int position, std::optional<float> place, CJXQDFLR_IntRange span) {
  // A line one pixel off counts as the same, but only if its segments cover the whole span. A
  // shorter one doesn't stop the new line.
  const bool is_known = std::ranges::any_of(fill_.lines.Records(axis), [&](const RulingRecord& record) {
    return std::abs(record.position - position) <= 1 && record.segments.ContainsRange(span);
  });
  if (is_known) return;
  AddLine(fill_, axis, position, place, span, "short strokes tell the rows and columns");
  // A coordinate that the line already has wins over the one from the strokes.
  if (place && !fill_.lines.GetLineCoordinateMap(axis).contains(position))
    fill_.lines.SetLineCoordinate(axis, position, *place);
}

void BodyAnalysis::AddColumns(const Part& part, const std::map<int, std::optional<float>>& places) {
  for (const auto& [column, place] : places) AddFoundLine(kColumnLines, column, place, part.box.Rows());
}

Outcome BodyAnalysis::PlaceBlockSeparators(const Part& part, const BorderlessBlock& block, BlockKind kind) {
  if (block.IsEmpty()) return Outcome::kNothingToPlace;
  const BlockSurroundings text = TextOf(part);
  PixelRect below = part.box;
  // Text beside the titles, such as row labels, must not decide whether a stroke lies between two
  // rows.
  if (kind == BlockKind::kHeader)
    below = PixelRect::FromRanges(Axis::X, block.spans.IntExtent(), part.box.Rows());
  const CJXQDFLR_RangeList text_rows = fill_.At(below).Content(Axis::Y);
  if (text_rows.Count() < 2) return Outcome::kNothingToPlace;
  // Rows are judged before any column is added, so a stroke that runs through text leaves the fill
  // unchanged.
  const auto rows = CollectBlockRowSeparators(part.entries.page_rows, text_rows, block.rows);
  if (!rows) return Outcome::kNoRows;

  ProposedColumns columns = CollectBlockColumnSeparators(fill_.region(), part.box, text, block.spans);
  if (columns.are_complete) {
    SnapColumnSeparators(fill_.lines, part.box, block, text.columns, columns.places);
    AddColumns(part, columns.places);
  } else if (kind != BlockKind::kHeader || !IsWholeBody(part.box) ||
             PlaceColumnsFromGaps(part, block, kind) != Outcome::kPlaced) {
    return Outcome::kNoColumns;
  }

  const CJXQDFLR_IntRange span = RowSpan(part, block, kind, columns.places);
  for (const auto& [row, place] : *rows) {
    const bool is_known =
        std::ranges::any_of(fill_.lines.Records(kRowLines), [&](const RulingRecord& record) {
          return record.position != 0 && std::abs(record.position - row) <= 1 &&
                 record.segments.ContainsRange(span);
        });
    if (is_known) continue;
    AddRow(fill_, row, place.Center(), span, "a short stroke ends a row");
    if (!fill_.lines.GetLineCoordinateMap(kRowLines).contains(row))
      fill_.lines.SetLineCoordinate(kRowLines, row, place.Center());
    // Rows skipped as known above are not noted here, so they don't count as inferred.
    if (kind == BlockKind::kHeader) table_.inferred_rows[row].Insert(span);
  }
  return Outcome::kPlaced;
}

// Mostly the whole width; that of the strokes below a header, and for a lone one in a low first row.
CJXQDFLR_IntRange BodyAnalysis::RowSpan(const Part& part, const BorderlessBlock& block, BlockKind kind,
                                        const std::map<int, std::optional<float>>& columns) const {
  constexpr int kLowRow = 15;
  const std::vector<int> rows = fill_.At(part.box).Lines(kRowLines);
  CJXQDFLR_IntRange strokes = block.spans.IntExtent();
  // A lone title: one stroke, at most a third as wide as the box, inside a first row less than 15
  // pixels high that starts at the top. A line over the full width would cut the cells beside it.
  const bool is_lone_title = block.spans.Count() == 1 && block.rows.Count() == 1 &&
                             part.box.width >= 3 * strokes.Length() && rows.size() >= 3 &&
                             rows[0] - part.box.y < 2 && rows[1] - rows[0] < kLowRow &&
                             CJXQDFLR_IntRange{rows[0], rows[1]}.Contains(block.rows.At(0));
  if (kind != BlockKind::kHeader && !is_lone_title && !IsFirstRowOnConfirmedLine(part, block))
    return part.box.Columns();
  // Takes in the outermost columns proposed: strokes from 30 to 90 with columns at 28 and 95 give
  // a row from 28 to 95.
  if (!columns.empty()) strokes.Union({columns.begin()->first, columns.rbegin()->first});
  return strokes;
}

Outcome BodyAnalysis::PlaceColumnsFromGaps(const Part& part, const BorderlessBlock& block, BlockKind kind) {
  const std::vector<Area> rows = fill_.At(part.box).Rows();
  // A lone block in a single row offers no second row to compare the gaps with.
  if (block.IsEmpty() || rows.empty() || (rows.size() == 1 && kind == BlockKind::kAlone))
    return Outcome::kNothingToPlace;
  CJXQDFLR_RangeList pieces;
  std::vector<const CJXQDFLR_RangeList*> lines;
  for (const Area& row : rows) {
    for (const TableGridBand& line : row.ContentRows()) {
      pieces.AddAll(line.cross_extents);
      lines.push_back(&line.cross_extents);
    }
  }
  const BlockSurroundings text{pieces, part.entries.columns, pixel()};
  ProposedColumns columns = CollectBlockColumnSeparators(fill_.region(), part.box, text, block.spans);
  if (columns.places.empty()) return Outcome::kNoColumns;

  // What all lines leave free around a place that is still open.
  const auto common_gap = [&](float place) {
    CJXQDFLR_FloatRange common;
    for (const CJXQDFLR_RangeList* line : lines) {
      const int index = RangeListIndexAt(*line, place);
      const CJXQDFLR_FloatRange gap = line->GapAt(index);
      if (index < 0 || gap.Length() < pixel()) continue;
      common = common.HasLength() ? common.Intersection(gap) : gap;
    }
    return common;
  };
  for (auto& [column, place] : columns.places) {
    // Not a number marks a column whose place is still open. One without any value is passed on as
    // it is, and gets a line without a coordinate.
    if (!place || !std::isnan(*place)) continue;
    const auto known = part.entries.columns.find(column);
    if (known == part.entries.columns.end()) return Outcome::kNoColumns;
    const CJXQDFLR_FloatRange common = common_gap(known->second);
    // The strokes' own coordinate must lie in the gap that the lines share, or the gap belongs to
    // some other column.
    if (!common.HasLength() || !common.ContainsValue(known->second)) return Outcome::kNoColumns;
    CJXQDFLR_FloatRange widest;
    for (const RangeGap& gap : Gaps(pieces)) {
      // Among the gaps of all text together, the widest inside the shared one wins, and the first
      // of equals.
      if (common.Contains(gap.range) && !(gap.Width() <= widest.Length())) widest = gap.range;
    }
    if (!widest.HasLength()) return Outcome::kNoColumns;
    place = widest.Center();
  }
  // Added only once every open place is settled, so a failure above leaves no columns behind.
  AddColumns(part, columns.places);
  return Outcome::kPlaced;
}

Outcome BodyAnalysis::PlaceBlockRowSeparators(const Part& part, const BorderlessBlock& block) {
  const CJXQDFLR_RangeList text_rows = fill_.At(part.box).Content(Axis::Y);
  if (block.IsEmpty() || text_rows.Count() < 2) return Outcome::kNothingToPlace;
  const auto rows = CollectBlockRowSeparators(part.entries.page_rows, text_rows, block.rows);
  if (!rows) return Outcome::kNoRows;
  // Unlike the rows of PlaceBlockSeparators, these span the box from side to side and never enter
  // inferred_rows.
  for (const auto& [row, place] : *rows) AddFoundLine(kRowLines, row, place.Center(), part.box.Columns());
  return Outcome::kPlaced;
}

bool BodyAnalysis::IsFirstRowOnConfirmedLine(const Part& part, const BorderlessBlock& block) const {
  const std::vector<int> rows = fill_.At(part.box).Lines(kRowLines);
  // True when the first row starts at the top, the line that ends it has an entry in Lengths, and
  // the first stroke of the block lies within that row.
  return rows.size() >= 3 && rows[0] - part.box.y <= 1 && fill_.lines.Lengths(kRowLines).contains(rows[1]) &&
         CJXQDFLR_IntRange{rows[0], rows[1]}.Contains(block.rows.Front());
}

// Lines below the headers that strokes have told reach from side to side, if they cover what these do.
void BodyAnalysis::ExtendInferredRowSeparators(const PixelRect& box) {
  if (table_.inferred_rows.empty()) return;
  CJXQDFLR_IntRangeSet titles;
  for (const auto& [row, spans] : table_.inferred_rows) titles.AppendAll(spans);
  const int last = table_.inferred_rows.rbegin()->first;
  std::vector<int> extended;
  for (const RulingRecord& record : fill_.lines.Records(kRowLines)) {
    const CJXQDFLR_IntRange drawn = record.segments.IntExtent();
    // With titles at 40 to 80 and 90 to 130 in a box from 0, a lower line is extended if it runs
    // from 40 to 80, from 30 to 140, or from 0 to 40, the stretch before the first title. One from
    // 60 to 100 stays as it is.
    if (record.position > last && drawn.IsValid() &&
        (titles.ContainsRange(drawn) || drawn.Contains(titles.IntExtent()) ||
         (std::abs(drawn.begin - box.x) <= 1 && std::abs(drawn.end - titles.Front().begin) <= 1))) {
      extended.push_back(record.position);
    }
  }
  // Done after the walk, so that the records don't change while they are being read.
  for (const int row : extended) fill_.lines.AddRulingSegment(kRowLines, row, std::nullopt, box.Columns());
}

}  // namespace

// ---- What the passes share

BorderlessTable::BorderlessTable(Fill& fill, const PixelRect& box) : fill(fill), box(box) {
  for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
    if (!entry.element->IsPath()) continue;
    for (const ElementMark& mark : entry.marks) {
      if (!mark.IsRule()) continue;
      // A mark made of several segments gives one stroke for each, so that gaps between them
      // survive.
      if (mark.segments.empty()) {
        strokes.push_back(mark.place);
      } else {
        strokes.insert(strokes.end(), mark.segments.begin(), mark.segments.end());
      }
    }
  }
}

void AnalyseRegion(BorderlessTable& table) { BodyAnalysis(table).AnalyseRegion(table.box, table.strokes); }

bool HasBorderRowAcross(const BorderlessTable& table, const CJXQDFLR_FloatRange& rows) {
  constexpr int kLeastShare = 8;  // of the width, divided
  const std::optional<BorderEntries> entries = CollectBorderEntries(table.strokes, table.box);
  return entries && std::ranges::any_of(entries->spans, [&](const auto& entry) {
           // The width is taken from the first stroke to the last, gaps included: in a box 400
           // wide, 50 pixels suffice. Without usable strokes the answer is no.
           return rows.Intersects(entries->page_rows.at(entry.first)) &&
                  entry.second.IntExtent().Length() * kLeastShare >= table.box.width;
         });
}

std::optional<int> AddRowBetween(BorderlessTable& table, const CJXQDFLR_Rect& strip,
                                 const CJXQDFLR_FloatRange& lower, const CJXQDFLR_FloatRange& upper,
                                 std::string_view rule) {
  const CJXQDFLR_IntRange columns = table.box.Columns();
  const std::optional<float> y = AddSeparatorBetweenBands(table.fill, strip, columns, lower, upper);
  return y ? AddLineAt(table.fill, kRowLines, *y, columns, rule) : std::nullopt;
}

}  // namespace layout

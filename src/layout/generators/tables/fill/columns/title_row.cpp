// A header on two levels without a line between them. It is added, so that the title stays whole and its
// columns are sought below it.
//
//            Sales in 2021                 the title
//                                       <- the line that is missing
//      North      South      West          the labels have the columns of the body
//   ================================
//         12          9         40

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

// Adds the missing row line between a title and the labels below it, then has columns sought under
// that line. The text lines of the first row are parted into title and labels, and their gaps are
// compared with those of the body, first as a whole and then for each cell of the title. One
// contradiction ends the attempt, and until all tests have passed the fill is just read. After
// that the order matters: the row is added, the title part is finished for columns, and the part
// below is searched without the title's elements.
struct TitleAndLabels {
  TableGridBand title, labels;
  CJXQDFLR_FloatRange gap;              // between them
  bool has_two_rows_of_labels = false;  // which may be a title and labels again
};

int CountOwnGaps(const TableGridBand& line) { return CountClearGaps(line.cross_extents, line.char_width); }

// char_width is left as it is, so a merged line keeps that of its first line, and later tests by
// character width go by it.
void MergeLineInto(TableGridBand& line, const TableGridBand& other) {
  line.elements.insert(line.elements.end(), other.elements.begin(), other.elements.end());
  line.extent.Union(other.extent);
  line.cross_extents.AddAll(other.cross_extents);
  line.along_extents.AddAll(other.along_extents);
}
// Needs at least one line, as the first is the base that the others are merged into.
TableGridBand MergedLine(std::span<const TableGridBand> lines) {
  TableGridBand merged = lines.front();
  for (const TableGridBand& line : lines.subspan(1)) MergeLineInto(merged, line);
  return merged;
}

CJXQDFLR_RangeList Union(const TableGridBand& a, const TableGridBand& b) {
  CJXQDFLR_RangeList both = a.cross_extents;
  both.AddAll(b.cross_extents);
  return both;
}

// Whether the second of three lines belongs to the title.
bool DoesSecondLineGoOnTitle(std::span<const TableGridBand> lines, float width) {
  const int second = CountClearGaps(lines[1].cross_extents, width),
            third = CountClearGaps(lines[2].cross_extents, width),
            both = CountClearGaps(Union(lines[1], lines[2]), width);
  if ((second < 1 && third < 1) || both < 1) return true;
  const bool is_centred = AreExtentsCentred(lines[0].cross_extents, lines[1].cross_extents);
  // With pieces at {0, 10} and {60, 100} on the second line and {30, 40} and {90, 100} on the
  // third, each has one gap but both together have two. The second line then goes to the title
  // just when it is not centred with the first.
  if (second == 1 && third == 1 && both > 1) return !is_centred;
  return second < 1 && is_centred;
}

// `rows` is what the lines cover from bottom to top.
std::optional<TitleAndLabels> PartThreeLines(std::span<const TableGridBand> lines,
                                             const CJXQDFLR_RangeList& rows) {
  const float width = std::max(lines[1].char_width, lines[2].char_width);
  const CJXQDFLR_RangeList &second = lines[1].cross_extents, &third = lines[2].cross_extents;
  const CJXQDFLR_RangeList& wider = second.Extent().Length() > third.Extent().Length() ? second : third;
  // `lines` runs from the top and `rows` from the bottom, so GapAt(1) lies below the first line
  // and GapAt(0) above the last.
  if (!DoesSecondLineGoOnTitle(lines, width) &&
      AreRangeListsAligned(Union(lines[1], lines[2]), wider, lines[0].char_width)) {
    return TitleAndLabels{lines[0], MergedLine(lines.subspan(1)), rows.GapAt(1), true};
  }
  // An undivided first line is not merged with a divided second one into a title.
  if (CountClearGaps(lines[0].cross_extents, width) == 0 && CountClearGaps(second, width) > 0)
    return std::nullopt;
  return TitleAndLabels{MergedLine(lines.first(2)), lines[2], rows.GapAt(0)};
}

// The first line with a clear gap begins the labels. With gap counts of 0, 0, 2, 2 the upper two
// lines are the title. Counts of 2, 2, 0, 0 leave no title, and 0, 2, 0, 2 has an undivided line
// among the labels, so both give nothing.
std::optional<TitleAndLabels> PartManyLines(std::span<const TableGridBand> lines) {
  const auto divided =
      std::ranges::find_if(lines, [](const TableGridBand& line) { return CountOwnGaps(line) > 0; });
  const size_t first = divided - lines.begin();
  if (first == 0 || first == lines.size()) return std::nullopt;
  const TableGridBand title = MergedLine(lines.first(first)), labels = MergedLine(lines.subspan(first));
  if (CountClearGaps(title.cross_extents, lines[first - 1].char_width) >= 1 || CountOwnGaps(labels) == 0 ||
      !std::all_of(divided, lines.end(), [](const TableGridBand& line) { return CountOwnGaps(line) != 0; })) {
    return std::nullopt;
  }
  return TitleAndLabels{title, labels, {labels.extent.hi, title.extent.lo}};
}

// Rows of the header must be as far apart as lines of text are.
bool AreLinesTooClose(const CJXQDFLR_RangeList& rows, float size) {
  // Height and gap together are the step from one line to the next: 6 + 3 = 9 is too close for a
  // size of 10. From four rows on, just the lowest two are looked at.
  if (rows.At(1).Length() + rows.GapAt(0).Length() < size) return true;
  return rows.Count() == 3 && rows.At(2).Length() + rows.GapAt(1).Length() < size;
}

std::optional<TitleAndLabels> FindTitleAndLabels(const Fill& fill, const Area& header) {
  const CJXQDFLR_RangeList& rows = header.Content(Axis::Y);
  if (rows.Count() < 2) return std::nullopt;
  if (!fill.IsBorderless() && AreLinesTooClose(rows, fill.lines.section_pixel())) return std::nullopt;
  const TextRows& lines = header.Text();
  // Lines and rows are matched by their number from here on, so the counts must agree.
  if (std::ssize(lines) != rows.Count()) return std::nullopt;
  if (lines.size() == 2) return TitleAndLabels{lines[0], lines[1], rows.GapAt(0)};
  return lines.size() == 3 ? PartThreeLines(lines, rows) : PartManyLines(lines);
}

// A rule under some of the titles: other rules know such headers.
bool HasPartialLineInside(const Fill& fill, const Area& strip, CJXQDFLR_IntRange header) {
  const CJXQDFLR_IntRange columns = strip.Span(Axis::X);
  const LineRuns& lines = fill.lines.GetLinePixelSet(kRowLines);
  for (auto line = lines.upper_bound(header.begin); line != lines.end() && line->first < header.end; ++line) {
    for (const CJXQDFLR_IntRange& run : line->second) {
      // A run that sticks out of the strip counts when more than half of it is inside: 21 of 40 is
      // enough, 20 is not.
      if (columns.Contains(run) || columns.Intersection(run).Length() > run.Length() / 2) return true;
    }
  }
  return false;
}

// ---- What the header shares with the body

struct HeaderOverBody {
  // `levels` and `body` are references, so what they refer to must outlive this struct.
  const TitleAndLabels& levels;
  CJXQDFLR_RangeList header;  // title and labels together
  const CJXQDFLR_RangeList& body;
  float body_width;  // of its characters

  CJXQDFLR_FloatRange Title() const { return levels.title.cross_extents.Extent(); }
};

template <class Test>
bool AnyGapOf(const CJXQDFLR_RangeList& list, Test test) {
  return std::ranges::any_of(Gaps(list), test);
}
float SharedLength(const RangeGap& a, const RangeGap& b) { return a.range.Intersection(b.range).Length(); }

// Under the title, the labels leave a gap that goes on in the body.
bool DoLabelsHaveColumnsOfBody(const HeaderOverBody& over) {
  // With a width of 6, an overlap of 4 is enough when one of the two gaps is wider than 12, since
  // it is more than 3; otherwise the overlap must be above 6.
  const float width = over.levels.title.char_width;
  return AnyGapOf(over.levels.labels.cross_extents, [&](const RangeGap& label) {
    if (!(label.Width() >= width) || !label.range.Intersects(over.Title())) return false;
    return AnyGapOf(over.body, [&](const RangeGap& gap) {
      const float shared = SharedLength(label, gap);
      const bool is_wide = label.Width() > 2 * width || gap.Width() > 2 * width;
      return shared > width || (is_wide && shared > 0.5f * width);
    });
  });
}

// A gap that title and labels leave together, within the extent of the title, runs between the
// titles themselves. If the body goes on with it, the column already passes through the header,
// and the caller gives up.
bool DoesTitleLeaveColumn(const HeaderOverBody& over) {
  const float width = over.levels.title.char_width;
  return AnyGapOf(over.header, [&](const RangeGap& above) {
    return above.Width() >= width && over.Title().Contains(above.range) &&
           AnyGapOf(over.body, [&](const RangeGap& gap) { return SharedLength(above, gap) > width; });
  });
}

// Where the cells of the title begin and end. Titles that stand far apart are parted in the widest gap that
// the labels leave between them.
std::vector<float> TitleCells(const HeaderOverBody& over) {
  // With a character width of 5, titles must be 50 apart to be parted. If they end at 100 and
  // begin at 160, and the labels leave {105, 115} and {130, 150} open, the cells meet at 140.
  // Where the labels leave less than one of their characters, the titles stay in one cell.
  constexpr float kFarApart = 10;
  const CJXQDFLR_RangeList& title = over.levels.title.cross_extents;
  if (title.IsEmpty()) return {};
  std::vector<float> edges{over.header.Extent().lo, over.header.Extent().hi};
  for (const RangeGap& gap : Gaps(title)) {
    if (!(gap.Width() >= kFarApart * over.levels.title.char_width)) continue;
    std::optional<RangeGap> widest;
    for (const RangeGap& inner : Gaps(over.header)) {
      if (gap.range.Contains(inner.range) && (!widest || inner.Width() > widest->Width())) widest = inner;
    }
    if (widest && widest->Width() >= over.levels.labels.char_width) edges.push_back(widest->range.Center());
  }
  std::ranges::sort(edges);
  return edges;
}

// kNone stands for a contradiction as well as for no match, and a single cell with it ends the
// attempt. kSome still allows the row line, but leads to a second search when the labels have two
// rows.
enum class CellFit : uint8_t { kNone, kSome, kAll };

// Whether the columns of the body go on in the labels below one cell of the title, and end at the title.
CellFit FitCell(const HeaderOverBody& over, const CJXQDFLR_FloatRange& cell,
                const CJXQDFLR_Rect& header_box) {
  constexpr float kClearLabelGap = 3;  // on the page
  const TableGridBand &title = over.levels.title, &labels = over.levels.labels;
  const auto goes_on = [&](const CJXQDFLR_RangeList& above, const RangeGap& gap, auto is_enough) {
    return AnyGapOf(above, [&](const RangeGap& other) {
      return cell.Contains(other.range) && is_enough(SharedLength(other, gap), other.Width());
    });
  };
  // `columns` counts gaps of the whole body, but `matched` just those that meet a label gap inside
  // this cell. With three such gaps in the body, of which two go on here, the result is kSome.
  int columns = 0, matched = 0, aligned = 0;
  for (const RangeGap& gap : Gaps(over.body)) {
    if (!(gap.Width() >= over.body_width)) continue;
    if (!over.header.Extent().Contains(gap.range)) return CellFit::kNone;
    if (goes_on(title.cross_extents, gap, [&](float shared, float) { return shared > title.char_width; }))
      return CellFit::kNone;
    ++columns;
    matched += goes_on(labels.cross_extents, gap, [&](float shared, float width) {
      return shared > labels.char_width || (width > kClearLabelGap && shared > over.body_width);
    });
    aligned += goes_on(over.header, gap, [&](float shared, float) { return shared > labels.char_width; });
  }
  if (matched == 0) return CellFit::kNone;
  // The title ends no column, so it must stand in the middle of all.
  if (aligned == matched && !Middle(header_box.Horizontal(), 0.5f).ContainsValue(over.Title().Center()))
    return CellFit::kNone;
  return matched == columns ? CellFit::kAll : CellFit::kSome;
}

}  // namespace

bool SplitSpanningHeaderLine(Fill& fill, const Area& strip) {
  constexpr std::string_view kRule = "a title above the columns has a row of its own";
  if (strip.box().y != fill.pass_top_row) return false;
  const std::vector<int> rows = strip.Lines(kRowLines);
  if (rows.size() < 3 || (rows[1] - rows[0] > kLowHeader && !fill.IsBorderless())) return false;
  const Area header = strip.Part(Axis::Y, {rows[0], rows[1]});
  const std::optional<CJXQDFLR_Rect> header_box = header.PageBox();
  if (!header_box || header.Lines(kColumnLines).size() != 2 ||
      HasPartialLineInside(fill, strip, {rows[0], rows[1]})) {
    return false;
  }
  const std::optional<TitleAndLabels> levels = FindTitleAndLabels(fill, header);
  if (!levels || levels->labels.cross_extents.Count() < 2) return false;

  const Area body = strip.After(kRowLines, rows[1]);
  const std::optional<CharSize> size = body.Characters();
  if (!size || body.Content(Axis::X).Count() < 2) return false;
  const HeaderOverBody over{*levels, Union(levels->title, levels->labels), body.Content(Axis::X),
                            size->width};
  if (!DoLabelsHaveColumnsOfBody(over) || DoesTitleLeaveColumn(over)) return false;
  const std::vector<float> cells = TitleCells(over);
  if (cells.size() < 2) return false;
  bool fits_all = true;
  for (size_t i = 1; i < cells.size(); ++i) {
    const CellFit fit = FitCell(over, {cells[i - 1], cells[i]}, *header_box);
    if (fit == CellFit::kNone) return false;
    fits_all = fits_all && fit == CellFit::kAll;
  }

  const float y = SnapSeparatorToRuling(fill, kRowLines, levels->gap, levels->gap.Center());
  const std::optional<int> row = PixelLineAt(fill.lines, kRowLines, y);
  // The snapped line must fall strictly between the two lines of the header; on either of them it
  // would part nothing.
  if (!row || *row <= rows[0] || *row >= rows[1]) return false;
  AddRow(fill, *row, y, strip.Span(Axis::X), kRule);
  Finish(fill, kColumnLines, strip.Before(kRowLines, *row));
  // The title's elements are taken out of the content, so that the title cannot cover gaps between
  // the labels.
  const Area below(fill.lines, strip.content().Without(levels->title.elements),
                   strip.After(kRowLines, *row).box());
  DetectColumnSeparators(fill, below);
  if (levels->has_two_rows_of_labels && !fits_all) {
    // The first test of this function lets through strips that start at pass_top_row, so the value
    // moves to the new line for the second search. Setting it back to strip.box().y restores the
    // old value, because that test has shown the two to be equal.
    fill.pass_top_row = *row;
    DetectColumnSeparators(fill, below);
    fill.pass_top_row = strip.box().y;
  }
  return true;
}

}  // namespace layout

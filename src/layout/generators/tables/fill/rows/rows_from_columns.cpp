// Rows from the lines of the columns, where each column falls into blocks, and the blocks of one stand beside
// those of the others:
//
//   Bolt, galvanised     12    M8
//   or stainless
//
//   Nut                   7    M8, M10
//                              and M12

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/first_column.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/row_gap.h"
#include "layout/generators/tables/fill/gaps/row_pairs.h"
#include "layout/generators/tables/fill/gaps/separator_agreement.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

// A line for `place`, which lies in `gap`: between two lines of text, if one is above and one below it.
void AddRowPlace(const Fill& fill, const StripRows& rows, const CJXQDFLR_Rect& box,
                 const CJXQDFLR_FloatRange& gap, float place, std::vector<float>& places) {
  // Where no single gap between lines holds `gap`, the place is taken as it is. Otherwise the line
  // is sought between the two neighbouring lines of text, and if none is found there, no place is
  // added.
  const int between = IndexOfGapHolding(rows.lines, gap);
  if (between < 0) {
    places.push_back(place);
  } else if (const std::optional<float> line =
                 AddSeparatorBetweenBands(fill, box, rows.strip.Span(Axis::X), rows.lines.At(between),
                                          rows.lines.At(between + 1), places)) {
    places.push_back(*line);
  }
}

// Known lines are looked up by exactly the same span, so one over other columns does not count.
// With a width of 10, a place at 100 is known if a line lies between 95 and 105, both ends
// excluded.
bool IsRowKnown(const Fill& fill, CJXQDFLR_IntRange span, float place, float width) {
  return std::ranges::any_of(std::array{&fill.text_lines, &fill.closed_places}, [&](const auto* lines) {
    const auto known = (*lines)[kRowLines].find(span);
    if (known == (*lines)[kRowLines].end()) return false;
    const auto next = known->second.upper_bound(place - 0.5f * width);
    return next != known->second.end() && *next < place + 0.5f * width;
  });
}

bool IsWholeTable(const Fill& fill, const Area& strip) { return strip.box() == fill.fill_box; }

// The top line of the table, with a title over each column, is a row of its own.
bool SeparateHeaderRow(Fill& fill, const StripRows& rows) {
  const Area& strip = rows.strip;
  const int count = rows.lines.Count();
  if (count < 3 || !IsWholeTable(fill, strip) || strip.Lines(kColumnLines).size() < 3 ||
      strip.Text().size() < 3) {
    return false;
  }
  // Text runs from the top, while `rows.lines` runs from the bottom; hence the front of one is
  // compared with the back of the other.
  const TableGridBand& titles = strip.Text().front();
  const CJXQDFLR_FloatRange line = titles.along_extents.Front();
  if (titles.along_extents.Count() != 1 || line.Length() > rows.character.height + rows.line_gap ||
      !line.NearlyEqual(rows.lines.Back())) {
    return false;
  }
  const std::optional<CJXQDFLR_Rect> box = strip.PageBox();
  if (!box) return false;
  // A title has to lie wholly within its column. One that spreads over two columns serves neither,
  // and the row is not split off.
  const bool has_all_titles = std::ranges::all_of(strip.Columns(), [&](const Area& column) {
    const std::optional<CJXQDFLR_Rect> cell = column.PageBox();
    return cell && std::ranges::any_of(titles.cross_extents, [&](const CJXQDFLR_FloatRange& title) {
             return cell->Horizontal().Contains(title);
           });
  });
  if (!has_all_titles) return false;
  const CJXQDFLR_IntRange span = strip.Span(Axis::X);
  const std::optional<float> place =
      AddSeparatorBetweenBands(fill, *box, span, rows.lines.At(count - 2), rows.lines.At(count - 1));
  if (!place || IsRowKnown(fill, span, *place, rows.line_gap)) return false;
  Propose(fill, kRowLines, *place, span, "titles over all columns");
  return true;
}

// Another column has the same blocks as the first one.
bool HasPairedColumn(const StripColumns& columns, std::span<const CJXQDFLR_RangeList> blocks,
                     const CJXQDFLR_RangeList& first) {
  if (blocks.size() < 3 || first.Count() < 2) return false;
  for (size_t i = 1; i < blocks.size(); ++i) {
    if (columns.spans[i].Count() != first.Count() || blocks[i].Count() != first.Count()) continue;
    CJXQDFLR_RangeList both = first;
    both.AddAll(blocks[i]);
    if (both.Count() == first.Count()) return true;
  }
  return false;
}

}  // namespace

// Columns without content are left out, so an index here need not be that of the strip's column.
// `lines` and `spans` grow together and share their indices.
StripColumns::StripColumns(const Area& strip) {
  for (const Area& column : strip.Columns()) {
    CJXQDFLR_RangeList span = UniteExtents(column.ContentRows(), &TableGridBand::along_extents);
    if (span.IsEmpty()) continue;
    lines.push_back(column.ContentRows());
    spans.push_back(std::move(span));
  }
}

// `width` is how near a known line must be to stand for a new one. The caller isn't told whether
// any line was left to propose.
void ProposeNewRows(Fill& fill, const Area& strip, std::span<const float> places, float width,
                    std::string_view rule) {
  const CJXQDFLR_IntRange span = strip.Span(Axis::X);
  for (const float place : places) {
    if (!IsRowKnown(fill, span, place, width)) Propose(fill, kRowLines, place, span, rule);
  }
}

// True means that the strip is dealt with and the caller stops, even if no row was proposed; false
// lets it go on to the other ways of finding rows.
bool BuildRowGridFromColumnBands(Fill& fill, const StripRows& rows) {
  constexpr float kNearlyAll = 0.95f;
  const CJXQDFLR_RangeList& lines = rows.lines;
  if (lines.IsEmpty() || rows.strip.Lines(kColumnLines).size() < 3) return false;
  const StripColumns columns(rows.strip);
  // A first column with fewer than two lines can't be divided, so the strip is closed without
  // rows.
  if (columns.spans.empty() || columns.spans.front().Count() < 2) return true;

  const CJXQDFLR_RangeList& first_column = columns.spans.front();
  // Lines nearer than this belong to one block. With characters 10 high and a line gap of 4 the
  // margin is 14: a gap of 4 is bridged, one of 20 parts two blocks.
  const float margin = rows.character.height + rows.line_gap;
  std::vector<CJXQDFLR_RangeList> blocks(columns.spans.size());
  for (size_t i = 0; i < blocks.size(); ++i) CopyRangesBridgingGaps(columns.spans[i], margin, blocks[i]);
  CJXQDFLR_RangeList first = blocks.front();
  if (first.IsEmpty()) return false;
  // Both helpers work on `blocks`, so `first`, a copy, is taken anew after each success. The
  // second one starts from what the first has left.
  const bool is_settled = SplitFirstListByDenserRow(lines, columns.spans, blocks, margin);
  if (is_settled) first = blocks.front();
  if (ExtendFirstListByDenserRow(lines, columns.spans, blocks, margin)) first = blocks.front();

  const bool is_confirmed = HasPairedColumn(columns, blocks, first);
  const CJXQDFLR_FloatRange all = lines.Extent(), own = first_column.Extent();
  // A first column over nearly the full height may be plain lines of text. Its blocks count only
  // if another column pairs with them, a denser row has split them, or the column is sparse.
  if (own.Length() > kNearlyAll * all.Length() && !is_confirmed && !is_settled &&
      !IsFirstListSparse(columns.spans, margin)) {
    return false;
  }
  if (first.Count() == 1) return CheckFirstColumnPlacement(lines, columns.spans, first_column, first, margin);
  // Equal counts mean that no lines of the first column were joined. If the titles then make a
  // row, that is the only line this call proposes.
  if (first.Count() >= 3 && first.Count() == first_column.Count() && SeparateHeaderRow(fill, rows))
    return true;
  if (!is_settled) {
    if (!HasDominantContentInWidestColumn(lines, first_column, first, margin)) return false;
    const float block = first.TotalLength() / static_cast<float>(first.Count());
    // The first column reaches almost to both ends here, so it needs support again. With blocks of
    // 30 and 20 the mean is 25: text from 0 to 100 and a column from 20 to 95, at a margin of 14,
    // leave 5 above and 20 below, and the strip is refused.
    if (all.hi - own.hi <= margin && own.lo - all.lo <= block && !is_confirmed &&
        !IsFirstListSparse(columns.spans, margin)) {
      return false;
    }
  }

  const std::optional<CJXQDFLR_Rect> box = rows.strip.PageBox();
  if (!box || first.Count() < 2) return false;
  const RowGapFacts facts{columns.lines, columns.spans, lines, rows.character.height, rows.line_gap};
  std::vector<float> places;
  for (int i = 0; i < first.GapCount(); ++i) {
    const std::optional<CJXQDFLR_FloatRange> gap = SelectSeparatorGap(facts, first.GapAt(i));
    if (!gap || !gap->HasLength()) continue;
    // The centre of the gap is only the starting point, which a ruling in the gap may replace.
    AddRowPlace(fill, rows, *box, *gap, SnapSeparatorToRuling(fill, kRowLines, *gap, gap->Center()), places);
  }
  if (places.empty()) return false;
  ProposeNewRows(fill, rows.strip, places, rows.line_gap, "blocks side by side");
  // The band is keyed by the strip's vertical span, so a later entry for the same span takes its
  // place.
  fill.row_bands[rows.strip.Span(Axis::Y)] = rows.strip.Span(Axis::X);
  return true;
}

// For a first column that is divided more finely than the rest. The other columns must agree on
// their blocks, and the lines of the first are then joined until they match, say 6 lines into 3
// rows.
bool BuildRowsFromSubTable(Fill& fill, const StripRows& rows, float least_gap) {
  constexpr float kClear = 1.25f;  // a gap must be so much wider than the next best
  const std::optional<CJXQDFLR_Rect> box = rows.strip.PageBox();
  if (rows.lines.IsEmpty() || rows.strip.Lines(kColumnLines).size() < 3 || !box) return false;
  // Gaps between the ink of such lines differ only by their letters.
  if (AreLinesEvenlySpaced(rows.strip.Columns().front().Text())) return false;

  const bool is_lite = fill.edition() == Edition::Lite;
  std::vector<CJXQDFLR_RangeList> columns;
  for (const Area& column : rows.strip.Columns()) {
    CJXQDFLR_RangeList joined;  // slivers belong to the line above them
    for (const CJXQDFLR_FloatRange& line : column.Content(Axis::Y)) {
      const CJXQDFLR_FloatRange last = joined.Back();
      // Lite joins any lines this close; other editions only where the lower one is itself a
      // sliver. With a least gap of 2, a sliver from 10 to 11 and a line from 12.5 to 20 become
      // one from 10 to 20.
      if (!joined.IsEmpty() && (is_lite || last.Length() <= least_gap) && line.lo - last.hi <= least_gap) {
        joined.SetAt(joined.Count() - 1, last.United(line));
      } else {
        joined.Append(line);
      }
    }
    if (!joined.IsEmpty()) columns.push_back(std::move(joined));
  }
  if (columns.size() < 3) return false;
  const CJXQDFLR_RangeList& first = columns.front();
  const std::span<const CJXQDFLR_RangeList> others(columns.begin() + 1, columns.end());
  const CJXQDFLR_RangeList all_others = UnionOf(others);
  const int count = all_others.Count();
  // Each column must have as many blocks as their union, so none may have a block that the others
  // lack.
  if (count < 2 || count >= first.Count() ||
      std::ranges::any_of(others, [&](const CJXQDFLR_RangeList& list) { return list.Count() != count; }) ||
      !AllPairsPass(others.size(), [&](size_t a, size_t b) { return DivideAlike(others[a], others[b]); })) {
    return false;
  }

  // Each gap of the others must go on in one of the first column.
  float least = rows.character.height;
  for (const RangeGap& gap : Gaps(all_others)) {
    float widest = -1, next = -1;
    for (const RangeGap& own : GapsMeeting(first, gap.range)) {
      const float shared = own.range.Intersection(gap.range).Length();
      // The runner-up is updated before the widest, so that a beaten maximum moves down. Overlaps
      // of 3, 8 and 5 end with 8 and 5, which passes as 1.25 * 5 is below 8; with 7 in place of 5
      // the choice would be unclear.
      next = std::max(next, std::min(shared, widest));
      widest = std::max(widest, shared);
    }
    if (widest < 0 || (next >= 0 && kClear * next > widest)) return false;
    least = std::min(least, widest);
  }
  CJXQDFLR_RangeList coarse;
  // The small deduction keeps a gap open that is just as wide as the narrowest one matched above.
  CopyRangesBridgingGaps(first, least - 1e-6f, coarse);
  // Joining by width alone may merge too much or too little, so the result is held against every
  // other column.
  if (std::ranges::any_of(others, [&](const CJXQDFLR_RangeList& list) {
        return list.Count() != coarse.Count() || !IsDivisionCompatible(list, coarse);
      })) {
    return false;
  }

  std::vector<float> places;
  for (const RangeGap& gap : Gaps(coarse)) {
    const float place = SnapSeparatorToRuling(fill, kRowLines, gap.range, gap.range.Center());
    // A range of no length stands for the place itself, so that the line gap around it is found
    // even if the coarse gap takes in several lines.
    AddRowPlace(fill, rows, *box, CJXQDFLR_FloatRange::At(place), place, places);
  }
  ProposeNewRows(fill, rows.strip, places, rows.character.height, "rows of the other columns");
  fill.row_bands[rows.strip.Span(Axis::Y)] = rows.strip.Span(Axis::X);
  return true;
}

}  // namespace layout

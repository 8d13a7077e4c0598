/*
 * Derives a table grid from the gaps in lines of text, without any drawn rules.
 * BuildTextTableGrid() joins the pieces of each line into segments and puts a column bound in the
 * middle of each gap that the lines share. GridBuilder then classifies the border pieces between
 * lines and at bounds, merges cells, and turns what is left into links between grid points. Last,
 * lines at the end that have a single segment must fit the columns found. Row borders are kept as
 * line indices of the block, and ComputeRowCoordinates() turns them into places.
 */
#include "layout/paragraph/text_tables/text_grid.h"

#include "layout/basics/grid_links.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;
using Segments = std::vector<CJXQDFLR_RangeList>;

// What stands at a piece of a border. Those between kText and kEmptyInRow are drawn.
enum class Border : uint8_t {
  kNone,        // text crosses it, or the lines touch
  kText,        // text on both sides
  kTextBefore,  // only above; at the top of the table: below it is none
  kTextAfter,
  kEmptyInRow,  // no text on either side, but the rest of the line is a border
  kEmpty,
  kMerged,  // inside a cell
};

// This compares by the order of the enum, so a new kind must be put inside or outside the drawn
// group on purpose.
bool IsDrawn(Border border) { return border >= Border::kText && border <= Border::kEmptyInRow; }
// At the foot of the table the pieces are kText or kTextAfter, so this holds there as well and
// closes the last run.
bool StartsText(Border border) { return border == Border::kText || border == Border::kTextAfter; }

// Both border lists have one entry per grid point, (rows + 1) * (spans + 1), which is the layout
// of the links in the finished grid. The last column of the horizontal ones and the last row of
// the vertical ones stay kNone.
class GridBuilder {
 public:
  GridBuilder(const RangeFacts& range, const Segments& segments, std::vector<float> bounds)
      : block_(range.block),
        first_(range.lines.begin),
        rows_(range.Count()),
        spans_(static_cast<int>(bounds.size()) - 1),
        segments_(segments),
        bounds_(std::move(bounds)),
        horizontal_((rows_ + 1) * (spans_ + 1), Border::kNone),
        vertical_((rows_ + 1) * (spans_ + 1), Border::kNone) {}

  // The order matters. Horizontal borders are derived from vertical ones, touching lines then lose
  // theirs, and rows of values get them back. The merging steps come last because they read the
  // result of all that.
  TextGrid Build() {
    MarkVerticalBorders();
    MarkHorizontalBorders();
    ApplyLineGapSeparators();
    CloseValueRowBoundaries();
    MergeColumnRuns();
    MergeSpanningColumns();

    TextGrid grid{{}, bounds_, std::vector<PerAxis<bool>>(horizontal_.size())};
    // The first link goes right from the grid point and the second goes down, as TableBuilder
    // reads them.
    for (size_t i = 0; i < grid.links.size(); ++i)
      grid.links[i] = {IsDrawn(horizontal_[i]), IsDrawn(vertical_[i])};
    PruneCellGridLinks(rows_ + 1, spans_ + 1, grid.links);
    // At first each line is a row of its own, and the last entry is one past the last line.
    // Borders that ended up without links are dropped right after.
    for (int i = 0; i <= rows_; ++i) grid.row_lines.push_back(first_ + i);
    DropUnlinkedBoundaries(grid);
    return grid;
  }

 private:
  // The border above a row, from one column bound to the next.
  Border& Above(int row, int span) { return horizontal_[row * (spans_ + 1) + span]; }
  // The one at a column bound, along a row.
  Border& At(int row, int bound) { return vertical_[row * (spans_ + 1) + bound]; }
  CJXQDFLR_FloatRange Span(int span) const { return {bounds_[span], bounds_[span + 1]}; }
  bool HasText(int row, int span) const {
    return std::ranges::any_of(segments_[row], [&](const CJXQDFLR_FloatRange& segment) {
      // Merely touching a bound is not enough, while a segment across a bound counts for the spans
      // on both sides.
      return segment.Intersection(Span(span)).HasLength();
    });
  }
  template <class Test>
  bool AnySpan(int row, Test test) {
    for (int span = 0; span < spans_; ++span) {
      if (test(Above(row, span))) return true;
    }
    return false;
  }
  bool IsFullRowSeparator(int row, int from, int to) {
    for (int span = from; span < to; ++span) {
      if (!IsDrawn(Above(row, span))) return false;
    }
    return true;
  }

  void MarkVerticalBorders() {
    for (int row = 0; row < rows_; ++row) {
      const CJXQDFLR_FloatRange extent = segments_[row].Extent();
      for (int bound = 0; bound <= spans_; ++bound) {
        const float place = bounds_[bound];
        // The outer bounds are borders whatever the text does. An inner one is a border unless
        // text crosses it: at 50 it is one for segments 0 to 40 and 60 to 100, but not for a
        // segment 0 to 100.
        const bool is_border = bound == 0 || bound == spans_ || place < extent.lo || place > extent.hi ||
                               segments_[row].FindGapContainingValue(place) >= 0;
        At(row, bound) = is_border ? Border::kText : Border::kNone;
      }
    }
  }

  void MarkHorizontalBorders() {
    for (int row = 1; row < rows_; ++row) {
      for (int bound = 1; bound <= spans_; ++bound) {
        if (At(row, bound) != At(row - 1, bound)) {
          // Where a cell of one row lies over several of the other, all of it has a border.
          for (int span = bound - 1; span >= 0; --span) {
            Above(row, span) = Border::kText;
            if (IsDrawn(At(row, span)) && IsDrawn(At(row - 1, span))) break;
          }
        }
        const bool above = HasText(row - 1, bound - 1), below = HasText(row, bound - 1);
        // The kinds record which side has text, because the merging steps need more than whether a
        // border is drawn.
        Above(row, bound - 1) = above ? (below ? Border::kText : Border::kTextBefore)
                                      : (below ? Border::kTextAfter : Border::kEmpty);
      }
    }
    for (int span = 0; span < spans_; ++span) {
      // Head and foot get drawn kinds in both cases, so the outline of the table is closed even
      // over empty columns.
      Above(0, span) = HasText(0, span) ? Border::kText : Border::kTextBefore;
      Above(rows_, span) = HasText(rows_ - 1, span) ? Border::kText : Border::kTextAfter;
    }
  }

  void ApplyLineGapSeparators() {
    for (int row = 1; row < rows_; ++row) {
      // Lines without a gap between them lose the whole border, whatever the text suggested.
      // CloseValueRowBoundaries() may restore it.
      const bool touches = block_.LineGapBefore(first_ + row) <= 0;
      const bool has_text = AnySpan(row, [](Border border) { return border == Border::kText; });
      for (int span = 0; span < spans_; ++span) {
        if (touches) {
          Above(row, span) = Border::kNone;
        } else if (has_text && Above(row, span) == Border::kEmpty) {
          // An empty piece is drawn only if some other piece of this border has text on both
          // sides. Text and empty become a full separator, but text-before and empty do not.
          Above(row, span) = Border::kEmptyInRow;
        }
      }
    }
  }

  // ---- Lines that touch, and yet are rows: they hold one value below the other

  // In painting order, what the line has in a span; null when there is nothing.
  CJXQDFLR_IntRange ContentOrderRangeInSpan(const Line& line, const CJXQDFLR_FloatRange& span) const {
    CJXQDFLR_IntRange order;
    const auto add = [&](const CJXQDFLR_ContentElement* content) {
      order.AddIndex(content->GetPageObjectIndex());
    };
    const CJXQDFLR_StructureContents& contents = line.element->GetContents();
    for (int i = 0; i < contents.Count(); ++i) {
      const IJXQDFLR_Element& item = *contents.At(i);
      // An item that is partly outside the span is ignored, with everything in it.
      if (!span.Contains(block_.frame.Along(BoxOf(item)))) continue;
      if (const auto* content = item.AsContentElement()) {
        add(content);
      } else {
        std::ranges::for_each(GetContentElementsDeep(*item.AsStructureElement()), add);
      }
    }
    return order;
  }

  // Decides whether a boundary without a full border still parts two rows. A span speaks for it
  // when it already has a border or when both lines pass IsPageReferenceText() there.
  bool HoldsRowsOfValues(int row) {
    const Line &above = *block_.lines[first_ + row - 1], &below = *block_.lines[first_ + row];
    int values = 0, separated = 0;
    for (int span = 0; span < spans_; ++span) {
      if (Above(row, span) != Border::kNone) {
        ++separated;
      } else if (above.IsPageReferenceText(Span(span)) && below.IsPageReferenceText(Span(span))) {
        // In other spans the upper line must have been painted before the lower one begins. One
        // span where it was not refuses the boundary.
        ++values;
      } else if (ContentOrderRangeInSpan(above, Span(span)).end >=
                 ContentOrderRangeInSpan(below, Span(span)).begin) {
        return false;
      }
    }
    // At least one span must hold values, and half of the spans must speak for the boundary: of 5
    // spans 2 are too few and 3 are enough.
    return values >= 1 && 2 * (values + separated) >= spans_;
  }

  void CloseValueRowBoundaries() {
    // The last full separator, or -1 once a partial border with text on both sides has followed
    // it. The head of the table is full, so 0 is a valid start.
    int last_full = 0;
    for (int row = 1; row <= rows_; ++row) {
      if (!IsFullRowSeparator(row, 0, spans_)) {
        if (AnySpan(row, [](Border border) { return border == Border::kText; })) last_full = -1;
        continue;
      }
      // Between two full separators, such as 0 and 3, the boundaries 1 and 2 are tested one by
      // one. Nothing is tested if the stretch was marked -1.
      for (int i = last_full + 1; last_full >= 0 && i < row; ++i) {
        if (!HoldsRowsOfValues(i)) continue;
        for (int span = 0; span < spans_; ++span) {
          Border& border = Above(i, span);
          // The other kinds found here are drawn already, so this makes the boundary a full
          // separator.
          if (border == Border::kNone) border = Border::kText;
          if (border == Border::kEmpty) border = Border::kEmptyInRow;
        }
      }
      last_full = row;
    }
  }

  // ---- Cells of several lines or columns

  // Text in the first column begins a row; the lines below it belong to its cells. Single lines in a column
  // mean that it is set like the one before it.
  void MergeColumnRuns() {
    int begin = 0;
    for (int end = 1; end <= rows_; ++end) {
      // The foot passes this test, so the last group is closed too.
      if (!StartsText(Above(end, 0))) continue;
      std::vector<CJXQDFLR_IntRange> runs;
      // A group of one line has nothing to merge. In the first span no text starts inside the
      // group, so its own run is the whole group, and later spans have runs to fall back on.
      for (int span = 0; span < spans_ && end - begin > 1; ++span) {
        std::vector<CJXQDFLR_IntRange> own_runs;
        int last_cut = begin;
        bool is_regular = true;
        for (int row = begin + 1; row < end && is_regular; ++row) {
          if (!StartsText(Above(row, span))) continue;
          is_regular = row - last_cut > 1;
          own_runs.push_back({last_cut, row});
          last_cut = row;
        }
        if (is_regular) {
          own_runs.push_back({last_cut, end});
          runs = std::move(own_runs);
        }
        for (const CJXQDFLR_IntRange run : runs) {
          // The first border of a run stays, and those inside it vanish. This overwrites whatever
          // kind was there.
          for (int row = run.begin + 1; row < run.end; ++row) Above(row, span) = Border::kMerged;
        }
      }
      begin = end;
    }
  }

  // Columns that are parted in some lines only are one cell where the rows around them leave room.
  void MergeSpanningColumns() {
    int left = 0;
    for (int right = 1; right <= spans_; ++right) {
      bool is_full = true;
      // A bound that is a border in all rows limits the merging. The last bound is one, so the
      // final stretch is handled too.
      for (int row = 0; row < rows_; ++row) is_full &= IsDrawn(At(row, right));
      if (!is_full) continue;
      if (right - left > 1) MergeSpans(left, right);
      left = right;
    }
  }

  void MergeSpans(int left, int right) {
    // The row at which the current group begins, or -1 when a border reaches over only part of the
    // spans, in which case the group is left alone.
    int top = 0;
    for (int row = 1; row <= rows_; ++row) {
      if (IsFullRowSeparator(row, left, right)) {
        int with_text = 0;
        for (int span = left; top >= 0 && span < right; ++span) {
          // The border at top is full, so what is counted are spans with text beginning below it.
          // With one such span at most, the others are room for it: text over span 1 and nothing
          // over span 2 become one cell.
          with_text += Above(top, span) != Border::kTextBefore && Above(top, span) != Border::kEmptyInRow;
        }
        for (int i = top; top >= 0 && with_text <= 1 && i < row; ++i) {
          for (int bound = left + 1; bound < right; ++bound) At(i, bound) = Border::kMerged;
        }
        top = row;
        continue;
      }
      for (int span = left; span < right; ++span) {
        // A border in part of the spans means that they have different rows, and they cannot
        // become one cell.
        if (IsDrawn(Above(row, span))) top = -1;
      }
    }
  }

  static void DropUnlinkedBoundaries(TextGrid& grid) {
    const auto width = static_cast<int>(grid.column_bounds.size());
    // Going backwards keeps the positions of the rows still to be visited valid while entries are
    // erased.
    for (int row = grid.Rows(); row >= 0; --row) {
      const auto nodes = grid.links.begin() + row * width;
      if (std::any_of(nodes, nodes + width, [](const PerAxis<bool>& links) { return links.x; })) continue;
      grid.links.erase(nodes, nodes + width);
      grid.row_lines.erase(grid.row_lines.begin() + row);
    }
    for (int bound = width - 1; bound >= 0; --bound) {
      bool is_linked = false;
      for (int row = 0; row <= grid.Rows(); ++row) is_linked |= grid.LinksAt(row, bound).y;
      if (is_linked) continue;
      for (int row = grid.Rows(); row >= 0; --row) {
        // One link is taken out of each row, the last row first. With 3 bounds and 3 row borders,
        // bound 1 means indices 7, 4 and 1. The width used here must still be the old one, so the
        // bound itself is erased afterwards.
        grid.links.erase(grid.links.begin() + row * static_cast<int>(grid.column_bounds.size()) + bound);
      }
      grid.column_bounds.erase(grid.column_bounds.begin() + bound);
    }
  }

  const Block& block_;
  // spans_ is read from the bounds handed in, so it must be declared before bounds_, which moves
  // them away.
  const int first_, rows_, spans_;
  const Segments& segments_;
  const std::vector<float> bounds_;
  std::vector<Border> horizontal_, vertical_;
};

// The start and end of the lines, and the middle of each gap that all have in common.
std::vector<float> ComputeColumnBoundaries(const RangeFacts& range, const Segments& segments, float gap) {
  const CJXQDFLR_RangeList columns = CloseNarrowGaps(UnionOf(segments), gap);
  const CJXQDFLR_FloatRange extent = range.block.frame.Along(BoxOfLines(range.block, range.lines));
  std::vector<float> bounds = {extent.lo};
  for (int i = 0; i < columns.GapCount(); ++i) bounds.push_back(columns.GapAt(i).Center());
  bounds.push_back(extent.hi);
  return bounds;
}

// The columns that a range lies in.
CJXQDFLR_IntRange BoundaryIndexRange(std::span<const float> bounds, const CJXQDFLR_FloatRange& range) {
  CJXQDFLR_IntRange indices;
  for (int i = 0; i < std::ssize(bounds); ++i) {
    // With bounds 0, 50, 100 the range 10 to 40 gives 0 to 1, and 10 to 60 gives 0 to 2. This
    // needs ascending bounds, as begin takes the last match and end the first. An end beyond the
    // bounds stays unset.
    if (range.lo >= bounds[i]) indices.begin = i;
    if (range.hi <= bounds[i] && indices.end == kNoIndex) indices.end = i;
  }
  return indices;
}

// At the end there may be lines without columns, if text in other lines is placed like them.
bool CheckTrailingSingleSegmentLines(const RangeFacts& range, const Segments& segments,
                                     std::span<const float> bounds) {
  int end = range.Count();
  CJXQDFLR_FloatRange trailing;
  while (end > 0 && segments[end - 1].Count() == 1) trailing.Union(segments[--end].Front());
  if (!trailing.HasLength()) return true;
  // No line has two segments then, so there is nothing that shows columns.
  if (end == 0) return false;

  int shared_columns = 0;
  for (size_t i = 0; i + 1 < bounds.size(); ++i) {
    int inside = 0;
    for (const CJXQDFLR_RangeList& line : segments) {
      for (const CJXQDFLR_FloatRange& segment : line)
        inside += CJXQDFLR_FloatRange{bounds[i], bounds[i + 1]}.Contains(segment);
    }
    // A column is shared when at least two segments lie wholly inside it. Two such columns are
    // needed before the places are compared.
    shared_columns += inside > 1;
  }
  const CJXQDFLR_IntRange place = BoundaryIndexRange(bounds, trailing);
  for (int i = 0; i < end && shared_columns > 1; ++i) {
    for (const CJXQDFLR_FloatRange& segment : segments[i]) {
      if (BoundaryIndexRange(bounds, segment).Equals(place)) return true;
    }
  }
  for (int i = end; i < range.Count(); ++i) {
    // A trailing line that stands beside a neighbour instead of below it is accepted as well.
    if (LineOverlapsNeighbour(range.block, range.lines.begin + i)) return true;
  }
  return false;
}

}  // namespace

CJXQDFLR_RangeList CloseNarrowGaps(CJXQDFLR_RangeList extents, float gap) {
  // The next larger float makes a gap of exactly this width count as narrow too.
  extents.MergeCloserThan(std::nextafter(gap, std::numeric_limits<float>::infinity()));
  return extents;
}

CJXQDFLR_Rect BoxOfLines(const Block& block, CJXQDFLR_IntRange lines) {
  CJXQDFLR_Rect box;
  for (int i = lines.begin; i < lines.end; ++i) box.Union(block.lines[i]->bbox);
  return box;
}

// Gives one place per entry of row_lines, from head to foot, so the values may descend. Outer
// places come from the box and inner ones lie in the middle of the gap before their line. The last
// entry of row_lines is one past the last line and is not used as an index.
std::vector<float> ComputeRowCoordinates(const Block& block, const CJXQDFLR_Rect& box,
                                         std::span<const int> row_lines) {
  const ReadingFrame& frame = block.frame;
  std::vector<float> coordinates = {frame.Edge(box, kHead)};
  for (size_t i = 1; i + 1 < row_lines.size(); ++i) {
    const int line = row_lines[i];
    coordinates.push_back(frame.Edge(block.lines[line]->bbox, kHead) -
                          frame.Sign(kHead) * block.LineGapBefore(line) / 2);
  }
  coordinates.push_back(frame.Edge(box, kFoot));
  return coordinates;
}

bool LineOverlapsNeighbour(const Block& block, int index) {
  constexpr float kNearlyAll = 0.9f;
  const CJXQDFLR_FloatRange extent = block.frame.Across(block.lines[index]->bbox);
  return std::ranges::any_of(std::array{index - 1, index + 1}, [&](int neighbour) {
    // At the ends of the block there is no neighbour, and an empty range is compared instead.
    const Line* line = block.StateGetItem(neighbour);
    const CJXQDFLR_FloatRange other = line ? block.frame.Across(line->bbox) : CJXQDFLR_FloatRange{};
    return FloatRangesOverlapByRatio(extent, other, kNearlyAll) ||
           FloatRangesOverlapByRatio(other, extent, kNearlyAll);
  });
}

std::optional<TextGrid> BuildTextTableGrid(const RangeFacts& range, float gap) {
  Segments segments;
  for (const Line& line : range.Lines()) {
    // One line without extents rejects the whole range. The trailing check relies on this when it
    // takes the first segment of a line.
    if (line.child_ranges.IsEmpty()) return std::nullopt;
    segments.push_back(CloseNarrowGaps(line.child_ranges, gap));
    // Column bounds ascend along the line, so the segments are made to run the same way, whatever
    // the reading direction.
    segments.back().forward = true;
  }
  std::vector<float> bounds = ComputeColumnBoundaries(range, segments, gap);
  // Only start and end are there, so the lines have no gap in common.
  if (bounds.size() < 3) return std::nullopt;
  TextGrid grid = GridBuilder(range, segments, std::move(bounds)).Build();
  // The bounds of the finished grid are used, not the first ones, since merging may have dropped
  // some.
  if (!CheckTrailingSingleSegmentLines(range, segments, grid.column_bounds)) return std::nullopt;
  return grid;
}

}  // namespace layout

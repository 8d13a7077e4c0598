// The rows of a strip vote on each place at which a line between columns is proposed.
//
//   Name       Price     yes
//   Bolt          12     yes
//   sold out today       no: text runs across the place

#include "layout/generators/tables/fill/columns/column_votes.h"

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"

namespace layout {
namespace {

// `pixels` is the height of the row in the grid, `page` the same from bottom to top on the page.
// `lines` holds indexes into ContentRows() of the strip.
struct VotingRow {
  CJXQDFLR_IntRange pixels;
  CJXQDFLR_FloatRange page;
  CJXQDFLR_IntRangeSet lines;  // of text, by their index
  CJXQDFLR_RangeList content;  // of them, from left to right
};

// Sorts the text of a strip into its rows once, then answers for one place at a time. FindRows()
// has to come first, since without rows RowsFor() returns an empty list. Fill, strip and places
// are only referred to and must outlive the vote.
class VoteOfRows {
 public:
  VoteOfRows(const Fill& fill, const Area& strip, std::span<const float> places)
      : fill_(fill), strip_(strip), places_(places) {}

  // False when a row has no place on the page.
  bool FindRows() {
    for (const Area& row : strip_.Rows()) {
      const std::optional<CJXQDFLR_Rect> box = row.PageBox();
      if (!box) return false;
      if (rows_.empty()) edges_.push_back(box->top);
      // The top of a row is the foot of the one before, so rows adjoin on the page and n rows give
      // n + 1 edges, from high to low.
      rows_.push_back({row.Span(Axis::Y), {box->bottom, edges_.back()}, {}, {}});
      edges_.push_back(box->bottom);
    }
    const TextRows& lines = strip_.ContentRows();
    for (int i = 0; i < std::ssize(lines); ++i) {
      const CJXQDFLR_FloatRange extent = lines[i].along_extents.Extent();
      // Finds the first edge at or below the top of the text. With edges 100, 80 and 60, a top of
      // 75 finds 60 at index 2, and the row is the one before, 1. A top of exactly 80 finds index
      // 1 and belongs to the row that begins there, again 1.
      const auto below = std::ranges::lower_bound(edges_, extent.hi, std::greater());
      const size_t row =
          below == edges_.end() || *below != extent.hi ? below - edges_.begin() - 1 : below - edges_.begin();
      // Text above the first edge gives -1, which is huge as a size_t and fails the first test,
      // just as text below the last edge does. A line that reaches across the foot of its row
      // fails the second and has no vote.
      if (row >= rows_.size() || !rows_[row].page.Contains(extent)) continue;
      rows_[row].lines.Insert(CJXQDFLR_IntRange::At(i));
      rows_[row].content.AddAll(lines[i].cross_extents);
    }
    return !rows_.empty();
  }

  const std::vector<float>& edges() const { return edges_; }
  const std::vector<VotingRow>& rows() const { return rows_; }

  // The rows that agree. Nothing when a line is drawn at the place.
  std::optional<std::vector<int>> RowsFor(float place, const CJXQDFLR_FloatRange& gap) const {
    std::vector<int> agreeing;
    const bool is_wide = gap.Length() > 2 * fill_.lines.section_pixel();
    for (int i = 0; i < std::ssize(rows_); ++i) {
      // Outside the lines proposed so far, a low first row agrees unasked, and a line drawn in it
      // is not looked for either.
      if (i == 0 && LiesBesideProposals(place)) {
        agreeing.push_back(i);
        continue;
      }
      // One drawn line in a row that is asked ends the vote on this place, whatever the rows above
      // it said.
      const std::optional<CJXQDFLR_IntRangeSet> free = LinesWithGapAt(rows_[i], place);
      if (!free) return std::nullopt;
      // An empty set also comes from a row without text. Such a row agrees only as a header that
      // the place may pass or as an open last row; in other rows it counts where the free lines
      // stand among the rest.
      const bool agrees = free->IsEmpty()
                              ? (i == 0 && MayPassHeader(place)) || IsOpenLastRow(rows_[i])
                              : IsIndexRangeCentredOrWide(rows_[i].lines, *free, i, RowCount(), is_wide);
      if (agrees) agreeing.push_back(i);
    }
    return agreeing;
  }

 private:
  int RowCount() const { return static_cast<int>(rows_.size()); }
  bool HasLowHeader() const { return rows_.front().pixels.Length() <= kLowHeader; }

  // The first and last proposals are taken for the outermost ones, so they must stand in order of
  // position.
  bool LiesBesideProposals(float place) const {
    const std::vector<ProposedLine>& proposed = fill_.proposals[kColumnLines];
    return HasLowHeader() && !proposed.empty() &&
           (place < proposed.front().page_position || place > proposed.back().page_position);
  }

  // Nothing when one of these gaps has a line already.
  std::optional<CJXQDFLR_IntRangeSet> LinesWithGapAt(const VotingRow& row, float place) const {
    CJXQDFLR_IntRangeSet free;
    for (const CJXQDFLR_IntRange& run : row.lines) {
      for (int i = run.begin; i < run.end; ++i) {
        const CJXQDFLR_RangeList& line = strip_.ContentRows()[i].cross_extents;
        const int index = RangeListIndexAt(line, place);
        if (index < 0) continue;
        if (HasDrawnLine(line.GapAt(index), row.page)) return std::nullopt;
        free.Insert(CJXQDFLR_IntRange::At(i));
      }
    }
    return free;
  }
  bool HasDrawnLine(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& rows) const {
    const std::optional<int> column =
        FindLineInPageRect(fill_.lines, kColumnLines, {gap.lo, gap.hi, rows.lo, rows.hi});
    // A column found in the rectangle counts only when pixels are drawn in it and its own place on
    // the page lies inside the gap.
    if (!column || !fill_.lines.GetLinePixelSet(kColumnLines).contains(*column)) return false;
    const std::map<int, float>& places = fill_.lines.GetLineCoordinateMap(kColumnLines);
    const auto known = places.find(*column);
    return known != places.end() && gap.ContainsValue(known->second);
  }

  // Titles may leave the first columns out.
  bool MayPassHeader(float place) const {
    const CJXQDFLR_RangeList& titles = rows_.front().content;
    const bool starts_after = !titles.IsEmpty() && titles.Extent().lo > place;
    if (HasLowHeader() && starts_after && place - places_.back() < kEpsilon) return true;
    if (!fill_.IsBorderless()) return false;
    const CJXQDFLR_IntRange table = fill_.fill_box.Columns(), strip = strip_.Span(Axis::X);
    // In a borderless table, titles over the place do not matter when the strip starts at the left
    // side of the box and ends before its right side.
    return starts_after || (strip.begin == table.begin && strip.end != table.end);
  }
  // A rule is drawn above the last row, which sums the others up.
  bool IsOpenLastRow(const VotingRow& row) const {
    // Asked only when no line of the row has a gap at the place, so text across the place does not
    // count against this row.
    return fill_.lines.GetLinePixelSet(kRowLines).contains(row.pixels.begin) &&
           row.pixels.end == fill_.fill_box.Rows().end;
  }

  const Fill& fill_;
  const Area& strip_;
  std::span<const float> places_;
  std::vector<VotingRow> rows_;
  std::vector<float> edges_;  // of the rows on the page, from the top
};

// When columns are sought again beside the first one, only a single clear gap counts.
bool IsSingleClearGap(const CJXQDFLR_RangeList& content, std::span<const float> places, float width) {
  // With a width of 4 the gap must be longer than 7. The first place is read before the places are
  // counted, so the list must not be empty.
  constexpr float kClear = 1.75f;
  const int gap = RangeListIndexAt(content, places.front());
  return places.size() == 1 && gap >= 0 && content.GapAt(gap).Length() > kClear * width;
}

}  // namespace

// Goes from quick tests to the vote. A place that is skipped on the way stands in neither list and
// stays open to other rules.
ColumnVote SelectColumnSeparators(const Fill& fill, const Area& strip, const CJXQDFLR_RangeList& content,
                                  std::span<const float> places, float width) {
  const TextRows& text = strip.Text();
  if (strip.ContentRows().empty() || content.IsEmpty() || places.empty()) return {};
  if (fill.single_split) {
    if (!IsSingleClearGap(content, places, width)) return {};
    return {.accepted = {places.front()}, .rejected = {}};
  }
  if (fill.proposals[kColumnLines].empty() && IsGapNearListEnd(content, places, width)) return {};

  VoteOfRows vote(fill, strip, places);
  if (!vote.FindRows()) return {};
  // A lone place for which this holds is accepted without a vote.
  if (places.size() == 1 && RowBandsClearOfPosition(text, vote.edges(), places.front()))
    return {.accepted = {places.front()}, .rejected = {}};

  ColumnVote result;
  for (const float place : places) {
    const int index = RangeListIndexAt(content, place);
    if (index < 0 || IsNarrowGapSharedByBands(content, text, place, width)) continue;
    // A single row has no others to bear it out, so its lines must pass a test of their own first.
    if (vote.rows().size() == 1 && !HasNoLoneGapInLineRun(text, vote.rows().front().page, place)) continue;
    const CJXQDFLR_FloatRange gap = content.GapAt(index);
    const std::optional<std::vector<int>> rows = vote.RowsFor(place, gap);
    if (!rows) continue;
    // The test gets the indexes of the agreeing rows, not just their number, together with the row
    // lines of the strip.
    const bool is_column = IsSparseIndexPattern(*rows, strip.Lines(kRowLines), gap, width);
    (is_column ? result.accepted : result.rejected).push_back(place);
  }
  return result;
}

}  // namespace layout

// Columns that divide their height alike: tests of column_checks.h.

#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/text/captions.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// One entry per column, in column order. A column without text keeps its place as an empty list,
// and the tests below rely on that.
std::vector<CJXQDFLR_RangeList> LinesOfColumns(const Area& part) {
  std::vector<CJXQDFLR_RangeList> lines;
  for (const Area& column : part.Columns()) lines.push_back(column.Content(Axis::Y));
  return lines;
}

// Whether rows with one line each show a gap that runs through the table.
class SingleLineRows {
 public:
  // The union is built from the member `rows_`, since the parameter has been moved from by then.
  // So `rows_` has to stay declared before `all_`.
  SingleLineRows(std::vector<CJXQDFLR_RangeList> rows, float least_gap)
      : rows_(std::move(rows)), all_(UnionOf(rows_)), least_(least_gap) {}

  // Tries the strict test first: a gap of the union, at least `least_` wide, that every row holds
  // inside one of its own gaps. Only if none passes do wider gaps get the looser test, which lets
  // rows end early.
  bool HaveCommonGap() const {
    if (rows_.empty() || !KeepColumnsOfFirst()) return false;
    for (const RangeGap& gap : Gaps(all_)) {
      if (gap.Width() >= least_ && std::ranges::all_of(rows_, [&](const CJXQDFLR_RangeList& row) {
            return row.FindContainingGap(gap.range) >= 0;
          })) {
        return true;
      }
    }
    for (const RangeGap& gap : Gaps(all_)) {
      if (gap.Width() < 1.5f * least_) continue;
      // Three outcomes: a gap that runs through ends the search with true, one that does not lets
      // the next be tried, and no answer ends it with false, whatever gaps are left.
      if (const std::optional<bool> runs = RunsThrough(gap.range); !runs || *runs) return runs.has_value();
    }
    return false;
  }

 private:
  // Where the first row has several columns, each other one has some.
  bool KeepColumnsOfFirst() const {
    // Two wide gaps mean three columns in the first row. Then a row that is one block once its
    // narrow gaps are closed, or has no text, fails the whole test.
    const auto wide = std::ranges::count_if(Gaps(rows_.front()),
                                            [&](const RangeGap& gap) { return gap.Width() >= least_; });
    return wide < 2 || std::ranges::all_of(rows_, [&](const CJXQDFLR_RangeList& row) {
             return WithoutGapsBelow(row, least_).Count() >= 2;
           });
  }

  // Short rows may end before the gap. Nothing when text stands in it.
  std::optional<bool> RunsThrough(const CJXQDFLR_FloatRange& gap) const {
    constexpr float kThird = 0.33f;
    std::vector<bool> has_gap;
    for (const CJXQDFLR_RangeList& row : rows_) {
      if (row.IsEmpty()) return std::nullopt;
      const CJXQDFLR_FloatRange extent = row.Extent();
      // Strict on both sides: a row that ends exactly where the gap begins does not reach it and
      // counts as a short row.
      const bool reaches = gap.lo < extent.hi && extent.lo < gap.hi;
      if (reaches && row.FindContainingGap(gap) < 0) return std::nullopt;
      has_gap.push_back(reaches);
    }
    const auto count = std::ranges::count(has_gap, true);
    // A gap that no row reaches across passes, as the rows then lie wholly to one side of it or
    // the other. Otherwise the first and last row must both span it, or more than 0.33 of all: one
    // row of three is enough (1 > 0.99), but four need two (1 < 1.32).
    return count == 0 || (has_gap.front() && has_gap.back()) ||
           static_cast<float>(count) > kThird * static_cast<float>(has_gap.size());
  }

  std::vector<CJXQDFLR_RangeList> rows_;
  CJXQDFLR_RangeList all_;
  float least_;
};

}  // namespace

// Strips without text are skipped, while one with two lines of text rules the part out. If no
// strip has text, the answer is false.
bool HasClearColumnGapAcrossRows(const Area& part) {
  std::vector<CJXQDFLR_RangeList> rows;
  CharSize character;
  const std::vector<Area> strips = part.Rows();
  for (size_t i = 0; i < strips.size(); ++i) {
    const TextRows& text = strips[i].Text();
    if (text.size() > 1) return false;
    if (text.empty()) continue;
    // Only the topmost strip can be a caption, and it alone gives the character size that sets the
    // least gap width. Without a usable size the section pixel takes its place.
    if (i == 0) {
      if (IsNumberedCaptionText(GetBandText(text.front()))) return false;
      character = {text.front().char_width, text.front().char_height};
    }
    rows.push_back(text.front().cross_extents);
  }
  const bool is_measured = character.width >= kEpsilon && character.height >= kEpsilon;
  return SingleLineRows(std::move(rows), is_measured ? character.Gap() : part.lines().section_pixel())
      .HaveCommonGap();
}

bool AreAlternatingColumnsAligned(const Area& part) {
  const std::vector<Area> columns = part.Columns();
  const size_t rows = part.Lines(kRowLines).size();
  // Each column must have as many row lines as the whole part, so a rule that stops short of some
  // column rules the part out.
  if (columns.size() < 2 || !std::ranges::all_of(columns, [&](const Area& column) {
        return column.Lines(kRowLines).size() == rows;
      })) {
    return false;
  }
  std::vector<CJXQDFLR_RangeList> lines = LinesOfColumns(part);
  // Looks for two neighbours that are both empty or both filled. Filled, empty, filled alternates;
  // filled, filled, empty does not. This has to come before the empty columns are erased, which
  // makes the filled ones neighbours.
  const bool alternate = std::ranges::adjacent_find(lines, [](const auto& left, const auto& right) {
                           return left.IsEmpty() == right.IsEmpty();
                         }) == lines.end();
  std::erase_if(lines, [](const CJXQDFLR_RangeList& column) { return column.IsEmpty(); });
  return alternate && NeighboursDivideAlike(lines);
}

// Needs an empty first or last column. Empty columns further in are dropped too, so the filled
// ones on either side of them are compared directly.
bool AreColumnsAlignedBesideEmptyEdge(const Area& part) {
  std::vector<CJXQDFLR_RangeList> lines = LinesOfColumns(part);
  if (lines.size() < 2 || (!lines.front().IsEmpty() && !lines.back().IsEmpty())) return false;
  std::erase_if(lines, [](const CJXQDFLR_RangeList& column) { return column.IsEmpty(); });
  return !lines.empty() && NeighboursDivideAlike(lines);
}

// `rows` may be null, which skips both tests that use it. Three column lines are the least that
// bound two columns.
bool DoColumnsShareRowDivision(const Area& part, const CJXQDFLR_RangeList* rows) {
  if (part.Lines(kColumnLines).size() < 3 || (rows && !HasRuleInTextGap(part.lines(), part.box(), *rows)))
    return false;
  const std::vector<CJXQDFLR_RangeList> lines = LinesOfColumns(part);
  // Empty columns are not dropped here: one counts zero lines and fails unless `rows` is empty as
  // well.
  if (rows && !std::ranges::all_of(
                  lines, [&](const CJXQDFLR_RangeList& column) { return column.Count() == rows->Count(); })) {
    return false;
  }
  return NeighboursDivideAlike(lines);
}

}  // namespace layout

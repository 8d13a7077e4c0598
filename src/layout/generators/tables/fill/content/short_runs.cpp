// Short stretches of pixel lines that no crossing line explains: see strokes.h.

#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/fill/content/strokes.h"

namespace layout {
namespace {

// Up to this length a stretch of a line is short.
int ShortRun(int picture_length) {
  // A picture of 24 pixels gives 4, one of 25 gives 5, and one of 100 gives 20.
  constexpr int kSmallPicture = 25, kLeast = 4;  // pixels
  return picture_length < kSmallPicture ? kLeast : picture_length / 5;
}

// Rounds down: 0.8 of 99 pixels is 79.
int Share(float share, int length) { return static_cast<int>(share * static_cast<float>(length)); }

// Which stretches are repeated on other rows, give or take a pixel at each end?
class StackedRuns {
 public:
  // Sets two limits. At a width of 100, stretches under 10 pixels are never taken, those from 10
  // to 19 must be repeated, and from 20 on one is enough.
  explicit StackedRuns(int picture_width)
      : long_run_(ShortRun(picture_width)), least_run_(picture_width <= 49 ? 4 : picture_width / 10) {}

  // Each stretch is counted, but only a row with a single one can be taken later. A row with
  // several still helps to show that a stretch is repeated.
  void Add(int row, const CJXQDFLR_IntRangeSet& runs) {
    for (const CJXQDFLR_IntRange& run : runs) ++rows_with_[run];
    if (runs.Count() == 1) lone_[runs.At(0)].push_back(row);
  }
  // The rows with nothing but a stretch like this one, if it is long or repeated.
  std::vector<int> TakeRowsLike(const CJXQDFLR_IntRange& run) {
    std::vector<int> rows;
    if (run.Length() < least_run_) return rows;
    int count = 0;
    ForEachLike(run, rows_with_, [&](const auto& entry) { count += entry->second; });
    // The count includes the stretch's own row if that was added, so 2 means one more row like it.
    if (run.Length() < long_run_ && count < 2) return rows;
    ForEachLike(run, lone_, [&](const auto& entry) {
      rows.insert(rows.end(), entry->second.begin(), entry->second.end());
      taken_.push_back(entry->first);
    });
    return rows;
  }
  // Forgets the rows that were taken.
  void ForgetTaken() {
    for (const CJXQDFLR_IntRange& run : taken_) {
      const auto lone = lone_.find(run);
      // The same stretch may have been noted more than once. After the first time its rows are
      // gone, and taking them off the count again would make it too low.
      if (lone == lone_.end()) continue;
      rows_with_[run] -= static_cast<int>(lone->second.size());
      lone_.erase(lone);
    }
    taken_.clear();
  }

 private:
  template <class Table, class Visit>
  static void ForEachLike(const CJXQDFLR_IntRange& run, Table& table, Visit visit) {
    // Tries both ends one pixel to either side, but not with a length that differs by two. For
    // {10, 20} that leaves out {9, 21} and {11, 19}.
    for (int begin = run.begin - 1; begin <= run.begin + 1; ++begin) {
      for (int end = run.end - 1; end <= run.end + 1; ++end) {
        if (std::abs(end - begin - run.Length()) > 1) continue;
        const auto entry = table.find({begin, end});
        if (entry != table.end()) visit(entry);
      }
    }
  }

  int long_run_, least_run_;
  SpanTable<int> rows_with_;
  SpanTable<std::vector<int>> lone_;
  std::vector<CJXQDFLR_IntRange> taken_;
};

// Another line, or what was added to one, crosses the stretch, and is no short stroke itself.
bool IsCrossed(const Fill& fill, Axis axis, int position, CJXQDFLR_IntRange run, int least_length) {
  // Reaches one pixel beyond both ends, so that a line which the stretch merely touches counts as
  // crossing it.
  const CJXQDFLR_IntRange here = CJXQDFLR_IntRange::At(position), reach{run.begin - 1, run.end + 1};
  const auto crosses = [&](int line, const CJXQDFLR_IntRangeSet& runs) {
    // The length asked for keeps two short strokes that cross, as in a small plus sign, from
    // explaining each other away.
    return IsLineInside(reach, line) && runs.TotalLength() >= least_length && runs.ContainsRange(here);
  };
  const LineRuns& drawn = fill.lines.GetLinePixelSet(Other(axis));
  for (auto line = drawn.lower_bound(reach.begin); line != drawn.end() && line->first < reach.end; ++line) {
    if (crosses(line->first, line->second)) return true;
  }
  return std::ranges::any_of(fill.lines.Records(Other(axis)), [&](const RulingRecord& record) {
    return crosses(record.position, record.segments);
  });
}

}  // namespace

void DropStackedRunLines(int picture_width, LineRuns& rows) {
  StackedRuns stacked(picture_width);
  // All rows are added before the first is asked about, so the uppermost of a stack is dropped
  // with the rest.
  for (const auto& [row, runs] : rows) stacked.Add(row, runs);
  std::set<int> dropped;
  for (const auto& [row, runs] : rows) {
    if (runs.Count() != 1) continue;
    for (const int like : stacked.TakeRowsLike(runs.At(0))) dropped.insert(like);
  }
  std::erase_if(rows, [&](const auto& line) { return dropped.contains(line.first); });
}

// Goes through the lines of each axis in order and keeps the stretches that seem to belong to no
// line of the table. Rows get further tests for dashes and for stacks; columns do not.
StrokeRuns CollectShortLineRuns(const Fill& fill) {
  constexpr float kLong = 0.8f, kLongWithBreaks = 0.5f;
  constexpr int kDashes = 6, kNearRows = 15;
  StrokeRuns strokes;
  StackedRuns stacked(fill.region().width());
  for (const Axis axis : base::kAxes) {
    const LineRuns& lines = fill.lines.GetLinePixelSet(axis);
    const int length = LineLength(fill.region().picture(), axis);
    const int short_run = ShortRun(length), short_crossing = ShortRun(fill.lines.LineCount(axis));
    const auto is_full = [&](const auto& line) { return line->second.TotalLength() > Share(kLong, length); };
    for (auto line = lines.begin(); line != lines.end(); ++line) {
      const auto& [position, runs] = *line;
      const int total = runs.TotalLength();
      // Such a line belongs to the table. With a length of 100, that takes more than 80 pixels in
      // all, or more than 50 in at least two stretches.
      if (is_full(line) || (runs.Count() >= 2 && total > Share(kLongWithBreaks, length))) continue;
      if (axis == kRowLines) {
        // Between two rulings there is only room for a double line.
        const auto next = std::next(line);
        // Of rows 10, 13 and 24, the middle one is skipped if the outer two are full, as 24 - 10
        // is under 15.
        if (line != lines.begin() && next != lines.end() &&
            next->first - std::prev(line)->first < kNearRows && is_full(std::prev(line)) && is_full(next)) {
          continue;
        }
        // A dashed row is kept whole, without asking what crosses it. It is never taken as part of
        // a stack, having more than one stretch, but it adds to the counts.
        if (runs.Count() >= kDashes && total < runs.Count() * short_run) {
          strokes[axis][position] = runs;
          stacked.Add(position, runs);
          continue;
        }
      }
      CJXQDFLR_IntRangeSet kept;
      for (const CJXQDFLR_IntRange& run : runs) {
        if (run.Length() > short_run || IsCrossed(fill, axis, position, run, short_crossing)) continue;
        // Columns are widened by a pixel at each end, {10, 14} to {9, 15}. Lookups ask whether the
        // recorded run contains the whole box, and so they allow for a box that is slightly
        // longer.
        kept.Insert(axis == kRowLines ? run : CJXQDFLR_IntRange{run.begin - 1, run.end + 1});
      }
      if (kept.IsEmpty()) continue;
      strokes[axis][position] = kept;
      if (axis == kColumnLines) continue;
      stacked.Add(position, kept);
      for (const CJXQDFLR_IntRange& run : kept) {
        // A repeated stretch looks like ruling, so earlier rows go too. If rows 30 and 40 hold
        // nothing but {10, 22} at a width of 100, row 30 is kept at first, and both are erased
        // when 40 is reached.
        for (const int row : stacked.TakeRowsLike(run)) strokes[axis].erase(row);
      }
      // Must wait until all stretches of this row have been asked about. Otherwise the rows just
      // erased would be missing from the counts for the next one.
      stacked.ForgetTaken();
    }
  }
  return strokes;
}

}  // namespace layout

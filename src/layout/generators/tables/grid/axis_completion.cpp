/*
 * Completes the grid lines of one axis in the region's picture. Each known line is split into its
 * drawn runs, with drawings left out, and is then ruled from side to side, filled between its
 * dots, or closed gap by gap where nothing stands in the way. Afterwards new lines are added where
 * many lines of the other axis begin or end together. Run keeps this order, since the ends have to
 * be counted before any pixel is ruled.
 */
#include "layout/generators/tables/grid/axis_completion.h"

#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/grid/line_flags.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// What is drawn of one line, drawings in cells left out.
CJXQDFLR_IntRangeSet RunsBesideDrawings(const KeyBitmap& bitmap, Axis axis, int line,
                                        std::span<const PixelRect> drawings) {
  CJXQDFLR_IntRangeSet hidden;
  for (const PixelRect& drawing : drawings) {
    if (Across(drawing, axis).ContainsValue(line)) hidden.Insert(Along(drawing, axis));
  }
  const CJXQDFLR_IntRangeSet all = bitmap.Runs<IsRulePixel>(axis, line);
  if (hidden.IsEmpty()) return all;
  CJXQDFLR_IntRangeSet seen;
  for (const CJXQDFLR_IntRange run : all) {
    int begin = run.begin;
    // Cuts the hidden ranges out of the run from left to right: a run from 0 to 100 with a drawing
    // from 30 to 40 leaves 0 to 30 and 40 to 100.
    for (const CJXQDFLR_IntRange range : hidden) {
      if (range.end <= begin || range.begin >= run.end) continue;
      if (range.begin > begin) seen.Insert({begin, range.begin});
      begin = range.end;
    }
    if (begin < run.end) seen.Insert({begin, run.end});
  }
  return seen;
}

bool IsDotted(const CJXQDFLR_IntRangeSet& runs) {
  constexpr float kLeastInk = 0.45f, kTooFewPerPixel = 0.15f, kTooFew = 6;
  // The number of runs needed grows with the extent: 20 pixels need more than 6 runs, 100 pixels
  // more than 15. One gap of two pixels is enough to fail.
  return runs.IntCoverageRatio() > kLeastInk &&
         static_cast<float>(runs.Count()) > std::max(kTooFew, kTooFewPerPixel * runs.IntExtent().Length()) &&
         runs.ExtremeIntGap(Extreme::kLargest) <= 1;
}

// Whether the line forms a corner with one of those across: from where they meet, both go on towards the end.
bool HasCornerJunction(const KeyBitmap& bitmap, Axis axis, int line, const std::vector<int>& lines_across) {
  constexpr int kLength = 3;  // pixels
  return std::ranges::any_of(lines_across, [&](int across) {
    const auto [x, y] = axis == Axis::X ? PixelPoint{across, line} : PixelPoint{line, across};
    // The crossing pixel itself is not tested, only the three pixels after it in each direction.
    return AllPixelsInRectMatch<IsRulePixel>(bitmap, {x + 1, y, kLength, 1}) &&
           AllPixelsInRectMatch<IsRulePixel>(bitmap, {x, y + 1, 1, kLength});
  });
}

// The runs of a row that stand alone: nothing goes on at either end, or only after a wider gap. Such a row is
// rather a row of dashes or of short underlines. Follows what is drawn into the row's gaps.
class DetachedRuns {
 public:
  // Keeps a view of the runs and a reference to the columns, so both have to outlive this object.
  DetachedRuns(const KeyBitmap& bitmap, int row, const CJXQDFLR_IntRangeSet& runs, const LineFlags& columns)
      : bitmap_(bitmap), row_(row), runs_(runs.Stored()), columns_(columns), detached_(runs_.size()) {
    for (size_t run = 0; run < runs_.size(); ++run) LookAgain(run);
  }

  bool Any() const { return count_ > 0; }
  void GapHasChanged(int gap) {
    // Gap n lies between runs n and n + 1, so no other run can be affected.
    LookAgain(gap);
    LookAgain(gap + 1);
  }

 private:
  void LookAgain(size_t run) {
    // The old answer is taken out before the new one is added, so a run can be looked at
    // repeatedly without upsetting the count.
    count_ -= detached_[run];
    detached_[run] = IsDetached(run);
    count_ += detached_[run];
  }

  bool IsDetached(size_t run) const {
    const auto [begin, end] = runs_[run];
    // A single pixel on a column is just where that column crosses the row, not a dash.
    if (end - begin == 1 && columns_[begin]) return false;
    // Looks at the picture and not at the stored runs, so a gap that has been ruled since no
    // longer counts as open. A run that reaches the picture's edge is not open there.
    const bool open_before = begin > 0 && !IsRulePixel(bitmap_.At(begin - 1, row_));
    const bool open_behind = end < bitmap_.width() && !IsRulePixel(bitmap_.At(end, row_));
    return (open_before && open_behind) || (open_before && run > 0 && begin - runs_[run - 1].end > 1) ||
           (open_behind && run + 1 < runs_.size() && runs_[run + 1].begin - end > 1);
  }

  const KeyBitmap bitmap_;
  const int row_;
  const std::span<const CJXQDFLR_IntRange> runs_;
  const LineFlags& columns_;
  std::vector<bool> detached_;
  int count_ = 0;
};

class AxisCompletion {
 public:
  AxisCompletion(TableRegion& region, Axis axis, std::span<const PixelRect> drawings)
      : region_(region),
        bitmap_(region.picture()),
        axis_(axis),
        drawings_(drawings),
        length_(LineLength(bitmap_, axis)),
        lines_across_(region.rulings.positions[Other(axis)]),
        is_across_(lines_across_) {}

  void Run() {
    // Counted first, because pixels ruled later could lengthen or join the runs of the lines
    // across.
    const std::map<int, int> ends = CountEndsOfLinesAcross();
    for (const int line : region_.rulings.positions[axis_]) CompleteLine(line);
    // Extends the list of positions that the loop above walks through, so it has to wait until
    // that is done.
    AddLinesAtCommonEnds(ends);
  }

 private:
  void Rule(int line, CJXQDFLR_IntRange stretch) {
    MarkRectRuling(bitmap_, Stretch(line, stretch), MarkWhere::kOnlyUnmarked);
  }
  void RuleAll(int line) { Rule(line, {0, length_}); }
  PixelRect Stretch(int line, CJXQDFLR_IntRange along) const {
    return PixelRect::FromRanges(axis_, along, CJXQDFLR_IntRange::At(line));
  }

  void CompleteLine(int line) {
    constexpr float kMostOfLine = 0.8f, kNearlyAll = 0.96f;
    const CJXQDFLR_IntRangeSet runs = RunsBesideDrawings(bitmap_, axis_, line, drawings_);
    if (line == 0) edge_runs_ = runs;
    if (runs.IsEmpty()) return;
    const auto length = static_cast<float>(length_), extent = static_cast<float>(runs.IntExtent().Length());
    if (IsDotted(runs) && extent > kMostOfLine * length) {
      for (int i = 0; i < runs.GapCount(); ++i) Rule(line, runs.GapAt(i));
    }
    // Goes by the runs as first found, not by what was ruled just above.
    if (runs.Count() == 1 && extent > kNearlyAll * length &&
        HasCornerJunction(bitmap_, axis_, line, lines_across_)) {
      RuleAll(line);
    }
    if (IsRowBetweenBars(line, runs)) RuleAll(line);
    CloseGaps(line, runs);
  }

  // Rows of a table without columns, whose rows are shaded from side to side.
  bool IsRowBetweenBars(int line, const CJXQDFLR_IntRangeSet& runs) {
    constexpr float kNearlyAll = 0.955f, kWideBar = 0.85f;
    constexpr int kMaxMissing = 3;
    if (axis_ != Axis::X || line == 0 || !lines_across_.empty() || edge_runs_.TotalLength() != length_ ||
        runs.Count() != 1) {
      return false;
    }
    const CJXQDFLR_IntRange run = runs.Front();
    // In a picture 200 pixels wide, a run from 3 to 197 passes with 194 > 191, while one from 4 to
    // 200 is long enough but begins too late.
    if (!(run.Length() > kNearlyAll * length_) || run.begin > kMaxMissing ||
        run.end < length_ - kMaxMissing) {
      return false;
    }
    // Counted when first needed and then kept, since grouping goes through all marks of the
    // region.
    if (!wide_bars_) {
      const std::vector<GridPlace> groups = GroupAreaElements(region_, /*only_boxes=*/true);
      wide_bars_ = std::ranges::count_if(
          groups, [&](const GridPlace& group) { return group.box.width > kWideBar * length_; });
    }
    return *wide_bars_ > 1;
  }

  void CloseGaps(int line, const CJXQDFLR_IntRangeSet& runs) {
    std::optional<DetachedRuns> detached;
    if (axis_ == Axis::X) detached.emplace(bitmap_, line, runs, is_across_);
    for (int i = 0; i < runs.GapCount(); ++i) {
      const CJXQDFLR_IntRange gap = runs.GapAt(i);
      // Runs were cut at the drawings, so some gaps are only places where a drawing hides the
      // line; these must not be ruled.
      if (std::ranges::any_of(drawings_, [&, box = Stretch(line, gap)](const PixelRect& drawing) {
            return !drawing.Intersection(box).IsEmpty();
          })) {
        continue;
      }
      if (!MayCloseGap(line, gap, detached && detached->Any())) continue;
      Rule(line, gap);
      // Closing this gap may attach the last detached run, and the gaps after it can then close as
      // well.
      if (detached) detached->GapHasChanged(i);
    }
  }

  // A long gap closes where an area begins or ends along it. Other gaps close where nothing is in the way.
  bool MayCloseGap(int line, CJXQDFLR_IntRange gap, bool has_detached_runs) const {
    constexpr int kShort = 3;  // pixels
    const auto is_area = [&](int at) {
      return AllPixelsInRectMatch<IsGraphicPixel>(bitmap_, Stretch(at, gap));
    };
    if (gap.Length() > kShort) {
      const bool area_before = is_area(line - 1), area_behind = is_area(line + 1);
      if (is_area(line)) {
        // With the area on the line itself, it has to continue on exactly one side, which makes
        // the line its border. On both sides the line would cut through it, and the outermost
        // lines have no pixels beyond them to compare.
        return line > 0 && line < LastLine(bitmap_, axis_) && area_before != area_behind;
      }
      // An area beside the line is reason enough to close the gap, even if the row has detached
      // runs.
      if (area_before || area_behind) return IsClear(line, gap);
    }
    return !has_detached_runs && IsClear(line, gap) &&
           IsGapFillable(bitmap_, axis_, line, gap, lines_across_);
  }
  bool IsClear(int line, CJXQDFLR_IntRange gap) const {
    const PixelRect box = Stretch(line, gap);
    return !bitmap_.Any<IsTextPixel>(box) && !bitmap_.Any<IsGraphicPixel>(box);
  }

  std::map<int, int> CountEndsOfLinesAcross() const {
    std::map<int, int> ends;
    for (const int line : lines_across_) {
      for (const CJXQDFLR_IntRange run :
           CollectLightPixelRanges(bitmap_, Other(axis_), line, /*drop_short=*/true)) {
        ++ends[run.begin];
        // The end of a run is exclusive, so a run from 5 to 9 counts at 5 and at 8.
        ++ends[run.end - 1];
      }
    }
    return ends;
  }

  void AddLinesAtCommonEnds(const std::map<int, int>& ends) {
    constexpr int kLeastEnds = 5, kApart = 3;
    // Need not follow the lines added below, as those are at least three pixels apart from each
    // other.
    const LineFlags known(region_.rulings.positions[axis_]);
    for (auto end = ends.begin(); end != ends.end(); ++end) {
      const auto [line, count] = *end;
      if (count < kLeastEnds || known[line] || known.HasNeighbour(line)) continue;
      // Any other end nearby blocks the line, however seldom it occurs: ends at 40 and 42 exclude
      // each other, while 40 and 43 do not.
      if (end != ends.begin() && line - std::prev(end)->first < kApart) continue;
      if (std::next(end) != ends.end() && std::next(end)->first - line < kApart) continue;
      constexpr float kNotOnPage = -1;
      region_.rulings.MergeLineIntoAxisBucket(axis_, RulingRecord(line, {0, length_}, kNotOnPage),
                                              LineCount(bitmap_, axis_), /*sort_again=*/true);
      RuleAll(line);
    }
  }

  TableRegion& region_;
  const KeyBitmap bitmap_;
  const Axis axis_;
  const std::span<const PixelRect> drawings_;
  const int length_;
  // Refers to the region's own list, which stays unchanged here because lines are added to the
  // other axis only.
  const std::vector<int>& lines_across_;
  const LineFlags is_across_;
  CJXQDFLR_IntRangeSet edge_runs_;
  std::optional<ptrdiff_t> wide_bars_;
};

}  // namespace

void CompleteAxisLines(TableRegion& region, Axis axis, std::span<const PixelRect> drawings) {
  AxisCompletion(region, axis, drawings).Run();
}

bool IsGapFillable(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange gap,
                   const std::vector<int>& lines_across) {
  // The search relies on the lines across being in ascending order.
  const auto is_line = [&](int across) { return std::ranges::binary_search(lines_across, across); };
  // Of a line two pixels thick only one is in the grid, and that may be the one further away.
  const auto goes_through = [&](int across, int outwards) {
    if (!is_line(across) && !is_line(across + outwards)) return false;
    return std::ranges::all_of(std::array{line - 1, line + 1}, [&](int beside) {
      const PixelPoint pixel = axis == Axis::X ? PixelPoint{across, beside} : PixelPoint{beside, across};
      // Beyond the picture's edge nothing can contradict, so a line across also counts as going
      // through at the first and the last line.
      return !bitmap.Bounds().Contains(pixel) || IsRulePixel(bitmap.At(pixel.x, pixel.y));
    });
  };
  // Such a gap spans whole cells and stays open. With lines across at 20 and 40 that both go
  // through, a gap from 21 to 40 is kept, while one from 25 to 40 may close, unless 23 or 24 is
  // such a line too.
  return !(goes_through(gap.begin - 1, -1) && goes_through(gap.end, 1));
}

}  // namespace layout

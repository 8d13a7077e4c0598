/*
 * Answers yes-or-no questions about the shape a region's rulings make, and finds blocks stacked
 * inside one. The tests take line positions from the region's rulings and mostly count rule pixels
 * along them in its picture, so both have to describe the same state. Lines along Axis::X are
 * rows, those along Axis::Y columns. Regions come in as const; the one test that has to draw lines
 * does so on a trial region of its own. The table steps call these between repairs, so an answer
 * holds only until the rulings change again.
 */
#include "layout/generators/tables/half_ruled/frame_shapes.h"

#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/cuts/band_scans.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

// The comparison is strict: at a share of 0.5 of 200 pixels, 100 fail and 101 pass. A share above
// 1 asks for lines longer than `of`.
bool IsMore(int count, float share, int of) {
  return static_cast<float>(count) > share * static_cast<float>(of);
}

// Whether any of the lines from `first` on, without as many at the end, has more ruled pixels than that.
bool AnyLineRuledBeyond(const TableRegion& region, Axis axis, size_t first, float share, int of) {
  const std::vector<int>& lines = region.rulings.positions[axis];
  for (size_t i = first; i + first < lines.size(); ++i) {
    if (IsMore(CountOnLine<IsRulePixel>(region.picture(), axis, lines[i]), share, of)) return true;
  }
  return false;
}

// Gives 0 to 4, one for each edge of the picture that has a ruling right on it. A line one pixel
// further in does not count.
int CountOuterLinesOnEdges(const TableRegion& region) {
  int count = 0;
  for (const Axis axis : base::kAxes) {
    const std::vector<int>& lines = region.rulings.positions[axis];
    if (!lines.empty()) count += (lines.front() == 0) + (lines.back() == LastLine(region.picture(), axis));
  }
  return count;
}

// ---- The page around the region

// A running head or foot that has been set off by a rule from side to side.
bool HasRuleOfRunningHead(const CJXQDFLR_StructureElement& root) {
  constexpr float kFull = 0.95f;
  const float width = BoxOf(root).Width();
  // Only direct children of the root are tried as running heads, but the rule may lie at any depth
  // inside one. It has to be a path wider than it is high and longer than 95% of the root's width.
  return std::ranges::any_of(Children(root), [&](const CJXQDFLR_StructureElement* child) {
    const bool is_running_head =
        child->Is(StructureType::kDecoration) && (HasCode(*child, attr::kDecoration, Decoration::kHeader) ||
                                                  HasCode(*child, attr::kDecoration, Decoration::kFooter));
    return is_running_head &&
           std::ranges::any_of(GetContentElementsDeep(*child), [&](const CJXQDFLR_ContentElement* element) {
             const CJXQDFLR_Rect box = BoxOf(*element);
             return element->IsPath() && box.Width() > box.Height() && box.IsRuleLike() &&
                    box.Width() > kFull * width;
           });
  });
}

// Two shares are chained: the root's content takes at least half of the page, and the rulings at
// least three quarters of that content. On a page of 800,000 pixels the content needs 400,000, and
// the rulings then 300,000. Both boxes are put on a grid with the region's pixel size, so that the
// areas can be compared.
bool CoversMostOfPage(const TableRegion& region, const CJXQDFLR_StructureElement& root) {
  constexpr float kMostOfPage = 0.5f, kMostOfRoot = 0.75f;
  const CJXQDFLR_Rect page = region.context().GetPageRect();
  const CJXQDFLR_PixelGrid grid{page, region.pixel_size()};
  const auto whole = ClipRectToGrid(grid, page), content = ClipRectToGrid(grid, BoxOf(root));
  if (!whole || !content) return false;
  const PixelRect lines = MeasureGridExtent(region.picture(), region.rulings.positions);
  const auto is_part = [](const PixelRect& part, float share, const PixelRect& of) {
    return static_cast<float>(part.Area()) >= share * static_cast<float>(of.Area());
  };
  return is_part(*content, kMostOfPage, *whole) && is_part(lines, kMostOfRoot, *content);
}

// ---- Margins

// A line of pixels beyond the rulings may be blank, or at least say nothing.
bool IsMarginFree(const TableRegion& region, Axis axis, int line) {
  const KeyBitmap picture = region.picture();
  constexpr Editions kTakesShading = kFullOnly;
  // A row is free as soon as it has no text pixel. A column has to pass the first test, or, in the
  // full edition and never for column 0, the shading test.
  return BitmapLineMostlyDarkRgb(picture, axis, line) ||
         (axis == Axis::X
              ? !picture.Any<IsTextPixel>(picture.Line(axis, line))
              : line > 0 && kTakesShading[region.edition()] && BitmapLineMostlyDark(picture, axis, line));
}

}  // namespace

// Compares where the two long edges of the strip are ruled. For three rows of 24 pixels, with
// rules at 0-8 and 16-24 in the upper two and at 8-16 in the last, the first edge has two pieces
// whose one gap is 8-16. That is just what the last edge covers, so the strip passes.
bool IsAlternatingStripPattern(const TableRegion& region) {
  constexpr int kLeastSide = 3, kMuchLonger = 8;
  constexpr size_t kMaxLines = 4;
  const KeyBitmap picture = region.picture();
  // All four outer edges need a line, and the strip has to be at least three pixels thick.
  if (std::min(picture.width(), picture.height()) < kLeastSide || CountOuterLinesOnEdges(region) < 4)
    return false;
  const Axis along = picture.width() > picture.height() ? Axis::X : Axis::Y;
  const int length = LineLength(picture, along), thickness = LineCount(picture, along);
  if (length < kMuchLonger * thickness || region.rulings.positions[along].size() > kMaxLines) return false;

  const int edge = thickness > kLeastSide ? 2 : 1;
  const auto ruled = [&](int begin, int end) {
    return picture.Project<IsRulePixel>(PixelRect::FromRanges(along, {0, length}, {begin, end}), along);
  };
  const CJXQDFLR_IntRangeSet first = ruled(0, edge), last = ruled(thickness - edge, thickness);
  // What lies between the two edge bands must repeat the first band exactly. One extra ruled pixel
  // there is enough to refuse the strip.
  if (first.IsEmpty() || last.IsEmpty() || !first.Equals(ruled(edge, thickness - edge))) return false;
  // The edge with two or more pieces supplies the gaps. If both have several, the first is taken;
  // if neither has, there is no gap to compare.
  const CJXQDFLR_IntRangeSet& broken = first.Count() >= 2 ? first : last;
  const CJXQDFLR_IntRangeSet& other = first.Count() >= 2 ? last : first;
  if (broken.Count() < 2) return false;
  CJXQDFLR_IntRangeSet gaps;
  for (int i = 0; i < broken.GapCount(); ++i) gaps.Insert(broken.GapAt(i));
  return gaps.Equals(other);
}

// Each side is tested without its last pixel. For a box of 10 by 6 the rows cover columns 0 to 8
// and the columns cover rows 0 to 4, so the lower right corner is never read, while the other
// three are. An empty box, or one reaching outside the picture, is refused before a pixel is read.
bool IsClosedFrame(const KeyBitmap& picture, const PixelRect& box) {
  if (box.IsEmpty() || !picture.Bounds().Contains(box)) return false;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    CJXQDFLR_IntRange side = Along(box, axis);
    --side.end;  // the last corner does not count
    const CJXQDFLR_IntRange across = Across(box, axis);
    return std::ranges::all_of(std::array{across.begin, across.end - 1}, [&](int line) {
      return picture.AllMatch<IsRulePixel>(PixelRect::FromRanges(axis, side, CJXQDFLR_IntRange::At(line)));
    });
  });
}

// The outermost line at each end of both directions is skipped, and pixels are counted across the
// whole region. With a box 100 pixels wide, an inner row of 106 ruled pixels reaches out of it and
// fails the test; one of 104 does not.
bool IsBoxFullyFramed(const TableRegion& region, const PixelRect& box) {
  constexpr float kLonger = 1.05f;
  return region.rulings.rows().size() >= 2 && region.rulings.columns().size() >= 2 &&
         IsClosedFrame(region.picture(), box) &&
         !AnyLineRuledBeyond(region, Axis::X, 1, kLonger, box.width) &&
         !AnyLineRuledBeyond(region, Axis::Y, 1, kLonger, box.height);
}

bool IsPageSizedOpenGrid(const TableRegion& region) {
  constexpr size_t kFewestRows = 3, kManyBlocks = 6;
  constexpr float kFullColumn = 0.95f, kFullRow = 0.98f, kLow = 0.3f;
  const RulingGrid& rulings = region.rulings;
  const CJXQDFLR_StructureElement* const root = GetRootStructureElement(region.section());
  // For columns the outer lines count too, so a drawn left or right side already rules the shape
  // out. For rows the first and last may run through, and inner ones are looked at only from three
  // rows on.
  if ((rulings.rows().size() == 2 && rulings.columns().empty()) || !root || HasRuleOfRunningHead(*root) ||
      !CoversMostOfPage(region, *root) ||
      AnyLineRuledBeyond(region, Axis::Y, 0, kFullColumn, region.height()) ||
      (rulings.rows().size() >= kFewestRows &&
       AnyLineRuledBeyond(region, Axis::X, 1, kFullRow, region.width()))) {
    return false;
  }
  const auto bars =
      std::ranges::count_if(GroupAreaElements(region, /*only_boxes=*/false), [&](const GridPlace& area) {
        // A bar spans the region but for one pixel at most, and is lower than 30% of its height:
        // under 60 pixels in a region of 200. Six such bars speak for a table rather than the
        // frame of a page.
        return area.box.height > 1 && area.box.width > region.width() - 2 &&
               static_cast<float>(area.box.height) < kLow * static_cast<float>(region.height());
      });
  return static_cast<size_t>(bars) < kManyBlocks;
}

bool LineBoxFillsRegion(const TableRegion& region, const PixelRect& lines) {
  constexpr int kWidestMargin = 3;  // pixels
  constexpr float kThinWithoutLines = 0.03f, kThin = 0.05f;
  if (!region.HasPicture()) return false;
  if (lines.width >= region.width() && lines.height >= region.height()) return true;
  // The rows are examined if the width is already reached, otherwise the columns.
  const Axis axis = lines.width >= region.width() ? Axis::X : Axis::Y;
  const CJXQDFLR_IntRange extent = Across(lines, axis);
  const int count = LineCount(region.picture(), axis), missing = count - extent.Length();
  const auto is_below = [&](float share) {
    return static_cast<float>(missing) < share * static_cast<float>(count);
  };
  if (missing > kWidestMargin) return false;
  // Without lines in this direction there is no border to compare with, so a small enough loss
  // settles it: 3 pixels of 120 pass here, while 3 of 90 go on to the tests below.
  if (region.rulings.positions[axis].empty() && is_below(kThinWithoutLines)) return true;
  if (!is_below(kThin)) return false;
  if (extent.begin > 0) {
    // If no line runs along the border of the extent, the margin needs no further look. If one
    // does, the margin may be a single pixel line, and that has to be free.
    return !region.rulings.HasLine(axis, extent.begin) ||
           (extent.begin == 1 && IsMarginFree(region, axis, 0));
  }
  if (extent.end >= count) return false;
  return !region.rulings.HasLine(axis, extent.end - 1) ||
         (extent.end == count - 1 && IsMarginFree(region, axis, count - 1));
}

std::vector<PixelRect> FindStackedRuledBlocks(const TableRegion& region) {
  constexpr size_t kFewestRows = 4;
  constexpr int kLow = 9;  // pixels
  constexpr float kFull = 0.9f;
  const RulingGrid& rulings = region.rulings;
  if (rulings.rows().size() < kFewestRows || !rulings.columns().empty()) return {};
  std::vector<PixelRect> blocks;
  for (const GridPlace& area : GroupAreaElements(region, /*only_boxes=*/false)) {
    if (area.box.height > kLow && IsMore(area.box.width, kFull, region.width()) &&
        RowStartMatchesLine(area.box, rulings.rows())) {
      blocks.push_back(area.box);
    }
  }
  if (blocks.size() < 2) return {};
  // The loop below compares neighbours, so the blocks have to be in order from top to bottom.
  std::ranges::stable_sort(blocks, {}, &PixelRect::y);
  // The end of a block is one past its last row. For a block ending at 30 this gives 30 if a line
  // is there, else 29. One pair that overlaps or has no distinct band between discards all blocks.
  const auto near_line = [&](int row) { return rulings.HasLine(Axis::X, row) ? row : row - 1; };
  for (size_t i = 1; i < blocks.size(); ++i) {
    const int upper = near_line(blocks[i - 1].Rows().end), lower = near_line(blocks[i].y);
    if (!blocks[i - 1].Intersection(blocks[i]).IsEmpty() ||
        !IsMiddleBandDistinct(region.picture(), rulings.positions, upper, lower)) {
      return {};
    }
  }
  return blocks;
}

// At most one outer line may lie on an edge, and each direction needs a line ruled over 95%.
// Beyond that, either all lines are that full, or the longest in each direction lacks no more than
// one pixel: 199 of 200.
bool AreRulingsSolid(const TableRegion& region) {
  constexpr float kFull = 0.95f;
  if (region.single_cross) return true;
  const BitmapLineSet& positions = region.rulings.positions;
  if (positions.x.empty() || positions.y.empty() || (positions.x.size() < 2 && positions.y.size() < 2) ||
      CountOuterLinesOnEdges(region) >= 2) {
    return false;
  }
  bool are_all_full = true, run_through = true;
  for (const Axis axis : base::kAxes) {
    const int length = LineLength(region.picture(), axis);
    size_t full = 0;
    int longest = 0;
    for (const int line : positions[axis]) {
      const int count = CountOnLine<IsRulePixel>(region.picture(), axis, line);
      full += IsMore(count, kFull, length);
      longest = std::max(longest, count);
    }
    if (full == 0) return false;
    are_all_full &= full == positions[axis].size();
    run_through &= longest > length - 2;
  }
  return are_all_full || run_through;
}

bool HasThreeLongOuterRulings(const TableRegion& region) {
  constexpr int kLeastSide = 4, kSmall = 5;  // pixels
  constexpr float kLong = 0.95f;
  TableRegion trial(region.attempt, region.kind);
  // Marking lines and rebuilding segments change a region, so they run on the trial. Its picture
  // is the pristine one with the current one pasted over it, and the rulings have to be in place
  // before they are marked.
  trial.SetPicture(CropBitmap(region.pristine(), region.pristine().Bounds()), region.grid(), region.offset());
  trial.picture().Paste(region.picture(), {});
  trial.rulings = region.rulings;
  MarkRulingLinesInBitmap(trial);
  RebuildSegments(trial);
  const int width = trial.width(), height = trial.height();
  if (trial.rulings.rows().size() < 2 || trial.rulings.columns().size() < 2 ||
      std::max(width, height) <= kSmall || std::min(width, height) < kLeastSide ||
      CountOuterLinesOnEdges(trial) < 4) {
    return false;
  }
  const PerAxis<int> solid = CountSolidLines(trial);
  if (solid.x == 0 || solid.y == 0 || solid.x + solid.y < 3 || solid.x + solid.y > 4) return false;
  int sides = 0;
  for (const Axis axis : base::kAxes) {
    for (const int line : {0, LastLine(trial.picture(), axis)})
      sides += IsMore(RunOf(trial.rulings.lengths[axis], line), kLong, LineLength(trial.picture(), axis));
  }
  // Four long sides are a closed frame and fail as well.
  return sides == 3;
}

}  // namespace layout

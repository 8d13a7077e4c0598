/*
 * Completes a grid of rulings by drawing lost lines into the region's picture. CompleteGrid is the
 * way in and sets the order: regular lattices are left alone, two attempts at a full
 * reconstruction may end the work early, and otherwise corners, edges, inner columns and rows are
 * mended one after another. The steps pass their results on through the pixels, so each sees what
 * earlier ones drew. The positions and lengths in `region.rulings` were measured before and do not
 * follow by themselves; CompleteStaffRows updates the lengths of its own rows.
 */
#include "layout/generators/tables/grid/grid_completion.h"

#include "layout/elements/order/writing_direction.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/generators/tables/grid/axis_completion.h"
#include "layout/generators/tables/grid/corner_closing.h"
#include "layout/generators/tables/grid/image_table_grid.h"
#include "layout/generators/tables/grid/lattice_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

constexpr float kNearlyWhole = 0.95f;

void RuleStretch(const KeyBitmap& picture, Axis axis, int line, CJXQDFLR_IntRange stretch) {
  MarkRectRuling(picture, PixelRect::FromRanges(axis, stretch, CJXQDFLR_IntRange::At(line)),
                 MarkWhere::kOnlyUnmarked);
}

void RuleWholeLine(const KeyBitmap& picture, Axis axis, int line) {
  RuleStretch(picture, axis, line, {0, LineLength(picture, axis)});
}

// The share must be exceeded: of 200 pixels, 190 ruled ones are too few and 191 are enough.
bool IsNearlyRuled(const KeyBitmap& picture, Axis axis, int line) {
  return static_cast<float>(CountOnLine<IsRulePixel>(picture, axis, line)) >
         kNearlyWhole * static_cast<float>(LineLength(picture, axis));
}

// ---- A frame with an empty corner

// Grows a box from a pixel over all that is free of rulings and areas, side by side.
PixelRect GrowEmptyRect(const KeyBitmap& picture, PixelPoint seed) {
  // The seed itself is taken untested, so the caller has to make sure that it is free.
  PixelRect box{seed.x, seed.y, 1, 1};
  for (bool has_grown = true; has_grown;) {
    has_grown = false;
    for (const Side side : base::kSides) {
      PixelRect strip = box;
      if (side == Side::Left || side == Side::Right) {
        strip.x = side == Side::Left ? box.x - 1 : box.Columns().end;
        strip.width = 1;
      } else {
        strip.y = side == Side::Top ? box.y - 1 : box.Rows().end;
        strip.height = 1;
      }
      // A single marked pixel in the strip blocks that side, so the box never reaches around an
      // obstacle. Growth ends at the picture's edge only because a strip outside it must fail
      // here.
      if (!AllPixelsInRectMatch<HasNoRulingOrAreaMark>(picture, strip)) continue;
      box.Union(strip);
      has_grown = true;
    }
  }
  return box;
}

// Where the first row meets the first column, tables often have no cell.
bool HasEmptyCornerRegion(const KeyBitmap& picture) {
  constexpr int kTooSmall = 9;  // pixels
  constexpr float kLeastShare = 0.16f, kMostText = 0.1f;
  const int right = picture.width() - 1, bottom = picture.height() - 1;
  if (picture.width() <= kTooSmall || picture.height() <= kTooSmall) return false;
  std::optional<PixelPoint> corner;
  const PixelPoint corners[] = {{0, 0}, {0, bottom}, {right, bottom}, {right, 0}};
  for (const PixelPoint pixel : corners) {
    // Keeps the block of 2 by 2 pixels inside the picture: for the corner 99, 49 of a picture of
    // 100 by 50 it starts at 98, 48.
    const PixelRect box{std::min(pixel.x, right - 1), std::min(pixel.y, bottom - 1), 2, 2};
    if (picture.Any<IsGraphicOrRulePixel>(box)) continue;
    // A second open corner means that the frame is incomplete in some other way, so exactly one is
    // accepted.
    if (corner) return false;
    corner = pixel;
  }
  if (!corner) return false;
  const PixelRect box = GrowEmptyRect(picture, *corner);
  const auto area = static_cast<float>(box.Area());
  // In a picture of 100 by 50 the empty box must cover at least 800 pixels. A box of just that
  // size may hold 80 text pixels, so a stray word is tolerated.
  return area >= kLeastShare * static_cast<float>(picture.Bounds().Area()) &&
         static_cast<float>(picture.Count<IsTextPixel>(box)) <= kMostText * area;
}

// Draws all stretches between crossings of which nothing is there.
void DrawMissingSegments(const KeyBitmap& picture, const BitmapLineSet& lines) {
  for (const Axis axis : base::kAxes) {
    const std::vector<int>& across = lines[Other(axis)];
    for (const int line : lines[axis]) {
      const auto stretch = [&](int begin, int end) {
        return PixelRect::FromRanges(axis, {begin, end}, CJXQDFLR_IntRange::At(line));
      };
      for (size_t i = 1; i < across.size(); ++i) {
        // The crossing at the start is left out of the test, as the line across may be ruled
        // there, but it is included in what is drawn. Stretches with even one ruled pixel between
        // the crossings stay as they are.
        if (picture.Any<IsRulePixel>(stretch(across[i - 1] + 1, across[i]))) continue;
        DrawGridSegment(picture, stretch(across[i - 1], across[i]), AreaCheck::kMustNotBeCut);
      }
    }
  }
}

// Draws the whole lattice if the frame is mostly closed, at least two of its open lines are weak
// and exactly one corner is empty. Returning true tells CompleteGrid to stop.
bool CompleteHalfTableLattice(const TableRegion& region) {
  constexpr float kWeak = 0.33f;
  const KeyBitmap picture = region.picture();
  if (FindRuledOppositeEdges(picture, /*lenient=*/true)) return false;
  const std::optional<BitmapLineSet> open =
      LayerHasMostlyClosedFrame(picture, region.rulings.lengths, region.edition());
  if (!open) return false;
  ptrdiff_t weak = 0;
  for (const Axis axis : base::kAxes) {
    // Weak means that the longest run covers less than about a third: under 99 pixels on a line of
    // 300.
    weak += std::ranges::count_if((*open)[axis], [&](int line) {
      return static_cast<float>(RunOf(region.rulings.lengths[axis], line)) <
             kWeak * static_cast<float>(LineLength(picture, axis));
    });
  }
  // The cheap count comes first, since the search for an empty corner scans the picture.
  if (weak <= 1 || !HasEmptyCornerRegion(picture)) return false;
  DrawMissingSegments(picture, region.rulings.positions);
  return true;
}

// Where that corner has no frame, the cell below it may lack its upper rule: the left edge begins there.
//
//           ┌───────┬───────┐
//           │ Price │ Stock │
//           ├───────┼───────┤
//   │ Bolt  │  12.5 │   340 │
//   ├───────┼───────┼───────┤
void CloseCellBelowCorner(const TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const std::vector<int>& rows = region.rulings.rows();
  // The shape needs a top rule on one of the first two pixel rows, a second row below the header
  // and at least one more.
  if (rows.size() < 3 || rows[0] > 1) return;
  const CJXQDFLR_IntRangeSet edge = picture.Runs<IsRulePixel>(Axis::Y, 0),
                             above = picture.Runs<IsRulePixel>(Axis::X, rows[0]),
                             below = picture.Runs<IsRulePixel>(Axis::X, rows[1]);
  const auto is_near = [](int a, int b) { return std::abs(a - b) <= 1; };
  // All parts have to agree within a pixel. If the left edge begins at row 40, and the top rule
  // and the last run of row 40 both go from 80 to the right edge at 240, the missing piece is
  // drawn on row 40 from 0 up to 80.
  if (!edge.IsEmpty() && above.Count() == 1 && is_near(edge.Front().begin, rows[1]) &&
      above.Front().begin > 1 && is_near(above.Front().begin, below.Back().begin) &&
      below.Back().end == picture.width())
    MarkRectRuling(picture, {0, rows[1], below.Back().begin, 1});
}

// ---- Lines that stop before the frame

bool StandsInsideEdges(const TableRegion& region) {
  // Both axes must have lines, and these must keep clear of the two outermost pixel lines on each
  // side. If the last line is 99, lines from 2 to 97 qualify.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const std::vector<int>& lines = region.rulings.positions[axis];
    return !lines.empty() && lines.front() > 1 && lines.back() < LastLine(region.picture(), axis) - 1;
  });
}

// Joins rows to a frame line when one blank column lies between them.
void JoinRowsToFrame(const TableRegion& region) {
  constexpr int kLeastStubs = 6, kLongestStub = 2;
  const KeyBitmap picture = region.picture();
  if (!region.rows_stop_short || picture.width() <= 3) return;
  // The first and last pixel rows are left out, because a horizontal frame line there would cross
  // the column that has to be blank.
  const CJXQDFLR_IntRange inner{1, picture.height() - 1};
  const auto runs_of = [&](int column) {
    return picture.Project<IsRulePixel>({column, inner.begin, 1, inner.Length()}, Axis::Y);
  };
  const std::pair<int, int> sides[] = {{0, 1}, {picture.width() - 1, -1}};
  for (const auto& [frame, inwards] : sides) {
    // In a picture 100 wide, the right side is read from column 99 as the frame, 98 as the blank
    // gap and 97 as the ends of the rows.
    const CJXQDFLR_IntRangeSet side = runs_of(frame), stubs = runs_of(frame + 2 * inwards);
    // The frame must be one unbroken run, the gap empty, and the column behind it made of many
    // short runs. Anything else could be a cell or a second line.
    if (!runs_of(frame + inwards).IsEmpty() || side.Count() != 1 || side.TotalLength() != inner.Length() ||
        stubs.Count() < kLeastStubs || stubs.ExtremeIntLength(Extreme::kLargest) > kLongestStub) {
      continue;
    }
    // The gap is bridged at the known rows and not at the stubs, so a stub that belongs to no row
    // is not joined.
    for (const int row : region.rulings.rows()) {
      if (inner.ContainsValue(row)) picture.Set({frame + inwards, row, 1, 1}, kKeyRule);
    }
  }
}

// ---- Edges and nearly complete lines

void CompleteEdgeColumns(const KeyBitmap& picture) {
  for (const int column : {0, picture.width() - 1}) {
    if (IsNearlyRuled(picture, Axis::Y, column)) RuleWholeLine(picture, Axis::Y, column);
  }
}

// Handles two kinds of damage. In a column 200 high, one run of at least 196 pixels is extended to
// both ends. In the full edition, a column broken into several runs is mended if more than 192
// pixels are ruled and no gap is wider than one.
void CompleteInnerColumns(const TableRegion& region) {
  constexpr float kAlmostAll = 0.98f, kMostOfBroken = 0.96f;
  constexpr Editions kMendsBrokenColumns = kFullOnly;
  const KeyBitmap picture = region.picture();
  const int height = picture.height();
  for (const int column : region.rulings.columns()) {
    if (column == 0 || column == picture.width() - 1) continue;
    // An empty gap is refused here, so a run that already reaches the bottom needs no special
    // case.
    const auto may_close = [&](CJXQDFLR_IntRange gap) {
      return gap.HasLength() && IsGapFillable(picture, Axis::Y, column, gap, region.rulings.rows());
    };
    const auto extend = [&](CJXQDFLR_IntRange gap) {
      if (!may_close(gap)) return;
      for (int y = gap.begin; y < gap.end; ++y) {
        if (!IsMarkedPixel(picture.At(column, y))) RuleStretch(picture, Axis::Y, column, {y, y + 1});
      }
    };
    const CJXQDFLR_IntRangeSet runs = picture.Runs<IsRulePixel>(Axis::Y, column);
    const auto ruled = static_cast<float>(runs.TotalLength());
    if (runs.Count() == 1 && ruled >= kAlmostAll * static_cast<float>(height)) {
      const CJXQDFLR_IntRange run = runs.Front();
      // The upper end is closed from pixel 1 on, and pixel 0 is left to the top edge. The lower
      // end is closed down to the last pixel.
      if (run.begin > 1) extend({1, run.begin});
      extend({run.end, height});
    } else if (runs.Count() > 1 && kMendsBrokenColumns[region.edition()] &&
               ruled > kMostOfBroken * static_cast<float>(height) &&
               runs.ExtremeIntGap(Extreme::kLargest) == 1) {
      // The gaps come from runs that were read before any drawing, so filling one does not shift
      // the indices of the rest.
      for (int i = 0; i < runs.GapCount(); ++i) {
        if (may_close(runs.GapAt(i))) RuleStretch(picture, Axis::Y, column, runs.GapAt(i));
      }
    }
  }
}

// What was ruled of the top edge before it was completed. Nothing unless both edges were nearly complete.
std::optional<CJXQDFLR_IntRangeSet> CompleteEdgeRows(const KeyBitmap& picture) {
  constexpr int kTooFewDots = 6;
  constexpr float kTooFewDotsPerPixel = 0.15f;
  // Has to be read before the loop, which may rule the whole row and so wipe out where the edge
  // really ended.
  CJXQDFLR_IntRangeSet top = picture.Runs<IsRulePixel>(Axis::X, 0);
  bool both_nearly_complete = true;
  for (const int row : {0, picture.height() - 1}) {
    const bool nearly_complete = IsNearlyRuled(picture, Axis::X, row);
    both_nearly_complete &= nearly_complete;
    // A dotted edge is completed too, but it does not count as nearly complete. Its ends are then
    // no model for other rows, and nothing is returned.
    if (nearly_complete ||
        MeasureInk(picture, Axis::X, row).IsDotted(picture.width(), kTooFewDots, kTooFewDotsPerPixel)) {
      RuleWholeLine(picture, Axis::X, row);
    }
  }
  return both_nearly_complete ? std::optional(std::move(top)) : std::nullopt;
}

// Rows of a table without columns end where its top edge ended.
void CompleteRowsLikeTop(const TableRegion& region, const CJXQDFLR_IntRangeSet& top) {
  constexpr PerEdition<int> kMostOff{.full = 2, .lite = 0};
  const KeyBitmap picture = region.picture();
  const std::vector<int>& rows = region.rulings.rows();
  // A top edge of several pieces gives no clear ends to compare with, and one that already spanned
  // the picture shows that short rows are short on purpose or for another reason.
  if (!region.rulings.columns().empty() || top.Count() != 1 || top.TotalLength() >= picture.width()) return;
  const CJXQDFLR_IntRange edge = top.Front();
  for (size_t i = 1; i + 1 < rows.size(); ++i) {
    const CJXQDFLR_IntRangeSet runs = picture.Runs<IsRulePixel>(Axis::X, rows[i]);
    const int limit = kMostOff[region.edition()];
    // If the top ran from 5 to 395, the full edition accepts rows that begin at 3 to 7 and end at
    // 393 to 397. The lite edition wants the same ends exactly.
    if (runs.Count() == 1 && std::abs(runs.Front().begin - edge.begin) <= limit &&
        std::abs(runs.Front().end - edge.end) <= limit) {
      RuleWholeLine(picture, Axis::X, rows[i]);
    }
  }
}

void CompleteStaffRows(TableRegion& region) {
  const std::optional<std::vector<int>> staff = FindStaffRows(region);
  if (!staff) return;
  for (const int row : *staff) {
    RuleWholeLine(region.picture(), Axis::X, row);
    // The stored length must follow the pixels here, or the row would still pass for a short one
    // wherever lengths are consulted.
    region.rulings.lengths.x[row] = region.width();
  }
}

// The lines that run along the text are the ones to be completed.
Axis MainAxis(const TableRegion& region) {
  // Text without a recognised direction is treated like text that runs from left to right.
  const WritingDirection direction = DetectGroupWritingDirection(region.elements);
  return direction == WritingDirection::kNone || direction == WritingDirection::kLeftToRight ? Axis::X
                                                                                             : Axis::Y;
}

}  // namespace

void CompleteGrid(TableRegion& region, Rulings rulings) {
  constexpr PerEdition<bool> kRebuildsRuledTables{.full = true, .lite = false};
  const bool is_half_ruled = rulings == Rulings::kPartial;
  if (IsRegularLattice(region)) return;
  // Comes before the half-table attempt, which then already finds this piece in the picture and
  // does not have to draw it.
  if (is_half_ruled) CloseCellBelowCorner(region);
  if (is_half_ruled && CompleteHalfTableLattice(region)) return;
  const bool may_rebuild = is_half_ruled || kRebuildsRuledTables[region.edition()];
  // The rebuild is tried last in this condition because it changes the region. If it succeeds, the
  // mending steps below are skipped.
  if (may_rebuild && StandsInsideEdges(region) && RebuildImageTableGrid(region)) return;
  if (!is_half_ruled) JoinRowsToFrame(region);

  // The boxes around drawings are kept for the last step, so that it too can take account of them.
  const std::vector<PixelRect> drawings = CloseCorners(region);
  const KeyBitmap picture = region.picture();
  CompleteEdgeColumns(picture);
  CompleteInnerColumns(region);
  // The returned runs show the top edge as it was. By now the picture may hold a full line there,
  // so CompleteRowsLikeTop could not read them from it.
  const std::optional<CJXQDFLR_IntRangeSet> top = CompleteEdgeRows(picture);
  if (is_half_ruled && top) CompleteRowsLikeTop(region, *top);
  CompleteStaffRows(region);
  CompleteAxisLines(region, MainAxis(region), drawings);
}

}  // namespace layout

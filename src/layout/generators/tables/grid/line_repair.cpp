/*
 * Mends the rulings in a region's picture and sorts out which marks belong to them. Missing pixels
 * are filled in at crossings and in columns, hairlines that continue a ruling join it, and bands
 * that are too thick stop being rulings; the search for frame insets only reads the picture and
 * stores its result in the region. The stages share nothing but the region and work from its lists
 * of rows and columns, so the lines must have been extracted before.
 */
#include "layout/generators/tables/grid/line_repair.h"

#include "layout/generators/tables/grid/corner_closing.h"
#include "layout/generators/tables/grid/edge_frame.h"
#include "layout/generators/tables/grid/line_flags.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

int WidestUnruledGap(const LineInk& ink, int length) {
  if (ink.runs == 0) return length;
  // The stretches before the first and after the last ink count as gaps too: ink over {3, 95} of
  // 100 pixels with an inner gap of 2 gives 5.
  return std::max({ink.widest_gap, ink.extent.begin, length - ink.extent.end});
}

// Whether a line is, or seems to be, ruled so far that it can be a side of the frame.
bool IsStrongFrameLine(const LineInk& ink, int run, int length, Rulings rulings) {
  constexpr float kShortest = 10;  // pixels
  struct Shares {
    float run, run_of_broken, ink_of_broken;
  };
  constexpr Shares kComplete{0.95f, 0.45f, 0.96f}, kPartial{0.45f, 0.25f, 0.4f};
  const Shares& least = rulings == Rulings::kComplete ? kComplete : kPartial;
  const auto run_length = static_cast<float>(run), whole = static_cast<float>(length);
  // One long run is enough, or a shorter one with much ink in all. With kPartial and 100 pixels
  // that is a run above 45, or one above 25 with more than 40 pixels of ink. The floor of ten
  // pixels applies to the first way only.
  return run_length > std::max(kShortest, least.run * whole) ||
         (run_length > least.run_of_broken * whole &&
          static_cast<float>(ink.pixels) > least.ink_of_broken * whole);
}

bool HasLineFromEdgeToEdge(const KeyBitmap& bitmap, Axis axis) {
  // If no line is ruled throughout, the loop ends at LineCount.
  int line = 0;
  while (line < LineCount(bitmap, axis) && !IsLineAllRuled(bitmap, axis, line)) ++line;
  return line < LineCount(bitmap, axis);
}

std::optional<int> FindInsetOfSide(const TableRegion& region, Side side, const LineFlags& is_line,
                                   Rulings rulings) {
  constexpr int kTooFewDots = 4;
  constexpr float kTooFewDotsPerPixel = 0.15f;
  const KeyBitmap bitmap = region.picture();
  const Axis axis = Other(base::AxisOf(side));
  const bool is_first = side == Side::Left || side == Side::Top;
  const int edge = is_first ? 0 : LastLine(bitmap, axis), inwards = is_first ? 1 : -1;
  // A line on the edge with none right beside it needs no inset. If its neighbour is a line too,
  // the search goes on.
  if (is_line[edge] && !is_line[edge + inwards]) return std::nullopt;

  const int length = LineLength(bitmap, axis);
  // The nearer line wins if both would do. At the right of a picture 14 wide the edge is 13, so an
  // inset of 2 means column 11.
  for (const int inset : {1, 2}) {
    const int line = edge + inset * inwards;
    if (!is_line[line]) continue;
    const LineInk ink = MeasureInk(bitmap, axis, line);
    const int run = FindBitmapRunsInRange(bitmap, axis, line, {0, length}).length;
    if (IsStrongFrameLine(ink, run, length, rulings)) {
      // A line that runs on to the very edge shows that there is no second frame.
      return inset == 2 && HasLineFromEdgeToEdge(bitmap, Other(axis)) ? 0 : inset;
    }
    // Dots never form a long run, so a dotted line gets a test of its own.
    if (ink.IsDotted(length, kTooFewDots, kTooFewDotsPerPixel)) return inset;
  }
  return std::nullopt;
}

// Whether an area one pixel thick lies on a line of the grid and continues a ruling there.
bool ContinuesRuling(const KeyBitmap& bitmap, const PixelRect& box, Axis axis, const LineFlags& is_line) {
  const int line = Across(box, axis).begin;
  // Where the next line is in the grid too, the rule is thicker than a pixel, and the box is not
  // taken as its continuation.
  if (!is_line[line] || is_line.HasNeighbour(line)) return false;
  const auto is_ruled = [&](int along) {
    return IsRulePixel(axis == Axis::X ? bitmap.At(along, line) : bitmap.At(line, along));
  };
  const auto is_area = [&](int beside) {
    const PixelRect strip = PixelRect::FromRanges(axis, Along(box, axis), CJXQDFLR_IntRange::At(beside));
    return AllPixelsInRectMatch<IsGraphicPixel>(bitmap, strip);
  };
  // For a box over columns 5 to 8 the pixels at 4 and 9 are looked at, and one of them is enough.
  // A full strip of area on either side means that the box is only the border of something
  // thicker.
  return (is_ruled(Along(box, axis).begin - 1) || is_ruled(Along(box, axis).end)) && !is_area(line - 1) &&
         !is_area(line + 1);
}

}  // namespace

void CloseCrossings(TableRegion& region) {
  const KeyBitmap bitmap = region.picture();
  for (const int y : region.rulings.rows()) {
    for (const int x : region.rulings.columns()) {
      if (IsRulePixel(bitmap.At(x, y))) continue;
      const PerSide<bool> arms = GetCrossingArms(bitmap, {x, y});
      // Two arms are no proof, as they may be a corner or a line passing by. A pixel filled here
      // is already part of the picture when the next crossings are looked at.
      if (arms.left + arms.bottom + arms.right + arms.top > 2) MarkRectRuling(bitmap, {x, y, 1, 1});
    }
  }
}

void CompleteColumnLines(TableRegion& region, float text_share) {
  constexpr float kNothingButText = 0.99f, kLongRun = 0.33f, kMostlyRuled = 0.9f, kMostColumns = 0.8f;
  constexpr int kLowest = 34, kMaxMissing = 2, kMaxInOnePlace = 1;
  constexpr size_t kLeastColumns = 5;
  const KeyBitmap bitmap = region.picture();
  const auto height = static_cast<float>(bitmap.height());
  const size_t column_count = region.rulings.columns().size();
  if (text_share < kNothingButText || bitmap.height() <= kLowest || column_count < kLeastColumns) return;

  std::vector<int> nearly_complete;
  for (const auto& [column, run] : region.rulings.lengths.y) {
    if (static_cast<float>(run) < kLongRun * height) continue;
    const LineInk ink = MeasureInk(bitmap, Axis::Y, column);
    // In a column 40 pixels high, 38 ruled ones are enough if the two missing are apart; next to
    // each other they make a gap of 2, which is too wide.
    if (static_cast<float>(ink.pixels) > kMostlyRuled * height &&
        bitmap.height() - ink.pixels <= kMaxMissing &&
        WidestUnruledGap(ink, bitmap.height()) <= kMaxInOnePlace) {
      nearly_complete.push_back(column);
    }
  }
  // With five columns all five must be nearly complete, with ten it takes eight. Nothing is drawn
  // before this is known, so a region that fails keeps its picture.
  if (nearly_complete.size() < kLeastColumns ||
      static_cast<float>(nearly_complete.size()) < kMostColumns * static_cast<float>(column_count)) {
    return;
  }
  for (const int column : nearly_complete) MarkRectRuling(bitmap, bitmap.Line(Axis::Y, column));
}

void FindFrameInsets(TableRegion& region, Rulings rulings) {
  if (!region.HasPicture()) return;
  // Rows run along X and so come first, columns along Y.
  const PerAxis<LineFlags> is_line{LineFlags(region.rulings.rows()), LineFlags(region.rulings.columns())};
  for (const Side side : base::kSides) {
    const std::optional<int> inset =
        FindInsetOfSide(region, side, is_line[Other(base::AxisOf(side))], rulings);
    // A 0 is stored like any other inset, while no result leaves the value that the region has.
    if (inset) region.frame_insets[side] = *inset;
  }
}

void ReclassifyHairlineElements(TableRegion& region) {
  const KeyBitmap bitmap = region.picture();
  const PerAxis<LineFlags> is_line{LineFlags(region.rulings.rows()), LineFlags(region.rulings.columns())};
  // Built when the first underline is asked about and then used for all further marks.
  std::optional<PathNeighbours> paths;
  const auto is_underline = [&](const CJXQDFLR_ContentElement& element, const PixelRect& box) {
    if (!paths) paths.emplace(region.elements);
    return IsTextDecorationLine(region, *paths, element, box, TextDecoration::kUnderline);
  };
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsPath()) continue;
    for (ElementMark& mark : entry.marks) {
      const PixelRect box = mark.place.box;
      // A mark must be exactly one pixel thick and longer than that, since a single pixel has no
      // direction to continue in.
      if (mark.ink != InkClass::kGraphic || box.IsEmpty() || std::min(box.width, box.height) != 1 ||
          box.width == box.height) {
        continue;
      }
      const Axis axis = box.width > 1 ? Axis::X : Axis::Y;
      if (!ContinuesRuling(bitmap, box, axis, is_line[axis])) continue;
      if (axis == Axis::X && is_underline(*entry.element, box)) continue;
      // Put back after Promote, so that the flag reads as it did before.
      const bool was_promoted = mark.was_promoted;  // tells what the first clean-up has found
      region.Promote(mark);
      mark.was_promoted = was_promoted;
    }
  }
}

void ConvertSolidBands(TableRegion& region) {
  constexpr int kThickest = 3;  // pixels
  const KeyBitmap bitmap = region.picture();
  CJXQDFLR_IntRangeSet bands;
  // Rows next to each other join, so 4 to 8 become the band {4, 9}. Bands of up to three rows stay
  // rulings.
  for (const int row : region.rulings.rows()) bands.Insert(CJXQDFLR_IntRange::At(row));
  for (const CJXQDFLR_IntRange band : bands) {
    if (band.Length() <= kThickest) continue;
    const CJXQDFLR_IntRange width = bitmap.Bounds().Columns();
    CJXQDFLR_IntRangeSet breaks =
        bitmap.Project<Lacks<IsRulePixel>>(PixelRect::FromRanges(Axis::X, width, band), Axis::X);
    int begin = 0;
    // The empty range at the end closes the last solid stretch; without it a band that has no
    // breaks would be passed over.
    breaks.Append({width.end, width.end});
    for (const CJXQDFLR_IntRange gap : breaks) {
      // With a width of 30 and a break at {12, 14} the solid stretches are {0, 12} and {14, 30}.
      // Those up to three pixels wide, such as a column crossing the band, are left alone.
      const CJXQDFLR_IntRange solid{begin, gap.begin};
      if (solid.Length() > kThickest) {
        EraseRulingMarksInRect(region, PixelRect::FromRanges(Axis::X, solid, band));
      }
      begin = gap.end;
    }
  }
}

}  // namespace layout

/*
 * Changes and tests the marks in a region's picture, where rule, area and text each have a colour
 * byte of their own in every pixel. The changes step one byte up or down by blending, so a pixel
 * can bear several kinds of mark, and a mark can be moved from one kind to another. The tests only
 * read, and build on a few shared checks of single lines and outlines. A const KeyBitmap does not
 * protect its pixels: the functions that change marks take one too. No state is kept between
 * calls.
 */
#include "layout/generators/tables/mark_checks.h"

#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/layer_bitmap.h"

namespace layout {
namespace {

constexpr int kRuleShift = 0, kAreaShift = 8, kTextShift = 16;

// Screening brings a byte closer to 255 without overflow: 0 becomes 127, and a second time gives
// about 191. So repeated marks on a pixel add up.
template <int kShift>
void ScreenChannel(Argb& pixel) {
  const int value = pixel >> kShift & 0xFF;
  pixel = (pixel & ~(0xFFu << kShift)) | static_cast<Argb>(ScreenBlendByte(value, 0x7F)) << kShift;
}

// Uses the same 0x7F as ScreenChannel. The two values must agree, because the functions below pair
// them to move a mark between channels.
template <int kShift>
void UnscreenChannel(Argb& pixel) {
  const int value = pixel >> kShift & 0xFF;
  pixel = (pixel & ~(0xFFu << kShift)) | static_cast<Argb>(UnscreenBlendByte(value, 0x7F)) << kShift;
}

// One line of a box, without its ends.
bool InnerLineIsRuled(const KeyBitmap& bitmap, const PixelRect& box, Axis axis, int line) {
  CJXQDFLR_IntRange along = Along(box, axis);
  ++along.begin;
  --along.end;
  // A side of one or two pixels has nothing between its ends, and counts as ruled.
  if (!along.HasLength()) return true;
  const PixelRect strip = PixelRect::FromRanges(axis, along, CJXQDFLR_IntRange::At(line));
  return AllPixelsInRectMatch<IsRulePixel>(bitmap, strip);
}

bool BothEndsAreRuled(const KeyBitmap& bitmap, const PixelRect& box, Axis axis) {
  const CJXQDFLR_IntRange across = Across(box, axis);
  // Ranges end after their last line, hence the - 1.
  return InnerLineIsRuled(bitmap, box, axis, across.begin) &&
         InnerLineIsRuled(bitmap, box, axis, across.end - 1);
}

// The gaps between words in some rows of pixels.
std::vector<CJXQDFLR_IntRange> TextGaps(const KeyBitmap& bitmap, const PixelRect& box, int least_width) {
  // All rows are projected onto one axis, so a gap is a stretch of columns without text in any of
  // the rows.
  const CJXQDFLR_IntRangeSet text = bitmap.Project<IsTextPixel>(box, Axis::X);
  std::vector<CJXQDFLR_IntRange> gaps;
  for (int i = 0; i < text.GapCount(); ++i) {
    if (text.GapAt(i).Length() >= least_width) gaps.push_back(text.GapAt(i));
  }
  return gaps;
}

}  // namespace

// ---- Changes

void MarkRectRuling(const KeyBitmap& bitmap, const PixelRect& box, MarkWhere where) {
  bitmap.ForEach(box, [where](Argb& pixel) {
    // Keeps a pixel that is already ruled from being screened again, which would make it stronger
    // than its neighbours.
    if (where == MarkWhere::kOnlyUnmarked && IsRulePixel(pixel)) return;
    ScreenChannel<kRuleShift>(pixel);
    pixel |= kKeyBlank;
  });
}

void LightenRectRuling(const KeyBitmap& bitmap, const PixelRect& box) {
  // Steps down every pixel of the box, even one too faint to count as a rule; WeakenRulingMarks
  // leaves those as they are.
  bitmap.ForEach(box, UnscreenChannel<kRuleShift>);
}

void WeakenRulingMarks(const KeyBitmap& bitmap, const PixelRect& box) {
  bitmap.ForEach(box, [](Argb& pixel) {
    if (IsRulePixel(pixel)) UnscreenChannel<kRuleShift>(pixel);
  });
}

void TurnAreaIntoRuling(const KeyBitmap& bitmap, const PixelRect& box) {
  // The text byte is left alone. Pixels without an area mark are screened as well, so the whole
  // box gains rule marks, not just its filled part.
  bitmap.ForEach(box, [](Argb& pixel) {
    UnscreenChannel<kAreaShift>(pixel);
    ScreenChannel<kRuleShift>(pixel);
  });
}

void TurnRulingIntoArea(const KeyBitmap& bitmap, const PixelRect& box) {
  // The reverse of TurnAreaIntoRuling. Here too every pixel of the box gains the new mark, so the
  // box should hold the line and nothing beside it.
  bitmap.ForEach(box, [](Argb& pixel) {
    ScreenChannel<kAreaShift>(pixel);
    UnscreenChannel<kRuleShift>(pixel);
  });
}

void TurnRulingIntoText(const KeyBitmap& bitmap, const PixelRect& box) {
  bitmap.ForEach(box, [](Argb& pixel) {
    ScreenChannel<kTextShift>(pixel);
    UnscreenChannel<kRuleShift>(pixel);
  });
}

void MarkCornerEdges(const KeyBitmap& bitmap, const PixelRect& box, int corner) {
  // A box that reaches out of the picture is left undrawn, not clipped.
  if (corner == kNoCorner || corner > kTopRight || !bitmap.Bounds().Contains(box)) return;
  const bool at_top = corner == kTopLeft || corner == kTopRight;
  const bool at_left = corner == kTopLeft || corner == kBottomLeft;
  // For the top left corner of a box at 10, 20 that is 30 wide and 5 high, this rules row 20 from
  // 10 to 39, and the next call column 10 from 20 to 24. Both include the corner pixel, which
  // kOnlyUnmarked keeps from being marked twice.
  MarkRectRuling(bitmap, {box.x, at_top ? box.y : box.y + box.height - 1, box.width, 1},
                 MarkWhere::kOnlyUnmarked);
  MarkRectRuling(bitmap, {at_left ? box.x : box.x + box.width - 1, box.y, 1, box.height},
                 MarkWhere::kOnlyUnmarked);
}

void DrawCornerEdges(const KeyBitmap& bitmap, const PixelRect& box, int corner) {
  if (corner == kNoCorner || !bitmap.Bounds().Contains(box)) return;
  // Must come first: lightening after the drawing would weaken the new edges too.
  LightenRectRuling(bitmap, box);
  MarkCornerEdges(bitmap, box, corner);
}

// ---- All of a box, or around it

bool TouchesEdge(const KeyBitmap& bitmap, const PixelRect& box) {
  return box.x == 0 || box.y == 0 || box.Columns().end == bitmap.width() || box.Rows().end == bitmap.height();
}

bool IsBlankRectInBitmap(const KeyBitmap& bitmap, const PixelRect& box) {
  return !bitmap.IsEmpty() && bitmap.Bounds().Contains(box) && bitmap.AllMatch<IsBlankPixel>(box);
}

Argb ProbeBrightChannelsInRect(const KeyBitmap& bitmap, const PixelRect& box) {
  if (box.IsEmpty() || !bitmap.Bounds().Contains(box)) return 0;
  Argb seen = 0;
  if (bitmap.Any<IsTextPixel>(box)) seen |= kKeyText;
  if (bitmap.Any<IsGraphicPixel>(box)) seen |= kKeyGraphic;
  if (bitmap.Any<IsRulePixel>(box)) seen |= kKeyRule;
  // Only the colour bytes are returned, so 0 means that no mark was found, or that the box is
  // empty or not inside the picture.
  return seen & 0xFFFFFF;
}

bool IsRectOutlineSet(const KeyBitmap& bitmap, const PixelRect& box) {
  // Each side is tested without its ends, so the four corner pixels have no influence. A box of at
  // most two pixels each way therefore passes whatever it holds.
  return !bitmap.IsEmpty() && BothEndsAreRuled(bitmap, box, Axis::X) &&
         BothEndsAreRuled(bitmap, box, Axis::Y);
}

bool IsSideRegionOutlineRuled(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Side side) {
  const Axis axis = AxisOf(side);  // across the band
  const CJXQDFLR_IntRange whole = Along(bitmap.Bounds(), axis);
  const bool is_before = side == Side::Top || side == Side::Left;
  // What is kept is the part of the picture between the band and the given side: with 100 rows and
  // a band from 40 to 60, the bottom keeps rows 60 to 99.
  const CJXQDFLR_IntRange kept =
      is_before ? CJXQDFLR_IntRange{0, band.begin} : CJXQDFLR_IntRange{band.end, whole.end};
  // A band that reaches the edge of the picture leaves nothing to frame.
  if (!kept.HasLength()) return false;
  const PixelRect region = PixelRect::FromRanges(axis, kept, Across(bitmap.Bounds(), axis));
  return std::ranges::all_of(base::kAxes, [&](Axis edge) {
    const CJXQDFLR_IntRange along = Along(region, edge), across = Across(region, edge);
    // Unlike IsRectOutlineSet, this tests the sides with their corners.
    return std::ranges::all_of(std::array{across.begin, across.end - 1}, [&](int line) {
      return AllPixelsInRectMatch<IsRulePixel>(
          bitmap, PixelRect::FromRanges(edge, along, CJXQDFLR_IntRange::At(line)));
    });
  });
}

bool HasFramedBand(const KeyBitmap& bitmap, const PixelRect& box) {
  // Blank margins are cut off first, so that the outermost painted lines can be tested as rulings.
  const PixelRect content = bitmap.BoxAround<IsPaintedPixel>(box);
  if (content.width <= 2 || content.height <= 2) return false;
  if (BothEndsAreRuled(bitmap, content, Axis::X)) {
    // Blank rows part the content into bands, and one framed band is enough. The frame must span
    // the full width of the picture, while the bands of columns below need only the height of the
    // content.
    for (const CJXQDFLR_IntRange rows : bitmap.Project<IsPaintedPixel>(content, Axis::Y)) {
      if (IsRectOutlineSet(bitmap, {0, rows.begin, bitmap.width(), rows.Length()})) return true;
    }
  }
  if (BothEndsAreRuled(bitmap, content, Axis::Y)) {
    for (const CJXQDFLR_IntRange columns : bitmap.Project<IsPaintedPixel>(content, Axis::X)) {
      if (IsRectOutlineSet(bitmap, {columns.begin, content.y, columns.Length(), content.height})) return true;
    }
  }
  return false;
}

bool CheckCellEdgesRuled(const KeyBitmap& bitmap, const PixelRect& cell, bool lenient_at_edge) {
  constexpr int kMaxMissing = 3;
  constexpr float kMostMissingShare = 0.4f;
  const auto is_on_edge = [&](Axis axis, int line) { return line == 0 || line == LastLine(bitmap, axis); };
  const auto edges_of = [&](Axis axis) {
    // The end is used without - 1: a cell reaches from one ruling to the next, and the line at its
    // end is that next ruling. For the same reason `with_ends` is one pixel longer.
    return std::array{Across(cell, axis).begin, Across(cell, axis).end};
  };
  // When lenient, a single side on the edge of the picture passes the whole cell. Otherwise only
  // that side is excused, and the others are still tested.
  if (lenient_at_edge && std::ranges::any_of(base::kAxes, [&](Axis axis) {
        return std::ranges::any_of(edges_of(axis), [&](int line) { return is_on_edge(axis, line); });
      })) {
    return true;
  }
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_IntRange along = Along(cell, axis);
    const CJXQDFLR_IntRange with_ends{along.begin, along.end + 1};
    return std::ranges::all_of(edges_of(axis), [&](int line) {
      // For a cell 40 wide, 41 pixels are looked at and up to 16 may be missing. For short sides
      // the fixed 3 is more generous: at a length of 5 the share alone would allow 2.
      const int missing = with_ends.Length() - MeasureInk(bitmap, axis, line, with_ends).pixels;
      return is_on_edge(axis, line) || missing <= kMaxMissing ||
             static_cast<float>(missing) <= kMostMissingShare * static_cast<float>(along.Length());
    });
  });
}

bool IsRegionClearOutsideRect(const KeyBitmap& bitmap, const PixelRect& box) {
  const int width = bitmap.width(), height = bitmap.height();
  // The strips to the left and right have the full height and those above and below the full
  // width; they overlap in the corners, which does no harm to a test for presence.
  const PixelRect around[] = {{0, 0, box.x, height},
                              {box.x + box.width, 0, width - box.x - box.width, height},
                              {0, 0, width, box.y},
                              {0, box.y + box.height, width, height - box.y - box.height}};
  return std::ranges::none_of(around, [&](const PixelRect& strip) {
    // Rulings outside the box are no obstacle; only text and graphics are.
    return bitmap.Any<IsTextPixel>(strip) || bitmap.Any<IsGraphicPixel>(strip);
  });
}

bool IsRectFreeOfAdjacentRulings(const KeyBitmap& bitmap, const PixelRect& box) {
  // The lines directly beside the four sides. Pixels that touch the box only at a corner are not
  // looked at.
  const PixelRect around[] = {{box.x, box.y - 1, box.width, 1},
                              {box.x, box.y + box.height, box.width, 1},
                              {box.x - 1, box.y, 1, box.height},
                              {box.x + box.width, box.y, 1, box.height}};
  return std::ranges::none_of(around, [&](const PixelRect& strip) { return bitmap.Any<IsRulePixel>(strip); });
}

bool HasMatchingRuleRowsAround(const KeyBitmap& bitmap, const PixelRect& rule) {
  constexpr float kMostCovered = 0.3f;
  // The rule must be one pixel thick and longer than that, or it would have no direction.
  if (std::min(rule.width, rule.height) != 1 || rule.width == rule.height) return false;
  const Axis axis = rule.width > rule.height ? Axis::X : Axis::Y;
  const CJXQDFLR_IntRange across = Across(rule, axis);
  // There must be a line on both sides to compare.
  if (across.begin <= 0 || across.end >= LineCount(bitmap, axis)) return false;
  // Lines that cross the rule leave the same short runs before and after it, as column lines at 0,
  // 50 and 99 would. Runs that differ, or that cover more than 0.3, mean something else lies along
  // the rule.
  const CJXQDFLR_IntRangeSet before = bitmap.Runs<IsRulePixel>(axis, across.begin - 1);
  // A single dot has no coverage, and passes.
  return before.Equals(bitmap.Runs<IsRulePixel>(axis, across.end)) &&
         !(before.IntCoverageRatio() > kMostCovered);
}

bool RuleSpanExceedsNeighbourLine(const KeyBitmap& bitmap, const PixelRect& rule,
                                  const PixelRect& neighbour) {
  if (rule.width == rule.height) return false;
  // Both must be one pixel thick and lie on directly adjacent lines.
  const bool rows = rule.height == 1 && neighbour.height == 1 && std::abs(rule.y - neighbour.y) == 1;
  const bool columns = rule.width == 1 && neighbour.width == 1 && std::abs(rule.x - neighbour.x) == 1;
  if ((!rows && !columns) || !bitmap.Bounds().Contains(neighbour) ||
      !AllPixelsInRectMatch<IsRulePixel>(bitmap, rule)) {
    return false;
  }
  // Lays the rule onto the neighbour's line and keeps its span. A rule from 5 to 44 beside a line
  // ruled only from 10 to 29 exceeds it, so the answer is true. How far `neighbour` itself reaches
  // is not used.
  PixelRect moved = rule;
  (rule.width > rule.height ? moved.y : moved.x) = rule.width > rule.height ? neighbour.y : neighbour.x;
  return !AllPixelsInRectMatch<IsRulePixel>(bitmap, moved);
}

// ---- Lines

CJXQDFLR_IntRangeSet CollectLightPixelRanges(const KeyBitmap& bitmap, Axis axis, int line, bool drop_short) {
  CJXQDFLR_IntRangeSet runs = bitmap.Runs<IsRulePixel>(axis, line);
  // Short runs are often just the places where other lines cross.
  if (drop_short) runs.RemoveShorterThan(kShortestRuling);
  return runs;
}

bool RangesFreeOfLineRuns(const KeyBitmap& bitmap, const CJXQDFLR_IntRangeSet& stretches, Axis axis,
                          int line) {
  return std::ranges::all_of(stretches.Stored(), [&](CJXQDFLR_IntRange stretch) {
    // Runs below the shortest ruling are tolerated, so a stretch need not be wholly unruled.
    // Without stretches the answer is true.
    return FindBitmapRunsInRange(bitmap, axis, line, stretch).length < kShortestRuling;
  });
}

bool IsBitmapLineBlank(const KeyBitmap& bitmap, Axis axis, int line) {
  constexpr float kMostOfIt = 0.8f, kMostOfShort = 0.6f;
  constexpr int kShort = 20;  // pixels
  const int length = LineLength(bitmap, axis);
  if (length > kShort) {
    const int unmarked = CountOnLine<Lacks<IsMarkedPixel>>(bitmap, axis, line);
    // Strict: of 100 pixels at least 81 must be unmarked.
    return static_cast<float>(unmarked) > kMostOfIt * static_cast<float>(length);
  }
  const CJXQDFLR_IntRangeSet blank = bitmap.Runs<IsBlankPixel>(axis, line);
  // On a short line a few pixels weigh much, so the share is lower but the interruptions may be
  // only one pixel wide: of 20 pixels, 13 must be blank.
  return static_cast<float>(blank.TotalLength()) > kMostOfShort * static_cast<float>(length) &&
         blank.ExtremeIntGap(Extreme::kLargest) <= 1;
}

bool BitmapLineMostlyDark(const KeyBitmap& bitmap, Axis axis, int line) {
  constexpr float kMostOfIt = 0.8f;
  int unmarked = 0;
  bitmap.ForEach(bitmap.Line(axis, line),
                 [&](Argb pixel) { unmarked += !IsTextPixel(pixel) && !IsRulePixel(pixel); });
  return static_cast<float>(unmarked) > kMostOfIt * static_cast<float>(LineLength(bitmap, axis));
}

bool HasTextMarksAboveLine(const KeyBitmap& bitmap, const PixelRect& rule) {
  constexpr float kLeastSpan = 0.95f, kLeastCovered = 0.55f;
  // Two rows of pixels above the rule are needed, so it must lie at row 2 or lower.
  if (rule.height != 1 || rule.y <= 1 || rule.width <= 0) return false;
  const CJXQDFLR_IntRangeSet text = bitmap.Project<IsTextPixel>({rule.x, rule.y - 2, rule.width, 2}, Axis::X);
  // For a rule 100 wide, the text must span 95 columns from its first to its last. The coverage
  // then rules out a few scattered words that merely reach both ends.
  return !text.IsEmpty() &&
         text.IntExtent().Length() >= static_cast<int>(kLeastSpan * static_cast<float>(rule.width)) &&
         text.IntCoverageRatio() >= kLeastCovered;
}

std::optional<CJXQDFLR_IntRange> FindBlankBandBetweenFullLines(const KeyBitmap& bitmap, Axis axis,
                                                               std::span<const int> lines) {
  const float least_ink = 0.95f * static_cast<float>(LineLength(bitmap, axis));
  const auto is_full = [&](int line) {
    // Counts the pixels on the line, so small breaks do not matter as long as 95 percent is ruled.
    return static_cast<float>(CountOnLine<IsRulePixel>(bitmap, axis, line)) >= least_ink;
  };
  for (size_t i = 1; i < lines.size(); ++i) {
    const CJXQDFLR_IntRange band{lines[i - 1] + 1, lines[i]};
    if (band.Length() > 0 && is_full(lines[i - 1]) && is_full(lines[i]) &&
        IsBlankRectInBitmap(bitmap, PixelRect::FromRanges(axis, Along(bitmap.Bounds(), axis), band))) {
      return band;
    }
  }
  return std::nullopt;
}

// The gaps between the titles of a table part its columns too. Here text runs through one of them:
//
//   Name of the part                Price
//   bolt, galvanised, with washers   0.50
bool CheckHeaderColumnGaps(const KeyBitmap& bitmap, std::span<const int> rows, const PixelRect& box,
                           int limit) {
  constexpr int kLeastHeaderGap = 3, kLeastGap = 2;  // pixels
  std::vector<PixelRect> bands;
  for (size_t i = 1; i < rows.size(); ++i) {
    const bool is_box =
        box.y == rows[i - 1] && (box.y + box.height == rows[i] || box.y + box.height == rows[i] + 1);
    // The row that `box` itself takes up is left out; its end may be one pixel past the next
    // ruling.
    if (!is_box) bands.push_back({0, rows[i - 1], bitmap.width() - 1, rows[i] - rows[i - 1]});
  }
  // n rulings bound n - 1 rows. One less than that must be left, so exactly one row has matched
  // the box; otherwise there is nothing to compare.
  if (bands.empty() || rows.size() != bands.size() + 2) return true;

  const PixelRect& first = bands.front();
  // The header is all that lies above the first band, or that band itself when it starts at the
  // top.
  const PixelRect header{first.x, 0, first.width, first.y != 0 ? first.y : first.height};
  if (header.height > limit) return true;

  std::vector<std::vector<CJXQDFLR_IntRange>> gaps_of_bands;
  for (const PixelRect& band : bands) {
    // A band at the top is the header, and is not compared with itself.
    if (band.y != 0) gaps_of_bands.push_back(TextGaps(bitmap, band, kLeastGap));
  }
  return std::ranges::any_of(TextGaps(bitmap, header, kLeastHeaderGap), [&](CJXQDFLR_IntRange gap) {
    size_t wide = 0, narrow = 0;
    for (const std::vector<CJXQDFLR_IntRange>& gaps : gaps_of_bands) {
      int widest = 0;
      // Only the part that a gap shares with the header's gap counts, as a gap elsewhere does not
      // continue the column.
      for (const CJXQDFLR_IntRange other : gaps) widest = std::max(widest, gap.Intersection(other).Length());
      wide += widest >= kLeastGap;
      narrow += widest == kLeastGap - 1;
    }
    // One band whose shared gap is a single pixel is forgiven if at least two others are wide:
    // widths of 5, 4, 1 and 6 give wide 3 and narrow 1, and the gap goes on.
    const bool goes_on = wide == bands.size() || (narrow == 1 && wide > narrow);
    // A single header gap that text closes further down makes the result true.
    return !goes_on;
  });
}

bool CheckBoxAndRuleRecords(const KeyBitmap& bitmap, std::span<const PixelRect> records) {
  constexpr int kLeastRule = 4, kLeastBox = 5;  // pixels
  bool has_rows = false, has_columns = false, all_narrower = true, all_lower = true, last_is_framed = false;
  for (const PixelRect& record : records) {
    has_rows |= record.height == 1 && record.width >= kLeastRule;
    has_columns |= record.width == 1 && record.height >= kLeastRule;
    // Rules in both directions are refused as soon as the second one turns up.
    if (has_rows && has_columns) return false;
    // Rules end here too, being one pixel thick; what follows is for boxes alone.
    if (record.width < kLeastBox || record.height < kLeastBox) continue;
    all_narrower &= record.width < bitmap.width();
    all_lower &= record.height < bitmap.height();
    // Each box overwrites this, so the order of the records matters: only the outline of the last
    // box decides. Without any box it stays false.
    last_is_framed = IsRectOutlineSet(bitmap, record);
  }
  // With rules in rows, all boxes must be narrower than the picture; with rules in columns, all
  // must be lower.
  return last_is_framed && ((has_rows && all_narrower) || (has_columns && all_lower));
}

std::optional<PixelPoint> FindFirstUnmarkedLightPixel(const KeyBitmap& bitmap, const KeyBitmap& marks) {
  // Goes row by row from the top, so the result is the topmost such pixel, and the leftmost in its
  // row.
  for (int y = 0; y < bitmap.height(); ++y) {
    for (int x = 0; x < bitmap.width(); ++x) {
      // Both bitmaps are read at the same position, so they must share one origin. In `marks` only
      // the red byte is looked at, and any value but 0 counts as marked.
      if (IsRulePixel(bitmap.At(x, y)) && BitmapRedAt(marks, x, y) == 0) return PixelPoint{x, y};
    }
  }
  return std::nullopt;
}

}  // namespace layout

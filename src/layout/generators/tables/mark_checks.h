#pragma once

// Tests of the marks in a table region's picture, and functions that change marks. Lines along X are rows of
// pixels. Where a comment says that a box must lie in the picture, the test fails for one that does not.

#include <optional>
#include <span>

#include "layout/elements/scans/bitmap_lines.h"

namespace layout {

// ---- One pixel; see also IsRulePixel, IsGraphicPixel, IsTextPixel and IsGraphicOrRulePixel

constexpr bool IsStrongRulingMark(Argb pixel) {
  return (pixel & 0xFF) > 190;
}  // two rules, one over the other
constexpr bool HasRulingAndAreaMark(Argb pixel) { return IsRulePixel(pixel) && IsGraphicPixel(pixel); }
constexpr bool HasNoRulingOrAreaMark(Argb pixel) { return !IsGraphicOrRulePixel(pixel); }

// Paints a key colour over a channel, and takes it off again.
constexpr int ScreenBlendByte(int value, int by) {
  return value == 255 ? 255 : value + by - value * by / 255;
}
constexpr int UnscreenBlendByte(int value, int by) {
  return value == 255 ? 254 : value > by ? (value - by) * 255 / (255 - by) : 0;
}

// ---- Changes. All clip the box.

enum class MarkWhere : uint8_t { kEverywhere, kOnlyUnmarked };
void MarkRectRuling(const KeyBitmap& bitmap, const PixelRect& box, MarkWhere where = MarkWhere::kEverywhere);
// Removes one ruling mark; where two rulings lay, one stays.
void LightenRectRuling(const KeyBitmap& bitmap, const PixelRect& box);
// The same, but leaves pixels alone that are too faint for a ruling.
void WeakenRulingMarks(const KeyBitmap& bitmap, const PixelRect& box);
void TurnAreaIntoRuling(const KeyBitmap& bitmap, const PixelRect& box);  // an area becomes a ruling
void TurnRulingIntoArea(const KeyBitmap& bitmap, const PixelRect& box);  // a ruling becomes an area
void TurnRulingIntoText(const KeyBitmap& bitmap, const PixelRect& box);  // a ruling becomes text
// Replaces the mark of a rounded corner by the two edges that it joins; see RoundedCorner. Changes nothing
// for a box that sticks out of the picture.
void DrawCornerEdges(const KeyBitmap& bitmap, const PixelRect& box, int corner);
// Marks the same edges without removing what is there.
void MarkCornerEdges(const KeyBitmap& bitmap, const PixelRect& box, int corner);

// ---- All of a box, or around it

// The box must lie in the picture.
template <PixelTest kMark>
bool AllPixelsInRectMatch(const KeyBitmap& bitmap, const PixelRect& box) {
  return !box.IsEmpty() && bitmap.Bounds().Contains(box) && bitmap.AllMatch<kMark>(box);
}
// Returns whether one of the box's sides is one of the picture's.
bool TouchesEdge(const KeyBitmap& bitmap, const PixelRect& box);
// The box must lie in the picture, but may be empty.
bool IsBlankRectInBitmap(const KeyBitmap& bitmap, const PixelRect& box);
// Returns the key colours that occur in the box, which must lie in the picture.
Argb ProbeBrightChannelsInRect(const KeyBitmap& bitmap, const PixelRect& box);

// Returns whether the outline of the box is ruled; its corners don't count.
bool IsRectOutlineSet(const KeyBitmap& bitmap, const PixelRect& box);
inline bool IsRectOutlineSet(const KeyBitmap& bitmap) { return IsRectOutlineSet(bitmap, bitmap.Bounds()); }
// The same for a box of at least three pixels each way.
inline bool IsFilledRectInBitmap(const KeyBitmap& bitmap, const PixelRect& box) {
  return box.width >= 3 && box.height >= 3 && IsRectOutlineSet(bitmap, box);
}
// Returns whether the part of the picture beyond a band has a ruled outline, corners included. `side` tells
// which part: the one before the band for left and top, the one behind it for right and bottom.
bool IsSideRegionOutlineRuled(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Side side);
// Returns whether two opposite edges of the box are ruled and a stretch of the content between them is
// framed.
bool HasFramedBand(const KeyBitmap& bitmap, const PixelRect& box);

// Returns whether the lines around a cell are mostly ruled. `cell` is the box inside these lines. Lines on
// the picture's edge need not be ruled; with `lenient_at_edge` a cell that touches the edge always passes.
bool CheckCellEdgesRuled(const KeyBitmap& bitmap, const PixelRect& cell, bool lenient_at_edge);

// Returns whether there is neither text nor an area outside the box.
bool IsRegionClearOutsideRect(const KeyBitmap& bitmap, const PixelRect& box);
bool IsRectFreeOfAdjacentRulings(const KeyBitmap& bitmap, const PixelRect& box);
// Returns whether the lines on both sides of a rule have the same few dots, where other rules cross it.
bool HasMatchingRuleRowsAround(const KeyBitmap& bitmap, const PixelRect& rule);
// Returns whether `rule` goes on where its neighbour, a rule beside it, has ended.
bool RuleSpanExceedsNeighbourLine(const KeyBitmap& bitmap, const PixelRect& rule, const PixelRect& neighbour);

// Returns the first ruled pixel, row by row, that `marks` has not taken; see connected_region.h.
std::optional<PixelPoint> FindFirstUnmarkedLightPixel(const KeyBitmap& bitmap, const KeyBitmap& marks);

// ---- Lines

// Returns the ruled stretches of a line, with `drop_short` without those of less than three pixels.
CJXQDFLR_IntRangeSet CollectLightPixelRanges(const KeyBitmap& bitmap, Axis axis, int line,
                                             bool drop_short = false);
// Returns whether no rule runs through any of these stretches of the line.
bool RangesFreeOfLineRuns(const KeyBitmap& bitmap, const CJXQDFLR_IntRangeSet& stretches, Axis axis,
                          int line);
// Returns whether most of a line is blank. In a short line, the blank pixels must be one stretch.
bool IsBitmapLineBlank(const KeyBitmap& bitmap, Axis axis, int line);
// Returns whether more than four fifths of a line have neither text nor a ruling. Areas don't matter.
bool BitmapLineMostlyDark(const KeyBitmap& bitmap, Axis axis, int line);
// Returns whether text stands along most of a horizontal rule, one or two pixels above it.
bool HasTextMarksAboveLine(const KeyBitmap& bitmap, const PixelRect& rule);

// Returns the first blank band between two neighbouring lines that are both ruled nearly from end to end.
std::optional<CJXQDFLR_IntRange> FindBlankBandBetweenFullLines(const KeyBitmap& bitmap, Axis axis,
                                                               std::span<const int> lines);
// Returns whether some blank between the words of a table's head doesn't go on through its rows. The head
// lies around `box`. True also when there is no head, or when it is higher than `limit`.
bool CheckHeaderColumnGaps(const KeyBitmap& bitmap, std::span<const int> rows, const PixelRect& box,
                           int limit);
// Returns whether there are a frame narrower than the picture and horizontal rules, or a frame lower than the
// picture and vertical rules.
bool CheckBoxAndRuleRecords(const KeyBitmap& bitmap, std::span<const PixelRect> records);

}  // namespace layout

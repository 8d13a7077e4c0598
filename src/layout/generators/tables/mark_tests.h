#pragma once

// Small questions about the marks in a table region's picture, and how marks change. Lines along X are its
// rows. Where it says so, a box must lie in the picture and not be empty: else the answer is no.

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

// A key colour is painted over what is there, and taken off again.
constexpr int ScreenBlendByte(int value, int by) {
  return value == 255 ? 255 : value + by - value * by / 255;
}
constexpr int UnscreenBlendByte(int value, int by) {
  return value == 255 ? 254 : value > by ? (value - by) * 255 / (255 - by) : 0;
}

// ---- Changes. All clip the box.

enum class MarkWhere : uint8_t { kEverywhere, kOnlyUnmarked };
void MarkRectRuling(const KeyBitmap& bitmap, const PixelRect& box, MarkWhere where = MarkWhere::kEverywhere);
// Takes one ruling off; where two were, one stays.
void LightenRectRuling(const KeyBitmap& bitmap, const PixelRect& box);
// The same, and what is too faint for a ruling stays as it is.
void WeakenRulingMarks(const KeyBitmap& bitmap, const PixelRect& box);
void EncodeRectMarksByteA(const KeyBitmap& bitmap, const PixelRect& box);  // an area becomes a ruling
void EncodeRectMarksByteB(const KeyBitmap& bitmap, const PixelRect& box);  // a ruling becomes an area
void EncodeRectMarksByteC(const KeyBitmap& bitmap, const PixelRect& box);  // a ruling becomes text
// Leaves of a rounded corner the two edges that it joins; see MarkerCorner. A box that sticks out changes
// nothing.
void DrawCornerEdges(const KeyBitmap& bitmap, const PixelRect& box, int corner);
// The same edges, on top of what is there.
void MarkCornerEdges(const KeyBitmap& bitmap, const PixelRect& box, int corner);

// ---- All of a box, or around it

// The box must lie in the picture.
template <PixelTest kMark>
bool AllPixelsInRectMatch(const KeyBitmap& bitmap, const PixelRect& box) {
  return !box.IsEmpty() && bitmap.Bounds().Contains(box) && bitmap.AllMatch<kMark>(box);
}
// The box must lie in the picture, but may be empty.
bool IsBlankRectInBitmap(const KeyBitmap& bitmap, const PixelRect& box);
// The key colours that occur in the box, which must lie in the picture.
Argb ProbeBrightChannelsInRect(const KeyBitmap& bitmap, const PixelRect& box);

// The outline is ruled, whatever the corners are.
bool IsRectOutlineSet(const KeyBitmap& bitmap, const PixelRect& box);
inline bool IsRectOutlineSet(const KeyBitmap& bitmap) { return IsRectOutlineSet(bitmap, bitmap.Bounds()); }
// The same for a box that has an inside.
inline bool IsFilledRectInBitmap(const KeyBitmap& bitmap, const PixelRect& box) {
  return box.width >= 3 && box.height >= 3 && IsRectOutlineSet(bitmap, box);
}
// Of what lies beyond a band: before it on the left or top side, behind it on the others. Here the corners
// count.
bool IsSideRegionOutlineRuled(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Side side);
// Two opposite edges are ruled, and a stretch of the content between them is framed.
bool HasFramedBand(const KeyBitmap& bitmap, const PixelRect& box);

// The lines around a cell, which `cell` reaches up to on all sides, are ruled for the most part. Those on the
// picture's edge need not be; with `lenient_at_edge` a cell that touches it always passes.
bool CheckCellEdgesRuled(const KeyBitmap& bitmap, const PixelRect& cell, bool lenient_at_edge);

// Neither text nor areas.
bool IsRegionClearOutsideRect(const KeyBitmap& bitmap, const PixelRect& box);
bool IsRectFreeOfAdjacentRulings(const KeyBitmap& bitmap, const PixelRect& box);
// The lines on both sides of a rule have the same few dots, where other rules cross it.
bool HasMatchingRuleRowsAround(const KeyBitmap& bitmap, const PixelRect& rule);
// Two rules side by side, of which the first goes on where the second has ended.
bool RuleSpanExceedsNeighbourLine(const KeyBitmap& bitmap, const PixelRect& rule, const PixelRect& neighbour);

// ---- Lines

// Stretches of less than three pixels may be left out.
CJXQDFLR_IntRangeSet CollectLightPixelIntervals(const KeyBitmap& bitmap, Axis axis, int line,
                                                bool drop_short = false);
// No rule runs through any of these stretches of the line.
bool IntervalsFreeOfLineRuns(const KeyBitmap& bitmap, const CJXQDFLR_IntRangeSet& stretches, Axis axis,
                             int line);
// Most of it is. A short line may not have gaps between its blank stretches.
bool IsBitmapLineBlank(const KeyBitmap& bitmap, Axis axis, int line);
// More than four fifths have neither text nor a ruling; areas do not matter.
bool BitmapLineMostlyDark(const KeyBitmap& bitmap, Axis axis, int line);
// Text stands along most of a horizontal rule, one or two pixels above it.
bool HasTextMarksAboveLine(const KeyBitmap& bitmap, const PixelRect& rule);

// The first blank band between two neighbouring lines that are both ruled nearly from end to end.
std::optional<CJXQDFLR_IntRange> FindBlankBandBetweenFullLines(const KeyBitmap& bitmap, Axis axis,
                                                               std::span<const int> lines);
// Whether a blank in the head of a table, which lies around `box`, does not go on through its rows. Also when
// there is no such head, or it is higher than `limit`.
bool CheckHeaderColumnGaps(const KeyBitmap& bitmap, std::span<const int> rows, const PixelRect& box,
                           int limit);
// A frame narrower than the picture with horizontal rules, or lower than it with vertical ones.
bool CheckBoxAndRuleRecords(const KeyBitmap& bitmap, std::span<const PixelRect> records);

}  // namespace layout

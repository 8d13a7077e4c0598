// Decides which line a picture, a path or a joined graphic belongs to.

#include "layout/generators/text/marks/mark_types.h"

namespace layout {
namespace {

constexpr float kManyLines = 6;  // what is that much taller than a line is none of its signs

// The rows of a neighbour, but for those that an image may reach into. Null when it has no say.
CJXQDFLR_FloatRange RowsThatRefuse(const CJXQDFLR_TextLine* neighbour, const CJXQDFLR_Rect& box,
                                   bool is_above, Edition edition) {
  constexpr Editions kInitialsHaveNoSay = kFullOnly;
  constexpr float kMayReachInto = 0.15f;
  // The box is tested before `neighbour` is dereferenced, so a missing neighbour must come with an
  // empty box.
  if (box.IsEmpty() || (kInitialsHaveNoSay[edition] && neighbour->is_large_initial)) return {};
  const float free = kMayReachInto * box.Height();
  // Frees the side that faces this line. A neighbour above with rows 100 to 120 refuses only from
  // 103 upwards, so an image may reach 3 into it.
  return box.Vertical().Deflate(is_above ? free : 0, is_above ? 0 : free);
}

// In a line of text that leaves room for it.
bool FitsAGapOf(const Place& at, float ratio) {
  const CJXQDFLR_RangeList& text = at.text.GetReadingRanges();
  for (int i = 0; i < text.GapCount(); ++i) {
    if (FloatRangesOverlapByRatio(text.GapAt(i), at.mark.Horizontal(), ratio)) return true;
  }
  return false;
}

bool IsAroundPartOfLine(const Place& at) {
  constexpr float kLoneLine = 0.2f, kLine = 0.1f, kAlong = 0.2f, kMost = 0.9f;
  // A line without neighbours has more room: at a height of 10 the margin across is 2, with a
  // neighbour on either side it is 1.
  const float across = (at.text_above || at.text_below ? kLine : kLoneLine) * at.line.Height();
  const CJXQDFLR_Rect around = at.line.Inflated(kAlong * at.line.Width(), across);
  return around.Horizontal().Intersects(at.mark.Horizontal()) &&
         FloatRangesOverlapByRatio(around.Vertical(), at.mark.Vertical(), kMost);
}

}  // namespace

bool IsImageOfLine(const Place& at) {
  constexpr Editions kMindsHeight = kFullOnly;
  constexpr float kWithin = 0.9f, kInGap = 0.8f;
  const CJXQDFLR_FloatRange rows = at.mark.Vertical();
  if (!SameRow(at.line, at.mark, 1.0f) ||
      rows.Intersects(RowsThatRefuse(at.text_above, at.above, /*is_above=*/true, at.edition)) ||
      rows.Intersects(RowsThatRefuse(at.text_below, at.below, /*is_above=*/false, at.edition))) {
    return false;
  }
  // A mark that lies almost wholly in the line needs no gap in the text. The tests on height and
  // gaps below are for those that stick out.
  if (at.line.OverlapIsMarginal(at.mark) || at.line.NearlyContains(at.mark, kWithin)) return true;
  if (kMindsHeight[at.edition] && !(at.mark.Height() < kManyLines * at.line.Height())) return false;
  return FitsAGapOf(at, kInGap);
}

// Unlike IsImageOfLine, this asks for no gap in the text, but a neighbour in the same row refuses
// the mark outright unless it is a large initial. A mark exactly six times as tall as the line
// still passes.
bool IsSingleImageOfLine(const Place& at) {
  const auto is_in_row_of = [&](const CJXQDFLR_TextLine* line) {
    return line && !line->is_large_initial && SameRow(line->text_box(), at.mark, 1.0f);
  };
  return SameRow(at.line, at.mark, 1.0f) && !(at.mark.Height() > kManyLines * at.line.Height()) &&
         !is_in_row_of(at.text_above) && !is_in_row_of(at.text_below);
}

bool IsPathOfLine(const Place& at) {
  constexpr float kAroundLine = 0.7f, kSameRows = 0.9f, kFewLines = 3;
  // Comes before the neighbours are looked at, so a path mostly inside the line is accepted even
  // if it also meets the next one.
  if (at.line.NearlyContains(at.mark, kAroundLine)) return true;
  if (!SameRow(at.line, at.mark, kSameRows)) return IsAroundPartOfLine(at);
  if (SameRow(at.above, at.mark, 1.0f) || SameRow(at.below, at.mark, 1.0f)) return false;
  // Measures the rows that line and path cover together. For a line at 100 to 110, a path at 95 to
  // 120 covers 25 and passes, one at 95 to 130 covers 35 and fails against 30.
  const CJXQDFLR_RangeList rows{at.line.Vertical(), at.mark.Vertical()};
  return rows.TotalLength() < kFewLines * at.line.Height();
}

// Asked before IsPathOfLine for single paths, and stricter: the path must touch the line's box and
// stay clear of both neighbours.
bool IsPathInLine(const Place& at) {
  constexpr Editions kMindsTallOnes = kFullOnly;
  // A tall path may pass beside a shorter neighbour without touching its box. Where tall ones are
  // minded, covering all of the neighbour's rows counts as being in it.
  const auto is_also_in = [&](const CJXQDFLR_Rect& neighbour) {
    return neighbour.Intersects(at.mark) ||
           (kMindsTallOnes[at.edition] && at.mark.Vertical().Contains(neighbour.Vertical()));
  };
  return at.line.Intersects(at.mark) && HaveMiddlesInRow(at.line, at.mark) && !is_also_in(at.above) &&
         !is_also_in(at.below);
}

// Merely meeting the rows of a neighbour is enough to refuse a symbol, wherever it stands along
// the line.
bool IsUnified(const Place& at) {
  return SameRow(at.line, at.mark, 1.0f) && !(at.mark.Height() > kManyLines * at.line.Height()) &&
         !RowsMeet(at.above, at.mark) && !RowsMeet(at.below, at.mark);
}

}  // namespace layout

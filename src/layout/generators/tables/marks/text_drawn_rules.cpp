// Rules that were typed as rows of dashes: a stage of mark_pass.h.

#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {
namespace {

// Rules that come from text and lie wholly in line `from` go to line `to` and keep their extent
// along the axis. Rules of other elements stay, as do those that reach beyond the line.
void MoveTextLineMarks(TableRegion& region, Axis axis, int from, int to) {
  const PixelRect line = region.picture().Line(axis, from);
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsText()) continue;
    for (ElementMark& mark : entry.marks) {
      const PixelRect& box = mark.place.box;
      // A mark of one pixel fits a row and a column alike, so it tells no direction and stays.
      const bool is_dot = box.width == 1 && box.height == 1;
      if (!mark.IsRule() || is_dot || !line.Contains(box)) continue;
      region.MoveRule(mark, PixelRect::FromRanges(axis, Along(box, axis), CJXQDFLR_IntRange::At(to)));
    }
  }
}

// `first` and `second` are the runs of a line and of the next one. If they make one whole line together, all
// goes to the outer one of them, or else to the fuller.
bool TryMergeAdjacentLines(TableRegion& region, Axis axis, int line, const CJXQDFLR_IntRangeSet& first,
                           const CJXQDFLR_IntRangeSet& second) {
  constexpr float kMostTogether = 1.5f;
  const int length = LineLength(region.picture(), axis);
  const int total = first.TotalIntLength() + second.TotalIntLength();
  // Dashes that complete each other add up to about one line. With a length of 100, runs of 60 and
  // 50 pass, while 90 and 70 make 160, more than 150, and count as two lines.
  if (total < length || static_cast<float>(total) > kMostTogether * static_cast<float>(length)) return false;
  CJXQDFLR_IntRangeSet both = first;
  both.AddAll(second);
  // The sum can reach the length through overlap alone, so the union must also be a single run
  // from end to end.
  if (both.Count() != 1 || both.Front().Length() != length) return false;

  const bool second_is_last = line + 1 == LastLine(region.picture(), axis);
  const bool second_is_fuller =
      first.ExtremeIntLength(Extreme::kLargest) < second.ExtremeIntLength(Extreme::kLargest);
  const bool to_second = line != 0 && (second_is_last || second_is_fuller);
  MoveTextLineMarks(region, axis, to_second ? line : line + 1, to_second ? line + 1 : line);
  return true;
}

void MergeSplitEdgeLine(TableRegion& region, Axis axis, int line) {
  constexpr int kWidestGap = 2, kFewestRuns = 3;
  const KeyBitmap picture = region.picture();
  const CJXQDFLR_IntRangeSet runs = CollectLightPixelRanges(picture, axis, line);
  if (runs.ExtremeIntGap(Extreme::kLargest) > kWidestGap || runs.Count() < kFewestRuns) return;
  if (line < LastLine(picture, axis) &&
      TryMergeAdjacentLines(region, axis, line, runs, CollectLightPixelRanges(picture, axis, line + 1))) {
    return;
  }
  if (line > 0) {
    // Tried only if the next line did not fit. The pair goes in ascending order, since `line`
    // names the first of the two.
    TryMergeAdjacentLines(region, axis, line - 1, CollectLightPixelRanges(picture, axis, line - 1), runs);
  }
}

}  // namespace

void ResolveTextDrawnRules(TableRegion& region) {
  constexpr int kManyLines = 30, kDash = 3;
  std::vector<ElementMark*> of_text;  // the first mark of each
  int lines = 0;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (!region.marks.ElementHasLineRecord(*element)) continue;
    if (element->IsText()) {
      of_text.push_back(&region.marks.Of(*element).front());
    } else {
      ++lines;
    }
  }
  if (of_text.empty()) return;
  // With 1 to 29 other elements that have lines, neither branch applies and the marks of text stay
  // as they are.
  if (lines >= kManyLines) {
    for (ElementMark* mark : of_text) {
      if (std::max(mark->place.box.width, mark->place.box.height) <= kDash) region.DemoteToText(*mark);
    }
  } else if (lines == 0) {
    for (const Axis axis : {Axis::Y, Axis::X}) {
      MergeSplitEdgeLine(region, axis, 0);
      MergeSplitEdgeLine(region, axis, LastLine(region.picture(), axis));
    }
  }
}

}  // namespace layout

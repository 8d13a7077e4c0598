// Where the drawn lines lie on the page: the last part of strokes.h.

#include "layout/elements/element_access.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/fill/content/strokes.h"

namespace layout {
namespace {

// The position must match exactly and the whole run must lie within what is recorded there. A run
// that sticks out by a pixel is not found.
bool HasRun(const LineRuns& lines, int position, CJXQDFLR_IntRange run) {
  const auto line = lines.find(position);
  return line != lines.end() && line->second.ContainsRange(run);
}

// Where a stroke begins and ends on the page, by the direction in which pixels are counted.
CJXQDFLR_FloatRange EndsOf(const CJXQDFLR_Rect& rect, Axis axis) {
  // For columns the top of the page comes first, because pixel rows are counted downwards. That
  // way `lo` belongs to the first pixel of a run on both axes.
  return axis == Axis::X ? rect.Horizontal() : CJXQDFLR_FloatRange{rect.top, rect.bottom};
}

}  // namespace

// Gives page coordinates to lines that are already in the pixel sets, and adds no lines. The
// strokes must be complete by now, or an underline would lend its place to a line of the table.
void RecordRulingCoordinates(Fill& fill, const StrokeRuns& strokes, const DrawnObjects& drawn) {
  CJXQDFLR_BorderInfoData& lines = fill.lines;
  const PixelRect table = lines.TableBox();
  for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
    const CJXQDFLR_ContentElement& element = *entry.element;
    const CJXQDFLR_Rect rect = BoxOf(element);
    const bool is_line = element.IsPath()
                             ? !drawn.white_fills.contains(&element) && !drawn.IsContent(element)
                             : element.IsImage() && std::ranges::any_of(entry.marks, &ElementMark::IsRule);
    if (!is_line || !IsRuleOrDot(rect)) continue;
    const PixelRect& box = entry.marks.front().place.box;
    // An image has to be twice as thin as a path to tell where a line lies.
    const float thickest = element.IsPath() ? lines.region_pixel() : lines.region_pixel() / 2;
    for (const Axis axis : base::kAxes) {
      const CJXQDFLR_IntRange along = Along(box, axis);
      const int position = Along(box, Other(axis)).begin;
      // A box of one pixel in both directions can pass on both axes. One that is wider than a
      // pixel across the axis cannot, as it has no single position.
      if (Along(box, Other(axis)).Length() != 1 || !(Across(rect, axis).Length() <= thickest) ||
          HasRun(strokes[axis], position, along)) {
        continue;
      }
      const LineRuns& known = lines.GetLinePixelSet(axis);
      const auto line = known.find(position);
      if (line == known.end()) continue;
      lines.SetLineCoordinate(axis, position, Across(rect, axis).Center());
      // Columns begin and end where rows do.
      const CJXQDFLR_IntRange inside = Along(table, axis);
      const CJXQDFLR_FloatRange ends = EndsOf(rect, axis);
      for (const CJXQDFLR_IntRange& run : line->second) {
        // Only an end shared with the run says where a crossing line lies. With a run {10, 50} and
        // a stroke {10, 30}, position 10 gets the stroke's beginning and 50 gets nothing. A run
        // that ends at the table's own end sets no coordinate there either.
        if (run.begin == along.begin && run.begin >= inside.begin && run.begin < inside.end)
          lines.SetLineCoordinate(Other(axis), run.begin, ends.lo);
        if (run.end == along.end && run.end >= inside.begin && run.end < inside.end)
          lines.SetLineCoordinate(Other(axis), run.end, ends.hi);
      }
    }
  }
}

// True means that the path now has a line coordinate, and SortStroke then takes it as content.
// Nothing is written until every test has passed, so a refusal leaves the lines as they were.
bool RecordThinPathRuling(Fill& fill, Axis axis, const CJXQDFLR_Rect& rect, const PixelRect& box) {
  CJXQDFLR_BorderInfoData& lines = fill.lines;
  const float half_pixel = lines.region_pixel() / 2;
  // Neither at the edge of the picture, nor on a line, nor beginning beside one.
  for (const Axis line_axis : base::kAxes) {
    const CJXQDFLR_IntRange across = Along(box, Other(line_axis));
    // With 100 lines on the axis, a box that ends at 99 or 100 is too close to the edge; 98 is the
    // last end that will do.
    if (across.begin == 0 || lines.LineCount(line_axis) - across.end <= 1 ||
        lines.IsSeparator(line_axis, across.begin)) {
      return false;
    }
    // Concerns the lines that the stroke would cross. A flat stroke over columns {20, 60} is
    // refused for a separator at 19, 20 or 21, while its other end is not asked about.
    if (Along(box, line_axis).Length() == 1 &&
        (lines.IsSeparator(line_axis, across.begin - 1) || lines.IsSeparator(line_axis, across.begin + 1))) {
      return false;
    }
  }
  const int position = Along(box, Other(axis)).begin;
  const float place = Across(rect, axis).Center();
  const std::map<int, float>& known = lines.GetLineCoordinateMap(axis);
  // A separator one pixel away may be the same line, rounded differently. It is, if their places
  // on the page differ by no more than half a pixel.
  for (const int neighbour : {position - 1, position + 1}) {
    const auto line = known.find(neighbour);
    if (lines.IsSeparator(axis, neighbour) && line != known.end() &&
        FloatNearlyEqual(line->second, place, half_pixel)) {
      return false;
    }
  }
  if (rect.IsDotLike() && rect.LongSide() < half_pixel) return false;
  lines.SetLineCoordinate(axis, position, place);
  return true;
}

}  // namespace layout

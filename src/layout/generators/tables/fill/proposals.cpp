/*
 * Turns proposed lines into lines of the table and keeps track of which parts are done.
 * CommitSeparators empties the proposals of both axes, tests each one, and sorts the lines at the
 * end. Finish and IsStripUnfinished share the marks in the fill and must give the two ranges in
 * the same order, the one along the other axis first.
 */
#include "layout/generators/tables/fill/proposals.h"

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/text/word_joining.h"

namespace layout {

bool SpanMap::Covers(CJXQDFLR_IntRange stretch, CJXQDFLR_IntRange across) const {
  // One entry has to hold both ranges; entries that cover them only together do not count.
  return std::ranges::any_of(spans_, [&](const auto& entry) {
    return entry.first.Contains(stretch) && entry.second.ContainsRange(across);
  });
}

namespace {

// The line would run through words that follow each other in some row.
bool CutsText(const Fill& fill, const ProposedLine& line) {
  const PixelRect& box = fill.fill_box;
  const Area rows = fill.At({box.x, line.span.begin, box.width, line.span.Length()});
  return std::ranges::any_of(rows.Rows(), [&](const Area& row) {
    return std::ranges::any_of(row.Text(), [&](const TableGridBand& text) {
      const float half = text.char_width / 2;
      // With characters 6 wide, a line at 100 cuts the text if one joined stretch holds all from
      // 97 to 103.
      const CJXQDFLR_FloatRange beside = CJXQDFLR_FloatRange::At(line.page_position).Inflated(half, half);
      return WrittenTogether(text).FindContainingRange(beside) >= 0;
    });
  });
}

}  // namespace

void CommitSeparators(Fill& fill) {
  for (const Axis axis : base::kAxes) {
    std::vector<ProposedLine> proposals;
    proposals.swap(fill.proposals[axis]);
    for (const ProposedLine& line : proposals) {
      const std::optional<int> position = PixelLineAt(fill.lines, axis, line.page_position);
      // The position is tested first, as the consistency check reads its value.
      if (!position ||
          !IsLineCoordinateConsistent(fill.lines, axis, line.span, *position, line.page_position) ||
          (axis == kColumnLines && !fill.IsBorderless() && CutsText(fill, line))) {
        continue;
      }
      AddLine(fill, axis, *position, line.page_position, line.span, line.rule);
      fill.text_lines[axis][line.span].insert(line.page_position);
    }
  }
  fill.lines.SortLines();
}

bool Finish(Fill& fill, Axis axis, const PixelRect& box) {
  fill.finished[axis].Mark(Along(box, Other(axis)), Along(box, axis));
  return true;
}

bool IsStripUnfinished(const Fill& fill, Axis axis, const PixelRect& box) {
  return !fill.finished[axis].Covers(Along(box, Other(axis)), Along(box, axis));
}

bool IsStripStartUnmarked(const Fill& fill, const PixelRect& box) {
  return std::ranges::none_of(fill.row_bands, [&](const auto& band) {
    // The start must match to the pixel.
    return band.first.Contains(box.Rows()) && band.second.begin == box.x;
  });
}

}  // namespace layout

// Whether an area holds nothing: MeasureIsEmpty of area.h.

#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"

namespace layout {

bool MeasureIsEmpty(const Area& area) {
  const std::optional<CJXQDFLR_Rect> page = area.PageBox();
  // An area with no place on the page counts as empty.
  if (!page) return true;
  const CJXQDFLR_BorderInfoData& lines = area.lines();
  const auto shrink = [pixel = lines.region_pixel()](const CJXQDFLR_FloatRange& range) {
    // An area narrower than two pixels would turn inside out: from 10 to 10.5 with a pixel of 1,
    // the ends become 11 and 9.5, and minmax puts them back in order.
    const auto [lo, hi] = std::minmax({range.lo + pixel, range.hi - pixel});
    return CJXQDFLR_FloatRange{lo, hi};
  };
  const CJXQDFLR_Rect inner =
      CJXQDFLR_Rect::FromRanges(Axis::X, shrink(page->Horizontal()), shrink(page->Vertical()));
  return std::ranges::none_of(area.content().In(area.Span(Axis::Y)), [&](const RowContent::Entry& entry) {
    if (const CJXQDFLR_TextElement* const text = AsTextElement(entry.element)) {
      // Characters decide for text, so one whose box reaches into the area without any characters
      // there leaves it empty.
      CJXQDFLR_RangeList columns;
      lines.probe().CollectExtents(*text, page, Axis::X, columns);
      return !columns.IsEmpty();
    }
    // What only touches the edge may belong to a line, unless it says something.
    const CJXQDFLR_Rect box = ContentBoxOf(lines, *entry.element);
    return inner.Contains(box) || (HasPathOrImageParts(*entry.element) && page->Contains(box));
  });
}

}  // namespace layout

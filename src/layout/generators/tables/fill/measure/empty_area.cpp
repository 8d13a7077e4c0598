#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/fill/area.h"

namespace layout {

bool MeasureIsEmpty(const Area& area) {
  const std::optional<CJXQDFLR_Rect> page = area.PageBox();
  if (!page) return true;
  const float pixel = area.lines().region_pixel();
  const CJXQDFLR_Rect inner = page->Inflated(-pixel, -pixel);
  return std::ranges::none_of(area.content().In(area.Span(Axis::Y)), [&](const RowContent::Entry& entry) {
    const CJXQDFLR_Rect box = BoxOf(*entry.element);
    const CJXQDFLR_TextElement* const text = AsTextElement(entry.element);
    if (!text) return inner.Contains(box);
    if (!page->Meets(box)) return false;
    return std::ranges::any_of(MeasuredChars(*text), [&](const MeasuredChar& character) {
      return page->ContainsPoint(character.Box().Center());
    });
  });
}

}  // namespace layout

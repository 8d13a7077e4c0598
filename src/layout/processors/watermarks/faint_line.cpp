/*
 * Finds a single line of faint text at one end of the painting order, and can extend such a line
 * by small images beside it. Text is faint if its colours are translucent or grey. The start of
 * the page is searched first, and the end only if the start has no faint text within reach. What
 * is found must also lie close to that end, form one line and cover little of the page.
 */
#include "layout/processors/watermarks/faint_line.h"

#include <ranges>
#include <unordered_set>

namespace layout {
namespace {

constexpr bool IsGrey(Argb color) {
  const Argb blue = color & 0xFF;
  // Black is excluded by the test for more than zero, while white passes. Alpha plays no part:
  // 0xFF808080 is grey, 0xFF000000 is not.
  return blue > 0 && (color >> 16 & 0xFF) == blue && (color >> 8 & 0xFF) == blue;
}

// Takes the first faint texts that follow each other, for as long as `is_near` holds.
template <class Elements, class Test>
ElementList TakeFaintTexts(const Elements& elements, Test is_near) {
  // Other elements are skipped until the first faint text, after which the first one that is not
  // faint ends the line. The order is that of the range passed in, so a reversed one is searched
  // from the end.
  ElementList line;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (!is_near(element->GetPageObjectIndex())) break;
    if (IsFaintText(*element)) {
      line.push_back(element);
    } else if (!line.empty()) {
      break;
    }
  }
  return line;
}

}  // namespace

bool IsFaint(const PaintColors& colors) {
  const auto [fill, stroke] = colors;
  if (!fill && !stroke) return false;
  // A missing colour takes the value of the other, so one is enough to decide. If both are set,
  // both must be translucent or both grey.
  const Argb first = fill.value_or(stroke.value_or(0)), second = stroke.value_or(first);
  return (pdf::AlphaOf(first) < 255 && pdf::AlphaOf(second) < 255) || (IsGrey(first) && IsGrey(second));
}

bool IsFaintText(const CJXQDFLR_ContentElement& element) { return IsFaint(TextColorsOf(element)); }

std::optional<ElementList> FindFaintLine(const CJXQDFLR_Rect& page, ElementSpan painted,
                                         const PaintingReach& reach) {
  constexpr float kMostOfPage = 0.2f;
  if (painted.empty()) return std::nullopt;
  ElementList line = TakeFaintTexts(painted, [&](int index) { return index <= reach.from_start; });
  if (!line.empty()) {
    // Faint text that starts too late ends the search, without a look at the other end.
    if (line.front()->GetPageObjectIndex() > reach.to_edge) return std::nullopt;
  } else {
    const int last = painted.back()->GetPageObjectIndex();
    line = TakeFaintTexts(std::views::reverse(painted),
                          [&](int index) { return index >= last - reach.from_end; });
    // Back in painting order, so that back() is the element painted last. With a last index of
    // 500, a from_end of 75 and a to_edge of 9, the search goes down to 425 and the line must
    // reach 491.
    std::ranges::reverse(line);
    if (line.empty() || line.back()->GetPageObjectIndex() < last - reach.to_edge) return std::nullopt;
  }
  const bool is_one_line = line.size() <= static_cast<size_t>(reach.from_start) &&
                           MergeNearbyElements(line).size() == 1 &&
                           !(BoxOf(line).Area() > kMostOfPage * page.Area());
  return is_one_line ? std::optional(line) : std::nullopt;
}

bool AddImagesBesideLine(ElementSpan all, ElementList& line) {
  constexpr float kLineHeight = 20;  // points
  // Taken before anything is added, so that added images do not widen the strip that is searched.
  const CJXQDFLR_FloatRange extent = BoxOf(line).Vertical();
  const std::unordered_set<const CJXQDFLR_ContentElement*> members(line.begin(), line.end());
  for (CJXQDFLR_ContentElement* element : all) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (members.contains(element) || !(box.Height() < kLineHeight) || !extent.Intersects(box.Vertical()))
      continue;
    // Any other low element at this height means failure. Images added up to then remain in the
    // caller's list.
    if (!element->IsImage()) return false;
    line.push_back(element);
  }
  return true;
}

}  // namespace layout

/*
 * Provides measurements for the artifact rules: sizes, positions on the page, visible ink, and the
 * colours of what has been set apart. The records built from the root's children serve to tell
 * whether an element was painted over one of them, and they describe the tree as it was when they
 * were built.
 */
#include "layout/processors/artifacts/rule_helpers.h"

#include <cmath>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

float TypicalElementSize(ElementSpan elements) {
  const float size = MeanFontSize(elements).value_or(kDefaultFontSize);
  // A mean that is not a number would make every ordered comparison with it false.
  return std::isnan(size) ? kDefaultFontSize : size;
}

ElementsByPage SplitElementsByPage(ElementSpan elements, const CJXQDFLR_Rect& page) {
  constexpr float kMargin = 0.1f;
  // On a page from 0 to 612, a point at 0.05 is off the page and one at 0.5 is on it. Larger boxes
  // are tested against the full page only.
  const CJXQDFLR_Rect inner = page.Inflated(-kMargin, -kMargin);
  const auto is_on_page = [&](const CJXQDFLR_Rect& box) {
    if (box.IsInvalid() || !TouchesPage(page, box)) return false;
    // A point on the very edge cannot be seen.
    const bool is_point = box.Width() < kEpsilon && box.Height() < kEpsilon;
    return !is_point || inner.IsInvalid() || TouchesPage(inner, box);
  };
  ElementsByPage split;
  for (CJXQDFLR_ContentElement* element : elements) {
    (is_on_page(BoxOf(*element)) ? split.on_page : split.off_page).push_back(element);
  }
  return split;
}

// Tests segments and shapes one by one, because the box of the whole path can meet `rect` where
// none of its parts does.
bool ElementHasPartInRect(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& rect) {
  const auto shows = [&](CJXQDFLR_IntRange parts, auto box_of) {
    for (int index = parts.begin; parts.IsValid() && index < parts.end; ++index) {
      const CJXQDFLR_Rect box = box_of(index);
      if (!box.IsEmpty() && TouchesPage(rect, box)) return true;
    }
    return false;
  };
  return shows(path.GetSegmentRange(), [&](int index) { return path.GetSegmentRect(index); }) ||
         shows(path.GetShapeRange(), [&](int index) { return path.GetShapeRect(index); });
}

bool ElementLeavesVisibleInk(const CJXQDFLR_ContentElement& element) {
  // An element that fails the rendering test still counts as visible if `HasCostEnough` holds for
  // it.
  return ElementRendersVisiblePixels(element) || HasCostEnough(element);
}

void LimitCells(CJXQDFLR_PixelGrid& grid, int side) {
  if (!grid.IsUsable()) return;
  const double columns = std::max(std::trunc(double{grid.rect.Width()} / grid.cell), 1.0);
  const double rows = std::max(std::trunc(double{grid.rect.Height()} / grid.cell), 1.0);
  if (columns * rows > double{1} * side * side) {
    // With 400 by 100 cells and a side of 100, the root is that of 4 times 1, so the cell doubles.
    // That leaves 200 by 50 cells, just the limit of 10,000.
    grid.cell = static_cast<float>(grid.cell * std::sqrt(columns / side * (rows / side)));
  }
}

std::vector<ChildRecord> BuildChildRecords(const CJXQDFLR_StructureElement& root) {
  std::vector<ChildRecord> records;
  for (const CJXQDFLR_StructureElement* child : Children(root)) {
    if (child->Is(StructureType::kGroup)) continue;
    const ElementList content = GetContentElementsDeep(*child);
    Argb color = child->GetAttr(attr::kColor);
    if (color == 0) color = GetElementsColor(content, /*test_edges=*/false).value_or(0);
    // A child without a single known colour has 0 here and so counts as not white.
    ChildRecord record{.box = BoxOf(*child), .is_white = color != 0 && !ColorsDiffer(color, kWhite)};
    if (const CJXQDFLR_ContentElement* first = FirstPainted(*child)) {
      record.first_painted = first->GetPageObjectIndex();
    }
    records.push_back(record);
  }
  return records;
}

bool IsUnderNonWhiteChild(const CJXQDFLR_ContentElement& element, const std::vector<ChildRecord>& records) {
  const CJXQDFLR_Rect box = BoxOf(element);
  return !box.IsEmpty() && std::ranges::any_of(records, [&](const ChildRecord& record) {
    // A child whose first object was painted later than the element is passed over, even if its
    // box contains the element.
    return !record.is_white && record.first_painted >= 0 &&
           record.first_painted < element.GetPageObjectIndex() && record.box.NearlyContains(box, 0.9f);
  });
}

std::optional<ColorAndRect> GroupColorAndRect(const CJXQDFLR_StructureElement& group) {
  ElementList content = GetContentElementsDeep(group);
  std::optional<Argb> color = GetElementsColor(content, /*test_edges=*/false);
  if (!color) {
    // The second try leaves out elements without visible ink, which may have spoilt the common
    // colour. The box then covers only those that remain.
    std::erase_if(content, [](const auto* element) { return !ElementLeavesVisibleInk(*element); });
    color = GetElementsColor(content, /*test_edges=*/false);
  }
  return color ? std::optional(ColorAndRect{*color, BoxOf(content)}) : std::nullopt;
}

}  // namespace layout

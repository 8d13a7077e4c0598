/*
 * Adds loose text and paths to regions in two ways: by the boxes of a detector, and by closeness
 * and type size. GrowRegionsByDetections stretches a region over a matching detected box and takes
 * what falls into the joint area. CollectFlowChartText takes the texts within each chart and then,
 * on request, those that touch its edge, judging each by its whole row through RowAround. Elements
 * move out of the shared LooseContent, so regions earlier in the list choose first.
 */
#include "layout/processors/detection/charts/texts/region_texts.h"

#include <algorithm>
#include <set>

#include "layout/basics/range_places.h"
#include "layout/elements/text/font_size.h"
#include "layout/processors/detection/analyzer_raster.h"

namespace layout {
namespace {

// Kinds other than figures, flow charts and pies included, are looked up under the label for axis
// charts.
int LabelOf(Decoration kind) {
  return kind == Decoration::kFigure ? CJXQDFLR_DetectedBox::kFigure : CJXQDFLR_DetectedBox::kAxisChart;
}

// The row of text in which a piece stands, up to the next wide gap. Of a row close to a chart only the tall
// letters may touch it.
CJXQDFLR_Rect RowAround(const CJXQDFLR_ContentElement& piece, const ElementList& texts) {
  constexpr float kSameRow = 0.3f, kHalfBlank = 0.25f;  // the latter in type sizes
  const CJXQDFLR_Rect box = GetElementBox(piece);
  // With a type size of 10 each box reaches 2.5 further sideways, so the blanks between words
  // close while wide gaps stay open. Without a size nothing is widened.
  const float reach = kHalfBlank * GetElementFontSize(piece).value_or(0);
  std::vector<CJXQDFLR_Rect> boxes;
  CJXQDFLR_RangeList parts;
  for (const CJXQDFLR_ContentElement* text : texts) {
    const CJXQDFLR_Rect other = GetElementBox(*text).Inflated(reach, 0);
    if (!SameRow(box, other, kSameRow)) continue;
    boxes.push_back(other);
    parts.InsertRange(other.Horizontal());
  }
  // A negative index means that no joined range holds the piece; the row is then the piece alone.
  const int index = IndexOfRangeHolding(parts, box.Horizontal());
  CJXQDFLR_Rect row = box;
  for (const CJXQDFLR_Rect& other : boxes) {
    if (index >= 0 && parts.At(index).Contains(other.Horizontal())) row.Union(other);
  }
  return row;
}

}  // namespace

void GrowRegionsByDetections(std::vector<DetectedRegion*> regions, const DetectedBoxes& found,
                             LooseContent& content) {
  constexpr float kSameRegion = 0.35f, kInFigure = 0.7f, kInChart = 0.6f;
  for (DetectedRegion* region : regions) {
    const CJXQDFLR_Rect own = BoxOf(region->elements);
    // The first detected box with the right label that covers enough of the region is used, not
    // the best one.
    const auto box = std::ranges::find_if(found, [&](const CJXQDFLR_DetectedBox& each) {
      return each.label == LabelOf(region->kind) && each.rect.NearlyContains(own, kSameRegion);
    });
    if (box == found.end()) continue;
    // United with the region's own box, so a detection that is too small does not narrow the
    // search.
    const CJXQDFLR_Rect area = own.United(box->rect);
    const float inside = region->kind == Decoration::kFigure ? kInFigure : kInChart;
    // Text may stick out, by up to about 0.3 for figures and 0.4 for charts, while paths have to
    // lie wholly inside.
    AppendElements(region->elements, TakeElements(content.texts, [&](const CJXQDFLR_ContentElement& element) {
                     return area.NearlyContains(GetElementBox(element), inside);
                   }));
    AppendElements(region->elements, TakeElements(content.paths, [&](const CJXQDFLR_ContentElement& element) {
                     return area.Contains(GetElementBox(element));
                   }));
  }
}

void CollectFlowChartText(std::vector<DetectedRegion*> regions, LooseContent& content, bool takes_touching) {
  constexpr float kSameSize = 0.1f, kReach = 0.01f, kFurthest = 2.5f;
  for (DetectedRegion* region : regions) {
    const CJXQDFLR_Rect box = BoxOf(region->elements);
    // Done for every chart before the edges are searched, so a text inside one chart cannot be
    // taken by the edge of another.
    AppendElements(region->elements, TakeElements(content.texts, [&](const CJXQDFLR_ContentElement& element) {
                     return box.Contains(GetElementBox(element));
                   }));
  }
  if (!takes_touching) return;
  for (DetectedRegion* region : regions) {
    // Read after the first pass, so the sizes of the texts just taken count as well.
    const std::vector<float> sizes = CollectElementFontSizes(region->elements);
    const std::set<float> distinct(sizes.begin(), sizes.end());
    const auto has_size = [&](const CJXQDFLR_ContentElement& element) {
      const std::optional<float> size = GetElementFontSize(element);
      return size &&
             std::ranges::any_of(distinct, [&](float each) { return std::abs(each - *size) < kSameSize; });
    };
    // The area does not grow with what it takes: line by line, it would take the text below the chart.
    const CJXQDFLR_Rect chart = BoxOf(region->elements);
    // A chart 400 wide and 200 high reaches 2.5 to the sides, where the cap applies, 2 down and
    // only 1 up.
    const float x = std::min(kReach * chart.Width(), kFurthest),
                y = std::min(kReach * chart.Height(), kFurthest);
    const CJXQDFLR_Rect area{chart.left - x, chart.right + x, chart.bottom - y, chart.top + y / 2};
    // A copy, because the rows must be judged with all their words while the original list is
    // being taken from.
    const ElementList texts = content.texts;
    AppendElements(region->elements, TakeElements(content.texts, [&](const CJXQDFLR_ContentElement& element) {
                     // Touching is not enough: the centre of the row must lie in the area too. A
                     // word at the edge that belongs to a long line running away from the chart
                     // therefore stays out.
                     return has_size(element) && area.Meets(GetElementBox(element)) &&
                            area.ContainsPoint(RowAround(element, texts).Center());
                   }));
  }
}

}  // namespace layout

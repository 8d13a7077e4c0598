// Kinds that show in how a block is drawn.

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/elements/layers/element_class.h"
#include "layout/elements/path_element.h"

namespace layout::ColumnSplit {
namespace {

// Counts separate ranges, so bars that overlap in a range list count as one.
constexpr int kLeastBars = 6;

// ---- Diagrams

// Rules, and paths that show no one colour: strokes on paper.
ElementList StrokesOf(const ColumnBlock& block) {
  ElementList strokes = block.line_elements;
  for (CJXQDFLR_ContentElement* element : block.graphic_elements) {
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    // Paths with an empty character range are passed over too.
    if (path && path->GetCharIntRange().HasLength() && !ElementHasColor(*path)) strokes.push_back(element);
  }
  return strokes;
}

// Elements without a size are left out of the mean: sizes 10, 0 and 14 give 12, not 8. The result
// is 0 when no element has a size, which IsLineDiagram takes as a no.
float MeanSizeOfSized(const ColumnContext& context, ElementSpan elements) {
  float sum = 0;
  int count = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const float size = GetElementCachedValue(context, *element);
    if (size < kEpsilon) continue;
    sum += size;
    ++count;
  }
  return count > 0 ? sum / count : 0;
}

// Whether the drawing reaches over all of the block, give or take a tenth.
bool CoversNearly(const CJXQDFLR_FloatRange& drawing, const CJXQDFLR_FloatRange& block) {
  if (drawing.Contains(block)) return true;
  const CJXQDFLR_FloatRange common = drawing.Intersection(block);
  // Each end may fall short by a tenth of the block but at least by 2.5: a block 100 long allows
  // 10, one 20 long allows 2.5. What the drawing has beyond the block is cut off first and does no
  // harm.
  return common.HasLength() &&
         RangesWithinDistance(common, block, std::max(0.1f * block.Length(), 2.5f), Align::StartsAndEnds);
}

}  // namespace

bool IsWhiteOnly(const ColumnContext&, const ColumnBlock& block) {
  constexpr float kNearlyWhite = 15;
  // all_of is true for an empty list, so emptiness has to be ruled out first.
  return !block.elements.empty() &&
         std::ranges::all_of(block.elements, [](const CJXQDFLR_ContentElement* element) {
           return ElementColorNear(*element, kWhite, kNearlyWhite);
         });
}

bool AreBarsOfCode(const ColumnContext& context, ElementSpan elements) {
  const float unit = std::max(GetContextMinUnit(context), 5.0f);
  // With a unit of 10 a thin bar is narrower than 7.5. The clamp keeps the limit between 5 and
  // 10.5 for very small or large units.
  const float thin = std::clamp(0.75f * unit, 5.0f, 10.5f);
  CJXQDFLR_RangeList bars, heights;
  float highest = 0;
  size_t thin_count = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const float width = box.Horizontal().Length(), height = box.Vertical().Length();
    // One element wider than two units settles it, whatever the others look like.
    if (width > 2 * unit) return false;
    highest = std::max(highest, height);
    // Adds 1 for a bar that is thin and also less than half as wide as it is high, so small dots
    // do not count.
    thin_count += width < thin && width < 0.5f * height;
    bars.InsertRange(box.Horizontal());
    heights.InsertRange(box.Vertical());
  }
  const float band = heights.Extent().Length();
  // With a unit of 10 the bars must form one band 15 to 65 high, the highest must fill 85% of it,
  // at least half must be thin, and no gap between them may exceed 6.
  return heights.Count() == 1 && band >= 1.5f * unit && band <= 6.5f * unit && highest >= 0.85f * band &&
         2 * thin_count >= elements.size() && bars.Count() >= kLeastBars &&
         bars.ExtremeGap(Extreme::kLargest) <= std::max(0.6f * unit, 6.0f);
}

bool IsBarCodeBand(const ColumnContext& context, const ColumnBlock& block) {
  const float unit = GetContextMinUnit(context);
  const float height = block.extent.Length();
  // These checks use measures the block already has, so most blocks are turned away before their
  // elements are walked. AreBarsOfCode then looks at the single bars, and both must agree.
  if (!IsBandOfLines(block) || block.font_size > kEpsilon || block.profile.Count() < kLeastBars ||
      height < 1.5f * unit || height > 6.5f * unit || !block.text_profile.IsEmpty() ||
      block.profile.ExtremeGap(Extreme::kLargest) > std::max(0.6f * unit, 6.0f)) {
    return false;
  }
  ElementList bars = block.line_elements;
  bars.insert(bars.end(), block.graphic_elements.begin(), block.graphic_elements.end());
  return !bars.empty() && AreBarsOfCode(context, bars);
}

// Compares, on both axes, the length covered by strokes with the length covered by everything in
// the block. The more the strokes dominate, the less else is asked; at the end labels between
// parts of a drawing may still decide.
bool IsLineDiagram(const ColumnContext& context, const ColumnBlock& block) {
  const float size = MeanSizeOfSized(context, block.elements);
  if (size < kEpsilon) return false;
  const float touching = std::clamp(0.1f * size, 1.1f, 2.0f);
  PerAxis<CJXQDFLR_RangeList> all, drawn;
  PerAxis<float> share;
  const ElementList strokes = StrokesOf(block);
  for (const Axis axis : base::kAxes) {
    all[axis] = WithoutGapsBelow(ProjectElementsOnAxis(context, block.elements, axis), touching);
    // With a mean size of 10 the content must cover at least 50 each way. This also keeps the
    // divisor below above zero.
    if (all[axis].TotalLength() < 5 * size) return false;
    drawn[axis] = ProjectElementsOnAxis(context, strokes, axis);
    share[axis] = drawn[axis].TotalLength() / all[axis].TotalLength();
  }
  if (share.x > 0.8f && share.y > 0.8f) return true;
  // In a single row of content a share of 0.6 each way is enough if nothing splits it sideways. If
  // it is split, one unbroken run of strokes has to bridge the pieces and cover more than 0.8 of
  // them.
  if (all.y.Count() == 1) {
    if (all.x.Count() == 1 && share.x > 0.6f && share.y > 0.6f) return true;
    if (all.x.Count() > 1 && drawn.x.Count() == 1 && share.x > 0.8f && share.y > 0.6f &&
        !IsBelowOneAndQuarterOf(size, block.extent.Length())) {
      return true;
    }
  }

  // Labels that stand between the parts of a drawing.
  const CJXQDFLR_RangeList graphics = GraphicsAndRulesOf(block);
  if (!RangeListAnyGapNear(WithoutGapsBelow(block.text_profile, 0.5f * size), graphics, 0.25f * size)) {
    return false;
  }
  // Here graphics of any colour count along with the strokes. Together they must form one piece
  // that is longer than five sizes and reaches nearly from end to end of the block.
  CJXQDFLR_RangeList drawing = ProjectElementsOnAxis(context, block.graphic_elements, block.axis);
  drawing.AddAll(drawn[block.axis]);
  return drawing.Count() == 1 && drawing.TotalLength() > 5 * size && graphics.TotalLength() > 5 * size &&
         CoversNearly(drawing.Extent(), block.extent);
}

}  // namespace layout::ColumnSplit

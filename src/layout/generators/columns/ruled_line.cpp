// Cuts the labels of a form apart where its rules part the fields:
//
//   ------------------+-------+-------------      _____________________      ___________
//   Your signature    | Date  | Spouse               Your signature             Date
//   ------------------+-------+-------------

#include "layout/basics/rule_thickness.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/columns/splitters.h"

namespace layout {
namespace {

using namespace ColumnSplit;

// The rules around a region that were lifted off it, along its lines.
struct FormRules {
  std::vector<CJXQDFLR_FloatRange> strokes;  // upright ones that run past all lines
  CJXQDFLR_RangeList above;                  // what the rules right above a single line cover
  bool is_ground = false;                    // strokes behind the words, as of a gradient, part nothing

  FormRules(const ColumnContext& context, const CJXQDFLR_StructureElement& drawing) {
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(drawing)) {
      const CJXQDFLR_PathElement* path = AsPathElement(element);
      if (!path) continue;
      const CJXQDFLR_IntRange segments = path->GetSegmentRange(), shapes = path->GetShapeRange();
      for (int i = segments.begin; i < segments.end; ++i) Add(context, path->GetSegmentRect(i));
      for (int i = shapes.begin; i < shapes.end; ++i) Add(context, path->GetShapeRect(i));
    }
    is_ground = std::ranges::any_of(strokes, [&](const CJXQDFLR_FloatRange& stroke) {
      return context.text_extents.x.ContainsRange(stroke);
    });
  }

  bool Part(const CJXQDFLR_FloatRange& gap, float font_size) const {
    const auto holds = [&](const CJXQDFLR_FloatRange& stroke) { return gap.Contains(stroke); };
    const auto meets = [&](const RangeGap& open) {
      return open.range.Intersection(gap).Length() > font_size;
    };
    return (!is_ground && std::ranges::any_of(strokes, holds)) || std::ranges::any_of(Gaps(above), meets);
  }

 private:
  void Add(const ColumnContext& context, const CJXQDFLR_Rect& part) {
    constexpr float kDeepest = -0.3f, kHighest = 0.7f;  // above the line, in font sizes
    const CJXQDFLR_Rect box = context.frame.Turn(part);
    const CJXQDFLR_FloatRange lines = context.text_extents.y.Extent();
    if (box.Width() <= thickest::kShortRule && box.Vertical().Contains(lines))
      strokes.push_back(box.Horizontal());
    const float height = (box.Vertical().Center() - lines.hi) / GetContextMinUnit(context);
    if (context.lines.size() == 1 && box.Height() <= thickest::kShortRule && height >= kDeepest &&
        height <= kHighest) {
      above.InsertRange(box.Horizontal());
    }
  }
};

// The drawing behind the region, or one that stands beside it.
const CJXQDFLR_StructureElement* FindDrawing(const CJXQDFLR_StructureElement& region) {
  const auto is_drawing = [](const CJXQDFLR_StructureElement* element) {
    return element && element->Is(StructureType::kDecoration);
  };
  if (const auto* ground = GetBackgroundCompanion(region); is_drawing(ground)) return ground;
  if (!region.GetOwner()) return nullptr;
  const auto found = std::ranges::find_if(Children(*region.GetOwner()), is_drawing);
  return found == Children(*region.GetOwner()).end() ? nullptr : *found;
}

}  // namespace

ColumnSplitProposal SplitBetweenFields(const ColumnContext& context) {
  if (context.text_extents.x.GapCount() == 0) return std::nullopt;
  const CJXQDFLR_StructureElement* drawing = FindDrawing(context.region);
  if (!drawing) return std::nullopt;
  const FormRules rules(context, *drawing);
  ColumnCut cut;
  for (const RangeGap& gap : Gaps(context.text_extents.x)) {
    if (!rules.Part(gap.range, GetContextMinUnit(context))) continue;
    cut.strips.push_back({gap.range, CutStrip::Edges::kNarrowed, /*is_section=*/false});
  }
  return cut.strips.empty() ? std::nullopt : ProposeCut(context, SplitKind::kOneLine, std::move(cut));
}

}  // namespace layout

// Makes sections of what a cut has divided: AcceptSplit of cut_groups.h.

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/cuts/cut_groups.h"
#include "layout/generators/layer_plan.h"

namespace layout::ColumnSplit {
namespace {

// Whether boxes overlap. A mere line or point does so where it touches.
bool ShareGround(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  // Two boxes with area that share just an edge have a common rectangle without area and do not
  // overlap; a rule of no height on that edge does.
  const CJXQDFLR_Rect common = a.Intersection(b);
  return common.HasArea() || (!common.IsInvalid() && !(a.HasArea() && b.HasArea()));
}

// What a strip of graphics and rules is. Where other content lies over it, that is found out later.
StructureType ClassifySectionLayer(const ColumnContext& context, const ElementGroups& groups, int index) {
  const CJXQDFLR_Rect box = BoxOf(context, groups[index]);
  for (int other = 0; other < std::ssize(groups); ++other) {
    if (other != index && ShareGround(box, BoxOf(context, groups[other]))) return StructureType::kGroup;
  }
  bool has_graphics = false;
  for (const CJXQDFLR_ContentElement* element : groups[index]) {
    if (IsContentClassElement(context, *element)) return StructureType::kGroup;
    has_graphics |= IsGraphicClassElement(context, *element);
  }
  // Reached when no other section overlaps and nothing here is content: one graphic is enough for
  // a figure, and without any it is decoration.
  return has_graphics ? StructureType::kFigure : StructureType::kDecoration;
}

// Gives each section its row or column. Mere rules have none.
void AssignRowColSpans(LayerList& layers, Axis axis) {
  int place = 0;
  for (const LayerRef& layer : layers) {
    if (layer->type == StructureType::kDecoration) continue;
    // The place moves on only past sections that are not decoration: text, rule, text get 0 and 1,
    // with no hole for the rule.
    const CJXQDFLR_IntRange span = CJXQDFLR_IntRange::At(place++);
    layer->attributes.SetAttr(attr::kRowColSpan,
                              axis == Axis::X ? CellSpan{.columns = span} : CellSpan{.rows = span});
  }
}

bool CommitSplit(const ColumnContext& context, const ColumnCut& cut, const CutGroups& sections,
                 Attempt& attempt) {
  using enum ColumnCut::Mark;
  const bool needs_strip = cut.mark == kBorderlessTable || (cut.classify_strips && !cut.artifacts.empty());
  // Refused before the plan touches the attempt. For a borderless table this also guarantees the
  // entry that `strips.front()` reads below.
  if (needs_strip && sections.strips.empty()) return false;

  LayerPlan plan(attempt);
  for (const ElementList& group : sections.groups) plan.Add(group);
  // Sections by page objects lie over each other, so they get neither a stacking kind nor rows,
  // columns or marks.
  if (!cut.index_sets.empty()) return plan.Apply(LayerOrder::kPaintedIfWhole);
  // Layers keep the order of the groups, so that the numbers in `sections.strips` also index
  // `recipe.layers` from here on.
  if (!plan.Apply(LayerOrder::kAsAdded)) return false;

  CJXQDFLR_SectRecipe& recipe = attempt.recipe;
  recipe.contents_kind = cut.axis == Axis::X ? ContentsKind::kSideBySide : ContentsKind::kStacked;
  if (cut.classify_strips) {
    for (const int strip : sections.strips) {
      CJXQDFLR_SectRecipeLayer& layer = *recipe.layers[strip];
      layer.type = ClassifySectionLayer(context, sections.groups, strip);
      if (layer.type != StructureType::kGroup) layer.keep = false;
    }
  }
  // Runs after the strips are classified, as it skips those found to be decoration.
  AssignRowColSpans(recipe.layers, cut.axis);
  if (cut.mark == kColumnBlocks) {
    for (const LayerRef& layer : recipe.layers)
      layer->attributes.SetAttr(attr::kColumnBlockType, kColumnBlock);
  }
  if (cut.mark == kBorderlessTable) {
    AttributeMap& table = recipe.layers[sections.strips.front()]->attributes;
    table.SetAttr(attr::kColumnBlockType, kTableBlock);
    table.SetAttr(attr::kDecoration, Decoration::kBorderlessTable);
  }
  return true;
}

}  // namespace

// Divides the present content anew; the groups already in `result` serve just for comparing
// counts. They are replaced once the split is committed and stay as they were on failure.
bool AcceptSplit(ColumnContext& context, ColumnSplitResult& result, Attempt& attempt, bool same_count) {
  if (!result.cut) return false;
  std::optional<CutGroups> sections = DivideAtCut(context, *result.cut, context.elements);
  if (!sections || (same_count && sections->groups.size() != result.groups.size()) ||
      !CommitSplit(context, *result.cut, *sections, attempt)) {
    return false;
  }
  result.groups = std::move(sections->groups);
  return true;
}

}  // namespace layout::ColumnSplit

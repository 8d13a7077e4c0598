/*
 * Divides a section with figures into layers. Run sorts the elements into `parts_`, which all
 * later steps share, and BuildLayers turns them into components and picks a way to emit them by
 * which kinds are present. Groups are either handed on for further division or settled as finished
 * drawings. When no way succeeds, EmitLayers still offers one layer of all elements as a
 * candidate.
 */
#include "layout/generators/figures/figure_generator.h"

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/figures/classification.h"
#include "layout/generators/figures/foreground.h"
#include "layout/generators/figures/merging.h"
#include "layout/generators/figures/regrouping.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/frame/charts.h"

namespace layout {
namespace {

ElementGroups ElementsOf(std::initializer_list<const ComponentList*> lists) {
  ElementGroups groups;
  for (const ComponentList* list : lists) {
    for (const Component& component : *list) groups.push_back(component.elements);
  }
  return groups;
}

// Each group is looked into further.
bool HandOn(Attempt& attempt, const ElementGroups& groups) {
  LayerPlan plan(attempt);
  for (const ElementList& group : groups) plan.Add(group);
  return plan.Apply(LayerOrder::kPainted);
}

// Each group is a drawing, and stays as it is.
bool Settle(Attempt& attempt, const ElementGroups& groups, StructureType type) {
  LayerPlan plan(attempt);
  for (const ElementList& group : groups) plan.AddSettled(group, type);
  return plan.Apply(LayerOrder::kPainted);
}

ElementGroups OneOfAll(const Attempt& attempt) {
  return {ElementList(attempt.elements().begin(), attempt.elements().end())};
}

// Whether nothing else on the page was painted in between.
bool WasPaintedInOneGo(const Attempt& attempt) {
  return GapsCoveredByContent(attempt.context(), CollectContentIndexRangesDeep(attempt.section));
}

// Dots and dashes, such as a leader or an ornament.
bool AllSmallPathElements(ElementSpan elements) {
  constexpr float kSmall = 1.5f * kDefaultFontSize;
  // A single element does not count, however small it is.
  return elements.size() > 1 && std::ranges::all_of(elements, [](const CJXQDFLR_ContentElement* element) {
           const CJXQDFLR_Rect box = BoxOf(*element);
           return element->IsPath() && !(box.Width() > kSmall) && !(box.Height() > kSmall);
         });
}

}  // namespace

bool CJXQDFLR_FigureGenerator::Run(Attempt& attempt) {
  if (attempt.elements().empty()) return false;
  // Each run starts with new parts, and the other methods rely on them being there.
  parts_.emplace(attempt);
  ClassifyFigureContent(*parts_);
  return EmitLayers(attempt.candidates);
}

bool CJXQDFLR_FigureGenerator::EmitLayers(LayerList& candidates) {
  if (BuildLayers()) return true;
  Attempt& attempt = parts_->attempt;
  // The candidate is added although the result is false, so the caller gets a layer but no
  // success.
  if (LayerRef all = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(attempt.recipe, attempt.elements())) {
    candidates.push_back(std::move(all));
  }
  return false;
}

bool CJXQDFLR_FigureGenerator::BuildLayers() {
  FigureParts& parts = *parts_;
  if (!BuildColorRegionComponents(parts)) return false;
  // This comes before the steps that compare components with each other, whose cost grows with the
  // square of their number.
  if (HasTooManyComponents()) return EmitCrowdedLayers();
  ConvertPathsToTables(parts);
  // Without text, graphics alone and rules alone each have their own way out. A mix of figures
  // with paths or tables goes on to the merging below.
  if (parts.text_elements.empty()) {
    if (parts.paths.empty() && parts.tables.empty()) return EmitFigureOnlyLayers();
    if (parts.figures.empty()) return EmitRuledLayers();
  }

  RegroupFigureComponents(parts);
  BuildTextComponents(parts);
  if (parts.background_elements.empty() && parts.frame_elements.empty()) {
    // One text component would be the whole section again, so at least two are needed.
    return parts.texts.size() > 1 && HandOn(parts.attempt, ElementsOf({&parts.texts}));
  }
  // Counted again because the text components have been added since: 1500 figures pass the first
  // check, but with 1600 texts they make 3100.
  if (HasTooManyComponents()) return EmitCrowdedLayers();
  // Noted before merging, which may leave no tables in the list; EmitTwoLayerSplit needs to know
  // that there were some.
  had_tables_ = !parts.tables.empty();
  MergeComponents(parts);
  return EmitComponentLayers();
}

// The passes compare each component with all others.
bool CJXQDFLR_FigureGenerator::HasTooManyComponents() const {
  constexpr size_t kMaxComponents = 3000;
  return parts_->tables.size() + parts_->texts.size() + parts_->figures.size() + parts_->paths.size() >
         kMaxComponents;
}

// A map or a plan with thousands of marks is one drawing, and its text another layer.
bool CJXQDFLR_FigureGenerator::EmitCrowdedLayers() {
  if (!parts_->text_elements.empty()) return EmitTwoLayerSplit();
  return Settle(parts_->attempt, OneOfAll(parts_->attempt), StructureType::kFigure);
}

bool CJXQDFLR_FigureGenerator::EmitFigureOnlyLayers() {
  constexpr float kMostlyDots = 0.9f;
  Attempt& attempt = parts_->attempt;
  const ElementSpan all = attempt.elements();
  const auto is_dot = [&](const CJXQDFLR_ContentElement* element) {
    const std::optional<PixelRect> box = ClipRectToGrid(parts_->grid(), BoxOf(*element));
    // Something outside the grid has no box and is not counted as a dot.
    return box && box->Area() == 1;
  };
  // With 95 dots among 100 elements the share is 0.95, and all of them stay one drawing.
  if (WasPaintedInOneGo(attempt) ||
      static_cast<float>(std::ranges::count_if(all, is_dot)) / all.size() > kMostlyDots) {
    return Settle(attempt, OneOfAll(attempt), StructureType::kFigure);
  }
  const ElementGroups figures = ElementsOf({&parts_->figures});
  return figures.size() > 1 ? HandOn(attempt, figures) : Settle(attempt, figures, StructureType::kFigure);
}

// Rules and frames without text, or the lines of a chart.
bool CJXQDFLR_FigureGenerator::EmitRuledLayers() {
  Attempt& attempt = parts_->attempt;
  if (IsPlotOfData(attempt.context(), BoxOf(attempt.elements())))
    return Settle(attempt, OneOfAll(attempt), StructureType::kFigure);
  const ElementGroups groups = ElementsOf({&parts_->tables, &parts_->paths});
  // Several tables are handed on before the painting order is asked; drawn in one go, they would
  // otherwise settle as a single decoration.
  if (parts_->tables.size() > 1 && parts_->paths.empty()) return HandOn(attempt, groups);
  if (WasPaintedInOneGo(attempt)) return Settle(attempt, OneOfAll(attempt), StructureType::kDecoration);
  if (groups.size() > 1) return HandOn(attempt, groups);
  return Settle(attempt,
                AllSmallPathElements(attempt.elements()) ? OneOfAll(attempt) : IndexRuns(attempt.elements()),
                StructureType::kDecoration);
}

bool CJXQDFLR_FigureGenerator::EmitComponentLayers() {
  const FigureParts& parts = *parts_;
  const ElementGroups groups = ElementsOf({&parts.tables, &parts.texts, &parts.figures, &parts.paths});
  if (groups.size() > 1) return HandOn(parts.attempt, groups);
  if (parts.text_elements.empty()) return Settle(parts.attempt, groups, StructureType::kFigure);
  // Here everything has merged into one group that includes text. Without a background, only the
  // frames can be set apart from it.
  if (parts.background_elements.empty()) return SplitForegroundBackground(parts, parts.frame_elements);
  return EmitTwoLayerSplit();
}

// All hangs together: graphics and text apart. The texts of tables stay with their frames, but the frames and
// grids inside a drawing stay with the drawing.
bool CJXQDFLR_FigureGenerator::EmitTwoLayerSplit() {
  // A table counts only if no figure is left. Its first layer is then frames and text, and its
  // second the background. Otherwise frames and background come first and the text second.
  const bool is_table = had_tables_ && parts_->figures.empty();
  ElementList first = parts_->frame_elements;
  AppendElements(first, is_table ? parts_->text_elements : parts_->background_elements);
  const ElementList& second = is_table ? parts_->background_elements : parts_->text_elements;
  // If either layer is empty there is no division, and EmitLayers falls back to one layer of
  // everything.
  return !first.empty() && !second.empty() && HandOn(parts_->attempt, {first, second});
}

}  // namespace layout

// Turns the lines and marks that were found in a section into the layers of its recipe.

#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/recipe_layers.h"
#include "layout/generators/text/drawing_checks.h"
#include "layout/generators/text/line_merging.h"
#include "layout/generators/text/text_section_generator.h"
#include "pdf/annot/annotation_entries.h"

namespace layout {
namespace {

// For layers whose meaning is known by now: the spans of a text block and the figures of
// annotations. Those that EmitSectionLayers() makes go without it.
void MarkAsSettled(CJXQDFLR_SectRecipeLayer& layer, StructureType type, ContentsKind kind) {
  layer.type = type;
  layer.sub_type = kind;
  layer.keep = false;
}

bool IsInkAnnotation(const CJXQDFLR_ContentElement* element) {
  // The enclosing annotation is asked only if the element has none of its own; with neither, it is
  // not ink.
  const CJXQPDF_Annot* annotation = element->GetAnnot();
  if (!annotation) annotation = element->GetEnclosingAnnot();
  return annotation && AnnotGetSubtype(*annotation) == "Ink";
}

// How the text of a block lies on the page; a few degrees askew make no difference.
BlockRotation RotationOf(const std::optional<ElementRectRotation>& rotation) {
  constexpr int kMaxAskew = 5;
  constexpr BlockRotation kTurns[] = {BlockRotation::kUpright, BlockRotation::kThreeQuarterTurns,
                                      BlockRotation::kHalfTurn, BlockRotation::kQuarterTurn};
  if (!rotation) return BlockRotation::kUpright;
  // Adding the tolerance first leaves a small remainder near each right angle: 87 gives 92, with
  // remainder 2 and index 1; 358 gives 363 and wraps round to upright; 45 gives 50 and is oblique.
  // The angle must not be negative, or the remainder would be so too.
  const int beyond = rotation->angle + kMaxAskew;
  return beyond % 90 <= 2 * kMaxAskew ? kTurns[beyond / 90 % 4] : BlockRotation::kOblique;
}

// Whether pictures or drawings lie over most lines.
bool IsSectionCoveredByGraphics(ElementSpan pending, std::span<const CJXQDFLR_TextSection> sections) {
  constexpr float kWholeLine = 0.9f, kUsualShare = 0.6f, kShareOfLines = 0.4f;
  if (sections.size() != 1 || sections[0].lines.empty()) return false;
  const ReadingFrame& frame = sections[0].frame;
  // One box around all graphics, so the space between two pictures counts as covered as well.
  CJXQDFLR_Rect graphics;
  for (const CJXQDFLR_ContentElement* element : pending) {
    // Rules, and images that are mere rules or dots, occur in ordinary text and cover nothing.
    const bool covers = element->IsPath()
                            ? !PathElementIsRuleWithin(*element, /*strict=*/true)
                            : element->IsImage() && !IsRuleOrDotElement(*element, /*need_color=*/true);
    if (covers) graphics.Union(TurnedBoxOf(*element, frame));
  }
  int covered = 0;
  std::vector<float> shares;
  for (const CJXQDFLR_TextLine& line : sections[0].lines) {
    const CJXQDFLR_Rect& box = line.full_box();
    if (!line.HasCells() || !(box.Area() > 0)) continue;
    covered += graphics.NearlyContains(box, kWholeLine);
    shares.push_back(graphics.Intersection(box).Area() / box.Area());
  }
  // Either sign is enough. Four of ten lines inside the box give 0.4 and pass; lines skipped above
  // still count among the ten.
  return TrimmedMeanOfValues(std::move(shares)) >= kUsualShare ||
         static_cast<float>(covered) / sections[0].lines.size() >= kShareOfLines;
}

// A very long text comes in blocks of equal length.
std::vector<CJXQDFLR_TextSection> SplitLongSection(CJXQDFLR_TextSection section) {
  constexpr size_t kMaxLines = 97, kMaxLinesOfPiece = 89;
  std::vector<CJXQDFLR_TextSection> pieces;
  const size_t count = section.lines.size();
  if (count <= kMaxLines) {
    pieces.push_back(std::move(section));
    return pieces;
  }
  // For 98 lines the bit width is 7, so there are 6 halvings and pieces of 16, with 2 lines left
  // for a seventh. For 1000 lines it is 9 and 111, which is cut to 89. Only counts above 97 get
  // here, so the divisor is at least 6.
  const size_t halvings = std::bit_width(count) - 1;
  const size_t length = std::min(count / halvings, kMaxLinesOfPiece);
  for (size_t i = 0; i < count; ++i) {
    if (i % length == 0) pieces.emplace_back(section.frame);
    pieces.back().lines.push_back(std::move(section.lines[i]));
  }
  return pieces;
}

}  // namespace

// Tries the special outcomes before the plain text block. Where it returns true, the recipe has
// its layers and CommitSplitElements() has run; where it returns false, the split elements have
// not been put into the tree. The pass over the decorations comes first, as it works on the
// sections, content and marks that the tests below read.
bool CJXQDFLR_TextSectionGenerator::EmitLayers(LayerList& layers) {
  RunDecorationPass(sections_, content_, marks_, ViewOfMarks());
  std::erase_if(sections_, [](const CJXQDFLR_TextSection& section) { return section.lines.empty(); });
  // Boxes and symbols that belong to no line: this is no running text.
  if (marks_.contains(MarkKind::kBoxed) || marks_.contains(MarkKind::kUnified)) return false;
  if (EmitDecorationLayers(layers)) return true;
  if (sections_.empty()) return false;
  if (sections_.size() > 1 || !content_.text.empty() || !content_.others.empty())
    return EmitSectionLayers(layers);
  // From here on there is a single section, with no loose text or graphics beside it.
  if (std::ranges::none_of(sections_[0].lines, &CJXQDFLR_TextLine::HasContent)) return false;
  if (EmitInkAnnotationLayers(layers)) return true;

  // This empties the section, so whatever may still refuse it has to come before.
  std::vector<CJXQDFLR_TextSection> pieces = SplitLongSection(std::move(sections_[0]));
  const bool is_split = pieces.size() > 1;
  for (CJXQDFLR_TextSection& piece : pieces) EmitPieceLayers(std::move(piece), is_split);
  EmitAnnotationLayers(layers);
  std::ranges::move(layers, std::back_inserter(recipe().layers));
  layers.clear();
  CommitSplitElements();
  return true;
}

// Marks that must stand apart: each is a layer, and all else another.
bool CJXQDFLR_TextSectionGenerator::EmitDecorationLayers(LayerList& layers) {
  if (marks_.empty()) return false;
  for (const auto& [kind, marks] : marks_) {
    for (const Mark& mark : marks) AddLayer(layers, mark.elements);
  }
  ElementList rest = content_.CollectPendingElements();
  for (CJXQDFLR_TextSection& section : sections_) AppendElements(rest, section.TakeElements());
  AddLayer(layers, rest);
  AttachLayersToRecipe(recipe(), layers, /*sort_first=*/true);
  CommitSplitElements();
  return true;
}

// Text that has only been drawn on by hand.
bool CJXQDFLR_TextSectionGenerator::EmitInkAnnotationLayers(LayerList& layers) {
  // An empty list would satisfy all_of, hence the first test.
  if (content_.links_and_markup.empty() || !std::ranges::all_of(content_.links_and_markup, IsInkAnnotation))
    return false;
  AddLayer(layers, sections_[0].TakeElements());
  AddLayer(layers, content_.links_and_markup);
  AttachLayersToRecipe(recipe(), layers, /*sort_first=*/true);
  CommitSplitElements();
  return true;
}

// Horizontal beside vertical lines, or text beside what is none: a layer for each, to be looked at again.
bool CJXQDFLR_TextSectionGenerator::EmitSectionLayers(LayerList& layers) {
  LayerList annotation_layers;
  if (content_.text.empty() && content_.others.empty()) {
    // Kept out of `layers`, so that they neither count towards the two needed below nor take part
    // in the sorting.
    annotation_layers = MakeAnnotationLayers();
  } else {
    const ElementList pending = content_.CollectPendingElements();
    // Asked before the lines give up their elements, so that a refusal leaves the sections whole.
    if (IsSectionCoveredByGraphics(pending, sections_)) return false;
    AddLayer(layers, pending);
  }
  for (CJXQDFLR_TextSection& section : sections_) AddLayer(layers, section.TakeElements());
  // A single layer would divide nothing.
  if (layers.size() < 2) return false;
  AttachLayersToRecipe(recipe(), layers, /*sort_first=*/true);
  std::ranges::move(annotation_layers, std::back_inserter(recipe().layers));
  CommitSplitElements();
  return true;
}

// The section itself becomes the text block, or one of several blocks in it. Each line is a row.
void CJXQDFLR_TextSectionGenerator::EmitPieceLayers(CJXQDFLR_TextSection piece, bool is_separate) {
  const BlockOrientation orientation(RotationOf(rotation_), piece.frame.orientation().GetWritingDirection());
  // The kind comes as a reference of its own because a recipe and a layer keep it in different
  // fields.
  const auto describe = [&](auto& block, ContentsKind& contents) {
    block.type = StructureType::kSection;
    contents = ContentsKind::kFlow;
    block.orientation = orientation;
    if (rotation_) block.attributes.SetAttr(attr::kRotation, rotation_->angle);
  };
  if (is_separate) {
    const LayerRef layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(nullptr);
    describe(*layer, layer->sub_type);
    layer->keep = false;
    // The layer of the block goes in ahead of its rows, which follow it in the same flat list. Row
    // numbers start at 0 again for each block.
    recipe().layers.push_back(layer);
  } else {
    describe(recipe(), recipe().contents_kind);
  }

  SortSectionLines(piece);
  MergeMarkedLines(piece);
  LayerList spans;
  int row = 0;
  for (CJXQDFLR_TextLine& line : piece.lines) {
    ElementList elements = line.TakeElements();
    SortInPaintingOrder(elements);
    // Taken out before the grouping, so that a formula does not share a layer with the text
    // painted next to it.
    ElementList formulas = TakeElementsIf(elements, [](const auto& element) { return element.IsRegion(); });
    LayerList of_line = CreateRecipeLayersByIndexGroups(recipe(), elements);
    for (CJXQDFLR_ContentElement* formula : formulas) AddLayer(of_line, {&formula, 1});
    // A line that gives no layer uses up no number, so the rows have no gaps.
    if (of_line.empty()) continue;
    for (const LayerRef& layer : of_line) {
      MarkAsSettled(*layer, StructureType::kSpan, ContentsKind::kTextRun);
      // The end is exclusive: the first line has rows 0 to 1. All layers of one line get the same
      // row.
      layer->attributes.SetAttr(attr::kRowColSpan, {.rows = {row, row + 1}});
      spans.push_back(layer);
    }
    ++row;
  }
  SortLayersByFirstRow(spans);
  std::ranges::move(spans, std::back_inserter(recipe().layers));
}

void CJXQDFLR_TextSectionGenerator::EmitAnnotationLayers(LayerList& layers) {
  std::ranges::move(MakeAnnotationLayers(), std::back_inserter(layers));
}

LayerList CJXQDFLR_TextSectionGenerator::MakeAnnotationLayers() {
  LayerList layers = CreateRecipeLayersByIndexGroups(recipe(), content_.links_and_markup);
  for (const LayerRef& layer : layers) MarkAsSettled(*layer, StructureType::kFigure, ContentsKind::kContent);
  // Emptied so that a later call does not make layers for the same elements again.
  content_.links_and_markup.clear();
  return layers;
}

// No layer comes of an empty list.
void CJXQDFLR_TextSectionGenerator::AddLayer(LayerList& layers, ElementSpan elements) const {
  if (LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe(), elements)) {
    layers.push_back(std::move(layer));
  }
}

// Only now that the section has been taken do the pieces stand in the tree.
void CJXQDFLR_TextSectionGenerator::CommitSplitElements() {
  if (splits_.empty()) return;
  ContentEdit content(attempt_->section);
  for (const SplitElement& split : splits_) {
    // The old element is retired only once its pieces have taken its place; if the replacement
    // fails, it is left alone.
    if (content.Replace(*split.element, split.pieces)) Retire(*split.element);
  }
  splits_.clear();
}

}  // namespace layout

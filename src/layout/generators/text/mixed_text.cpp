// Makes the layers of a section in which text and other things are mixed.

#include "layout/generators/recipe_layers.h"
#include "layout/generators/text/text_section_generator.h"

namespace layout {

bool CJXQDFLR_TextSectionGenerator::EmitMixedSectionLayers(LayerList& layers) {
  // Upright text counts as one kind; without it, each annotation text is a kind of its own. Two
  // annotation texts thus suffice, while text with nothing turned or outsized gives 1 and returns
  // false with the content untouched.
  const size_t upright_kinds = content_.text.empty() ? content_.annotation_texts.size() : 1;
  if (content_.CountTurnedAndOutsized() + upright_kinds < 2) return false;
  if (content_.text.empty()) {
    CollectPathObjectDecorations(ViewOfMarks(), content_.others, marks_);
    AttachAnnotationGroups(content_.annotation_texts, marks_);
    for (const AnnotationText& text : content_.annotation_texts) AddLayer(layers, text.elements);
    content_.annotation_texts.clear();
    // Marks that were found go back to the other elements, as there is no body text here to take
    // them.
    for (const auto& [kind, marks] : marks_) {
      for (const Mark& mark : marks)
        content_.others.insert(content_.others.end(), mark.elements.begin(), mark.elements.end());
    }
    marks_.clear();
  }
  AddLayer(layers, content_.CollectPendingElements());
  for (const auto& [angle, elements] : content_.by_angle) AddLayer(layers, elements);
  for (const auto& [size, elements] : content_.by_size) AddLayer(layers, elements);
  AttachLayersToRecipe(recipe(), layers, /*sort_first=*/false);
  return true;
}

}  // namespace layout

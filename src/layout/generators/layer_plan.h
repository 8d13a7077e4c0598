#pragma once

// The layers that replace a section. They are made and marked first; then all go into the recipe together.
//
//   // Before:  one section      After:  [running head] [text] [page number]
//   LayerPlan plan(attempt);
//   plan.AddSettled(head, StructureType::kDecoration).attributes.SetAttr(attr::kDecoration,
//   Decoration::kHeader); plan.Add(text); plan.AddSettled(number,
//   StructureType::kDecoration).attributes.SetAttr(attr::kDecoration, Decoration::kFooter); return
//   plan.Apply();

#include "layout/generators/cascade.h"

namespace layout {

enum class LayerOrder : uint8_t {
  kAsAdded,
  kPainted,         // each by all that belongs to it
  kPaintedIfWhole,  // as kPainted if each layer was painted in one go; else as added
};

class LayerPlan {
 public:
  explicit LayerPlan(Attempt& attempt) : attempt_(attempt) {}

  // A layer that will be looked into further. Elements there must be; without any the plan comes to nothing.
  CJXQDFLR_SectRecipeLayer& Add(ElementSpan elements);
  // One that is known to be a ground, a frame, a picture: its element stays as it is.
  CJXQDFLR_SectRecipeLayer& AddSettled(ElementSpan elements, StructureType type = StructureType::kFigure);

  // Returns whether each layer could be made. For those who have to move content before they apply the plan.
  bool IsSound() const { return !failed_; }

  // Returns false, and leaves the recipe as it was, when there are no layers or one could not be made. Every
  // element of the section must have found its layer.
  bool Apply(LayerOrder order = LayerOrder::kPaintedIfWhole);

 private:
  Attempt& attempt_;
  LayerList layers_;
  bool failed_ = false;
};

// Replaces the section by parts that stand below each other, such as a table and the text around it. Empty
// parts are left out. Every element must be in one of them.
bool SplitIntoStack(Attempt& attempt, std::initializer_list<ElementSpan> from_top);

// What lies above a box, in it, and below.
struct StackedParts {
  bool IsOnePart() const { return above.empty() && below.empty(); }

  ElementList above, inside, below;
};
// Returns nothing when something stands beside the box, or reaches into it.
std::optional<StackedParts> FindStackedParts(ElementSpan elements, const CJXQDFLR_Rect& box);
inline bool SplitIntoStack(Attempt& attempt, const StackedParts& parts) {
  return SplitIntoStack(attempt, {parts.above, parts.inside, parts.below});
}

}  // namespace layout

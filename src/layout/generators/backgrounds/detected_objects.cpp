// Gives charts and figures that a detection service has named layers of their own.

#include <algorithm>

#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/layer_plan.h"

namespace layout::CJXQDFLR_Background2Generator {
namespace {

// Formulas stay with their text.
bool StandsOnItsOwn(const CJXQDFLR_ContentElement& element) {
  // The edition is asked of the element itself, not of the attempt, so these three kinds can be
  // split off in one document and stay with the rest in another.
  constexpr Editions kSplitsFiguresAndNotes = kFullOnly;
  switch (element.GetKind()) {
    case ElementKind::kAxisChart:
    case ElementKind::kFlowChart:
    case ElementKind::kPieChart:
      return true;
    case ElementKind::kFigure:
    case ElementKind::kFootNote:
    case ElementKind::kBibliography:
      return kSplitsFiguresAndNotes[element.GetVersion()];
    default:
      return false;
  }
}

}  // namespace

// Each detected object gets a settled layer of its own, and what remains shares one layer after
// them. When nothing was detected, or the section is empty, both sizes are equal and the attempt
// is given up before the plan is applied.
bool TrySplitDetectedObjects(Attempt& attempt) {
  LayerPlan plan(attempt);
  ElementList rest;
  for (CJXQDFLR_ContentElement* element : attempt.elements()) {
    if (StandsOnItsOwn(*element)) {
      plan.AddSettled({&element, 1});
    } else {
      rest.push_back(element);
    }
  }
  if (rest.size() == attempt.elements().size()) return false;
  // Empty when every element was a detected object; no layer is added for it then.
  if (!rest.empty()) plan.Add(rest);
  return plan.Apply();
}

}  // namespace layout::CJXQDFLR_Background2Generator

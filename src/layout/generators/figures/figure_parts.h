#pragma once

// What the figure generator has sorted the content of a section into. Every step takes from `working`; each
// element is always in one of the five lists, and also in a component once it is known what it belongs to.

#include "layout/elements/layers/element_groups.h"
#include "layout/generators/cascade.h"
#include "layout/generators/figures/component.h"

namespace layout {

struct FigureParts {
  explicit FigureParts(Attempt& attempt) : attempt(attempt) { Reset(); }

  // Everything is unsorted again.
  void Reset() {
    const ElementSpan all = attempt.elements();
    working.assign(all.begin(), all.end());
    for (ElementList* list : {&frame_elements, &text_elements, &text_bearing_elements, &background_elements})
      list->clear();
    for (ComponentList* list : {&tables, &texts, &figures, &paths}) list->clear();
  }

  const CJXQDFLR_PixelGrid& grid() const { return attempt.recipe.canvas->grid; }
  // Nothing comes of an empty list.
  void AddComponent(ComponentList& to, ComponentKind kind, ElementList elements) const {
    if (!elements.empty()) to.push_back(Component(kind, std::move(elements), grid()));
  }

  Attempt& attempt;

  ElementList working;
  ElementList frame_elements;  // frames, and what rules hold together
  ElementList text_elements;
  ElementList text_bearing_elements;  // graphics in which characters have been recognised
  ElementList background_elements;    // all other graphics

  ComponentList tables;  // frames too
  ComponentList texts;
  ComponentList figures;  // backgrounds too
  ComponentList paths;    // drawings made of rules
};

}  // namespace layout

#pragma once

// Finds out what a section of the page holds. One generator after the other looks at it, from the most
// specific kind to the most general; the first that takes the section ends the search.
//
// A generator is a function with its row in generator_rows.cpp. It answers false, or puts layers into the
// recipe, of which each becomes an element:
//
//   bool FindChartBesideText(Attempt& attempt) {
//     const auto [chart, text] = TellApart(attempt.elements());
//     if (chart.empty()) return false;
//     LayerPlan plan(attempt);
//     plan.AddSettled(chart);
//     plan.Add(text);
//     return plan.Apply();
//   }

#include "layout/elements/element_access.h"
#include "layout/elements/layers/colour_histogram.h"
#include "layout/elements/layers/section_recipe.h"

namespace layout {

struct GeneratorRow;

// The recipe of a section, with its picture: a cell is about as large as a letter, so that the lines of a
// paragraph touch. Null when the section shows nothing.
RecipeRef MakeSectionRecipe(const CJXQDFLR_StructureElement& section);

// One section, while generators are tried on it.
class Attempt {
 public:
  // `section` is a leaf, and `recipe` has its picture but no layers yet.
  Attempt(CJXQDFLR_StructureElement& section, CJXQDFLR_SectRecipe& recipe, LayerList& candidates)
      : section(section), recipe(recipe), candidates(candidates) {}

  CJXQDFLR_StructureElement& section;
  CJXQDFLR_SectRecipe& recipe;
  // Empty when a generator begins. What it leaves here is looked into for smaller components.
  LayerList& candidates;
  // The pre-test is sure of the kind. Else the generator asks IsWorthFinerLook before it goes on.
  bool is_sure = true;

  CJXQDFLR_RecognizeContext& context() const { return section.GetRecognizeContext(); }
  Edition edition() const { return context().edition(); }

  // ---- Worked out once for all who ask

  ElementSpan elements();  // all content, in the order of the tree
  ElementSpan painted();   // the same, in painting order
  KeyBitmap picture() const { return *recipe.bitmap; }
  const ColourHistogram& histogram();  // of the whole picture
  // Whether graphics fill most of what lies on the page.
  bool IsMostlyGraphics();

  // For generators that prepare a finer picture of the section: does it still look like their kind?
  bool IsWorthFinerLook(const KeyBitmap& finer_picture);

 private:
  friend class CJXQDFLR_RecipeGenerator;

  UntilEdited<ElementList> elements_, painted_;
  std::optional<ColourHistogram> histogram_;
  std::optional<bool> is_mostly_graphics_;
  const GeneratorRow* row_ = nullptr;
};

// Generators that first sort the section's content into layers, and hand these over at the end.
class IJXQDFLR_RecipeGenerator {
 public:
  virtual ~IJXQDFLR_RecipeGenerator() = default;

  virtual bool Run(Attempt& attempt) = 0;
  // Into the recipe when the generator takes the section. What it could not settle goes into `candidates`.
  virtual bool EmitLayers(LayerList& candidates) = 0;
};

// For its row: each attempt gets a fresh generator.
template <class Generator>
bool RunGenerator(Attempt& attempt) {
  return Generator().Run(attempt);
}

// The section as it was before a generator was tried, so that a refusal leaves nothing behind. A generator
// that moves content elsewhere in the tree does so only when it takes the section.
class SectionUndo {
 public:
  explicit SectionUndo(Attempt& attempt);

  // Gives elements that were cut their whole range back, and resets the recipe.
  void Restore();

 private:
  struct Extent {
    CJXQDFLR_ContentElement* element;
    CJXQDFLR_IntRange range;  // of characters or parts
  };

  void RestoreContent();

  Attempt& attempt_;
  std::vector<Extent> content_;
  uint64_t edit_count_;
};

class CJXQDFLR_RecipeGenerator {
 public:
  // Stores on the section which generator took it. False when nothing can be said of it.
  static bool Run(Attempt& attempt);
  static bool Run(Attempt& attempt, std::span<const GeneratorRow> rows);
};

}  // namespace layout

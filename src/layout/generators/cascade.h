#pragma once

// Decides what a section of the page is. Generators are tried in turn, from the most specific kind to the
// most general, until one takes the section.
//
// A generator is a function with a row in generator_rows.cpp. It returns false, or puts layers into the
// recipe, each of which becomes an element:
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
#include "layout/elements/layers/color_histogram.h"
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
  // Empty when a generator begins. The layers that it leaves here are searched for smaller components.
  LayerList& candidates;
  // The pre-test was undecided (Worth::kLookFiner): the generator calls IsWorthFinerLook before it goes on,
  // which answers yes to all others.
  bool needs_finer_look = false;

  CJXQDFLR_RecognizeContext& context() const { return section.GetRecognizeContext(); }
  Edition edition() const { return context().edition(); }

  // ---- Computed once, when first needed

  ElementSpan elements() const;  // all content, in the order of the tree
  ElementSpan painted() const;   // the same, in painting order
  KeyBitmap picture() const { return *recipe.bitmap; }
  const ColorHistogram& histogram() const;  // of the whole picture
  // The picture anew, with rules sought inside paths and text too; null when it would show nothing.
  const TrimmedBitmap& close_look() const;
  // The same at little cost: all plain text is one red box, but for what a clip cuts. No closer look finds
  // rules or areas that are missing here, and its edges lie at most a pixel further out.
  KeyBitmap drawing() const;
  // Returns whether graphics fill most of what lies on the page.
  bool IsMostlyGraphics() const;

  // Returns whether the section still looks like the generator's kind in the finer picture that it has
  // prepared.
  bool IsWorthFinerLook(const KeyBitmap& finer_picture) const;

 private:
  friend class CJXQDFLR_RecipeGenerator;

  mutable UntilEdited<ElementList> elements_, painted_;
  mutable UntilEdited<TrimmedBitmap> close_look_;
  mutable UntilEdited<LayerBitmap> drawing_;
  mutable std::optional<ColorHistogram> histogram_;
  mutable std::optional<bool> is_mostly_graphics_;
  const GeneratorRow* row_ = nullptr;
};

// A generator that first sorts the section's content into layers and hands these over at the end.
class IJXQDFLR_RecipeGenerator {
 public:
  virtual ~IJXQDFLR_RecipeGenerator() = default;

  virtual bool Run(Attempt& attempt) = 0;
  // Puts the layers into the recipe, and those that need another look into `candidates`.
  virtual bool EmitLayers(LayerList& candidates) = 0;
};

// The `run` of such a generator's row: each attempt gets a fresh generator.
template <class Generator>
bool RunGenerator(Attempt& attempt) {
  return Generator().Run(attempt);
}

// The section as it was before a generator was tried, so that a refusal leaves nothing behind. A generator
// that moves content elsewhere in the tree does so only when it takes the section.
class SectionUndo {
 public:
  explicit SectionUndo(Attempt& attempt);

  // Restores the whole range of elements that were cut, and resets the recipe.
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
  // Stores on the section which generator took it. Returns false when the section can't be drawn.
  static bool Run(Attempt& attempt);
  static bool Run(Attempt& attempt, std::span<const GeneratorRow> rows);
};

}  // namespace layout

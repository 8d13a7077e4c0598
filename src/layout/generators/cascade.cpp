/*
 * Tries the generators on one section in the order of their rows until one takes it, and makes one
 * layer of everything when none does. MakeSectionRecipe fixes the grid and draws the picture
 * first; an Attempt then ties section and recipe together and offers views of the content that are
 * computed on first use. SectionUndo records the content before the first row and puts it back
 * after each refusal, so every generator starts from the same section and a recipe without layers.
 * Section, recipe and candidates are shared by reference, so whatever a generator changes in them
 * is seen by the caller unless it is undone.
 */
#include "layout/generators/cascade.h"

#include <cmath>
#include <unordered_set>

#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/section_pretests.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/generator_rows.h"

namespace layout {
namespace {

// close_look and drawing both start from these options, so that they look for the same things;
// drawing adds box characters.
constexpr CJXQDFLR_ThumbnailOptions kCloseLook{
    .detail = true, .segment_analysis = true, .text_rules = true, .underline_only = true};

// A large section gets larger cells.
CJXQDFLR_PixelGrid GridFor(const CJXQDFLR_StructureElement& section) {
  constexpr float kUsualSide = 350;  // in cells
  // A section without a font size, or with one of zero, falls back to the default, so the
  // divisions below have a cell to divide by.
  const std::optional<float> size = MeanFontSize(section);
  CJXQDFLR_PixelGrid grid{BoxOf(section), size && *size > 0 ? *size : kDefaultFontSize};

  const float columns = std::trunc(grid.rect.Width() / grid.cell);
  const float rows = std::trunc(grid.rect.Height() / grid.cell);
  // The number of cells is brought down to about 350 by 350 and the shape is kept. With 1400
  // columns and 350 rows the factor is the root of 4 times 1, which is 2, and leaves 700 by 175.
  if (columns * rows > kUsualSide * kUsualSide) {
    grid.cell *= std::sqrt(columns / kUsualSide * (rows / kUsualSide));
  }
  // A lone rule may have no thickness.
  const float sliver = grid.cell * 0.01f;
  // Measured in cells of the final size, so it comes after the enlargement. Without it a
  // horizontal or vertical rule would have an empty rectangle.
  if (grid.rect.Width() < kEpsilon) grid.rect = grid.rect.Inflated(sliver, 0);
  if (grid.rect.Height() < kEpsilon) grid.rect = grid.rect.Inflated(0, sliver);
  return grid;
}

// ---- Which rows are tried

// A part of a chart or figure that a detection step has named holds no tables and no running heads.
bool IsPartOfDrawing(const CJXQDFLR_StructureElement& section) {
  // The direct owner alone is asked; a drawing further up the tree does not count.
  const CJXQDFLR_StructureElement* drawing = section.GetOwner();
  if (!drawing || !drawing->Is(StructureType::kDecoration)) return false;
  const Decoration kind = drawing->GetAttr(attr::kDecoration);
  return kind == Decoration::kFlowChart || kind == Decoration::kAxisChart || kind == Decoration::kPieChart ||
         (kind == Decoration::kFigure && HasCode(*drawing, attr::kLRMode, LRMode::kDetected));
}

// The full edition goes by where the section lies, the lite one by the mode in the options. The
// lite branch does not ask whether the section is part of a drawing.
bool TakesPart(const GeneratorRow& row, const Attempt& attempt) {
  if (attempt.edition() == Edition::Full) {
    return row.full == InFullEdition::kAlways ||
           (row.full == InFullEdition::kOutsideDrawings && !IsPartOfDrawing(attempt.section));
  }
  const LiteMode mode = attempt.context().options.lite_mode;
  return row.lite == InLiteEdition::kAlways ||
         (row.lite == InLiteEdition::kForPage && mode == LiteMode::kPage) ||
         (row.lite == InLiteEdition::kForPageAndText &&
          (mode == LiteMode::kPage || mode == LiteMode::kTextOnly));
}

// A generator of tables that finds several things in the section makes no table yet: each part is looked at
// anew.
bool IsOnlyCut(const GeneratorRow& row, const CJXQDFLR_SectRecipe& recipe) {
  constexpr LRMode kTables[] = {LRMode::kBordered, LRMode::kHalfTable, LRMode::kBackgroundTable,
                                LRMode::kBackgroundHalfTable};
  // This changes the wording of the noted decision and nothing else: the section gets the row's
  // code either way.
  return std::ranges::count(kTables, row.code) > 0 && recipe.type == StructureType::kGroup;
}

// ---- What no generator takes

// Formulas are replaced by the elements that they stand for.
ElementList WithoutFormulas(ElementSpan elements) {
  ElementList members;
  for (CJXQDFLR_ContentElement* element : elements) {
    const ElementKind kind = element->GetKind();
    if (kind == ElementKind::kFormula || kind == ElementKind::kChemFormula) {
      // The parts take the formula's place in the order. They go in as they are, so a formula
      // among them would not be opened in turn.
      const ElementSpan parts = AsAIContentElement(element)->children();
      members.insert(members.end(), parts.begin(), parts.end());
    } else {
      members.push_back(element);
    }
  }
  return members;
}

// The type is decided on the elements before formulas are opened, so a formula makes a figure even
// if it consists of paths. Without a layer the section is left unmarked and the cascade fails.
bool MakeOneLayerOfAll(Attempt& attempt) {
  const ElementSpan elements = attempt.elements();
  const bool all_paths = std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsPath);
  const LayerRef layer =
      CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(attempt.recipe, WithoutFormulas(elements));
  if (!layer) return false;
  layer->type = all_paths ? StructureType::kDecoration : StructureType::kFigure;
  layer->keep = false;
  attempt.recipe.layers.push_back(layer);
  attempt.section.SetAttr(attr::kLRMode, LRMode::kOther);
  return true;
}

}  // namespace

RecipeRef MakeSectionRecipe(const CJXQDFLR_StructureElement& section) {
  const RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();
  recipe->canvas->grid = GridFor(section);
  TrimmedBitmap picture = RenderElementsToTrimmedBitmap(recipe->canvas->grid, Content(section));
  if (!picture) return nullptr;
  recipe->bitmap = std::move(picture.bitmap);
  // The bitmap is trimmed to what was drawn, so its pixel 0, 0 lies at this offset in the grid.
  // Whoever goes from grid to picture has to subtract it, as IsMostlyGraphics does.
  recipe->canvas->offset = picture.offset;
  MarkFramedLayer(*recipe->bitmap);
  return recipe;
}

// ---- Attempt

ElementSpan Attempt::elements() const {
  return elements_.Get(context(), [&] { return GetContentElementsDeep(section); });
}

ElementSpan Attempt::painted() const {
  return painted_.Get(context(), [&] {
    // Sorts a list of its own, so that elements() keeps the order of the tree.
    ElementList sorted = GetContentElementsDeep(section);
    SortInPaintingOrder(sorted);
    return sorted;
  });
}

const ColorHistogram& Attempt::histogram() const {
  // Kept through edits, unlike the views above, because it depends on the picture and not on the
  // list of elements.
  if (!histogram_) histogram_ = BuildColorHistogram(picture());
  return *histogram_;
}

const TrimmedBitmap& Attempt::close_look() const {
  return close_look_.Get(context(), [&] {
    return CJXQDFLR_ThumbnailColourOrigin(recipe.canvas->grid, kCloseLook).RenderTrimmed(elements());
  });
}

KeyBitmap Attempt::drawing() const {
  const LayerBitmap& bitmap = drawing_.Get(context(), [&] {
    ElementList drawn;
    CJXQDFLR_Rect plain_text;
    for (CJXQDFLR_ContentElement* element : elements()) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      // Text that may stand for a rule is drawn like a graphic. Other text just widens the common
      // box, unless a clip cuts it; then it appears in neither.
      if (!text || MayBeRuleText(*text)) {
        drawn.push_back(element);
      } else if (!text->HasClip() || text->GetClippedBBox() == BoxOf(*text)) {
        plain_text.Union(BoxOf(*text));
      }
    }
    const CJXQDFLR_PixelGrid& grid = recipe.canvas->grid;
    CJXQDFLR_ThumbnailOptions look = kCloseLook;
    look.box_chars = true;
    std::vector<KeyStroke> strokes = CJXQDFLR_ThumbnailColourOrigin(grid, look).Sketch(drawn);
    // The box of text joins the strokes before BoxAround measures them, so the bitmap is large
    // enough for both.
    if (const auto box = ClipRectToGrid(grid, plain_text)) strokes.push_back({*box, kKeyText});
    return PaintStrokes(BoxAround(strokes), strokes);
  });
  return bitmap ? KeyBitmap(*bitmap) : KeyBitmap();
}

bool Attempt::IsMostlyGraphics() const {
  if (!is_mostly_graphics_) {
    const RecipeCanvas& canvas = *recipe.canvas;
    const std::optional<PixelRect> on_page =
        ClipRectToGrid(canvas.grid, context().GetPageRect().Intersection(canvas.grid.rect));
    // Only what lies on the page is counted, and nothing there means no. The rectangle is moved
    // from the grid to the picture: with an offset of 10, 20, cell 30, 40 becomes pixel 20, 20.
    is_mostly_graphics_ =
        on_page &&
        BackgroundPreTest(BuildColorHistogram(picture(), on_page->Moved(PixelPoint{} - canvas.offset)),
                          edition());
  }
  return *is_mostly_graphics_;
}

bool Attempt::IsWorthFinerLook(const KeyBitmap& finer_picture) const {
  // The histogram is built last, when the pre-test was undecided and the row has a test of its
  // own. Outside the cascade no row is set, and the answer is yes.
  return !needs_finer_look || !row_ || !row_->worth_finer_look ||
         row_->worth_finer_look(*this, BuildColorHistogram(finer_picture), finer_picture);
}

// ---- SectionUndo

SectionUndo::SectionUndo(Attempt& attempt) : attempt_(attempt), edit_count_(attempt.context().edit_count()) {
  // The range is stored beside each element because a cut shortens the element in place; the
  // pointer alone would not bring its tail back.
  for (CJXQDFLR_ContentElement* element : attempt.elements()) {
    content_.push_back({element, element->GetCharIntRange()});
  }
}

void SectionUndo::Restore() {
  CJXQDFLR_SectRecipe& recipe = attempt_.recipe;
  // The values come from a new recipe, so a changed default holds here too. The canvas and the
  // bitmap stay, for the next generator looks at the same picture.
  const CJXQDFLR_SectRecipe fresh;
  recipe.layers.clear();
  recipe.extract_components = fresh.extract_components;
  recipe.type = fresh.type;
  recipe.contents_kind = fresh.contents_kind;
  recipe.orientation = fresh.orientation;
  recipe.attributes.DetachAllAttrs();

  // An equal count means that the generator left the content alone, and resetting the recipe was
  // enough.
  if (attempt_.context().edit_count() == edit_count_) return;
  RestoreContent();
  // Read anew after the repair, so that the next refusal is compared with the restored section and
  // not with the first state.
  edit_count_ = attempt_.context().edit_count();
}

void SectionUndo::RestoreContent() {
  std::unordered_set<const CJXQDFLR_ContentElement*> original;
  ElementList elements;
  for (const Extent& extent : content_) {
    // If "one two" was cut after its first word, the first element gets its full range back here.
    // The tail that was split off is dealt with below.
    if (extent.element->GetCharIntRange() != extent.range) {
      if (auto* text = AsTextElement(extent.element)) text->SetCharRange(extent.range);
      if (auto* path = AsPathElement(extent.element)) path->SetPartRange(extent.range);
    }
    original.insert(extent.element);
    elements.push_back(extent.element);
  }
  const ElementList current = GetContentElementsDeep(attempt_.section);
  // The same elements in the same order need no new list; their ranges are already right.
  if (current == elements) return;
  StoreChildren(attempt_.section, std::move(elements));
  for (CJXQDFLR_ContentElement* piece : current) {
    // Pieces made by the generator are not among the originals. They are retired after the
    // children are stored, when the section no longer holds them.
    if (!original.contains(piece)) Retire(*piece);
  }
}

// ---- The cascade

bool CJXQDFLR_RecipeGenerator::Run(Attempt& attempt) { return Run(attempt, GeneratorRows()); }

bool CJXQDFLR_RecipeGenerator::Run(Attempt& attempt, std::span<const GeneratorRow> rows) {
  RecognitionObserver* const observer = attempt.context().options.observer;
  NoteSubject(attempt.context(), attempt.section);
  SectionUndo undo(attempt);
  std::string skipped;
  const auto tell_skipped = [&] {
    if (!skipped.empty()) NoteDecision(attempt.context(), skipped);
  };
  for (const GeneratorRow& row : rows) {
    if (!TakesPart(row, attempt)) continue;
    const Worth worth = row.worth_trying(attempt);
    // Stop ends the whole cascade: later rows are not asked, no layer is made, and the section
    // gets no code.
    if (worth == Worth::kStop) return false;
    if (worth == Worth::kSkip) {
      if (observer) skipped.append(skipped.empty() ? "no sign of: " : ", ").append(row.name);
      continue;
    }

    // Both are set before the run because IsWorthFinerLook reads them while the generator works.
    attempt.row_ = &row;
    attempt.needs_finer_look = worth == Worth::kLookFiner;
    attempt.candidates.clear();
    if (row.run(attempt)) {
      tell_skipped();
      if (row.code != LRMode::kNone) attempt.section.SetAttr(attr::kLRMode, row.code);
      NoteDecision(attempt.context(), IsOnlyCut(row, attempt.recipe) ? "cut by: " + std::string(row.name)
                                                                     : std::string(row.name));
      return true;
    }
    if (observer) observer->RuleRefused(row.name);
    // The restore comes before the next row's worth_trying, which would otherwise judge a section
    // that is still cut.
    undo.Restore();
    // Only what the generator of figures has left over is of use to the caller.
    if (row.code != LRMode::kFigure) attempt.candidates.clear();
  }
  tell_skipped();
  // An empty section succeeds without a layer. Any other becomes a single one, and fails only if
  // that can't be made.
  return attempt.elements().empty() || MakeOneLayerOfAll(attempt);
}

}  // namespace layout

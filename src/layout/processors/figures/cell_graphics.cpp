/*
 * Reads graphics in table cells as text where most cells already hold drawn text. CountCells
 * gathers the numbers and the graphics, and AreLikelyText decides once for all tables together.
 * Then each graphic is checked for shape and place, rendered, read and judged. A reading that
 * passes replaces the graphic by a text block, while one that fails leaves the cell as it was. The
 * models are dereferenced without a check on the way, so Run has to test them first.
 */
#include "layout/processors/figures/cell_graphics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/input/glyph_ocr/character_cells.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"

namespace layout {
namespace {

using enum StructureType;
using Options = CJXQDFLR_RecognizeOptions;

// ---- Which cells?

struct CellGraphics {
  // Summed over all tables, not kept for each.
  int cells = 0;
  int cells_of_drawn_text = 0;
  StructureList figures;   // each alone in its cell
  StructureList detected;  // decorations, whatever else is in the cell
};

// Notes the figures of a cell up to the first drawn text. True if there was one.
bool FindFigureCells(CJXQDFLR_StructureElement& element, StructureList& figures) {
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    // Tables inside a cell are left out, so their text does not count for the cell around them.
    if (child->Is(kArtifacts) || child->Is(kTable)) continue;
    if (child->Is(kActualText)) return true;
    // A figure with siblings is not noted; the search goes into it instead.
    if (child->Is(kFigure) && element.Is(kTableCell) && Children(element).size() == 1) {
      figures.push_back(child);
    } else if (FindFigureCells(*child, figures)) {
      return true;
    }
  }
  return false;
}

// Unlike FindFigureCells this goes on past drawn text and may note several decorations in one
// cell. It notes those directly under the cell, which ReplaceCellGraphic relies on when it takes
// the owner for the cell.
void FindDetectedObjectCells(CJXQDFLR_StructureElement& element, StructureList& detected) {
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(kArtifacts) || child->Is(kTable)) continue;
    if (child->Is(kDecoration) && element.Is(kTableCell)) {
      detected.push_back(child);
    } else {
      FindDetectedObjectCells(*child, detected);
    }
  }
}

void CountCells(const CJXQDFLR_StructureElement& table_or_row, CellGraphics& graphics) {
  for (CJXQDFLR_StructureElement* child : Children(table_or_row)) {
    if (child->Is(kTableCell)) {
      ++graphics.cells;
      // Adds 1 for a cell with drawn text and 0 otherwise.
      graphics.cells_of_drawn_text += FindFigureCells(*child, graphics.figures);
      FindDetectedObjectCells(*child, graphics.detected);
    } else if (child->Is(kTable) || child->Is(kTableRow)) {
      CountCells(*child, graphics);
    }
  }
}

// Whether drawn text is so common that other graphics are likely to be text too.
bool AreLikelyText(const CellGraphics& graphics, size_t tables) {
  constexpr float kNearlyAll = 0.85f, kMostOfFew = 0.75f, kMostForDetected = 0.7f;
  constexpr int kFewCells = 10;
  if (graphics.cells == 0) return false;
  // Every table beyond the first takes one cell off the total: 18 of 21 cells in two tables give
  // 18 / 20 = 0.9. Without cells the function has returned above.
  const float share = static_cast<float>(graphics.cells_of_drawn_text) /
                      static_cast<float>(graphics.cells - static_cast<int>(tables) + 1);
  // Four of 5 cells, a share of 0.8, are enough in a small set; 16 of 20 are not.
  const bool for_figures = share > kNearlyAll || (graphics.cells <= kFewCells && share > kMostOfFew);
  // The one answer serves both lists: at a share of 0.72 a single decoration lets the lone figures
  // be read as well.
  return (!graphics.figures.empty() && for_figures) ||
         (!graphics.detected.empty() && share > kMostForDetected);
}

// ---- Is it a line of text, by its shape and place?

bool HasShapeOfText(const CJXQDFLR_StructureElement& element, const CJXQDFLR_Rect& box) {
  constexpr float kLeastSide = 3, kLongestSide = 400, kMostOblong = 15, kLeastHeightIfOblong = 5;
  // Also keeps the division below from a side of zero.
  if (!box.HasArea() || box.ShortSide() < kEpsilon) return false;
  if (element.Is(kDecoration)) return box.ShortSide() >= kLeastSide && box.LongSide() <= kLongestSide;
  // 150 by 10 is just within the ratio. 160 by 4 is too oblong and too low, while 160 by 6 passes
  // by its height.
  return box.LongSide() / box.ShortSide() <= kMostOblong || box.Height() >= kLeastHeightIfOblong;
}

bool IsRecognisableCellGraphic(const CJXQDFLR_StructureElement& element) {
  constexpr float kMarginInHeights = 2.5f;
  const CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  const CJXQDFLR_Rect box = BoxOf(element), page = context.GetPageRect();
  if (!element.IsLeaf() || Content(element).empty() || !HasShapeOfText(element, box)) return false;
  // A graphic 12 high has to keep 30 away from the top and bottom of the page. This holds for
  // images; paths are taken at the edge too.
  const float margin = kMarginInHeights * box.Height();
  const bool is_at_page_edge =
      margin > std::fabs(box.top - page.top) || margin > std::fabs(box.bottom - page.bottom);
  // Each content element must be a path or an image whose reading is not switched off. A single
  // one of another type rules out the whole graphic.
  return std::ranges::all_of(Content(element), [&](const CJXQDFLR_ContentElement* content) {
    if (content->IsPath()) return (context.options.line_ocr & Options::kLineOcrOffForPaths) == 0;
    return content->IsImage() && (context.options.line_ocr & Options::kLineOcrOffForImages) == 0 &&
           !is_at_page_edge;
  });
}

// ---- Reading

bool IsConfident(const LineReading& reading) {
  const std::vector<float>& confidences = reading.confidences;
  // The test for emptiness comes first because the mean would divide by zero and the minimum of an
  // empty range is undefined. Sizes must agree, so that there is one confidence for each
  // character.
  if (confidences.empty() || confidences.size() != reading.text.size() ||
      std::ranges::count(reading.text, CJXQDF_LineOCR_Module::kUnknown) > 0) {
    return false;
  }
  const float mean =
      std::accumulate(confidences.begin(), confidences.end(), 0.0f) / static_cast<float>(confidences.size());
  const float least = std::min(std::ranges::min(confidences), 1.0f);
  // The lower the mean, the better the worst character must be: a mean of 0.69 needs at least 0.45
  // from it, 0.75 needs 0.35, and from 0.8 on it no longer matters.
  return mean >= 0.685f && !(mean < 0.7f && least < 0.45f) && !(mean < 0.8f && least < 0.35f);
}

using Characters = std::vector<CJXQDFLR_ElementPart>;

std::optional<Characters> RecogniseCellGraphic(const CJXQDFLR_StructureElement& element,
                                               const ModelModules& models) {
  constexpr float kPixelsHigh = 25;
  const CJXQDFLR_Rect box = BoxOf(element);
  // A box 10 high is rendered at 2.5 times its size. The height is not zero here, since
  // HasShapeOfText has asked for an area.
  const float scale = kPixelsHigh / box.Height();
  const std::optional<ElementPicture> picture = RenderStructureElementToBitmap(element, box, scale);
  std::optional<CJXQ_DIBitmap> on_white = picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
  if (!on_white) return std::nullopt;
  std::optional<LineReading> reading = RecognizeTextLineWithBoxes(*on_white, *models.line_ocr);
  // All checks on the white picture have to come before it is moved into the call below.
  if (!reading || !AcceptSingleGlyphOcr(*on_white, *reading, *models.glyph_ocr) || !IsConfident(*reading)) {
    return std::nullopt;
  }
  const auto boxes =
      SplitGlyphBitmapIntoCells({std::move(*on_white), picture->x, picture->y}, scale, reading->spans);
  if (!boxes) return std::nullopt;
  // Works on the picture as rendered, as on_white has been moved from.
  return BuildOcrCharItems(picture->bitmap, Content(element), reading->text, *boxes);
}

// ---- Into the tree: the cell gets a text block of one line before whatever else it holds.

void ReplaceCellGraphic(CJXQDFLR_StructureElement& graphic, Characters characters) {
  CJXQDFLR_StructureElement& cell = *graphic.GetOwner();
  CJXQDFLR_RecognizeContext& context = cell.GetRecognizeContext();
  CJXQDFLR_StructureElement& text =
      NewLeaf(context, kActualText, TakeContentElements(graphic), ContentsKind::kTextRun);
  for (CJXQDFLR_ElementPart& character : characters) text.GetPartList().Add(std::move(character));
  const BlockOrientation orientation = cell.GetOrientation();
  CJXQDFLR_StructureElement& line = NewGroup(context, kLine, {&text}, ContentsKind::kFlow, orientation);
  StructureList children{&NewGroup(context, kSection, {&line}, ContentsKind::kFlow, orientation)};
  for (CJXQDFLR_StructureElement* other : TakeChildren(cell)) {
    // The graphic is left out of the new children before it is retired, so the cell does not keep
    // it.
    if (other != &graphic) children.push_back(other);
  }
  Retire(graphic);
  cell.GetContents().SetStructureChildren(std::move(children), ContentsKind::kFlow, orientation);
}

void RecogniseTableCells(CJXQDFLR_StructureElement& root, const ModelModules& models) {
  const StructureList tables = CollectDescendants(root, kTable, Nested::kToo);
  CellGraphics graphics;
  for (const CJXQDFLR_StructureElement* table : tables) CountCells(*table, graphics);
  // Without any lone figure the decorations are left alone as well.
  if (!AreLikelyText(graphics, tables.size()) || graphics.figures.empty()) return;
  // Both lists were filled before any cell is changed, so replacing a graphic does not disturb the
  // search.
  for (const StructureList* list : {&graphics.figures, &graphics.detected}) {
    for (CJXQDFLR_StructureElement* element : *list) {
      if (!IsRecognisableCellGraphic(*element)) continue;
      if (auto characters = RecogniseCellGraphic(*element, models)) {
        ReplaceCellGraphic(*element, std::move(*characters));
      }
    }
  }
}

}  // namespace

Status CJXQDFLR_ActualTextPostProcessor::Run(IJXQDFLR_CallBack* callback) {
  const Options& options = context().options;
  const ModelModules& models = ModelsOf(context());
  // With a model missing or reading switched off there is nothing to do, which is no failure. A
  // missing tree is one, but only when there would have been work.
  if (options.reduced_analysis || (options.line_ocr & Options::kLineOcrOff) ||
      options.glyph_text == GlyphTextSource::kNone || !models.line_ocr || !models.glyph_ocr) {
    return kFinished;
  }
  if (!context().result_root) return kFailure;
  return RunStages(state_->cursor, {[&] { RecogniseTableCells(*context().result_root, models); }}, callback);
}

}  // namespace layout

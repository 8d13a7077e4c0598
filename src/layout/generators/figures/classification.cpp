/*
 * Sorts the elements of a section into text, graphics that carry text, frames and painted areas.
 * All steps share one FigureParts: they take what they recognise out of `working` and add it to
 * another list, so each step sees what the earlier ones left. The last step looks at which lists
 * were filled, and either undoes the sorting or hands the graphics that carry text to the text or
 * to a figure.
 */
#include "layout/generators/figures/classification.h"

#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/generators/figures/figure_picture.h"
#include "layout/generators/figures/painted_runs.h"

namespace layout {

void ClassifyFigureContent(FigureParts& parts) {
  ExtractPathRunFrames(parts);
  SplitOffTextLikeElements(parts);
  ExtractTextBearingGraphics(parts);
  ExtractSinglePathFrames(parts);
  ExtractBackgroundComponents(parts);
  ExtractPageObjectDrawings(parts);
  SettleTextBearingElements(parts);
}

// ---- Text

void SplitOffTextLikeElements(FigureParts& parts) {
  AppendElements(
      parts.text_elements, TakeElementsIf(parts.working, [](const CJXQDFLR_ContentElement& element) {
        const ElementKind kind = element.GetKind();
        return element.IsText() || kind == ElementKind::kFormula || kind == ElementKind::kChemFormula ||
               (element.IsAnnotation() && IsLinkOrMarkupAnnotElement(element));
      }));
}

namespace {

// Splits a run of graphics into those that carry text, with small marks among them, and the others.
void ClassifyGraphicRun(ElementList run, float cell, ElementList& taken, ElementList& others) {
  // `run` is a copy, since elements are taken out of it below and what remains goes to `others`.
  constexpr float kLeastShareWithText = 0.2f, kSmallMark = 1.8f;  // in text sizes
  const auto has_text = [](const auto* element) { return HasPathOrImageParts(*element); };
  // One element with text among six is a share of 0.17 and leaves the whole run to `others`; two
  // among eight are 0.25 and go on.
  if (static_cast<float>(std::ranges::count_if(run, has_text)) / run.size() < kLeastShareWithText) {
    AppendElements(others, run);
    return;
  }
  const ElementList with_text = TakeElementsIf(run, HasPathOrImageParts);
  AppendElements(taken, with_text);
  const std::vector<float> sizes = CollectElementFontSizes(with_text);
  // With a mean text size of 10, a mark must be less than 18 both wide and high. Without any sizes
  // the grid's cell stands in for the text size.
  const float most = kSmallMark * (sizes.empty() ? cell : TrimmedMeanOfValues(sizes, 0.7f));
  AppendElements(taken, TakeElementsIf(run, [&](const CJXQDFLR_ContentElement& element) {
                   const CJXQDFLR_Rect box = BoxOf(element);
                   return box.Width() < most && box.Height() < most;
                 }));
  AppendElements(others, run);
}

}  // namespace

void ExtractTextBearingGraphics(FigureParts& parts) {
  SortInPaintingOrder(parts.working);
  if (std::ranges::none_of(parts.working, [](auto* element) { return HasPathOrImageParts(*element); }))
    return;
  ElementList taken, others;
  const ElementGroups runs = CollectPaintedRuns(
      parts.working,
      [](const auto& element) { return element.IsPath() || element.IsImage() || element.IsShading(); },
      others);
  for (const ElementList& run : runs) ClassifyGraphicRun(run, parts.grid().cell, taken, others);
  // `others` is dropped here without loss, because `working` still holds every element.
  if (taken.empty()) return;
  AppendElements(parts.text_bearing_elements, taken);
  parts.working = std::move(others);
}

// ---- Painted areas

namespace {

// Mostly covered, and by more than lines.
bool IsPaintedArea(const KeyBitmap& picture) {
  const ColorHistogram histogram = BuildColorHistogram(picture);
  const float covered = histogram.colored;
  // Written as a negation so that an empty histogram, whose share is not a number, is refused as
  // well.
  if (!(covered / histogram.total > 0.5f)) return false;
  const int graphics = histogram.CountWithAny(kGraphicChannel), rules = histogram.CountWithAny(kRuleChannel);
  // Of 800 coloured pixels, 760 with graphics and 200 with rules give 0.95 and 0.25, which passes.
  // With 400 rule pixels the share is 0.5, and the area passes only if every coloured pixel has
  // graphics.
  return graphics == histogram.colored || (rules / covered < 0.4f && graphics / covered > 0.9f);
}

}  // namespace

void ExtractBackgroundComponents(FigureParts& parts) {
  constexpr size_t kLeastPieces = 3;
  SortInPaintingOrder(parts.working);
  ElementList rest;
  const ElementGroups runs = CollectPaintedRuns(
      parts.working, [](const auto& element) { return element.IsPath() || element.IsImage(); }, rest);
  for (const ElementList& run : runs) {
    // Runs of one or two pieces are not rendered; their elements are withheld from the picture.
    const FigurePicture picture(parts.grid(), run.size() < kLeastPieces ? ElementSpan() : run);
    if (picture && IsPaintedArea(picture.picture())) {
      AppendElements(parts.background_elements, run);
      parts.AddComponent(parts.figures, ComponentKind::kBackground, run);
    } else {
      AppendElements(rest, run);
    }
  }
  // `rest` is shorter only if some run became a background. Otherwise `working` stays as it is,
  // though sorted.
  if (rest.size() < parts.working.size()) parts.working = std::move(rest);
}

// ---- The end

void SettleTextBearingElements(FigureParts& parts) {
  const bool has_text = !parts.text_elements.empty() || !parts.text_bearing_elements.empty();
  const int kinds = !parts.background_elements.empty() + !parts.frame_elements.empty() + has_text;
  // If all the content is of one kind, such as text alone, there is nothing to tell apart.
  // Leftovers in `working` prevent this.
  if (kinds == 1 && parts.working.empty()) {
    parts.Reset();
    return;
  }
  // The list is emptied here, and both branches below pass its elements on, so none of them is
  // lost.
  ElementList text_bearing = std::exchange(parts.text_bearing_elements, {});
  if (HasWtmhDecoration(parts.attempt.section) && parts.text_elements.empty() && !parts.working.empty() &&
      !text_bearing.empty()) {
    ElementList watermark = std::exchange(parts.working, {});
    AppendElements(watermark, text_bearing);
    // The copy into the background list must come before the next line, which moves the list away.
    AppendElements(parts.background_elements, watermark);
    parts.AddComponent(parts.figures, ComponentKind::kFigure, std::move(watermark));
  } else {
    AppendElements(parts.text_elements, text_bearing);
  }
}

}  // namespace layout

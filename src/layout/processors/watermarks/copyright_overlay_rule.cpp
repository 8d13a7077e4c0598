// "Copyright ..." printed faintly over the text, before or after everything else.

#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/watermarks/faint_line.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"

namespace layout {
namespace {

// The share of the line's ink that falls on other text.
float ShareOnText(const ExaminedLeaf& leaf, const ElementList& line, const ElementList& texts) {
  // Both pictures use the same grid, cut to the line's box, so equal coordinates mean the same
  // place on the page.
  const CJXQDFLR_PixelGrid grid{BoxOf(line), leaf.grid.cell};
  const LayerBitmap line_bitmap = CreateLayerBitmap(grid), text_bitmap = CreateLayerBitmap(grid);
  if (!line_bitmap || !text_bitmap) return 0;
  const KeyBitmap line_picture(*line_bitmap), text_picture(*text_bitmap);
  if (!RenderThumbnailColor(line_picture, grid, line) || !RenderThumbnailColor(text_picture, grid, texts))
    return 0;
  const int ink = BuildColorHistogram(line_picture).colored;
  int shared = 0;
  for (int y = 0; y < line_picture.height(); ++y) {
    for (int x = 0; x < line_picture.width(); ++x) {
      shared += BitmapRedAt(line_picture, x, y) > 0 && BitmapRedAt(text_picture, x, y) > 0;
    }
  }
  // A line without ink gets 0 instead of a division by zero. With 400 coloured pixels, 100 of them
  // shared, the result is 0.25, which is above the least share asked for below. A picture that
  // cannot be made also gives 0, and so no watermark.
  return ink > 0 ? static_cast<float>(shared) / static_cast<float>(ink) : 0;
}

}  // namespace

bool RecognizeCopyrightOverlay(ExaminedLeaf& leaf) {
  constexpr PaintingReach kReach{.from_start = 150, .from_end = 75, .to_edge = 9};
  constexpr float kLeastOnText = 0.2f;
  // Artifacts take part in the search for the line and in the test of its wording, but are removed
  // before anything is measured or marked. That can leave the line empty.
  const PaintedWithArtifacts all(leaf.context(), leaf.painted);
  std::optional<ElementList> line = FindFaintLine(leaf.page, all.elements, kReach);
  if (!line || ConcatElementText(*line).find(U"Copyright") == std::u32string::npos) return false;

  line = all.WithoutArtifacts(std::move(*line));
  ElementList texts = leaf.painted;
  // The line itself must not be among the other texts, or all its ink would fall on text.
  std::erase_if(texts, [&](auto* element) {
    return !element->IsText() || std::ranges::find(*line, element) != line->end();
  });
  if (line->empty() || !(ShareOnText(leaf, *line, texts) > kLeastOnText)) return false;
  MarkWatermark(leaf.element, {*line});
  return true;
}

}  // namespace layout

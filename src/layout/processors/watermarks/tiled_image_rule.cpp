// A watermark stamped as thousands of tiny images: a thin pattern over the text.

#include "layout/elements/element_factory.h"
#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/bitmap_runs.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {
namespace {

// The same limit applies to the whole content, to the tiny images and to a single run, so a leaf
// with 1500 tiles in two runs of 750 is not recognized.
constexpr size_t kFewestTiles = 1000;

bool IsTinyImage(const CJXQDFLR_ContentElement& element, float size) {
  if (!element.IsImage()) return false;
  const CJXQDFLR_Rect box = BoxOf(element);
  // An image exactly as wide and high as the given size still counts as tiny.
  return !(box.Width() > size || box.Height() > size);
}

// Little ink, and if it forms rules, these are thick.
bool LooksLikePattern(const CJXQDFLR_PixelGrid& grid, ElementSpan tiles) {
  // The share of neighbours need only be reached along one axis.
  constexpr float kMostInk = 0.33f, kLeastNeighbours = 0.1f;
  constexpr CJXQDFLR_ThumbnailOptions kOptions{.detail = true,
                                               .wide_tolerance = true,
                                               .segment_analysis = true,
                                               .text_rules = true,
                                               .underline_only = true};
  const TrimmedBitmap trimmed = CJXQDFLR_ThumbnailColourOrigin(grid, kOptions).RenderTrimmed(tiles);
  if (!trimmed) return false;
  const KeyBitmap picture(*trimmed.bitmap);
  const ColorHistogram histogram = BuildColorHistogram(picture);
  // Multiplying instead of dividing avoids a division by a total of 0. Of 1000 pixels, 300
  // coloured ones pass and 340 do not.
  if (static_cast<float>(histogram.colored) > kMostInk * static_cast<float>(histogram.total)) return false;

  const BitmapLineSet lines = FindBitmapLines(picture);
  // A picture without any lines passes at once; the ratios are asked for only when there are rows
  // or columns.
  if (RowLines(lines).empty() && ColumnLines(lines).empty()) return true;
  const std::optional<PerAxis<float>> neighbours = AdjacentIndexRatios(lines);
  return neighbours && (neighbours->x >= kLeastNeighbours || neighbours->y >= kLeastNeighbours);
}

}  // namespace

bool RecognizeTiledImageWatermark(ExaminedLeaf& leaf) {
  if (leaf.content.size() < kFewestTiles) return false;
  ElementList tiles, others;
  for (CJXQDFLR_ContentElement* element : leaf.content) {
    if (IsTinyImage(*element, leaf.grid.cell)) {
      tiles.push_back(element);
    } else if (element->IsText() || IsPathWithParts(*element)) {
      // Larger images and paths without parts go into neither list, so they cannot serve as the
      // content that a pattern lies over.
      others.push_back(element);
    }
  }
  if (tiles.size() < kFewestTiles) return false;
  for (const ElementList& run : GroupElementsByBridgedIndexRuns(tiles)) {
    if (run.size() < kFewestTiles) continue;
    const CJXQDFLR_Rect box = BoxOf(run);
    const auto lies_under = [&](const auto* element) { return BoxOf(*element).Intersects(box); };
    // The overlap is tested first, so a run that touches no text or path is never rendered. A leaf
    // without such content has no tiled watermark. The first run that passes ends the search.
    if (!std::ranges::any_of(others, lies_under) || !LooksLikePattern(leaf.grid, run)) continue;
    MarkWatermark(leaf.element, {run});
    return true;
  }
  return false;
}

}  // namespace layout

#pragma once

// How each kind of element is drawn into a thumbnail.

#include "base/function_ref.h"
#include "layout/elements/layers/thumbnail_sketch.h"

namespace layout {

// The most that a rule may be thick; negative for the default.
inline float LineTolerance(const CJXQDFLR_ThumbnailOptions& options, const CJXQDFLR_PixelGrid& grid) {
  if (!options.detail) return -1;
  return options.wide_tolerance ? 2 * grid.cell : grid.cell;
}

// ---- What is one box

InkClass InkOfRect(const CJXQDFLR_Rect& rect, float tolerance = -1);
// Characters that were recognised in a picture or a drawing.
InkClass InkOfRecognisedText(const CJXQDFLR_ContentElement& element,
                             const CJXQDFLR_ThumbnailOptions& options);
// Returns the ink of what is not looked at at all.
InkClass DefaultInk(const CJXQDFLR_ContentElement& element);
// Returns the ink of what is neither text nor path.
InkClass InkOfKind(const CJXQDFLR_ContentElement& element, const CJXQDFLR_ThumbnailOptions& options,
                   const CJXQDFLR_PixelGrid& grid);

// ---- Paths

// The strip inside `rect` along one of its sides.
CJXQDFLR_Rect EdgeStrip(const CJXQDFLR_Rect& rect, Side side, float thickness);

// The segments, and then the shapes, each with its index among those.
void ForEachPathPart(const CJXQDFLR_PathElement& path,
                     base::FunctionRef<void(int index, const CJXQDFLR_Rect& rect)> visit);
void DrawPathParts(const CJXQDFLR_PathElement& path, float tolerance, ThumbnailSketch& sketch);

// ---- The close look. `place` is that of the whole element.

// Returns false when a typed corner sticks out of the sketch.
bool DrawOriginText(const CJXQDFLR_TextElement& text, const GridPlace& place,
                    const CJXQDFLR_ThumbnailOptions& options, ThumbnailSketch& sketch);
void DrawOriginPath(const CJXQDFLR_PathElement& path, const GridPlace& place,
                    const CJXQDFLR_ThumbnailOptions& options, ThumbnailSketch& sketch);

}  // namespace layout

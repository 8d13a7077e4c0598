#pragma once

// What the ways of drawing each kind of element draw on. Only those who add such a way need this.

#include <optional>
#include <vector>

#include "layout/elements/layers/layer_bitmap.h"
#include "layout/elements/layers/thumbnail_profile.h"

namespace layout {

struct CJXQDFLR_ThumbnailParams {
  // The bounds are empty for a grid that gets no bitmap.
  static CJXQDFLR_ThumbnailParams WholeGrid(const CJXQDFLR_PixelGrid& grid) {
    return {grid, PixelsOfGrid(grid).value_or(PixelRect{})};
  }

  // Returns nothing for a box that misses the grid, or that sticks out of the bounds within it.
  std::optional<GridPlace> BoxInside(const CJXQDFLR_Rect& rect) const {
    return BoxInside(rect, ClipRectToGrid(grid, rect));
  }
  // `box` has the pixels of the grid under `rect`.
  std::optional<GridPlace> BoxInside(const CJXQDFLR_Rect& rect, const std::optional<PixelRect>& box) const {
    return box && bounds.Contains(*box) ? std::optional(GridPlace{rect, *box}) : std::nullopt;
  }

  CJXQDFLR_PixelGrid grid;
  PixelRect bounds;  // the part of the grid that the picture shows
};

class ThumbnailSketch {
 public:
  explicit ThumbnailSketch(const CJXQDFLR_ThumbnailParams& params,
                           CJXQDFLR_ThumbnailColourProfile* profile = nullptr)
      : params_(params), cells_(params.grid), profile_(profile) {}

  void ReserveStrokes(size_t count) { strokes_.reserve(count); }

  const CJXQDFLR_ThumbnailParams& params() const { return params_; }
  CJXQDFLR_ThumbnailColourProfile* profile() const { return profile_; }
  std::optional<GridPlace> BoxInside(const CJXQDFLR_Rect& rect) const {
    return params_.BoxInside(rect, cells_.Under(rect));
  }

  // The pixels are charged to the budget of the element's page; once that is spent nothing is painted.
  void PaintBox(const CJXQDFLR_ContentElement& element, InkClass ink, const PixelRect& box);
  // Tells the profile of the record's colour, and that `covered` has been drawn on.
  void Report(const CJXQDFLR_ContentElement& element, CJXQDFLR_ThumbnailColourRecord record,
              const CJXQDFLR_Rect& covered);
  // Does both, for what is one box.
  void Draw(const CJXQDFLR_ContentElement& element, InkClass ink, const GridPlace& place, int index = 0);

  const std::vector<KeyStroke>& strokes() const { return strokes_; }
  std::vector<KeyStroke> TakeStrokes() { return std::move(strokes_); }

 private:
  const CJXQDFLR_ThumbnailParams params_;
  const GridCells cells_;
  CJXQDFLR_ThumbnailColourProfile* const profile_;
  std::vector<KeyStroke> strokes_;
};

}  // namespace layout

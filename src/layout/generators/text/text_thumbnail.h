#pragma once

// A small picture of a section's text, one pixel as large as the type. Each text is drawn as its core, a
// narrow stripe, so lines with wide spacing leave blank rows between them, and a stripe crossed by another is
// brighter.

#include <memory>
#include <optional>

#include "layout/basics/orientation.h"
#include "layout/elements/layers/thumbnail_color.h"

namespace layout {

// For horizontal lines, and for vertical ones. `frame` is that of the whole block.
class CJXQDFLR_ThumbnailColourBaseline : public CJXQDFLR_ThumbnailColour {
 public:
  CJXQDFLR_ThumbnailColourBaseline(const CJXQDFLR_PixelGrid& grid, const ReadingFrame& frame)
      : CJXQDFLR_ThumbnailColour(grid), frame_(frame) {}

 protected:
  bool Draw(const CJXQDFLR_ContentElement& element, ThumbnailSketch& sketch) const override;
  CJXQDFLR_Rect RectOf(const CJXQDFLR_ContentElement& element) const override;

  const ReadingFrame& frame() const { return frame_; }

 private:
  const ReadingFrame frame_;
};

class CJXQDFLR_ThumbnailColourWM final : public CJXQDFLR_ThumbnailColourBaseline {
 public:
  using CJXQDFLR_ThumbnailColourBaseline::CJXQDFLR_ThumbnailColourBaseline;

 private:
  CJXQDFLR_Rect RectOf(const CJXQDFLR_ContentElement& element) const override;
};

class TextThumbnail {
 public:
  TextThumbnail(const CJXQDFLR_PixelGrid& grid, const ReadingFrame& frame);

  // Draws these. False when none of them can be seen.
  bool Render(ElementSpan text);

  KeyBitmap picture() const { return picture_ ? KeyBitmap(*picture_) : KeyBitmap(); }
  float cell() const { return color_->params().grid.cell; }
  const ReadingFrame& frame() const { return frame_; }

  // The box in page space by which an element was or would be drawn, and its pixels in the picture, of which
  // some may lie outside.
  std::optional<GridPlace> LocateElement(const CJXQDFLR_ContentElement& element) const;

  // The picture cut where blank lines of pixels run through it along the lines of text.
  std::vector<PixelRect> MakeLineStrips() const;

 private:
  const ReadingFrame frame_;
  std::unique_ptr<CJXQDFLR_ThumbnailColour> color_;
  LayerBitmap picture_;
  PixelPoint offset_;  // of its corner in the grid
  CJXQDFLR_IntRangeSet bands_;
};

// ---- Graphics, as those see them who look for marks and frames among them

// By their rulings: filled frames, grids and rows of dashes are taken apart.
class BorderThumbnail final : public CJXQDFLR_ThumbnailColourOrigin {
 public:
  explicit BorderThumbnail(const CJXQDFLR_PixelGrid& grid);
};
TrimmedBitmap RenderBorderThumbnail(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                                    CJXQDFLR_ThumbnailColourProfile* profile = nullptr);

}  // namespace layout

#pragma once

// Draws elements into a key-colour picture, the thumbnail of a region, and finds them in it again.
//
// Most callers want one of the functions at the end. A generator that draws in a way of its own derives from
// one of the classes and overrides Draw and RectOf.

#include <map>
#include <optional>

#include "layout/elements/element_kind.h"
#include "layout/elements/layers/thumbnail_sketch.h"

namespace layout {

// Each element is one box, but for paths that are several rules. Text is red, a rule blue, the rest green.
class CJXQDFLR_ThumbnailColour {
 public:
  explicit CJXQDFLR_ThumbnailColour(const CJXQDFLR_PixelGrid& grid, Measure measure = Measure::kGlyphs);
  virtual ~CJXQDFLR_ThumbnailColour() = default;

  // What sticks out of the bounds is neither drawn nor found. They are at first the whole grid, and then
  // those of the picture that was rendered last.
  const CJXQDFLR_ThumbnailParams& params() const { return params_; }
  void SetBounds(const PixelRect& bounds) { params_.bounds = bounds; }

  // Clears the picture first; its corner is that of the grid. False for an empty view.
  bool Render(const KeyBitmap& picture, ElementSpan elements,
              CJXQDFLR_ThumbnailColourProfile* profile = nullptr);
  // Returns null without elements, and for a grid that gets no bitmap.
  TrimmedBitmap RenderTrimmed(ElementSpan elements, CJXQDFLR_ThumbnailColourProfile* profile = nullptr);
  // Returns what they would paint.
  std::vector<KeyStroke> Sketch(ElementSpan elements,
                                CJXQDFLR_ThumbnailColourProfile* profile = nullptr) const;
  // The same for one, whatever the bounds are. Nothing when it cannot be drawn.
  std::optional<std::vector<KeyStroke>> RenderElementAlone(const CJXQDFLR_ContentElement& element) const;

  std::optional<GridPlace> GetElementRects(const CJXQDFLR_ContentElement& element) const;
  // The same box, but for a path of several rules the one around these.
  virtual std::optional<PixelRect> GetElementPixelBox(const CJXQDFLR_ContentElement& element) const;

  // Judges a layer that has been cut from the picture by its ranges if it has any, else by whether it shows
  // the element's colour wherever the element paints.
  bool LayerContainsElement(const CJXQDFLR_SectRecipeLayer& layer,
                            const CJXQDFLR_ContentElement& element) const;
  // Takes those out of `elements`. Both lists keep their order.
  ElementList SplitByLayer(const CJXQDFLR_SectRecipeLayer& layer, ElementList& elements) const;

 protected:
  // Returns false for an element that has no place in the sketch.
  virtual bool Draw(const CJXQDFLR_ContentElement& element, ThumbnailSketch& sketch) const;
  // The box by which the element is drawn and found.
  virtual CJXQDFLR_Rect RectOf(const CJXQDFLR_ContentElement& element) const;

  Measure measure() const { return measure_; }

 private:
  CJXQDFLR_ThumbnailParams params_;
  Measure measure_;
};

using IJXQDFLR_ThumbnailColour = CJXQDFLR_ThumbnailColour;

using KindZoom = std::map<ElementKind, float>;

// Draws text smaller or larger, by its factor in `zoom`. Of the other kinds only paths can be rules.
class CJXQDFLR_ThumbnailColourZoom final : public CJXQDFLR_ThumbnailColour {
 public:
  CJXQDFLR_ThumbnailColourZoom(const CJXQDFLR_PixelGrid& grid, Measure measure, const KindZoom& zoom);

 private:
  bool Draw(const CJXQDFLR_ContentElement& element, ThumbnailSketch& sketch) const override;
  CJXQDFLR_Rect RectOf(const CJXQDFLR_ContentElement& element) const override;

  std::optional<float> text_factor_;
};

// Looks into texts and paths, as closely as the options say, and reports every piece to the profile.
class CJXQDFLR_ThumbnailColourOrigin : public CJXQDFLR_ThumbnailColour {
 public:
  explicit CJXQDFLR_ThumbnailColourOrigin(const CJXQDFLR_PixelGrid& grid,
                                          const CJXQDFLR_ThumbnailOptions& options = {})
      : CJXQDFLR_ThumbnailColour(grid), options_(options) {}

  std::optional<PixelRect> GetElementPixelBox(const CJXQDFLR_ContentElement& element) const override;

 protected:
  bool Draw(const CJXQDFLR_ContentElement& element, ThumbnailSketch& sketch) const override;

 private:
  CJXQDFLR_ThumbnailOptions options_;
};

// Scales the rectangle about its centre. A factor that is not positive halves it.
CJXQDFLR_Rect ZoomRect(float factor, const CJXQDFLR_Rect& rect);

// ---- One picture, by the close look

bool RenderThumbnailColor(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                          const CJXQDFLR_ThumbnailOptions& options = {},
                          CJXQDFLR_ThumbnailColourProfile* profile = nullptr);
TrimmedBitmap RenderElementsToTrimmedBitmap(const CJXQDFLR_PixelGrid& grid, ElementSpan elements);

// ---- By the plain look, text cut to the height of its font

bool RenderThumbnailColorPlain(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
                               ElementSpan elements);

}  // namespace layout

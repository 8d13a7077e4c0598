#pragma once

// Draws the objects of one page, form, glyph, pattern cell or soft mask onto one device. What is nested
// in them is drawn by a child status.
//
// The walk, colours, paths and forms are in render_status.cpp; the rest is in text_renderer.cpp,
// type3_text.cpp, transparency_groups.cpp, soft_mask.cpp, shading_renderer.cpp and tiling_renderer.cpp.

#include <memory>
#include <span>

#include "pdf/page/page_object.h"
#include "pdf/render/page/applied_clip.h"
#include "pdf/render/page/render_setup.h"

class IJXQ_Pause;
struct CJXQPDF_Type3Glyph;

class CJXQPDF_RenderStatus {
 public:
  // Leaves the device's clip as it found it when it goes.
  CJXQPDF_RenderStatus(pdf::RenderRun& run, CJXQ_RenderDevice& device, const pdf::RenderSetup& setup);
  ~CJXQPDF_RenderStatus();

  // Every `matrix` in this class leads from the space of the objects to the device.
  void DrawObjectList(const CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix);
  // Draws an object with its optional content, clip and transparency.
  void DrawOneObject(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix);
  // The same, but an image may pause: true while the call must be repeated.
  bool ContinueObject(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix, IJXQ_Pause* pause);
  // Draws an object without all that.
  void DrawObjectByType(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix);
  void DrawType3Text(const std::shared_ptr<CJXQPDF_Font>& font, float font_size,
                     std::span<const pdf::TextItem> items, const CJXQ_Matrix& text_to_device,
                     const pdf::Paint& paint);

  // The device's clip box in the space of the objects, with room for what is drawn beside their boxes.
  CJXQ_FloatRect VisibleArea(const CJXQ_Matrix& matrix) const;

  // Returns what the object is filled or stroked with, after inheritance.
  pdf::Paint GetPaint(const CJXQPDF_PageObject& object, pdf::PaintUse use, const CJXQ_Matrix& matrix) const;
  // A plain paint as the colour scheme shows it on an object of that type.
  pdf::Argb GetFillColor(const pdf::Paint& paint, pdf::PageObjectType type) const;
  pdf::Argb GetStrokeColor(const pdf::Paint& paint, pdf::PageObjectType type) const;
  // Covers all of `area` that the clip leaves with the paint's pattern.
  void DrawPatternColorObject(const pdf::Paint& paint, const CJXQ_IntRect& area);
  // Returns null without a transfer function, and for the identity.
  std::shared_ptr<const CJXQPDF_TransferTables> GetTransferTables(const CJXQPDF_PageObject& object) const;
  // Does to a picture what the colour schemes with only two colours ask for.
  void ApplyColorScheme(CJXQ_DIBitmap& bitmap) const;

  pdf::RenderRun& run() const { return run_; }
  CJXQ_RenderDevice& device() const { return device_; }
  const pdf::RenderSetup& setup() const { return setup_; }
  const CJXQPDF_RenderOptions& options() const { return setup_.options; }

 private:
  bool BeginObject(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix);
  CJXQ_IntRect GetClippedDeviceRect(const CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix) const;

  void DrawPathObject(const CJXQPDF_PathObject& path, const CJXQ_Matrix& matrix);
  void DrawWithPattern(const pdf::Paint& paint, const CJXQ_PathData& path, const CJXQ_Matrix& path_to_device,
                       pdf::FillRule rule, const CJXQ_StrokeStyleData* stroke);
  const CJXQ_StrokeStyleData& GetStrokeStyle(const CJXQPDF_PageObject& object) const;
  void DrawFormObject(const CJXQPDF_FormObject& form, const CJXQ_Matrix& matrix);
  void DrawImageObject(const CJXQPDF_ImageObject& image, const CJXQ_Matrix& matrix);

  void DrawTextObject(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix);
  void DrawTextAsPaths(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix, const pdf::Paint* fill,
                       const pdf::Paint* stroke);
  bool IsTextScaledDown(const CJXQ_Matrix& matrix) const;
  void DrawType3Content(const CJXQPDF_Type3Glyph& glyph, const CJXQ_Matrix& matrix, const pdf::Paint& paint);

  // Returns false if the object needs no group and is yet to be drawn.
  bool DrawWithGroup(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix);
  void KnockOut(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix, const CJXQ_DIBitmap& initial);
  std::unique_ptr<CJXQ_DIBitmap> BuildSoftMask(const CJXQPDF_Dictionary& dictionary, const CJXQ_IntRect& rect,
                                               const CJXQ_Matrix& matrix);

  void ProcessShading(const CJXQPDF_ShadingObject& object, const CJXQ_Matrix& matrix);
  void DrawShading(CJXQPDF_ShadingPattern& shading, const CJXQ_Matrix& shading_to_device,
                   const CJXQ_IntRect& area, float opacity);
  void DrawTilingPattern(CJXQPDF_TilingPattern& pattern, const pdf::Paint& paint, const CJXQ_IntRect& area);

  pdf::RenderRun& run_;
  CJXQ_RenderDevice& device_;
  const pdf::RenderSetup setup_;
  pdf::AppliedClip clip_;
  base::WorkBudget* const outer_budget_;  // the device's before this status
  std::unique_ptr<CJXQPDF_ImageRenderer> unfinished_image_;
};

// Returns false for a matrix that flattens everything.
inline bool IsMatrixDrawable(const CJXQ_Matrix& m) {
  return (m.a != 0 && m.d != 0) || (m.b != 0 && m.c != 0);
}

namespace pdf {

// The colour that an array of components names, such as a backdrop; black if it names none.
Argb OpaqueColorOf(const CJXQPDF_ColorSpace& space, const CJXQPDF_Array& components);

// Boxes that only touch count.
inline bool IsInView(const CJXQ_FloatRect& box, const CJXQ_FloatRect& view) {
  return !(box.left > view.right || box.right < view.left || box.bottom > view.top || box.top < view.bottom);
}

}  // namespace pdf

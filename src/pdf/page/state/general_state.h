#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/geometry.h"
#include "base/shared_record.h"
#include "graphics/bitmap/blend_modes.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

enum class RenderIntent : std::uint8_t {
  RelativeColorimetric = 0,
  AbsoluteColorimetric = 1,
  Saturation = 2,
  Perceptual = 3,
};

}  // namespace pdf

// What an ExtGState dictionary sets besides the stroke style and the font. PDF objects are borrowed
// from the document and may be null.
struct CJXQPDF_ExtGStateData {
  // Unknown names blend normally; absurdly long ones change nothing.
  void SetBlendMode(std::string_view name);
  // Returns whether one ExtGState resource can stand for both.
  bool IsEqual(const CJXQPDF_ExtGStateData& other) const;

  std::string blend_mode_name = "Normal";
  BlendType blend_mode = BlendType::Normal;
  float stroke_alpha = 1;
  float fill_alpha = 1;
  CJXQPDF_Dictionary* soft_mask = nullptr;
  CJXQ_Matrix soft_mask_matrix{0, 0, 0, 0, 0, 0};  // the CTM when the soft mask was set
  CJXQPDF_Object* transfer_function = nullptr;     // "TR2", else "TR"; null for a name

  pdf::RenderIntent render_intent = pdf::RenderIntent::RelativeColorimetric;
  bool stroke_adjust = false;
  bool alpha_is_shape = false;
  bool text_knockout = false;
  bool stroke_overprint = false;
  bool fill_overprint = false;
  int overprint_mode = 0;
  CJXQPDF_Object* black_generation = nullptr;
  CJXQPDF_Object* undercolor_removal = nullptr;
  CJXQPDF_Object* halftone = nullptr;
  float flatness = 1;
  float smoothness = 0;

  CJXQPDF_Dictionary* dictionary = nullptr;  // the ExtGState applied last
  CJXQ_Matrix matrix;                        // and the CTM at that time
};

class CJXQPDF_GeneralState : public base::SharedRecord<CJXQPDF_ExtGStateData> {
 public:
  void SetRenderIntent(std::string_view name);

  // These answer the defaults when the handle is null.
  float GetFillAlpha() const { return IsNull() ? 1.0f : (*this)->fill_alpha; }
  float GetStrokeAlpha() const { return IsNull() ? 1.0f : (*this)->stroke_alpha; }
  BlendType GetBlendMode() const { return IsNull() ? BlendType::Normal : (*this)->blend_mode; }
};

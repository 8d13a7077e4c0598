#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "base/shared_record.h"
#include "pdf/page/color/color.h"

namespace pdf {

// Stands for a colour value of a colour that has no RGB equivalent, such as a shading pattern.
inline constexpr std::uint32_t kNoColorValue = 0xFFFFFFFF;

}  // namespace pdf

// A new record has no colour spaces: its colours are inherited, as in a Type 3 glyph.
struct CJXQPDF_ColorStateData {
  CJXQPDF_Color fill_color;
  CJXQPDF_Color stroke_color;
  std::uint32_t fill_value = 0;  // the colour as 0x00BBGGRR, or kNoColorValue
  std::uint32_t stroke_value = 0;
};

class CJXQPDF_ColorState : public base::SharedRecord<CJXQPDF_ColorStateData> {
 public:
  // A null space keeps the present one, DeviceGray if there is none. Too few components change only the
  // space.
  void SetFillColor(pdf::ColorSpacePtr space, std::span<const float> components);
  void SetStrokeColor(pdf::ColorSpacePtr space, std::span<const float> components);
  // Another space starts with its initial colour.
  void SetFillColorSpace(pdf::ColorSpacePtr space);
  void SetStrokeColorSpace(pdf::ColorSpacePtr space);
  // The components colour an uncoloured tiling pattern.
  void SetFillPattern(std::shared_ptr<CJXQPDF_Pattern> pattern, std::span<const float> components);
  void SetStrokePattern(std::shared_ptr<CJXQPDF_Pattern> pattern, std::span<const float> components);
  // Sets black in DeviceGray, for filling and stroking.
  void ResetToDefault();
};

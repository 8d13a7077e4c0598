#pragma once

// The colour spaces that are defined by a few numbers of colorimetry.

#include <array>

#include "base/geometry.h"
#include "pdf/core/functions/function.h"
#include "pdf/page/color/color_space.h"

// Shown as plain grey: white point and gamma are not applied.
class CJXQPDF_CalGray final : public CJXQPDF_ColorSpace {
 public:
  CJXQPDF_CalGray() : CJXQPDF_ColorSpace(ColorSpaceFamily::CalGray, 1) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;
  bool RGBToComponents(const pdf::Rgb& color, std::span<float> components) const override;
  void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples, pdf::LinePurpose) const override;

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;
};

// Single colours are calibrated; images are shown as plain RGB.
class CJXQPDF_CalRGB final : public CJXQPDF_ColorSpace {
 public:
  CJXQPDF_CalRGB() : CJXQPDF_ColorSpace(ColorSpaceFamily::CalRGB, 3) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;
  bool RGBToComponents(const pdf::Rgb& color, std::span<float> components) const override;
  void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples, pdf::LinePurpose) const override;

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;

  CJXQ_Vector3 gamma_{1, 1, 1};
  CJXQ_Matrix3x3 to_xyz_{{1, 0, 0, 0, 1, 0, 0, 0, 1}};
  CJXQ_Matrix3x3 xyz_to_linear_rgb_;
};

// L*a*b*, always taken relative to daylight white.
class CJXQPDF_LabCS final : public CJXQPDF_ColorSpace {
 public:
  CJXQPDF_LabCS() : CJXQPDF_ColorSpace(ColorSpaceFamily::Lab, 3) {}

  pdf::ComponentRange DefaultComponent(int index) const override;
  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;
  uint8_t ComponentToSample(int index, float value) const override;

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;
  float SampleToComponent(int index, uint8_t sample) const override;

  std::array<pdf::Interval, 3> ranges_{{{0, 100}, {-100, 100}, {-100, 100}}};
};

namespace pdf {

// L* from 0 to 100 fills a byte; a* and b* have their zero at 128.
uint8_t LabComponentToSample(int index, float value);

}  // namespace pdf

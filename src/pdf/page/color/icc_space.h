#pragma once

#include <vector>

#include "pdf/core/functions/function.h"
#include "pdf/page/color/color_space.h"

namespace host {
class IccTransform;
}

// Colours by an embedded profile, or by the alternate space where the profile is of no use.
class CJXQPDF_ICCBasedCS final : public CJXQPDF_ColorSpace {
 public:
  CJXQPDF_ICCBasedCS() : CJXQPDF_ColorSpace(ColorSpaceFamily::ICCBased, 0) {}

  pdf::ComponentRange DefaultComponent(int index) const override;
  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;
  std::optional<std::array<float, 4>> ComponentsToCMYK(std::span<const float> components) const override;
  void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples, pdf::LinePurpose) const override;
  uint8_t ComponentToSample(int index, float value) const override;

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;
  const host::IccTransform* GetTransform() const;

  std::shared_ptr<const CJXQPDF_IccProfile> profile_;  // null unless it has the space's components
  pdf::ColorSpacePtr alternate_;                       // never null, and of the same number of components
  std::vector<pdf::Interval> lab_ranges_;              // only for a Lab profile
};

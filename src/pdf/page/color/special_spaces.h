#pragma once

// The colour spaces that express their colours in another space.

#include <memory>

#include "pdf/core/functions/function.h"
#include "pdf/page/color/color_space.h"

class CJXQPDF_IndexedCS final : public CJXQPDF_ColorSpace {
 public:
  CJXQPDF_IndexedCS() : CJXQPDF_ColorSpace(ColorSpaceFamily::Indexed, 1) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;
  uint8_t ComponentToSample(int index, float value) const override;
  const CJXQPDF_ColorSpace* GetBaseSpace() const override { return base_.get(); }

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;
  float SampleToComponent(int, uint8_t sample) const override { return sample; }

  pdf::ColorSpacePtr base_;
  int highest_index_ = 0;
  base::Bytes table_;
};

namespace pdf {

// Amounts of named inks, which a tint transform turns into a colour of the alternate space.
class TintSpace : public CJXQPDF_ColorSpace {
 public:
  ComponentRange DefaultComponent(int) const final { return {.initial = 1}; }

 protected:
  using CJXQPDF_ColorSpace::CJXQPDF_ColorSpace;

  // Leaves null what is unusable.
  void LoadAlternateAndTransform(CJXQPDF_Document& document, const CJXQPDF_Array& array);
  std::optional<Rgb> TransformTints(std::span<const float> tints) const;

  ColorSpacePtr alternate_;
  std::unique_ptr<CJXQPDF_Function> transform_;
};

}  // namespace pdf

class CJXQPDF_SeparationCS final : public pdf::TintSpace {
 public:
  CJXQPDF_SeparationCS() : TintSpace(ColorSpaceFamily::Separation, 1) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;
};

class CJXQPDF_DeviceNCS final : public pdf::TintSpace {
 public:
  CJXQPDF_DeviceNCS() : TintSpace(ColorSpaceFamily::DeviceN, 0) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override {
    return TransformTints(components);
  }

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;
};

// The pattern counts as one component, after those of the base space.
class CJXQPDF_PatternCS final : public CJXQPDF_ColorSpace {
 public:
  static constexpr int kMaxBaseComponents = 16;

  CJXQPDF_PatternCS() : CJXQPDF_ColorSpace(ColorSpaceFamily::Pattern, 1) {}

  // Missing components of the base space are 0.
  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override;
  const CJXQPDF_ColorSpace* GetBaseSpace() const override { return base_.get(); }

 private:
  bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) override;

  pdf::ColorSpacePtr base_;
};

#pragma once

#include <optional>
#include <span>

#include "pdf/core/functions/component_scratch.h"
#include "pdf/page/color/fwd.h"

// One colour as page content states it: a space and components in it, or a pattern with the components
// that an uncoloured tile is painted in. A plain value; it is empty until a space is set.
class CJXQPDF_Color {
 public:
  CJXQPDF_Color() = default;
  explicit CJXQPDF_Color(pdf::ColorSpacePtr space) { SetColorSpace(std::move(space)); }

  // Another space starts with its initial colour; the same space keeps the value.
  void SetColorSpace(pdf::ColorSpacePtr space);
  // The call is ignored for pattern colours and when there are fewer values than the space has components.
  void SetComponents(std::span<const float> components);
  // Changes to the stock Pattern space unless the space is a Pattern space. Ignored with more than
  // sixteen components.
  void SetPatternValue(std::shared_ptr<CJXQPDF_Pattern> pattern, std::span<const float> components);

  const pdf::ColorSpacePtr& space() const { return space_; }
  // A pattern colour has the components in the base space, often none.
  std::span<const float> components() const { return components_; }

  // The components of a pattern colour; none for other colours.
  std::span<const float> GetPatternComponents() const;

  std::optional<pdf::Rgb8> GetRGB() const;

  bool IsPattern() const;
  const std::shared_ptr<CJXQPDF_Pattern>& GetPattern() const { return pattern_; }

  // Returns whether both have the same space object and the same value. An empty colour equals nothing.
  bool IsEqual(const CJXQPDF_Color& other) const;

 private:
  pdf::ColorSpacePtr space_;
  std::shared_ptr<CJXQPDF_Pattern> pattern_;
  ComponentScratch components_;
};

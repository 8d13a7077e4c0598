/*
 * Keeps a colour's space, pattern and components in step. Setting a space sizes the components,
 * and SetComponents only overwrites that many, so the space has to come first. GetRGB asks the
 * space anew on each call and stores nothing.
 */
#include "pdf/page/color/color.h"

#include <algorithm>

#include "pdf/page/color/special_spaces.h"

void CJXQPDF_Color::SetColorSpace(pdf::ColorSpacePtr space) {
  // Spaces are compared by address: an equal space loaded as another object resets the colour.
  if (space == space_) return;
  space_ = std::move(space);
  pattern_.reset();
  const int count = space_ && !IsPattern() ? space_->component_count() : 0;
  components_ = ComponentScratch(count);
  for (int i = 0; i < count; ++i) components_[i] = space_->DefaultComponent(i).initial;
}

void CJXQPDF_Color::SetComponents(std::span<const float> components) {
  // Surplus values are ignored.
  if (IsPattern() || components.size() < components_.size()) return;
  std::copy_n(components.begin(), components_.size(), components_.begin());
}

void CJXQPDF_Color::SetPatternValue(std::shared_ptr<CJXQPDF_Pattern> pattern,
                                    std::span<const float> components) {
  // Checked before anything changes, so a refused call leaves the colour as it was.
  if (components.size() > CJXQPDF_PatternCS::kMaxBaseComponents) return;
  ComponentScratch copy(components.size());  // `components` may be our own
  std::ranges::copy(components, copy.begin());
  if (!IsPattern()) space_ = GetStockColorSpace(ColorSpaceFamily::Pattern);
  pattern_ = std::move(pattern);
  components_ = std::move(copy);
}

std::optional<pdf::Rgb8> CJXQPDF_Color::GetRGB() const {
  const std::optional<pdf::Rgb> color = space_ ? space_->ComponentsToRGB(components_) : std::nullopt;
  if (!color) return std::nullopt;
  return pdf::ToRgb8(*color);
}

std::span<const float> CJXQPDF_Color::GetPatternComponents() const {
  return IsPattern() ? components() : std::span<const float>();
}

bool CJXQPDF_Color::IsPattern() const { return space_ && space_->family() == ColorSpaceFamily::Pattern; }

bool CJXQPDF_Color::IsEqual(const CJXQPDF_Color& other) const {
  // Patterns too are compared by address, components by value.
  return space_ && space_ == other.space_ && pattern_ == other.pattern_ &&
         std::ranges::equal(components_, other.components_);
}

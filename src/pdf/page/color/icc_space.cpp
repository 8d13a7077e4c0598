/*
 * Turns colours and image lines of an ICC-based space into RGB, through the embedded profile's
 * transform or else through an alternate space. LoadFromArray settles the component count first,
 * then drops a profile or replaces an alternate that disagrees with it, so the converting methods
 * can rely on alternate_ once loading has succeeded. They ask GetTransform on each call, and null
 * sends them to the alternate.
 */
#include "pdf/page/color/icc_space.h"

#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/color/calibrated_spaces.h"
#include "pdf/page/color/icc_profile.h"
#include "services/host_codecs.h"

namespace {

std::vector<pdf::Interval> ReadLabRanges(const CJXQPDF_Array* range) {
  if (!range) return {{0, 100}, {-128, 127}, {-128, 127}};
  return {pdf::IntervalAt(*range, 0), pdf::IntervalAt(*range, 1), pdf::IntervalAt(*range, 2)};
}

}  // namespace

bool CJXQPDF_ICCBasedCS::LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) {
  const CJXQPDF_Stream* stream = array.GetStreamAt(1);
  if (!stream) return false;
  const CJXQPDF_Dictionary& dictionary = *stream->GetDict();
  profile_ = document.GetDocPageData().GetIccProfile(stream);
  // An sRGB profile yields no transform, so its alternate does the converting: the device space
  // chosen below, not the file's own entry.
  if (!profile_->is_srgb()) alternate_ = LoadUnderlying(document, dictionary.GetDirectObjectFor("Alternate"));

  // Content and images were written for "N" components, whatever the profile says.
  component_count_ = dictionary.GetIntegerFor("N");
  // "N" stands if a device space has that many components; failing that the profile's count is
  // taken, then the alternate's. With "N" 3 and a four-component profile the count stays 3 and the
  // profile is dropped.
  if (!pdf::DeviceSpaceWithComponents(component_count_)) component_count_ = profile_->component_count();
  if (component_count_ == 0 && alternate_) component_count_ = alternate_->component_count();

  if (profile_->component_count() != component_count_) profile_.reset();
  if (!alternate_ || alternate_->component_count() != component_count_) {
    alternate_ = pdf::DeviceSpaceWithComponents(component_count_);
  }
  if (profile_ && profile_->is_lab()) lab_ranges_ = ReadLabRanges(dictionary.GetArrayFor("Range"));
  return alternate_ != nullptr;
}

const host::IccTransform* CJXQPDF_ICCBasedCS::GetTransform() const {
  return profile_ ? profile_->GetTransform() : nullptr;
}

pdf::ComponentRange CJXQPDF_ICCBasedCS::DefaultComponent(int index) const {
  if (lab_ranges_.empty()) return {};
  // The default is 0 moved into the range: a range of 10 to 50 starts at 10.
  const pdf::Interval& range = lab_ranges_[index];
  return {range.Clip(0), range.min, range.max};
}

uint8_t CJXQPDF_ICCBasedCS::ComponentToSample(int index, float value) const {
  return lab_ranges_.empty() ? pdf::ChannelToByte(value) : pdf::LabComponentToSample(index, value);
}

std::optional<pdf::Rgb> CJXQPDF_ICCBasedCS::ComponentsToRGB(std::span<const float> components) const {
  const host::IccTransform* transform = GetTransform();
  if (!transform) return alternate_->ComponentsToRGB(components).value_or(pdf::Rgb{});
  const auto [red, green, blue] = transform->TranslateColor(components.first(component_count_));
  return pdf::Rgb{red, green, blue};
}

std::optional<std::array<float, 4>> CJXQPDF_ICCBasedCS::ComponentsToCMYK(
    std::span<const float> components) const {
  // Four components pass through unchanged as CMYK; the profile is not consulted.
  if (component_count_ != 4) return std::nullopt;
  return std::array{components[0], components[1], components[2], components[3]};
}

void CJXQPDF_ICCBasedCS::ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples,
                                          pdf::LinePurpose) const {
  if (const host::IccTransform* transform = GetTransform()) {
    // The output has three bytes per pixel, so its size sets the number of pixels.
    transform->TransformPixels(bgr, samples, bgr.size() / 3);
  } else {
    alternate_->ConvertImageLine(bgr, samples, pdf::LinePurpose::Display);
  }
}

/*
 * Converts colours of the Indexed, Separation, DeviceN and Pattern spaces by handing them to
 * another space. Each LoadFromArray resolves that space from the array, and each ComponentsToRGB
 * works out component values for it: from a table, by a tint function, or by copying. An empty
 * result means that this space has no colour to give, while in most places a missing answer from
 * the space beneath becomes black.
 */
#include "pdf/page/color/special_spaces.h"

#include <algorithm>

#include "base/limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"

bool CJXQPDF_IndexedCS::LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) {
  const CJXQPDF_Object* table = array.GetDirectObjectAt(3);
  if (!table) return false;
  base_ = LoadUnderlying(document, array.GetDirectObjectAt(1));
  if (!base_) return false;

  highest_index_ = array.GetIntegerAt(2);
  if (table->IsString()) table_ = base::ToBytes(base::AsBytes(table->GetConstString()));
  if (table->IsStream()) table_ = CJXQPDF_StreamReader(table->AsStream(), {.dense = true}).DetachData();
  // Indices are bytes, and what lies behind the last colour is padding.
  constexpr int kMaxColors = 256;
  // The sum is formed in 64 bits, as adding 1 to the largest int would overflow. A negative
  // highest index leaves no colours, and an RGB table keeps at most 768 bytes.
  const size_t colors = std::clamp(highest_index_ + int64_t{1}, int64_t{0}, int64_t{kMaxColors});
  table_.resize(std::min(table_.size(), colors * base_->component_count()));
  table_.shrink_to_fit();
  return true;
}

std::optional<pdf::Rgb> CJXQPDF_IndexedCS::ComponentsToRGB(std::span<const float> components) const {
  const int index = base::ToIntClamped(components[0]);
  const size_t count = base_->component_count();
  // The sign is tested before the cast to an unsigned type. The division counts whole entries
  // only: 8 bytes of RGB hold two colours, and index 2 is refused.
  if (index < 0 || index > highest_index_ || static_cast<size_t>(index) >= table_.size() / count) {
    return std::nullopt;
  }
  ComponentScratch entry(count);
  for (int i = 0; i < base_->component_count(); ++i) {
    const pdf::ComponentRange range = base_->DefaultComponent(i);
    // Stretches a byte over the base's range for that component. For -128 to 127, byte 128 gives
    // 0.
    entry[i] = table_[index * count + i] * (range.max - range.min) / 255 + range.min;
  }
  return base_->ComponentsToRGB(entry).value_or(pdf::Rgb{});
}

uint8_t CJXQPDF_IndexedCS::ComponentToSample(int, float value) const {
  // The sample is the index itself, not a value scaled to 255.
  return static_cast<uint8_t>(std::clamp(base::ToIntClamped(value), 0, 255));
}

void pdf::TintSpace::LoadAlternateAndTransform(CJXQPDF_Document& document, const CJXQPDF_Array& array) {
  alternate_ = LoadUnderlying(document, array.GetDirectObjectAt(2));
  if (!alternate_) return;
  transform_ = CreatePdfFunction(array.GetDirectObjectAt(3));
  // A function with too few outputs would leave alternate components unset. One with more is kept,
  // since TransformTints sizes its buffer by the function.
  if (transform_ && transform_->output_count() < alternate_->component_count()) transform_.reset();
}

// Needs transform_, which implies alternate_, because the function is only created once the
// alternate is there.
std::optional<pdf::Rgb> pdf::TintSpace::TransformTints(std::span<const float> tints) const {
  ComponentScratch components(transform_->output_count());
  if (!transform_->Call(tints.first(component_count_), components)) return std::nullopt;
  return alternate_->ComponentsToRGB(components).value_or(Rgb{});
}

bool CJXQPDF_SeparationCS::LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) {
  // "None" loads without an alternate, so ComponentsToRGB returns nothing for it.
  if (array.GetConstStringAt(1) == "None") return true;
  // An array that names itself as its alternate would be loaded without end.
  if (array.GetDirectObjectAt(2) == &array) return false;
  LoadAlternateAndTransform(document, array);
  return true;
}

std::optional<pdf::Rgb> CJXQPDF_SeparationCS::ComponentsToRGB(std::span<const float> components) const {
  if (transform_) return TransformTints(components);
  if (!alternate_) return std::nullopt;
  ComponentScratch tints(alternate_->component_count());
  // Without a usable function the tint goes to every component of the alternate: 0.5 over CMYK
  // becomes four times 0.5.
  std::ranges::fill(tints, components[0]);
  return alternate_->ComponentsToRGB(tints).value_or(pdf::Rgb{});
}

bool CJXQPDF_DeviceNCS::LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) {
  const CJXQPDF_Array* inks = array.GetArrayAt(1);
  if (!inks || inks->empty() || inks->size() > base::limits::kMaxFunctionValues) return false;
  // TransformTints passes this many tints on, one for each ink.
  component_count_ = static_cast<int>(inks->size());
  LoadAlternateAndTransform(document, array);
  // Unlike Separation, there is no fallback without a function.
  return transform_ != nullptr;
}

bool CJXQPDF_PatternCS::LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array) {
  if (array.GetDirectObjectAt(1) == &array) return false;
  base_ = document.LoadColorSpace(array.GetDirectObjectAt(1));
  // A Pattern space without a base is valid; it just has no colour of its own.
  if (!base_) return true;
  component_count_ = base_->component_count() + 1;
  return base_->family() != ColorSpaceFamily::Pattern && base_->component_count() <= kMaxBaseComponents;
}

std::optional<pdf::Rgb> CJXQPDF_PatternCS::ComponentsToRGB(std::span<const float> components) const {
  if (!base_) return std::nullopt;
  ComponentScratch padded(base_->component_count());
  // Missing components stay 0 and surplus ones are ignored: a lone 0.5 over RGB becomes 0.5, 0, 0.
  std::copy_n(components.begin(), std::min(components.size(), padded.size()), padded.begin());
  return base_->ComponentsToRGB(padded);
}

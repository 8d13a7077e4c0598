// Sampled functions (ISO 32000-1, 7.10.2).

#include <algorithm>
#include <array>
#include <bit>

#include "base/numbers.h"
#include "base/sample_bits.h"
#include "pdf/core/functions/function_kinds.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"

namespace {

constexpr int kSampleWidths[] = {1, 2, 4, 8, 12, 16, 24, 32};

// Every input that lies between two samples doubles the corners; beyond six, the sample below must do.
constexpr size_t kMaxCorners = 64;

// A function of one input may give its size as a plain number.
int ReadSize(const CJXQPDF_Dictionary& dictionary, size_t input) {
  if (const CJXQPDF_Array* sizes = dictionary.GetArrayFor("Size")) return sizes->GetIntegerAt(input);
  // Without an array a second input gets size 0, which LoadParameters refuses.
  return input == 0 ? dictionary.GetIntegerFor("Size") : 0;
}

// Keeps the index in the table even if Encode leads outside it: with 3 samples, 1.5 gives 1 and 7
// gives 2.
int IndexBelow(float position, int size) { return std::clamp(base::ToIntClamped(position), 0, size - 1); }

}  // namespace

// Relies on domain_ and range_ being read already: they set the number of axes and the default for
// Decode.
bool CJXQPDF_SampledFunc::LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) {
  const CJXQPDF_Dictionary& dictionary = *object.GetDict();
  bits_per_sample_ = dictionary.GetIntegerFor("BitsPerSample");
  if (!object.IsStream() || range_.empty() || std::ranges::count(kSampleWidths, bits_per_sample_) == 0) {
    return false;
  }

  const CJXQPDF_Array* encode = dictionary.GetArrayFor("Encode");
  base::Checked<uint32_t> entries = 1;
  for (size_t i = 0; i < domain_.size(); ++i) {
    const int size = ReadSize(dictionary, i);
    if (size < 1 || !entries.IsValid()) return false;
    // A single sample gets the interval 0 to 1 instead of 0 to 0, so that Evaluate can use the
    // position as its ramp.
    const pdf::Interval whole{0, static_cast<float>(std::max(size - 1, 1))};
    // The stride is the product of the sizes before this axis: sizes 2 and 3 give strides 1 and 2.
    axes_.push_back({encode ? pdf::IntervalAt(*encode, i) : whole, size, *entries.Value()});
    entries = entries * size;
  }
  // An overflow in any of the products leaves no value, so a huge table is refused before the
  // stream is read.
  const std::optional<uint32_t> total_bits = (entries * bits_per_sample_ * output_count_).Value();
  if (!total_bits) return false;

  const CJXQPDF_Array* decode = dictionary.GetArrayFor("Decode");
  for (size_t i = 0; i < range_.size(); ++i)
    decode_.push_back(decode ? pdf::IntervalAt(*decode, i) : range_[i]);

  constexpr int64_t kSampleWork = 3;
  // The estimate assumes the most corners: 2 inputs and 3 outputs give 4 corners and add (2 + 4 *
  // 3) * 3 = 42.
  const size_t corners = size_t{1} << std::min<size_t>(domain_.size(), std::countr_zero(kMaxCorners));
  call_work_ += static_cast<int64_t>(domain_.size() + corners * output_count_) * kSampleWork;
  samples_ = CJXQPDF_StreamReader(object.AsStream(), {.dense = true}).DetachData();
  // This must come before the resize, which would otherwise lengthen a short table. Surplus data
  // is then dropped, so that only the table is kept and charged to the loader.
  if (samples_.size() * 8 < *total_bits) return false;
  samples_.resize((size_t{*total_bits} + 7) / 8);
  samples_.shrink_to_fit();
  return loader.SpendBytes(samples_.size());
}

float CJXQPDF_SampledFunc::SampleAt(uint64_t entry, size_t output) const {
  // The outputs of an entry lie side by side without padding: with 2 outputs of 12 bits, output 1
  // of entry 1 starts at bit 36.
  const uint64_t position = (entry * output_count_ + output) * bits_per_sample_;
  return static_cast<float>(ReadSampleBits(samples_, position, bits_per_sample_));
}

// Mixes the samples at the corners of the cell that the inputs lie in.
void CJXQPDF_SampledFunc::Evaluate(std::span<const float> inputs, std::span<float> outputs) const {
  struct Corner {
    uint64_t offset;
    float weight;
  };
  std::array<Corner, kMaxCorners> corners;
  corners[0] = {0, 1};
  size_t count = 1;
  uint64_t entry = 0;
  float ramp = 1;
  for (size_t i = 0; i < axes_.size(); ++i) {
    const float position = pdf::MapInterval(inputs[i], domain_[i], axes_[i].encode);
    const int index = IndexBelow(position, axes_[i].size);
    entry += index * axes_[i].stride;
    if (axes_[i].size == 1) ramp *= position;  // a single sample is the end of a ramp from 0
    const float share = position - static_cast<float>(index);
    // Written so that a NaN share also ends here. The last sample has no neighbour above it to
    // read.
    if (!(share > 0) || index == axes_[i].size - 1 || count == kMaxCorners) continue;
    // Splits each corner in two along this axis, and the weights still add up to 1. The upper one
    // is made first because it needs the undivided weight. Shares of 0.25 and 0.5 give 0.375,
    // 0.125, 0.375, 0.125.
    for (size_t k = 0; k < count; ++k) {
      corners[count + k] = {corners[k].offset + axes_[i].stride, corners[k].weight * share};
      corners[k].weight *= 1 - share;
    }
    count *= 2;
  }

  const pdf::Interval sample_range{0, static_cast<float>(pdf::MaxSample(bits_per_sample_))};
  for (size_t output = 0; output < outputs.size(); ++output) {
    float value = 0;
    for (const Corner& corner : std::span(corners).first(count)) {
      value += SampleAt(entry + corner.offset, output) * corner.weight;
    }
    outputs[output] = pdf::MapInterval(value * ramp, sample_range, decode_[output]);
  }
}

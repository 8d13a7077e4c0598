// Exponential interpolation functions (ISO 32000-1, 7.10.3).

#include <cmath>

#include "base/limits.h"
#include "pdf/core/functions/function_kinds.h"
#include "pdf/core/objects/object.h"

bool CJXQPDF_ExpIntFunc::LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader&) {
  const CJXQPDF_Dictionary& dictionary = *object.GetDict();
  const CJXQPDF_Array* starts = dictionary.GetArrayFor("C0");
  const CJXQPDF_Array* ends = dictionary.GetArrayFor("C1");
  // Range decides the number of outputs per input, then C0, and without both there is one.
  size_t count = range_.size();
  if (count == 0) count = starts ? starts->size() : 1;
  if (count * domain_.size() > base::limits::kMaxFunctionValues) return false;

  for (size_t i = 0; i < count; ++i) {
    // Outputs run from 0 to 1 unless C0 and C1 say otherwise.
    ends_.push_back({starts ? starts->GetNumberAt(i) : 0, ends ? ends->GetNumberAt(i) : 1});
  }
  exponent_ = dictionary.GetNumberFor("N");
  // Each input yields a full set of outputs, so 2 inputs and 3 pairs make 6.
  output_count_ = static_cast<int>(count * domain_.size());
  // An exponent of 1 needs no power, so its cost follows the outputs instead of the inputs.
  call_work_ += exponent_ == 1 ? output_count_ : int64_t{20} * std::ssize(domain_);
  return true;
}

void CJXQPDF_ExpIntFunc::Evaluate(std::span<const float> inputs, std::span<float> outputs) const {
  auto output = outputs.begin();
  for (const float input : inputs) {
    const float power = exponent_ == 1 ? input : static_cast<float>(std::pow(double{input}, exponent_));
    for (const pdf::Interval& ends : ends_) *output++ = ends.min + ends.Width() * power;
  }
}

// Stitching functions (ISO 32000-1, 7.10.4).

#include <algorithm>

#include "pdf/core/functions/function_kinds.h"
#include "pdf/core/objects/object.h"

bool CJXQPDF_StitchFunc::LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) {
  const CJXQPDF_Dictionary& dictionary = *object.GetDict();
  const CJXQPDF_Array* functions = dictionary.GetArrayFor("Functions");
  const CJXQPDF_Array* bounds = dictionary.GetArrayFor("Bounds");
  const CJXQPDF_Array* encode = dictionary.GetArrayFor("Encode");
  if (!functions || functions->empty() || !bounds || !encode) return false;

  // Counted afresh from the sub-functions. The largest count wins, since the outputs must have
  // room for whichever segment is chosen.
  output_count_ = 0;
  float start = domain_[0].min;
  for (size_t i = 0; i < functions->size(); ++i) {
    std::unique_ptr<CJXQPDF_Function> function = loader.Create(functions->GetObjectAt(i));
    if (!function) return false;
    output_count_ = std::max(output_count_, function->output_count());
    // Bounds holds only the inner limits; the domain gives the outer ones. Domain[0 4] with
    // Bounds[1] makes the segments 0 to 1 and 1 to 4.
    const float end = i + 1 < functions->size() ? bounds->GetNumberAt(i) : domain_[0].max;
    segments_.push_back({{start, end}, pdf::IntervalAt(*encode, i), std::move(function)});
    start = end;
  }
  call_work_ += std::ssize(segments_);
  return true;
}

void CJXQPDF_StitchFunc::Evaluate(std::span<const float> inputs, std::span<float> outputs) const {
  // The last segment is left out of the search and is the result when no other fits, so the upper
  // end of the domain has a segment too. This needs at least one segment, which LoadParameters
  // ensures.
  const Segment& segment =
      *std::find_if(segments_.begin(), segments_.end() - 1,
                    [&](const Segment& candidate) { return inputs[0] < candidate.bounds.max; });
  const float input = pdf::MapInterval(inputs[0], segment.bounds, segment.encode);
  segment.function->Call({&input, 1}, outputs);
}

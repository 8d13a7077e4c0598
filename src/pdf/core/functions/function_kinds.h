#pragma once

// The four kinds of functions. Others see them only as CJXQPDF_Function.

#include <cstdint>
#include <memory>
#include <vector>

#include "base/bytes.h"
#include "base/work_limits.h"
#include "pdf/core/functions/calculator.h"
#include "pdf/core/functions/function.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

// Makes a function and all that are nested in it. Sub-functions can be shared, so that a few objects
// describe a huge tree: besides refusing circles, the loader bounds the whole.
class FunctionLoader {
 public:
  FunctionLoader();

  std::unique_ptr<CJXQPDF_Function> Create(const CJXQPDF_Object* object);
  bool SpendBytes(size_t size);

 private:
  base::ActivePath<const CJXQPDF_Object*> being_loaded_;
  base::WorkBudget functions_;
  base::WorkBudget bytes_;
};

// Returns where `value` lands when `from` is laid on `to`. An interval without width lands on the start.
inline float MapInterval(float value, Interval from, Interval to) {
  return from.Width() == 0 ? to.min : to.min + (value - from.min) * to.Width() / from.Width();
}

}  // namespace pdf

// Type 0: a table of samples, interpolated linearly.
class CJXQPDF_SampledFunc final : public CJXQPDF_Function {
  struct Axis {
    pdf::Interval encode;
    int size = 0;
    uint64_t stride = 0;  // in table entries
  };

  bool LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) override;
  void Evaluate(std::span<const float> inputs, std::span<float> outputs) const override;
  float SampleAt(uint64_t entry, size_t output) const;

  std::vector<Axis> axes_;
  std::vector<pdf::Interval> decode_;
  int bits_per_sample_ = 0;
  base::Bytes samples_;
};

// Type 2: from C0 to C1 along a power of the input.
class CJXQPDF_ExpIntFunc final : public CJXQPDF_Function {
  bool LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) override;
  void Evaluate(std::span<const float> inputs, std::span<float> outputs) const override;

  float exponent_ = 0;
  std::vector<pdf::Interval> ends_;  // C0 and C1 of each output
};

// Type 3: functions of one input, end to end.
class CJXQPDF_StitchFunc final : public CJXQPDF_Function {
  struct Segment {
    pdf::Interval bounds;
    pdf::Interval encode;
    std::unique_ptr<CJXQPDF_Function> function;
  };

  bool LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) override;
  void Evaluate(std::span<const float> inputs, std::span<float> outputs) const override;

  std::vector<Segment> segments_;
};

// Type 4: a program for the PostScript calculator.
class CJXQPDF_PSFunc final : public CJXQPDF_Function {
  bool LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) override;
  void Evaluate(std::span<const float> inputs, std::span<float> outputs) const override;

  CJXQPDF_PSProgram program_;
};

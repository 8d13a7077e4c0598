#pragma once

// PDF functions map m numbers to n numbers: tint transforms, the colours of shadings, transfer curves.
// A loaded function never changes, so any number of threads may call it.

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class CJXQPDF_Array;
class CJXQPDF_Object;

namespace pdf {

class FunctionLoader;

struct Interval {
  float min = 0;
  float max = 0;

  // Unlike std::clamp this is defined for the reversed intervals that files contain.
  float Clip(float value) const { return value < min ? min : (value > max ? max : value); }
  float Width() const { return max - min; }
};

// Elements 2 * index and 2 * index + 1.
Interval IntervalAt(const CJXQPDF_Array& array, size_t index);

}  // namespace pdf

class CJXQPDF_Function {
 public:
  virtual ~CJXQPDF_Function() = default;

  // Reads the function from its dictionary or stream. Only the factory calls this.
  bool Load(const CJXQPDF_Object& object, pdf::FunctionLoader& loader);

  // Clips the inputs to the domain, evaluates, and clips the outputs to the range. False, with nothing
  // written, unless there are as many inputs as the function takes and room for output_count() outputs, and
  // when the thread's budget (base::BudgetScope) is spent.
  bool Call(std::span<const float> inputs, std::span<float> outputs) const;

  int input_count() const { return static_cast<int>(domain_.size()); }
  int output_count() const { return output_count_; }

 protected:
  // Reads what is particular to the type, after domain and range; may change output_count_.
  virtual bool LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) = 0;
  virtual void Evaluate(std::span<const float> inputs, std::span<float> outputs) const = 0;

  std::vector<pdf::Interval> domain_;
  std::vector<pdf::Interval> range_;  // empty: the outputs are not clipped
  int output_count_ = 0;
  // About how many nanoseconds a call takes, apart from the words of a calculator program.
  int64_t call_work_ = 20;
};

// Returns null for anything that is no valid function, and for functions that contain themselves.
std::unique_ptr<CJXQPDF_Function> CreatePdfFunction(const CJXQPDF_Object* object);

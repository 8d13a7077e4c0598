/*
 * Builds functions from PDF objects and calls them with clipped values. Create picks the class by
 * type; Load then reads what all kinds share and leaves the rest to LoadParameters. That gets the
 * loader too, so functions created through the same loader share its budgets.
 */
#include "pdf/core/functions/function.h"

#include "base/limits.h"
#include "pdf/core/functions/component_scratch.h"
#include "pdf/core/functions/function_kinds.h"
#include "pdf/core/objects/object.h"

namespace {

enum class FunctionType { Sampled = 0, Exponential = 2, Stitching = 3, Calculator = 4 };

std::unique_ptr<CJXQPDF_Function> MakeFunction(FunctionType type) {
  switch (type) {
    case FunctionType::Sampled:
      return std::make_unique<CJXQPDF_SampledFunc>();
    case FunctionType::Exponential:
      return std::make_unique<CJXQPDF_ExpIntFunc>();
    case FunctionType::Stitching:
      return std::make_unique<CJXQPDF_StitchFunc>();
    case FunctionType::Calculator:
      return std::make_unique<CJXQPDF_PSFunc>();
  }
  // The type comes from the document and may match no enumerator, as 1 does; null then makes
  // Create fail.
  return nullptr;
}

std::vector<pdf::Interval> ReadIntervals(const CJXQPDF_Array* array) {
  // An odd number at the end is dropped, so 5 numbers make 2 intervals, and a missing array makes
  // none.
  std::vector<pdf::Interval> intervals(array ? array->size() / 2 : 0);
  for (size_t i = 0; i < intervals.size(); ++i) intervals[i] = pdf::IntervalAt(*array, i);
  return intervals;
}

}  // namespace

namespace pdf {

Interval IntervalAt(const CJXQPDF_Array& array, size_t index) {
  return {array.GetNumberAt(2 * index), array.GetNumberAt(2 * index + 1)};
}

FunctionLoader::FunctionLoader()
    : functions_(base::limits::kMaxSubFunctions), bytes_(base::limits::kMaxFunctionBytes) {}

// A document may have any number of functions.
bool FunctionLoader::SpendBytes(size_t size) {
  const auto bytes = static_cast<int64_t>(size);
  // The first budget belongs to this loader; the second charges the work to the current scope.
  return bytes_.Spend(bytes) && base::BudgetScope::Spend(bytes * base::limits::kWorkPerKeptByte);
}

std::unique_ptr<CJXQPDF_Function> FunctionLoader::Create(const CJXQPDF_Object* object) {
  if (object) object = object->GetDirect();
  if (!object || !object->GetDict()) return nullptr;
  // `visit` has to live until Load returns, because loading can lead back here for a nested
  // function.
  const auto visit = being_loaded_.Enter(object, base::limits::kMaxFunctionDepth);
  if (!visit || !functions_.Spend()) return nullptr;

  auto function = MakeFunction(static_cast<FunctionType>(object->GetDict()->GetIntegerFor("FunctionType")));
  if (!function || !function->Load(*object, *this)) return nullptr;
  return function;
}

}  // namespace pdf

bool CJXQPDF_Function::Load(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) {
  constexpr size_t kMaxValues = base::limits::kMaxFunctionValues;
  domain_ = ReadIntervals(object.GetDict()->GetArrayFor("Domain"));
  range_ = ReadIntervals(object.GetDict()->GetArrayFor("Range"));
  if (domain_.empty() || domain_.size() > kMaxValues || range_.size() > kMaxValues) return false;

  // Preset from Range, since LoadParameters may read the count or replace it.
  output_count_ = static_cast<int>(range_.size());
  if (!LoadParameters(object, loader)) return false;
  // Call clips one output for each interval, so `range_` must not be longer than the outputs.
  // Without Range nothing is clipped.
  if (!range_.empty()) range_.resize(output_count_);
  return true;
}

bool CJXQPDF_Function::Call(std::span<const float> inputs, std::span<float> outputs) const {
  // The inputs must match the domain exactly, while `outputs` may be longer; what lies beyond the
  // function's own outputs stays untouched.
  if (inputs.size() != domain_.size() || std::ssize(outputs) < output_count_) return false;

  ComponentScratch clipped(inputs.size());
  for (size_t i = 0; i < inputs.size(); ++i) clipped[i] = domain_[i].Clip(inputs[i]);
  if (!base::BudgetScope::Spend(call_work_)) return false;
  Evaluate(clipped, outputs.first(output_count_));
  for (size_t i = 0; i < range_.size(); ++i) outputs[i] = range_[i].Clip(outputs[i]);
  return true;
}

std::unique_ptr<CJXQPDF_Function> CreatePdfFunction(const CJXQPDF_Object* object) {
  // Each call starts with fresh budgets.
  return pdf::FunctionLoader().Create(object);
}

/*
 * Turns the filter entries of a stream dictionary into plain values that decoders can use.
 * ReadFilters pairs each filter name with the parameter dictionary at the same position, or with
 * null. Such a dictionary then goes to the reader that suits the filter, and each of these readers
 * accepts null, so a caller can pass on what it got without a check.
 */
#include "pdf/core/filters/filter_parameters.h"

#include "base/limits.h"
#include "pdf/core/objects/object.h"

namespace pdf {

std::optional<std::vector<NamedFilter>> ReadFilters(const CJXQPDF_Dictionary& stream_dictionary) {
  const CJXQPDF_Object* filter = stream_dictionary.GetDirectObjectFor("Filter");
  const CJXQPDF_Object* parameters = stream_dictionary.GetDirectObjectFor("DecodeParms");
  // Writers mix the two forms for a single filter: [/FlateDecode] with a bare dictionary, and the reverse.
  const auto parameters_at = [&](size_t index, size_t count) -> const CJXQPDF_Dictionary* {
    // A list is indexed by position even for a single filter, so /FlateDecode with [<<...>>] gets
    // the first element.
    if (const CJXQPDF_Array* list = ToArray(parameters)) return list->GetDictObjectAt(index);
    // With several filters a bare dictionary is ignored, since nothing tells which of them it
    // belongs to.
    return count == 1 ? As<CJXQPDF_Dictionary>(parameters) : nullptr;
  };

  if (As<CJXQPDF_Name>(filter))
    return std::vector{NamedFilter{filter->GetConstString(), parameters_at(0, 1)}};
  const CJXQPDF_Array* names = ToArray(filter);
  // An empty array passes this check and gives an empty list, which differs from nothing.
  if (!names || names->size() > base::limits::kMaxFiltersPerStream) return std::nullopt;
  std::vector<NamedFilter> filters;
  for (size_t i = 0; i < names->size(); ++i) {
    filters.push_back({names->GetConstStringAt(i), parameters_at(i, names->size())});
  }
  return filters;
}

PredictorParameters ReadPredictorParameters(const CJXQPDF_Dictionary* parameters) {
  constexpr PredictorParameters kDefaults;
  if (!parameters) return kDefaults;
  return {.predictor = parameters->GetIntegerFor("Predictor"),
          .colors = parameters->GetIntegerForOr("Colors", kDefaults.colors),
          .bits_per_component = parameters->GetIntegerForOr("BitsPerComponent", kDefaults.bits_per_component),
          .columns = parameters->GetIntegerForOr("Columns", kDefaults.columns)};
}

FaxParameters ReadFaxParameters(const CJXQPDF_Dictionary* parameters) {
  constexpr FaxParameters kDefaults;
  if (!parameters) return kDefaults;
  // Rows above kMaxFaxSide become 0, as if the entry itself were 0.
  const int rows = parameters->GetIntegerFor("Rows");
  return {.k = parameters->GetIntegerFor("K"),
          .end_of_line = parameters->GetIntegerFor("EndOfLine") != 0,
          .encoded_byte_align = parameters->GetIntegerFor("EncodedByteAlign") != 0,
          .black_is_1 = parameters->GetIntegerFor("BlackIs1") != 0,
          .columns = parameters->GetIntegerForOr("Columns", kDefaults.columns),
          .rows = rows > base::limits::kMaxFaxSide ? 0 : rows};
}

bool ReadEarlyChange(const CJXQPDF_Dictionary* parameters) {
  // Only an explicit 0 turns the early change off; any other number leaves it on.
  return !parameters || parameters->GetIntegerForOr("EarlyChange", 1) != 0;
}

}  // namespace pdf

#pragma once

// Reads "Filter" and "DecodeParms". A null dictionary gives the defaults.

#include <optional>
#include <string_view>
#include <vector>

#include "services/filter_types.h"

class CJXQPDF_Dictionary;

namespace pdf {

struct NamedFilter {
  std::string_view name;
  const CJXQPDF_Dictionary* parameters;
};

// Returns the filters in the order of decoding. Nothing if "Filter" is neither a name nor an array, or
// absurdly long.
std::optional<std::vector<NamedFilter>> ReadFilters(const CJXQPDF_Dictionary& stream_dictionary);

PredictorParameters ReadPredictorParameters(const CJXQPDF_Dictionary* parameters);
FaxParameters ReadFaxParameters(const CJXQPDF_Dictionary* parameters);
bool ReadEarlyChange(const CJXQPDF_Dictionary* parameters);

}  // namespace pdf

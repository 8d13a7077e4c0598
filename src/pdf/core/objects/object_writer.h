#pragma once

#include <string>

#include "pdf/core/objects/fwd.h"

namespace pdf {

enum class Reals {
  Short,  // about six digits
  Exact,  // as many as it takes to read the same number back
};

}  // namespace pdf

// Appends `object` (null: "null") in PDF syntax. References are written with generation 0, streams with
// their raw data.
void WritePdfObject(std::string& text, const CJXQPDF_Object* object, pdf::Reals reals = pdf::Reals::Short);

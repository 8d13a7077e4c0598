#pragma once

#include <string>

#include "pdf/core/objects/fwd.h"

// Appends `object` (null: "null") in PDF syntax. References are written with generation 0, streams with
// their raw data.
void WritePdfObject(std::string& text, const CJXQPDF_Object* object);

#pragma once

// A file specification is a string or a dictionary that names a file. Paths are separated by "/" here as
// they are in a PDF, so they pass unchanged.

#include <optional>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"

// Returns nothing for null, or a dictionary that names no file. The name comes from the document: do not
// trust it.
std::optional<CJXQ_WideString> FileSpecGetFileName(const CJXQPDF_Object* specification);

void FileSpecSetFileName(CJXQPDF_Object& specification, std::u16string_view path, bool is_url = false);

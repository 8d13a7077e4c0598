#pragma once

#include <string_view>

#include "base/wide_string.h"

namespace scripting {

// "C:\dir\a.pdf" is "/C/dir/a.pdf" to scripts; what starts with a slash stays as it is.
CJXQ_WideString ToPdfPath(std::u16string_view path);

}  // namespace scripting

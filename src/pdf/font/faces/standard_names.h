#pragma once

// The 14 standard fonts under their own names and those that producers give them.

#include <optional>
#include <string_view>

#include "pdf/font/fonts/font_types.h"

// An alias that equals `name`, or else the first that contains it.
std::optional<pdf::StandardFont> StandardFontIndex(std::string_view name);

namespace pdf {

std::string_view StandardFontName(StandardFont font);

// The member of the Courier, Helvetica or Times family; Symbol and ZapfDingbats have no styles.
StandardFont WithStyle(StandardFont regular, bool bold, bool italic);

}  // namespace pdf
